// Songs made at test time, and an ear for what the speakers get.
//
// The picture is black and white in turn, white in the first half of every second. Track n sounds at
// kTrackTones[n] on the left and at one and a half times that on the right; while the picture is white a tone
// of kFlashTone is added.
#pragma once

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <thread>
#include <vector>

#include "platform/board.h"
#include "platform/internal.h"
#include "platform/plat.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

namespace ktv::tests {

// Sound goes to the layer's own sink, and no window opens, whatever the machine has.
inline const int withoutDevices =
    setenv("SDL_AUDIODRIVER", "dummy", 0) + setenv("SDL_VIDEODRIVER", "dummy", 0);

constexpr double kTrackTones[] = {440, 1000};
constexpr double kFlashTone = 5000;

struct SongMaker {
  const char* format = "vob";  // MPEG program stream
  AVCodecID videoCodec = AV_CODEC_ID_MPEG2VIDEO, soundCodec = AV_CODEC_ID_MP2;
  // The sound ends at the earlier of the two times. The default of 1e9 lets it last as long as the
  // pictures; a smaller value makes a song that falls silent early.
  double seconds = 10, soundSeconds = 1e9;
  // firstTone shifts where the tracks start in kTrackTones, so tracks and firstTone together must
  // not exceed its two entries.
  int width = 320, height = 180, tracks = 2, firstTone = 0;
  int64_t bitRate = 1000000;
  bool noise = false;  // pictures that are hard to compress
  bool video = true;

  // Encodes a whole song in memory: it opens the encoders, writes the header, feeds the streams in
  // order of time, empties the encoders and writes the trailer. The result is empty if the
  // container refuses the streams.
  std::vector<uint8_t> Make() const {
    av_log_set_level(AV_LOG_QUIET);
    AVFormatContext* output = nullptr;
    avformat_alloc_output_context2(&output, nullptr, format, nullptr);
    avio_open_dyn_buf(&output->pb);
    std::vector<Stream> streams;
    if (video) streams.push_back(Add(output, videoCodec, -1));
    for (int i = 0; i < tracks; ++i) streams.push_back(Add(output, soundCodec, i));
    if (avformat_write_header(output, nullptr) < 0) return {};
    for (;;) {
      Stream* next = nullptr;
      // Picks the stream that is furthest behind; on a tie the earlier one wins, so pictures go
      // first. A picture lasts 0.04 s and an MP2 frame 1152 / 48000 = 0.024 s, so each track gets
      // two frames before the second picture is due.
      for (Stream& stream : streams) {
        if (stream.Time() < (stream.track < 0 ? seconds : std::min(seconds, soundSeconds)) &&
            (!next || stream.Time() < next->Time()))
          next = &stream;
      }
      if (!next) break;
      Fill(*next);
      Write(output, *next, next->frame);
    }
    // A null frame tells an encoder that no more input comes. Without it the pictures held back
    // for B-frames would be missing at the end.
    for (Stream& stream : streams) Write(output, stream, nullptr);
    av_write_trailer(output);
    uint8_t* bytes = nullptr;
    // Closing the buffer hands its memory over, to be released with av_free once it is copied.
    int size = avio_close_dyn_buf(output->pb, &bytes);
    std::vector<uint8_t> song(bytes, bytes + size);
    av_free(bytes);
    for (Stream& stream : streams) {
      avcodec_free_context(&stream.codec);
      av_frame_free(&stream.frame);
    }
    avformat_free_context(output);
    return song;
  }

 private:
  struct Stream {
    AVStream* stream;
    AVCodecContext* codec;
    AVFrame* frame;
    int track;  // -1: pictures
    // Counts in units of the encoder's time base: pictures for video, samples per channel for
    // sound. It serves as the time stamp of the next frame too.
    int64_t next = 0;
    double Time() const { return double(next) * av_q2d(codec->time_base); }
  };

  Stream Add(AVFormatContext* output, AVCodecID id, int track) const {
    const AVCodec* encoder = avcodec_find_encoder(id);
    AVCodecContext* codec = avcodec_alloc_context3(encoder);
    AVFrame* frame = av_frame_alloc();
    if (track < 0) {
      codec->width = frame->width = width;
      codec->height = frame->height = height;
      codec->pix_fmt = AV_PIX_FMT_YUV420P;
      frame->format = codec->pix_fmt;
      codec->time_base = {1, 25};
      codec->framerate = {25, 1};
      codec->gop_size = 12;
      codec->max_b_frames = 2;
      codec->bit_rate = codec->rc_max_rate = bitRate;
      codec->rc_buffer_size = 1835008;
    } else {
      codec->sample_rate = frame->sample_rate = 48000;
      // The format is whichever the encoder names first, so it differs between codecs and Put has
      // to deal with each of them.
      codec->sample_fmt = encoder->sample_fmts[0];
      frame->format = codec->sample_fmt;
      codec->time_base = {1, 48000};
      codec->bit_rate = 192000;
      av_channel_layout_default(&codec->ch_layout, 2);
      av_channel_layout_default(&frame->ch_layout, 2);
    }
    // Must be set before the encoder is opened, since that is when it decides where its headers
    // go.
    if (output->oformat->flags & AVFMT_GLOBALHEADER) codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    avcodec_open2(codec, encoder, nullptr);
    // A frame size of 0 means that the encoder takes any number of samples, as PCM does; 1152 is
    // used then.
    if (track >= 0) frame->nb_samples = codec->frame_size ? codec->frame_size : 1152;
    av_frame_get_buffer(frame, 0);
    AVStream* stream = avformat_new_stream(output, nullptr);
    avcodec_parameters_from_context(stream->codecpar, codec);
    // Only a wish: writing the container's header may replace this time base, so Write converts
    // the stamps of each packet.
    stream->time_base = codec->time_base;
    return {stream, codec, frame, track};
  }

  void Fill(Stream& stream) const {
    AVFrame* frame = stream.frame;
    // The encoder may still hold the last frame's buffer. This gives the frame a new one in that
    // case, so that drawing doesn't change a picture waiting to be encoded.
    av_frame_make_writable(frame);
    frame->pts = stream.next;
    if (stream.track < 0) {
      // Pictures 0 to 12 of each 25 are white, which is 13 / 25 = 0.52 s. The flash's tone below
      // uses the same 0.52, so sight and sound change together.
      bool white = stream.next % 25 < 13;
      // Starting from the picture's number makes the noise differ between pictures but repeat from
      // run to run.
      uint32_t random = uint32_t(stream.next) * 7919;
      for (int plane = 0; plane < 3; ++plane) {
        int rows = plane ? height / 2 : height, pitch = frame->linesize[plane];
        for (int i = 0; i < rows * pitch; ++i) {
          random = random * 1664525 + 1013904223;
          // The top six bits give 0 to 63, so the change is -32 to 31. White stays within 168 to
          // 231 and black within 18 to 81, and neither wraps around in a byte.
          int change = noise && !plane ? int(random >> 26) - 32 : 0;
          frame->data[plane][i] = uint8_t(plane ? 128 : (white ? 200 : 50) + change);
        }
      }
      ++stream.next;
      return;
    }
    for (int i = 0; i < frame->nb_samples; ++i) {
      // Time runs on from the samples already made, so the waves continue across frames without a
      // click. The tone and the flash together reach at most 8000 + 6000 = 14000, well inside 16
      // bits.
      double time = double(stream.next + i) / 48000, tone = kTrackTones[stream.track + firstTone];
      double flash = std::fmod(time, 1) < 0.52 ? 6000 * std::sin(2 * M_PI * kFlashTone * time) : 0;
      double left = 8000 * std::sin(2 * M_PI * tone * time) + flash;
      double right = 8000 * std::sin(2 * M_PI * tone * 1.5 * time) + flash;
      Put(frame, 0, i, left);
      Put(frame, 1, i, right);
    }
    stream.next += frame->nb_samples;
  }

  // Values come on the scale of 16 bit samples and are brought to the encoder's own: 8000 becomes
  // 8000 * 65536 in 32 bits and about 0.244 as a float. Formats ending in P keep each channel in
  // its own plane; S16 alternates left and right in one.
  static void Put(AVFrame* frame, int channel, int i, double value) {
    switch (frame->format) {
      case AV_SAMPLE_FMT_S16:
        reinterpret_cast<int16_t*>(frame->data[0])[i * 2 + channel] = int16_t(value);
        break;
      case AV_SAMPLE_FMT_S16P:
        reinterpret_cast<int16_t*>(frame->data[channel])[i] = int16_t(value);
        break;
      case AV_SAMPLE_FMT_S32P:
        reinterpret_cast<int32_t*>(frame->data[channel])[i] = int32_t(value * 65536);
        break;
      case AV_SAMPLE_FMT_FLTP:
        reinterpret_cast<float*>(frame->data[channel])[i] = float(value / 32768);
        break;
    }
  }

  static void Write(AVFormatContext* output, Stream& stream, const AVFrame* frame) {
    avcodec_send_frame(stream.codec, frame);
    AVPacket* packet = av_packet_alloc();
    // One frame may yield no packet, one or several, so packets are taken until the encoder has
    // none left. The writer takes over a packet's content and leaves it blank, which lets the same
    // packet be used again.
    while (avcodec_receive_packet(stream.codec, packet) >= 0) {
      av_packet_rescale_ts(packet, stream.codec->time_base, stream.stream->time_base);
      packet->stream_index = stream.stream->index;
      av_interleaved_write_frame(output, packet);
    }
    av_packet_free(&packet);
  }
};

// Listens to the speakers.
class Ear {
 public:
  Ear() { Plat_TapAudio(Take, this); }
  ~Ear() { Plat_TapAudio(nullptr, this); }

  int64_t Frames() {
    std::lock_guard guard(lock_);
    return count_;
  }

  // Strength of a tone on one side (0 left, 1 right) in the last `seconds`; a full sine of 8,000 gives 8,000.
  double Hears(double tone, int side, double seconds = 0.1) {
    // Measures a single frequency by summing the sound against its cosine and sine. The window
    // averages 1, so a sine of strength A sums to A * count / 2, and the factor 2 / count at the
    // end gives A back. Over 0.1 s, tones have to lie more than about 20 Hz apart to be told
    // apart. With nothing heard yet the result is 0.
    std::lock_guard guard(lock_);
    int64_t count = std::min<int64_t>(int64_t(seconds * 48000), int64_t(heard_.size() / 2));
    double real = 0, imaginary = 0;
    for (int64_t i = 0; i < count; ++i) {
      double value = heard_[heard_.size() - (count - i) * 2 + side],
             angle = 2 * M_PI * tone * double(i) / 48000;
      double window = 1 - std::cos(2 * M_PI * double(i) / double(count));  // keeps neighbouring tones apart
      real += value * window * std::cos(angle);
      imaginary += value * window * std::sin(angle);
    }
    return count ? 2 * std::hypot(real, imaginary) / double(count) : 0;
  }

  int Loudest(double seconds = 0.1) {
    std::lock_guard guard(lock_);
    int loudest = 0;
    // Counts single samples, two per frame, so the loudest of both sides is found.
    size_t count = std::min(size_t(seconds * 48000) * 2, heard_.size());
    for (size_t i = heard_.size() - count; i < heard_.size(); ++i)
      loudest = std::max(loudest, std::abs(heard_[i]));
    return loudest;
  }

  // The times, on the layer's clock, at which the flash's tone began.
  std::vector<double> Flashes() {
    std::lock_guard guard(lock_);
    return flashes_;
  }
  // The same in seconds of what was heard: moments in which nothing played don't count.
  std::vector<double> FlashesHeard() {
    std::lock_guard guard(lock_);
    return flashesHeard_;
  }

 private:
  static void Take(void* ear, const int16_t* frames, int32_t count) {
    static_cast<Ear*>(ear)->Hear(frames, count);
  }

  void Hear(const int16_t* frames, int32_t count) {
    // The time is taken before the lock, so waiting for a reader doesn't move the flashes.
    double now = PlatSeconds();
    std::lock_guard guard(lock_);
    heard_.insert(heard_.end(), frames, frames + size_t(count) * 2);
    // Above 4 s of stereo sound the oldest 2 s are dropped. At least 2 s then remain, which limits
    // how far back Hears and Loudest can look.
    if (heard_.size() > 48000 * 8) heard_.erase(heard_.begin(), heard_.begin() + 48000 * 4);
    // Steps of 1 ms: the tone has 5 whole waves in one.
    for (int32_t i = 0; i + 48 <= count; i += 48) {
      double real = 0, imaginary = 0;
      for (int j = 0; j < 48; ++j) {
        real += frames[(i + j) * 2] * std::cos(2 * M_PI * kFlashTone * j / 48000);
        imaginary += frames[(i + j) * 2] * std::sin(2 * M_PI * kFlashTone * j / 48000);
      }
      // A sine of strength A adds up to 24 * A over 48 samples, so this compares its strength with
      // 1200. The flash has 6000, which leaves room for lower volume and soft starts.
      bool on = std::hypot(real, imaginary) / 24 > 1200;
      if (on && !on_) flashes_.push_back(now + i / 48000.0);
      on_ = on;
      // A stream that has waited for its bytes comes back softly, perhaps in the middle of a flash.
      const double heard = double(sounding_ + i) / 48000;
      // A flash counts as new only after more than 0.1 s of heard sound without its tone, so a
      // short dip doesn't split it. Starting lastOn_ at -1 lets a flash at time 0 count.
      if (on && heard - lastOn_ > 0.1) flashesHeard_.push_back(heard);
      if (on) lastOn_ = heard;
    }
    count_ += count;
    // A block counts as heard as a whole if any sample in it isn't 0; blocks of pure silence leave
    // this clock standing.
    if (std::any_of(frames, frames + size_t(count) * 2, [](int16_t value) { return value != 0; }))
      sounding_ += count;
  }

  std::mutex lock_;
  std::vector<int16_t> heard_;
  std::vector<double> flashes_, flashesHeard_;
  double lastOn_ = -1;
  bool on_ = false;
  int64_t count_ = 0, sounding_ = 0;  // frames
};

// Brightness of the room's TV, 0 to 255.
inline int TvBrightness() {
  uint32_t pixel[4] = {};
  Plat_CaptureOutput(1, 2, 2, pixel);
  // Green stands for brightness, which is enough because the songs' pictures are grey.
  return int(pixel[0] >> 8 & 0xff);
}

// Seconds of the layer's clock: for what must not happen, or must be over, by then.
template <typename Condition>
bool WaitFor(double seconds, Condition&& condition) {
  // The deadline is on the layer's clock, but the pause between checks is 1 ms of real time. The
  // condition is tested once more after the deadline, so even a wait of 0 seconds looks once.
  for (double end = PlatSeconds() + seconds; PlatSeconds() < end;) {
    if (condition()) return true;
    timespec time = {0, 1000000};
    nanosleep(&time, nullptr);
  }
  return condition();
}

// For what must happen. A crowded machine may take its time.
template <typename Condition>
bool Soon(Condition&& condition) {
  return WaitFor(30 * PlatSpeed(), condition);
}

inline void Pass(double seconds) {
  WaitFor(seconds, [] { return false; });
}

constexpr int kBlock = 172032;

// Feeds a decoder as the program's pumps do.
class Feeder {
 public:
  // The thread reads the song by reference, so the song must outlive the feeder.
  Feeder(int decoder, const std::vector<uint8_t>& song, bool forEver = false)
      : decoder_(decoder), forEver_(forEver), thread_([this, &song] { Run(song); }) {}
  ~Feeder() {
    stop_ = true;
    thread_.join();
  }
  bool Done() const { return done_; }
  int32_t SmallestOffer() const { return smallest_; }

 private:
  void Run(const std::vector<uint8_t>& song) {
    while (!stop_ && pushed_ < song.size()) {
      void* area;
      int32_t size;
      KM_MpegDecoderGetBuffer(decoder_, &area, &size);
      // No room at the moment. The pause is short, so a request to stop is noticed soon even while
      // the decoder stays full.
      if (size <= 0) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        continue;
      }
      // Notes the offer before it is trimmed to the block size or to the rest of the song. Until
      // the first offer the value stays at INT32_MAX.
      smallest_ = std::min(smallest_.load(), size);
      // With large offers a song of 400,000 bytes goes out as 172,032, 172,032 and 55,936.
      size = int32_t(std::min<size_t>(std::min(size, kBlock), song.size() - pushed_));
      std::memcpy(area, song.data() + pushed_, size);
      KM_MpegDecoderPushBuffer(decoder_, area, size);
      pushed_ += size;
      if (forEver_ && pushed_ == song.size()) pushed_ = 0;
    }
    // Also reached when the feeder is stopped early, so it means that pushing has ended and not
    // that the whole song went in.
    done_ = true;
  }

  int decoder_;
  bool forEver_;
  std::atomic<bool> stop_{false}, done_{false};
  std::atomic<int32_t> smallest_{INT32_MAX};
  size_t pushed_ = 0;
  // Must stay the last member: members are built in the order of declaration, and the thread uses
  // the others as soon as it starts.
  std::thread thread_;
};

inline uint32_t VideoTime(int decoder = 0) {
  uint32_t time;
  KM_MpegDecoderGetVideoPts(decoder, &time);
  return time;
}

}  // namespace ktv::tests
