// The pages of the room's smart devices and of its device controllers, against the stand-in venue.
#include <fstream>

#include "device/worker.h"
#include "gfx3d/display.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ui/services/devices/device_pages.h"
#include "ui/services/devices/pages.h"
#include "ui/services/devices/schemes.h"
#include "ui/services/devices/strip.h"
#include "ui/window/screen_state.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

using namespace tests;

TEST_F(DevicePages, StaffLookThroughTheDevices) {
  ASSERT_EQ(AddSmartDevice(kEffectsBox, kEffectsBoxModel), 0);
  SwitchView(kSmartDevicesView, {.show = kShowAgain});
  WindowRecord& view = gClientView[kSmartDevicesView];
  EXPECT_EQ(view.lDBTotal, 2 + 6);
  EXPECT_EQ(gDevicesStrip.End(), 160);
  Settle();
  See("devices");
  Drag(900, 300, 700, 300, 10);
  EXPECT_EQ(gDevicesStrip.Offset(), 160);  // beyond its end and back
  See("devices-scrolled");
  Tap(800, 240);  // nobody has this device here
  EXPECT_EQ(gpCurClientView, &view);
  Tap(1200, 560);
  EXPECT_EQ(gpCurClientView, &gClientView[kMainView]);
}

TEST_F(DevicePages, StaffLookThroughTheSchemes) {
  ASSERT_EQ(AddSmartDevice(kEffectsBox, kEffectsBoxModel), 0);
  SwitchView(kSmartDevicesView, {.show = kShowAgain});
  Tap(200, 240);
  WindowRecord& view = gClientView[kSmartDeviceConfigView];
  ASSERT_EQ(gpCurClientView, &view);
  EXPECT_EQ(gpCurTopMenu, nullptr);
  EXPECT_EQ(view.lDBTotal, 12);
  EXPECT_EQ(gSchemesStrip.End(), 2120);
  Settle();
  See("device-configuration");

  Drag(600, 480, 600, 300, 12);  // the room's own schemes
  See("device-configuration-list");
  EXPECT_EQ(gSchemesStrip.Offset(), 0);
  Drag(1200, 300, 400, 300, 10);
  const int letGo = gSchemesStrip.Offset();
  DrawAll();
  EXPECT_GT(gSchemesStrip.Offset(), letGo + 100) << "it flies on";
  Drag(1200, 300, 400, 300, 10), DrawAll();
  EXPECT_GT(gSchemesStrip.Offset(), 1200);
  Settle();
  See("device-configuration-scrolled");

  Tap(600, 240);
  ASSERT_EQ(gTopMenuID, 0xF350010u);
  See("scheme");
  TapKey("试听", 3);  // the box has been pulled out
  ASSERT_TRUE(Handled([] { return gpCurTopMenu->Find(0xF3502001)->wState == kNormal; }));
  See("scheme-without-box");
  TapKey("使用场所", 1);
  EXPECT_EQ(gTopMenuID, 0xF350013u);
  See("venues");
  CloseTopMenu();

  Tap(995, 127);
  ASSERT_EQ(gTopMenuID, 0xF35000Eu);
  See("cities");
  Tap(290 + 36 + 158 + 70, 150 + 78 + 28);
  EXPECT_EQ(gpCurTopMenu, nullptr);
  EXPECT_EQ(gpSchemeData.size(), 4u);
  EXPECT_EQ(gSchemesStrip.Offset(), 0);
  Tap(1200, 560);
  EXPECT_EQ(gpCurClientView, &gClientView[kSmartDevicesView]);
}

TEST_F(DevicePages, WithoutPicturesTheFirstPageIsShown) {
  ASSERT_EQ(AddSmartDevice(kEffectsBox, kEffectsBoxModel), 0);
  const std::string server = gDBSvrip;
  for (bool isReturning : {false, true}) {
    strcpy(gDBSvrip, server.c_str());
    OpenSmartDevices();
    ASSERT_EQ(gpCurClientView, &gClientView[kSmartDevicesView]);
    if (isReturning) Tap(200, 240);
    strcpy(gDBSvrip, "127.0.0.9:1");  // nobody is there
    isReturning ? Tap(1200, 560) : Tap(200, 240);
    EXPECT_EQ(gpCurClientView, &gClientView[kMainView]) << isReturning;
    EXPECT_EQ(gpCurTopMenu, nullptr);
  }
}

TEST_F(DevicePages, ASilentServerHoldsUpNoColumn) {
  SharedInt furthest{0}, isWaiting{0}, mayAnswer{0};
  ColumnStrip strip({360, 9, 40, 162, 350, 330, 100}, "strip", kSmartDevicesPage);
  strip.Open(30, 9000, [&](int column, bool whole) {
    if (!whole) furthest = std::max<int>(furthest, column);
    for (isWaiting |= whole; whole && !mayAnswer;) SleepMs(5);
    return MemoryDC();
  });
  strip.PaintVisible();
  GFX3D_MakeCurrent_NO();
  EXPECT_TRUE(Handled([&] { return isWaiting && furthest > 4; })) << "also beyond the screen's edge";
  strip.MoveBy(15 * 350);
  EXPECT_TRUE(Handled([&] { return furthest > 18; }));
  mayAnswer = 1;
  strip.StopLoading();
  strip.Close();
}

TEST_F(DevicePages, TheEffectProcessorsLevelsAreKept) {
  UseSerialTable(ParseSerialTable("fx.2001=A1\nfx.2100=B0%%\n"));
  Worker self;
  gnScreenTouchEnable = 0;
  ReverbMixThread(self);
  EXPECT_EQ(gnScreenTouchEnable, 1);
  ASSERT_TRUE(Handled([] { return gpReverbMainView != nullptr; }));
  Tap(1070, 140);
  See("effect-processor");
  std::string first;
  std::getline(std::ifstream("/home/effect.conf"), first);
  EXPECT_EQ(first, "0=55");
  Tap(1150, 56);
  EXPECT_EQ(gpReverbMainView, nullptr);
  EXPECT_EQ(gIsReverbViewOK, 0);
  UseSerialTable({});
  std::filesystem::remove("/home/effect.conf");

  LightControlSysThread(self);
  ASSERT_TRUE(Handled([] { return gpCurLightControllerView != nullptr; }));
  EXPECT_EQ(gnLightControllerThreadFlg, 1);
  See("light-controller");
  Tap(1150, 56);
  EXPECT_EQ(gnLightControllerThreadFlg, 0);
}

}  // namespace
}  // namespace ktv
