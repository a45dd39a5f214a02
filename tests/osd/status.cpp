// Badges for what the guests' keys do, and pictures of the box's disk.
#include "osd/status.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "device/event.h"
#include "ktv/engine/engine.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "osd/drawing.h"
#include "osd/plane.h"
#include "osd/status_pictures.h"
#include "widget/screens.h"

namespace ktv {
namespace {

// Presses the guests' keys against a test plane and waits for the status threads to redraw, then
// compares what the badge area shows; further down, bitmaps go through the painters onto paper or
// a surface. The badge tests share the global info, so they clear OSDType and make sure OSDEvent
// exists before StartStatusThreads. A redraw is recognised by a change in the drawings count of
// the status node. BadgePixels composes the OSD before it reads the plane, so that two badges can
// be compared as plain lists of pixels.
std::vector<uint32_t> BadgePixels(Plane& plane) {
  ComposeOsd();
  std::vector<uint32_t> pixels;
  for (int y = 0; y < FILLRECT2BOTTOM; ++y) {
    for (int x = 0; x < FILLRECT2RIGHT; ++x) pixels.push_back(plane.At(FILLRECT2LEFT + x, FILLRECT2TOP + y));
  }
  return pixels;
}

TEST(Badges, ShowWhatWasDoneLastAndThenWhatStays) {
  for (int lines : {720, 480}) {
    Plane plane(lines);
    if (!info.OSDEvent) info.OSDEvent = CreateEvent();
    info.OSDType = 0;
    info.VideoStatus = 1;
    info.CurrentVolume = 12;
    StartStatusThreads();
    auto name = [&](const char* what) { return std::string(what) + std::to_string(lines); };
    // The count is taken before the key is pressed. A badge is already up at this point, so
    // IsShown alone would be true at once and prove nothing about the new key.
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
    // The volume's bit goes away once it has been dealt with, while the bit for the sound being
    // off stays, which is what lets that badge return later.
    EXPECT_TRUE(plane.Until([] { return !(info.OSDType & OSDTYPE_SHOWVOL); })) << "free for the next step";
    EXPECT_TRUE(info.OSDType & OSDTYPE_SHOWMUTE);
    gnMaxMic = 20;
    info.MicVolume = 6;
    ASSERT_TRUE(shows("microphone", [] { KR_InCreaseMicVolume(0); }));
    // Two presses starting from 6 must leave different pictures, so the badge has to follow the
    // level and not merely say that the microphone was changed.
    const auto seven = BadgePixels(plane);
    ASSERT_TRUE(shows("microphone", [] { KR_InCreaseMicVolume(0); }));
    EXPECT_FALSE(BadgePixels(plane) == seven);
    info.YinDiao = -2;
    ASSERT_TRUE(shows("key", [] { ChangeBadges(OSDTYPE_SHOWYINDIAO, 0); }));
    // The slow part, which waits for badges to run out, is done for one mode only.
    if (lines != 720) continue;
    // Its three seconds end: the sound is still off.
    const int drawn = gOsdNode[OSDNODE_STATUS].drawings;
    // A new drawing while the node stays visible means that another badge took over from the
    // key's. Only when the sound is on again may the node disappear.
    EXPECT_TRUE(plane.Until([&] { return gOsdNode[OSDNODE_STATUS].drawings != drawn; }, nullptr, 5000));
    EXPECT_TRUE(IsShown(OSDNODE_STATUS));
    PovVideoShowMute(0);
    EXPECT_TRUE(plane.Until([] { return info.OSDType == 0 && !IsShown(OSDNODE_STATUS); }, nullptr, 5000));
  }
}

TEST(Badges, AKeyShiftHasItsSignOnTheBoxsOwnPicture) {
  Plane plane;
  VOLOSDPOSDIG = 1197, VOLOSDPOSDIG1 = 1222, VOLOSDPOSDIGY = VOLOSDPOSDIG1Y = 45;
  const std::string path = std::string(kOsdFolder) + "yindiao.bmp";
  std::filesystem::create_directories(kOsdFolder);
  // A plain red square of 10 by 10 serves as the box's own picture. It must be in the folder
  // before the badge is asked for, and is removed again at the end.
  ASSERT_TRUE(SaveOsdBitmap(path, std::vector<uint32_t>(100, 0xFFFF0000).data(), 10, 10));
  if (!info.OSDEvent) info.OSDEvent = CreateEvent();
  info.OSDType = 0;
  StartStatusThreads();
  auto badgeOf = [&](int shift) {
    const int drawn = gOsdNode[OSDNODE_STATUS].drawings;
    info.YinDiao = shift;
    ChangeBadges(OSDTYPE_SHOWYINDIAO, 0);
    // Waiting for OSDType to become 0 as well makes sure the request has been used up before the
    // pixels are read, while the badge itself is still on the screen.
    EXPECT_TRUE(plane.Until([&] {
      return IsShown(OSDNODE_STATUS) && gOsdNode[OSDNODE_STATUS].drawings != drawn && !info.OSDType;
    }));
    return BadgePixels(plane);
  };
  // The shifts -2 and 2 have the same digit, so only the sign can make the pictures differ. The
  // compiler may call either side first; that does not matter, as badgeOf sets its own shift and
  // takes its own count.
  EXPECT_FALSE(badgeOf(-2) == badgeOf(2));
  std::filesystem::remove(path);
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
  // The track must wait its turn: nothing new is drawn for one second, and then its badge has to
  // come within the two seconds after that. Both waits compare with the count taken while the next
  // song was showing.
  EXPECT_FALSE(plane.Until([&] { return gOsdNode[OSDNODE_STATUS].drawings != next; }, nullptr, 1000));
  EXPECT_TRUE(plane.Until([&] { return gOsdNode[OSDNODE_STATUS].drawings != next; }, nullptr, 2000));
  EXPECT_TRUE(info.OSDType & OSDTYPE_SHOWBANCHANG);
  // The track's bit is still set here, so it is cleared by hand.
  info.OSDType = 0;
}

TEST(Badges, AnEffectThatStaysComesBackBehindTheOthers) {
  Plane plane;
  if (!info.OSDEvent) info.OSDEvent = CreateEvent();
  info.OSDType = 0;
  gnKtvYinXiaoKeepShowingFlag = 1;
  StartStatusThreads();
  // The count is read first and the key pressed after it, so a quick redraw is not missed. Without
  // a key the call only waits for a redraw that comes by itself, as when a badge runs out.
  auto shows = [&](int milliseconds, void (*after)() = [] {}) {
    const int drawn = gOsdNode[OSDNODE_STATUS].drawings;
    after();
    return plane.Until([&] { return gOsdNode[OSDNODE_STATUS].drawings != drawn; }, nullptr, milliseconds);
  };
  PovShowYinXiao(2);
  ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_STATUS); }));
  const auto effect = BadgePixels(plane);
  info.CurrentVolume = 12;
  ASSERT_TRUE(shows(1000, PovVideoShowVol));
  EXPECT_FALSE(BadgePixels(plane) == effect);
  // No key is pressed here: the volume runs out and the effect has to return with exactly the
  // pixels it had before.
  ASSERT_TRUE(shows(5000));
  EXPECT_TRUE(BadgePixels(plane) == effect);
  EXPECT_FALSE(shows(4000)) << "it stays";
  // The pause replaces the effect within a second, and the effect must not push it away again in
  // the four seconds that follow.
  ASSERT_TRUE(shows(1000, [] { PovVideoShowPause(1); }));
  EXPECT_FALSE(shows(4000)) << "what stands still is told first";
  gnKtvYinXiaoKeepShowingFlag = 0;
  info.OSDType = 0;
}

// A temporary file that lives as long as the object. mkstemp writes the final name over the six X
// in path_, so that has to be a writable array, and the destructor removes the file under that
// name.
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
  // The picture is 100 by 50. Mode 720 makes it one and a half times as large, 150 by 75, and
  // moves the left edge from 200 to 150; mode 1080 doubles it to 200 by 100 and leaves the corner
  // where it was.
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
  // Only the header's size, the width and the height are filled in, at bytes 14, 18 and 22; the
  // rest of the 54 bytes stays zero.
  auto header = [](uint32_t size, int32_t width, int32_t height) {
    std::string bytes(54, '\0');
    memcpy(&bytes[14], &size, 4), memcpy(&bytes[18], &width, 4), memcpy(&bytes[22], &height, 4);
    return bytes;
  };
  struct Case {
    std::string bytes;
    int result;
  };
  // A header size of 12 has its own result, -2, even with a pixel behind it. Ten by ten pixels at
  // four bytes need 400 bytes, so 300 are too few, while four bytes are enough for a single pixel.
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

TEST(StatusPictures, ComeFromMemoryInTheirSizesOnly) {
  auto bytes = [](const std::string& file) {
    return std::span(reinterpret_cast<const uint8_t*>(file.data()), file.size());
  };
  // The test surface stands in for the TV's window until the last line swaps the old handle back
  // and destroys this one. corner points into its memory and is valid only until then.
  const int32_t tv = std::exchange(ghTVWindowSurface, KM_CreateSurface(200, 100));
  KMSurfaceMemory seen = {};
  KM_GetSurfaceMemory(ghTVWindowSurface, &seen);
  const uint32_t* corner = static_cast<uint32_t*>(seen.address);
  const std::string red = Bitmap(92, 80, "\0\0\xFF"), blue = Bitmap(100, 80, "\xFF\0\0");
  EXPECT_EQ(ShowMemBMP1(nullptr, 0, 0, bytes(red)), 1);
  // ShowMemBMP1 takes the width of 92 and refuses 100, and ShowMemBMP2 takes 100. The corner keeps
  // its former colour after a refusal, so nothing may be drawn before the checks are through.
  EXPECT_EQ(ShowMemBMP1(nullptr, 0, 0, bytes(blue)), 0);
  EXPECT_EQ(*corner, 0xFFFF0000);
  EXPECT_EQ(ShowMemBMP2(nullptr, 0, 0, bytes(blue), 0), 1);
  EXPECT_EQ(ShowMemBMP2(nullptr, 0, 0, bytes(red).first(500), 0), 0);
  EXPECT_EQ(*corner, 0xFF0000FF);

  // The old head, with a palette of two colours
  const char head[] = "BM\0\0\0\0\0\0\0\0\x20\0\0\0\x0C\0\0\0\x5C\0\x50\0\1\0\x08\0\0\0\0\0\xFF\0";
  // The head is 26 bytes and the palette 6, which makes the 0x20 given as the start of the pixels.
  // Leaving out the literal's closing zero keeps that true. Index 1 is the second colour, green,
  // and rows of 92 bytes need no padding.
  const std::string green = std::string(head, sizeof head - 1) + std::string(92 * 80, 1);
  EXPECT_EQ(ShowMemBMP1(nullptr, 0, 0, bytes(green)), 1);
  gKtv.mEmergency = 1;
  // During an emergency even a picture of the right size is refused, and the green stays.
  EXPECT_EQ(ShowMemBMP1(nullptr, 0, 0, bytes(red)), 0);
  gKtv.mEmergency = 0;
  EXPECT_EQ(*corner, 0xFF00FF00);
  KM_DestorySurface(std::exchange(ghTVWindowSurface, tv));
}

}  // namespace
}  // namespace ktv
