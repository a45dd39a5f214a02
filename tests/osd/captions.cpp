// The caption bar and the information bar.
#include <gtest/gtest.h>

#include "ktv/cloud/advertisements.h"
#include "ktv/engine/engine.h"
#include "ktv/net/stream.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "osd/caption.h"
#include "osd/drawing.h"
#include "osd/info_bar.h"
#include "osd/osd.h"
#include "osd/plane.h"
#include "widget/texts.h"

namespace ktv {
namespace {

// One line is handed over before CreateOsdInfo and NewOsdThread have run, so each test of this
// fixture also begins with a text that came too early.
struct CaptionBarTest : testing::Test {
  Plane plane;
  CaptionBarTest() {
    SetOsdShowWord("nobody shows it yet", kCaptionMessage, 1, 0);
    CreateOsdInfo();
    NewOsdThread();
  }
  // Compares whole pixels as 0xAARRGGBB, so the blended edges of characters do not count. Captions
  // are given their colours as 0xBBGGRR: 0x0000FF there is 0xFFFF0000 here.
  bool ShowsInk(uint32_t colour) {  // anywhere in the text area
    for (int x = 200; x < 1080; ++x) {
      for (int y = 130; y < 190; ++y) {
        if (plane.At(x, y) == colour) return true;
      }
    }
    return false;
  }
};

// The colours tell the lines apart: first message red, second green with a blue suffix, playing
// line yellow. The end that follows takes the yellow line away, and the second message must still
// come.
TEST_F(CaptionBarTest, WhatPlaysComesBeforeMessagesAndAnEndLeavesThemWaiting) {
  SetOsdShowWord("第一条消息", kCaptionMessage, 1, 0, nullptr, 0, 0x0000FF);
  ASSERT_TRUE(plane.Until([&] { return ShowsInk(0xFFFF0000); }, "caption")) << "0xBBGGRR";
  SetOsdShowWord("第二条消息", kCaptionMessage, 1, 0, "后缀", 0xFF0000, 0x00FF00);
  SetOsdShowWord("正在播放", kCaptionPlaying, 1, 0, nullptr, 0, 0x00FFFF);
  SetOsdShowWord("test", kCaptionEnd, 1, 0);
  ASSERT_TRUE(plane.Until([&] { return ShowsInk(0xFF00FF00); }))
      << "the line that told of the last song went too";
  ASSERT_TRUE(plane.Until([&] { return ShowsInk(0xFF0000FF); }, "suffix", 6000));
  SetOsdShowWord("正在播放：夜航的灯  何远帆", kCaptionPlaying, 1, 0);
  // Looked at once, without waiting. 0xFFD2F4D4 is the colour of a line that was given none, and
  // the message's suffix still has the bar.
  EXPECT_FALSE(ShowsInk(0xFFD2F4D4));
  SetOsdShowWord(nullptr, kCaptionEnd, 0, 0);
  SetOsdShowWord("正在播放：夜航的灯  何远帆", kCaptionPlaying, 1, 0);
  ASSERT_TRUE(plane.Until([&] { return ShowsInk(0xFFD2F4D4); }, "playing"));
}

// A change of gStartPts stands for the change of song. Both lines belong to the value 1, so the
// second must go too and not merely move up into the first one's place, all within 500 ms.
TEST_F(CaptionBarTest, ALineOfTheSongGoesWithIt) {
  gStartPts = 1;
  ShowCaptionLine("第一首歌的广告", 8000);
  ShowCaptionLine("它后面的一条", 8000);
  ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_CAPTION); }));
  gStartPts = 2;
  EXPECT_TRUE(plane.Until([] { return !IsShown(OSDNODE_CAPTION); }, nullptr, 500));
  // The variable is global and would otherwise reach into the next test.
  gStartPts = 0;
}

TEST_F(CaptionBarTest, AMessageThatWaitedForASongsNameOutlastsTheChangeToAnAdvertisement) {
  gStartPts = 1;
  ShowCaptionLine("第一首歌", 8000);
  ASSERT_TRUE(plane.Until([&] { return ShowsInk(0xFFD2F4D4); }));
  SetOsdShowWord("今晚八点抽奖", kCaptionMessage, 1, 0, nullptr, 0, 0x0000FF);
  gStartPts = 2;
  ASSERT_TRUE(plane.Until([&] { return ShowsInk(0xFFFF0000); }));
  SetOsdShowWord(nullptr, kCaptionEnd, 0, 0);  // the change is told late
  // An EXPECT_FALSE around Until demands that the condition stays untrue for the whole limit. Here
  // the red message must be seen at each look for a second.
  EXPECT_FALSE(plane.Until([&] { return !ShowsInk(0xFFFF0000); }, nullptr, 1000));
  gStartPts = 0;
}

TEST_F(CaptionBarTest, ASongIsNamedBeforeItsMessageHasRun) {
  SongEntry song;
  song.szSongName = {"夜航的灯", Script::kChinese};
  ASSERT_TRUE(InsertSongList(0, song, true));
  NextSong next;
  ASSERT_TRUE(NextMediaEx(next));
  SetOsdShowWord("送给今天过生日的小满", kCaptionMessage, 2, 0, nullptr, 0, 0x0000FF);
  ASSERT_TRUE(plane.Until([&] { return ShowsInk(0xFFFF0000); }));
  SayPlace(PLAYING_SONG);
  // No caption call of this test hands over the name. It has to come from the song taken out of
  // the list above, once the place and gStartPts say that it plays.
  gStartPts = 1;  // its first picture is there
  EXPECT_TRUE(plane.Until([&] { return ShowsInk(0xFFD2F4D4); }, nullptr, 1000));
  EXPECT_FALSE(ShowsInk(0xFFFF0000));
  EXPECT_TRUE(plane.Until([&] { return ShowsInk(0xFFFF0000); }, nullptr, 12000)) << "and then the message";

  gStartPts = 2;  // the next song, whose change is told late
  EXPECT_TRUE(plane.Until([&] { return ShowsInk(0xFFD2F4D4); }, nullptr, 1000));
  // This end was meant for the song before. If it were applied to the line now shown, the new
  // song's name would vanish.
  SetOsdShowWord(nullptr, kCaptionEnd, 0, 0);
  EXPECT_TRUE(ShowsInk(0xFFD2F4D4)) << "its name stays";
  EXPECT_FALSE(plane.Until([&] { return ShowsInk(0xFFFF0000); }, nullptr, 10000)) << "the old message";
  KRSetBroadcastStatus(1);
  gStartPts = 3;  // the hall's stage has taken its place
  // The name may not appear even once, although gStartPts has changed just as it did for the songs
  // above.
  EXPECT_FALSE(plane.Until([&] { return ShowsInk(0xFFD2F4D4); }, nullptr, 1000));
  KRSetBroadcastStatus(0);
  gStartPts = 0;
  SayNothingPlays();
  DestroySongList();
}

TEST_F(CaptionBarTest, NothingOfAPartyOutlastsIt) {
  // Two messages and a playing line, so that ClearCaptions has both a line on the screen and
  // waiting ones to remove. A waiting line that survived would keep the slot shown.
  for (const char* text : {"今晚你最美", "还有一条"}) SetOsdShowWord(text, kCaptionMessage, 3, 0);
  SetOsdShowWord("还剩十分钟", kCaptionPlaying, 1, 0);
  ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_CAPTION); }));
  ClearCaptions();
  EXPECT_TRUE(plane.Until([] { return !IsShown(OSDNODE_CAPTION); }, nullptr, 2000));
  // The room opens between what those who have gone still have to read, and the next party's greeting.
  SetOsdShowWord("请联系前台", kCaptionForThoseGone, 3, 0, nullptr, 0, 0x0000FF);
  ASSERT_TRUE(plane.Until([&] { return ShowsInk(0xFFFF0000); }));
  SetOsdShowWord("欢迎光临", kCaptionMessage, 1, 0, nullptr, 0, 0x00FF00);
  // Only the red line may go. The green greeting waits behind it and has to follow.
  ClearCaptionsForThoseGone();
  EXPECT_TRUE(plane.Until([&] { return ShowsInk(0xFF00FF00); }, nullptr, 2000));
}

TEST_F(CaptionBarTest, TheVenuesLastLinesComeNearASongsEnd) {
  // The parser takes the address of a char pointer, hence a writable heap copy. The list for the
  // start is empty, so a caption that shows can only be the one for the end.
  char* captions =
      strdup(R"({"code":200,"caption":[{"ad_pos":"start","list":[]},{"ad_pos":"end","list":["bye"]}]})");
  ParseOnlineAdCaptionListJsonString(&captions, 0);
  // The length is in bytes and the position in kilobytes. 50 << 20 bytes are 50 MB and 40 << 10
  // kilobytes are 40 MB, so 80 percent has arrived and nothing may show. At 46 MB, 92 percent, the
  // line has to be there.
  gnVideoFileLength = 50 << 20;
  gnVideoCurrentLength = 40 << 10;  // as the server's packets count: in kilobytes
  SayPlace(PLAYING_SONG);
  gStartPts = 1;
  KRShowTVADWordInfoThread();
  EXPECT_FALSE(plane.Until([&] { return IsShown(OSDNODE_CAPTION); }, nullptr, 1500));
  gnVideoCurrentLength = 46 << 10;
  EXPECT_TRUE(plane.Until([&] { return IsShown(OSDNODE_CAPTION); }));
  gStartPts = 0;
  SayNothingPlays();
}

TEST_F(CaptionBarTest, MovesOneStepWithEachPass) {
  SetOsdShowWord("口", kCaptionMessage, 1, 0, nullptr, 0, 0x0000FF);
  ASSERT_TRUE(plane.Until([&] { return ShowsInk(0xFFFF0000); }));
  // The outer loop goes over the columns, so the first hit is the leftmost inked pixel. -1 means
  // that there is no ink.
  auto left = [&] {
    for (int x = 200; x < 1080; ++x) {
      for (int y = 130; y < 190; ++y) {
        if (plane.At(x, y) == 0xFFFF0000) return x;
      }
    }
    return -1;
  };
  SleepMs(30);
  // Starting below 900 leaves room: ten steps of 4 pixels move the character by 40, far from the
  // left edge of the area at 200.
  plane.Until([&] { return left() < 900; });
  int before = left();
  for (int n = 0; n < 10; ++n) {
    SleepMs(30);  // the bar draws between the passes
    // The test makes the pass itself, so exactly one lies between two measurements.
    ComposeOsd();
    EXPECT_EQ(before - left(), 4);
    before = left();
  }
}

TEST(CaptionTexts, AreCutBetweenCharactersAndNothingIsLost) {
  std::string text;
  // Gives 43 letters and 257 Chinese characters. At about 42 pixels each the latter alone take
  // some 10800, which is more than two pieces of 4000 and, with the letters, less than three.
  for (int n = 0; n < 300; ++n) text += n % 7 ? "歌" : "a";
  const OsdTextStyle style = {42};
  int pieces = 0;
  for (std::string_view rest = text; !rest.empty(); ++pieces) {
    const std::string_view piece = FitOsdText(rest, style, 4000).text;
    // An empty piece would leave the rest unchanged and the loop without an end.
    ASSERT_FALSE(piece.empty());
    EXPECT_LE(OsdTextWidth(piece, style), 4000);
    rest.remove_prefix(piece.size());
    // A Chinese character has two bytes here. A cut through one would leave its second byte at the
    // front, which matches neither case.
    EXPECT_TRUE(rest.empty() || rest[0] == 'a' || rest.substr(0, 2) == "歌");
  }
  EXPECT_EQ(pieces, 3);
}

TEST(InformationBar, ShowsTheLastTextAndHidesWhilePaused) {
  Plane plane(480);
  auto shown = [] { return IsShown(OSDNODE_INFOBAR); };
  SetInfoBarMessage("歌曲已切换");
  ADBarThread();
  ASSERT_TRUE(plane.Until(shown, "infobar480"));
  // The width shows which text is up: the longer caption, set last, has to make the bar wider than
  // the first message did.
  const int width = gOsdNode[OSDNODE_INFOBAR].destination.width;
  SetInfoBarClientHint();
  SetInfoBarCaption("今晚八点大堂有抽奖活动，欢迎参加", -1);
  EXPECT_TRUE(plane.Until([&] { return gOsdNode[OSDNODE_INFOBAR].destination.width > width; }));
  EXPECT_EQ(PauseADBarThreads(5), 5);
  EXPECT_TRUE(plane.Until([&] { return !shown(); }));
  ResumeADBarThreads();
  // After the pause a new message is set before the bar is expected back.
  SetInfoBarMessage("歌曲已切换");
  EXPECT_TRUE(plane.Until(shown));
  ClearInfoBar();
  EXPECT_TRUE(plane.Until([&] { return !shown(); }));
}

}  // namespace
}  // namespace ktv
