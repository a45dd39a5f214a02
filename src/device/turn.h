// What the panel does at one go: a touch, a message, a pass of drawings. Whom it has waited for in vain is
// not asked again before the end: a page with ten pictures of a server that trickles would hold it ten times.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace ktv {

// Of its thread. Threads without one, which hold nobody up, ask as often as they like.
class Turn {
 public:
  Turn();
  ~Turn();
  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;
};

std::string ServerName(std::string_view host, int port);
bool IsGivenUp(const std::string& server);
void NoteFailure(const std::string& server,
                 int64_t askedAt);  // MonotonicMs; a quick one may be another's fault

}  // namespace ktv
