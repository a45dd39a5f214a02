// The pointer, the serial button panel, and the way from input events to messages.

#include "widget/input.h"

#include <poll.h>
#include <strings.h>
#include <sys/resource.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>

#include "device/box.h"
#include "device/clock.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/serial.h"
#include "device/worker.h"
#include "widget/cursor.h"
#include "widget/messages.h"

namespace ktv {

InputSlots gInputSlots;
KMInput* cur_input = nullptr;
int gnShallVer = 0;
std::atomic<int> serial_fd = -1;
std::atomic<int> serial_timeout = 20;
std::atomic<int> gMultiTouchUse = 0;
std::atomic<int> gMultiPointDCInfoDone[kGestureHints];

namespace {

CriticalSection gParseEventMutex = PTHREAD_MUTEX_INITIALIZER;  // messages enter the ring one at a time

// ---- The pointer: moved by the event devices' threads, read by the cursor

struct Pointer {
  bool present = false;  // a mouse type was chosen
  int xpos = 0, ypos = 0;
  int minx = 0, maxx = 0, miny = 0, maxy = 0;  // inclusive
  int buttons = 0;
  int oldbutton = 0;    // of the event before
  uint32_t status = 2;  // with kLeftHeld and kRightHeld
};
constexpr uint32_t kLeftHeld = 0x1000, kRightHeld = 0x2000, kHeldBits = 0xF000;

Pointer gPointer;
CriticalSection gPointerLock = PTHREAD_MUTEX_INITIALIZER;

void Clamp(Pointer& p) {
  p.xpos = std::min(std::max(p.xpos, p.minx), p.maxx);
  p.ypos = std::min(std::max(p.ypos, p.miny), gnShallVer ? 680 : p.maxy);
  if (gnShallVer && p.ypos >= 624 && p.xpos > 448) p.xpos = 449;
}

uint8_t Buff = 0;  // the last byte of the button panel

}  // namespace

int usbeventmouse_update(int dx, int dy, int change, int buttons) {
  LockGuard guard(gPointerLock);
  Pointer& p = gPointer;
  if (!p.present) return 0;
  if (change > 0) p.buttons = buttons;
  p.xpos += dx;
  p.ypos += dy;
  Clamp(p);
  return 1;
}

void mouse_getxy(int* x, int* y) {
  LockGuard guard(gPointerLock);
  *x = gnShallVer ? gPointer.maxy - gPointer.ypos : gPointer.xpos;
  *y = gnShallVer ? gPointer.xpos : gPointer.ypos;
}

void mouse_setposition(int x, int y) {
  LockGuard guard(gPointerLock);
  Pointer& p = gPointer;
  if (!p.present) return;
  int column = gnShallVer ? y : x, row = gnShallVer ? p.maxy - x : y;
  p.xpos = std::min(std::max(column, p.minx), p.maxx);
  p.ypos = std::min(std::max(row, p.miny), p.maxy);
}

int mouse_getbutton() {
  LockGuard guard(gPointerLock);
  return gPointer.buttons;
}

void mouse_setrange(int minX, int minY, int maxX, int maxY) {
  LockGuard guard(gPointerLock);
  Pointer& p = gPointer;
  if (!p.present || gnShallVer) return;
  p.minx = minX;
  p.miny = minY;
  p.maxx = maxX;
  p.maxy = maxY;
  p.xpos = (minX + maxX) / 2;
  p.ypos = (minY + maxY) / 2;
}

int InitNativeInput(KMInput* input, const char*, const char* type) {
  *input = {usbeventmouse_update, mouse_getxy, mouse_setposition, mouse_getbutton,
            mouse_setrange,       SendLight,   Serialwait_event};
  LockGuard guard(gPointerLock);
  gPointer = {};
  gPointer.present = strncasecmp(type, "ps2", 3) == 0;
  if (gnShallVer) {
    gPointer.minx = 0, gPointer.maxx = 459, gPointer.miny = 40, gPointer.maxy = 720;
  } else {
    gPointer.minx = 8, gPointer.maxx = 1247, gPointer.miny = 8, gPointer.maxy = 687;
  }
  return 1;
}

void TermNativeInput() {
  LockGuard guard(gPointerLock);
  gPointer.present = false;
}

// ---- Events

namespace {

// A move counts only while a button is held.
bool GetPointerEvent(KMLWEvent* event) {
  int buttons = 0;
  bool moved = RefreshCursor(&event->x, &event->y, &buttons);
  event->type = kPointer;
  event->event = 0;
  LockGuard guard(gPointerLock);
  event->pointerStatus = gPointer.status;
  if (moved && buttons) return true;
  if (buttons == gPointer.oldbutton) return false;
  event->event = buttons ? 1 : 2;
  gPointer.oldbutton = buttons;
  gPointer.status &= ~kHeldBits;
  if (buttons & kLeftButton) gPointer.status |= kLeftHeld;
  if (buttons & kRightButton) gPointer.status |= kRightHeld;
  event->pointerStatus = gPointer.status;
  return true;
}

int CodeOfPointerEvent(int event) {
  switch (event) {
    case 1:
      return MSG_LBUTTONDOWN;
    case 2:
      return MSG_LBUTTONUP;
    case 3:
      return MSG_LBUTTONDBLCLK;
    case 16:
      return MSG_RBUTTONDOWN;
    case 32:
      return MSG_RBUTTONUP;
    case 48:
      return MSG_RBUTTONDBLCLK;
    default:
      return MSG_MOUSEMOVE;
  }
}

}  // namespace

int KM_GetLWEvent(int sources, KMLWEvent* event) {
  *event = {};
  if (sources & kFromEventDevice && GetPointerEvent(event)) return 1;
  if (sources & kFromSerialPanel) {
    event->type = kSerialPanel;
    event->x = Buff;
    return 1;
  }
  return 0;
}

int ParseEvent(const KMLWEvent* event) {
  KMMsg msg{};
  msg.hwnd = reinterpret_cast<void*>(1);
  timeval now;
  gettimeofday(&now, nullptr);
  msg.seconds = static_cast<int32_t>(now.tv_sec);
  msg.microseconds = static_cast<int32_t>(now.tv_usec);
  switch (event->type) {
    case kTimeOut:
      msg.wParam = event->count;
      break;
    case kKey:
      msg.code = event->event == 1 ? KM_MSG_KEYDOWN : MSG_KEYUP;
      msg.wParam = event->x;
      msg.lParam = event->y;
      break;
    case kRemote:
      msg.code = MSG_KEYUP;
      msg.wParam = event->x;
      msg.lParam = 0x8000;
      break;
    case kPointer:
      if (gnIsChangeSkin) return 0;
      msg.code = CodeOfPointerEvent(event->event);
      msg.wParam = GetTickCount();
      msg.lParam = PenPosition(event->x, event->y);
      break;
    case kSerialPanel:
      msg.code = MSG_SERIAL;
      msg.wParam = event->x;
      break;
    default:
      return 0;
  }
  LockGuard guard(gParseEventMutex);
  return KM_QueueMessage(&msg);
}

// ---- The serial button panel

int Serialwait_event(int, int) {
  pollfd line{serial_fd, POLLIN, 0};
  if (line.fd <= 0) return 0;
  if (poll(&line, 1, serial_timeout) <= 0) return 0;
  if (read(line.fd, &Buff, 1) != 1) {
    SleepMs(20);  // the line has gone; its owner opens it again
    return 0;
  }
  DebugLog("test/km_sys", __LINE__, "serial recv  0x%x\n", Buff);
  return kFromSerialPanel;
}

void SerialEventLoop(Worker& self) {
  setpriority(PRIO_PROCESS, 0, -17);  // refused without the right to it: no harm
  while (self.Wait(1)) {
    KMLWEvent event;
    if (cur_input && cur_input->serial_wait(0, 0) & kFromSerialPanel &&
        KM_GetLWEvent(kFromSerialPanel, &event)) {
      ParseEvent(&event);
    }
  }
}

void Set_Speed(int fd, int rate) { set_speed(fd, rate); }

int Set_Parity(int fd, int dataBits, int stopBits, int parity) {
  termios line;
  if (tcgetattr(fd, &line) != 0 || SetSerialFrame(line, dataBits, stopBits, parity)) return 0;
  if (parity == 'n' || parity == 'N') line.c_iflag = 0;
  if (parity != 'n') {
    line.c_iflag |= INPCK;
    line.c_cc[VTIME] = 10;
    line.c_cc[VMIN] = 0;
  }
  tcflush(fd, TCIFLUSH);
  return tcsetattr(fd, TCSANOW, &line) == 0;
}

}  // namespace ktv
