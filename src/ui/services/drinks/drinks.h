// Drinks, as the other services and the bars need them: the ways in, the staff login, the order and the
// cards. Message thread only.
#pragma once

#include <cstdint>
#include <ctime>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "device/box.h"
#include "ktv/cloud/business.h"
#include "ktv/cloud/business_settings.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kDrinkStaffView = 24, kDrinkCartView = 28, kDrinkQuitBillView = 30, kDrinkMemberView = 31,
              kOpenRoomView = 37, kDrinkRecipesExView = 64, kDrinkSelectExView = 65;
constexpr int kDrinkNumberMenu = 22, kDrinkDiscountMenu = 24;
constexpr uint32_t kDrinkStaffPage = 0x80200000;
constexpr uint32_t kDrinkSelectExPage = 0x9e000003;
// The staff login's variants say what follows it
constexpr uint32_t kLoginForPresentsPopUp = 0x0f130001;
constexpr uint32_t kLoginForDiscountPopUp = 0x0f130002;
constexpr uint32_t kLoginForOtherRoomsPopUp = 0x0f130003;
constexpr uint32_t kLoginToOpenRoomPopUp = 0x0f130007;
constexpr uint32_t kLoginForBillsPopUp = 0x0f130008;
constexpr uint32_t kDrinkDigitPopUp = 0x0f140000;
constexpr uint32_t kDrinkNumberPopUp = 0x0f150000;
constexpr uint32_t kDrinkDiscountPopUp = 0x0f160000;
constexpr uint32_t kDrinkChangeDiscountPopUp = 0x0f170000;
constexpr uint32_t kTasteListPopUp = 0x0f180000;
constexpr uint32_t kCallTypeListPopUp = 0x0f180001;

struct WindowRecord;

// ---- A visit to the pages

extern SharedInt gnDrinkAccessType;  // 1: entered by the drinks section
extern bool gnIsPresent;             // what is chosen is given away
extern bool gnIsOtherRoom;           // and the pages serve this room:
extern std::string gszOtherRoomIP, gszOtherRoomName;
const char* ServedRoom();  // its address, or the box's own

void ForgetDrinksVisit();  // before every way in from outside: login, presents, other room and the way back
void BeginAtChannels(std::string_view pathAbove);  // the next page has the main page below it
void ReopenDrinks();  // after an order: the first of the pages again; the login stays
void OpenMemberPage(const std::string& card);  // from outside

// ---- Staff

enum StaffRight : int {
  kMayOrder = 0x1,
  kMayCloseRoom = 0x4,
  kMayGive = 0x8,
  kMayOpenTheme = 0x10,
  kMayDiscount = 0x20,
  kMayOpenRoom = 0x40,
  kMayReadBills = 0x100,
  kMayServeOtherRooms = 0x200,
  kMaySetUpDevices = 0x400,
  kMayEnterVip = 0x1000,
};
extern char gszUserName[22], gszUserSerialNO[16];  // who is logged in, empty: nobody
extern bool bIsStaffCard;
extern int gnStaffPermissions;
StaffId LoggedInStaff();

enum PasswordModel : int { kLoginToOrder = 1, kLoginToSubmit = 2 };
extern SharedInt giShowPassWord;

// The purpose is one of the login's variants (widget/window_ids.h, above, and partner.h). It says which right is needed and what
// follows; for the theme and the call `then` follows.
void OpenStaffLogin(uint32_t purpose, std::function<void(const StaffId&)> then = {});
// The same pad for the partner's staff, whom `logIn` checks. Where it leaves the pad open, that begins anew.
void OpenPartnerLogin(uint32_t purpose,
                      std::function<void(const std::string& number, const std::string& password)> logIn);

// ---- The order and its payment

struct SelectDrinkNode;  // a line of the cart
struct CartOrder {
  std::string text = {};                                           // for the server; empty when the cart is
  std::shared_ptr<const std::vector<SelectDrinkNode>> lines = {};  // what it stands for
};
CartOrder GetRecipeDetails();  // of the cart as it is now
// What is still there of a booked order. What has been added since stays. False: nothing was there.
bool TakeFromCart(const CartOrder& booked);
bool IsInCart(const CartOrder& ordered);  // some of it. What was taken out and chosen again is new
void ClearSelectList();

struct [[gnu::packed]] MemberCardInfo {
  char szCardID[64];
  float fBalance;
  int32_t nDiscountPercent;
};
static_assert(sizeof(MemberCardInfo) == 72);

struct [[gnu::packed]] RoomActivityRecord {  // the records of kOpenRoomView
  int32_t nRuleID;
  char szName[64];
  int32_t bGuestChoosesTime;
};
static_assert(sizeof(RoomActivityRecord) == 72);

// The pages set these before they open a payment.
extern int gnCurRoomActivityIndex, gnRoomActivityRuleTime;
extern time_t gtRoomActivityStartTime;
extern std::optional<MemberCardInfo> gCurMemberCardInfo;
void ForgetPayment();  // its card

// ---- Cards

extern std::string gszLoginCardPassword;    // stands for the password of a card that is shown to the login
bool LogInByCard(const std::string& card);  // false: no login is open
void OpenDrinksByCard(const std::string& card);  // of the staff
void SwipeMemberCard(const std::string& card);
// Fills gCurMemberCardInfo and goes on. A card with a password has that typed over the open pop-up first; a
// failure is told there.
void ReadMemberCard(const std::string& card, std::function<void()> then);

// ---- For the tables of windows

void ConnectDrinks();  // once, while the box starts: the search keyboard finds the pages
void NewDrinkMainViewCreate(WindowRecord& view);
void NewDrinkChannelViewCreate(WindowRecord& view);
void NewDrinkTypeViewCreate(WindowRecord& view);
void NewDrinkRecipeViewCreate(WindowRecord& view);
void NewDrinkPeiSongOrTaoCanViewCreate(WindowRecord& view);
void NewDrinkSeledViewCreate(WindowRecord& view);
void NewDrinkBillViewCreate(WindowRecord& view);
void NewDrinkBillListViewCreate(WindowRecord& view);
void NewDrinkMemberInfoViewCreate(WindowRecord& view);  // Initialize gets the card's number as its data
void NewDrinkOtherRoomViewCreate(WindowRecord& view);
void OpenRoomCategoryViewCreate(WindowRecord& view);
void DrinkTypeViewExCreate(WindowRecord& view);
void DrinkRecipesViewExCreate(WindowRecord& view);
void DrinkSelectViewExCreate(WindowRecord& view);
void InitDrinkViewHotspot(WindowRecord& view);  // once: the page keys and "back" of the other drinks pages
void StaffLoginTopMenuCreate(WindowRecord& menu);
void NewDrinkNumTopMenuCreate(WindowRecord& menu);
void NewDrinkDigitTopMenuCreate(WindowRecord& menu);
void NewDrinkChangeDiscountTopMenuCreate(WindowRecord& menu);
void NewDrinkDiscountTopMenuCreate(WindowRecord& menu);

}  // namespace ktv
