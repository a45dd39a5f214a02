// Timed text, and its lines over a song.
#include "osd/lyrics.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "osd/drawing.h"
#include "osd/plane.h"

namespace ktv {
namespace {

// Passes the length along, so that a zero byte inside the text reaches the parser instead of
// ending it.
Lyric Parse(std::string_view text) { return LyricParse({text.data(), text.size()}); }

TEST(LyricFile, ReadsTagsTimesAndWords) {
  // The offset of 500 is taken off each time: 5000 gives 4500, 10500 gives 10000 and the word at
  // 6000 gives 5500. The line with two time tags counts twice, and the lines come out sorted by
  // time although the earliest stands last in the file. The three without a valid time are
  // dropped.
  Lyric lyric = Parse(
      "[ti:夜航的灯]\r\n[ar:何远帆]\r\n[offset:500]\r\n"
      "[00:10.5][01:00.50]灯火\r\n"
      "[00:05]<00:05.00>第一<00:06.00>句\r\n"
      "no time\r\n[xx:yy]neither\r\n[00:99999]nor this");
  EXPECT_EQ(lyric.title, "夜航的灯");
  EXPECT_EQ(lyric.singers, "何远帆");
  ASSERT_EQ(lyric.lines.size(), 3u);
  EXPECT_EQ(lyric.lines[0].text, "第一句");
  EXPECT_EQ(lyric.lines[0].time, 4500);
  ASSERT_EQ(lyric.lines[0].words.size(), 2u);
  EXPECT_EQ(lyric.lines[0].words[1].time, 5500);
  // Counted in bytes: two characters of two bytes each.
  EXPECT_EQ(lyric.lines[0].words[0].length, 4u);
  EXPECT_EQ(lyric.lines[1].time, 10000);
  EXPECT_EQ(lyric.lines[2].time, 60000);
  EXPECT_EQ(lyric.lines[2].text, "灯火");
}

TEST(LyricFile, ReadsUtf8WithItsMarkAndRefusesWhatIsNoText) {
  // The text comes in as UTF-8 and is kept in the two-byte code page. What that lacks becomes a
  // similar letter, as ï becomes i, or a question mark.
  const std::string utf8 =
      reinterpret_cast<const char*>(u8"\uFEFF[00:01.00]灯火\n[00:02.00]a naïve heart ♪?");
  ASSERT_EQ(Parse(utf8).lines.size(), 2u);
  EXPECT_EQ(Parse(utf8).lines[0].text, "灯火");
  EXPECT_EQ(Parse(utf8).lines[1].text, "a naive heart ?") << "what the code page lacks";
  // The length is written out because a view made from the literal alone would end at the zero
  // byte. The 14 bytes are ten of the tag, a, the zero, b and the line break.
  EXPECT_TRUE(Parse(std::string_view("[00:01.00]a\0b\n", 14)).lines.empty());
  EXPECT_TRUE(Parse("").lines.empty());
  EXPECT_TRUE(Parse("[").lines.empty());
}

TEST(LyricFile, HasKoreanLinesInTheirOwnCodePage) {
  Lyric lyric = Parse(reinterpret_cast<const char*>(u8"\uFEFF[00:01.00]사랑 Love\n[00:02.00]灯火\n"));
  ASSERT_EQ(lyric.lines.size(), 2u);
  // The script belongs to the line and not to the file, since the same bytes mean other characters
  // in the other code page.
  EXPECT_EQ(lyric.lines[0].script, Script::kKorean);
  EXPECT_EQ(lyric.lines[0].text, "\xBB\xE7\xB6\xFB Love");
  EXPECT_EQ(lyric.lines[1].script, Script::kChinese);
  EXPECT_EQ(lyric.lines[1].text, "灯火");
}

// In the low plane about three lines fit into one.
TEST(Lyrics, GoOnInTheNextRowWhenALineIsLong) {
  Plane plane(480);
  char path[] = "/tmp/lyricXXXXXX";
  // mkstemp creates the file and fills in its name. Its descriptor is not needed, as the text goes
  // in through streams.
  close(mkstemp(path));
  std::ofstream(path) << "[00:00.00]";
  // Each stream is closed at the end of its statement, so the parts follow one another. Together
  // they make a single timed line of 120 characters without a line break.
  for (int n = 0; n < 30; ++n) std::ofstream(path, std::ios::app) << "唱到天亮";
  StartLyricThread();
  SayWhatPlays({PLAYING_SONG, VIDEO_SONG, 1});
  KRSetLyricForSongNum("100001", {"夜航的灯", Script::kChinese}, "何远帆", path);
  gnIsLyricVisible = gnIsVideoStart = 1;
  // The rows are 36 pixels high and 40 lines below them stay free: row 0 is y 368 to 403 and row 1
  // is y 404 to 439.
  auto inkOfRow = [&](int row, int from, int to) {
    for (int y = 480 - 40 - 72 + row * 36; y < 480 - 40 - 36 + row * 36; ++y) {
      for (int x = from; x < to; ++x) {
        if (plane.At(x, y)) return true;
      }
    }
    return false;
  };
  EXPECT_TRUE(plane.Until([&] { return inkOfRow(0, 100, 620) && inkOfRow(1, 100, 620); }, "longlyric"));
  // Both rows have to be inked and yet leave 20 pixels free at either side of the 720.
  for (int row : {0, 1}) EXPECT_FALSE(inkOfRow(row, 0, 20) || inkOfRow(row, 700, 720)) << row;
  gnIsVideoStart = 0;
  EXPECT_TRUE(plane.Until([] { return !AreLyricsShown() && !IsShown(OSDNODE_LYRIC); }));

  const SongName title("Somewhere Between The Harbor Lights And The Morning Train", Script::kChinese);
  // There is no such file, so only the title can bring ink into the first row. It is longer than
  // the row and has to keep to the same margins.
  KRSetLyricForSongNum("100002", title, "Mara Lindqvist", "/nowhere/none.lrc");
  gnIsVideoStart = 1;
  EXPECT_TRUE(plane.Until([&] { return inkOfRow(0, 100, 620); }, "longtitle"));
  EXPECT_FALSE(inkOfRow(0, 0, 20) || inkOfRow(0, 700, 720)) << "its end is cut off without a sign";
  // These switches are global, and the wait lets the lines go before the plane does.
  gnIsVideoStart = gnIsLyricVisible = 0;
  EXPECT_TRUE(plane.Until([] { return !AreLyricsShown(); }));
  SayNothingPlays();
  unlink(path);
}

TEST(Lyrics, ShowTheSungAndTheNextLineUntilTheSongEnds) {
  for (int lines : {720, 480}) {
    Plane plane(lines);
    char path[] = "/tmp/lyricXXXXXX";
    close(mkstemp(path));
    // The second line begins at nine seconds and is still unsung while the test looks, which is
    // why it has to be white.
    std::ofstream(path) << "[00:00.00]第一句唱给你听\n[00:09.00]这一句还没有唱到\n";
    StartLyricThread();
    SayWhatPlays({PLAYING_SONG, VIDEO_SONG, 1});
    KRSetLyricForSongNum("100001", {"夜航的灯", Script::kChinese}, "何远帆", path);
    gnIsLyricVisible = gnIsVideoStart = 1;
    auto hasInk = [&](uint32_t colour, int from, int to) {
      for (int y = from; y < to; ++y) {
        for (int x = 0; x < KROSDWIDTH; ++x) {
          if (plane.At(x, y) == colour) return true;
        }
      }
      return false;
    };
    // The upper row ends here: at 720 - 116 = 604 in the high plane and 480 - 76 = 404 in the low
    // one. The line being sung, in 0xFFFFD200, belongs above and the next one below.
    const int middle = KROSDHEIGHT - (lines == 720 ? 56 + 60 : 40 + 36);  // between the lines
    EXPECT_TRUE(plane.Until([&] { return hasInk(0xFFFFD200, 0, middle); },
                            ("lyrics" + std::to_string(lines)).c_str()));
    EXPECT_TRUE(hasInk(0xFFFFFFFF, middle, KROSDHEIGHT));
    EXPECT_FALSE(hasInk(0xFFFFD200, middle, KROSDHEIGHT));
    gnIsVideoStart = 0;
    // The slot has to be hidden within 200 ms, so the words do not stay on after the song's end.
    EXPECT_TRUE(plane.Until([&] { return !AreLyricsShown() && !IsShown(OSDNODE_LYRIC); }, nullptr, 200));
    gnIsLyricVisible = 0;
    SayNothingPlays();
    unlink(path);
  }
}

// Its text is kept, and would run over whatever follows it.
TEST(Lyrics, AreTheirSongsAlone) {
  Plane plane(720);
  StartLyricThread();
  const NowPlaying song = {PLAYING_SONG, VIDEO_SONG, 1};
  SayWhatPlays(song);
  KRSetLyricForSongNum("100001", {"夜航的灯", Script::kChinese}, "何远帆", nullptr);
  for (bool isLatin : {false, true}) {
    // The two sets of switches are turned against each other, so in each round only one kind of
    // lyrics can be what AreLyricsShown reports.
    gnIsVideoStart = gnIsLyricVisible = !isLatin;
    gnIsTransVideoStart = gnIsTransLyricVisible = gnUseChangeLyricFlg = isLatin;
    // Three of these keep the place of a song and differ only in the type, so the place alone
    // cannot decide.
    for (const NowPlaying& other : {NowPlaying{PLAYING_OTHER, VIDEO_ONLINEAD},
                                    {PLAYING_FILM, SONGPLAY_MOVIE},
                                    {PLAYING_SONG, VIDEO_NONE},  // a hall broadcast
                                    {PLAYING_SONG, SONGPLAY_GAME, 2},
                                    {PLAYING_SONG, VIDEO_RECORDPLAY, 3}}) {
      // Goes back to the song before each case. Without that, lyrics still hidden from the case
      // before would pass for hidden by this one.
      SayWhatPlays(song);
      EXPECT_TRUE(plane.Until([] { return AreLyricsShown(); }));
      SayWhatPlays(other);
      EXPECT_TRUE(plane.Until([] { return !AreLyricsShown(); })) << other.place << other.type;
    }
  }
  gnIsTransVideoStart = gnIsTransLyricVisible = gnUseChangeLyricFlg = 0;
  SayNothingPlays();
}

}  // namespace
}  // namespace ktv
