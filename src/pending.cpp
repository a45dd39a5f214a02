// Functions that are called already and not written yet: one line each, in the signature of their header.
// Whoever writes the real function deletes its line.

#include "ktv/advertisements.h"
#include "ktv/engine.h"
#include "ktv/http_services.h"
#include "ktv/media_paths.h"
#include "ktv/playback.h"
#include "ktv/preview.h"
#include "ktv/record_play.h"
#include "ktv/song_list.h"
#include "ktv/statistics.h"
#include "ui/draw_proc.h"

namespace ktv {

// ktv
// Weak, so that the test programs of lower folders need not hold them.
[[gnu::weak]] int AppendMediaEx(int, SongEntry&);
[[gnu::weak]] int DeleteMediaEx(int, int, std::string&, uint8_t&);
[[gnu::weak]] int InsertMediaEx(int, int, int, std::string&, uint8_t&);
int GetPicFromApache(KRImage*, const char*) { return 0; }
int ClientGetRecordStatus() { return 0; }
void GetOnlineAdVideoList(int) {}
int KRAppendMedia(int position, SongEntry& song) { return AppendMediaEx(position, song); }
int KRDeleteMedia(int position, int countAll, std::string& name, uint8_t& type) { return DeleteMediaEx(position, countAll, name, type); }
int KRGetRecordCommandType() { return 0; }
int KRInsertMedia(int position, int target, int countAll, std::string& name, uint8_t& type) { return InsertMediaEx(position, target, countAll, name, type); }
void KRKtvAppendActor(const char*) {}
void KRKtvGetSongList() {}
int KRKtvOk() { return 1; }
std::string ModuleUniqueNo(int) { return ""; }
RecordState gRecordInfo;
void SaveChuanShaoMediaData(int, int, int, const char*) {}
void SaveSelectMediaData(int, int, const char*, const char*, const char*, int, int, const char*) {}
int KRSetRecordStatusType(int type) { return type; }
int KRSetRecordStop() { return 0; }
int KR_VideoInit() { return 1; }
int KR_VideoSoundEffectInitFromFile() { return 1; }
PlaybackState info, info1;
int GetPlayingMediaInfoForInternet(int&, SongEntry&) { return 0; }
int AudioChannelStatus() { return info.AudioChannel; }
int GetLightByMediaId(uint32_t) { return 0; }
int GetMuteStatus() { return info.Mute; }
int GetVideoStatus() { return info.VideoStatus; }
void KRGetMediaTypeNameByMediaID(int, std::string&) {}
int KR_VideoGetVolume() { return info.CurrentVolume; }
void KRKtvNext() {}
void PovVideoShowMute(int) {}

// ui
int WndDrawProc(void*, int, intptr_t, intptr_t) { return 0; }

}  // namespace ktv
