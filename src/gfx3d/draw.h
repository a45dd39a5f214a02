// The one way in which every object is drawn, and the record of what its uses do differently.
#pragma once

#include "gfx3d/object.h"

namespace ktv {

struct DrawStyle {
  bool flat = false;                     // replaces what lies below it, its transparent parts included
  float pivotX = 0, pivotY = 0;          // units from the centre: turns about x or y happen there
  bool turnedReflection = false;         // the mirror image turns about the same place
  bool vertexColours = true;             // rims and mirror images fade out
  bool oddReflection = true;             // a mirror image 344 pixels wide shows only the first 302 columns
  float stretch = 1;                     // in x, the mirror image excepted
  const ESMatrix* projection = nullptr;  // in place of the display's
  const ESMatrix* whole = nullptr;       // moves the object after its own turns
  bool particle = false;  // stands at x, y (units from the centre of the screen), turned by 45 degrees
  float x = 0, y = 0, size = 1, fade = 1;
};

// On the object's display, in the calling thread's context. The caller holds the plane's lock.
void DrawObject(const GFX3D_Object& object, const DrawStyle& style);

// Shadow of a light (x, y, z, w) on a plane.
void ShadowMatrix(ESMatrix* result, const float (&plane)[4], const float (&light)[4]);

}  // namespace ktv
