/*
 * Turns the marked or drawn numbers of three games into the record of bets, keeping the text for
 * the guest apart from the text for the service. Each game's entry function finds the manner,
 * checks the marks and ends in Append for single bets or Replace for a ticket. The record is
 * written only once the checks have passed, so a refusal changes nothing. Random bets come from
 * rand(), which the caller has to seed.
 */
#include "ui/services/lottery/bets.h"

#include <algorithm>
#include <cstdlib>
#include <functional>

namespace ktv::lottery {

namespace {

using Digits = std::vector<int>;

struct Manner {
  int code;
  const char* name;
};

struct SingleBet {
  std::string line, chipIn;
  bool operator==(const SingleBet&) const = default;
};
using SingleBets = std::vector<SingleBet>;

template <typename Values>
std::string Join(const Values& values, std::string_view between, size_t width = 1) {
  std::string text;
  for (int value : values) {
    const std::string digits = std::to_string(value);
    if (!text.empty()) text += between;
    // The min keeps the unsigned subtraction from wrapping when a number is longer than width; 3
    // and 12 with width 2 give 03/12.
    text += std::string(width - std::min(width, digits.size()), '0') + digits;
  }
  return text;
}

SingleBet Slashed(const Digits& digits) { return {Join(digits, "/"), Join(digits, "/")}; }

int Subsets(size_t of, int size) {
  int count = 1;
  // Multiplying before dividing leaves no remainder, since each product is a multiple of its
  // divisor: for 6 of 7 count runs 7, 21, 35, 35, 21, 7. With too few items it becomes 0.
  for (int taken = 0; taken < size; ++taken) count = count * (int(of) - taken) / (taken + 1);
  return count;
}

// A repeat is drawn again, so the range must hold at least count numbers or the loop never ends.
// The result is in the order drawn, not sorted.
Digits DrawDifferent(int count, int lowest, int highest) {
  Digits drawn;
  while (std::ssize(drawn) < count) {
    const int number = lowest + rand() % (highest - lowest + 1);
    if (std::ranges::count(drawn, number) == 0) drawn.push_back(number);
  }
  return drawn;
}

bool IsFull(const LotteryPlayData& bets) { return bets.ticketCount >= kMostLines; }

// Adds all of more or none: four bets and two new ones are refused together. The old manner is
// overwritten unseen, so the caller must first drop bets of another manner. Multiplier and issue
// stay.
Built Append(LotteryPlayData& bets, Manner manner, const SingleBets& more) {
  if (bets.ticketCount + std::ssize(more) > kMostLines) return Built::kTooMany;
  bets.manner = manner.code;
  bets.playName = manner.name;
  for (const SingleBet& bet : more) {
    bets.betLine.push_back(bet.line);
    bets.chipIns.push_back(bet.chipIn);
    ++bets.ticketCount;
  }
  return Built::kDone;
}

enum class Repeats : uint8_t { kAllowed, kDrawnAgain };

// One random bet joins those already there and may equal one of them. Five replace the whole
// record, multiplier included. With kDrawnAgain a repeat within the five is drawn anew, so draw
// must be able to give at least five different bets.
Built AppendRandom(LotteryPlayData& bets, Manner manner, Pick pick, Repeats repeats,
                   const std::function<SingleBet()>& draw) {
  if (pick == Pick::kOneRandom) return Append(bets, manner, {draw()});
  SingleBets five;
  while (five.size() < kMostLines) {
    const SingleBet bet = draw();
    if (repeats == Repeats::kAllowed || std::ranges::count(five, bet) == 0) five.push_back(bet);
  }
  bets = {};
  return Append(bets, manner, five);
}

// The count is that of the bets within one ticket and may far exceed kMostLines, while chipIns
// gets a single text. The multiplier returns to 1 and the issue is emptied, as they are not named
// here.
Built Replace(LotteryPlayData& bets, Manner manner, int count, Numbers lines, const std::string& chipIn) {
  bets = {.manner = manner.code,
          .ticketCount = count,
          .playName = manner.name,
          .betLine = std::move(lines),
          .chipIns = {chipIn}};
  return Built::kDone;
}

}  // namespace

std::string LotteryPlayData::chipinnum() const {
  std::string text;
  for (const std::string& piece : chipIns) text += (text.empty() ? "" : ",") + piece;
  return text;
}

void LotteryPlayData::Remove(int bet) {
  if (bet < 0 || bet >= std::ssize(chipIns)) return;
  // A ticket has one chipIns entry but may have several lines or none, so it has to leave here:
  // the erasing below needs line and entry at the same index.
  if (chipIns.size() == 1) {
    *this = {};
    return;
  }
  betLine.erase(betLine.begin() + bet);
  chipIns.erase(chipIns.begin() + bet);
  --ticketCount;
}

Numbers NumbersOf(std::string_view text) {
  Numbers numbers;
  while (!text.empty()) {
    const size_t end = std::min(text.find('/'), text.size());
    numbers.emplace_back(text.substr(0, end));
    // Without a slash left, end + 1 would step past the text, hence the second min. A closing
    // slash goes with its piece, so 05/ gives one number.
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return numbers;
}

// ---- Time lottery

namespace {

using enum TimeForm;
constexpr int kDigits = 10, kFiveStarsCode = 25;

// The position is the play type, so the order is fixed. In a group row the numbers after the row
// count are digits per bet, ways, least and most marks: with 2, 1, 3, 6, four marks make 6 bets.
constexpr TimeManner kTimeManners[] = {
    {"标准一星", 15, kEachDigit, 1},
    {"二星单式", 14, kSingle, 2},
    {"复选二星", 23, kOneInEach, 2, 0, 2},
    {"组合二星", 19, kCombination, 2},
    {"二星组选单式", 21, kSingle, 2, 2},
    {"二星组选复式", 26, kGroup, 1, 2, 1, 3, 6},
    {"三星单式", 13, kSingle, 3},
    {"复选三星", 24, kOneInEach, 3, 0, 3},
    {"组合三星", 18, kCombination, 3},
    {"三星组三单式", 27, kSingle, 3, 2},
    {"三星组六单式", 29, kSingle, 3, 3},
    {"三星组三复式", 28, kGroup, 1, 2, 2, 2},  // either digit may be the double one
    {"三星组六复式", 30, kGroup, 1, 3, 1, 4},
    {"三星组选和值", 31, kSum, 3},
    {"五星单式", 11, kSingle, 5},
    {"复选五星", kFiveStarsCode, kOneInEach, 5, 0, 4},  // there is no bet on four digits
    {"组合五星", 16, kCombination, 5},
    {"五星通选", 22, kOneInEach, 5},
    {"大小单双", kBigSmallCode, kOneInEach, 2},
};

Manner Named(const TimeManner& manner) { return {manner.code, manner.name}; }

// None unless each row has exactly one.
Digits OneOfEachRow(std::span<const Marks> rows) {
  Digits digits;
  for (const Marks& row : rows) {
    if (row.size() != 1) return {};
    digits.push_back(*row.begin());
  }
  return digits;
}

// With three rows and different at 2, the digits 3 3 7 pass, while 3 7 9 and 3 3 3 fail.
bool KeepsRule(const TimeManner& manner, const Digits& digits) {
  return manner.different == 0 || std::ssize(Marks(digits.begin(), digits.end())) == manner.different;
}

SingleBet DrawDigits(const TimeManner& manner) {
  Digits digits(size_t(manner.rows));
  do {
    for (int& digit : digits) digit = rand() % kDigits;
  } while (!KeepsRule(manner, digits));
  return Slashed(digits);
}

Built AddSingles(const TimeManner& manner, std::span<const Marks> rows, LotteryPlayData& bets) {
  if (IsFull(bets)) return Built::kTooMany;
  SingleBets more;
  if (manner.form == kEachDigit) {
    // Each mark is a bet of its own, so three marks on top of three bets make six, and Append
    // refuses them all.
    for (int digit : rows[0]) more.push_back(Slashed({digit}));
  } else if (const Digits digits = OneOfEachRow(rows); !digits.empty()) {
    if (!KeepsRule(manner, digits)) return Built::kAgainstRule;
    more.push_back(Slashed(digits));
  }
  return more.empty() ? Built::kWrongCount : Append(bets, Named(manner), more);
}

Built BuildOneInEach(const TimeManner& manner, std::span<const Marks> rows, LotteryPlayData& bets) {
  const Digits digits = OneOfEachRow(rows);
  if (digits.empty()) return Built::kWrongCount;
  if (manner.code == kBigSmallCode && std::ranges::max(digits) >= kAttributes) return Built::kWrongCount;
  const std::string text = Join(digits, "/");
  return Replace(bets, Named(manner), manner.bets, {manner.code == kFiveStarsCode ? text + "/" : text}, text);
}

Built BuildCombination(const TimeManner& manner, std::span<const Marks> rows, LotteryPlayData& bets) {
  int count = 1;
  Numbers lines;
  std::string chipIn;
  for (const Marks& row : rows) {
    // An empty row makes the product 0 and one digit in each row makes it 1; both are refused
    // below. Rows with 2, 1 and 2 marks give 4 bets.
    count *= int(row.size());
    lines.push_back(Join(row, "/") + "/");
    chipIn += (chipIn.empty() ? "" : "/") + Join(row, "");
  }
  return count < 2 ? Built::kWrongCount : Replace(bets, Named(manner), count, lines, chipIn);
}

Built BuildGroup(const TimeManner& manner, const Marks& digits, LotteryPlayData& bets) {
  if (std::ssize(digits) < manner.least || std::ssize(digits) > manner.most) return Built::kWrongCount;
  return Replace(bets, Named(manner), Subsets(digits.size(), manner.different) * manner.bets,
                 {Join(digits, "/") + "/"}, Join(digits, ""));
}

Built BuildSum(const TimeManner& manner, std::span<const Marks> rows, LotteryPlayData& bets) {
  int sum = -1, count = 0;
  for (size_t row = 0; row < rows.size(); ++row) {
    // The row stands for the tens, so a 7 in the second row is 17. Of several marks the largest
    // sum counts.
    if (!rows[row].empty()) sum = int(row) * kDigits + *rows[row].rbegin();
  }
  // Triples are taken in rising order, so each set of digits counts once: sum 2 has 0 0 2 and 0 1
  // 1. Without a mark the sum is -1, which finds no triple, as do 28 and 29.
  for (int low = 0; low < kDigits; ++low) {
    for (int middle = low; middle < kDigits; ++middle) {
      const int high = sum - low - middle;
      count += high >= middle && high < kDigits;
    }
  }
  if (count == 0) return Built::kWrongCount;
  return Replace(bets, Named(manner), count, {std::to_string(sum)}, std::to_string(sum));
}

}  // namespace

std::span<const TimeManner> TimeManners() { return kTimeManners; }

// An unknown play type changes nothing and still gives kDone. Ticket forms are built from the
// marks whatever pick says.
Built KRAlwaysColorPlayInterface(size_t playType, const TimeGrid& grid, LotteryPlayData& bets, Pick pick) {
  if (playType >= std::size(kTimeManners)) return Built::kDone;
  const TimeManner& manner = kTimeManners[playType];
  const auto rows = std::span(grid).first(size_t(manner.rows));
  if (manner.form == kOneInEach) return BuildOneInEach(manner, rows, bets);
  if (manner.form == kCombination) return BuildCombination(manner, rows, bets);
  if (manner.form == kGroup) return BuildGroup(manner, rows[0], bets);
  if (manner.form == kSum) return BuildSum(manner, rows, bets);
  if (pick == Pick::kMarked) return AddSingles(manner, rows, bets);
  return AppendRandom(bets, Named(manner), pick, Repeats::kDrawnAgain, [&] { return DrawDigits(manner); });
}

// ---- Quick three

namespace {

struct DiceManner {
  const char* name;
  int different = 0;  // numbers in a single bet; 0: the manner is one ticket
  int firstTimes = 1;
};
constexpr DiceManner kDiceManners[] = {
    {"二不同", 2},        {"二同号单选", 2, 2}, {"二同号复选", 1, 2}, {"三不同号", 3},
    {"三同号单选", 1, 3}, {"三同号通选"},       {"三连号通选"},       {"和值"}};

// A pair or a triple alone is sent without slashes.
SingleBet DiceBet(const DiceManner& manner, Digits numbers) {
  numbers.insert(numbers.begin(), size_t(manner.firstTimes - 1), int(numbers[0]));
  return {Join(numbers, "/"), Join(numbers, manner.different == 1 ? "" : "/")};
}

Built AddDice(Manner named, const DiceManner& manner, const Marks& cells, LotteryPlayData& bets) {
  if (IsFull(bets)) return Built::kTooMany;
  if (cells.empty()) return named.code == kThreeDifferent ? Built::kAgainstRule : Built::kWrongCount;
  Digits numbers;
  // Cells 7 to 12 become 1 to 6 again. The set yields low cells first, so the pair comes before
  // the single number and DiceBet repeats the right one: cells 5 and 8 give 5/5/2.
  for (int cell : cells) numbers.push_back((cell - 1) % kFaces + 1);
  SingleBets more;
  if (manner.different == 1) {
    for (int number : numbers) more.push_back(DiceBet(manner, {number}));
  } else if (std::ssize(numbers) == manner.different) {
    more.push_back(DiceBet(manner, numbers));
  }
  return more.empty() ? Built::kAgainstRule : Append(bets, named, more);
}

}  // namespace

Built KRKuaisanPlayInterface(int code, Pick pick, const Marks& cells, LotteryPlayData& bets) {
  if (code < kTwoDifferent || code > kSumOfThree) return Built::kDone;
  const DiceManner& manner = kDiceManners[code - kTwoDifferent];
  const Manner named = {code, manner.name};
  if (manner.different > 0) {
    if (pick == Pick::kMarked) return AddDice(named, manner, cells, bets);
    return AppendRandom(bets, named, pick, Repeats::kAllowed,
                        [&] { return DiceBet(manner, DrawDifferent(manner.different, 1, kFaces)); });
  }
  if (pick != Pick::kMarked) return Built::kDone;
  // The two manners that end here leave nothing to choose: one bet, no line to show and a fixed
  // text to send.
  if (code != kSumOfThree) return Replace(bets, named, 1, {}, "000");
  if (cells.empty()) return Built::kAgainstRule;
  const std::string sum = std::to_string(*cells.rbegin() + kSumOverCell);
  return Replace(bets, named, 1, {sum}, sum);
}

// ---- Two-colour ball

namespace {

SingleBet BallBet(const Balls& balls) {
  // NumbersOf reads the double slash back as an empty piece, which parts red from blue.
  const std::string line = Join(balls.red, "/", 2) + "//" + Join(balls.blue, "/", 2);
  return {line, line};
}

SingleBet DrawBalls() {
  const Digits red = DrawDifferent(kRedsOfABet, 1, kRedBalls);
  return BallBet({Marks(red.begin(), red.end()), {DrawDifferent(1, 1, kBlueBalls)[0]}});
}

// Every six of the reds go with each blue: 8 reds and 2 blues give 28 times 2, or 56 bets. At most
// 20 reds keep the product well within an int.
Built BuildCompound(Manner manner, int leastRed, int leastBlue, const Balls& balls, LotteryPlayData& bets) {
  constexpr int kMostRed = 20;
  if (std::ssize(balls.red) < leastRed || std::ssize(balls.red) > kMostRed) return Built::kWrongCount;
  if (std::ssize(balls.blue) < leastBlue) return Built::kAgainstRule;
  const std::string line = BallBet(balls).line;
  return Replace(bets, manner, Subsets(balls.red.size(), kRedsOfABet) * int(balls.blue.size()), {line}, line);
}

}  // namespace

Built KRShuangSeQiuPlayInterface(int code, Pick pick, const Balls& marked, LotteryPlayData& bets) {
  constexpr Manner kSingleBet = {kSingleBalls, "单式投注"};
  if (pick != Pick::kMarked) {
    return code == kSingleBalls ? AppendRandom(bets, kSingleBet, pick, Repeats::kAllowed, DrawBalls)
                                : Built::kDone;
  }
  if (code == kRedCompound) return BuildCompound({code, "红球复式"}, kRedsOfABet + 1, 1, marked, bets);
  if (code == kBlueCompound) return BuildCompound({code, "蓝球复式"}, kRedsOfABet, 2, marked, bets);
  if (code != kSingleBalls) return Built::kDone;
  if (IsFull(bets)) return Built::kTooMany;
  if (marked.red.size() != kRedsOfABet || marked.blue.size() != 1) return Built::kWrongCount;
  return Append(bets, kSingleBet, {BallBet(marked)});
}

}  // namespace ktv::lottery
