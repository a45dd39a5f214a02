// Mouse, fingers and keys of a desktop, as the records that the box's own touch panel and keyboard would
// send.
#pragma once

#include <linux/input.h>

#include <cstdint>
#include <vector>

namespace ktv {

// A named pipe in the place of an input device. Nobody there to read: the records are dropped.
class InputPipe {
 public:
  explicit InputPipe(const char* path) : path_(path) {}
  InputPipe(const InputPipe&) = delete;
  ~InputPipe();

  void Add(uint16_t type, uint16_t code, int32_t value);
  void Send();  // ends the frame; its records leave together, so that no other writer comes between them

 private:
  const char* path_;
  int fd_ = -1;
  std::vector<input_event> frame_;
};

class TouchPanel {
 public:
  // `finger` is any number that stays the same from down to up; x and y are pixels of the panel.
  void Down(int64_t finger, int x, int y);
  void Move(int64_t finger, int x, int y);
  void Up(int64_t finger);
  void Rest();  // as the panel does all the time, those that are down tell their places again

 private:
  static constexpr int kSlots = 5;
  static constexpr int64_t kFree = INT64_MIN;

  int SlotOf(int64_t finger) const;
  void Place(int slot, int x, int y);

  InputPipe pipe_{"/dev/event0"};
  int64_t fingers_[kSlots] = {kFree, kFree, kFree, kFree, kFree};
  struct {
    int x, y;
  } places_[kSlots] = {};
  int down_ = 0;
  int32_t lastTouch_ = 0;
};

// The key code of the input records for a key of a USB keyboard; 0: none.
uint16_t KeyCodeOf(int usbKey);

}  // namespace ktv
