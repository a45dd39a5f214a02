/*
 * Puts questions to servers that may start later than the box, and applies the answers when they
 * come. A question reports either that it has no answer yet, so that it stays open, or that it is
 * settled; AskTalentShow and AskVideoServers may also hand back a function that applies the
 * answer. Some entries add a function that refreshes what the guests already see. The loading
 * calls the functions at the end in its own order, with AskNow for what the start needs and
 * AskMeanwhile for the rest.
 */
#include "app/late_servers.h"

#include <algorithm>
#include <optional>

#include "app/loading.h"
#include "app/skin_texts.h"
#include "device/box.h"
#include "device/command_line.h"
#include "ktv/cloud/advertisements.h"
#include "ktv/cloud/close_room_hint.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/cloud/service_info.h"
#include "ktv/cloud/talent_show.h"
#include "ktv/engine/engine.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ktv/net/start_questions.h"
#include "ktv/net/stream.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/video.h"
#include "ktv/score_state.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/playback_bar.h"
#include "ui/services/phone_codes/phone_codes.h"
#include "ui/services/recordings/pages.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// ---- The start waits for the first try

bool AskQueryServers() {
  if (!WebServerAnswers()) return false;
  IsAllServerValid();
  return true;
}

// Null means that there is no answer yet, kTaken that there is no talent show. Otherwise the
// returned function clears the flag, and ShowTalentShow knows by that 0 that there is one.
StartQuestion::Take AskTalentShow() {
  const std::optional<int> status = GetXuanxiuStatus();
  if (!status || (*status > 0 && !WebServerAnswers())) return nullptr;
  if (*status <= 0 || GetXuanxiuTvInfo(gHDMI) <= 0) return kTaken;
  return [] { SetMusicRecordFlag(0); };
}

void ShowTalentShow() {
  if (GetMusicRecordFlag() != 0) return;  // there is none
  MyKSongViewHstLoad();
  MyKSongViewBGLoad();
  RemakeTopMenu(kMusicShareMenu);
  // Guests who are on this view already get it switched to anew, now with its pictures loaded.
  if (gpCurClientView == &gClientView[CLIENTVIEW_MYKSONG]) SwitchView(CLIENTVIEW_MYKSONG);
  ShowLateSections();
}

bool AskAutomaticRecording() {
  const Status state = QueryStatus(Ask::kRecordServer, "GetAutoRecordState\r\n\r\n");
  // A negative answer counts as 0. Silence leaves the setting alone and the question open.
  if (state.answered) gnIsAutoRecord = std::max(state.value, 0);
  return state.answered;
}

bool LoadTvPictures() {
  if (!WebServerAnswers()) return false;
  GetKTVLOGOFromSkinpackage(0);
  GetMaxFileFromSkinpackage(0);
  return WebServerAnswers();  // one that went away meanwhile has not given all
}

// ---- The first page can do without these

bool AskAdCaptions() {
  constexpr int kCaptions = 4;
  // Only the main box needs the captions; for others the question is settled at once.
  return gBoxType != kMainBox || GetOnlineAdVideoList(kCaptions);
}

bool AskShortestRecording() {
  const auto seconds = Query<int32_t>(Ask::kInternet, "GetShortestRecordTime\r\n\r\n");
  // An answer without a record keeps the present value but still settles the question.
  if (!seconds.empty()) gnShortestRecordTime = seconds[0];
  return seconds.answered;
}

bool AskLotteryRight() {
  const Status right = QueryStatus(
      Ask::kCloudSongs, CommandText("GetStbLotteryCanUseService GameCode:%s Ip:%s\r\n\r\n", "208", m_szMyIP));
  if (right.answered) gnIsShiShiCaiHaveRight = std::max(right.value, 0);
  return right.answered;
}

bool AskFilmsHint() { return KRNewMovieGetCloseRoomHintInfo() >= 0; }

bool LoadApplications() {
  if (!WebServerAnswers()) return false;
  gnSoftwareCount = KRInitSoftwareQRCodeImageToDC(nullptr);
  gnVudiroZuvLocalID = KRGetSoftWareLocalIDbyName("移动悦唱屋");
  return WebServerAnswers();  // likewise
}

void ShowApplications() {
  // The page is set up again only if it is the one on show.
  if (ModuleOf(gpCurClientView) == kPhonePage) gpCurClientView->Initialize();
  ShowNewRoomCodes();
}

bool TellResolution() {
  // A gHDMI of 0 is reported as 480 lines, other values as they are.
  return QueryStatus(Ask::kBusiness, CommandText("GetRoomResolution RoomIP:%s Resolution:%d \r\n\r\n",
                                                 m_szMyIP, gHDMI == 0 ? 480 : gHDMI.load()))
      .answered;
}

// ---- The TV

bool IsQuiet() { return !hKtvVideo && !gKtvNetVideo.video && !WaitsForServers(); }

StartQuestion::Take AskVideoServers() {
  if (!IsQuiet()) return kTaken;
  if (!VideoServerAnswers(0)) return nullptr;
  return [] {
    // Something may have begun to play between the question and this call, and it must not be cut
    // off.
    if (IsQuiet()) KRKtvNext();
  };
}

}  // namespace

void AskWhichQueryServers() { AskNow({"query servers", Asks<AskQueryServers>}); }
void PrepareTalentShow() { AskNow({"talent show", AskTalentShow, ShowTalentShow}); }

void AskWhetherAllIsRecorded() {
  // The record server's address must have been read before; without one there is nobody to ask.
  if (gszRecordSvrIP[0]) AskNow({"automatic recording", Asks<AskAutomaticRecording>, RefreshPlaybackBar});
}

void SaveTvPictures() { AskNow({"TV's pictures", Asks<LoadTvPictures>}); }

void AskWhatCanWait() {
  AskMeanwhile({"advertisements' captions", Asks<AskAdCaptions>});
  AskMeanwhile({"shortest recording", Asks<AskShortestRecording>});
  AskMeanwhile({"lottery's right", Asks<AskLotteryRight>});
  AskMeanwhile({"lottery's clock", Asks<KRGetLotteryTimeOffset>});
  AskMeanwhile({"films' hint", Asks<AskFilmsHint>});
  AskMeanwhile({"phones' applications", Asks<LoadApplications>, ShowApplications});
  AskMeanwhile({"TV's lines", Asks<TellResolution>});
}

void PlayFirstVideo() {
  KRKtvNext();
  // Asked only if the first attempt started nothing, so that the video follows once its server
  // answers.
  if (gBoxType == kMainBox && IsQuiet()) AskMeanwhile({"video servers", AskVideoServers});
}

}  // namespace ktv
