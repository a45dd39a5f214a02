// The cards of the singer page, slots 0 to 74 and 98 to 101: the contest's pages use them too.
#pragma once

#include "gfx3d/display.h"
#include "ui/window.h"

namespace ktv {

int CreateActorImages(GFX3D_Display* display, WindowRecord& view);  // only where a slot is empty
int CreateActorObjects(GFX3D_Display* display, WindowRecord& view);

}  // namespace ktv
