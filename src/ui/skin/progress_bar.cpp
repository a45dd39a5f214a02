/*
 * Draws the loading screen straight to the panel. KRProcressbarPicLoad comes first and leaves a
 * bar picture and a background in memory contexts, filled plainly where a load fails.
 * KRProcessbarShow composes both off screen for each step, copies the result to the panel and
 * gives the contexts back at 100.
 */
#include "ui/skin/progress_bar.h"

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ui/window/skin_files.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/progress_bar";
constexpr int kFrames = 10;  // one below the other in the bar's picture

struct Picture {
  HDC context = nullptr;
  int32_t width = 0, height = 0;

  bool Load(const char* name, int source) {
    return KRInitDcWithPngPic(name, source, &context, &width, &height);
  }
  void FillBlack(int w, int h) {
    // The earlier context goes first; its handle would be lost once the new one is stored.
    Release();
    width = w, height = h;
    context = CreateCompatibleDCEx(ghDC, w, h);
    SetBrushColor(context, 0);
    FillBox(context, 0, 0, w, h);
  }
  void Release() {
    if (context) DeleteCompatibleDC(context);
    context = nullptr;
  }
};
Picture bar, background;

}  // namespace

void KRProcressbarPicLoad() {
  if (!bar.Load("Progressbar.png", kFromSkin)) {
    KRDebugFunction(kSource, __LINE__, "GET Progressbar.png ERROR, FILL THE DC BLACK");
    bar.FillBlack(1280, 330);
  }
  constexpr char kBackground[] = "ProgressbarDefaultBg.png";
  std::string url =
      CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), gpVersionPath.Get().c_str(), kBackground);
  // The web server's background wins over the skin's; the plain fill comes last.
  if (background.Load(url.c_str(), kFromWebServer)) {
    KRDebugFunction(kSource, __LINE__, "Load process background from apache ok");
  } else if (background.Load(kBackground, kFromSkin)) {
    KRDebugFunction(kSource, __LINE__, "Load process background from skin ok");
  } else {
    KRDebugFunction(kSource, __LINE__, "GET ProgressbarDefaultBg.png ERROR, FILL THE DC BLACK");
    background.FillBlack(1280, 720);
  }
}

void KRProcessbarShow(int percent) {
  // After 100 both contexts are null, so a later call draws nothing.
  if (!bar.context || !background.context) return;
  // With a bar picture 330 high a frame is 33 high: 20 percent takes the frame that starts at 33,
  // 100 percent the last one at 297, both drawn at y 687. A percent below 10 would give a start
  // above the picture.
  int height = bar.height / kFrames, from = height * (percent / 10 - 1), y = 720 - height;
  SetBrushColor(ghScrMemDC, 0xFF000000);
  FillBox(ghScrMemDC, 0, 0, 1280, 720);
  KRBitBlt(ghScrMemDC, 0, 0, background.width, background.height, background.context, 0, 0);
  KRBitBltEx(ghScrMemDC, 0, y, bar.width, height, 49, bar.context, 0, from, bar.width, height, ghScrMemDC, 0,
             y, bar.width, height, 0, 0);
  KRBitBlt(ghDC, 0, 0, 1280, 720, ghScrMemDC, 0, 0);
  if (percent == 100) {
    background.Release();
    bar.Release();
  }
}

}  // namespace ktv
