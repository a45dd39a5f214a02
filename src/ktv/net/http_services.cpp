#include "ktv/net/http_services.h"

#include <cstdlib>
#include <cstring>

#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/file.h"
#include "device/gbk.h"
#include "device/http.h"
#include "device/krstring.h"
#include "device/log.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ktv/net/start_questions.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ktv/http_services";
constexpr char kServicePort[] = "8008", kStatisticsPort[] = "8765";
constexpr char kPostHead[] = "??Content-Type:application/x-www-form-urlencoded;charset=utf-8??";

// A request whose texts are UTF-8. The HTTP client takes header line and body as parts of the URL.
std::string UrlOf(std::string_view host, std::string_view port, std::string_view path, std::string_view query,
                  const std::string* body) {
  std::string url = "http://";
  url.append(host).append(":").append(port).append("/").append(path);
  if (!query.empty()) url.append("?").append(query);
  if (body) url.append(kPostHead).append(*body);
  return url;
}

WebReply Send(std::string_view host, std::string_view port, std::string_view path, std::string_view query,
              const std::string* body) {
  const std::string url = UrlOf(host, port, path, query, body);
  WebReply reply;
  const FileHandle file(KRFileOpen(url.c_str()));
  if (!file) return reply;
  reply.isHeard = WebServerAnswers(file.get());
  reply.isBlank = KRFileLength(file.get()) == 0 && HttpFileFound(file.get());
  const HeapBlock<char> bytes = ReadWhole(file.get());
  reply.answered = bytes != nullptr;
  if (bytes) reply.body.assign(bytes.get(), size_t(KRFileLength(file.get())));
  return reply;
}

std::string Utf8(std::string_view gbkText) { return gbk::ToUtf8(gbkText).value_or(std::string()); }

Json Envelope(std::string_view address, const char* expire, const char* method, std::string_view parameter) {
  Json envelope = Json::Object();
  envelope.Set("url", address).Set("expire", expire).Set("method", method).Set("param", parameter);
  return envelope;
}

// Loads from the venue's web server and then from those of the other query servers.
template <typename Load>
int LoadFromWebServers(const char* url, Load&& load) {
  int result = load(url);
  std::string own = gKtvsvrip.Get();
  const char* at = result > 0 || own.empty() ? nullptr : strstr(url, own.c_str());
  if (!at || strlen(at + own.size()) <= 1) return result > 0 ? result : 0;
  const char* path = at + own.size() + 1;
  for (int n = 0; result <= 0 && n < GetQueryServerNum(); ++n) {
    std::string server;
    if (!GetConnectedQueryServerForApache(n, server) || server == own) continue;
    result = load(("http://" + server + "/" + path).c_str());
  }
  return result > 0 ? result : 0;
}

}  // namespace

HttpQuery& HttpQuery::Add(std::string_view key, std::string_view value) {
  if (!text_.empty()) text_ += '&';
  text_.append(key).append("=");
  for (char byte : CleanValue(value)) {
    if (strchr("&#%?+", byte)) {
      char escaped[4];
      snprintf(escaped, sizeof escaped, "%%%02X", uint8_t(byte));
      text_ += escaped;
    } else {
      text_ += byte;
    }
  }
  return *this;
}

WebReply AskTransferServer(std::string_view path, const HttpQuery& query) {
  return Send(gTransfersvrip.Get(), kServicePort, path, Utf8(query.Text()), nullptr);
}

WebReply TellTransferServer(std::string_view path, const Json& body) {
  std::string text = body.Print();
  return Send(gTransfersvrip.Get(), kServicePort, path, {}, &text);
}

bool SendStatistics(const Json& event) {
  std::string text = event.Print();
  return HttpDeliver(UrlOf(gTransfersvrip.Get(), kStatisticsPort, "vod_data_report.do", {}, &text).c_str());
}

std::string CloudAddress(Cloud service, std::string_view path, const HttpQuery& query) {
  static constexpr const char* kNames[] = {"users.cloud", "data.cloud", "statistics.cloud", "pay.cloud",
                                           "coupons.cloud"};
  std::string address = "http://";
  address.append(kNames[int(service)]).append(path);
  if (!query.Text().empty()) address.append(path.find('?') == path.npos ? "?" : "&").append(query.Text());
  return address;
}

WebReply AskCloud(std::string_view address, const char* method, std::string_view parameter,
                  const char* expire) {
  return TellTransferServer("stb/tranproxy", Envelope(address, expire, method, parameter));
}

int GetMsgInfoByHttpServerInfo(int mode, const char* path, const char* cloudAddress, const char* expire,
                               const char* method, const char* parameter, char** reply, int* length,
                               const char* host, const char* port) {
  if ((mode != 0 && mode != 1) || !path || !host || !port) return 0;
  std::string_view given = parameter ? parameter : "";
  std::string body;
  if (mode == 1) {
    body = cloudAddress && *cloudAddress
               ? Envelope(cloudAddress, expire ? expire : "", method ? method : "", given).Print()
               : Utf8(given);
  }
  std::string query = mode == 0 ? Utf8(given) : std::string();
  if (!given.empty() && query.empty() && body.empty()) {
    KRDebugFunction(kSource, __LINE__, "http convert error");
    return 0;
  }
  WebReply answer = Send(host, port, Utf8(path), query, mode == 1 ? &body : nullptr);
  if (!answer.answered) return 0;
  if (length) *length = int(answer.body.size());
  if (reply) {
    std::string text = gbk::FromUtf8(answer.body).value_or(answer.body);
    *reply = static_cast<char*>(calloc(1, std::max(text.size(), answer.body.size()) + 1));
    if (!*reply) return 0;
    memcpy(*reply, text.data(), text.size());
  }
  return 1;
}

int GetPicFromApache(KRImage* image, const char* url) {
  if (!image || !url) {
    KRDebugFunction(kSource, __LINE__, "pThis = NULL || file = NULL\n");
    return 0;
  }
  return LoadFromWebServers(url, [&](const char* from) { return KRImageLoadSync(image, from); });
}

int GetFileFromApache(char** buffer, const char* url, int32_t* length) {
  if (!buffer || !url || !length) return 0;
  return LoadFromWebServers(url, [&](const char* from) { return KRFileLoadSync(buffer, from, length); });
}

int GetFileWithPath(const char* serverPath, char** buffer) {
  if (!serverPath || !*serverPath || !buffer) return 0;
  auto file = Query<char>(
      Ask::kVenue, CommandText("GetFileWithPath FilePath:%s STBIP:%s\r\n\r\n", serverPath, m_szRealIP));
  int length = int(file.size());
  if (length > 0) *buffer = file.release();
  return length;
}

}  // namespace ktv
