#include "device/settings.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "device/log.h"

namespace ktv {

int gUsingProxy = 0;
KRString* gProxy = nullptr;
uint16_t gProxyPort = 80;

std::optional<std::string> ReadSetting(const char* path, const char* key, bool keepBlanks) {
  std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path, "re"), std::fclose);
  struct stat state;
  if (!file || fstat(fileno(file.get()), &state) != 0 || S_ISDIR(state.st_mode)) return {};
  char buffer[10000];
  while (std::fgets(buffer, sizeof buffer, file.get())) {
    KRString line = {KRStrLen(buffer), 0, buffer};
    const char* equals = std::strchr(buffer, '=');
    if (KRString_FindPChar(&line, key, 1) < 0 || !equals || equals == buffer) continue;
    std::string value(equals + 1);
    value.resize(
        StripChars(value.data(), 0, KRStrLen(value.c_str()), keepBlanks ? kWhitespace_New : kWhitespace));
    return value;
  }
  return "";
}

static KRString* Read(const char* path, const char* key, bool keepBlanks, const char* error) {
  std::optional<std::string> value = ReadSetting(path, key, keepBlanks);
  if (!value) {
    KRDebugFunction("krevice/povsock", __LINE__, error);
    return nullptr;
  }
  KRString* string = KRString_Create();
  if (string) KRString_AssignPChar(string, value->c_str());
  return string;
}

static constexpr char kNoNetwork[] = " /etc/network open error in info\n";
static constexpr char kNoConfig[] = " /usr/local/kavimor/config.in open error";

KRString* KRGetNetworkInfo(const char* key) { return Read(kNetworkSettings, key, false, kNoNetwork); }
KRString* KRGetNetworkInfo_New(const char* key) { return Read(kNetworkSettings, key, true, kNoNetwork); }
KRString* KRGetProxyInfo(const char* key) { return Read(kDecoderSettings, key, false, kNoConfig); }

int KRGetProxyInfoInt(const char* key) {
  KRStringPtr value(KRGetProxyInfo(key));
  return value ? std::atoi(value->mStr) : 0;
}

// --- asking the local network -----------------------------------------------------------------------------

namespace {

constexpr uint16_t kDiscoveryPort = 11111;

class Question {
 public:
  explicit Question(const char* text) : socket_(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    int on = 1;
    good_ = socket_ >= 0 && bind(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
    if (!good_) return;
    setsockopt(socket_, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
    address.sin_port = htons(kDiscoveryPort);
    address.sin_addr.s_addr = INADDR_BROADCAST;
    sendto(socket_, text, std::strlen(text) + 1, MSG_NOSIGNAL, reinterpret_cast<sockaddr*>(&address),
           sizeof address);
  }
  ~Question() {
    if (socket_ >= 0) close(socket_);
  }

  // 1 an answer, 0 none within a second, -1 a failed receive.
  int Answer(char (&text)[1025]) {
    pollfd ready = {socket_, POLLIN, 0};
    if (!good_ || poll(&ready, 1, 1000) <= 0) return 0;
    ssize_t length = recv(socket_, text, 1024, 0);
    if (length < 0) return -1;
    text[MinInt(static_cast<int32_t>(length), 1023)] = 0;
    return 1;
  }

 private:
  int socket_;
  bool good_;
};

// What follows the prefix; null for another text.
const char* After(const char* text, const char* prefix) {
  size_t length = std::strlen(prefix);
  return std::strncmp(text, prefix, length) == 0 ? text + length : nullptr;
}

}  // namespace

int KRFindDefaultUrl(char* buffer) {
  if (!buffer) return 0;
  Question question("looking for default url");
  for (;;) {
    char text[1025];
    int result = question.Answer(text);
    if (result <= 0) return result;
    if (const char* url = After(text, "Default URL:::::")) return KRstrcpy(buffer, url);
  }
}

int KRFindHttpProxy() {
  char text[1025];
  int result = Question("looking for http proxy").Answer(text);
  if (result <= 0) return result;
  if (After(text, "No HTTP Proxy")) gUsingProxy = 0;
  const char* host = After(text, "HTTP Proxy:::::");
  const char* colon = host ? std::strchr(host, ':') : nullptr;
  if (colon && colon > host) {
    if (!gProxy) gProxy = KRString_Create();
    KRString_AssignPCharN(gProxy, host, static_cast<int32_t>(colon - host));
    gProxyPort = static_cast<uint16_t>(std::atoi(colon + 1));
    gUsingProxy = 1;
  }
  return 1;
}

}  // namespace ktv
