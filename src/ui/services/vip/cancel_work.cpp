// Asks before a hostess of this room is taken off her work. The pop-up's llUserData is her row.

#include "device/gbk.h"
#include "device/log.h"
#include "ui/services/vip/technicians.h"
#include "ui/services/vip/vip.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up_frame.h"

namespace ktv {

namespace {

enum Key : uint32_t { kClose = 1, kConfirm = 2, kCancel = 3 };  // the last digit of a command
constexpr char kFailed[] = "取消下岗失败!";

void Confirm(WindowRecord& menu) {
  const RoomHostessRecord* hostess = HostessAt(menu.llUserData);
  if (!hostess) {
    DebugLog("ui/cancel_work", __LINE__, "vipselectedserial:%d", int(menu.llUserData));
    return KRMessageBox("获取错误!", kFailure);
  }
  // Without a number the server would name everybody.
  const std::string serial(gbk::Field(hostess->szSerialNo));
  const auto found = serial.empty() ? Answer<TechnicianRecord>() : SearchTechnicians({.serial = serial});
  if (found.empty()) return KRSecondaryMessageBox(kFailed, kFailure);
  if (const ActResult end = EndWork(found[0].id); !end.done())
    return KRSecondaryMessageBox(end.ReasonOr(kFailed), kFailure);
  ClosePopUp(menu);
  ReloadPage(*gpCurClientView);
}

int VIPCancelWorkTopMenuHandleLBtnUp(WindowRecord& menu, uint32_t command) {
  const uint32_t key = command & 0xF;
  if (key == kClose || key == kCancel) ClosePopUp(menu);
  if (key == kConfirm) Confirm(menu);
  return 1;
}

int VIPCancelWorkTopMenuDrawWindow(WindowRecord& menu, int) {
  ShowAllButtons(menu);
  BeginPopUp(menu);
  return 1;
}

}  // namespace

void VIPCancelWorkTopMenuCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = {308, 130, 980, 582}, .shadows = {82, 90, 90, 82}, .pageAgain = PageAgain::kAsItNeeds},
             {.HandleLBtnUp = VIPCancelWorkTopMenuHandleLBtnUp, .Draw = VIPCancelWorkTopMenuDrawWindow});
}

}  // namespace ktv
