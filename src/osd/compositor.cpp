// Lays the shown slots over each other and puts what changed on the plane.

#include <algorithm>
#include <array>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <vector>

#include "device/worker.h"
#include "ktv/confession.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "osd/drawing.h"
#include "osd/lyrics.h"
#include "osd/nodes.h"
#include "osd/osd.h"
#include "osd/phones/phone_overlays.h"
#include "osd/singing/scoring.h"
#include "osd/status.h"
#include "osd/wx_code.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr int kRefreshesOfPass = 2;  // whole refreshes of the TV, so that what moves moves evenly
constexpr int kStillPassMs = 33;     // as long, in one sleep, while nothing moves
constexpr int kOver = 81;            // blit mode: over the second picture, with an opacity

bool IsEmpty(const KMRect& r) { return r.w <= 0 || r.h <= 0; }
// Rectangles that only share an edge do not meet: one from 0 with width 10 and one from 10 stay
// apart.
bool Meet(const KMRect& a, const KMRect& b) {
  return a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h;
}
bool Same(const KMRect& a, const KMRect& b) { return a.x == b.x && a.y == b.y && a.w == b.w && a.h == b.h; }
KMRect Union(const KMRect& a, const KMRect& b) {
  int x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.x + a.w, b.x + b.w) - x, std::max(a.y + a.h, b.y + b.h) - y};
}

// A slot as the plane shows it.
struct Layer {
  // The source is cut from the slot's own picture and laid on the destination, which is in
  // coordinates of the plane. The video rectangle is cleared before the slot is drawn.
  KMRect destination{}, source{}, video{};
  int opacity = 0;  // 0: not seen
  int drawings = 0;

  bool IsStretched() const { return destination.w != source.w || destination.h != source.h; }
  bool operator==(const Layer& other) const {
    // Hidden layers are equal whatever else differs, so drawing into a slot that nobody sees costs
    // no pass. Between seen ones the count of drawings tells that the content changed in the same
    // place.
    if (opacity == 0 || other.opacity == 0) return opacity == other.opacity;
    return opacity == other.opacity && drawings == other.drawings && Same(destination, other.destination) &&
           Same(source, other.source);
  }
};

// How much of the names is seen, by the time of the confession's video.
int ConfessionOpacity() {
  const int time = gnConfessVideoTime;
  // Fades in over the first two seconds: at 1,000 ms the opacity is 127.
  if (NowPlays(SONGPLAY_CONFESS2)) return std::clamp(time * 255 / 2000, 0, 255);
  auto confession = ConfessingData();
  if (!NowPlays(SONGPLAY_CONFESS) || !confession) return 0;
  // The nearer end of the span decides, which gives a fade of three seconds at both. With a span
  // from 10,000 to 30,000 ms, time 11,500 is 1,500 from the edge and gives 127. Outside the span
  // the distance is negative and becomes 0.
  const int fromEdge = std::min(time - confession->VideoFirStartTime, confession->VideoFirEndTime - time);
  return std::clamp(fromEdge, 0, 3000) * 255 / 3000;
}

Layer LayerOf(int slot) {
  const OsdNode& node = gOsdNode[slot];
  Layer layer;
  if (!node.dc || gFireStatus) return layer;
  // During a confession its slot alone is seen, whatever the shown flags of the nodes say.
  if (GetConfessingFlag())
    layer.opacity = slot == OSDNODE_CONFESS ? ConfessionOpacity() : 0;
  else
    layer.opacity = node.shown ? std::clamp(node.opacity.load(), 0, 255) : 0;
  layer.drawings = node.drawings;
  layer.destination = node.destination;
  layer.source = node.source;
  layer.video = node.video;
  if (IsEmpty(layer.destination) || IsEmpty(layer.source)) layer.opacity = 0;
  return layer;
}

// The slots from below. What stands on the TV for a time, a song or for ever lies below what guests send
// there and what they must read.
constexpr std::array<int, OSDNODE_COUNT> StackingOrder() {
  constexpr int kStanding[] = {
      OSDNODE_PHONEMV,  OSDNODE_GAME,        OSDNODE_SCORE,   OSDNODE_LYRIC,         OSDNODE_TRANSLYRIC,
      OSDNODE_CAPTION,  OSDNODE_INFOBAR,     OSDNODE_LOGO,    OSDNODE_ADVERTISEMENT, OSDNODE_TALENTSHOW,
      OSDNODE_USERCODE, OSDNODE_CODEPICTURE, OSDNODE_NEXTSONG};
  std::array<int, OSDNODE_COUNT> order{};
  int n = 0;
  for (int slot = 0; slot < OSDNODE_COUNT; ++slot) {
    // The remaining slots keep the order of their numbers, and the whole standing group goes in
    // just before OSDNODE_PHONEMSG. Each slot must end up in the order exactly once, so kStanding
    // may not name one twice.
    if (slot == OSDNODE_PHONEMSG) {
      for (int standing : kStanding) order[n++] = standing;
    }
    if (std::find(std::begin(kStanding), std::end(kStanding), slot) == std::end(kStanding)) order[n++] = slot;
  }
  return order;
}

class Compositor {
 public:
  bool Pass();  // false: nothing has changed
  // Callable without gPassLock, which is why the flag is atomic.
  void Forget() { planeIsUnknown_ = true; }

 private:
  bool MakePicture();
  std::vector<KMRect> Damage(const std::array<Layer, OSDNODE_COUNT>& now);
  void Compose(const KMRect& area);

  std::array<Layer, OSDNODE_COUNT> shown_;
  MemoryDC picture_;  // what the plane shows, made where nobody sees it
  KMRect plane_{};
  std::atomic<bool> planeIsUnknown_{true};
};

bool Compositor::MakePicture() {
  const KMRect plane = {0, 0, KROSDWIDTH, KROSDHEIGHT};
  // A change of the TV's size makes a new picture and has everything drawn again. If the picture
  // cannot be made, picture_ stays empty and the next pass tries again.
  if (picture_ && Same(plane, plane_)) return true;
  plane_ = plane;
  planeIsUnknown_ = true;
  picture_.reset(CreateCompatibleDCEx(ghOSDDC, plane.w, plane.h));
  return picture_ != nullptr;
}

// The areas to draw again. They do not overlap.
std::vector<KMRect> Compositor::Damage(const std::array<Layer, OSDNODE_COUNT>& now) {
  std::vector<KMRect> areas;
  auto add = [&](KMRect area) {
    KMRect itself = area;
    CutToBounds(area, itself, plane_);
    if (IsEmpty(area)) return;
    for (size_t n = 0; n < areas.size();) {
      if (!Meet(areas[n], area)) {
        ++n;
        continue;
      }
      area = Union(areas[n], area);
      areas.erase(areas.begin() + n);
      // The grown area may now meet one that was already passed, so the search starts over. Take A
      // with x 0 to 10, y 0 to 5 and B with x 0 to 30, y 10 to 20. A new area with x 20 to 30, y 0
      // to 12 misses A, but joined with B it covers A too.
      n = 0;
    }
    areas.push_back(area);
  };
  // The flag is reset before anything is drawn. If ClearOSDScreen sets it again during this pass,
  // the next one draws the whole plane once more.
  if (planeIsUnknown_.exchange(false)) {
    add(plane_);
    return areas;
  }
  for (int slot = 0; slot < OSDNODE_COUNT; ++slot) {
    if (now[slot] == shown_[slot]) continue;
    // The old place must be drawn again to bring back what lay below, the new one to show the
    // layer there.
    if (shown_[slot].opacity) add(shown_[slot].destination);
    if (now[slot].opacity) add(now[slot].destination);
  }
  // A stretched picture is drawn whole: parts of it would not fit together to the pixel.
  for (bool grown = !areas.empty(); grown;) {
    grown = false;
    for (const Layer& layer : now) {
      if (!layer.opacity || !layer.IsStretched()) continue;
      KMRect whole = layer.destination, itself = whole;
      CutToBounds(whole, itself, plane_);
      bool touched = std::any_of(areas.begin(), areas.end(), [&](const KMRect& a) { return Meet(a, whole); });
      bool covered =
          std::any_of(areas.begin(), areas.end(), [&](const KMRect& a) { return Same(Union(a, whole), a); });
      if (!touched || covered) continue;
      add(whole);
      grown = true;
    }
  }
  return areas;
}

void Compositor::Compose(const KMRect& area) {
  HDC picture = picture_.get();
  OsdClearBox(picture, area.x, area.y, area.x + area.w, area.y + area.h);
  static constexpr auto kOrder = StackingOrder();
  for (int slot : kOrder) {
    const Layer& layer = shown_[slot];
    if (!layer.opacity || !Meet(layer.destination, area)) continue;
    OsdNode& node = gOsdNode[slot];
    // The node's picture may be replaced or drawn into by other threads, so dc is fetched again
    // under the lock and may be gone since LayerOf looked.
    LockGuard held(node.mutex);
    HDC dc = node.dc;
    if (!dc) continue;
    KMRect from = layer.source, to = layer.destination;
    // First the source is cut to the picture that exists now, then the destination to the area.
    // Each cut takes the other rectangle along, so that both still show the same part.
    CutToBounds(from, to, WholeOf(dc));
    if (IsEmpty(from) || IsEmpty(to)) continue;
    CutToBounds(to, from, area);
    if (IsEmpty(from) || IsEmpty(to)) continue;
    // Lower slots may already have drawn here and would cover the video. Only the part inside the
    // area is cleared, as the rest of picture_ is not drawn again in this call.
    if (const KMRect& video = layer.video; Meet(video, area))
      OsdClearBox(picture, std::max(video.x, area.x), std::max(video.y, area.y),
                  std::min(video.x + video.w, area.x + area.w), std::min(video.y + video.h, area.y + area.h));
    KROsdBitBltEx(picture, to.x, to.y, to.w, to.h, kOver, dc, from.x, from.y, from.w, from.h,  //
                  picture, to.x, to.y, to.w, to.h, 0, layer.opacity);
  }
  // Only the finished area reaches the plane, so the clearing and the single layers are never seen
  // on the TV.
  KROsdBitBlt(ghOSDDC, area.x, area.y, area.w, area.h, picture, area.x, area.y);
}

bool Compositor::Pass() {
  if (!ghOSDDC || !MakePicture()) return false;
  std::array<Layer, OSDNODE_COUNT> now;
  for (int slot = 0; slot < OSDNODE_COUNT; ++slot) now[slot] = LayerOf(slot);
  // After the plane has been cleared it must be filled again even though no layer differs.
  if (!planeIsUnknown_ && now == shown_) return false;
  const std::vector<KMRect> areas = Damage(now);
  // Damage needs the old layers and Compose reads the new ones from shown_, so the assignment has
  // to stand between them.
  shown_ = now;
  for (const KMRect& area : areas) Compose(area);
  return true;
}

Compositor gCompositor;
std::mutex gPassLock;  // also guards the compositor
std::condition_variable gPassDone;
unsigned gPasses = 0;

bool RunPass() {
  std::lock_guard held(gPassLock);
  const bool changed = gCompositor.Pass();
  // Counted even when nothing changed, since those who wait for a pass use it as their clock.
  ++gPasses;
  gPassDone.notify_all();
  return changed;
}

}  // namespace

void ComposeOsd() { RunPass(); }

bool KROsd_WaitForPass(Worker& self) {
  constexpr auto kPatience = std::chrono::milliseconds(200);  // the compositor may not run
  std::unique_lock held(gPassLock);
  // The count is taken under the lock, so a pass cannot slip by between taking it and waiting. A
  // wake-up without a new pass goes on waiting. Running out of time is not reported: the result
  // tells only whether the job is to go on.
  gPassDone.wait_for(held, kPatience, [before = gPasses] { return gPasses != before; });
  return !self.Stopping();
}

void ClearOSDScreen() {
  if (ghOSDDC) OsdClearBox(ghOSDDC, 0, 0, KROSDWIDTH, KROSDHEIGHT);
  // The layers remembered as shown are no longer on the plane. Without this, unchanged slots would
  // stay invisible.
  gCompositor.Forget();
}

void KROSD_MainThread() {
  StartJob("on-screen display", [](Worker& self) {
    while (!self.Stopping()) {
      if (RunPass()) {
        // Waiting for the refresh ties the steps of moving texts to the TV's rhythm.
        // KROsd_WaitForPass hands this pace on to the jobs that draw them.
        for (int n = 0; n < kRefreshesOfPass; ++n) SP_Graphics_WaitVblank();
      } else {
        self.Wait(kStillPassMs);
      }
    }
  });
  StartStatusThreads();
  StartLyricThread();
  StartCodeThreads();
  StartLoopPictures();
  StartSongPictures();
  StartCheers();
  StartScoring();
  StartPhoneOverlays();
}

}  // namespace ktv
