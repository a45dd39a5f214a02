// Pictures of the web server that are the same for every room.
#include <algorithm>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/net/servers.h"
#include "ui/window/pictures.h"
#include "widget/dc.h"
#include "widget/screens.h"

namespace ktv {

// Set at the end of PngPicLoadFromApache, once it is known whether the picture for it is there.
SharedInt gIsShowKuhome{0};
HDC ghLoginUserMidLineDC = nullptr, ghLoginUserLightningDC = nullptr, ghLoginUserLevelDC = nullptr,
    ghLoginUserOxHornDC[3] = {}, ghLoginUserRedEnvelopesDC = nullptr, ghLoginUserFlashDC = nullptr,
    ghLoginUserRound90DC = nullptr, ghLoginUSerInsertDC = nullptr;
PicDcInfo gPersonSpaceDC[5], gPersonalSpacePicDcInfo_st[15];

namespace {

// clang-format off
constexpr const char* kNames[60] = {
    // 0
    "MidLine.png", "Cancel.png", "Invisibility.png", "CheckOut.png", "MorePink.png", "MorePurple.png",
    "TakingFood.png", "Lightning.png", "UserLevel.png", "OxHornGreen.png",
    // 10
    "OxHornBlue.png", "OxHornYellow.png", "RedEnvelopes.png", "ScrollBarWhite.png", "ScrollBarGray.png",
    "Flash.png", "Arrows.png", "WeChart.png", "Round90.png", "Insert.png",
    // 20
    "RequestSongUp.png", "RequestSongDown.png", "HeadGreen.png", "HeadBlue.png", "HeadYellow.png",
    "UserLogin.png", "UserAddBtn.png", "YellowCircle.png", "GreenCircle.png", "BlueCircle.png",
    // 30
    "LeftArrow.png", "RightArrow.png", "YellowMoveCircle.png", "greenMoveCircle.png", "BlueMoveCircle.png",
    "LittleCircle.png", "bigCircle.png", "YellowBigCircle.png", "GreenBigCircle.png", "BlueBigCircle.png",
    // 40
    "MedalGold.png", "MedalSilver.png", "MedalBronze.png", "SmallStar.png", "CGLevel.png",
    "RelatedShardLogo.png", "Head.png", "RankFrame.png", "SoftwareDownload_up.png",
    "SoftwareDownload_down.png",
    // 50
    "headBox.png", "videoBox.png", "msgBox.png", "audioBox.png", "HomePageButton.png", "KUserHeadShadow.png",
    "KUserHome.png", "KUserHomeButton.png", "homeMsgButton.png", "HomeBillButton.png",
};
// clang-format on
constexpr int kFirstBox = 50, kCommunity = 56, kFirstScrollBar = 13, kScrollBarSlots = 345;

// Says which variable receives the context of which picture; the numbers are places in kNames.
struct Context {
  int picture;
  HDC* context;
};
const Context kContexts[] = {{0, &ghLoginUserMidLineDC},       {7, &ghLoginUserLightningDC},
                             {8, &ghLoginUserLevelDC},         {9, &ghLoginUserOxHornDC[0]},
                             {10, &ghLoginUserOxHornDC[1]},    {11, &ghLoginUserOxHornDC[2]},
                             {12, &ghLoginUserRedEnvelopesDC}, {15, &ghLoginUserFlashDC},
                             {18, &ghLoginUserRound90DC},      {19, &ghLoginUSerInsertDC}};

// The TV's boxes are smaller on a plane of 480 lines.
const char* FileName(int n) {
  static constexpr const char* kSmall[] = {"headBox_0.png", "videoBox_0.png", "msgBox_0.png",
                                           "audioBox_0.png"};
  // Pictures 50 to 53 give box 0 to 3. With 480 lines picture 51 is fetched as videoBox_0.png,
  // while the log still calls it by its name in kNames.
  const int box = n - kFirstBox;
  return gnResolution == 480 && box >= 0 && box < 4 ? kSmall[box] : kNames[n];
}

void Use(int n, KRImage& picture) {
  // A function and not a value, since each call makes a new context: pictures without a use make
  // none, and each taker gets its own.
  auto context = [&] { return CreatePictureDC(picture); };
  for (const Context& use : kContexts) {
    if (use.picture == n) *use.context = context();
  }
  // Pictures 20 to 24 fill the 5 records of gPersonSpaceDC, and 25 to 39 the 15 of
  // gPersonalSpacePicDcInfo_st.
  if (n >= 20 && n < 25) gPersonSpaceDC[n - 20] = {context(), picture.mWidth, picture.mHeight};
  if (n >= 25 && n < 40) gPersonalSpacePicDcInfo_st[n - 25] = {context(), picture.mWidth, picture.mHeight};
  if (n == kFirstScrollBar || n == kFirstScrollBar + 1) {
    // Picture 13 goes to slot 358 and picture 14 to slot 359.
    const int slot = n + kScrollBarSlots;
    // This context is needed only until the texture has its pixels, so it is held by a MemoryDC
    // and not stored.
    MemoryDC whole(context());
    MakePictureSlot(slot, picture.mWidth, picture.mHeight);
    GFX3D_Image_Update(gh3DImage[slot], whole.get(), 0, 0, picture.mWidth, picture.mHeight);
  }
  // Changes the picture itself, which is why it comes in as a reference that is not const.
  if (n == kCommunity) KRChangePngToBmp(&picture);
}

}  // namespace

// May be called again: pictures already held are skipped, so a second call asks only for those
// that failed before.
int PngPicLoadFromApache() {
  for (int n = 0; n < int(std::size(kNames)); ++n) {
    if (gpApachePic[n]) continue;
    std::string url = CommandText("http://%s/STBPic/%s", gKtvsvrip.Get().c_str(), FileName(n));
    PicturePtr picture(KRImageCreate());
    // A load can report success and still leave no bitmap, so both are tested. The failed picture
    // is freed with its owner, and its entry stays null for the next call.
    if (!KRImageLoadSync(picture.get(), url.c_str()) || !picture->mBitmap) {
      DebugLog("ui/web_pictures", __LINE__, "ERROR:Get %s \n", kNames[n]);
      continue;
    }
    // Use runs before the pointer is stored, so other code does not find the picture in
    // gpApachePic until it is converted and its contexts are made.
    Use(n, *picture);
    gpApachePic[n] = picture.release();
  }
  // Needs its own picture, so a failed download keeps this at 0 until a later call succeeds.
  gIsShowKuhome = gpApachePic[kCommunity] && gBoxType != kClientBox && !gnIsLumaris;
  return 1;
}

}  // namespace ktv
