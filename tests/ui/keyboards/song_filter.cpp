/*
 * Checks how typed letters and strokes are packed into the song filter and written out as text,
 * and how song names are shortened without splitting a two-byte character.
 */
#include "ui/keyboards/song_filter.h"

#include <gtest/gtest.h>

#include "device/krstring.h"
#include "ui/lists/song_names.h"

namespace ktv {

static PageStackRecord Typed(std::initializer_list<int> codes) {
  PageStackRecord filter;
  for (int code : codes) filter.AddLetter(uint8_t(code));
  return filter;
}

TEST(SongFilter, LettersTravelInTypingOrder) {
  const PageStackRecord none, two = Typed({'B', 'A'}), signs = Typed({91, 114, 115});
  EXPECT_EQ(LettersText(none), "NULL");
  // The first letter ends up in the higher byte, which keeps the typing order.
  EXPECT_EQ(two.ullSpell1, 'B' * 256u + 'A');
  EXPECT_EQ(LettersText(two), "BA");
  // Code 91 travels as 0 and 114 as @, while 115 stays s.
  EXPECT_EQ(LettersText(signs), "0@s");
  EXPECT_EQ(LettersText(signs, false), "[rs");

  // From the ninth letter on the codes travel as they are.
  const PageStackRecord nine = Typed({'A', 'A', 'A', 'A', 'A', 'A', 'A', 91, 91});
  EXPECT_EQ(LettersText(nine), "AAAAAAA0[");
}

TEST(SongFilter, SixteenLettersAreTheMost) {
  PageStackRecord filter;
  for (int i = 0; i < 17; ++i) filter.AddLetter(uint8_t('A' + i));
  EXPECT_EQ(TypedCodes(filter), "ABCDEFGHIJKLMNOP");
  EXPECT_TRUE(filter.RemoveLetter());
  EXPECT_EQ(TypedCodes(filter), "ABCDEFGHIJKLMNO");
  for (int i = 0; i < 15; ++i) EXPECT_TRUE(filter.RemoveLetter());
  EXPECT_FALSE(filter.RemoveLetter());
}

TEST(SongFilter, FiveStrokesAreTheMost) {
  PageStackRecord filter;
  EXPECT_EQ(StrokesText(filter), "NULL");
  // Stroke 10 is written as 0, and the 3 comes sixth and is dropped.
  for (int stroke : {1, 2, 10, 4, 5, 3}) filter.AddStroke(uint8_t(stroke));
  EXPECT_EQ(StrokesText(filter), "12045");
}

TEST(SongNames, AreCutBetweenCharacters) {
  struct {
    const char* name;
    int bytes, font;
    const char* cut;
  } const cases[] = {
      {"夜航ab", 5, 0, "夜航a"},
      {"夜航灯", 5, 0, "夜航"},
      {"abcd夜航", 5, 1, "abcd夜"},
      {"夜航灯", 4, 1, "夜航"},
      {"ab", 5, 0, "ab"},
      {"abcdef", 5, 1, "abcde"},
      {"\x81\x40\x81\x40", 3, 0, "\x81\x40"},  // a second byte that looks like a letter
  };
  // A character that straddles the limit is dropped with font 0 and kept whole with font 1:
  // "abcd夜航" cut at 5 keeps six bytes.
  for (const auto& c : cases) {
    KRStringPtr name(KRString_Create());
    KRString_AssignPChar(name.get(), c.name);
    ModifySongLength(name.get(), c.bytes, c.font);
    EXPECT_EQ(View(name.get()), c.cut) << c.name << " " << c.bytes << " " << c.font;
  }
}

}  // namespace ktv
