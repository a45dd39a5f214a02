// Numbers on the skin's balls, and the other pictures of the betting pages. Message thread.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "ui/window/window.h"

namespace ktv::lottery {

enum SkinPicture : int {  // of gpPngPic
  kOnesLabel = 98,        // and the four positions after it
  kFullBar = 104,
  kRound = 105,
  kOnesMark = 106,  // likewise
  kBigCircle = 116,
  kSmallCircle = 117,
  kPointer = 118,
  kSumCircle = 119,
  kSmallRound = 120,
};
HDC PictureOf(int number);  // null: the skin lacks it
void ForgetPictures();

constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF, kBetOrange = 0xFFFD8023;

struct BallStyle {
  SkinPicture picture;
  int cell;  // its width
  int size;
  KRPoint text;    // of one character
  KRPoint longer;  // more are moved by so much
  int frames = 1;  // the second one is for chosen numbers
};
struct BallRow {
  KRPoint at;
  size_t most;
  uint32_t colour;
  int gap = 0;
  bool isChosen = false;
};
void DrawBalls(HDC to, std::span<const std::string> numbers, const BallStyle& style, const BallRow& row);

void LayFrame(HDC to, KRPoint at, HDC frames, int height, int frame = 0);  // one of those below each other
void LayButton(HDC to, KRPoint at, const Hotspot* button);                 // its first frame; null: nothing

}  // namespace ktv::lottery
