/*
 * Builds the GL programs and keeps one set of them for each EGL context. Bind makes a plane's
 * context current, finds that context's Drawing in a map shared by all threads, sets the fixed GL
 * state when the thread meets a context new to it, and links what is missing. ObjectProgram and
 * BlurProgram return pointers into that map entry, so the binding has to succeed before a program
 * can be used. HandOver ends the work by releasing the context, unless the thread is in the middle
 * of a frame.
 */
#include "gfx3d/shader.h"

#include <EGL/egl.h>
#include <GLES2/gl2.h>

#include <fstream>
#include <iterator>
#include <map>
#include <mutex>

#include "device/log.h"
#include "platform/plat.h"

namespace ktv {
namespace {

constexpr char KRShader_Common_vert[] = R"(
uniform mat4 u_projectionMatrix;
uniform mat4 u_modelviewMatrix;
attribute vec4 a_position;
attribute vec4 a_color;
attribute vec2 a_texCoord;
varying vec4 v_color;
varying vec2 v_texCoord;
void main() {
  gl_Position = u_projectionMatrix * u_modelviewMatrix * a_position;
  v_color = a_color;
  v_texCoord = a_texCoord;
}
)";

constexpr char KRShader_Common_frag[] = R"(
precision mediump float;
uniform sampler2D u_texture0;
uniform vec4 u_color;
uniform bool u_useColor;
varying vec4 v_color;
varying vec2 v_texCoord;
void main() {
  gl_FragColor = texture2D(u_texture0, v_texCoord) * (u_useColor ? v_color : u_color);
}
)";

// Reads weights[0] for the centre and weights[1] to weights[23] once on either side, 47 samples in
// all; the rest of the array is unused. To keep the brightness, the centre weight plus twice the
// others must come to 1.
constexpr char KRShader_Blur_frag[] = R"(
precision mediump float;
uniform sampler2D u_texture0;
uniform vec4 u_color;
uniform bool u_useColor;
uniform vec2 pixelSize;
uniform vec2 direction;
uniform float weights[64];
varying vec4 v_color;
varying vec2 v_texCoord;
void main() {
  vec2 texel = pixelSize * direction;
  vec4 sum = texture2D(u_texture0, v_texCoord) * (u_useColor ? v_color : u_color) * weights[0];
  for (int i = 1; i < 24; ++i) {
    vec2 offset = float(i) * texel;
    sum += (texture2D(u_texture0, v_texCoord + offset) + texture2D(u_texture0, v_texCoord - offset)) * weights[i];
  }
  gl_FragColor = vec4(sum.rgb, 1.0);
}
)";

// A shader that fails to compile is logged and still returned, so that Link can go on; the program
// then fails to link.
GLuint Compile(GLenum stage, const char* source) {
  GLuint shader = glCreateShader(stage);
  glShaderSource(shader, 1, &source, nullptr);
  glCompileShader(shader);
  GLint good = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
  if (good) return shader;
  char text[1024] = "";
  glGetShaderInfoLog(shader, sizeof text, nullptr, text);
  DebugLog("gfx3d/shader", __LINE__, "shader: %s", text);
  return shader;
}

// A program that can't be made is returned all the same: its draws show nothing, and the rest goes on.
ShaderProgram Link(const char* fragmentSource) {
  ShaderProgram result = {};
  GLuint program = result.program = glCreateProgram();
  for (GLuint shader :
       {Compile(GL_VERTEX_SHADER, KRShader_Common_vert), Compile(GL_FRAGMENT_SHADER, fragmentSource)}) {
    glAttachShader(program, shader);
    glDeleteShader(shader);  // lives as long as the program
  }
  glLinkProgram(program);
  result.position_loc = glGetAttribLocation(program, "a_position");
  result.att_color_loc = glGetAttribLocation(program, "a_color");
  result.texcoord_loc = glGetAttribLocation(program, "a_texCoord");
  const struct {
    int32_t ShaderProgram::*place;
    const char* name;
  } uniforms[] = {{&ShaderProgram::color_loc, "u_color"},
                  {&ShaderProgram::use_attcolor_loc, "u_useColor"},
                  {&ShaderProgram::projection_matrix_loc, "u_projectionMatrix"},
                  {&ShaderProgram::modelview_matrix_loc, "u_modelviewMatrix"},
                  {&ShaderProgram::texture_loc, "u_texture0"},
                  {&ShaderProgram::pixelSizeLoc, "pixelSize"},
                  {&ShaderProgram::directionLoc, "direction"},
                  {&ShaderProgram::weightsLoc, "weights"}};
  // A name that the program lacks, such as pixelSize in the common one, gives -1, which glUniform
  // calls ignore. So one table serves both programs.
  for (auto& uniform : uniforms) result.*uniform.place = glGetUniformLocation(program, uniform.name);
  return result;
}

// What a context draws with. Contexts go from thread to thread and are never destroyed.
struct Drawing {
  ShaderProgram objects = {}, blur = {};
};

// The lock covers only the lookup. The reference stays good afterwards because a std::map never
// moves its entries, and a context is current in one thread at a time, so its Drawing needs no
// lock.
Drawing& DrawingOf(EGLContext context) {
  static std::mutex lock;
  static auto& drawings = *new std::map<EGLContext, Drawing>;  // threads may outlive the program's statics
  std::lock_guard guard(lock);
  return drawings[context];
}

// The plane must be 0 or 1, as it indexes the thread's own cache. A thread that gets contexts A, B
// and A again for one plane sets the state three times, but links the programs of each only once.
Drawing* Bind(int plane) {
  if (Plat_EglBind(plane) < 0) return nullptr;
  thread_local struct {
    EGLContext context;
    Drawing* drawing;
  } mine[2] = {};
  const EGLContext context = eglGetCurrentContext();
  if (mine[plane].context == context) return mine[plane].drawing;
  Drawing& drawing = DrawingOf(context);
  mine[plane] = {context, &drawing};
  glEnable(GL_DITHER);
  glEnable(GL_DEPTH_TEST);
  glEnable(GL_SCISSOR_TEST);
  // With equal depth passing, a flat object drawn later covers an earlier one at the same depth.
  glDepthFunc(GL_LEQUAL);
  BlendOver();
  glFrontFace(GL_CW);
  if (!drawing.objects.program) drawing.objects = Link(KRShader_Common_frag);
  return &drawing;
}

}  // namespace

// The frame's colours are weighted by their alpha.
void BlendOver() {
  // Alpha has its own source factor of 1 so that coverage adds up: 0.5 over 0.5 gives 0.75, where
  // GL_SRC_ALPHA would leave 0.5.
  glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}
// The colour is still multiplied by its alpha, as BlendOver does. Call BlendOver after the draw:
// Bind doesn't restore the blending of a context that the thread already knows.
void BlendReplace() { glBlendFuncSeparate(GL_SRC_ALPHA, GL_ZERO, GL_ONE, GL_ZERO); }

thread_local bool tFrameBegun = false;

const ShaderProgram* ObjectProgram(int plane) {
  const Drawing* drawing = Bind(plane);
  return drawing ? &drawing->objects : nullptr;
}

// The blur is linked at the first request in a context, so contexts that never blur don't pay for
// it.
const ShaderProgram* BlurProgram() {
  Drawing* drawing = Bind(0);
  if (!drawing) return nullptr;
  if (!drawing->blur.program) drawing->blur = Link(KRShader_Blur_frag);
  return &drawing->blur;
}

// Keeps whatever context is current, of either plane, and neither sets state nor links programs; a
// draw needs ObjectProgram or BlurProgram.
bool BindForTextures(int plane) { return eglGetCurrentContext() || Plat_EglBind(plane) >= 0; }

void HandOver() {
  if (!tFrameBegun) Plat_EglRelease();
}

std::string readShaderSource(const char* name) {
  std::ifstream file(std::string("/home/Shaders/") + name, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace ktv
