// Song lists with two pages side by side on the screen: the charts and the search results. The pages slide on
// a band and always come to rest on one.
#pragma once

#include "ui/lists/band_pen.h"
#include "ui/lists/column_band.h"

namespace ktv {

struct TwoPageList {
  ColumnBand& (*band)();
  int (*placeOf)(
      uint32_t command);  // the song's place on the screen that a button belongs to, from 1; 0: none
  KRPoint press;          // where the light behind a pressed song lies in the first row
  int rowHeight;
  // What else the frame shows, and how it follows the buttons drawn there; null: nothing.
  void (*putMore)(float shift, float opacity, float depth) = nullptr;
  void (*uploadMore)() = nullptr;
  void (*putLight)(KRPoint at) = nullptr;  // null: the usual light
  void (*showCounter)() = nullptr;         // null: the usual page counter
};

void StartTwoPages(const TwoPageList& list, WindowRecord& view, ColumnBand::Painter paint);
int SongOf(const TwoPageList& list, const WindowRecord& view, uint32_t command);  // -1: none
void TurnTwoPages(const TwoPageList& list, WindowRecord& view, int direction);    // 1 or -1, by a screen

void ShowTwoPages(const TwoPageList& list, WindowRecord& view, Hotspot* button, int32_t code);
void DrawTwoPages(const TwoPageList& list, float shift = 0, float opacity = 1,
                  float depth = 0);                         // and shows it
void DrawTwoPagesAgain(const TwoPageList& list, int copy);  // IdlePro

}  // namespace ktv
