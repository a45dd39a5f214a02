/*
 * Does what has to happen around a song while its video is fed to the main decoder. Prepare()
 * resets the shared flags and starts the clock, the first numbered passes bring in sound,
 * recording and scoring, a push may be followed by an advertisement's picture, and End() puts
 * things back. Scorer, recorder and display run elsewhere and are steered by the global flags set
 * here, so the order in which these change matters. The times are counted from start_, so
 * Prepare() has to come first.
 */
#include "ktv/player/song_work.h"

#include <algorithm>
#include <optional>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/cloud/statistics.h"
#include "ktv/confession.h"
#include "ktv/engine/record_play.h"
#include "ktv/engine/score_switch.h"
#include "ktv/live_camera.h"
#include "ktv/net/query.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/player/song_image.h"
#include "ktv/queue/medley.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "platform/board.h"
#include "widget/messages.h"

namespace ktv {

SharedInt gIsSongOver{0};

namespace {

constexpr char kLog[] = "ktv/ktvvideo";
constexpr int kMedleyFirstHeard = 2;  // the passes before it lie before the climax
constexpr int kScreenshotAfter = 1300;
enum ScoreStates { kScoreRun = 4, kScoreStop = 5 };

// A song-image package sounds through the mixer, the decoder stays mute under it.
void SetOutput() { KM_MpegDecoderSetMute(0, info.Mute || IsPlaySongImage()); }

// A game is scored even while scoring rests or has no thread.
bool IsScored() { return (gIsScoreThread && !gScoringRests) || NowPlays(SONGPLAY_GAME); }

void StartScoring() {
  if (!IsScored()) return;
  // Set before the scorer is let go, so that it finds the state it is to run in.
  ScoreInfo.state = kScoreRun;
  gScoreThrdStat = 1;  // the scorer begins
}

// With fade-in the volume rises later; a recording is heard at once, one without a video keeps what it has.
void SetSongVolume(int fadingVolume) {
  if (!bDanRuAudio) {
    KR_VideoSetVolume(info.CurrentVolume);
  } else if (IsPlayingBack()) {
    if (!CurrentPiece().isWork) KR_VideoSetVolume(info.CurrentVolume);
  } else if (fadingVolume >= 0) {
    KR_VideoSetVolume(fadingVolume);
  }
}

// The song's own volume from the venue's database.
void UseStoredVolume() {
  uint32_t id = GetPalyingSongMediaID();
  std::string serial;
  int volume = 0;
  if (id == 0 || !GetMediaSerialNoBYMediaID(id, serial)) return;
  GetVolumeDatabase(serial, &volume);
  // 0 means that the database has none. Outside 1 to 90, the room's present volume stays.
  if (volume < 1 || volume > 90) return;
  info.CurrentVolume = volume;
  KM_SendNotifyMessage(nullptr, kMsgTuneChanged, 0, 0);
}

// The current advertisement has been shown: counts it, reports it and goes on to the next.
void SettleAdvertisement(OnlineAdInfo*& current, uint32_t start, bool countsShowings) {
  // The caller holds the list's lock and moves on to the next entry itself. Clearing `playing`
  // keeps a second call from counting the same showing again.
  if (!current || !current->playing) return;
  const uint32_t now = GetTickCount();
  // No more than the advertisement's own length is reported: 32000 ms since the start with a
  // length of 30000 gives 30000. The unsigned difference stays right when the tick counter wraps.
  current->nPlayedTime = std::min(static_cast<int>(now - start), current->nAdTime);
  current->playing = 0;
  current->played = countsShowings ? current->played + 1 : 1;
  DebugLog(kLog, __LINE__,
           "nOnlieAdStartTime == %d,GetTickCount() == %d,gpMidVideoVideoInfo->nPlayedTime == %d,ID==%d\n",
           static_cast<int>(start), static_cast<int>(now), current->nPlayedTime, current->nAd_ID);
  ReportOnlineAd(current);
}

// An advertisement within the song goes before one of the online list. The two locks are taken one
// after the other, never nested, as in SettleAdvertisements().
std::optional<int> ShownAdvertisement() {
  auto idOf = [](const OnlineAdInfo* current) {
    return current && current->playing ? std::optional(current->nAd_ID) : std::nullopt;
  };
  EnterOnlineMidAdVideoInfoMsgCrtSec();
  std::optional<int> id = idOf(gpMidVideoVideoInfo);
  LeaveOnlineMidAdVideoInfoMsgCrtSec();
  if (id || gnADVideoPlayStates != 2) return id;
  EnterOnlineAdInfoMsgCrtSec();
  id = idOf(gpOnlineAdInfo);
  LeaveOnlineAdInfoMsgCrtSec();
  return id;
}

}  // namespace

int SongWork::Played() const { return static_cast<int>(GetTickCount() - start_); }

void SongWork::Prepare() {
  gCanBroadcast = 0;
  // No scoring during an interval advertisement.
  gIsScoreStop = IntervalAdPlays();
  gIsSongOver = 0;
  gStartPts = 0;
  gnIsPauseOrPlay = 1;
  if (gnReStartPlayTVAD == 0) gnReStartPlayTVAD = 1;
  if (gnIsAutoTune) UseStoredVolume();
  start_ = GetTickCount();
}

// Whoever ends a playback begins something else at once. When nobody does, its video ends as after its sound.
void SongWork::EndSilentVideo() {
  // silentSince_ is 0 while there is no silence, and a new playback or a search for the next piece
  // sets it back. Silent since 10000, the video is ended by the first pass after 13000.
  constexpr int kPatience = 3000;
  if (!wasRecordPlayback_ || IsPlayingBack() || IsNextPieceSought())
    silentSince_ = 0;
  else if (silentSince_ == 0)
    silentSince_ = MonotonicMs();
  else if (MonotonicMs() - silentSince_ > kPatience)
    gnIsMp3End = 1;
}

void SongWork::BeforePass(int pass, bool isBroadcast) {
  EndSilentVideo();
  if (isBroadcast) return;
  if (video_.mPlayType == SONGPLAY_MEDLEY) {
    StartMedley(pass);
  } else if (pass < 2) {
    StartSong(pass);
  }
}

void SongWork::StartMedley(int pass) {
  // Passes 0 and 1 are fed muted; the sound comes with pass 2.
  if (pass < kMedleyFirstHeard) {
    KM_MpegDecoderSetMute(0, 1);
    KRDebugFunction(kLog, __LINE__, "====把当前串烧视频静音 已选视频区域置不显示======\n");
  } else if (pass == kMedleyFirstHeard) {
    KRDebugFunction(kLog, __LINE__, "====当前串烧视频静音 已选视频区域正常显示======\n");
    SetOutput();
    AudioChannelPreSwitch();
    if (!info.Mute) SetSongVolume(-1);
    // Has to be last, as SetOutput() may just have lifted the mute.
    if (IsPlayingBack()) KM_MpegDecoderSetMute(0, 1);
  }
}

void SongWork::StartSong(int pass) {
  if (pass == 0) {
    if (IsPlayingBack()) {
      StartRecordPlayback();
    } else if (RecorderState() == Recorder::kRecords && SongPlays()) {
      StartRecording();
    } else {
      StartOther();
    }
    KRSetRecordIsInNextMedia(0);  // guests need not wait for a work's sound
    WaitForWork();
    gnIsVideoStart = 1;
  } else {
    FinishFirstPhase();
  }
  if (!NowPlays(VIDEO_GAMERESULT)) gnIsTransVideoStart = 1;
}

void SongWork::StartRecordPlayback() {
  // Remembered, because the playback can be over before the video is, and later passes still need
  // to know.
  wasRecordPlayback_ = true;
  AudioChannelPreSwitch();
  const bool isWork = CurrentPiece().isWork;
  if (isWork) {
    if (info.Mute) Unmute();
    SetOutput();
  } else {
    KR_VideoSetVolume(info.CurrentVolume);
    // A recording that is no work has its sound from elsewhere, so the decoder gets the volume but
    // stays mute.
    KM_MpegDecoderSetMute(0, 1);
  }
  Tell(gSongEvents.startPlayback, "");
}

void SongWork::WaitForWork() {
  // With no handler to start the sound there is nothing to wait for.
  if (!IsPlayingBack() || !CurrentPiece().isWork || !gSongEvents.startPlayback) return;
  // Holds up the pump without a time limit. The sound being ready, its end, the end of the
  // playback or a stop of the video releases it.
  while (!giCanStartPlayMP3 && !gnIsMp3End && IsPlayingBack() && video_.Rest(50)) {
  }
  if (gnIsMp3End || video_.Stopping())
    KRDebugFunction(kLog, __LINE__, "gnIsMp3End || pVideo->mVideoStop  !!");
}

void SongWork::StartRecording() {
  AudioChannelPreSwitch();
  // With fade-in the song starts at 0 and the display's thread raises it.
  KR_VideoSetVolume(bDanRuAudio ? 0 : info.CurrentVolume.load());
  Tell(gSongEvents.startRecorder, 1);
  StartScoring();
}

void SongWork::StartOther() {
  StartScoring();
  SetOutput();
  AudioChannelPreSwitch();
  if (!SongPlays()) return;
  // One or the other: the scorer gets a capture of its own only when no automatic recording is
  // started.
  if (gnIsAutoRecord) {
    KRDebugFunction(kLog, __LINE__, "start auto record\n");
    Tell(gSongEvents.startRecorder, 1);
  } else if (IsScored()) {
    Tell(gSongEvents.startScoreCapture);
  }
}

void SongWork::FinishFirstPhase() {
  if (!info.Mute) {
    SetSongVolume(0);
    if (wasRecordPlayback_) KM_MpegDecoderSetMute(0, 1);
  }
  if (gbUseMark) BeginMarks();
  // Not before the second pass; Prepare() had cleared it.
  gCanBroadcast = 1;
}

// One picture of the screen proves that an advertisement was shown.
void SongWork::AfterPush() {
  if (screenshotTaken_ || Played() <= kScreenshotAfter) return;
  const std::optional<int> shown = ShownAdvertisement();
  // screenshotTaken_ stays false here, so the next push looks again; one picture is taken per
  // video.
  if (!shown) return;
  screenshotTaken_ = true;
  Tell(gSongEvents.screenshot, *shown);
}

void SongWork::SettleAdvertisements() {
  EnterOnlineMidAdVideoInfoMsgCrtSec();
  if (gpMidVideoVideoInfo && gpMidVideoVideoInfo->playing) {
    SettleAdvertisement(gpMidVideoVideoInfo, start_, true);
    gpMidVideoVideoInfo = gpMidVideoVideoInfo->next;
  }
  LeaveOnlineMidAdVideoInfoMsgCrtSec();
  if (gnADVideoPlayStates != 2) return;
  EnterOnlineAdInfoMsgCrtSec();
  SettleAdvertisement(gpOnlineAdInfo, start_, false);
  if (gpOnlineAdInfo) gpOnlineAdInfo = gpOnlineAdInfo->next;
  // 2 is the state in which an entry is being shown: 1 when another one follows, 3 when the list
  // is through.
  gnADVideoPlayStates = gpOnlineAdInfo ? 1 : 3;
  LeaveOnlineAdInfoMsgCrtSec();
}

void SongWork::End() {
  KRDebugFunction(kLog, __LINE__, "video end**************");
  if (gBoxType == kMainBox) SettleAdvertisements();
  // A song that was stopped does not count as over.
  gIsSongOver = !video_.Stopping();
  // The scorer is told to stop before the wait for it below; the other way round, End() could wait
  // for a scorer that still runs.
  gScoreThrdStat = 0;
  gIsScoreStop = 1;
  ScoreInfo.state = kScoreStop;
  gnIsVideoStart = gnIsTransVideoStart = 0;
  gStartPts = 0;  // the TV's lines about it go too
  EndPiece(PieceEnd::kWithSong);
  Tell(gSongEvents.waitForScore);
  Tell(gSongEvents.waitForRecorder);
  gnIsMp3End = 0;
  QuitScoreThread = 1;
  // After both waits, so scorer and recorder finish while the decoder is still open.
  CloseVideo(video_.id);
  gnConfessVideoTime = 0;
  if (GetLiveBroadcastShowType() == 1) Tell(gSongEvents.smallVideoEnd);
  if (gnIsMakeMV != 1) gnIsMakeMV = 0;
}

void SongWork::EndStopped() {
  const std::string& serial = video_.mVideoStream->mStreamSerialNo;
  if (video_.mPlayType == SONGPLAY_MEDLEY) ChuanShaoPushSongNum();
  // Play time is saved for songs alone, and a serial of 6 characters or fewer is passed over.
  if (NowPlays(VIDEO_SONG) && !EndsUncounted() && serial.size() > 6)
    SaveSongPlayTime(serial.c_str(), Played());
  gnVLNIsShow = gnISAutoNextSong = 0;
}

}  // namespace ktv
