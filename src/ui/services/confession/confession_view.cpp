// One view for the three pages, with the buttons of them all.

#include "ui/bars/panels.h"
#include "ui/lists/flat_page.h"
#include "ui/services/confession/confession.h"
#include "ui/services/confession/pages.h"
#include "ui/window/cover.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

struct Button {
  uint32_t command;
  ConfessPicture picture;  // the normal frame over the pressed one
  KRPoint at;
};
// Places are in screen coordinates. The loop below takes only the window's top off them, so a
// button at y 460 in a window whose top is 100 lands at 360.
constexpr Button kButtons[] = {{COURTSHIPCONFESS_CANCEL, kCancelPicture, {490, 460}},
                               {COURTSHIPCONFESS_RETURN, kReturnPicture, {1170, 560}},
                               {COURTSHIPCONFESS_ONEKEY, kOneKeyPicture, {810, 465}}};

}  // namespace

bool MotionsStandStill() { return nDownToStop || gpCurSecondaryTopMenu || gbKTVError || PageIsCovered(); }

void ViewCourtshipConfessCreate(WindowRecord& view) {
  if (view.dwTopID != MODULE_CONFESS_PLAYING)
    view.dwTopID = MODULE_CONFESS_HOME;  // also back from the survey
  // The slots are chosen here, so dwTopID must be settled first. The home and record pages share
  // InvitationSlots and are told apart by dwTopID alone.
  SetUpFlatPage(view, {.background = PageBackground::kOwn},
                view.dwTopID == MODULE_CONFESS_PLAYING ? PlayingSlots() : InvitationSlots());
  view.pHotspot.reset();
  for (const Button& row : kButtons) {
    const PicDcInfo& picture = gConfess_Pic[row.picture];
    const int top = row.at.y - view.rcWindow.top;
    Hotspot& button = view.Hotspots().emplace_back();
    button.dwID = row.command;
    button.byAttribute = 1;
    button.wFlags = kLive | kStateFrame | kPressedFrame;
    // One picture holds both frames, one above the other, so a picture 120 high makes a button 60
    // high.
    button.rcHotspot = {row.at.x, top, row.at.x + picture.nWidth, top + picture.nHeight / 2};
    if (picture.hDC) button.hBitmap = BorrowedPicture(picture.hDC);
  }
}

}  // namespace ktv
