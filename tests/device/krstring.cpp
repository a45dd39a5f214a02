/*
 * Exercises the counted, zero-terminated byte string: its buffer handling, editing, searching,
 * comparing and number conversion. The text is GBK, so a lead byte and the byte after it form one
 * character that cutting, case changes and reversal must not break up, even when the second byte
 * looks like an ASCII letter. Arguments may point into the very string being changed. Most checks
 * go through two helpers, one that makes a string from a literal and one that copies it out after
 * checking its terminator.
 */
#include "device/krstring.h"

#include <gtest/gtest.h>

#include <string>

namespace ktv {
namespace {

KRStringPtr New(const char* text) {
  KRStringPtr s(KRString_Create());
  KRString_AssignPChar(s.get(), text);
  return s;
}

std::string Text(const KRStringPtr& s) {
  // Each comparison also proves that the terminator sits right behind the counted length.
  EXPECT_EQ(s->mStr[s->mLength], 0);
  return std::string(View(s.get()));
}

TEST(String, EmptyOnesShareABufferAndCapacityIsTheLongestTextSoFar) {
  KRStringPtr s(KRString_Create()), other(KRString_Create());
  EXPECT_EQ(s->mStr, GetSharedEmptyBuffer());
  EXPECT_EQ(other->mStr, GetSharedEmptyBuffer());
  EXPECT_EQ(s->mCapacity, 0);
  KRString_AppendPChar(s.get(), "abc");
  // Capacity leaves out the terminator, and truncating does not lower it.
  EXPECT_EQ(s->mCapacity, 3);
  KRString_AppendChar(s.get(), 'd');
  EXPECT_EQ(s->mCapacity, 4);
  KRStr_Truncate(s.get(), 1);
  EXPECT_EQ(s->mCapacity, 4);
  EXPECT_EQ(Text(s), "a");
  // The shared buffer must still be empty after the other string was filled; writing into it would
  // change all empty strings at once.
  EXPECT_EQ(other->mStr[0], 0);

  // A record that is all zero can be filled and released.
  KRString zero = {};
  // A null text still has to leave a readable empty string, although mStr was null before.
  KRString_InitByChar(&zero, nullptr);
  EXPECT_STREQ(zero.mStr, "");
  KRString_InitByChar(&zero, "x");
  EXPECT_STREQ(zero.mStr, "x");
  KRString_DKRString(&zero);
}

TEST(String, TakesPiecesOfItself) {
  KRStringPtr s = New("0123456789abcdef");
  // The source lies inside the string's own buffer, which moves as it grows, so the bytes must be
  // copied before the old buffer goes. Six rounds of 12 bytes take the length from 16 to 88, and
  // the last piece starts at 76.
  for (int i = 0; i < 6; ++i) KRString_AppendPCharN(s.get(), s->mStr + 4, 12);  // grows and moves
  EXPECT_EQ(Text(s).substr(76), "456789abcdef");
  KRString_AssignPChar(s.get(), s->mStr + 76);
  EXPECT_EQ(Text(s), "456789abcdef");
  // The arguments are position 2 and count 3; the source, "abc", lies behind the insertion point
  // and would shift if the gap were opened first.
  KRString_InsertPChar(s.get(), s->mStr + 6, 2, 3);
  EXPECT_EQ(Text(s), "45abc6789abcdef");
  // Assigning a string to itself changes nothing, even when a range is given.
  KRStr_AssignStr(s.get(), s.get(), 1, 2);
  EXPECT_EQ(Text(s), "45abc6789abcdef");
}

TEST(String, PiecesInsertionsAndDeletions) {
  KRStringPtr s = New("hello"), out(KRString_Create());
  // A count of -1 means up to the end; starting at the length itself adds nothing.
  KRStr_AppendStr(out.get(), s.get(), 2, -1);
  KRStr_AppendStr(out.get(), s.get(), 5, -1);
  EXPECT_EQ(Text(out), "llo");
  EXPECT_EQ(KRString_Left(s.get(), out.get(), 2), 2);
  EXPECT_EQ(Text(out), "he");
  EXPECT_EQ(KRString_Mid(s.get(), out.get(), 5, 1), 0);
  // Counts beyond the text are clipped, and the return value says how many bytes were taken, here
  // 5 of 9.
  EXPECT_EQ(KRString_Right(s.get(), out.get(), 9), 5);
  KRString_InsertPChar(out.get(), "XYZ", 1, 2);
  EXPECT_EQ(Text(out), "hXYello");
  // A position past the end appends.
  KRString_InsertChar(out.get(), '!', 99);
  KRString_Cut(out.get(), 1, 2);
  EXPECT_EQ(Text(out), "hello!");
  KRString_Cut(out.get(), 4, 99);
  EXPECT_EQ(Text(out), "hell");
}

TEST(String, TruncateNeverSplitsACharacter) {
  const struct {
    const char* text;
    int32_t n;
    const char* rest;
  } cases[] = {{"AB\xb0\xa1", 3, "AB"},
               {"AB\xb0\xa1", 4, "AB\xb0\xa1"},
               {"AB\xb0\xa1", 5, "AB\xb0\xa1"},
               {"A\xb0", 2, "A"},
               {"A\xb0", 3, "A\xb0"},
               {"\x80"
                "A",
                1, "\x80"},
               {"\x81\x40x", 2, "\x81\x40"},
               {"ab", -1, ""}};
  for (const auto& it : cases) {
    KRStringPtr s = New(it.text);
    KRString_Truncate(s.get(), it.n);
    EXPECT_EQ(Text(s), it.rest) << it.text << " " << it.n;
  }
}

TEST(String, CaseAndReversalKeepTwoByteCharactersWhole) {
  // The second byte of the pair is 0x61, the code of a lower-case a, and must not be raised with
  // the real letters.
  KRStringPtr s = New("a\xb0\x61z");
  KRString_ToUpperCase(s.get());
  EXPECT_EQ(Text(s), "A\xb0\x61Z");
  KRStringPtr reversed(KRString_Create());
  const char* cases[][2] = {{"ab\xb0\xa1",
                             "\xb0\xa1"
                             "ba"},
                            {"x\x81\x40", "\x81\x40x"},
                            {"x\x81", "\x81x"},
                            {"", ""}};
  for (auto& [text, expected] : cases) {
    KRStr_InvertedOrder(reversed.get(), New(text).get());
    EXPECT_EQ(Text(reversed), expected);
  }
}

TEST(String, Searches) {
  KRStringPtr s = New("abcabc");
  auto find = [](const char* text, const char* needle, int ignoreCase) {
    return KRString_FindPChar(New(text).get(), needle, ignoreCase);
  };
  EXPECT_EQ(find("abc", "BC", 1), 1);
  EXPECT_EQ(find("abc", "BC", 0), -1);
  // An empty or null text to look for is never found, rather than found at 0.
  EXPECT_EQ(find("abc", "", 0), -1);
  EXPECT_EQ(find("abc", nullptr, 0), -1);
  EXPECT_EQ(find("ab", "abc", 1), -1);
  EXPECT_EQ(KRString_FindPCharFrom(s.get(), "abc", 0, 1), 3);
  EXPECT_EQ(KRStr_RFindSubstr(s.get(), New("bc").get(), 0, 0), 4);
  // With 4 as the last argument the match starting at 4 no longer counts, so the one at 1 is
  // returned.
  EXPECT_EQ(KRStr_RFindSubstr(s.get(), New("bc").get(), 0, 4), 1);
  EXPECT_EQ(KRString_RFindPChar(s.get(), "abcabcabc", 0), -1);
  EXPECT_EQ(KRString_RFindChar(s.get(), 'C', 1, 1), 2);
  // The final 2 matters in both calls: over the whole text and set, the answers would be 1 and 4,
  // both for b.
  EXPECT_EQ(KRString_FindCharInSet(s.get(), "xcb", 2), 2);
  EXPECT_EQ(KRString_RFindPCharInSet(s.get(), "ab", 2), 3);
}

TEST(String, Comparisons) {
  KRStringPtr s = New("ABC"), empty = New("");
  EXPECT_EQ(KRString_ComparePChar(s.get(), "abc", 1, 0), 0);
  EXPECT_LT(KRString_ComparePChar(s.get(), "abc", 0, 0), 0);
  EXPECT_LT(KRString_ComparePChar(s.get(), "ABCD", 0, 0), 0);
  EXPECT_EQ(KRString_ComparePChar(empty.get(), "a", 0, 0), -1);
  // Null compares as equal here, yet the equality test below says it is not, so the two cannot
  // stand in for each other.
  EXPECT_EQ(KRString_ComparePChar(s.get(), nullptr, 0, 0), 0);
  EXPECT_EQ(KRString_EqPChar(s.get(), nullptr, 0), 0);
  EXPECT_EQ(KRString_EqIgCasePChar(s.get(), "aBc"), 1);
  // 0xb0 is 176 unsigned and above 97 for a; as a signed char it would be -80 and sort before it.
  EXPECT_GT(stricmp("\xb0", "a"), 0);  // bytes count as unsigned
}

TEST(String, StripsTrimsAndCompresses) {
  KRStringPtr s = New("\t a  b \n");
  // Compressing reduces inner runs to one space and removes the outer ones. Of the two strip
  // functions, the _New one keeps the single inner space and the older name removes it.
  KRString_CompressWhitespace(s.get(), 1, 1);
  EXPECT_EQ(Text(s), "a b");
  KRString_StripWhitespace_New(s.get());
  EXPECT_EQ(Text(s), "a b");
  KRString_StripWhitespace(s.get());
  EXPECT_EQ(Text(s), "ab");
  s = New("--x--");
  // The two flags choose the leading and the trailing side.
  KRString_Trim(s.get(), "-", 0, 1);
  EXPECT_EQ(Text(s), "--x");
  s = New("---");
  KRString_Trim(s.get(), "-", 1, 1);
  EXPECT_EQ(Text(s), "");
}

TEST(String, WritesAndReadsIntegers) {
  const struct {
    int32_t value;
    int radix;
    const char* text;
  } written[] = {
      {255, 16, "FF"}, {-5, 10, "-5"}, {0, 10, "0"}, {INT32_MIN, 10, "-2147483648"}, {INT32_MIN, 2, nullptr}};
  for (const auto& it : written) {
    KRStringPtr s(KRString_Create());
    KRString_AppendInt(s.get(), it.value, it.radix);
    if (it.text)
      EXPECT_EQ(Text(s), it.text);
    else
      EXPECT_EQ(s->mLength, 33);
    int32_t error = 0;
    EXPECT_EQ(KRString_ToInteger(s.get(), &error, it.radix), it.value);
    EXPECT_EQ(error, 0);
  }
  const struct {
    const char* text;
    int radix;
    int32_t value, error;
  } read[] = {{"12-3", 10, -3, 0}, {"1F", 10, 0, 0},  {"1f", 16, 31, 0},
              {"x1", 10, 0, -1},   {"12 ", 10, 0, 0}, {"", 10, 0, 0}};
  for (const auto& it : read) {
    int32_t error = 0;
    EXPECT_EQ(KRString_ToInteger(New(it.text).get(), &error, it.radix), it.value) << it.text;
    EXPECT_EQ(error, it.error) << it.text;
  }
  KRStringPtr s = New("a-12b-");
  int32_t value = 7;
  // The return value is the index behind the number, and 0 means none was found and value is
  // untouched. In "a-12b-" the number starts at 1 and ends before 4; the lone minus at 5 is
  // consumed and reads as 0.
  EXPECT_EQ(KRString_GetIntegerFrom(s.get(), 0, &value), 0);
  EXPECT_EQ(value, 7);
  EXPECT_EQ(KRString_GetIntegerFrom(s.get(), 1, &value), 4);
  EXPECT_EQ(value, -12);
  EXPECT_EQ(KRString_GetIntegerFrom(s.get(), 5, &value), 6);
  EXPECT_EQ(value, 0);
}

TEST(String, SixteenBitCharacters) {
  HeapBlock<uint16_t> units(
      KRString_PCharToPUChar("a\xb0\xa1"
                             "b\xb0",
                             5));
  // There is one unit per input byte plus a final zero, six for five bytes. A pair fills the first
  // of its two units, lead byte high, and leaves the second zero; a lead byte at the end gets a
  // zero low byte.
  const uint16_t expected[] = {'a', 0xb0a1, 0, 'b', 0xb000, 0};
  EXPECT_TRUE(std::equal(expected, expected + 6, units.get()));
  EXPECT_EQ(KRString_CharToUChar(0x1f), 0x0178);
}

}  // namespace
}  // namespace ktv
