/*
 * Tests the link to the venue's server and the link between boxes on the loopback address, with
 * the engine running inside the test program. Requests are handed to KRKtvHandleServerRequest
 * directly or written by a TcpPeer that plays the server. What the engine makes of them comes back
 * through its callback and the slots in gRoomSlots as Commands, which the fixture collects under a
 * lock. Where other threads are at work, a test waits with Eventually before it compares. Box
 * type, slots and received lists are global, so whoever changes them must put them back.
 */
#include <gtest/gtest.h>

#include "ktv/engine/engine.h"
#include "ktv/net/venue_link.h"
#include "ktv/player/playback.h"
#include "ktv/room/client_boxes.h"
#include "ktv/room_slots.h"
#include "ktv/venue.h"

namespace ktv {
namespace {

using namespace tests;

struct Command {
  std::string name, text;
  bool operator==(const Command&) const = default;
};
// Found by GoogleTest through the argument's namespace; a failed comparison then shows name and
// text instead of raw bytes.
void PrintTo(const Command& command, std::ostream* out) {
  *out << command.name << " '" << command.text << "'";
}

// The engine with the application's callback in place.
class LinkThreads : public testing::Test {
 protected:
  void SetUp() override {
    gBoxType = kMainBox;
    sMainServerIP.Set("127.0.0.1");
    KRKtvInitial();
    KRKtvSetCommandCallback(
        [](void* self, std::string_view name, const std::string& text) {
          static_cast<LinkThreads*>(self)->Take({std::string(name), text});
        },
        this);
    // The slot lambdas below capture nothing, so they find the running test through this pointer.
    running_ = this;
    gRoomSlots.alarmIsRaised = [] { running_->Take({"the alarm", ""}); };
    gRoomSlots.mainBoxTimeIsUp = [] { running_->Take({"time is up", ""}); };
  }
  void TearDown() override {
    KRKtvDestroy();
    // The slots outlive the test, and running_ still points to it; a call after this test would
    // reach a destroyed object.
    gRoomSlots.alarmIsRaised = nullptr;
    gRoomSlots.mainBoxTimeIsUp = nullptr;
  }

  void Take(Command command) {
    std::lock_guard held(lock_);
    commands_.push_back(std::move(command));
  }

  // Returns a copy, so that the caller compares without the lock while further commands may
  // arrive.
  std::vector<Command> Commands() {
    std::lock_guard held(lock_);
    return commands_;
  }
  static inline LinkThreads* running_ = nullptr;
  std::mutex lock_;
  std::vector<Command> commands_;
};

TEST_F(LinkThreads, HeadersAreFoundWhateverTheirCaseAndDecoded) {
  // " PARAM " must be found as "param", with the blanks around name and value removed, and the
  // first of two equal names wins. The broken escape in "a%zzb" ends the value, which leaves "a".
  const char* message = "X * KTV/1.0\r\n PARAM : abc%20d \r\nother:%4\r\nplain:a%zzb\r\nparam:second\r\n\r\n";
  std::string value;
  EXPECT_EQ(KRKtvGetValueFromResponse(message, value, "param"), 1);
  EXPECT_EQ(value, "abc d");
  EXPECT_EQ(KRKtvGetValueFromResponse(message, value, "plain"), 1);
  EXPECT_EQ(value, "a");
  EXPECT_EQ(KRKtvGetValueFromResponse(message, value, "missing"), 0);
  EXPECT_EQ(value, "");
}

TEST_F(LinkThreads, ServerRequestsBecomeCommandsAndAreAnswered) {
  struct Case {
    const char *request, *reply;
    std::vector<Command> commands;
  };
  const std::string ok = "KTV/1.0 200 OK\r\n";
  // The command's name is not always spelled as it was sent: "paysuccess" arrives as "PAYSUCCESS",
  // "VIDEO" as "video" and without its Param. A text that is no request gets no status line, yet
  // its CSeq is still returned.
  const Case cases[] = {
      {"OpenRoom * KTV/1.0\r\nparam:abc%20d\r\nCSeq: 7\r\n\r\n",
       "KTV/1.0 200 OK\r\nCSeq:7\r\n\r\n",
       {{"OpenRoom", "abc d"}}},
      {"paysuccess * KTV/1.0\r\nParam:5\r\n\r\n", "KTV/1.0 200 OK\r\n\r\n", {{"PAYSUCCESS", "5"}}},
      {"VIDEO * KTV/1.0\r\nParam:5\r\n\r\n", "KTV/1.0 200 OK\r\n\r\n", {{"video", ""}}},
      {"NEWCAPTION * KTV/1.0\r\nParam:Hello\r\n\r\n", "KTV/1.0 200 OK\r\n\r\n", {{"newcaption", "Hello"}}},
      {"EMERGENCY * KTV/1.0\r\nvideo:vsp://fire\r\n\r\n", "KTV/1.0 200 OK\r\n\r\n", {{"the alarm", ""}}},
      {"EMERGENCY * KTV/1.0\r\nvideo:other\r\n\r\n", "KTV/1.0 200 OK\r\n\r\n", {}},
      {"nothing\r\nCSeq:9\r\n\r\n", "CSeq:9\r\n\r\n", {}},
  };
  // Set beforehand, so that the check after the loop shows that one of the requests has cleared
  // it.
  info.Mute = 1;
  for (const Case& one : cases) {
    SCOPED_TRACE(one.request);
    commands_.clear();
    std::string reply;
    KRKtvHandleServerRequest(one.request, reply);
    EXPECT_EQ(reply, one.reply);
    EXPECT_EQ(Commands(), one.commands);
  }
  // The later EMERGENCY with "other" raised no alarm and must not have replaced this video either.
  EXPECT_EQ(KRKtvEmergencyVideo().video, "vsp://fire");
  EXPECT_EQ(info.Mute, 0);
  EXPECT_EQ(KRKtvCaptionText(), "Hello");
}

TEST_F(LinkThreads, ComesBackAfterTheConnectionIsCut) {
  // Declared before the server, so that these three outlive it; its handler holds references to
  // them.
  std::atomic<int> connections = 0;
  std::mutex heardLock;
  std::vector<std::string> heard;
  auto hear = [&](Connection& c) {
    // Read before the lock is taken, so that waiting for a message does not block the test's own
    // access to the list.
    std::string message = c.ReadUntil("\r\n\r\n");
    std::lock_guard held(heardLock);
    heard.push_back(message);
  };
  TcpPeer server([&](Connection& c) {
    int turn = ++connections;
    hear(c);
    // The first connection is refused, the second is dropped after its replies, the third stays
    // open. The link has to come back after both kinds of end.
    if (turn == 1) {
      c.Write("KTV/1.0 500 No\r\n\r\n");
      return;
    }
    // A reply and two requests in one piece, the second one cut in the middle.
    c.Write("KTV/1.0 200 OK\r\n\r\nCLEANROOM * KTV/1.0\r\nParam:" + std::to_string(turn) +
            "\r\n\r\nqingke * KT");
    c.Write("V/1.0\r\nCSeq:1\r\n\r\n");
    hear(c);
    hear(c);
    if (turn == 2) return;
    c.WaitForEnd();
  });
  EXPECT_EQ(KRKtvOpen("127.0.0.1", server.Port(), nullptr, " "), 3);
  // Two commands each from the second and third connection; the refused one yields none.
  EXPECT_TRUE(Eventually([&] { return Commands().size() == 4; }));
  EXPECT_EQ(Commands(),
            (std::vector<Command>{{"CLEANROOM", "2"}, {"qingke", ""}, {"CLEANROOM", "3"}, {"qingke", ""}}));
  StopVenueLink();
  std::lock_guard held(heardLock);
  EXPECT_EQ(heard.at(0), "SETUP * KTV/1.0\r\nCSeq:101\r\n\r\n");
  EXPECT_EQ(heard.at(1), "SETUP * KTV/1.0\r\nCSeq:102\r\n\r\n");
  EXPECT_EQ(heard.at(2), "KTV/1.0 200 OK\r\n\r\n");
  EXPECT_EQ(heard.at(3), "KTV/1.0 200 OK\r\nCSeq:1\r\n\r\n");
}

TEST_F(LinkThreads, LeavesAServerThatHangsUpAtOnceAloneForAWhile) {
  std::atomic<int> calls = 0;
  TcpPeer server([&](Connection& c) {
    ++calls;
    c.ReadUntil("\r\n\r\n");
    c.Write("KTV/1.0 200 OK\r\n\r\n");
  });
  EXPECT_EQ(KRKtvOpen("127.0.0.1", server.Port(), nullptr, " "), 0);
  SleepMs(1500);
  // The first 1.5 seconds may bring no more than three calls; the next check shows that the link
  // still has not given up.
  EXPECT_LE(calls, 3);
  EXPECT_TRUE(Eventually([&] { return calls > 3; }));
}

TEST_F(LinkThreads, ShowsThatItIsAliveWhenTheServerTalksALot) {
  std::string live;  // whole when `done`
  std::atomic<bool> done = false;
  TcpPeer server([&](Connection& c) {
    c.ReadUntil("\r\n\r\n");
    c.Write("KTV/1.0 200 OK\r\n\r\n");
    for (int i = 0; i < 50; ++i) {
      c.Write("Continued * KTV/1.0\r\n\r\n");
      EXPECT_EQ(c.ReadUntil("\r\n\r\n"), "KTV/1.0 200 OK\r\n\r\n");
    }
    // The message after fifty answers must be LIVE, although the link was never idle. It is stored
    // before `done` is set and read only after that, so it needs no lock.
    live = c.ReadUntil("\r\n\r\n");
    done = true;
    c.WaitForEnd();
  });
  EXPECT_EQ(KRKtvOpen("127.0.0.1", server.Port(), nullptr, nullptr), 0);
  EXPECT_TRUE(Eventually([&] { return done.load(); }));
  EXPECT_EQ(live, "LIVE * KTV/1.0\r\nCSeq:102\r\n\r\n");
  int64_t start = MonotonicMs();
  StopVenueLink();
  EXPECT_LT(MonotonicMs() - start, 1000);
}

TEST_F(LinkThreads, AServerWithoutEndOrWithoutListenerDoesNotHoldIt) {
  {
    TcpPeer endless([&](Connection& c) {
      // Never sends the blank line that would end a reply; the loop stops when writing fails
      // because the other side has hung up.
      while (c.Write(std::string(1024, 'x'))) {
      }
    });
    EXPECT_EQ(KRKtvOpen("127.0.0.1", endless.Port(), nullptr, nullptr), 2);
  }
  KRKtvInitial();
  EXPECT_EQ(KRKtvOpen("127.0.0.1", 1, nullptr, nullptr), 1);
}

TEST_F(LinkThreads, AClientBoxHasNoVenueLinkAndItsRequestsDoNotWait) {
  gBoxType = kClientBox;
  int64_t start = MonotonicMs();
  // Nobody listens on port 1, which gives a main box the result 1; a client box gets 0 because it
  // does not try.
  EXPECT_EQ(KRKtvOpen("127.0.0.1", 1, nullptr, "127.0.0.1"), 0);
  KRKtvReconnect();
  EXPECT_LT(MonotonicMs() - start, 500);
  gBoxType = kMainBox;
}

// Both ends of the box link in one program.
TEST_F(LinkThreads, AClientBoxFetchesTheListsOfItsMainBox) {
  // Static because the lambda for the slot captures nothing; `songs` is therefore reset for a
  // repeated run.
  static std::atomic<int> songs, firstSong;
  songs = 0;
  gReceivedLists.songs = [](const std::vector<SongWire>& list) {
    // Stored before `songs`, because the test waits for songs == 2 and then reads this number.
    firstSong = list.empty() ? 0 : int(list[0].dwSongID);
    songs = int(list.size());
  };
  ClientTimePrompt();  // nobody is connected
  // Only the opening is done as a client box; after it the program is the main box again and runs
  // both ends.
  gBoxType = kClientBox;
  KRKtvOpen("127.0.0.1", 1, nullptr, "127.0.0.1");
  gBoxType = kMainBox;
  MainBoxListenThread();
  ClientBoxListenThread();
  SleepMs(50);
  ClientBoxConnectThread();
  std::vector<SongWire> list(2);
  list[0].dwSongID = 4711;
  ClientGetNewList(list);
  EXPECT_TRUE(Eventually([] {
    // Posted anew at each try until the list has arrived.
    PostEngineCommand(kGetList, 200);
    return songs == 2;
  }));
  EXPECT_EQ(firstSong, 4711);
  PostEngineCommand(kCallWaiterRequest, 1000, "param:5\r\n");
  EXPECT_TRUE(Eventually([&] { return !Commands().empty(); }));
  EXPECT_EQ(Commands()[0], (Command{"CLIENTCALLWAITER", "5"}));
  ClientTimePrompt();
  EXPECT_TRUE(Eventually([&] { return Commands().size() == 2; }));
  EXPECT_EQ(Commands()[1], (Command{"time is up", ""}));
  StopBoxLink();
  gReceivedLists.songs = nullptr;
}

TEST_F(LinkThreads, CallbacksStayUntilTheyAreCleared) {
  int runs = 0;
  auto count = [](void* runs) { ++*static_cast<int*>(runs); };
  KRKtvRunCallback();
  EXPECT_EQ(KRKtvSetCallback(count, &runs), 1);
  // A null callback is refused and leaves the earlier one in place, which the next run proves.
  EXPECT_EQ(KRKtvSetCallback(nullptr, nullptr), 0);
  KRKtvRunCallback();
  EXPECT_EQ(runs, 1);
  KRKtvClearCallback();
  KRKtvRunCallback();
  EXPECT_EQ(runs, 1);
}

}  // namespace
}  // namespace ktv
