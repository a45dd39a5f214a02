/*
 * Feeds a touch filter with made-up places and times and checks which touches it lets through. The
 * filter asks a function what lies under the finger; here that answer comes from the global shown,
 * which the tests change between touches to play a screen that has moved on. Hasty holds the
 * filter and a clock moved by hand, so no test has to wait. A touch runs through Begins,
 * HasPressed, Ends and HasActed in this order, and tests that need only a part of it call the
 * filter directly.
 */
#include "ui/window/touches.h"

#include <gtest/gtest.h>

#include <string>

#include "device/clock.h"

namespace ktv {
namespace {

constexpr KRPoint kPlace = {600, 300}, kElsewhere = {100, 100};
constexpr uint32_t kTile = 0x11300000, kSong = 0x11350000;
const UnderFinger kBefore = {.meaning = {.windows = {1}, .button = kTile}};

UnderFinger shown;
UnderFinger WhatIsShown(KRPoint) { return shown; }

// Keys of 50 pixels, of which letters count.
UnderFinger Keys(KRPoint at) {
  // Only the button depends on the place: x 200 gives key 4 and x 800 gives key 16. The rest is
  // taken from shown, so a test can still switch counts on and off.
  UnderFinger key = shown;
  key.meaning.button = uint32_t(at.x / 50);
  return key;
}

// A guest who taps every 120 ms, as fast as a finger can.
struct Hasty {
  TouchFilter touches{WhatIsShown};
  uint32_t tick = GetTickCount() + 1000;

  // Construction puts shown back to kBefore, so a test has to make its own changes to shown after
  // creating the guest.
  explicit Hasty(UnderFinger (*at)(KRPoint) = WhatIsShown) : touches(at) { shown = kBefore; }
  // The finger lifts 60 ms after it came and the next tap starts 120 ms after this one. A refused
  // tap is followed to its end as well: it rests, but Ends must give nothing. Only an accepted one
  // reports a press and a finished command.
  bool Tap(KRPoint at = kPlace, uint32_t commandMs = 0) {
    const bool begins = touches.Begins(tick, at);
    if (begins) touches.HasPressed();
    EXPECT_TRUE(touches.Rests(at));
    EXPECT_EQ(touches.Ends(tick + 60, at).has_value(), begins);
    if (begins) touches.HasActed(tick + 60 + commandMs);
    tick += 120;
    return begins;
  }
};

TEST(Touches, ADoubleTapIsOneTap) {
  struct Case {
    const char* what;
    UnderFinger now;
    uint32_t pause, commandMs;
    KRPoint at;
    bool passes;
  };
  UnderFinger page = kBefore, button = kBefore, record = kBefore, covered = kBefore, letter = kBefore;
  page.meaning.windows[0] = 2;
  button.meaning.button = kSong;
  record.meaning.record = 3;
  record.since = 1;
  covered.meaning.isCovered = true;
  // Letters may repeat at once, as in a doubled character, but only while the same page is shown:
  // otherLetter differs in its window and is refused.
  letter.counts = true;
  UnderFinger otherLetter = letter;
  otherLetter.meaning.windows[0] = 2;
  // The first tap's command ends at 60 + commandMs and the second tap begins at 120 + pause. For
  // another record after a command of 200 ms, a pause of 500 gives 620 - 260 = 360 ms, which is
  // too soon, while 560 gives 420 and passes. With 1500 and 2000 the second tap begins at 1620,
  // before the command ends at 2060. A slip of 30 pixels each way is still the same place, 50
  // sideways is not.
  for (const Case& c : {Case{"the same button", kBefore, 0, 0, kPlace, false},
                        {"a letter", letter, 0, 0, kPlace, true},
                        {"a letter of another page", otherLetter, 0, 0, kPlace, false},
                        {"another page", page, 0, 0, kPlace, false},
                        {"another button", button, 0, 0, kPlace, false},
                        {"another record", record, 0, 0, kPlace, false},
                        {"the video has gone", covered, 0, 0, kPlace, false},
                        {"a slipping finger", page, 0, 0, {630, 270}, false},
                        {"elsewhere", page, 0, 0, {650, 300}, true},
                        {"calmly", kBefore, 250, 0, kPlace, true},
                        {"calmly, but the server is late too", page, 1500, 2000, kPlace, false},
                        {"as the server has just answered", record, 400, 200, kPlace, false},
                        {"before that can have been seen", record, 500, 200, kPlace, false},
                        {"once that has been seen", record, 560, 200, kPlace, true},
                        {"a bar's key, over which a window has come", page, 460, 200, kPlace, true},
                        {"a bar's key, from which the video has gone", covered, 460, 200, kPlace, false}}) {
    Hasty guest;
    EXPECT_TRUE(guest.Tap(kPlace, c.commandMs)) << c.what;
    guest.tick += c.pause;
    shown = c.now;
    EXPECT_EQ(guest.Tap(c.at), c.passes) << c.what;
  }
}

TEST(Touches, WhoHammersIsHeardNowAndThen) {
  Hasty guest;
  std::string heard;
  // The taps come 120 ms apart and the one with index 13 is heard again, 1560 ms after the first.
  // The 300 ms added below leave 360 ms since the last lift, enough for a fresh tap.
  for (int i = 0; i < 26; ++i) heard += guest.Tap() ? '!' : '.';
  EXPECT_EQ(heard, "!............!............");
  guest.tick += 300;
  EXPECT_TRUE(guest.Tap());
}

TEST(Touches, TypingIsAsFastAsThePanel) {
  Hasty guest(Keys);
  shown.counts = true;
  for (int x : {200, 200, 800, 800, 800, 800, 840, 800})  // YY8888, and keys that lie close together
    EXPECT_TRUE(guest.Tap({x, 300})) << x;
  shown.counts = false;
  // A key that does not count as a letter is heard straight after the typing, but its own quick
  // repeat is not.
  EXPECT_TRUE(guest.Tap({840, 300})) << "OK beside the last digit";
  EXPECT_FALSE(guest.Tap({840, 300}));
}

TEST(Touches, ATapMeansWhatStoodThereWhenItBegan) {
  Hasty guest;
  // Thirty days are 2,592,000,000 ms, more than a signed 32-bit number holds. What has been shown
  // that long must still count as older than the touch.
  constexpr int64_t kWeeks = 30LL * 24 * 3600 * 1000;
  shown.since = MomentOf(guest.tick) - kWeeks;
  EXPECT_TRUE(guest.Tap());
  guest.tick += 300;
  // The content appeared one millisecond after the finger came down, so the guest cannot have
  // meant it. The next tap begins later than that, yet is refused as belonging to the first.
  shown.since = MomentOf(guest.tick) + 1;
  EXPECT_FALSE(guest.Tap());
  EXPECT_FALSE(guest.Tap()) << "its second half";
  guest.tick += 300;
  EXPECT_TRUE(guest.Tap());
}

TEST(Touches, AFingerThatRestsWhileOthersComeMeansNoneOfThem) {
  Hasty guest;
  ASSERT_TRUE(guest.touches.Begins(guest.tick, kPlace));
  guest.touches.HasPressed();
  shown.meaning.record = 7;
  const auto end = guest.touches.Ends(guest.tick + 500, kPlace);
  ASSERT_TRUE(end) << "the window hears that it lifts";
  // The negative x lies outside every button, so the window can end its press without running a
  // command.
  EXPECT_LT(end->x, 0) << "but of no tap";
  guest.tick += 2000;
  ASSERT_TRUE(guest.touches.Begins(guest.tick, kPlace));
  guest.touches.HasPressed();
  shown.meaning.record = 8;
  // Lifted far from where it began, the touch is a drag, and the real place is handed on although
  // the record below has changed.
  EXPECT_EQ(guest.touches.Ends(guest.tick + 500, kElsewhere)->x, kElsewhere.x) << "a drag goes on";
}

TEST(Touches, TheSecondHalfOfADoubleTapMayDrag) {
  Hasty guest;
  ASSERT_TRUE(guest.Tap());
  ASSERT_FALSE(guest.touches.Begins(guest.tick, kPlace));
  // Five pixels are below the limit of 18, thirty are above it. The drag then starts with the time
  // and place at which the finger came down, not where it is now.
  EXPECT_FALSE(guest.touches.BeginsDrag({kPlace.x + 5, kPlace.y}, 18));
  const auto start = guest.touches.BeginsDrag({kPlace.x + 30, kPlace.y}, 18);
  ASSERT_TRUE(start);
  EXPECT_EQ(start->tick, guest.tick);
  EXPECT_EQ(start->place.x, kPlace.x);
  EXPECT_TRUE(guest.touches.Passes());
  EXPECT_FALSE(guest.touches.BeginsDrag({kPlace.x + 60, kPlace.y}, 18)) << "once";
  EXPECT_TRUE(guest.touches.Ends(guest.tick + 200, {kPlace.x + 300, kPlace.y}));
  guest.tick += 250;
  ASSERT_TRUE(guest.Tap()) << "that was no tap";
  ASSERT_FALSE(guest.touches.Begins(guest.tick, kPlace));
  ASSERT_TRUE(guest.touches.BeginsDrag({kPlace.x + 20, kPlace.y}, 18));
  // This finger slipped 20 pixels and lifted after 60 ms. The drag has begun, so its end is
  // reported, but with a negative x that presses nothing.
  EXPECT_LT(guest.touches.Ends(guest.tick + 60, {kPlace.x + 20, kPlace.y})->x, 0)
      << "nor does a slip make one";
}

TEST(Touches, AFingerRestsUntilItLeaves) {
  Hasty guest;
  EXPECT_FALSE(guest.touches.Rests(kPlace));
  ASSERT_TRUE(guest.touches.Begins(guest.tick, kPlace));
  shown.meaning.windows[2] = 7;
  EXPECT_TRUE(guest.touches.Rests(kPlace)) << "it presses nothing that has come up under it";
  // Rests holds only for the very place where the touch began; even one pixel beside it is taken
  // for a new finger.
  EXPECT_FALSE(guest.touches.Rests({kPlace.x + 1, kPlace.y}))
      << "its release was lost: this is another touch";
  ASSERT_TRUE(guest.touches.Ends(guest.tick + 60, kPlace));
  EXPECT_FALSE(guest.touches.Rests(kPlace));
}

TEST(Touches, TwoGuestsWhoTapInTurnRunNothingNewEither) {
  Hasty guests;
  EXPECT_TRUE(guests.Tap());
  EXPECT_TRUE(guests.Tap(kElsewhere));
  // It comes 240 ms after the first tap on the same button, but a tap elsewhere lies between them,
  // so it is not a double one.
  EXPECT_TRUE(guests.Tap()) << "he has gone on, and comes back";
  // Now the button under both places is new. Both taps are refused, so the filter has to remember
  // more than the latest place.
  shown.meaning.button = kSong;
  EXPECT_FALSE(guests.Tap(kElsewhere));
  EXPECT_FALSE(guests.Tap());
}

}  // namespace
}  // namespace ktv
