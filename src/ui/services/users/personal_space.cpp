// To the left of the first page: the heads of the room's users in a honeycomb, and the code that binds a
// phone to the room.

#include <algorithm>
#include <array>

#include "gfx3d/display.h"
#include "gfx3d/image.h"
#include "ktv/cloud/qr_codes.h"
#include "osd/drawing.h"
#include "ui/home/first_page.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/strip_pen.h"
#include "ui/services/users/user_parts.h"
#include "ui/window/background.h"
#include "ui/window/frame.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"

namespace ktv::users {

namespace {

// The 25 places are three rows of six and a last row of seven, n = 18 to 24.
constexpr int kSlot = 265, kWidth = kPanelWidth, kHeight = 530, kTop = 80, kPlaces = 25;
constexpr int kEmptyOpacity = 30;
constexpr uint32_t kHome = 0x11000001, kFirstPlace = 0x12000001;

// In the page, which begins below the top bar.
constexpr KRPoint kHomePlace = {kWidth - 110, 20};
constexpr KMRect kCodePlace = {kWidth - 784, 189, 85, 85};

// The top left corner of a hexagon; each row runs from right to left, around the code.
constexpr KRPoint PlaceOf(int n) {
  // Odd rows are shifted by 65, half the pitch, so that the hexagons interlock. The first three
  // rows open a gap after their third place: n = 2 lies at kWidth - 505 and n = 3 at kWidth - 895,
  // where 260 of the distance is the gap. The last row runs below the code and has none.
  constexpr int kPitch = 130;
  if (n >= 18) return {kWidth - 310 - kPitch * (n - 18), 372};
  const int row = n / 6, column = n % 6, isShifted = row % 2;
  const int gap = column / 3 * (isShifted ? 390 : 260);
  return {kWidth - (isShifted ? 180 : 245) - kPitch * column - gap, 48 + 108 * row};
}

// Filled by DrawHoneycomb; AddButtons and HandleLBtnUp use the same index, so a button's number
// and a user's place must stay in step.
std::vector<UserKey> shown;  // by their places
StripPen pen;

// Must run after DrawHoneycomb, which says how many heads there are. The old buttons are dropped
// first, since each drawing adds the whole set again.
void AddButtons(WindowRecord& view) {
  view.pHotspot.reset();
  const HDC home = WebPicture(kHomePageButton);
  const auto [left, top] = kHomePlace;
  const KRRect homePlace = {left, top, left + WidthOf(home), top + HeightOf(home)};
  view.Hotspots().push_back({kHome, 0, 1, kLive | kStateFrame, kNormal, nullptr, homePlace, {}});
  for (int n = 0; n < int(shown.size()); ++n) {
    const auto [x, y] = PlaceOf(n);
    // Six corners instead of a rectangle: the picture is 131 high but the rows are 108 apart, so
    // rectangles of neighbouring rows would overlap and a tap could reach the wrong head.
    const std::vector<KRPoint> hexagon = {{x, y + 34},       {x + 60, y},       {x + 120, y + 34},
                                          {x + 120, y + 97}, {x + 60, y + 131}, {x, y + 97}};
    view.Hotspots().push_back(
        {kFirstPlace + uint32_t(n), 0, 1, kLive | kStateFrame, kNormal, nullptr, {}, hexagon});
  }
}

void DrawHoneycomb(HDC to) {
  const std::vector<LoginUserNode> all = LoginUsers();
  const HDC frame = WebPicture(kHeadFrame);
  shown.clear();
  // Users beyond the 25th get neither a head nor a button; places without a user show the faint
  // frame alone.
  for (size_t n = 0; n < kPlaces; ++n) {
    const auto [x, y] = PlaceOf(int(n));
    const KMRect box = {x, y, WidthOf(frame), HeightOf(frame)};
    if (n < all.size()) {
      DrawHead(to, box, all[n], frame);
      shown.push_back(KeyOf(all[n].UserLogin));
    } else if (frame) {
      LayPicture(to, box, frame, kEmptyOpacity);
    }
  }
}

bool HasRoomCode() {
  LockGuard codes(gLoadQRCodeLock);
  return gQRBindDcInfo_st[0].pictures[0].dc != nullptr;
}

void DrawRoomCode(HDC to) {
  LockGuard codes(gLoadQRCodeLock);
  LayScaled(to, kCodePlace, gQRBindDcInfo_st[0].pictures[0].dc.get());
}

int KUserHomeViewInitialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  // Done before the frame lock is taken, and HasRoomCode has released its own lock by then, so
  // updateQRCodeInfo runs under neither.
  if (gBoxType != kClientBox && !HasRoomCode()) updateQRCodeInfo();
  FrameLock frame;
  view.llUserData = kWidth;
  // Destroy leaves the slot in place, so a later opening finds it and must not make it again.
  if (!gh3DObject[kSlot]) MakePictureSlot(kSlot, kWidth, kHeight);
  return 1;
}

int KUserHomeViewDraw(WindowRecord& view, int) {
  if (gBoxType == kClientBox) return 1;
  const MemoryDC ghKUserPageDC(CreateCompatibleDCEx(nullptr, kWidth, kHeight));
  const HDC to = ghKUserPageDC.get();
  if (!to) return 0;
  const HDC picture = WebPicture(kSpacePicture);
  // 116 is counted from the top of the screen; less kTop it is 36 in the page.
  LayAt(to, kWidth - WidthOf(picture) - 60, 116 - kTop, picture);
  DrawHoneycomb(to);
  DrawRoomCode(to);
  LayAt(to, kHomePlace.x, kHomePlace.y, WebPicture(kHomePageButton));
  AddButtons(view);
  GFX3D_Image_Update(gh3DImage[kSlot], to, 0, 0, kWidth, kHeight);
  return 1;
}

// gnKaraokOffset is how far the page has been pushed to the left: at 300 it is put at -300 and the
// first page is drawn in the room that opens beside it. At 0 the page is at rest.
void IdlePro(WindowRecord&, int repaint) {
  FrameLock frame;
  BeginListFrame();
  if (gnKaraokOffset > 0) DrawFirstPageBeside();
  PutObject(kSlot, float(-gnKaraokOffset), kTop);
  if (repaint) GFX3D_GetDisplay();
}

void KUserHomeNormalMove() {
  FrameLock frame;
  IdlePro(gKUserHomeView, 0);
  ShowListFrame();
}

void KUserHomeViewShow(WindowRecord&, Hotspot* button, int32_t code) {
  if (button) return;
  // With an end of 0 the strip has a single resting place, so both kinds of spring lead back to
  // offset 0.
  static const SharedInt kAtRest{0};
  SpringToEnd({gnKaraokOffset, kAtRest}, code, KUserHomeNormalMove);
  KUserHomeNormalMove();
}

int HandleLBtnUp(WindowRecord&, uint32_t command) {
  // The subtraction is unsigned: a command below kFirstPlace wraps to a huge number and fails the
  // test against the size. The key is handed on as a copy, independent of shown, which the next
  // drawing clears.
  const size_t place = command - kFirstPlace;
  if (command == kHome)
    LeaveForFirstPage();
  else if (place < shown.size())
    OpenUserPage(UserKey(shown[place]));
  return 1;
}

void SlideToFirstPage() {
  constexpr int kFrames = 15;
  const int from = gnKaraokOffset;
  for (int frame = 1; frame <= kFrames; ++frame) {
    // Counted from the start each time instead of adding up steps, so rounding cannot gather and
    // the last frame lands exactly on kWidth. With 150 left to go each frame moves 10.
    gnKaraokOffset = from + (kWidth - from) * frame / kFrames;
    KUserHomeNormalMove();
  }
  SwitchView(kMainView);
}

void LBtnDown(WindowRecord& view, uint32_t tick, int x, int y) {
  pen.Down(view, tick, x, y);
  // Buttons are kept in the page's coordinates: at offset 200 a touch at x = 100 means 300 in the
  // page.
  PressButtonAt(view, x + gnKaraokOffset, y);
}

void MouseMove(WindowRecord& view, uint32_t tick, int x, int y) {
  if (pen.Move(view, gnKaraokOffset, -kOverscroll, kWidth, tick, x, y)) view.Show();
}

void LBtnUp(WindowRecord& view, uint32_t, int x, int y) {
  constexpr int kNowhere = -1;
  const StripPen ended = pen.Lift({x, y});
  // After a drag the release is sent to a place outside the page, so the button below the pen is
  // not run.
  ReleaseButtonAt(view, ended.Drags() ? kNowhere : x + gnKaraokOffset, y);
  // The button just released may have opened another page, and then this one must not be moved any
  // more.
  if (gpCurClientView != &view || gnKaraokOffset == 0) return;
  if (gnKaraokOffset > 0 && ended.finger().Speed().x != 0) return SlideToFirstPage();
  view.Show(nullptr, gnKaraokOffset > 0 ? kShowSpringEnd : kShowSpringStart);
}

// Its picture stays: the first page shows it while it is dragged.
void Destroy(WindowRecord&) {
  // The drawing is stopped first, since it reads the offset that is reset below.
  StopDrawThread();
  pen = {};
  gnKaraokOffset = 0;
}

}  // namespace

void KUserHomeViewCreate(WindowRecord& view) {
  view.rcWindow = {0, kTop, kWidth, kTop + kHeight};
  view.on = {.Create = KUserHomeViewCreate,
             .Destroy = Destroy,
             .Initialize = KUserHomeViewInitialize,
             .LBtnUp = LBtnUp,
             .LBtnDown = LBtnDown,
             .MouseMove = MouseMove,
             .HandleLBtnUp = HandleLBtnUp,
             .Draw = KUserHomeViewDraw,
             .Show = KUserHomeViewShow,
             .IdlePro = IdlePro};
  // For a view that is not the current one only the place and the handlers are set; offset,
  // caption and background are left to the page on show.
  if (gpCurClientView != &view) return;
  gnKaraokOffset = gnLabelViewFlag = 0;
  UpdateLeftTopSurface("");
  KR3D_UpdateBGSurface();
}

// A client box has nothing to show there.
void OpenPersonalSpace() { gBoxType == kClientBox ? SwitchView(kMainView) : SwitchView(gKUserHomeView); }

}  // namespace ktv::users
