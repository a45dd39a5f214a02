// What the lottery service tells the room by itself. It matters only while a betting page is open.

#include <cstdlib>
#include <string>

#include "device/gbk.h"
#include "ui/services/lottery/lottery.h"
#include "ui/services/lottery/page.h"
#include "ui/services/payments/payments.h"
#include "ui/window/pop_ups/message_box.h"

namespace ktv {

using namespace lottery;

namespace {

constexpr size_t kLongestIssue = 15, kLongestValue = 63;

std::string gszPreLotteryNo;  // the order that was reported last

// A value ends one character before the next key; the last one with the text.
std::string ValueIn(intptr_t message, std::string_view key, std::string_view nextKey = {}) {
  std::string_view text = message ? reinterpret_cast<const char*>(message) : "";
  const size_t at = text.find(key);
  if (at == text.npos) return {};
  text.remove_prefix(at + key.size());
  if (!nextKey.empty()) {
    const size_t next = text.find(nextKey);
    text = text.substr(0, next == text.npos || next == 0 ? 0 : next - 1);
  }
  return std::string(gbk::Cut(text, kLongestValue));
}

bool IsForOpenGame(intptr_t text) {
  return OpenGameCode() != 0 && ValueIn(text, "gamecode:", "issue:") == std::to_string(OpenGameCode());
}

}  // namespace

void TakeLotteryIssue(intptr_t text, intptr_t) {
  const std::string number(gbk::Cut(ValueIn(text, "issue:", "bdate:"), kLongestIssue));
  // Anybody may send this, and the number goes into the order: a colon would make a key of its own there.
  if (!IsForOpenGame(text) || number.empty() || number.find(':') != number.npos) return;
  TakePushedIssue(
      {std::string(kAccepted), number, ValueIn(text, "bdate:", "edate:"), ValueIn(text, "edate:")});
}

void TakeLotteryResult(intptr_t text, intptr_t) {
  const std::string order = ValueIn(text, "orderno:");
  if (OpenGameCode() == 0 || order == gszPreLotteryNo) return;
  gszPreLotteryNo = order;
  CloseTopMenu();
  if (ValueIn(text, "status:", "orderno:") == "1")
    TellAboutPayment("购票成功", kSuccess);
  else
    TellAboutPayment("购票失败", kFailure);
}

void TakeLotteryDraw(intptr_t text, intptr_t) {
  if (!IsForOpenGame(text)) return;
  CloseTopMenu();
  gpCurClientView->Initialize();
}

}  // namespace ktv
