// Lets the house around a box see and hear what its guests do. The environment variable KTV_REMOTE names a
// socket; one request a connection, one line:
//   picture OUTPUT WIDTH HEIGHT   the panel (0) or the TV (1), four bytes a pixel
//   sound SECONDS                 what the speakers get from now on, signed 16-bit stereo at 48,000 Hz
//   rest MILLISECONDS             one byte, as soon as the program rests (1) or that time is over (0)
//   windows                       one byte: 1 when somebody can touch them
//   pass SECONDS                  one byte, when the last touch is so much longer ago
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <atomic>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/plat.h"
#include "platform/screens.h"

namespace {

constexpr int kRate = 48000;
constexpr int kChannels = 2;
constexpr int kLargestSide = 4096;

int listener = -1;
std::thread& server = *new std::thread;  // never destroyed, as the one of the windows
std::atomic<bool> stopping;
std::atomic<int32_t (*)(int32_t)> waitForRest;
std::atomic<void (*)(int32_t)> passTime;

std::mutex soundLock;
std::condition_variable soundCame;
std::vector<int16_t> sound;

void KeepSound(void*, const int16_t* frames, int32_t frameCount) {
  std::lock_guard guard(soundLock);
  sound.insert(sound.end(), frames, frames + frameCount * kChannels);
  soundCame.notify_one();
}

bool SendAll(int peer, const void* data, size_t size) {
  auto bytes = static_cast<const char*>(data);
  while (size > 0) {
    ssize_t sent = send(peer, bytes, size, MSG_NOSIGNAL);
    if (sent <= 0) return false;
    bytes += sent;
    size -= sent;
  }
  return true;
}

void SendPicture(int peer, int output, int width, int height) {
  if (width < 1 || height < 1 || width > kLargestSide || height > kLargestSide) return;
  std::vector<uint32_t> pixels(size_t(width) * height);
  if (Plat_CaptureOutput(output, width, height, pixels.data()) == 0)
    SendAll(peer, pixels.data(), pixels.size() * 4);
}

void SendSound(int peer, double seconds) {
  auto missing = static_cast<int64_t>(seconds * kRate) * kChannels;
  {
    std::lock_guard guard(soundLock);
    sound.clear();
  }
  Plat_TapAudio(KeepSound, nullptr);
  while (missing > 0 && !stopping) {
    std::vector<int16_t> piece;
    {
      std::unique_lock guard(soundLock);
      soundCame.wait_for(guard, std::chrono::milliseconds(100), [] { return !sound.empty(); });
      piece.swap(sound);
    }
    if (static_cast<int64_t>(piece.size()) > missing) piece.resize(missing);
    missing -= piece.size();
    if (!SendAll(peer, piece.data(), piece.size() * sizeof(int16_t))) break;
  }
  Plat_TapAudio(nullptr, nullptr);
}

void SendRest(int peer, int milliseconds) {
  const auto wait = waitForRest.load();
  const char rests = !wait || wait(milliseconds);
  SendAll(peer, &rests, 1);
}

void SendWindows(int peer) {
  const char areOpen = ktv::AreWindowsOpen();
  SendAll(peer, &areOpen, 1);
}

void SendPassed(int peer, int seconds) {
  const auto pass = passTime.load();
  if (!pass) return;
  pass(seconds);
  SendAll(peer, "\1", 1);
}

std::string ReadLine(int peer) {
  std::string line;
  char letter;
  while (line.size() < 100 && recv(peer, &letter, 1, 0) == 1 && letter != '\n') line += letter;
  return line;
}

void Serve() {
  while (!stopping) {
    int peer = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
    if (peer < 0) {
      usleep(10000);
      continue;
    }
    timeval patience = {5, 0};
    setsockopt(peer, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    setsockopt(peer, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
    std::string line = ReadLine(peer);
    int output, width, height, milliseconds, passed;
    double seconds;
    if (sscanf(line.c_str(), "picture %d %d %d", &output, &width, &height) == 3)
      SendPicture(peer, output, width, height);
    else if (sscanf(line.c_str(), "sound %lf", &seconds) == 1)
      SendSound(peer, seconds);
    else if (sscanf(line.c_str(), "rest %d", &milliseconds) == 1)
      SendRest(peer, milliseconds);
    else if (line == "windows")
      SendWindows(peer);
    else if (sscanf(line.c_str(), "pass %d", &passed) == 1)
      SendPassed(peer, passed);
    close(peer);
  }
}

}  // namespace

void Plat_StartRemote() {
  const char* path = getenv("KTV_REMOTE");
  sockaddr_un address = {AF_UNIX, {}};
  if (!path || listener >= 0 || strlen(path) >= sizeof address.sun_path) return;
  strcpy(address.sun_path, path);
  listener = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  unlink(path);
  if (bind(listener, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0 ||
      listen(listener, 4) != 0) {
    perror(path);
    close(listener);
    listener = -1;
    return;
  }
  stopping = false;
  server = std::thread(Serve);
}

void Plat_SetWaitForRest(int32_t (*wait)(int32_t)) { waitForRest = wait; }
void Plat_SetPass(void (*pass)(int32_t)) { passTime = pass; }

void Plat_StopRemote() {
  if (listener < 0) return;
  stopping = true;
  shutdown(listener, SHUT_RDWR);
  server.join();
  close(listener);
  listener = -1;
}
