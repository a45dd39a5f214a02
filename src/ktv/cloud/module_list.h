// On-line modules of the first page and the song pages: tiles that the venue publishes as a file.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "device/lock.h"
#include "widget/image.h"

namespace ktv {

struct OnlineSubModuleInfo {
  int32_t nSubModuleID = 0;
  std::string szModuleName;  // GBK
  std::string szModulePic;   // URLs
  std::string szModuleBGpic;
  int32_t nModuleNodeType = 0, nModuleDataID = 0, nModuleDataType = 0, nADPositionID = 0;
  std::string szDataUniqueNo;  // path of its own data file on the venue's server

  bool operator==(const OnlineSubModuleInfo&) const = default;
};

struct OnlineModules {
  std::vector<OnlineSubModuleInfo> list;
  std::vector<PicturePtr> pictures, backgrounds;  // one each for a module, null where there is none
};
extern CriticalSection gOnLineSubModuleMutex;  // guards both
extern OnlineModules gOnlineModules;           // what the views show
extern OnlineModules gOnlineModulesUpdate;  // a newer list, which the first page takes over when it suits it

bool GetNewModuleListInfo();  // false: they are still to come
int CheckModuleIsOnline(int moduleId);

// Modules of a file on the venue's server. `message` gets what the file says, or why it can't be read.
std::vector<OnlineSubModuleInfo> ParseSonModuleNewMovieListJsonString(const char* serverPath,
                                                                      std::string& message);
std::vector<OnlineSubModuleInfo> ReadModuleList(std::string_view json, std::string& message);
PicturePtr GetOnlineModuleBgPic(const char* url);  // null when it can't be had

}  // namespace ktv
