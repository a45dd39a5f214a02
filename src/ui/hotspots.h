// The skin's hotspot files, hit tests, and how a window's buttons are painted.
#pragma once

#include <cstdint>

#include "ui/window.h"

namespace ktv {

// Hotspot files give a window its background and its buttons. 1: the whole file was read; 0: bad file, what
// was read so far stays. With withBackground 0 the window stands on the shared background.
int ParsePngHotspotFromHst(const char* file, int size, WindowRecord& window, int withBackground);
int ParseHotspot(const char* file, int size, WindowRecord& window);      // raw pixels in place of PNG
int ParseHotspotTest(const char* file, int size, WindowRecord& window);  // the same without background

// Fetches the skin's file and parses it.
int LoadHotspots(const char* name, WindowRecord& window, int withBackground);

// The top left corner, the left and the right edge count as inside, the bottom edge does not.
int PtInPolygon(const std::vector<KRPoint>& polygon, KRPoint point);
int PtInPolygonNewSong(const std::vector<KRPoint>& polygon, KRPoint point);  // with the current page scrolled
int KRPtInRectNew(const KRRect* rect, KRPoint point);                        // likewise
inline KRPoint MAKEKRPOINT(uint32_t packed) { return {int32_t(packed & 0xffff), int32_t(packed >> 16)}; }

// Paint a window's background and buttons into `to`, or into the painter's own context when null.
void ShowTopModuleHotspot(HDC to, WindowRecord& window);  // pop-ups: ghScrMemDC2
void ShowTopMenuMyLibMainModuleHotspot(HDC to, WindowRecord& window);
void ShowClientViewModuleHotspot(HDC to, WindowRecord& window);  // pages: ghScrWithOutBGMemDC
void ShowNoBGModuleHotspot(HDC to, WindowRecord& window);        // the same, at the window's place
void ShowPaPaPaModuleHotspot(HDC to, WindowRecord& window);
void ShowControlBarModuleHotspot(HDC to, WindowRecord& window);  // the tab bar
void ShowMakeMusicModuleHotspot(HDC to, WindowRecord& window);
void ShowClientModuleHotspot(HDC to, WindowRecord& window);  // flat pages: ghScrMemDC

void LockScreenShowX(int x, int y);
int MultiPointPicShow(int hint);  // 20: shown

}  // namespace ktv
