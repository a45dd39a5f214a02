// A context's picture as the image and the object of a slot.
#include <utility>

#include "device/log.h"
#include "gfx3d/effects.h"

namespace ktv {
namespace {

// The slot is emptied before its old image goes, and the new image is handed to the slot's object
// at once, so the object keeps no pointer to a deleted image. If the creation fails, it gets null.
void CreateImage(int slot, const EffectPictureRecord& picture, int width, int height) {
  GFX3D_Image_Destroy(std::exchange(gh3DImage[slot], nullptr));
  gh3DImage[slot] = GFX3D_Image_Create(ghDisplay, nullptr, picture.nWidth, picture.nHeight, slot);
  if (gh3DObject[slot]) gh3DObject[slot]->image = gh3DImage[slot];
  if (!gh3DImage[slot]) return KRDebugFunction("test/Effect3D", __LINE__, "Create 3DImage Error...\n");
  // The copy is cut to the image: with a record 200 wide, Cate_Create_Image asks for 292 columns
  // and gets 200.
  GFX3D_Image_Update(gh3DImage[slot], picture.hdc, 0, 0, width, height);
}

// The image has to be in its slot first; without one the object takes the display's size.
void CreateObject(int slot, int kind, int count) {
  GFX3D_Object_Destroy(gh3DObject[slot]);
  gh3DObject[slot] = GFX3D_Object_Create(ghDisplay, gh3DImage[slot], nullptr, kind, nullptr, count);
  if (!gh3DObject[slot]) KRDebugFunction("test/Effect3D", __LINE__, "Create 3DObject Error...\n");
}

}  // namespace

void APP_Create_Image(int slot, EffectPictureRecord p) { CreateImage(slot, p, p.nWidth, p.nHeight); }
void Cate_Create_Image(int slot, EffectPictureRecord p) { CreateImage(slot, p, 292, 95); }
void Shade_Create_Image(int slot, EffectPictureRecord p) { CreateImage(slot, p, 420, 169); }
void Font_Create_Image(int slot, EffectPictureRecord p) { CreateImage(slot, p, 80, 32); }
void APP_Create_Object(int slot, EffectPictureRecord) { CreateObject(slot, kSphereMesh, 40); }
void Font_Create_Object(int slot, EffectPictureRecord) { CreateObject(slot, kRectangleMesh, 0); }

}  // namespace ktv
