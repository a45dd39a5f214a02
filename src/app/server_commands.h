// Commands of the venue server and numbered commands of phones and boxes, as the engine hands them over. They become
// messages; only what needs no window is done at once.
#pragma once

namespace ktv {

void KRKTVCommandCallback(void* userData, const char* name, const char* text);
void KRKTVCallback(void* userData);  // after each song change

int HToi(const char* text);
int HighTotolower(int c);

}  // namespace ktv
