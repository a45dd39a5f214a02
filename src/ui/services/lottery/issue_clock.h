// Which issue is on sale and for how long, when to ask the service again, and which notice is due. No windows
// and no threads: the page tells the time.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "ui/services/lottery/service.h"

namespace ktv::lottery {

struct Moment {
  int64_t steadyMs;  // for periods
  int64_t seconds;   // by the service's clock
  static Moment Now();
};

// What the strip above the grids says.
struct Strip {
  std::string title = {};                   // the issue, or why there is none
  std::optional<int64_t> secondsLeft = {};  // none: sales have not begun
  double gone = 0;                          // share of the sales period
  bool operator==(const Strip&) const = default;
};
std::string HoursLeft(int64_t seconds);
std::string DaysLeft(int64_t seconds);

// Nothing is asked while an issue counts down; without one, every half minute.
class IssueClock {
 public:
  bool WantsToAsk(Moment now) const;
  unsigned BeginAsking(Moment now);  // the number of the question: only the last one's answer counts
  void TakeAnswer(unsigned question, const std::optional<Issue>& issue, Moment now);
  void TakePushed(const Issue& issue);

  std::optional<std::string> OnSale(Moment now) const;
  Strip StripAt(Moment now) const;

 private:
  struct Sale {
    std::string issue;
    int64_t begin, end;
  };
  void CountDown(const Issue& issue);

  std::optional<Sale> sale_;
  std::string title_, lastAnswered_;
  unsigned question_ = 0;
  int64_t askAtMs_ = 0;
};

// Each notice stands for five seconds, the last one for ten.
class NoticeRoll {
 public:
  void Start(Notices notices, int64_t nowMs);
  void Renew(Notices notices);  // when the one that stands is over; a roll without notices stays empty
  std::string At(int64_t nowMs);

 private:
  Notices notices_, waiting_;
  size_t shown_ = 0;
  int64_t sinceMs_ = 0;
};

}  // namespace ktv::lottery
