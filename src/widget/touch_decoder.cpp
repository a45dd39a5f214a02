// Event devices: touch panels with up to five fingers, USB mice and keyboards.
//
// The first frames of a touch are held back, so that what turns out to be a gesture of several fingers does
// not also press what lies under the first one.

#include "widget/touch_decoder.h"

#include <fcntl.h>
#include <poll.h>
#include <strings.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "device/box.h"
#include "device/clock.h"
#include "device/log.h"
#include "device/worker.h"
#include "widget/input.h"

namespace ktv {

namespace {

// Evdev records become queued messages here. Handle gathers a panel's records in the slot of the
// finger they belong to, and at SYN_REPORT Frame routes the result: to the pads, to a volume step,
// or through Hold, which delays the first finger's messages. EndTouch runs before the Frame of the
// same packet and leaves a recognised gesture in slots_[0].pending for that Frame to send.
// USBEvent feeds one decoder from a device path and reopens the device when reading fails.
enum Direction { kUp = 1, kDown = 2, kLeft = 4, kRight = 8 };
constexpr int kLongFrames = 5;  // a touch that has one finger for so long is no gesture

constexpr int kVolumeHint = 1, kSwipeRightHint = 2;

// The integer division comes first, so eight neighbouring raw values share a result: 16000 and
// 16007 both become 2000, which a scale of 0.31 turns into 620.
int ToScreen(int raw, double scale) { return static_cast<int>(static_cast<float>(raw / 8 * scale)); }

// Takes the first place minus the present one, so a positive dx means left and a positive dy up.
// An axis at least twice as strong as the other stands alone, otherwise both bits are set: (-200,
// 60) gives kRight, (-120, 80) gives kRight | kUp.
int DirectionOf(int dx, int dy) {
  if (dx == 0) dx = 1;
  if (dy == 0) dy = 1;
  const float fx = std::abs(dx), fy = std::abs(dy);
  if (fx < 90 && fy < 50) return 0;
  const int across = dx > 0 ? kLeft : kRight, along = dy > 0 ? kUp : kDown;
  if (fx >= fy) return fx / fy >= 2 ? across : across | along;
  return fy / fx >= 2 ? along : across | along;
}

TouchScene Scene() { return gInputSlots.scene ? gInputSlots.scene() : TouchScene::kNone; }

// The keys of the pads, on the piano and on the drum page.
bool IsOnPads(int x, int y) { return x >= 50 && x <= 1229 && y >= 259 && y <= 569; }

void Queue(const KMMsg& msg) {
  if (msg.code > 0) KM_QueueMessage(&msg);
}

// How the fingers' range changed along one axis.
enum Spread { kToSmaller = 0x1, kToLarger = 0x10, kClosedIn = 0x100, kSpreadOut = 0x1000 };

// Compares the low and high end at the start with the same ends now. From 200..600, a change to
// 300..700 gives kToLarger, to 300..500 kClosedIn, and to 200..500 kClosedIn | kToSmaller, because
// the end that moved went down.
int SpreadOf(int first1, int first2, int now1, int now2) {
  if (first1 < now1 && first2 < now2) return kToLarger;
  if (now1 < first1 && now2 < first2) return kToSmaller;
  if (first1 < now1 && now2 < first2) return kClosedIn;
  if (now1 < first1 && first2 < now2) return kSpreadOut;
  if (first1 == now1 && now2 < first2) return kClosedIn | kToSmaller;
  if (first1 == now1 && first2 < now2) return kSpreadOut | kToLarger;
  if (first2 == now2 && now1 < first1) return kSpreadOut | kToSmaller;
  if (first2 == now2 && first1 < now1) return kClosedIn | kToLarger;
  return 0;
}

}  // namespace

TouchDecoder::TouchDecoder() {
  for (KMMsg& msg : held_) msg.code = -1;
}

void TouchDecoder::DeviceOpened() {
  // Needs hasPressed_ as the interrupted touch left it: a press already sent gets its release, and
  // messages still held are dropped.
  TakeTouch();
  for (Slot& slot : slots_) slot = {.x = slot.x, .y = slot.y};
  current_ = singleFrames_ = 0;
  released_ = false;
}

void TouchDecoder::Handle(const input_event& event) {
  switch (event.type) {
    case EV_ABS:
      HandlePosition(event);
      break;
    case EV_KEY:
      if (event.code != BTN_TOUCH) {
        HandleKey(event.code, event.value);
      } else if (event.value != 0) {
        BeginTouch();
      } else {
        EndTouch();
      }
      break;
    case EV_REL:
      if (event.code == REL_X) MovePointer(event.value, 0, 0, 0);
      if (event.code == REL_Y) MovePointer(0, event.value, 0, 0);
      break;
    case EV_SYN:
      if (event.code == SYN_REPORT && event.value == 0) Frame();
      if (event.code == SYN_DROPPED) DeviceOpened();  // a finger's leaving may have been among what is lost
      break;
  }
}

void TouchDecoder::HandlePosition(const input_event& event) {
  Slot& slot = slots_[current_];
  auto move = [&slot](int& first, int& now, int to) {
    now = to;
    if (first == -1) {
      first = to;
    } else {
      slot.pending = MSG_MOUSEMOVE;
    }
  };
  switch (event.code) {
    case ABS_MT_SLOT:
      if (event.value >= 0 && event.value < kTouchSlots) current_ = event.value;
      break;
    case ABS_MT_TRACKING_ID:
      slot.pending = event.value == -1 ? MSG_LBUTTONUP : MSG_LBUTTONDOWN;
      // A leaving finger stays active here, because Frame skips inactive slots and would not pass
      // on its release.
      if (event.value != -1) slot.active = true;
      break;
    case ABS_MT_POSITION_X:
      move(slot.firstX, slot.x, ToScreen(event.value, 0.31));
      break;
    case ABS_MT_POSITION_Y:
      move(slot.firstY, slot.y, ToScreen(event.value, 0.18));
      break;
  }
}

void TouchDecoder::HandleKey(int code, int value) {
  switch (code) {
    case KEY_ESC:
    case KEY_LEFTMETA:
    case KEY_RIGHTMETA:
    case BTN_RIGHT:
    case BTN_MIDDLE:
      return;
    case BTN_LEFT:
      return MovePointer(0, 0, 1, value);
  }
  constexpr int kRepeated = 2;
  if (value == 0) return;
  if (gnUseCard != 1) {  // the keys of a reader spell its card's number
    std::printf("ev.code==%lx\n", static_cast<unsigned long>(code));
    DebugLog("test/km_sys", __LINE__, "key %d pressed", code);
  }
  KMMsg msg{};
  msg.code = KM_MSG_KEYDOWN;
  msg.wParam = code;
  msg.lParam = value == kRepeated ? kKeyRepeats : intptr_t(GetTickCount());
  Queue(msg);
}

void TouchDecoder::MovePointer(int dx, int dy, int change, int buttons) {
  if (!cur_input) return;
  cur_input->usbeventmouse_update(dx, dy, change, buttons);
  KMLWEvent event;
  if (KM_GetLWEvent(kFromEventDevice, &event)) ParseEvent(&event);
}

void TouchDecoder::BeginTouch() {
  KMMsg& msg = slots_[current_].msg;
  timeval now;
  gettimeofday(&now, nullptr);
  msg.hwnd = reinterpret_cast<void*>(1);
  msg.wParam = GetTickCount();
  msg.seconds = static_cast<int32_t>(now.tv_sec);
  msg.microseconds = static_cast<int32_t>(now.tv_usec);
  released_ = false;
}

// ---- Frames

void TouchDecoder::Frame() {
  int active = 0;
  for (Slot& slot : slots_) {
    if (!slot.active) continue;
    ++active;
    // An axis that equals its last reported value is left out by the panel, so the kept x or y is
    // the start. Otherwise the next record on that axis would pass for the first.
    if (slot.firstX == -1) slot.firstX = slot.x;
    if (slot.firstY == -1) slot.firstY = slot.y;
    slot.msg.code = slot.pending;
    slot.msg.wParam = GetTickCount();
    slot.msg.lParam = PenPosition(slot.x, slot.y);
    slot.direction = DirectionOf(slot.firstX - slot.x, slot.firstY - slot.y);
  }
  if (active == 1) ++singleFrames_;
  Route(active);
  if (released_) {
    // A short touch is still held when it ends: after three single frames its messages lie in
    // places 1 to 3 and go out here. After four, Hold has already sent them and the places are
    // empty.
    if (singleFrames_ < kLongFrames) ReleaseHeld();
    singleFrames_ = 0;
  }
  for (int i = 0; i < kTouchSlots; ++i) {
    Slot& slot = slots_[i];
    bool stays = slot.pending == MSG_LBUTTONDOWN || slot.pending == MSG_MOUSEMOVE;
    // The place stays: of the next finger the panel reports only what differs from this one.
    if (!stays && (i == current_ || released_)) slot = {.x = slot.x, .y = slot.y};
  }
}

void TouchDecoder::Route(int active) {
  const Slot& first = slots_[0];
  const TouchScene scene = Scene();
  if (gbKTVError == 0 && !gnDouble && scene == TouchScene::kPads) return RouteToPads(active);
  // Finger 0 alone acts as the pen. The second test lets its release or a gesture's code through
  // even while other fingers are active; its presses and moves are then not sent.
  if ((active == 1 && first.active) ||
      (first.msg.code != MSG_LBUTTONDOWN && first.msg.code != MSG_MOUSEMOVE)) {
    return Hold(first.msg);
  }
  if (active == 2 && first.active && slots_[1].active && scene == TouchScene::kPage) StepVolume();
}

// The pads take three fingers at once. Fingers both on and off the pads: one of them goes its usual way.
void TouchDecoder::RouteToPads(int active) {
  if (active == 1 && slots_[0].active) return Queue(slots_[0].msg);
  const Slot* on = nullptr;
  const Slot* off = nullptr;
  TouchPoint points[3];
  // Counting down makes the lowest slot win as on and as off. Slots 3 and 4 take no part, and an
  // absent finger becomes {0, -1, -1}.
  for (int i = 2; i >= 0; --i) {
    const Slot& slot = slots_[i];
    points[i] = {0, -1, -1};
    if (!slot.active) continue;
    points[i] = {slot.msg.code, slot.x, slot.y};
    (IsOnPads(slot.x, slot.y) ? on : off) = &slot;
  }
  if (on && off) return Queue(gInputSlots.padHeld && gInputSlots.padHeld() ? on->msg : off->msg);
  if (gInputSlots.activity) gInputSlots.activity();
  if (gInputSlots.padTouch) gInputSlots.padTouch(points);
}

void TouchDecoder::StepVolume() {
  // One finger's direction is enough, and up wins if the two disagree. A purely horizontal swipe
  // changes nothing here and is left to EndTouch.
  const int directions = slots_[0].direction | slots_[1].direction;
  if (!(directions & (kUp | kDown))) return;
  const int step = directions & kUp ? 1 : -1;
  DebugLog("test/km_sys", __LINE__, step > 0 ? "two fingers: louder" : "two fingers: softer");
  // With 0 pending, a frame in which finger 0 reports nothing new takes the way through Hold and
  // is dropped in Queue, so resting fingers do not step again.
  slots_[0].pending = 0;
  TakeTouch();
  if (gInputSlots.volumeStep) gInputSlots.volumeStep(step);
  gMultiPointDCInfoDone[kVolumeHint] = 1;
}

void TouchDecoder::Hold(const KMMsg& msg) {
  // Frame counts before it routes, so the first single frame lands in held_[1]. The fourth is
  // stored and sends what is held; from the fifth on messages pass directly. The count is the
  // index, so held_ needs at least kLongFrames places.
  if (singleFrames_ >= kLongFrames) return Send(msg);
  held_[singleFrames_] = msg;
  if (singleFrames_ == kLongFrames - 1) ReleaseHeld();
}

void TouchDecoder::ReleaseHeld() {
  // Places are filled in the order of the frames, so this keeps a press before its moves. The -1
  // stops a second call from sending them again.
  for (KMMsg& msg : held_) {
    Send(msg);
    msg = {};
    msg.code = -1;
  }
}

void TouchDecoder::Send(const KMMsg& msg) {
  if (msg.code == MSG_LBUTTONDOWN) hasPressed_ = true;
  if (msg.code == MSG_LBUTTONUP) hasPressed_ = false;
  Queue(msg);
}

// The first finger may have come long before the others. What it holds by then is let go outside of every
// window.
void TouchDecoder::TakeTouch() {
  for (KMMsg& msg : held_) msg.code = -1;
  // A press that was still held has reached nobody, and emptying held_ is enough. After a fourth
  // single frame it has been sent and needs the release below.
  if (!hasPressed_) return;
  KMMsg release{};
  release.code = MSG_LBUTTONUP;
  release.wParam = GetTickCount();
  release.lParam = PenPosition(-1, -1);
  Send(release);
}

// ---- Gestures, recognised when the last finger leaves

void TouchDecoder::EndTouch() {
  const TouchScene scene = Scene();
  if (singleFrames_ < kLongFrames && (scene == TouchScene::kPage || scene == TouchScene::kSelectedSongs)) {
    // Fingers that leave in this very packet still count, as Frame has not yet cleared them. Their
    // directions date from the previous frame.
    int active =
        static_cast<int>(std::count_if(slots_.begin(), slots_.end(), [](auto& slot) { return slot.active; }));
    if (int code = GestureOf(active)) {
      DebugLog("test/km_sys", __LINE__, "gesture of %d fingers: %d", active, code);
      slots_[0].pending = code;
      // Has to come before the next Frame, which puts the gesture's code into held_; emptying it
      // later would lose the gesture.
      TakeTouch();
      if (code == MSG_TWOFINGERSWIPERIGHT) gMultiPointDCInfoDone[kSwipeRightHint] = 1;
    }
  }
  released_ = true;
}

int TouchDecoder::GestureOf(int active) const {
  if (active == 2) return slots_[0].direction & slots_[1].direction & kRight ? MSG_TWOFINGERSWIPERIGHT : 0;
  if (active < 4) return 0;
  auto going = [this](int way) {
    return std::count_if(slots_.begin(), slots_.end(), [way](auto& slot) { return slot.direction & way; });
  };
  // A diagonal finger counts for both of its directions, and the horizontal tests come first: four
  // fingers with kRight | kUp give MSG_FIVESWIPERIGHT.
  if (going(kLeft) >= 4) return MSG_FIVESWIPELEFT;
  if (going(kRight) >= 4) return MSG_FIVESWIPERIGHT;
  if (going(kUp) >= 4) return MSG_FIVESWIPEUP;
  if (going(kDown) >= 4) return MSG_FIVESWIPEDOWN;
  return SpreadGesture();
}

int TouchDecoder::SpreadGesture() const {
  struct Range {
    int low, high;
    void Include(int value) { low = std::min(low, value), high = std::max(high, value); }
  };
  auto rangeOf = [this](int Slot::*value) {
    Range range{slots_[0].*value, slots_[0].*value};
    for (const Slot& slot : slots_) {
      if (slot.active) range.Include(slot.*value);
    }
    return range;
  };
  const Range firstX = rangeOf(&Slot::firstX), firstY = rangeOf(&Slot::firstY);
  const Range x = rangeOf(&Slot::x), y = rangeOf(&Slot::y);
  const int across = SpreadOf(firstX.low, firstX.high, x.low, x.high);
  const int along = SpreadOf(firstY.low, firstY.high, y.low, y.high);
  auto change = [](const Range& a, const Range& b) {
    return std::max(std::abs(a.low - b.low), std::abs(a.high - b.high));
  };
  // An axis changes by the larger shift of its two ends. From 100..500 to 180..340 that is 160,
  // which the vertical scaling makes 90, under the limit of 100 below.
  const int changeX = change(firstX, x), changeY = change(firstY, y) * 720 / 1280;

  if (across & kClosedIn && along & kClosedIn) return MSG_GRABSCREEN;
  if (along & kClosedIn) {
    if (changeX < 100) return MSG_GRABSCREEN;
    // One end rested while the other came closer: 200..600 to 200..400 has kToSmaller and counts
    // as up. If both ends moved inwards, neither bit is set and the result is 0.
    return along & kToSmaller ? MSG_FIVESWIPEUP : along & kToLarger ? MSG_FIVESWIPEDOWN : 0;
  }
  if (across & kClosedIn) {
    if (changeY < 100) return MSG_GRABSCREEN;
    return across & kToSmaller ? MSG_FIVESWIPELEFT : across & kToLarger ? MSG_FIVESWIPERIGHT : 0;
  }
  if (changeX < changeY)
    return across == kToLarger ? MSG_FIVESWIPERIGHT : across == kToSmaller ? MSG_FIVESWIPELEFT : 0;
  if (changeY < changeX)
    return along == kToSmaller ? MSG_FIVESWIPEUP : along == kToLarger ? MSG_FIVESWIPEDOWN : 0;
  return 0;
}

// ---- Devices

namespace {

class EventDevice {
 public:
  // O_NONBLOCK keeps this from waiting for a pipe's writer. The reading end must be opened first,
  // since a non-blocking open for writing fails while a pipe has no reader.
  explicit EventDevice(const char* path) : fd_(open(path, O_RDONLY | O_NONBLOCK | O_CLOEXEC)) {
    struct stat info;
    // A pipe in a device's place must outlive its writers: hold its other end open.
    if (fd_ >= 0 && fstat(fd_, &info) == 0 && S_ISFIFO(info.st_mode))
      other_ = open(path, O_WRONLY | O_NONBLOCK | O_CLOEXEC);
  }
  ~EventDevice() {
    if (fd_ >= 0) close(fd_);
    if (other_ >= 0) close(other_);
  }
  EventDevice(const EventDevice&) = delete;

  explicit operator bool() const { return fd_ >= 0; }

  void LookForMultiTouch() const {
    char name[256] = "";
    ioctl(fd_, EVIOCGNAME(sizeof name - 1), name);
    for (const char* panel : {"Silicon Works MultiTouch-SW3711", "STMicroelectronics"}) {
      if (strcasecmp(name, panel) == 0) gMultiTouchUse = 1;
    }
    DebugLog("test/km_sys", __LINE__, "buf ========== %s,gMultiTouchUse == %d\n", name,
             gMultiTouchUse.load());
  }

  // Waits for the next record. False: the device has gone, or the thread is to stop.
  bool Read(input_event* event, const Worker& self) const {
    // The wait has no time limit, so the worker's descriptor is watched too. A poll interrupted by
    // a signal also gives false, and USBEvent then reopens the device.
    pollfd waiting[] = {{fd_, POLLIN, 0}, {self.Descriptor(), POLLIN, 0}};
    if (poll(waiting, 2, -1) < 0 || self.Stopping()) return false;
    return read(fd_, event, sizeof *event) == sizeof *event;
  }

 private:
  int fd_, other_ = -1;
};

}  // namespace

void USBEvent(const char* path, Worker& self) {
  // Outlives the single device, so that DeviceOpened can end a touch which was cut off when the
  // previous one went.
  TouchDecoder decoder;
  while (!self.Stopping()) {
    if (access(path, F_OK) != 0) {
      self.Wait(1000);
      continue;
    }
    EventDevice device(path);
    if (!device) {
      self.Wait(1000);
      DebugLog("test/km_sys", __LINE__, "open usb fail");
      continue;
    }
    device.LookForMultiTouch();
    DebugLog("test/km_sys", __LINE__, "open usb sucess");
    decoder.DeviceOpened();
    input_event event;
    while (device.Read(&event, self)) decoder.Handle(event);
    if (!self.Stopping()) DebugLog("test/km_sys", __LINE__, "read event failed -------\n");
  }
}

void USBNewEventLoop(Worker& self) { USBEvent("/dev/event0", self); }
void USBInputEventLoop(Worker& self) { USBEvent("/dev/event1", self); }
void USBInput2EventLoop(Worker& self) { USBEvent("/dev/event2", self); }

}  // namespace ktv
