/*
 * Fetches facts about songs from servers and fills the global record that describes a recording.
 * The lookups by serial number share LookUpSong, which asks the venue's database anew on each call
 * and keeps nothing. Both Init functions build a record with Describe, add the song number and the
 * user, and only then copy it to gInternetRecordInfo, so an early return leaves the former record
 * in place.
 */
#include "ktv/queue/song_lookup.h"

#include <algorithm>

#include "device/box.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/engine/recorder.h"
#include "ktv/net/query.h"
#include "ktv/queue/song_list.h"
#include "ktv/records.h"
#include "ktv/users.h"

namespace ktv {
namespace {

// Callers may pass null for a value they do not want.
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
  // Without a record, `song` goes back as it was created; of several records the first one counts.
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

// A null serial changes nothing, and an empty one sets the media id to -1. After a lookup the
// outputs are written and the result is 0 even if no song was found, so 0 does not mean that the
// song exists.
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
  // An unknown song gives 0 as well, but here the outputs keep their values.
  if (!song.found) return 0;
  Put(outSinger1, song.singer1);
  Put(outSinger2, song.singer2);
  return 0;
}

std::optional<SongEntry> FindUserShow(std::string_view url) {
  constexpr int kPort = 6100;
  void* block = nullptr;
  const int count = GetMainDatabaseSql("GetMediaInfo Search: \r\n\r\n", &block, sizeof(ShowUserSongRecord),
                                       gShowUserSongIp, kPort);
  // Holds the block from here on, so the early return for a match needs no cleanup of its own.
  const HeapBlock<ShowUserSongRecord> shows(static_cast<ShowUserSongRecord*>(block));
  for (int i = 0; shows && i < count; ++i) {
    SongEntry show = ToEntry(shows.get()[i]);
    // The comparison uses the text that ToEntry has made, so `url` must have the form of an
    // entry's MvUrl.
    if (show.MvUrl == url) return show;
  }
  return {};
}

int GetCurrentSongName(SongName& outName, uint8_t& outMediaType) {
  uint32_t id;
  return GetPlayingMedia(id, outName, outMediaType);
}

InternetRecordInfo gInternetRecordInfo;

namespace {

InternetRecordInfo Describe(std::string_view name, std::string_view video, std::string_view videoFormat,
                            std::string_view audioFormat, const Tracks& tracks) {
  // Clears the whole record, so the song number and user, which are not set here, stay empty until
  // the caller fills them.
  InternetRecordInfo record = {};
  gbk::Copy(record.name, name);
  gbk::Copy(record.videoUrl, video);
  gbk::Copy(record.videoFormat, videoFormat);
  gbk::Copy(record.audioFormat, audioFormat);
  gbk::Copy(record.address, m_szMyIP);
  record.vocalTrack = tracks.vocal;
  record.accompanyTrack = tracks.accompany;
  record.volume = tracks.volume;
  record.audioChannel = tracks.channel;
  return record;
}

}  // namespace

void InitInternetRecordInfo() {
  const Piece piece = CurrentPiece();
  InternetRecordInfo record =
      Describe(piece.title.text, piece.video, piece.videoFormat, piece.audioFormat, piece.tracks);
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
  // Cuts off a four-character ending: "song.mp4" becomes "song". Taking the smaller length keeps
  // the subtraction from wrapping below zero, so "abc" gives an empty name. The four track values
  // have to stand in the order of the members of Tracks.
  InternetRecordInfo record = Describe(
      file.substr(0, file.size() - std::min(file.size(), kExtension)), gbk::Field(recording.szVideoURL),
      gbk::Field(recording.szVideoFormat), gbk::Field(recording.szAudioFormat),
      {recording.OChannel, recording.AChannel, recording.DBVolume, recording.AudioChannelStatus});
  gbk::Copy(record.songNumber, "0");
  // This is the user at the time of the call; the recording itself is not asked for one.
  const KUserInfo user = CurrentKUser();
  gbk::Copy(record.userName, user.account);
  record.userId = user.id;
  gInternetRecordInfo = record;
  DebugLog("ktv/song_lookup", __LINE__, "InitUpLoadInternetRecordInf o flag 2\n");
}

}  // namespace ktv
