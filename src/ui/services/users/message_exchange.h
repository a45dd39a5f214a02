// Phones' messages between the boxes of a room and the phones.
#pragma once

#include "ktv/queue/phone_messages.h"

namespace ktv::users {

constexpr char kAnotherMessagePlays[] = "其他消息正在播放，请稍后再试!";

enum class Replay { kBegun, kScreenIsTaken, kSoundIsTaken };
Replay ReplayPhoneMessage(PhoneVoiceMsg message);  // main box

}  // namespace ktv::users
