// Plays a gift: its banner with the guest's words or picture, and its frames, each at a place of its own. The
// banner of a login effect travels with the frames.

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "device/clock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/engine/preview.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/phones/gifts.h"

namespace ktv {

namespace {

// The bounds for login effects, applied before the place is converted to the plane's coordinates.
constexpr KMRect kScreen = {0, 0, 1920, 1080};

// A missing picture counts as 0 x 0, which lets callers take sizes without asking first.
KMRect SizeOf(const SharedPicture& picture) { return picture ? WholeOf(picture.get()) : KMRect{}; }

void Clear(HDC hdc) {
  const KMRect all = WholeOf(hdc);
  OsdClearBox(hdc, 0, 0, all.w, all.h);
}

// A gift's pictures are shared, so words and avatars are drawn on a copy and the original stays as
// it was loaded.
MemoryDC CopyOf(const SharedPicture& picture) {
  const KMRect size = SizeOf(picture);
  MemoryDC copy = NewOsdPicture(size.w, size.h);
  if (copy) LayPicture(copy.get(), 0, 0, picture.get());
  return copy;
}

// The sender's picture in its shape; null: it can't be had.
MemoryDC Avatar(const GiftRecord& gift) {
  const MemoryDC picture = gift.header.empty() ? nullptr : LoadOsdPicture(gift.header);
  if (!picture)
    KRDebugFunction("osd/osd", __LINE__, "ERROR[Header]: KRImageLoadSync == NULL || mBitmap == NULL");
  return InShapeOf(picture.get(), gift.shadow.get());
}

// ---- Banners

void DrawGiftText(HDC banner, const GiftRecord& gift) {
  const int width = WholeOf(banner).w, height = WholeOf(banner).h;
  // A text gift may come without a font; its banner then stays without words.
  if (gift.fontSize <= 0) return;
  const OsdTextStyle style = {.size = gift.fontSize, .colour = gift.colour, .outlined = true};
  std::vector<std::string> lines;
  // One line fewer than would fit, but at least one: a banner of 200 with a font of 40 takes 4.
  const int most = std::max(height / gift.fontSize - 1, 1);
  for (std::string_view rest = gift.text; !rest.empty() && int(lines.size()) < most;) {
    const std::string_view line = FitOsdWords(rest, style, width).text;
    // Nothing fitted, so the rest would never get shorter and the loop would not end.
    if (line.empty()) break;
    // The last line that is allowed gets the whole rest, shortened to the width; the others break
    // where the words fit.
    lines.push_back(int(lines.size()) + 1 == most ? ShortenOsdText(rest, style, width) : std::string(line));
    rest.remove_prefix(line.size());
  }
  // Centres the block: two lines of 40 on a banner of 200 start at 60.
  int y = (height - int(lines.size()) * gift.fontSize) / 2;
  for (const std::string& line : lines) {
    DrawOsdText(banner, std::max((width - OsdTextWidth(line, style)) / 2, 0), std::max(y, 0), line, style);
    y += gift.fontSize;
  }
}

void DrawSender(HDC banner, const GiftRecord& gift) {
  constexpr int kMargin = 5;
  // The description's places count from the screen's corner, the drawing's from the banner's. A
  // head at 300 on a banner at 240 lands at 60; what would lie left of or above the banner moves
  // to its edge.
  auto onBanner = [&](const Spot& place) {
    return Spot{std::max(place.x - gift.bannerAt.x, 0), std::max(place.y - gift.bannerAt.y, 0)};
  };
  const int width = WholeOf(banner).w;
  const Spot head = onBanner(gift.headAt), nick = onBanner(gift.nickAt);
  Spot level = onBanner(gift.levelAt);
  LayPicture(banner, head.x, head.y, Avatar(gift).get());
  LayPicture(banner, level.x, level.y, gift.level.get());
  // The grade's text starts where the level's picture ends, or at the level's own place if there
  // is no picture.
  level.x += SizeOf(gift.level).w;
  if (gift.fontSize <= 0) return;
  const OsdTextStyle style = {.size = gift.fontSize, .colour = gift.colour, .plain = true};
  // The name is centred within nickWidth, which is cut down to the room left on the banner. The
  // lift raises it by a quarter of the font size, 10 for a font of 40, but not beyond the banner's
  // top.
  const int nickWidth = std::min(gift.nickWidth, width - kMargin - nick.x),
            lift = std::min(gift.fontSize / 4, nick.y);
  const std::string name = ShortenOsdText(gift.nick, style, nickWidth);
  DrawOsdText(banner, nick.x + std::max((nickWidth - OsdTextWidth(name, style)) / 2, 0), nick.y - lift, name,
              style);
  DrawOsdText(banner, level.x, std::max(level.y - lift, 0),
              FitOsdText(gift.grade, style, width - kMargin - level.x), style);
}

// Set up, not shown yet.
void PrepareBanner(const GiftRecord& gift) {
  // The banner is finished in memory before the node is replaced. Animation switches the node on
  // with the frames and releases it at the end.
  const MemoryDC banner = CopyOf(gift.banner);
  if (!banner) return;
  gift.type == kTextGift ? DrawGiftText(banner.get(), gift) : DrawSender(banner.get(), gift);
  const KMRect size = WholeOf(banner.get());
  KROsd_ReleaseOsdNode(OSDNODE_GIFT2);
  KROsd_InitOsdNode(OSDNODE_GIFT2, gift.bannerAt.x, gift.bannerAt.y, size.w, size.h, 1);
  if (OsdDrawing drawing(OSDNODE_GIFT2); drawing) LayPicture(drawing.Context(), 0, 0, banner.get());
}

// ---- Frames

// The sender of a login effect, for over its banner and frame; null: it has no banner.
MemoryDC LoginSender(const GiftRecord& gift) {
  // As large as the banner, so that Draw can lay both at 0, 0 and they match.
  const KMRect size = SizeOf(gift.banner);
  MemoryDC sender = NewOsdPicture(size.w, size.h);
  if (!sender) return sender;
  LayPicture(sender.get(), gift.headAt.x, gift.headAt.y, Avatar(gift).get());
  if (gift.fontSize <= 0) return sender;
  // The outline's top byte is forced to FF, because a colour written with six digits leaves it
  // zero.
  const OsdTextStyle style = {
      .size = gift.fontSize, .colour = gift.colour, .outlined = true, .outline = gift.outline | 0xFF000000};
  const std::string name = ShortenOsdText(gift.nick, style, size.w);
  DrawOsdText(sender.get(), std::max((size.w - OsdTextWidth(name, style)) / 2, 0),
              std::max(gift.nickAt.y - 2 * gift.fontSize / 13, 0), name, style);
  return sender;
}

// Holds the gift's two nodes for as long as it plays: the constructor sets up the one for the
// frames, and the destructor releases both, however the playing ends. It keeps a reference to the
// gift, which must outlive it.
class Animation {
 public:
  explicit Animation(const GiftRecord& gift) : gift_(gift) {
    KMRect area = gift.type == kLoginEffect ? SizeOf(gift.banner) : KMRect{};
    // One node serves all frames, so it takes the greatest width and the greatest height: 300 x
    // 200 and 250 x 400 give 300 x 400. Without any picture no node is set up.
    for (const GiftFrame& frame : gift.frames) {
      area.w = std::max(area.w, SizeOf(frame.picture).w);
      area.h = std::max(area.h, SizeOf(frame.picture).h);
    }
    if (gift.type == kLoginEffect) sender_ = LoginSender(gift);
    KROsd_ReleaseOsdNode(OSDNODE_GIFT);
    if (area.w && area.h) KROsd_InitOsdNode(OSDNODE_GIFT, 0, 0, area.w, area.h, 1);
  }
  ~Animation() {
    KROsd_ReleaseOsdNode(OSDNODE_GIFT);
    KROsd_ReleaseOsdNode(OSDNODE_GIFT2);
  }

  // False: it has left the screen. A login effect may come from outside.
  bool Show(const GiftFrame& frame) {
    // A login effect moves as one picture of the banner's size, so the frame's own size doesn't
    // count there.
    const KMRect size = sender_ ? WholeOf(sender_.get()) : SizeOf(frame.picture);
    KMRect place = {frame.at.x, frame.at.y, size.w, size.h}, part = {0, 0, size.w, size.h};
    // Only login effects are cut to the screen here. Other gifts end below as soon as a frame
    // starts left of or above it.
    if (gift_.type == kLoginEffect) CutToBounds(place, part, kScreen);
    // Nothing to show in this frame, as when it names no picture. Returning true keeps its share
    // of the time and its banner's state.
    if (place.w <= 0 || place.h <= 0) {
      gOsdNode[OSDNODE_GIFT].shown = 0;
      ShowBanner(frame);
      return true;
    }
    KROsdShowChangeRect(&place);
    if (place.x < 0 || place.y < 0 || place.x > KROSDWIDTH || place.y > KROSDHEIGHT) return false;
    OsdNode& node = gOsdNode[OSDNODE_GIFT];
    if (OsdDrawing drawing(OSDNODE_GIFT); drawing) {
      // Frames differ in size, so the remains of a larger one would stay around a smaller one.
      Clear(drawing.Context());
      Draw(drawing.Context(), frame);
      node.destination = place;
      node.source = part;
    }
    node.shown = 1;
    ShowBanner(frame);
    return true;
  }

 private:
  void ShowBanner(const GiftFrame& frame) const {
    // A user gift shows its banner throughout, a text gift only in frames that ask for it. A login
    // effect has it in its frames already, so the second node stays off.
    gOsdNode[OSDNODE_GIFT2].shown = gift_.type == kUserGift || (gift_.type == kTextGift && frame.showsBanner);
  }

  void Draw(HDC to, const GiftFrame& frame) {
    if (!sender_) return LayPicture(to, 0, 0, frame.picture.get());
    // The order makes the layers: banner, frame, then the sender on top. In a login effect
    // bannerAt is the frame's place on the banner.
    LayPicture(to, 0, 0, gift_.banner.get());
    LayPicture(to, gift_.bannerAt.x, gift_.bannerAt.y, frame.picture.get());
    LayPicture(to, 0, 0, sender_.get());
  }

  const GiftRecord& gift_;
  MemoryDC sender_;  // of a login effect
};

}  // namespace

void ShowGiftNode(Worker& self, const GiftRecord& gift) {
  // The queue may have been cleared while the pack was loading.
  if (!gGiftIsWanted) return;
  if (gift.type != kLoginEffect) PrepareBanner(gift);
  if (gift.type == kLoginEffect && gift.banner && !gift.videoPath.empty())
    KRLoginVideo(gift.videoPath.c_str());
  if (!gGiftIsWanted) EndLoginVideo();  // the party has gone while it opened
  Animation animation(gift);
  // The gift's seconds are shared out evenly: 5 seconds for 20 frames give 250 ms each. There must
  // be a frame, which InitGiftNode ensures, or this would divide by zero.
  const int64_t period = int64_t{gift.seconds} * 1000 / int64_t(gift.frames.size());
  int64_t end = MonotonicMs();
  for (const GiftFrame& frame : gift.frames) {
    if (!gGiftIsWanted || !animation.Show(frame)) break;
    // Each end is counted from the start and not from the last drawing, so slow drawing doesn't
    // add up; a late frame waits 0 ms.
    end += period;
    if (!WaitWhile(self, gGiftIsWanted, int(std::max<int64_t>(end - MonotonicMs(), 0)))) break;
  }
}

}  // namespace ktv
