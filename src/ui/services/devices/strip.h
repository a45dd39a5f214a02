// A strip of columns that follows the pen sideways. A few 3-D pictures take turns for any number of columns;
// a loader paints those that come into reach, so that neither the pen nor a fling waits for a picture from a
// server.
#pragma once

#include <cstdint>
#include <functional>
#include <mutex>
#include <vector>

#include "ui/lists/picture_loader.h"
#include "ui/window/window.h"

namespace ktv {

struct StripPlace {
  int firstSlot, ring;  // 3-D pictures
  int left, top;        // of the first column, at rest
  int pitch, width, height;
};

class ColumnStrip {
 public:
  ColumnStrip(const StripPlace& place, const char* name, uint32_t page);

  // Paints column n; runs on several threads. `whole` 0: without what a server is still to send. Null: empty.
  using Paint = std::function<MemoryDC(int n, bool whole)>;
  void Open(int columns, int end, Paint paint);  // also anew, with other columns: begins at its start
  void Close();
  void PaintVisible();  // at once, without what servers are still to send

  int Columns() const { return columns_; }
  int Offset() const { return offset_; }  // scrolled by, in pixels
  int End() const { return end_; }        // with the last column at rest
  int FirstVisible() const;
  int ColumnAt(int x) const;  // on the screen, -1: none

  // The visible columns, into the current frame.
  void Draw() const;
  void MoveBy(int step);                 // no further than the overscroll
  void Fling(int direction, int speed);  // on the draw thread
  bool IsBeyondEnds() const { return offset_ < 0 || offset_ > end_; }
  bool SpringBack(const std::function<void()>& show);  // false: it stands within its ends
  void StopLoading() {
    painter_.Stop();
    loader_.Stop();
  }

 private:
  struct Painted {
    int column = -1;
    bool whole = false;
  };
  int FindNext(bool whole) const;  // -1: none
  void Update(int visit, int column, bool whole, const MemoryDC& picture);
  void PaintAhead(bool whole);
  void LoadAhead();

  const StripPlace place_;
  const uint32_t page_;
  SharedInt columns_{0}, offset_{0}, end_{0};

  mutable std::mutex lock_;  // guards what follows, and the 3-D pictures
  std::vector<Painted> painted_;
  Paint paint_;
  int visit_ = 0;

  // Two threads, so that a silent server holds up no column that comes into view.
  SharedInt painting_{0}, loading_{0};
  PageLoader painter_, loader_;
};

// ---- The pen on a page with a strip

struct StripPage {
  ColumnStrip& strip;
  uint32_t (*commandAt)(WindowRecord& view, int x, int y);  // 0: nothing is there
  void (*showKey)(WindowRecord& view, uint32_t command, bool isPressed);
  bool (*canDrag)(const WindowRecord& view);
  // A list within the page that moves up and down. True: it took the move.
  bool (*dragList)(KRPoint step) = nullptr;
};
void PressStripPage(WindowRecord& view, const StripPage& page, uint32_t tick, int x, int y);
void MoveStripPage(WindowRecord& view, const StripPage& page, uint32_t tick, int x, int y);
void ReleaseStripPage(WindowRecord& view, const StripPage& page, int x, int y);

template <const StripPage& page>
void UseStripPen(WindowSlots& on) {
  on.LBtnDown = [](WindowRecord& view, uint32_t tick, int x, int y) {
    PressStripPage(view, page, tick, x, y);
  };
  on.MouseMove = [](WindowRecord& view, uint32_t tick, int x, int y) {
    MoveStripPage(view, page, tick, x, y);
  };
  on.LBtnUp = [](WindowRecord& view, uint32_t, int x, int y) { ReleaseStripPage(view, page, x, y); };
  on.Fling = [](WindowRecord&, int direction, int speed) { page.strip.Fling(direction, speed); };
}

extern ColumnStrip gDevicesStrip, gSchemesStrip;  // of the smart devices' two pages

}  // namespace ktv
