// The projector's film player.
#pragma once

#include <cstdint>
#include <optional>

#include "device/box.h"

namespace ktv {

extern SharedInt
    gnStbMControlState;  // 0 nothing, 1 ready: it controls the playing, 2 playing, 3 paused, 4 stopped
enum FilmControl { kFilmPlay = 0, kFilmStop = 1, kFilmPause = 2, kFilmResume = 3 };
// Not 0: the player has taken the request.
int StbAppMControl(const char* appId, int control, const char* fileId, int startSeconds);
int StbAppMControlGetPlaystate(const char* roomId);  // renews gnStbMControlState and gnMovieMoviePlayTime
void StbAppMControlChangeVolume(int volume);
void StbSMMovieJumpByTime(int seconds);  // the partner's film that plays goes on there
extern char gzMovieAppID[64], gzMovieRoomID[32];
extern SharedInt gnMovieAppState;       // 0 not registered, 1 registered, 2 bound to the room
extern SharedInt gnMoviePlayerState;    // 1: a request waits for the player's answer
extern SharedInt gnMovieMoviePlayTime;  // seconds

// The library of the partner's films in memory. Null: not loaded.
struct NetDataBlock {
  uint8_t data[65424];
  int32_t length;
  int32_t flag;  // 1: the film has no more data
};
static_assert(sizeof(NetDataBlock) == 65432);
extern int (*PlaygetfromNet_data_dy)(NetDataBlock* block, int wait);  // -1: nothing yet
extern int (*PlayerSetTimeFlag_dy)(int seconds, int state);           // state 0 playing, 2 stopped

// Seconds that the room may still watch the film; nothing: not known.
std::optional<int> PaidSecondsOfFilm(int filmId);  // of the venue's own films
std::optional<int> PaidSecondsOfPartnerFilms();

}  // namespace ktv
