// The pen on a page whose strip follows it sideways, can be pulled beyond its ends and springs back.
//
//   pen.Down(view, tick, x, y);
//   if (pen.Move(view, offset, -kOverscroll, end + kOverscroll, tick, x, y)) view.Show();
//   const StripPen lifted = pen.Lift({x, y});
//   if (lifted.Drags()) lifted.LetGo(view, {offset, end});
// Show: SpringToEnd first; Fling: FlingAndSpringBack
#pragma once

#include "ui/lists/strip_flings.h"
#include "ui/window/finger.h"
#include "ui/window/window.h"

namespace ktv {

class StripPen {
 public:
  void Down(const WindowRecord& view, uint32_t tick, int x, int y);  // stops a fling
  // True: the offset has changed. A move that would take it beyond the limits is ignored.
  bool Move(const WindowRecord& view, SharedInt& offset, int lowest, int highest, uint32_t tick, int x,
            int y);
  StripPen Lift(KRPoint at);  // as it was
  bool Drags() const { return finger_.Drags(); }
  const Finger& finger() const { return finger_; }
  void LetGo(WindowRecord& view, const Strip& strip) const;  // flings it, or has it settle

 private:
  Finger finger_;
  int followed_ = 0;  // x of the finger up to which the strip has come
};

// For Show's codes kShowSpringStart and kShowSpringEnd; other codes do nothing.
void SpringToEnd(const Strip& strip, int32_t code, void (*frame)());

}  // namespace ktv
