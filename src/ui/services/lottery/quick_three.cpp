// Three dice are thrown. Eight manners, each with a grid of numbers, pairs, triples or sums and their prizes.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "device/command_line.h"
#include "ui/services/lottery/lottery.h"
#include "ui/services/lottery/page.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv {

using namespace lottery;

namespace {

// Keeps one manner of betting and the cells marked in it, and turns them into bets on three dice.
// A pressed id carries its manner and, in its low byte, its cell: Choose takes cell 0 as a change
// of manner and any other as a mark to set or take back. LookOf and Draw show that same state.
// Build hands the marks over together with gLotteryPlayData, whose bets ListBets then draws. The
// manners' numbers must run in the order of kManners, which is indexed by them.
constexpr Key kKeys[] = {
    {0x60500000, Action::kOneRandom},    {0x60600000, Action::kAdd},
    {0x60700000, Action::kFiveRandom},   {0x60900000, Action::kSwitch},
    {0x60B10000, Action::kDouble},       {0x60B20000, Action::kSetTimes, 5},
    {0x60B30000, Action::kSetTimes, 10}, {0x60B40000, Action::kSetTimes, 25},
    {0x60C00000, Action::kLess},         {0x60C20000, Action::kMore},
    {0x60D00000, Action::kBuy},          {0x60E00000, Action::kBack},
};
constexpr uint32_t kAnyTriplePicture = 0x60A60000, kAnyRunPicture = 0x60A70000;
constexpr uint32_t kTicketPictures[] = {kAnyTriplePicture, kAnyRunPicture};
constexpr int kPicturesFamily = 0xA;

constexpr int kFirstSumCell = 2, kLastSumCell = 15;  // 3 and 18 are triples, and are not sold as sums
// The low byte is the number of a grid's first cell. Pairs and singles belong to one manner and
// share its marks, so the singles go on from 7 after the pairs' 1 to 6.
constexpr uint32_t kNumberCell = 0x60410001, kPairCell = 0x60420001, kSingleCell = 0x60420007,
                   kSumCell = 0x60480001;
constexpr KRPoint kLargePitch = {167, 172}, kLargeCell = {152, 157}, kPairPitch = {167, 114},
                  kSinglePitch = {84, 0}, kSumPitch = {126, 85};
// The sum grid has 16 cells, four to a row, though Mark takes only 2 to 15 of them.
constexpr CellGrid kGrids[] = {
    {kNumberCell, kNumberCell, kFaces, 3, kLargePitch, kLargeCell},
    {kNumberCell, 0x60430001, kFaces, 3, kLargePitch, kLargeCell},
    {kNumberCell, 0x60440001, kFaces, 3, kLargePitch, kLargeCell},
    {kNumberCell, 0x60450001, kFaces, 3, kLargePitch, kLargeCell},
    {kPairCell, kPairCell, kFaces, 3, kPairPitch, {152, 99}},
    {kSingleCell, kSingleCell, kFaces, kFaces, kSinglePitch, {69, 101}},
    {kSumCell, kSumCell, 16, 4, kSumPitch, {111, 70}},
};

// The two ticket pictures are of the same family as the delete marks, so they have to be excepted
// by id.
bool IsDeleteMark(uint32_t id) {
  return FamilyOf(id) == kPicturesFamily && KindOf(id) != 0 && id != kAnyTriplePicture &&
         id != kAnyRunPicture;
}

const GameTable kTable = {.number = kQuickThree,
                          .keys = kKeys,
                          .grids = kGrids,
                          .isDeleteMark = IsDeleteMark,
                          .otherPictures = kTicketPictures,
                          .mostTimes = 25,
                          .banner = 0x60E00002,
                          .history = HistoryShape(282, 5, 64)};

// The six cells of a manner: `dice` equal numbers on each, and its prize below them.
struct Faces {
  // With 0 dice and an empty prize DrawFaces puts nothing on the screen, so manners without faces
  // need no case of their own.
  size_t dice = 0;
  int gap = 0;
  KRPoint at = {}, pitch = {};
  const char* prize = "";
  int prizeLeft = 417, prizeTop = 265, columns = 3;
};
// One row of six, hence no vertical pitch. No prize is given, as the pairs above already carry
// that of the whole bet.
constexpr Faces kSingles = {.dice = 1, .at = {414, 425}, .pitch = kSinglePitch, .columns = kFaces};

struct MannerRow {
  Faces faces;
  size_t most;  // marks; 0: a new one takes the place of others
  const char *tooMany, *howToBet;
  const char *rule, *moreOfRule;
};
constexpr char kTwoNumbers[] = "只能选择两个不相同的号码", kThreeNumbers[] = "只能选择三个不相同的号码",
               kNoNumber[] = "您还没有选择号码";
// clang-format off
constexpr MannerRow kManners[] = {
    {{1, 0, {456, 211}, kLargePitch, "单注奖金固定为8元"}, 2, kTwoNumbers, kTwoNumbers,
     "【二不同号投注:当期开奖号码中有两个号码不相同,且投注号码中的",
     "两个不同号码与当期开奖号码中的两个不同号码相符,即中奖 】"},
    {{2, 20, {424, 184}, kPairPitch, "单注奖金固定为80元", 417, 239}, 0, "", "至少选择一对相同的号与一个单号",
     "【二同号单选:当期开奖号码中有两个号码相同，且投注号码与当",
     "期开奖号码中两个相同号码和一个不同号码分别相符，即中奖 】"},
    {{2, 20, {424, 211}, kLargePitch, "单注奖金固定为15元"}, 5, "最多选择5对相同的号码", "至少选择一对相同号码",
     "【二同号复选:当期开奖号码中有两个号码相同，且投注号码与当",
     "期开奖号码中两个相同号码相符，即中奖 】"},
    {{1, 0, {456, 211}, kLargePitch, "单注奖金固定为40元"}, 3, kThreeNumbers, kThreeNumbers,
     "【三不同号投注:当期开奖号码的三个号码各不相同，且投注号码与",
     "当期开奖号码全部相符，即中奖 】"},
    {{3, 3, {409, 211}, kLargePitch, "单注奖金固定为240元", 413}, 5, "最多选择5组三个相同的号码",
     "至少选择一组相同的三个号码",
     "【三同号单选:当期开奖号码的三个号码相同，且投注号码与",
     "当期开奖号码相符，即中奖 】"},
    {{}, 0, "", kNoNumber, "【三同号通选:当期开奖号码的三个号码相同，即中奖 】", ""},
    {{}, 0, "", kNoNumber, "【三连号通选:当期开奖号码为三个相连号码(仅限123、2",
     "34、345、456)，即中奖 】"},
    {{}, 0, "", kNoNumber, "【和值:投注号码与当期开奖号码的三个号码的和值相符，即中奖 】", ""},
};
// clang-format on

constexpr BallStyle kGridBall = {kBigCircle, 44, 23, {14, 8}, {}, 2},
                    kGridSum = {kSmallCircle, 33, 16, {11, 7}, {-6, 0}, 2},
                    kDrawnBall = {kRound, 26, 14, {8, 4}, {-5, -1}},
                    kDrawnSum = {kSumCircle, 26, 14, {8, 5}, {-5, -1}},
                    kBetBall = {kRound, 26, 16, {7, 3}, {-5, -1}};
constexpr TextStyle kSmall = {.size = 14};
constexpr size_t kDice = 3;

// Covers the sums 4 to 17, the same from both ends: 10 has index 6 and pays 9, as does 11. Outside
// the table the prize is 0.
int GetMoneyForAnd(int index) {  // the sum less 4
  constexpr int kPrizes[] = {80, 40, 25, 16, 12, 10, 9, 9, 10, 12, 16, 25, 40, 80};
  return index >= 0 && index < std::ssize(kPrizes) ? kPrizes[index] : 0;
}

BallRow InCell(KRPoint at, int gap, bool isChosen) {
  constexpr uint32_t kPlain = 0xFFFF5A21;
  return {at, kDice, isChosen ? kWhite : kPlain, gap, isChosen};
}

// A rule of one line stands at kRuleTop, one of two at 510 and 528. The ruled line is drawn in two
// parts around the first line's text: if that spans 400 to 800, they stop at 395 and go on from
// 805.
void DrawRule(HDC to, const MannerRow& manner) {
  constexpr int kGap = 5, kFirstOfTwo = 510, kSecond = 528;
  const std::string_view second = manner.moreOfRule;
  const KRRect first = WriteRule(to, manner.rule, second.empty() ? kRuleTop : kFirstOfTwo);
  WriteRule(to, second, kSecond);
  ClearArea(to, {kRuleLeft, kRuleLine, first.left - kGap, kRuleLine + 1}, kLineColour);
  ClearArea(to, {first.right + kGap, kRuleLine, kRuleRight, kRuleLine + 1}, kLineColour);
}

class QuickThree : public Game {
 public:
  const GameTable& Table() const override { return kTable; }

  // A cell of another manner gets the empty look. kAnyTriple and kAnyRun have nothing to pick, so
  // their cells are held as soon as the manner is chosen.
  Look LookOf(uint32_t id) const override {
    if (CellOf(id) == 0) return HeldIf(MannerOf(id) == manner_);
    if (MannerOf(id) != manner_) return {};
    return HeldIf(manner_ == kAnyTriple || manner_ == kAnyRun || cells_.contains(CellOf(id)));
  }

  // Returns the text to tell the guest, or null. A second press on a marked cell takes the mark
  // away, and this is tried before Mark, so it works at the limit too.
  const char* Choose(uint32_t id) override {
    const int cell = CellOf(id);
    if (cell != 0) return cells_.erase(cell) ? nullptr : Mark(cell);
    // Chosen indexes kManners by manner_ without a check, so a number outside the table must not
    // get past here.
    if (MannerOf(id) < kTwoDifferent || MannerOf(id) > kSumOfThree) return nullptr;
    manner_ = MannerOf(id);
    // Cell numbers mean different things in different manners, so marks can't be carried over.
    // Choosing the current manner again clears them as well.
    cells_.clear();
    DropBetsUnless(manner_);
    return nullptr;
  }

  int Manner() const override { return manner_; }
  // Relies on the manners' order: kAnyTriple and those after it have no random bets.
  bool HasRandomBets() const override { return manner_ < kAnyTriple; }
  const char* HowToBet() const override { return Chosen().howToBet; }
  // The marks are moved out before the result is known, so the grid is empty afterwards even if no
  // bet was made.
  Built Build(Pick pick) override {
    return KRKuaisanPlayInterface(manner_, pick, std::exchange(cells_, {}), gLotteryPlayData);
  }

  void Draw(HDC to) const override {
    constexpr int kColumnsTop = 246;
    Canvas canvas(to);
    canvas.Write(40, kColumnsTop, "期号", kSmall);
    canvas.Write(100, kColumnsTop, "开奖号码", kSmall);
    canvas.Write(180, kColumnsTop, "和值", {.size = kSmall.size, .colour = 0xFFFE7C24});
    canvas.Write(965, 100, "快3", {.size = 20, .laidOut = true});
    DrawFaces(to, Chosen().faces, 1);
    // The singles' first cell is 7, as in kSingleCell.
    if (manner_ == kPairAndSingle) DrawFaces(to, kSingles, kFaces + 1);
    if (manner_ == kSumOfThree) DrawSums(to);
    DrawRule(to, Chosen());
  }

  // The sum is worked out from at most three numbers: 2, 5 and 6 give 13. A text that is no number
  // adds 0.
  void DrawPastDraw(HDC row, const PastDraw& draw) const override {
    int64_t sum = 0;
    for (size_t n = 0; n < std::min(draw.numbers.size(), kDice); ++n) sum += atoi(draw.numbers[n].c_str());
    Canvas(row).Write(35, 0, "【" + draw.issue + "】", {.laidOut = true});
    DrawBalls(row, draw.numbers, kDrawnBall, {{40, 30}, kDice, kBlack, 10});
    DrawBalls(row, Numbers{std::to_string(sum)}, kDrawnSum, {{180, 30}, 1, kBlack});
  }

  BetList ListBets(WindowRecord& view) const override {
    constexpr KRPoint kAt = {0, kBallsInFiveBets};
    const LotteryPlayData& bets = gLotteryPlayData;
    BetList list = {kFiveBets};
    if (bets.manner == kAnyTriple || bets.manner == kAnyRun) {
      const uint32_t picture = bets.manner == kAnyTriple ? kAnyTriplePicture : kAnyRunPicture;
      // The view is held by reference and must outlive the list; the picture's id is copied.
      list.rows.push_back({[&view, picture, kAt](HDC to) { LayButton(to, kAt, view.Find(picture)); }, 0});
    }
    for (const std::string& line : bets.betLine) {
      // The line is copied, since painting comes after this loop.
      auto paint = [=](HDC to) { DrawBalls(to, NumbersOf(line), kBetBall, {kAt, kDice, kBetOrange, 15}); };
      list.rows.push_back({paint, int(list.rows.size())});
    }
    return list;
  }

 private:
  static int CellOf(uint32_t id) { return id & 0xFF; }
  const MannerRow& Chosen() const { return kManners[manner_ - kTwoDifferent]; }

  // The limit comes first: with two marks of at most two, a third leaves both as they are and
  // returns the text. Where `most` is 0, the new mark makes room for itself.
  const char* Mark(int cell) {
    if (Chosen().most > 0 && cells_.size() >= Chosen().most) return Chosen().tooMany;
    if (manner_ == kSumOfThree) {
      // The sums 3 and 18 are ignored without a message, and the earlier mark stays.
      if (cell < kFirstSumCell || cell > kLastSumCell) return nullptr;
      cells_.clear();
    }
    if (manner_ == kPairAndSingle) {  // one of each, never of the same number
      // Drops the mark on the same side, and the one of the same number, which is six cells away.
      // With pair 2 and single 9 marked, pressing 8 drops 9 as a single and 2 as the same number.
      std::erase_if(cells_, [cell](int other) {
        return (other > kFaces) == (cell > kFaces) || std::abs(other - cell) == kFaces;
      });
    }
    cells_.insert(cell);
    return nullptr;
  }

  void DrawFaces(HDC to, const Faces& faces, int firstCell) const {
    Canvas canvas(to);
    for (int n = 0; n < kFaces; ++n) {
      // Cells run row by row: with three columns n = 4, the number 5, lies 167 to the right and
      // 172 down.
      const int dx = n % faces.columns * faces.pitch.x, dy = n / faces.columns * faces.pitch.y;
      DrawBalls(to, Numbers(faces.dice, std::to_string(n + 1)), kGridBall,
                InCell({faces.at.x + dx, faces.at.y + dy}, faces.gap, cells_.contains(firstCell + n)));
      canvas.Write(faces.prizeLeft + dx, faces.prizeTop + dy, faces.prize, kSmall);
    }
  }

  void DrawSums(HDC to) const {
    constexpr int kColumns = 4;
    constexpr KRPoint kBall = {441, 178}, kPrize = {427, 214};
    Canvas canvas(to);
    // Places are counted from cell 1, so the first place of the grid stays free. Cell 6 lies one
    // column right and one row down, at 567, 263; it is the sum 8, and index 4 gives its prize,
    // 12.
    for (int cell = kFirstSumCell; cell <= kLastSumCell; ++cell) {
      const int dx = (cell - 1) % kColumns * kSumPitch.x, dy = (cell - 1) / kColumns * kSumPitch.y;
      DrawBalls(to, Numbers{std::to_string(cell + kSumOverCell)}, kGridSum,
                InCell({kBall.x + dx, kBall.y + dy}, 0, cells_.contains(cell)));
      canvas.Write(kPrize.x + dx, kPrize.y + dy,
                   CommandText("奖金%d元", GetMoneyForAnd(cell - kFirstSumCell)), kSmall);
    }
  }

  int manner_ = kTwoDifferent;
  Marks cells_;
};

}  // namespace

void KuaisanViewCreate(WindowRecord& view) { OpenPage(view, std::make_unique<QuickThree>()); }

}  // namespace ktv
