// Marks that lie on the screen until the pen goes up.
#include <algorithm>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/lock.h"
#include "device/log.h"
#include "gfx3d/display.h"
#include "ktv/net/servers.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "widget/input.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

SharedInt gnMultiPointPicShowFlag{0};

namespace {

constexpr int kWidth = 1280, kHeight = 720;
constexpr int kPresentMs = 20;  // what was drawn reaches the screen

// Kept after its first use: every touch of the locked screen shows it.
const KRImage* Cross() {
  static PicturePtr cross;
  if (cross) return cross.get();
  PicturePtr picture(KRImageCreate());
  std::string url = CommandText("http://%s/LockScreenX.png", gKtvsvrip.Get().c_str());
  // Nothing is kept after a failure, so the next touch tries to load the cross again.
  if (!KRImageLoadSync(picture.get(), url.c_str()) || !picture->mBitmap) {
    KRDebugFunction("ui/hints", __LINE__, "Load LockScreenX.png Failed");
    return nullptr;
  }
  cross = std::move(picture);
  return cross.get();
}

KRRect gLockXRect{};  // empty while there is no cross; ghScrMemDC6 keeps what was there
CriticalSection lockMark = PTHREAD_MUTEX_INITIALIZER;

bool IsThere() { return gLockXRect.left != gLockXRect.right; }

}  // namespace

bool IsLockMarkShown() {
  LockGuard mark(lockMark);
  return IsThere();
}

// Only drops the place and restores no pixels, so that TakeLockMarkAway can't paste an outdated
// copy over a screen that was painted anew.
void ForgetLockMark() {
  LockGuard mark(lockMark);
  gLockXRect = {};
}

void TakeLockMarkAway() {
  LockGuard mark(lockMark);
  if (!IsThere()) return;
  KRBitBlt(ghDC, gLockXRect.left, gLockXRect.top, gLockXRect.right - gLockXRect.left,
           gLockXRect.bottom - gLockXRect.top, ghScrMemDC6, 0, 0);
  gLockXRect = {};
}

void LockScreenShowX(int x, int y) {
  // Fetched before lockMark is taken, so that a slow load doesn't hold up those who ask for the
  // mark or take it away.
  const KRImage* cross = Cross();
  if (!cross) return;
  LockGuard mark(lockMark);
  // There is one saved patch. A second cross would overwrite it, perhaps with pixels of the first,
  // so the first stays until it is taken away or forgotten.
  if (IsThere()) return;
  KRFillBoxWithPng(ghScrMemDC7, 0, 0, cross->mWidth, cross->mHeight, cross);
  const int left = x - cross->mWidth / 2, top = y - cross->mHeight / 2;
  // The cross is centred on the touch and cut at the screen's edges. With a 64 pixel wide cross
  // and x = 10, left is -22, the place runs from 0 to 42, and the copy starts at column 22 of the
  // picture.
  const KRRect place = {std::max(left, 0), std::max(top, 0), std::min(left + cross->mWidth, kWidth),
                        std::min(top + cross->mHeight, kHeight)};
  const int width = place.right - place.left, height = place.bottom - place.top;
  if (width <= 0 || height <= 0) return;
  gLockXRect = place;
  // Has to come before the cross is drawn: TakeLockMarkAway puts back just this copy.
  KRBitBlt(ghScrMemDC6, 0, 0, width, height, ghDC, place.left, place.top);
  KRBitBltEx(ghDC, place.left, place.top, width, height, 49, ghScrMemDC7, place.left - left, place.top - top,
             width, height, ghDC, place.left, place.top, width, height, 0, 0);
  SleepMs(kPresentMs);
  Set2DIsDisplay();
}

int MultiPointPicShow(int hint) {
  constexpr int kFirstPicture = 74, kShown = 20;
  constexpr uint32_t kShade = 0x7D000000;
  // The same hint also picks the picture further down: hint 2 takes gpPngPic[76].
  if (hint < 0 || hint >= int(std::size(gMultiPointDCInfo))) return 0;
  GestureHint& place = gMultiPointDCInfo[hint];
  if (place.shows <= 0 || gMultiPointDCInfoDone[hint] || !gMultiTouchUse) return 0;

  SetBrushColor(ghScrMemDC1, kShade);
  FillBox(ghScrMemDC1, 0, 0, kWidth, kHeight);
  // Over full screen video the shade is copied as it is. Otherwise it is blended with ghDC if a
  // pop-up is open, or with the page in ghScrMemDC.
  if (IsFullScreenVideo()) {
    KRBitBlt(ghDC, 0, 0, kWidth, kHeight, ghScrMemDC1, 0, 0);
  } else {
    if (!gpCurTopMenu && gpCurClientView) gpCurClientView->IdlePro(1);
    KRBitBltEx(ghDC, 0, 0, kWidth, kHeight, 49, ghScrMemDC1, 0, 0, kWidth, kHeight,
               gpCurTopMenu ? ghDC : ghScrMemDC, 0, 0, kWidth, kHeight, 0, 0);
  }
  MemoryDC picture(CreateCompatibleDCExFromImage(ghDC, gpPngPic[kFirstPicture + hint]));
  if (picture) {
    KRBitBltEx(ghDC, place.x, place.y, place.width, place.height, 50, picture.get(), 0, 0, place.width,
               place.height, ghDC, place.x, place.y, place.width, place.height, 0, 0);
  }
  PauseThreadLock();
  SleepMs(kPresentMs);
  Set2DIsDisplay();
  gnMultiPointPicShowFlag = 1;
  // Counts down to 0, from where on the check above turns this hint away.
  --place.shows;
  return kShown;
}

}  // namespace ktv
