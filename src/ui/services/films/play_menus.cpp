// What stands between a film's page and the queue when nothing is to be paid: refusals, the trailer, and the
// hint that the film has been added.

#include <cstdlib>

#include "ktv/cloud/film_service.h"
#include "ktv/live_camera.h"
#include "ktv/net/media_paths.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/room/room_state.h"
#include "ui/bars/playback_bar.h"
#include "ui/services/films/films.h"
#include "ui/services/films/home.h"
#include "ui/services/films/look.h"
#include "ui/services/films/purchase.h"
#include "ui/songs/menus/preview.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "widget/window_ids.h"

namespace ktv::films {

namespace {

constexpr char kNotDownloaded[] = "电影未下载 !!";

bool Refuse(std::string_view why) {
  if (!why.empty()) KRMessageBox(why, kFailure);
  return true;
}

const char* WhatForbidsTrailer(const MovieDetailInfo* film) {
  if (!gRoom.TakesOrders()) return "未开台 无法播放视频!!";
  if (gKtvNetVideo.nType == kRedPacketVideo) return "正在播放视频【红包】，不可预览";
  if (!film) return "";
  if (film->szMoviePreFile.empty()) return kNotDownloaded;
  if (LivePictureIsOn() || gKtvNetVideo.video.Get()) return "正在直播，不能播放视频!!";
  return nullptr;
}

int DrawHint(WindowRecord& menu, int) {
  const std::string text = menu.dwTopID == MODULE_TOPMENU_MOVIE_ADDED
                               ? "电影已被添加到已选列表，请在已选歌曲中查看"
                           : *menu.czNavigation ? menu.czNavigation
                                                : "支付已成功，请选择已点播电影进行观看";
  const KRRect body = BodyOf(menu);
  const TextStyle style = LaidOut(22, kOrange);
  Canvas canvas(BeginPopUp(menu));
  canvas.WriteCentred((body.left + body.right) / 2, (body.top + body.bottom - style.size) / 2 - 2,
                      canvas.Fit(text, style, body.right - body.left), style);
  return 1;
}

}  // namespace

void OpenMainPage() {
  gnCurLable = 0;
  SwitchView(kMainView);
}

bool RefusesOrder() { return !gRoom.TakesOrders() && Refuse("未开台 无法点播电影!!"); }

bool RefusesFilm(const SongEntry& film) {
  if (film.MvFlg != SONGPLAY_SMMOVIE) return film.MvUrl.empty() && Refuse(kNotDownloaded);
  const FilmPermission partner = StbAppCheckMovieCanPlay(film.MvUrl);
  return !partner.mayPlay && Refuse(partner.reason);
}

void PlayTrailer(const MovieDetailInfo* film) {
  if (const char* why = WhatForbidsTrailer(film))
    Refuse(why);
  else
    OpenTrailer(ServerAddress(kDiskPath, film->szMoviePreFile).c_str(), film->szMovieName,
                film->nMoviePreFileLength);
}

bool AddFilm(const SongEntry& film, FilmTurn turn, bool isCounted) {
  if (!QueueFilm(film, turn)) return false;
  if (isCounted) CountFilmPlay(film);
  RestartPlaybackBar();
  return true;
}

void ShowAddedHint() { OpenTopMenu(kMovieAddedMenu, {.top = MODULE_TOPMENU_MOVIE_ADDED}); }

}  // namespace ktv::films

void ktv::TopMenuAlreadySelectedHintCreate(WindowRecord& menu) {
  constexpr int kHintPicture = 8;
  menu.pHotspot = std::make_shared<HotspotList>();
  if (HDC picture = gNewMovieDetail_Pic[kHintPicture].hDC) menu.hBGBitmap = BorrowedPicture(picture);
  SetUpPopUp(menu,
             {.place = {324, 233, 991, 466},
              .shadows = {87, 82, 80, 87},
              .staysAgainst = [](const WindowRecord& window) -> uint8_t {
                return window.dwTopID == MODULE_TOPMENU_MOVIE_PAYDONE ? kOtherPage : 0;
              },
              .closed = films::ReloadHome},
             {.Draw = films::DrawHint});
}
