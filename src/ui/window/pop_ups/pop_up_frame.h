// What every pop-up does when it comes and goes. Its Create is one call:
//
//   void TasteCreate(WindowRecord& menu) {
//     SetUpPopUp(menu, {.place = {308, 130, 980, 582}, .shadows = {82, 90, 90, 82}},
//                {.HandleLBtnUp = RunCommand, .Draw = Draw});
//   }
//   int Draw(WindowRecord& menu, int) {
//     ShowOnly(menu, {kClose, kOrder});  // ui/window/buttons.h
//     Canvas canvas(BeginPopUp(menu));
//     ...
//
// The same code serves over the page (OpenTopMenu) and over another pop-up (OpenSecondaryTopMenu). The first
// page's tiles and a running game stand still for as long as it is open.
#pragma once

#include <cstdint>

#include "device/clock.h"
#include "ui/window/window.h"

namespace ktv {

struct Shadows {
  int left = 0, top = 0, right = 0, bottom = 0;
};

enum class Backdrop : uint8_t {
  kBlur,   // behind its body
  kPlain,  // the page as it is
  kVeil    // the whole screen under a colour
};
enum class Entrance : uint8_t { kAtOnce, kFromBar /* 1024 x 512 at most */, kFromCorner };

// How the page is shown when the pop-up has gone. A pop-up below a secondary one is drawn and shown anew.
enum class PageAgain : uint8_t {
  kAsItStands,      // code 0
  kWithNeighbours,  // code SHOWNEXTANDPROCPAGE
  kAsItNeeds,       // the one or the other, by the page
  kRedrawn,         // Draw, then code 0
  kNot
};

// A pop-up that the guest must finish, mostly because he is paying or has paid, names what doesn't close it.
enum Intruder : uint8_t {
  kTapOutside = 1,
  kMessage = 2,        // a message box in its place
  kOtherPage = 4,      // confession and survey, which wait a minute for what is only to be read
  kAttractScreen = 8,  // after a minute without touches
  kOtherKey = 16,      // of the bars, or a gesture, for another window
  kAnything = 31
};
template <uint8_t intruders>
uint8_t AtAnyStage(const WindowRecord&) {
  return intruders;
}

struct PopUpFrame {
  KRRect place;
  Shadows shadows = {};
  Backdrop backdrop = Backdrop::kBlur;
  uint32_t veil = 0xCC000000;
  Entrance entrance = Entrance::kAtOnce;
  PageAgain pageAgain = PageAgain::kAsItStands;
  // A file that is fetched for this opening. Without one a record that has no background yet parses the file
  // that the registry keeps for it. Either goes when the pop-up closes.
  const char* skin = nullptr;
  const char* badSkin = "Right Menu parse FAILED ......";             // for the log
  uint8_t (*staysAgainst)(const WindowRecord& menu) = AtAnyStage<0>;  // at its present stage
  void (*closed)() = nullptr;  // the very last step: may open another pop-up or page
};

// Empty slots get the usual handlers: buttons are pressed and released, Draw paints the skin's buttons, Show
// is ShowFramed. `own.Destroy` only lets go of what is the pop-up's own, while its records are still there.
// False: its skin can't be had; it opens all the same, unless its Create closes it.
bool SetUpPopUp(WindowRecord& menu, const PopUpFrame& look, const WindowSlots& own = {});

HDC BeginPopUp(WindowRecord& menu);  // its content: cleared, with the live buttons; places are the screen's
void PaintGreyFrame(WindowRecord& menu);  // in place of its background: black, with a grey line around
void ShowFramed(WindowRecord& menu, Hotspot* button, int32_t code);
void RefreshPopUp(WindowRecord& menu);  // Draw and Show, if it is open
void ClosePopUp(WindowRecord& menu);    // if it is open, wherever it lies
inline bool IsOpenPopUp(const WindowRecord& menu) {
  return &menu == gpCurTopMenu || &menu == gpCurSecondaryTopMenu;
}

// What the frame keeps while the pop-up is open.
struct OpenFrame {
  PopUpFrame look;  // `pageAgain`, `staysAgainst` and `closed` may still be changed
  void (*destroy)(WindowRecord&) = nullptr;
  int64_t since = MonotonicMs();  // it says what it says
  bool ownsSkin = false, wasShown = false;
  MemoryDC cover;  // blur or veil, as large as the screen
  KRRect covered{};
};

}  // namespace ktv
