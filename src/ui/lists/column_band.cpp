/*
 * Slides a list of painted columns over a page by means of a ring of pictures. A turn moves first_
 * and place_ together, so a painted column keeps its picture and just the one coming into reach
 * needs painting. Moving changes the offsets and turns the ring at column borders; PaintColumn
 * fills places, on the caller's thread or on two loaders', and Draw puts out the places that hold
 * what is due. The lock ring_ guards content and ring and is held briefly; painting_ spans the
 * painting of a column and is taken before ring_.
 */
#include "ui/lists/column_band.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <utility>

#include "device/clock.h"
#include "device/lock.h"
#include "device/log.h"
#include "gfx3d/object.h"
#include "ui/lists/list_frame.h"
#include "ui/window/cover.h"
#include "ui/window/pictures.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/column_band";
constexpr int kNothing = INT_MIN;

std::mutex bandsLock;
// Made at first use, so a band that is itself a global can register however early it is
// constructed, and the list outlives it.
std::vector<ColumnBand*>& Bands() {
  static std::vector<ColumnBand*> bands;
  return bands;
}

}  // namespace

// Both loaders cover the screen. With 11 places, 3 of them before, before_ paints from -3 to the
// end of the screen and after_ from 0 to 7.
ColumnBand::ColumnBand(const char* name, const BandShape& shape)
    : name_(name),
      shape_(shape),
      places_(size_t(shape.places)),
      before_(name, busyBefore_, [this] { PaintAndShow(-shape_.before, OnScreen()); }),
      after_(name, busyAfter_, [this] { PaintAndShow(0, shape_.places - shape_.before); }) {
  std::lock_guard held(bandsLock);
  Bands().push_back(this);
}

ColumnBand::~ColumnBand() {
  std::lock_guard held(bandsLock);
  std::erase(Bands(), this);
}

// Takes each band's ring_ while holding bandsLock; taking them the other way round could deadlock.
ColumnBand* BandOfPage() {
  std::lock_guard held(bandsLock);
  auto found = std::find_if(Bands().begin(), Bands().end(),
                            [](const ColumnBand* band) { return band->IsOn(gpCurClientView); });
  return found == Bands().end() ? nullptr : *found;
}

void FlingBandOfPage(intptr_t direction, intptr_t speed) {
  if (ColumnBand* band = BandOfPage())
    band->Fling(int(direction), int(speed));
  else
    DebugLog("ui/column_band", __LINE__, "page 0x%x has nothing to fling\n", ModuleOf(gpCurClientView));
}

// ---- The ring; its lock is held

int ColumnBand::PlaceOf(int column) const {
  // The remainder of a negative number is negative, hence the second addition: with 7 places and
  // place_ 1, column -3 gives -2, then 5.
  return ((place_ + column) % shape_.places + shape_.places) % shape_.places;
}

// What is due `column` places from the screen's first one; kNothing: it stays empty.
int ColumnBand::Due(int column) const {
  const int due = first_ + column;
  return content_ && due >= 0 && due < content_->columns ? due : kNothing;
}

// A place that is to stay empty counts as painted, or the loaders would be asked for it again and
// again.
bool ColumnBand::IsPainted(int column) const {
  const Place& place = places_[size_t(PlaceOf(column))];
  const int due = Due(column);
  return due == kNothing || (place.holds == due && place.look == look_);
}

void ColumnBand::Publish() {
  page_->lCurData = shape_.isPages ? first_ : first_ * shape_.rows;
  page_->lCurObject = place_;
}

// ---- From a page's Initialize to its Destroy

void ColumnBand::Start(WindowRecord& page, Content content, void (*turned)()) {
  std::lock_guard ring(ring_);
  for (int slot = shape_.slot; slot < shape_.slot + shape_.places; ++slot)
    if (!gh3DObject[slot]) MakePictureSlot(slot, shape_.width, shape_.height);
  // With 9 columns, 5 on the screen and a pitch of 200, the band scrolls by 800, plus restAtEnd. A
  // list shorter than the screen gets 0, without restAtEnd.
  const int beyond = content.columns - content.onScreen;
  maxOffset_ = content.end.value_or(beyond < 0 ? 0 : beyond * shape_.pitch + shape_.restAtEnd);
  first_ = content.first;
  // Leaves places 0 to before - 1 for the columns left of the screen.
  place_ = shape_.before;
  content_ = std::make_shared<const Content>(std::move(content));
  page_ = &page;
  ++lists_;
  turned_ = turned;
  std::fill(places_.begin(), places_.end(), Place{kNothing, 0});
  offset_ = inColumn_ = inSpan_ = 0;
  Publish();
}

// Without content no new column is begun, and one in progress is thrown away when it is done. The
// wait is outside ring_, which the painters need to finish. A second End finds no page and
// returns.
void ColumnBand::End() {
  {
    std::lock_guard ring(ring_);
    if (!page_) return;
    content_.reset();
  }
  for (PageLoader* loader : {&before_, &after_})
    if (!loader->WaitUntilIdle()) DebugLog(kSource, __LINE__, "%s: still being painted", name_);
  std::lock_guard ring(ring_);
  page_ = nullptr;
  for (int slot = shape_.slot; slot < shape_.slot + shape_.places; ++slot) DropPictureSlot(slot);
}

// End frees the slots of the old shape, so it runs before shape_ changes. PaintColumn reads shape_
// and sheet_ under painting_ alone, hence both locks. The sheet has the old size; the next column
// painted makes a new one.
void ColumnBand::Reshape(const BandShape& shape) {
  End();
  std::scoped_lock both(painting_, ring_);
  shape_ = shape;
  places_.resize(size_t(shape.places));
  sheet_.reset();
}

bool ColumnBand::IsOn(const WindowRecord* page) const {
  std::lock_guard ring(ring_);
  return page && page_ == page;
}

int ColumnBand::Columns() const {
  std::lock_guard ring(ring_);
  return content_ ? content_->columns : 0;
}

int ColumnBand::First() const {
  std::lock_guard ring(ring_);
  return first_;
}

// 1 without content, as callers divide by it.
int ColumnBand::OnScreen() const {
  std::lock_guard ring(ring_);
  return content_ ? content_->onScreen : 1;
}

bool ColumnBand::OnFirstPage() const {
  std::lock_guard ring(ring_);
  return !content_ || first_ <= content_->first;
}

bool ColumnBand::OnLastPage() const {
  std::lock_guard ring(ring_);
  return !content_ || first_ + content_->onScreen >= content_->columns;
}

int ColumnBand::SlotOf(int column) const {
  std::lock_guard ring(ring_);
  return shape_.slot + PlaceOf(column);
}

// ---- Moving

void ColumnBand::Turn(int direction) {
  {
    std::lock_guard ring(ring_);
    if (!content_) return;
    const int step = direction == kTowardsStart ? -1 : 1;
    // Towards the end this stops at the last column, not at the last page; Scroll checks for the
    // page itself.
    if (step < 0 ? first_ <= content_->first : first_ + 1 >= content_->columns) return;
    place_ = PlaceOf(step);
    first_ += step;
    Publish();
  }
  // Called after ring_ is released: the handler may ask the band for First or Columns, which take
  // that lock again.
  if (turned_) turned_();
}

RingStrip ColumnBand::Strip() {
  return {.offset = offset_,
          .maxOffset = maxOffset_,
          .inObject = inColumn_,
          .inSpan = inSpan_,
          .objectWidth = shape_.pitch,
          .spanWidth = shape_.pitch,
          .onFirstPage = [this] { return OnFirstPage(); },
          .onLastPage = [this] { return OnLastPage(); },
          .turn = [this](int direction) { Turn(direction); },
          .load = [this](int direction) { PaintAhead(direction); },
          .overscroll = shape_.stretch};
}

// With a pitch of 200, a drag by -500 goes in steps of 200, 200 and 100. Towards the end the
// distance is cut beforehand to what the stretch allows.
bool ColumnBand::Drag(int distance) {
  const int from = offset_, direction = distance < 0 ? kTowardsStart : kTowardsEnd;
  const RingStrip strip = Strip();
  // The ring turns by one column a step.
  int left = distance < 0 ? -distance : std::min(distance, maxOffset_ + shape_.stretch - from);
  while (left > 0 && MoveRingStrip(strip, direction, std::min(left, shape_.pitch))) left -= shape_.pitch;
  return offset_ != from;
}

// Comes to rest on a column border first: offset 450 with 50 inside a column becomes 400. Each
// turn then moves the offset by one pitch, so offset and ring stay in step. It stops early at the
// first or last page.
void ColumnBand::Scroll(int columns) {
  if (columns) ++lists_;
  offset_ -= inColumn_;
  inColumn_ = inSpan_ = 0;
  for (; columns < 0 && !OnFirstPage(); ++columns) {
    Turn(kTowardsStart);
    offset_ -= shape_.pitch;
  }
  for (; columns > 0 && !OnLastPage(); --columns) {
    Turn(kTowardsEnd);
    offset_ += shape_.pitch;
  }
  Paint(0, OnScreen());
  PaintAhead(kTowardsStart);
  PaintAhead(kTowardsEnd);
}

// A short last page overlaps the one before it: the way back from there is as short.
void ColumnBand::TurnPage(int direction) {
  int columns = OnScreen();
  if (direction < 0 && OnLastPage()) {
    std::lock_guard ring(ring_);
    // With 12 columns and 5 on the screen, pages rest at 0, 5 and 7. Back from 7 the overlap is 7
    // % 5 = 2, which leads to 5.
    const int overlap = content_ ? (first_ - content_->first) % columns : 0;
    if (overlap) columns = overlap;
  }
  Scroll(direction * columns);
}

void ColumnBand::TurnToPageStart(int direction) {
  // First can be -1, which counts as 0 here. Of 20 columns, 5 on the screen, with column 7 first:
  // on goes by 3 to 10, back by 7 to 0.
  const int screen = OnScreen(), inside = std::max(First(), 0) % screen;
  // A short last screenful shows the end of the one before it, which is then the previous one.
  const int back = inside && OnLastPage() ? inside : inside + screen;
  Scroll(direction > 0 ? screen - inside : -back);
}

void ColumnBand::SpringBack() {
  WindowRecord* page = gpCurClientView;
  if (!IsOn(page)) return;
  // Signed: -60 when pulled 60 before the start, 40 when 40 past the end. The steps are taken from
  // all three offsets alike, so no turn of the ring is needed.
  const int beyond = offset_ < 0 ? int(offset_) : std::max(0, offset_ - maxOffset_);
  if (!beyond) return page->Show();
  ktv::SpringBack(beyond, [&](int step) {
    offset_ -= step;
    inColumn_ -= step;
    inSpan_ -= step;
    page->Show();
  });
}

void ColumnBand::Fling(int direction, int speed) {
  RingStrip strip = Strip();
  // Changes this fling's strip alone; a drag builds its own with the full stretch.
  if (shape_.flingStopsAtEnd) strip.overscroll = 0;
  if (!shape_.isPages) return FlingRingStrip(strip, direction, speed, shape_.fling);
  // Beyond the next page there may be none.
  const int left = direction == kTowardsStart ? int(offset_) : maxOffset_ - offset_;
  FlingToPage(strip, direction, left <= shape_.pitch ? 0 : speed);
  PaintAhead(direction);
}

// ---- Painting

bool ColumnBand::PaintColumn(int column, bool again) {
  // painting_ is held throughout because all columns share sheet_. ring_ is let go while the
  // painter runs, so that drawing and dragging needn't wait for it; the copied pointer keeps the
  // painter alive should End drop the content meanwhile. A turn in between doesn't matter: column
  // `due` belongs to the same place before and after it.
  std::lock_guard one(painting_);
  std::shared_ptr<const Content> content;
  int place, due, look;
  {
    std::lock_guard ring(ring_);
    if (!content_) return false;
    content = content_;
    place = PlaceOf(column);
    due = Due(column);
    look = look_;
    if (due == kNothing || (IsPainted(column) && !again)) return false;
  }
  if (!sheet_) sheet_.reset(CreateCompatibleDCEx(nullptr, shape_.width, shape_.height));
  if (!sheet_) return false;
  // The sheet still shows the column painted before.
  SetBrushColor(sheet_.get(), 0);
  FillBox(sheet_.get(), 0, 0, shape_.width, shape_.height);
  content->paint(sheet_.get(), due);

  // The page may have gone meanwhile, or its columns are others now.
  std::lock_guard ring(ring_);
  GFX3D_Image* picture = gh3DImage[shape_.slot + place];
  if (content_ != content || !picture) return false;
  GFX3D_Image_Update(picture, sheet_.get(), 0, 0, shape_.width, shape_.height);
  // Notes the look read at the beginning. If RepaintAll raised look_ meanwhile, the column still
  // counts as outdated and is painted again.
  places_[size_t(place)] = {due, look};
  return true;
}

bool ColumnBand::Paint(int from, int to) {
  bool painted = false;
  for (int column = from; column < to; ++column) painted |= PaintColumn(column, false);
  return painted;
}

void ColumnBand::Repaint(int column) { PaintColumn(column, true); }

void ColumnBand::RepaintAll() {
  {
    std::lock_guard ring(ring_);
    // Outdates every painted place at once. Draw doesn't compare looks, so the old pictures stay
    // visible until new ones replace them.
    ++look_;
  }
  Paint(0, OnScreen());
  PaintAhead(kTowardsStart);
  PaintAhead(kTowardsEnd);
}

bool ColumnBand::IsMissing(int from, int to) const {
  std::lock_guard ring(ring_);
  for (int column = from; content_ && column < to; ++column)
    if (!IsPainted(column)) return true;
  return false;
}

// Those on the screen too: a fast pen brings columns there before the painter has reached them.
void ColumnBand::PaintAhead(int direction) {
  const bool back = direction == kTowardsStart;
  if (IsMissing(back ? -shape_.before : 0, back ? OnScreen() : shape_.places - shape_.before))
    (back ? before_ : after_).Request();
}

// On a loader's thread. Without both locks the next frame of anybody shows what was painted.
void ColumnBand::PaintAndShow(int from, int to) {
  if (!Paint(from, to)) return;
  GFX3D_MakeCurrent_NO();
  // This one first: a handler that finds the drawing lock taken drops its message to the guest.
  TryLockGuard window(gDCMutex);
  if (!window) return;
  TryLockGuard drawing(gDrawDCMutex);
  if (drawing && !PageIsCovered() && IsOn(gpCurClientView)) gpCurClientView->Show(nullptr, 0);
}

void ColumnBand::PutColumn(int slot, float x, float opacity, float depth) const {
  if (shape_.clipLeft) {
    // With clipLeft 300 and x 260, the first 40 pixels are cut and the rest is put at 300. The
    // vertices are set with nothing to cut as well, which gives a column cut earlier its full
    // width back.
    const int cut = std::max(0, shape_.clipLeft - int(x));
    if (cut >= shape_.width) return;
    KMRect seen = {cut, 0, shape_.width - cut, shape_.height};
    GFX3D_Object_Update_Vertices(ghDisplay, gh3DObject[slot], &seen);
    x += float(cut);
  }
  PutObject(slot, x, float(shape_.top), opacity, depth);
}

// Holds ring_ for the whole pass, so neither a turn nor a finished painting falls between two
// columns. A column not painted yet leaves a gap. Whether one is seen is judged without the shift.
void ColumnBand::Draw(float shift, float opacity, float depth) {
  std::lock_guard ring(ring_);
  if (!content_) return;
  for (int column = -shape_.before; column < shape_.places - shape_.before; ++column) {
    const int x = shape_.left + column * shape_.pitch - inColumn_, due = Due(column);
    const bool isSeen = x > -shape_.width && x < shape_.right;
    if (isSeen && due != kNothing && places_[size_t(PlaceOf(column))].holds == due)
      PutColumn(shape_.slot + PlaceOf(column), float(x) + shift, opacity, depth);
  }
}

}  // namespace ktv
