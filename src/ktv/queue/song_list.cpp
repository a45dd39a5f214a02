/*
 * Keeps the selected songs in the linked list gSongs and turns changes to it into commands for the
 * venue's database. Functions that take or return a Place leave the lock gSongListCrtSec to their
 * caller. A move has three steps: OrderInDatabase notes the order, the list is changed under the
 * lock, and ArrangeDatabase works out the commands once the lock is released. They pass through
 * gEdits, whose single worker thread sends them one after the other, so a slow server does not
 * hold up the queue. At the start CreateSongList goes the other way and fills the list from the
 * database.
 */
#include "ktv/queue/song_list.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <ctime>
#include <deque>
#include <iterator>
#include <mutex>
#include <utility>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/advertisements.h"
#include "ktv/engine/engine.h"
#include "ktv/net/query.h"
#include "ktv/net/query_core.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/medley.h"
#include "ktv/queue/selected_singers.h"
#include "ktv/queue/song_forms.h"
#include "ktv/queue/song_queue.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"

namespace ktv {

CriticalSection gSongListCrtSec = PTHREAD_MUTEX_INITIALIZER;
SharedInt giLastTimeAppendSongID{0}, gnCurrentRecordUserID{0};
SongQueue gSongs;
// Set when the first entry came from the database as its playing song. That entry waits here but
// is not on the database's waiting list, so whoever counts or lists waiting songs has to leave it
// out.
bool gFirstIsSungAgain = false;

namespace {

constexpr char kLog[] = "ktv/song_list";
constexpr size_t kKeptWhenClosed = 3;
// The number of an entry that the database does not have; TellDatabase drops an edit that carries
// it.
constexpr int kNotThere = -1;

bool IsDownloadInPlace(const SongEntry& song) {
  return song.bIsPlayed == CHAIN_PLAYING && song.MvFlg == SONGPLAY_DOWNLOAD;
}

// Behind what was sung and what plays, but before a download that only keeps the place.
Place PlaceToSingNext(SongQueue& queue, const SongEntry& song) {
  // The queue must not be empty. The step to the next entry comes before the test for waiting, so
  // a first entry that waits keeps its place: with A and B waiting, the new one goes before B. A
  // download in place goes back to waiting, as its turn now comes after the new entry.
  for (Place at = queue.begin();;) {
    if (IsDownloadInPlace(*at)) {
      at->bIsPlayed = CHAIN_UNPLAY;
      DebugLog(kLog, __LINE__,
               "置顶 download new name = %s, bIsPlayed = %d, next name = %s, pCurrNode->bIsPlayed = %d\n",
               song.szSongName.text.c_str(), int(song.bIsPlayed), at->szSongName.text.c_str(),
               int(at->bIsPlayed));
      return at;
    }
    if (++at == queue.end() || at->bIsPlayed == CHAIN_UNPLAY) return at;
  }
}

// The first entry stays, whatever its state.
bool MayBeMoved(Place at) {
  return at != gSongs.end() && at != gSongs.begin() && at->bIsPlayed == CHAIN_UNPLAY;
}

// A download in place is marked as playing here, yet the database still has it among the waiting
// songs.
bool WaitsInDatabase(const SongEntry& song) {
  return (song.bIsPlayed == CHAIN_UNPLAY || IsDownloadInPlace(song)) && IsKnownToDatabase(song);
}

struct TakenEntry {
  SongQueue entry;         // empty: there is no such entry, or it must stay
  int number = kNotThere;  // in the database
};
// The caller holds gSongListCrtSec. The number is worked out before the entry is unlinked, because
// DatabaseNumber counts the entries of gSongs up to and including this one. The splice moves the
// node itself, so InsertMediaEx can link the same entry in again with its entryNo.
TakenEntry TakeOut(int position, int countAll) {
  TakenEntry taken;
  Place at = EntryAt(gSongs, position, countAll);
  if (!MayBeMoved(at)) return taken;
  taken.number = DatabaseNumber(at, countAll);
  taken.entry.splice(taken.entry.begin(), gSongs, at);
  return taken;
}

constexpr char kWaitingSongs[] = "GetStandby_Medias STB_IP:%s\r\n\r\n";

Answer<StoredSong> AskStoredSongs(const char* format) {
  return Query<StoredSong>(Ask::kVenue, CommandText(format, m_szMyIP));
}

// What is edited goes to the database in this order, and nobody waits for it: a shuffled queue is one move
// for each song.
class Edits {
 public:
  // It waits for a database that is away, and what follows waits with it. `song` is a new one's number.
  void Add(std::string text, uint32_t song = 0) {
    constexpr int kAgainMs = 3000;
    std::lock_guard held(lock_);
    waiting_.push_back({std::move(text), song});
    // The thread starts with the first edit; later ones only wake it.
    if (worker_.Running()) return worker_.Wake();
    worker_.Start("queue edits", [this](Worker& self) {
      // While the database is away the wait is limited to kAgainMs, so edits are tried again even
      // if no new one wakes the worker.
      do SendAll(self);
      while (self.Wait(isAway_ ? kAgainMs : -1));
    });
  }
  void Forget() {
    std::lock_guard held(lock_);
    waiting_.clear();
    isAway_ = false;
    // An edit that is being sent at this moment is not in waiting_; the changed count tells
    // SendAll not to put it back.
    ++forgotten_;
  }
  void AwaitAll() {
    constexpr std::chrono::seconds kLongest{5};  // a silent server may keep them for minutes
    std::unique_lock held(lock_);
    // With the flag still set from an earlier failure, the condition below would hold at once,
    // before the worker has tried again.
    isAway_ = false;  // it may be back
    worker_.Wake();
    allSent_.wait_for(held, kLongest, [this] {
      return !worker_.Running() || (!isSending_ && (waiting_.empty() || isAway_));
    });
  }

 private:
  struct Edit {
    std::string text;
    uint32_t song;
    // Makes the next Send look for the song before it sends the command again.
    bool hasReached = false;
  };

  // Whether it is done with. A database that it has reached carries it out, even if the answer is late or
  // lost. Only a new song can be looked up; one that the database does not take is sent twice, not for ever.
  static bool Send(Edit& edit) {
    if (edit.hasReached) {
      const Answer<StoredSong> stored = AskStoredSongs(kWaitingSongs);
      if (!stored.answered) return false;
      // A new song is appended and edits go out one by one, so the last record is the one to
      // compare.
      if (!stored.empty() && stored.records().back().id == edit.song) return true;
    }
    const RawAnswer answer = AskOnce(Ask::kVenue, edit.text, 0);
    // Read before hasReached changes, else the first try of a new song would count as its last. A
    // move or a removal has song 0 and is not repeated once it has reached the server: a second
    // removal of number 2 would take away the song that has moved up to 2.
    const bool isLastTime = edit.hasReached || !edit.song;
    edit.hasReached |= answer.reached;
    return answer.answered || (answer.reached && isLastTime);
  }

  // The lock is given up while an edit travels, so Add does not wait for the network. isSending_
  // covers that gap for AwaitAll, because the edit is then not in waiting_. A failed edit returns
  // to the front, which keeps the order, and ends the loop.
  void SendAll(const Worker& self) {
    std::unique_lock held(lock_);
    isAway_ = false;
    while (!waiting_.empty() && !isAway_ && !self.Stopping()) {
      Edit edit = std::move(waiting_.front());
      waiting_.pop_front();
      const int forgotten = forgotten_;
      isSending_ = true;
      held.unlock();
      const bool isDone = Send(edit);
      held.lock();
      isSending_ = false;
      // If Forget came in between, the failed edit is dropped and the loop goes on with what was
      // added since.
      isAway_ = !isDone && forgotten == forgotten_;
      if (isAway_) waiting_.push_front(std::move(edit));
    }
    allSent_.notify_all();
  }

  std::mutex lock_;
  std::condition_variable allSent_;
  std::deque<Edit> waiting_;
  bool isSending_ = false;
  // Atomic because the worker's loop reads it without lock_.
  std::atomic<bool> isAway_{false};  // the database: the first one waits for it
  int forgotten_ = 0;                // how often
  Worker worker_;                    // last: it goes first
};
Edits gEdits;

// Only the main box tells the database: a client box has sent the same edit to it.
void TellDatabase(const char* format, int number) {
  // The number is filled in first and the box's address second, so each format needs them in this
  // order.
  if (gBoxType == kMainBox && number != kNotThere) gEdits.Add(CommandText(format, number, m_szMyIP));
}

bool IsSpecial(const SongEntry& song) {
  return IsFilm(song) || song.MvFlg == SONGPLAY_MEDLEY || song.MvFlg == SONGPLAY_GAME ||
         song.MvFlg == SONGPLAY_CONFESS || song.MvFlg == SONGPLAY_CONFESS2;
}

// A new entry of the queue. A box that is started again gives other numbers: its client boxes may still show
// the list before. An older main box gives none.
void MakeEntry(SongEntry& song) {
  // The mask keeps the start below 2^30, so it is not negative and over a billion numbers follow
  // before an int32_t overflows. The increment comes first, which leaves 0 free for an entry
  // without a number. It is atomic because InsertSongList calls this before it takes the lock.
  static std::atomic<int32_t> last{static_cast<int32_t>(time(nullptr) & 0x3fffffff)};
  CutToFields(song);
  if (gBoxType == kMainBox || !song.entryNo) song.entryNo = ++last;
}

// ---- The venue's database at the start

void AddStoredSongs(std::span<const StoredSong> stored) {
  // Each song gets a list node of its own, which AddSong links in under the lock; the singers are
  // passed on after that lock is released. The state stays at its default, CHAIN_UNPLAY, even for
  // the song that the database reports as playing.
  for (const StoredSong& from : stored) {
    SongQueue entry(1);
    SongEntry& song = entry.front();
    song.dwSongID = from.id;
    song.btMediaType = from.mediaType;
    song.btMediaGroup = from.group;
    song.szMediaSerialNo = gbk::Field(from.serial);
    song.szSongName = {gbk::Field(from.name), from.mediaType};
    song.ActorNm = gbk::Field(from.singers[0]);
    MakeEntry(song);
    AddSong(entry);
    for (const auto& singer : from.singers) {
      if (*singer) InsertActors2Chain(std::string(gbk::Field(singer)).c_str());
    }
  }
}

// A download gets another number when it is complete, and keeps its serial.
bool IsSame(const SongEntry& our, const StoredSong& stored) {
  // Two empty serials prove nothing, so they do not count as a match.
  return our.dwSongID == stored.id ||
         (!our.szMediaSerialNo.empty() && our.szMediaSerialNo == gbk::Field(stored.serial));
}

bool IsAmong(Place first, const StoredSong& song) {
  return std::any_of(first, gSongs.end(),
                     [&song](const SongEntry& our) { return IsKnownToDatabase(our) && IsSame(our, song); });
}

// The last one that has begun counts: a late database may have missed that.
bool IsHere(const StoredSong& song) {
  LockGuard held(gSongListCrtSec);
  // With A sung, B playing and C waiting, the search covers B and C. When nothing waits it covers
  // just the last entry, and in an empty queue there is no step back from begin().
  Place first = FirstWaiting();
  if (first != gSongs.begin()) --first;
  return IsAmong(first, song);
}

bool Waits(const StoredSong& song) {
  LockGuard held(gSongListCrtSec);
  return std::ranges::any_of(
      gSongs, [&song](const SongEntry& our) { return WaitsInDatabase(our) && IsSame(our, song); });
}

// Looks at all sung songs too, where IsHere goes back only to the last one begun.
bool WasChosenHere(const StoredSong& song) {
  LockGuard held(gSongListCrtSec);
  return IsAmong(gSongs.begin(), song);
}

}  // namespace

// ---- The list

Place EntryAt(SongQueue& queue, int position, int countAll) {
  // With two sung songs, one that plays and one that waits, position 1 is the waiting song without
  // countAll and the second sung one with it. The position goes down only at entries that count; a
  // negative one, or one past the last, gives end().
  if (position < 0) return queue.end();
  Place at = queue.begin();
  for (; at != queue.end(); ++at) {
    if ((countAll || at->bIsPlayed != CHAIN_PLAYED) && position-- == 0) break;
  }
  return at;
}

// Counts the waiting songs up to and including `at`, which must not be end(). With P playing and A
// and B waiting, B gives 2, or 1 when countAll is set.
int DatabaseNumber(Place at, int countAll) {
  if (!IsKnownToDatabase(*at)) return kNotThere;
  return int(std::count_if(gSongs.begin(), std::next(at), WaitsInDatabase)) - gFirstIsSungAgain -
         (countAll ? 1 : 0);
}

// Gives end() when nothing plays. A download in place is found as well, since its state is
// CHAIN_PLAYING.
Place PlayingEntry() {
  Place at = gSongs.begin();
  while (at != gSongs.end() && at->bIsPlayed != CHAIN_PLAYING) ++at;
  return at;
}

Place FirstWaiting() {
  Place at = gSongs.begin();
  while (at != gSongs.end() && at->bIsPlayed != CHAIN_UNPLAY) ++at;
  return at;
}

// `entry` holds one node and is empty afterwards. A position that does not exist yields end(), so
// the entry is still linked in, as the last one, and only the result 0 tells of it. Positions skip
// the sung songs.
int LinkEntry(SongQueue& queue, SongQueue& entry, int position, bool append) {
  if (append || queue.empty()) {
    queue.splice(queue.end(), entry);
    return 1;
  }
  Place at = position == 0 ? PlaceToSingNext(queue, entry.front()) : EntryAt(queue, position, 0);
  bool isThere = position == 0 || at != queue.end();
  queue.splice(at, entry);
  return isThere;
}

void AddSong(SongQueue& entry) {
  LockGuard held(gSongListCrtSec);
  gSongs.splice(gSongs.end(), entry);
}

void InitSongList() { gReceivedLists = {CliendBoxUpdateSongList, ClientBoxUpdateActorsList}; }

// The database's playing song goes in first, so it comes before those that wait. No lock is held
// around AddStoredSongs, because AddSong takes it for each song. A client box asks nothing and
// returns 1.
int CreateSongList() {
  if (gBoxType != kMainBox) return 1;
  auto playing = AskStoredSongs("GetPlaying_Medias STB_IP:%s\r\n\r\n");
  if (!playing.empty()) {
    {
      LockGuard held(gSongListCrtSec);
      // Only in an empty queue does this song become the first entry, the one that OrderInDatabase
      // leaves out.
      gFirstIsSungAgain = gSongs.empty();
    }
    AddStoredSongs(playing.records().first(1));
  }
  const StoredSongs waiting = GetStoredSongs();
  GetOnlineAdVideoList(2);
  if (waiting.empty()) {
    if (!gRoom.IsOpen()) {
      gnADVideoPlayStates = 3;
    } else {
      GetOnlineAdVideoList(0);
    }
    return 0;
  }
  gnADVideoPlayStates = 3;
  KRDebugFunction(kLog, __LINE__, "CreateSongList8");
  AddStoredSongs(waiting);
  return 1;
}

void AwaitDatabase() { gEdits.AwaitAll(); }

StoredSongs GetStoredSongs() {
  // Without this the answer could lack edits that are still on their way.
  AwaitDatabase();
  const auto songs = AskStoredSongs(kWaitingSongs);
  return {songs.begin(), songs.end()};
}

// Others may bring a song that has just been sung here, beside some of their own.
bool AreOthers(const StoredSongs& songs) {
  // A single stored song that still waits here is enough to take the list for this room's own.
  if (songs.empty() || std::ranges::any_of(songs, Waits)) return false;
  // If X was the last song begun here, a stored list of X alone comes from a late database and
  // gives false. X together with Y, which was never chosen here, gives true.
  return std::ranges::none_of(songs, IsHere) || !std::ranges::all_of(songs, WasChosenHere);
}

void ReCreateSongListEx(const StoredSongs& songs) {
  KRDebugFunction(kLog, __LINE__, "CreateSongList8");
  StoredSongs added;
  // All are filtered before the first is added: otherwise a song stored twice would be found here
  // once its first copy is in, and the second copy would be lost.
  std::ranges::remove_copy_if(songs, std::back_inserter(added), IsHere);
  AddStoredSongs(added);
}

int CountStoredSongs() {
  LockGuard held(gSongListCrtSec);
  return int(std::count_if(gSongs.begin(), gSongs.end(), WaitsInDatabase)) - gFirstIsSungAgain;
}

// Unsent edits are dropped first, as their numbers belong to the queue that goes away. `gone` is
// declared before the guard, so the entries are freed after the lock is released.
void DestroySongList() {
  gEdits.Forget();
  DeleteChuanShaoManageListAndSongList();
  {
    SongQueue gone;
    LockGuard held(gSongListCrtSec);
    gone.swap(gSongs);
    gFirstIsSungAgain = false;
    giLastTimeAppendSongID = 0;
  }
  if (gBoxType == kMainBox) STBSendInfo(1, 0);
}

void DestroySongListForCloseRoom() {
  KRDebugFunction(kLog, __LINE__, "DestroySongListForCloseRoom start\n");
  std::vector<SongWire> kept;
  {
    LockGuard held(gSongListCrtSec);
    gSongs.remove_if([](const SongEntry& song) { return song.bIsPlayed == CHAIN_PLAYED; });
    // The entry that plays counts among the three. The copies for the client boxes are taken under
    // the lock and handed on after it.
    if (gSongs.size() > kKeptWhenClosed) gSongs.resize(kKeptWhenClosed);
    for (const SongEntry& song : gSongs) kept.push_back(ToWire(song));
  }
  KRDebugFunction(kLog, __LINE__, "DestroySongListForCloseRoom end\n");
  if (gBoxType != kMainBox) return;
  ClientGetNewList(std::move(kept));
  STBSendInfo(1, 0);
}

void CliendBoxUpdateSongList(const std::vector<SongWire>& songs) {
  SongQueue received;
  for (const SongWire& wire : songs) received.push_back(FromWire(wire));
  // The conversion is done before the lock is taken. The old entries end up in `received` and are
  // freed after the unlock, because the guard is destroyed first.
  LockGuard held(gSongListCrtSec);
  gSongs.swap(received);
}

// Deals the waiting songs into four piles and takes them up again from piles drawn at random.
static void Shuffle() {
  LockGuard held(gSongListCrtSec);
  Place playing = PlayingEntry();
  if (playing == gSongs.end()) return;
  SongQueue piles[4];
  size_t left = 0;
  // Six waiting songs are dealt as 1 5, 2 6, 3 and 4. Piles are taken up from the front, so 1
  // still comes before 5.
  for (Place at = std::next(playing); at != gSongs.end(); ++left) {
    // The iterator moves on before its node is spliced away, since the node has another successor
    // afterwards.
    Place dealt = at++;
    SongQueue& pile = piles[left % 4];
    pile.splice(pile.end(), gSongs, dealt);
  }
  srandom(GetTickCount());
  while (left > 0) {
    SongQueue& pile = piles[random() % 4];
    // `left` goes down only when a song was taken, so drawing an empty pile costs a turn but loses
    // no song.
    if (pile.empty()) continue;
    gSongs.splice(gSongs.end(), pile, pile.begin());
    --left;
  }
}

int ReInitSongListByRandom() {
  // Has to be read before the shuffle, as it stands for what the database has now.
  const DatabaseOrder before = OrderInDatabase();
  Shuffle();
  ArrangeDatabase(before);
  return 1;
}

// ---- Changes

int InsertSongList(int position, const SongEntry& song, bool append) {
  DebugLog(kLog, __LINE__,
           "nIndex = %d, dwSongID = %u\n, pInMediaSerialNo = %s\n, szSongName = %s\n, btMediaType = %d\n\n",
           position, song.dwSongID, song.szMediaSerialNo.c_str(), song.szSongName.text.c_str(),
           song.btMediaType);
  SongQueue entry = {song};
  SongEntry& added = entry.front();
  MakeEntry(added);
  if (gBoxType == kMainBox) added.bIsPlayed = CHAIN_UNPLAY;  // a client box has its main box's list
  added.SScore = 0;
  added.partsBegun = 0;
  if (added.MvFlg == SONGPLAY_MEDLEY) added.message.clear();
  if (added.MvFlg == SONGPLAY_MAKEMV && !added.mvMessage) {
    // The exchange empties the global, so the message goes to this entry and not to the next one
    // as well.
    added.mvMessage = std::make_shared<const MobileMVMsg>(std::exchange(gMobileMVMsg, {}));
  }
  LockGuard held(gSongListCrtSec);
  return LinkEntry(gSongs, entry, position, append);
}

// Leaves the database as it is, unlike DeleteMediaEx.
int DeleteSongList(int position, int countAll) {
  TakenEntry taken;
  LockGuard held(gSongListCrtSec);
  taken = TakeOut(position, countAll);
  return !taken.entry.empty();
}

// On a client box nothing changes and the result is 1. From position 0 up, the song's identity,
// singer and guest are copied from that entry into `song`, while the rest, such as MvFlg, stays as
// the caller set it. 0 means that GetSongList found nothing there, and no entry is added.
int AppendMediaEx(int position, SongEntry& song) {
  if (gBoxType != kMainBox) return 1;
  song.LdPt = 0;
  song.ClimaxPt = {};
  if (position < 0) {
    song.RingID.clear();
    return InsertSongList(0, song, true);
  }
  SongEntry again;
  if (!GetSongList(position, gbNeedPlayed, again)) return 0;
  song.dwSongID = again.dwSongID;
  song.szMediaSerialNo = again.szMediaSerialNo;
  song.szSongName = again.szSongName;
  song.btMediaType = again.btMediaType;
  song.btMediaGroup = again.btMediaGroup;
  song.RingID = again.RingID;
  song.ActorNm = again.ActorNm;
  song.UserNm = again.UserNm;
  song.NickNm = again.NickNm;
  song.UserID = again.UserID;
  return InsertSongList(0, song, true);
}

// `target` counts over the unsung entries that are left once this one is taken out. With P playing
// and A, B and C waiting, A moved to 2 lands before C: P, B, A, C. Both database steps stay
// outside the locked block because they take the lock themselves.
int InsertMediaEx(int position, int target, int countAll, std::string& songName, uint8_t& mediaType) {
  const DatabaseOrder before = OrderInDatabase();
  {
    LockGuard held(gSongListCrtSec);
    TakenEntry taken = TakeOut(position, countAll);
    if (taken.entry.empty()) return 0;
    songName = taken.entry.front().szSongName.text;
    mediaType = taken.entry.front().btMediaType;
    LinkEntry(gSongs, taken.entry, target, false);
  }
  ArrangeDatabase(before);
  return 1;
}

// A song that the database does not know also gives 1: its number is kNotThere, so no command goes
// out.
int DeleteMediaEx(int position, int countAll, std::string& songName, uint8_t& mediaType) {
  TakenEntry taken;
  {
    LockGuard held(gSongListCrtSec);
    taken = TakeOut(position, countAll);
  }
  if (taken.entry.empty()) return 0;
  songName = taken.entry.front().szSongName.text;
  mediaType = taken.entry.front().btMediaType;
  return DeleteDatabaseTopMedia(taken.number);
}

// Mode 1 takes out each entry of that film, whatever its state, and returns 1 even if there was
// none.
int DeleteMovieNodeFromSelectedList(int mode) {
  LockGuard held(gSongListCrtSec);
  if (gSongs.empty()) return 0;
  if (mode == 1) {
    const uint32_t film = gnMovieID;
    gSongs.remove_if(
        [film](const SongEntry& song) { return song.MvFlg == SONGPLAY_MOVIE && song.dwSongID == film; });
    return 1;
  }
  for (Place at = gSongs.begin(); at != gSongs.end(); ++at) {
    if (at->bIsPlayed != CHAIN_PLAYED || !IsSpecial(*at)) continue;
    // `at` is invalid after this, so the loop has to end here.
    gSongs.erase(at);
    break;
  }
  return 1;
}

int ReplaceCurrentPlaySong(int, const char* name, const char* actor, uint8_t mediaType, uint32_t id,
                           uint8_t group, const char* serial, int playType) {
  SongQueue entry(1);
  SongEntry& song = entry.front();
  song.szSongName = {name ? name : "", mediaType};
  song.btMediaType = mediaType;
  song.dwSongID = id;
  song.btMediaGroup = group;
  song.szMediaSerialNo = serial ? serial : "";
  song.MvFlg = playType;
  song.bIsPlayed = CHAIN_PLAYING;

  LockGuard held(gSongListCrtSec);
  if (gSongs.empty() && actor) song.ActorNm = actor;
  MakeEntry(song);
  if (gSongs.empty()) return gSongs.splice(gSongs.end(), entry), 1;

  // With A sung, B playing and C waiting, B becomes sung and the new entry stands between B and C.
  // If B is a download in place, B waits again and the new entry goes before it.
  Place current = SayIntervalAdIsOver() ? gSongs.begin() : PlayingEntry();
  if (current == gSongs.end()) {
    if (gSongs.back().bIsPlayed == CHAIN_PLAYED) gSongs.splice(gSongs.end(), entry);
  } else if (current->bIsPlayed == CHAIN_UNPLAY || IsDownloadInPlace(*current)) {
    current->bIsPlayed = CHAIN_UNPLAY;  // nobody has sung it yet
    gSongs.splice(current, entry);
  } else {
    current->bIsPlayed = CHAIN_PLAYED;
    gSongs.splice(std::next(current), entry);
  }
  return 1;
}

// ---- The database's list

int MediaChainA2S(int position) {
  LockGuard held(gSongListCrtSec);
  Place at = EntryAt(gSongs, position, 1);
  // DatabaseNumber reads the entry, so end() has to be caught first.
  return at == gSongs.end() ? -1 : DatabaseNumber(at, 1);
}

int AppendMediaToDatabase(uint32_t id, const char* serial) {
  // The id goes along so that Edits::Send can look for the song when the answer is lost.
  gEdits.Add(CommandText("Append_Medias Media_ID:%u Media_NO:%s STB_IP:%s\r\n\r\n", id, serial ? serial : "",
                         m_szMyIP),
             id);
  return 1;
}

static constexpr char kMoveAhead[] = "Move_Media2Ahead List_Sequence:%d STB_IP:%s\r\n\r\n";

int InsertMediaToDatabase(int sequence) {
  TellDatabase(kMoveAhead, sequence);
  return 1;
}

DatabaseOrder OrderInDatabase() {
  DatabaseOrder order;
  LockGuard held(gSongListCrtSec);
  for (const SongEntry& song : gSongs) {
    // Entry numbers, not song ids, tell two entries of the same song apart.
    if (WaitsInDatabase(song)) order.push_back(song.entryNo);
  }
  if (gFirstIsSungAgain && !order.empty()) order.erase(order.begin());
  return order;
}

// The database can only put an entry first: all are, from the last one on, but those that stand right at the
// end.
void ArrangeDatabase(DatabaseOrder order) {
  const DatabaseOrder wanted = OrderInDatabase();
  const auto has = [](const DatabaseOrder& all, int32_t entry) { return std::ranges::count(all, entry) > 0; };
  // What has left the queue is taken as gone from the database, and a new entry as its last one.
  // After this `order` holds each wanted entry, so the search below cannot fail.
  std::erase_if(order, [&](int32_t entry) { return !has(wanted, entry); });
  for (const int32_t entry : wanted) {
    if (!has(order, entry)) order.push_back(entry);
  }
  size_t ahead = wanted.size();
  // From the back, this matches what already stands in the right sequence, gaps allowed. With
  // order 1 2 3 4 and wanted 1 3 2 4, the entries 4 and 2 match and `ahead` ends at 2. Then 3 is
  // moved from number 3 and 1 from number 2, so two commands are enough.
  for (size_t n = order.size(); n > 0 && ahead > 0; --n) ahead -= order[n - 1] == wanted[ahead - 1];
  while (ahead > 0) {
    const auto at = std::ranges::find(order, wanted[--ahead]);
    TellDatabase(kMoveAhead, int(at - order.begin()) + 1);
    // Repeats the database's move on the local order, so that the next number is right.
    std::rotate(order.begin(), at, at + 1);
  }
}

// `sequence` may name an entry further down, not just the first. The result 1 says nothing about
// the database's answer, as the command is only queued.
int DeleteDatabaseTopMedia(int sequence) {
  TellDatabase("Remove_Media List_Sequence:%d STB_IP:%s\r\n\r\n", sequence);
  return 1;
}

}  // namespace ktv
