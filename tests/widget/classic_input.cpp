// Classic devices over their lines: packets of mice, scan codes of the bridge, the remote.
#include "widget/classic_input.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <pty.h>
#include <sys/stat.h>
#include <unistd.h>

#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "device/clock.h"
#include "device/worker.h"
#include "widget/input.h"
#include "widget/messages.h"

namespace ktv {
namespace {

using namespace std::literals;

// Plays the hardware's side of serial input over pseudo terminals and checks what the input code
// makes of the bytes. A test writes to one end of a line, while the input code reads the other
// through the descriptors in ps2_fd and usb_fd or by opening the line's name. The plain tests then
// poll by hand; the threaded ones run an event loop in a worker and collect messages from the
// shared queue. The fixture must have set up the queue, the input and the descriptor before any
// byte is interpreted.
struct Line {  // a serial line: the device at one end, the driver at the other
  int device = -1, driver = -1;
  std::string name;
  Line() {
    char path[64];
    termios raw{};
    // Raw mode passes bytes through unchanged; otherwise the terminal would echo them or translate
    // control characters inside packets.
    cfmakeraw(&raw);
    if (openpty(&device, &driver, path, &raw, nullptr) == 0) name = path;
  }
  ~Line() {
    close(device);
    close(driver);
  }
  void Send(std::string_view bytes) {
    ASSERT_EQ(write(device, bytes.data(), bytes.size()), static_cast<ssize_t>(bytes.size()));
  }
};

struct ClassicInput : testing::Test {
  void SetUp() override {
    KM_InitMsgQueue(&km_mg_msgs, 160);
    InitNativeInput(&input, "", "PS2");
    cur_input = &input;
    keyboard_resume();
    // The descriptor is only lent: line keeps ownership and closes it when the fixture is
    // destroyed, after TearDown has reset the global to -1.
    ps2_fd = line.driver;
    InputDev = kBridgeKeyboard;
  }
  void TearDown() override {
    KM_DestroyMsgQueue(&km_mg_msgs);
    TermNativeInput();
    cur_input = nullptr;
    ps2_fd = usb_fd = -1;
  }
  KMInput input;
  Line line;
};
using ClassicInputThreads = ClassicInput;

TEST_F(ClassicInput, ScanCodesMarkKeys) {
  const struct {
    // These literals become views by way of strlen, which works because they hold no zero byte;
    // packets with zeros need the sv suffix.
    std::string_view bytes;
    int key;
    bool down;
  } cases[] = {
      {"\xF1\x1C", 0x1C, true},
      {"\xF0\x1C", 0x1C, false},
      {"\xFA\xE0\x75", 0x75, true},  // arrow up
      {"\xE0\xF0\x75", 0x75, false},
      {"\xE0\x12\xE0\x7C", 0x7C, true},  // print
      {"\xE0\xF0\x7C\xE0\xF0\x12", 0x7C, false},
      {"\xE1\x14\x77\xE1\xF0\x14\xF0\x77", 0x14, true},  // pause
  };
  for (const auto& one : cases) {
    line.Send(one.bytes);
    int news = wait_event(0, 0);
    // A leading F0 uses up one wait_event call with no event, and the key after it needs a second.
    // With E0 in front, one call covers the whole sequence.
    if (one.bytes[0] == '\xF0') {
      EXPECT_EQ(news, 0) << "a release is told with its key";
      news = wait_event(0, 0);
    }
    EXPECT_EQ(news, kFromKeyboard) << one.key;
    EXPECT_EQ(keyboard_getstate()[one.key], one.down) << one.key;
  }
  EXPECT_EQ(wait_event(0, 0), 0) << "nothing is left of the last key";
}

TEST_F(ClassicInput, MousePacketsMoveThePointer) {
  const struct {
    std::string_view packet;
    int x, y, buttons;
  } cases[] = {
      {"\x18\xF0\x10"sv, 484, 284, 0},
      {"\x28\x05\xF0"sv, 505, 316, 0},
      {"\x09\x00\x00"sv, 500, 300, kLeftButton},
      {"\x0A\x96\x00"sv, 700, 300, kRightButton},  // 150: 50 above the threshold count twice
  };
  // Factor 2 above threshold 100: a step of 150 becomes 100 + 50 * 2 = 200, which takes x from 500
  // to 700.
  gMouseAcceleration = {2, 100};
  for (const auto& one : cases) {
    mouse_setposition(500, 300);
    // EF marks the bytes after it as the mouse's on the shared line. Building a std::string from
    // the view keeps the packet's zeros.
    line.Send("\xEF" + std::string(one.packet));
    ASSERT_EQ(wait_event(0, 0), kFromMouse);
    ASSERT_EQ(mouse_update(), 1);
    int x, y;
    mouse_getxy(&x, &y);
    EXPECT_EQ(x, one.x);
    EXPECT_EQ(y, one.y);
    EXPECT_EQ(mouse_getbutton(), one.buttons);
  }
}

TEST_F(ClassicInput, AMouseShowsItsPacketSizeAndFindsItsStep) {
  Line mouse;
  ASSERT_GE(mousedev_PS2.open(mouse.name.c_str()), 0);
  char commands[3];
  ASSERT_EQ(read(mouse.device, commands, 3), 3);
  EXPECT_EQ(std::string(commands, 3), "\xF6\xE6\xF4");
  int dx, dy, buttons;
  // The lone 01 costs one read with -1. Then 08 05 00 gives dx 5 and 08 02 00 gives dx 2.
  mouse.Send("\x01\x08\x05\x00\x08\x02\x00"sv);  // begins in the middle of a packet
  EXPECT_EQ(mousedev_PS2.read(&dx, &dy, &buttons), -1);
  EXPECT_EQ(mousedev_PS2.read(&dx, &dy, &buttons), 1);
  EXPECT_EQ(dx, 5);
  EXPECT_EQ(mousedev_PS2.read(&dx, &dy, &buttons), 1) << "three bytes from here on";
  EXPECT_EQ(dx, 2);
  mouse_suspend();
  EXPECT_EQ(mousedev_PS2.read(&dx, &dy, &buttons), -1);

  ASSERT_GE(mousedev_PS2.open(mouse.name.c_str()), 0);
  ASSERT_EQ(read(mouse.device, commands, 3), 3);
  // Four-byte packets this time, so the size found before must not outlive the new open. The last
  // byte is the wheel: FF is reported as 16 and 01 as 8 in buttons.
  mouse.Send("\x08\x00\x00\x00\x08\x00\x00\xFF\x08\x00\x00\x01"sv);
  for (int wheel : {0, 16, 8}) {
    EXPECT_EQ(mousedev_PS2.read(&dx, &dy, &buttons), 1);
    EXPECT_EQ(buttons, wheel);
  }
  mousedev_PS2.close();
}

// Polls the queue until count messages have come or 30 seconds are over, so the result may be
// shorter. It may also be longer, since the inner loop empties the queue each time.
std::vector<KMMsg> TakeWithin(size_t count) {
  std::vector<KMMsg> taken;
  for (int64_t end = MonotonicMs() + 30000; taken.size() < count && MonotonicMs() < end; SleepMs(2)) {
    for (KMMsg msg; KM_PeekMessage(&msg, nullptr);) taken.push_back(msg);
  }
  return taken;
}

TEST_F(ClassicInputThreads, KeyboardMouseAndRemoteReachTheQueue) {
  ASSERT_TRUE(mkfifo("/dev/psauxir", 0600) == 0 || errno == EEXIST);
  // The reading end has to exist first, because opening a FIFO for writing only blocks until
  // somebody reads it.
  ASSERT_GE(IR_resume(), 0);
  const int remote = open("/dev/psauxir", O_WRONLY);
  Worker loop;
  loop.Start("classic", EventLoop);
  line.Send("\x1C"sv);
  // Waiting for each message before the next device speaks fixes the order; bytes pending on
  // several descriptors at once could be handled in another one.
  auto taken = TakeWithin(1);
  line.Send("\xF0\x1C"sv);
  for (const KMMsg& msg : TakeWithin(1)) taken.push_back(msg);
  line.Send("\xEF\x09\x01\x00"sv);
  for (const KMMsg& msg : TakeWithin(1)) taken.push_back(msg);
  ASSERT_EQ(write(remote, "8", 1), 1);
  for (const KMMsg& msg : TakeWithin(1)) taken.push_back(msg);
  loop.Stop();
  close(remote);
  // Must hold before the indexing below, as TakeWithin gives up quietly when time runs out.
  ASSERT_EQ(taken.size(), 4u);
  const int codes[] = {KM_MSG_KEYDOWN, MSG_KEYUP, MSG_LBUTTONDOWN, MSG_KEYUP};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(taken[i].code, codes[i]) << i;
  EXPECT_EQ(taken[1].wParam, 0x1C);
  EXPECT_EQ(taken[3].wParam, 111);
  EXPECT_EQ(taken[3].lParam, 0x8000);
}

TEST_F(ClassicInputThreads, AUSBMouseStream) {
  usb_fd = line.driver;
  mouse_setposition(600, 300);
  Worker loop;
  loop.Start("stream", USBEventLoop);
  // No EF here: a USB mouse has its line to itself. The three packets are a move by 5, the right
  // button down, and its release.
  line.Send("\x08\x05\x00\x0A\x00\x00\x08\x00\x00"sv);
  std::vector<int> codes;
  for (const KMMsg& msg : TakeWithin(3)) codes.push_back(msg.code);
  loop.Stop();
  EXPECT_EQ(codes, (std::vector<int>{MSG_MOUSEMOVE, MSG_RBUTTONDOWN, MSG_RBUTTONUP}));
}

TEST_F(ClassicInputThreads, TheBridgeIsSetUp) {
  EXPECT_EQ(init_keyboard(), -1) << "nobody answers";
  char unanswered[2];
  // Takes the unanswered command off the line, or the bridge thread would read it as the first of
  // its five.
  ASSERT_EQ(read(line.device, unanswered, 2), 2);
  std::string asked;
  std::thread bridge([&] {
    // One answer for each two-byte command. FC makes ps2_init send F3 again, FA lets it go on to
    // 28, and FE ends it with 1. The last two answers serve init_mouse.
    for (std::string_view answer : {"\xFC"sv, "\xFA"sv, "\xFE"sv, "\xFA\xAA\x00"sv, "\xFA"sv}) {
      char command[2];
      if (read(line.device, command, 2) == 2) asked.append(command, 2);
      line.Send(answer);
    }
  });
  EXPECT_EQ(ps2_init(0xF3, 0x28), 1) << "refused once, accepted, to be sent again";
  EXPECT_EQ(init_mouse(), 0);
  EXPECT_EQ(InputDev, kBridgeMouse);
  // The thread appends to asked, so the string may be read only after the join, which returns once
  // five commands have come.
  bridge.join();
  EXPECT_EQ(asked, "\xEF\xF3\xEF\xF3\xEF\x28\xEF\xFF\xEF\xF4");
}

TEST_F(ClassicInput, ButtonPanelKeysSpeakAsTheRemote) {
  // Panel code 0x151 becomes remote key 38 and 5 stays 5. Code 87 becomes key 0, and its message
  // is posted all the same.
  for (auto [code, key] : {std::pair{0x151, 38}, {5, 5}, {87, 0}}) {
    PrintKeyCode(code);
    KMMsg msg;
    ASSERT_EQ(KM_PeekMessage(&msg, nullptr), 1);
    EXPECT_EQ(msg.code, MSG_KEYUP);
    EXPECT_EQ(msg.wParam, key);
  }
}

}  // namespace
}  // namespace ktv
