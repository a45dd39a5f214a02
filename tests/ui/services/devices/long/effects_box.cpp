// An effects box takes schemes from its page: it is slow, some seconds for each.
#include "device/worker.h"
#include "support/serial_line.h"
#include "ui/services/devices/device_pages.h"
#include "ui/services/devices/pages.h"
#include "ui/services/devices/strip.h"

namespace ktv {
namespace {

using namespace tests;

TEST_F(DevicePages, ASchemeIsTriedAndThenApplied) {
  std::filesystem::current_path("/dev/shm");  // the scheme is kept in the working folder
  EffectsBoxPeer box;
  Worker port;
  port.Start("port", [&](Worker& self) { KRSonixControl(box.line.Descriptor(), box.line.Path(), self); });
  ASSERT_TRUE(Handled([] { return !LocalDevices().empty(); }));
  SwitchView(kSmartDevicesView, {.show = kShowAgain});
  Tap(200, 240);
  ASSERT_EQ(gpCurClientView, &gClientView[kSmartDeviceConfigView]);
  Drag(1200, 300, 700, 300, 10);
  DrawAll();

  Tap(600, 240);
  ASSERT_EQ(gTopMenuID, 0xF350010u);
  See("scheme");
  box.Received();
  TapKey("试听", 3);
  ASSERT_TRUE(Handled([&] {
    return gpCurTopMenu && gpCurTopMenu->Find(0xF3502001) &&
           gpCurTopMenu->Find(0xF3502001)->wState == kNormal;
  }));
  See("scheme-tried");
  std::string received = box.Received();
  EXPECT_EQ(received.size(), 7u + 359 * 9 + 7);
  EXPECT_EQ(received.find("*W\xB2\x80"), std::string::npos);  // it is not kept
  gSoNixKtvEffect = {{1, 2, 3, 4, 5, 6, 7, 8, 9}, 9};
  received.clear();
  CloseTopMenu();
  EXPECT_TRUE(Handled([&] { return (received += box.Received()) == "\x01\x02\x03\x04\x05\x06\x07\x08\x09"; }))
      << received;
  gSoNixKtvEffect = {};

  Tap(600, 240);
  TapKey("应用", 2);
  ASSERT_TRUE(Handled([&] { return (received += box.Received()).find("*W\xB2\x80") != std::string::npos; }));
  See("scheme-applying");
  ASSERT_TRUE(Handled([&] { return gSchemesStrip.Offset() == 0; }));
  See("scheme-applied");
  CloseTopMenu();

  // Two at once would leave a mixture: the other one has to wait.
  for (const uint32_t turnsTo : {0xF350011u, 0xF350010u}) {
    Tap(1000, 240);
    TapKey("应用", 2);
    EXPECT_EQ(gTopMenuID, turnsTo);
    CloseTopMenu();
  }

  box.line.Unplug();
  EXPECT_TRUE(Handled([] { return gpCurClientView == &gClientView[kMainView]; }));
  port.Stop();
}

}  // namespace
}  // namespace ktv
