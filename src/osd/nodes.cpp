/*
 * Fills, replaces and empties the slots that the compositor lays over the video. The public ways
 * to show a picture work out its place and end in one private function, which swaps the picture
 * and sets the rest of the slot with its mutex held. A null picture releases the slot instead.
 * Slots own their pictures through a bare pointer, so each exchange hands the old one to a
 * MemoryDC that frees it.
 */
#include "osd/nodes.h"

#include <algorithm>

#include "device/tv_places.h"

namespace ktv {

OsdNode gOsdNode[OSDNODE_COUNT];

void OsdRect::operator=(const KMRect& rect) {
  x = rect.x;
  y = rect.y;
  width = rect.w;
  height = rect.h;
}

void KROsdShowChangeRect(KMRect* rect) {
  const bool tall = KROSDHEIGHT >= 720;
  // On a plane of 720 lines, y 1050 and height 90 become 710 and 60; the last step then moves y up
  // to 660.
  auto scaled = [&](int value) { return tall ? value * 2 / 3 : value * 3 / 8; };
  *rect = {scaled(rect->x), scaled(rect->y) + (tall ? 10 : 30), scaled(rect->w), scaled(rect->h)};
  rect->y = std::min(rect->y, KROSDHEIGHT - rect->h);
}

void KROsd_InitOsdNode(int slot, int x, int y, int width, int height, int inDesignUnits) {
  KMRect place = {x, y, width, height};
  if (inDesignUnits) KROsdShowChangeRect(&place);
  OsdNode& node = gOsdNode[slot];
  LockGuard held(node.mutex);
  node.shown = 0;
  // A picture that is already there is kept and only cleared. A new one has the size as given, not
  // scaled, so design units leave the shrinking to the compositor.
  if (!node.dc) node.dc = CreateCompatibleDCEx(nullptr, width, height);
  if (HDC dc = node.dc) OsdClearBox(dc, 0, 0, WidthOf(dc), HeightOf(dc));
  node.destination = place;
  node.source = KMRect{0, 0, width, height};
  node.video = KMRect{};
  node.opacity = 255;
  ++node.drawings;
}

static void ShowPicture(int slot, MemoryDC picture, const KMRect& place, const KMRect& video) {
  if (!picture) return KROsd_ReleaseOsdNode(slot);
  // Measured first, because the picture is given away below.
  const KMRect whole = {0, 0, WidthOf(picture), HeightOf(picture)};
  OsdNode& node = gOsdNode[slot];
  LockGuard held(node.mutex);
  MemoryDC before(node.dc.exchange(picture.release()));
  node.destination = place;
  node.source = whole;
  node.video = video;
  node.opacity = 255;
  node.shown = 1;
  ++node.drawings;
}

void KROsd_ReleaseOsdNode(int slot) {
  OsdNode& node = gOsdNode[slot];
  LockGuard held(node.mutex);
  node.shown = 0;
  MemoryDC(node.dc.exchange(nullptr));
}

void KROsd_ShowPicture(int slot, MemoryDC picture, int x, int y) {
  if (!picture) return KROsd_ReleaseOsdNode(slot);
  const KMRect place = {x, y, WidthOf(picture), HeightOf(picture)};
  KROsd_ShowPicture(slot, std::move(picture), place);
}

void KROsd_ShowWholePicture(int slot, MemoryDC picture, int x, int y) {
  if (!picture) return KROsd_ReleaseOsdNode(slot);
  // The left edge wins: a picture wider than the plane starts at 0.
  x = std::max(std::min(x, KROSDWIDTH - WidthOf(picture)), 0);
  y = std::max(std::min(y, KROSDHEIGHT - HeightOf(picture)), 0);
  KROsd_ShowPicture(slot, std::move(picture), x, y);
}

void KROsd_ShowPicture(int slot, MemoryDC picture, const KMRect& place) {
  ShowPicture(slot, std::move(picture), place, {});
}

void KROsd_ShowPictureAroundVideo(int slot, MemoryDC picture, int x, int y, const KMRect& video) {
  if (!picture) return KROsd_ReleaseOsdNode(slot);
  // The video's place counts from the picture's corner here, and is moved to the plane's for the
  // slot.
  OsdClearBox(picture.get(), video.x, video.y, video.x + video.w, video.y + video.h);
  const KMRect place = {x, y, WidthOf(picture), HeightOf(picture)};
  ShowPicture(slot, std::move(picture), place, {x + video.x, y + video.y, video.w, video.h});
}

}  // namespace ktv
