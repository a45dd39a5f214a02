// The first page: what the venue's answers make of it, and what a finger does to it.
#include "ui/home/first_page.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <ctime>
#include <map>
#include <mutex>

#include "ktv/actions.h"
#include "ktv/cloud/module_list.h"
#include "ktv/cloud/service_info.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/template.h"
#include "ui/home/first_page_tiles.h"
#include "ui/home/status_icons.h"
#include "ui/screen.h"
#include "ui/window/cover.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

// Tests add to this to let time pass without sleeping. It belongs to one thread, so other threads
// keep the real time.
static thread_local time_t secondsLater = 0;  // for whom that is so

// Takes the place of the C library's function within the test program. It has to ask the kernel
// through syscall, as a call to clock_gettime would come back here. Only the monotonic clock is
// moved, and only after a successful reading; a failure passes on the -1 of syscall, with errno
// set.
extern "C" int clock_gettime(clockid_t clock, timespec* now) noexcept {
  const long failed = syscall(SYS_clock_gettime, clock, now);
  if (!failed && clock == CLOCK_MONOTONIC) now->tv_sec += secondsLater;
  return int(failed);
}

namespace ktv {
namespace {

using namespace tests;

// ---- What the venue's answers make of it

template <typename Record>
std::string Reply(const std::vector<Record>& records) {
  // An answer is the number of records followed by their raw bytes, one after the other, so Record
  // must be a plain structure without pointers or strings of its own.
  return Number(int32_t(records.size())) +
         std::string(reinterpret_cast<const char*>(records.data()), records.size() * sizeof(Record));
}

// All modules share the same y and height, so tests place them by x alone. With several at 0 a
// module claims no pictures of its own.
MainPageModule Module(int id, int x, int several = 1, int width = 200) {
  MainPageModule module = {};
  module.nModuleID = id;
  module.nX = x;
  module.nY = 150;
  module.nWidth = width;
  module.nHeight = 200;
  module.nHasSubModule = several;
  return module;
}

SubModule PictureOf(int module, int id) {
  SubModule picture = {};
  picture.nModuleID = module;
  picture.nSubModuleID = id;
  return picture;
}

// Answers by the beginning of a question; anything else: nothing found.
class Tiles : public testing::Test, WithoutVenue {
 protected:
  Tiles() {
    // The address is that of the venue below, which as a member is already listening when this
    // body runs.
    UseQueryServers({"127.0.0.9"});
    gnThemeSelectID = 0;
    gnIsChangeSkin = 0;
    gDefaultTiles = {};
    gTemplateTiles = {};
    gOnlineModules = {};
  }
  ~Tiles() override {
    gnThemeSelectID = 0;
    gDefaultTiles = {};
    gTemplateTiles = {};
    gOnlineModules = {};
    gOnlineModulesUpdate = {};
  }

  // The keys are beginnings of questions, tried in sorted order, and the first that fits wins. A
  // short key therefore hides a longer one that starts with it: "GetNewSubModuleInfo" would answer
  // for every module.
  std::map<std::string, std::string> replies;
  std::map<std::string, int> asked;
  std::mutex lock;
  // Declared after the maps and the lock because its callback uses them: it is built after them
  // and gone before them.
  TcpPeer venue{[this](Connection& c) {
                  const std::string question = c.ReadUntil("\r\n\r\n");
                  std::lock_guard guard(lock);
                  for (const auto& [beginning, reply] : replies) {
                    if (!question.starts_with(beginning)) continue;
                    ++asked[beginning];
                    c.Write(reply);
                    return;
                  }
                  // Zero records, which is also how a module turns out to have no pictures.
                  c.Write(Number(0));
                },
                3233, "127.0.0.9"};

  static std::vector<int> PicturesOf(const PictureSet& set) {
    std::vector<int> ids;
    for (const TilePicture& picture : set.pictures) ids.push_back(picture.record.nSubModuleID);
    return ids;
  }
  // Fills both lists in step, so that the picture at an index belongs to the module at the same
  // index. All ids get the same position, which decides whose tiles take them in.
  static void Publish(OnlineModules& modules, std::vector<int> ids, int position) {
    modules = {};
    for (int id : ids) {
      OnlineSubModuleInfo module;
      module.nSubModuleID = id;
      module.nADPositionID = position;
      modules.list.push_back(module);
      PicturePtr picture(KRImageCreate());
      picture->mBitmap = NewPictureBitmap(4, 4);
      picture->mWidth = picture->mHeight = 4;
      modules.pictures.push_back(std::move(picture));
    }
  }
};

using Ids = std::vector<int>;

TEST_F(Tiles, OfOneModuleShareTheirPictures) {
  replies["GetMainPageModuleInfo"] =
      Reply<MainPageModule>({Module(7, 40), Module(8, 300), Module(7, 600), Module(9, 900, 0)});
  replies["GetNewSubModuleCnt"] = Number(3);
  // Module 8 gets no such reply, so it is told that there are none although it claims to have
  // some.
  replies["GetNewSubModuleInfoFromModuleID ModuleID:7"] =
      Reply<SubModule>({PictureOf(7, 71), PictureOf(7, 72)});
  // With gnThemeSelectID at 0 the tiles in use are gDefaultTiles; the template test below sets 3
  // and finds them in gTemplateTiles.
  TilesInUse() = FetchTiles();
  ASSERT_EQ(gDefaultTiles.tiles.size(), 4u);
  ASSERT_EQ(gDefaultTiles.sets.size(), 1u) << "module 8 has no pictures after all";
  // Two tiles show module 7, but its pictures are asked for once and shared through a single set.
  EXPECT_EQ(asked["GetNewSubModuleInfoFromModuleID ModuleID:7"], 1);
  EXPECT_EQ(gDefaultTiles.sets[0].tiles.size(), 2u);
  // In the order of the tiles: both tiles of module 7 point to set 0, while modules 8 and 9 have
  // none.
  const int sets[] = {0, -1, 0, -1};
  for (int n = 0; n < 4; ++n) EXPECT_EQ(gDefaultTiles.tiles[n].set, sets[n]) << n;
}

TEST_F(Tiles, TakeInWhatIsPublishedOnLineOnceOnly) {
  replies["GetMainPageModuleInfo"] = Reply<MainPageModule>({Module(7, 40)});
  replies["GetNewSubModuleCnt"] = Number(1);
  replies["GetNewSubModuleInfo"] = Reply<SubModule>({PictureOf(7, 71)});
  // Ties module 7 to position 5, the one under which 901 and 902 are published.
  replies["GetNewADPositionIDFromModuleID"] = Number(5);
  Publish(gOnlineModules, {901, 902}, 5);
  TilesInUse() = FetchTiles();
  PictureSet& set = gDefaultTiles.sets.at(0);
  EXPECT_EQ(PicturesOf(set), (Ids{901, 902, 71}));
  // Picture 902 is the second one published and has onlineIndex 2, so that index counts from one.
  EXPECT_EQ(set.pictures[1].onlineIndex, 2);

  // Index 2 is picture 71. When 901 goes, 71 moves down to index 1 and current has to move with
  // it, or the tile would jump to another picture.
  set.current = 2;
  Publish(gOnlineModulesUpdate, {902}, 5);
  UpdateOnlineModuleListInfo();
  EXPECT_EQ(PicturesOf(set), (Ids{902, 71}));
  EXPECT_EQ(set.current, 1) << "the tile still shows that one";
  // The update is used up once it has been taken in.
  EXPECT_TRUE(gOnlineModulesUpdate.list.empty());

  Publish(gOnlineModulesUpdate, {903}, 6);
  UpdateOnlineModuleListInfo();
  EXPECT_EQ(PicturesOf(set), (Ids{71})) << "published for another place";
  EXPECT_EQ(set.current, 0);
}

TEST_F(Tiles, OfATemplateTakeInTheDefaultOnesFromTheSamePlace) {
  replies["GetMainPageModuleInfo"] = Reply<MainPageModule>({Module(7, 40), Module(8, 300)});
  replies["GetNewSubModuleCnt"] = Number(2);
  replies["GetNewSubModuleInfoFromModuleID ModuleID:7"] = Reply<SubModule>({PictureOf(7, 71)});
  replies["GetNewSubModuleInfoFromModuleID ModuleID:8"] = Reply<SubModule>({PictureOf(8, 81)});
  // Fetches the default tiles while gnThemeSelectID is still 0; the template's tiles are matched
  // against these, so it has to come first.
  KRSetMainModuleInfo();
  // The space at the end keeps this key from also answering for a template such as 30.
  replies["GetSelectedTemplateMainPageModuleInfo TemplateID:3 "] =
      Reply<MainPageModule>({Module(17, 40), Module(18, 301)});
  replies["GetSelectedTemplateNewSubModuleCnt"] = Number(2);
  replies["GetSelectedTemplateNewSubModuleInfoFromModuleID ModuleID:17"] =
      Reply<SubModule>({PictureOf(17, 171)});
  replies["GetSelectedTemplateNewSubModuleInfoFromModuleID ModuleID:18"] =
      Reply<SubModule>({PictureOf(18, 181)});
  gnThemeSelectID = 3;
  TilesInUse() = FetchTiles();
  ASSERT_EQ(gTemplateTiles.sets.size(), 2u);
  // Module 17 lies at x 40 like the default module 7 and adds 71 after its own picture. Module 18
  // lies at 301, not 300, and gets nothing from module 8.
  EXPECT_EQ(PicturesOf(gTemplateTiles.sets[0]), (Ids{171, 71}));
  EXPECT_EQ(PicturesOf(gTemplateTiles.sets[1]), (Ids{181})) << "one pixel beside it";
  // Stands for a picture that has been loaded. A second update must neither add 71 again nor
  // replace the entry, which would lose the picture.
  gTemplateTiles.sets[0].pictures[1].picture.reset(KRImageCreate());
  UpdateOnlineModuleListInfo();
  EXPECT_EQ(PicturesOf(gTemplateTiles.sets[0]), (Ids{171, 71})) << "not twice";
  EXPECT_TRUE(gTemplateTiles.sets[0].pictures[1].picture) << "it is loaded with the template alone";
}

TEST_F(Tiles, OnTheScreenTurnTheirPicturesOneAfterTheOther) {
  // With the strip at 0, the tile at 1500 is off the screen, and the one at x 0 is not turned
  // either. That leaves the first two, A and B.
  for (int x : {40, 300, 1500, 0}) {
    PictureSet set;
    set.tiles.push_back({x, 150, 200, 200});
    for (int n = 0; n < 2; ++n) set.pictures.emplace_back();
    gDefaultTiles.sets.push_back(std::move(set));
  }
  gnKaraokOffset = 0;
  std::string turned;
  for (int n = 0; n < 4; ++n) {
    std::vector<int> before;
    for (const PictureSet& set : gDefaultTiles.sets) before.push_back(set.current);
    EXPECT_TRUE(TurnNextPicture(gDefaultTiles));
    for (int i = 0; i < 4; ++i) {
      // Each set has two pictures, so a turn always changes current; the letter records which set
      // it was.
      if (gDefaultTiles.sets[i].current != before[i]) turned += char('A' + i);
    }
  }
  EXPECT_EQ(turned, "ABAB");
  // Now none of the tiles is in sight, so there is nothing to turn.
  gnKaraokOffset = 5000;
  EXPECT_FALSE(TurnNextPicture(gDefaultTiles));
  gnKaraokOffset = 0;
}

// ---- What a finger does, with the demo venue's tiles: two pages of them

int opened;

void CreatePage(WindowRecord& view) {
  ++opened;
  // Replaces all hooks of the page, so nothing else of it runs, but keeps Create so that the next
  // opening is counted as well.
  view.on = {.Create = CreatePage};
}

class FirstPage : public Panel {
 protected:
  FirstPage() {
    LoadPictures();
    gpVersionPath.Set("modules");
    GetBGFile();
    for (int page : {kSingerView, kAllSongsView, kNewSongView, CLIENTVIEW_TOPLIB})
      gClientView[page].on.Create = CreatePage;
    InitMainView(0);
    SwitchView(kMainView);
    // Reset last, so that only what the test itself opens is counted.
    opened = 0;
  }
  ~FirstPage() override { StopFirstPageEffects(); }

  uint32_t OpenPage() { return ModuleOf(gpCurClientView); }
};

TEST_F(FirstPage, GoesToTheNextPageWhenItIsPushed) {
  EXPECT_EQ(gnMaxOffset, 1280);
  // One point on a tile and one on the background beside it. They must differ in colour, or
  // finding the tile's colour again at 170 would prove nothing.
  const uint32_t songs = See().At(470, 250), background = See().At(450, 250);
  EXPECT_NE(songs, background);
  Press(900, 300);
  Move(600, 300);
  EXPECT_EQ(gnKaraokOffset, 300) << "it follows the finger";
  EXPECT_EQ(See().At(170, 250), songs);
  Release(600, 300);
  DrawAll();
  // 300 of 1280 pixels are enough to go on to the next page; DrawAll lets the movement run out.
  EXPECT_EQ(gnKaraokOffset, 1280);
  Drag(300, 300, 500, 300);
  DrawAll();
  EXPECT_EQ(gnKaraokOffset, 0);
  EXPECT_EQ(See().At(470, 250), songs);
  EXPECT_EQ(opened, 0);
}

TEST_F(FirstPage, SpringsBackFromItsEnds) {
  Press(300, 300);
  // Pulls 390 pixels in all, far more than the 100 that the strip gives way.
  for (int x = 310; x < 700; x += 10) Move(x, 300);
  EXPECT_EQ(gnKaraokOffset, -100) << "pulled as far as it goes";
  Release(700, 300);
  // There is no DrawAll before this: the strip is back by the time Release returns.
  EXPECT_EQ(gnKaraokOffset, 0);
}

TEST_F(FirstPage, EndsADragThatAMessageHasInterruptedOnceItHasGone) {
  Press(900, 300);
  Move(600, 300);
  KRMessageBox("登录成功!", kSuccess);
  ASSERT_EQ(gTopMenuID, kMessageBoxPopUp);
  // The message receives this release, so the page never learns that the finger has gone.
  Release(600, 300);
  EXPECT_EQ(gnKaraokOffset, 300) << "nothing moves below the message";
  Tap(20, 500);
  ASSERT_EQ(gTopMenuID, 0u);
  DrawAll();
  // The same 300 pixels turn the page in the first test, where the release does reach it. Here the
  // strip goes back instead.
  EXPECT_EQ(gnKaraokOffset, 0) << "nobody has pushed it further";
  EXPECT_EQ(opened, 0);
}

TEST_F(FirstPage, TurnsToTheNextEdgeWhateverIsTappedMeanwhile) {
  // The last page now starts 320 pixels after 1280. Dragged back from 1600, the strip has to stop
  // at the page edge at 1280 and not a full screen further back.
  const int end = gnMaxOffset.exchange(1600);  // the last page is not full
  gnKaraokOffset = 1600;
  Drag(300, 300, 400, 300);
  ASSERT_TRUE(SomethingMoves());
  Tap(600, 250);
  DrawAll();
  EXPECT_EQ(gnKaraokOffset, 1280);
  EXPECT_EQ(gCurrentViewID, kMainPage);
  gnMaxOffset = end;
}

TEST_F(FirstPage, FliesOnUntilAFingerCatchesIt) {
  // With this set the strip flies on and rests wherever it runs out, here between the two pages,
  // instead of at a page edge.
  gnMainPageMoveStat = 1;
  Drag(900, 300, 300, 300, 20);
  const int before = gnKaraokOffset;
  DrawAll();
  EXPECT_GT(gnKaraokOffset, before + 100);
  EXPECT_LT(gnKaraokOffset, 1280);
  Drag(300, 300, 600, 300, 20);
  // Read before the tap, which must keep the strip at this very place and must not open the tile
  // below.
  const int caught = gnKaraokOffset;
  ASSERT_TRUE(SomethingMoves());
  Tap(600, 250);  // before the draw thread has woken
  DrawAll();
  EXPECT_EQ(gnKaraokOffset, caught);
  EXPECT_EQ(gCurrentViewID, kMainPage) << "the finger meant the strip";
  gnMainPageMoveStat = 0;
}

TEST_F(FirstPage, OpensWhatIsTapped) {
  Tap(600, 250);
  EXPECT_EQ(OpenPage(), 0x19200000u) << "songs by name";
  EXPECT_EQ(gnModuleID, 102);
  EXPECT_EQ(gnCurrentModuleID, 102);
  SwitchView(kMainView);
  // The same point of the screen is now 600 + 1280 = 1880 on the strip.
  gnKaraokOffset = 1280;
  Tap(600, 250);
  EXPECT_EQ(opened, 1) << "below the finger is a tile of the second page";
  EXPECT_EQ(OpenPage(), kMedleyPage);
}

TEST_F(FirstPage, TurnsTheLargeTileByItsArrows) {
  PictureSet& set = gDefaultTiles.sets.at(0);
  const int last = int(set.pictures.size()) - 1;
  // At least three pictures are needed: with two, a step forward and a step back would lead to the
  // same one.
  ASSERT_GT(last, 1);
  Tap(415, 366);
  EXPECT_EQ(set.current, 1);
  Tap(65, 366);
  // The first tap goes from 1 back to 0, this one from 0 round to the last.
  Tap(65, 366);
  EXPECT_EQ(set.current, last) << "round and round";
  EXPECT_EQ(opened, 0);
  WindowRecord& page = *gpCurClientView;
  // CountsAt holds for the arrows only, where quick taps in a row are meant; elsewhere on the tile
  // it is false.
  EXPECT_TRUE(page.on.CountsAt(page, 415, 366)) << "each tap, however quick";
  EXPECT_FALSE(page.on.CountsAt(page, 240, 300));
  set.current = 1;
  Tap(240, 300);
  EXPECT_EQ(OpenPage(), 0x50000000u) << "what the picture shows: charts";
}

TEST_F(FirstPage, RefusesOnAClientBoxWhatOnlyTheMainBoxHas) {
  gBoxType = kClientBox;
  gnKaraokOffset = 1280;
  // Cleared so that a counted visit would show; the refusal has to come before the visit is noted.
  gnCurrentModuleID = 0;
  Tap(1900 - 1280, 250);  // medley
  EXPECT_EQ(gnCurrentModuleID, 0) << "no visit";
  gBoxType = kMainBox;
}

TEST_F(FirstPage, StaysBelowTheIdlePanelsVideoWhenAPhoneSendsSomething) {
  // Static, so that the hook below can count without a capture, and set to 0 because a static
  // keeps its value when the test is repeated.
  static int shown;
  shown = 0;
  const auto show = gpCurClientView->on.Show;
  gpCurClientView->on.Show = [](WindowRecord&, Hotspot*, int32_t) { ++shown; };
  gnDouble = kFullScreenVideo;
  UpdateMessageCount();
  EXPECT_EQ(shown, 0);
  gnDouble = 0;
  UpdateMessageCount();
  EXPECT_EQ(shown, 1);
  gpCurClientView->on.Show = show;
}

// The clock is moved instead of waiting. Without the cloud even three hours bring no weather. Once
// it is there, a return after 30 seconds is too early to ask again; 60 more make 90, and the
// weather comes.
TEST_F(FirstPage, HasTheWeatherWithinAMinuteOfALateCloud) {
  constexpr int kMinute = 60, kLong = 3 * 3600;
  const auto returnToPage = [](int seconds) {
    secondsLater += seconds;
    SwitchView(kMainView);
    // The test plays the message thread here: it takes the waiting action and does what belongs to
    // it.
    if (WaitForAction(0) == kWeatherIsDrawn) GetWeatherInfo();
  };
  const auto hasWeather = [this] {
    constexpr int kOnSign = 1130, kBesideIt = 1120, kY = 110;
    const Seen page = See("weather");
    const auto blue = [&page](int x) { return int(page.At(x, kY) & 0xFF); };
    // Compares a point on the weather sign with one ten pixels beside it, so that the background's
    // own blue does not count.
    return blue(kOnSign) > blue(kBesideIt) + 50;
  };
  const QueryServerInfo cloud = QueryServer("10.10.1.1");
  SetQueryCloudKtvSongServer(&cloud, 0);
  gpWeather = nullptr;
  InitMainView(0);
  returnToPage(kLong);
  EXPECT_FALSE(hasWeather());
  SetQueryCloudKtvSongServer(&cloud, 1);
  returnToPage(kMinute / 2);
  returnToPage(0);
  EXPECT_FALSE(hasWeather()) << "it is not asked at each tap";
  returnToPage(kMinute);
  returnToPage(0);
  EXPECT_TRUE(hasWeather());
  // The shift would otherwise stay with this thread and reach the tests that follow.
  secondsLater = 0;
}

}  // namespace
}  // namespace ktv
