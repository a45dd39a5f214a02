// Surfaces: every blit mode against its rule, clipping, scaling, and both forms of the pixel loops.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "platform/board.h"
#include "platform/pixels.h"

namespace ktv {
namespace {

// Draws through the surface calls and compares the target's memory with values worked out here. A
// Picture owns one surface: it fills it at the start and destroys it at the end of its scope, and
// cannot be copied, since two owners would destroy the same handle. Expected gives the blend rules
// in floating point, and Distance measures how far a real pixel is from them. Later tests cover
// clipping, overlap and scaling, then hold the plain row functions against the wide ones bit for
// bit.
struct Picture {
  int32_t handle;
  int width, height;
  uint32_t* pixels;

  Picture(int w, int h, uint32_t colour = 0) : handle(KM_CreateSurface(w, h)), width(w), height(h) {
    KMSurfaceMemory memory;
    KM_GetSurfaceMemory(handle, &memory);
    pixels = static_cast<uint32_t*>(memory.address);
    std::fill_n(pixels, w * h, colour);
  }
  Picture(const Picture&) = delete;
  ~Picture() { KM_DestorySurface(handle); }
  // Counts on rows that follow each other without padding, and does not check x and y.
  uint32_t& At(int x, int y) { return pixels[y * width + x]; }
};

constexpr uint32_t kRed = 0xffff0000, kBlue = 0xff0000ff;

// The rules of the modes, in plain numbers from 0 to 1.
uint32_t Expected(int mode, uint32_t upper, uint32_t lower, int blend) {
  // In these three modes a blend of 0 makes the upper picture invisible. In the others 0 means
  // full strength, the same as 255.
  bool fades = mode == 1 || mode == 65 || mode == 81;
  double k = !fades && blend == 0 ? 1 : blend / 255.0;
  // The faded alpha is rounded to a whole step before it is used further: 128 with a blend of 100
  // gives 50.2 and so 50.
  double a = std::round((upper >> 24) * k) / 255, a2 = (lower >> 24) / 255.0;
  // Mode 1 knows only the upper picture, modes 32 to 47 keep the lower one's alpha, and the rest
  // lay one over the other: 50 over 128 gives 50 + 128 * 205 / 255, about 153.
  double alpha = mode == 1 ? a : (mode & 0xf0) == 0x20 ? a2 : a + a2 * (1 - a);
  // An invisible pixel is 0 in its colours too. Leaving here also keeps the division by alpha
  // below away from zero.
  if (std::lround(alpha * 255) == 0) return 0;
  uint32_t result = uint32_t(std::lround(alpha * 255)) << 24;
  for (int shift = 0; shift < 24; shift += 8) {
    double c1 = upper >> shift & 255, c2 = lower >> shift & 255, colour = c1;
    // Mode 1 leaves the colour as it is and fades only the alpha. Where the alpha is that of both
    // pictures together, the colours are weighed by their alphas and divided by the sum, as pixels
    // are stored unweighed.
    if (mode != 1)
      colour = (mode & 0xf0) == 0x20 ? c1 * a + c2 * (1 - a) : (c1 * a + c2 * a2 * (1 - a)) / alpha;
    result |= uint32_t(std::lround(colour)) << shift;
  }
  return result;
}

int Distance(uint32_t a, uint32_t b) {
  int most = 0;
  for (int shift = 0; shift < 32; shift += 8)
    most = std::max(most, std::abs(int(a >> shift & 255) - int(b >> shift & 255)));
  return most;
}

TEST(Blit, EveryModeFollowsItsRule) {
  const int alphas[] = {0, 1, 60, 128, 200, 254, 255};
  const int blends[] = {0, 1, 100, 180, 230, 255};
  Picture upper(49, 1), lower(49, 1), target(49, 1);
  for (int mode : {1, 17, 32, 33, 48, 49, 50, 65, 81}) {
    for (int blend : blends) {
      // The 49 pixels pair the seven alphas with one another. Pixel 17, for example, has 60 above
      // (17 / 7 is 2) and 128 below (17 % 7 is 3).
      for (int i = 0; i < 49; ++i) {
        upper.pixels[i] = uint32_t(alphas[i / 7]) << 24 | 0xf03010;
        lower.pixels[i] = uint32_t(alphas[i % 7]) << 24 | 0x0890ff;
      }
      KM_SurfaceBlit(target.handle, nullptr, mode, upper.handle, nullptr, lower.handle, nullptr, 77, blend);
      for (int i = 0; i < 49; ++i) {
        uint32_t expected = Expected(mode, upper.pixels[i], lower.pixels[i], blend);
        // One step per channel is allowed for rounding.
        EXPECT_LE(Distance(target.pixels[i], expected), 1)
            << "mode " << mode << " blend " << blend << std::hex << " " << upper.pixels[i] << " over "
            << lower.pixels[i] << " gives " << target.pixels[i] << ", not " << expected;
      }
    }
  }
}

TEST(Blit, MissingSourcesAreTransparent) {
  Picture target(4, 4, kRed), other(4, 4, kBlue);
  KMRect left = {0, 0, 2, 4};
  KM_SurfaceBlit(target.handle, &left, 1, 0, nullptr, 0, nullptr, 0, 0);  // how a hole to the video is cut
  EXPECT_EQ(target.At(1, 3), 0u);
  EXPECT_EQ(target.At(2, 0), kRed);
  std::fill_n(target.pixels, 8, kRed);
  // Only the pixel at 3,3 of this rectangle lies inside the source. With mode 1 and a blend of 0
  // the result is empty in any case, so the target's whole left half must still be cleared.
  KMRect outside = {3, 3, 2, 4};
  KM_SurfaceBlit(target.handle, &left, 1, other.handle, &outside, 0, nullptr, 0, 0);  // no source matters
  EXPECT_EQ(target.At(0, 0), 0u);
  // The same blend of 0 means full strength in mode 49, so the blue arrives undimmed.
  KM_SurfaceBlit(target.handle, &left, 49, other.handle, &left, 0, nullptr, 255, 0);
  EXPECT_EQ(target.At(1, 3), kBlue);
  // Without an upper picture the lower one shows through, here the target itself, which therefore
  // keeps its pixels.
  KM_SurfaceBlit(target.handle, nullptr, 49, 0, nullptr, target.handle, nullptr, 0, 0);
  EXPECT_EQ(target.At(1, 3), kBlue);
  // Handle 0 means no picture, but an unknown handle is an error and must be noticed before
  // anything is written.
  EXPECT_NE(KM_SurfaceBlit(target.handle, nullptr, 1, 999999, nullptr, 0, nullptr, 0, 255), 0);
  EXPECT_EQ(target.At(1, 3), kBlue) << "a surface that is gone changes nothing";
}

TEST(Blit, PartnersStayMatchedWhereRectanglesStickOut) {
  Picture source(8, 8), target(8, 8);
  for (int i = 0; i < 64; ++i) source.pixels[i] = 0xff000000 + i;
  auto check = [&](const char* call) {
    for (int y = 0; y < 8; ++y)
      for (int x = 0; x < 8; ++x) {
        // Two columns stick out on the left, so the source starts at 3 + 2 = 5 and has three
        // columns left. Row 4 of the target matches row 1 of the source: the pixel at 0,4 comes
        // from 5,1, which holds number 13.
        bool drawn = x < 3 && y >= 4;
        uint32_t partner = 0xff000000 + (y - 3) * 8 + x + 5;
        EXPECT_EQ(target.At(x, y), drawn ? partner : 0u) << call << " " << x << "," << y;
      }
    std::fill_n(target.pixels, 64, 0);
  };
  KMRect to = {-2, 4, 20, 20}, from = {3, 1, 20, 20};
  KM_SurfaceCopy(target.handle, &to, source.handle, &from);
  check("copy");
  KM_SurfaceBlit(target.handle, &to, 49, source.handle, &from, target.handle, &to, 0, 0);
  check("blend");

  // The right edge of far does not fit in 32 bits when x and w are added, and its bottom ends at
  // -1, above the surface. Together with a negative width this must leave the target untouched,
  // whichever side of a call the rectangle is on.
  KMRect far = {INT32_MAX - 2, INT32_MIN, INT32_MAX, INT32_MAX}, negative = {4, 4, -3, 2},
         all = {-9, -9, 99, 99};
  for (const KMRect* area : {&far, &negative}) {
    KM_SurfaceFill(target.handle, area, kRed);
    KM_SurfaceCopy(target.handle, area, source.handle, nullptr);
    KM_SurfaceCopy(target.handle, nullptr, source.handle, area);
    KM_SurfaceBlit(target.handle, area, 49, source.handle, nullptr, 0, nullptr, 0, 0);
    KM_SurfaceBlit(target.handle, nullptr, 49, source.handle, area, 0, nullptr, 0, 0);
  }
  EXPECT_EQ(std::count(target.pixels, target.pixels + 64, 0u), 64);
  KM_SurfaceFill(target.handle, &all, 0x80ff0000);
  EXPECT_EQ(std::count(target.pixels, target.pixels + 64, 0x80ff0000), 64);
}

TEST(Blit, OverlapInsideOneSurfaceReadsBeforeItWrites) {
  // The moves go in different directions because no fixed order of copying suits them: moving down
  // and right needs the last pixels first, moving up and left the first ones. The pixels are
  // opaque, so the blend must give the same result as the copy.
  for (auto [dx, dy] : {std::pair{1, 1}, {-1, -1}, {2, 0}, {-2, 0}, {1, -2}}) {
    for (bool blends : {false, true}) {
      Picture picture(12, 12);
      for (int i = 0; i < 144; ++i) picture.pixels[i] = 0xff000000 + i;
      KMRect from = {3, 3, 6, 6}, to = {3 + dx, 3 + dy, 6, 6};
      if (blends)
        KM_SurfaceBlit(picture.handle, &to, 49, picture.handle, &from, picture.handle, &to, 0, 0);
      else
        KM_SurfaceCopy(picture.handle, &to, picture.handle, &from);
      for (int y = 0; y < 6; ++y)
        for (int x = 0; x < 6; ++x)
          ASSERT_EQ(picture.At(to.x + x, to.y + y), 0xff000000 + (3 + y) * 12 + 3 + x)
              << dx << " " << dy << blends;
    }
  }
}

TEST(Blit, ScalingKeepsColoursPureAtTransparentEdges) {
  Picture source(2, 1), target(8, 2);
  source.pixels[0] = kRed;
  source.pixels[1] = 0x0000ff00;  // the green of an empty pixel must not be seen
  KM_SurfaceBlit(target.handle, nullptr, 1, source.handle, nullptr, 0, nullptr, 0, 255);
  // Pixel centres are mapped back to the source: x = 2 lies at 2.5 / 4 - 0.5 = 0.125, which leaves
  // 7/8 of the red's alpha, 223. Positions beyond the outer centres take the edge pixel, hence the
  // equal pairs at both ends.
  const int alphas[] = {255, 255, 223, 159, 96, 32, 0, 0};
  for (int x = 0; x < 8; ++x) {
    EXPECT_NEAR(target.At(x, 1) >> 24, alphas[x], 1) << x;
    EXPECT_EQ(target.At(x, 1) & 0xffffff, alphas[x] ? 0xff0000u : 0u) << x;
  }
  // Drawn in parts, a stretched picture is the same as drawn at once.
  Picture photo(37, 23), whole(100, 80), parts(100, 80);
  std::mt19937 random(1);
  for (int i = 0; i < 37 * 23; ++i) photo.pixels[i] = random();
  KMRect to = {-7, -5, 120, 90};
  KM_SurfaceBlit(whole.handle, &to, 49, photo.handle, nullptr, 0, nullptr, 0, 0);
  Picture shifted(50, 80);
  for (int half = 0; half < 2; ++half) {
    std::fill_n(shifted.pixels, 50 * 80, 0);
    // The second half is drawn 50 pixels further left and then put in its place. The clipped edge
    // differs between the halves, so the sampling must start from the full rectangle, or the
    // halves would not meet exactly.
    KMRect moved = {to.x - 50 * half, to.y, to.w, to.h}, place = {50 * half, 0, 50, 80};
    KM_SurfaceBlit(shifted.handle, &moved, 49, photo.handle, nullptr, 0, nullptr, 0, 0);
    KM_SurfaceCopy(parts.handle, &place, shifted.handle, nullptr);
  }
  EXPECT_TRUE(std::equal(whole.pixels, whole.pixels + 8000, parts.pixels));
}

TEST(Blit, AStronglyReducedPictureKeepsItsThinLines) {
  Picture lines(640, 480, 0xffffffff), target(80, 60);
  for (int y = 0; y < 480; ++y)
    for (int x = 0; x < 640; x += 8) lines.At(x, y) = 0xff000000;
  KM_SurfaceBlit(target.handle, nullptr, 49, lines.handle, nullptr, 0, nullptr, 0, 0);
  // Eight columns become one, and one of them is black, so the mean is 7/8 of 255. Sampling only
  // two neighbours would give stripes or lose the lines.
  for (int x = 0; x < 80; ++x) EXPECT_NEAR(target.At(x, 30) & 255, 255 * 7 / 8, 3) << x;
  std::fill_n(lines.pixels, 640 * 480, 0x00ff0000);  // an invisible red around green
  for (int i = 0; i < 640 * 480; i += 2) lines.pixels[i] = 0x8000ff00;
  KM_SurfaceBlit(target.handle, nullptr, 1, lines.handle, nullptr, 0, nullptr, 0, 255);
  // Half the pixels have alpha 0x80 and half have none, which makes 0x40. The green stays full
  // because the invisible red has no weight.
  EXPECT_EQ(target.At(40, 30), 0x4000ff00u);
}

TEST(Blit, WideAndPlainLoopsGiveTheSameBits) {
  if (!HasWideRows()) GTEST_SKIP() << "this machine has no AVX2";
  // With eight pixels to an AVX2 register, 4099 leaves a rest of three, so the end of a row is
  // tested as well.
  constexpr int kCount = 4099;
  std::mt19937 random(7);
  std::vector<uint32_t> upper(kCount), lower(kCount), plain(kCount), wide(kCount);
  for (int round = 0; round < 40; ++round) {
    for (auto* row : {&upper, &lower})
      for (uint32_t& pixel : *row) {
        pixel = random();
        // About a quarter of the pixels become fully transparent and a quarter opaque, values that
        // plain random numbers would seldom give.
        if (int kind = random() % 4; kind < 2) pixel = (pixel & 0xffffff) | (kind ? 0xff000000 : 0);
      }
    // Every fourth round has stretches of 32 equal pixels, by turns opaque red and empty. The last
    // stretch is cut to the three pixels that remain.
    if (round % 4 == 0)
      for (int i = 0; i < kCount; i += 64)
        std::fill_n(&upper[i], std::min(32, kCount - i), round % 8 ? 0 : kRed);
    for (Operation operation : {Operation::kCopy, Operation::kOver, Operation::kInside}) {
      int opacity = round % 3 ? random() % 256 : 255;
      kPlainRows.compose(operation, plain.data(), upper.data(), lower.data(), kCount, opacity);
      kWideRows.compose(operation, wide.data(), upper.data(), lower.data(), kCount, opacity);
      ASSERT_EQ(plain, wide) << int(operation) << " " << opacity;
    }
    // unweigh changes its row in place, so both forms need a fresh copy of the same pixels.
    plain = wide = upper;
    kPlainRows.unweigh(plain.data(), kCount);
    kWideRows.unweigh(wide.data(), kCount);
    ASSERT_EQ(plain, wide) << "unweighed";
    std::vector<Weighted> rows[2][3];
    const RowFunctions* forms[] = {&kPlainRows, &kWideRows};
    std::vector<int32_t> columns(kCount);
    std::vector<int16_t> weights(kCount);
    for (int i = 0; i < kCount; ++i) {
      // The largest column is kCount - 2, so the pixel to its right is still inside the row.
      columns[i] = random() % (kCount - 1);
      weights[i] = random() % 32768;
    }
    int weight = random() % 32768;
    // The two weighed rows must be ready before mixRows joins them into the third. Over the rounds
    // sample reads from all three, and its results go to plain for the first form and to wide for
    // the second.
    for (int form = 0; form < 2; ++form) {
      for (auto& row : rows[form]) row.resize(kCount);
      forms[form]->weigh(rows[form][0].data(), upper.data(), kCount);
      forms[form]->weigh(rows[form][1].data(), lower.data(), kCount);
      forms[form]->mixRows(rows[form][2].data(), rows[form][0].data(), rows[form][1].data(), kCount, weight);
      forms[form]->sample((form ? wide : plain).data(), rows[form][round % 3].data(), columns.data(),
                          weights.data(), kCount);
    }
    ASSERT_EQ(plain, wide) << "scaled";
  }
}

TEST(Surface, RefusesWhatItCannotHold) {
  EXPECT_EQ(KM_CreateSurface(0, 5), 0);
  EXPECT_EQ(KM_CreateSurface(5, -1), 0);
  // The number of bytes is far beyond 32 bits, and the answer must be 0, the handle that means no
  // surface.
  EXPECT_EQ(KM_CreateSurface(INT32_MAX, INT32_MAX), 0);
  int32_t surface = KM_CreateSurface(3, 2);
  ASSERT_GT(surface, 0);
  KMSurfaceMemory memory;
  KMSurfaceInfo info;
  EXPECT_EQ(KM_GetSurfaceMemory(surface, &memory), 0);
  EXPECT_EQ(memory.pitch, 12);
  EXPECT_EQ(KM_GetSurfaceInfo(surface, &info), 0);
  EXPECT_EQ(info.height, 2);
  KM_DestorySurface(surface);
  // Destroying a handle twice must do no harm.
  KM_DestorySurface(surface);
  // memory still holds the old address from the earlier call, so the null has to be written by
  // this one.
  KM_GetSurfaceMemory(surface, &memory);
  EXPECT_EQ(memory.address, nullptr);
}

}  // namespace
}  // namespace ktv
