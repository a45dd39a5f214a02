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
  gpCurClientView = nullptr;
}

TEST_F(VipPages, TheWallPagesToItsShortLastPageAndBackByOneColumn) {
  WindowRecord& wall = *SwitchView(kVipHostessView);
  ASSERT_EQ(wall.lDBTotal, 25);
  for (auto [key, first] : {std::pair{6, 8}, {6, 16}, {6, 18}, {6, 18}, {5, 16}, {5, 8}}) {
    wall.HandleLBtnUp(uint32_t(key));
    EXPECT_EQ(wall.lCurData, first);
  }
  wall.HandleLBtnUp(0x11001023);
  EXPECT_EQ(gpCurTopMenu->lDBTotal, 3);

  OpenTopMenu(kVipCancelWorkMenu, {.userData = 25})->HandleLBtnUp(2);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "获取错误!");

  static WindowRecord report;
  report.on.Create = TopMenuVipAppCreate;
  OpenTopMenu(report, {.mode = 24});
  TapButton(report, 2);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "报告已提交");
}

TEST_F(VipPages, TheReportPageTogglesOnlyItemsThatAreThere) {
  static WindowRecord page;
  page.on.Create = VIPRoomreportViewCreate;
  SwitchView(page);
  ASSERT_EQ(page.lDBTotal, 6);
  TapButton(page, 0x002);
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
