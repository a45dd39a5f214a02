// Cloud services, codes and statistics against the stand-in venue (venue/venue.py), which runs beside the
// test.
#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <memory>
#include <string>

#include "device/gbk.h"
#include "device/program.h"
#include "ktv/cloud/advertisements.h"
#include "ktv/cloud/module_list.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/cloud/service_info.h"
#include "ktv/cloud/staff_call.h"
#include "ktv/cloud/statistics.h"
#include "ktv/cloud/talent_show.h"
#include "ktv/net/http_services.h"
#include "ktv/play_state.h"
#include "ktv/venue.h"
#include "platform/plat.h"
#include "support/stand_in_venue.h"
#include "widget/screens.h"
#include "widget/window.h"

namespace ktv {
namespace {

using tests::Eventually;
using tests::HttpPeer;
using tests::HttpRequest;

// The real stand-in servers on the world's network.
class Services : public testing::Test {
 protected:
  // Runs once for the whole suite: its tests share one venue and the program's global state, so
  // what one test changes is still changed in the next.
  static void SetUpTestSuite() {
    venue = std::make_unique<tests::StandInVenue>();
    ASSERT_TRUE(venue->IsReady());
    strcpy(m_szMyIP, "10.10.1.20");
    strcpy(m_szRealIP, "10.10.1.20");
    gKtvsvrip.Set("10.10.1.1");
    gTransfersvrip.Set("10.10.1.1");
    gpVersionPath.Set("modules");
    tests::UseQueryServers({"10.10.1.1"});
    QueryServerInfo server = tests::QueryServer("10.10.1.1");
    // The three kinds of cloud service all lead to the venue's one address; a test that wants a
    // dead or different server sets that kind anew.
    SetQueryKavimorBusinessesServer(&server, 1);
    SetQueryCloudKtvSongServer(&server, 1);
    SetQueryKavimorServiceServer(&server, 1);
    KM_Init();
    ghDC = GetWindowDC(nullptr);
  }
  static void TearDownTestSuite() {
    // The venue goes last, so that its servers are still there while the program shuts down.
    KM_Destroy();
    Plat_Shutdown();
    venue.reset();
  }
  static std::unique_ptr<tests::StandInVenue> venue;
};
std::unique_ptr<tests::StandInVenue> Services::venue;

// What a phone's camera would read in a context.
std::string ReadCode(const CodePicture& code) {
  // Writes the picture as a binary PPM file, lets zbarimg decode it and returns the first line
  // that it prints. A picture in which no code is found gives an empty text, which differs from
  // the text for a missing context.
  if (!code.dc) return "no picture";
  // /dev/shm lies in memory. The name is fixed, so two runs on one machine would write over each
  // other's picture.
  std::ofstream file("/dev/shm/code.ppm", std::ios::binary);
  file << "P6 " << code.width << " " << code.height << " 255\n";
  for (int y = 0; y < code.height; ++y) {
    for (int x = 0; x < code.width; ++x) {
      uint32_t c = PixelsOf(code.dc.get(), x, y)[0];
      // A pixel holds red, green and blue in bits 16 to 23, 8 to 15 and 0 to 7; PPM wants them as
      // three bytes in this order. The top byte is dropped by the casts.
      file << char(c >> 16) << char(c >> 8) << char(c);
    }
  }
  // The stream must be closed first, or zbarimg could find a file whose last bytes are still in
  // the buffer.
  file.close();
  FILE* reader = popen("zbarimg -q --raw /dev/shm/code.ppm", "r");
  // Zeroed, so that the text is empty when the reader prints nothing.
  char text[200] = {};
  (void)!fgets(text, sizeof text, reader);
  pclose(reader);
  return std::string(text, strcspn(text, "\n"));
}

TEST_F(Services, TheRoomsCodesCanBeRead) {
  KRInitRoombindQRCodeImageToDC();
  EXPECT_EQ(gcWxCode_a.Get(), "R100520");
  EXPECT_EQ(ReadCode(gQRCodeDcInfo_st[0].pictures[0]), "http://room.test/R100520");
  EXPECT_EQ(ReadCode(gQRBindDcInfo_st[0].pictures[0]), "http://wechat.test/R100520");
  EXPECT_EQ(ReadCode(gQRBindDcInfo_st[1].pictures[0]), "http://alipay.test/R100520");
  EXPECT_FALSE(IsCodeMissing());
  // With one picture taken away, the update for this tag alone must bring it back.
  gQRBindDcInfo_st[0].pictures[0] = {};
  KRUpdateWxRoomQRCodeImagToDC(kWeChatTag, 0);
  EXPECT_EQ(ReadCode(gQRBindDcInfo_st[0].pictures[0]), "http://wechat.test/R100520");

  // Quotes, a backslash, blanks and signs with a meaning in web addresses must reach the code
  // unchanged. The camera's text is UTF-8, so the expected one is converted before they are
  // compared.
  const char text[] = "a\"b\\c 100% #1??唱歌?x=1&y=2";
  CodePicture any{MemoryDC(GetQRCodeDCByStr(text, 200, 200)), 200, 200};
  EXPECT_EQ(ReadCode(any), gbk::ToUtf8(text).value());
}

TEST_F(Services, SoftwareStandsInItsPlaces) {
  gnSoftwareCount = KRInitSoftwareQRCodeImageToDC(nullptr);
  EXPECT_EQ(gnSoftwareCount, 9);
  EXPECT_EQ(gQRCodeDcInfo_st[1].name, "微信点歌");
  EXPECT_EQ(gQRCodeDcInfo_st[2].name, "生活号点歌");
  EXPECT_EQ(gQRCodeDcInfo_st[3].name, "移动悦唱屋");
  EXPECT_TRUE(gQRCodeDcInfo_st[1].pictures[0].dc);
  // The local ID is not the place in the array: this program stands at index 3 and has ID 11. An
  // unknown name gives -1.
  EXPECT_EQ(KRGetSoftWareLocalIDbyName("移动悦唱屋"), 11);
  EXPECT_EQ(KRGetSoftWareLocalIDbyName("无"), -1);
}

TEST_F(Services, PagesGetTheirInformation) {
  GetKtvMsgInfo();
  ASSERT_TRUE(VenueInfo());
  EXPECT_EQ(VenueInfo()->name, "演示店");
  GetWeatherInfo();
  ASSERT_TRUE(gpWeather);
  EXPECT_EQ(gbk::Field(gpWeather->iconUrl), "http://10.10.1.1/weather/cloudy.png");
  EXPECT_TRUE(gpWeatherImage->mBitmap);
  // The return value is the number of games that are on, the same as gamesOn.
  EXPECT_EQ(KRGetLotteryNewTypes(), 3);
  EXPECT_EQ(gLotterySwitch.gamesOn, 3);
  EXPECT_EQ(gLotterySwitch.defaultGame, 1);
  EXPECT_EQ(gLotterySwitch.games[2], 3);
  GetRedPacketList();
  ASSERT_TRUE(gpRedPackList);
  EXPECT_EQ(gpRedPackList->sender.nickname, "小李");
  GetRedPacketQRCode();
  EXPECT_EQ(gRedPacketSmallCode.width, 138);
}

TEST_F(Services, ANewModuleListWaitsForTheFirstPage) {
  GetNewModuleListInfo();
  ASSERT_EQ(gOnlineModules.list.size(), 2u);
  EXPECT_EQ(gOnlineModules.list[0].szModuleName, "生日派对");
  EXPECT_TRUE(gOnlineModules.pictures[0]);
  // A module without a background still has its empty place in the list, so that one index serves
  // modules, pictures and backgrounds alike.
  EXPECT_FALSE(gOnlineModules.backgrounds[0]);
  EXPECT_TRUE(gOnlineModules.pictures[1]);
  EXPECT_FALSE(GetOnlineModuleBgPic("http://10.10.1.1/modules/online_h/nowhere.png"))
      << "the server lacks it";
  EXPECT_EQ(CheckModuleIsOnline(902), 1);
  EXPECT_EQ(CheckModuleIsOnline(903), 0);
  // Asking again for an unchanged list must leave the update empty.
  GetNewModuleListInfo();
  EXPECT_TRUE(gOnlineModulesUpdate.list.empty()) << "nothing is new";
  // Changes one address in the list that is held, which makes the server's list count as new at
  // the next question.
  gOnlineModules.list[1].szModuleBGpic = "http://10.10.1.1/old.png";
  GetNewModuleListInfo();
  // The update holds the whole new list, not just the module that differs, while the list in use
  // stays as it was.
  EXPECT_EQ(gOnlineModulesUpdate.list.size(), 2u);
  EXPECT_EQ(gOnlineModules.list[1].szModuleBGpic, "http://10.10.1.1/old.png");
}

TEST_F(Services, TheTalentShowHasItsCode) {
  EXPECT_GT(GetXuanxiuStatus(), 0);
  EXPECT_EQ(GetXuanxiuTvInfo(720), 1);
  EXPECT_EQ(TalentShow()->pictureW, 120);
  EXPECT_EQ(TalentShow()->shareHotspots, "talentshow/MusicShare.hst");
  EXPECT_EQ(GetXuanxiuTvInfo(480), 1);
  // The code is made for whatever room code is set at the moment. Success is 0 here, unlike
  // GetXuanxiuTvInfo, which returns 1.
  gcWxCode_a.Set("R1");
  PicturePtr image;
  EXPECT_EQ(GetXuanxiuCode(120, 120, image), 0);
  EXPECT_TRUE(image);
}

TEST_F(Services, AStaffCallIsTakenOnlyWhenAServerAnswers) {
  auto types = StaffCallTypes();
  ASSERT_EQ(types.size(), 1u);
  EXPECT_EQ(SendStaffCall(types[0].id).outcome, ActOutcome::kDone);
  // An address from a reserved block, where nothing answers.
  QueryServerInfo nobody = tests::QueryServer("240.0.0.1");
  SetQueryKavimorBusinessesServer(&nobody, 1);
  EXPECT_EQ(SendStaffCall(3).outcome, ActOutcome::kUnanswered);
}

// ---- Requests as they go out

struct Told {
  // The server adds bodies from its own thread while the test searches them. With takes the lock
  // itself, so a caller must not hold it.
  std::mutex lock;
  std::vector<std::string> bodies;

  // Other tests' songs and films have left events too.
  std::vector<std::string> With(std::string_view part) {
    std::lock_guard hold(lock);
    std::vector<std::string> found;
    for (const std::string& body : bodies) {
      if (body.find(part) != std::string::npos) found.push_back(body);
    }
    return found;
  }
};

TEST(Statistics, EventsWaitForTheServerAndArriveOnce) {
  strcpy(m_szMyIP, "10.0.0.5");
  gTransfersvrip.Set("127.0.0.1");
  KRSaveUpdateThread();
  // Module 7 has the number M7, and it is the only one that has a number.
  ModuleUniqueNo number = {7, "M7"};
  SetModuleUniqueNumbers({&number, 1});
  // The mode is a set of bits: bits 0 and 2 of 0b101 go out as "1,3,", counted from 1. The quotes
  // and the backslash in the name must survive the JSON.
  SaveSelectMediaData(2, 1, "0001234", "他说\"好\\听\"", "", 7, 0b101, "");
  // Module 8 has no number, and this event must never reach the server.
  SaveSelectMediaData(2, 1, "0001235", "not told", "", 8, 1, "");
  SaveOperateButtonData(1, 1, 1, 0, StaticUnique(30));
  SaveModuleData(1, 1, 1, 7, "");
  SaveModuleData(1, 1, 1, 7, "");  // ends the first visit and begins none
  AddModuleDataToChain("elsewhere");
  // Given in milliseconds and sent in whole seconds, cut rather than rounded: 61'999 becomes 61.
  SaveSongPlayTime("0001234", 61'999);
  SaveMovieMaiDianData(2, 1, "", "not told", "", "", 1);

  Told told;
  // The server appears only after the events have been saved, so they have to be kept until it can
  // be reached.
  tests::HttpPeer server(
      [&](const HttpRequest& request) {
        std::lock_guard hold(told.lock);
        told.bodies.push_back(request.body);
        return tests::HttpReplyText("{}");
      },
      8765);
  // The searched parts run across two JSON fields, quotes included, to pick out one kind of event
  // by its neighbouring names.
  auto haveCome = [&] {
    return !told.With("song_name").empty() && !told.With("0001234\",\"play_time").empty() &&
           !told.With("M7\",\"total").empty();
  };
  constexpr int kLongest = 60'000;  // behind events that other tests have left for servers which are gone
  EXPECT_TRUE(Eventually(haveCome, kLongest));
  SaveChuanShaoMediaData(6, 5, 3, "10.0.0.5");
  EXPECT_TRUE(Eventually([&] { return !told.With("cut_position").empty(); }, kLongest));
  // Sending must be over before the counts below, or a late request could still change them.
  StopStatistics();
  // Every connection has brought one body with a data type.
  EXPECT_EQ(size_t(server.Connections()), told.With("datatype").size()) << "no empty ones";
  EXPECT_TRUE(told.With("not told").empty());
  ASSERT_EQ(told.With("song_name").size(), 1u);
  Json song = Json::Parse(told.With("song_name")[0]);
  EXPECT_EQ(song["song_name"].Text(), "他说\"好\\听\"");
  EXPECT_EQ(song["click_mode"].Text(), "1,3,");
  EXPECT_EQ(song["uniqueno"].Text(), "M7");
  EXPECT_EQ(told.With("A100000032").size(), 1u);
  // The whole body is compared, so the order of its fields and the quotes around its numbers are
  // part of the form.
  EXPECT_EQ(
      told.With("0001234\",\"play_time"),
      (std::vector<std::string>{R"({"datatype":"8","song_id":"0001234","play_time":"61","skin_type":"0"})"}));
  EXPECT_EQ(told.With("M7\",\"total").size(), 1u);
  EXPECT_TRUE(told.With("elsewhere").empty());
}

TEST(Lottery, AnOlderServerIsAskedForEachGame) {
  tests::TcpPeer cloud(
      [](tests::Connection& client) {
        // Only the question for game 302 gets a 1. Everything else, any question of the newer kind
        // included, gets a 2, and from that the program must work out its games by itself.
        const std::string request = client.ReadUntil("\r\n\r\n");
        client.Write(tests::Number(request.starts_with("GetStbLotteryCanUseService GameCode:302 ") ? 1 : 2));
      },
      11210, "127.0.0.3");
  const QueryServerInfo server = tests::QueryServer("127.0.0.3");
  SetQueryCloudKtvSongServer(&server, 1);
  EXPECT_EQ(KRGetLotteryTypes(), 2);
  EXPECT_EQ(gLotterySwitch.games[1], 3);
}

TEST(HttpServices, RequestsKeepTheirForm) {
  std::vector<std::string> asked;
  tests::HttpPeer server(
      [&](const HttpRequest& request) {
        asked.push_back(request.method + " " + request.path + " " + request.body);
        // The three UTF-8 bytes of one Chinese character, which is why the length below is 3.
        return tests::HttpReplyText("\xE6\xAD\x8C");
      },
      8008);
  gTransfersvrip.Set("127.0.0.1");
  HttpQuery query;
  // The ampersand is escaped, since it would begin another parameter, and the line end is dropped,
  // since it would end the request line. The Chinese character goes out as plain UTF-8.
  query.Add("name", "a&b=歌\r\n").Add("n", 3);
  AskTransferServer("stb/x", query);
  AskTransferServer("stb/x");
  // A cloud address is not asked directly: it travels as JSON to the transfer server's tranproxy,
  // with its quotes escaped.
  AskCloud("http://users.cloud/a?b=\"1\"");
  char* reply = nullptr;
  int length = 0;
  EXPECT_EQ(GetMsgInfoByHttpServerInfo(1, "stb/y", "", "0", "get", "{\"a\":1}", &reply, &length, "127.0.0.1",
                                       "8008"),
            1);
  EXPECT_STREQ(reply, "歌");
  EXPECT_EQ(length, 3);
  // The reply is allocated for the caller, who has to free it.
  free(reply);
  // With 2 as its first argument the call fails without asking anybody: the list below has no
  // request for it.
  EXPECT_EQ(GetMsgInfoByHttpServerInfo(2, "stb/y", "", "", "", "", &reply, &length, "127.0.0.1", "8008"), 0);
  EXPECT_EQ(
      asked,
      (std::vector<std::string>{
          "GET /stb/x?name=a%26b=\xE6\xAD\x8C&n=3 ", "GET /stb/x ",
          R"(POST /stb/tranproxy {"url":"http://users.cloud/a?b=\"1\"","expire":"0","method":"get","param":""})",
          R"(POST /stb/y {"a":1})"}));
}

TEST(HttpServices, ModuleListsWithoutAListHoldNothing) {
  std::string message;
  // A byte order mark before the JSON is skipped. The total promises nine modules, but without a
  // list there are none; the message is read all the same.
  EXPECT_TRUE(ReadModuleList("\xEF\xBB\xBF{\"code\":200,\"total\":9,\"msg\":\"ok\"}", message).empty());
  EXPECT_EQ(message, "ok");
  EXPECT_TRUE(ReadModuleList("nonsense", message).empty());
  // A picture that is only a file name is completed with this address.
  gKtvsvrip.Set("1.2.3.4");
  auto modules = ReadModuleList(R"({"code":200,"list":[{"nSubModuleID":5,"szModulePic":"a.png"}]})", message);
  ASSERT_EQ(modules.size(), 1u);
  EXPECT_EQ(modules[0].szModulePic, "http://1.2.3.4/modules/online_h/a.png");
  EXPECT_EQ(modules[0].szDataUniqueNo, "");
}

}  // namespace
}  // namespace ktv
