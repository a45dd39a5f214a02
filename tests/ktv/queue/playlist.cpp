/*
 * Checks what happens between the choice of a song and its place in the queue: which video group
 * it gets, whether it becomes a download, and whether a closed room or a client box changes the
 * queue. Local peers play the servers and write down the questions, so a test can compare the
 * queue line with what was asked. The fixture has B playing in an open main box. Box kind, room
 * state and server lists are globals, so set-up and tear-down must bring them back to a known
 * state.
 */
#include "ktv/queue/playlist.h"

#include <gtest/gtest.h>

#include "device/json.h"
#include "ktv/actions.h"
#include "ktv/cloud/recordings.h"
#include "ktv/play_state.h"
#include "ktv/queue.h"
#include "ktv/room/room_commands.h"
#include "ktv/room/room_state.h"
#include "ktv/score_state.h"

namespace ktv {
namespace {

using namespace tests;

class Playlist : public testing::Test {
 protected:
  void SetUp() override {
    InitVideoServer();
    InitQueryServer();
    UseQueryServers({"127.0.0.2"});
    strcpy(m_szMyIP, "127.0.0.1");
    gBoxType = kMainBox;
    gnIsCloudDownLoad = 0;
    gRoom.StaysOpen(false);
    gRoom.Opens();
    SetQueue("B1");
  }
  void TearDown() override {
    SetQueue("");
    gBoxType = kMainBox;
    gnIsCloudDownLoad = gnMainBoxTotal = gSelectedCount = 0;
    gRoom.StaysOpen(false);
    gRoom.Opens();
    gCloudDownLoadSvrip.Set("");
  }
  // Exists from before SetUp until after TearDown, so the engine starts none of the songs that are
  // queued here.
  BusyEngine engine_;
};

// The first answer decides the group: a 2 in it sends the player on to group 2. If that group
// lacks the video as well, the song becomes a download of type 24 and goes back to group 1,
// provided that the cloud is switched on. A serial that begins with 9 or has eight digits is not
// looked up.
TEST_F(Playlist, LooksWhereTheVideoIs) {
  const std::string missing = Number(1) + Number(0), otherGroup = Number(1) + Number(2);
  const struct {
    const char* serial;
    std::string answer1, answer2;  // of group 1, which has the song by its record, and of group 2
    int cloud;
    const char* after;
    int group;
    const char* asked;
  } kCases[] = {
      {"1234567.mpg", Number(0), "", 1, "B1 N0", 1, "CheckMediaPathIsNotExist SerialNo:1234567"},
      {"1234567", otherGroup, Number(0), 1, "B1 N0", 2, "CheckMediaPathIsNotExist SerialNo:1234567"},
      {"1234567", otherGroup, missing, 1, "B1 N0/24", 1, "CheckMediaPathIsNotExist SerialNo:1234567"},
      {"1234567", missing, "", 0, "B1 N0", 1, "CheckMediaPathIsNotExist SerialNo:1234567"},
      {"9234567", missing, "", 1, "B1 N0", 1, ""},
      {"12345678", missing, "", 1, "B1 N0", 1, ""},
  };
  for (const auto& test : kCases) {
    DatabasePeer group1([&](auto&) { return test.answer1; });
    DatabasePeer group2([&](auto&) { return test.answer2; }, "127.0.0.3");
    DatabasePeer cloud({}, "127.0.0.4", 21454);
    VideoServerInfo servers[2] = {};
    for (int i = 0; i < 2; ++i) {
      snprintf(servers[i].mServerIP, sizeof servers[i].mServerIP, "127.0.0.%d", i + 2);
      servers[i].mServerGroupID = i + 1;
      servers[i].mServerID = i + 1;
      servers[i].mServerIsValid = 1;
    }
    SetVideoServer(servers, 2);
    UseQueryServers({"127.0.0.2", "127.0.0.3"});
    QueryServerInfo cloudServer = QueryServer("127.0.0.4");
    SetQueryCloudServer(&cloudServer, 1);
    gCloudDownLoadSvrip.Set("127.0.0.4");
    gnIsCloudDownLoad = test.cloud;
    SetQueue("B1");
    SongEntry song = Song('N');
    song.szMediaSerialNo = test.serial;
    EXPECT_EQ(AppendMedia(-1, song), 1);
    EXPECT_EQ(Queue(), test.after) << test.serial;
    EXPECT_EQ(gSongs.back().btMediaGroup, test.group) << test.serial;
    std::string asked = group1.Heard();
    // Adding the song also sends Append_Medias, which is not part of the search. If it is absent,
    // find gives npos and the minimum keeps the whole text.
    asked.resize(std::min(asked.size(), asked.find("Append_Medias")));
    EXPECT_EQ(asked.substr(0, strlen(test.asked)), test.asked);
    // Needed for the cases without a question, because an empty expectation would match the start
    // of whatever was heard.
    EXPECT_EQ(asked.empty(), *test.asked == 0) << asked;
    const bool isDownload = gSongs.back().MvFlg == SONGPLAY_DOWNLOAD;
    EXPECT_EQ(cloud.Heard(), isDownload ? "SendMediaDownLoad SerialNo:1234567 UniqueNo:shishixiazai" : "");
    EXPECT_EQ(gnDownLoadingMsgIsShow, isDownload);
  }
}

TEST_F(Playlist, AClosedRoomRefusesAndAsksWhetherItIsOpen) {
  DatabasePeer venue;
  DatabasePeer business([](auto&) { return Number(1); }, "127.0.0.5", 8899);
  QueryServerInfo server = QueryServer("127.0.0.5");
  SetQueryKavimorBusinessesServer(&server, 1);
  gRoom.Closes();
  // Takes away an action that may still be pending, so that the later check sees the one that came
  // with the reopening.
  WaitForAction(0);
  EXPECT_EQ(InsertMedia(1, 0, 0), 0);
  EXPECT_EQ(DeleteMedia(1, 0), 0);
  // The call itself is still refused, although the business server answers 1 and the room counts
  // as open afterwards. The guest has to choose again.
  EXPECT_EQ(AppendMedia(-1, Song('N')), 0);
  EXPECT_EQ(Queue(), "B1");
  EXPECT_TRUE(gRoom.IsOpen());
  EXPECT_EQ(WaitForAction(0), kRoomCodes);
  EXPECT_EQ(AppendMedia(-1, Song('N')), 1);
  EXPECT_EQ(Queue(), "B1 N0");
  AwaitDatabase();
}

// The texts that a client box sends: by multicast in the room, and films by TCP.
class FromClientBox : public Playlist {
 protected:
  void SetUp() override {
    Playlist::SetUp();
    // Has to follow the base SetUp, which writes another address and makes this a main box.
    strcpy(m_szMyIP, "10.10.1.20");
    gBoxType = kClientBox;
  }
};

TEST_F(FromClientBox, AFilmGoesToTheMainBoxWhole) {
  std::string received;
  std::atomic<bool> isRead{false};
  TcpPeer mainBox(
      [&](Connection& connection) {
        received = connection.Read(4);  // the length
        // The argument is evaluated before the assignment, so the length is read from the four old
        // bytes before they are replaced. The flag is set last, because the test thread reads the
        // text as soon as it sees it.
        received = connection.Read(*reinterpret_cast<const int32_t*>(received.data()));
        isRead = true;
      },
      kRoomCommandTcpPort, "10.10.1.20");
  SongEntry film = Song('M', SONGPLAY_MOVIE);
  film.MvUrl = "3@vsp://" + std::string(2000, 'x');
  film.MvTmLen = 5400;
  EXPECT_EQ(AppendMedia(-1, film), 1);
  ASSERT_TRUE(Eventually([&] { return isRead.load(); }));
  EXPECT_EQ(Queue(), "B1");
  size_t begin = received.find("1001: Param:{");
  ASSERT_NE(begin, std::string::npos);
  // Twelve characters stand before the brace in the search text, so parsing starts at the brace
  // itself.
  Json request = Json::ParseGbk(received.substr(begin + 12));
  EXPECT_EQ(request["PlayMd"].Int(), 1);
  EXPECT_EQ(request["ActorNm"].Text(), "电影");
  EXPECT_EQ(request["MvUrl"].Text().substr(0, 12), "M0B2c3A6Ly94");
  EXPECT_GT(request["MvUrl"].Text().size(), 2600u);
  EXPECT_EQ(request["MvTmLen"].Int(), 5400);
}

TEST_F(FromClientBox, ASongIsMarkedUntilTheMainBoxAnswers) {
  // A client box leaves its own queue alone and just remembers the number of the song.
  EXPECT_EQ(AppendMedia(-1, Song('N')), 1);
  EXPECT_EQ(giLastTimeAppendSongID, 'N');
  EXPECT_EQ(Queue(), "B1");
}

// ---- Records of recordings

TEST_F(Playlist, KeepsRecordings) {
  strcpy(m_szMyIP, "10.10.1.20");
  {
    DatabasePeer database;
    EXPECT_EQ(SaveToDatabase("a.wav", "mpg", "", 5, 1, 2, 0, 3, "10011"), 1);
    EXPECT_EQ(database.Heard(), "Add_RecordWithUserID Name:a.wav");
  }
  {
    DatabasePeer database([](auto&) { return Number(1); });
    EXPECT_EQ(DeleteRecordInfo(), 0);
  }
  UseQueryServers({"127.0.0.2"});
  // The peer of the last block is gone, so this is the case of a failed connection. The result is
  // 0 here as well as after an answer of 1.
  EXPECT_EQ(DeleteRecordInfo(), 0) << "no server answers";
  UploadRecord record;
  record.fileName = "202612260526.wav";
  EXPECT_EQ(UpLoadSongToInternetDatabase(record), 0) << "no song name";
}

}  // namespace
}  // namespace ktv
