#include "device/turn.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "device/clock.h"

namespace ktv {
namespace {

constexpr int kLongWaitMs = 2500;  // a host that is switched off costs three seconds

thread_local int turns = 0;
thread_local int mostFailures = 1;
thread_local std::vector<std::string> failures;  // their servers

}  // namespace

Turn::Turn(int failuresToGiveUp) : before_(std::exchange(mostFailures, failuresToGiveUp)) { ++turns; }

Turn::~Turn() {
  mostFailures = before_;
  if (--turns == 0) failures.clear();
}

std::string ServerName(std::string_view host, int port) {
  return std::string(host) + ":" + std::to_string(port);
}

bool IsGivenUp(const std::string& server) { return std::ranges::count(failures, server) >= mostFailures; }

void NoteFailure(const std::string& server, int64_t askedAt) {
  if (turns > 0 && MonotonicMs() - askedAt >= kLongWaitMs) failures.push_back(server);
}

}  // namespace ktv
