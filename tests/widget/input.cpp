// From the records of devices to messages: pointer, keys, button panel, touches and gestures.
#include "widget/input.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <vector>

#include "device/box.h"
#include "device/clock.h"
#include "device/worker.h"
#include "widget/messages.h"
#include "widget/screen.h"
#include "widget/touch_decoder.h"
#include "widget/window.h"

namespace ktv {
namespace {

// Feeds hand-made device records to the input code and compares the messages that come out of the
// queue. Fingers writes the records, the Decoder fixture passes them one by one to a TouchDecoder
// on the same thread, and TakeAll empties the queue afterwards. What does not travel as a message,
// volume steps and pad touches, arrives through the hooks in gInputSlots and is kept in globals.
// The last tests use real descriptors and threads, so they wait for messages and must stop readers
// in the right order.
struct Taken {
  int code;
  intptr_t wParam, lParam;
};

// Peeking also removes the message, which is what ends the loop. The next call therefore sees only
// what was posted since.
std::vector<Taken> TakeAll() {
  std::vector<Taken> taken;
  for (KMMsg msg; KM_PeekMessage(&msg, nullptr);) taken.push_back({msg.code, msg.wParam, msg.lParam});
  return taken;
}

std::vector<int> CodesOf(const std::vector<Taken>& taken) {
  std::vector<int> codes;
  for (const Taken& msg : taken) codes.push_back(msg.code);
  return codes;
}

using Codes = std::vector<int>;

// A touch panel's records, written as a guest's fingers: Down, Move and Up build a frame that End sends.
class Fingers {
 public:
  std::vector<input_event> events;

  // Follows the kernel's multi-touch protocol: name the slot, give the contact an id, then its
  // place. BTN_TOUCH speaks for the whole panel, so only the first finger sends it.
  Fingers& Down(int slot, int x, int y) {
    Add(EV_ABS, ABS_MT_SLOT, slot);
    Add(EV_ABS, ABS_MT_TRACKING_ID, 100 + slot);
    Place(x, y);
    if (down_++ == 0) Add(EV_KEY, BTN_TOUCH, 1);
    return *this;
  }
  Fingers& Move(int slot, int x, int y) {
    Add(EV_ABS, ABS_MT_SLOT, slot);
    Place(x, y);
    return *this;
  }
  // A tracking id of -1 ends the contact in the slot. BTN_TOUCH goes to 0 with the last finger
  // only.
  Fingers& Up(int slot) {
    Add(EV_ABS, ABS_MT_SLOT, slot);
    Add(EV_ABS, ABS_MT_TRACKING_ID, -1);
    if (--down_ == 0) Add(EV_KEY, BTN_TOUCH, 0);
    return *this;
  }
  Fingers& End() {
    Add(EV_SYN, SYN_REPORT, 0);
    return *this;
  }
  Fingers& Add(int type, int code, int value) {
    input_event event{};
    event.type = static_cast<uint16_t>(type);
    event.code = static_cast<uint16_t>(code);
    event.value = value;
    events.push_back(event);
    return *this;
  }

 private:
  // The inverse of the panel's scale, with 8 raw units to a step of 0.31 pixels across and 0.18
  // down. For x = 300, 300.5 / 0.31 * 8 + 8 gives 7762, and (7762 - 8) / 8 * 0.31 is 300.47. The
  // half pixel absorbs the truncation to whole numbers.
  void Place(int x, int y) {  // raw values in the middle of the pixel
    Add(EV_ABS, ABS_MT_POSITION_X, static_cast<int>((x + 0.5) / 0.31 * 8) + 8);
    Add(EV_ABS, ABS_MT_POSITION_Y, static_cast<int>((y + 0.5) / 0.18 * 8) + 8);
  }
  // Counts within one object only. Up in a new object for a finger that an earlier one put down
  // takes this to -1 and sends no BTN_TOUCH, so such tests write the lift with Add.
  int down_ = 0;
};

// The hooks capture nothing, so they read the scene and leave their results in these globals.
// SetUp resets them for each test.
TouchScene gScene = TouchScene::kPage;
std::vector<int> gVolumeSteps;
std::vector<std::array<TouchPoint, 3>> gPadTouches;
bool gPadHeld = false;

struct Decoder : testing::Test {
  void SetUp() override {
    KM_InitMsgQueue(&km_mg_msgs, 160);
    InitNativeInput(&input_, "", "PS2");
    // Points into the fixture, so TearDown has to clear it before the fixture goes.
    cur_input = &input_;
    gScene = TouchScene::kPage;
    gVolumeSteps.clear();
    gPadTouches.clear();
    gPadHeld = false;
    gInputSlots = {};
    gInputSlots.scene = [] { return gScene; };
    gInputSlots.volumeStep = [](int direction) { gVolumeSteps.push_back(direction); };
    gInputSlots.padHeld = [] { return gPadHeld; };
    // The points are copied, so the test does not depend on the caller's array after the hook
    // returns.
    gInputSlots.padTouch = [](const TouchPoint(&points)[3]) { gPadTouches.push_back(std::to_array(points)); };
  }
  void TearDown() override {
    KM_DestroyMsgQueue(&km_mg_msgs);
    cur_input = nullptr;
    gInputSlots = {};
  }
  // Runs on the calling thread, so the messages are there on return. The decoder keeps its state
  // between calls: fingers that are down stay down for the next Play.
  std::vector<Taken> Play(const Fingers& fingers) {
    for (const input_event& event : fingers.events) decoder.Handle(event);
    return TakeAll();
  }
  KMInput input_;
  TouchDecoder decoder;
};
using Touches = Decoder;
using Devices = Decoder;

TEST_F(Touches, ATapIsPressAndRelease) {
  // The last frame is empty and must not add a message.
  auto taken = Play(Fingers().Down(0, 300, 200).End().Up(0).End().End());
  ASSERT_EQ(CodesOf(taken), (Codes{MSG_LBUTTONDOWN, MSG_LBUTTONUP}));
  EXPECT_EQ(PenX(taken[0].lParam), 300);
  EXPECT_EQ(PenY(taken[0].lParam), 200);
  // For a press, wParam holds the time. The unsigned difference stays right when the tick count
  // wraps.
  EXPECT_LT(GetTickCount() - static_cast<uint32_t>(taken[0].wParam), 5000u);
}

TEST_F(Touches, OfTheNextFingerThePanelReportsOnlyWhatDiffers) {
  Play(Fingers().Down(0, 300, 200).End().Up(0).End().End());
  // The kernel leaves out values that have not changed. Neither slot nor x is sent here, so the
  // decoder must still know slot 0 and x = 300 from the finger before.
  Fingers below;
  below.Add(EV_ABS, ABS_MT_TRACKING_ID, 101)
      .Add(EV_ABS, ABS_MT_POSITION_Y, static_cast<int>(400.5 / 0.18 * 8) + 8);
  below.Add(EV_KEY, BTN_TOUCH, 1).End().Add(EV_ABS, ABS_MT_TRACKING_ID, -1).Add(EV_KEY, BTN_TOUCH, 0).End();
  auto taken = Play(below);
  ASSERT_EQ(CodesOf(taken), (Codes{MSG_LBUTTONDOWN, MSG_LBUTTONUP}));
  EXPECT_EQ(PenX(taken[0].lParam), 300);
  EXPECT_EQ(PenY(taken[0].lParam), 400);
}

TEST_F(Touches, ADragWaitsForItsFourthFrame) {
  EXPECT_TRUE(
      Play(Fingers().Down(0, 300, 200).End().Move(0, 310, 200).End().Move(0, 320, 200).End()).empty());
  // The first three frames are held back, as more fingers may follow. The fourth sends them all:
  // the press (1) for frame one and a move (4) for each of the frames two to four. From then on a
  // frame gives its move at once, and the lift gives 2.
  EXPECT_EQ(CodesOf(Play(Fingers().Move(0, 330, 200).End())), (Codes{1, 4, 4, 4}));
  EXPECT_EQ(CodesOf(Play(Fingers().Move(0, 340, 200).End())), Codes{4});
  Fingers lift;
  lift.Add(EV_ABS, ABS_MT_TRACKING_ID, -1).Add(EV_KEY, BTN_TOUCH, 0).End();
  EXPECT_EQ(CodesOf(Play(lift)), Codes{2});
}

TEST_F(Touches, CornerOfThePanel) {
  Fingers corner;
  corner.Add(EV_ABS, ABS_MT_TRACKING_ID, 1)
      .Add(EV_ABS, ABS_MT_POSITION_X, 32767)
      .Add(EV_ABS, ABS_MT_POSITION_Y, 32767);
  corner.Add(EV_KEY, BTN_TOUCH, 1).End().Add(EV_ABS, ABS_MT_TRACKING_ID, -1).Add(EV_KEY, BTN_TOUCH, 0).End();
  auto taken = Play(corner);
  ASSERT_EQ(taken.size(), 2u);
  // The largest raw value, 32767, is about 4095 steps: 4095 * 0.31 is 1269 and 4095 * 0.18 is 737.
  EXPECT_EQ(PenX(taken[0].lParam), 1269);
  EXPECT_EQ(PenY(taken[0].lParam), 737);
}

TEST_F(Touches, TwoFingersChangeTheVolumeAndPressNothing) {
  gMultiPointDCInfoDone[1] = 0;
  Fingers drag;
  // Both fingers rise by 70 pixels, which is one step up. They stay down through the following
  // calls, where the way back of 140 pixels is again a single step.
  drag.Down(0, 300, 400).Down(1, 500, 400).End().Move(0, 300, 330).Move(1, 500, 330).End();
  EXPECT_TRUE(Play(drag).empty());
  EXPECT_EQ(gVolumeSteps, std::vector<int>{1});
  EXPECT_EQ(gMultiPointDCInfoDone[1], 1);
  EXPECT_TRUE(Play(Fingers().Move(0, 300, 470).Move(1, 500, 470).End()).empty());
  EXPECT_EQ(gVolumeSteps, (std::vector<int>{1, -1}));
  gScene = TouchScene::kOtherPopUp;
  Play(Fingers().Move(0, 300, 480).End());
  EXPECT_EQ(gVolumeSteps.size(), 2u);
}

TEST_F(Touches, TheVolumeTakesAFingerThatHasPressedAlready) {
  // Two frames are too few for a press, five are enough.
  for (int early : {2, 5}) {
    Fingers drag;
    drag.Down(0, 300, 400);
    for (int frame = 0; frame < early; ++frame) drag.End();
    drag.Down(1, 500, 400).End().Move(0, 300, 330).Move(1, 500, 330).End().Up(1).Up(0).End().End();
    const std::vector<Taken> taken = Play(drag);
    const auto release = std::ranges::find(taken, MSG_LBUTTONUP, &Taken::code);
    ASSERT_NE(release, taken.end());
    const bool hasPressed = std::ranges::count(taken, MSG_LBUTTONDOWN, &Taken::code) > 0;
    EXPECT_EQ(hasPressed, early == 5);
    // A press that became a volume drag is released at x = -1, so that it clicks nothing. The cast
    // is needed because the coordinate is the low 16 bits of lParam, where -1 reads as 65535.
    EXPECT_EQ(int16_t(PenX(release->lParam)), hasPressed ? -1 : 300);
  }
}

struct Gesture {
  const char* name;
  int fingers, dx, dy;
  TouchScene scene;
  int code;  // 0: none
};

// Fingers 150 apart, so that none leaves the panel.
// The first one may come some reports before the others.
std::vector<Taken> Swipe(Decoder& test, const Gesture& gesture, Codes* codes, int early = 0) {
  Fingers swipe;
  // Five fingers start at 350, 470, 590, 710 and 830. Moved by 150 either way they span 200 to
  // 980, within the panel's 1269.
  auto x = [](int i) { return 350 + 120 * i; };
  for (int i = 0; i < gesture.fingers; ++i) {
    swipe.Down(i, x(i), 350);
    // Only the first finger gets frames of its own; the others all come in one frame after them.
    for (int frame = 0; i == 0 && frame < early; ++frame) swipe.End();
  }
  swipe.End();
  for (int i = 0; i < gesture.fingers; ++i) swipe.Move(i, x(i) + gesture.dx, 350 + gesture.dy);
  swipe.End();
  for (int i = 0; i < gesture.fingers; ++i) swipe.Up(i);
  swipe.End().End();
  auto taken = test.Play(swipe);
  *codes = CodesOf(taken);
  return taken;
}

TEST_F(Touches, GesturesAreTheOnlyMessageOfTheirFingers) {
  const Gesture gestures[] = {
      {"two to the right", 2, 150, 0, TouchScene::kPage, MSG_TWOFINGERSWIPERIGHT},
      {"two to the right over the selected songs", 2, 150, 0, TouchScene::kSelectedSongs,
       MSG_TWOFINGERSWIPERIGHT},
      {"two to the right over another pop-up", 2, 150, 0, TouchScene::kOtherPopUp, 0},
      {"two to the left", 2, -150, 0, TouchScene::kPage, 0},
      {"three to the right", 3, 150, 0, TouchScene::kPage, 0},
      {"four to the left", 4, -150, 0, TouchScene::kPage, MSG_FIVESWIPELEFT},
      {"five to the left", 5, -150, 0, TouchScene::kPage, MSG_FIVESWIPELEFT},
      {"five to the right", 5, 150, 0, TouchScene::kPage, MSG_FIVESWIPERIGHT},
      {"five up", 5, 0, -150, TouchScene::kPage, MSG_FIVESWIPEUP},
      {"five down", 5, 0, 150, TouchScene::kPage, MSG_FIVESWIPEDOWN},
  };
  // The decoder is not renewed between gestures, so each swipe has to lift all its fingers, or the
  // next one would start with some down.
  for (const Gesture& gesture : gestures) {
    SCOPED_TRACE(gesture.name);
    gScene = gesture.scene;
    Codes codes;
    auto taken = Swipe(*this, gesture, &codes);
    if (gesture.code == 0) {
      // Fingers that make no gesture still end in one release, without a press before it.
      EXPECT_EQ(codes, Codes{MSG_LBUTTONUP});
      continue;
    }
    ASSERT_EQ(codes, Codes{gesture.code});
    // A gesture carries the last place of the first finger: 500 after a swipe to the right, 200
    // after one to the left.
    EXPECT_EQ(PenX(taken[0].lParam), 350 + gesture.dx);
  }
}

TEST_F(Touches, NothingStaysPressedByAFingerThatCameBeforeTheOthers) {
  const Gesture down = {"five down", 5, 0, 150, TouchScene::kPage, MSG_FIVESWIPEDOWN};
  Codes codes;
  for (int early : {1, 2, 3}) {
    Swipe(*this, down, &codes, early);
    EXPECT_EQ(codes, Codes{MSG_FIVESWIPEDOWN}) << early;
  }
  // Four frames alone are enough for a press. The six messages are the press, three for the frames
  // held back or following, the release and the gesture.
  const std::vector<Taken> taken = Swipe(*this, down, &codes, 4);
  ASSERT_EQ(codes.size(), 6u) << "it has pressed, and rested for three reports";
  EXPECT_EQ(codes.front(), MSG_LBUTTONDOWN);
  EXPECT_EQ(codes[4], MSG_LBUTTONUP);
  EXPECT_EQ(int16_t(PenX(taken[4].lParam)), -1) << "outside of every window";
  EXPECT_EQ(codes.back(), MSG_FIVESWIPEDOWN);
}

TEST_F(Touches, APanelThatIsPluggedInAgainOrHasLostReportsHasNoFingers) {
  for (const bool isNew : {true, false}) {
    Fingers held;
    held.Down(0, 300, 200).End();
    for (int x = 310; x <= 360; x += 10) held.Move(0, x, 200).End();
    // Makes slot 1 the last one named, which matters for the tap below.
    held.Down(1, 500, 200).End();
    EXPECT_EQ(CodesOf(Play(held)).front(), MSG_LBUTTONDOWN);
    // Both ways must forget the fingers: after SYN_DROPPED the kernel's records no longer tell
    // which are down. The press that was already sent needs its release, or the application would
    // stay pressed.
    isNew ? decoder.DeviceOpened() : decoder.Handle(Fingers().Add(EV_SYN, SYN_DROPPED, 0).events[0]);
    EXPECT_EQ(CodesOf(TakeAll()), Codes{MSG_LBUTTONUP});
    Fingers tap = Fingers().Down(0, 640, 360).End().Up(0).End().End();
    // It speaks of the first one until it names another.
    std::erase_if(tap.events, [](const input_event& event) { return event.code == ABS_MT_SLOT; });
    EXPECT_EQ(CodesOf(Play(tap)), (Codes{MSG_LBUTTONDOWN, MSG_LBUTTONUP}));
  }
}

TEST_F(Touches, FiveFingersCloseIn) {
  const int at[][2] = {{400, 200}, {700, 150}, {900, 300}, {800, 600}, {450, 550}};
  Fingers grab;
  for (int i = 0; i < 5; ++i) grab.Down(i, at[i][0], at[i][1]);
  grab.End();
  // Each finger goes half the way to (640, 360): the first from (400, 200) to (520, 280).
  for (int i = 0; i < 5; ++i) grab.Move(i, (at[i][0] + 640) / 2, (at[i][1] + 360) / 2);
  grab.End();
  for (int i = 0; i < 5; ++i) grab.Up(i);
  EXPECT_EQ(CodesOf(Play(grab.End())), Codes{MSG_GRABSCREEN});
}

TEST_F(Touches, PadsTakeSeveralFingers) {
  gScene = TouchScene::kPads;
  // On the pads, frames go to the hook and not to the queue. It gets three points each time, and a
  // code of 0 marks an unused one.
  EXPECT_TRUE(Play(Fingers().Down(0, 200, 400).Down(1, 400, 400).End()).empty());
  ASSERT_EQ(gPadTouches.size(), 1u);
  EXPECT_EQ(gPadTouches[0][0].x, 200);
  EXPECT_EQ(gPadTouches[0][1].code, MSG_LBUTTONDOWN);
  EXPECT_EQ(gPadTouches[0][2].code, 0);
  // One finger leaves the pads: without a held pad it presses what lies there, with one the pad keeps its
  // finger.
  auto taken = Play(Fingers().Move(1, 400, 100).End());
  ASSERT_EQ(taken.size(), 1u);
  EXPECT_EQ(PenY(taken[0].lParam), 100);
  gPadHeld = true;
  // An empty frame makes the decoder judge the same fingers again. Now the message comes from
  // finger 0 at y = 400 and no longer from finger 1 at y = 100.
  taken = Play(Fingers().End());
  ASSERT_EQ(taken.size(), 1u);
  EXPECT_EQ(PenY(taken[0].lParam), 400);
}

TEST_F(Devices, KeysPressAndRepeat) {
  Fingers keys;
  // The values are 1 for a press, 2 for a repeat and 0 for a release. Neither the release nor the
  // press of KEY_ESC gives a message, which leaves two.
  keys.Add(EV_KEY, KEY_A, 1).Add(EV_KEY, KEY_A, 2).Add(EV_KEY, KEY_A, 0).Add(EV_KEY, KEY_ESC, 1).End();
  auto taken = Play(keys);
  ASSERT_EQ(CodesOf(taken), (Codes{KM_MSG_KEYDOWN, KM_MSG_KEYDOWN}));
  EXPECT_EQ(taken[0].wParam, KEY_A);
  EXPECT_LT(GetTickCount() - uint32_t(taken[0].lParam), 10000u) << "when it was pressed";
  EXPECT_EQ(taken[1].lParam, kKeyRepeats);
}

TEST_F(Devices, AMouseSpeaksOnlyWithItsButtonDown) {
  cur_input->mouse_setposition(100, 100);
  // Without a button the pointer moves silently, from (100, 100) to (300, 200); the press below
  // reports that place.
  EXPECT_TRUE(Play(Fingers().Add(EV_REL, REL_X, 200).Add(EV_REL, REL_Y, 100).End()).empty());
  auto taken = Play(Fingers().Add(EV_KEY, BTN_LEFT, 1).Add(EV_REL, REL_X, 5).Add(EV_KEY, BTN_LEFT, 0));
  ASSERT_EQ(CodesOf(taken), (Codes{MSG_LBUTTONDOWN, MSG_MOUSEMOVE, MSG_LBUTTONUP}));
  // lParam packs a place as x + y * 65536, here 13107500.
  EXPECT_EQ(taken[0].lParam, 300 + 200 * 65536);
  EXPECT_EQ(PenX(taken[1].lParam), 305);
  Play(Fingers().Add(EV_REL, REL_X, -5000).Add(EV_REL, REL_Y, 5000));
  int x, y;
  cur_input->mouse_getxy(&x, &y);
  // The position is held inside limits, here 8 on the left and 687 at the bottom, however far the
  // mouse is pushed.
  EXPECT_EQ(x, 8);
  EXPECT_EQ(y, 687);
}

TEST_F(Devices, TurnedPointer) {
  SetShallVersion(1);
  InitNativeInput(&input_, "", "ps2");
  // The axes change places: x = 100 comes back as y, and y = 680 comes back as x = 40.
  usbeventmouse_update(100, 680, 0, 0);
  int x, y;
  mouse_getxy(&x, &y);
  EXPECT_EQ(x, 40);
  EXPECT_EQ(y, 100);
  // The version is global, so it is put back for the tests that follow.
  SetShallVersion(0);
}

KMLWEvent EventOf(InputEventType type, int event, int x, int y) {
  KMLWEvent made{};
  made.type = type;
  made.event = event;
  made.x = x;
  made.y = y;
  return made;
}

TEST_F(Devices, TouchesAreDroppedWhileTheSkinChanges) {
  const struct {
    KMLWEvent event;
    int code;
    // A wParam of -1 is not compared; the pointer's differs from run to run.
    intptr_t wParam, lParam;
    // Also the result expected from ParseEvent during the change: 1 for an event that is still
    // taken, 0 for one that is dropped.
    bool inSkinChange;
  } cases[] = {
      {EventOf(kSerialPanel, 0, 0xA5, 0), MSG_SERIAL, 165, 0, true},
      {EventOf(kKey, 2, 30, 0x1000), MSG_KEYUP, 30, 0x1000, true},
      {EventOf(kRemote, 0x1000, 38, 0), MSG_KEYUP, 38, 0x8000, true},
      {EventOf(kPointer, 16, 300, 200), MSG_RBUTTONDOWN, -1, 300 + 200 * 65536, false},
  };
  for (const auto& one : cases) {
    ASSERT_EQ(ParseEvent(&one.event), 1);
    auto taken = TakeAll();
    ASSERT_EQ(taken.size(), 1u);
    EXPECT_EQ(taken[0].code, one.code);
    if (one.wParam >= 0) {
      EXPECT_EQ(taken[0].wParam, one.wParam);
    }
    EXPECT_EQ(taken[0].lParam, one.lParam);
    gnIsChangeSkin = 1;
    EXPECT_EQ(ParseEvent(&one.event), one.inSkinChange);
    gnIsChangeSkin = 0;
    // Throws away what the second call posted, so that the next case finds exactly one message.
    TakeAll();
  }
}

// For messages posted by other threads: looks every 2 ms and takes the first one. The long limit
// costs time only when a test fails.
bool WaitForMessage(KMMsg* msg, int milliseconds = 30000) {
  for (int64_t end = MonotonicMs() + milliseconds; MonotonicMs() < end; SleepMs(2)) {
    if (KM_PeekMessage(msg, nullptr)) return true;
  }
  return false;
}

TEST_F(Devices, TheButtonPanelSendsItsBytes) {
  int line[2];
  ASSERT_EQ(pipe(line), 0);
  // A pipe stands for the serial line. The loop reads this global, so it must be set before the
  // worker starts.
  serial_fd = line[0];
  Worker panel;
  panel.Start("panel", SerialEventLoop);
  ASSERT_EQ(write(line[1], "\xA5\x07", 2), 2);
  KMMsg msg;
  for (int byte : {0xA5, 0x07}) {
    ASSERT_TRUE(WaitForMessage(&msg));
    EXPECT_EQ(msg.code, MSG_SERIAL);
    EXPECT_EQ(msg.wParam, byte);
  }
  // The loop must have ended before its descriptor is closed, or it would read from a closed or
  // reused one.
  panel.Stop();
  serial_fd = -1;
  close(line[0]);
  close(line[1]);
}

TEST(SerialLines, ASpeedThatTheLineDoesNotKnowOnlyDropsWhatWaits) {
  const int device = posix_openpt(O_RDWR | O_NOCTTY);
  ASSERT_TRUE(grantpt(device) == 0 && unlockpt(device) == 0);
  // O_NONBLOCK lets the read below return -1 on an empty line instead of waiting for ever.
  const int line = open(ptsname(device), O_RDWR | O_NOCTTY | O_NONBLOCK);
  EXPECT_EQ(Set_Parity(line, 8, 1, 'n'), 1);
  Set_Speed(line, 4800);
  ASSERT_EQ(write(device, "old", 3), 3);
  Set_Speed(line, 57600);
  char byte;
  EXPECT_EQ(read(line, &byte, 1), -1);
  termios attributes;
  tcgetattr(line, &attributes);
  // The unknown speed discarded the waiting bytes but left the earlier 4800 in force.
  EXPECT_EQ(cfgetospeed(&attributes), speed_t{B4800});
  close(line);
  close(device);
}

// The whole way, from the device's file to the application: a guest taps, drags and swipes; the device goes
// and comes back.
TEST(InputThreads, ARecordedGuest) {
  const std::string path = "/dev/event0";
  struct stat info;
  // Where there is no such device, a FIFO takes its place. Opening a FIFO for writing waits for a
  // reader, so KM_Init has to start the input threads before the open below.
  ASSERT_TRUE(stat(path.c_str(), &info) == 0 || mkfifo(path.c_str(), 0600) == 0);
  ASSERT_EQ(KM_Init(), 1);
  gInputSlots.scene = [] { return TouchScene::kPage; };
  int device = open(path.c_str(), O_WRONLY);
  ASSERT_GE(device, 0);
  auto play = [&](const Fingers& fingers) {
    size_t size = fingers.events.size() * sizeof(input_event);
    return write(device, fingers.events.data(), size) == static_cast<ssize_t>(size);
  };
  Fingers guest;
  guest.Down(0, 300, 200).End().Up(0).End().End();
  guest.Down(0, 100, 600).End();
  // With the first frame this makes six: one press and five moves in the list below, of which the
  // press and three moves come together at the fourth frame.
  for (int i = 1; i < 6; ++i) guest.Move(0, 100 + 10 * i, 600).End();
  guest.Up(0).End();
  guest.Down(0, 300, 300).Down(1, 420, 300).End().Move(0, 450, 300).Move(1, 570, 300).End().Up(0).Up(1).End();
  ASSERT_TRUE(play(guest));
  for (int code : {1, 2, 1, 4, 4, 4, 4, 4, 2, int{MSG_TWOFINGERSWIPERIGHT}}) {
    KMMsg msg;
    ASSERT_TRUE(WaitForMessage(&msg));
    EXPECT_EQ(msg.code, code);
  }
  close(device);
  // On a FIFO this open returns once the input thread has opened its end again.
  device = open(path.c_str(), O_WRONLY);
  ASSERT_TRUE(play(Fingers().Down(0, 640, 360).End().Up(0).End()));
  KMMsg msg;
  ASSERT_TRUE(WaitForMessage(&msg));
  EXPECT_EQ(PenX(msg.lParam), 640);
  close(device);
  // Ends the input before the hooks it calls are cleared.
  KM_Destroy();
  gInputSlots = {};
}

}  // namespace
}  // namespace ktv
