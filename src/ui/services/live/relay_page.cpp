// The venue's films or its TV channels, five on a page, beside a small screen that previews the chosen one.

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string>
#include <utility>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/preview.h"
#include "ktv/live_camera.h"
#include "ktv/play_state.h"
#include "ktv/player/network_video.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/second_video.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/playlist.h"
#include "ktv/score_state.h"
#include "ui/bars/panels.h"
#include "ui/bars/playback_bar.h"
#include "ui/lists/flat_page.h"
#include "ui/services/live/camera.h"
#include "ui/services/live/channels.h"
#include "ui/services/live/live.h"
#include "ui/services/live/telling.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/touches.h"
#include "ui/window/way_back.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

struct MovieRecord76 {
  uint32_t mediaId;
  uint8_t kind, group;
  char name[38], performer[32];
};
static_assert(sizeof(MovieRecord76) == 76);

// Bits 12 to 19 of a button's id. A row has its number, from 1, in the lowest four.
enum ButtonClass : uint32_t {
  kRow = 0x2000,
  kAddFilm = 0x3000,
  kHome = 0x4000,
  kReturn = 0x6000,
  kVolume = 0x9000,
  kRelay = 0xa000,
  kStopRelay = 0xb000,
  kDecoration = 0xc000,
  kSecondDecoration = 0xd000
};
constexpr uint32_t ClassOf(uint32_t id) { return id & 0xFF000; }
constexpr int RowOf(uint32_t id) { return int(id & 0xF); }
constexpr uint32_t kLastRow = 0xf2c02005;

constexpr int kRows = 5, kRowPitch = 80, kChosenShift = 40;
constexpr KMRect kScreen = {519, 130, 720, 370}, kShade = {519, 410, 720, 90}, kRoller = {40, 130, 380, 400};
constexpr KRRect kDragArea = {0, 80, 519, 520};
constexpr int kThumbLeft = 430, kThumbTop = 130, kThumbLength = 150, kThumbWay = 220, kTurnAfter = 30;
constexpr uint32_t kWhite = 0xFFFFFFFF, kBlack = 0xFF000000;

struct Visit {
  int chosen = 0;                     // item, from 1; 0: none
  std::optional<MovieRecord76> film;  // the chosen one, which outlives the list
  uint32_t preview = 0;               // its handle
  MemoryDC corners;                   // what the screen's frame leaves of the background
  std::optional<int> dragStart;
  bool hasTurned = false;
} visit;

bool ShowsChannels(const WindowRecord& view) { return view.dwTopID == kBroadcastPage; }
// Without a table of channels one row stands for the first.
int ItemsOf(const WindowRecord& view) { return std::max(view.lDBTotal, int(ShowsChannels(view))); }
int PagesOf(const WindowRecord& view) { return std::max((view.lDBTotal + kRows - 1) / kRows, 1); }
int ItemOf(const WindowRecord& view, uint32_t row) { return view.lCurData * kRows + RowOf(row); }
KRRect AreaOf(const KMRect& box) { return {box.x, box.y, box.x + box.w, box.y + box.h}; }

// ---- The list

void FollowChannels() {
  visit.chosen = PreviewedChannel() ? PreviewedChannel() : RelayedChannel();
  PreviewedChannel() && !IsFullScreenVideo() ? ShowPreview(kScreen) : HidePreview(kScreen);
}

void AskForFilms(WindowRecord& view) {
  view.Take(Query<MovieRecord76>(Ask::kVenue, CommandText("Get_Movies STB_IP:%s\r\n\r\n", m_szMyIP)));
  const auto films = view.Records<MovieRecord76>();
  const auto isChosen = [](const MovieRecord76& film) {
    return visit.film && film.mediaId == visit.film->mediaId;
  };
  if (size_t(visit.chosen - 1) < films.size() && isChosen(films[size_t(visit.chosen - 1)])) return;
  const auto found = std::ranges::find_if(films, isChosen);
  visit.chosen = found == films.end() ? 0 : int(found - films.begin()) + 1;
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  if (ShowsChannels(view)) {
    view.lDBTotal = int(gpBroadcast.size());
    FollowChannels();
  } else {
    AskForFilms(view);
  }
  if (view.lCurData >= PagesOf(view)) view.lCurData = 0;
  return 1;
}

std::string NameOf(const WindowRecord& view, int item) {
  if (!ShowsChannels(view))
    return std::string(gbk::Field(view.Records<MovieRecord76>()[size_t(item - 1)].name));
  return gpBroadcast.empty() ? "默认频道转播" : std::string(gbk::Field(gpBroadcast[size_t(item - 1)].name));
}

std::string LabelOf(const WindowRecord& view, int item) {
  constexpr size_t kLongestName = 28;
  const std::string name = NameOf(view, item);
  return ShowsChannels(view) ? name : CommandText("%d.%s", item, Shorten(name, kLongestName).c_str());
}

// ---- Drawing

void SetUpButton(const WindowRecord& view, Hotspot& button) {
  const bool channels = ShowsChannels(view);
  switch (ClassOf(button.dwID)) {
    case kRow: {
      const int item = ItemOf(view, button.dwID);
      // A list of films that has not come shows empty rows.
      return SetLiveIf(button, item <= ItemsOf(view) || ItemsOf(view) == 0,
                       item == visit.chosen ? kHeld : kNormal);
    }
    case kAddFilm:
      return SetLiveIf(button, !channels);
    case kHome:
    case kReturn:
      return SetLive(button);
    case kRelay:
      return SetLiveIf(button, channels && !RelayedChannel());
    case kStopRelay:
      return SetLiveIf(button, channels && RelayedChannel());
    case kVolume:
    case kDecoration:
    case kSecondDecoration:
      return SetLiveIf(button, channels);
    default:
      return SetHidden(button);
  }
}

void DrawLabels(Canvas& canvas, WindowRecord& view) {
  for (const Hotspot& button : view.Hotspots()) {
    const int item = ItemOf(view, button.dwID);
    if (ClassOf(button.dwID) != kRow || item < 1 || item > ItemsOf(view)) continue;
    const KRRect place = PlaceOf(view, button.rcHotspot);
    canvas.Write(place.left + 10 + (button.wState == kHeld ? kChosenShift : 0), place.top + 16,
                 LabelOf(view, item),
                 {.font = 2, .size = 20, .colour = button.wState == kNormal ? kWhite : kBlack}, place.right);
  }
}

void DrawRelayState(Canvas& canvas) {
  const TextStyle volume = {.font = 1, .size = 20, .laidOut = true};
  canvas.Write(530, 457, "音量:", volume);
  canvas.Write(662, 457, std::to_string(info.CurrentBroadcastVolume), volume);
  if (PreviewedChannel()) return;
  canvas.Write(830, 275, RelayedChannel() ? "正在转播" : "暂无转播",
               {.font = 1, .size = 24, .colour = 0xFF787878, .laidOut = true});
}

// The video is seen through a hole in the page's own background.
void DrawScreen(bool isOpen) {
  ClearArea(ghScrMemBackgroundDC, AreaOf(kScreen), isOpen ? 0 : kBlack);
  LayScaled(ghScrMemBackgroundDC, kShade, gMovieAndBroadCast[0].hDC);
  LayAt(ghScrMemBackgroundDC, kScreen.x, kScreen.y, visit.corners.get());
  BackgroundChanged();
}

int Draw(WindowRecord& view, int) {
  constexpr int kLongestTitle = 34, kByteWidth = 10, kBeforeButton = 62, kFarthestButton = 502;
  const std::string_view title = visit.film ? gbk::Field(visit.film->name) : "";
  giOffsetPosition =
      visit.film ? std::min(int(title.size()) * kByteWidth + kBeforeButton, kFarthestButton) : 0;
  for (Hotspot& button : view.Hotspots()) SetUpButton(view, button);
  DrawScreen(PreviewedChannel() || visit.preview);
  const HDC layer = BeginFlatPage(view);
  Canvas canvas(layer);
  DrawLabels(canvas, view);
  if (ShowsChannels(view)) DrawRelayState(canvas);
  canvas.Write(529, 460, Shorten(title, kLongestTitle),
               {.font = LanguageFont(1), .size = 20, .colour = 0xFFD2D2D2});
  if (PagesOf(view) > 1) {
    const int top = kThumbTop + kThumbWay / (PagesOf(view) - 1) * view.lCurData;
    LayScaled(layer, {kThumbLeft, top, 2, kThumbLength}, ghScrollbarDC);
  }
  return 1;
}

// A row's label changes its colour with the row.
void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  if (!button || ClassOf(button->dwID) != kRow) return ShowFlatPage(view, button, code);
  view.Draw();
  ShowFlatArea(PlaceOf(view, button->rcHotspot));
}

// ---- Turning a page

MemoryDC RollerOf(WindowRecord& view, int firstPage, bool isNumbered) {
  constexpr int kHeight = 770;
  constexpr size_t kLongestLabel = 30;
  MemoryDC strip(CreateCompatibleDCEx(nullptr, kRoller.w, kHeight));
  const Hotspot* model = view.Find(kLastRow);
  if (!strip || !model) return nullptr;
  ClearArea(strip.get(), {0, 0, kRoller.w, kHeight});
  Hotspot row = *model;
  row.wState = kNormal;
  Canvas canvas(strip.get());
  const int first = firstPage * kRows + 1, last = std::min(first + 2 * kRows - 1, ItemsOf(view));
  for (int item = first, y = 0; item <= last; ++item, y += kRowPitch) {
    LayButton(strip.get(), row, {-row.rcHotspot.left, y - row.rcHotspot.top});
    const std::string label = isNumbered ? LabelOf(view, item) : NameOf(view, item);
    canvas.Write(10, y + 15, gbk::Cut(label, kLongestLabel), {.font = 2, .size = 20});
  }
  return strip;
}

void Roll(WindowRecord& view, bool isForwards) {
  constexpr int kFrames = 10, kStep = 37, kPauseMs = 5;
  const MemoryDC strip = RollerOf(view, std::max(view.lCurData - isForwards, 0), isForwards);
  for (int frame = 0; strip && frame < kFrames; ++frame) {
    KRBitBlt(ghScrWithOutBGMemDC, kRoller.x, kRoller.y, kRoller.w, kRoller.h, strip.get(), 0,
             kStep * (isForwards ? frame : kFrames - frame));
    ShowFlatArea(AreaOf(kRoller));
    SleepMs(kPauseMs);
  }
}

void MovePen(WindowRecord& view, uint32_t, int x, int y) {
  if (visit.hasTurned || !KRPtInRect(&kDragArea, {x, y})) return;
  if (!visit.dragStart) visit.dragStart = y;
  const int way = *visit.dragStart - y, page = view.lCurData + (way > 0 ? 1 : -1);
  if (std::abs(way) < kTurnAfter || page < 0 || page >= PagesOf(view)) return;
  visit.hasTurned = true;
  for (Hotspot& button : view.Hotspots()) {
    if (button.wState == kPressed) button.wState = kNormal;  // the release is no tap
  }
  view.lCurData = page;
  view.Initialize();
  Roll(view, way > 0);
  RefreshFlatPage(view);
}

void LiftPen(WindowRecord& view, uint32_t, int x, int y) {
  visit.dragStart.reset();
  visit.hasTurned = false;
  ReleaseButtonAt(view, x, y);
}

// ---- Commands

bool MayPreview() {
  const int phones = gKtvNetVideo.nType;
  if (OnlineAdPlays())
    TellGuest(kAdvertisementLoads, kFailure);
  else if (LivePictureIsOn() || phones == kPhoneLive || phones == kSmallVideo)
    TellGuest("正在使用直播功能，不可预览", kFailure);
  else if (gIsScoreSecondFlag)
    TellGuest(kScoreVideoPlays, kSuccess);
  else
    return true;
  return false;
}

void CloseFilmPreview() {
  if (visit.preview) ClosePreview(std::exchange(visit.preview, 0));
  KRSetMoviePreviewVideo(0);
}

void PreviewFilm(const WindowRecord& view, int item) {
  CloseFilmPreview();
  ClosePreview(0);  // a login video gives way
  visit.chosen = item;
  visit.film = view.Records<MovieRecord76>()[size_t(item - 1)];
  visit.preview = OpenPreview(visit.film->group, int(visit.film->mediaId), kScreen);
  KRSetMoviePreviewVideo(visit.preview != 0);
  if (visit.preview) ShowPreview(kScreen);
}

void Choose(const WindowRecord& view, int item) {
  if (item < 1 || item > ItemsOf(view) || !MayPreview()) return;
  if (PhoneVideoIsBesideSong()) {
    KRKtvNetVideoDestroy(gKtvNetVideo.video.Take());
    gKtvNetVideo.nType = kNoNetVideo;
    ForgetSuspendedCamera();
  }
  if (!ShowsChannels(view)) return PreviewFilm(view, item);
  if (RoomStaysClosed()) return KRSecondaryMessageBox("未开台，请联系服务生开台!", kFailure);
  PreviewChannel(item);
}

void QueueChosenFilm() {
  if (!visit.film) return;
  SongEntry film;
  film.dwSongID = visit.film->mediaId;
  film.szSongName = {gbk::Field(visit.film->name), visit.film->kind};
  film.btMediaType = visit.film->kind;
  film.btMediaGroup = visit.film->group;
  film.nLang = -1;
  film.ActorNm = gbk::Field(visit.film->performer);
  ChosenByCurrentUser(film);
  if (AppendMedia(-1, std::move(film))) RestartPlaybackBar();
}

int RunCommand(WindowRecord& view, uint32_t command) {
  constexpr int kLouder = 1;
  switch (ClassOf(command)) {
    case kHome:
      return LeaveForFirstPage();
    case kReturn:
      LeavePage();
      return 1;
    case kAddFilm:
      QueueChosenFilm();
      return 1;
    case kRow:
      Choose(view, ItemOf(view, command));
      break;
    case kRelay:
      RelayPreviewedChannel();
      break;
    case kStopRelay:
      StopRelay();
      break;
    case kVolume:
      if (!StepRelayVolume(RowOf(command) == kLouder)) return 0;
      break;
    default:
      return 1;
  }
  if (ShowsChannels(view)) FollowChannels();
  RedrawIfCurrent(kFilmsAndBroadcastsPage);
  return 1;
}

void Destroy(WindowRecord&) {
  HidePreview(kScreen);
  CloseFilmPreview();
  CloseChannelPreview();
  gCanBroadcast1 = 1;
  gSelItemForBrodcastPre = RelayedChannel();
  KM_MpegDecoderSetMute(kSecondDecoder, 0);
  giOffsetPosition = 0;
  visit = {};
}

void Follow(WindowRecord& view, uint32_t changes) {
  if (!(changes & kBroadcastChanged) || !ShowsChannels(view)) return;
  FollowChannels();
  RedrawIfCurrent(kFilmsAndBroadcastsPage);
}

MemoryDC CutCorners() {
  const PicDcInfo& frame = gMovieAndBroadCast[1];
  MemoryDC corners(frame.hDC ? CreateCompatibleDCEx(nullptr, kScreen.w, kScreen.h) : nullptr);
  if (!corners) return nullptr;
  KRBitBltEx(corners.get(), 0, 0, kScreen.w, kScreen.h, 33, ghScrMemBackgroundDC, kScreen.x, kScreen.y,
             kScreen.w, kScreen.h, frame.hDC, 0, 0, frame.nWidth, frame.nHeight, 0, 255);
  return corners;
}

}  // namespace

void MovieAndBroadcastViewCreate(WindowRecord& view) {
  SetUpFlatPage(view, {.badSkin = "MovieAndBroadcast.hst parse FAILED...CLIENTVIEW_MOVIEANDBROADCAST"},
                {.Destroy = Destroy,
                 .Initialize = Initialize,
                 .LBtnUp = LiftPen,
                 .MouseMove = MovePen,
                 .HandleLBtnUp = RunCommand,
                 .Draw = Draw,
                 .Show = Show,
                 .Follow = Follow,
                 .Counts = CountsAmong<0xff000, kVolume>});
  view.lPageSize = kRows;
  view.lCurData = ShowsChannels(view) ? std::max(RelayedChannel() - 1, 0) / kRows : 0;
  SaveBackground(&view);
  visit.corners = CutCorners();
  DrawScreen(false);
  BackgroundChanged();
}

}  // namespace ktv
