// Classic input devices: a keyboard and a mouse on one PS/2 line (the bridge), a mouse on a line of its own,
// the byte stream of a USB mouse, an infra-red remote. Nothing opens them at start. Who has one opens its
// line and runs EventLoop or USBEventLoop; each line is read by one thread.
#pragma once

#include <cstddef>
#include <cstdint>

namespace ktv {

// ---- Drivers

struct KeyDriver {
  int (*open)();  // the descriptor or -1
  void (*close)();
  void (*modifiers)(int* modifiers);
  int (*read)(uint8_t* byte, int* modifiers);  // 1 with a byte, 0 without, -1 on an error
  void (*suspend)();
  int (*resume)();
};
extern const KeyDriver kbddev_tty;  // the keyboard on the bridge
extern const KeyDriver IR_tty;      // the remote, /dev/psauxir

struct MouseDriver {
  int (*open)(const char* path);  // the descriptor or -1
  void (*close)();
  int (*buttons)();  // the bits that it can report
  void (*acceleration)(int* scale, int* threshold);
  int (*read)(int* dx, int* dy,
              int* buttons);  // 1 with a packet, 0 at the end, -1 on an error or out of step
  void (*suspend)();
  int (*resume)();
};
extern const MouseDriver mousedev_PS2;

// Of a delta, the part above the threshold is multiplied.
struct MouseAcceleration {
  int scale = 1, thresh = 100;
  int operator()(int delta) const;
};
extern MouseAcceleration gMouseAcceleration;

// ---- Operations of the input record. The updates answer 0 when there is no news.

int mouse_update();
int usbmouse_update();
int keyboard_update();         // the number of keys
uint8_t* keyboard_getstate();  // one byte a key: 1 while it is down
void keyboard_suspend();
int keyboard_resume();
int IR_update();  // the key's code
int IR_getstate();
void IR_suspend();
int IR_resume();
int wait_event(int mask, int timeout);     // the InputSource that has news
int usbwait_event(int mask, int timeout);  // kFromUSBMouse or 0

// ---- The bridge and the USB stream

enum BridgeDevice : int { kBridgeKeyboard = 1, kBridgeMouse = 2 };
extern int ps2_fd, usb_fd;  // -1 while closed
extern int InputDev;        // whose bytes follow on the bridge

int Open_Dev(const char* path);
int Dev_Init();  // the USB mouse on /dev/event0
int Send_Data(const void* bytes, size_t size);
int Recv_Data(int fd, void* buffer, size_t size);  // what came within a short time; 0 when nothing did
int LS_Get_Input_Command();

int ps2_init(uint8_t first,
             uint8_t second);  // 0 accepted, 1 to send again, -1 refused; 0xFF: no such command
int init_mouse();              // these: 0, or -1 when nobody answers
int init_keyboard();
int init_scm(int mode);

}  // namespace ktv
