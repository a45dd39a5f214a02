#include "platform/decoder_playback.h"

#include <algorithm>
#include <chrono>
#include <cstring>

namespace ktv {
namespace {

constexpr int kFirstPush = 524288;
constexpr int kLaterPush = 172032;
constexpr int kLeastSoundPush = 4096;
constexpr int64_t kLeastAhead = 256 * 1024;  // bytes that may always wait
constexpr int64_t kMostAhead = 32 << 20;     // and that never may
constexpr int64_t kSecond = kSoundRate;
constexpr int64_t kMostSoundAhead = 60 * kSecond;  // a few bytes can hold hours of silence
constexpr int64_t kMostApart = kSecond * 3 / 2;    // of sound and picture in a stream
constexpr int64_t kMostApartInFiles = 5 * kSecond;
constexpr int64_t kStreamsAppear = 2 * kSecond;  // playing time after which a new stream changes no choice
constexpr int64_t kPicture = kSecond / 25;       // where a stream does not say how long a picture lasts
constexpr size_t kPicturesAhead = 8;
constexpr size_t kMostTracks = 8;
constexpr int64_t kMostStamp = int64_t(1) << 50;
constexpr int64_t kMostWithoutPacket = 16 << 20;
constexpr int kLookedAt = 4096;  // to find out the kind of stream
constexpr size_t kMostLookedAt = 65536;
constexpr std::chrono::milliseconds kPatience(150);
constexpr AVRational kFrames = {1, kSoundRate};

// Pushed bytes never carry lists of other sources.
constexpr char kPushedFormats[] = "mpeg,mpegts,mpegvideo,mp3,aac,ac3,eac3,h264,wav,flv,matroska,webm";
constexpr char kSoundFormats[] = "mp3,aac,ac3,wav,flac,ogg";

bool IsTransportStream(const uint8_t* bytes, size_t count) {
  constexpr size_t kPacket = 188, kPackets = 5;
  for (size_t i = 0; i < kPacket && i + kPacket * kPackets <= count; ++i) {
    size_t n = 0;
    while (n < kPackets && bytes[i + n * kPacket] == 0x47) ++n;
    if (n == kPackets) return true;
  }
  return false;
}

bool IsProgramStream(const uint8_t* bytes, size_t count) {
  for (size_t i = 0; i + 5 <= count; ++i) {
    bool pack = bytes[i] == 0 && bytes[i + 1] == 0 && bytes[i + 2] == 1 && bytes[i + 3] == 0xba;
    if (pack && ((bytes[i + 4] & 0xc4) == 0x44 || (bytes[i + 4] & 0xf1) == 0x21)) return true;
  }
  return false;
}

// Streams are numbered by what names them in the file, never by who comes first.
int TrackOrder(const AVFormatContext* input, const AVStream* stream) {
  if (std::strcmp(input->iformat->name, "mpeg") == 0) return stream->id;
  for (unsigned p = 0; p < input->nb_programs; ++p) {
    const AVProgram& program = *input->programs[p];
    for (unsigned i = 0; i < program.nb_stream_indexes; ++i) {
      if (program.stream_index[i] == unsigned(stream->index)) return int(p * 1000 + i);
    }
  }
  return 1000000 + stream->index;
}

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
  paused_ = on;
  changed_.notify_all();
}

void Playback::Flush() {
  std::lock_guard guard(lock_);
  Drop();
}

void Playback::Drop() {
  ++generation_;
  pushed_.clear();
  pushedOffset_ = 0;
  pushedBytes_ = 0;
  readSincePacket_ = 0;
  endMarked_ = false;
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
  position_ = 0;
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
  std::lock_guard guard(lock_);
  if (stopped_ || empty) return;
  pushed_.emplace_back(bytes, bytes + count);
  pushedBytes_ += count;
  first_ = endMarked_ = inputEnded_ = false;
  changed_.notify_all();
}

int Playback::Read(uint8_t* into, int size) {
  std::unique_lock guard(lock_);
  auto awake = [&] { return stopped_ || generation_ != readerGeneration_ || pushedBytes_ > 0 || endMarked_; };
  while (!changed_.wait_for(guard, kPatience, awake)) {
    // Short sounds are played without an end mark: give out what is held before it is missed.
    if (setup_.screen < 0 && Lead(false) < kSecond / 4) endMarked_ = true;
  }
  if (stopped_ || generation_ != readerGeneration_) return AVERROR_EXIT;
  if (pushedBytes_ == 0) return AVERROR_EOF;
  if (readSincePacket_ > kMostWithoutPacket) {  // whatever this is, it is no stream
    readSincePacket_ = 0;
    return AVERROR_INVALIDDATA;
  }
  const std::vector<uint8_t>& block = pushed_.front();
  size_t count = std::min(size_t(size), block.size() - pushedOffset_);
  std::memcpy(into, block.data() + pushedOffset_, count);
  pushedOffset_ += count;
  pushedBytes_ -= int64_t(count);
  readSincePacket_ += int64_t(count);
  if (pushedOffset_ == block.size()) {
    pushed_.pop_front();
    pushedOffset_ = 0;
  }
  return int(count);
}

bool Playback::PlayedOut() {
  std::lock_guard guard(lock_);
  if (stopped_) return true;
  if (!endMarked_) {
    endMarked_ = true;
    changed_.notify_all();
  }
  if (!inputEnded_ || !packets_.empty() || decoding_ || !pictures_.empty()) return false;
  return placed_ ? Clock() >= End() : End() == 0;
}

// ---- Reading

void Playback::RunReader() {
  setup_.address.empty() ? PlayPushed() : PlayAddress();
  sounds_.clear();
}

// Looks at the first bytes: after a jump they come from the middle of a file, where FFmpeg may guess wrong.
InputOptions Playback::PushedFormat() {
  if (setup_.rate) return {"s16le", nullptr, setup_.rate, setup_.channels, kLeastSoundPush};
  if (setup_.screen < 0) return {nullptr, kSoundFormats};
  std::unique_lock guard(lock_);
  auto enough = [&] {
    return stopped_ || generation_ != readerGeneration_ || pushedBytes_ >= kLookedAt || endMarked_;
  };
  changed_.wait(guard, enough);
  std::vector<uint8_t> bytes;
  size_t offset = pushedOffset_;
  for (auto block = pushed_.begin(); block != pushed_.end() && bytes.size() < kMostLookedAt;
       ++block, offset = 0) {
    size_t count = std::min(block->size() - offset, kMostLookedAt - bytes.size());
    bytes.insert(bytes.end(), block->begin() + ptrdiff_t(offset), block->begin() + ptrdiff_t(offset + count));
  }
  if (IsTransportStream(bytes.data(), bytes.size())) return {"mpegts"};
  if (IsProgramStream(bytes.data(), bytes.size())) return {"mpeg"};
  return {nullptr, kPushedFormats};
}

void Playback::PlayPushed() {
  while (!stopped_) {
    {
      std::unique_lock guard(lock_);
      changed_.wait(guard, [&] {
        return stopped_ || generation_ != readerGeneration_ || pushedBytes_ > 0 ||
               (endMarked_ && !inputEnded_);
      });
      if (generation_ != readerGeneration_) {
        readerGeneration_ = generation_;
        timeline_ = {};
        for (auto& [order, sound] : sounds_) sound->Forget();
      }
    }
    Input input = OpenBytes(*this, PushedFormat());
    if (input && !ReadPackets(input.get())) continue;
    std::unique_lock guard(lock_);
    if (pushedBytes_ > 0 || !endMarked_ || generation_ != readerGeneration_) continue;
    guard.unlock();
    DrainDecoders();
  }
}

void Playback::PlayAddress() {
  AddressInput source = OpenAddress(setup_.address, stopped_, true);
  {
    std::lock_guard guard(lock_);
    opened_ = source.input != nullptr;
    openFailed_ = !opened_;
    if (opened_) {
      const AVFormatContext& input = *source.input;
      if (input.start_time != AV_NOPTS_VALUE) base_ = av_rescale(input.start_time, kSoundRate, AV_TIME_BASE);
      if (input.duration > 0) total_ = input.duration / 1000;
    }
    inputEnded_ = openFailed_;
    changed_.notify_all();
  }
  if (!source.input) return;
  for (;;) {
    if (ReadPackets(source.input.get())) {
      DrainDecoders();
      return;
    }
    if (stopped_) return;
    std::lock_guard guard(lock_);  // flushed: go on from here
    readerGeneration_ = generation_;
    timeline_ = {};
  }
}

bool Playback::ReadPackets(AVFormatContext* input) {
  videoStream_ = -1;
  bool fed = setup_.address.empty();
  for (;;) {
    {
      std::unique_lock guard(lock_);
      auto gone = [&] { return stopped_ || generation_ != readerGeneration_; };
      auto enough = [&] { return fed ? Lead(false) >= kMostSoundAhead : Full(); };
      while (!gone() && enough()) changed_.wait_for(guard, std::chrono::milliseconds(10));
      if (gone()) return false;
    }
    Packet packet(av_packet_alloc());
    if (av_read_frame(input, packet.get()) < 0) {
      std::lock_guard guard(lock_);
      return !stopped_ && generation_ == readerGeneration_;
    }
    AVStream* stream = input->streams[packet->stream_index];
    AVMediaType type = stream->codecpar->codec_type;
    if (type == AVMEDIA_TYPE_AUDIO) TakeSound(input, stream, packet.get());
    if (type == AVMEDIA_TYPE_VIDEO) TakeVideo(input, stream, std::move(packet));
  }
}

void Playback::PutOnTimeline(AVStream* stream, AVPacket* packet, bool stamps) {
  auto clean = [&](int64_t stamp) {
    if (stamp == AV_NOPTS_VALUE) return stamp;
    int64_t time = av_rescale_q(stamp, stream->time_base, kFrames);
    return time < -kMostStamp || time > kMostStamp ? AV_NOPTS_VALUE : time;
  };
  int64_t pts = clean(packet->pts), dts = clean(packet->dts);
  int64_t duration =
      std::clamp<int64_t>(av_rescale_q(packet->duration, stream->time_base, kFrames), 0, 10 * kSecond);
  if (duration == 0 && stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO) duration = kPicture;
  int64_t stamp = dts != AV_NOPTS_VALUE ? dts : pts;
  int64_t time = timeline_.Next(stream->index), offset = 0;
  if (stamp == AV_NOPTS_VALUE) {
    timeline_.Advance(stream->index, time + duration);
  } else {
    offset = timeline_.OffsetFor(stream->index, stamp, duration);
    time = stamp + offset;
  }
  packet->pts = pts == AV_NOPTS_VALUE ? pts : pts + offset;
  packet->dts = stamp == AV_NOPTS_VALUE ? stamp : time;
  packet->duration = duration;

  std::lock_guard guard(lock_);
  if (generation_ != readerGeneration_) return;
  readSincePacket_ = 0;
  packetBytes_ += packet->size;
  if (marks_.empty() || marks_.back().time < time) marks_.push_back({time, packetBytes_});
  if (stamps && stamp != AV_NOPTS_VALUE) stamps_.Set(pts == AV_NOPTS_VALUE ? time : pts + offset, offset);
}

void Playback::TakeVideo(AVFormatContext* input, AVStream* stream, Packet packet) {
  if (setup_.screen < 0 || (stream->disposition & AV_DISPOSITION_ATTACHED_PIC)) return;
  if (videoStream_ < 0) videoStream_ = stream->index;
  if (stream->index != videoStream_) return;
  PutOnTimeline(stream, packet.get(), true);
  std::shared_ptr<AVCodecParameters> codec(avcodec_parameters_alloc(), [](AVCodecParameters* parameters) {
    avcodec_parameters_free(&parameters);
  });
  if (avcodec_parameters_copy(codec.get(), stream->codecpar) < 0) return;
  std::lock_guard guard(lock_);
  if (generation_ != readerGeneration_) return;
  videoSeen_ = true;
  if (packet->dts != AV_NOPTS_VALUE) videoEnd_ = std::max(videoEnd_, packet->dts + packet->duration);
  packets_.push_back({std::move(packet), std::move(codec)});
  changed_.notify_all();
}

void Playback::TakeSound(AVFormatContext* input, AVStream* stream, AVPacket* packet) {
  int order = TrackOrder(input, stream);
  if (!sounds_.count(order) && sounds_.size() >= kMostTracks) return;
  std::unique_ptr<SoundDecoder>& sound = sounds_[order];
  if (!sound || !sound->Decodes(stream->codecpar->codec_id)) {
    sound = std::make_unique<SoundDecoder>(stream->codecpar);
  }
  PutOnTimeline(stream, packet, videoStream_ < 0);
  DecodeSound(order, *sound, packet);
}

void Playback::DecodeSound(int order, SoundDecoder& sound, const AVPacket* packet) {
  sound.Decode(packet, [&](int64_t at, const int16_t* frames, int count) {
    std::lock_guard guard(lock_);
    if (!stopped_ && generation_ == readerGeneration_) tracks_[order].Append(at, frames, count);
  });
}

void Playback::DrainDecoders() {
  for (auto& [order, sound] : sounds_) DecodeSound(order, *sound, nullptr);
  std::lock_guard guard(lock_);
  if (setup_.address.empty() && (generation_ != readerGeneration_ || pushedBytes_ > 0)) return;
  if (setup_.screen >= 0) packets_.push_back({});
  inputEnded_ = true;
  changed_.notify_all();
}

// ---- Pictures

void Playback::RunPictures() {
  std::unique_lock guard(lock_);
  while (!stopped_) {
    if (painterGeneration_ != generation_) {
      painterGeneration_ = generation_;
      if (video_) avcodec_flush_buffers(video_.get());
    }
    if (ShowDuePicture()) continue;
    if (pictures_.size() < kPicturesAhead && !packets_.empty()) {
      VideoPacket next = std::move(packets_.front());
      packets_.pop_front();
      double late = 0;
      if (placed_ && next.packet && next.packet->dts != AV_NOPTS_VALUE) {
        late = double(Clock() - next.packet->dts) / kSecond / std::max(PlatSpeed(), 1.0);
      }
      decoding_ = true;
      guard.unlock();
      DecodePictures(next, late);
      guard.lock();
      decoding_ = false;
      continue;
    }
    double wait = 0.02;
    if (moving_ && !pictures_.empty()) {
      wait = std::min(wait, double(pictures_.front().time - Clock()) / kSecond / PlatSpeed());
    }
    changed_.wait_for(guard, std::chrono::duration<double>(std::max(wait, 0.0005)));
  }
  video_.reset();
}

bool Playback::ShowDuePicture() {
  if (!placed_ || pictures_.empty()) return false;
  int64_t now = Clock();
  if (pictures_.front().time > now) return false;
  while (pictures_.size() > 1 && pictures_[1].time <= now) pictures_.pop_front();
  Picture picture = std::move(pictures_.front());
  pictures_.pop_front();
  shown_ = Milliseconds(picture.time);
  if (!firstShown_) firstShown_ = shown_;
  SetDecoderPicture(setup_.screen, picture.frame);
  return true;
}

void Playback::DecodePictures(const VideoPacket& next, double late) {
  if (next.codec && (!video_ || video_->codec_id != next.codec->codec_id))
    video_ = OpenCodec(next.codec.get());
  if (!video_) return;
  // A machine that does not keep up leaves out what no other picture needs, then all up to the next whole
  // one.
  video_->skip_frame = late > 0.2 ? AVDISCARD_NONREF : AVDISCARD_DEFAULT;
  if (late > 2 && next.packet && !(next.packet->flags & AV_PKT_FLAG_KEY)) return;
  avcodec_send_packet(video_.get(), next.packet.get());
  Frame frame(av_frame_alloc());
  while (avcodec_receive_frame(video_.get(), frame.get()) >= 0) {
    TakePicture(frame.release());
    frame.reset(av_frame_alloc());
  }
  if (!next.packet) avcodec_flush_buffers(video_.get());
}

void Playback::TakePicture(AVFrame* frame) {
  std::shared_ptr<AVFrame> owner(frame, [](AVFrame* old) { av_frame_free(&old); });
  auto picture = std::make_shared<VideoFrame>();
  picture->width = frame->width;
  picture->height = frame->height;
  picture->format = frame->format;
  for (int i = 0; i < 4; ++i) {
    picture->planes[i] = frame->data[i];
    picture->pitches[i] = frame->linesize[i];
  }
  picture->colourSpace = frame->colorspace;
  picture->fullRange = frame->color_range == AVCOL_RANGE_JPEG;
  picture->owner = std::move(owner);

  std::lock_guard guard(lock_);
  if (stopped_ || generation_ != painterGeneration_) return;
  int64_t duration = frame->pkt_duration > 0 ? frame->pkt_duration : kPicture;
  int64_t time = frame->best_effort_timestamp;
  if (time == AV_NOPTS_VALUE) time = pictureEnd_;
  pictureEnd_ = std::max(pictureEnd_, time + duration);
  pictures_.push_back({time, duration, std::move(picture)});
}

// ---- Sound and time

int64_t Playback::Clock() const {
  if (!moving_) return position_;
  return std::clamp(blockStart_ + int64_t((PlatSeconds() - blockWhen_) * kSecond), blockStart_ - kSecond,
                    position_);
}

int Playback::Mode() const {
  if (chosen_) return mode_;
  return tracks_.size() == 1 && startTrack_ >= 0 ? startTrack_ : 2;
}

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
  if (!placed_ && track && !track->Empty()) start = track->Begin();
  int64_t video = videoEnd_ - start, sound = track ? track->End() - start : 0;
  if (!videoSeen_) return sound;
  if (!track) return video;
  return least ? std::min(video, sound) : std::max(video, sound);
}

int64_t Playback::BytesAhead() const { return pushedBytes_ + packetBytes_ - playedBytes_; }

// Nothing more is read until playing goes on.
bool Playback::Full() const {
  int64_t bytes = BytesAhead();
  if (bytes >= kMostAhead || Lead(false) >= kMostSoundAhead) return true;
  if (setup_.screen < 0) return bytes > setup_.mostBytes - kLeastSoundPush;
  return bytes >= kLeastAhead && (Lead(true) >= 2 * kSecond || Lead(false) >= 6 * kSecond);
}

bool Playback::ReadyToPlay() const {
  if (videoSeen_ && pictures_.empty() && (decoding_ || !packets_.empty())) return false;
  const AudioTrack* track = SoundingTrack();
  bool sound = track && !track->Empty();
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
  if (!moves) return;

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
  for (auto& [order, track] : tracks_) track.DropBefore(position_ - KeyShift::kBehind);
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
    startTrack_ = mode;
    return;
  }
  KeepChoice();
  mode_ = mode;
}

}  // namespace ktv
