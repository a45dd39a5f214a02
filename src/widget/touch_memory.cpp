// The touch panel's own memory, which keeps the same 64 words as the calibration's file, and what else its
// controller offers to a fitter: line settings and smoothing.

#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>

#include "widget/touch_panel.h"

namespace ktv {

namespace {

// Reads and writes the panel's calibration words one at a time over a serial line, each as a
// question and answer through SendAndWait, and keeps a copy in a file so that a full read is
// seldom needed. The line's settings can be saved, changed and restored around such work.
// Separately, OnZTransfer smooths the coordinates of a stroke, with state in globals that serve
// one stroke at a time.
constexpr uint8_t kReadWord = 'C', kReadWordLong = 'Y', kWriteWord = 'B', kWritten = 'X';
constexpr uint8_t kAnnounceRead[] = {0x0A, 1, 'f'};
constexpr int kFirstFixed = 42, kLastFixed = 56;  // the controller's own, never written

void DiscardInput(int fd) {
  uint8_t bytes[100];
  while (ReadFunc(fd, bytes, sizeof bytes) > 0) {
  }
}

int Word(const uint8_t* bytes) { return bytes[0] | bytes[1] << 8; }

}  // namespace

int _ReadEEPROM(int fd, int address, uint16_t* word) {
  for (int i = 0; i < 6; ++i) {
    const uint8_t asked = static_cast<uint8_t>(address);
    // SendAndWait replaces command, data and length with those of the answer, so they are set up
    // afresh for each of the six tries.
    uint8_t command = kReadWord;
    const uint8_t* data = &asked;
    int length = 1;
    if (SendAndWait(fd, &command, &data, &length) != 0 || length < 1) continue;
    if (data[0] < address) {  // the answer to an earlier question
      DiscardInput(fd);
      continue;
    }
    if (command == kReadWord && length >= 3) return *word = static_cast<uint16_t>(Word(data + 1)), 0;
    // The long answer carries the word in steps of six bits, lowest first: 5, 2, 1 gives 5 + 128 +
    // 4096 = 4229.
    if (command == kReadWordLong && length >= 4) {
      return *word = static_cast<uint16_t>(data[1] + data[2] * 64 + data[3] * 4096), 0;
    }
  }
  return 1;
}

int ReadEEPROM(int fd, uint16_t* image) {
  if (write(fd, kAnnounceRead, sizeof kAnnounceRead) < 0) return 1;
  for (int i = 0; i < kCalibrationWords; ++i) {
    // A failure leaves the image partly overwritten, which is why CachedReadEEPROM reads into a
    // buffer of its own.
    if (_ReadEEPROM(fd, i, &image[i]) != 0) return 1;
  }
  return CheckEEPROM(image);
}

int _WriteEEPROM(int fd, const uint16_t* image, int first, int last) {
  DiscardInput(fd);
  for (int i = std::max(first, 0); i <= std::min(last, kCalibrationWords - 1); ++i) {
    if (i >= kFirstFixed && i <= kLastFixed) continue;
    const uint8_t bytes[] = {static_cast<uint8_t>(i), static_cast<uint8_t>(image[i]),
                             static_cast<uint8_t>(image[i] >> 8)};
    uint8_t command = kWriteWord;
    const uint8_t* data = bytes;
    int length = sizeof bytes;
    // A missing or different answer does not yet mean failure: the word is read back, and writing
    // stops only if it differs or cannot be read.
    if (SendAndWait(fd, &command, &data, &length) == 0 && command == kWritten) continue;
    uint16_t word;
    if (_ReadEEPROM(fd, i, &word) != 0 || word != image[i]) return 1;
  }
  return 0;
}

void CopyEEPROM(uint16_t* to, const uint16_t* from) { std::copy_n(from, kCalibrationWords, to); }

int CachedReadEEPROM(const char* path, int fd, uint16_t* image) {
  uint16_t kept[kCalibrationWords], read[kCalibrationWords], checksum;
  const bool hasFile = LoadEEPROM(path, kept) == 0;
  if (hasFile) CopyEEPROM(image, kept);
  // Comparing the last word, the checksum, saves reading the others. If it differs, the panel's
  // words win and replace the file. If the panel cannot be read, the result is 1, but image
  // already holds the file's words.
  if (hasFile && _ReadEEPROM(fd, kCalibrationWords - 1, &checksum) == 0 &&
      checksum == kept[kCalibrationWords - 1]) {
    return 0;
  }
  if (ReadEEPROM(fd, read) != 0) return 1;
  CopyEEPROM(image, read);
  SaveEEPROM(path, image);
  return 0;
}

// ---- The line

namespace {

termios gSavedLine;

}  // namespace

void Dev_SaveState(int fd) { tcgetattr(fd, &gSavedLine); }
// Dev_SaveState must have run before, and there is one saved state for whichever descriptor is
// passed. TCSAFLUSH also discards input not yet read.
void Dev_RestoreState(int fd) { tcsetattr(fd, TCSAFLUSH, &gSavedLine); }

int Dev_SetBaud(int fd, int rate) {
  termios line{};
  line.c_iflag = IGNBRK | IGNPAR;
  line.c_cc[VMIN] = 1;
  line.c_cflag = CS8 | CREAD | CLOCAL | HUPCL;
  cfsetspeed(&line, rate == 2400 ? B2400 : rate == 4800 ? B4800 : rate == 19200 ? B19200 : B9600);
  tcsetattr(fd, TCSAFLUSH, &line);
  return 0;
}

// ---- Smoothing: the weighted mean of an axis' last four samples

namespace {

struct Axis {
  int samples[4], newest;
  int weights[4];  // for the oldest to the newest sample

  void Begin(int value, const Smoothing& smoothing) {
    std::fill_n(samples, 4, value);
    std::copy_n(smoothing.weights, 4, weights);
    newest = 0;
  }
  int Next(int value, bool touching, const Smoothing& smoothing) {
    const int before = samples[newest];
    if (touching) newest = (newest + 1) % 4;
    samples[newest] = value;
    int& weight = weights[3];
    // Quick motion raises the newest sample's weight, slow motion lowers it. With samples of 100,
    // weights 1, 1, 2, 4, a jump limit of 10 and most at 6, the value 140 gets weight 5: (400 +
    // 700) / 9 = 122.
    weight = std::abs(value - before) > smoothing.jump ? std::min(weight + 1, smoothing.most)
                                                       : std::max(weight - 1, smoothing.least);
    int sum = 0, total = 0;
    for (int i = 0; i < 4; ++i) {
      sum += samples[(newest + 1 + i) % 4] * weights[i];
      total += weights[i];
    }
    const int smooth = total ? sum / total : value;
    if (touching) samples[newest] = smooth;
    return smooth;
  }
};

Axis gAxes[2];
bool gInStroke = false;

}  // namespace

void OnZTransfer(int* x, int* y, int touching, const Smoothing* smoothing) {
  if (!smoothing->enabled) return;
  int* values[] = {x, y};
  for (int i = 0; i < 2; ++i) {
    if (touching && !gInStroke) {
      gAxes[i].Begin(*values[i], *smoothing);
    } else if (gInStroke) {
      *values[i] = gAxes[i].Next(*values[i], touching, *smoothing);
    }
  }
  // Set after the loop, because both axes must see the same earlier state to begin or continue
  // together.
  gInStroke = touching;
}

}  // namespace ktv
