/*
 * Draws a scroll bar and a page counter, takes a button out of a window, and resets pop-ups and
 * tab captions. The scroll bar works on whichever pop-up gpCurTopMenu names and draws nothing
 * without one. TopMenuTextureInit clears that pointer and publishes the change, so a bar can be
 * drawn again only after a pop-up has been opened.
 */
#include "ui/window/window_tools.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

#include "device/log.h"
#include "gfx3d/image.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "widget/texts.h"

namespace ktv {

void ScrollBarOnTopMenuDraw(HDC to, int x, int y, int width, int trackHeight, int barTop, int barLength,
                            int compose) {
  constexpr int kFirstPicture = 4, kShortestMiddle = 18;
  if (!gpCurTopMenu) return;
  const PicDcInfo* pieces = gScrollBarDcInfo_st;
  const int topCap = pieces[0].nHeight, bottomCap = pieces[2].nHeight;
  // The caps keep their height, so a short bar grows: with caps of 6 rows each, a length of 10
  // becomes 6 + 6 + 18 = 30.
  barLength = std::max(barLength, topCap + bottomCap + kShortestMiddle);
  DebugLog("ui/window_tools", __LINE__,
           "MaxHeight = %d, CurLen = %d, CurY = %d, VeryBeginY = %d, VeryBeginX = %d", trackHeight, barLength,
           barTop, y, x);
  const KRRect track = PlaceOf(*gpCurTopMenu, {x, y, x + width, y + trackHeight});
  // Wipes the whole track first, or the bar's former position would stay visible.
  ClearArea(to, track);
  auto draw = [&](int piece, int top, int height) {
    if (const KRImage* picture = gpPngPic[kFirstPicture + piece])
      KRFillBoxWithPng(to, track.left, gpCurTopMenu->rcWindow.top + barTop + top, width, height, picture);
  };
  draw(0, 0, topCap);
  draw(1, topCap, std::min(barLength - topCap - bottomCap, pieces[1].nHeight));
  draw(2, barLength - bottomCap, bottomCap);
  if (compose == 1) ShowContent(*gpCurTopMenu, to, track);
}

void KRDrawPageCount(HDC to, int page, int pages, const KRRect& place) {
  constexpr int kCharacterWidth = 11;
  char text[24];
  // Page 0 of 12 gives "   1/12  ", nine characters or 99 pixels; longer numbers are cut to nine
  // characters.
  const int length = std::min(snprintf(text, sizeof text, "%4d/%-4d", page + 1, pages), 9);
  Canvas(to).Write((place.left + place.right - length * kCharacterWidth) / 2, place.top,
                   std::string_view(text, size_t(length)), {.font = LanguageFont(1), .size = 22},
                   place.right);
}

void RemoveFromChain(WindowRecord& window, uint32_t command) {
  const Hotspot* first = window.Find(command);
  // Compares addresses, not commands, so later buttons with the same command stay. A null from
  // Find matches no button.
  window.Hotspots().remove_if([first](const Hotspot& button) { return &button == first; });
}

void TopMenuTextureInit(int index) {
  constexpr int kHeight = 256;
  constexpr struct {
    int menu, slot, width;
  } kTextures[] = {{kDrinkSpellMenu, 303, 1024}, {kWordCountMenu, 304, 256}};
  if (index < 0 || index >= kTopMenus) return;
  for (const auto& [menu, slot, width] : kTextures) {
    if (menu == index && !gh3DImage[slot])
      gh3DImage[slot] = GFX3D_Image_Create(ghDisplay, nullptr, width, kHeight, slot);
  }
  // Records() now gives an empty span, whatever lDBTotal still says.
  gTopMenu[index].pData.reset();
  gpCurTopMenu = nullptr;
  PublishOpenWindows();
}

void ResetKMasterTypeName() {
  constexpr std::pair<int, const char*> kCaptions[] = {
      {334, "本场最新"}, {333, "本场最热"}, {330, "本场达人"}, {329, "全国达人"}};
  // The new copy is in place before the old text is freed. Entries must therefore come from malloc
  // or be null.
  for (const auto& [number, caption] : kCaptions) free(std::exchange(gczInfo[number], strdup(caption)));
}

}  // namespace ktv
