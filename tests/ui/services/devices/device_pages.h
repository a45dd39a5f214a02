// Tests of the smart devices' pages: the box beside the stand-in venue, and the messages of its other
// threads.
#pragma once

#include <filesystem>
#include <memory>

#include "device/clock.h"
#include "ktv/devices/effects_box.h"
#include "ktv/devices/smart_devices.h"
#include "ui/bars/left_top_panel.h"
#include "ui/screen.h"
#include "ui/services/devices/pages.h"
#include "widget/open_windows.h"

namespace ktv::tests {

class DevicePages : public Panel {
 protected:
  DevicePages() {
    LoadPictures();
    gTransfersvrip.Set("10.10.1.1");
    gBoxType = kMainBox;
    gClientView[kMainView].on.Create = [](WindowRecord& view) { view.on.Destroy = ViewDestroyNormal; };
    gLeftTopPanel.on.HandleLBtnUp = LeftTopPanelHandleLBtnUp;
    ConnectDevicePages();
  }
  ~DevicePages() override {
    gLeftTopPanel.on = {};
    for (const SmartDeviceInfo& device : LocalDevices()) RemoveSmartDevice(device.name, device.model);
    std::filesystem::remove(kEffectsBoxFile);
  }
  // What other threads ask of the message thread, until the condition holds.
  template <typename Condition>
  static bool Handled(Condition&& condition) {
    for (int n = 0; n < 3000 && !condition(); ++n) {
      KMMsg message;
      while (KM_PeekMessage(&message, nullptr)) {
        if (message.code != kMsgCall) continue;
        const std::unique_ptr<MessageCall> call(reinterpret_cast<MessageCall*>(message.wParam));
        if (call->window == 0 || IsWindowOpen(call->window)) call->function();
      }
      SleepMs(5);
    }
    return condition();
  }
  static void Settle() {  // pictures from servers come
    int n = 0;
    Handled([&] { return ++n > 60; });
  }
  void TapKey(const char* caption, int fromRight) {  // of a scheme's pop-up
    Tap(990 - 36 - 58 - fromRight * 128, 150 + 356 + 28);
  }
};

}  // namespace ktv::tests
