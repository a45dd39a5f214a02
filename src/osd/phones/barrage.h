// Bullet comments: the venue's styles for them, and their lanes over the video.
#pragma once

#include <string>

#include "osd/phones/gift_pack.h"
#include "widget/dc.h"

namespace ktv {

// How a comment is dressed: a head frame with the sender's picture, and a speech bubble that grows with the
// text.
struct BarrageResource {
  struct Piece {
    Spot at;
    MemoryDC picture;
  };
  Piece bottom, shadow;  // of the head; the shadow is the shape of the sender's picture
  Piece textHead, tail;  // the bubble's ends
  int fontSize = 0, textX = 0;
};
// The style of a number, or any one of the venue's. False: there is none, the comment is plain.
bool KROsdAnalysisPicAndPos(int bar, BarrageResource& resource);

struct BarrageComment {
  MemoryDC picture;
  int width = 0;     // the used part of it
  double speed = 1;  // pixels a frame
  double travelled = 0;
  bool isSeen = true;  // false: it has no text
};
// Whether a comment may follow the last one of a lane: it has room, and never catches up with it.
bool MayFollow(const BarrageComment& last, double speed);
int BarrageCount();  // comments on the screen
void ClearBarrage();

}  // namespace ktv
