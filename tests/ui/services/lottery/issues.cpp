/*
 * Drives the issue clock, the roll of notices and the small text helpers with times given by hand,
 * so nothing here waits. At makes the moments and Poll pairs a question with its answer; the clock
 * keeps state between calls, so the moments in a test must go forward.
 */
#include <gtest/gtest.h>

#include <ctime>

#include "ui/services/lottery/issue_clock.h"

namespace ktv::lottery {
namespace {

// So many seconds after the sales of the usual issue have begun.
Moment At(int seconds) {
  tm noon = {};
  // Leaves it to mktime whether daylight saving time holds on that day.
  noon.tm_isdst = -1;
  strptime("2026-01-01 12", "%Y-%m-%d %H", &noon);
  // Both clocks move together: At(150) is 150,000 milliseconds and 150 seconds past noon.
  return {seconds * 1000LL, mktime(&noon) + seconds};
}

Issue Usual(const char* code = "0000", const char* number = "7") {
  return {code, number, "2026-01-01 12:00:00", "2026-01-01 12:10:00"};
}

void Poll(IssueClock& clock, const std::optional<Issue>& issue, int seconds) {
  clock.TakeAnswer(clock.BeginAsking(At(seconds)), issue, At(seconds));
}

TEST(IssueClock, SellsOnlyBetweenBeginAndEndAndThenAsksEveryHalfMinute) {
  IssueClock clock;
  Poll(clock, Usual(), -5);
  EXPECT_EQ(clock.StripAt(At(-1)), Strip{"第7期"});
  EXPECT_FALSE(clock.OnSale(At(-1)));
  // Of the 600 seconds on sale 150 are over, which leaves 450 and a share of 0.25.
  EXPECT_EQ(clock.StripAt(At(150)), (Strip{"第7期", 450, 0.25}));
  EXPECT_EQ(clock.OnSale(At(599)), "7");
  EXPECT_FALSE(clock.WantsToAsk(At(599)));
  EXPECT_FALSE(clock.OnSale(At(600)));
  EXPECT_TRUE(clock.WantsToAsk(At(600)));

  // The answer still names the issue that has ended, so the next question waits 30 seconds, until
  // 630.
  Poll(clock, Usual(), 600);
  EXPECT_EQ(clock.StripAt(At(601)), (Strip{"正在开奖", 0}));
  EXPECT_FALSE(clock.WantsToAsk(At(629)));
  EXPECT_TRUE(clock.WantsToAsk(At(630)));
}

TEST(IssueClock, TellsWhyNothingIsOnSale) {
  // Except for the last two cases the times would allow a sale at second 10, so the code alone
  // forbids it. In the last one the times can't be read, and the title is all that is left.
  const std::pair<std::optional<Issue>, const char*> cases[] = {
      {Usual("3008"), "正在开奖"},      {Usual("9009"), "正在开奖"},
      {Usual("3016"), "非销售时间"},    {Usual("1234"), "当前期号不正确"},
      {std::nullopt, "当前期号不正确"}, {Issue{"0000", "7", "", "soon"}, "第7期"}};
  for (const auto& [issue, title] : cases) {
    IssueClock clock;
    Poll(clock, issue, 10);
    EXPECT_EQ(clock.StripAt(At(10)), (Strip{title, 0}));
    EXPECT_FALSE(clock.OnSale(At(10)));
  }
}

TEST(IssueClock, APushedIssueHoldsOverAnAnswerThatWasOnItsWay) {
  IssueClock clock;
  // The question is numbered before the push arrives, which is how its later answer is known to be
  // out of date.
  const unsigned question = clock.BeginAsking(At(0));
  clock.TakePushed(Usual("0000", "8"));
  clock.TakeAnswer(question, Usual(), At(1));
  EXPECT_EQ(clock.OnSale(At(2)), "8");
}

TEST(IssueClock, WritesTheTimeLeft) {
  EXPECT_EQ(HoursLeft(3725), "01:02:05");
  EXPECT_EQ(HoursLeft(360000), "100:00:00");
  EXPECT_EQ(DaysLeft(2 * 86400 + 3 * 3600 + 4 * 60), "02天03小时04分");
}

TEST(NoticeRoll, TheLastStaysTwiceAsLongAndANewListWaitsItsTurn) {
  NoticeRoll roll;
  roll.Start({"a", "b"}, 0);
  std::string seen;
  // One letter stands for 2.5 seconds: a stays for two, b as the last for four. The list renewed
  // at 17.5 seconds waits until a has had its 5.
  for (int ms = 0; ms <= 25000; ms += 2500) {
    if (ms == 17500) roll.Renew({"x", "y"});
    seen += roll.At(ms);
  }
  EXPECT_EQ(seen, "aabbbbaaxxy");
}

TEST(History, TextsAreTakenApart) {
  EXPECT_EQ(LotteryHistoryGetDataAndTime("2026-01-31 20:05:09").day, "01-31");
  EXPECT_EQ(LotteryHistoryGetDataAndTime("2026-01-31 20:05:09").time, "20:05");
  EXPECT_EQ(LotteryHistoryGetDataAndTime("20260131 20:05").time, "");
  EXPECT_EQ(LotteryHistoryGetFrontIssue("1/22/3", 2), "1  22  3");
  EXPECT_EQ(LotteryHistoryGetFrontIssue("15", 2), "");
}

}  // namespace
}  // namespace ktv::lottery
