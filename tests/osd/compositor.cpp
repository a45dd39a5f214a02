// Slots on the plane: places, order, movement and what hides them all.
#include <gtest/gtest.h>

#include "ktv/confession.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "osd/drawing.h"
#include "osd/plane.h"
#include "widget/krdc.h"

namespace ktv {
namespace {

constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF;

// Without rounding each pixel has exactly the given colour, which lets the tests compare single
// points.
MemoryDC Card(int width, int height, uint32_t colour) {
  MemoryDC card = NewOsdPicture(width, height);
  FillRoundedBox(card.get(), {0, 0, width, height}, 0, colour);
  return card;
}

TEST(Compositor, ScalesDesignUnitsToBothPlanesAndKeepsThemInside) {
  struct Case {
    int lines;
    KMRect design, plane;
  };
  // Design units are 1920 wide. On 1280 x 720 the factor is 2/3 and ten lines are added: y 150
  // becomes 100 + 10. On 720 x 480 it is 0.375 both ways and 30 lines are added: y 80 becomes 30 +
  // 30. The second and fourth rectangles would then pass the lower edge, 610 + 120 and 405 + 150,
  // and are moved up to 600 and 330.
  const Case cases[] = {
      {720, {300, 150, 600, 90}, {200, 110, 400, 60}},
      {720, {0, 900, 1920, 180}, {0, 600, 1280, 120}},
      {480, {800, 80, 400, 160}, {300, 60, 150, 60}},
      {480, {0, 1000, 80, 400}, {0, 330, 30, 150}},
  };
  for (const Case& c : cases) {
    Plane plane(c.lines);
    KMRect rect = c.design;
    KROsdShowChangeRect(&rect);
    EXPECT_EQ(std::tie(rect.x, rect.y, rect.w, rect.h), std::tie(c.plane.x, c.plane.y, c.plane.w, c.plane.h));
  }
}

TEST(Compositor, HigherSlotsLieOnTopAndWhatMovesLeavesNothingBehind) {
  Plane plane;
  KROsd_ShowPicture(21, Card(100, 100, kRed), 100, 100);
  // Slot 5 is shown later and shares the columns 150 to 199 with slot 21, so the slot's number
  // must decide and not the order of the calls.
  KROsd_ShowPicture(5, Card(100, 100, kBlue), 150, 100);
  ComposeOsd();
  EXPECT_EQ(plane.At(120, 150), kRed);
  EXPECT_EQ(plane.At(180, 150), kRed) << "slot 21 over slot 5";
  EXPECT_EQ(plane.At(220, 150), kBlue);

  gOsdNode[21].destination.x = 1240;  // half of it outside
  ComposeOsd();
  EXPECT_EQ(plane.At(120, 150), 0u);
  // Where slot 21 has left, the picture below it must be drawn again and not only cleared.
  EXPECT_EQ(plane.At(180, 150), kBlue);
  EXPECT_EQ(plane.At(1279, 150), kRed);

  gOsdNode[5].shown = 0;
  gOsdNode[21].opacity = 128;
  ComposeOsd();
  EXPECT_EQ(plane.At(220, 150), 0u);
  // The card is opaque, so its alpha on the plane is the slot's opacity, give or take the
  // rounding.
  EXPECT_NEAR(plane.At(1250, 150) >> 24, 128, 1);
}

TEST(Compositor, WhatPhonesSendLiesOverWhatAlwaysStandsThere) {
  Plane plane;
  for (int slot : {OSDNODE_LOGO, OSDNODE_CAPTION, OSDNODE_GAME, OSDNODE_SCORE, OSDNODE_ADVERTISEMENT})
    KROsd_ShowPicture(slot, Card(100, 100, kRed), 100, 100);
  // Half as wide as the others, so that x 120 tests the order and x 180 proves that the red cards
  // are there at all.
  KROsd_ShowPicture(OSDNODE_PHONEMSG, Card(50, 100, kBlue), 100, 100);
  ComposeOsd();
  EXPECT_EQ(plane.At(120, 150), kBlue);
  EXPECT_EQ(plane.At(180, 150), kRed);
}

TEST(Compositor, NothingBelowAPictureCoversTheVideoInIt) {
  Plane plane;
  KROsd_ShowPictureAroundVideo(OSDNODE_PHONEMSG, Card(100, 100, kBlue), 100, 100, {20, 20, 60, 40});
  KROsd_ShowPicture(OSDNODE_CAPTION, Card(400, 30, kRed), 50, 130);
  ComposeOsd();
  EXPECT_EQ(plane.At(60, 140), kRed);
  EXPECT_EQ(plane.At(110, 140), kBlue);
  EXPECT_EQ(plane.At(120, 120), 0u);
  EXPECT_EQ(plane.At(179, 159), 0u);
  EXPECT_EQ(plane.At(180, 159), kBlue);
  gOsdNode[OSDNODE_CAPTION].destination.x = 140;  // a part of it is drawn anew
  ComposeOsd();
  EXPECT_EQ(plane.At(150, 140), 0u);
  // Once the card has gone, so has its opening, and the caption must fill the place without being
  // shown again.
  KROsd_ReleaseOsdNode(OSDNODE_PHONEMSG);
  ComposeOsd();
  EXPECT_EQ(plane.At(150, 140), kRed);
}

TEST(Compositor, ACodeCanBeReadAmongTheLyrics) {
  Plane plane;
  for (int slot : {OSDNODE_LYRIC, OSDNODE_TRANSLYRIC, OSDNODE_INFOBAR, OSDNODE_CAPTION})
    KROsd_ShowPicture(slot, Card(100, 100, kRed), 100, 100);
  for (int slot : {OSDNODE_ADVERTISEMENT, OSDNODE_TALENTSHOW, OSDNODE_USERCODE, OSDNODE_CODEPICTURE}) {
    KROsd_ShowPicture(slot, Card(50, 100, kBlue), 100, 100);
    ComposeOsd();
    EXPECT_EQ(plane.At(120, 150), kBlue) << slot;
    // Each code is released before the next is shown, otherwise a blue card left over could pass
    // the check for a later slot.
    KROsd_ReleaseOsdNode(slot);
  }
}

TEST(Compositor, TheNextSongsNameIsReadOverACodeThatStaysLonger) {
  Plane plane;
  KROsd_ShowPicture(OSDNODE_CODEPICTURE, Card(100, 100, kRed), 100, 100);
  KROsd_ShowPicture(OSDNODE_NEXTSONG, Card(50, 100, kBlue), 100, 100);
  ComposeOsd();
  EXPECT_EQ(plane.At(120, 150), kBlue);
}

TEST(Compositor, StretchesASlotsPictureAndShowsWhatIsDrawnLater) {
  Plane plane;
  KROsd_InitOsdNode(22, 0, 0, 1920, 300, 1);
  // Shown while still empty. The second pass must notice what was drawn into the slot after the
  // first.
  gOsdNode[22].shown = 1;
  ComposeOsd();
  EXPECT_EQ(plane.At(640, 100), 0u);
  {
    // The block ends the drawing before the next pass.
    OsdDrawing drawing(22);
    // Covers 960 of the slot's 1920 units, thus 640 of the plane's 1280 pixels: x 600 is red and x
    // 680 still empty.
    MemoryDC card = Card(960, 300, kRed);
    KROsdBitBlt(drawing.Context(), 0, 0, 960, 300, card.get(), 0, 0);
  }
  ComposeOsd();
  EXPECT_EQ(plane.At(600, 100), kRed);
  EXPECT_EQ(plane.At(680, 100), 0u);
  EXPECT_EQ(plane.At(600, 5), 0u) << "it begins ten lines down";
}

TEST(Compositor, AFireAlarmHidesEverything) {
  Plane plane;
  KROsd_ShowPicture(3, Card(1280, 720, kRed), 0, 0);
  ComposeOsd();
  gFireStatus = 1;
  ComposeOsd();
  EXPECT_EQ(plane.At(640, 360), 0u);
  // No slot is shown again after the alarm. The pictures have to be kept under it and come back
  // with the next pass.
  gFireStatus = 0;
  ComposeOsd();
  EXPECT_EQ(plane.At(640, 360), kRed);
}

TEST(Compositor, AConfessionShowsItsNamesAloneAndByTheVideosTime) {
  Plane plane;
  KROsd_ShowPicture(OSDNODE_CONFESS, Card(100, 100, kRed), 0, 0);
  KROsd_ShowPicture(3, Card(100, 100, kBlue), 200, 0);
  auto record = std::make_shared<ConfessRecord>();
  record->VideoFirStartTime = 1000;
  record->VideoFirEndTime = 11000;
  SetConfessingData(record);
  SetConfessingFlag(1);
  struct Case {
    int kind, time;
    uint32_t alpha;
  };
  // The names fade in over 3000 from the start at 1000 and out over 3000 before the end at 11000:
  // 2500 is half way in, 1500 of 3000, and gives 127, as 9500 does on the way out. With an
  // ordinary song they are hidden, whatever the time.
  const Case cases[] = {{SONGPLAY_CONFESS, 900, 0},     {SONGPLAY_CONFESS, 2500, 127},
                        {SONGPLAY_CONFESS, 6000, 255},  {SONGPLAY_CONFESS, 9500, 127},
                        {SONGPLAY_CONFESS, 11000, 0},   {SONGPLAY_CONFESS2, 1000, 127},
                        {SONGPLAY_CONFESS2, 9000, 255}, {VIDEO_SONG, 5000, 0}};
  for (const Case& c : cases) {
    SayWhatOpens(c.kind);
    gnConfessVideoTime = c.time;
    ComposeOsd();
    EXPECT_NEAR(plane.At(50, 50) >> 24, c.alpha, 1) << c.kind << " at " << c.time;
    // Slot 3 stays shown throughout, yet none of it may be seen while the confession's flag is
    // set, not even when the names are transparent.
    EXPECT_EQ(plane.At(250, 50), 0u);
  }
  SetConfessingFlag(0);
  SetConfessingData(nullptr);
  SayWhatOpens(VIDEO_NONE);
  ComposeOsd();
  EXPECT_EQ(plane.At(250, 50), kBlue);
}

// One job replaces and releases a slot's picture, with changing sizes, while the passes draw. The
// other moves its slot by one pixel for each pass, so x above 50 means that more than 50 passes
// got through.
TEST(CompositorThreads, DrawsWhileOwnersComeAndGo) {
  Plane plane;
  StartJob("owner", [](Worker& self) {
    for (int n = 0; !self.Stopping(); ++n) {
      KROsd_ShowPicture(3, Card(50 + n % 50, 50, kRed), n % 1280, 10);
      if (n % 7 == 0) KROsd_ReleaseOsdNode(3);
    }
  });
  StartJob("mover", [](Worker& self) {
    KROsd_InitOsdNode(5, 0, 200, 200, 200, 0);
    gOsdNode[5].shown = 1;
    while (KROsd_WaitForPass(self)) ++gOsdNode[5].destination.x;
  });
  EXPECT_TRUE(plane.Until([&] { return gOsdNode[5].destination.x > 50; }));
}

}  // namespace
}  // namespace ktv
