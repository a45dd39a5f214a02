// The room's code over a dark veil: a guest who scans it joins the medley's strip.

#include "ktv/cloud/qr_codes.h"
#include "ui/services/medley/medley.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"

namespace ktv {

namespace {

constexpr PopUpFrame kFrame = {.place = {466, 186, 814, 534},
                               .backdrop = Backdrop::kVeil,
                               .veil = 0x66000000,
                               .pageAgain = PageAgain::kRedrawn,
                               .skin = "ChuanShaoLand.hst",
                               .badSkin = "GetSkinFileFromDB ChuanShaoLand.hst Error! \n"};
constexpr KRRect kCode = {80, 61, 269, 250};

// Only the last hex digit counts, so a command that ends in 1 closes the pop-up whatever its other
// digits are.
bool IsClose(uint32_t command) { return (command & 0xf) == 1; }

int Draw(WindowRecord& menu, int) {
  for (Hotspot& button : menu.Hotspots()) SetLiveIf(button, IsClose(button.dwID));
  const HDC to = BeginPopUp(menu);
  const KRRect place = PlaceOf(menu, kCode);
  // The white fill lies under the code, on exactly the place to which the picture is then scaled.
  ClearArea(to, place, 0xffffffff);
  // The picture of the code is shared, so the lock is held from here to the end of the function,
  // while LayScaled reads it.
  LockGuard held(gLoadQRCodeLock);
  LayScaled(to, {place.left, place.top, place.right - place.left, place.bottom - place.top},
            gQRBindDcInfo_st[0].pictures[0].dc.get());
  return 1;
}

int RunCommand(WindowRecord& menu, uint32_t command) {
  if (IsClose(command)) ClosePopUp(menu);
  return 1;
}

}  // namespace

void TopMenuChuanShaoLandCreate(WindowRecord& menu) {
  // A pop-up that can't be set up is closed at once and doesn't stay half made.
  if (!SetUpPopUp(menu, kFrame, {.HandleLBtnUp = RunCommand, .Draw = Draw})) ClosePopUp(menu);
}

}  // namespace ktv
