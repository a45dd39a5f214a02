// Microphones, key, mute and pause.

#include <algorithm>
#include <cstdlib>

#include "device/box.h"
#include "ktv/cloud/film_service.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/player/external_player.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/playback.h"
#include "ktv/player/song_image.h"
#include "ktv/room/notices.h"
#include "platform/board.h"
#include "widget/input.h"

namespace ktv {

SharedInt gnCurrentMicState{0};

namespace {

enum Code {
  kMicUp = 6,
  kMicDown = 7,
  kKeyUp = 8,
  kKeyZero = 9,
  kKeyDown = 10,
  kMuted = 35
};  // of the room's devices
enum Notice { kPauseNotice = 7, kMuteNotice = 11, kKeyNotice = 15, kMicNotice = 19 };
enum Status { kPlaying = 1, kPaused = 2 };

constexpr uint32_t kTransient = OSDTYPE_SHOWAUDIO | OSDTYPE_SHOWVOL | OSDTYPE_SHOWREPLAY | OSDTYPE_SHOWNEXT |
                                OSDTYPE_SHOWMIC1 | OSDTYPE_SHOWYINDIAO;

// Where gnMicStepValue is set, it is the step and gnMicMinValue and gnMicMaxValue are the bounds;
// otherwise the step is 1 between 0 and gnMaxMic. With a step of 3, a most of 20 and a volume of
// 19, up wants 22 and stores 20.
int StepMicrophone(int direction, int announce) {
  int wanted = info.MicVolume + direction * (gnMicStepValue ? gnMicStepValue : 1);
  int least = gnMicStepValue ? gnMicMinValue : 0, most = gnMicStepValue ? gnMicMaxValue : gnMaxMic.load();
  info.MicVolume = std::max(std::min(wanted, most), least);
  // A clipped step sends the devices nothing, since one command stands for one whole step; badge
  // and notice follow all the same.
  if (info.MicVolume == wanted && announce) SendLight(direction > 0 ? kMicUp : kMicDown);
  ChangeBadges(OSDTYPE_SHOWMIC1, kTransient);
  STBSendInfo(kMicNotice, direction > 0);
  return info.MicVolume;
}

void ShowKey(int notice) {
  if (gnSetSTBTone) SP_StreamSetAudioKey(0, info.YinDiao);
  ChangeBadges(OSDTYPE_SHOWYINDIAO, kTransient);
  STBSendInfo(kKeyNotice, notice);
}

int StepKey(int direction, int announce) {
  const int most = gnVerIsTamsel ? 7 : 5;
  int wanted = info.YinDiao + direction;
  info.YinDiao = std::clamp(wanted, -most, most);
  // Landing on zero has its own command: from -1 upwards kKeyZero goes out, not kKeyUp. At the
  // limit, say 5 with 6 wanted, none of the three is sent.
  if (info.YinDiao == wanted && announce)
    SendLight(wanted == 0 ? kKeyZero : direction > 0 ? kKeyUp : kKeyDown);
  ShowKey(direction);
  if (gnDamModleFlag == kPartnerPlays) SendDamCmd(direction > 0 ? kPartnerKeyUp : kPartnerKeyDown, nullptr);
  return info.YinDiao;
}

bool FadesIn() { return bDanRuAudio && !gnVerIsTamsel; }
bool LightFollows() { return gnAutoLight && isAutoLightSelected; }

void ToggleToSound() {
  // The level drops to 0 before the mute is lifted, so that the sound does not burst in at its old
  // volume; KR_SetDanRuFlag(1) follows once the mute is off.
  if (FadesIn()) KM_MpegDecoderSetVolume(0, 0);
  Unmute();
  if (bDanRuAudio) {
    KR_SetDanRuFlag(1);
  } else if (!IsPlaySongImage()) {
    KR_VideoSetVolume(PlayingVolume());
  }
  if (LightFollows()) SendLight(ComComm_bak);
  if (PartnersFilmPlays()) StbAppMControlChangeVolume(info.CurrentVolume);
}

void ToggleToSilence() {
  if (bDanRuAudio) KR_SetDanRuFlag(0);
  KM_MpegDecoderSetMute(0, 1);
  KM_MpegDecoderPlayAudioSetMute(1);
  // MutePartnerAsRoom takes no argument, so info.Mute is written before it, here as in Unmute.
  info.Mute = 1;
  MutePartnerAsRoom();
  PovVideoShowMute(1);
  if (LightFollows()) SendLight(kMuted);
  if (PartnersFilmPlays()) StbAppMControlChangeVolume(0);
}

}  // namespace

int KR_InCreaseMicVolume(int announce) { return StepMicrophone(1, announce); }
int KR_DeCreaseMicVolume(int announce) { return StepMicrophone(-1, announce); }
int KR_GetMicVolume() { return info.MicVolume; }

int KR_InCreaseYinDiao(int announce) { return StepKey(1, announce); }
int KR_DeCreaseYinDiao(int announce) { return StepKey(-1, announce); }
int KR_DefaultYinDiao() {
  info.YinDiao = 0;
  ShowKey(0);
  return 0;
}
int KR_GetYinDiaoVolume() { return info.YinDiao; }

// A song-image package sounds through the mixer: the decoder's own output stays mute under it.
void Unmute() {
  KM_MpegDecoderSetMute(0, IsPlaySongImage() != 0);
  KM_MpegDecoderPlayAudioSetMute(0);
  info.Mute = 0;
  MutePartnerAsRoom();
  PovVideoShowMute(0);
}

// Every path returns 1, so the result does not tell whether the mute changed. With neither an open
// video nor a partner that plays, only the notice goes out; a paused video keeps its state.
int KR_AudioMute(int unmuteOnly) {
  // The partner's player may sing before the box has its picture.
  if (!info.IsVideoOpen && gnDamModleFlag != kPartnerPlays) {
    STBSendInfo(kMuteNotice, 0);
    return 1;
  }
  if (info.IsVideoOpen && info.VideoStatus == kPaused) return 1;
  if (unmuteOnly) {
    if (!info.Mute) return 1;
    Unmute();
    if (!IsPlaySongImage()) KR_VideoSetVolume(info.CurrentVolume);
    return 1;
  }
  info.Mute ? ToggleToSound() : ToggleToSilence();
  // The toggle has already stored the new state, so the mixer is given what now holds.
  if (IsPlaySongImage()) SongImageAudioMute(info.Mute);
  STBSendInfo(kMuteNotice, 0);
  return 1;
}

void EndMute() {
  if (!info.Mute) return;
  Unmute();
  if (IsPlaySongImage()) SongImageAudioMute(0);
  if (gBoxType == kMainBox) STBSendInfo(kMuteNotice, 0);  // a client box would ask for a change with it
}

void ResetMusic() {
  // The mute goes first, then the volume is set. Under KRGetStaticVol the stored volume stays,
  // while the decoder still gets the first one.
  EndMute();
  const int first = FirstSongVolume();
  if (!KRGetStaticVol()) info.CurrentVolume = first;  // also of what opens next
  KR_VideoSetVolumeDirect(first);
}

// The room's mixer has no word for it but louder and softer.
void ResetMicrophones() {
  // The exchange stores the first volume and yields the old one in one step. From 12 down to 6
  // with a step of 3, steps is 2 and kMicDown goes out twice.
  const int first = FirstMicVolume(), before = info.MicVolume.exchange(first);
  if (gBoxType != kMainBox || first == before) return;
  const int steps = std::abs(first - before) / (gnMicStepValue ? gnMicStepValue : 1);
  for (int n = 0; n < steps; ++n) SendLight(first > before ? kMicUp : kMicDown);
  STBSendInfo(kMicNotice, 0);
}

void SayPaused(bool paused) {
  // Comes before the flag is set below, and KR_VideoResume calls this before it wakes the decoder,
  // so the first sound after a pause starts from 0.
  if (!paused && FadesIn()) KM_MpegDecoderSetVolume(0, 0);
  info.VideoStatus = paused ? kPaused : kPlaying;
  PovVideoShowPause(paused);
  if (bDanRuAudio) KR_SetDanRuFlag(!paused);
}

int KR_VideoPause() {
  if (info.VideoStatus != kPlaying || !info.IsVideoOpen) return 1;
  KM_MpegDecoderPause(0);
  // The separate sound is paused only where it belongs to the video; other PCM sound runs on.
  if (IsOfVideo(PcmSound(KRGetCurrentAudioPlayType()))) KM_MpegDecoderPlayAudioPause();
  SayPaused(true);
  return 1;
}

int KR_VideoResume() {
  if (info.VideoStatus != kPaused || !info.IsVideoOpen) return 1;
  SayPaused(false);
  KM_MpegDecoderResume(0);
  KM_MpegDecoderPlayAudioResume();
  return 1;
}

// Touches only decoder 1 and info1; PovVideoShowPause and KR_SetDanRuFlag are left to the main
// video.
int KR_Video1Pause() {
  if (!info1.IsVideoOpen || info1.VideoStatus != kPlaying) return 1;
  KM_MpegDecoderPause(1);
  info1.VideoStatus = kPaused;
  return 1;
}

int KR_Video1Resume() {
  if (!info1.IsVideoOpen || info1.VideoStatus != kPaused) return 1;
  KM_MpegDecoderResume(1);
  info1.VideoStatus = kPlaying;
  return 1;
}

}  // namespace ktv
