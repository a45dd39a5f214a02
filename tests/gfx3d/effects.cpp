// The effects, frame by frame: what the guests see while a pop-up opens, and the pictures of the others.
#include "gfx3d/effects.h"

#include <cmath>
#include <functional>

#include "gfx3d/stage.h"

namespace ktv {
namespace {

// Runs whole effects and checks how many frames they take, what chosen frames show and that their
// slots are empty afterwards. Record paints the window's picture into the memory contexts, hooks
// Keep into the start of a frame and then runs the effect, which draws and shows its frames
// itself. Keep stores the frames asked for in shared variables, so runs cannot overlap and the
// hook has to be taken out again. Particles, effect pictures and other shapes are drawn directly,
// without Record.
constexpr KRRect kWindow = {320, 160, 960, 560};
constexpr GodLightParam kSelectedSongs = {0, 0, 0, 4, 4, 1.7f, 0, 0, 0.3f, 0.3f, 8, 5, 10, 10, 1024, 1024};
constexpr GodLightParam kTune = {0, 0, 0, 4, 4, 1, -1, 0, 0.2f, 0.3f, 5, 1, 10, 10, 1024, 512};

// Every frame of a run, as shown.
std::vector<Seen> frames;
std::string pictures;  // their name
// Frame numbers to keep, counted from 0.
std::vector<int> wanted;
// Calls of Keep in this run: one more than the number of frames that are finished.
int started;

// Called when a frame begins, while the one before it is still on the screen. The first call
// therefore finds frame -1 and keeps nothing, and the frames are stored in the order they were
// shown, not the order they were asked for.
void Keep() {
  const int frame = started - 1;
  if (frame >= 0)
    for (int kept : wanted)
      if (kept == frame) frames.emplace_back(0, (pictures + " " + std::to_string(frame)).c_str());
  ++started;
}

// Runs an effect and returns the frames asked for; `count` is how many there were.
std::vector<Seen> Record(const char* name, std::vector<int> which, const std::function<void()>& effect,
                         int* count = nullptr) {
  // A frame begins with the object in slot 75. Its tint turns full red into about 0.3 of it, so
  // the background does not pass for the window's picture.
  Actor background(75, 1280, 720);
  GFX3D_Object_Color(background.object, 0, 1, 0.3f, 0.3f, 0.4f);
  Fill(ghScrMemDC1, 0, 0, 1280, 720, 0);
  Paint(ghScrMemDC1, kWindow.left, kWindow.top, 640, 400);
  BitBltDirect(ghScrMemDC2, 0, 0, 1280, 720, ghScrMemDC1, 0, 0);
  frames.clear();
  pictures = name;
  wanted = std::move(which);
  started = 0;
  // The hook is used for its moment; the 0 it returns asks for none of the optional pieces.
  gFrameSlots.pieces = [] { return Keep(), uint32_t(0); };
  effect();
  // No further frame begins after the last one, so it has to be kept by hand.
  Keep();
  gFrameSlots = {};
  if (count) *count = started - 1;
  // Leaves the shared vector for the next run to clear.
  return std::move(frames);
}

// Compares exactly: a blended pixel such as half-faded red, 0xff800000, does not count.
bool IsPicture(uint32_t pixel) {
  return pixel == kRed || pixel == kGreen || pixel == kBlue || pixel == kWhite;
}

TEST(Reveal, RisesFromTheOpeningToThePlainWindow) {
  int count = 0;
  std::vector<Seen> seen = Record(
      "reveal", {0, 5, 10, 14, 19}, [] { GodLight_DOWNTOUP(kWindow, 287, kSelectedSongs); }, &count);
  EXPECT_EQ(count, 20);
  ASSERT_EQ(seen.size(), 5u);
  int visible = 0;
  for (uint32_t pixel : seen[0].pixels) visible += IsPicture(pixel);
  EXPECT_EQ(visible, 0) << "a line across the opening";

  // The formed funnel: its sides at the top, at half height and at the bottom, 160 pixels to the unit.
  auto sides = [&](const Seen& frame, int y, int left, int right) {
    // Four pixels to either side of the edge leave room for its smoothing.
    EXPECT_FALSE(IsPicture(frame.At(left - 4, y))) << y;
    EXPECT_TRUE(IsPicture(frame.At(left + 4, y))) << y << " " << std::hex << frame.At(left + 4, y);
    EXPECT_TRUE(IsPicture(frame.At(right - 4, y))) << y;
    EXPECT_FALSE(IsPicture(frame.At(right + 4, y))) << y;
  };
  // At row 360 the sides come to 640 + 81 = 721 and 640 + 303 = 943.
  sides(seen[2], 360, 640 + int(0.510 * 160), 640 + int(1.894 * 160));
  sides(seen[2], 558, 640 + int(1.55 * 160), 640 + int(1.85 * 160));

  // At rest: the window's picture, pixel for pixel.
  for (int y = kWindow.top; y < kWindow.bottom; y += 3)
    for (int x = kWindow.left; x < kWindow.right; x += 3)
      ASSERT_EQ(seen[4].At(x, y), *PixelsOf(ghScrMemDC1, x, y)) << x << "," << y;
  // One point just beyond each side; right and bottom are exclusive, so 960 and 560 are already
  // outside.
  for (auto [x, y] : {std::pair(319, 300), {960, 300}, {500, 159}, {500, 560}})
    EXPECT_FALSE(IsPicture(seen[4].At(x, y)));
  EXPECT_EQ(gh3DObject[287], nullptr);

  // The same effect with other parameters takes 17 frames, a number the next test uses as well.
  Record(
      "tune", {12}, [] { GodLight_DOWNTOUP(kWindow, 288, kTune); }, &count);
  EXPECT_EQ(count, 17);
}

TEST(Reveal, DrawsOverTheCurrentView) {
  static int calls = 0;
  // Static, so that the hook can count without capturing anything.
  gFrameSlots.drawCurrentView = [] {
    ++calls;
    GFX3D_Display_Clear3D_ThreeBuffer(ghDisplay, nullptr, 1, 0.2f, 0.4f, 0.6f);
    return true;
  };
  GodLight_DOWNTOUP(kWindow, 288, kTune);
  gFrameSlots = {};
  EXPECT_EQ(calls, 17);
  // The corner lies outside the window and shows the view's own colour: 0.2, 0.4 and 0.6 of 255
  // are 0x33, 0x66 and 0x99.
  EXPECT_EQ(Seen(0).At(5, 5), 0xff336699u);
  // A window without width and one turned inside out have nothing to show; the calls just have to
  // return.
  for (KRRect none : {KRRect{10, 10, 10, 50}, KRRect{50, 10, 10, 50}}) GodLight_DOWNTOUP(none, 288, kTune);
  // Slots end at 1023.
  GodLight_DOWNTOUP(kWindow, 1024, kTune);
}

TEST(Effects, ShowTheirPictures) {
  const CurveParam page = {10, 10, 20, 0, 0, 0, 0.2f, 0, 180, 1024, 1024, 0},
                   flag = {10, 10, 7, 0, 0, 0, 1, 0, 0, 1024, 1024, 0};
  const ScrollParam paper = {60, 1, 60, 3, 1024, 1024, 0};
  struct {
    const char* name;
    // The frame in which the picture must be visible, and the length of the whole effect.
    int frame, count;
    std::function<void()> run;
  } effects[] = {
      {"sink", 11, 13, [] { GodLight(kWindow, 287, kSelectedSongs); }},
      {"curve", 12, 21, [&] { CurveFace(kWindow, 287, page, 1); }},
      {"whip", 2, 8, [&] { Whip(kWindow, 287, flag); }},
      {"scroll", 35, 61, [&] { Scroll(kWindow, 287, paper); }},
      {"scroll away", 62, 64, [&] { Scroll_Destory(kWindow, 287, paper); }},
  };
  for (auto& effect : effects) {
    int count = 0;
    // The last frame is asked for as well: if the effect ended early, fewer than two would come
    // back.
    std::vector<Seen> seen = Record(effect.name, {effect.frame, effect.count - 1}, effect.run, &count);
    EXPECT_EQ(count, effect.count) << effect.name;
    ASSERT_EQ(seen.size(), 2u) << effect.name;
    int visible = 0;
    for (uint32_t pixel : seen[0].pixels) visible += IsPicture(pixel);
    // Midway the picture is bent or partly hidden, so a fair number of pure pixels is enough.
    EXPECT_GT(visible, 1000) << effect.name;
    EXPECT_EQ(gh3DImage[287], nullptr);
  }
}

TEST(Effects, FillTheWholeScreen) {
  // Narrower than the screen on purpose: the white found at column 1277 below shows that the
  // effect stretches 1024 columns over 1280.
  Paint(ghScrMemDC1, 0, 0, 1024, 720);
  const ScrollParam paper = {200, 1, 40, 5, 1024, 1024, 0};
  EXPECT_EQ(Scroll_Start(paper), 1);
  const Seen half(0, "full scroll");
  EXPECT_EQ(half.At(10, 20), kRed);
  // The scroll stops before the right edge, which is still black.
  EXPECT_EQ(half.At(1270, 20), kBlack);
  EXPECT_EQ(Scroll_Start_Destory(paper), 1);
  EXPECT_EQ(StartBmpEffect(), 1);
  const Seen rest(0, "dropped");
  EXPECT_EQ(rest.At(2, 2), kRed);
  EXPECT_EQ(rest.At(1277, 717), kWhite);
  // The object outlives StartBmpEffect and stays in its slot until DestoryBmpEffect.
  EXPECT_NE(gh3DObject[294], nullptr);
  DestoryBmpEffect();
  EXPECT_EQ(gh3DObject[294], nullptr);
}

TEST(Particles, FlyFadeAndEnd) {
  Actor star(293, 128, 128);
  const ParticleParam sky = {0, 0, 100, 40, 5, 2, 0.8f, 0.5f, 1, 0.1f, 0, 0, 1280, 720, 12, 6, 0};
  auto living = [] {
    return std::count_if(Particles().begin(), Particles().end(), [](auto& p) { return p.nActive; });
  };
  Init_Star(sky);
  EXPECT_EQ(living(), 40);
  // Stars start on an ellipse with half axes 0.8 and 0.5: a star at 0.8, 0 gives hypot(1, 0) = 1.
  for (const Particle& particle : Particles().first(40))
    EXPECT_NEAR(std::hypot(particle.fX / 0.8, particle.fY / 0.5), 1, 0.01);
  for (int frame = 0; frame < 20; ++frame) {
    Update(frame, sky);
    Render(frame, sky);
    if (frame == 3) Seen(0, "stars");
  }
  EXPECT_EQ(living(), 0);
  ParticleParam bubbles = sky;
  // Without speed and radius, what moves the bubbles is left to Update_PaoPao.
  bubbles.fSpeed = bubbles.fRadiusX = bubbles.fRadiusY = 0;
  bubbles.fTimeStep = 0.01f;
  Init_PaoPao(bubbles);
  EXPECT_EQ(living(), 100);
  for (int frame = 0; frame < 40; ++frame) {
    Update_PaoPao(frame, bubbles);
    // Bubbles that have ended keep their place in the list, so their positions are not checked.
    for (const Particle& bubble : Particles())
      EXPECT_TRUE(!bubble.nActive || (std::fabs(bubble.fX) < 2.6f && std::fabs(bubble.fY) < 1.8f));
  }
  EXPECT_EQ(living(), 0);
}

// A star's picture comes from a file of the skin.
TEST(Particles, TakeAStarFromABmpFile) {
  const uint32_t pixels = 128 * 128 * 4;
  std::vector<uint8_t> file(54 + pixels, 0xff);
  // Writes little-endian, as BMP wants it: 0x4d42 in two bytes becomes 42 4d, the letters BM.
  auto put = [&file](int at, uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) file[at + i] = uint8_t(value >> 8 * i);
  };
  // File size, reserved, offset of the pixels (14 + 40 bytes of headers), size of the second
  // header, width.
  put(0, 0x4d42, 2), put(2, uint32_t(file.size()), 4), put(6, 0, 4), put(10, 54, 4), put(14, 40, 4),
      put(18, 128, 4);
  // Height, planes, bits per pixel, no compression, size of the pixels; the rest may be 0.
  put(22, 128, 4), put(26, 1, 2), put(28, 32, 2), put(30, 0, 4), put(34, pixels, 4), put(38, 0, 4),
      put(42, 0, 4), put(46, 0, 4), put(50, 0, 4);
  EXPECT_EQ(Get_Star_TEXTURE(file.data(), int(file.size())), 1);
  EXPECT_NE(gh3DObject[293], nullptr);
  // The headers are complete, but only 6 bytes of pixels follow.
  EXPECT_EQ(Get_Star_TEXTURE(file.data(), 60), 0);
  GFX3D_Object_Destroy(std::exchange(gh3DObject[293], nullptr));
  GFX3D_Image_Destroy(std::exchange(gh3DImage[293], nullptr));
}

TEST(EffectPictures, AnObjectShowsTheNextPictureOfItsSlot) {
  constexpr int kSlot = 505;
  Fill(ghScrMemDC1, 0, 0, 100, 50, kRed);
  Font_Create_Image(kSlot, {100, 50, ghScrMemDC1});
  Font_Create_Object(kSlot, {});
  // The object is not made anew: created for the red picture, it must show the blue one that takes
  // over its slot.
  Fill(ghScrMemDC1, 0, 0, 100, 50, kBlue);
  Font_Create_Image(kSlot, {100, 50, ghScrMemDC1});
  GFX3D_Display_Clear3D(ghDisplay);
  GFX3D_Object_Draw3D(gh3DObject[kSlot]);
  GFX3D_Display_Show(ghDisplay);
  const Seen seen(0, "effect picture");
  EXPECT_EQ(seen.At(79, 31), kBlue);
  EXPECT_NE(seen.At(81, 31), kBlue) << "it takes 80 x 32 pixels";
  GFX3D_Object_Destroy(std::exchange(gh3DObject[kSlot], nullptr));
  GFX3D_Image_Destroy(std::exchange(gh3DImage[kSlot], nullptr));
}

TEST(Objects, OfOtherShapes) {
  Actor sphere(500, 300, 300), rim(501, 300, 200), mirrored(502, 300, 200);
  GFX3D_Object_Destroy(sphere.object);
  // The rectangle was just destroyed, so both the actor and the slot need the new pointer.
  sphere.object = gh3DObject[500] =
      GFX3D_Object_Create(ghDisplay, sphere.image, nullptr, kSphereMesh, nullptr, 40);
  GFX3D_Object_Move(sphere.object, 0, 40, 200, 0);
  GFX3D_Object_AntiAlias(rim.object, 0, 30);
  GFX3D_Object_Move(rim.object, 0, 700, 200, 0);
  GFX3D_Object_Move(mirrored.object, 0, 700, 450, 0);
  // A move without steps sets the place and does not add to the earlier one: the corner ends up at
  // 950, 200.
  GFX3D_Object_Move(mirrored.object, 0, 950, 200, 0);
  GFX3D_Object_Reflect(mirrored.object, 0, 0.8f, 100, 4, 1);
  GFX3D_Display_Clear3D(ghDisplay);
  for (GFX3D_Object* object : {sphere.object, rim.object, mirrored.object}) GFX3D_Object_Draw3D(object);
  GFX3D_Display_Show(ghDisplay);
  const Seen seen(0, "shapes");
  ExpectNear(seen.At(950, 200), kRed, "rectangle");
  // The object ends at row 399. Its reflection is upside down, so it begins with the blue lower
  // quarter and has faded out by row 500.
  EXPECT_GT(seen.At(952, 406) & 255, 150u) << "blue, below the edge";
  EXPECT_LT(seen.At(952, 500) & 255, 20u);
  EXPECT_LT(seen.At(702, 202) >> 16 & 255, 40u) << "a soft corner";
  // 35 pixels in, past the soft rim of 30, the colour is full.
  EXPECT_EQ(seen.At(735, 235), kRed);
}

}  // namespace
}  // namespace ktv
