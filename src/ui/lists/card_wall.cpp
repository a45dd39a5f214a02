/*
 * Lays buttons over the places of a band's cards and turns a button's command back into a record.
 * The buttons are made once for fixed places; CardAt adds the band's first column at the time of
 * the tap, so moving the band needs no new buttons. Drawing paints the columns on the screen at
 * once and leaves those beside it to the band's loaders.
 */
#include "ui/lists/card_wall.h"

#include <utility>

#include "ui/lists/list_frame.h"

namespace ktv {

namespace {

// Bits 12 to 19 of a card's command: its place, in the columns on the screen, left and right of them.
enum FirstCode : int { kOnPage = 0x51, kBefore = 0x71, kAfter = 0x81 };
constexpr uint32_t kCommand = 0x10200000;
constexpr int kPageTop = 80;

// Places count down each column: with 2 rows, n = 3 is the second card of the second column, and
// from kOnPage its command is 0x10254000. Tops are counted from kPageTop.
void AddColumns(const CardWall& wall, HotspotList& buttons, FirstCode first, int column, int columns) {
  const BandShape& shape = wall.band().Shape();
  const int height = shape.height - (shape.rows - 1) * wall.rowPitch;
  for (int n = 0; n < columns * shape.rows; ++n) {
    const int x = shape.left + (column + n / shape.rows) * shape.pitch,
              y = shape.top - kPageTop + n % shape.rows * wall.rowPitch;
    Hotspot card;
    card.dwID = kCommand + uint32_t(first + n) * 0x1000;
    card.byAttribute = 1;
    card.wFlags = kLive | kStateFrame;
    card.rcHotspot = {x, y, x + shape.width, y + height};
    buttons.push_front(std::move(card));
  }
}

}  // namespace

void AddCardButtons(const CardWall& wall, HotspotList& buttons) {
  AddColumns(wall, buttons, kBefore, -1, 1);
  AddColumns(wall, buttons, kAfter, wall.columns, 1);
  AddColumns(wall, buttons, kOnPage, 0, wall.columns);
}

// With 2 rows, 5 columns and First 3, counting starts at 6: code 0x54 is card 9, 0x71 is 4 and
// 0x81 is 16.
int CardAt(const CardWall& wall, const WindowRecord& page, uint32_t command) {
  const int code = int(command >> 12 & 0xff), rows = wall.band().Shape().rows, onPage = wall.columns * rows;
  int card = wall.band().First() * rows;
  if (code >= kOnPage && code < kOnPage + onPage)
    card += code - kOnPage;
  else if (code >= kBefore && code < kBefore + rows)
    card += code - kBefore - rows;
  else if (code >= kAfter && code < kAfter + rows)
    card += code - kAfter + onPage;
  else
    return -1;
  return card < page.lDBTotal ? card : -1;
}

KRPoint PlaceOfCard(const CardWall& wall, int card) {
  const ColumnBand& band = wall.band();
  const BandShape& shape = band.Shape();
  return {shape.left + (card / shape.rows - band.First()) * shape.pitch - band.InColumn(),
          shape.top + card % shape.rows * wall.rowPitch};
}

void PaintWall(const CardWall& wall) {
  ColumnBand& band = wall.band();
  DrawWallCounter(band);
  band.Paint(0, wall.columns);
  band.PaintAhead(kTowardsStart);
  band.PaintAhead(kTowardsEnd);
}

void DrawWallCounter(const ColumnBand& band) {
  // Rounded up: 12 columns, 5 at a time, make 3 pages. The last rests at column 7, where 7 / 5 + 1
  // would say 2.
  const int columns = band.OnScreen(), pages = (band.Columns() + columns - 1) / columns;
  DrawPageCounter(band.OnLastPage() ? pages : band.First() / columns + 1, pages);
}

}  // namespace ktv
