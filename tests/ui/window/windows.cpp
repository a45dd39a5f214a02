// Windows open and close in their order, and each touch reaches one of them.
#include "ui/screen.h"
#include "ui/services/films/films.h"
#include "ui/services/lottery/lottery.h"
#include "ui/services/payments/payments.h"
#include "ui/services/staff_call/call_staff.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/services/weather/weather.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/refresh.h"
#include "ui/window/screen_state.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

using namespace tests;

// Windows that write down what happens to them.
std::string calls;

// Windows opened without a text are named by the upper half of their number: 0xf0e0000 gives
// 0xf0e, written as 3854.
std::string NameOf(const WindowRecord& window) {
  return window.czNavigation[0] ? window.czNavigation : std::to_string(window.dwModuleID >> 16 & 0xFFFF);
}
void Note(const char* what, const WindowRecord& window) { calls += what + NameOf(window) + " "; }

void Fill(WindowRecord& window) {
  // The note has to come first, because SetText({}) wipes the name that it writes down.
  window.on.Destroy = [](WindowRecord& w) {
    Note("-", w);
    w.pHotspot.reset();
    w.SetText({});
  };
  window.on.Initialize = [](WindowRecord&, intptr_t, intptr_t, intptr_t) { return 1; };
  window.on.LBtnDown = [](WindowRecord& w, uint32_t, int, int) { Note("down", w); };
  window.on.LBtnUp = [](WindowRecord& w, uint32_t, int, int) { Note("up", w); };
  window.on.MouseMove = [](WindowRecord& w, uint32_t, int, int) { Note("move", w); };
  window.on.Show = [](WindowRecord&, Hotspot*, int32_t) {};
  // On changed recordings the first window to hear of it closes the pop-ups, while the others are
  // still waiting to be told.
  window.on.Follow = [](WindowRecord& w, uint32_t changes) {
    Note("follows", w);
    if (changes & kRecordingsChanged) CloseTopMenu();
  };
}
void CreatePage(WindowRecord& view) {
  Fill(view);
  Note("+", view);
}
void CreateMenu(WindowRecord& menu) {
  Fill(menu);
  // The shadow lies inside this rectangle, so the visible pop-up is smaller than 400 by 300. The
  // taps near its upper edge further down rely on these numbers.
  menu.rcWindow = {400, 200, 800, 500};
  menu.nLeftShadow = 20;
  menu.nTopShadow = 12;
  menu.nRightShadow = 9;
  menu.nBottomShadow = 20;
  Note("+", menu);
}

class Windows : public Panel {
 protected:
  Windows() {
    for (int page : std::initializer_list<int>{kTaxiView, kWeatherView, kSurveyView})
      gClientView[page].on.Create = CreatePage;
    for (int menu : std::initializer_list<int>{kSelectedSongsMenu, kCallStaffMenu, kTuneBoard})
      gTopMenu[menu].on.Create = CreateMenu;
    // The three bars are global records. Each is emptied before it gets its hooks and name, so
    // nothing from another test shows up in the notes.
    for (auto [panel, name, place] : {std::tuple{&gLeftTopPanel, "tabs", KRRect{0, 0, 990, 80}},
                                      {&gRightTopPanel, "corner", KRRect{990, 0, 1280, 80}},
                                      {&gBottomPanel, "bar", KRRect{0, 610, 1280, 720}}}) {
      *panel = {};
      Fill(*panel);
      panel->SetText(name);
      panel->rcWindow = place;
    }
    calls.clear();
  }
  ~Windows() override {
    for (WindowRecord* panel : {&gLeftTopPanel, &gRightTopPanel, &gBottomPanel}) *panel = {};
  }
  // Reading the notes empties them, so each check sees only what has happened since the one
  // before.
  std::string Calls() { return std::exchange(calls, ""); }
  std::string TapCalls(int x, int y) {
    Calls();
    Tap(x, y);
    return Calls();
  }
};

TEST_F(Windows, OneOpensAsTheOtherCloses) {
  SwitchView(kTaxiView, {.text = "taxi"});
  OpenTopMenu(kCallStaffMenu, {.text = "staff"});
  OpenSecondaryTopMenu(kTuneBoard, {.text = "tune"});
  // The tune board is open as 0xf0e0000 and is also found under 0xf0e0002: a variant in the low
  // digits does not make it another window.
  EXPECT_TRUE(IsWindowOpen(0xf0e0002));
  EXPECT_EQ(gSecondaryTopMenuID, 0xf0e0000u);
  SwitchView(kWeatherView, {.module = 0x72000001, .text = "weather"});
  // Windows close from the top down, first the secondary pop-up, then the other one, then the
  // page. The new page is created only when all of them have gone.
  EXPECT_EQ(Calls(), "+taxi +staff +tune -tune -staff -taxi +weather ");
  EXPECT_EQ(gpCurClientView, &gClientView[kWeatherView]);
  EXPECT_EQ(gCurrentViewID, 0x72000001u);
  EXPECT_FALSE(gpCurTopMenu || gpCurSecondaryTopMenu);

  // A number that is no page's leaves the old one alone.
  EXPECT_EQ(SwitchView(kClientViews), nullptr);
  EXPECT_EQ(SwitchView(-1), nullptr);
  EXPECT_EQ(gpCurClientView, &gClientView[kWeatherView]);
  SwitchView(kWeatherView);
  EXPECT_EQ(gCurrentViewID, 0x72000000u);  // not the variant of last time
}

TEST_F(Windows, AChangeIsToldToWhoeverIsOpenThen) {
  SwitchView(kTaxiView, {.text = "taxi"});
  OpenTopMenu(kCallStaffMenu, {.text = "staff"});
  OpenSecondaryTopMenu(kTuneBoard, {.text = "tune"});
  Calls();
  Announce(kQueueChanged);
  // The page hears first, then the pop-ups from the lower to the upper, then the corner and the
  // bar. The tabs are not told.
  EXPECT_EQ(Calls(), "followstaxi followsstaff followstune followscorner followsbar ");
  Announce(kRecordingsChanged);  // the page closes what lies over it
  // The page closes both pop-ups in its Follow hook. Who is open must therefore be looked up at
  // each step: a list made beforehand would still tell the two that have gone.
  EXPECT_EQ(Calls(), "followstaxi -tune -staff followscorner followsbar ");
}

// A page may send the guest elsewhere while it opens.
TEST_F(Windows, AWindowThatOpensAnotherOneIsNotShownAfterwards) {
  // The inner SwitchView destroys this page while the outer one is still creating it. The outer
  // call must then not show it, and has to return the page that is really open.
  gClientView[kTaxiView].on.Create = [](WindowRecord& view) {
    Fill(view);
    view.on.Show = [](WindowRecord&, Hotspot*, int32_t) { FAIL() << "closed already"; };
    SwitchView(kWeatherView);
  };
  EXPECT_EQ(SwitchView(kTaxiView), &gClientView[kWeatherView]);
}

TEST_F(Windows, TheLayersOfTheScreenGetTheirTouches) {
  SwitchView(kTaxiView, {.text = "taxi"});
  // The pairs lie on both sides of each border: row 80 still belongs to the tabs although their
  // rectangle ends there, 81 is the page's, and 609 and 610 part the page from the bar.
  const std::pair<KRPoint, const char*> kPlaces[] = {{{10, 10}, "tabs"},    {{989, 80}, "tabs"},
                                                     {{990, 40}, "corner"}, {{10, 81}, "taxi"},
                                                     {{1279, 609}, "taxi"}, {{640, 610}, "bar"}};
  for (auto [at, name] : kPlaces) {
    EXPECT_EQ(TapCalls(at.x, at.y), std::string("down") + name + " up" + name + " ") << at.x << "," << at.y;
  }
  // Moves and the release go to the window that was pressed, wherever they are.
  Press(10, 300);
  Move(10, 700);
  Release(1000, 10);
  EXPECT_EQ(Calls(), "downtaxi movetaxi uptaxi ");
  // After the release no window holds the finger, so a mere move reaches nobody.
  Move(10, 300);
  EXPECT_EQ(Calls(), "");
}

TEST_F(Windows, ATapBesideAPopUpClosesIt) {
  SwitchView(kTaxiView, {.text = "taxi"});
  OpenTopMenu(kCallStaffMenu, {.text = "staff"});
  EXPECT_EQ(TapCalls(600, 300), "downstaff upstaff ");
  EXPECT_EQ(TapCalls(10, 700), "downbar upbar ");       // the bar stays usable
  // The rectangle begins at row 200 with a top shadow of 12. Row 202 still goes to the pop-up, row
  // 201 already counts as beside it.
  EXPECT_EQ(TapCalls(420, 202), "downstaff upstaff ");  // two pixels of its shadow count
  EXPECT_EQ(TapCalls(420, 201), "-staff ");
  EXPECT_EQ(gpCurTopMenu, nullptr);

  OpenTopMenu(kCallStaffMenu, {.text = "staff"});
  OpenSecondaryTopMenu(kTuneBoard, {.text = "tune"});
  // Moving its left edge to 700 leaves 500, 300 on the lower pop-up alone. The first tap there
  // only closes the upper one and is used up by that; the second reaches the lower one.
  gpCurSecondaryTopMenu->rcWindow.left = 700;
  EXPECT_EQ(TapCalls(500, 300), "-tune ");
  EXPECT_EQ(TapCalls(500, 300), "downstaff upstaff ");
  EXPECT_EQ(TapCalls(10, 10), "-staff ");  // the tab does not get it
}

// What the pop-up stays against is a template argument, because the Create hook is handed nothing
// but the menu. The instances can also be compared, which the tests use to tell the rounds apart.
template <uint8_t intruders>
void CreateStaying(WindowRecord& menu) {
  SetUpPopUp(menu, {.place = {400, 200, 800, 500}, .staysAgainst = AtAnyStage<intruders>});
}

TEST_F(Windows, GuestsWhoPayFinishFirst) {
  SwitchView(kTaxiView, {.text = "taxi"});
  // The first pop-up withstands a tap outside and is still open when the second round opens its
  // own in the same place. The second stays only against the attract screen, so the same tap
  // closes it.
  for (auto create : {CreateStaying<kTapOutside>, CreateStaying<kAttractScreen>}) {
    gTopMenu[kCallStaffMenu].on.Create = create;
    OpenTopMenu(kCallStaffMenu);
    Tap(10, 300);
    EXPECT_EQ(gpCurTopMenu != nullptr, create == CreateStaying<kTapOutside>);
  }
}

TEST_F(Windows, PopUpsWithACodeToPayStayAndWhatFollowsIsRead) {
  SwitchView(kTaxiView, {.text = "taxi"});
  // The intruders are single bits that can be joined. A pop-up with kGame stays against four of
  // them but not against a tap outside.
  constexpr int kNone = 0, kGame = kMessage | kOtherPage | kAttractScreen | kOtherKey;
  const struct {
    int menu;
    uint32_t module, top;  // its stage
    // The answer may change with the stage. The film payment stays against anything while its code
    // is shown, only against another page once it is paid, and against nothing in stage 0.
    int against;
  } cases[] = {{kPayPerformanceMenu, kPayPerformancePopUp, kPayPerformancePopUp, kAttractScreen},
               {kPayPerformanceMenu, kPayPerformancePopUp, kPayByAlipayPopUp, kAnything},
               {kPayPerformanceMenu, kPayPerformancePopUp, kPayByWeChatPopUp, kAnything},
               {TOPMENUVIEW_MOVIEPAYRESULT, 0, MODULE_TOPMENU_MOVIEPAY_QRCODE, kAnything},
               {TOPMENUVIEW_MOVIEPAYRESULT, 0, MODULE_TOPMENU_MOVIEPAY_PAID, kOtherPage},
               {TOPMENUVIEW_MOVIEPAYRESULT, 0, 0, kNone},
               {kMovieAddedMenu, 0, MODULE_TOPMENU_MOVIE_PAYDONE, kOtherPage},
               {kMovieAddedMenu, 0, MODULE_TOPMENU_MOVIE_ADDED, kNone},
               {kBillShareMenu, kBillSharePopUp, 0, kOtherPage | kAttractScreen},
               {kLotteryPayMenu, 0, kLotteryCodePopUp, kAnything},
               {kLotteryPayMenu, 0, 0, kNone},
               {kDrinkQrPayMenu, kDrinkQrPayPopUp, 0, kAnything},
               {kDrinkQrPayMenu, kDrinkQrPayFailedPopUp, 0, kOtherPage},
               {kStarSlapPayMenu, kStarSlapPayPopUp, 0, kGame},
               {kStarSlapResultMenu, kStarSlapResultPopUp, 0, kAnything},
               {kStaffLoginMenu, kLoginForRoomPopUp, 0, kTapOutside | kMessage},
               {kStaffLoginMenu, kStaffLoginPopUp, 0, kNone}};
  // Several cases use the same record, so each one destroys it again. Both numbers are set before
  // Create, and staysAgainst is handed the menu to tell the stage by. The pop-up is only created
  // and asked, not opened.
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    WindowRecord& menu = gTopMenu[c.menu];
    menu.dwModuleID = c.module;
    menu.dwTopID = c.top;
    menu.Create();
    ASSERT_TRUE(menu.pFrame);
    EXPECT_EQ(menu.pFrame->look.staysAgainst(menu), c.against);
    menu.Destroy();
  }
}

TEST_F(Windows, WhatIsOnlyToBeReadKeepsNoOtherPageWaitingForLongerThanAMinute) {
  SwitchView(kTaxiView, {.text = "taxi"});
  for (auto create : {CreateStaying<kOtherPage | kAttractScreen>, CreateStaying<kAnything>}) {
    gTopMenu[kCallStaffMenu].on.Create = create;
    OpenTopMenu(kCallStaffMenu);
    EXPECT_TRUE(StaysOpen(gpCurTopMenu, kOtherPage));
    // Instead of waiting, the start is moved back by 61 seconds, just over the minute. The pop-up
    // that is only to be read then gives way to another page, but still not to the attract screen.
    // The one that stays against anything keeps its place.
    gpCurTopMenu->pFrame->since -= 61000;
    EXPECT_EQ(StaysOpen(gpCurTopMenu, kOtherPage), create == CreateStaying<kAnything>);
    EXPECT_TRUE(StaysOpen(gpCurTopMenu, kAttractScreen));
    CloseTopMenu();
  }
}

TEST_F(Windows, WhileAListGlidesOnlyItsWindowIsTouched) {
  SwitchView(kTaxiView, {.text = "taxi"});
  // Until this message has been drawn the list counts as gliding: the bar is deaf, while the page,
  // whose list it is, still gets its taps.
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_DISCOUNTMOVE, 0, 0);
  EXPECT_EQ(TapCalls(10, 700), "");
  EXPECT_EQ(TapCalls(10, 300), "downtaxi uptaxi ");
  // While this flag is set not even the page is touched. DrawAll then works off the waiting
  // message, after which the bar answers again.
  gnISSelectViewEffect = 1;
  EXPECT_EQ(TapCalls(10, 300), "");
  gnISSelectViewEffect = 0;
  DrawAll();
  EXPECT_EQ(TapCalls(10, 700), "downbar upbar ");
}

// ---- Buttons

TEST_F(Windows, ButtonsRunTheirCommandWhenReleasedInside) {
  // Static, because the hooks below capture nothing. Both values outlive the test, and command is
  // set back before each check that reads it.
  static uint32_t command;
  static int32_t shown;
  command = 0;
  gClientView[kTaxiView].on.Create = [](WindowRecord& view) {
    view.on.LBtnDown = ViewLBtnDownNormal;
    view.on.LBtnUp = ViewLBtnUpNormal;
    view.on.Show = [](WindowRecord&, Hotspot*, int32_t code) { shown = code; };
    view.on.HandleLBtnUp = [](WindowRecord&, uint32_t id) { return int(command = id); };
    view.on.Destroy = ViewDestroyNormal;
    AddButton(view, 1, {0, 0, 100, 50});
    // This triangle covers half of the rectangle that button 3 fills. The page begins below the
    // bars at row 80, so the tap at 210, 90 falls on row 10 inside the triangle, and the one at
    // 290, 170 on row 90 outside it, which leaves it to button 3.
    AddButton(view, 2, {200, 0, 300, 100}).pPolygon = {{200, 0}, {300, 0}, {200, 100}};
    AddButton(view, 3, {200, 0, 300, 100});
    // A disabled button and one with kStateFrame run no command, so taps on them are expected to
    // leave 0. A live one does run its command.
    AddButton(view, 4, {400, 0, 500, 50}).wState = kDisabled;
    AddButton(view, 5, {500, 0, 600, 50}).wFlags = kStateFrame;
    AddButton(view, 6, {600, 0, 700, 50}).wFlags = kLive;
  };
  SwitchView(kTaxiView);
  const std::pair<KRPoint, uint32_t> kTaps[] = {{{50, 100}, 1},  {{210, 90}, 2},  {{290, 170}, 3},
                                                {{450, 100}, 0}, {{550, 100}, 0}, {{650, 100}, 6}};
  for (auto [at, expected] : kTaps) {
    command = 0;
    Tap(at.x, at.y);
    EXPECT_EQ(command, expected) << at.x;
  }
  Press(50, 100);
  EXPECT_EQ(shown, 1);  // the row of the pressed picture
  EXPECT_EQ(gpCurClientView->Find(1)->wState, kPressed);
  command = 0;
  // There is no button at x 350. The picture goes back to normal, but letting go outside runs
  // nothing.
  Release(350, 100);
  EXPECT_EQ(shown, kShowReleased);
  EXPECT_EQ(gpCurClientView->Find(1)->wState, kNormal);
  EXPECT_EQ(command, 0u);
  Press(650, 100);
  // A live button reports kShowPressed where an ordinary one gives the row of its picture.
  EXPECT_EQ(shown, kShowPressed);
  Release(650, 100);

  // Input that comes while the box waits for a server may be lost: here a release.
  Press(50, 100);
  // The tap begins while button 1 is still pressed. The new press has to let go of the old button
  // first, or it would stay drawn as pressed for good.
  command = 0;
  Tap(650, 100);
  EXPECT_EQ(command, 6u);
  EXPECT_EQ(gpCurClientView->Find(1)->wState, kNormal);
}

TEST_F(Windows, APageThatLostItsFingerHearsOfNoReleaseBelowADevicesPage) {
  static int releases;
  releases = 0;
  gClientView[kTaxiView].on.Create = [](WindowRecord& view) {
    // Only releases with a negative x are counted, the sort that tells a page its finger has gone
    // without a tap.
    view.on.LBtnUp = [](WindowRecord&, uint32_t, int x, int) { releases += x < 0; };
    view.on.Destroy = ViewDestroyNormal;
  };
  SwitchView(kTaxiView);
  // This press gets no release, so the page still believes that it is being touched when the
  // device's page comes up.
  Press(50, 100);
  WindowRecord device;
  // The pointer and the flag together put the device's page in front. The tap then belongs to it,
  // and the page below must not be told anything yet.
  gpReverbMainView = &device;
  gIsReverbViewOK = 1;
  Tap(650, 100);
  EXPECT_EQ(releases, 0);
  // The device is a local record, so the pointer has to go before the test ends. Once it has, the
  // next release tells the page, exactly once, that its old touch is over.
  gpReverbMainView = nullptr;
  gIsReverbViewOK = 0;
  Release(650, 100);
  EXPECT_EQ(releases, 1);
}

// A command may close its own window, and with it the list of buttons that is being walked.
TEST_F(Windows, AButtonMayCloseItsWindow) {
  gClientView[kTaxiView].on.Create = [](WindowRecord& view) {
    view.on.LBtnDown = ViewLBtnDownNormal;
    view.on.LBtnUp = ViewLBtnUpNormal;
    view.on.Destroy = ViewDestroyNormal;
    view.on.HandleLBtnUp = [](WindowRecord&, uint32_t) {
      // The page is destroyed here while ViewLBtnUpNormal, which called this hook, is still
      // running. After the hook returns, that function must not touch the buttons or the record's
      // contents any more.
      return SwitchView(kWeatherView) != nullptr ? 1 : 0;
    };
    AddButton(view, 1, {0, 0, 100, 50});
  };
  SwitchView(kTaxiView);
  Tap(50, 100);
  EXPECT_EQ(gpCurClientView, &gClientView[kWeatherView]);
}

// ---- The draw thread

// The message thread stops a motion while the motion wants the message thread's lock, and a worker wants
// both.
TEST(WindowThreads, NobodyWaitsForEver) {
  // The test passes by coming to an end: a deadlock would show as a run that never finishes. This
  // flag lets the worker and the loop below stop once the drawing thread has made its passes.
  std::atomic<bool> done = false;
  std::thread drawing([&] {
    // In each pass the thread waits for a motion to be announced, holds the drawing lock until
    // somebody stops it, and then asks for both locks while it still holds the first.
    // StopDrawThread must not wait for the thread that calls it.
    for (int pass = 0; pass < 20; ++pass) {
      while (nPauseDrawThread != 1) std::this_thread::yield();
      DrawingLock lock;
      while (nPauseDrawThread == 1) std::this_thread::yield();  // frames, until somebody presses
      BothLocks windows;
      StopDrawThread();  // on the draw thread itself: nothing
    }
    done = true;
  });
  std::thread worker([&] {
    while (!done) {
      // The worker only tries for the windows and goes without them if they are taken. When it
      // gets them, it keeps them while it stops the motion.
      if (TryWindows windows; windows) StopDrawThread();
      SleepMs(1);
    }
  });
  while (!done) {
    // Each round announces a new motion, and the drawing thread cannot finish its passes without
    // that. The stop comes with the message lock held, the very lock the motion is about to ask
    // for.
    nPauseDrawThread = 1;  // a motion
    SleepMs(2);
    LockGuard messages(gDCMutex);
    StopDrawThread();
  }
  drawing.join();
  worker.join();
  // The gate is global, so it is put back for the tests that follow.
  nPauseDrawThread = 0;
}

TEST_F(Windows, TheDrawGateDropsWhatWasStoppedButNoRedraw) {
  SwitchView(kTaxiView);
  static int drawn, flung;
  drawn = flung = 0;
  gpCurClientView->on.Draw = [](WindowRecord&, int) { return ++drawn; };
  gpCurClientView->on.Fling = [](WindowRecord&, int, int) { ++flung; };
  // WndDrawProc is called directly below, so the test takes the lock and stands in for the draw
  // thread.
  DrawingLock drawing;
  // The counts add up over the rounds. Gate 1 lets both messages through; at 0 the fling is
  // dropped but the redraw still runs, so drawn goes from 1 to 2. At -1 both are dropped, and 2
  // lets both through again.
  const struct { int gate, flung, drawn; } kGates[] = {{1, 1, 1}, {0, 1, 2}, {-1, 1, 2}, {2, 2, 3}};
  for (const auto& now : kGates) {
    nPauseDrawThread = now.gate;
    WndDrawProc(nullptr, DRAWMSG_VIEWPAGEMOVE, 1, 20);
    WndDrawProc(nullptr, DRAWMSG_GAMEVIEWREDRAW, gpCurClientView->dwModuleID, 0);
    EXPECT_EQ(flung, now.flung) << now.gate;
    EXPECT_EQ(drawn, now.drawn) << now.gate;
  }
  // The gate is still at 2, so it is not what stops these two: one names a page that is not open,
  // the other is a message nobody knows.
  WndDrawProc(nullptr, DRAWMSG_GAMEVIEWREDRAW, 0x7e000003, 0);  // another page
  WndDrawProc(nullptr, 999, 0, 0);
  EXPECT_EQ(drawn, 3);
}

}  // namespace
}  // namespace ktv
