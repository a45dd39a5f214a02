// A list in columns that slides sideways over a page: songs, singers, charts, search results. Painted columns
// stand on a ring: those on the screen and some to each side. Moving the band only moves them; when a whole
// column has passed, the ring turns, and what comes into reach is painted ahead on threads of its own.
//
//   ColumnBand band("singers", {...});
//   band.Start(view, {.columns = 9, .onScreen = 5, .paint = [list](HDC to, int column) { ... }});
//   band.Paint(0, 5);
//   ...
//   band.End();
//
// Columns given to its functions count from the first one on the screen.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "device/box.h"
#include "gfx3d/display.h"
#include "ui/lists/picture_loader.h"
#include "ui/window/motion/glide.h"
#include "ui/window/window.h"

namespace ktv {

struct BandShape {
  int rows;                              // items in a column
  int left, top, width, height;          // of the first column on the screen, at rest
  int pitch;                             // from column to column
  int slot = 0, places = 0, before = 0;  // the ring's pictures, and how many of them wait left of the screen
  int right = kPanelWidth;               // nothing is drawn from here on
  // A page of its own each: the band always comes to rest on one, and lCurData is the first one's number.
  // Else lCurData is the number of its first item.
  bool isPages = false;
  FlingRules fling = kColumnsFling;  // of a band that may rest anywhere
  int clipLeft = 0;                  // not 0: columns are cut off there, as if they slid under something
  int stretch = kOverscroll;         // how far the pen can pull it beyond its ends
  bool flingStopsAtEnd = false;      // else it flies beyond and springs back
  int restAtEnd = 0;                 // the last page rests so much further left
};

class ColumnBand {
 public:
  // Draws a column, from 0, into the top left corner of a black context. Runs on any thread, one at a time,
  // and goes on for a moment when the page has changed: it owns what it reads.
  using Painter = std::function<void(HDC to, int column)>;
  struct Content {
    int columns = 0;
    int onScreen = 1;
    int first = 0;  // column that the first page begins with; -1: something else takes its place
    std::optional<int> end = {};  // scrolled by with the last page at rest, where the columns don't tell
    Painter paint;
  };

  ColumnBand(const char* name, const BandShape& shape);
  ~ColumnBand();
  ColumnBand(const ColumnBand&) = delete;
  ColumnBand& operator=(const ColumnBand&) = delete;

  // lCurData and lCurObject of the page's record belong to the band from here to End.
  void Start(WindowRecord& page, Content content, void (*turned)() = nullptr);
  void End();                            // nothing is painted ahead any more; frees the pictures
  void Reshape(const BandShape& shape);  // ends it; for a page that shows lists of several kinds
  bool IsOn(const WindowRecord* page) const;
  int Lists() const { return lists_; }  // another number with each Start, and when it is turned
  bool IsPainting() const { return busyBefore_ || busyAfter_; }

  const BandShape& Shape() const { return shape_; }
  int Columns() const;  // all that there are
  int First() const;
  int OnScreen() const;
  bool OnFirstPage() const;
  bool OnLastPage() const;
  int Offset() const { return offset_; }        // scrolled by, in pixels
  int MaxOffset() const { return maxOffset_; }  // with the last page at rest
  int InColumn() const { return inColumn_; }    // the part of Offset inside a column
  int SlotOf(int column) const;                 // of gh3DImage

  void Turn(int direction);              // by a column, without a look at the offset
  bool Drag(int distance);               // positive: towards the end, as far as it goes. False: it stands
  void Scroll(int columns);              // by whole columns, at rest
  void TurnPage(int direction);          // by a screenful; -1 back, 1 on
  void TurnToPageStart(int direction);   // likewise, but after a drag to where a page begins
  void SpringBack();                     // from beyond an end, showing it
  void Fling(int direction, int speed);  // on the draw thread

  bool Paint(int from, int to);  // those that the ring doesn't hold yet; false: all were there
  void Repaint(int column);
  void RepaintAll();  // those on the screen at once, the others ahead
  void PaintAhead(int direction);

  void Draw(float shift = 0, float opacity = 1, float depth = 0);  // into the frame

 private:
  struct Place {
    int holds, look;  // column, and how it was painted
  };
  int PlaceOf(int column) const;
  int Due(int column) const;
  bool IsPainted(int column) const;
  bool IsMissing(int from, int to) const;
  bool PaintColumn(int column, bool again);
  void PaintAndShow(int from, int to);
  void PutColumn(int slot, float x, float opacity, float depth) const;
  void Publish();
  RingStrip Strip();

  const char* name_;
  BandShape shape_;
  SharedInt offset_{0}, maxOffset_{0}, inColumn_{0}, inSpan_{0}, busyBefore_{0}, busyAfter_{0}, lists_{0};

  // Turned on the draw thread and the message thread, read by the painters.
  mutable std::mutex ring_;
  std::shared_ptr<const Content> content_;
  WindowRecord* page_ = nullptr;
  int first_ = 0, place_ = 0, look_ = 0;
  std::vector<Place> places_;
  void (*turned_)() = nullptr;  // a column further: the page's counter follows

  std::mutex painting_;  // one column at a time
  MemoryDC sheet_;       // where it is painted
  PageLoader before_, after_;
};

ColumnBand* BandOfPage();  // of the current page; null: it has none
// Its fling: a draw message's direction and speed.
void FlingBandOfPage(intptr_t direction, intptr_t speed);

}  // namespace ktv
