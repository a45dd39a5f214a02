// The cursor: its file, what it covers, and drawing beside it.
#include "widget/cursor.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "widget/input.h"
#include "widget/screen.h"

namespace ktv {
namespace {

// An arrow, white with a red edge, its tip at the hot spot (2, 3).
std::string CursorFile(int bits = 4) {
  // 22 bytes of directory, 40 of bitmap header and four for each colour: 22 + 40 + 64 = 126 for 4
  // bits. The palette stays zero, yet red and white are expected on the screen, so the loader
  // can't be taking its colours from there.
  std::string file(22 + 40 + (4 << bits), '\0');
  file[2] = 2;
  file[4] = 1;
  file[6] = file[7] = 32;
  file[10] = 2;
  file[12] = 3;
  file[18] = 22;
  file[22 + 12] = 1;
  file[22 + 14] = static_cast<char>(bits);
  // 32 x 32 pixels take 128 bytes per bit of depth, and the one-bit mask another 128. For 4 bits
  // that is 640 or 0x280, stored low byte first.
  const int size = 128 * bits + 128;
  file[22 + 20] = static_cast<char>(size);
  file[22 + 21] = static_cast<char>(size >> 8);
  std::string rows(128 * bits, '\0');
  for (int y = 3; y < 27 && bits == 4; ++y) {
    for (int x = 2; x <= 2 + (y - 3) * 2 / 3; ++x) {
      const bool edge = x == 2 || x == 2 + (y - 3) * 2 / 3 || y == 26;
      // Rows are stored from the bottom up, 16 bytes each, with two pixels to a byte and the even
      // x in the upper half.
      rows[(31 - y) * 16 + x / 2] |= static_cast<char>((edge ? 9 : 15) << (x % 2 ? 0 : 4));
    }
  }
  return file + rows + std::string(128, '\0');
}

struct Files : testing::Test {
  void SetUp() override {
    // An array, not a pointer to a literal, because mkdtemp writes the chosen name into it.
    char name[] = "/tmp/cursorXXXXXX";
    folder_ = mkdtemp(name);
    InitNativeInput(&input_, "", "PS2");
    cur_input = &input_;
  }
  void TearDown() override {
    SetCursorEx(nullptr, 1);
    cur_input = nullptr;
    std::filesystem::remove_all(folder_);
  }
  std::unique_ptr<CursorRecord> Load(const std::string& content) {
    const std::string path = folder_ + "/a.cur";
    // The temporary stream is closed at the end of this statement, so the content is on disk
    // before the loader opens the file.
    std::ofstream(path, std::ios::binary) << content;
    return std::unique_ptr<CursorRecord>(KM_LoadCursorFromFile(path.c_str()));
  }
  std::string folder_;
  KMInput input_;
};
using Cursor = Files;
using CursorThreads = Files;

TEST_F(Cursor, FilesThatAreNone) {
  // Changes one byte of a good file, so that each refusal has a single cause.
  auto with = [](std::size_t at, char value) {
    std::string file = CursorFile();
    file[at] = value;
    return file;
  };
  EXPECT_FALSE(Load(with(2, 1))) << "an icon";
  EXPECT_FALSE(Load(with(6, 48)));
  EXPECT_FALSE(Load(with(22 + 12, 2)));
  EXPECT_FALSE(Load(with(22 + 14, 8)));
  // Turns the size 0x280 into 0x180, 384 bytes where the pixels and mask need 640.
  EXPECT_FALSE(Load(with(22 + 21, 1))) << "too small for its pixels";
  EXPECT_FALSE(Load(with(22 + 22, 1))) << "larger than the file";
  EXPECT_FALSE(Load(with(21, 0x70))) << "begins behind the file";
  EXPECT_FALSE(Load(CursorFile().substr(0, 400)));
  EXPECT_FALSE(Load(""));
  EXPECT_FALSE(KM_LoadCursorFromFile("/nowhere/a.cur"));
  EXPECT_TRUE(Load(CursorFile(1)));
}

TEST_F(Cursor, MovesOverADrawing) {
  // Eight columns of 160 fill the 1280 pixels, each in its own colour, so a background put back in
  // another column would show.
  for (int i = 0; i < 8; ++i) {
    SetBrushColor(ghDC, 0xFF000000 | (i * 30) << 8 | (255 - i * 30));
    FillBox(ghDC, i * 160, 0, i * 160 + 160, 720);
  }
  const Seen before(0);
  auto cursor = Load(CursorFile());
  ASSERT_TRUE(cursor);
  EXPECT_EQ(cursor->xhotspot, 2);
  SetCursorPos(400, 300);
  EXPECT_EQ(SetCursorEx(cursor.get(), 1), nullptr);
  const Seen shown(0, "cursor");
  EXPECT_EQ(shown.At(400, 300), 0xFFFF0000u) << "the tip lies at the mouse";
  // The hot spot (2, 3) puts the picture's corner at (398, 297), so this is its pixel (6, 18). In
  // that row the arrow reaches from 2 to 12, and 6 lies inside the red edge.
  EXPECT_EQ(shown.At(404, 315), 0xFFFFFFFFu);
  EXPECT_EQ(shown.At(425, 301), before.At(425, 301)) << "black is transparent";

  int x, y, buttons;
  // Returns 0 while the mouse rests, and 1 after it has moved and the cursor was drawn anew.
  EXPECT_EQ(RefreshCursor(&x, &y, &buttons), 0);
  usbeventmouse_update(2000, 2000, 0, 0);  // into the corner, partly off the panel
  EXPECT_EQ(RefreshCursor(&x, &y, &buttons), 1);
  EXPECT_EQ(Seen(0).At(400, 300), before.At(400, 300));
  EXPECT_EQ(Seen(0).At(x, y), 0xFFFF0000u);

  // The calls count as they do in Win32: hiding goes from 0 to -1, and showing goes back to 0,
  // where the cursor is visible again.
  EXPECT_EQ(ShowCursor(0), -1);
  EXPECT_EQ(Seen(0).pixels, before.pixels);
  EXPECT_EQ(ShowCursor(1), 0);
  EXPECT_EQ(Seen(0).At(x, y), 0xFFFF0000u);
  SetCursorEx(nullptr, 1);
  EXPECT_EQ(Seen(0).pixels, before.pixels);
}

TEST_F(CursorThreads, TheMouseMovesWhileOthersDraw) {
  auto cursor = Load(CursorFile());
  SetCursorEx(cursor.get(), 1);
  std::atomic<bool> done = false;
  std::thread drawer([&] {
    MemoryDC part(CreateCompatibleDCEx(nullptr, 64, 64));
    while (!done) BitBltDirect(ghDC, 100, 100, 64, 64, part.get(), 0, 0);
  });
  std::thread shower([&] {
    while (!done) {
      ShowCursor(0);
      ShowCursor(1);
    }
  });
  for (int i = 0; i < 500; ++i) {
    int x, y, buttons;
    // Steps of -20 and +30 take turns, so the cursor jumps to and fro across the other thread's
    // drawing while it drifts to the right.
    usbeventmouse_update(i % 2 ? 30 : -20, 1, 1, 0);
    RefreshCursor(&x, &y, &buttons);
    KRPoint point;
    GetCursorPos(&point);
    // Only this thread moves the mouse, so the refreshed position and the queried one have to
    // agree whatever the others draw.
    ASSERT_EQ(point.x, x);
  }
  done = true;
  drawer.join();
  shower.join();
}

}  // namespace
}  // namespace ktv
