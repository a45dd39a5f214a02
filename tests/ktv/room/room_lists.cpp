// What phones hear about the queue, and the lists beside it: singers, phone messages, advertisements,
// records.
#include <gtest/gtest.h>

#include "device/gbk.h"
#include "device/json.h"
#include "ktv/play_state.h"
#include "ktv/queue.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/selected_singers.h"
#include "ktv/queue/song_lookup.h"
#include "ktv/records.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_commands.h"
#include "ktv/users.h"

namespace ktv {
namespace {

using namespace tests;

// A phone at 127.0.0.2 that gets the notices of the box.
class Reports : public testing::Test {
 protected:
  void SetUp() override {
    WriteNetworkSettings("IP=127.0.0.1\nNMASK=255.0.0.0\n");
    KR_IninUpdataServer("127.0.0.1");
    gBoxType = kMainBox;
    InitMultiCastSender();
    AddNoticeReceiver(":DeviceIP:33554559 CheckSum:129 from:127.0.0.2");
  }
  void TearDown() override {
    StopNoticeSenders();
    for (int i = 0; i < 2; ++i) PruneNoticeReceivers();
    SetQueue("");
  }
  // Waits for two datagrams but returns the first. If the wait runs out, whatever came is used, or
  // an empty text if nothing did. The text ends at the first zero byte.
  std::string Datagram() {
    Eventually([&] { return udp_.Received().size() >= 2; });
    return udp_.Received().empty() ? "" : udp_.Received()[0].c_str();
  }

  // The handler returns no answers, so this peer only collects what is sent to the address
  // registered in SetUp.
  UdpPeer udp_{[](auto&) { return std::vector<std::string>(); }, kRoomCommandUdpPort, "127.0.0.2"};
};

// The count takes in B1 and the c0 songs but not A2, so Waiting(120) writes 119 times c0. A song's
// number is the code of its letter: A is 65, B is 66, c is 99.
std::string Waiting(int count) {
  std::string line = "A2 B1";
  for (int i = 1; i < count; ++i) line += " c0";
  return line;
}

// Each song in a list ends with a semicolon and the head has none, so the semicolons count the
// songs.
int Songs(const std::string& list) { return static_cast<int>(std::count(list.begin(), list.end(), ';')); }

TEST_F(Reports, TellBothEndsOfALongList) {
  SetQueue(Waiting(120) + " M0/22 N0/27");
  GetUnPlaySong(1);
  std::string list = Datagram();
  // The head takes 41 characters and the other 10 reach into the fourth song. Total is 120 + 2 =
  // 122.
  EXPECT_EQ(list.substr(0, 51), "STBCMD: 1 PackIndex:0 Total:122 SongList:66;99;99;9");
  EXPECT_EQ(Songs(list),
            51 + 47);  // numbers 0 to 50 and 73 to 119: films and medleys are counted in the total only
}

TEST_F(Reports, NameThePhoneThatChoseASungSong) {
  SetQueue("A2 B1 C0");
  {
    LockGuard held(gSongListCrtSec);
    gSongs.front().AppID = "app";
    gSongs.front().UrNmID = "me";
    // Above 2147483647, so a score printed as a signed number would come out negative.
    gSongs.front().SScore = 4000000000u;
  }
  GetUnPlayedSong(39);
  EXPECT_EQ(Datagram(), "STBCMD:39 PackIndex:0 Total:1 SongList:65,app,me,4000000000;");
}

// Two names of 63 characters make at least 126 bytes a song, so 100 songs cannot fit into 8192
// bytes. The list must stop early, yet close to the limit, and after a complete song.
TEST_F(Reports, HoldWholeSongsOnly) {
  SetQueue(Waiting(100));
  {
    LockGuard held(gSongListCrtSec);
    for (SongEntry& song : gSongs) song.AppID = song.UrNmID = std::string(63, 'x');
  }
  GetUnPlaySong(1);
  std::string list = Datagram();
  EXPECT_LT(list.size(), 8192u);
  EXPECT_GT(list.size(), 8000u);
  EXPECT_EQ(list.back(), ';');
}

TEST_F(Reports, TellClientBoxesEverything) {
  std::string received;
  std::atomic<bool> done{false};
  TcpPeer box(
      [&](Connection& connection) {
        int32_t size = 0;
        std::string head = connection.Read(sizeof size);
        // A short read copies only the bytes that came, so the size stays 0 if there were none.
        memcpy(&size, head.data(), std::min(head.size(), sizeof size));
        received = connection.Read(size);
        // Set last: the test reads the received text only after it has seen this flag.
        done = true;
      },
      kRoomCommandTcpPort, "127.0.0.2");
  SetQueue("A2 B1 D0/24%40");
  {
    LockGuard held(gSongListCrtSec);
    // The title holds a backslash and a quotation mark, which JSON must escape. The same text has
    // to come back from the parser below.
    gSongs.back().szSongName.text = "河\\\"慢";
  }
  GetUnPlaySongForClientSTB(1000);
  ASSERT_TRUE(Eventually([&] { return done.load(); }));
  // The head is 12 + 12 + 6 = 30 characters long, and all that follows is JSON.
  EXPECT_EQ(received.substr(0, 30), "STBCMD:1000 PackIndex:0 Param:");
  Json list = Json::ParseGbk(received.substr(30));
  EXPECT_EQ(list["Total"].Int(), 2);
  ASSERT_EQ(list["SongList"].Size(), 2);
  EXPECT_EQ(list["SongList"][0]["IsPlyed"].Int(), 1);
  EXPECT_EQ(list["SongList"][1]["SgNm"].Text(), "河\\\"慢");
  EXPECT_EQ(list["SongList"][1]["MvFlg"].Int(), 0) << "client boxes know no downloads";
  std::string keys;
  // Joined into one string, so that the order of the keys is checked as well as their names.
  for (JsonValue value : list["SongList"][0]) keys += value.Key() + " ";
  EXPECT_EQ(keys,
            "SID SerNo SgNm SgerNm MediaTp MediaGp IsPlyed nLang RingID ActorNm UserNm NickNm UserID AppID "
            "UrNmID SScore "
            "MvFlg MvUrl MvTmLen MvReTm LdPt ClimaxPt EntryNo ");

  // With the flag set the call returns 0 and puts the flag back to 0 itself.
  gnDestroyADKtvvideo = 1;
  EXPECT_EQ(GetUnPlaySongForClientSTB(1000), 0);
  EXPECT_EQ(gnDestroyADKtvvideo, 0);
}

// ---- Singers

std::string Singers() {
  std::string line, name;
  for (int i = 0, count; GetActorName(i, name, count); ++i) line += name + std::to_string(count) + " ";
  return line;
}

TEST(SelectedSingers, StandInTheOrderOfTheirSongs) {
  gBoxType = kMainBox;
  DestroyActorsChain();
  // The cases build on each other, as the chain is not emptied between them. A singer moves ahead
  // only with more songs than the one before: at 2 to 2, A stays behind B, and with 3 it passes.
  const struct {
    const char* chosen;
    const char* order;
  } kCases[] = {{"A", "A1 "},    {"B", "A1 B1 "},    {"B", "B2 A1 "},
                {"A", "B2 A2 "}, {"C", "B2 A2 C1 "}, {"A", "A3 B2 C1 "}};
  for (const auto& test : kCases) {
    EXPECT_EQ(InsertActors2Chain(test.chosen), 1);
    EXPECT_EQ(Singers(), test.order);
  }
  // A falls from 3 to 1 and so goes behind B with 2, but stays ahead of C, which also has 1.
  DecActorFromChain("A");
  DecActorFromChain("A");
  EXPECT_EQ(Singers(), "B2 A1 C1 ");
  // C had one song, so this takes it out of the chain altogether.
  DecActorFromChain("C");
  EXPECT_EQ(RemoveActorFromChain("B"), 1);
  EXPECT_EQ(RemoveActorFromChain("B"), 0);
  EXPECT_EQ(Singers(), "A1 ");
  EXPECT_EQ(InsertActors2Chain(""), 0);
  DestroyActorsChain();
  // Names are cut to eight characters. The second insertion must find the shortened name, or there
  // would be two entries with 1 instead of one with 2.
  for (int i = 0; i < 2; ++i) InsertActors2Chain("一二三四五六七八九十");
  EXPECT_EQ(Singers(), "一二三四五六七八2 ");
  // The list replaces the chain: nothing is left of the singer inserted before.
  ClientBoxUpdateActorsList({{"X", 3, 0, 0}, {"Y", 1, 0, 0}});
  EXPECT_EQ(Singers(), "X3 Y1 ");
  DestroyActorsChain();
}

// ---- Messages from phones

PhoneVoiceMsg Message(const char* text, int origin) {
  PhoneVoiceMsg message;
  message.TextInfo = text;
  message.nOriginType = origin;
  // This word stands for no address: the list keeps an empty text instead, as the next test
  // checks.
  message.Addr = "nullpointer";
  return message;
}

std::string Next() {
  auto message = NextPhoneMessage();
  return message ? message->TextInfo : "";
}

TEST(PhoneMessages, AreShownOnceInOrderWhateverIsDeleted) {
  ClearIPhoneVoiceMsg();
  // Only b gets origin 1, so there are four messages in all and three of origin 0.
  for (const char* text : {"a", "b", "c", "d"})
    EXPECT_EQ(IphoneVoiceListInsert(Message(text, *text == 'b')), 1);
  EXPECT_EQ(GetIphoneVoiceListCount(kAllPhoneMessages), 4);
  EXPECT_EQ(GetIphoneVoiceListCount(0), 3);
  // Positions count from 0 within the chosen origin: a, c, d, so 1 is c and 3 is past the end.
  EXPECT_EQ(GetIphoneVoiceList(1, 0)->TextInfo, "c");
  EXPECT_EQ(GetIphoneVoiceList(0, kAllPhoneMessages)->Addr, "");
  EXPECT_FALSE(GetIphoneVoiceList(3, 0));

  EnterPhoneMsgCrtSec();
  // Looking at the first message does not count as showing it: a is still the next one below.
  EXPECT_EQ(GetIphoneVoiceFirstMsg()->TextInfo, "a");
  LeavePhoneMsgCrtSec();

  EXPECT_EQ(Next(), "a");
  // Deleting counts from 1, unlike GetIphoneVoiceList. Removing a, which was just shown, must
  // neither skip b nor show anything twice.
  EXPECT_EQ(DeleteIphoneVoiceList(1, kAllPhoneMessages), 1);  // the current one, and the first
  EXPECT_EQ(Next(), "b");
  EXPECT_EQ(Next(), "c");
  EXPECT_EQ(DeleteIphoneVoiceList(1, 0), 1);  // c
  EXPECT_EQ(Next(), "d");
  EXPECT_EQ(Next(), "");
  // Only b and d are left, so positions 0 and 3 both miss and nothing is deleted.
  EXPECT_EQ(DeleteIphoneVoiceList(0, kAllPhoneMessages), 0);
  EXPECT_EQ(DeleteIphoneVoiceList(3, kAllPhoneMessages), 0);
  // The end was already reached, yet a message that comes later is still shown.
  IphoneVoiceListInsert(Message("e", 0));
  EXPECT_EQ(Next(), "e");

  gRejectiomFlg = 1;
  EXPECT_EQ(IphoneVoiceListInsert(Message("f", 0)), 0);
  gRejectiomFlg = 0;
  ClearIPhoneVoiceMsg();
  EXPECT_EQ(Next(), "");
}

// Phones get the whole list with each new one.
TEST(PhoneMessages, TheOldestGoWhenThereAreTooMany) {
  ClearIPhoneVoiceMsg();
  IphoneVoiceListInsert(Message("0", 0));
  EXPECT_EQ(Next(), "0");
  for (int n = 1; n < 1000; ++n) IphoneVoiceListInsert(Message(std::to_string(n).c_str(), 0));
  const int count = GetIphoneVoiceListCount(kAllPhoneMessages);
  // Of the messages 0 to 999 the last 200 stay, 800 to 999. The one shown last is gone by then, so
  // showing goes on with the oldest that is left.
  EXPECT_EQ(count, 200);
  EXPECT_EQ(GetIphoneVoiceList(count - 1, 0)->TextInfo, "999");
  EXPECT_EQ(Next(), "800");
  ClearIPhoneVoiceMsg();
}

// ---- Advertisement videos

TEST(OnlineAds, AreVideos) {
  // The ending decides, in capitals or not. Pictures, names without an ending, an ending without a
  // name and a null address are refused.
  const struct {
    const char* url;
    int result;
  } kCases[] = {{"/ad/a.MPG", 1},   {"/ad/b.JPG", 0}, {"/ad/c.jpeg", 0},
                {"noextension", 0}, {".mpg", 0},      {nullptr, 0}};
  EnterOnlineAdInfoMsgCrtSec();
  EXPECT_NE(EnterOnlineAdInfoMsgCrtSecTry(), 0);
  DeleteOnlineAdInfoChain();
  for (const auto& test : kCases) {
    EXPECT_EQ(OnlineAdInfoListInsert(0, 0, 0, 1, 5, 15, 0, 0, 0, 0, 0, test.url), test.result) << test.url;
  }
  OnlineAdInfoListInsert(0, 0, 0, 1, 6, 15, 0, 0, 0, 0, 0, "second.ts");
  gpOnlineAdInfo = GetOnlineAdInfoNextMsg();
  ASSERT_TRUE(gpOnlineAdInfo);
  EXPECT_EQ(gpOnlineAdInfo->next->nAd_ID, 6);
  // A played advertisement is passed over by the search for the next one but stays first in the
  // chain.
  gpOnlineAdInfo->played = gpOnlineAdInfo->playing = 1;
  EXPECT_EQ(GetOnlineAdInfoNextMsg()->nAd_ID, 6);
  EXPECT_EQ(GetOnlineAdInfoFirstMsg(), gpOnlineAdInfo);
  LeaveOnlineAdInfoMsgCrtSec();
  gnADVideoPlayStates = 2;
  EXPECT_TRUE(OnlineAdPlays());
  // Kept because deleting the chain ends the play, although the state is still 2, while the record
  // itself must remain readable.
  const OnlineAdInfo* ended = gpOnlineAdInfo;
  DeleteOnlineAdInfoChain();
  EXPECT_FALSE(OnlineAdPlays());
  EXPECT_EQ(ended->nAd_ID, 5) << "the player may still look at it";
  DeleteOnlineAdInfoChain();
  gnADVideoPlayStates = 0;
}

TEST(OnlineAds, WithinASongTakeTurns) {
  EnterOnlineMidAdVideoInfoMsgCrtSec();
  DeleteOnlineMidAdVideoInfoChain();
  EXPECT_EQ(GetOnlineMidAdVideoInfoNextMsg(), nullptr);
  for (int id : {7, 8}) OnlineMidAdVideoInfoListInsert(0, 0, 2, 1, id, 15, 0, 0, 0, 0, 0, "within");
  GetOnlineMidAdVideoInfoFirstMsg()->played = 1;
  EXPECT_EQ(GetOnlineMidAdVideoInfoNextMsg()->nAd_ID, 8);
  DeleteOnlineMidAdVideoInfoChain();
  DeleteOnlineMidAdVideoInfoChain();
  LeaveOnlineMidAdVideoInfoMsgCrtSec();
}

// ---- Records

TEST(Records, DescribeARecordingForItsUpload) {
  RecordingRecord recordings[2] = {};
  gbk::Copy(recordings[1].szFileName, "202601021530月亮.mp3");
  gbk::Copy(recordings[1].szVideoURL, "8000123");
  recordings[1].AChannel = 2;
  SetCurrentKUser({77, "小明", "昵称", ""});
  InitUpLoadInternetRecordInfo(recordings, 1);
  // The failed call must leave the description of recording 1 as it was, which all the checks
  // below rely on.
  InitUpLoadInternetRecordInfo(recordings, 2);  // there is none
  EXPECT_STREQ(gInternetRecordInfo.name, "202601021530月亮");
  EXPECT_STREQ(gInternetRecordInfo.videoUrl, "8000123");
  EXPECT_STREQ(gInternetRecordInfo.songNumber, "0");
  EXPECT_STREQ(gInternetRecordInfo.userName, "小明");
  EXPECT_EQ(gInternetRecordInfo.userId, 77);
  EXPECT_EQ(gInternetRecordInfo.accompanyTrack, 2);
  SetCurrentKUser({});
}

TEST(Records, ReadTextsAsTheDatabaseMeansThem) {
  EXPECT_EQ(SingerName("云朵朵==Yun Duoduo"), "云朵朵(Yun Duoduo)");
  EXPECT_EQ(SingerName("云朵朵=="), "云朵朵");
  EXPECT_EQ(SingerName("云朵朵"), "云朵朵");
  EXPECT_EQ(SingerTypeName("男歌星(内地)"), "男");
  EXPECT_EQ(SingerTypeName("组合"), "组合");

  SongRecord song = {};
  song.dwSongID = 7;
  // 15 characters of two bytes, the x and one more character: 30 + 1 + 2 = 33 bytes. A cut at 32
  // would leave half a character.
  memcpy(song.szSongName, "一二三四五六七八九十一二三四五x六", 33);
  song.btLanguage = 3;
  song.dwSongerID = 9;
  SearchRecord found = ToSearchRecord(song);
  EXPECT_EQ(SongNameOf(found.song),
            "一二三四五六七八九十一二三四五x");  // 31 bytes: the next character does not fit
  EXPECT_EQ(found.song.dwSongerID, 9u);
  EXPECT_EQ(ToEntry(found.song).nLang, 3);
  // 16 characters fill all 32 bytes with no zero after them, so the length must come from the
  // field and not from a terminator.
  memcpy(found.song.szSongName, "一二三四五六七八九十一二三四五六", 32);
  EXPECT_EQ(SongNameOf(found.song).size(), 32u);
  // A field added, removed or resized ahead of these would move them and fail here.
  EXPECT_EQ(offsetof(SongRecord, btFileKind), 76u);
  EXPECT_EQ(offsetof(SongRecord, szSongerName1), 84u);
  EXPECT_EQ(offsetof(MediaRecord92, szSongerName1), 56u);
  EXPECT_EQ(offsetof(MediaRecord92, btLanguage), 51u);
  EXPECT_EQ(offsetof(RecordingRecord, DBVolume), 320u);
}

}  // namespace
}  // namespace ktv
