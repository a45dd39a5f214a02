// Which keys and pads are down under up to three fingers.
#pragma once

#include <array>
#include <optional>
#include <set>
#include <vector>

namespace ktv::music_maker {

constexpr int kFingers = 3;

struct Finger {
  int code = 0;                  // MSG_LBUTTONDOWN, MSG_LBUTTONUP, MSG_MOUSEMOVE, or 0
  std::optional<int> note = {};  // of what lies under it
};
using Touch = std::array<Finger, kFingers>;

class Fingers {
 public:
  std::vector<int> Apply(Touch touch);  // the notes that have gone down, in the fingers' order
  const std::set<int>& down() const { return down_; }

 private:
  void LetGo(std::optional<int>& note);
  void Lift(int finger, int note);

  std::set<int> down_;
  std::array<std::optional<int>, kFingers> held_, lastPressed_;
};

}  // namespace ktv::music_maker
