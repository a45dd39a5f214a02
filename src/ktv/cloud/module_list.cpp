#include "ktv/cloud/module_list.h"

#include <algorithm>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/krstring.h"
#include "device/log.h"
#include "ktv/net/http_services.h"
#include "ktv/net/servers.h"
#include "ktv/net/start_questions.h"

namespace ktv {

CriticalSection gOnLineSubModuleMutex = PTHREAD_MUTEX_INITIALIZER;
OnlineModules gOnlineModules, gOnlineModulesUpdate;

namespace {

constexpr char kSource[] = "ktv/module_list";
constexpr char kModuleFile[] = "C:/kavimor/Apache/htdocs/modules/online_h/online.txt";
bool firstLoadIsOver = false;  // whatever came of it

std::string Address(const char* format, const std::string& name) {
  return name.empty() ? name : CommandText(format, gKtvsvrip.Get().c_str(), name.c_str());
}

OnlineSubModuleInfo ReadModule(JsonValue item) {
  OnlineSubModuleInfo module;
  module.nSubModuleID = item["nSubModuleID"].Int();
  module.szModuleName = gbk::Cut(item["szModuleName"].Text(), 31);
  module.szModulePic = Address("http://%s/modules/online_h/%s", item["szModulePic"].Text());
  module.szModuleBGpic = Address("http://%s/modules/online_h/%s", item["szModuleBGpic"].Text());
  module.nModuleNodeType = item["nModuleNodeType"].Int();
  module.nModuleDataID = item["nModuleDataID"].Int();
  module.nModuleDataType = item["nModuleDataType"].Int();
  module.nADPositionID = item["nADPositionID"].Int();
  std::string data = item["szDataUniqueNo"].Text();
  if (!data.empty()) {
    module.szDataUniqueNo = CommandText("C:/kavimor/Apache/htdocs/modules/online_h/%s.txt", data.c_str());
  }
  return module;
}

bool SameModules(const std::vector<OnlineSubModuleInfo>& known,
                 const std::vector<OnlineSubModuleInfo>& found) {
  return known.size() == found.size() && std::all_of(found.begin(), found.end(), [&](const auto& module) {
           return std::find(known.begin(), known.end(), module) != known.end();
         });
}

bool IsKnown(const std::vector<OnlineSubModuleInfo>& found) {
  const auto& known = gOnlineModulesUpdate.list.empty() ? gOnlineModules.list : gOnlineModulesUpdate.list;
  return SameModules(known, found);
}

}  // namespace

std::vector<OnlineSubModuleInfo> ReadModuleList(std::string_view json, std::string& message) {
  std::vector<OnlineSubModuleInfo> modules;
  size_t begin = json.find('{');  // a byte-order mark may stand before it
  Json reply = begin == json.npos ? Json() : Json::Parse(json.substr(begin));
  if (!reply) {
    message = "获取数据失败，重新尝试 !!";
    return modules;
  }
  message = reply["msg"].Text();
  if (reply["code"].Int() != 200) return modules;
  for (JsonValue item : reply["list"]) modules.push_back(ReadModule(item));
  return modules;
}

std::vector<OnlineSubModuleInfo> ParseSonModuleNewMovieListJsonString(const char* serverPath,
                                                                      std::string& message) {
  char* bytes = nullptr;
  int length = GetFileWithPath(serverPath, &bytes);
  HeapBlock<char> owner(bytes);
  if (length <= 0) return {};
  return ReadModuleList({bytes, size_t(length)}, message);
}

PicturePtr GetOnlineModuleBgPic(const char* url) {
  if (!url || !*url) return nullptr;
  PicturePtr image(KRImageCreate());
  if (!KRImageLoadSync(image.get(), url)) {
    KRDebugFunction(kSource, __LINE__, "ERROR: KRImageLoadSync == NULL");
    return nullptr;
  }
  return image->mBitmap ? std::move(image) : nullptr;
}

bool GetNewModuleListInfo() {
  std::string message;
  OnlineModules found;
  found.list = ParseSonModuleNewMovieListJsonString(kModuleFile, message);
  const bool isFirst = !std::exchange(firstLoadIsOver, true);
  if (found.list.empty()) return true;
  {
    TryLockGuard hold(gOnLineSubModuleMutex);
    if (!hold) {
      KRDebugFunction(kSource, __LINE__, "the modules are in use");
      return false;
    }
    if (IsKnown(found.list)) {
      KRDebugFunction(kSource, __LINE__, "数据匹配相同不需要重新加载");
      return true;
    }
  }
  for (const OnlineSubModuleInfo& module : found.list) {
    found.backgrounds.push_back(GetOnlineModuleBgPic(module.szModuleBGpic.c_str()));
    found.pictures.push_back(GetOnlineModuleBgPic(module.szModulePic.c_str()));
  }
  // The list would count as known, and its pictures never come.
  if (std::ranges::any_of(found.pictures, [](const PicturePtr& picture) { return !picture; }) &&
      !WebServerAnswers())
    return false;
  LockGuard hold(gOnLineSubModuleMutex);
  std::swap(isFirst ? gOnlineModules : gOnlineModulesUpdate, found);
  return true;
}

int CheckModuleIsOnline(int moduleId) {
  LockGuard hold(gOnLineSubModuleMutex);
  return std::any_of(gOnlineModules.list.begin(), gOnlineModules.list.end(),
                     [&](const OnlineSubModuleInfo& module) { return module.nSubModuleID == moduleId; });
}

}  // namespace ktv
