#include "app/data_update.h"

#include <cstring>
#include <fstream>
#include <mutex>
#include <string>

#include "app/captions.h"
#include "app/startup.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/module_list.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ui/bars/panels.h"
#include "ui/home/change_skin.h"
#include "ui/home/first_page.h"
#include "ui/skin/lock_screen.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/small_window.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/data_update";
constexpr int kPassMs = 60'000;

struct [[gnu::packed]] UpdateRecord {
  int32_t isPublished;
  char folder[128];
};
static_assert(sizeof(UpdateRecord) == 132);

// Empty: the one in use is the newest.
std::string AskNewFolder() {
  const auto answer =
      Query<UpdateRecord>(Ask::kVenue, CommandText("GetDataUpdateState VerTag:%d\r\n\r\n", 2));
  if (answer.empty()) return {};
  const std::string folder(gbk::Field(answer[0].folder)), inUse = gpVersionPath.Get();
  DebugLog(kSource, __LINE__, "自动更新模版标志 = %d, new path = %s, cur path = %s\n", answer[0].isPublished,
           folder.c_str(), inUse.c_str());
  return answer[0].isPublished > 0 && folder != inUse ? folder : std::string();
}

// ---- With the windows' lock

bool GuestMustFinish() {
  if (ModuleOf(gpCurClientView) == MODULE_CLIENTVIEW_COURTSHIPCONFESS &&
      TopOf(gpCurClientView) == MODULE_CONFESS_PLAYING) {
    KRDebugFunction(kSource, __LINE__, "KRCheckUpdateThread is confessing  wait for some time .....\n");
    return true;
  }
  return StaysOpen(gpCurTopMenu, kMessage) || DeviceHasScreen();
}

// The default look, which a template builds on, and then the template again.
bool LoadLooks() {
  const int chosen = gnThemeSelectID.exchange(0);
  const bool isLoaded = OneKeyChangeSkinLoadData();
  gnThemeSelectID = chosen;
  if (chosen <= 0 || !isLoaded) return isLoaded;
  DebugLog(kSource, __LINE__, "KRCheckUpdateThread gnThemeSelectID = %d\n", chosen);
  KRDebugFunction(kSource, __LINE__, "更新主模版后发现更新过自定义模版 恢复自定义模版\n");
  return OneKeyChangeSkinLoadData();
}

// What is not taken now is still new a minute later.
void TakeFolder(const std::string& folder) {
  if (SomethingMoves() || gnTouchState || GuestMustFinish()) return;
  const bool wasAttracting = IsFullScreenVideo();
  SwitchVideo();
  FirstPageHold hold;
  gnIsChangeSkin = 1;
  if (!wasAttracting) KRMessageBox("正在更新，请稍等...", kSuccess);
  const std::string before = gpVersionPath.Get();
  gpVersionPath.Set(folder);
  KRDebugFunction(kSource, __LINE__, "start update data!!!!!!!!!!!!!!!!!!!!!!!!\n");
  if (!LoadLooks()) gpVersionPath.Set(before);
  SwitchView(kMainView);
  if (gnIsLockScreen) ShowLockPicture();
  gnIsChangeSkin = gnModuleTest = 0;
  KRDebugFunction(kSource, __LINE__, "end update data!!!!!!!!!!!!!!!!!!!!!!!!\n");
  StartJob("codes of the new data", [](Worker&) {
    gnSoftwareCount = KRInitSoftwareQRCodeImageToDC(nullptr);
    KRInitRoombindQRCodeImageToDC();
  });
}

bool HasNewModules() {
  TryLockGuard modules(gOnLineSubModuleMutex);
  return modules && !gOnlineModulesUpdate.list.empty();
}

// ---- The thread. What changes windows and asks servers meanwhile is left to the message thread.

void LookForUpdates() {
  if (const std::string folder = AskNewFolder(); !folder.empty()) {
    if (TryLockGuard windows(gDCMutex); windows && GuestMustFinish()) return;
    CallOnMessageThread([folder] { TakeFolder(folder); });
  }
  GetNewModuleListInfo();
  if (HasNewModules()) CallOnMessageThread(TakeNewModules);
  AskServerStates();
  DebugLog(kSource, __LINE__, "gnIsCloudDownLoad ================== %d, gnIsDrawPic = %d\n",
           gnIsCloudDownLoad.load(), gnIsDrawPic.load());
}

}  // namespace

void TakeNewModules() {
  if (SomethingMoves() || !HasNewModules()) return;
  FirstPageHold hold;
  StopDrawThread();
  UpdateOnlineModuleListInfo();
  if (ModuleOf(gpCurClientView) == kMainPage && !PageIsCovered()) KR3D_ShowHotSoptPosition();
}

void KRCheckUpdateThread() {
  StartJob("data update", [](Worker& self) {
    while (self.Wait(kPassMs)) LookForUpdates();
  });
}

const char* KM_GetVersion(const char* unknown) {
  constexpr char kFile[] = "/home/version", kKey[] = "version=";
  static std::mutex lock;
  static char version[20] = {};
  std::lock_guard held(lock);
  if (version[0]) return version;
  std::ifstream file(kFile);
  if (!file) DebugLog(kSource, __LINE__, "can not open %s\n", kFile);
  char text[101] = {};
  file.read(text, sizeof text - 1);
  const char* key = strstr(text, kKey);
  if (!key) return unknown;
  const char* value = key + strlen(kKey);
  gbk::Copy(version, {value, strcspn(value, " \t\r\n")});
  if (!version[0]) return unknown;
  DebugLog(kSource, __LINE__, "get version from %s is %s\n", kFile, version);
  return version;
}

}  // namespace ktv
