// Functions that are called already and not written yet: one line each, in the signature of their header.
// Whoever writes the real function deletes its line.

#include "ktv/engine.h"
#include "ktv/phone_messages.h"
#include "ktv/playback.h"
#include "ktv/song_list.h"

namespace ktv {

// ktv
PlaybackState info, info1;
int AudioChannelStatus() { return info.AudioChannel; }
int GetMuteStatus() { return info.Mute; }
int GetPlayingMedia(uint32_t&, std::string& name, uint8_t&) { return name.clear(), 0; }
int GetPlayingMediaMoreInfo(uint32_t&, std::string& name, uint8_t&, std::string&, std::string&) { return name.clear(), 0; }
int GetUnPlaySong(int) { return 0; }
int GetUnPlaySongForClientSTB(int) { return 0; }
int GetUnPlayedSong(int) { return 0; }
int GetVideoStatus() { return info.VideoStatus; }
int KR_VideoGetVolume() { return info.CurrentVolume; }
void KRKtvNext() {}
int OnlineAdInfoListInsert(int, int, int, int, int, int, int, int, int, int, int, const char*) { return 0; }
int OnlineMidAdVideoInfoListInsert(int, int, int, int, int, int, int, int, int, int, int, const char*) { return 0; }
void PovVideoShowMute(int) {}

}  // namespace ktv
