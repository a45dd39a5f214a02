/*
 * Works on string views into the caller's message, so a lookup copies just the value it finds.
 * KRKtvGetValueFromResponse walks the lines from the top, compares names through TrimBlanks and
 * SameWord, and decodes the first match with Escape_ntoh.
 */
#include "ktv/net/message_text.h"

#include <strings.h>

#include <algorithm>

namespace ktv {

bool SameWord(std::string_view a, std::string_view b) {
  return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
}

std::string_view TrimBlanks(std::string_view text) {
  while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
  while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
  return text;
}

static int HexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  // Setting this bit turns A-F into a-f; digits have returned already.
  c |= 0x20;
  return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

int Escape_ntoh(std::string_view in, std::string& out) {
  out.clear();
  for (size_t i = 0; i < in.size(); ++i) {
    if (in[i] != '%') {
      out += in[i];
      continue;
    }
    // The bound keeps a cut-off "%4" at the end malformed. For "%41", 4 << 4 | 1 gives 0x41.
    int high = i + 2 < in.size() ? HexDigit(in[i + 1]) : -1, low = high < 0 ? -1 : HexDigit(in[i + 2]);
    if (low < 0) return 0;
    out += static_cast<char>(high << 4 | low);
    i += 2;
  }
  return 1;
}

int KRKtvGetValueFromResponse(std::string_view message, std::string& value, std::string_view key) {
  value.clear();
  while (!message.empty()) {
    size_t end = std::min(message.find("\r\n"), message.size());
    std::string_view line = message.substr(0, end);
    // The last line may lack its line break, hence the limit.
    message.remove_prefix(std::min(end + 2, message.size()));
    size_t colon = line.find(':');
    if (colon == std::string_view::npos || !SameWord(TrimBlanks(line.substr(0, colon)), key)) continue;
    // A malformed escape still counts as found, with the part decoded before it.
    Escape_ntoh(TrimBlanks(line.substr(colon + 1)), value);
    return 1;
  }
  return 0;
}

}  // namespace ktv
