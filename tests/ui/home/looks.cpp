// The pictures of the skin, the background behind pages and pop-ups, and the page on which guests change it.
#include <gtest/gtest.h>

#include "device/clock.h"
#include "device/lock.h"
#include "ktv/play_state.h"
#include "ktv/template.h"
#include "ui/home/change_skin.h"
#include "ui/home/first_page.h"
#include "ui/screen.h"
#include "ui/window/background.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"

namespace ktv::tests {
namespace {

// The fixture sets up by hand the windows these tests walk through: the main view, the page of
// skins and its pop-up, each with its hotspots and its own Create handler. The theme number is a
// global, so the destructor puts it back to 0 and no test starts with the skin of the one before.
class Looks : public Panel {
 protected:
  Looks() {
    LoadPictures();
    InitNormalPageObject();
    gpVersionPath.Set("modules");
    GetBGFile();
    WindowRecord &page = gClientView[kChangeSkinView], &menu = gTopMenu[kChangeSkinMenu];
    page.rcWindow = gClientView[kMainView].rcWindow = {0, 80, 1280, 610};
    LoadHotspots("Public.hst", page, 0);
    CreateChangeSkinHotSpot(page);
    LoadHotspots("ChangeSkinInfo.hst", menu, 1);
    page.on.Create = OneKeyChangeSkinCreate;
    gClientView[kMainView].on.Create = MainViewCreate;
    SetUpTopMenuDispatcher();
    // The default slots replace the whole set, so the pop-up's own Create has to be put in after
    // them; the other way round it would be lost.
    menu.on = DefaultTopMenuSlots();
    menu.on.Create = ChangeSkinTopMenuCreate;
    InitMainView(0);
  }
  ~Looks() override { gnThemeSelectID = 0; }
};

constexpr uint32_t kFirstPage = 0x10100000;
constexpr KRPoint kApply = {653, 510}, kRestore = {1160, 290};

TEST_F(Looks, GuestsTakeAnotherOneAndGoBack) {
  SwitchView(kChangeSkinView);
  // This point lies at y 20, above the pages' area that begins at y 80, so its colour tells of the
  // picture behind and not of the cards.
  const uint32_t before = See("looks").At(640, 20);
  Tap(500, 430);
  See("ask");
  ASSERT_TRUE(gpCurTopMenu);
  Tap(kApply.x, kApply.y);
  EXPECT_EQ(gnThemeSelectID, 2);
  EXPECT_EQ(ModuleOf(gpCurClientView), kFirstPage);
  EXPECT_FALSE(gpCurTopMenu);
  EXPECT_NE(See("changed").At(640, 20), before);

  SwitchView(kChangeSkinView);
  Tap(500, 430);  // the one in use
  EXPECT_FALSE(gpCurTopMenu);
  Tap(kRestore.x, kRestore.y);
  EXPECT_EQ(gnThemeSelectID, 0);
  EXPECT_EQ(ModuleOf(gpCurClientView), kFirstPage);
  EXPECT_EQ(See("restored").At(640, 20), before);
}

TEST_F(Looks, TheStripFollowsThePen) {
  WindowRecord& page = *SwitchView(kChangeSkinView);
  ASSERT_GT(page.lDBTotal, 5);
  Drag(1000, 430, 600, 430, 4);
  DrawAll();
  See("dragged");
  EXPECT_GE(page.lCurData, 1);
  Drag(1200, 430, 100, 430, 4);
  DrawAll();
  // Four cards fit whole: with ten skins the strip rests at 6, and the last card is number 9.
  EXPECT_EQ(page.lCurData, page.lDBTotal - 4);
  See("end");
  Tap(1100, 430);  // the last one
  ASSERT_TRUE(gpCurTopMenu);
  EXPECT_EQ(gnThemeSelItem, page.lDBTotal - 1);
  CloseTopMenu();
  Drag(100, 430, 1200, 430, 4);
  DrawAll();
  EXPECT_EQ(page.lCurData, 0);
  See("start");
}

TEST_F(Looks, ATapThatStopsTheStripBeyondItsEndBringsItBack) {
  WindowRecord& page = *SwitchView(kChangeSkinView);
  // Reads one row of 1200 pixels across the cards from a fresh picture, so that a shifted strip
  // gives a different row.
  auto cards = [this] {
    const Seen seen = See();
    const auto row = seen.pixels.begin() + 430 * Seen::kWidth;
    return std::vector<uint32_t>(row + 40, row + 1240);
  };
  const std::vector<uint32_t> atRest = cards();
  for (const bool onCard : {false, true}) {
    SCOPED_TRACE(onCard);
    Drag(500, 430, 560, 430, 3);  // the finger is back before the strip flies on
    EXPECT_NE(cards(), atRest);
    Tap(600, onCard ? 430 : 330);
    EXPECT_EQ(gpCurTopMenu != nullptr, onCard);
    CloseTopMenu();
    page.Show();
    EXPECT_EQ(cards(), atRest);
  }
}

// The fifth card, of which only the edge is seen, may come while the message thread still has the windows.
TEST_F(Looks, WhatComesLaterIsShownWithoutATouch) {
  LockGuard windows(gDCMutex);
  WindowRecord& page = *SwitchView(kChangeSkinView);
  auto edge = [this] { return See().At(1265, 430); };
  const uint32_t before = edge();
  for (int64_t end = MonotonicMs() + 15'000; edge() == before && MonotonicMs() < end; SleepMs(10)) {
    // The test thread empties the queue itself here. Each call is owned by whoever takes its
    // message, hence the unique_ptr.
    for (KMMsg message; KM_PeekMessage(&message, nullptr);) {
      if (message.code == kMsgCall)
        std::unique_ptr<MessageCall>(reinterpret_cast<MessageCall*>(message.wParam))->function();
    }
  }
  // Taken before Show draws the page anew: a card that had come without being drawn would make the
  // two differ.
  const uint32_t shown = edge();
  page.Show();
  EXPECT_EQ(shown, edge());
}

}  // namespace
}  // namespace ktv::tests
