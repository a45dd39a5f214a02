/*
 * Holds the playback state, `info` for the main decoder and `info1` for the second, and starts and
 * stops both decoders on behalf of numbered videos. A start enters the video's number as the
 * decoder's owner; a close by number works only while that number still stands, so a late close
 * can't stop a successor. CloseAudio has no such check. The badges are bits in `info.OSDType`,
 * changed through ChangeBadges, which then sets an event, so KR_VideoInit has to create that event
 * first.
 */
#include "ktv/player/playback.h"

#include <mutex>

#include "device/event.h"
#include "device/log.h"
#include "device/settings.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/player/song_image.h"
#include "ktv/player/video.h"
#include "ktv/score_state.h"
#include "platform/board.h"

namespace ktv {

PlaybackState info, info1;
SharedInt gnBackgroundVideoShown{0}, gVideoType{0}, gnYinXiaoShow{0};

namespace {

constexpr char kLog[] = "ktv/video";
constexpr int kIdleGrade = 10;
constexpr int kTamselMic = 42;
constexpr int kDrainPoll = 50;

// Which video each decoder belongs to. Held while one is started or stopped.
std::mutex gDecoderLock;
// Zero means that no video owns the decoder. The entries are atomic because OwnsDecoder reads them
// without the lock.
std::atomic<uint64_t> gDecoderOwner[2];

// The caller holds gDecoderLock. The owner is entered first, so OwnsDecoder is already true for
// this video when the decoder begins.
void StartDecoder(int decoder, uint64_t video, int background) {
  gDecoderOwner[decoder] = video;
  KM_MpegDecoderPlay(decoder, background);
}

// False: the decoder has passed to another video, which nobody may close for it.
bool GiveUpDecoder(int decoder, uint64_t video) {
  // Without this check, zero would match a decoder that nobody owns, the exchange would succeed,
  // and the caller would stop it.
  if (video == 0) return false;
  return gDecoderOwner[decoder].compare_exchange_strong(video, 0);
}

void StopOpenVideo() {
  // Reading and clearing the flag in one step lets only one caller act on it.
  if (info.IsVideoOpen.exchange(0)) KM_MpegDecoderStop(kMainDecoder);
}

// Before a sound ends: the next one fades in from silence.
void PrepareNextSound() {
  if (!info.Mute) KM_MpegDecoderSetMute(0, 0);
  if (bDanRuAudio && !gnVerIsTamsel) KM_MpegDecoderSetVolume(0, 0);
}

int FirstVolume() { return KRGetStaticVol() ? KRGetStaticVol() : gInitVol.load(); }

// Layout of the sound by the decoder's format codes.
void SetFormatClass(int videoFormat, int soundFormat) {
  if (videoFormat == 1 || videoFormat == 7) {
    gVideoType = 1;
  } else if (videoFormat != 2) {
    gVideoType = 0;
    KRDebugFunction(kLog, __LINE__, "nvideoformat error!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!");
  } else if (soundFormat == 6) {
    gVideoType = 2;
  }
}

}  // namespace

// ---- Start and defaults

int KR_VideoInit() {
  KRVideoInitConfig();
  // A repeated init keeps the event, so a thread that already waits on it isn't left with an old
  // one.
  if (!info.OSDEvent) info.OSDEvent = CreateEvent();
  info.OSDType = 0;
  return 1;
}

void KRVideoInitConfig() {
  info.VideoStatus = 5;
  info.AudioChannel = 2;
  info.VocalTrack = info.AccompanyTrack = info.AudioTrack = 0;
  info.DataBaseVolume = 5;
  info.SecondVolume = 50;
  info.YinDiao = info.IsVideoOpen = info.Mute = 0;
  info1.IsVideoOpen = 0;
  info.MicVolume = gnVerIsTamsel ? kTamselMic : gnInitMic.load();
  if (!gnVerIsTamsel) info.Mp3Volume = gInitVol.load();
  info.StaticShowVolume = info.CurrentBroadcastVolume = info.CurrentVolume = FirstVolume();
  info.AppRunMode = KRGetProxyInfoInt("appmode");
  info.ScreenMode = KRGetProxyInfoInt("screenmode");
  GradeInfo.state = kIdleGrade;
  // Comes after the volumes are set, since it passes on the current one.
  SongImageAudioSetVoluem(info.CurrentVolume, 0);
}

int FirstMicVolume() {
  // The configured value counts only when a microphone step is set, even if that value is 0.
  // Otherwise it is 42 on Tamsel and gnInitMic elsewhere.
  return gnMicStepValue ? gnMicInitValue : gnVerIsTamsel ? kTamselMic : gnInitMic.load();
}

void ResetOtherVolumes() {
  info.CurrentBroadcastVolume = FirstVolume();
  if (!gnVerIsTamsel) info.Mp3Volume = gInitVol.load();
  gRecordPlayVol = gRecordPlayVolMax.load();
  gnPhoneSongVolome = gnPhoneSongVolomeMax.load();
}

// Step 5 with a static value of 40 gives 40; if either of them is 0, FirstVolume decides.
int FirstSongVolume() { return gnSoundStepValue && gnSoundStaticValue ? gnSoundStaticValue : FirstVolume(); }

int KR_VideoSoundEffectInit() {
  info.StaticShowVolume = info.CurrentVolume = FirstSongVolume();
  info.MicVolume = gnInitMic.load();
  info.YinDiao = 0;
  gnSoundEffectValue = gnSoundEffectInitalValue;
  return 1;
}

int KR_VideoSoundEffectInitFromFile() {
  // Unlike KR_VideoSoundEffectInit, a step of 0 leaves the volume as it is. With a static value of
  // 40 and an initial one of 30, the current volume becomes 40 and the shown one 30.
  if (gnSoundStepValue) {
    info.CurrentVolume = gnSoundStaticValue ? gnSoundStaticValue : gnSoundInitValue;
    info.StaticShowVolume = gnSoundInitValue;
  }
  if (gnMicStepValue) info.MicVolume = gnMicInitValue;
  info.YinDiao = 0;
  gnSoundEffectValue = gnSoundEffectInitalValue;
  return 1;
}

// ---- Decoders

int OpenVideo(int videoFormat, int soundFormat, uint64_t video) {
  std::lock_guard held(gDecoderLock);
  // The earlier video is stopped without being asked. Its own CloseVideo later finds another owner
  // and does nothing.
  StopOpenVideo();
  SetFormatClass(videoFormat, soundFormat);
  SetAudioTrackBeforePlayVideo();
  StartDecoder(kMainDecoder, video, 0);
  info.VideoStatus = 1;
  return 1;
}

// Leaves gVideoType and the audio track as they were, unlike OpenVideo.
int OpenVideoNoVideo(uint64_t video) {
  std::lock_guard held(gDecoderLock);
  StopOpenVideo();
  StartDecoder(kMainDecoder, video, 0);
  info.VideoStatus = 1;
  return 1;
}

int OpenVideo1(uint64_t video) {
  std::lock_guard held(gDecoderLock);
  StartDecoder(kSecondDecoder, video, gnBackgroundVideoShown);
  info1.VideoStatus = 1;
  return 1;
}

int CloseVideo(uint64_t video) {
  std::lock_guard held(gDecoderLock);
  // A video that has lost the decoder also gets 1, so the result doesn't tell whether anything was
  // stopped.
  if (!GiveUpDecoder(kMainDecoder, video)) return 1;
  info.IsVideoOpen = 0;
  PrepareNextSound();
  KM_MpegDecoderStop(kMainDecoder);
  return 1;
}

int CloseVideo1(uint64_t video) {
  std::lock_guard held(gDecoderLock);
  if (!GiveUpDecoder(kSecondDecoder, video)) return 1;
  info1.IsVideoOpen = 0;
  KM_MpegDecoderStop(kSecondDecoder);
  return 1;
}

int CloseAudio() {
  PrepareNextSound();
  KM_MpegDecoderPlayAudioStop();
  return 1;
}

bool PlayFileStream(int decoder, uint64_t video, const char* address) {
  constexpr int kPaused = 2;
  {
    // The lock covers only the change of owner. The start below runs without it, so other opens
    // and closes needn't wait for the stream.
    std::lock_guard held(gDecoderLock);
    gDecoderOwner[decoder] = video;
  }
  // The owner stays entered after a failure, so StopFileStream with the same number still cleans
  // up.
  if (SP_FileStreamPlay(decoder, address, 0) != 0) return false;
  const auto isPaused = [decoder] { return (decoder == kMainDecoder ? info : info1).VideoStatus == kPaused; };
  // A pause may have been ordered while the stream was still starting, so the status is looked at
  // once it runs and the pause is made up for.
  if (!isPaused()) return true;
  SP_FileStreamPause(decoder);
  if (!isPaused()) SP_FileStreamResume(decoder);  // the guest was as quick
  return true;
}

void StopFileStream(int decoder, uint64_t video) {
  std::lock_guard held(gDecoderLock);
  // When another video has the decoder, its buffer must not be flushed either, so nothing below
  // may run before this check.
  if (!GiveUpDecoder(decoder, video)) return;
  (decoder == kMainDecoder ? info : info1).IsVideoOpen = 0;
  if (decoder == kMainDecoder) PrepareNextSound();
  SP_FileStreamFlushBuffer(decoder);
  SP_FileStreamStop(decoder);
}

bool OwnsDecoder(int decoder, uint64_t video) { return gDecoderOwner[decoder] == video; }

template <typename PlayedOut>
static bool WaitUntil(KtvVideo& video, PlayedOut playedOut) {
  while (!playedOut()) {
    // Looks every 50 ms. False means that the rest was broken off or an order came, not that the
    // video has played out; an end that is already reached gives true without resting.
    if (!video.Rest(kDrainPoll) || video.HasOrder()) return false;
  }
  return true;
}

bool WaitForVideoEnd(KtvVideo& video) {
  return WaitUntil(video, [] { return KM_MpegDecoderWaitingForPlayEnd(kMainDecoder) != 0; });
}
bool WaitForVideoEnd1(KtvVideo& video) {
  return WaitUntil(video, [] { return KM_MpegDecoderWaitingForPlayEnd(kSecondDecoder) != 0; });
}

int GetVideoStatus() { return info.VideoStatus; }
int KRVideoGetVideoStatus() { return info.VideoStatus; }
int GetVideo1Status() { return info1.VideoStatus; }
int GetMuteStatus() { return info.Mute; }
int AudioChannelStatus() { return info.AudioChannel; }
int KR_VideoGetAppRunMode() { return info.AppRunMode; }
int KRVideoGetScreenMode() { return info.ScreenMode; }
int GetAudioChannelStatusIsInDaoChang() { return info.AudioChannel == 3; }
// The result is the badge's bit itself, so test it for nonzero and not for 1.
int GetAudioChannelStatusIsInDaoChangYuan() { return info.OSDType & OSDTYPE_SHOWDAOCHANGYUAN; }
int GetAudioChannelStatusIsInDaoChangBan() { return info.OSDType & OSDTYPE_SHOWDAOCHANGBAN; }

// ---- Badges

namespace {

constexpr uint32_t kSteps = OSDTYPE_SHOWVOL | OSDTYPE_SHOWMIC1 | OSDTYPE_SHOWYINDIAO;
constexpr uint32_t kChanges = OSDTYPE_SHOWREPLAY | OSDTYPE_SHOWNEXT;
constexpr uint32_t kTracks =
    OSDTYPE_SHOWYUANCHANG | OSDTYPE_SHOWBANCHANG | OSDTYPE_SHOWDAOCHANGYUAN | OSDTYPE_SHOWDAOCHANGBAN;
constexpr uint32_t kAllSongBadges = 0xFDFC;  // everything but pause and mute
constexpr uint32_t kAndEffects = 0xFFDFC;

}  // namespace

void ChangeBadges(uint32_t show, uint32_t hide) {
  uint32_t before = info.OSDType;
  // Another thread may change other badges meanwhile; a failed exchange reloads `before`, and its
  // change is kept. Hiding comes before showing, so a bit in both masks ends up shown: 0110 with
  // 0110 hidden and 0010 shown gives 0010. Callers can therefore hide a whole group and name one
  // of its members to show.
  while (!info.OSDType.compare_exchange_weak(before, (before & ~hide) | show)) {
  }
  SetEvent(info.OSDEvent);
}

void PovVideoShowVol() { ChangeBadges(OSDTYPE_SHOWVOL, OSDTYPE_SHOWAUDIO | kSteps | kChanges); }

void PovVideoShowPause(int paused) {
  // Pause stands in the hidden mask too: when paused it is shown again by the order in
  // ChangeBadges, and when playing it goes.
  ChangeBadges(paused ? OSDTYPE_SHOWPAUSE : OSDTYPE_SHOWPLAY,
               OSDTYPE_SHOWPAUSE | OSDTYPE_SHOWAUDIO | kSteps | kChanges);
}

void PovVideoShowMute(int muted) {
  ChangeBadges(muted ? OSDTYPE_SHOWMUTE : OSDTYPE_SHOWSOUND, OSDTYPE_SHOWMUTE | OSDTYPE_SHOWAUDIO | kSteps);
}

void PovVideoShowAudio(int track) {
  constexpr uint32_t kBadges[] = {OSDTYPE_SHOWBANCHANG, OSDTYPE_SHOWYUANCHANG, OSDTYPE_SHOWDAOCHANGYUAN,
                                  OSDTYPE_SHOWDAOCHANGBAN};
  // The track is an index into the table, so anything outside 0 to 3 must leave here; the badges
  // then stay as they are.
  if (track < 0 || track > 3) return;
  ChangeBadges(kBadges[track], kTracks | OSDTYPE_SHOWPLAY | OSDTYPE_SHOWSOUND | kSteps);
}

void PovShowYinXiao(int effect) {
  gnYinXiaoShow = 1;
  // Effect 1 shows the first effect bit and effect 3 the one two places higher. Any other number
  // shows none, but the song badges still go.
  ChangeBadges(effect >= 1 && effect <= 4 ? OSDTYPE_SHOWYINXIAOKSONG << (effect - 1) : 0, kAllSongBadges);
}

void KR_OsdShowNext() {
  ChangeBadges(OSDTYPE_SHOWNEXT, OSDTYPE_SHOWPAUSE | OSDTYPE_SHOWREPLAY | kSteps | OSDTYPE_SHOWRECORDPLAY);
}
void KR_OsdShowReply() { ChangeBadges(OSDTYPE_SHOWREPLAY, OSDTYPE_SHOWPAUSE | OSDTYPE_SHOWNEXT | kSteps); }
void KR_OsdShowRecord() {
  ChangeBadges(OSDTYPE_SHOWRECORDING,
               OSDTYPE_SHOWPAUSE | OSDTYPE_SHOWMUTE | OSDTYPE_SHOWNEXT | OSDTYPE_SHOWRECORDPLAY);
}
void KR_OsdShowRecordPlay() {
  ChangeBadges(OSDTYPE_SHOWRECORDPLAY,
               OSDTYPE_SHOWPAUSE | OSDTYPE_SHOWMUTE | OSDTYPE_SHOWNEXT | OSDTYPE_SHOWRECORDING);
}
void ChuanShaoShowNameAndSinger() { ChangeBadges(OSDTYPE_SHOWCHUANSHAO, kAndEffects); }

}  // namespace ktv
