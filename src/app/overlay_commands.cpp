#include "app/overlay_commands.h"

#include <cstring>
#include <string>
#include <string_view>

#include "device/gbk.h"
#include "osd/caption.h"
#include "osd/phones/phone_overlays.h"

namespace ktv {

namespace {

constexpr int kOwnLanguage = -1;

std::string_view TextOf(intptr_t text) {
  return text ? std::string_view(reinterpret_cast<const char*>(text)) : std::string_view();
}

// "46:GreetingMsg:..." up to the line's end.
std::string Greeting(intptr_t text) {
  constexpr std::string_view kKey = ":GreetingMsg:";
  constexpr size_t kNumber = 2, kMostBytes = 255;
  std::string_view greeting = TextOf(text);
  if (greeting.size() < kNumber || !greeting.substr(kNumber).starts_with(kKey)) return "";
  greeting.remove_prefix(kNumber + kKey.size());
  return std::string(gbk::Cut(greeting.substr(0, greeting.find('\n')), kMostBytes));
}

std::string_view JsonIn(intptr_t text) {
  const std::string_view all = TextOf(text);
  const size_t begin = all.find('{');
  return begin == all.npos ? std::string_view() : all.substr(begin);
}

}  // namespace

void ShowGreeting(intptr_t text, intptr_t) {
  KRClearGreetingMsgOnOSD();
  KROsdDispGreetingMsg(Greeting(text).c_str());
}

void ShowGreetingAsCaption(intptr_t text, intptr_t) {
  SetOsdShowWord(Greeting(text).c_str(), kCaptionMessage, 1, kOwnLanguage);
}

void QueueComment(intptr_t text, intptr_t) { EnCaiCaiMsg({kComment, std::string(TextOf(text))}); }
void QueueRanking(intptr_t text, intptr_t) { EnCaiCaiMsg({kRanking, std::string(TextOf(text))}); }
void QueueGiftText(intptr_t text, intptr_t) { EnCaiCaiMsg({kGiftOrUser, std::string(TextOf(text))}); }

void ShowScoreRanking(intptr_t text, intptr_t) {
  constexpr size_t kHead = 7;
  const std::string_view ranking = TextOf(text);
  if (ranking.size() > kHead)
    SetOsdShowWord(std::string(ranking.substr(kHead)).c_str(), kCaptionMessage, 1, kOwnLanguage);
}

void QueueGift(intptr_t text, intptr_t) {
  if (const std::string_view gift = JsonIn(text); !gift.empty()) AppendGiftNode(gift);
}

void ShowRedPacket(intptr_t text, intptr_t) {
  if (const std::string_view packet = JsonIn(text); !packet.empty()) AppendRedPacket(packet);
}

}  // namespace ktv
