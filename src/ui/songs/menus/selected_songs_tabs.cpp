// One tab of the selected songs slides out for another, the singers behind their songs.

#include <cstdlib>

#include "device/clock.h"
#include "ktv/play_state.h"
#include "ktv/records.h"
#include "ui/songs/menus/selected_songs_parts.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/font.h"
#include "widget/texts.h"

namespace ktv {

namespace {

struct Layers {
  int names, singers;  // their first rows, from the pop-up's top
};
constexpr Layers kWaitingLayers = {190, 174}, kSungLayers = {89, 119};
constexpr int kRowHeight = 87, kTextLeft = 30, kTextRight = 360;

void WriteSong(const WindowRecord& menu, const SongEntry& song, const Layers& at) {
  const int left = menu.rcWindow.left + kTextLeft, right = menu.rcWindow.left + kTextRight,
            top = menu.rcWindow.top;
  Canvas(ghScrMemDC5)
      .Write(left, top + at.names, song.szSongName, {.size = 27, .colour = ColorID2RGB(1)}, right);
  Canvas(ghScrMemDC6).Write(left, top + at.singers, SingerName(song.ActorNm), {0, 16}, right);
}

void WriteHeader(const WindowRecord& menu) {
  constexpr int kNowPlaying = 81;
  constexpr Layers kHeader = {103, 140};
  SongEntry playing;
  if (!GetSongList(0, gbNeedPlayed, playing)) return;
  const KRRect& at = menu.rcWindow;
  Canvas(ghScrMemDC5)
      .Write(at.left + kTextLeft, at.top + 80, UserText(kNowPlaying), {LanguageFont(0), 16},
             at.left + kTextRight);
  WriteSong(menu, playing, kHeader);
}

void SlideSingersIn(const WindowRecord& menu, HDC work, HDC page) {
  constexpr int kSteps = 50, kPause = 3, kRight = 380;
  const int first = menu.dwTopID == MODULE_TOPMENU_SELECTED ? kWaitingLayers.names
                    : menu.dwTopID == kSungSongsPopUp       ? kSungLayers.names
                                                            : 0;
  const KRRect rows = PlaceOf(menu, {2, first, kRight, kRowsEnd});
  const int height = rows.bottom - rows.top;
  for (int shift = kSteps - 1; shift >= 0; --shift, SleepMs(kPause)) {
    const int x = rows.left + shift, width = rows.right - x;
    CopyArea(work, page, rows);
    KRBitBltEx(work, x, rows.top, width, height, 49, ghScrMemDC6, rows.left, rows.top, width, height, work, x,
               rows.top, width, height, 0, 255);
    ShowContent(menu, work, rows);
  }
}

}  // namespace

void DrawSongAndActorNameForChangingHeadTags(WindowRecord& menu) {
  if (menu.dwTopID == kSelectedVideoPopUp) return;
  std::vector<ListedSong> rows;
  UpdateSelectedSongs(menu, rows);
  NoteSeenSongs(menu, rows);
  ClearArea(ghScrMemDC5, menu.rcWindow);
  ClearArea(ghScrMemDC6, menu.rcWindow);
  ShowTopModuleHotspot(ghScrMemDC5, menu);
  const bool waits = menu.dwTopID == MODULE_TOPMENU_SELECTED;
  for (Layers at = waits ? kWaitingLayers : kSungLayers; const ListedSong& row : rows) {
    WriteSong(menu, row.song, at);
    at = {at.names + kRowHeight, at.singers + kRowHeight};
  }
  if (waits) WriteHeader(menu);
}

void KM_SELECTEDSINGEDMTVFORCHANGINGPAGE(HDC work, HDC oldPage, HDC newPage, const KRRect& area,
                                         int direction) {
  constexpr int kStep = 10;
  if (!direction || !gpCurTopMenu) return;
  const int x = area.left, y = area.top, width = area.right - x, height = area.bottom - y;
  const HDC left = direction > 0 ? newPage : oldPage, right = direction > 0 ? oldPage : newPage;
  for (int moved = kStep; moved < width; moved += kStep) {
    const int seam = direction > 0 ? moved : width - moved;
    KRBitBlt(work, x, y, seam, height, left, x + width - seam, y);
    KRBitBlt(work, x + seam, y, width - seam, height, right, x, y);
    ShowContent(*gpCurTopMenu, work, area);
  }
  ShowContent(*gpCurTopMenu, newPage, area);
  SlideSingersIn(*gpCurTopMenu, work, newPage);
}

}  // namespace ktv
