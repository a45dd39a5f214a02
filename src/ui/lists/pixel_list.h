// Rows that scroll up and down by the pixel in a pane of a page or a pop-up. A row is painted when it comes
// into sight and kept while it is near; a frame only copies.
//
//   PixelList list({.pane = {410, 189, 870, 474}, .pitch = 75, .gap = 15}, ShowList);
//   void ShowList() {
//     list.Draw(ContentOf(menu));              // a page: ghScrWithOutBGMemDC
//     ShowContent(menu, ContentOf(menu), list.Area());  // ShowFlatArea(list.Area())
//   }
//   list.Fill(count, [](HDC to, int row) { ... });  // Initialize; Clear() in Destroy
//   if (!list.PenDown(tick, x, y)) PressButtonAt(menu, x, y);
//   list.PenMove(tick, y);
//   if (auto tap = list.PenUp(x, y)) Choose(tap->row); else ReleaseButtonAt(menu, x, y);
#pragma once

#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <vector>

#include "device/box.h"
#include "ui/window/finger.h"
#include "ui/window/window.h"

namespace ktv {

// The steps in pixels with which a list goes on after a release at that speed.
using GlideSteps = std::vector<int> (*)(int speed);
std::vector<int> ShortGlide(int speed);  // from a speed of 7 on; 20 gives 17, 14, 11, 8, 8, 7 ... 1

struct PixelListShape {
  KRRect pane;  // on the screen; rows are cut at its edges
  int pitch;
  int gap = 0;                    // the part of the pitch that lies between two rows
  KRRect grip = {};               // where the pen takes the list; empty: the pane
  KRRect track = {};              // of the thumb; empty: none
  int thumb = 0;                  // its length; 0: in proportion to what is seen
  int thumbFrom = 1;              // pixels that the rows must scroll by to get one
  int slack = 20;                 // a pen that moves no further taps
  GlideSteps glide = ShortGlide;  // null: it stops with the pen
  KRRect guide = {};              // a faint line below the thumb; it may be longer than the track
  bool gapTakesTaps = false;      // for the row above it
  bool keepsSwing = false;        // half of the speed so far is added to each move
};

class PixelList {
 public:
  // Draws a row into the top left corner of a cleared context as wide as the pane. Runs on the draw thread
  // too, one at a time: what it reads changes only after Clear, or after StopDrawThread and before Repaint.
  using Painter = std::function<void(HDC to, int row)>;
  struct Tap {
    int row;
    KRPoint at;  // inside it
  };

  // `show` brings the list onto the screen after it has moved, also on the draw thread.
  PixelList(const PixelListShape& shape, void (*show)()) : shape_(shape), show_(show) {}
  ~PixelList();

  void Fill(int rows, Painter paint, int offset = 0);  // pass Offset() to stay in place
  void Clear() { Fill(0, nullptr); }
  void Repaint(int row);  // at the next Draw
  void RepaintAll();

  int Rows() const { return rows_; }
  int Offset() const { return offset_; }
  int MaxOffset() const;
  bool ScrollTo(int offset);                    // as far as there are rows; false: it stands where it stood
  void SetPull(int pixels) { pull_ = pixels; }  // beyond the end; below 0: beyond the start
  int Pull() const { return pull_; }
  std::optional<Tap> RowAt(int x, int y) const;

  KRRect Area() const;  // pane and track
  void Draw(HDC to);    // in place of what is in both

  bool PenDown(uint32_t tick, int x, int y);  // false: beside it. It stops a glide, and is no tap then
  void PenMove(uint32_t tick, int y);
  bool MayTap() const { return pen_.mayTap; }  // the touch that is down: it means a row
  std::optional<Tap> PenUp(int x, int y);

  void Glide(int direction, int speed);  // on the draw thread

 private:
  void DrawRow(HDC to, int row);
  void DrawThumb(HDC to) const;

  const PixelListShape shape_;
  void (*const show_)();
  SharedInt rows_{0}, offset_{0}, pull_{0};
  int64_t since_ = 0;  // MonotonicMs() of the last Fill

  struct Pen {
    Finger finger;
    bool mayTap = false;
    std::optional<Tap> pressed;
  } pen_;

  struct Sheet {
    int row = -1;
    MemoryDC picture;
  };
  std::mutex painting_;  // guards the two
  Painter paint_;
  std::vector<Sheet> sheets_;  // a ring: row n has place n % size
};

void GlidePixelList(intptr_t direction, intptr_t speed);  // the draw message of the list that was let go last

}  // namespace ktv
