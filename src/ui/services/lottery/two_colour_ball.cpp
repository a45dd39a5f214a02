// Six of 33 red balls and one of 16 blue ones are drawn. Single bets, or a ticket with more balls of a
// colour.

#include <algorithm>
#include <utility>

#include "device/command_line.h"
#include "ui/services/lottery/lottery.h"
#include "ui/services/lottery/page.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv {

using namespace lottery;

namespace {

// The third value is the number of times that a key of kChooseTimes stands for.
constexpr Key kKeys[] = {
    {0x60700000, Action::kOneRandom},
    {0x60800000, Action::kAdd},
    {0x60900000, Action::kFiveRandom},
    {0x60B00000, Action::kSwitch},
    {0x60E00001, Action::kChooseTimes, 1},
    {0x60E00002, Action::kChooseTimes, 2},
    {0x60E00003, Action::kChooseTimes, 3},
    {0x60E00004, Action::kChooseTimes, 5},
    {0x60E00005, Action::kChooseTimes, 10},
    {0x60F00001, Action::kBuy},
    {0x60F00002, Action::kBack},
};
// The low twelve bits are the ball's number, counted from 1; 0 there means that the id is no ball
// but a manner's tab.
constexpr uint32_t kFirstRed = 0x60420001, kFirstBlue = 0x60430001;
constexpr int kColumns = 10, kPitch = 54, kDeleteFamily = 0xD;
constexpr CellGrid kGrids[] = {{kFirstRed, kFirstRed, kRedBalls, kColumns, {kPitch, kPitch}, {44, 44}},
                               {kFirstBlue, kFirstBlue, kBlueBalls, kColumns, {kPitch, kPitch}, {44, 44}}};

const GameTable kTable = {.number = kTwoColourBall,
                          .keys = kKeys,
                          .grids = kGrids,
                          .isDeleteMark = [](uint32_t id) { return FamilyOf(id) == kDeleteFamily; },
                          .overLimit = "已选超过20000元最大投注限\t额，请重新选择!",
                          .history = HistoryShape(256, 6, 58, 3),
                          .timeLeft = DaysLeft,
                          .barLeft = 768,
                          .barScale = 118};

// Choose keeps to mostRed and mostBlue as the marks are made. The least numbers that the rules
// name are not checked on this page.
struct MannerRow {
  int code;
  size_t mostRed, mostBlue;
  const char *howToBet, *rule;
};
// The first row is the manner a new page starts with.
constexpr MannerRow kManners[] = {
    {kSingleBalls, 6, 1, "选择6个红球，1个蓝球进行\t投注", "【选择6个红球，1个蓝球进行投注 】"},
    {kRedCompound, 16, 1, "选择7-16个红球，1个蓝球进行\t投注", "【选择7-16个红球，1个蓝球进行投注 】"},
    {kBlueCompound, 6, 16, "选择6个红球，2-16个蓝球进行\t投注", "【选择6个红球，2-16个蓝球进行投注 】"},
};

constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF00B4FF;
constexpr BallStyle kBall = {kSmallRound, 23, 14, {8, 6}, {-6, -3}};

// Red numbers, an empty field, the blue one.
void DrawSeven(HDC to, const Numbers& numbers, KRPoint at, int gap) {
  // Fields 0 to 5 are red, field 6 is empty and field 7 is blue. A shorter list gets its red balls
  // only.
  constexpr size_t kBlueField = kRedsOfABet + 1;
  DrawBalls(to, numbers, kBall, {at, kRedsOfABet, kRed, gap});
  if (numbers.size() <= kBlueField) return;
  // The blue ball stands where a seventh red one would, the empty field taking no room: with a gap
  // of 4 that is 6 * (23 + 4) = 162 to the right.
  DrawBalls(to, std::span(numbers).subspan(kBlueField), kBall,
            {{at.x + kRedsOfABet * (kBall.cell + gap), at.y}, 1, kBlue});
}

void DrawGrid(HDC to, int balls, int top, uint32_t colour, const Marks& chosen) {
  constexpr int kLeft = 346, kSize = 23;
  Canvas canvas(to);
  for (int n = 0; n < balls; ++n) {
    // Counted from 0 for the place and from 1 for the number: ball 12 has n = 11, so it is in the
    // second column of the second row.
    canvas.Write(kLeft + n % kColumns * kPitch, top + n / kColumns * kPitch, CommandText("%02d", n + 1),
                 {.size = kSize, .colour = chosen.contains(n + 1) ? kWhite : colour});
  }
}

// The blue balls begin a row of their own; the delete mark stands where the next one would go.
BetList ListCompound(const Numbers& numbers) {
  constexpr size_t kInARow = 6;
  constexpr int kGap = 25;
  // The empty field parts the colours. It must be there, as blue begins one past it.
  const auto gap = std::ranges::find(numbers, "");
  const Numbers red(numbers.begin(), gap), blue(gap + 1, numbers.end());
  BetList list = {kFiveBets};
  AddRowsOfBalls(list, red, kBall, {{0, kBallsInFiveBets}, kInARow, kRed, kGap});
  AddRowsOfBalls(list, blue, kBall, {{0, kBallsInFiveBets}, kInARow, kBlue, kGap});
  // Six or twelve blue balls fill their last row, so an empty row is added to hold the delete
  // mark; seven leave room behind the last ball.
  if (blue.size() % kInARow == 0) list.rows.push_back({[](HDC) {}});
  // The whole ticket is bet 0, so one mark at its end removes everything.
  list.rows.back().deletes = 0;
  return list;
}

// The page's state is the chosen manner and the marked balls. Ids are told apart by BallOf and
// IsRed alone, and the manner's row gives the limits and the texts. Build hands the marks over and
// leaves none; finished bets stay in gLotteryPlayData, from which ListBets reads them.
class TwoColourBall : public Game {
 public:
  const GameTable& Table() const override { return kTable; }

  Look LookOf(uint32_t id) const override {
    // Tabs are sorted out first, as their ball number is 0 and would otherwise be looked up among
    // the marks.
    if (BallOf(id) == 0) return HeldIf(MannerOf(id) == manner_->code);
    if (!IsRed(id) && KindOf(id) != KindOf(kFirstBlue)) return {};
    return HeldIf((IsRed(id) ? marked_.red : marked_.blue).contains(BallOf(id)));
  }

  const char* Choose(uint32_t id) override {
    if (BallOf(id) == 0) {
      ChooseManner(MannerOf(id));
      return nullptr;
    }
    Marks& colour = IsRed(id) ? marked_.red : marked_.blue;
    // Before the limit, so that a ball can be taken back from a full colour.
    if (colour.erase(BallOf(id))) return nullptr;
    // A seventh red ball of a single bet is not marked; the answer is the text that tells how to
    // bet.
    if (colour.size() >= (IsRed(id) ? manner_->mostRed : manner_->mostBlue)) return manner_->howToBet;
    colour.insert(BallOf(id));
    return nullptr;
  }

  int Manner() const override { return manner_->code; }
  bool HasRandomBets() const override { return manner_->code == kSingleBalls; }
  const char* HowToBet() const override { return manner_->howToBet; }
  Built Build(Pick pick) override {
    return KRShuangSeQiuPlayInterface(manner_->code, pick, std::exchange(marked_, {}), gLotteryPlayData);
  }

  void Draw(HDC to) const override {
    constexpr int kColumnsTop = 236, kRedTop = 194, kBlueTop = 409, kGap = 10;
    Canvas canvas(to);
    canvas.Write(40, kColumnsTop, "期号", {.size = 14});
    canvas.Write(160, kColumnsTop, "开奖号码", {.size = 14});
    DrawGrid(to, kRedBalls, kRedTop, kRed, marked_.red);
    DrawGrid(to, kBlueBalls, kBlueTop, kBlue, marked_.blue);
    // The rule is written first because the two lines beside it end and begin at its edges.
    const KRRect rule = WriteRule(to, manner_->rule, kRuleTop);
    ClearArea(to, {kRuleLeft, kRuleLine, rule.left - kGap, kRuleLine + 2}, kLineColour);
    ClearArea(to, {rule.right, kRuleLine, kRuleRight, kRuleLine + 2}, kLineColour);
  }

  void DrawPastDraw(HDC row, const PastDraw& draw) const override {
    Canvas(row).Write(35, 0, "【" + draw.issue + "】", {.laidOut = true});
    DrawSeven(row, draw.numbers, {40, 30}, 2);
  }

  BetList ListBets(WindowRecord&) const override {
    const LotteryPlayData& bets = gLotteryPlayData;
    // A compound ticket is one line with more balls than DrawSeven can place. Without a ticket the
    // list below is made from betLine as it stands.
    if (bets.ticketCount > 0 && bets.manner != kSingleBalls) return ListCompound(NumbersOf(bets.betLine[0]));
    BetList list = {kFiveBets};
    for (const std::string& line : bets.betLine) {
      // Though line is a reference, the capture copies the string, so the row can still be painted
      // when betLine has changed. The row's index, taken before it is added, is the bet to delete.
      list.rows.push_back({[=](HDC to) {
                             DrawSeven(to, NumbersOf(line), {0, kBallsInFiveBets}, 4);
                           },
                           int(list.rows.size())});
    }
    return list;
  }

 private:
  static int BallOf(uint32_t id) { return id & 0xFFF; }
  static bool IsRed(uint32_t id) { return KindOf(id) == KindOf(kFirstRed); }

  // An unknown code changes nothing. A known one empties the marks, since the limits differ, and
  // sets the times back to 1.
  void ChooseManner(int code) {
    const MannerRow* found = std::ranges::find(kManners, code, &MannerRow::code);
    if (found == std::end(kManners)) return;
    manner_ = found;
    marked_ = {};
    DropBetsUnless(code);
    gLotteryPlayData.multipt = 1;
  }

  // Points into kManners and is never null, so it is used without a check.
  const MannerRow* manner_ = kManners;
  Balls marked_;
};

}  // namespace

void ShuangSeQiuViewCreate(WindowRecord& view) { OpenPage(view, std::make_unique<TwoColourBall>()); }

}  // namespace ktv
