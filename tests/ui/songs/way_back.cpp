// What is still typed, and where the list stands, after each "back" from a singer's songs.
#include <functional>

#include "ktv/records.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/keyboards/song_filter.h"
#include "ui/screen.h"
#include "ui/songs/custom_view.h"
#include "ui/songs/pages/song_band.h"
#include "ui/songs/singer_view.h"
#include "ui/window/page_context.h"

namespace ktv::tests {
namespace {

// Walks from a list to the songs of a singer and back, and compares snapshots of the page taken by
// Now. The place to return to is kept in globals, which Forget clears before and after each test.
class WayBack : public Panel {
 protected:
  WayBack() {
    LoadPictures();
    // The pictures are loaded once for all tests, but each test checks that it worked.
    static const int loaded = SingerPngPicLoad();
    EXPECT_EQ(loaded, 1);
    InitNormalPageObject();
    KeyBoardAnalysis();
    gpVersionPath.Set("modules");
    GetBGFile();
    Forget();
    WindowRecord& singers = gClientView[kSingerView];
    SkinFile skin = MadeSkin("ViewSong");
    // The singers' hotspots come from the skin, so it has to be read before InitActorHotSpot works
    // on them.
    EXPECT_EQ(ParsePngHotspotFromHst(skin.bytes.get(), skin.size, singers, 1), 1);
    InitActorHotSpot(singers);
    InitViewSongHotspot(gClientView[kAllSongsView]);
  }
  ~WayBack() override { Forget(); }
  // Also called between the cases of one test, or a case would find the typed letters and the
  // module of the one before.
  static void Forget() {
    PageStack = ActorPage = {};
    gnActorTypeIndex = gnISCustomPageID = 0;
    gnCurSongModuleID = gnModuleID = gnModuleType = 0;
  }

  static constexpr uint32_t kKorean = 0x71100006, kStrokes = 0x71100003;  // tabs
  static void Key(char letter) {
    // The same letter has another code on the Korean keyboard: Q is 0x64000000 there and
    // 0x67100000 on the usual one.
    const uint32_t first = GetCurrentShowType() == KEYBOARD_KOREAN ? 0x63000000 : 0x66100000;
    KeyBoardHandleLBtnUp(first + (letter - 'A') * 0x100000);
  }
  static void Back() { gpCurClientView->HandleLBtnUp(0x11303000); }
  static void PageForward() { gpCurClientView->HandleLBtnUp(0x11302000); }
  // Goes the way of a guest: opens the pop-up about the singer of that song of the current page,
  // then presses its key for all his songs.
  static void ToSingerOfSong(int song) {
    OpenTopMenu(kSingerInfoMenu, {.mode = song});
    gpCurTopMenu->HandleLBtnUp(0);
  }

  // What a guest can tell about a page, in a form that can be compared as a whole. The test
  // library calls PrintTo when two of them differ.
  struct Stand {
    int page;
    std::string typed, line;
    int songs, first, keyboard;
    bool operator==(const Stand&) const = default;
    friend void PrintTo(const Stand& stand, std::ostream* out) {
      *out << "page " << stand.page << ", typed \"" << stand.typed << "\", line \"" << stand.line << "\", "
           << stand.songs << " from " << stand.first << ", keyboard " << stand.keyboard;
    }
  };
  static Stand Now() {
    const WindowRecord& view = *gpCurClientView;
    // The page's number is its place in gClientView, so the current view has to be one of that
    // array. A page without a keyboard counts as KEYBOARD_NONE, whatever keyboard was used last.
    return {int(&view - gClientView),
            TypedCodes(FilterOf(&view)),
            view.czNavigation,
            view.lDBTotal,
            view.lCurData,
            PageHasKeyboard() ? GetCurrentShowType() : int(KEYBOARD_NONE)};
  }
};

// Each case opens a list, goes on to a singer and types a letter there. The first "back" takes
// only that letter away, the second returns to the list with its own filter.
TEST_F(WayBack, LeadsToTheListAsItWas) {
  struct {
    const char* what;
    std::function<void()> open, choose;  // a list, and a singer
    // The first song or singer after the return, which may differ from the one before: song pages
    // start again from the top, while the singers come back to the page that was left.
    int page, first;
    const char* typed;
  } const cases[] = {
      {"new songs",
       [] {
         SwitchView(kNewSongView);
         Key('Y');
       },
       [] { ToSingerOfSong(0); }, kNewSongView, 0, "Y"},
      {"all songs, from their second page",
       [] {
         SwitchView(kAllSongsView);
         Key('Y');
         PageForward();
       },
       [] { ToSingerOfSong(0); }, kAllSongsView, 0, "Y"},
      {"songs behind a Korean letter",
       [] {
         SwitchView(kAllSongsView);
         KeyBoardHandleLBtnUp(kKorean);
         Key('Q');
       },
       [] { ToSingerOfSong(0); }, kAllSongsView, 0, "Q"},
      {"songs behind a stroke",
       [] {
         // A filter by strokes types no letters, so the text stays empty although the list is
         // narrowed.
         SwitchView(kNewSongView);
         KeyBoardHandleLBtnUp(kStrokes);
         KeyBoardHandleLBtnUp(0xf0501000);
       },
       [] { ToSingerOfSong(0); }, kNewSongView, 0, ""},
      {"a module's few songs behind a letter",
       [] {
         gnCurSongModuleID = 2;
         SwitchView(kAllSongsView);
         Key('Y');
       },
       [] { ToSingerOfSong(0); }, kAllSongsView, 0, "Y"},
      {"by way of another singer", [] { SwitchView(kAllSongsView); },
       [] {
         // From one singer to the next adds no stop on the way: "back" leads past the first singer
         // to the list.
         ToSingerOfSong(0);
         ToSingerOfSong(1);
       },
       kAllSongsView, 0, ""},
      {"a module with its recommendation",
       [] {
         gnCurSongModuleID = 4;
         // The module is set just before the page is created, because a page that is destroyed
         // forgets it.
         SwitchView(kAllSongsView, {.beforeCreate = [](WindowRecord&) { gnModuleID = 4, gnModuleType = 1; }});
       },
       [] { ToSingerOfSong(0); }, kAllSongsView, -4, ""},
      {"a category of a theme",
       [] {
         gnCurSongModuleID = 2;
         SwitchView(kTypeSongView);
         Key('Y');
       },
       [] { ToSingerOfSong(0); }, kTypeSongView, 0, "Y"},
      {"the tiles of a theme", [] { OpenCustomThemePage(1); }, [&] { Tap(135 + 210, 400); }, kCustomThemeView,
       0, ""},
      {"the singers",
       [] {
         SwitchView(kSingerView, {.draw = 1});
         // A page of singers holds 25, so the second one starts at 25.
         PageForward();
       },
       [&] { Tap(120, 280); }, kSingerView, 25, ""},
      {"the singers behind their letter",
       [] {
         SwitchView(kSingerView, {.draw = 1});
         Key('L');
       },
       [&] { Tap(120, 280); }, kSingerView, 0, "L"},
      {"the singers, by way of another one",
       [] {
         SwitchView(kSingerView, {.draw = 1});
         PageForward();
       },
       [&] {
         Tap(120, 280);
         ToSingerOfSong(0);
       },
       kSingerView, 25, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Forget();
    c.open();
    const Stand before = Now();
    c.choose();
    ASSERT_EQ(gpCurClientView, &gClientView[kSingerSongView]);
    const Stand all = Now();
    EXPECT_EQ(all.typed, "");
    Key('Y');
    EXPECT_EQ(Now().typed, "Y");
    Back();  // the letter goes first
    EXPECT_EQ(Now(), all);
    Back();
    // The line, the number of songs and the keyboard must be those from before; only the position
    // is given by the case.
    EXPECT_EQ(Now(), (Stand{c.page, c.typed, before.line, before.songs, c.first, before.keyboard}));
    // With letters still typed, one more "back" widens the list and leaves the same keyboard open.
    if (!*c.typed) continue;
    Back();
    EXPECT_EQ(Now().keyboard, before.keyboard) << "the whole list";
  }
}

// On the page's keyboard and in the pop-up, which may be the only one that a page has.
TEST_F(WayBack, LettersStayWhatTheyWereTypedAs) {
  // Types the same Korean letter twice, first on the page's keyboard and then in the pop-up, and
  // expects the same line from both.
  SwitchView(kAllSongsView);
  KeyBoardHandleLBtnUp(kKorean);
  Key('Q');
  const Stand typed = Now();
  EXPECT_NE(typed.line.find("\xA4\xB2"), std::string::npos) << typed.line;
  // Opening the page anew drops the first letter, so the second way starts from the whole list.
  SwitchView(kAllSongsView);
  OpenTopMenu(kKoreanMenu);
  gpCurTopMenu->HandleLBtnUp(0x63000000 + ('Q' - 'A') * 0x100000);
  CloseTopMenu();
  gpCurClientView->Initialize();
  EXPECT_EQ(Now().line, typed.line);
  // The usual keyboard is open again, so this letter takes the place of the Korean one instead of
  // being added to it, and the language goes back to 0.
  Key('Y');  // no Korean one
  EXPECT_EQ(Now().typed, "Y");
  EXPECT_EQ(PageStack.nLanguageID, 0);
}

// The keys offer what a tap on them will list, also once the filter is gone.
TEST_F(WayBack, OffersTheLettersOfTheKeyboardsOwnLanguage) {
  SwitchView(kAllSongsView);
  KeyBoardHandleLBtnUp(kKorean);
  // Writes one sign for each key, so that the state of the whole keyboard can be compared at once.
  const auto usable = [] {
    std::string keys;
    for (const Hotspot& key : gInputSpellView.Hotspots()) keys += key.wState == kDisabled ? '-' : '+';
    return keys;
  };
  const std::string offered = usable();
  Key('Q');
  EXPECT_NE(usable(), offered);
  Back();
  EXPECT_EQ(usable(), offered);
}

// Whatever was typed on the page before.
TEST_F(WayBack, EachPageBeginsWithAllItsSongs) {
  // The count without any filter, to be compared after a letter has been typed on another page.
  SwitchView(kNewSongView);
  const int songs = gpCurClientView->lDBTotal;
  SwitchView(kAllSongsView);
  Key('Y');
  SwitchView(kNewSongView);
  EXPECT_EQ(gpCurClientView->lDBTotal, songs);

  ToSingerOfSong(0);
  const uint32_t first = gpCurClientView->Records<SongRecord>()[0].dwSongerID;
  Key('Y');
  // Changes the record in place, so that the first song seems to be by another singer. The same
  // page then opens for him and must show his songs without the letter Y.
  const_cast<SongRecord&>(gpCurClientView->Records<SongRecord>()[0]).dwSongerID = first + 1;
  ToSingerOfSong(0);
  EXPECT_EQ(Now().typed, "");
  EXPECT_EQ(gpCurClientView->Records<SongRecord>()[0].dwSongerID, first + 1);
}

// Letters of another script go with their keyboard, and what they have narrowed is whole again.
TEST_F(WayBack, TheListFollowsFromOneScriptToAnother) {
  // Narrows the list by a Korean letter, a Latin one and a language, once on the page of all songs
  // and once on a singer's, and then changes keyboards until the list is whole again.
  constexpr uint32_t kLetters = 0x71100001, kLanguages = 0x71100005, kJapaneseSongs = 0xf1105000;
  for (const bool ofSinger : {false, true}) {
    SwitchView(kAllSongsView);
    if (ofSinger) ToSingerOfSong(0);
    const Stand whole = Now();
    const std::pair<uint32_t, uint32_t> narrowed[] = {
        {kKorean, 0x63000000 + ('Q' - 'A') * 0x100000}, {kLetters, 0x66100000}, {kLanguages, kJapaneseSongs}};
    for (const auto& [tab, key] : narrowed) {
      KeyBoardHandleLBtnUp(tab);
      KeyBoardHandleLBtnUp(key);
      EXPECT_NE(Now().line, whole.line);
      // Going from the usual letters to themselves would be no change of script, so the way leads
      // over the Korean keyboard. A Korean letter is dropped by the step to the usual ones alone.
      if (tab != kKorean) KeyBoardHandleLBtnUp(kKorean);
      KeyBoardHandleLBtnUp(kLetters);
      EXPECT_EQ(Now(), whole);
    }
  }
}

// Its language is chosen for the keys that follow; without one the list is whole.
TEST_F(WayBack, IsNotBarredByAKeyboardThatWasOnlyOpened) {
  // No letter follows the change of keyboard, so there is nothing to take back, and a single
  // "back" has to leave the singer's page.
  SwitchView(kAllSongsView);
  ToSingerOfSong(0);
  KeyBoardHandleLBtnUp(kKorean);
  Back();
  EXPECT_EQ(gpCurClientView, &gClientView[kAllSongsView]);
}

}  // namespace
}  // namespace ktv::tests
