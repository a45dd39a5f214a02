/*
 * Plays the short sound that goes with a guest's cheer through the PCM player. The PovShow calls
 * set GradeInfo.state and wake the animation; PovPlayShowWav runs PlayShowWav on the gSound
 * worker, which asks for the player, fetches the sound, feeds it and gives the player back. Each
 * round ends with the state idle again and a call of EndSound.
 */
#include "ktv/player/effect_sounds.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/event.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/engine/recorder.h"
#include "ktv/net/query.h"
#include "ktv/player/fetched_sound.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/playback.h"
#include "ktv/score_state.h"
#include "platform/board.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/effectsound";
constexpr size_t kWavHead = 44;
constexpr int kTail = 3000;  // the player still has so much, whoever waits

enum GradeStates { kWelcome = 4, kLaugh = 5, kLove = 6, kSensor = 7, kIdle = 10 };

Worker gSound;
std::vector<uint8_t> pSensorEffectData;  // fetched once; only the sound's thread uses it

void WakeCheer(int state, const char* log) {
  // A sensor effect may be replaced by another cheer; the others run to their end and newer calls
  // are dropped. The state is set before the event, so that whoever wakes finds it.
  if (GradeInfo.state != kIdle && GradeInfo.state != kSensor) return;
  GradeInfo.state = state;
  SetEvent(GradeInfo.event);
  KRDebugFunction(kLog, __LINE__, log);
}

using Question = std::function<bool()>;

std::vector<uint8_t> Fetch(const char* name, const Question& goesOn) {
  // Runs on the fetching job and may outlast this call, so name must point to text that stays, as
  // the literals passed here do.
  const auto ask = [name] {
    auto answer = Query<uint8_t>(
        Ask::kVenue, CommandText("GetMixAudioVoice Room_IP:%s VoiceName:%s.wav\r\n\r\n", m_szMyIP, name));
    std::span<const uint8_t> bytes = answer.records();
    if (bytes.size() > kWavHead) bytes = bytes.subspan(kWavHead);
    return ReaderOf({bytes.begin(), bytes.end()});
  };
  return FetchWholeSound(ask, goesOn);
}

std::vector<uint8_t> SoundOf(int sound, const Question& goesOn) {
  constexpr const char* kNames[][2] = {{"hc0", "hc1"}, {"love0", "love1"}, {"qh0", "qh1"}};
  // The names stand in the order of EffectSound, and the tick picks one of two: welcome at tick
  // 1001 is hc1.
  if (sound >= kWelcomeSound && sound <= kLaughSound)
    return Fetch(kNames[sound][GetMyTickCount() % 2], goesOn);
  // A failed fetch leaves the bytes empty, so the next sensor effect tries again.
  if (sound == kSensorSound && pSensorEffectData.empty()) pSensorEffectData = Fetch("SensorEffect0", goesOn);
  return sound == kSensorSound ? pSensorEffectData : std::vector<uint8_t>();
}

void Play(int sound, const Question& goesOn) {
  const std::vector<uint8_t> bytes = SoundOf(sound, goesOn);
  if (bytes.empty()) return;
  const int volume = info.CurrentVolume;
  KM_MpegDecoderPlayAudioSetParams(22050, 16, 1, 0);
  // A third of the room's volume: 30 gives 10. At 2 or less the division would give 0, so the
  // value is kept.
  KM_MpegDecoderPlayAudioSetVolume(volume > 2 ? volume / 3 : volume);
  KM_MpegDecoderPlayAudioStart();
  FeedPcmPlayer(bytes, goesOn);
  if (sound != kSensorSound) SleepMs(kTail);
  KM_MpegDecoderPlayAudioStop();
}

void PlayShowWav(int sound, Worker& self) {
  if (AskForPcmPlayer(PcmSound::kCheer)) {
    Play(sound, [&self] { return !self.Stopping(); });
    LeavePcmPlayer(PcmSound::kCheer);
  }
  KRDebugFunction(kLog, __LINE__, "show qifen end");
  // Done even when the player was refused, or WakeCheer would go on dropping cheers.
  GradeInfo.state = kIdle;
  EndSound(Recorder::kEffectSound);  // last: it lets the next cheer begin
}

}  // namespace

void PovShowWelcome() { WakeCheer(kWelcome, "SetEvent SHOWWELCOME"); }
void PovShowLaugh() { WakeCheer(kLaugh, "SetEvent SHOWLAUGH"); }
void PovShowLove() { WakeCheer(kLove, "SetEvent SHOWLOVE"); }
void PovShowSensorEffect() { WakeCheer(kSensor, "SetEvent SHOWSENSOREFFECT"); }

void PovPlayShowWav(int sound) {
  gSound.Start("effect sound", [sound](Worker& self) { PlayShowWav(sound, self); });
}

void StopEffectSound() { gSound.Stop(); }

}  // namespace ktv
