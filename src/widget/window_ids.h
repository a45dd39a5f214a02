// The ids of all pages and pop-ups, and of their variants: what dwModuleID and dwTopID hold. Commands of
// buttons are another set of numbers, though some look the same.
#pragma once

#include <cstdint>

namespace ktv {

// ---- Pages

constexpr uint32_t kMainPage = 0x10100000;
constexpr uint32_t kCommunityHomePage = 0x7e100000;
constexpr uint32_t kNewSongsPage = 0x11800000;
constexpr uint32_t kAllSongsPage = 0x19200000;
constexpr uint32_t MODULE_CLIENTVIEW_ACTORSELVIEW = 0x11000000;
constexpr uint32_t kSingerSongsPage = 0x11200000;
constexpr uint32_t kThemePage = 0x11900000;
constexpr uint32_t kThemeSongsPage = 0x11600000;  // theme gnCurThemeSongType, named gszThemeNavigationName
constexpr uint32_t kCustomThemePage = 0x90000000;
constexpr uint32_t kChartsPage = 0x50000000;  // of module gnCurModuleID, 0: of the venue
constexpr uint32_t kScoredSongsPage = 0x51000000;
constexpr uint32_t kSoundChartPage = 0x52000000;  // songs without a video, by their kind
constexpr uint32_t kSearchResultPage = 0x10500000;
constexpr uint32_t kLibraryLoginPage = 0x10a00000;
constexpr uint32_t kLibrarySongsPage = 0x10200000;
constexpr uint32_t kUserShowPage = 0x7e000000;
constexpr uint32_t kPartnerSongsPage = 0x7e000001;
constexpr uint32_t kLabelPage = 0x79000000;
constexpr uint32_t kChangeSkinPage = 0x81000000;
constexpr uint32_t kReplayPage = 0x40200000;

// Recordings and the community
constexpr uint32_t kRecordingsPage = 0x63000000;
constexpr uint32_t kWorksPage = 0x64000000;
constexpr uint32_t kMastersPage = 0x65000000;
constexpr uint32_t kContestSongsPage = 0x66000000;
constexpr uint32_t kCommunitySongsPage = 0x67000000;

// The room's devices
constexpr uint32_t kSmartDevicesPage = 0x92000000;
constexpr uint32_t kSmartDeviceConfigPage = 0x92100000;

// Drinks
constexpr uint32_t kDrinkMainPage = 0x80100000;
constexpr uint32_t kDrinkStaffPage = 0x80200000;
constexpr uint32_t kDrinkChannelPage = 0x80300000;
constexpr uint32_t kDrinkTypePage = 0x80400000;
constexpr uint32_t kDrinkRecipePage = 0x80500000;
constexpr uint32_t kDrinkCartPage = 0x80600000;
constexpr uint32_t kDrinkBillPage = 0x80700000;
constexpr uint32_t kDrinkQuitBillPage = 0x80800000;
constexpr uint32_t kDrinkMemberPage = 0x80900000;
constexpr uint32_t kDrinkBillListPage = 0x80a00000;
constexpr uint32_t kDrinkSetMealPage = 0x80b00000;
constexpr uint32_t kDrinkOtherRoomPage = 0x80c00000;
constexpr uint32_t kOpenRoomPage = 0x75000000;
constexpr uint32_t kDrinkTypeExPage = 0x9e000001;
constexpr uint32_t kDrinkRecipesExPage = 0x9e000002;
constexpr uint32_t kDrinkSelectExPage = 0x9e000003;

// The partner's venue management
constexpr uint32_t kPartnerHostessPage = 0x9e000004;
constexpr uint32_t kDeviceCheckPage = 0x11100001;
constexpr uint32_t kWaiterPage = 0x11100002;

// Room services and offers
constexpr uint32_t kSurveyPage = 0x0f110002;
constexpr uint32_t kPhonePage = 0x7d100000;
constexpr uint32_t kWeatherPage = 0x72000000;
constexpr uint32_t kTaxiPage = 0x69000000;
constexpr uint32_t kDrivingPage = 0x71000000;
constexpr uint32_t kHotelPage = 0x74000000;
constexpr uint32_t kShowDetailPage = 0x7c000000;
constexpr uint32_t kOffersPage = 0x10700000;
constexpr uint32_t kHotelOffersPage = 0x73000000;
constexpr uint32_t kLotteryOffersPage = 0x77000000;
constexpr uint32_t kShowOffersPage = 0x7b000000;

// VIP
constexpr uint32_t kVipMainPage = 0x60000000;
constexpr uint32_t kVipSelectPage = 0x70000000;
constexpr uint32_t MODULE_CLIENTVIEW_VIPROOMGIRLVIEW = 0x61000000;

// Users
constexpr uint32_t kUserInfoPage = 0x7d000000;
constexpr uint32_t kUserRankingPage = 0x91000000;

// Activities
constexpr uint32_t kActivityPage = 0x7a000000;
constexpr uint32_t kActivitySongsPage = 0x68000000;
constexpr uint32_t kScorePage = 0x76000000;
constexpr uint32_t kScoreActivityPage = 0x76000001;
constexpr uint32_t kScoreRulesPage = 0x76000002;
constexpr uint32_t kScoreSwitchPage = 0x95000000;
constexpr uint32_t kLevelPage = 0x7d200001;
constexpr uint32_t kLevelInPlayPage = 0x7d200002;

// Medley, red packets, confession
constexpr uint32_t kMedleyPage = 0x9f000000;
constexpr uint32_t kRedPacketPage = 0x9f300000;
constexpr uint32_t MODULE_CLIENTVIEW_COURTSHIPCONFESS = 0x9f400000;
constexpr uint32_t MODULE_CONFESS_HOME = 0x9f400001;
constexpr uint32_t MODULE_CONFESS_RECORD = 0x9f400002;
constexpr uint32_t MODULE_CONFESS_PLAYING = 0x9f400003;

// Films
constexpr uint32_t kMovieHomePage = 0x94100000;
constexpr uint32_t kMovieFirstPage = 0x95100000;
constexpr uint32_t kMovieClassListPage = 0x96000000;
constexpr uint32_t kMovieTopicListPage = 0x97000000;
constexpr uint32_t kMovieDetailPage = 0x98000000;
constexpr uint32_t kLabelMoviePage = 0x0f110003;
constexpr uint32_t kMovieClassPage = 0x80000000;
constexpr uint32_t kOldFilmsPage = 0x20100000;

// TV relay, sport and camera
constexpr uint32_t kFilmsAndBroadcastsPage = 0x0f110000;
constexpr uint32_t kBroadcastPage = 0x0f110001;
constexpr uint32_t kLiveSharingPage = 0x7f000000;
constexpr uint32_t kLiveSportPage = 0x9c000000;
constexpr uint32_t kLiveSportListPage = 0x9d000000;   // with the match's pictures
constexpr uint32_t kLiveSportTablePage = 0x9e000000;  // with its odds

// Lottery
constexpr uint32_t kTimeLotteryPage = 0x78000000;
constexpr uint32_t kQuickThreePage = 0x93000000;
constexpr uint32_t kTwoColourBallPage = 0x94000000;

// Games
constexpr uint32_t MODULE_GAME_SONGS = 0x7e000002;
constexpr uint32_t MODULE_GAME_LEVEL = 0x7e000003;
constexpr uint32_t MODULE_GAME_TOOLS = 0x7e000004;
constexpr uint32_t kStarSlapPage = 0x9f100000;
constexpr uint32_t kStarSlapInPlayPage = 0x9f200000;
constexpr uint32_t kPianoPage = 0x99000000;
constexpr uint32_t kDrumsPage = 0x9a000000;
constexpr uint32_t kMusicMakerHomePage = 0x9b000000;

// ---- Pop-ups

constexpr uint32_t kTunePopUp = 0x0f0e0000;
constexpr uint32_t kLightPopUp = 0x0f0e0001;
constexpr uint32_t kLightScenesPopUp = 0x0f100011;
constexpr uint32_t MODULE_TOPMENU_DRINK_CALLTYPE = 0x0f0e0002;
constexpr uint32_t MODULE_TOPMENU_SELECTED = 0x0f010000;
constexpr uint32_t kSungSongsPopUp = 0x0f010001;
constexpr uint32_t kSelectedVideoPopUp = 0x0f010002;
constexpr uint32_t kMessageBoxPopUp = 0x0f190000;
constexpr uint32_t kUploadQuestionPopUp = 0x0f190003;
constexpr uint32_t kChangeSkinPopUp = 0x0f360005;
constexpr uint32_t MODULE_TOPMENU_AWOKE = 0x0f200000;
constexpr uint32_t MODULE_TOPMENU_AWOKETIMEOUT = 0x0f200001;  // time is up: only few room commands pass

// Keyboards
constexpr uint32_t kSpellSongsPopUp = 0x0f030000;
constexpr uint32_t kSpellDrinksPopUp = 0x0f030001;
constexpr uint32_t kHandwritingPopUp = 0x0f040000;
constexpr uint32_t kStrokePopUp = 0x0f050000;
constexpr uint32_t kWordCountPopUp = 0x0f060000;
constexpr uint32_t kLanguagePopUp = 0x0f080000;
constexpr uint32_t kKoreanPopUp = 0xf8e80001;
constexpr uint32_t kJapanesePopUp = 0xf8e80002;
constexpr uint32_t kSpellingPopUp = 0x0f090000;
constexpr uint32_t kWritingPopUp = 0x0f090001;
constexpr uint32_t kTaxiSpellPopUp = 0x0f230000;
constexpr uint32_t kMasterSpellPopUp = 0x0f270000;
constexpr uint32_t kSurveySpellPopUp = 0x0f360004;
constexpr uint32_t kVipSpellPopUp = 0x0f350006;
constexpr uint32_t MODULE_TOPMENU_SEARCH = 0x0f290001;

// Around a song
constexpr uint32_t kSongPreviewPopUp = 0x0f0a0000;
constexpr uint32_t kLyricsPreviewPopUp = 0x0f0b0000;
constexpr uint32_t kSingerInfoPopUp = 0x0f0f0000;
constexpr uint32_t kCloudSongsPopUp = 0x0f350000;
constexpr uint32_t kGuessYouLikePopUp = 0x0f350001;
constexpr uint32_t kFavouritesPopUp = 0x0f350002;
constexpr uint32_t kChooseSongsPopUp = 0x0f350003;
constexpr uint32_t kSongNamePopUp = 0x0f350005;
constexpr uint32_t kSongRankingPopUp = 0x0f400004;
constexpr uint32_t kActivityInfoPopUp = 0x0f300000;
constexpr uint32_t kActivityPrizePopUp = 0x0f310000;
constexpr uint32_t kActivityResultPopUp = 0x0f400005;

// The schemes of smart devices; the first two share their numbers with the lottery's payment
constexpr uint32_t kSchemeCityPopUp = 0x0f35000e;
constexpr uint32_t kSchemeRoomModelPopUp = 0x0f35000f;
constexpr uint32_t kSchemePopUp = 0x0f350010;
constexpr uint32_t kSchemeApplyPopUp = 0x0f350011;
constexpr uint32_t kSchemeDeletePopUp = 0x0f350012;
constexpr uint32_t kSchemeVenuesPopUp = 0x0f350013;

// Drinks. The staff login's variants say what follows it
constexpr uint32_t kStaffLoginPopUp = 0x0f130000;
constexpr uint32_t kLoginForPresentsPopUp = 0x0f130001;
constexpr uint32_t kLoginForDiscountPopUp = 0x0f130002;
constexpr uint32_t kLoginForOtherRoomsPopUp = 0x0f130003;
constexpr uint32_t kLoginForThemePopUp = 0x0f130004;
constexpr uint32_t kLoginForRoomPopUp = 0x0f130005;
constexpr uint32_t kLoginForVipPopUp = 0x0f130006;
constexpr uint32_t kLoginToOpenRoomPopUp = 0x0f130007;
constexpr uint32_t kLoginForBillsPopUp = 0x0f130008;
constexpr uint32_t kLoginForDevicesPopUp = 0x0f0e0101;
constexpr uint32_t kLoginForCallPopUp = 0x0f350006;
constexpr uint32_t kDrinkDigitPopUp = 0x0f140000;
constexpr uint32_t kDrinkNumberPopUp = 0x0f150000;
constexpr uint32_t kDrinkDiscountPopUp = 0x0f160000;
constexpr uint32_t kDrinkChangeDiscountPopUp = 0x0f170000;
constexpr uint32_t kTasteListPopUp = 0x0f180000;
constexpr uint32_t kCallTypeListPopUp = 0x0f180001;

// The partner's venue management
constexpr uint32_t kLoginForPartnerDrinksPopUp = 0x0f140001;
constexpr uint32_t kLoginForPartnerRoomPopUp = 0x0f140002;
constexpr uint32_t kLoginForPartnerCheckoutPopUp = 0x0f140003;
constexpr uint32_t kLoginForPartnerEarlyCheckoutPopUp = 0x0f140004;
constexpr uint32_t kLoginForPartnerBillPopUp = 0x0f140005;
constexpr uint32_t kLoginForPartnerFreeRoomPopUp = 0x0f140006;
constexpr uint32_t kLoginForPartnerGiftsPopUp = 0x0f140007;
constexpr uint32_t kLoginForPartnerOtherRoomsPopUp = 0x0f140008;
constexpr uint32_t kLoginForPartnerCallPopUp = 0x0f140009;
constexpr uint32_t kHostessComplaintPopUp = 0x0f370001;

// Payments
constexpr uint32_t kPayOpenRoomPopUp = 0x0f250000;
constexpr uint32_t kPayRoomAsMemberPopUp = 0x0f250001;
constexpr uint32_t kPayForDrinksPopUp = 0x0f250002;
constexpr uint32_t kPayDrinksAsMemberPopUp = 0x0f250003;
constexpr uint32_t kPayPerformancePopUp = 0x0f260000;
constexpr uint32_t kPayByAlipayPopUp = 0x0f260001;
constexpr uint32_t kPayByCardPopUp = 0x0f260002;
constexpr uint32_t kPayByWeChatPopUp = 0x0f260003;
constexpr uint32_t kDrinkQrPayPopUp = 0x0f36000c;
constexpr uint32_t kDrinkQrPayFailedPopUp = 0x0f36000d;
constexpr uint32_t kBillSharePopUp = 0x0f370002;

// Room services
constexpr uint32_t kRedPacketPopUp = 0x0f400000;
constexpr uint32_t kRedPacketPromptPopUp = 0x0f400001;
constexpr uint32_t kRelatedSharePopUp = 0x0f120001;
constexpr uint32_t kSoftwareDownloadPopUp = 0x0f120002;
constexpr uint32_t kSurveyConfirmPopUp = 0x0f350004;
constexpr uint32_t kTaxiMessagePopUp = 0x0f320000;
constexpr uint32_t kDrivingMessagePopUp = 0x0f330000;

// VIP
constexpr uint32_t kVipPopUp = 0x0f120000;
constexpr uint32_t MODULE_TOPMENU_VIPDETAIL = 0x0f600001;
constexpr uint32_t MODULE_TOPMENU_VIPBARGIRLREPORT = 0x0f600002;
constexpr uint32_t MODULE_TOPMENU_VIPROOMREPORT = 0x0f600003;
constexpr uint32_t kVipCancelWorkPopUp = 0x0f350007;

// Users
constexpr uint32_t kCommunityLoginPopUp = 0x0f210000;
constexpr uint32_t kCommunityUsersPopUp = 0x0f210001;
constexpr uint32_t kCommunitySignInPopUp = 0x0f210002;
constexpr uint32_t kCommunityRegisterPopUp = 0x0f210003;
constexpr uint32_t kCommunitySpellPopUp = 0x0f220000;
constexpr uint32_t kLibraryPadPopUp = 0x10600000;
constexpr uint32_t kFlashPopUp = 0x0f510000;
constexpr uint32_t kFlashedYouPopUp = 0x0f520000;
constexpr uint32_t kMessageCentrePopUp = 0x0f360000;
constexpr uint32_t kMessageTabs = 0x0fee0100;  // its variants: 1 all, 2 of users, 3 of the system

// Medley, confession, sharing
constexpr uint32_t kMedleyLandPopUp = 0x0f380000;
constexpr uint32_t MODULE_TOPMENU_CONFESSCANCELCONFIRM = 0x0f390000;
constexpr uint32_t kMusicSharePopUp = 0x0f280001;

// Films
constexpr uint32_t MODULE_TOPMENU_MOVIEPAY_QRCODE = 0x0f350009;
constexpr uint32_t MODULE_TOPMENU_MOVIEPREVIEW = 0x0f35000a;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAYMETHOD = 0x0f35000b;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAY_FILM = 0x0f35200b;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAY_SMROOM = 0x0f35500b;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAYRESULT = 0x0f35000c;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAY_PAID = 0x0f35000d;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAY_PLAYASK = 0x0f35100d;
constexpr uint32_t MODULE_TOPMENU_STAGEPICSCALE = 0x0f360007;
constexpr uint32_t MODULE_TOPMENU_MOVIEHINT = 0x0f360008;
constexpr uint32_t MODULE_TOPMENU_MOVIE_ADDED = 0x0f360009;
constexpr uint32_t MODULE_TOPMENU_MOVIE_PAYDONE = 0x0f36000a;
constexpr uint32_t kMovieNavigationPopUp = 0x0f36000b;

// Live sport
constexpr uint32_t kSportConfirmPopUp = 0x0f36000e;

// Lottery
constexpr uint32_t kLotteryPayPopUp = 0x0f35000e;
constexpr uint32_t kLotteryPayNextPopUp = 0x0f35000f;
constexpr uint32_t kLotteryCodePopUp = 0x0f360001;
constexpr uint32_t kLotteryAgreementPopUp = 0x0f360002;
constexpr uint32_t kLotterySwitchPopUp = 0x0f360006;

// Games
constexpr uint32_t kStarSlapPayPopUp = 0x0f360010;
constexpr uint32_t kStarSlapResultPopUp = 0x0f360020;
constexpr uint32_t kGameMessagePopUp = 0x0f370003;

}  // namespace ktv
