/*
 * Fetches files from the venue's server and finds named entries in the packs among them. A caller
 * gets the pack as a string, looks up its description, parses that and uses the names in it to
 * look up the pictures. Lookups return views into the pack, so the string must outlive them.
 * Failure shows as an empty value or false.
 */
#include "osd/phones/gift_pack.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstring>

#include "device/gbk.h"
#include "device/krstring.h"
#include "device/log.h"
#include "ktv/net/http_services.h"

namespace ktv {

namespace {

constexpr char kLog[] = "osd/osd";
constexpr size_t kLargestPack = 20'971'520;

// Entries follow the count without padding: number 2, counted from 0, starts at 4 + 2 * 72 = 148.
// They are copied out before use, so their alignment in the pack doesn't matter.
struct __attribute__((packed)) PackEntry {
  char name[64];
  int32_t length, offset;
};
static_assert(sizeof(PackEntry) == 72);

}  // namespace

std::string FetchServerFile(const std::string& path) {
  char* bytes = nullptr;
  const int length = path.empty() ? 0 : GetFileWithPath(path.c_str(), &bytes);
  HeapBlock<char> owner(bytes);
  if (length <= 0) DebugLog(kLog, __LINE__, "get file [%s] failed", path.c_str());
  return bytes ? std::string(bytes, size_t(std::max(length, 0))) : std::string();
}

std::string FetchPack(const std::string& path) {
  std::string pack = FetchServerFile(path);
  if (pack.size() <= kLargestPack) return pack;
  KRDebugFunction(kLog, __LINE__, "img File to large");
  return "";
}

std::string_view getFileBuffFromPack(std::string_view name, std::string_view pack) {
  int32_t count = 0;
  if (name.empty() || pack.size() < sizeof count) return {};
  memcpy(&count, pack.data(), sizeof count);
  const std::string wanted = gbk::Lower(name);
  size_t at = sizeof count;
  // The loop ends at the pack's end even if the count promises more entries.
  for (int32_t n = 0; n < count && at + sizeof(PackEntry) <= pack.size(); ++n, at += sizeof(PackEntry)) {
    PackEntry entry;
    memcpy(&entry, pack.data() + at, sizeof entry);
    if (entry.length <= 0 || gbk::Lower(gbk::Field(entry.name)) != wanted) continue;
    // Added in 64 bits, because offset and length together can exceed 32.
    const bool isInside = entry.offset >= 0 && int64_t{entry.offset} + entry.length <= int64_t(pack.size());
    return isInside ? pack.substr(size_t(entry.offset), size_t(entry.length)) : std::string_view();
  }
  return {};
}

Json ReadDescription(std::string_view bytes) {
  // These two marks stand for UTF-16, which neither parser is given; the mark of UTF-8 is merely
  // skipped.
  if (bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xFE\xFF")) {
    KRDebugFunction(kLog, __LINE__, "文件编码格式不对，文件应为 utf8或gbk 编码");
    return {};
  }
  if (bytes.starts_with("\xEF\xBB\xBF")) bytes.remove_prefix(3);
  Json description = Json::Parse(bytes);
  return description ? std::move(description) : Json::ParseGbk(bytes);
}

bool ReadSpot(JsonValue value, Spot& place) {
  // Both numbers are required, but "40" alone has already changed x when this returns false.
  return sscanf(value.Text().c_str(), "%d,%d", &place.x, &place.y) == 2;
}

}  // namespace ktv
