#include "ui/lists/strip_flings.h"

#include <algorithm>
#include <climits>

#include "ktv/template.h"
#include "ui/lists/column_band.h"
#include "ui/home/first_page.h"
#include "ui/window/glide.h"
#include "ui/window/offsets.h"
#include "ui/window/service_slots.h"
#include "ui/songs/singer_view.h"

namespace ktv {

namespace {

constexpr int kSpringFromEnd = 18, kSpringFromStart = 19;

struct Strip {
  uint32_t page;
  SharedInt& offset;
  const SharedInt& end;
  void (*fling)(const Strip& strip, int direction, int speed);
  SharedInt* shown = nullptr;  // where the page's few objects stand; turn() folds it back
  void (*ServiceSlots::*turn)() = nullptr;
};

void Show(int code = 0) { gpCurClientView->Show(nullptr, code); }
int Signed(int direction, int step) { return direction == kTowardsStart ? -step : step; }

// True: the strip has met an end, and stands there.
bool StopAtEnds(const Strip& strip) {
  const int at = strip.offset;
  if (at > 0 && at < strip.end) return false;
  strip.offset = std::clamp<int>(at, 0, std::max<int>(strip.end, 0));
  return true;
}

// ---- The first page

// Always to its end: a touch must not leave the strip between two pages.
void TurnPage(const Strip& strip, int direction, int way) {
  constexpr int kFrames = 15;
  const int start = strip.offset;
  const float step = float(way) / kFrames;
  for (int frame = 1; frame <= kFrames; ++frame) {
    strip.offset = frame == kFrames ? start + Signed(direction, way)
                                    : int(float(strip.offset) + (direction == kTowardsStart ? -step : step));
    if (strip.offset < 0) return Show(kSpringFromStart);
    if (strip.offset > strip.end) return Show(kSpringFromEnd);
    Show();
  }
}

void FlingFirstPage(const Strip& strip, int direction, int speed) {
  if (gnMainPageMoveStat == 0) return TurnPage(strip, direction, std::max(speed, 0));
  if (gnMainPageMoveStat != 1) return;
  RunFling(std::abs(speed), {.cap = 60, .first = FlingSteps::kWithoutFirst}, [&](int step) {
    strip.offset += Signed(direction, step);
    if (strip.offset < 0 || strip.offset > strip.end) return !StopAtEnds(strip);
    Show();
    return true;
  });
  Show();
}

// ---- The others

void FlingThemes(const Strip& strip, int direction, int speed) {
  const FlingRules rules = {
      .cap = direction == kTowardsStart ? 60 : INT_MAX, .untilTouch = false, .pause = 100};
  RunFling(speed, rules, [&](int step) {
    strip.offset += Signed(direction, step);
    const bool isAtEnd = StopAtEnds(strip);
    Show();
    return !isAtEnd;
  });
}

// Beyond an end, up to the overscroll, and back.
void FlingAndSpringBack(const Strip& strip, int direction, int speed) {
  bool isSecondFrame = true;
  RunFling(speed, {.framesPerStep = 2}, [&](int step) {
    strip.offset =
        std::clamp<int>(strip.offset + Signed(direction, step), -kOverscroll, strip.end + kOverscroll);
    Show();
    isSecondFrame = !isSecondFrame;
    const bool isBeyond = direction == kTowardsStart ? strip.offset < 0 : strip.offset > strip.end;
    if (!isSecondFrame || !isBeyond) return true;
    Show(direction == kTowardsStart ? kSpringFromStart : kSpringFromEnd);
    return false;
  });
}

// A strip of few objects that take turns.
void FlingColumns(const Strip& strip, int direction, int speed) {
  const FlingRules rules = {.cap = 60, .untilTouch = direction == kTowardsStart};
  RunFling(speed, rules, [&](int step) {
    const int next = strip.offset + Signed(direction, step);
    const bool hasRoom = direction == kTowardsStart ? next >= -kOverscroll || gpCurClientView->lCurObject != 0
                                                    : next <= strip.end + kOverscroll;
    if (hasRoom) {
      *strip.shown += Signed(direction, step);
      if (auto turn = gServiceSlots.*strip.turn) turn();
      strip.offset = next;
      Show();
    }
    if (direction == kTowardsEnd || strip.offset >= 0) return true;
    Show(kSpringFromStart);
    return false;
  });
  if (direction == kTowardsEnd && strip.offset > strip.end) Show(kSpringFromEnd);
}

// A wall of cards has a band of its own.
void FlingWall(const Strip&, int direction, int speed) { FlingBandOfPage(direction, speed); }

const Strip kStrips[] = {
    {0x11000000, gnActorOffset, gnActorMaxOffset, FlingWall},
    {0x10100000, gnKaraokOffset, gnMaxOffset, FlingFirstPage},
    {0x11900000, gnThemeOffset, gnMaxThemeOff, FlingThemes},
    {0x7A000000, gViewActivityMoveOffset, gViewActivityMaxOffset, FlingAndSpringBack},
    {0x7D000000, gnViewLoginUserMoveOffset, gnViewLoginUserMaxOffser, FlingAndSpringBack},
    {0x92000000, gnSmartDevicesOffset, gnSmartDevicesMaxOffset, FlingColumns, &gnSmartDevicesMoveOffset,
     &ServiceSlots::turnSmartDevices},
    {0x92100000, gnSmartDeviceConfigOffset, gnSmartDeviceConfigMaxOffset, FlingColumns,
     &gnSmartDeviceConfigMoveOffset, &ServiceSlots::turnSmartDeviceConfig},
};

}  // namespace

void FlingView(intptr_t direction, intptr_t speed) {
  if (!gpCurClientView || (direction != kTowardsStart && direction != kTowardsEnd)) return;
  for (const Strip& strip : kStrips) {
    if (strip.page == gpCurClientView->dwModuleID) return strip.fling(strip, int(direction), int(speed));
  }
}

}  // namespace ktv
