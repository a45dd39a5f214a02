#include "app/first_screen.h"

#include <span>
#include <utility>
#include <vector>

#include "app/error_screens.h"
#include "app/service_config.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/net/query.h"
#include "ktv/net/start_questions.h"
#include "ktv/play_state.h"
#include "ktv/room/room_state.h"
#include "ktv/template.h"
#include "ui/home/first_page.h"
#include "ui/services/users/users.h"
#include "ui/skin/lock_screen.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "ui/window/registry.h"
#include "ui/window/skin_files.h"
#include "widget/fitting.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

std::vector<char> gpDefaultSongPic;

namespace {

constexpr char kSource[] = "app/first_screen";

struct Size {
  int width, height;
};

void Scale(HDC to, Size size, HDC from, Size whole) {
  KRBitBltEx(to, 0, 0, size.width, size.height, 1, from, 0, 0, whole.width, whole.height, to, 0, 0,
             size.width, size.height, 0, 255);
}

void Draw(std::span<const char> file, HDC to, Size size) {
  KRBitmap bitmap = {};
  if (!file.empty()) HstBitmapLoad(&bitmap, const_cast<char*>(file.data()), int32_t(file.size()));
  const Size whole = {int(bitmap.bmWidth), int(bitmap.bmHeight)};
  MemoryDC picture(bitmap.bmBits ? CreateCompatibleDCEx(ghDC, whole.width, whole.height) : nullptr);
  if (!picture) return KRDebugFunction(kSource, __LINE__, "no stand-in for missing photos");
  KRFillBoxWithBitmap(picture.get(), 0, 0, whole.width, whole.height, &bitmap);
  Scale(to, size, picture.get(), whole);
}

// What the picture service shows for a photo that is missing, in place of the skin's picture.
void AskForStandIn(const char* request, HDC to, Size size) {
  AskNow({request, [=]() -> StartQuestion::Take {
            const auto bytes = Query<char>(Ask::kPictures, CommandText("%s\r\n\r\n", request));
            if (!bytes.answered) return nullptr;
            return [=, file = std::vector(bytes.begin(), bytes.end())] { Draw(file, to, size); };
          }});
}

void LoadSongPicture() {
  constexpr size_t kEmptyPicture = 54 + 128 * 128 * 3;
  auto bytes = Query<char>(Ask::kVenue, "GetDefaultSongPic\r\n\r\n");
  if (bytes.empty()) KRDebugFunction(kSource, __LINE__, "Loading GetDefaultSongPic ERROR ......");
  gpDefaultSongPic.assign(bytes.begin(), bytes.end());
  if (bytes.empty()) gpDefaultSongPic.resize(kEmptyPicture);
}

}  // namespace

int LoadDefaultPictures() {
  constexpr Size kMaster = {154, 154}, kSong = {100, 100};
  LoadSongPicture();
  Size missing = {};
  if (!KRInitDcWithPngPic("pen.png", kFromSkin, &ghScrDownBodyMemDC, &gnDownBodyWidth, &gnDownBodyHeight))
    return kNoTexts;
  ReFreshSurfacePen(ghScrDownBodyMemDC, gnDownBodyWidth, gnDownBodyHeight);
  if (!KRInitDcWithPngPic("MasterError.png", kFromSkin, &ghMasterErrorDC, &missing.width, &missing.height))
    return kNoTexts;
  Scale(ghMasterDefaultDC, kMaster, ghMasterErrorDC, missing);
  KRBitBlt(ghSquareSongDefaultDC, 0, 0, kSong.width, kSong.height, ghSquareSongErrorDC, 0, 0);
  AskForStandIn("GetMasterDefaultPic", ghMasterDefaultDC, kMaster);
  AskForStandIn("GetSquareSongDefaultPic", ghSquareSongDefaultDC, kSong);
  for (HDC* done : {&ghMasterErrorDC, &ghSquareSongErrorDC}) MemoryDC(std::exchange(*done, nullptr));
  return 0;
}

int LoadRoomTemplate() {
  SetCurrentStbModule();
  if (gnThemeSelectID > 0) GetBGFile();
  return 0;
}

int BuildScreen() {
  ReloadScreen();
  UserNavigationViewCreate();
  if (gnThemeSelectID > 0) KRSetMainModuleInfo();
  InitMainView(0);
  gpMainFrame->Initialize();
  gpMainFrame->Draw();
  gpMainFrame->Show();
  return 0;
}

int LockClosedRoom() {
  if (gRoom.TakesOrders()) return 0;
  FirstPageHold hold;
  if (ShowLockPicture()) KRDebugFunction(kSource, __LINE__, "loadingconfig gnIsLockScreen ======= 1\n");
  return 0;
}

void GetCustomVideo() {
  auto videos =
      Query<CustomVideoInfo>(Ask::kVenue, CommandText("GetCustomVideoInfo RoomIP:%s\r\n\r\n", m_szMyIP));
  gpCustomVideoInfo.assign(videos.begin(), videos.end());
  DebugLog(kSource, __LINE__, "gnCustomVideoCount ================ %d\n", int(gpCustomVideoInfo.size()));
}

}  // namespace ktv
