/*
 * Drives the on-screen keyboards as a guest does: a fixture loads a made skin into a pop-up, the
 * test opens it and taps keys where the skin has them. What comes of it is read from global state,
 * from the pop-up's text, or from static fields that callbacks fill. The fixtures share one base
 * and add a stub list page, a text field or a stub page of search results. Recognised handwriting
 * arrives as calls posted by other threads, which run when a test empties the queue through
 * RunCalls or Until. Tests without a window cover the recogniser's messages and the helpers of the
 * search.
 */
#include <filesystem>
#include <functional>

#include "PY_Input/engine.h"
#include "PY_Input/state.h"
#include "device/clock.h"
#include "device/gbk.h"
#include "device/worker.h"
#include "ktv/play_state.h"
#include "ktv/records.h"
#include "support/peer.h"
#include "ui/keyboards/filter_keys.h"
#include "ui/keyboards/greeting_box.h"
#include "ui/keyboards/handwriting.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/keyboards/song_filter.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/screen.h"
#include "ui/services/survey/survey.h"
#include "ui/services/vip/vip.h"
#include "ui/songs/search/search_menu.h"
#include "ui/songs/search/search_words.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/service_slots.h"
#include "widget/window_ids.h"

namespace ktv::tests {

namespace {

// Both halves of a command step by one with each letter: 'c' is two steps on and gives 0x60320063,
// whose low half is the letter's own code.
constexpr uint32_t Letter(char c) { return 0x60300061 + uint32_t(c - 'a') * 0x10001; }
// Digit(7) is 0x60170037, again with the character's code in the low half.
constexpr uint32_t Digit(int d) { return 0x60100030 + uint32_t(d) * 0x10001; }

// What other threads have posted is done here, as the message thread would.
void RunCalls() {
  for (KMMsg message; KM_PeekMessage(&message, nullptr);) {
    if (message.code != kMsgCall) continue;
    // The message carries a bare pointer, and taking it means owning it: a call that is not run
    // below is freed all the same.
    std::unique_ptr<MessageCall> call(reinterpret_cast<MessageCall*>(message.wParam));
    // A call bound to a window runs only while that window is the open pop-up; window 0 stands for
    // no such bond. This is how an answer to a closed keyboard is dropped.
    if (call->window == 0 || call->window == ModuleOf(gpCurTopMenu)) call->function();
  }
}

template <typename Condition>
bool Until(Condition condition) {
  // Calls run before the condition is looked at, so what is already in the queue counts at once.
  // After 15 seconds the result is false, and the test fails instead of hanging.
  for (int64_t end = MonotonicMs() + 15'000; MonotonicMs() < end; SleepMs(10)) {
    RunCalls();
    if (condition()) return true;
  }
  return false;
}

struct Keyboards : Panel {
  Keyboards() {
    UseVenue();
    // The filters are globals that outlive a test. They are emptied here and again at the end, so
    // that letters typed in one test do not narrow the list of the next.
    PageStack = ActorPage = {};
    gnCurSongModuleID = 0;
  }
  ~Keyboards() override {
    // The order matters: close the pop-up, stop the jobs, then empty the queue. Emptied earlier,
    // it could still receive a call that would then run in the next test.
    CloseTopMenu();
    StopJobs();
    RunCalls();
    PageStack = ActorPage = {};
  }

  static void LoadSkin(int menu, const char* name, void (*prepare)(WindowRecord&) = nullptr) {
    const SkinFile file = MadeSkin(name);
    // A failed ASSERT leaves this function alone, not the caller. The prepare step works on the
    // hotspots just parsed, so it has to come second.
    ASSERT_TRUE(ParsePngHotspotFromHst(file.bytes.get(), file.size, gTopMenu[menu], 1));
    if (prepare) prepare(gTopMenu[menu]);
  }
  // The finger finds the key where the skin has it.
  void Key(uint32_t command) {
    ASSERT_TRUE(gpCurTopMenu) << std::hex << command;
    TapButton(*gpCurTopMenu, command);
  }
  // Its text is dark, and stays while the finger is on it.
  void KeyWithWord(uint32_t command) {
    const KRRect place = PlaceOf(*gpCurTopMenu, gpCurTopMenu->Find(command)->rcHotspot);
    Press(place.left + 5, place.top + 5);
    // The picture is taken between Press and Release, as the pressed look is what is tested.
    const Seen held = See("held_word");
    int ink = 0;
    // A pixel is ink when red, green and blue are each below 64: 0x3F3F3F counts, 0x404040 does
    // not.
    for (int y = place.top; y < place.bottom; ++y)
      for (int x = place.left; x < place.right; ++x) ink += (held.At(x, y) & 0xC0C0C0) == 0;
    EXPECT_GT(ink, 0) << std::hex << command;
    Release(place.left + 5, place.top + 5);
  }
  // With no pop-up open this gives a word instead of touching a null pointer, so conditions polled
  // by Until may use it at any time.
  static std::string Text() { return gpCurTopMenu ? gpCurTopMenu->czNavigation : "closed"; }
  // A key the skin lacks counts as one that cannot be pressed, so a false result does not prove
  // that the key is there.
  static bool CanPress(uint32_t command) {
    const Hotspot* key = gpCurTopMenu->Find(command);
    return key && key->wFlags & kLive && key->wState != kDisabled;
  }

  // A mountain, from three strokes, its corner at x, y.
  void WriteMountain(int x, int y) {
    Drag(x + 100, y, x + 100, y + 160, 6);
    // The second stroke is one press with a bend: 90 down in six moves of 15, then 198 to the
    // right in six of 33. Lifting the finger at the bend would make four strokes.
    Press(x, y + 70);
    for (int i = 1; i <= 6; ++i) Move(x, y + 70 + 15 * i);
    for (int i = 1; i <= 6; ++i) Move(x + 33 * i, y + 160);
    Release(x + 198, y + 160);
    Drag(x + 198, y + 70, x + 198, y + 160, 6);
  }
};

// ---- Keyboards over a page

struct ListKeyboards : Keyboards {
  ListKeyboards() {
    asked = 0;
    // The page's own handlers are swapped for a stub that counts how often the list is asked for
    // and notes the letters of its filter. The noted values are static because the lambdas capture
    // nothing.
    WindowRecord& view = gClientView[kAllSongsView];
    view.on = {};
    view.on.Create = [](WindowRecord& view) { NarrowBy(view, kAllKeyboards); };
    view.on.Initialize = [](WindowRecord& view, intptr_t, intptr_t, intptr_t) {
      ++asked;
      letters = TypedCodes(FilterOf(&view));
      return 1;
    };
    SwitchView(kAllSongsView);
    // Set to 0 once more, since opening the page may itself have asked for the list.
    asked = 0;
  }
  static inline int asked;
  static inline std::string letters;
};

TEST_F(ListKeyboards, LettersNarrowTheListAndOnlyThoseThatFollowCanBePressed) {
  LoadSkin(kDrinkSpellMenu, "Spell", TopMenuInitKeyBoardHotSpotWord);
  OpenTopMenu(kDrinkSpellMenu, {.module = kSpellSongsPopUp});
  See("keyboard_letters");
  // On this keyboard neighbouring letters lie 0x100000 apart: h is seven steps from a, 0x66800000.
  const uint32_t a = 0x66100000, y = a + 24 * 0x100000, h = a + 7 * 0x100000;
  Key(y);
  Key(h);
  EXPECT_EQ(letters, "YH");
  EXPECT_EQ(asked, 2);
  EXPECT_TRUE(PageStack.bKeep);
  EXPECT_TRUE(CanPress(a + 3 * 0x100000));  // "YHDD" is a song
  EXPECT_FALSE(CanPress(a));
  Key(a);  // nothing
  EXPECT_EQ(letters, "YH");
  Key(kBackspaceKey);
  EXPECT_EQ(letters, "Y");

  // Opened anew its line is empty; taking back a letter drops what the list was narrowed by, once.
  CloseTopMenu();
  OpenTopMenu(kDrinkSpellMenu, {.module = kSpellSongsPopUp});
  asked = 0;
  Key(kBackspaceKey);
  EXPECT_EQ(letters, "");
  // The first backspace took away the "Y" and asked the list anew. This one finds nothing to take
  // back, so the count stays at 1.
  Key(kBackspaceKey);
  EXPECT_EQ(asked, 1);
}

// Each of his taps, however quick.
bool Counts(uint32_t key) { return gpCurTopMenu->on.Counts(*gpCurTopMenu, key); }

TEST_F(ListKeyboards, ATabLeadsToAnotherKeyboardAndTheLanguageFollows) {
  LoadSkin(kDrinkSpellMenu, "Spell", TopMenuInitKeyBoardHotSpotWord);
  LoadSkin(kKoreanMenu, "KoreanLetter", TopMenuInitKeyBoardHotSpotWord);
  LoadSkin(kJapaneseMenu, "JapaneseLetter", TopMenuInitKeyBoardHotSpotWord);
  LoadSkin(kStrokeMenu, "stroke", TopMenuInitKeyBoardHotSpotWord);
  LoadSkin(kWordCountMenu, "Num", TopMenuInitKeyBoardHotSpotWord);
  LoadSkin(kLanguageMenu, "Language", TopMenuInitKeyBoardHotSpotWord);
  OpenTopMenu(kDrinkSpellMenu, {.module = kSpellSongsPopUp});
  // The tab commands from 0x71100003 to 0x71100007 lead, in this order, to strokes, length,
  // language, Korean and Japanese.
  Key(0x71100006);
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kKoreanMenu]);
  EXPECT_EQ(PageStack.nLanguageID, 7);
  See("keyboard_korean");
  PageStack.bKeep = 1;
  // A length is put in by hand so that the next tab has something to drop.
  PageStack.wNameLength = 3;
  Key(0x71100007);
  EXPECT_EQ(PageStack.wNameLength, 0);
  EXPECT_EQ(PageStack.nLanguageID, 6);
  See("keyboard_japanese");
  Key(0x71100003);
  EXPECT_EQ(PageStack.nLanguageID, 0);
  // Each stroke takes one byte and five are kept, so the sixth tap changes nothing.
  for (int i = 0; i < 6; ++i) Key(0xf0501000);
  EXPECT_EQ(PageStack.ullHeadStroke, 0x0101010101u);
  See("keyboard_strokes");
  Key(0x71100004);
  Key(0xf090a000);
  EXPECT_EQ(PageStack.wNameLength, 9);  // "ten and more" counts as nine
  See("keyboard_length");
  Key(0x71100005);
  Key(0xf1102000);
  EXPECT_EQ(PageStack.nLanguageID, 3);
  See("keyboard_language");
}

TEST_F(ListKeyboards, DrinksAreSpelledForTheirOwnPages) {
  static int told;
  told = 0;
  gServiceSlots.drinksSpelled = [] { ++told; };
  LoadSkin(kDrinkSpellMenu, "Spell");
  // The key is added by hand because CanPress is also false for a missing key, and the check would
  // then pass without testing anything.
  AddButton(gTopMenu[kDrinkSpellMenu], 0x61100000, {0, 250, 60, 300});
  OpenTopMenu(kDrinkSpellMenu, {.module = kSpellDrinksPopUp});
  EXPECT_FALSE(CanPress(0x61100000)) << "drinks are not written by hand";
  for (int i = 0; i < 11; ++i) Key(0x66100000);
  EXPECT_STREQ(gczDrinkPinYin, "AAAAAAAAA");
  Key(kBackspaceKey);
  // Nine letters were taken and the last two of the eleven refused without a word; with the
  // backspace that makes ten reports.
  EXPECT_EQ(told, 10);
  Key(kClearKey);
  EXPECT_STREQ(gczDrinkPinYin, "");
  EXPECT_EQ(asked, 0);
  // The slot is global and would otherwise stay filled for later tests.
  gServiceSlots.drinksSpelled = nullptr;
}

TEST_F(ListKeyboards, TwoPadsTakeTurnsAndTheSongsFollowTheText) {
  LoadSkin(TOPMENUVIEW_HANDWRITE, "handwrite", TopMenuInitKeyBoardHotSpotWord);
  OpenTopMenu(TOPMENUVIEW_HANDWRITE);
  // With nothing written yet there is no ink to clear, while backspace works on the text and is
  // live from the start.
  EXPECT_FALSE(CanPress(kWritingClear));
  EXPECT_TRUE(CanPress(kWritingBackspace));
  WriteMountain(590, 335);
  Drag(900, 410, 1100, 410);  // a stroke on the other pad ends the first character at once
  ASSERT_TRUE(Until([] { return gbk::Count(Text()) == 2; }));
  EXPECT_EQ(Text(), "山一");
  KeyWithWord(kWrittenCharacter + 2);
  Key(kCandidateKey + 1);
  // This takes away the second character, so the songs found must begin with the first one.
  Key(kWritingBackspace);
  ASSERT_TRUE(Until([] { return gpCurClientView->lDBTotal > 0; }));
  See("keyboard_writing");
  const auto songs = gpCurClientView->Records<SongRecord>();
  ASSERT_FALSE(songs.empty());
  EXPECT_TRUE(std::string_view(songs[0].szSongName).starts_with("山"));
}

TEST_F(ListKeyboards, ACandidateThatIsPickedAtOnceStays) {
  LoadSkin(TOPMENUVIEW_HANDWRITE, "handwrite", TopMenuInitKeyBoardHotSpotWord);
  OpenTopMenu(TOPMENUVIEW_HANDWRITE);
  WriteMountain(590, 335);
  Drag(900, 410, 1100, 410);
  ASSERT_TRUE(Until([] { return Text() == "山一"; }));
  Key(kWrittenCharacter + 1);  // its answer has not come when the guest picks
  EXPECT_FALSE(Counts(kCandidateKey + 2)) << "another one may lie there then";
  Key(kCandidateKey + 2);
  const std::string picked = Text();
  ASSERT_NE(picked, "山一");
  // The page's Show is replaced by a counter to learn when answers have come. Two are awaited, so
  // that one asked for before the pick has its chance to overwrite the text, which must not
  // change.
  gpCurClientView->on.Show = [](WindowRecord&, Hotspot*, int32_t) { ++asked; };  // with every answer
  asked = 0;
  ASSERT_TRUE(Until([] { return asked >= 2; })) << "the picked text is searched for";
  EXPECT_EQ(Text(), picked);
}

// ---- The recogniser's wire

TEST(Handwriting, AQuestionHasItsBlockTheCandidatesAndThePoints) {
  TabletQuestion question;
  question.forList = question.search = true;
  question.page = 0x19200000;
  question.text = "山";
  question.characters.assign(5, {{}, -1});
  question.points.assign(100, {1, 2});
  const std::string bytes = TabletRequestBytes(question);
  // 80 bytes of block, 160 for the candidates, then 100 points of 4 bytes and an end mark of 4.
  // Without forList, as further down, the 160 are left out.
  ASSERT_EQ(bytes.size(), 80u + 160 + 404);
  TabletRequest head;
  memcpy(&head, bytes.data(), sizeof head);
  EXPECT_EQ(head.nSearchType, 3);
  EXPECT_EQ(head.nCount, 404);
  EXPECT_EQ(head.nEditIndex, -1);
  EXPECT_EQ(bytes.substr(bytes.size() - 4), "\xff\xff\xff\xff");

  question.points.assign(kMostPoints, {1, 2});  // the end mark takes the last one's place
  question.forList = false;
  EXPECT_EQ(TabletRequestBytes(question).size(), 80 + 4 * kMostPoints);
}

struct BadRecogniser : WithoutVenue, testing::TestWithParam<std::string> {};

TEST_P(BadRecogniser, GivesNoAnswer) {
  TcpPeer server(
      [](Connection& box) {
        // A question with no points is the 80-byte block and the end mark, 84 bytes; it is read
        // whole before the answer goes out.
        box.Read(84);
        box.Write(GetParam());
      },
      392);
  gKtvsvrip.Set("127.0.0.1");
  Worker worker;
  EXPECT_FALSE(GetTabletData({}, worker));
}

// Makes an answer whose block promises one number of bytes while another number follows.
std::string Announcing(int bytes, size_t sent) {
  TabletRequest head = {};
  head.nCount = bytes;
  return std::string(reinterpret_cast<const char*>(&head), sizeof head) + std::string(sent, 'x');
}
// In turn: nothing at all, a block cut short, a huge announced size with 1000 bytes behind it, and
// an answer one byte short.
INSTANTIATE_TEST_SUITE_P(Answers, BadRecogniser,
                         testing::Values("", "half a block", Announcing(0x7fffffff, 1000),
                                         Announcing(92, 91)));

// ---- The text keyboard

struct SpellingTest : Keyboards {
  SpellingTest() { LoadSkin(kTaxiSpellMenu, "InputSpell"); }
  static inline std::string field;
  static inline int confirmed;
  static void Changed(const char* text) { field = text; }

  static void LoadDictionary() {
    // The dictionary is made once per process, by the first test that needs it. A failure is
    // remembered too, and each later caller fails at the ASSERT.
    static const bool loaded = [] {
      char folder[] = "/tmp/keyboardsXXXXXX";
      const std::string to = std::string(mkdtemp(folder)) + "/";
      // The script and the word list have relative paths, so the tests must be started from the
      // folder that holds venue and tests.
      const std::string make = "/usr/bin/python3 venue/content/pinyin.py tests/PY_Input/words.txt " + to;
      if (system(make.c_str()) != 0) return false;
      std::filesystem::copy(to + "data", to);
      py::respath = to;
      main_PY();
      // The folder goes away here, so main_PY must have read all it needs before it returns.
      std::filesystem::remove_all(to);
      return true;
    }();
    ASSERT_TRUE(loaded);
  }
};

TEST_F(SpellingTest, APhoneNumberTakesElevenDigits) {
  OpenSpellingKeyboard(kTaxiSpellMenu, {.text = "138", .most = 11, .onlyDigits = true, .changed = Changed});
  // Three digits stand there already and nine are tapped; eight fit into eleven, and the 9 is
  // refused.
  for (int i = 1; i <= 9; ++i) Key(Digit(i));
  EXPECT_EQ(field, "13812345678");
  Key(0x61400000);
  EXPECT_EQ(field, "1381234567");
  EXPECT_FALSE(CanPress(Letter('a')));
  See("spelling_digits");
  Key(0x61500000);
  EXPECT_EQ(gpCurTopMenu, nullptr);
}

TEST_F(SpellingTest, DoesNotOpenWithoutAField) {
  for (int menu : std::initializer_list<int>{kInputSpellMenu, kTaxiSpellMenu, kMasterSpellMenu, kVipSpellMenu,
                                             kSurveySpellMenu}) {
    // From the second round on, the keyboard of the round before is still open. The check below
    // thus also shows that a refused opening leaves no pop-up behind.
    EXPECT_FALSE(OpenTopMenu(menu)) << menu;
    EXPECT_FALSE(OpenSecondaryTopMenu(menu)) << menu;
    EXPECT_FALSE(OpenSpellingKeyboard(menu, {.most = 5})) << menu;
    EXPECT_FALSE(gpCurTopMenu || gpCurSecondaryTopMenu) << menu;
    EXPECT_TRUE(OpenSpellingKeyboard(menu, {.changed = Changed})) << menu;
  }
}

TEST_F(SpellingTest, HasPlainKeysWhenItsSkinIsMissing) {
  static std::string searched;
  gClientView[CLIENTVIEW_SEARCHRESULT].on.Create = [](WindowRecord&) { searched = strSaveTopNavigation; };
  OpenWordSearch();
  See("spelling_plain");
  // The same key, 0x6020002e, is tapped twice: it gives the Chinese full stop first and a plain
  // one after 0x61600000 has switched to English.
  for (uint32_t key :
       {0x61b00000u, Digit(7), 0x6020002eu, 0x61600000u, 0x6020002eu, 0x61a00000u, Letter('m'), 0x61500000u})
    Key(key);
  EXPECT_EQ(searched, "7。.m");
}

TEST_F(SpellingTest, OnlyTheCommunitysOpensAsItWasLeft) {
  static int closed;
  closed = 0;
  for (int menu : {kMasterSpellMenu, kTaxiSpellMenu}) {
    OpenSpellingKeyboard(menu, {.changed = Changed, .closed = [] { ++closed; }});
    // The handwriting pad is opened and the keyboard then closed by a tap outside it. Whether the
    // pad's key 0xf0400001 is live after reopening tells if that state was kept.
    Key(0x61100000);
    Tap(20, 100);
    OpenSpellingKeyboard(menu, {.changed = Changed});
    EXPECT_EQ(CanPress(0xf0400001), menu == kMasterSpellMenu);
  }
  // One for each menu, as the second opening passes no closed callback.
  EXPECT_EQ(closed, 2);
}

TEST_F(SpellingTest, PinyinBecomesWords) {
  LoadDictionary();
  OpenSpellingKeyboard(kTaxiSpellMenu, {.most = 6, .changed = Changed});
  Key(Letter('n'));
  EXPECT_TRUE(Counts(Letter('i')));
  Key(Letter('i'));
  See("spelling_pinyin");
  ASSERT_TRUE(CanPress(0x19202001));
  // Taps on letters count however quick, but a word's place holds another word after the first
  // tap, so a quick second one must not.
  EXPECT_FALSE(Counts(0x19202001));
  const Hotspot& word = *gpCurTopMenu->Find(0x19202001);
  const uint64_t offered = gpCurTopMenu->on.RecordOf(*gpCurTopMenu, word);
  KeyWithWord(0x19202001);
  EXPECT_NE(gpCurTopMenu->on.RecordOf(*gpCurTopMenu, word), offered) << "the next ones have come";
  const std::string first = field;
  EXPECT_EQ(first.size(), 2u);
  EXPECT_EQ(gbk::Count(first), 1u);
  Key(0x61600000);  // English
  // The limit of 6 is in bytes: the Chinese character takes two, a to d the other four, and e is
  // refused.
  for (char c : {'a', 'b', 'c', 'd', 'e'}) Key(Letter(c));
  EXPECT_EQ(field, first + "abcd");
  // Five taps empty the field: four letters, then the character with both its bytes at once.
  for (int i = 0; i < 5; ++i) Key(0x61400000);
  EXPECT_EQ(field, "");
}

TEST_F(SpellingTest, UnfinishedPinyinStaysAsLettersBeforeOkCounts) {
  LoadDictionary();
  confirmed = 0;
  OpenSpellingKeyboard(kTaxiSpellMenu, {.changed = Changed, .confirmed = [](const char* text) {
                                          ++confirmed;
                                          field = std::string("ok ") + text;
                                        }});
  Key(Letter('n'));
  // The first OK only turns the open pinyin into text, which reaches the field through changed;
  // the second one confirms.
  Key(0x61500000);
  EXPECT_EQ(field, "n");
  EXPECT_EQ(confirmed, 0);
  Key(0x61500000);
  EXPECT_EQ(field, "ok n");
}

TEST_F(SpellingTest, AWrittenCharacterJoinsTheText) {
  OpenSpellingKeyboard(kTaxiSpellMenu, {.text = "上", .changed = Changed});
  Key(0x61100000);
  WriteMountain(300, 300);
  See("spelling_ink");
  ASSERT_TRUE(Until([] { return field == "上山"; })) << field;
  See("spelling_writing");
  // Picking a candidate replaces the character written last instead of adding one, so the count
  // stays at two.
  Key(0xf0402002);
  EXPECT_EQ(gbk::Count(field), 2u);
  EXPECT_NE(field, "上山");
  Key(0x61400000);
  EXPECT_EQ(field, "上");
  // What comes after the keyboard has closed is of no use.
  WriteMountain(300, 300);
  CloseTopMenu();
  // An answer that must not show cannot be waited for with Until. The pause gives it time to be
  // posted, and RunCalls then has to drop it.
  SleepMs(1200);
  RunCalls();
  EXPECT_EQ(field, "上");
}

TEST_F(SpellingTest, GreetingsAreEditedAtTheCaretAndSent) {
  LoadSkin(kInputSpellMenu, "InputSpell");
  ASSERT_TRUE(GreetingTopPanelCreate());
  OpenGreetings();
  ASSERT_EQ(gpGreetingTopPanel, &gGreetingTopPanel);
  Key(0x61600000);
  for (char c : {'a', 'b', 'c'}) Key(Letter(c));
  // These two globals place the caret behind the a, so the x goes in there and not at the end.
  gnSearchNum = 1;
  gnSearLable = 1;
  Key(Letter('x'));
  EXPECT_STREQ(gGreetingTopPanel.czNavigation, "axbc");
  Key(0x61400000);
  EXPECT_STREQ(gGreetingTopPanel.czNavigation, "abc");
  Key(0x61100000);
  WriteMountain(300, 300);
  // Three letters and one character of two bytes make five.
  ASSERT_TRUE(Until([] { return strlen(gGreetingTopPanel.czNavigation) == 5; }));
  See("greeting");
  Key(0x61500000);
  EXPECT_STREQ(gszGreetingMsg, "abc山");
  EXPECT_STREQ(gGreetingTopPanel.czNavigation, "");
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kInputSpellMenu]);  // for the next one
  CloseTopMenu();
  EXPECT_EQ(gpGreetingTopPanel, nullptr);
}

// ---- Search

struct SearchTest : Keyboards {
  SearchTest() {
    LoadSkin(kSearchMenu, "Search", TopMeuSearchInitHotspot);
    WindowRecord& results = gClientView[CLIENTVIEW_SEARCHRESULT];
    results.on = {};
    results.on.Create = [](WindowRecord&) {};
    results.on.Initialize = [](WindowRecord&, intptr_t mode, intptr_t, intptr_t) {
      // The mode and the text are noted together: initials search with mode 4, suggestions and
      // written text with 1, the Korean tab with 6.
      searched = std::to_string(mode) + " " + strSaveTopNavigation;
      return 1;
    };
    searched.clear();
    OpenTopMenu(kSearchMenu);
  }
  static inline std::string searched;
};

TEST_F(SearchTest, InitialsFindSongsByTheirLetters) {
  EXPECT_TRUE(CanPress(Letter('y')));
  Key(Letter('y'));
  Key(Letter('h'));
  EXPECT_EQ(Text(), "YH");
  EXPECT_TRUE(CanPress(Letter('d')));
  EXPECT_FALSE(CanPress(Letter('a')));
  See("search_initials");
  Key(0x61200000);
  EXPECT_EQ(searched, "4 YH");
  EXPECT_EQ(gnSearchID, 3);
  EXPECT_EQ(gpCurTopMenu, nullptr);
}

TEST_F(SearchTest, ASuggestionIsSearchedAtOnce) {
  for (char c : {'y', 'h', 'd', 'd'}) Key(Letter(c));
  ASSERT_TRUE(CanPress(0x91000001));
  Key(0x91000001);
  EXPECT_EQ(searched, "1 夜航的灯");
}

TEST_F(SearchTest, EachTabTypesInItsOwnWay) {
  Key(0xfdef0005);
  Key(Letter('p'));
  Key(0x61b00000);
  Key(Digit(7));
  Key(0x602b0020);
  EXPECT_EQ(Text(), "p7 ");
  // Changing the tab empties the text, so what was typed in one way is not searched in another.
  Key(0xfdef0004);
  EXPECT_EQ(Text(), "");
  const uint32_t yu = 0x63100000;  // the second letter
  ASSERT_TRUE(CanPress(yu));
  Key(yu);
  EXPECT_EQ(Text(), "B");
  See("search_korean");
  Key(0x62700000);
  EXPECT_EQ(Text(), "");
  // Searching with an empty text is allowed and still opens the results.
  Key(0x61200000);
  EXPECT_EQ(searched, "6 ");
}

TEST_F(SearchTest, WrittenTextFindsHints) {
  Key(0xfdef0006);
  WriteMountain(300, 300);
  ASSERT_TRUE(Until([] { return Text() == "山"; }));
  EXPECT_TRUE(CanPress(0x91000001));
  See("search_writing");
  Key(0x61200000);
  EXPECT_EQ(searched, "1 山");
  EXPECT_EQ(gnSearchID, 5);
}

TEST_F(SearchTest, WaitsForWhatIsBeingWritten) {
  Key(0xfdef0006);
  WriteMountain(300, 300);
  // The character is not recognised yet, so the search is held back and starts by itself once the
  // text has come.
  Key(0x61200000);
  EXPECT_EQ(searched, "");
  EXPECT_TRUE(Until([] { return searched == "1 山"; })) << searched;
}

TEST(Search, FullWidthSignsAreSearchedAsTheirUsualForm) {
  // The pair A3 C1 becomes 'A', 0x41: the second byte less 0x80. The full-width quotation mark
  // stays as it is, and so does a first byte without its second.
  EXPECT_EQ(fullToHalf("\xa3\xc1\xa3\xb1\xa3\xa1x山\xa3\xa2"), "A1!x山\xa3\xa2");
  EXPECT_EQ(fullToHalf("\xa3"), "\xa3");
}

TEST(Search, ThePagesOfSuggestionsHoldWhatHasRoom) {
  WordRow row;
  std::vector<HotWord> words;
  for (size_t size : {30, 4, 4, 70, 6, 6, 6, 6, 6, 6, 6, 6}) words.push_back({std::string(size, 'a')});
  row.Set(words);
  std::string pages;
  for (;; row.Turn(true)) {
    pages += std::to_string(row.Count()) + " ";
    if (!row.HasNext()) break;
  }
  // By index the pages are 0 to 1, 2, 3, 4 to 10, and 11. The word of 70 letters gets a page
  // although nothing fits beside it, and turning back from the last page lands on 4 again.
  EXPECT_EQ(pages, "2 1 1 7 1 ");
  row.Turn(false);
  EXPECT_EQ(row.First(), 4u);
  EXPECT_EQ(row.Count(), 7u);
}

}  // namespace

}  // namespace ktv::tests
