// How the selected songs look.
#include <algorithm>
#include <string>

#include "gfx3d/effects.h"
#include "ktv/engine/engine.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/downloads.h"
#include "ktv/records.h"
#include "ui/bars/song_count.h"
#include "ui/lists/list_pages.h"
#include "ui/songs/menus/selected_songs_parts.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/decoder_windows.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr uint32_t kWhite = 0xFFFFFFFF, kOrange = 0xFFFF730D, kLightBlue = 0xFFB9CCE4, kGrey = 0xFFAAABAC;
constexpr int kTextLeft = 112, kMedleyTextLeft = 142, kMedleyNamesWidth = 336;
constexpr int kMedleyIcon = 2, kRowIcon = 2, kHighlight = 3;  // in gChuanShao_Pic and gSelectPng_st
constexpr int kDownloadIcon = 92, kScrollThumb = 7;           // skin pictures

// The name of the song's language; other kinds have none.
const char* KindOf(const SongEntry& song) {
  return song.nLang >= 2 && song.nLang <= 8 ? UserText(29 + song.nLang) : "";
}
bool IsMedley(const SongEntry& song) { return song.MvFlg == SONGPLAY_MEDLEY; }
SongName TitleOf(const SongEntry& song) {
  return IsMedley(song) ? SongName(song.ActorNm, Script::kChinese) : song.szSongName;
}
// Of a medley's songs, without the blank that ends them.
SongName NamesOf(const SongEntry& medley) {
  SongName names = medley.szSongName;
  if (names.text.ends_with(' ')) names.text.pop_back();
  return names;
}

void LayPicture(HDC to, const PicDcInfo& picture, int x, int y) {
  if (!picture.hDC) return;
  const int w = picture.nWidth, h = picture.nHeight;
  KRBitBltEx(to, x, y, w, h, 49, picture.hDC, 0, 0, w, h, to, x, y, w, h, 0, 255);
}

struct Painter {
  HDC to;
  const WindowRecord& menu;
  Canvas canvas{to};
  int x0 = menu.rcWindow.left, y0 = menu.rcWindow.top, right = menu.rcWindow.right;

  void Percent(int y, int percent) {
    const TextStyle sign = {.size = 18, .colour = kOrange}, number = {.size = 22, .colour = kOrange};
    const int end = x0 + 540, signLeft = end - canvas.Width("%", sign);
    canvas.Write(signLeft, y + 4, "%", sign);
    canvas.WriteRight(signLeft, y, std::to_string(percent), number);
    if (!downloadIcon && gpPngPic[kDownloadIcon])
      downloadIcon.reset(CreateCompatibleDCExFromImage(ghDC, gpPngPic[kDownloadIcon]));
    if (downloadIcon) {
      const PicDcInfo icon = {downloadIcon.get(), WidthOf(downloadIcon), HeightOf(downloadIcon)};
      LayPicture(to, icon, x0 + 551, y);
    }
  }

  // Name, singer and language: a row of the waiting songs, or the header.
  void Waiting(const ListedSong& row, int y, int secondLine, int gap, bool isOrange) {
    const SongEntry& song = row.song;
    const bool isMedley = IsMedley(song);
    if (isMedley) LayPicture(to, gChuanShao_Pic[kMedleyIcon], x0 + kTextLeft, y + 3);
    const TextStyle large = {.size = 24, .colour = isOrange ? kOrange : kWhite};
    canvas.Write(x0 + (isMedley ? kMedleyTextLeft : kTextLeft), y,
                 canvas.Limited(TitleOf(song), large, row.downloading ? 26 : 30), large, right);
    if (row.downloading) Percent(y, row.percent);

    const TextStyle style = {.colour = isOrange ? kOrange : kLightBlue};
    const SongName below = isMedley ? canvas.Shortened(NamesOf(song), style, kMedleyNamesWidth)
                                    : SongName(SingerName(song.ActorNm), Script::kChinese);
    int x = canvas.Write(x0 + kTextLeft, secondLine, below, style, right);
    x += gap + (below.text.empty() ? 0 : 20);
    canvas.Write(x, secondLine, KindOf(song), {.colour = isOrange ? kOrange : kGrey}, right);
  }

  void Sung(const SongEntry& song, int row) {
    const int y = y0 + kSungRows.firstRow + kSungRows.height * row, second = y + 7;
    const TextStyle large = {.size = 24, .colour = kWhite}, style = {.colour = kGrey};
    const std::string singer = canvas.Limited(SingerName(song.ActorNm), style, 14);
    const std::string kind = canvas.Limited(KindOf(song), style, 8);
    const int kindWidth = canvas.Width(kind, style);
    if (!kind.empty()) canvas.WriteRight(right - 108, second, kind, style);
    const int singerEnd = kind.empty() ? right - 111 : right - 132 - kindWidth;
    canvas.WriteRight(singerEnd, second, singer, style);
    const int room = singerEnd - canvas.Width(singer, style) - 10 - (x0 + kTextLeft);
    const SongName name = canvas.Limited(song.szSongName, large, 24);
    canvas.Write(x0 + kTextLeft, y,
                 canvas.Width(name, large) > room ? canvas.Shortened(song.szSongName, large, room) : name,
                 large, right);
    if (!singer.empty() && !kind.empty())
      LayPicture(to, gSelectPng_st[kRowIcon], right - 122 - kindWidth, second);
  }

  MemoryDC downloadIcon = {};
};

// The entry that plays or comes next. False: the queue is empty.
bool DrawHeader(Painter& painter) {
  ListedSong first;
  if (!GetSongList_DownLoadInfo(0, gbNeedPlayed, first.song, first.downloading, first.percent)) {
    SetTunePlaying(false);
    return false;
  }
  const bool waitsForAdvert =
      !first.downloading && first.song.MvFlg == SONGPLAY_DOWNLOAD && VenuesVideoPlays();
  const bool waitsForServer = first.song.bIsPlayed == CHAIN_UNPLAY && NowPlays(VIDEO_NONE);
  const bool isWaiting = first.downloading || waitsForAdvert || waitsForServer;
  painter.Waiting(first, painter.y0 + 103, painter.y0 + 140, 0, isWaiting);
  painter.canvas.Write(painter.x0 + 589, painter.y0 + 112, isWaiting ? "即将播放" : "正在播放",
                       {.colour = isWaiting ? kOrange : kLightBlue});
  SetTunePlaying(!isWaiting);
  return true;
}

void DrawScrollBar(HDC to, const WindowRecord& menu) {
  const KRImage* thumb = gpPngPic[kScrollThumb];
  const int pages = PagesOf(menu);
  if (!thumb || pages < 2) return;
  constexpr int kTrack = 450;
  const int height = std::min(std::max(kTrack / pages, 30), thumb->mHeight);
  const int top = menu.rcWindow.top + menu.nTopShadow + 80 + menu.lCurData * (kTrack - height) / (pages - 1);
  KRFillBoxWithPng(to, menu.rcWindow.left + 672, top, thumb->mWidth, height, thumb);
}

// Below the video: what it is. Films say it in their progress bar.
bool DrawVideoCaption(Painter& painter) {
  if (FilmPlays()) return true;
  SongEntry song;
  if (!GetSongList(0, gbNeedPlayed, song) || KRGetBroadcastStatus()) return false;
  const bool isMedley = IsMedley(song);
  const TextStyle large = {.size = 24, .colour = kWhite}, small;
  Canvas& canvas = painter.canvas;
  const int x0 = painter.x0, right = painter.right;
  const int end = canvas.Write(x0 + kVideoPlace.left, painter.y0 + 537,
                               canvas.Limited(TitleOf(song), large, 30), large, right);
  if (isMedley)
    canvas.Write(x0 + 173, painter.y0 + 578, canvas.Shortened(song.szSongName, small, right - x0 - 260),
                 small, right);
  else
    canvas.Write(end + 15, painter.y0 + 548, SingerName(song.ActorNm), small, right);
  return true;
}

}  // namespace

int SelectedTopmenuDrawWindow(WindowRecord& menu, int target) {
  std::vector<ListedSong> rows;
  UpdateSelectedSongs(menu, rows);
  HDC to = PageContext(target);
  if (!to) return 1;
  if (target == kCurrentPage) NoteSeenSongs(menu, rows);
  ClearArea(to, menu.rcWindow);
  ShowTopModuleHotspot(to, menu);
  KRSelectedSongCountDraw(to, 1);

  Painter painter{to, menu};
  for (size_t i = 0; i < rows.size(); ++i) {
    if (menu.dwTopID == kSungSongsPopUp) {
      painter.Sung(rows[i].song, int(i));
      continue;
    }
    const int y = painter.y0 + kWaitingRows.firstRow + kWaitingRows.height * int(i);
    painter.Waiting(rows[i], y, y + 37, 3, rows[i].downloading);
    if (i > 0 || menu.lCurData > 0) LayPicture(to, gSelectPng_st[kRowIcon], painter.x0 + 601, y + 7);
  }
  if (menu.dwTopID == kSelectedVideoPopUp) return DrawVideoCaption(painter);
  if (menu.dwTopID == MODULE_TOPMENU_SELECTED && !DrawHeader(painter)) return 0;
  DrawScrollBar(to, menu);
  return 1;
}

// ---- Onto the screen

namespace {

void ShowVideo(const WindowRecord& menu) {
  if (IsFullScreenVideo()) return;  // the video fills the screen
  const KRRect video = PlaceOf(menu, kVideoPlace);
  if (FilmPlays())
    StartFilmProgress();
  else
    StopFilmProgress();
  SetMasterWindow(video.left, video.top, video.right - video.left, video.bottom - video.top, 1, 1);
  DrawBackdrop(ghScrMemDC1, menu, menu.rcWindow);
  LayOver(ghScrMemDC1, ghScrMemDC2, ghScrMemDC1, menu.rcWindow);
  ClearArea(ghScrMemDC1, video);  // the video lies below the panel's picture
  if (FilmPlays()) DrawFilmProgress(ghScrMemDC1, menu);
  CopyArea(ghDC, ghScrMemDC1, menu.rcWindow);
}

void OpenWithEffect(const WindowRecord& menu) {
  const KRRect& window = menu.rcWindow;
  CopyArea(ghScrMemDC1, ghScrMemDC2, window);
  if (HDC ground = menu.hBGBitmap.get()) {
    KRBitBltEx(ghScrMemDC1, window.left, window.top, menu.Width(), menu.Height(), 49, ghScrMemDC2,
               window.left, window.top, menu.Width(), menu.Height(), ground, 0, 0, menu.Width(),
               menu.Height(), 0, 255);
  }
  constexpr int kSlot = 287;
  GodLight_DOWNTOUP(window, kSlot,
                    {.fSrcX = 0,
                     .fSrcY = 0,
                     .fSrcZ = 0,
                     .fSrcW = 4,
                     .fSrcH = 4,  //
                     .fDstX = 1.7f,
                     .fDstY = 0,
                     .fDstZ = 0,
                     .fDstW = 0.3f,
                     .fDstH = 0.3f,
                     .nSteps = 8,
                     .nCols = 5,
                     .nRows = 10,
                     .nReserved = 10,
                     .nTexWidth = 1024,
                     .nTexHeight = 1024});
  ShowPopUp(menu, kShowWhole);
  StartTune();
}

// The chosen song goes to the counter at the bottom right.
void FlyAway(WindowRecord& menu) {
  constexpr int kFrames = 15, kPause = 30000, kWidth = 660, kHeight = 68;
  const int row = int(menu.llUserData & 0xF), x0 = menu.rcWindow.left;
  const int y = menu.rcWindow.top + 100 + kSungRows.height * row;
  const int fall = (627 - kSungRows.height * row - menu.rcWindow.top) / kFrames;
  for (int i = 0; i < kFrames; ++i) {
    CopyArea(ghScrMemDC1, ghScrMemDC2, menu.rcWindow);
    const int w = std::min(kWidth - 45 * i, 1280 - x0 - 46 * i), h = kHeight - 2 * i;
    const int top = std::min(y + i * fall, menu.rcWindow.bottom - h);
    if (w > 0)
      KRBitBltEx(ghScrMemDC1, x0 + 46 * i, top, w, h, 49, ghScrMemDC2, x0, y, kWidth, kHeight, ghScrMemDC1,
                 x0 + 46 * i, top, w, h, 0, 0);
    ShowContent(menu, ghScrMemDC1, menu.rcWindow);
    GlidePause(kPause);
  }
}

// The row moves aside under the finger: it can be carried to another place now. ghScrMemDC6 keeps its
// picture.
void LiftRow(const WindowRecord& menu, int row) {
  constexpr int kFrames = 20, kPause = 500, kWidth = 660, kMoving = 500;
  const KRRect list = PlaceOf(menu, {0, kWaitingRows.firstRow, kWidth, menu.Height() - 80});
  const int top = kWaitingRows.firstRow + kWaitingRows.height * (row - 1);
  const KRRect lifted = PlaceOf(menu, {0, top, kWidth, top + kWaitingRows.height});
  for (int i = 0; i < kFrames; ++i) {
    CopyArea(ghScrMemDC6, ghScrMemDC2, list);
    ClearArea(ghScrMemDC6, lifted);
    CopyArea(ghScrMemDC6, ghScrMemDC2, {lifted.left + kMoving, lifted.top, lifted.right, lifted.bottom});
    KRBitBlt(ghScrMemDC6, lifted.left + i, lifted.top, kMoving, kWaitingRows.height, ghScrMemDC2, lifted.left,
             lifted.top);
    ShowContent(menu, ghScrMemDC6, list);
    GlidePause(kPause);
  }
}

void ShowButton(WindowRecord& menu, const Hotspot& button, int frame) {
  const KRRect place = PlaceOf(menu, button.rcHotspot);
  if (button.hBitmap) {
    const int w = place.right - place.left, h = place.bottom - place.top;
    ClearArea(ghScrMemDC2, place);
    KRBitBlt(ghScrMemDC2, place.left, place.top, w, h, button.hBitmap.get(), 0, frame * h);
  }
  const uint32_t group = GroupOf(button);
  const PicDcInfo& highlight = gSelectPng_st[kHighlight];
  if ((group != kSungRow && group != kRowAction) || !highlight.hDC) {
    ShowContent(menu, ghScrMemDC2, place);
    return;
  }
  // Its whole row lights up.
  const int row = int(group == kSungRow ? button.dwID & 0xF : button.dwID >> 4 & 0xF) - 1;
  const int top = group == kSungRow ? 68 + kSungRows.height * row : 180 + kWaitingRows.height * row;
  const KRRect line = PlaceOf(menu, {82, top, 82 + highlight.nWidth, top + highlight.nHeight});
  DrawBackdrop(ghScrMemDC1, menu, line);
  if (frame == 1) LayPicture(ghScrMemDC1, highlight, line.left, line.top);
  LayOver(ghDC, ghScrMemDC2, ghScrMemDC1, line);
}

}  // namespace

void SelectedTopmenuShowWindow(WindowRecord& menu, Hotspot* button, int32_t code) {
  if (button) {
    const int kind = code >> 8 & 0xFF;
    if (kind == 2 && GroupOf(*button) == kWaitingRow) LiftRow(menu, int(button->dwID & 0xF));
    if (kind == 0) ShowButton(menu, *button, code & 0xFF);
    return;
  }
  const int how = code & 0xFFFF;
  if (how == kShowFlyingRow) {
    FlyAway(menu);
    code = int32_t(SHOWNEXTANDPROCPAGE);
  }
  if (how == kShowWhole) OpenWithEffect(menu);
  if (how == kShowFullScreen) CopyArea(ghDC, ghScrMemDC, {0, 0, 1280, 720});
  if (menu.dwTopID == kSelectedVideoPopUp)
    ShowVideo(menu);
  else if (how != kShowWhole && !IsFullScreenVideo())
    ShowContent(menu, ghScrMemDC2, menu.rcWindow);
  if (WantsNeighbours(code) && menu.dwTopID != kSelectedVideoPopUp) PrepareNeighbours(menu);
}

}  // namespace ktv
