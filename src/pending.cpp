// Functions that are called already and not written yet: one line each, in the signature of their header.
// Whoever writes the real function deletes its line.

#include "ktv/advertisements.h"
#include "ktv/audio_song.h"
#include "ktv/broadcast.h"
#include "ktv/downloads.h"
#include "ktv/effect_sounds.h"
#include "ktv/effects_box.h"
#include "ktv/engine.h"
#include "ktv/external_player.h"
#include "ktv/film_service.h"
#include "ktv/http_services.h"
#include "ktv/media_paths.h"
#include "ktv/medley.h"
#include "ktv/other_videos.h"
#include "ktv/partner_link.h"
#include "ktv/partner_players.h"
#include "ktv/phone_messages.h"
#include "ktv/playback.h"
#include "ktv/preview.h"
#include "ktv/record_play.h"
#include "ktv/second_video.h"
#include "ktv/selected_singers.h"
#include "ktv/song_image.h"
#include "ktv/song_list.h"
#include "ktv/statistics.h"
#include "ui/draw_proc.h"

namespace ktv {

// ktv
// Weak, so that the test programs of lower folders need not hold it.
[[gnu::weak]] void KRKtvVideoOver(VideoId, VideoEnd);
int GetLightByMediaId(uint32_t) { return 0; }
std::atomic<uint32_t> gdwDamPauseStart{0}, gdwDamPauseTime{0};
SharedInt gIsSonixOnline{0}, gnIsSoNixInMovieMode{0};
SharedInt gnDamModleFlag{0};
SharedInt gnWavMp3IsUserDefined{0}, gpMusicShadowDataIndex{0}, gnMusicShadowCreateVideoFlag{0}, nUseLocalVideo{0}, nListening_Internet_MP3{0};
char gzMovieFileID[128] = {};
int GetTovelServer(std::string*, int*) { return 0; }
int IsPlaySongImage() { return 0; }
void KRBroadcastVideoDestroy(VideoPtr) {}
StreamPtr KRBroadcastVideoStreamOpen(int, int) { return nullptr; }
int KRBroadcastVideoStreamRead1(VideoStream*, void*, int, int*, int) { return 0; }
VideoPtr KRDamVideoCreate(const char*) { return nullptr; }
int KRGetCurrentPingDao() { return 0; }
VideoPtr KRHwVideoCreate(const char*, int, int) { return nullptr; }
int KRKTVCloseBroadcast() { return 0; }
void KRKTVCloseNetSportEventLive() {}
void KRKtvNetVideoDestroy(VideoPtr) {}
int KRKtvVideoJump1Command(const VideoPtr&, int) { return 0; }
VideoPtr KRThirdVideoCreate(const char*, int, int) { return nullptr; }
void KtvAudioThread(VideoPtr video) { video->MarkEnded(), KRKtvVideoOver(video->id, VideoEnd::kSong); }
void KtvSongImageThread(VideoPtr video) { video->MarkEnded(), KRKtvVideoOver(video->id, VideoEnd::kSong); }
int KtvVideoThreadChuanShaoBreak(float, int) { return 0; }
NetVideo gKtvNetVideo;
int SendDamCmd(int, const char*) { return 0; }
void SetDamModle(int) {}
void SetDamModleInModle(int, int) {}
void SetDefaultTune() {}
int SetLightByMediaId(uint32_t) { return 0; }
void SetSoNixMode(const EffectBoxFrame&, int) {}
int SongImageAudioGetLyric(char**) { return 0; }
int SongImageAudioGetPts() { return 0; }
void SongImageAudioMute(int) {}
void SongImageAudioSetPause(int) {}
void SongImageAudioSetVoluem(int, int) {}
void SongImageAudioSwitch(int) {}
void StartMovieReports(int) {}
void StbAppMControlChangeVolume(int) {}
void StopEffectSound() {}
void StopMovieReports() {}
SharedInt gnStbMControlState{0}, ShowMovieProgressBarThreadExit{0};
int32_t gnChuanShaoMemCount = 0;

// ui
int WndDrawProc(void*, int, intptr_t, intptr_t) { return 0; }

}  // namespace ktv
