// Threads that draw in turn, on both planes at once: no frame is lost, none is mixed.
#include <EGL/egl.h>
#include <GLES2/gl2.h>

#include <atomic>
#include <barrier>
#include <mutex>
#include <set>
#include <thread>
#include <vector>

#include "device/box.h"
#include "device/tv_places.h"
#include "gfx3d/stage.h"

namespace ktv {
namespace {

constexpr int kFrames = 12;

// Both halves of a frame have the colour of its thread and number; the second half is drawn with a texture
// that the thread has just changed.
struct Painter {
  int plane, number;
  std::mutex& turn;
  GFX3D_Display* display;
  std::atomic<int>& mixed;

  void operator()() const {
    const int slot = 700 + plane * 10 + number;
    MemoryDC dc(CreateCompatibleDCEx(ghDC, 64, 64));
    GFX3D_Image* image = GFX3D_Image_Create(display, nullptr, 64, 64, slot);
    GFX3D_Object* object = GFX3D_Object_Create(display, image);
    const float width = display->rect.w, height = display->rect.h;
    GFX3D_Object_Scale(object, 0, width / 64, height / 64, 1);
    for (int i = 0; i < kFrames; ++i) {
      const uint32_t colour = 0xff000000 | (number ? 0x0000ff : 0xff0000) | (i * 20) << 8;
      Fill(dc.get(), 0, 0, 64, 64, colour);
      std::lock_guard mine(turn);
      if (plane == 0) {
        GFX3D_Image_Update(image, dc.get(), 0, 0, 64, 64);
        GFX3D_Display_Clear3D(display);
        GFX3D_Object_Draw3D(object);
        GFX3D_Display_Show(display);
      } else {
        GFX3D_Image_Update_OSD_NOMainThread(image, dc.get(), 0, 0, 64, 64, i % 2);
        GFX3D_Display_Clear3D_OSD(display);
        GFX3D_Object_OSD_Draw3D(object);
        GFX3D_Display_OSD_Show(display);
      }
      const Seen seen(plane);
      for (auto [x, y] : {std::pair(5, 5), {1270, 5}, {640, 360}, {5, 710}, {1270, 710}})
        mixed += seen.At(x, y) != colour;
    }
    GFX3D_Object_Destroy(object);
    GFX3D_Image_Destroy(image);
  }
};

TEST(DrawingThreads, TakeTurnsOnBothPlanes) {
  if (!ghOSDDisplay)
    ghOSDDisplay = GFX3D_Display_Create(KROSDWIDTH, KROSDHEIGHT, KROSDWIDTH, KROSDHEIGHT, 8, 1);
  ASSERT_TRUE(ghOSDDisplay);
  std::mutex turns[2];
  std::atomic<int> mixed = 0;
  std::vector<std::thread> threads;
  for (int plane : {0, 1})
    for (int number : {0, 1})
      threads.emplace_back(Painter{plane, number, turns[plane], plane ? ghOSDDisplay : ghDisplay, mixed});
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(mixed, 0);
  GFX3D_Display_Destroy(std::exchange(ghOSDDisplay, nullptr));
}

// Picture threads fill textures while another one shows them.
TEST(DrawingThreads, FillTexturesForEachOther) {
  Actor actor(500, 1280, 720);
  std::thread([&] {
    MemoryDC dc(CreateCompatibleDCEx(ghDC, 1280, 720));
    Fill(dc.get(), 0, 0, 1280, 720, kBlue);
    GFX3D_Image_Update_MainView(actor.image, dc.get(), 0, 0, 640, 720);
    GFX3D_MakeCurrent_NO();
  }).join();
  GFX3D_Display_Clear3D(ghDisplay);
  GFX3D_Object_Draw3D(actor.object);
  GFX3D_Display_Show(ghDisplay);
  const Seen seen(0);
  EXPECT_EQ(seen.At(10, 10), kBlue);
  EXPECT_EQ(seen.At(639, 719), kBlue);
  EXPECT_EQ(seen.At(641, 10), kGreen);
}

// Each context takes some MB: those who draw in turn need only one, however long they live.
TEST(DrawingThreads, ShareAContext) {
  std::mutex turn;
  std::set<EGLContext> used;
  std::barrier allHaveDrawn(4);
  std::vector<std::thread> threads;
  for (int slot : {500, 501, 502, 503})
    threads.emplace_back([&, slot] {
      {
        std::lock_guard mine(turn);
        const Actor actor(slot, 64, 64);
        GFX3D_Display_Clear3D(ghDisplay);
        used.insert(eglGetCurrentContext());
        GFX3D_Object_Draw3D(actor.object);
        GFX3D_Display_Show(ghDisplay);
      }
      allHaveDrawn.arrive_and_wait();
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(used.size(), 1u);
}

// A new thread draws with what an ended one has left.
TEST(DrawingThreads, BeginWithoutTheLastOnesSwitches) {
  for (int i = 0; i < 2; ++i) {
    std::thread([] {
      GFX3D_Display_Clear3D_ForKaraokInit(ghDisplay);
      EXPECT_TRUE(glIsEnabled(GL_DEPTH_TEST));
      glDisable(GL_DEPTH_TEST);
    }).join();
  }
}

}  // namespace
}  // namespace ktv
