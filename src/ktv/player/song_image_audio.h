// The two tracks of a song package on their way to the mixer.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <vector>

#include "ktv/player/mad_decode.h"

namespace ktv {

constexpr int kVoiceTrack = 0, kTracks = 2;

// 1: no package sounds, or the one that does must stop.
int GetSongImageAudio_Exit();
void SetSongImageAudio_Exit(int value);
bool BeginSongImageAudio();  // false: an earlier package still sounds

// Decoded sound that waits for the mixer. Nothing in a piece: the track's end.
struct SongImageBuffer {
  std::vector<uint8_t> pcm;
  PcmFormat format;
};

class SongImageQueue {
 public:
  void Insert(SongImageBuffer buffer);
  bool Take(SongImageBuffer& out, int milliseconds);  // false: nothing came
  size_t Count() const;
  void WaitForRoom(int milliseconds);  // until something was taken

 private:
  mutable std::mutex lock_;
  std::condition_variable changed_;
  std::deque<SongImageBuffer> buffers_;
};

// Plays a track on the mixer channel of its number, until its end, an error, or the package's end.
void PlaySongImageBuffers(int track, SongImageQueue& queue);

// Volume, mute and voice as the room has them now, and no pause.
void TakeRoomControls();

}  // namespace ktv
