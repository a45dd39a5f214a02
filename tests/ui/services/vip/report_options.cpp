// Reports are chosen and ordered.
#include "ui/services/vip/report_options.h"

#include "ui/screen.h"
#include "ui/services/vip/vip.h"
#include "ui/window/pop_ups/message_box.h"

namespace ktv {
namespace {

using namespace tests;

// Chooses reports by tapping rows and checks the exact order that reaches the server. The
// constructor names the local peer as the business server and gives the menu its skin; opening a
// report then fetches the items, whose number items_ sets beforehand. Order presses the button and
// takes what the peer has recorded since the last call, under the lock because the peer runs on
// its own thread.
class Reports : public WithoutVenue, public Panel {
 protected:
  Reports() {
    strcpy(m_szMyIP, "10.10.1.20");
    QueryServerInfo business = QueryServer("127.0.0.2");
    SetQueryKavimorBusinessesServer(&business, 1);
    static const SkinFile skin = MadeSkin("VipNewInfo");
    ParsePngHotspotFromHst(skin.bytes.get(), skin.size, gTopMenu[kVipMenu], 1);
  }
  void TapRow(int n) { Tap(600, 189 + 75 * n + 40); }
  std::string Order(WindowRecord& window = gTopMenu[kVipMenu], uint32_t button = 2) {
    TapButton(window, button);
    std::lock_guard held(lock_);
    return std::exchange(orders_, "");
  }
  std::atomic<bool> answers_{true};
  std::atomic<int> items_{6};

 private:
  void Serve(Connection& client) {
    std::string request(4096, 0);  // sent whole, and without an end
    // recv gives -1 on failure, which resize would take for an enormous length; the floor of 0
    // turns it into an empty request.
    request.resize(std::max<ssize_t>(recv(client.Descriptor(), request.data(), request.size(), 0), 0));
    if (request.starts_with("Get_")) {
      std::string records;
      for (int n = 0; n < items_; ++n)
        records += ("项目" + std::to_string(n) + std::string(19, 0)).substr(0, 24);
      client.Write(Number(items_) + records);
      return;
    }
    std::lock_guard held(lock_);
    orders_ += request;
    if (answers_) client.Write(Number(6) + "已收到");
  }

  std::mutex lock_;
  std::string orders_;
  TcpPeer business_{[this](Connection& client) { Serve(client); }, 8899, "127.0.0.2"};
};

TEST_F(Reports, ChosenRowsGoInTheirOrderAlsoFromBeyondTheFirstFour) {
  OpenRoomReport();
  // The second tap on row 1 takes it back. After the drag the list starts at item 2, so row 3 is
  // item 5, and the order follows the list, not the taps.
  for (int row : {2, 0, 1, 1}) TapRow(row);
  Drag(600, 450, 600, 210);
  DrawAll();
  TapRow(3);
  See("room_report");
  EXPECT_EQ(Order(), "OrderRoomReport STB_IP:10.10.1.20 SerialNO: RoomReportInfo:项目0,项目2,项目5,");
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "已收到");
}

TEST_F(Reports, AnUnansweredOrderIsSentOnceAndToldAsAFailure) {
  answers_ = false;
  const ReportedHostess hostess = {"A12", "小雨"};
  OpenHostessReport(&hostess);
  TapRow(1);
  EXPECT_EQ(
      Order(),
      "OrderBarGirlReport STB_IP:10.10.1.20 BarGirlSerialNO:A12 StaffSerialNO: BarGirlReportInfo:项目1,");
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "网络错误!");
}

TEST_F(Reports, NothingIsOrderedOnAHostessWhoIsNotThere) {
  OpenHostessReport(nullptr);
  EXPECT_EQ(Order(), "");
  EXPECT_EQ(gpCurTopMenu, nullptr);
}

TEST_F(Reports, ThePageTurnsInARingAndOrdersFromAllItsPages) {
  items_ = 13;
  static WindowRecord page;
  page.on.Create = VIPRoomreportViewCreate;
  SwitchView(page, {.afterCreate = [](WindowRecord& view) {
               const SkinFile skin = MadeSkin("VipRoomReport");
               ParsePngHotspotFromHst(skin.bytes.get(), skin.size, view, 1);
             }});
  // Back from the first page leads to the last, where the first button is item 12. Forward leads
  // round to the first page, where the third is item 2.
  for (uint32_t button : {0x1000, 0x001, 0x2000, 0x003}) TapButton(page, button);
  EXPECT_EQ(Order(page, 0x41000), "OrderRoomReport STB_IP:10.10.1.20 SerialNO: RoomReportInfo:项目2,项目12,");
}

}  // namespace
}  // namespace ktv
