// The mouse cursor: its file, its place on the plane over the panel's picture, and what it covers there.

#include "widget/cursor.h"

#include <cstdio>
#include <cstring>
#include <fstream>
#include <iterator>
#include <string_view>
#include <utility>

#include "device/log.h"
#include "platform/board.h"
#include "widget/input.h"
#include "widget/screen_device.h"

namespace ktv {

namespace {

// The mouse lock guards all of it; the cursor's plane is drawn on with the GDI lock held too.
CursorRecord* pCurCsr = nullptr;
CursorRecord* def_cursor = nullptr;
// Below zero the cursor is hidden. Hides nest: after two of them it takes two shows to bring it
// back.
int nShowCount = 0;
int curx = 0, cury = 0;
int oldx = -1, oldy = 0;  // the mouse when the cursor was last drawn
// Where the saved background belongs; hidecursor needs this place, as curx and cury may have moved
// on by then.
int oldboxleft = -100, oldboxtop = -100;
int32_t pSurfaceCursor = 0;      // the picture
int32_t pSurfaceSaveCursor = 0;  // what it covers

constexpr KMRect kWholeCursor{0, 0, kCursorSize, kCursorSize};

int boxleft() { return pCurCsr ? curx - pCurCsr->xhotspot : -100; }
int boxtop() { return pCurCsr ? cury - pCurCsr->yhotspot : -100; }

void showcursor() {
  oldboxleft = boxleft();
  oldboxtop = boxtop();
  KMRect box{oldboxleft, oldboxtop, kCursorSize, kCursorSize};
  // The background is saved before the cursor is drawn over it. Drawing twice without hidecursor
  // in between could save the cursor itself.
  KM_SurfaceCopy(pSurfaceSaveCursor, &kWholeCursor, ghVGASecondSurface, &box);
  KM_SurfaceBlit(ghVGASecondSurface, &box, 17, pSurfaceCursor, &kWholeCursor, ghVGASecondSurface, &box, 0, 0);
}

void hidecursor() {
  KMRect box{oldboxleft, oldboxtop, kCursorSize, kCursorSize};
  KM_SurfaceCopy(ghVGASecondSurface, &box, pSurfaceSaveCursor, &kWholeCursor);
}

bool IsShown() { return pCurCsr && nShowCount >= 0; }

// With both locks held. 1 when the mouse has moved since the cursor was last drawn.
int FollowMouse() {
  if (curx == oldx && cury == oldy) return 0;
  if (IsShown()) {
    hidecursor();
    showcursor();
  }
  // Set even while the cursor is hidden, so that each move is reported once.
  oldx = curx;
  oldy = cury;
  return 1;
}

class CursorGuard {
 public:
  CursorGuard() : drawing_(__mg_gdilock), mouse_(__mg_mouselock) {}

 private:
  // Members are made in this order and released in reverse: the GDI lock first, then the mouse
  // lock, as in enter_drawing. The other order in one place could bring two threads to a deadlock.
  LockGuard drawing_, mouse_;
};

// ---- Cursor files

constexpr uint32_t kColours[16] = {0x000000, 0x800000, 0x008000, 0x808000, 0x000080, 0x800080,
                                   0x008080, 0xC0C0C0, 0x808080, 0xFF0000, 0x00FF00, 0xFFFF00,
                                   0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF};

void ClearSurface(int32_t* surface) {
  if (!IsValidSurface(*surface)) *surface = KM_CreateSurface(kCursorSize, kCursorSize);
  KM_SurfaceFill(*surface, &kWholeCursor, 0);
}

// Rows of a file lie bottom-up, the leftmost pixel in the highest bits.
template <typename Colour>
void Expand(uint32_t* pixels, const uint8_t* rows, int bits, Colour colour) {
  const int pitch = kCursorSize * bits / 8;
  for (int y = 0; y < kCursorSize; ++y) {
    const uint8_t* row = rows + (kCursorSize - 1 - y) * pitch;
    for (int x = 0; x < kCursorSize; ++x) {
      // With 4 bits, pixel 0 shifts by 4 and pixel 1 by 0; with 1 bit, pixel 10 is in the second
      // byte and shifts by 8 - 1 - 2 = 5.
      int shift = 8 - bits - x * bits % 8;
      *pixels++ = colour(row[x * bits / 8] >> shift & ((1 << bits) - 1));
    }
  }
}

void ExpandMono(uint32_t* pixels, const uint8_t* rows, uint32_t set) {
  Expand(pixels, rows, 1, [set](int bit) { return bit ? set : 0; });
}

// Reads the lowest byte first. Bytes past the end count as zero, so a short file needs no check
// before each number.
uint32_t Number(std::string_view file, std::size_t at, int bytes) {
  uint32_t value = 0;
  for (int i = 0; i < bytes; ++i) {
    if (at + i < file.size()) value |= uint32_t{static_cast<uint8_t>(file[at + i])} << 8 * i;
  }
  return value;
}

}  // namespace

void CreateSurfaceCursor() {
  ClearSurface(&pSurfaceCursor);
  ClearSurface(&pSurfaceSaveCursor);
  std::printf("pSurfaceCursor = %d\n", pSurfaceCursor);
}

CursorRecord* CreateCursor(int xhot, int yhot, int w, int h, const uint8_t* andmask,
                           const uint8_t* colourbits, int bits) {
  if (w != kCursorSize || h != kCursorSize) return nullptr;
  auto* cursor = new CursorRecord{};
  cursor->xhotspot = xhot;
  cursor->yhotspot = yhot;
  cursor->width = w;
  cursor->height = h;
  if (bits == 1) {
    ExpandMono(cursor->andbits, andmask, 0xFFFFFFFF);
    ExpandMono(cursor->xorbits, colourbits, 0xFFFFFFFF);
  } else if (bits == 4) {
    // Four-bit colours go not into the record but into the shared picture, which is why
    // CreateSurfaceCursor has to run first; xorbits stays zero.
    ExpandMono(cursor->andbits, andmask, 0x00FFFFFF);
    KMSurfaceMemory memory{};
    KM_GetSurfaceMemory(pSurfaceCursor, &memory);
    if (memory.address) {
      Expand(static_cast<uint32_t*>(memory.address), colourbits, 4, [](int index) {
        uint32_t c = kColours[index];
        return KM_MapRGB(&scrdev, c >> 16, c >> 8 & 0xFF, c & 0xFF);
      });
    }
  }
  return cursor;
}

CursorRecord* KM_LoadCursorFromFile(const char* path) {
  std::ifstream stream(path, std::ios::binary);
  if (!stream) {
    DebugLog("test/km_sys", __LINE__, "open file failed\n");
    return nullptr;
  }
  const std::string file{std::istreambuf_iterator<char>(stream), {}};
  if (Number(file, 2, 2) != 2) {
    DebugLog("test/km_sys", __LINE__, "wTemp != 2\n");
    return nullptr;
  }
  if (Number(file, 6, 1) != kCursorSize || Number(file, 7, 1) != kCursorSize) {
    DebugLog("test/km_sys", __LINE__, "w != CURSORWIDTH or h != CURSORHEIGHT\n");
    return nullptr;
  }
  // The first image's place in the file; further images are not looked at.
  const std::size_t header = Number(file, 18, 4);
  const uint32_t planes = Number(file, header + 12, 2), bits = Number(file, header + 14, 2);
  if (planes != 1 || bits > 4) return nullptr;

  // The colours come first, the mask is the last 128 bytes.
  constexpr std::size_t kMaskBytes = kCursorSize * kCursorSize / 8;
  // Skips the 40-byte header and a colour table of four bytes an entry: 4 << 4 = 64 bytes for 16
  // colours. kColours is used instead of the table.
  const std::size_t size = Number(file, header + 20, 4), start = header + 40 + (4u << bits);
  // Four-bit images need 128 * 4 + 128 = 640 bytes. start is compared first, since the subtraction
  // would wrap round if it lay past the end.
  if (size < kMaskBytes * bits + kMaskBytes || start > file.size() || size > file.size() - start)
    return nullptr;
  auto* data = reinterpret_cast<const uint8_t*>(file.data()) + start;

  // Taken only now, so that drawing does not wait for the file.
  CursorGuard guard;
  CreateSurfaceCursor();
  return CreateCursor(static_cast<int>(Number(file, 10, 2)), static_cast<int>(Number(file, 12, 2)),
                      kCursorSize, kCursorSize, data + size - kMaskBytes, data, static_cast<int>(bits));
}

// ---- Showing and moving

CursorRecord* SetCursorEx(CursorRecord* cursor, int setdefault) {
  CursorGuard guard;
  CursorRecord* previous = setdefault ? std::exchange(def_cursor, cursor) : pCurCsr;
  if (cursor == pCurCsr) return previous;
  // The old cursor goes before the switch, and IsShown is asked again after it: with a null cursor
  // nothing is drawn.
  if (IsShown()) hidecursor();
  pCurCsr = cursor;
  if (IsShown()) showcursor();
  return previous;
}

int ShowCursor(int show) {
  CursorGuard guard;
  if (show) {
    // Only the step from -1 to 0 draws; from 0 to 1 the cursor is already there.
    if (++nShowCount == 0 && pCurCsr) showcursor();
  } else {
    if (--nShowCount == -1 && pCurCsr) hidecursor();
  }
  return nShowCount;
}

void GetCursorPos(KRPoint* point) {
  LockGuard guard(__mg_mouselock);
  *point = {curx, cury};
}

void SetCursorPos(int x, int y) {
  CursorGuard guard;
  if (cur_input) cur_input->mouse_setposition(x, y);
  if (cur_input) cur_input->mouse_getxy(&curx, &cury);
  FollowMouse();
}

int RefreshCursor(int* x, int* y, int* buttons) {
  CursorGuard guard;
  // Without an input device the three outputs are left untouched.
  if (!cur_input) return 0;
  cur_input->mouse_getxy(&curx, &cury);
  *x = curx;
  *y = cury;
  *buttons = cur_input->mouse_getbutton();
  return FollowMouse();
}

// ---- Guards

void ShowCursorForGDI(int flag, const KRRect*) {
  if (flag == 0) {
    EnterCriticalSection(&__mg_mouselock);
  } else {
    LeaveCriticalSection(&__mg_mouselock);
  }
}

int dc_IsMemDC(HDC hdc) { return hdc && hdc->psd && hdc->psd->flags & kMemoryDevice; }

int enter_drawing(HDC hdc, const KRRect* rect) {
  EnterCriticalSection(&__mg_gdilock);
  // Outside memory devices, a rect makes this take the mouse lock too, so the cursor cannot move
  // meanwhile. leave_drawing must get the same hdc, and a rect if one was given here, or the locks
  // go out of step.
  if (!dc_IsMemDC(hdc) && rect) ShowCursorForGDI(0, rect);
  return 0;
}

void leave_drawing(HDC hdc, const KRRect* rect) {
  if (!dc_IsMemDC(hdc) && rect) ShowCursorForGDI(1, rect);
  LeaveCriticalSection(&__mg_gdilock);
}

}  // namespace ktv
