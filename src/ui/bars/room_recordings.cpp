#include "ui/bars/room_recordings.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/record_play.h"
#include "ktv/live_camera.h"
#include "ktv/net/query.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/song_image.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/song_list.h"
#include "ktv/records.h"
#include "ktv/room/notices.h"
#include "ktv/song_events.h"
#include "osd/info_bar.h"
#include "ui/bars/record_control.h"
#include "ui/bars/right_top_panel.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/window.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gCurOperateKMasterID{0};
char gMyKsongMusicShareName[128];
SharedInt gMyKsongMusicNameFontID{0};

namespace {

constexpr char kSource[] = "ui/room_recordings";
constexpr uint32_t kPatience = 5000;  // milliseconds for the main box's answer

// What a client box asks its main box for.
Piece wanted;
int wantedPlace = -1;
std::atomic<uint32_t> askedAt{0};  // 0: nothing waits

// ---- Why nothing can be recorded now

bool AdvertisementInSong() {
  EnterOnlineMidAdVideoInfoMsgCrtSec();
  const bool plays = gpMidVideoVideoInfo && gpMidVideoVideoInfo->playing == 1;
  LeaveOnlineMidAdVideoInfoMsgCrtSec();
  return plays;
}

enum Who : uint8_t { kAnybody, kPage };
struct Hindrance {
  bool (*holds)();
  const char* text;  // null: the guest is told nothing
  Who who = kAnybody;
};
constexpr Hindrance kHindrances[] = {
    {[] { return NowPlays(SONGPLAY_MEDLEY); }, "正在播放串烧歌曲,不可以\t使用录音"},
    {[] { return NowPlays(SONGPLAY_MOVIE); }, "正在播放电影,不可以\t使用录音"},
    {[] { return NowPlays(SONGPLAY_URLMOVIE); }, "正在播放星映坊视频,不可以\t使用录音"},
    {[] { return NowPlays(SONGPLAY_DOWNLOAD); }, "歌曲正在下载,不可以\t使用录音"},
    {[] { return NowPlays(SONGPLAY_MAKEMV); }, "正在播放自制MV,不可以\t使用录音"},
    {[] { return NowPlays(SONGPLAY_DAMSONG); }, "正在播放DAM歌曲,不可以\t使用录音"},
    {[] { return SoundSongPlays(); }, "正在播放WAV歌曲,不可以\t使用录音", kPage},
    {[] { return IsPlaySongImage() != 0; }, "正在播放MP3歌曲,不可以\t使用录音", kPage},
    {[] { return KRGetNetSportEventLiveStatus() != 0; }, "赛事转播中不可以使用录音"},
    {OnlineAdPlays, nullptr},
    {[] { return NowPlays(VIDEO_INTERVALAD); }, "当前播放的媒体,不可以\t使用录音", kPage},
    {AdvertisementInSong, nullptr},
    {[] { return LivePictureIsOn(); }, "正在录像不可以使用录音"},
    {[] { return GetPlayingMediaType() == SONGPLAY_MAKEMV; }, "正在制作手机MV不可以使用录音"},
    {[] { return PhonesVideoPlays(); }, "正在播放手机电影不可以使用录音"},
    {PaymentIsOpen, nullptr},
    {[] { return IsPlayingBack(); }, "回放时不能录音!"},
    {[] { return !IsRecorderFree(); }, nullptr},
    {[] { return GetSongListTotalCount(gbNeedPlayed) <= 0; }, "没有已选歌曲!"},
    {[] { return GetPlayingMediaType() == SONGPLAY_DOWNLOAD; }, "歌曲正在下载，请稍后。"},
    {IntervalAdPlays, nullptr},
};

// ---- Playing a recording of the room

// "20261226" and what else stands before the song, and its extension.
std::string SongOf(std::string_view file) {
  constexpr size_t kShortHead = 4, kLongHead = 12, kExtension = 4;
  const bool isLong = file.size() >= kLongHead && file[kLongHead - 1] == '_';
  const size_t head = isLong ? kLongHead : kShortHead;
  if (file.size() < head + kExtension) return {};
  return std::string(file.substr(head, file.size() - head - kExtension));
}

bool Play(Piece piece, int index) {
  if (piece.title.text.empty() || !MayPlayRecording()) return false;
  const NextPieceIsSought sought;
  if (IsRecording()) {
    if (!EndPlayback()) return false;  // it is saved first
    StopRecordingMedia();
  }
  const unsigned long video = strtoul(piece.video.c_str(), nullptr, 10);
  const int mediaId = int(video / 10), group = int(video % 10);
  const Status serial = QueryStatus(Ask::kVenue, CommandText("GetSerialNoByID Media_ID:%d\r\n\r\n", mediaId));
  piece.serial = std::to_string(serial.value);
  if (KRDoRecordPlay(uint8_t(group), mediaId, piece, {Listening::kRecording, index})) {
    KRDebugFunction(kSource, __LINE__, "KRDoRecordPlay  exec   error !!");
    return false;
  }
  return true;
}

// The JSON that follows "Json:" in a room command.
Json JsonOf(const char* text) {
  const char* json = text ? strstr(text, "Json:") : nullptr;
  return json ? Json::ParseGbk(json + strlen("Json:")) : Json();
}

}  // namespace

bool MayNotRecord(const char*& text, bool onPage) {
  for (const Hindrance& hindrance : kHindrances) {
    if ((hindrance.who == kPage && !onPage) || !hindrance.holds()) continue;
    text = hindrance.text;
    KRDebugFunction(kSource, __LINE__, text ? text : "not to be recorded now");
    return true;
  }
  return false;
}

// ---- Recording

int MyKSongStart() {
  const char* why = nullptr;
  if (IsRecording()) return 1;
  if (MayNotRecord(why, false) || !AskToRecord()) return 0;
  if (KRDoRecord() == 0) return 1;
  EndPiece(PieceEnd::kRefused);
  return 0;
}

int MyKSongStop() { return !IsRecording() || StopSongRecording(); }

// ---- Playing back

Piece PieceOf(const RecordingRecord& recording) {
  const std::string_view file = gbk::Field(recording.szFileName);
  Piece piece(SongOf(file), recording.btLanguage);
  piece.file = file;
  piece.video = gbk::Field(recording.szVideoURL);
  piece.videoFormat = gbk::Field(recording.szVideoFormat);
  piece.audioFormat = gbk::Field(recording.szAudioFormat);
  piece.tracks = {recording.OChannel, recording.AChannel, recording.DBVolume, recording.AudioChannelStatus};
  return piece;
}

bool PlayRecording(const RecordingRecord& recording, int index) { return Play(PieceOf(recording), index); }

bool EndPlayback() {
  if (KRGetRecordIsInNextMedia()) return false;
  EndShortSounds();
  if (RecordsOrPlaysBack()) {  // what is recorded without the guests' asking goes on
    KRStopDoRecord_AND_Play();
    Tell(gSongEvents.waitForRecorder);
  }
  return true;
}

int MyKSongPlayBackPlay(const char* text) {
  constexpr size_t kLongestFile = 199;
  const Json request = JsonOf(text);
  const int index = request["iSelItemTemp"].Int(wantedPlace);
  if (index < 0) return 0;
  wantedPlace = index;
  if (GuestsListenTo() == Listening{Listening::kRecording, index}) return 1;
  if (OnlineAdPlays()) return 0;
  const std::string name = request["RecordSongName"].Text();
  const std::string_view file = gbk::Cut(name, kLongestFile);
  Piece piece(SongOf(file), uint8_t(request["gRecordSongLangID"].Int()));
  piece.file = file;
  piece.video = request["szVideoURL"].Text();
  piece.tracks = {request["OChannel"].Int(), request["AChannel"].Int(), request["DBVolume"].Int(),
                  request["AudioChannelStatus"].Int()};
  EndShortSounds();
  return Play(std::move(piece), index);
}

int MyKSongPlayBackStop(int next) {
  if (!IsPlayingBack()) return 1;
  if (KRGetRecordIsInNextMedia()) return 0;
  EndPiece(PieceEnd::kByGuest);
  if (next) KRKtvNext();
  return 1;
}

// The room's boxes know what plays by its place in the list alone.
void FollowPlayingRecording() {
  if (GuestsListenTo().what != Listening::kRecording) return;
  const std::string file = CurrentPiece().file;
  const auto recordings = AskRecordings();
  const auto playing = std::find_if(recordings.begin(), recordings.end(), [&](const RecordingRecord& one) {
    return gbk::Field(one.szFileName) == file;
  });
  if (playing == recordings.end()) return;
  NoteNewPlace(int(playing - recordings.begin()));
  STBSendInfo(29, RECORD_PLAY_STARTED);
}

int MyKSongPlayBackPlaySUCCESS(const char* text) {
  BeginPlayback(CurrentPiece(), {Listening::kRecording, JsonOf(text)["iSelItemTemp"].Int(wantedPlace)});
  STBSendInfo(1, 0);
  return 0;
}

int setRecordPlayBackPreper(int waits) {
  askedAt = waits ? std::max(GetTickCount(), 1u) : 0;
  return waits;
}

void AskForPlayback(const RecordingRecord& recording, int index) {
  const bool waits = askedAt && GetTickCount() - askedAt < kPatience;
  if (index < 0 || waits) return;
  setRecordPlayBackPreper(1);
  STBSendInfo(29, RECORD_PLAYSTOP_REQ);
  wanted = PieceOf(recording);
  wantedPlace = index;
  STBSendInfo(29, RECORD_PLAY_REQ);
}

char* RecordingJson(int code) {
  Json text = Json::Object();
  if (code == RECORD_PLAY_STARTED) {
    const Listening now = GuestsListenTo();  // a quick end has come before
    const int place = now.what == Listening::kRecording ? now.number : -1;
    return strdup(text.Set("iSelItemTemp", place).PrintLinesGbk().c_str());
  }
  if (code != RECORD_PLAY_REQ) return nullptr;
  text.Set("RecordSongName", wanted.file).Set("szVideoURL", wanted.video);
  text.Set("iSelItemTemp", wantedPlace).Set("DBVolume", wanted.tracks.volume);
  text.Set("OChannel", wanted.tracks.vocal).Set("AChannel", wanted.tracks.accompany);
  text.Set("AudioChannelStatus", wanted.tracks.channel).Set("gRecordSongLangID", int(wanted.language));
  return strdup(text.PrintLinesGbk().c_str());
}

}  // namespace ktv
