// Pictures that the TV shows as the windows do. They are loaded once, while the box starts
// (ui/window/pictures.h), and never change again: read them without a lock. A picture that the venue lacks is
// null; those of the web server may come later.
#pragma once

#include <atomic>

#include "widget/image.h"

namespace ktv {

extern KRImage*
    gpPngPic[200];  // of the room's skin, by number (the names stand in ui/skin/skin_pictures.cpp)
extern std::atomic<KRImage*> gpApachePic[60];  // of the web server's folder STBPic, by number

extern std::atomic<KRImage*> gpImageGreetingMsgPic[37];  // 0 the card, 1 to 36 the faces
extern std::atomic<KRImage*> gpImageUserMsgPic[4];       // the rows of ranks 1 to 3, their board

}  // namespace ktv
