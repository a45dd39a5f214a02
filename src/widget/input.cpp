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
#include "widget/classic_input.h"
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
  const MouseDriver* mousedev = nullptr;  // null: no mouse type was chosen
  int xpos = 0, ypos = 0;
  int minx = 0, maxx = 0, miny = 0, maxy = 0;  // inclusive
  int buttons = 0;
  int oldbutton = 0;    // of the event before
  uint32_t status = 2;  // with kLeftHeld and kRightHeld
};
constexpr uint32_t kLeftHeld = 0x1000, kRightHeld = 0x2000, kHeldBits = 0xF000;

Pointer gPointer;
// A default pthread mutex: a thread that holds it must not lock it again. The mouse functions
// below lock it themselves, so code inside a guard works on gPointer directly instead of calling
// them.
CriticalSection gPointerLock = PTHREAD_MUTEX_INITIALIZER;

// The caller holds gPointerLock. With gnShallVer set, a fixed 680 replaces maxy as the limit, and
// near that end the column is limited too: at xpos 455, ypos 650 the pointer is put back to 449,
// while at ypos 600 it may stay at 455.
void Clamp(Pointer& p) {
  p.xpos = std::min(std::max(p.xpos, p.minx), p.maxx);
  p.ypos = std::min(std::max(p.ypos, p.miny), gnShallVer ? 680 : p.maxy);
  if (gnShallVer && p.ypos >= 624 && p.xpos > 448) p.xpos = 449;
}

uint8_t Buff = 0;  // the last byte of the button panel

}  // namespace

// Takes relative steps and cuts the sum to the range after each one. The buttons are replaced just
// when change is positive, so a pure move leaves a held button held. Without a mouse driver
// nothing changes and the result is 0.
int usbeventmouse_update(int dx, int dy, int change, int buttons) {
  LockGuard guard(gPointerLock);
  Pointer& p = gPointer;
  if (!p.mousedev) return 0;
  if (change > 0) p.buttons = buttons;
  p.xpos += dx;
  p.ypos += dy;
  Clamp(p);
  return 1;
}

// With gnShallVer the axes are swapped and one is mirrored: with maxy 720, a pointer at xpos 100,
// ypos 680 is told as x 40, y 100.
void mouse_getxy(int* x, int* y) {
  LockGuard guard(gPointerLock);
  *x = gnShallVer ? gPointer.maxy - gPointer.ypos : gPointer.xpos;
  *y = gnShallVer ? gPointer.xpos : gPointer.ypos;
}

// Inverse of mouse_getxy: turned, with maxy 720, x 40 and y 100 become row 680 and column 100.
void mouse_setposition(int x, int y) {
  LockGuard guard(gPointerLock);
  Pointer& p = gPointer;
  if (!p.mousedev) return;
  int column = gnShallVer ? y : x, row = gnShallVer ? p.maxy - x : y;
  p.xpos = std::min(std::max(column, p.minx), p.maxx);
  p.ypos = std::min(std::max(row, p.miny), p.maxy);
}

int mouse_getbutton() {
  LockGuard guard(gPointerLock);
  return gPointer.buttons;
}

// Ignored in turned mode, which keeps the range from InitNativeInput. The old position could lie
// outside the new range, so the pointer goes to the middle: 8 to 1247 gives 627, rounded down.
void mouse_setrange(int minX, int minY, int maxX, int maxY) {
  LockGuard guard(gPointerLock);
  Pointer& p = gPointer;
  if (!p.mousedev || gnShallVer) return;
  p.minx = minX;
  p.miny = minY;
  p.maxx = maxX;
  p.maxy = maxY;
  p.xpos = (minX + maxX) / 2;
  p.ypos = (minY + maxY) / 2;
}

void mouse_suspend() {
  LockGuard guard(gPointerLock);
  if (gPointer.mousedev) gPointer.mousedev->suspend();
}

int mouse_resume() {
  LockGuard guard(gPointerLock);
  return gPointer.mousedev ? gPointer.mousedev->resume() : 0;
}

// type must not be null; its first three letters decide, in upper or lower case. With another type
// mousedev stays null, and then usbeventmouse_update, mouse_setposition and mouse_setrange do
// nothing.
int InitNativeInput(KMInput* input, const char*, const char* type) {
  *input = {
      .mouse_update = mouse_update,
      .usbmouse_update = usbmouse_update,
      .usbeventmouse_update = usbeventmouse_update,
      .mouse_getxy = mouse_getxy,
      .mouse_setposition = mouse_setposition,
      .mouse_getbutton = mouse_getbutton,
      .mouse_setrange = mouse_setrange,
      .mouse_suspend = mouse_suspend,
      .mouse_resume = mouse_resume,
      .keyboard_update = keyboard_update,
      .keyboard_getstate = keyboard_getstate,
      .keyboard_suspend = keyboard_suspend,
      .keyboard_resume = keyboard_resume,
      .set_leds = SendLight,
      .IR_update = IR_update,
      .IR_getstate = IR_getstate,
      .IR_suspend = IR_suspend,
      .IR_resume = IR_resume,
      .wait_event = wait_event,
      .usbwait_event = usbwait_event,
      .serial_wait = Serialwait_event,
  };
  LockGuard guard(gPointerLock);
  gPointer = {};
  if (strncasecmp(type, "ps2", 3) == 0) {
    gPointer.mousedev = &mousedev_PS2;
    mousedev_PS2.acceleration(&gMouseAcceleration.scale, &gMouseAcceleration.thresh);
  }
  if (gnShallVer) {
    gPointer.minx = 0, gPointer.maxx = 459, gPointer.miny = 40, gPointer.maxy = 720;
  } else {
    gPointer.minx = 8, gPointer.maxx = 1247, gPointer.miny = 8, gPointer.maxy = 687;
  }
  return 1;
}

void TermNativeInput() {
  kbddev_tty.close();
  IR_tty.close();
  LockGuard guard(gPointerLock);
  gPointer.mousedev = nullptr;
}

// ---- Events

namespace {

// The caller holds gPointerLock. The held bits are rebuilt from scratch: buttons 5, left and right
// together, turns status 2 into 0x3002, and buttons 0 brings it back to 2.
void NoteButtons(KMLWEvent* event, int buttons) {
  gPointer.oldbutton = buttons;
  gPointer.status &= ~kHeldBits;
  if (buttons & kLeftButton) gPointer.status |= kLeftHeld;
  if (buttons & kRightButton) gPointer.status |= kRightHeld;
  event->pointerStatus = gPointer.status;
}

// Mice of the classic lines tell every move.
bool GetMouseEvent(KMLWEvent* event) {
  int buttons = 0;
  const bool moved = RefreshCursor(&event->x, &event->y, &buttons);
  event->type = kPointer;
  event->event = 0;
  LockGuard guard(gPointerLock);
  event->pointerStatus = gPointer.status;
  // The bits that differ from the event before: 0 then 4 is a left press, 4 then 0 a left release.
  // A left change goes before a right one in the same look.
  const int changed = buttons ^ gPointer.oldbutton;
  if (changed == 0) return moved;
  if (!(changed & (kLeftButton | kRightButton))) return false;
  if (changed & kLeftButton) {
    event->event = buttons & kLeftButton ? 1 : 2;
  } else {
    event->event = buttons & kRightButton ? 16 : 32;
  }
  NoteButtons(event, buttons);
  return true;
}

// A key that went down or up since the last look; without a change the last one down repeats.
void GetKeyEvent(KMLWEvent* event) {
  // These statics have no lock, so key events belong to one thread, as in EventLoop. One call
  // tells one key: the lowest changed code.
  static uint8_t oldkeystate[256];
  static int olddownkey = 0;
  const uint8_t* state = cur_input->keyboard_getstate();
  auto changed = [&](int key) { return !state[key] != !oldkeystate[key]; };
  int key = 0;
  while (key < 256 && !changed(key)) ++key;
  *event = {};
  event->type = kKey;
  event->event = key == 256 || state[key] ? 1 : 2;
  if (key == 256) {
    key = olddownkey;
    DebugLog("test/km_sys", __LINE__, "key1 down\n");
  }
  if (event->event == 1) olddownkey = key;
  event->x = key;
  {
    LockGuard guard(gPointerLock);
    event->y = static_cast<int32_t>(gPointer.status);
  }
  std::copy_n(state, sizeof oldkeystate, oldkeystate);
}

// Has the drivers read what came; those without news leave the sources.
int SourcesWithNews(int sources, int* remoteKey) {
  // A source without a driver in this table, such as the serial panel, keeps its bit. With
  // kFromRemote and kFromMouse asked (0x05) and the mouse silent, 0x01 remains. The remote's
  // result is also its key code, so it is handed out for the event.
  const struct {
    int source;
    int (*update)();
  } drivers[] = {{kFromUSBMouse, cur_input->usbmouse_update},
                 {kFromMouse, cur_input->mouse_update},
                 {kFromKeyboard, cur_input->keyboard_update},
                 {kFromRemote, cur_input->IR_update}};
  for (const auto& driver : drivers) {
    if (!(sources & driver.source)) continue;
    const int news = driver.update();
    if (news == 0) sources &= ~driver.source;
    if (driver.source == kFromRemote) *remoteKey = news;
  }
  return sources;
}

// A move counts only while a button is held.
bool GetPointerEvent(KMLWEvent* event) {
  int buttons = 0;
  bool moved = RefreshCursor(&event->x, &event->y, &buttons);
  event->type = kPointer;
  event->event = 0;
  LockGuard guard(gPointerLock);
  event->pointerStatus = gPointer.status;
  // A move goes first: oldbutton stays as it was, so a button change in the same look is left for
  // a later call.
  if (moved && buttons) return true;
  if (buttons == gPointer.oldbutton) return false;
  event->event = buttons ? 1 : 2;
  NoteButtons(event, buttons);
  return true;
}

KMLWEvent EventOf(InputEventType type, int event, int code) {
  KMLWEvent made{};
  made.type = type;
  made.event = event;
  made.x = code;
  return made;
}

KMLWEvent RemoteKey(int code) { return EventOf(kRemote, 0x1000, code); }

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

// Gives at most one event, from the first source that has one, even if the drivers of several were
// read. PassOn therefore asks for one source at a time; otherwise the news of the later ones would
// go untold.
int KM_GetLWEvent(int sources, KMLWEvent* event) {
  *event = {};
  int remoteKey = 0;
  if (cur_input) sources = SourcesWithNews(sources, &remoteKey);
  if (!sources) {
    DebugLog("test/km_sys", __LINE__, "event2\n");
    return 0;
  }
  if (sources & kFromUSBMouse && GetMouseEvent(event)) return 1;
  if (sources & kFromEventDevice && GetPointerEvent(event)) return 1;
  if (sources & kFromMouse && GetMouseEvent(event)) return 1;
  if (sources & kFromRemote) {
    *event = RemoteKey(remoteKey);
    return 1;
  }
  if (sources & kFromKeyboard) {
    GetKeyEvent(event);
    return 1;
  }
  if (sources & kFromSerialPanel) {
    *event = EventOf(kSerialPanel, 0, Buff);
    return 1;
  }
  return 0;
}

// Fills the message before taking gParseEventMutex, so threads wait for each other just for the
// entry into the ring. A time-out leaves code at 0; a remote key becomes a key release with 0x8000
// in lParam, where a keyboard key has its status.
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
  // The descriptor is read once, so poll and read use the same one even if the owner replaces
  // serial_fd meanwhile. The arguments have no effect: serial_timeout sets the length of the wait.
  pollfd line{serial_fd, POLLIN, 0};
  if (line.fd <= 0) return 0;
  if (poll(&line, 1, serial_timeout) <= 0) return 0;
  // A closed or failed line also ends the poll, and then the read brings no byte. Buff holds a
  // single byte, so KM_GetLWEvent must fetch it before the next wait overwrites it.
  if (read(line.fd, &Buff, 1) != 1) {
    SleepMs(20);  // the line has gone; its owner opens it again
    return 0;
  }
  DebugLog("test/km_sys", __LINE__, "serial recv  0x%x\n", Buff);
  return kFromSerialPanel;
}

void SerialEventLoop(Worker& self) {
  constexpr int kUntilAnotherLine = 1000;
  setpriority(PRIO_PROCESS, 0, -17);  // refused without the right to it: no harm
  while (self.Wait(1)) {
    // poll skips a negative descriptor, so with serial_fd at -1 the loop just sleeps, and after at
    // most 1000 ms looks for a line opened meanwhile. The worker's descriptor can end the sleep
    // early; self.Wait then decides whether to go on.
    pollfd news[] = {{serial_fd, POLLIN, 0}, {self.Descriptor(), POLLIN, 0}};
    if (poll(news, 2, kUntilAnotherLine) <= 0 || !news[0].revents) continue;
    KMLWEvent event;
    if (cur_input && cur_input->serial_wait(0, 0) & kFromSerialPanel &&
        KM_GetLWEvent(kFromSerialPanel, &event)) {
      ParseEvent(&event);
    }
  }
}

// ---- Classic devices

namespace {

void PassOn(int source) {
  KMLWEvent event;
  if (KM_GetLWEvent(source, &event)) ParseEvent(&event);
}

}  // namespace

void EventLoop(Worker& self) {
  setpriority(PRIO_PROCESS, 0, -17);
  while (!self.Stopping()) {
    const int news = cur_input ? cur_input->wait_event(kFromMouse | kFromKeyboard | kFromRemote, 0) : 0;
    for (int source : {kFromMouse, kFromKeyboard, kFromRemote}) {
      if (news & source) PassOn(source);
    }
  }
}

void USBEventLoop(Worker& self) {
  setpriority(PRIO_PROCESS, 0, -17);
  while (!self.Stopping()) {
    if (cur_input && cur_input->usbwait_event(0x0F, 0)) {
      PassOn(kFromUSBMouse);
    } else {
      // Also the pause while cur_input is still null, so that the loop doesn't spin.
      self.Wait(100);
    }
  }
}

// Just the low byte counts: 0x119 is panel key 25 and becomes 53. A panel key that isn't in the
// table, such as 4, goes on under its own number.
void PrintKeyCode(int code) {
  static constexpr struct {
    uint8_t panel, key;
  } kKeys[] = {{1, 114},  {2, 187},  {3, 115},  {6, 121},  {7, 120},  {8, 122},  {9, 49},   {10, 188},
               {11, 119}, {12, 107}, {13, 52},  {14, 32},  {15, 191}, {16, 112}, {17, 55},  {18, 27},
               {19, 118}, {20, 190}, {21, 56},  {22, 48},  {23, 57},  {24, 19},  {25, 53},  {26, 8},
               {27, 54},  {29, 50},  {30, 9},   {31, 51},  {64, 123}, {66, 123}, {67, 117}, {68, 122},
               {72, 186}, {73, 189}, {74, 113}, {76, 222}, {80, 116}, {81, 38},  {82, 40},  {83, 220},
               {84, 37},  {85, 39},  {86, 46},  {87, 0},   {88, 106}, {89, 145}, {92, 13},  {94, 192}};
  const int panel = code & 0xFF;
  auto row = std::ranges::find_if(kKeys, [panel](const auto& key) { return key.panel == panel; });
  const KMLWEvent event = RemoteKey(row == std::end(kKeys) ? panel : row->key);
  ParseEvent(&event);
}

void Alarm_Handler() { DebugLog("test/km_sys", __LINE__, "CHLD SIGNO CAPTURE\n"); }

// ---- Serial lines

// Drops what waits on the line, also for a rate that it does not know.
void Set_Speed(int fd, int rate) {
  set_speed(fd, rate);
  tcflush(fd, TCIOFLUSH);
}

int Set_Parity(int fd, int dataBits, int stopBits, int parity) {
  termios line;
  if (tcgetattr(fd, &line) != 0 || SetSerialFrame(line, dataBits, stopBits, parity)) return 0;
  if (parity == 'n' || parity == 'N') line.c_iflag = 0;
  if (parity != 'n') {
    line.c_iflag |= INPCK;
    // In non-canonical mode VMIN 0 with VTIME 10, counted in tenths of a second, lets a read
    // return empty-handed after one second instead of blocking.
    line.c_cc[VTIME] = 10;
    line.c_cc[VMIN] = 0;
  }
  // Bytes received under the old frame could be misread, so they go before the new one holds.
  tcflush(fd, TCIFLUSH);
  return tcsetattr(fd, TCSANOW, &line) == 0;
}

}  // namespace ktv
