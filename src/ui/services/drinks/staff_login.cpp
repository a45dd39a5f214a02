// The pad on which a member of staff types his number and his password, unless he swipes his card.

#include <utility>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/room/room_state.h"
#include "ui/services/drinks/keypads.h"
#include "ui/services/drinks/staff.h"
#include "ui/services/drinks/visit.h"
#include "ui/services/vip/technicians.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

std::string gszLoginCardPassword = "SWIPEX";

namespace {

enum Field { kNumber, kPassword, kFields };
constexpr uint32_t kFirstField = 0x66E00001, kClearFirstField = 0x66C00001;
constexpr int kClearMarkX = 535;

struct Login {
  DigitField fields[kFields] = {{.most = 10}, {.most = 16, .isSecret = true}};
  int active = kNumber;
  std::function<void(const StaffId&)> then;
  std::function<void(const std::string&, const std::string&)> partner;
};
Login login;

// ---- Drawing

int Draw(WindowRecord& menu, int) {
  constexpr int kTitle = 306, kCleaningTitle = 307, kFieldTops[kFields] = {185, 256},
                kMarkTops[kFields] = {190, 260};
  for (Hotspot& key : menu.Hotspots()) SetLive(key, key.dwID == kFirstField + login.active ? kHeld : kNormal);
  const HDC to = BeginPopUp(menu);
  const int x = menu.rcWindow.left, y = menu.rcWindow.top;
  Canvas canvas(to);
  canvas.Write(x + 127, y + 109, UserText(menu.dwModuleID == kLoginForRoomPopUp ? kCleaningTitle : kTitle),
               {.size = 20});
  for (int field = 0; field < kFields; ++field) {
    canvas.Write(x + 163, y + kFieldTops[field], login.fields[field].Shown(field == login.active),
                 {.size = 18, .colour = 0xFF1E1E1E});
    if (!login.fields[field].text.empty()) DrawClearMark(to, {x + kClearMarkX, y + kMarkTops[field]}, 0);
  }
  return 1;
}

void BeginAnew(WindowRecord& menu, Field active) {
  for (DigitField& field : login.fields) field.text.clear();
  login.active = active;
  if (&menu == gpCurTopMenu && !gpCurSecondaryTopMenu) RefreshPopUp(menu);
}

// The tab that has asked for the login is no longer the chosen one.
void GiveSectionBack() {
  const int section = gnSaveOldLabel.exchange(-1);
  if (section == -1) return;
  gnCurLable = section;
  gLeftTopPanel.Draw();
}

// ---- The check

struct Verdict {
  int rights = 0;
  bool passes = false;
  bool isKnown = false;  // he lacks only the right
};

Verdict Judge(uint32_t purpose, const StaffId& staff, const std::string& password) {
  const bool isOldVip = purpose == kLoginForVipPopUp && !gnIsNewVip;
  if (isOldVip && !staff.isCard) {
    const Status check =
        QueryStatus(Ask::kVenue, CommandText("Check_VIP_Login STB_IP:%s Serial_NO:%s Password:%s\r\n\r\n",
                                             m_szMyIP, staff.number.c_str(), password.c_str()));
    return {0, check.answered && check.value == 0, check.value != 0};
  }
  const int rights = CheckStaff(staff, password);
  return {rights, (isOldVip ? rights : rights & PurposeOf(purpose).right) != 0, rights != 0};
}

void Refuse(WindowRecord& menu, const StaffId& staff, const Verdict& verdict) {
  if (menu.dwModuleID == kLoginForVipPopUp && staff.isCard && !verdict.isKnown) {
    KRDebugFunction("ui/drinks", __LINE__, "the staff Permissions is NULL\n");
    return KRSecondaryMessageBox("此员工无权限", kFailure);
  }
  GiveSectionBack();
  BeginAnew(menu, verdict.isKnown ? kPassword : kNumber);
  if (verdict.isKnown) KRSecondaryMessageBox("该员工无此权限", kFailure);
}

void Accept(WindowRecord& menu, const StaffId& staff, int rights) {
  const uint32_t purpose = menu.dwModuleID;
  const std::function<void(const StaffId&)> follow = login.then ? login.then : PurposeOf(purpose).follow;
  gnSaveOldLabel = -1;
  if (purpose == kLoginForVipPopUp && gnIsNewVip) gnVipPower = rights;
  // Who only signs for a call or an order does not take the place of whoever is logged in.
  if (purpose != kLoginForCallPopUp && ModuleOf(gpCurClientView) != kDrinkCartPage) LogIn(staff, rights);
  purpose == kLoginForRoomPopUp ? BeginAnew(menu, kNumber) : CloseTopMenu();
  if (follow) follow(staff);
}

void Check(WindowRecord& menu, const StaffId& staff, const std::string& password) {
  const Verdict verdict = Judge(menu.dwModuleID, staff, password);
  verdict.passes ? Accept(menu, staff, verdict.rights) : Refuse(menu, staff, verdict);
}

// ---- Keys

void Confirm(WindowRecord& menu) {
  if (std::exchange(login.active, kPassword) == kNumber) return RefreshPopUp(menu);
  const Login typed = login;
  if (!typed.partner) return Check(menu, {typed.fields[kNumber].text, false}, typed.fields[kPassword].text);
  typed.partner(typed.fields[kNumber].text, typed.fields[kPassword].text);
  BeginAnew(menu, kNumber);
}

int NewDrinkTopMenuHandleLBtnUp(WindowRecord& menu, uint32_t command) {
  const KeypadPress press = ReadKeypad(command, kLoginZero);
  if (command == kKeypadClose) {
    if (!gRoom.IsCleaned()) ClosePopUp(menu);
  } else if (press.key == KeypadKey::kOk) {
    Confirm(menu);
  } else if (press.key != KeypadKey::kOther) {
    if (login.fields[login.active].Edit(press)) RefreshPopUp(menu);
  } else if (command - kFirstField < kFields || command - kClearFirstField < kFields) {
    login.active = int(command & 0xF) - 1;
    if (command < kFirstField) login.fields[login.active].text.clear();
    RefreshPopUp(menu);
  } else {
    RunFurtherCommand(menu, command);
  }
  return 0;
}

// A field takes the pen also while it is the held one, and does not look pressed. Its right end empties it.
void Press(WindowRecord& menu, uint32_t, int x, int y) {
  const Hotspot* key = ButtonAt(menu, x, y);
  menu.llUserData = key && key->dwID - kFirstField < kFields ? key->dwID : 0;
  if (!menu.llUserData) PressButtonAt(menu, x, y);
}

void Release(WindowRecord& menu, uint32_t, int x, int y) {
  const auto field = uint32_t(std::exchange(menu.llUserData, 0));
  if (!field) return void(ReleaseButtonAt(menu, x, y));
  if (ButtonAt(menu, x, y) != menu.Find(field)) return;
  menu.HandleLBtnUp(x - menu.rcWindow.left > kClearMarkX ? field - kFirstField + kClearFirstField : field);
}

void Destroy(WindowRecord&) {
  GiveSectionBack();
  login = {};
}

}  // namespace

int CheckStaff(const StaffId& staff, const std::string& password) {
  return QueryStatus(Ask::kBusiness,
                     CommandText("Checking_Staff SerialNo:%s StaffPassword:%s Sign:%d \r\n\r\n",
                                 staff.number.c_str(), password.c_str(), staff.isCard))
      .value;
}

bool LogInByCard(const std::string& card) {
  WindowRecord& menu = gTopMenu[kStaffLoginMenu];
  if (gpCurTopMenu != &menu) return false;
  CloseSecondaryTopMenu();
  Check(menu, {card, true}, gszLoginCardPassword);
  return true;
}

void OpenStaffLogin(uint32_t purpose, std::function<void(const StaffId&)> then) {
  OpenTopMenu(kStaffLoginMenu,
              {.module = purpose, .afterCreate = [&](WindowRecord&) { login.then = std::move(then); }});
}

void OpenPartnerLogin(uint32_t purpose, std::function<void(const std::string&, const std::string&)> logIn) {
  OpenTopMenu(kStaffLoginMenu,
              {.module = purpose, .afterCreate = [&](WindowRecord&) { login.partner = std::move(logIn); }});
}

void StaffLoginTopMenuCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = {348, 18, 1020, 651},
              .shadows = kKeypadShadows,
              .staysAgainst = [](const WindowRecord& window) -> uint8_t {
                return window.dwModuleID == kLoginForRoomPopUp ? kTapOutside | kMessage : 0;
              }},
             {.Destroy = Destroy,
              .LBtnUp = Release,
              .LBtnDown = Press,
              .HandleLBtnUp = NewDrinkTopMenuHandleLBtnUp,
              .Draw = Draw,
              .Counts = CountsOnKeypad<kLoginZero>});
}

}  // namespace ktv
