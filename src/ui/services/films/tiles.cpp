#include "ui/services/films/tiles.h"

#include <algorithm>
#include <utility>

#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/band_pen.h"
#include "ui/lists/list_frame.h"
#include "ui/window/frame.h"

namespace ktv::films {

namespace {

constexpr int kFirstSlot = 194;
constexpr int kSlice = 256, kSlicesOnScreen = kPanelWidth / kSlice + 1, kSlicesAhead = 3;

BandPen pen;
std::vector<KMRect> places;  // with the band at its start
std::optional<size_t> tapped;

std::optional<size_t> TileAt(int x, int y) {
  if (x < Tiles().Shape().clipLeft) return {};
  x += Tiles().Offset();
  for (size_t n = places.size(); n-- > 0;) {  // the last one lies on top
    const KMRect& tile = places[n];
    if (x >= tile.x && x < tile.x + tile.w && y >= tile.y && y < tile.y + tile.h) return n;
  }
  return {};
}

void Press(WindowRecord& page, Hotspot& button, int x, int y) {
  tapped = TileAt(x, y);
  page.Show(&button, kShowPressed);
}

void Start(WindowRecord& page, BandShape shape, ColumnBand::Content content, const TileMotion& motion) {
  EndMotions();
  shape.fling = {.cap = 60};
  shape.clipLeft = motion.clipLeft;
  shape.stretch = motion.stretch;
  shape.flingStopsAtEnd = true;
  Tiles().Reshape(shape);
  pen.top = motion.top;
  pen.bottom = motion.bottom;
  pen.flingMessage = motion.flingMessage;
  page.lDBTotal = int(places.size());
  Tiles().Start(page, std::move(content));
}

}  // namespace

ColumnBand& Tiles() {
  static ColumnBand band("films", {});
  return band;
}

// No button moves with the band: one lies behind all others, and the place of its press tells the tile.
void SetUpTilePage(WindowRecord& page, const WindowSlots& own) {
  const auto create = page.on.Create;
  page.on = own;
  page.on.Create = create;
  page.pNavigation = &gNavigationView;
  pen = {};
  pen.band = Tiles;
  pen.press = Press;
  pen.dragsOn = true;
  UseBandPen<pen>(page.on);
  page.on.RecordOf = [](const WindowRecord&, const Hotspot& button) {
    return button.dwID == kTileCommand ? uint64_t(Tiles().Lists()) : 0;
  };
  SetKeyBoardShowType(KEYBOARD_NONE);
  if (page.Find(kTileCommand)) return;
  Hotspot& area = page.Hotspots().emplace_back();
  area.dwID = kTileCommand;
  area.wFlags = kLive;
  area.rcHotspot = {0, 0, page.Width(), page.Height()};
}

void StartTileRow(WindowRecord& page, const TileRow& row, size_t count, const TileMotion& motion,
                  TilePainter paint) {
  const auto [left, top, width, height] = row.first;
  const int columns = int(count), onScreen = row.whole + 1;
  places.clear();
  for (int n = 0; n < columns; ++n) places.push_back({left + n * row.pitch, top, width, height});
  const KMRect box = {0, 0, width, height};
  page.lPageSize = row.whole;
  Start(page,
        {.rows = 1,
         .left = left,
         .top = top,
         .width = width,
         .height = height,
         .pitch = row.pitch,
         .slot = kFirstSlot,
         .places = 3 * row.whole,
         .before = row.whole,
         .restAtEnd = row.rest},
        {.columns = columns,
         .onScreen = onScreen,
         .paint = [paint = std::move(paint), box](HDC to, int n) { paint(to, size_t(n), box); }},
        motion);
}

void StartTileSheet(WindowRecord& page, std::vector<KMRect> tiles, int end, const TileMotion& motion,
                    TilePainter paint) {
  end = std::max(end, 0);
  int top = tiles.empty() ? page.rcWindow.top : tiles[0].y, bottom = top + 1;
  for (const KMRect& tile : tiles) {
    top = std::min(top, tile.y);
    bottom = std::max(bottom, tile.y + tile.h);
  }
  places = tiles;
  auto paintSlice = [tiles = std::move(tiles), paint = std::move(paint), top](HDC to, int slice) {
    for (size_t n = 0; n < tiles.size(); ++n) {
      const KMRect box = {tiles[n].x - slice * kSlice, tiles[n].y - top, tiles[n].w, tiles[n].h};
      if (box.x < kSlice && box.x + box.w > 0) paint(to, n, box);
    }
  };
  Start(
      page,
      {1, 0, top, kSlice, bottom - top, kSlice, kFirstSlot, kSlicesOnScreen + 2 * kSlicesAhead, kSlicesAhead},
      {.columns = end / kSlice + kSlicesOnScreen,
       .onScreen = kSlicesOnScreen,
       .end = end,
       .paint = std::move(paintSlice)},
      motion);
}

void EndTiles() {
  StopDrawThread();
  Tiles().End();
  places.clear();
}

std::optional<size_t> TappedTile() { return tapped < places.size() ? tapped : std::nullopt; }

void ShowTilePage(WindowRecord& page, int32_t code) {
  if (code == kShowSpringEnd || code == kShowSpringStart) return Tiles().SpringBack();
  if ((code & 0xffff) == kKeepShowing) return ShowUnderPopUp(page);
  FrameLock frame;
  page.IdlePro(0);
  ShowListFrame();
}

}  // namespace ktv::films
