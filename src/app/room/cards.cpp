#include "app/room/cards.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <string>

#include "app/service_config.h"
#include "app/song_commands.h"
#include "device/command_line.h"
#include "device/lock.h"
#include "device/log.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/staff_call.h"
#include "ktv/message_codes.h"
#include "ktv/net/query.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/vip/vip.h"
#include "ui/window/cover.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/small_window.h"
#include "widget/messages.h"
#include "widget/screens.h"
#include "widget/texts.h"

namespace ktv {

namespace {

constexpr size_t kLongestStaffCard = 15, kLongestCard = 63;

// Staff who show their card have come: whoever was called is called no longer.
void TakeStaffCard(const std::string& number) {
  if (LogInByCard(number)) return;
  CancelStaffCall(gszUserSerialNO);
  SetRoomLEDStatus();
  OpenDrinksByCard(number);
}

void TakeHostessCard(const std::string& number) { CallStageWork(number); }

void TellSwipedAlready(const std::string&) {
  constexpr int kSwipedAlready = 161;
  KRSecondaryMessageBox(UserText(kSwipedAlready), kSuccess);
}

struct CardKind {
  int kind;        // as the business server numbers them
  size_t longest;  // a number that is cut would be somebody else's
  void (*take)(const std::string& number);
};
constexpr CardKind kCardKinds[] = {
    {1, kLongestStaffCard, TakeStaffCard},  // staff
    {2, kLongestCard, SwipeMemberCard},     // member
    {3, kLongestCard, TakeHostessCard},     // hostess
    {5, kLongestCard, TellSwipedAlready},
};

// Null: nobody knows the card.
const CardKind* AskKindOf(const std::string& number) {
  if (number.size() > kLongestCard) return nullptr;
  const int kind =
      QueryStatus(Ask::kBusiness, CommandText("Get_CardType Card_ID:%s \r\n\r\n", number.c_str())).value;
  const CardKind* row = std::ranges::find(kCardKinds, kind, &CardKind::kind);
  return row != std::end(kCardKinds) && number.size() <= row->longest ? row : nullptr;
}

// A card overtakes the pen's messages: the finger may have lifted before it came.
void QueueBehindPen(const char* text) {
  char* copy = strdup(text);
  if (KM_PostMessage(nullptr, WM_CARDID, reinterpret_cast<intptr_t>(copy), 1) != 0) free(copy);
}

}  // namespace

void TransactCardID(std::string_view swiped) {
  if (gnIsLockScreen) return;
  std::string number = CleanValue(swiped);
  std::erase(number, ' ');
  if (GetTovelServer() == 1) return SetTovelCardIdNo(number, 1);
  const CardKind* card = AskKindOf(number);
  if (!card) return KRSecondaryMessageBox("卡号无效，请确认", kFailure);
  card->take(number);
}

void TakeCard(intptr_t text, intptr_t hasWaited) {
  if (!text) return;
  if (gnTouchState == 1 && !hasWaited) return QueueBehindPen(reinterpret_cast<const char*>(text));
  if (SomethingMoves() || gnTouchState == 1)
    return KRDebugFunction("app/cards", __LINE__, "a card is dropped: the panel is in use");
  // A reader sends the number alone, a room command has its head before it.
  std::string_view number = reinterpret_cast<const char*>(text);
  if (const size_t head = number.rfind(':'); head != number.npos) number.remove_prefix(head + 1);
  SwitchVideo();
  EndsOpeningVideos();
  TransactCardID(number);
}

}  // namespace ktv
