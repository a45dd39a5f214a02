/*
 * Appends, moves and deletes songs of the queue, on the main box directly and on a client box by
 * request. The main box checks the room, looks for the video, queues the song and then orders a
 * missing video from the cloud. A client box sends commands instead, and applies moves and
 * deletions to its own copy of the queue at once. That copy can lack the middle, so positions are
 * converted before they are sent. Wishes to sing an appended song next wait in toSingNext until
 * its entry turns up in the copy.
 */
#include "ktv/queue/playlist.h"

#include <algorithm>
#include <vector>

#include "device/base64.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/krstring.h"
#include "device/log.h"
#include "ktv/actions.h"
#include "ktv/cloud/statistics.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ktv/queue/downloads.h"
#include "ktv/queue/song_forms.h"
#include "ktv/queue/song_queue.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_commands.h"
#include "ktv/room/room_state.h"
#include "ktv/users.h"

namespace ktv {

// A total of -1 is no larger than the copy's count, so PositionOnMainBox leaves positions as they
// are until a real one is known.
SharedInt gnMainBoxTotal{-1}, gnListIsDue{0};

namespace {

constexpr char kLog[] = "ktv/playlist";
enum RoomCommand { kAppendSong = 0, kMoveSong = 3, kDeleteSong = 4, kAppendFilm = 1001 };
constexpr int kFirstListed = 51;  // so many entries of the main box's list come whole, then its last ones

// ---- Client box

struct Wish {
  uint32_t song;
  std::string url;
  int64_t until;  // the main box may have refused it
  // Keeps the same song, queued earlier, from being taken for the new one.
  int32_t after;  // the newest entry that was there

  bool IsFor(const SongEntry& entry) const { return song == entry.dwSongID && url == entry.MvUrl; }
};
std::vector<Wish> toSingNext;  // message thread

int32_t NewestEntry() {
  LockGuard held(gSongListCrtSec);
  // An empty queue gives 0, so a first entry with a number from 1 up counts as new.
  int32_t newest = 0;
  for (const SongEntry& entry : gSongs) newest = std::max(newest, entry.entryNo);
  return newest;
}

// 0: it has not come yet.
int32_t EntryFor(const Wish& wish) {
  LockGuard held(gSongListCrtSec);
  // Relies on later entries having higher numbers: if the song is there as 5 and 9 and `after` is
  // 7, the answer is 9.
  const auto entry = std::ranges::find_if(
      gSongs, [&wish](const SongEntry& entry) { return wish.IsFor(entry) && entry.entryNo > wish.after; });
  return entry == gSongs.end() ? 0 : entry->entryNo;
}

int Send(const std::string& text) {
  // A text of kRoomCommandMost bytes or more is not sent, and no new list is marked as due for it.
  if (text.size() >= kRoomCommandMost) {
    DebugLog(kLog, __LINE__, "a request of %zu bytes is too long", text.size());
  } else {
    gnListIsDue = 1;
    STBSendUDPMsg(text);
  }
  return 1;  // the main box decides
}

// The copy lacks the middle of a long list.
int PositionOnMainBox(int position) {
  if (position < kFirstListed || gnMainBoxTotal <= gSelectedCount) return position;
  // The tail lies equally far from the end in both lists. With 200 songs there and 100 here,
  // position 80 is 20 from the end and becomes 180; position 50 stays 50.
  return gnMainBoxTotal - (gSelectedCount - position);
}

// The main box reads "%41" as "A".
std::string Escaped(std::string text) {
  // "50%" becomes "50%25". The step forward passes the percent sign just written, which would
  // otherwise be found again without end.
  for (size_t at = 0; (at = text.find('%', at)) != std::string::npos; ++at) text.replace(at, 1, "%25");
  return text;
}

int AskMainBoxToAppend(const SongEntry& song) {
  giLastTimeAppendSongID = song.dwSongID;
  return Send(CommandText(
      "%2d:\r\nnIndex:-1\r\nnInSongID:%u\r\npInMediaSerialNo:%s\r\npInSongName:%s\r\n"
      "btMediaType:%d\r\nsSongerName1:%s\r\nbtMediaGroup:%d\r\nClientID:%d\r\n\r\n",
      kAppendSong, song.dwSongID, song.szMediaSerialNo.c_str(), Escaped(song.szSongName.text).c_str(),
      song.btMediaType, Escaped(song.ActorNm).c_str(), song.btMediaGroup, 0));
}

int AppendOnClientBox(int position, SongEntry& song) {
  // The position matters for picks alone; films and songs are sent without one.
  if (IsFilm(song)) return SendFilmRequest(kFilmToQueue, song), 1;
  if (song.MvFlg == SONGPLAY_MEDLEY)
    return KRAppendMedia(position, song), 1;  // a pick: stays here until the medley is made
  return AskMainBoxToAppend(song);
}

// ---- Main box

// 0: the group has the video; -1: it has not; else it has not, and this group may.
int AskGroupForVideo(const std::string& serial, int group) {
  void* block = nullptr;
  std::string question = CommandText("CheckMediaPathIsNotExist SerialNo:%s\r\n\r\n", serial.c_str());
  bool isMissing = CheckMediaPathIsNotExist_ByGroupID(question, &block, sizeof(int32_t), group) > 0;
  // Takes the reply before the first return, so that no path leaves it without an owner.
  HeapBlock<int32_t> other(static_cast<int32_t*>(block));
  if (!isMissing) return 0;
  // Asked about group 3, a reply of 5 gives 5. No reply, a number below 1 or 3 itself gives -1, as
  // there is nowhere else to look.
  return other && *other >= 1 && *other != group ? *other : -1;
}

bool VenueShouldHaveIt(const SongEntry& song) {
  // "1234567" is looked for; "123456", "9123456" and entries of another kind pass through
  // FindVideo unchanged.
  return song.MvFlg == SONGPLAY_SONG && song.szMediaSerialNo.size() == 7 && song.szMediaSerialNo[0] != '9';
}

}  // namespace

void ChosenByCurrentUser(SongEntry& song) {
  KUserInfo user = CurrentKUser();
  song.UserNm = user.account;
  song.NickNm = user.nickname;
  song.UserID = user.id;
}

void CutSerial(SongEntry& song) {
  // "1234567.mpg" becomes "1234567". Without a dot, npos loses the minimum and the serial stays
  // whole.
  song.szMediaSerialNo.resize(std::min(song.szMediaSerialNo.find('.'), song.szMediaSerialNo.size()));
}

// Leaves its finding in the song: btMediaGroup names another group that has the video, or MvFlg
// becomes SONGPLAY_DOWNLOAD. Run CutSerial first, since a serial with an extension fails the test
// for seven characters.
void FindVideo(SongEntry& song) {
  if (!VenueShouldHaveIt(song)) return;
  const char* serial = song.szMediaSerialNo.c_str();
  const int group = song.btMediaGroup;
  DebugLog(kLog, __LINE__, "serialno = %s, nInSongID = %u, btMediaGroup = %d, check is exist or not\n",
           serial, song.dwSongID, group);
  int other = AskGroupForVideo(song.szMediaSerialNo, group);
  if (other == 0) return;
  // The reply is a hint, so the other group is asked itself before the song is moved to it.
  if (other > 0 && AskGroupForVideo(song.szMediaSerialNo, other) == 0) {
    DebugLog(kLog, __LINE__,
             "serialno = %s, nInSongID = %u, btMediaGroup = %d, nGroupID = %d, media is exist\n", serial,
             song.dwSongID, group, other);
    song.btMediaGroup = static_cast<uint8_t>(other);
    return;
  }
  DebugLog(kLog, __LINE__,
           other > 0 ? "serialno = %s, nInSongID = %u, nGroupID = %d, media is not exist\n"
                     : "serialno = %s, nInSongID = %u, btMediaGroup = %d, media is not exist\n",
           serial, song.dwSongID, other > 0 ? other : group);
  // Without a cloud the song keeps its kind, and OrderDownload then orders nothing.
  if (gCloudDownLoadSvrip.IsEmpty() || gnIsCloudDownLoad <= 0) return;
  song.MvFlg = SONGPLAY_DOWNLOAD;
  InsertDownLoadingSongList(song.dwSongID, serial);  // before its entry exists, which would count as complete
}

void OrderDownload(const SongEntry& song) {
  // Set for ordinary songs too, which switches the message off again.
  gnDownLoadingMsgIsShow = song.MvFlg == SONGPLAY_DOWNLOAD;
  if (song.MvFlg != SONGPLAY_DOWNLOAD) return;
  std::string uniqueNo = song.AppID.empty() ? UniqueNoOfModule(gnCurrentModuleID) : "shoujidiange";
  if (uniqueNo.empty()) uniqueNo = "shishixiazai";
  const char* serial = song.szMediaSerialNo.c_str();
  const std::string order =
      CommandText("SendMediaDownLoad SerialNo:%s UniqueNo:%s\r\n\r\n", serial, uniqueNo.c_str());
  const bool isAnswered = QueryStatus(Ask::kCloudDownload, order).answered;
  // FindVideo has already listed this song. The second call hands over the order if it went
  // unanswered, so that it can be repeated; an empty one means there is nothing to repeat.
  InsertDownLoadingSongList(song.dwSongID, serial, isAnswered ? "" : order);
}

// The song is a copy, so the fields cleared and the address encoded here stay unchanged for the
// caller.
void SendFilmRequest(FilmRequest request, SongEntry song) {
  song.singers = {};
  song.RingID.clear();
  if (song.MvFlg == SONGPLAY_MOVIE || song.MvFlg == SONGPLAY_SMMOVIE) song.ActorNm = "电影";
  HeapBlock<char> url(base64_encode(song.MvUrl.data(), static_cast<int32_t>(song.MvUrl.size())));
  song.MvUrl = url ? url.get() : "";
  song.LdPt = 0;
  song.ClimaxPt = {};
  Json object = Json::Object();
  object.Set("PlayMd", request);
  AddSongTo(object, song);
  std::string text = CommandText("%4d: Param:", kAppendFilm) + object.PrintLinesGbk();
  if (STBSendTCPMsgClient(m_szMyIP, text.c_str()) < 0)
    KRDebugFunction(kLog, __LINE__, "the main box got no request");
}

int AppendMedia(int position, SongEntry song) {
  KRDebugFunction(kLog, __LINE__, "AppendMedia in topmenu.c");
  DebugLog(kLog, __LINE__,
           "AppendMedia gnRoomStates = %d, gnRoomAllwaysOpen = %d, gBoxType = %d, gnIsInCleanClient = %d, "
           "pInMediaSerialNo = %s, nInSongID = %u, btMediaGroup = %d\n",
           !gRoom.IsOpen(), gRoom.IsAlwaysOpen(), gBoxType.load(), gRoom.IsCleared(),
           song.szMediaSerialNo.c_str(), song.dwSongID, song.btMediaGroup);
  // Cleared for each attempt; AskMainBoxToAppend sets it when a client box requests a song.
  giLastTimeAppendSongID = 0;
  if (gBoxType != kMainBox) return AppendOnClientBox(position, song);
  // This song is refused even if the answer opens the room; a later attempt sees the new state.
  if (!gRoom.ServesGuests()) {
    AskAboutRoom();
    return 0;
  }
  if (!song.szMediaSerialNo.empty()) {
    CutSerial(song);
    SaveSelectMediaData(2, 1, song.szMediaSerialNo.c_str(), song.szSongName.text.c_str(), song.AppID.c_str(),
                        song.AppID.empty() ? gnCurrentModuleID.load() : 0, gnSearchID, "");
  }
  DebugLog(kLog, __LINE__, "AppendMedia pInMediaSerialNo = %s, nInSongID = %u", song.szMediaSerialNo.c_str(),
           song.dwSongID);
  // Comes before queuing, as it may change the group and kind that the entry is made with. The
  // order follows queuing, so a refused song is not downloaded.
  FindVideo(song);
  if (!KRAppendMedia(position, song)) return 0;
  OrderDownload(song);
  return 1;
}

void AskAboutRoom() {
  AskWhetherRoomIsAlwaysOpen();
  gRoom.Follow(AskWhetherRoomIsOpen(RoomAnswer::kOpen));
  // Codes and lights are left alone unless the room has turned out to be open.
  if (!gRoom.IsOpen()) return;
  RequestAction(kRoomCodes);
  set_leds(gnServiceLightControl[0]);
}

bool RoomStaysClosed() {
  // A room that already serves guests is not asked about again.
  if (gRoom.ServesGuests()) return false;
  AskAboutRoom();
  return !gRoom.TakesOrders();
}

void SingNextOnceAppended(const SongEntry& song) {
  constexpr int kPatience = 30'000;
  std::erase_if(toSingNext, [&song](const Wish& wish) { return wish.IsFor(song); });  // he asks once more
  // Call this before the entry can arrive, or NewestEntry would count it as old. With 12 as the
  // newest, 13 fulfils the wish and 12 does not.
  toSingNext.push_back({song.dwSongID, song.MvUrl, MonotonicMs() + kPatience, NewestEntry()});
}

void PutAppendedAhead() {
  // Expired wishes go first, so an entry that comes after the 30 seconds is not moved.
  std::erase_if(toSingNext, [now = MonotonicMs()](const Wish& wish) { return wish.until < now; });
  // The test also does the move, once for each wish, and drops those fulfilled. The position is
  // worked out anew each time because an earlier move shifts the others.
  std::erase_if(toSingNext, [](const Wish& wish) {
    const int32_t entry = EntryFor(wish);
    if (entry) InsertMedia(PositionOfEntry(entry, gbNeedPlayed), 0, gbNeedPlayed);
    return entry != 0;
  });
}

int InsertMedia(int position, int target, int countAll) {
  std::string name;
  uint8_t mediaType;
  if (gBoxType == kMainBox)
    return gRoom.TakesOrders() && KRInsertMedia(position, target, countAll, name, mediaType);
  // Read before the copy changes: after the move another song may stand at this position.
  const int entryNo = EntryNoAt(position, countAll);
  KRInsertMedia(position, target, countAll, name, mediaType);
  return Send(CommandText("%2d:nIndex:%d nNewIndex:%d ClientID:%d EntryNo:%d", kMoveSong,
                          PositionOnMainBox(position), PositionOnMainBox(target), 0, entryNo));
}

int DeleteMedia(int position, int countAll) {
  std::string name;
  uint8_t mediaType;
  if (gBoxType == kMainBox) return gRoom.TakesOrders() && KRDeleteMedia(position, countAll, name, mediaType);
  // Has to be read first here as well, since deletion puts the following song at this position.
  const int entryNo = EntryNoAt(position, countAll);
  KRDeleteMedia(position, countAll, name, mediaType);
  return Send(CommandText("%2d:nIndex:%d ClientID:%d EntryNo:%d", kDeleteSong, PositionOnMainBox(position), 0,
                          entryNo));
}

}  // namespace ktv
