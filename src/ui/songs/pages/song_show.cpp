// How a song page is drawn: the buttons around the band into the pictures of the page's lower edge, the songs
// into the band's columns.

#include <algorithm>

#include "gfx3d/object.h"
#include "ktv/score_state.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/band_pen.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/navigation_bar.h"
#include "ui/songs/pages/song_band.h"
#include "ui/songs/pages/song_kinds.h"
#include "ui/songs/pages/song_module.h"
#include "ui/songs/pages/song_page.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr uint16_t kLiveWithFrame = kLive | kStateFrame;

// A singer's page does not go by its navigation text but by the handwriting and the kept filter;
// the other pages with keyboards have a filter to drop as soon as that text is not empty.
bool CanDropFilter(const WindowRecord& view) {
  const SongKind& kind = KindOf(view);
  if (!kind.keyboards) return false;
  if (kind.id != kSingerSongsPage) return view.czNavigation[0] != 0;
  return szHandWriteMsg[0] || (ActorPage.bKeep && ActorPage.HasFilter());
}

// The second byte of the code is the action, the lowest one the state to draw. A cell is part of
// the band, so it is not painted as a button: the song frame is drawn with the cell marked, or
// without a mark on release. The whole-name code 0x4000 thus marks the cell too.
void ShowButton(WindowRecord& view, Hotspot& button, int32_t code) {
  const int action = code & 0xff00;
  if (CellOf(button.dwID)) return ShowSongFrame(action == kShowReleased ? nullptr : &button);
  DrawEdgeButton(view, button, action == kShowPressed ? kPressed : code & 0xff);
  ShowSongFrame(nullptr);
}

}  // namespace

// Works out place, liveness and state of the buttons anew from the page's globals, before a press
// and before drawing. A state set elsewhere, such as pressed, is overwritten here.
void UpdateSongButtons(WindowRecord& view) {
  const bool hasModule = gnViewSongFirstPageModuleState != 0;
  // Whole columns that the list has moved on. With a module the list starts at -4, so when song 0
  // stands first, (0 + 4) / 4 gives one column pitch.
  const int scrolled = (FirstSongOnScreen() - gnViewSongFirstPageCurDate) / kSongRows * kColumnPitch;
  for (Hotspot& button : view.Hotspots()) {
    auto place = [&](int left, int right) {
      button.rcHotspot.left = left;
      button.rcHotspot.right = right;
    };
    bool usable = false;
    button.wFlags |= kLive;
    switch (button.dwID & kSongButtonClass) {
      case kPageBack:
      case kPageForward:
        usable = view.lDBTotal > 0;
        break;
      case kBack:
        usable = true;
        break;
      case kSpelling:
        button.wFlags &= ~kLive;
        break;
      case kModuleBody:
        // The module lies on the band and its buttons have to travel with it. Body and unfold
        // button work while it is folded, the fold button while it is unfolded.
        place(40 - scrolled, 400 - scrolled);
        usable = hasModule && !nInfoModuleState;
        break;
      case kUnfoldModule:
        place(346 - scrolled, 406 - scrolled);
        usable = hasModule && !nInfoModuleState;
        break;
      case kFoldModule:
        place(346 - scrolled, 406 - scrolled);
        usable = hasModule && nInfoModuleState;
        break;
      case kDropFilter:
        // Stands behind the navigation text and moves with its length: a length of 200 puts it at
        // 314 to 356.
        place(gnViewNavigationLength + 114, gnViewNavigationLength + 156);
        usable = CanDropFilter(view);
        break;
      case kHome:
        usable = KindOf(view).hasHome;
        if (!usable) button.wFlags &= ~kLive;
        break;
      default:
        // The column left of the screen gives negative songs at the start of the list, and the
        // last column may lie behind its end; such cells are disabled.
        if (CellPlace cell = CellOf(button.dwID)) usable = cell.song >= 0 && cell.song < view.lDBTotal;
    }
    button.wState = usable ? kNormal : kDisabled;
  }
}

int NewSongViewDraw(WindowRecord& view, int mode) {
  // Comes first because the buttons are drawn below by the states set here.
  UpdateSongButtons(view);
  if (mode == kButtonsOnly) return 0;
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  if (view.czNavigation[0]) {
    Canvas(ghScrWithOutBGMemDC).Write(30, 551, "筛选条件", {LanguageFont(1), 20, 0xffd2d2d2}, 114);
  }
  // The buttons and the caption have to be in the memory picture by now, or the upload would go
  // without them.
  UploadEdge();
  gNavigationView.Draw(mode);
  if (PageHasKeyboard()) KeyBoardDraw();
  DrawViewPageCount();
  SongBand().RepaintAll();
  return 0;
}

void NewSongViewShow(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button) return ShowButton(view, *button, code);
  switch (code & 0xffff) {
    case kShowSpringEnd:
    case kShowSpringStart:
      SongBand().SpringBack();
      break;
    case kKeepShowing:
      ShowUnderPopUp(view);
      break;
    case kShowWhole:
      // The module's pictures are exchanged first, then the frame is drawn with them.
      RotateSongModulePictures();
      [[fallthrough]];
    default:
      ShowSongFrame(nullptr);
  }
}

void NewSongViewIdlePro(WindowRecord&, int copy) {
  // Held until the return, so that drawing and the optional copy of the display belong to the same
  // frame.
  FrameLock frame;
  DrawSongFrame(nullptr);
  if (copy) GFX3D_GetDisplay();
}

// Cells lie where the band stands at rest; the pen's place is shifted by what it is scrolled.
void InitViewSongHotspot(WindowRecord& view) {
  HotspotList& buttons = view.Hotspots();
  auto add = [&](uint32_t command, KRRect place) {
    Hotspot button;
    button.dwID = command;
    button.byAttribute = 1;
    button.wFlags = kLiveWithFrame;
    button.rcHotspot = place;
    buttons.push_back(std::move(button));
  };
  auto cell = [&](uint32_t first, int number, int column) {
    // Columns are filled from top to bottom: number 5 in column 1 stands in row 1, one pitch right
    // of 40.
    const int row = number % kSongRows, left = 40 + column * kColumnPitch, top = 50 + row * kSongRowHeight;
    add(first + 0x1000 * number, {left, top, left + kColumnPitch, top + 70});
  };
  // One column more on either side of the screen, so that songs can be pressed that a half
  // scrolled band brings into view. The digits 4, 5 and 6 tell left, middle and right, and the
  // last digit 3 is the tap.
  for (int i = 0; i < kSongRows; ++i) cell(0x11341003, i, -1);
  for (int i = 0; i < kSongsOnPage; ++i) cell(0x11351003, i, i / kSongRows);
  for (int i = 0; i < kSongRows; ++i) cell(0x11361003, i, kSongColumns);
  add(0x11305000, {40, 155, 400, 450});
  add(0x11306000, {346, 105, 406, 155});
  add(0x11307000, {346, 390, 406, 440});
}

// Undoes the numbering of InitViewSongHotspot: 0x11356003 has kind 5 and number 6 - 1 = 5, hence
// column 1, row 1 and the fifth song after the first on the screen. The song is not checked
// against the list; callers have to do that.
CellPlace CellOf(uint32_t command) {
  const uint32_t kind = command >> 16 & 15;
  const int number = int(command >> 12 & 15) - 1;
  if (number < 0 || kind < 4 || kind > 6) return {};
  CellPlace cell;
  cell.row = number % kSongRows;
  cell.column = kind == 4 ? -1 : kind == 5 ? number / kSongRows : kSongColumns;
  cell.song = FirstSongOnScreen() + cell.column * kSongRows + cell.row;
  return cell;
}

}  // namespace ktv
