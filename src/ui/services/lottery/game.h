// What one game adds to the betting page: its buttons, its grids and texts, the look of its two lists. It
// holds the chosen manner and the marks, and lives as long as the page.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "ui/lists/pixel_list.h"
#include "ui/services/lottery/balls.h"
#include "ui/services/lottery/bets.h"
#include "ui/services/lottery/issue_clock.h"
#include "ui/services/lottery/service.h"
#include "ui/window/canvas.h"

namespace ktv::lottery {

// ---- Buttons

enum class Action : uint8_t {
  kAdd,
  kOneRandom,
  kFiveRandom,
  kDouble,  // the multiplier
  kMore,
  kLess,
  kSetTimes,
  kChooseTimes,  // the same, and the button stays held
  kDelete,
  kEndDeleting,
  kClear,
  kSwitch,
  kBuy,
  kBack,
};
struct Key {
  uint32_t id;
  Action action;
  int times = 0;
};

// Tabs and cells have the ids 0x604Knnnn, K being their kind.
constexpr int FamilyOf(uint32_t id) { return id >> 20 & 0xFF; }
constexpr bool IsTabOrCell(uint32_t id) { return FamilyOf(id) == 4; }
constexpr int KindOf(uint32_t id) { return id >> 16 & 0xF; }

using Look = std::optional<HotspotState>;  // none: the button is not there
constexpr Look HeldIf(bool isChosen) { return isChosen ? kHeld : kNormal; }

// Cells that the skin leaves to the page; they look like its cell `anchor`.
struct CellGrid {
  uint32_t anchor;
  uint32_t firstId;  // that of the anchor's place
  int count, columns;
  KRPoint pitch, size;
};

// ---- The list of bets

struct BetRow {
  std::function<void(HDC)> paint;
  std::optional<int> deletes = {};  // the bet that its delete mark removes
};
struct BetList {
  PixelListShape shape;
  std::vector<BetRow> rows = {};
  int markTop = 0;  // in a row
};
// Five rows that are all in sight; a row begins with its mark, its balls lie a little lower.
constexpr PixelListShape kFiveBets = {
    .pane = {940, 210, 1235, 409}, .pitch = 42, .gap = 11, .glide = nullptr};
constexpr int kBallsInFiveBets = 3;

// ---- The game

constexpr uint32_t kLineColour = 0x26FFFFFF;
inline constexpr char kOverLimit[] = "已选超过20000最大投注限額，请\t重新选择!";

struct GameTable {
  GameNumber number;
  std::span<const Key> keys;
  std::span<const CellGrid> grids = {};
  bool (*isDeleteMark)(uint32_t id);             // a hidden button that lends its picture to the list of bets
  std::span<const uint32_t> otherPictures = {};  // more of that kind
  int mostTimes = 0;  // 0: the multiplier is one of its buttons, and is not written
  const char* overLimit = kOverLimit;
  bool hasDeleteMode = false;  // else every bet has its mark at all times
  uint32_t banner = 0;         // the button below its notices; 0: it has none
  PixelListShape history;
  KRRect betsEdge = {1239, 210, 1240, 406}, titleEdge = {344, 90, 346, 109};
  KRPoint mannerName = {1143, 181};
  std::string (*timeLeft)(int64_t seconds) = HoursLeft;
  int barLeft = 722, barScale = 0;  // 0: as wide as the skin's full bar
};

class Game {
 public:
  virtual ~Game() = default;
  virtual const GameTable& Table() const = 0;

  virtual Look LookOf(uint32_t tabOrCell) const = 0;
  virtual const char* Choose(uint32_t tabOrCell) = 0;  // why not; null: done

  virtual int Manner() const = 0;
  virtual bool HasRandomBets() const = 0;
  virtual bool MayAdd() const { return HasRandomBets() || gLotteryPlayData.ticketCount == 0; }
  virtual Built Build(Pick pick) = 0;        // into gLotteryPlayData; the marks go
  virtual const char* HowToBet() const = 0;  // when the marks don't fit

  virtual void Draw(HDC to) const = 0;
  virtual void DrawPastDraw(HDC row, const PastDraw& draw) const = 0;
  virtual BetList ListBets(WindowRecord& view) const = 0;
};

// ---- For the games

PixelListShape HistoryShape(int top, int rows, int pitch, int barWidth = 4);
void AddRowsOfBalls(BetList& list, const Numbers& numbers, const BallStyle& style, const BallRow& row);
void DropBetsUnless(int manner);

// Quick three and two-colour ball: a line of the rule in its band, and the manner of a tab or a cell.
constexpr int kRuleLeft = 261, kRuleRight = 891, kRuleTop = 518, kRuleLine = 526;
KRRect WriteRule(HDC to, std::string_view line, int y);  // where it stands
constexpr int MannerOf(uint32_t tabOrCell) { return KindOf(tabOrCell) + 10; }

// Texts are centred by their bytes.
inline int WidthOf(std::string_view text, int size) { return int(text.size()) * size / 2; }

}  // namespace ktv::lottery
