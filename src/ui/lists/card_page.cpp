/*
 * Joins a band of cards and the strips around it into one frame and runs the page that shows them.
 * SetUpCardPage puts the band, the look and the page's own Destroy into variables that the rest of
 * the file reads, so it has to come first, and a second page set up later takes them over.
 * StartCards then gives the band its content, DrawCardPage refreshes strips and columns, and
 * ShowCardPage chooses how the result reaches the screen.
 */
#include "ui/lists/card_page.h"

#include <utility>

#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/list_frame.h"
#include "ui/window/frame.h"
#include "ui/window/motion/page_effects.h"

namespace ktv {

namespace {

// Of the page that was opened last.
ColumnBand* cards = nullptr;
CardPage around;
void (*destroyOwn)(WindowRecord&) = nullptr;

// The caller holds the FrameLock. The strips are put in after the cards.
void DrawFrame(float shift, float opacity, float depth) {
  BeginListFrame();
  around.cardsFade ? cards->Draw(shift, opacity, depth) : cards->Draw(shift);
  around.put(shift, opacity, depth);
}

void ShowFrame(float shift, float opacity, float depth) {
  FrameLock frame;
  DrawFrame(shift, opacity, depth);
  ShowListFrame();
}

void ShowAtRest() { ShowFrame(0, 1, 0); }

void IdlePro(WindowRecord&, int copy) {
  FrameLock frame;
  DrawFrame(0, 1, 0);
  if (copy) GFX3D_GetDisplay();
}

// Drawing stops before End frees the cards' pictures, and the page's own data goes after End has
// waited for the painters that may read it.
void Destroy(WindowRecord& view) {
  StopDrawThread();
  cards->End();
  if (destroyOwn) destroyOwn(view);
  ForgetPage(view);
}

}  // namespace

// `own` replaces every slot, so Create is carried across. An IdlePro in `own` is overwritten.
void SetUpCardPage(WindowRecord& view, ColumnBand& band, const CardPage& look, const WindowSlots& own) {
  const auto create = view.on.Create;
  view.on = own;
  view.on.Create = create;
  view.on.Destroy = Destroy;
  view.on.IdlePro = IdlePro;
  cards = &band;
  around = look;
  destroyOwn = own.Destroy;
  SetKeyBoardShowType(KEYBOARD_NONE);
}

void StartCards(WindowRecord& view, ColumnBand::Content content, void (*turned)()) {
  cards->Start(view, std::move(content), turned);
}

PictureWatcher CardWatcher(const WindowRecord& view) {
  return {view.dwModuleID, [] {
            cards->RepaintAll();
            ShowAtRest();
          }};
}

void DrawCardPage() {
  around.upload();
  cards->Paint(0, cards->OnScreen());
  cards->PaintAhead(kTowardsStart);
  cards->PaintAhead(kTowardsEnd);
}

void ShowCardPage(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button && button->hBitmap) {
    DrawEdgeButton(view, *button, button->wState);
    around.upload();
  }
  const int what = button ? kShowAgain : code & 0xFFFF;
  if (what == kShowSpringEnd || what == kShowSpringStart) return cards->SpringBack();
  if (what == kKeepShowing) return ShowUnderPopUp(view);
  if (what == kShowWhole) ClientViewInitEffects(ShowFrame, ShowAtRest);
  ShowAtRest();
}

}  // namespace ktv
