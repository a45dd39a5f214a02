// What the pages of this folder tell the guest. On the message thread.
#pragma once

#include <cstdint>
#include <string_view>

#include "ui/window/pop_ups/message_box.h"

namespace ktv {

constexpr char kAdvertisementLoads[] = "视频正加载，请稍等 !!";
constexpr char kScoreVideoPlays[] = "正在播放飙歌功能视频,请稍后重试!";

// A message box that is not lost to the redraws which come with every change of the video.
void TellGuest(std::string_view text, MessageKind kind);
// Draw and Show of the current flat page, if it is that one; nothing is shown over a video or a lock picture.
void RedrawIfCurrent(uint32_t page);

}  // namespace ktv
