/*
 * Runs pages that are drawn flat into one layer. SetUpFlatPage fills the slots a page leaves empty
 * and notes in openPages what Destroy has to undo. The page draws into the layer that
 * BeginFlatPage returns; from there ShowFlatArea lays it over the background and shows it, while
 * FlatPageIdlePro hands it to a 3D picture for frames. They share hasChanged, which is set when
 * the layer changes and cleared when the picture is updated.
 */
#include "ui/lists/flat_page.h"

#include <atomic>
#include <map>

#include "device/log.h"
#include "gfx3d/object.h"
#include "ui/lists/list_frame.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/krdc.h"

namespace ktv {

namespace {

constexpr int kLayerSlot = 301;
constexpr KRRect kScreen = {0, 0, kPanelWidth, kPanelHeight}, kPage = {0, 80, kPanelWidth, 610};

struct OpenPage {
  void (*destroy)(WindowRecord&);
  bool ownsSkin;
};
std::map<const WindowRecord*, OpenPage> openPages;  // message thread; one may lie over another
std::atomic<bool> hasChanged{true};                 // the layer, since object 301 got it

// A negative owner means the view itself. Its index is its distance from gClientView, which has a
// meaning just inside that array, so a view from elsewhere has no kept skin.
const SkinFile* KeptSkin(const WindowRecord& view, int owner) {
  if (owner < 0 && (&view < gClientView || &view >= gClientView + kClientViews)) return nullptr;
  const SkinFile& file = pbtTempForClientView[owner < 0 ? &view - gClientView : owner];
  return file.bytes ? &file : nullptr;
}

// A skin named in the look goes before a kept one. Without a name `kept` must not be null, which
// SetUpFlatPage sees to.
bool LoadSkin(WindowRecord& view, const FlatPage& look, const SkinFile* kept) {
  view.pHotspot.reset();
  if (look.skin ? LoadHotspots(look.skin, view, 0)
                : ParsePngHotspotFromHst(kept->bytes.get(), kept->size, view, 0))
    return true;
  KRDebugFunction("ui/flat_page", __LINE__, look.badSkin);
  return false;
}

// Taking the entry out makes a second call return at once. The page's own Destroy runs while its
// buttons still exist; they are freed here if the skin was loaded here.
void Destroy(WindowRecord& view) {
  const auto open = openPages.extract(&view);
  if (!open) return;
  StopDrawThread();
  if (open.mapped().destroy) open.mapped().destroy(view);
  ForgetPage(view);
  if (open.mapped().ownsSkin) view.pHotspot.reset();
  RestoreBackground(&view);
}

// A button's frames stand one below the other: at a height of 40, frame 2 begins at 80.
void ShowButton(const WindowRecord& view, const Hotspot& button) {
  if (!button.hBitmap || !(button.wFlags & kPressedFrame)) return;
  const KRRect place = PlaceOf(view, button.rcHotspot);
  const int w = place.right - place.left, h = place.bottom - place.top;
  KRBitBltEx(ghDC, place.left, place.top, w, h, 49, button.hBitmap.get(), 0,
             FrameOf(button, button.wState) * h, w, h, ghScrMemBackgroundDC, place.left, place.top, w, h, 0,
             255);
}

// What the page has written on a button comes back with its release.
void ShowPressOrRelease(const WindowRecord& view, const Hotspot& button) {
  if (button.wState == kNormal && button.wFlags & kPressedFrame)
    ShowFlatArea(PlaceOf(view, button.rcHotspot));
  else
    ShowButton(view, button);
}

// A held button is the choice that stands: there is nothing to press.
void Press(WindowRecord& view, uint32_t, int x, int y) {
  const Hotspot* button = ButtonAt(view, x, y);
  if (button && button->wState != kHeld) PressButtonAt(view, x, y);
}

}  // namespace

// False means that the skin didn't load. Slots and openPages are set by then, so Destroy works
// after that too. A page without any skin succeeds.
bool SetUpFlatPage(WindowRecord& view, const FlatPage& look, const WindowSlots& own) {
  WindowSlots slots = own;
  slots.Create = view.on.Create;
  slots.Destroy = Destroy;
  if (!slots.LBtnDown) slots.LBtnDown = Press;
  if (!slots.LBtnUp) slots.LBtnUp = ViewLBtnUpNormal;
  if (!slots.HandleLBtnUp) slots.HandleLBtnUp = RunBackOrHome;
  if (!slots.Show) slots.Show = ShowFlatPage;
  if (!slots.IdlePro) slots.IdlePro = FlatPageIdlePro;
  view.on = slots;
  view.bShow = 1;

  const SkinFile* kept = KeptSkin(view, look.keptSkin);
  const bool ownsSkin = look.skin || kept;
  openPages[&view] = {own.Destroy, ownsSkin};
  if (look.background == PageBackground::kOwn) SaveBackground(&view);
  if (look.background == PageBackground::kOfModule) KR3D_UpdateBGSurface();
  return !ownsSkin || LoadSkin(view, look, kept);
}

// The skin's buttons go into the layer first, and what the page draws afterwards lies over them.
HDC BeginFlatPage(WindowRecord& view) {
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  hasChanged = true;
  return ghScrWithOutBGMemDC;
}

void ShowFlatArea(const KRRect& area) {
  // Set again because the page has drawn since BeginFlatPage, and a frame in between may have
  // cleared it.
  hasChanged = true;
  LayOver(ghScrMemDC, ghScrWithOutBGMemDC, ghScrMemBackgroundDC, area);
  ShowWithPopUps(area);
}

void ShowFlatPage(WindowRecord& view, Hotspot* button, int32_t) {
  if (button) return ShowPressOrRelease(view, *button);
  ShowFlatArea(kScreen);
  Set2DIsDisplay();
}

void RefreshFlatPage(WindowRecord& view) {
  if (DeviceHasScreen()) return;  // the page is drawn when the device's goes
  if (gpCurClientView == &view) view.Draw();
  // Asked once more, as Draw runs the page's own code, after which another page may be the current
  // one.
  if (gpCurClientView == &view) view.Show();
}

int RunBackOrHome(WindowRecord&, uint32_t command) {
  if (command == kBackCommand) LeavePage();
  if (command == kHomeCommand) LeaveForFirstPage();
  return command == kBackCommand || command == kHomeCommand;
}

void FlatPageIdlePro(WindowRecord&, int repaint) {
  FrameLock frame;
  // Puts the flat screen together again in memory and builds no 3D frame.
  if (repaint) return LayOver(ghScrMemDC, ghScrWithOutBGMemDC, ghScrMemBackgroundDC, kScreen);
  // The picture is tested first, so a change isn't forgotten while there is none to take it. The
  // flag is cleared before the copy: a change made during it sets the flag again, and the next
  // frame copies once more.
  if (gh3DImage[kLayerSlot] && hasChanged.exchange(false)) {
    GFX3D_Image_Update(gh3DImage[kLayerSlot], ghScrWithOutBGMemDC, kPage.left, kPage.top,
                       kPage.right - kPage.left, kPage.bottom - kPage.top);
  }
  BeginListFrame();
  PutObject(kLayerSlot, kPage.left, kPage.top);
}

}  // namespace ktv
