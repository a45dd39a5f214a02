// What changes something on the business server: an order, a call, a discount, the opening of a room.
//
//   if (const ActResult order = Act(request); !order.done()) KRMessageBox(order.ReasonOr("提交失败!"),
//   kFailure);
#pragma once

#include <string>
#include <string_view>

#include "ktv/net/query_core.h"

namespace ktv {

// How a request names a member of staff: "StaffNo:%s Sign:%d".
struct StaffId {
  std::string number;  // typed, or that of his card; empty: nobody
  bool isCard = false;
};

enum class ActOutcome {
  kDone,
  kRefused,     // by a count or a status other than 0
  kUnanswered,  // nobody knows whether it was done
};

struct ActResult {
  ActOutcome outcome = ActOutcome::kUnanswered;
  std::string reason;  // of a refusal, GBK; may be empty

  bool done() const { return outcome == ActOutcome::kDone; }
  std::string ReasonOr(std::string_view otherwise) const {
    return reason.empty() ? std::string(otherwise) : reason;
  }
};

// Sent once. The server answers 0, or a count and its reason in 64 bytes.
ActResult Act(std::string_view request, Ask whom = Ask::kBusiness);

// Sent once as well, for acts that are answered with records of their own. `total` is the server's status
// also when that is negative.
template <typename Record>
Answer<Record> QueryOnce(Ask whom, std::string_view request, ReplyForm form = ReplyForm::kRecords) {
  const RawAnswer raw = AskOnce(whom, request, sizeof(Record), form);
  Answer<Record> answer;
  answer.answered = raw.answered;
  answer.total = raw.result;
  answer.Take(raw.block, raw.count);
  return answer;
}

}  // namespace ktv
