#include "device/gbk.h"

#include <iconv.h>

#include <algorithm>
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
    const size_t next = end + WholeLength(text.substr(end));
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

size_t AsciiLength(std::string_view text) {
  auto end =
      std::find_if(text.begin(), text.end(), [](char byte) { return static_cast<uint8_t>(byte) >= 0x80; });
  return end - text.begin();
}

// Up to the next ASCII character. In GBK a second byte may look like one.
size_t OtherLength(std::string_view text, bool isGbk) {
  size_t at = 0;
  while (at < text.size() && static_cast<uint8_t>(text[at]) >= 0x80) at += isGbk ? LengthAt(text, at) : 1;
  return at;
}

// Appends what the run converts to. A byte that begins no character ends the conversion, or is left out.
bool ConvertRun(iconv_t handle, std::string_view run, bool leaveOut, std::string& out) {
  iconv(handle, nullptr, nullptr, nullptr, nullptr);
  const size_t used = out.size();
  out.resize(used + run.size() * 2 + 4);  // no character grows by more than half
  char* from = const_cast<char*>(run.data());
  char* to = out.data() + used;
  size_t left = run.size(), room = out.size() - used;
  while (left > 0 && iconv(handle, &from, &left, &to, &room) == size_t(-1)) {
    if (!leaveOut) return false;
    const bool hasDigit = left > 1 && IsLead(from[0]) && IsDigit(from[1]);  // of a character of four bytes
    from += 1 + hasDigit, left -= 1 + hasDigit;
  }
  out.resize(to - out.data());
  return true;
}

// ASCII is the same on both sides and most of a JSON text: only the rest goes through the converter.
std::optional<std::string> Convert(iconv_t handle, std::string_view text, bool isGbk, bool leaveOut) {
  std::string out;
  out.reserve(text.size() * 3 / 2);
  while (!text.empty()) {
    const size_t ascii = AsciiLength(text);
    out.append(text.substr(0, ascii));
    text.remove_prefix(ascii);
    const size_t other = OtherLength(text, isGbk);
    if (other == 0) continue;
    if (handle == iconv_t(-1) || !ConvertRun(handle, text.substr(0, other), leaveOut, out)) return {};
    text.remove_prefix(other);
  }
  return out;
}

std::optional<std::string> ConvertToUtf8(std::string_view gbk, bool leaveOut) {
  thread_local Converter converter("utf-8", "gb18030");
  return Convert(converter.handle, gbk, true, leaveOut);
}

}  // namespace

std::optional<std::string> FromUtf8(std::string_view utf8) {
  thread_local Converter converter("gb18030", "utf-8");
  return Convert(converter.handle, utf8, false, false);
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
  iconv(handle, &in, &length, &output, &size);
  iconv_close(handle);
  return length == 0;  // what "//IGNORE" leaves out counts as an error too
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
