/*
 * Draws scroll bars, page counts and texts into a memory picture and checks where they end, from
 * the pixels or from the widths that the canvas returns. Tests that look at pixels first clear the
 * corner of ghScrMemDC2 that Drawn searches, because the picture is shared and older drawing would
 * count as well. The text tests hold measuring, fitting and drawing against each other, some of
 * them for both ways of laying out a line. The last two check a window's list of buttons and a
 * table of captions instead.
 */
#include "ui/window/window_tools.h"

#include "ui/screen.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/krdc.h"
#include "widget/texts.h"

namespace ktv::tests {
namespace {

using WindowTools = Panel;

// The smallest rectangle around what was drawn.
KRRect Drawn(HDC in) {
  // It starts inside out, so that the first pixel found sets all four edges; an empty picture
  // gives it back unchanged. Right and bottom lie one past the last pixel. Only 400 by 300 pixels
  // are searched, so anything drawn further out goes unnoticed.
  KRRect found = {kPanelWidth, kPanelHeight, 0, 0};
  for (int y = 0; y < 300; ++y)
    for (int x = 0; x < 400; ++x)
      if (*PixelsOf(in, x, y))
        found = {std::min(found.left, x), std::min(found.top, y), std::max(found.right, x + 1), y + 1};
  return found;
}

TEST_F(WindowTools, AShortScrollBarKeepsRoomForItsCaps) {
  LoadPictures();
  gpCurTopMenu = &gTopMenu[kWordCountMenu];
  gpCurTopMenu->rcWindow = {100, 20, 400, 300};
  ClearArea(ghScrMemDC2, {0, 0, 400, 300});
  ScrollBarOnTopMenuDraw(ghScrMemDC2, 10, 0, 8, 200, 30, 5, 0);
  const KRRect bar = Drawn(ghScrMemDC2);
  EXPECT_EQ(bar.top, 50);
  // Both end pieces keep their full height and 18 rows remain between them. The heights are taken
  // from the loaded pictures, so other pictures need no new numbers here.
  EXPECT_EQ(bar.bottom, 50 + gScrollBarDcInfo_st[0].nHeight + 18 + gScrollBarDcInfo_st[2].nHeight);
  // The pop-up begins at x 100 and the bar is drawn 10 further in and 8 wide, hence 110 to 118.
  EXPECT_TRUE(bar.left >= 110 && bar.right <= 118);

  // The pop-up is given some data to lose: TopMenuTextureInit has to release it, clear
  // gpCurTopMenu and leave a picture in slot 304, which the test drops again.
  gpCurTopMenu->pData.reset(malloc(4));
  TopMenuTextureInit(kWordCountMenu);
  EXPECT_TRUE(gh3DImage[304] && !gTopMenu[kWordCountMenu].pData && !gpCurTopMenu);
  DropPictureSlot(304);
}

TEST_F(WindowTools, ThePageCountStandsInTheMiddle) {
  ClearArea(ghScrMemDC2, {0, 0, 400, 300});
  KRDrawPageCount(ghScrMemDC2, 0, 7, {100, 50, 300, 80});
  const KRRect text = Drawn(ghScrMemDC2);
  EXPECT_NEAR((text.left + text.right) / 2, 200, 15);
}

TEST_F(WindowTools, LettersAndDigitsEndWhereTheyShould) {
  const char* const text = "Li 128.50";
  ClearArea(ghScrMemDC2, {0, 0, 400, 300});
  Canvas(ghScrMemDC2).WriteRight(300, 50, text, {.size = 24});
  // Two pixels are allowed because the ink of a last digit may stop short of the width reserved
  // for it.
  EXPECT_NEAR(Drawn(ghScrMemDC2).right, 300, 2);
  ClearArea(ghScrMemDC2, {0, 0, 400, 300});
  Canvas(ghScrMemDC2).WriteCentred(200, 50, text, {.size = 24});
  const KRRect centred = Drawn(ghScrMemDC2);
  EXPECT_NEAR((centred.left + centred.right) / 2, 200, 2);
}

TEST_F(WindowTools, NoCharacterIsCutWhereALineGoesOnBelow) {
  // With 24 pixels to a character the box ends at 20 + 72 + 10 = 102, while the fourth character
  // runs from 92 to 116.
  constexpr int kSize = 24, kLeft = 20,
                kRight = kLeft + 3 * kSize + 10;  // the fourth character begins inside
  Canvas canvas(ghScrMemDC2);
  for (bool laidOut : {false, true}) {
    const TextStyle style = {.size = kSize, .laidOut = laidOut};
    ClearArea(ghScrMemDC2, {0, 0, 400, 300});
    canvas.WriteIn({kLeft, 50, 390, 50 + kSize}, "国国国国", style);
    // One wide line shows how far four whole characters reach. In the narrow box of two lines the
    // first one must reach just as far, beyond the box, instead of being cut at 102.
    const int whole = Drawn(ghScrMemDC2).right;
    ClearArea(ghScrMemDC2, {0, 0, 400, 300});
    canvas.WriteIn({kLeft, 50, kRight, 50 + 2 * kSize}, "国国国国国", style);
    EXPECT_EQ(Drawn(ghScrMemDC2).right, whole) << laidOut;
  }
}

TEST_F(WindowTools, WhatFitsIsWhatIsDrawn) {
  Canvas canvas(ghScrMemDC2);
  for (bool laidOut : {false, true}) {
    const TextStyle style = {.size = 20, .laidOut = laidOut};
    const std::string title = "Lanterns On The Water";
    const int width = canvas.Width(title, style);
    EXPECT_LT(width, 260) << "a song's line";
    EXPECT_EQ(canvas.Fit(title, style, width), title);
    // One pixel too few may cost no more than two bytes of length, and the result must really fit.
    // Three characters of 20 pixels need 60, so a width of 50 has room for two.
    const std::string cut = canvas.Shortened(title, style, width - 1);
    EXPECT_GE(cut.size(), title.size() - 2) << cut;
    EXPECT_LE(canvas.Width(cut, style), width - 1);
    EXPECT_EQ(canvas.Fit("国国国", style, 50), "国国");
  }
}

TEST_F(WindowTools, ATextThatIsCutEndsBeyondItsEdge) {
  Canvas canvas(ghScrMemDC2);
  const TextStyle style = {.size = 20};
  // The text would run from 10 to 70 and is cut at 60, but the result is the end of the whole
  // text. A caller sees from a value beyond its limit that something was cut, even when nothing
  // was drawn.
  EXPECT_EQ(canvas.Write(10, 50, "国国国", style, 60), canvas.Write(10, 50, "国国国", style));
  EXPECT_GT(canvas.Write(50, 50, "国", style, 60), 60) << "nothing of it fits";
}

TEST_F(WindowTools, ALimitInBytesIsTheWidthOfSoMuchChinese) {
  Canvas canvas(ghScrMemDC2);
  const TextStyle style = {.size = 20};
  // A Chinese character counts as two bytes here, whatever it takes in this source: 4 bytes are
  // two characters, and 5 are a letter and two. The dots come on top of the limit.
  EXPECT_EQ(canvas.Limited("一二三", style, 4), "一二..");
  EXPECT_EQ(canvas.Limited("a一二三", style, 5), "a一二..");
  EXPECT_EQ(canvas.Limited("一二", style, 4), "一二");
  EXPECT_EQ(canvas.Limited("WWWWWWWWWW", style, 10), "WWWWWWWWWW") << "never less than the bytes";
  // These are 29 bytes with a limit of 28, but the letters are narrow and fit the width of 14
  // Chinese characters, so nothing is cut.
  EXPECT_EQ(canvas.Limited("Lanterns in still little inns", style, 28), "Lanterns in still little inns");
}

TEST_F(WindowTools, OnlyTheBoxsOwnTextsSwitchFonts) {
  Canvas canvas(ghScrMemDC2);
  const TextStyle style = {.size = 20};
  EXPECT_GT(canvas.Width("#1#", style), canvas.Width("1", style));
  // In a mixed text the marks only choose a font and take no room. In any other text they are
  // drawn like the rest, and Fit must not take them out of it.
  EXPECT_EQ(canvas.Width({"#1#", Script::kMixed}, style), 0);
  EXPECT_EQ(canvas.Fit("我在#5#包厢", style, 85), "我在#5#") << "no half of what a guest wrote";
  // A name brings its code page with it: these are three letters of it, and six marks of another one.
  const SongName minato("\x82\xDD\x82\xC8\x82\xC6", Script::kJapanese);
  ClearArea(ghScrMemDC2, {0, 0, 400, 300});
  canvas.Write(10, 50, minato, style);
  // One row of pixels through the letters is kept as a copy, because the picture is cleared before
  // each of the other drawings.
  std::vector<uint32_t> named(WidthOf(ghScrMemDC2));
  std::copy_n(PixelsOf(ghScrMemDC2, 0, 60), named.size(), named.begin());
  for (Script script : {Script::kChinese, Script::kMixed}) {  // as the box's texts in a Japanese interface
    ClearArea(ghScrMemDC2, {0, 0, 400, 300});
    canvas.Write(10, 50, {minato.text, script}, {.font = 4, .size = 20});
    EXPECT_TRUE(std::equal(named.begin(), named.end(), PixelsOf(ghScrMemDC2, 0, 60)));
  }
}

TEST_F(WindowTools, OnlyTheFirstOfTwoLikeButtonsIsRemoved) {
  WindowRecord window;
  for (int x : {10, 20}) AddButton(window, 7, {x, 0, x + 5, 5});
  RemoveFromChain(window, 8);
  // Removing 8, which no button has, must change nothing. Removing 7 then takes the one at x 10
  // and leaves the one at 20.
  RemoveFromChain(window, 7);
  ASSERT_EQ(window.Hotspots().size(), 1u);
  EXPECT_EQ(window.Find(7)->rcHotspot.left, 20);
}

TEST_F(WindowTools, TheMastersTabsGetTheirCaptionsBack) {
  // Done twice, to show that a second reset does not build on what the first one left.
  for (int times = 0; times < 2; ++times) ResetKMasterTypeName();
  EXPECT_STREQ(UserText(329), "全国达人");
}

}  // namespace
}  // namespace ktv::tests
