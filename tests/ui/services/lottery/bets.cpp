/*
 * Compares the bets that the lottery code builds out of marks with a second, slow count taken from
 * the text to be sent, and with tables of expected texts. Enumerate gets its count by visiting
 * possible draws through ForAll, without the formulas under test. AnyGrid and Some draw marks from
 * a generator with a fixed seed, so a run can be repeated. The tables go through Check. Bets
 * gather in one object over several calls, so a test that makes more than one call depends on
 * their order.
 */
#include "ui/services/lottery/bets.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <map>
#include <random>

namespace ktv::lottery {
namespace {

using Digits = std::vector<int>;

// Every sequence of `length` numbers below `limit`.
void ForAll(size_t length, int limit, const std::function<void(const Digits&)>& visit) {
  // The digits work as a counter that starts at zeros with its lowest place in front. A length of
  // 0 still gets one visit, with an empty sequence.
  for (Digits digits(length);;) {
    visit(digits);
    // Carries: below 10, {9, 0} becomes {0, 1}. When the carry runs past the last place, every
    // sequence has had its visit.
    size_t place = 0;
    while (place < length && ++digits[place] == limit) digits[place++] = 0;
    if (place == length) return;
  }
}

// Marks keeps each number once, so its size is the count of different digits: 2 for {4, 7, 4}.
size_t Different(const Digits& digits) { return Marks(digits.begin(), digits.end()).size(); }

// The bets that the service would read out of an order of the time lottery, counted one by one.
int Enumerate(int manner, const std::string& sent) {
  const Numbers rows = NumbersOf(sent);
  auto has = [&](size_t row, int digit) { return rows[row].find(char('0' + digit)) != std::string::npos; };
  int count = 0;
  // Compares a sequence with the last rows that were sent, not the first. For manner 23 and "1/2"
  // the two-digit draw 1, 2 counts once and the one-digit draw 2 once more, which makes 2.
  auto inOrder = [&](size_t stars) {
    ForAll(stars, 10, [&](const Digits& digits) {
      size_t n = 0;
      while (n < stars && has(rows.size() - stars + n, digits[n])) ++n;
      count += n == stars;
    });
  };
  // Of all the orders of the same digits just the ascending one counts, so 1, 1, 2 is one bet and
  // not three.
  auto inAnyOrder = [&](size_t stars, const std::function<bool(const Digits&)>& wins) {
    ForAll(stars, 10, [&](const Digits& digits) { count += std::ranges::is_sorted(digits) && wins(digits); });
  };
  // All digits must come from the single row that was sent, with the given number of different
  // ones among them. "123" with two stars and two different digits gives 12, 13 and 23, so 3.
  auto group = [&](size_t stars, size_t different) {
    inAnyOrder(stars, [&](const Digits& digits) {
      return Different(digits) == different && std::ranges::all_of(digits, [&](int d) { return has(0, d); });
    });
  };
  // Each manner has the lengths of the draws that it bets on at once. Manner 25 with one digit in
  // each of five rows is four bets, for lengths 5, 3, 2 and 1.
  const std::map<int, std::vector<size_t>> kStars = {{19, {2}},       {18, {3}},         {16, {5}},
                                                     {22, {5}},       {20, {2}},         {23, {2, 1}},
                                                     {24, {3, 2, 1}}, {25, {5, 3, 2, 1}}};
  if (kStars.contains(manner))
    std::ranges::for_each(kStars.at(manner), inOrder);
  else if (manner == 26 || manner == 28)
    group(manner == 26 ? 2 : 3, 2);
  else if (manner == 30)
    group(3, 3);
  else if (manner == 31)
    inAnyOrder(3, [&](const Digits& d) { return d[0] + d[1] + d[2] == std::stoi(sent); });
  else
    count = int(std::ranges::count(sent, ',')) + 1;
  return count;
}

// Draws again until the set is full, as repeats don't make it grow. The count must not exceed the
// size of the range, or the loop would not end.
Marks Some(std::mt19937& luck, int count, int lowest, int highest) {
  Marks marks;
  while (std::ssize(marks) < count) marks.insert(lowest + int(luck() % unsigned(highest - lowest + 1)));
  return marks;
}

// For a sum the grid is read as tens and units: round 13 marks the 3 in row 1, round 27 the 7 in
// row 2. Sums from 0 to 27 are thus reached, one in each round.
TimeGrid AnyGrid(const TimeManner& manner, std::mt19937& luck, int round) {
  TimeGrid grid;
  if (manner.form == TimeForm::kSum) {
    grid[size_t(round % 28 / 10)] = {round % 28 % 10};
    return grid;
  }
  // One digit in a row is drawn from 0 to 3, so that equal digits in different rows are frequent.
  // Some types demand such a pair and others refuse it.
  for (Marks& row : grid)
    row = Some(luck, manner.TakesOneInARow() ? 1 : 1 + int(luck() % 10), 0, manner.TakesOneInARow() ? 3 : 9);
  return grid;
}

TEST(Counting, EveryTimeMannerAgreesWithAnEnumerationOfWhatIsSent) {
  std::mt19937 luck(1);
  for (size_t type = 0; type < TimeManners().size(); ++type) {
    const TimeManner& manner = TimeManners()[type];
    int built = 0;
    // Five digits mean 100,000 sequences for each count, hence the few rounds there. Elsewhere 56
    // rounds go through the 28 sums twice.
    for (int round = 0; round < (manner.rows == 5 ? 4 : 56); ++round) {
      LotteryPlayData bets;
      // Random marks may break a type's rule, and those rounds are passed over. The check on built
      // below makes sure that not all of them were.
      if (KRAlwaysColorPlayInterface(type, AnyGrid(manner, luck, round), bets, Pick::kMarked) != Built::kDone)
        continue;
      ++built;
      EXPECT_EQ(bets.ticketCount, Enumerate(bets.manner, bets.chipinnum()))
          << type << " " << bets.chipinnum();
    }
    EXPECT_GT(built, 0) << type;
  }
}

TEST(Counting, BallTicketsAgreeWithAnEnumerationOfWhatIsSent) {
  std::mt19937 luck(1);
  for (int more = 1; more <= 15; ++more) {
    for (int manner : {kRedCompound, kBlueCompound}) {
      // One manner grows the reds from 7 to 16 with one blue, the other the blues from 2 to 16
      // with six reds.
      const int reds = manner == kRedCompound ? std::min(6 + more, 16) : 6;
      const int blues = manner == kRedCompound ? 1 : 1 + more;
      LotteryPlayData bets;
      ASSERT_EQ(KRShuangSeQiuPlayInterface(manner, Pick::kMarked,
                                           {Some(luck, reds, 1, 33), Some(luck, blues, 1, 16)}, bets),
                Built::kDone);
      // The double slash between reds and blues leaves an empty text in the list, so the place of
      // that text is the number of reds.
      const Numbers sent = NumbersOf(bets.chipinnum());
      const auto gap = std::ranges::find(sent, "");
      int count = 0;
      // For each blue every subset of the reds is tried as a row of zeros and ones, and those with
      // six ones count. Seven reds and one blue give 7.
      for (auto blue = gap + 1; blue != sent.end(); ++blue)
        ForAll(size_t(gap - sent.begin()), 2,
               [&](const Digits& in) { count += std::ranges::count(in, 1) == 6; });
      EXPECT_EQ(bets.ticketCount, count) << bets.chipinnum();
    }
  }
}

// The defaults describe bets that nothing was added to. A refused case names its result alone, and
// Check then also proves that the refusal left the bets empty.
struct Expected {
  Built built;
  int manner = 0, count = 0;
  std::string sent = {};
  Numbers lines = {};
};

void Check(Built built, const LotteryPlayData& bets, const Expected& expected) {
  EXPECT_EQ(built, expected.built);
  EXPECT_EQ(bets.manner, expected.manner);
  EXPECT_EQ(bets.ticketCount, expected.count);
  EXPECT_EQ(bets.chipinnum(), expected.sent);
  EXPECT_EQ(bets.betLine, expected.lines);
}

using enum Built;

TEST(TimeLottery, MarksBecomeTheServicesTexts) {
  // Each row has a different digit, so the text shows which rows were read: a type that sends
  // "1/2" has used the first two.
  const TimeGrid five = {{{1}, {2}, {3}, {4}, {5}}};
  // The type is a place in TimeManners, while the expected manner is the number that the bets
  // carry. In type 3 the marks 0 and 3 over 5 make 2 times 1 bets, sent as "03/5". Type 5 makes
  // three pairs of 1, 2 and 3.
  const struct {
    size_t type;
    TimeGrid grid;
    Expected expected;
  } cases[] = {
      {0, {{{1, 3, 7}}}, {kDone, 15, 3, "1,3,7", {"1", "3", "7"}}},
      {0, {{{0, 1, 2, 3, 4, 5}}}, {kTooMany}},
      {0, {}, {kWrongCount}},
      {1, five, {kDone, 14, 1, "1/2", {"1/2"}}},
      {1, {{{3}}}, {kWrongCount}},
      {2, five, {kDone, 23, 2, "1/2", {"1/2"}}},
      {3, {{{0, 3}, {5}}}, {kDone, 19, 2, "03/5", {"0/3/", "5/"}}},
      {3, five, {kWrongCount}},
      {4, five, {kDone, 21, 1, "1/2", {"1/2"}}},
      {4, {{{3}, {3}}}, {kAgainstRule}},
      {5, {{{1, 2, 3}}}, {kDone, 26, 3, "123", {"1/2/3/"}}},
      {5, {{{1, 2}}}, {kWrongCount}},
      {5, {{{0, 1, 2, 3, 4, 5, 6}}}, {kWrongCount}},
      {6, five, {kDone, 13, 1, "1/2/3", {"1/2/3"}}},
      {8, {{{1, 2, 3, 4}, {5}}}, {kWrongCount}},
      {9, {{{4}, {7}, {4}}}, {kDone, 27, 1, "4/7/4", {"4/7/4"}}},
      {9, {{{4}, {4}, {4}}}, {kAgainstRule}},
      {9, five, {kAgainstRule}},
      {10, five, {kDone, 29, 1, "1/2/3", {"1/2/3"}}},
      {10, {{{4}, {7}, {4}}}, {kAgainstRule}},
      {11, five, {kWrongCount}},
      {12, {{{1, 2, 3}}}, {kWrongCount}},
      {13, {{{}, {3}}}, {kDone, 31, 15, "13", {"13"}}},
      {13, {}, {kWrongCount}},
      {14, five, {kDone, 11, 1, "1/2/3/4/5", {"1/2/3/4/5"}}},
      {15, five, {kDone, 25, 4, "1/2/3/4/5", {"1/2/3/4/5/"}}},
      {18, {{{0}, {3}}}, {kDone, 20, 1, "0/3", {"0/3"}}},
      {18, {{{0}, {4}}}, {kWrongCount}},
  };
  for (const auto& [type, grid, expected] : cases) {
    SCOPED_TRACE(type);
    LotteryPlayData bets;
    Check(KRAlwaysColorPlayInterface(type, grid, bets, Pick::kMarked), bets, expected);
  }
}

TEST(QuickThree, CellsBecomeTheServicesTexts) {
  // Cells are places on the page and need not be the numbers sent: cell 8 of manner 18 is sent as
  // 10, and cells 5 and 9 of manner 12 as 5/5/3. Manners 16 and 17 need no cell and add no line.
  const struct {
    int manner;
    Marks cells;
    Expected expected;
  } cases[] = {
      {11, {5, 2}, {kDone, 11, 1, "2/5", {"2/5"}}},
      {11, {}, {kWrongCount}},
      {11, {2}, {kAgainstRule}},
      {12, {5, 9}, {kDone, 12, 1, "5/5/3", {"5/5/3"}}},
      {13, {1, 4, 6}, {kDone, 13, 3, "11,44,66", {"1/1", "4/4", "6/6"}}},
      {14, {1, 4, 6}, {kDone, 14, 1, "1/4/6", {"1/4/6"}}},
      {14, {1, 4}, {kAgainstRule}},
      {15, {2, 3}, {kDone, 15, 2, "222,333", {"2/2/2", "3/3/3"}}},
      {16, {}, {kDone, 16, 1, "000"}},
      {17, {}, {kDone, 17, 1, "000"}},
      {18, {8}, {kDone, 18, 1, "10", {"10"}}},
      {18, {}, {kAgainstRule}},
  };
  for (const auto& [manner, cells, expected] : cases) {
    SCOPED_TRACE(manner);
    LotteryPlayData bets;
    Check(KRKuaisanPlayInterface(manner, Pick::kMarked, cells, bets), bets, expected);
  }
}

TEST(TwoColourBall, BallsBecomeTheServicesTexts) {
  const Marks six = {3, 7, 12, 19, 25, 31}, seven = {1, 2, 3, 4, 5, 6, 33};
  // Numbers have two digits, and a double slash parts reds from blues. Six reds with the blues 9
  // and 16 count as two bets but stay one line.
  const std::string single = "03/07/12/19/25/31//09", blues = single + "/16";
  const struct {
    int manner;
    Balls balls;
    Expected expected;
  } cases[] = {
      {11, {six, {9}}, {kDone, 11, 1, single, {single}}},
      {11, {seven, {9}}, {kWrongCount}},
      {11, {six, {}}, {kWrongCount}},
      {14, {six, {9}}, {kWrongCount}},
      {14, {seven, {}}, {kAgainstRule}},
      {15, {six, {9, 16}}, {kDone, 15, 2, blues, {blues}}},
      {15, {six, {9}}, {kAgainstRule}},
  };
  for (const auto& [manner, balls, expected] : cases) {
    SCOPED_TRACE(manner);
    LotteryPlayData bets;
    Check(KRShuangSeQiuPlayInterface(manner, Pick::kMarked, balls, bets), bets, expected);
  }
}

TEST(Bets, WhatWouldPassFiveChangesNothingAndAnyOneCanBeRemoved) {
  LotteryPlayData bets;
  // Two pairs and two more make 4 bets. The third call would make 6, so it is refused as a whole
  // rather than filled up to five.
  KRKuaisanPlayInterface(kPair, Pick::kMarked, {1, 2}, bets);
  KRKuaisanPlayInterface(kPair, Pick::kMarked, {1, 3}, bets);
  Check(KRKuaisanPlayInterface(kPair, Pick::kMarked, {5, 6}, bets), bets,
        {kTooMany, 13, 4, "11,22,11,33", {"1/1", "2/2", "1/1", "3/3"}});
  // Four lines end at index 3, so removing 4 changes nothing. Index 2 is the second 1/1, and its
  // twin in front stays.
  bets.Remove(4);
  bets.Remove(2);
  Check(kDone, bets, {kDone, 13, 3, "11,22,33", {"1/1", "2/2", "3/3"}});
  // With the last line gone the manner falls back to 0 as well, as in bets that were never used.
  for (int n = 0; n < 3; ++n) bets.Remove(0);
  Check(kDone, bets, {kDone});
}

Digits DigitsOf(const std::string& line) {
  Digits digits;
  // An empty number becomes -1 instead of being dropped, so that the numbers behind a double slash
  // keep their places.
  for (const std::string& number : NumbersOf(line)) digits.push_back(number.empty() ? -1 : std::stoi(number));
  return digits;
}

// A random bet is one that the guest could have marked.
TEST(Bets, RandomOnesKeepTheRules) {
  for (int round = 0; round < 100; ++round) {
    LotteryPlayData bets, marked;
    for (size_t type : {0u, 1u, 4u, 6u, 9u, 10u, 14u}) {
      // The bets still hold the five of the type before, so five random ones have to replace them;
      // adding would pass the limit. One random bet is an addition, and so is refused.
      ASSERT_EQ(KRAlwaysColorPlayInterface(type, {}, bets, Pick::kFiveRandom), kDone);
      EXPECT_EQ(std::set(bets.betLine.begin(), bets.betLine.end()).size(), 5u);
      EXPECT_EQ(KRAlwaysColorPlayInterface(type, {}, bets, Pick::kOneRandom), kTooMany);
      // Plays each random line back as a guest's marks, one digit in a row. A line that broke a
      // rule would be refused here, and the two texts would differ.
      marked = {};
      for (const std::string& line : bets.betLine) {
        TimeGrid grid;
        for (size_t row = 0; int digit : DigitsOf(line)) grid.at(row++) = {digit};
        KRAlwaysColorPlayInterface(type, grid, marked, Pick::kMarked);
      }
      EXPECT_EQ(marked.chipinnum(), bets.chipinnum());
    }
    // Each manner is paired with how many different numbers its three dice must show, such as two
    // for 5/5/3 and one for 2/2/2.
    for (auto [manner, different] : {std::pair(11, 2u), {12, 2u}, {13, 1u}, {14, 3u}, {15, 1u}}) {
      KRKuaisanPlayInterface(manner, Pick::kFiveRandom, {}, bets);
      const Digits dice = DigitsOf(bets.betLine.at(4));
      EXPECT_EQ(Different(dice), different);
      EXPECT_TRUE(std::ranges::min(dice) >= 1 && std::ranges::max(dice) <= 6);
    }
    KRShuangSeQiuPlayInterface(kSingleBalls, Pick::kFiveRandom, {}, bets);
    // One bet takes 21 characters: six reds with five slashes are 17, the double slash 2 and the
    // blue 2. Five bets and four commas make 109.
    EXPECT_EQ(bets.chipinnum().size(), 109u);
    // Places 0 to 5 are the reds, place 6 is the -1 of the double slash and place 7 is the blue.
    const Digits balls = DigitsOf(bets.betLine.at(0));
    EXPECT_TRUE(balls.at(0) >= 1 && balls.at(5) <= 33 && balls.at(7) >= 1 && balls.at(7) <= 16);
  }
}

}  // namespace
}  // namespace ktv::lottery
