// The controller of the serial touch panel: its reports, and the packets through which it is asked.

#include "widget/touch_panel.h"

#include <fcntl.h>
#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <vector>

#include "device/clock.h"
#include "device/log.h"

namespace ktv {

namespace {

constexpr char kSerialPanel[] = "/dev/ttyAMA1", kUsbPanelDevice[] = "/dev/usb/tkpanel0";

int gPanel = -1;
int gModel = 0;

// ---- Reports

struct Report {
  int state = -1;  // 1 touching, 0 released, -1: the report doesn't say
  int x = 0, y = 0;
};

int Word(const uint8_t* bytes) { return bytes[0] | bytes[1] << 8; }

int StateOf(uint8_t status) {
  switch (status & 7) {
    case 1:
    case 2:
      return 1;
    case 4:
      return 0;
    default:
      return -1;
  }
}

// The reports of one controller; those without a header carry a sync bit.
struct Format {
  int size = 0;
  uint8_t header[2] = {};
  uint8_t checksumStart = 0;
  int statusAt = 0, coordinatesAt = 0;
  int shift = 0;  // coordinates come doubled
};

constexpr Format kFormats[] = {
    {},
    {.size = 5},  // kOneTouch
    {.size = 5},  // kUsbPanel
    {.size = 10,
     .header = {0x55, 0x54},
     .checksumStart = 0xAA,
     .statusAt = 2,
     .coordinatesAt = 3,
     .shift = 0},
    {.size = 10,
     .header = {0x55, 0x54},
     .checksumStart = 0xAA,
     .statusAt = 2,
     .coordinatesAt = 3,
     .shift = 1},
    {.size = 8, .header = {0xAA, 0x55}, .checksumStart = 0, .statusAt = 6, .coordinatesAt = 2, .shift = 1},
};

struct ReportBuffer {
  uint8_t bytes[10];
  int count = 0;

  void Drop(int n) {
    count -= n;
    std::memmove(bytes, bytes + n, count);
  }
};
ReportBuffer gReport;  // what has come of the next report

// Reads until the buffer holds a report's length. False: it has not all come yet.
bool Fill(int size, bool retryInterrupted) {
  while (gReport.count < size) {
    int n = ReadFunc(gPanel, gReport.bytes + gReport.count, size - gReport.count);
    if (n < 0 && errno == EINTR && retryInterrupted) continue;
    if (n <= 0) return false;
    gReport.count += n;
  }
  return true;
}

bool ReadSyncBitReport(Report* report) {
  if (!Fill(5, true)) return false;
  const uint8_t* b = gReport.bytes;
  if (!(b[0] & 0x80)) {
    gReport.Drop(1);
    return false;
  }
  *report = {b[0] & 1, b[1] << 7 | b[2], b[3] << 7 | b[4]};
  gReport.count = 0;
  return true;
}

bool ReadHeaderReport(const Format& format, Report* report) {
  while (Fill(format.size, false)) {
    const uint8_t* b = gReport.bytes;
    int start = 0;
    while (start < format.size - 1 && (b[start] != format.header[0] || b[start + 1] != format.header[1]))
      ++start;
    if (start > 0) {
      gReport.Drop(start);
      continue;
    }
    uint8_t sum = format.checksumStart;
    for (int i = 0; i < format.size - 1; ++i) sum = static_cast<uint8_t>(sum + b[i]);
    if (sum != b[format.size - 1]) {
      gReport.Drop(2);
      continue;
    }
    const uint8_t* at = b + format.coordinatesAt;
    *report = {StateOf(b[format.statusAt]), Word(at) >> format.shift, Word(at + 2) >> format.shift};
    gReport.count = 0;
    return true;
  }
  return false;
}

// ---- Packets: 0x0A, length of the rest, command, data

constexpr uint8_t kPacketStart = 0x0A, kPresent = 'A';
constexpr int kLongestData = 20;
constexpr int kWindowMs = 400;
constexpr int kWindowBytes = 9600 * kWindowMs / 1000 / 8;

uint8_t gResponse[kLongestData];

// Where a packet can begin: at a start byte with a good length behind it, or with nothing behind it yet.
void FindPacket(std::vector<uint8_t>& held) {
  auto start = held.begin();
  for (; start != held.end(); ++start) {
    if (*start != kPacketStart) continue;
    auto length = start + 1;
    if (length == held.end() || (*length >= 1 && *length <= kLongestData)) break;
  }
  held.erase(held.begin(), start);
}

}  // namespace

int ReadFunc(int fd, void* buffer, int size) {
  pollfd waiting{fd, POLLIN, 0};
  if (poll(&waiting, 1, 0) <= 0) return 0;
  return static_cast<int>(read(fd, buffer, size));
}

void MilliSecDelay(int milliseconds) {
  if (milliseconds > 0) SleepMs(milliseconds);
}

int TOUCHKIT_Open(const char* path) {
  DebugLog("test/TouchPanel", __LINE__, "Open Com");
  int fd = open(path, O_RDWR | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
  if (fd < 0) return open(path, O_RDWR | O_CLOEXEC);
  if (std::strcmp(path, kSerialPanel) != 0) return fd;

  termios line;
  if (tcgetattr(fd, &line) != 0) {
    DebugLog("test/TouchPanel", __LINE__, "Get attr failed\n");
    close(fd);
    return -1;
  }
  line.c_iflag = IGNBRK | IGNPAR;
  line.c_oflag = 0;
  line.c_lflag = 0;
  line.c_line = 0;
  line.c_cc[VMIN] = 1;
  line.c_cc[VTIME] = 0;
  line.c_cflag = CS8 | CREAD | CLOCAL;
  cfsetspeed(&line, B9600);
  if (tcsetattr(fd, TCSAFLUSH, &line) != 0) {
    DebugLog("test/TouchPanel", __LINE__, "Set attr failed!\n");
    close(fd);
    return -1;
  }
  return fd;
}

int TPOpen(int model, int readOnly) {
  if (model < kOneTouch || model > kMeTouch) {
    DebugLog("test/TouchPanel", __LINE__, "TouchPanel: Correct touch panel model is needed.\n");
    return -3;
  }
  if (gPanel >= 0) {
    DebugLog("test/TouchPanel", __LINE__, "TouchPanel: Touch panel device already opened.\n");
    return -2;
  }
  gModel = model;
  gReport.count = 0;
  const char* device = model == kUsbPanel ? kUsbPanelDevice : kSerialPanel;
  gPanel = model == kUsbPanel ? open(device, O_RDWR | O_CLOEXEC) : TOUCHKIT_Open(device);
  if (gPanel < 0) {
    DebugLog("test/TouchPanel", __LINE__, "TouchPanel: Can not open %s.\n", device);
    return -1;
  }
  DebugLog("test/TouchPanel", __LINE__, "TouchPanel: Opened device file %s\n", device);
  if (!readOnly && model != kUsbPanel && model != kGenTouch) {
    if (!LoopBackOK(gPanel)) {
      DebugLog("test/TouchPanel", __LINE__, "TouchPanel: No response from device %s.\n", device);
      TPClose();
      return -1;
    }
    DebugLog("test/TouchPanel", __LINE__, "TouchPanel: Got panel at %s.\n", device);
  }
  LoadDefaultMapping();
  return gPanel;
}

void TPClose() {
  if (gPanel >= 0) close(gPanel);
  gPanel = -1;
}

bool TPIsOpen() { return gPanel >= 0; }

int TPRead(int* state, int* x, int* y) {
  if (gPanel < 0) return 0;
  Report report;
  const Format& format = kFormats[gModel];
  if (!(format.header[0] ? ReadHeaderReport(format, &report) : ReadSyncBitReport(&report))) return 0;
  if (report.state >= 0) *state = report.state;
  *x = report.x;
  *y = report.y;
  return 1;
}

int TPDiscardInput() {
  uint8_t bytes[512];
  gReport.count = 0;
  return gPanel < 0 ? 0 : std::max(ReadFunc(gPanel, bytes, sizeof bytes), 0);
}

// ---- Asking the controller

int SendAndWait(int fd, uint8_t* command, const uint8_t** data, int* length) {
  std::vector<uint8_t> held{kPacketStart, static_cast<uint8_t>(*length + 1), *command};
  held.insert(held.end(), *data, *data + *length);
  if (write(fd, held.data(), held.size()) < 0) return -127;
  held.clear();

  pollfd answer{fd, POLLIN, 0};
  if (poll(&answer, 1, kWindowMs) <= 0) return -114;
  for (int tries = 10;;) {
    uint8_t bytes[2 * kWindowBytes];
    int n = ReadFunc(fd, bytes, static_cast<int>(sizeof bytes - held.size()));
    if (n < 0) return -127;
    if (n == 0) {
      SleepMs(kWindowMs / 10);
      if (--tries == 0) return -122;
      continue;
    }
    held.insert(held.end(), bytes, bytes + n);
    FindPacket(held);
    if (!held.empty()) tries = 10;
    if (held.size() >= 3 && held.size() >= std::size_t{2} + held[1] && held[2] != 0) {
      *command = held[2];
      *length = held[1] - 1;
      std::copy_n(held.begin() + 3, *length, gResponse);
      *data = gResponse;
      return 0;
    }
    if (held.size() > kWindowBytes) return -144;
  }
}

int LoopBackOK(int fd) {
  uint8_t command = kPresent;
  const uint8_t* data = nullptr;
  int length = 0;
  return SendAndWait(fd, &command, &data, &length) == 0 && command == kPresent;
}

// ---- Serial devices that come and go

std::atomic<int> serialnew_fd = -1;
std::atomic<int> serialnew_two_fd = -1;

int SoNixFdAccess(int fd) {
  if (fd == serialnew_fd && access("/dev/ttyACM0", F_OK) != 0) return 0;
  if (fd == serialnew_two_fd && access("/dev/ttyACM1", F_OK) != 0) return 0;
  return 1;
}

}  // namespace ktv
