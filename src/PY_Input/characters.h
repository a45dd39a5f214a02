// Tests and conversions of single Chinese characters.
#pragma once

#include <string>
#include <string_view>

namespace ktv::py {

bool CheckHZCharset(std::string_view text);  // only characters that may be offered (GB2312 unless GBK is on)
int CalHZIndex(std::string_view character);  // its place in a table of 33,000
std::string ConvertGBKSimple2Tradition(std::string_view text);  // by the table in "gbks2t.tab"

}  // namespace ktv::py
