// Surfaces against memset, memcpy and pixman; pictures against the decoding libraries; a 3-D frame against
// bare GL.
#include <GLES2/gl2.h>
#include <pixman.h>
#include <spng.h>
#include <turbojpeg.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <random>
#include <vector>

#include "measure.h"
#include "platform/board.h"
#include "platform/plat.h"

using namespace ktv::benchmarks;

namespace {

// Runs three groups of comparisons: fills, copies and blends of surfaces, the decoding of a PNG
// and a JPEG, and a frame of 40 textured objects. Each sets a platform call against the library or
// GL calls that do the same work, and gives false when a ratio is over its limit. main joins the
// results with &=, so a miss in one group does not keep the next from running. Mix and Photo use
// fixed seeds, so that every run works on the same pixels.
constexpr int kWidth = 1280, kHeight = 720;

// Owns a surface, cleared at the start, and keeps the address of its pixels. A copy would destroy
// the handle a second time, so it is handed on by reference.
struct Picture {
  int32_t handle;
  int width, height;
  uint32_t* pixels;

  Picture(int w, int h) : handle(KM_CreateSurface(w, h)), width(w), height(h) {
    KMSurfaceMemory memory;
    KM_GetSurfaceMemory(handle, &memory);
    pixels = static_cast<uint32_t*>(memory.address);
    memset(pixels, 0, size_t(w) * h * 4);
  }
  ~Picture() { KM_DestorySurface(handle); }
  size_t Bytes() const { return size_t(width) * height * 4; }
  // The image uses the surface's own memory, in rows of width * 4 bytes. The Picture must outlive
  // it, and the caller gives it back with pixman_image_unref.
  pixman_image_t* ForPixman() const {
    return pixman_image_create_bits(PIXMAN_a8r8g8b8, width, height, pixels, width * 4);
  }
};

// Noise with every alpha: the hardest picture for a blend.
void Mix(Picture& picture, bool premultiplied) {
  std::mt19937 random(3);
  for (int i = 0; i < picture.width * picture.height; ++i) {
    // Alpha runs from 1 to 254, so no pixel is fully transparent or opaque and a blend can skip
    // none. Premultiplied colours may not exceed their alpha: with an alpha of 100 they go from 0
    // to 100.
    uint32_t a = random() % 254 + 1, most = premultiplied ? a : 255;
    picture.pixels[i] =
        a << 24 | random() % (most + 1) << 16 | random() % (most + 1) << 8 | random() % (most + 1);
  }
}

bool Surfaces() {
  Picture a(kWidth, kHeight), b(kWidth, kHeight), small(kWidth / 2, kHeight / 2);
  std::vector<uint8_t> from(a.Bytes(), 1), to(a.Bytes(), 2);
  bool good = Compare(
      "fill", 1.3, [&] { KM_SurfaceFill(a.handle, nullptr, 0xff336699); },
      [&] { memset(to.data(), 0x33, to.size()); });
  good &= Compare(
      "copy", 1.3, [&] { KM_SurfaceCopy(a.handle, nullptr, b.handle, nullptr); },
      [&] { memcpy(to.data(), from.data(), to.size()); });

  // OVER in pixman expects premultiplied colours, while KM_SurfaceBlit is given plain ones here,
  // so each side has its own pair of pictures.
  Picture weighed(kWidth, kHeight), weighedSmall(kWidth / 2, kHeight / 2), target(kWidth, kHeight);
  Mix(b, false);
  Mix(small, false);
  Mix(weighed, true);
  Mix(weighedSmall, true);
  pixman_image_t *source = weighed.ForPixman(), *half = weighedSmall.ForPixman(),
                 *canvas = target.ForPixman();
  pixman_transform_t scale;
  // The transform leads from the target back to the source, so one half doubles the picture:
  // column 1000 of the target reads column 500 of the source.
  pixman_transform_init_scale(&scale, pixman_fixed_1 / 2, pixman_fixed_1 / 2);
  pixman_image_set_transform(half, &scale);
  pixman_image_set_filter(half, PIXMAN_FILTER_BILINEAR, nullptr, 0);
  auto over = [&](pixman_image_t* picture) {
    // The inner function copies the pointers, because it is called after the parameter of the
    // outer one is gone.
    return [=] {
      pixman_image_composite32(PIXMAN_OP_OVER, picture, nullptr, canvas, 0, 0, 0, 0, 0, 0, kWidth, kHeight);
    };
  };
  for (uint32_t colour : {0xff102030u, 0x80102030u}) {
    bool opaque = colour >> 24 == 255;
    // Both targets start from the same colour, and filling them is not timed.
    KM_SurfaceFill(a.handle, nullptr, colour);
    KM_SurfaceFill(target.handle, nullptr, colour);
    auto blend = [&](const Picture& picture) {
      return
          [&] { KM_SurfaceBlit(a.handle, nullptr, 49, picture.handle, nullptr, a.handle, nullptr, 255, 0); };
    };
    good &= Compare(opaque ? "blend on an opaque picture" : "blend on a half transparent one", 1.5, blend(b),
                    over(source));
    good &= Compare(opaque ? "the same from half size" : "the same from half size ", 1.5, blend(small),
                    over(half));
  }
  // The images go first, as the Pictures whose memory they use are destroyed at the return.
  for (pixman_image_t* image : {source, half, canvas}) pixman_image_unref(image);
  return good;
}

// A page as guests see one: smooth colours, some texture, round edges.
std::vector<uint8_t> Photo(int channels) {
  std::vector<uint8_t> pixels;
  std::mt19937 random(9);
  // The colours climb slowly with noise of 0 to 7 on top, and wrap at 256: at x = 80, y = 40 the
  // second channel is 80 * 2 / 8 + 40 / 4 = 30 plus noise. A fourth channel is alpha, below 255
  // only where x + y is, near the top left corner.
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x)
      for (int c = 0; c < channels; ++c)
        pixels.push_back(c == 3 ? std::min(255, x + y) : (x * (c + 1) / 8 + y / 4 + random() % 8) & 255);
  return pixels;
}

// Both files are made in memory beforehand, so only the decoding is timed. Our side also creates
// and destroys a surface in each round, while the libraries write into one buffer that stays.
bool Pictures() {
  std::vector<uint8_t> rgba = Photo(4), rgb = Photo(3), to(kWidth * kHeight * 4);
  spng_ctx* writer = spng_ctx_new(SPNG_CTX_ENCODER);
  spng_set_option(writer, SPNG_ENCODE_TO_BUFFER, 1);
  spng_ihdr header = {kWidth, kHeight, 8, SPNG_COLOR_TYPE_TRUECOLOR_ALPHA, 0, 0, 0};
  spng_set_ihdr(writer, &header);
  spng_encode_image(writer, rgba.data(), rgba.size(), SPNG_FMT_PNG, SPNG_ENCODE_FINALIZE);
  size_t size;
  int error;
  // The buffer now belongs to the caller, and is freed only after the comparison that reads it.
  void* png = spng_get_png_buffer(writer, &size, &error);
  bool good = Compare(
      "PNG to surface", 1.3, [&] { KM_DestorySurface(SP_Surface_CreateFromPicture(1, png, int(size))); },
      [&] {
        // A context reads a single picture, so each round needs a new one; the JPEG handle below
        // serves all rounds.
        spng_ctx* reader = spng_ctx_new(0);
        spng_set_png_buffer(reader, png, size);
        spng_decode_image(reader, to.data(), to.size(), SPNG_FMT_RGBA8, SPNG_DECODE_TRNS);
        spng_ctx_free(reader);
      });
  free(png);
  spng_ctx_free(writer);

  tjhandle packer = tjInitCompress(), unpacker = tjInitDecompress();
  unsigned char* jpeg = nullptr;
  unsigned long length = 0;
  // With a null pointer and no length the library allocates the buffer itself, so tjFree has to
  // release it.
  tjCompress2(packer, rgb.data(), kWidth, 0, kHeight, TJPF_RGB, &jpeg, &length, TJSAMP_420, 90, 0);
  good &= Compare(
      "JPEG to surface", 1.3, [&] { KM_DestorySurface(SP_Surface_CreateFromPicture(0, jpeg, int(length))); },
      [&] { tjDecompress2(unpacker, jpeg, length, to.data(), kWidth, 0, kHeight, TJPF_BGRA, 0); });
  tjFree(jpeg);
  tjDestroy(packer);
  tjDestroy(unpacker);
  return good;
}

// ---- 40 textured objects, drawn by the same calls into the plane and into a frame buffer of our own

constexpr int kObjects = 40;

// The program and textures belong to the context that is current in Make, so Draw needs the same
// one. Both sides of the comparison draw with them.
struct Scene {
  GLuint program, textures[kObjects];
  GLint place;

  GLuint Shader(GLenum kind, const char* text) {
    GLuint shader = glCreateShader(kind);
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    glAttachShader(program, shader);
    return shader;
  }

  void Make(const Picture& picture) {
    program = glCreateProgram();
    Shader(GL_VERTEX_SHADER,
           "attribute vec2 p; uniform vec4 place; varying vec2 at;"
           "void main() { at = p; gl_Position = vec4(place.xy + p * place.zw, 0.0, 1.0); }");
    Shader(GL_FRAGMENT_SHADER,
           "precision mediump float; uniform sampler2D t; varying vec2 at;"
           "void main() { gl_FragColor = texture2D(t, at); }");
    glBindAttribLocation(program, 0, "p");
    glLinkProgram(program);
    place = glGetUniformLocation(program, "place");
    glGenTextures(kObjects, textures);
    for (GLuint texture : textures) {
      glBindTexture(GL_TEXTURE_2D, texture);
      // The surface's handle goes where GL would want the address of the pixels, and the real
      // glTexImage2D is passed along as the last argument.
      private_glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, picture.width, picture.height, 0, GL_RGBA,
                           GL_UNSIGNED_BYTE, picture.handle, reinterpret_cast<void*>(&glTexImage2D));
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    }
  }

  // `before`: what each object's draw begins with.
  template <typename F>
  void Draw(F&& before) {
    // The order is that of a triangle strip. The same numbers serve as places in the texture.
    static const float corners[] = {0, 0, 1, 0, 0, 1, 1, 1};
    // The clear has to reach the right frame buffer as well, so this runs once here and once for
    // each object, 41 times a frame. Our side pays for a bind each time; the bare one passes an
    // empty function.
    before();
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    for (int i = 0; i < kObjects; ++i) {
      before();
      glUseProgram(program);
      glEnableVertexAttribArray(0);
      glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, 0, corners);
      glBindTexture(GL_TEXTURE_2D, textures[i]);
      // A grid of 8 by 5 in clip space: object 10 is in column 2 and row 1, so its corner is at
      // -0.5, -0.6. The sizes are a little less than the steps of 0.25 and 0.4, so the objects do
      // not touch.
      glUniform4f(place, -1 + i % 8 * 0.25f, -1 + i / 8 * 0.4f, 0.23f, 0.38f);
      glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
    }
  }
};

bool Frames() {
  Picture picture(160, 140);
  Mix(picture, false);
  Plat_SetPacing(0);
  // Without GL this group counts as good, and the result rests on the other two.
  if (Plat_EglBegin(0) < 0) return puts("no GL here: frames not measured"), true;
  Scene scene;
  scene.Make(picture);
  GLuint target, colour, depth;
  glGenFramebuffers(1, &target);
  glGenTextures(1, &colour);
  glBindTexture(GL_TEXTURE_2D, colour);
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, kWidth, kHeight, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
  glGenRenderbuffers(1, &depth);
  glBindRenderbuffer(GL_RENDERBUFFER, depth);
  glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT16, kWidth, kHeight);
  std::vector<uint8_t> pixels(kWidth * kHeight * 4);
  bool good = CompareWork(
      "3-D frame of 40 objects", 1.15,
      [&] {
        Plat_EglBegin(0);
        scene.Draw([] { Plat_EglBind(0); });
        Plat_EglSwap(0);
      },
      [&] {
        // Both sides take turns in one context, so the target is bound and attached again in each
        // round.
        glBindFramebuffer(GL_FRAMEBUFFER, target);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, colour, 0);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth);
        scene.Draw([] {});
        // Takes the place of the swap: it makes GL finish the frame and brings the picture to
        // memory.
        glReadPixels(0, 0, kWidth, kHeight, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
      },
      101, CLOCK_PROCESS_CPUTIME_ID);
  Plat_EglRelease();
  return good;
}

}  // namespace

int main() {
  bool good = Surfaces();
  good &= Pictures();
  good &= Frames();
  return good ? 0 : 1;
}
