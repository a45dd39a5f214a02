// The home page: the stars and the one-key button. The record page behind it: past confessions, a preview,
// and the code with which a phone sends one.

#include <optional>

#include "device/log.h"
#include "gfx3d/display.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/cloud/statistics.h"
#include "ktv/confession.h"
#include "ktv/engine/preview.h"
#include "ktv/live_camera.h"
#include "ktv/net/media_paths.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/second_video.h"
#include "ktv/room/room_state.h"
#include "ui/bars/panels.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/picture_store.h"
#include "ui/services/confession/pages.h"
#include "ui/services/confession/record_scroll.h"
#include "ui/services/confession/sources.h"
#include "ui/services/confession/stars.h"
#include "ui/songs/menus/preview.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/errand.h"
#include "ui/window/frame.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/way_back.h"
#include "widget/krdc.h"

namespace ktv {

namespace {

// kHint covers kCode with a margin of 15 pixels at the left and top and 16 at the right and
// bottom: 899 + 181 = 1080 against 914 + 150 = 1064.
constexpr KMRect kPreview = {110, 344, 420, 236}, kCode = {914, 349, 150, 150}, kHint = {899, 334, 181, 181};
constexpr int kRetryMs = 1000;
constexpr PictureWatcher kWatcher = {MODULE_CLIENTVIEW_COURTSHIPCONFESS};

// Empty until Initialize has loaded them, and again after Destroy. Draw and CheckVideos test for
// that; the record page is reached only with them set.
std::optional<ConfessSourceData> sources;
PastConfessions past;
Errand pastErrand, videosErrand;

void Log(const char* text) { KRDebugFunction(kConfessionLog, __LINE__, text); }
bool IsHome(const WindowRecord& view) { return view.dwTopID == MODULE_CONFESS_HOME; }

// Asked before a preview is started, uncovered or ended, so that a decoder busy with something
// else is left alone.
bool SecondDecoderIsTaken() { return LivePictureIsOn() || gKtvNetVideo.video; }

// ---- Data

void FetchPast(WindowRecord& view, int delayMs = 0) {
  // While the home page stands, an answer is just kept, as OpenRecordPage starts the scroll from
  // it. On the record page the scroll begins again with the new list. A failure leads to another
  // try, after kRetryMs, only while the home page stands.
  auto take = [&view](std::optional<PastConfessions> fetched) {
    if (fetched) {
      past = std::move(*fetched);
      if (IsHome(view)) return;
      StartRecordScroll(past.ConfessRecordList);
      RefreshFlatPage(view);
    } else if (IsHome(view)) {
      Log("UpdateCourtshipConfessQrDataThreadFun GET DATA again ...............\n");
      FetchPast(view, kRetryMs);
    }
  };
  pastErrand.Start("past confessions", AskPastConfessions, take, delayMs);
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  if (!IsHome(view)) return 1;
  // On failure neither the fetch nor the stars start, and sources stays empty, so the one-key
  // button ends in Refuse.
  sources = LoadConfessSources();
  if (!sources) {
    CallOnMessageThread([] { KRMessageBox("加载资源失败 !!", kFailure); }, view.dwModuleID);
    return 1;
  }
  FetchPast(view);
  StartStars(sources->StarPicNmList);
  return 1;
}

// ---- Drawing

Picture GroundAt(const std::string& path) {
  return PictureAt(path, {kPanelWidth, kPanelHeight}, kWatcher,
                   {.fit = Fitting::kOwnSize, .fetch = CourtshipConfessLoadImageFormDC})
      .picture;
}

// The video lies below the panel's picture.
void CutPreviewWindow(HDC from) {
  constexpr int kInside = 33;
  const PicDcInfo& mask = gConfess_Pic[kPreviewWindow];
  const auto [x, y, w, h] = kPreview;
  if (mask.hDC)
    KRBitBltEx(from, x, y, w, h, kInside, from, x, y, w, h, mask.hDC, 0, 0, mask.nWidth, mask.nHeight, 0,
               255);
}

void DrawCode(HDC to) {
  if (!gRoom.TakesOrders()) return LayScaled(to, kHint, PictureOf(kOpenRoomHint));
  if (past.QrUrl.empty()) return Log("confess ViewCourtshipConfessDraw QrUrl ============== NULL\n");
  // The text to encode stands where a picture's path would, and the fetch turns it into a code of
  // kCode's size.
  const PictureLook look = {
      .fetch = [](const std::string& text) { return QRCodePicture(text, kCode.w, kCode.h); }};
  if (DrawPicture(to, kCode, past.QrUrl, kWatcher, look) == PictureState::kMissing)
    Log("confess ViewCourtshipConfessDraw qr_url to DC  error !!!!!!\n");
}

void DrawRecordPage(HDC layer) {
  DrawRecordScroll(layer);
  LayAt(layer, 107, 341, PictureOf(kPreviewRing));
  LayScaled(layer, kPreview, PictureOf(kNoPreviewHint));
  DrawCode(layer);
  if (!gnIsMoviePreview || SecondDecoderIsTaken()) return;
  // The cut comes after the hint, which would otherwise fill the opening again. The background DC
  // gets the same opening.
  CutPreviewWindow(layer);
  CutPreviewWindow(ghScrMemBackgroundDC);
  BackgroundChanged();
}

int Draw(WindowRecord& view, int) {
  ShowOnly(view, {COURTSHIPCONFESS_RETURN, IsHome(view) ? COURTSHIPCONFESS_ONEKEY : 0});
  const HDC layer = BeginFlatPage(view);
  if (!sources) return 1;
  // Both grounds are asked for on either page, so the record page's picture is requested before
  // the guest gets there. While a ground is not there, the saved background takes its place.
  const Picture home = GroundAt(sources->BgPic1), record = GroundAt(sources->BgPic2);
  const Picture& ground = IsHome(view) ? home : record;
  ground ? LayBackground(ground.get()) : LaySavedBackground();
  if (!IsHome(view)) DrawRecordPage(layer);
  return 1;
}

// The bars lie over the stars.
void DrawHomeFrame(WindowRecord& view) {
  FlatPageIdlePro(view, 0);
  PutStars();
  for (int piece : {148, 149, 147, 150}) GFX3D_Object_Draw3D(gh3DObject[piece]);
}

void IdlePro(WindowRecord& view, int repaint) {
  // The record page is flat. The home page is composed of the flat layer, stars and bars, so
  // FlatPageIdlePro gets 0 for the repaint, and the display follows once all of them are drawn.
  if (!IsHome(view)) return FlatPageIdlePro(view, repaint);
  FrameLock frame;
  DrawHomeFrame(view);
  if (repaint) GFX3D_GetDisplay();
}

void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  // MotionsStandStill reads this, so the record scroll waits while a button is held and goes on
  // after its release.
  if (button) nDownToStop = button->wState == kPressed;
  if (!IsHome(view)) return ShowFlatPage(view, button, code);
  if (gpCurTopMenu) return;  // a 3-D frame would hide it
  if (button) BeginFlatPage(view);
  FrameLock frame;
  DrawHomeFrame(view);
  ShowListFrame();
}

// ---- Commands

void Refuse() { KRMessageBox("加载资源失败!!!", kFailure); }

// Both pages live in one view, so a change of page is a new dwTopID and a repaint, without Destroy
// or Initialize.
void GoTo(WindowRecord& view, uint32_t page) {
  view.dwTopID = page;
  gnConfessChoosesVideo = page == MODULE_CONFESS_RECORD;
  PublishOpenWindows();
  RefreshFlatPage(view);
}

// CheckVideos has stopped the stars, so they start again if the page cannot change. sources is
// still set here, because Destroy drops the errand before it empties them.
void OpenRecordPage(WindowRecord& view) {
  // The servers may have been late.
  if (StaysOpen(gpCurTopMenu, kOtherPage) || DeviceHasScreen()) return StartStars(sources->StarPicNmList);
  CloseTopMenu();
  const bool previews = !SecondDecoderIsTaken();
  StartRecordScroll(past.ConfessRecordList);
  GoTo(view, MODULE_CONFESS_RECORD);
  if (!previews) return;
  if (!sources->PreVideoNmList.empty()) {
    const std::string url = ServerAddress(kDiskPath, sources->PreVideoNmList.front());
    DebugLog(kConfessionLog, __LINE__, "confess BtnHandleUp confess szPreVideoPath ==== %s\n", url.c_str());
    gnIsMoviePreview = 1;
    MoviePreview(1, url.c_str());
    // CheckSecondVideo has the last word: at 0 the repaint leaves the hint in place, otherwise it
    // cuts the opening for the video.
    gnIsMoviePreview = CheckSecondVideo();
    RefreshFlatPage(view);
  }
  SaveOperateButtonData(1, 1, 1, 0, "A100000057");
}

void CloseRecordPage() {
  StopRecordScroll();
  if (!SecondDecoderIsTaken()) MoviePreview(0, "");
  gnIsMoviePreview = gnConfessChoosesVideo = 0;
}

void CheckVideos(WindowRecord& view) {
  Log("confess BtnHandleUp one key confess ..............\n");
  StopStars();
  if (!sources) return Refuse();
  // The errand works on its own copy, since Destroy may empty sources while the servers are still
  // being asked.
  videosErrand.Start(
      "confession videos", [asked = *sources] { return HasAllVideos(asked); },
      [&view](bool areThere) { areThere ? OpenRecordPage(view) : Refuse(); });
}

void GoBack(WindowRecord& view) {
  Log("confess BtnHandleUp confess return ..............\n");
  if (IsHome(view)) return LeavePage();
  CloseRecordPage();
  GoTo(view, MODULE_CONFESS_HOME);
  StartStars(sources->StarPicNmList);
}

int RunCommand(WindowRecord& view, uint32_t command) {
  if (command == COURTSHIPCONFESS_ONEKEY) CheckVideos(view);
  if (command == COURTSHIPCONFESS_RETURN) GoBack(view);
  return 1;
}

// The page that stands decides what has to be stopped. Both errands must be dropped, as their
// callbacks hold the view by reference. nDownToStop is cleared in case the page closes with a
// button still held.
void Destroy(WindowRecord& view) {
  IsHome(view) ? StopStars() : CloseRecordPage();
  pastErrand.Drop();
  videosErrand.Drop();
  sources.reset();
  past = {};
  nDownToStop = 0;
}

}  // namespace

WindowSlots InvitationSlots() {
  return {.Destroy = Destroy,
          .Initialize = Initialize,
          .HandleLBtnUp = RunCommand,
          .Draw = Draw,
          .Show = Show,
          .IdlePro = IdlePro};
}

}  // namespace ktv
