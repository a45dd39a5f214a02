// The page on which guests put the climaxes of three to six songs together.
#pragma once

#include "ui/window/window.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kMedleyLandMenu = 58;

void ConnectMedley();  // once, at the start: the queue and the TV learn whose medley it is

void ViewChuanShaoCreate(WindowRecord& view);  // Initialize(10): the newest user joins the strip
void TopMenuChuanShaoLandCreate(WindowRecord& menu);

void InitChuanShaoUserList();   // the strip anew, of the room's users; the mascot in its centre
void ChuanShaoClearSongList();  // the songs that were chosen so far

}  // namespace ktv
