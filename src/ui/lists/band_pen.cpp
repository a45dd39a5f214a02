#include "ui/lists/band_pen.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "device/box.h"
#include "ktv/play_state.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/window/draw_proc.h"
#include "ui/window/finger.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr uint32_t kHoldMs = 500;

enum class PenState { kIdle, kPressed, kDragging, kHeld };
struct {
  PenState state = PenState::kIdle;
  Finger finger;
  KRPoint last, moved;  // of the last event; of the last one that moved the band
  GlideDirection direction;
  bool stoppedGlide, onKeyboard;
  std::optional<uint32_t> pressed;  // command of the button under it
  KRPoint at;                       // in the page, where it was pressed
  int list;                         // what the band showed then
} pen;

bool InDragArea(const BandPen& rules, const WindowRecord& page, int x, int y) {
  return x > std::max(page.rcWindow.left, rules.left) && x < page.rcWindow.right && y > rules.top &&
         y < rules.bottom;
}

bool MayDragTo(const BandPen& rules, const WindowRecord& page, int x, int y) {
  const KRRect& all = page.rcWindow;
  return rules.dragsOn ? x > all.left && x < all.right && y > all.top && y < all.bottom
                       : InDragArea(rules, page, x, y);
}

bool OnItems(const BandPen& rules, int x, int y) {
  return x >= rules.left && y > rules.itemsTop && y < rules.itemsBottom;
}

KRPoint InPage(const BandPen& rules, const WindowRecord& page, int x, int y) {
  const int scrolled = OnItems(rules, x, y) ? rules.band().InColumn() : 0;
  return {x - page.rcWindow.left + scrolled, y - page.rcWindow.top};
}

bool IsPressable(const Hotspot& button) {
  return button.wFlags & kLive && button.wState != kDisabled && button.wState != kHeld;
}

// Not by its state: a page that is drawn again meanwhile, as at a song's start, sets that anew. In another
// list a tap would meet what the guest has not seen there.
Hotspot* Pressed(const BandPen& rules, WindowRecord& page) {
  if (!pen.pressed || pen.list != rules.band().Lists()) return nullptr;
  for (Hotspot& button : page.Hotspots())
    if (button.dwID == pen.pressed && IsPressable(button) && Hits(button, pen.at)) return &button;
  return nullptr;
}

void PressButton(const BandPen& rules, WindowRecord& page, int x, int y) {
  pen.at = InPage(rules, page, x, y);
  for (Hotspot& button : page.Hotspots()) {
    if (!IsPressable(button) || !Hits(button, pen.at)) continue;
    button.wState = kPressed;
    pen.pressed = button.dwID;
    pen.list = rules.band().Lists();
    if (!rules.press) return page.Show(&button, kShowPressed);
    rules.press(page, button, x, y);
    if (button.wState != kPressed) pen.pressed.reset();  // the page takes no command now
    return;
  }
}

void Hold(const BandPen& rules, WindowRecord& page, int x, int y) {
  Hotspot* button = Pressed(rules, page);
  if (!rules.hold || !button) return;
  pen.state = PenState::kHeld;
  if (!Hits(*button, InPage(rules, page, x, y))) return;
  const bool moves = pen.stoppedGlide || nPauseDrawThread == 1;
  if (moves) return;
  pen.pressed.reset();
  rules.hold(page, *button);
}

void BeginDrag(const BandPen& rules, WindowRecord& page) {
  pen.state = PenState::kDragging;
  Hotspot* button = Pressed(rules, page);
  pen.pressed.reset();
  if (!button) return;
  button->wState = kNormal;
  page.Show(button, kShowReleased);
}

void Drag(const BandPen& rules, WindowRecord& page, int x, int y) {
  const int distance = pen.last.x - x;
  if (!distance || !rules.band().Drag(distance)) return;
  pen.direction = distance < 0 ? kTowardsStart : kTowardsEnd;
  pen.moved = pen.last = {x, y};
  page.Show(nullptr, 0);
}

void Fling(const BandPen& rules, int direction, int speed) {
  nPauseDrawThread = 1;
  KM_SendDrawNotifyMessage(nullptr, rules.flingMessage, direction, speed);
}

bool IsBeyondEnds(const ColumnBand& band) { return band.Offset() < 0 || band.Offset() > band.MaxOffset(); }
bool IsBetweenPages(const ColumnBand& band) { return band.Shape().isPages && band.InColumn(); }

// Also after a touch that has stopped the band where it can't stay.
void EndDrag(const BandPen& rules, WindowRecord& page, const Finger& lifted) {
  const ColumnBand& band = rules.band();
  const int speed = std::abs(lifted.Speed().x);
  if (speed == 0) pen.direction = {};
  if (IsBeyondEnds(band)) return page.Show(nullptr, band.Offset() < 0 ? kShowSpringStart : kShowSpringEnd);
  if (IsBetweenPages(band)) {
    if (!pen.direction) pen.direction = band.InColumn() < 0 ? kTowardsEnd : kTowardsStart;
    return Fling(rules, pen.direction, speed);
  }
  if (!band.Shape().isPages && speed > 3) return Fling(rules, pen.direction, speed);
  page.Show(nullptr, 0);
}

// True: its command has run, or was due.
bool ReleaseButton(const BandPen& rules, WindowRecord& page, int x, int y) {
  Hotspot* button = Pressed(rules, page);
  if (!button) return false;
  button->wState = kNormal;
  const bool hit = Hits(*button, InPage(rules, page, x, y));
  const bool isTap = hit && (pen.state == PenState::kIdle || pen.state == PenState::kPressed);
  if (isTap || !hit) page.Show(button, kShowReleased);
  if (!isTap) return false;
  nPauseDrawThread = 0;
  page.HandleLBtnUp(button->dwID);
  return true;
}

}  // namespace

uint64_t BandRecordOf(const BandPen& rules, const WindowRecord& page, const Hotspot& button) {
  const KRRect& place = button.rcHotspot;
  const int x = page.rcWindow.left + (place.left + place.right) / 2,
            y = page.rcWindow.top + (place.top + place.bottom) / 2;
  return OnItems(rules, x, y) ? uint64_t(rules.band().Lists()) : 0;
}

void BandLBtnDown(const BandPen& rules, WindowRecord& page, uint32_t tick, int x, int y) {
  pen = {};
  pen.stoppedGlide = nPauseDrawThread == 1;
  EndMotions();  // one that has not begun yet would pull the band from under the finger
  if (PageHasKeyboard() && OnPageKeyboard(x, y)) {
    pen.onKeyboard = true;
    KeyBoardLButtonDown(tick, x, y);
    return;
  }
  if (InDragArea(rules, page, x, y)) {
    pen.state = PenState::kPressed;
    pen.finger.Press(tick, {x, y});
    pen.last = pen.moved = {x, y};
  }
  gnDownLoadingMsgIsShow = 0;
  if (rules.beforePress) rules.beforePress(page);
  ColumnBand& band = rules.band();
  if (IsBetweenPages(band)) {
    if (OnItems(rules, x, y)) return;  // between two pages nobody means a song
    band.Scroll(0);
  }
  PressButton(rules, page, x, y);
}

void BandMouseMove(const BandPen& rules, WindowRecord& page, uint32_t tick, int x, int y) {
  if (pen.onKeyboard) {
    if (GetCurrentShowType() == KEYBOARD_HANDWRITE) KeyBoardMouseMove(tick, x, y);
    return;
  }
  const int range = gnRecgRange;
  const Finger::Does does = pen.finger.Move(tick, {x, y}, 3 * range - 1);
  if (!MayDragTo(rules, page, x, y)) {
    pen.last = pen.moved = {x, y};
    return;
  }
  if (pen.state == PenState::kIdle || does == Finger::kIsLate) return;
  if (pen.state == PenState::kPressed && does == Finger::kRests) {
    if (tick - pen.finger.Since() > kHoldMs) Hold(rules, page, x, y);
    pen.last.y = y;  // a drag that begins now covers the whole way from where the pen went down
    return;
  }
  if (std::abs(pen.moved.x - x) + std::abs(pen.moved.y - y) < range) {
    pen.last = {x, y};
    return;
  }
  if (pen.state == PenState::kPressed && page.lDBTotal > 0) BeginDrag(rules, page);
  if (pen.state == PenState::kDragging) Drag(rules, page, x, y);
}

void BandLBtnUp(const BandPen& rules, WindowRecord& page, uint32_t tick, int x, int y) {
  const ColumnBand& band = rules.band();
  if (pen.onKeyboard) {
    KeyBoardLButtonUp(tick, x, y);
  } else {
    const bool hasRun = ReleaseButton(rules, page, x, y);
    const bool isLeft = hasRun && (gpCurTopMenu || !band.IsOn(gpCurClientView));
    if ((!hasRun && pen.state == PenState::kDragging) ||
        (!isLeft && (IsBeyondEnds(band) || IsBetweenPages(band))))
      EndDrag(rules, page, pen.finger.Lift({x, y}));
  }
  pen = {};
}

}  // namespace ktv
