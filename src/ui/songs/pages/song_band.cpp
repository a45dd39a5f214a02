#include "ui/songs/pages/song_band.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "gfx3d/object.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/list_frame.h"
#include "ui/songs/fly_to_list.h"
#include "ui/songs/pages/song_kinds.h"
#include "ui/songs/pages/song_module.h"
#include "ui/songs/pages/song_page.h"
#include "ui/window/frame.h"
#include "ui/window/pictures.h"

namespace ktv {

SharedInt gnViewSongFirstPageCurDate{0};

namespace {

constexpr int kHighlight = 346, kNameButton = 1001;
constexpr int kLeft = 40, kTop = 130;

std::mutex listLock;
SongListPtr songs;

// The picture of the pressed button for a whole name.
void MakeNameButton() {
  const PicDcInfo& picture = gSongNameDcInfo_st[3];
  const int width = picture.nWidth, height = picture.nHeight / 2;
  if (!picture.hDC || gh3DObject[kNameButton]) return;
  MakePictureSlot(kNameButton, width, height);
  GFX3D_Image_Update(gh3DImage[kNameButton], picture.hDC, 0, height, width, height);
}

void DrawPress(const Hotspot& cell) {
  const int x = cell.rcHotspot.left + gpCurClientView->rcWindow.left - SongBand().InColumn();
  const int y = cell.rcHotspot.top + gpCurClientView->rcWindow.top;
  if (gCellPress.onWholeName)
    PutObject(kNameButton, x + WholeNameButton().left, y + WholeNameButton().top);
  else
    PutObject(kHighlight, x - 12, y - 12);
}

}  // namespace

ColumnBand& SongBand() {
  static ColumnBand band("songs", {.rows = kSongRows,
                                   .left = kLeft,
                                   .top = kTop,
                                   .width = kSongColumnWidth,
                                   .height = kSongColumnHeight,
                                   .pitch = kColumnPitch,
                                   .slot = 82,
                                   .places = 15,
                                   .before = 6});
  return band;
}

void StartSongBand(WindowRecord& view, int end) {
  auto list = std::make_shared<const SongList>(view, *KindOf(view).form);
  MakeNameButton();
  {
    std::lock_guard held(listLock);
    songs = list;
  }
  SongBand().Start(view,
                   {.columns = (list->Size() + kSongRows - 1) / kSongRows,
                    .onScreen = SongsOnScreen() / kSongRows,
                    .first = gnViewSongFirstPageCurDate / kSongRows,
                    .end = end,
                    .paint = [list](HDC to, int column) { PaintSongColumn(*list, column * kSongRows, to); }},
                   DrawViewPageCount);
}

void EndSongBand() {
  {
    std::lock_guard held(listLock);
    songs.reset();
  }
  SongBand().End();
}

SongListPtr SongsOfPage() {
  std::lock_guard held(listLock);
  return songs;
}

int FirstSongOnScreen() { return SongBand().First() * kSongRows; }
int SongsOnScreen() { return PageHasKeyboard() ? kSongsOnPage - kSongRows : kSongsOnPage; }

void DrawSongFrame(const Hotspot* highlighted) {
  FrameLock frame;
  BeginListFrame();
  SongBand().Draw();
  if (highlighted && gpCurClientView) DrawPress(*highlighted);
  const int scrolled = SongBand().Offset();
  if (scrolled < kColumnPitch) DrawSongModule(kLeft - scrolled, kTop);
  PutEdge();
  DrawDownloadingTip(scrolled);
  if (PageHasKeyboard()) Key3DDrawDisplay();
}

void ShowSongFrame(const Hotspot* highlighted) {
  FrameLock frame;
  DrawSongFrame(highlighted);
  ShowListFrame();
}

void DrawViewPageCount() {
  SongListPtr list = SongsOfPage();
  if (!list || list->Size() == 0) return DrawPageCounter(0, 0);
  // The recommendation takes the first column's place.
  const int perPage = SongsOnScreen(), before = -gnViewSongFirstPageCurDate;
  const int total = (list->Size() + before + perPage - 1) / perPage;
  const int page = (FirstSongOnScreen() + before) / perPage + 1;
  DrawPageCounter(SongBand().OnLastPage() ? total : std::clamp(page, 1, total), total);
}

}  // namespace ktv
