#include "ui/keyboards/search_pictures.h"

#include "device/log.h"
#include "ui/window/skin_files.h"

namespace ktv {

DcInfo gSearchDcInfo[kSearchPictures];

int SearchPngInit() {
  constexpr const char* kNames[kSearchPictures] = {"SearchCursor.png", "SearchDown.png", "SearchUp.png",
                                                   "SearchGreen.png", "SearchBg.png"};
  for (int i = 0; i < kSearchPictures; ++i) {
    DcInfo& picture = gSearchDcInfo[i];
    if (KRInitDcWithPngPic(kNames[i], kFromSkin, &picture.hdc, &picture.width, &picture.height)) continue;
    DebugLog("test/ClientView", __LINE__, "Get search png error %d", i + 1);
    return 0;
  }
  return 1;
}

}  // namespace ktv
