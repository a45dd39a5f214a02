/*
 * Checks how lines of the network settings file become the program's global values. Each test
 * writes a small file, sets the globals it looks at to known values, calls the readers and
 * compares. The starting values matter, because some missing keys leave a global alone while
 * others reset it. The last test reads a boot command line from a temporary file instead.
 */
#include "app/settings.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <string>

#include "app/loading.h"
#include "device/box.h"
#include "device/settings.h"
#include "device/tv_places.h"
#include "ktv/engine/engine.h"
#include "ktv/score_state.h"

namespace ktv {
namespace {

// The stream is a temporary, so the file is emptied, written and closed before a reader opens it.
void WriteSettings(const std::string& text) { std::ofstream(kNetworkSettings) << text; }

TEST(Settings, EachKeyHasItsOwnWayWithMissingAndOddValues) {
  struct Case {
    const char* file;
    SharedInt& target;
    int before, after;
  };
  // An absent or zero LockPicShowTime gives 10, while DamStopWaitTime turns 0 into 100 but keeps
  // its old value when absent. The value of usecard must match in upper and lower case. A colour
  // without a number leaves the index as it was.
  const Case cases[] = {
      {"", gnLockPicShowTime, 3, 10},
      {"LockPicShowTime=0\n", gnLockPicShowTime, 3, 10},
      {"LockPicShowTime=25\n", gnLockPicShowTime, 3, 25},
      {"", gnUserSetNotChangeVol, 3, -1},
      {"UserSetNotChangeVol=40\n", gnUserSetNotChangeVol, 3, 40},
      {"", gnPublicSetting, 3, 0},  // a missing key is 0
      {"", gnInitMic, 45, 45},      // unless only a given value counts
      {"InitMic=60\n", gnInitMic, 45, 60},
      {"DamStopWaitTime=0\n", gnDamStopWaitTime, 200, 100},
      {"", gnDamStopWaitTime, 200, 200},
      {"usecard=Key_Port\n", gnUseCard, 0, 1},
      {"usecard=key_port\n", gnUseCard, 1, 0},
      {"SetThemeColor=紫色\n", gnDefineColorIndex, 0, 4},
      {"SetThemeColor=黑色\n", gnDefineColorIndex, 7, 7},
      {"ControllerType=钧澜灯控\n", gnLightController, 0, 1},
      {"ControllerType=智能设备\n", gnSmartDevice, 0, 1},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.file);
    WriteSettings(c.file);
    c.target = c.before;
    // All three readers run for each row, so a row need not say which one knows its key.
    ReadFirstSettings();
    ReadDeviceSettings();
    ReadCardSettings();
    EXPECT_EQ(c.target, c.after);
  }
}

TEST(Settings, WithoutAFileEverythingKeepsItsInitialValue) {
  remove(kNetworkSettings);
  // An empty file would turn this into 0, a missing one must leave it at 7.
  gnPublicSetting = 7;
  gnResolution = 0;
  ReadFirstSettings();
  EXPECT_EQ(gnPublicSetting, 7);
  EXPECT_EQ(gnResolution, 0);
  EXPECT_EQ(GetOwnIP(), 0);
}

TEST(Settings, TheTvModeChoosesThePlacesOnItsPlane) {
  WriteSettings("HdmiModel=1080I\n");
  ReadFirstSettings();
  EXPECT_EQ(gHDMI, 1080);
  EXPECT_EQ(gHDMIOutPutMode, 3);
  // The plane drawn on is smaller than the picture put out: 1080I is drawn on 720 lines, 576 on
  // 480.
  EXPECT_EQ(gnResolution, 720);
  EXPECT_EQ(KROSDWIDTH, 1280);
  EXPECT_EQ(TVWXCODELVSTARTY, 152);
  WriteSettings("HdmiModel=576\n");
  gHDMI = gHDMIOutPutMode = 0;
  ReadFirstSettings();
  EXPECT_EQ(gnResolution, 480);
  EXPECT_EQ(TVOSDWXCODEPAOPAOSTARTX, 500);
}

TEST(Settings, VolumesAreLimitedInTheirOrder) {
  struct Case {
    const char* file;
    int first, most;
  };
  // Without initvol the first volume follows the maximum. It is taken before the maximum goes down
  // to a multiple of three, so maxvol=50 gives 50 and 48. A staticvol of 95 wins over initvol=30
  // and is cut to the maximum of 90.
  const Case cases[] = {
      {"", 90, 90},
      {"maxvol=100\n", 99, 99},
      {"maxvol=50\n", 50, 48},
      {"maxvol=50\ninitvol=30\n", 30, 48},
      {"staticvol=95\ninitvol=30\n", 90, 90},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.file);
    WriteSettings(c.file);
    gInitVol = 90;
    gnUserSetNotChangeVol = -1;
    ReadVolumeSettings();
    EXPECT_EQ(gInitVol, c.first);
    EXPECT_EQ(KRGetMaxVol(), c.most);
  }
}

TEST(Settings, PlaybackVolumeMovesBothWays) {
  // Starting from 70, a given 50 changes nothing, 30 lowers it to 40 and 100 raises it to the
  // limit of 90. The phone songs take the given number itself, at most 90.
  for (auto [given, play] : {std::pair{30, 40}, {100, 90}, {50, 70}}) {
    WriteSettings("recordplayvol=" + std::to_string(given) + "\n");
    gRecordPlayVol = 70;
    ReadRecordVolumes();
    EXPECT_EQ(gRecordPlayVol, play);
    EXPECT_EQ(gRecordPlayVolMax, play);
    EXPECT_EQ(gnPhoneSongVolome, std::min(given, 90));
  }
}

TEST(Settings, OwnAddressMustBeginItsLine) {
  // MYIP does not begin with the key and is passed over. Blanks within the key and around the
  // value do not count, nor does the case.
  WriteSettings("MYIP=1.1.1.1\n i p = 10.0.0.7 \r\n");
  EXPECT_EQ(GetOwnIP(), 1);
  EXPECT_STREQ(m_szMyIP, "10.0.0.7");
  WriteSettings("IPX\nIP=10.0.0.8\n");  // the first line that begins with the key decides
  EXPECT_EQ(GetOwnIP(), 0);
  WriteSettings("IP=123.123.123.123.123.123\n");
  GetOwnIP();
  // The text is cut to 17 characters, not checked for having four parts.
  EXPECT_STREQ(m_szMyIP, "123.123.123.123.1");
}

TEST(Settings, BootServerStandsBehindTheTwoColons) {
  char path[] = "/tmp/cmdlineXXXXXX";
  close(mkstemp(path));
  std::string address;
  auto ask = [&](const char* text) {
    std::ofstream(path) << text;
    return GetDhcpServerIP(path, address);
  };
  // The address before the two colons is the box's own; the server's ends at the next colon.
  EXPECT_EQ(ask("root=/dev/nfs IP=10.0.0.5::10.0.0.1:255.0.0.0"), 1);
  EXPECT_EQ(address, "10.0.0.1");
  EXPECT_EQ(ask("ip=10.0.0.5"), -1);
  remove(path);
  EXPECT_EQ(GetDhcpServerIP(path, address), -1);
}

}  // namespace
}  // namespace ktv
