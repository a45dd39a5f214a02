// The pictures of the room's skin, and what the windows draw from them.
#include <algorithm>
#include <string>
#include <utility>

#include "device/lock.h"
#include "device/log.h"
#include "ktv/devices/RoomSerialTable.h"
#include "osd/osd.h"
#include "ui/window/pictures.h"
#include "ui/window/skin_files.h"
#include "widget/fitting.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

// Use fills these through kUses, except gBarleyNetInfo, whose first four contexts come from
// LoadTicketStates. A picture that fails to load leaves its record as it was, so a context here
// may be null.
PicDcInfo gScrollBarDcInfo_st[4], gSelectPng_st[4], gTopMenuShdow, gActivityInfoPic_st[3],
    gMovieAndBroadCast[2], gDrinkDigitInfo_st[3], gClearInfoBtnDcInfo_st[1], gVipPicDc_st[6],
    gSongNameDcInfo_st[4], gVipNewPngDcInfo_st[2], gLabelMovie_MTV_st[4], gLabelMovie_Detail_st[7],
    gLabelMovie_BG, gLightScrollBarDCInfo[2], gMessageCenterShadow, gMessageCenterScrollbar,
    gNewMovie_Pic[13], gNewMovieDetail_Pic[9], gNewMovieDetailBG_Pic[2], gNewMovieMoreNavi_Pic[3],
    gNetSportEventLiveBG_Pic, gNetSportEventLive_Pic[15], gChuanShao_Pic[5], gRedPacketCircle[4],
    gConfess_Pic[9], gBarleyNetInfo[8];
HDC ghScrollbarDC = nullptr, gCircularBeadDC[4] = {}, gSongPicCircularBeadDC[4] = {};
GestureHint gMultiPointDCInfo[6] = {};

namespace {

constexpr char kSource[] = "ui/skin_pictures";

// A picture's number is its place here; the windows know it by that.
// clang-format off
constexpr const char* kNames[200] = {
    // 0
    "BigPoint.png", "SmallPoint.png", "lefttoppoint.png", "leftSelectState.png", "Scrollhead.png",
    "Scrollmid.png", "Scrolltail.png", "ScoreDetailsScrollBar.png", "selectcountshadow.png",
    "selectplayingtune.png",
    // 10
    "selectline.png", "topmenushadow.png", "UpArrow.png", "DownArrow.png", "SongShadow.png",
    "SongPicFrame.png", "Corner12.png", "PreviewShadow.png", "Corner4.png", "blackshadow.png",
    // 20
    "Left.png", "Mid.png", "Right.png", "SelectLeft.png", "SelectMid.png", "SelectRight.png", "Line.png",
    "ActorEdge.png", "MusicIcon.png", "start.png",
    // 30
    "ongoing.png", "end.png", "FlowerUp.png", "ListenUp.png", "MedalUp.png", "selectlineshadow1.png",
    "BarleyEdge.png", "BarleyShadow.png", "bluebar.png", "MABBottomShadow.png",
    // 40
    "MABScreen.png", "CallTaxiWord.png", "DrivingWord.png", "hotsale.png", "Longline.png", "Scrollbar.png",
    "Bordersmall.png", "TopLibDown.png", "DrinkBigCategory.png", "DrinkSmallCategory.png",
    // 50
    "DrinkListDown.png", "newdrinkdigitinputbox.png", "DrinkDiscountInputBox.png", "OpenRoomLock.png",
    "ScoreActivityPMButton.png", "OpenRoomCategory.png", "ClearInfoBtnDrink.png", "slowchange.png",
    "VipDefaultPic.png", "VIPselect.png",
    // 60
    "VIPbusy.png", "VIPselected.png", "VIPSelectButton.png", "SongPicFrameSing.png", "WhiteBar.png",
    "ThinBar.png", "FirstLeft.png", "FirstRight.png", "SongNamePanel.png", "SongNameTop.png",
    // 70
    "SongNameBottom.png", "SongNameEllipsis.png", "FindBeauty.png", "VipWorking.png", "NextReplay.png",
    "Volum.png", "LoginUser.png", "ReturnHome.png", "RandromSong.png", "Selected.png",
    // 80
    "ProgressBarBottom.png", "ProgressBarTop.png", "ProgressBarHead.png", "VaryingBlackBG.png",
    "MoviePlayButton.png", "MoviePreviewButton.png", "MovieRepeatTimeHint.png", "MovieRenMinBi.png",
    "MovieTextContent.png", "MovieSelectedFlag.png",
    // 90
    "MovieFreeFlag.png", "LabelMovieBG.png", "time.png", "downloading.png", "LightLeftScroll.png",
    "LightRightScroll.png", "MessageShadow.png", "MessageScrollbar.png", "bit.png", "decade.png",
    // 100
    "hundred.png", "thousand.png", "myriabit.png", "longbg.png", "longup.png", "lotteryRound.png",
    "selectBit.png", "selectDecade.png", "selectHundred.png", "selectthousand.png",
    // 110
    "selectMyriabit.png", "ChangeSkinNameBG1.png", "ChangeSkinNameBG2.png", "ChangeSkinNameBG3.png",
    "ChangeSkinSelect.png", "ChangeSkinRecover.png", "KuaisanBigCircle.png", "KuaisanSmallCircle.png",
    "KuaisanTriangle.png", "KuaisanHeCircle.png",
    // 120
    "ShuangSeQiuRound.png", "NewMovieBottomShadow.png", "NewMovieBuyBenFenLeiBt.png",
    "NewMovieMoreNaviTypeBt.png", "NewMovieBuyTotalMovieBt.png", "NewMovieBuyBenZhuanTiBt.png",
    "NewMovieRenMinBi.png", "NewMovieRongHeDanDianBT.png", "NewMovieRongHeBaoChangBT.png",
    "NewMovieRongHeSearchBT.png",
    // 130
    "NewMovieRongHeBuyFirstPage.png", "NewMovieRongHeSearchBT_1.png", "NewMovieRongHeSearchDelete.png",
    "NewMovieRongHeSearchInputBox.png", "NewMoviePlayButton.png", "NewMovieRongHeBuyDetailBT.png",
    "NewMoviePreviewButton.png", "NewMovieRepeatTimeHint.png", "NewMovieHintBeforeBuy.png",
    "NewMovieTextContent.png",
    // 140
    "NewMovieVerticalLine.png", "NewMovieStagePicScaleDestroyBt.png", "NewMovieAlreadySelectecHint.png",
    "NewMovieDetailBG.png", "NewMovieStagePicScaleBG.png", "NewMovieMoreNaviLeft.png",
    "NewMovieMoreNaviMid.png", "NewMovieMoreNaviRight.png", "MakeMusicWelcomeBG.png",
    "MakeMusicWelcomeFrame.png",
    // 150
    "PianoBG.png", "PianoFrame.png", "DrumBG.png", "DrumFrame.png", "SelectHaveRecipes.png",
    "NetSportLiveBG.png", "NetSportLiveBtIntro.png", "NetSportLiveBtPre.png", "NetSportLiveBtWatchClose.png",
    "NetSportLiveBtWatchNow.png",
    // 160
    "NetSportLiveDotNormal.png", "NetSportLiveDotSelected.png", "NetSportLiveFrame.png",
    "NetSportLivePicLeft.png", "NetSportLivePicRight.png", "NetSportLivePicOuterglow.png",
    "NetSportLiveScrollBar.png", "NetSportLivePicBlack.png", "NetSportLiveListPlayingFlag.png",
    "NetSportLiveListSelect.png",
    // 170
    "NetSportLiveListUp.png", "GongGuanSlider.png", "GongGuanDefault.png", "ChuanShaoAddSong.png",
    "ChuanShaoDelete.png", "ChuanShaoInSelect.png", "ChuanShaoMakeBt.png", "ChuanShaoTVDot.png", "Circle.png",
    "CirclePink.png",
    // 180
    "CircleYellow.png", "PhoneTips.png", "RedPacketButton.png", "ScoreSwitchTip.png", "ConfessLeft.png",
    "ConfessReturn.png", "ConfessButton.png", "ConfessPrevideoCirle.png", "ConfessPrevideoWindow.png",
    "ConfessCancelButton.png",
    // 190
    "ConfessingFlag.png", "ConfessOpenRoomHint.png", "ConfessPreVideoErrHint.png", "TovelDrinkRecipeDown.png",
    "TovelServiceDe.png", "TovelServiceIn.png", "TovelServiceNum.png", "TovelDeviceShadow.png",
    "keyboardbg.png", "SongDown.png",
};
// clang-format on

// Records that hold a picture's size, and some a context with it.
enum Wants : uint8_t { kSize, kContext };
// Pictures first to last, both included, go to consecutive records. The array behind the pointer
// must hold last - first + 1 of them, as nothing checks it: 121 to 133 fill the 13 records of
// gNewMovie_Pic.
struct Use {
  int first, last;
  PicDcInfo* records;
  Wants wants;
};
// The numbers are places in kNames, so a name put in the middle of that list shifts every entry
// after it here, in kObjects, and in the numbers written out in Use and PngPicLoad. Ranges must
// not overlap, because the search stops at the first match.
const Use kUses[] = {
    {4, 7, gScrollBarDcInfo_st, kSize},
    {8, 10, gSelectPng_st, kContext},
    {11, 11, &gTopMenuShdow, kSize},
    {32, 34, gActivityInfoPic_st, kContext},
    {35, 35, &gSelectPng_st[3], kContext},
    {39, 40, gMovieAndBroadCast, kContext},
    {51, 53, gDrinkDigitInfo_st, kContext},
    {56, 56, gClearInfoBtnDcInfo_st, kContext},
    {57, 62, gVipPicDc_st, kSize},
    {68, 71, gSongNameDcInfo_st, kContext},
    {72, 73, gVipNewPngDcInfo_st, kContext},
    {80, 83, gLabelMovie_MTV_st, kSize},
    {84, 90, gLabelMovie_Detail_st, kContext},
    {91, 91, &gLabelMovie_BG, kContext},
    {94, 95, gLightScrollBarDCInfo, kContext},
    {96, 96, &gMessageCenterShadow, kContext},
    {97, 97, &gMessageCenterScrollbar, kContext},
    {121, 133, gNewMovie_Pic, kContext},
    {134, 142, gNewMovieDetail_Pic, kContext},
    {143, 144, gNewMovieDetailBG_Pic, kContext},
    {145, 147, gNewMovieMoreNavi_Pic, kContext},
    {155, 155, &gNetSportEventLiveBG_Pic, kContext},
    {156, 170, gNetSportEventLive_Pic, kContext},
    {173, 177, gChuanShao_Pic, kContext},
    {178, 181, gRedPacketCircle, kContext},
    {184, 192, gConfess_Pic, kContext},
};

// Ties a picture to the slot of gh3DImage and gh3DObject that shows it. This is looked up apart
// from kUses, so one picture may have both a record and an object.
struct ObjectOf {
  int picture, slot;
};
constexpr ObjectOf kObjects[] = {{14, 345}, {29, 328},  {30, 329}, {31, 330},
                                 {47, 146}, {183, 430}, {199, 346}};

// Six pictures from 74 on belong to the hints in the order of kHintPlaces: 74 becomes hint 0 at
// 345, 196 and 79 becomes hint 5 at 284, 201.
constexpr int kFirstHint = 74;
constexpr KRPoint kHintPlaces[] = {{345, 196}, {268, 153}, {437, 204}, {370, 202}, {421, 203}, {284, 201}};
constexpr int kHintShows = 3;

// Bounds for a picture's sides, tested in Use before contexts and textures are made from them.
constexpr int kLargestWidth = 3840, kLargestHeight = 2160;

// The caller owns the result. Null means that no bytes came; a picture that is not null may still
// have failed to decode, which is why Use looks at its size first.
PicturePtr FetchPicture(const char* name) {
  char* bytes = nullptr;
  const int size = GetSkinFileFromDB(name, &bytes, 1);
  if (size <= 0) {
    DebugLog(kSource, __LINE__, "ERROR: PngPicLoad \"%s\" Error.", name);
    return nullptr;
  }
  PicturePtr picture(KRImageCreate());
  LoadPngPicFromDataBuffer(picture.get(), bytes, size);
  return picture;
}

// The four quarters of a small round picture, column by column.
void CutCorners(const KRImage& picture, int side, HDC (&corners)[4]) {
  MemoryDC whole(CreateCompatibleDCExFromImage(ghDC, &picture));
  if (!whole) return;
  // k / 2 chooses the column and k % 2 the row, which gives top left, bottom left, top right,
  // bottom right. With side 12 the sources start at (0,0), (0,12), (12,0) and (12,12), so the
  // picture is taken to be 24 by 24.
  for (int k = 0; k < 4; ++k) {
    corners[k] = CreateCompatibleDCEx(ghDC, side, side);
    KRBitBlt(corners[k], 0, 0, side, side, whole.get(), side * (k / 2), side * (k % 2));
  }
}

void MakeObject(const KRImage& picture, int slot) {
  if (slot == 430 && gnSoundEffect != 0) return;  // there are no score buttons to explain
  // The slot is made anew in the picture's own size; without a texture there is nothing to update.
  if (!MakePictureSlot(slot, picture.mWidth, picture.mHeight)) return;
  GFX3D_Image_Update_PNG(gh3DImage[slot], picture.mBitmap, 0, 0, picture.mWidth, picture.mHeight,
                         picture.mDataSize, picture.mType);
}

// Hands a loaded picture to whatever draws from it: a record, a 3D object, cut corners, the scroll
// bar's context or a gesture hint. One whose size is out of bounds gets none of these, yet it
// stays in gpPngPic, because PngPicLoad stores it before the call.
void Use(int n, const KRImage& picture) {
  if (picture.mWidth < 1 || picture.mWidth > kLargestWidth || picture.mHeight < 1 ||
      picture.mHeight > kLargestHeight)
    return;
  auto use =
      std::find_if(std::begin(kUses), std::end(kUses), [n](auto& u) { return u.first <= n && n <= u.last; });
  if (use != std::end(kUses)) {
    // Records marked kSize get a null context on purpose; code that draws from those needs the
    // picture in gpPngPic.
    HDC context = use->wants == kContext ? CreatePictureDC(picture) : nullptr;
    // The place within the range is the index of the record: picture 9 in the range 8 to 10 goes
    // to gSelectPng_st[1].
    use->records[n - use->first] = {context, picture.mWidth, picture.mHeight};
  }
  for (const ObjectOf& object : kObjects) {
    if (object.picture == n) MakeObject(picture, object.slot);
  }
  if (n == 16) CutCorners(picture, 12, gCircularBeadDC);
  if (n == 18) CutCorners(picture, 4, gSongPicCircularBeadDC);
  if (n == 45) ghScrollbarDC = CreatePictureDC(picture);
  // Pictures below 74 give a negative hint and those above 79 one past the table; both are passed
  // over.
  if (int hint = n - kFirstHint; hint >= 0 && hint < int(std::size(kHintPlaces)))
    gMultiPointDCInfo[hint] = {kHintPlaces[hint].x, kHintPlaces[hint].y, picture.mWidth, picture.mHeight,
                               kHintShows};
}

// Four bars on one line beside the song that plays.
void DrawPlayingIcon() {
  // Quarters of the full height: 2, 4, 3, 1 make bars of 10, 20, 15 and 5 pixels. Each stands on
  // the bottom edge, at y 20 - height, with a gap as wide as a bar after it. A bar 3 pixels wide
  // ends the fourth one exactly at 21.
  constexpr int kSlot = 311, kWidth = 21, kHeight = 20, kQuarters[] = {2, 4, 3, 1};
  MakePictureSlot(kSlot, kWidth, kHeight);
  SetBrushColor(ghScrMemDC1, 0);
  FillBox(ghScrMemDC1, 0, 0, kWidth, kHeight);
  // This is picture 9, so its record must have been filled by the loop in PngPicLoad before this
  // runs.
  const PicDcInfo& bar = gSelectPng_st[1];
  for (int k = 0; k < 4; ++k) {
    const int height = kHeight * kQuarters[k] / 4;
    KRBitBlt(ghScrMemDC1, 2 * bar.nWidth * k, kHeight - height, bar.nWidth, height, bar.hDC, 0, 0);
  }
  GFX3D_Image_Update(gh3DImage[kSlot], ghScrMemDC1, 0, 0, kWidth, kHeight);
}

void LoadTicketStates() {
  constexpr int kStates[] = {2, 3, 7, 8};
  for (int k = 0; k < 4; ++k) {
    // The record follows the order of kStates and not the state's number: status_7.png goes to
    // record 2. Only the context is set, not the width and height, and a missing picture leaves
    // its record alone.
    PicturePtr picture = FetchPicture(("status_" + std::to_string(kStates[k]) + ".png").c_str());
    if (picture) gBarleyNetInfo[k].hDC = CreatePictureDC(*picture);
  }
}

}  // namespace

void DropPictureSlot(int slot) {
  // The object goes before the image it was made from. Both entries are already null when the
  // destroy calls run, so the slot reads as empty from then on.
  GFX3D_Object_Destroy(std::exchange(gh3DObject[slot], nullptr));
  GFX3D_Image_Destroy(std::exchange(gh3DImage[slot], nullptr));
}

// Empties the slot and fills it again, so pointers taken from it earlier are no longer valid after
// this call. Returns null with the slot still empty if the texture cannot be made.
GFX3D_Object* MakePictureSlot(int slot, int width, int height, int textureWidth) {
  // Rounds a side up to a multiple of 4: 21 becomes 24 and 20 stays 20. The object below keeps the
  // exact width and height, so the padding is not part of it. A textureWidth other than 0 is used
  // as given, without rounding.
  auto whole = [](int side) { return (side + 3) / 4 * 4; };
  DropPictureSlot(slot);
  gh3DImage[slot] =
      GFX3D_Image_Create(ghDisplay, nullptr, textureWidth ? textureWidth : whole(width), whole(height), slot);
  if (!gh3DImage[slot]) return nullptr;
  const KMRect place{0, 0, width, height};
  return gh3DObject[slot] = GFX3D_Object_Create(ghDisplay, gh3DImage[slot], &place);
}

// Loads the pictures in the order of their numbers, then makes what is composed from them. A
// missing picture leaves null in gpPngPic and does not stop the others. The result is 0 only if
// gnVLN is set and vln.png is missing, and then the playing icon and the ticket states are not
// made either.
int PngPicLoad() {
  for (int n = 0; n < int(std::size(kNames)); ++n) {
    gpPngPic[n] = FetchPicture(kNames[n]).release();
    if (gpPngPic[n]) Use(n, *gpPngPic[n]);
  }
  // WhiteBar.png falls back on picture 0 and ThinBar.png on picture 1. Both entries then point to
  // the same picture, so code that frees gpPngPic must not free it twice.
  for (int n : {64, 65}) {
    if (!gpPngPic[n]) gpPngPic[n] = gpPngPic[n - 64];
  }
  if (gnVLN) {
    // Fetched before the lock is taken, so that whoever waits for gVLNPictureLock waits for the
    // exchange alone and not for the fetch.
    PicturePtr picture = FetchPicture("vln.png");
    if (!picture) return 0;
    LockGuard held(gVLNPictureLock);
    gpPngVLNPic = std::move(picture);
  }
  DrawPlayingIcon();
  LoadTicketStates();
  return 1;
}

}  // namespace ktv
