// Texts cut to length, never through a character. "丂" is 0x81 0x40: its second byte looks like ASCII.
#include "widget/fitting.h"

#include <gtest/gtest.h>

#include <string>

#include "device/krstring.h"

namespace ktv {
namespace {

// Runs tables of texts through the cutting functions and compares both the result code and the
// text that is left. Lengths are counted in bytes, and the CJK characters here take two, so many
// limits fall in the middle of a character on purpose. Check makes a fresh string for each case,
// because the functions change it in place.
struct Case {
  const char* text;
  int n;
  int dots;
  int result;
  const char* left;
};

template <typename Cut>
void Check(const Case& c, Cut cut) {
  KRStringPtr text(KRString_Create());
  KRString_AssignPChar(text.get(), c.text);
  EXPECT_EQ(cut(text.get(), c.n, 1, c.dots), c.result) << c.n;
  EXPECT_EQ(View(text.get()), c.left) << c.n;
}

TEST(Fitting, KeepsTheBeginning) {
  // The result is 1 only when the text was cut exactly at n. With n = 3 the limit falls inside the
  // second character, so the cut moves back to 2 bytes and the result is 0, as it is for a text
  // that fits. With n = 0 the text stays, and the result is -1.
  for (const Case& c : {Case{"ABCDEF", 4, 1, 1, "ABCD.."},
                        {"ABCDEF", 6, 1, 0, "ABCDEF"},
                        {"月亮代", 4, 0, 1, "月亮"},
                        {"月亮代", 3, 1, 0, "月.."},
                        {"丂丂丂", 4, 0, 1, "丂丂"},
                        {"丂丂丂", 3, 0, 0, "丂"},
                        {"ABC", 0, 1, -1, "ABC"}})
    Check(c, KRAutoTruncateString);
  EXPECT_EQ(KRAutoTruncateString(nullptr, 4, 1, 1), -1);
}

TEST(Fitting, KeepsTheEnd) {
  // Here n is the number of bytes dropped from the front. A limit inside a character moves on to
  // its end: 3 drops 4 bytes, and 5 drops 6. A text no longer than n is kept whole.
  for (const Case& c : {Case{"ABCDEFGHIJ", 4, 1, 1, "...EFGHIJ"},
                        {"月亮代", 3, 1, 0, "...代"},
                        {"丂丂丂", 3, 0, 0, "丂"},
                        {"丂丂丂", 2, 0, 1, "丂丂"},
                        {"소녀시대", 5, 0, 0, "시대"},
                        {"AB", 2, 1, 0, "AB"}})
    Check(c, KRAutoTruncateStringBefor);
}

TEST(Fitting, BreaksLongTexts) {
  const std::string fifty(50, 'a'), odd = "a" + std::string("月亮代表我的心唱一首歌");
  const struct {
    std::string source;
    int n;
    std::string pieces;
  } cases[] = {{fifty, 24, fifty.substr(0, 24) + "\t" + fifty.substr(0, 24) + "\taa"},
               {odd, 8, "a月亮代\t表我的心\t唱一首歌"},
               {"月亮", 1, "月\t亮"},
               {"", 8, ""}};
  for (const auto& c : cases) {
    char out[257] = {};
    KRInsertSpecialStringToSrcStr(out, sizeof out, c.source.c_str(), "\t", c.n);
    EXPECT_EQ(out, c.pieces);
  }
  char small[8] = "xxxxxxx";
  // The size of 6 includes the closing zero: two characters and the zero take 5 bytes, and a third
  // would need 7. The byte behind the limit must stay untouched.
  KRInsertSpecialStringToSrcStr(small, 6, "月亮代表", "\t", 20);
  EXPECT_STREQ(small, "月亮") << "cut at a character";
  EXPECT_EQ(small[6], 'x');

  const std::string sixteen(16, 'a');
  // Here a line ends once it has reached 16 bytes, and the break follows even at the end of the
  // text. After 15 letters the two-byte character is still taken, which makes 17.
  for (auto [source, lines] : {std::pair(sixteen + sixteen, sixteen + "\t" + sixteen + "\t"),
                               {sixteen.substr(1) + "月", sixteen.substr(1) + "月\t"},
                               {std::string("ab"), std::string("ab")}}) {
    KRStringPtr text(KRString_Create());
    KRSetMsgBoxStringForMultiLine(source.c_str(), text.get(), 16);
    EXPECT_EQ(View(text.get()), lines);
  }
}

}  // namespace
}  // namespace ktv
