#include "device/gbk.h"

#include <iconv.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>

#include "device/krstring.h"

namespace ktv {
namespace gbk {

size_t Count(std::string_view text) {
  size_t count = 0;
  for (; !text.empty(); ++count) Next(text);
  return count;
}

size_t Before(std::string_view text, size_t at) {
  at = std::min(at, text.size());
  size_t start = 0;
  for (size_t next = 0; next < at; next += LengthAt(text, next)) start = next;
  return start;
}

size_t Find(std::string_view text, char ascii, size_t from) {
  for (size_t i = from; i < text.size(); i += LengthAt(text, i)) {
    if (text[i] == ascii) return i;
  }
  return std::string_view::npos;
}

std::string_view Cut(std::string_view text, size_t bytes) {
  bytes = std::min(bytes, text.size());
  size_t end = 0;
  while (end < bytes) {
    size_t next = end + (IsLead(text[end]) ? 2 : 1);
    if (next > bytes) break;
    end = next;
  }
  return text.substr(0, end);
}

std::string_view CutCharacters(std::string_view text, size_t characters) {
  size_t end = 0;
  for (; characters > 0 && end < text.size(); --characters) end += LengthAt(text, end);
  return text.substr(0, end);
}

static void ChangeCase(char* text, size_t length, int (*change)(int)) {
  std::string_view whole(text, length);
  for (size_t i = 0; i < length; i += LengthAt(whole, i)) text[i] = static_cast<char>(change(text[i]));
}

void ToUpper(char* text, size_t length) { ChangeCase(text, length, toupper); }
void ToLower(char* text, size_t length) { ChangeCase(text, length, tolower); }

std::string Upper(std::string_view text) {
  std::string upper(text);
  ToUpper(upper.data(), upper.size());
  return upper;
}

std::string Lower(std::string_view text) {
  std::string lower(text);
  ToLower(lower.data(), lower.size());
  return lower;
}

void Copy(char* field, size_t size, std::string_view text) {
  if (size == 0) return;
  std::string whole;  // the text may stand in the field
  if (text.data() >= field && text.data() < field + size) text = whole = text;
  text = Cut(text, size - 1);
  std::memset(field, 0, size);
  text.copy(field, text.size());
}

// --- conversions ------------------------------------------------------------------------------------------

namespace {

// Opening a converter may load a file, so each thread keeps its own.
struct Converter {
  Converter(const char* to, const char* from) : handle(iconv_open(to, from)) {}
  ~Converter() {
    if (handle != iconv_t(-1)) iconv_close(handle);
  }
  iconv_t handle;
};

bool IsAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char byte) { return static_cast<uint8_t>(byte) < 0x80; });
}

// A byte that begins no character ends the conversion, or is left out.
std::optional<std::string> Convert(iconv_t handle, std::string_view text, bool leaveOut) {
  if (IsAscii(text)) return std::string(text);
  if (handle == iconv_t(-1)) return {};
  iconv(handle, nullptr, nullptr, nullptr, nullptr);
  std::string out(text.size() * 2 + 4, 0);
  char* from = const_cast<char*>(text.data());
  char* to = out.data();
  size_t left = text.size(), room = out.size();
  while (left > 0 && iconv(handle, &from, &left, &to, &room) == size_t(-1)) {
    if (errno == E2BIG) {
      size_t used = to - out.data();
      out.resize(out.size() * 2);
      to = out.data() + used;
      room = out.size() - used;
    } else if (leaveOut) {
      ++from, --left;
    } else {
      return {};
    }
  }
  out.resize(to - out.data());
  return out;
}

std::optional<std::string> ConvertToUtf8(std::string_view gbk, bool leaveOut) {
  thread_local Converter converter("utf-8", "gb18030");
  return Convert(converter.handle, gbk, leaveOut);
}

}  // namespace

std::optional<std::string> FromUtf8(std::string_view utf8) {
  thread_local Converter converter("gb18030", "utf-8");
  return Convert(converter.handle, utf8, false);
}

std::optional<std::string> ToUtf8(std::string_view gbk) { return ConvertToUtf8(gbk, false); }

std::string ToUtf8LeavingOut(std::string_view gbk) {
  return ConvertToUtf8(gbk, true).value_or(std::string());
}

}  // namespace gbk

int IConvConvert(const char* from, const char* to, const char* input, size_t length, char* output,
                 size_t size) {
  std::memset(output, 0, size);
  iconv_t handle = iconv_open(to, from);
  if (handle == iconv_t(-1)) return 0;
  char* in = const_cast<char*>(input);
  bool whole = iconv(handle, &in, &length, &output, &size) != size_t(-1);
  iconv_close(handle);
  return whole;
}

static char* NewText(const std::optional<std::string>& text, size_t leastSize) {
  if (!text) return nullptr;
  char* block = static_cast<char*>(std::calloc(1, std::max(leastSize, text->size() + 1)));
  if (block) text->copy(block, text->size());
  return block;
}

char* IConvConvert_UTF8ToGBK(const char* text, int) {
  constexpr size_t kBlock = 400;
  if (!text) return nullptr;
  std::optional<std::string> gbk = gbk::FromUtf8(text);
  return gbk && gbk->size() < kBlock ? NewText(gbk, kBlock) : nullptr;
}

char* IConvConvert_UTF8ToGBK_Json(const char* text, int) {
  return text ? NewText(gbk::FromUtf8(text), std::strlen(text) + 1) : nullptr;
}

char* IConvConvert_GBKToUTF8_Json(const char* text, int) {
  return text ? NewText(gbk::ToUtf8(text), std::strlen(text) + 128) : nullptr;
}

char* IConvConvert_GBKToUTF8(const char* text, int) {
  constexpr size_t kBlock = 400;
  HeapBlock<char> out(text ? static_cast<char*>(std::malloc(kBlock)) : nullptr);
  if (!out || !IConvConvert("utf-8", "gb18030//IGNORE", text, std::strlen(text), out.get(), kBlock - 1))
    return nullptr;
  out.get()[kBlock - 1] = 0;
  return out.release();
}

}  // namespace ktv
