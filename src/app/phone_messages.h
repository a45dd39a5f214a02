// Room commands with which guests' phones send messages and live pictures, and sing. Handlers of the message
// table; wParam is the text.
#pragma once

#include <cstdint>
#include <string_view>

#include "ktv/queue/phone_messages.h"

namespace ktv {

void ConnectPhoneMicrophone(intptr_t text, intptr_t);  // 53
void TakePhoneMessage(intptr_t text, intptr_t);        // 83

constexpr int kNoPhoneMessage = -1000;  // the type of a text without one
// The phone's "MsgType" says who sends (nOriginType), its "Type" what (nMsgType).
PhoneVoiceMsg ParsePhoneMsg(std::string_view text);

}  // namespace ktv
