// Pages with a list of rows, two columns of it on the screen: charts, search results, recordings, contests.
// The columns slide on a band and always come to rest on one.
//
//   constexpr RowPage kPage = {.band = Columns, .placeOf = PlaceOfRow, .look = LookOf, ...};
//   InstallRowPage<kPage>(view, {.Destroy = Destroy, ...});                // in Create
//   StartRows<kPage>(view, [list](HDC to, int row, int record) { ... });  // in Initialize
//   EndRows<kPage>(view);                                                 // in Destroy
//
// A page with a Draw and a pen of its own takes only UseRowFrames and StartColumns.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "ui/lists/band_pen.h"
#include "ui/lists/column_band.h"
#include "ui/lists/list_frame.h"
#include "ui/window/frame.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/window.h"

namespace ktv {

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

// What lies under a pressed row: the usual light, or another 3-D picture brought to a size.
void PutRowLight(KRPoint at);
void PutStretched(int slot, const KMRect& box);

// The band of such a page, from what is its own.
constexpr BandShape RowColumns(BandShape own, int slot = 129) {
  own.slot = slot;
  own.places = 6;
  own.before = 2;
  own.isPages = true;
  return own;
}

struct RowPage {
  ColumnBand& (*band)();
  int (*placeOf)(uint32_t command);  // of the row that a button belongs to, on the screen, from 1; 0: none
  int rowHeight;
  KRPoint lightAt;          // under the first row
  int itemsTop = 165;       // buttons above it stand still
  bool keepsPlace = false;  // of a list that comes anew, as far as it still reaches
  void (*putLight)(KRPoint at) = PutRowLight;
  // What stands around the list: into the frame, and one button of it into its 3-D picture.
  void (*put)(float shift, float opacity, float depth);
  void (*drawButton)(const WindowRecord& view, const Hotspot& button, int state) = DrawEdgeButton;
  void (*showCounter)(int page, int pages) = DrawPageCounter;  // also on the draw thread

  // For InstallRowPage
  ButtonLook (*look)(uint32_t command, int record,
                     int records) = nullptr;   // any thread; record -1: of no row
  void (*draw)(WindowRecord& view) = nullptr;  // what stands around the list, into its 3-D pictures
  int flingMessage = 0;
};

int RecordOf(const RowPage& page, uint32_t command);  // whose row the button belongs to, -1: none
int ListedRecordOf(const RowPage& page, const WindowRecord& view,
                   uint32_t command);  // -1 for an empty row too
void UpdateRowButtons(const RowPage& page, WindowRecord& view);
void TurnRowPages(const RowPage& page, WindowRecord& view, int direction);  // 1 or -1, by a screen

// Draws row `row` of a column, 0 to rows - 1, whose top left corner is that of the context.
using RowPainter = std::function<void(HDC to, int row, int record)>;
ColumnBand::Painter ColumnsOfRows(const RowPage& page, WindowRecord& view,
                                  RowPainter paint);  // with their buttons
// For a painter that lays the buttons over its texts: those of a column's rows, and one of them.
std::vector<Hotspot> PicturedRowButtons(const RowPage& page, WindowRecord& view);
void LayRowButton(const RowPage& page, HDC to, const Hotspot& button);
void StartRowPage(const RowPage& page, WindowRecord& view, ColumnBand::Painter paint, void (*turned)());

void DrawRowPage(const RowPage& page, WindowRecord& view);
void DrawRowFrame(const RowPage& page, float shift, float opacity, float depth, bool present);
void ShowRowPage(const RowPage& page, WindowRecord& view, Hotspot* button, int32_t code);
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
void UseRowFrames(WindowSlots& on) {
  on.Show = [](WindowRecord& view, Hotspot* button, int32_t code) { ShowRowPage(page, view, button, code); };
  on.IdlePro = [](WindowRecord&, int copy) {
    FrameLock frame;
    DrawRowFrame(page, 0, 1, 0, false);
    if (copy) GFX3D_GetDisplay();
  };
}

template <const RowPage& page>
inline constexpr BandPen kRowPen = {.band = page.band,
                                    .top = 165,
                                    .bottom = 556,
                                    .itemsTop = page.itemsTop,
                                    .itemsBottom = 540,
                                    .flingMessage = page.flingMessage,
                                    .beforePress = [](WindowRecord& view) { UpdateRowButtons(page, view); }};

template <const RowPage& page>
void InstallRowPage(WindowRecord& view, WindowSlots own) {
  own.Create = view.on.Create;
  own.Press = ClientViewPressShell;
  UseBandPen<kRowPen<page>>(own);
  UseRowFrames<page>(own);
  own.Draw = [](WindowRecord& v, int mode) {
    mode == 3 ? UpdateRowButtons(page, v) : DrawRowPage(page, v);
    return 1;
  };
  own.Show = [](WindowRecord& v, Hotspot* button, int32_t code) {
    if (!button && (code & 0xffff) == kShowWhole)
      ClientViewInitEffects(ShowRowsMoved<page>, ShowRowsAtRest<page>);
    ShowRowPage(page, v, button, code);
  };
  view.on = own;
  view.pNavigation = &gNavigationView;
  view.lPageSize = page.band().Shape().rows;
  view.lCurData = view.lCurObject = 0;
}

template <const RowPage& page>
void StartColumns(WindowRecord& view, ColumnBand::Painter paint) {
  StartRowPage(page, view, std::move(paint), [] { DrawRowCounter(page); });
}

template <const RowPage& page>
void StartRows(WindowRecord& view, RowPainter paint) {
  StartColumns<page>(view, ColumnsOfRows(page, view, std::move(paint)));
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
