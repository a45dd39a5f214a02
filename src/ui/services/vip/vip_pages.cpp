// The first VIP page with its three ways on, and the frame around the cards of the other two.

#include "ui/services/vip/vip_pages.h"

#include <utility>

#include "device/command_line.h"
#include "gfx3d/object.h"
#include "ktv/cloud/business_settings.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/list_frame.h"
#include "ui/services/vip/photos.h"
#include "ui/services/vip/report_options.h"
#include "ui/services/vip/technicians.h"
#include "ui/services/vip/vip.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/krdc.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int kFirstPicture = 57;  // of gpPngPic
constexpr int32_t kShowAll = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole);

// The staff number goes with every page, unless the next one is a VIP page too.
bool staysInVipPages = false;

// ForgetStaff reads the flag when the old page is destroyed, so this relies on SwitchView doing
// that before it returns. Any other way out finds the flag false and erases the number.
void SwitchVipPage(int index, int32_t show) {
  staysInVipPages = true;
  SwitchView(index, {.show = show});
  staysInVipPages = false;
}

void ForgetStaff(WindowRecord&) {
  if (!staysInVipPages) szVipStaffNo[0] = 0;
}

// Called when each VIP page is created, but a picture gets its surface only once. Picture n comes
// from gpPngPic[57 + n]; where that is null the surface stays null, and VipPicture returns null.
void PreparePage() {
  KR3D_UpdateBGSurface();
  for (int n = 0; n < int(std::size(gVipPicDc_st)); ++n) {
    const KRImage* picture = gpPngPic[kFirstPicture + n];
    if (picture && !gVipPicDc_st[n].hDC) gVipPicDc_st[n].hDC = CreateCompatibleDCExFromImage(ghDC, picture);
  }
}

void DrawStaffNumber(Canvas& canvas) {
  if (!gnVIPPassword) return;
  const std::string text = CommandText("工号:%s", szVipStaffNo);
  // Aligned right at 1190, counting 8 pixels a byte: with a four-digit number the text has 9 bytes
  // and starts at 1038 + 10 * 8 = 1118. More than 19 bytes begin left of 1038.
  canvas.Write(1038 + (19 - int(text.size())) * 8, 131, text, {LanguageFont(1), 16, 0xFF787878});
}

// ---- The first page

enum MainCommand : uint32_t { kSelection = 1, kRoomHostesses = 2, kRoomReport = 3 };

int VIPMainViewInitialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  view.lCurData = 0;
  // Without the password setting no number may be left over, not even one that the switch between
  // VIP pages has kept.
  if (!gnVIPPassword) szVipStaffNo[0] = 0;
  return 1;
}

int VIPMainViewDraw(WindowRecord& view, int) {
  for (Hotspot& button : view.Hotspots()) {
    // Only the low 16 bits count here: 0 to 3 cover kVipBack and the three ways on, and kVipLogOut
    // is compared as 0x4000.
    const uint16_t key = uint16_t(button.dwID);
    SetLiveIf(button, key <= kRoomReport || key == uint16_t(kVipLogOut) || key == uint16_t(kHomeCommand));
  }
  Canvas canvas(BeginFlatPage(view));
  DrawStaffNumber(canvas);
  return 1;
}

int VIPMainViewHandleLBtnUp(WindowRecord&, uint32_t command) {
  if (command == kSelection) SwitchVipPage(kVipSelectView, kShowAll);
  if (command == kRoomHostesses) SwitchVipPage(kVipHostessView, int32_t(SHOWNEXTANDPROCPAGE));
  if (command == kRoomReport) OpenRoomReport();
  if (command == kVipBack || command == kVipLogOut) LeavePage();
  if (command == kHomeCommand) LeaveForFirstPage();
  return 1;
}

// ---- Pages of cards

struct Strip {
  int slot;
  KRRect place;
};
// Slots 168 and 169, right after the twelve that start at kFirstVipSlot. Creating, uploading,
// placing and dropping all read this table, so a strip's size or position is changed here alone.
constexpr Strip kStrips[] = {
    {kFirstVipSlot + kVipPlaces, {0, 100, kPanelWidth, 150}},    // way here, staff number
    {kFirstVipSlot + kVipPlaces + 1, {40, 530, 199, 600}}};      // search button
constexpr Strip kPageBar = {155, {532, 540, kPanelWidth, 610}};  // that of all list pages, with their counter

// The strips and the page bar take the same shift, opacity and depth, so they move and fade as
// one; their heights on the page stay fixed.
void PutAroundCards(float shift, float opacity, float depth) {
  for (const Strip& strip : {kStrips[0], kStrips[1], kPageBar})
    PutObject(strip.slot, float(strip.place.left) + shift, float(strip.place.top), opacity, depth);
}

// Undoes SetUpVipCardPage: drops the slots made there and restores the background saved there. The
// page bar's slot 155 is left alone, as it isn't made here. The empty list tells the photo loader
// that this page expects none any more.
void DestroyCardPage(WindowRecord& view) {
  for (const Strip& strip : kStrips) DropPictureSlot(strip.slot);
  ExpectPhotos({}, 1);
  ForgetStaff(view);
  RestoreBackground(&view);
}

}  // namespace

HDC VipPicture(VipPictureNumber number) { return gVipPicDc_st[number].hDC; }

void BackToVipMain() { SwitchVipPage(kVipMainView, kShowAll); }

void VIPMainViewCreate(WindowRecord& view) {
  SetUpFlatPage(view, {.background = PageBackground::kOwn},
                {.Destroy = ForgetStaff,
                 .Initialize = VIPMainViewInitialize,
                 .Press = ClientViewPressShell,
                 .HandleLBtnUp = VIPMainViewHandleLBtnUp,
                 .Draw = VIPMainViewDraw});
  PreparePage();
}

void SetUpVipCardPage(WindowRecord& view, ColumnBand& band, WindowSlots own) {
  // Replaces whatever Destroy the caller has passed, so a page can't add its own clean-up this
  // way.
  own.Destroy = DestroyCardPage;
  SetUpCardPage(view, band, {.upload = UploadAroundCards, .put = PutAroundCards}, own);
  for (const auto& [slot, place] : kStrips)
    MakePictureSlot(slot, place.right - place.left, place.bottom - place.top);
  SaveBackground(&view);
  PreparePage();
}

void StartVipCards(WindowRecord& view, ColumnBand::Content content, void (*turned)()) {
  StartCards(view, std::move(content), turned);
  // The navigation view receives the address of the page's own text, hence the text has to be
  // filled in before.
  gNavigationView.Initialize(reinterpret_cast<intptr_t>(view.czNavigation));
}

void DrawAroundCards(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    const uint32_t id = button.dwID;
    // Log out is offered only where a login is needed, and paging only when there is at least one
    // record.
    SetLiveIf(button, id == kVipBack || id == kHomeCommand || (id == kVipLogOut && gnVIPPassword) ||
                          ((id == kVipPrevious || id == kVipNext) && view.lDBTotal > 0));
  }
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  Canvas canvas(ghScrWithOutBGMemDC);
  canvas.Write(114, view.rcWindow.top + 20, view.czNavigation, {LanguageFont(1), 22, 0xFF97848A}, 544);
  DrawStaffNumber(canvas);
  DrawCardPage();
}

// Copies the strips from the shared layer into their pictures. What is drawn into the layer
// afterwards doesn't reach them until this runs again.
void UploadAroundCards() {
  for (const auto& [slot, place] : kStrips)
    GFX3D_Image_Update(gh3DImage[slot], ghScrWithOutBGMemDC, place.left, place.top, place.right - place.left,
                       place.bottom - place.top);
  UploadEdge(kPageBar.place);
}

}  // namespace ktv
