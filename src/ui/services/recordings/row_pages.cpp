/*
 * Joins a page's hotspots, whose commands count rows on the screen, to a band of columns that
 * scrolls over the records. StartRowPage measures the band and gives it a painter, which draws a
 * column's buttons and then its rows; RecordOf and UpdateRowButtons translate between screen rows
 * and records whenever the band has moved. DrawRowFrame composes a frame from the pressed mark,
 * the band and the page's surroundings. ShowRowPage sets pressedRow, which PutPressedRow reads in
 * later frames.
 */
#include "ui/services/recordings/row_pages.h"

#include "gfx3d/image.h"
#include "gfx3d/object.h"
#include "ui/lists/list_frame.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr int kColumnsOnScreen = 2, kPageTop = 80;
SharedInt pressedRow{0};  // on the screen, from 1; 0: none

// Gives 0 for a kind outside page.rowKinds and for a number beyond the two columns: with 4 rows, 8
// is the last that counts. Callers take 0 as "no row", so they subtract 1 only after testing for
// it.
int RowNumber(const RowPage& page, uint32_t command) {
  const bool isRow =
      std::find(page.rowKinds.begin(), page.rowKinds.end(), KindOf(command)) != page.rowKinds.end();
  const int number = int(command & 15), rows = page.band().Shape().rows;
  return isRow && number <= kColumnsOnScreen * rows ? number : 0;
}

// Rounds up, so that a part-filled column counts: 9 records in 4 rows make (9 + 3) / 4 = 3.
int Columns(const RowPage& page, int records) {
  const int rows = page.band().Shape().rows;
  return (records + rows - 1) / rows;
}

// The buttons of a column's rows, as they stand in the first one on the screen.
void PaintButtons(const RowPage& page, const HotspotList& buttons, int total, HDC to, int column) {
  const BandShape& shape = page.band().Shape();
  for (const Hotspot& button : buttons) {
    const int row = RowNumber(page, button.dwID);
    // Only the first column's buttons serve as patterns; those of the second would paint the same
    // places twice.
    if (row < 1 || row > shape.rows || !button.hBitmap) continue;
    // The record follows from the column being painted, not from the scroll position: column 2,
    // row 3 of 4 is record 2 * 4 + 3 - 1 = 10.
    const int record = column * shape.rows + row - 1;
    if (record >= total) continue;
    const ButtonLook look = page.look(button.dwID, record, total);
    if (!look.live) continue;
    const KRRect& place = button.rcHotspot;
    const int width = place.right - place.left, height = place.bottom - place.top;
    // Hotspots are measured from kPageTop, the band from the top of the screen: a button at 90 in
    // a band at 164 lands at 90 + 80 - 164 = 6. The bitmap holds its states one below the other,
    // so the frame number times the height finds the right one.
    KRBitBlt(to, place.left - shape.left, place.top + kPageTop - shape.top, width, height,
             button.hBitmap.get(), 0, FrameOf(button, look.state) * height);
  }
}

// Into the picture of its column.
void DrawRowButton(const RowPage& page, const Hotspot& button, int state) {
  const BandShape& shape = page.band().Shape();
  // Needs a row button, as ShowRowPage ensures. With 4 rows, button 6 gives (6 - 1) / 4 = 1, the
  // second column, and x then loses one pitch to become relative to that column's picture.
  const int column = (RowNumber(page, button.dwID) - 1) / shape.rows;
  const KRRect& place = button.rcHotspot;
  const int width = place.right - place.left, height = place.bottom - place.top;
  const int x = place.left - shape.left - column * shape.pitch, y = place.top + kPageTop - shape.top;
  const bool isInside = x >= 0 && y >= 0 && x + width <= shape.width && y + height <= shape.height;
  GFX3D_Image* picture = gh3DImage[page.band().SlotOf(column)];
  if (!isInside || !picture || !button.hBitmap) return;
  GFX3D_Image_Update_New(picture, x, y, button.hBitmap.get(), 0, FrameOf(button, state) * height, width,
                         height, 0);
}

void PutPressedRow(const RowPage& page) {
  // With nothing pressed this is -1 and no mark is drawn. Pressed row 6 of 4 rows becomes 5: 5 / 4
  // = 1 column to the right and 5 % 4 = 1 row down.
  const int row = pressedRow - 1, rows = page.band().Shape().rows;
  GFX3D_Object* mark = gh3DObject[page.pressedSlot];
  const GFX3D_Image* picture = gh3DImage[page.pressedSlot];
  if (row < 0 || !mark || !picture) return;
  const KRRect& place = page.pressedPlace;
  const int width = place.right - place.left, height = place.bottom - place.top;
  const KRPoint at = {place.left + row / rows * page.band().Shape().pitch,
                      place.top + row % rows * page.rowHeight};
  GFX3D_Object_Move(mark, 0, float(at.x), float(at.y), 0);
  // The scale is a ratio to the picture's own size, so one picture fits whatever pressedPlace the
  // page names.
  GFX3D_Object_Scale(mark, 0, float(width) / float(picture->rect.w), float(height) / float(picture->rect.h),
                     1);
  GFX3D_Object_Rotate(mark, 0, 0, 0, 0);
  GFX3D_Object_Fade(mark, 0, 1);
  GFX3D_Object_Draw3D(mark);
}

}  // namespace

void ShowRowsAgain(WindowRecord& view) {
  view.Draw();
  view.Show();
}

int RecordOf(const RowPage& page, uint32_t command) {
  const int row = RowNumber(page, command);
  // First() counts columns: with column 3 leftmost and 4 rows, button 2 belongs to record 3 * 4 +
  // 2 - 1 = 13.
  return row ? page.band().First() * page.band().Shape().rows + row - 1 : -1;
}

void UpdateRowButtons(const RowPage& page, WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    const int record = RecordOf(page, button.dwID);
    // Buttons of no row have record -1, which is not past the end, so the page's look decides
    // about them too.
    const bool isPast = record >= view.lDBTotal;
    const ButtonLook look = isPast ? kHidden : page.look(button.dwID, record, view.lDBTotal);
    button.wFlags = look.live ? button.wFlags | kLive : button.wFlags & ~kLive;
    button.wState = look.state;
  }
}

void TurnRowPages(const RowPage& page, WindowRecord& view, int direction) {
  page.band().Scroll(direction * kColumnsOnScreen);
  UpdateRowButtons(page, view);
  DrawRowCounter(page);
  view.Show();
}

void StartRowPage(const RowPage& page, WindowRecord& view, RowPainter paint, void (*turned)(),
                  SharedInt& maxOffset) {
  const int columns = Columns(page, view.lDBTotal), total = view.lDBTotal;
  // Two columns are on the screen at rest, so 5 columns of pitch 640 scroll by at most 3 * 640 =
  // 1920, and one or two columns not at all.
  maxOffset = std::max(0, columns - kColumnsOnScreen) * page.band().Shape().pitch;
  view.Hotspots();
  // The total is copied and stays as it was at the start, while page is held by reference and must
  // outlive the painter.
  auto paintColumn = [&page, buttons = view.pHotspot, paint = std::move(paint), total](HDC to, int column) {
    const BandShape& shape = page.band().Shape();
    PaintButtons(page, *buttons, total, to, column);
    // The last column may be short: of 9 records in 4 rows, column 2 paints only record 8.
    for (int row = 0; row < shape.rows && column * shape.rows + row < total; ++row)
      paint(to, row, column * shape.rows + row);
  };
  page.band().Start(view, {.columns = columns, .onScreen = kColumnsOnScreen, .paint = std::move(paintColumn)},
                    turned);
}

// ---- Drawing

void UploadPart(int slot, const KRRect& place) {
  GFX3D_Image_Update(gh3DImage[slot], ghScrWithOutBGMemDC, place.left, place.top, place.right - place.left,
                     place.bottom - place.top);
}

void DrawRowCounter(const RowPage& page) {
  const WindowRecord* view = gpCurClientView;
  if (!page.band().IsOn(view)) return;
  const int columns = Columns(page, view->lDBTotal);
  // A counter page is two columns. With 5 columns there are 3 pages; column 3 leftmost gives (3 +
  // 1) / 2 + 1 = 3, so an odd first column counts as the later page.
  DrawPageCounter((page.band().First() + 1) / 2 + 1, (columns + 1) / 2);
}

void DrawRowPage(const RowPage& page, WindowRecord& view) {
  UpdateRowButtons(page, view);
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  page.draw(view);
  DrawRowCounter(page);
  page.band().RepaintAll();
}

void DrawRowFrame(const RowPage& page, float shift, float opacity, float depth, bool present) {
  FrameLock frame;
  BeginListFrame();
  // Comes before the band, so that the mark lies under the rows.
  PutPressedRow(page);
  page.band().Draw(shift, opacity, depth);
  page.put(shift, opacity, depth);
  if (present) ShowListFrame();
}

void ShowRowPage(const RowPage& page, WindowRecord& view, Hotspot* button, int32_t code,
                 ViewEffectFunc effect, ViewDefaultShowFunc atRest) {
  if (button) {
    const bool isDown = (code & 0xff00) == kShowPressed;
    const int row = RowNumber(page, button->dwID), state = isDown ? int(kPressed) : int(button->wState);
    // Releasing a button, or pressing one outside the rows, clears the mark; the frame drawn by
    // atRest then shows the change.
    pressedRow = isDown ? row : 0;
    row ? DrawRowButton(page, *button, state) : page.drawButton(view, *button, state);
    return atRest();
  }
  // A call without a button concerns the whole page, so no row stays marked.
  pressedRow = 0;
  switch (code & 0xffff) {
    case kShowSpringEnd:
    case kShowSpringStart:
      return page.band().SpringBack();
    case kKeepShowing:
      return ShowUnderPopUp(view);
    case kShowWhole:
      ClientViewInitEffects(effect, atRest);
      break;
  }
  atRest();
}

}  // namespace ktv
