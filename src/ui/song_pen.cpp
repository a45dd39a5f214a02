// The pen on a song page: buttons and songs are pressed, a rested pen previews a song, the band is dragged
// and flung.

#include <cstdlib>

#include "device/log.h"
#include "ktv/play_state.h"
#include "ui/draw_proc.h"
#include "ui/glide.h"
#include "ui/offsets.h"
#include "ui/page_keyboard.h"
#include "ui/song_band.h"
#include "ui/song_menus.h"
#include "ui/song_page.h"
#include "widget/messages.h"

namespace ktv {

CellPress gCellPress;
// While this is 1, PressButton lets the pen press Back and Home alone.
SharedInt gnTreathIsInUpdata{0};

namespace {

constexpr uint32_t kHoldMs = 500;

// kIdle also covers a pen that went down outside the drag area: its button can still be tapped,
// but nothing is dragged or held. kHeld lasts until the pen lifts: neither a drag nor a tap
// follows it.
enum class PenState { kIdle, kPressed, kDragging, kHeld };
struct {
  PenState state = PenState::kIdle;
  uint32_t downTick, moveTick;
  KRPoint down, last, moved;  // pressed; of the last event; of the last one that moved the band
  int speed;                  // of the last moves, positive to the right
  GlideDirection direction;
  bool stoppedGlide, onKeyboard;
} pen;

// Where buttons move with the band. It ends 30 pixels above the end of the drag area, so a drag
// may also begin a little below the songs.
bool OnBand(const WindowRecord& view, int y) {
  return y > view.rcWindow.top + 20 && y < view.rcWindow.bottom - 90;
}

bool InDragArea(const WindowRecord& view, int x, int y) {
  const KRRect& window = view.rcWindow;
  return x > window.left && x < window.right && y > window.top + 20 && y < window.bottom - 60;
}

// Hotspots keep the places they have when gnMoveOffset is 0. On the band the offset is added to
// the pen's place; elsewhere the buttons stand still and it must be left out.
bool HitsButton(const WindowRecord& view, const Hotspot& button, int x, int y) {
  const int scrolled = OnBand(view, y) ? int(gnMoveOffset) : 0;
  return Hits(button, {x - view.rcWindow.left + scrolled, y - view.rcWindow.top});
}

Hotspot* Pressed(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots())
    if (button.wFlags & kLive && button.wState == kPressed) return &button;
  return nullptr;
}

// Beside the song, inside the screen: under it in the upper part of the list, else over it.
void PlaceWholeName(const WindowRecord& view, const Hotspot& cell, int x, int y) {
  constexpr int kWidth = 409, kHeight = 136;
  const int left = cell.rcHotspot.left - gnMoveOffset, top = cell.rcHotspot.top + view.rcWindow.top;
  SongNamePlace& place = gSongNameTopMenuInfo;
  place = {};
  place.arrowOnTop = y < 320;
  place.top = place.arrowOnTop ? top + 42 : top - kHeight;
  place.arrowOffset = 29;
  if (x > kWidth) {
    place.left = left - 157;
    // 871 + 409 = 1280: the box then ends exactly at that edge.
    if (place.left + kWidth > 1280) place.left = 871;
    place.arrowOffset = place.arrowOnTop ? 356 : 365;
  } else {
    place.left = x <= 261 ? 20 : left + 10;
  }
}

void PressCell(WindowRecord& view, Hotspot& button, CellPlace cell, int x, int y) {
  gCellPress.inside = {x - view.rcWindow.left + gnMoveOffset - button.rcHotspot.left,
                       y - view.rcWindow.top - button.rcHotspot.top};
  const KRRect corner = WholeNameButton();
  SongListPtr songs = SongsOfPage();
  const bool onCorner = KRPtInRect(&corner, gCellPress.inside) && songs && songs->Has(cell.song);
  // The corner counts only if LayOutName had to cut the name; otherwise this is an ordinary press
  // on the cell.
  if (onCorner) {
    const SongCell song = songs->Cell(cell.song);
    gCellPress.onWholeName = LayOutName(song).cut;
  }
  if (gCellPress.onWholeName) PlaceWholeName(view, button, x, y);
  view.Show(&button, gCellPress.onWholeName ? kShowCellCorner : kShowPressed);
}

void PressButton(WindowRecord& view, int x, int y) {
  for (Hotspot& button : view.Hotspots()) {
    if (!(button.wFlags & kLive) || button.wState == kDisabled || !HitsButton(view, button, x, y)) continue;
    const uint32_t kind = button.dwID & kSongButtonClass;
    if (gnTreathIsInUpdata == 1 && kind != kBack && kind != kHome) return;
    button.wState = kPressed;
    if (CellPlace cell = CellOf(button.dwID)) return PressCell(view, button, cell, x, y);
    return view.Show(&button, kShowPressed);
  }
}

// The pen has rested on a song: it is previewed.
void Hold(WindowRecord& view, int x, int y) {
  // Set before the checks: even where there is nothing to preview, lifting the pen must no longer
  // count as a tap or begin a glide.
  pen.state = PenState::kHeld;
  Hotspot* button = Pressed(view);
  if (!button || !CellOf(button->dwID) || !HitsButton(view, *button, x, y)) return;
  // Released here, so that ReleaseButton finds no pressed button when the pen lifts and the song's
  // own command does not run as well.
  button->wState = kNormal;
  if (pen.stoppedGlide || nPauseDrawThread == 1) return;
  view.HandleLBtnUp((button->dwID & 0xffff0) | kPreviewSong);
}

void Drag(WindowRecord& view, int x, int y) {
  const int distance = pen.last.x - x;
  if (!distance || !DragSongBand(distance)) return;
  pen.direction = distance < 0 ? kTowardsStart : kTowardsEnd;
  pen.moved = pen.last = {x, y};
  view.Show(nullptr, 0);
}

void EndDrag(WindowRecord& view) {
  // Fast enough: the draw thread is told the last direction and the speed and moves the band on;
  // nPauseDrawThread = 1 tells the next pen down that a glide is under way. Otherwise the band
  // stays, or springs back if it was pulled past an end.
  if (std::abs(pen.speed) > 3) {
    nPauseDrawThread = 1;
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_SONGMOVE, pen.direction, std::abs(pen.speed));
  } else {
    view.Show(nullptr, gnSongOffset < 0                 ? kShowSpringStart
                       : gnSongOffset > gnSongMaxOffset ? kShowSpringEnd
                                                        : 0);
  }
}

// True: its command has run, or was due.
bool ReleaseButton(WindowRecord& view, int x, int y) {
  // Lifted outside the button, the pen drops the press without a command. False lets
  // NewSongViewLBtnUp finish a drag that began on this button.
  Hotspot* button = Pressed(view);
  if (!button) return false;
  button->wState = kNormal;
  const bool hit = HitsButton(view, *button, x, y);
  const bool isTap = hit && (pen.state == PenState::kIdle || pen.state == PenState::kPressed);
  if (isTap || !hit) view.Show(button, kShowReleased);
  if (!isTap) return false;
  nPauseDrawThread = 0;
  view.HandleLBtnUp(button->dwID);
  return true;
}

}  // namespace

void NewSongViewLBtnDown(WindowRecord& view, uint32_t tick, int x, int y) {
  pen = {};
  gCellPress = {};
  // Noted before the glide is stopped: a press that halts a glide must not preview the song it
  // happens to land on.
  pen.stoppedGlide = nPauseDrawThread == 1;
  if (pen.stoppedGlide) StopDrawThread();
  if (PageHasKeyboard() && OnPageKeyboard(x, y)) {
    pen.onKeyboard = true;
    KeyBoardLButtonDown(tick, x, y);
    return;
  }
  if (InDragArea(view, x, y)) {
    pen.state = PenState::kPressed;
    pen.downTick = pen.moveTick = tick;
    pen.down = pen.last = pen.moved = {x, y};
  }
  gnDownLoadingMsgIsShow = 0;
  UpdateSongButtons(view);
  PressButton(view, x, y);
}

void NewSongViewMouseMove(WindowRecord& view, uint32_t tick, int x, int y) {
  if (pen.onKeyboard) {
    if (GetCurrentShowType() == KEYBOARD_HANDWRITE) KeyBoardMouseMove(tick, x, y);
    return;
  }
  if (!InDragArea(view, x, y)) {
    // Outside the area the reference points follow the pen, so coming back in does not make the
    // band jump.
    pen.last = pen.moved = {x, y};
    return;
  }
  if (pen.state == PenState::kIdle) return;
  const int dx = x - pen.last.x;
  // The new step counts in full and the older speed by half: 10 and then 6 to the right give 6 +
  // 10 / 2 = 11.
  pen.speed = std::abs(dx) + std::abs(pen.speed) / 2;
  if (dx < 0) pen.speed = -pen.speed;
  pen.moveTick = tick;

  const int range = gnRecgRange;
  // Until the pen strays three ranges from where it went down, this is a press. Resting is noticed
  // at the first move event after kHoldMs, not by a timer.
  if (pen.state == PenState::kPressed && std::abs(x - pen.down.x) < 3 * range &&
      std::abs(y - pen.down.y) < 3 * range) {
    if (tick - pen.downTick > kHoldMs) Hold(view, x, y);
    pen.last.y = y;  // a drag that begins now covers the whole way from where the pen went down
    return;
  }
  if (std::abs(pen.moved.x - x) + std::abs(pen.moved.y - y) < range) {
    pen.last = {x, y};
    return;
  }
  // An empty page has nothing to drag; the state stays kPressed.
  if (pen.state == PenState::kPressed && view.lDBTotal > 0) pen.state = PenState::kDragging;
  if (pen.state == PenState::kDragging) Drag(view, x, y);
}

void NewSongViewLBtnUp(WindowRecord& view, uint32_t tick, int x, int y) {
  if (pen.onKeyboard)
    KeyBoardLButtonUp(tick, x, y);
  else if (!ReleaseButton(view, x, y) && pen.state == PenState::kDragging)
    EndDrag(view);
  // Cleared last: ReleaseButton and EndDrag still need the state, direction and speed.
  pen = {};
  gCellPress = {};
}

}  // namespace ktv
