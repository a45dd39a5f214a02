// The serial touch panel, with a pseudo-terminal in its place: reports, questions, and the calibration screen
// with a guest who touches the crosses that he sees.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <initializer_list>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "device/box.h"
#include "device/clock.h"
#include "device/krstring.h"
#include "widget/faces.h"
#include "widget/screen.h"
#include "widget/texts.h"
#include "widget/touch_panel.h"

namespace ktv {
namespace {

using Bytes = std::vector<uint8_t>;

// Plays the touch controller at one end of a pseudo-terminal and checks what the driver makes of
// its bytes. SetUp puts the other end at /dev/ttyAMA1, replacing what stood there. The tests then
// send reports or answer questions through `controller`, from a second thread where the driver
// waits for the answer. Smoothing, correction and the calibration files are tested without a line,
// and the last test runs the whole calibration against a simulated guest.
struct Panel : testing::Test {
  void SetUp() override {
    controller = posix_openpt(O_RDWR | O_NOCTTY);
    ASSERT_TRUE(grantpt(controller) == 0 && unlockpt(controller) == 0);
    unlink("/dev/ttyAMA1");
    ASSERT_EQ(symlink(ptsname(controller), "/dev/ttyAMA1"), 0);
    // Held open, so that the line stays while the program opens and closes it.
    line = open("/dev/ttyAMA1", O_RDWR | O_NOCTTY);
    termios raw;
    tcgetattr(line, &raw);
    // A terminal starts out echoing and holding input back until a newline; raw mode lets binary
    // reports through byte for byte.
    cfmakeraw(&raw);
    tcsetattr(line, TCSANOW, &raw);
  }
  void TearDown() override {
    TPClose();
    close(line);
    close(controller);
    unlink("/dev/ttyAMA1");
  }
  void Send(const Bytes& bytes) {
    ASSERT_EQ(write(controller, bytes.data(), bytes.size()), ssize_t(bytes.size()));
  }

  // What a controller gets, up to the given length; fewer bytes when no more come.
  Bytes Receive(std::size_t length) {
    Bytes bytes;
    // The two seconds count afresh for each byte, and reading one at a time leaves what follows
    // for the next call.
    for (pollfd waiting{controller, POLLIN, 0}; bytes.size() < length && poll(&waiting, 1, 2000) > 0;) {
      uint8_t byte;
      if (read(controller, &byte, 1) != 1) break;
      bytes.push_back(byte);
    }
    return bytes;
  }
  int controller = -1, line = -1;
};
using TouchPanel = Panel;
using Calibration = Panel;

// A report of 10 (header 0x55 0x54) or 8 bytes with its checksum.
Bytes Report(int model, int status, int x, int y) {
  const uint8_t x0 = x & 255, x1 = x >> 8, y0 = y & 255, y1 = y >> 8, s = status;
  Bytes bytes =
      model == kMeTouch ? Bytes{0xAA, 0x55, x0, x1, y0, y1, s} : Bytes{0x55, 0x54, s, x0, x1, y0, y1, 0, 0};
  // The sum keeps only its low eight bits. For kGenTouch, status 1 and the point 5,5 it is 0xAA +
  // 0x55 + 0x54 + 1 + 5 + 5 = 0x15E, so 0x5E is sent.
  uint8_t sum = model == kMeTouch ? 0 : 0xAA;
  for (uint8_t byte : bytes) sum += byte;
  bytes.push_back(sum);
  return bytes;
}

Bytes operator+(Bytes a, const Bytes& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

struct Point {
  int state, x, y;
  bool operator==(const Point&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Point& p) {
  return out << p.state << ':' << p.x << ',' << p.y;
}

TEST_F(TouchPanel, ReportsOfEveryController) {
  Bytes wrongSum = Report(kGenTouch, 1, 5, 5);
  wrongSum[9] ^= 1;
  // kOneTouch carries seven bits in each coordinate byte, high part first: 0x0F 0x7F is 15 * 128 +
  // 127 = 2047. Stray bytes and a report with a wrong sum must not cost the good report after
  // them. The last two models come out halved, 10000 as 5000.
  const struct {
    int model;
    Bytes sent;
    std::vector<Point> points;
  } cases[] = {
      {kOneTouch, {0x81, 0x0F, 0x7F, 0x01, 0x00}, {{1, 2047, 128}}},
      {kOneTouch, {0x12, 0x81, 0x0F, 0x7F, 0x01, 0x00, 0x80, 0, 1, 0, 2}, {{1, 2047, 128}, {0, 1, 2}}},
      {kGenTouch,
       Report(kGenTouch, 2, 300, 4000) + Report(kGenTouch, 4, 301, 4001),
       {{1, 300, 4000}, {0, 301, 4001}}},
      {kGenTouch,
       Report(kGenTouch, 1, 3, 4) + Report(kGenTouch, 3, 5, 6),
       {{1, 3, 4}, {1, 5, 6}}},  // no state in it
      {kGenTouch, Bytes{1, 2, 3, 0x55} + Report(kGenTouch, 1, 7, 8), {{1, 7, 8}}},
      {kGenTouch, wrongSum + Report(kGenTouch, 1, 9, 9), {{1, 9, 9}}},
      {kEloTouch, Report(kEloTouch, 1, 10000, 20), {{1, 5000, 10}}},
      {kMeTouch, Bytes{0xAA} + Report(kMeTouch, 1, 60000, 20), {{1, 30000, 10}}},
  };
  for (const auto& one : cases) {
    // Nobody answers in this test, and with 1 as its second argument TPOpen succeeds all the same.
    // A second open before TPClose is refused.
    ASSERT_GE(TPOpen(one.model, 1), 0);
    EXPECT_EQ(TPOpen(one.model, 1), -2);
    std::vector<Point> points;
    Point point{0, 0, 0};
    EXPECT_EQ(TPRead(&point.state, &point.x, &point.y), 0);
    for (uint8_t byte : one.sent) {  // they may come in any pieces
      Send({byte});
      for (int tries = 0; tries < 3; ++tries) {
        if (TPRead(&point.state, &point.x, &point.y)) points.push_back(point);
      }
    }
    for (int i = 0; i < 50 && points.size() < one.points.size(); ++i) {
      if (TPRead(&point.state, &point.x, &point.y)) points.push_back(point);
      SleepMs(1);
    }
    EXPECT_EQ(points, one.points) << "model " << one.model;
    TPClose();
  }
  EXPECT_EQ(TPOpen(6, 1), -3);
}

TEST_F(TouchPanel, MustAnswerBeforeItIsUsed) {
  std::thread panel([this] {
    EXPECT_EQ(Receive(3), (Bytes{0x0A, 1, 'A'}));
    Send({0x33, 0x0A});  // noise, then the answer in two pieces
    SleepMs(20);
    Send({1, 'A'});
  });
  EXPECT_GE(TPOpen(kOneTouch, 0), 0);
  panel.join();
  TPClose();
  EXPECT_EQ(TPOpen(kOneTouch, 0), -1) << "silent";
  int state, x, y;
  EXPECT_EQ(TPRead(&state, &x, &y), 0);
}

TEST_F(TouchPanel, ItsMemoryIsReadWordByWord) {
  const int fd = TOUCHKIT_Open("/dev/ttyAMA1");
  auto answer = [this](std::initializer_list<Bytes> answers) {
    // The thread takes its own vector, because the array behind an initializer_list is gone once
    // the calling statement ends.
    return std::thread([this, answers = std::vector(answers)] {
      for (const Bytes& bytes : answers) {
        EXPECT_EQ(Receive(4), (Bytes{0x0A, 2, 'C', 5}));
        Send(bytes);
      }
    });
  };
  uint16_t word = 0;
  // An answer to an earlier question first, then the long form.
  std::thread panel = answer({{0x0A, 4, 'C', 4, 1, 2}, {0x0A, 5, 'Y', 5, 5, 3, 2}});
  // The first answer is for word 4, so the question must be asked again. The long form carries six
  // bits in each byte, low part first: 5 + 3 * 64 + 2 * 4096 = 8389.
  EXPECT_EQ(_ReadEEPROM(fd, 5, &word), 0);
  EXPECT_EQ(word, 8389);
  panel.join();
  panel = answer({{0x0A, 4, 'C', 5, 0x34, 0x12}});
  EXPECT_EQ(_ReadEEPROM(fd, 5, &word), 0);
  EXPECT_EQ(word, 0x1234);
  panel.join();
  close(fd);
}

TEST_F(TouchPanel, ItsMemoryIsKeptInAFile) {
  char folder[] = "/tmp/touchXXXXXX";
  const std::string path = std::string(mkdtemp(folder)) + "/a.rom";
  uint16_t memory[kCalibrationWords] = {7, 8, 9}, image[kCalibrationWords] = {}, written[kCalibrationWords];
  FixEEPROM(memory);
  CopyEEPROM(written, memory);
  written[0] = 70;
  written[50] = 1;  // the controller's own word
  std::atomic<bool> done = false;
  std::thread panel([&] {
    while (!done) {
      const Bytes head = Receive(3);
      if (head.size() < 3) break;
      // The length byte counts the letter too, so one less remains: a question for a word has
      // length 2 and one byte of data.
      const Bytes data = Receive(head[1] - 1);
      if (head[2] == 'C') {
        const uint16_t word = memory[data[0]];
        Send({0x0A, 4, 'C', data[0], uint8_t(word), uint8_t(word >> 8)});
      } else if (head[2] == 'B') {
        memory[data[0]] = data[1] | data[2] << 8;
        Send({0x0A, 1, 'X'});
      }
    }
  });
  const int fd = TOUCHKIT_Open("/dev/ttyAMA1");
  EXPECT_EQ(CachedReadEEPROM(path.c_str(), fd, image), 0);
  EXPECT_TRUE(std::equal(image, image + 64, memory));
  image[1] = 0;
  EXPECT_EQ(CachedReadEEPROM(path.c_str(), fd, image), 0) << "from the file";
  EXPECT_EQ(image[1], 8);
  // The range reaches past both ends of the memory, and the call must still succeed. Word 0 takes
  // the new value, while word 50 stays as the controller had it.
  EXPECT_EQ(_WriteEEPROM(fd, written, -5, 100), 0);
  done = true;
  uint16_t word;
  // The result is ignored, since the thread may have seen `done` already and left without
  // answering.
  _ReadEEPROM(fd, 0, &word);  // lets the panel's thread look at `done`
  panel.join();
  EXPECT_EQ(memory[0], 70);
  EXPECT_EQ(memory[50], 0);
  close(fd);
  std::filesystem::remove_all(folder);
}

TEST(Smoothing, FollowsWithoutTrembling) {
  const Smoothing smoothing{{1, 1, 1, 1}, 8, 1, 10, 1};
  int x = 100, y = 50;
  OnZTransfer(&x, &y, 1, &smoothing);
  EXPECT_EQ(x, 100);
  x = 108;
  OnZTransfer(&x, &y, 1, &smoothing);
  // (3 * 100 + 108) / 4 = 102: with equal weights, the first point of the stroke counts for the
  // places not yet filled.
  EXPECT_EQ(x, 102);
  for (int i = 0; i < 20; ++i) x = 300, OnZTransfer(&x, &y, 1, &smoothing);
  EXPECT_NEAR(x, 300, 5);
  // Lifting the finger must forget the stroke, otherwise 700 would be pulled back towards 300.
  OnZTransfer(&x, &y, 0, &smoothing);
  x = 700;
  OnZTransfer(&x, &y, 1, &smoothing);
  EXPECT_EQ(x, 700) << "a new stroke";
  EXPECT_EQ(y, 50);
}

// ---- Calibration

Point Corrected(int rawX, int rawY) {
  Point point{};
  TPCorrect(rawX, rawY, &point.x, &point.y);
  return point;
}

TEST(CalibrationMaths, TargetsComeOutAtTheirCrosses) {
  TPSetRange(0, 0, 1280, 720);
  LoadDefaultMapping();
  EXPECT_EQ(Corrected(1424, 1467), (Point{0, 63, 685}));
  EXPECT_EQ(Corrected(260, 438), (Point{0, 1216, 36}));
  EXPECT_EQ(Corrected(1560, 1000).x, 0) << "beside the panel";

  // Controllers of 14 bits, and one whose points lie on a line.
  uint16_t image[kCalibrationWords] = {900, 15400, 15500, 15300, 1000, 800, 15400, 900};
  LoadMappingFromEeprom(image);
  // Here `state` is the number of the cross: odd ones lie on the right, 2 and 3 at the top.
  for (const Point& target : {Point{0, 900, 15400}, {1, 15500, 15300}, {2, 1000, 800}, {3, 15400, 900}}) {
    const Point at = Corrected(target.x, target.y);
    EXPECT_NEAR(at.x, target.state % 2 ? 1216 : 63, 1) << target;
    EXPECT_NEAR(at.y, target.state / 2 ? 36 : 685, 1) << target;
  }
  uint16_t flat[kCalibrationWords] = {1, 1, 2, 2, 3, 3, 4, 4};
  LoadMappingFromEeprom(flat);
  EXPECT_EQ(Corrected(500, 500), (Point{0, 0, 720}));
}

TEST(CalibrationMaths, TheGridIsInterpolated) {
  Correction25 grid{};
  int x = 600, y = 1900;
  Calibration25Pt(&grid, &x, &y);
  EXPECT_EQ(x, 600);
  EXPECT_EQ(y, 1900);
  // All five rows of column 1 get the same shift, so y doesn't matter. Midway to the next column,
  // at 767, half of the 40 is left: 767 - 20 = 747.
  for (int row = 0; row < 5; ++row) grid.x[1 * 5 + row] = 40;  // at 511
  for (auto [at, corrected] : {std::pair{511, 471}, {102, 102}, {767, 747}, {1023, 1023}}) {
    x = at;
    Calibration25Pt(&grid, &x, &y);
    EXPECT_NEAR(x, corrected, 1) << at;
  }
}

TEST(CalibrationMaths, FilesAndTimes) {
  uint16_t image[kCalibrationWords] = {0xFFF0}, read[kCalibrationWords];
  EXPECT_EQ(CheckEEPROM(image), 1);
  FixEEPROM(image);
  EXPECT_EQ(image[63], 0x0045);
  char folder[] = "/tmp/touchXXXXXX";
  const std::string path = std::string(mkdtemp(folder)) + "/a.rom";
  EXPECT_EQ(LoadEEPROM(path.c_str(), read), -1);
  EXPECT_EQ(SaveEEPROM(path.c_str(), image), 0);
  EXPECT_EQ(std::filesystem::file_size(path), 128u);
  EXPECT_EQ(LoadEEPROM(path.c_str(), read), 0);
  EXPECT_TRUE(std::equal(image, image + 64, read));
  image[0] = 1;
  SaveEEPROM(path.c_str(), image);
  // The file is whole but its words no longer fit their checksum, which gives 1; a missing or
  // short file gives -1.
  EXPECT_EQ(LoadEEPROM(path.c_str(), read), 1);
  std::filesystem::resize_file(path, 100);
  EXPECT_EQ(LoadEEPROM(path.c_str(), read), -1);
  EXPECT_EQ(SaveEEPROM((path + "/none").c_str(), image), -1);
  // /dev/full can be opened and fails only on writing, so an error that shows when the data goes
  // out must be reported as well.
  EXPECT_EQ(SaveEEPROM("/dev/full", image), -1);
  std::filesystem::remove_all(folder);
  // Seconds are rounded to the nearest: 13.4 - 10.9 = 2.5 gives 3, and 2.4 gives 2.
  EXPECT_EQ(timelen(10, 900000, 13, 400000), 3);
  EXPECT_EQ(timelen(10, 0, 12, 400000), 2);
}

// Touches each cross as long as it asks for it, a little beside its middle and not quite steadily.
class CalibratingGuest {
 public:
  explicit CalibratingGuest(Panel& panel) : panel_(panel), thread_([this] { Run(); }) {}
  ~CalibratingGuest() {
    // Without this, a calibration that ends early would leave the thread waiting for a cross that
    // never appears, and the join would hang.
    leaving_ = true;
    thread_.join();
  }

  // Crosses go from left to right, the upper pair first; raw y falls as the screen's y grows.
  static Point RawOf(int cross) { return {1, cross % 2 ? 3800 : 250, cross / 2 ? 300 : 3700}; }

 private:
  static uint32_t ColourAt(int cross) {
    // The crosses are drawn on another thread, and volatile makes the waiting loops read the pixel
    // anew each time.
    return *reinterpret_cast<volatile uint32_t*>(PixelsOf(ghDC, cross % 2 ? 1216 : 63, cross / 2 ? 684 : 35));
  }
  void Run() {
    for (int cross = 0; cross < 4; ++cross) {
      // White means that the cross is waiting for a touch; its turning black afterwards means that
      // the touch was accepted.
      while (ColourAt(cross) != 0xFFFFFFFF) {
        if (leaving_) return;
        SleepMs(1);
      }
      const Point raw = RawOf(cross);
      if (cross == 0)
        panel_.Send(Report(kGenTouch, 1, raw.x + 500, raw.y));  // slides: this one doesn't count
      for (int i = 0; i < 300 && ColourAt(cross) != 0xFF000000; ++i) {
        panel_.Send(Report(kGenTouch, 1, raw.x + i % 2, raw.y));
        if (i % 10 == 0) SleepMs(1);
        if (cross == 2 && i == 50) Seen(0, "calibration");
      }
      panel_.Send(Report(kGenTouch, 4, raw.x, raw.y));
    }
  }
  Panel& panel_;
  std::atomic<bool> leaving_ = false;
  // Declared last, because members are initialised in this order and Run uses the other two at
  // once.
  std::thread thread_;
};

struct SkinTexts {
  SkinTexts() {
    gczInfo[152] = strdup("触摸屏还没有校准。");
    gczInfo[153] = strdup("请依次按住屏幕上的十字中心。");
    gczInfo[154] = strdup("好，请按下一个十字。");
    gczInfo[155] = strdup("校准完成。");
  }
  ~SkinTexts() {
    for (int n = 152; n <= 155; ++n) std::free(std::exchange(gczInfo[n], nullptr));
  }
};

TEST_F(Calibration, FourCrossesAreTouchedAndKept) {
  SkinTexts texts;
  std::filesystem::remove("/etc/touchpanel.rom");
  TPSetRange(0, 0, 1280, 720);
  ASSERT_GE(TPOpen(kGenTouch, 1), 0);
  // Clears any white left on the screen, which the guest would take for a cross.
  SetBrushColor(ghDC, 0xFF000000);
  FillBox(ghDC, 0, 0, 1280, 720);
  {
    CalibratingGuest guest(*this);
    ASSERT_EQ(TPPrepareMapping(nullptr), 1);
  }
  const Point places[] = {{0, 63, 36}, {0, 1216, 36}, {0, 63, 685}, {0, 1216, 685}};
  auto expectCalibrated = [&] {
    for (int cross = 0; cross < 4; ++cross) {
      const Point raw = CalibratingGuest::RawOf(cross), at = Corrected(raw.x, raw.y);
      EXPECT_NEAR(at.x, places[cross].x, 1);
      EXPECT_NEAR(at.y, places[cross].y, 1);
    }
  };
  expectCalibrated();

  // The next start keeps the file, unless somebody holds the panel.
  LoadDefaultMapping();
  // The default mapping has just replaced the calibrated one, so correct points afterwards show
  // that the file was read. No guest is there to touch anything, hence the 0 below.
  gNotCheckPanel = 1;
  EXPECT_EQ(TPPrepareMapping(nullptr), 0);
  gNotCheckPanel = 0;
  expectCalibrated();
  std::filesystem::remove("/etc/touchpanel.rom");
}

}  // namespace
}  // namespace ktv
