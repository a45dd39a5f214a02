// "表白中" and a cancel button, while the TV shows a confession's two videos; and the question whether to end
// it.

#include <utility>

#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/statistics.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/net/media_paths.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"
#include "osd/phones/phone_overlays.h"
#include "ui/bars/panels.h"
#include "ui/bars/playback_bar.h"
#include "ui/lists/flat_page.h"
#include "ui/services/boards/light_board.h"
#include "ui/services/confession/confession.h"
#include "ui/services/confession/pages.h"
#include "ui/services/confession/sources.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/errand.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"

namespace ktv {

namespace {

constexpr int kVolume = 60, kOpenRoomLight = 0, kClosedRoomLight = 1, kVolumeNotice = 13, kEndNotice = 1006;
enum Choice : uint32_t {
  CONFESSCANCEL_END = 0x231,
  CONFESSCANCEL_CONTINUE = 0x232,
  CONFESSCANCEL_CLOSE = 0x241
};

// The page's own confession. The next one may be waiting in its place already.
std::shared_ptr<const ConfessRecord> shown;
Errand pathsErrand;

void Log(const char* text) { KRDebugFunction(kConfessionLog, __LINE__, text); }
void Count(const char* button) { SaveOperateButtonData(1, 1, 1, 0, button); }

// ---- The room

bool isDark = false;

void CourtshipConfessSetLightEffect() {
  Log("confess CourtshipConfessSetLightEffect ......\n");
  isDark = true;
  set_leds(gnServiceLightControl[kClosedRoomLight]);
}

bool SongBringsLight() {
  return gnAutoLight && isAutoLightSelected && (NowPlays(VIDEO_SONG) || SelectedIsHaveSong());
}

// The scene that was chosen, else the light of an open room. A room that closes or is cleaned has its own
// already.
void CourtshipConfessRecoverLightEffect() {
  if (!std::exchange(isDark, false) || !gRoom.TakesOrders() || SongBringsLight()) return;
  Log("confess CourtshipConfessRecoverLightEffect ......\n");
  if (giLightEffectFlags == 0) return set_leds(gnServiceLightControl[kOpenRoomLight]);
  TopmenuLightEffectHandleLBtnUp(gTopMenu[kLightBoard], kFirstLightKey + uint32_t(giLightEffectFlags));
}

// Its videos are louder than songs.
int songVolume = kVolume;

void RaiseVolume() { songVolume = info.CurrentVolume.exchange(kVolume); }

// The guests may have changed it meanwhile.
void LowerVolume() {
  const int before = std::exchange(songVolume, kVolume);
  if (info.CurrentVolume != kVolume || before == kVolume) return;
  info.CurrentVolume = before;
  STBSendInfo(kVolumeNotice, 0);
}

// Null: the venue has no videos.
std::shared_ptr<const ConfessRecord> WithVideoPaths(const ConfessRecord& confession) {
  const auto tasks = KRGetCourtshipConfessResourcespath();
  if (tasks.empty()) return nullptr;
  const auto found = std::make_shared<ConfessRecord>(confession);
  gbk::Copy(found->firstVideoPath,
            CourtshipConfessGetVideoPathByTaskname(found->firstVideo, tasks.records()));
  gbk::Copy(found->secondVideoPath,
            CourtshipConfessGetVideoPathByTaskname(found->secondVideo, tasks.records()));
  return found;
}

void PlayFirstVideo(std::shared_ptr<const ConfessRecord> found) {
  if (shown != ConfessingData()) return;  // the next one takes the page
  if (!found) return Log("confess Get VideoPath error !!\n");
  SetConfessingData(shown = std::move(found));
  if (!shown->firstVideo[0] || !shown->firstVideoPath[0])
    return Log("Confess first video play failure !! path error !! ....\n");
  if (gKtv.mEmergency) return;  // the lights stay on
  const std::string url = ServerAddress(kDiskPath, shown->firstVideoPath);
  DebugLog(kConfessionLog, __LINE__, "Confess first VideoPath =========== %s\n", url.c_str());
  RaiseVolume();
  if (GetMuteStatus()) PressPlaybackBar(BOTTOMPANEL_MUTED);
  CourtshipConfessSetLightEffect();
  const bool plays = KRKTVPlayConfessVideo(url.c_str(), shown->addressee, SONGPLAY_CONFESS);
  STBSendInfo(kVolumeNotice, 0);
  SetConfessSecVideoFlag(plays ? SONGPLAY_CONFESS2 : 0);
  if (!plays) return Log("Confess first video play failure ....\n");
  SetConfessingFlag(1);  // a song that ended meanwhile has cleared it
  Log("Confess first video play sucess ....\n");
  KRInitConfessOSDNode();
  KRUpDateConfessOSDNode();
}

// A song that has begun since, or that was never interrupted, plays on.
void GiveBackQueue() {
  if (ConfessionPlays() || (NowPlays(VIDEO_NONE) && !hKtvVideo)) KRKtvNext();
}

// ---- The page

// The TV, the sound and the lights are the main box's. While the server is asked, the guest may cancel, and
// an alarm may come.
int Initialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  UpdateLeftTopSurface("");  // it still names the page that has gone
  shown = ConfessingData();
  if (gBoxType != kMainBox) return 1;
  if (shown)
    pathsErrand.Start(
        "confession paths", [asked = shown] { return WithVideoPaths(*asked); }, PlayFirstVideo);
  else
    Log("Confess first video play failure !! pConfessingData == NULL !! ....\n");
  return 1;
}

void Destroy(WindowRecord&) {
  pathsErrand.Drop();
  if (std::exchange(shown, nullptr) != ConfessingData()) return;
  SetConfessingFlag(0);
  SetConfessSecVideoFlag(0);
  SetConfessingData(nullptr);
  KRDeleteConfessOSDNode();
  if (gBoxType != kMainBox) return;
  CourtshipConfessRecoverLightEffect();  // before the next song, which may bring its own
  LowerVolume();
  GiveBackQueue();
  STBSendInfo(kEndNotice, 0);
}

int Draw(WindowRecord& view, int) {
  ShowOnly(view, {COURTSHIPCONFESS_CANCEL});
  const HDC layer = BeginFlatPage(view);
  if (!shown) return 1;
  Canvas(layer).Write(560, 288, "表白中", {LanguageFont(1), 36});
  LayAt(layer, 685, 280, PictureOf(kConfessingPicture));
  return 1;
}

int AskWhetherToEnd(WindowRecord&, uint32_t command) {
  if (command != COURTSHIPCONFESS_CANCEL) return 1;
  Log("confess BtnHandleUp confess cancel ..............\n");
  OpenTopMenu(kConfessionCancelMenu, {.show = kShowAgain});
  Count("A100000058");
  return 1;
}

// ---- The question

int DrawQuestion(WindowRecord& menu, int) {
  ShowAllButtons(menu);
  Canvas(BeginPopUp(menu)).Write(556, 327, "是否确定结束表白?", {LanguageFont(1), 20});
  return 1;
}

void End() {
  Log("confess Topmenu confess 取消表白视频播放 ................\n");
  LeaveConfession();
  Count("A100000059");
  if (gBoxType != kMainBox) STBSendInfo(kEndNotice, 0);
}

int TakeChoice(WindowRecord& menu, uint32_t command) {
  switch (command & 0xfff) {
    case CONFESSCANCEL_END:
      End();
      break;
    case CONFESSCANCEL_CONTINUE:
      Log("confess Topmenu confess 继续表白视频播放................\n");
      Count("A100000060");
      [[fallthrough]];
    case CONFESSCANCEL_CLOSE:
      ClosePopUp(menu);
  }
  return 1;
}

}  // namespace

WindowSlots PlayingSlots() {
  return {.Destroy = Destroy, .Initialize = Initialize, .HandleLBtnUp = AskWhetherToEnd, .Draw = Draw};
}

void TopMenuConfessCancelConfirmCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = {300, 177, 972, 549},
              .shadows = {82, 90, 90, 82},
              .badSkin = "confess TopMenuConfessCancelConfirmCreate parse FAILED ......"},
             {.HandleLBtnUp = TakeChoice, .Draw = DrawQuestion});
}

std::shared_ptr<ConfessRecord> ReadConfession(JsonValue message) {
  const auto record = std::make_shared<ConfessRecord>();
  gbk::Copy(record->name, message["Nm"].Text());
  record->sex = message["Sex"].Int();
  gbk::Copy(record->addressee, message["ObjNm"].Text());
  gbk::Copy(record->time, message["nTime"].Text());
  gbk::Copy(record->packageName, message["PkgNm"].Text());
  gbk::Copy(record->firstVideo, message["VideoFirNm"].Text());
  gbk::Copy(record->secondVideo, message["VideoSecNm"].Text());
  if (!CourtshipConfessShowNameTimeDatajson(record->firstVideo, record->VideoFirStartTime,
                                            record->VideoFirEndTime))
    Log("wnd_proc confess CourtshipConfessShowNameTimeDatajson error !!!\n");
  return record;
}

bool ShowsPlayingConfession() { return TopOf(gpCurClientView) == MODULE_CONFESS_PLAYING; }

void LeaveConfession() {
  SwitchView(kMainView);
  RefreshPanel(gLeftTopPanel);
}

}  // namespace ktv
