/*
 * Turns the bytes of the room's button panel into codes, and the codes into key presses, light
 * scenes or staff calls. HandleSerialByte picks the reading: the venue's table if there is one,
 * else frames if gnJovimarNo2Speed is above 0, else the byte itself is the code. RunCode then acts
 * on it by its range. What must go out to the device later waits in lateCodes, which a worker job
 * empties while the message thread goes on.
 */
#include "app/room/serial_panel.h"

#include <algorithm>
#include <cstdio>
#include <deque>
#include <iterator>
#include <mutex>
#include <string_view>
#include <utility>

#include "app/keys.h"
#include "device/clock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/staff_call.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/preview.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ui/bars/playback_bar.h"
#include "ui/window/refresh.h"

namespace ktv {

namespace {

// ---- What the panel sends

enum PanelCode : int {
  kVoiceCode = 12,
  kSoundCode = 13,
  kFirstScene = 32,
  kCancelCall = 40,
  kEquipmentOn = 1101,
  kOpenEquipment = 1104,
};
constexpr int kScenes = 8;

bool IsMuted() { return GetMuteStatus() != 0; }
bool IsAccompanied() { return AudioChannelStatus() == 1; }

// A framed panel has a key for each way where the box has one switch.
struct Frame {
  std::string_view bytes;
  int code;
  // Asked when the frame is complete. "#!P*" gives 12 only while IsAccompanied holds and "#!Q*"
  // only while it does not, so pressing the same key twice does not switch back.
  bool (*counts)() = nullptr;  // null: always
};
constexpr Frame kFrames[] = {
    {"#!w*", 1},
    {"#!R*", 2},
    {"#!\xC3*", 3},
    {"#!S*", 11},
    {"#!P*", kVoiceCode, IsAccompanied},
    {"#!Q*", kVoiceCode, [] { return !IsAccompanied(); }},
    {"#!\xE0*", kSoundCode, [] { return !IsMuted(); }},
    {"#!\xE1*", kSoundCode, IsMuted},
    {"#!\xE9*", 15},
    {"#!\xE7*", 16},
    {"#!\xEA*", 17},
    {"#!x*", kCancelCall},
    {"#RN*", kOpenEquipment},
};

// The common key of each of the panel's codes from 1 on.
constexpr int kKeys[] = {kWaiter,
                         kNextKey,
                         kPauseKey,
                         kVolumeUp,
                         kVolumeDown,
                         kMicrophoneLouder,
                         kMicrophoneSofter,
                         kPitchUp,
                         kPitchZero,
                         kPitchDown,
                         kAgainKey,
                         kVoiceKey,
                         kSoundKey,
                         kFirstEffect + 1,
                         kFirstEffect,
                         kFirstEffect + 2,
                         kLastEffect,
                         kWelcome,
                         kLove,
                         kLaugh};

// ---- What the box sends after a while, when the device has done with the key

class LateCodes {
 public:
  // A job is started only by the code that finds the queue empty. If it can't start, the queue is
  // cleared: a code left in it would keep later calls from ever starting one. With 64 waiting, a
  // further code is dropped.
  void Send(int code, int milliseconds) {
    std::lock_guard held(lock_);
    if (codes_.size() == kMostWaiting) return;
    codes_.push_back({code, MonotonicMs() + milliseconds});
    if (codes_.size() == 1 && !StartJob("panel's codes", [this](Worker& self) { Run(self); })) codes_.clear();
  }

 private:
  static constexpr size_t kMostWaiting = 64;
  struct Code {
    int code;
    int64_t due;
  };

  // The lock is open during the wait and the sending, so Send never blocks for long; hence the
  // copy of the front. Codes go out in the order of their arrival: one due at 300 ms behind one
  // due at 1000 ms follows it with a wait of 0. If Wait returns false, the code is dropped unsent.
  void Run(Worker& self) {
    std::unique_lock held(lock_);
    for (; !codes_.empty(); codes_.pop_front()) {
      const Code next = codes_.front();
      held.unlock();
      if (self.Wait(int(std::max<int64_t>(next.due - MonotonicMs(), 0)))) set_leds(next.code);
      held.lock();
    }
  }

  std::mutex lock_;
  std::deque<Code> codes_;  // the first one stays until it is sent: while there is one, a job runs
} lateCodes;

void OpenEquipment() {
  constexpr int kSecond = 1000;
  static int64_t nextTime = 0;
  if (MonotonicMs() < nextTime) return;
  KRDebugFunction("app/serial_panel", __LINE__, "external equpument Open");
  lateCodes.Send(kEquipmentOn, kSecond);
  // A press at 0 ms is sent at 1000 ms, and presses before 2000 ms are ignored.
  nextTime = MonotonicMs() + 2 * kSecond;  // a second after it has been sent
}

// ---- Lights

void ChooseScene(int scene) {
  // Scenes are stored from 1, because 0 stands for the automatic light.
  giLightEffectFlags = scene + 1;
  isAutoLightSelected = 0;
  Announce(kLightsChanged);
}

void ChooseAutomaticLight() {
  if (!gnAutoLight) return;
  isAutoLightSelected = 1;
  giLightEffectFlags = 0;
  Announce(kLightsChanged);
  // A song that is already playing gets its light at once.
  if (const uint32_t song = GetPalyingSongMediaID()) SetLightByMediaId(song);
}

// ---- Keys

void Tune(int key) {
  // On other boxes the key is dropped, and nothing is announced.
  if (gBoxType != kMainBox) return;
  if (key == kPitchUp) {
    KR_InCreaseYinDiao(0);
  } else if (key == kPitchDown) {
    KR_DeCreaseYinDiao(0);
  } else if (key == kPitchZero) {
    KR_DefaultYinDiao();
  } else if (key >= kFirstEffect) {
    // The call counts effects from 1 and the flag from 0: kFirstEffect + 2 gives 3 and 2.
    PovShowYinXiao(key - kFirstEffect + 1);
    giTuneYinXiaoFlags = key - kFirstEffect;
  } else {
    // The microphone keys end here, so their numbers must stay below kFirstEffect.
    RunKey(key);
  }
  Announce(kTuneChanged);
}

bool PhoneVideoPlays() {
  const VideoPtr video = gKtvNetVideo.video.Get();
  return video && video->mVideoIndex == kMainDecoder;
}

void PressOnBar(int key) {
  // Stands before the test for a phone's video, so the recording ends even when that video
  // swallows the key.
  if (key == kNextKey) EndRecordingByKey(true);
  if (key != kSoundKey && PhoneVideoPlays()) return;
  if (gnJovimarNo2Speed > 0) gnPlayCmdFromSerial = 1;
  RunKey(key);
  gnPlayCmdFromSerial = 0;  // a key that had no echo to hold back must not cost a later tap its own
}

void CallWaiter() {
  constexpr int kCalled = 18;
  // If this is false, neither the client boxes nor the screen are told of a call.
  if (!CallWaiterByKey()) return;
  STBSendInfo(kCalled, 0);
  ShowStaffIsComing();
}

void RunPanelKey(int key) {
  switch (key) {
    case kMicrophoneLouder:
    case kMicrophoneSofter:
    case kPitchUp:
    case kPitchDown:
    case kPitchZero:
    case kFirstEffect ... kLastEffect:
      return Tune(key);
    case kWaiter:
      return CallWaiter();
    case kSoundKey:
    case kVoiceKey:
    case kNextKey:
    case kAgainKey:
      return PressOnBar(key);
    default:
      RunKey(key);
  }
}

// False: the code is for the box alone.
bool RunCode(int code) {
  // Code 12 takes kKeys[11], the voice key. The order of the tests decides where ranges meet: a
  // venue's light code equal to 40 or to gnAutoSerial chooses a scene. An unknown code does
  // nothing here but still returns true, so it can be passed on.
  if (code >= 1 && code <= int(std::size(kKeys))) {
    RunPanelKey(kKeys[code - 1]);
  } else if (const int scene = isLightCode(code); scene >= 0) {
    ChooseScene(scene);
  } else if (code == gnAutoSerial) {
    ChooseAutomaticLight();
    return false;
  } else if (code == kCancelCall) {
    CancelCallByKey();
  }
  return true;
}

}  // namespace

int UplinkReader::ParseSerialKey(uint8_t byte, int64_t millisecond) {
  constexpr size_t kMostDigits = 126;
  // The time runs from the byte that opened the window, not from the previous one.
  if (millisecond - start_ > gnByteTimeOut) {
    digits_.clear();
    start_ = millisecond;
  }
  char pair[3];
  snprintf(pair, sizeof pair, "%02X", byte);
  // Two digits are one byte, so at 126 digits the oldest byte makes room.
  if (digits_.size() >= kMostDigits) digits_.erase(0, 2);
  digits_ += pair;
  for (const SerialUpNode* key = gpSerUpHead; key; key = key->next) {
    // All digits gathered so far must equal the value, in capitals and without gaps: bytes 0x0A
    // and 0xFF match "0AFF". With duplicates the first node wins.
    if (key->value != digits_) continue;
    digits_.clear();
    return key->keyCode;
  }
  return 0;
}

int FrameReader::GetRecvSeriaCmd(uint8_t byte) {
  constexpr size_t kLongest = 255;
  if (frame_.size() == kLongest) frame_.clear();
  // Noise between frames is skipped: of "x#!R*" the x is dropped, and the '*' completes a frame
  // that gives 2.
  if (frame_.empty() && byte != '#' && byte != '!') return 0;
  frame_ += char(byte);
  if (byte != '*') return 0;
  // The exchange empties the buffer whether or not the frame is known, so the next one starts
  // afresh.
  const Frame* known = std::ranges::find(kFrames, std::exchange(frame_, {}), &Frame::bytes);
  return known != std::end(kFrames) && (!known->counts || known->counts()) ? known->code : 0;
}

int isLightCode(int code) {
  // The fixed codes come first: 32 to 39 are scenes 0 to 7, so 35 gives 3. The venue's own codes
  // are read up to the first zero; entries behind it do not count.
  if (code >= kFirstScene && code < kFirstScene + kScenes) return code - kFirstScene;
  for (int scene = 0; scene < kScenes && gnUserLightCode[scene]; ++scene) {
    if (gnUserLightCode[scene] == code) return scene;
  }
  return -1;
}

void HandleSerialByte(intptr_t sent, intptr_t) {
  constexpr int kForwardMs = 300;
  // Each call brings one byte, so the readers must outlive it to put a key together.
  static UplinkReader uplink;
  static FrameReader frames;
  const auto byte = uint8_t(sent);
  const bool isFramed = !gpSerUpHead && gnJovimarNo2Speed > 0;
  const int code = gpSerUpHead ? uplink.ParseSerialKey(byte, MonotonicMs())
                   : isFramed  ? frames.GetRecvSeriaCmd(byte)
                               : byte;
  if (code == 0) return;
  if (isFramed && code == kOpenEquipment) return OpenEquipment();
  // RunCode stands first so that the code takes effect here whether or not it is also forwarded.
  if (RunCode(code) && gpSerUpHead && gnIsOtherDevice) lateCodes.Send(code, kForwardMs);
}

}  // namespace ktv
