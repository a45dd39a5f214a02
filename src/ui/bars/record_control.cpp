/*
 * Starts and ends the recording of the song that plays, and the playback of a recording.
 * StartSongRecording asks the recorder and then runs KRDoRecord, which gathers the song's title
 * and serial number and has its video opened anew; KRDoRecordPlay opens a recording in much the
 * same way. Both raise the RecordIsInNextMedia flag before the video changes and lower it here
 * only if they fail. While it is up, new starts and KRStopDoRecord_AND_Play are refused.
 */
#include "ui/bars/record_control.h"

#include <string>

#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/record_play.h"
#include "ktv/message_codes.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/score_state.h"
#include "osd/caption.h"
#include "osd/info_bar.h"
#include "ui/bars/panels.h"
#include "ui/bars/right_top_panel.h"
#include "ui/bars/room_recordings.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/screen_state.h"
#include "widget/messages.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/record_control";
constexpr int kPaused = 2, kRecordingNotice = 29;

int Refuse(int line, const char* why) {
  KRDebugFunction(kSource, line, why);
  return 1;
}

// A recording hears the song, and the song runs.
void LetSongSound() {
  // Both calls toggle, so each state is tested first; without the test a running song would be
  // paused.
  if (GetVideoStatus() == kPaused) KRKtvPause();
  if (GetMuteStatus()) KR_AudioMute(0);
}

// Its button starts or stops a recording, whichever is due.
void ShowRecordingsPageAgain() {
  if (ModuleOf(gpCurClientView) != kRecordingsPage) return;
  gpCurClientView->Draw();
  if (!PageIsCovered()) gpCurClientView->Show();
}

// The song's video could not be opened anew. Where it took the place of another, the queue goes on.
int GiveUp(int line, bool videoPlayed) {
  KRSetRecordIsInNextMedia(0);
  // If a video was there before the attempt and none is now, nothing would play, so the queue
  // moves on. A video that is still open is left alone.
  if (videoPlayed && !hKtvVideo.Id()) KRKtvNext();
  return Refuse(line, "the song's video can't be opened");
}

}  // namespace

int KRDoRecord() {
  constexpr size_t kShortestSerial = 7;
  if (!gRecordDevInited || !(IsRecorderFree() || RecorderState() == Recorder::kIsToRecord)) return 1;
  if (!gszRecordSvrIP[0]) return Refuse(__LINE__, "no RecordSvrIP info");
  Piece song;
  uint32_t id = 0;
  GetPlayingMedia(id, song.title, song.language);
  if (song.title.text.empty()) return Refuse(__LINE__, "GetCurrentSongName return false:(");
  LetSongSound();
  if (KRGetRecordIsInNextMedia()) return Refuse(__LINE__, "IsInNextMedia");
  KRSetRecordIsInNextMedia(1);
  if (id) GetMediaSerialNoBYMediaID(id, song.serial);
  // An ID of 0 leaves the serial number empty and so lands here too, but only that case is logged.
  // A serial of 6 characters is refused, one of 7 accepted.
  if (song.serial.size() < kShortestSerial) {
    KRSetRecordIsInNextMedia(0);  // no video changes after all
    return id == 0 ? Refuse(__LINE__, "error!  record mediaID ==0 \n") : 1;
  }
  const bool videoPlayed = hKtvVideo.Id() != 0;
  if (!KRKTVRecord(id, std::move(song))) {
    EndPiece(PieceEnd::kByGuest);
    return GiveUp(__LINE__, videoPlayed);
  }
  RecordingMedia();
  ClientGetRecordStatus();
  return 0;
}

bool MayPlayRecording() {
  if (!gRecordDevInited) return !Refuse(__LINE__, "the recording device is not ready");
  if (IsPlayingBack() || RecorderState() == Recorder::kEffectSound)
    return !Refuse(__LINE__, "a recording plays already");
  if (!gszRecordSvrIP[0]) return !Refuse(__LINE__, "no RecordSvrIP info");
  if (KRGetRecordIsInNextMedia()) return !Refuse(__LINE__, "IsInNextMedia");
  return true;
}

int KRDoRecordPlay(uint8_t group, int mediaId, const Piece& piece, Listening mark) {
  if (!MayPlayRecording()) return 1;
  if (piece.title.text.empty()) return Refuse(__LINE__, "no song name");
  // The refusals above leave nothing to undo. Once the flag is raised, a failure has to go through
  // GiveUp, which lowers it.
  KRSetRecordIsInNextMedia(1);
  LetSongSound();
  SetOsdShowWord("test", kCaptionEnd, 1, 0);  // it named what played before
  const bool videoPlayed = hKtvVideo.Id() != 0;
  if (!KRKTVRecordPlay(group, mediaId, piece, mark)) {
    StopRecordingMedia();
    return GiveUp(__LINE__, videoPlayed);
  }
  RecordPlayingMedia();
  ClientGetRecordStatus();
  if (GetSongListTotalCount(0) == 1) KM_SendNotifyMessage(nullptr, WM_REDRAWSELECTVIEW, 0, 0);
  return 0;
}

int KRStopDoRecord_AND_Play() {
  if (RecorderState() == Recorder::kIdle) return 1;
  if (KRGetRecordIsInNextMedia()) return Refuse(__LINE__, "IsInNextMedia");
  EndPiece(PieceEnd::kByGuest);
  for (Recorder sound : {Recorder::kSceneSound, Recorder::kEffectSound}) EndSound(sound);
  return 1;
}

bool StartSongRecording() {
  if (!AskToRecord()) {
    KRMessageBox("录音操作失败", kFailure);
    return false;
  }
  RefreshPanel(gBottomPanel);
  // Languages above 2 are shifted down by 2: 3 gives 1 and 5 gives 3, while 0 to 2 give 0.
  SetOsdShowWord("test", kCaptionEnd, 1, gi8LanguageID > 2 ? gi8LanguageID - 2 : 0, nullptr, 0, 200);
  if (KRDoRecord() == 0) {
    STBSendInfo(kRecordingNotice, RECORD_STARTED);
    ShowRecordingsPageAgain();
    return true;
  }
  // Ends what AskToRecord began, before the bar is refreshed, so that the bar is drawn from the
  // state after the refusal.
  EndPiece(PieceEnd::kRefused);
  RefreshPanel(gBottomPanel);
  KRMessageBox("录音操作失败", kFailure);
  return false;
}

bool StopSongRecording() {
  if (!IsRecording()) return false;
  // The piece is ended before KRKtvNext, so that the next song does not run into the recording.
  EndPiece(PieceEnd::kByGuest);
  STBSendInfo(kRecordingNotice, RECORD_STOPPED);
  ShowRecordingsPageAgain();
  KRKtvNext();
  return true;
}

}  // namespace ktv
