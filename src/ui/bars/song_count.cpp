#include "ui/bars/song_count.h"

#include <algorithm>
#include <string>

#include "device/event.h"
#include "ktv/queue/playlist.h"
#include "osd/wx_code.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/window.h"

namespace ktv {

// A client box's copy lacks the middle of a long list.
static int CountSongs() {
  const int missing = gBoxType == kClientBox ? std::max(gnMainBoxTotal - gSelectedCount, 0) : 0;
  return GetSongListTotalCount(gbNeedPlayed) + missing;
}

void KRSelectedSongCountDraw(HDC to, int place) {
  constexpr int kMost = 999;
  const std::string count = std::to_string(std::min(CountSongs(), kMost));
  Canvas canvas(to);
  if (place == 0) {
    canvas.WriteRight(1145, 649, count, {.size = 24, .laidOut = true});
    SetEvent(gpCheckSelectEvent);
  }
  if (place != 1 || !gpCurTopMenu) return;
  const PicDcInfo& badge = gSelectPng_st[0];
  const int x = gpCurTopMenu->rcWindow.left + 280, y = gpCurTopMenu->rcWindow.top + 26;
  const int w = badge.nWidth, h = badge.nHeight;
  if (badge.hDC) KRBitBltEx(to, x, y, w, h, 49, badge.hDC, 0, 0, w, h, to, x, y, w, h, 0, 255);
  constexpr int kSize = 10;
  const int digits = int(count.size()), inset = digits == 3 ? 2 : 10 - 5 * digits / 2;
  canvas.Write(x + inset, y + (h - kSize) / 2, count, {.font = LanguageFont(1), .size = kSize}, x + w);
}

}  // namespace ktv
