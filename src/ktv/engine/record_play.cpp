/*
 * Starts the main video anew, either to record over a song or to play a recording back. Both ways
 * hold the engine lock throughout, close what plays, hand the recorder a Piece, open the song's
 * video and pass it to BeginVideo; if it does not open, they say that nothing plays. The track and
 * volume settings stored in the Piece when a recording begins are the ones put back when it is
 * replayed. The rest keeps device settings and reports the recorder's state to client boxes.
 */
#include "ktv/engine/record_play.h"

#include <string>
#include <utility>

#include "device/gbk.h"
#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/engine_parts.h"
#include "ktv/play_state.h"
#include "ktv/player/partner_players.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/client_boxes.h"
#include "ktv/score_state.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktv";

struct {
  SharedInt type{0}, samplesPerSecond{0}, cannotOpen{0}, shouldClose{0};
} gDevice;
SharedInt gChangesVideo{0};

}  // namespace

int KRSetRecordIsInNextMedia(int flag) {
  // Kept as 0 or 1, while the caller gets its own value back: 5 is stored as 1 and returned as 5.
  gChangesVideo = flag != 0;
  KRDebugFunction(kLog, __LINE__, flag ? "KRSetRecordIsInNextMedia(1)" : "KRSetRecordIsInNextMedia(0)");
  return flag;
}
int KRGetRecordIsInNextMedia() { return gChangesVideo; }

void KRSetRecordServerIP(const char* address) { gbk::Copy(gszRecordSvrIP, address ? address : ""); }
const char* KRGetRecordServerIP() { return gszRecordSvrIP; }

int KRSetRecordDevType(int type) { return gDevice.type = type; }
int KRGetRecordDevType() { return gDevice.type; }
int KRSetRecordSamplesPerSec(int rate) { return gDevice.samplesPerSecond = rate; }
int KRGetRecordSamplesPerSec() { return gDevice.samplesPerSecond; }
int KRSetRecordDevCannotOpen(int flag) { return gDevice.cannotOpen = flag; }
int KRGetShouldCloseDev() { return gDevice.shouldClose; }

// ---- With the main video

int KRKTVRecord(uint32_t mediaId, Piece piece) {
  LockGuard engine(gKtv.mKtvLock);
  VideoPtr video = hKtvVideo.Get();
  if (WhatPlays().place == PLAYING_NONE || !video) {
    KRDebugFunction(kLog, __LINE__, "nPlayingVideoType == PLAYING_NONE");
    return 0;
  }
  NextSong song;
  // Group and id have to be read from the stream before it is closed. During an interval
  // advertisement the stream is not the song's, so the queue's next entry is taken instead.
  if (!IntervalAdPlays()) {
    song.group = static_cast<uint8_t>(KRVideoStreamGetVideoGroupID(video->mVideoStream.get()));
    song.id = KRVideoStreamGetVideoMediaID(video->mVideoStream.get());
    // The caller meant another song than the one that plays, so its description would not fit the
    // recording.
    if (song.id != mediaId) piece = CurrentPiece();
    song.serial = piece.serial.substr(0, 10);
  } else if (NextMediaEx(song)) {
    // Noted before CurrentPiece is read, so that the piece can describe this song and not what
    // came before it.
    NoteQueuesSong(song);
    piece = CurrentPiece();
  } else {
    KRDebugFunction(kLog, __LINE__, "已选列表为空!!");
    return 0;
  }
  // Lets go of this function's own reference, which would otherwise keep the old video alive past
  // the close.
  video.reset();
  SayItBeginsAgain();
  CloseMainVideo(ClosingFor::kRecordingOrConfession);
  // Id and group are joined as digits with nothing between them: id 1234 and group 5 give 12345.
  piece.video = std::to_string(song.id) + std::to_string(song.group);
  piece.tracks = {info.VocalTrack, info.AccompanyTrack, info.DataBaseVolume, info.AudioChannel};
  BeginRecording(std::move(piece));
  KR_OsdShowRecord();
  gKtv.mEmergencyPending = 0;
  video = KRKtvVideoCreate(nullptr, song.group, static_cast<int>(song.id), song.serial.c_str(), nullptr, 0);
  if (video) {
    const int type = PlayTypeOfFile(video->mVideoStream->mStreamFileName, VIDEO_SONG);
    BeginVideo(std::move(video), PLAYING_SONG, type);
    // Still true after an advertisement, because SayIntervalAdIsOver comes only below. Moving that
    // call up would drop the announcement.
    if (IntervalAdPlays()) AnnounceSong();
  } else {
    SayNothingPlays();
  }
  SayIntervalAdIsOver();
  KRDebugFunction(kLog, __LINE__,
                  "KTVCMD_RECORD!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!");
  return hKtvVideo.Id() != 0;
}

int KRKTVRecordPlay(int group, int mediaId, const Piece& piece, Listening mark) {
  LockGuard engine(gKtv.mKtvLock);
  KRDebugFunction(kLog, __LINE__, "KTVCMD_RECORDPLAY");
  if (gKtv.mEmergency) return 0;  // its video stays
  showRankFlag = 1;
  scoreRankShowFlag = 3;
  // Asked before the close, while the film is still what plays.
  if (NowPlays(SONGPLAY_MOVIE)) StopMovieReports();
  CloseMainVideo(ClosingFor::kRecordingOrConfession);
  CloseNetVideo(ClosingFor::kRecordingOrConfession);

  SayWhatOpens(VIDEO_RECORDPLAY);
  TakePcmPlayer(PcmSound::kRecording);
  BeginPlayback(piece, mark);
  info.VocalTrack = piece.tracks.vocal;
  info.AccompanyTrack = piece.tracks.accompany;
  info.DataBaseVolume = piece.tracks.volume;
  KR_OsdShowRecordPlay();
  VideoPtr video = KRKtvVideoCreate(nullptr, group, mediaId, piece.serial.c_str(), nullptr, 0);
  // Runs whether or not the video has opened; only the steps after the deletion depend on that.
  ReplaceCurrentPlaySong(gbNeedPlayed, piece.title.text.c_str(), nullptr, piece.language,
                         static_cast<uint32_t>(mediaId), static_cast<uint8_t>(group), piece.serial.c_str(),
                         SONGPLAY_SONG);
  DeleteMovieNodeFromSelectedList(0);
  if (video) {
    // Takes the place from the playing state as it stands, whereas KRKTVRecord sets PLAYING_SONG.
    BeginVideo(std::move(video), WhatPlays().place, VIDEO_RECORDPLAY);
    return 1;
  }
  SayNothingPlays();
  // Ends the playback that BeginPlayback started before it was known whether the video would open.
  EndPiece(PieceEnd::kWithSong);
  KRDebugFunction(kLog, __LINE__, "KRKtvVideoCreate  failed !!");
  return 0;
}

int ClientGetRecordStatus() {
  const Recorder state = RecorderState();
  const int status = state == Recorder::kRecords ? 1 : state == Recorder::kPlays ? 2 : 0;
  const Piece piece = CurrentPiece();
  SendSelectToClient("GETRECORDSTATUS * KTV/1.0\r\nCSeq:155\r\nRecordStatus:" + std::to_string(status) +
                     "\r\nSongLangID:" + std::to_string(piece.language) + "\r\nSongName:" + piece.title.text +
                     "\r\n\r\n");
  return 1;
}

}  // namespace ktv
