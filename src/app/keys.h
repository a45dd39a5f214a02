// Keys: of the keypad, of the keyboard and the card reader behind it, of the remote, and of wireless
// microphones.
#pragma once

#include <cstdint>
#include <string>

#include "device/box.h"

namespace ktv {

void HandleKeyDown(intptr_t key, intptr_t when);  // keypad, or a card reader in its place: the tick
void HandleKeyUp(intptr_t key, intptr_t source);  // keyboard; source 0x8000: remote
void HandleMicrophoneKey(intptr_t key, intptr_t data);

enum KeyCode : int {
  kVolumeUp = 8,
  kEnterKey = 13,
  kWelcome = 19,
  kVolumeDown = 32,
  kPitchUp = 37,
  kMicrophoneLouder = 38,
  kPitchDown = 39,
  kMicrophoneSofter = 40,
  kPitchZero = 46,
  kLove = 106,
  kLaugh = 107,
  kFirstEffect = 108,
  kLastEffect = 111,
  kWaiter = 112,
  kSoundKey = 186,
  kPauseKey = 187,
  kVoiceKey = 189,
  kNextKey = 220,
  kAgainKey = 222,
};

// What any of them means, after its own number has become the common one. The serial panel uses it too.
// songOnly: volume keys mean the song, also while a hall broadcast plays.
void RunKey(int keyCode, bool songOnly = false);
void EndRecordingByKey(bool playbackToo);
bool CallWaiterByKey();  // true: staff will come
void CancelCallByKey();
bool CallAnyStaff();  // the call itself, of no special kind; the information bar tells how it went

extern SharedInt gnMikeVoiceStatue;  // 1: a wireless microphone is switched on

// Digits and Enter, which a card reader may have typed, or a person who presses keys that carry them too. Ten
// characters, or eight digits and Enter, within two seconds are a card.
class TypedCard {
 public:
  // What it is known to be by now.
  struct Found {
    std::string card, keys;
  };
  Found Type(char character, uint32_t tick);  // when it was typed, however late that is handled
  std::string TakeRest();                     // nothing has followed for a while: keys

 private:
  bool IsOfFinger() const;

  std::string text_;
  uint32_t first_ = 0, last_ = 0;
  uint32_t shortestGap_ = 0;  // between two of them
};

}  // namespace ktv
