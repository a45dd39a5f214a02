#include "gfx3d/draw.h"

#include <GLES2/gl2.h>

#include <cmath>

#include "gfx3d/shader.h"

namespace ktv {
namespace {

constexpr int kStride = sizeof(GFX3D_Vertex);

struct Colour {
  float red, green, blue, alpha;
};

// What the steps of one draw share.
struct Draw {
  const GFX3D_Object& object;
  const DrawStyle& style;
  const ShaderProgram& program;
  float alpha;
  float scaleX, scaleY;
  ESMatrix place;  // where the object stands, without its own turns
};

void Switch(GLenum capability, bool on) { on ? glEnable(capability) : glDisable(capability); }

bool IsSphere(const GFX3D_Object& object) { return object.kind == kSphereMesh || object.kind == kGlobeMesh; }

// At distance 2 the view is as high as the display: one unit is half of it.
ESMatrix PlaceOf(const Draw& draw) {
  const GFX3D_Object& object = draw.object;
  const GFX3D_Display& display = *object.display;
  const float z = -object.position.value[2] - (draw.style.flat ? 2.000001f : 2);
  ESMatrix place;
  esMatrixLoadIdentity(&place);
  if (draw.style.particle) {
    esTranslate(&place, draw.style.x, draw.style.y, z);
    return place;
  }
  float x = object.pivotX / 2 + object.rect.w / 2.0f, y = object.pivotY / 2 + object.rect.h / 2.0f;
  if (IsSphere(object)) {
    const float radius = float(object.rect.h) / display.rect.h;
    x = object.pivotX + radius, y = object.pivotY + radius;
  }
  x = object.position.value[0] + x * draw.scaleX - display.rect.w / 2.0f;
  y = object.position.value[1] + y * draw.scaleY - display.rect.h / 2.0f;
  esTranslate(&place, 2 * x / display.viewHeight, -2 * y / display.rect.h, z);
  if (draw.style.whole) esMatrixMultiply(&place, draw.style.whole, &place);
  return place;
}

void Turn(const Draw& draw, ESMatrix& matrix, float signX, bool pivot) {
  const float* angles = draw.object.rotation.value;
  const float x = draw.style.pivotX, y = draw.style.pivotY;
  pivot = pivot && (angles[0] != 0 || angles[1] != 0) && (x != 0 || y != 0);
  if (pivot) esTranslate(&matrix, x, y, 0);
  esRotate(&matrix, signX * angles[0], 1, 0, 0);
  esRotate(&matrix, angles[1], 0, 1, 0);
  esRotate(&matrix, draw.style.particle ? 45 : angles[2], 0, 0, 1);
  if (pivot) esTranslate(&matrix, -x, -y, 0);
}

void SetModel(const Draw& draw, const ESMatrix& model) {
  glUniformMatrix4fv(draw.program.modelview_matrix_loc, 1, GL_FALSE, &model.m[0][0]);
}

// A picture that stands pixel on pixel looks the same unfiltered, in half the time.
bool IsPixelOnPixel(const Draw& draw) {
  const GFX3D_Object& object = draw.object;
  const float* turned = object.rotation.value;
  auto whole = [](float value) { return value == std::floor(value); };
  return object.kind == kRectangleMesh && draw.scaleX == 1 && draw.scaleY == 1 && !draw.style.particle &&
         !draw.style.whole && draw.style.stretch == 1 && turned[0] == 0 && turned[1] == 0 && turned[2] == 0 &&
         object.position.value[2] == 0 && whole(object.position.value[0]) && whole(object.position.value[1]);
}

void BindImage(const Draw& draw, const GFX3D_Image* image) {
  glActiveTexture(GL_TEXTURE0);
  glBindTexture(GL_TEXTURE_2D, image ? image->display->textureNames[image->slot] : 0);
  if (!image) return;
  const GLint wrap = draw.object.kind == kRectangleMesh ? GL_CLAMP_TO_EDGE : GL_REPEAT;
  const GLint filter = IsPixelOnPixel(draw) ? GL_NEAREST : GL_LINEAR;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, image->smaller ? GL_LINEAR_MIPMAP_LINEAR : filter);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
}

void Feed(const Draw& draw, const GFX3D_Vertex* mesh) {
  for (int location : {draw.program.position_loc, draw.program.texcoord_loc})
    glEnableVertexAttribArray(location);
  glVertexAttribPointer(draw.program.position_loc, 3, GL_FLOAT, GL_FALSE, kStride, &mesh->x);
  glVertexAttribPointer(draw.program.texcoord_loc, 2, GL_FLOAT, GL_FALSE, kStride, &mesh->u);
}

// Colours for each vertex while it lives.
class VertexColours {
 public:
  VertexColours(const Draw& draw, const Colour* colours)
      : program_(draw.program), used_(draw.style.vertexColours) {
    if (!used_) return;
    glEnableVertexAttribArray(program_.att_color_loc);
    glVertexAttribPointer(program_.att_color_loc, 4, GL_FLOAT, GL_FALSE, 0, colours);
    glUniform1i(program_.use_attcolor_loc, 1);
  }
  ~VertexColours() {
    if (!used_) return;
    glDisableVertexAttribArray(program_.att_color_loc);
    glUniform1i(program_.use_attcolor_loc, 0);
  }

 private:
  const ShaderProgram& program_;
  const bool used_;
};

// A rectangle whose edge fades out: the inside, then the rim around it.
void DrawRim(const Draw& draw) {
  const GFX3D_Object& object = draw.object;
  const float* c = object.colour.value;
  const float opacity = object.opacity.value[0];
  Colour colours[14] = {};  // 0 to 3 are the inside, in the object's own colour
  for (int i = 4; i < 14; ++i)
    colours[i] = {c[1] * opacity, c[2] * opacity, c[3] * opacity, object.rimMesh[i].edgeAlpha * opacity};
  Feed(draw, object.rimMesh.get());
  glDrawArrays(GL_TRIANGLE_FAN, 0, 4);
  glEnable(GL_BLEND);
  VertexColours edge(draw, colours);
  if (object.reflection.value[kReflectGap] >= 0.5f || object.reflection.value[kReflectAmount] == 0) {
    glDrawArrays(GL_TRIANGLE_STRIP, 4, 10);
    return;
  }
  glDrawArrays(GL_TRIANGLE_STRIP, 4, 4);
  glDrawArrays(GL_TRIANGLE_STRIP, 8, 6);
  for (int i : {6, 8}) {  // the bottom edge touches the mirror image
    const float amount = object.reflection.value[kReflectAmount];
    colours[i] = {colours[i].red * amount, colours[i].green * amount, colours[i].blue * amount, opacity};
  }
  glDrawArrays(GL_TRIANGLE_STRIP, 6, 4);
}

void DrawRectangle(const Draw& draw) {
  const GFX3D_Object& object = draw.object;
  if (object.rimMesh && !draw.style.flat) {
    DrawRim(draw);
  } else {
    Feed(draw, object.mesh);
    glDrawArrays(GL_TRIANGLE_FAN, 0, 4);
  }
  const float progress = object.swap.value[0];
  if (progress == 1 || !object.image || !object.swapMesh || draw.style.flat) return;
  const float* c = object.colour.value;
  BindImage(draw, object.swapImage);
  glUniform4f(draw.program.color_loc, c[1], c[2], c[3], (1 - progress) * object.opacity.value[0]);
  Feed(draw, object.swapMesh.get());
  glDrawArrays(GL_TRIANGLE_FAN, 0, 4);
}

void DrawMesh(const Draw& draw) {
  const GFX3D_Object& object = draw.object;
  if (!object.mesh) return;
  Feed(draw, object.mesh);
  if (object.kind == kPrimitives)
    for (const GFX3D_Primitive& list : object.primitives)
      glDrawElements(list.mode, list.count, GL_UNSIGNED_SHORT, list.indices);
  if (object.kind == kStringMesh)
    for (int i = 0; i + 4 <= object.count; i += 4) glDrawArrays(GL_TRIANGLE_FAN, i, 4);
  const int band = 2 * (object.count + 1);
  if (IsSphere(object))
    for (int i = 0; i < object.count / 2; ++i) glDrawArrays(GL_TRIANGLE_STRIP, band * i, band);
}

// The lowest rows of the picture upside down below it, fading out.
void DrawRectangleReflection(const Draw& draw) {
  const GFX3D_Object& object = draw.object;
  const KMRect& rect = object.rect;
  const KMRect& whole = object.image ? object.image->rect : object.display->rect;
  const int columns = draw.style.oddReflection && rect.w == 344 ? 302 : rect.w;
  const float left = float(rect.x) / whole.w, right = float(rect.x + columns) / whole.w;
  const float bottom = float(rect.y + rect.h) / whole.h;
  const float top = bottom - object.reflection.value[kReflectHeight] / whole.h;
  GFX3D_Vertex mesh[4];
  const float places[][2] = {{left, top}, {left, bottom}, {right, bottom}, {right, top}};
  for (int i = 0; i < 4; ++i) mesh[i] = object.mesh[i], mesh[i].u = places[i][0], mesh[i].v = places[i][1];

  const float* c = object.colour.value;
  const float amount = object.reflection.value[kReflectAmount] * object.opacity.value[0];
  const float tone = object.reflectBlend ? 1 : amount;
  const Colour edge = {c[1] * tone, c[2] * tone, c[3] * tone, amount};
  const Colour colours[] = {{}, edge, edge, {}};
  Switch(GL_BLEND, object.reflectBlend);
  VertexColours fading(draw, colours);
  Feed(draw, mesh);
  glDrawArrays(GL_TRIANGLE_FAN, 0, 4);
}

void DrawReflection(const Draw& draw) {
  const GFX3D_Object& object = draw.object;
  const float height = object.reflection.value[kReflectHeight], gap = object.reflection.value[kReflectGap];
  const float full = object.kind == kRectangleMesh ? object.rect.h : height;
  if (full == 0) return;
  const float half = (full - height) / 2;
  ESMatrix model = draw.place;
  const float down = -2 * (gap + full - half) / object.display->rect.h;
  if (draw.style.turnedReflection) esTranslate(&model, 0, down, 0);
  Turn(draw, model, -1, draw.style.turnedReflection);
  esScale(&model, draw.scaleX, draw.scaleY, object.scale.value[2]);
  if (!draw.style.turnedReflection) esTranslate(&model, 0, down, 0);
  esScale(&model, 1, -height / full, 1);
  SetModel(draw, model);
  object.kind == kRectangleMesh ? DrawRectangleReflection(draw) : DrawMesh(draw);
}

}  // namespace

void DrawObject(const GFX3D_Object& object, const DrawStyle& style) {
  if (object.opacity.value[0] == 0 || !object.mesh || (style.flat && object.kind != kRectangleMesh)) return;
  const ShaderProgram* program = ObjectProgram(object.display->plane);
  if (!program) return;
  const float progress = object.swap.value[0];
  Draw draw = {object, style, *program, (progress != 1 ? progress : object.opacity.value[0]) * style.fade,
               0,      0,     {}};
  draw.scaleX = style.particle ? style.size : object.scale.value[0] * object.extraScale[0];
  draw.scaleY = style.particle ? style.size : object.scale.value[1] * object.extraScale[1];
  draw.place = PlaceOf(draw);

  Switch(GL_BLEND, style.flat || object.image || draw.alpha != 1);
  if (style.flat) BlendReplace();
  Switch(GL_CULL_FACE, IsSphere(object) && !object.image);
  glDepthMask(GL_TRUE);
  glUseProgram(program->program);
  const float* c = object.colour.value;
  glUniform4f(program->color_loc, c[1], c[2], c[3], draw.alpha);
  glUniform1i(program->use_attcolor_loc, 0);
  glUniform1i(program->texture_loc, 0);
  const ESMatrix& projection = style.projection ? *style.projection : object.display->projection;
  glUniformMatrix4fv(program->projection_matrix_loc, 1, GL_FALSE, &projection.m[0][0]);
  ESMatrix model = draw.place;
  Turn(draw, model, 1, true);
  esScale(&model, draw.scaleX * style.stretch, draw.scaleY, object.scale.value[2]);
  SetModel(draw, model);
  BindImage(draw, object.image);

  object.kind == kRectangleMesh ? DrawRectangle(draw) : DrawMesh(draw);
  if (style.flat) return BlendOver();
  if (object.reflection.value[kReflectAmount] != 0 && object.kind != kStringMesh) DrawReflection(draw);
}

void ShadowMatrix(ESMatrix* result, const float (&plane)[4], const float (&light)[4]) {
  float dot = 0;
  for (int i = 0; i < 4; ++i) dot += plane[i] * light[i];
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) result->m[i][j] = (i == j ? dot : 0) - plane[i] * light[j];
}

}  // namespace ktv
