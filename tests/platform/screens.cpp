// Both outputs with every plane in place: what lies over what, where the holes are, margins and black
// pictures. PICTURES=folder keeps the pictures as PPM files, to look at.
#include <gtest/gtest.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "platform/board.h"
#include "platform/internal.h"
#include "platform/plat.h"

namespace ktv {
namespace {

constexpr int kBgra = 28, kYuv420 = 0;  // AVPixelFormat
constexpr uint32_t kBlack = 0xff000000, kGreen = 0xff00c000, kOrange = 0xffff8000;

// A picture of one colour with a white left edge.
std::shared_ptr<const VideoFrame> Video(uint32_t colour) {
  auto pixels = std::make_shared<std::vector<uint32_t>>(64 * 36, colour);
  for (int y = 0; y < 36; ++y) (*pixels)[y * 64] = 0xffffffff;
  auto frame = std::make_shared<VideoFrame>();
  frame->width = 64;
  frame->height = 36;
  frame->format = kBgra;
  frame->planes[0] = reinterpret_cast<uint8_t*>(pixels->data());
  frame->pitches[0] = 64 * 4;
  // The planes are bare pointers into this vector. The owner keeps it alive until the last holder
  // of the frame lets go.
  frame->owner = pixels;
  return frame;
}

// Takes the picture of an output when it is built, so a change made afterwards shows only in a new
// Seen.
struct Seen {
  int width, height;
  std::vector<uint32_t> pixels;

  explicit Seen(int output, int w = 1280, int h = 720) : width(w), height(h), pixels(w * h) {
    EXPECT_EQ(Plat_CaptureOutput(output, w, h, pixels.data()), 0);
  }
  uint32_t At(int x, int y) const { return pixels[y * width + x]; }
  void Keep(const char* name) const {
    const char* folder = getenv("PICTURES");
    if (!folder) return;
    FILE* file = fopen((std::string(folder) + "/" + name + ".ppm").c_str(), "wb");
    fprintf(file, "P6 %d %d 255\n", width, height);
    // PPM has no alpha, so only red, green and blue are written, in that order.
    for (uint32_t pixel : pixels)
      for (int shift : {16, 8, 0}) fputc(pixel >> shift & 255, file);
    fclose(file);
  }
};

void Place(int window, KMRect area, int shown, int order) {
  KMDecodeWindow place = {area.x, area.y, area.w, area.h, shown, 0, 0, 3};
  KM_SetDecodeWindow(window, &place);
  KM_SetDecoderWindowZoder(window, order);
}

// Compares the four channels one by one, alpha included, so an expected colour needs its 0xff on
// top. The tolerance of 3 allows for rounding in scaling, blending and colour conversion.
void ExpectNear(uint32_t pixel, uint32_t expected, const char* what) {
  for (int shift = 0; shift < 32; shift += 8)
    EXPECT_NEAR(pixel >> shift & 255, expected >> shift & 255, 3) << what << std::hex << " " << pixel;
}

struct Screens : testing::Test {
  int32_t panel = KM_GetGraphicsFramebufferSurface(0, 0), cursor = KM_GetGraphicsFramebufferSurface(0, 1);
  int32_t tv = KM_GetGraphicsFramebufferSurface(1, 0);

  void SetUp() override {
    // The surfaces outlive a single test, so each one begins by wiping what the last one drew.
    for (int32_t surface : {panel, cursor, tv}) KM_SurfaceFill(surface, nullptr, 0);
    KM_SetGraphicsFramebuffer(0, 0, panel);
    KM_SetGraphicsFramebuffer(1, 0, tv);
    // The checks below rest on this numbering: windows 0 and 1 lie on the panel, 2 and 3 on the
    // TV, and the even ones show decoder 0, the odd ones decoder 1. At first only the TV's main
    // window is shown.
    for (int window = 0; window < 4; ++window) Place(window, {0, 0, 1280, 720}, window == 2, 0);
    SetDecoderPicture(0, Video(kGreen));
    SetDecoderPicture(1, Video(kOrange));
  }
  void TearDown() override {
    SetDecoderPicture(0, nullptr);
    SetDecoderPicture(1, nullptr);
  }
};

TEST_F(Screens, PanelShowsVideoThroughItsHoles) {
  Place(0, {100, 100, 640, 360}, 1, 0);
  Place(1, {800, 100, 320, 180}, 1, 0);
  KM_SurfaceFill(panel, nullptr, 0xff203060);
  // The first hole is 20 pixels smaller than the main video on each side, so (110, 110) lies over
  // the video but must still show the panel's own colour. The last hole has no window behind it.
  KMRect holes[] = {{120, 120, 600, 320}, {800, 100, 320, 180}, {900, 500, 100, 100}};
  for (KMRect& hole : holes) KM_SurfaceBlit(panel, &hole, 1, 0, nullptr, 0, nullptr, 0, 0);
  KMRect veil = {300, 200, 100, 100}, pointer = {420, 250, 20, 20};
  KM_SurfaceFill(panel, &veil, 0x80ffffff);
  KM_SurfaceFill(cursor, &pointer, 0xffff0000);
  Seen seen(0);
  seen.Keep("panel");
  ExpectNear(seen.At(110, 110), 0xff203060, "picture beside the hole");
  ExpectNear(seen.At(200, 130), kGreen, "main video");
  ExpectNear(seen.At(1000, 200), kOrange, "preview");
  // White at alpha 128 over 0x00c000 gives 128 for red and blue, and 128 + 192 * 127 / 255, about
  // 224 (0xe0), for green.
  ExpectNear(seen.At(350, 250), 0xff80e080, "half transparent over the video");
  ExpectNear(seen.At(430, 260), 0xffff0000, "pointer");
  ExpectNear(seen.At(950, 550), kBlack, "hole without a video");

  SetDecoderPicture(0, nullptr);
  // Switching off the TV must blacken only the TV. It is switched on again at the end, because the
  // setting would reach into the tests that follow.
  KM_SetOutputEnable(1, 0);
  EXPECT_EQ(Seen(0).At(200, 130), kBlack) << "a stopped decoder";
  EXPECT_NE(Seen(0).At(110, 110), kBlack) << "the other output is off";
  EXPECT_EQ(Seen(1).At(600, 400), kBlack);
  KM_SetOutputEnable(1, 1);
}

TEST_F(Screens, TvShowsTheSmallWindowInFrontAndKeepsItsMargins) {
  // Windows 2 and 3 both have order 0 here, so their numbers decide which lies in front. Later the
  // order of window 3 is raised to 1, which puts it behind.
  Place(3, {60, 40, 320, 180}, 1, 0);
  KMRect lyrics = {200, 600, 880, 60};
  KM_SurfaceFill(tv, &lyrics, 0xff4040ff);
  Seen seen(1);
  seen.Keep("tv");
  ExpectNear(seen.At(200, 100), kOrange, "second window, higher number in front");
  ExpectNear(seen.At(700, 300), kGreen, "song");
  ExpectNear(seen.At(700, 620), 0xff4040ff, "lyrics");
  KM_SetDecoderWindowZoder(3, 1);
  ExpectNear(Seen(1).At(200, 100), kGreen, "larger order lies behind");

  // Left 128, top 72, right 64 and bottom 36 leave 1088 x 612 pixels, from x = 128 to 1216 and
  // from y = 72 to 684. The three black points checked lie just outside, to the left, to the right
  // and below.
  KMScreenOffset margins = {128, 72, 64, 36};
  HI_UNF_DISP_SetScreenOffset(0, &margins);
  Seen shrunk(1);
  shrunk.Keep("tv-margins");
  EXPECT_EQ(shrunk.At(120, 300), kBlack);
  EXPECT_EQ(shrunk.At(1220, 300), kBlack);
  EXPECT_EQ(shrunk.At(600, 700), kBlack);
  ExpectNear(shrunk.At(200, 100), kGreen, "song");
  // The graphics shrink with the video: the point (700, 630) inside the lyrics moves to 128 + 595
  // = 723 and 72 + 535 = 607.
  ExpectNear(shrunk.At(128 + 700 * 1088 / 1280, 72 + 630 * 612 / 720), 0xff4040ff, "lyrics");
  ExpectNear(Seen(0).At(0, 0), kBlack, "panel");
  // Minus 5 turns into a huge unsigned number. The valid 10 beside it must be dropped as well, or
  // the point checked at y = 3 would be black.
  margins = {uint32_t(-5), 10, 0, 0};
  HI_UNF_DISP_SetScreenOffset(0, &margins);
  ExpectNear(Seen(1).At(30, 3), kGreen, "impossible margins count as none");
  HI_UNF_DISP_SetScreenOffset(0, nullptr);

  // This size has another shape than the screen, and the picture is stretched to it without bars:
  // row 130 of 150 is row 624 of 720, inside the lyrics at 600 to 660.
  Seen small(1, 200, 150);
  ExpectNear(small.At(100, 60), kGreen, "small picture");
  ExpectNear(small.At(100, 130), 0xff4040ff, "small picture");
}

TEST_F(Screens, WindowsOffTheScreenOrHiddenAreNotDrawn) {
  // Just past the right edge, past both edges, empty, of negative width, and so large that sums
  // with it come near the limit of an int. The last would cover the screen on paper, yet nothing
  // may be drawn for it.
  for (KMRect area : {KMRect{1281, 0, 640, 360},
                      {1921, 1081, 1280, 720},
                      {0, 0, 0, 0},
                      {0, 0, -5, 9},
                      {0, 0, 1 << 30, 1 << 30}}) {
    Place(2, area, 1, 0);
    EXPECT_EQ(Seen(1).At(640, 360), kBlack) << area.x << " " << area.w;
  }
  // Only the lower right quarter of this window is on the screen, at 0 to 640 by 0 to 360, so x =
  // 600 shows video and x = 660 doesn't.
  Place(2, {-640, -360, 1280, 720}, 1, 0);
  Seen seen(1);
  ExpectNear(seen.At(600, 300), kGreen, "lower right quarter");
  EXPECT_EQ(seen.At(660, 300), kBlack);
}

TEST_F(Screens, YuvPicturesKeepTheirColours) {
  auto planes = std::make_shared<std::vector<uint8_t>>(3 * 64 * 64);
  auto frame = std::make_shared<VideoFrame>();
  frame->width = frame->height = 64;
  frame->format = kYuv420;
  // These values are pure red only by the BT.601 rules. By those for high definition, green would
  // come out near 24, far outside the tolerance.
  const uint8_t red[] = {81, 90, 240};  // of a standard definition picture
  for (int i = 0; i < 3; ++i) {
    uint8_t* plane = planes->data() + i * 64 * 64;
    std::fill_n(plane, 64 * 64, red[i]);
    frame->planes[i] = plane;
    // Colour planes have half the width and height, so their rows are 32 bytes. Each still gets a
    // full 64 x 64 area, which is more than is read.
    frame->pitches[i] = i ? 32 : 64;
  }
  frame->owner = planes;
  SetDecoderPicture(0, frame);
  ExpectNear(Seen(1).At(640, 360), 0xffff0000, "red");
}

// Views show a surface, draw into the next one and destroy the old one, while the screens are being drawn.
TEST(ScreenThreads, SurfacesComeAndGoWhileTheyAreShown) {
  std::atomic<bool> done = false;
  std::thread viewer([&] {
    std::vector<uint32_t> pixels(320 * 180);
    while (!done) Plat_CaptureOutput(0, 320, 180, pixels.data());
  });
  std::vector<std::thread> views;
  for (int i = 0; i < 3; ++i)
    views.emplace_back([i] {
      for (int round = 0; round < 30; ++round) {
        int32_t page = KM_CreateSurface(400, 300), card = KM_CreateSurface(100, 60);
        KM_SurfaceFill(card, nullptr, 0x80ff0000 + i);
        KM_SurfaceBlit(page, nullptr, 49, card, nullptr, page, nullptr, 0, 0);
        KM_SetGraphicsFramebuffer(0, 0, page);
        // Views 0 and 2 share decoder 0, so two threads also replace the same picture at once.
        SetDecoderPicture(i % 2, Video(kGreen));
        KM_DestorySurface(card);
        // The page is destroyed right after it was shown, while the viewer may be drawing it. The
        // drawing side therefore has to keep what it reads alive by itself.
        KM_DestorySurface(page);
      }
    });
  for (std::thread& view : views) view.join();
  // The viewer stops only after all views have finished, so captures overlap with the changes to
  // the end.
  done = true;
  viewer.join();
  SetDecoderPicture(0, nullptr);
  SetDecoderPicture(1, nullptr);
  KM_SetGraphicsFramebuffer(0, 0, 0);
}

}  // namespace
}  // namespace ktv
