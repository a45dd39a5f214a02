// Commands of the venue server and numbered commands of phones and boxes, as the engine hands them over. They
// become messages; only what needs no window is done at once.
#pragma once

#include "device/box.h"

namespace ktv {

extern SharedInt gnModuleTest;   // staff have asked for a trial of new data
extern SharedInt gnProcessRoom;  // a request waits: 1 to clean the room, 2 to change it

void KRKTVCommandCallback(void* userData, const char* name, const char* text);
void KRKTVCallback(void* userData);  // after each song change

int HToi(const char* text);
int HighTotolower(int c);

}  // namespace ktv
