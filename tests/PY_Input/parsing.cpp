#include <gtest/gtest.h>

#include "PY_Input/characters.h"
#include "PY_Input/keys.h"
#include "PY_Input/shuangpin.h"
#include "PY_Input/state.h"
#include "PY_Input/syllables.h"

using namespace ktv;
using namespace ktv::py;

static std::string Parse(std::string_view input) {
  ParsedPinyin parsed;
  ParsePY(input, parsed, '0');
  std::string text;
  for (const ParsedSyllable& syllable : parsed.syllables)
    text += syllable.spelling + ":" + syllable.map + " ";
  return text + std::to_string(parsed.nParseMode);
}

TEST(Pinyin, SplitsWhatIsTypedIntoSyllables) {
  const struct {
    const char *input, *parsed;
  } kCases[] = {
      {"xian", "xian:DL 1"},
      {"xi'an", "xi:DJ 'an:g0 2"},
      {"fangan", "fan:VC gan:UC 2"},
      {"changan", "chan:bC gan:UC 2"},
      {"zhongguo", "zhong:AU guo:Ue 2"},
      {"xiang", "xiang:DM 1"},
      {"lv", "lv:Qf 1"},
      {"yi", "yi:CJ 1"},
      {"zh", "zh:A0 5"},
      {"zhg", "zh:A0 g:U0 6"},
      {"iang", "i:0J ang:f0 0"},
      {"xi'", "xi:DJ ':00 2"},
      {"zuang", "zuan:BZ g:U0 6"},  // no syllable without its fuzzy pair
  };
  for (const auto& one : kCases) EXPECT_EQ(Parse(one.input), one.parsed) << one.input;
}

TEST(Pinyin, ConvertsEachSyllableToItsCodeAndBack) {
  for (int i = 0; i < 441; ++i) {
    std::string syllable(Syllable(i)), spelling;
    std::string map = MapPY(syllable, ' ');
    ASSERT_EQ(map.size(), 2u) << syllable;
    EXPECT_TRUE(MapToPY(map, spelling)) << syllable;
    EXPECT_EQ(spelling, syllable);
  }
  EXPECT_EQ(MapPY("bla", ' '), "");
}

// The dictionary's code, the typed one, and which fuzzy pair makes them match.
TEST(Pinyin, MatchesSoundsThatAreAlikeOnlyWhenToldSo) {
  const struct {
    const char *stored, *typed;
    int32_t* bOn;  // null: always
  } kCases[] = {
      {"zhang", "z", nullptr},
      {"zhang", "zh", nullptr},
      {"zhang", "zang", &MHPY_S[kZZh].bOn},
      {"shan", "san", &MHPY_S[kSSh].bOn},
      {"san", "sh", &MHPY_S[kSSh].bOn},
      {"nan", "lan", &MHPY_S[kLN].bOn},
      {"hui", "fui", &MHPY_S[kFH].bOn},
      {"min", "ming", &MHPY_C[kInIng].bOn},
      {"fan", "fang", &MHPY_C[kAnAng].bOn},
      {"chuan", "chuang", &MHPY_C[kUanUang].bOn},
  };
  for (const auto& one : kCases) {
    std::string stored = MapPY(one.stored, ' '), typed = MapPY(one.typed, '0');
    EXPECT_EQ(Cmp2Map(stored, typed) == 0, !one.bOn) << one.stored << " " << one.typed;
    if (!one.bOn) continue;
    *one.bOn = 1;
    EXPECT_EQ(Cmp2Map(stored, typed), 0) << one.stored << " " << one.typed;
    *one.bOn = 0;
  }
  // With full pinyin a lone initial stands for itself alone.
  bFullPY = 1;
  EXPECT_NE(Cmp2Map(MapPY("zhang", ' '), "A0"), 0);
  EXPECT_EQ(Parse("zhg"), "zh:A0 g:U0 0");
  bFullPY = 0;
}

TEST(Pinyin, FastComparisonAgreesWithTheExactOne) {
  MHPY_S[kZZh].bOn = 1;
  for (const char* input : {"zhongguo", "zg", "sh'an", "z", "zuang", "ren"}) {
    ParsedPinyin parsed;
    ParsePY(input, parsed, '0');
    TypedCode typed(parsed);
    std::string codes;
    for (auto& syllable : parsed.syllables) codes += syllable.map;
    for (int i = 0; i < 441; ++i) {
      std::string map = MapPY(Syllable(i), ' ');
      int matched;
      bool begins = CmpMap(map, codes, matched) == 0 || matched == 2;
      EXPECT_EQ(typed.Begins(map, 0), begins) << input << " " << Syllable(i);
    }
  }
  MHPY_S[kZZh].bOn = 0;
}

TEST(Keys, HaveOneNumberEach) {
  const struct {
    const char* name;
    int code;
  } kNames[] = {{"CTRL_SPACE", 1032},  {"ALT_SPACE", 3032},
                {"SHIFT_SPACE", 2032}, {"CTRL_ALT_H", 5072},
                {"CTRL_5", 1053},      {"CTRL_DELETE", 1255},
                {"SHIFT_TAB", 11032},  {"CTRL_LSHIFT", 301},
                {"PGUP", 8085},        {"x", 120},
                {"ctrl_space", -1},    {"CTRL_NOTHING", -1},
                {"CTRL_", -1},         {"", -1}};
  for (const auto& one : kNames) EXPECT_EQ(ParseKey(one.name), one.code) << one.name;
  EXPECT_EQ(GetKey('a', kCtrl, 1), 1065);
  EXPECT_EQ(GetKey('a', kShift, 1), 'A');
  EXPECT_EQ(GetKey(0xB7, 0, 1), '7');
  EXPECT_EQ(GetKey(225, kCtrl, 0), 301);
  EXPECT_EQ(GetKey(80, 0, 0), kHome);
}

TEST(Characters, OfferedOnlyFromTheBasicSet) {
  EXPECT_TRUE(CheckHZCharset("中国"));
  EXPECT_FALSE(CheckHZCharset("中\x82\x84"));
  EXPECT_FALSE(CheckHZCharset("a"));
  bUseGBK = 1;
  EXPECT_TRUE(CheckHZCharset("\x82\x84"));
  bUseGBK = 0;
  EXPECT_EQ(CalHZIndex("\xB0\xA1"), 12018);
}

TEST(Shuangpin, SpellsASyllableWithTwoKeys) {
  const char* kCases[][2] = {{"vi", "zhi"}, {"ol", "ai"}, {"bh", "bang"},
                             {"ui", "shi"}, {"v", "zh"},  {"o", "o"}};
  for (auto& [keys, spelling] : kCases) EXPECT_EQ(SP2QP(keys), spelling) << keys;
  bSP = true;
  EXPECT_EQ(Parse("vsgo"), "vs:AU go:Ue 2");
  bSP = false;
}

TEST(Quwei, TakesTheFourDigitsOfACharacter) {
  auto type = [](const char* keys) {
    ResetInput();
    KeyResult result = KEYRESULT_PASS;
    for (; *keys; ++keys) result = DoQWInput(*keys);
    return result;
  };
  EXPECT_EQ(type("1601"), KEYRESULT_COMMIT_WORD);
  EXPECT_EQ(strStringGet, "\xB0\xA1");
  EXPECT_EQ(type("1610"), KEYRESULT_COMMIT_WORD);
  EXPECT_EQ(strStringGet, GetQuWei(16, 20));
  EXPECT_EQ(type("16 "), KEYRESULT_DO_NOTHING);
  EXPECT_EQ(type("160"), KEYRESULT_SHOW_CANDWORDS);
  EXPECT_EQ(messageDown.size(), 20u);
  EXPECT_EQ(QWGetCandWords(kNextPage), KEYRESULT_SHOW_CANDWORDS);
  EXPECT_EQ(strCodeInput, "161");
  EXPECT_EQ(messageDown[1].text, GetQuWei(16, 11) + " ");
  EXPECT_EQ(GetQuWei(95, 63), "\xA8\x80");
  ResetInput();
  EXPECT_EQ(DoQWInput(kBackspace), KEYRESULT_PASS_CLEAN);
  strStringGet.clear();
  ResetInputWindow();
}
