/*
 * Key numbers from the keypad, keyboard, remote and wireless microphones are brought to one common
 * set of codes, mostly through the tables below, and RunKey then acts on the code. While a card
 * reader is in use, digits and Enter are held back in a TypedCard until it is clear whether they
 * are a card's number or keys pressed by a person. A card's number goes out as the message
 * WM_CARDID; the keypad's other digits are run as keys, late but in order. The keypad's collector
 * and lastTyped are shared by HandleKeyDown and the call that runs once no digit has followed for
 * a while.
 */
#include "app/keys.h"

#include <linux/input-event-codes.h>

#include <algorithm>
#include <cstring>
#include <iterator>
#include <memory>
#include <set>
#include <span>
#include <string_view>
#include <utility>

#include "app/effect_commands.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/staff_call.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/message_codes.h"
#include "ktv/net/query.h"
#include "ktv/player/effect_sounds.h"
#include "ktv/player/playback.h"
#include "osd/info_bar.h"
#include "osd/status.h"
#include "ui/bars/playback_bar.h"
#include "ui/window/errand.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/refresh.h"
#include "ui/window/small_window.h"
#include "ui/window/window.h"
#include "widget/messages.h"

namespace ktv {

SharedInt gnMikeVoiceStatue{0};

namespace {

constexpr char kSource[] = "app/keys";

// ---- From each source's numbers to the common ones

struct KeyRow {
  // Both numbers must fit in a byte. A badge of 0 means that no picture is shown.
  uint8_t key, code;
  uint8_t badge = 0;  // picture of a microphone on the TV
};

// The digits of an event device are keys 2 to 11, so some of these rows are digits too: key 4 is
// the digit 3 and turns the volume up. That is why typed digits may have to be run as keys later.
constexpr KeyRow kKeypad[] = {
    {1, 112}, {3, 187},  {4, 8},    {5, 32},   {8, 37},      {9, 46},      {10, 39},    {12, 189, 4},
    {18, 19}, {19, 106}, {20, 107}, {39, 186}, {40, 222, 5}, {43, 220, 1}, {103, 8, 2}, {108, 32, 3},
};
constexpr KeyRow kMicrophone[] = {
    {1, 112},  {3, 187},  {4, 8},    {5, 32},     {8, 37},      {9, 46},      {10, 39},     {18, 19},
    {19, 106}, {20, 107}, {39, 186}, {68, 32, 3}, {76, 222, 5}, {78, 220, 1}, {82, 189, 4}, {85, 8, 2},
};
constexpr KeyRow kKeyboard[] = {
    // scan code set 2
    {1, 120},  {3, 116},   {4, 114},  {5, 112},  {6, 113},   {7, 123},   {9, 121},   {10, 9},    {11, 117},
    {12, 115}, {14, 192},  {17, 19},  {18, 44},  {21, 113},  {22, 49},   {26, 122},  {27, 115},  {28, 97},
    {29, 119}, {30, 50},   {33, 99},  {34, 120}, {35, 100},  {36, 101},  {37, 52},   {38, 51},   {41, 32},
    {42, 118}, {43, 102},  {44, 116}, {45, 114}, {46, 53},   {49, 110},  {50, 98},   {51, 104},  {52, 103},
    {53, 121}, {54, 54},   {58, 109}, {59, 106}, {60, 117},  {61, 55},   {62, 56},   {65, 188},  {66, 107},
    {67, 105}, {68, 111},  {69, 48},  {70, 57},  {74, 111},  {75, 108},  {76, 186},  {77, 112},  {78, 189},
    {82, 222}, {85, 187},  {90, 13},  {93, 220}, {102, 8},   {105, 35},  {107, 37},  {112, 45},  {113, 252},
    {114, 40}, {116, 39},  {117, 38}, {118, 27}, {119, 144}, {120, 122}, {121, 107}, {122, 145}, {124, 106},
    {126, 32}, {131, 118},
};

// Compares the whole number, so 257 does not pass for key 1. The result points into the constant
// table and is null for a key without a row.
const KeyRow* Find(std::span<const KeyRow> rows, intptr_t key) {
  auto at = std::find_if(rows.begin(), rows.end(), [key](const KeyRow& row) { return row.key == key; });
  return at == rows.end() ? nullptr : &*at;
}

// An unknown key gives 0, which RunKey ignores. The badge appears before the key is run, whatever
// that key then does.
int CodeWithBadge(std::span<const KeyRow> rows, intptr_t key) {
  const KeyRow* row = Find(rows, key);
  if (row && row->badge) ShowMicrophoneBadge(row->badge);
  return row ? row->code : 0;
}

// ---- What a key does

void ChangeVolume(bool louder, bool ofSong) {
  if (gBoxType != kMainBox) return;
  // The keys act on a hall broadcast while one plays, unless the caller asked for the song's own
  // volume.
  if (!ofSong && KRGetBroadcastStatus())
    louder ? KR_BroadcastIncreaseVolume() : KR_BroadcastDecreaseVolume();
  else
    louder ? KR_VideoIncreaseVolume(0) : KR_VideoDecreaseVolume(0);
  Announce(kTuneChanged | kBroadcastChanged);
  RestartPlaybackBar();
}

// Two levels travel in one number, the first in the low byte and the second in the next: 0x3264
// reports 100 and 50.
void ReportBatteries(intptr_t levels) {
  const int count =
      QueryStatus(Ask::kBusiness,
                  CommandText("GiveMikeElectricity RoomIp:%s OneElectricity:%d TwoElectricity:%d\r\n\r\n",
                              m_szMyIP, int(levels & 0xff), int(levels >> 8 & 0xff)))
          .value;
  KRDebugFunction(kSource, __LINE__,
                  count >= 1 ? "GiveMikeElectricity success!" : "GiveMikeElectricity fail!");
}

}  // namespace

void EndRecordingByKey(bool playbackToo) {
  if (gBoxType != kMainBox) return;  // that box ends it, and tells
  // The key for the next song also ends a playback; the key for singing again ends nothing but a
  // running recording.
  if (!IsRecording() && !(playbackToo && IsPlayingBack())) return;
  EndPiece(PieceEnd::kByGuest);
}

bool CallAnyStaff() {
  constexpr int kTaken = 90, kFailed = 89;
  const bool isTaken =
      Act(CommandText("Call MachineIpAddress:%s RoomIpAddress:%s CallTypeID:0 ", m_szMyIP, m_szMyIP)).done();
  KRDebugFunction(kSource, __LINE__, isTaken ? "call waite ok" : "call waite error");
  ShowInfoText(isTaken ? kTaken : kFailed);
  return isTaken;
}

bool CallWaiterByKey() {
  if (gBoxType != kMainBox) KRKtvCallWaiter();
  // The result is false here even if KRKtvCallWaiter has run above, since no call was made by this
  // function itself.
  if (gnNotUseSoftCallWaiter) return false;
  SwitchVideo();
  if (!CallAnyStaff()) return false;
  // The service light changes only after the call was accepted, so it does not promise staff who
  // were not told.
  set_leds(gnServiceLightControl[2]);
  return true;
}

void CancelCallByKey() {
  const bool isCancelled = CancelStaffCall();
  // The open menu is closed before the result is shown; in the other order the close could hit the
  // new message.
  if (!StaysOpen(gpCurTopMenu, kMessage)) CloseTopMenu();
  isCancelled ? KRSecondaryMessageBox("取消呼叫成功", kSuccess) : KRSecondaryMessageBox("通讯失败", kFailure);
}

// Codes without a case, among them 0, do nothing. songOnly matters to the two volume keys alone.
void RunKey(int code, bool songOnly) {
  switch (code) {
    case kVolumeUp:
    case kVolumeDown:
      return ChangeVolume(code == kVolumeUp, songOnly);
    case kMicrophoneLouder:
      if (gBoxType == kMainBox) KR_InCreaseMicVolume(0);
      return;
    case kMicrophoneSofter:
      if (gBoxType == kMainBox) KR_DeCreaseMicVolume(0);
      return;
    case kWelcome:
      return StartCheer(PovShowWelcome);
    case kLove:
      return StartCheer(PovShowLove);
    case kLaugh:
      return StartCheer(PovShowLaugh);
    case kWaiter:
      return void(CallWaiterByKey());
    case kNextKey:
    case kAgainKey:
      // The recording is ended first, then the same key falls through to the panel, which does the
      // rest.
      EndRecordingByKey(code == kNextKey);
      [[fallthrough]];
    case kSoundKey:
    case kPauseKey:
    case kVoiceKey:
      gBottomPanel.Press(code);
  }
}

void HandleMicrophoneKey(intptr_t key, intptr_t data) {
  // These are the microphone's own numbers, not common codes: 40 cancels a call here, while as a
  // code it lowers the microphones.
  constexpr int kVoiceOn = 83, kVoiceOff = 84, kBatteries = 80, kLoveButton = 67, kCancelButton = 40;
  switch (key) {
    case kVoiceOn:
    case kVoiceOff:
      gnMikeVoiceStatue = key == kVoiceOn;
      return;
    case kBatteries:
      return ReportBatteries(data);
    case kLoveButton:
      return RunKey(kLove);
    case kCancelButton:
      return CancelCallByKey();
  }
  RunKey(CodeWithBadge(kMicrophone, key));
}

// ---- Card reader, which types its card's number, keypad, keyboard and remote

// Of an event device's key, which has no release here.
static constexpr std::string_view kDigits = "1234567890";
static int CharacterOf(intptr_t key) {
  // KEY_1 to KEY_0 are consecutive with 0 at the end, hence the order of kDigits: KEY_0 is nine
  // after KEY_1 and gives '0'.
  if (key >= KEY_1 && key <= KEY_0) return kDigits[size_t(key - KEY_1)];
  return key == KEY_ENTER ? kEnterKey : 0;
}
// The way back from CharacterOf. Whatever is no digit is taken for Enter.
static int KeyOf(char character) {
  const size_t digit = kDigits.find(character);
  return digit == kDigits.npos ? KEY_ENTER : int(KEY_1 + digit);
}

// Louder, louder, softer: one or two keys that do something, as fast as a finger can. A slow reader is as
// fast, but who has such a number?
bool TypedCard::IsOfFinger() const {
  constexpr uint32_t kFastestFingerMs = 50;
  if (shortestGap_ < kFastestFingerMs) return false;
  const std::set<char> kinds(text_.begin(), text_.end());
  // Each kind must have a row in the keypad's table. Enter has none, so a text that contains it is
  // not taken for a finger's. "3334333433" typed at 120 ms a key has two kinds, both volume keys,
  // and is returned as keys.
  return kinds.size() <= 2 && std::ranges::all_of(kinds, [](char c) { return Find(kKeypad, KeyOf(c)); });
}

// Collects one character and tells what has become certain by it. Both strings stay empty while
// the text could still become a card.
TypedCard::Found TypedCard::Type(char character, uint32_t tick) {
  constexpr uint32_t kPatienceMs = 2000;
  constexpr size_t kWithEnter = 9, kMost = 10;
  Found found;
  // The two seconds count from the first character, not from the latest. The unsigned difference
  // stays right when the tick counter wraps.
  if (tick - first_ > kPatienceMs) found.keys = TakeRest();
  // The gap starts at its upper limit, so the first real gap can only lower it.
  if (text_.empty())
    first_ = tick, shortestGap_ = kPatienceMs;
  else
    shortestGap_ = std::min(shortestGap_, tick - last_);
  last_ = tick;
  text_ += character;
  if (character != kEnterKey && text_.size() < kMost) return found;
  if (text_.size() < kWithEnter || IsOfFinger()) {
    // Appended, because overdue characters taken above are older and must run first.
    found.keys += TakeRest();
    return found;
  }
  found.card = TakeRest();
  // Nine characters can get here only with Enter as the last one, which is no part of the number.
  // Ten are passed on whole.
  if (found.card.size() == kWithEnter) found.card.pop_back();
  return found;
}

// The exchange leaves the text empty, and with that the next character starts a new measurement of
// time.
std::string TypedCard::TakeRest() { return std::exchange(text_, {}); }

namespace {

TypedCard card;

// The code must be a character here: '0' to '9' or 13 for Enter. Unless gnUseCard is 1, digits are
// ordinary keys.
bool IsOfCard(int code) { return gnUseCard == 1 && ((code >= '0' && code <= '9') || code == kEnterKey); }

void RunTyped(std::string_view keys) {
  for (char character : keys) RunKey(CodeWithBadge(kKeypad, KeyOf(character)));
}

// The message carries a bare pointer and the string ends with its caller, so a copy goes along
// with the message.
void TellCard(const std::string& number) {
  if (!number.empty())
    KM_SendNotifyMessage(nullptr, WM_CARDID, reinterpret_cast<intptr_t>(strdup(number.c_str())), 0);
}

// Nine characters have eight gaps, and 2000 / 8 is 250.
constexpr int kReaderPauseMs = 250;  // the slowest reader types eight digits and Enter in two seconds
uint32_t lastTyped = 0;

// The card's next digit may wait already, and calls overtake keys: this one lines up behind them.
void RunTypedBehindKeys() {
  auto call = std::make_unique<MessageCall>(MessageCall{[last = lastTyped] {
                                                          // A digit that came after this call was ordered has
                                                          // changed lastTyped; then the text is left alone, as
                                                          // it may still become a card.
                                                          if (last == lastTyped) RunTyped(card.TakeRest());
                                                        },
                                                        0});
  // A result of 0 means that the message was taken and its receiver owns the call. Otherwise the
  // unique_ptr frees it.
  if (KM_PostMessage(nullptr, kMsgCall, reinterpret_cast<intptr_t>(call.get()), 0) == 0) call.release();
}

void AwaitRestOfCard() {
  static Errand pause;
  pause.Start(
      "typed digits", [] { return 0; }, [](int) { RunTypedBehindKeys(); }, kReaderPauseMs);
}

}  // namespace

void HandleKeyDown(intptr_t key, intptr_t when) {
  const int character = CharacterOf(key);
  // A repeating key comes from a held finger, so it is run at once and does not enter the card's
  // text.
  if (when == kKeyRepeats || !IsOfCard(character)) return RunKey(CodeWithBadge(kKeypad, key));
  const uint32_t tick = uint32_t(when);
  // The new tick is stored before the old one is compared. With digits at 1000 and 1300 the gap is
  // 300, so the first is run as a key before the second is collected.
  if (tick - std::exchange(lastTyped, tick) > kReaderPauseMs) RunTyped(card.TakeRest());
  const TypedCard::Found found = card.Type(char(character), tick);
  RunTyped(found.keys);
  TellCard(found.card);
  AwaitRestOfCard();
}

void HandleKeyUp(intptr_t key, intptr_t source) {
  constexpr intptr_t kRemote = 0x8000;
  static TypedCard ofKeyboard;  // whose digits mean nothing else
  if (key == 0) return;
  gnStaffTime = 0;
  int code = int(key);
  // The remote sends common codes already. A keyboard's scan code is translated, and one without a
  // row keeps its number.
  if (source != kRemote) {
    const KeyRow* row = Find(kKeyboard, key);
    if (row) code = row->code;
    // With a reader in use the keyboard's digits end here, whether they complete a card or not.
    if (IsOfCard(code)) return TellCard(ofKeyboard.Type(char(code), GetTickCount()).card);
  }
  // A recording that is being played back keeps its volume.
  const bool isVolume = code == kVolumeUp || code == kVolumeDown;
  if (!isVolume || !IsPlayingBack()) RunKey(code, true);
}

}  // namespace ktv
