// What surrounds the list of a page: the background, and along the lower edge the way here, the keyboards'
// buttons, the page counter and the way back. They are drawn into ghScrWithOutBGMemDC and shown as pictures
// of the 3-D frame.
//
//   FrameLock frame;
//   BeginListFrame();
//   ...
//   PutEdge();
//   ShowListFrame();
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

void PutObject(int slot, float x, float y, float opacity = 1, float depth = 0);

void BeginListFrame(float opacity = 1, float depth = 0);
void PutEdge(float shift = 0, float opacity = 1, float depth = 0);
void ShowListFrame();

void UploadEdge();                       // all of it, as it is drawn
void UploadEdge(const KRRect& changed);  // what shows this place on the screen
void DrawEdgeButton(const WindowRecord& view, const Hotspot& button, int state);
void DrawPageCounter(int page, int pages);  // "2/7"; 0 pages: none

void ShowUnderPopUp(WindowRecord& page);  // the page has changed under an open pop-up, which stays

}  // namespace ktv
