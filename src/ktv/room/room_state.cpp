/*
 * Keeps the room's state as bits in one atomic word. Each event names the bits it ends and those
 * it begins, and Change() applies both in a single exchange, so readers on other threads need no
 * lock. AskWhetherRoomIsOpen() only returns what the server said; OpenOrClose() turns that into
 * window messages, while AskWhetherRoomIsAlwaysOpen() writes its bit straight into gRoom.
 */
#include "ktv/room/room_state.h"

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/message_codes.h"
#include "ktv/net/query.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ktv/room_state";

}  // namespace

Room gRoom;

// Threads ask while it changes: they see the state before or after, nothing between.
void Room::Change(const char* event, uint32_t ends, uint32_t begins) {
  uint32_t before = state_, after;
  // A failed exchange reloads `before`, so `after` is worked out anew and bits set meanwhile by
  // another thread are not lost.
  do after = (before & ~ends) | begins;
  while (!state_.compare_exchange_weak(before, after));
  // An event that alters no bit is neither counted nor logged.
  if (after == before) return;
  ++changes_;
  DebugLog(kSource, __LINE__, "%s: %x, was %x", event, after, before);
}

//                                              what ends                                  what begins
void Room::NobodyKnows() { Change("nobody knows whether it is open", 0, kClosed | kUnknown); }
// kAlwaysOpen survives: 35 (closed, always open, unknown) becomes 2.
void Room::Opens() { Change("the room opens", kClosed | kTimeIsUp | kCleaned | kCleared | kUnknown, 0); }
void Room::Closes() { Change("the room closes", kTimeIsUp | kCleaned | kUnknown, kClosed); }
void Room::TimeIsUp() { Change("time is up", 0, kTimeIsUp); }
void Room::TimeGoesOn() { Change("time goes on", kTimeIsUp, 0); }
void Room::CleaningBegins() { Change("cleaning begins", kTimeIsUp | kUnknown, kClosed | kCleaned); }
// kClosed stays, so 9 becomes 1 and the room remains closed until it is opened.
void Room::CleaningEnds() { Change("cleaning ends", kCleaned, 0); }
void Room::ClearingBegins() { Change("clearing begins", kTimeIsUp | kUnknown, kCleared); }
void Room::ClearingEnds() { Change("clearing ends", kCleared, 0); }

void Room::StaysOpen(bool always) {
  always ? Change("always open", 0, kAlwaysOpen) : Change("not always open", kAlwaysOpen, 0);
}

// Who sits in a room that nobody knew is found by the opening or the closing that comes behind the answer.
void Room::Follow(RoomAnswer answer) {
  // kUnknown is kept: 33 becomes 32, so Differs() still reports a difference.
  if (answer == RoomAnswer::kOpen) Change("a server says open", kClosed, 0);
  if (answer == RoomAnswer::kClosed) Change("a server says closed", 0, kClosed);
}

bool Room::Differs(RoomAnswer answer) const {
  // While the state is unknown, even an answer that matches the closed bit differs.
  return answer != RoomAnswer::kSilent && (IsUnknown() || (answer == RoomAnswer::kOpen) != IsOpen());
}

RoomAnswer AskWhetherRoomIsOpen(RoomAnswer unclear) {
  const Status room =
      QueryStatus(Ask::kBusiness, CommandText("RoomCanOrderSongs RoomIpAddress:%s \r\n\r\n", m_szMyIP));
  // A value of 7, say, gives `unclear` in a known room but kOpen in an unknown one.
  const RoomAnswer answer = !room.answered                         ? RoomAnswer::kSilent
                            : room.value == 0                      ? RoomAnswer::kClosed
                            : room.value == 1 || gRoom.IsUnknown() ? RoomAnswer::kOpen
                                                                   : unclear;
  KRDebugFunction(kSource, __LINE__,
                  answer == RoomAnswer::kOpen     ? "get room states OPEN"
                  : answer == RoomAnswer::kClosed ? "get room states CLOSE"
                                                  : "get room states error");
  return answer;
}

void OpenOrClose(RoomAnswer answer) {
  if (answer == RoomAnswer::kOpen) KM_SendNotifyMessage(nullptr, WM_OPENROOM, kFoundOpen, 0);
  if (answer == RoomAnswer::kClosed) KM_SendNotifyMessage(nullptr, WM_CLOSEROOM, 0, 0);
}

void AskWhetherRoomIsAlwaysOpen() {
  const Status room = QueryStatus(Ask::kVenue, CommandText("OPENROOM STB_IP:%s\r\n\r\n", m_szMyIP));
  // Without an answer the bit keeps its former value.
  if (room.answered) gRoom.StaysOpen(room.value == 100 || room.value == 101);
}

}  // namespace ktv
