// The 3-D planes: GL drawn off the screen, read back as pictures of the graphics layers.
#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES2/gl2.h>
#include <GLES2/gl2ext.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/internal.h"
#include "platform/pixels.h"
#include "platform/plat.h"
#include "platform/screens.h"

namespace ktv {
namespace {

constexpr int kPlanes = 2;
constexpr EGLint kContextSettings[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};

// A context and its way to the plane's picture.
struct Painter {
  EGLContext context = EGL_NO_CONTEXT;
  // Framebuffer objects are not shared between contexts, so each painter has its own onto the
  // plane's shared picture.
  GLuint target = 0;
};

// The contexts of the group share colour and depth; 0 in colour means not made yet. Once made,
// they and size stay as they are and are read without the lock; the other members need it.
struct Plane {
  std::vector<Painter> idle;  // a new one costs more than ten frames, and some MB
  KMSurfaceInfo size = {};
  GLuint colour = 0, depth = 0;
  std::vector<SurfaceRef> pictures;  // read back; one that nobody holds any more is used again
  SurfaceRef shown;
  int32_t lent = 0;  // the handle that KM_G3DGetDispSurface gave last
};

struct Gl {
  EGLDisplay display = EGL_NO_DISPLAY;
  EGLConfig configuration = nullptr;
  EGLContext root = EGL_NO_CONTEXT;  // never drawn with: it holds the group together
};

std::mutex lock;
Plane planes[kPlanes];
std::atomic<bool> paced = true;

Gl Open() {
  Gl gl;
  gl.display = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
  if (!gl.display || !eglInitialize(gl.display, nullptr, nullptr)) return {};
  const EGLint wanted[] = {EGL_SURFACE_TYPE,
                           EGL_PBUFFER_BIT,
                           EGL_RENDERABLE_TYPE,
                           EGL_OPENGL_ES2_BIT,
                           EGL_RED_SIZE,
                           8,
                           EGL_ALPHA_SIZE,
                           8,
                           EGL_NONE};
  EGLint count = 0;
  if (!eglChooseConfig(gl.display, wanted, &gl.configuration, 1, &count) || count < 1) return {};
  eglBindAPI(EGL_OPENGL_ES_API);
  gl.root = eglCreateContext(gl.display, gl.configuration, EGL_NO_CONTEXT, kContextSettings);
  if (!gl.root) return {};
  return gl;
}

// Opened by the first call, once for all threads; a failure is kept as well and not tried again.
const Gl& TheGl() {
  static const Gl gl = Open();
  return gl;
}

// What one thread works with.
struct Painters {
  Painter of[kPlanes];
  // Set by Plat_EglBegin, cleared by Plat_EglPresent: in between, the plane's drawing is
  // unfinished and Plat_EglRelease leaves the context with this thread.
  bool begun[kPlanes] = {};

  void GiveBack(int index) {
    if (!of[index].context) return;
    std::lock_guard guard(lock);
    planes[index].idle.push_back(std::exchange(of[index], {}));
  }

  // A context can be current in just one thread, so it is released before others may take it.
  // Plat_EglRelease hands back the planes without begun drawing, the loop the rest. Threads that
  // hold no context leave without touching EGL.
  ~Painters() {
    bool any = false;
    for (const Painter& painter : of) any = any || painter.context;
    if (!any) return;
    Plat_EglRelease();
    eglReleaseThread();
    for (int i = 0; i < kPlanes; ++i) GiveBack(i);
  }
};
thread_local Painters mine;

// Colour and depth of a plane, made with the first context that draws there.
void MakePicture(int index) {
  // Two threads may make their first context at the same time; the lock and the test let one make
  // the picture and the other use it.
  std::lock_guard guard(lock);
  Plane& plane = planes[index];
  if (plane.colour) return;
  plane.size = PlaneSize(index);
  glGenTextures(1, &plane.colour);
  glBindTexture(GL_TEXTURE_2D, plane.colour);
  glTexImage2D(GL_TEXTURE_2D, 0, GL_BGRA_EXT, plane.size.width, plane.size.height, 0, GL_BGRA_EXT,
               GL_UNSIGNED_BYTE, nullptr);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
  glBindTexture(GL_TEXTURE_2D, 0);
  glGenRenderbuffers(1, &plane.depth);
  glBindRenderbuffer(GL_RENDERBUFFER, plane.depth);
  glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24_OES, plane.size.width, plane.size.height);
  glBindRenderbuffer(GL_RENDERBUFFER, 0);
}

bool TakeIdle(int index) {
  std::lock_guard guard(lock);
  std::vector<Painter>& idle = planes[index].idle;
  if (idle.empty()) return false;
  mine.of[index] = idle.back();
  idle.pop_back();
  return true;
}

bool MakeContext(int index) {
  const Gl& gl = TheGl();
  EGLContext context = eglCreateContext(gl.display, gl.configuration, gl.root, kContextSettings);
  if (!context) return false;
  if (!eglMakeCurrent(gl.display, EGL_NO_SURFACE, EGL_NO_SURFACE, context)) {
    eglDestroyContext(gl.display, context);
    return false;
  }
  mine.of[index].context = context;
  MakePicture(index);
  const Plane& plane = planes[index];
  glGenFramebuffers(1, &mine.of[index].target);
  glBindFramebuffer(GL_FRAMEBUFFER, mine.of[index].target);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, plane.colour, 0);
  glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, plane.depth);
  // A context first made current without a surface starts with an empty viewport and scissor box,
  // so nothing would appear without these.
  glViewport(0, 0, plane.size.width, plane.size.height);
  glScissor(0, 0, plane.size.width, plane.size.height);
  return true;
}

// The plane's picture as it stands, top row first.
SurfaceRef ReadPicture(int index) {
  Plane& plane = planes[index];
  SurfaceRef picture;
  {
    std::lock_guard guard(lock);
    // A count of one means that the list alone holds the picture, so it can be overwritten.
    // Copying it to picture under the lock keeps a second thread from choosing it too.
    for (SurfaceRef& old : plane.pictures)
      if (old.use_count() == 1) picture = old;
    if (!picture) {
      picture = MakeSurface(plane.size.width, plane.size.height);
      if (!picture) return nullptr;
      plane.pictures.push_back(picture);
    }
  }
  // GL delivers the bottom row first. With the extension the driver turns the picture over while
  // copying; without it the rows are swapped in pairs: of 720 rows, 0 with 719, up to 359 with
  // 360. Asked once, with a context current.
  static const bool upright = strstr(reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS)),
                                     "GL_ANGLE_pack_reverse_row_order") != nullptr;
  glBindFramebuffer(GL_FRAMEBUFFER, mine.of[index].target);
  if (upright) glPixelStorei(GL_PACK_REVERSE_ROW_ORDER_ANGLE, 1);
  glReadPixels(0, 0, picture->width, picture->height, GL_BGRA_EXT, GL_UNSIGNED_BYTE, picture->Row(0));
  if (upright)
    glPixelStorei(GL_PACK_REVERSE_ROW_ORDER_ANGLE, 0);
  else
    for (int top = 0, bottom = picture->height - 1; top < bottom; ++top, --bottom)
      std::swap_ranges(picture->Row(top), picture->Row(top) + picture->width, picture->Row(bottom));
  // Blending has left the colours weighted.
  Rows().unweigh(picture->Row(0), int64_t(picture->width) * picture->height);
  return picture;
}

}  // namespace
}  // namespace ktv

using namespace ktv;

void* Plat_EglDisplay(int32_t) { return TheGl().display; }

// Returns 1 when a new context was made, whose GL state the caller has yet to set up, 0 for one
// that existed before, and -1 on failure. On success the context is current; one that is current
// already is left alone, as eglMakeCurrent would cost a flush.
int32_t Plat_EglBind(int32_t plane) {
  if (plane < 0 || plane >= kPlanes || !TheGl().display) return -1;
  if (!mine.of[plane].context && !TakeIdle(plane)) return MakeContext(plane) ? 1 : -1;
  EGLContext context = mine.of[plane].context;
  if (eglGetCurrentContext() == context) return 0;
  return eglMakeCurrent(TheGl().display, EGL_NO_SURFACE, EGL_NO_SURFACE, context) ? 0 : -1;
}

int32_t Plat_EglBegin(int32_t plane) {
  int32_t result = Plat_EglBind(plane);
  if (result < 0) return result;
  glBindFramebuffer(GL_FRAMEBUFFER, mine.of[plane].target);
  mine.begun[plane] = true;
  return result;
}

void Plat_EglRelease() {
  if (!eglGetCurrentContext()) return;
  // Another thread may take the context or use the textures next, so the drawing must be complete.
  glFinish();
  eglMakeCurrent(TheGl().display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
  for (int i = 0; i < kPlanes; ++i)
    if (!mine.begun[i]) mine.GiveBack(i);
}

int32_t Plat_EglPresent(int32_t plane) {
  if (Plat_EglBind(plane) < 0) return -1;
  SurfaceRef picture = ReadPicture(plane);
  if (!picture) return -1;
  glFlush();  // as a swap does: only then the driver frees textures that other threads have let go of
  mine.begun[plane] = false;
  ShowFrame(plane, picture);
  {
    std::lock_guard guard(lock);
    std::swap(planes[plane].shown, picture);
  }
  return 0;
}

void Plat_EglPace() {
  if (paced) WaitRefresh();
}

int32_t Plat_EglSwap(int32_t plane) {
  if (Plat_EglPresent(plane) < 0) return -1;
  Plat_EglPace();
  return 0;
}

void Plat_SetPacing(int32_t on) { paced = on != 0; }

void* KM_CreateNativeWindow(int32_t plane) {
  return plane >= 0 && plane < kPlanes ? &planes[plane] : nullptr;
}

// A thread that is drawing gets the picture as far as it has come, others the one shown last. The
// handle lent before is destroyed, so a handle lasts until the next call for the same plane.
int32_t KM_G3DGetDispSurface(int32_t plane) {
  if (plane < 0 || plane >= kPlanes) return 0;
  SurfaceRef picture;
  if (mine.begun[plane] && Plat_EglBind(plane) >= 0) picture = ReadPicture(plane);
  std::lock_guard guard(lock);
  if (!picture) picture = planes[plane].shown;
  KM_DestorySurface(planes[plane].lent);
  return planes[plane].lent = AddSurface(std::move(picture));
}

// The format arguments are ignored: surfaces go up as BGRA. Where upload is given, it is called in
// place of glTexImage2D.
void private_glTexImage2D(uint32_t target, int32_t level, int32_t, int32_t width, int32_t height,
                          int32_t border, uint32_t, uint32_t type, int32_t surface, void* upload) {
  SurfaceRef source = FindSurface(surface);
  if (!source || width < 1 || height < 1) return;
  if (!eglGetCurrentContext() && Plat_EglBind(0) < 0) return;
  // GL would read past the end of a smaller surface, so that is first copied into one of the full
  // size. For a texture of 128 by 64 from a surface of 100 by 50, 50 rows of 400 bytes are copied.
  if (source->width < width || source->height < height) {  // the rest of the texture is empty
    SurfaceRef whole = MakeSurface(width, height);
    if (!whole) return;
    for (int y = 0; y < std::min(height, source->height); ++y)
      memcpy(whole->Row(y), source->Row(y), std::min(width, source->width) * size_t(4));
    source = whole;
  }
  auto* function = upload ? reinterpret_cast<decltype(&glTexImage2D)>(upload) : &glTexImage2D;
  // The surface may be wider than the texture, so GL must know the full row. The setting belongs
  // to the context and goes back to 0, or the program's next upload would be read with it.
  glPixelStorei(GL_UNPACK_ROW_LENGTH_EXT, source->width);
  function(target, level, GL_BGRA_EXT, width, height, border, GL_BGRA_EXT, type, source->Row(0));
  glPixelStorei(GL_UNPACK_ROW_LENGTH_EXT, 0);
}

void Plat_TexSubImage(int32_t surface, const KMRect* area, int32_t x, int32_t y) {
  SurfaceRef source = FindSurface(surface);
  if (!source || area->x < 0 || area->y < 0 || area->w < 1 || area->h < 1) return;
  // Subtracting avoids the overflow that x + w could bring: at width 100 and x 90, a w of 20
  // exceeds the 10 left and nothing is uploaded.
  if (area->w > source->width - area->x || area->h > source->height - area->y) return;
  glPixelStorei(GL_UNPACK_ROW_LENGTH_EXT, source->width);
  glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, area->w, area->h, GL_BGRA_EXT, GL_UNSIGNED_BYTE,
                  source->Row(area->y) + area->x);
  glPixelStorei(GL_UNPACK_ROW_LENGTH_EXT, 0);
}

// The format asked for is ignored; the pixels arrive as BGRA with the bottom row first, unlike
// those of ReadPicture.
void private_glReadPixels(int32_t x, int32_t y, int32_t width, int32_t height, uint32_t, uint32_t type,
                          void* pixels) {
  if (!eglGetCurrentContext() && Plat_EglBind(0) < 0) return;
  glReadPixels(x, y, width, height, GL_BGRA_EXT, type, pixels);
}

// GL ES 2 has no matrix stack, so there is nothing to reset.
void glLoadIdentity() {}
