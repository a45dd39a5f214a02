// The reader thread: takes the stream apart, lays its packets on the playing time and decodes all its sound.
#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>

#include "platform/decoder_playback.h"

namespace ktv {
namespace {

constexpr size_t kMostTracks = 8;
constexpr int64_t kMostStamp = int64_t(1) << 50;
constexpr int64_t kMostReordering = 5 * kSecond;
constexpr int64_t kMostWithoutPacket = 16 << 20;
constexpr int kLookedAt = 4096;  // to find out the kind of stream
constexpr size_t kMostLookedAt = 65536;
constexpr int kPortionOfSamples = 4096;
constexpr std::chrono::milliseconds kPatience(150);
constexpr AVRational kFrames = {1, kSoundRate};

// Pushed bytes never carry lists of other sources.
constexpr char kPushedFormats[] = "mpeg,mpegts,mpegvideo,mp3,aac,ac3,eac3,h264,wav,flv,matroska,webm";
constexpr char kSoundFormats[] = "mp3,aac,ac3,wav,flac,ogg";

// Looks for five sync bytes 188 apart, as one 0x47 may be chance. The bytes may begin in the
// middle of a packet, so each start within the first 188 is tried: with the first sync byte at
// 100, 1040 bytes are needed.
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
    // The pack start code alone could be chance, so the marker bits of the byte after it must fit
    // too: 01xxx1xx in MPEG-2, 0010xxx1 in MPEG-1.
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
      // The third stream of the second program gets 1 * 1000 + 2 = 1002; streams in no program are
      // numbered from 1000000.
      if (program.stream_index[i] == unsigned(stream->index)) return int(p * 1000 + i);
    }
  }
  return 1000000 + stream->index;
}

}  // namespace

// FFmpeg calls this for more pushed bytes. It hands out at most the rest of one block, and tells a
// flush or stop (AVERROR_EXIT) from a marked end (AVERROR_EOF).
int Playback::Read(uint8_t* into, int size) {
  std::unique_lock guard(lock_);
  auto awake = [&] { return stopped_ || generation_ != readerGeneration_ || pushedBytes_ > 0 || endMarked_; };
  while (!changed_.wait_for(guard, kPatience, awake)) {
    // Short sounds are played without an end mark: give out what is held before it is missed.
    if (setup_.screen < 0 && Lead(false) < kSecond / 4) endMarked_ = true;
  }
  // Tested before the bytes: those pushed after a flush belong to a new stream and must not reach
  // the input that is open now.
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

void Playback::RunReader() {
  setup_.address.empty() ? PlayPushed() : PlayAddress();
  sounds_.clear();
}

// Looks at the first bytes: after a jump they come from the middle of a file, where FFmpeg may guess wrong.
InputOptions Playback::PushedFormat() {
  if (setup_.rate) return {"s16le", nullptr, setup_.rate, setup_.channels, kPortionOfSamples};
  if (setup_.screen < 0) return {nullptr, kSoundFormats};
  std::unique_lock guard(lock_);
  // Waits for 4096 bytes or the end of the input; the check for a transport stream needs at most
  // 187 + 940 = 1127. The bytes are only copied, so Read still gives them out from the start.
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
      // Only here does the reader of pushed bytes join the new generation. Until then what it lays
      // down is refused by the checks under lock_, and Read ends the old input.
      if (generation_ != readerGeneration_) {
        readerGeneration_ = generation_;
        timeline_ = {};
        for (auto& [order, sound] : sounds_) sound->Forget();
      }
    }
    Input input = OpenBytes(*this, PushedFormat());
    if (input && !ReadPackets(input.get())) continue;
    std::unique_lock guard(lock_);
    // An input can also end by damage or fail to open; then the loop opens another on what is
    // left. Draining is for a marked end with nothing unread.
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
      if (input.start_time != AV_NOPTS_VALUE) {
        // From microseconds to frames: a start at 1500000 gives a base_ of 72000, which
        // Milliseconds takes off again.
        base_ = std::clamp(av_rescale(input.start_time, kSoundRate, AV_TIME_BASE), -kMostStamp, kMostStamp);
      }
      if (input.duration > 0) total_ = input.duration / 1000;
    }
    // Without this PlayedOut would wait for ever for an address that cannot be opened.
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
      // Pushed input is held back by Room already; here only very long sound in few bytes stops
      // it. Mix does not announce each block, so the wait looks again every 10 ms.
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
  // Decoding stamps grow from packet to packet, while showing stamps jump back and forth where
  // pictures are reordered.
  int64_t stamp = dts != AV_NOPTS_VALUE ? dts : pts;
  int64_t time = timeline_.Next(stream->index), offset = 0;
  if (stamp == AV_NOPTS_VALUE) {
    timeline_.Advance(stream->index, time + duration);
  } else {
    // A stamp of 4800000 with an offset of -4752000 lands at 48000.
    offset = timeline_.OffsetFor(stream->index, stamp, duration);
    time = stamp + offset;
  }
  // A picture is shown soon after its turn to be decoded; anything else is a damaged stamp.
  if (pts != AV_NOPTS_VALUE && std::abs(pts + offset - time) > kMostReordering) pts = AV_NOPTS_VALUE;
  packet->pts = pts == AV_NOPTS_VALUE ? pts : pts + offset;
  // A packet without any stamp stays so, though a time was reckoned for it; TakeVideo then leaves
  // videoEnd_ alone.
  packet->dts = stamp == AV_NOPTS_VALUE ? stamp : time;
  packet->duration = duration;

  std::lock_guard guard(lock_);
  if (generation_ != readerGeneration_) return;
  readSincePacket_ = 0;
  packetBytes_ += packet->size;
  // Mix takes marks from the front, so their times must rise. The bytes of a packet that adds no
  // mark go into the next one, as the total already holds them.
  if (marks_.empty() || marks_.back().time < time) marks_.push_back({time, packetBytes_});
  if (stamps && stamp != AV_NOPTS_VALUE) stamps_.Set(pts == AV_NOPTS_VALUE ? time : pts + offset, offset);
}

void Playback::TakeVideo(AVFormatContext* input, AVStream* stream, Packet packet) {
  if (setup_.screen < 0 || (stream->disposition & AV_DISPOSITION_ATTACHED_PIC)) return;
  if (videoStream_ < 0) videoStream_ = stream->index;
  if (stream->index != videoStream_) return;
  PutOnTimeline(stream, packet.get(), true);
  // The picture thread may still need the parameters when the input has been closed, so each
  // packet carries its own copy.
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
  // Comes first, as the decoder passes the new stamps on to its frames. Sound supplies stamps_
  // only while no video stream has been taken.
  PutOnTimeline(stream, packet, videoStream_ < 0);
  DecodeSound(order, *sound, packet);
}

void Playback::DecodeSound(int order, SoundDecoder& sound, const AVPacket* packet) {
  sound.Decode(packet, [&](int64_t at, const int16_t* frames, int count) {
    // Locked for each run of frames, so that decoding does not hold up Mix. The track appears with
    // its first decoded sound.
    std::lock_guard guard(lock_);
    if (!stopped_ && generation_ == readerGeneration_) tracks_[order].Append(at, frames, count);
  });
}

void Playback::DrainDecoders() {
  // The last sound must be in the tracks before inputEnded_ is set, or End() could still grow
  // after PlayedOut has said yes.
  for (auto& [order, sound] : sounds_) DecodeSound(order, *sound, nullptr);
  std::lock_guard guard(lock_);
  // A flush or push since the end was marked cancels it. The reader of an address is about to
  // return and must report the end in any case.
  if (setup_.address.empty() && (generation_ != readerGeneration_ || pushedBytes_ > 0)) return;
  if (setup_.screen >= 0) packets_.push_back({});
  inputEnded_ = true;
  changed_.notify_all();
}

}  // namespace ktv
