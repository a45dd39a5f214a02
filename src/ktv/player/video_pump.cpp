// The main pump: moves a stream's bytes into the decoder of the room's screen.

#include "device/clock.h"
#include "device/log.h"
#include "ktv/confession.h"
#include "ktv/engine/broadcast.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/audio_song.h"
#include "ktv/player/playback.h"
#include "ktv/player/song_image.h"
#include "ktv/player/song_work.h"
#include "ktv/player/stream_feeder.h"
#include "ktv/player/video.h"
#include "ktv/queue/medley.h"
#include "ktv/score_state.h"
#include "platform/board.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktvvideo";
constexpr int kMedleyJumpPass = 2;
constexpr int kSlowRead = 2000;
constexpr int kBroadcastSilence = 2000;
constexpr int kEmptyRest = 5000;

// Runs on the video's own pump thread. Each turn of Run's loop carries out orders, prepares the
// pass and fills at most one decoder buffer; the Step that comes back tells whether a buffer was
// pushed, nothing was pushed, or the video is over.
class Pump : StreamFeeder {
 public:
  // work_ is built from the base's video_, not from the parameter, which has been moved from by
  // then; bases are constructed before members, so video_ is already set.
  explicit Pump(VideoPtr video) : StreamFeeder(std::move(video), gnMoviePtsJumpSave), work_(*video_) {}

  void Run() {
    gnChuanShaoMemCount = 0;
    info.IsVideoOpen = 1;
    work_.Prepare();
    int prepared = -1;
    // The loop also ends when another video has opened the main decoder, since this one may no
    // longer feed it.
    while (!video_->Stopping() && OwnsDecoder(kMainDecoder, video_->id)) {
      if (!HandleOrders(MedleyJump())) break;
      PauseIfAsked(*video_);
      // A turn that pushes nothing leaves pass_ as it was, so BeforePass runs once per pass and
      // not again while the decoder is full. The -1 makes it run for pass 0 too.
      if (prepared != pass_) work_.BeforePass(prepared = pass_, isBroadcast_);
      Step step = FillBuffer();
      if (step == Step::kEnd) break;
      if (step == Step::kPushed) ++pass_;
    }
    if (!video_->Stopping() && !HasShown()) {
      DebugLog(kLog, __LINE__, "nothing of %s could be shown", stream_->mStreamFileName.c_str());
      if (!QueuePlays()) video_->Rest(kEmptyRest);  // the quiet room's video would be asked for again at once
    }
    // Read once, after the rest: a stop that arrives during those five seconds still counts, and
    // all the steps below go by the same answer.
    const bool stopped = video_->Stopping();
    work_.End();
    if (stopped) work_.EndStopped();
    const VideoId id = video_->id;
    video_->MarkEnded();
    // Whoever stopped the video has taken it out of its place and sees to what follows, so only a
    // video that was not stopped reports its end.
    if (stopped || KR_VideoGetAppRunMode() != 1) return;
    KRKtvVideoOver(id, work_.WasRecordPlayback() ? VideoEnd::kRecording : VideoEnd::kSong);
  }

 private:
  // A part of a medley begins at its first climax, wherever the guest wants to go.
  int MedleyJump() {
    // Gives the jump in kilobytes, 0 for none. Without an order it comes once, at pass 2; an order
    // that came earlier has set medleyBegun_ and uses that jump up. The climax counts in
    // ten-thousandths of the stream: 2500 in a stream of 40,960,000 bytes is byte 10,240,000,
    // which gives 10000.
    if (video_->mPlayType != SONGPLAY_MEDLEY) return 0;
    if (!video_->HasOrder() && (pass_ != kMedleyJumpPass || medleyBegun_)) return 0;
    medleyBegun_ = true;
    return static_cast<int>(stream_->mStreamLength * (gnClimaxPointTime[0] / 10000.0)) / 1024;
  }

  // ---- One buffer
  Step FillBuffer() {
    void* area = nullptr;
    const int room = GetArea(&area, pass_ == 0);
    // Before the test for room, so that the times keep moving while the decoder is full and
    // nothing can be pushed.
    NoteTimes();
    if (room == 0) return Step::kGoOn;
    if (pass_ == 0) DebugLog(kLog, __LINE__, "The First Packet BufLen is %dk\n", room / 1024);
    return isBroadcast_ ? FillFromBroadcast(area, room) : FillFromStream(area, room);
  }

  void NoteTimes() {
    uint32_t shown = 0;
    if (!Shown(shown)) return;
    gnMovieViewTime = shown / 1000;
    gnConfessVideoTime = static_cast<int>(shown);
    if (gStartPts == 0) gStartPts = GetTickCount();
  }

  Step FillFromStream(void* area, int room) {
    // Reading the flag clears it as well, so one signal ends one video and not the next one too.
    if (gnIsMp3End.exchange(0)) return Step::kEnd;
    const int64_t begin = MonotonicMs();
    int got = 0;
    const int read = KRVideoStreamRead(stream_, area, room, &got);
    // The read may have taken long; what it brought is dropped when the video was stopped
    // meanwhile.
    if (video_->Stopping()) return Step::kEnd;
    if (got > 0) {
      if (MonotonicMs() - begin > kSlowRead)
        KRDebugFunction(kLog, __LINE__, "too long time to read stream 2s");
      return Push(area, got);
    }
    // A failed read looks for another server first. Only a read that succeeds with no bytes is the
    // file's end, and only there does a looping video start again.
    if (!read) return ChangeServer() ? Step::kGoOn : PlayOut();
    if (video_->mVideoCycle) return Restart();
    KRDebugFunction(kLog, __LINE__, "buffer read = 0");
    return PlayOut();
  }

  Step Push(void* area, int count) {
    KM_MpegDecoderPushBuffer(kMainDecoder, area, count);
    gnCurrentMovieLength += count;
    work_.AfterPush();
    if (pass_ == 0) info.IsVideoOpen = 1;
    // Up to pass 2 the part may not have jumped to its climax yet, so its end is not looked for
    // before.
    bool partEnded = video_->mPlayType == SONGPLAY_MEDLEY && pass_ >= kMedleyJumpPass &&
                     KtvVideoThreadChuanShaoBreak(*video_, static_cast<float>(stream_->mStreamLength), count);
    return partEnded ? Step::kEnd : Step::kPushed;
  }

  // A looping video begins again.
  Step Restart() {
    const bool isBackground =
        video_->mVideoCycle && (NowPlays(SONGPLAY_CONFESS2) || SoundSongPlays() || NowPlays(VIDEO_SONGIMAGE));
    if (!isBackground) KRDebugFunction(kLog, __LINE__, "read local default  video ");
    video_->RestWhenEmpty();
    KRVideoStreamSetOffset(stream_, 0);
    bool begun = isBackground ? KRVideoStreamChangeServer1(stream_, 0)
                              : KRVideoStreamChangeServer_LocalVideo(stream_, 0);
    if (begun) {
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
    // Level 10 leaves volumes unscaled (20 * 10 / 10 = 20), so the level of the song before does
    // not colour the broadcast.
    info.DataBaseVolume = 10;
    KR_VideoSetVolume(info.CurrentVolume);
  }

  Step FillFromBroadcast(void* area, int room) {
    if (pass_ == 0) BeginBroadcast();
    const int got = ReadBroadcast(area, room, pass_ == 0, kBroadcastSilence);
    if (got < 0) return Step::kEnd;
    if (pass_ == 0) KR_BroadcastSetVolume(info.CurrentBroadcastVolume);
    return Push(area, got);
  }

  SongWork work_;
  // Fixed when the pump is made: a change of channel while it runs does not switch it between
  // stream and broadcast.
  const bool isBroadcast_ = KRGetCurrentPingDao() != 0;
  int pass_ = 0;  // buffers pushed
  bool medleyBegun_ = false;
};

}  // namespace

void KtvVideoThread(VideoPtr video) { Pump(std::move(video)).Run(); }

}  // namespace ktv
