// A flat page that shows its records so many at a time. The page says what its keys are and how one record
// looks; paging, the counter, the pen and pressed looks come from here.
//
//   constexpr ListKey kKeys[] = {kPreviousPageKey, kNextPageKey, {0x3000, GoBack},
//                                {.id = 0x35000, .run = Choose, .isOfRecord = true}};
//   constexpr PagedList kList = {.perPage = 5, .keys = kKeys, .DrawCell = DrawRow};
//   void TypesCreate(WindowRecord& view) { SetUpPagedList(view, kList, {.Initialize = AskServer}); }
//
// lDBTotal is the number of records, wherever the page keeps them; lCurData is the page, from 0.
#pragma once

#include <cstdint>
#include <span>

#include "ui/lists/flat_page.h"
#include "ui/window/canvas.h"
#include "ui/window/window.h"

namespace ktv {

// Also by itself, for a second list on the same page.
struct Pager {
  int count = 0, perPage = 1, page = 0;

  int Pages() const { return (count + perPage - 1) / perPage; }
  int First() const { return page * perPage; }
  int Shown() const { return count - First() < perPage ? count - First() : perPage; }
  bool Has(int step) const { return page + step >= 0 && page + step < Pages(); }
  int Around(int step) const { return count > 0 ? (page + step + Pages()) % Pages() : 0; }  // as in a ring
};
inline Pager PagerOf(const WindowRecord& view) { return {view.lDBTotal, view.lPageSize, view.lCurData}; }

// ---- Keys. Buttons of the skin that no key names are hidden.

enum class KeyLook { kHidden, kLive, kGreyed, kCurrent, kIdle /* looks live, but is not pressed */ };
constexpr KeyLook LiveIf(bool isThere) { return isThere ? KeyLook::kLive : KeyLook::kHidden; }

// `index` is the low four bits of a button's id less one, counted on from the page's first record in keys of
// records.
struct ListKey {
  uint32_t id;
  void (*run)(WindowRecord&, int index) = nullptr;
  KeyLook (*look)(const WindowRecord&, int index) = nullptr;  // null: live
  bool isOfRecord = false;                                    // one in each cell; hidden in empty ones
  uint32_t mask = 0xFF000;                                    // the bits of the id that matter
  bool counts = false;  // each tap, however quick: plus and minus, letters. Page keys do so anyway
};

void TurnToPreviousPage(WindowRecord& view, int = 0);  // both stop at the ends
void TurnToNextPage(WindowRecord& view, int = 0);
KeyLook LiveWithRecords(const WindowRecord& view, int);
KeyLook GreyedOnFirstPage(const WindowRecord& view, int);  // both are hidden where there is one page
KeyLook GreyedOnLastPage(const WindowRecord& view, int);
constexpr ListKey kPreviousPageKey = {0x1000, TurnToPreviousPage, LiveWithRecords};
constexpr ListKey kNextPageKey = {0x2000, TurnToNextPage, LiveWithRecords};

// ---- The list

// Buttons that the skin lacks: one for each cell, row by row.
struct CellButtons {
  uint32_t firstId = 0;  // 0: none
  int picture = 0;       // of gpPngPic: the plain frame above the pressed one
  KRRect first = {};     // in the page
  int columns = 1;
  KRPoint pitch = {};
};

enum class ListPen {
  kTaps,
  kHolds,   // a long press runs the key; on a list of several pages a drag cancels the tap
  kSwipes,  // pages follow the finger sideways, and spring back at the ends
  kRolls    // up and down; the first page follows the last
};

struct PagedList {
  int perPage = 1;
  std::span<const ListKey> keys;
  CellButtons cells = {};
  // Before every Draw: lDBTotal of records that change under the page. A page beyond the last becomes the
  // first.
  void (*Count)(WindowRecord&) = nullptr;
  void (*DrawPage)(const WindowRecord&, Canvas&, HDC) = nullptr;  // what belongs to no record
  void (*DrawCell)(const WindowRecord&, Canvas&, int place, int index) = nullptr;
  bool (*hasCounter)(const WindowRecord&) = nullptr;  // null: whenever there are records
  bool hasPath = false;                               // gNavigationView is drawn
  PageBackground background = PageBackground::kOfModule;
  ListPen pen = ListPen::kHolds;
  KRRect grip = {0, 100, 1280, 585};  // on the screen: where a long press or a drag can begin
  KRRect strip = {};                  // what moves with the finger
};

// In Create. The page gets buttons of its own, copies of its skin's. Of `own` a page needs Initialize,
// and Destroy as a flat page has it; whatever else it sets replaces the list's. `list` outlives the page.
void SetUpPagedList(WindowRecord& view, const PagedList& list, const WindowSlots& own);
void ShowPagedList(WindowRecord& view, Hotspot* button, int32_t code);  // its Show

}  // namespace ktv
