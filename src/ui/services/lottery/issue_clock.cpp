/*
 * Follows one issue from its announcement to the end of its sale and rolls the notices, with the
 * time handed in by the caller. BeginAsking ends the old sale and numbers a question; TakeAnswer
 * or TakePushed then starts the next count-down through CountDown. Sale periods are measured by
 * the service's clock, waiting times by the steady one. StripAt and OnSale only read that state,
 * while NoticeRoll::At also moves the roll on.
 */
#include "ui/services/lottery/issue_clock.h"

#include <algorithm>
#include <ctime>
#include <utility>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/service_info.h"

namespace ktv::lottery {

namespace {

constexpr int kQuietMs = 30000, kNoticeMs = 5000;
constexpr int kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour;

struct NoSale {
  const char *title, *logged;
};
constexpr NoSale kDrawing = {"正在开奖", "正在开奖!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!"},
                 kClosed = {"非销售时间", "非销售时间!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!"},
                 kWrongIssue = {"当前期号不正确", "期号不正确，有期号!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!"},
                 kNoIssue = {"当前期号不正确", "期号不正确，没有期号!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!"};

// What can't be read is long past.
int64_t SecondsOf(const std::string& text) {
  tm time = {};
  // Lets mktime find out for itself whether summer time applies.
  time.tm_isdst = -1;
  return strptime(text.c_str(), "%Y-%m-%d %H:%M:%S", &time) ? mktime(&time) : 0;
}

// An issue that is "on sale" again after its count-down is being drawn.
NoSale StatusOf(const std::string& code) {
  if (code == kAccepted || code == "3008" || code == "9009") return kDrawing;
  return code == "3016" ? kClosed : kWrongIssue;
}

}  // namespace

Moment Moment::Now() { return {MonotonicMs(), MonotonicMs() / 1000 + gLotterySystemTimeOffset}; }

std::string HoursLeft(int64_t seconds) {
  return CommandText("%02d:%02d:%02d", int(seconds / kHour), int(seconds % kHour / kMinute),
                     int(seconds % kMinute));
}

std::string DaysLeft(int64_t seconds) {
  return CommandText("%02d天%02d小时%02d分", int(seconds / kDay), int(seconds % kDay / kHour),
                     int(seconds % kHour / kMinute));
}

bool IssueClock::WantsToAsk(Moment now) const {
  return sale_ ? now.seconds >= sale_->end : now.steadyMs >= askAtMs_;
}

unsigned IssueClock::BeginAsking(Moment now) {
  if (sale_) KRDebugFunction(kSource, __LINE__, "Time out\n");
  sale_.reset();
  // Set before the answer is there, so that the next ticks do not ask again while the question is
  // under way.
  askAtMs_ = now.steadyMs + kQuietMs;
  return ++question_;
}

void IssueClock::TakeAnswer(unsigned question, const std::optional<Issue>& issue, Moment now) {
  if (question != question_) return;
  // The service may still name the issue whose count-down has just ended; that is no new sale, and
  // StatusOf reports it as being drawn.
  if (issue && issue->code == kAccepted && issue->number != lastAnswered_) {
    KRDebugFunction(kSource, __LINE__, "get data success");
    lastAnswered_ = issue->number;
    return CountDown(*issue);
  }
  if (issue) DebugLog(kSource, __LINE__, "get issue Code:%s", issue->code.c_str());
  const NoSale status = issue ? StatusOf(issue->code) : kNoIssue;
  // A status is logged when the title changes, not at every repeated question.
  if (std::exchange(title_, status.title) != status.title) KRDebugFunction(kSource, __LINE__, status.logged);
  askAtMs_ = now.steadyMs + kQuietMs;
}

void IssueClock::TakePushed(const Issue& issue) {
  KRDebugFunction(kSource, __LINE__, "inform CurrentIssue");
  // Makes the answer to a question still under way stale, so that it can't overwrite the pushed
  // issue.
  ++question_;
  CountDown(issue);
}

void IssueClock::CountDown(const Issue& issue) {
  sale_ = {issue.number, SecondsOf(issue.begin), SecondsOf(issue.end)};
  title_ = "第" + issue.number + "期";
}

std::optional<std::string> IssueClock::OnSale(Moment now) const {
  if (!sale_ || now.seconds < sale_->begin || now.seconds >= sale_->end) return {};
  return sale_->issue;
}

Strip IssueClock::StripAt(Moment now) const {
  if (title_.empty() || (sale_ && now.seconds < sale_->begin)) return {title_};
  // After the end, or with no sale at all, the time left is 0 and not none. Past this line end is
  // greater than begin, so the share can be divided: a sale from 100 to 700 has 450 seconds left
  // at 250, and 0.25 gone.
  if (!OnSale(now)) return {title_, 0};
  return {title_, sale_->end - now.seconds,
          double(now.seconds - sale_->begin) / double(sale_->end - sale_->begin)};
}

void NoticeRoll::Start(Notices notices, int64_t nowMs) {
  notices_ = std::move(notices);
  shown_ = 0;
  sinceMs_ = nowMs;
}

void NoticeRoll::Renew(Notices notices) { waiting_ = std::move(notices); }

std::string NoticeRoll::At(int64_t nowMs) {
  if (notices_.empty()) return {};
  const bool isLast = shown_ + 1 == notices_.size();
  if (nowMs - sinceMs_ >= (isLast ? 2 * kNoticeMs : kNoticeMs)) {
    shown_ = isLast ? 0 : shown_ + 1;
    sinceMs_ = nowMs;
    // Newer notices cut in when the present one is over, without waiting for the end of the round.
    if (!waiting_.empty()) Start(std::exchange(waiting_, {}), nowMs);
  }
  return notices_[shown_];
}

}  // namespace ktv::lottery
