// URLs of all schemes, and references between them.
#pragma once

#include <cstdint>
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

KRURL* KRParseURL(const char* url);  // null when there is no host to go to, or a line break in host or path
int KRURL_Destroy(KRURL* url);

// The index of the file scheme ("http://", "vod://", "VOD2://", "awb://") that begins the text, or -1.
int FindUrlScheme(std::string_view text);
size_t UrlSchemeLength(int scheme);

std::string MakeAbsolute(std::string_view base, std::string_view reference);
std::string DirectoryOf(std::string_view path);

void urlencode(const char* source, int unused, char* destination, int size);
char char_to_hex(int value);
int is_alpha_number_char(int c);

}  // namespace ktv
