// A page of community users with their photos: those who flashed the guest.
#include <algorithm>
#include <string>

#include "device/gbk.h"
#include "ktv/records.h"
#include "ui/lists/picture_store.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_up.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr uint32_t kKindMask = 0xFFFF00F0;
constexpr int kShown = 30, kDefaultPhoto = 46;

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

void DrawUser(HDC to, Canvas& canvas, const LoginUserInfo& user, int x, int y) {
  constexpr TextStyle kName = {.size = 20};
  const PicDcInfo& frame = gPersonSpaceDC[2 + (std::clamp(user.UserLv, 1, 12) - 1) / 4];
  if (frame.hDC) KRBitBlt(to, x, y, frame.nWidth, frame.nHeight, frame.hDC, 0, 0);
  DrawPicture(to, {x + 1, y + 1, kShown, kShown}, gbk::Field(user.PicAddr), {kFlashedYouPopUp},
              {.mask = ghLoginUserRound90DC, .standIn = gpApachePic[kDefaultPhoto]});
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
