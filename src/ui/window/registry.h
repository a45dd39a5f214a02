// The fixed places of all pages and pop-ups. Each keeps its record for the life of the program.
#pragma once

#include "ui/window/window.h"

namespace ktv {

// The places of the windows that other folders open too. Those of a service's own windows stand in its
// header; the tables in ui/shell/registry.cpp hold them all in their order.
// clang-format off
enum ClientViewIndex : int {
  kMainView = 0, kNewSongView = 1, kAllSongsView = 2, kSingerView = 3, CLIENTVIEW_TOPLIB = 4, CLIENTVIEW_Theme = 5,
  kTypeSongView = 6, kSingerSongView = 7, CLIENTVIEW_SEARCHRESULT = 8, CLIENTVIEW_MYKSONG = 9, kLabelView = 10,
  kActivityView = 11, kScoreView = 12, kOffersView = 15, kTaxiView = 18, CLIENTVIEW_MOVIEANDBROADCAST = 20,
  CLIENTVIEW_VIEWSHISHICAI = 21, kDrinkMainView = 23, CLIENTVIEW_NEWDRINKCHANNEL = 25, kDrinkTypeView = 26,
  kDrinkRecipeView = 27, kDrinkBillView = 29, CLIENTVIEW_NEWDRINKBILLLIST = 32, kDrinkSetMealView = 33,
  kDrinkOtherRoomView = 34, kMastersView = 35, kMyWorksView = 38, kVipMainView = 39, kUserInfoView = 42,
  kPhoneView = 43, kSurveyView = 46, kLabelMovieView = 47, kUserShowSongView = 48, kLiveSharingView = 49,
  kMovieClassView = 50, kChangeSkinView = 51, kMyLibLoginView = 54, kMyLibSongView = 55, CLIENTVIEW_VIEWKUAISAN = 56,
  CLIENTVIEW_VIEWSHUANGSEQIU = 57, kMovieHomeView = 59, kMovieDetailView = 60, kMusicMakerView = 61,
  kUserShowSongView2 = 62, CLIENTVIEW_DRINKTYPENEW = 63, CLIENTVIEW_NETSPORTSEVENTSLIVE = 66, kPartnerHostessView = 67,
  kMedleyView = 68, kStarSlapView = 69, kUserShowSongView3 = 70, CLIENTVIEW_GAMEINFO = 71, kConfessionView = 73,
  kCustomThemeView = 76
};
enum TopMenuIndex : int {
  kTuneBoard = 0, kLightBoard = 1, kSelectedSongsMenu = 2, kDrinkSpellMenu = 3, TOPMENUVIEW_HANDWRITE = 4,
  kStrokeMenu = 5, kWordCountMenu = 6, kLanguageMenu = 7, kMessageBoxMenu = 8, kMusicShareMenu = 9, kSearchMenu = 10,
  kPreviewMenu = 11, kPhoneAppendMenu = 12, kScoreDetailsMenu = 13, kInputSpellMenu = 14, kTaxiSpellMenu = 15,
  kSingerInfoMenu = 17, kStaffLoginMenu = 21, kDrinkDigitMenu = 23, kPayOpenRoomMenu = 25,
  kDrinkChangeDiscountMenu = 27, kMasterSpellMenu = 28, kGuessYouLikeMenu = 30, kRelatedShareMenu = 33,
  kSongNameMenu = 36, kMessageCentreMenu = 41, kChangeSkinMenu = 44, kKoreanMenu = 45, kJapaneseMenu = 46,
  kDrinkQrPayMenu = 51, kBillShareMenu = 54, TOPMENUVIEW_GAMEMSG = 57
};
// clang-format on

extern const int kClientViews, kTopMenus;
extern WindowRecord gClientView[], gTopMenu[];

// A skin file that its window parses each time it opens.
struct SkinFile {
  std::unique_ptr<char, FreeBlock> bytes;
  int size = 0;
};
extern SkinFile pbtTempForClientView[], gPbtTempForTopMenu[];

uint32_t ClientViewID(int index);  // as the table has them: openers change dwModuleID
uint32_t TopMenuID(int index);

void ResetWindows();               // ids, places and first handlers of all records, without their skins
int ClientViewInit();              // 1: every skin of the pages was loaded
int TopMenuLoadNew();              // 1: likewise for the pop-ups
void RemakeTopMenu(int index);     // of the same skin: what it bears has changed
void SetUpMainFrame();             // the root of the screen: what it draws and who gets a touch
bool PopUpCoversBars(KRPoint at);  // there it takes the touch before them
void SetUpFrames();                // what belongs to a 3-D frame that a window's effect draws
void ReloadScreen();               // the root, the first page and the panels around it

}  // namespace ktv
