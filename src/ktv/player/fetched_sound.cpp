/*
 * Brings a sound in on a job of its own while the listener can already read what has come.
 * FetchSound ties both ends to one Fetched: the job adds pieces with Put, the returned reader
 * takes them out in order, and an empty piece marks the end. FetchWholeSound drives that reader
 * until it gives nothing.
 */
#include "ktv/player/fetched_sound.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <span>
#include <utility>

#include "device/worker.h"

namespace ktv {

namespace {

using namespace std::chrono_literals;

constexpr size_t kPiece = 16 * 1024;

class Fetched {
 public:
  // Nothing: it is over. False: no more is taken.
  bool Put(std::span<const uint8_t> piece) {
    constexpr size_t kLongest = 64 << 20;
    std::lock_guard held(lock_);
    bytes_.insert(bytes_.end(), piece.begin(), piece.end());
    // The piece that reaches 64 MB is still kept, but it is the last one.
    isWhole_ = piece.empty() || bytes_.size() >= kLongest;
    changed_.notify_all();
    return !isWhole_;
  }

  // Waits until there are bytes, the sound is over or goesOn says no. The 50 ms limit makes it ask
  // goesOn again even when no piece arrives. A result of 0 means over or no longer wanted.
  int Take(std::span<uint8_t> to, const std::function<bool()>& goesOn) {
    std::unique_lock held(lock_);
    while (taken_ == bytes_.size() && !isWhole_ && goesOn()) changed_.wait_for(held, 50ms);
    const size_t count = std::min(bytes_.size() - taken_, to.size());
    std::copy_n(bytes_.begin() + ptrdiff_t(taken_), count, to.begin());
    taken_ += count;
    return int(count);
  }

 private:
  std::mutex lock_;  // for what follows
  std::condition_variable changed_;
  std::vector<uint8_t> bytes_;
  size_t taken_ = 0;
  bool isWhole_ = false;
};

}  // namespace

SoundReader ReaderOf(std::vector<uint8_t> sound) {
  return [sound = std::move(sound), at = size_t{0}](uint8_t* to, int size) mutable {
    const size_t count = std::min(sound.size() - at, size_t(size));
    std::copy_n(sound.begin() + ptrdiff_t(at), count, to);
    at += count;
    return int(count);
  };
}

SoundReader FetchSound(std::function<SoundReader()> open, std::function<bool()> goesOn) {
  auto sound = std::make_shared<Fetched>();
  const bool started =
      StartJob("sound from a server", [open = std::move(open), wanted = std::weak_ptr(sound)](Worker& self) {
        std::array<uint8_t, kPiece> piece;
        const SoundReader read = open();
        for (bool more = true; more;) {
          // No reader, a stop or a failed read all become an empty piece, which releases a
          // listener that waits in Take.
          const int got = read && !self.Stopping() ? read(piece.data(), piece.size()) : 0;
          const auto sound = wanted.lock();
          more = sound && sound->Put({piece.data(), size_t(std::max(got, 0))});
        }
      });
  // Without a job nobody would ever mark the end, and Take would wait for as long as goesOn
  // agrees.
  if (!started) sound->Put({});
  return [sound, goesOn = std::move(goesOn)](uint8_t* to, int size) {
    return sound->Take({to, size_t(size)}, goesOn);
  };
}

std::vector<uint8_t> FetchWholeSound(std::function<SoundReader()> open, const std::function<bool()>& goesOn) {
  const SoundReader read = FetchSound(std::move(open), goesOn);
  std::array<uint8_t, kPiece> piece;
  std::vector<uint8_t> whole;
  for (int got; goesOn() && (got = read(piece.data(), piece.size())) > 0;)
    whole.insert(whole.end(), piece.begin(), piece.begin() + got);
  // The loop ends in the same way for a finished and an unwanted sound, so goesOn is asked once
  // more and a half-fetched sound is dropped.
  if (!goesOn()) whole.clear();
  return whole;
}

}  // namespace ktv
