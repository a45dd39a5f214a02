/*
 * Gathers picked songs in a list of their own and turns them into one queue entry that plays its
 * parts in turn. GenerateChuanShaoManageList empties the picks in one step, then a client box
 * sends them off as JSON while another box runs QueueMedley. That builds the entry around a
 * shared, constant vector of parts, files the same vector in gMedleys and appends the entry to the
 * queue. Picks and finished medleys have a lock each, and the two are not held together here.
 */
#include "ktv/queue/medley.h"

#include <iterator>

#include "device/gbk.h"
#include "device/json.h"
#include "device/log.h"
#include "ktv/cloud/statistics.h"
#include "ktv/engine/engine.h"
#include "ktv/queue/song_forms.h"
#include "ktv/queue/song_queue.h"
#include "ktv/room/room_commands.h"
#include "ktv/room_slots.h"
#include "ktv/song_events.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/medley";
constexpr int kMedleyCommand = 1002;  // room command
constexpr size_t kLongestName = 60;
constexpr int kMedleyStatistic = 6;

using Parts = std::shared_ptr<const std::vector<SongEntry>>;

CriticalSection gChuanShaoCrtSec = PTHREAD_MUTEX_INITIALIZER;
SongQueue gPicks;
CriticalSection gChuanShaoManageListCrtSec = PTHREAD_MUTEX_INITIALIZER;
// Shares each vector with the queue entry made from it, so dropping one side leaves the other's
// parts alive.
std::vector<Parts> gMedleys;

MedleyUser CurrentUser() {
  MedleyUser user = {};
  gRoomSlots.medleyUser(user);
  return user;
}

// The gender picks the form: 1 with the name "Li" gives "Li 歌神 自制串烧歌曲". Outside 0 to 2 the title
// is empty.
std::string TitleOf(const MedleyUser& user) {
  constexpr const char* kForms[] = {" 自制串烧歌曲", " 歌神 自制串烧歌曲", " 歌后 自制串烧歌曲"};
  if (user.gender < 0 || user.gender > 2) return "";
  return std::string(gbk::Field(user.name)) + kForms[user.gender];
}

// "A(HD)" and "B" give "A+B ". The closing space counts towards the length, so 61 bytes or more
// are shortened and get "..".
SongName JoinNames(const std::vector<SongEntry>& parts) {
  std::string joined;
  for (const SongEntry& part : parts) {
    // Compares addresses, not songs, so the same song picked twice still gets its plus. The loop
    // must go by reference for this.
    if (&part != &parts.front()) joined += '+';
    SongName name = part.szSongName;
    // Without "(HD)" find returns npos, the largest size_t, and the minimum keeps the whole name.
    name.text.resize(std::min(name.text.find("(HD)"), name.text.size()));
    joined += Mixed(name);
  }
  joined += ' ';
  SongName names(joined, Script::kMixed);
  if (joined.size() > kLongestName) names.text = std::string(CutName(names, kLongestName - 1)) + "..";
  return names;
}

// Moving out and clearing share one lock: a pick added meanwhile lands in this medley or in the
// next, never in neither.
std::vector<SongEntry> TakePicks() {
  LockGuard held(gChuanShaoCrtSec);
  std::vector<SongEntry> picks(std::make_move_iterator(gPicks.begin()),
                               std::make_move_iterator(gPicks.end()));
  gPicks.clear();
  return picks;
}

}  // namespace

// ---- The picks

int InsertChuanShaoSongList(int position, const SongEntry& song, bool append) {
  DebugLog(
      kLog, __LINE__,
      "\nInsertChuanShaoSongList nIndex = %d, dwSongID = %u\n, pInMediaSerialNo = %s\n, szSongName = %s\n, "
      "btMediaType = %d\n",
      position, song.dwSongID, song.szMediaSerialNo.c_str(), song.szSongName.text.c_str(), song.btMediaType);
  // Copied and cut before the lock is taken, which then covers just the linking.
  SongQueue pick = {song};
  CutToFields(pick.front());
  LockGuard held(gChuanShaoCrtSec);
  return LinkEntry(gPicks, pick, position, append);
}

// Takes a negative position only and then appends. RingID and LdPt are cleared in the caller's
// song too.
int AppendChuanShaoMediaEx(int position, SongEntry& song) {
  if (position >= 0) return 0;
  song.RingID.clear();
  song.LdPt = 0;
  return InsertChuanShaoSongList(0, song, true);
}

int GetChuanShaoSongListTotalCount() {
  LockGuard held(gChuanShaoCrtSec);
  return static_cast<int>(gPicks.size());
}

int DeleteSpecifiedSongInChuanShaoList(int n) {
  LockGuard held(gChuanShaoCrtSec);
  if (n < 0 || n >= static_cast<int>(gPicks.size())) return 0;
  Place pick = std::next(gPicks.begin(), n);
  // Logs the pick before the doomed one, or the doomed one itself for n = 0, so this has to come
  // before the erase.
  DebugLog(kLog, __LINE__, "DeleteSpecifiedSongInChuanShaoList pPrevNode->szSongName === %s\n",
           (n > 0 ? std::prev(pick) : pick)->szSongName.text.c_str());
  gPicks.erase(pick);
  return 1;
}

int DestroyChuanShaoManageList() { return !TakePicks().empty(); }

int GetCurrentChuanShaoMediaProperty(uint32_t id) {
  LockGuard held(gChuanShaoCrtSec);
  int property = 0;
  // Runs on after a match, so the last of several equal ids decides: with picks 5, 7, 5 the answer
  // is 2 for 5 and 1 for 7.
  for (const SongEntry& pick : gPicks) {
    if (pick.dwSongID == id) property = &pick == &gPicks.back() ? 2 : 1;
  }
  return property;
}

// ---- From picks to a medley

int GenerateChuanShaoManageList() {
  KRDebugFunction(kLog, __LINE__, "GenerateChuanShaoManageList START");
  std::vector<SongEntry> picks = TakePicks();
  // Taken before the move below, which leaves the vector without its songs.
  int result = !picks.empty();
  if (gBoxType == kClientBox) {
    SendChuanShaoSongListInJson(picks);
  } else if (result) {
    MedleyUser user = CurrentUser();
    result = QueueMedley(std::move(picks), TitleOf(user), std::string(gbk::Field(user.id)));
  }
  KRDebugFunction(kLog, __LINE__, "GenerateChuanShaoManageList END");
  return result;
}

int QueueMedley(std::vector<SongEntry> parts, const std::string& title, const std::string& userId) {
  if (parts.empty()) return 0;
  for (SongEntry& part : parts) {
    part.szSongName.script = ScriptOf(part.btMediaType);  // a client box sent it like a whole medley
    CutToFields(part);
    part.message.clear();
  }
  const SongEntry& first = parts.front();
  SongEntry medley;
  medley.dwSongID = first.dwSongID;
  medley.szMediaSerialNo = first.szMediaSerialNo;
  // JoinNames and `first` read the parts, so both are done with before the vector is moved into
  // the medley.
  medley.szSongName = JoinNames(parts);
  medley.btMediaType = first.btMediaType;
  medley.btMediaGroup = first.btMediaGroup;
  medley.nLang = -1;
  medley.UrNmID = userId;
  medley.MvFlg = SONGPLAY_MEDLEY;
  // A medley has no address of its own; the field carries its title.
  medley.MvUrl = title;
  medley.MvTmLen = first.MvTmLen;
  medley.MvReTm = first.MvReTm;
  medley.ClimaxPt = first.ClimaxPt;
  medley.parts = std::make_shared<const std::vector<SongEntry>>(std::move(parts));
  PutCopyListInChuanShaoManageList(medley.parts);

  LockGuard engine(gKtv.mKtvLock);  // no song change between the two
  InsertSongList(-1, medley, true);
  KRKtvOk();
  return 1;
}

int SendChuanShaoSongListInJson(const std::vector<SongEntry>& picks) {
  MedleyUser user = CurrentUser();
  Json songs = Json::Array(), object = Json::Object();
  for (const SongEntry& pick : picks) songs.Add(SongToJson(pick));
  object.Set("Total", 10).Set("ChuanShaoName", TitleOf(user)).Set("ChuanShaoUserID", gbk::Field(user.id));
  object.Set("SongList", std::move(songs));
  STBSendTCPMsgClient(m_szMyIP,
                      (std::to_string(kMedleyCommand) + ": Param:" + object.PrintLinesGbk()).c_str());
  return 1;
}

// ---- The medleys that were made

void PutCopyListInChuanShaoManageList(Parts parts) {
  // GetManageChuanShaoMediaProperty dereferences each pointer unchecked, so null must not get in.
  if (!parts) return;
  LockGuard held(gChuanShaoManageListCrtSec);
  gMedleys.push_back(std::move(parts));
  DebugLog(kLog, __LINE__, "ChuanShaoManageList Count == %zu\n", gMedleys.size());
}

int GetChuanShaoManageListCount() {
  LockGuard held(gChuanShaoManageListCrtSec);
  return static_cast<int>(gMedleys.size());
}

void DeleteChuanShaoManageListAndSongList() {
  KRDebugFunction(kLog, __LINE__, "DeleteChuanShaoManageListAndSongList");
  LockGuard held(gChuanShaoManageListCrtSec);
  gMedleys.clear();
}

int GetManageChuanShaoMediaProperty(uint32_t id) {
  LockGuard held(gChuanShaoManageListCrtSec);
  int property = 0;
  // A later medley overrules an earlier one: with {5, 7} and {7, 8}, 7 gives 2 first and ends as
  // 1.
  for (const Parts& parts : gMedleys) {
    for (const SongEntry& part : *parts) {
      if (part.dwSongID == id) property = &part == &parts->back() ? 2 : 1;
    }
  }
  return property;
}

// ---- The medley that plays

int ChuanShaoGetSongNum(int& parts, int& reached) {
  // Set before any return, so callers may pass uninitialised variables. When nothing plays, the
  // result is 0 with 0 of 0.
  parts = reached = 0;
  std::optional<SongEntry> playing = GetPlayingMediaNode();
  if (playing && playing->MvFlg != SONGPLAY_MEDLEY) return -1;
  if (playing && playing->parts) {
    parts = static_cast<int>(playing->parts->size());
    reached = playing->partsBegun;
  }
  DebugLog(kLog, __LINE__, "ChuanShaoGetSongNum %d %d", parts, reached);
  return 0;
}

int ChuanShaoJudgeSongNumIsLast() {
  int parts, reached;
  // With nothing playing 0 == 0 would pass for the last part, hence the first question. Of three
  // parts, the third begun gives 3 == 3.
  return CurrentSongIsChuanShao() && ChuanShaoGetSongNum(parts, reached) == 0 && reached == parts;
}

int ChuanShaoJudgeOSDHideNext() {
  int parts, reached;
  return ChuanShaoGetSongNum(parts, reached) == 0 && reached < parts;
}

void ChuanShaoPushSongNum() {
  int parts, reached;
  if (ChuanShaoGetSongNum(parts, reached) == 0)
    SaveChuanShaoMediaData(kMedleyStatistic, parts, reached, m_szMyIP);
}

}  // namespace ktv
