/*
 * Flies a copy of part of an image along an arc to a target while the current page is repainted
 * beneath it. The three entry points differ in the target and in how they clip the cell; Fly does
 * the work and blocks its caller until the last frame. PaoWuYunDong3DAppendSong also notes where
 * and when the cell was chosen, and DrawDownloadingTip places the tip from these shared values
 * until its time is up.
 */
#include "ui/songs/fly_to_list.h"

#include <algorithm>
#include <utility>

#include "device/clock.h"
#include "gfx3d/object.h"
#include "ktv/play_state.h"
#include "ui/window/frame.h"
#include "ui/window/window.h"
#include "widget/window_ids.h"

namespace ktv {

std::atomic<float> gfDownLoadingMsg_X{0}, gfDownLoadingMsg_Y{0};
std::atomic<uint32_t> gdwDownLoadingMsgTCount{0};
SharedInt gnDownLoadingOffsetX{0};

namespace {

// Slot kCopy is filled for the length of one flight; the tip's object is only moved and drawn
// here, not made.
constexpr int kCopy = 97, kTip = 425, kTipSeconds = 3;
constexpr int kRiseFrames = 7, kFallFrames = 12;
constexpr KRPoint kListButton{1200, 660};  // the button in the playback bar
constexpr int kWidest = 410, kColumnHeight = 370;

float Square(float part) { return part * part; }

// Without a position it shows the page alone. The lock spans the page, the copy and the display.
void ShowFrame(const KRPoint* at, float scale) {
  FrameLock frame;
  if (gpCurClientView) gpCurClientView->IdlePro(0);
  if (at) {
    GFX3D_Object_Move(gh3DObject[kCopy], 0, float(at->x), float(at->y), 0);
    GFX3D_Object_Scale(gh3DObject[kCopy], 0, scale, scale, scale);
    GFX3D_Object_Draw3D(gh3DObject[kCopy]);
  }
  const KMRect screen{0, 0, kPanelWidth, kPanelHeight};
  GFX3D_Display_Show(ghDisplay, &screen);
}

KRPoint CellOnScreen(int slot, int x, int y) {
  const GFX3D_Object* column = gh3DObject[slot];
  return {int(column->position.value[0]) + x, int(column->position.value[1]) + y};
}

// Up over the first quarter of the way, then down onto the target, smaller from frame to frame.
void Fly(KRPoint to, int slot, int x, int y, int w, int h) {
  // The clipped sizes can be 0 or less, as for a cell that starts at or below kColumnHeight; there
  // is no flight then.
  if (slot < 0 || slot >= kSlots || !gh3DImage[slot] || !gh3DObject[slot] || w < 1 || h < 1) return;
  // Both sides are rounded up to a multiple of 4, 410 to 412 for example. The object shows just w
  // by h, so the margin stays unseen.
  gh3DImage[kCopy] = GFX3D_Image_Create(ghDisplay, nullptr, (w + 3) & ~3, (h + 3) & ~3, kCopy);
  const KMRect all{0, 0, w, h};
  if (gh3DImage[kCopy]) gh3DObject[kCopy] = GFX3D_Object_Create(ghDisplay, gh3DImage[kCopy], &all);
  if (gh3DObject[kCopy]) {
    GFX3D_Image_Buffer_Update_ImgToImg(gh3DImage[kCopy], 0, 0, w, h, gh3DImage[slot], x, y);
    const KRPoint from = CellOnScreen(slot, x, y);
    const float rise = (to.x - from.x) / 4.0f, fall = (to.x - from.x) - rise;
    // The drop is measured from the peak: from y 400 to 660 with a peak of 70, the top is at 330
    // and the drop 330, which ends at 660.
    const float peak = y / 300 == 0 ? 70 : 148, drop = to.y - from.y + peak;
    for (int i = 0; i < kRiseFrames; ++i) {
      const float part = i / float(kRiseFrames - 1);
      const KRPoint at{int(from.x + part * rise), int(from.y - peak + peak * Square(1 - part))};
      ShowFrame(&at, 1 - 0.05f * i);
    }
    // Starts at 1, as the rise has already shown the top. The scale runs on from 0.7 there to 0.1
    // at the target.
    for (int i = 1; i <= kFallFrames; ++i) {
      const float part = i / float(kFallFrames);
      const KRPoint at{int(from.x + rise + part * fall), int(from.y - peak + drop * Square(part))};
      ShowFrame(&at, 1 - 0.05f * (i + kRiseFrames - 1));
    }
    // Wipes the copy off the screen before it is destroyed.
    ShowFrame(nullptr, 1);
  }
  // The object goes before the image that it shows, and both slots are left null.
  GFX3D_Object_Destroy(std::exchange(gh3DObject[kCopy], nullptr));
  GFX3D_Image_Destroy(std::exchange(gh3DImage[kCopy], nullptr));
}

}  // namespace

void PaoWuYunDong3DAppendSong(int slot, int x, int y, int w, int h, int scrolled) {
  if (gh3DObject[slot] && gh3DObject[kTip]) {
    const KRPoint cell = CellOnScreen(slot, x, y);
    const int gap = ModuleOf(gpCurClientView) == kSearchResultPage ? 20 : 0;  // above a found song's name
    // Noted before the flight, whose frames already repaint the page.
    gfDownLoadingMsg_X = float(cell.x);
    gfDownLoadingMsg_Y = float(cell.y + gap - gh3DObject[kTip]->rect.h);
    gdwDownLoadingMsgTCount = uint32_t(MonotonicMs() / 1000);
    gnDownLoadingOffsetX = scrolled;
  }
  Fly(kListButton, slot, x, y, std::min(w, kWidest), std::min(h, kColumnHeight - y));
}

void DrawDownloadingTip(int scrolled) {
  if (!gnDownLoadingMsgIsShow) return;
  // Whole seconds are compared, so the tip goes when the difference reaches 4.
  if (uint32_t(MonotonicMs() / 1000) - gdwDownLoadingMsgTCount > kTipSeconds) {
    gnDownLoadingMsgIsShow = 0;
    return;
  }
  // If the page was at 100 when the song was chosen and is at 160 now, the tip stands 60 further
  // left.
  GFX3D_Object_Move(gh3DObject[kTip], 0, gnDownLoadingOffsetX - scrolled + gfDownLoadingMsg_X,
                    gfDownLoadingMsg_Y, 0);
  GFX3D_Object_Draw3D(gh3DObject[kTip]);
}

void PaoWuYunDong3DAppendChuanShaoSong(int toX, int toY, int slot, int x, int y, int w, int h) {
  Fly({toX, toY}, slot, x, y, std::min(w, kWidest), std::min(h, kColumnHeight - y));
}

void PaoWuYunDong3DWithSurfaceWH(int slot, int x, int y, int w, int h, int surfaceWidth, int surfaceHeight) {
  Fly(kListButton, slot, x, y, std::min(w, surfaceWidth - x), std::min(h, surfaceHeight - y));
}

}  // namespace ktv
