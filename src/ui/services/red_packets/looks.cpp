/*
 * Loads the skin's pictures once and hands them out by BoardPicture, and draws heads and shortened
 * names for both the cards and the rows. Before LoadRedpacketImg has run, PictureOf answers null
 * for all of them.
 */
#include "ui/services/red_packets/looks.h"

#include <array>

#include "device/log.h"
#include "ui/lists/picture_store.h"
#include "ui/services/red_packets/red_packets.h"
#include "ui/window/skin_files.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// Stands in the order of BoardPicture, whose values are the indices. The assertion below compares
// just the counts, so two exchanged names would go unnoticed.
constexpr const char* kFiles[] = {
    "Redpacket_AdBg.png",         "Redpacket_SendBg.png",         "Redpacket_SendBg_Big.png",
    "Redpacket_CodeBg.png",       "Redpacket_RecvBg.png",         "Redpacket_RecvBg_Big.png",
    "Redpacket_HeadShadow.png",   "Redpacket_HeadShadow_Big.png", "Redpacket_OtherShadow.png",
    "Redpacket_PositionIcon.png", "Redpacket_RoomBg.png",         "Redpacket_RoomShadow.png",
    "Redpacket_ScrollBar.png",    "Redpacket_Triangle.png",       "Redpacket_SelectBg.png"};
static_assert(std::size(kFiles) == size_t(BoardPicture::kCount));

std::array<HDC, std::size(kFiles)> ghRedpacketDC;  // for the whole run

// In the largest size, so that a head is fetched once for all its places.
Picture HeadAt(std::string_view address) { return PictureAt(address, {78, 78}, {kRedPacketPage}).picture; }

}  // namespace

void LoadRedpacketImg() {
  for (size_t n = 0; n < ghRedpacketDC.size(); ++n) {
    // release() gives up the owner, so the context stays alive. A repeated call leaves loaded
    // pictures alone and tries the missing ones again.
    if (!ghRedpacketDC[n]) ghRedpacketDC[n] = FetchSkinPicture(kFiles[n]).release();
    if (!ghRedpacketDC[n]) DebugLog("ui/red_packets", __LINE__, "ERROR: PngPicLoad \"%s\" Error.", kFiles[n]);
  }
}

HDC PictureOf(BoardPicture picture) { return ghRedpacketDC[size_t(picture)]; }

// The result is dropped; asking with the same size and page as DrawHead is what matters.
void FetchHeadAhead(std::string_view address) { HeadAt(address); }

void DrawHead(HDC to, const KMRect& box, std::string_view address, BoardPicture mask) {
  if (const Picture head = HeadAt(address))
    DrawPicture(to, box, "", {}, {.mask = PictureOf(mask), .standIn = head.get()});
}

std::string FitName(Canvas& canvas, std::string_view name, const TextStyle& style, int width) {
  if (canvas.Width(name, style) <= width) return std::string(name);
  // The dots are measured first: with 130 pixels and dots of 12, the name is cut to 118.
  return std::string(canvas.Fit(name, style, width - canvas.Width("...", style))) + "...";
}

}  // namespace ktv
