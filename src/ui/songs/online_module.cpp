#include "ui/songs/online_module.h"

#include <algorithm>

#include "device/lock.h"
#include "gfx3d/image.h"
#include "ktv/net/http_services.h"
#include "ui/window/background.h"
#include "ui/window/page_context.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

bool IsOnlineModule() { return gnOnlineSubModuleIndex > 0 && gnNewModuleType == 2; }

std::optional<OnlineSubModuleInfo> CurrentOnlineModule() {
  LockGuard hold(gOnLineSubModuleMutex);
  const size_t index = size_t(gnOnlineSubModuleIndex - 1);
  if (index >= gOnlineModules.list.size()) return {};
  return gOnlineModules.list[index];
}

void ShowOnlineBackground() {
  const auto module = CurrentOnlineModule();
  PicturePtr picture = GetOnlineModuleBgPic(module ? module->szModuleBGpic.c_str() : "");
  if (!picture) {
    gnBGIndex = 0;
    return KR3D_UpdateBGSurface();
  }
  KRFillBoxWithPng(ghScrMemBackgroundDC, 0, 0, std::min(picture->mWidth, 1280),
                   std::min(picture->mHeight, 720), picture.get());
  GFX3D_Image_Update(gh3DImage[75], ghScrMemBackgroundDC, 0, 0, 1280, 720);
}

Json ReadVenueFile(const std::string& path) {
  if (path.empty()) return {};
  char* bytes = nullptr;
  const int length = GetFileWithPath(path.c_str(), &bytes);
  HeapBlock<char> owner(bytes);
  std::string_view text(bytes ? bytes : "", size_t(std::max(length, 0)));
  const size_t begin = text.find('{');
  return begin == text.npos ? Json() : Json::Parse(text.substr(begin));
}

std::string OnlineSongsFile(const Json& module) {
  const std::string data = module["data"].Text();
  if (data.empty() || data.find("..") != data.npos) return {};
  constexpr size_t kField = 256;  // with its end
  const std::string path = "C:/kavimor/Apache/htdocs/modules/online_h/" + data;
  return path.size() < kField ? path : std::string();
}

}  // namespace ktv
