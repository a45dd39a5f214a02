// Functions that are called already and not written yet: one line each, in the signature of their header.
// Whoever writes the real function deletes its line.

#include "ktv/advertisements.h"
#include "ktv/audio_song.h"
#include "ktv/downloads.h"
#include "ktv/effect_sounds.h"
#include "ktv/effects_box.h"
#include "ktv/engine.h"
#include "ktv/external_player.h"
#include "ktv/film_service.h"
#include "ktv/http_services.h"
#include "ktv/media_paths.h"
#include "ktv/partner_link.h"
#include "ktv/partner_players.h"
#include "ktv/phone_messages.h"
#include "ktv/playback.h"
#include "ktv/record_play.h"
#include "ktv/selected_singers.h"
#include "ktv/song_image.h"
#include "ktv/song_list.h"
#include "ktv/statistics.h"
#include "osd/phone_pictures.h"
#include "ui/draw_proc.h"
#include "ui/small_window.h"

namespace ktv {

// ktv
// Weak, so that the test programs of lower folders need not hold it.
[[gnu::weak]] void KRKtvVideoOver(VideoId, VideoEnd);
std::atomic<uint32_t> gdwDamPauseStart{0}, gdwDamPauseTime{0};
SharedInt gIsSonixOnline{0}, gnIsSoNixInMovieMode{0};
SharedInt gnDamModleFlag{0};
SharedInt gnWavMp3IsUserDefined{0}, gpMusicShadowDataIndex{0}, gnMusicShadowCreateVideoFlag{0}, nUseLocalVideo{0}, nListening_Internet_MP3{0};
char gzMovieFileID[128] = {};
int GetTovelServer(std::string*, int*) { return 0; }
int IsPlaySongImage() { return 0; }
VideoPtr KRDamVideoCreate(const char*) { return nullptr; }
VideoPtr KRHwVideoCreate(const char*, int, int) { return nullptr; }
VideoPtr KRThirdVideoCreate(const char*, int, int) { return nullptr; }
void KtvAudioThread(VideoPtr video) { video->MarkEnded(), KRKtvVideoOver(video->id, VideoEnd::kSong); }
void KtvSongImageThread(VideoPtr video) { video->MarkEnded(), KRKtvVideoOver(video->id, VideoEnd::kSong); }
int SendDamCmd(int, const char*) { return 0; }
void SetDamModle(int) {}
void SetDamModleInModle(int, int) {}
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

// osd
void ShowPhonePictures(MobilePicMsg) {}

// ui
void SwitchVideo() {}
int WndDrawProc(void*, int, intptr_t, intptr_t) { return 0; }

}  // namespace ktv
