// The VIP pages against the stand-in venue, and the text that a hostess's card brings.
#include "device/gbk.h"
#include "ktv/cloud/business_settings.h"
#include "ui/screen.h"
#include "ui/services/vip/technicians.h"
#include "ui/services/vip/vip.h"

namespace ktv {
namespace {

using namespace tests;

TEST(StageWork, ItsTextBreaksBetweenCharactersAndLeavesEmptyLinesOut) {
  // A tab separates the lines; the first is indented by four spaces and a continued one by three.
  // In GBK a Chinese character takes two bytes, so "1" and ten characters fill 21, and a cut at 22
  // would halve the next one. Rows without a digit stay whole here, even at 34 bytes.
  const struct {
    const char *status, *card, *text;
  } cases[] = {
      {"上岗成功", "7", "    上岗成功\t    卡号:7"},
      {"佳丽余额不足，现为12元，请充值", "", "    佳丽余额不足，现为12\t   元，请充值"},
      {"佳丽余额不足，现为零，请到前台充值", "", "    佳丽余额不足，现为零，请到前台充值"},
      {"一二三四五六七八九十一二三", "", "    一二三四五六七八九十一二三"},
      {"1一二三四五六七八九十一二三", "", "    1一二三四五六七八九十\t   一二三"},
  };
  for (const auto& c : cases) {
    StageWorkReply reply = {};
    gbk::Copy(reply.Status, c.status);
    gbk::Copy(reply.SerialoNo, c.card);
    EXPECT_EQ(StageWorkText(reply), c.text);
  }
}

class VipPages : public Panel {
 protected:
  VipPages() {
    LoadPictures();
    QueryServerInfo business = QueryServer("10.10.1.1");
    SetQueryKavimorBusinessesServer(&business, 1);
    gnIsNewVip = gnVIPPassword = 1;
  }
};

TEST_F(VipPages, TheStaffNumberStaysBetweenThemAndGoesWithAnyOtherPage) {
  WindowRecord other;
  other.on.Create = [](WindowRecord&) {};
  for (uint32_t tile : {1, 2}) {
    gbk::Copy(szVipStaffNo, "801");
    SwitchView(kVipMainView);
    gpCurClientView->HandleLBtnUp(tile);
    gpCurClientView->HandleLBtnUp(0);
    EXPECT_EQ(gpCurClientView, &gClientView[kVipMainView]);
    gpCurClientView->HandleLBtnUp(tile);
    EXPECT_STREQ(szVipStaffNo, "801");
    SwitchView(other);
    EXPECT_STREQ(szVipStaffNo, "");
  }
  // The current view still points at the local window, which is destroyed when the test returns.
  gpCurClientView = nullptr;
}

TEST_F(VipPages, TheWallPagesToItsShortLastPageAndBackByOneColumn) {
  WindowRecord& wall = *SwitchView(kVipHostessView);
  ASSERT_EQ(wall.lDBTotal, 25);
  // Pages step by eight, but a third page from 24 would show one hostess. It starts at 18 instead
  // and shows the last seven; going back leads to 16, the start of a regular page.
  for (auto [key, first] : {std::pair{6, 8}, {6, 16}, {6, 18}, {6, 18}, {5, 16}, {5, 8}}) {
    wall.HandleLBtnUp(uint32_t(key));
    EXPECT_EQ(wall.lCurData, first);
  }
  wall.HandleLBtnUp(0x11001023);
  EXPECT_EQ(gpCurTopMenu->lDBTotal, 3);

  // With 25 hostesses the last index is 24, so 25 is the first that names nobody.
  OpenTopMenu(kVipCancelWorkMenu, {.userData = 25})->HandleLBtnUp(2);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "获取错误!");

  // Static because it is still an open menu, below the message, when the test ends.
  static WindowRecord report;
  report.on.Create = TopMenuVipAppCreate;
  OpenTopMenu(report, {.mode = 24});
  TapButton(report, 2);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "报告已提交");
}

TEST_F(VipPages, TheWallsSearchOpensTheKeyboard) {
  SwitchView(kVipHostessView)->HandleLBtnUp(1);
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kVipSpellMenu]);
}

TEST_F(VipPages, APressedPhotoRedrawsOnlyTheCardOfAFreeHostess) {
  LockGuard windows(gDCMutex);  // as on the message thread: the cards' loaders show no frame meanwhile
  WindowRecord& page = *SwitchView(kVipSelectView);
  Hotspot photo;
  photo.dwID = 0x11002112;  // of the second card
  const auto badgeAfterPress = [&](const char* state) {
    gbk::Copy(TechnicianAt(1)->szState, state);
    page.Show(&photo, kShowPressed);
    const Seen seen = See(state);
    std::vector<uint32_t> badge;
    for (int n = 0; n < 80; ++n) badge.push_back(seen.At(336 + n, 198 + n));
    return badge;
  };
  gbk::Copy(TechnicianAt(1)->szState, "Selected");
  // Her card has to be on the screen as selected before the presses, or there would be no badge to
  // keep.
  page.HandleLBtnUp(0x11002007);  // a call, which draws her card
  const auto before = badgeAfterPress("Selected");
  // The record now says "Working" but the old badge stays, so the press did not redraw the card.
  // "Free" comes last because it does redraw it.
  EXPECT_EQ(badgeAfterPress("Working"), before);
  EXPECT_NE(badgeAfterPress("Free"), before);
}

TEST_F(VipPages, AHostessWithoutANumberKeepsHerOwnState) {
  constexpr int kAtWork = 2;
  SwitchView(kVipSelectView);
  Call(*TechnicianAt(0), Ask::kBusiness);
  ASSERT_STREQ(TechnicianAt(0)->szState, "Selected");
  // Without a number only her index tells her from the others, and the first hostess is "Selected"
  // at this moment.
  gbk::Copy(TechnicianAt(kAtWork)->szSerialNo, "");
  gnVipPower = kMayTakeOffDuty;
  WindowRecord details;
  details.llUserData = kAtWork;
  TakeTechnicianOffDuty(details, 0);
  EXPECT_STREQ(TechnicianAt(kAtWork)->szState, "Free");
  EXPECT_FALSE(gpCurTopMenu);
}

TEST_F(VipPages, TheReportPageTogglesOnlyItemsThatAreThere) {
  static WindowRecord page;
  page.on.Create = VIPRoomreportViewCreate;
  SwitchView(page);
  ASSERT_EQ(page.lDBTotal, 6);
  TapButton(page, 0x002);
  // Sent straight to the handler, as a seventh item is not there to be tapped. Neither of its
  // faces, 0x007 and 0x107, may come alive.
  page.HandleLBtnUp(0x207);
  See("room_report_page");
  EXPECT_TRUE(page.Find(0x102)->wFlags & kLive);
  for (uint32_t hidden : {0x002, 0x101, 0x007, 0x107})
    EXPECT_FALSE(page.Find(hidden)->wFlags & kLive) << hidden;
  TapButton(page, 0x41000);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "报告已提交");
  EXPECT_EQ(gpCurClientView, &page);
}

}  // namespace
}  // namespace ktv
