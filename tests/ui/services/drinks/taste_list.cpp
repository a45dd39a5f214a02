// The list of tastes and of calls, against a business server with seven of each.
#include "ui/services/drinks/taste_list.h"

#include <algorithm>
#include <mutex>

#include "ktv/cloud/business_settings.h"
#include "ui/screen.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/drinks/keypads.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

using namespace tests;

class TasteList : public WithoutVenue, public Panel {
 protected:
  TasteList() {
    strcpy(m_szMyIP, "10.10.1.20");
    QueryServerInfo business = QueryServer("127.0.0.2");
    SetQueryKavimorBusinessesServer(&business, 1);
    gnIsNewCall = 0;
  }

  WindowRecord& Open(uint32_t kind, const char* skinName) {
    static WindowRecord list;
    list.on.Create = NewDrinkTasteTopMenuCreate;
    OpenTopMenu(list, {.top = kind, .mode = 4, .afterInitialize = [=](WindowRecord& menu) {
                         const SkinFile skin = MadeSkin(skinName);
                         ParsePngHotspotFromHst(skin.bytes.get(), skin.size, menu, 1);
                       }});
    return list;
  }
  std::string Heard() {
    std::lock_guard held(lock_);
    return std::exchange(heard_, "");
  }

 private:
  void Serve(Connection& client) {
    constexpr int kRows = 7;
    std::string request(4096, 0);  // sent whole, and without an end
    request.resize(std::max<ssize_t>(recv(client.Descriptor(), request.data(), request.size(), 0), 0));
    std::string records;
    for (int n = 0; n < kRows; ++n) {
      if (request == "GetCallType") records += Number(10 + n);
      records += ("名称" + std::to_string(n) + std::string(64, 0)).substr(0, 64);
    }
    std::lock_guard held(lock_);
    heard_ += request;
    client.Write(request.starts_with("Call ") ? Number(0) : Number(kRows) + records);
  }

  std::mutex lock_;
  std::string heard_;
  TcpPeer business_{[this](Connection& client) { Serve(client); }, 8899, "127.0.0.2"};
};

TEST_F(TasteList, ATasteIsChosenFromTheShortLastPage) {
  WindowRecord& list = Open(kTasteListPopUp, "NewDrinkTaste");
  EXPECT_EQ(Heard(), "Lookup_Tastes TasteGroupID:4");
  TapButton(list, kFirstTaste);
  See("taste_list");
  for (uint32_t key : {kPreviousTastes, kFirstTaste + 1, kFirstTaste + 2}) TapButton(list, key);
  EXPECT_STREQ(list.czNavigation, "名称6");
  EXPECT_EQ(Heard(), "");
  TapButton(list, kKeypadClose);
  EXPECT_FALSE(gpCurTopMenu);
}

TEST_F(TasteList, ARowOfTheCallsCallsStaff) {
  WindowRecord& list = Open(kCallTypeListPopUp, "NewDrinkCallType");
  EXPECT_EQ(Heard(), "GetCallType");
  See("call_type_list");
  for (uint32_t key : {kNextTastes, kFirstTaste + 2, kFirstTaste}) TapButton(list, key);
  EXPECT_EQ(Heard(), "Call MachineIpAddress:10.10.1.20 RoomIpAddress:10.10.1.20 CallTypeID:15");
}

}  // namespace
}  // namespace ktv
