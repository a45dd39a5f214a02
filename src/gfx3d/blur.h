// Frosted backgrounds.
#pragma once

namespace ktv {

// Blurs an area of ghBlurDC2 into the same area of ghBlurDC. The top-left fifth of both contexts is scratch
// space. Call it again with the result for a stronger blur.
void GFX3D_DrawBlurAndGetDC(int x, int y, int width, int height);

}  // namespace ktv
