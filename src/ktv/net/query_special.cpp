// Exchanges with the venue's servers that need more than one question and one reply.

#include <poll.h>
#include <stdio.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <mutex>

#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/net/connection.h"
#include "ktv/net/query.h"
#include "ktv/net/query_core.h"
#include "ktv/net/servers.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/songlist";
constexpr int kLengthDigits = 6;
constexpr int kDatabasePort = 3233, kVolumePort = 18765;
constexpr size_t kMostVolumeRequest = 248;
constexpr int kPatienceMs = 10000;

// One connection that may outlive a call: a server that only said a status may be asked again over it.
std::mutex gTimedFetchLock;
Descriptor hSocket;

void DropPendingBytes(int fd) {
  char dropped[4096];
  while (recv(fd, dropped, sizeof dropped, MSG_DONTWAIT) > 0) {
  }
}

}  // namespace

int GetTovelDataFromServer(std::string_view frame, char** out, std::string_view address, int port) {
  if (frame.empty() || address.empty()) return 0;
  if (out) *out = nullptr;
  int64_t deadline = MonotonicMs() + kPatienceMs;
  size_t size = std::clamp<long>(atol(std::string(frame.substr(0, kLengthDigits)).c_str()), 0, frame.size());
  Descriptor connection;
  char digits[kLengthDigits + 1] = {};
  if (Connect(connection, address, port, deadline) != Io::kDone) {
    DebugLog(kLog, __LINE__, "connect error ");
    return -2;
  }
  if (SendAll(connection.get(), frame.data(), size, deadline) != Io::kDone ||
      ReceiveAll(connection.get(), digits, kLengthDigits, {deadline}) != Io::kDone) {
    DebugLog(kLog, __LINE__, "recv error");
    return -2;
  }
  int total = atoi(digits);
  if (total <= 0 || !out) {
    DebugLog(kLog, __LINE__, "szTotal < 1");
    return total;
  }
  if (total < kLengthDigits) return -3;  // it counts its own digits
  std::unique_ptr<char, FreeBlock> block(static_cast<char*>(calloc(total + 1, 1)));
  if (!block) return 0;
  memcpy(block.get(), digits, kLengthDigits);
  if (ReceiveAll(connection.get(), block.get() + kLengthDigits, total - kLengthDigits, {-1, kPatienceMs}) !=
      Io::kDone) {
    DebugLog(kLog, __LINE__, "lSengment = %d,errno = %d\n", total, errno);
    return -3;
  }
  *out = block.release();
  return total;
}

int GetVolumeDatabaseSql(std::string_view serial, int* outValue) {
  int64_t deadline = MonotonicMs() + 500;
  std::string ip;
  sockaddr_in server;
  if (!GetConnectedQueryServer(ip) || !MakeAddress(ip, kVolumePort, server)) {
    DebugLog(kLog, __LINE__, "GetConnectedQueryServer error\n");
    return 0;
  }
  Descriptor udp = UdpSocket();
  // Connected, it takes answers from this server only.
  if (!udp || connect(udp.get(), reinterpret_cast<sockaddr*>(&server), sizeof server) != 0) return 0;
  std::string request = "UTGET: " + CleanValue(serial.substr(0, kMostVolumeRequest));
  if (WaitFor(udp.get(), POLLOUT, deadline) != Io::kDone) return -2;
  send(udp.get(), request.c_str(), request.size() + 1, 0);
  int32_t value = 0;
  if (WaitFor(udp.get(), POLLIN, deadline) != Io::kDone ||
      recv(udp.get(), &value, sizeof value, MSG_DONTWAIT) != sizeof value) {
    DebugLog(kLog, __LINE__, "recvfrom Error...");
    return -1;
  }
  if (value != 0 && outValue) *outValue = value;
  return 0;
}

int GetVolumeDatabase(std::string_view serial, int* outValue) {
  int result = 0;
  for (int i = 0; i < GetQueryServerNum(); ++i) {
    result = GetVolumeDatabaseSql(serial, outValue);
    if (result >= 0) return 0;
    usleep(200);
  }
  return result;
}

int GetDataFromSQLWithTime(std::string_view text, void** out, int recordSize, std::string_view address,
                           int waitSeconds) {
  if (text.empty()) return -2;
  *out = nullptr;
  std::lock_guard held(gTimedFetchLock);
  auto fail = [](int result) {
    hSocket.Close();
    return result;
  };
  if (hSocket) {
    DropPendingBytes(hSocket.get());
  } else {
    Io io = Connect(hSocket, address, kDatabasePort, MonotonicMs() + waitSeconds * 1000);
    if (io != Io::kDone) return fail(io == Io::kTimeOut ? -4 : -3);
  }
  if (SendAll(hSocket.get(), text.data(), text.size(), MonotonicMs() + kPatienceMs) != Io::kDone)
    return fail(-5);
  int32_t total = 0;
  Io io = ReceiveAll(hSocket.get(), &total, sizeof total, {MonotonicMs() + kPatienceMs});
  if (io != Io::kDone) return fail(io == Io::kTimeOut ? -6 : -7);
  if (total <= 0 || recordSize <= 0) return total;
  int64_t size = static_cast<int64_t>(total) * recordSize;
  *out = size <= kRecords.mostBytes ? malloc(size) : nullptr;
  if (!*out) return 0;
  io = ReceiveAll(hSocket.get(), *out, size, {-1, kPatienceMs, kRecords});
  if (io == Io::kTimeOut) return -6;
  return fail(io == Io::kDone ? total : -7);
}

int DownloadFileFromDatabase(std::string_view serverPath, std::string_view localPath,
                             std::string_view address, int waitSeconds) {
  if (serverPath.empty() || localPath.empty()) return 0;
  std::string request = CommandText("GetFileWithPath FilePath:%s STBIP:%s\r\n\r\n",
                                    std::string(serverPath).c_str(), m_szRealIP);
  void* data = nullptr;
  int size = GetDataFromSQLWithTime(request, &data, 1, address, waitSeconds);
  std::unique_ptr<void, FreeBlock> held(data);
  if (size <= 0 || !data) return 0;
  // Written beside it and renamed: the old file stays until the new one is whole.
  const std::string path(localPath), part = path + ".part";
  FILE* file = fopen(part.c_str(), "wb");
  if (!file) return 0;
  bool written = fwrite(data, 1, size, file) == static_cast<size_t>(size);
  written = fclose(file) == 0 && written;
  if (written && rename(part.c_str(), path.c_str()) == 0) return 1;
  unlink(part.c_str());
  return 0;
}

// The group's first server that answers says whether it misses the file; the second one must agree.
int CheckMediaPathIsNotExist_ByGroupID(std::string_view text, void** out, int recordSize, int group) {
  int left = GetQueryServerNum();
  int result = 0;
  if (out) *out = nullptr;
  for (; left > 0; --left) {
    result = GetDatabaseSql_ByGroupID(text, out, recordSize, kDatabasePort, group, 1);
    if (result >= -1) break;
    usleep(200);
  }
  for (--left; result > 0 && left > 0; --left) {
    int second = GetDatabaseSql_ByGroupID(text, nullptr, 0, kDatabasePort, group, 2);
    if (second < -1) continue;
    if (second >= 0) result = second;
    break;
  }
  if (result <= 0 && out) {
    free(*out);
    *out = nullptr;
  }
  return std::max(result, 0);
}

}  // namespace ktv
