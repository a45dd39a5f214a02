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
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/song_image.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/song_list.h"
#include "ktv/records.h"
#include "ktv/room/notices.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "ui/bars/record_control.h"
#include "ui/bars/right_top_panel.h"
#include "ui/window/refresh.h"
#include "ui/window/window.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt iRecordIsPlaying{-1}, gnSquareSongIsPlayingID{0};
SharedInt gCurListenOrPlayMasterID{-2}, gCurOperateKMasterID{0};
char gMyKsongMusicShareName[128];
SharedInt gMyKsongMusicNameFontID{0};

namespace {

constexpr char kSource[] = "ui/room_recordings";
constexpr uint32_t kPatience = 5000;  // milliseconds for the main box's answer

SharedInt iSelItemTemp{-1};        // named by the last request for a playback, or its answer
std::atomic<uint32_t> askedAt{0};  // 0: nothing waits

// ---- Why nothing can be recorded now

bool Plays(int type) { return gnCurrentVideoPlayType == type; }

bool AdvertisementInSong() {
  EnterOnlineMidAdVideoInfoMsgCrtSec();
  const bool plays = gpMidVideoVideoInfo && gpMidVideoVideoInfo->playing == 1;
  LeaveOnlineMidAdVideoInfoMsgCrtSec();
  return plays;
}

bool GuestPays() {
  const uint32_t popUp = ModuleOf(gpCurTopMenu);
  return PaymentIsOpen() || popUp == kStarSlapPayPopUp || popUp == kStarSlapResultPopUp;
}

enum Who : uint8_t { kAnybody, kPage };
struct Hindrance {
  bool (*holds)();
  const char* text;  // null: the guest is told nothing
  Who who = kAnybody;
};
constexpr Hindrance kHindrances[] = {
    {[] { return Plays(SONGPLAY_MEDLEY); }, "正在播放串烧歌曲,不可以\t使用录音"},
    {[] { return Plays(SONGPLAY_MOVIE); }, "正在播放电影,不可以\t使用录音"},
    {[] { return Plays(SONGPLAY_URLMOVIE); }, "正在播放星映坊视频,不可以\t使用录音"},
    {[] { return Plays(SONGPLAY_DOWNLOAD); }, "歌曲正在下载,不可以\t使用录音"},
    {[] { return Plays(SONGPLAY_MAKEMV); }, "正在播放自制MV,不可以\t使用录音"},
    {[] { return Plays(SONGPLAY_DAMSONG); }, "正在播放DAM歌曲,不可以\t使用录音"},
    {[] { return Plays(VIDEO_WAV) || Plays(VIDEO_MP3); }, "正在播放WAV歌曲,不可以\t使用录音", kPage},
    {[] { return IsPlaySongImage() != 0; }, "正在播放MP3歌曲,不可以\t使用录音", kPage},
    {[] { return KRGetNetSportEventLiveStatus() != 0; }, "赛事转播中不可以使用录音"},
    {[] { return iRecordOperateCMD != 0; }, nullptr},
    {OnlineAdPlays, nullptr},
    {[] { return Plays(VIDEO_INTERVALAD); }, "当前播放的媒体,不可以\t使用录音", kPage},
    {AdvertisementInSong, nullptr},
    {[] { return LivePictureIsOn(); }, "正在录像不可以使用录音"},
    {[] { return GetPlayingMediaType() == SONGPLAY_MAKEMV; }, "正在制作手机MV不可以使用录音"},
    {[] { return gKtvNetVideo.nType == kPhoneVideos && gKtvNetVideo.video; },
     "正在播放手机电影不可以使用录音"},
    {GuestPays, nullptr},
    {[] { return IsPlayingBack(); }, "回放时不能录音!"},
    {[] { return !IsRecorderFree(); }, nullptr},
    {[] { return GetSongListTotalCount(gbNeedPlayed) <= 0; }, "没有已选歌曲!"},
    {[] { return GetPlayingMediaType() == SONGPLAY_DOWNLOAD; }, "歌曲正在下载，请稍后。"},
    {[] { return gnCurPlayIsAD != 0; }, nullptr},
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

struct Wanted {
  std::string_view file, url;
  int volume, vocalTrack, accompanyTrack, audioChannel;
  uint8_t language;
  std::string_view videoFormat = {}, audioFormat = {};
};

Wanted WantedOf(const RecordingRecord& recording) {
  return {gbk::Field(recording.szFileName),
          gbk::Field(recording.szVideoURL),
          recording.DBVolume,
          recording.OChannel,
          recording.AChannel,
          recording.AudioChannelStatus,
          recording.btLanguage,
          gbk::Field(recording.szVideoFormat),
          gbk::Field(recording.szAudioFormat)};
}

void Take(const Wanted& wanted) {
  gbk::Copy(RecordSongName, wanted.file);
  gbk::Copy(gszCurrentSongName, SongOf(wanted.file));
  gbk::Copy(gRecordInfo.szVideoURL, wanted.url);
  gbk::Copy(gRecordInfo.szVideoFormat, wanted.videoFormat);
  gbk::Copy(gRecordInfo.szAudioFormat, wanted.audioFormat);
  gRecordInfo.nDataBaseVolume = wanted.volume;
  gRecordInfo.nVocalTrack = wanted.vocalTrack;
  gRecordInfo.nAccompanyTrack = wanted.accompanyTrack;
  gRecordInfo.nAudioChannel = wanted.audioChannel;
  gRecordInfo.nPlayMP3 = 0;  // it lies on the record server
  gRecordSongLangID = wanted.language;
}

void MarkRecording(int index) {
  ClearPlayingMarks();
  iRecordIsPlaying = index;
  gCurListenOrPlayMasterID = 0;
}

bool Play(const Wanted& wanted, int index) {
  if (SongOf(wanted.file).empty() || !MayPlayRecording()) return false;
  // A recording is saved under the name that stands there when it ends.
  if (IsRecording() && !EndPlayback()) return false;
  Take(wanted);
  const unsigned long video = strtoul(gRecordInfo.szVideoURL, nullptr, 10);
  const int mediaId = int(video / 10), group = int(video % 10);
  const Status serial = QueryStatus(Ask::kVenue, CommandText("GetSerialNoByID Media_ID:%d\r\n\r\n", mediaId));
  if (KRDoRecordPlay(uint8_t(group), mediaId, std::to_string(serial.value).c_str())) {
    RecordSongName[0] = 0;
    KRDebugFunction(kSource, __LINE__, "KRDoRecordPlay  exec   error !!");
    return false;
  }
  MarkRecording(index);
  return true;
}

// The JSON that follows "Json:" in a room command.
Json JsonOf(const char* text) {
  const char* json = text ? strstr(text, "Json:") : nullptr;
  return json ? Json::ParseGbk(json + strlen("Json:")) : Json();
}

}  // namespace

void ClearPlayingMarks() {
  iRecordIsPlaying = -1;
  gnSquareSongIsPlayingID = 0;
}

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
  if (giSongIsRecording == 1) return 1;
  if (MayNotRecord(why, false)) return 0;
  RecordOperation operation(1);
  giSongIsRecording = 1;
  if (KRDoRecord() == 0) return 1;
  giSongIsRecording = 0;
  return 0;
}

int MyKSongStop() {
  if (giSongIsRecording == 0) return 1;
  if (iRecordOperateCMD) return 0;
  const bool runs = IsRecording();
  StopSongRecording();
  return runs;
}

// ---- Playing back

Answer<RecordingRecord> AskRecordings() {
  return Query<RecordingRecord>(
      Ask::kVenue, CommandText("Lookup_RecordWithUserID STB_IP:%s UserID:%d\r\n\r\n", m_szMyIP, 0));
}

void TakeRecording(const RecordingRecord& recording) { Take(WantedOf(recording)); }
bool PlayRecording(const RecordingRecord& recording, int index) { return Play(WantedOf(recording), index); }

bool EndPlayback() {
  if (KRGetRecordIsInNextMedia()) return false;
  KRStopDoRecord_AND_Play();
  Tell(gSongEvents.waitForRecorder);
  RecordSongName[0] = 0;
  return true;
}

int MyKSongPlayBackPlay(const char* text) {
  const Json wanted = JsonOf(text);
  const int index = wanted["iSelItemTemp"].Int(iSelItemTemp);
  const std::string file = wanted["RecordSongName"].Text(), url = wanted["szVideoURL"].Text();
  if (index < 0) return 0;
  iSelItemTemp = index;
  if (iRecordIsPlaying == index) return 1;
  return !OnlineAdPlays() &&
         Play({file, url, wanted["DBVolume"].Int(), wanted["OChannel"].Int(), wanted["AChannel"].Int(),
               wanted["AudioChannelStatus"].Int(), uint8_t(wanted["gRecordSongLangID"].Int())},
              index);
}

int MyKSongPlayBackStop(int next) {
  if (iRecordIsPlaying == -1) return 1;
  if (KRGetRecordIsInNextMedia()) return 0;
  iRecordIsPlaying = -1;
  KRStopDoRecord_AND_Play();
  RecordSongName[0] = 0;
  if (next) KRKtvNext();
  return 1;
}

// The room's boxes know what plays by its place in the list alone.
void FollowPlayingRecording() {
  if (iRecordIsPlaying < 0) return;
  const auto recordings = AskRecordings();
  const auto playing = std::find_if(recordings.begin(), recordings.end(), [](const RecordingRecord& one) {
    return gbk::Field(one.szFileName) == RecordSongName;
  });
  if (playing == recordings.end()) return;
  iRecordIsPlaying = int(playing - recordings.begin());
  STBSendInfo(29, RECORD_PLAY_STARTED);
}

int MyKSongPlayBackPlaySUCCESS(const char* text) {
  iSelItemTemp = JsonOf(text)["iSelItemTemp"].Int(iSelItemTemp);
  KRPrepareRecordPlay();
  KRStartRecordPlay();
  MarkRecording(iSelItemTemp);
  STBSendInfo(1, 0);
  return 0;
}

int setRecordPlayBackPreper(int waits) {
  askedAt = waits ? std::max(GetTickCount(), 1u) : 0;
  return waits;
}

void AskForPlayback(int index) {
  const bool waits = askedAt && GetTickCount() - askedAt < kPatience;
  if (index < 0 || waits) return;
  setRecordPlayBackPreper(1);
  STBSendInfo(29, RECORD_PLAYSTOP_REQ);
  iSelItemTemp = index;
  STBSendInfo(29, RECORD_PLAY_REQ);
}

char* RecordingJson(int code) {
  Json text = Json::Object();
  if (code == RECORD_PLAY_STARTED)
    return strdup(text.Set("iSelItemTemp", int(iRecordIsPlaying)).PrintLinesGbk().c_str());
  if (code != RECORD_PLAY_REQ) return nullptr;
  text.Set("RecordSongName", RecordSongName).Set("szVideoURL", gRecordInfo.szVideoURL);
  text.Set("iSelItemTemp", int(iSelItemTemp)).Set("DBVolume", int(gRecordInfo.nDataBaseVolume));
  text.Set("OChannel", int(gRecordInfo.nVocalTrack)).Set("AChannel", int(gRecordInfo.nAccompanyTrack));
  text.Set("AudioChannelStatus", int(gRecordInfo.nAudioChannel));
  text.Set("gRecordSongLangID", int(gRecordSongLangID));
  return strdup(text.PrintLinesGbk().c_str());
}

}  // namespace ktv
