/*
 * Keeps the state that the pushing caller, the reader thread, the picture thread and the sound
 * output share, and decides when playing may go on. Push queues blocks, the reader turns them into
 * tracks_ and packets_, and Mix takes sound from the chosen track and moves position_, from which
 * Clock derives the time. Drop empties the queues and raises generation_, by which the reader
 * notices that what it holds is out of date. Public calls that touch this state take lock_, which
 * is not recursive, so the private helpers expect it to be held.
 */
#include "platform/decoder_playback.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <utility>

namespace ktv {
namespace {

constexpr int kFirstPush = 524288;
constexpr int kLaterPush = 172032;
constexpr int kLeastSoundPush = 4096;
constexpr int64_t kLeastAhead = 256 * 1024;      // bytes that may always wait
constexpr int64_t kMostAhead = 32 << 20;         // and that never may
constexpr int64_t kMostApart = kSecond * 3 / 2;  // of sound and picture in a stream
constexpr int64_t kMostApartInFiles = 5 * kSecond;
constexpr int64_t kStreamsAppear = 2 * kSecond;  // playing time after which a new stream changes no choice

// Comparing the block with itself shifted by one shows that each byte equals the one before it, so
// a zero in front proves them all.
bool AllZero(const uint8_t* bytes, int count) {
  return count > 0 && bytes[0] == 0 && std::memcmp(bytes, bytes + 1, count - 1) == 0;
}

}  // namespace

// ---- Life

Playback::Playback(PlaybackSetup setup) : setup_(std::move(setup)), startTrack_(setup_.track) {
  threads_ = 1;
  if (setup_.screen >= 0) {
    ++threads_;
    painter_ = std::thread([this] {
      RunPictures();
      --threads_;
    });
  }
  reader_ = std::thread([this] {
    RunReader();
    --threads_;
  });
}

Playback::~Playback() {
  Stop();
  reader_.join();
  if (painter_.joinable()) painter_.join();
}

void Playback::Stop() {
  std::lock_guard guard(lock_);
  // The destructor calls Stop again; returning here keeps that from clearing a screen which by
  // then may show something else.
  if (stopped_) return;
  stopped_ = true;
  Drop();
  if (setup_.screen >= 0) SetDecoderPicture(setup_.screen, nullptr);
}

bool Playback::WaitUntilOpen(double seconds) {
  std::unique_lock guard(lock_);
  changed_.wait_for(guard, std::chrono::duration<double>(seconds),
                    [&] { return stopped_ || opened_ || openFailed_; });
  return opened_;
}

void Playback::Pause(bool on) {
  std::lock_guard guard(lock_);
  // Clock must be asked before paused_ is set, as it answers held_ from then on. A second pause
  // keeps the first time.
  if (on && !paused_) held_ = Clock();
  paused_ = on;
  changed_.notify_all();
}

void Playback::Flush() {
  std::lock_guard guard(lock_);
  Drop();
}

// The tracks are emptied but not removed, so the choice of sound outlives a flush. With placed_
// off, playing time is placed anew by what comes next.
void Playback::Drop() {
  ++generation_;
  pushed_.clear();
  pushedOffset_ = 0;
  pushedBytes_ = 0;
  readSincePacket_ = 0;
  endMarked_ = false;
  // The reader of an address returns at the end and nobody would set this again, while pushed
  // input can start anew.
  inputEnded_ = inputEnded_ && !setup_.address.empty();
  packets_.clear();
  pictures_.clear();
  for (auto& [order, track] : tracks_) track.Clear();
  marks_.clear();
  stamps_.Clear();
  packetBytes_ = playedBytes_ = 0;
  videoEnd_ = pictureEnd_ = 0;
  videoSeen_ = false;
  placed_ = moving_ = false;
  buffering_ = true;
  position_ = held_ = 0;
  changed_.notify_all();
}

// ---- Feeding

int Playback::Room() {
  std::lock_guard guard(lock_);
  if (stopped_ || !setup_.address.empty()) return 0;
  if (setup_.screen < 0) {
    int room = int(std::clamp<int64_t>(setup_.mostBytes - BytesAhead(), 0, setup_.mostBytes));
    return room < kLeastSoundPush ? 0 : room;
  }
  if (first_) return kFirstPush;
  return pushedBytes_ >= kLeastAhead || Full() ? 0 : kLaterPush;
}

void Playback::Push(const uint8_t* bytes, int count) {
  // A broadcast without news is pushed as zeros.
  bool empty = count <= 0 || (!setup_.rate && AllZero(bytes, count));
  if (!setup_.address.empty()) return;  // a late push for what played here before
  std::lock_guard guard(lock_);
  if (stopped_ || empty) return;
  std::vector<uint8_t> block = std::exchange(cutFrame_, {});
  block.insert(block.end(), bytes, bytes + count);
  if (setup_.rate) {  // half a frame waits for its rest: the reader may stop between two pushes
    // With two channels a frame has 4 bytes: a push of 10 queues 8 and keeps 2, and the next push
    // is joined to these.
    auto whole = block.end() - ptrdiff_t(block.size() % (size_t(setup_.channels) * sizeof(int16_t)));
    cutFrame_.assign(whole, block.end());
    block.erase(whole, block.end());
    if (block.empty()) return;
  }
  pushedBytes_ += int64_t(block.size());
  pushed_.push_back(std::move(block));
  first_ = endMarked_ = inputEnded_ = false;
  changed_.notify_all();
}

bool Playback::PlayedOut() {
  std::lock_guard guard(lock_);
  if (stopped_) return true;
  if (!endMarked_) {
    endMarked_ = true;
    changed_.notify_all();
  }
  if (!inputEnded_ || !packets_.empty() || decoding_ || !pictures_.empty()) return false;
  // Without a placed time only an empty stream counts as over; sound that Mix has not begun yet
  // still has to be heard.
  return placed_ ? Clock() >= End() : End() == 0;
}

// ---- Sound and time

int64_t Playback::Clock() const {
  if (paused_) return held_;
  if (!moving_) return position_;
  return std::clamp(blockStart_ + int64_t((PlatSeconds() - blockWhen_) * kSecond), blockStart_ - kSecond,
                    position_);
}

// The one start number means a channel when there is one track and a track when there are several:
// 1 plays the right channel on both sides, or the second track in stereo.
int Playback::Mode() const {
  if (chosen_) return mode_;
  return tracks_.size() == 1 && startTrack_ >= 0 ? startTrack_ : 2;
}

// tracks_ must not be empty, as callers dereference the result. track_ is a key and not a place,
// so a stream that appears later in front does not shift the choice.
std::map<int, AudioTrack>::const_iterator Playback::Choice() const {
  if (chosen_) {
    auto track = tracks_.find(track_);
    return track == tracks_.end() ? tracks_.begin() : track;
  }
  bool several = tracks_.size() > 1 && startTrack_ >= 0 && startTrack_ < int(tracks_.size());
  return std::next(tracks_.begin(), several ? startTrack_ : 0);
}

const AudioTrack* Playback::ChosenTrack() const { return tracks_.empty() ? nullptr : &Choice()->second; }

// From now on the choice stays, whatever streams appear later.
void Playback::KeepChoice() {
  if (chosen_ || tracks_.empty()) return;
  // Both must be worked out before chosen_ is set, for then they answer from mode_ and track_.
  int mode = Mode();
  track_ = Choice()->first;
  mode_ = mode;
  chosen_ = true;
}

// The chosen track, unless its sound has ended: then the pictures have been read far beyond it.
const AudioTrack* Playback::SoundingTrack() const {
  const AudioTrack* track = ChosenTrack();
  int64_t most = setup_.address.empty() ? kMostApart : kMostApartInFiles;
  return track && videoSeen_ && videoEnd_ - track->End() > most ? nullptr : track;
}

// How far the stream has been read beyond the playing time.
int64_t Playback::Lead(bool least) const {
  const AudioTrack* track = SoundingTrack();
  int64_t start = position_;
  // Before the first block position_ is 0, which the stream's own time need not match; the lead
  // then counts from where the sound begins.
  if (!placed_ && track && !track->Empty()) start = track->Begin();
  int64_t video = videoEnd_ - start, sound = track ? track->End() - start : 0;
  if (!videoSeen_) return sound;
  if (!track) return video;
  // With 3 s of pictures and 1 s of sound the least is 1 s, what both can play, and the most is 3
  // s, what has piled up.
  return least ? std::min(video, sound) : std::max(video, sound);
}

// packetBytes_ and playedBytes_ are running totals since the last Drop: 10000 unread, 50000 read
// and 30000 of these played leave 30000.
int64_t Playback::BytesAhead() const { return pushedBytes_ + packetBytes_ - playedBytes_; }

// Nothing more is read until playing goes on.
bool Playback::Full() const {
  int64_t bytes = BytesAhead();
  if (bytes >= kMostAhead || Lead(false) >= kMostSoundAhead) return true;
  if (setup_.screen < 0) return bytes > setup_.mostBytes - kLeastSoundPush;
  // Poorly interleaved streams may need much of one kind read to reach the other, so reading goes
  // on until the scarcer has 2 s or the other 6 s.
  return bytes >= kLeastAhead && (Lead(true) >= 2 * kSecond || Lead(false) >= 6 * kSecond);
}

bool Playback::ReadyToPlay() const {
  if (videoSeen_ && pictures_.empty() && (decoding_ || !packets_.empty())) return false;
  const AudioTrack* track = SoundingTrack();
  bool sound = track && !track->Empty();
  // No more will be read for now, so waiting for a longer lead would never end.
  if (inputEnded_ || Full()) return sound || !pictures_.empty();
  if (setup_.screen < 0) return sound && Lead(true) >= kSecond / 5;
  return Lead(true) >= (videoSeen_ && sound ? kSecond * 3 / 10 : kSecond);
}

bool Playback::MayMoveOn(int count) {
  if (buffering_) {
    if (!ReadyToPlay()) return false;
    buffering_ = false;
  }
  const AudioTrack* track = ChosenTrack();
  if (!placed_) {
    placed_ = streamsKnown_ = true;
    position_ = track && !track->Empty() ? track->Begin() : pictures_.empty() ? 0 : pictures_.front().time;
    if (!pictures_.empty()) position_ = std::min(position_, pictures_.front().time);
  }
  track = SoundingTrack();
  int64_t needed = position_ + count + (setup_.screen < 0 ? 0 : KeyShift::kAhead);
  if (track ? needed <= track->End() : position_ + count <= videoEnd_) return true;
  if (inputEnded_) return position_ < End();
  // The reader of an address waits while Full holds and Room gives nothing, so buffering here
  // would wait for bytes that never come.
  if (Full()) return true;
  buffering_ = true;
  return false;
}

int64_t Playback::End() const {
  const AudioTrack* track = ChosenTrack();
  return std::max(track ? track->End() : 0, pictureEnd_);
}

void Playback::ReadChosen(int64_t from, int count, float* out) const {
  const AudioTrack* track = ChosenTrack();
  if (!track) {
    std::fill(out, out + size_t(count) * 2, 0.f);
    return;
  }
  track->Read(from, count, out);
  int mode = Mode();
  if (mode != 0 && mode != 1) return;
  for (int i = 0; i < count; ++i) out[i * 2 + 1 - mode] = out[i * 2 + mode];
}

void Playback::Mix(const SoundBlock& block, float volume, int semitones) {
  std::lock_guard guard(lock_);
  bool moves = !stopped_ && !paused_ && MayMoveOn(block.count);
  if (moves != moving_) changed_.notify_all();
  moving_ = moves;
  if (!moves) {
    gain_ = 0;  // the sound comes back out of silence
    return;
  }

  own_.resize(size_t(block.count) * 2);
  if (semitones) {
    auto source = [this](int64_t from, int count, float* out) { ReadChosen(from, count, out); };
    shift_.Shift(semitones, position_, block.count, source, own_.data());
  } else {
    shift_.Reset();
    ReadChosen(position_, block.count, own_.data());
  }
  float step = (volume - gain_) / float(block.count);  // a jump in volume would click
  for (int i = 0; i < block.count; ++i) {
    gain_ += step;
    block.frames[i * 2] += own_[i * 2] * gain_;
    block.frames[i * 2 + 1] += own_[i * 2 + 1] * gain_;
  }
  gain_ = volume;

  blockStart_ = position_;
  blockWhen_ = block.when;
  position_ += block.count;
  heard_ += block.count;
  if (heard_ > kStreamsAppear) KeepChoice();
  // All tracks are trimmed, heard or not, or those not chosen would keep growing.
  for (auto& [order, track] : tracks_) track.DropBefore(position_ - KeyShift::kBehind);
  // With marks at 0 for 1000 bytes and at 1920 for 3000, reaching 1920 makes playedBytes_ 3000,
  // which lowers BytesAhead.
  for (; !marks_.empty() && marks_.front().time <= position_; marks_.pop_front())
    playedBytes_ = marks_.front().bytes;
  stamps_.DropBefore(position_ - kSecond);
}

// ---- What the callers ask

uint32_t Playback::Milliseconds(int64_t time) const {
  // 0 means "nothing yet", so a stream that begins at 0 begins at 1.
  return uint32_t(std::max<int64_t>((stamps_.At(time) - base_) * 1000 / kSecond, 1));
}

PlaybackTimes Playback::Times() {
  std::lock_guard guard(lock_);
  PlaybackTimes times;
  times.video = shown_;
  times.firstVideo = firstShown_;
  times.total = uint32_t(total_);
  const AudioTrack* track = ChosenTrack();
  if (placed_ && track) times.audio = Milliseconds(Clock());
  if (setup_.address.empty()) return times;
  times.firstVideo = times.firstAudio = opened_ ? 1 : 0;
  // The callers find the end by the position, and a file may be shorter than it says.
  bool over =
      inputEnded_ && packets_.empty() && !decoding_ && pictures_.empty() && placed_ && Clock() >= End();
  // One below the total stands for the end: 60000 gives 59999. A total of 1 would give 0, which
  // means not known.
  if (over && total_ > 1) times.video = times.audio = uint32_t(total_ - 1);
  return times;
}

int Playback::TrackCount() {
  std::lock_guard guard(lock_);
  return streamsKnown_ ? int(tracks_.size()) : 0;
}

void Playback::SelectTrack(int index) {
  std::lock_guard guard(lock_);
  if (!streamsKnown_) {
    startTrack_ = index;
    return;
  }
  if (index < 0 || index >= int(tracks_.size())) return;
  KeepChoice();
  track_ = std::next(tracks_.begin(), index)->first;
}

void Playback::SelectMode(int mode) {
  std::lock_guard guard(lock_);
  if (!streamsKnown_) {
    // Shares the number with SelectTrack until the streams are known, so the later of the two
    // calls counts.
    startTrack_ = mode;
    return;
  }
  KeepChoice();
  mode_ = mode;
}

}  // namespace ktv
