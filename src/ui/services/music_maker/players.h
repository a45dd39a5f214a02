// The music maker's sound: its samples, and three players that each feed one channel of the quick mixer.
#pragma once

#include <array>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "device/worker.h"

namespace ktv::music_maker {

constexpr int kKeys = 32, kPads = 8, kSamples = 64, kFirstDrumSample = 56, kPlayers = 3;
constexpr int kFirstPad = 0x100;  // notes: a key's number, or this and twice the pad's

std::string SampleName(int sample);
constexpr int SampleOf(int note, int octaveOffset) {
  return note < kFirstPad ? note + octaveOffset : kFirstDrumSample + (note - kFirstPad) / 2;
}

using Samples = std::vector<std::string>;  // whole WAV files in their order; empty: the venue has none

// Fetches those that were not asked for yet, until one gets no answer. `showProgress` gets per cent.
void LoadMusic(Samples& samples, const std::function<void(int)>& showProgress);

enum class Instrument { kNone, kPiano, kDrums };
float ShareBeforeCut(Instrument instrument, int sample);  // of a note, when the next one waits

// They run for as long as this lives. The samples must not change meanwhile.
class Players {
 public:
  explicit Players(const Samples& samples);
  ~Players();

  void Play(int sample);  // by the next player in turn; dropped when too many wait
  void KeepNewest();      // of each player's waiting notes
  void DropWaiting();
  void Silence(int channel);  // somebody else needs it; waits a moment for that

  std::atomic<Instrument> instrument = Instrument::kNone;

 private:
  struct Player {
    std::optional<int> sounding;  // handed over, and no longer among those that wait
    std::deque<int> waiting;
    std::atomic<bool> isAskedToCut = false, isSilenced = false;
    Worker thread;
  };

  void MakeMusicThread(int channel);
  void Sound(int channel, int sample);

  const Samples& samples_;
  std::mutex lock_;
  std::condition_variable changed_;
  bool isEnding_ = false;
  int turn_ = 0;
  std::array<Player, kPlayers> players_;
};

}  // namespace ktv::music_maker
