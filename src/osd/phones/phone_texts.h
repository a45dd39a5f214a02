// The texts with which phones show something over the video: taken apart here, shown one after another by the
// functions at the end.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "device/box.h"

namespace ktv {

class Worker;

// The pieces of "|a|b|c|", each of at most 255 bytes. A piece of one tab is a line break.
struct PhoneItems {
  std::vector<std::string> items;
  int tabs = 0;  // within all of them
};
PhoneItems KROsdAnalysisStrMsg(std::string_view text);
inline bool IsLineBreak(const std::string& item) { return item == "\t"; }

uint32_t PhoneColour(std::string_view text);  // "#ff8000" or a decimal number

// "#ff8000,40,words"
struct StyledWords {
  uint32_t colour = 0;
  std::string colourText;
  int size = 0;
  std::string words;
};
std::optional<StyledWords> ReadStyledWords(std::string_view item);  // nothing: it names no size

struct CommentText {
  std::string words;  // styled items
  std::string picture, point, background;
  int bar = 0;
  bool isBullet = false;  // runs across the video
};
struct UserText {
  std::string words, points, pictures;
};
struct GiftText {
  std::string name, words, firstPicture, secondPicture;
};
// Nothing: fields are missing or stand in another order.
std::optional<CommentText> ReadComment(std::string_view text);
std::string_view ReadRanking(std::string_view text);
bool IsUserText(std::string_view text);
std::optional<UserText> ReadUserText(std::string_view text);
std::optional<GiftText> ReadGiftText(std::string_view text);

// Two columns for each character but the plain ones, however many bytes it has.
std::string CutToColumns(std::string_view text, size_t columns);
// A user's words in one or two lines, cut to what their pictures have room for; the numbers are those of the
// two-byte characters that a line wants.
std::vector<std::string> SplitUserWords(std::string_view words, const std::vector<int>& characters);

// ---- They return when it has left the screen; KRBarrageFillMsg, when there is a place for it

void KROsdDisplayCommentsMsg(Worker& self, const CommentText& comment);
void KROsdDisplayRankingMsg(Worker& self, std::string_view ranking);
void KROsdDisplayGiftMsg(Worker& self, const GiftText& gift);
void KROsdDisplayUserMsg(Worker& self, const UserText& user);
void KRBarrageFillMsg(Worker& self, const CommentText& comment);

void StartPhoneTexts();            // the thread that shows them
void ClearPhoneTexts();            // none of those that came until now is seen any more
extern SharedInt gCaiCaiIsRuning;  // 1 while one is shown or made ready; 0 ends it
void KRBarrageThread();            // starts the one that moves the bullet comments

}  // namespace ktv
