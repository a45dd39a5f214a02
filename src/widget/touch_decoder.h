// From the records of a touch panel, mouse or keyboard to messages: pen, gestures, keys.
#pragma once

#include <linux/input.h>

#include <array>
#include <cstdint>

#include "widget/messages.h"

namespace ktv {

constexpr int kTouchSlots = 5;

class TouchDecoder {
 public:
  TouchDecoder();
  void Handle(const input_event& event);
  void DeviceOpened();  // perhaps anew, after one that has gone in the middle of a touch

 private:
  struct Slot {
    int pending = 0;  // 1 down, 2 up, 4 moved, or the code of a gesture
    bool active = false;
    int firstX = -1, firstY = -1;  // where the finger came down
    int x = -1, y = -1;
    int direction = 0;  // Direction bits
    KMMsg msg{};
  };

  void HandlePosition(const input_event& event);
  void HandleKey(int code, int value);
  void MovePointer(int dx, int dy, int change, int buttons);
  void BeginTouch();
  void EndTouch();
  void Frame();
  void Route(int active);
  void RouteToPads(int active);
  void StepVolume();
  int GestureOf(int active) const;
  int SpreadGesture() const;
  void Hold(const KMMsg& msg);
  void ReleaseHeld();
  void Send(const KMMsg& msg);
  void TakeTouch();

  std::array<Slot, kTouchSlots> slots_;
  int current_ = 0;
  int singleFrames_ = 0;     // frames of this touch with one finger
  bool released_ = false;    // the last finger has left
  bool hasPressed_ = false;  // what a release is still to end
  std::array<KMMsg, 5> held_{};
};

}  // namespace ktv
