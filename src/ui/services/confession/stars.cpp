/*
 * Runs a slide show of square pictures on a worker thread. Wander waits for a picture, moves the
 * scene on through 18 steps and rests before the next path. PutStars draws the scene as 3-D
 * objects, while RenewBarBackdrop paints the same state in 2-D for the strip under the bar. Both
 * read one scene, which ShowStep and StopStars change under the frame's lock, so the two views
 * agree.
 */
#include "ui/services/confession/stars.h"

#include <algorithm>
#include <utility>

#include "device/worker.h"
#include "gfx3d/image.h"
#include "gfx3d/object.h"
#include "osd/drawing.h"
#include "ui/bars/panels.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/picture_store.h"
#include "ui/services/confession/pages.h"
#include "ui/services/confession/sources.h"
#include "ui/window/frame.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv {

namespace {

// 720 / 40 gives 18 steps, so at 40 ms a step a change takes at least 0.72 s. kStep has to divide
// kSide, or the leaving picture would not get fully out.
constexpr int kSide = 720, kStep = 40, kSteps = kSide / kStep;
constexpr int kFrameMs = 40, kStillMs = 1500, kWaitMs = 200;
constexpr int kLeavingSlot = 192, kComingSlot = 193;
constexpr KRRect kBar = {0, 610, kPanelWidth, kPanelHeight};

// Under the frame's lock.
struct {
  Picture leaving, coming;  // the first picture comes alone
  int step = 0;
} scene;

Worker wanderer;

int LeavingLeft() { return -scene.step * kStep; }

// Behind another picture it is not seen before that one has passed the middle.
float ComingScale() { return scene.leaving && scene.step <= kSteps / 2 ? 0 : float(scene.step) / kSteps; }

Picture StarAt(const std::string& path) {
  constexpr PictureWatcher kNobody = {MODULE_CLIENTVIEW_COURTSHIPCONFESS, [] {}};
  return PictureAt(path, {kSide, kSide}, kNobody,
                   {.fit = Fitting::kOwnSize, .fetch = CourtshipConfessLoadImageFormDC})
      .picture;
}

void Upload(int slot, const Picture& picture) {
  if (!picture) return;
  const int width = WidthOf(picture), height = HeightOf(picture);
  if (MakePictureSlot(slot, width, height))
    GFX3D_Image_Update(gh3DImage[slot], picture.get(), 0, 0, width, height);
}

// The scale serves as opacity too. At step 12 a picture of 720 reaches down to about 600 and
// misses the bar, which starts at 610; at step 13 it ends near 620 and a part shows.
void LayBehindBar(const Picture& picture, int x, int y, float scale) {
  if (!picture) return;
  KMRect part = WholeOf(picture.get()),
         place = {x, y, int(float(part.w) * scale), int(float(part.h) * scale)};
  if (place.h <= 0 || place.w <= 0 || y + place.h <= kBar.top || x + place.w <= 0) return;
  CutToBounds(place, part, {kBar.left, kBar.top, kBar.right, kBar.bottom - kBar.top});
  LayPicture(ghScrMemBackgroundDCForConfessForStarPic, place, picture.get(), part, int(scale * 255));
}

// The playback bar is drawn without 3-D when it is pressed.
void RenewBarBackdrop() {
  // Starts from the plain background, or the previous step would shine through.
  CopyArea(ghScrMemBackgroundDCForConfessForStarPic, ghScrMemBackgroundDC, kBar);
  LayBehindBar(scene.leaving, LeavingLeft(), 0, 1);
  // Keeps the middle at 360: at step 10 the scale is 10/18, the picture 400 wide and its corner
  // near 160.
  const int corner = int(kSide / 2 * (1 - ComingScale()));
  LayBehindBar(scene.coming, corner, corner, ComingScale());
}

// False: not now.
bool ShowStep(const Picture& star, int step) {
  // Tries for the windows instead of waiting. After a false, Wander repeats the same step, so step
  // 1 and its exchange are not skipped.
  const TryWindows windows;
  if (!windows || MotionsStandStill()) return false;
  FrameLock frame;
  if (step == 1) {
    scene.leaving = std::exchange(scene.coming, star);
    Upload(kLeavingSlot, scene.leaving);
    Upload(kComingSlot, scene.coming);
  }
  scene.step = step;
  RenewBarBackdrop();
  gpCurClientView->Show();
  return true;
}

void Wander(Worker& self, const std::vector<std::string>& paths) {
  for (size_t n = 0;; n = (n + 1) % paths.size()) {
    Picture star;
    while (!(star = StarAt(paths[n]))) {
      if (!self.Wait(kWaitMs)) return;
    }
    // The result is dropped: this asks for the next picture early.
    StarAt(paths[(n + 1) % paths.size()]);
    for (int step = 1; step <= kSteps; step += ShowStep(star, step)) {
      if (!self.Wait(kFrameMs)) return;
    }
    if (!self.Wait(kStillMs)) return;
  }
}

}  // namespace

void StartStars(std::vector<std::string> paths) {
  if (paths.empty() || giUpdateConfessStarlistThreadExit) return;
  HDC& backdrop = ghScrMemBackgroundDCForConfessForStarPic;  // stays: the draw thread may be showing the bar
  if (!backdrop) backdrop = CreateCompatibleDCEx(ghDC, kPanelWidth, kPanelHeight);
  if (!backdrop) return;
  RenewBarBackdrop();
  nDownToStop = 0;
  giUpdateConfessStarlistThreadExit = 1;
  wanderer.Start("confession stars", [paths = std::move(paths)](Worker& self) { Wander(self, paths); });
}

// The worker goes first, as a later ShowStep would fill the emptied scene again.
void StopStars() {
  wanderer.Stop();
  giUpdateConfessStarlistThreadExit = 0;
  FrameLock frame;
  scene = {};
  DropPictureSlot(kLeavingSlot);
  DropPictureSlot(kComingSlot);
}

void PutStars() {
  if (scene.leaving) PutObject(kLeavingSlot, float(LeavingLeft()), 0);
  GFX3D_Object* coming = gh3DObject[kComingSlot];
  const float scale = ComingScale(), corner = kSide / 2 * (1 - scale);
  if (!coming || scale <= 0) return;
  GFX3D_Object_Move(coming, 0, corner, corner, 0);
  GFX3D_Object_Scale(coming, 0, scale, scale, 1);
  GFX3D_Object_Fade(coming, 0, scale);
  GFX3D_Object_Draw3D(coming);
}

}  // namespace ktv
