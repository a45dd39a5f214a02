// Cards over the whole TV between the parts of a medley: who made it, then the song of each part.

#include <algorithm>
#include <string>

#include "device/clock.h"
#include "device/event.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/queue/medley.h"
#include "ktv/records.h"
#include "ktv/song_events.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/phones/phone_cards.h"
#include "osd/phones/phone_overlays.h"
#include "osd/shared_pictures.h"

namespace ktv {

namespace {

constexpr int kShowMs = 2000;
constexpr int kDotPicture = 177, kDots = 6;
// Stands in for an empty name, and as an owner's name it keeps the head from being shaped.
constexpr char kMystery[] = "神秘歌手";

// The width is the room to which a text is shortened. There is no x, as these lines are centred on
// the card.
struct Line {
  int size, width, y;
};
// The size is the side of a square for the head and the text size for the others.
struct At {
  int x, y, size;
};

// How the cards are laid out, by the lines of the TV.
struct Layout {
  // The key by which a layout is found; 0 marks the one for a TV that neither of the others fits.
  int lines, width, height;
  const char *songBackground, *userBackground;
  Line song, singer;
  int dotsX, dotGap, dotsY;
  At head, title, owner;
  KMRect divider;
};
constexpr Layout kLayouts[] = {{1080,
                                1920,
                                1080,
                                "ChuanShaoTV1080.jpg",
                                "ChuanShaoUserInfoTV1080.jpg",  //
                                {61, 666, 436},
                                {39, 666, 580},
                                760,
                                30,
                                540,  //
                                {476, 335, 320},
                                {904, 383, 80},
                                {904, 527, 50},
                                {796, 494, 550, 2}},
                               {720,
                                1280,
                                720,
                                "ChuanShaoTV720.jpg",
                                "ChuanShaoUserInfoTV720.jpg",  //
                                {40, 450, 285},
                                {26, 450, 380},
                                570,
                                20,
                                350,  //
                                {317, 223, 214},
                                {603, 255, 54},
                                {603, 349, 34},
                                {531, 329, 400, 2}},
                               {0,
                                720,
                                480,
                                "ChuanShaoTV480.jpg",
                                "ChuanShaoUserInfoTV480.jpg",  //
                                {24, 250, 188},
                                {18, 250, 243},
                                320,
                                8,
                                225,  //
                                {178, 152, 138},
                                {351, 181, 30},
                                {351, 231, 25},
                                {316, 221, 250, 1}}};

const Layout& LayoutOfTv() {
  // Each value that can come out here has its row in the table, so the search below cannot reach
  // the end. A further value needs a further row, or the end would be dereferenced.
  const int lines = gHDMI == 1080 ? 1080 : IsTallPlane() ? 720 : 0;
  return *std::find_if(std::begin(kLayouts), std::end(kLayouts),
                       [=](const Layout& l) { return l.lines == lines; });
}

// Null when the skin has no such file or its bytes are no picture that can be decoded; the log
// then tells the name.
MemoryDC SkinPicture(const char* name) {
  char* bytes = nullptr;
  const int size = Tell(gOverlaySlots.skinFile, name, &bytes, 1);
  PicturePtr image(KRImageCreate());
  if (size > 0 && KRImageLoadPicFromBuff(image.get(), bytes, size)) return OsdPictureOf(*image);
  DebugLog("osd/osd", __LINE__, "GetSkinFileFromDB %s Error! \n", name);
  return nullptr;
}

// Null only when the card's own picture cannot be made, and both callers then give up.
MemoryDC Card(const Layout& layout, const char* background) {
  MemoryDC card = NewOsdPicture(layout.width, layout.height);
  if (card) LayPicture(card.get(), 0, 0, SkinPicture(background).get());
  return card;
}

void DrawLine(HDC card, const Line& line, const SongName& name) {
  const OsdTextStyle style = {.size = line.size, .plain = true};
  // Shortened before it is measured, so that what is really drawn gets centred: 600 wide on a card
  // of 1920, it starts at 660.
  const SongName fitting = ShortenOsdText(name, style, line.width);
  const int x = (WholeOf(card).w - OsdTextWidth(fitting, style)) / 2;
  DrawOsdText(card, std::max(x, 0), line.y, fitting, style);
}

}  // namespace

MemoryDC CreateChuanShaoTVPic() {
  const Layout& layout = LayoutOfTv();
  const MedleyPart part = CurrentMedleyPart();
  MemoryDC card = Card(layout, layout.songBackground);
  if (!card) return card;
  // Without the dots' picture the card is still made, only without them.
  if (const KRImage* image = gpPngPic[kDotPicture]) {
    const MemoryDC dot = OsdPictureOf(*image);
    // Dots are laid at half their picture's size. In the largest layout a picture 40 wide gives
    // dots of 20 at a step of 50: 760, 810 and so on to 1010.
    const int width = image->mWidth / 2, height = image->mHeight / 2;
    for (int n = 0; n < kDots; ++n)
      LayPicture(card.get(), {layout.dotsX + n * (width + layout.dotGap), layout.dotsY, width, height},
                 dot.get());
  }
  DrawLine(card.get(), layout.song, part.song);
  DrawLine(card.get(), layout.singer, {"歌手: " + SingerName(part.actor), Script::kChinese});
  return card;
}

MemoryDC CreateChuanShaoTVPicUserInfo() {
  const Layout& layout = LayoutOfTv();
  MedleyOwner owner;
  // If nobody has filled the slot, the owner stays as constructed, and an empty name is replaced
  // further down.
  if (gOverlaySlots.medleyOwner) gOverlaySlots.medleyOwner(owner);
  MemoryDC card = Card(layout, layout.userBackground);
  if (!card) return card;
  if (owner.head) {
    const bool isRound = owner.name != kMystery;
    // When the shape cannot be loaded or applied, the head is laid as it came.
    if (MemoryDC shaped =
            isRound ? InShapeOf(owner.head.get(), SkinPicture("ChuanShaoMengCeng.png").get()) : nullptr)
      owner.head = std::move(shaped);
    LayPicture(card.get(), {layout.head.x, layout.head.y, layout.head.size, layout.head.size},
               owner.head.get());
  }
  DrawOsdText(card.get(), layout.title.x, layout.title.y, "<<串烧神曲>>",
              {.size = layout.title.size, .plain = true});
  const OsdTextStyle style = {.size = layout.owner.size, .plain = true};
  const std::string name = "歌手: " + (owner.name.empty() ? kMystery : owner.name);
  // The name may run from its x to one text size before the card's right edge: 1920 - 904 - 50 =
  // 966 in the largest layout.
  DrawOsdText(card.get(), layout.owner.x, layout.owner.y,
              ShortenOsdText(name, style, WholeOf(card.get()).w - layout.owner.x - style.size), style);
  // If this small picture cannot be made, the card goes out without its dividing line.
  if (MemoryDC line = NewOsdPicture(layout.divider.w, layout.divider.h)) {
    FillRoundedBox(line.get(), WholeOf(line.get()), 0, 0x7FAAAAAA);
    LayPicture(card.get(), layout.divider, line.get());
  }
  return card;
}

void KRChuanShaoThread() {
  StartJob("medley cards", [](Worker& self) {
    int64_t end = 0;  // 0: no card is up
    // A null card releases the slot, yet the flag and the time are set as for any other. The flag
    // follows the picture, so whoever sees 1 finds the slot already handled. A card that comes
    // while another is up replaces it and starts the time anew.
    auto show = [&](MemoryDC card) {
      KROsd_ShowPicture(OSDNODE_CHUANSHAO, std::move(card), {0, 0, KROSDWIDTH, KROSDHEIGHT});
      iChuanShaoOSDisReady = 1;
      end = MonotonicMs() + kShowMs;
    };
    while (!self.Stopping()) {
      // Only this wait sleeps, and its 100 ms set the pace of the loop: the other event and the
      // end of a card may be noticed that much late. If both events are set, the song's card
      // replaces the owner's at once.
      if (WaitForSingleObject(gChuanShaoThreadEvent1, 100) == 0) show(CreateChuanShaoTVPicUserInfo());
      if (WaitForSingleObject(gChuanShaoThreadEvent, 0) == 0) show(CreateChuanShaoTVPic());
      // With no card up there is nothing to take down, so the slot is not released again on each
      // pass.
      if (!end || MonotonicMs() < end) continue;
      KROsd_ReleaseOsdNode(OSDNODE_CHUANSHAO);
      // Sets both to 0: the flag tells others that the card is gone, and the end stops the check
      // above until the next card.
      end = iChuanShaoOSDisReady = 0;
    }
    // The thread may be stopped while a card is up; the flag must not stay at 1 after it.
    iChuanShaoOSDisReady = 0;
  });
}

}  // namespace ktv
