// What phones order by room commands, up to the queue and the player's request.
#include "app/phone_videos.h"

#include <gtest/gtest.h>

#include "app/window_proc.h"
#include "device/base64.h"
#include "device/box.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/krstring.h"
#include "ktv/message_codes.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "ktv/records.h"
#include "ktv/room/room_state.h"
#include "ktv/venue.h"
#include "widget/messages.h"

namespace ktv {
namespace {

class PhoneOrders : public testing::Test {
 protected:
  // The tests share one process and its globals, so the room, the box type and the queue are set
  // anew for each test. The message queue is made just once, because the variable is static.
  PhoneOrders() {
    static int ready = KM_InitMsgQueue(&km_mg_msgs, 160);
    EXPECT_TRUE(ready);
    gBoxType = kMainBox;
    gbKTVError = 0;
    gRoom.Opens();
    gnADVideoPlayStates = 3;
    DestroySongList();
  }
  ~PhoneOrders() override {
    DestroySongList();
    SayNothingPlays();
    // Messages that nobody handled are taken out, or the next test would meet them. A
    // WM_DRAW_MESSAGEBOX owns the heap text in its wParam, so whoever takes it out has to free
    // that text.
    for (KMMsg m; KM_PeekMessage(&m, nullptr);) {
      if (m.code == WM_DRAW_MESSAGEBOX) free(reinterpret_cast<void*>(m.wParam));
    }
  }

  // Sends the text through the window procedure as an arriving room command. It goes as a heap
  // copy which is not freed here, so literals and temporaries can be given.
  static void Receive(int number, const std::string& text) {
    WndProc(nullptr, RoomCommandMessage(number), reinterpret_cast<intptr_t>(strdup(text.c_str())), 0);
  }
  // The result of the call is ignored: from an empty queue the entry comes back with its initial
  // values.
  static SongEntry First() {
    SongEntry song;
    GetSongListAndMessage(0, 1, song);
    return song;
  }
};

// Whatever the phone says of the price.
TEST_F(PhoneOrders, OnlyTheLibraryMakesAFilmFree) {
  const QueryServerInfo server = tests::QueryServer("127.0.0.2");
  SetQueryCloudKtvSongServer(&server, 1);
  std::string reply;
  // Plays the library's server. It captures the reply by reference, so each order below is
  // answered with what was stored just before it. The queue is checked right after Receive, so the
  // library must have answered by then.
  tests::TcpPeer cloud(
      [&](tests::Connection& client) {
        client.ReadUntil("\r\n\r\n");
        // The length goes in front of the text. An empty reply sends nothing at all, like a server
        // that hangs up.
        client.Write(reply.empty() ? "" : tests::Number(int(reply.size())) + reply);
      },
      11210, "127.0.0.2");
  // "MvUrl" is "6@vsp://0/:/film.mpg"
  constexpr char kOrder[] =
      "1001: Param:{\"PlayMd\":1,\"SID\":77,\"SgNm\":\"电影院\",\"MvFlg\":22,"
      "\"MvUrl\":\"NkB2c3A6Ly8wLzovZmlsbS5tcGc=\",\"MvTmLen\":5400,\"MvReTm\":0}";
  // Name and address differ on purpose from those in the order, so the queue shows whose values
  // were taken.
  constexpr char kFree[] =
      R"({"code":200,"list":[{"nMovieID":77,"szMovieName":"Film","szMoviePrice":"0","szMovieFile":"/free.mpg"}]})";
  // No answer, an error code and a price of 12.00 each keep the film out of the queue.
  for (const char* refusal :
       {"", R"({"code":500})",
        R"({"code":200,"list":[{"nMovieID":77,"szMoviePrice":"12.00","szMovieFile":"/film.mpg"}]})"}) {
    reply = refusal;
    Receive(1001, kOrder);
    EXPECT_EQ(GetSongListTotalCount(1), 0) << refusal;
  }
  reply = kFree;
  // Only MvFlg changes, from 22 to 23. The library would give the film free by now, yet the order
  // is refused for its kind.
  Receive(1001, std::string(kOrder).replace(std::string(kOrder).find(":22,"), 4, ":23,"));  // any address
  EXPECT_EQ(GetSongListTotalCount(1), 0);
  Receive(1001, kOrder);
  ASSERT_EQ(GetSongListTotalCount(1), 1);
  SongEntry film = First();
  EXPECT_EQ(film.dwSongID, 77u);
  // The phone called it by another name and gave /film.mpg. Both name and address come from the
  // library.
  EXPECT_EQ(film.szSongName.text, "Film");
  EXPECT_TRUE(film.MvUrl.ends_with("/free.mpg")) << film.MvUrl;
  EXPECT_EQ(film.MvFlg, SONGPLAY_MOVIE);
}

// A client box orders it like a film. Its address is believed when the shows' server lists it.
TEST_F(PhoneOrders, AUsersShowIsWhatItsServerLists) {
  ShowUserSongRecord show = {};
  // This font value makes the name Korean, as the expected Script::kKorean below shows. Without it
  // the same bytes would be read in another script.
  show.font = 8;
  gbk::Copy(show.szSongName, "\xB9\xD9\xB4\xD9");
  gbk::Copy(show.szSongerName, "小雨点");
  gbk::Copy(show.host, "10.10.1.1");
  gbk::Copy(show.path, ":/shows/1.mpg");
  tests::TcpPeer shows(
      [&](tests::Connection& client) {
        client.ReadUntil("\r\n\r\n");
        // The answer is the number of records, then each record as the plain bytes of the
        // structure.
        client.Write(tests::Number(1) + std::string(reinterpret_cast<const char*>(&show), sizeof show));
      },
      6100, "127.0.0.6");
  gbk::Copy(gShowUserSongIp, "127.0.0.6");
  const SongEntry listed = ToEntry(show);
  SongEntry other = listed;
  other.MvUrl = "vsp://0/:/film.mpg";
  // The address that is not listed goes first and must leave the queue at 0; the listed one then
  // makes it 1. The other way round, the count could not show a refusal so simply.
  for (const SongEntry& song : {other, listed}) {
    Json order = Json::Object();
    order.Set("PlayMd", 1).Set("MvFlg", song.MvFlg);
    order.Set("MvUrl", HeapBlock<char>(base64_encode(song.MvUrl.data(), int32_t(song.MvUrl.size()))).get());
    Receive(1001, "1001: Param:" + order.PrintLinesGbk());
    EXPECT_EQ(GetSongListTotalCount(1), song.MvUrl == listed.MvUrl);
  }
  // The order held just PlayMd, MvFlg and MvUrl, so name and singer can only come from the
  // server's record.
  EXPECT_EQ(First().szSongName, SongName("\xB9\xD9\xB4\xD9", Script::kKorean));
  EXPECT_EQ(First().ActorNm, "小雨点");
}

TEST_F(PhoneOrders, AMedleyKeepsItsPartsAndItsTitle) {
  Receive(1002,
          "1002: Param:{\"ChuanShaoName\":\"我的串烧\",\"ChuanShaoUserID\":\"u1\",\"SongList\":["
          "{\"SID\":1,\"SgNm\":\"one(HD)\",\"ClimaxPt\":[1,2,3,4,5,6,7]},{\"SID\":2,\"SgNm\":\"two\"}]}");
  // The medley is a single entry. It takes the song number and climax points of its first part,
  // keeps its title in MvUrl and joins the names of its parts with a plus. The "(HD)" of the first
  // name is left out.
  SongEntry medley = First();
  EXPECT_EQ(medley.MvFlg, SONGPLAY_MEDLEY);
  EXPECT_EQ(medley.dwSongID, 1u);
  EXPECT_EQ(medley.MvUrl, "我的串烧");
  EXPECT_EQ(medley.szSongName.text.substr(0, 7), "one+two");
  EXPECT_EQ(medley.ClimaxPt[4], 5);
  ASSERT_TRUE(medley.parts);
  EXPECT_EQ(medley.parts->size(), 2u);
}

// A video starts when enough of its file has come: without its size it would break off.
TEST_F(PhoneOrders, AVideosSizeIsReadWithAndWithoutAColon) {
  for (const char* end : {":ID7:FileSize700000|", ":ID:7:FileSize:700000|"}) {
    Receive(84, std::string("84:Type:0:FileList:none|") + end);
    EXPECT_EQ(gMobileMovieMsg.id, "7") << end;
    EXPECT_EQ(gMobileMovieMsg.sizes, std::vector<int32_t>{700000}) << end;
  }
}

TEST_F(PhoneOrders, DamagedOrdersLeaveTheQueueAlone) {
  // These are cut off before or within the parameters, carry an unexpected PlayMd, or hold an
  // array where an object belongs. Each goes to all five commands, so a handler also meets texts
  // that begin with another command's number.
  const std::string broken[] = {"", "1001:", "1001: {", "1001: Param:{\"PlayMd\":9}", "1001: Param:[]"};
  for (const std::string& text : broken) {
    for (int number : {84, 85, 90, 1001, 1002}) Receive(number, text);
  }
  // Very long values and an ID without anything behind it must neither overrun a buffer nor reach
  // the queue.
  Receive(84, "84:Type:0:FileList:" + std::string(100000, '|') + ":ID");
  Receive(85, "85:PicUrlList:" + std::string(100000, 'x'));
  EXPECT_EQ(GetSongListTotalCount(1), 0);
}

}  // namespace
}  // namespace ktv
