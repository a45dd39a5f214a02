/*
 * Drives the pinyin engine with keys as a guest would press them and compares what it then shows
 * with texts written out in full. The fixture builds a small dictionary in folder_, the engine
 * starts on that folder, and what a start saw comes back as one string. Files in folder_ are the
 * state that passes from one start to the next, so learnt phrases, settings and symbols are tested
 * by writing, keeping or removing files between starts. Later tests damage those files, send
 * choices to a server and type while the engine still loads.
 */
#include <future>
#include <map>
#include <random>
#include <sstream>
#include <thread>

#include "PY_Input/candidates.h"
#include "PY_Input/config.h"
#include "box.h"
#include "device/worker.h"
#include "ktv/net/servers.h"
#include "support/peer.h"

using namespace ktv;

namespace {

// A line holds word, frequency and reading, with an apostrophe between syllables. The frequencies
// decide the order expected below: 中 900 stands before 种 800, and 中国 100 before 种果 1. Changing a
// number here changes expected pages throughout the tests.
constexpr char kWords[] =
    "中 900 zhong\n种 800 zhong\n钟 300 zhong\n重 250 zhong\n众 200 zhong\n终 150 zhong\n忠 100 zhong\n"
    "国 500 guo\n过 450 guo\n果 400 guo\n锅 50 guo\n人 900 ren\n任 300 ren\n仁 200 ren\n西 300 xi\n安 200 "
    "an\n先 300 xian\n"
    "中国 100 zhong'guo\n种果 1 zhong'guo\n中国人 50 zhong'guo'ren\n国人 20 guo'ren\n"
    "今天 90 jin'tian\n晚上 80 wan'shang\n我们 95 wo'men\n一起 70 yi'qi\n唱歌 30 chang'ge\n侵略 3 qin'lve\n";

// Builds the dictionary anew for every test, so nothing that one test has learnt is in the next
// one's.
class Typing : public Box {
 protected:
  Typing() {
    Write("words", Utf8(kWords));
    MakeDictionary(folder_ + "words");
  }
};

}  // namespace

// The keys of a case go in one after another within a single start, and each adds a line to the
// result. In the second case 3 picks 种果, which uses up zhong guo and leaves ren to be spelt; 1
// then picks 人, and only now is the whole 种果人 committed.
TEST_F(Typing, ShowsAndCommitsWhatAGuestMeans) {
  const struct {
    std::initializer_list<std::string> keys;  // each shows "composition|candidates|committed"
    // One line for each entry of keys, with a line break between them and none at the end.
    const char* shown;
  } kCases[] = {
      {{"zhongguo", "1"}, "zhong guo |中国 种果 中 种 钟|\n联想：中国|人|中国"},
      {{"zhongguoren", "3", "1"}, "zhong guo ren |中国人 中国 种果 中 种|\n种果ren |人 任 仁|\n||种果人"},
      {{"z", "g", "r"}, "z |中 种 钟 重 众|\nz g |中国 种果 中 种 钟|\nz g r |中国人 中国 种果 中 种|"},
      {{"xian"}, "xian |先|"},
      {{"xi'an"}, "xi 'an |西安 西|"},
      {{"qinlue"}, "qin lue |侵略 侵|"},
      // A sentence of five words
      {{"jintianwanshangwomenyiqichangge", "1"},
       "jin tian wan shang wo men yi qi chang ge |今天晚上我们一起唱歌 今天 今|\n||今天晚上我们一起唱歌"},
      // A part that was chosen comes back for editing.
      {{"zhongguo", "4", "\b", "\b", "\b"},
       "zhong guo |中国 种果 中 种 钟|\n种guo |国 过 果 锅|\n种gu ||\n种g |国 过 果 锅 歌|\nzhong |种 中 钟 "
       "重 众|"},
      // Pages
      {{"zhongguo", "=", "=", "-", "-"},
       "zhong guo |中国 种果 中 种 钟|\nzhong guo |重 众 终 忠|\nzhong guo |重 众 终 忠|\n"
       "zhong guo |中国 种果 中 种 钟|\nzhong guo |中国 种果 中 种 钟|"},
      {{"guoren", "="},
       "guo ren |国人 国 过 果 锅|\nguo ren |国人 国 过 果 锅|"},  // a single page commits nothing
      // One character of a phrase, of the second phrase, and punctuation
      {{"zhongguo]"}, "zhong guo ||国"},
      {{"zhongguo@["}, "zhong guo ||种"},
      {{"zhongguo,"}, "||中国，"},
      {{"zhongguo\x1b,"}, "||，"},
      {{"'", "'"}, "||‘\n||’"},
      // English text and no pinyin at all
      {{"zhong", "A", "b", "\r"}, "zhong |中 种 钟 重 众|\nA||中\nAb||\n||Ab"},
      {{";", ";"}, "自定义输入 ||\n||；"},
      {{"iii", " "}, "i i i ||\ni i i ||"},
      {{"zhong", "\x1b", "7", ".", "7"}, "zhong |中 种 钟 重 众|\n||\n||\n||\n||"},
  };
  for (const auto& one : kCases) {
    EXPECT_EQ(StartAndType(one.keys), Utf8(one.shown));
    // Without this a phrase put together in one case, such as 种果人, could lead the candidates of
    // the next.
    std::filesystem::remove(folder_ + "pyusrphrase.mb");  // what it has learnt
  }
}

TEST_F(Typing, LearntPhrasesComeFirstAlsoAfterARestart) {
  // 4 picks 种 for the first syllable and 2 picks 过 for the second, which makes 种过, a phrase the
  // dictionary lacks. It leads at once, and 种 now stands before 中.
  EXPECT_EQ(StartAndType({"zhongguo4", "2", "zhongguo"}),
            Utf8("种guo |国 过 果 锅|\n||种过\nzhong guo |种过 中国 种果 种 中|"));
  // The phrase has outlived the start, but the order of the single characters has not: 中 is before
  // 种 again.
  EXPECT_EQ(StartAndType({"zhongguo"}), Utf8("zhong guo |种过 中国 种果 中 种|"));
  // What was used more often or last stands before it; a word of the dictionary is not learnt twice.
  EXPECT_EQ(StartAndType({"zhongguo2", "zhongguo"}),
            Utf8("联想：中国|人|中国\nzhong guo |中国 种过 种果 中 种|"));
  // Ctrl+Delete and its number take it out of the dictionary.
  std::string shown = Start([] {
    Type("zhongguo");
    // After this key a number deletes a candidate instead of committing it, so the 1 below takes
    // out 种过, which is then missing from the list.
    ProcessKey(py::kDelete, py::kCtrl, 1);
    // Empty keys change nothing here and just read the question that stands in place of the
    // composition.
    std::string question = Type("").composed + "\n";
    return question + Type("1").candidates;
  });
  EXPECT_EQ(shown, Utf8("选择标号的用户词组将被删除(ESC取消)\n中国 种果 中 种 钟"));
}

TEST_F(Typing, PhrasesCanBeAddedByTheirSpelling) {
  std::string shown = Start([] {
    std::string text = py::PYGetPYByHZ("略");
    // Of the four only the first is added. The second is there already, the third is a word of the
    // dictionary and the fourth has a single character, hence +--- in the result.
    const char* kPhrases[][2] = {
        {"西国", "xi'guo'"}, {"西国", "xi'guo'"}, {"中国", "zhong'guo'"}, {"西", "xi'"}};
    for (auto& [phrase, spelling] : kPhrases) text += py::AddMyPhrase(phrase, spelling) ? "+" : "-";
    return text + Type("xiguo").candidates;
  });
  EXPECT_EQ(shown, Utf8("lve lue+---西国 西"));
}

TEST_F(Typing, FrequentCharactersAndSymbolsHaveTheirSpelling) {
  Write("pySym.mb", "# symbols\nxh ★\nxh ☆\nguo ※\n");
  std::string chosen = Start([] {
    Type("guo");
    ProcessKey('8', py::kCtrl, 1);
    // With a symbol under guo the list behind Ctrl+8 offers only ※, so 4 has nothing to pick.
    return Type("4").candidates;
  });
  EXPECT_EQ(chosen, Utf8("※"));  // symbols alone, no character to add
  Write("pySym.mb", "xh ★\nxh ☆\n");
  // Without that symbol, 4 picks 锅, the rarest of the four, and puts it first. The check after
  // this one finds it there in a new start too.
  chosen = Start([] {
    Type("guo");
    ProcessKey('8', py::kCtrl, 1);
    std::string text = Type("4").candidates;
    ProcessKey('S', py::kCtrl | py::kAlt, 1);
    return text;
  });
  EXPECT_EQ(chosen, Utf8("锅 国 过 果"));
  EXPECT_EQ(StartAndType({"guo", "\x1bxh", "2"}), Utf8("guo |锅 国 过 果|\nx h |★ ☆|\n||☆"));
}

TEST_F(Typing, AColourWithTooFewNumbersIsTold) {
  // Only the middle colour is short of a number, so the pair of error lines must come exactly
  // once.
  Write("config", "[界面]\n光标色=1 2 3\n输入窗箭头色=1 2\n主窗口输入法名称色=1 2 3\n");
  const std::string told = InNewProcess([] {
    testing::internal::CaptureStderr();
    py::LoadConfig(true);
    return testing::internal::GetCapturedStderr();
  });
  EXPECT_EQ(told, "error: configure file: color\nerror: invalid configure format\n");
}

TEST_F(Typing, SettingsOfTheVenueCount) {
  Write("config", "[热键]\n上一页=-\n下一页==\n[拼音]\n模糊z和zh=1\n模糊an和ang=1\n[输出]\n没有=1\n");
  // Thirty bytes of UTF-8 reach through 中 and two of the three bytes of 种. The fifth candidate and
  // the line for xiang'an are therefore not compared.
  EXPECT_EQ(StartAndType({"zongguo", "\x1bxiang'an"}).substr(0, 30),
            Utf8("zong guo |中国 种果 中 种 ").substr(0, 30));
  // A line that can't be read is skipped, with a faulty group the items under it; the last line has no end.
  Write("config",
        "x\n=\n[\n上一页=x\n[没有]\n上一页=y\n[拼]\n模糊=1\n候选词个数=9\n[热键]\n上一页=- PGUP\n下一页 "
        "=u\n下一页==\n下一页=z");
  // Reads the settings themselves, as most of them wouldn't show in a page of candidates. 45 and
  // 61 are the codes of - and =, and the 5 shows that the 9 under the faulty group was passed
  // over.
  std::string keys = Start([] {
    std::string text;
    for (int key :
         {py::hkPrevPage.codes[0], py::hkPrevPage.codes[1], py::hkNextPage.codes[0], py::iMaxCandWord,
          py::MHPY_C[py::kAnAng].bOn, py::MHPY_S[py::kWholeAnAng].bOn, py::MHPY_C[py::kEnEng].bOn}) {
      text += std::to_string(key) + " ";
    }
    return text;
  });
  EXPECT_EQ(keys, "45 8085 61 5 1 1 0 ");
  // The test never writes this file; it comes from the starts above.
  EXPECT_EQ(
      Read("profile"),
      "全角=0\n中文标点=1\nGBK=0\n光标跟随=1\n联想=1\n当前输入法=0\n禁止键盘切换=0\n简洁模式=0\nGBK繁体=0\n");
}

// The keyboards' strip holds fewer words than the page: the others come on the next page.
TEST_F(Typing, WordsThatDidNotFitComeAgain) {
  std::string shown = Start([] {
    // With seven to a page all five candidates of guoren fit on one, so = and - have somewhere to
    // go only because of the calls below.
    SetMaxCandWord(7);
    std::string text;
    auto type = [&](const char* keys) { text += Type(keys).candidates + "|"; };
    type("guoren");  // a single page
    // Two of the five words fitted on page 0. The next = therefore begins with the third, 过, and -
    // brings back 国人 and 国.
    PYSetCandWordsOffset(2, 5, 0);
    type("=");
    type("-");
    // Of those two only 国 was shown, so - goes back to 国人 alone and = then goes on from 国.
    PYSetCandWordSContext(1, 1, 2);  // going back, only its last word fits
    type("-");
    type("=");
    return text;
  });
  EXPECT_EQ(shown, Utf8("国人 国 过 果 锅|过 果 锅|国人 国|国人|国 过 果 锅|"));
}

TEST_F(Typing, LongInputKeepsWithinItsBounds) {
  std::string shown = Start([] {
    std::string keys;
    // 180 letters, of which the composition keeps 128 bytes.
    for (int i = 0; i < 60; ++i) keys += "ren";
    std::string text = std::to_string(Type(keys).composed.size());
    // The text is added behind what the buffer holds: ab and five more characters fill seven
    // places, and the eighth is for the end.
    char small[8] = "ab";
    text += " " + std::string(GetPYTempStr(small, sizeof small));
    text += " " + Type("1").committed;
    return text + " " + std::to_string(Type("A" + std::string(400, 'b') + "\r").committed.size());
  });
  std::string sentence;
  for (int i = 0; i < 32; ++i) sentence += "人";
  EXPECT_EQ(shown, Utf8("128 abren r " + sentence + " 255"));
}

// All files come from servers or may be half written.
TEST_F(Typing, DamagedFilesLeaveTheBoxRunning) {
  // Makes a learnt phrase first, so that pyusrphrase.mb has content to damage.
  EXPECT_EQ(StartAndType({"zhongguo4", "2"}), Utf8("种guo |国 过 果 锅|\n||种过"));
  // The length is given because the bytes contain zeros, at which a plain literal would end.
  Write("pyfreq.mb", std::string("\1\0\0\0guo\0\0\0\0\0\0\0\0\1\0\0\0", 19) + "国" + std::string(12, '\0'));
  Write("pySym.mb", "xh ★\nalone\n");
  const char* kFiles[] = {"pybase.mb", "pyphrase.mb", "pyusrphrase.mb", "pyindex.dat",
                          "pyfreq.mb", "pySym.mb",    "punc.mb",        "config"};
  std::map<std::string, std::string> good;
  for (const char* name : kFiles) good[name] = Read(name);
  std::string done = Start([&] {
    // A fixed seed gives the same damage in every run, so a failure can be repeated.
    std::mt19937 random(7);
    // With eight files each has 30 rounds, and in 10 of them it is also cut short.
    for (int round = 0; round < 240; ++round) {
      const char* name = kFiles[size_t(round) % std::size(kFiles)];
      std::string bytes = good[name];
      for (int n = 0; n < 3 && !bytes.empty(); ++n) bytes[random() % bytes.size()] = char(random());
      // The 1 allows the full length as well as none, and keeps the divisor from being zero when
      // the file is empty.
      if (round % 3 == 0) bytes.resize(random() % (bytes.size() + 1));
      Write(name, bytes);
      main_PY();
      py::LoadPYBaseDict();
      py::LoadPYOtherDict();
      for (const char* keys : {"zhongguo2", "zgr=-1", "guo=1", "xh2", "\x1b"}) Type(keys);
      // Only one file is damaged at a time, so the others still lead the engine deep into its
      // code.
      Write(name, good[name]);
    }
    return std::string("done");
  });
  EXPECT_EQ(done, "done");
  for (const char* name : kFiles) std::filesystem::remove(folder_ + name);
  // With no files at all the letters still show, but without candidates.
  EXPECT_EQ(StartAndType({"zhong"}), "zhong ||");
}

TEST_F(Typing, ChosenPhrasesReachTheVenueOnceItAnswers) {
  std::string sent = Start([] {
    gKtvsvrip.Set("127.0.0.1");
    Type("zhongguo1");
    // The job must have ended before the peer below listens, or the first record could reach it on
    // its own.
    StopJobs();  // nobody listens: the record is kept
    std::promise<std::string> received;
    tests::TcpPeer server([&](tests::Connection& box) { received.set_value(box.Read(100)); }, 20460);
    Type("guoren1");
    return received.get_future().get();
  });
  // 0x14 is 20, the bytes behind the header: each record has four of GBK, a space, four letters
  // and a bar, which makes 10.
  EXPECT_EQ(sent, Utf8(std::string("PUTDATA\x14\0\0\0", 11) + "中国 AUUe|国人 UeIH|"));
}

// 200 common words among all that are spelt like them: the first page has nearly all, the first place most.
TEST_F(Box, CommonWordsComeFirst) {
  MakeDictionary("tests/PY_Input/words.txt");
  std::string found = Start([] {
    std::ifstream words("tests/PY_Input/words.txt");
    std::string line;
    int asked = 0, onPage = 0, first = 0;
    while (asked < 200 && std::getline(words, line)) {
      if (line[0] == '#') continue;
      std::string word, frequency, reading;
      std::istringstream(line) >> word >> frequency >> reading;
      // The guest types without separators, so the engine has to find the syllables itself.
      std::erase(reading, '\'');
      // Spaces around the page and the word make whole candidates match: 中 is not found inside 中国.
      std::string page = " " + Utf8(Type(reading).candidates) + " ";
      onPage += page.find(" " + word + " ") != page.npos;
      first += page.starts_with(" " + word + " ");
      ProcessKey(kEscapeKey, 0, 1);
      ++asked;
    }
    return std::to_string(onPage) + " " + std::to_string(first);
  });
  int onPage = 0, first = 0;
  std::istringstream(found) >> onPage >> first;
  EXPECT_GE(onPage, 180);
  EXPECT_GE(first, 150);
}

// A suite name of its own lets this test be selected apart from the others.
class TypingThreads : public Typing {};

// A quick guest types while the engine still loads.
TEST_F(TypingThreads, MayTypeBeforeItIsReady) {
  std::string shown = InNewProcess([] {
    // Before the start both calls have to return 0, which gives the 00 checked below.
    std::string before = std::to_string(ProcessKey('z', 0, 1)) + std::to_string(SetMaxCandWord(7));
    std::thread start(main_PY);
    while (!IsInputReady()) ProcessKey(kEscapeKey, 0, 1);
    start.join();
    return before + Type("zhongguo").candidates;
  });
  EXPECT_EQ(shown.substr(0, 2), "00");
  EXPECT_TRUE(shown.ends_with(Utf8("中国 种果 中 种 钟"))) << shown;
}
