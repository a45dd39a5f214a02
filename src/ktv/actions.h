// Slow work that windows and the player ask for without waiting. The program's action thread does it.
#pragma once

namespace ktv {

enum Action : int {
  kNoAction = 0,
  kPhoneSongAdded = 1,
  kNextSongBegins = 2,
  kWeatherIsDrawn = 3,
  kFilmTips = 4,
  kRoomCodes = 5,  // the room's QR codes, when the room is open and they are not current
  kModuleList = 6,
};
void RequestAction(int type);         // a later request replaces one that nobody has taken yet
int WaitForAction(int milliseconds);  // takes one: kNoAction when the time is up

}  // namespace ktv
