// What moves by itself in the selected songs: the bars beside the song that plays, and a film's progress.
#include <algorithm>

#include "device/worker.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/partner_players.h"
#include "platform/board.h"
#include "ui/lists/list_pages.h"
#include "ui/songs/menus/film_bar.h"
#include "ui/songs/menus/selected_songs_parts.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// Frames are left out while somebody else draws. Nobody who draws waits for these threads but by joining
// them.
template <typename Frame>
void WhenFree(Frame frame) {
  TryWindows held;
  if (held && IsSelectedSongsFree() && nFireAlarm != 1 && !IsFullScreenVideo())
    frame(gTopMenu[kSelectedSongsMenu]);
}

Worker gTune, gFilm;
SharedInt gTunePlays{0};

void DrawBars(const WindowRecord& menu, int phase) {
  constexpr int kHeights[] = {3, 4, 2, 1};  // quarters
  constexpr int kBar = 1;                   // in gSelectPng_st
  const PicDcInfo& bar = gSelectPng_st[kBar];
  if (!bar.hDC || menu.dwTopID != MODULE_TOPMENU_SELECTED) return;
  const KRRect place = PlaceOf(menu, {551, 106, 551 + 7 * bar.nWidth, 106 + bar.nHeight});
  ClearArea(ghScrMemDC6, place);
  for (int i = 0; i < 4; ++i) {
    const int height = bar.nHeight * kHeights[(phase + i) % 4] / 4;
    KRBitBlt(ghScrMemDC6, place.left + 2 * bar.nWidth * i, place.bottom - height, bar.nWidth, height, bar.hDC,
             0, 0);
  }
  // What else the header shows there stays below the bars.
  DrawBackdrop(ghBlurDC2, menu, place);
  LayOver(ghBlurDC2, ghScrMemDC2, ghBlurDC2, place);
  LayOver(ghDC, ghScrMemDC6, ghBlurDC2, place);
}

}  // namespace

void SetTunePlaying(bool playing) { gTunePlays = playing; }

void StartTune() {
  constexpr int kPause = 200;
  if (gTune.Running()) return;
  gTune.Start("playing tune", [](Worker& self) {
    for (int phase = 0; self.Wait(kPause); phase = (phase + 1) % 4) {
      if (gTunePlays) WhenFree([phase](const WindowRecord& menu) { DrawBars(menu, phase); });
    }
  });
}

void StopTune() {
  gTunePlays = 0;
  gTune.Stop();
}

// ---- Films

namespace {

void FollowFilm(Worker& self) {
  constexpr int kUntilJumped = 600, kFrame = 50;
  gnMovieProgressBarOffset = 0;
  while (ShowMovieProgressBarThreadExit && self.Wait(kFrame)) {
    if (gSelectedSongsPen.state == kPenJumped) {
      gSelectedSongsPen.state = kPenIdle;
      if (!self.Wait(kUntilJumped)) return;
    }
    if (!FilmPlays()) continue;
    uint32_t time = 0;
    KM_MpegDecoderGetVideoPts(0, &time);
    if (gSelectedSongsPen.state == kPenDragsPage) {
      gnMovieViewTime = uint32_t(std::max<int>(gnMovieMoveViewTime, 0));
    } else if (time != gnMoviePtsJumpSave) {
      FollowFilmTime(gnMovieProgressBarOffset, gnMovieViewTime, gnMovieTotalTimeLength);
    }
    WhenFree([](const WindowRecord& menu) {
      if (menu.dwTopID != kSelectedVideoPopUp) return;
      const KRRect bar = FilmBarPlace(PlaceOf(menu, kVideoPlace));
      const KRRect times = {bar.left, bar.bottom, bar.right, BodyOf(menu).bottom - 10};
      ClearArea(ghScrMemDC6, bar);  // the film shines through
      DrawBackdrop(ghScrMemDC6, menu, times);
      DrawFilmProgress(ghScrMemDC6, menu);
      CopyArea(ghDC, ghScrMemDC6, bar);
      CopyArea(ghDC, ghScrMemDC6, times);
    });
    if (gnMovieRepeatTimeLength > 0 && gnMovieLeftTimeAfterPayment < 1) {
      gnMovieLeftTimeAfterPayment = 0;
      return;
    }
  }
}

}  // namespace

void StartFilmProgress() {
  if (gFilm.Running()) return;
  ShowMovieProgressBarThreadExit = 1;
  gFilm.Start("film progress", FollowFilm);
}

void StopFilmProgress() {
  ShowMovieProgressBarThreadExit = 0;
  gFilm.Stop();
}

void DrawFilmProgress(HDC to, const WindowRecord& menu) {
  DrawFilmBar(to, PlaceOf(menu, kVideoPlace), gnMovieProgressBarOffset);
  Canvas canvas(to);
  canvas.Write(700, 550, FilmClock(gnMovieViewTime, true), {.size = 20, .laidOut = true}, 900);
  if (gnMovieRepeatTimeLength > 0)
    canvas.Write(990, 550,
                 "点播剩余时间:" + FilmClock(uint32_t(std::max<int>(gnMovieLeftTimeAfterPayment, 0)), true),
                 {.size = 20, .colour = 0xFFA1A1A1}, 1240);
}

}  // namespace ktv
