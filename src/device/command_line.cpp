/*
 * Builds command lines whose values cannot break the line. CommandLine appends " key:value" pairs
 * to a name; CommandText walks a printf format, copies the plain stretches and parses each
 * conversion into a Conversion. Numbers then go to snprintf one at a time, while texts are cleaned
 * and padded here. The format itself is copied unfiltered, so outside values belong in the
 * arguments.
 */
#include "device/command_line.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "device/gbk.h"

namespace ktv {

std::string CleanValue(std::string_view value) {
  std::string clean(value);
  // Without the cast, bytes from 0x80 on would be negative where char is signed, count as below
  // 0x20 and vanish, and with them all non-ASCII text.
  std::erase_if(clean, [](char byte) { return static_cast<uint8_t>(byte) < 0x20 || byte == 0x7f; });
  return clean;
}

CommandLine& CommandLine::Add(std::string_view key, std::string_view value) {
  text_ += ' ';
  text_ += key;
  text_ += ':';
  text_ += CleanValue(value);
  return *this;
}

CommandLine& CommandLine::Text(std::string_view text) {
  text_ += text;
  return *this;
}

namespace {

// One "%...": its flags, width and precision, the size of its value and its letter.
struct Conversion {
  std::string flags;  // "%-08" and the like, without the size and the letter
  int precision = -1;
  int width = 0;
  bool left = false;
  int longs = 0;  // 0 int, 1 long, 2 long long; size_t and the like count as long
  char letter = 0;
};

// Rebuilds the conversion for a single snprintf: flags "%-08.3", size "ll" and letter 'd' give
// "%-08.3lld". T must be the type that size and letter name. Output beyond 511 bytes is cut, and a
// negative length, an error, adds nothing.
template <typename T>
void AppendValue(std::string& out, const Conversion& conversion, const char* size, T value) {
  std::string format = conversion.flags + size + conversion.letter;
  char text[512];
  int length = std::snprintf(text, sizeof text, format.c_str(), value);
  out.append(text, std::clamp<int>(length, 0, sizeof text - 1));
}

// Pads after cleaning, so the width counts the bytes that are really added: "a\nb" in "%5s" gives
// three spaces and "ab".
void AppendText(std::string& out, const Conversion& conversion, std::string_view value) {
  std::string clean = CleanValue(value);
  size_t padding =
      conversion.width > 0 && size_t(conversion.width) > clean.size() ? conversion.width - clean.size() : 0;
  if (!conversion.left) out.append(padding, ' ');
  out += clean;
  if (conversion.left) out.append(padding, ' ');
}

}  // namespace

std::string CommandText(const char* format, ...) {
  std::string out;
  va_list values;
  va_start(values, format);
  while (*format) {
    size_t plain = std::strcspn(format, "%");
    out.append(format, plain);
    format += plain;
    if (!*format) break;

    Conversion it;
    it.flags = *format++;
    for (; *format && std::strchr("-+ #0", *format); ++format) {
      it.flags += *format;
      it.left |= *format == '-';
    }
    auto readNumber = [&] {
      int number = 0;
      if (*format == '*') {
        ++format;
        number = va_arg(values, int);
      } else {
        while (*format >= '0' && *format <= '9') number = number * 10 + (*format++ - '0');
      }
      // A '*' is replaced by its number here, since the later snprintf receives the value alone.
      it.flags += std::to_string(number);
      return number;
    };
    if (*format == '*' || (*format >= '1' && *format <= '9')) it.width = readNumber();
    if (*format == '.') {
      it.flags += *format++;
      it.precision = readNumber();
    }
    for (; *format && std::strchr("hlLqjzt", *format); ++format) {
      // 'h' adds nothing: short and char arguments arrive promoted to int.
      if (*format != 'h') it.longs += *format == 'j' || *format == 'q' ? 2 : 1;
    }
    it.letter = *format;
    if (!*format) break;
    ++format;

    if (it.letter == '%') {
      out += '%';
    } else if (std::strchr("diuxXo", it.letter)) {
      if (it.longs == 0) AppendValue(out, it, "", va_arg(values, int));
      if (it.longs == 1) AppendValue(out, it, "l", va_arg(values, long));
      if (it.longs > 1) AppendValue(out, it, "ll", va_arg(values, long long));
    } else if (std::strchr("fFeEgG", it.letter)) {
      AppendValue(out, it, "", va_arg(values, double));
    } else if (it.letter == 'c') {
      char one = static_cast<char>(va_arg(values, int));
      AppendText(out, it, {&one, 1});
    } else if (it.letter == 's') {
      const char* text = va_arg(values, const char*);
      if (!text) text = "";
      bool whole = it.precision < 0;
      // With a precision the text may lack a terminator, so strnlen looks at no more than that
      // many bytes.
      AppendText(out, it, whole ? text : gbk::Cut({text, strnlen(text, it.precision)}, it.precision));
    }
  }
  va_end(values);
  return out;
}

}  // namespace ktv
