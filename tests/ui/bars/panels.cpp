// The bars around the page: which buttons a guest finds while this or that plays, what a tap does, and the
// sections that the venue offers.
#include "ui/bars/panels.h"

#include <map>
#include <sstream>

#include "ktv/cloud/business_settings.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"
#include "ktv/score_state.h"
#include "ktv/template.h"
#include "ui/bars/labels.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/playback_bar.h"
#include "ui/bars/right_top_panel.h"
#include "ui/keyboards/greeting_box.h"
#include "ui/keyboards/handwriting.h"
#include "ui/lists/navigation_bar.h"
#include "ui/screen.h"
#include "ui/window/pictures.h"
#include "widget/krdc.h"
#include "widget/texts.h"

namespace ktv {
namespace {

using namespace tests;

// A song plays, with its voice off, in a room that can record.
void PlaySong() {
  // These are process-wide globals, so the fixture sets them before each of its tests and again
  // after it. AudioChannel 1 and VideoStatus 1 make the bar show band and pause; 0 and 2 turn
  // these into voice and play.
  gBoxType = kMainBox;
  strcpy(gszRecordSvrIP, "10.10.1.1");
  info.VideoStatus = 1;
  info.Mute = 0;
  info.AudioChannel = 1;
  SayWhatOpens(VIDEO_SONG);
  gIsScoreThread = gnSoundEffect = 0;
  KRSetBroadcastStatus(0);
  EndPiece(PieceEnd::kByGuest);
}

class Bars : public Panel {
 protected:
  Bars() {
    UseVenue();
    Set2DIsDisplay();
    gpVersionPath.Set("modules");
    PlaySong();
  }
  ~Bars() override {
    PlaySong();
    // The panels are globals too. Emptying them drops the buttons and handlers that a test has put
    // in, which the next one would otherwise find.
    for (WindowRecord* panel : {&gLeftTopPanel, &gRightTopPanel, &gBottomPanel, &gGreetingTopPanel})
      *panel = {};
  }
};

// ---- The playback bar

constexpr std::pair<uint32_t, const char*> kNames[] = {
    {BOTTOMPANEL_SCOREON, "score"},   {BOTTOMPANEL_SCOREOFF, "noscore"}, {BOTTOMPANEL_RECORD, "record"},
    {BOTTOMPANEL_STOPRECORD, "stop"}, {BOTTOMPANEL_LIGHT, "light"},      {BOTTOMPANEL_NEXT, "next"},
    {BOTTOMPANEL_PAUSE, "pause"},     {BOTTOMPANEL_PLAY, "play"},        {BOTTOMPANEL_REPLAY, "again"},
    {BOTTOMPANEL_VOCAL, "voice"},     {BOTTOMPANEL_ACCOMPANY, "band"},   {BOTTOMPANEL_GUIDE, "guide"},
    {BOTTOMPANEL_SOUND, "sound"},     {BOTTOMPANEL_MUTED, "muted"},      {BOTTOMPANEL_TIAOYIN, "tune"},
    {BOTTOMPANEL_WAITER, "staff"},    {BOTTOMPANEL_SELECTED, "list"},    {BOTTOMPANEL_PHONE, "phone"},
};

// The buttons that the guest sees; those that do nothing in brackets.
std::string Buttons() {
  // The text follows the order of kNames, not the places on the screen. A button that is missing
  // and one that is there without kLive look the same: both are left out.
  std::string text;
  for (auto [id, name] : kNames) {
    const Hotspot* button = gBottomPanel.Find(id);
    if (!button || !(button->wFlags & kLive)) continue;
    text += (text.empty() ? "" : " ") + (button->wState == kDisabled ? "(" + std::string(name) + ")" : name);
  }
  return text;
}

TEST_F(Bars, PlaybackBarOffersWhatCanBeDone) {
  struct Case {
    const char* state;
    void (*enter)();
    const char* buttons;
  };
  // Each row starts from PlaySong and changes only what its name tells. Where a song is scored,
  // the result of AskToRecord serves as the scoring flag, so a zero from it would show as score
  // instead of noscore.
  const Case kCases[] = {
      {"song", [] {}, "score record light next pause again band sound tune staff list phone"},
      {"voice on", [] { info.AudioChannel = 0; },
       "score record light next pause again voice sound tune staff list phone"},
      {"paused and muted", [] { info.VideoStatus = 2, info.Mute = 1; },
       "score record light next play again (band) (muted) tune staff list phone"},
      {"scored and recorded", [] { gIsScoreThread = AskToRecord(); },
       "noscore stop light next pause again band sound tune staff list phone"},
      {"no record server", [] { gszRecordSvrIP[0] = 0; },
       "score (record) light next pause again band sound tune staff list phone"},
      {"sound file", [] { SayWhatOpens(VIDEO_MP3); },
       "score light next pause again (band) sound tune staff list phone"},
      {"hall broadcast", [] { KRSetBroadcastStatus(1); },
       "score (record) (stop) light next (pause) (again) (band) sound tune staff list phone"},
      {"recording plays", [] { BeginPlayback({}, {}); },
       "score record light next (pause) (again) (band) (sound) tune staff list phone"},
      {"client box", [] { gBoxType = kClientBox; },
       "(score) (noscore) (record) light next pause again band sound tune staff list phone"},
      {"client box, its main box relays a match", [] { gBoxType = kClientBox, FollowMainBox(VIDEO_NONE); },
       "(score) (noscore) light next (pause) (again) (band) sound tune staff list phone"},
      {"client box, a phone's video", [] { gBoxType = kClientBox, FollowMainBox(SONGPLAY_MAKEMV); },
       "(score) (noscore) light next pause (again) (band) sound tune staff list phone"},
      {"sound effects", [] { gnSoundEffect = 1; },
       "record next pause again band sound tune staff list phone"},
  };
  BottomPanelCreate();
  for (const Case& c : kCases) {
    // The reset comes first, or a row would inherit the client box or the broadcast of an earlier
    // one. Draw follows the change because it settles the flags and states that Buttons reads.
    PlaySong();
    c.enter();
    gBottomPanel.Draw();
    EXPECT_EQ(Buttons(), c.buttons) << c.state;
    gBottomPanel.Show();
    See((std::string("bar ") + c.state).c_str());
  }
  EXPECT_EQ(gBottomPanel.Find(BOTTOMPANEL_NEXT)->rcHotspot.left, 259);
  EXPECT_EQ(gBottomPanel.Find(BOTTOMPANEL_WAITER)->rcHotspot.right, 1033);
}

TEST_F(Bars, TheClimaxIsOfferedWhileTheSongIsInItsPlace) {
  constexpr int kUsable = 0, kNotUsable = 3;
  SayPlace(PLAYING_SONG);
  RightTopPanelCreate();
  hKtvVideo.Put(std::make_shared<KtvVideo>(kMainDecoder));
  gRightTopPanel.Draw();
  EXPECT_EQ(SONGCLIMAXBT_Status, kUsable);
  // The place stays PLAYING_SONG, so this shows that the climax also needs a video in hKtvVideo.
  hKtvVideo.Take();  // for a phone's video, which leaves the kinds as they are
  gRightTopPanel.Draw();
  EXPECT_EQ(SONGCLIMAXBT_Status, kNotUsable);
  SayPlace(PLAYING_NONE);
}

TEST_F(Bars, ATopButtonIsDrawnWholeBelowAPopUp) {
  SayPlace(PLAYING_SONG);
  RightTopPanelCreate();
  hKtvVideo.Put(std::make_shared<KtvVideo>(kMainDecoder));
  RefreshPanel(gRightTopPanel);
  const KRRect climax = gRightTopPanel.Find(kClimaxButton)->rcHotspot;
  // Hotspots count from the panel's own corner, and this panel begins at 990 on the screen. The
  // two points lie 3 pixels inside the button's top and bottom edges.
  const int x = 990 + (climax.left + climax.right) / 2, upper = climax.top + 3, lower = climax.bottom - 3;
  const uint32_t usable = See().At(x, lower);
  hKtvVideo.Take();  // the song ends
  gTopMenu[0].rcWindow = {300, 300, 900, 500};
  gpCurTopMenu = &gTopMenu[0];
  RefreshPanel(gRightTopPanel);
  EXPECT_NE(See("climax below a pop-up").At(x, lower), usable);
  // A button redrawn only in part would keep its old look at one of the two points.
  EXPECT_EQ(See().At(x, lower), See().At(x, upper));
  gpCurTopMenu = nullptr;
  gTopMenu[0].rcWindow = {};
  SayPlace(PLAYING_NONE);
}

TEST_F(Bars, PressedButtonAnswersAtOnceAndActsOnce) {
  static std::vector<uint32_t> commands;
  commands.clear();
  BottomPanelCreate();
  gBottomPanel.on.HandleLBtnUp = [](WindowRecord& bar, uint32_t id) {
    commands.push_back(id);
    // From here on the bar has no hotspots, so whoever called the handler must not touch the
    // pressed button after it returns.
    bar.pHotspot.reset();  // a command may load the skin anew
    return 1;
  };
  gBottomPanel.Draw();
  gBottomPanel.Show();
  const KRRect next = gBottomPanel.Find(BOTTOMPANEL_NEXT)->rcHotspot;
  const int x = next.left + 8, y = 610 + next.bottom - 8;
  const uint32_t atRest = See().At(x, y);
  Press(x, y);
  EXPECT_NE(See("pressed").At(x, y), atRest);
  Move(600, 300);
  Release(600, 300);  // the guest has thought better of it
  EXPECT_EQ(See().At(x, y), atRest);
  Press(x, y);
  ResetCurLButtonDownView();  // a message takes his finger
  EXPECT_EQ(See().At(x, y), atRest);
  EXPECT_TRUE(commands.empty());
  Press(x, y);
  // The redraw between press and release must neither lose the press nor send it twice: exactly
  // one command is in the list afterwards.
  RefreshPanel(gBottomPanel);  // a song begins under his finger
  Release(x, y);
  EXPECT_EQ(commands, std::vector<uint32_t>{BOTTOMPANEL_NEXT});

  RightTopPanelCreate();
  gRightTopPanel.on.HandleLBtnUp = gBottomPanel.on.HandleLBtnUp;
  gRightTopPanel.Draw();
  const KRRect search = gRightTopPanel.Find(kSearchButton)->rcHotspot;
  Press(990 + search.left + 8, search.top + 8);
  RefreshPanel(gRightTopPanel);
  Release(990 + search.left + 8, search.top + 8);
  EXPECT_EQ(commands.back(), uint32_t(kSearchButton));
}

TEST_F(Bars, KeysReachTheButtonThatIsThere) {
  static std::vector<uint32_t> commands;
  commands.clear();
  BottomPanelCreate();
  gBottomPanel.on.HandleLBtnUp = [](WindowRecord&, uint32_t id) {
    commands.push_back(id);
    return 1;
  };
  constexpr int kPauseKey = 187, kUnknown = 99;
  // With VideoStatus 2 the bar offers play in the place of pause, so the pause key has to send
  // BOTTOMPANEL_PLAY, the only command in the list at the end.
  info.VideoStatus = 2;
  gBottomPanel.Draw();
  EXPECT_EQ(gBottomPanel.Press(kPauseKey), 1);
  EXPECT_EQ(gBottomPanel.Press(kUnknown), 0);
  KRSetBroadcastStatus(1);
  gBottomPanel.Draw();
  EXPECT_EQ(gBottomPanel.Press(kPauseKey), 1) << "the key is the bar's, though the button does nothing";
  gBoxType = kClientBox;
  // The bar is not drawn again after the change of gBoxType, so Press itself has to take account
  // of it. The answer is 0, as for an unknown key.
  EXPECT_EQ(gBottomPanel.Press(kPauseKey), 0);
  EXPECT_EQ(commands, std::vector<uint32_t>{BOTTOMPANEL_PLAY});
}

TEST_F(Bars, TheBarKeepsItsButtonsWhenNoNewOnesCome) {
  BottomPanelCreate();
  // The path and the query server now lead nowhere, so the second creation gets no new buttons and
  // must leave the first ones standing.
  gpVersionPath.Set("nowhere");
  UseQueryServers({"127.0.0.77"});
  BottomPanelCreate();
  EXPECT_TRUE(gBottomPanel.Find(BOTTOMPANEL_NEXT));
}

TEST_F(Bars, ButtonsTakeFixedPlacesAndCaptions) {
  const Hotspot& again = AddButton(gBottomPanel, BOTTOMPANEL_REPLAY, {0, 0, 60, 120});
  // The table holds its captions as heap strings, so the old one is freed as the new one goes in.
  // This comes before BottomPanelInitHotspotWord, which draws the captions into the button's
  // picture.
  free(std::exchange(gczInfo[79], strdup("重唱一遍")));
  BottomPanelInitHotspotWord();
  int white = 0;
  // The picture holds two frames of 120 rows, one above the other; the offset of 120 looks at the
  // second. More than 20 of the 800 points searched must be white, whatever their top byte.
  for (int x = 10; x < 50; ++x)
    for (int y = 96; y < 116; ++y)
      white += (*PixelsOf(again.hBitmap.get(), x, 120 + y) & 0xffffff) == 0xffffff;
  EXPECT_GT(white, 20) << "in the pressed frame too";
  BottomPanelUpdateHotSpotPositon();
  EXPECT_EQ(again.rcHotspot.right, 280 + 60);
}

// ---- Sections

std::string Names(const LabelList& labels) {
  std::string text;
  for (const Label& label : *labels)
    text += std::string(label.Name()) + std::to_string(label.modules.size()) + " ";
  return text;
}

TEST_F(Bars, SectionsAreThoseOfTheVenueAndOfTheBox) {
  gnInputType = 1;
  UseLocalServices({{18, 0}, {16, 1}});  // no taxis
  strcpy(gDamSongSrvIp, "10.10.1.7");
  LoadLabels();
  EXPECT_EQ(Names(ActiveLabels()), "点歌15 服务11 电影0 活动0 直播0 录音0 精密评分0 ");
  // LoadLabels is not called again: ActiveLabels itself has to follow the new services, and 服务
  // goes from eleven modules to ten.
  UseLocalServices({{16, 0}});  // the venue has said so late
  EXPECT_EQ(Names(ActiveLabels()), "点歌15 服务10 电影0 活动0 直播0 录音0 精密评分0 ");

  // gDamSongSrvIp is still set, so the missing 精密评分 comes from the settings changed here. Sections
  // whose modules all lack pictures stay, with a count of 0.
  gnInputType = 2;
  gBoxType = kClientBox;
  gpVersionPath.Set("nowhere");  // modules without a picture are left out
  LoadLabels();
  EXPECT_EQ(Names(ActiveLabels()), "点歌0 服务0 电影0 活动0 录音0 ");
  gpLocalServiceConfigInfo.clear();
  gDamSongSrvIp[0] = 0;
}

TEST_F(Bars, TopBarMarksTheSectionAndOffersTheWayBack) {
  gnInputType = 2;
  LoadPictures();
  LeftTopPanelCreate();
  auto isSeen = [](uint32_t id) {
    const Hotspot* button = gLeftTopPanel.Find(id);
    return button && button->wFlags & kLive;
  };
  const Hotspot *first = gLeftTopPanel.Find(kFirstTab), *second = gLeftTopPanel.Find(kFirstTab + 1);
  ASSERT_TRUE(first && second);
  EXPECT_EQ(first->rcHotspot.left, 300);
  // A name of two characters has four bytes of 12 pixels each, and 36 are added: 300 + 48 + 36 =
  // 384.
  EXPECT_EQ(first->rcHotspot.right, 300 + 12 * 4 + 36);
  EXPECT_GE(second->rcHotspot.left, first->rcHotspot.right);

  gpCurClientView = &gClientView[kMainView];
  gpCurClientView->dwModuleID = 0x10100000;
  gnCurLable = 0;
  UpdateLeftTopSurface();
  // The mark of the current section is 0x91000201 plus gnCurLable: 0 shows 0x91000201 here, and 2
  // shows 0x91000203 further down, with the first two hidden.
  EXPECT_TRUE(isSeen(kLogoButton) && isSeen(0x91000201) && !isSeen(kBackButton) && !isSeen(0x91000302));
  gLeftTopPanel.Show();
  See("top bar");

  gpCurClientView->dwModuleID = 0x19200000;
  gnCurLable = 2;
  UpdateLeftTopSurface("全部歌曲列表第一页");
  EXPECT_TRUE(isSeen(kBackButton) && isSeen(0x91000302) && !isSeen(kLogoButton));
  EXPECT_TRUE(!isSeen(0x91000201) && !isSeen(0x91000202) && isSeen(0x91000203));
  gLeftTopPanel.Show();
  See("top bar on a list");

  BottomPanelHandleLBtnUp(gBottomPanel, BOTTOMPANEL_PHONE);  // a page of no section
  EXPECT_TRUE(isSeen(kBackButton) && !isSeen(0x91000302));
}

TEST_F(Bars, AllTabsHaveRoomBeforeTheKeysOnTheRight) {
  gnInputType = 1;
  gnDrinkUiType = 2;
  strcpy(gDamSongSrvIp, "10.10.1.7");
  LoadPictures();
  for (const char* points : {"narrow", "wide"}) {
    LeftTopPanelCreate();
    ASSERT_EQ(ActiveLabels()->size(), 8u);
    for (uint32_t tab = 0; tab < 8; ++tab) {
      const Hotspot* button = gLeftTopPanel.Find(kFirstTab + tab);
      ASSERT_TRUE(button) << points;
      EXPECT_GE(button->rcHotspot.right - button->rcHotspot.left, 30) << points << tab;
    }
    for (const Hotspot& button : gLeftTopPanel.Hotspots())
      EXPECT_LE(button.rcHotspot.right, 990) << points << button.dwID;
    See((std::string("top bar with many tabs and points that are ") + points).c_str());
    // The first round runs with the pictures as loaded and the second with the two exchanged; the
    // second swap puts them back.
    std::swap(gpPngPic[2], gpPngPic[3]);
  }
  gnDrinkUiType = 0;
  gDamSongSrvIp[0] = 0;
}

// ---- Texts

TEST_F(Bars, GreetingBoxFindsTheCaretUnderTheFinger) {
  ASSERT_TRUE(GreetingTopPanelCreate());
  gpGreetingTopPanel = &gGreetingTopPanel;
  WindowRecord& box = gGreetingTopPanel;
  struct Case {
    std::string text;
    int x, caret;
  };
  // Carets count bytes, and a Chinese character has two: x 70 gives 2, after the first character,
  // and x 90 gives 4. At x 10 and at x 400 the caret goes to the end of the text. The 150 letters
  // are cut to 144, so their end is 144.
  const Case kCases[] = {
      {"", 40, 0},         {"0123456789", 70, 2}, {"0123456789", 10, 10},           {"生日快乐", 70, 2},
      {"生日快乐", 90, 4}, {"生日快乐", 400, 8},  {std::string(150, 'a'), 10, 144},
  };
  for (const Case& c : kCases) {
    box.Initialize(intptr_t(c.text.c_str()));
    box.Draw();
    Tap(box.rcWindow.left + c.x, box.rcWindow.top + 40);
    EXPECT_EQ(gnSearchNum, c.caret) << c.text << " " << c.x;
  }
  const std::string half = std::string(143, 'a') + "\xC9\xFA";
  box.Initialize(intptr_t(half.c_str()));
  // 143 letters and a two-byte character are 145 bytes; ending the text at 144 leaves only the
  // character's first byte. Draw has to take this half off, which brings the length to 143.
  box.czNavigation[144] = 0;
  box.Draw();
  EXPECT_EQ(strlen(box.czNavigation), 143u);

  box.Initialize(
      intptr_t("祝大家玩得开心，今晚的歌都算我的！祝大家玩得开心，今晚的歌都算我的！祝大家玩得开心"));
  box.Draw();
  box.Show(nullptr, kShowWhole);
  See("greeting");
  box.Destroy();
}

TEST_F(Bars, NavigationBarKeepsTheEndOfALongPath) {
  NavigationViewLoadNew();
  auto shown = [](const std::string& text) {
    gNavigationView.Initialize(intptr_t(text.c_str()), 1);
    return std::string(gNavigationView.czNavigation);
  };
  EXPECT_EQ(shown("歌曲>国语"), "歌曲>国语");
  EXPECT_EQ(shown("首页>歌曲>国语歌曲>男歌手>流行歌曲>拼音ABC>三个字"), "...>男歌手>流行歌曲>拼音ABC>三个字");
  // With separators, as above, whole parts are dropped from the front; without them the cut falls
  // between characters. The leading a shifts every character to an odd offset, so a cut at an even
  // one would split it. What is kept here is 30 bytes, starting with a whole 歌.
  EXPECT_EQ(shown("a首页歌曲国语歌曲男歌手流行歌曲拼音检索三个字的歌"), "...歌手流行歌曲拼音检索三个字的歌");
  // Zero instead of a text is allowed: it gives 0 and must wipe the text of the call before.
  EXPECT_EQ(gNavigationView.Initialize(0), 0);
  EXPECT_STREQ(gNavigationView.czNavigation, "");
}

// ---- What changes elsewhere

}  // namespace
}  // namespace ktv
