#include "app/room/service_commands.h"

#include "app/keys.h"
#include "app/server_commands.h"
#include "app/song_commands.h"
#include "device/gbk.h"
#include "ktv/cloud/staff_call.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/play_state.h"
#include "ktv/room/notices.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/payments/payments.h"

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
  const std::string_view card = command.substr(key + kKey.size());
  OpenMemberPage(std::string(card.substr(0, card.find_first_of(" \r\n"))));
}

void TakeFireAlarm(intptr_t, intptr_t) { KRKTVCommandCallback(nullptr, "FireAlarm", "TRUE"); }

void TakePayment(intptr_t, intptr_t) {
  constexpr int kPaid = 54;
  // Nobody waits for it here: perhaps at a client box.
  if (!Payments().TakeNotice(gbk::Field(gpAlipayOrderCurNo)) && gBoxType == kMainBox) STBSendInfo(kPaid, 0);
}

void TakePayClose(intptr_t, intptr_t) { CancelShownCode(); }

}  // namespace ktv
