// The frame around the small video window on the TV. The video behind it stays in sight.

#include "ktv/player/tv_windows.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/osd.h"

namespace ktv {

namespace {

// Returns a picture of the whole plane, cleared but for one solid box around the window, or null
// when there is no room for it.
MemoryDC Frame() {
  constexpr uint32_t kEdge = 0xFFFFD200;
  constexpr int kEdgeWidth = 4;
  MemoryDC frame = NewOsdPicture(KROSDWIDTH, KROSDHEIGHT);
  if (!frame) return nullptr;
  const KMRect window = SmallTvWindow();
  FillRoundedBox(frame.get(), {0, 0, KROSDWIDTH, KROSDHEIGHT}, 0, 0);
  // The box reaches 4 pixels past the window on each side: a window at x 100 with width 300 gives
  // a box at 96 with width 308.
  FillRoundedBox(
      frame.get(),
      {window.x - kEdgeWidth, window.y - kEdgeWidth, window.w + 2 * kEdgeWidth, window.h + 2 * kEdgeWidth}, 0,
      kEdge);
  return frame;
}

}  // namespace

void KROsd_ShowSmallVideoStart(int mode) {
  constexpr int kWithText = 0;
  const KMRect window = SmallTvWindow();
  MemoryDC frame = Frame();
  if (!frame) return;
  // Opens the middle of the solid box, so that just its edge is left. It must come before the
  // text, which lies in the same place.
  FillRoundedBox(frame.get(), window, 0, 0);
  if (mode == kWithText)
    DrawCentredOsdText(frame.get(), window, "视频加载中...", {.size = ByPlane(32, 22), .outlined = true});
  KROsd_ShowPicture(OSDNODE_SMALLVIDEO, std::move(frame), 0, 0);
}

int KROsd_ShowSmallVideoEnd(int value) {
  if (gOsdNode[OSDNODE_SMALLVIDEO].dc) KROsd_ReleaseOsdNode(OSDNODE_SMALLVIDEO);
  return value;
}

}  // namespace ktv
