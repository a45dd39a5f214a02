// What the room's camera costs while it is shared: processor time of the whole program, against one core.
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "../tests/platform/song.h"
#include "measure.h"

using namespace ktv::tests;

namespace {

// The receiver is told to listen at this address and the encoder to send to it, so both must use
// the same one.
constexpr char kAddress[] = "rtmp://127.0.0.1:1935/live/room", kReceived[] = "/dev/shm/received.flv";
constexpr double kMeasured = 6;

// In the private world, where the device is a file.
void PlugCameraIn() {
  // Four seconds of noise without sound, in the same 800 x 480 that the encoder is opened with.
  const std::vector<uint8_t> clip =
      SongMaker{.seconds = 4, .width = 800, .height = 480, .tracks = 0, .bitRate = 8000000, .noise = true}
          .Make();
  std::ofstream("/dev/video0")
      .write(reinterpret_cast<const char*>(clip.data()), std::streamsize(clip.size()));
}

pid_t StartReceiver() {
  // With "-listen 1" ffmpeg is the server and waits for the encoder to connect; "copy" stores the
  // stream as it comes.
  const char* words[] = {"ffmpeg", "-v", "quiet", "-nostdin", "-listen", "1",    "-i",
                         kAddress, "-c", "copy",  "-y",       kReceived, nullptr};
  pid_t receiver = 0;
  posix_spawnp(&receiver, words[0], nullptr, nullptr, const_cast<char**>(words), environ);
  return receiver;
}

// clock() adds up the processor time of all threads of this process, but not that of ffmpeg, which
// is a process of its own.
double ProcessorSeconds() { return double(clock()) / CLOCKS_PER_SEC; }

}  // namespace

int main() {
  // Checked before anything else, because PlugCameraIn writes to /dev/video0.
  if (!std::filesystem::is_fifo("/dev/event0")) {
    std::printf("This needs the private world\n");
    return 1;
  }
  PlugCameraIn();
  const pid_t receiver = StartReceiver();
  if (receiver <= 0) return 1;
  KM_KTV_sys_init();
  // ffmpeg needs a moment before it listens, so opening the encoder is tried again for up to 20
  // seconds.
  bool good = SP_USB_Camera_Open() == 0 && SP_USB_Camera_Start() == 0 &&
              WaitFor(20, [] { return SP_Encoder_Open(800, 480, 0x100000, kAddress, 0) == 0; }) &&
              SP_Encoder_Start() == 0;
  const double before = ProcessorSeconds(), start = ktv::PlatSeconds();
  // The condition never holds, so this waits out the full time.
  WaitFor(kMeasured, [] { return false; });
  const double share = (ProcessorSeconds() - before) / (ktv::PlatSeconds() - start);
  Plat_Shutdown();
  // A receiver that never got its stream would go on listening, and waitpid would not return.
  if (!good) kill(receiver, SIGKILL);
  waitpid(receiver, nullptr, 0);
  std::error_code fault;
  // At least half of the asked rate must have arrived: 6 x 1,048,576 / 8 / 2 = 393,216 bytes. On
  // an error file_size gives the largest number there is, which would pass, hence the look at
  // `fault`.
  good = good && std::filesystem::file_size(kReceived, fault) > kMeasured * 0x100000 / 8 / 2 && !fault;
  if (!good) std::printf("The stream has not arrived\n");
  good &= ktv::benchmarks::Report("a second of the shared camera, of one core", 1, share, 1);
  return good ? 0 : 1;
}
