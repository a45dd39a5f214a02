// Sockets whose every step has a time limit.
#pragma once

#include <netinet/in.h>
#include <unistd.h>

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "device/patience.h"
#include "device/worker.h"

namespace ktv {

class Descriptor {
 public:
  explicit Descriptor(int fd = -1) : fd_(fd) {}
  ~Descriptor() { Close(); }
  Descriptor(Descriptor&& other) noexcept : fd_(std::exchange(other.fd_, -1)) {}
  Descriptor& operator=(Descriptor&& other) noexcept {
    if (this != &other) {
      Close();
      fd_ = std::exchange(other.fd_, -1);
    }
    return *this;
  }
  int get() const { return fd_; }
  explicit operator bool() const { return fd_ >= 0; }
  int release() { return std::exchange(fd_, -1); }
  void Close() {
    if (fd_ >= 0) close(std::exchange(fd_, -1));
  }

 private:
  int fd_;
};

enum class Io { kDone, kTimeOut, kClosed, kFailed, kStopped };

// "10.1.2.3" and a port. False for anything that is no dotted IPv4 address.
bool MakeAddress(std::string_view ip, int port, sockaddr_in& out);
bool IsIpv4(std::string_view text);
std::string AddressText(const sockaddr_in& address);  // "10.1.2.3"
std::string RoomGroup(std::string_view ip);  // "232.0.0." and the last octet: where a room's boxes talk

// Waits for POLLIN or POLLOUT until `deadline` (MonotonicMs; -1: for ever). `worker` ends the wait when it is
// to stop.
Io WaitFor(int fd, short events, int64_t deadline, const Worker* worker = nullptr);

// A non-blocking TCP connection.
Io Connect(Descriptor& out, std::string_view ip, int port, int64_t deadline, const Worker* worker = nullptr);
Io SendAll(int fd, const void* data, size_t size, int64_t deadline, const Worker* worker = nullptr);
// All `size` bytes; `got` counts them (also on a failure). No peer may take longer than `whole` allows.
struct ReceiveLimits {
  int64_t deadline = -1;  // MonotonicMs
  int stall = -1;         // the longest time without a byte, ms
  AnswerLimits whole = kAnswer;
};
Io ReceiveAll(int fd, void* buffer, size_t size, ReceiveLimits limits, size_t* got = nullptr,
              const Worker* worker = nullptr);

// A non-blocking socket that listens on a TCP port of any address. Invalid when a step fails; `step` names
// it.
Descriptor Listen(int port, int backlog, const char** step = nullptr);
Descriptor UdpSocket(int flags = 0);  // not bound; an invalid one when there is none
bool SendTo(int fd, const sockaddr_in& to, const void* data, size_t size);

}  // namespace ktv
