// Volume, key, microphones, mute, pause and channel of the room: the state and the operations that change it,
// and the decoders.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "ktv/play_state.h"

namespace ktv {

class KtvVideo;

// Badges on the TV, bits of OSDType. The display clears those that pass by themselves.
enum OsdBadge : uint32_t {
  OSDTYPE_SHOWPAUSE = 0x1,
  OSDTYPE_SHOWMUTE = 0x2,
  OSDTYPE_SHOWYUANCHANG = 0x4,
  OSDTYPE_SHOWVOL = 0x8,
  OSDTYPE_SHOWBANCHANG = 0x10,
  OSDTYPE_SHOWPLAY = 0x20,
  OSDTYPE_SHOWSOUND = 0x40,
  OSDTYPE_SHOWREPLAY = 0x80,
  OSDTYPE_SHOWNEXT = 0x100,
  OSDTYPE_SHOWMIC1 = 0x400,
  OSDTYPE_SHOWYINDIAO = 0x800,
  OSDTYPE_SHOWDAOCHANGYUAN = 0x1000,
  OSDTYPE_SHOWDAOCHANGBAN = 0x2000,
  OSDTYPE_SHOWRECORDING = 0x4000,
  OSDTYPE_SHOWRECORDPLAY = 0x8000,
  OSDTYPE_SHOWYINXIAOKSONG = 0x10000,
  OSDTYPE_SHOWYINXIAOTONGSU = 0x20000,
  OSDTYPE_SHOWYINXIAOSHUQING = 0x40000,
  OSDTYPE_SHOWYINXIAOZHUANYE = 0x80000,
  OSDTYPE_SHOWCHUANSHAO = 0x100000,
  OSDTYPE_SHOWAUDIO = OSDTYPE_SHOWYUANCHANG | OSDTYPE_SHOWBANCHANG | OSDTYPE_SHOWPLAY | OSDTYPE_SHOWSOUND,
};

// ---- Start and defaults
int KR_VideoInit();
void KRVideoInitConfig();
int KR_VideoSoundEffectInit();          // before each song
int KR_VideoSoundEffectInitFromFile();  // volumes, key and effect back to the configured values
int FirstMicVolume();
int FirstSongVolume();     // the venue's fixed one, if there is one
void ResetOtherVolumes();  // of hall broadcasts and recordings

// ---- Decoders. A decoder belongs to the video that opened it last: closing it under another id does
// nothing.
int OpenVideo(int videoFormat, int soundFormat, uint64_t video);
int OpenVideoNoVideo(uint64_t video);
int OpenVideo1(uint64_t video);
int CloseVideo(uint64_t video);
int CloseVideo1(uint64_t video);
int CloseAudio();  // the PCM player
// A file or an address that the board reads itself. Waits until it is open, 5 s at most; stopping breaks it
// off.
bool PlayFileStream(int decoder, uint64_t video, const char* address);
void StopFileStream(int decoder, uint64_t video);
bool OwnsDecoder(int decoder, uint64_t video);
// Wait until all that was pushed has been shown and heard. False: an order came, or the video is to stop.
bool WaitForVideoEnd(KtvVideo& video);
bool WaitForVideoEnd1(KtvVideo& video);
extern SharedInt gnBackgroundVideoShown;  // a background video is on: decoder 1 is started under it

int GetVideoStatus();
int KRVideoGetVideoStatus();
int GetVideo1Status();
int GetMuteStatus();
int AudioChannelStatus();
int KR_VideoGetAppRunMode();
int KRVideoGetScreenMode();
int GetAudioChannelStatusIsInDaoChang();
int GetAudioChannelStatusIsInDaoChangYuan();
int GetAudioChannelStatusIsInDaoChangBan();

// ---- Badges on the TV
void PovVideoShowVol();
void PovVideoShowPause(int paused);
void PovVideoShowMute(int muted);
void PovVideoShowAudio(int track);  // 1 vocal, 0 accompaniment, 2 and 3 guide vocal and accompaniment
void PovShowYinXiao(int effect);    // 1 to 4
void KR_OsdShowNext();
void KR_OsdShowReply();
void KR_OsdShowRecord();
void KR_OsdShowRecordPlay();
void ChuanShaoShowNameAndSinger();
extern SharedInt gnYinXiaoShow;  // a sound-effect badge is to be shown
void ChangeBadges(uint32_t show, uint32_t hide);

// ---- Music volume. `announce` 1: the room's serial devices hear of it.
int KR_VideoSetVolume(int level);  // gives the decoder what the level means for this song
int GetRealVolume();
int KR_VideoIncreaseVolume(int announce);
int KR_VideoDecreaseVolume(int announce);
int KR_VideoSetVolumeDirect(int level);
int KR_VideoGetVolume();  // the one that is shown, whatever plays
int PlayingVolume();      // of the song or the hall's broadcast; a venue may show another one
int MostVolume();         // as loud as its keys go
int KR_BroadcastSetVolume(int level);
int KR_BroadcastIncreaseVolume();
int KR_BroadcastDecreaseVolume();
int KR_Mp3AudioIncreaseVolume();
int KR_Mp3AudioDecreaseVolume();
// A song that fades in: the flag is set at its start; the display's thread raises the volume and clears it.
int KR_GetDanRuFlag();
void KR_SetDanRuFlag(int flag);
int KR_VideoSetDanRuVolume(int level);
int KR_VideoSetDanRuVolume2(int level);
extern SharedInt gnDanRuFlag2;

// ---- Microphones, key, mute and pause
extern SharedInt gnCurrentMicState;  // the last change: 2 louder, 0 softer
int KR_InCreaseMicVolume(int announce);
int KR_DeCreaseMicVolume(int announce);
int KR_GetMicVolume();
int KR_InCreaseYinDiao(int announce);
int KR_DeCreaseYinDiao(int announce);
int KR_DefaultYinDiao();
int KR_GetYinDiaoVolume();
void Unmute();                     // whatever plays
int KR_AudioMute(int unmuteOnly);  // 0 toggles
void EndMute();                    // likewise, when it was muted
void ResetMusic();                 // heard, and at its first volume, whatever plays: a new party has come
void ResetMicrophones();           // to their first volume
void SayPaused(bool paused);       // whoever halts the decoder; what goes on fades in again
int KR_VideoPause();
int KR_VideoResume();
int KR_Video1Pause();
int KR_Video1Resume();

// ---- Voice or accompaniment
void SetAudioTrackBeforePlayVideo();
void AudioChannelPreSwitch();  // once the streams are known
bool VoiceRests();             // muted or paused: it can't be switched
int AudioChannelSwitch();
extern SharedInt gVideoType;  // how the sound of the open format is laid out, while the decoder does not know
                              // it yet: 1 one stream, 2 several

}  // namespace ktv
