// No place in the tables that join the modules is left empty. That each message code and draw code has its
// row is checked by tests/sources.py; a row without a function does not compile.
#include <gtest/gtest.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <cstring>

#include "app/startup.h"
#include "gfx3d/frame.h"
#include "ktv/room_slots.h"
#include "ktv/song_events.h"
#include "osd/phones/phone_overlays.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "widget/input.h"

namespace ktv {
namespace {

// A table of slots is a row of pointers: read as that, a slot that is added later is looked at too.
template <typename Slots>
void TellEmptySlots(const char* name, const Slots& slots) {
  static_assert(sizeof slots % sizeof(void*) == 0);
  std::array<void*, sizeof slots / sizeof(void*)> functions;
  memcpy(functions.data(), &slots, sizeof slots);
  for (size_t place = 0; place < functions.size(); ++place) {
    if (!functions[place]) fprintf(stderr, " %s[%zu]", name, place);
  }
}

void FillAndTellEmptySlots() {
  FillSlots();
  fputs("empty:", stderr);
  TellEmptySlots("gInputSlots", gInputSlots);
  TellEmptySlots("gFrameSlots", gFrameSlots);
  TellEmptySlots("gSongEvents", gSongEvents);
  TellEmptySlots("gRoomSlots", gRoomSlots);
  TellEmptySlots("gOverlaySlots", gOverlaySlots);
  TellEmptySlots("gServiceSlots", gServiceSlots);
  fputs(";", stderr);
  _exit(0);
}

// In a process of its own: the other tests have some of the slots empty, or their own functions in them.
TEST(WiringDeathTest, TheStartFillsEverySlot) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(FillAndTellEmptySlots(), testing::ExitedWithCode(0), "empty:;");
}

TEST(Wiring, EveryPageAndPopUpCanBeMade) {
  ResetWindows();
  for (int page = 0; page < kClientViews; ++page)
    EXPECT_TRUE(gClientView[page].dwModuleID && gClientView[page].on.Create) << "page " << page;
  for (int menu = 0; menu < kTopMenus; ++menu)
    EXPECT_TRUE(gTopMenu[menu].dwModuleID && gTopMenu[menu].on.Create) << "pop-up " << menu;
}

}  // namespace
}  // namespace ktv
