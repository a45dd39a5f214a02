// HTTP to the venue's web server, to its transfer server and, through that one, to the cloud services.
//
//   WebReply reply = AskTransferServer("stb/getupbeauty", HttpQuery().Add("roomip", ip).Add("w", 138));
//   std::string picture = reply.Parse()["beauty"].Text();
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "device/json.h"
#include "widget/image.h"

namespace ktv {

// "key=value&..." from unescaped GBK values.
class HttpQuery {
 public:
  HttpQuery& Add(std::string_view key, std::string_view value);
  HttpQuery& Add(std::string_view key, int64_t value) { return Add(key, std::to_string(value)); }
  const std::string& Text() const { return text_; }

 private:
  std::string text_;
};

struct WebReply {
  bool answered = false;
  std::string body;      // as it came, UTF-8
  bool isBlank = false;  // not answered, though the server was there: it had nothing to say
  bool isHeard = false;  // answered, blank or refused: it need not be told again

  Json Parse() const { return Json::Parse(body); }
};

WebReply AskTransferServer(std::string_view path, const HttpQuery& query = {});
WebReply TellTransferServer(std::string_view path, const Json& body);
bool SendStatistics(const Json& event);  // false: no connection, it has not left the box

// The cloud services behind the transfer server; it knows their real addresses by these names.
enum class Cloud { kUsers, kData, kStatistics, kPayments, kCoupons };
std::string CloudAddress(Cloud service, std::string_view path, const HttpQuery& query = {});
WebReply AskCloud(std::string_view address, const char* method = "get", std::string_view parameter = {},
                  const char* expire = "0");

// The same with texts that are formed already: mode 0 GET with the parameter as query, 1 POST with it as body
// or, with a cloud address, as its parameter. 1 when a reply came: a GBK text that the caller frees; `length`
// counts the bytes that were received.
int GetMsgInfoByHttpServerInfo(int mode, const char* path, const char* cloudAddress, const char* expire,
                               const char* method, const char* parameter, char** reply, int* length,
                               const char* host, const char* port);

// Load a URL of the venue's web server; when it does not answer, the same path from the other query servers.
int GetPicFromApache(KRImage* image, const char* url);  // fills an empty record; 0 on failure
int GetFileFromApache(char** buffer, const char* url, int32_t* length);  // the caller frees the buffer

int GetFileWithPath(const char* serverPath,
                    char** buffer);  // a file on the venue server's disk: its length, or 0

}  // namespace ktv
