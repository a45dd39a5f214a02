// Tells the room how much of its time is left, and that it is up: on the panel, on the TV, on phones and on
// client boxes.
#pragma once

#include <cstdint>

namespace ktv {

enum PromptState : unsigned {
  kPromptEnds = 0,
  kPromptQuiet = 1,  // only the first one opens the pop-up; 2 to 4 always do
  kTimeIsUp = 5,
};
void TimePrompt(int minutes, unsigned state);

void TakeTimePrompt(intptr_t prompt, intptr_t);  // of the venue: minutes | state << 16
void FollowReminder(intptr_t text, intptr_t);    // room command 25
void FollowTimeUp(intptr_t, intptr_t);           // 26
void CloseReminder();

}  // namespace ktv
