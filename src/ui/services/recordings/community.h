// What the pages of the recording community share: its records, lists that arrive piece by piece, photos, the
// four tabs, and how a work is played.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <type_traits>
#include <vector>

#include "device/clock.h"
#include "device/gbk.h"
#include "ktv/net/query.h"
#include "ui/lists/row_page.h"
#include "ui/window/window.h"

namespace ktv {

// ---- As the community server sends them

struct [[gnu::packed]] MasterRecord {
  int32_t nMasterID;  // 0 or below: has no photo
  char szMasterName[28];
  char szPhotoFile[32];
};
static_assert(sizeof(MasterRecord) == 64);

struct [[gnu::packed]] KWorkRecord {
  int32_t nUserID;
  char unused1[20];
  int32_t nSongID;
  char szSongFileName[64];
  char szSerialNo[12];
  int32_t nLanguageID;
  char unused2[4];
  int32_t nListenNum, nFlowerNum;
  char unused3[32];
  int32_t SongUploadSource;  // 1 a room's box, else a phone
};
static_assert(sizeof(KWorkRecord) == 156);

struct [[gnu::packed]] SquareSongRecord {
  int32_t nUserID;
  char szUserName[20];
  int32_t nSongID;
  char szSongFileName[64];
  char szSerialNo[12];
  int32_t nLanguageID;
  char unused1[20];
  int32_t nListenNum, nFlowerNum, nShitsNum;
  char unused2[4];
  char szSongCoverUrl[32];
};
static_assert(sizeof(SquareSongRecord) == 176);

std::string TitleOfWork(std::string_view file);  // without what stands before the song, and its extension
int FontOfLanguage(int language, int sizeClass);

// ---- Lists

// Bits 12 to 19 of a command are the button's kind; those of rows carry the row on the screen, from 1, below.
constexpr uint32_t KindOf(uint32_t command) { return command & 0xff000; }
template <uint32_t... rowKinds>
int PlaceAmongKinds(uint32_t command) {
  return ((KindOf(command) == rowKinds) || ...) ? int(command & 15) : 0;
}

// Its records arrive in pieces, on several threads. Those still to come are zero.
template <typename Record>
class GrowingList {
 public:
  // `count` records from place `start` (from 1) on; backwards: those before it, 1 being the end of the list.
  using Source = std::function<Answer<Record>(int start, int count, bool backwards)>;

  GrowingList(int total, Source ask)
      : records_(size_t(std::clamp(total, 0, kMost))), isThere_(records_.size()), ask_(std::move(ask)) {}

  int Size() const { return int(records_.size()); }
  Record At(int index) const {
    std::lock_guard held(lock_);
    return index >= 0 && index < Size() ? records_[size_t(index)] : Record{};
  }
  bool Lacks(int index) const {
    std::lock_guard held(lock_);
    return index >= 0 && index < Size() && !isThere_[size_t(index)];
  }
  template <typename Change>
  void Update(int index, Change change) {
    std::lock_guard held(lock_);
    if (index >= 0 && index < Size()) change(records_[size_t(index)]);
  }
  void Put(int index, std::span<const Record> some) {
    std::lock_guard held(lock_);
    for (const Record& record : some) {
      if (index >= Size()) return;
      isThere_[size_t(index)] = true;
      records_[size_t(index++)] = record;
    }
  }

  // The next piece that is missing, from both ends in turn. False: all are there, or can't be had now.
  bool LoadNext(int piece, void (*came)() = nullptr) {
    const int from = Missing(piece, fromEnd_ = !fromEnd_);
    if (from < 0) return false;
    const int count = std::min(piece, Size() - from);
    const int start = !fromEnd_ ? from + 1 : from + count == Size() ? 1 : from + count + 1;
    for (int attempt = 0; attempt < 3; ++attempt) {
      if (attempt) SleepMs(200);
      const Answer<Record> some = ask_(start, count, fromEnd_);
      if (int(some.size()) != count) continue;
      Put(from, some.records());
      if (came) came();
      return true;
    }
    std::lock_guard held(lock_);
    failed_.insert(from);
    return true;
  }
  void TryAgain() {  // what could not be had
    std::lock_guard held(lock_);
    failed_.clear();
  }

 private:
  static constexpr int kMost = 100000;

  int Missing(int piece, bool fromEnd) const {
    std::lock_guard held(lock_);
    const int pieces = (Size() + piece - 1) / piece;
    for (int n = 0; n < pieces; ++n) {
      const int from = (fromEnd ? pieces - 1 - n : n) * piece, to = std::min(from + piece, Size());
      const bool isThere = std::all_of(isThere_.begin() + from, isThere_.begin() + to, std::identity());
      if (!isThere && !failed_.count(from)) return from;
    }
    return -1;
  }

  mutable std::mutex lock_;
  std::vector<Record> records_;
  std::vector<bool> isThere_;
  std::set<int> failed_;
  const Source ask_;
  bool fromEnd_ = true;  // of the loading thread
};

// ---- Photos: those of several records come with one answer

class PhotoAlbum {
 public:
  struct Kind {
    const char* command;
    int places;  // photos in one question
    int side;    // of a photo, in pixels
  };
  PhotoAlbum(const Kind& kind, std::vector<std::string> files) : kind_(kind), files_(std::move(files)) {}

  Picture Get(int index);  // null: none, or still to come: then FetchWanted brings it
  bool FetchWanted();      // one answer's worth; false: none came. What failed is wanted with the next Get

 private:
  std::optional<int> NextWanted();
  std::vector<Picture> Fetch(int page) const;  // none: the service has failed

  const Kind kind_;
  const std::vector<std::string> files_;  // empty: none
  std::mutex lock_;
  std::map<int, std::vector<Picture>> pages_;
  std::vector<int> wanted_, order_;  // order_: of coming; the oldest go first
};
std::string PhotoFile(int user, std::string_view file);  // as the picture service names it; empty: none

template <typename Song>
std::vector<std::string> CoverFiles(std::span<const Song> songs) {
  std::vector<std::string> files;
  for (const Song& song : songs) files.push_back(PhotoFile(song.nUserID, gbk::Field(song.szSongCoverUrl)));
  return files;
}

void PaintCover(HDC to, int y, const Picture& cover);  // of a contest song; null: the usual one
void PutPlayingMark(HDC to, int x, int y);             // beside what guests listen to

// After something came for a page that is already shown: it paints its columns again.
void ShowLatecomers(ColumnBand& band);

// A cover loader's work: what is wanted of the list that is shown now.
template <typename List>
void FetchCovers(const SharedList<List>& shown, ColumnBand& band) {
  for (auto list = shown.Get(); list && list->covers.FetchWanted(); list = shown.Get()) ShowLatecomers(band);
}

// ---- The four tabs: hottest and newest songs, masters of this venue and of all

constexpr uint32_t kTabKind = 0x21000;
void AddTabs(HotspotList& buttons);
void InitSquareSongHotSpot(WindowRecord& view);  // tabs side by side, with those of an activity
void DrawTabs();                                 // from ghScrWithOutBGMemDC, for the frame
void PutTabs(float shift, float opacity, float depth);
bool IsChosenTab(uint32_t command);
// The tabs, the lower edge and the line that tells where the guest is: all of it, and one button.
void DrawAroundCommunity(WindowRecord& view);
void DrawCommunityButton(const WindowRecord& view, const Hotspot& button, int state);
void OpenTab(int tab);                      // 1 to 4, another than the one that is open
void OpenCommunitySearch();                 // among the masters on their page, else among the contest songs
void PlaceSearchCross(WindowRecord& view);  // behind the word
void ListAgain(WindowRecord& view);         // by tab and search word

// The masters wait behind the other pages of the community, as they were left.
struct StayInCommunity {  // while one of its pages makes room for another
  StayInCommunity();
  ~StayInCommunity();
  StayInCommunity(const StayInCommunity&) = delete;
  StayInCommunity& operator=(const StayInCommunity&) = delete;
};
void LeaveCommunity();  // in the Destroy of those pages
bool MastersAreKept();
void ReturnToMasters();  // opens them when they are gone
void ForgetContestSongs();

// ---- Playing

struct Work {
  int32_t user, song;
  std::string serial, file;
  int32_t language;
  bool isFromPhone = false;
  bool isInContest = false;  // on the page of a contest, not on that of its singer
};
std::string PathOfWork(int user, int song);  // address of its sound; empty: not to be had

// Plays it in place of the song; a second time ends it. `counted` adds the listen that the server has
// counted.
void PlayWork(WindowRecord& view, const Work& work, const std::function<void()>& counted);
void StopWork(WindowRecord& view);
bool IsWorkPlaying(int song);

// The same for one of a list, which counts its listens.
template <typename Record>
bool IsPlayingIn(const GrowingList<Record>& works, int record) {
  return IsWorkPlaying(works.At(record).nSongID);
}
template <typename Record>
void PlayFrom(WindowRecord& view, GrowingList<Record>& works, int record) {
  if (record < 0 || record >= works.Size()) return;
  const Record song = works.At(record);
  Work work = {song.nUserID, song.nSongID, std::string(gbk::Field(song.szSerialNo)),
               std::string(gbk::Field(song.szSongFileName)), song.nLanguageID};
  if constexpr (std::is_same_v<Record, KWorkRecord>)
    work.isFromPhone = song.SongUploadSource != 1;
  else
    work.isInContest = true;
  PlayWork(view, work, [&] { works.Update(record, [](Record& counted) { ++counted.nListenNum; }); });
}

// The pages share their skin, in which a work's row and a contest song's flower are of one kind.
constexpr bool IsOfContest(uint32_t command) { return command >> 24 == 0x66; }

}  // namespace ktv
