/*
 * Plays songs that have sound but no picture, with a video running behind them. KRKtvAudioCreate
 * opens the stream and starts KtvAudioThread, whose SoundPump takes the PCM player, sets the
 * format, opens a background and then moves stream data into the player's buffer until the song
 * ends or is stopped. The pump closes sound and background before FinishPump marks the video as
 * ended and perhaps moves the queue on. gSoundBegan carries the song's clock from the pump to
 * SoundPlayedMs.
 */
#include "ktv/player/audio_song.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstring>
#include <string>
#include <utility>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/cloud/talent_show.h"
#include "ktv/engine/engine.h"
#include "ktv/net/media_paths.h"
#include "ktv/play_state.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/playback.h"
#include "ktv/queue/medley.h"
#include "platform/board.h"

namespace ktv {

SharedInt gnWavMp3IsUserDefined{0}, gpMusicShadowDataIndex{0}, gnMusicShadowCreateVideoFlag{0};

namespace {

constexpr char kLog[] = "ktv/ktvvideo";
constexpr int kFirstBuffer = 512 * 1024, kBuffer = 168 * 1024;
constexpr int kFullRest = 10;
constexpr int kReconnects = 10;

SharedInt gnWavMp3BgVideoIndex{0};
std::atomic<int64_t> gSoundBegan{0};  // later by the pauses; 0: nothing of it has come yet

// ---- Background videos. The sound's own level holds, not that of the video behind it.

VideoPtr OpenBackground(const std::string& file) {
  const int level = info.DataBaseVolume;
  std::string url = ServerAddress(kDiskPath, file);
  VideoPtr video = KRKtvVideoCreate(url.c_str(), 0, 0, nullptr, nullptr, 0);
  info.DataBaseVolume = level;
  DebugLog(kLog, __LINE__, " liushuiying  szBgVideoAddr == %s\n", url.c_str());
  return video;
}

VideoPtr OpenDefaultBackground() {
  int group = -1;
  KRGetMusicShadowTypeIndexByMediaTypeName("default", group);
  // An unknown name leaves group at -1, which becomes group 0.
  return OpenBackground(NextShadowVideo(std::max(group, 0), true));
}

// The venue's own sound files have a folder of numbered videos, shown in turn.
VideoPtr OpenOwnBackground() {
  auto open = [] {
    return OpenBackground(std::string(gzWavMp3FilePath) + "/" + std::to_string(gnWavMp3BgVideoIndex) + ".ts");
  };
  VideoPtr video = open();
  // The folder's end is found by a failed opening. With 0.ts to 2.ts, index 3 fails, 0.ts opens
  // instead and the index goes on to 1. If 0.ts fails too, the result is null and the index stays
  // 0.
  if (!video) {
    gnWavMp3BgVideoIndex = 0;
    video = open();
  }
  if (video) ++gnWavMp3BgVideoIndex;
  return video;
}

// ---- The pump

class SoundPump {
 public:
  explicit SoundPump(VideoPtr video) : video_(std::move(video)), stream_(video_->mVideoStream.get()) {}

  void Run() {
    KRDebugFunction(kLog, __LINE__, "ktv audio thread begin");
    const bool isOwn = gnWavMp3IsUserDefined;  // the background's opening changes it
    gSoundBegan = 0;
    if (Begin()) {
      background_ = isOwn ? OpenOwnBackground() : CreateBGVideo();
      while (FillBuffer()) {
      }
    }
    KRDebugFunction(kLog, __LINE__, "audio end**************");
    // Also reached when Begin has failed: it takes the PCM player first, so the player has to be
    // given back on that path too, and last, after the sound is closed.
    CloseAudio();
    KRKtvVideoDestroy(std::move(background_));
    CloseVideo(video_->id);
    LeavePcmPlayer(PcmSound::kSong);
  }

 private:
  bool Begin() {
    TakePcmPlayer(PcmSound::kSong);
    const std::string& name = stream_ ? stream_->mStreamFileName : std::string();
    const bool isWav = name.find("WAV") != std::string::npos || name.find("wav") != std::string::npos;
    WavHead head = {};
    if (isWav && !ReadHead(head)) {
      KRDebugFunction(kLog, __LINE__, "read wav and mp3 head error\n");
      return false;
    }
    int refused = isWav ? KM_MpegDecoderPlayAudioSetParams(static_cast<int>(head.rate), 16, head.channels, 0)
                        : KM_MpegDecoderPlayAudioSetParams(0, 16, 0, 1);
    if (refused) {
      DebugLog(kLog, __LINE__, "%s: a sound that cannot be played", name.c_str());
      return false;
    }
    KM_MpegDecoderPlayAudioSetVolume(GetRealVolume());  // what the volume keys go on from
    KM_MpegDecoderPlayAudioStart();
    return true;
  }

  // One read may bring only part of the head, so it is put together piece by piece. Reading it
  // here also takes it off the stream, so that FillBuffer starts behind it. Only the RIFF mark is
  // checked, not the other fields.
  bool ReadHead(WavHead& head) {
    auto* to = reinterpret_cast<char*>(&head);
    int part = 0;
    for (int got = 0; got < int{sizeof head}; got += part) {
      if (!KRVideoStreamRead(stream_, to + got, int{sizeof head} - got, &part) || part <= 0) return false;
    }
    return memcmp(head.riff, "RIFF", 4) == 0;
  }

  // The player does not tell how far the sound is.
  void KeepTime() {
    constexpr int kPaused = 2;
    const int64_t now = MonotonicMs(), before = std::exchange(lookedAt_, now);
    // Moves the beginning forward by the time since the last look if the room is paused now. With
    // a beginning of 1000 and looks at 5000 and 5200 while paused, it becomes 1200, so those 200
    // ms do not count as played. Before the first data it must stay 0.
    if (!isFirst_ && info.VideoStatus == kPaused) gSoundBegan += now - before;
  }

  // False: the song ends.
  bool FillBuffer() {
    KeepTime();
    info.IsVideoOpen = 1;  // also when the background has failed: the room's controls go by it
    PauseIfAsked(*video_);
    video_->AnswerOrder(0);
    if (video_->Stopping()) return false;
    void* area = nullptr;
    int32_t room = 0;
    KM_MpegDecoderPlayAudioGetBuf(&area, &room);
    // The player's buffer is full: rest and try again, unless the rest says that the song is over.
    if (room <= 0) return video_->Rest(kFullRest);
    // The first piece may be 512 KB, later ones 168 KB, and neither may exceed the room that the
    // player offers.
    room = std::min(room, isFirst_ ? kFirstBuffer : kBuffer);
    if (isFirst_) DebugLog(kLog, __LINE__, "The First Packet BufLen is %dk\n", room / 1024);
    int got = 0;
    const int read = KRVideoStreamRead(stream_, area, room, &got);
    // Looked at before the read's result, so bytes that came with a failed read are still played.
    if (got > 0) {
      KM_MpegDecoderPlayAudioPushBuf(got);
      // The clock starts with the first data, not with the opening. lookedAt_ is set as well, or a
      // pause right after it would also add the time before the beginning.
      if (std::exchange(isFirst_, false)) gSoundBegan = lookedAt_ = MonotonicMs();
      return true;
    }
    if (video_->Stopping()) return false;
    // Only a failed read tries another server; a good read of 0 bytes is the end of the song.
    if (!read && ChangeServer()) return true;
    if (read) KRDebugFunction(kLog, __LINE__, "buffer read = 0");
    // Lets the player finish what it already holds, or the song's last moments would be cut off.
    // Orders are still answered and pauses still counted meanwhile.
    while (!KM_MpegDecoderPlayAudioWaitingForPlayEnd() && video_->Rest(kFullRest)) {
      KeepTime();
      video_->AnswerOrder(0);
    }
    return false;
  }

  bool ChangeServer() {
    KRDebugFunction(kLog, __LINE__, "change server begin");
    // Only a reconnect that worked uses up a try. The test sees 10 down to 0, so eleven of them
    // pass in one song and the twelfth ends it.
    const bool changed = KRVideoStreamReconnect(stream_, 1) && reconnects_-- >= 0;
    KRDebugFunction(kLog, __LINE__, changed ? "change server success" : "change server error");
    return changed;
  }

  const VideoPtr video_;
  // Points into video_, which is declared before it because the constructor reads video_ to set
  // it, and which keeps the stream alive.
  VideoStream* const stream_;
  VideoPtr background_;
  bool isFirst_ = true;
  int64_t lookedAt_ = 0;
  int reconnects_ = kReconnects;
};

}  // namespace

VideoPtr CreateBGVideo() {
  // Taking the group also puts it back to 0, so a choice holds for one opening. With 5 groups, 5
  // is refused and gives null, while -1 passes and leads to the default group.
  const int group = gpMusicShadowDataIndex.exchange(0), groups = MusicShadowCount();
  if (groups == 0 || group >= groups) {
    DebugLog(kLog, __LINE__, "musicshadow error !!! gpMusicShadowDataIndex == %d gnMusicShadowCount == %d\n ",
             group, groups);
    return nullptr;
  }
  gnMusicShadowCreateVideoFlag = 1;
  VideoPtr video = group < 0 ? nullptr : OpenBackground(NextShadowVideo(group));
  if (!video) video = OpenDefaultBackground();
  gnMusicShadowCreateVideoFlag = 0;
  return video;
}

int SoundPlayedMs() {
  // Read once: the pump may reset it to 0 between the test and the subtraction.
  const int64_t began = gSoundBegan;
  return began ? int(MonotonicMs() - began) : 0;
}
int GetWavMp3BgVideoIndex() { return gnWavMp3BgVideoIndex; }
void SetWavMp3BgVideoIndex(int index) { gnWavMp3BgVideoIndex = index; }

void FinishPump(const VideoPtr& video, VideoEnd end) {
  // Asked once, before MarkEnded, so that both decisions below rest on the same answer. A stopped
  // video never moves the queue on; a song that ended by itself does so only in run mode 1, any
  // other kind of end in every mode.
  const bool stopped = video->Stopping();
  if (stopped) gnVLNIsShow = gnISAutoNextSong = 0;
  video->MarkEnded();
  if (!stopped && (end != VideoEnd::kSong || KR_VideoGetAppRunMode() == 1)) KRKtvVideoOver(video->id, end);
}

void KtvAudioThread(VideoPtr video) {
  SoundPump(video).Run();
  if (video->Stopping() && gnChuanShaoEndLocation != 0) ChuanShaoPushSongNum();
  NoteSongOfTalentShow();
  FinishPump(video, VideoEnd::kSong);
}

VideoPtr KRKtvAudioCreate(const char* url, int group, int mediaId, const char* serial, int* noServer,
                          int offset) {
  constexpr int kBlockSize = 32780;
  auto video = std::make_shared<KtvVideo>(kMainDecoder);
  // An address is opened directly; without one the stream is looked up by group, media id and
  // serial, and only then is noServer passed on.
  video->mVideoStream =
      url ? KRVideoStreamOpen(url, kBlockSize, 0, offset)
          : KRVideoStreamOpenWithGroup(group, mediaId, serial, kBlockSize, 0, noServer, offset, kPlayNormal);
  if (!video->mVideoStream) {
    KRDebugFunction(kLog, __LINE__, "open audio Stream error");
    return nullptr;
  }
  return StartPump(video, "sound", KtvAudioThread) ? video : nullptr;
}

}  // namespace ktv
