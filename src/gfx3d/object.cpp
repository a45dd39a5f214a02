/*
 * Creates the objects that show images, changes their properties over a number of frames and draws
 * them. Setters store a target through Set; a draw or GFX3D_Object_Update then calls Animate,
 * which takes one step of each running change, so time is counted in calls. The draws differ in
 * the DrawStyle they pass to DrawObject. Those of the panel go through DrawPanel, which steps and
 * draws under CritSec_DrawString, whereas GFX3D_Object_OSD_Draw3D leaves the lock to its caller.
 */
#include "gfx3d/object.h"

#include <GLES2/gl2.h>

#include <algorithm>
#include <cstdlib>

#include "device/lock.h"
#include "gfx3d/draw.h"
#include "gfx3d/shader.h"
#include "widget/font.h"

namespace ktv {

GFX3D_Object* gh3DObject[kSlots];

namespace {

// A negative size shows the picture mirrored: the corners are set first, the rectangle is put right
// afterwards.
void SetCorners(GFX3D_Vertex* corners, const GFX3D_Display& display, const GFX3D_Image* image, KMRect& rect) {
  const KMRect& whole = image ? image->rect : display.rect;
  // Distances from the centre, in units of half the display's height: an object as high as the
  // display reaches from -1 to 1.
  const float x = std::abs(rect.w) / display.viewHeight, y = float(std::abs(rect.h)) / display.rect.h;
  // Texture coordinates are parts of the whole picture. For a picture 400 wide, x = 400 and w =
  // -400 give left 1 and right 0, which mirrors it; the rectangle then becomes x = 0, w = 400.
  const float left = float(rect.x) / whole.w, right = float(rect.x + rect.w) / whole.w;
  const float top = float(rect.y) / whole.h, bottom = float(rect.y + rect.h) / whole.h;
  const float places[][4] = {
      {-x, y, left, top}, {-x, -y, left, bottom}, {x, -y, right, bottom}, {x, y, right, top}};
  for (int i = 0; i < 4; ++i)
    corners[i].x = places[i][0], corners[i].y = places[i][1], corners[i].u = places[i][2],
    corners[i].v = places[i][3];
  if (rect.w < 0) rect.x += rect.w, rect.w = -rect.w;
  if (rect.h < 0) rect.y += rect.h, rect.h = -rect.h;
}

GFX3D_Mesh Rectangle(const GFX3D_Display& display, const GFX3D_Image* image, KMRect& rect) {
  auto mesh = std::make_unique<GFX3D_Vertex[]>(4);
  SetCorners(mesh.get(), display, image, rect);
  return mesh;
}

// With 0 frames the values hold at once. With more, equal steps lead there from the current value:
// opacity 1 to 0 in 4 frames goes down by 0.25 a step. With a negative number the values are
// themselves the steps, and the change runs on until the next Set.
template <int n>
void Set(Animated<n>& property, int frames, const float (&values)[n]) {
  property.frames = frames;
  for (int i = 0; i < n; ++i) {
    if (frames == 0) property.value[i] = values[i];
    if (frames > 0) property.step[i] = (values[i] - property.value[i]) / frames;
    if (frames < 0) property.step[i] = values[i];
  }
}

// True on the step that ends the change.
template <int n>
bool Step(Animated<n>& property) {
  if (property.frames == 0) return false;
  for (int i = 0; i < n; ++i) property.value[i] += property.step[i];
  // A negative count is not reduced, so an endless change does not report an end.
  return property.frames > 0 && --property.frames == 0;
}

void TakeSwapped(GFX3D_Object& object, GFX3D_Image* image, const KMRect& rect) {
  object.image = image;
  object.rect = rect;
  // The fade of the old picture has brought this to 0; the new one starts fully visible.
  object.swap.value[0] = 1;
  if (!object.swapMesh) return;
  // The move frees the old mesh, so object.mesh must be pointed at the new one.
  object.ownMesh = std::move(object.swapMesh);
  object.mesh = object.ownMesh.get();
}

void Animate(GFX3D_Object& object) {
  // The new picture appears on the step that ends the fade, and the changes below go on
  // independently of it.
  if (Step(object.swap)) TakeSwapped(object, object.swapImage, object.swapRect);
  Step(object.opacity);
  Step(object.colour);
  Step(object.position);
  Step(object.scale);
  if (object.rotation.frames != 0) {
    Step(object.rotation);
    // Kept above -180 and up to 180, so that endless turns do not grow without limit: 190 becomes
    // -170. A timed turn still runs its full way, since steps are added: 0 to 270 in 3 frames
    // passes 90 and 180 and ends at -90, the same direction.
    for (float& angle : object.rotation.value) {
      while (angle > 180) angle -= 360;
      while (angle <= -180) angle += 360;
    }
  }
  Step(object.reflection);
}

void DrawPanel(GFX3D_Object* object, const DrawStyle& style, bool animate = true) {
  if (!object) return;
  // The same lock as in the updates of the panel's images, so picture and properties stay fixed
  // while the object is drawn.
  LockGuard drawing(CritSec_DrawString);
  if (animate) Animate(*object);
  DrawObject(*object, style);
}

// The edge around which a page turns, from its centre.
DrawStyle TurnedAtEdge(int edge, float distance) {
  DrawStyle style;
  // Edge 1 is the top, 2 the bottom, 3 the left and 4 the right, with y upward. Other numbers
  // leave the pivot in the centre.
  if (edge == 1 || edge == 2) style.pivotY = edge == 1 ? distance : -distance;
  if (edge == 3 || edge == 4) style.pivotX = edge == 3 ? -distance : distance;
  return style;
}

DrawStyle Plain() {
  DrawStyle style;
  style.vertexColours = style.oddReflection = false;
  return style;
}

DrawStyle Particle(float x, float y, float size, float fade) {
  DrawStyle style = Plain();
  style.particle = true;
  style.x = x, style.y = y;
  style.size = size * 2 / 3;
  style.fade = std::clamp(fade, 0.0f, 1.0f);
  return style;
}

}  // namespace

GFX3D_Object* GFX3D_Object_Create(GFX3D_Display* display, GFX3D_Image* image, const KMRect* rect, int kind,
                                  GFX3D_Vertex* vertices, int count) {
  if (!display) return nullptr;
  const KMRect& whole = image ? image->rect : display->rect;
  auto object = std::make_unique<GFX3D_Object>();
  object->display = display;
  object->image = image;
  object->rect = rect ? *rect : whole;
  // A width or height of 0 stands for that of the whole picture, or of the display if there is no
  // image.
  if (object->rect.w == 0) object->rect.w = whole.w;
  if (object->rect.h == 0) object->rect.h = whole.h;
  object->kind = MeshKind(kind);
  object->count = count;
  // Also puts a negative size in object->rect right, after the corners have taken the mirroring
  // from it.
  if (kind == kRectangleMesh) object->ownMesh = Rectangle(*display, image, object->rect);
  if (kind == kSphereMesh)
    object->ownMesh = GFX3D_P_Object_CreateSphereMesh(display, image, object->rect, count);
  if (kind == kGlobeMesh)
    object->ownMesh = GFX3D_P_Object_CreateSphereMesh_ForGlobes(display, image, object->rect, count);
  if ((kind == kSphereMesh || kind == kGlobeMesh) && !object->ownMesh) return nullptr;
  // For these two kinds the vertices stay the caller's and must outlive the object; the other
  // meshes belong to the object.
  object->mesh = kind == kPrimitives || kind == kStringMesh ? vertices : object->ownMesh.get();
  // A negative count would turn into a huge size. The count is also the limit that
  // GFX3D_Object_AddPrimitivesToMesh keeps to.
  if (kind == kPrimitives) object->primitives.reserve(std::max(count, 0));
  std::fill_n(object->scale.value, 3, 1.0f);
  std::fill_n(object->colour.value, 4, 1.0f);
  std::fill_n(object->extraScale, 2, 1.0f);
  std::fill_n(object->lighting, 2, 1);
  object->opacity.value[0] = object->swap.value[0] = 1;
  return object.release();
}

GFX3D_Object* GFX3D_Object_Create1(GFX3D_Display* display, GFX3D_Image* image, const KMRect* rect, int kind,
                                   GFX3D_Vertex* vertices, int count) {
  GFX3D_Object* object = GFX3D_Object_Create(display, image, rect, kind, vertices, count);
  // If binding fails, the object is still returned, just without a buffer.
  if (!object || kind != kRectangleMesh || !BindForTextures(display->plane)) return object;
  glGenBuffers(1, &object->buffer);
  glBindBuffer(GL_ARRAY_BUFFER, object->buffer);
  glBufferData(GL_ARRAY_BUFFER, 4 * sizeof(GFX3D_Vertex), object->mesh, GL_STATIC_DRAW);
  // While a buffer is bound, OpenGL ES takes vertex pointers for offsets into it, which would
  // break later draws from plain memory.
  glBindBuffer(GL_ARRAY_BUFFER, 0);
  HandOver();
  return object;
}

void GFX3D_Object_Destroy(GFX3D_Object* object) {
  // A buffer can be deleted only with a context bound; the object itself goes in either case.
  if (object && object->buffer && BindForTextures(object->display->plane)) {
    glDeleteBuffers(1, &object->buffer);
    HandOver();
  }
  delete object;
}

void GFX3D_Object_Update_Vertices(GFX3D_Display* display, GFX3D_Object* object, KMRect* rect) {
  if (!object || !object->image || !object->mesh || object->kind != kRectangleMesh) return;
  // Rewrites the four corners in place. The caller's rectangle is changed too: negative sizes come
  // back positive.
  SetCorners(object->mesh, *display, object->image, *rect);
  object->rect = *rect;
}

GFX3D_Object* GFX3D_Object_AddPrimitivesToMesh(GFX3D_Object* object, int type, const uint16_t* indices,
                                               int count) {
  constexpr uint32_t modes[] = {GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN};
  // Type 0 is separate triangles, 1 a strip, 2 a fan. Parts beyond the count given at creation, or
  // of another type, are dropped silently.
  if (object && int(object->primitives.size()) < object->count && type >= 0 && type < 3)
    object->primitives.push_back({modes[type], indices, count});
  return object;
}

// ---- Setters

void GFX3D_Object_Move(GFX3D_Object* object, int frames, float x, float y, float z) {
  if (object) Set(object->position, frames, {x, y, z});
}

void GFX3D_Object_Scale(GFX3D_Object* object, int frames, float x, float y, float z) {
  if (object) Set(object->scale, frames, {x, y, z});
}

void GFX3D_Object_Rotate(GFX3D_Object* object, int frames, float x, float y, float z, int pivotX,
                         int pivotY) {
  if (!object) return;
  Set(object->rotation, frames, {x, y, z});
  // The pivot holds at once, even if the angles take several frames to arrive.
  object->pivotX = pivotX;
  object->pivotY = pivotY;
}

void GFX3D_Object_Fade(GFX3D_Object* object, int frames, float opacity) {
  if (object) Set(object->opacity, frames, {opacity});
}

void GFX3D_Object_Color(GFX3D_Object* object, int frames, float unused, float red, float green, float blue) {
  if (object) Set(object->colour, frames, {unused, red, green, blue});
}

void GFX3D_Object_Reflect(GFX3D_Object* object, int frames, float amount, float height, float gap,
                          int blend) {
  if (!object) return;
  Set(object->reflection, frames, {amount, height, gap});
  object->reflectBlend = blend;
}

void GFX3D_Object_Outline(GFX3D_Object* object, int frames, float a, float b, float c, float d) {
  if (object) Set(object->outline, frames, {a, b, c, d});
}

void GFX3D_Object_Swap(GFX3D_Object* object, int frames, GFX3D_Image* image, const KMRect* rect) {
  if (!object) return;
  KMRect target = rect ? *rect : object->rect;
  // Built now for the new image, but kept aside: the old picture needs its own mesh until the fade
  // ends. This also puts negative sizes in target right before it is stored.
  if (object->kind == kRectangleMesh) object->swapMesh = Rectangle(*object->display, image, target);
  object->swap.frames = frames;
  if (frames == 0) return TakeSwapped(*object, image, target);
  // Starts from the present value, so a swap that interrupts another does not jump: from 0.6 in 3
  // frames it goes down by 0.2 a step. The new image must exist until the fade ends.
  object->swap.step[0] = -object->swap.value[0] / frames;
  object->swapImage = image;
  object->swapRect = target;
}

void GFX3D_Object_Colors(GFX3D_Object* object, const float* sixteen) {
  if (!object) return;
  object->vertexColourCount = sixteen ? 16 : 0;
  if (sixteen) std::copy_n(sixteen, 16, object->vertexColours);
}

void GFX3D_Object_Lighting(GFX3D_Object* object, int second, int first) {
  // The arguments arrive in the opposite order to the array.
  if (object) object->lighting[0] = first, object->lighting[1] = second;
}

void GFX3D_Object_SetShowShandow(GFX3D_Object* object, int show) {
  if (object) object->showShadow = show;
}

// ---- Draws

void GFX3D_Object_Draw3D(GFX3D_Object* object) { DrawPanel(object, {}); }

void GFX3D_Object_Draw2D(GFX3D_Object* object) {
  DrawStyle style;
  style.flat = true;
  DrawPanel(object, style);
}

void GFX3D_Object_OSD_Draw3D(GFX3D_Object* object) {
  if (!object) return;
  Animate(*object);
  DrawObject(*object, {});
}

// Takes a step without drawing, so the changes of an object that is not shown keep time.
void GFX3D_Object_Update(GFX3D_Object* object) {
  if (!object) return;
  LockGuard drawing(CritSec_DrawString);
  Animate(*object);
}

void GFX3D_Object_Draw3D_For_Theme(GFX3D_Object* object, int edge) {
  // In units of half of 720 lines the edge lies 64 pixels from the centre, at about 0.178.
  DrawStyle style = TurnedAtEdge(edge, 64 / 360.0f);
  style.vertexColours = false;
  DrawPanel(object, style);
}

void GFX3D_Object_Draw3D_For_KaraokInit(GFX3D_Object* object, int edge, float distance) {
  // Here the distance is the whole way between opposite edges: 128 / 720 gives the same 0.178 as
  // 64 / 360.
  DrawStyle style = TurnedAtEdge(edge, distance / 720);
  style.turnedReflection = true;
  DrawPanel(object, style);
}

void GFX3D_Object_Draw3D_Star(GFX3D_Object* object, float x, float y, float size, float fade) {
  // One object can stand for many particles in a frame, so drawing it takes no step of its
  // changes.
  DrawPanel(object, Particle(x, y, size, fade), false);
}

void GFX3D_Object_Draw3D_PaoPao(GFX3D_Object* object, float x, float y, int, float size, float fade) {
  DrawPanel(object, Particle(x, y, size, fade), false);
}

void GFX3D_Object_Draw3D_Curve(GFX3D_Object* object, float, float, float, float tx, float ty, float tz,
                               float scale, float degrees) {
  ESMatrix flat, page;  // as large as the display's own view, without its perspective
  esMatrixLoadIdentity(&flat);
  // The view reaches from depth -1 to -100, so tz has to carry the page into that range.
  esOrtho(&flat, -1280 / 720.0f, 1280 / 720.0f, -1, 1, 1, 100);
  esMatrixLoadIdentity(&page);
  // A vertex is turned about y first, then scaled, then moved, so the scale does not alter the
  // move.
  esTranslate(&page, tx, ty, tz);
  esScale(&page, scale, scale, 1);
  esRotate(&page, degrees, 0, 1, 0);
  DrawStyle style = Plain();
  // The style only points at these two local matrices, so they must last until DrawPanel returns.
  style.projection = &flat;
  style.whole = &page;
  DrawPanel(object, style, false);
}

void GFX3D_Object_Draw3D_Scroll(GFX3D_Object* object) { DrawPanel(object, Plain(), false); }

void GFX3D_Object_Draw3D_Scroll_Start(GFX3D_Object* object) {
  DrawStyle style = Plain();
  // Widens a picture of 1024 columns to the 1280 of the screen.
  style.stretch = 1.25f;
  DrawPanel(object, style, false);
}

}  // namespace ktv
