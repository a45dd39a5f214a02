// Changes of the queue that may start or stop the playing, and what a client box asks of its main box.

#include <cstdlib>
#include <string>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/statistics.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/engine_parts.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/medley.h"
#include "ktv/queue/playlist.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr int kRequestWait = 6000, kListWait = 60000;

int Done(int result) {
  if (gBoxType == kMainBox) STBSendInfo(1, 0);
  return result;
}

// Starts the playing when the box is idle. The venue's database hears by `store` of a new song that waits,
// and of one that begins before others: it numbers them all. The only one of an idle box it need not know,
// unless an advertisement or its own download comes first. What waits for its server has been stored with
// that.
template <typename Store>
void StartOrStore(Store store) {
  const bool othersWait = CountStoredSongs() > 1;
  if (othersWait) store();
  const bool nothingBegan = KRKtvOk() == 1;
  if (othersWait) return;
  if (nothingBegan || (CountStoredSongs() > 0 && !WaitsForServers())) store();
}

// The queue does not keep who chose a song.
void ForgetUser(SongEntry& song) {
  song.UserNm = song.NickNm = "";
  song.UserID = 0;
}

// Runs an edit of the entry that stands at `position` now. The engine may be long in taking it: it changes
// songs while servers are asked, and the queue goes on.
template <typename Edit>
int EditEntry(int position, int countAll, Edit edit) {
  const int entryNo = EntryNoAt(position, countAll);
  LockGuard engine(gKtv.mKtvLock);
  return edit(entryNo ? PositionOfEntry(entryNo, countAll) : position);
}

int SendFromClientBox(SongEntry song) {
  if (song.MvFlg == SONGPLAY_MOVIE || song.MvFlg == SONGPLAY_SMMOVIE) {
    SendFilmRequest(kFilmNow, std::move(song));
    return 0;
  }
  if (song.MvFlg == SONGPLAY_MEDLEY) return 0;
  song.message.clear();
  SingNextOnceAppended(song);
  return AppendMedia(-1, std::move(song));
}

}  // namespace

int KRInsertMedia(int position, int target, int countAll, std::string& songName, uint8_t& mediaType) {
  if (position == target) return Done(0);  // an advertisement that made way has told nobody
  return Done(EditEntry(position, countAll, [&](int place) {
    return InsertMediaEx(place, target, countAll, songName, mediaType);
  }));
}

int KRDeleteMedia(int position, int countAll, std::string& songName, uint8_t& mediaType) {
  return Done(EditEntry(position, countAll,
                        [&](int place) { return DeleteMediaEx(place, countAll, songName, mediaType); }));
}

int KRAppendMedia(int position, SongEntry& song) {
  ForgetUser(song);
  LockGuard engine(gKtv.mKtvLock);
  if (song.MvFlg == SONGPLAY_MEDLEY) return AppendChuanShaoMediaEx(position, song);
  if (!AppendMediaEx(position, song)) return 0;
  StartOrStore([&song] { AppendMediaToDatabase(song.dwSongID, song.szMediaSerialNo.c_str()); });
  return 1;
}

void ReCreateSongList(const StoredSongs& songs) {
  if (songs.empty()) return;
  {
    LockGuard engine(gKtv.mKtvLock);
    ReCreateSongListEx(songs);
    if (!SongPlays()) KRKtvOk();
  }
  STBSendInfo(1, 0);
}

int InsertSendSong(SongEntry song) {
  ForgetUser(song);
  song.RingID = song.AppID = song.UrNmID = "";
  song.LdPt = 0;
  song.ClimaxPt = {};
  if (gBoxType != kMainBox) return SendFromClientBox(std::move(song));
  DebugLog(kLog, __LINE__,
           "InsertSendSong gnRoomStates = %d, gnRoomAllwaysOpen = %d, pInMediaSerialNo = %s, nInSongID = %u",
           !gRoom.IsOpen(), gRoom.IsAlwaysOpen(), song.szMediaSerialNo.c_str(), song.dwSongID);
  if (!gRoom.ServesGuests()) return 0;
  if (song.MvFlg == SONGPLAY_SONG) {
    CutSerial(song);
    SaveSelectMediaData(2, 1, song.szMediaSerialNo.c_str(), "", "", gnCurrentModuleID, gnSearchID, "");
    FindVideo(song);
  }
  int result = KRInsertSendSong(song);
  KRDebugFunction(kLog, __LINE__, "InsertSendSong end\n");
  const bool isDownload = song.MvFlg == SONGPLAY_DOWNLOAD;
  OrderDownload(song);
  gnDownLoadingMsgIsShow = isDownload;
  return result;
}

int KRInsertSendSong(const SongEntry& song) {
  DebugLog(kLog, __LINE__, "%u szSongName = %s group = %x", song.dwSongID, song.szSongName.text.c_str(),
           song.btMediaGroup);
  LockGuard engine(gKtv.mKtvLock);
  const DatabaseOrder before = OrderInDatabase();
  int result = InsertSongList(0, song, false);
  StartOrStore([&] {
    AppendMediaToDatabase(song.dwSongID, song.szMediaSerialNo.c_str());
    ArrangeDatabase(before);
  });
  return result;
}

// ---- A client box over the box link

static void Ask(EngineCommand command, int wait, std::string_view body = {}) {
  LockGuard engine(gKtv.mKtvLock);
  PostEngineCommand(command, wait, body);
}

void KRKtvAppendMedia(int index, int mediaId, int, const char* songName, int mediaType, const char* singer,
                      int group) {
  std::string body =
      CommandText("nIndex:%d\r\nnInSongID:%d\r\npInSongName:%s\r\npActorName:%s\r\nbtMediaGroup:", index,
                  mediaId, songName, singer);
  body += static_cast<char>(group);
  body += "\r\n";
  if (mediaType) body = body + "btMediaType:" + static_cast<char>(mediaType + 1) + "\r\n";
  Ask(kAppendMediaRequest, kRequestWait, body);
}

void KRKtvAppendActor(const char* singer) {
  Ask(kAppendActorRequest, kRequestWait, CommandText("songer:%s\r\n", singer));
}
void KRKtvGetSongList() { Ask(kGetList, kListWait); }
void KRKtvGetSongList1() { Ask(kGetList1, kRequestWait); }
void KRKtvGetActorList() { Ask(kGetActorList, kListWait); }
void KRKtvCallWaiter() { Ask(kCallWaiterRequest, kListWait); }

}  // namespace ktv
