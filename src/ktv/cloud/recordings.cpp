/*
 * Registers what the room records with the venue's database, the community server and the cloud.
 * Save sends most of the requests that change a list and boils the reply down to 1 or 0.
 * PublisherOfRecording captures what is known of the current piece and returns two functions to be
 * called later. One enters the piece in the venue's list through PutIntoList, which looks there
 * with AskRecordings before it repeats a SaveToDatabase; the other tells the transfer server and
 * then the data cloud. Both give false while nobody has answered, so that the caller can try
 * again.
 */
#include "ktv/cloud/recordings.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <memory>
#include <optional>
#include <utility>

#include "device/box.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/log.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/engine/recorder.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"
#include "ktv/net/query_core.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "ktv/records.h"
#include "ktv/room_slots.h"
#include "ktv/score_state.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/recordings";
constexpr size_t kTimeLength = 12, kExtensionLength = 4;  // of a recording's file name

// A 0 can mean a refusal or silence, and isAnswered tells them apart: true with a 0 is a refusal,
// which asking again would hardly change. Any result other than 0 counts as refused.
int Save(Ask whom, const std::string& request, bool* isAnswered = nullptr) {
  KRDebugFunction(kLog, __LINE__, request.c_str());
  KRDebugFunction(kLog, __LINE__, " Begin Save To Database");
  // The venue's next database is told only if this one can't be: the room's list would have it twice.
  const RawAnswer answer = whom == Ask::kVenue ? AskOnce(whom, request, 0) : QueryRaw(whom, request, 0);
  if (isAnswered) *isAnswered = answer.answered;
  return answer.answered && answer.result == 0;
}

// Lengths are in bytes. A name of 20 bytes yields the 4 from offset 12 on; one of 16 or fewer has
// no room for a title and yields an empty string, which also keeps the subtraction from wrapping
// round.
std::string SongNameIn(const std::string& fileName) {
  if (fileName.size() <= kTimeLength + kExtensionLength) return "";
  return fileName.substr(kTimeLength, fileName.size() - kTimeLength - kExtensionLength);
}

// One that did not answer may have done it all the same.
bool PutIntoList(const Piece& piece, bool isAgain, const std::function<bool()>& isHere) {
  // Only a repeated attempt pays for this look at the list. If the list can't be had, false puts
  // the decision off rather than risk a second entry. If the entry is there, or isHere() says no,
  // there is nothing left to do and true ends the attempts.
  if (isAgain) {
    const auto recordings = AskRecordings();
    const auto isIt = [&](const RecordingRecord& each) { return gbk::Field(each.szFileName) == piece.file; };
    if (!recordings.answered) return false;
    if (std::ranges::any_of(recordings.records(), isIt) || !isHere()) return true;
  }
  const Tracks& tracks = piece.tracks;
  bool isAnswered = false;
  SaveToDatabase(piece.file.c_str(), piece.videoFormat.c_str(), piece.audioFormat.c_str(), tracks.volume,
                 tracks.vocal, tracks.accompany, tracks.channel, piece.language, piece.video.c_str(),
                 &isAnswered);
  // Whether the server answered, not whether it accepted: a refusal ends the attempts too. This is
  // why the result of SaveToDatabase is dropped.
  return isAnswered;
}

}  // namespace

// UserID 0 matches what SaveToDatabase writes, so the entries it made for this box are the ones
// looked up here.
Answer<RecordingRecord> AskRecordings() {
  return Query<RecordingRecord>(
      Ask::kVenue, CommandText("Lookup_RecordWithUserID STB_IP:%s UserID:%d\r\n\r\n", m_szMyIP, 0));
}

int SaveToDatabase(const char* name, const char* videoType, const char* audioType, int volume, int original,
                   int accompany, int audioStatus, uint8_t type, const char* videoUrl, bool* isAnswered) {
  // An empty audio type is sent as the word NULL, so that the field is not left blank. In the
  // request the address comes before the type, the reverse of the parameter order; keep the
  // arguments in step with the format.
  return Save(
      Ask::kVenue,
      CommandText("Add_RecordWithUserID Name:%s STB_IP:%s VideoType:%s AudioType:%s Volume:%d Original:%d "
                  "Accompany:%d AudioStatus:%d VideoURL:%s Type:%d UserID:%d \r\n\r\n",
                  name, m_szMyIP, videoType, *audioType ? audioType : "NULL", volume, original, accompany,
                  audioStatus, videoUrl, type, 0),
      isAnswered);
}

// The title is cut out of fileName, not taken from record.name, and without one nothing is sent.
// Unlike Save, this accepts two status values as success.
int UpLoadSongToInternetDatabase(const UploadRecord& record) {
  const std::string songName = SongNameIn(record.fileName);
  if (songName.empty()) {
    KRDebugFunction(kLog, __LINE__, "UpLoadSongToInternetDatabase  song name  error !! ");
    return 0;
  }
  KRDebugFunction(kLog, __LINE__, songName.c_str());
  CommandLine request("InsertUserRecord");
  request.Add("VideoURL", record.videoUrl).Add("UserID", record.userId).Add("AccompanyID", 0);
  request.Add("STB_AccompanyID", atoi(record.accompanyId.c_str())).Add("DevOrigin", "");
  request.Add("DevType", record.deviceType).Add(kVenueKey, record.venueId).Add("STB_IP", record.boxAddress);
  // The playing time here and the file length below come from globals and not from the record, so
  // they must still belong to this upload when the function is called.
  request.Add("IsShare", 1)
      .Add("nMediaNameLuangeID", record.songLanguageId)
      .Add("MusicTime", gCurUploadMP3Time);
  request.Add("FileLength", gCurUploadMP3Length).Add("SongName", songName);
  KRDebugFunction(kLog, __LINE__, " Begin Save To Database");
  Status status = QueryStatus(Ask::kInternet, request.End());
  // -1 counts as registered just as 0 does; any other value, or no answer, gives 0 to the caller.
  const bool isRegistered = status.answered && (status.value == 0 || status.value == -1);
  KRDebugFunction(kLog, __LINE__, isRegistered ? "录音记录写入成功\n" : "录音记录写入失败\n");
  return isRegistered;
}

// Addresses the entry by song name, box and user, and goes through Save, so it is put to one venue
// database only.
int UpdateDatabase_LocatRecordSong(const UploadRecord& record) {
  return Save(
      Ask::kVenue,
      CommandText("UpdateRecordUpLoadFlagWithUserID SongName:%s STB_IP:%s UserID:%d UpLoadFlag:%d\r\n\r\n",
                  record.name.c_str(), m_szMyIP, record.userId, 1));
}

// Success is a result of 0 alone; the -1 that UpLoadSongToInternetDatabase accepts is a failure
// here.
int SaveToInternetDatabase(const InternetRecording& recording) {
  CommandLine request("Internet_Add_Record");
  request.Add("SongName", recording.songName).Add("SongNameLangID", recording.songLanguageId);
  request.Add("STB_IP", recording.boxAddress).Add("VideoType", recording.videoType);
  request.Add("AudioType", recording.audioType)
      .Add("Volume", recording.volume)
      .Add("Original", recording.original);
  request.Add("Accompany", recording.accompany).Add("AudioStatus", recording.audioStatus);
  request.Add("VideoURL", recording.videoUrl)
      .Add("SerialNO", recording.serial)
      .Add("ActorName", recording.actorName);
  request.Add("nActorLangID", recording.actorLanguageId).Add("UserName", recording.userName);
  request.Add("UserID", recording.userId)
      .Add(kVenueKey, recording.venueId)
      .Add("DevType", recording.deviceType);
  request.Add("PK", recording.contest).Add("PKID", recording.contestId).Text(" ");
  return Save(Ask::kInternet, request.End());
}

// The box address is the only condition sent, so no single recording or user can be picked out.
int DeleteRecordInfo() {
  Status status = QueryStatus(Ask::kVenue, CommandText("Del_Record STB_IP:%s\r\n\r\n", m_szMyIP));
  return status.answered && status.value == 0;
}

// Everything is gathered now, because another song may be playing by the time the functions run. A
// piece whose file name has no ".wav" in it gives a publisher with both functions empty, so test
// them before calling.
RecordingPublisher PublisherOfRecording() {
  const Piece piece = CurrentPiece();
  if (piece.file.find(".wav") == piece.file.npos) return {};
  char score[32], calorie[32];
  snprintf(score, sizeof score, "%0.2lf", ScoreInfo.current.load());
  // The figure is random, with 18 to 35 before the dot. It is drawn once, so that both cloud
  // messages carry the same text.
  snprintf(calorie, sizeof calorie, "%d.%d", rand() % 18 + 18, rand() % 1000);
  // Shared, so that copies of the toCloud function use one document instead of each holding their
  // own.
  auto about = std::make_shared<Json>(Json::Object());
  about->Set("appid", ScoreInfo.appId).Set("userid", ScoreInfo.userId).Set("recordname", piece.file);
  about->Set("roomip", m_szMyIP).Set("score", score).Set("calorie", calorie);
  about->Set("medieno", piece.serial).Set("fileserverip", gszRecordSvrIP);

  // Stays empty when no song is playing; toCloud then tells the transfer server only.
  std::optional<HttpQuery> query;
  if (const auto song = GetPlayingMediaNode()) {
    query.emplace();
    query->Add("mediano", song->szMediaSerialNo).Add("uid", song->UrNmID).Add("score", song->SScore);
    query->Add("calorie", calorie).Add("roomcode", gcWxCode_a.Get()).Add("roomip", m_szMyIP);
    query->Add("recordname", piece.file).Add("songname", song->szSongName.text).Add("singer", song->ActorNm);
  }
  RecordingPublisher publisher;
  // isAgain lives inside the function object: the first call passes false, each later one true. A
  // copy made before the first call starts again at false and would skip the look at the list.
  publisher.toList = [piece, isAgain = false](const std::function<bool()>& isHere) mutable {
    return PutIntoList(piece, std::exchange(isAgain, true), isHere);
  };
  publisher.toCloud = [about, query] {
    // The transfer server comes first because only its silence is worth another try. Once it has
    // heard, the result of the second message is ignored and true is returned; otherwise a retry
    // would send the first message twice.
    if (!TellTransferServer("stb/saverecordmeta", *about).isHeard) return false;
    if (query) AskCloud(CloudAddress(Cloud::kData, "/index/singscore/update", *query));
    return true;
  };
  return publisher;
}

}  // namespace ktv
