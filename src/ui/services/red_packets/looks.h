// What the leaders' cards and the rows of the boards are drawn with.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/board.h"
#include "ui/window/canvas.h"

namespace ktv {

constexpr uint32_t kReceivedColour = 0xfffa4c8e, kSentColour = 0xffffd037, kRoomColour = 0xffff885f;

enum class BoardPicture {
  kAdFrame,
  kSentFrame,
  kSentLeaderFrame,
  kCodeGround,
  kReceivedFrame,
  kReceivedLeaderFrame,
  kHeadMask,
  kLeaderMask,
  kBoardShadow,
  kLocateIcon,
  kRoomFrame,
  kRoomShadow,
  kThumb,
  kTriangle,
  kChosenFrame,
  kCount
};
HDC PictureOf(BoardPicture picture);  // null: the skin lacks it

void FetchHeadAhead(std::string_view address);
void DrawHead(HDC to, const KMRect& box, std::string_view address, BoardPicture mask);

// With "..." where the name has no room.
std::string FitName(Canvas& canvas, std::string_view name, const TextStyle& style, int width);

}  // namespace ktv
