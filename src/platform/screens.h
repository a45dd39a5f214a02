// The two outputs: what each shows, and pictures of them.
#pragma once

#include "platform/surface.h"

namespace ktv {

enum Output { kPanel = 0, kTv = 1, kOutputs = 2 };

// The picture size of a graphics layer: 0 the panel's, 1 the TV's.
KMSurfaceInfo PlaneSize(int layer);

// The layer shows this 3-D frame until the next one or KM_SetGraphicsFramebuffer.
void ShowFrame(int layer, SurfaceRef frame);

// The whole output as the guests see it, scaled to the target.
void DrawOutput(int output, const Surface& target);

// The windows of a desktop, and their mouse and keys as the box's input devices.
void StartWindows();
void StopWindows();
bool AreWindowsOpen();  // and on a desktop, where somebody can touch them

}  // namespace ktv
