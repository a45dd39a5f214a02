// Bullet comments run from right to left in four lanes over the video. Each is drawn once, when it comes;
// then only its picture moves.

#include "osd/phones/barrage.h"

#include <algorithm>
#include <array>
#include <list>
#include <random>
#include <utility>

#include "device/clock.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/worker.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/phones/phone_texts.h"

namespace ktv {

namespace {

constexpr int kLanes = 4;
constexpr int kGap = 20;

// With 720 lines for a screen of 1,920 x 1,080, else for the plane itself.
int BarrageWidth() { return ByPlane(1920, 720); }
int BarrageHeight() { return ByPlane(94, 40); }
int BarrageStartY() { return ByPlane(200, 90); }
// A speed of 2 with frames of 8 ms is 250 pixels a second, so 1920 pixels take about 7.7 seconds.
int FrameMs() { return ByPlane(8, 4); }  // speeds count pixels of so long
// Brings measures made for a width of 1920 to one of 720, as 1920 * 3 / 8 = 720. The division
// drops fractions: 55 becomes 20.
int Scaled(int value) { return IsTallPlane() ? value : value * 3 / 8; }

using Lane = std::list<BarrageComment>;
// Guards gBarrageTable. DrawLanes and Move expect their caller to hold it, while TakePlace,
// BarrageCount and ClearBarrage take it themselves. In each lane the front is the oldest comment
// and the back the newest.
CriticalSection gBarrageMutex = PTHREAD_MUTEX_INITIALIZER;
std::array<Lane, kLanes> gBarrageTable;

// ---- What a comment looks like

BarrageComment PlainComment(const StyledWords& words) {
  constexpr int kSmallest = 20, kLargest = 55;
  // Sizes under 20 become 20 and sizes over 55 become 56, before Scaled adapts them to the plane.
  const int size = words.size < kSmallest ? kSmallest : words.size > kLargest ? kLargest + 1 : words.size;
  const OsdTextStyle style = {.size = Scaled(size), .colour = words.colour};
  BarrageComment comment;
  // Capped at the picture's width, because DrawLanes copies this many pixels out of the picture.
  comment.width = std::min(OsdTextWidth(words.words, style), BarrageWidth());
  comment.picture = NewOsdPicture(BarrageWidth(), BarrageHeight());
  if (comment.picture) DrawOsdText(comment.picture.get(), 0, 0, words.words, style);
  // A comment without text still takes its place in a lane and travels, but DrawLanes skips it.
  comment.isSeen = comment.width > 0;
  return comment;
}

KMRect PlaceOf(const BarrageResource::Piece& piece, int x, int y) {
  const KMRect size = piece.picture ? WholeOf(piece.picture.get()) : KMRect{};
  return {x, y, Scaled(size.w), Scaled(size.h)};
}

// Composed at the style's own size; DecoratedComment scales the result when it lays it into the
// head's rectangle.
MemoryDC Head(const BarrageResource& style, const std::string& sender) {
  const KMRect size = WholeOf(style.bottom.picture.get());
  MemoryDC head = NewOsdPicture(size.w, size.h);
  if (!head) return head;
  LayPicture(head.get(), 0, 0, style.bottom.picture.get());
  const MemoryDC picture = LoadOsdPicture(sender);
  LayPicture(head.get(), style.shadow.at.x, style.shadow.at.y,
             InShapeOf(picture.get(), style.shadow.picture.get()).get());
  return head;
}

BarrageComment DecoratedComment(const BarrageResource& style, std::string words, const std::string& sender) {
  // The small plane gets 3 pixels more than the plain scale gives: a size of 40 becomes 18, not
  // 15.
  const int size = IsTallPlane() ? style.fontSize : int(style.fontSize * 3 / 8.0 + 3);
  const OsdTextStyle font = {.size = size, .plain = true};
  const KMRect head = PlaceOf(style.bottom, 0, 0),
               bubble = PlaceOf(style.textHead, Scaled(style.textHead.at.x), Scaled(style.textHead.at.y));
  // The text may reach from its starting point to the summed widths of head and bubble. Shortening
  // comes first, since the tail's place and the comment's width follow from the text that is left.
  words = ShortenOsdText(words, font, bubble.w + head.w - Scaled(style.textX));
  const int textWidth = OsdTextWidth(words, font), tailX = Scaled(style.textX) + textWidth;
  const KMRect tail = PlaceOf(style.tail, tailX, bubble.y);
  BarrageComment comment;
  comment.isSeen = textWidth > 0;
  comment.width = std::min(tailX + tail.w, BarrageWidth());
  comment.picture = NewOsdPicture(BarrageWidth(), BarrageHeight());
  if (!comment.picture) return comment;
  HDC to = comment.picture.get();
  LayPicture(to, head, Head(style, sender).get());
  // The bubble's beginning is as long as the longest text: it ends where the tail begins.
  const KMRect room = {bubble.x, bubble.y, std::min(bubble.w, tailX - bubble.x), bubble.h};
  if (style.textHead.picture && room.w > 0) {
    // Takes the same share of the source as of the destination, so the bubble is cut off and not
    // squeezed. With a picture 800 wide, a bubble of 300 and room for 150, the first 400 source
    // pixels are used.
    const KMRect whole = WholeOf(style.textHead.picture.get());
    LayPicture(to, room, style.textHead.picture.get(), {0, 0, whole.w * room.w / bubble.w, whole.h});
  }
  LayPicture(to, tail, style.tail.picture.get());
  // A style without a bubble beginning is centred by its tail. With a head of 90, a bubble of 60
  // and a font of 30 the text starts at 15 + 15 = 30.
  const int bubbleHeight = bubble.h ? bubble.h : tail.h;
  DrawOsdText(to, Scaled(style.textX), std::max((head.h - bubbleHeight) / 2 + (bubbleHeight - size) / 2, 0),
              words, font);
  return comment;
}

// ---- Their lanes

bool TakePlace(BarrageComment& comment) {
  // True tells the caller to stop trying: the comment has a lane, or is dropped because nothing
  // runs. It is moved from only on success, so after false the caller can offer the same object
  // again.
  LockGuard held(gBarrageMutex);
  if (!gCaiCaiIsRuning) return true;  // nobody waits for it any more
  for (Lane& lane : gBarrageTable) {
    if (!lane.empty() && !MayFollow(lane.back(), comment.speed)) continue;
    lane.push_back(std::move(comment));
    return true;
  }
  return false;
}

// Redraws all lanes from the finished pictures. A comment's left edge is at width - travelled: it
// starts just beyond the right border and moves left.
void DrawLanes(HDC to) {
  const int width = BarrageWidth(), height = BarrageHeight();
  OsdClearBox(to, 0, 0, width, kLanes * height);
  for (int n = 0; n < kLanes; ++n) {
    for (const BarrageComment& comment : gBarrageTable[n]) {
      if (comment.isSeen)
        LayPicture(to, {width - int(comment.travelled), n * height, comment.width, height},
                   comment.picture.get(), {0, 0, comment.width, height});
    }
  }
}

// A comment is gone when its whole width has passed the left border: one of 300 on a plane of 1920
// after more than 2220 pixels. Looking at the front alone is enough, since MayFollow lets no
// comment overtake the one before it.
void Move(double frames) {
  for (Lane& lane : gBarrageTable) {
    for (BarrageComment& comment : lane) comment.travelled += comment.speed * frames;
    while (!lane.empty() && lane.front().travelled > lane.front().width + BarrageWidth()) lane.pop_front();
  }
}

// The node exists only while there are comments; when the last has left, or the worker has to
// stop, it is released.
void RunLanes(Worker& self) {
  KROsd_InitOsdNode(OSDNODE_BARRAGE, 0, BarrageStartY(), BarrageWidth(), kLanes * BarrageHeight(),
                    IsTallPlane());
  for (int64_t last = MonotonicMs(); BarrageCount() > 0 && KROsd_WaitForPass(self);) {
    const int64_t now = MonotonicMs();
    // Held while moving and drawing, so that no comment is added or cleared halfway. BarrageCount
    // in the loop's condition takes the same lock, which is free again by then.
    LockGuard held(gBarrageMutex);
    // The step follows the time that really passed, so a late pass moves the comments farther
    // instead of slowing them down.
    Move(double(now - std::exchange(last, now)) / FrameMs());
    if (OsdDrawing drawing(OSDNODE_BARRAGE); drawing) DrawLanes(drawing.Context());
    gOsdNode[OSDNODE_BARRAGE].shown = 1;
  }
  KROsd_ReleaseOsdNode(OSDNODE_BARRAGE);
}

}  // namespace

// The last comment must have entered fully, plus the gap, and must be gone before the new one
// reaches the left border. Take a width of 300, 400 travelled, speed 2 and a plane of 1920: it
// leaves in 1820 / 2 = 910 frames. A follower at speed 2 needs 960 and may start; at speed 3 it
// needs 640 and may not. Both speeds must be above zero.
bool MayFollow(const BarrageComment& last, double speed) {
  if (last.travelled <= last.width + kGap) return false;
  const double leavesIn = (last.width + BarrageWidth() - last.travelled) / last.speed;
  return leavesIn < BarrageWidth() / speed;
}

int BarrageCount() {
  LockGuard held(gBarrageMutex);
  size_t count = 0;
  for (const Lane& lane : gBarrageTable) count += lane.size();
  return int(count);
}

// RunLanes finds a count of zero at its next check and releases the node.
void ClearBarrage() {
  LockGuard held(gBarrageMutex);
  for (Lane& lane : gBarrageTable) lane.clear();
}

void KRBarrageFillMsg(Worker& self, const CommentText& text) {
  constexpr size_t kMostColumns = 60;
  static std::minstd_rand dice(std::random_device{}());
  // Only the first item of the message becomes a comment; without a readable one the message is
  // logged and dropped.
  const PhoneItems items = KROsdAnalysisStrMsg(text.words);
  auto words = items.items.empty() ? std::nullopt : ReadStyledWords(items.items[0]);
  if (!words) return KRDebugFunction("osd/osd", __LINE__, "KROSDisplayBarrageMsg KROsdAnalysisStrMsg error");
  // The dots are added only when something was cut off, so a shortened text can reach 62 columns.
  if (std::string shown = CutToColumns(words->words, kMostColumns); shown.size() < words->words.size())
    words->words = shown + "..";
  BarrageResource style;
  BarrageComment comment = KROsdAnalysisPicAndPos(text.bar, style)
                               ? DecoratedComment(style, words->words, text.picture)
                               : PlainComment(*words);
  const int step = int(dice() % 3);
  // Gives 1, 2 or 3 pixels a frame on a tall plane and 0.2, 0.3 or 0.4 on the other.
  comment.speed = IsTallPlane() ? step + 1 : step / 10.0 + 0.2;
  // Tries again every 200 ms until a lane has room or the worker has to stop. This holds up the
  // calling thread, so later comments wait behind this one.
  while (!TakePlace(comment) && self.Wait(200)) {
  }
}

// Looks for comments five times a second and stays in RunLanes as long as there are some. Clearing
// at the end keeps old comments from turning up when the job is started again.
void KRBarrageThread() {
  StartJob("bullet comments", [](Worker& self) {
    while (self.Wait(200)) {
      if (BarrageCount() > 0) RunLanes(self);
    }
    ClearBarrage();
  });
}

}  // namespace ktv
