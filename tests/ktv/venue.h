// A small venue on the loopback for the tests: query servers at 127.0.0.2 and up, and the box's own settings.
#pragma once

#include <cstdint>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <functional>
#include <string>
#include <vector>

#include "device/box.h"
#include "device/clock.h"
#include "ktv/net/servers.h"
#include "support/peer.h"

namespace ktv::tests {

// Gives the four bytes of the value as they lie in memory, so the string may hold zero bytes and
// its length is 4 for each value.
inline std::string Number(int32_t value) {
  return std::string(reinterpret_cast<char*>(&value), sizeof value);
}

// Fields not named here are zero. An address longer than its field is cut and still ends with a
// zero byte.
inline QueryServerInfo QueryServer(const char* ip, int id = 1, int valid = 1) {
  QueryServerInfo server = {};
  snprintf(server.mQueryServerIP, sizeof server.mQueryServerIP, "%s", ip);
  server.mQueryServerID = id;
  server.mQueryIsValid = valid;
  return server;
}

inline void UseQueryServers(const std::vector<const char*>& ips) {
  std::vector<QueryServerInfo> servers;
  for (const char* ip : ips) servers.push_back(QueryServer(ip));
  SetQueryServer(servers.data(), static_cast<int>(servers.size()));
}

inline void WriteNetworkSettings(const std::string& text) { std::ofstream("/etc/network") << text; }

template <typename Condition>
bool Eventually(Condition&& condition, int milliseconds = 30000) {
  for (int64_t end = MonotonicMs() + milliseconds; MonotonicMs() < end; SleepMs(5)) {
    if (condition()) return true;
  }
  // One more look after the deadline, so that a condition met during the last sleep still counts,
  // and one is asked at least once with a limit of 0.
  return condition();
}

}  // namespace ktv::tests
