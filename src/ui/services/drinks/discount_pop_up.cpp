// Staff set what the guests pay of the room's and of the drinks' price, in percent, within their own limits.

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/drinks/keypads.h"
#include "ui/services/drinks/visit.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

// Lets staff type two percentages and sends them together for one room. OpenDiscount starts a
// fresh state with the room, and Initialize fills in what the server has for it; without that
// answer digits and field keys have no effect and sending fails. Digits gather in the active
// field's typed number, which goes before the server's until it is settled. Send asks for the
// limits, checks both fields against them and closes the menu on success. ChangeDiscount sets a
// field from outside the keypad under the same limits.
constexpr char kSource[] = "ui/drinks";
constexpr char kFailed[] = "打折失败！！\n";
constexpr uint32_t kFirstField = 0x67400000;
constexpr int kFields = 2, kFullPrice = 100;  // fields by DiscountKind

// Laid over the server's answer byte by byte: 32 + 4 + 8 + 16 make the 60 that the assertion below
// checks, so the order and sizes of the members must stay, the unused ones included.
struct [[gnu::packed]] DiscountInfo {
  char caption[32];
  float amount;
  int32_t percent[kFields];
  char unused[16];
};
struct StaffLimits {
  uint32_t lowest[kFields];
};
static_assert(sizeof(DiscountInfo) == 60 && sizeof(StaffLimits) == 8);

struct Discount {
  std::string room;
  std::optional<DiscountInfo> info = {};
  int typed[kFields] = {};  // 0: nothing yet
  std::optional<int> active = {};

  // Needs info when nothing was typed. As 0 stands for nothing typed, typing just a 0 leaves the
  // earlier percentage in force.
  int Percent(int field) const { return typed[field] ? typed[field] : info->percent[field]; }
  // The percentage is taken over before the typed number is cleared, since Percent reads it.
  void Settle(int field) {
    info->percent[field] = Percent(field);
    typed[field] = 0;
  }
};
Discount discount;

// Asked for at each sending or change and not kept, so the check uses the limits of that moment.
std::optional<StaffLimits> AskLimits() {
  const auto limits = Query<StaffLimits>(
      Ask::kBusiness, CommandText("GetStaffDiscount StaffNo:%s Sign:%d ", gszUserSerialNO, bIsStaffCard));
  if (limits.empty()) return std::nullopt;
  DebugLog(kSource, __LINE__, "房间折扣：  %d  酒水折扣 = %d \n", int(limits[0].lowest[0]),
           int(limits[0].lowest[1]));
  return limits[0];
}

int Initialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  const auto infos = Query<DiscountInfo>(
      Ask::kBusiness, CommandText("PresentOrDiscountInfo RoomIpAddress:%s StaffNo:%s Sign:%d",
                                  discount.room.c_str(), gszUserSerialNO, bIsStaffCard));
  // The menu still opens without an answer, but no field becomes active.
  if (infos.empty()) return 1;
  discount.info = infos[0];
  discount.active = kRoomDiscount;
  DebugLog(kSource, __LINE__, "当前房台最后折扣=%d  当前酒水最后折扣 =%d \n ",
           discount.Percent(kRoomDiscount), discount.Percent(kDrinksDiscount));
  return 1;
}

int Draw(WindowRecord& menu, int) {
  for (Hotspot& key : menu.Hotspots()) {
    const KeypadKey kind = ReadKeypad(key.dwID).key;
    // Subtracting unsigned makes ids below the first field huge, so one comparison finds just the
    // fields' two ids.
    SetLiveIf(key, kind == KeypadKey::kDigit || kind == KeypadKey::kOk || key.dwID == kKeypadClose ||
                       key.dwID - kFirstField < kFields);
  }
  const HDC to = BeginPopUp(menu);
  // Comes after BeginPopUp, so the menu itself is drawn even when there are no figures to write.
  if (!discount.info) return 1;
  const int x = menu.rcWindow.left, y = menu.rcWindow.top;
  const TextStyle light = {0, 20, 0xFFD2D2D2, true}, grey = {0, 20, 0xFF787878, true};
  const float amount = discount.info->amount;
  Canvas canvas(to);
  canvas.Write(x + 202, y + 176, gbk::Field(discount.info->caption), light);
  canvas.Write(x + 202, y + 236, amount > kMostMoney ? kOverflowText : CommandText(" %.2f (元)", amount),
               light);
  canvas.Write(x + 212, y + 297, CommandText(" %d %% ", discount.Percent(kRoomDiscount)), grey);
  canvas.Write(x + 212, y + 357, CommandText(" %d %%", discount.Percent(kDrinksDiscount)), grey);
  if (discount.active) {
    const KRRect body = BodyOf(menu);
    DrawInputBox(
        to, {body.left + 120, body.top + 201 + *discount.active * (gDrinkDigitInfo_st[1].nHeight + 10)}, 1);
  }
  return 1;
}

// A number beyond the full price leaves that, and typing begins anew.
void Type(int digit) {
  // After 10, a 0 makes 100, and further digits are ignored. After 15, a 5 makes 155: the typed
  // number goes back to 0 and the field's percentage becomes 100.
  if (!discount.active) return;
  int& typed = discount.typed[*discount.active];
  if (typed < kFullPrice) typed = typed * 10 + digit;
  if (typed <= kFullPrice) return;
  typed = 0;
  discount.info->percent[*discount.active] = kFullPrice;
}

// Settles the field that is entered, not the one that is left. A field left with a typed 85 keeps
// showing 85; on return the 85 becomes its percentage and the next digit starts a new number.
// Choosing the active field again does not interrupt typing.
void Activate(int field) {
  if (!discount.info || discount.active == field) return;
  discount.Settle(field);
  discount.active = field;
}

void Send() {
  constexpr const char* kBeyondRights[kFields] = {"房台折扣超过权限，请重新输入\n",
                                                  "酒水折扣超过权限，请重新输入\n"};
  // No field is active from here on, so digits are ignored until one is chosen. It also lets
  // Activate below enter whichever field fails.
  discount.active.reset();
  const auto limits = discount.info ? AskLimits() : std::nullopt;
  if (!limits) return KRSecondaryMessageBox(kFailed, kFailure);
  for (int field = 0; field < kFields; ++field) {
    // A limit is the lowest percentage allowed, itself included: with 80, 80 passes and 79 is
    // refused. The first field that fails is made active with its number settled, so the next
    // digit replaces it.
    if (uint32_t(discount.Percent(field)) >= limits->lowest[field]) continue;
    Activate(field);
    return KRSecondaryMessageBox(kBeyondRights[field], kFailure);
  }
  const ActResult result =
      Act(CommandText("Discount MachineIpAddress:%s RoomIpAddress:%s StaffNo:%s Sign:%d StaffRoomDiscount:%d "
                      "StaffRecipeDiscount:%d",
                      m_szMyIP, discount.room.c_str(), gszUserSerialNO, bIsStaffCard,
                      discount.Percent(kRoomDiscount), discount.Percent(kDrinksDiscount)));
  if (!result.done()) return KRSecondaryMessageBox(result.ReasonOr(kFailed), kFailure);
  CloseTopMenu();
  KRSecondaryMessageBox("打折成功！！\n", kSuccess);
}

int RunKey(WindowRecord& menu, uint32_t command) {
  const KeypadPress press = ReadKeypad(command);
  if (command == kKeypadClose) {
    ClosePopUp(menu);
  } else if (press.key == KeypadKey::kOk) {
    Send();
  } else {
    if (press.key == KeypadKey::kDigit) Type(press.digit);
    if (command - kFirstField < kFields) Activate(int(command - kFirstField));
    RefreshPopUp(menu);
  }
  return 0;
}

}  // namespace

void OpenDiscount(const std::string& room) {
  // The state is replaced before the menu is created, because Initialize needs the room for its
  // question.
  OpenTopMenu(kDrinkDiscountMenu, {.beforeCreate = [&](WindowRecord&) { discount = {room}; }});
}

// Works while the menu has its figures; otherwise, or without limits, or below them, nothing
// changes and the result is false. The typed number is cleared because it would hide the new
// percentage.
bool ChangeDiscount(DiscountKind kind, int percent) {
  const auto limits = discount.info ? AskLimits() : std::nullopt;
  if (!limits || uint32_t(percent) < limits->lowest[kind]) return false;
  discount.info->percent[kind] = percent;
  discount.typed[kind] = 0;
  return true;
}

void NewDrinkDiscountTopMenuCreate(WindowRecord& menu) {
  SetUpPopUp(
      menu,
      {.place = {310, 0, 982, 693}, .shadows = {82, 82, 90, 82}, .pageAgain = PageAgain::kWithNeighbours},
      {.Destroy = [](WindowRecord&) { discount = {}; },
       .Initialize = Initialize,
       .HandleLBtnUp = RunKey,
       .Draw = Draw,
       .Counts = CountsOnKeypad<>});
}

}  // namespace ktv
