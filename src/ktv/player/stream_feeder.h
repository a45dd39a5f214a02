// What the pumps of both decoders share: the engine's orders, going on at another server, hall broadcasts.
#pragma once

#include <atomic>
#include <cstdint>

#include "ktv/player/video.h"

namespace ktv {

class StreamFeeder {
 protected:
  enum class Step { kGoOn, kPushed, kEnd };

  StreamFeeder(VideoPtr video, std::atomic<uint32_t>& timeBeforeJump);

  // A jump of the pump's own comes before what the engine asks. False: the video ends.
  bool HandleOrders(int ownJump = 0);
  bool ChangeServer();  // after a failed read
  Step PlayOut();       // the stream has ended: the rest is shown, unless the guest goes back meanwhile

  // Lends the decoder's area. 0: it is full, the pump has rested.
  int GetArea(void** area, bool isFirst);
  // Milliseconds since the first picture. False before it.
  bool Shown(uint32_t& milliseconds);
  bool HasShown();

  // Bytes of a broadcast for the area, -1: it has ended. `patience` in milliseconds without a byte.
  int ReadBroadcast(void* area, int room, bool isFirst, int patience);

  static constexpr int kReconnects = 10;

  const VideoPtr video_;
  VideoStream* const stream_;
  int reconnects_ = kReconnects;  // after failures that follow one another

 private:
  bool Jump(int offset);

  std::atomic<uint32_t>& timeBeforeJump_;
  uint32_t firstTime_ = 0;
  int64_t lastChange_ = 0;
  int64_t lastBroadcast_ = 0;
};

}  // namespace ktv
