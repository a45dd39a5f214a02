// A chosen song flies from its cell to the list of selected songs.
#pragma once

#include <atomic>
#include <cstdint>

#include "device/box.h"

namespace ktv {

// The cell is the area x, y, w, h of the image in `slot`, whose object is on the screen. They return when the
// song has arrived; the page below is painted by its IdlePro(0).
void PaoWuYunDong3DAppendSong(int slot, int x, int y, int w, int h,
                              int scrolled = 0);  // the page's offset, with which the tip below moves
void PaoWuYunDong3DAppendChuanShaoSong(int toX, int toY, int slot, int x, int y, int w, int h);
void PaoWuYunDong3DWithSurfaceWH(int slot, int x, int y, int w, int h, int surfaceWidth, int surfaceHeight);

// "Downloading" beside the cell of a song that comes from the cloud, for three seconds while
// gnDownLoadingMsgIsShow is set. It goes with the page when that scrolls.
extern std::atomic<float> gfDownLoadingMsg_X, gfDownLoadingMsg_Y;
extern std::atomic<uint32_t> gdwDownLoadingMsgTCount;
extern SharedInt gnDownLoadingOffsetX;
void DrawDownloadingTip(int scrolled);  // into the frame that is being drawn

}  // namespace ktv
