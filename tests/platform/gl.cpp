// The 3-D planes: every thread draws into the same picture, and the picture reaches the screen upright.
#include <GLES2/gl2.h>
#include <gtest/gtest.h>

#include <chrono>
#include <thread>
#include <vector>

#include "platform/board.h"
#include "platform/plat.h"

namespace {

// Draws frames with OpenGL ES between Plat_EglBegin and Plat_EglSwap and checks where their pixels
// turn up. PixelOf reads a surface's memory, Seen reads the captured panel, and DrawStriped leaves
// a frame begun but not swapped. OpenGL counts rows from the bottom, surface and panel from the
// top, so looking at rows 99 and 100, on both sides of the stripe's edge, proves the picture
// upright. Colours read back are alpha, red, green, blue from the highest byte down.
constexpr int kWidth = 1280, kHeight = 720;

struct Unpaced : testing::Test {
  void SetUp() override { Plat_SetPacing(0); }
  // Runs after a failed test too, so the next one does not inherit the pacing or the plane shown.
  void TearDown() override {
    Plat_SetPacing(1);
    Plat_EglRelease();
    KM_SetGraphicsFramebuffer(0, 0, 0);
  }
};
using Planes3d = Unpaced;

// A red frame with a blue stripe of 100 rows at the top of the picture.
void DrawStriped() {
  ASSERT_GE(Plat_EglBegin(0), 0);
  // The context keeps its state between frames: a scissor left on by an earlier frame would
  // confine the clear to the stripe.
  glDisable(GL_SCISSOR_TEST);
  glClearColor(1, 0, 0, 1);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  glEnable(GL_SCISSOR_TEST);
  // Starts at row 620 from the bottom and reaches up to 719, which are rows 0 to 99 from the top.
  glScissor(0, kHeight - 100, kWidth, 100);
  glClearColor(0, 0, 1, 1);
  glClear(GL_COLOR_BUFFER_BIT);
}

uint32_t PixelOf(int32_t surface, int x, int y) {
  KMSurfaceMemory memory;
  KM_GetSurfaceMemory(surface, &memory);
  // The pitch is in bytes and a pixel has 4: with a pitch of 5120, row 99 and column 5 give 99 *
  // 1280 + 5 = 126725. Without memory the odd value matches no expected colour.
  return memory.address ? static_cast<uint32_t*>(memory.address)[y * memory.pitch / 4 + x] : 0x12345678;
}

uint32_t Seen(int x, int y) {
  std::vector<uint32_t> panel(kWidth * kHeight);
  Plat_CaptureOutput(0, kWidth, kHeight, panel.data());
  return panel[y * kWidth + x];
}

TEST_F(Planes3d, AnUnfinishedFrameIsReadByItsThreadAndShownBySwap) {
  DrawStriped();
  int32_t surface = KM_G3DGetDispSurface(0);
  EXPECT_EQ(PixelOf(surface, 5, 99), 0xff0000ffu);
  EXPECT_EQ(PixelOf(surface, 5, 100), 0xffff0000u);
  EXPECT_EQ(Seen(5, 5), 0xff000000u) << "not presented yet";
  Plat_EglSwap(0);
  EXPECT_EQ(Seen(5, 99), 0xff0000ffu);
  EXPECT_EQ(Seen(5, 100), 0xffff0000u);

  std::thread([] {  // this thread has begun nothing: it gets what is shown
    EXPECT_EQ(PixelOf(KM_G3DGetDispSurface(0), 5, 99), 0xff0000ffu);
  })
      .join();

  int32_t flat = KM_CreateSurface(kWidth, kHeight);
  KM_SurfaceFill(flat, nullptr, 0xff00ff00);
  KM_SetGraphicsFramebuffer(0, 0, flat);
  EXPECT_EQ(Seen(5, 5), 0xff00ff00u) << "back to two dimensions";
  KM_DestorySurface(flat);
  // Once the surface on show is destroyed, the panel must be black and not keep its last content.
  EXPECT_EQ(Seen(5, 5), 0xff000000u);
}

TEST_F(Planes3d, ALeftFrameKeepsNoOtherThreadFromDrawing) {
  DrawStriped();  // never shown, its context stays bound
  std::thread([] {
    ASSERT_GE(Plat_EglBegin(0), 0);
    glDisable(GL_SCISSOR_TEST);
    glClearColor(0, 1, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    EXPECT_EQ(Plat_EglSwap(0), 0);
  }).join();
  // Row 300 is red in the frame left behind, so green can come only from the second thread's
  // frame.
  EXPECT_EQ(Seen(5, 300), 0xff00ff00u);
}

TEST_F(Planes3d, TexturesTakeASurfacesTopLeftPart) {
  ASSERT_GE(Plat_EglBegin(0), 0);
  struct Case {
    int width, height;  // of the surface, under a texture of 4 x 4
  };
  for (Case size : {Case{4, 4}, Case{9, 5}, Case{2, 3}}) {
    int32_t surface = KM_CreateSurface(size.width, size.height);
    // Four different bytes, so that swapped channels would be noticed.
    KM_SurfaceFill(surface, nullptr, 0x40c08010);
    GLuint texture, target;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    // Takes a surface handle where OpenGL takes a pointer to pixels, and the real function as its
    // last argument.
    private_glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, 4, 4, 0, GL_RGBA, GL_UNSIGNED_BYTE, surface,
                         reinterpret_cast<void*>(&glTexImage2D));
    glGenFramebuffers(1, &target);
    glBindFramebuffer(GL_FRAMEBUFFER, target);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    uint32_t pixels[16] = {};
    private_glReadPixels(0, 0, 4, 4, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
    // Column is i % 4 and row i / 4. The 2 x 3 surface fills pixels 0, 1, 4, 5, 8 and 9 and the
    // others must be 0, while the 9 x 5 one is cut to the texture's size.
    for (int i = 0; i < 16; ++i)
      EXPECT_EQ(pixels[i], i % 4 < size.width && i / 4 < size.height ? 0x40c08010u : 0u)
          << size.width << " " << i;
    glDeleteFramebuffers(1, &target);
    glDeleteTextures(1, &texture);
    KM_DestorySurface(surface);
  }
  EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

using Planes3dClock = Unpaced;

TEST_F(Planes3dClock, SwapsFollowTheRefresh) {
  auto seconds = [](int frames) {
    auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < frames; ++i) Plat_EglSwap(0);
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  };
  // Two swaps ahead of the measurement, with pacing still off, take the cost of the first frames
  // out of it.
  seconds(2);
  Plat_SetPacing(1);
  // The first of 13 swaps may meet a refresh at once, so 12 whole intervals are sure: 0.2 s, less
  // 2 ms of tolerance.
  EXPECT_GE(seconds(13), 12 / 60.0 - 0.002);
  Plat_SetSpeed(4);
  // At normal speed 12 swaps would need at least 11 intervals, about 0.183 s. At four times the
  // speed they must stay below that.
  EXPECT_LT(seconds(12), 11 / 60.0);
  Plat_SetSpeed(1);
}

}  // namespace
