/*
 * Converts UTF-8 text to a code page, either as a whole or character by character, so that a
 * character the page lacks costs only itself.
 */
#include "device/code_pages.h"

#include <locale.h>

#include <cstring>

#include "device/gbk.h"

namespace ktv {

static std::string_view NextUtf8(std::string_view& rest) {
  // The first byte is taken whatever it is, so malformed text also gets shorter with each call.
  size_t length = 1;
  while (length < rest.size() && (rest[length] & 0xC0) == 0x80) ++length;
  const std::string_view character = rest.substr(0, length);
  rest.remove_prefix(length);
  return character;
}

std::string ConvertedTo(const std::string& page, std::string_view utf8) {
  std::string text(2 * utf8.size() + 1, 0);
  if (!IConvConvert("utf-8", page.c_str(), utf8.data(), utf8.size(), text.data(), text.size())) return "";
  text.resize(strlen(text.c_str()));
  return text;
}

std::string NearlyConvertedTo(const std::string& page, std::string_view utf8) {
  // Transliteration depends on the LC_CTYPE locale; uselocale changes it for this thread alone,
  // and the old one is put back below.
  static const locale_t kKnowsAccents = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  const locale_t before = kKnowsAccents ? uselocale(kKnowsAccents) : nullptr;
  std::string text;
  while (!utf8.empty()) {
    const std::string_view character = NextUtf8(utf8);
    const std::string plain = ConvertedTo(page + "//TRANSLIT", character);
    // A '?' counts as a failed replacement unless the text itself had one there.
    if (plain != "?" || character == "?") text += plain;
  }
  if (before) uselocale(before);
  return text;
}

}  // namespace ktv
