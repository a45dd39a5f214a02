// Asks whether to use the template that was tapped on the page of looks, and tells that it is being loaded.

#include <algorithm>
#include <string>

#include "device/gbk.h"
#include "gfx3d/object.h"
#include "ui/home/change_skin.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int kFirstCard = 406, kCardWidth = 300, kCardHeight = 163;
enum Command : uint32_t { kClose = 0x60100000, kApply = 0x60200000, kChanging = 0x60300000 };

// Null: there is none, or another page is shown.
const TemplateRecord* Tapped() {
  if (ModuleOf(gpCurClientView) != kChangeSkinPage) return nullptr;
  const auto templates = gpCurClientView->Records<TemplateRecord>();
  return size_t(gnThemeSelItem) < templates.size() ? &templates[size_t(gnThemeSelItem)] : nullptr;
}

void UpdateButtons(WindowRecord& menu) {
  const bool isChanging = gnIsChangeSkin == 1;
  for (Hotspot& button : menu.Hotspots()) {
    const bool isLive =
        button.dwID == kClose || button.dwID == kApply || (button.dwID == kChanging && isChanging);
    button.wFlags = uint16_t(isLive ? button.wFlags | kLive : button.wFlags & ~kLive);
    button.wState = button.dwID == kApply && isChanging ? kDisabled : kNormal;
  }
}

int Draw(WindowRecord& menu, int) {
  UpdateButtons(menu);
  BeginPopUp(menu);
  const TemplateRecord* record = Tapped();
  if (!record) return 1;
  constexpr int kX = 505, kY = 201;
  if (const GFX3D_Image* card = gh3DImage[kFirstCard + menu.lCurObject]; card && card->surface) {
    const KMRect to = {kX, kY, kCardWidth, kCardHeight}, from = {0, 0, kCardWidth, kCardHeight};
    KM_SurfaceBlit(SurfaceOf(ghScrMemDC2), &to, 0x31, card->surface, &from, SurfaceOf(ghScrMemDC2), &to, 0,
                   0);
  }
  if (gnIsChangeSkin != 0) return 1;
  constexpr size_t kLongestTitle = 170;
  std::string title(gbk::Field(record->title));
  size_t end = 0;
  while (end < std::min(kLongestTitle, title.size())) end += gbk::LengthAt(title, end);
  if (end < title.size()) title.replace(end, title.npos, "...");
  Canvas canvas(ghScrMemDC2);
  canvas.WriteIn({440, 388, 862, 468}, title, {.size = 18});
  canvas.WriteIn({770, 456, 1190, 536}, gbk::Field(record->note), {.size = 14, .colour = 0xFFD0D0D2});
  return 1;
}

int HandleLBtnUp(WindowRecord& menu, uint32_t command) {
  if (command == kClose) CloseTopMenu();
  const TemplateRecord* record = command == kApply ? Tapped() : nullptr;
  if (!record || int(record->id) <= 0) return 1;
  gnIsChangeSkin = 1;
  menu.Draw();
  menu.Show();
  if (!UseTemplate(TemplateRecord(*record))) TellLookStays();  // its page closes on the way
  return 1;
}

}  // namespace

void ChangeSkinTopMenuCreate(WindowRecord& menu) {
  SetUpPopUp(menu, {.place = {317, 80, 989, 652}, .shadows = {83, 90, 90, 87}},
             {.HandleLBtnUp = HandleLBtnUp, .Draw = Draw});
}

}  // namespace ktv
