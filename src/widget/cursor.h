// The mouse cursor, on a plane of its own over the panel's picture, and the guards around pixel memory.
#pragma once

#include <cstdint>

#include "widget/dc.h"

namespace ktv {

constexpr int kCursorSize = 32;

struct CursorRecord {
  int32_t xhotspot, yhotspot;
  int32_t width, height;
  uint32_t andbits[kCursorSize * kCursorSize];
  uint32_t xorbits[kCursorSize * kCursorSize];
};

CursorRecord* KM_LoadCursorFromFile(
    const char* path);  // a Windows cursor file, 32 x 32, up to 16 colours; or null
CursorRecord* CreateCursor(int xhot, int yhot, int w, int h, const uint8_t* andmask,
                           const uint8_t* colourbits, int bits);
void CreateSurfaceCursor();  // clears the cursor's picture; the caller holds both locks
CursorRecord* SetCursorEx(CursorRecord* cursor, int setdefault);
int ShowCursor(int show);  // counts; the cursor is seen while the count is 0 or more
void GetCursorPos(KRPoint* point);
void SetCursorPos(int x, int y);
int RefreshCursor(int* x, int* y, int* buttons);  // follows the mouse; 1 when it moved
void ShowCursorForGDI(int flag, const KRRect* rect);

// Every direct access to a context's pixels stands between these two.
int dc_IsMemDC(HDC hdc);
int enter_drawing(HDC hdc, const KRRect* rect);
void leave_drawing(HDC hdc, const KRRect* rect);

class DrawingGuard {
 public:
  DrawingGuard(HDC hdc, int x, int y, int w, int h) : hdc_(hdc), touched_{x, y, x + w, y + h} {
    enter_drawing(hdc_, &touched_);
  }
  ~DrawingGuard() { leave_drawing(hdc_, &touched_); }
  DrawingGuard(const DrawingGuard&) = delete;
  DrawingGuard& operator=(const DrawingGuard&) = delete;

 private:
  HDC hdc_;
  KRRect touched_;
};

}  // namespace ktv
