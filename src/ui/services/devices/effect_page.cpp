// The party room's effect processor: nine levels, each with keys to change it. The box keeps them and tells
// them the processor again when it starts.
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <fstream>
#include <iterator>

#include "device/serial.h"
#include "device/worker.h"
#include "ktv/devices/RoomSerial.h"
#include "ui/services/boards/board.h"
#include "ui/services/devices/device_screen.h"
#include "ui/services/devices/pages.h"
#include "ui/services/devices/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/screen_state.h"
#include "widget/messages.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr char kLine[] = "/dev/ttyAMA3", kFile[] = "/home/effect.conf";
constexpr const char* kRows[] = {"音乐", "话筒一", "话筒二", "混响",  "回声",
                                 "低音", "中音",   "高音",   "总音量"};
constexpr int kCount = int(std::size(kRows));
constexpr int kMost = 100, kStep = 5, kMiddle = 50;
constexpr int kFirstStepCode = 2000, kFirstLevelCode = 2100;  // of the venue's code table

std::atomic<int> levels[kCount];

// ---- Levels outlast the box's sleep

void ReadLevels() {
  std::fill(std::begin(levels), std::end(levels), kMiddle);
  std::ifstream file(kFile);
  for (std::string line; std::getline(file, line);) {
    int row, level;
    if (sscanf(line.c_str(), "%d=%d", &row, &level) == 2 && row >= 0 && row < kCount)
      levels[row] = std::clamp(level, 0, kMost);
  }
}

void KeepLevels() {
  const std::string beside = std::string(kFile) + ".new";
  {
    std::ofstream file(beside);
    for (int row = 0; row < kCount; ++row) file << row << '=' << levels[row] << '\n';
    if (!file.flush()) return;
  }
  rename(beside.c_str(), kFile);
}

// ---- The page

constexpr int kTop = 112, kPitch = 66, kKeyHeight = 56, kSofter = 300, kLouder = 1020, kKeyWidth = 100;
constexpr uint32_t kFirstKey = 0xF3601000;  // two for each row: down, up

void AddKeys(WindowRecord& screen) {
  for (int row = 0; row < kCount; ++row) {
    const int y = kTop + row * kPitch;
    AddKey(screen, kFirstKey + uint32_t(2 * row), {kSofter, y, kSofter + kKeyWidth, y + kKeyHeight}, "－");
    AddKey(screen, kFirstKey + uint32_t(2 * row + 1), {kLouder, y, kLouder + kKeyWidth, y + kKeyHeight},
           "＋");
  }
}

void DrawLevels(Canvas& canvas) {
  constexpr int kLeft = 430, kRight = 900, kBar = 12;
  for (int row = 0; row < kCount; ++row) {
    const int y = kTop + row * kPitch, middle = y + kKeyHeight / 2;
    canvas.Write(120, middle - 12, kRows[row], PageText(24));
    ClearArea(ghScrMemDC2, {kLeft, middle - kBar / 2, kRight, middle + kBar / 2}, 0xFF3A4160);
    if (const int level = levels[row])
      ClearArea(ghScrMemDC2,
                {kLeft, middle - kBar / 2, kLeft + (kRight - kLeft) * level / kMost, middle + kBar / 2},
                0xFFFFB040);
    canvas.WriteRight(980, middle - 12, std::to_string(levels[row]), PageText(24));
  }
}

void RunKey(uint32_t command) {
  const int key = int(command - kFirstKey), row = key / 2;
  if (row < 0 || row >= kCount) return;
  const int next = std::clamp(levels[row] + (key % 2 ? kStep : -kStep), 0, kMost);
  if (next == levels[row]) return;
  levels[row] = next;
  set_leds(kFirstStepCode + key);
  KeepLevels();
}

const DeviceScreen kScreen = {"音效处理器",
                              AddKeys,
                              DrawLevels,
                              RunKey,
                              [] { gIsReverbViewOK = 0; },
                              [](const WindowRecord&, uint32_t key) { return key >= kFirstKey; }};

}  // namespace

void ReverbMixThread(Worker&) {
  static WindowRecord screen;
  ReadLevels();
  CallOnMessageThread([] {
    OpenDeviceScreen(screen, gpReverbMainView, kScreen);
    gIsReverbViewOK = 1;
  });
  gnScreenTouchEnable = 1;
}

void ReverbCtrlThread(Worker& self) {
  ReadLevels();
  do {
    const int line = OpenBinaryLine(kLine, 9600);
    if (line < 0) continue;
    UseEffectProcessorLine(line);
    for (int row = 0; row < kCount; ++row) SendEffectLevel(kFirstLevelCode + row, uint8_t(levels[row]));
    self.Wait(-1);
    UseEffectProcessorLine(-1);
  } while (!self.Stopping() && self.Wait(1000));
}

}  // namespace ktv
