#include "app/idle_screen.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "app/pen_input.h"
#include "app/room/confession_commands.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/log.h"
#include "device/settings.h"
#include "device/worker.h"
#include "gfx3d/display.h"
#include "ktv/cloud/statistics.h"
#include "ktv/confession.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/message_codes.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ktv/net/start_questions.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"
#include "osd/info_bar.h"
#include "ui/bars/panels.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/services/survey/survey.h"
#include "ui/skin/lock_screen.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "ui/window/small_window.h"
#include "widget/image.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/idle_screen";
constexpr int kPassMs = 100, kPresentMs = 20, kIdleSeconds = 60;

int Now() { return int(MonotonicMs() / 1000); }
int IdleSeconds() { return std::max(Now() - gdwTCount, 0); }
void NoteActivity() { gdwTCount = nPaPaPaStartTime = Now(); }

// ---- The venue's pictures, one after the other. Only the idle thread and the start before it use them.

constexpr int kRedPacket = -1;  // comes before picture 0, when the venue has one
int nextPicture = kRedPacket;
int pictureSeconds = 4;
PicturePtr picture;
bool isRedPacket = false;

std::string PictureAddress(int n) {
  const std::string server = gKtvsvrip.Get();
  if (n == kRedPacket) return CommandText("http://%s/redpacket/%s", server.c_str(), "RedPacket.png");
  return CommandText(gbUsePic ? "http://%s/image_pic/%d.bmp" : "http://%s/looppics/picfile/%d.bmp",
                     server.c_str(), n);
}

// Never with gDCMutex held: the web server may be slow.
bool LoadFirstPic() {
  picture.reset();
  if (!gbUsePic && gnIsDrawPic < 1) return false;
  constexpr int kTries = 3;  // behind the last one: the red packet, which a venue may lack, and the first one
  for (int tries = 0; tries < kTries && !picture; ++tries) {
    const int n = nextPicture;
    PicturePtr loaded(KRImageCreate());
    const bool found =
        KRImageLoadSyncCreateMD5(loaded.get(), PictureAddress(n).c_str(), gnIsDrawPic) && loaded->mBitmap;
    if (found) picture = std::move(loaded);
    isRedPacket = n == kRedPacket;
    nextPicture =
        found || n == kRedPacket ? n + 1 : kRedPacket;  // after the last one the series begins again
  }
  return picture != nullptr;
}

void LayRedPacketCircle() {
  constexpr int kX = 803, kY = 299;
  if (const HDC circle = gRedPacketCircle[0].hDC) LayAt(ghScrMemDC1, kX, kY, circle);
}

void ShowPic() {
  gbPicIsShow = 1;
  ResetInfoBarPause();
  if (!picture) return;
  const int width = picture->mWidth >= kPanelWidth - 1 ? kPanelWidth : picture->mWidth;
  const int height = picture->mHeight >= kPanelHeight - 1 ? kPanelHeight : picture->mHeight;
  ClearArea(ghScrMemDC1, {0, 0, kPanelWidth, kPanelHeight}, 0xFF000000);
  KRFillBoxWithPng(ghScrMemDC1, (kPanelWidth - width) / 2, (kPanelHeight - height) / 2, width, height,
                   picture.get());
  if (isRedPacket) LayRedPacketCircle();
  CopyArea(ghDC, ghScrMemDC1, {0, 0, kPanelWidth, kPanelHeight});
  SleepMs(kPresentMs);
  Set2DIsDisplay();
  if (gnIsDrawPic > 0 && picture->szMD5[0]) SaveShowPicData(1, picture->szMD5);
  picture.reset();
}

// ---- A closed room

// Asks the servers, which may take seconds: never with gDCMutex held.
RoomAnswer AskRoom() {
  AskWhetherRoomIsAlwaysOpen();
  return gRoom.IsAlwaysOpen() ? RoomAnswer::kOpen : AskWhetherRoomIsOpen(RoomAnswer::kSilent);
}

void LockRoom(const PicturePtr& lock) {
  CloseTopMenu();
  FirstPageHold hold;
  if (lock) ShowLockPicture(*lock);
}

// ---- The steps of a pass

enum class Next { kGoOn, kRest };

// Asked again once the windows are ours: the alarm may have come while we waited.
bool IsAlarm() { return gFireStatus || gbKTVError; }
Next StandStill() { return IsAlarm() ? Next::kRest : Next::kGoOn; }

Next FollowConfession() {
  if (!GetConfessingFlag() && !(GetConfessNowFlag() && OfferConfession())) return Next::kGoOn;
  NoteActivity();
  return Next::kRest;
}

Next OpenSurvey() {
  constexpr int kQuietSeconds = 5;
  if (!gnNeedShowCustSurvey || gBoxType != kMainBox || (IdleSeconds() <= kQuietSeconds && !gbIsFullScreen))
    return Next::kGoOn;
  LockGuard windows(gDCMutex);
  if (IsAlarm() || DeviceHasScreen() || !gnNeedShowCustSurvey) return Next::kRest;
  const bool guestReads = StaysOpen(gpCurSecondaryTopMenu, kOtherPage);
  if (!guestReads) CloseSecondaryTopMenu();
  const bool guestPays = guestReads || StaysOpen(gpCurTopMenu, kOtherPage);
  if (!guestPays) CloseTopMenu();
  if (guestPays || IsStarSlapGame(gpCurClientView)) {
    NoteActivity();
    return Next::kRest;
  }
  if (IsFullScreenVideo()) SwitchVideo();
  gnNeedShowCustSurvey = 0;
  if (gnIsLockScreen) return Next::kRest;
  gpPreClientView = gpCurClientView;
  SwitchView(kSurveyView);
  return Next::kRest;
}

Next KeepPaused() {
  if (!gRoom.RestsPaused() || gBoxType != kMainBox) return Next::kGoOn;
  NoteActivity();
  return Next::kRest;
}

// The pictures change until the business server says that the room is open.
Next TurnLockPicture() {
  if (!gnIsLockScreen) return Next::kGoOn;
  if (IdleSeconds() <= gnLockPicShowTime || IsLockMarkShown()) return Next::kRest;
  const RoomAnswer room = AskRoom();
  const PicturePtr next = room == RoomAnswer::kOpen ? nullptr : GetLockScreenBmp();
  LockGuard windows(gDCMutex);
  if (IsAlarm()) return Next::kRest;
  NoteActivity();
  if (!gnIsLockScreen || gRoom.IsCleaned()) return Next::kRest;  // a room command was quicker
  if (room == RoomAnswer::kOpen || gRoom.IsUnknown()) OpenOrClose(room);
  if (next) ShowLockPicture(*next);
  return Next::kRest;
}

// On a client box nothing else happens.
Next WatchRoom() {
  const bool isClient = gBoxType == kClientBox;
  const int patience = isClient ? int(gnLockPicShowTime) : kIdleSeconds;
  if (IdleSeconds() <= patience) return isClient ? Next::kRest : Next::kGoOn;
  const bool wasOpen = gRoom.TakesOrders();
  RoomAnswer room = gnVerIsTamsel || !wasOpen ? AskRoom() : RoomAnswer::kSilent;
  if (room == RoomAnswer::kSilent && !wasOpen) room = RoomAnswer::kClosed;
  const PicturePtr lock = room == RoomAnswer::kClosed && !wasOpen ? GetLockScreenBmp() : nullptr;
  LockGuard windows(gDCMutex);
  // A room command or a guest was quicker than the server.
  if (IsAlarm() || gRoom.TakesOrders() != wasOpen || gRoom.IsCleaned() || IdleSeconds() <= patience)
    return Next::kRest;
  const bool changes = room != RoomAnswer::kSilent && (room == RoomAnswer::kOpen) != wasOpen;
  if (changes) OpenOrClose(room);
  if (room == RoomAnswer::kClosed && !changes) LockRoom(lock);
  if (!isClient && !changes && room != RoomAnswer::kClosed) return Next::kGoOn;
  NoteActivity();
  return Next::kRest;
}

void StartVideo() {
  SleepMs(kPresentMs);
  Set2DIsDisplay();
  PauseThreadLock();
  PlacePageVideo(false);
  SetSmallWindowToFullScreen(1);
}

void StartPictures() {
  if (gpCurClientView) gpCurClientView->IdlePro(1);
  GFX3D_MakeCurrent_NO();
  PauseThreadLock();
  gnDouble = kFullScreenVideo;
  gdwTCount = Now();
  ShowPic();
}

// A series that has no picture now is tried again when the attract screen comes next.
void FetchPicture() {
  if (!picture && !LoadFirstPic()) gnIsDrawPic = 0;
}

Next TurnAttractPicture() {
  if (!IsFullScreenVideo()) return Next::kGoOn;
  if (gbIsFullScreen) {
    NoteActivity();
    return Next::kRest;
  }
  if (IdleSeconds() <= pictureSeconds) return Next::kRest;
  FetchPicture();
  LockGuard windows(gDCMutex);
  if (IsAlarm()) return Next::kRest;
  if (!IsFullScreenVideo()) return Next::kRest;  // touched just now
  NoteActivity();
  CloseTopMenu();
  picture ? ShowPic() : StartVideo();
  return Next::kRest;
}

bool IsScreenInUse() {
  const uint32_t page = ModuleOf(gpCurClientView);
  const bool showsCode = gpCurSecondaryTopMenu && strncmp(gpCurSecondaryTopMenu->czNavigation, kAppCodeText,
                                                          strlen(kAppCodeText)) == 0;
  return DeviceHasScreen() || page == kSurveyPage || showsCode || StarSlapIsPlayed() ||
         (page == MODULE_CLIENTVIEW_COURTSHIPCONFESS && TopOf(gpCurClientView) == MODULE_CONFESS_RECORD) ||
         StaysOpen(gpCurTopMenu, kAttractScreen);
}

Next StartAttractScreen() {
  if (IdleSeconds() <= kIdleSeconds || !gnScreenTouchEnable) return Next::kGoOn;
  FetchPicture();
  const bool isGameTime = picture && IsTimeForStarSlap();
  LockGuard windows(gDCMutex);
  if (IsAlarm()) return Next::kRest;
  if (IdleSeconds() <= kIdleSeconds || gnIsLockScreen) return Next::kRest;
  if (!gnStaffTime) gnStaffTime = Now();
  if (IsScreenInUse()) {
    NoteActivity();
    return Next::kRest;
  }
  CloseTopMenu();
  if (gpGreetingTopPanel) gpGreetingTopPanel->Destroy();
  if (isGameTime && StartStarSlapByItself()) {
    NoteActivity();
  } else if (picture) {
    StartPictures();
  } else if (!PaPaPaGameIsShowGameView()) {  // the video would cover the prize
    StartVideo();
  }
  return Next::kRest;
}

Next OfferRedPackets() {
  constexpr int kPromptPicture = 182;
  if (nRedPacketTime <= 0 || IdleSeconds() <= nRedPacketTime) return Next::kGoOn;
  LockGuard windows(gDCMutex);
  if (IsAlarm()) return Next::kRest;
  if (gpCurTopMenu || gnIsLockScreen || IsScreenInUse() || ModuleOf(gpCurClientView) == kStarSlapPage)
    return Next::kRest;
  if (gpPngPic[kPromptPicture] && !gnSoundEffect) {
    OpenTopMenu(kPhoneAppendMenu,
                {.top = kRedPacketPromptPopUp, .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole)});
  }
  return Next::kGoOn;
}

Next LetBarMove() {
  if (IsFullScreenVideo() || gbPreviewIsMove) return Next::kGoOn;
  if (TryLockGuard windows(gDCMutex); windows) gBottomPanel.IdlePro();
  return Next::kGoOn;
}

constexpr Next (*kSteps[])() = {StandStill,      FollowConfession,   OpenSurvey, KeepPaused,
                                TurnLockPicture, TurnAttractPicture, WatchRoom,  StartAttractScreen,
                                OfferRedPackets, LetBarMove};

}  // namespace

void AskForSurvey(intptr_t, intptr_t) {
  if (InThisViewsDoNothingBreakNow(1) || DeviceHasScreen() || ModuleOf(gpCurClientView) == kSurveyPage)
    return;
  if (LoadSurveySkin()) gnNeedShowCustSurvey = 1;
}

void GetPicData() {
  char value[16] = {};
  gbUsePic = KRGetConfigInfo("showpicture", value, nullptr, 15) && atoi(value) == 1;
  if (!LoadFirstPic() && WebServerAnswers()) gbUsePic = 0;  // the venue has none
  if (KRGetConfigInfo("showtime", value, nullptr, 15)) pictureSeconds = std::max(atoi(value) - 1, 4);
}

void ShowVGAPic() {
  NoteActivity();
  UpdataPaPaPaGameJumpTime();
  StartJob("idle screen", [](Worker& self) {
    while (self.Wait(kPassMs)) {
      for (auto* step : kSteps) {
        if (step() == Next::kRest) break;
      }
    }
  });
}

}  // namespace ktv
