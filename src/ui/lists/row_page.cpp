/*
 * Shows records as rows in columns that slide on a ColumnBand, two of them on the screen.
 * StartRowPage sets up the band with a painter, such as that of ColumnsOfRows; DrawRowPage brings
 * the buttons and surroundings up to date, and DrawRowFrame puts a frame together. ShowRowPage
 * draws a changed row button straight into the picture of its column and keeps a pressed row in
 * pressedRow for the light. Rows on the screen count from 1, down the first column and then the
 * second; records count from 0 through the whole list.
 */
#include "ui/lists/row_page.h"

#include <algorithm>

#include "gfx3d/image.h"
#include "gfx3d/object.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr int kColumnsOnScreen = 2, kPageTop = 80;
SharedInt pressedRow{0};  // on the screen, from 1; 0: none

// A place past the two columns counts as no row: with 4 rows in a column, 8 is the last and 9
// gives 0.
int RowNumber(const RowPage& page, uint32_t command) {
  const int place = page.placeOf(command);
  return place <= kColumnsOnScreen * page.band().Shape().rows ? place : 0;
}

int Columns(const RowPage& page, int records) {
  const int rows = page.band().Shape().rows;
  return (records + rows - 1) / rows;
}

// The buttons of a column's rows, as they stand in the first one on the screen.
void PaintButtons(const RowPage& page, const HotspotList& buttons, int total, HDC to, int column) {
  const BandShape& shape = page.band().Shape();
  // The first column's buttons are the pattern for whichever column is painted, so those of the
  // second are passed over. In column 3 of 4 rows, row 2 is record 3 * 4 + 1 = 13.
  for (const Hotspot& button : buttons) {
    const int row = RowNumber(page, button.dwID);
    if (row < 1 || row > shape.rows || !button.hBitmap) continue;
    const int record = column * shape.rows + row - 1;
    if (record >= total) continue;
    const ButtonLook look = page.look(button.dwID, record, total);
    if (!look.live) continue;
    const KRRect& place = button.rcHotspot;
    const int width = place.right - place.left, height = place.bottom - place.top;
    KRBitBlt(to, place.left - shape.left, place.top + kPageTop - shape.top, width, height,
             button.hBitmap.get(), 0, FrameOf(button, look.state) * height);
  }
}

// Into the picture of its column.
void DrawRowButton(const RowPage& page, const Hotspot& button, int state) {
  const BandShape& shape = page.band().Shape();
  // Counted on the screen: with 4 rows, row 6 lies in column 1, so x is taken back by one pitch to
  // fit that column's own picture.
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
  const int row = pressedRow - 1, rows = page.band().Shape().rows;
  if (row < 0) return;
  // Row 6 of columns with 4 rows is 5 here: 5 / 4 moves the light one pitch to the right, 5 % 4
  // one row down.
  page.putLight({page.lightAt.x + row / rows * page.band().Shape().pitch,
                 page.lightAt.y + row % rows * page.rowHeight});
}

}  // namespace

void PutRowLight(KRPoint at) {
  constexpr int kLightSlot = 146;
  PutObject(kLightSlot, float(at.x), float(at.y));
}

void PutStretched(int slot, const KMRect& box) {
  GFX3D_Object* object = gh3DObject[slot];
  const GFX3D_Image* picture = gh3DImage[slot];
  if (!object || !picture) return;
  GFX3D_Object_Move(object, 0, float(box.x), float(box.y), 0);
  GFX3D_Object_Scale(object, 0, float(box.w) / float(picture->rect.w), float(box.h) / float(picture->rect.h),
                     1);
  GFX3D_Object_Rotate(object, 0, 0, 0, 0);
  GFX3D_Object_Fade(object, 0, 1);
  GFX3D_Object_Draw3D(object);
}

void ShowRowsAgain(WindowRecord& view) {
  view.Draw();
  view.Show();
}

int RecordOf(const RowPage& page, uint32_t command) {
  const int row = RowNumber(page, command);
  // With 3 columns scrolled past and 4 rows in each, row 6 shows record 12 + 5 = 17. It may lie
  // past the end of the list; ListedRecordOf rules that out.
  return row ? page.band().First() * page.band().Shape().rows + row - 1 : -1;
}

int ListedRecordOf(const RowPage& page, const WindowRecord& view, uint32_t command) {
  const int record = RecordOf(page, command);
  return record < view.lDBTotal ? record : -1;
}

void UpdateRowButtons(const RowPage& page, WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    const int record = RecordOf(page, button.dwID);
    // A button of no row has record -1, so it isn't past the end even of an empty list, and look
    // decides on it.
    const bool isPast = record >= view.lDBTotal;
    const ButtonLook look = isPast ? kHidden : page.look(button.dwID, record, view.lDBTotal);
    button.wFlags = look.live ? button.wFlags | kLive : button.wFlags & ~kLive;
    button.wState = look.state;
  }
}

void TurnRowPages(const RowPage& page, WindowRecord& view, int direction) {
  page.band().Scroll(direction * kColumnsOnScreen);
  // After the scroll, as the buttons' records are counted from First().
  if (page.look) UpdateRowButtons(page, view);
  view.Show();
}

ColumnBand::Painter ColumnsOfRows(const RowPage& page, WindowRecord& view, RowPainter paint) {
  // Buttons, painter and total are copies, so a column painted later doesn't read them from the
  // view. The page is held by reference and must outlive this painter.
  return [&page, buttons = view.Hotspots(), paint = std::move(paint), total = view.lDBTotal](HDC to,
                                                                                             int column) {
    const int rows = page.band().Shape().rows;
    PaintButtons(page, buttons, total, to, column);
    for (int row = 0; row < rows && column * rows + row < total; ++row) paint(to, row, column * rows + row);
  };
}

std::vector<Hotspot> PicturedRowButtons(const RowPage& page, WindowRecord& view) {
  std::vector<Hotspot> buttons;
  for (const Hotspot& button : view.Hotspots()) {
    const int row = page.placeOf(button.dwID);
    if (row >= 1 && row <= page.band().Shape().rows && button.hBitmap) buttons.push_back(button);
  }
  return buttons;
}

void LayRowButton(const RowPage& page, HDC to, const Hotspot& button) {
  const BandShape& shape = page.band().Shape();
  const KRRect& place = button.rcHotspot;
  const int x = place.left - shape.left, y = place.top + kPageTop - shape.top,
            width = place.right - place.left, height = place.bottom - place.top;
  KRBitBltEx(to, x, y, width, height, 49, button.hBitmap.get(), 0, 0, width, height, to, x, y, width, height,
             0, 0);
}

void StartRowPage(const RowPage& page, WindowRecord& view, ColumnBand::Painter paint, void (*turned)()) {
  int columns = Columns(page, view.lDBTotal);
  const bool keepsPlace = page.keepsPlace && page.band().IsOn(&view);
  // Read before Start sets the band up anew. More than half a pitch counts as the neighbouring
  // column: at column 3 with a pitch of 400, 250 gives 4 and -250 gives 2.
  const int half = page.band().Shape().pitch / 2, moved = page.band().InColumn();
  const int nearest = page.band().First() + (moved > half) - (moved < -half);
  // A list that has become shorter is held at its last column. An empty one gives -1 here, and the
  // tests for above 0 then leave it alone.
  const int first = keepsPlace ? std::min(nearest, columns - 1) : 0;
  if (first > 0) columns = std::max(columns, first + kColumnsOnScreen);  // beside the last one may be none
  pressedRow = 0;
  page.band().Start(view, {.columns = columns, .onScreen = kColumnsOnScreen, .paint = std::move(paint)},
                    turned);
  turned();
  if (first > 0) page.band().Scroll(first);
}

// ---- Drawing

void UploadPart(int slot, const KRRect& place) {
  GFX3D_Image_Update(gh3DImage[slot], ghScrWithOutBGMemDC, place.left, place.top, place.right - place.left,
                     place.bottom - place.top);
}

void DrawRowCounter(const RowPage& page) {
  const WindowRecord* view = gpCurClientView;
  if (!page.band().IsOn(view)) return;
  const int columns = page.band().Columns();
  // An odd first column counts to the page after it: First() at 1 and at 2 both give page 2, and 5
  // columns make 3 pages.
  page.showCounter((page.band().First() + 1) / 2 + 1, (columns + 1) / 2);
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
  // IdlePro holds this lock already when it calls here, so it has to nest.
  FrameLock frame;
  BeginListFrame();
  PutPressedRow(page);
  page.band().Draw(shift, opacity, depth);
  page.put(shift, opacity, depth);
  if (present) ShowListFrame();
}

void ShowRowPage(const RowPage& page, WindowRecord& view, Hotspot* button, int32_t code) {
  if (button) {
    const bool isDown = (code & 0xff00) == kShowPressed;
    const int row = RowNumber(page, button->dwID), state = isDown ? int(kPressed) : int(button->wState);
    // Set before the frame below, in which PutPressedRow reads it. A code other than a press puts
    // the light out.
    pressedRow = isDown ? row : 0;
    if (!row) page.drawButton(view, *button, state);
    if (row && page.look) DrawRowButton(page, *button, state);
    return DrawRowFrame(page, 0, 1, 0, true);
  }
  pressedRow = 0;
  switch (code & 0xffff) {
    case kShowSpringEnd:
    case kShowSpringStart:
      return page.band().SpringBack();
    case kKeepShowing:
      return ShowUnderPopUp(view);
  }
  DrawRowFrame(page, 0, 1, 0, true);
}

}  // namespace ktv
