// What the draw thread does with each draw message: motions of many frames, and redraws that worker threads
// ask for. Posted with KM_SendDrawNotifyMessage(nullptr, code, wParam, lParam).
//
// A module has its messages handled by putting its function into the row of the code in draw_proc.cpp.
// Handlers run with gDrawDCMutex held; frame loops end when nPauseDrawThread leaves 1.
#pragma once

#include <cstdint>

namespace ktv {

enum DrawCode : int32_t {  // flings: the direction of the drag, and the length of the last pen step
  DRAWMSG_SELECTMOVE = 4,
  DrawMSG_SELECTTRUEPAGE = 6,  // posted by nobody: follows a pass that ends with SELECTMOVE
  DRAWMSG_SELECTRESUME = 9,
  DRAWMSG_VIEWPAGEMOVE = 11,
  DRAWMSG_SONGMOVE = 12,
  DRAWMSG_TOPLIBMOVE = 13,
  DRAWMSG_SEARCHRESULTMOVE = 15,
  DRAWMSG_DISCOUNTMOVE = 17,
  DRAWMSG_VIPMOVE = 18,
  DRAWMSG_MyKSongMOVE = 19,
  DRAWMSG_MYSONGKLIB_DRAWANDSHOW = 20,
  DRAWMSG_MYSONGKLIB_DRAWANDSHOW2 = 21,
  DRAWMSG_MYSONGKLIB_DRAWANDSHOW3 = 22,
  DRAWMSG_ACTIVITYSONGMOVE = 23,
  DRAWMSG_LABELMOVE = 24,
  DRAWMSG_PREVIEWLYRICMOVE = 25,
  DRAWMSG_SCOREMOVE = 26,
  DRAWMSG_RANKINGMOVE = 32,
  DRAWMSG_GUESSILIKEMOVE = 43,
  DRAWMSG_REFLUSH = 44,
  DRAWMSG_THEYFLASHEDYOUMOVE = 45,
  DRAWMSG_LOCKSCREENSHOW = 46,  // x, y
  DRAWMSG_MOVMODTYPEMOVE = 47,
  DRAWMSG_CHANGESKINMOVE = 48,
  DRAWMSG_DEFAULTTUNE = 49,
  DRAWMSG_MOVIEFIRSTPAGEMOVE = 50,
  DRAWMSG_MOVIECOMMTYPELISTMOVE = 51,
  DRAWMSG_MOVIESPECTYPELISTMOVE = 52,
  DRAWMSG_NETSPORTLIVEMOVE = 53,
  DRAWMSG_CHUANSHAOMOVE = 54,
  DRAWMSG_PAPAPAAUTOMOVE = 55,
  DRAWMSG_PAPAPAGAMEOVER = 56,
  DRAWMSG_GAMEVIEWREDRAW = 57,  // id of the page that is meant
};

int WndDrawProc(void* hwnd, int code, intptr_t wParam, intptr_t lParam);
bool IsMotion(int code);  // of a window, which it ends with
// A motion runs or is about to. Workers' redraws, like the one at each song's start, last a moment: no touch
// is lost for them.
bool SomethingMoves();

}  // namespace ktv
