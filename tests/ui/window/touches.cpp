#include "ui/window/touches.h"

#include <gtest/gtest.h>

#include "device/clock.h"

namespace ktv {
namespace {

constexpr KRPoint kPlace = {600, 300};
constexpr uint32_t kTile = 0x11300000, kSong = 0x11350000;
const TapMeaning kBefore = {.windows = {1}, .button = kTile};

TapMeaning shown;
TapMeaning WhatIsShown(KRPoint) { return shown; }

// A guest who taps every 120 ms, as fast as a finger can.
struct Hasty {
  TouchFilter touches{WhatIsShown};
  uint32_t tick = GetTickCount() + 1000;

  Hasty() { shown = kBefore; }
  bool Tap(KRPoint at = kPlace, uint32_t commandMs = 0) {
    const bool begins = touches.Begins(tick, at);
    EXPECT_TRUE(touches.Rests(at));
    EXPECT_EQ(touches.Ends(tick + 60, at), begins);
    if (begins) touches.HasActed(tick + 60 + commandMs);
    tick += 120;
    return begins;
  }
};

TEST(Touches, TheSecondHalfOfADoubleTapRunsNothingNew) {
  struct Case {
    const char* what;
    TapMeaning now;
    uint32_t pause, commandMs;
    KRPoint at;
    bool passes;
  };
  TapMeaning page = kBefore, button = kBefore, rows = kBefore, covered = kBefore;
  page.windows[0] = 2;
  button.button = kSong;
  rows.rows = 3;
  covered.isCovered = true;
  for (const Case& c : {Case{"another page", page, 0, 0, kPlace, false},
                        {"another button", button, 0, 0, kPlace, false},
                        {"a row less", rows, 0, 0, kPlace, false},
                        {"the video has gone", covered, 0, 0, kPlace, false},
                        {"a slipping finger", page, 0, 0, {630, 270}, false},
                        {"all as it was", kBefore, 0, 0, kPlace, true},
                        {"elsewhere", page, 0, 0, {650, 300}, true},
                        {"later", page, 250, 0, kPlace, true},
                        {"later, but the server is late too", page, 1500, 2000, kPlace, false}}) {
    Hasty guest;
    EXPECT_TRUE(guest.Tap(kPlace, c.commandMs)) << c.what;
    guest.tick += c.pause;
    shown = c.now;
    EXPECT_EQ(guest.Tap(c.at), c.passes) << c.what;
  }
}

TEST(Touches, HammeringIsHarmlessUntilThePause) {
  Hasty guest;
  EXPECT_TRUE(guest.Tap());
  shown.windows[2] = 7;
  for (int i = 0; i < 8; ++i) EXPECT_FALSE(guest.Tap());
  guest.tick += 300;
  EXPECT_TRUE(guest.Tap());
}

TEST(Touches, TypingIsAsFastAsThePanel) {
  Hasty guest;
  guest.touches =
      TouchFilter([](KRPoint at) { return TapMeaning{.windows = {3}, .button = uint32_t(at.x)}; });
  for (int x : {200, 200, 800, 800, 800, 800, 830, 800})  // YY8888, and keys that lie close together
    EXPECT_TRUE(guest.Tap({x, 300})) << x;
}

TEST(Touches, AFingerThatWasThereBeforeTheWindowDoesNothingInIt) {
  constexpr KRPoint kElsewhere = {100, 100};
  TouchFilter touches(WhatIsShown);
  SleepMs(2);  // after the windows of other tests
  const uint32_t tick = GetTickCount();
  ASSERT_TRUE(touches.Begins(tick, kPlace));
  NobodyHasSeenThisYet();
  EXPECT_TRUE(touches.Ends(tick, kPlace)) << "the old window has its press";

  ASSERT_FALSE(touches.Begins(tick, kElsewhere));
  EXPECT_TRUE(touches.Rests(kElsewhere)) << "it has not left the panel";
  EXPECT_FALSE(touches.Ends(tick + 1000, kElsewhere));
  EXPECT_FALSE(touches.Begins(tick + 1100, kElsewhere)) << "the same button has another text";
  EXPECT_FALSE(touches.Ends(tick + 1160, kElsewhere));
  EXPECT_TRUE(touches.Begins(tick + 1600, kElsewhere));
  EXPECT_TRUE(touches.Ends(tick + 1660, kElsewhere));

  const uint32_t shownAt = tick + 3000;
  EXPECT_FALSE(touches.Begins(shownAt - 1, kPlace, shownAt));
  EXPECT_FALSE(touches.Ends(shownAt + 60, kPlace));
  EXPECT_TRUE(touches.Begins(shownAt + 500, kPlace, shownAt));
}

TEST(Touches, AFingerRestsUntilItLeaves) {
  Hasty guest;
  EXPECT_FALSE(guest.touches.Rests(kPlace));
  ASSERT_TRUE(guest.touches.Begins(guest.tick, kPlace));
  shown.windows[2] = 7;
  EXPECT_TRUE(guest.touches.Rests(kPlace)) << "it presses nothing that has come up under it";
  EXPECT_FALSE(guest.touches.Rests({kPlace.x + 1, kPlace.y}))
      << "its release was lost: this is another touch";
  ASSERT_TRUE(guest.touches.Ends(guest.tick + 60, kPlace));
  EXPECT_FALSE(guest.touches.Rests(kPlace));
}

TEST(Touches, TwoGuestsWhoTapInTurnRunNothingNewEither) {
  Hasty guests;
  EXPECT_TRUE(guests.Tap());
  shown.button = kSong;
  EXPECT_TRUE(guests.Tap({100, 100}));
  EXPECT_FALSE(guests.Tap());
}

TEST(Touches, AChosenWordMakesRoomForTheNextOne) {
  Hasty guest;
  ASSERT_TRUE(guest.touches.Begins(guest.tick, kPlace));
  ASSERT_TRUE(guest.touches.Ends(guest.tick + 60, kPlace));
  ThatWasChosen();
  guest.touches.HasActed(guest.tick + 60);
  guest.tick += 120;
  EXPECT_FALSE(guest.Tap());
  EXPECT_TRUE(guest.Tap({600, 400})) << "a letter";
  guest.tick += 300;
  EXPECT_TRUE(guest.Tap());
  EXPECT_TRUE(guest.Tap()) << "it was another key then";
}

TEST(Touches, ASwitchThatIsTappedTwiceSwitchesOnce) {
  Hasty guest;
  guest.touches =
      TouchFilter([](KRPoint at) { return TapMeaning{.windows = {3}, .button = uint32_t(at.x / 50)}; });
  auto tapAt = [&](KRPoint at, void (*whatItDoes)(), uint32_t forMs = 0) {
    const bool begins = guest.touches.Begins(guest.tick, at);
    guest.touches.Ends(guest.tick + 60, at);
    if (begins) {
      whatItDoes();
      guest.touches.HasActed(guest.tick + 60 + forMs);
    }
    guest.tick += 120;
    return begins;
  };
  EXPECT_TRUE(tapAt({610, 300}, ThatWasSwitched));
  EXPECT_FALSE(tapAt({610, 300}, ThatWasSwitched));
  EXPECT_FALSE(tapAt({620, 300}, ThatWasSwitched)) << "he hammers on";
  EXPECT_TRUE(tapAt({655, 300}, ThatWasSwitched));
  EXPECT_TRUE(tapAt({690, 300 + 60}, ThatWasSwitched)) << "elsewhere";
  guest.tick += 300;
  EXPECT_TRUE(tapAt({690, 300 + 60}, ThatWasSwitched)) << "he has changed his mind";
  guest.tick += 300;
  EXPECT_TRUE(tapAt({645, 300}, ThatWasChosen));
  EXPECT_FALSE(tapAt({655, 300}, ThatWasChosen)) << "the word beside it is a new one, too";
  guest.tick += 300;
  EXPECT_TRUE(tapAt({655, 300}, ThatWasChosen)) << "OK";
  EXPECT_TRUE(tapAt({800, 300}, ThatWasChosen)) << "a digit of the password";
  EXPECT_TRUE(tapAt({655, 300}, ThatWasChosen)) << "and OK again";
  guest.tick += 300;
  EXPECT_TRUE(tapAt({655, 300}, ThatWasChosen, 1000)) << "it takes a second";
  EXPECT_TRUE(tapAt({800, 300}, ThatWasChosen));
  EXPECT_FALSE(tapAt({655, 300}, ThatWasChosen)) << "he has not seen yet what it does";
}

TEST(Touches, RowsThatMoveAreOthers) {
  Hasty guest;
  EXPECT_TRUE(guest.Tap());
  NobodyHasSeenThisYet();
  EXPECT_FALSE(guest.Tap());
  EXPECT_TRUE(guest.Tap({600, 400}));
}

}  // namespace
}  // namespace ktv
