// Where the decoded video is seen.

#include "widget/decoder_windows.h"

#include "device/box.h"
#include "device/lock.h"
#include "platform/board.h"

namespace ktv {

namespace {

// The values are the window numbers passed to the KM_ calls, so their order matters.
enum Window { kMaster, kSlave, kFirstTV, kSecondTV };
constexpr int kSmallest = 64, kOffPanel = 1281;

// One record for all four: the TV's windows keep the second and fourth setting that the last call left in it.
KMDecodeWindow decode_window_settings{};
// Held from filling the shared record until the board has been given it; otherwise two callers
// could mix their places and settings.
CriticalSection gWindowLock = PTHREAD_MUTEX_INITIALIZER;

void Place(KMDecodeWindow* place, int x, int y, int w, int h) {
  place->x = x;
  place->y = y;
  place->w = w;
  place->h = h;
}

void SetPanelWindow(Window window, int x, int y, int w, int h, int shown, int second) {
  LockGuard guard(gWindowLock);
  KMDecodeWindow& place = decode_window_settings;
  KM_GetDecodeWindow(window, &place);
  // Both sides must exceed 64: 300 x 64 is already hidden.
  if (w > kSmallest && h > kSmallest) {
    Place(&place, x, y, w, h);
  } else {
    // A hidden window keeps the size just read from the board, so it never receives the tiny one
    // asked for. It does take the new y.
    Place(&place, kOffPanel, y, place.w, place.h);
  }
  place.s1 = shown;
  place.s2 = second;
  place.s3 = 0;
  place.s4 = 3;
  KM_SetDecoderWindowZoder(window, 0);
  KM_SetDecodeWindow(window, &place);
}

}  // namespace

void SetMasterWindow(int x, int y, int w, int h, int shown, int second) {
  SetPanelWindow(kMaster, x, y, w, h, shown, second);
}

void SetSlaveWindow(int x, int y, int w, int h, int shown, int second) {
  SetPanelWindow(kSlave, x, y, w, h, shown, second);
}

void SetFirstTVWindow(int x, int y, int w, int h, int shown, int order, int third) {
  LockGuard guard(gWindowLock);
  KMDecodeWindow& place = decode_window_settings;
  if (w != 0 && h != 0) {
    Place(&place, x, y, w, h);
    KM_SetDecoderWindowZoder(kFirstTV, order);
  } else {
    // Without a size the place comes from the board, and the stacking order is left alone; only s1
    // and s3 change.
    KM_GetDecodeWindow(kFirstTV, &place);
  }
  place.s1 = shown;
  place.s3 = third;
  KM_SetDecodeWindow(kFirstTV, &place);
}

void SetSecondTVWindow(int x, int y, int w, int h, int shown, int order, int third) {
  LockGuard guard(gWindowLock);
  KMDecodeWindow& place = decode_window_settings;
  if (w != 0 && h != 0) {
    Place(&place, x, y, w, h);
  } else {
    KM_GetDecodeWindow(kSecondTV, &place);
  }
  place.s1 = shown;
  place.s3 = third;
  // Unlike the first TV window, the order is applied even when the size is 0.
  KM_SetDecoderWindowZoder(kSecondTV, order);
  KM_SetDecodeWindow(kSecondTV, &place);
}

void SetSecondTVWindowInvisible() {
  LockGuard guard(gWindowLock);
  KMDecodeWindow& place = decode_window_settings;
  KM_GetDecodeWindow(kSecondTV, &place);
  // One pixel beyond a 1920 x 1080 picture in both directions, and s1, the shown flag, is cleared
  // as well.
  place.x = 1921;
  place.y = 1081;
  place.s1 = 0;
  KM_SetDecodeWindow(kSecondTV, &place);
}

void KM_InitWindowShow() {
  LockGuard guard(gWindowLock);
  KMDecodeWindow& place = decode_window_settings;
  // Read first so that the settings beside the place keep the board's values when the record is
  // written back.
  KM_GetDecodeWindow(kFirstTV, &place);
  if (gHDMI == 720) {
    Place(&place, 0, 0, 1280, 720);
  } else if (gHDMI == 1080) {
    Place(&place, 0, 0, 1920, 1080);
  } else {
    Place(&place, 0, 0, 720, 480);
  }
  KM_SetDecoderWindowZoder(kFirstTV, 0);
  KM_SetDecodeWindow(kFirstTV, &place);

  // The record still holds the first window's s3 and s4, which therefore go to the second window
  // too.
  Place(&place, 0, 0, 1280, 720);
  place.s1 = place.s2 = 0;
  KM_SetDecoderWindowZoder(kSecondTV, 1);
  KM_SetDecodeWindow(kSecondTV, &place);
}

}  // namespace ktv
