#include "ui/home/status_icons.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/image.h"
#include "ktv/actions.h"
#include "ktv/cloud/service_info.h"
#include "ktv/net/query.h"
#include "ktv/queue/phone_messages.h"
#include "ui/window/cover.h"
#include "ui/window/pictures.h"
#include "ui/window/registry.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/text_line.h"
#include "widget/window_ids.h"

namespace ktv {

CriticalSection gPushTipsLock = PTHREAD_MUTEX_INITIALIZER;
PicturePtr gpPushToTipsImg;

namespace {

constexpr char kSource[] = "ui/status_icons";
constexpr int kBillSlot = 270, kMessageSlot = 267, kWeatherSlot = 268;
constexpr int kMessageButton = 58, kBillButton = 59;
constexpr uint32_t kOrange = 0xFFFF750B, kWhite = 0xFFFFFFFF;

void Clear(HDC to, int left, int top, int right, int bottom) {
  SetBrushColor(to, 0);
  FillBox(to, left, top, right, bottom);
}

void Write(HDC to, const KRRect& place, std::string_view text, int size, uint32_t colour) {
  TextWriter().Draw(to, place, text, {.way = TextFace::kLaidOut, .size = size, .colour = colour});
}

// Lays one area over another.
void LayOver(HDC to, const KRRect& place, HDC from, const KRRect& area) {
  const int width = place.right - place.left, height = place.bottom - place.top;
  KRBitBltEx(to, place.left, place.top, width, height, 49, from, area.left, area.top, area.right - area.left,
             area.bottom - area.top, to, place.left, place.top, width, height, 0, 0);
}

void DrawButton(HDC to, int n) {
  if (const KRImage* face = gpApachePic[n]) KRFillBoxWithPng(to, 0, 0, face->mWidth, face->mHeight, face);
}

}  // namespace

void KR_DrawDrinkingButton() {
  if (gBoxType == kClientBox || !gpApachePic[kBillButton]) return;
  constexpr int kWidth = 130, kHeight = 20;
  MemoryDC button(CreateCompatibleDCEx(ghDC, kWidth, kHeight));
  DrawButton(button.get(), kBillButton);
  GFX3D_Image_Update(gh3DImage[kBillSlot], button.get(), 0, 0, kWidth, kHeight);
}

void KR_DrawMessageCount() {
  constexpr KRRect kWhole = {0, 0, 123, 20}, kNumber = {92, 0, 123, 20};
  MemoryDC button(CreateCompatibleDCEx(ghDC, kWhole.right, kWhole.bottom));
  DrawButton(button.get(), kMessageButton);
  Clear(ghScrMemDC2, 0, 0, kWhole.right, kWhole.bottom);
  const std::string count = std::to_string(std::min(GetIphoneVoiceListCount(kAllPhoneMessages), 999));
  const int x = count.size() == 3 ? 2 : 12 - 3 * int(count.size());
  Write(ghScrMemDC2, {x + kNumber.left, 1, kWhole.right, kWhole.bottom}, count, 12, kOrange);
  LayOver(button.get(), kWhole, ghScrMemDC2, kWhole);
  // Over a pop-up's background the number still has to be seen.
  if (gpCurTopMenu && gpCurTopMenu != &gTopMenu[kSelectedSongsMenu] &&
      gpCurTopMenu != &gTopMenu[kSearchMenu]) {
    constexpr KRRect kOnScreen = {1085, 111, 1116, 131};
    for (HDC to : {ghScrMemDC, ghDC}) LayOver(to, kOnScreen, button.get(), kNumber);
  }
  GFX3D_Image_Update(gh3DImage[kMessageSlot], button.get(), 0, 0, kWhole.right, kWhole.bottom);
}

void UpdateMessageCount() {
  CloseSecondaryTopMenu();
  if (ModuleOf(gpCurClientView) != kMainPage) return;
  gpCurClientView->Draw();
  if (ModuleOf(gpCurTopMenu) == kMessageCentrePopUp) gpCurTopMenu->Draw();
  if (PageIsHidden()) return;
  if (!gpCurTopMenu) return gpCurClientView->Show();
  gpCurTopMenu->Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
}

// ---- Weather

namespace {

void DrawWeather(std::string_view temperature) {
  constexpr KRRect kPlace = {1126, 88, 1270, 120}, kIcon = {1126, 88, 1158, 120},
                   kHalfway = {300, 300, 428, 428};
  // Its own: the weather may come late, and a message box over a pop-up lies in ghScrMemDC6.
  const MemoryDC picture(CreateCompatibleDCEx(ghDC, 1280, kHalfway.bottom));
  HDC to = picture.get();
  Write(to, {1166, 90, 1276, 120}, std::string(temperature) + "℃", 20, kWhite);
  if (const KRImage* icon = gpWeatherImage.get(); icon && icon->mBitmap) {
    Clear(to, 0, 0, kHalfway.right, kHalfway.bottom);
    KRFillBoxWithPng(to, 0, 0, icon->mWidth, icon->mHeight, icon);
    LayOver(to, kHalfway, to, {0, 0, icon->mWidth, icon->mHeight});
    LayOver(to, kIcon, to, kHalfway);
  }
  GFX3D_Image_Update(gh3DImage[kWeatherSlot], to, kPlace.left, kPlace.top, 110, 32);
}

}  // namespace

void KR_DrawWeatherIcon() {
  constexpr int64_t kSeconds = 7200, kSecondsEmpty = 60;
  static int64_t drawn = -kSeconds - 1, asked = -kSecondsEmpty - 1;
  static const int first = GetWeatherInfo();
  (void)first;
  const int64_t now = MonotonicMs() / 1000;
  if (now - drawn <= kSeconds) return;
  if (TryLockGuard held(gWeatherThreadMutex); held && gnIsWeatherEnable > 0 && gpWeather) {
    DrawWeather(gbk::Field(gpWeather->head));
    if (gpWeatherImage && gpWeatherImage->mBitmap) drawn = now;
  }
  if (drawn != now && now - asked <= kSecondsEmpty) return;
  asked = now;
  RequestAction(kWeatherIsDrawn);
}

void ShowLateWeather() {
  if (ModuleOf(gpCurClientView) != kMainPage) return;
  KR_DrawWeatherIcon();
  if (!PageIsCovered()) gpCurClientView->Show();
}

// ---- The film service's tip

namespace {

struct [[gnu::packed]] TipRecord {
  int32_t type;
  char unused[4];
  char path[256];
};
static_assert(sizeof(TipRecord) == 264);

// By the head of a BMP file, before any room is made for its pixels.
bool HasSizeOfTip(const char* file, int32_t length) {
  constexpr int kLargestWidth = 512, kLargestHeight = 128, kSizeAt = 18;
  PictureSize size;
  if (length < kSizeAt + int(sizeof size) || std::memcmp(file, "BM", 2) != 0) return false;
  std::memcpy(&size, file + kSizeAt, sizeof size);
  return size.width >= 0 && size.width <= kLargestWidth && std::abs(int64_t(size.height)) <= kLargestHeight;
}

PicturePtr LoadTip(const std::string& path) {
  if (!path.ends_with(".bmp")) {
    DebugLog(kSource, __LINE__, "Error:%s not a bmp pic", path.c_str());
    return nullptr;
  }
  PicturePtr picture(KRImageCreate());
  char* bytes = nullptr;
  int32_t length = 0;
  KRFileLoadSync(&bytes, path.c_str(), &length);
  HeapBlock<char> file(bytes);
  if (file && !HasSizeOfTip(bytes, length)) {
    KRDebugFunction(kSource, __LINE__, "GetTipsImage width or height error");
    return nullptr;
  }
  if (file && KRImageLoadPicFromBuff(picture.get(), file.release(), length)) return picture;
  KRDebugFunction(kSource, __LINE__, "GetTipsImage Failed");
  return nullptr;
}

}  // namespace

void GetPushTipsImage_Movie() {
  constexpr int kPicture = 1, kShortestPath = 16;
  constexpr int64_t kRestMs = 1'800'000, kAgainMs = 30'000;
  static std::atomic<int64_t> due{0};
  if (MonotonicMs() < due) return;
  due = MonotonicMs() + kAgainMs;
  auto tips = Query<TipRecord>(
      Ask::kCloudSongs,
      CommandText("GetPushToKtvData roomip:%s stb_id:%d datatype:%d\r\n\r\n", m_szMyIP, 0, 1));
  if (!tips.answered) return;
  due = MonotonicMs() + kRestMs;
  auto tip = std::find_if(tips.begin(), tips.end(), [](const TipRecord& record) {
    return record.type == kPicture && gbk::Field(record.path).size() >= kShortestPath;
  });
  PicturePtr picture = tip == tips.end() ? nullptr : LoadTip(std::string(gbk::Field(tip->path)));
  LockGuard held(gPushTipsLock);
  gpPushToTipsImg.swap(picture);
}

}  // namespace ktv
