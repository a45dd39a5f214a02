// Two sheets to look at: PICTURES=/tmp build/tests/widget_tests --gtest_filter='Sheets.*'
#include <gtest/gtest.h>

#include "widget/faces.h"
#include "widget/osd_text.h"
#include "widget/text.h"

namespace ktv {
namespace {

const char kChinese[] = "月亮代表我的心，一首老歌。KTV gjpqy 2026";
const char kJapanese[] = "\x83\x4a\x83\x89\x83\x49\x83\x50 \x82\xcc\x89\xcc gjpqy";  // Shift_JIS
const char kKorean[] = "\xb3\xeb\xb7\xa1\xb9\xe6 \xbb\xe7\xb6\xfb gjpqy";            // KS C 5601

TEST(Sheets, Texts) {
  SetBrushColor(ghDC, 0xff203040);
  FillBox(ghDC, 0, 0, 1280, 720);
  Paper paper(1280, 720);
  struct {
    int fontIndex;
    const char* text;
  } const languages[] = {{0, kChinese}, {3, kJapanese}, {6, kKorean}};
  int x = 20;
  for (auto [fontIndex, text] : languages) {
    Text string(text);
    KRRect box = {x, 20, x + 300, 120};
    paper.SetFont(fontIndex, 24);
    KRHDC_drawString_BF(paper, &box, string, 0);
    box = {x, 120, x + 300, 220};
    KRHDC_drawString_NewFont(paper, &box, string);
    box = {x, 220, x + 300, 320};
    KRHDC_drawStr_Right_Aligned(paper, &box, string, 0);
    box = {x, 320, x + 300, 420};
    KRHDC_DrawColorStr_BF(paper, &box, string, 0xffffffff, 0xffffc000, 4, 8, 0);
    box = {x, 420, x + 300, 460};
    paper.SetFont(fontIndex, 32);
    KROsd_DrwBorderString_New(paper, &box, string);
    box = {x, 480, x + 360, 530};
    paper.SetFont(fontIndex, 36, 0xffffffff);
    if (fontIndex == 0) KRDrwBorderString_New(paper, &box, string, 0xffd00060);
    box = {x, 560, x + 300, 600};
    paper.SetFont(fontIndex, 16, 0x80ffffff);
    KRHDC_drawString_NewFontWithAlpha(paper, &box, string);
    x += 420;
  }
  KRRect turned = {900, 560, 1270, 700};
  paper.SetFont(0, 24);
  KRHDC_drawString_NewFont1(paper, &turned, Text("月亮代表我的心"), 20);
  KRBitBltEx(ghDC, 0, 0, 1280, 720, 49, paper.dc.get(), 0, 0, 1280, 720, ghDC, 0, 0, 1280, 720, 0, 0);
  KM_SetGraphicsFramebuffer(0, 0, ghWindowSurface);
  Seen seen(0, "texts");
  EXPECT_GT(std::count(seen.pixels.begin(), seen.pixels.end(), 0xffffffff), 2000);
}

}  // namespace
}  // namespace ktv
