/*
 * Completes the button lists of the selection page and the hostess page. The hostess page first
 * gets copies of the selection page's buttons, then eight more made from one of them. Only after
 * that does the selection page lose most of its live buttons and gain its own, so the copies keep
 * the flags they came with. Neither list is cleared, so a second call would add everything again.
 */
#include "ui/services/vip/vip_buttons.h"

#include <vector>

#include "ui/services/vip/vip.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

// Relative to the page
using Outline = std::vector<KRPoint>;

Outline Box(int left, int top, int right, int bottom) {
  return {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}

constexpr int kButtonWidth = 70, kButtonHeight = 38;

// 0 to 4 across the page and beyond its right edge, 5 beyond the left
Outline Card(int n) {
  // Cards are 256 wide with gaps of 40: card 1 spans 336 to 592, card 5 spans -256 to 0.
  int x = n < 5 ? 40 + 296 * n : -256;
  return Box(x, 110, x + 256, 366);
}

// 0 to 3: two beyond the right edge, two beyond the left
KRRect ButtonPlace(int n, int right, int left) {
  // Even n is the upper row at 200, odd n the lower at 374. FirstPlace and SecondPlace lie 77
  // apart on either side, which leaves 7 between two buttons.
  int x = n < 2 ? right : left, y = 200 + n % 2 * 174;
  return {x, y, x + kButtonWidth, y + kButtonHeight};
}
KRRect FirstPlace(int n) { return ButtonPlace(n, 1286, -206); }
KRRect SecondPlace(int n) { return ButtonPlace(n, 1363, -129); }
Outline Corners(const KRRect& r) { return Box(r.left, r.top, r.right, r.bottom); }

// Buttons of the skin that the select page keeps.
bool StaysLive(uint32_t command) {
  constexpr uint32_t kKept[] = {0x11307000, 0x11308000, 0x11309000, 0x10104000};
  for (uint32_t kept : kKept) {
    if (command == kept) return true;
  }
  // The mask ignores bits 8 to 15: 0x11003012 stays live, 0x11003023 does not.
  return (command & 0xffff00ff) == 0x11000012;
}

Hotspot NewButton(uint32_t command) {
  Hotspot button;
  button.dwID = command;
  button.byAttribute = 1;
  button.wFlags = kLive | kStateFrame;
  return button;
}

}  // namespace

void InitVIPExpandHotspot(WindowRecord& selectView) {
  constexpr uint32_t kStep = 0x1000, kTemplate = 0x11001023;
  HotspotList& select = selectView.Hotspots();
  HotspotList& hostess = gClientView[kVipHostessView].Hotspots();

  Hotspot pattern;
  for (const Hotspot& button : select) {
    hostess.push_front(button);
    if (button.dwID == kTemplate) pattern = button;
  }
  for (uint32_t first : {0x11007023u, 0x11007024u}) {
    for (uint32_t k = 0; k < 4; ++k) {
      pattern.dwID = first + k * kStep;
      pattern.rcHotspot = first == 0x11007023 ? FirstPlace(int(k)) : SecondPlace(int(k));
      pattern.pPolygon = Corners(pattern.rcHotspot);
      hostess.push_front(pattern);
    }
  }

  select.push_front(NewButton(0x12000001));
  select.front().rcHotspot = {40, 450, 160, 520};
  for (Hotspot& button : select) {
    if (StaysLive(button.dwID)) continue;
    button.wFlags &= uint16_t(~kLive);
    button.wState &= 3;
  }
  // Added after the loop above, which would have taken kLive from them. The commands run from
  // 0x11001113 to 0x11006113.
  for (uint32_t k = 0; k < 6; ++k) {
    select.push_back(NewButton(0x11001113 + k * kStep));
    select.back().pPolygon = Card(int(k));
  }
}

}  // namespace ktv
