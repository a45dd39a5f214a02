#include "ktv/queue/song_lookup.h"

#include <algorithm>

#include "device/box.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/engine/record_play.h"
#include "ktv/net/query.h"
#include "ktv/queue/song_list.h"
#include "ktv/records.h"
#include "ktv/users.h"

namespace ktv {
namespace {

void Put(std::string* out, const std::string& text) {
  if (out) *out = text;
}

void Put(int* out, int value) {
  if (out) *out = value;
}

}  // namespace

SongFacts LookUpSong(std::string_view serialNo) {
  SongFacts song;
  auto answer = Query<MediaRecord92>(Ask::kVenue,
                                     CommandLine("Lookup_MediaBySerialNo").Add("SerialNo", serialNo).End());
  if (answer.empty()) return song;
  const MediaRecord92& reply = answer[0];
  song.found = true;
  song.mediaId = static_cast<int32_t>(reply.dwSongID);
  song.kind = reply.btMediaType;
  song.attribute = reply.btMediaGroup;
  song.name = gbk::Field(reply.szSongName);
  song.singer1 = gbk::Field(reply.szSongerName1);
  song.singer2 = gbk::Field(reply.szSongerName2);
  return song;
}

int GetMediaInfoBySerialNO(const char* serialNo, SongName* outName, int* outKind, int* outMediaId,
                           int* outAttribute) {
  if (!serialNo) return -1;
  if (!*serialNo) {
    Put(outMediaId, -1);
    return -1;
  }
  SongFacts song = LookUpSong(serialNo);
  if (outName) *outName = {song.name, uint8_t(song.kind)};
  Put(outKind, song.kind);
  Put(outMediaId, song.mediaId);
  Put(outAttribute, song.attribute);
  return 0;
}

int GetSongerNameBySerialNO(const char* serialNo, std::string* outSinger1, std::string* outSinger2) {
  if (!serialNo || !*serialNo) return -1;
  SongFacts song = LookUpSong(serialNo);
  if (!song.found) return 0;
  Put(outSinger1, song.singer1);
  Put(outSinger2, song.singer2);
  return 0;
}

int GetCurrentSongName(SongName& outName, uint8_t& outMediaType) {
  uint32_t id;
  return GetPlayingMedia(id, outName, outMediaType);
}

InternetRecordInfo gInternetRecordInfo;

namespace {

template <typename Recording>
InternetRecordInfo Describe(std::string_view name, const Recording& recording) {
  InternetRecordInfo record = {};
  gbk::Copy(record.name, name);
  gbk::Copy(record.videoUrl, gbk::Field(recording.szVideoURL));
  gbk::Copy(record.videoFormat, gbk::Field(recording.szVideoFormat));
  gbk::Copy(record.audioFormat, gbk::Field(recording.szAudioFormat));
  gbk::Copy(record.address, m_szMyIP);
  return record;
}

}  // namespace

void InitInternetRecordInfo() {
  InternetRecordInfo record = Describe(gbk::Field(gRecordInfo.szSongName), gRecordInfo);
  record.vocalTrack = gRecordInfo.nVocalTrack;
  record.accompanyTrack = gRecordInfo.nAccompanyTrack;
  record.volume = gRecordInfo.nDataBaseVolume;
  record.audioChannel = gRecordInfo.nAudioChannel;
  int serial = 0;
  SongEntry song;
  if (GetPlayingMediaInfoForInternet(serial, song)) {
    gbk::Copy(record.songNumber, std::to_string(serial));
    gbk::Copy(record.userName, song.UserNm);
    record.userId = song.UserID;
  }
  gInternetRecordInfo = record;
}

void InitUpLoadInternetRecordInfo(std::span<const RecordingRecord> records, size_t i) {
  if (i >= records.size()) return;
  DebugLog("ktv/song_lookup", __LINE__, "InitUpLoadInternetRecordInf o flag 1\n");
  constexpr size_t kExtension = 4;
  const RecordingRecord& recording = records[i];
  const std::string_view file = gbk::Field(recording.szFileName);
  InternetRecordInfo record =
      Describe(file.substr(0, file.size() - std::min(file.size(), kExtension)), recording);
  record.vocalTrack = recording.OChannel;
  record.accompanyTrack = recording.AChannel;
  record.volume = recording.DBVolume;
  record.audioChannel = recording.AudioChannelStatus;
  gbk::Copy(record.songNumber, "0");
  const KUserInfo user = CurrentKUser();
  gbk::Copy(record.userName, user.account);
  record.userId = user.id;
  gInternetRecordInfo = record;
  DebugLog("ktv/song_lookup", __LINE__, "InitUpLoadInternetRecordInf o flag 2\n");
}

}  // namespace ktv
