// The room's light controller: scenes, and each lamp by itself. While the page is open it has the serial line
// that the card reader uses otherwise.
#include <unistd.h>

#include <string>

#include "device/command_line.h"
#include "device/log.h"
#include "device/serial.h"
#include "device/worker.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/devices/card_reader.h"
#include "ktv/net/connection.h"
#include "ktv/song_events.h"
#include "ui/services/boards/board.h"
#include "ui/services/devices/device_screen.h"
#include "ui/services/devices/pages.h"
#include "ui/services/devices/pictures.h"
#include "ui/window/screen_state.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kLine[] = "/dev/ttyAMA3";
constexpr int kCount = 8;  // scenes, and lamps
constexpr uint32_t kFirstScene = 0xF3602000, kLampsOn = 0xF3603000, kLampsOff = 0xF3604000;

Descriptor line;  // the message thread's while the page is open

void AddKeys(WindowRecord& screen) {
  constexpr int kLeft = 60, kPitch = 145, kWidth = 135, kSceneTop = 150, kLampTop = 380, kHeight = 100,
                kLampHeight = 76;
  for (int n = 0; n < kCount; ++n) {
    const int x = kLeft + n * kPitch;
    const std::string number = std::to_string(n + 1);
    AddKey(screen, kFirstScene + uint32_t(n), {x, kSceneTop, x + kWidth, kSceneTop + kHeight},
           "场景" + number);
    AddKey(screen, kLampsOn + uint32_t(n), {x, kLampTop, x + kWidth, kLampTop + kLampHeight},
           "灯" + number + " 开");
    AddKey(screen, kLampsOff + uint32_t(n),
           {x, kLampTop + kLampHeight + 12, x + kWidth, kLampTop + 2 * kLampHeight + 12},
           "灯" + number + " 关");
  }
}

void Send(const SerialBytes& frame) {
  DebugLog("ui/light_page", __LINE__, "light controller: %d bytes", int(frame.size()));
  if (line && !frame.empty()) (void)!write(line.get(), frame.data(), frame.size());
}

void RunKey(uint32_t command) {
  const int n = int(command & 0xFF);
  if ((command & ~0xFFu) == kFirstScene) Send(BytesForLight(n));
  if ((command & ~0xFFu) == kLampsOn) Send(BytesForName(CommandText("lamp.%d.on", n + 1)));
  if ((command & ~0xFFu) == kLampsOff) Send(BytesForName(CommandText("lamp.%d.off", n + 1)));
}

void GiveLineBack() {
  line.Close();
  gnLightControllerThreadFlg = 0;
  StartCardReader();
}

const DeviceScreen kScreen = {"灯光控制", AddKeys, nullptr, RunKey, GiveLineBack};

}  // namespace

void LightControlSysThread(Worker&) {
  static WindowRecord screen;
  gnLightControllerThreadFlg = 1;
  CallOnMessageThread([] {
    if (!line) line = Descriptor(OpenBinaryLine(kLine, 9600));
    OpenDeviceScreen(screen, gpCurLightControllerView, kScreen);
  });
  gnScreenTouchEnable = 1;
}

}  // namespace ktv
