// The on-screen display beside a song: what a running caption costs, and how evenly it moves.
#include <filesystem>
#include <fstream>
#include <string>

#include "device/clock.h"
#include "device/tv_places.h"
#include "device/worker.h"
#include "measure.h"
#include "osd/caption.h"
#include "osd/nodes.h"
#include "platform/plat.h"
#include "widget/font.h"
#include "widget/image.h"
#include "widget/screen_device.h"
#include "widget/screens.h"

using namespace ktv;

// Processor time of the threads whose names begin with one of these: the board's own take more than the
// display.
static double CpuSeconds() {
  double seconds = 0;
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    std::string name;
    double nanoseconds = 0;
    std::getline(std::ifstream(thread.path() / "comm"), name);
    std::ifstream(thread.path() / "schedstat") >> nanoseconds;
    if (name.starts_with("caption") || name.starts_with("on-screen")) seconds += nanoseconds / 1e9;
  }
  return seconds;
}

static double CpuOf(int milliseconds) {
  const double before = CpuSeconds();
  SleepMs(milliseconds);
  return CpuSeconds() - before;
}

int main() {
  char* font = nullptr;
  int32_t size = 0;
  if (!KRFileLoadSync(&font, "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc", &size)) return 1;
  SetTrueTypeFont(0, font, size);
  gHDMI = 720;
  gnDisableHouseCode = 1;
  KROSDWIDTH = 1280, KROSDHEIGHT = 720, WORD_WIDTH = 907, WORD_HEIGHT = 56, BACK_WIDTH = 991,
  BACK_HEIGHT = 72;
  InitNative();
  ghDC = GetWindowDC(nullptr);
  ghOSDDC = CreateCompatibleDCEx(nullptr, KROSDWIDTH, KROSDHEIGHT);
  constexpr int kPassTime = 40;  // milliseconds, at most
  KROsd_InitOsdNode(OSDNODE_LOGO, 0, 0, 100, 100, 0);
  gOsdNode[OSDNODE_LOGO].shown = 1;
  ComposeOsd();
  const double pass = benchmarks::SecondsOf([] {
    for (int n = 0; n < 1000; ++n) ComposeOsd();
  });
  bool good = benchmarks::Report("a pass with nothing new, of its time", 0.001, pass / 1000, kPassTime / 1e3);

  constexpr int kTime = 4000;
  KROSD_MainThread();
  CreateOsdInfo();
  NewOsdThread();

  std::string text;
  for (int n = 0; n < 60; ++n) text += "欢迎光临本店";
  SetOsdShowWord(text.c_str(), kCaptionMessage, 1, 0);
  SleepMs(500);
  good &= benchmarks::Report("a caption that runs, of a core", 0.1, CpuOf(kTime), kTime / 1e3);

  // Each pass shows one step of the caption.
  int drawings = gOsdNode[OSDNODE_CAPTION].drawings, uneven = 0;
  constexpr int kPasses = 100;
  StartJob("watcher", [&](Worker& self) {
    KROsd_WaitForPass(self);
    for (int n = 0; n < kPasses; ++n) {
      SleepMs(15);  // the bar has drawn its step by then
      const int now = gOsdNode[OSDNODE_CAPTION].drawings;
      uneven += n > 0 && now != drawings + 1;
      drawings = now;
      KROsd_WaitForPass(self);
    }
    if (uneven) std::printf("%d of %d passes without exactly one step\n", uneven, kPasses);
  });
  SleepMs(kTime);
  StopJobs();
  Plat_Shutdown();
  return good ? 0 : 1;
}
