// The venue's handwriting recogniser.
//
// A question is the block below, for lists the candidates of all characters, and the points of a new
// character. The answer is such a block, and the songs or singers that it found.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "device/worker.h"
#include "widget/window_ids.h"

namespace ktv {

struct HandWritePoint {
  int16_t x, y;  // in the window; -1, 0 ends a stroke, -1, -1 the character
};
static_assert(sizeof(HandWritePoint) == 4);
constexpr size_t kMostPoints = 5120;  // of a character

struct StandbyWord {
  char candidates[28];
  int32_t index;  // the one that the guest chose, -1 none
};
static_assert(sizeof(StandbyWord) == 32);

struct TabletRequest {
  char szInput[19];  // what was written so far; in the answer the new text, or the new character
  uint8_t bMark;
  char szCandidate[24];  // best first
  int32_t nSearchType;
  int32_t nCount;                                             // bytes that follow: of points, of records
  int32_t nNotSearch;                                         // 1: only recognise
  int32_t nEditIndex;                                         // character that is corrected, -1 none
  int32_t nIsNewSong, nLength, nTypeID, nReserved, nActorID;  // the page's filter
};
static_assert(sizeof(TabletRequest) == 80);

enum class TabletTask { kNewCharacter, kCandidates, kSearchAgain };

struct TabletQuestion {
  TabletTask task = TabletTask::kNewCharacter;
  std::string text = {};
  int corrects = -1;
  bool forList = false;  // the page lists what is found; else the text is only written
  bool search = false;
  std::vector<StandbyWord> characters = {};
  std::vector<HandWritePoint> points = {};
  // Filled by AddPageFilter
  uint32_t page = 0;
  int isNewSong = 0, length = 0, type = 0, singer = 0;
  bool ForSingers() const { return (page & 0xfff00000) == MODULE_CLIENTVIEW_ACTORSELVIEW; }
};
void AddPageFilter(TabletQuestion& question);  // of the current page

struct TabletAnswer {
  std::string text, candidates;
  std::vector<char> records;
};

std::string TabletRequestBytes(const TabletQuestion& question);
// Up to ten seconds for the block and five more for the records. Nothing: it failed, or the worker is to
// stop.
std::optional<TabletAnswer> GetTabletData(const TabletQuestion& question, const Worker& worker);

// The songs or singers of an answer become the current page's list. False: there are none.
bool ListTabletRecords(const TabletQuestion& question, const TabletAnswer& answer);

}  // namespace ktv
