// The bets that a guest has put together, and how the marks of each game become bets. No windows.
#pragma once

#include <array>
#include <cstdint>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace ktv::lottery {

constexpr int kMostLines = 5, kYuanPerBet = 2, kMostYuan = 20000;

// All its bets are of one manner: up to five single ones, or one compound ticket.
struct LotteryPlayData {
  int manner = 0;  // as the service knows it
  int ticketCount = 0;
  int multipt = 1;
  std::string playName = {}, issue = {};
  std::vector<std::string> betLine = {};  // what the guest sees
  std::vector<std::string> chipIns = {};  // what the service gets: one for each single bet, or the ticket

  std::string chipinnum() const;
  int Bets() const { return ticketCount * multipt; }
  int Yuan() const { return Bets() * kYuanPerBet; }
  void Remove(int bet);  // a single one
};
inline LotteryPlayData gLotteryPlayData;  // of the open page; message thread

enum class Pick : uint8_t { kMarked, kOneRandom, kFiveRandom };
// Whatever is refused leaves the record as it was.
enum class Built : int8_t { kDone = 0, kWrongCount = -1, kAgainstRule = -2, kTooMany = -3 };

using Marks = std::set<int>;

// ---- Time lottery

enum class TimeForm : uint8_t {
  kEachDigit,    // every mark is a single bet
  kSingle,       // a digit in each row is one
  kOneInEach,    // the same marks make a ticket of `bets` bets
  kCombination,  // every way to take a digit of each row
  kGroup,        // every `different` of the marked digits, in `bets` ways each
  kSum,          // all triples of digits with the marked sum; three rows of ten sums
};
struct TimeManner {
  const char* name;
  int code;
  TimeForm form;
  int rows;
  int different = 0;  // digits in a bet; 0: any
  int bets = 1;
  int least = 0, most = 10;  // marks of a group

  bool IsSingle() const { return form == TimeForm::kEachDigit || form == TimeForm::kSingle; }
  bool TakesOneInARow() const { return form == TimeForm::kSingle || form == TimeForm::kOneInEach; }
};
constexpr int kBigSmallCode = 20, kAttributes = 4;  // its "digits" are big, small, odd and even
std::span<const TimeManner> TimeManners();          // by play type, 0 to 18

using TimeGrid = std::array<Marks, 5>;  // the digits of each row, from the top
Built KRAlwaysColorPlayInterface(size_t playType, const TimeGrid& grid, LotteryPlayData& bets, Pick pick);

// ---- Quick three

enum QuickManner : int {
  kTwoDifferent = 11,
  kPairAndSingle,  // cells 1 to 6 are the pairs, 7 to 12 the single numbers
  kPair,
  kThreeDifferent,
  kTriple,
  kAnyTriple,
  kAnyRun,
  kSumOfThree,  // cell n is the sum n + 2
};
constexpr int kFaces = 6, kSumOverCell = 2;
Built KRKuaisanPlayInterface(int manner, Pick pick, const Marks& cells, LotteryPlayData& bets);

// ---- Two-colour ball

enum BallManner : int { kSingleBalls = 11, kRedCompound = 14, kBlueCompound = 15 };
constexpr int kRedBalls = 33, kBlueBalls = 16, kRedsOfABet = 6;
struct Balls {
  Marks red, blue;
};
Built KRShuangSeQiuPlayInterface(int manner, Pick pick, const Balls& marked, LotteryPlayData& bets);

// ---- Numbers between slashes

using Numbers = std::vector<std::string>;
Numbers NumbersOf(std::string_view text);  // "1//3" has three, the second empty; so has "1//3/"

}  // namespace ktv::lottery
