// Hotspot files, hit tests and the painters.
#include "ui/window/hotspots.h"

#include <gtest/gtest.h>

#include "widget/picture_files.h"
#include "widget/screen.h"

namespace ktv {
namespace {

constexpr uint32_t kGreen = 0xFF00FF00, kRed = 0xFFFF0000, kBlue = 0xFF0000FF;

// Builds the bytes of a hotspot file piece by piece. The calls can be chained and have to come in
// the order of the file: background, count, then each record followed by its own picture or
// outline.
struct File {
  Bytes bytes;

  File() : bytes("RDIBdata") {}
  File& Background(const Bytes& picture) {
    Append(bytes, uint32_t(picture.size()));
    bytes += picture;
    return *this;
  }
  File& Count(uint32_t count) {
    bytes += "hsptfmt ";
    Append(bytes, count);
    return *this;
  }
  // The x bytes fill places whose values these tests do not check. The 7 comes back as the
  // button's byKeyCode.
  File& Record(uint32_t id, uint16_t flags, uint8_t shape, uint8_t state, const KRRect& place) {
    bytes += "hsckdata";
    Append(bytes, id);
    bytes.append(8, 'x');
    Append(bytes, flags);
    for (uint8_t byte : {uint8_t(7), uint8_t(1), shape, uint8_t('x'), uint8_t('x'), state})
      Append(bytes, byte);
    bytes.append(4, 'x');
    Append(bytes, place);
    return *this;
  }
  // A button's picture is stored like the background, with its length in front, so only the tag
  // differs.
  File& Strip(const Bytes& picture) {
    bytes += "hpic";
    return Background(picture);
  }
  File& Outline(const std::vector<KRPoint>& points) {
    bytes += "hpgn";
    Append(bytes, uint32_t(points.size()));
    bytes.append(4, 'x');
    for (KRPoint point : points) Append(bytes, point);
    return *this;
  }
  int Read(WindowRecord& window) const {
    return ParsePngHotspotFromHst(bytes.data(), int(bytes.size()), window, 1);
  }
};

// Green above red: the frames of a button of 10 x 5.
Bytes TwoFrames() {
  return PngOf(Pixels(10, 10, [](int, int y) { return y < 5 ? kGreen : kRed; }));
}

// Four records describe two buttons, because records with the same number are merged. The second
// record of button 2 adds its outline, and the last one moves button 1 from x = 2 to 3.
File TwoButtons() {
  return File()
      .Background(PngOf(Pixels(40, 30, kBlue)))
      .Count(4)
      .Record(1, 0x98, 1, 0, {2, 3, 12, 8})
      .Strip(TwoFrames())
      .Record(2, 0x80, 1, 3, {20, 0, 30, 10})
      .Record(2, 0, 3, 0, {})
      .Outline({{20, 0}, {30, 0}, {25, 10}})
      .Record(1, 0x98, 1, 0, {3, 3, 13, 8});  // the same button again keeps its picture
}

TEST(HotspotFile, HoldsAWindowsBackgroundAndItsButtons) {
  WindowRecord window;
  // An older button in the window must be gone after reading, or the count below would be 3.
  window.Hotspots().emplace_back().dwID = 99;
  ASSERT_EQ(TwoButtons().Read(window), 1);
  ASSERT_TRUE(window.hBGBitmap);
  EXPECT_EQ(*PixelsOf(window.hBGBitmap.get(), 39, 29), kBlue);
  ASSERT_EQ(window.Hotspots().size(), 2u);
  const Hotspot &first = window.Hotspots().front(), &second = window.Hotspots().back();
  EXPECT_EQ(first.rcHotspot.left, 3);
  EXPECT_TRUE(first.hBitmap);
  EXPECT_EQ(first.byKeyCode, 7);
  // The state 3 comes from the first record of button 2. The second record, with state 0, has not
  // overwritten it.
  EXPECT_EQ(second.wState, 3);
  EXPECT_EQ(second.pPolygon.size(), 3u);
}

TEST(HotspotFile, AButtonThatIsDrawnIntoChangesNoEqualOne) {
  // Two windows read the same file, and one button's picture is then painted on. Neither the other
  // window nor a later read may see that, while the rest of the painted picture stays as it was.
  WindowRecord one, other, later;
  ASSERT_TRUE(TwoButtons().Read(one) && TwoButtons().Read(other));
  *PixelsOf(one.Hotspots().front().hBitmap.get()) = kBlue;
  ASSERT_TRUE(TwoButtons().Read(later));
  EXPECT_EQ(*PixelsOf(one.Hotspots().front().hBitmap.get()), kBlue);
  EXPECT_EQ(*PixelsOf(one.Hotspots().front().hBitmap.get(), 9, 9), kRed);
  for (WindowRecord* window : {&other, &later})
    EXPECT_EQ(*PixelsOf(window->Hotspots().front().hBitmap.get()), kGreen);
}

TEST(HotspotFile, MayHoldPixelsInPlaceOfPngFiles) {
  // A raw block starts with its size in bytes, then height before width. The size counts these
  // three words too: 10 by 10 pixels give 12 + 400 = 412.
  auto block = [](uint32_t width, uint32_t height, uint32_t colour) {
    Bytes bytes;
    for (uint32_t word : {12 + 4 * width * height, height, width}) Append(bytes, word);
    for (uint32_t n = 0; n < width * height; ++n) Append(bytes, colour);
    return bytes;
  };
  File file;
  file.bytes += block(40, 30, kBlue);
  file.Count(1).Record(1, 0x98, 1, 0, {2, 3, 12, 8}).bytes += "hpic" + block(10, 10, kRed);
  WindowRecord window;
  ASSERT_EQ(ParseHotspot(file.bytes.data(), int(file.bytes.size()), window), 1);
  EXPECT_EQ(*PixelsOf(window.hBGBitmap.get(), 39, 29), kBlue);
  ASSERT_TRUE(window.Hotspots().front().hBitmap);
  EXPECT_EQ(*PixelsOf(window.Hotspots().front().hBitmap.get(), 9, 9), kRed);
}

TEST(HotspotFile, IsNeverReadBeyondItsEnd) {
  const Bytes whole = TwoButtons().bytes;
  // Tries every shorter length of a valid file. Each piece lies in a vector of its own, so no
  // bytes of the whole file follow its end.
  for (size_t size = 0; size < whole.size(); ++size) {
    std::vector<char> cut(whole.begin(), whole.begin() + long(size));
    WindowRecord window;
    EXPECT_EQ(ParsePngHotspotFromHst(cut.data(), int(size), window, 1), 0) << size;
    // A failed read may leave buttons from the records before the cut, but not more than the whole
    // file has.
    EXPECT_LE(window.Hotspots().size(), 2u);
  }
  // 0xFFFFFFFF is -1 as a signed number. With points of 8 bytes, 0x10000000 of them come to
  // 0x80000000 bytes, one more than a signed 32-bit number holds.
  for (uint32_t length : {0xFFFFFFFFu, 0x7FFFFFFFu, 0x10000000u}) {
    WindowRecord window;
    File liar;
    Append(liar.bytes, length);
    EXPECT_EQ(liar.Read(window), 0);
    File outline = File().Background(PngOf(Pixels(4, 4, kBlue))).Count(1).Record(1, 0, 2, 0, {});
    outline.bytes += "hpgn";
    Append(outline.bytes, length);
    // These are the 4 filler bytes that follow the count, and 8 more, far less than the count
    // promises.
    outline.bytes.append(12, 'x');
    EXPECT_EQ(outline.Read(window), 0);
  }
}

TEST(HitTest, AnOutlineHoldsItsUpperEdgeAndItsSides) {
  const std::vector<KRPoint> triangle = {{0, 0}, {10, 0}, {5, 10}},
                             square = {{0, 0}, {10, 0}, {10, 10}, {0, 10}};
  struct Case {
    // The empty outline among the cases is a temporary. Brace initialisation of this plain struct
    // keeps it alive as long as the array.
    const std::vector<KRPoint>& outline;
    KRPoint point;
    int inside;
  };
  // The lower edge does not belong to the outline: (5, 10) is outside the square and also outside
  // the triangle, whose tip it is. At y = 9 the triangle reaches only from 4.5 to 5.5, so (1, 9)
  // is outside.
  const Case cases[] = {{triangle, {5, 0}, 1},  {triangle, {5, 10}, 0}, {triangle, {0, 0}, 1},
                        {triangle, {10, 0}, 1}, {triangle, {1, 9}, 0},  {square, {10, 5}, 1},
                        {square, {0, 5}, 1},    {square, {5, 10}, 0},   {square, {5, 0}, 1},
                        {square, {11, 5}, 0},   {{}, {0, 0}, 0}};
  for (const Case& c : cases)
    EXPECT_EQ(PtInPolygon(c.outline, c.point), c.inside) << c.point.x << "," << c.point.y;
  std::vector<KRPoint> comb;  // more crossings than are kept
  // The points jump between y = 0 and y = 10, so all 400 edges, including the closing one, cross
  // the line y = 5.
  for (int n = 0; n < 400; ++n) comb.push_back({n, n % 2 ? 10 : 0});
  EXPECT_EQ(PtInPolygon(comb, {10, 5}), 1);
}

TEST(Painter, ShowsTheFrameOfAButtonsState) {
  struct Case {
    uint16_t flags, state;
    uint32_t seen;
  };
  // A 0 means that no frame was drawn. 0x98 and 0x18 differ only in the bit 0x80, without which
  // the button stays away, and state 5 has no frame.
  const Case cases[] = {{0x98, 0, kGreen}, {0x98, 1, kRed}, {0x90, 1, 0},   {0x8A, 3, kRed},
                        {0x18, 0, 0},      {0x98, 5, 0},    {0x91, 4, kRed}};
  MemoryDC to(CreateCompatibleDCEx(ghDC, 1280, 720));
  for (const Case& c : cases) {
    WindowRecord window;
    ASSERT_EQ(TwoButtons().Read(window), 1);
    window.rcWindow = {100, 50, 140, 80};
    window.Hotspots().front().wFlags = c.flags;
    window.Hotspots().front().wState = c.state;
    // The blue tells the two areas apart: inside the window it is replaced, while one pixel to the
    // left of it must stay.
    SetBrushColor(to.get(), kBlue);
    FillBox(to.get(), 0, 0, 1280, 720);
    ShowTopModuleHotspot(to.get(), window);
    // The button lies at (103, 53) on the screen, so this point is in the upper half of its frame:
    // green for the first frame, red for the second.
    EXPECT_EQ(*PixelsOf(to.get(), 104, 54), c.seen) << c.flags << " " << c.state;
    EXPECT_EQ(*PixelsOf(to.get(), 99, 54), kBlue);
    EXPECT_EQ(*PixelsOf(to.get(), 139, 79), 0u);  // the window's background is laid below by who shows it
  }
}

}  // namespace
}  // namespace ktv
