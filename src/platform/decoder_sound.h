// Decodes one stream of sound to what the speakers take: 48,000 Hz, 16-bit stereo.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libswresample/swresample.h>
}

namespace ktv {

template <auto function>
struct Release {
  template <typename T>
  void operator()(T* object) const {
    function(&object);
  }
};
using Packet = std::unique_ptr<AVPacket, Release<av_packet_free>>;
using Codec = std::unique_ptr<AVCodecContext, Release<avcodec_free_context>>;
using Frame = std::unique_ptr<AVFrame, Release<av_frame_free>>;
using Resampler = std::unique_ptr<SwrContext, Release<swr_free>>;

// Ready to take packets stamped in 1/48,000 s; null: no such codec.
Codec OpenCodec(const AVCodecParameters* parameters);
Resampler MakeResampler(const AVChannelLayout& layout, AVSampleFormat format, int rate);

class SoundDecoder {
 public:
  using Taker = std::function<void(int64_t at, const int16_t* frames, int count)>;

  explicit SoundDecoder(const AVCodecParameters* parameters) : codec_(OpenCodec(parameters)) {}
  ~SoundDecoder() { av_channel_layout_uninit(&layout_); }

  bool Decodes(AVCodecID codec) const { return codec_ && codec_->codec_id == codec; }
  void Decode(const AVPacket* packet, const Taker& take);  // null: give out what is left
  void Forget();                                           // what comes next does not follow on

 private:
  bool Prepare(const AVFrame& frame);

  Codec codec_;
  Resampler resampler_;
  AVChannelLayout layout_ = {};
  int rate_ = 0, format_ = -1;
  int64_t next_ = 0;  // where the last frame ended
  std::vector<int16_t> frames_;
};

}  // namespace ktv
