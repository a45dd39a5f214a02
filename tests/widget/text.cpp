// Texts: where they wrap, end and are cut, and that what is measured is what is drawn.
#include "widget/text.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstring>
#include <string>
#include <thread>
#include <tuple>
#include <vector>

#include "widget/faces.h"
#include "widget/glyph_slots.h"
#include "widget/osd_text.h"

namespace ktv {
namespace {

// Pins down the text drawers by what they leave on paper: where lines break, how far ink reaches,
// which bytes fit, and whether measuring agrees with drawing. Most tests draw on a Paper of known
// font index and size and compare the bounds of its ink, with a tolerance of a pixel or two for
// the glyphs' bearings. Lengths and counts of text are in bytes, so a Chinese character counts as
// two. DrawPage makes the reference page for the tests of the glyph cache, whose limit is global
// and has to be put back after a change.
const char kEight[] = "月亮代表我的心唱";

TEST(Fonts, TwoByteCharactersBecomeCodePoints) {
  // The group chooses the character set, so the same code can mean different things: 0xb0a1 is
  // 0x554a in group 0 and 0xac00 in group 2. Codes without a character do not fail; they give a
  // space, a question mark or 0, depending on the group.
  const struct {
    int group;
    uint16_t code, codePoint;
  } characters[] = {{0, 0x8140, 0x4e02}, {0, 0xb0a1, 0x554a}, {0, 0xd6d0, 0x4e2d}, {0, 0xa3c1, 0xff21},
                    {0, 0xa1a1, 0x3000}, {0, 0xfe50, 0x3000}, {0, 0xfe81, 0x3000}, {1, 0x8140, 0x3000},
                    {1, 0x82a0, 0x3042}, {1, 0x8340, 0x30a1}, {1, 0x889f, 0x4e9c}, {1, 0xe040, 0x6f3e},
                    {1, 0xeb40, '?'},    {2, 0xb0a1, 0xac00}, {2, 0xc8fe, 0xd79d}, {2, 0xcaa1, 0x4f3d},
                    {2, 0xa1a1, 0x3000}, {2, 0xacf1, 0x044f}, {2, 0xada1, 0},      {2, 0xc9a1, 0},
                    {2, 0xfea1, 0},      {2, 0xa2e6, 0},      {2, 0x80a1, 0}};
  for (auto [group, code, codePoint] : characters)
    EXPECT_EQ(CodePoint(group, code), codePoint) << std::hex << code;
  EXPECT_EQ(jisx0208_1_char_offset(0x82a0), 2110);
  for (int group = 0; group < 3; ++group)
    for (int code = 0; code < 0x10000; ++code) CodePoint(group, code);  // never outside the tables
}

TEST(Fonts, ColoursByTheirNumber) {
  // The path is cut to 255 characters. The eight numbers become the colours 1 to 8, and ids
  // outside that range fall back to colour 1.
  EXPECT_STREQ(InitTrueTypeFont("", std::string(400, 'x').c_str(), 1, 2, 3, 4, 5, 6, 7, 8),
               std::string(255, 'x').c_str());
  EXPECT_EQ(ColorID2RGB(8), 0xff000008u);
  for (int id : {0, 1, 9, -1}) EXPECT_EQ(ColorID2RGB(id), 0xff000001u);
  // Five bits for each colour below a top bit that is set: red 0xff becomes 31 << 10, which with
  // 0x8000 gives 0xfc00.
  const std::pair<uint32_t, int> pixels[] = {
      {0xffffff, 0xffff}, {0, 0x8000}, {0xff0000, 0xfc00}, {0x00ff00, 0x83e0}, {0x0000ff, 0x801f}};
  for (auto [colour, pixel] : pixels) EXPECT_EQ(KRHDC_RGB2Pixel(nullptr, colour), pixel);
}

TEST(Fonts, RefusedOnesStayWithTheCaller) {
  // Lives on the stack, so a refused call may neither keep nor free it. Face 0 is in use, and a
  // refusal must not disturb it.
  char noFont[100] = "no font";
  for (int face : {-1, 0, 4}) EXPECT_EQ(SetTrueTypeFont(face, noFont, sizeof noFont), 0);
  Paper paper(100, 40);  // face 0 still draws
  KRRect box = {0, 0, 100, 40};
  KRHDC_drawString_BF(paper, &box, Text("a"), 0);
  EXPECT_GT(paper.Ink().right, 0);
}

TEST(Texts, WrapWhileAnotherLineFits) {
  // Five characters of 20 fill the width of 100, which leaves three for a second line. Whether it
  // is drawn depends on two sizes fitting: 40 is enough and 39 is not. The second line starts at
  // 22, so its ink ends at 42, below the box. The drawer leaves box.top at the last line.
  const struct { int bottom, result, top, inkBottom; } cases[] = {{40, 1, 22, 42}, {39, 1, 0, 20}};
  for (auto [bottom, result, top, inkBottom] : cases) {
    Paper paper(200, 100, 0, 20);
    KRRect box = {0, 0, 100, bottom};
    EXPECT_EQ(KRHDC_drawString_BF(paper, &box, Text(kEight), 0), result);
    EXPECT_EQ(box.top, top);
    EXPECT_NEAR(paper.Ink().bottom, inkBottom, 2);
    EXPECT_NEAR(paper.Ink().right, 100, 2);
  }
}

TEST(Texts, TakeTheDefaultSizeOfTheirFontIndex) {
  for (auto [fontIndex, size] : {std::pair(0, 24), {1, 30}, {5, 38}}) {
    // Size 0 asks for the default of the font index, which drawing writes back into the font.
    Paper paper(100, 40, fontIndex, 0);
    KRRect box = {0, 0, 100, 40};
    KRHDC_drawString_BF(paper, &box, Text("a"), 0);
    EXPECT_EQ(paper.Font().pixelSize, size);
  }
  // A font index of 9 is refused with 0 and not replaced by another font, as is a null context.
  Paper paper(100, 40, 9, 20);
  KRRect box = {0, 0, 100, 40};
  EXPECT_EQ(KRHDC_drawString_BF(paper, &box, Text("a"), 0), 0);
  EXPECT_EQ(KRHDC_drawString_NewFont(nullptr, &box, Text("a")), 0);
}

TEST(Texts, FontSwitchesInsideATextAreNotDrawn) {
  Paper paper(300, 40, 0, 20), plain(300, 40, 0, 20);
  KRRect box = {0, 0, 300, 40};
  // The switch takes no room, so both papers end at the same column, but it outlasts the call and
  // the context keeps index 5.
  KRHDC_drawString_BF(paper, &box, Text("ab#5#cd"), 0);
  EXPECT_EQ(paper.Font().fontIndex, 5);
  KRHDC_drawString_BF(plain, &box, Text("abcd"), 0);
  EXPECT_EQ(paper.Ink().right, plain.Ink().right);

  // Guests write such things too; what is no font index is text, for drawing and for measuring.
  for (const char* text : {"ab#9#cd", "ab#x#cd", "#", "##"}) {
    Paper guest(300, 40, 0, 20);
    EXPECT_EQ(KRHDC_drawString_BF(guest, &box, Text(text), 0), 1);
    EXPECT_EQ(guest.Font().fontIndex, 0);
    int32_t position = 300;
    // The 1 asks for the length of a given number of bytes. 300 is more than the text has, so the
    // whole of it is measured, and the ink may not reach further than that.
    EXPECT_GE(KRHDC_drawStr_GetLength(guest, Text(text), 300, &position, 1, 0), guest.Ink().right) << text;
    EXPECT_EQ(KRHDC_drawStr_NewFont_GetWordNum(guest, &box, Text(text)), int(strlen(text)));
  }
}

TEST(Texts, LaidOutAsAWholeHaveAChineseFaceOfTheirOwn) {
  Paper paper(100, 40, 0, 20);
  KRHDC& context = *static_cast<KRHDC*>(paper);
  // Both loaders fill the same glyphs array, so the second call overwrites the first. For font
  // index 0 this one takes face 3, the other face 0.
  KRHDC_String_load_NewFont(context, *static_cast<KRString*>(Text("月")));
  EXPECT_EQ(context.glyphs[0].face, 3);
  KRHDC_String_load(context, *static_cast<KRString*>(Text("月")));
  EXPECT_EQ(context.glyphs[0].face, 0);
}

TEST(Texts, AreCutWhereTheyNoLongerFit) {
  Paper paper(400, 40, 0, 20);
  int32_t end = -1;
  KRRect box = {0, 0, 60, 40};
  // Three characters of 20 reach exactly 60, and that counts as too wide: the result is the 4
  // bytes that fit, with the end at 40. At 61 everything fits, and the result is the length plus
  // one, 7 for 6 bytes.
  EXPECT_EQ(KRHDC_drawString_GetStringLength(paper, &box, Text("月亮代"), &end, 0), 4);
  EXPECT_EQ(end, 40);
  box.right = 61;
  EXPECT_EQ(KRHDC_drawString_GetStringLength(paper, &box, Text("月亮代"), &end, 0), 7);
  end = -1;
  // An empty text gives 0 + 1 and leaves end untouched, so the caller has to set it beforehand.
  EXPECT_EQ(KRHDC_drawString_GetStringLength(paper, &box, Text(""), &end, 0), 1);
  EXPECT_EQ(end, -1);

  // With 1 as the fifth argument position is the number of bytes to measure. With 0 it is an
  // output: the bytes that fit into the given width, here two characters of 20 in 45.
  int32_t position = 4;
  int two = KRHDC_drawStr_GetLength(paper, Text("月亮代"), 0, &position, 1, 0);
  EXPECT_EQ(position, 4);
  EXPECT_NEAR(two, 40, 2);
  EXPECT_EQ(KRHDC_drawStr_GetLength(paper, Text("月亮代"), 45, &position, 0, 0), two);
  EXPECT_EQ(position, 4);
  EXPECT_EQ(KRHDC_drawStr_GetLength(paper, Text(""), 45, &position, 0, 0), 0);
}

TEST(Texts, TwoColoursCountBytesAndLoseNoCharacter) {
  const struct {
    const char* text;
    // White goes first for countA bytes, then red for countB, then white again. With counts of 1 a
    // two-byte character is not split: the first takes up the white count, the second stands in
    // red between 20 and 40, and the third is white. A zero in to skips the check of positions.
    int countA, countB, from, to;
  } cases[] = {{"abcdef", 2, 2, 0, 0}, {"月亮代", 1, 1, 20, 40}};
  for (const auto& c : cases) {
    Paper paper(200, 60, 0, 20);
    KRRect box = {0, 0, 200, 60};
    KRHDC_DrawColorStr_BF(paper, &box, Text(c.text), 0xffffffff, 0xffff0000, c.countA, c.countB, 0);
    KRRect red = paper.Ink(0xff0000), white = paper.Ink(0xffffff);
    EXPECT_GT(red.right, 0);
    EXPECT_LT(white.left, red.left);
    EXPECT_GT(white.right, red.right);
    EXPECT_TRUE(!c.to || (red.left >= c.from && red.right <= c.to));
  }
  // A line's last character that lacks room moves to the next line.
  Paper paper(200, 100, 0, 20);
  KRRect box = {0, 0, 50, 100};
  // The 4 white bytes fill 40 of the 50 pixels. The third character would end at 60, so it moves
  // to the second line and must appear there in red.
  KRHDC_DrawColorStr_BF(paper, &box, Text("月亮代表"), 0xffffffff, 0xffff0000, 4, 2, 0);
  KRRect red = paper.Ink(0xff0000);
  EXPECT_TRUE(red.left < 20 && red.top >= 20 && red.bottom <= 42);
}

TEST(Texts, RightAlignedOnesEndAtTheEdge) {
  for (int fontIndex : {0, 3, 6}) {
    Paper paper(300, 80, fontIndex, 20);
    KRRect box = {0, 0, 250, 80};
    KRHDC_drawStr_Right_Aligned(paper, &box, Text("KTV 2026"), 0);
    EXPECT_EQ(box.top, 0);
    KRRect ink = paper.Ink();
    EXPECT_TRUE(ink.right <= 250 && ink.right >= 246) << ink.right;
    EXPECT_GT(ink.left, 130);
  }
  Paper paper(300, 80, 0, 20);
  KRRect box = {150, 0, 250, 80};
  // Eight characters need 160 pixels and the box has 100, so a second line is used, 22 further
  // down.
  KRHDC_drawStr_Right_Aligned(paper, &box, Text(kEight), 0);
  EXPECT_EQ(box.top, 22) << "the beginning stands on the second line";
}

TEST(Texts, SmallOnesAreAsHighInEveryScript) {
  for (int size : {14, 16}) {
    Paper chinese(100, 40, 0, size), korean(100, 40, 6, size);
    KRRect box = {0, 0, 100, size};
    KRHDC_drawString_BF(chinese, &box, Text("\xB9\xD9"), 0);
    // The same two bytes are a character in both sets, so one text serves both papers and only the
    // script differs.
    KRHDC_drawString_BF(korean, &box, Text("\xB9\xD9"), 0);  // 바
    EXPECT_NEAR(korean.Ink().bottom - korean.Ink().top, chinese.Ink().bottom - chinese.Ink().top, 1) << size;
  }
}

// Letters that hang down or stand wide are whole in every language and drawer.
TEST(Texts, NoGlyphIsCut) {
  using Draw = void (*)(KRHDC*, KRRect*, KRString*);
  // The drawers differ in their parameters, so lambdas bring them to one signature. They capture
  // nothing and thus convert to plain function pointers.
  const Draw drawers[] = {
      [](KRHDC* context, KRRect* box, KRString* text) { KRHDC_drawString_BF(context, box, text, 0); },
      [](KRHDC* context, KRRect* box, KRString* text) { KRHDC_drawStr_Right_Aligned(context, box, text, 0); },
      [](KRHDC* context, KRRect* box, KRString* text) { KRHDC_drawString_NewFont(context, box, text); },
      [](KRHDC* context, KRRect* box, KRString* text) { KROsd_DrwBorderString_New(context, box, text); },
  };
  for (const char* letter : {"W", "g", "j", "Q", "_"}) {
    int width = 0, height = 0;
    for (int fontIndex : {0, 3, 6}) {
      for (Draw draw : drawers) {
        Paper paper(200, 80, fontIndex, 30);
        KRRect box = {60, 0, 140, 60};
        draw(paper, &box, Text(letter));
        // Counts white only, so the border that one of the drawers adds does not enter the
        // measure.
        KRRect ink = paper.Ink(0xffffff);
        // The first drawing of a letter sets the size that the other fonts and drawers must match.
        // If nothing was drawn, width stays 0 and the next check fails.
        if (!width) width = ink.right - ink.left, height = ink.bottom - ink.top;
        EXPECT_GT(width, 0);
        EXPECT_EQ(ink.right - ink.left, width) << letter << " " << fontIndex;
        EXPECT_EQ(ink.bottom - ink.top, height) << letter << " " << fontIndex;
      }
    }
  }
}

// ---- Laid out as a whole

TEST(LaidOutTexts, ContinueOnASecondLine) {
  const struct {
    const char* name;
    int bottom, mode, inkBottom;
  } cases[] = {{"room for two", 60, 0, 42},
               {"room for one", 39, 0, 20},
               {"one line only", 60, 1, 20},
               {"wider", 60, 2, 45}};
  for (const auto& c : cases) {
    Paper paper(300, 100, 0, 20);
    KRRect box = {10, 0, 110, c.bottom};
    EXPECT_EQ(c.mode ? KRHDC_drawString_NewFont_BF(paper, &box, Text(kEight), c.mode, 0)
                     : KRHDC_drawString_NewFont(paper, &box, Text(kEight)),
              1);
    EXPECT_NEAR(paper.Ink().bottom, c.inkBottom, 2) << c.name;
    EXPECT_LE(paper.Ink().right, 112) << c.name;
    box.right = 112;  // five characters and the bearing of the last one
    // Measuring takes no mode and goes by the box alone: 39 pixels of height hold one line of five
    // characters, which is 10 bytes, and 60 hold all 16.
    EXPECT_EQ(KRHDC_drawStr_NewFont_GetWordNum(paper, &box, Text(kEight)), c.bottom == 39 ? 10 : 16)
        << c.name;
    EXPECT_NEAR(KRHDC_drawStr_NewFont_GetLength(paper, &box, Text(kEight)), 101, 1) << c.name;
  }
  Paper paper(300, 100, 0, 20);
  // A box that begins left of the paper is refused outright, and nothing is drawn.
  KRRect outside = {-1, 0, 100, 60};
  EXPECT_EQ(KRHDC_drawString_NewFont(paper, &outside, Text(kEight)), 0);
  EXPECT_EQ(paper.Ink().right, 0);
  KRRect box = {0, 0, 50, 100};
  KRHDC_drawString_NewFont_LineFeed(paper, &box, Text(kEight));
  // Lines start at 0, 22 and 44, and the last is 20 high, which makes 64.
  EXPECT_NEAR(paper.Ink().bottom, 64, 2) << "three lines";
}

TEST(LaidOutTexts, KeepTheirFontAndStopAfter512Characters) {
  Paper paper(8000, 40, 1, 20);
  KRRect box = {0, 0, 8000, 30};
  // The switch counts as three bytes here: 2 for the letter and space, 2 for the character, 3 for
  // the switch and 2 for the rest make 9. Unlike the line drawers, this one puts the font back, so
  // index 1 remains.
  EXPECT_EQ(KRHDC_drawStr_NewFont_GetWordNum(paper, &box, Text("a 月#5#b ")), 9);
  EXPECT_EQ(paper.Font().fontIndex, 1);
  EXPECT_EQ(KRHDC_drawStr_NewFont_GetWordNum(paper, &box, Text(std::string(600, 'i'))), 512);
  EXPECT_EQ(KRHDC_drawString_NewFont(paper, &box, Text("")), 1);
}

TEST(LaidOutTexts, TheColoursAlphaFadesThem) {
  // An alpha of 0 does not make the text invisible but counts as opaque, so a plain 0xRRGGBB
  // colour works.
  for (auto [alpha, most] : {std::pair(0x80u, 0x80u), {0x00u, 0xffu}, {0xffu, 0xffu}}) {
    Paper paper(60, 60, 0, 40, alpha << 24 | 0xffffff);
    KRRect box = {0, 0, 60, 60};
    KRHDC_drawString_NewFontWithAlpha(paper, &box, Text("一"));
    uint32_t strongest = 0;
    for (int y = 0; y < 60; ++y)
      for (int x = 0; x < 60; ++x) strongest = std::max(strongest, paper.At(x, y) >> 24);
    EXPECT_EQ(strongest, most);
  }
}

TEST(LaidOutTexts, TurnAboutTheirStart) {
  Paper straight(300, 300, 0, 20), notTurned(300, 300, 0, 20), up(300, 300, 0, 20), again(300, 300, 0, 20);
  KRRect box = {20, 200, 300, 300};
  KRHDC_drawString_NewFont(straight, &box, Text(kEight));
  KRHDC_drawString_NewFont1(notTurned, &box, Text(kEight), 0);
  // Positive angles turn the text upwards from its start: 160 pixels of text that begin near y 200
  // reach above 100. 450 is 360 + 90 and must give the same ink.
  KRHDC_drawString_NewFont1(up, &box, Text(kEight), 90);
  KRHDC_drawString_NewFont1(again, &box, Text(kEight), 450);
  KRRect a = straight.Ink(), b = notTurned.Ink(), c = up.Ink(), d = again.Ink();
  EXPECT_EQ(std::tie(a.left, a.top, a.right, a.bottom), std::tie(b.left, b.top, b.right, b.bottom));
  EXPECT_EQ(std::tie(c.left, c.top, c.right, c.bottom), std::tie(d.left, d.top, d.right, d.bottom));
  EXPECT_NEAR(c.bottom - c.top, a.right - a.left, 2);
  EXPECT_LT(c.top, 100);
}

// ---- Over the video

TEST(BorderedTexts, EndWhereTheirMeasuresSay) {
  Paper paper(400, 60, 0, 30);
  KRRect box = {0, 0, 105, 60};
  // With this border a character of size 30 advances by 35 and a space by half the size, 15.
  EXPECT_EQ(KROsd_NewGetLength_DrwBorderString(paper, &box, Text("月 亮"), 0), 35 + 15 + 35);
  // Three characters of 35 fill the width of 105 exactly, and here an exact fit counts, so the
  // answer is 6 bytes.
  EXPECT_EQ(KROsd_NewGetNum_DrwBorderString(paper, &box, Text("月亮代表"), 0), 6);
  EXPECT_EQ(KROsd_NewGetNum_DrwBorderString(paper, &box, Text("月亮"), 0), 4);
  std::string caption;
  for (int i = 0; i < 200; ++i) caption += "月";
  int32_t end = 0, bytes = 0;
  box.right = 10000;
  // The result is the length of the whole caption, 200 * 30. What can be drawn ends below 4000,
  // although the box is 10000 wide: 133 characters reach 3990 and take 266 bytes, and one more
  // would reach 4020.
  EXPECT_EQ(KROsd_DrwBorderString_GetDrawLen(paper, &box, Text(caption), &end, &bytes), 6000);
  EXPECT_EQ(end, 3990);
  EXPECT_EQ(bytes, 266);
}

TEST(BorderedTexts, HaveABorderOfThreePixelsAllAround) {
  Paper paper(100, 80, 0, 40, 0xffffffff), plain(100, 80, 0, 40, 0xffffffff);
  KRRect box = {10, 10, 100, 80};
  // The border colour comes with alpha 0 and is still drawn opaque. Three pixels on either side
  // make the ink 6 wider and 6 higher than the plain glyph's.
  KRDrwBorderString_New(paper, &box, Text("口"), 0x00ff0000);
  KRHDC_drawString_NewFont(plain, &box, Text("口"));
  KRRect all = paper.Ink(), glyph = plain.Ink();
  EXPECT_NEAR(all.right - all.left, glyph.right - glyph.left + 6, 1);
  EXPECT_NEAR(all.bottom - all.top, glyph.bottom - glyph.top + 6, 1);
  EXPECT_EQ(paper.At(all.left + 1, (all.top + all.bottom) / 2), 0xffff0000u);
  EXPECT_GT(paper.Ink(0xffffff).right, 0);
}

// ---- The cache

std::vector<uint32_t> DrawPage() {
  // Three drawers fill bands of 100 rows, with a font switch in the middle one. Each gets a fresh
  // box, because drawing can move the top. The pixels are copied out before the paper goes away.
  Paper paper(500, 300, 0, 20);
  KRRect box = {0, 0, 500, 100};
  KRHDC_drawString_BF(paper, &box, Text("一首老歌 gjpqy KTV"), 0);
  box = {0, 100, 500, 200};
  KRHDC_drawString_NewFont(paper, &box, Text("一首老歌#5#gjpqy#0# KTV"));
  box = {0, 200, 500, 300};
  KRDrwBorderString_New(paper, &box, Text("一首老歌 gjpqy KTV"), 0xff102030);
  return {PixelsOf(paper.dc.get()), PixelsOf(paper.dc.get()) + 500 * 300};
}

TEST(BorderedTexts, SingleCharactersAreThoseOfTheTexts) {
  constexpr uint16_t kMoon = 0xD4C2;
  const KRRect line = {10, 5, 90, 60};
  // Draws the same character once as a text and once through the call for single characters, which
  // runs inside a TextScope, and compares the papers pixel by pixel.
  auto expectSame = [&](auto drawText, auto drawCharacter, int size) {
    Paper text(100, 60, 0, size), character(100, 60, 0, size);
    drawText(text);
    {
      TextScope scope;
      drawCharacter(character);
    }
    // Without this check two empty papers would pass as equal.
    EXPECT_GT(text.Ink().right, 20);
    for (int y = 0; y < 60; ++y)
      for (int x = 0; x < 100; ++x) ASSERT_EQ(text.At(x, y), character.At(x, y)) << x << " " << y;
  };
  const Text moon("\xD4\xC2");
  int32_t advance = 0, measured = 0;
  expectSame([&](Paper& p) { KROsd_DrwBorderString(p, &line, moon); },
             [&](Paper& p) { KROsd_DrawBorderChar(p, 10, 5, 38, 33, kMoon, 0, ~0u); }, 28);
  expectSame([&](Paper& p) { KROsd_DrwString_New(p, &line, moon); },
             [&](Paper& p) { KROsd_DrawChar_New(p, 10, 5, 40, 35, kMoon, 0, ~0u); }, 30);
  expectSame([&](Paper& p) { KROsd_DrwBorderString_New(p, &line, moon); },
             [&](Paper& p) {
               KROsd_DrawBorderChar_New(p, 10, 5, 40, 35, kMoon, 0, ~0u, &advance);
               KROsd_DrawBorderChar_GetLen(p, 10, 5, 40, 35, kMoon, 0, ~0u, &measured);
             },
             30);
  EXPECT_EQ(advance, 30);
  EXPECT_EQ(measured, 30);
  expectSame([&](Paper& p) { KRDrwBorderString_New(p, &line, moon, 0xFF0000); },
             [&](Paper& p) {
               EXPECT_EQ(KRDrawBorderChar_New(p, 10, 5, kMoon, 0, 0xFF0000, &advance), 1);
               EXPECT_EQ(KROsd_Get_DrawNewBorderChar_Length(p, kMoon, 0, &measured), 1);
             },
             30);
  EXPECT_EQ(advance, measured);
}

TEST(LaidOutTexts, StandInColumnsFromRightToLeft) {
  const KRRect page = {10, 10, 110, 75};  // three characters high
  // Columns are 25 apart in mode 2, so three of them begin at 90, 65 and 40. Mode 1 draws the
  // first column only, at 90. A full column is 3 * 20 = 60 high and ends at 70.
  for (auto [mode, left] : {std::pair(1, 90), {2, 40}}) {
    Paper paper(120, 90, 0, 20);
    EXPECT_EQ(KRHDC_drawString_NewFont_BF(paper, &page, Text(kEight), mode, 1), 1);
    const KRRect ink = paper.Ink();
    EXPECT_NEAR(ink.left, left, 2) << "8 characters: 3, 3 and 2";
    EXPECT_NEAR(ink.right, 110, 2);
    EXPECT_NEAR(ink.bottom, 70, 2);
    EXPECT_NEAR(KRHDC_drawStr_NewFont_GetLength_BF(paper, &page, Text(kEight), 1), 60, 2);
  }
  Paper paper(120, 90, 0, 20);
  // The page is 15 high and a character needs 20, so nothing may be drawn, not even a part.
  const KRRect low = {10, 10, 110, 25};
  KRHDC_drawString_NewFont_BF(paper, &low, Text(kEight), 2, 1);
  EXPECT_EQ(paper.Ink().right, 0);
}

TEST(GlyphCache, ChangesNoPixel) {
  // With a limit of 0 the first page is drawn without help from the cache. The second page fills
  // it, and the third, which is compared, can use the stored glyphs.
  SetGlyphCacheLimit(0);
  auto anew = DrawPage();
  SetGlyphCacheLimit(32 << 20);
  DrawPage();
  EXPECT_EQ(anew, DrawPage());
}

TEST(TextThreads, ShareTheFaces) {
  // The reference is drawn before the threads start, while nobody else uses the faces.
  auto expected = DrawPage();
  SetGlyphCacheLimit(20000);  // so that glyphs come and go
  std::vector<std::thread> threads;
  std::atomic<int> wrong = 0;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([&] {
      for (int round = 0; round < 10; ++round) wrong += DrawPage() != expected;
    });
  for (std::thread& thread : threads) thread.join();
  // The limit applies to the whole program, so it is put back for the tests that follow.
  SetGlyphCacheLimit(32 << 20);
  EXPECT_EQ(wrong, 0);
}

}  // namespace
}  // namespace ktv
