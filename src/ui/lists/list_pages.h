// Pop-ups with pages of rows that follow the pen up and down: how a page is dragged, thrown and comes back,
// and how rows of the selected songs vanish and move.
#pragma once

#include <atomic>
#include <cstdint>

#include "ui/window/finger.h"
#include "ui/window/motion/page_slides.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/window.h"

namespace ktv {

// ---- Pages

void KM_MOVEPAGE_SELECTED(const TwoPages& pages, int offset);  // one frame of a drag
void KM_UPTOBOTTOM_SELECTED(const TwoPages& pages);            // the first page comes down over the second
void KM_BOTTOMTOUP_SELECTED(const TwoPages& pages);            // the second page comes up

// ---- Rows of the selected songs; y counts from the pop-up's top

void SongSelectedViewSinglePageDelShow(HDC newPage, HDC oldPage, HDC work, int y);
void SongSelectedViewSinglePageInsertShow(HDC oldPage, HDC work, int y);
// The lifted row, 1 to 5, at the pen. ghScrMemDC6 has its picture in the row where it was lifted.
void KRDragMediaForSelectedView(KRPoint pen, int row, int liftedFrom);
// The same row pulled out of the list, to the left: its place stays empty.
void KM_DragDeleteMediaForSelectedSinglePageView(HDC page, HDC work, KRPoint pen, int row);

// ---- The pen on such a list

struct ListPenRules {
  KRRect grip;  // where a drag can begin, borders excluded
  KRRect band;  // what moves
  int lowest;   // a drag follows the pen down to here
  void (*beforeDrag)(WindowRecord& menu) = nullptr;
  void (*hold)(WindowRecord& menu, uint32_t sinceDown, int x, int y) = nullptr;  // the pen rests
  void (*dragRow)(WindowRecord& menu, int x, int y) = nullptr;                   // in state kPenDragsRow
};

enum ListPenState : int {
  kPenIgnored = -1,  // pressed beside the list while the draw thread was busy
  kPenIdle = 0,
  kPenDown = 1,
  kPenDownWhileBusy = 2,
  kPenDragsPage = 3,
  kPenDragsRow = 7,
  kPenRested = 10,  // pressed while busy, and stayed
  kPenJumped = 13,  // has just asked the film to jump
};

// Each pop-up has its own.
class PagesPen {
 public:
  std::atomic<ListPenState> state{kPenIdle};

  bool Press(const ListPenRules& rules, uint32_t tick, int x, int y);  // false: busy
  void Move(WindowRecord& menu, const ListPenRules& rules, uint32_t tick, int x, int y);
  void Release(WindowRecord& menu, const ListPenRules& rules, int x, int y);
  void Reset();
  KRPoint Pressed() const { return touch_.finger.Pressed(); }

 private:
  struct Touch {
    Finger finger;
    KRPoint counted;
    uint32_t lastTick;
    int time;  // of the last moves, smoothed
    int moves, nearPress;
    int direction;  // 1: towards the next page, -1: the one before
  };

  double Speed() const;  // pixels a millisecond
  TwoPages Dragged(const KRRect& band) const;
  void DragPage(const ListPenRules& rules, int y);
  void FlickPage(WindowRecord& menu, const KRRect& band);  // the page goes on in the finger's direction
  int ThrowClass(int distanceX) const;                     // how many bursts of pages a throw turns
  void PostThrow(int x) const;

  Touch touch_ = {};
};

int PagesOf(const WindowRecord& menu);  // at least 1
// They form a ring: whoever turns beyond the last comes to the first. A list that grows shorter keeps its
// page as far as it still reaches: a bin may lie under the finger.
void TakeCount(WindowRecord& menu, int rows);

// ---- Draw messages: a list that was thrown while the draw thread was busy
void ThrowList(intptr_t speed, intptr_t distance);   // DRAWMSG_SELECTMOVE
void SettleList(intptr_t speed, intptr_t distance);  // DrawMSG_SELECTTRUEPAGE: runs after it
void ResumeList(intptr_t, intptr_t);                 // DRAWMSG_SELECTRESUME

}  // namespace ktv
