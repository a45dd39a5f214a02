// How long a peer may take for an answer as a whole. A limit for its next piece is no end: whoever sends a
// byte every few seconds would hold a screen for hours.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "device/clock.h"

namespace ktv {

struct AnswerLimits {
  int beginMs;       // each answer has these
  int bytesASecond;  // so many that have come give it a second more
  int mostMs;        // in any case
  int mostBytes;     // a longer one is refused, whatever the server says that it has

  int64_t Ms(size_t received) const {
    return std::min<int64_t>(beginMs + int64_t(received) * 1000 / bytesASecond, mostMs);
  }
};

// Somebody looks at a screen that waits for it: a list, a page, a picture.
constexpr AnswerLimits kAnswer = {15000, 32 << 10, 60000, 8 << 20};

// What the venue's own servers keep: all songs of a large one, skins that a hundred boxes fetch at once.
// Whoever keeps to the pace has the time for it.
constexpr AnswerLimits kRecords = {15000, 32 << 10, 60 * 60000, 64 << 20};

// Nobody does: a font that a hundred boxes fetch at once, a song's sound.
constexpr AnswerLimits kLongFile = {15000, 8 << 10, 30 * 60000, 64 << 20};

class Patience {
 public:
  explicit Patience(const AnswerLimits& limits = kAnswer) : limits_(limits), since_(MonotonicMs()) {}
  bool IsOver(size_t received) const { return waited_ + MonotonicMs() - since_ > limits_.Ms(received); }

  // What the reader does between two reads is no wait.
  void Rest() { waited_ += MonotonicMs() - since_; }
  void GoOn() { since_ = MonotonicMs(); }
  void StartAnew() {
    waited_ = 0;
    GoOn();
  }

 private:
  AnswerLimits limits_;
  int64_t since_, waited_ = 0;
};

}  // namespace ktv
