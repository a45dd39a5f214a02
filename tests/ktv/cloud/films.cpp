// The film catalogue and the partner's service, against servers that answer what they like.

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <mutex>

#include "device/gbk.h"
#include "ktv/cloud/film_orders.h"
#include "ktv/cloud/film_service.h"
#include "ktv/play_state.h"
#include "ktv/venue.h"

namespace ktv::tests {
namespace {

constexpr char kPartnerFirst[] =
    R"({"code":200,"list":[{"libraryid":9,"lsmovie":0,"isbuy":1,"watchtime":70},{"libraryid":4,"lsmovie":1}]})";

class Films : public testing::Test {
 protected:
  Films() {
    const QueryServerInfo server = QueryServer("127.0.0.2");
    SetQueryCloudKtvSongServer(&server, 1);
    strcpy(m_szMyIP, "10.10.1.20");
    gzMovieAppSvrIp = partner_.Url("").substr(strlen("http://"));
    gnHwMoviePlayer = 1;
    gnStbMControlState = MCONTROL_NOTHING;
    Say("GetMovieLeftNav", kPartnerFirst);
    Say("/app/reg.do", R"({"code":1})");
  }
  ~Films() override {
    StopFilmService();
    setMovieType(kNoPartnerLibrary);
    gnHwMoviePlayer = gnStbMControlState = 0;
  }

  void Say(const std::string& name, const std::string& gbk) {
    std::lock_guard held(lock_);
    replies_[name] = gbk::ToUtf8LeavingOut(gbk);
  }
  int Heard(std::string_view part) {
    std::lock_guard held(lock_);
    return int(
        std::ranges::count_if(heard_, [&](const std::string& text) { return text.find(part) != text.npos; }));
  }

 private:
  std::string Answer(const std::string& request) {
    std::lock_guard held(lock_);
    heard_.push_back(request);
    return replies_[request.substr(0, request.find_first_of(" ?"))];
  }

  std::mutex lock_;
  std::map<std::string, std::string> replies_;
  std::vector<std::string> heard_;
  TcpPeer cloud_{[this](Connection& client) {
                   const std::string reply = Answer(client.ReadUntil("\r\n\r\n"));
                   client.Write(Number(int(reply.size())) + reply);
                 },
                 11210, "127.0.0.2"};
  HttpPeer partner_{[this](const HttpRequest& request) { return HttpReplyText(Answer(request.path)); }};
};

TEST_F(Films, AListOfAnyShapeGivesFilmsOrNone) {
  const struct {
    const char* reply;
    size_t films;
    int code;
    const char* message;
  } cases[] = {
      {R"({"code":200,"list":[{"data":[{},{},{}]},{"data":[{"nID":5},7]}]})", 2, 200, ""},
      {R"({"code":200,"list":[{"data":[{}]},{"paystate":1}]})", 0, 200, ""},
      {R"({"code":200,"list":[{"data":{"nID":5}}]})", 0, 200, ""},
      {R"({"code":200,"list":"films"})", 0, 200, ""},
      {R"({"code":403,"msg":"维护中","list":[{"data":[{}]}]})", 0, 403, "维护中"},
      {"[1,2]", 0, 0, ""},
      {"<html>", 0, 0, "获取数据失败，重新尝试 !!"},
      {"", 0, 0, ""},
  };
  for (const auto& c : cases) {
    Say("GetKTVMovieListInfo_NewVersion", c.reply);
    const auto reply = AskFilmsOf(3);
    EXPECT_EQ(reply.list.size(), c.films) << c.reply;
    EXPECT_EQ(reply.code, c.code) << c.reply;
    EXPECT_EQ(reply.message, c.message) << c.reply;
  }
}

TEST_F(Films, ALibraryIsFoundByItsKindAndNeverGuessed) {
  StartFilmService();
  ASSERT_TRUE(IsHaveSMServer());
  setMovieType(kPartnerLibrary);
  AskFirstPageModules();
  EXPECT_EQ(Heard("ModuleInfo_NewVersion roomip:10.10.1.20 stb_type:0 libraryid:9"), 1);
  AskFilm({.nID = 6});
  EXPECT_EQ(Heard("MovieId:6 stb_type:0 libraryid:4 szSMuuID:\r\n"), 1);
  EXPECT_EQ(PaidSecondsOfPartnerFilms(), 70);

  Say("GetMovieLeftNav", R"({"code":200,"list":[{"libraryid":4,"lsmovie":1}]})");
  EXPECT_EQ(PaidSecondsOfPartnerFilms(), std::nullopt);
  AskFirstPageModules();
  AskFilm({0, "x", true});
  EXPECT_EQ(Heard("ModuleInfo_NewVersion") + Heard("GetMovieDetailInfo"), 2);
}

TEST_F(Films, TimeThatIsOnlyOnOfferIsNotPaid) {
  const struct {
    const char* state;
    std::optional<int> seconds;
    std::string refusal;
  } cases[] = {{R"({"PayState":1,"watchtime":50})", 50, ""},
               {R"({"PayState":1})", 0, kFilmTimeIsOver},
               {R"({"PayState":0,"watchtime":50})", 0, "电影未付费 !!"},
               {R"({"PayState":2,"watchtime":50})", 0, kFilmTimeIsOver},
               {"", std::nullopt, kNoPayState}};
  SongEntry film;
  film.dwSongID = 5;
  film.MvFlg = SONGPLAY_MOVIE;
  film.MvReTm = 60;
  for (const auto& c : cases) {
    Say("GetMovieWheatherDemanded_NewVersion", std::string(R"({"code":200,"list":[)") + c.state + "]}");
    EXPECT_EQ(PaidSecondsOfFilm(5), c.seconds) << c.state;
    const char* why = WhyFilmIsNotPaid(film);
    EXPECT_EQ(why ? why : "", c.refusal) << c.state;
    EXPECT_EQ(RememberedSecondsOfFilm(5).has_value(), c.refusal.empty()) << c.state;
  }

  film.MvFlg = SONGPLAY_SMMOVIE;
  EXPECT_EQ(WhyFilmIsNotPaid(film), nullptr);
  Say("GetMovieLeftNav", R"({"code":200,"list":[{"lsmovie":0,"isbuy":0,"watchtime":70}]})");
  EXPECT_EQ(PaidSecondsOfPartnerFilms(), 0);
  EXPECT_NE(WhyFilmIsNotPaid(film), nullptr);
}

TEST_F(Films, APlayerThatNeverBeginsHoldsTheSongsBackOnlyForAWhile) {
  Say("/app/oper/control.do", R"({"code":1})");
  Say("/app/oper/getplysta.do", R"({"code":1,"ps":6})");
  for (int film = 0; film < 2; ++film) {
    ASSERT_TRUE(StbAppMControl("box", kFilmPlay, "film", 0));
    int polls = 0;
    for (; gnStbMControlState == MCONTROL_READY && polls < 100; ++polls) StbAppMControlGetPlaystate("room");
    EXPECT_GT(polls, 10);
    EXPECT_EQ(gnStbMControlState, MCONTROL_NOTHING);
  }
}

TEST(FilmPrice, OnlyWhatIsSoldSinglyHasAViewingLimit) {
  const struct {
    const char *price, *settled;
    bool isCovered;
    int limit;
  } cases[] = {{"0.50", "0.50", false, 60}, {"0.00", "", false, 0}, {"", "", false, 0}, {"5", "5", true, 0}};
  for (const auto& c : cases) {
    MovieDetailInfo film;
    film.szMoviePrice = c.price;
    film.nMovieIsPackPayedFlag = c.isCovered;
    film.nMovieRepeatTime = 60;
    SettlePrice(film);
    EXPECT_EQ(film.szMoviePrice, c.settled);
    EXPECT_EQ(FilmEntry(film).MvReTm, c.limit) << c.price;
  }
}

TEST_F(Films, TheBoxWaitsUntilThePartnerListsItsRoom) {
  Say("/app/reg.do", R"({"code":0,"msg":"appid已存在"})");
  Say("/app/room/getAllRooms.do", R"({"code":1,"data":[{"rid":"a","name":"n","vodip":"10.10.1.20"}]})");
  Say("/app/room/bind.do", R"({"code":0,"msg":"房间已被绑定"})");
  StartFilmService();
  ASSERT_TRUE(Eventually([&] { return Heard("reg.do") >= 2; }));
  EXPECT_EQ(gnMovieAppState, kFilmAppRegistered);
  Say("/app/room/getAllRooms.do",
      R"({"code":1,"data":[{"rid":"b","name":"n","vodip":"10.10.1.21","devtype":1},
      {"rid":"c&t=7","name":"n","vodip":"10.10.1.20","devtype":3}]})");
  ASSERT_TRUE(Eventually([] { return gnMovieAppState == kFilmAppBound; }));
  EXPECT_EQ(Heard("bind.do?appid=10.10.1.20&rid=c%26t=7"), 1);

  Say("/app/oper/query.do", R"({"code":0,"msg":"影片已下架"})");
  const FilmPermission permission = StbAppCheckMovieCanPlay("f??g");
  EXPECT_FALSE(permission.mayPlay);
  EXPECT_EQ(permission.reason, "影片已下架");
  EXPECT_EQ(Heard("fid=f%3F%3Fg&type=3"), 1);
}

TEST_F(Films, ARequestThatFailsLeavesThePlayerAsItWas) {
  Say("/app/oper/getplysta.do", R"({"code":0})");
  for (const char* reply : {"", "nonsense", R"({"code":0})"}) {
    for (int before : {MCONTROL_NOTHING, MCONTROL_PLAYING}) {
      Say("/app/oper/control.do", reply);
      gnStbMControlState = before;
      EXPECT_EQ(StbAppMControl("box", kFilmPlay, "f", 0), 0);
      EXPECT_EQ(gnStbMControlState, before) << reply;
    }
  }
  gnStbMControlState = MCONTROL_READY;
  EXPECT_EQ(StbAppMControl("box", kFilmStop, "f", 0), 0);
  EXPECT_EQ(Heard("&t=7"), 0);
}

TEST_F(Films, APlayerThatOnlyTalksNonsenseCountsAsGone) {
  Say("/app/oper/getplysta.do", R"({"code":1,"ps":11,"pd":42})");
  StbAppMControlGetPlaystate("r");
  EXPECT_EQ(gnMovieMoviePlayTime, 42);
  Say("/app/oper/getplysta.do", "<html>");
  StbAppMControlGetPlaystate("r");
  EXPECT_EQ(gnStbMControlState, MCONTROL_READYPAUSE);
  for (int n = 0; n < 4; ++n) StbAppMControlGetPlaystate("r");
  EXPECT_EQ(gnStbMControlState, MCONTROL_NOTHING);
}

TEST_F(Films, AFetchedFileTakesTheLibrarysPlaceOnlyWithItsDigest) {
  namespace fs = std::filesystem;
  constexpr char kLibrary[] = "/home/libhwsmarket_5816.so", kCommand[] = "/home/data/mytftp";
  constexpr char kOfAbc[] = "BA7816BF8F01CFEA414140DE5DAE2223B00361A396177A9CB410FF61F20015AD";
  std::ofstream(kCommand) << "#!/bin/sh\nprintf abc >\"$4\"\n";
  chmod(kCommand, 0700);
  setenv("PATH", (std::string("/home/data:") + getenv("PATH")).c_str(), 1);
  gnHwMoviePlayer = 0;
  for (const std::string digest : {"", "ba7816bf", kOfAbc}) {
    WriteNetworkSettings(digest.empty() ? "" : "PlayerLibSha256=" + digest + "\n");
    StartFilmService();
    EXPECT_EQ(fs::exists(kLibrary), digest == kOfAbc) << digest;
    EXPECT_FALSE(IsHaveSMServer());  // it is no library either
  }
  EXPECT_EQ(fs::status(kLibrary).permissions(), fs::perms::owner_read | fs::perms::owner_exec);
  EXPECT_EQ(Heard("reg.do"), 0);
}

}  // namespace
}  // namespace ktv::tests
