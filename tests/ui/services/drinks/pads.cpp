// The staff login, the password of a member's card and the quantity of a drink, key by key.
#include <algorithm>

#include "ui/screen.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/drinks/keypads.h"
#include "ui/services/drinks/visit.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

using namespace tests;

class Pads : public Panel {
 protected:
  void SetUp() override {
    LoadPictures();
    QueryServerInfo business = QueryServer("10.10.1.1");
    SetQueryKavimorBusinessesServer(&business, 1);
    ForgetDrinksVisit();
    static const SkinFile login = MadeSkin("StaffLogin"), digits = MadeSkin("newdrinkdigit"),
                          quantity = MadeSkin("NewDrinkNum");
    ParsePngHotspotFromHst(login.bytes.get(), login.size, gTopMenu[kStaffLoginMenu], 1);
    ParsePngHotspotFromHst(digits.bytes.get(), digits.size, gTopMenu[kDrinkDigitMenu], 1);
    ParsePngHotspotFromHst(quantity.bytes.get(), quantity.size, gTopMenu[kDrinkNumberMenu], 1);
    gClientView[kTaxiView].on.Create = [](WindowRecord& view) { view.on.Destroy = ViewDestroyNormal; };
    SwitchView(kTaxiView);
  }

  static WindowRecord& OnTop() { return *(gpCurSecondaryTopMenu ? gpCurSecondaryTopMenu : gpCurTopMenu); }

  // Digits; b is OK.
  void Type(std::string_view keys) {
    for (char key : keys) {
      WindowRecord& pad = OnTop();
      const uint32_t zero = &pad == &gTopMenu[kStaffLoginMenu] ? kLoginZero : kKeypadZero;
      const Hotspot* button = pad.Find(zero + (std::stoul(std::string(1, key), nullptr, 16) << 20));
      ASSERT_TRUE(button);
      Tap(pad.rcWindow.left + button->rcHotspot.left + 5, pad.rcWindow.top + button->rcHotspot.top + 5);
    }
  }

  int followed = 0;
  void OpenLogin(uint32_t purpose) {
    OpenStaffLogin(purpose, [this](const StaffId&) { ++followed; });
  }
};

TEST_F(Pads, OnlyAnAnsweredZeroOpensTheOldVipPages) {
  gnIsNewVip = 0;
  OpenLogin(kLoginForVipPopUp);
  UseQueryServers({"240.0.0.1"});
  Type("801b2468b");
  EXPECT_EQ(followed, 0);
  UseQueryServers({"10.10.1.1"});
  ASSERT_TRUE(LogInByCard("10000002"));  // any card of the staff
  EXPECT_EQ(followed, 1);

  OpenLogin(kLoginForVipPopUp);
  Type("801b1b");
  EXPECT_EQ(followed, 1);
  EXPECT_STREQ(OnTop().czNavigation, "该员工无此权限");
  OpenLogin(kLoginForVipPopUp);
  Type("801b2468b");
  EXPECT_EQ(followed, 2);
}

TEST_F(Pads, WhoSignsACallDoesNotLendHisRights) {
  LogIn({"802", false}, kMayOrder);
  OpenLogin(kLoginForCallPopUp);
  ASSERT_TRUE(LogInByCard("10000001"));
  EXPECT_EQ(followed, 1);
  EXPECT_EQ(gnStaffPermissions, kMayOrder);
  EXPECT_STREQ(gszUserName, "小李");
  EXPECT_FALSE(bIsStaffCard);
}

TEST_F(Pads, TheRightEndOfAFieldEmptiesIt) {
  OpenLogin(kLoginForThemePopUp);
  Type("777b99");
  Tap(348 + 545, 18 + 265);
  Tap(348 + 545, 18 + 195);
  Type("801b2468b");
  EXPECT_EQ(followed, 1);
}

TEST_F(Pads, AMembersPasswordIsAskedOverThePayment) {
  OpenLogin(kStaffLoginPopUp);  // any pop-up
  const auto pay = [this] { ++followed; };
  ReadMemberCard("20000002", pay);
  Type("1b");
  EXPECT_STREQ(OnTop().czNavigation, "密码验证失败，请重刷");
  EXPECT_FALSE(gCurMemberCardInfo);

  ReadMemberCard("20000002", pay);
  Type("6688");
  See("member-password");
  Type("b");
  EXPECT_EQ(followed, 1);
  EXPECT_EQ(gCurMemberCardInfo.value().fBalance, 36.5f);
  EXPECT_FALSE(gpCurSecondaryTopMenu);

  ReadMemberCard("7", pay);
  EXPECT_STREQ(OnTop().czNavigation, "会员卡信息请求失败");
  EXPECT_EQ(followed, 1);
}

TEST_F(Pads, AHeldTasteKeepsItsName) {
  AskQuantity({.tastes = {"冰镇", "常温"}});
  Press(307 + 197, 19 + 429);
  const Seen held = See("held-taste");
  const auto white = std::ranges::count_if(held.pixels, [&](const uint32_t& pixel) {
    const int at = int(&pixel - held.pixels.data()), x = at % Seen::kWidth, y = at / Seen::kWidth;
    return x > 460 && x < 545 && y > 425 && y < 470 && (pixel & 0xFFFFFF) == 0xFFFFFF;
  });
  EXPECT_GT(white, 20);
  Release(10, 300);
}

}  // namespace
}  // namespace ktv
