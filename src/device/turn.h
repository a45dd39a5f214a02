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

// Within a turn that fetches what stays for the evening. A server may be late with one or two pictures; who
// is silent altogether is given up here, too.
class FetchesForGood {
 public:
  FetchesForGood();
  ~FetchesForGood();
  FetchesForGood(const FetchesForGood&) = delete;
  FetchesForGood& operator=(const FetchesForGood&) = delete;
};

std::string ServerName(std::string_view host, int port);
bool IsGivenUp(const std::string& server);
// Asked at that MonotonicMs. A quick failure may be one request's: its server is not given up.
void NoteFailure(const std::string& server, int64_t askedAt);

// The fire alarm waits for no server: every turn that has begun goes on as if its servers were silent.
void HurryTurns();
bool IsHurried();
int MostWaitMs(int milliseconds);  // until a wait looks again whether it is; -1: no limit

}  // namespace ktv
