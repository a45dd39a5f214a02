// The fixed places of all pages and pop-ups, and their skins, which the start fetches once.

#include "ui/window/registry.h"

#include <cstdlib>
#include <cstring>
#include <iterator>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/talent_show.h"
#include "ktv/net/http_services.h"
#include "ktv/net/servers.h"
#include "ui/home/change_skin.h"
#include "ui/home/first_page.h"
#include "ui/home/label_page.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/keyboards/search_pictures.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/services/activities/activities.h"
#include "ui/services/boards/light_board.h"
#include "ui/services/boards/tune_board.h"
#include "ui/services/confession/confession.h"
#include "ui/services/devices/pages.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/films/films.h"
#include "ui/services/games/game_message.h"
#include "ui/services/games/games.h"
#include "ui/services/live/live.h"
#include "ui/services/lottery/lottery.h"
#include "ui/services/medley/medley.h"
#include "ui/services/music_maker/music_maker.h"
#include "ui/services/offers/offers.h"
#include "ui/services/partner/partner.h"
#include "ui/services/payments/payments.h"
#include "ui/services/phone_codes/phone_codes.h"
#include "ui/services/recordings/pages.h"
#include "ui/services/red_packets/red_packets.h"
#include "ui/services/reminder/reminder.h"
#include "ui/services/rides/rides.h"
#include "ui/services/sharing/sharing.h"
#include "ui/services/staff_call/call_staff.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/services/survey/survey.h"
#include "ui/services/users/users.h"
#include "ui/services/vip/vip.h"
#include "ui/services/vip/vip_buttons.h"
#include "ui/services/weather/weather.h"
#include "ui/songs/chart_view.h"
#include "ui/songs/custom_view.h"
#include "ui/songs/menus/preview.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/songs/pages/song_view.h"
#include "ui/songs/search/search_menu.h"
#include "ui/songs/search/search_view.h"
#include "ui/songs/singer_view.h"
#include "ui/songs/theme_view.h"
#include "ui/window/buttons.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/pop_ups/ride_notice.h"
#include "ui/window/skin_files.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kPages[] = "test/ClientView", kPopUps[] = "test/TopMenu";

// ---- The tables, each row in its place. A window's module defines its Create.

enum Loading : int {
  // The bytes stay in gPbtTempForTopMenu as well, from which RemakeTopMenu can parse them again.
  kParse,       // into the record, for good
  // LoadTopMenuSkin stops after the fetch for these, so a prepare in such a row would not run at
  // the start.
  kKeep,        // the file: the pop-up parses it each time it opens
  // When the show brings no skin, the file named in the row is fetched in its place.
  kTalentShow,  // kParse; while a talent show is on it brings the skin
};

struct ClientViewRow {
  // Index into gClientView, written out so that the compiler can compare it with the position of
  // the row.
  int place;
  uint32_t id;
  void (&Create)(WindowRecord&);
};
struct TopMenuRow {
  int place;
  // Not unique: kDrinkNumberPopUp stands in two rows, at kDrinkNumberMenu and at
  // TOPMENUVIEW_TOVELTASTE. Whoever must tell those two apart has to go by the record or its
  // place.
  uint32_t id;
  void (&Create)(WindowRecord&);
  const char* skin;  // file, or "n": that of pop-up n - 1
  Loading loading;
  // Belongs after a parse, as it works on the buttons that the parse has put into the record.
  // RemakeTopMenu calls it again for that reason.
  void (*prepare)(WindowRecord&) = nullptr;  // once, when its skin is there
};

// Holds a place among the drinks' pages; nothing opens it.
void NewDrinkQuitBillViewCreate(WindowRecord&) {}

// A page with nothing of its own.
void NewDrinkMainStaffViewCreate(WindowRecord& view) {
  // The whole set of slots is replaced, and a slot not named here ends up empty. Create is
  // therefore named too; without it the page could be created once and not again.
  view.on = {.Create = NewDrinkMainStaffViewCreate,
             .Destroy = ViewDestroyNormal,
             .Initialize = ViewInitializeNormal,
             .Press = ClientViewPressShell,
             .LBtnUp = ViewLBtnUpNormal,
             .LBtnDown = ViewLBtnDownNormal,
             .HandleLBtnUp = ViewHandleLBtnUpShell,
             .Draw = ViewDrawNormal,
             .Proc = ViewWindowProcNormal};
}

// clang-format off
constexpr ClientViewRow kClientViewRows[] = {
    {kMainView, kMainPage, MainViewCreate},
    {kNewSongView, kNewSongsPage, NewSongViewCreate},
    {kAllSongsView, kAllSongsPage, ViewSongCreate},
    {kSingerView, MODULE_CLIENTVIEW_ACTORSELVIEW, ActorSelViewCreate},
    {CLIENTVIEW_TOPLIB, kChartsPage, TopLibViewCreate},
    {CLIENTVIEW_Theme, kThemePage, ThemeViewCreate},
    {kTypeSongView, kThemeSongsPage, TypeSongViewCreate},
    {kSingerSongView, kSingerSongsPage, ActorSongViewCreate},
    {CLIENTVIEW_SEARCHRESULT, kSearchResultPage, SearchResultViewCreate},
    {CLIENTVIEW_MYKSONG, kRecordingsPage, MyKSongViewCreate},
    {kLabelView, kLabelPage, LabelViewCreate},
    {kActivityView, kActivityPage, ViewActivityCreate},
    {kScoreView, kScorePage, ScoreViewCreate},
    {CLIENTVIEW_ACTIVITYSONG, kActivitySongsPage, ActivitySongViewCreate},
    {kScoreActivityView, kScoreActivityPage, ScoreActivityViewCreate},
    {kOffersView, kOffersPage, DiscountViewCreate},
    {CLIENTVIEW_BARLEYNETDETAIL, kShowDetailPage, BarleyNetDetailViewCreate},
    {kHotelView, kHotelPage, BookingRoomsDetailCreate},
    {kTaxiView, kTaxiPage, CallTaxiViewCreate},
    {kDrivingView, kDrivingPage, DrivingViewCreate},
    {CLIENTVIEW_MOVIEANDBROADCAST, kFilmsAndBroadcastsPage, MovieAndBroadcastViewCreate},
    {CLIENTVIEW_VIEWSHISHICAI, kTimeLotteryPage, ShiShiCaiViewCreate},
    {kWeatherView, kWeatherPage, WeatherViewCreate},
    {kDrinkMainView, kDrinkMainPage, NewDrinkMainViewCreate},
    {kDrinkStaffView, kDrinkStaffPage, NewDrinkMainStaffViewCreate},
    {CLIENTVIEW_NEWDRINKCHANNEL, kDrinkChannelPage, NewDrinkChannelViewCreate},
    {kDrinkTypeView, kDrinkTypePage, NewDrinkTypeViewCreate},
    {kDrinkRecipeView, kDrinkRecipePage, NewDrinkRecipeViewCreate},
    {kDrinkCartView, kDrinkCartPage, NewDrinkSeledViewCreate},
    {kDrinkBillView, kDrinkBillPage, NewDrinkBillViewCreate},
    {kDrinkQuitBillView, kDrinkQuitBillPage, NewDrinkQuitBillViewCreate},
    {kDrinkMemberView, kDrinkMemberPage, NewDrinkMemberInfoViewCreate},
    {CLIENTVIEW_NEWDRINKBILLLIST, kDrinkBillListPage, NewDrinkBillListViewCreate},
    {kDrinkSetMealView, kDrinkSetMealPage, NewDrinkPeiSongOrTaoCanViewCreate},
    {kDrinkOtherRoomView, kDrinkOtherRoomPage, NewDrinkOtherRoomViewCreate},
    {kMastersView, kMastersPage, SquareViewCreate},
    {kContestSongsView, kContestSongsPage, SquareSongViewCreate},
    {kOpenRoomView, kOpenRoomPage, OpenRoomCategoryViewCreate},
    {kMyWorksView, kWorksPage, MyKWorkViewCreate},
    {kVipMainView, kVipMainPage, VIPMainViewCreate},
    {kVipSelectView, kVipSelectPage, VIPSelViewCreate},
    {kVipHostessView, MODULE_CLIENTVIEW_VIPROOMGIRLVIEW, VIPRoomGirlViewCreate},
    {kUserInfoView, kUserInfoPage, ViewLoginUserInfoCreate},
    {kPhoneView, kPhonePage, PhoneViewCreate},
    {kUserRankingView, kUserRankingPage, UsrRankingViewCreate},
    {kLevelView, kLevelPage, ChuangGuanViewCreate},
    {kSurveyView, kSurveyPage, CustomerSurveyCreate},
    {kLabelMovieView, kLabelMoviePage, ViewLabelMovieCreate},
    {kUserShowSongView, kUserShowPage, NewShowUserSongViewCreate},
    {kLiveSharingView, kLiveSharingPage, ViewLiveBroadcastCreate},
    {kMovieClassView, kMovieClassPage, ViewMovieModuleTypeCreate},
    {kChangeSkinView, kChangeSkinPage, OneKeyChangeSkinCreate},
    {kSmartDevicesView, kSmartDevicesPage, ViewSmartDevicesCreate},
    {kSmartDeviceConfigView, kSmartDeviceConfigPage, ViewSmartDeviceConfigCreate},
    {kMyLibLoginView, kLibraryLoginPage, MyLibLoginViewCreate},
    {kMyLibSongView, kLibrarySongsPage, MyLibSongViewCreate},
    {CLIENTVIEW_VIEWKUAISAN, kQuickThreePage, KuaisanViewCreate},
    {CLIENTVIEW_VIEWSHUANGSEQIU, kTwoColourBallPage, ShuangSeQiuViewCreate},
    {kScoreSwitchView, kScoreSwitchPage, ScoreSwitchViewCreate},
    {kMovieHomeView, kMovieHomePage, ViewMovieFirstPageAndTypeCreate},
    {kMovieDetailView, kMovieDetailPage, ViewMovieDetailCreate},
    {kMusicMakerView, kPianoPage, MakeMusicCreate},
    {kUserShowSongView2, kPartnerSongsPage, NewShowUserSongViewCreate},
    {CLIENTVIEW_DRINKTYPENEW, kDrinkTypeExPage, DrinkTypeViewExCreate},
    {kDrinkRecipesExView, kDrinkRecipesExPage, DrinkRecipesViewExCreate},
    {kDrinkSelectExView, kDrinkSelectExPage, DrinkSelectViewExCreate},
    {CLIENTVIEW_NETSPORTSEVENTSLIVE, kLiveSportPage, ViewNetSportsEventsLiveCreate},
    {kPartnerHostessView, kPartnerHostessPage, TovelGongGuanViewCreate},
    {kMedleyView, kMedleyPage, ViewChuanShaoCreate},
    {kStarSlapView, kStarSlapPage, PaPaPaCreate},
    {kUserShowSongView3, MODULE_GAME_SONGS, NewShowUserSongViewCreate},
    {CLIENTVIEW_GAMEINFO, MODULE_GAME_LEVEL, GameViewCreate},
    {kRedPacketView, kRedPacketPage, RedPacketViewCreate},
    {kConfessionView, MODULE_CLIENTVIEW_COURTSHIPCONFESS, ViewCourtshipConfessCreate},
    {kDeviceCheckView, kDeviceCheckPage, CheckDeviceViewCreate},
    {kWaiterView, kWaiterPage, WaiterRegistViewCreate},
    {kCustomThemeView, kCustomThemePage, CustomViewCreate},
};

// The numbers in the skin column count from 1, the places from 0. "15" means place 14, which is
// kInputSpellMenu, so the taxi, master and survey keyboards all use the buttons of InputSpell.hst.
// An owner whose skin is shared this way must stand above its sharers, because the rows are loaded
// from top to bottom.
constexpr TopMenuRow kTopMenuRows[] = {
    {kTuneBoard, kTunePopUp, TopmenuTuneCreate, "TuneBoard.hst", kParse, TopMenuInitHotspotWord},
    {kLightBoard, kLightPopUp, TopmenuLightEffectCreate, "LightEffectBoard.hst", kParse, AddLightHotSpotNode},
    {kSelectedSongsMenu, MODULE_TOPMENU_SELECTED, SelectedTopmenuCreate, "Selected.hst", kParse, SelectedTopmenuInitHst},
    {kDrinkSpellMenu, kSpellDrinksPopUp, DrinkSpellTopMenuCreate, "Spell.hst", kParse, TopMenuInitKeyBoardHotSpotWord},
    {TOPMENUVIEW_HANDWRITE, kHandwritingPopUp, HandWriteTopMenuCreate, "handwrite.hst", kParse, TopMenuInitKeyBoardHotSpotWord},
    {kStrokeMenu, kStrokePopUp, StrokeTopMenuCreate, "stroke.hst", kParse, TopMenuInitKeyBoardHotSpotWord},
    {kWordCountMenu, kWordCountPopUp, TopMenuRightLengthCreate, "Num.hst", kParse, TopMenuInitKeyBoardHotSpotWord},
    {kLanguageMenu, kLanguagePopUp, TopMenuRightLanguageCreate, "Language.hst", kParse, TopMenuInitKeyBoardHotSpotWord},
    {kMessageBoxMenu, kMessageBoxPopUp, MsgBoxTopMenuCreate, "Msgbox.hst", kKeep},
    {kMusicShareMenu, kMusicSharePopUp, MusicShareTopMenuCreate, "MusicShare.hst", kTalentShow},
    {kSearchMenu, MODULE_TOPMENU_SEARCH, SearchTopMenuCreate, "Search.hst", kParse, TopMeuSearchInitHotspot},
    {kPreviewMenu, kSongPreviewPopUp, TopMenuPreViewCreate, "preview.hst", kKeep},
    {kPhoneAppendMenu, kRedPacketPopUp, PhoneAppendMediaTopMenuCreate, "RedPacket.hst", kParse},
    {kScoreDetailsMenu, kSongRankingPopUp, ScoreDetailsTopMenuCreate, "ScoreDetails.hst", kParse},
    {kInputSpellMenu, kSpellingPopUp, InputSpellTopMenuCreate, "InputSpell.hst", kParse},
    {kTaxiSpellMenu, kTaxiSpellPopUp, CallTaxiInputSpellTopMenuCreate, "15", kParse},
    {kCallStaffMenu, MODULE_TOPMENU_DRINK_CALLTYPE, TopmenuJustCallCreate, "JustCall.hst", kParse},
    {kSingerInfoMenu, kSingerInfoPopUp, SingerInfoTopMenuCreate, "SingerInfo.hst", kParse},
    {kTaxiMessageMenu, kTaxiMessagePopUp, CallTaxiMsgTopMenuCreate, "calltaximsg.hst", kParse},
    {kDrivingMessageMenu, kDrivingMessagePopUp, DrivingMsgTopMenuCreate, "drivingmsg.hst", kParse},
    {TOPMENUVIEW_AWOKE, MODULE_TOPMENU_AWOKE, TopMenuAwokeCreate, "TimeAwoke.hst", kParse},
    {kStaffLoginMenu, kStaffLoginPopUp, StaffLoginTopMenuCreate, "StaffLogin.hst", kParse},
    {kDrinkNumberMenu, kDrinkNumberPopUp, NewDrinkNumTopMenuCreate, "NewDrinkNum.hst", kParse},
    {kDrinkDigitMenu, kDrinkDigitPopUp, NewDrinkDigitTopMenuCreate, "newdrinkdigit.hst", kParse},
    {kDrinkDiscountMenu, kDrinkDiscountPopUp, NewDrinkDiscountTopMenuCreate, "ChangeDiscount.hst", kParse},
    {kPayOpenRoomMenu, kPayOpenRoomPopUp, PayforOpenRoomTopMenuCreate, "Payforopenroom.hst", kParse},
    {kPayPerformanceMenu, kPayPerformancePopUp, PayPerformanceTopMenuCreate, "PayPerformance.hst", kParse},
    {kDrinkChangeDiscountMenu, kDrinkChangeDiscountPopUp, NewDrinkChangeDiscountTopMenuCreate, "24", kKeep},
    {kMasterSpellMenu, kMasterSpellPopUp, TopMenuMasterInputSpellCreate, "15", kParse},
    {kVipMenu, kVipPopUp, TopMenuVipCreate, "VipNewInfo.hst", kParse},
    {kGuessYouLikeMenu, kCloudSongsPopUp, TopMenuMoreGuessILikeOrMyLoveSongCreate, "MoreGuessILOrMyLS.hst", kKeep},
    {kFlashMenu, kFlashPopUp, TopMenuLightItCreate, "lightit.hst", kParse},
    {kFlashedYouMenu, kFlashedYouPopUp, TopMenuLightYouCreate, "lightyou.hst", kParse},
    {kRelatedShareMenu, kRelatedSharePopUp, TopMenuRelateShardCreate, "RelatedShard.hst", kParse},
    {kSoftwareDownloadMenu, kSoftwareDownloadPopUp, TopMenuSoftwareDownloadCreate, "SoftDownload.hst", kParse},
    {kSurveyConfirmMenu, kSurveyConfirmPopUp, TopMenuCustomerSurveyConfirmCreate, "CustomerSurveyAffirm.hst", kParse},
    {kSongNameMenu, kSongNamePopUp, SongNameTopMenuCreate, "35", kKeep},
    {kVipSpellMenu, kVipSpellPopUp, VipeSpellTopMenuCreate, "VipSpell.hst", kParse},
    {kVipCancelWorkMenu, kVipCancelWorkPopUp, VIPCancelWorkTopMenuCreate, "VipCancelWork.hst", kParse},
    {kMoviePayMethodMenu, MODULE_TOPMENU_MOVIEPAYMETHOD, TopMenuMoviePayMethodCreate, "NewMoviePayMethod.hst", kKeep},
    {TOPMENUVIEW_MOVIEPAYRESULT, MODULE_TOPMENU_MOVIEPAYRESULT, TopMenuMoviePayResultCreate, "NewMoviePayResult.hst", kKeep},
    {kMessageCentreMenu, kMessageCentrePopUp, MessageCenterTopmenuCreate, "MessageCenter.hst", kParse},
    {kLotteryPayMenu, kLotteryPayPopUp, LotteryPayPeTopMenuCreate, "Lotterypay.hst", kParse},
    {kSurveySpellMenu, kSurveySpellPopUp, SurveyInPutSpellTopPanelCreate, "15", kParse},
    {kChangeSkinMenu, kChangeSkinPopUp, ChangeSkinTopMenuCreate, "ChangeSkinInfo.hst", kParse},
    {kKoreanMenu, kKoreanPopUp, TopMenuKoreanCreate, "KoreanLetter.hst", kParse, TopMenuInitKeyBoardHotSpotWord},
    {kJapaneseMenu, kJapanesePopUp, TopMenuJapaneseCreate, "JapaneseLetter.hst", kParse, TopMenuInitKeyBoardHotSpotWord},
    {kLotterySwitchMenu, kLotterySwitchPopUp, LotterySwitchTopMenuCreate, "1", kKeep},
    {kStagePictureMenu, MODULE_TOPMENU_STAGEPICSCALE, TopMenuStagePicScaleCreate, "50", kKeep},
    {kMovieAddedMenu, MODULE_TOPMENU_MOVIEHINT, TopMenuAlreadySelectedHintCreate, "50", kKeep},
    {kMovieNavigationMenu, kMovieNavigationPopUp, TopMenuMovieNaviMoreCreate, "50", kKeep},
    {kDrinkQrPayMenu, kDrinkQrPayPopUp, TopMenuDrinkWeixinPayCreate, "weixinpay.hst", kParse},
    {kSportConfirmMenu, kSportConfirmPopUp, TopMenuNetSportLiveNowAffirmCreate, "NetSportLiveAffirm.hst", kKeep},
    {kHostessComplaintMenu, kHostessComplaintPopUp, TopMenuGongGuanTouSuCreate, "GongGuanTouSu.hst", kParse},
    {kBillShareMenu, kBillSharePopUp, TopMenuBillShareCreate, "BillShare.hst", kKeep},
    {kStarSlapPayMenu, kStarSlapPayPopUp, TopMenuPaPaPaPayCreate, "PaPaPaPay", kKeep},
    {kStarSlapResultMenu, kStarSlapResultPopUp, TopMenuPaPaPaPayResultCreate, "PaPaPaPayResult", kKeep},
    {TOPMENUVIEW_GAMEMSG, kGameMessagePopUp, TopMenuGameMsgCreate, "gameMsg.hst", kKeep},
    {kMedleyLandMenu, kMedleyLandPopUp, TopMenuChuanShaoLandCreate, "ChuanShaoLand", kKeep},
    {kConfessionCancelMenu, MODULE_TOPMENU_CONFESSCANCELCONFIRM, TopMenuConfessCancelConfirmCreate, "ConfessConfirm.hst", kKeep},
    {TOPMENUVIEW_TOVELTASTE, kDrinkNumberPopUp, TopMenuTovelTasteCreate, "TovelDrinkTaste.hst", kKeep},
};
// clang-format on

template <typename Rows>
consteval bool EachStandsInItsPlace(const Rows& rows) {
  // Counts along with the rows from 0 while compiling. A row that is missing, doubled or swapped
  // makes a constant differ from its position, and the build stops instead of a window opening
  // under the id of another.
  int place = 0;
  for (const auto& row : rows) {
    if (row.place != place++) return false;
  }
  return true;
}
static_assert(EachStandsInItsPlace(kClientViewRows), "a new page takes the place after the last one's");
static_assert(EachStandsInItsPlace(kTopMenuRows), "a new pop-up takes the place after the last one's");

}  // namespace

// The sizes come from the tables, so a new row makes room for its record and its skin file by
// itself. Record i, file i and row i belong together throughout.
const int kClientViews = std::size(kClientViewRows), kTopMenus = std::size(kTopMenuRows);
WindowRecord gClientView[kClientViews], gTopMenu[kTopMenus];
// The files own their bytes. For pages a place is filled just when its skin row says kept; for
// pop-ups it is filled whenever the row names a file of its own that could be fetched.
SkinFile pbtTempForClientView[kClientViews], gPbtTempForTopMenu[kTopMenus];

namespace {

// Gives either a file with bytes and a size above zero, or one without bytes. The callers
// therefore test the bytes alone.
SkinFile Fetch(const char* name, int withBackground) {
  SkinFile file;
  char* bytes = nullptr;
  file.size = GetSkinFileFromDB(name, &bytes, withBackground);
  // Ownership is taken before the size is looked at, so that a buffer which came with a useless
  // size is let go by the next line.
  file.bytes.reset(bytes);
  if (file.size <= 0) file = {};
  return file;
}

// Windows with the same skin show the same buttons: a state changed in one is seen in the others.
void ShareSkin(const WindowRecord& from, WindowRecord& to) {
  // Copies what the source holds at this moment. It must run after the source has been parsed;
  // before that it would hand on the empty values left by the reset.
  to.hBGBitmap = from.hBGBitmap;
  to.pHotspot = from.pHotspot;
}

// ---- Skins of the pages

enum Venue : uint8_t { kAny, kWithPartner, kWithoutPartner };

// One step of loading the pages. The steps run in the order of the table, and a later one may
// build on an earlier one: the row for kWeatherView has no file and adds its buttons to whatever
// the record holds, and another row passes on a skin that was parsed further up.
struct PageSkin {
  const char* file;  // null: the row only shares and prepares
  int view;          // parsed into it
  // Such a row ends once the file is stored. Sharers, prepare and load given with it would be
  // passed over without a word.
  bool kept;         // or only kept for it
  // Logged when the fetch fails. If it is empty, the name of the file is logged in its place.
  const char* noFile;
  // Logged when the file is there but can't be parsed, so it has no use in a row that is kept or
  // has no file.
  const char* badFile;
  // 0 is also the place of kMainView, which for that reason can't be named as a sharer.
  int sharers[8];                                 // pages with the same skin; 0 ends the list
  void (*prepare)(WindowRecord& view) = nullptr;  // buttons that the page's module adds
  // A file that exists for one kind of venue must be marked here: a failed fetch would stop the
  // loading of the later pages at the other kind.
  Venue venue = kAny;
  // Handed to the fetch and to the parse alike, so that both treat the file the same way.
  int withBackground = 0;
  // Works without a file too: the rows of the recordings page and of the main page consist of
  // nothing else.
  int (*load)() = nullptr;  // what else comes with it; 0: it can't be had
};

// clang-format off
constexpr PageSkin kPageSkins[] = {
    {"LiveBroadcast.hst", kLiveSharingView, false, "", "LiveBroadcast.hst parse FAILED...", {}},
    {"MAB.hst", CLIENTVIEW_MOVIEANDBROADCAST, true, "", "", {}},
    {"BarleyDetail.hst", CLIENTVIEW_BARLEYNETDETAIL, true, "Download BarleyDetail.hst Error\n", "", {}},
    {"lottery.hst", CLIENTVIEW_VIEWSHISHICAI, true, "Download lottery.hst Error\n", "", {}},
    {"ViewSong.hst", kAllSongsView, false, "Download ClientView Skin Error", "NewSong parse Error ......",
     {kNewSongView, kSingerSongView, kTypeSongView, kUserShowSongView, kUserShowSongView2, kUserShowSongView3,
      kMyLibSongView}, InitViewSongHotspot},
    {nullptr, kWeatherView, false, "", "", {}, AddBackAndHome},
    {nullptr, kOffersView, false, "", "", {}, InitDiscountHotspot},
    {nullptr, kLabelView, false, "", "", {}, InitViewLabelHotspot},
    {"ViewSong.hst", kSingerView, false, "Download ClientView Skin Error", "ActorView.hst parse Error ......", {},
     InitActorHotSpot},
    {"SquareView.hst", kMastersView, false, "Download Skin Error", "SquareMaster parse Error ......",
     {kContestSongsView, kMyWorksView}, InitMasterHotSpot},
    {nullptr, CLIENTVIEW_MYKSONG, false, "", "", {}, nullptr, kAny, 0, MyKSongViewHstLoad},
    {"TopLibView.hst", CLIENTVIEW_TOPLIB, false, "Download ClientView Skin Error TopLibView.hst",
     "TopLibView.hst parse FAILED...CLIENTVIEW_TOPLIB", {}, SubTypeSongViewInitHst},
    {"SearchResultView.hst", CLIENTVIEW_SEARCHRESULT, false, "Download ClientView Skin Error SearchResultView.hst",
     "SearchResultView.hst parse FAILED...CLIENTVIEW_SEARCHRESULT", {}},
    {"Public.hst", kActivityView, false, "Download ClientView Skin Error Public.hst", "Public.hst parse FAILED...", {},
     CreateViewActivityHotSpot},
    {"Public.hst", kUserInfoView, false, "", "Public.hst parse FAILED...", {}},
    {"ActivitySong.hst", CLIENTVIEW_ACTIVITYSONG, false, "Download ClientView Skin Error ActivitySong.hst",
     "ActivitySong.hst parse FAILED...CLIENTVIEW_ACTIVITYSONG", {}, CreateActivitySongViewTopMenuButton},
    {"score.hst", kScoreView, false, "Download ClientView Skin Error:score.hst", "NewSong parse Error ......", {}},
    {"scoreactivity.hst", kScoreActivityView, false, "Download ClientView Skin Error:scoreactivity.hst",
     "NewSong parse Error ......", {}, ScoreActivityAddButtonToHst},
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
     "drinklabel.hst parse FAILED...CLIENTVIEW_DRINKTYPENEW", {kDrinkRecipesExView, kDrinkSelectExView},
     InitDrinkViewHotspot},
    {"VipNew.hst", kVipSelectView, false, "Download ClientView Skin Error vip.hst", "VIP parse FAILED ......", {},
     InitVIPExpandHotspot},
    {nullptr, kVipHostessView, false, "", "", {kVipMainView}},
    {"UserRanking.hst", kUserRankingView, false, "Download ClientView Skin Error UserRanking.hst",
     "UserRanking parse FAILED ......", {}},
    {"ChuangGuan.hst", kLevelView, false, "", "ChuangGuan.hst parse FAILED...", {}},
    {"Public.hst", kChangeSkinView, false, "Download ClientView Skin Error Public.hst", "Public.hst parse FAILED...",
     {}, CreateChangeSkinHotSpot},
    {"MyLibSongLogin.hst", kMyLibLoginView, false, "Download MyLibSongLogin.hst Error",
     "MyLibSongLogin.hst parse FAILED...", {}, AddBackAndHome, kAny, 1},
    {"Kuaisan.hst", CLIENTVIEW_VIEWKUAISAN, true, "Download ClientView Skin Error Kuaisan.hst", "", {}},
    {"shuangseqiu.hst", CLIENTVIEW_VIEWSHUANGSEQIU, true, "Download ClientView Skin Error shuangseqiu.hst", "", {}},
    {"ScoreSwitch.hst", kScoreSwitchView, false, "Download ScoreSwitch.hst Error", "NewSong parse Error ......", {},
     AddBackAndHome},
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
      // An empty text in the row is replaced by the file name, so the log still tells which skin
      // was missing.
      DebugLog(kPages, __LINE__, "%s", *skin.noFile ? skin.noFile : skin.file);
      return false;
    }
    if (skin.kept) {
      // The bytes move into the place of the page and outlive this call. The record itself gets no
      // buttons here.
      pbtTempForClientView[skin.view] = std::move(file);
      return true;
    }
    if (!ParsePngHotspotFromHst(file.bytes.get(), file.size, view, skin.withBackground)) {
      DebugLog(kPages, __LINE__, "%s", skin.badFile);
      return false;
    }
  }
  // Runs after the parse and before the buttons are added. A 0 counts like a missing file and ends
  // the loading of the pages.
  if (skin.load && !skin.load()) return false;
  // Comes before the sharing, so that the sharers copy the skin together with the buttons added
  // here.
  if (skin.prepare) skin.prepare(view);
  for (int sharer : skin.sharers) {
    // Entries that a row doesn't give are 0 and are passed over.
    if (sharer) ShareSkin(view, gClientView[sharer]);
  }
  return true;
}

// The first skin that can't be had ends the loading: the pages after it open without buttons.
int InitClientViewHST() {
  // Asked once for the whole table, so that rows which exclude each other are judged by the same
  // answer. With two answers both drink main pages could be loaded, or neither.
  const Venue here = GetTovelServer(nullptr, nullptr) > 0 ? kWithPartner : kWithoutPartner;
  for (const PageSkin& skin : kPageSkins) {
    // The drink pages show how the rows work together. Without the partner, the channel page
    // shares the skin of kDrinkTypeView; with the partner, it parses TovelDrinkDetail.hst instead.
    // The unmarked row after these two then gives the recipe and set-meal pages whatever the
    // channel page has got, so it must stay below both.
    if (skin.venue != kAny && skin.venue != here) continue;
    if (!LoadPageSkin(skin)) return 0;
  }
  // Reached when no page has failed; the keyboard's result then stands for the whole start of the
  // pages.
  return KeyBoardAnalysis();
}

// ---- Skins of the pop-ups

SkinFile FetchTalentShowSkin() {
  auto show = TalentShow();
  // An empty file is no error here: it tells FetchTopMenuSkin to take the ordinary skin.
  if (GetMusicRecordFlag() != 0 || !show) return {};
  // The text that Get returns lives until the end of this statement, long enough for the pointer
  // into it to be read.
  std::string url = CommandText("http://%s/%s", gKtvsvrip.Get().c_str(), show->shareHotspots.c_str());
  SkinFile file;
  char* bytes = nullptr;
  int32_t size = 0;
  // A download that reports success but has no length counts as failed, as there would be nothing
  // to parse.
  if (!GetFileFromApache(&bytes, url.c_str(), &size) || size <= 0) {
    DebugLog(kPopUps, __LINE__, "Get %s of GetFileFromApache error!\n", show->shareHotspots.c_str());
    // No SkinFile owns the buffer yet, so it is freed by hand on this path. If nothing was
    // allocated the pointer is null, which free accepts.
    free(bytes);
    return {};
  }
  // From here the file owns the buffer, and the caller keeps it by taking the file.
  file.bytes.reset(bytes);
  file.size = size;
  return file;
}

// Fills the file that the caller keeps for this pop-up and tells whether there are bytes in it
// afterwards. Both LoadTopMenuSkin and RemakeTopMenu come through here.
bool FetchTopMenuSkin(const TopMenuRow& row, SkinFile& file) {
  // Replaces what was kept, even with an empty file. A skin from an earlier show is thus dropped
  // when the show is over.
  if (row.loading == kTalentShow) file = FetchTalentShowSkin();
  // For the other kinds of rows these are bytes from an earlier load. ResetTopMenus clears the
  // records but not the files, so a second TopMenuLoadNew doesn't fetch them again.
  if (file.bytes) return true;
  // Reached when the show gave no skin, whether there is none, the flag was already set or the
  // download failed.
  if (row.loading == kTalentShow) SetMusicRecordFlag(1);
  // The 1 asks for the file with its background, and the parses of pop-up skins pass the same
  // value.
  file = Fetch(row.skin, 1);
  DebugLog(kPopUps, __LINE__, file.bytes ? "TOPMENU HST OK: %s" : "ERROR: Skin download %s failure.",
           row.skin);
  return file.bytes != nullptr;
}

// False: its skin is no skin, and no other is tried.
bool LoadTopMenuSkin(int index) {
  const TopMenuRow& row = kTopMenuRows[index];
  WindowRecord& menu = gTopMenu[index];
  // atoi gives 0 for a name that doesn't begin with a number, and the name is then taken as a
  // file. A skin file whose name starts with a digit above 0 would be mistaken for the number of a
  // pop-up.
  if (int owner = atoi(row.skin); owner > 0) {
    // A number together with kKeep loads and shares nothing at this point; the record stays as the
    // reset left it.
    if (row.loading == kKeep) return true;
    // For "15" this is gTopMenu[14]. The owner's row has been loaded before, as it stands higher
    // in the table.
    ShareSkin(gTopMenu[owner - 1], menu);
  } else {
    SkinFile& file = gPbtTempForTopMenu[index];
    // A skin that can't be fetched is no reason to stop, unlike with the pages: the pop-up stays
    // without buttons and the next one is loaded. Parse and prepare are left out in both cases.
    if (!FetchTopMenuSkin(row, file) || row.loading == kKeep) return true;
    // A file that is there but can't be parsed does stop the loading, because TopMenuLoadNew gives
    // up at the first false.
    if (!ParsePngHotspotFromHst(file.bytes.get(), file.size, menu, 1)) {
      DebugLog(kPopUps, __LINE__, "Right Menu parse FAILED ......");
      return false;
    }
  }
  // Reached by parsed and by sharing rows. With a shared skin it would work on buttons that the
  // owner uses too, which matters when such a row is to get a prepare.
  if (row.prepare) row.prepare(menu);
  return true;
}

}  // namespace

// The index isn't checked: it must lie between 0 and kClientViews - 1, and for the pop-ups below
// between 0 and kTopMenus - 1.
uint32_t ClientViewID(int index) { return kClientViewRows[index].id; }
uint32_t TopMenuID(int index) { return kTopMenuRows[index].id; }

namespace {

// Puts the records of the pages back to their state before any Create, with no buttons, and fills
// in what the table knows. The loaded skin files are not touched.
void ResetClientViews() {
  for (int i = 0; i < int(std::size(kClientViewRows)); ++i) {
    WindowRecord& view = gClientView[i];
    // Must come first, as it wipes the fields that the following lines set.
    view = {};
    view.dwIndex = i;
    view.dwModuleID = kClientViewRows[i].id;
    // These are corners, not sizes: the page is 1280 wide and 610 - 80 = 530 high, and leaves the
    // top 80 lines to the bars.
    view.rcWindow = {0, 80, 1280, 610};
    // The other slots are empty after the reset. A page gets them when its Create runs, as
    // NewDrinkMainStaffViewCreate does above.
    view.on.Create = kClientViewRows[i].Create;
  }
}

// Does for the pop-ups what ResetClientViews does for the pages, with two differences: they start
// with a full set of default slots, and they get no rectangle here.
void ResetTopMenus() {
  SetUpTopMenuDispatcher();
  for (int i = 0; i < kTopMenus; ++i) {
    gTopMenu[i] = {};
    gTopMenu[i].dwModuleID = kTopMenuRows[i].id;
    gTopMenu[i].on = DefaultTopMenuSlots();
    // Set after the default slots, which are assigned as a whole and would overwrite it.
    gTopMenu[i].on.Create = kTopMenuRows[i].Create;
  }
}

}  // namespace

// Clears the records without loading skins. To have buttons again, the pages need ClientViewInit
// and the pop-ups TopMenuLoadNew, which begin with the same reset.
void ResetWindows() {
  ResetClientViews();
  ResetTopMenus();
}

int ClientViewInit() {
  // The reset goes first; after the loading it would throw away the parsed buttons.
  ResetClientViews();
  return InitClientViewHST();
}

// Returns 0 at the first skin that can't be parsed, and the pop-ups after it keep empty records. A
// 1 doesn't mean that every skin is there, since missing files are passed over.
int TopMenuLoadNew() {
  ResetTopMenus();
  for (int i = 0; i < kTopMenus; ++i) {
    if (!LoadTopMenuSkin(i)) return 0;
  }
  return 1;
}

// Parses the skin of one pop-up anew from the kept file, also for a kKeep row. Pop-ups that share
// another's skin have no file of their own, so for them nothing is parsed.
void RemakeTopMenu(int index) {
  WindowRecord& menu = gTopMenu[index];
  SkinFile& skin = gPbtTempForTopMenu[index];
  // Closed before the parse, which replaces the buttons that the open pop-up is using.
  if (gpCurTopMenu == &menu) CloseTopMenu();
  // Fetched again because a talent show may have begun or ended since. The result can be ignored,
  // as the next test looks at the bytes themselves.
  if (kTopMenuRows[index].loading == kTalentShow) FetchTopMenuSkin(kTopMenuRows[index], skin);
  // The prepare depends on a successful parse, since its buttons are added to the new ones.
  if (skin.bytes && ParsePngHotspotFromHst(skin.bytes.get(), skin.size, menu, 1) &&
      kTopMenuRows[index].prepare)
    kTopMenuRows[index].prepare(menu);
}

}  // namespace ktv
