#include "ui/lists/strip_pen.h"

#include <cstdlib>

#include "ktv/draw_codes.h"
#include "ui/window/motion/glide.h"
#include "widget/messages.h"

namespace ktv {

static bool IsInside(const WindowRecord& view, int x, int y) {
  const KRRect& place = view.rcWindow;
  return x > place.left && x < place.right && y > place.top && y < place.bottom;
}

void StripPen::Down(const WindowRecord& view, int x, int y) {
  EndMotions();
  *this = {.isDown = IsInside(view, x, y), .down = {x, y}, .lastX = x};
}

bool StripPen::Move(const WindowRecord& view, SharedInt& offset, int lowest, int highest, int x, int y) {
  if (!isDown || !IsInside(view, x, y)) return false;
  const int still = 3 * gnRecgRange;
  drags |= std::abs(x - down.x) >= still || std::abs(y - down.y) >= still;
  if (!drags) return false;
  if (x == lastX) {
    lastStep /= 2;  // a slip sideways does not end a throw, but a finger that rests does
    return false;
  }
  lastStep = lastX - x;
  const int target = offset + lastStep;
  if (lastStep > 0 ? target > highest : target < lowest) return false;
  offset = target;
  lastX = x;
  return true;
}

void StripPen::LetGo(WindowRecord& view, const Strip& strip) const {
  constexpr int kSlowestFling = 4;
  if (strip.offset < 0) return view.Show(nullptr, kShowSpringStart);
  if (strip.offset > strip.end) return view.Show(nullptr, kShowSpringEnd);
  view.Show();
  if (std::abs(lastStep) < kSlowestFling) return;
  nPauseDrawThread = 1;
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_VIEWPAGEMOVE, lastStep > 0 ? kTowardsEnd : kTowardsStart,
                           std::abs(lastStep));
}

void SpringToEnd(const Strip& strip, int32_t code, void (*frame)()) {
  const bool toStart = code == kShowSpringStart && strip.offset < 0;
  if (!toStart && (code != kShowSpringEnd || strip.offset <= strip.end)) return;
  SpringBack((toStart ? 0 : int(strip.end)) - strip.offset, [&](int step) {
    strip.offset += step;
    frame();
  });
}

}  // namespace ktv
