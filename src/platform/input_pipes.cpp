/*
 * Writes touches as Linux input events to a named pipe and translates USB key numbers into Linux
 * key codes. Events gather in a frame through Add; Send closes the frame with a SYN_REPORT and
 * hands it over in one write, or drops it if nobody reads. TouchPanel gives a finger a slot while
 * it is down, remembers its place and counts the fingers for BTN_TOUCH. Down must come before Move
 * and Up, which ignore unknown fingers.
 */
#include "platform/input_pipes.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <iterator>

namespace ktv {
namespace {

// Accepts nothing but an existing pipe, so no ordinary file is written to by mistake. With
// O_NONBLOCK the opening fails at once while nobody reads, where it would otherwise wait.
int OpenPipe(const char* path) {
  struct stat info;
  if (stat(path, &info) != 0 || !S_ISFIFO(info.st_mode)) return -1;
  return open(path, O_WRONLY | O_NONBLOCK | O_CLOEXEC);
}

// The panel's raw positions are eight times finer, and the program takes 0.31 or 0.18 of a pixel for each
// step.
int RawPosition(int pixel, double step) {
  // Pixel 31 at 0.31 gives 100 steps, which the 0.01 lifts to 101, so 808: the program then gets
  // 31.31, inside the pixel and not on its edge.
  return std::clamp(int(std::ceil(pixel / step + 0.01)) * 8, 0, 32767);
}

// By the numbers of a USB keyboard's keys; each line ends with the number of its first one.
// clang-format off
constexpr uint16_t kKeyCodes[] = {
    0, 0, 0, 0, KEY_A, KEY_B, KEY_C, KEY_D, KEY_E, KEY_F, KEY_G, KEY_H, KEY_I, KEY_J, KEY_K, KEY_L,          // 0
    KEY_M, KEY_N, KEY_O, KEY_P, KEY_Q, KEY_R, KEY_S, KEY_T, KEY_U, KEY_V, KEY_W, KEY_X, KEY_Y, KEY_Z,        // 16
    KEY_1, KEY_2, KEY_3, KEY_4, KEY_5, KEY_6, KEY_7, KEY_8, KEY_9, KEY_0, KEY_ENTER, KEY_ESC, KEY_BACKSPACE,  // 30
    KEY_TAB, KEY_SPACE, KEY_MINUS, KEY_EQUAL, KEY_LEFTBRACE, KEY_RIGHTBRACE, KEY_BACKSLASH, KEY_BACKSLASH,   // 43
    KEY_SEMICOLON, KEY_APOSTROPHE, KEY_GRAVE, KEY_COMMA, KEY_DOT, KEY_SLASH, KEY_CAPSLOCK,                   // 51
    KEY_F1, KEY_F2, KEY_F3, KEY_F4, KEY_F5, KEY_F6, KEY_F7, KEY_F8, KEY_F9, KEY_F10, KEY_F11, KEY_F12,       // 58
    KEY_SYSRQ, KEY_SCROLLLOCK, KEY_PAUSE, KEY_INSERT, KEY_HOME, KEY_PAGEUP, KEY_DELETE, KEY_END,             // 70
    KEY_PAGEDOWN, KEY_RIGHT, KEY_LEFT, KEY_DOWN, KEY_UP, KEY_NUMLOCK, KEY_KPSLASH, KEY_KPASTERISK,           // 78
    KEY_KPMINUS, KEY_KPPLUS, KEY_KPENTER, KEY_KP1, KEY_KP2, KEY_KP3, KEY_KP4, KEY_KP5, KEY_KP6, KEY_KP7,     // 86
    KEY_KP8, KEY_KP9, KEY_KP0, KEY_KPDOT};                                                                   // 96
// clang-format on
constexpr int kFirstModifier = 224;
constexpr uint16_t kModifiers[] = {KEY_LEFTCTRL,  KEY_LEFTSHIFT,  KEY_LEFTALT,  KEY_LEFTMETA,
                                   KEY_RIGHTCTRL, KEY_RIGHTSHIFT, KEY_RIGHTALT, KEY_RIGHTMETA};
// A key left out would shift the codes after it.
static_assert(std::size(kKeyCodes) == 100);

}  // namespace

InputPipe::~InputPipe() {
  if (fd_ >= 0) close(fd_);
}

void InputPipe::Add(uint16_t type, uint16_t code, int32_t value) {
  input_event event = {};
  event.type = type;
  event.code = code;
  event.value = value;
  frame_.push_back(event);
}

void InputPipe::Send() {
  Add(EV_SYN, SYN_REPORT, 0);
  if (fd_ < 0) fd_ = OpenPipe(path_);
  ssize_t size = frame_.size() * sizeof(input_event);
  if (fd_ >= 0 &&
      write(fd_, frame_.data(), size) != size) {  // its reader has gone: look again at the next frame
    close(fd_);
    fd_ = -1;
  }
  frame_.clear();
}

int TouchPanel::SlotOf(int64_t finger) const {
  const int64_t* found = std::find(fingers_, fingers_ + kSlots, finger);
  return found == fingers_ + kSlots ? -1 : int(found - fingers_);
}

void TouchPanel::Place(int slot, int x, int y) {
  places_[slot] = {x, y};
  pipe_.Add(EV_ABS, ABS_MT_SLOT, slot);
  pipe_.Add(EV_ABS, ABS_MT_POSITION_X, RawPosition(x, 0.31));
  pipe_.Add(EV_ABS, ABS_MT_POSITION_Y, RawPosition(y, 0.18));
}

// A finger that is down already is lifted first, or it would hold two slots. When no slot is free
// the finger is ignored, and so are its later moves and lift.
void TouchPanel::Down(int64_t finger, int x, int y) {
  if (SlotOf(finger) >= 0) Up(finger);
  int slot = SlotOf(kFree);
  if (slot < 0) return;
  fingers_[slot] = finger;
  pipe_.Add(EV_ABS, ABS_MT_SLOT, slot);
  // Sixteen bits keep the id from becoming -1, which means lifted.
  pipe_.Add(EV_ABS, ABS_MT_TRACKING_ID, lastTouch_++ & 0xffff);
  Place(slot, x, y);
  if (++down_ == 1) pipe_.Add(EV_KEY, BTN_TOUCH, 1);
  pipe_.Send();
}

void TouchPanel::Move(int64_t finger, int x, int y) {
  int slot = SlotOf(finger);
  if (slot < 0) return;
  Place(slot, x, y);
  pipe_.Send();
}

void TouchPanel::Up(int64_t finger) {
  int slot = SlotOf(finger);
  if (slot < 0) return;
  fingers_[slot] = kFree;
  pipe_.Add(EV_ABS, ABS_MT_SLOT, slot);
  pipe_.Add(EV_ABS, ABS_MT_TRACKING_ID, -1);
  if (--down_ > 0) return pipe_.Send();
  pipe_.Add(EV_KEY, BTN_TOUCH, 0);
  pipe_.Send();
  pipe_.Send();  // a lift is reported with the frame after it
}

// Sends the remembered places of the fingers that are down once more; slots and tracking ids stay
// as they are.
void TouchPanel::Rest() {
  if (!down_) return;
  for (int slot = 0; slot < kSlots; ++slot) {
    if (fingers_[slot] != kFree) Place(slot, places_[slot].x, places_[slot].y);
  }
  pipe_.Send();
}

// USB key 4 gives KEY_A and 225, the second modifier, KEY_LEFTSHIFT; numbers between the two
// tables or outside them give 0.
uint16_t KeyCodeOf(int usbKey) {
  if (usbKey >= 0 && usbKey < int(std::size(kKeyCodes))) return kKeyCodes[usbKey];
  int modifier = usbKey - kFirstModifier;
  return modifier >= 0 && modifier < int(std::size(kModifiers)) ? kModifiers[modifier] : 0;
}

}  // namespace ktv
