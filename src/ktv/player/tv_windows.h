// Where the song's video stands on the TV while the room's camera is shown too.
#pragma once

#include "platform/board.h"

namespace ktv {

KMRect SmallTvWindow();  // of two pictures, the one that stands over the other

enum class WindowsFor { kSongChange, kStart };
void PlaceTvWindows(WindowsFor what);        // by the camera's show type
void PlaceTvWindowsForCamera(int showType);  // it becomes the camera's show type
// For a video of a guest's phone (NetVideoType): beside the song, or with the camera in place of the song.
void PlaceTvWindowsForPhone(int netVideoType);

}  // namespace ktv
