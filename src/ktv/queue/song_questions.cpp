// Questions to the song queue, and the lists that phones and client boxes get.

#include <cstdlib>
#include <iterator>

#include "device/box.h"
#include "device/command_line.h"
#include "device/json.h"
#include "device/log.h"
#include "ktv/engine/recorder.h"
#include "ktv/net/query.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_forms.h"
#include "ktv/queue/song_queue.h"
#include "ktv/records.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_commands.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/song_questions";
constexpr int kListedAtEachEnd = 50;
constexpr size_t kLongestList = kRoomCommandMost - 32;  // relayed datagrams name their phone at the end

bool CopyOut(Place at, SongEntry& song) {
  if (at == gSongs.end()) return false;
  song = *at;
  return true;
}

// Reads the entry that plays; `function` gets it with the list's lock held.
template <typename Function>
auto WithPlaying(Function function) -> decltype(function(gSongs.front())) {
  LockGuard held(gSongListCrtSec);
  Place at = PlayingEntry();
  if (at == gSongs.end()) return {};
  return function(*at);
}

// Waiting entry `number` behind the first entry; 0 is the first of them too.
Place StandBy(int number) {
  Place at = gSongs.begin();
  if (at == gSongs.end()) return at;
  while (++at != gSongs.end()) {
    if (at->bIsPlayed == CHAIN_UNPLAY && --number <= 0) break;
  }
  return at;
}

int CountSongs(int countAll) {
  int count = 0;
  for (const SongEntry& song : gSongs) count += countAll || song.bIsPlayed != CHAIN_PLAYED;
  return count;
}

std::string OrZero(const std::string& text) { return text.empty() ? "0" : text; }
bool IsTransliterated(std::string_view name) { return name.find("音译版") != std::string_view::npos; }

// Long lists are told by both their ends.
bool IsListed(int index, int total) { return index <= kListedAtEachEnd || index > total - kListedAtEachEnd; }

}  // namespace

// ---- Entries

int GetSongListAndMessage(int position, int countAll, SongEntry& song) {
  LockGuard held(gSongListCrtSec);
  return CopyOut(EntryAt(gSongs, position, countAll), song);
}

int EntryNoAt(int position, int countAll) {
  LockGuard held(gSongListCrtSec);
  Place at = EntryAt(gSongs, position, countAll);
  return at == gSongs.end() ? 0 : at->entryNo;
}

int PositionOfEntry(int entryNo, int countAll) {
  LockGuard held(gSongListCrtSec);
  int position = 0;
  for (const SongEntry& song : gSongs) {
    const bool counts = countAll || song.bIsPlayed != CHAIN_PLAYED;
    if (counts && song.entryNo == entryNo) return position;
    position += counts;
  }
  return -1;
}

int GetSongList(int position, int countAll, SongEntry& song) {
  SongEntry found;
  if (!GetSongListAndMessage(position, countAll, found)) return 0;
  if (position == 0 && found.MvFlg == SONGPLAY_DOWNLOAD) return 0;
  song = std::move(found);
  if (HasTitle(song)) song.ActorNm = song.MvUrl;
  return 1;
}

int GetMediaStatus(int position, int countAll) {
  LockGuard held(gSongListCrtSec);
  Place at = EntryAt(gSongs, position, countAll);
  return at == gSongs.end() ? -1 : at->bIsPlayed;
}

int GetSongListTotalCount(int countAll) {
  LockGuard held(gSongListCrtSec);
  return CountSongs(countAll);
}

int GetNextMedia(int number, SongEntry& song) {
  LockGuard held(gSongListCrtSec);
  return CopyOut(StandBy(number), song);
}

int GetStandByMedia(int number, SongEntry& song) {
  if (!GetNextMedia(number, song)) return 0;
  if (HasTitle(song)) song.szSongName = {song.MvUrl, Script::kChinese};
  return 1;
}

int GetMediaProperty(uint32_t id) {
  const bool isClient = gBoxType == kClientBox;
  const uint32_t justChosen = giLastTimeAppendSongID;
  const int last = !isClient || justChosen == 0 || justChosen == id ? 2 : 1;
  if (isClient && justChosen != 0 && justChosen == id) return 2;
  int property = 0;
  LockGuard held(gSongListCrtSec);
  for (const SongEntry& song : gSongs) {
    if (song.bIsPlayed == CHAIN_PLAYED && !gbNeedPlayed) continue;
    const bool isLast = &song == &gSongs.back();
    if (song.dwSongID == id) {
      if (isLast) return last;
      property = 1;
    }
    if (song.MvFlg != SONGPLAY_MEDLEY || !song.parts) continue;
    for (const SongEntry& part : *song.parts) {
      if (part.dwSongID == id) property = &part == &song.parts->back() ? last : 1;
    }
  }
  return property;
}

int GetMediaSerialNoBYMediaID(uint32_t id, std::string& serial) {
  int number = QueryStatus(Ask::kVenue, CommandText("GetSerialNoByID Media_ID:%u\r\n\r\n", id)).value;
  serial = std::to_string(number);
  return number > 0;
}

int SelectedIsHaveSong() {
  if (NowPlays(SONGPLAY_MEDLEY)) return 0;
  LockGuard held(gSongListCrtSec);
  Place at = FirstWaiting();
  return at != gSongs.end() && at->MvFlg != SONGPLAY_DOWNLOAD && at->MvFlg != SONGPLAY_MEDLEY;
}

// ---- The song that plays

std::optional<SongEntry> GetPlayingMediaNode() {
  return WithPlaying([](const SongEntry& song) { return std::optional(song); });
}

int GetPlayingMediaMoreInfo(uint32_t& id, SongName& name, uint8_t& mediaType, std::string& serial,
                            std::string& actor) {
  name = {};
  return WithPlaying([&](const SongEntry& song) {
    id = song.dwSongID;
    name = song.szSongName;
    mediaType = song.btMediaType;
    serial = song.szMediaSerialNo;
    actor = song.ActorNm;
    gnCurrentRecordUserID = std::max(song.UserID, 0);
    return 1;
  });
}

int GetPlayingMedia(uint32_t& id, SongName& name, uint8_t& mediaType) {
  std::string serial, actor;
  return GetPlayingMediaMoreInfo(id, name, mediaType, serial, actor);
}

int GetPlayingMediaAndMessage(SongEntry& song) {
  std::optional<SongEntry> playing = GetPlayingMediaNode();
  RestartRecordStatus();
  if (!playing) return 0;
  song = std::move(*playing);
  if (!song.message.empty()) KRDebugFunction(kLog, __LINE__, song.message.c_str());
  return 1;
}

int GetPlayingMediaOsd(uint32_t& id, SongName& title, SongName& second, std::string& ringId) {
  if (VenuesVideoPlays()) return 0;
  LockGuard held(gSongListCrtSec);
  for (const SongEntry& song : gSongs) {
    bool isFetched = song.MvFlg != SONGPLAY_DOWNLOAD || song.LdPt >= 100;
    if (song.bIsPlayed != CHAIN_PLAYING || !isFetched) continue;
    const bool isMedley = song.MvFlg == SONGPLAY_MEDLEY;
    id = song.dwSongID;
    title = isMedley ? SongName(song.MvUrl, Script::kChinese) : song.szSongName;
    second = isMedley ? song.szSongName : SongName(SingerName(song.ActorNm), Script::kChinese);
    ringId = song.RingID;
    return 1;
  }
  return 0;
}

int GetPlayingMediaInfoForInternet(int& serialNumber, SongEntry& song) {
  song.szSongName = {};
  return WithPlaying([&](const SongEntry& playing) {
    song = playing;
    serialNumber = atoi(playing.szMediaSerialNo.c_str());
    return 1;
  });
}

int GetPlayingMediaSerialNo(std::string& serial) {
  if (IsRecording()) {
    const Piece piece = CurrentPiece();
    if (!IsTransliterated(piece.title.text)) serial.assign(piece.serial, 0, 9);
    return 0;
  }
  return WithPlaying([&](const SongEntry& song) {
    bool isFetched = song.MvFlg != SONGPLAY_DOWNLOAD || song.LdPt >= 100;
    if (!isFetched || IsTransliterated(song.szSongName.text)) return 0;
    serial = song.szMediaSerialNo;
    return song.MvFlg;
  });
}

uint32_t GetPalyingSongMediaID() {
  return WithPlaying([](const SongEntry& song) { return song.dwSongID; });
}

int GetPlayingMediaType() {
  return WithPlaying([](const SongEntry& song) { return song.MvFlg; });
}

int GetPlayingPage(int perPage) {
  if (perPage <= 0) return 0;
  LockGuard held(gSongListCrtSec);
  int sung = 0;
  for (Place at = gSongs.begin(); at != gSongs.end() && at->bIsPlayed == CHAIN_PLAYED; ++at) ++sung;
  return sung / perPage;
}

int CurrentSongIsChuanShao() { return GetPlayingMediaType() == SONGPLAY_MEDLEY; }

int GetSongListPlayingIsMovieOrNot(uint32_t id) {
  return WithPlaying(
      [id](const SongEntry& song) { return song.MvFlg == SONGPLAY_MOVIE && song.dwSongID == id; });
}

int GetSongListPlayingIsSMMovieOrNot(const char* address) {
  if (!address) return 0;
  return WithPlaying(
      [=](const SongEntry& song) { return song.MvFlg == SONGPLAY_SMMOVIE && song.MvUrl == address; });
}

int GetSongListPlayingIsDownLoadOrNot() { return GetPlayingMediaType() == SONGPLAY_DOWNLOAD; }

// ---- Scoring and sharing

int InsertSongScoreAndGetID(uint32_t score, std::string& appId, std::string& urNmId) {
  int found = WithPlaying([&](SongEntry& song) {
    song.SScore = score;
    appId = OrZero(song.AppID);
    urNmId = OrZero(song.UrNmID);
    return 1;
  });
  if (!found) KRDebugFunction(kLog, __LINE__, "ERROR:InsertSongScoreAndGetID");
  return found;
}

int GetCurrentAndNextSongInfo(std::string& appId, std::string& urNmId, std::string& actor, std::string& name,
                              uint8_t& mediaType, int which) {
  if (which != kPlayingSong && which != kNextSong) return 0;
  SongEntry song;
  {
    LockGuard held(gSongListCrtSec);
    if (!CopyOut(which == kPlayingSong ? PlayingEntry() : FirstWaiting(), song)) {
      KRDebugFunction(kLog, __LINE__, "ERROR:GetCurrentAndNextSongInfo");
      return 0;
    }
  }
  appId = OrZero(song.AppID);
  urNmId = OrZero(song.UrNmID);
  actor = OrZero(song.ActorNm);
  name = OrZero(song.szSongName.text);
  mediaType = song.btMediaType;
  return 1;
}

// ---- Lists

namespace {

// "STBCMD: 1 PackIndex:0 Total:3 SongList:1001;1002,app,user;": as many whole songs as a datagram holds.
class UdpList {
 public:
  UdpList(int number, int total) : total_(total) {
    text_ = CommandText("STBCMD:%2d PackIndex:%d Total:%d SongList:", number, 0, total);
  }
  bool ListsNext() { return IsListed(index_++, total_) && !isFull_; }
  void Add(const std::string& item) {
    isFull_ = text_.size() + item.size() > kLongestList;
    if (!isFull_) text_ += item;
  }
  int Send() const {  // datagrams get lost
    STBSendUDPMsg(text_);
    STBSendUDPMsg(text_);
    return 1;
  }

 private:
  const int total_;
  int index_ = 0;
  bool isFull_ = false;
  std::string text_;
};

UdpList WaitingList(int number) {
  LockGuard held(gSongListCrtSec);
  UdpList list(number, CountSongs(0));
  for (const SongEntry& song : gSongs) {
    if (song.bIsPlayed == CHAIN_PLAYED || IsFilm(song) || song.MvFlg == SONGPLAY_MEDLEY) continue;
    if (!list.ListsNext()) continue;
    bool fromPhone = !song.AppID.empty() && !song.UrNmID.empty();
    list.Add(fromPhone ? CommandText("%u,%s,%s;", song.dwSongID, song.AppID.c_str(), song.UrNmID.c_str())
                       : CommandText("%u;", song.dwSongID));
  }
  return list;
}

UdpList SungList(int number) {
  LockGuard held(gSongListCrtSec);
  const int sung = CountSongs(1) - CountSongs(0);
  DebugLog(kLog, __LINE__, "nPlayedsongcount==%d\n", sung);
  UdpList list(number, sung);
  for (const SongEntry& song : gSongs) {
    if (song.bIsPlayed != CHAIN_PLAYED || !list.ListsNext()) continue;
    list.Add(
        CommandText("%u,%s,%s,%u;", song.dwSongID, song.AppID.c_str(), song.UrNmID.c_str(), song.SScore));
  }
  return list;
}

}  // namespace

int GetUnPlaySong(int number) { return WaitingList(number).Send(); }
int GetUnPlayedSong(int number) { return SungList(number).Send(); }

int GetUnPlaySongForClientSTB(int number) {
  if (gnDestroyADKtvvideo.exchange(0)) {
    KRDebugFunction(kLog, __LINE__, "当切小过场的时候，不去给从机顶盒发送已选链表 ");
    return 0;
  }
  std::vector<SongEntry> listed;
  int total = 0;
  {
    LockGuard held(gSongListCrtSec);
    total = CountSongs(0);
    int index = 0;
    for (const SongEntry& song : gSongs)
      if (song.bIsPlayed != CHAIN_PLAYED && IsListed(index++, total)) listed.push_back(song);
  }
  Json songs = Json::Array();
  for (SongEntry& song : listed) {
    if (song.MvFlg == SONGPLAY_DOWNLOAD) song.MvFlg = SONGPLAY_SONG;
    songs.Add(std::move(SongToJson(song).Set("EntryNo", song.entryNo)));
  }
  Json object = Json::Object();
  object.Set("Total", total).Set("SongList", std::move(songs));
  STBSendTCPMsg(CommandText("STBCMD:%4d PackIndex:%d Param:", number, 0) + object.PrintLinesGbk());
  return 1;
}

}  // namespace ktv
