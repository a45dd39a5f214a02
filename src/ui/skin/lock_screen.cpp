/*
 * Covers the panel with numbered pictures from the venue's web server. GetLockScreenBmp fetches
 * the next one and advances a shared counter; ShowLockPicture stops the draw thread, raises
 * gnIsLockScreen and copies the picture to the panel. The flag stays up until TakeLockPictureAway
 * clears it.
 */
#include "ui/skin/lock_screen.h"

#include <string>

#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/file.h"
#include "device/log.h"
#include "device/turn.h"
#include "gfx3d/display.h"
#include "ktv/net/servers.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

SharedInt gnIsLockScreen{0};

// The venue numbers them from 0 on; after the last one the first comes again.
PicturePtr GetLockScreenBmp() {
  static std::atomic<int> next{0};
  const Turn patient(Turn::kForTheEvening);  // without one the room stays open
  for (;;) {
    const int n = next;
    const std::string address = CommandText("http://%s/LockScreen/%d.bmp", gKtvsvrip.Get().c_str(), n);
    // A number above 0 that does not exist sends the counter back to 0: with pictures 0 to 2,
    // number 3 is not found and 0 comes next. Number 0 is loaded without this test, and its
    // failure ends the loop, so a venue without pictures gives null.
    if (n > 0 && !KRFileExist(address.c_str())) {
      next = 0;
      continue;
    }
    PicturePtr picture(KRImageCreate());
    const bool loaded = KRImageLoadSync(picture.get(), address.c_str());
    if (!loaded) KRDebugFunction("ui/lock_screen", __LINE__, "Get_LoginPhoto KRImageLoadSync == NULL");
    if (loaded && picture->mBitmap) {
      next = n + 1;
      return picture;
    }
    next = 0;
    if (n == 0) break;
  }
  KRDebugFunction("ui/lock_screen", __LINE__, "Get_LoginPhoto pLoginImage->mBitmap == NULL");
  return nullptr;
}

void ShowLockPicture(KRImage& picture) {
  constexpr int kWidth = 1280, kHeight = 720, kPresentMs = 20;
  StopDrawThread();
  ForgetLockMark();
  gnIsLockScreen = 1;
  // Black goes first, as the picture may be smaller than the panel.
  SetBrushColor(ghScrMemDC6, 0xFF000000);
  FillBox(ghScrMemDC6, 0, 0, kWidth, kHeight);
  KRFillBoxWithPng(ghScrMemDC6, 0, 0, picture.mWidth, picture.mHeight, &picture);
  KRBitBlt(ghDC, 0, 0, kWidth, kHeight, ghScrMemDC6, 0, 0);
  SleepMs(kPresentMs);
  Set2DIsDisplay();
}

bool ShowLockPicture() {
  const PicturePtr picture = GetLockScreenBmp();
  if (picture) ShowLockPicture(*picture);
  return picture != nullptr;
}

void TakeLockPictureAway() { gnIsLockScreen = 0; }

}  // namespace ktv
