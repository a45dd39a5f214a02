// Music volume: what the guests choose, scaled by each song's own level so that all songs sound alike.

#include <algorithm>
#include <utility>

#include "device/log.h"
#include "ktv/cloud/film_service.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/external_player.h"
#include "ktv/player/playback.h"
#include "ktv/player/song_image.h"
#include "ktv/room/notices.h"
#include "ktv/score_state.h"
#include "platform/board.h"
#include "widget/input.h"

namespace ktv {

SharedInt gnDanRuFlag2{0};

namespace {

constexpr char kLog[] = "ktv/video";
constexpr int kSoft = 15;  // up to here volumes go in steps of one and are scaled less
constexpr int kPaused = 2;
constexpr int kVolumeNotice = 13;
constexpr int kLouderCode = 4, kSofterCode = 5;

// A level of 10 leaves the volume as it is; a song of level 8 turns 20 into 16.
int Scaled(int volume) { return volume * info.DataBaseVolume / 10; }
// Soft volumes are not scaled but capped at one and a half times the song's level: at level 8
// volume 10 stays 10 and 15 becomes 12. That meets Scaled, which gives 12 for 16, so there is no
// leap at the border.
int ScaledSoft(int volume) { return std::min(volume, info.DataBaseVolume * 15 / 10); }
int OutputLevel(int volume) { return volume > kSoft ? Scaled(volume) : ScaledSoft(volume); }

// The volume before the step decides: up from 15 goes to 16 and then 19, down from 16 goes to 13.
int Step(int volume, int direction) { return volume > kSoft ? 3 * direction : direction; }

// Brings the value into its bounds. False: it was outside.
bool Hold(int& value, int least, int most) {
  int held = std::max(std::min(value, most), least);
  // exchange hands back the old value, so this compares what came in with what was kept. Landing
  // on a bound counts as inside; 42 with a most of 40 becomes 40 and gives false.
  return std::exchange(value, held) == held;
}

bool RecordPlays() { return IsPlayingBack(); }

// The recordings' volumes move together; one of them is heard. False: at its bound.
bool StepRecordPlayback(int direction) {
  // Stepped and held in local copies, so that other threads do not read a value beyond its bounds
  // in the shared ones.
  int phone = gnPhoneSongVolome + direction, record = gRecordPlayVol + direction;
  bool phoneInside = Hold(phone, 0, gnPhoneSongVolomeMax), recordInside = Hold(record, 0, gRecordPlayVolMax);
  gnPhoneSongVolome = phone;
  gRecordPlayVol = record;
  const bool isPhones = CurrentPiece().isFromPhone;
  KM_MpegDecoderPlayAudioSetVolume(isPhones ? phone : record);
  return phoneInside && (isPhones || direction > 0 || recordInside);
}

// False: at its bound.
bool StepMusic(int direction) {
  // With a step of its own and a static sound, the keys move only the number on show;
  // CurrentVolume stays.
  SharedInt& shown = gnSoundStepValue && gnSoundStaticValue ? info.StaticShowVolume : info.CurrentVolume;
  // Must be read before `shown` is written, as that may be CurrentVolume itself. The scale of this
  // press thus follows the volume it started from.
  const bool wasSoft = info.CurrentVolume <= kSoft;
  int volume =
      shown + (gnSoundStepValue ? direction * gnSoundStepValue : Step(info.CurrentVolume, direction));
  bool inside =
      gnSoundStepValue ? Hold(volume, gnSoundMinValue, gnSoundMaxValue) : Hold(volume, 0, KRGetMaxVol());
  shown = volume;

  int level = wasSoft ? ScaledSoft(info.CurrentVolume) : Scaled(info.CurrentVolume);
  // A volume fixed by the user decides what is heard; the number on show has moved all the same.
  if (gnUserSetNotChangeVol >= 0) {
    level = Scaled(gnUserSetNotChangeVol);
    DebugLog(kLog, __LINE__, "User set volume = %d\n", level);
  }
  // The sound is static: the new number is kept, but neither the decoder nor the audio player is
  // told.
  if (gnSoundStaticValue) return inside;
  if (gnUserSetNotChangeVol < 0 && info.CurrentVolume == 0) level = 0;
  DebugLog(kLog, __LINE__, "%s nVolume = %d, info.CurrentVolume = %d\n", direction > 0 ? "add" : "Decrease",
           level, info.CurrentVolume.load());
  // While a song image shows, the music does not come from the main decoder, so its volume goes to
  // the image's sound.
  if (IsPlaySongImage()) {
    SongImageAudioSetVoluem(level, 1);
  } else {
    KM_MpegDecoderSetVolume(0, level);
  }
  KM_MpegDecoderPlayAudioSetVolume(level);
  return inside;
}

bool IsFixed(int direction) {
  if (gnSoundStepValue) return false;
  // Tests for beyond the bound, not at it. A press at the most still reaches StepMusic, which
  // holds the value and reports false, so the light is not sent but the volume is shown.
  return KRGetStaticVol() || (direction > 0 ? info.CurrentVolume > KRGetMaxVol() : info.CurrentVolume < 0);
}

// One press of a volume key. False: the press has no effect at all.
bool PressVolumeKey(int direction, int announce) {
  // With no video open the press skips all volumes but still goes out as a notice and, when the
  // partner plays, as a command to it.
  if (info.IsVideoOpen) {
    // During a fade in, when muted or when paused the key is refused, without even showing the
    // volume.
    if (KR_GetDanRuFlag() || info.Mute || info.VideoStatus == kPaused) return false;
    bool records = RecordPlays();
    if (!records && IsFixed(direction)) {
      PovVideoShowVol();
      return false;
    }
    bool inside = records ? StepRecordPlayback(direction) : StepMusic(direction);
    if (PartnersFilmPlays()) StbAppMControlChangeVolume(info.CurrentVolume);
    // A light goes out only for a step that stayed within the bounds.
    if (announce && inside && !gnVerIsTamsel && !KRGetStaticVol())
      SendLight(direction > 0 ? kLouderCode : kSofterCode);
    PovVideoShowVol();
  }
  STBSendInfo(kVolumeNotice, direction > 0);
  if (gnDamModleFlag == kPartnerPlays) {
    SendDamCmd(direction > 0 ? kPartnerVolumeUp : kPartnerVolumeDown, nullptr);
  }
  return true;
}

int PressBroadcastKey(int direction) {
  if (info.IsVideoOpen) {
    int before = info.CurrentBroadcastVolume;
    if (info.Mute || info.VideoStatus == kPaused || KRGetCurrentPingDao() == 0) return 1;
    if (direction > 0 ? before > KRGetMaxVol() : before < 0) return 1;
    int volume = before + Step(before, direction);
    Hold(volume, 0, KRGetMaxVol());
    info.CurrentBroadcastVolume = volume;
    // In this mode the new broadcast volume is only remembered; the decoder keeps its level.
    if (gnSoundEffect) {
      KRDebugFunction(kLog, __LINE__,
                      direction > 0 ? "In SoundEffect mode" : "Decrease volume In SoundEffect mode");
    } else {
      KM_MpegDecoderSetVolume(0, OutputLevel(volume));
    }
  }
  STBSendInfo(kVolumeNotice, direction > 0);
  return 1;
}

int PressMp3Key(int direction) {
  if (info.IsVideoOpen) {
    if (KR_GetDanRuFlag() || info.Mute || info.VideoStatus == kPaused) return 1;
    // Recordings have volumes of their own, so Mp3Volume stays and is returned unchanged.
    if (RecordPlays()) {
      StepRecordPlayback(direction);
    } else {
      int volume = info.Mp3Volume + Step(info.Mp3Volume, direction);
      Hold(volume, 0, KRGetMaxVol());
      info.Mp3Volume = volume;
      KM_MpegDecoderPlayAudioSetVolume(OutputLevel(volume));
    }
  }
  STBSendInfo(kVolumeNotice, direction > 0);
  return info.Mp3Volume;
}

void SetOutput(int level, int chosen) {
  // Either zero silences: `chosen` is the guests' stored volume, which may differ from the level
  // asked for.
  int volume = chosen == 0 || level == 0 ? 0 : OutputLevel(level);
  KM_MpegDecoderSetVolume(0, volume);
  DebugLog(kLog, __LINE__, "nVolume = %d, vol = %d\n", level, volume);
  // From here until the flag is cleared, the music and mp3 keys and KR_VideoSetVolumeDirect are
  // refused, so they cannot cut into the fade. The broadcast keys do not look at it.
  if (bDanRuAudio && !RecordPlays()) KR_SetDanRuFlag(1);
}

}  // namespace

int GetRealVolume() {
  return gnUserSetNotChangeVol >= 0 ? Scaled(gnUserSetNotChangeVol) : OutputLevel(info.CurrentVolume);
}

int PlayingVolume() { return KRGetCurrentPingDao() ? info.CurrentBroadcastVolume : info.CurrentVolume; }

int KR_VideoSetVolume(int level) {
  // The user's fixed volume overrides the caller's level and, unlike SetOutput, starts no fade in.
  if (gnUserSetNotChangeVol >= 0) {
    int volume = Scaled(gnUserSetNotChangeVol);
    KM_MpegDecoderSetVolume(0, volume);
    DebugLog(kLog, __LINE__, "User set volume = %d\n", volume);
  } else {
    SetOutput(level, info.CurrentVolume);
  }
  return 1;
}

int KR_BroadcastSetVolume(int level) {
  SetOutput(level, info.CurrentBroadcastVolume);
  return 1;
}

int KR_VideoIncreaseVolume(int announce) {
  // Gives 1 in place of the volume when the press had no effect, so a caller cannot tell that from
  // a volume of 1.
  return PressVolumeKey(1, announce) ? info.CurrentVolume.load() : 1;
}
int KR_VideoDecreaseVolume(int announce) {
  PressVolumeKey(-1, announce);
  return 1;
}
int KR_BroadcastIncreaseVolume() { return PressBroadcastKey(1); }
int KR_BroadcastDecreaseVolume() { return PressBroadcastKey(-1); }
int KR_Mp3AudioIncreaseVolume() { return PressMp3Key(1); }
int KR_Mp3AudioDecreaseVolume() { return PressMp3Key(-1); }

int KR_VideoSetVolumeDirect(int level) {
  if (info.IsVideoOpen) {
    if (KR_GetDanRuFlag() || info.Mute || info.VideoStatus == kPaused) return 1;
    // Only a volume that is not static and not already above the most may be replaced; otherwise
    // the present one is shown again.
    if (!KRGetStaticVol() && info.CurrentVolume <= KRGetMaxVol()) {
      info.CurrentVolume = level;
      if (IsPlaySongImage()) {
        SongImageAudioSetVoluem(Scaled(level), 1);
      } else {
        KM_MpegDecoderSetVolume(0, Scaled(level));
      }
      PovVideoShowVol();
    } else {
      PovVideoShowVol();
      return 1;
    }
  }
  STBSendInfo(kVolumeNotice, 0);
  return info.CurrentVolume;
}

int MostVolume() { return gnSoundStepValue ? gnSoundMaxValue : KRGetMaxVol(); }

int KR_VideoGetVolume() {
  constexpr auto kMp3Place = PlayingVideo(4);
  if (gBoxType != kMainBox)  // what that one has said last, whatever plays there
    return KRGetBroadcastStatus() ? info.CurrentBroadcastVolume : info.CurrentVolume;
  // The order matters: a recording comes before the broadcast and the mp3 place, so what is
  // returned is the volume that the keys would move.
  if (RecordPlays()) return CurrentPiece().isFromPhone ? gnPhoneSongVolome : gRecordPlayVol;
  if (KRGetCurrentPingDao()) return info.CurrentBroadcastVolume;
  if (WhatPlays().place == kMp3Place) return info.Mp3Volume;
  return gnSoundStepValue && gnSoundStaticValue ? info.StaticShowVolume : info.CurrentVolume;
}

// ---- Fading in

static SharedInt gnDanRuFlag{0};

int KR_GetDanRuFlag() { return gnDanRuFlag; }

void KR_SetDanRuFlag(int flag) {
  gnDanRuFlag = flag;
  DebugLog(kLog, __LINE__, "set danru flag nFlag = %d", flag);
}

int KR_VideoSetDanRuVolume(int level) {
  if (!info.IsVideoOpen || info.Mute || info.VideoStatus == kPaused || RecordPlays()) return 1;
  // With a fixed volume each step of a fade sets that same level, so there is no fade to hear; a
  // broadcast still follows `level`.
  const bool isFixed = gnUserSetNotChangeVol >= 0 && !KRGetCurrentPingDao();  // a hall's broadcast has keys
  KM_MpegDecoderSetVolume(0, isFixed ? GetRealVolume() : OutputLevel(level));
  return 1;
}

int KR_VideoSetDanRuVolume2(int level) {
  constexpr int kVoiceMessage = 2;
  if (RecordPlays()) return 1;
  DebugLog(kLog, __LINE__, "SecondVolume: %d", level);
  // `level` is used as it comes, without the song's scale. It goes to the audio player during a
  // voice message and to the second decoder otherwise.
  if (gnPhoneMsgPlayStatus == kVoiceMessage) {
    KM_MpegDecoderPlayAudioSetVolume(level);
  } else {
    KM_MpegDecoderSetVolume(1, level);
  }
  return 1;
}

}  // namespace ktv
