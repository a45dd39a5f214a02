// A page of community users with their photos: those who flashed the guest.
#include <algorithm>
#include <map>
#include <string>

#include "device/gbk.h"
#include "device/log.h"
#include "ktv/records.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_up.h"
#include "widget/fitting.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr uint32_t kKindMask = 0xFFFF00F0;
constexpr int kRound = 90, kShown = 30, kDefaultPhoto = 46;

void UpdateButtons(WindowRecord& menu) {
  const bool isOpen = menu.dwModuleID == kFlashedYouPopUp;
  for (Hotspot& button : menu.Hotspots()) {
    switch (button.dwID & kKindMask) {
      case 0xb0000020: {
        const bool isThere =
            isOpen && menu.lCurData * menu.lPageSize + int(button.dwID & 0xF) + 1 <= menu.lDBTotal;
        button.wFlags = isThere ? button.wFlags | kLive : button.wFlags & ~kLive;
        button.wState = isThere ? kNormal : kDisabled;
        break;
      }
      case 0xc0000030:
        if (isOpen) button.wFlags |= kStateFrame >> kPressed;
        [[fallthrough]];
      case 0xf0000030:
      case 0xf0000040:
      case 0xf0000080:
        if (!isOpen) break;
        button.wFlags |= kLive;
        button.wState = kNormal;
        break;
      default:
        break;
    }
  }
}

// Cut round, as large as it is shown. Pages are drawn again and again while they slide, photos come once.
HDC PhotoOf(const std::string& address) {
  constexpr size_t kMost = 200;
  static std::map<std::string, MemoryDC> photos;
  if (photos.size() > kMost) photos.clear();
  MemoryDC& photo = photos[address];
  if (photo) return photo.get();

  HDC whole = nullptr;
  // A text that begins with "/" would be a file of this box.
  if (address.empty() || address[0] == '/' ||
      !KRInitDcWithPngPic(address.c_str(), &whole, nullptr, nullptr)) {
    KRDebugFunction("ui/flashed_users", __LINE__, "ERROR:Get\n");
    if (gpApachePic[kDefaultPhoto]) ReplaceWithPicture(&whole, *gpApachePic[kDefaultPhoto], nullptr, nullptr);
  }
  MemoryDC source(whole), round(CreateCompatibleDCEx(nullptr, kRound, kRound));
  photo.reset(CreateCompatibleDCEx(nullptr, kShown, kShown));
  if (!source || !round || !photo) return nullptr;
  KRBitBltEx(round.get(), 0, 0, kRound, kRound, 49, source.get(), 0, 0, source->psd->xres, source->psd->yres,
             round.get(), 0, 0, kRound, kRound, 255, 0);
  if (ghLoginUserRound90DC)
    KRBitBltEx(round.get(), 0, 0, kRound, kRound, 33, round.get(), 0, 0, kRound, kRound, ghLoginUserRound90DC,
               0, 0, kRound, kRound, 0, 255);
  KRBitBltEx(photo.get(), 0, 0, kShown, kShown, 49, round.get(), 0, 0, kRound, kRound, photo.get(), 0, 0,
             kShown, kShown, 255, 0);
  return photo.get();
}

void DrawUser(HDC to, Canvas& canvas, const LoginUserInfo& user, int x, int y) {
  constexpr TextStyle kName = {.size = 20};
  const PicDcInfo& frame = gPersonSpaceDC[2 + (std::clamp(user.UserLv, 1, 12) - 1) / 4];
  if (frame.hDC) KRBitBlt(to, x, y, frame.nWidth, frame.nHeight, frame.hDC, 0, 0);
  if (HDC photo = PhotoOf(std::string(gbk::Field(user.PicAddr))))
    KRBitBltEx(to, x + 1, y + 1, kShown, kShown, 49, photo, 0, 0, kShown, kShown, to, x + 1, y + 1, kShown,
               kShown, 255, 0);
  const std::string_view name = gbk::Field(user.UserName), fitting = canvas.Fit(name, kName, 165);
  const int left = x + frame.nWidth + 11;
  canvas.Write(left, y + 7, std::string(fitting) + (fitting.size() < name.size() ? ".." : ""), kName,
               left + 180);
}

}  // namespace

int TheyFlashedYouUpDataDraw(int target) {
  constexpr int kRows = 4, kColumn = 315, kRowHeight = 60;
  WindowRecord* menu = gpCurTopMenu;
  HDC to = PageContext(target);
  if (!menu || !to) return 1;
  const int first = menu->lCurData * menu->lPageSize;
  if (menu->dwModuleID == kFlashedYouPopUp && (first < 0 || first >= menu->lDBTotal)) return 1;
  UpdateButtons(*menu);
  ClearArea(to, menu->rcWindow);
  ShowTopModuleHotspot(to, *menu);
  if (menu->dwModuleID != kFlashedYouPopUp) return 1;
  const auto users = menu->Records<LoginUserInfo>();
  const KRRect body = BodyOf(*menu);
  Canvas canvas(to);
  for (int i = 0; i < menu->lPageSize && first + i < menu->lDBTotal; ++i)
    DrawUser(to, canvas, users[size_t(first + i)], body.left + 55 + i / kRows * kColumn,
             body.top + 77 + i % kRows * kRowHeight);
  return 1;
}

}  // namespace ktv
