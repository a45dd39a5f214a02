// The fixed places of all pages and pop-ups. Each keeps its record for the life of the program.
#pragma once

#include "ui/window/window.h"

namespace ktv {

// clang-format off
enum ClientViewIndex : int {
  kMainView = 0, kNewSongView = 1, kAllSongsView = 2, kSingerView = 3, CLIENTVIEW_TOPLIB = 4, CLIENTVIEW_Theme = 5,
  kTypeSongView = 6, kSingerSongView = 7, CLIENTVIEW_SEARCHRESULT = 8, CLIENTVIEW_MYKSONG = 9, kLabelView = 10,
  kActivityView = 11, kScoreView = 12, CLIENTVIEW_ACTIVITYSONG = 13, kScoreActivityView = 14, kOffersView = 15,
  CLIENTVIEW_BARLEYNETDETAIL = 16, kHotelView = 17, kTaxiView = 18, kDrivingView = 19, CLIENTVIEW_MOVIEANDBROADCAST = 20,
  CLIENTVIEW_VIEWSHISHICAI = 21, kWeatherView = 22, kDrinkMainView = 23, kDrinkStaffView = 24,
  CLIENTVIEW_NEWDRINKCHANNEL = 25, kDrinkTypeView = 26, kDrinkRecipeView = 27, kDrinkCartView = 28, kDrinkBillView = 29,
  kDrinkQuitBillView = 30, kDrinkMemberView = 31, CLIENTVIEW_NEWDRINKBILLLIST = 32, kDrinkSetMealView = 33,
  kDrinkOtherRoomView = 34, kMastersView = 35, kContestSongsView = 36, kOpenRoomView = 37, kMyWorksView = 38,
  kVipMainView = 39, kVipSelectView = 40, kVipHostessView = 41, kUserInfoView = 42, kPhoneView = 43, kUserRankingView = 44,
  kLevelView = 45, kSurveyView = 46, kLabelMovieView = 47, kUserShowSongView = 48, kLiveSharingView = 49,
  kMovieClassView = 50, kChangeSkinView = 51, kSmartDevicesView = 52, kSmartDeviceConfigView = 53, kMyLibLoginView = 54,
  kMyLibSongView = 55, CLIENTVIEW_VIEWKUAISAN = 56, CLIENTVIEW_VIEWSHUANGSEQIU = 57, kScoreSwitchView = 58,
  kMovieHomeView = 59, kMovieDetailView = 60, kMusicMakerView = 61, kUserShowSongView2 = 62, CLIENTVIEW_DRINKTYPENEW = 63,
  kDrinkRecipesExView = 64, kDrinkSelectExView = 65, CLIENTVIEW_NETSPORTSEVENTSLIVE = 66, kPartnerHostessView = 67,
  kMedleyView = 68, kStarSlapView = 69, kUserShowSongView3 = 70, CLIENTVIEW_GAMEINFO = 71, kRedPacketView = 72,
  kConfessionView = 73, kDeviceCheckView = 74, kWaiterView = 75, kCustomThemeView = 76
};
constexpr int kClientViews = 77;

enum TopMenuIndex : int {
  kTuneBoard = 0, kLightBoard = 1, kSelectedSongsMenu = 2, kDrinkSpellMenu = 3, TOPMENUVIEW_HANDWRITE = 4, kStrokeMenu = 5,
  kWordCountMenu = 6, kLanguageMenu = 7, kMessageBoxMenu = 8, kMusicShareMenu = 9, kSearchMenu = 10, kPreviewMenu = 11,
  kPhoneAppendMenu = 12, kScoreDetailsMenu = 13, kInputSpellMenu = 14, kTaxiSpellMenu = 15, kCallStaffMenu = 16,
  kSingerInfoMenu = 17, kTaxiMessageMenu = 18, kDrivingMessageMenu = 19, TOPMENUVIEW_AWOKE = 20, kStaffLoginMenu = 21,
  kDrinkNumberMenu = 22, kDrinkDigitMenu = 23, kDrinkDiscountMenu = 24, kPayOpenRoomMenu = 25, kPayPerformanceMenu = 26,
  kDrinkChangeDiscountMenu = 27, kMasterSpellMenu = 28, kVipMenu = 29, kGuessYouLikeMenu = 30, kFlashMenu = 31,
  kFlashedYouMenu = 32, kRelatedShareMenu = 33, kSoftwareDownloadMenu = 34, kSurveyConfirmMenu = 35, kSongNameMenu = 36,
  kVipSpellMenu = 37, kVipCancelWorkMenu = 38, kMoviePayMethodMenu = 39, TOPMENUVIEW_MOVIEPAYRESULT = 40,
  kMessageCentreMenu = 41, kLotteryPayMenu = 42, kSurveySpellMenu = 43, kChangeSkinMenu = 44, kKoreanMenu = 45,
  kJapaneseMenu = 46, kLotterySwitchMenu = 47, kStagePictureMenu = 48, kMovieAddedMenu = 49, kMovieNavigationMenu = 50,
  kDrinkQrPayMenu = 51, kSportConfirmMenu = 52, kHostessComplaintMenu = 53, kBillShareMenu = 54, kStarSlapPayMenu = 55,
  kStarSlapResultMenu = 56, TOPMENUVIEW_GAMEMSG = 57, kMedleyLandMenu = 58, kConfessionCancelMenu = 59,
  TOPMENUVIEW_TOVELTASTE = 60
};
constexpr int kTopMenus = 61;
// clang-format on

extern WindowRecord gClientView[kClientViews];
extern WindowRecord gTopMenu[kTopMenus];

// A skin file that its window parses each time it opens.
struct SkinFile {
  std::unique_ptr<char, FreeBlock> bytes;
  int size = 0;
};
extern SkinFile pbtTempForClientView[kClientViews], gPbtTempForTopMenu[kTopMenus];

uint32_t ClientViewID(int index);  // as the table has them: openers change dwModuleID
uint32_t TopMenuID(int index);

void ResetWindows();    // ids, places and first handlers of all records, without their skins
int ClientViewInit();   // 1: every skin of the pages was loaded
int TopMenuLoadNew();   // 1: likewise for the pop-ups
void SetUpMainFrame();  // the root of the screen: what it draws and who gets a touch
void SetUpFrames();     // what belongs to a 3-D frame that a window's effect draws
void ReloadScreen();    // the root, the first page and the panels around it

}  // namespace ktv
