#include "device/log.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "device/box.h"
#include "device/lock.h"
#include "device/settings.h"

namespace ktv {

constexpr size_t kLongestText = 2046;
constexpr size_t kLongestDatagram = 16000;

static uint16_t usEndPoint = 6000;
static CriticalSection gSingleEvent = PTHREAD_MUTEX_INITIALIZER;
static char czBroadcastIP[32];

int gettid() { return static_cast<int>(syscall(SYS_gettid)); }

std::string BroadcastAddress(std::string_view server) {
  int first = static_cast<uint8_t>(std::atoi(std::string(server.substr(0, 15)).c_str()));
  int octets = first < 128 ? 1 : first < 192 ? 2 : 3;
  size_t dot = std::string_view::npos;
  for (int i = 0; i < octets; ++i) {
    dot = server.substr(0, 15).find('.', dot + 1);
    if (dot == std::string_view::npos) return std::string(server);
  }
  std::string address(server.substr(0, dot));
  for (int i = octets; i < 4; ++i) address += ".255";
  return address;
}

// Found once and then kept. Reads the setting without a log line of its own: the log's lock is held.
static void FindDestination() {
  std::string server = ReadSetting(kNetworkSettings, "SERVER").value_or("");
  std::string address = server.empty() ? "" : BroadcastAddress(server);
  if (address.size() < sizeof czBroadcastIP) std::strcpy(czBroadcastIP, address.c_str());
}

static std::string Message(const char* subject, int line, const char* text) {
  std::string message = "Thread:" + std::to_string(gettid()) + "  ";
  message.append(text, strnlen(text, kLongestText));
  message += "  <file: ";
  message += subject ? subject : "";
  message += "  >  <line: " + std::to_string(line) + "  >    >  < datetime: " __DATE__ "  " __TIME__ "  >";
  return message;
}

void KRDebugFunction(const char* subject, int line, const char* text) {
  if (gDebugEnable == 0 || !text) return;
  LockGuard guard(gSingleEvent);
  int descriptor = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (descriptor < 0) return;
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  if (bind(descriptor, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0) {
    if (!czBroadcastIP[0]) FindDestination();
    address.sin_port = htons(usEndPoint + 1);
    if (inet_pton(AF_INET, czBroadcastIP, &address.sin_addr) != 1) address.sin_addr.s_addr = INADDR_BROADCAST;
    int on = 1;
    setsockopt(descriptor, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
    std::string message = Message(subject, line, text);
    for (size_t at = 0; at < message.size(); at += kLongestDatagram) {
      sendto(descriptor, &message[at], std::min(kLongestDatagram, message.size() - at), MSG_NOSIGNAL,
             reinterpret_cast<sockaddr*>(&address), sizeof address);
    }
  }
  close(descriptor);
}

void DebugLog(const char* subject, int line, const char* format, ...) {
  if (gDebugEnable == 0) return;
  char text[kLongestText + 1];
  va_list values;
  va_start(values, format);
  std::vsnprintf(text, sizeof text, format, values);
  va_end(values);
  KRDebugFunction(subject, line, text);
}

// --- cursors ----------------------------------------------------------------------------------------------

static void* gCursor[10];
static int gCursorIndex;

static bool IsCursor(int n) { return n >= 0 && n < 10; }

void KRDeviceSetCursor(void* cursor, int n) { gCursor[IsCursor(n) ? n : 0] = cursor; }
void* KRDeviceGetCursor(int n) { return IsCursor(n) ? gCursor[n] : nullptr; }
void KRDeviceSetCurrentCursor(int n) {
  if (IsCursor(n)) gCursorIndex = n;
}
void* KRDeviceGetCurrentCursor() { return gCursor[gCursorIndex]; }

}  // namespace ktv
