// The skin's hotspot files, hit tests, and how a window's buttons are painted.
#pragma once

#include <atomic>
#include <cstdint>

#include "ui/window/window.h"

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

// What the painters ask of the windows
extern std::atomic<uint32_t> QingJingYinXiaodwID;  // button of the sound scene in use, on the tune board
extern SharedInt giOffsetPosition;                 // where the chosen film's name ends

// ---- Marks on the screen, which the next release of the pen takes away

void LockScreenShowX(int x, int y);  // the cross on the locked screen; on the draw thread
void TakeLockMarkAway();
void ForgetLockMark();  // what lay below it is gone
bool IsLockMarkShown();

extern SharedInt gnMultiPointPicShowFlag;  // 1: a hint at a gesture is shown
int MultiPointPicShow(int hint);           // 20: shown; 0: the guest knows that gesture by now

}  // namespace ktv
