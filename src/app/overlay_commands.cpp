#include "app/overlay_commands.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>

#include "app/room/user_commands.h"
#include "device/clock.h"
#include "device/gbk.h"
#include "device/log.h"
#include "osd/caption.h"
#include "osd/phones/phone_overlays.h"
#include "osd/wx_code.h"

namespace ktv {

namespace {

constexpr int kChinese = 0;  // phones write it whatever the interface speaks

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

// From behind a key to the two blanks before the next one.
std::optional<std::string_view> Between(std::string_view text, std::string_view key, std::string_view next) {
  constexpr size_t kGap = 2;
  const size_t at = text.find(key);
  if (at == text.npos) return {};
  text.remove_prefix(at + key.size());
  const size_t end = text.find(next);
  if (end == text.npos) return {};
  return text.substr(0, end - std::min(end, kGap));
}

bool ReadUserGrade(std::string_view text) {
  constexpr std::string_view kHeader = "Header:";
  constexpr size_t kLongestGrade = 10;
  gOsdWxUserInfo = {};
  const auto name = Between(text, "Text:", "TPoint:"), grade = Between(text, "Grade:", kHeader);
  if (!name || !grade) return false;
  gbk::Copy(gOsdWxUserInfo.szText, *name);
  gOsdWxUserInfo.nGrade = atoi(std::string(grade->substr(0, kLongestGrade)).c_str());
  gbk::Copy(gOsdWxUserInfo.szHeader, text.substr(text.find(kHeader) + kHeader.size()));
  return true;
}

}  // namespace

void TakeUserInfo(intptr_t command, intptr_t) {
  constexpr int kUserText = 1;
  const std::string_view text = TextOf(command);
  if (text.find("Grade:") == text.npos) {
    EnCaiCaiMsg({kUserText, std::string(text)});
  } else if (!ReadUserGrade(text)) {
    return KRDebugFunction("app/overlay_commands", __LINE__, "the user's grade lacks a field");
  }
  TakeNewestUser();
}

void ShowGreeting(intptr_t text, intptr_t) {
  KRClearGreetingMsgOnOSD();
  KROsdDispGreetingMsg(Greeting(text).c_str());
}

// A client box says it twice, in case one is lost.
void ShowGreetingAsCaption(intptr_t text, intptr_t) {
  constexpr int kAgainMs = 2000;
  static std::string last;
  static int64_t until = 0;
  const std::string greeting = Greeting(text);
  if (greeting == last && MonotonicMs() < until) return;
  last = greeting;
  until = MonotonicMs() + kAgainMs;
  SetOsdShowWord(greeting.c_str(), kCaptionMessage, 1, kChinese);
}

void QueueComment(intptr_t text, intptr_t) { EnCaiCaiMsg({kComment, std::string(TextOf(text))}); }
void QueueRanking(intptr_t text, intptr_t) { EnCaiCaiMsg({kRanking, std::string(TextOf(text))}); }
void QueueGiftText(intptr_t text, intptr_t) { EnCaiCaiMsg({kGiftOrUser, std::string(TextOf(text))}); }

void ShowScoreRanking(intptr_t text, intptr_t) {
  constexpr size_t kHead = 7;
  const std::string_view ranking = TextOf(text);
  if (ranking.size() > kHead)
    SetOsdShowWord(std::string(ranking.substr(kHead)).c_str(), kCaptionMessage, 1, kChinese);
}

void QueueGift(intptr_t text, intptr_t) {
  if (const std::string_view gift = JsonIn(text); !gift.empty()) AppendGiftNode(gift);
}

void ShowRedPacket(intptr_t text, intptr_t) {
  if (const std::string_view packet = JsonIn(text); !packet.empty()) AppendRedPacket(packet);
}

}  // namespace ktv
