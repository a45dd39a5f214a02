#include "device/turn.h"

#include <algorithm>
#include <atomic>
#include <vector>

#include "device/clock.h"

namespace ktv {
namespace {

constexpr int kLongWaitMs = 2500;  // a host that is switched off costs three seconds

std::atomic<int> hurries{0};
thread_local int hurriesBefore = 0;
thread_local int turns = 0;  // a handler may run another one
thread_local int fetchesForGood = 0;
thread_local std::vector<std::string> failures;  // its servers

}  // namespace

Turn::Turn() {
  if (turns++ == 0) hurriesBefore = hurries;
}

Turn::~Turn() {
  if (--turns == 0) failures.clear();
}

FetchesForGood::FetchesForGood() { ++fetchesForGood; }
FetchesForGood::~FetchesForGood() { --fetchesForGood; }

std::string ServerName(std::string_view host, int port) {
  return std::string(host) + ":" + std::to_string(port);
}

bool IsGivenUp(const std::string& server) {
  return std::ranges::count(failures, server) >= (fetchesForGood > 0 ? 3 : 1);
}

void NoteFailure(const std::string& server, int64_t askedAt) {
  if (turns > 0 && MonotonicMs() - askedAt >= kLongWaitMs) failures.push_back(server);
}

void HurryTurns() { ++hurries; }

bool IsHurried() { return turns > 0 && hurries != hurriesBefore; }

int MostWaitMs(int milliseconds) {
  constexpr int kLookMs = 200;
  const bool isShort = milliseconds >= 0 && milliseconds <= kLookMs;
  return turns == 0 || isShort ? milliseconds : kLookMs;
}

}  // namespace ktv
