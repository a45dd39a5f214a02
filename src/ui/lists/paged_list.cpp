/*
 * Runs flat pages of records from a constant description. SetUpPagedList files the description
 * under the view's dwIndex and fills the slots a page leaves empty; the functions here find it
 * again through ListOf. Draw lets the page count its records, corrects lCurData, gives the buttons
 * their states and then paints. A touch goes from Press through Move to Release, which ends in a
 * tap, a page turn or the page put back. Its state is one variable for all views, cleared by a new
 * press and by set-up.
 */
#include "ui/lists/paged_list.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "device/clock.h"
#include "device/command_line.h"
#include "ui/window/buttons.h"
#include "ui/window/draw_proc.h"
#include "ui/window/finger.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/glide.h"
#include "ui/window/motion/page_slides.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

std::vector<const PagedList*> lists(kClientViews);

const PagedList& ListOf(const WindowRecord& view) { return *lists[view.dwIndex]; }

// ---- Keys

struct KeyUse {
  const ListKey* key = nullptr;  // null: none, or that of an empty cell
  int index = 0;
};

const ListKey* FindKey(const WindowRecord& view, uint32_t id) {
  const auto keys = ListOf(view).keys;
  const auto key = std::ranges::find_if(keys, [id](const ListKey& one) { return (id & one.mask) == one.id; });
  return key == keys.end() ? nullptr : &*key;
}

// The low four bits of an id less one are the place on the page. With five records to a page, on
// page 2, id 0x35002 matches a key of 0x35000, has place 1 and gives index 11. A place beyond the
// records shown gives no key, and thereby a hidden button.
KeyUse KeyOf(const WindowRecord& view, uint32_t id) {
  const ListKey* key = FindKey(view, id);
  const int place = int(id & 0xF) - 1;
  if (!key || !key->isOfRecord) return {key, place};
  const Pager pager = PagerOf(view);
  return place >= 0 && place < pager.Shown() ? KeyUse{key, pager.First() + place} : KeyUse{};
}

// When a record goes, others come to the places behind it.
uint64_t RecordOf(const WindowRecord& view, const Hotspot& button) {
  const KeyUse use = KeyOf(view, button.dwID);
  if (!use.key || !use.key->isOfRecord) return 0;
  // With takes at 2, 40 records and index 11 this is 0x20028000C, and a change in one of the three
  // gives another number. Total and index + 1 have to stay below 65536 to keep to their own bits.
  return uint64_t(view.takes) << 32 | uint64_t(view.lDBTotal) << 16 | uint64_t(use.index + 1);
}

bool Counts(const WindowRecord& view, uint32_t id) {
  const ListKey* key = FindKey(view, id);
  return key && (key->counts || key->run == TurnToPreviousPage || key->run == TurnToNextPage);
}

KeyLook LookOf(const WindowRecord& view, const KeyUse& use) {
  return !use.key ? KeyLook::kHidden : use.key->look ? use.key->look(view, use.index) : KeyLook::kLive;
}

void SetKeys(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    // kIdle ends up as kNormal: it looks live, and only Press and RunKey, which ask for kLive,
    // tell the two apart.
    const KeyLook look = LookOf(view, KeyOf(view, button.dwID));
    SetLiveIf(button, look != KeyLook::kHidden,
              look == KeyLook::kGreyed    ? kDisabled
              : look == KeyLook::kCurrent ? kHeld
                                          : kNormal);
  }
}

int RunKey(WindowRecord& view, uint32_t id) {
  const KeyUse use = KeyOf(view, id);
  // Asked again at the release, since records may have gone since the press. An emptied cell has a
  // null key, which LookOf calls hidden, so the key is not touched then.
  if (LookOf(view, use) == KeyLook::kLive && use.key->run) use.key->run(view, use.index);
  return 1;
}

// KeyOf reads the place from the low four bits of the id less one. So firstId has to end in 1, as
// 0x35001 does, and a page can have 15 cells at most: a sixteenth would read as place -1.
void AddCellButtons(HotspotList& buttons, const PagedList& list) {
  const CellButtons& cells = list.cells;
  // Unsigned, so an id below firstId wraps to a huge number and fails the same comparison.
  const auto isCell = [&](const Hotspot& button) {
    return button.dwID - cells.firstId < uint32_t(list.perPage);
  };
  std::erase_if(buttons, isCell);
  const int width = cells.first.right - cells.first.left, height = cells.first.bottom - cells.first.top;
  const Picture frames = OwnPicture(CreateCompatibleDCEx(ghDC, width, 2 * height));
  if (const KRImage* picture = gpPngPic[cells.picture]; picture && frames)
    KRFillBoxWithPng(frames.get(), 0, 0, picture->mWidth, picture->mHeight, picture);
  for (int place = 0; place < list.perPage; ++place) {
    const int x = cells.first.left + place % cells.columns * cells.pitch.x;
    const int y = cells.first.top + place / cells.columns * cells.pitch.y;
    buttons.push_back({.dwID = cells.firstId + uint32_t(place),
                       .byAttribute = 1,
                       .wFlags = kLive | kStateFrame | kPressedFrame,
                       .hBitmap = frames,
                       .rcHotspot = {x, y, x + width, y + height},
                       .pPolygon = {}});
  }
}

// ---- Drawing

void DrawCounter(Canvas& canvas, const Pager& pager) {
  constexpr int kLeft = 584, kWidth = 111, kSize = 16;
  // Padded to nine characters up to page 9999, so the slash stays in its place. Nine characters of
  // 8 pixels are 72 wide, which puts the text 19 pixels right of kLeft; cut at twelve it takes 96
  // and still fits into kWidth.
  const std::string text = CommandText("%4d/%-4d", pager.page + 1, pager.Pages()).substr(0, 12);
  canvas.Write(kLeft + (kWidth - int(text.size()) * kSize / 2) / 2, 553, text,
               {LanguageFont(1), kSize, 0xFF969A9C}, kLeft + kWidth);
}

void DrawContent(const WindowRecord& view, HDC to) {
  const PagedList& list = ListOf(view);
  const Pager pager = PagerOf(view);
  Canvas canvas(to);
  if (list.DrawPage) list.DrawPage(view, canvas, to);
  for (int place = 0; list.DrawCell && place < pager.Shown(); ++place)
    list.DrawCell(view, canvas, place, pager.First() + place);
  if (list.hasCounter ? list.hasCounter(view) : pager.count > 0) DrawCounter(canvas, pager);
}

// Not for the screen's layer, and with the buttons as they stand.
void PaintAside(WindowRecord& view, HDC to) {
  ShowNoBGModuleHotspot(to, view);
  DrawContent(view, to);
}

int Draw(WindowRecord& view, int target) {
  const PagedList& list = ListOf(view);
  const bool wasThere = PagerOf(view).Has(0);  // a shorter list keeps its page as far as it reaches
  if (list.Count) list.Count(view);
  // If the page was there before the count, the last one takes its place: page 4 of 25 records by
  // five becomes page 3 when 18 remain. A negative lCurData means the last page too, any other
  // goes to the first. An empty list gets page 0.
  if (!PagerOf(view).Has(0))
    view.lCurData = wasThere || view.lCurData < 0 ? std::max(PagerOf(view).Pages() - 1, 0) : 0;
  SetKeys(view);
  if (target == kButtonsOnly) return 0;
  if (target == kNextPage || target == kPreviousPage) {
    PaintAside(view, PageContext(target));
  } else {
    DrawContent(view, BeginFlatPage(view));
    if (list.hasPath) gNavigationView.Draw();
  }
  return 1;
}

// ---- Pages that move

bool HasNeighbour(const WindowRecord& view, int step) {
  return ListOf(view).pen == ListPen::kRolls || PagerOf(view).Has(step);
}

// Drawn when it comes into sight: pop-ups use the same contexts. Beyond the ends it is empty.
void DrawNeighbour(WindowRecord& view, int step) {
  if (!HasNeighbour(view, step)) return ClearArea(PageContext(step), view.rcWindow);
  // The page's callbacks read lCurData, so it names the neighbour while that is drawn. The same
  // Draw sets the buttons for the neighbour's records, hence the second call with the old page.
  const int page = std::exchange(view.lCurData, PagerOf(view).Around(step));
  view.Draw(step);
  view.lCurData = page;
  view.Draw(kButtonsOnly);
}

TwoPages Beside(const KRRect& area, int step) {
  const int x = area.left, y = area.top, w = area.right - x, h = area.bottom - y;
  return {ghScrMemDC1, ghScrWithOutBGMemDC, x, y, w, h, PageContext(step), x, y, w, h};
}

void Turn(WindowRecord& view, int step) {
  if (!HasNeighbour(view, step)) return;
  view.lCurData = PagerOf(view).Around(step);
  RefreshFlatPage(view);
}

void SlideTo(WindowRecord& view, int step) {
  constexpr int kHead = 70, kFoot = 60;
  const KRRect& page = view.rcWindow;
  if (!HasNeighbour(view, step)) return;
  DrawNeighbour(view, step);
  const TwoPages pages = Beside({page.left, page.top + kHead, page.right, page.bottom - kFoot}, step);
  step == kNextPage ? KM_LEFTTORIGHTORCLIENTVIEW(pages) : KM_RIGHTTOLEFTORCLIENTVIEW(pages);
  Turn(view, step);
}

// ---- The pen

struct Gesture {
  Finger finger;
  int offset = 0;  // of the page as it is shown
  int beside = 0;  // which neighbour has been drawn
};
Gesture gesture;

int Along(const PagedList& list, KRPoint way) { return list.pen == ListPen::kRolls ? way.y : way.x; }

void ShowMoved(WindowRecord& view, int offset) {
  const PagedList& list = ListOf(view);
  if (offset == 0) return;
  const int side = offset < 0 ? kNextPage : kPreviousPage;
  // Drawn once for a side, and again when the pull passes over to the other, rather than at each
  // move.
  if (std::exchange(gesture.beside, side) != side) DrawNeighbour(view, side);
  gesture.offset = HasNeighbour(view, side) ? offset : std::clamp(offset, -kOverscroll, kOverscroll);
  const TwoPages pages = Beside(list.strip, side);
  list.pen == ListPen::kRolls ? MoveFlatPageUpright(pages, gesture.offset)
                              : KM_MOVEPAGE_CLIENTVIEW(pages, gesture.offset);
}

// From -200 to -1280 the way is 1080; by twenties that would be 54 frames, so the limit of 15
// holds and each moves 72 pixels. Below 20 pixels frames is 0 and the loop with its division is
// not entered. If the drawing lock is taken the motion is left out, and EndSwipe goes on all the
// same.
void GlideTo(WindowRecord& view, int goal) {
  constexpr int kMostFrames = 15, kLeastStep = 20, kFrameMs = 20;
  TryLockGuard drawing(gDrawDCMutex);
  const int start = gesture.offset, frames = std::min(std::abs(goal - start) / kLeastStep, kMostFrames);
  for (int frame = 1; drawing && frame <= frames; ++frame) {
    ShowMoved(view, start + (goal - start) * frame / frames);
    SleepMs(kFrameMs);
  }
}

// The last motion decides, not the side to which the page was pulled.
void EndSwipe(WindowRecord& view, int speed) {
  const PagedList& list = ListOf(view);
  const int step = speed < 0 ? kNextPage : kPreviousPage;
  const TwoPages pages = Beside(list.strip, step);
  const bool turns = HasNeighbour(view, step);
  // A goal on the other side of 0 makes ShowMoved draw that neighbour on the way. Without a
  // neighbour the page glides back to 0.
  GlideTo(view, turns ? -step * (list.pen == ListPen::kRolls ? pages.h : pages.w) : 0);
  turns ? Turn(view, step) : view.Show();
}

void CancelTap(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    if (button.wState != kPressed) continue;
    button.wState = kNormal;
    view.Show(&button, kShowReleased);
  }
}

void Hold(WindowRecord& view, uint32_t tick, int x, int y) {
  constexpr uint32_t kLongPressMs = 600;
  const Hotspot* button = ButtonAt(view, x, y);
  if (tick - gesture.finger.Since() <= kLongPressMs || !button || button->wState != kPressed) return;
  // Cleared before the key runs, so later moves of this touch end at the first line of Move.
  gesture = {};
  ReleaseButtonAt(view, x, y);
}

void Press(WindowRecord& view, uint32_t tick, int x, int y) {
  const PagedList& list = ListOf(view);
  gesture = {};
  // The gesture is already cleared here, so a touch that begins during a motion cannot become a
  // drag.
  if (SomethingMoves()) return;
  if (list.pen != ListPen::kTaps && KRPtInRect(&list.grip, {x, y})) gesture.finger.Press(tick, {x, y});
  const Hotspot* button = ButtonAt(view, x, y);
  if (button && LookOf(view, KeyOf(view, button->dwID)) == KeyLook::kLive) PressButtonAt(view, x, y);
}

void Move(WindowRecord& view, uint32_t tick, int x, int y) {
  if (!gesture.finger.IsDown()) return;
  const PagedList& list = ListOf(view);
  const Finger::Does does = gesture.finger.Move(tick, {x, y}, 3 * gnRecgRange - 1);
  if (does == Finger::kIsLate) return;
  if (list.pen == ListPen::kHolds) {
    if (does == Finger::kRests) return Hold(view, tick, x, y);
    // A drag ends the long press for good, but a list of one page keeps the tap, so an unsteady
    // finger can still press the key.
    gesture = {};
    if (PagerOf(view).Pages() > 1) CancelTap(view);
  } else if (does != Finger::kRests) {
    CancelTap(view);
    // ShowMoved takes the whole offset and not a step, so a move skipped because the lock is taken
    // is made up by the next one.
    if (TryLockGuard drawing(gDrawDCMutex); drawing) ShowMoved(view, Along(list, gesture.finger.Way()));
  }
}

void Release(WindowRecord& view, uint32_t, int x, int y) {
  const Finger finger = gesture.finger.Lift({x, y});
  const int speed = Along(ListOf(view), finger.Speed());
  if (!finger.Drags())
    ReleaseButtonAt(view, x, y);
  else if (speed == 0)
    view.Show();  // the page stays
  else
    EndSwipe(view, speed);
}

KeyLook GreyedAtEnd(const WindowRecord& view, int step) {
  const Pager pager = PagerOf(view);
  return pager.Pages() <= 1 ? KeyLook::kHidden : pager.Has(step) ? KeyLook::kLive : KeyLook::kGreyed;
}

}  // namespace

void TurnToPreviousPage(WindowRecord& view, int) { Turn(view, kPreviousPage); }
void TurnToNextPage(WindowRecord& view, int) { Turn(view, kNextPage); }
KeyLook LiveWithRecords(const WindowRecord& view, int) { return LiveIf(view.lDBTotal > 0); }
KeyLook GreyedOnFirstPage(const WindowRecord& view, int) { return GreyedAtEnd(view, kPreviousPage); }
KeyLook GreyedOnLastPage(const WindowRecord& view, int) { return GreyedAtEnd(view, kNextPage); }

void ShowPagedList(WindowRecord& view, Hotspot* button, int32_t code) {
  constexpr int32_t kSlideToPrevious = 20, kSlideToNext = 21;
  if (!button) {
    const int32_t how = code & 0xFFFF;
    if (how == kSlideToPrevious || how == kSlideToNext)
      return SlideTo(view, how == kSlideToNext ? kNextPage : kPreviousPage);
    return ShowFlatPage(view, nullptr, code);
  }
  if (!(button->wFlags & kPressedFrame)) return;
  PaintAside(view, ghScrMemDC1);  // texts lie over the buttons
  // The whole page is painted in memory, for DrawPage and DrawCell know no parts, but the button's
  // place alone goes to ghDC.
  LayOver(ghDC, ghScrMemDC1, ghScrMemBackgroundDC, PlaceOf(view, button->rcHotspot));
}

void SetUpPagedList(WindowRecord& view, const PagedList& list, const WindowSlots& own) {
  lists[view.dwIndex] = &list;
  ForgetPage(view);
  view.lPageSize = list.perPage;
  gesture = {};
  WindowSlots slots = own;
  if (!slots.LBtnDown) slots.LBtnDown = Press;
  if (!slots.MouseMove) slots.MouseMove = Move;
  if (!slots.LBtnUp) slots.LBtnUp = Release;
  if (!slots.HandleLBtnUp) slots.HandleLBtnUp = RunKey;
  if (!slots.Draw) slots.Draw = Draw;
  if (!slots.Show) slots.Show = ShowPagedList;
  if (!slots.Press) slots.Press = ClientViewPressShell;
  // These two are set whatever `own` holds, as they depend on the list's keys.
  slots.RecordOf = RecordOf;
  slots.Counts = Counts;
  SetUpFlatPage(view, {.background = list.background}, slots);
  view.pHotspot = std::make_shared<HotspotList>(view.Hotspots());
  for (Hotspot& button : *view.pHotspot) button.wState = kNormal;
  if (list.cells.firstId) AddCellButtons(*view.pHotspot, list);
}

}  // namespace ktv
