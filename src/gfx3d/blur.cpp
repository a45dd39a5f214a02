#include "gfx3d/blur.h"

#include <GLES2/gl2.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "device/lock.h"
#include "gfx3d/matrix.h"
#include "gfx3d/shader.h"
#include "platform/board.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {
namespace {

constexpr int kReduction = 5;
constexpr int kTaps = 24;  // pixels of the reduced picture to each side; the shader takes as many

// A bell curve over the taps to one side, a third of them wide; centre and both sides add up to 1. Every
// pixel takes part: a curve with gaps shows through as stripes.
void calculateGaussianWeights(int count, float* weights) {
  float total = 0;
  for (int i = 0; i < count; ++i) {
    const float distance = 3.0f * i / (count - 1);
    weights[i] = std::exp(-distance * distance / 2);
    total += i == 0 ? weights[i] : 2 * weights[i];
  }
  for (int i = 0; i < count; ++i) weights[i] /= total;
}

// Two small pictures beside the frame, so that a frame that is being drawn or shown stays as it is.
class Workshop {
 public:
  Workshop(int width, int height) : width_(width), height_(height) {
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &frame_);
    glGetIntegerv(GL_VIEWPORT, viewport_);
    glGetIntegerv(GL_SCISSOR_BOX, scissor_);
    depthTest_ = glIsEnabled(GL_DEPTH_TEST);
    glGenTextures(2, textures_);
    glGenFramebuffers(1, &target_);
    glBindFramebuffer(GL_FRAMEBUFFER, target_);
    glViewport(0, 0, width, height);
    glScissor(0, 0, width, height);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glDisable(GL_BLEND);
  }
  ~Workshop() {
    glBindFramebuffer(GL_FRAMEBUFFER, frame_);
    glDeleteFramebuffers(1, &target_);
    glDeleteTextures(2, textures_);
    glViewport(viewport_[0], viewport_[1], viewport_[2], viewport_[3]);
    glScissor(scissor_[0], scissor_[1], scissor_[2], scissor_[3]);
    if (depthTest_) glEnable(GL_DEPTH_TEST);
    glEnable(GL_BLEND);
  }

  void Load(int32_t surface) {  // its top-left corner
    for (GLuint texture : textures_) {
      glBindTexture(GL_TEXTURE_2D, texture);
      private_glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, width_, height_, 0, GL_RGBA, GL_UNSIGNED_BYTE, surface,
                           reinterpret_cast<void*>(&glTexImage2D));
      for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_2D, filter, GL_NEAREST);
      for (GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTexParameteri(GL_TEXTURE_2D, wrap, GL_CLAMP_TO_EDGE);
    }
  }

  void Pass(const ShaderProgram& program, int from, float directionX, float directionY) {
    // Row 0 of a texture is row 0 of the target: nothing has to be turned.
    static constexpr float corners[][4] = {{-1, -1, 0, 0}, {1, -1, 1, 0}, {1, 1, 1, 1}, {-1, 1, 0, 1}};
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, textures_[1 - from], 0);
    glBindTexture(GL_TEXTURE_2D, textures_[from]);
    glUniform2f(program.directionLoc, directionX, directionY);
    for (int location : {program.position_loc, program.texcoord_loc}) glEnableVertexAttribArray(location);
    glVertexAttribPointer(program.position_loc, 2, GL_FLOAT, GL_FALSE, sizeof corners[0], &corners[0][0]);
    glVertexAttribPointer(program.texcoord_loc, 2, GL_FLOAT, GL_FALSE, sizeof corners[0], &corners[0][2]);
    glDrawArrays(GL_TRIANGLE_FAN, 0, 4);
  }

 private:
  const int width_, height_;
  GLint frame_ = 0, viewport_[4], scissor_[4];
  bool depthTest_;
  GLuint textures_[2], target_;
};

void SetProgram(const ShaderProgram& program, int width, int height) {
  ESMatrix identity;
  esMatrixLoadIdentity(&identity);
  float weights[kTaps];
  calculateGaussianWeights(kTaps, weights);
  glUseProgram(program.program);
  glActiveTexture(GL_TEXTURE0);
  glUniform1i(program.texture_loc, 0);
  glUniform1i(program.use_attcolor_loc, 0);
  glUniform4f(program.color_loc, 1, 1, 1, 1);
  glUniformMatrix4fv(program.projection_matrix_loc, 1, GL_FALSE, &identity.m[0][0]);
  glUniformMatrix4fv(program.modelview_matrix_loc, 1, GL_FALSE, &identity.m[0][0]);
  glUniform2f(program.pixelSizeLoc, 1.0f / width, 1.0f / height);
  glUniform1fv(program.weightsLoc, kTaps, weights);
}

// The top-left corner of one context, blurred, becomes that of the other.
bool BlurCorner(HDC from, HDC to, int width, int height) {
  LockGuard drawing(CritSec_DrawString);
  const ShaderProgram* program = BlurProgram();
  if (!program) return false;
  std::vector<uint32_t> pixels(size_t(width) * height);
  {
    Workshop workshop(width, height);
    workshop.Load(SurfaceOf(from));
    SetProgram(*program, width, height);
    workshop.Pass(*program, 0, 1, 0);
    workshop.Pass(*program, 1, 0, 1);
    private_glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  }
  HandOver();
  for (int y = 0; y < height; ++y) std::copy_n(&pixels[size_t(y) * width], width, PixelsOf(to, 0, y));
  return true;
}

}  // namespace

void GFX3D_DrawBlurAndGetDC(int x, int y, int width, int height) {
  const int w = width / kReduction, h = height / kReduction;
  if (!ghBlurDC || !ghBlurDC2 || w < 1 || h < 1) return;
  if (x < 0 || y < 0 || width > WidthOf(ghBlurDC2) - x || height > HeightOf(ghBlurDC2) - y) return;
  {
    LockGuard drawing(CritSec_DrawString);  // what is transparent lies over black, not over an older picture
    const KMRect corner = {0, 0, w, h};
    KM_SurfaceFill(SurfaceOf(ghBlurDC), &corner, 0xff000000);
  }
  KRBitBltEx(ghBlurDC, 0, 0, w, h, 17, ghBlurDC2, x, y, width, height, ghBlurDC, 0, 0, w, h, 0, 255);
  if (!BlurCorner(ghBlurDC, ghBlurDC2, w, h)) return;
  KRBitBltEx(ghBlurDC, x, y, width, height, 17, ghBlurDC2, 0, 0, w, h, ghBlurDC, x, y, width, height, 0, 255);
}

}  // namespace ktv
