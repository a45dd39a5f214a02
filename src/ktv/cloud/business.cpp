#include "ktv/cloud/business.h"

#include "device/gbk.h"

namespace ktv {

ActResult Act(std::string_view request, Ask whom) {
  struct Reason {
    char text[64];
  };
  const auto answer = QueryOnce<Reason>(whom, request);
  if (!answer.answered) return {};
  if (answer.total == 0) return {ActOutcome::kDone, {}};
  if (answer.empty()) return {ActOutcome::kRefused, {}};
  return {ActOutcome::kRefused, std::string(gbk::Cut(gbk::Field(answer[0].text), sizeof(Reason)))};
}

}  // namespace ktv
