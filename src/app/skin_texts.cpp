/*
 * Loads what the skin and the venue supply for the guests: the language number, the text table,
 * the light and tune names, and pictures. LoadWordInformation asks the venue twice, first for the
 * skin's record, then for its text file, which UseTextTable cuts into gczInfo; the light and tune
 * names come after that, because their defaults are taken from the texts. The picture functions
 * fetch over HTTP from gKtvsvrip and log what doesn't load. One draws straight onto ghOSDDC, the
 * other two save bitmaps into kOsdFolder.
 */
#include "app/skin_texts.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <vector>

#include "device/box.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "osd/status_pictures.h"
#include "widget/dc.h"
#include "widget/fitting.h"
#include "widget/image.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/texts.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/skin_texts";
// Highest entry that the split may fill, so kTextCount has to be larger.
constexpr int kLastText = 357;

// Only the language is read. It stands at offset 191, and as all members are single bytes, no
// padding can move it.
struct SkinIdRecord {
  char head[191];
  uint8_t language;
  char rest[32];
};
static_assert(sizeof(SkinIdRecord) == 224);

// Fills consecutive slots. An empty text sets its slot too.
void SetNames(SharedAddress* names, std::initializer_list<const char*> texts) {
  for (const char* text : texts) (names++)->Set(text);
}

// Slot 15 holds the number of lights as text. With automatic light the four defaults move up to
// slots 1 to 4 and the number is "5"; without it they fill 0 to 3 and it is "4".
void UseDefaultLights() {
  if (CountOfNames(gczUserLightInfo) > 0)  // a venue need not name any
    KRDebugFunction(kSource, __LINE__, "read light info error, use default\n");
  bool automatic = gnAutoLight == 1;
  if (automatic) gczUserLightInfo[0].Set("自动");
  SetNames(gczUserLightInfo + automatic, {UserText(288), UserText(286), UserText(287), UserText(289)});
  gczUserLightInfo[15].Set(automatic ? "5" : "4");
}

}  // namespace

// A client box drops the automatic light first, so that the defaults don't offer it.
void CompleteLightAndTuneNames() {
  if (gBoxType == kClientBox) gnAutoLight = 0;
  if (CountOfNames(gczUserLightInfo) <= 3) UseDefaultLights();
  if (gnIsUserLightEx) {
    gnAutoLight = 0;
    // Slot 15 is kept for the number: of 20 lights the first 15 go to slots 0 to 14.
    size_t count = std::min<size_t>(gpLightEx.size(), 15);
    for (size_t n = 0; n < count; ++n) gczUserLightInfo[n].Set(gpLightEx[n].name);
    gczUserLightInfo[15].Set(std::to_string(count));
  }
  // Anything but exactly four names is replaced. Slot 4 is emptied and slot 5 gets the number.
  if (CountOfNames(gczUserTuneInfo) != 4)
    SetNames(gczUserTuneInfo, {UserText(269), UserText(270), UserText(271), UserText(272), "", "4"});
  KRGetLightNum();
}

void LoadWelcomPic() {
  std::string server = gKtvsvrip.Get();
  if (server.empty()) return;
  bool tall = gHDMI == 720 || gHDMI == 1 || gHDMI == 1080;
  PicturePtr image(KRImageCreate());
  std::string url = CommandText("http://%s/welcomepic_%d.png", server.c_str(), tall ? 720 : 480);
  if (!KRImageLoadSync(image.get(), url.c_str()) || !image->mBitmap) {
    KRDebugFunction(kSource, __LINE__, "Get welcomepic KRImageLoadSync == NULL");
    return;
  }
  KRFillBoxWithPng(ghOSDDC, 0, 0, image->mWidth, image->mHeight, image.get());
}

void UseTextTable(std::string_view text) {
  // Other threads print these texts at any time: the last table lives on until the load after this one.
  static std::unique_ptr<char[]> current, previous;
  static char empty[1] = "";
  auto table = std::make_unique<char[]>(text.size() + 1);
  memcpy(table.get(), text.data(), text.size());
  char* const end = table.get() + text.size();
  *end = 0;

  // Finds the next "\r\n", or the end of the text. Stopping one byte early keeps at[1] inside it.
  auto lineEnd = [&](char* at) {
    for (; at + 1 < end; ++at) {
      if (at[0] == '\r' && at[1] == '\n') return at;
    }
    return end;
  };
  char* entries[kTextCount];
  std::fill_n(entries, kTextCount, static_cast<char*>(empty));
  entries[0] = table.get();
  int n = 1;
  char* at = lineEnd(table.get());
  for (; at < end && n <= kLastText; at = lineEnd(at + 2)) {
    // An empty line starts no text and stays at the end of the one before it.
    bool emptyLineFollows = at + 3 < end && at[2] == '\r' && at[3] == '\n';
    // "a\r\n\r\nb" is cut at its second line end: entry 0 is "a\r\n", entry 1 is "b".
    if (emptyLineFollows) continue;
    *at = 0;
    entries[n++] = at + 2;
  }
  // The loop stopped at the last entry with text left over; without this cut, that entry would
  // hold all the rest.
  if (at < end) *lineEnd(entries[n - 1]) = 0;

  // gczInfo gets the new pointers before the table of two loads ago is freed.
  std::copy(std::begin(entries), std::end(entries), gczInfo);
  previous = std::move(current);
  current = std::move(table);
}

int LoadWordInformation(int skinId) {
  auto skin = Query<SkinIdRecord>(
      Ask::kVenue, CommandText("Get_SkinIDInfo SkinID:%ld SkinType:%d\r\n\r\n", long(skinId), 1));
  if (skin.empty()) {
    KRDebugFunction(kSource, __LINE__, "Loading Font Error ......");
    return 0;
  }
  gi8LanguageID = skin[0].language;

  auto text = Query<char>(
      Ask::kVenue,
      CommandText("Get_SkinPhotoFromMem SkinID:%ld Photo_Name:Infomation.txt STB_TYPE:broadcom\r\n\r\n",
                  long(skinId)));
  if (text.empty()) {
    KRDebugFunction(kSource, __LINE__, "Loading Infomation Error ......");
    return 0;
  }
  // A one-byte reply leaves the texts as they are, and still counts as success.
  if (text.size() > 1) UseTextTable({text.begin(), text.size()});
  CompleteLightAndTuneNames();
  return 1;
}

void GetKTVLOGOFromSkinpackage(int) {
  std::string server = gKtvsvrip.Get();
  HDC logo = nullptr;
  int32_t width = 0, height = 0;
  for (const char* name : {"TV-logo.png", "TV-logo.bmp"}) {
    std::string url = CommandText("http://%s/modules/logo/%s", server.c_str(), name);
    if (KRInitDcWithPngPic(url.c_str(), &logo, &width, &height)) break;
  }
  MemoryDC owner(logo);
  if (!logo) {
    KRDebugFunction(kSource, __LINE__, "no TV logo");
    return;
  }
  PicturePtr copy(KRImageCreate());
  SaveDCToMemAsBmp(logo, 0, 0, width, height, copy.get());
  const KRBitmap* bitmap = PixelsOf(*copy);
  if (!bitmap) return;
  if (!SaveOsdBitmap(std::string(kOsdFolder) + "KTV-logo.bmp",
                     reinterpret_cast<const uint32_t*>(bitmap->bmBits), width, height)) {
    KRDebugFunction(kSource, __LINE__, "open KTV-logo.bmp error!!!!");
  }
}

void GetMaxFileFromSkinpackage(int) {
  std::string server = gKtvsvrip.Get();
  for (const char* name : {"max.bmp", "yinxiao_1.bmp", "yinxiao_2.bmp", "yinxiao_3.bmp", "yinxiao_4.bmp"}) {
    PicturePtr image(KRImageCreate());
    const KRBitmap* bitmap =
        KRImageLoadSync(image.get(), CommandText("http://%s/songeffect/%s", server.c_str(), name).c_str())
            ? PixelsOf(*image)
            : nullptr;
    if (!bitmap ||
        !SaveOsdBitmap(std::string(kOsdFolder) + name, reinterpret_cast<const uint32_t*>(bitmap->bmBits),
                       int(bitmap->bmWidth), int(bitmap->bmHeight))) {
      DebugLog(kSource, __LINE__, "open %s error continue", name);
    }
  }
}

}  // namespace ktv
