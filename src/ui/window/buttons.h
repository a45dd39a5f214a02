// Which of a window's buttons are there, and in which state: the first step of a Draw.
#pragma once

#include <cstdint>
#include <initializer_list>

#include "ui/window/window.h"

namespace ktv {

constexpr uint32_t kBackCommand = 0x11303000, kHomeCommand = 0x11309000;  // in the skins of most pages

// A button that the pen holds down stays pressed, so that a redraw loses no tap.
void SetLive(Hotspot& button, HotspotState state = kNormal);
void SetHidden(Hotspot& button);
inline void SetLiveIf(Hotspot& button, bool isThere, HotspotState state = kNormal) {
  isThere ? SetLive(button, state) : SetHidden(button);
}

void ShowAllButtons(WindowRecord& window);
void ShowOnly(WindowRecord& window, std::initializer_list<uint32_t> commands);

// A button at `place` whose picture holds these frames (HotspotFlags), one below the other.
Hotspot ButtonOfPicture(uint32_t command, Picture frames, KRPoint place, uint16_t flags);
// Lays the frame of its state over `to`, its place counted from `origin`; cut at the context's edges.
void LayButton(HDC to, const Hotspot& button, KRPoint origin);

// For a page without a skin of its own: back and home of the song pages, in front of its other buttons.
void AddBackAndHome(WindowRecord& page);

// For a pop-up without a skin, once it has its place: no background, and the film pages' close button.
constexpr uint32_t kSkinlessCloseCommand = 0x11200001;
void AddDestroyHotSpotToTopmenu(WindowRecord& menu);

}  // namespace ktv
