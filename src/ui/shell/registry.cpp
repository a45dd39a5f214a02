// The fixed places of all pages and pop-ups, and their skins, which the start fetches once.

#include "ui/window/registry.h"

#include <cstdlib>
#include <cstring>
#include <iterator>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/net/http_services.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/net/servers.h"
#include "ktv/cloud/talent_show.h"
#include "ui/services/staff_call/call_staff.h"
#include "ui/home/change_skin.h"
#include "ui/songs/chart_view.h"
#include "ui/home/first_page.h"
#include "ui/services/games/game_message.h"
#include "ui/window/hotspots.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/services/boards/light_board.h"
#include "ui/window/message_box.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/window/pop_ups.h"
#include "ui/songs/menus/preview.h"
#include "ui/window/ride_notice.h"
#include "ui/songs/search/search_menu.h"
#include "ui/keyboards/search_pictures.h"
#include "ui/songs/search/search_view.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/services/devices/pages.h"
#include "ui/services/recordings/pages.h"
#include "ui/songs/singer_view.h"
#include "ui/window/skin_files.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/songs/pages/song_view.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/songs/theme_view.h"
#include "ui/services/boards/tune_board.h"
#include "ui/services/vip/vip_buttons.h"

namespace ktv {

WindowRecord gClientView[kClientViews];
WindowRecord gTopMenu[kTopMenus];
SkinFile pbtTempForClientView[kClientViews], gPbtTempForTopMenu[kTopMenus];

namespace {

constexpr char kPages[] = "test/ClientView", kPopUps[] = "test/TopMenu";

// ---- The tables. Null: still to come.

enum Loading : int {
  kParse,       // into the record, for good
  kKeep,        // the file: the pop-up parses it each time it opens
  kTalentShow,  // kParse; while a talent show is on it brings the skin
};

// clang-format off
constexpr ClientViewRow kClientViewRows[] = {
    {0x10100000, MainViewCreate},  // kMainView
    {0x11800000, NewSongViewCreate},  // kNewSongView
    {0x19200000, ViewSongCreate},  // kAllSongsView
    {0x11000000, ActorSelViewCreate},  // kSingerView
    {0x50000000, TopLibViewCreate},  // CLIENTVIEW_TOPLIB
    {0x11900000, ThemeViewCreate},  // CLIENTVIEW_Theme
    {0x11600000, TypeSongViewCreate},  // kTypeSongView
    {0x11200000, ActorSongViewCreate},  // kSingerSongView
    {0x10500000, SearchResultViewCreate},  // CLIENTVIEW_SEARCHRESULT
    {0x63000000, MyKSongViewCreate},  // CLIENTVIEW_MYKSONG
    {0x79000000, nullptr},  // kLabelView
    {0x7a000000, nullptr},  // kActivityView
    {0x76000000, nullptr},  // kScoreView
    {0x68000000, nullptr},  // CLIENTVIEW_ACTIVITYSONG
    {0x76000001, nullptr},  // kScoreActivityView
    {0x10700000, nullptr},  // kOffersView
    {0x7c000000, nullptr},  // CLIENTVIEW_BARLEYNETDETAIL
    {0x74000000, nullptr},  // kHotelView
    {0x69000000, nullptr},  // kTaxiView
    {0x71000000, nullptr},  // kDrivingView
    {0xf110000, nullptr},  // CLIENTVIEW_MOVIEANDBROADCAST
    {0x78000000, nullptr},  // CLIENTVIEW_VIEWSHISHICAI
    {0x72000000, nullptr},  // kWeatherView
    {0x80100000, nullptr},  // kDrinkMainView
    {0x80200000, nullptr},  // kDrinkStaffView
    {0x80300000, nullptr},  // CLIENTVIEW_NEWDRINKCHANNEL
    {0x80400000, nullptr},  // kDrinkTypeView
    {0x80500000, nullptr},  // kDrinkRecipeView
    {0x80600000, nullptr},  // kDrinkCartView
    {0x80700000, nullptr},  // kDrinkBillView
    {0x80800000, nullptr},  // kDrinkQuitBillView
    {0x80900000, nullptr},  // kDrinkMemberView
    {0x80a00000, nullptr},  // CLIENTVIEW_NEWDRINKBILLLIST
    {0x80b00000, nullptr},  // kDrinkSetMealView
    {0x80c00000, nullptr},  // kDrinkOtherRoomView
    {0x65000000, SquareViewCreate},  // kMastersView
    {0x66000000, SquareSongViewCreate},  // kContestSongsView
    {0x75000000, nullptr},  // kOpenRoomView
    {0x64000000, MyKWorkViewCreate},  // kMyWorksView
    {0x60000000, nullptr},  // kVipMainView
    {0x70000000, nullptr},  // kVipSelectView
    {0x61000000, nullptr},  // kVipHostessView
    {0x7d000000, nullptr},  // kUserInfoView
    {0x7d100000, nullptr},  // kPhoneView
    {0x91000000, nullptr},  // kUserRankingView
    {0x7d200001, nullptr},  // kLevelView
    {0xf110002, nullptr},  // kSurveyView
    {0xf110003, nullptr},  // kLabelMovieView
    {0x7e000000, NewShowUserSongViewCreate},  // kUserShowSongView
    {0x7f000000, nullptr},  // kLiveSharingView
    {0x80000000, nullptr},  // kMovieClassView
    {0x81000000, OneKeyChangeSkinCreate},  // kChangeSkinView
    {0x92000000, ViewSmartDevicesCreate},  // kSmartDevicesView
    {0x92100000, ViewSmartDeviceConfigCreate},  // kSmartDeviceConfigView
    {0x10a00000, nullptr},  // kMyLibLoginView
    {0x10200000, MyLibSongViewCreate},  // kMyLibSongView
    {0x93000000, nullptr},  // CLIENTVIEW_VIEWKUAISAN
    {0x94000000, nullptr},  // CLIENTVIEW_VIEWSHUANGSEQIU
    {0x95000000, nullptr},  // kScoreSwitchView
    {0x94100000, nullptr},  // kMovieHomeView
    {0x98000000, nullptr},  // kMovieDetailView
    {0x99000000, nullptr},  // kMusicMakerView
    {0x7e000001, NewShowUserSongViewCreate},  // kUserShowSongView2
    {0x9e000001, nullptr},  // CLIENTVIEW_DRINKTYPENEW
    {0x9e000002, nullptr},  // kDrinkRecipesExView
    {0x9e000003, nullptr},  // kDrinkSelectExView
    {0x9c000000, nullptr},  // CLIENTVIEW_NETSPORTSEVENTSLIVE
    {0x9e000004, nullptr},  // kPartnerHostessView
    {0x9f000000, nullptr},  // kMedleyView
    {0x9f100000, nullptr},  // kStarSlapView
    {0x7e000002, NewShowUserSongViewCreate},  // kUserShowSongView3
    {0x7e000003, nullptr},  // CLIENTVIEW_GAMEINFO
    {0x9f300000, nullptr},  // kRedPacketView
    {0x9f400000, nullptr},  // kConfessionView
    {0x11100001, nullptr},  // kDeviceCheckView
    {0x11100002, nullptr},  // kWaiterView
};
static_assert(std::size(kClientViewRows) == kClientViews - 1);

constexpr TopMenuRow kTopMenuRows[] = {
    {0xf0e0000, TopmenuTuneCreate, "TuneBoard.hst", kParse, TopMenuInitHotspotWord},  // kTuneBoard
    {0xf0e0001, TopmenuLightEffectCreate, "LightEffectBoard.hst", kParse, AddLightHotSpotNode},  // kLightBoard
    {0xf010000, SelectedTopmenuCreate, "Selected.hst", kParse, SelectedTopmenuInitHst},  // kSelectedSongsMenu
    {0xf030001, DrinkSpellTopMenuCreate, "Spell.hst", kParse, TopMenuInitKeyBoardHotSpotWord},  // kDrinkSpellMenu
    {0xf040000, HandWriteTopMenuCreate, "handwrite.hst", kParse, TopMenuInitKeyBoardHotSpotWord},  // TOPMENUVIEW_HANDWRITE
    {0xf050000, StrokeTopMenuCreate, "stroke.hst", kParse, TopMenuInitKeyBoardHotSpotWord},  // kStrokeMenu
    {0xf060000, TopMenuRightLengthCreate, "Num.hst", kParse, TopMenuInitKeyBoardHotSpotWord},  // kWordCountMenu
    {0xf080000, TopMenuRightLanguageCreate, "Language.hst", kParse, TopMenuInitKeyBoardHotSpotWord},  // kLanguageMenu
    {0xf190000, MsgBoxTopMenuCreate, "Msgbox.hst", kKeep},  // kMessageBoxMenu
    {0xf280001, nullptr, "MusicShare.hst", kTalentShow},  // kMusicShareMenu
    {0xf290001, SearchTopMenuCreate, "Search.hst", kParse, TopMeuSearchInitHotspot},  // kSearchMenu
    {0xf0a0000, TopMenuPreViewCreate, "preview.hst", kKeep},  // kPreviewMenu
    {0xf400000, nullptr, "RedPacket.hst", kParse},  // kPhoneAppendMenu
    {0xf400004, ScoreDetailsTopMenuCreate, "ScoreDetails.hst", kParse},  // kScoreDetailsMenu
    {0xf090000, InputSpellTopMenuCreate, "InputSpell.hst", kParse},  // kInputSpellMenu
    {0xf230000, CallTaxiInputSpellTopMenuCreate, "15", kParse},  // kTaxiSpellMenu
    {0xf0e0002, TopmenuJustCallCreate, "JustCall.hst", kParse},  // kCallStaffMenu
    {0xf0f0000, SingerInfoTopMenuCreate, "SingerInfo.hst", kParse},  // kSingerInfoMenu
    {0xf320000, CallTaxiMsgTopMenuCreate, "calltaximsg.hst", kParse},  // kTaxiMessageMenu
    {0xf330000, DrivingMsgTopMenuCreate, "drivingmsg.hst", kParse},  // kDrivingMessageMenu
    {0xf200000, nullptr, "TimeAwoke.hst", kParse},  // TOPMENUVIEW_AWOKE
    {0xf130000, nullptr, "StaffLogin.hst", kParse},  // kStaffLoginMenu
    {0xf150000, nullptr, "NewDrinkNum.hst", kParse},  // kDrinkNumberMenu
    {0xf140000, nullptr, "newdrinkdigit.hst", kParse},  // kDrinkDigitMenu
    {0xf160000, nullptr, "ChangeDiscount.hst", kParse},  // kDrinkDiscountMenu
    {0xf250000, nullptr, "Payforopenroom.hst", kParse},  // kPayOpenRoomMenu
    {0xf260000, nullptr, "PayPerformance.hst", kParse},  // kPayPerformanceMenu
    {0xf170000, nullptr, "24", kKeep},  // kDrinkChangeDiscountMenu
    {0xf270000, TopMenuMasterInputSpellCreate, "15", kParse},  // kMasterSpellMenu
    {0xf120000, nullptr, "VipNewInfo.hst", kParse},  // kVipMenu
    {0xf350000, TopMenuMoreGuessILikeOrMyLoveSongCreate, "MoreGuessILOrMyLS.hst", kKeep},  // kGuessYouLikeMenu
    {0xf510000, nullptr, "lightit.hst", kParse},  // kFlashMenu
    {0xf520000, nullptr, "lightyou.hst", kParse},  // kFlashedYouMenu
    {0xf120001, nullptr, "RelatedShard.hst", kParse},  // kRelatedShareMenu
    {0xf120002, nullptr, "SoftDownload.hst", kParse},  // kSoftwareDownloadMenu
    {0xf350004, nullptr, "CustomerSurveyAffirm.hst", kParse},  // kSurveyConfirmMenu
    {0xf350005, SongNameTopMenuCreate, "35", kKeep},  // kSongNameMenu
    {0xf350006, VipeSpellTopMenuCreate, "VipSpell.hst", kParse},  // kVipSpellMenu
    {0xf350007, nullptr, "VipCancelWork.hst", kParse},  // kVipCancelWorkMenu
    {0xf35000b, nullptr, "NewMoviePayMethod.hst", kKeep},  // kMoviePayMethodMenu
    {0xf35000c, nullptr, "NewMoviePayResult.hst", kKeep},  // TOPMENUVIEW_MOVIEPAYRESULT
    {0xf360000, nullptr, "MessageCenter.hst", kParse},  // kMessageCentreMenu
    {0xf35000e, nullptr, "Lotterypay.hst", kParse},  // kLotteryPayMenu
    {0xf360004, SurveyInPutSpellTopPanelCreate, "15", kParse},  // kSurveySpellMenu
    {0xf360005, ChangeSkinTopMenuCreate, "ChangeSkinInfo.hst", kParse},  // kChangeSkinMenu
    {0xf8e80001, TopMenuKoreanCreate, "KoreanLetter.hst", kParse, TopMenuInitKeyBoardHotSpotWord},  // kKoreanMenu
    {0xf8e80002, TopMenuJapaneseCreate, "JapaneseLetter.hst", kParse, TopMenuInitKeyBoardHotSpotWord},  // kJapaneseMenu
    {0xf360006, nullptr, "1", kKeep},  // kLotterySwitchMenu
    {0xf360007, nullptr, "50", kKeep},  // kStagePictureMenu
    {0xf360008, nullptr, "50", kKeep},  // kMovieAddedMenu
    {0xf36000b, nullptr, "50", kKeep},  // kMovieNavigationMenu
    {0xf36000c, nullptr, "weixinpay.hst", kParse},  // kDrinkQrPayMenu
    {0xf36000e, nullptr, "NetSportLiveAffirm.hst", kKeep},  // kSportConfirmMenu
    {0xf370001, nullptr, "GongGuanTouSu.hst", kParse},  // kHostessComplaintMenu
    {0xf370002, nullptr, "BillShare.hst", kKeep},  // kBillShareMenu
    {0xf360010, nullptr, "PaPaPaPay", kKeep},  // kStarSlapPayMenu
    {0xf360020, nullptr, "PaPaPaPayResult", kKeep},  // kStarSlapResultMenu
    {0xf370003, TopMenuGameMsgCreate, "gameMsg.hst", kKeep},  // TOPMENUVIEW_GAMEMSG
    {0xf380000, nullptr, "ChuanShaoLand", kKeep},  // kMedleyLandMenu
    {0xf390000, nullptr, "ConfessConfirm.hst", kKeep},  // kConfessionCancelMenu
    {0xf150000, nullptr, "TovelDrinkTaste.hst", kKeep},  // TOPMENUVIEW_TOVELTASTE
};
static_assert(std::size(kTopMenuRows) == kTopMenus);
// clang-format on

SkinFile Fetch(const char* name, int withBackground) {
  SkinFile file;
  char* bytes = nullptr;
  file.size = GetSkinFileFromDB(name, &bytes, withBackground);
  file.bytes.reset(bytes);
  if (file.size <= 0) file = {};
  return file;
}

// Windows with the same skin show the same buttons: a state changed in one is seen in the others.
void ShareSkin(const WindowRecord& from, WindowRecord& to) {
  to.hBGBitmap = from.hBGBitmap;
  to.pHotspot = from.pHotspot;
}

// ---- Skins of the pages

enum Venue : uint8_t { kAny, kWithPartner, kWithoutPartner };

struct PageSkin {
  const char* file;  // null: the row only shares and prepares
  int view;          // parsed into it
  bool kept;         // or only kept for it
  const char* noFile;
  const char* badFile;
  int sharers[8];                                 // pages with the same skin; 0 ends the list
  void (*prepare)(WindowRecord& view) = nullptr;  // buttons that the page's module adds
  Venue venue = kAny;
  int withBackground = 0;
  int (*load)() = nullptr;  // what else comes with it; 0: it can't be had
};

void ReverseHotSpot(WindowRecord& view) {
  const HotspotList& buttons = view.Hotspots();
  view.pReverseHotspot = std::make_shared<HotspotList>(buttons.rbegin(), buttons.rend());
}

// clang-format off
constexpr PageSkin kPageSkins[] = {
    {"LiveBroadcast.hst", kLiveSharingView, false, "", "LiveBroadcast.hst parse FAILED...", {}},
    {"MAB.hst", CLIENTVIEW_MOVIEANDBROADCAST, true, "", "", {}},
    {"BarleyDetail.hst", CLIENTVIEW_BARLEYNETDETAIL, true, "Download BarleyDetail.hst Error\n", "", {}},
    {"lottery.hst", CLIENTVIEW_VIEWSHISHICAI, true, "Download lottery.hst Error\n", "", {}},
    {"ViewSong.hst", kAllSongsView, false, "Download ClientView Skin Error", "NewSong parse Error ......",
     {kNewSongView, kSingerSongView, kTypeSongView, kUserShowSongView, kUserShowSongView2, kUserShowSongView3,
      kMyLibSongView}, InitViewSongHotspot},
    {"ViewSong.hst", kSingerView, false, "Download ClientView Skin Error", "ActorView.hst parse Error ......", {},
     InitActorHotSpot},
    {"SquareView.hst", kMastersView, false, "Download Skin Error", "SquareMaster parse Error ......",
     {kContestSongsView, kMyWorksView}, InitMasterHotSpot},
    {nullptr, CLIENTVIEW_MYKSONG, false, "", "", {}, nullptr, kAny, 0, MyKSongViewHstLoad},
    {"TopLibView.hst", CLIENTVIEW_TOPLIB, false, "Download ClientView Skin Error TopLibView.hst",
     "TopLibView.hst parse FAILED...CLIENTVIEW_TOPLIB", {}, SubTypeSongViewInitHst},
    {"SearchResultView.hst", CLIENTVIEW_SEARCHRESULT, false, "Download ClientView Skin Error SearchResultView.hst",
     "SearchResultView.hst parse FAILED...CLIENTVIEW_SEARCHRESULT", {}},
    {"Public.hst", kActivityView, false, "Download ClientView Skin Error Public.hst", "Public.hst parse FAILED...", {}},
    {"Public.hst", kUserInfoView, false, "", "Public.hst parse FAILED...", {}},
    {"ActivitySong.hst", CLIENTVIEW_ACTIVITYSONG, false, "Download ClientView Skin Error ActivitySong.hst",
     "ActivitySong.hst parse FAILED...CLIENTVIEW_ACTIVITYSONG", {}},
    {"score.hst", kScoreView, false, "Download ClientView Skin Error:score.hst", "NewSong parse Error ......", {}},
    {"scoreactivity.hst", kScoreActivityView, false, "Download ClientView Skin Error:scoreactivity.hst",
     "NewSong parse Error ......", {}},
    {nullptr, kMainView, false, "", "", {}, nullptr, kAny, 0, SearchPngInit},
    {"BookingRoom.hst", kHotelView, true, "Download BookintRoom Skin Error", "", {}},
    {"CallTaxi.hst", kTaxiView, true, "Download ClientView Skin Error CallTaxi.hst", "", {}},
    {"NewDrinkMainView.hst", kDrinkMainView, false, "Download maindrink Skin Error", "maindrink parse Error ......",
     {}, nullptr, kWithoutPartner},
    {"TovelDrinkMain.hst", kDrinkMainView, false, "Download maindrink Skin Error", "maindrink parse Error ......",
     {}, nullptr, kWithPartner},
    {"drinkdetail.hst", kDrinkTypeView, false, "Download drinkdetail Skin Error",
     "drinkdetail.hst parse Error...CLIENTVIEW_NEWDRINKCHANNEL", {kDrinkCartView, kOpenRoomView}},
    {nullptr, kDrinkTypeView, false, "", "", {CLIENTVIEW_NEWDRINKCHANNEL}, nullptr, kWithoutPartner},
    {"TovelDrinkDetail.hst", CLIENTVIEW_NEWDRINKCHANNEL, false, "Download drinkdetail Skin Error",
     "drinkdetail.hst parse Error...CLIENTVIEW_NEWDRINKCHANNEL", {}, nullptr, kWithPartner},
    {nullptr, CLIENTVIEW_NEWDRINKCHANNEL, false, "", "", {kDrinkRecipeView, kDrinkSetMealView}},
    {"NewDrinkBill.hst", CLIENTVIEW_NEWDRINKBILLLIST, false, "Download ClientView Skin Error NewDrinkBill.hst",
     "NewDrinkBill.hst parse FAILED...CLIENTVIEW_NEWDRINKBILLLIST",
     {kDrinkBillView, kDrinkMemberView, kDrinkOtherRoomView}},
    {"drinklabel.hst", CLIENTVIEW_DRINKTYPENEW, false, "Download ClientView Skin Error drinklabel.hst",
     "drinklabel.hst parse FAILED...CLIENTVIEW_DRINKTYPENEW", {kDrinkRecipesExView, kDrinkSelectExView}},
    {"VipNew.hst", kVipSelectView, false, "Download ClientView Skin Error vip.hst", "VIP parse FAILED ......", {},
     InitVIPExpandHotspot},
    {nullptr, kVipHostessView, false, "", "", {kVipMainView}},
    {"UserRanking.hst", kUserRankingView, false, "Download ClientView Skin Error UserRanking.hst",
     "UserRanking parse FAILED ......", {}},
    {"ChuangGuan.hst", kLevelView, false, "", "ChuangGuan.hst parse FAILED...", {}},
    {"Public.hst", kChangeSkinView, false, "Download ClientView Skin Error Public.hst", "Public.hst parse FAILED...",
     {}, CreateChangeSkinHotSpot},
    {"MyLibSongLogin.hst", kMyLibLoginView, false, "Download MyLibSongLogin.hst Error",
     "MyLibSongLogin.hst parse FAILED...", {}, nullptr, kAny, 1},
    {"Kuaisan.hst", CLIENTVIEW_VIEWKUAISAN, true, "Download ClientView Skin Error Kuaisan.hst", "", {}},
    {"shuangseqiu.hst", CLIENTVIEW_VIEWSHUANGSEQIU, true, "Download ClientView Skin Error shuangseqiu.hst", "", {}},
    {"ScoreSwitch.hst", kScoreSwitchView, false, "Download ScoreSwitch.hst Error", "NewSong parse Error ......", {}},
    {"MakeMusic.hst", kMusicMakerView, false, "", "MakeMusic.hst parse FAILED...", {}, ReverseHotSpot},
    {"TovelGongGuan.hst", kPartnerHostessView, true, "", "", {}, nullptr, kWithPartner},
    {"TovelGongGuan.hst", kDeviceCheckView, true, "", "", {}, nullptr, kWithPartner},
    {"TovelGongGuan.hst", kWaiterView, true, "", "", {}, nullptr, kWithPartner},
    {"Public.hst", kRedPacketView, true, "", "", {}},
};
// clang-format on

bool LoadPageSkin(const PageSkin& skin) {
  WindowRecord& view = gClientView[skin.view];
  if (skin.file) {
    SkinFile file = Fetch(skin.file, skin.withBackground);
    if (!file.bytes) {
      DebugLog(kPages, __LINE__, "%s", *skin.noFile ? skin.noFile : skin.file);
      return false;
    }
    if (skin.kept) {
      pbtTempForClientView[skin.view] = std::move(file);
      return true;
    }
    if (!ParsePngHotspotFromHst(file.bytes.get(), file.size, view, skin.withBackground)) {
      DebugLog(kPages, __LINE__, "%s", skin.badFile);
      return false;
    }
  }
  if (skin.load && !skin.load()) return false;
  if (skin.prepare) skin.prepare(view);
  for (int sharer : skin.sharers) {
    if (sharer) ShareSkin(view, gClientView[sharer]);
  }
  return true;
}

// The first skin that can't be had ends the loading: the pages after it open without buttons.
int InitClientViewHST() {
  const Venue here = GetTovelServer(nullptr, nullptr) > 0 ? kWithPartner : kWithoutPartner;
  for (const PageSkin& skin : kPageSkins) {
    if (skin.venue != kAny && skin.venue != here) continue;
    if (!LoadPageSkin(skin)) return 0;
  }
  return KeyBoardAnalysis();
}

// ---- Skins of the pop-ups

SkinFile FetchTalentShowSkin() {
  auto show = TalentShow();
  if (GetMusicRecordFlag() != 0 || !show) return {};
  std::string url = CommandText("http://%s/%s", gKtvsvrip.Get().c_str(), show->shareHotspots.c_str());
  SkinFile file;
  char* bytes = nullptr;
  int32_t size = 0;
  if (!GetFileFromApache(&bytes, url.c_str(), &size) || size <= 0) {
    DebugLog(kPopUps, __LINE__, "Get %s of GetFileFromApache error!\n", show->shareHotspots.c_str());
    free(bytes);
    return {};
  }
  file.bytes.reset(bytes);
  file.size = size;
  return file;
}

bool FetchTopMenuSkin(const TopMenuRow& row, SkinFile& file) {
  if (row.loading == kTalentShow) file = FetchTalentShowSkin();
  if (file.bytes) return true;
  if (row.loading == kTalentShow) SetMusicRecordFlag(1);
  file = Fetch(row.skin, 1);
  DebugLog(kPopUps, __LINE__, file.bytes ? "TOPMENU HST OK: %s" : "ERROR: Skin download %s failure.",
           row.skin);
  return file.bytes != nullptr;
}

// False: its skin is no skin, and no other is tried.
bool LoadTopMenuSkin(int index) {
  const TopMenuRow& row = kTopMenuRows[index];
  WindowRecord& menu = gTopMenu[index];
  if (int owner = atoi(row.skin); owner > 0) {
    if (row.loading == kKeep) return true;
    ShareSkin(gTopMenu[owner - 1], menu);
  } else {
    SkinFile& file = gPbtTempForTopMenu[index];
    if (!FetchTopMenuSkin(row, file) || row.loading == kKeep) return true;
    if (!ParsePngHotspotFromHst(file.bytes.get(), file.size, menu, 1)) {
      DebugLog(kPopUps, __LINE__, "Right Menu parse FAILED ......");
      return false;
    }
  }
  if (row.prepare) row.prepare(menu);
  return true;
}

}  // namespace

uint32_t ClientViewID(int index) {
  constexpr uint32_t kCustomTheme = 0x90000000;
  return size_t(index) < std::size(kClientViewRows) ? kClientViewRows[index].id : kCustomTheme;
}
uint32_t TopMenuID(int index) { return kTopMenuRows[index].id; }

namespace {

void ResetClientViews() {
  for (int i = 0; i < int(std::size(kClientViewRows)); ++i) {
    WindowRecord& view = gClientView[i];
    view = {};
    view.dwIndex = i;
    view.dwModuleID = kClientViewRows[i].id;
    view.rcWindow = {0, 80, 1280, 610};
    view.on.Create = kClientViewRows[i].Create;
  }
}

void ResetTopMenus() {
  SetUpTopMenuDispatcher();
  for (int i = 0; i < kTopMenus; ++i) {
    gTopMenu[i] = {};
    gTopMenu[i].dwModuleID = kTopMenuRows[i].id;
    gTopMenu[i].on = DefaultTopMenuSlots();
    gTopMenu[i].on.Create = kTopMenuRows[i].Create;
  }
}

}  // namespace

void ResetWindows() {
  ResetClientViews();
  ResetTopMenus();
}

int ClientViewInit() {
  ResetClientViews();
  return InitClientViewHST();
}

int TopMenuLoadNew() {
  ResetTopMenus();
  for (int i = 0; i < kTopMenus; ++i) {
    if (!LoadTopMenuSkin(i)) return 0;
  }
  return 1;
}

}  // namespace ktv
