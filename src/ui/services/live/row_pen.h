// The pen of a list that comes to rest on a row: it stretches a little at both ends and springs back, and
// after a drag it glides evenly to the next row, or up to three further.
#pragma once

#include <optional>
#include <vector>

#include "ui/lists/pixel_list.h"

namespace ktv {

// How far a list glides from `offset`. `turns`: the stretches in one direction that the drag was made of.
int DistanceToRest(int offset, int pitch, int direction, int speed, int turns);
std::vector<int> SpringSteps(int pull);  // they add up to a little more, where the spring begins

class RowPen {
 public:
  RowPen(PixelList& list, int pitch, int rowsSeen, void (*show)())
      : list_(list), pitch_(pitch), rowsSeen_(rowsSeen), show_(show) {}

  void Down(uint32_t tick, int x, int y);
  void Move(uint32_t tick, int x, int y);
  std::optional<int> Up(int x, int y);  // the row that was tapped
  bool IsDown() const { return drag_.has_value(); }
  void Forget() { drag_.reset(); }

  void Glide(int direction, int distance);  // on the draw thread

 private:
  struct Drag {
    Finger finger = {};
    bool hasStopped = false;  // a list that was gliding
    int turns = 0;
  };

  int LastOffset() const;
  void SpringBack();

  PixelList& list_;
  const int pitch_, rowsSeen_;
  void (*const show_)();
  std::optional<Drag> drag_;
  int direction_ = 0;  // of the last drag
};

}  // namespace ktv
