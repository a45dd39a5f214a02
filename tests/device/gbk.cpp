#include "device/gbk.h"

#include <gtest/gtest.h>

#include <vector>

#include "device/krstring.h"

namespace ktv {
namespace {

const char* Utf8(const char8_t* text) { return reinterpret_cast<const char*>(text); }

TEST(Gbk, StepsByCharactersWhateverTheirSecondByteLooksLike) {
  std::string_view text = "\x81|a|\x95\\";  // the first '|' and the '\\' belong to characters
  EXPECT_EQ(gbk::Count(text), 4u);
  EXPECT_EQ(gbk::Find(text, '|'), 3u);
  EXPECT_EQ(gbk::Find(text, '\\'), std::string_view::npos);
  EXPECT_EQ(gbk::Before(text, text.size()), 4u);
  EXPECT_EQ(gbk::Before(text, 2), 0u);
  EXPECT_EQ(gbk::Before(text, 0), 0u);
  EXPECT_EQ(gbk::Next(text), "\x81|");
  EXPECT_EQ(gbk::Next(text), "a");
  EXPECT_EQ(gbk::CutCharacters("\x81|a|", 2), "\x81|a");
  EXPECT_EQ(gbk::Upper("\x81"
                       "aab\xb0"),
            "\x81"
            "aAB\xb0");
}

// Four bytes where a digit follows a lead byte: a Hangul syllable is \x83\x34\x87\x34.
TEST(Gbk, KnowsCharactersOfFourBytes) {
  constexpr std::string_view kNothing;
  const struct {
    std::string_view text;
    std::vector<size_t> lengths;
    size_t bytes;
    std::string_view cut;
    const char8_t* utf8;
  } cases[] = {
      {"a소녀시b", {1, 4, 4, 4, 1}, 12, "a소녀", u8"a소녀시b"},
      {"소녀시대", {4, 4, 4, 4}, 16, "소녀시대", u8"소녀시대"},
      {"소녀", {4, 4}, 3, kNothing, u8"소녀"},
      {"Björk", {1, 1, 4, 1, 1}, 7, "Björ", u8"Björk"},
      // Ends within a character.
      {"影\x83\x34\x87", {2, 3}, 9, "影", u8"影"},
      {"影\x83\x34", {2, 2}, 9, "影", u8"影"},
      {"影\x83", {2, 1}, 9, "影", u8"影"},
      // Goes on with another one, or with a plain letter.
      {"\x83\x34电影", {2, 2, 2}, 9, "\x83\x34电影", u8"电影"},
      {"\x83\x34"
       "b",
       {2, 1},
       9,
       "\x83\x34"
       "b",
       u8"b"},
  };
  for (const auto& c : cases) {
    std::vector<size_t> lengths;
    // A copy without a terminator: what reads on past its end is seen.
    const std::vector<char> bytes(c.text.begin(), c.text.end());
    for (std::string_view rest(bytes.data(), bytes.size()); !rest.empty();)
      lengths.push_back(gbk::Next(rest).size());
    EXPECT_EQ(lengths, c.lengths) << c.text;
    EXPECT_EQ(gbk::Cut({bytes.data(), bytes.size()}, c.bytes), c.cut) << c.text;
    EXPECT_EQ(gbk::ToUtf8LeavingOut({bytes.data(), bytes.size()}), Utf8(c.utf8)) << c.text;
  }
}

TEST(Gbk, FillsFixedFields) {
  char field[6];
  gbk::Copy(field, "ab电影");
  EXPECT_STREQ(field, "ab电");
  EXPECT_EQ(field[5], 0);
  gbk::Copy(field, gbk::Field(field).substr(2));  // out of itself
  EXPECT_STREQ(field, "电");
  std::memset(field, 'x', sizeof field);
  EXPECT_EQ(gbk::Field(field).size(), sizeof field);
}

TEST(Gbk, LosesBlanksAtItsEndOnly) {
  for (auto [text, kept] : {std::pair(" a b  ", " a b"), {"   ", ""}, {"", ""}, {"ab", "ab"}})
    EXPECT_EQ(fTranstStrSpacebar(text), kept);
}

TEST(Gbk, ConvertsAtTheEdges) {
  EXPECT_EQ(gbk::FromUtf8(Utf8(u8"电影ä")), std::string("电影") + "\x81\x30\x8a\x31");
  EXPECT_EQ(gbk::ToUtf8("电影"), Utf8(u8"电影"));
  EXPECT_EQ(gbk::FromUtf8("ab\xff"
                          "c"),
            std::nullopt);
  EXPECT_EQ(gbk::ToUtf8("电\xb5"), std::nullopt);
  EXPECT_EQ(gbk::ToUtf8("again"), "again");
  EXPECT_EQ(gbk::ToUtf8LeavingOut("电\xff影\xb5"), Utf8(u8"电影"));

  std::string longText, longUtf8;
  for (int i = 0; i < 300; ++i) longText += "影", longUtf8 += Utf8(u8"影");
  using Block = HeapBlock<char>;
  EXPECT_EQ(Block(IConvConvert_GBKToUTF8_Json(longText.c_str())).get(), longUtf8);
  EXPECT_EQ(Block(IConvConvert_UTF8ToGBK_Json(longUtf8.c_str())).get(), longText);
  EXPECT_EQ(IConvConvert_UTF8ToGBK(longUtf8.c_str()), nullptr);
  EXPECT_EQ(IConvConvert_UTF8ToGBK(longUtf8.substr(0, 600).c_str()), nullptr);  // 400 bytes of GBK
  EXPECT_EQ(Block(IConvConvert_UTF8ToGBK(longUtf8.substr(0, 597).c_str())).get(), longText.substr(0, 398));
  EXPECT_EQ(IConvConvert_UTF8ToGBK_Json("\xe7\x94"), nullptr);
  EXPECT_EQ(IConvConvert_UTF8ToGBK_Json(nullptr), nullptr);
  EXPECT_STREQ(Block(IConvConvert_UTF8ToGBK("")).get(), "");
  EXPECT_STREQ(Block(IConvConvert_GBKToUTF8("\xff\xE5\xBD\xB1")).get(),
               "影");  // without what is no character
}

}  // namespace
}  // namespace ktv
