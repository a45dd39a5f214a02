/*
 * Carries out service commands on the message thread: staff calls, member cards, the fire alarm
 * and payments. Where a command has a text, it comes as a pointer in the first parameter, and what
 * is needed later is copied out of it. The main box also passes payment news on to the other
 * boxes.
 */
#include "app/room/service_commands.h"

#include "app/error_screens.h"
#include "app/keys.h"
#include "app/song_commands.h"
#include "device/gbk.h"
#include "ktv/cloud/staff_call.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/message_codes.h"
#include "ktv/play_state.h"
#include "ktv/room/notices.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/payments/payments.h"
#include "widget/messages.h"

namespace ktv {

void TakeStaffCall(intptr_t, intptr_t) {
  if (gBoxType == kMainBox) {
    set_leds(gnServiceLightControl[2] & 0xFF);
    EndsOpeningVideos();
  } else {
    KRKtvCallWaiter();
  }
  if (!gnNotUseSoftCallWaiter && CallAnyStaff()) ShowStaffIsComing();
}

void TakeMemberCard(intptr_t text, intptr_t) {
  constexpr std::string_view kKey = "MemberSerianNO:";
  const std::string_view command = text ? reinterpret_cast<const char*>(text) : "";
  const size_t key = command.find(kKey);
  if (key == command.npos) return;
  // "MemberSerianNO:123 456" gives "123"; without a blank or line end the rest of the text is the
  // number.
  const std::string_view card = command.substr(key + kKey.size());
  OpenMemberPage(std::string(card.substr(0, card.find_first_of(" \r\n"))));
}

void TakeFireAlarm(intptr_t, intptr_t) { RaiseFireAlarm(); }

// Only the message thread touches the order's number and text; they arrive just before their message.
void PostPayment(std::string_view order, const std::string& text) {
  // The order is copied into the job, as the view's text may be gone when the job runs.
  CallOnMessageThread([order = std::string(order), text] {
    gbk::Copy(gpAlipayOrderCurNo, order);
    gpAlipayOrderMsgEx = text;
  });
  KM_SendNotifyMessage(nullptr, WM_PAYSUCCESS, 1, 0);
}

void TakePayment(intptr_t, intptr_t) {
  constexpr int kPaid = 54;
  // Nobody waits for it here: perhaps at a client box.
  if (!Payments().TakeNotice(gbk::Field(gpAlipayOrderCurNo)) && gBoxType == kMainBox) STBSendInfo(kPaid, 0);
}

void TakePayClose(intptr_t text, intptr_t) {
  constexpr int kPayClose = 55;
  constexpr std::string_view kFrom = " from:";
  const std::string_view command = text ? reinterpret_cast<const char*>(text) : "";
  // The last " from:" counts, so the same words earlier in the text do no harm: what follows it
  // names the sender for TellOthers.
  const size_t from = command.rfind(kFrom);
  if (gBoxType == kMainBox && from != command.npos)
    TellOthers(kPayClose, std::string(command.substr(from + kFrom.size())));
  CancelShownCode();
  Payments().BookAgain(Sale::kRoom);  // or it is sold there a second time
}

}  // namespace ktv
