// Contest songs: works that guests of this venue have sent in, and what others give for them.
#pragma once

#include "device/box.h"
#include "ui/services/recordings/records.h"
#include "ui/window/window.h"

namespace ktv {

extern SharedInt
    gnSquareSongType;    // the list that is shown: 0 what was searched for, 1 the hottest, 2 the newest
void LoadSquareSongs();  // what is missing of a list that came in part

SquareSongRecord ContestSong(int record);  // of the list that is shown; all zero: there is none

enum ContestMark : int { kFlowerMark = 1, kSecondMark = 2 };
int GiveMark(int record, ContestMark mark);  // 1 done, 2 too many today, 3 the guest's own song, -2 no server
struct MarkTexts {
  const char *done, *tooMany, *ownSong, *failed;
};
void TellHowItWent(int status, const MarkTexts& texts);

// Pop-ups that no button opens yet: the choice of the list, and a song with the code that takes it onto a
// phone.
void TopMenuSquareSongTypeCreate(WindowRecord& menu);
void TopMenuSquareSongCreate(WindowRecord& menu);  // of the record in the page's llUserData

}  // namespace ktv
