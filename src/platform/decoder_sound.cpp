/*
 * Opens FFmpeg decoders for sound and pictures alike, and turns one stream of sound into 16-bit
 * stereo at the rate of the speakers. Decode sends a packet, takes each frame that comes out, has
 * Prepare fit the resampler to it and hands the result with its playing time to the taker. Packets
 * must already be stamped in frames of that rate; a frame without a stamp follows on from the
 * last.
 */
#include "platform/decoder_sound.h"

#include "platform/audio.h"

namespace ktv {

constexpr int64_t kMostPixels = 4096 * 2304;

Codec OpenCodec(const AVCodecParameters* parameters) {
  const AVCodec* codec = avcodec_find_decoder(parameters->codec_id);
  if (!codec) return nullptr;
  Codec context(avcodec_alloc_context3(codec));
  if (avcodec_parameters_to_context(context.get(), parameters) < 0) return nullptr;
  context->pkt_timebase = {1, kSoundRate};
  context->max_pixels = kMostPixels;
  bool mpeg = codec->id == AV_CODEC_ID_MPEG2VIDEO || codec->id == AV_CODEC_ID_MPEG1VIDEO;
  context->thread_count = codec->type == AVMEDIA_TYPE_VIDEO && !mpeg ? 2 : 1;
  if (avcodec_open2(context.get(), codec, nullptr) < 0) return nullptr;
  return context;
}

Resampler MakeResampler(const AVChannelLayout& layout, AVSampleFormat format, int rate) {
  AVChannelLayout stereo = AV_CHANNEL_LAYOUT_STEREO;
  SwrContext* made = nullptr;
  int result = swr_alloc_set_opts2(&made, &stereo, AV_SAMPLE_FMT_S16, kSoundRate,
                                   const_cast<AVChannelLayout*>(&layout), format, rate, 0, nullptr);
  Resampler resampler(made);
  constexpr double kBothSides[] = {1, 1};  // one channel would come out weaker otherwise
  // The matrix has to be set before swr_init, which builds on it.
  if (layout.nb_channels == 1 && made) swr_set_matrix(made, kBothSides, 1);
  if (result < 0 || swr_init(made) < 0) return nullptr;
  return resampler;
}

bool SoundDecoder::Prepare(const AVFrame& frame) {
  if (resampler_ && rate_ == frame.sample_rate && format_ == frame.format &&
      av_channel_layout_compare(&layout_, &frame.ch_layout) == 0) {
    return true;
  }
  // Dropped first, so that a failure leaves no resampler made for the former frames and the next
  // frame tries again.
  resampler_.reset();
  rate_ = frame.sample_rate;
  format_ = frame.format;
  if (rate_ < 1000 || rate_ > 768000 || av_channel_layout_copy(&layout_, &frame.ch_layout) < 0) return false;
  resampler_ = MakeResampler(layout_, AVSampleFormat(format_), rate_);
  return resampler_ != nullptr;
}

void SoundDecoder::Decode(const AVPacket* packet, const Taker& take) {
  if (!codec_) return;
  avcodec_send_packet(codec_.get(), packet);
  Frame frame(av_frame_alloc());
  while (avcodec_receive_frame(codec_.get(), frame.get()) >= 0) {
    if (!Prepare(*frame)) continue;
    SwrContext* resampler = resampler_.get();
    // The resampler still holds sound from earlier frames, which comes out first: with 32 frames
    // held, a stamp of 48000 gives 47968.
    int64_t at = frame->pts != AV_NOPTS_VALUE ? frame->pts - swr_get_delay(resampler, kSoundRate) : next_;
    int most = swr_get_out_samples(resampler, frame->nb_samples);
    if (most <= 0) continue;
    frames_.resize(size_t(most) * 2);
    uint8_t* out = reinterpret_cast<uint8_t*>(frames_.data());
    auto in = const_cast<const uint8_t**>(frame->extended_data);
    int count = swr_convert(resampler, &out, most, in, frame->nb_samples);
    if (count <= 0) continue;
    next_ = at + count;
    take(at, frames_.data(), count);
  }
  // A drained decoder takes no more packets until it is flushed.
  if (!packet) Forget();
}

void SoundDecoder::Forget() {
  next_ = 0;
  if (codec_) avcodec_flush_buffers(codec_.get());
}

}  // namespace ktv
