// Five digits are drawn. Nineteen manners in five groups; a row of cells for each position, the highest on
// top.

#include <algorithm>
#include <utility>

#include "ui/services/lottery/lottery.h"
#include "ui/services/lottery/page.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv {

using namespace lottery;

namespace {

// The third value, where there is one, is the number of times that the key sets.
constexpr Key kKeys[] = {
    {0x60500000, Action::kOneRandom},    {0x60600000, Action::kAdd},
    {0x60700000, Action::kFiveRandom},   {0x60800001, Action::kSwitch},
    {0x60800002, Action::kDouble},       {0x60800003, Action::kSetTimes, 5},
    {0x60800004, Action::kSetTimes, 10}, {0x60800005, Action::kSetTimes, 25},
    {0x60B00000, Action::kDelete},       {0x60C00000, Action::kClear},
    {0x60D00000, Action::kEndDeleting},  {0x60F00000, Action::kLess},
    {0x61200000, Action::kMore},         {0x61300000, Action::kBuy},
    {0x61400000, Action::kBack},
};

constexpr KRRect kBetsEdge = {1239, 191, 1240, 357};
const GameTable kTable = {.number = kTimeLottery,
                          .keys = kKeys,
                          .isDeleteMark = [](uint32_t id) { return (id & ~0xFu) == 0x60A00000; },
                          .mostTimes = 99,
                          .hasDeleteMode = true,
                          .history = HistoryShape(255, 6, 59),
                          .betsEdge = kBetsEdge,
                          .titleEdge = {344, 90, 346, 105},
                          .mannerName = {1123, 186}};

// Kinds 1 to 5 are the groups' tabs; the column of a manner's tab counts within its group.
enum Kind : int { kFreeCell = 6, kPositionCell, kAttributeCell, kFirstGroupsManners, kLastKind = 12 };
// An id ending in 0x23 is row 2, column 3. Users take 1 off before they index.
constexpr int RowOf(uint32_t id) { return id >> 4 & 0xF; }  // both from 1
constexpr int ColumnOf(uint32_t id) { return id & 0xF; }

// A stretch of play types: firstType is the index of its first one in kTexts and in TimeManners(),
// which must therefore keep the same order.
struct Group {
  size_t firstType;
  int types;
  int ruleTop;
};
// Each firstType is the sum of the types before it, as 6 = 1 + 5 and 14 = 6 + 8. A type added to
// one group moves the firstType of all later groups.
constexpr Group kGroups[] = {{0, 1, 470}, {1, 5, 415}, {6, 8, 415}, {14, 4, 458}, {18, 1, 520}};

struct Texts {
  const char *rule, *moreOfRule, *howToBet;
};
// By play type.
constexpr Texts kTexts[] = {
    {"【从0~9十个号码中任选1个或多个号码,所选号码与开奖号码最后", "一个号码相同,即中奖10元】",
     "从个位选1个或多个号码进行\t投注"},
    {"【从个、十位各选1个号码,所选号码与开奖号码后两位号码相同", "(且顺序一致),即中奖100元】",
     "从十、个位各选一个\t号码进行投注"},
    {"【从个、十位各选1个号码，所选号码与开奖号码后两位相同(且顺序一致),即",
     "中奖100元;个位号码与开奖号码最后一位相同,即中10元】", "从十、个位各选一个\t号码进行投注"},
    {"【从个、十位选号投注,其中一位至少选择两个号码,所选号码与开奖号码后两位相同",
     "(且顺序一致),即中奖100元】", "从十、个位 各选择1个或多\t个号码进行投注，其中至少\t一位要多于1个号码"},
    {"【从个、十位各选1个号码,选号与奖号后二位相同(顺序不限,不含", "对子号),即中奖50元】",
     "从0~9十个数字中任选两个\t不同的数字对十位和个位进\t行投注"},
    {"【选3~6个号,选号与奖号后两位相同(顺序不限,不含对子号),即中奖50元】", "",
     "从0~9十个数字中任选\t3至6个不同的数字进行\t投注"},
    {"【从个、十、百位各选1个号码,选号与奖号后三位号码相同,(且顺序一致)", ",即中奖1000元】",
     "从百、十、个位各选一个\t号码进行投注"},
    {"【从个、十、百位各选1个号码,选号与开奖号码后三位相同(且顺序一致),即中奖1000元,",
     "与开奖号码后两位号码相同即中奖100元,与开奖号码最后一位相同,即中奖10元】",
     "从百、十、个位各选一个\t号码进行投注"},
    {"【从个、十、百位选号投注,其中一位至少选择两个号码,所选选号码与开奖号码",
     "后三位号码相同,(且顺序一致),即中奖1000元】",
     "从百、十、个位 各选择1个或\t多个号码进行投注，其中至少\t一位要多于1个号码"},
    {"【从个、十、百位各选一个号码(其中必须有两个号码相同),选号与奖号", "后三位相同,即中320元】",
     "从0~9共10个数中任意选择\t三个号码（其中必须有两个\t号码相同）进行投注"},
    {"【从个、十、百位各选一个不相同号码,所选号码与开奖号码后三位号码", "相同(顺序不限),即中奖160元】",
     "从0~9共10个数中任意选择\t三个互不相同的号码组成一\t注进行投注"},
    {"【从0~9中任选2个或多个号码,所选号码与开奖号码后三位号码相同", "(顺序不限),即中奖320元】",
     "从0~9共10个数中任意选择\t两个到十个号码进行“组选\t三”投注"},
    {"【从0~9中任选4个或多个号码,所选号码与开奖号码后三位号码相同", "(顺序不限),即中奖160元】",
     "从0~9共10个数中任意选择\t四个到十个号码进行“组选\t六”投注"},
    {"【所选和值号码与开奖号码后三位之和相同,开奖号码与三个号码相同奖金1000元,",
     "两个号码相同奖金320元,三个号码各不相同奖金160元】", "从0~27十个数字中任选1个\t号码进行投注"},
    {"【从个、十、百、千、万位各选1个号码,所选号码与开奖号码一一对应,即", "中奖100000】",
     "从万、千、百、十、个位各选\t1个号码"},
    {"【从每一位上各选1个号码,与开奖号码一一对应,即中奖100000元;与开奖号码后三位相同,即",
     "中奖1000元;与后两位号码相同,即中奖100元,与最后一位号码相同,即中奖10元】",
     "从万、千、百、十、个位各选\t1个号码"},
    {"【从个、十、百、千、万位选号投注,其中一位至少选择两个号码,",
     "所选号码与开奖号码一一对应,即中奖100000元】",
     "从万、千、百、十、个位各选择\t1个或多个号码进行投注，其中\t至少一位要多于1个号码"},
    {"【从个、十、百、千、万位各选1个号码,所选号码与开奖号码相同奖金2万元,前",
     "三位或后三位相同奖金200元,前二位或者后二位相同奖金20元】", "从万、千、百、十、个位各选1个\t号码"},
    {"【从个、十位中的大小单双4中属性中各选1种属性,所选属性与开奖号", "码的属性相同,即中奖4元】",
     "从十、个位各选一个选项\t进行投注"},
};

constexpr BallStyle kDrawnBall = {kRound, 26, 14, {8, 5}, {-5, -1}},
                    kBetBall = {kRound, 26, 16, {8, 3}, {-5, -1}};

// Centres the rule in a band from 261 to 887 with a bar on either side. A text 400 wide starts at
// 261 + 113 = 374, so the left bar ends at 369 and the right one starts at 774, or at 779 when
// there is no second line. The bars lie 16 below y for two lines and 8 for one.
void DrawRule(HDC to, const Texts& texts, int y) {
  constexpr int kLeft = 261, kBand = 626, kSize = 14, kGap = 5, kPitch = 18;
  const std::string_view second = texts.moreOfRule;
  const int width = WidthOf(texts.rule, kSize), x = kLeft + (kBand - width) / 2;
  const int bar = y + (second.empty() ? 8 : 16);
  ClearArea(to, {kLeft, bar, x - kGap, bar + 2}, kLineColour);
  ClearArea(to, {x + width + (second.empty() ? kGap : 0), bar, kLeft + kBand, bar + 2}, kLineColour);
  Canvas canvas(to);
  canvas.Write(x, y, texts.rule, {.size = kSize});
  canvas.Write(kLeft + (kBand - WidthOf(second, kSize)) / 2, y + kPitch, second, {.size = kSize});
}

// ---- The bets

PixelListShape BetsShape(int pitch) {
  return {.pane = {940, 214, 1235, 362},
          .pitch = pitch,
          .track = {1237, 214, 1241, 362},
          .glide = nullptr,
          .guide = kBetsEdge};
}

// A row for each single bet, or the one of a ticket with a digit in each position.
BetList ListLines(const TimeManner& manner, const LotteryPlayData& bets) {
  constexpr const char* kAttributeNames[kAttributes] = {"大", "小", "单", "双"};
  constexpr int kTop = 8;
  const bool hasAttributes = manner.code == kBigSmallCode;
  BetList list = {.shape = BetsShape(37), .markTop = kTop};
  for (int bet = 0; bet < std::ssize(bets.betLine); ++bet) {
    Numbers numbers = NumbersOf(bets.betLine[size_t(bet)]);
    for (std::string& number : numbers) {
      // For this manner the line holds indexes into kAttributeNames, not digits to show: 0 is the
      // first name, 3 the last. std::stoi throws on text that is no number.
      if (hasAttributes) number = kAttributeNames[std::stoi(number)];
    }
    // The paint function is kept in the list and runs after this loop's variables have gone, so it
    // must hold its numbers by value. The index beside it is the bet that the row's delete mark
    // removes; a ticket that can't be taken apart gets none.
    list.rows.push_back({[=](HDC to) {
                           DrawBalls(to, numbers, kBetBall, {{0, kTop}, 5, kBetOrange, 10});
                         },
                         manner.IsSingle() || hasAttributes ? std::optional(bet) : std::nullopt});
  }
  return list;
}

// Each position behind its picture, on two rows where one is too short.
BetList ListPositions(const LotteryPlayData& bets) {
  // The first 39 pixels stay free for the position's picture.
  constexpr BallRow kRow = {{39, 0}, 8, kBetOrange, 5};
  BetList list = {BetsShape(37)};
  // Starts one above the highest position, as it is counted down before use: three lines get
  // kOnesMark + 2, + 1 and + 0, so the ones come last.
  int picture = kOnesMark + int(bets.betLine.size());
  for (const std::string& line : bets.betLine) {
    // AddRowsOfBalls may append more than one row for a line. The picture goes on the first of
    // them, so at least one must have been added.
    const size_t first = list.rows.size();
    AddRowsOfBalls(list, NumbersOf(line), kBetBall, kRow);
    // The capture copies the old paint function before the assignment replaces it, so the new one
    // can draw the picture and then call the old one for the balls.
    list.rows[first].paint = [balls = list.rows[first].paint, position = --picture](HDC to) {
      LayAt(to, 0, 0, PictureOf(position));
      balls(to);
    };
  }
  return list;
}

// The page's state is a group, a tab within it and the marked cells. PlayType joins the first two
// to one index, from which the manner, the texts and the kind of cells follow, so nothing else has
// to be updated when a tab changes. Marks are dropped with each change of manner and each Build;
// the finished bets live in gLotteryPlayData.
class TimeLottery : public Game {
 public:
  const GameTable& Table() const override { return kTable; }

  Look LookOf(uint32_t id) const override {
    const int kind = KindOf(id);
    if (kind < 1 || kind > kLastKind) return kNormal;
    if (kind < kFreeCell) return HeldIf(kind - 1 == group_);
    if (kind >= kFirstGroupsManners) {
      // Kinds 9 to 12 hold the manners of groups 0 to 3. Those of a group that isn't chosen get
      // the empty look.
      if (kind - kFirstGroupsManners != group_) return {};
      // The first group has a single play type, so its tab is held whatever its column.
      return HeldIf(group_ == 0 || ColumnOf(id) - 1 == tab_);
    }
    // The position, attribute and free cells each have a kind of their own; only the kind that the
    // chosen manner uses is lit, and only in as many rows as it has.
    if (kind != CellKind() || RowOf(id) < 1 || RowOf(id) > Chosen().rows) return {};
    return HeldIf(grid_[size_t(RowOf(id) - 1)].contains(ColumnOf(id) - 1));
  }

  // Nothing is refused with a message here, so the answer is nullptr in every case. A press beyond
  // a row's ten columns is ignored.
  const char* Choose(uint32_t id) override {
    const int kind = KindOf(id), column = ColumnOf(id) - 1;
    if (kind < 1 || kind > kLastKind) return nullptr;
    if (kind < kFreeCell)
      ChooseManner(kind - 1, 0);
    else if (kind >= kFirstGroupsManners)
      ChooseManner(group_, column);
    else if (column >= 0 && column <= 9)
      Toggle(grid_[size_t(RowOf(id) - 1)], column);
    return nullptr;
  }

  int Manner() const override { return Chosen().code; }
  bool HasRandomBets() const override { return Chosen().IsSingle(); }
  bool MayAdd() const override { return true; }
  const char* HowToBet() const override { return kTexts[PlayType()].howToBet; }
  // The exchange empties the grid before the bets are built, so the marks are gone whatever comes
  // of it.
  Built Build(Pick pick) override {
    return KRAlwaysColorPlayInterface(PlayType(), std::exchange(grid_, {}), gLotteryPlayData, pick);
  }

  void Draw(HDC to) const override {
    constexpr int kLeft = 262, kTop = 186, kPitch = 55;
    const int rows = CellKind() == kFreeCell ? 0 : Chosen().rows;
    // The ones have the lowest row: with three rows the labels are kOnesLabel + 2, + 1 and + 0, at
    // 186, 241 and 296.
    for (int row = 0; row < rows; ++row)
      LayAt(to, kLeft, kTop + row * kPitch, PictureOf(kOnesLabel + rows - 1 - row));
    DrawRule(to, kTexts[PlayType()], kGroups[group_].ruleTop);
  }

  void DrawPastDraw(HDC row, const PastDraw& draw) const override {
    Canvas(row).Write(40, 0, "【" + draw.issue + "期】", {.size = 13, .laidOut = true});
    DrawBalls(row, draw.numbers, kDrawnBall, {{40, 22}, 5, kBlack, 10});
  }

  BetList ListBets(WindowRecord&) const override {
    const LotteryPlayData& bets = gLotteryPlayData;
    // The manner is the one stored with the bets, not that of the tab now chosen. A code that is
    // not in the table gives an empty list.
    const auto manner = std::ranges::find(TimeManners(), bets.manner, &TimeManner::code);
    BetList list = {BetsShape(30)};
    if (manner == TimeManners().end()) return list;
    if (manner->form == TimeForm::kCombination) return ListPositions(bets);
    // Group and sum tickets have no positions; they fall through to the plain rows of balls made
    // from the first line.
    if (manner->form != TimeForm::kGroup && manner->form != TimeForm::kSum) return ListLines(*manner, bets);
    AddRowsOfBalls(list, NumbersOf(bets.betLine[0]), kBetBall, {{0, 0}, 5, kBetOrange, 37});
    return list;
  }

 private:
  // Group 3 with tab 2 is play type 14 + 2 = 16.
  size_t PlayType() const { return kGroups[group_].firstType + size_t(tab_); }
  const TimeManner& Chosen() const { return TimeManners()[PlayType()]; }

  Kind CellKind() const {
    if (Chosen().form == TimeForm::kGroup || Chosen().form == TimeForm::kSum) return kFreeCell;
    return Chosen().code == kBigSmallCode ? kAttributeCell : kPositionCell;
  }

  void ChooseManner(int group, int tab) {
    group_ = group;
    // The column comes straight from an id, so it is held within the group: -1 becomes the first
    // tab, and one too high the last.
    tab_ = std::clamp(tab, 0, kGroups[group].types - 1);
    // The marks belong to the old manner's rows and limits and would be wrong in the new one.
    grid_ = {};
  }

  // Erasing comes first, so a second press on a marked cell only takes the mark away. Otherwise
  // the old marks must go before the new one is set: with one digit to a row, pressing 7 in a row
  // that holds 3 leaves just 7.
  void Toggle(Marks& row, int digit) {
    if (row.erase(digit)) return;
    // The sums are spread over several rows of ten, and one may be chosen in all of them together,
    // so clearing the pressed row would not be enough.
    if (Chosen().form == TimeForm::kSum) grid_ = {};
    if (Chosen().TakesOneInARow()) row.clear();
    row.insert(digit);
  }

  int group_ = 0, tab_ = 0;
  TimeGrid grid_;
};

}  // namespace

void ShiShiCaiViewCreate(WindowRecord& view) { OpenPage(view, std::make_unique<TimeLottery>()); }

}  // namespace ktv
