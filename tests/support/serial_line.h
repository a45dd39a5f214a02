// A device at the other end of a serial line: a pseudo-terminal, whose device file comes and goes as the real
// one's.
#pragma once

#include <fcntl.h>
#include <poll.h>
#include <stdlib.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <utility>

#include "device/serial.h"

namespace ktv::tests {

class SerialLine {
 public:
  // Gets all that the box has written and not yet been taken, takes its whole frames off, and answers.
  using Device = std::function<std::string(std::string& received)>;

  explicit SerialLine(Device device) : device_(std::move(device)) {
    device_end_ = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    grantpt(device_end_);
    unlockpt(device_end_);
    box_end_ = OpenBinaryLine(ptsname(device_end_), 19200);
    char folder[] = "/tmp/serialXXXXXX";
    folder_ = mkdtemp(folder);
    path_ = folder_ + "/line";
    (void)!symlink(ptsname(device_end_), path_.c_str());
    thread_ = std::thread([this] { Run(); });
  }
  ~SerialLine() {
    stopping_ = true;
    thread_.join();
    Unplug();
    rmdir(folder_.c_str());
    close(box_end_);
    close(device_end_);
  }
  void Unplug() { unlink(path_.c_str()); }
  int Descriptor() const { return box_end_; }  // the box's end
  const char* Path() const { return path_.c_str(); }

 private:
  void Run() {
    std::string received;
    while (!stopping_) {
      pollfd wait = {device_end_, POLLIN, 0};
      if (poll(&wait, 1, 20) <= 0) continue;
      char bytes[256];
      ssize_t got = read(device_end_, bytes, sizeof bytes);
      if (got <= 0) continue;
      received.append(bytes, size_t(got));
      std::string answer = device_(received);
      if (!answer.empty()) (void)!write(device_end_, answer.data(), answer.size());
    }
  }

  Device device_;
  int device_end_, box_end_;
  std::string folder_, path_;
  std::atomic<bool> stopping_ = false;
  std::thread thread_;
};

// An effects box: knows what it was told, and gives each parameter's address as its value.
class EffectsBoxPeer {
 public:
  std::string Received() {
    std::lock_guard held(lock_);
    return std::exchange(received_, "");
  }
  int Reads() const { return reads_; }  // parameters that it was asked for
  SerialLine line{[this](std::string& text) { return Answer(text); }};

 private:
  std::string Answer(std::string& text) {
    std::string answer;
    for (;;) {
      const size_t size = text.empty()                        ? 1
                          : text[0] == '\xD5'                 ? 7
                          : text.size() > 1 && text[1] == 'R' ? 6
                                                              : 9;
      if (text.size() < size) return answer;
      const std::string frame = text.substr(0, size);
      text.erase(0, size);
      if (frame.starts_with("\xD5\x05"))
        answer +=
            "\xD5\x05\x02"
            "ABC\x01";
      else if (size == 6)
        answer += frame.substr(3);
      std::lock_guard held(lock_);
      if (size != 6) received_ += frame;
      reads_ += size == 6;
    }
  }
  std::mutex lock_;
  std::string received_;
  std::atomic<int> reads_ = 0;
};

}  // namespace ktv::tests
