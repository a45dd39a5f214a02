// The stand-in venue (venue/venue.py) beside a test, on all addresses of its world.
#pragma once

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <memory>
#include <thread>

namespace ktv::tests {

class StandInVenue {
 public:
  StandInVenue() {
    int words[2];
    if (pipe(words) != 0) return;
    process_ = fork();
    if (process_ == 0) {
      dup2(words[1], 1);
      close(words[0]);
      close(words[1]);
      execl("/usr/bin/python3", "python3", "venue/venue.py", nullptr);
      _exit(127);
    }
    close(words[1]);
    FILE* output = fdopen(words[0], "r");
    char line[200];
    while (!ready_ && fgets(line, sizeof line, output)) ready_ = strcmp(line, "ready\n") == 0;
    // The venue goes on to tell what it is asked, and would wait for somebody to read it.
    reader_ = std::thread([output] {
      for (char rest[4096]; fread(rest, 1, sizeof rest, output) > 0;) {
      }
      fclose(output);
    });
  }
  ~StandInVenue() {
    if (process_ <= 0) return;
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
    if (reader_.joinable()) reader_.join();
  }
  bool IsReady() const { return ready_; }

 private:
  pid_t process_ = -1;
  std::thread reader_;
  bool ready_ = false;
};

// The one that the tests of a program share. A test that plays a server itself ends it: it holds every port.
inline std::unique_ptr<StandInVenue> gStandInVenue;

// The first base of a fixture with servers of its own: the venue listens on all addresses.
struct WithoutVenue {
  WithoutVenue() { gStandInVenue.reset(); }
};

}  // namespace ktv::tests
