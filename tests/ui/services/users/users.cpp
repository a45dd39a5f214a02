// The room's users, the community's login, the library's pad and the exchange of phones' messages.
#include "ui/services/users/users.h"

#include <atomic>
#include <filesystem>
#include <fstream>

#include "device/clock.h"
#include "device/gbk.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/playlist.h"
#include "ktv/queue/song_list.h"
#include "ktv/users.h"
#include "ui/bars/left_top_panel.h"
#include "ui/screen.h"
#include "ui/services/users/user_panels.h"
#include "ui/songs/search/search_view.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/refresh.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

using namespace tests;

LoginUserInfo User(int number, const char* app = "demo", const char* head = "") {
  LoginUserInfo user = {};
  user.UserLv = 1;
  gbk::Copy(user.Appid, app);
  gbk::Copy(user.UserID, "u" + std::to_string(number));
  gbk::Copy(user.PicAddr, head);
  return user;
}

std::string Selected() {
  const auto user = CurrentLoginUser();
  return user ? KeyOf(user->UserLogin).userId : "nobody";
}

class Users : public Panel {
 protected:
  void SetUp() override {
    UseVenue();
    UseCloud("10.10.1.1");
    ConnectUsers();
  }
  // The lists and the box type outlive the fixture, so whatever a test leaves in them would be met
  // by the next one.
  void TearDown() override {
    gBoxType = kMainBox;
    DeleteUserLogin();
    ClearKUserInfoList();
    ClearKUserSaveInfoList();
    ClearIPhoneVoiceMsg();
  }
  static void UseCloud(const char* address) {
    const QueryServerInfo server = QueryServer(address);
    SetQueryCloudKtvSongServer(&server, 1);
    SetQueryKTVServiceServer(&server, 1);
  }
  static void List(int count) {  // u1 first
    // A new user goes to the front of the list, so counting down leaves u1 first and the highest
    // number last.
    for (int n = count; n > 0; --n) ASSERT_TRUE(KRInserLoginUser(User(n)));
  }
};

TEST_F(Users, AUserIsHisApplicationAndHisId) {
  List(2);
  LoginUserInfo again = User(2);
  again.UserLv = 7;
  KRInserLoginUser(again);
  KRInserLoginUser(User(2, "other"));
  ASSERT_EQ(LoginUsers().size(), 3u);
  // The second login of demo/u2 changed his record in place. The other application's u2 then came
  // in front, so the order is other/u2, u1, demo/u2, and the new level is found at index 2.
  EXPECT_EQ(int(LoginUsers()[2].UserLogin.UserLv), 7);

  SelectLoginUser({"demo", "u2"});
  EXPECT_EQ(KRRemoveLoginUser({"demo", "u2"}), 1);
  EXPECT_EQ(KeyOf(LoginUsers()[0].UserLogin), (UserKey{"other", "u2"}));
  // Removing the selected user hands the selection to one who is still listed; with the list empty
  // there is nobody to select.
  EXPECT_EQ(Selected(), "u1");
  DeleteUserLogin();
  EXPECT_EQ(Selected(), "nobody");
}

TEST_F(Users, AHeadIsNoFileOfTheBox) {
  const std::string file = std::filesystem::absolute("build/venue-content/web/heads/1.png");
  // The file must exist, or the local paths below would be refused merely for being absent. The
  // same picture is accepted by its web address.
  ASSERT_TRUE(std::filesystem::exists(file));
  for (const std::string& head : {file, "file://" + file, std::string("http://10.10.1.1/heads/none.png")})
    EXPECT_EQ(KRInserLoginUser(User(1, "demo", head.c_str())), 0) << head;
  EXPECT_EQ(KRInserLoginUser(User(1, "demo", "http://10.10.1.1/heads/1.png")), 1);
}

// As the message thread runs what late servers have brought.
bool AnybodyIsListed() {
  for (KMMsg message; KM_PeekMessage(&message, nullptr);) {
    if (message.code != kMsgCall) continue;
    // The message carries the call as a bare pointer, so whoever takes the message from the queue
    // owns the call and has to delete it. Messages of other kinds are taken and dropped.
    const std::unique_ptr<MessageCall> call(reinterpret_cast<MessageCall*>(message.wParam));
    call->function();
  }
  return !LoginUsers().empty();
}

// His account says where it is. The panel does not wait for that server, and he is listed when it has come.
TEST_F(Users, ALateHeadKeepsNobodyWaiting) {
  std::ifstream file("build/venue-content/web/heads/1.png", std::ios::binary);
  const std::string picture(std::istreambuf_iterator<char>(file), {});
  gStandInVenue.reset();
  std::atomic<bool> isLate = true;
  // Takes the request for the head but holds the answer for as long as isLate is set. The flag
  // must be cleared before the test ends, or this loop would never finish.
  TcpPeer heads([&](Connection& client) {
    client.ReadUntil("\r\n\r\n");
    while (isLate) SleepMs(10);
    client.Write(HttpReplyText(picture));
  });
  TcpPeer cloud(
      [&](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        const LoginUserInfo user = User(1, "demo", heads.Url("/1.png").c_str());
        client.Write(Number(1) + std::string(reinterpret_cast<const char*>(&user), sizeof user));
      },
      11210, "127.0.0.2");
  UseCloud("127.0.0.2");
  // In the first round everybody is logged out while the head is still on its way, so its arrival
  // must list nobody. In the second he stays and has to appear.
  for (const bool goes : {true, false}) {
    isLate = true;
    const int64_t start = MonotonicMs();
    ReloadLoginUsers();
    // The same user is brought eight times while his head cannot arrive. Waiting for it even once
    // would hold up the loop, because the flag is cleared only further down.
    for (int n = 0; n < 8; ++n)
      AwaitNewestUser([](const std::vector<LoginUserNode>& newest) { EXPECT_TRUE(AddLoginUsers(newest)); });
    EXPECT_LT(MonotonicMs() - start, 6000);
    EXPECT_TRUE(LoginUsers().empty());
    if (goes) DeleteUserLogin();
    isLate = false;
    // An absence can only be seen by waiting the whole time, so that round gets half a second. The
    // other ends as soon as he is listed and may take up to 30 seconds.
    EXPECT_EQ(Eventually(AnybodyIsListed, goes ? 500 : 30000), !goes);
  }
}

TEST_F(Users, WhoLogsOutIsNotListedAgainByALateHead) {
  std::ifstream file("build/venue-content/web/heads/1.png", std::ios::binary);
  const std::string picture(std::istreambuf_iterator<char>(file), {});
  gStandInVenue.reset();
  std::atomic<bool> isLate, isBound;
  TcpPeer heads([&](Connection& client) {
    client.ReadUntil("\r\n\r\n");
    while (isLate) SleepMs(10);
    client.Write(HttpReplyText(picture));
  });
  TcpPeer quick([&](Connection& client) {
    client.ReadUntil("\r\n\r\n");
    client.Write(HttpReplyText(picture));
  });
  const LoginUserInfo user = User(1, "demo", heads.Url("/1.png").c_str());
  TcpPeer cloud(
      [&](Connection& client) {
        // Once the room has let him go, the cloud no longer names him. A listing after that can
        // only come from the answer whose head was late.
        if (client.ReadUntil("\r\n\r\n").starts_with("DeleteRoomBindUser")) {
          isBound = false;
          client.Write(Number(1) + Number(1));
        } else if (isBound) {
          client.Write(Number(1) + std::string(reinterpret_cast<const char*>(&user), sizeof user));
        } else {
          client.Write(Number(0));
        }
      },
      11210, "127.0.0.2");
  UseCloud("127.0.0.2");
  // Both ways of asking the cloud are tried. The plus turns each lambda into a plain function
  // pointer; without it the two would have different types and could not share a list.
  for (void (*ask)() :
       {+[] { ReloadLoginUsers(); },
        +[] { AwaitNewestUser([](const std::vector<LoginUserNode>& newest) { AddLoginUsers(newest); }); }}) {
    isLate = isBound = true;
    ask();
    // While the slow head is pending he logs in with one that comes at once, so he is really
    // listed when he logs out. The late head then belongs to a user who has left.
    ASSERT_TRUE(KRInserLoginUser(User(1, "demo", quick.Url("/1.png").c_str())));
    EXPECT_TRUE(KRUnloginUser(KeyOf(user)));
    isLate = false;
    EXPECT_FALSE(Eventually(AnybodyIsListed, 700));
  }
}

TEST_F(Users, OnlyThoseBeyondTwentyFiveWhomTheCloudLetsGoLeave) {
  List(28);
  gStandInVenue.reset();
  TcpPeer cloud(
      [](Connection& client) {
        std::string request(4096, 0);
        recv(client.Descriptor(), request.data(), request.size(), 0);
        if (request.starts_with("GetLoginUserList")) return;
        // The answer is 1 for anybody but u27, for whom it is 0. Of 28 users, u26, u27 and u28 lie
        // beyond the 25th; two of them go and u27 stays as the last of 26.
        client.Write(Number(1) + Number(request.find("Userid:u27 ") == request.npos));
      },
      11210, "127.0.0.2");
  UseCloud("127.0.0.2");
  KRDeleteUserIfMoreNum();
  ASSERT_EQ(LoginUsers().size(), 26u);
  EXPECT_EQ(KeyOf(LoginUsers().back().UserLogin).userId, "u27");
}

TEST_F(Users, TheHeadsBarTurnsThroughThirtyAndFollowsThoseWhoLeave) {
  constexpr int kY = 110, kRightArrow = 1222;
  // Cells are 49 wide and start at 64. Cell 24 is tapped at 64 + 49 * 23 + 30 = 1221, which is
  // where the right arrow stands until the bar has been turned to its end.
  auto tapCell = [&](int cell) { Tap(64 + 49 * (cell - 1) + 30, kY); };
  List(30);
  UserNavigationViewCreate();
  OpenUserPage({"demo", "u5"});
  WindowRecord& page = *gpCurClientView;
  EXPECT_TRUE(page.on.CountsAt(page, kRightArrow, kY)) << "each tap, however quick";
  EXPECT_FALSE(page.on.CountsAt(page, 600, kY));
  const struct {
    int turns, cell;
    const char* user;
  } kCases[] = {{0, 2, "u1"}, {0, 23, "u22"}, {1, 3, "u2"}, {7, 3, "u9"}, {0, 24, "u30"}};
  // The turns add up over the cases. After one, cell 3 holds u2; after seven more it holds u9, and
  // cell 24 holds u30, 21 places further on, where the arrow was.
  for (const auto& c : kCases) {
    for (int n = 0; n < c.turns; ++n) Tap(kRightArrow, kY);
    tapCell(c.cell);
    EXPECT_EQ(Selected(), c.user);
  }
  TurnToNextUser();
  EXPECT_EQ(Selected(), "u1");
  for (int n = 4; n <= 30; ++n) KRRemoveLoginUser(KeyOf(User(n)));
  FollowLoginUsers();
  // u1 is selected before this tap, so u2 proves that a head was hit. With three users left he
  // stands in cell 23, where u22 stood at the start.
  tapCell(23);
  EXPECT_EQ(Selected(), "u2");
}

TEST_F(Users, HisPageWaitsBelowTheRankingsUntilTheGuestGoesElsewhere) {
  gClientView[kMainView].on.Create = [](WindowRecord&) {};
  List(1);
  gClientView[CLIENTVIEW_SEARCHRESULT].on.Create = SearchResultViewCreate;
  // The page is opened afresh for each way out, since leaving once already clears the mark that it
  // lies below.
  for (auto* leave : {ReturnToUserPage, GoHome, +[] { SwitchView(CLIENTVIEW_SEARCHRESULT); }}) {
    OpenUserPage({"demo", "u1"});
    gpCurClientView->HandleLBtnUp(users::kOpenRanking);
    ASSERT_EQ(gpCurClientView, &gClientView[kUserRankingView]);
    EXPECT_TRUE(UserPageLiesBelow());
    leave();
    EXPECT_FALSE(UserPageLiesBelow());
  }
}

TEST_F(Users, HisSongsShowWhichAreQueued) {
  LoadPictures();
  DestroySongList();
  List(1);
  OpenUserPage({"demo", "u1"});
  auto songs = [&] {
    // Only rows 174 to 499 are compared, so a change elsewhere on the screen does not count.
    const Seen seen = See();
    return std::vector(&seen.pixels[174 * Seen::kWidth], &seen.pixels[500 * Seen::kWidth]);
  };
  const auto unmarked = songs();
  SongEntry song;
  song.dwSongID = 1001;
  song.szMediaSerialNo = "1000001";
  AppendMedia(-1, song);
  // The page learns of the queue through this announcement, so it has to follow the change and
  // come before the next look.
  Announce(kQueueChanged);
  EXPECT_FALSE(songs() == unmarked);
  DestroySongList();
  Announce(kQueueChanged);
  EXPECT_TRUE(songs() == unmarked);
}

TEST_F(Users, WhoLogsInAgainHasHisUploadsBack) {
  AddKUserInfoToList({7, "singer", "", ""});
  // The 0 comes while the count is at zero and takes nothing off, so two steps of 1 give 2.
  for (int direction : {0, 1, 1}) ChangeSelMasterUploadCount(7, direction);
  DeleteKUserInfoFromListByID(7);
  EXPECT_EQ(CurrentKUser().id, 0);
  AddKUserInfoToList({7, "singer", "", ""});
  EXPECT_EQ(LoggedInKUsers().at(0).uploads, 2);
  // The count returns with his entry in the list, but logging in again does not make him the
  // current user, whose count stays 0.
  EXPECT_EQ(CurrentKUser().uploads, 0);
}

TEST_F(Users, ABadgeLogsOutUnlessAPageAsksForAUser) {
  constexpr KRPoint kFirstBadge = {445, 215};
  for (int id = 1; id <= 5; ++id) AddKUserInfoToList({id, "user" + std::to_string(id), "", ""});
  OpenCommunityLogin(kFlowerCommand);
  Tap(kFirstBadge.x, kFirstBadge.y);
  EXPECT_EQ(LoggedInKUsers().size(), 5u);

  OpenCommunityLogin(0);
  TapButton(*gpCurTopMenu, 0xf21f001);  // back to the last page
  Tap(kFirstBadge.x, kFirstBadge.y);
  // Badges run from the newest to the oldest, four to a page: 5, 4, 3, 2 and then 1. When user1
  // goes, the last page is empty and the one before it shows, whose second badge is user 4.
  EXPECT_FALSE(IsKUserLoggedIn("user1"));
  TapButton(*gpCurTopMenu, 0xf211002);  // of the page before it
  EXPECT_EQ(CurrentKUser().id, 4);
  EXPECT_FALSE(gpCurTopMenu);
}

TEST_F(Users, OnlyTheCommunitysOwnYesLogsIn) {
  auto type = [&](std::string_view letters) {
    // Both halves of the key's number grow with the letter: "a" is 0x60300061 and "c" is
    // 0x60320063.
    for (char letter : letters)
      TapButton(*gpCurSecondaryTopMenu, 0x60300061 + uint32_t(letter - 'a') * 0x10001);
    TapButton(*gpCurSecondaryTopMenu, 0x61500000);
  };
  const struct {
    const char *account, *password, *server, *told;
  } kCases[] = {{"sing", "qwerty", "10.10.1.1", "用户名不能少于6个字符!"},
                {"singer", "qwert", "10.10.1.1", "密码不能少于6位!"},
                {"singer", "qwertz", "10.10.1.1", "密码错误!"},
                {"nobody", "qwerty", "10.10.1.1", "用户名不存在!"},
                {"singer", "qwerty", nullptr, "网络连接错误!请检查网络连接!"}};
  for (const auto& c : kCases) {
    // The venue does not come back within the test, so the case without a server has to stand
    // last.
    if (!c.server) gStandInVenue.reset();
    OpenCommunityLogin(0);
    TapButton(*gpCurTopMenu, 0xf212001);
    const WindowRecord* keyboard = gpCurSecondaryTopMenu;
    type(c.account);
    type(c.password);
    EXPECT_STREQ(keyboard->czNavigation, "");
    TapButton(*gpCurTopMenu, 0xf212004);
    // The message takes the keyboard's place as the secondary menu, which is why the keyboard was
    // remembered before typing.
    ASSERT_TRUE(gpCurSecondaryTopMenu);
    EXPECT_STREQ(gpCurSecondaryTopMenu->czNavigation, c.told);
    EXPECT_EQ(CurrentKUser().id, 0);
  }
}

TEST_F(Users, TheLibrarysPadWantsSevenDigitsAndForgetsARefusedNumber) {
  constexpr uint32_t kLogIn = 0x10609000;
  auto type = [&](std::string_view digits) {
    for (char digit : digits) TapButton(*gpCurTopMenu, 0x10630000 + uint32_t(digit - '0') * 0x1000);
    TapButton(*gpCurTopMenu, kLogIn);
  };
  gClientView[kMyLibSongView].on.Create = [](WindowRecord&) {};
  OpenLibraryPad();
  type("9999999");
  // Six digits are too few, but they stay on the pad, and the "3" below completes them to 1380013.
  // The refused 9999999 must have been wiped, or its digits would stand in front.
  type("138001");
  EXPECT_STREQ(szMyLibNO, "");
  type("3");
  EXPECT_STREQ(szMyLibNO, "1380013");
  EXPECT_EQ(ModuleOf(gpCurClientView), kLibrarySongsPage);
  // TearDown does not touch this global number, so the test empties it itself.
  szMyLibNO[0] = 0;
}

TEST_F(Users, AFlickThatHasWaitedStillTurnsTheMessages) {
  for (int n = 0; n < 5; ++n) IphoneVoiceListInsert({});
  const WindowRecord& centre = *OpenTopMenu(kMessageCentreMenu, {.show = int32_t(SHOWNEXTANDPROCPAGE)});
  // The speed has to come from the times in the events: 280 pixels in 110 ms is a flick, even
  // though it is handled about a second later.
  const uint32_t pressed = GetTickCount() - 1000;
  gMainFrame.LBtnDown(pressed, 300, 480);
  gMainFrame.MouseMove(pressed + 100, 300, 200);
  gMainFrame.LBtnUp(pressed + 110, 300, 200);
  EXPECT_EQ(centre.lCurData, 1);
}

// Also when the list is full and keeps its count.
TEST_F(Users, ANewMessageTakesThePressedOneFromUnderThePen) {
  for (const bool comesNew : {true, false}) {
    ClearIPhoneVoiceMsg();
    for (int n = 0; n < 200; ++n) IphoneVoiceListInsert({});
    WindowRecord& centre = *OpenTopMenu(kMessageCentreMenu, {.show = int32_t(SHOWNEXTANDPROCPAGE)});
    LoadHotspots("MessageCenter.hst", centre, 0);
    centre.Draw();
    const Hotspot* button = centre.Find(0xfee04001);  // "delete" of the newest
    ASSERT_TRUE(button);
    // The button's rectangle counts from the window's corner and the pen's position from the
    // screen's, so the window's place is added below.
    const KRRect at = button->rcHotspot;
    const int x = centre.rcWindow.left + (at.left + at.right) / 2,
              y = centre.rcWindow.top + (at.top + at.bottom) / 2;
    gMainFrame.LBtnDown(GetTickCount(), x, y);
    if (comesNew) IphoneVoiceListInsert({});
    centre.Draw();
    gMainFrame.LBtnUp(GetTickCount(), x, y);
    // A full list drops one message for each that comes, so 200 means the release deleted nothing.
    // Without a newcomer the same release deletes one and leaves 199.
    EXPECT_EQ(GetIphoneVoiceListCount(kAllPhoneMessages), comesNew ? 200 : 199);
    CloseTopMenu();
  }
}

TEST_F(Users, NoticesOfAnyShapeChangeOnlyWhatTheyName) {
  // Index counts from 1 within the kind asked for: 1 of kind 1 is b, and 1 of kind -1, which takes
  // in every kind, is a. Numbers outside the list or outside an int change nothing. A full list
  // from the other box replaces the old one and skips entries that are no objects, but text that
  // cannot be parsed leaves the old one standing.
  const struct {
    int box;
    const char *notice, *left;
  } kCases[] = {
      {kMainBox, R"({"Type":"DELMSG","Index":1,"nDelType":1})", "ac"},
      {kMainBox, R"({"Type":"DELMSG","Index":1,"nDelType":-1})", "bc"},
      {kMainBox, R"({"Type":"DELMSG","Index":-2147483648})", "abc"},
      {kMainBox, R"({"Type":"PLAYMSG","Index":-1e99,"nType":{}})", "abc"},
      {kMainBox, R"({"Type":"delmsg","Index":1})", "abc"},
      {kMainBox, R"({"Type":"ALLMSG"})", "abc"},
      {kClientBox, R"({"Type":"DELMSG","Index":1})", "abc"},
      {kClientBox, R"({"Type":"ALLMSG","MSGArray":[{"UserName":"甲"},7,null,{"UserName":"乙"}]})", "甲乙"},
      {kClientBox, R"({"Type":"ALLMSG","MSGArray":{"a":{"UserName":"x"}}})", ""},
      {kClientBox, R"({"Type":"ALLMSG","MSGArray":[)", "abc"},
      {kClientBox, R"(["ALLMSG"])", "abc"},
  };
  for (const auto& c : kCases) {
    gBoxType = c.box;
    ClearIPhoneVoiceMsg();
    for (const char* name : {"a", "b", "c"}) {
      PhoneVoiceMsg message;
      message.UserName = name;
      // Makes b the only message of kind 1, so an index within a kind differs from one over the
      // whole list.
      message.nOriginType = *name == 'b';
      IphoneVoiceListInsert(message);
    }
    ExchangePhoneMessages(c.notice);
    std::string left;
    for (int n = 0; const auto message = GetIphoneVoiceList(n, kAllPhoneMessages); ++n)
      left += message->UserName;
    EXPECT_EQ(left, c.left) << c.notice;
  }
}

}  // namespace
}  // namespace ktv
