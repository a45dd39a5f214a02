/*
 * Fetches the kinds of staff call from the business server, and sends or cancels a call. The kinds
 * come out as CallType whichever form of the query gnIsNewCall selects. A call that is accepted
 * goes on to the lights, STBSendInfo and the TV's caption; any other result ends before them.
 */
#include "ktv/cloud/staff_call.h"

#include <cstring>

#include "device/command_line.h"
#include "device/event.h"
#include "ktv/cloud/business_settings.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/net/query.h"
#include "ktv/player/playback.h"
#include "ktv/room/notices.h"
#include "ktv/song_events.h"

namespace ktv {

SharedInt gnShowCallService{0};

std::vector<CallType> PlainCallTypes() {
  struct [[gnu::packed]] OldType {
    int32_t id;
    char name[64];
  };
  std::vector<CallType> types;
  for (const OldType& old : Query<OldType>(Ask::kBusiness, "GetCallType")) {
    CallType& type = types.emplace_back();
    // Sets the whole record first, as the old one has nothing for extra; the name then follows as
    // its full 64 bytes.
    type = {old.id, {}, 0};
    memcpy(type.name, old.name, sizeof old.name);
  }
  return types;
}

std::vector<CallType> StaffCallTypes() {
  if (!gnIsNewCall) return PlainCallTypes();
  auto types = Query<CallType>(Ask::kBusiness, "GetStaffByCallType");
  return {types.begin(), types.end()};
}

void ShowStaffIsComing() {
  Tell(gSongEvents.caption, "您的呼叫成功，马上为您服务!", 1, 1, 0, static_cast<const char*>(nullptr), 0, 0);
  // Set before the event, so that a thread woken by the event already finds the flag.
  gnShowCallService = 1;
  SetEvent(info.OSDEvent);
}

ActResult SendStaffCall(int type, bool lightsOnAnyBox, const StaffId* by) {
  std::string request =
      CommandText("Call MachineIpAddress:%s RoomIpAddress:%s CallTypeID:%d", m_szMyIP, m_szMyIP, type);
  if (by) request += CommandText(" StaffNo:%s Sign:%d", by->number.c_str(), by->isCard);
  const ActResult result = Act(request);
  if (!result.done()) return result;

  if (gBoxType == kMainBox || lightsOnAnyBox) set_leds(gnServiceLightControl[2] & 0xFF);
  STBSendInfo(18, 0);
  ShowStaffIsComing();
  return result;
}

bool CancelStaffCall(const char* staff) {
  constexpr int kCancelLight = 0x28;
  const std::string request =
      CommandText("CancelCall StaffNo:%s CallType:%d IP:%s\r\n\r\n", staff, 0, m_szMyIP);
  // Without an answer the lights stay as they are.
  if (!QueryStatus(Ask::kBusiness, request).answered) return false;
  set_leds(kCancelLight);
  return true;
}

}  // namespace ktv
