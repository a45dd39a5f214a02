// A page whose records are cards on a column band, with strips of the pages' layer around them: offers,
// hostesses.
//
//   Create:      SetUpCardPage(view, band, kLook, {own slots});
//   Initialize:  StartCards(view, {.columns = 9, .onScreen = 5, .paint = ...});
//   Draw:        into ghScrWithOutBGMemDC, then DrawCardPage();
#pragma once

#include <cstdint>

#include "ui/lists/column_band.h"
#include "ui/lists/picture_store.h"

namespace ktv {

struct CardPage {
  void (*upload)();                                      // the strips, from the pages' layer
  void (*put)(float shift, float opacity, float depth);  // the strips, into the frame
  bool cardsFade = true;                                 // with the strips; else they only slide
};

// IdlePro comes from here. The Destroy of `own` frees what is its own; its Show draws what is its own and
// calls ShowCardPage.
void SetUpCardPage(WindowRecord& view, ColumnBand& band, const CardPage& look, const WindowSlots& own);
// Once the page has its records.
void StartCards(WindowRecord& view, ColumnBand::Content content, void (*turned)() = nullptr);
PictureWatcher CardWatcher(const WindowRecord& view);  // for the pictures on the cards
void DrawCardPage();
void ShowCardPage(WindowRecord& view, Hotspot* button, int32_t code);

}  // namespace ktv
