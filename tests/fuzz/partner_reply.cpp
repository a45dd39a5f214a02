// sources: src/ktv/cloud/partner_replies.cpp src/ktv/cloud/partner_records.cpp src/device/gbk.cpp
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string>

#include "ktv/cloud/partner_records.h"

using namespace ktv;

namespace {

template <typename... Records>
void ReadAs(const TovelAnswer& answer) {
  (answer.List<Records>(), ...);
  (Records::Read(answer.at()), ...);
}

void Check(const TovelAnswer& answer, int operation) {
  if (answer.done() && !answer.answered) abort();
  if (!answer.refusal.empty() && (answer.done() || !answer.entries.empty())) abort();
  if (answer.entries.size() > answer.fields.size()) abort();
  if (std::ranges::any_of(answer.entries, [&](size_t first) { return first + 1 >= answer.fields.size(); }))
    abort();
  const bool isOfPayment = operation == kTovelAlipayState || operation == kTovelWeChatState;
  if (isOfPayment && answer.result == 1 && answer.text(0) != "0") abort();

  // No record may rely on the operation whose reply it reads.
  ReadAs<TovelDrinkTypeInfo, TovelRecipeInfo, TovelPayState, TovelOtherRoomInfo, TovelGongGuanInfo,
         TovelGongGuanCardInfo, TovelComplaintType, TovelStaffCard, TovelDeviceItem, TovelWaiterRegistInfo>(
      answer);
  TovelTaoCanInfo::Read(answer);
  TovelBillInfo::Read(answer);
  TovelTiXianInfo::Read(answer);
  TovelGroupRecipeInfo::Read(answer, TovelOperation(operation));
}

}  // namespace

// Byte 0 is the operation that was asked. The rest is read twice: as the whole reply, and as the fields
// behind a good head, where any control byte ends a field.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 1) return 0;
  const int operation = data[0];
  const std::string_view rest(reinterpret_cast<const char*>(data) + 1, size - 1);
  Check(MessageReceived(rest, operation), operation);

  std::string reply = "000000\r\n" + std::to_string(operation) + "\r\n";
  for (char c : rest) reply += uint8_t(c) < ' ' ? std::string("\r\n") : std::string(1, c);
  Check(MessageReceived(reply, operation), operation);
  const int another = operation + 1;
  if (operation != 0 && MessageReceived(reply, another).answered) abort();
  return 0;
}
