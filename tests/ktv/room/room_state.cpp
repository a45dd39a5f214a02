// What follows for the room from each event, also from two in a row.
#include "ktv/room/room_state.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace ktv {
namespace {

// The parts come in a fixed order, so each combination of flags has just one text to compare with.
std::string StateOf(const Room& room) {
  std::string state = room.IsOpen() ? "open" : "closed";
  if (room.IsTimeUp()) state += ", time is up";
  if (room.IsCleaned()) state += ", cleaned";
  if (room.IsCleared()) state += ", cleared";
  if (room.RestsPaused()) state += ", paused";
  if (room.IsUnknown()) state += ", unknown";
  return state;
}

TEST(Room, IsLeftByEachEventAsItShouldBe) {
  using Event = void (Room::*)();
  constexpr Event kOpens = &Room::Opens, kCloses = &Room::Closes, kTimeIsUp = &Room::TimeIsUp,
                  kTimeGoesOn = &Room::TimeGoesOn, kCleaning = &Room::CleaningBegins,
                  kCleaned = &Room::CleaningEnds, kClearing = &Room::ClearingBegins,
                  kClearingEnds = &Room::ClearingEnds, kStarts = &Room::NobodyKnows;
  struct Case {
    std::vector<Event> events;
    const char* state;
  };
  // A new room is open. Cleaning closes it, and it stays closed afterwards until somebody opens
  // it, while clearing leaves it open or closed as it was. Clearing also ends a time that was up,
  // but if the time runs out again during the clearing, that outlasts the clearing. Opening or
  // closing wipes out everything before it.
  const Case cases[] = {
      {{}, "open"},
      {{kTimeIsUp}, "open, time is up, paused"},
      {{kTimeIsUp, kTimeGoesOn}, "open"},
      {{kTimeIsUp, kOpens}, "open"},
      {{kTimeIsUp, kCloses}, "closed"},
      {{kTimeIsUp, kClearing}, "open, cleared"},
      {{kTimeIsUp, kClearing, kTimeIsUp, kClearingEnds}, "open, time is up, paused"},
      {{kTimeIsUp, kCleaning}, "closed, cleaned, paused"},
      {{kCleaning, kCleaned}, "closed"},
      {{kCleaning, kCloses}, "closed"},
      {{kCleaning, kOpens}, "open"},
      {{kCleaning, kTimeGoesOn}, "closed, cleaned, paused"},
      {{kCleaning, kClearing}, "closed, cleaned, cleared, paused"},
      {{kClearing, kCleaning, kCleaned}, "closed, cleared"},
      {{kClearing, kClearingEnds}, "open"},
      {{kClearing, kOpens}, "open"},
      {{kClearing, kCloses, kOpens}, "open"},
      {{kCloses, kOpens}, "open"},
      {{kStarts}, "closed, unknown"},
      {{kStarts, kOpens}, "open"},
      {{kStarts, kCloses}, "closed"},
      {{kStarts, kCleaning, kCleaned}, "closed"},
  };
  for (const Case& c : cases) {
    // A fresh room for each case, so no event carries over. The number printed on failure is the
    // row in the table, from 0.
    Room room;
    for (const Event event : c.events) (room.*event)();
    EXPECT_EQ(StateOf(room), c.state) << &c - cases;
  }
}

// Whether guests sit there is settled by the opening or closing that follows, not by the answer alone.
TEST(Room, IsUnknownUntilSomebodyHasSaidHowItIs) {
  Room room;
  room.NobodyKnows();
  EXPECT_FALSE(room.ServesGuests());
  EXPECT_FALSE(room.Differs(RoomAnswer::kSilent));
  // The room already counts as closed here, but while it is unknown even a matching answer
  // differs, so that somebody acts on it.
  EXPECT_TRUE(room.Differs(RoomAnswer::kClosed));
  // The answer opens the room but leaves it unknown, so the same answer still differs until
  // Opens() settles it.
  room.Follow(RoomAnswer::kOpen);
  EXPECT_EQ(StateOf(room), "open, unknown");
  EXPECT_TRUE(room.Differs(RoomAnswer::kOpen));
  room.Opens();
  EXPECT_FALSE(room.Differs(RoomAnswer::kOpen));
}

TEST(Room, KnowsMoreThanAServerThatIsSilentOrMistaken) {
  Room room;
  room.ClearingBegins();
  // Silence changes nothing: the room stays open here, and further down it stays closed after the
  // server has said so.
  room.Follow(RoomAnswer::kSilent);
  EXPECT_TRUE(room.IsOpen());
  room.Follow(RoomAnswer::kClosed);
  EXPECT_FALSE(room.TakesOrders());
  room.Follow(RoomAnswer::kSilent);
  EXPECT_FALSE(room.IsOpen());
  // Orders are taken again although the room still counts as closed: the two are asked separately.
  room.StaysOpen(true);
  EXPECT_TRUE(room.TakesOrders());
  EXPECT_FALSE(room.IsOpen());
  // An answer does not end the clearing. That takes ClearingEnds() or a real opening.
  room.Follow(RoomAnswer::kOpen);
  EXPECT_EQ(StateOf(room), "open, cleared");  // the next guests have not come yet
}

}  // namespace
}  // namespace ktv
