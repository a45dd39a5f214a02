/*
 * Tests how questions reach servers and what becomes of their replies, with real listeners on
 * loopback addresses: the address tells servers apart, the port their kind. A test enters
 * addresses as in use, starts peers on some of them, asks, and then checks the answer, the number
 * of connections and which address is still offered. A good reply usually is a four-byte number
 * followed by what it counts. Server lists, hooks and several addresses are global, so they are
 * set before asking and hooks are cleared afterwards. The last parts load the questions from many
 * threads and parse advertisement texts.
 */
#include "ktv/net/query.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <thread>

#include "device/gbk.h"
#include "device/json.h"
#include "device/turn.h"
#include "ktv/cloud/advertisements.h"
#include "ktv/cloud/business.h"
#include "ktv/net/query_core.h"
#include "ktv/net/start_questions.h"
#include "ktv/queue/song_lookup.h"
#include "ktv/venue.h"

namespace ktv {
namespace {

using namespace tests;

// Where questions with Ask::kVenue arrive; for other kinds of server the tests pass the port
// themselves.
constexpr int kPort = 3233;

// Sends one reply to each question, whatever it is, and keeps the questions.
class QueryPeer {
 public:
  QueryPeer(const char* ip, std::string reply, int port = kPort)
      : reply_(std::move(reply)), peer_([this](Connection& c) { Serve(c); }, port, ip) {}
  int Questions() const { return peer_.Connections(); }
  std::string Last() const {
    std::lock_guard held(lock_);
    return last_;
  }

 private:
  void Serve(Connection& connection) {
    std::string question = connection.ReadUntil("\r\n\r\n");
    {
      std::lock_guard held(lock_);
      // Kept before the reply is written, so a test that has its answer finds this question in
      // Last().
      last_ = question;
    }
    connection.Write(reply_);
  }
  std::string reply_;
  mutable std::mutex lock_;
  std::string last_;
  // Must stay the last member: its handler uses reply_, lock_ and last_, so it has to be built
  // after them and destroyed before them.
  TcpPeer peer_;
};

class Query : public testing::Test {
 protected:
  void SetUp() override {
    InitVideoServer();
    InitQueryServer();
    gnIsAllServerValid = 0;
    // Both addresses count as in use from the start, whether or not a test puts a listener there.
    UseQueryServers({"127.0.0.2", "127.0.0.3"});
  }
};

// Eight bytes without padding, laid out like the replies: Number(7) + "abc" + '\0' is one record.
struct Song {
  int32_t id;
  char name[4];
};

TEST_F(Query, RecordsComeBackWithTheirCount) {
  QueryPeer server("127.0.0.2", Number(2) + Number(7) + "abc" + '\0' + Number(8) + "def" + '\0');
  auto songs = ktv::Query<Song>(Ask::kVenue, "Songs\r\n\r\n");
  EXPECT_TRUE(songs.answered);
  ASSERT_EQ(songs.size(), 2u);
  EXPECT_EQ(songs[1].id, 8);
  EXPECT_STREQ(songs[1].name, "def");
  EXPECT_EQ(server.Last(), "Songs\r\n\r\n");
  EXPECT_EQ(gKtvsvrip.Get(), "127.0.0.2");

  void* block = nullptr;
  // With records of one byte, a count of 2 covers only the \7 and the first \0 of Number(7). The
  // block belongs to the caller, who frees it.
  EXPECT_EQ(GetDatabase("Text\r\n\r\n", &block, 1), 2);
  EXPECT_EQ(memcmp(block, "\7\0\0", 3), 0);  // single bytes read as a terminated text
  free(block);
  EXPECT_EQ(GetDatabase("Count\r\n\r\n", nullptr, 8), 2);
  // An empty question reaches no server, so only Songs, Text and Count are counted below.
  EXPECT_EQ(GetDatabase("", &block, 8), 0);
  EXPECT_EQ(server.Questions(), 3);
}

// What a server may send instead of good records.
TEST_F(Query, BadRepliesNeverBecomeRecords) {
  struct Case {
    const char* name;
    std::string reply;
    int result;
    bool answered, usableAfter;
  };
  // Less than the four bytes of the count gives -2, fewer records than promised -3: three records
  // need 24 bytes and 16 come. These two broken replies take the server out of use. A connection
  // closed without a byte, a status or an absurd count does not.
  const Case cases[] = {
      {"closes at once", "", 0, false, true},
      {"half a count", "ab", -2, false, false},
      {"no song", Number(0), 0, true, true},
      {"a status", Number(-5), -5, false, true},
      {"fewer records", Number(3) + std::string(16, 'x'), -3, false, false},
      {"more than any answer has", Number(9 << 20) + "x", 0, false, true},
      {"too many to hold", Number(0x7fffffff) + "x", 0, false, true},
  };
  for (const Case& one : cases) {
    SCOPED_TRACE(one.name);
    UseQueryServers({"127.0.0.2"});
    QueryPeer server("127.0.0.2", one.reply);
    // Not null on purpose, to show that a failed question clears the caller's pointer.
    void* block = &block;
    EXPECT_EQ(GetDatabaseSql("Songs\r\n\r\n", &block, 8, kPort), one.result);
    EXPECT_EQ(block, nullptr);
    std::string ip;
    EXPECT_EQ(GetConnectedQueryServer(ip), one.usableAfter);
    // The first question may have taken the server out of use, so it is entered again for the
    // typed one.
    UseQueryServers({"127.0.0.2"});
    auto typed = ktv::Query<Song>(Ask::kVenue, "Songs\r\n\r\n");
    EXPECT_EQ(typed.answered, one.answered);
    EXPECT_TRUE(typed.empty());
    EXPECT_EQ(typed.total, 0);
  }
}

// An order might be carried out twice.
TEST_F(Query, OnlyAReadingIsPutAgainToAServerThatHangsUp) {
  const QueryServerInfo server = QueryServer("127.0.0.2");
  const std::string text = "A\r\n\r\n";
  // `asked` is 2 where the question is repeated after the server closed without a byte. The server
  // alone does not decide this: Query to kBusiness is repeated, QueryOnce and QueryStatus to the
  // same server are not, and QueryJson is not when its last argument is true.
  const struct {
    const char* name;
    int port;
    std::function<void()> ask;
    int asked;
  } kCases[] = {
      {"songs", kPort, [&] { ktv::Query<Song>(Ask::kVenue, text); }, 2},
      {"drinks", 8899, [&] { ktv::Query<Song>(Ask::kBusiness, text); }, 2},
      {"films", 11210, [&] { QueryJson(Ask::kCloudSongs, text); }, 2},
      {"a film's order", 11210, [&] { QueryJson(Ask::kCloudSongs, text, true); }, 1},
      {"a lottery ticket", 11210, [&] { ktv::Query<Song>(Ask::kCloudSongs, text); }, 1},
      {"an order of drinks", 8899, [&] { QueryOnce<Song>(Ask::kBusiness, text); }, 1},
      {"a call for a waiter", 8899, [&] { QueryStatus(Ask::kBusiness, text); }, 1},
  };
  for (const auto& one : kCases) {
    UseQueryServers({"127.0.0.2"});
    // One address serves as venue, business and cloud server; the port of the case decides which
    // of them answers.
    SetQueryKavimorBusinessesServer(&server, 1);
    SetQueryCloudKtvSongServer(&server, 1);
    // Failures of the cloud add up, so those of one case must not count in the next.
    ResetCloudKtvSong();
    const QueryPeer hangsUp("127.0.0.2", "", one.port);
    one.ask();
    EXPECT_EQ(hangsUp.Questions(), one.asked) << one.name;
  }
}

// However many records it has promised. What comes slowly but steadily has more time.
TEST_F(Query, AServerThatTricklesIsGivenUpAsAWhole) {
  TcpPeer server(
      [](Connection& c) {
        c.ReadUntil("\r\n\r\n");
        // Promises 8000 bytes and then sends one every 20 ms. Each single read succeeds, so only a
        // limit on the whole answer can end this.
        c.Write(Number(1000));
        while (c.Write("x")) SleepMs(20);
      },
      kPort, "127.0.0.2");
  const QueryRules rules = {.log = "", .mark = UpdataQueryServer, .whole = {300, 1 << 20, 1000, 1 << 20}};
  const int64_t start = MonotonicMs();
  const RawAnswer answer = AskServer(rules, "127.0.0.2", kPort, "Songs\r\n\r\n", 8);
  EXPECT_LT(MonotonicMs() - start, 10000);  // all would take 160 seconds
  EXPECT_FALSE(answer.answered);
  EXPECT_EQ(answer.result, -3);
  std::string next;
  // The slow server is out of use now, and the next one in the list is offered.
  EXPECT_TRUE(GetConnectedQueryServer(next));
  EXPECT_EQ(next, "127.0.0.3");

  // 15 seconds are the base and each MiB adds 32. For 16 MiB that would be 527 seconds, but
  // kAnswer stops at 60.
  EXPECT_EQ(kAnswer.Ms(0), 15000);
  EXPECT_EQ(kAnswer.Ms(1 << 20), 15000 + 32000);
  EXPECT_EQ(kAnswer.Ms(16 << 20), 60000);
  // More than 2048 seconds for 64 MiB, so kRecords has no such low limit.
  EXPECT_GT(kRecords.Ms(64 << 20), 64 * 32000);  // a busy server is none that trickles
}

TEST_F(Query, OneTurnWaitsForAServerInVainOnlyOnce) {
  // Accepts the connection and stays silent for 2.6 seconds, longer than the question waits.
  TcpPeer silent([](Connection& c) { SleepMs(2600); }, kPort, "127.0.0.2");
  QueryPeer second("127.0.0.3", Number(2));
  // Has to live across all three questions; it is what makes them one turn.
  const Turn turn;
  for (int n = 1; n <= 3; ++n) {
    // Puts the server back in use after its failure. Without this the list alone would keep the
    // later questions away from it, and the test would show nothing about the turn.
    UpdataQueryServer("127.0.0.2", 0, 1);  // it announces itself all the same
    EXPECT_EQ(QueryStatus(Ask::kVenue, "A\r\n\r\n").value, 2);
    EXPECT_EQ(second.Questions(), n);
  }
  EXPECT_EQ(silent.Connections(), 1);
}

TEST_F(Query, WhatMustBeSentIsSentToALateServerToo) {
  TcpPeer silent([](Connection&) { SleepMs(2600); }, kPort, "127.0.0.2");
  gbk::Copy(gszRecordSvrIP, "127.0.0.2");
  const Turn turn;
  QueryStatus(Ask::kRecordServer, "A\r\n\r\n");
  QueryStatus(Ask::kRecordServer, "A\r\n\r\n");
  // The second status question of the turn did not even connect.
  EXPECT_EQ(silent.Connections(), 1);
  // TellServer connects in spite of the earlier silence, because what it carries would otherwise
  // be lost.
  TellServer(Ask::kRecordServer, "Delete\r\n\r\n");
  EXPECT_EQ(silent.Connections(), 2);
  // The address is global and would stay in force for the tests that follow.
  gbk::Copy(gszRecordSvrIP, "");
}

// Three failures silence the cloud for a quarter of an hour.
TEST_F(Query, OneLateAnswerOfTheCloudIsOneFailure) {
  TcpPeer silent([](Connection&) { SleepMs(2600); }, 11210, "127.0.0.4");
  const QueryServerInfo cloud = QueryServer("127.0.0.4");
  SetQueryCloudKtvSongServer(&cloud, 1);
  ResetCloudKtvSong();
  const Turn turn;
  std::string ip;
  for (int n = 1; n <= 3; ++n) {
    EXPECT_FALSE(QueryStatus(Ask::kCloudSongs, "A\r\n\r\n").answered);
    UpdataQueryCloudKtvSongServer("127.0.0.4", 0, 1);  // it announces itself
    // Usable even after the third question: the turn connected only once, so only one failure was
    // counted. Three would have made the announcement useless, as the next test shows.
    EXPECT_TRUE(GetConnectedQueryCloudKtvSongServer(ip)) << n;
  }
  EXPECT_EQ(silent.Connections(), 1);
}

TEST_F(Query, AStartQuestionIsAskedUntilItsServerIsThereAndFindsTheCloudAgain) {
  const QueryServerInfo cloud = QueryServer("127.0.0.4");
  SetQueryCloudKtvSongServer(&cloud, 1);
  gTransfersvrip.Set("127.0.0.4");
  ResetCloudKtvSong();
  // Three failures, after which an announcement alone no longer brings the cloud back.
  for (int n = 0; n < 3; ++n) UpdataQueryCloudKtvSongServer("127.0.0.4", 0, 0);
  std::atomic<int> asked{0};
  // Null means that the question is to be put again later, kTaken that it is settled.
  AskMeanwhile({"a question", [&]() -> StartQuestion::Take {
                  ++asked;
                  return QueryStatus(Ask::kCloudSongs, "A\r\n\r\n").answered ? kTaken : nullptr;
                }});
  ASSERT_TRUE(Eventually([&] { return asked == 1; }));
  std::string ip;
  UpdataQueryCloudKtvSongServer("127.0.0.4", 0, 1);  // it announces itself
  // Still silenced in spite of the announcement; only an answer to the start question ends that.
  EXPECT_FALSE(GetConnectedQueryCloudKtvSongServer(ip));
  const QueryPeer comesLate("127.0.0.4", Number(1), 11210);
  EXPECT_TRUE(Eventually([&] { return GetConnectedQueryCloudKtvSongServer(ip) == 1; }));
  // Comes before `asked` goes out of scope, since the question holds a reference to it.
  StopAsking();
  EXPECT_EQ(asked, 2);
}

// Answers the question that it has always answered, and lets the first ones of any other be lost.
struct Database {
  std::atomic<int> toLose, asked{0};
  std::string loss;
  // Last member, because its handler uses the counters and the text above; they must exist before
  // it and outlast it.
  TcpPeer peer;

  Database(const char* ip, int losses, std::string broken)
      : toLose(losses), loss(std::move(broken)), peer([this](Connection& c) { Serve(c); }, kPort, ip) {}
  void Serve(Connection& connection) {
    const bool isKnown = connection.ReadUntil("\r\n\r\n").starts_with("Lookup_KTVMapping");
    // The lookup is not counted. For others, asked++ compares the number before counting: with
    // toLose 1, question 0 gets the loss and question 1 gets the 5.
    connection.Write(isKnown ? Number(1) : asked++ < toLose ? loss : Number(5));
  }
};

TEST_F(Query, WhileTheBoxLoadsSilenceOfTheDatabaseIsNoAnswer) {
  // The hook receives a test for the database and returns whether it came true in time; here it
  // simply keeps trying.
  gAwaitDatabase = [](bool (*answers)()) { return Eventually(answers); };
  const struct {
    const char* name;
    const char* loss;
    // With 99 losses the database answers its lookup but never this question. After four tries the
    // question is given up as unanswered, so an unknown command cannot hold up the loading for
    // ever.
    int losses, value, asked;
  } kCases[] = {
      {"hung up once", "", 1, 5, 2},
      {"broken once, which takes a server out of use", "ab", 1, 5, 2},
      {"unknown to an older database", "ab", 99, 0, 4},
  };
  for (const auto& one : kCases) {
    SCOPED_TRACE(one.name);
    UseQueryServers({"127.0.0.2"});
    const Database database("127.0.0.2", one.losses, one.loss);
    const Status status = QueryStatus(Ask::kVenue, "A\r\n\r\n");
    EXPECT_EQ(status.answered, one.value > 0);
    EXPECT_EQ(status.value, one.value);
    EXPECT_EQ(database.asked, one.asked);
    std::string ip;
    // Also after the broken reply, which takes a server out of use when no hook is set.
    EXPECT_TRUE(GetConnectedQueryServer(ip));
  }

  UseQueryServers({"127.0.0.2"});
  // Empty until the thread has waited 300 ms, so the question below starts while nobody listens
  // and has to last until the database is there.
  std::optional<Database> comesLate;
  std::thread start([&] {
    SleepMs(300);
    comesLate.emplace("127.0.0.2", 0, "");
  });
  EXPECT_EQ(QueryStatus(Ask::kVenue, "A\r\n\r\n").value, 5);
  // The other thread fills comesLate; it may be touched here only after the join.
  start.join();
  comesLate.reset();

  // A hook that refuses to wait: the question returns unanswered.
  gAwaitDatabase = [](bool (*)()) { return false; };  // the alarm
  EXPECT_FALSE(QueryStatus(Ask::kVenue, "A\r\n\r\n").answered);
  gAwaitDatabase = nullptr;
}

TEST_F(Query, AStartQuestionReachesTheNextBusinessServerAndTakesNoneOutOfUse) {
  const QueryServerInfo servers[] = {QueryServer("127.0.0.4"), QueryServer("127.0.0.5")};
  for (const std::string& first : {std::string("ab"), Number(-1)}) {  // broken off, refused
    SetQueryKavimorBusinessesServer(servers, 2);
    const QueryPeer unhelpful("127.0.0.4", first, 8899), answers("127.0.0.5", Number(7), 8899);
    std::atomic<int> value{0};
    // Taken whatever came of it, so it is not put a second time. The single QueryStatus inside
    // must go on to the second server by itself.
    AskMeanwhile({"a question", [&]() -> StartQuestion::Take {
                    value = QueryStatus(Ask::kBusiness, "A\r\n\r\n").value;
                    return kTaken;
                  }});
    EXPECT_TRUE(Eventually([&] { return value == 7; }));
    StopAsking();
    std::string ip;
    EXPECT_TRUE(GetConnectedQueryKavimorBusinessesServer(ip));
    // The unhelpful server is still the first one offered, even after its broken reply.
    EXPECT_EQ(ip, "127.0.0.4");
  }
}

TEST_F(Query, TheNextServerAnswersWhenTheFirstDies) {
  auto first = std::make_unique<QueryPeer>("127.0.0.2", Number(1));
  QueryPeer second("127.0.0.3", Number(2));
  EXPECT_EQ(QueryStatus(Ask::kVenue, "A\r\n\r\n").value, 1);
  // Destroying the peer closes its listener, while the address remains in the list.
  first.reset();
  Status status = QueryStatus(Ask::kVenue, "B\r\n\r\n");
  EXPECT_TRUE(status.answered);
  EXPECT_EQ(status.value, 2);
  // Now the second server is out of use and the first has no listener, so nobody is left to
  // answer.
  UpdataQueryServer("127.0.0.3", 0, 0);
  status = QueryStatus(Ask::kVenue, "C\r\n\r\n");
  EXPECT_FALSE(status.answered);
  EXPECT_EQ(status.value, 0);
}

TEST_F(Query, AStatusIsAskedAgainAndOnlyPaymentsSeeIt) {
  QueryPeer venue("127.0.0.2", Number(-1));
  EXPECT_EQ(GetDatabase("A\r\n\r\n", nullptr, 0), 0);
  // The second server has no listener, so the repeated question comes to this one again.
  EXPECT_EQ(venue.Questions(), 2);  // once for each server that the venue has
  QueryServerInfo business = QueryServer("127.0.0.4");
  SetQueryKavimorBusinessesServer(&business, 1);
  QueryPeer drinks("127.0.0.4", Number(-1), 8899);
  // The plain call turns the status -1 into 0, which looks like an empty list; the call for
  // payments below passes it on.
  EXPECT_EQ(GetDatabaseForNewDrink("A\r\n\r\n", nullptr, 0), 0);
  EXPECT_EQ(GetDatabaseForNewDrinkPay("A\r\n\r\n", nullptr, 0), -1);
}

TEST_F(Query, ANegativeStatusIsNeverAnAnsweredZero) {
  QueryPeer venue("127.0.0.2", Number(-1));
  // The value alone cannot tell a refusal from a count of zero, so callers have to look at
  // `answered`.
  EXPECT_FALSE(QueryStatus(Ask::kVenue, "A\r\n\r\n").answered);
}

void UseTwoBusinessServers() {
  QueryServerInfo servers[] = {QueryServer("127.0.0.4"), QueryServer("127.0.0.5")};
  SetQueryKavimorBusinessesServer(servers, 2);
}

TEST_F(Query, AnActHasThreeOutcomesAndReachesOneServerOnce) {
  // Four characters of two bytes each in GBK and 56 zeros make a reason of 64 bytes.
  const std::string reason = std::string("库存不足").append(56, '\0');
  const struct {
    std::string reply;
    ActOutcome outcome;
    const char* text;
  } kCases[] = {
      {Number(0), ActOutcome::kDone, "-"},
      {Number(1) + reason, ActOutcome::kRefused, "库存不足"},
      {Number(2) + reason + reason, ActOutcome::kRefused, "库存不足"},
      {Number(-1), ActOutcome::kRefused, "-"},
      {"", ActOutcome::kUnanswered, "-"},
      {Number(0).substr(0, 2), ActOutcome::kUnanswered, "-"},
      {Number(1) + "库存", ActOutcome::kUnanswered, "-"},
  };
  for (const auto& one : kCases) {
    SCOPED_TRACE(&one - kCases);
    UseTwoBusinessServers();
    QueryPeer first("127.0.0.4", one.reply, 8899), second("127.0.0.5", one.reply, 8899);
    const ActResult result = Act("Order_Recipe\r\n\r\n");
    EXPECT_EQ(result.outcome, one.outcome);
    EXPECT_EQ(result.ReasonOr("-"), one.text);
    // Exactly one question in every case, even without an answer: the server may have acted before
    // it fell silent, and a second one would act again.
    EXPECT_EQ(first.Questions() + second.Questions(), 1);
  }
}

TEST_F(Query, AnActGoesOnWhenAServerCannotBeReached) {
  // Either server may be the one that listens. Going on is allowed here because a server that
  // could not be reached has received nothing.
  for (const char* only : {"127.0.0.4", "127.0.0.5"}) {
    UseTwoBusinessServers();
    QueryPeer server(only, Number(0), 8899);
    EXPECT_TRUE(Act("Order_Recipe\r\n\r\n").done()) << only;
  }
}

TEST_F(Query, BusinessServersAreAskedAfterASilenceOfAll) {
  UseTwoBusinessServers();
  const auto silence = [] {
    // Marks both servers as out of use, though the second one is listening all the time.
    for (const char* each : {"127.0.0.4", "127.0.0.5"}) UpdataQueryKavimorBusinessesServer(each, 0, 0);
  };
  QueryPeer server("127.0.0.5", Number(0), 8899);
  for (Ask whom : {Ask::kBusiness, Ask::kBusinessPay}) {
    silence();
    EXPECT_TRUE(QueryStatus(whom, "GetStaffName\r\n\r\n").answered);
  }
  silence();
  EXPECT_TRUE(Act("Order_Recipe\r\n\r\n").done());
  // The only server marked as usable has no listener, and the one that listens is marked as out of
  // use; the act must still find it.
  UpdataQueryKavimorBusinessesServer("127.0.0.4", 0, 1);  // it is switched off again, and nobody knows that yet
  UpdataQueryKavimorBusinessesServer("127.0.0.5", 0, 0);
  EXPECT_TRUE(Act("Order_Recipe\r\n\r\n").done());
  // Two status questions and two acts; the failed attempts at the other address do not show here.
  EXPECT_EQ(server.Questions(), 4);
}

TEST(RequestLog, HasNoPasswordAndNoCardNumber) {
  // For the commands that carry cards or staff logins, everything after the name is hidden. In any
  // other command hiding starts at the password's value and runs to the end, so "More:1"
  // disappears too. A request without either stays as it is.
  const std::pair<const char*, const char*> kCases[] = {
      {"Checking_Staff SerialNo:7001 StaffPassword:1234 Sign:0 \r\n\r\n", "Checking_Staff ***"},
      {"Check_VIP_Login STB_IP:10.10.1.20 Serial_NO:7001 Password:1234", "Check_VIP_Login ***"},
      {"GetMemberCardInfo MemberCard:8001 pwd:\r\n\r\n", "GetMemberCardInfo ***"},
      {"Get_CardType Card_ID:8001 \r\n\r\n", "Get_CardType ***"},
      {"Query_MemberInfo CardSerialNo:8001 \r\n\r\n", "Query_MemberInfo ***"},
      {"33:8001", "33 ***"},
      {"Login Name:li PassWord:abc More:1", "Login Name:li PassWord:***"},
      {"GetMediaDownLoadInfo SerialNo:1001", "GetMediaDownLoadInfo SerialNo:1001"},
  };
  for (const auto& [request, shown] : kCases) EXPECT_EQ(WithoutSecrets(request), shown);
}

TEST_F(Query, InternetListsAreCutToWhatThePageShows) {
  QueryServerInfo service = QueryServer("127.0.0.4");
  SetQueryKTVServiceServer(&service, 1);
  std::string reply = Number(25);
  for (int i = 0; i < 25; ++i) reply += Number(i);
  {
    QueryPeer server("127.0.0.4", reply, 11000);
    auto answer = ktv::Query<int32_t>(Ask::kInternet, "List\r\n\r\n", 10);
    // The total keeps the server's own count, while the list holds no more than the ten records
    // asked for.
    EXPECT_EQ(answer.total, 25);
    ASSERT_EQ(answer.size(), 10u);
    EXPECT_EQ(answer[9], 9);
    EXPECT_EQ(gnConnectInternet, 1);
  }
  // The peer ended with the block above, so this question fails and also resets the flag for the
  // internet.
  EXPECT_EQ(GetDatabaseForVexeL("List\r\n\r\n", nullptr, 0), -2);
  EXPECT_EQ(gnConnectInternet, 0);
}

TEST_F(Query, LongerBusinessRecordsKeepTheirFirstBytes) {
  QueryServerInfo business = QueryServer("127.0.0.4");
  SetQueryKavimorBusinessesServer(&business, 1);
  // These replies name the record's size after the count: two records of five bytes.
  QueryPeer server("127.0.0.4", Number(2) + Number(5) + "abcdeABCDE", 8899);
  void* block = nullptr;
  // Three bytes are wanted of each five, so "abcde" and "ABCDE" become "abcABC", followed by a
  // zero. Asking for six, more than the record has, gives no records and a null block.
  EXPECT_EQ(GetDatabaseForDrink_New("A\r\n\r\n", &block, 3), 2);
  EXPECT_EQ(memcmp(block, "abcABC", 7), 0);
  free(block);
  EXPECT_EQ(GetDatabaseForDrink_New("A\r\n\r\n", &block, 6), 0);
  EXPECT_EQ(block, nullptr);
}

TEST_F(Query, JsonTextsComeAsTheyAreOrInGbk) {
  QueryServerInfo service = QueryServer("127.0.0.4");
  SetQueryKavimorServiceServer(&service, 1);
  const char* text = reinterpret_cast<const char*>(u8"{\"code\":200,\"name\":\"电影\"}");
  QueryPeer server("127.0.0.4", Number(strlen(text)) + text, 11208);
  TextAnswer answer = QueryJson(Ask::kService, "GetADVideoList RoomType:1\r\n\r\n");
  EXPECT_TRUE(answer.answered);
  EXPECT_EQ(Json::Parse(answer.text)["name"].Text(), "电影");
  char* gbk = nullptr;
  // Two bytes shorter than the reply: each of the two characters takes three bytes in UTF-8 and
  // two in GBK.
  EXPECT_EQ(GetDatabase_KavimorService_Json("GetADVideoList RoomType:1\r\n\r\n", &gbk),
            int(strlen(text)) - 2);
  EXPECT_STREQ(gbk, "{\"code\":200,\"name\":\"电影\"}");
  free(gbk);
}

using QueryClock = Query;

TEST_F(QueryClock, SilentServersCostNoMoreThanTheirTime) {
  QueryServerInfo cloud = QueryServer("127.0.0.4");
  SetQueryCloudServer(&cloud, 1);
  // Accepts the question and never replies, so the whole waiting time is used up before the server
  // is taken out of use.
  TcpPeer silent([](Connection& c) { c.WaitForEnd(); }, 21454, "127.0.0.4");
  int64_t start = MonotonicMs();
  EXPECT_FALSE(QueryStatus(Ask::kCloudDownload, "A\r\n\r\n").answered);
  EXPECT_NEAR(MonotonicMs() - start, 3000, 500);
  std::string ip;
  EXPECT_EQ(GetConnectedQueryCloudServer(ip), 0);
}

TEST_F(Query, SongsAreLookedUpByTheirNumber) {
  // The number, ten zeros, the kind 3 and one more byte; then the name in 40 bytes and two singers
  // in 16 and 20, each filled up with zeros.
  std::string record = Number(4711) + std::string(10, '\0') + "\x3\x5" + "Song" + std::string(36, '\0') +
                       "Ann" + std::string(13, '\0') + "Bob" + std::string(17, '\0');
  SongName name("old", Script::kKorean);
  std::string singer = "old";
  int id = 0, kind = 9;
  {
    QueryPeer server("127.0.0.2", Number(1) + record);
    EXPECT_EQ(GetMediaInfoBySerialNO("123\r\nDrop", &name, &kind, &id, nullptr), 0);
    EXPECT_EQ(server.Last(), "Lookup_MediaBySerialNo SerialNo:123Drop\r\n\r\n");  // no second command
    // The script is replaced along with the text; nothing of the old value remains.
    EXPECT_EQ(name, SongName("Song", Script::kChinese));
    EXPECT_EQ(id, 4711);
    EXPECT_EQ(kind, 3);
    EXPECT_EQ(GetSongerNameBySerialNO("123", nullptr, &singer), 0);
    EXPECT_EQ(singer, "Bob");
  }
  EXPECT_EQ(GetSongerNameBySerialNO("124", nullptr, &singer), 0);
  EXPECT_EQ(singer, "Bob");
  // The server is gone, yet the result is still 0. Only the id of -1 and the emptied name tell
  // that no song was found, whereas the singer above kept its old value.
  EXPECT_EQ(GetMediaInfoBySerialNO("124", &name, &kind, &id, nullptr), 0);
  EXPECT_EQ(id, -1);
  EXPECT_EQ(name.text, "");
  EXPECT_EQ(GetMediaInfoBySerialNO("", nullptr, nullptr, &id, nullptr), -1);
}

// --- Other transports ---

TEST_F(Query, PartnerRepliesKeepToTheirLength) {
  struct Case {
    std::string reply;
    int result;
  };
  // The six digits give the length of the whole reply including themselves, hence 12 for "abcdef".
  // A length of 3 is shorter than the digits and 99 is more than arrives, so both give -3; four
  // digits are no length at all and give -2.
  for (const Case& one :
       {Case{"000012abcdef", 12}, {"000000", 0}, {"000003", -3}, {"000099abc", -3}, {"0000", -2}}) {
    SCOPED_TRACE(one.reply);
    TcpPeer partner([&](Connection& c) {
      EXPECT_EQ(c.Read(9), std::string("000009\0xy", 9));
      c.Write(one.reply);
    });
    char* out = nullptr;
    // Eleven bytes are handed over, but the text names nine, and only those may be sent. One of
    // them is a zero, so the length cannot come from strlen.
    EXPECT_EQ(GetTovelDataFromServer(std::string_view("000009\0xyzz", 11), &out, "127.0.0.1", partner.Port()),
              one.result);
    EXPECT_EQ(out ? out : "", one.result > 0 ? one.reply : "");
    free(out);
  }
}

TEST_F(Query, ASongsVolumeComesFromTheServerThatWasAsked) {
  int volume = 50;
  {
    UdpPeer server(
        [](const std::string& text) {
          // Eleven bytes: the terminating zero belongs to the question. Any other text gets a 9
          // and fails the check.
          return std::vector{Number(text == std::string("UTGET: 123", 11) ? 45 : 9)};
        },
        18765, "127.0.0.2");
    EXPECT_EQ(GetVolumeDatabase("123", &volume), 0);
    EXPECT_EQ(volume, 45);
  }
  UdpPeer silent([](const std::string&) { return std::vector<std::string>(); }, 18765, "127.0.0.2");
  EXPECT_EQ(GetVolumeDatabase("123", &volume), -1);
  // Asked twice before giving up; the caller's volume is left as it was.
  EXPECT_EQ(silent.Received().size(), 2u);
  EXPECT_EQ(volume, 45);
}

TEST_F(Query, FilesArriveWholeOrNotAtAll) {
  char folder[] = "/tmp/queryXXXXXX";
  ASSERT_TRUE(mkdtemp(folder));
  std::string path = std::string(folder) + "/panel.rom";
  std::ofstream(path) << "old";
  auto content = [&] {
    std::ifstream file(path);
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
  snprintf(m_szRealIP, sizeof m_szRealIP, "10.0.0.1");
  // An empty file, one that promises seven bytes and brings six, and a whole one. The first two
  // must leave the old content in place.
  const std::string replies[] = {Number(0), Number(7) + "broken", Number(3) + "new"};
  for (const std::string& reply : replies) {
    bool good = reply.ends_with("new");
    QueryPeer server("127.0.0.2", reply);
    EXPECT_EQ(DownloadFileFromDatabase("c:/panel.rom", path, "127.0.0.2", 1), good);
    EXPECT_EQ(content(), good ? "new" : "old");
  }
  // One entry, the file itself: the failed downloads have left nothing beside it.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
  std::filesystem::remove_all(folder);
}

TEST_F(Query, AFileIsMissingWhenTwoServersOfTheGroupSaySo) {
  VideoServerInfo videos[2] = {};
  strcpy(videos[0].mServerIP, "127.0.0.2");
  strcpy(videos[1].mServerIP, "127.0.0.3");
  for (VideoServerInfo& video : videos) video.mServerGroupID = 5, video.mServerIsValid = 1;
  // Number of servers, what the second one replies, and the expected result. A single server's
  // word is enough; with two, the second one's 0 overrules the first. With 4 the count is the
  // second server's, but the record 6 still comes from the first.
  for (auto [servers, second, result] : {std::tuple{1, 0, 1}, {2, 0, 0}, {2, 4, 4}}) {
    SetVideoServer(videos, servers);
    QueryPeer one("127.0.0.2", Number(1) + Number(6)), other("127.0.0.3", Number(second));
    void* block = nullptr;
    EXPECT_EQ(CheckMediaPathIsNotExist_ByGroupID("Check\r\n\r\n", &block, 4, 5), result);
    EXPECT_EQ(block ? *static_cast<int*>(block) : 0, result ? 6 : 0);
    free(block);
  }
}

// --- Many at once ---

TEST(QueryThreads, ComeBackWholeWhileServersStopAndStart) {
  InitQueryServer();
  gnIsAllServerValid = 1;
  UseQueryServers({"127.0.0.2", "127.0.0.3", "127.0.0.4"});
  constexpr int kRecords = 500;
  std::string reply = Number(kRecords);
  for (int i = 0; i < kRecords; ++i) reply += Number(i) + "abc" + '\0';
  std::atomic<bool> stop = false;
  std::atomic<int> answered = 0, silent = 0;
  std::thread venue([&] {
    std::map<int, std::unique_ptr<QueryPeer>> peers;
    const char* ips[] = {"127.0.0.2", "127.0.0.3", "127.0.0.4"};
    for (int turn = 0; !stop; ++turn) {
      // Each turn of 20 ms starts or stops one of the three, so every server is up for about 60 ms
      // and then down for as long.
      if (auto& peer = peers[turn % 3]; peer) {
        peer.reset();
      } else {
        peer = std::make_unique<QueryPeer>(ips[turn % 3], reply);
      }
      for (int i = 0; i < 3; ++i) {
        // A failed question may take a server out of use; without these announcements the guests
        // could run out of servers for good.
        if (peers[i]) UpdataQueryServer(ips[i], 0, 1);  // it goes on announcing itself
      }
      SleepMs(20);
    }
  });
  std::vector<std::thread> guests;
  for (int i = 0; i < 32; ++i) {
    guests.emplace_back([&] {
      while (!stop) {
        auto songs = ktv::Query<Song>(Ask::kVenue, "Songs\r\n\r\n");
        if (!songs.answered) {
          ++silent;
          EXPECT_TRUE(songs.empty());
          SleepMs(1);
          continue;
        }
        ++answered;
        EXPECT_EQ(songs.size(), size_t{kRecords});
        // Record k carries the number k, so a reply that is shifted, cut or mixed with another is
        // noticed.
        for (int k = 0; k < int(songs.size()); ++k) EXPECT_EQ(songs[k].id, k);
      }
    });
  }
  SleepMs(1500);
  stop = true;
  for (std::thread& guest : guests) guest.join();
  venue.join();
  EXPECT_GT(answered, 32);
  // Global, so it is set back for the tests that follow.
  gnIsAllServerValid = 0;
}

// --- Advertisements ---

TEST(Advertisements, ListsKeepTheCountThatTheReplyNames) {
  auto parse = [](const std::string& json, int kind, char** out) {
    *out = strdup(json.c_str());
    // The text goes in and the items come out through the same pointer; the caller frees what it
    // finds there afterwards.
    return ParseOnlineVideoAdListJsonString(out, kind);
  };
  const std::string url(400, 'u');
  const std::string two =
      "{\"code\":200,\"total\":3,\"list\":[{\"szAdType\":\"video\",\"nAd_ID\":7,\"szAdUrl\":\"" + url +
      "\"},{\"szAdType\":\"gif\",\"nAd_ID\":8}]}";
  char* out;
  // The reply names three but lists two: there are three items, and the last is all zeros. The
  // address of 400 characters is cut to 255 and a terminator.
  ASSERT_EQ(parse(two, 5, &out), 3);
  auto* items = reinterpret_cast<OnlineAdItem*>(out);
  EXPECT_EQ(items[0].nAd_ID, 7);
  EXPECT_EQ(strlen(items[0].szAdUrl), 255u);
  EXPECT_EQ(items[1].type, 1);
  EXPECT_EQ(items[2].nAd_ID, 0);
  free(out);
  // Kind 0 still returns the count but hands out no items.
  EXPECT_EQ(parse(two, 0, &out), 3);
  EXPECT_EQ(out, nullptr);
  // A total needs a list beside it and must be neither negative nor huge; otherwise the result is
  // 0 with a null pointer.
  for (const char* bad :
       {"", "{", "{\"code\":404,\"total\":1,\"list\":[{}]}", "{\"code\":200,\"total\":4}",
        "{\"code\":200,\"total\":-4,\"list\":[{}]}", "{\"code\":200,\"total\":2147483647,\"list\":[{}]}"}) {
    EXPECT_EQ(parse(bad, 3, &out), 0) << bad;
    EXPECT_EQ(out, nullptr);
  }
}

TEST(Advertisements, CaptionsGoWhereTheyBelong) {
  auto parse = [](const std::string& json) {
    char* text = strdup(json.c_str());
    return ParseOnlineAdCaptionListJsonString(&text, 0);
  };
  EXPECT_EQ(parse("{\"code\":200,\"caption\":[{\"ad_pos\":\"start\",\"list\":[\"a\",\"b\"]},"
                  "{\"ad_pos\":\"end\",\"list\":[\"电影\"]}]}"),
            2);
  EXPECT_EQ(AdCaptionAtStart().lineCount, 2);
  EXPECT_STREQ(AdCaptionAtStart().lines[1], "b");
  EXPECT_STREQ(AdCaptionAtEnd().lines[0], "电影");
  std::string lines = "\"" + std::string(300, 'x') + "\"";
  for (int i = 0; i < 20; ++i) lines += ",\"x\"";
  // The result counts the four entries, not their lines, and includes those that are shown
  // nowhere. The last has no ad_pos and lands at the start, where 16 of its 21 lines fit, each cut
  // to 127 characters. The end keeps the caption of the first text.
  EXPECT_EQ(parse("{\"code\":200,\"caption\":[{\"ad_pos\":\"none\",\"list\":[\"q\"]},{\"list\":[\"q\"]},"
                  "{\"ad_pos\":\"start\"},{\"list\":[" +
                  lines + "]}]}"),
            4);
  EXPECT_EQ(AdCaptionAtStart().lineCount, 16);
  EXPECT_EQ(strlen(AdCaptionAtStart().lines[0]), 127u);
  EXPECT_STREQ(AdCaptionAtEnd().lines[0], "电影");
}

}  // namespace
}  // namespace ktv
