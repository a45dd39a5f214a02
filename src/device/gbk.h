// GBK text: the one forward scanner behind cutting, stepping and case work, and the conversions to and from
// UTF-8. A byte of 0x81 or more starts a pair, or with a digit behind it one of the four-byte characters that
// GB18030 adds: Hangul, accents, smileys. Second bytes can look like ASCII ('|', '\\', 'a'), so never search
// or step through GBK text byte by byte.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>

namespace ktv {

namespace gbk {

constexpr bool IsLead(char byte) { return static_cast<uint8_t>(byte) >= 0x81; }
constexpr bool IsDigit(char byte) { return byte >= '0' && byte <= '9'; }

// Whether the text begins with a character of four bytes. It may end within it.
constexpr bool BeginsWithFour(std::string_view text) {
  return text.size() > 1 && IsLead(text[0]) && IsDigit(text[1]) && (text.size() < 3 || IsLead(text[2])) &&
         (text.size() < 4 || IsDigit(text[3]));
}

// Bytes of the text's first character when it is whole.
constexpr size_t WholeLength(std::string_view text) {
  return text.empty() ? 0 : !IsLead(text[0]) ? 1 : BeginsWithFour(text) ? 4 : 2;
}

// Length of the character that begins at `at`: 1, 2 or 4; less where the text ends within it, 0 at the end.
constexpr size_t LengthAt(std::string_view text, size_t at) {
  if (at >= text.size()) return 0;
  const size_t whole = WholeLength(text.substr(at)), left = text.size() - at;
  return whole < left ? whole : left;
}

// Takes the next character off the front: while (!rest.empty()) Draw(gbk::Next(rest));
constexpr std::string_view Next(std::string_view& rest) {
  std::string_view character = rest.substr(0, LengthAt(rest, 0));
  rest.remove_prefix(character.size());
  return character;
}

size_t Count(std::string_view text);                              // characters
size_t Before(std::string_view text, size_t at);                  // start of the character before `at`
size_t Find(std::string_view text, char ascii, size_t from = 0);  // npos; never a second byte

// As many whole characters as fit into `bytes`. Half a character at the end goes too.
std::string_view Cut(std::string_view text, size_t bytes);
std::string_view CutCharacters(std::string_view text, size_t characters);

void ToUpper(char* text, size_t length);  // ASCII letters only, never a second byte
void ToLower(char* text, size_t length);
std::string Upper(std::string_view text);
std::string Lower(std::string_view text);

// Fills a field of a fixed size: cut to whole characters, always terminated, the rest zeroed.
void Copy(char* field, size_t size, std::string_view text);
template <size_t N>
void Copy(char (&field)[N], std::string_view text) {
  Copy(field, N, text);
}

// The text of a received field, which may lack its terminator.
template <size_t N>
std::string_view Field(const char (&field)[N]) {
  return {field, strnlen(field, N)};
}

// Nothing when the text holds an invalid character.
std::optional<std::string> FromUtf8(std::string_view utf8);
std::optional<std::string> ToUtf8(std::string_view gbk);
std::string ToUtf8LeavingOut(std::string_view gbk);  // leaves out bytes that are no character

}  // namespace gbk

// A text from a phone without the blanks at its end, with which some fill their fields.
constexpr std::string_view fTranstStrSpacebar(std::string_view text) {
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

// Conversions into new zero-ended blocks that the caller frees; null when the text does not convert. The
// second argument is not used.
int IConvConvert(const char* from, const char* to, const char* input, size_t length, char* output,
                 size_t size);
char* IConvConvert_UTF8ToGBK(const char* text, int ignored = 0);  // a block of 400 bytes: short texts only
char* IConvConvert_UTF8ToGBK_Json(const char* text, int ignored = 0);
char* IConvConvert_GBKToUTF8_Json(const char* text, int ignored = 0);
char* IConvConvert_GBKToUTF8(const char* text, int ignored = 0);  // the other way round, as ..._UTF8ToGBK

}  // namespace ktv
