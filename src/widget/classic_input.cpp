// Classic input devices: packets of mice, scan codes of keyboards, codes of the remote.

#include "widget/classic_input.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "device/clock.h"
#include "device/log.h"
#include "widget/input.h"

namespace ktv {

int ps2_fd = -1, usb_fd = -1;
int InputDev = kBridgeKeyboard;
MouseAcceleration gMouseAcceleration;

namespace {

constexpr int kNextByteMs = 20;  // what follows on a slow line comes within this time
constexpr int kAnswerMs = 100;

constexpr int kKeys = 256;
uint8_t gKeys[kKeys];  // by scan code
// Kept between calls, because ReadBridge returns after the release mark and meets the key's code
// only on a later call.
bool gKeyUp = false;   // the next scan code is a release
bool gExtended = false;
uint8_t gHeader = 0;  // first byte of the mouse packet that is being read

int gMouseLine = -1, gRemoteLine = -1;

void CloseLine(int& fd) {
  if (fd >= 0) close(fd);
  fd = -1;
}

ssize_t ReadSome(int fd, void* buffer, size_t size) {
  ssize_t count;
  do {
    count = read(fd, buffer, size);
  } while (count < 0 && errno == EINTR);
  return count;
}

// A hang-up or an error counts as readable too, so the read that follows may still bring 0 or -1.
bool Readable(int fd, int milliseconds) {
  pollfd line{fd, POLLIN, 0};
  return fd >= 0 && poll(&line, 1, milliseconds) > 0;
}

int NextByte(int fd) {  // -1 when none comes
  uint8_t byte;
  return Readable(fd, kNextByteMs) && ReadSome(fd, &byte, 1) == 1 ? byte : -1;
}

}  // namespace

// With thresh 100 and scale 2, a delta of 130 becomes 30 * 2 + 100 = 160, and -130 becomes -160.
int MouseAcceleration::operator()(int delta) const {
  const int size = std::abs(delta);
  if (size <= thresh) return delta;
  const int faster = (size - thresh) * scale + thresh;
  return delta < 0 ? -faster : faster;
}

// ---- Mice

namespace {

enum PacketBits : uint8_t { kAlwaysSet = 0x08, kLeftward = 0x10, kUpward = 0x20 };
constexpr int kWheelDown = 8, kWheelUp = 16;

// The movements are nine-bit numbers whose sign bits lie in the first byte: with kLeftward set,
// 0xFE gives 254 - 256 = -2. The vertical one is negated on the way, so a plain 5 gives -5.
void DecodePacket(const uint8_t* packet, int* dx, int* dy, int* buttons) {
  constexpr int kButtons[] = {0, kLeftButton, kRightButton, kLeftButton | kRightButton};
  *buttons = kButtons[packet[0] & 3];
  *dx = packet[1] - (packet[0] & kLeftward ? 256 : 0);
  *dy = (packet[0] & kUpward ? 256 : 0) - packet[2];
}

// The wait operation has taken the packet's first byte.
int ReadRest(int fd, int* dx, int* dy, int* buttons) {
  // If a later byte fails to come within kNextByteMs, the packet is dropped and the outputs stay
  // unset, which is why Update looks at the result first.
  uint8_t packet[3] = {gHeader};
  for (int i = 1; i < 3; ++i) {
    const int byte = NextByte(fd);
    if (byte < 0) return 0;
    packet[i] = static_cast<uint8_t>(byte);
  }
  DecodePacket(packet, dx, dy, buttons);
  return 1;
}

int PS2_Read2(int* dx, int* dy, int* buttons) {
  return ReadRest(gMouseLine >= 0 ? gMouseLine : ps2_fd, dx, dy, buttons);
}

int USB_Read2(int* dx, int* dy, int* buttons) { return ReadRest(usb_fd, dx, dy, buttons); }

int Update(int (*read)(int*, int*, int*)) {
  int dx, dy, buttons;
  if (read(&dx, &dy, &buttons) <= 0) return 0;
  return usbeventmouse_update(gMouseAcceleration(dx), gMouseAcceleration(dy), 1, buttons);
}

// Mice send three bytes, those with a wheel four. Which it is shows with the first packet.
struct MouseLine {
  uint8_t bytes[4];
  int count = 0, size = 4;
  bool sizeKnown = false;
};
MouseLine gPackets;

int PS2_Open(const char* path) {
  // Write access too, for the mouse has to be told to report.
  for (int access : {O_RDWR | O_NONBLOCK, O_RDONLY | O_NONBLOCK, O_RDONLY}) {
    CloseLine(gMouseLine);
    gMouseLine = open(path, access | O_NOCTTY | O_CLOEXEC);
    if (gMouseLine < 0) continue;
    const uint8_t defaultsScaleReport[] = {0xF6, 0xE6, 0xF4};
    // O_RDONLY is zero, so only the first way of opening writes; if the write fails, the line is
    // kept and a note is logged.
    if (access & O_RDWR && write(gMouseLine, defaultsScaleReport, sizeof defaultsScaleReport) < 0) {
      DebugLog("test/km_sys", __LINE__, "mouse takes no commands\n");
    }
    break;
  }
  gPackets = {};
  return gMouseLine;
}

void PS2_Close() { CloseLine(gMouseLine); }
int PS2_Resume() { return 1; }
int PS2_GetButtonInfo() { return 7; }

void PS2_GetDefaultAccel(int* scale, int* threshold) {
  *scale = 1;
  *threshold = 100;
}

// Bytes gathered so far stay in gPackets when the line runs dry, and the next call goes on from
// there.
int PS2_Read(int* dx, int* dy, int* buttons) {
  MouseLine& line = gPackets;
  while (line.count < line.size) {
    const ssize_t count = ReadSome(gMouseLine, line.bytes + line.count, line.size - line.count);
    if (count <= 0) return static_cast<int>(count);
    line.count += static_cast<int>(count);
  }
  if (!(line.bytes[0] & kAlwaysSet)) {  // out of step: the packet may begin with the next byte
    // Drops one byte: of four, three move to the front, and the next call reads one more and tries
    // again.
    std::memmove(line.bytes, line.bytes + 1, --line.count);
    return -1;
  }
  line.count = 0;
  DecodePacket(line.bytes, dx, dy, buttons);
  // Decided once, on the first whole packet. A fourth byte with kAlwaysSet is taken for the head
  // of the next three-byte packet, so it is moved to the front and counted; otherwise the size
  // stays four and the byte is the wheel's, which replaces the buttons when it is not zero.
  if (!std::exchange(line.sizeKnown, true) && line.bytes[3] & kAlwaysSet) {
    line.size = 3;
    line.bytes[0] = line.bytes[3];
    line.count = 1;
  } else if (line.size == 4 && line.bytes[3] != 0) {
    *buttons = line.bytes[3] > 0x7F ? kWheelUp : kWheelDown;
  }
  return 1;
}

}  // namespace

const MouseDriver mousedev_PS2 = {PS2_Open, PS2_Close, PS2_GetButtonInfo, PS2_GetDefaultAccel,
                                  PS2_Read, PS2_Close, PS2_Resume};

int mouse_update() { return Update(PS2_Read2); }
int usbmouse_update() { return Update(USB_Read2); }

// ---- Keyboard and remote

namespace {

// The keyboard has no line of its own: whoever opens the bridge opens it.
int TTY_Open() { return ps2_fd; }
// Left open because the mouse shares the bridge's descriptor.
void TTY_Close() {}
int TTY_Resume() { return ps2_fd; }
void TTY_GetModifierInfo(int* modifiers) { *modifiers = 0; }

int TTY_Read(uint8_t* byte, int* modifiers) {
  *modifiers = 0;
  return Readable(ps2_fd, 0) ? static_cast<int>(ReadSome(ps2_fd, byte, 1)) : 0;
}

int IR_Open() {
  CloseLine(gRemoteLine);
  gRemoteLine = open("/dev/psauxir", O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
  if (gRemoteLine < 0) DebugLog("test/km_sys", __LINE__, "cannot open /dev/psaux1\n");
  return gRemoteLine;
}

void IR_Close() { CloseLine(gRemoteLine); }
void IR_GetModifierInfo(int*) {}
int IR_Read(uint8_t* byte, int*) { return static_cast<int>(ReadSome(gRemoteLine, byte, 1)); }

}  // namespace

const KeyDriver kbddev_tty = {TTY_Open, TTY_Close, TTY_GetModifierInfo, TTY_Read, TTY_Close, TTY_Resume};
const KeyDriver IR_tty = {IR_Open, IR_Close, IR_GetModifierInfo, IR_Read, IR_Close, IR_Open};

int keyboard_update() { return kKeys; }
uint8_t* keyboard_getstate() { return gKeys; }
void keyboard_suspend() { kbddev_tty.suspend(); }

int keyboard_resume() {
  // Releases that came while suspended were not seen, so no key may stay marked as down.
  std::memset(gKeys, 0, sizeof gKeys);
  return kbddev_tty.resume();
}

int IR_update() {
  uint8_t byte;
  int modifiers;
  if (IR_tty.read(&byte, &modifiers) != 1) return 0;
  return byte == '8' ? 111 : byte;
}

int IR_getstate() { return 0; }
void IR_suspend() { IR_tty.suspend(); }
int IR_resume() { return IR_tty.resume(); }

// ---- The bridge: keyboard and mouse take turns on it

namespace {

enum BridgeBytes : uint8_t {
  kKeyboardFollows = 0xF1,
  kMouseFollows = 0xEF,
  kReleased = 0xF0,
  kExtendedKey = 0xE0,
  kPauseKey = 0xE1,
  kPrintKey = 0x12,
  kAccepted = 0xFA,
  kSendAgain = 0xFE,
  kFailed = 0xFC,
  kTestPassed = 0xAA,
  kBridgeReady = 0xA5,
};

// Takes what NextByte gives without a check by the caller: -1 marks nothing and is no news, and 0
// to 255 fits the table.
int Mark(int key, bool down) {
  if (key < 0) return 0;
  gKeys[key] = down;
  return kFromKeyboard;
}

void Skip(int bytes) {
  while (bytes-- > 0 && NextByte(ps2_fd) >= 0) {
  }
}

// Extended keys share the table with plain ones: E0 75 and 75 both mark entry 0x75.
int ExtendedKey() {
  const int byte = NextByte(ps2_fd);
  if (byte == kReleased) {
    const int news = Mark(NextByte(ps2_fd), false);
    // The release of a key that came with kPrintKey has three more bytes, E0 F0 12, which would
    // otherwise be read as another key's release.
    if (std::exchange(gExtended, false)) Skip(3);
    return news;
  }
  if (byte != kPrintKey) return Mark(byte, true);
  gExtended = true;
  // Pressed, that key sends E0 12 E0 7C: the second E0 is skipped and 7C is marked.
  Skip(1);
  return Mark(NextByte(ps2_fd), true);
}

int KeyByte(int byte) {
  switch (byte) {
    case kPauseKey: {  // tells its release at once
      const int news = Mark(NextByte(ps2_fd), true);
      // Seven bytes follow E1; the first is marked, and the other six are passed over so that the
      // release marks among them reach no other key.
      Skip(6);
      return news;
    }
    case kExtendedKey:
      return ExtendedKey();
    case kReleased:
      gKeyUp = true;
      return 0;
    default:
      return Mark(byte, !std::exchange(gKeyUp, false));
  }
}

// Keeps a packet's first byte for ReadRest and names the source. The matching update must run
// before the next wait, or the two bytes left on the line would be taken for new headers.
int MouseByte(int byte, int source) {
  if (!(byte & (kAlwaysSet | kLeftward))) return 0;
  gHeader = static_cast<uint8_t>(byte);
  return source;
}

// Device marks and answers such as kAccepted are swallowed until another byte comes, and that byte
// ends the call, with news or without.
int ReadBridge() {
  for (int byte; (byte = NextByte(ps2_fd)) >= 0;) {
    switch (byte) {
      case kKeyboardFollows:
        InputDev = kBridgeKeyboard;
        // A release mark from before the switch must not turn the next press into a release.
        gKeyUp = false;
        break;
      case kMouseFollows:
        InputDev = kBridgeMouse;
        break;
      case kAccepted:
      case kSendAgain:
      case kFailed:
      case kBridgeReady:
        break;
      default:
        return InputDev == kBridgeMouse ? MouseByte(byte, kFromMouse) : KeyByte(byte);
    }
  }
  return 0;
}

}  // namespace

int wait_event(int, int) {
  // poll passes over a descriptor of -1, so with both lines closed this is just a pause of 20 ms.
  // Both parameters are ignored.
  pollfd lines[] = {{ps2_fd, POLLIN, 0}, {gRemoteLine, POLLIN, 0}};
  poll(lines, 2, kNextByteMs);
  int news = lines[0].revents & POLLIN ? ReadBridge() : 0;
  if (lines[1].revents & POLLIN) news |= kFromRemote;
  if (!news && (lines[0].revents || lines[1].revents)) SleepMs(1);  // a line that has gone is always readable
  return news;
}

int usbwait_event(int, int) {
  const int byte = NextByte(usb_fd);
  return byte < 0 ? 0 : MouseByte(byte, kFromUSBMouse);
}

int Open_Dev(const char* path) {
  const int fd = open(path, O_RDONLY | O_NOCTTY | O_CLOEXEC);
  DebugLog("test/km_sys", __LINE__, "open dev\n");
  return fd;
}

int Dev_Init() {
  CloseLine(usb_fd);
  usb_fd = Open_Dev("/dev/event0");
  if (usb_fd >= 0) {
    std::printf("usb_fd open success usb_fd = %d !!!!!!!!!!!!!!!!!!!!!\n", usb_fd);
  } else {
    std::printf("usb_fd open failed !!!!!!!!!!!!!!!!!!!!!");
  }
  return 1;
}

int Send_Data(const void* bytes, size_t size) { return static_cast<int>(write(ps2_fd, bytes, size)); }

int Recv_Data(int fd, void* buffer, size_t size) {
  return Readable(fd, kAnswerMs) ? static_cast<int>(ReadSome(fd, buffer, size)) : 0;
}

int LS_Get_Input_Command() {
  if (InputDev == kBridgeKeyboard) DebugLog("test/km_sys", __LINE__, "====keyboard value=====\n");
  if (InputDev == kBridgeMouse) DebugLog("test/km_sys", __LINE__, "====mouse value=====\n");
  return 0;
}

// ---- Setting up what hangs on the bridge

namespace {

void Say(const char* text) { DebugLog("test/km_sys", __LINE__, "%s\n", text); }

// Up to three bytes of answer; false when none comes.
bool Ask(uint8_t first, uint8_t second, uint8_t (&answer)[3]) {
  const uint8_t command[] = {first, second};
  // Zeros stand for bytes that do not come, so the callers can look at all three.
  std::memset(answer, 0, sizeof answer);
  Send_Data(command, sizeof command);
  // Lets the bytes of the answer gather, since one read has to fetch them.
  SleepMs(kNextByteMs);
  return Recv_Data(ps2_fd, answer, sizeof answer) > 0;
}

// The device's own mark may come before the acceptance: FA and EF FA both pass for the mouse.
bool Accepts(const uint8_t (&answer)[3], uint8_t device) {
  return answer[0] == kAccepted || (answer[0] == device && answer[1] == kAccepted);
}

// Tries three times, but repeats only after silence or kFailed. kSendAgain ends at once with 1,
// leaving the repeat to the caller, and other answers end with 0.
int Command(uint8_t command, const char* set, const char* read) {
  for (int attempt = 0; attempt < 3; ++attempt) {
    const uint8_t bytes[] = {kMouseFollows, command};
    uint8_t answer = 0;
    Send_Data(bytes, sizeof bytes);
    SleepMs(kNextByteMs);
    if (Recv_Data(ps2_fd, &answer, 1) != 1) {
      DebugLog("test/km_sys", __LINE__, "%s  %x %x fail\n", read, command, answer);
      continue;
    }
    if (answer == kAccepted) {
      DebugLog("test/km_sys", __LINE__, "%s %x suc\n", set, command);
      return 0;
    }
    DebugLog("test/km_sys", __LINE__, "%s %x  %x fail\n", set, command, answer);
    if (answer != kFailed) return answer == kSendAgain;
  }
  return -1;
}

}  // namespace

int ps2_init(uint8_t first, uint8_t second) {
  constexpr uint8_t kNoCommand = 0xFF;
  if (first != kNoCommand) {
    if (int result = Command(first, "set", "read")) return result;
  }
  return second == kNoCommand ? 0 : Command(second, "set1", "read1");
}

int init_mouse() {
  Say("Initialize mouse...");
  uint8_t answer[3];
  if (!Ask(kMouseFollows, 0xFF, answer)) return Say("mouse does not exist!"), -1;
  if (Accepts(answer, kMouseFollows)) Say("mouse exist!");
  // The reset answers twice, first with the acceptance and then with its test result, which this
  // read waits for. What it says is only logged: just silence after a command makes the function
  // fail.
  Recv_Data(ps2_fd, answer, sizeof answer);
  Say(answer[0] == kTestPassed && answer[1] == 0 ? "Reset mouse successfully!" : "Reset mouse failed!");
  if (!Ask(kMouseFollows, 0xF4, answer)) return Say("mouse does not exist!"), -1;
  Say(answer[0] == kAccepted ? "Initialize mouse successfully!" : "Initialize mouse failed!");
  Say("Initialize mouse completed");
  InputDev = kBridgeMouse;
  return 0;
}

int init_keyboard() {
  Say("Initialize keyboard...");
  uint8_t answer[3];
  if (!Ask(kKeyboardFollows, 0xFF, answer)) return Say("keyboard does not exist!"), -1;
  if (Accepts(answer, kKeyboardFollows)) Say("keyboard exist!");
  Recv_Data(ps2_fd, answer, sizeof answer);
  Say(answer[0] == kTestPassed ? "Reset keyboard successfully!" : "Reset keyboard failed!");
  InputDev = kBridgeKeyboard;
  Say("Initialize keyboard completed");
  return 0;
}

int init_scm(int mode) {
  Say("Initialize scm...");
  uint8_t answer[3];
  // Modes other than 2 and 3 send 0x5A. Any answer gives 0, and InputDev stays as it was.
  const uint8_t byte = mode == 2 ? 0xA5 : mode == 3 ? 0x55 : 0x5A;
  if (!Ask(kTestPassed, byte, answer)) return Say("scm does not exist!"), -1;
  if (answer[0] == kAccepted) Say("initialize scm successfully");
  return 0;
}

}  // namespace ktv
