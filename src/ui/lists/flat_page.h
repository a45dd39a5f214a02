// A page that is one picture: drawn into the pages' layer, shown over the background, and in 3-D frames as
// object 301. It is its Draw and its commands:
//
//   void HotelCreate(WindowRecord& view) {
//     SetUpFlatPage(view, {.background = PageBackground::kOwn}, {.HandleLBtnUp = RunCommand, .Draw = Draw});
//     LayBackground(picture);  // ui/window/background.h
//   }
//   int Draw(WindowRecord& view, int) {
//     ShowAllButtons(view);  // ui/window/buttons.h
//     Canvas canvas(BeginFlatPage(view));
//     ...
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

enum class PageBackground : uint8_t {
  kOfModule,  // KR3D_UpdateBGSurface
  kAsItIs,
  kOwn,  // the shared one is saved now and comes back when the page goes
};

struct FlatPage {
  PageBackground background = PageBackground::kOfModule;
  // A file that is fetched for this opening. Without one the page parses the file that the registry keeps for
  // it, if there is one; else it has the buttons that the start gave it.
  const char* skin = nullptr;
  int keptSkin = -1;                                       // the page whose kept file it shares
  const char* badSkin = "Right Menu parse FAILED ......";  // for the log
};

// Empty slots get the usual handlers: buttons are pressed and released, back and home lead where they always
// do, Show is ShowFlatPage. `own.Destroy` only lets go of what is the page's own; then its records go.
// False: its skin can't be had.
bool SetUpFlatPage(WindowRecord& view, const FlatPage& look, const WindowSlots& own);

HDC BeginFlatPage(WindowRecord& view);  // the layer: cleared, with the live buttons; places are the screen's
// The whole screen, or a button in its state. Open pop-ups stay over it.
void ShowFlatPage(WindowRecord& view, Hotspot* button = nullptr, int32_t code = 0);
void ShowFlatArea(const KRRect& area);     // what has changed in the layer since; also on the draw thread
void RefreshFlatPage(WindowRecord& view);  // Draw and Show, if it is the current page
int RunBackOrHome(WindowRecord& view, uint32_t command);  // 0: another command

// The usual IdlePro, for a page that has more in its frames: the background and the layer; 1: the screen as
// it stands, into ghScrMemDC.
void FlatPageIdlePro(WindowRecord& view, int repaint);

}  // namespace ktv
