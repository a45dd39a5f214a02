/*
 * Carries the decoded sound of a package's two tracks to the quick mixer and applies the room's
 * volume, mute, voice and pause to it. Both tracks are sent all the time, each on the channel of
 * its number, and volume alone decides which one is heard, so a switch needs no seeking. Control
 * changes and the opening of a channel take the same lock. The exit flag is 1 at rest, goes to 0
 * when a package claims the sound and back to 1 when a track ends or the package is closed.
 */
#include "ktv/player/song_image_audio.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <utility>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/player/phone_microphones.h"
#include "ktv/player/playback.h"
#include "ktv/player/song_image.h"
#include "ktv/room_slots.h"
#include "ktv/song_events.h"
#include "platform/board.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/songimage_audio";
constexpr size_t kPiece = 512;

// Starts at 1, or the first package could not claim the sound.
SharedInt SongImageAudio_Exit{1};
SharedInt SongImageAudio_Type{kVoiceTrack}, SongImageAudio_Mute{0}, SongImageAudio_Voluem{50},
    SongImageAudio_Pause{0};
std::atomic<int> SongImageAudioPts[kTracks];
std::mutex gControlLock;  // one change of the controls at a time

void SetTrackVolume(int track, int volume) {
  DebugLog(kLog, __LINE__, "call SP_QuickMixAudioSetVolume(%d,%d);", track, volume);
  SP_QuickMixAudioSetVolume(track, volume);
}

void Silence() {
  for (int track = 0; track < kTracks; ++track) SetTrackVolume(track, 0);
}

void SongImageAudioResetVolume() {
  // A type that is no track, such as 2, leaves both volumes as they stand.
  const int heard = SongImageAudio_Type;
  if (heard < 0 || heard >= kTracks) return;
  for (int track = 0; track < kTracks; ++track) {
    SetTrackVolume(track, track == heard ? SongImageAudio_Voluem.load() : 0);
  }
}

}  // namespace

// ---- Controls

int GetSongImageAudio_Exit() { return SongImageAudio_Exit; }
void SetSongImageAudio_Exit(int value) { SongImageAudio_Exit = value; }
// Test and claim are one step, so two pumps can't both get the sound.
bool BeginSongImageAudio() { return SongImageAudio_Exit.exchange(0) != 0; }

void SongImageAudioSwitch(int channel) {
  std::lock_guard held(gControlLock);
  // While muted the wish is dropped, not kept for later: unmuting brings back the earlier track.
  if (SongImageAudio_Mute) return;
  SongImageAudio_Type = channel;
  SongImageAudioResetVolume();
}

void SongImageAudioMute(int muted) {
  std::lock_guard held(gControlLock);
  SongImageAudio_Mute = muted;
  // The tracks go on being sent while muted, so the song is further on when the sound returns.
  muted ? Silence() : SongImageAudioResetVolume();
}

void SongImageAudioSetVoluem(int volume, int now) {
  std::lock_guard held(gControlLock);
  SongImageAudio_Voluem = volume;
  if (now) SongImageAudioResetVolume();
}

void SongImageAudioSetPause(int paused) {
  std::lock_guard held(gControlLock);
  SongImageAudio_Pause = paused;
  // Groups as (paused || mute): the end of a pause doesn't make a muted room loud.
  paused || SongImageAudio_Mute ? Silence() : SongImageAudioResetVolume();
}

// While other songs play, these follow the decoder's controls only.
void TakeRoomControls() {
  std::lock_guard held(gControlLock);
  SongImageAudio_Type = info.AudioChannel.load();
  SongImageAudio_Mute = info.Mute.load();
  SongImageAudio_Voluem = GetRealVolume();
  SongImageAudio_Pause = 0;
}

int SongImageGetAudioSwitch() { return SongImageAudio_Type; }
int SongImageGetAudioMute() { return SongImageAudio_Mute; }
int SongImageAudioGetVoluem() { return SongImageAudio_Voluem; }
int SongImageAudioGetPause() { return SongImageAudio_Pause; }
int SongImageAudioGetPts() { return SongImageAudioPts[kVoiceTrack]; }

// ---- Queues

void SongImageQueue::Insert(SongImageBuffer buffer) {
  {
    std::lock_guard held(lock_);
    buffers_.push_back(std::move(buffer));
  }
  // One condition serves both sides: Insert() wakes the player, Take() wakes the reader.
  changed_.notify_all();
}

bool SongImageQueue::Take(SongImageBuffer& out, int milliseconds) {
  {
    std::unique_lock held(lock_);
    // Tests for a piece on each wake-up, so a notice meant for the reader doesn't end the wait.
    if (!changed_.wait_for(held, std::chrono::milliseconds(milliseconds),
                           [this] { return !buffers_.empty(); }))
      return false;
    out = std::move(buffers_.front());
    buffers_.pop_front();
  }
  changed_.notify_all();
  return true;
}

size_t SongImageQueue::Count() const {
  std::lock_guard held(lock_);
  return buffers_.size();
}

void SongImageQueue::WaitForRoom(int milliseconds) {
  std::unique_lock held(lock_);
  // No condition is tested, so this may return early or with nothing taken; the caller has to
  // count again.
  changed_.wait_for(held, std::chrono::milliseconds(milliseconds));
}

// ---- Tracks

namespace {

// Phones and the music maker use the same channels.
void TakeChannel(int track) {
  StopMobileMicByIndex(track);
  gRoomSlots.stopMusicMaker(track);
}

bool OpenChannel(int track, const PcmFormat& format) {
  // A rate, width or channel count of 0 would also make Send() divide by zero.
  if (format.channels < 1 || format.channels > 2 || format.bits != 16 || format.rate < 1) {
    DebugLog(kLog, __LINE__, " madDecode error %d ", format.rate);
    return false;
  }
  const int result = SP_QuickMixAudioPlay(track, format.rate, format.bits, format.channels);
  DebugLog(kLog, __LINE__, "SP_QuickMixAudioPlay[%d] %d %d %d ret %d", track, format.rate, format.bits,
           format.channels, result);
  if (result != 0) return false;
  // Under the lock, a control change either is in the values read here or comes afterwards and
  // sets the volume itself. Without it, a mute in between could be lost.
  std::lock_guard held(gControlLock);
  const bool heard = SongImageAudio_Type == track && !SongImageAudio_Mute && !SongImageAudio_Pause;
  SetTrackVolume(track, heard ? SongImageAudio_Voluem.load() : 0);
  return true;
}

// False: the package ends.
bool Send(int track, const SongImageBuffer& buffer, int64_t& sent) {
  // 44100 Hz, 16 bits, 2 channels: 44100 * 16 / 8 * 2 = 176400 bytes.
  const int64_t bytesInSecond = int64_t{buffer.format.rate} * buffer.format.bits / 8 * buffer.format.channels;
  for (size_t at = 0; at < buffer.pcm.size();) {
    while (SongImageAudio_Pause && !SongImageAudio_Exit) SleepMs(1);
    if (SongImageAudio_Exit) return false;
    // Small pieces let pause and exit act quickly: 1300 bytes go as 512, 512 and 276, with a look
    // at the flags before each.
    const size_t count = std::min(kPiece, buffer.pcm.size() - at);
    if (SP_QuickMixAudioSendData(track, buffer.pcm.data() + at, static_cast<int>(count)) != 0) {
      KRDebugFunction(kLog, __LINE__, "SP_QuickMixAudioSendData error");
      return false;
    }
    at += count;
    sent += static_cast<int64_t>(count);
    // Counts what the mixer was given: 88200 bytes at 176400 a second are 500 ms. The product
    // needs 64 bits, as an int would overflow after some 12 s of such sound.
    SongImageAudioPts[track] = static_cast<int>(sent * 1000 / bytesInSecond);
  }
  return true;
}

}  // namespace

void PlaySongImageBuffers(int track, SongImageQueue& queue) {
  constexpr int kLook = 10;
  TakeChannel(track);
  SongImageAudioPts[track] = 0;
  int64_t sent = 0;
  bool isOpen = false;
  while (!SongImageAudio_Exit) {
    SongImageBuffer buffer;
    // The short wait lets the loop see the exit flag while the queue is empty.
    if (!queue.Take(buffer, kLook)) continue;
    if (buffer.pcm.empty()) {
      KRDebugFunction(kLog, __LINE__, "data over");
      break;
    }
    // The channel is opened with the first piece, which is where the format becomes known.
    if (!isOpen && !(isOpen = OpenChannel(track, buffer.format))) break;
    if (!Send(track, buffer, sent)) break;
  }
  SongImageAudio_Exit = 1;  // the other track and the package end with it
  SongImageAudioPts[track] = 0;
  // A channel that this track never opened is not stopped.
  if (isOpen) SP_QuickMixAudioStop(track);
}

}  // namespace ktv
