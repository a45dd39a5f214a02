#include "app/room/numbered_commands.h"

#include <cstdlib>
#include <cstring>
#include <string_view>

#include "app/error_screens.h"
#include "app/room/service_commands.h"
#include "app/startup.h"
#include "app/window_proc.h"
#include "device/box.h"
#include "device/log.h"
#include "ktv/message_codes.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_commands.h"
#include "ui/services/payments/code_payment.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/numbered_commands";
constexpr std::string_view kNotice = "STBCMD:";  // begins every text of a main box
constexpr int kAlarm = 34, kRegistration = 41, kPaySuccess = 54;

int NumberIn(std::string_view text, int digits) { return atoi(std::string(text.substr(0, digits)).c_str()); }

// An alarm waits behind nobody's songs, nor does a card: those who have left would have shown it to the next.
bool IsPatient(int code) {
  return code != WM_UDP_FIREALARM && code != WM_CARDID && code != WM_UDP_MEMBERSERIAL;
}

// The window procedure frees the copy.
void Post(int code, const std::string& text, intptr_t lParam = 0) {
  KMSender* const send = IsPatient(code) ? KM_SendPatientMessage : KM_SendNotifyMessage;
  send(nullptr, code, reinterpret_cast<intptr_t>(strdup(text.c_str())), lParam);
}

// Phones reach the main box: "nn:fields".
void MainBoxCommand(const std::string& text, int digits) {
  const int number = NumberIn(text, digits);
  // Nobody but the venue's server says that something is paid.
  const int code = number == kPaySuccess ? 0 : RoomCommandMessage(number);
  if (code == 0) return;
  const bool isWhole = text.size() > size_t(digits) && text[digits] == ':';
  KRDebugFunction(kSource, __LINE__, isWhole ? "ok package" : "Invalid UDP package");
  if (isWhole) Post(code, text, kSentToMainBox);
}

// A client box takes the notices of its main box: "STBCMD:nn fields".
void ClientBoxCommand(const std::string& text, int digits) {
  if (!text.starts_with(kNotice)) return;
  const int number = NumberIn(std::string_view(text).substr(kNotice.size()), digits);
  if (number == kPaySuccess && digits == 2) {
    constexpr std::string_view kOrder = "No:";
    const size_t order = text.find(kOrder);
    return PostPayment(
        order == text.npos ? "" : OrderNumberIn(std::string_view(text).substr(order + kOrder.size())));
  }
  if (const int code = RoomCommandMessage(number)) Post(code, text);
}

// Boxes and phones register again and again: so those hear of the alarm that were not known when it came.
void PassAlarmOn(const std::string& text) {
  const size_t fields = text.find(':');
  if (gBoxType != kMainBox || atoi(text.c_str()) != kRegistration || fields == text.npos) return;
  AddNoticeReceiver(std::string_view(text).substr(fields));
  STBSendInfo(kAlarm, 0);
}

}  // namespace

bool TakeRoomCommand(std::string text, int digits) {
  if (gFireStatus) PassAlarmOn(text);
  if (gbIsRevCallBackMsg == 0) {  // of the main box's commands only the alarm does not wait for the start
    if (gBoxType == kClientBox && text.starts_with("STBCMD:34")) RaiseFireAlarm();
    KRDebugFunction(kSource, __LINE__, "gbIsRevCallBackMsg == FALSE");
    return false;
  }
  gBoxType == kMainBox ? MainBoxCommand(text, digits) : ClientBoxCommand(text, digits);
  return true;
}

}  // namespace ktv
