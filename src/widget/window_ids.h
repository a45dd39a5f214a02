// The ids of pages and pop-ups, and of their variants, that several folders name: what dwModuleID and dwTopID
// hold. Those of a service's own windows stand in its header. Commands of buttons are another set of numbers,
// though some look the same.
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

// Drinks
constexpr uint32_t kDrinkMainPage = 0x80100000;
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

// Room services and offers
constexpr uint32_t kSurveyPage = 0x0f110002;
constexpr uint32_t kPhonePage = 0x7d100000;
constexpr uint32_t kWeatherPage = 0x72000000;
constexpr uint32_t kTaxiPage = 0x69000000;
constexpr uint32_t kDrivingPage = 0x71000000;
constexpr uint32_t kOffersPage = 0x10700000;
constexpr uint32_t kHotelOffersPage = 0x73000000;
constexpr uint32_t kLotteryOffersPage = 0x77000000;
constexpr uint32_t kShowOffersPage = 0x7b000000;

// VIP
constexpr uint32_t MODULE_CLIENTVIEW_VIPROOMGIRLVIEW = 0x61000000;

// Users
constexpr uint32_t kUserInfoPage = 0x7d000000;
constexpr uint32_t kUserRankingPage = 0x91000000;

// Activities
constexpr uint32_t kActivityPage = 0x7a000000;
constexpr uint32_t kActivitySongsPage = 0x68000000;
constexpr uint32_t kScoreActivityPage = 0x76000001;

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
constexpr uint32_t kOldFilmsPage = 0x20100000;

// TV relay, sport and camera
constexpr uint32_t kFilmsAndBroadcastsPage = 0x0f110000;
constexpr uint32_t kBroadcastPage = 0x0f110001;
constexpr uint32_t kLiveSharingPage = 0x7f000000;
constexpr uint32_t kLiveSportListPage = 0x9d000000;  // with the match's pictures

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

// Drinks. The staff login's variants say what follows it
constexpr uint32_t kStaffLoginPopUp = 0x0f130000;
constexpr uint32_t kLoginForThemePopUp = 0x0f130004;
constexpr uint32_t kLoginForRoomPopUp = 0x0f130005;
constexpr uint32_t kLoginForVipPopUp = 0x0f130006;
constexpr uint32_t kLoginForDevicesPopUp = 0x0f0e0101;
constexpr uint32_t kLoginForCallPopUp = 0x0f350006;

// The partner's venue management
constexpr uint32_t kLoginForPartnerDrinksPopUp = 0x0f140001;
constexpr uint32_t kLoginForPartnerCallPopUp = 0x0f140009;

// Payments
constexpr uint32_t kPayOpenRoomPopUp = 0x0f250000;
constexpr uint32_t kPayForDrinksPopUp = 0x0f250002;
constexpr uint32_t kPayByAlipayPopUp = 0x0f260001;
constexpr uint32_t kPayByWeChatPopUp = 0x0f260003;
constexpr uint32_t kDrinkQrPayPopUp = 0x0f36000c;
constexpr uint32_t kBillSharePopUp = 0x0f370002;

// Room services
constexpr uint32_t kRedPacketPopUp = 0x0f400000;
constexpr uint32_t kRedPacketPromptPopUp = 0x0f400001;
constexpr uint32_t kTaxiMessagePopUp = 0x0f320000;
constexpr uint32_t kDrivingMessagePopUp = 0x0f330000;

// VIP
constexpr uint32_t kVipPopUp = 0x0f120000;

// Users
constexpr uint32_t kCommunitySpellPopUp = 0x0f220000;
constexpr uint32_t kMessageCentrePopUp = 0x0f360000;

// Medley, confession, sharing
constexpr uint32_t kMedleyLandPopUp = 0x0f380000;

// Films
constexpr uint32_t MODULE_TOPMENU_MOVIEPAY_QRCODE = 0x0f350009;
constexpr uint32_t MODULE_TOPMENU_MOVIEPREVIEW = 0x0f35000a;
constexpr uint32_t MODULE_TOPMENU_STAGEPICSCALE = 0x0f360007;

// Lottery
constexpr uint32_t kLotteryPayPopUp = 0x0f35000e;
constexpr uint32_t kLotteryPayNextPopUp = 0x0f35000f;
constexpr uint32_t kLotteryCodePopUp = 0x0f360001;

// Games
constexpr uint32_t kStarSlapPayPopUp = 0x0f360010;
constexpr uint32_t kStarSlapResultPopUp = 0x0f360020;
constexpr uint32_t kGameMessagePopUp = 0x0f370003;

}  // namespace ktv
