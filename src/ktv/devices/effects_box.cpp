#include "ktv/devices/effects_box.h"

#include <fcntl.h>
#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <condition_variable>
#include <cstdio>
#include <cstring>
#include <mutex>
#include <string>
#include <vector>

#include "device/clock.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/devices/smart_devices.h"
#include "ktv/room_slots.h"
#include "ktv/song_events.h"
#include "widget/touch_panel.h"

namespace ktv {

SharedInt gIsSonixOnline{0}, gnIsSoNixInMovieMode{0};

namespace {

constexpr char kLog[] = "ktv/effects_box";
constexpr int kParameters = 359;
constexpr int kAfterQuery = 10, kAfterParameter = 11, kAfterMode = 200;  // ms that the box needs
constexpr uint8_t kDeviceQuery[] = {0xD5, 5, 0, 0, 0, 0, 0xDA};
constexpr uint8_t kSave[] = {'*', 'W', 0xB2, 0x80, 0, 0, 0, 0, 0};

// The port belongs to the watcher that serves it; frames of other threads go between its own.
struct {
  std::mutex lock;
  int dev_fd = 0;  // 0: no box
  std::string path;
  int64_t readyAt = 0;  // the box takes its next frame
  std::atomic<int> modesWaiting{0};
  std::condition_variable modeSent;
} line;

// The line for one frame of a dump or a scheme, which take seconds: a song's or film's mode goes first.
std::unique_lock<std::mutex> TakeTurn() {
  std::unique_lock held(line.lock);
  line.modeSent.wait(held, [] { return line.modesWaiting == 0; });
  return held;
}

// With the lock held. A port without its device file is nobody's: its descriptor may soon be another file.
bool IsThere() {
  if (line.dev_fd > 0 && (!SoNixFdAccess(line.dev_fd) || access(line.path.c_str(), F_OK) != 0))
    line.dev_fd = 0;
  return line.dev_fd > 0;
}

void WaitUntilReady() {
  const int64_t rest = line.readyAt - MonotonicMs();
  if (rest > 0) SleepMs(int(rest));
}

bool Write(std::span<const uint8_t> frame, int pause) {
  WaitUntilReady();
  const bool isWritten = write(line.dev_fd, frame.data(), frame.size()) == ssize_t(frame.size());
  line.readyAt = MonotonicMs() + pause;
  return isWritten;
}

bool Send(std::span<const uint8_t> frame, int pause) {
  const auto held = TakeTurn();
  return IsThere() && Write(frame, pause);
}

// What the box says; zeros where it stays silent. A slow one gets some more time, `patience` in all.
template <size_t size>
bool Ask(std::span<const uint8_t> question, int pause, std::array<uint8_t, size>& answer, int& patience) {
  const auto held = TakeTurn();
  answer = {};
  if (!IsThere()) return false;
  tcflush(line.dev_fd, TCIFLUSH);
  Write(question, pause);
  WaitUntilReady();
  for (size_t got = 0; got < size;) {
    const ssize_t part = read(line.dev_fd, answer.data() + got, size - got);
    if (part > 0) {
      got += size_t(part);
      continue;
    }
    const int64_t since = MonotonicMs();
    pollfd wait = {line.dev_fd, POLLIN, 0};
    if (patience <= 0 || poll(&wait, 1, std::min(patience, 100)) <= 0 || wait.revents != POLLIN) {
      patience -= int(MonotonicMs() - since);
      break;
    }
    patience -= int(MonotonicMs() - since);
  }
  return true;
}

std::array<uint8_t, 3> AddressOf(int parameter) {
  constexpr int kElsewhere[] = {234, 317};
  if (parameter == kElsewhere[0] || parameter == kElsewhere[1]) return {0x22, 0, 1};
  return {0, uint8_t(parameter >> 8), uint8_t(parameter)};
}

void AddRecord(SchemeFile& file, std::span<const uint8_t> frame) {
  file.push_back(uint8_t(frame.size()));
  file.push_back(0);
  file.insert(file.end(), frame.begin(), frame.end());
}

// Nothing when the box has gone meanwhile.
SchemeFile ReadParameters(const SmartDeviceInfo& device) {
  int patience = 2000;
  SchemeFile file;
  std::array<uint8_t, 7> identity;
  if (!Ask(kDeviceQuery, kAfterQuery, identity, patience)) return {};
  file.assign(identity.begin(), identity.end());
  file.resize(16);
  file.insert(file.end(), std::begin(device.name), std::end(device.name));
  file.insert(file.end(), std::begin(device.model), std::end(device.model));
  for (int n = 1; n <= kParameters; ++n) {
    const auto at = AddressOf(n);
    std::array<uint8_t, 3> value;
    if (!Ask(std::array<uint8_t, 6>{'*', 'R', 0xB2, at[0], at[1], at[2]}, kAfterParameter, value, patience))
      return {};
    AddRecord(file,
              std::array<uint8_t, 9>{'*', 'W', 0xB2, at[0], at[1], at[2], value[0], value[1], value[2]});
  }
  AddRecord(file, kSave);
  return file;
}

bool Store(const SchemeFile& file, const std::string& path) {
  const int fd = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
  if (fd < 0) return false;
  const bool isWritten = write(fd, file.data(), file.size()) == ssize_t(file.size());
  return close(fd) == 0 && isWritten;
}

}  // namespace

// ---- Coming and going

int SonixInit(int descriptor, const char* path) {
  if (descriptor <= 0) return 0;
  if (access(path, F_OK) != 0) {
    KRDebugFunction(kLog, __LINE__, "SonixInit failed, can't access device name");
    return -1;
  }
  {
    std::lock_guard held(line.lock);
    line.dev_fd = descriptor;
    line.path = path;
    line.readyAt = 0;
  }
  gIsSonixOnline = 1;
  SoNixReadConfig(nullptr, kEffectsBoxFile);
  AddSmartDevice(kEffectsBox, kEffectsBoxModel);
  return 0;
}

void SoNixExit() {
  {
    std::lock_guard held(line.lock);
    line.dev_fd = 0;
  }
  gIsSonixOnline = 0;
  RemoveSmartDevice(kEffectsBox, kEffectsBoxModel);
  gRoomSlots.effectsBoxGone();
}

int KRSonixControl(int descriptor, const char* path, Worker& self) {
  if (descriptor > 0 && access(path, F_OK) != 0) return -1;
  if (const int failure = SonixInit(descriptor, path)) return failure;
  while (self.Wait(1000) && (descriptor <= 0 || access(path, F_OK) == 0)) {
  }
  SoNixExit();
  return 0;
}

// ---- Frames and files

int SetSoNixMode(std::span<const uint8_t> frame) {
  std::string shown;
  char digits[4];
  for (uint8_t byte : frame) shown.append(digits, size_t(snprintf(digits, sizeof digits, "%02X ", byte)));
  DebugLog(kLog, __LINE__, "SetSoNixMode %s", shown.c_str());
  ++line.modesWaiting;
  std::lock_guard held(line.lock);
  --line.modesWaiting;
  line.modeSent.notify_all();
  const bool wasThere = line.dev_fd > 0;
  if (IsThere()) {
    Write(frame, kAfterMode);
    return 0;
  }
  if (wasThere) return -1;
  KRDebugFunction(kLog, __LINE__, "SetSoNixMode failed: SoNix is not connected");
  return 0;
}

int SoNixReadConfig(const SmartDeviceInfo* device, const char* path) {
  const SchemeFile file = ReadParameters(device ? *device : SmartDeviceInfo());
  if (file.empty()) return -1;
  // Whole or not at all: the room's schemes are compared with it.
  const std::string beside = std::string(path) + ".new";
  if (Store(file, beside) && rename(beside.c_str(), path) == 0) return 0;
  DebugLog(kLog, __LINE__, "Failed to open %s\n", path);
  unlink(beside.c_str());
  return -1;
}

int SoNixWriteConfig(std::span<const uint8_t> file, const ShowProgress& progress) {
  for (size_t at = kParameterFileHeader; at + 1 < file.size();) {
    const size_t size = file[at] | size_t(file[at + 1]) << 8;
    at += 2;
    if (at + size > file.size()) {
      KRDebugFunction(kLog, __LINE__, "SoNixWriteConfig: finish writing");
      return 0;
    }
    if (!Send(file.subspan(at, size), kAfterParameter)) return -1;
    at += size;
    if (progress) progress(int(double(at) * 100 / double(file.size()) - 1));
  }
  return 0;
}

int SoNixSaveConfig() { return Send(kSave, kAfterQuery) ? 0 : -1; }

// ---- Any device

namespace {

bool IsEffectsBox(const SmartDeviceInfo& device) { return gbk::Field(device.name) == kEffectsBox; }

}  // namespace

int SmartDeviceReadConfig(const SmartDeviceInfo* device, const char* file) {
  return device && IsEffectsBox(*device) ? SoNixReadConfig(device, file) : 0;
}

int SmartDeviceWriteConfig(const SmartDeviceInfo& device, std::span<const uint8_t> file,
                           const ShowProgress& progress) {
  return IsEffectsBox(device) ? SoNixWriteConfig(file, progress) : 0;
}

int SmartDeviceSaveConfig(const SmartDeviceInfo& device) {
  return IsEffectsBox(device) ? SoNixSaveConfig() : 0;
}

}  // namespace ktv
