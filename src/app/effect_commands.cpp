#include "app/effect_commands.h"

#include <cstdio>
#include <iterator>
#include <optional>
#include <string>

#include "app/song_commands.h"
#include "device/box.h"
#include "device/clock.h"
#include "device/log.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/net/media_paths.h"
#include "ktv/play_state.h"
#include "ktv/player/effect_sounds.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/playback.h"
#include "ktv/room/notices.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "osd/lyrics.h"
#include "ui/bars/playback_bar.h"
#include "ui/bars/right_top_panel.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/refresh.h"

namespace ktv {

namespace {

constexpr char kLog[] = "app/effect_commands";

// ---- Scene sounds and cheers

// Scene sounds come from the venue's server, each in two recordings. Empty: there is no such scene.
std::string SceneSound(int type) {
  constexpr const char* kNames[] = {"mj", "ml", "cs", "cz"};
  constexpr int kFirst = 3;
  if (type < kFirst || type >= kFirst + 4) return {};
  return ServerAddress(kVideoFolder,
                       std::string(kNames[type - kFirst]) + std::to_string(GetMyTickCount() % 2) + ".wav");
}

// Since the guest's tap a song or a recording may have begun, which keeps the player.
bool TakePlayerForScene() {
  if (!BeginSound(Recorder::kSceneSound)) return false;
  if (TakePcmPlayer(PcmSound::kScene)) return true;
  EndSound(Recorder::kSceneSound);
  return false;
}

void StartSceneSound(int type) {
  const std::string sound = SceneSound(type);
  if (sound.empty()) return;
  const bool isSoundSong = PcmSound(KRGetCurrentAudioPlayType()) == PcmSound::kSong;
  if (isSoundSong || KRGetBroadcastStatus()) {
    KRDebugFunction(kLog, __LINE__,
                    isSoundSong ? "TopmenuScenePlay 当前正在播放WAVMP3,不可以播放情景音效!!"
                                : "TopmenuScenePlay 正在大厅转播,不可以播放情景音效!!");
    return;
  }
  Tell(gSongEvents.stopSceneSound);
  if (!IsRecorderFree()) return;
  HoldSongForScene();
  if (TakePlayerForScene())
    Tell(gSongEvents.startPlayback, sound.c_str());
  else
    LetHeldSongGoOn();
}

}  // namespace

void StartCheer(void (*show)()) {
  if (!gRecordDevInited || KRGetCurrentAudioPlayType() != 0) return;
  if (BeginSound(Recorder::kEffectSound)) show();
}

void PlaySceneSound(intptr_t text, intptr_t) {
  constexpr int kRest = 2;  // seconds between two
  constexpr void (*kCheers[])() = {PovShowWelcome, PovShowLaugh, PovShowLove};
  static std::optional<int64_t> last;
  const int64_t now = MonotonicMs() / 1000;
  int type = 0;
  if (last && now - *last <= kRest) return;
  last = now;
  if (gBoxType != kMainBox || EndsOpeningVideos() || !ReadField(CommandFields(text), "HunYinType:", type))
    return;
  if (type >= int(std::size(kCheers)))
    StartSceneSound(type);
  else if (type >= 0)
    StartCheer(kCheers[type]);
  RestartPlaybackBar();
}

void EndSceneSound(intptr_t byItself, intptr_t) {
  gPlaybackBarChanges = 0;
  if (byItself && RecorderState() == Recorder::kIdle) LetHeldSongGoOn();
  RestartPlaybackBar();
}

// ---- Lights and sound effects

namespace {

constexpr int kFirstLight = 32, kLights = 8;

void ChooseLight(int light) {
  if (gnIsUserLightEx && !gpLightEx.empty()) {
    if (light < static_cast<int>(gpLightEx.size()))
      SetLightsStat(static_cast<uint32_t>(gpLightEx[light].mask));
    isAutoLightSelected = 0;
  } else {
    ComComm_bak = kFirstLight + light;
    set_leds(kFirstLight + light);
    if (light != kLights - 1) isAutoLightSelected = 0;
  }
  giLightEffectFlags = light + 1;
  Announce(kLightsChanged);
}

void ChooseSoundEffect(int effect) {  // from 0
  constexpr int kCodes[] = {15, 14, 16, 17};
  PovShowYinXiao(effect + 1);
  giTuneYinXiaoFlags = effect;
  Announce(kTuneChanged);
  set_leds(kCodes[effect]);
}

}  // namespace

void ChangeLightOrSound(intptr_t text, intptr_t) {
  constexpr int kFirstSound = 9, kSounds = 4, kPanelLine = 62;
  constexpr int kPanelCodes[] = {0xFB19B0, 0xFB19B1};
  int type = -1;
  if (gBoxType != kMainBox || EndsOpeningVideos() || !ReadField(CommandFields(text), "XiaoGuoType:", type))
    return;
  if (type >= 0 && type < kLights) ChooseLight(type);
  if (type >= kFirstSound && type < kFirstSound + kSounds) ChooseSoundEffect(type - kFirstSound);
  if (type == kPanelLine || type == kPanelLine + 1) set_leds(kPanelCodes[type - kPanelLine]);
}

// ---- Transliterated lyrics

namespace {

constexpr int kTransLyricNotice = 56;
enum LyricRequest { kSwitchOn = 0x10000000, kSwitchOff = 0x20000000 };
enum LyricReply { kDone = 1, kDoneSilently = 2, kRefused = 3 };  // added to the request

void AnswerLyricRequest(int request) {
  const bool on = request == kSwitchOn;
  int reply = kDone;
  if ((gnUseChangeLyricFlg == 1) != on) {
    CloseSecondaryTopMenu();
    if (PaymentIsOpen()) {
      reply = kRefused;
    } else {
      gnUseChangeLyricFlg = on;
      RefreshTopPanel();
    }
  }
  STBSendInfo(kTransLyricNotice, request + reply);
}

void FollowLyricReply(int request, int reply) {
  const bool on = request == kSwitchOn;
  if (reply != kDone && reply != kDoneSilently) return;
  gnUseChangeLyricFlg = on;
  if (reply == kDone) {
    CloseTopMenu();
    MessageBoxWndProcHint(on ? "已为您开启音译版歌词字幕~" : "已为您关闭音译版歌词字幕~", kSuccess);
  }
  RefreshTopPanel();
}

}  // namespace

void SwitchTransliteration(intptr_t text, intptr_t) {
  int value = 0;
  if (!ReadField(reinterpret_cast<const char*>(text), "TransLyric:", value)) return;
  const int request = value & 0x30000000;
  if (request != kSwitchOn && request != kSwitchOff) return;
  gBoxType == kMainBox ? AnswerLyricRequest(request) : FollowLyricReply(request, value - request);
}

}  // namespace ktv
