// From the bytes of a button panel to its keys.
#include "app/room/serial_panel.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "ktv/devices/RoomSerialTable.h"
#include "ktv/player/playback.h"

namespace ktv {
namespace {

using namespace std::string_literals;

TEST(FramedPanel, GivesAKeyForEachKnownFrame) {
  struct Case {
    std::string bytes;
    bool isMuted;
    std::vector<int> codes;
  };
  // A frame runs from "#!" to "*", and bytes outside it are skipped. An empty frame and one
  // holding a zero byte give no key. 0xE0 gives key 13 only while the sound is on, 0xE1 only while
  // it is muted.
  const Case cases[] = {
      {"#!w*", false, {1}},
      {"noise#!R*#!x*", false, {2, 40}},
      {"#!*#!\0*"s, false, {}},
      {"#!\xE0*#!\xE0*#!\xE1*", false, {13, 13}},
      {"#!\xE0*#!\xE0*#!\xE1*", true, {13}},
      {"#" + std::string(1000, 'a') + "#!w*", false, {1}},  // a frame without an end is dropped
  };
  for (const Case& c : cases) {
    // Key 13 is not carried out here, so the state stays the same for the whole row and a repeated
    // 0xE0 gives 13 twice.
    info.Mute = c.isMuted;
    FrameReader reader;
    std::vector<int> codes;
    for (char byte : c.bytes) {
      if (const int code = reader.GetRecvSeriaCmd(uint8_t(byte))) codes.push_back(code);
    }
    EXPECT_EQ(codes, c.codes) << c.bytes.substr(0, 20);
  }
  info.Mute = 0;
}

TEST(UplinkPanel, HasItsKeysBytesWithinTheTimeFromTheFirst) {
  UseSerialTable(ParseSerialTable("up.next=abCD,2\nup.long=010203,08\nByteTimeOut=0300\n"));
  UplinkReader reader;
  EXPECT_EQ(reader.ParseSerialKey(0xAB, 1000), 0);
  EXPECT_EQ(reader.ParseSerialKey(0xCD, 1250), 2);
  // The time counts from the first byte: 300 after it still gives key 8, 301 gives none, although
  // the second byte came only 101 before.
  for (int64_t late : {0, 1}) {
    const int64_t start = 2000 + late * 1000;
    reader.ParseSerialKey(1, start);
    reader.ParseSerialKey(2, start + 200);
    EXPECT_EQ(reader.ParseSerialKey(3, start + 300 + late), late ? 0 : 8);
  }
  UseSerialTable({});
}

}  // namespace
}  // namespace ktv
