#include "ktv/player/mad_decode.h"

#include <mad.h>

#include <algorithm>

namespace ktv {

struct MadDecode {
  mad_stream stream;
  mad_frame frame;
  mad_synth synth;
  std::vector<uint8_t> rest;  // the beginning of a frame
  PcmFormat format;
};

MadDecodePtr creatMadDecode() {
  MadDecodePtr decoder(new MadDecode);
  mad_stream_init(&decoder->stream);
  mad_frame_init(&decoder->frame);
  mad_synth_init(&decoder->synth);
  return decoder;
}

void destroyMadDecode(MadDecode* decoder) {
  if (!decoder) return;
  mad_synth_finish(&decoder->synth);
  mad_frame_finish(&decoder->frame);
  mad_stream_finish(&decoder->stream);
  delete decoder;
}

int16_t madscale(int32_t sample) {
  constexpr int kDropped = MAD_F_FRACBITS - 15;
  const int64_t rounded = int64_t{sample} + (1 << (kDropped - 1));
  return static_cast<int16_t>(std::clamp<int64_t>(rounded, -MAD_F_ONE, MAD_F_ONE - 1) >> kDropped);
}

static void Append(const mad_pcm& pcm, std::vector<uint8_t>& out) {
  out.reserve(out.size() + size_t{pcm.length} * pcm.channels * 2);
  for (int i = 0; i < pcm.length; ++i) {
    for (int channel = 0; channel < pcm.channels; ++channel) {
      const int16_t sample = madscale(pcm.samples[channel][i]);
      out.push_back(static_cast<uint8_t>(sample));
      out.push_back(static_cast<uint8_t>(sample >> 8));
    }
  }
}

std::vector<uint8_t> decodeMadDecode(MadDecode& decoder, std::span<const uint8_t> bytes) {
  std::vector<uint8_t> input = std::move(decoder.rest), sound;
  input.insert(input.end(), bytes.begin(), bytes.end());
  mad_stream_buffer(&decoder.stream, input.data(), input.size());
  for (;;) {
    if (mad_frame_decode(&decoder.frame, &decoder.stream) == 0) {
      mad_synth_frame(&decoder.synth, &decoder.frame);
      Append(decoder.synth.pcm, sound);
    } else if (decoder.stream.error != MAD_ERROR_LOSTSYNC) {
      break;  // the bytes are used up, or a damaged frame: the next bytes go on behind it
    }
  }
  if (!sound.empty() && decoder.format.rate == 0) {
    decoder.format = {static_cast<int>(decoder.synth.pcm.samplerate), decoder.synth.pcm.channels, 16};
  }
  const uint8_t* next = decoder.stream.next_frame;
  decoder.rest.assign(next ? next : input.data() + input.size(),
                      static_cast<const uint8_t*>(input.data() + input.size()));
  return sound;
}

PcmFormat FormatOf(const MadDecode& decoder) { return decoder.format; }

}  // namespace ktv
