// A song's light program, a shared bill and the cloud's music.

#include <gtest/gtest.h>

#include <filesystem>

#include "device/settings.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/engine/preview.h"
#include "ktv/player/other_videos.h"
#include "ktv/venue.h"

namespace ktv::tests {
namespace {

TEST(SongLight, IsTheVenuesProgram) {
  int program = 0;
  // The peer reads program anew for every question, so a case sets it before it asks.
  TcpPeer database(
      [&](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        client.Write(Number(program));
      },
      3233, "127.0.0.2");
  UseQueryServers({"127.0.0.2"});
  struct Case {
    int program, known, code;
  };
  // Programs 3 and 8 are known and give codes 34 and 39. For 0 and 9 the call returns 0, and the
  // code is still the 34 of the case before.
  for (const Case& c : {Case{3, 1, 34}, {0, 0, 34}, {9, 0, 34}, {8, 1, 39}}) {
    program = c.program;
    EXPECT_EQ(GetLightByMediaId(7), c.known) << c.program;
    EXPECT_EQ(ComComm_bak, c.code) << c.program;
  }
}

TEST(SharedBill, IsReadFromTheServersText) {
  struct Case {
    const char *text, *money, *city;
  };
  // Money is cut to two decimals, so 12.345 gives 12.34, and a missing city is an empty text. Any
  // code but 200 and broken JSON are refused.
  const Case cases[] = {
      {R"({"code":"200","money":"12.345","city":"成都"})", "12.34", "成都"},
      {R"({"code":"200","money":"7"})", "7", ""},
      {R"({"code":"500","money":"7"})", nullptr, nullptr},
      {"{", nullptr, nullptr},
  };
  for (const Case& c : cases) {
    // Must come from the heap: on success the pointer is made to point to a BillShare instead of
    // the JSON. Either way the test frees what it points to afterwards.
    char* text = strdup(c.text);
    ASSERT_EQ(ParseBillShareJsonString(&text), c.money != nullptr) << c.text;
    if (c.money) {
      const auto* bill = reinterpret_cast<const BillShare*>(text);
      EXPECT_STREQ(bill->money, c.money);
      EXPECT_STREQ(bill->city, c.city);
    }
    free(text);
  }
}

TEST(CloudMusic, KnowsWhereASongAndItsLyricsAre) {
  std::string reply;
  HttpPeer web([&](const HttpRequest& request) {
    EXPECT_EQ(request.path, "/musics/check?bzno=1234567");
    return HttpReplyText(reply);
  });
  std::filesystem::create_directories("/usr/local/kavimor");
  std::ofstream(kDecoderSettings) << "musicservice=" << web.Url("") << "\nmusicstore=http://store\n";
  reply = R"({"list":[{"BzCaption":"song","BzPath":"a/b.mp3","BzZTrack":2,"lyrictype":0}]})";
  // Of the eight digits only the first seven are asked for, as the peer checks.
  EXPECT_EQ(KRGetMp3Info("12345678"), 1);
  EXPECT_EQ(gMp3Info.url, "http://store/BzMusic/a/b.mp3");
  // Lyric type 0 puts the lyrics beside the song under the ending tsl; type 1 gives no address.
  EXPECT_EQ(gMp3Info.lyricUrl, "http://store/BzMusic/a/b.tsl");
  reply = R"({"list":[{"BzPath":"a/b.mp3","lyrictype":1}]})";
  EXPECT_EQ(KRGetMp3Info("1234567"), 1);
  EXPECT_EQ(gMp3Info.lyricUrl, "");
  // A reply without a list still counts as success. Only without the settings, which name the
  // service, does the call return 0.
  reply = "{}";
  EXPECT_EQ(KRGetMp3Info("1234567"), 1);
  std::filesystem::remove(kDecoderSettings);
  EXPECT_EQ(KRGetMp3Info("1234567"), 0);
}

}  // namespace
}  // namespace ktv::tests
