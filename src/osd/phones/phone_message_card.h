// The card of a phone's message, in the top left corner of the video.
#pragma once

#include <cstdint>

#include "ktv/queue/phone_messages.h"
#include "widget/dc.h"

namespace ktv {

enum PhoneMsgType : int32_t { kPictureMsg = 1, kVoiceMsg = 2, kTextMsg = 3, kVideoMsg = 4 };

inline bool HasVoiceExtension(const PhoneVoiceMsg& message) {
  return message.nOriginType != 0 && message.nMsgType1 == kVoiceMsg && message.nMsgType != kTextMsg;
}
inline bool HasTextExtension(const PhoneVoiceMsg& message) {
  return message.nOriginType != 0 && message.nMsgType1 == kTextMsg && message.nMsgType != kTextMsg;
}

MemoryDC DrawPhoneCard(const PhoneVoiceMsg& message, HDC picture);  // of a picture message
void ShowPhoneCard(MemoryDC card);
void ShowPhoneCardAroundVideo(MemoryDC card);

}  // namespace ktv
