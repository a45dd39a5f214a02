// Badges for what the guests' keys do, and pictures of the box's disk.
#include "osd/status.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "device/event.h"
#include "ktv/engine/engine.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "osd/drawing.h"
#include "osd/plane.h"
#include "osd/status_pictures.h"

namespace ktv {
namespace {

TEST(Badges, ShowWhatWasDoneLastAndThenWhatStays) {
  for (int lines : {720, 480}) {
    Plane plane(lines);
    if (!info.OSDEvent) info.OSDEvent = CreateEvent();
    info.OSDType = 0;
    info.VideoStatus = 1;
    info.CurrentVolume = 12;
    StartStatusThreads();
    auto name = [&](const char* what) { return std::string(what) + std::to_string(lines); };
    auto shows = [&](const char* what, auto key) {
      const int drawn = gOsdNode[OSDNODE_STATUS].drawings;
      key();
      return plane.Until(
          [&] { return IsShown(OSDNODE_STATUS) && gOsdNode[OSDNODE_STATUS].drawings != drawn; },
          name(what).c_str());
    };
    PovVideoShowMute(1);
    ASSERT_TRUE(plane.Until([&] { return IsShown(OSDNODE_STATUS); }, name("mute").c_str()));
    ASSERT_TRUE(shows("volume", PovVideoShowVol));
    EXPECT_TRUE(plane.Until([] { return !(info.OSDType & OSDTYPE_SHOWVOL); })) << "free for the next step";
    EXPECT_TRUE(info.OSDType & OSDTYPE_SHOWMUTE);
    gnCurrentMicVolume = 7;
    ASSERT_TRUE(shows("microphone", [] { ChangeBadges(OSDTYPE_SHOWMIC1, 0); }));
    info.YinDiao = -2;
    ASSERT_TRUE(shows("key", [] { ChangeBadges(OSDTYPE_SHOWYINDIAO, 0); }));
    if (lines != 720) continue;
    // Its three seconds end: the sound is still off.
    const int drawn = gOsdNode[OSDNODE_STATUS].drawings;
    EXPECT_TRUE(plane.Until([&] { return gOsdNode[OSDNODE_STATUS].drawings != drawn; }, nullptr, 5000));
    EXPECT_TRUE(IsShown(OSDNODE_STATUS));
    PovVideoShowMute(0);
    EXPECT_TRUE(plane.Until([] { return info.OSDType == 0 && !IsShown(OSDNODE_STATUS); }, nullptr, 5000));
  }
}

TEST(Badges, TellOfTheNextSongBeforeItsTrack) {
  Plane plane;
  if (!info.OSDEvent) info.OSDEvent = CreateEvent();
  info.OSDType = 0;
  StartStatusThreads();
  KR_OsdShowNext();
  ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_STATUS); }));
  const int next = gOsdNode[OSDNODE_STATUS].drawings;
  PovVideoShowAudio(0);
  EXPECT_FALSE(plane.Until([&] { return gOsdNode[OSDNODE_STATUS].drawings != next; }, nullptr, 1000));
  EXPECT_TRUE(plane.Until([&] { return gOsdNode[OSDNODE_STATUS].drawings != next; }, nullptr, 2000));
  EXPECT_TRUE(info.OSDType & OSDTYPE_SHOWBANCHANG);
  info.OSDType = 0;
}

class PictureFile {
 public:
  explicit PictureFile(const std::string& bytes) {
    close(mkstemp(path_));
    std::ofstream(path_, std::ios::binary) << bytes;
  }
  ~PictureFile() { unlink(path_); }
  const char* Path() const { return path_; }

 private:
  char path_[20] = "/tmp/badgeXXXXXX";
};

TEST(StatusPictures, ScaleWithTheTvsMode) {
  Plane plane;
  PictureFile file("");
  std::vector<uint32_t> pixels(100 * 50, 0xFFFF0000);
  ASSERT_TRUE(SaveOsdBitmap(file.Path(), pixels.data(), 100, 50));
  struct Case {
    int mode;
    KRRect drawn;
  };
  for (const Case& c :
       {Case{0, {200, 30, 300, 80}}, {720, {150, 30, 300, 105}}, {1080, {200, 30, 400, 130}}}) {
    gHDMI = c.mode;
    Paper paper(600, 300);
    EXPECT_EQ(ShowBMPFile(paper.dc.get(), 200, 30, file.Path()), 0);
    KRRect ink = paper.Ink();
    EXPECT_EQ(std::tie(ink.left, ink.top, ink.right, ink.bottom),
              std::tie(c.drawn.left, c.drawn.top, c.drawn.right, c.drawn.bottom))
        << c.mode;
  }
}

TEST(StatusPictures, RefuseFilesThatHoldLessThanTheySay) {
  auto header = [](uint32_t size, int32_t width, int32_t height) {
    std::string bytes(54, '\0');
    memcpy(&bytes[14], &size, 4), memcpy(&bytes[18], &width, 4), memcpy(&bytes[22], &height, 4);
    return bytes;
  };
  struct Case {
    std::string bytes;
    int result;
  };
  const Case cases[] = {{"", -1},
                        {header(12, 1, 1) + "1234", -2},
                        {header(40, 10, 10) + std::string(300, 'x'), -1},  // 24-bit pixels
                        {header(40, 0x40000001, 4) + "1234", -1},          // the size wraps around
                        {header(40, -1, 5), -1},
                        {header(40, 1, 1) + "1234", 0}};
  Paper paper(100, 100);
  for (const Case& c : cases) {
    PictureFile file(c.bytes);
    EXPECT_EQ(ShowBMPFile(paper.dc.get(), 50, 0, file.Path()), c.result);
  }
  EXPECT_EQ(ShowBMPFile(paper.dc.get(), 0, 0, "/nowhere"), -1);
}

}  // namespace
}  // namespace ktv
