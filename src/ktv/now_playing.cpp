#include "ktv/now_playing.h"

#include "ktv/play_state.h"

namespace ktv {

static std::atomic<PlayingVideo> gPlace{PLAYING_NONE};
static std::atomic<int> gType{VIDEO_NONE}, gSong{0};
static std::atomic<bool> gEndsUncounted{false}, gIntervalAdPlays{false}, gMainBoxHasSaidIt{false};

NowPlaying WhatPlays() { return {gPlace, gType, gSong}; }

template <int... types>
static bool PlaysOneOf() {
  const int type = WhatPlays().type;
  return ((type == types) || ...);
}

bool FilmPlays() {
  constexpr int kOtherFilm = 4;  // a main box of another kind may name it
  return PlaysOneOf<SONGPLAY_MOVIE, SONGPLAY_SMMOVIE, kOtherFilm>();
}
bool FilmOrPartnerPlays() { return FilmPlays() || PlaysOneOf<SONGPLAY_URLMOVIE, SONGPLAY_DAMSONG>(); }
bool ConfessionPlays() { return PlaysOneOf<SONGPLAY_CONFESS, SONGPLAY_CONFESS2>(); }
bool SingingGamePlays() { return PlaysOneOf<SONGPLAY_GAME, VIDEO_GAMERESULT>(); }
bool SoundSongPlays() { return PlaysOneOf<VIDEO_WAV, VIDEO_MP3>(); }

bool SongPlays() { return WhatPlays().place == PLAYING_SONG; }
bool QueuePlays() { return SongPlays() || WhatPlays().place == PLAYING_FILM; }
bool VenuesVideoPlays() { return WhatPlays().place == PLAYING_OTHER; }

bool IntervalAdPlays() { return gIntervalAdPlays; }

bool EndsUncounted() { return gEndsUncounted; }

void SayItBeginsAgain() { gEndsUncounted = true; }
void SayWhatOpens(int type) {
  gType = type;
  gEndsUncounted = false;
}
void SayPlace(PlayingVideo place) { gPlace = place; }
void SayWhatPlays(NowPlaying what) {
  gPlace = what.place;
  gType = what.type;
  gSong = what.song;
  if (what.type != VIDEO_NONE) gEndsUncounted = false;
}
void SayItHasEnded() {
  SayPlace(PLAYING_NONE);
  gSong = 0;
  int package = VIDEO_SONGIMAGE;  // the decoder is heard again
  gType.compare_exchange_strong(package, VIDEO_NONE);
}
void SayNothingPlays() { SayWhatPlays({}); }
void SayIntervalAdPlays() { gIntervalAdPlays = true; }
bool SayIntervalAdIsOver() { return gIntervalAdPlays.exchange(false); }

void LeaveSingingGame() {
  for (int game : {int(SONGPLAY_GAME), int(VIDEO_GAMERESULT)})
    if (gType.compare_exchange_strong(game, VIDEO_NONE)) gEndsUncounted = true;
}
bool FollowMainBox(int type) {
  const bool isFirst = !gMainBoxHasSaidIt.exchange(true);
  return gType.exchange(type) != type || isFirst;
}
bool MainBoxPlaysNone() { return gMainBoxHasSaidIt && gType == VIDEO_NONE; }

}  // namespace ktv
