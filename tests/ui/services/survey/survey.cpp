// What the business server hears of a survey.
#include "ui/services/survey/survey.h"

#include "ktv/cloud/business_settings.h"
#include "ui/screen.h"
#include "ui/services/survey/opinion.h"

namespace ktv {
namespace {

using namespace tests;

// Answers a survey page as its business server would and checks the text that a submitted survey
// sends. The constructor points the page at the local peer and loads its skin before the view
// opens, since opening it fetches the questions. A test then taps answers, and Submit sends them
// and takes what the peer heard. The peer works on its own thread, so lock_ guards the heard text.
class Surveys : public WithoutVenue, public Panel {
 protected:
  Surveys() {
    strcpy(m_szMyIP, "10.10.1.20");
    QueryServerInfo business = QueryServer("127.0.0.2");
    SetQueryKavimorBusinessesServer(&business, 1);
    gnIsNewSurvey = 1;
    gClientView[kMainView].on.Create = [](WindowRecord&) {};
    static const SkinFile skin = MadeSkin("CustomerSurveyNew");
    ParsePngHotspotFromHst(skin.bytes.get(), skin.size, gClientView[kSurveyView], 1);
    SwitchView(kSurveyView);
  }
  ~Surveys() override { gnIsNewSurvey = 0; }

  std::string Submit() {
    TapButton(*gpCurClientView, 0x820001);
    std::lock_guard held(lock_);
    return std::exchange(heard_, "");
  }
  std::atomic<bool> refuses_{false};

 private:
  // Nine questions whose texts fill their fields to the last byte.
  void Serve(Connection& client) {
    const std::string request = client.ReadUntil("\r\n\r\n");
    if (request.starts_with("GetAllSurvey")) {
      std::string records;
      // The 120 letters have no closing zero, so a reader that looks for one would run into the
      // next record.
      for (int id = 1; id <= 9; ++id) records += Number(id) + std::string(120, 'x');
      client.Write(Number(9) + records);
      return;
    }
    std::lock_guard held(lock_);
    if (request.starts_with("Statifaction")) heard_ += request;
    client.Write(refuses_ ? Number(1) + std::string(64, 'n') : Number(0));
  }

  std::mutex lock_;
  std::string heard_;
  // Declared last, so it starts when the lock and the text exist and is destroyed before them.
  TcpPeer business_{[this](Connection& client) { Serve(client); }, 8899, "127.0.0.2"};
};

TEST_F(Surveys, TheLongestOneGoesWholeAndItsWordsAddNoKeyAndNoLine) {
  for (uint32_t line = 1; line <= 7; ++line) TapButton(*gpCurClientView, line << 20 | 0x10004);
  gSurVeyOpinionNum = "13800138000";
  gSurVeyOpinionInfo = std::string(200, 'a') + " Phone:1\r\n\r\nCloseRoom";
  // The guest's own "Phone:1" arrives with a full-width colon and his line breaks are gone, so his
  // words can neither pass for a second key nor end the request early. The 200 letters before them
  // are not cut.
  EXPECT_EQ(Submit(),
            "StatifactionSurveyNew RoomIpAddress:10.10.1.20 SurveyResults:1,5|2,5|3,5|4,5|5,5|6,5|7,5| "
            "Phone:13800138000 Content:" +
                std::string(200, 'a') + " Phone：1CloseRoom\r\n\r\n");
  CloseTopMenu();
  EXPECT_EQ(gpCurClientView, &gClientView[kMainView]);
}

TEST_F(Surveys, ARefusedOneEndsToo) {
  refuses_ = true;
  TapButton(*gpCurClientView, 0x210001);
  // A question left untouched is still sent, with 0 as its answer.
  EXPECT_NE(Submit().find("1,0|2,2|"), std::string::npos);
  CloseTopMenu();
  EXPECT_EQ(gpCurClientView, &gClientView[kMainView]);
}

// What rises over the page does so in its 3-D frames.
TEST_F(Surveys, ItsFramesShowThePageAsItStands) {
  TapButton(*gpCurClientView, 0x210001);
  const auto page = See("survey");
  GFX3D_Display_Clear3D_ThreeBuffer(ghDisplay, nullptr, 1, 1, 0, 0);  // what an earlier page has left
  GFX3D_Display_Show(ghDisplay);
  gpCurClientView->IdlePro(0);
  GFX3D_Display_Show(ghDisplay);
  const auto frame = See("survey frame");
  for (int y = 1; y < kPanelHeight; y += 7)
    for (int x = 1; x < kPanelWidth; x += 7) ASSERT_EQ(frame.At(x, y), page.At(x, y)) << x << "," << y;
}

}  // namespace
}  // namespace ktv
