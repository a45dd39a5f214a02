#include "ui/services/drinks/taste_list.h"

#include <string>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/staff_call.h"
#include "ui/keyboards/keypad.h"
#include "ui/lists/paged_list.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/drinks/keypads.h"
#include "ui/services/drinks/menu.h"
#include "ui/services/staff_call/call_staff.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int kRowsOfPage = 5, kMiddle = 111, kLongestName = 8;

struct Layout {
  const char* skin;
  int firstName, pitch, pageLine;  // from the pop-up's top
  const char* pageFormat;
};
constexpr Layout kTastes = {"NewDrinkTaste.hst", 46, 54, 299, "%d/%d"};
constexpr Layout kCallTypes = {"NewDrinkCallType.hst", 81, 62, 383, "%2d/%-2d"};

struct Row {
  std::string name;
  int callType = 0;
};
std::vector<Row> rows;

bool ListsCalls(const WindowRecord& menu) { return menu.dwTopID == kCallTypeListPopUp; }
const Layout& LayoutOf(const WindowRecord& menu) { return ListsCalls(menu) ? kCallTypes : kTastes; }

// Null for other keys, and for empty rows.
const Row* RowOf(const WindowRecord& menu, uint32_t key) {
  const Pager pages = PagerOf(menu);
  const uint32_t line = key - kFirstTaste;
  return line < uint32_t(pages.Shown()) ? &rows[size_t(pages.First()) + line] : nullptr;
}

int NewDrinkTasteTopMenuInitialize(WindowRecord& menu, intptr_t group, intptr_t, intptr_t) {
  rows.clear();
  if (ListsCalls(menu)) {
    for (const CallType& type : StaffCallTypes())
      rows.push_back({std::string(gbk::Field(type.name)), type.id});
  } else {
    for (const std::string& taste : Tastes(int(group))) rows.push_back({taste});
  }
  menu.lDBTotal = int32_t(rows.size());
  menu.lPageSize = kRowsOfPage;
  menu.lCurData = 0;
  return 1;
}

int NewDrinkTasteTopMenuDraw(WindowRecord& menu, int) {
  const Layout& layout = LayoutOf(menu);
  const Pager pages = PagerOf(menu);
  for (Hotspot& key : menu.Hotspots()) SetLiveIf(key, !IsTasteKey(key.dwID) || RowOf(menu, key.dwID));
  Canvas canvas(BeginPopUp(menu));
  const int middle = menu.rcWindow.left + kMiddle, top = menu.rcWindow.top;
  for (int line = 0; line < pages.Shown(); ++line) {
    const std::string& name = rows[size_t(pages.First() + line)].name;
    canvas.WriteCentred(middle, top + layout.firstName + line * layout.pitch, gbk::Cut(name, kLongestName),
                        TasteStyle(ListsCalls(menu) || name == menu.czNavigation));
  }
  if (pages.count > 0)
    canvas.WriteCentred(middle, top + layout.pageLine,
                        CommandText(layout.pageFormat, pages.page + 1, pages.Pages()), {});
  return 1;
}

int RunKey(WindowRecord& menu, uint32_t key) {
  const Row* row = RowOf(menu, key);
  if (key == kKeypadClose) {
    ClosePopUp(menu);
  } else if (row && ListsCalls(menu)) {
    CallStaff(row->callType);
  } else {
    if (row) menu.SetText(row->name);
    if (key == kPreviousTastes || key == kNextTastes)
      menu.lCurData = PagerOf(menu).Around(key == kNextTastes ? 1 : -1);
    RefreshPopUp(menu);
  }
  return 0;
}

}  // namespace

void NewDrinkTasteTopMenuCreate(WindowRecord& menu) {
  constexpr int kLeft = 529, kTop = 120, kBelowPageLine = 41;
  const Layout& layout = LayoutOf(menu);
  SetUpPopUp(menu,
             {.place = {kLeft, kTop, kLeft + 2 * kMiddle, kTop + layout.pageLine + kBelowPageLine},
              .backdrop = Backdrop::kPlain,
              .pageAgain = PageAgain::kAsItNeeds,
              .skin = layout.skin},
             {.Destroy = [](WindowRecord&) { rows.clear(); },
              .Initialize = NewDrinkTasteTopMenuInitialize,
              .HandleLBtnUp = RunKey,
              .Draw = NewDrinkTasteTopMenuDraw,
              .Counts = CountsAmong<~0u, kPreviousTastes, kNextTastes>});
}

}  // namespace ktv
