#include "device/gbk.h"

#include <gtest/gtest.h>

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
  EXPECT_STREQ(Block(IConvConvert_GBKToUTF8("\xff\xE5\xBD\xB1")).get(), "影");  // without what is no character
}

}  // namespace
}  // namespace ktv
