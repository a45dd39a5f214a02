// The tiles of the film page that is open, on one column band: a row of equal ones, or a sheet on which each
// has its own place. The band carries a sheet in upright slices.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "ui/lists/column_band.h"

namespace ktv::films {

constexpr uint32_t kTileCommand = 0x20465000;  // a tap among the tiles

// Draws a tile into the box, which may reach past the context. On any thread: it owns what it reads.
using TilePainter = std::function<void(HDC to, size_t tile, const KMRect& box)>;

struct TileMotion {
  int flingMessage;
  int stretch = kOverscroll;
  int clipLeft = 0;
  int top = 160, bottom = 530;  // where a drag begins
};

struct TileRow {
  KMRect first;
  int pitch;
  int whole;  // tiles on the screen, beside the one that its edge cuts
  int rest;   // the way that brings the last one wholly onto the screen
};

void SetUpTilePage(WindowRecord& page, const WindowSlots& own);  // when it has its skin; adds the pen
void StartTileRow(WindowRecord& page, const TileRow& row, size_t count, const TileMotion& motion,
                  TilePainter paint);
// The tiles lie within the page's height. `end`: how far the sheet can be moved.
void StartTileSheet(WindowRecord& page, std::vector<KMRect> tiles, int end, const TileMotion& motion,
                    TilePainter paint);
void EndTiles();

ColumnBand& Tiles();
std::optional<size_t> TappedTile();  // of kTileCommand

// A page's Show, when its IdlePro draws its frame.
void ShowTilePage(WindowRecord& page, int32_t code);

}  // namespace ktv::films
