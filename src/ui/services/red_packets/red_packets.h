// The boards of the photo red packets: who has received the most, who has sent the most, and who is in the
// room.
#pragma once

#include "ui/window/window.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kRedPacketView = 72;

void LoadRedpacketImg();  // once, at the start
void RedPacketViewCreate(WindowRecord& view);

}  // namespace ktv
