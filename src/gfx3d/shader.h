// The GL programs, and how a thread comes to draw with them.
#pragma once

#include <cstdint>
#include <string>

namespace ktv {

// A program with the places of its inputs.
struct ShaderProgram {
  uint32_t program;
  int32_t position_loc, att_color_loc, texcoord_loc;
  int32_t color_loc, use_attcolor_loc, projection_matrix_loc, modelview_matrix_loc, texture_loc;
  int32_t pixelSizeLoc, directionLoc, weightsLoc;  // of the blur
};

// Bind the calling thread's context of a plane and return its program; null: no GL here. A program's values
// belong to every context that draws with it, and one context may miss what another one wrote: so each has
// programs of its own.
const ShaderProgram* ObjectProgram(int plane);
const ShaderProgram* BlurProgram();

// How a draw meets what lies below it: by its alpha, the state in which every context stays, or in its place.
void BlendOver();
void BlendReplace();

// Any context will do for textures, since all share them. False: no GL here.
bool BindForTextures(int plane);
// Ends GL work: other threads see it. Outside a frame the context goes to whoever needs one next, since each
// takes some MB and keeps the textures that it has drawn last, also those of a closed page.
void HandOver();

// The thread has begun a frame and not shown it yet. Until then its GL work need not reach other threads.
extern thread_local bool tFrameBegun;

// A shader's text from /home/Shaders/, to try one out. Empty: no such file.
std::string readShaderSource(const char* name);

}  // namespace ktv
