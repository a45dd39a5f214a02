// Functions that are called already and not written yet: one line each, in the signature of their header.
// Whoever writes the real function deletes its line.

#include "gfx3d/display.h"
#include "ktv/engine.h"
#include "ktv/http_services.h"
#include "ktv/media_paths.h"
#include "ktv/phone_messages.h"
#include "ktv/playback.h"
#include "ktv/preview.h"
#include "ktv/record_play.h"
#include "ktv/selected_singers.h"
#include "ktv/song_list.h"
#include "ui/draw_proc.h"

namespace ktv {

// gfx3d
void Set2DIsDisplay() {}

// ktv
int GetPicFromApache(KRImage*, const char*) { return 0; }
int InsertActors2Chain(const char*) { return 0; }
int KRSetRecordStatusType(int type) { return type; }
int KRSetRecordStop() { return 0; }
int KR_VideoInit() { return 1; }
int KR_VideoSoundEffectInitFromFile() { return 1; }
PlaybackState info, info1;
int AudioChannelStatus() { return info.AudioChannel; }
int GetLightByMediaId(uint32_t) { return 0; }
int GetMuteStatus() { return info.Mute; }
int GetPlayingMedia(uint32_t&, std::string& name, uint8_t&) { return name.clear(), 0; }
int GetPlayingMediaMoreInfo(uint32_t&, std::string& name, uint8_t&, std::string&, std::string&) { return name.clear(), 0; }
int GetUnPlaySong(int) { return 0; }
int GetUnPlaySongForClientSTB(int) { return 0; }
int GetUnPlayedSong(int) { return 0; }
int GetVideoStatus() { return info.VideoStatus; }
void KRGetMediaTypeNameByMediaID(int, std::string&) {}
int KR_VideoGetVolume() { return info.CurrentVolume; }
void KRKtvNext() {}
int OnlineAdInfoListInsert(int, int, int, int, int, int, int, int, int, int, int, const char*) { return 0; }
int OnlineMidAdVideoInfoListInsert(int, int, int, int, int, int, int, int, int, int, int, const char*) { return 0; }
void PovVideoShowMute(int) {}

// ui
int WndDrawProc(void*, int, intptr_t, intptr_t) { return 0; }

}  // namespace ktv
