// Badges over the video that tell what the guests' keys did, and the pictures of microphones, staff calls and
// the venue.
#pragma once

#include <array>

#include "device/box.h"
#include "device/lock.h"
#include "widget/image.h"

namespace ktv {

struct EventObject;

// ---- The microphone badge: set the picture's number, then the event. The skin's loading fills the pictures.
extern EventObject* gMikeThread;
extern CriticalSection gMikeTypeMutex;  // guards gMikePicType and gpMikeImage
extern int gMikePicType;                // 1 to 5
extern std::array<PicturePtr, 5> gpMikeImage;
void ShowMicrophoneBadge(int picture);

// ---- Threads, started by the compositor
void StartStatusThreads();

}  // namespace ktv
