#include "ktv/now_playing.h"

namespace ktv {

NowPlaying WhatPlays() { return {PlayingVideo(nPlayingVideoType.load()), gnCurrentVideoPlayType}; }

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

void SayWhatOpens(int type) { gnCurrentVideoPlayType = type; }
void SayPlace(PlayingVideo place) { nPlayingVideoType = place; }
void SayWhatPlays(NowPlaying what) {
  nPlayingVideoType = what.place;
  gnCurrentVideoPlayType = what.type;
}
void SayItHasEnded() {
  SayPlace(PLAYING_NONE);
  int package = VIDEO_SONGIMAGE;  // the decoder is heard again
  gnCurrentVideoPlayType.compare_exchange_strong(package, VIDEO_NONE);
}
void SayNothingPlays() { SayWhatPlays({}); }

void LeaveSingingGame() {
  int game = SONGPLAY_GAME;
  gnCurrentVideoPlayType.compare_exchange_strong(game, VIDEO_NONE);
}
bool FollowMainBox(int type) { return gnCurrentVideoPlayType.exchange(type) != type; }

}  // namespace ktv
