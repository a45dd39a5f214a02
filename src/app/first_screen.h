// The last steps of the loading: backgrounds, pictures that stand for missing ones, and the screen itself.
#pragma once

#include <vector>

namespace ktv {

// Steps of the loading: 0, or the code of an error picture.
int LoadDefaultPictures();
int LoadRoomTemplate();  // the look that the venue chose for this room
int BuildScreen();
int LockClosedRoom();

void GetCustomVideo();
extern std::vector<char> gpDefaultSongPic;  // a BMP file

}  // namespace ktv
