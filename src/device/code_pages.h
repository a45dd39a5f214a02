// UTF-8 texts in code pages that may lack some of their characters.
#pragma once

#include <string>
#include <string_view>

namespace ktv {

std::string ConvertedTo(const std::string& page, std::string_view utf8);  // empty when a character is lacking
// Letters that the page lacks lose their accents. What else it lacks goes.
std::string NearlyConvertedTo(const std::string& page, std::string_view utf8);

}  // namespace ktv
