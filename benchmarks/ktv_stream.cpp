// A file from a video server over the loopback, against plain recv calls; and what a playing song costs
// beside its decoder. Run it in a private world: the servers listen on port 98.
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "../tests/ktv/video_server.h"
#include "../tests/platform/song.h"
#include "device/worker.h"
#include "ktv/net/stream.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"
#include "measure.h"

using namespace ktv;
using namespace ktv::tests;

namespace {

// Times 64 MB read through a video stream against plain recv calls on the same local server, then
// measures the processor time of the threads named "song" while a song plays. PumpLoad starts a
// second server on another loopback address and points UseVideoServers at it, so it must come
// after the comparison. It also stops the jobs and shuts the platform down at its end.
constexpr int kSize = 64 << 20, kPiece = 168 * 1024;

// Processor time of all threads of a name since the program's start.
double SecondsOfThreads(const char* name) {
  double ticks = 0;
  for (auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    std::ifstream file(thread.path() / "stat");
    std::string text{std::istreambuf_iterator<char>(file), {}};
    // The name stands in brackets and may hold spaces or brackets itself, so it reaches from the
    // first '(' to the last ')'. A thread that has just ended leaves no text, and is skipped.
    size_t begin = text.find('('), end = text.rfind(')');
    if (end == std::string::npos || text.substr(begin + 1, end - begin - 1) != name) continue;
    unsigned long user = 0, system = 0;
    // Reading begins after the bracket and its space; eleven fields are passed over to reach the
    // user and system times, which are in clock ticks.
    sscanf(text.c_str() + end + 2, "%*c %*d %*d %*d %*d %*d %*u %*u %*u %*u %*u %lu %lu", &user, &system);
    ticks += double(user + system);
  }
  return ticks / double(sysconf(_SC_CLK_TCK));
}

// Share of a core that a playing song's pump takes.
double PumpLoad() {
  VideoServer server("127.0.0.22");
  SongMaker maker;
  // Longer than the eleven seconds waited below, so that the song does not run out while it is
  // measured.
  maker.seconds = 40;
  server.files["/|||1"] = std::make_shared<Bytes>(maker.Make());
  UseVideoServers({MediaServer("127.0.0.22", 1)});
  KM_KTV_sys_init();
  KR_VideoInit();
  VideoPtr video = KRKtvVideoCreate(nullptr, 1, 1, "", nullptr, 0);
  // The first second is left out, so the work of starting does not count as playing.
  SleepMs(1000);
  double before = SecondsOfThreads("song");
  SleepMs(10000);
  // Ten seconds are measured, so 0.3 seconds of processor time are a load of 0.03; main allows
  // 0.05.
  double load = (SecondsOfThreads("song") - before) / 10;
  KRKtvVideoDestroy(std::move(video));
  StopJobs();
  Plat_Shutdown();
  return load;
}

}  // namespace

int main() {
  std::string media;
  for (int at = 0; at < kSize; at += 16384) media += Packet(0, uint32_t(at / 1024), std::string(16384, 'x'));
  TcpPeer server(
      [&](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        client.Write("VSP/1.0 200 OK\r\nContent-Length:" + std::to_string(kSize) + "\r\n\r\n");
        client.Write(media);
      },
      98, "127.0.0.21");
  UseVideoServers({MediaServer("127.0.0.21", 1)});
  std::string buffer(kPiece, 0);

  auto ours = [&] {
    StreamPtr stream = KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
    int64_t total = 0;
    for (int got = 1; got > 0; total += got) KRVideoStreamRead(stream.get(), buffer.data(), kPiece, &got);
    if (total != kSize) std::abort();
  };
  auto plain = [&] {
    SocketPtr socket(KRSocketOpen("127.0.0.21", 0, 98, kTcp));
    KRSocketWrite(socket.get(), "SETUP\r\n\r\n", 9);
    size_t total = 0;
    for (ssize_t got = 1; got > 0; total += size_t(got)) got = recv(socket->fd, buffer.data(), kPiece, 0);
    // The reply's head is counted here too, hence at least kSize, where the stream above must give
    // exactly that.
    if (total < size_t(kSize)) std::abort();
  };
  bool good = benchmarks::Compare("video stream, 64 MB / plain recv", 1.25, ours, plain, 101);
  good &= benchmarks::Report("a second of a song beside its decoder", 1, PumpLoad(), 0.05);
  return good ? 0 : 1;
}
