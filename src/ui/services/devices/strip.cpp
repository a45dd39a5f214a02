#include "ui/services/devices/strip.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "gfx3d/display.h"
#include "gfx3d/object.h"
#include "ui/lists/strip_flings.h"
#include "ui/window/draw_proc.h"
#include "ui/window/finger.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pictures.h"
#include "widget/messages.h"
#include "widget/open_windows.h"

namespace ktv {

namespace {

constexpr int kScreen = 1280;

}  // namespace

ColumnStrip::ColumnStrip(const StripPlace& place, const char* name, uint32_t page)
    : place_(place),
      page_(page),
      painter_(name, painting_, [this] { PaintAhead(false); }),
      loader_(name, loading_, [this] { PaintAhead(true); }) {}

void ColumnStrip::Open(int columns, int end, Paint paint) {
  std::lock_guard held(lock_);
  ++visit_;
  if (painted_.empty()) {
    for (int n = 0; n < place_.ring; ++n) MakePictureSlot(place_.firstSlot + n, place_.width, place_.height);
  }
  painted_.assign(size_t(place_.ring), {});
  paint_ = std::move(paint);
  columns_ = columns;
  offset_ = 0;
  end_ = std::max(end, 0);
}

void ColumnStrip::Close() {
  std::lock_guard held(lock_);
  ++visit_;
  if (!painted_.empty()) {
    for (int n = 0; n < place_.ring; ++n) DropPictureSlot(place_.firstSlot + n);
  }
  painted_.clear();
  paint_ = nullptr;
  columns_ = offset_ = end_ = 0;
}

// ---- Columns

int ColumnStrip::FirstVisible() const {
  const int beyond = offset_ - place_.left - place_.width;
  return std::clamp(beyond < 0 ? 0 : beyond / place_.pitch + 1, 0, std::max(columns_ - 1, 0));
}

int ColumnStrip::ColumnAt(int x) const {
  const int along = x + offset_ - place_.left;
  const int column = along / place_.pitch;
  return along >= 0 && along % place_.pitch < place_.width && column < columns_ ? column : -1;
}

void ColumnStrip::Draw() const {
  std::lock_guard held(lock_);
  for (int n = FirstVisible(); n < columns_; ++n) {
    const int x = place_.left + n * place_.pitch - offset_, slot = n % place_.ring;
    if (x >= kScreen) break;
    if (painted_.empty() || painted_[size_t(slot)].column != n) continue;  // it comes with a later frame
    GFX3D_Object* object = gh3DObject[place_.firstSlot + slot];
    GFX3D_Object_Move(object, 0, float(x), float(place_.top), 0);
    GFX3D_Object_Draw3D(object);
  }
}

// ---- Painting: first everything in reach as it is, then once more what waits for a server

// With the lock held. The visible columns first; the rest of the ring lies half ahead of them, half behind.
int ColumnStrip::FindNext(bool whole) const {
  if (painted_.empty()) return -1;
  const int first = FirstVisible();
  const int visible = (kScreen - 1) / place_.pitch + 2;  // two of them in part
  const int ahead = visible + (place_.ring - visible) / 2;
  for (int n = 0; n < place_.ring; ++n) {
    const int at = n < ahead ? first + n : first - 1 - (n - ahead);
    if (at < 0 || at >= columns_) continue;
    const Painted& painted = painted_[size_t(at % place_.ring)];
    if (whole ? painted.column == at && !painted.whole : painted.column != at) return at;
  }
  return -1;
}

void ColumnStrip::Update(int visit, int column, bool whole, const MemoryDC& picture) {
  std::lock_guard held(lock_);
  if (visit != visit_) return;
  const int slot = column % place_.ring;
  if (whole && painted_[size_t(slot)].column != column) return;  // it has left meanwhile
  painted_[size_t(slot)] = {column, whole};
  const MemoryDC empty(picture ? nullptr : CreateCompatibleDCEx(ghDC, place_.width, place_.height));
  GFX3D_Image_Update(gh3DImage[place_.firstSlot + slot], picture ? picture.get() : empty.get(), 0, 0,
                     place_.width, place_.height);
}

void ColumnStrip::PaintVisible() {
  for (int n = FirstVisible(); n < columns_ && place_.left + n * place_.pitch - offset_ < kScreen; ++n)
    Update(visit_, n, false, paint_(n, false));
  painter_.Request();
  loader_.Request();
}

void ColumnStrip::PaintAhead(bool whole) {
  for (;;) {
    std::unique_lock held(lock_);
    const int column = FindNext(whole), visit = visit_;
    if (column < 0) return;
    const Paint paint = paint_;
    held.unlock();
    Update(visit, column, whole, paint(column, whole));
    GFX3D_MakeCurrent_NO();
    if (!whole) loader_.Request();
    CallOnMessageThread(
        [page = page_] {
          if (ModuleOf(gpCurClientView) == page && !gpCurTopMenu) gpCurClientView->Show();
        },
        page_);
  }
}

// ---- Moving

void ColumnStrip::MoveBy(int step) {
  offset_ = std::clamp(offset_ + step, -kOverscroll, end_ + kOverscroll);
  LoadAhead();
}

void ColumnStrip::Fling(int direction, int speed) {
  FlingColumns({offset_, end_, [this] { LoadAhead(); }}, direction, speed);
}

void ColumnStrip::LoadAhead() {
  std::unique_lock held(lock_);
  const bool lacksColumn = FindNext(false) >= 0, lacksPictures = FindNext(true) >= 0;
  held.unlock();
  if (lacksColumn) painter_.Request();
  if (lacksPictures) loader_.Request();
}

bool ColumnStrip::SpringBack(const std::function<void()>& show) {
  const int home = std::clamp<int>(offset_, 0, end_);
  if (home == offset_) return false;
  ktv::SpringBack(home - offset_, [&](int step) {
    offset_ += step;
    show();
  });
  return true;
}

// ---- The pen

namespace {

struct {
  Finger finger = {};
  bool dragsStrip = false;  // not a list in the page
  uint32_t key = 0;
} pen;

void ReleaseKey(WindowRecord& view, const StripPage& page) {
  if (const uint32_t key = std::exchange(pen.key, 0)) page.showKey(view, key, false);
}

}  // namespace

void PressStripPage(WindowRecord& view, const StripPage& page, uint32_t tick, int x, int y) {
  EndMotions();
  pen = {.key = page.commandAt(view, x, y)};
  pen.finger.Press(tick, {x, y});
  if (pen.key) page.showKey(view, pen.key, true);
}

void MoveStripPage(WindowRecord& view, const StripPage& page, uint32_t tick, int x, int y) {
  constexpr int kTop = 155, kBottom = 465;  // below the window's top
  if (!pen.finger.IsDown() || y <= kTop || y >= view.rcWindow.top + kBottom) return;
  const Finger::Does does = pen.finger.Move(tick, {x, y}, 3 * gnRecgRange - 1);
  if (does == Finger::kRests || does == Finger::kIsLate) return;
  ReleaseKey(view, page);
  const KRPoint step = does == Finger::kBeginsDrag ? pen.finger.Way() : pen.finger.Step();
  pen.dragsStrip = false;
  if (page.dragList && page.dragList(step)) return view.Show();
  pen.dragsStrip = page.canDrag(view);
  if (!pen.dragsStrip || step.x == 0) return;
  page.strip.MoveBy(-step.x);
  view.Show();
}

void ReleaseStripPage(WindowRecord& view, const StripPage& page, int x, int y) {
  constexpr int kSlowest = 3;
  const Finger lifted = pen.finger.Lift({x, y});
  if (const uint32_t key = std::exchange(pen.key, 0)) {
    page.showKey(view, key, false);
    if (page.commandAt(view, x, y) == key) view.HandleLBtnUp(key);
    return;  // the command may have closed the page
  }
  if (!lifted.Drags()) return;
  const int speed = pen.dragsStrip ? lifted.LastMove().x : 0;
  if (std::abs(speed) <= kSlowest || page.strip.IsBeyondEnds())
    return view.Show(nullptr, speed > 0 ? kShowSpringStart : kShowSpringEnd);
  nPauseDrawThread = 1;
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_VIEWPAGEMOVE, speed > 0 ? kTowardsStart : kTowardsEnd,
                           std::abs(speed));
}

}  // namespace ktv
