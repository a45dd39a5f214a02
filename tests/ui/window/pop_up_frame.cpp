// What a pop-up covers, and what is left when it has gone.
#include "ui/window/pop_ups/pop_up_frame.h"

#include "ui/screen.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/service_slots.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

using namespace tests;

constexpr uint32_t kPage = 0xFF808080, kRed = 0xFFFF0000, kGreen = 0xFF00FF00;
constexpr KRRect kScreen = {0, 0, 1280, 720};

WindowRecord page, lower, upper;
PopUpFrame lowerLook;
int pauses, resumes;

// The colour is a template argument because Draw gets only the menu and a number. Each colour thus
// becomes a function of its own.
template <uint32_t colour>
int Fill(WindowRecord& menu, int) {
  ClearArea(BeginPopUp(menu), menu.rcWindow, colour);
  return 1;
}

class Frames : public Panel {
 protected:
  Frames() {
    page.dwModuleID = kMainPage;
    page.on.Create = [](WindowRecord& view) {
      // The page paints itself both into the memory picture and onto the screen, so grey is found
      // again wherever a pop-up has gone.
      view.on.IdlePro = [](WindowRecord&, int) { ClearArea(ghScrMemDC, kScreen, kPage); };
      view.on.Show = [](WindowRecord&, Hotspot*, int32_t) { ClearArea(ghDC, kScreen, kPage); };
    };
    // Set anew for each test, so that a veil or a closing hook from another one does not linger.
    // The Create hook below reads it only when the pop-up opens, which lets a test change it
    // first.
    lowerLook = {.place = {200, 200, 600, 500}};
    lower.dwModuleID = 1001;
    lower.on.Create = [](WindowRecord& menu) { SetUpPopUp(menu, lowerLook, {.Draw = Fill<kRed>}); };
    upper.dwModuleID = 1002;
    upper.on.Create = [](WindowRecord& menu) {
      SetUpPopUp(menu, {.place = {500, 300, 900, 600}}, {.Draw = Fill<kGreen>});
    };
    SwitchView(page);
  }
};

TEST_F(Frames, ASecondaryOneLiesOverTheFirstAlsoWhenThatIsShownAgain) {
  OpenTopMenu(lower);
  OpenSecondaryTopMenu(upper);
  // The two overlap from x 500 to 600 and y 300 to 500. Redrawing the lower one must not paint
  // over the upper, so 550, 400 has to stay green.
  RefreshPopUp(lower);
  const Seen both = See();
  EXPECT_EQ(both.At(300, 400), kRed);
  EXPECT_EQ(both.At(550, 400), kGreen);

  // This place lies outside both pop-ups, and one tap closes only the upper one. The count in
  // gnKaraokThread therefore stays at 1 until the second tap.
  Tap(1000, 200);
  const Seen one = See();
  EXPECT_EQ(one.At(550, 400), kRed);
  EXPECT_EQ(one.At(800, 550), kPage);
  EXPECT_EQ(gnKaraokThread, 1);
  Tap(1000, 200);
  EXPECT_EQ(gpCurTopMenu, nullptr);
  EXPECT_EQ(gnKaraokThread, 0);
}

TEST_F(Frames, AGameStandsStillUntilTheLastOneHasGone) {
  pauses = resumes = 0;
  // It reports 2 between a pause and its resume, as a paused game would. The second pop-up
  // therefore finds the game already standing and must not pause it again.
  gServiceSlots.starSlapState = [] { return pauses > resumes ? 2 : 0; };
  gServiceSlots.pauseStarSlap = [] { ++pauses; };
  gServiceSlots.resumeStarSlap = [] { ++resumes; };
  page.dwTopID = kStarSlapInPlayPage;
  OpenTopMenu(lower);
  OpenSecondaryTopMenu(upper);
  ClosePopUp(upper);
  EXPECT_EQ(std::pair(pauses, resumes), std::pair(1, 0));
  ClosePopUp(lower);
  EXPECT_EQ(std::pair(pauses, resumes), std::pair(1, 1));
}

TEST_F(Frames, AVeilGetsNoDarkerWithEachShow) {
  lowerLook.backdrop = Backdrop::kVeil;
  OpenTopMenu(lower);
  // The sample lies on the page outside the pop-up. Its grey of 0x80 falls below 0x30, and a
  // second veil laid over the first would make it darker still.
  const uint32_t veiled = See().At(50, 50);
  EXPECT_LT(veiled & 0xFF, 0x30u);
  lower.Show(nullptr, kShowWhole);
  EXPECT_EQ(See().At(50, 50), veiled);
}

TEST_F(Frames, WhatOneOpensWhileItClosesStaysUnlessAnotherTakesThePlace) {
  // The hook runs while the lower pop-up is closing and opens the upper one in the place that is
  // just becoming free.
  lowerLook.closed = [] { OpenTopMenu(upper); };
  OpenTopMenu(lower);
  CloseTopMenu();
  EXPECT_EQ(gpCurTopMenu, &upper);

  OpenTopMenu(lower);
  // Closing the lower pop-up opens the upper one again, but here a page change is under way, so
  // that one has to be closed too. Its empty pFrame shows that it was really taken down.
  SwitchView(page);
  EXPECT_EQ(gpCurTopMenu, nullptr);
  EXPECT_EQ(upper.pFrame, nullptr);
}

}  // namespace
}  // namespace ktv
