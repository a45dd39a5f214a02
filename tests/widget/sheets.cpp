// Two sheets to look at: PICTURES=/tmp build/tests/widget_tests --gtest_filter='Sheets.*'
#include <gtest/gtest.h>

#include <map>
#include <string>

#include "support/peer.h"
#include "widget/faces.h"
#include "widget/fitting.h"
#include "widget/gif.h"
#include "widget/osd_text.h"
#include "widget/picture_files.h"
#include "widget/screen_device.h"
#include "widget/text.h"

namespace ktv {
namespace {

// Puts the text drawers and the picture loaders on the screen for people to look at, with a few
// rough checks. One test lays out texts in three scripts on a transparent sheet and blends that
// over the window; the other draws pictures loaded by path and by URL, an animation and two
// blended photos. Both draw into ghDC, make the window surface the framebuffer and then capture
// output 0 with Seen, which also writes a PNG when PICTURES is set. That order matters, since Seen
// reads the output and not the context.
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
    // The box is set anew for each drawer, because a drawer can move its top to the last line it
    // wrote.
    box = {x, 120, x + 300, 220};
    KRHDC_drawString_NewFont(paper, &box, string);
    box = {x, 220, x + 300, 320};
    KRHDC_drawStr_Right_Aligned(paper, &box, string, 0);
    box = {x, 320, x + 300, 420};
    // The counts are bytes: 4 in white are two Chinese characters, the next 8 in yellow four more,
    // and then white returns.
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
    // Columns start at 20, 440 and 860; the widest box, 360, still ends at 1220 on the screen of
    // 1280.
    x += 420;
  }
  KRRect turned = {900, 560, 1270, 700};
  paper.SetFont(0, 24);
  KRHDC_drawString_NewFont1(paper, &turned, Text("月亮代表我的心"), 20);
  // Lays the paper over what ghDC already shows. ghDC is both target and second source, so the
  // ground stays where the paper is transparent.
  KRBitBltEx(ghDC, 0, 0, 1280, 720, 49, paper.dc.get(), 0, 0, 1280, 720, ghDC, 0, 0, 1280, 720, 0, 0);
  KM_SetGraphicsFramebuffer(0, 0, ghWindowSurface);
  Seen seen(0, "texts");
  EXPECT_GT(std::count(seen.pixels.begin(), seen.pixels.end(), 0xffffffff), 2000);
}

// A ball over a transparent ground, on a gradient, and a dot that runs around.
Pixels Ball(int size) {
  // Doubled distances avoid fractions at the centre: for size 150 the middle gives 0, and the
  // corner gives 45000, which is not below 22500 and so is transparent. The light falls from 255
  // at the top left towards 55, so it stays within a byte.
  return {size, size, [size](int x, int y) {
            int dx = 2 * x - size, dy = 2 * y - size, light = 255 - (x + y) * 200 / (2 * size);
            return dx * dx + dy * dy < size * size ? 0xff000000 | light << 16 | (light / 2) << 8 | 60 : 0;
          }};
}

Pixels Gradient(int width, int height) {
  return {width, height,
          [=](int x, int y) { return 0xff000000 | x * 255 / width << 16 | y * 255 / height << 8 | 128; }};
}

Bytes RunningDot() {
  // The first frame stays as the ground. The four dots that follow visit the quarters of the
  // canvas, and each is taken away again by DISPOSE_PREVIOUS. Index 0 is transparent in them, and
  // the second dot is interlaced to try that row order too.
  std::vector<GifFrame> frames = {
      {0, 0, 120, 120, false, DISPOSE_DO_NOT, 10, -1, [](int, int) { return 20; }}};
  for (int i = 0; i < 4; ++i)
    frames.push_back({i % 2 * 60, i / 2 * 60, 60, 60, i == 1, DISPOSE_PREVIOUS, 10, 0,
                      [](int x, int y) { return (x - 30) * (x - 30) + (y - 30) * (y - 30) < 600 ? 63 : 0; }});
  return GifOf(120, 120, frames);
}

TEST(Sheets, Pictures) {
  Folder folder;
  const std::pair<std::string, Bytes> files[] = {{"back.bmp", BmpOf(Gradient(200, 150), 24)},
                                                 {"photo.jpg", JpegOf(Gradient(200, 150))},
                                                 {"ball.png", PngOf(Ball(150))},
                                                 {"dot.gif", RunningDot()}};
  std::map<std::string, Bytes> served;
  // The map is filled before the peer that reads it starts, and does not change afterwards.
  for (const auto& [name, bytes] : files) served["/" + name] = bytes, folder.Write(name, bytes);
  tests::HttpPeer web([&](const tests::HttpRequest& request) {
    auto found = served.find(request.path);
    return found == served.end() ? tests::HttpNotFound() : tests::HttpReplyText(found->second);
  });

  SetBrushColor(ghDC, 0xff203040);
  FillBox(ghDC, 0, 0, 1280, 720);
  // Takes the ground under the picture as second source, so the transparent parts of the ball and
  // the GIF show it.
  auto lay = [](HDC picture, int x, int y) {
    int width = WidthOf(picture), height = HeightOf(picture);
    KRBitBltEx(ghDC, x, y, width, height, 49, picture, 0, 0, width, height, ghDC, x, y, width, height, 0, 0);
  };
  int y = 30;
  for (const std::string& base : {folder.path + "/", web.Url("/")}) {
    int x = 30;
    for (const auto& [name, bytes] : files) {
      HDC picture = nullptr;
      ASSERT_EQ(KRInitDcWithPngPic((base + name).c_str(), &picture, nullptr, nullptr), 1) << base << name;
      lay(picture, x, y);
      DeleteCompatibleDC(picture);
      x += 230;
    }
    y += 180;
  }
  PicturePtr gif(KRImageCreate());
  KRImageLoadSync(gif.get(), web.Url("/dot.gif").c_str());
  // Seven boxes for five frames, so the row also shows what follows the last frame.
  for (int x = 30; x < 1000; x += 140) {
    KRFillBoxWithPng(ghDC, x, 400, 120, 120, gif.get());
    GifLibGetNextImage(gif.get());
  }
  // A photo in the shape of a mask, and one that is half seen.
  MemoryDC photo(CreateCompatibleDCEx(ghDC, 150, 150)), mask(CreateCompatibleDCEx(ghDC, 150, 150));
  PicturePtr image(KRImageCreate()), ball(KRImageCreate());
  KRImageLoadSync(image.get(), (folder.path + "/photo.jpg").c_str());
  KRImageLoadSync(ball.get(), (folder.path + "/ball.png").c_str());
  // The photo is 200 wide; the box takes its left 150 columns without scaling.
  KRFillBoxWithPng(photo.get(), 0, 0, 150, 150, image.get());
  KRFillBoxWithPng(mask.get(), 0, 0, 150, 150, ball.get());
  // Mode 33 keeps the photo where the second source, here the ball, is opaque. The result replaces
  // the mask itself.
  KRBitBltEx(mask.get(), 0, 0, 150, 150, 33, photo.get(), 0, 0, 150, 150, mask.get(), 0, 0, 150, 150, 0, 0);
  lay(mask.get(), 30, 550);
  // Mode 65 with 128 lays the photo half strong over the ground, stretched from 150 to 300 wide.
  KRBitBltEx(ghDC, 230, 550, 300, 150, 65, photo.get(), 0, 0, 150, 150, ghDC, 230, 550, 300, 150, 0, 128);
  KM_SetGraphicsFramebuffer(0, 0, ghWindowSurface);
  Seen seen(0, "pictures");
  // Both points are pixel (75, 75) of back.bmp, whose rows on the sheet begin at 30 and at 210.
  EXPECT_EQ(seen.At(105, 105), seen.At(105, 285)) << "by path and by URL";
  EXPECT_EQ(seen.At(31, 551), 0xff203040u) << "outside the mask";
}

}  // namespace
}  // namespace ktv
