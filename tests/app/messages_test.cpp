// From a command of the venue or a phone to the message that the windows get.
#include "widget/messages.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "app/captions.h"
#include "app/room/numbered_commands.h"
#include "app/server_commands.h"
#include "app/startup.h"
#include "app/window_proc.h"
#include "device/box.h"
#include "ktv/engine/engine.h"
#include "ktv/message_codes.h"
#include "ktv/net/venue_link.h"
#include "ktv/play_state.h"
#include "ktv/room/room_state.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

// "code w l" of each waiting message, texts in quotes.
std::vector<std::string> Posted() {
  // Empties the queue and lists the codes with their wParam. Calls are run instead of listed, and
  // what they post is picked up by the same loop.
  std::vector<std::string> all;
  for (KMMsg m; KM_PeekMessage(&m, nullptr);) {
    if (m.code == kMsgCall) {
      WndProc(nullptr, m.code, m.wParam, m.lParam);
      continue;
    }
    // Tells pointers from numbers by size alone: 327685 is below 0x100000 and stays a number. A
    // test that posts a larger number would have it read as an address.
    bool isText = m.wParam > 0x100000;
    std::string value =
        isText ? "'" + std::string(reinterpret_cast<char*>(m.wParam)) + "'" : std::to_string(m.wParam);
    if (isText) free(reinterpret_cast<void*>(m.wParam));
    all.push_back(std::to_string(m.code) + " " + value);
  }
  return all;
}

class Commands : public testing::Test {
 protected:
  void SetUp() override {
    static int ready = KM_InitMsgQueue(&km_mg_msgs, 160);
    ASSERT_TRUE(ready);
    gbIsRevCallBackMsg = 1;
    gbKTVError = 0;
    gBoxType = kMainBox;
    strcpy(m_szMyIP, "10.0.0.5");
    // Drops and frees what an earlier test left waiting.
    Posted();
  }
};

TEST_F(Commands, OfTheVenueBecomeMessages) {
  struct Case {
    const char *name, *text;
    BoxType box;
    std::vector<std::string> posted;
  };
  const Case cases[] = {
      {"FireAlarm", "TRUE", kMainBox, {"40 0"}},
      {"FireAlarm", "FALSE", kMainBox, {}},
      {"OpenRoom", "10.0.0.5", kMainBox, {"42 0"}},
      {"OpenRoom", "10.0.0.6", kMainBox, {}},
      {"CanSelectSong", "", kClientBox, {"42 0"}},
      {"Continued", "", kMainBox, {"42 1"}},
      {"DeleteSongList", "10.0.0.5", kMainBox, {"28 1"}},
      {"CLEANROOM", "10.0.0.5", kClientBox, {}},
      {"CLEANROOM", "10.0.0.5", kMainBox, {"34 0"}},
      {"video", "", kMainBox, {"51 0"}},
      {"APPENDMEDIA", "id:7", kMainBox, {"33 'id:7'"}},
      {"APPENDMEDIA", "id:7", kClientBox, {}},
      {"TimePrompt", "327685", kMainBox, {"29 327685"}},
      {"nonsense", "", kMainBox, {}},
      {"UnifiedVideo", "VideoName:a b BeginPlayTime:1 Pause:0", kMainBox, {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    gBoxType = c.box;
    KRKTVCommandCallback(nullptr, c.name, c.text);
    EXPECT_EQ(Posted(), c.posted);
  }
}

// What the box tells itself has no name: whoever answers in the venue server's place can say none of it.
TEST_F(Commands, OfTheVenueReachNothingOfTheBoxsOwn) {
  KRKtvInitial();
  KRKtvSetCommandCallback(KRKTVCommandCallback, nullptr);
  for (const char* name : {"UDP_CMD", "TCP_CMD", "REDRAWNETSPORTLIVEVIEW", "ClientCloseRoom",
                           "ClientTimePrompt", "SaveRecord", "REDRAWSELECTVIEW", "REDRAWBROADCASTVIEW"}) {
    SCOPED_TRACE(name);
    std::string reply;
    KRKtvHandleServerRequest(std::string(name) + " * KTV/1.0\r\nparam: 5:\r\n\r\n", reply);
    // The server gets the same OK for a name that means nothing, so only the empty queue shows
    // that the command was ignored.
    EXPECT_EQ(reply, "KTV/1.0 200 OK\r\n\r\n");
    EXPECT_EQ(Posted(), std::vector<std::string>{});
  }
  KRKtvDestroy();
}

TEST_F(Commands, OfPhonesAndBoxesAreCheckedByNumber) {
  struct Case {
    int digits;
    const char* text;
    BoxType box;
    std::vector<std::string> posted;
  };
  // The number fills exactly the given digits, padded with spaces, and a colon follows. The
  // message code is the number plus 46: 5 gives 51 and 1000 gives 1046. A client box takes
  // commands only behind STBCMD:, and the text is passed on whole, prefix included.
  const Case cases[] = {
      {2, " 5:", kMainBox, {"51 ' 5:'"}},
      {2, "5", kMainBox, {}},
      {2, " 55", kMainBox, {}},   // no colon
      {2, "44:1", kMainBox, {}},  // 90 takes numbers
      {2, "75:1", kMainBox, {}},  // 121 is the box's own
      {2, "-2:1", kMainBox, {}},
      {4, " 683:1", kMainBox, {}},  // a gesture
      {4, "1000:{}", kMainBox, {"1046 '1000:{}'"}},
      {4, "   0:x", kMainBox, {"46 '   0:x'"}},
      {2, "54:No:77", kMainBox, {}},  // paid, says a phone
      {2, "STBCMD:54 No:77a-b", kClientBox, {"100 1"}},
      {2, "STBCMD: 5 x", kClientBox, {"51 'STBCMD: 5 x'"}},
      {2, " 5:", kClientBox, {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.text);
    gBoxType = c.box;
    TakeRoomCommand(c.text, c.digits);
    EXPECT_EQ(Posted(), c.posted);
  }
  // The order number ends at the dash of 77a-b.
  EXPECT_STREQ(gpAlipayOrderCurNo, "77a");
}

// An open room, one that is cleared for the next guests, cleaned, closed, and one whose time is up.
TEST_F(Commands, OfPhonesAreTakenAsTheRoomIs) {
  struct State {
    void (Room::*event)();
    std::vector<int> taken;
  };
  const std::vector<int> always = {1, 18, 34, 41, 42, 55};
  // Questions, and what staff, the venue or the other boxes say of the room.
  const std::vector<int> inAnyRoom = {1,  2,  18, 25, 26, 27, 30, 32,   33,   34,   40,   41,  42,
                                      48, 50, 51, 55, 87, 88, 89, 1000, 1004, 1006, 1007, 1008};
  std::vector<int> all;
  // Collects the known commands from the code itself, so a new one is expected in an open room at
  // once and has to be entered above if it is to count in others.
  for (int number = 0; number < 2000; ++number) {
    if (RoomCommandMessage(number)) all.push_back(number);
  }
  // Guards against a nearly empty list, with which the comparisons would say little.
  EXPECT_GT(all.size(), 70u);
  const State states[] = {{&Room::Opens, all},
                          {&Room::ClearingBegins, inAnyRoom},
                          {&Room::CleaningBegins, inAnyRoom},
                          {&Room::Closes, inAnyRoom},
                          {&Room::TimeIsUp, always}};
  for (const State& state : states) {
    // Every event starts from an open room, not from the state the last one left.
    gRoom.Opens();
    (gRoom.*state.event)();
    std::vector<int> taken;
    for (const int number : all) {
      if (TakesRoomCommand(number)) taken.push_back(number);
    }
    // The index tells which state failed.
    EXPECT_EQ(taken, state.taken) << &state - states;
  }

  // One that waited while the room was closed is not taken any more. What the box tells itself is.
  gRoom.Closes();
  ScoreMsg& score = gScoreMsg;
  score.rank = 0;
  // Per:9,7 sets the rank to 7, so a rank that is still 0 means the message was dropped. lParam
  // tells where it came from: kSentToMainBox is checked against the room, 0 is the box's own.
  const auto send = [](intptr_t from) {
    WndProc(nullptr, WM_UDP_SCOREMSG, reinterpret_cast<intptr_t>(strdup("80:Name:a Per:9,7")), from);
  };
  send(kSentToMainBox);
  EXPECT_EQ(score.rank, 0);
  send(0);
  EXPECT_EQ(score.rank, 7);

  // Nor one that waited while its party left and the next one came. Where only the songs go, it is.
  gRoom.Opens();
  score.rank = 0;
  ForgetOrders();
  send(kSentToMainBox);
  EXPECT_EQ(score.rank, 7);
  score.rank = 0;
  // From here until the queue has been emptied, a room command counts as one of the old party.
  // Posted empties it, and the same message is taken again.
  ForgetRoomCommands();
  send(kSentToMainBox);
  EXPECT_EQ(score.rank, 0);
  Posted();
  send(kSentToMainBox);
  EXPECT_EQ(score.rank, 7);
}

// A card that waits behind songs would be read to the next party.
TEST_F(Commands, CardsAreReadBeforeTheirPartyLeaves) {
  for (const char* text : {" 5:", "30:7", "33:8"}) TakeRoomCommand(text, 2);
  KRKTVCommandCallback(nullptr, "OpenRoom", "10.0.0.5");
  // The cards 30 and 33 move ahead of the 42 that opens the room, while the song command, though
  // it came first, falls behind it.
  EXPECT_EQ(Posted(), (std::vector<std::string>{"76 '30:7'", "79 '33:8'", "42 0", "51 ' 5:'"}));
}

TEST_F(Commands, BeforeTheStartIsDoneOnlyTheFireAlarmCounts) {
  gbIsRevCallBackMsg = 0;
  nFireAlarm = 0;
  KRKTVCommandCallback(nullptr, "OpenRoom", "10.0.0.5");
  TakeRoomCommand(" 5:", 2);
  EXPECT_EQ(nFireAlarm, 0);
  KRKTVCommandCallback(nullptr, "FireAlarm", "TRUE");
  // The alarm is kept in the variable and not in the queue, which stays empty before the start is
  // done.
  EXPECT_EQ(nFireAlarm, 1);
  EXPECT_TRUE(Posted().empty());
}

// Global because the caption hook is a plain function pointer and can't capture anything.
std::string shown;
int ShowCaption(const char* text, int, int count, int language, const char*, int, int colour) {
  char line[200];
  snprintf(line, sizeof line, "%s|%d|%d|%06X", text, count, language, colour);
  shown = line;
  return 1;
}

TEST_F(Commands, CaptionsCarryTheirFieldsBehindTheText) {
  gSongEvents.caption = ShowCaption;
  struct Case {
    const char *name, *text, *shown;
  };
  // caption reads its colour as a decimal number and newcaption as six hexadecimal digits; both
  // come out in reverse, 255 as FF0000 and 563412 as 214365. Too few digits or no colour give
  // D4F4D2, a missing time 0 and a missing language -1. A fraction over zero shows nothing.
  const Case cases[] = {
      {"caption", "Text:Hello Time:3 Color:255 Language:5", "Hello |3|0|FF0000"},
      {"caption", "Text:欢迎", "欢迎|0|-1|D4F4D2"},
      {"newcaption", "Text:a Color:563412", "a |0|-1|214365"},
      {"newcaption", "Text:a Color:56", "a |0|-1|D4F4D2"},
      {"caption", "no text", ""},
      {"caption", "Text:分子:3 分母:0", ""},
  };
  for (const Case& c : cases) {
    // Otherwise a case that shows nothing would be compared with the caption before it.
    shown.clear();
    KRKTVCommandCallback(nullptr, c.name, c.text);
    EXPECT_EQ(shown, c.shown) << c.text;
  }
  gSongEvents.caption = nullptr;
}

TEST_F(Commands, TextsOfMessagesAreFreedWhoeverActs) {
  // The leak checker counts.
  WndProc(nullptr, WM_UDP_RESERVED8, reinterpret_cast<intptr_t>(strdup("8:")), 0);
  gbKTVError = 1;
  WndProc(nullptr, WM_UDP_APPENDMEDIA, reinterpret_cast<intptr_t>(strdup("0:")), 0);
  bool called = false;
  // Returns whether the function ran and resets the flag for the next call. Window 0 asks for no
  // window; any other number has to be open, here as gTopMenuID.
  auto call = [&](uint32_t window) {
    WndProc(nullptr, kMsgCall, reinterpret_cast<intptr_t>(new MessageCall{[&] { called = true; }, window}),
            0);
    return std::exchange(called, false);
  };
  EXPECT_FALSE(call(0)) << "nothing runs over an error picture";
  gbKTVError = 0;
  EXPECT_TRUE(call(0));
  EXPECT_FALSE(call(0x1234)) << "its window has gone";
  gTopMenuID = 0x1234;
  EXPECT_TRUE(call(0x1234));
  gTopMenuID = 0;
  // An unknown code must leave its wParam alone: 1 is no address that could be freed.
  WndProc(nullptr, 123456, 1, 1);
}

TEST_F(Commands, HexadecimalReader) {
  EXPECT_EQ(HToi("0x1F"), 31);
  // Reading stops at the first character that is no hexadecimal digit.
  EXPECT_EQ(HToi("ab.c"), 0xAB);
  EXPECT_EQ(HToi(""), 0);
}

}  // namespace
}  // namespace ktv
