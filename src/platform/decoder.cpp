// The board's calls for the two decoders that the program feeds.
#include "platform/decoder.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "platform/board.h"

namespace ktv {
namespace {

// Bytes in a decoder's area, and so the most that one push may hand over.
constexpr int kArea = 524288;

struct Decoder {
  std::shared_ptr<Playback> playing;
  std::vector<uint8_t> area = std::vector<uint8_t>(kArea);  // lent to the feeder, also after a stop
  std::optional<int> nextTrack;                             // chosen for the next playing

  // Of the output with the same number.
  std::atomic<int> volume{50};
  // These settings are atomic because MixDecoders reads them without the lock while the board's
  // calls change them.
  std::atomic<bool> muted{false};
  std::atomic<int> semitones{0};
};

// The lock guards `playing`, `nextTrack` and `retired`. It is not recursive, so nothing that calls
// Retire or PlayingOn may hold it.
struct State {
  std::mutex lock;
  Decoder decoders[kDecoders];
  // Stopped, but perhaps not ended yet. They wait here so that nobody has to join them while a
  // source still hangs.
  std::vector<std::shared_ptr<Playback>> retired;
};

State& state = *new State;

bool Known(int decoder) { return decoder >= 0 && decoder < kDecoders; }

// Passes a choice to what plays now. The pointer is copied under the lock and called without it,
// so a slow playing does not block the other decoder.
void Select(int output, int choice, void (Playback::*select)(int)) {
  if (!Known(output)) return;
  std::shared_ptr<Playback> playing;
  {
    std::lock_guard guard(state.lock);
    playing = state.decoders[output].playing;
    // Once the track of the next start is chosen, what comes after counts for that start too.
    std::optional<int>& next = state.decoders[output].nextTrack;
    if (next) next = choice;
  }
  if (playing) (playing.get()->*select)(choice);
}

}  // namespace

// The caller shares ownership: a playing that another thread stops meanwhile stays alive until the
// caller lets go.
std::shared_ptr<Playback> PlayingOn(int decoder) {
  if (!Known(decoder)) return nullptr;
  std::lock_guard guard(state.lock);
  return state.decoders[decoder].playing;
}

// Each call also sweeps up those retired earlier that have ended since. A null playback therefore
// does nothing but sweep.
void Retire(std::shared_ptr<Playback> playback) {
  if (playback) playback->Stop();
  // Declared before the guard on purpose: locals are destroyed in reverse order, so the lock is
  // released first and the joins come after.
  std::vector<std::shared_ptr<Playback>> ended;  // destroyed, and so joined, without the lock
  std::lock_guard guard(state.lock);
  if (playback) state.retired.push_back(std::move(playback));
  // Those still running are moved to the front; from `ends` on, all have ended and can be joined
  // without a wait.
  auto ends =
      std::partition(state.retired.begin(), state.retired.end(), [](auto& old) { return !old->HasEnded(); });
  ended.assign(std::make_move_iterator(ends), std::make_move_iterator(state.retired.end()));
  state.retired.erase(ends, state.retired.end());
}

// Null for an unknown decoder, in which case what plays elsewhere is left alone.
std::shared_ptr<Playback> PlayOn(int decoder, PlaybackSetup setup) {
  if (!Known(decoder)) return nullptr;
  StopPlayingOn(decoder);
  setup.screen = decoder;
  std::shared_ptr<Playback> playback, other;
  {
    // Under the lock, so that a stop that sees the source opened finds its playing too.
    std::lock_guard guard(state.lock);
    playback = std::make_shared<Playback>(std::move(setup));
    // Normally null after the stop above. If another thread has started a playing in between, it
    // is taken out here and retired, not lost while running.
    other = std::exchange(state.decoders[decoder].playing, playback);
  }
  Retire(std::move(other));
  return playback;
}

void StopPlayingOn(int decoder) {
  if (!Known(decoder)) return;
  std::shared_ptr<Playback> old;
  {
    std::lock_guard guard(state.lock);
    // Moving out leaves the slot null, so from here on the decoder counts as idle. Retire takes
    // the lock itself and must wait until this block has ended.
    old = std::move(state.decoders[decoder].playing);
  }
  Retire(std::move(old));
}

// Unlike Retire, this also destroys playings that have not ended, and so waits for them.
void StopDecoders() {
  for (int i = 0; i < kDecoders; ++i) StopPlayingOn(i);
  // Declared before the guard, so that the joins happen once the lock is free.
  std::vector<std::shared_ptr<Playback>> retired;
  std::lock_guard guard(state.lock);
  retired.swap(state.retired);
}

void MixDecoders(const SoundBlock& block) {
  for (int i = 0; i < kDecoders; ++i) {
    std::shared_ptr<Playback> playing = PlayingOn(i);
    if (!playing) continue;
    Decoder& decoder = state.decoders[i];
    // Volume 50 becomes a factor of 0.5. A muted output is still mixed, with factor 0, instead of
    // being left out.
    playing->Mix(block, decoder.muted ? 0 : float(decoder.volume) / 100, decoder.semitones);
  }
}

}  // namespace ktv

using ktv::Playback;
using ktv::PlayingOn;
using ktv::state;

// Holds for the next start of decoder 0 only, and is used up by it.
int32_t KM_WhichAudioTrackYouWantToStart(int32_t track) {
  std::lock_guard guard(state.lock);
  state.decoders[0].nextTrack = track;
  return 0;
}

int32_t KM_MpegDecoderPlay(int32_t decoder, int32_t) {
  if (!ktv::Known(decoder)) return -1;
  ktv::PlaybackSetup setup;
  {
    std::lock_guard guard(state.lock);
    // Taken and cleared in one step, so the choice does not carry over to a later start; -1 stands
    // for no choice. The lock is given back before PlayOn, which takes it again.
    setup.track = std::exchange(state.decoders[decoder].nextTrack, std::nullopt).value_or(-1);
  }
  ktv::PlayOn(decoder, std::move(setup));
  return 0;
}

int32_t KM_MpegDecoderStop(int32_t decoder) {
  ktv::StopPlayingOn(decoder);
  return 0;
}

int32_t KM_MpegDecoderPause(int32_t decoder) {
  if (auto playing = PlayingOn(decoder)) playing->Pause(true);
  return 0;
}

int32_t KM_MpegDecoderResume(int32_t decoder) {
  if (auto playing = PlayingOn(decoder)) playing->Pause(false);
  return 0;
}

// The area is never resized, so its address holds across playings and can be read without the
// lock. With nothing playing the size is 0 and the feeder just tries again.
int32_t KM_MpegDecoderGetBuffer(int32_t decoder, void** area, int32_t* size) {
  *area = ktv::Known(decoder) ? state.decoders[decoder].area.data() : nullptr;
  auto playing = PlayingOn(decoder);
  *size = playing ? playing->Room() : 0;
  return 0;
}

int32_t KM_MpegDecoderPushBuffer(int32_t decoder, void* area, int32_t length) {
  auto playing = PlayingOn(decoder);
  // Cut to the area's size, so that a length too large does not read past its end. With nothing
  // playing, the bytes are dropped.
  if (playing && area) playing->Push(static_cast<uint8_t*>(area), std::min(length, ktv::kArea));
  return 0;
}

int32_t KM_MpegDecoderFlushBuffer(int32_t decoder) {
  if (auto playing = PlayingOn(decoder)) playing->Flush();
  return 0;
}

int32_t KM_MpegDecoderWaitingForPlayEnd(int32_t decoder) {
  auto playing = PlayingOn(decoder);
  // An idle decoder counts as played out, so a caller that waits for the end does not wait forever
  // after a stop.
  return !playing || playing->PlayedOut();
}

int32_t KM_MpegDecoderGetVideoPts(int32_t decoder, uint32_t* time) {
  auto playing = PlayingOn(decoder);
  *time = playing ? playing->Times().video : 0;
  return 0;
}

int32_t KM_MpegDecoderGetFirstVideoPts(int32_t decoder, uint32_t* time) {
  auto playing = PlayingOn(decoder);
  *time = playing ? playing->Times().firstVideo : 0;
  return 0;
}

int32_t KM_MpegDecoderSetVolume(int32_t output, int32_t volume) {
  // Kept with the decoder and not with the playing, so it also holds for what starts later.
  if (ktv::Known(output)) state.decoders[output].volume = std::clamp(volume, 0, 100);
  return 0;
}

int32_t KM_MpegDecoderSetMute(int32_t output, int32_t on) {
  if (ktv::Known(output)) state.decoders[output].muted = on != 0;
  return 0;
}

int32_t KM_MpegDecoderGetAudioStreamNumber(int32_t output) {
  auto playing = PlayingOn(output);
  return playing ? playing->TrackCount() : 0;
}

int32_t KM_MpegDecoderSelectAudioStream(int32_t output, int32_t index) {
  ktv::Select(output, index, &Playback::SelectTrack);
  return 0;
}

int32_t KM_MpegDecoderSetAudioMode(int32_t output, int32_t mode) {
  ktv::Select(output, mode, &Playback::SelectMode);
  return 0;
}

// Accepted without effect, as is the call below.
int32_t KM_MpegDecoderSetAudioOutput(int32_t) { return 0; }
int32_t KM_AudioSetPassThrough(int32_t) { return 0; }

int32_t SP_StreamSetAudioKey(int32_t decoder, int32_t semitones) {
  constexpr int most = ktv::KeyShift::kMostSemitones;
  // Takes effect with the next block that MixDecoders asks for, without a new start.
  if (ktv::Known(decoder)) state.decoders[decoder].semitones = std::clamp(semitones, -most, most);
  return 0;
}
