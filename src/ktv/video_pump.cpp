// The main pump: moves a stream's bytes into the decoder of the room's screen.

#include <algorithm>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/audio_song.h"
#include "ktv/broadcast.h"
#include "ktv/confession.h"
#include "ktv/medley.h"
#include "ktv/play_state.h"
#include "ktv/playback.h"
#include "ktv/score_state.h"
#include "ktv/song_image.h"
#include "ktv/song_work.h"
#include "ktv/video.h"
#include "platform/board.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktvvideo";
constexpr int kFirstBuffer = 512 * 1024, kBuffer = 168 * 1024;
constexpr int kFullRest = 10;  // ms until a full decoder is asked again
constexpr int kReconnects = 10, kLeastForJump = -100;
constexpr int kMedleyJumpPass = 2;
constexpr int kSlowRead = 2000;
constexpr int kBroadcastSilence = 2;  // seconds
constexpr int kTooSmall = 64 * 1024;

enum class Step { kGoOn, kPushed, kEnd };

class Pump {
 public:
  explicit Pump(VideoPtr video)
      : video_(std::move(video)), stream_(video_->mVideoStream.get()), work_(*video_) {}

  void Run() {
    gnChuanShaoMemCount = 0;
    info.IsVideoOpen = 1;
    work_.Prepare();
    int prepared = -1;
    while (!video_->Stopping() && OwnsDecoder(kMainDecoder, video_->id)) {
      if (!HandleOrders()) break;
      if (prepared != pass_) work_.BeforePass(prepared = pass_, isBroadcast_);
      Step step = FillBuffer();
      if (step == Step::kEnd) break;
      if (step == Step::kPushed) ++pass_;
    }
    const bool stopped = video_->Stopping();
    if (!stopped && firstTime_ == 0) {
      DebugLog(kLog, __LINE__, "nothing of %s could be shown", stream_->mStreamFileName.c_str());
    }
    work_.End();
    if (stopped) work_.EndStopped();
    const VideoId id = video_->id;
    video_->MarkEnded();
    if (stopped || KR_VideoGetAppRunMode() != 1) return;
    KRKtvVideoOver(id, work_.WasRecordPlayback() ? VideoEnd::kRecording : VideoEnd::kSong);
  }

 private:
  // ---- Orders of the engine. False: the video ends.
  bool HandleOrders() {
    VideoOrder order;
    bool ordered = video_->TakeOrder(order);
    const bool isMedley = gnCurrentVideoPlayType == SONGPLAY_MEDLEY;
    if (isMedley && (ordered || (pass_ == kMedleyJumpPass && !medleyBegun_))) {
      medleyBegun_ = true;
      order.jumpOffset = static_cast<int>(stream_->mStreamLength * (gnClimaxPointTime[0] / 10000.0)) / 1024;
    }
    bool goesOn = true;
    int speedChanged = -1;
    if (order.jumpOffset) {
      goesOn = Jump(order.jumpOffset);
    } else if (order.speed) {
      speedChanged = KRVideoStreamPlayCommand(stream_, order.speed);
      if (speedChanged) video_->mVideoSpeed = order.speed;
    }
    if (ordered) video_->AnswerOrder(speedChanged);
    return goesOn;
  }

  bool Jump(int offset) {
    uint32_t time = 0;
    KM_MpegDecoderGetVideoPts(kMainDecoder, &time);
    gnMoviePtsJumpSave = time;
    KM_MpegDecoderFlushBuffer(kMainDecoder);
    KRVideoStreamSetOffset(stream_, offset);
    if (KRVideoStreamReconnect(stream_, 0) && reconnects_-- >= kLeastForJump) return true;
    KRDebugFunction(kLog, __LINE__, "change server error");
    return false;
  }

  // ---- One buffer
  Step FillBuffer() {
    void* area = nullptr;
    int32_t room = 0;
    KM_MpegDecoderGetBuffer(kMainDecoder, &area, &room);
    NoteTimes();
    if (room <= 0) {
      video_->Rest(kFullRest);
      return Step::kGoOn;
    }
    room = std::min(room, pass_ == 0 ? kFirstBuffer : kBuffer);
    if (pass_ == 0) DebugLog(kLog, __LINE__, "The First Packet BufLen is %dk\n", room / 1024);
    return isBroadcast_ ? FillFromBroadcast(area, room) : FillFromStream(area, room);
  }

  void NoteTimes() {
    uint32_t now = 0;
    if (firstTime_ == 0) KM_MpegDecoderGetFirstVideoPts(kMainDecoder, &firstTime_);
    KM_MpegDecoderGetVideoPts(kMainDecoder, &now);
    if (now == 0) return;
    gnMovieViewTime = (now - firstTime_) / 1000;
    gnConfessVideoTime = static_cast<int>(now - firstTime_);
    if (gStartPts == 0) gStartPts = GetTickCount();
  }

  Step FillFromStream(void* area, int room) {
    if (gnIsMp3End.exchange(0)) return Step::kEnd;
    const int64_t begin = MonotonicMs();
    int got = 0;
    const int read = KRVideoStreamRead(stream_, area, room, &got);
    if (video_->Stopping()) return Step::kEnd;
    if (got > 0) {
      if (MonotonicMs() - begin > kSlowRead)
        KRDebugFunction(kLog, __LINE__, "too long time to read stream 2s");
      return Push(area, got);
    }
    if (!read) return ChangeServer() ? Step::kGoOn : PlayOut();
    if (video_->mVideoCycle || (nListening_Internet_MP3 && nUseLocalVideo)) return Restart();
    KRDebugFunction(kLog, __LINE__, "buffer read = 0");
    return PlayOut();
  }

  Step Push(void* area, int count) {
    KM_MpegDecoderPushBuffer(kMainDecoder, area, count);
    gnCurrentMovieLength += count;
    work_.AfterPush();
    if (pass_ == 0) info.IsVideoOpen = 1;
    bool partEnded = gnCurrentVideoPlayType == SONGPLAY_MEDLEY && pass_ >= kMedleyJumpPass &&
                     KtvVideoThreadChuanShaoBreak(static_cast<float>(stream_->mStreamLength), count);
    return partEnded ? Step::kEnd : Step::kPushed;
  }

  bool ChangeServer() {
    KRDebugFunction(kLog, __LINE__, "change server begin");
    bool changed = KRVideoStreamReconnect(stream_, 1) && reconnects_-- >= 0;
    KRDebugFunction(kLog, __LINE__, changed ? "change server success" : "change server error");
    return changed;
  }

  // The stream has ended: the rest is shown, unless the guest goes back into the song meanwhile.
  Step PlayOut() {
    while (!WaitForVideoEnd(*video_)) {
      if (video_->Stopping()) return Step::kEnd;
      VideoOrder order;
      if (video_->TakeOrder(order) && order.jumpOffset) return Step::kGoOn;
      video_->AnswerOrder(0);
    }
    return Step::kEnd;
  }

  // A looping video begins again.
  Step Restart() {
    const int type = gnCurrentVideoPlayType;
    const bool isBackground = video_->mVideoCycle && (type == SONGPLAY_CONFESS2 || type == VIDEO_MP3 ||
                                                      type == VIDEO_WAV || type == VIDEO_SONGIMAGE);
    if (!isBackground) KRDebugFunction(kLog, __LINE__, "read local default  video ");
    KRVideoStreamSetOffset(stream_, 0);
    bool begun = isBackground ? KRVideoStreamChangeServer1(stream_, 0)
                              : KRVideoStreamChangeServer_LocalVideo(stream_, 0);
    if (begun && reconnects_ >= kLeastForJump) {
      reconnects_ = 0;
      return Step::kGoOn;
    }
    KRDebugFunction(
        kLog, __LINE__,
        isBackground ? "confess  video  change server error ..." : "Prekview change server error");
    if (isBackground) SetConfessingFlag(0);
    return Step::kEnd;
  }

  // ---- Hall broadcasts
  void BeginBroadcast() {
    if (!info.Mute) KM_MpegDecoderSetMute(0, IsPlaySongImage() != 0);
    info.IsVideoOpen = 1;
    info.DataBaseVolume = 10;
    KR_VideoSetVolume(info.CurrentVolume);
    lastBroadcast_ = GetMyTickCount();
  }

  Step FillFromBroadcast(void* area, int room) {
    if (lastBroadcast_ == 0) BeginBroadcast();
    if (room <= kTooSmall) {
      std::fill_n(static_cast<uint8_t*>(area), room, 0);
      KM_MpegDecoderPushBuffer(kMainDecoder, area, room);
      return Step::kGoOn;
    }
    int got = 0;
    bool read = KRBroadcastVideoStreamRead1(stream_, area, room, &got, pass_ == 0);
    if (pass_ == 0 && (!read || got == 0)) {
      KRDebugFunction(kLog, __LINE__, "buffer broadcast read error");
      return Step::kEnd;
    }
    if (pass_ == 0) KR_BroadcastSetVolume(info.CurrentBroadcastVolume);
    if (!read) return Step::kEnd;
    if (got > 0) {
      lastBroadcast_ = GetMyTickCount();
    } else if (GetMyTickCount() - lastBroadcast_ > kBroadcastSilence) {
      KRDebugFunction(kLog, __LINE__, "buffer broadcast read timeout");
      return Step::kEnd;
    } else {
      video_->Rest(20);
    }
    return Push(area, got);
  }

  const VideoPtr video_;
  VideoStream* const stream_;
  SongWork work_;
  const bool isBroadcast_ = KRGetCurrentPingDao() != 0;
  int pass_ = 0;  // buffers pushed
  int reconnects_ = kReconnects;
  bool medleyBegun_ = false;
  uint32_t firstTime_ = 0;
  int64_t lastBroadcast_ = 0;
};

}  // namespace

void KtvVideoThread(VideoPtr video) { Pump(std::move(video)).Run(); }

}  // namespace ktv
