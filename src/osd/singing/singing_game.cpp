// The submarine of the singing game over the song's video.

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <deque>
#include <memory>
#include <string>

#include "device/clock.h"
#include "device/lock.h"
#include "device/worker.h"
#include "ktv/player/song_work.h"
#include "osd/drawing.h"
#include "osd/lyrics.h"
#include "osd/nodes.h"
#include "osd/singing/game_rules.h"
#include "osd/singing/game_tools.h"
#include "osd/singing/score_pictures.h"
#include "osd/singing/scoring.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr int kOver = 49;  // blit mode
enum Pictures {
  kSea = 0,
  kStone = 1,
  kBarrel = 3,
  kSubmarine = 4,
  kGauge = 5,
  kOilFull = 6,
  kOilHalf = 7,
  kFlicker = 8,
  kReady = 9,
  kStart = 10,
  kToolBar = 31,
  kSkullFrames = 32,
  kShieldPicture = 37,
  kOctopusFrames = 38,
  kWiperFrames = 45
};
constexpr int kSkullCount = 5, kOctopusCount = 7, kWiperCount = 7;
constexpr int kFrameTime = 120;  // of the tools' animations
constexpr int kWay = 2000;       // so long a find takes to the submarine

// A stone or a barrel of fuel that a sentence has earned.
struct Find {
  int picture;
  int64_t start;
};

class GameScene {
 public:
  GameScene() {
    for (int n = kSkullFrames; n < int(tools_.size()); ++n) tools_[n] = OsdPictureOf(*gpGameImage[n]);
  }
  ~GameScene() { KROsd_ReleaseOsdNode(OSDNODE_GAME); }

  void Add(bool isGood) { finds_.push_back({isGood ? kBarrel : kStone + stones_++ % 2, MonotonicMs()}); }

  void Show() {
    now_ = MonotonicMs();
    picture_ = NewOsdPicture(KROSDWIDTH, ByPlane(300, 200));
    if (!picture_) return;
    DrawSea();
    DrawFinds();
    DrawSubmarine();
    DrawOil();
    DrawTools();
    DrawBeginning();
    KROsd_ShowPicture(OSDNODE_GAME, std::move(picture_), 0, KROSDHEIGHT - ByPlane(300, 200));
  }

 private:
  int Width() const { return WidthOf(picture_); }
  int Height() const { return HeightOf(picture_); }
  KMRect Submarine() const {
    const int width = ByPlane(160, 100), height = width / 2;
    const int swell = int(std::lround(std::sin(double(now_ - begin_) / 700) * ByPlane(10, 6)));
    return {Width() / 5, (Height() - height) / 2 + swell, width, height};
  }

  void Draw(HDC from, const KMRect& to) {
    if (!from || to.w <= 0 || to.h <= 0) return;
    KROsdBitBltEx(picture_.get(), to.x, to.y, to.w, to.h, kOver, from, 0, 0, WidthOf(from), HeightOf(from),
                  picture_.get(), to.x, to.y, to.w, to.h, 0, 255);
  }
  void Draw(int picture, const KMRect& to) { Draw(gGamePicDcInfo_st[picture].hDC, to); }
  void DrawFrame(int first, int count, const KMRect& to) {
    Draw(tools_[size_t(first + (now_ - begin_) / kFrameTime % count)].get(), to);
  }

  void DrawSea() { Draw(kSea, {0, 0, Width(), Height()}); }

  void DrawFinds() {
    while (!finds_.empty() && now_ - finds_.front().start > kWay) {
      struck_ = finds_.front().picture == kBarrel ? 0 : now_;
      finds_.pop_front();
    }
    const KMRect submarine = Submarine();
    const int size = ByPlane(80, 50), from = Width(), way = from - submarine.x - submarine.w;
    for (const Find& find : finds_) {
      const int x = from - int(way * (now_ - find.start) / kWay);
      Draw(find.picture, {x, submarine.y, size, size});
    }
  }

  void DrawSubmarine() {
    constexpr int kFlickers = 600;
    const KMRect place = Submarine();
    Draw(kSubmarine, place);
    if (struck_ && now_ - struck_ < kFlickers && (now_ - struck_) / kFrameTime % 2 == 0)
      Draw(kFlicker, place);
    if (now_ < gGame.shieldEnds)
      Draw(tools_[kShieldPicture].get(),
           {place.x - place.h / 4, place.y - place.h / 4, place.w + place.h / 2, place.h * 3 / 2});
    if (gGame.skull) DrawFrame(kSkullFrames, kSkullCount, {place.x + place.w, place.y, place.h, place.h});
  }

  void DrawOil() {
    const int height = Height() * 2 / 3, width = height / 5, edge = width / 10;
    const int x = Width() - 2 * width, y = (Height() - height) / 2, oil = gGame.oil;
    const int full = (height - 2 * edge) * oil / 100;
    Draw(oil > 50 ? kOilFull : kOilHalf, {x + edge, y + height - edge - full, width - 2 * edge, full});
    Draw(kGauge, {x, y, width, height});
    const std::string text = "第" + std::to_string(std::max<int>(gnGameCurLevel, 1)) + "关  每句" +
                             std::to_string(gnGameCurScore) + "分";
    // On the right: at the left a phone's card may hang down to here.
    const OsdTextStyle style = {.size = ByPlane(28, 18), .outlined = true};
    DrawOsdText(picture_.get(), x - width / 2 - OsdTextWidth(text, style), ByPlane(16, 10), text, style);
  }

  void DrawTools() {
    const KMRect middle = {Width() / 8, 0, Width() * 3 / 4, Height()};
    if (now_ < gGame.octopusEnds) DrawFrame(kOctopusFrames, kOctopusCount, middle);
    if (now_ < gGame.wiperEnds) DrawFrame(kWiperFrames, kWiperCount, middle);
  }

  void DrawBeginning() {
    constexpr int kEach = 1000;
    const int64_t part = (now_ - begin_) / kEach;
    if (part > 1) return;
    const int width = ByPlane(400, 260), height = width * 3 / 10;
    Draw(part == 0 ? kReady : kStart, {(Width() - width) / 2, (Height() - height) / 2, width, height});
  }

  std::array<MemoryDC, 52> tools_;
  std::deque<Find> finds_;
  MemoryDC picture_;
  const int64_t begin_ = MonotonicMs();
  int64_t now_ = begin_, struck_ = 0;
  int stones_ = 0;
};

// The windows drop the game's pictures when its guest leaves, perhaps while a server was still asked about
// the song. Null: the song has ended, or pictures are missing.
std::unique_ptr<GameScene> BeginScene(Worker& self) {
  constexpr int kLook = 20;
  for (; ScoringGoesOn(self); self.Wait(kLook)) {
    if (TryLockGuard windows(gDCMutex); windows)
      return loadGamePicForStart(0) ? std::make_unique<GameScene>() : nullptr;
  }
  return nullptr;
}

// A level whose song was cut short is not won with the oil of its start. Where no sentences are known only
// the song's own end counts.
bool IsSungWhole(const ScoreReference& reference, const Scorer& scorer, int reached) {
  constexpr int kPieceMs = 5000;  // stands for a sentence where none are listed
  if (reference.curve.empty()) return gIsSongOver && scorer.Sentences() > 0;
  if (!reference.sentences.empty()) return reached >= reference.sentences.back().begin;
  return reached >= int(reference.curve.size()) * reference.step - kPieceMs;
}

}  // namespace

void HandleGame(Worker& self) {
  const ScoreReference reference = LookUpReference().value_or(ScoreReference{});
  BeginGame(reference.sentences.empty() ? INT_MAX : int(reference.sentences.size()));
  std::unique_ptr<GameScene> scene = BeginScene(self);
  if (!scene) {
    gGame.oil = 0;  // a level that was not played is not won
    return;
  }
  int reached = 0;  // milliseconds of the song
  Scorer scorer(reference);
  FollowSinging(
      self, scorer, [&](double score) { scene->Add(EndSentence(score)); },
      [&] {
        reached = std::max(reached, PlayedMs());
        scene->Show();
      });
  scene.reset();
  if (!IsSungWhole(reference, scorer, reached)) gGame.oil = 0;
  ReleaseGamePic();
}

}  // namespace ktv
