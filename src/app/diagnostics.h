// For the test bench, to be called from a debugger. Nothing in the box uses them.
#pragma once

#include <cstdint>
#include <vector>

namespace ktv {

int testgetdata(const char* path);  // 1: the file or address could be read to its end

// Up to ten addresses "http://10.0.x.y/NUMBER.mp3", each queued as a phone's video over these pictures.
void testplaymp3(const char* list, const char* pictures);
void testplaymp3next();

void ShowMem();  // logs the largest block that the heap gives

// Songs that were looked up by their id, oldest first.
struct [[gnu::packed]] SelectSongMsgNode {
  int32_t id;
  uint8_t bytes[2];
  char name[38], singer[32];
};
static_assert(sizeof(SelectSongMsgNode) == 76);
extern std::vector<SelectSongMsgNode> gSelectHead;
int StoreSelectedSongMsg(int mediaId);  // 0: the venue has no such song

}  // namespace ktv
