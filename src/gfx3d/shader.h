// The GL programs, and how a thread comes to draw with them.
#pragma once

#include <cstdint>

namespace ktv {

struct GFX3D_Display;

// A program with the places of its inputs. A value of a program belongs to every context that uses it, and a
// context may miss what another one wrote: so each thread has programs of its own.
struct ShaderProgram {
  uint32_t program;
  int32_t position_loc, att_color_loc, texcoord_loc;
  int32_t color_loc, use_attcolor_loc, projection_matrix_loc, modelview_matrix_loc, texture_loc, fade_loc;
  int32_t pixelSizeLoc, directionLoc, radiusLoc, weightsLoc;  // of the blur
};

// Bind the calling thread's context of a plane. They return its program, or null where there is no GL.
const ShaderProgram* ObjectProgram(int plane);
const ShaderProgram* BlurProgram();

// Any context will do for textures, since all share them. False: no GL here.
bool BindForTextures(int plane);

}  // namespace ktv
