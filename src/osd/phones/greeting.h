// How a greeting is laid out.
#pragma once

#include <string_view>
#include <vector>

namespace ktv {

struct GreetingPiece {
  int face = -1;  // -1: words
  std::string_view words;
  int width = 0;
};
struct GreetingLine {
  int width = 0;
  std::vector<GreetingPiece> pieces;
};
int KROsdGetFaceImgIndex(std::string_view text);  // of the face code at its beginning, or -1
std::vector<GreetingLine> KROsdAnalysisGreetingMsg(std::string_view greeting);

void StartGreetings();  // the thread that takes them off the screen

}  // namespace ktv
