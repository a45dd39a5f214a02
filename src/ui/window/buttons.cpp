/*
 * Sets which buttons of a window can be used and in which state, and builds or copies buttons that
 * a window's skin does not bring. A button counts as there by its kLive flag, and its state
 * selects the frame that LayButton cuts from a picture of stacked frames.
 */
#include "ui/window/buttons.h"

#include <algorithm>
#include <bit>

#include "osd/drawing.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"

namespace ktv {

void SetLive(Hotspot& button, HotspotState state) {
  // Only a request for the normal state leaves a press alone; any other state replaces it.
  const bool staysPressed = button.wFlags & kLive && button.wState == kPressed && state == kNormal;
  button.wFlags |= kLive;
  if (!staysPressed) button.wState = state;
}

void SetHidden(Hotspot& button) {
  button.wFlags &= uint16_t(~kLive);
  // This also ends a press, so a button that comes back later starts as normal.
  button.wState = kDisabled;
}

void ShowAllButtons(WindowRecord& window) {
  for (Hotspot& button : window.Hotspots()) SetLive(button);
}

void ShowOnly(WindowRecord& window, std::initializer_list<uint32_t> commands) {
  // Commands without a button in this window are ignored.
  for (Hotspot& button : window.Hotspots())
    SetLiveIf(button, std::count(commands.begin(), commands.end(), button.dwID) > 0);
}

Hotspot ButtonOfPicture(uint32_t command, Picture frames, KRPoint place, uint16_t flags) {
  const KMRect all = WholeOf(frames.get());
  // Each frame flag stands for one frame, and no flag still means one: two flags and a picture 80
  // high give a button 40 high. The size is read above because `frames` is moved away below.
  const int count = std::max(std::popcount(unsigned(flags & (2 * kStateFrame - 1))), 1);
  Hotspot button;
  button.dwID = command;
  button.wFlags = flags | kLive;
  button.hBitmap = std::move(frames);
  button.rcHotspot = {place.x, place.y, place.x + all.w, place.y + all.h / count};
  return button;
}

void LayButton(HDC to, const Hotspot& button, KRPoint origin) {
  const KRRect& place = button.rcHotspot;
  const int width = place.right - place.left, height = place.bottom - place.top;
  // The button's height is also the step between frames: at height 40, frame 1 begins at row 40.
  LayPicture(to, {origin.x + place.left, origin.y + place.top, width, height}, button.hBitmap.get(),
             {0, FrameOf(button, button.wState) * height, width, height});
}

void AddBackAndHome(WindowRecord& page) {
  for (uint32_t command : {kBackCommand, kHomeCommand}) {
    const Hotspot* original = gClientView[kAllSongsView].Find(command);
    // A button that the page already has is not added, so a second call changes nothing.
    if (!original || page.Find(command)) continue;
    Hotspot& copy = page.Hotspots().emplace_front(*original);
    // The original may be hidden or pressed on its own page; the copy must not start that way.
    copy.wFlags |= kLive;
    copy.wState = kNormal;
  }
}

void AddDestroyHotSpotToTopmenu(WindowRecord& menu) {
  constexpr int kLeft = 598, kTopOnScreen = 193;
  const PicDcInfo& frames = gNewMovieDetail_Pic[7];
  // Buttons are placed relative to their window: with the window's top at 150, the button's top is
  // 43.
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
