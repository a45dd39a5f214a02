// What moves when a page opens or goes, when a button is pressed, and how the screen blurs behind a pop-up.
#pragma once

#include <cstdint>

#include "ui/window/motion/page_slides.h"
#include "ui/window/window.h"

namespace ktv {

// ---- Pages. A page passes its own functions: one frame of its 3-D objects moved by `offset` pixels, faded,
// and `depth` away from the viewer, as GFX3D_Object_Move takes it; and the page at rest.

using ViewEffectFunc = void (*)(float offset, float opacity, float depth);
using ViewDefaultShowFunc = void (*)();

// As gnEffectState says: 0 the page glides in from the right, 5 it fades into the depth, else it stands
// there.
void ClientViewInitEffects(ViewEffectFunc effect, ViewDefaultShowFunc defaultShow);

// ---- Pop-ups

// The screen below the open pop-up's body, blurred and with its corners cut, in ghBlurDC.
void TopmenuBlur();

// Cuts the corners of an area: large ones of 12 pixels, else of 4.
void PhoneAppendMediaQRCircle(HDC hdc, int x, int y, int width, int height, int large);
void CutByMask(HDC picture, int left, int top, HDC mask);  // one corner: as much is left as the mask has

// ---- Buttons

void KRShowButtonDown(const WindowRecord& window, const Hotspot& button, int frame);  // shrinks
void KRShowButtonUp(const WindowRecord& window, const Hotspot& button, int frame);    // springs back
void ShowButtonSized(const WindowRecord& window, const Hotspot& button, int frame, int percent);
// Buttons that are only a word: from x1 to x2 in the current page, a row further down by dy.
void KRShowWordDown(int x1, int y, int x2, int dy);
void KRShowWordUp(int x1, int y, int x2, int dy);
void KRShowWordDown_NewDrink(int left, int top, int right, int bottom);
void KRShowWordUp_NewDrink(int left, int top, int right, int bottom);

// ---- Flat pages: as page slides (ui/window/motion/page_slides.h)

// The second page out of the first one's middle, or the other way round.
void KM_ZoomIn(const TwoPages& pages);
void KM_ZoomOut(const TwoPages& pages);
void KM_SongViewShow(HDC work, HDC page, int x, int y, int w, int h,
                     int ignored);  // its rows come in one by one

}  // namespace ktv
