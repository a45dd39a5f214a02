// The strip on the screen: round heads, and the owner's name below them. Message thread.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

constexpr uint32_t kFirstHeadCommand = 0x11325000;  // + the entry's number

void OpenHeads();
void CloseHeads();
void DrawHeads(WindowRecord& view);  // as the strip stands now, and a button for each
void PutHeads();                     // into the frame that is being drawn, on any thread

// They return after their last frame.
void ChuanshaoUserHeadDown(WindowRecord& view, int entry);  // it shrinks under the pen
void ChuanShaoUserListMove(WindowRecord& view, int entry);  // it slides into the centre, and stays there

}  // namespace ktv
