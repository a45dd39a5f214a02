// Input devices: touch panels, mice, keyboards and the serial button panel become messages of the main queue.
#pragma once

#include <atomic>
#include <cstdint>

namespace ktv {

class Worker;  // device/worker.h

// ---- What the higher modules do for the input devices. They fill the slots before the threads start.

struct TouchPoint {
  int code;  // 1 down, 2 up, 4 moved, 0 nothing
  int x, y;
};
// What the guest has before him: no view yet, a page, the piano or drum pads, the selected songs, another
// pop-up.
enum class TouchScene { kNone, kPage, kPads, kSelectedSongs, kOtherPopUp };

struct InputSlots {
  void (*windowProc)(int code, intptr_t wParam, intptr_t lParam);
  void (*light)(int code);  // light, effect and key codes for the room's serial devices; from any thread
  void (*activity)();       // the guest is there
  TouchScene (*scene)();
  void (*volumeStep)(int direction);  // +1 louder, -1 softer
  bool (*padHeld)();
  void (*padTouch)(const TouchPoint (&points)[3]);
};
extern InputSlots gInputSlots;

// ---- The input record: one operation for each thing that the drivers offer

struct KMInput {
  int (*mouse_update)();
  int (*usbmouse_update)();
  int (*usbeventmouse_update)(int dx, int dy, int change, int buttons);
  void (*mouse_getxy)(int* x, int* y);
  void (*mouse_setposition)(int x, int y);
  int (*mouse_getbutton)();
  void (*mouse_setrange)(int minX, int minY, int maxX, int maxY);
  void (*mouse_suspend)();
  int (*mouse_resume)();
  int (*keyboard_update)();
  uint8_t* (*keyboard_getstate)();
  void (*keyboard_suspend)();
  int (*keyboard_resume)();
  void (*set_leds)(int code);  // SendLight, see there
  int (*IR_update)();
  int (*IR_getstate)();
  void (*IR_suspend)();
  int (*IR_resume)();
  int (*wait_event)(int mask, int timeout);
  int (*usbwait_event)(int mask, int timeout);
  int (*serial_wait)(int mask, int timeout);
};
extern KMInput* cur_input;  // null before KM_Init

// Does nothing while nobody has filled the slot.
inline void SendLight(int code) {
  if (gInputSlots.light) gInputSlots.light(code);
}

int InitNativeInput(KMInput* input, const char* device, const char* type);
void TermNativeInput();

enum MouseButtons : int { kRightButton = 1, kLeftButton = 4 };
int usbeventmouse_update(int dx, int dy, int change, int buttons);
void mouse_getxy(int* x, int* y);
void mouse_setposition(int x, int y);
int mouse_getbutton();
void mouse_setrange(int minX, int minY, int maxX, int maxY);  // moves the pointer to the middle
void mouse_suspend();                                         // closes the line of a PS/2 mouse
int mouse_resume();
extern int gnShallVer;  // turned pointer axes, see SetShallVersion

// ---- Events

enum InputEventType : int32_t { kTimeOut = 0, kKey = 1, kPointer = 2, kRemote = 4, kSerialPanel = 8 };
enum InputSource : int {
  kFromRemote = 0x01,
  kFromKeyboard = 0x02,
  kFromMouse = 0x04,
  kFromUSBMouse = 0x08,
  kFromSerialPanel = 0x10,
  kFromEventDevice = 0x20
};

struct KMLWEvent {
  int32_t type;  // InputEventType
  int32_t count;
  uint32_t status;
  int32_t event;  // key: 1 down, 2 up; pointer: 0 move, 1 and 2 left, 3 double click, 16, 32 and 48 right
  int32_t x;      // key, remote: its code; serial panel: the byte
  int32_t y;      // key: its status
  uint32_t pointerStatus;
};

int KM_GetLWEvent(int sources, KMLWEvent* event);  // 1 with news from one of the sources
int ParseEvent(const KMLWEvent* event);            // makes a message of it; 0 when none was queued
void PrintKeyCode(int code);                       // a key of the button panel, as if the remote had sent it
void Alarm_Handler();                              // for a signal that a child has ended: notes it in the log

// Threads of the classic devices (classic_input.h): the PS/2 line with the remote, and the USB mouse's
// stream.
void EventLoop(Worker& self);
void USBEventLoop(Worker& self);

// ---- The serial button panel /dev/ttyAMA0

extern std::atomic<int> serial_fd;            // -1 until the room's serial set-up has opened it
extern std::atomic<int> serial_timeout;       // milliseconds that one wait takes
int Serialwait_event(int mask, int timeout);  // kFromSerialPanel with a byte, else 0
void SerialEventLoop(Worker& self);           // the panel's thread

void Set_Speed(int fd, int rate);
int Set_Parity(int fd, int dataBits, int stopBits, int parity);

// ---- Event devices

extern std::atomic<int> gMultiTouchUse;  // 1: a multi-touch panel is in use, the serial panel is not needed

// Hints at gestures that the guest knows by now, by number of the hint: 1 volume, 2 swipe to the right.
constexpr int kGestureHints = 10;
extern std::atomic<int> gMultiPointDCInfoDone[kGestureHints];

// The thread of one event device: reads it and opens it again whenever it comes back.
void USBEvent(const char* path, Worker& self);
void USBNewEventLoop(Worker& self);     // /dev/event0
void USBInputEventLoop(Worker& self);   // /dev/event1
void USBInput2EventLoop(Worker& self);  // /dev/event2

}  // namespace ktv
