// What the panel does at one go: a touch, a message, a pass of drawings. Whom it has waited for in vain is
// not asked again before the end: a page with ten pictures of a server that trickles would hold it ten times.
// What must be sent is sent all the same.
#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <string_view>

namespace ktv {

// Of its thread, and one may run within another. Threads without one, which hold nobody up, ask as often as
// they like.
class Turn {
 public:
  // The part of a turn that fetches what stays for the evening: a server may be late with one or two
  // pictures.
  static constexpr int kForTheEvening = 3;
  static constexpr int kMustBeSent = std::numeric_limits<int>::max();

  explicit Turn(int failuresToGiveUp = 1);
  ~Turn();
  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;

 private:
  const int before_;
};

std::string ServerName(std::string_view host, int port);
bool IsGivenUp(const std::string& server);
// Asked at that MonotonicMs. A quick failure may be one request's: its server is not given up.
void NoteFailure(const std::string& server, int64_t askedAt);

}  // namespace ktv
