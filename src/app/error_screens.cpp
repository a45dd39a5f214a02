#include "app/error_screens.h"

#include <string>

#include "app/room/screen.h"
#include "app/startup.h"
#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/tv_places.h"
#include "gfx3d/display.h"
#include "ktv/engine/recorder.h"
#include "ktv/message_codes.h"
#include "ktv/net/servers.h"
#include "ktv/net/start_questions.h"
#include "ktv/room/notices.h"
#include "ktv/room_slots.h"
#include "osd/info_bar.h"
#include "osd/nodes.h"
#include "ui/services/payments/payments.h"
#include "ui/window/small_window.h"
#include "ui/window/window.h"
#include "widget/image.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/osd_plane.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/error_screens";
constexpr int kWidth = 1280, kHeight = 720;
constexpr int kBandHeight = 134;  // errorlist.gif holds one band for each code from 3 on

PicturePtr LoadPicture(const char* path) {
  PicturePtr image(KRImageCreate());
  if (!image || !KRImageLoadSync(image.get(), path) || !PixelsOf(*image)) return nullptr;
  return image;
}

void FillBlack(HDC context) {
  SetBrushColor(context, 0xFF000000);
  FillBox(context, 0, 0, kWidth, kHeight);
}

void ShowOnPanel() {
  SleepMs(20);
  Set2DIsDisplay();
}

void ShowError(int code) {
  gbKTVError = 1;
  DebugLog(kSource, __LINE__, "ShowError ====== %d\n", code);
  for (HDC context : {ghDC, ghScrMemDC, ghScrMemDC1}) FillBlack(context);

  PicturePtr picture =
      LoadPicture(code == 1 ? "/usr/local/kavimor/errorktv.gif" : "/usr/local/kavimor/errorlist.gif");
  if (!picture) {
    KRDebugFunction(kSource, __LINE__, "NewBMP is NULL");
    return;
  }
  KRDebugFunction(kSource, __LINE__, "show error before");
  const KRBitmap* bitmap = PixelsOf(*picture);
  int width = int(bitmap->bmWidth);
  int height = code == 1 ? int(bitmap->bmHeight) : kBandHeight;
  int from = code == 1 ? 0 : (code - 3) * kBandHeight;
  int x = (kWidth - width) / 2, y = (kHeight - height) / 2;
  KRFillBoxWithBitmapPart(ghScrMemDC1, x, y, width, height, width, int(bitmap->bmHeight), bitmap, 0, from);
  int x2 = (kWidth - 2 * width) / 2, y2 = (kHeight - 2 * height) / 2;
  KRBitBltEx(ghScrMemDC, x2, y2, 2 * width, 2 * height, 1, ghScrMemDC1, x, y, width, height,  //
             ghScrMemDC, x2, y2, 2 * width, 2 * height, 0, 255);

  KROsdBitBlt(ghOSDDC, 0, 0, kWidth, kHeight, ghScrMemDC, 0, 0);
  KRBitBlt(ghDC, 0, 0, kWidth, kHeight, ghScrMemDC, 0, 0);
  picture.reset();
  ShowOnPanel();
  KRDebugFunction(kSource, __LINE__, "show error end");
}

// What the picture covers. Whoever was drawing on it, also in memory, goes on with it.
class Covered {
 public:
  explicit Covered(HDC context) : context_(context), kept_(CreateCompatibleDCEx(ghDC, kWidth, kHeight)) {
    KRBitBlt(kept_.get(), 0, 0, kWidth, kHeight, context_, 0, 0);
  }
  ~Covered() { KRBitBlt(context_, 0, 0, kWidth, kHeight, kept_.get(), 0, 0); }

 private:
  const HDC context_;
  const MemoryDC kept_;
};

}  // namespace

bool TryBehindError(int code, const std::function<bool()>& succeeds) {
  const int64_t since = MonotonicMs();
  const Covered panel(ghDC), first(ghScrMemDC), second(ghScrMemDC1);
  ShowError(code);
  do {
    const int64_t due = NextTry(since);
    do {
      if (BoxIsStopping()) return false;
      SleepMs(100);
    } while (MonotonicMs() < due && !nFireAlarm);
  } while (!succeeds());
  ClearOSDScreen();
  gbKTVError = 0;
  return true;
}

void FireAlarm(int on) {
  CloseTopMenu();
  if (!on) return;
  KRDebugFunction(kSource, __LINE__, "FIRE ! Fire Alarm !!!");
  std::string server = gKtvsvrip.Get();
  FillBlack(ghScrMemDC1);
  if (auto general = LoadPicture(CommandText("http://%s/huojing.gif", server.c_str()).c_str())) {
    KRFillBoxWithBitmap(ghScrMemDC1, 0, 0, 640, 479, PixelsOf(*general));
  }
  if (auto escape = LoadPicture(CommandText("http://%s/%s.gif", server.c_str(), m_szMyIP).c_str())) {
    KRFillBoxWithBitmap(ghScrMemDC1, 23, 50, 385, 329, PixelsOf(*escape));
  }
  KRBitBltEx(ghDC, 0, 0, kWidth, kHeight, 1, ghScrMemDC1, 0, 0, 640, 479, ghDC, 0, 0, kWidth, kHeight, 255,
             255);
  ShowOnPanel();
}

void KM_CleanOSDStart() {
  ClearOSDScreen();
  KROSD_MainThread();
}

void RaiseFireAlarm() {
  // The start looks at nFireAlarm when it is done; it may have been done just now.
  if (gbIsRevCallBackMsg == 0) nFireAlarm = gDelayFire = 1;
  if (gbIsRevCallBackMsg) KM_SendNotifyMessage(nullptr, WM_FIREALARM, 0, 0);
}

void HandleFireAlarm(intptr_t, intptr_t) {
  SwitchScreens(true);
  gRoomSlots.closeCamera();
  SwitchVideo();
  gFireStatus = 1;
  ClearInfoBar();
  PauseADBarThreads();
  gbKTVError = 1;
  nFireAlarm = 1;
  nPauseDrawThread = -1;
  SleepMs(1000);
  EndPiece(PieceEnd::kWithParty);
  ForgetPayments();  // from now on nothing that is paid could be booked
  StopDrawThread();
  STBSendInfo(34, 0);
  FireAlarm(1);
  ResumeADBarThreads();
}

}  // namespace ktv
