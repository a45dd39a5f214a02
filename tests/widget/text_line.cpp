// What of a text fits a line, and how foreign characters are written.
#include "widget/text_line.h"

#include <gtest/gtest.h>

#include <utility>

#include "widget/faces.h"

namespace ktv {
namespace {

TEST(TextLines, ShowWhatTheChineseCodePageLacks) {
  TextWriter writer;
  for (const auto& [way, like] : {std::pair(TextFace::kByCharacter, TextFace::kByCharacter),
                                  {TextFace::kLaidOut, TextFace::kLaidOut},
                                  {TextFace::kBordered, TextFace::kBordered},
                                  {TextFace::kOutlined, TextFace::kBordered}}) {
    const TextFace face = {.way = way, .font = 1, .size = 20}, known = {.way = like, .font = 1, .size = 20};
    EXPECT_NEAR(writer.Width("아름다운", face), writer.Width("月亮代表", known), 6) << way;
    EXPECT_NEAR(writer.Width("Björk#5#", face), writer.Width("Bjork#5#", known), 6) << way;
    EXPECT_EQ(writer.Width("小林😀", face), writer.Width("小林", known)) << way;
    const int three = writer.Width("아름다", face);
    EXPECT_EQ(writer.Shortened("아름다운 사람들", face, three), "아름..") << way;

    Paper paper(200, 40);
    writer.Draw(paper.dc.get(), {0, 0, 200, 30}, "아름다운", face);
    EXPECT_NEAR(paper.Ink().right, writer.Width("아름다운", face), 6) << way;
  }
}

}  // namespace
}  // namespace ktv
