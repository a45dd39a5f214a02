#include "ktv/engine/record_play.h"

#include <cstdio>
#include <string>

#include "device/gbk.h"
#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/engine_parts.h"
#include "ktv/message_codes.h"
#include "ktv/play_state.h"
#include "ktv/player/network_video.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/partner_players.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/client_boxes.h"
#include "ktv/score_state.h"
#include "widget/input.h"
#include "widget/messages.h"

namespace ktv {

RecordState gRecordInfo;

namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr int kPlaybackEndsCode = 253, kPlaybackCode = 254;  // lights of the panel
constexpr int kRecordingSounds = 2;                          // audio play type

void EndAnnouncedPlayback(const char* text) {
  if (!gnIsRecordPlay.exchange(0)) return;
  KRDebugFunction(kLog, __LINE__, text);
  SendLight(kPlaybackEndsCode);
  if (KRGetCurrentAudioPlayType() == kRecordingSounds) KRSetCurrentAudioPlayType(0);
  KM_SendNotifyMessage(nullptr, WM_REDRAWCURRENTVIEW, 0, 0);  // its marks go
}

// The TV no longer says that the room records.
void EndCommand() {
  gRecordInfo.nRecordCommandType = kRecordNothing;
  ChangeBadges(0, OSDTYPE_SHOWRECORDING);
}

void ClearRecord() {
  EndCommand();
  gRecordInfo.nRecordStatusType = kRecordIdle;
  gRecordInfo.nRecording = gRecordInfo.nUndoCommand = 0;
}

}  // namespace

Recorder RecorderState() {
  switch (gRecordInfo.nRecordCommandType) {
    case kRecordSong:
      return Recorder::kRecords;
    case kRecordPlayback:
      return Recorder::kPlays;
    case kRecordEffectSound:
      return Recorder::kEffectSound;
    case kRecordSceneSound:
      return Recorder::kSceneSound;
    case kRecordMarks:
      return Recorder::kMarks;
    default:
      return Recorder::kIdle;
  }
}

int KRGetRecordCommandType() { return gRecordInfo.nRecordCommandType; }
int KRSetRecordCommandType(int type) { return gRecordInfo.nRecordCommandType = type; }
int KRGetRecordStatusType() { return gRecordInfo.nRecordStatusType; }
int KRSetRecordStatusType(int type) { return gRecordInfo.nRecordStatusType = type; }

void KRPrepareRecord(const char* serial, const char* songName) {
  gRecordInfo.nRecording = gRecordInfo.nUndoCommand = gRecordInfo.nSendError = 0;
  gbk::Copy(gRecordInfo.szSongName, songName ? songName : "");
  if (serial) gbk::Copy(gRecordInfo.szMediaSerialNo, serial);
}

void KRStartRecord() {
  gRecordInfo.nRecordCommandType = kRecordSong;
  gRecordInfo.nRecording = 1;
  gRecordInfo.nRecordStatusType = kRecordRuns;
}

int KRSetRecordStop() {
  EndCommand();
  QuitRecordThread = QuitHostThread = 1;
  return 0;
}

void KRStopRecord() {
  EndCommand();
  gRecordInfo.nRecording = 0;
}

void KRAutoStopRecord() { ClearRecord(); }

void KRPrepareRecordPlay() {
  const bool onlyAsked = gRecordInfo.nRecordCommandType == kRecordSong;
  gRecordInfo.nRecordCommandType = onlyAsked ? kRecordNothing : kRecordPlayback;
  gRecordInfo.nUndoCommand = onlyAsked;
  if (!onlyAsked) gRecordInfo.nRecording = 0;
}

void KRStartRecordPlay() {
  if (!gnIsRecordPlay.exchange(1)) {
    KRDebugFunction(kLog, __LINE__, "开始回放......");
    SendLight(kPlaybackCode);
  }
  gRecordInfo.nRecordStatusType = kPlaybackRuns;
  gRecordInfo.nRecording = 2;
}

void KRSetRecordPlayStop() {
  gRecordInfo.nRecordCommandType = kRecordNothing;
  EndAnnouncedPlayback("结束回放 1");
}

void KRStopRecordPlay() {
  KRStopRecord();
  EndAnnouncedPlayback("结束回放 2");
}

void KRAutoStopRecordPlay() {
  ClearRecord();
  EndAnnouncedPlayback("结束回放 3");
}

int KRSetRecordIsInNextMedia(int flag) {
  gRecordInfo.nInNextMedia = flag != 0;
  KRDebugFunction(kLog, __LINE__, flag ? "KRSetRecordIsInNextMedia(1)" : "KRSetRecordIsInNextMedia(0)");
  return flag;
}
int KRGetRecordIsInNextMedia() { return gRecordInfo.nInNextMedia; }
int KRGetRecordHaveUndoCommand() { return gRecordInfo.nUndoCommand; }
int KRSetRecordDevType(int type) { return gRecordInfo.nRecordDevType = type; }
int KRGetRecordDevType() { return gRecordInfo.nRecordDevType; }
int KRSetRecordSamplesPerSec(int rate) { return gRecordInfo.nSamplesPerSec = rate; }
int KRGetRecordSamplesPerSec() { return gRecordInfo.nSamplesPerSec; }
int KRSetRecordDevCannotOpen(int flag) { return gRecordInfo.nRecordDevCannotOpen = flag; }
int KRGetShouldCloseDev() { return gRecordInfo.nShouldCloseDev; }
int KRGetRecordDevStatus() { return gRecordInfo.nRecording | gRecordInfo.nRecordDevCannotOpen; }
void KRSetRecordDevOpen() { gRecordInfo.nRecording = 1; }
void KRSetRecordDevClose() { gRecordInfo.nRecording = 0; }

void KRInitRecordInfo() {
  ClearRecord();
  for (char(*text)[100] : {&gRecordInfo.szSongName, &gRecordInfo.szVideoURL, &gRecordInfo.szVideoFormat,
                           &gRecordInfo.szAudioFormat}) {
    (*text)[0] = 0;
  }
  gRecordInfo.nShouldCloseDev = gRecordInfo.nRecordDevType = gRecordInfo.nRecordDevCannotOpen = 0;
  gRecordInfo.nSamplesPerSec = gRecordInfo.nInNextMedia = 0;
}

void KRSetRecordServerIP(const char* address) { gbk::Copy(gszRecordSvrIP, address ? address : ""); }
const char* KRGetRecordServerIP() { return gszRecordSvrIP; }

// ---- With the main video

int KRKTVRecord() {
  LockGuard engine(gKtv.mKtvLock);
  VideoPtr video = hKtvVideo.Get();
  if (nPlayingVideoType == PLAYING_NONE || !video) {
    KRDebugFunction(kLog, __LINE__, "nPlayingVideoType == PLAYING_NONE");
    return 0;
  }
  NextSong song;
  if (!gnCurPlayIsAD) {
    song.group = static_cast<uint8_t>(KRVideoStreamGetVideoGroupID(video->mVideoStream.get()));
    song.id = KRVideoStreamGetVideoMediaID(video->mVideoStream.get());
    song.serial = std::string(gRecordInfo.szMediaSerialNo).substr(0, 10);
  } else if (NextMediaEx(song)) {
    NoteQueuesSong(song);
  } else {
    KRDebugFunction(kLog, __LINE__, "已选列表为空!!");
    return 0;
  }
  video.reset();
  CloseMainVideo(ClosingFor::kRecordingOrConfession);
  KRStartRecord();
  snprintf(gRecordInfo.szVideoURL, sizeof gRecordInfo.szVideoURL, "%u%d", song.id, song.group);
  gRecordInfo.nVocalTrack = info.VocalTrack.load();
  gRecordInfo.nAccompanyTrack = info.AccompanyTrack.load();
  gRecordInfo.nDataBaseVolume = info.DataBaseVolume.load();
  gRecordInfo.nAudioChannel = info.AudioChannel.load();
  KR_OsdShowRecord();
  gKtv.mEmergencyPending = 0;
  video = KRKtvVideoCreate(nullptr, song.group, static_cast<int>(song.id), song.serial.c_str(), nullptr, 0);
  gnCurrentVideoPlayType = video ? VIDEO_SONG : VIDEO_NONE;
  if (video) {
    nPlayingVideoType = PLAYING_SONG;
    gKtv.mKtvPlaying = 1;
    hKtvVideo.Put(std::move(video));
    if (gnCurPlayIsAD) AnnounceSong();
  }
  gnCurPlayIsAD = 0;
  KRDebugFunction(kLog, __LINE__,
                  "KTVCMD_RECORD!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!");
  return hKtvVideo.Id() != 0;
}

int KRKTVRecordPlay(int group, int mediaId, const char* serial) {
  LockGuard engine(gKtv.mKtvLock);
  KRDebugFunction(kLog, __LINE__, "KTVCMD_RECORDPLAY");
  if (gKtv.mEmergency) return 0;  // its video stays
  showRankFlag = 1;
  scoreRankShowFlag = 3;
  if (gnCurrentVideoPlayType == SONGPLAY_MOVIE) {
    gnCurrentVideoPlayType = VIDEO_NONE;
    StopMovieReports();
  }
  CloseMainVideo(ClosingFor::kRecordingOrConfession);
  gKtvNetVideo.nType = kNoNetVideo;
  KRKtvNetVideoDestroy(gKtvNetVideo.video.Take());

  KRPrepareRecordPlay();
  KRStartRecordPlay();
  KRSetCurrentAudioPlayType(kRecordingSounds);
  info.VocalTrack = gRecordInfo.nVocalTrack.load();
  info.AccompanyTrack = gRecordInfo.nAccompanyTrack.load();
  info.DataBaseVolume = gRecordInfo.nDataBaseVolume.load();
  KR_OsdShowRecordPlay();
  VideoPtr video = KRKtvVideoCreate(nullptr, group, mediaId, serial, nullptr, 0);
  ReplaceCurrentPlaySong(gbNeedPlayed, gszCurrentSongName, nullptr, static_cast<uint8_t>(gRecordSongLangID),
                         static_cast<uint32_t>(mediaId), static_cast<uint8_t>(group), serial, SONGPLAY_SONG);
  DeleteMovieNodeFromSelectedList(0);
  if (video) {
    hKtvVideo.Put(std::move(video));
    gKtv.mKtvPlaying = 1;
    gnCurrentVideoPlayType = VIDEO_RECORDPLAY;
    return 1;
  }
  nPlayingVideoType = gnCurrentVideoPlayType = 0;
  KRSetCurrentAudioPlayType(0);
  KRSetRecordStop();
  KRAutoStopRecordPlay();
  KRDebugFunction(kLog, __LINE__, "KRKtvVideoCreate  failed !!  KRSetRecordStop");
  return 0;
}

int ClientGetRecordStatus() {
  SendSelectToClient("GETRECORDSTATUS * KTV/1.0\r\nCSeq:155\r\nRecordStatus:" +
                     std::to_string(gRecordInfo.nRecordStatusType) + "\r\nSongLangID:" +
                     std::to_string(gRecordSongLangID) + "\r\nSongName:" + gszCurrentSongName + "\r\n\r\n");
  return 1;
}

}  // namespace ktv
