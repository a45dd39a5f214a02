// Pictures that belong to one feature each: song cells, greetings, scores, weather, microphones, hotels.
#include <array>
#include <span>
#include <string>
#include <utility>

#include "device/command_line.h"
#include "device/lock.h"
#include "device/log.h"
#include "ktv/net/servers.h"
#include "osd/status.h"
#include "ui/skin/ticket_pictures.h"
#include "ui/window/pictures.h"
#include "ui/window/skin_files.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

PicDcInfo gSongInfoPic[12], gSingerInfoPic[4], gWxCodePicDcInfo_st, gBookingRoomsDcInfo_st[4];
PicDcInfo gLotteryTicketPicDcInfo[3];
ScrollBarPictures gLotteryTicketScrollBar;
KRImage* KRPImageWxCodePicDcInfo = nullptr;
std::atomic<KRImage*> gpImageWeatherPic[14];

namespace {

constexpr char kSource[] = "ui/feature_pictures";

// ---- Pictures of the skin, as contexts

bool FromSkin(const char* name, PicDcInfo& picture) {
  // Only a result of exactly 1 counts as loaded.
  return KRInitDcWithPngPic(name, kFromSkin, &picture.hDC, &picture.nWidth, &picture.nHeight) == 1;
}

// Names and pictures advance in step, so the array needs at least as many entries as there are
// names. Loading stops at the first failure, and the pictures before it stay loaded.
int LoadFromSkin(std::span<const char* const> names, PicDcInfo* pictures) {
  for (const char* name : names) {
    if (!FromSkin(name, *pictures++)) return 0;  // the windows take the rest for missing
  }
  return 1;
}

// One that is missing does not keep the others away.
void LoadIfThere(const char* name, PicDcInfo& picture) {
  if (!FromSkin(name, picture)) DebugLog(kSource, __LINE__, "ERROR: %s", name);
}

// ---- Pictures of the web server

std::string WebUrl(const std::string& path) {
  // The server address is read on each call, so a changed one applies from the next picture on.
  return CommandText("http://%s/%s", gKtvsvrip.Get().c_str(), path.c_str());
}

enum Telling : bool { kQuiet, kTold };

// Returns null both when the load fails and when it succeeds without a bitmap; the log tells the
// two apart. In either case the image made here is released with its PicturePtr.
PicturePtr FromWeb(const std::string& path, Telling telling = kTold) {
  PicturePtr picture(KRImageCreate());
  const bool loaded = KRImageLoadSync(picture.get(), WebUrl(path).c_str());
  if (loaded && picture->mBitmap) return picture;
  if (telling == kTold)
    KRDebugFunction(kSource, __LINE__, loaded ? "ERROR: mBitmap == NULL" : "ERROR: KRImageLoadSync == NULL");
  return nullptr;
}

// Fetches only into an empty slot, which then owns the image. A failed fetch leaves null there, so
// calling the loader again retries just the pictures still absent.
void Fill(std::atomic<KRImage*>& picture, const std::string& path, Telling telling = kTold) {
  if (!picture) picture = FromWeb(path, telling).release();
}

// Carries no context, only the measures: whoever draws needs the KRImage itself. A null picture
// gives an empty record.
PicDcInfo SizeOf(const KRImage* picture) {
  return picture ? PicDcInfo{nullptr, picture->mWidth, picture->mHeight} : PicDcInfo();
}

}  // namespace

// The order of the names is the index in gSongInfoPic: SongIcon.png is 0 and SongZhuantiBg.png is
// 11.
int SongPngPicLoad() {
  static constexpr const char* kNames[] = {"SongIcon.png",       "SongUp.png",          "SongSelected.png",
                                           "SongDown.png",       "SongScoreFlag.png",   "SongTypeMv.png",
                                           "SongTypeLive.png",   "SongTypeOther.png",   "SongTypeFlash.png",
                                           "SongTypeJianji.png", "SongTypeYingshi.png", "SongZhuantiBg.png"};
  return LoadFromSkin(kNames, gSongInfoPic);
}

int SingerPngPicLoad() {
  static constexpr const char* kNames[] = {"SingerLine.png", "SingerNameUp.png", "SingerNameDown.png",
                                           "SingerTypeBg.png"};
  constexpr int kSlot = 100;
  if (!LoadFromSkin(kNames, gSingerInfoPic)) return 0;
  // Entry 3 is SingerTypeBg.png. It must be loaded by now, because the slot gets its size from it
  // before its pixels are copied in.
  const PicDcInfo& tab = gSingerInfoPic[3];
  MakePictureSlot(kSlot, tab.nWidth, tab.nHeight);
  GFX3D_Image_Update(gh3DImage[kSlot], tab.hDC, 0, 0, tab.nWidth, tab.nHeight);
  return 1;
}

int KRInitBookingRoomsPicturetoDc() {
  static constexpr const char* kNames[] = {"HotelPhonePic.png", "HotelPricePic.png", "HotelLocationPic.png"};
  // Starts at entry 1: the three names fill 1 to 3, and entry 0 is left untouched.
  PicDcInfo* picture = &gBookingRoomsDcInfo_st[1];
  for (const char* name : kNames) LoadIfThere(name, *picture++);
  return 1;
}

int KRInitTicketPicturetoDc() {
  LoadIfThere("ticketlinehor.png", gLotteryTicketPicDcInfo[0]);
  LoadIfThere("ticketQRshadow.png", gLotteryTicketPicDcInfo[1]);
  LoadIfThere("ticketsmallbox.png", gLotteryTicketPicDcInfo[2]);
  LoadIfThere("ticketScrollbottom.png", gLotteryTicketScrollBar.bottom);
  LoadIfThere("ticketScrollmid.png", gLotteryTicketScrollBar.middle);
  LoadIfThere("ticketScrolltop.png", gLotteryTicketScrollBar.top);
  return 1;
}

// The picture is chosen by gnResolution. Its record holds just the size, so the pointer is kept
// beside it for drawing; the result is 1 only if the picture arrived.
int WxIfoPngPicLoad() {
  KRPImageWxCodePicDcInfo = FromWeb("wxcode/Fillet_" + std::to_string(gnResolution) + ".png").release();
  gWxCodePicDcInfo_st = SizeOf(KRPImageWxCodePicDcInfo);
  return KRPImageWxCodePicDcInfo != nullptr;
}

int GreetingMsgPngPicLoad() {
  for (int n = 0; n < 37; ++n) {
    // Slot 0 is the background, and slots 1 to 36 match their file numbers. The user pictures
    // below are shifted by one: slot 0 reads caicai_1.png.
    const std::string name = n == 0 ? "GreetingMsgBg" : "Expression_" + std::to_string(n);
    Fill(gpImageGreetingMsgPic[n], "Expression/" + name + ".png");
  }
  for (int n = 0; n < 4; ++n) Fill(gpImageUserMsgPic[n], "caicai_" + std::to_string(n + 1) + ".png");
  return 1;
}

int ScoreMsgPngPicLoad() {
  // The context of entry 1 marks the whole set as done, since contexts are stored only after all
  // the pictures have arrived.
  if (gScorePicDcInfo_st[1].hDC) return 1;
  Fill(gpScoreBgImage, "Score/0.png");
  std::array<PicturePtr, 37> pictures;
  // Stays 0 while the set is incomplete and on each failing return below; it becomes 1 once the
  // contexts are in place.
  gIsScoreSwitchStatue = 0;
  if (!gpScoreBgImage) return 0;
  for (int n = 1; n < int(pictures.size()); ++n) {
    const std::string path = "Score/" + std::to_string(n) + ".png";
    // Held locally until the set is complete. A failure at picture 20 releases the 19 before it
    // and leaves gScorePicDcInfo_st as it was.
    pictures[n] = FromWeb(path);
    if (pictures[n]) continue;
    DebugLog(kSource, __LINE__, "GET %s ERROR", WebUrl(path).c_str());
    return 0;
  }
  for (int n = 1; n < int(pictures.size()); ++n) gScorePicDcInfo_st[n] = OnTv(*pictures[n]);
  gIsScoreSwitchStatue = 1;
  return 1;
}

// Loads two series into one array: slots 0 to 10 come from fly/1 to fly/11, and slot 11 starts
// again at anim/1. The first missing picture ends the call with 0, before a context is made.
int ScoreMsgBmpPicLoad() {
  constexpr int kFlying = 11;
  for (int n = 0; n < int(std::size(gScoreFlyImage)); ++n) {
    const std::string path =
        n < kFlying ? "Score/fly/" + std::to_string(n + 1) : "Score/anim/" + std::to_string(n - kFlying + 1);
    gScoreFlyImage[n] = FromWeb(path + ".bmp").release();
    if (!gScoreFlyImage[n]) return 0;
  }
  for (int n = 0; n < kFlying; ++n) {
    // The flying pictures live on only as contexts: the slot becomes null and the image is
    // released at the end of each round.
    PicturePtr picture(std::exchange(gScoreFlyImage[n], nullptr));
    gScoreFlyPicDcInfo_st[n] = OnTv(*picture);
  }
  // The animation pictures stay as images instead. Record n has the size of gScoreFlyImage[11 +
  // n], so record 0 belongs to image 11.
  for (int n = 0; n < int(std::size(gScoreAniPicDcInfo_st)); ++n)
    gScoreAniPicDcInfo_st[n] = SizeOf(gScoreFlyImage[kFlying + n]);
  return 1;
}

int WeatherPngPicLoad() {
  static constexpr const char* kNames[] = {"0", "1", "2", "3",  "4",     "5",    "6",
                                           "7", "8", "9", "du", "minus", "line", "bg"};
  auto* picture = gpImageWeatherPic;
  for (const char* name : kNames) Fill(*picture++, std::string("Weather/weather_") + name + ".png", kQuiet);
  return 1;
}

int MikeMsgPngPicLoad() {
  for (size_t n = 0; n < gpMikeImage.size(); ++n) {
    if (gpMikeImage[n]) continue;
    PicturePtr picture = FromWeb("mike/mike_" + std::to_string(n + 1) + ".png");
    // Taken only after the download, so that others waiting for gMikeTypeMutex wait for a pointer
    // move and not for the network.
    LockGuard held(gMikeTypeMutex);
    gpMikeImage[n] = std::move(picture);
  }
  return 1;
}

// ---- The singing game

namespace {

// clang-format off
constexpr const char* kGameNames[52] = {
    // 0
    "bg.png", "stone_1.png", "stone_2.png", "barrel.png", "submarine.png", "fuel.png", "oilfull.png",
    "oilhalf.png", "flicker.png", "ready.png",
    // 10
    "start.png", "gamesuccess.png", "gamefail.png", "level_button.png", "reward_close.png", "reward_open.png",
    "level_cur.png", "tool_switch.png", "tool_help.png", "tool_trouble.png",
    // 20
    "qrcode_bg.png", "tips.png", "leveltitle.png", "level_1.png", "level_2.png", "level_3.png", "level_4.png",
    "level_5.png", "level_6.png", "level_7.png",
    // 30
    "level_8.png", "tool_0.png", "tool_1_0.bmp", "tool_1_1.bmp", "tool_1_2.bmp", "tool_1_3.bmp",
    "tool_1_4.bmp", "tool_2.png", "tool_3_1_0.bmp", "tool_3_1_1.bmp",
    // 40
    "tool_3_1_2.bmp", "tool_3_1_3.bmp", "tool_3_1_4.bmp", "tool_3_1_5.bmp", "tool_3_1_6.bmp",
    "tool_3_2_0.bmp", "tool_3_2_1.bmp", "tool_3_2_2.bmp", "tool_3_2_3.bmp", "tool_3_2_4.bmp",
    // 50
    "tool_3_2_5.bmp", "tool_3_2_6.bmp",
};
// clang-format on

}  // namespace

// Replaces the game pictures all at once: the 52 are gathered locally and change owner only when
// complete. If one is missing, the earlier set is dropped too, so gpGameImage is left with null
// entries and not a mixture of old and new. The index follows kGameNames, where tool_0.png is 31.
int downloadScoreGamePic() {
  std::array<PicturePtr, 52> pictures;
  for (size_t n = 0; n < pictures.size(); ++n) {
    const std::string path = std::string("Game/qst/") + kGameNames[n];
    pictures[n] = FromWeb(path);
    if (pictures[n]) continue;
    DebugLog(kSource, __LINE__, "GET %s ERROR", WebUrl(path).c_str());
    DeleteGamePicFromMem();
    return 0;
  }
  // Must come before the loop below, which overwrites the pointers without releasing what they
  // held.
  DeleteGamePicFromMem();
  for (size_t n = 0; n < pictures.size(); ++n) gpGameImage[n] = pictures[n].release();
  return 1;
}

void DeleteGamePicFromMem() {
  // Each slot is set to null before its image is released, so a second call finds nothing to
  // release.
  for (KRImage*& picture : gpGameImage) PicturePtr(std::exchange(picture, nullptr));
}

}  // namespace ktv
