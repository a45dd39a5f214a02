// URLs of all schemes, references between them, and searching texts without regard to ASCII case.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace ktv {

enum UrlScheme : int32_t { kHttpScheme = 80, kVodScheme = 2058, kVod2Scheme = 3000, kAwbScheme = 5527 };

struct KRURL {
  int32_t scheme = kHttpScheme;  // the scheme's default port names it
  int32_t port = kHttpScheme;
  int32_t secondPort = 0;
  int32_t hasBody = 0;  // 1 for http with a "??" part: the request becomes a POST
  std::string host;
  std::string path;  // spaces are "+"
  std::string body;
};

KRURL* KRParseURL(const char* url);  // null without a host, and with a line break in host or path
int KRURL_Destroy(KRURL* url);
using UrlPtr = std::unique_ptr<KRURL>;

// The length of the "http://", "vod://", "VOD2://" or "awb://" that begins the text; 0: it has none of them.
size_t UrlSchemeLength(std::string_view text);
// It is fetched from a server. Without a scheme it is taken for an http address.
bool NamesServer(std::string_view address);

// `reference` as seen from the directory `base`. Without a URL scheme both are paths with "\".
std::string MakeAbsolute(std::string_view base, std::string reference);
std::string DirectoryOf(std::string path);

size_t FindIgnoringCase(std::string_view text, std::string_view word, size_t from = 0);
bool BeginsIgnoringCase(std::string_view text, std::string_view word);

void urlencode(const char* source, int unused, char* destination, int size);
char char_to_hex(int value);
int is_alpha_number_char(int c);

}  // namespace ktv
