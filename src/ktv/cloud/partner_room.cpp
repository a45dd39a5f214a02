// The box as one of the partner's rooms: which it is, its state, and the staff who show their cards in it.

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <utility>

#include "device/clock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/partner_cart.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/message_codes.h"
#include "ktv/net/start_questions.h"
#include "widget/messages.h"

namespace ktv {

std::unique_ptr<TovelStaffInfo> gpTovelStaff;
SharedInt gnTovelLastButtonID{0}, gnTovelDrinkEnterLeft{0};
int gnTovelGongGuanPayType = 0;

namespace {

constexpr char kSource[] = "ktv/partner_room";
constexpr int kFromReader = 1;

struct TovelCardInfo {
  std::string number = {};
  int kind = 0;
  int64_t swipedAt = 0;  // MonotonicMs
};

std::mutex lock;  // of these four
TovelRoomInfo room;
std::vector<std::string> roomState;  // the letter, whether guests are seated, and what the box does not show
TovelCardInfo card;
unsigned swipes = 0;

// With checkType 0 SetTovelCardIdNo ignores cards. The 1 of the other holds until the partner
// names a usable value.
SharedInt checkType{0}, gnTovelPointCheckType{1};

// ---- Binding

TovelAnswer AskLogged(TovelOperation operation, const std::vector<std::string>& fields) {
  TovelAnswer answer = GetDataBaseForTovel(operation, fields);
  // Not done covers a refusal, silence and an empty list; the server's own words are logged when
  // it sent some.
  if (!answer.done()) DebugLog(kSource, __LINE__, "%s", answer.ReasonOr("通讯失败").c_str());
  return answer;
}

// Whether staff show cards, and whether guests order without them.
bool AskCheckTypes() {
  const TovelAnswer ofStaff = AskLogged(kTovelSetting, {"122"});
  // Unlike in AskWhichRoom a refusal counts as an answer here; only silence or a reply that is too
  // short gives false.
  if (!ofStaff.answered) return false;
  checkType = ofStaff.at().number(2);
  DebugLog(kSource, __LINE__, "Tovel CheckType == %d", checkType.load());
  const TovelAnswer ofOrders = AskLogged(kTovelSetting, {"320"});
  if (!ofOrders.answered) return false;
  // -1 stands for a refusal, so a refusal and a negative setting both leave the value as it was.
  if (const int type = ofOrders.done() ? ofOrders.at().number(2) : -1; type >= 0)
    gnTovelPointCheckType = type;
  else
    DebugLog(kSource, __LINE__, "TovelPointCheckType < 0, Use Default CheckType");
  return true;
}

// A refusal is no answer: without its room the box can't order anything.
bool AskWhichRoom() {
  const TovelAnswer answer = AskLogged(kTovelBindRoom, {"", m_szMyIP, "0", "", "", "", ""});
  if (!answer.done()) return false;
  const TovelFields reply = answer.at();
  // Locked only after the reply is there, so readers of the room never wait for the network.
  std::lock_guard held(lock);
  room = {reply.text(2, 16), reply.number(4), reply.number(5), reply.number(6)};
  return true;
}

bool RoomStateHasChanged() {
  // kEnd equals the least number of fields that kTovelRoomState demands in the table of
  // operations; the copy below relies on it, so change both together.
  constexpr size_t kFirst = 2, kEnd = 47;
  const TovelAnswer answer =
      GetDataBaseForTovel(kTovelRoomState, {kThisTovelRoom, SerialIn(AskTovelRoomSerial()), "0"});
  // A failed question keeps the last known state and reports no change.
  if (!answer.done()) return false;
  const std::vector<std::string> now(answer.fields.begin() + kFirst, answer.fields.begin() + kEnd);
  std::lock_guard held(lock);
  // Stores the new state and compares it with the old one in one step. The first reply differs
  // from the empty start and so counts as a change.
  return std::exchange(roomState, now) != now;
}

}  // namespace

void BoundTovelRoom(void (*stateChanged)()) {
  constexpr int kStatePeriodMs = 30'000;
  AskNow({"partner's check types", Asks<AskCheckTypes>});
  AskNow({"partner's room", [stateChanged]() -> StartQuestion::Take {
            // Without a room no polling job is started.
            if (!AskWhichRoom()) return nullptr;
            StartJob("partner's room state", [stateChanged](Worker& self) {
              do {
                // stateChanged runs in the job's thread after the lock is released, so it may call
                // GetTovelRoomState.
                if (RoomStateHasChanged()) stateChanged();
              } while (self.Wait(kStatePeriodMs));
            });
            return kTaken;
          }});
}

TovelRoomInfo GetTovelRoomInfo() {
  std::lock_guard held(lock);
  return room;
}

std::string GetTovelRoomNo() { return GetTovelRoomInfo().number; }

TovelAnswer AskTovelRoomSerial() { return GetDataBaseForTovel(kTovelRoomSerial, {kThisTovelRoom, "", ""}); }

std::string GetTovelRoomState() {
  static constexpr struct Caption {
    char letter;
    const char *plain, *withGuests;
  } kCaptions[] = {{'N', "可用房", "带位房"},
                   {'R', "预订房", "带位房"},
                   {'I', "消费中", "消费中"},
                   {'S', "结账中", "结账中"},
                   {'L', "已付款", "已付款"}};
  std::lock_guard held(lock);
  // Refers to roomState without copying it, so the lock must be held until the caption is chosen.
  const TovelFields state = {roomState};
  // Before the first state has come the text is empty and its [0] is the closing zero, which
  // matches no letter; the result is then "".
  const Caption* caption = std::ranges::find(kCaptions, state.text(0)[0], &Caption::letter);
  return caption == std::end(kCaptions) ? "" : state.number(1) == 1 ? caption->withGuests : caption->plain;
}

// ---- Staff

int GetTovelCheckType() { return checkType; }
int GetTovelPointCheckType() { return gnTovelPointCheckType; }

TovelStaffInfo TovelStaffInfo::Read(TovelFields reply) {
  TovelStaffInfo staff = {reply.text(2, 16), reply.text(3, 64), {}, reply.text(39, 64)};
  // The rights lie in a row from field 4: rights[0] is field 4, rights[1] is field 5.
  for (size_t n = 0; n < staff.rights.size(); ++n) staff.rights[n] = reply.number(4 + n);
  return staff;
}

TovelAnswer AskTovelStaff(int kind, const std::string& number, const std::string& password) {
  return GetDataBaseForTovel(kTovelStaff,
                             {std::to_string(kind), number, kind == 1 ? "0" : "1", password, "", "", ""});
}

std::unique_ptr<TovelStaffInfo> GetTovelStaff(int kind, const std::string& number,
                                              const std::string& password) {
  const TovelAnswer answer = AskTovelStaff(kind, number, password);
  // Null for a refusal as well as for silence; AskTovelStaff keeps the two apart.
  return answer.done() ? std::make_unique<TovelStaffInfo>(TovelStaffInfo::Read(answer.at())) : nullptr;
}

void SetTovelCardIdNo(const std::string& number, int kind) {
  constexpr size_t kLongest = 19;
  if (GetTovelCheckType() == 0) return;
  {
    std::lock_guard held(lock);
    card = {number.substr(0, kLongest), kind, MonotonicMs()};
    // Counts the same card shown again too, which a comparison of numbers would miss.
    ++swipes;
  }
  // Sent outside the lock, as a handler that calls GetTovelCardIdNo takes it too and the mutex is
  // not recursive.
  KM_SendNotifyMessage(nullptr, WM_TOVELCARDID, 1, 0);
}

std::string GetTovelCardIdNo() {
  constexpr int64_t kLifeMs = 20'000;
  {
    std::lock_guard held(lock);
    // Only cards from the reader expire: at 20,000 ms the number still holds, at 20,001 it is
    // dropped. Clearing sets the kind to 0, so the message below goes out once for each expired
    // card.
    if (card.kind != kFromReader || MonotonicMs() - card.swipedAt <= kLifeMs) return card.number;
    card = {};
  }
  KM_SendNotifyMessage(nullptr, WM_TOVELCARDID, 0, 0);
  return {};
}

unsigned TovelSwipes() {
  std::lock_guard held(lock);
  return swipes;
}

void ForgetTovelGuests() {
  // The room, its state and the count of swipes stay, as they belong to the box and not to the
  // party.
  gpTovelStaff.reset();
  gTovelOrderCart = gTovelGiftCart = {};
  gTovelChoice = {};
  gnTovelGongGuanPayType = 0;
  ClearTovelRecipeTypeNo();
  std::lock_guard held(lock);
  card = {};  // it would sign for the next party
}

}  // namespace ktv
