/*
 * Lets a strip follow the finger and decides on release whether it springs back, flies on or
 * stays. Down stops a running motion, Move changes the offset within the caller's limits, and Lift
 * hands out a copy of the pen whose LetGo shows the page and may post a fling. SpringToEnd then
 * answers the spring codes that LetGo and the flings give to Show.
 */
#include "ui/lists/strip_pen.h"

#include <cstdlib>
#include <utility>

#include "ktv/draw_codes.h"
#include "ui/window/motion/glide.h"
#include "widget/messages.h"

namespace ktv {

static bool IsInside(const WindowRecord& view, int x, int y) {
  const KRRect& place = view.rcWindow;
  return x > place.left && x < place.right && y > place.top && y < place.bottom;
}

void StripPen::Down(const WindowRecord& view, uint32_t tick, int x, int y) {
  EndMotions();
  *this = {};
  followed_ = x;
  if (IsInside(view, x, y)) finger_.Press(tick, {x, y});
}

bool StripPen::Move(const WindowRecord& view, SharedInt& offset, int lowest, int highest, uint32_t tick,
                    int x, int y) {
  if (!finger_.IsDown() || !IsInside(view, x, y)) return false;
  const Finger::Does does = finger_.Move(tick, {x, y}, 3 * gnRecgRange - 1);
  if (does == Finger::kRests || does == Finger::kIsLate || x == followed_) return false;
  const int step = followed_ - x, target = offset + step;
  // Just the limit ahead counts, so a strip beyond the other one can still come back. A refused
  // move leaves followed_ alone: at offset 90 with limit 100, 20 pixels are refused, but 5 from
  // the same point lead to 95.
  if (step > 0 ? target > highest : target < lowest) return false;
  offset = target;
  followed_ = x;
  return true;
}

StripPen StripPen::Lift(KRPoint at) {
  StripPen lifted = std::exchange(*this, {});
  lifted.finger_ = lifted.finger_.Lift(at);
  return lifted;
}

void StripPen::LetGo(WindowRecord& view, const Strip& strip) const {
  constexpr int kSlowestFling = 4;
  if (strip.offset < 0) return view.Show(nullptr, kShowSpringStart);
  if (strip.offset > strip.end) return view.Show(nullptr, kShowSpringEnd);
  view.Show();
  const int way = finger_.LastMove().x;
  if (!Drags() || std::abs(way) < kSlowestFling) return;
  nPauseDrawThread = 1;
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_VIEWPAGEMOVE, way < 0 ? kTowardsEnd : kTowardsStart,
                           std::abs(way));
}

void SpringToEnd(const Strip& strip, int32_t code, void (*frame)()) {
  const bool toStart = code == kShowSpringStart && strip.offset < 0;
  if (!toStart && (code != kShowSpringEnd || strip.offset <= strip.end)) return;
  // The way is signed: offset -30 gives 30, offset 530 with end 500 gives -30.
  SpringBack((toStart ? 0 : int(strip.end)) - strip.offset, [&](int step) {
    strip.offset += step;
    frame();
  });
}

}  // namespace ktv
