// The venue's small files: services, broadcasts, lights, the interface's texts, and the display's pictures.
#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <fstream>

#include "app/service_config.h"
#include "app/skin_texts.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/play_state.h"
#include "osd/status_pictures.h"
#include "widget/texts.h"

namespace ktv {
namespace {

TEST(VenueTexts, OnlyServicesAfterTheLastStartCount) {
  auto services = ParseLocalServices(
      "type_value:7 usable:0\nStart:\ntype_value:8 usable:1\ntype_value:31 usable:0\ntype_value:9");
  ASSERT_EQ(services.size(), 2u);
  EXPECT_EQ(services[0].type, 8);
  EXPECT_EQ(services[0].usable, 1);
  EXPECT_EQ(services[1].type, 31);
  EXPECT_EQ(services[1].usable, 0);
  EXPECT_TRUE(ParseLocalServices("type_value:7 usable:0").empty());
}

TEST(VenueTexts, BroadcastChannels) {
  UseBroadcastList(
      "|RTSP|x|y|Broadcast|大厅|IP:225.0.0.1|Port:5000\r\n|Broadcast|演出|IP:225.0.0.2|Port:5001");
  EXPECT_EQ(gIsRtspBroadcast, 0);
  ASSERT_EQ(gpBroadcast.size(), 2u);
  EXPECT_STREQ(gpBroadcast[0].name, "大厅");
  EXPECT_STREQ(gpBroadcast[1].ip, "225.0.0.2");
  EXPECT_STREQ(gpBroadcast[0].port, "5000");

  strcpy(m_szMyIP, "10.0.0.1");
  UseBroadcastList("|RTSP|a|rtsp://s/1|10.0.0.12|RTSP|b|rtsp://s/2|10.0.0.3,10.0.0.1");
  EXPECT_EQ(gIsRtspBroadcast, 1);
  ASSERT_EQ(gpBroadcast.size(), 1u) << "10.0.0.12 is another room";
  EXPECT_EQ(gpBroadcast[0].url, "rtsp://s/2");

  UseBroadcastList("|Broadcast|" + std::string(100, 'n'));
  EXPECT_EQ(gpBroadcast[0].name, std::string(29, 'n') + "..");
  EXPECT_STREQ(gpBroadcast[0].ip, "");
}

TEST(VenueTexts, LightCodesHaveDefaults) {
  UseLightList("closeroom=120;");
  EXPECT_EQ(gnServiceLightControl[0], 106);
  EXPECT_EQ(gnServiceLightControl[1], 120);
  EXPECT_EQ(gnServiceLightControl[2], 1);
  EXPECT_EQ(gnServiceLightControl[3], 0);
}

TEST(VenueTexts, LinesOfTheTextTableGetTheirNumbers) {
  UseTextTable("零\r\n一\r\n\r\n二\r\n三");
  EXPECT_STREQ(UserText(0), "零");
  EXPECT_STREQ(UserText(1), "一\r\n") << "an empty line starts no text and stays with the one before it";
  EXPECT_STREQ(UserText(2), "二");
  EXPECT_STREQ(UserText(3), "三");
  EXPECT_STREQ(UserText(4), "");

  std::string many = "0";
  for (int n = 1; n <= 400; ++n) many += "\r\n" + std::to_string(n);
  UseTextTable(many);
  EXPECT_STREQ(UserText(357), "357");
  EXPECT_STREQ(UserText(358), "");
  UseTextTable("one\r");
  EXPECT_STREQ(UserText(357), "");
}

TEST(VenueTexts, TheDisplayReadsThePicturesThatTheLoadingSaves) {
  const uint32_t pixels[] = {1, 2, 3, 4, 5, 6};
  char path[] = "/tmp/osdXXXXXX";
  close(mkstemp(path));
  ASSERT_TRUE(SaveOsdBitmap(path, pixels, 2, 3));
  std::ifstream file(path, std::ios::binary);
  std::string bytes(std::istreambuf_iterator<char>(file), {});
  remove(path);
  ASSERT_EQ(bytes.size(), 54 + sizeof pixels);
  uint32_t size[2], read[6];
  memcpy(size, bytes.data() + 18, sizeof size);
  memcpy(read, bytes.data() + 54, sizeof read);
  EXPECT_EQ(size[0], 2u);
  EXPECT_EQ(size[1], 3u);
  EXPECT_EQ(std::vector<uint32_t>(read, read + 6), (std::vector<uint32_t>{5, 6, 3, 4, 1, 2}))
      << "last row first";
  EXPECT_FALSE(SaveOsdBitmap("/nowhere/x.bmp", pixels, 2, 3));
}

}  // namespace
}  // namespace ktv
