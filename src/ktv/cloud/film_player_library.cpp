// The partner's player as a library, which the venue's server hands out by TFTP. Anybody on the network can
// answer in its place, so the file is opened only when it has the digest that the settings name.

#include <dlfcn.h>
#include <sys/stat.h>
#include <unistd.h>

extern "C" {
#include <libavutil/mem.h>
#include <libavutil/sha.h>
}

#include <cstdio>
#include <fstream>
#include <memory>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/program.h"
#include "device/settings.h"
#include "device/worker.h"
#include "ktv/cloud/film_service.h"
#include "ktv/net/servers.h"

namespace ktv {

int (*PlaygetfromNet_data_dy)(NetDataBlock*, int) = nullptr;
int (*PlayerSetTimeFlag_dy)(int, int) = nullptr;

namespace {

constexpr char kLog[] = "ktv/film_player_library";
constexpr char kRemote[] = "KavimorSystem/libhwsmarket_5816.so";
constexpr char kLibrary[] = "/home/libhwsmarket_5816.so", kFetched[] = "/home/libhwsmarket_5816.so.new";
enum TimeFlag { kPlays = 0, kHasStopped = 2 };

struct MoviePlayerStartInfo {
  char szLocalIp[52];
  char szServerIp[18];
  uint16_t port;
};
static_assert(sizeof(MoviePlayerStartInfo) == 72);

int (*appmain_dy)(MoviePlayerStartInfo) = nullptr;
int (*PlaygetfromNet_cmd_dy)(int* command, void* parameters, int wait) = nullptr;
Worker commands;

// Empty: the file is missing or empty.
std::string Sha256Of(const char* path) {
  std::ifstream file(path, std::ios::binary);
  const std::unique_ptr<AVSHA, decltype(&av_free)> sha(av_sha_alloc(), av_free);
  if (file.peek() == EOF || !sha || av_sha_init(sha.get(), 256) != 0) return {};
  for (char block[4096]; file.read(block, sizeof block).gcount() > 0;)
    av_sha_update(sha.get(), reinterpret_cast<const uint8_t*>(block), size_t(file.gcount()));
  uint8_t digest[32];
  av_sha_final(sha.get(), digest);
  std::string text;
  for (uint8_t byte : digest) text += CommandText("%02x", byte);
  return text;
}

bool Fetch() {
  const std::string server = gKtvsvrip.Get();
  unlink(kFetched);
  RunProgram({"mytftp", server, "69", "R", kFetched, kRemote});
  const std::string digest = Sha256Of(kFetched);
  if (digest.empty()) {
    DebugLog(kLog, __LINE__,
             "SM  mytftp %s 69 R %s %s Error 从服务器下载库失败，检测服务器KavimorSystem目录下有没有对应的库",
             server.c_str(), kLibrary, kRemote);
  } else if (digest != gbk::Lower(ReadSetting(kNetworkSettings, kPlayerDigestSetting).value_or(""))) {
    DebugLog(kLog, __LINE__, "SM the player library is not opened: its digest %s is not the setting %s",
             digest.c_str(), kPlayerDigestSetting);
  } else if (chmod(kFetched, S_IRUSR | S_IXUSR) == 0 && rename(kFetched, kLibrary) == 0) {
    return true;
  }
  unlink(kFetched);
  return false;
}

template <typename Function>
bool LookUp(void* library, const char* name, Function*& entry) {
  entry = reinterpret_cast<Function*>(dlsym(library, name));
  if (!entry) DebugLog(kLog, __LINE__, "SM dlsym %s ERROR !!!", name);
  return entry;
}

bool DynamicLoadlibhwsmarket() {
  KRDebugFunction(kLog, __LINE__, "SM DynamicLoadlibhwsmarket START");
  if (!Fetch()) return false;
  void* library = dlopen(kLibrary, RTLD_LAZY);
  if (!library) {
    KRDebugFunction(kLog, __LINE__, dlerror());
    return false;
  }
  if (!LookUp(library, "appmain", appmain_dy) ||
      !LookUp(library, "PlayerSetTimeFlag", PlayerSetTimeFlag_dy) ||
      !LookUp(library, "PlaygetfromNet_cmd", PlaygetfromNet_cmd_dy) ||
      !LookUp(library, "PlaygetfromNet_data", PlaygetfromNet_data_dy)) {
    PlayerSetTimeFlag_dy = nullptr;  // the pumps would call it
    dlclose(library);
    return false;
  }
  KRDebugFunction(kLog, __LINE__, "SM DynamicLoadlibhwsmarket END");
  return true;
}

void GetHwMovieDataThread(Worker& self) {
  constexpr int kExit = 2, kPlay = 3, kStop = 4, kLookMicroseconds = 500;
  KRDebugFunction(kLog, __LINE__, "没有尚幕投影仪 启动机顶盒电影播放功能 ");
  for (; !self.Stopping(); usleep(kLookMicroseconds)) {
    int command = 0;
    alignas(8) char parameters[176] = {};
    if (PlaygetfromNet_cmd_dy(&command, parameters, 1) == -1) continue;
    if (command != kPlay && command != kStop && command != kExit) continue;
    PlayerSetTimeFlag_dy(0, command == kPlay ? kPlays : kHasStopped);
    gnMoviePlayerState = 0;
  }
}

}  // namespace

bool StartPlayerLibrary() {
  constexpr uint16_t kPlayerPort = 5001;
  if (!DynamicLoadlibhwsmarket()) return false;
  MoviePlayerStartInfo start = {{}, {}, kPlayerPort};
  gbk::Copy(start.szLocalIp, m_szMyIP);
  gbk::Copy(start.szServerIp, gzMovieAppSvrIp.substr(0, gzMovieAppSvrIp.find_first_not_of("0123456789.")));
  appmain_dy(start);
  return commands.Start("film commands", GetHwMovieDataThread);
}

void StopPlayerCommands() { commands.Stop(); }

void playth(Worker& self) {
  constexpr int kFirstSecond = 50, kBlockMicroseconds = 58823;
  if (!PlaygetfromNet_data_dy) return;
  PlayerSetTimeFlag_dy(0, kPlays);
  const auto block = std::make_unique<NetDataBlock>();
  int64_t told = MonotonicMs() / 1000;
  for (int second = kFirstSecond; !self.Stopping(); usleep(kBlockMicroseconds)) {
    *block = {};
    if (PlaygetfromNet_data_dy(block.get(), 0) == 0 && block->flag == 1) PlayerSetTimeFlag_dy(0, kHasStopped);
    if (MonotonicMs() / 1000 == told) continue;
    told = MonotonicMs() / 1000;
    PlayerSetTimeFlag_dy(second++, kPlays);
  }
}

}  // namespace ktv
