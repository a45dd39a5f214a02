// The partner's film service: his server, and his player, which is a projector in the room or a library that
// the box loads. Every request waits for its answer.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "device/box.h"

namespace ktv {

class Worker;

// ---- The service

extern std::string gzMovieAppSvrIp;  // "address:port", empty: none. Set once, at the start
void StartFilmService();             // after that; the service is on once cloud and partner have agreed
void StopFilmService();              // ends its threads and switches it off
bool IsHaveSMServer();

enum FilmAppState { kFilmAppUnknown = 0, kFilmAppRegistered = 1, kFilmAppBound = 2 };
extern SharedInt gnMovieAppState;  // the partner's films are sold only when the box is bound to its room
extern char gzMovieAppID[64], gzMovieRoomID[32];

struct MControlRoomInfo {
  std::string rid, name, szStbIp;
  int devtype = 0, state = 0, seqnum = 0;
};

// Not 0: done.
int StbAppRegForMControl(const char* appId, const char* appName, bool* isAnswered = nullptr);
int StbAppUnregForMControl(const char* appId);
int StbAppBindForMControl(const char* appId, const char* roomId);
int StbAppUnbindForMControl(const char* appId);
std::vector<MControlRoomInfo> StbAppGetRoomsForMControl(const char* appId);

struct FilmPermission {
  bool mayPlay = false;
  std::string reason;  // of a refusal, for the guest; may be empty
};
FilmPermission StbAppCheckMovieCanPlay(const std::string& fileId);

// ---- The player

enum FilmPlayerState {
  MCONTROL_NOTHING = 0,
  MCONTROL_READY = 1,  // also while a request is on its way; no song can change then
  MCONTROL_PLAYING = 2,
  MCONTROL_PAUSE = 3,
  MCONTROL_STOP = 4,
  MCONTROL_READYPAUSE = 5,
  MCONTROL_READYEXIT = 6
};
extern SharedInt gnStbMControlState;
bool PartnersFilmPlays();               // or is paused
extern SharedInt gnMoviePlayerState;    // 1: a request waits for the player's answer
extern SharedInt gnMovieMoviePlayTime;  // seconds

enum FilmControl { kFilmPlay = 0, kFilmStop = 1, kFilmPause = 2, kFilmResume = 3 };
// Not 0: the player has taken the request.
int StbAppMControl(const char* appId, int control, const char* fileId, int startSeconds);
bool SwitchPartnersFilm(FilmControl to);             // kFilmPause or kFilmResume. False: the player refuses
int StbAppMControlGetPlaystate(const char* roomId);  // renews gnStbMControlState and gnMovieMoviePlayTime
int StbAppMControlChangeVolume(int volume);
int StbAppMControlChangeChannel(int channel);
bool StbSMMovieJumpByTime(int seconds);  // the partner's film that plays goes on there. False: it does not

// ---- The player's library

constexpr char kPlayerDigestSetting[] = "PlayerLibSha256";  // no other library is ever opened
bool StartPlayerLibrary();                                  // fetches, opens and starts it
void StopPlayerCommands();
void playth(Worker& self);  // takes the library's data without showing them

struct NetDataBlock {
  uint8_t data[65424];
  int32_t length;
  int32_t flag;  // 1: the film has no more data
};
static_assert(sizeof(NetDataBlock) == 65432);
// Null: not loaded.
extern int (*PlaygetfromNet_data_dy)(NetDataBlock* block, int wait);  // -1: nothing yet
extern int (*PlayerSetTimeFlag_dy)(int seconds, int state);           // state 0 playing, 2 stopped

}  // namespace ktv
