/*
 * Draws the surroundings of a list and puts them into 3-D frames. Pixels and objects go separate
 * ways: UploadEdge copies strips of ghScrWithOutBGMemDC into their pictures, while PutEdge only
 * places the objects that carry them, between BeginListFrame and ShowListFrame. The page counter
 * has a bitmap of its own and is laid into the picture of the page buttons, so it has to follow
 * each upload of that strip.
 */
#include "ui/lists/list_frame.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <mutex>

#include "gfx3d/object.h"
#include "ui/lists/navigation_bar.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr int kBackground = 75;

struct Strip {
  int slot;
  KRRect place;
};
constexpr int kPath = 151, kPageButtons = 155, kPageButtonsLeft = 532;
// Built anew at each call, because the place of the path depends on the current page.
std::array<Strip, 3> Edge() {
  return {{{kPath, NavigationStrip()},
           {154, {0, 540, 159, 610}},
           {kPageButtons, {kPageButtonsLeft, 540, 1280, 610}}}};
}
constexpr KRRect kCounter = {584, 540, 695, 610};

// Guards the two numbers and the bitmap. LayCounter takes it itself, so its callers must have let
// go of it: one thread can't lock a std::mutex twice.
std::mutex counting;  // both threads draw it
int shownPage, shownPages;
MemoryDC counter;

void LayCounter() {
  constexpr int kWidth = kCounter.right - kCounter.left, kHeight = kCounter.bottom - kCounter.top;
  std::lock_guard one(counting);
  if (!gh3DImage[kPageButtons]) return;
  if (!counter) counter.reset(CreateCompatibleDCEx(nullptr, kWidth, kHeight));
  if (!counter) return;
  SetBrushColor(counter.get(), 0);
  FillBox(counter.get(), 0, 0, kWidth, kHeight);
  // With 0 pages the empty box is still laid, which wipes the old number.
  if (shownPages > 0) {
    char text[13];
    const int length = snprintf(text, sizeof text, "%4d/%-4d", shownPage, shownPages);
    // snprintf returns the length before cutting, hence the limit of 12. A character counts as 8
    // pixels: 2 of 7 pages gives 9 characters with the padding, so they start at (111 - 72) / 2 =
    // 19.
    Canvas(counter.get())
        .Write((kWidth - 16 * std::min(length, 12) / 2) / 2, 13, text, {LanguageFont(1), 16, 0xff969a9c},
               kWidth);
  }
  GFX3D_Image_Update_New(gh3DImage[kPageButtons], kCounter.left - kPageButtonsLeft, 0, counter.get(), 0, 0,
                         kWidth, kHeight, 0);
}

bool Overlap(const KRRect& a, const KRRect& b) {
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

}  // namespace

void PutObject(int slot, float x, float y, float opacity, float depth) {
  GFX3D_Object* object = gh3DObject[slot];
  if (!object) return;
  GFX3D_Object_Move(object, 0, x, y, depth);
  GFX3D_Object_Scale(object, 0, 1, 1, 1);
  GFX3D_Object_Rotate(object, 0, 0, 0, 0);
  GFX3D_Object_Fade(object, 0, opacity);
  GFX3D_Object_Draw3D(object);
}

void BeginListFrame(float opacity, float depth) {
  if (GFX3D_Object* background = gh3DObject[kBackground]) {
    GFX3D_Object_Move(background, 0, 0, 0, depth);
    GFX3D_Object_Scale(background, 0, 1, 1, 1);
    GFX3D_Object_Rotate(background, 0, 0, 0, 0);
    GFX3D_Object_Fade(background, 0, opacity);
  }
  const KMRect screen{0, 0, kPanelWidth, kPanelHeight};
  GFX3D_Display_Clear3D(ghDisplay, &screen);
}

void PutEdge(float shift, float opacity, float depth) {
  for (const Strip& strip : Edge())
    PutObject(strip.slot, float(strip.place.left) + shift, float(strip.place.top), opacity, depth);
}

void ShowListFrame() {
  const KMRect screen{0, 0, kPanelWidth, kPanelHeight};
  GFX3D_Display_Show(ghDisplay, &screen);
}

void UploadEdge(const KRRect& changed) {
  for (const Strip& strip : Edge()) {
    const KRRect& place = strip.place;
    if (!Overlap(changed, place)) continue;
    GFX3D_Image_Update(gh3DImage[strip.slot], ghScrWithOutBGMemDC, place.left, place.top,
                       place.right - place.left, place.bottom - place.top);
    // The copy has just covered the counter, which isn't in ghScrWithOutBGMemDC.
    if (strip.slot == kPageButtons) LayCounter();
  }
}

void UploadEdge() { UploadEdge({0, 0, kPanelWidth, kPanelHeight}); }

void DrawEdgeButton(const WindowRecord& view, const Hotspot& button, int state) {
  if (!button.hBitmap) return;
  const KRRect place = PlaceOf(view, button.rcHotspot);
  const int width = place.right - place.left, height = place.bottom - place.top;
  // The states stand below each other in the bitmap: at height 70, frame 2 begins at row 140.
  KRBitBlt(ghScrWithOutBGMemDC, place.left, place.top, width, height, button.hBitmap.get(), 0,
           FrameOf(button, state) * height);
  UploadEdge(place);
}

void DrawPageCounter(int page, int pages) {
  {
    std::lock_guard one(counting);
    shownPage = page;
    shownPages = pages;
  }
  LayCounter();
}

void ShowUnderPopUp(WindowRecord& page) {
  page.IdlePro(1);
  // The pop-up is put together in ghScrMemDC1 and joins the page in ghScrMemDC before the copy to
  // ghDC, so that copy already has both.
  if (gpCurTopMenu) {
    DrawBackdrop(ghScrMemDC1, *gpCurTopMenu, gpCurTopMenu->rcWindow);
    LayOver(ghScrMemDC1, ghScrMemDC2, ghScrMemDC1, gpCurTopMenu->rcWindow);
    CopyArea(ghScrMemDC, ghScrMemDC1, gpCurTopMenu->rcWindow);
  }
  CopyArea(ghDC, ghScrMemDC, page.rcWindow);
}

}  // namespace ktv
