// The names of a confession over its two videos, each in the place that the video leaves for it.

#include <algorithm>
#include <string>
#include <string_view>

#include "device/log.h"
#include "ktv/confession.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/phones/phone_overlays.h"

namespace ktv {

namespace {

// By the lines of the TV; the name stands in the middle of the place's width.
struct NamePlace {
  int size;
  int left, width, top;
};
struct Name {
  const char (ConfessRecord::*name)[128];
  int playType;
  uint32_t colour;
  NamePlace places[3];  // 1,080, 480 and 720 lines
};
// The addressee has two entries, because it stands alone in the first video and beside the other
// name in the second.
constexpr Name kNames[] = {{&ConfessRecord::addressee,
                            SONGPLAY_CONFESS,
                            0xFBF6EA,
                            {{35, 982, 434, 416}, {48, 90, 200, 210}, {84, 180, 340, 300}}},
                           {&ConfessRecord::name,
                            SONGPLAY_CONFESS2,
                            0xFFAF6F,
                            {{94, 462, 434, 489}, {35, 173, 160, 221}, {63, 308, 290, 325}}},
                           {&ConfessRecord::addressee,
                            SONGPLAY_CONFESS2,
                            0xFF577B,
                            {{94, 982, 434, 489}, {35, 373, 160, 221}, {63, 667, 290, 325}}}};

// place is an index into Name::places, so both must keep the same order: 1,080, 480, then 720
// lines.
struct Screen {
  int place, width, height;
};
Screen ScreenOfTv() {
  if (gHDMI == 1080) return {0, 1920, 1080};
  return IsTallPlane() ? Screen{2, 1280, 720} : Screen{1, 720, 480};
}

}  // namespace

void KRInitConfessOSDNode() {
  const Screen screen = ScreenOfTv();
  KROsd_InitOsdNode(OSDNODE_CONFESS, 0, 0, screen.width, screen.height, 0);
  // Places and sizes count in the TV's lines, while the destination covers the whole OSD plane,
  // whatever its own size.
  gOsdNode[OSDNODE_CONFESS].destination = KMRect{0, 0, KROSDWIDTH, KROSDHEIGHT};
}

void KRClearConfessOSDNode() {
  if (OsdDrawing drawing(OSDNODE_CONFESS); drawing) {
    const KMRect all = WholeOf(drawing.Context());
    OsdClearBox(drawing.Context(), 0, 0, all.w, all.h);
  }
}

void KRUpDateConfessOSDNode() {
  const auto confession = ConfessingData();
  if (!confession) return;
  const Screen screen = ScreenOfTv();
  const MemoryDC names = NewOsdPicture(screen.width, screen.height);
  for (const Name& name : kNames) {
    if (!NowPlays(name.playType) || !names) continue;
    const NamePlace& place = name.places[screen.place];
    // Points into the record, so confession has to stay alive until the loop is done.
    const std::string_view whole = (*confession).*name.name;
    OsdTextStyle style = {.size = place.size, .colour = name.colour, .plain = true};
    // A long name is written smaller, down to half the size.
    if (const int width = OsdTextWidth(whole, style); width > place.width)
      style.size = std::max(place.size * place.width / width, place.size / 2);
    // Even at half size a name may be too wide. In a place of 434 at size 94, a name 600 wide gets
    // 94 * 434 / 600 = 67; one 1,000 wide would need 40, stays at 47 and is cut here.
    const std::string text = ShortenOsdText(whole, style, place.width);
    // Measured again, since size and text may have changed. Smaller letters move down by half of
    // what they lost: from 94 to 67 that is 13 lines.
    DrawOsdText(names.get(), place.left + (place.width - OsdTextWidth(text, style)) / 2,
                place.top + (place.size - style.size) / 2, text, style);
  }
  OsdDrawing drawing(OSDNODE_CONFESS);
  if (!drawing) return KRDebugFunction("osd/osd", __LINE__, "confess KRInitConfessOSDNode error !!");
  // Laid by its alpha over what the node holds: names drawn before stay until
  // KRClearConfessOSDNode.
  LayPicture(drawing.Context(), 0, 0, names.get());
}

void KRDeleteConfessOSDNode() {
  ClearOSDScreen();
  KROsd_ReleaseOsdNode(OSDNODE_CONFESS);
}

}  // namespace ktv
