/*
 * Feeds videos to the second decoder: a creator opens a stream, Play() wraps it in a KtvVideo,
 * opens the decoder under the video's id and starts a pump thread that moves stream or broadcast
 * bytes into the decoder's buffer. The pump runs until the video is stopped, loses the decoder to
 * another video or has no more to give, and then closes up after itself. Since another video may
 * open the decoder in the meantime, ownership by id decides whether decoder, window and flags are
 * still this video's to reset.
 */
#include "ktv/player/second_video.h"

#include <cstring>
#include <utility>

#include "device/event.h"
#include "device/log.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/net/media_paths.h"
#include "ktv/play_state.h"
#include "ktv/player/network_video.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/playback.h"
#include "ktv/player/stream_feeder.h"
#include "ktv/room_slots.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "platform/board.h"
#include "widget/decoder_windows.h"
#include "widget/messages.h"

namespace ktv {

SharedInt gnIsMoviePreview{0}, gIsBGVideo{0}, gCanBroadcast1{0};
std::atomic<uint32_t> gnPreMovieViewTime{0}, gnPreMoviePtsJumpSave{0};

namespace {

constexpr char kLog[] = "ktv/ktvvideo";
constexpr int kBlockSize = 32780;
constexpr int kFirstPasses = 3;
constexpr int kBroadcastSilence = 15000;

// ---- The pump

class SecondPump : StreamFeeder {
 public:
  explicit SecondPump(VideoPtr video) : StreamFeeder(std::move(video), gnPreMoviePtsJumpSave) {}

  void Run() {
    info1.IsVideoOpen = 1;
    if (isBroadcast_) info1.DataBaseVolume = 10;
    while (!video_->Stopping() && OwnsDecoder(kSecondDecoder, video_->id) && HandleOrders()) {
      const Step step = FillBuffer();
      if (step == Step::kEnd) break;
      // Passes that found no room or reconnected don't count, because && leaves pass_ alone for
      // them. The third buffer pushed raises the flag, once, as pass_ goes on to 4.
      if (step == Step::kPushed && ++pass_ == kFirstPasses) gCanBroadcast1 = 1;
    }
    End();
  }

 private:
  Step FillBuffer() {
    void* area = nullptr;
    uint32_t shown = 0;
    const int room = GetArea(&area, pass_ == 0);
    // Milliseconds to whole seconds: 61500 gives 61. This is kept up even when the buffer has no
    // room.
    if (Shown(shown)) gnPreMovieViewTime = shown / 1000;
    if (room == 0) return Step::kGoOn;
    if (!isBroadcast_) return FillFromStream(area, room);
    const int got = ReadBroadcast(area, room, pass_ == 0, kBroadcastSilence);
    return got < 0 ? Step::kEnd : Push(area, got);
  }

  // What arrived is pushed before the read's result is looked at, so a read that fails halfway
  // loses nothing. The stop is tested first, or a read that was broken off would be taken for a
  // server's failure. A good read of 0 bytes is the file's end.
  Step FillFromStream(void* area, int room) {
    int got = 0;
    const int read = KRVideoStreamRead1(stream_, area, room, &got);
    if (video_->Stopping()) return Step::kEnd;
    if (got > 0) return Push(area, got);
    if (!read) return ChangeServer() ? Step::kGoOn : PlayOut();
    KRDebugFunction(kLog, __LINE__, "buffer read = 0");
    return video_->mVideoCycle ? Restart() : PlayOut();
  }

  Step Push(void* area, int count) {
    KM_MpegDecoderPushBuffer(kSecondDecoder, area, count);
    return Step::kPushed;
  }

  Step Restart() {
    if (stream_->delivered == 0) return Step::kEnd;  // an empty file would begin again without end
    // The offset must be set before the reconnect, which then begins at the start of the file.
    KRVideoStreamSetOffset(stream_, 0);
    if (!KRVideoStreamReconnect(stream_, 0)) {
      KRDebugFunction(kLog, __LINE__, "Preview change server error");
      return Step::kEnd;
    }
    // Each round has its own count, so failures in a video that loops for hours don't add up.
    reconnects_ = 0;
    return Step::kGoOn;
  }

  void End() {
    KRDebugFunction(kLog, __LINE__, "video1 end**************");
    const VideoId id = video_->id;
    // Both are read before CloseVideo1() gives the decoder up, as LeaveTv() still needs to know
    // whose it was.
    const bool stopped = video_->Stopping(), ownsDecoder = OwnsDecoder(kSecondDecoder, id);
    if (ownsDecoder) {
      gnIsMoviePreview = gIsBGVideo = 0;
      KM_MpegDecoderSetMute(kSecondDecoder, 1);
      CloseVideo1(id);
    }
    if (!video_->mVideoCycle) LeaveTv(ownsDecoder);
    video_->MarkEnded();
    // Whoever stops a video takes it out of its place first, as EndPreview() does, so the place
    // and the camera are left alone.
    if (stopped) return;
    if (isBroadcast_) EndedBroadcast1(id);
    hKtvVideo1.Take(id);  // the next preview finds the decoder free
    if (!video_->mVideoCycle) GiveBack(id);
  }

  static void LeaveTv(bool ownsDecoder) {
    Tell(gSongEvents.smallVideoEnd);
    if (ownsDecoder) SetSecondTVWindowInvisible();
    gnPhoneMsgPlayStatus &= ~kPhoneVideoBit;
  }

  // The camera's picture comes back where the video stood.
  static void GiveBack(VideoId id) {
    const int type = gKtvNetVideo.nType;
    if (type == kPhoneVideos) return;
    if (TakeEndedNetVideo(id) && type == kRedPacketVideo) SetEvent(gpRedPacketEvent);
    gRoomSlots.camera(1);
  }

  // Read once, so that a change of channel doesn't switch the source in the middle of a video.
  const bool isBroadcast_ = KRGetCurrentPingDao1() != 0;
  int pass_ = 0;  // buffers pushed
};

void KtvVideoThread1(VideoPtr video) { SecondPump(std::move(video)).Run(); }

// ---- Opening

VideoPtr Failed(bool isOnce) {
  // A one-shot video that fails takes its announcement back; for phone videos both type and status
  // bit stay.
  if (isOnce && gKtvNetVideo.nType != kPhoneVideos) {
    gKtvNetVideo.nType = kNoNetVideo;
    gnPhoneMsgPlayStatus &= ~kPhoneVideoBit;
  }
  gIsBGVideo = 0;
  KRDebugFunction(kLog, __LINE__, "exit KRKtvVideoOpen");
  return nullptr;
}

VideoPtr Play(StreamPtr stream, bool isOnce) {
  if (!stream) {
    KRDebugFunction(kLog, __LINE__, "open video stream error");
    return Failed(isOnce);
  }
  auto video = std::make_shared<KtvVideo>(kSecondDecoder);
  video->mVideoStream = std::move(stream);
  video->mVideoCycle = !isOnce;
  // Must precede the pump, whose loop ends at once when the video doesn't own the decoder.
  OpenVideo1(video->id);
  if (isOnce) {
    const int type = gKtvNetVideo.nType;
    KM_MpegDecoderSetVolume(kSecondDecoder, info.CurrentVolume);
    SetSecondVideoSound(type, video->id);
    KM_SendNotifyMessage(nullptr, kMsgSecondVideoOpened, type, static_cast<intptr_t>(video->id));
  }
  if (StartPump(video, "second video", KtvVideoThread1)) return video;
  // Without a pump nobody else would close the decoder.
  CloseVideo1(video->id);
  return Failed(isOnce);
}

bool IsShownOnce(const char* url) {
  return strstr(url, gServerVidePath[kUnifiedVideoPath]) || gKtvNetVideo.nType == kRedPacketVideo;
}

}  // namespace

VideoPtr KRKtvVideoCreate1(const char* url, int group, int mediaId, int* noServer, int offset) {
  // A broadcast channel goes before everything else: address, group and media id are then ignored.
  if (KRGetCurrentPingDao1() != 0) {
    StreamPtr stream = KRBroadcastVideoStreamOpen1(8192, 500);
    KRSetBroadcastStatus1(stream != nullptr);
    return Play(std::move(stream), false);
  }
  if (url && IsShownOnce(url)) return KRKtvSecondVideoCreateNotCycle(url);
  if (url) return Play(KRVideoStreamOpen1(url, kBlockSize, 0, offset), false);
  KRDebugFunction(kLog, __LINE__, "Open Video1 with group id");
  return Play(KRVideoStreamOpenWithGroup1(group, mediaId, kBlockSize, 0, noServer, offset), false);
}

VideoPtr KRKtvSecondVideoCreateNotCycle(const char* url) {
  // Tested before EndPreview(), so a null address leaves the running preview alone.
  if (!url) return Failed(true);
  EndPreview();
  return Play(KRVideoStreamOpen1(url, kBlockSize, 0, 0), true);
}

void SetSecondVideoSound(int netVideoType, VideoId video) {
  // The message is handled later, when another video may have the decoder already.
  if (!OwnsDecoder(kSecondDecoder, video)) return;
  KM_MpegDecoderSetMute(kSecondDecoder, netVideoType == kRedPacketVideo);
}

void EndPreview() {
  VideoPtr video = hKtvVideo1.Take();
  // Status 2 is a paused decoder; it is resumed so that the pause doesn't outlast the preview.
  if (video && GetVideo1Status() == 2) KR_Video1Resume();
  KRKtvVideoDestroy1(std::move(video));
}

void KRKtvVideoDestroy1(VideoPtr video) {
  if (!video) return;
  KRDebugFunction(kLog, __LINE__, "start video1 destroy");
  KRKtvNetVideoDestroy(std::move(video));
  KRDebugFunction(kLog, __LINE__, "exit KRKtvVideoDestroy1");
}

int KRKtvVideoJump1Command(const VideoPtr& video, int offset) { return KRKtvVideoJumpCommand(video, offset); }

}  // namespace ktv
