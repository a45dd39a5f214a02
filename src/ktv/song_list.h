// The room's queue of selected songs.
#pragma once

#include <cstdint>
#include <string>

namespace ktv {

// The song that plays. 1, or 0 with an empty name when none does.
int GetPlayingMedia(uint32_t& id, std::string& name, uint8_t& mediaType);
int GetPlayingMediaMoreInfo(uint32_t& id, std::string& name, uint8_t& mediaType, std::string& serial,
                            std::string& actor);

// Lists for phones and client boxes; `number` is the notice that carries them.
int GetUnPlaySong(int number);              // waiting songs, by UDP
int GetUnPlaySongForClientSTB(int number);  // waiting songs as JSON, by TCP
int GetUnPlayedSong(int number);            // sung songs, by UDP

}  // namespace ktv
