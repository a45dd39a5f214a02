// Guests call the staff: at once, or the kind that they choose.
#include "ui/services/staff_call/call_staff.h"

#include "device/command_line.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/staff_call.h"
#include "ui/screen.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/screen_state.h"
#include "ui/window/service_slots.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

using namespace tests;

// Plays the business server that the box calls: Offer sets the kinds of call it lists, refusal_
// makes it refuse, and Called tells what was asked of it. Its thread and the test share the lists,
// so these are used under lock_.
class CallingStaff : public Panel {
 protected:
  CallingStaff() {
    gKtvsvrip.Set("");
    strcpy(m_szMyIP, "10.10.1.20");
    strcpy(gDBSvrip, "127.0.0.4");
    QueryServerInfo business = QueryServer("127.0.0.2");
    SetQueryKavimorBusinessesServer(&business, 1);
    gBoxType = kMainBox;
    gnShowCancelCall = 0;
    gClientView[kTaxiView].on.Create = [](WindowRecord& view) { view.on.Destroy = ViewDestroyNormal; };
    SwitchView(kTaxiView);
    // The skin is made once and kept for all tests, while its buttons are read into the menu anew
    // each time.
    static const SkinFile skin = MadeSkin("JustCall");
    ParsePngHotspotFromHst(skin.bytes.get(), skin.size, gTopMenu[kCallStaffMenu], 1);
  }
  ~CallingStaff() override { gnShowCancelCall = 0; }

  void Offer(std::initializer_list<const char*> names) {
    std::lock_guard held(lock_);
    types_.clear();
    for (const char* name : names) {
      // A record has 68 bytes: the number in the first four, then the name, filled up with zeros.
      // The name may have 63 bytes at most. Numbers start at 100, so the second kind is 101.
      char record[68] = {};
      const int32_t id = 100 + int(types_.size());
      memcpy(record, &id, sizeof id);
      strcpy(record + 4, name);
      types_.push_back(std::string(record, sizeof record));
    }
  }
  // Hands the requests over and forgets them, so the next check sees only what came after it.
  std::string Called() {
    std::lock_guard held(lock_);
    return std::exchange(called_, "");
  }
  // While this is empty, calls are accepted; otherwise it is the reason sent back.
  std::string refusal_;
  // The pop-up's tile n, at rest
  void TapTile(int n) { Tap(653 + 85 * n + 40, 480); }

 private:
  void Serve(Connection& client) {
    std::string request(512, 0);  // sent whole, and without an end
    // A failed recv gives -1, which becomes an empty request.
    request.resize(std::max<ssize_t>(recv(client.Descriptor(), request.data(), request.size(), 0), 0));
    std::lock_guard held(lock_);
    if (request.starts_with("GetCallType")) {
      std::string records;
      for (const std::string& type : types_) records += type;
      client.Write(Number(int32_t(types_.size())) + records);
      return;
    }
    called_ += request;
    std::string reason = refusal_;
    // The reason has a fixed length of 64 bytes, so it is padded with zeros or cut.
    reason.resize(64);
    client.Write(refusal_.empty() ? Number(0) : Number(1) + reason);
  }

  std::mutex lock_;
  std::vector<std::string> types_;
  std::string called_;
  struct OwnPorts {
    OwnPorts() { gStandInVenue.reset(); }
  } ports_;
  TcpPeer business_{[this](Connection& client) { Serve(client); }, 8899, "127.0.0.2"};
};

// The result is 1 when the staff was called, 0 when that failed and 3 when the button has closed
// its pop-up. With a single kind there is nothing to choose, so it goes out without a menu.
TEST_F(CallingStaff, OneKindIsCalledAtOnce) {
  Offer({"服务员"});
  EXPECT_EQ(KRCallService(), 1);
  EXPECT_NE(Called().find("RoomIpAddress:10.10.1.20 CallTypeID:100"), std::string::npos);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "呼叫成功!");
  EXPECT_EQ(KRCallService(), 3);  // the button closes what it has opened
  refusal_ = "服务员正忙";
  EXPECT_EQ(KRCallService(), 0);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "服务员正忙");
  CloseTopMenu();
  refusal_.clear();
  gnShowCancelCall = 1;
  EXPECT_EQ(KRCallService1(), 1);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "呼叫成功!") << "it knows no cancelling";
  gnShowCancelCall = 0;
  CloseTopMenu();
  Offer({});
  EXPECT_EQ(KRCallService(), 0);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "获取呼叫类型失败!");
}

TEST_F(CallingStaff, GuestsChooseAmongKinds) {
  Offer({"服务员", "DJ", "保洁", "音响师"});
  EXPECT_EQ(KRCallService(), 1);
  ASSERT_EQ(gTopMenuID, 0xf0e0002u);
  See("call-staff");
  // Tiles are 85 pixels wide and start at 653, so this is the middle of tile 1, whose number is
  // 101.
  Press(653 + 85 + 40, 480);
  See("call-staff-pressed");
  Release(653 + 85 + 40, 480);
  EXPECT_NE(Called().find("CallTypeID:101"), std::string::npos);
  ASSERT_NE(gpCurSecondaryTopMenu, nullptr);
  EXPECT_STREQ(gpCurSecondaryTopMenu->czNavigation, "呼叫成功!");
  See("call-staff-called");
  CloseSecondaryTopMenu();
  Press(653 + 40, 480);
  // 200 pixels along is tile 2, not the pressed tile 0, so nothing is called.
  Release(653 + 200, 480);  // thought better of it
  EXPECT_EQ(Called(), "");
  EXPECT_EQ(KRCallService(), 3);
  EXPECT_EQ(gpCurTopMenu, nullptr);
}

TEST_F(CallingStaff, ManyKindsAreDragged) {
  gnShowCancelCall = 1;
  Offer({"服务员", "DJ", "保洁", "音响师", "经理", "水果", "酒水", "灯光师"});
  EXPECT_EQ(KRCallService(), 1);
  // Eight kinds and the cancel tile need 9 * 85 = 765 pixels, so the last is reached by dragging.
  // The drag begins on a tile but must not call it.
  Drag(1050, 480, 650, 480, 20);
  See("call-staff-dragged");
  EXPECT_EQ(Called(), "");
  Tap(1040, 480);  // the last one: cancel
  EXPECT_NE(Called().find("CancelCall StaffNo:"), std::string::npos);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "取消呼叫成功");
}

TEST_F(CallingStaff, ANumberOfThingsWaitsForTheStaffsLogin) {
  TcpPeer partner([](Connection& client) {
    client.Read(22);
    const std::string body = "\r\n116\r\n0\r\n\r\n\r\n\r\n1\r\n12\r\n纸巾\r\n\r\n1\r\n按包\r\n\r\n\r\n\r\n*";
    // The six digits of the length count themselves, hence the 6 added to the body.
    client.Write(CommandText("%06d", int(body.size()) + 6) + body);
    client.WaitForEnd();
  });
  SetTovelServer("127.0.0.1:" + std::to_string(partner.Port()));
  ASSERT_EQ(KRCallService(), 1);
  constexpr int kLeft = 653, kTop = 411;
  TapTile(0);
  for (int x : {42, 78, 60}) Tap(kLeft + x, kTop + 115);
  Tap(kLeft + 38, kTop + 115);
  EXPECT_EQ(gnTovelServiceNum, 3);
  Press(kLeft + 40, kTop + 115);
  // A press on a button within the tile must leave the tile's own background as it was.
  EXPECT_EQ(*PixelsOf(ghScrMemDC2, kLeft + 40, kTop + 10), 0x33FFFFFFu) << "the tile is not lit";
  Release(kLeft + 40, kTop + 140);  // on another button
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kCallStaffMenu]);
  Tap(kLeft + 40, kTop + 140);
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kStaffLoginMenu]);
  SetTovelServer("");
}

TEST_F(CallingStaff, AGameGoesOnWhenThePopUpCloses) {
  static int resumed;
  resumed = 0;
  // Closing the menu over the game's page must resume the game exactly once. The slot is global
  // and is emptied again at the end.
  gServiceSlots.resumeStarSlap = [] { ++resumed; };
  gpCurClientView->dwTopID = kStarSlapInPlayPage;
  Offer({"服务员", "DJ"});
  ASSERT_EQ(KRCallService(), 1);
  EXPECT_EQ(KRCallService(), 3);
  EXPECT_EQ(resumed, 1);
  gServiceSlots.resumeStarSlap = nullptr;
}

}  // namespace
}  // namespace ktv
