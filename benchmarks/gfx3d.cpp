// A page of 40 pictures against the same triangles in a bare GL loop; and what a small change of a picture
// costs.
#include <EGL/egl.h>
#include <GLES2/gl2.h>
#include <GLES2/gl2ext.h>

#include <cstring>
#include <vector>

#include "gfx3d/blur.h"
#include "gfx3d/object.h"
#include "measure.h"
#include "panel.h"

using namespace ktv;
using namespace ktv::benchmarks;

namespace {

// Draws the same page, a background and 40 overlapping tiles, through the GFX3D objects and
// through plain GL in a second context, and compares the median times of a frame. Page needs the
// display that OpenPanel makes, while Bare makes a context of its own that has to be current
// before it draws. Afterwards main times an update of a small area of the background's image
// against one of the whole, and the blurred screen against three frames. One miss is enough to
// make the program end with 1.
constexpr int kObjects = 40, kWidth = 1280, kHeight = 720, kTileWidth = 240, kTileHeight = 160;

// 8 x 5 tiles that overlap a little, over a background.
KMRect Tile(int i) { return {i % 8 * 150, i / 8 * 140, kTileWidth, kTileHeight}; }

// Noise with a soft edge, as covers and texts have it.
std::vector<uint32_t> Picture(int width, int height) {
  std::vector<uint32_t> pixels(size_t(width) * height);
  for (int i = 0; i < int(pixels.size()); ++i) {
    // The distance to the nearest border, capped at 8, so that alpha climbs from 0 on the border
    // to 255 eight pixels in. A distance of 4 gives 4 * 255 / 8 = 127.
    const int x = i % width, y = i / width, edge = std::min({x, y, width - 1 - x, height - 1 - y, 8});
    // The unsigned product wraps round, which scatters the colours of neighbouring pixels; the
    // mask keeps it out of the alpha byte.
    pixels[i] = uint32_t(edge * 255 / 8) << 24 | (uint32_t(i) * 2654435761u & 0xffffff);
  }
  return pixels;
}

struct Page {
  // The background is at 0 and the tiles are at 1 to kObjects, in the order in which they are
  // drawn.
  GFX3D_Object* objects[kObjects + 1];

  Page() {
    const std::vector<uint32_t> whole(kWidth * kHeight, 0xff204060), tile = Picture(kTileWidth, kTileHeight);
    objects[0] =
        GFX3D_Object_Create(ghDisplay, GFX3D_Image_Create(ghDisplay, whole.data(), kWidth, kHeight, 1));
    for (int i = 0; i < kObjects; ++i) {
      // Every image gets a number of its own, 1 for the background and 2 to 41 for the tiles,
      // although the tiles have the same pixels.
      GFX3D_Image* image = GFX3D_Image_Create(ghDisplay, tile.data(), kTileWidth, kTileHeight, i + 2);
      objects[i + 1] = GFX3D_Object_Create(ghDisplay, image);
      GFX3D_Object_Move(objects[i + 1], 0, Tile(i).x, Tile(i).y, 0);
    }
  }

  void Draw() const {
    GFX3D_Display_Clear3D_ForKaraokInit(ghDisplay);
    GFX3D_Object_Draw2D(objects[0]);
    for (int i = 1; i <= kObjects; ++i) GFX3D_Object_Draw3D(objects[i]);
    GFX3D_Display_Show(ghDisplay);
  }
};

// The least that shows the same picture: one program, one matrix-free vertex stage, and the way back to
// memory.
class Bare {
 public:
  Bare() {
    display_ = Plat_EglDisplay(0);
    const EGLint wanted[] = {
        EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES2_BIT, EGL_ALPHA_SIZE, 8,
        EGL_NONE};
    const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};
    EGLConfig configuration;
    EGLint count;
    eglChooseConfig(display_, wanted, &configuration, 1, &count);
    context_ = eglCreateContext(display_, configuration, EGL_NO_CONTEXT, version);
    // GL calls act on the current context, so this comes before the first of them.
    Use();
    MakeTarget();
    MakeProgram();
    textures_[0] = MakeTexture(std::vector<uint32_t>(kWidth * kHeight, 0xff204060), kWidth, kHeight);
    for (int i = 1; i <= kObjects; ++i)
      textures_[i] = MakeTexture(Picture(kTileWidth, kTileHeight), kTileWidth, kTileHeight);
    glEnable(GL_DEPTH_TEST);
    // All rectangles lie at the same depth. With GL_LESS the background would hide every tile;
    // GL_LEQUAL lets the later one win.
    glDepthFunc(GL_LEQUAL);
    // Alpha has factors of its own so that the target stays opaque: 127 over 255 gives 127 + 255 *
    // 128 / 255 = 255. With GL_SRC_ALPHA there too it would fall to about 191.
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  }

  // No surface is bound, so drawing goes into the frame buffer that MakeTarget left bound. That
  // binding, the program and the blend settings belong to the context and come back with it.
  void Use() { eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, context_); }

  void Draw() {
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    // The background is opaque and covers everything, so it needs no blending. The tiles must
    // follow it, because their soft edges mix with what is already there.
    glDisable(GL_BLEND);
    DrawRectangle(0, {0, 0, kWidth, kHeight});
    glEnable(GL_BLEND);
    for (int i = 0; i < kObjects; ++i) DrawRectangle(i + 1, Tile(i));
    // This has to wait until the frame is drawn, so the time covers the rendering and not just the
    // queuing of commands.
    glReadPixels(0, 0, kWidth, kHeight, GL_BGRA_EXT, GL_UNSIGNED_BYTE, back_.data());
  }

 private:
  void MakeTarget() {
    GLuint target, depth, colour;
    glGenFramebuffers(1, &target);
    glBindFramebuffer(GL_FRAMEBUFFER, target);
    glGenTextures(1, &colour);
    glBindTexture(GL_TEXTURE_2D, colour);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_BGRA_EXT, kWidth, kHeight, 0, GL_BGRA_EXT, GL_UNSIGNED_BYTE, nullptr);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, colour, 0);
    glGenRenderbuffers(1, &depth);
    glBindRenderbuffer(GL_RENDERBUFFER, depth);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24_OES, kWidth, kHeight);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth);
    glViewport(0, 0, kWidth, kHeight);
  }

  void MakeProgram() {
    const char* sources[] = {
        "attribute vec4 a; varying vec2 t; void main() { gl_Position = vec4(a.xy, 0.0, 1.0); t = a.zw; }",
        "precision mediump float; uniform sampler2D s; varying vec2 t; void main() { gl_FragColor = "
        "texture2D(s, t); }"};
    GLuint program = glCreateProgram();
    for (int i = 0; i < 2; ++i) {
      GLuint shader = glCreateShader(i ? GL_FRAGMENT_SHADER : GL_VERTEX_SHADER);
      glShaderSource(shader, 1, &sources[i], nullptr);
      glCompileShader(shader);
      glAttachShader(program, shader);
    }
    // A location takes effect at the link, so it is bound before that; DrawRectangle counts on 0.
    glBindAttribLocation(program, 0, "a");
    glLinkProgram(program);
    // The program and the attribute array are set once for all frames, so nothing else in this
    // context may change them.
    glUseProgram(program);
    glEnableVertexAttribArray(0);
  }

  static GLuint MakeTexture(const std::vector<uint32_t>& pixels, int width, int height) {
    GLuint texture;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_BGRA_EXT, width, height, 0, GL_BGRA_EXT, GL_UNSIGNED_BYTE,
                 pixels.data());
    // There are no smaller levels, and with the default filter such a texture is incomplete and
    // reads as black. Plain OpenGL ES 2 also wants clamping for sizes that are no powers of two,
    // such as 240 x 160.
    for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
      glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
    for (GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
      glTexParameteri(GL_TEXTURE_2D, wrap, GL_CLAMP_TO_EDGE);
    return texture;
  }

  void DrawRectangle(int i, const KMRect& at) {
    // From pixels to clip space, where 640 and 360 are half the target's size: x = 150 becomes 150
    // / 640 - 1, about -0.77. The y axis is turned over, as GL's points upward.
    const float left = at.x / 640.0f - 1, right = (at.x + at.w) / 640.0f - 1;
    const float top = 1 - at.y / 360.0f, bottom = 1 - (at.y + at.h) / 360.0f;
    // Each corner is x, y and its place in the texture, going round the rectangle as a fan needs
    // it. GL reads the array at the draw call, so it has to live until then.
    const float corners[] = {left, top, 0, 0, left, bottom, 0, 1, right, bottom, 1, 1, right, top, 1, 0};
    glBindTexture(GL_TEXTURE_2D, textures_[i]);
    glVertexAttribPointer(0, 4, GL_FLOAT, GL_FALSE, 0, corners);
    glDrawArrays(GL_TRIANGLE_FAN, 0, 4);
  }

  EGLDisplay display_;
  EGLContext context_;
  GLuint textures_[kObjects + 1];
  // Allocated once, so that no frame pays for it.
  std::vector<uint32_t> back_ = std::vector<uint32_t>(kWidth * kHeight);
};

}  // namespace

int main() {
  OpenPanel();
  Page page;
  GFX3D_MakeCurrent_NO();
  Bare bare;

  // Each in a stretch of its own: going from one context to the other costs more than a frame.
  std::vector<double> ours, theirs;
  for (int round = 0; round < 12; ++round) {
    GFX3D_MakeCurrent_NO();
    // One frame that is not timed takes the cost of the switch, here and for the other side.
    // Twelve rounds of ten frames leave 120 times for each.
    page.Draw();
    for (int i = 0; i < 10; ++i) ours.push_back(SecondsOf([&] { page.Draw(); }));
    GFX3D_MakeCurrent_NO();
    bare.Use();
    bare.Draw();
    for (int i = 0; i < 10; ++i) theirs.push_back(SecondsOf([&] { bare.Draw(); }));
  }
  bool good = Report("a frame of 40 objects", 1.2, Median(ours), Median(theirs));

  // The last round left the context of Bare current; it is released before the GFX3D calls below.
  eglMakeCurrent(Plat_EglDisplay(0), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
  GFX3D_Image* large = page.objects[0]->image;
  good &= Compare(
      "a 64 x 64 area, against the whole picture", 0.1,
      [&] { GFX3D_Image_Update(large, ghScrMemDC, 100, 100, 64, 64); },
      [&] { GFX3D_Image_Update(large, ghScrMemDC, 0, 0, kWidth, kHeight); });
  good &= Compare(
      "the blurred screen, against three frames", 1.0, [] { GFX3D_DrawBlurAndGetDC(0, 0, kWidth, kHeight); },
      [&] {
        for (int i = 0; i < 3; ++i) page.Draw();
      });
  End(good);
}
