// The texts of the venue's protocols: a first line, then lines "Name: value".
#pragma once

#include <string>
#include <string_view>

namespace ktv {

bool SameWord(std::string_view a, std::string_view b);  // ASCII letters of either case
std::string_view TrimBlanks(std::string_view text);

// Reads "%41" as A. 0 for a malformed escape; `out` then holds what stood before it.
int Escape_ntoh(std::string_view in, std::string& out);

// The value of a header line, percent-decoded. 0 and an empty value when there is none.
int KRKtvGetValueFromResponse(std::string_view message, std::string& value, std::string_view key);

}  // namespace ktv
