// What of a text fits a line, and how foreign characters are written.
#include "widget/text_line.h"

#include <gtest/gtest.h>

#include <utility>

#include "device/code_pages.h"
#include "widget/faces.h"
#include "widget/font.h"

namespace ktv {
namespace {

// Measures and draws text in several faces and compares it with text of known width. Foreign
// letters must come out about as wide as their familiar counterparts, and the ink must end where
// the measured width says. A second test takes the Hangul syllables through cp949 and back to
// Unicode.
TEST(TextLines, ShowWhatTheChineseCodePageLacks) {
  TextWriter writer;
  for (const auto& [way, like] : {std::pair(TextFace::kByCharacter, TextFace::kByCharacter),
                                  {TextFace::kLaidOut, TextFace::kLaidOut},
                                  {TextFace::kBordered, TextFace::kBordered},
                                  {TextFace::kOutlined, TextFace::kBordered}}) {
    const TextFace face = {.way = way, .font = 1, .size = 20}, known = {.way = like, .font = 1, .size = 20};
    EXPECT_NEAR(writer.Width("아름다운", face), writer.Width("月亮代表", known), 6) << way;
    EXPECT_NEAR(writer.Width("Björk#5#", face), writer.Width("Bjork#5#", known), 6) << way;
    EXPECT_NEAR(writer.Width("Jørgen Strauß", face), writer.Width("Jorgen Strauss", known), 6) << way;
    EXPECT_NEAR(writer.Width("Хорор Ροκ", face), writer.Width("Xopop Pok", face), 6) << way;
    EXPECT_EQ(writer.Width("小林😀", face), writer.Width("小林", known)) << way;
    const int three = writer.Width("아름다", face);
    // The dots must fit into the width of three syllables too, so the third syllable gives way to
    // them.
    EXPECT_EQ(writer.Shortened("아름다운 사람들", face, three), "아름..") << way;

    Paper paper(200, 40);
    writer.Draw(paper.dc.get(), {0, 0, 200, 30}, "아름다운", face);
    EXPECT_NEAR(paper.Ink().right, writer.Width("아름다운", face), 6) << way;
  }
  const TextFace face = {.way = TextFace::kLaidOut, .font = 1, .size = 20};
  Paper paper(200, 40);
  writer.DrawTurned(paper.dc.get(), {0, 0, 200, 30}, "안녕 Björk", face, 0);
  EXPECT_NEAR(paper.Ink().right, writer.Width("안녕 Björk", face), 6);
}

TEST(TextLines, HaveAllHangul) {
  std::string utf8;
  // Each syllable takes three bytes in UTF-8: 0xAC00 becomes EA B0 80.
  for (int syllable = 0xAC00; syllable <= 0xD7A3; ++syllable)
    for (int byte : {0xE0 | syllable >> 12, 0x80 | (syllable >> 6 & 63), 0x80 | (syllable & 63)})
      utf8 += char(byte);
  const std::string korean = ConvertedTo("cp949", utf8);
  // The loop below counts on two bytes for each syllable, so a wrong size has to stop the test
  // here.
  ASSERT_EQ(korean.size(), 2 * 11172u);
  for (size_t n = 0; n < 11172; ++n) {
    // Without uint8_t, a signed char above 0x7F would turn negative and spoil the code.
    const int code = uint8_t(korean[2 * n]) << 8 | uint8_t(korean[2 * n + 1]);
    ASSERT_EQ(ksc2unicode(uint16_t(code)), 0xAC00 + n);
  }
}

}  // namespace
}  // namespace ktv
