// What the pages of drinks have in common: their keys, and how they write.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "ui/lists/paged_list.h"
#include "ui/services/drinks/visit.h"

namespace ktv {

// ---- Keys

void LeaveDrinks(WindowRecord& view, int);
void LogOutAndLeave(WindowRecord& view, int);  // for the main page, or where there is none for the first page
void OpenCart(WindowRecord& view, int);
void OpenSearch(WindowRecord& view, int);
KeyLook LiveForStaff(const WindowRecord& view, int);

constexpr uint32_t kBackKeyId = 0x3000, kLogOutKeyId = 0x4000;
constexpr ListKey kBackKey = {kBackKeyId, GoBack};
constexpr ListKey kLogOutKey = {kLogOutKeyId, LogOutAndLeave, LiveForStaff};
constexpr ListKey kHomeKey = {0x9000, LeaveDrinks};
constexpr ListKey kBillHomeKey = {0xA000, LeaveDrinks};  // in the skin of the bills
constexpr ListKey kCartKey = {0x30000, OpenCart};
constexpr ListKey kSearchKey = {0x41000, OpenSearch};

constexpr uint32_t kTileKeyId = 0x29000, kRowKeyId = 0x35000;
constexpr int kRowsOfPage = 5;
constexpr CellButtons kRowButtons = {0x11335001, 50, {11, 136, 1271, 196}, 1, {0, 60}};

void NewDrinkViewDestroyNormal(WindowRecord& view);

// ---- Texts

constexpr uint32_t kCellColour = 0xFFD2D2D2, kHeadColour = 0xFF787878;
constexpr TextStyle kCellStyle = {2, 20, kCellColour};
TextStyle NameStyle();
constexpr int RowTop(int place) { return 238 + 60 * place; }

struct Column {
  std::string_view head;
  int left, right;
};
void DrawHeads(Canvas& canvas, std::span<const Column> columns);
// Cut between characters: after so many bytes, and at the column's edge.
void DrawInColumn(Canvas& canvas, const Column& column, int place, std::string_view text,
                  size_t bytes = std::string_view::npos, const TextStyle& style = kCellStyle);
// The name gives way to its marks.
void DrawName(Canvas& canvas, const Column& column, int place, std::string_view name,
              const std::string& marks, size_t bytes);
void DrawStaffNumber(Canvas& canvas, std::string_view caption = "工号:");

// ---- Kinds of pages that a partner's venue management has too

void SetUpMainPage(WindowRecord& view, const PagedList& page);  // with large keys; presents end there
void LeaveMainPage(WindowRecord& view, int);

constexpr uint32_t kFirstTile = 0x11329001;
constexpr CellButtons kTypeTiles = {kFirstTile, 49, {40, 100, 432, 200}, 3, {402, 110}};
void WriteOnTile(Canvas& canvas, const CellButtons& tiles, int place, std::string_view name,
                 size_t bytes = 20);
constexpr PagedList TilePage(std::span<const ListKey> keys, const CellButtons& tiles,
                             void (*drawTile)(const WindowRecord&, Canvas&, int, int)) {
  return {.perPage = 3 * tiles.columns,
          .keys = keys,
          .cells = tiles,
          .DrawPage = [](const WindowRecord&, Canvas& canvas, HDC) { DrawStaffNumber(canvas); },
          .DrawCell = drawTile,
          .hasPath = true};
}

}  // namespace ktv
