#include "ui/songs/menus/side_menus.h"

#include "gfx3d/display.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/texts.h"

namespace ktv {

uint64_t gdwi64AlbumCanSelectLetter = 0;

namespace {

constexpr char kBadSkin[] = "TopMenusetting topmenu parse FAILED ......";
constexpr uint32_t kFirstColour = 0x0f0c3001, kColours = 9;

// ---- Onto the screen, by way of ghScrMemDC1

void Compose(const WindowRecord& menu, const KRRect& area) {
  const int width = area.right - area.left, height = area.bottom - area.top;
  if (!menu.hBGBitmap || height < 1) return;
  KRBitBltEx(ghScrMemDC1, area.left, area.top, width, height, 49, ContentOf(menu), area.left, area.top, width,
             height, menu.hBGBitmap.get(), area.left - menu.rcWindow.left, area.top - menu.rcWindow.top,
             width, height, 0, 255);
}

void ShowComposed(const KRRect& area) { LayOver(ghDC, ghScrMemDC1, ghScrMemDC, area); }

void ShowButton(const WindowRecord& menu, const Hotspot& button, int32_t code) {
  constexpr int kShrinking[] = {97, 94, 91, 88}, kGrowing[] = {91, 94, 97, 100};  // per cent
  const int32_t kind = code & 0xff00;
  if (kind == 0) return ShowButtonFrame(menu, button, code & 0xff);
  if (kind != kShowPressed && kind != kShowReleased) return;
  for (int size : kind == kShowPressed ? kShrinking : kGrowing) ShowButtonSized(menu, button, 0, size);
}

// ---- Colours

void TopMenuSettingInitHotspotWord(WindowRecord& menu) {
  constexpr int kNames = 260, kFirstMiddle = 292, kPitch = 87, kTop = 81, kSize = 24;
  for (Hotspot& button : menu.Hotspots()) {
    if (button.dwID - kFirstColour >= kColours || !button.hBitmap) continue;
    const int colour = int(button.dwID - kFirstColour);
    const KRRect place = PlaceOf(menu, button.rcHotspot);
    ClearArea(button.hBitmap.get(), {0, kTop, place.right - place.left, place.bottom - place.top});
    Canvas(button.hBitmap.get())
        .WriteCentred(
            kFirstMiddle + kPitch * colour - place.left, kTop, UserText(kNames + colour),
            {LanguageFont(0), kSize, colour == gnDefineColorIndex ? HighlightColour() : 0xffffffff});
  }
}

int TopMenuSettingDrawWindow(WindowRecord& menu, int) {
  constexpr int kTitle = 255, kHint = 259;
  ShowAllButtons(menu);
  TopMenuSettingInitHotspotWord(menu);
  Canvas canvas(BeginPopUp(menu));
  canvas.Write(256, 250, UserText(kTitle), {LanguageFont(0), 18});
  canvas.Write(256, 304, UserText(kHint), {LanguageFont(0), 18});
  return 1;
}

// ---- Letters

// The skin leaves the letters open, so that they take the venue's colour.
void Tint(HDC picture) {
  const KRRect all = {0, 0, WidthOf(picture), HeightOf(picture)};
  ClearArea(ghScrMemDC1, all, HighlightColour());
  LayOver(picture, picture, ghScrMemDC1, all);
}

int TopMenuAlbumAtoZDrawWindow(WindowRecord& menu, int) {
  for (Hotspot& key : menu.Hotspots()) {
    const uint32_t letter = key.dwID - 1;
    const bool isUsable = letter < 64 && gdwi64AlbumCanSelectLetter >> letter & 1;
    if (key.hBitmap) Tint(key.hBitmap.get());
    SetLiveIf(key, isUsable);
  }
  BeginPopUp(menu);
  return 1;
}

void TopMenuAlbumAtoZShowWindow(WindowRecord& menu, Hotspot* key, int32_t code) {
  if (key || code != kShowWhole) return TopMenuSettingShowWindow(menu, key, code);
  CopyArea(ghDC, ghScrMemDC, {0, 0, kPanelWidth, kPanelHeight});
  Set2DIsDisplay();
  TopMenuShutter(menu.rcWindow, true);
}

void TopMenuAlbumAtoZDestroy(WindowRecord& menu) { TopMenuShutter(menu.rcWindow, false); }

}  // namespace

void TopMenuSettingShowWindow(WindowRecord& menu, Hotspot* button, int32_t code) {
  if (button) return ShowButton(menu, *button, code);
  Compose(menu, menu.rcWindow);
  ShowComposed(menu.rcWindow);
}

void TopMenuSettingCreate(WindowRecord& menu) {
  if (SetUpPopUp(menu, {.place = {208, 229, 1072, 490}, .skin = "Setting.hst", .badSkin = kBadSkin},
                 {.Draw = TopMenuSettingDrawWindow}))
    PaintGreyFrame(menu);
}

void TopMenuAlbumAtoZCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = {926, 112, 1225, 577},
              .backdrop = Backdrop::kPlain,
              .skin = "AlbumAtoZ.hst",
              .badSkin = kBadSkin},
             {.Destroy = TopMenuAlbumAtoZDestroy,
              .Draw = TopMenuAlbumAtoZDrawWindow,
              .Show = TopMenuAlbumAtoZShowWindow});
}

void TopMenuShutter(const KRRect& area, bool opens) {
  constexpr int kSteps = 11, kSlat = 67;
  if (!gpCurTopMenu) return;
  for (int frame = 1; frame <= kSteps; ++frame) {
    const int step = opens ? frame : kSteps + 1 - frame;
    ClearArea(ghScrMemDC1, area);
    for (int top = area.top; top < area.bottom; top += kSlat) {
      const int slat = std::min(kSlat, area.bottom - top), y = top + slat / 2 - slat * step / (2 * kSteps);
      Compose(*gpCurTopMenu, {area.left, y, area.right, y + slat * step / kSteps});
    }
    ShowComposed(area);
  }
  if (!opens) return CopyArea(ghDC, ghScrMemDC, area);
  Compose(*gpCurTopMenu, area);
  ShowComposed(area);
}

}  // namespace ktv
