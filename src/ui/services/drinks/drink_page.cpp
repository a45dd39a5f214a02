#include "ui/services/drinks/drink_page.h"

#include "device/gbk.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/drinks/staff.h"
#include "ui/window/background.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/font.h"
#include "widget/window_ids.h"

namespace ktv {

void LeaveDrinks(WindowRecord&, int) { LeaveForFirstPage(); }

void LogOutAndLeave(WindowRecord&, int) {
  LogOut();
  BeganAtChannels() ? SwitchView(kMainView) : SwitchView(kDrinkMainView, {.show = kShowAgain});
}

void OpenCart(WindowRecord& view, int) { GoDeeper(kDrinkCartView, view.czNavigation); }

void OpenSearch(WindowRecord&, int) { OpenTopMenu(kDrinkSpellMenu, {.module = kSpellDrinksPopUp}); }

KeyLook LiveForStaff(const WindowRecord&, int) { return LiveIf(*gszUserSerialNO); }

void NewDrinkViewDestroyNormal(WindowRecord&) {
  ForgetPayment();
  gnLabelViewFlag = 1;
}

TextStyle NameStyle() { return {2, 20, ColorID2RGB(1)}; }

void DrawHeads(Canvas& canvas, std::span<const Column> columns) {
  for (const Column& column : columns)
    canvas.Write(column.left, 180, column.head, {2, 20, kHeadColour, true});
}

void DrawInColumn(Canvas& canvas, const Column& column, int place, std::string_view text, size_t bytes,
                  const TextStyle& style) {
  canvas.Write(column.left, RowTop(place),
               bytes == std::string_view::npos ? std::string(text) : canvas.Limited(text, style, bytes),
               style, column.right);
}

void DrawName(Canvas& canvas, const Column& column, int place, std::string_view name,
              const std::string& marks, size_t bytes) {
  const TextStyle style = NameStyle();
  const int room = column.right - column.left - canvas.Width(marks, style);
  DrawInColumn(canvas, column, place,
               canvas.Shortened(canvas.Limited(name, style, bytes), style, room) + marks,
               std::string_view::npos, style);
}

void DrawStaffNumber(Canvas& canvas, std::string_view caption) {
  if (!*gszUserSerialNO) return;
  const std::string number = ShownNumber({gszUserSerialNO, bIsStaffCard});
  canvas.WriteRight(1189, 131, std::string(caption) + number, {2, 20, 0xFFA4A4A4});
}

void WriteOnTile(Canvas& canvas, const CellButtons& tiles, int place, std::string_view name, size_t bytes) {
  const TextStyle style = {2, 30, kCellColour};
  canvas.WriteCentred((tiles.first.left + tiles.first.right) / 2 + place % tiles.columns * tiles.pitch.x,
                      216 + place / tiles.columns * tiles.pitch.y, canvas.Limited(name, style, bytes), style);
}

}  // namespace ktv
