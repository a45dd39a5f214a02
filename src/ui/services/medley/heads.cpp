/*
 * Shows the users of the strip as a row of heads round a larger centre one, with a line for the
 * name below. DrawHeads paints a picture slot for each position, places the buttons and sets the
 * poses; PutHeads then draws the slots wherever the poses say. Pressing and sliding change only
 * the poses and show the view after each step, without painting the slots again. OpenHeads must
 * have made the slots before they are painted, and CloseHeads gives them up.
 */
#include "ui/services/medley/heads.h"

#include <array>

#include "gfx3d/image.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/picture_store.h"
#include "ui/services/medley/user_strip.h"
#include "ui/window/canvas.h"
#include "ui/window/frame.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/skin_files.h"

namespace ktv {

namespace {

// The name's slot lies directly before the heads', so CloseHeads can drop them all in one loop.
constexpr int kNameSlot = 113, kFirstHeadSlot = 114;  // + the position
constexpr KMRect kNameLine = {0, 177, 1280, 28};
constexpr int kPageTop = 80;

// On the screen.
constexpr KMRect HeadPlace(int position) {
  constexpr KMRect kCentre = {591, kPageTop, 99, 97};
  constexpr int kSide = 54, kPitch = 79;
  const int away = position - kStripCentre;
  if (away == 0) return kCentre;
  // Places to the right also step over the extra width of the centre: the next one starts at 591 +
  // 79 + 45 = 715, the one to the left at 512, both 25 pixels from the centre head.
  return {kCentre.x + away * kPitch + (away > 0 ? kCentre.w - kSide : 0), kPageTop + 20, kSide, kSide};
}

struct Pose {
  // False by default, so a position without a user is not drawn.
  bool isSeen = false;
  int x = 0, y = 0;
  float scale = 1;
};
using Poses = std::array<Pose, kStripPlaces>;
Poses poses;  // by position, under the frame's lock

MemoryDC sideFrame, centreFrame;

Poses AtRest(const UserStrip& strip) {
  Poses rest;
  for (const ChuanShaoUser& entry : strip.Entries()) {
    const KMRect place = HeadPlace(entry.position);
    rest[size_t(entry.position)] = {true, place.x, place.y};
  }
  return rest;
}

void SetPoses(const Poses& now) {
  // The poses are replaced as a whole under the lock, so no frame sees some heads moved and others
  // not.
  FrameLock frame;
  poses = now;
}

template <typename Paint>
void PaintSlot(int slot, const KMRect& place, Paint paint) {
  const MemoryDC sheet(CreateCompatibleDCEx(nullptr, place.w, place.h));
  // Without a sheet the slot keeps the picture it had.
  if (!sheet) return;
  paint(sheet.get());
  GFX3D_Image_Update(gh3DImage[slot], sheet.get(), 0, 0, place.w, place.h);
}

void PaintHead(HDC to, const ChuanShaoUser& user) {
  const bool isCentre = user.position == kStripCentre;
  // The picture is 99 - 22 = 77 wide in the centre and 54 - 4 = 50 at the sides.
  const int border = isCentre ? 11 : 2, side = HeadPlace(user.position).w - 2 * border;
  LayAt(to, 0, 0, (isCentre ? centreFrame : sideFrame).get());
  DrawPicture(to, {border, isCentre ? border - 2 : border, side, side}, "", {},
              {.mask = ghLoginUserRound90DC, .standIn = user.head.get()});
}

void PaintName(HDC to, const UserStrip& strip) {
  const TextStyle style = {LanguageFont(1), 20,
                           strip.CentreEntry() == kMascotEntry ? 0xffff8a00 : 0xffd1d1d6};
  Canvas canvas(to);
  canvas.WriteCentred(kNameLine.w / 2, 5, canvas.Shortened(strip.Owner().name, style, kNameLine.w), style);
}

void PlaceButton(WindowRecord& view, uint32_t command, const KMRect& place) {
  Hotspot* button = view.Find(command);
  // A button that exists is moved, so drawing the heads again adds no second one.
  if (!button) button = &view.Hotspots().emplace_front();
  button->dwID = command;
  button->wFlags = kLive;
  // Hotspots count from the top of the page, places from that of the screen.
  button->rcHotspot = {place.x, place.y - kPageTop, place.x + place.w, place.y + place.h - kPageTop};
}

}  // namespace

void OpenHeads() {
  sideFrame = FetchSkinPicture("CHuanshaoUserHeadBG1.png");
  centreFrame = FetchSkinPicture("CHuanshaoUserHeadBG2.png");
  MakePictureSlot(kNameSlot, kNameLine.w, kNameLine.h);
  for (int position = 0; position < kStripPlaces; ++position)
    MakePictureSlot(kFirstHeadSlot + position, HeadPlace(position).w, HeadPlace(position).h);
}

void CloseHeads() {
  // First, so that no head is drawn from a slot that is being dropped.
  SetPoses({});
  sideFrame.reset();
  centreFrame.reset();
  for (int slot = kNameSlot; slot < kFirstHeadSlot + kStripPlaces; ++slot) DropPictureSlot(slot);
}

void DrawHeads(WindowRecord& view) {
  const UserStrip strip = CurrentStrip();
  uint32_t entry = 0;
  for (const ChuanShaoUser& user : strip.Entries()) {
    const KMRect place = HeadPlace(user.position);
    PaintSlot(kFirstHeadSlot + user.position, place, [&](HDC to) {
      entry == kAddUserEntry ? LayAt(to, 0, 0, user.head.get()) : PaintHead(to, user);
    });
    // The command counts entries while the place follows the position, so a user keeps the same
    // button number wherever he stands.
    PlaceButton(view, kFirstHeadCommand + entry++, place);
  }
  PaintSlot(kNameSlot, kNameLine, [&](HDC to) { PaintName(to, strip); });
  SetPoses(AtRest(strip));
}

// Reads the poses without taking the lock itself, so the caller must hold it.
void PutHeads() {
  auto put = [](int position) {
    const Pose& pose = poses[size_t(position)];
    GFX3D_Object* head = gh3DObject[kFirstHeadSlot + position];
    if (!pose.isSeen || !head) return;
    GFX3D_Object_Move(head, 0, float(pose.x), float(pose.y), 0);
    GFX3D_Object_Scale(head, 0, pose.scale, pose.scale, 1);
    GFX3D_Object_Draw3D(head);
  };
  put(kStripCentre);  // who comes slides over him
  for (int position = 0; position < kStripPlaces; ++position) {
    if (position != kStripCentre) put(position);
  }
  PutObject(kNameSlot, kNameLine.x, kNameLine.y);
}

void ChuanshaoUserHeadDown(WindowRecord& view, int entry) {
  constexpr int kFrames = 4;
  const UserStrip strip = CurrentStrip();
  const int position = strip.Entries()[size_t(entry)].position;
  const KMRect place = HeadPlace(position);
  Poses now = AtRest(strip);
  for (int frame = 0; frame < kFrames; ++frame) {
    // The centre head shrinks by 0, 4, 8 and 12 pixels on each side, to 75/99 of its size; moving
    // it by the same inset keeps it centred.
    const int inset = frame * (place.w / 20);
    now[size_t(position)] = {true, place.x + inset, place.y + inset,
                             float(place.w - 2 * inset) / float(place.w)};
    SetPoses(now);
    view.Show();
  }
  SetPoses(AtRest(strip));
}

void ChuanShaoUserListMove(WindowRecord& view, int entry) {
  constexpr int kSteps = 7, kCentreInset = 9;
  constexpr float kGrowth = 0.35064936f;
  UserStrip strip = CurrentStrip();
  const UserStrip before = strip;
  strip.BringToCentre(entry);
  Poses now = AtRest(before);
  for (int step = 0; step <= kSteps; ++step) {
    for (size_t n = 0; n < strip.Entries().size(); ++n) {
      const int from = before.Entries()[n].position, to = strip.Entries()[n].position;
      if (from == to) continue;
      const KMRect start = HeadPlace(from), end = HeadPlace(to);
      // 1 for the head that comes to the centre, -1 for the one that leaves it, 0 between side
      // places.
      const int grows = (to == kStripCentre) - (from == kStripCentre);
      const int wayX = end.x - start.x + grows * kCentreInset,
                wayY = end.y - start.y + (grows > 0) * kCentreInset;
      // Indexed by the old position, whose slot still holds this head's picture. The division
      // drops the remainder: from 715 the way is -115, so seven steps of -16 end at 603, not 600,
      // until DrawHeads sets the exact place. A head leaving the centre ends at a scale of 0.65,
      // which takes its picture from 77 to 50, the size at the sides.
      now[size_t(from)] = {true, start.x + step * (wayX / kSteps), start.y + step * (wayY / kSteps),
                           1 + float(grows * step) * kGrowth / kSteps};
    }
    SetPoses(now);
    view.Show();
  }
  // Before DrawHeads, which reads the current strip and paints the slots for the new positions.
  SetCurrentStrip(std::move(strip));
  DrawHeads(view);
  view.Show();
}

}  // namespace ktv
