// Room commands that steer the playing. On the main box they act; on a client box they are the main box's
// notices, and only the box's picture of the room follows them.

#include <cstdio>
#include <cstring>

#include "app/song_commands.h"
#include "device/box.h"
#include "device/event.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/film_service.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/message_codes.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/playback.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"
#include "ktv/score_state.h"
#include "osd/info_bar.h"
#include "ui/bars/panels.h"
#include "ui/bars/playback_bar.h"
#include "ui/bars/right_top_panel.h"
#include "ui/bars/room_recordings.h"
#include "ui/services/live/live.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/refresh.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

enum LightCode { kLouder = 4, kSofter = 5, kKeyZero = 9 };

bool IsMainBox() { return gBoxType == kMainBox; }

bool RelayPlays() { return KRGetNetSportEventLiveStatus() || KRGetBroadcastStatus(); }

}  // namespace

void PlayNext(intptr_t text, intptr_t) {
  if (InThisViewsDoNothingBreakNow(1)) return;
  if (IsMainBox() && gRoom.IsOpen() && gnADVideoPlayStates == 0) gnADVideoPlayStates = 1;
  text ? KRKtvGuestsNext() : KRKtvNext();  // the box itself sends none: an opening video ends
}

void PlayAgain(intptr_t, intptr_t) {
  if (InThisViewsDoNothingBreakNow(1) || !IsMainBox() || RelayPlays() || EndsOpeningVideos()) return;
  if (!NowPlays(VIDEO_RECORDPLAY) && !PartnersFilmPlays()) {
    gPlaybackBarChanges = 0;
    KRKtvReplay(0);
    STBSendInfo(7, 0);
    if (gCurrentViewID == kReplayPage) KM_SendNotifyMessage(nullptr, WM_REDRAWCURRENTVIEW, 0, 0);
    RefreshTopPanel();
  }
  RestartPlaybackBar();
}

void TogglePause(intptr_t text, intptr_t) {
  int paused = 0;
  if (RelayPlays()) return;
  if (!IsMainBox()) {
    if (!ReadField(CommandFields(text), "Pause:", paused)) return;
    info.VideoStatus = paused ? 2 : 1;
  } else {
    if (EndsOpeningVideos() || RecordsOrPlaysBack()) return;
    gPlaybackBarChanges = (gPlaybackBarChanges & kBarKeptByPause) | kBarPause;
    KRKtvPause();
  }
  RestartPlaybackBar();
}

void SwitchVoice(intptr_t text, intptr_t) {
  constexpr int kVoiceText = 77, kBandText = 78, kGuideText = 106;
  int channel = -1;
  if (RelayPlays() || SoundSongPlays()) return;
  if (!IsMainBox()) {
    if (!ReadField(CommandFields(text), "YBC:", channel)) return;
    if (channel == 0 || channel == 1) info.AudioChannel = channel;
  } else {
    if (IsPlayingBack() || PartnersFilmPlays() || EndsOpeningVideos()) return;
    gPlaybackBarChanges |= kBarVocal;
    KRKtvAudioSwitch(0);
    channel = AudioChannelStatus();
    if (!VoiceRests()) ShowInfoText(channel == 1 ? kBandText : channel == 3 ? kGuideText : kVoiceText);
  }
  RestartPlaybackBar();
}

void ToggleMute(intptr_t text, intptr_t) {
  int muted = 0;
  if (!IsMainBox()) {
    if (!ReadField(CommandFields(text), "Mute:", muted)) return;
    info.Mute = muted != 0;
  } else {
    if (EndsOpeningVideos() || RecordsOrPlaysBack()) return;
    gPlaybackBarChanges |= kBarMute;
    KR_AudioMute(0);
  }
  RestartPlaybackBar();
}

void ChangeVolume(intptr_t text, intptr_t) {
  int value = 0;
  const bool isBroadcast = KRGetBroadcastStatus() != 0;
  if (!IsMainBox()) {
    if (!ReadField(CommandFields(text), "VOL:", value)) return;
    (isBroadcast ? info.CurrentBroadcastVolume : info.CurrentVolume) = value;
  } else {
    if (EndsOpeningVideos() || !ReadField(CommandFields(text), ":ModfiyType:", value)) return;
    if (isBroadcast) {
      value ? KR_BroadcastIncreaseVolume() : KR_BroadcastDecreaseVolume();
      set_leds(value ? kLouder : kSofter);
    } else {
      value ? KR_VideoIncreaseVolume(1) : KR_VideoDecreaseVolume(1);
    }
  }
  Announce(kTuneChanged | kBroadcastChanged);
  if (IsMainBox()) RestartPlaybackBar();
}

void ChangeKey(intptr_t text, intptr_t) {
  int value = 0;
  if (!IsMainBox()) {
    if (!ReadField(CommandFields(text), "TONE:", value)) return;
    info.YinDiao = value;
  } else {
    if (EndsOpeningVideos() || !ReadField(CommandFields(text), ":ToneType:", value)) return;
    if (value == 1) KR_InCreaseYinDiao(1);
    if (value == -1) KR_DeCreaseYinDiao(1);
    if (value == 0) {
      KR_DefaultYinDiao();
      set_leds(kKeyZero);
    }
  }
  Announce(kTuneChanged);
}

void ChangeMicrophone(intptr_t text, intptr_t) {
  int value = 0;
  if (!IsMainBox()) {
    if (!ReadField(CommandFields(text), "MIC:", value)) return;
    if (value != info.MicVolume) gnCurrentMicState = value > info.MicVolume ? 2 : 0;
    info.MicVolume = value;
  } else {
    EndsOpeningVideos();
    if (!ReadField(CommandFields(text), ":ModfiyType:", value)) return;
    value ? KR_InCreaseMicVolume(1) : KR_DeCreaseMicVolume(1);
    gnCurrentMicState = value ? 2 : 0;
  }
  Announce(kTuneChanged);
}

void FollowVideoType(intptr_t text, intptr_t) {
  if (IsMainBox()) return;
  int type = 0;
  ReadField(CommandFields(text), "CurrentVideoPlayType:", type);
  if (!FollowMainBox(type)) return;
  FirstPageHold hold;
  Announce(kQueueChanged);  // whether its first song plays or waits, too
}

void FollowAudioType(intptr_t text, intptr_t) {
  if (IsMainBox()) return;
  int type = 0;
  ReadField(CommandFields(text), "CurrentAudioPlayType:", type);
  KRSetCurrentAudioPlayType(type);
}

// ---- Hall broadcasts

namespace {

struct BroadcastCommand {
  int channel = 0, type = 0, status = 0, volume = 0;
};

void StartBroadcast(int channel) {
  nCurrBroadcast = channel;
  if (RecordsOrPlaysBack() || KRGetInBroadcast() || KRGetBroadcastStatus()) return;
  if (KRGetInBroadcast1() && KRGetCurrentPingDao1() == channel && KRGetBroadcastStatus1())
    KRKTVCloseBroadcast1();
  if (IsMainBox()) {
    if (GetVideoStatus() == 2) KRKtvPause();
    if (!KRKTVBroadcastTV(channel)) return;
  }
  KRSetInBroadcast(1);
  KRSetBroadcastStatus(1);
}

void StopBroadcast() {
  if (KRGetInBroadcast() && KRGetBroadcastStatus()) {
    KRKTVCloseBroadcast();
    KRSetInBroadcast(0);
    KRKtvNext();
  }
  KRSetInBroadcast(0);
  KRSetBroadcastStatus(0);
  FollowEndOfRelay();
}

}  // namespace

void SwitchBroadcast(intptr_t text, intptr_t) {
  BroadcastCommand command;
  const char* fields = CommandFields(text);
  if (!ReadField(fields, "BroadCast:", command.channel) || !ReadField(fields, "BroadCastType:", command.type))
    return;
  switch (command.type) {
    case 0:
      if (!IsMainBox()) {
        if (ReadField(fields, "VOL:", command.volume)) info.CurrentBroadcastVolume = command.volume;
        if (ReadField(fields, "BroadCastStatus:", command.status)) KRSetBroadcastStatus(command.status);
        if (!KRGetBroadcastStatus()) KRSetInBroadcast(0);  // the one that this box has asked for, too
      }
      RestartPlaybackBar();
      if (gpCurClientView && !PageIsCovered()) gpCurClientView->Show();
      return Announce(kTuneChanged | kBroadcastChanged);
    case 1:
      StartBroadcast(command.channel);
      break;
    case 2:
      StopBroadcast();
      break;
    default:
      return;
  }
  // Also when it has refused: a client box shows what it asked for.
  if (IsMainBox()) STBSendInfo(28, nCurrBroadcast);
  Announce(kTuneChanged | kBroadcastChanged);
  RestartPlaybackBar();
}

// ---- Recording

namespace {

void ActOnRequest(int code, const char* json) {
  switch (code) {
    case RECORD_START_REQ:
      STBSendInfo(29, MyKSongStart() ? RECORD_STARTED : RECORD_START_REFUSED);
      break;
    case RECORD_STOP_REQ:
      STBSendInfo(29, MyKSongStop() ? RECORD_STOPPED : RECORD_NOT_STOPPED);
      break;
    case RECORD_PLAY_REQ:
      STBSendInfo(29, json && MyKSongPlayBackPlay(json) ? RECORD_PLAY_STARTED : RECORD_PLAY_REFUSED);
      break;
    case RECORD_PLAYSTOP_NEXT_REQ:
    case RECORD_PLAYSTOP_REQ: {
      int stopped = MyKSongPlayBackStop(code == RECORD_PLAYSTOP_NEXT_REQ);
      STBSendInfo(29, stopped ? RECORD_PLAY_STOPPED : RECORD_PLAY_NOT_STOPPED);
      break;
    }
    case RECORD_LIST_CHANGED:
      STBSendInfo(29, code);  // to the room's other boxes
      FollowPlayingRecording();
      break;
  }
}

void FollowReply(int code, const char* json) {
  switch (code) {
    case RECORD_STARTED:
      BeginRecording(CurrentPiece());
      break;
    case RECORD_START_REFUSED:
      if (gCurrentViewID == kRecordingsPage) MessageBoxWndProcHint("录音开启失败!", kFailure);
      break;
    case RECORD_STOPPED:
      if (IsRecording()) EndPiece(PieceEnd::kWithSong);
      break;
    case RECORD_PLAY_STARTED:
      if (json) MyKSongPlayBackPlaySUCCESS(json);
      setRecordPlayBackPreper(0);
      break;
    case RECORD_PLAY_REFUSED:
      setRecordPlayBackPreper(0);
      break;
    case RECORD_PLAY_STOPPED:
      if (IsPlayingBack()) EndPiece(PieceEnd::kWithSong);
      STBSendInfo(1, 0);
      break;
  }
}

}  // namespace

void ControlRecording(intptr_t text, intptr_t) {
  const auto* command = reinterpret_cast<const char*>(text);
  int code = 0;
  if (!ReadField(command, "Record:", code)) return;
  const char* json = strstr(command, "Json");
  IsMainBox() ? ActOnRequest(code, json) : FollowReply(code, json);
  const bool hasNewList = code == RECORD_STOPPED || code == RECORD_LIST_CHANGED;
  Announce(hasNewList ? kRecordingsChanged : kRecordingChanged);
  RestartPlaybackBar();
}

void ShowPieceEnd(intptr_t why, intptr_t wasPlayback) {
  const bool isNews = PieceEnd(why) == PieceEnd::kByGuest || PieceEnd(why) == PieceEnd::kServerLost;
  if (!IsMainBox()) return SetInfoBarClientHint();
  if (isNews && RecorderState() == Recorder::kIdle) StopRecordingMedia();
  if (wasPlayback && GuestsListenTo().what != Listening::kRecording) STBSendInfo(29, RECORD_PLAY_STOPPED);
  Announce(kPlaybackEnded);
  RestartPlaybackBar();
}

// ---- The song's climax, which a client box asks its main box for

namespace {

constexpr int kClimaxNotice = 1005;
enum ClimaxCode : int {
  CLIMAX_USABLE = 0x10000000,
  CLIMAX_UNUSABLE = 0x10000003,
  CLIMAX_REQ = 0x20000000,
  CLIMAX_JUMPED,
  CLIMAX_REFUSED,
};

void AnswerClimaxRequest() {
  int answer = CLIMAX_UNUSABLE;
  if (SONGCLIMAXBT_Status == 0) answer = RightTopPanel_SongClimax() ? CLIMAX_JUMPED : CLIMAX_REFUSED;
  STBSendInfo(kClimaxNotice, answer);
  if (answer != CLIMAX_UNUSABLE) STBSendInfo(kClimaxNotice, answer);  // it must not be lost
}

void FollowClimaxAnswer(int code) {
  if (code == CLIMAX_USABLE) SONGCLIMAXBT_Status = 0;
  if (code == CLIMAX_UNUSABLE) SONGCLIMAXBT_Status = 3;
  if (code != CLIMAX_REFUSED) return;
  CloseTopMenu();
  KRMessageBox("正在播放的歌曲 \t暂不支持跳转高潮演唱 !!", kFailure);
}

}  // namespace

void JumpToClimax(intptr_t text, intptr_t) {
  int code = 0;
  if (!ReadField(reinterpret_cast<const char*>(text), "SongClimax:", code)) return;
  if (!IsMainBox())
    FollowClimaxAnswer(code);
  else if (code == CLIMAX_REQ)
    AnswerClimaxRequest();
  RefreshTopPanel();
}

void TakeScoreMessage(intptr_t text, intptr_t) {
  constexpr char kSource[] = "app/playback_commands", kName[] = "Name:", kScores[] = " Per:";
  const auto* message = reinterpret_cast<const char*>(text);
  if (!message) return KRDebugFunction(kSource, __LINE__, "Get ScoreMsg Error: wParam is NULL");
  const char* name = strstr(message, kName);
  const char* scores = name ? strstr(name, kScores) : nullptr;
  if (!scores) return KRDebugFunction(kSource, __LINE__, name ? "Not Found ' Per'" : "Not Found 'Name'");
  {
    LockGuard held(gScoreMsgLock);
    gbk::Copy(gScoreMsg.name, {name + strlen(kName), scores});
    gScoreMsg.score = gScoreMsg.rank = 0;
    sscanf(scores + strlen(kScores), "%d,%d", &gScoreMsg.score, &gScoreMsg.rank);
  }
  SetEvent(gScoreMsg.event);
}

void SwitchScore(intptr_t, intptr_t) {
  constexpr uint32_t kScoreOff = 0x92000001, kScoreOn = 0x92000002;
  PressPlaybackBar(gIsScoreThread ? kScoreOff : kScoreOn);
}

}  // namespace ktv
