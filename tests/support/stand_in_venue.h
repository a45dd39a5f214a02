// The stand-in venue (venue/venue.py) beside a test, on all addresses of its world.
#pragma once

#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstring>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>

namespace ktv::tests {

class StandInVenue {
 public:
  StandInVenue() {
    int words[2], orders[2];
    if (pipe2(words, O_CLOEXEC) != 0 || pipe2(orders, O_CLOEXEC) != 0) return;
    process_ = fork();
    if (process_ == 0) {
      dup2(orders[0], 0);
      dup2(words[1], 1);
      execl("/usr/bin/python3", "python3", "venue/venue.py", "--obeys", nullptr);
      _exit(127);
    }
    close(words[1]);
    close(orders[0]);
    orders_ = orders[1];
    FILE* output = fdopen(words[0], "r");
    char line[200];
    while (!ready_ && fgets(line, sizeof line, output)) ready_ = strcmp(line, "ready\n") == 0;
    // The venue goes on to tell what it is asked, and would wait for somebody to read it.
    reader_ = std::thread([this, output] {
      for (char next[4096]; fgets(next, sizeof next, output);) {
        std::lock_guard held(lock_);
        told_ += next;
        if (told_.size() > kMostTold) told_.erase(0, told_.size() / 2);
        hasTold_.notify_all();
      }
      fclose(output);
    });
  }
  ~StandInVenue() {
    if (process_ <= 0) return;
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
    if (reader_.joinable()) reader_.join();
    close(orders_);
  }
  bool IsReady() const { return ready_; }

  // A command of a script that is about the venue alone (venue/commands/house.py), in UTF-8. Gives what the
  // venue tells meanwhile: after `state NAME`, lines "NAME... = VALUE".
  std::string Do(const std::string& command) {
    std::unique_lock held(lock_);
    told_ = "\n";
    const std::string line = command + "\n";
    if (write(orders_, line.data(), line.size()) < 0) return "";
    hasTold_.wait_for(held, std::chrono::seconds(20),
                      [this] { return told_.find("\ndone\n") != told_.npos; });
    return told_;
  }

 private:
  static constexpr size_t kMostTold = 1 << 20;
  pid_t process_ = -1;
  int orders_ = -1;
  std::thread reader_;
  std::mutex lock_;
  std::condition_variable hasTold_;
  std::string told_ = "\n";
  bool ready_ = false;
};

// The one that the tests of a program share. A test that plays a server itself ends it: it holds every port.
inline std::unique_ptr<StandInVenue> gStandInVenue;

// The first base of a fixture with servers of its own: the venue listens on all addresses.
struct WithoutVenue {
  WithoutVenue() { gStandInVenue.reset(); }
};

}  // namespace ktv::tests
