#include "ui/window/buttons.h"

#include <algorithm>

#include "ui/window/pictures.h"
#include "ui/window/registry.h"

namespace ktv {

void SetLive(Hotspot& button, HotspotState state) {
  const bool staysPressed = button.wFlags & kLive && button.wState == kPressed && state == kNormal;
  button.wFlags |= kLive;
  if (!staysPressed) button.wState = state;
}

void SetHidden(Hotspot& button) {
  button.wFlags &= uint16_t(~kLive);
  button.wState = kDisabled;
}

void ShowAllButtons(WindowRecord& window) {
  for (Hotspot& button : window.Hotspots()) SetLive(button);
}

void ShowOnly(WindowRecord& window, std::initializer_list<uint32_t> commands) {
  for (Hotspot& button : window.Hotspots())
    SetLiveIf(button, std::count(commands.begin(), commands.end(), button.dwID) > 0);
}

void AddBackAndHome(WindowRecord& page) {
  for (uint32_t command : {kBackCommand, kHomeCommand}) {
    const Hotspot* original = gClientView[kAllSongsView].Find(command);
    if (!original || page.Find(command)) continue;
    Hotspot& copy = page.Hotspots().emplace_front(*original);
    copy.wFlags |= kLive;
    copy.wState = kNormal;
  }
}

void AddDestroyHotSpotToTopmenu(WindowRecord& menu) {
  constexpr int kLeft = 598, kTopOnScreen = 193;
  const PicDcInfo& frames = gNewMovieDetail_Pic[7];
  const int top = kTopOnScreen - menu.rcWindow.top;
  menu.hBGBitmap.reset();
  menu.Hotspots().push_front({.dwID = kSkinlessCloseCommand,
                              .byAttribute = 1,
                              .wFlags = kLive | kStateFrame | kPressedFrame,
                              .hBitmap = frames.hDC ? BorrowedPicture(frames.hDC) : nullptr,
                              .rcHotspot = {kLeft, top, kLeft + frames.nWidth, top + frames.nHeight / 2},
                              .pPolygon = {}});
}

}  // namespace ktv
