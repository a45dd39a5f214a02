// MP3 to 16-bit PCM, fed in pieces of any size.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace ktv {

struct PcmFormat {
  int rate = 0, channels = 0, bits = 0;  // 0: not known yet
};

struct MadDecode;
void destroyMadDecode(MadDecode* decoder);
struct MadDecodeCloser {
  void operator()(MadDecode* decoder) const { destroyMadDecode(decoder); }
};
using MadDecodePtr = std::unique_ptr<MadDecode, MadDecodeCloser>;

MadDecodePtr creatMadDecode();
// The sound of all frames that are whole by now; the beginning of the next one is kept.
std::vector<uint8_t> decodeMadDecode(MadDecode& decoder, std::span<const uint8_t> bytes);
PcmFormat FormatOf(const MadDecode& decoder);
int16_t madscale(int32_t sample);  // libmad's fixed point, 28 bits behind the point

}  // namespace ktv
