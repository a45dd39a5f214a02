// Keys: of the keypad, of the keyboard and the card reader behind it, of the remote, and of wireless
// microphones.
#pragma once

#include <cstdint>
#include <string>

#include "device/box.h"

namespace ktv {

void HandleKeyDown(intptr_t key, intptr_t state);  // keypad, or a card reader in its place
void HandleKeyUp(intptr_t key, intptr_t source);   // keyboard; source 0x8000: remote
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

// Digits that a card reader types. Ten characters, or eight digits and Enter, within two seconds are a card.
class TypedCard {
 public:
  // Takes the next character at that second. Returns the finished number, or an empty text.
  const char* Type(char character, int64_t second);
  // Nothing has followed for a while: what was typed since the last card is none, and is forgotten.
  std::string TakeRest();

 private:
  char text_[20] = {};
  int count_ = 0;
  int64_t start_ = 0;
};

}  // namespace ktv
