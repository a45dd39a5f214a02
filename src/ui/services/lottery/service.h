// What the box asks of the lottery service, which answers through the cloud song server. The questions wait
// for the network: windows hand them to their Errands.
#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ui/services/lottery/bets.h"

namespace ktv::lottery {

enum GameNumber : int { kTimeLottery = 1, kQuickThree = 2, kTwoColourBall = 3 };  // as in gLotterySwitch
int GameCode(int number);                                                         // 0: there is no such game

constexpr std::string_view kAccepted = "0000";
inline constexpr char kSource[] = "ui/lottery";

struct Issue {
  std::string code, number;
  std::string begin, end;  // of sales, by the service's clock
};
struct PastDraw {
  std::string issue;
  Numbers numbers;
};
using Notices = std::vector<std::string>;

std::optional<Issue> AskIssue(int gameCode);
std::vector<PastDraw> AskPastDraws(int gameCode, int most = 100);
Notices AskNotices();  // of quick three
std::string AskAgreement();
// Sent once. The address of the code that pays for it; none: no answer.
std::optional<std::string> OrderTicket(int gameCode, const LotteryPlayData& bets);

void KRInterFaceCheck();  // sends each request once, a real order of 40 yuan too

// "2026-01-31 20:05:00" is "01-31" and "20:05".
struct DayAndTime {
  std::string day, time;
};
DayAndTime LotteryHistoryGetDataAndTime(std::string_view text);
std::string LotteryHistoryGetFrontIssue(std::string_view numbers, size_t blanks);  // in place of each slash

// Questions that a window asks in the background. Nobody waits for them: when it has gone, what is still to
// be asked and the late answers are dropped.
class Errands {
 public:
  using Delivery = std::function<void()>;    // on the message thread
  using Errand = std::function<Delivery()>;  // on a thread of its own

  void Run(std::vector<Errand> inTurn) const;
  void Drop() { life_ = std::make_shared<char>(); }

 private:
  std::shared_ptr<char> life_ = std::make_shared<char>();
};

}  // namespace ktv::lottery
