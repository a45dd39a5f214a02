// Mouse, fingers and keys of the panel's window arrive as records of the box's input devices.
#include <SDL2/SDL.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/input.h>
#include <poll.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <thread>
#include <vector>

#include "platform/board.h"
#include "platform/plat.h"

namespace {

// Puts mouse and key events into SDL's queue and checks the input records that come out of the
// box's touch and key devices. Push adds events as one batch, Read collects records under a time
// limit, and Record compares them without their timestamps. SetUp has to see the windows before a
// test pushes anything, and TearDown shuts the box down before it closes the devices. The death
// test does without the fixture and starts the box in a child process.
struct Record {
  int type, code, value;
  bool operator==(const Record&) const = default;
};
void PrintTo(const Record& record, std::ostream* out) {
  *out << "{" << record.type << ", " << record.code << ", " << record.value << "}";
}

// Gives fewer records than asked when two seconds pass without a new one, so callers check the
// size before they use an index.
std::vector<Record> Read(int device, size_t count) {
  std::vector<Record> records;
  pollfd waiting = {device, POLLIN, 0};
  input_event event;
  while (records.size() < count && poll(&waiting, 1, 2000) > 0 &&
         read(device, &event, sizeof event) == sizeof event)
    records.push_back({event.type, event.code, event.value});
  return records;
}

struct Windows : testing::Test {
  int touch = open("/dev/event0", O_RDWR | O_NONBLOCK), keys = open("/dev/event2", O_RDWR | O_NONBLOCK);

  void SetUp() override {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    ASSERT_GE(touch, 0);
    ASSERT_GE(keys, 0);
    KM_KTV_sys_init();
    // SDL numbers windows from 1 as they are created, so once window 2 is there, window 1, which
    // the mouse events name, has been made too. The wait ends after about five seconds.
    for (int i = 0; i < 500 && !SDL_GetWindowFromID(2); ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    ASSERT_TRUE(SDL_GetWindowFromID(2));
  }
  void TearDown() override {
    Plat_Shutdown();
    close(touch);
    close(keys);
  }
  static SDL_Event Mouse(uint32_t type, int x, int y) {
    SDL_Event event = {};
    event.type = type;
    if (type == SDL_MOUSEMOTION) {
      // The button state stays 0 even for a motion within a drag, so the box must know from the
      // earlier button-down event that the button is held.
      event.motion = {type, 0, 1, 0, 0, x, y, 0, 0};
    } else {
      event.button.windowID = 1;
      event.button.button = SDL_BUTTON_LEFT;
      event.button.x = x;
      event.button.y = y;
    }
    return event;
  }
  static void Push(std::vector<SDL_Event> events) {  // none comes later than the others
    SDL_PeepEvents(events.data(), int(events.size()), SDL_ADDEVENT, 0, 0);
  }
};

TEST_F(Windows, ATapAndAKeyBecomeRecords) {
  Push({Mouse(SDL_MOUSEMOTION, 5, 5),                                            // no button held: nothing
        Mouse(SDL_MOUSEBUTTONDOWN, 640, -1), Mouse(SDL_MOUSEBUTTONUP, 640, -1),  // beside the picture
        Mouse(SDL_MOUSEBUTTONDOWN, 640, 360), Mouse(SDL_MOUSEMOTION, 700, 1),
        Mouse(SDL_MOUSEBUTTONUP, 700, 1)});
  // Seven records for the finger going down, four for the move and five for the lift. The first
  // motion and the click beside the picture must add nothing, or the indexes below shift.
  std::vector<Record> records = Read(touch, 16);
  ASSERT_EQ(records.size(), 16u);
  EXPECT_EQ(records[0], (Record{EV_ABS, ABS_MT_SLOT, 0}));
  EXPECT_EQ(records[1].code, ABS_MT_TRACKING_ID);
  // For example, a raw 16520 gives 2065 after the division by 8, then 640.15, which is cut to 640.
  EXPECT_EQ(int(float(records[3].value / 8 * 0.31)), 640);  // as the program scales them
  EXPECT_EQ(int(float(records[4].value / 8 * 0.18)), 360);
  EXPECT_EQ(records[5], (Record{EV_KEY, BTN_TOUCH, 1}));
  EXPECT_EQ(int(float(records[8].value / 8 * 0.31)), 700);
  EXPECT_EQ(int(float(records[9].value / 8 * 0.18)), 1);
  const std::vector<Record> lift = {{EV_ABS, ABS_MT_SLOT, 0},
                                    {EV_ABS, ABS_MT_TRACKING_ID, -1},
                                    {EV_KEY, BTN_TOUCH, 0},
                                    {EV_SYN, SYN_REPORT, 0},
                                    {EV_SYN, SYN_REPORT, 0}};
  EXPECT_EQ(std::vector<Record>(records.begin() + 11, records.end()), lift);

  SDL_Event key = {};
  key.type = SDL_KEYDOWN;
  key.key.keysym.scancode = SDL_SCANCODE_KP_ENTER;
  SDL_PushEvent(&key);
  EXPECT_EQ(Read(keys, 2), (std::vector<Record>{{EV_KEY, KEY_KPENTER, 1}, {EV_SYN, SYN_REPORT, 0}}));
}

TEST_F(Windows, AMouseThatIsHeldStillTellsItsPlaceAgain) {
  Push({Mouse(SDL_MOUSEBUTTONDOWN, 640, 360)});
  // One press gives seven records, and two repeats of four follow without any new event.
  const std::vector<Record> records = Read(touch, 15);
  ASSERT_EQ(records.size(), 15u);
  for (int again : {7, 11}) {
    EXPECT_EQ(records[again], (Record{EV_ABS, ABS_MT_SLOT, 0}));
    EXPECT_EQ(records[again + 1], records[3]);
    EXPECT_EQ(records[again + 2], records[4]);
    EXPECT_EQ(records[again + 3], (Record{EV_SYN, SYN_REPORT, 0}));
  }
  Push({Mouse(SDL_MOUSEBUTTONUP, 640, 360)});
}

// Xlib calls exit(), which would go on to wait for threads that nobody has stopped.
TEST(WindowsDeathTest, TheBoxEndsAtOnceWhenItsDisplayGoes) {
  setenv("SDL_VIDEODRIVER", "dummy", 1);
  const auto loseDisplay = [] {
    const auto exitAsXlib = [](void*, SDL_Event* event) -> int {
      if (event->type == SDL_WINDOWEVENT) exit(0);  // others may come on the sound's thread
      return 0;
    };
    SDL_AddEventWatch(exitAsXlib, nullptr);
    alarm(20);
    KM_KTV_sys_init();
    pause();
  };
  // The watch calls exit(0), yet 1 is expected, so the box has to end the process itself while
  // exit runs. A hang is ended by the alarm's signal, which does not count as an exit with a code.
  EXPECT_EXIT(loseDisplay(), testing::ExitedWithCode(1), "");
}

}  // namespace
