// The pen on a song page: a pressed song shows it, its corner offers the whole name, a rested pen previews
// it.

#include "ui/lists/band_pen.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/songs/pages/song_band.h"
#include "ui/songs/pages/song_page.h"
#include "ui/window/draw_proc.h"

namespace ktv {

CellPress gCellPress;
SharedInt gnTreathIsInUpdata{0};

namespace {

// Beside the song, inside the screen: under it in the upper part of the list, else over it.
void PlaceWholeName(const WindowRecord& view, const Hotspot& cell, int x, int y) {
  constexpr int kWidth = 409, kHeight = 136;
  // The hot spots keep the cells where they stand at rest, so what the band is scrolled within its
  // column is taken off to get the place where the song is seen.
  const int left = cell.rcHotspot.left - SongBand().InColumn(), top = cell.rcHotspot.top + view.rcWindow.top;
  SongNamePlace& place = gSongNameTopMenuInfo;
  place = {};
  place.arrowOnTop = y < 320;
  place.top = place.arrowOnTop ? top + 42 : top - kHeight;
  place.arrowOffset = 29;
  // A pen far enough right sets the pop-up back by 157, held inside 1280: a left edge of 1100
  // gives 943, but 943 + 409 = 1352 is too far, so it goes to 871.
  if (x > kWidth) {
    place.left = left - 157;
    if (place.left + kWidth > 1280) place.left = 871;
    place.arrowOffset = place.arrowOnTop ? 356 : 365;
  } else {
    place.left = x <= 261 ? 20 : left + 10;
  }
}

void PressCell(WindowRecord& view, Hotspot& button, CellPlace cell, int x, int y) {
  // The scrolled part is added because the hot spot stays at rest: in a window at 0, x 200 with
  // 100 scrolled and a cell at 40 gives 260 inside the cell.
  gCellPress.inside = {x - view.rcWindow.left + SongBand().InColumn() - button.rcHotspot.left,
                       y - view.rcWindow.top - button.rcHotspot.top};
  const KRRect corner = WholeNameButton();
  SongListPtr songs = SongsOfPage();
  const bool onCorner = KRPtInRect(&corner, gCellPress.inside) && songs && songs->Has(cell.song);
  // The corner counts just where the name is cut; otherwise onWholeName keeps the false that
  // LBtnDown gave it and the press is a plain one.
  if (onCorner) {
    const SongCell song = songs->Cell(cell.song);
    gCellPress.onWholeName = LayOutName(song).cut;
  }
  if (gCellPress.onWholeName) PlaceWholeName(view, button, x, y);
  view.Show(&button, gCellPress.onWholeName ? kShowCellCorner : kShowPressed);
}

void Press(WindowRecord& view, Hotspot& button, int x, int y) {
  const uint32_t kind = button.dwID & kSongButtonClass;
  // A cell's command has bits above the button number, so it equals neither of the two and is
  // refused here as well.
  if (gnTreathIsInUpdata == 1 && kind != kBack && kind != kHome) {
    button.wState = kNormal;
    return;
  }
  if (CellPlace cell = CellOf(button.dwID)) return PressCell(view, button, cell, x, y);
  view.Show(&button, kShowPressed);
}

// The pen has rested on a song: it is previewed.
void Hold(WindowRecord& view, Hotspot& button) {
  if (!CellOf(button.dwID)) return;
  button.wState = kNormal;
  // The lowest digit is exchanged, tap for preview, and the cell's number stays: 0x11351003
  // becomes 0x51001.
  view.HandleLBtnUp((button.dwID & 0xffff0) | kPreviewSong);
}

constexpr BandPen kPen = {.band = SongBand,
                          .top = 100,
                          .bottom = 550,
                          .itemsTop = 100,
                          .itemsBottom = 520,
                          .flingMessage = DRAWMSG_SONGMOVE,
                          .beforePress = UpdateSongButtons,
                          .press = Press,
                          .hold = Hold};

}  // namespace

void NewSongViewLBtnDown(WindowRecord& view, uint32_t tick, int x, int y) {
  // Has to come before the band's code, since Press may fill it from there.
  gCellPress = {};
  BandLBtnDown(kPen, view, tick, x, y);
}

void NewSongViewMouseMove(WindowRecord& view, uint32_t tick, int x, int y) {
  BandMouseMove(kPen, view, tick, x, y);
}

void NewSongViewLBtnUp(WindowRecord& view, uint32_t tick, int x, int y) {
  BandLBtnUp(kPen, view, tick, x, y);
  // Cleared last, so that whatever the release sets off can still read where the pen went down.
  gCellPress = {};
}

uint64_t NewSongViewRecordOf(const WindowRecord& view, const Hotspot& button) {
  return BandRecordOf(kPen, view, button);
}

}  // namespace ktv
