// The commands that many pop-ups share. A pop-up's own handler comes first and hands on what it doesn't know.

#include <cstring>
#include <iterator>
#include <string>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/staff_call.h"
#include "ktv/net/query.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/services/staff_call/call_staff.h"
#include "ui/services/vip/technicians.h"
#include "ui/songs/menus/preview.h"
#include "ui/window/background.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int32_t kShowColours = 66, kShowMode = 58;

void Redraw(WindowRecord& menu) {
  menu.Draw();
  menu.Show();
}

// The same button does two things: with a message box open above the pop-up it closes the box,
// otherwise it places a call of the first type in the list.
void CallFirstStaff(WindowRecord&, uint32_t) {
  if (ModuleOf(gpCurSecondaryTopMenu) == kMessageBoxPopUp)
    return CloseSecondaryTopMenu();  // how the last call went
  const auto types = StaffCallTypes();
  if (types.empty()) return KRSecondaryMessageBox("获取呼叫类型失败!", kFailure);
  CallStaff(types[0].id);
}

void ChooseBackgroundColour(WindowRecord& menu, uint32_t command) {
  // The commands count from 0xf0c2001, so 0xf0c2002 gives index 1.
  gnBGColorIndex = int(command - 0xf0c2001);
  // The surface is renewed before the windows are shown again, and the pop-up comes last so that
  // it stays on top.
  KR3D_UpdateBGSurface();
  for (WindowRecord* window : {&gBottomPanel, &gLeftTopPanel, &gRightTopPanel, gpCurClientView})
    if (window) window->Show(nullptr, kShowColours);
  Redraw(menu);
}

void ChooseHighlight(WindowRecord& menu, uint32_t command) {
  // 0xf0c3001 gives 0 and 0xf0c3009 gives 8.
  gnDefineColorIndex = int(command - 0xf0c3001);
  if (gpCurClientView) {
    gpCurClientView->Draw();
    gpCurClientView->Show(nullptr, kShowColours);
  }
  gBottomPanel.Show(nullptr, kShowColours);
  Redraw(menu);
}

void GiveLetterToPage(WindowRecord&, uint32_t command) {
  constexpr int kByLetter = 2;
  // The low byte counts the letters from 1: 0xf0d0001 gives 'A', 0xf0d001a is 26 and gives 'Z'.
  // The page is filled while the pop-up still covers it and shown once that has closed.
  if (gpCurClientView) gpCurClientView->Initialize(kByLetter, 'A' + (command & 255) - 1);
  CloseTopMenu();
  if (gpCurClientView) gpCurClientView->Show();
}

void ChangeMode(WindowRecord& menu, uint32_t command) {
  // dwTopID holds the current mode; a second tap on it changes nothing.
  if (menu.dwTopID == command) return;
  menu.dwTopID = command;
  menu.Draw();
  menu.Show(nullptr, kShowMode);
}

void Close(WindowRecord&, uint32_t) { CloseTopMenu(); }

struct Command {
  uint32_t first, last;
  void (*run)(WindowRecord& menu, uint32_t command);
};
// Both ends of a range belong to it. The ranges must not overlap, since the first row that fits
// takes the command.
constexpr Command kCommands[] = {
    {1, 1, CallTechnicianAtDatabase},
    {3, 3, Close},
    {5, 5, CallTechnician},
    {6, 6, PutTechnicianOnDuty},
    {7, 7, TakeTechnicianOffDuty},
    {8, 8, PutTechnicianOnDuty},
    {0xf0706000, 0xf0706000, Close},
    {0xf0c1001, 0xf0c1001, Close},
    {0xf0c2001, 0xf0c2002, ChooseBackgroundColour},
    {0xf0c3001, 0xf0c3009, ChooseHighlight},
    {0xf0d0001, 0xf0d001a, GiveLetterToPage},
    {0xf1007000, 0xf1007000, Close},
    {0xf1504000, 0xf1504000, ChangeMode},
    {0xf1505000, 0xf1505000, ChangeMode},
    {0x10900000, 0x10900000, CallFirstStaff},
    {0x60100000, 0x60100000, Close},
};

}  // namespace

// Asks the shared table first, then the song menus, then the keyboards, and stops at the first
// that takes the command. It returns 1 in the unknown case too, which leaves a line in the log.
int TopMenuHandleLBtnUp(WindowRecord& menu, uint32_t command) {
  for (const Command& row : kCommands) {
    if (command < row.first || command > row.last) continue;
    row.run(menu, command);
    return 1;
  }
  if (!SongMenuHandleKey(menu, command) && !KeyboardMenuHandleKey(menu, command))
    DebugLog("ui/menu_commands", __LINE__, "pop-up 0x%x has no command 0x%x\n", menu.dwModuleID, command);
  return 1;
}

}  // namespace ktv
