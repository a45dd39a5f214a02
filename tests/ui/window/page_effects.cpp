// Pages that slide, follow the finger or glide in, and the frosted screen behind pop-ups.
#include "ui/window/motion/page_effects.h"

#include "ui/bars/left_top_panel.h"
#include "ui/screen.h"
#include "ui/window/motion/page_slides.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv {
namespace {

using namespace tests;

// Alpha is the top byte, then red, green and blue, so all three colours are opaque. Each has one
// channel at 0xC0 and the others at zero, which lets a blurred mix be recognised by its channels.
constexpr uint32_t kRed = 0xFFC00000, kBlue = 0xFF0000C0, kGreen = 0xFF00C000;
constexpr KRRect kScreenArea = {0, 0, 1280, 720};

class PageEffects : public Panel {
 protected:
  PageEffects() {
    // Red is the first page of Pages(), blue the second and green what lies around them, so a
    // pixel's colour tells where it came from.
    ClearArea(ghScrMemBackgroundDC, kScreenArea, kGreen);
    ClearArea(ghScrMemDC, kScreenArea, kGreen);
    ClearArea(ghBlurDC, kScreenArea);
    ClearArea(ghScrMemDC2, kScreenArea, kRed);
    ClearArea(ghScrMemDC3, kScreenArea, kBlue);
    Set2DIsDisplay();
    page_.lDBTotal = 1;
    gpCurClientView = &page_;
    gnEffectState = gnLabelViewEffect = 0;
  }
  // The three globals may point into this fixture's own records, so they are cleared before those
  // members are destroyed.
  ~PageEffects() override { gpCurClientView = gpCurTopMenu = gpCurSecondaryTopMenu = nullptr; }

  TwoPages Pages() const {
    return {ghScrMemDC1, ghScrMemDC2, 100, 100, 400, 200, ghScrMemDC3, 100, 100, 400, 200};
  }
  // Only the number, the place and the global pointer are set. Nothing is created or drawn, so the
  // effects see a pop-up without a frame.
  void OpenPopUp(uint32_t module) {
    menu_.dwModuleID = module;
    menu_.rcWindow = {80, 80, 520, 320};
    gpCurTopMenu = &menu_;
  }

  WindowRecord page_, menu_;
};

// What is seen of the area at its start, where the pages meet, and at its end.
TEST_F(PageEffects, AFingerPullsTheNeighbourIn) {
  struct Case {
    void (*drag)(const TwoPages&, int);
    bool popUp;
    int offset, x, y;  // the first pixel that differs from the area's first one
    uint32_t first, last;
  };
  // The area spans x 100 to 499 and y 100 to 299. An offset of 100 puts the seam at x 200, one of
  // -100 at 500 - 100 = 400. The odd offset 5 is expected to uncover six pixels, hence 106. The
  // pop-up's list moves vertically: 50 gives row 150, and -50 gives 300 - 50 = 250.
  const Case cases[] = {
      {KM_MOVEPAGE_CLIENTVIEW, false, 100, 200, 150, kBlue, kRed},
      {KM_MOVEPAGE_CLIENTVIEW, false, -100, 400, 150, kRed, kBlue},
      {KM_MOVEPAGE_CLIENTVIEW, false, 5, 106, 150, kBlue, kRed},
      {KM_MOVEPAGE_TOPLIST, true, 50, 150, 150, kBlue, kRed},
      {KM_MOVEPAGE_TOPLIST, true, -50, 150, 250, kRed, kBlue},
  };
  for (const Case& c : cases) {
    // The pop-up stays open for the rest of the loop, so its cases have to come last.
    if (c.popUp) OpenPopUp(0xF010000);
    c.drag(Pages(), c.offset);
    const Seen seen = See();
    // The step back from the seam follows the direction of the motion, sideways for a page and
    // upwards for the pop-up's list. It finds the last pixel of the first colour.
    const int dx = c.popUp ? 0 : 1, dy = 1 - dx;
    EXPECT_EQ(seen.At(100, 100), c.first) << c.offset;
    EXPECT_EQ(seen.At(c.x - dx, c.y - dy), c.first) << c.offset;
    EXPECT_EQ(seen.At(c.x, c.y), c.last) << c.offset;
    EXPECT_EQ(seen.At(499, 299), c.last) << c.offset;
  }
}

TEST_F(PageEffects, LetGoAPageComesBackOrGoesOn) {
  OpenPopUp(0xF010000);
  // Even 199, one short of the area's height of 200, brings the first page back. Samples near both
  // ends of the area show that no strip of the neighbour is left.
  KM_TRAGBUTTONUP_TOPLIST(Pages(), 199);
  EXPECT_EQ(See().At(300, 110), kRed);
  EXPECT_EQ(See().At(300, 290), kRed);
  gpCurTopMenu = nullptr;
  KM_TRAGBUTTONUP_VIP(Pages(), -60, true);
  EXPECT_EQ(See().At(110, 200), kBlue);
  EXPECT_EQ(See().At(490, 200), kBlue);
}

TEST_F(PageEffects, ASlideLeavesOnlyTheEndForTheCaller) {
  // The page enters from the right, so blue ten pixels from the left edge proves that it has
  // almost arrived. The opposite slide is sampled near the right edge for the same reason.
  KM_LEFTTORIGHTORCLIENTVIEW(Pages());
  EXPECT_EQ(See().At(110, 200), kBlue) << "came in from the right";
  KM_RIGHTTOLEFTORCLIENTVIEW(Pages());
  EXPECT_EQ(See().At(490, 200), kBlue);
  EXPECT_EQ(gnSaveFrame3, 15);
}

// They stand outside the test so that the callbacks can fill them without capturing anything.
// play() empties them before each run.
std::vector<float> offsets, depths;
int rests;

TEST_F(PageEffects, APageGlidesInAndFadesAway) {
  auto play = [] {
    offsets.clear();
    depths.clear();
    rests = 0;
    ClientViewInitEffects(
        [](float offset, float opacity, float depth) {
          offsets.push_back(offset);
          depths.push_back(depth);
          EXPECT_FLOAT_EQ(opacity, 1 - depth);
        },
        [] { ++rests; });
  };
  play();
  ASSERT_EQ(offsets.size(), 69u);
  EXPECT_FLOAT_EQ(offsets.front(), 1280);
  // After ten steps 586.1 of the 1280 pixels are left: more than half the way is done in about a
  // seventh of the steps, so the glide slows down towards its end.
  EXPECT_NEAR(offsets[10], 586.1, 0.1);
  EXPECT_FLOAT_EQ(offsets.back(), 0);

  gnEffectState = 5;
  play();
  // State 5 fades instead of gliding: depth ends at 1, which makes the opacity 0. The state then
  // falls back to 0, so the fade is not played twice.
  ASSERT_EQ(depths.size(), 16u);
  EXPECT_FLOAT_EQ(depths.back(), 1) << "away from the guest";
  EXPECT_EQ(gnEffectState, 0);

  gnEffectState = 3;
  play();
  EXPECT_EQ(rests, 1);
  // With no records there is nothing to glide in, and the page is put at rest once although the
  // state is 0.
  page_.lDBTotal = 0;
  gnEffectState = 0;
  play();
  EXPECT_EQ(rests, 1);
  OpenPopUp(0xF010000);
  play();
  EXPECT_EQ(rests, 0) << "a pop-up covers it";
  EXPECT_TRUE(offsets.empty());
}

TEST_F(PageEffects, ThePageIsBlurredBehindAPopUp) {
  LoadPictures();
  // The pop-up spans x 80 to 520, so its middle is 300, just where red ends and the fixture's
  // green begins.
  ClearArea(ghScrMemDC, {0, 0, 300, 720}, kRed);  // an edge below the pop-up's middle
  OpenPopUp(0xF400000);
  TopmenuBlur();
  EXPECT_EQ(*PixelsOf(ghBlurDC, 80, 80) >> 24, 0u) << "its corners are cut";
  EXPECT_EQ(*PixelsOf(ghBlurDC, 300, 90) >> 24, 0xFFu);
  // Unblurred, this pixel would be plain green with no red at all. Both channels above 0x18 show
  // that the two sides have run into each other.
  const uint32_t soft = *PixelsOf(ghBlurDC, 300, 200);
  EXPECT_GT(soft >> 16 & 0xFF, 0x18u);
  EXPECT_GT(soft >> 8 & 0xFF, 0x18u);
  EXPECT_EQ(*PixelsOf(ghBlurDC, 600, 400), 0u) << "the rest is left alone";
}

// A card whose photo is missing, or a photo with round corners of its own.
TEST_F(PageEffects, CutCornersBringNothingIntoAPicture) {
  LoadPictures();
  // Cutting may only take opacity away. The transparent pixel near the upper corner must stay 0,
  // the outermost red one must go, and the one at 89, 89 must keep its full colour.
  ClearArea(ghScrMemDC2, {0, 0, 100, 50});  // the upper half is transparent, the lower one red
  PhoneAppendMediaQRCircle(ghScrMemDC2, 0, 0, 100, 100, 1);
  EXPECT_EQ(*PixelsOf(ghScrMemDC2, 90, 10), 0u);
  EXPECT_EQ(*PixelsOf(ghScrMemDC2, 99, 99), 0u);
  EXPECT_EQ(*PixelsOf(ghScrMemDC2, 89, 89), kRed);
}

}  // namespace
}  // namespace ktv
