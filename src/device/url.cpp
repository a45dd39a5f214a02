#include "device/url.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "device/gbk.h"
#include "device/krstring.h"

namespace ktv {
namespace {

constexpr size_t kNone = std::string_view::npos;

struct Scheme {
  std::string_view name;
  UrlScheme scheme;
};
constexpr Scheme kSchemes[] = {
    {"http", kHttpScheme}, {"vod", kVodScheme}, {"VOD2", kVod2Scheme}, {"awb", kAwbScheme}};

bool SameIgnoringCase(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return tolower(x) == tolower(y); });
}

// Takes out "/../" with the step before it, but never a part of the host or drive, which ends at `root`.
void RemoveParentSteps(std::string& text, char separator, size_t root) {
  const char step[] = {separator, '.', '.', separator, 0};
  for (size_t at = text.find(step, 1); at != kNone;) {
    size_t start = text.rfind(separator, at - 1);
    if (start == kNone || start < root) start = at;
    text.erase(start, at + 3 - start);
    at = text.find(step, std::max<size_t>(start, 1));
  }
}

// "\\" can be the second byte of a Chinese character.
size_t LastBackslash(std::string_view path) {
  size_t last = kNone;
  for (size_t at = gbk::Find(path, '\\'); at != kNone; at = gbk::Find(path, '\\', at + 1)) last = at;
  return last;
}

// Where the path begins: behind scheme and host.
size_t RootOf(std::string_view url) { return std::min(url.find('/', UrlSchemeLength(url)), url.size()); }

void RemoveDoubleSlashes(std::string& url) {
  size_t end = UrlSchemeLength(url);
  for (size_t i = end; i < url.size(); ++i) {
    bool doubled = url[i] == '/' && i + 2 < url.size() && url[i + 1] == '/';
    if (!doubled) url[end++] = url[i];
  }
  url.resize(end);
}

// In front of a reference that begins at the root: `base` up to its own root, which lies at `from` or later.
std::string_view RootPart(std::string_view base, char separator, size_t from) {
  return base.substr(0, base.find(separator, from));
}

}  // namespace

size_t FindIgnoringCase(std::string_view text, std::string_view word, size_t from) {
  if (from > text.size()) return kNone;
  auto found = std::search(text.begin() + from, text.end(), word.begin(), word.end(),
                           [](char x, char y) { return tolower(x) == tolower(y); });
  return found == text.end() && !word.empty() ? kNone : found - text.begin();
}

bool BeginsIgnoringCase(std::string_view text, std::string_view word) {
  return SameIgnoringCase(text.substr(0, word.size()), word);
}

size_t UrlSchemeLength(std::string_view text) {
  for (const Scheme& row : kSchemes) {
    if (BeginsIgnoringCase(text, row.name) && text.substr(row.name.size(), 3) == "://")
      return row.name.size() + 3;
  }
  return 0;
}

bool NamesServer(std::string_view address) {
  if (address.empty() || address[0] == '/') return false;
  return UrlSchemeLength(address) > 0 || address.find("://") == address.npos;
}

KRURL* KRParseURL(const char* text) {
  std::string_view rest = text ? text : "";
  UrlPtr url(new KRURL);
  if (size_t end = rest.find("://"); end != kNone && end > 0) {
    for (const Scheme& row : kSchemes) {
      if (SameIgnoringCase(rest.substr(0, end), row.name)) url->scheme = row.scheme;
    }
    rest.remove_prefix(end + 3);
  }
  if (rest.empty()) return nullptr;

  const size_t slash = rest[0] == '/' ? kNone : rest.find('/');
  url->host = rest.substr(0, slash);
  rest = slash == kNone ? "" : rest.substr(slash);

  url->port = url->scheme;
  if (size_t colon = url->host.find(':'); colon != kNone && colon > 0) {
    long port = std::strtol(url->host.c_str() + colon + 1, nullptr, 10);
    if (port >= 0 && port < 65535) url->port = port;
    url->host.resize(colon);
  }
  if (url->scheme != kHttpScheme) url->secondPort = url->port + (url->scheme == kVodScheme);

  const size_t body = rest.find("??");
  url->path = rest.substr(0, body);
  if (body != kNone) url->body = rest.substr(body + 2);
  if (url->path.empty()) url->path = "/";
  std::replace(url->path.begin(), url->path.end(), ' ', '+');
  url->hasBody = url->scheme == kHttpScheme && !url->body.empty();

  // They go into a request's head, where a line break would begin a line of its own.
  if ((url->host + url->path).find_first_of("\r\n") != kNone) return nullptr;
  return url.release();
}

int KRURL_Destroy(KRURL* url) {
  delete url;
  return url != nullptr;
}

std::string MakeAbsolute(std::string_view base, std::string reference) {
  if (UrlSchemeLength(reference)) return reference;
  const bool fromRoot = reference.starts_with('/');
  if (UrlSchemeLength(base)) {
    reference.insert(0, fromRoot ? RootPart(base, '/', 7) : base);
    RemoveParentSteps(reference, '/', RootOf(reference));
    RemoveDoubleSlashes(reference);
  } else {
    reference.insert(0, fromRoot ? RootPart(base, '\\', 2) : base);
    std::replace(reference.begin(), reference.end(), '/', '\\');
    RemoveParentSteps(reference, '\\', 0);
  }
  if (size_t mark = reference.find('#', 1); mark != kNone) reference.resize(mark);
  return reference;
}

std::string DirectoryOf(std::string path) {
  if (UrlSchemeLength(path)) {
    RemoveParentSteps(path, '/', RootOf(path));
    const size_t last = path.rfind('/');
    return last <= 6 ? path + '/' : path.substr(0, last + 1);
  }
  const size_t last = LastBackslash(path);
  return last == kNone ? path : path.substr(0, last + 1);
}

char char_to_hex(int value) { return "0123456789ABCDEF"[value & 15]; }

int is_alpha_number_char(int c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
}

void urlencode(const char* source, int, char* destination, int size) {
  if (!source || !destination || size <= 0) return;
  char* end = destination + size;
  for (; *source && end - destination >= 4; ++source) {
    const uint8_t byte = *source;
    if (byte == ' ') {
      *destination++ = '+';
    } else if (is_alpha_number_char(byte) || std::strchr("-_.!~*'()", byte)) {
      *destination++ = byte;
    } else {
      *destination++ = '%';
      *destination++ = char_to_hex(byte >> 4);
      *destination++ = char_to_hex(byte);
    }
  }
  *destination = 0;
}

}  // namespace ktv
