// Pages with a list of rows, two columns of it on the screen: recordings, works, contest songs.
//
//   constexpr RowPage kPage = {.band = Columns, .rowKinds = kRowKinds, .look = LookOf, ...};
//   InstallRowPage<kPage>(view);                        // in Create
//   StartRows<kPage>(view, count, [list](HDC to, int row, int record) { ... });   // in Initialize
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <mutex>
#include <span>

#include "ui/lists/band_pen.h"
#include "ui/lists/column_band.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/window.h"

namespace ktv {

// Bits 12 to 19 of a command are the button's kind; those of rows carry the row on the screen, from 1, below.
constexpr uint32_t KindOf(uint32_t command) { return command & 0xff000; }

struct ButtonLook {
  bool live;
  HotspotState state = kNormal;
};
constexpr ButtonLook kShown{true, kNormal}, kHidden{false, kDisabled};
constexpr ButtonLook ShownIf(bool is) { return is ? kShown : kHidden; }

// What a page shows, also for the threads that paint it: each keeps the list that it has begun with.
template <typename List>
class SharedList {
 public:
  std::shared_ptr<List> Get() const {
    std::lock_guard held(lock_);
    return list_;
  }
  void Set(std::shared_ptr<List> list) {
    std::lock_guard held(lock_);
    list_ = std::move(list);
  }

 private:
  mutable std::mutex lock_;
  std::shared_ptr<List> list_;
};

struct RowPage {
  ColumnBand& (*band)();
  std::span<const uint32_t> rowKinds;
  ButtonLook (*look)(uint32_t command, int record,
                     int records);  // of any thread; record -1: no button of a row
  // What stands around the list: drawn and handed to its 3-D pictures, one button of it, and into the frame.
  void (*draw)(WindowRecord& view);
  void (*drawButton)(const WindowRecord& view, const Hotspot& button, int state);
  void (*put)(float shift, float opacity, float depth);
  int rowHeight;
  int pressedSlot;      // 3-D picture that lies under the pressed row
  KRRect pressedPlace;  // under the first one
  int flingMessage;
};

int RecordOf(const RowPage& page, uint32_t command);  // whose row the button belongs to, -1: none
void UpdateRowButtons(const RowPage& page, WindowRecord& view);
void TurnRowPages(const RowPage& page, WindowRecord& view, int direction);  // the page buttons

// Draws row `row` of a column, 0 to rows - 1, whose top left corner is that of the context.
using RowPainter = std::function<void(HDC to, int row, int record)>;
void StartRowPage(const RowPage& page, WindowRecord& view, RowPainter paint, void (*turned)(),
                  SharedInt& maxOffset);

void DrawRowPage(const RowPage& page, WindowRecord& view);
void DrawRowFrame(const RowPage& page, float shift, float opacity, float depth, bool present);
void ShowRowPage(const RowPage& page, WindowRecord& view, Hotspot* button, int32_t code,
                 ViewEffectFunc effect, ViewDefaultShowFunc atRest);
void DrawRowCounter(const RowPage& page);

void ShowRowsAgain(WindowRecord& view);  // they look otherwise now

// A part of ghScrWithOutBGMemDC as a 3-D picture of its own.
void UploadPart(int slot, const KRRect& place);

template <const RowPage& page>
void ShowRowsMoved(float shift, float opacity, float depth) {
  DrawRowFrame(page, shift, opacity, depth, true);
}
template <const RowPage& page>
void ShowRowsAtRest() {
  DrawRowFrame(page, 0, 1, 0, true);
}

template <const RowPage& page>
void InstallRowPage(WindowRecord& view) {
  static constexpr BandPen kPen = {.band = page.band,
                                   .top = 165,
                                   .bottom = 556,
                                   .itemsTop = 165,
                                   .itemsBottom = 540,
                                   .flingMessage = page.flingMessage,
                                   .beforePress = [](WindowRecord& v) { UpdateRowButtons(page, v); }};
  view.on.Press = ClientViewPressShell;
  view.on.LBtnDown = [](WindowRecord& v, uint32_t tick, int x, int y) { BandLBtnDown(kPen, v, tick, x, y); };
  view.on.MouseMove = [](WindowRecord& v, uint32_t tick, int x, int y) {
    BandMouseMove(kPen, v, tick, x, y);
  };
  view.on.LBtnUp = [](WindowRecord& v, uint32_t tick, int x, int y) { BandLBtnUp(kPen, v, tick, x, y); };
  view.on.Draw = [](WindowRecord& v, int mode) {
    mode == 3 ? UpdateRowButtons(page, v) : DrawRowPage(page, v);
    return 1;
  };
  view.on.Show = [](WindowRecord& v, Hotspot* button, int32_t code) {
    ShowRowPage(page, v, button, code, ShowRowsMoved<page>, ShowRowsAtRest<page>);
  };
  view.on.IdlePro = [](WindowRecord&, int copy) {
    DrawRowFrame(page, 0, 1, 0, false);
    if (copy) GFX3D_GetDisplay();
  };
  view.lPageSize = page.band().Shape().rows;
  view.lCurData = view.lCurObject = 0;
}

template <const RowPage& page>
void StartRows(WindowRecord& view, SharedInt& maxOffset, RowPainter paint) {
  StartRowPage(
      page, view, std::move(paint), [] { DrawRowCounter(page); }, maxOffset);
}

// In Destroy, before what the rows are drawn from goes.
template <const RowPage& page>
void EndRows(WindowRecord& view) {
  StopDrawThread();
  if (gnEffectState == 5) ClientViewInitEffects(ShowRowsMoved<page>, ShowRowsAtRest<page>);
  page.band().End();
  ForgetPage(view);
}

}  // namespace ktv
