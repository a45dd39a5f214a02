/*
 * Lends out the board's capture buffer without copying it. A span from Listen holds until the next
 * Listen or the destructor, since both give the buffer back.
 */
#include "osd/singing/microphones.h"

#include <utility>

#include "device/clock.h"
#include "platform/board.h"

namespace ktv {

Microphones::Microphones() { KM_DecoderAnalogAudioStart(); }

void Microphones::GiveBack() {
  if (lent_) KM_PCMRecordReadComplete(std::exchange(lent_, 0));
}

std::span<const int16_t> Microphones::Listen() {
  GiveBack();
  void* area = nullptr;
  KM_GetRecordBuf(&area, &lent_);
  if (lent_ == 0) {
    // Keeps a caller's loop from spinning.
    SleepMs(10);
    return {};
  }
  return {static_cast<const int16_t*>(area), size_t(lent_) / sizeof(int16_t)};
}

}  // namespace ktv
