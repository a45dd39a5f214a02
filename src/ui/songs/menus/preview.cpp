/*
 * Runs the preview pop-up, one window with three modes told apart by dwModuleID: a song's video,
 * its lyrics, or a film's trailer. OpenSongPreview and OpenTrailer check whether it may open,
 * create the window and then start the video, whose handle stays in gHandle until CloseVideo. The
 * handlers set in TopMenuPreViewCreate branch on the mode, and SongMenuHandleKey carries out the
 * button commands, several of them by handing the choice to the page below. For a trailer, a
 * worker redraws the progress bar and shares gPen and gTrailerOffset with the pen handlers.
 */
#include "ui/songs/menus/preview.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

#include "device/command_line.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/preview.h"
#include "ktv/live_camera.h"
#include "ktv/message_codes.h"
#include "ktv/net/query.h"
#include "ktv/net/stream.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/second_video.h"
#include "ktv/records.h"
#include "ktv/score_state.h"
#include "ktv/users.h"
#include "osd/info_bar.h"
#include "platform/board.h"
#include "ui/lists/list_pages.h"
#include "ui/songs/menus/film_bar.h"
#include "ui/songs/menus/preview_lyrics.h"
#include "ui/songs/page_song.h"
#include "ui/songs/pages/song_view.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "widget/decoder_windows.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ui/preview";
constexpr KRRect kVideoPlace = {102, 171, 662, 557};  // in the pop-up

enum PreviewCommand : uint32_t {
  kQueue = 0xF0701000,
  kSingNext = 0xF0702000,
  kThirdAction = 0xF0703000,
  kLyricsTab = 0xF0704000,
  kVideoTabCommand = 0xF0705000,
  kSongPicture = 0xF0708000,
  kTrailerPicture = 0xF0709000,
  kAddToLibrary = 0xF070A000,
  kRemoveFromLibrary = 0xF070B000,
};

// 0 means that none is open. An open overwrites it, so an earlier video has to be closed first.
uint32_t gHandle = 0;  // the video that was opened here

struct Trailer {
  std::string url, name;
  int seconds = 0;
};
Trailer gTrailer;
SharedInt gTrailerOffset{0};  // of the progress bar's knob

bool IsPreview(const WindowRecord* menu) { return menu == &gTopMenu[kPreviewMenu]; }

// Gives corner and size, not edges as kVideoPlace does. Apart from the two pages with fixed places
// it follows the pop-up, which must therefore be open before the video is; without one the corner
// is (102, 171).
KMRect VideoWindow(bool isFilm) {
  const uint32_t view = ModuleOf(gpCurClientView);
  if (view == kOldFilmsPage) return {427, 227, 360, 267};
  if (isFilm && view == MODULE_CLIENTVIEW_COURTSHIPCONFESS && TopOf(gpCurClientView) == MODULE_CONFESS_RECORD)
    return {110, 344, 420, 236};
  const KRRect menu = gpCurTopMenu ? gpCurTopMenu->rcWindow : KRRect{};
  return {menu.left + 102, menu.top + 171, 560, 392};
}

}  // namespace

// ---- The video

void PlaceBroadcastVideo(bool isShown) {
  const WindowRecord* view = gpCurClientView;
  if (TopOf(view) == kFilmsAndBroadcastsPage || TopOf(view) == kBroadcastPage)
    SetSlaveWindow(view->rcWindow.left + 519, view->rcWindow.top + 50, 720, 370, isShown, 1);
}

void PlaceConfessionVideo() {
  if (ModuleOf(gpCurClientView) == MODULE_CLIENTVIEW_COURTSHIPCONFESS)
    SetSlaveWindow(110, 344, 420, 236, 1, 0);
}

// Returns 0 and leaves both outputs alone when there is no pop-up or no song; on success it also
// refreshes the pop-up's text.
int GetPreviewInfo(uint32_t* id, uint8_t* group) {
  if (!gpCurTopMenu) return 0;
  const auto song = SongOfPage(gpCurClientView, gpCurTopMenu->llUserData);
  if (!song) return 0;
  *id = song->id;
  *group = song->group;
  gpCurTopMenu->SetText(song->name);
  return 1;
}

// Takes the page's own choice, lCurData, where GetPreviewInfo takes the pop-up's llUserData.
int GetPreviewInfoMovie(uint32_t* id, uint8_t* group) {
  const auto film = SongOfPage(gpCurClientView, gpCurClientView ? gpCurClientView->lCurData : 0);
  if (!film) return 0;
  *id = film->id;
  *group = film->group;
  return 1;
}

int GetPreviewInfoUserSong(char* url, size_t size) {
  const auto song = gpCurTopMenu ? SongOfPage(gpCurClientView, gpCurTopMenu->llUserData) : std::nullopt;
  if (!song || song->url.empty()) return 0;
  snprintf(url, size, "%s", song->url.c_str());
  return 1;
}

namespace {

void CloseVideo(bool isFilm) {
  HidePreview(VideoWindow(isFilm));
  if (gHandle) ClosePreview(gHandle);
  gHandle = 0;
}

}  // namespace

void PreviewSong(int mode) {
  if (mode != 1) return CloseVideo(false);
  const KMRect place = VideoWindow(false);
  const uint32_t view = ModuleOf(gpCurClientView);
  uint32_t id = 0;
  uint8_t group = 0;
  char url[300];
  // On kUserShowPage a song is opened by its url; if it has none, the next branch tries its id and
  // group.
  if (view == kUserShowPage ? GetPreviewInfoUserSong(url, sizeof url) != 0 : false) {
    gHandle = OpenPreview(url, place);
  } else if (view == kOldFilmsPage ? GetPreviewInfoMovie(&id, &group) : GetPreviewInfo(&id, &group)) {
    gHandle = OpenPreview(group, int(id), place);
  } else {
    KRDebugFunction(kLog, __LINE__, "GetPreviewInfo  error !\n");
  }
}

void MoviePreview(int mode, const char* url) {
  if (mode != 1) return CloseVideo(true);
  gHandle = OpenPreview(url, VideoWindow(true));
  // Set before the pop-up closes, so that it already tells of the failure when the callback runs.
  gIsMovieOpenErrorFlag = gHandle == 0;
  if (gHandle) return;
  CloseTopMenu();
  KRKtvRunCallback();
}

// ---- Drawing

namespace {

// Which buttons each mode offers.
void UpdateButtons(WindowRecord& menu) {
  const bool isTrailer = menu.dwModuleID == MODULE_TOPMENU_MOVIEPREVIEW,
             hasLyrics = menu.dwModuleID == kLyricsPreviewPopUp;
  const uint32_t view = ModuleOf(gpCurClientView);
  for (Hotspot& button : menu.Hotspots()) {
    bool isOn = true, isHeld = false;
    switch (button.dwID) {
      case kQueue:
      case kSingNext:
        isOn = !isTrailer;
        break;
      case kLyricsTab:
        isOn = !isTrailer && view != kUserShowPage, isHeld = hasLyrics;
        break;
      case kVideoTabCommand:
        isOn = !isTrailer, isHeld = !hasLyrics;
        break;
      case kSongPicture:
        isOn = !isTrailer && view != kUserShowPage;
        break;
      case kTrailerPicture:
        isOn = isTrailer;
        break;
      case kAddToLibrary:
        isOn = !isTrailer && view != kLibrarySongsPage;
        break;
      case kRemoveFromLibrary:
        isOn = !isTrailer && view == kLibrarySongsPage;
        break;
      default:
        // Buttons with other commands, such as kThirdAction, keep the state they have.
        continue;
    }
    button.wFlags = isOn ? button.wFlags | kLive : button.wFlags & ~kLive;
    // Disabled wins over held. Draw runs this each time, so a pressed state is dropped with the
    // next draw.
    button.wState = !isOn ? kDisabled : isHeld ? kHeld : kNormal;
  }
}

// Below the title, so that it can be read over any video.
void DrawShadow(HDC to, const WindowRecord& menu) {
  constexpr int kPicture = 17;
  MemoryDC shadow(gpPngPic[kPicture] ? CreateCompatibleDCExFromImage(ghDC, gpPngPic[kPicture]) : nullptr);
  if (!shadow) return;
  const KRRect video = PlaceOf(menu, kVideoPlace);
  const int w = std::min(WidthOf(shadow), video.right - video.left);
  const int h = std::min(HeightOf(shadow), video.bottom - video.top);
  KRBitBlt(to, video.left, video.top, w, h, shadow.get(), 0, 0);
}

// Of a long line the singer leaves the name most of the room.
void DrawTitle(Canvas& canvas, const WindowRecord& menu, const PageSong& song) {
  constexpr int kGap = 15;
  constexpr size_t kShortSinger = 8;
  const int x = menu.rcWindow.left + 132, y = menu.rcWindow.top, right = menu.rcWindow.left + 532;
  const TextStyle large{SongFont(song.mediaType, 2), 24}, small{.font = 1};
  const std::string singer = SingerName(song.singer);
  // Of the 400 pixels, the gap and the shortened singer are set aside first: a singer 85 wide
  // leaves the name 300. If the name then takes just 100, the singer starts at x + 115 and may use
  // the remaining 285.
  const int room = right - x - kGap - canvas.Width(canvas.Limited(singer, small, kShortSinger), small);
  const int end = canvas.Write(x, y + 201, canvas.Shortened(song.name, large, room), large, right) + kGap;
  canvas.Write(end, y + 209, canvas.Shortened(singer, small, right - end), small, right);
}

int Draw(WindowRecord& menu, int target) {
  UpdateButtons(menu);
  HDC to = PageContext(target);
  if (!to) return 1;
  ClearArea(to, {0, 0, 1280, 720});
  ShowTopModuleHotspot(to, menu);
  if (menu.dwModuleID != kLyricsPreviewPopUp)
    ClearArea(to, PlaceOf(menu, kVideoPlace));  // the video lies below
  if (menu.dwModuleID == kSongPreviewPopUp) DrawShadow(to, menu);
  Canvas canvas(to);
  if (menu.dwModuleID == MODULE_TOPMENU_MOVIEPREVIEW) {
    canvas.Write(menu.rcWindow.left + 132, menu.rcWindow.top + 109, gTrailer.name,
                 {.size = 20, .colour = 0xFFF66704, .laidOut = true}, menu.rcWindow.left + 532);
    return 1;
  }
  const auto song = SongOfPage(gpCurClientView, menu.llUserData);
  // Without a song the frame and the buttons are still drawn; title and lyrics are left out.
  if (!song) return 1;
  menu.SetText(song->name);
  if (menu.dwModuleID == kSongPreviewPopUp) {
    DrawTitle(canvas, menu, *song);
  } else {
    // Each draw in this mode asks for the lyrics again and so starts at their top. Id 0 loads
    // none, which makes DrawLyrics write its notice instead.
    LoadLyrics(menu, ModuleOf(gpCurClientView) == kUserShowPage ? 0 : song->id);
    DrawLyrics(to, menu);
  }
  return 1;
}

Worker gTrailerBar;
PagesPen gPen;  // moves the trailer's knob

void FollowTrailer(Worker& self) {
  constexpr int kFrame = 50, kUntilJumped = 600;
  gnPreMovieViewTime = 0;
  gTrailerOffset = 0;
  while (self.Wait(kFrame)) {
    // After a jump the knob stays where it was dropped for kUntilJumped, so that the time from
    // before the jump can't pull it back.
    if (gPen.state == kPenJumped) {
      gPen.state = kPenIdle;
      if (!self.Wait(kUntilJumped)) return;
    }
    uint32_t time = 0;
    KM_MpegDecoderGetVideoPts(1, &time);
    // The knob isn't moved while the pen drags it, nor while the decoder's time still equals the
    // one saved in gnPreMoviePtsJumpSave.
    if (gPen.state != kPenDragsPage && time != gnPreMoviePtsJumpSave)
      FollowFilmTime(gTrailerOffset, gnPreMovieViewTime, gTrailer.seconds);
    TryWindows windows;
    // When the windows can't be had or something else is in front, this frame is skipped; the
    // offset is already up to date for the next one.
    if (!windows || !IsPreview(gpCurTopMenu) || gpCurSecondaryTopMenu || IsFullScreenVideo()) continue;
    const KRRect video = PlaceOf(*gpCurTopMenu, kVideoPlace), bar = FilmBarPlace(video);
    // The bar is put together in memory and copied at the end, so that the screen doesn't show it
    // half drawn.
    ClearArea(ghScrMemDC6, bar);
    DrawFilmBar(ghScrMemDC6, video, gTrailerOffset);
    Canvas(ghScrMemDC6)
        .Write(video.left + 30, bar.bottom - 67, FilmClock(gnPreMovieViewTime, false),
               {.size = 24, .laidOut = true}, video.left + 230);
    CopyArea(ghDC, ghScrMemDC6, bar);
  }
}

void Show(WindowRecord& menu, Hotspot* button, int32_t code) {
  if (button) {
    if ((code >> 8 & 0xFF) != 4) ShowButtonFrame(menu, *button, code & 0xFF);
    return;
  }
  ShowPopUp(menu, code);
  if (menu.dwModuleID == kLyricsPreviewPopUp) return;
  CopyArea(ghDC, ghScrMemDC2, PlaceOf(menu, kVideoPlace));
  // Show can run again for the same window, which must not start a second worker.
  if (menu.dwModuleID == MODULE_TOPMENU_MOVIEPREVIEW && !gTrailerBar.Running())
    gTrailerBar.Start("trailer bar", FollowTrailer);
}

// ---- The pen

void LButtonDown(WindowRecord& menu, uint32_t tick, int x, int y) {
  if (menu.dwModuleID == kLyricsPreviewPopUp) LyricsPenDown(menu, tick, x, y);
  if (menu.dwModuleID == MODULE_TOPMENU_MOVIEPREVIEW) {
    const KRRect video = PlaceOf(menu, kVideoPlace);
    // The pen is given the whole video, not just the bar; DragFilmKnob shifts the knob by the
    // pen's movement rather than setting it to the pen.
    gPen.Press({.grip = video, .band = video, .lowest = video.bottom}, tick, x, y);
  }
  Hotspot* button = ButtonAt(menu, x, y);
  if (!button || button->wState == kHeld) return;
  button->wState = kPressed;
  menu.Show(button, kShowPressed | FrameOf(*button, kPressed));
}

void MouseMove(WindowRecord& menu, uint32_t tick, int x, int y) {
  if (menu.dwModuleID == kLyricsPreviewPopUp) LyricsPenMove(menu, tick, x, y);
  if (menu.dwModuleID == MODULE_TOPMENU_MOVIEPREVIEW) DragFilmKnob(gPen, x, gTrailerOffset);
}

void LButtonUp(WindowRecord& menu, uint32_t, int x, int y) {
  if (menu.dwModuleID == MODULE_TOPMENU_MOVIEPREVIEW && gPen.state == kPenDragsPage) {
    // The jump is sent when the pen lifts, not during the drag. kPenJumped then tells
    // FollowTrailer to hold the knob, so this path must return before gPen.Reset.
    KRKtv1Jump(FilmPosition(gTrailerOffset, gPreMovieLength));
    gPen.state = kPenJumped;
    return;
  }
  gPen.Reset();
  if (menu.dwModuleID == kLyricsPreviewPopUp) LyricsPenUp(x, y);
  ReleaseButtonAt(menu, x, y);
}

// ---- Commands

void GiveToPage(WindowRecord& menu, uint32_t command) {
  // The choice is copied and the page kept before the pop-up closes, so that nothing of the pop-up
  // is needed afterwards. The command then runs on the page itself; command 0 just hands over the
  // choice and closes.
  WindowRecord* view = gpCurClientView;
  if (view) view->llUserData = menu.llUserData;
  CloseTopMenu();
  if (view && command) view->HandleLBtnUp(command);
}

// For the lyrics the video is hidden but not closed: gHandle stays, so going back needs no new
// open. The mode has to change before Draw, which picks buttons and content by it.
void ChangeMode(WindowRecord& menu, uint32_t mode) {
  const KMRect place = VideoWindow(false);
  mode == kSongPreviewPopUp ? ShowPreview(place) : HidePreview(place);
  menu.dwModuleID = mode;
  PublishOpenWindows();
  menu.Draw();
  menu.Appear(kShowAgain);
}

void AddToLibrary(WindowRecord& menu) {
  // Looked up before GiveToPage, as that closes the pop-up whose llUserData is read here.
  const auto song = SongOfPage(gpCurClientView, menu.llUserData);
  GiveToPage(menu, 0);
  if (!szMyLibNO[0])
    return KRSecondaryMessageBox("     点击屏幕上方[服务]\t选择收藏，登录后即可收藏", kSuccess);
  // Id 0 is a song that isn't held locally, as the message says, so there is no id to send.
  if (song && !song->id) return KRSecondaryMessageBox("本地无此歌曲，不能收藏!", kFailure);
  if (song)
    QueryStatus(Ask::kVenue,
                CommandText("Append_MyLibMedia Mobile_NO:%s Media_ID:%d\r\n\r\n", szMyLibNO, int(song->id)));
}

// The page decides how the song is removed: on kCommunitySongsPage by user and serial over the
// Internet, on kLibrarySongsPage by library number and media id at the venue. Afterwards the page
// is filled and drawn again whatever the answer was.
void RemoveFromLibrary(WindowRecord& menu) {
  const auto song = SongOfPage(gpCurClientView, menu.llUserData);
  GiveToPage(menu, 0);
  WindowRecord* view = gpCurClientView;
  if (!view || !song) return;
  const int user = CurrentKUser().id;
  if (view->dwModuleID == kCommunitySongsPage && user > 0) {
    const int removed =
        QueryStatus(Ask::kInternet, CommandText("Delete_MyLibMedia MasterID:%d szMediaSerialNo:%s \r\n\r\n",
                                                user, song->serial.c_str()))
            .value;
    KRDebugFunction(kLog, __LINE__, removed > 0 ? "删除成功!" : "删除失败!");
  } else if (view->dwModuleID == kLibrarySongsPage && szMyLibNO[0]) {
    QueryStatus(Ask::kVenue,
                CommandText("Cancel_MyLibMedia Mobile_NO:%s Media_ID:%d\r\n\r\n", szMyLibNO, int(song->id)));
  }
  view->Initialize(0, intptr_t(szMyLibNO));
  view->Draw();
  view->Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
}

// ---- Its life

void Destroy(WindowRecord& menu) {
  // The worker goes first, or it could draw the bar again over the place that is cleared below.
  gTrailerBar.Stop();
  gPen.Reset();
  ForgetLyrics();
  ClearArea(ghDC, PlaceOf(menu, kVideoPlace), 0xFF000000);
  if (menu.dwModuleID == MODULE_TOPMENU_MOVIEPREVIEW)
    MoviePreview(0, "");
  else
    PreviewSong(0);
  gnIsMoviePreview = 0;
  CopyArea(ghDC, ghScrMemDC, menu.rcWindow);
  // Counterpart of PauseADBarThreads in TopMenuPreViewCreate; the two have to stay paired.
  ResumeADBarThreads();
}

constexpr uint32_t kLyricsBack = 0xf1707000, kLyricsOn = 0xf1708000;

}  // namespace

// Queueing, the third action and the library commands close the pop-up through GiveToPage; the
// tabs and the lyrics pages leave it open.
bool SongMenuHandleKey(WindowRecord& menu, uint32_t command) {
  constexpr uint32_t kThirdOfPage = 0xfc000;
  switch (command) {
    case kQueue:
      GiveToPage(menu, kQueueChosenSong);
      break;
    case kSingNext:
      GiveToPage(menu, kSingChosenSongNext);
      break;
    case kThirdAction:
      GiveToPage(menu, kThirdOfPage);
      break;
    case kLyricsTab:
      ChangeMode(menu, kLyricsPreviewPopUp);
      break;
    case kVideoTabCommand:
      ChangeMode(menu, kSongPreviewPopUp);
      break;
    case kAddToLibrary:
      AddToLibrary(menu);
      break;
    case kRemoveFromLibrary:
      RemoveFromLibrary(menu);
      break;
    case kLyricsBack:
    case kLyricsOn:
      TurnLyricsPage(menu, command == kLyricsOn);
      break;
    default:
      return false;
  }
  return true;
}

void TopMenuPreViewCreate(WindowRecord& menu) {
  menu.lPageSize = 14;
  PauseADBarThreads();
  // staysAgainst looks at the mode when it is asked, because ChangeMode can turn the video into
  // lyrics while the window stays open.
  SetUpPopUp(menu,
             {.place = {248, 13, 1020, 672},
              .shadows = {82, 90, 90, 82},
              .staysAgainst = [](const WindowRecord& window) -> uint8_t {
                return window.dwModuleID == kLyricsPreviewPopUp ? 0 : kAttractScreen;
              }},
             {.Destroy = Destroy,
              .LBtnUp = LButtonUp,
              .LBtnDown = LButtonDown,
              .MouseMove = MouseMove,
              .HandleLBtnUp = TopMenuHandleLBtnUp,
              .Draw = Draw,
              .Show = Show,
              .Counts = CountsAmong<~0u, kLyricsBack, kLyricsOn>});
}

// ---- Opening

namespace {

// Why there can't be a preview now; null: there can.
const char* ReasonAgainstPreview() {
  const int net = gKtvNetVideo.nType;
  if (LivePictureIsOn() || net == kPhoneLive || net == kSmallVideo) return "正在使用直播功能，不可预览";
  if (net == kRedPacketVideo) return "正在播放视频【红包】，不可预览";
  return nullptr;
}

}  // namespace

void OpenSongPreview(intptr_t index) {
  if (const char* reason = ReasonAgainstPreview()) return KRMessageBox(reason, kFailure);
  if (gIsScoreSecondFlag) return KRMessageBox("正在播放飙歌功能视频,请稍后重试!", kSuccess);
  const auto song = SongOfPage(gpCurClientView, index);
  if (!song) return;
  if (song->fileKind >= 2 && song->fileKind <= 4)
    return KRSecondaryMessageBox("音频文件不支持预览!!", kFailure);
  // Static, because the lambda below captures nothing; it has to be set before OpenTopMenu creates
  // the window.
  static int64_t chosen;
  chosen = index;
  WindowRecord* menu =
      OpenTopMenu(kPreviewMenu, {.module = kSongPreviewPopUp,
                                 .text = song->name,
                                 .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole),
                                 .afterCreate = [](WindowRecord& opened) { opened.llUserData = chosen; }});
  if (!menu) return;
  if (!song->url.empty()) gnIsMoviePreview = 1;
  // Comes after the window, since GetPreviewInfo and VideoWindow read gpCurTopMenu.
  PreviewSong(1);
}

void OpenTrailer(const char* url, std::string_view name, int seconds) {
  if (gpCurTopMenu) return;
  // Copied before the window opens, because Draw takes the name from here and the worker the
  // seconds. The url must not be null.
  gTrailer = {url, std::string(name), seconds};
  if (!OpenTopMenu(kPreviewMenu, {.module = MODULE_TOPMENU_MOVIEPREVIEW, .text = name})) return;
  // Set before MoviePreview, which closes the pop-up itself when the open fails; set afterwards,
  // the flag would stay at 1 with no trailer.
  gnIsMoviePreview = 1;
  MoviePreview(1, gTrailer.url.c_str());
}

}  // namespace ktv
