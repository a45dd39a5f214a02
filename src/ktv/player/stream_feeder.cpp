/*
 * Gives a pump the steps between its network stream and its decoder: it carries out orders,
 * borrows buffer space, moves to another server after a failed read and waits for the last
 * pictures. The engine's thread blocks until its order is answered, so a pump has to come back to
 * HandleOrders regularly. Each instance counts its own reconnects and keeps the time of its first
 * picture.
 */
#include "ktv/player/stream_feeder.h"

#include <algorithm>
#include <utility>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/engine/broadcast.h"
#include "ktv/player/playback.h"
#include "platform/board.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktvvideo";
constexpr int kFirstBuffer = 512 * 1024, kBuffer = 168 * 1024;
constexpr int kFullRest = 40;  // ms until a full decoder is asked again: one picture of the 2 s that it holds
constexpr int kTooSmall = 64 * 1024;
constexpr int kBroadcastRest = 20;

}  // namespace

// stream_ reads the member video_, because the parameter is empty after the move; this needs
// video_ to stay declared before stream_. The raw pointer holds only while the video keeps that
// same stream.
StreamFeeder::StreamFeeder(VideoPtr video, std::atomic<uint32_t>& timeBeforeJump)
    : video_(std::move(video)), stream_(video_->mVideoStream.get()), timeBeforeJump_(timeBeforeJump) {}

bool StreamFeeder::HandleOrders(int ownJump) {
  VideoOrder order;
  const bool ordered = video_->TakeOrder(order);
  if (ownJump) order.jumpOffset = ownJump;
  bool goesOn = true;
  int speedChanged = -1;
  if (order.jumpOffset) {
    goesOn = Jump(order.jumpOffset);
  } else if (order.speed) {
    speedChanged = KRVideoStreamPlayCommand(stream_, order.speed);
    if (speedChanged) video_->mVideoSpeed = order.speed;
  }
  // Answered only after the work is done, as this releases the waiting caller. After a jump
  // speedChanged is still -1, which leaves the stored speed result alone.
  if (ordered) video_->AnswerOrder(speedChanged);
  return goesOn;
}

bool StreamFeeder::Jump(int offset) {
  uint32_t time = 0;
  // The time is read before the flush, while the decoder still holds the old position.
  KM_MpegDecoderGetVideoPts(video_->mVideoIndex, &time);
  timeBeforeJump_ = time;
  KM_MpegDecoderFlushBuffer(video_->mVideoIndex);
  KRVideoStreamSetOffset(stream_, offset);
  if (KRVideoStreamReconnect(stream_, 0)) return true;
  KRDebugFunction(kLog, __LINE__, "change server error");
  return false;
}

bool StreamFeeder::ChangeServer() {
  constexpr int kRanOn = 60'000;  // a silent server is left much sooner
  KRDebugFunction(kLog, __LINE__, "change server begin");
  if (MonotonicMs() - lastChange_ > kRanOn) reconnects_ = kReconnects;
  // A reconnect that fails costs no count, because the right side is then not evaluated. More than
  // 60 s since the last attempt fills the count up again.
  bool changed = KRVideoStreamReconnect(stream_, 1) && reconnects_-- >= 0;
  lastChange_ = MonotonicMs();
  KRDebugFunction(kLog, __LINE__, changed ? "change server success" : "change server error");
  return changed;
}

StreamFeeder::Step StreamFeeder::PlayOut() {
  bool (*wait)(KtvVideo&) = video_->mVideoIndex == kMainDecoder ? WaitForVideoEnd : WaitForVideoEnd1;
  while (!wait(*video_)) {
    if (video_->Stopping()) return Step::kEnd;
    VideoOrder order;
    // The jump is left unanswered on purpose: it stays pending, and the next HandleOrders carries
    // it out. A speed order gets 0.
    if (video_->TakeOrder(order) && order.jumpOffset) return Step::kGoOn;
    video_->AnswerOrder(0);
  }
  return Step::kEnd;
}

int StreamFeeder::GetArea(void** area, bool isFirst) {
  int32_t room = 0;
  KM_MpegDecoderGetBuffer(video_->mVideoIndex, area, &room);
  if (room <= 0) video_->Rest(kFullRest);
  // With 300 KB free the first piece may take all of it, a later one 168 KB. A full decoder gives
  // 0.
  return std::clamp(room, 0, isFirst ? kFirstBuffer : kBuffer);
}

bool StreamFeeder::HasShown() {
  uint32_t ignored;
  Shown(ignored);  // a short video may lie in the decoder before its first picture comes
  return firstTime_ != 0;
}

bool StreamFeeder::Shown(uint32_t& milliseconds) {
  uint32_t now = 0;
  if (firstTime_ == 0) KM_MpegDecoderGetFirstVideoPts(video_->mVideoIndex, &firstTime_);
  KM_MpegDecoderGetVideoPts(video_->mVideoIndex, &now);
  // Means something only when true is returned. A firstTime_ of 0 stands for not yet known and is
  // asked for again at each call.
  milliseconds = now - firstTime_;
  return now != 0;
}

int StreamFeeder::ReadBroadcast(void* area, int room, bool isFirst, int patience) {
  if (room <= kTooSmall) {
    std::fill_n(static_cast<uint8_t*>(area), room, 0);
    return room;
  }
  int got = 0;
  const bool read = KRBroadcastVideoStreamRead1(stream_, area, room, &got, isFirst);
  const int64_t now = MonotonicMs();
  // An empty first read ends the broadcast at once; later ones are borne until `patience` has run
  // out since the last bytes.
  if (!read || (isFirst && got == 0)) {
    KRDebugFunction(kLog, __LINE__, "buffer broadcast read error");
    return -1;
  }
  if (got > 0) {
    lastBroadcast_ = now;
  } else if (now - lastBroadcast_ > patience) {
    KRDebugFunction(kLog, __LINE__, "buffer broadcast read timeout");
    return -1;
  } else {
    video_->Rest(kBroadcastRest);
  }
  return got;
}

}  // namespace ktv
