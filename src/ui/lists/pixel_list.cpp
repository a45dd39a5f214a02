/*
 * Scrolls a list of rows by the pixel. Fill sets the rows, Draw copies those in sight out of a
 * ring of row pictures, painting what the ring doesn't hold yet, and the pen functions move the
 * offset. A fast release in PenUp leaves the list in letGo and sends a message, on which
 * GlidePixelList runs Glide on the draw thread. Two threads thus share painter and pictures, which
 * are used under painting_.
 */
#include "ui/lists/pixel_list.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <utility>

#include "device/clock.h"
#include "ui/window/draw_proc.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/krdc.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr int kGlidePauseUs = 10000, kShortestThumb = 20;
constexpr uint32_t kGuideColour = 0x26FFFFFF;

// One for all lists, as the draw message carries none. PenUp sets it, GlidePixelList reads it on
// the draw thread, and EndGlideOf empties it if it still holds the list in question.
std::atomic<PixelList*> letGo{nullptr};

int WidthOf(const KRRect& area) { return area.right - area.left; }
int HeightOf(const KRRect& area) { return area.bottom - area.top; }

}  // namespace

// Brakes by 3 a step from 11 up, then by 1: a speed of 10 gives 10, 9 ... 1, 55 pixels in all.
// Below 7 there are no steps, and PenUp starts no glide.
std::vector<int> ShortGlide(int speed) {
  constexpr int kSlowest = 7, kFast = 11, kBrake = 3;
  std::vector<int> steps;
  if (speed < kSlowest) return steps;
  while (speed >= kFast) steps.push_back(speed -= kBrake);
  while (speed > 0) steps.push_back(speed--);
  return steps;
}

// ---- Its rows

static bool EndGlideOf(PixelList* list) { return letGo.compare_exchange_strong(list, nullptr); }

PixelList::~PixelList() { EndGlideOf(this); }

void PixelList::Fill(int rows, Painter paint, int offset) {
  // Before the lock is taken, as the frames of a glide take it too, in Draw.
  if (EndGlideOf(this)) StopDrawThread();
  std::lock_guard one(painting_);
  paint_ = std::move(paint);
  rows_ = paint_ ? std::max(rows, 0) : 0;
  for (Sheet& sheet : sheets_) sheet.row = -1;
  // Two more than fit, for the rows cut at both edges, so that no two in sight share a place: a
  // pane of 285 and a pitch of 75 give 5.
  sheets_.resize(size_t(std::min<int>(rows_, HeightOf(shape_.pane) / shape_.pitch + 2)));
  pen_.mayTap = false;  // the row under the pen is another one now
  since_ = MonotonicMs();
  ScrollTo(offset);
}

void PixelList::Repaint(int row) {
  std::lock_guard one(painting_);
  for (Sheet& sheet : sheets_) {
    if (sheet.row == row) sheet.row = -1;
  }
}

void PixelList::RepaintAll() {
  std::lock_guard one(painting_);
  for (Sheet& sheet : sheets_) sheet.row = -1;
}

int PixelList::MaxOffset() const {
  return std::max(rows_ * shape_.pitch - shape_.gap - HeightOf(shape_.pane), 0);
}

bool PixelList::ScrollTo(int offset) {
  const int to = std::clamp(offset, 0, MaxOffset());
  return offset_.exchange(to) != to;
}

std::optional<PixelList::Tap> PixelList::RowAt(int x, int y) const {
  if (!KRPtInRect(&shape_.pane, {x, y})) return {};
  const int down = y - shape_.pane.top + offset_, row = down / shape_.pitch, inside = down % shape_.pitch;
  if (row >= rows_ || (inside > shape_.pitch - shape_.gap && !shape_.gapTakesTaps)) return {};
  return Tap{row, {x - shape_.pane.left, inside}};
}

// ---- Drawing

KRRect PixelList::Area() const {
  const KRRect &pane = shape_.pane, &track = shape_.track;
  if (WidthOf(track) <= 0) return pane;
  return {std::min(pane.left, track.left), std::min(pane.top, track.top), std::max(pane.right, track.right),
          std::max(pane.bottom, track.bottom)};
}

void PixelList::DrawRow(HDC to, int row) {
  const KRRect& pane = shape_.pane;
  const int width = WidthOf(pane), height = shape_.pitch - shape_.gap;
  const int y = pane.top + row * shape_.pitch - offset_ - pull_;
  const int top = std::max(y, pane.top), bottom = std::min(y + height, pane.bottom);
  if (bottom <= top) return;
  Sheet& sheet = sheets_[size_t(row) % sheets_.size()];
  if (!sheet.picture) sheet.picture.reset(CreateCompatibleDCEx(nullptr, width, height));
  if (!sheet.picture) return;
  // A row of -1, left by Fill or Repaint, equals none that is drawn, so the picture is painted
  // anew.
  if (std::exchange(sheet.row, row) != row) {
    ClearArea(sheet.picture.get(), {0, 0, width, height});
    paint_(sheet.picture.get(), row);
  }
  KRBitBlt(to, pane.left, top, width, bottom - top, sheet.picture.get(), 0, top - y);
}

void PixelList::DrawThumb(HDC to) const {
  const KRRect& track = shape_.track;
  if (WidthOf(track) <= 0) return;
  ClearArea(to, track);
  if (WidthOf(shape_.guide) > 0) ClearArea(to, shape_.guide, kGuideColour);
  const int most = MaxOffset(), seen = HeightOf(shape_.pane), way = HeightOf(track);
  if (most < shape_.thumbFrom) return;
  const int length = shape_.thumb ? shape_.thumb : std::max(way * seen / (seen + most), kShortestThumb);
  // In 64 bits, as the product can pass 32 in a long list.
  const int y = track.top + int(int64_t(offset_) * (way - length) / most);
  LayScaled(to, {track.left, y, WidthOf(track), length}, ghScrollbarDC);
}

void PixelList::Draw(HDC to) {
  std::lock_guard one(painting_);
  ClearArea(to, shape_.pane);
  const int last = std::min((offset_ + HeightOf(shape_.pane)) / shape_.pitch, rows_ - 1);
  for (int row = offset_ / shape_.pitch; row <= last; ++row) DrawRow(to, row);
  DrawThumb(to);
}

// ---- The pen

bool PixelList::PenDown(uint32_t tick, int x, int y) {
  // Comes before the test of the grip, so a touch beside the list ends its glide too.
  const bool glided = EndGlideOf(this) && SomethingMoves();
  if (glided) EndMotions();
  pen_ = {};
  if (!KRPtInRect(WidthOf(shape_.grip) > 0 ? &shape_.grip : &shape_.pane, {x, y})) return false;
  pen_.mayTap = !glided && MomentOf(tick) > since_;  // else a row of the last list was meant
  pen_.pressed = RowAt(x, y);
  pen_.finger.Press(tick, {0, y});
  return true;
}

void PixelList::PenMove(uint32_t tick, int y) {
  if (!pen_.finger.IsDown() || MaxOffset() == 0) return;
  if (pen_.finger.Move(tick, {0, y}, shape_.slack) == Finger::kIsLate) return;
  if (pen_.finger.Drags() && ScrollTo(offset_ - pen_.finger.Step().y)) show_();
}

std::optional<PixelList::Tap> PixelList::PenUp(int x, int y) {
  const Finger finger = pen_.finger.Lift({x, y});
  const Pen pen = std::exchange(pen_, {});
  if (!finger.Drags()) {
    const std::optional<Tap> tap = RowAt(x, y);
    return pen.mayTap && pen.pressed && tap && tap->row == pen.pressed->row ? tap : std::nullopt;
  }
  const int way = (shape_.keepsSwing ? finger.Speed() : finger.LastMove()).y, speed = std::abs(way);
  if (!shape_.glide || shape_.glide(speed).empty()) return {};
  // Set before the message goes out, as its handler takes the list from here.
  letGo = this;
  nPauseDrawThread = 1;
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_RANKINGMOVE, way > 0 ? kTowardsStart : kTowardsEnd, speed);
  return {};
}

void PixelList::Glide(int direction, int speed) {
  for (int step : shape_.glide(speed)) {
    // ScrollTo cuts a step that reaches past the end and still says true, so that frame is shown;
    // the next step moves nothing and ends the glide.
    if (!GlideMayGoOn() || !ScrollTo(offset_ + (direction == kTowardsStart ? -step : step))) return;
    show_();
    GlidePause(kGlidePauseUs);
  }
}

void GlidePixelList(intptr_t direction, intptr_t speed) {
  if (PixelList* list = letGo) list->Glide(int(direction), int(speed));
}

}  // namespace ktv
