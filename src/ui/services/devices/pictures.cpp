#include "ui/services/devices/pictures.h"

#include <string>

#include "device/box.h"
#include "device/command_line.h"
#include "device/log.h"
#include "gfx3d/object.h"
#include "ui/window/skin_files.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ui/devices";

Picture Load(const std::string& url) {
  HDC picture = nullptr;
  int32_t width = 0, height = 0;
  if (!url.starts_with("http://") || !KRInitDcWithPngPic(url.c_str(), kFromPath, &picture, &width, &height))
    return nullptr;
  return OwnPicture(picture);
}

}  // namespace

PagePictures LoadDevicePictures(std::initializer_list<const char*> files) {
  auto pictures = std::make_shared<std::vector<Picture>>();
  for (const char* file : files) {
    const std::string url = CommandText("http://%s/SmartDevices/%s", gDBSvrip, file);
    pictures->push_back(Load(url));
    if (pictures->back()) continue;
    DebugLog(kLog, __LINE__, "Failed to load %s \n", url.c_str());
    return nullptr;
  }
  return pictures;
}

void LayPicture(HDC to, int x, int y, const Picture& picture, int frame, int frames) {
  if (!picture) return;
  const int width = WidthOf(picture), height = HeightOf(picture) / frames;
  KRBitBltEx(to, x, y, width, height, 49, picture.get(), 0, frame * height, width, height, to, x, y, width,
             height, 0, 255);
}

void LayWebPicture(HDC to, const KRRect& place, std::string_view url) {
  const Picture picture = Load(std::string(url));
  if (!picture) {
    DebugLog(kLog, __LINE__, "Failed to load %s \n", std::string(url).c_str());
    return;
  }
  const int width = place.right - place.left, height = place.bottom - place.top;
  KRBitBltEx(to, place.left, place.top, width, height, 49, picture.get(), 0, 0, WidthOf(picture),
             HeightOf(picture), to, place.left, place.top, width, height, 0, 255);
}

TextStyle PageText(int size) { return {.font = LanguageFont(1), .size = size, .laidOut = true}; }

void ShowInSlot(int slot, HDC picture, int width, int height) {
  if (gh3DImage[slot]) GFX3D_Image_Update(gh3DImage[slot], picture, 0, 0, width, height);
}

void DrawSlot(int slot, int x, int y) {
  if (!gh3DObject[slot]) return;
  GFX3D_Object_Move(gh3DObject[slot], 0, float(x), float(y), 0);
  GFX3D_Object_Draw3D(gh3DObject[slot]);
}

}  // namespace ktv
