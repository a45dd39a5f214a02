// What the bars around the page have in common: their skin, and how they come onto the screen.
#pragma once

#include "device/box.h"
#include "ui/window/window.h"
#include "widget/window_ids.h"

namespace ktv {

// Reads the bar's buttons from the venue's template, or else from the skin. False: there is neither. A
// template that has no folder gives a bar without buttons.
bool LoadPanelSkin(const char* file, WindowRecord& panel);

// The bars' buttons are drawn into ghScrWithOutBGMemDC; what the guest sees is that over the background.
void ComposePanel(HDC to, const WindowRecord& panel, const KRRect& area);
void DrawButtonFrame(const WindowRecord& panel, const Hotspot& button, int frame);
// Into the piece of the page's 3-D frame that shows this part of the bars.
void UpdatePiece(int slot, const KRRect& area);

// The page's next frame shows the bars too. Not while the draw thread moves something: its own frames do
// that.
void ShowPageAgain();

void RefreshPanel(WindowRecord& panel);  // Draw and Show
// A bar is drawn anew with each song and each notice: the button under the finger stays pressed meanwhile.
bool IsUnderFinger(const WindowRecord& panel, const Hotspot& button);

// A pen-down on a bar: what moves on the page stops first.
void StopPageForPanel(WindowRecord& panel);

inline bool IsStarSlapGame(const WindowRecord* view) { return TopOf(view) == kStarSlapInPlayPage; }

// The bars stay as they are below these when another song begins.
inline bool HidesSongChange() {
  return ModuleOf(gpCurTopMenu) == kBillSharePopUp || ModuleOf(gpCurClientView) == kStarSlapPage;
}

// The confession page lets its stars wander; they stand still while the pen is down on a bar.
extern SharedInt nDownToStop;
extern SharedInt giUpdateConfessStarlistThreadExit;   // 1: the stars wander
extern HDC ghScrMemBackgroundDCForConfessForStarPic;  // with the stars
bool IsConfessionPage();
inline bool ShowsConfessionStars() { return IsConfessionPage() && giUpdateConfessStarlistThreadExit; }

// Nothing may break a confession that plays. With `ask` the guest is told.
bool InThisViewsDoNothingBreakNow(int ask);

}  // namespace ktv
