// The state of the room: open or closed, and what holds it meanwhile. What follows from each event stands in
// room_state.cpp; who wants to know asks, and writes nothing of his own.
#pragma once

#include "device/box.h"

namespace ktv {

enum class RoomAnswer { kOpen, kClosed, kSilent };

// Why the room is to be opened: of WM_OPENROOM.
enum RoomOpening : int {
  kForParty = 0,   // that has just come
  kMoreTime = 1,   // for the one that is here
  kFoundOpen = 2,  // a server was asked; the venue's word has not come, or nobody was there to hear it
};

class Room {
 public:
  bool TakesOrders() const { return IsOpen() || IsAlwaysOpen(); }
  bool ServesGuests() const { return TakesOrders() && !Has(kCleaned | kCleared); }
  bool IsOpen() const { return !Has(kClosed); }
  bool IsAlwaysOpen() const { return Has(kAlwaysOpen); }  // whatever else is said of it
  bool IsTimeUp() const { return Has(kTimeIsUp); }
  bool IsCleaned() const { return Has(kCleaned); }  // by the staff, who have not logged in yet
  bool IsCleared() const { return Has(kCleared); }  // for the next guests: it takes no songs
  bool IsUnknown() const { return Has(kUnknown); }  // nobody has said since the start whether it is open
  bool RestsPaused() const { return Has(kTimeIsUp | kCleaned); }  // the panel stays as it is

  // Each sets all that follows from it.
  void NobodyKnows();  // at the start: it is locked, but guests may sit there
  void Opens();
  void Closes();
  void TimeIsUp();
  void TimeGoesOn();
  void CleaningBegins();
  void CleaningEnds();
  void ClearingBegins();
  void ClearingEnds();
  void StaysOpen(bool always);
  void Follow(RoomAnswer answer);  // silence changes nothing
  bool Differs(RoomAnswer answer) const;

  uint32_t Changes() const { return changes_; }  // how many there have been

 private:
  enum : uint32_t { kClosed = 1, kAlwaysOpen = 2, kTimeIsUp = 4, kCleaned = 8, kCleared = 16, kUnknown = 32 };
  bool Has(uint32_t any) const { return (state_ & any) != 0; }
  void Change(const char* event, uint32_t ends, uint32_t begins);

  std::atomic<uint32_t> state_{0}, changes_{0};
};

extern Room gRoom;

// The business server has the last word. An answer that is neither yes nor no counts as the caller says;
// where nobody knows better, it opens the room. It may take seconds.
RoomAnswer AskWhetherRoomIsOpen(RoomAnswer unclear);
void OpenOrClose(RoomAnswer answer);  // by a message, with all that follows
void AskWhetherRoomIsAlwaysOpen();    // the venue's database, which says it to gRoom

// What was paid last, and can be shared. A room that was paid for offers that when it opens.
enum LastPaid : int { kDrinksPaid = 0, kRoomPaid = 3, kNothingPaid = 255 };
inline SharedInt gnBillShareType{kNothingPaid};

}  // namespace ktv
