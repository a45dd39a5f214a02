// The code-table input method, and the small tables beside all input methods.
#include <random>

#include "PY_Input/characters.h"
#include "PY_Input/code_table.h"
#include "PY_Input/files.h"
#include "PY_Input/small_tables.h"
#include "box.h"

using namespace ktv;
using py::Put;

namespace {

struct Record {
  const char *code, *text;
  uint32_t hits = 0;
  bool isPinyin = false;
};

// Codes of up to four keys, with one rule for phrases: the first two keys of the first and of the last
// character.
std::string DictionaryFile(std::initializer_list<Record> records, bool isOldest = false) {
  std::string out;
  constexpr uint8_t kCodeLength = 4;
  auto putText = [&](std::string text, size_t size) {
    text.resize(size);
    out += text;
  };
  if (!isOldest) Put(out, uint32_t(0)), Put(out, uint8_t(3));
  Put(out, uint32_t(5));
  putText("abcdz", 6);
  Put(out, kCodeLength);
  if (!isOldest) Put(out, kCodeLength);
  Put(out, uint32_t(0));
  putText("", 1);
  Put(out, uint8_t(1));
  for (uint8_t characters = 2; characters <= kCodeLength; ++characters) {
    Put(out, uint8_t(characters == kCodeLength));
    Put(out, characters);
    for (uint8_t fromStart : {1, 0}) {
      for (uint8_t key : {1, 2}) Put(out, fromStart), Put(out, uint8_t(1)), Put(out, key);
    }
  }
  Put(out, uint32_t(records.size()));
  for (const Record& record : records) {
    putText(record.code, kCodeLength + 1);
    Put(out, uint32_t(strlen(record.text) + 1));
    putText(record.text, strlen(record.text) + 1);
    if (!isOldest) Put(out, uint8_t(record.isPinyin));
    Put(out, record.hits);
    Put(out, uint32_t(0));
  }
  return out;
}

class CodeTable : public Box {
 protected:
  CodeTable() {
    Write("config", "[输入法]\n使用拼音=0\n[热键]\n上一页=-\n下一页==\n");
    Write("table.mb", DictionaryFile({{"a", "工"},
                                      {"aa", "式", 1},
                                      {"aa", "戒", 5},
                                      {"aab", "工人"},
                                      {"aabb", "工业"},
                                      {"ab", "节"},
                                      {"ac", "功"},
                                      {"b", "了"},
                                      {"bbcd", "人们"},
                                      {"cccc", "又"}}));
    Settings("");
  }
  // "character weight pinyin" a line.
  void UseDictionary(const char* words) {
    Write("words", Utf8(words));
    const std::string config = Read("config");
    std::filesystem::remove(folder_ + "config");
    MakeDictionary(folder_ + "words");
    Write("config", config);
  }
  void Settings(const std::string& more) {
    Write("tables.conf", "[码表]\n名称=五笔\n码表=table.mb\n" + more);
  }

  // Each candidate as "text:rest of its code", with what was committed behind "=".
  std::string Show(std::initializer_list<std::string> keys) {
    return Start([&] {
      std::string all;
      for (const std::string& part : keys) {
        std::string committed = Type(part).committed;
        if (!all.empty()) all += "|";
        for (size_t i = 0; i + 2 < py::messageDown.size(); i += 3) {
          all += py::messageDown[i + 1].text + ":" + py::messageDown[i + 2].text;
        }
        if (!committed.empty()) all += "=" + committed;
      }
      return all;
    });
  }
};

}  // namespace

TEST_F(CodeTable, FindsWordsByTheirCodes) {
  const struct {
    const char* settings;
    std::initializer_list<std::string> keys;
    const char* shown;
  } kCases[] = {
      {"", {"a", "=", "-"}, "工: 式:a 戒:a 工人:ab 工业:abb|节:b 功:c|工: 式:a 戒:a 工人:ab 工业:abb"},
      {"调频=2\n", {"aa"}, "戒: 式: 工人:b 工业:bb"},
      {"精确匹配=1\n", {"aa"}, "式: 戒:"},
      {"模糊=1\n模糊键=z\n", {"zb"}, "节:ab 人们:bbcd"},
      {"", {"cccc"}, "=又"},  // a single word for a whole code
      {"自动上屏=0\n", {"cccc", " "}, "又:|=又"},
      {"自动上屏=0\n空码自动上屏=2\n", {"ab", "d"}, "节:|=节"},  // a key too many begins the next code
      {"中止键=b\n", {"ab"}, "=节"},
      {"符号=zz\n符号文件=signs\n", {"zz", "2"}, "★ :2.|=☆"},
      {"", {"aab2"}, "=工业"},
  };
  Write("signs", "★ ☆");
  for (const auto& one : kCases) {
    Settings(one.settings);
    EXPECT_EQ(Show(one.keys), Utf8(one.shown)) << one.settings;
  }
}

// A key opens the pinyin dictionary; beside its characters stand their table codes.
TEST_F(CodeTable, FindsCharactersByTheirPinyin) {
  UseDictionary("阿 9 a\n戒 8 a\n把 7 ba\n");
  Settings("拼音=1\n拼音键=d\n");
  EXPECT_EQ(Show({"da", "2"}), Utf8("阿: 戒:aa|=戒"));
  EXPECT_EQ(Show({"dba", " "}), Utf8("把:|=把"));
}

// Words, symbols and pinyin look-ups take turns on one page.
TEST_F(CodeTable, AnyKeyMayFollowAnyOther) {
  UseDictionary("啊 9 a\n阿 8 a\n把 7 ba\n才 6 cai\n");
  Write("signs", "★ ☆ ○ ● ◇ ◆ □");
  for (int round = 0; round < 6; ++round) {
    std::string number = std::to_string(round % 3);
    Settings("拼音=1\n拼音键=d\n符号=zz\n符号文件=signs\n自动上屏=" + number + "\n空码自动上屏=" + number +
             "\n");
    Start([&] {
      std::mt19937 random(round);
      for (int i = 0; i < 5000; ++i) {
        ProcessKey("aabbccdzzzz---===12 \b\x1b"[random() % 23], 0, 1);
        if (i % 20 == 0) PYSetCandWordSContext(1, 1, 3);  // the strip showed fewer words
      }
      return std::string();
    });
  }
}

TEST_F(CodeTable, FaultyDefinitionsGiveNoTable) {
  Write("tables.conf", "[码表]\n名称=一\n码表=table.mb\n[码表]\n名称=二\n");
  EXPECT_EQ(Start([] { return std::to_string(py::table.size()); }), "0");
  Settings("自动上屏=255\n  拼音=1\n 调频=2\n候选词选择键=1234567890ab\n");
  std::string read = Start([] {
    const py::TableDefinition& one = py::table.at(0);
    return std::to_string(one.nAutoCommit) + std::to_string(one.bPinyinOn) + std::to_string(one.nOrderMode) +
           one.szSelectKeys;
  });
  EXPECT_EQ(read, "-1021234567890");
}

TEST_F(CodeTable, PhrasesAreAddedMovedAndDeleted) {
  std::string done = Start([] {
    Type("aa");
    py::TableAdjustOrderByIndex(2);
    Type("\x1b");
    Type("aa");
    std::string text = py::messageDown.at(1).text + "|";
    py::TableDelPhraseByIndex(1);  // single characters stay
    py::TableDelPhraseByHZ("工业");
    // A phrase whose first key had no other one is found as well.
    py::TableInsertPhrase("dd", "新词");
    Type("\x1b");
    Type("dd");
    text += py::messageDown.at(1).text + "|";
    Type("\x1b");
    py::UpdateHZLastInput("式节");
    std::string code;
    py::TableCreatePhraseCode("式节", code);
    return text + code + "|" + std::to_string(py::records.size()) + "|" + py::autoPhrase.at(0).pText;
  });
  EXPECT_EQ(done, Utf8("戒|新词|aaab|10|式节"));
}

// What was used goes into the guest's folder, in the current layout, whatever the file had.
TEST_F(CodeTable, SavesWhatItReadAndCounted) {
  Write("table.mb", DictionaryFile({{"a", "工"}, {"ab", "节", 3}}, true));
  std::filesystem::create_directory(folder_ + ".zevra");
  Start([&] {
    setenv("HOME", folder_.c_str(), 1);
    Type("ab1");
    ProcessKey('S', py::kCtrl | py::kAlt, 1);
    return std::string();
  });
  std::string saved = Read(".zevra/table.mb"), expected = DictionaryFile({{"a", "工"}, {"ab", "节", 4}});
  expected[expected.size() - 4] = 1;  // the use stamp
  EXPECT_EQ(saved, expected);
  // Sizes that can't be right end the reading.
  for (size_t size = 0; size < saved.size(); size += 7) {
    Write("table.mb", saved.substr(0, size));
    Show({"a", "1"});  // the engine goes on
  }
}

TEST_F(Box, SmallTablesKeepWithinTheirLimits) {
  std::string phrases, maps = "q=x\n[VK]\nNAME=a name that is far too long\nQ=★ ☆\n";
  for (int i = 0; i < 12; ++i)
    phrases += "ab" + std::to_string(i) + " 词" + std::string(1, char('a' + i)) + "\n";
  Write("QuickPhrase.mb", phrases + "x " + std::string(100, 'y') + "\nalone");
  Write("vk.conf", maps);
  Write("punc.mb", "\" “ ” third\n.\n$ ￥￥￥\n");
  Write("AutoEng.dat", "www\n");
  std::string shown = Start([] {
    std::string text, form;
    for (int i = 0; i < 3; ++i) text += py::GetPunc('"', form) ? form : "-";
    text += py::HasPunc('.') ? "!" : "|";
    text += py::GetPunc('$', form) ? form : "-";
    text += "|" + py::VKGetSymbol('q') + py::VKGetSymbol('Q') + "|";
    Type(";ab");
    text += std::to_string(py::messageDown.size() / 3) + "|";
    for (const char* keys : {"0", ";x", "1", "www", "\r"}) text += Type(keys).committed + "|";
    return text;
  });
  EXPECT_EQ(shown, Utf8("“”“|￥￥|★☆|10|词j||" + std::string(40, 'y') + "||www|"));
}

TEST_F(Box, TraditionalCharactersComeFromTheirTable) {
  std::string table;
  for (int i = 0; i < 126 * 190; ++i) table += "?\x7F";  // kept as they are
  std::string_view simple = "国";
  size_t place = size_t((uint8_t(simple[0]) - 0x81) * 190 + uint8_t(simple[1]) - 0x41);
  Write("gbks2t.tab", table.replace(2 * place, 2, "國"));
  EXPECT_EQ(Start([] { return py::ConvertGBKSimple2Tradition("a中国|国"); }), Utf8("a中國|國"));
}
