// A page's strip under the finger.
#include "ui/lists/strip_pen.h"

#include "device/clock.h"
#include "ktv/draw_codes.h"
#include "ui/screen.h"
#include "ui/window/motion/glide.h"

namespace ktv {
namespace {

using namespace tests;

class Strips : public Panel {};

TEST_F(Strips, FlyOnWhenTheFingerHasThrownThem) {
  struct Case {
    const char* what;
    std::vector<int> moves;
    KRPoint released;
    int offset;
    bool flies;
  };
  // The strip starts at 100 and the finger at 600, so reaching 540 gives 160, while a slip of 10
  // moves nothing. In the last case the step to 100 would lead to 600, past the limit; it is not
  // taken at all, and the offset stays at the 120 reached before.
  for (const Case& c :
       {Case{"thrown", {580, 540}, {540, 300}, 160, true},
        {"a tap that slips", {590}, {590, 300}, 100, false},
        {"it stands still before it lifts", {580, 540, 540, 540, 540, 540}, {540, 300}, 160, false},
        {"a message has taken the finger", {580, 540}, {-1, -1}, 160, false},
        {"no further than it can be pulled", {580, 100}, {100, 300}, 120, true}}) {
    WindowRecord page;
    page.rcWindow = {0, 80, 1280, 610};
    SharedInt offset{100}, end{400};
    StripPen pen;
    const uint32_t now = GetTickCount();
    pen.Down(page, now, 600, 300);
    for (int x : c.moves) pen.Move(page, offset, -kOverscroll, end + kOverscroll, now, x, 300);
    EXPECT_EQ(offset, c.offset) << c.what;
    pen.Lift(c.released).LetGo(page, {offset, end});
    // A waiting draw message of this kind is the sign that the strip flies on.
    EXPECT_EQ(KM_HasDrawMessage([](int code) { return code == DRAWMSG_VIEWPAGEMOVE; }) != 0, c.flies)
        << c.what;
    // Ends the flight, so that its message is not counted in the next case.
    EndMotions();
  }
}

}  // namespace
}  // namespace ktv
