/*
 * Opens a video on the main decoder, starts the thread that feeds it, and carries stop, speed and
 * jump requests from the engine to that thread. CreateVideo opens the stream, then the decoder,
 * then picks a pump by the file's name, and gives null when one of these steps fails. Engine and
 * pump meet in KtvVideo, where one mutex and one condition variable guard the stop, order and end
 * flags. The places hold shared pointers, so a video taken out of its place lives on while its
 * pump still holds it.
 */
#include "ktv/player/video.h"

#include <chrono>
#include <cstring>
#include <utility>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/message_codes.h"
#include "ktv/net/media_paths.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/audio_song.h"
#include "ktv/player/playback.h"
#include "ktv/player/song_image.h"
#include "ktv/queue/song_list.h"
#include "ktv/queue/song_lookup.h"
#include "ktv/records.h"
#include "ktv/room/notices.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "platform/board.h"
#include "widget/messages.h"
#include "widget/screens.h"

namespace ktv {

VideoPlace hKtvVideo, hKtvVideo1;

namespace {

constexpr char kLog[] = "ktv/ktvvideo";
constexpr int kBlockSize = 32780;  // no pump asks for blocks, see kBlocks
constexpr int kBlocks = 0;
constexpr int kMostWait = 120000;

// Counted up before use, so the first id is 1 and VideoPlace::Id can return 0 for an empty place.
std::atomic<VideoId> gLastId{0};

}  // namespace

// ---- The handle

KtvVideo::KtvVideo(int decoder, int playType) : id(++gLastId), mVideoIndex(decoder), mPlayType(playType) {}

void KtvVideo::AskToStop() {
  {
    // The flag changes under the lock, or a pump that has just tested it in Rest could miss the
    // wake-up. The interrupt comes on top for a pump that is busy in the stream and not waiting
    // here.
    std::lock_guard held(lock_);
    stopping_ = true;
  }
  changed_.notify_all();
  KRVideoStreamInterrupt(mVideoStream.get());
}

bool KtvVideo::WaitForEnd(int milliseconds) {
  std::unique_lock held(lock_);
  return changed_.wait_for(held, std::chrono::milliseconds(milliseconds), [this] { return ended_; });
}

bool KtvVideo::Ended() const {
  std::lock_guard held(lock_);
  return ended_;
}

int KtvVideo::Order(const VideoOrder& order) {
  // Held until the answer is in, so a second caller cannot overwrite order_ meanwhile. It is taken
  // before lock_, which the wait below lets go. The pump's own thread must not call this, as it
  // would wait for itself.
  std::lock_guard oneAtATime(oneOrder_);
  std::unique_lock held(lock_);
  if (ended_ || stopping_) return 0;
  order_ = order;
  ordered_ = true;
  changed_.notify_all();
  // The end of the pump also releases the caller, since nobody would answer after it. A stop alone
  // does not: the pump still has to answer or end.
  changed_.wait(held, [this] { return !ordered_ || ended_; });
  return ended_ ? 0 : speedResult_;
}

bool KtvVideo::Stopping() const {
  std::lock_guard held(lock_);
  return stopping_;
}

bool KtvVideo::Rest(int milliseconds) {
  std::unique_lock held(lock_);
  // An order that is still pending ends the rest at once, so a pump that leaves it unanswered does
  // not sleep here. The result is false only for a stop.
  changed_.wait_for(held, std::chrono::milliseconds(milliseconds), [this] { return stopping_ || ordered_; });
  return !stopping_;
}

void KtvVideo::RestWhenEmpty() {
  if (mVideoStream->delivered == 0) Rest(1000);
}

bool KtvVideo::HasOrder() const {
  std::lock_guard held(lock_);
  return ordered_;
}

// Only copies the order: it stays pending, and its sender blocked, until AnswerOrder.
bool KtvVideo::TakeOrder(VideoOrder& order) {
  std::lock_guard held(lock_);
  if (!ordered_) return false;
  order = order_;
  return true;
}

void KtvVideo::AnswerOrder(int speedResult) {
  {
    std::lock_guard held(lock_);
    // A negative value keeps the result of an earlier speed order, and Order then returns that
    // one.
    if (speedResult >= 0) speedResult_ = speedResult;
    ordered_ = false;
  }
  changed_.notify_all();
}

bool StartPump(const VideoPtr& video, const char* name, VideoPump pump) {
  // The job keeps a reference of its own from the start and moves it into the pump, so the closure
  // holds none once the pump is done.
  return StartJob(name, [video, pump](Worker&) mutable { pump(std::move(video)); });
}

// ---- Places

VideoPtr VideoPlace::Get() const {
  std::lock_guard held(lock_);
  return video_;
}

VideoId VideoPlace::Id() const {
  std::lock_guard held(lock_);
  return video_ ? video_->id : 0;
}

void VideoPlace::Put(VideoPtr video) {
  std::lock_guard held(lock_);
  // After the swap the old video sits in the parameter, which is destroyed after the lock is
  // released; its destructor does not run under lock_.
  video_.swap(video);
}

VideoPtr VideoPlace::Take() {
  std::lock_guard held(lock_);
  return std::exchange(video_, nullptr);
}

VideoPtr VideoPlace::Take(VideoId id) {
  std::lock_guard held(lock_);
  // Somebody who ends an old video by its id cannot remove a newer one that has taken the place.
  return video_ && video_->id == id ? std::exchange(video_, nullptr) : nullptr;
}

// ---- Opening

namespace {

struct Source {
  const char* url;
  int group, mediaId;
  const char* serial;
  int* noServer;
  int offset;
  int playKind;
  int playType = VIDEO_NONE;
};

enum class FileKind { kVideo, kSound, kPackage };

FileKind KindOf(const std::string& name) {
  auto holds = [&](const char* mark) { return name.find(mark) != std::string::npos; };
  // The package marks are tested first, so "qy12.mp3" is a package and not a sound. A mark counts
  // anywhere in the name.
  if (holds("QY") || holds("qy")) return FileKind::kPackage;
  return holds("WAV") || holds("wav") || holds("MP3") || holds("mp3") ? FileKind::kSound : FileKind::kVideo;
}

// Under a recording runs its song's video. A work's song may be missing here, and one that is only sound
// would be heard too: then a picture runs, as long as the recording.
bool NeedsPicture(const VideoStream* song) {
  if (!IsPlayingBack()) return false;
  return song ? KindOf(song->mStreamFileName) != FileKind::kVideo : CurrentPiece().isWork;
}

StreamPtr OpenPicture() {
  return KRVideoStreamOpen(ServerAddress(kSongPath, "TempRecordVideo.mpg").c_str(), kBlockSize, kBlocks, 0);
}

StreamPtr OpenSource(const Source& source) {
  if (source.url) return KRVideoStreamOpen(source.url, kBlockSize, kBlocks, source.offset, source.playType);
  // Stays null for a media id of -1 without a url; CreateVideo then either takes the picture or
  // gives up.
  StreamPtr stream;
  if (source.mediaId != -1) {
    stream = KRVideoStreamOpenWithGroup(source.group, source.mediaId, source.serial, kBlockSize, kBlocks,
                                        source.noServer, source.offset, source.playKind);
  }
  return stream;
}

bool Loops(const Source& source) {
  // The test for an empty path is needed, because strstr finds an empty string in every url and
  // each of them would loop.
  bool isOwnFile = source.url && gzWavMp3FilePath[0] && strstr(source.url, gzWavMp3FilePath);
  return source.playType == SONGPLAY_CONFESS2 || isOwnFile || gnMusicShadowCreateVideoFlag;
}

// Opens the decoder for the stream. False: it cannot be played.
bool OpenDecoder(KtvVideo& video) {
  // These two stand for broadcasts; on channel 0 the stream's own formats replace them.
  int videoFormat = 1, soundFormat = 6;
  if (KRGetCurrentPingDao() == 0) {
    NoteFormats(video.mVideoStream->mStreamVideoFormat, video.mVideoStream->mStreamAudioFormat);
    videoFormat = GetVideoIDFromChar(video.mVideoStream->mStreamVideoFormat.c_str());
    soundFormat = GetSoundIDFromChar(video.mVideoStream->mStreamAudioFormat.c_str());
  }
  return OpenVideo(videoFormat, soundFormat, video.id);
}

void ShowOnTV() {
  // Skips the framebuffer once: 1 becomes 2 here, and the next video finds 2, resets it to 0 and
  // sets the framebuffer.
  if (gnIsMakeMV == 1) {
    gnIsMakeMV = 2;
    return;
  }
  gnIsMakeMV = 0;
  KM_SetGraphicsFramebuffer(1, 0, ghTVWindowSurface);
}

void ChooseShadowVideo(int mediaId) {
  int group = -1;
  KRGetMusicShadowTypeIndexByMediaID(mediaId, group);
  gpMusicShadowDataIndex = group;
}

struct PumpChoice {
  const char* name;
  VideoPump pump;
};

PumpChoice ChoosePump(const KtvVideo& video, bool byType) {
  FileKind kind = KindOf(video.mVideoStream->mStreamFileName);
  if (kind == FileKind::kVideo) return {"song", KtvVideoThread};
  // For a sound opened normally this reads gnWavMp3IsUserDefined, so CreateVideo has to set it
  // beforehand. "9123.mp3" sets it and gets KtvAudioThread without a lookup.
  bool looksUp = kind == FileKind::kPackage || byType ? !gnVerIsTamsel : !gnWavMp3IsUserDefined;
  if (looksUp) ChooseShadowVideo(video.mVideoStream->mStreamMediaID);
  if (kind == FileKind::kPackage) return {"song package", KtvSongImageThread};
  return {"sound", KtvAudioThread};
}

// The first video of the program's run sets the volume; later ones set it once their sound has begun.
void SetFirstVolume(std::atomic<bool>& done) {
  // The exchange returns the old value, so only one caller passes for each flag, even when two
  // come at once.
  if (!done.exchange(true)) KR_VideoSetVolume(bDanRuAudio ? 0 : info.CurrentVolume.load());
}

void AnnounceLyrics(const VideoStream& stream) {
  std::string serial, first, second;
  SongName name;
  GetMediaSerialNoBYMediaID(stream.mStreamMediaID, serial);
  GetMediaInfoBySerialNO(serial.c_str(), &name, nullptr, nullptr, nullptr);
  GetSongerNameBySerialNO(serial.c_str(), &first, &second);
  Tell(gSongEvents.lyrics, serial.c_str(), name, (SingerName(first) + " " + SingerName(second)).c_str(),
       static_cast<const char*>(nullptr));
}

enum class Create { kNormal, kByType, kCircle };

VideoPtr CreateVideo(const Source& source, Create how) {
  // One flag for each way of opening, indexed by Create; a new value there needs a larger array.
  static std::atomic<bool> volumeSet[3];
  auto video = std::make_shared<KtvVideo>(kMainDecoder, source.playType);
  const bool isBroadcast = KRGetCurrentPingDao() != 0;
  bool loops = how == Create::kCircle || Loops(source);
  if (isBroadcast) {
    video->mVideoStream = KRBroadcastVideoStreamOpen(8192, 500);
    KRSetBroadcastStatus(1);
  } else {
    video->mVideoStream = OpenSource(source);
    // Asked only without a url, since a url names exactly what is to run. The picture has to loop
    // to last as long as the recording.
    if (!source.url && NeedsPicture(video->mVideoStream.get())) {
      video->mVideoStream = OpenPicture();
      loops = true;
    }
  }
  if (!video->mVideoStream) {
    KRDebugFunction(kLog, __LINE__, "open video stream error");
    KRDebugFunction(kLog, __LINE__, "exit KRKtvVideoOpen");
    return nullptr;
  }
  if (how != Create::kByType) gnWavMp3IsUserDefined = video->mVideoStream->mStreamFileName.starts_with("9");
  video->mVideoCycle = loops;
  if (!OpenDecoder(*video)) {
    KRDebugFunction(kLog, __LINE__, "exit KRKtvVideoOpen1");
    return nullptr;
  }
  SetFirstVolume(volumeSet[static_cast<int>(how)]);
  ShowOnTV();
  PumpChoice choice{"song", KtvVideoThread};
  // Circles and broadcasts keep the song pump whatever their file is called.
  if (how != Create::kCircle && !isBroadcast) choice = ChoosePump(*video, how == Create::kByType);
  if (how == Create::kByType && choice.pump == KtvSongImageThread) AnnounceLyrics(*video->mVideoStream);
  if (StartPump(video, choice.name, choice.pump)) return video;
  KRDebugFunction(kLog, __LINE__, "exit KRKtvVideoOpen1");
  // The decoder is open by now and no pump will run to close it, so it is closed here.
  CloseVideo(video->id);
  return nullptr;
}

}  // namespace

VideoPtr KRKtvVideoCreate(const char* url, int group, int mediaId, const char* serial, int* noServer,
                          int offset, int playType) {
  return CreateVideo({url, group, mediaId, serial, noServer, offset, kPlayNormal, playType}, Create::kNormal);
}
VideoPtr KRKtvVideoCreateByType(const char* url, int group, int mediaId, const char* serial, int* noServer,
                                int offset, int playKind) {
  return CreateVideo({url, group, mediaId, serial, noServer, offset, playKind}, Create::kByType);
}
VideoPtr KRKtvVideoCreateCircle(const char* url, int group, int mediaId, const char* serial, int* noServer,
                                int offset) {
  return CreateVideo({url, group, mediaId, serial, noServer, offset, kPlayNormal}, Create::kCircle);
}

// ---- Ending and orders

void KRKtvVideoDestroy(VideoPtr video) {
  gnOsdIsOpengl = 0;
  if (!video) return;
  video->AskToStop();
  if (!video->WaitForEnd(kMostWait)) KRDebugFunction(kLog, __LINE__, "the pump does not end");
  const bool playsElsewhere = video->mPlayType == SONGPLAY_DAMSONG || video->mPlayType == SONGPLAY_SMMOVIE;
  // Without a stream the pump's end is not enough: the playback's gnIsMp3End is awaited too,
  // looked at every 10 ms. With both waits at their limit this call takes up to 240 s.
  if (!video->mVideoStream && !playsElsewhere && gSongEvents.startPlayback) {
    for (int64_t end = MonotonicMs() + kMostWait; !gnIsMp3End && MonotonicMs() < end;) SleepMs(10);
  }
  gnIsVideoStart = 0;
}

int KRKtvVideoPause() { return KR_VideoPause(); }
int KRKtvVideoPlay() { return KR_VideoResume(); }

void PauseIfAsked(KtvVideo& video) {
  constexpr int kPaused = 2, kPauseNotice = 7;
  if (!video.mBeginsPaused || !info.IsVideoOpen) return;
  KRKtvVideoPause();
  // The pause does nothing unless the video is playing, so the status is checked afterwards. If it
  // did not take, mBeginsPaused stays set and a later call tries again.
  if (info.VideoStatus != kPaused) return;
  video.mBeginsPaused = 0;
  if (IsPlaySongImage()) SongImageAudioSetPause(1);
  STBSendInfo(kPauseNotice, 0);
  KM_SendNotifyMessage(nullptr, WM_REDRAWSELECTVIEW, 0, 0);  // the playback bar shows it
}

int KRKtvVideoAudioSwitch(int) { return AudioChannelSwitch(); }

int KRKtvVideoPlayCommand(const VideoPtr& video, int speed) {
  return video ? video->Order({.speed = speed, .jumpOffset = 0}) : 0;
}
// A field of 0 means that nothing is asked, so an offset of 0 is answered without a jump. The call
// blocks until the pump has dealt with the order.
int KRKtvVideoJumpCommand(const VideoPtr& video, int offset) {
  return video ? video->Order({.speed = 0, .jumpOffset = offset}) : 0;
}
int KRKtvVideoGetSpeed(const VideoPtr& video) { return video ? video->mVideoSpeed.load() : 0; }

}  // namespace ktv
