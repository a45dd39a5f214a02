/*
 * Turns touches on a list into taps, scrolling with a stretch at the ends, and a glide to rest.
 * Down opens a drag, Move scrolls and counts its turns, and Up closes it with a tapped row, a
 * spring back, or a message that carries direction and distance for Glide. direction_ outlives the
 * drag, so a touch that only stops a list can still send it on.
 */
#include "ui/services/live/row_pen.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <utility>

#include "ui/window/draw_proc.h"
#include "ui/window/motion/glide.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr int kMostPull = 30, kGlideStep = 15, kAtRestWithin = 3, kFrameUs = 16000;

int Sum(const std::vector<int>& steps) { return std::accumulate(steps.begin(), steps.end(), 0); }

}  // namespace

// At pitch 91 and offset 200 the list is 18 into a row: 73 remain towards the end or 18 towards
// the start, and speed 45 adds two rows. Exactly on a row, an even number of turns, zero included,
// adds one.
int DistanceToRest(int offset, int pitch, int direction, int speed, int turns) {
  const int inRow = offset % pitch;
  const int rows = speed > 60 ? 3 : speed > 40 ? 2 : speed > 30 ? 1 : 0;
  if (inRow == 0) return (rows + (turns % 2 == 0)) * pitch;
  return rows * pitch + (direction == kTowardsEnd ? pitch - inRow : inRow);
}

// Tries longer and longer runs of falling steps until their sum exceeds the pull: 10 gives 5, 3,
// 2, 1, which make 11.
std::vector<int> SpringSteps(int pull) {
  std::vector<int> steps;
  for (int k = 1; Sum(steps) <= std::abs(pull); ++k) {
    steps.clear();
    for (int n = k - 1; n * n / k > 0; --n) steps.push_back(n * n / k);
  }
  return steps;
}

int RowPen::LastOffset() const { return std::max(list_.Rows() - rowsSeen_, 0) * pitch_; }

void RowPen::Down(uint32_t tick, int x, int y) {
  EndMotions();
  // A touch that stops the list between two rows is no tap, and lets it go on to the next.
  const int inRow = list_.Offset() % pitch_;
  drag_ = Drag{.hasStopped = inRow > kAtRestWithin && inRow < pitch_ - kAtRestWithin};
  drag_->finger.Press(tick, {x, y});
}

void RowPen::Move(uint32_t tick, int x, int y) {
  if (!drag_ || LastOffset() == 0) return;
  Drag& drag = *drag_;
  const Finger::Does does = drag.finger.Move(tick, {x, y}, drag.hasStopped ? 0 : 3 * gnRecgRange - 1);
  const int way = does == Finger::kBeginsDrag ? drag.finger.Way().y : drag.finger.Step().y;
  if (does == Finger::kRests || does == Finger::kIsLate || way == 0) return;
  const int direction = way > 0 ? kTowardsStart : kTowardsEnd;
  // The direction left by the last drag may be the same, so the first step has to count as a turn
  // by itself.
  if (std::exchange(direction_, direction) != direction || drag.turns == 0) ++drag.turns;
  // The old pull is part of the wanted place, so turning back first undoes the stretch: 50 past
  // the end is held at 30, and 20 back leaves 10.
  const int wanted = list_.Offset() + list_.Pull() - way, offset = std::clamp(wanted, 0, LastOffset());
  list_.ScrollTo(offset);
  list_.SetPull(std::clamp(wanted - offset, -kMostPull, kMostPull));
  show_();
}

void RowPen::SpringBack() {
  const int sign = list_.Pull() < 0 ? -1 : 1;
  const std::vector<int> steps = SpringSteps(list_.Pull());
  int pull = Sum(steps);
  for (int step : steps) {
    list_.SetPull(sign * (pull -= step));
    show_();
    GlidePause(kFrameUs);
  }
}

std::optional<int> RowPen::Up(int x, int y) {
  std::optional<Drag> drag = std::exchange(drag_, {});
  if (!drag) return {};
  const Finger lifted = drag->finger.Lift({x, y});
  if (!lifted.Drags() && !drag->hasStopped) {
    const KRPoint down = lifted.Pressed();
    const auto pressed = list_.RowAt(down.x, down.y), released = list_.RowAt(x, y);
    return pressed && released && pressed->row == released->row ? std::optional(pressed->row) : std::nullopt;
  }
  const int speed = std::abs(lifted.Speed().y);
  const int distance = DistanceToRest(list_.Offset(), pitch_, direction_, speed, drag->turns);
  // A stretched list stands at its first or last offset, both whole rows, so it needs no glide
  // after the spring.
  if (list_.Pull() != 0) {
    SpringBack();
  } else if (distance > kAtRestWithin) {
    nPauseDrawThread = 1;
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_NETSPORTLIVEMOVE, direction_, distance);
  }
  return {};
}

void RowPen::Glide(int direction, int distance) {
  // A distance of 73 takes four steps of 15 and one of 13.
  for (; distance > 0 && GlideMayGoOn(); distance -= kGlideStep) {
    const int step = std::min(distance, kGlideStep) * (direction == kTowardsStart ? -1 : 1);
    if (!list_.ScrollTo(std::min(list_.Offset() + step, LastOffset()))) return;
    show_();
    GlidePause(kFrameUs);
  }
}

}  // namespace ktv
