// Guests tune the room: music, microphones and key with what they stand at, the sound effect in use, and
// sounds for the mood. Staff find the way to the room's devices here.
#include "ui/services/boards/tune_board.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

#include "device/command_line.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/message_codes.h"
#include "ktv/player/playback.h"
#include "ktv/room/notices.h"
#include "ui/services/boards/board.h"
#include "ui/services/drinks/drinks.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/refresh.h"
#include "ui/window/registry.h"
#include "widget/input.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr KRRect kPlace = {240, 190, 1040, 610};
constexpr int kShadow = 20;
constexpr int kEffects = 4, kScenes = 7;

// The effects and the scenes are numbered on from their first id, so kFirstEffect needs kEffects
// free ids after it and kFirstScene needs kScenes.
enum Key : uint32_t {
  kLouder = 0xF0001001,
  kSofter,
  kMicLouder,
  kMicSofter,
  kHigher,
  kLower,
  kOwnKey,
  kFirstEffect = 0xF0002001,
  kDevices = 0xF0003001,
  kFirstScene = 0xF0004001,
};

bool IsMainBox() { return gBoxType == kMainBox; }

// ---- Keys of the board, for skins that lack them

struct KeyRow {
  uint32_t id;
  KRRect place;
  const char* caption;
};
// Places are relative to the window. The space left between the two keys of a pair is where
// DrawValue puts the number and its bar.
constexpr KeyRow kKeys[] = {
    {kSofter, {150, 54, 222, 110}, "音乐-"},     {kLouder, {402, 54, 474, 110}, "音乐+"},
    {kMicSofter, {150, 122, 222, 178}, "话筒-"}, {kMicLouder, {402, 122, 474, 178}, "话筒+"},
    {kLower, {150, 190, 222, 246}, "降调"},      {kHigher, {322, 190, 394, 246}, "升调"},
    {kOwnKey, {402, 190, 474, 246}, "原调"},     {kDevices, {660, 34, 760, 74}, "设备"},
};

// Two to a row: n = 3 lands in the second column of the second row, at 638, 170.
constexpr KRRect EffectPlace(int n) {
  const int left = 508 + n % 2 * 130, top = 90 + n / 2 * 80;
  return {left, top, left + 122, top + 72};
}
// All seven stand in one row; the last runs from 664 to 760.
constexpr KRRect ScenePlace(int n) {
  const int left = 40 + n * 104;
  return {left, 308, left + 96, 380};
}
constexpr const char* kSceneNames[kScenes] = {"欢迎", "欢笑", "爱心", "情景一", "情景二", "情景三", "情景四"};

// ---- Values between their keys

struct Value {
  uint32_t down, up;
  int (*now)();
  int (*least)();
  int (*most)();
};

int Zero() { return 0; }
int MostMicrophone() { return gnMicStepValue ? gnMicMaxValue : gnMaxMic.load(); }
int HighestKey() { return gnVerIsTamsel ? 7 : 5; }
// The range of the key is the same both ways, which puts 0 in the middle of its bar.
int LowestKey() { return -HighestKey(); }

constexpr Value kValues[] = {
    {kSofter, kLouder, KR_VideoGetVolume, Zero, MostVolume},
    {kMicSofter, kMicLouder, KR_GetMicVolume, Zero, MostMicrophone},
    {kLower, kHigher, KR_GetYinDiaoVolume, LowestKey, HighestKey},
};

void DrawValue(Canvas& canvas, WindowRecord& menu, const Value& value) {
  constexpr int kGap = 14, kBar = 8, kSize = 24;
  constexpr uint32_t kGroove = 0x30FFFFFF, kFilled = 0xFFFFB040;
  const Hotspot *down = menu.Find(value.down), *up = menu.Find(value.up);
  // No number without both keys, nor while the lower one is dead, as with the microphones when
  // there are none to set. SetKeys must have run before, since it sets kLive.
  if (!down || !up || !(down->wFlags & kLive)) return;
  const KRRect between = PlaceOf(menu, {down->rcHotspot.right + kGap, down->rcHotspot.top,
                                        up->rcHotspot.left - kGap, down->rcHotspot.bottom});
  const int width = between.right - between.left, now = value.now(), least = value.least();
  // At least 1, since it is the divisor below and both limits may be equal.
  const int range = std::max(value.most() - least, 1);
  // Turns a value into a place along the bar. A value beyond the limits stops at the end of the
  // bar, while the number still shows it as it is.
  auto at = [&](int n) { return between.left + width * std::clamp(n - least, 0, range) / range; };
  const int top = between.bottom - kBar - 6;
  ClearArea(ghScrMemDC2, {between.left, top, between.right, top + kBar}, kGroove);
  // The filling starts at 0, not at the least value. Volumes therefore fill from the left. For a
  // key from -5 to 5 on a bar 72 wide, 0 lies at 36 and +3 at 57, so that stretch is filled; a
  // lowered key fills to the left of the middle.
  const int from = at(0), to = at(now);  // the key has its own in the middle
  if (from != to) ClearArea(ghScrMemDC2, {std::min(from, to), top, std::max(from, to), top + kBar}, kFilled);
  char text[16];
  // Only a value that can go below 0 gets a plus sign: a key of 3 reads +3, a volume of 3 just 3.
  snprintf(text, sizeof text, least < 0 && now > 0 ? "+%d" : "%d", now);
  canvas.WriteCentred(between.left + width / 2, between.top + 6, text, {.size = kSize, .laidOut = true});
}

// ---- Drawing

bool ShowsDevices() {
  return gnSmartDevice || ((gnRevelnst || gnLightController) && ModuleOf(gpCurClientView) == kMainPage);
}

void SetKeys(WindowRecord& menu) {
  constexpr int kNoMicrophones = -1;
  for (Hotspot& key : menu.Hotspots()) {
    const bool isMicrophone = key.dwID == kMicLouder || key.dwID == kMicSofter;
    // Only -1 makes the microphone keys dead; a count of 0 leaves them live. The key for the
    // devices follows ShowsDevices, and the rest are live at all times.
    const bool isLive = isMicrophone ? gnMicUseNum != kNoMicrophones : key.dwID != kDevices || ShowsDevices();
    SetKey(key, isLive, key.dwID == kFirstEffect + uint32_t(giTuneYinXiaoFlags));
  }
}

int Draw(WindowRecord& menu, int) {
  // The order matters: SetKeys decides what is live before the keys are shown and DrawValue asks
  // for it. The window is cleared before either draws, so that no old number stays under the new
  // one.
  SetKeys(menu);
  ClearArea(ghScrMemDC2, menu.rcWindow);
  ShowTopModuleHotspot(nullptr, menu);
  Canvas canvas(ghScrMemDC2);
  for (const Value& value : kValues) DrawValue(canvas, menu, value);
  return 1;
}

// ---- What the keys do. A client box asks its main box.

void StepVolume(bool louder) {
  constexpr int kLouderCode = 4, kSofterCode = 5, kVolumeNotice = 13;
  if (!IsMainBox()) {
    STBSendInfo(kVolumeNotice, louder);
  } else if (KRGetBroadcastStatus()) {
    louder ? KR_BroadcastIncreaseVolume() : KR_BroadcastDecreaseVolume();
    SendLight(louder ? kLouderCode : kSofterCode);
  } else {
    louder ? KR_VideoIncreaseVolume(1) : KR_VideoDecreaseVolume(1);
  }
}

void StepMicrophone(bool louder) {
  constexpr int kMicrophoneNotice = 19;
  if (!IsMainBox())
    STBSendInfo(kMicrophoneNotice, louder);
  else
    louder ? KR_InCreaseMicVolume(1) : KR_DeCreaseMicVolume(1);
}

// The direction is 1 for up, -1 for down and 0 for the song's own key. A client box sends the same
// number in its notice.
void ShiftKey(int direction) {
  constexpr int kKeyNotice = 15, kOwnKeyCode = 9;
  if (!IsMainBox()) {
    STBSendInfo(kKeyNotice, direction);
  } else if (direction == 0) {
    KR_DefaultYinDiao();
    SendLight(kOwnKeyCode);
  } else {
    direction > 0 ? KR_InCreaseYinDiao(1) : KR_DeCreaseYinDiao(1);
  }
}

// The caller must keep n from 0 to 3, as it indexes kCodes, whose codes are not in sequence:
// effect 0 sends 15 and effect 1 sends 14. A client box sends 9 to 12 instead. The choice is
// stored before the branch, so either kind of box shows the key as held.
void ChooseEffect(int n) {  // from 0
  constexpr int kCodes[kEffects] = {15, 14, 16, 17}, kEffectNotice = 23, kFirstValue = 9;
  giTuneYinXiaoFlags = n;
  if (!IsMainBox()) {
    STBSendInfo(kEffectNotice, kFirstValue + n);
    return;
  }
  SendLight(kCodes[n]);
  PovShowYinXiao(n + 1);
}

void PlayScene(int type) {
  constexpr int kSceneNotice = 22;
  QingJingYinXiaodwID = kFirstScene + uint32_t(type);
  if (!IsMainBox()) {
    STBSendInfo(kSceneNotice, type);
    return;
  }
  const std::string command = CommandText("22:HunYinType:%d ClientID:0", type);
  // The text in command ends with this function, so the message carries a copy of its own, which
  // must not be freed here. Type 2 reads "22:HunYinType:2 ClientID:0".
  KM_SendNotifyMessage(nullptr, WM_UDP_HUNYIN, reinterpret_cast<intptr_t>(strdup(command.c_str())), 0);
}

void OpenDevices() {
  // Asked again at the press, because the key's state dates from the last drawing and the page may
  // have changed since.
  if (ShowsDevices()) OpenStaffLogin(kLoginForDevicesPopUp);
}

}  // namespace

// Returns 0 for an id that isn't the board's, and then nothing is refreshed. The key for the
// devices returns early, as it changes nothing the board shows. The range checks here are what
// keeps ChooseEffect and PlayScene within their numbers.
int TopmenuTuneHandleLBtnUp(WindowRecord& menu, uint32_t id) {
  if (id == kDevices) return OpenDevices(), 1;
  if (id == kLouder || id == kSofter)
    StepVolume(id == kLouder);
  else if (id == kMicLouder || id == kMicSofter)
    StepMicrophone(id == kMicLouder);
  else if (id == kHigher || id == kLower || id == kOwnKey)
    ShiftKey(id == kOwnKey ? 0 : id == kHigher ? 1 : -1);
  else if (id >= kFirstEffect && id < kFirstEffect + kEffects)
    ChooseEffect(int(id - kFirstEffect));
  else if (id >= kFirstScene && id < kFirstScene + kScenes)
    PlayScene(int(id - kFirstScene));
  else
    return 0;
  RefreshPopUp(menu);
  return 1;
}

// Keys that the skin brings are kept as they are, and only missing ones are added. As each id is
// looked up first, a second call adds no duplicates.
void TopMenuInitHotspotWord(WindowRecord& menu) {
  auto add = [&](uint32_t id, const KRRect& place, const char* caption) {
    if (!menu.Find(id)) AddKey(menu, id, place, caption);
  };
  for (const KeyRow& key : kKeys) add(key.id, key.place, key.caption);
  for (int n = 0; n < kScenes; ++n) add(kFirstScene + uint32_t(n), ScenePlace(n), kSceneNames[n]);
  for (int n = 0; n < kEffects; ++n) {
    const std::string name = gczUserTuneInfo[n].Get();
    // The names of the effects come from the room's settings, so they are written even on the
    // skin's own keys, unlike the other captions.
    if (Hotspot* key = menu.Find(kFirstEffect + uint32_t(n)))
      WriteCaption(*key, name);
    else
      AddKey(menu, kFirstEffect + uint32_t(n), EffectPlace(n), name);
  }
}

// Sets handlers only. The keys come from TopMenuInitHotspotWord and are still there after closing,
// since the board's Destroy resets them without removing them.
void TopmenuTuneCreate(WindowRecord& menu) {
  menu.on.HandleLBtnUp = TopmenuTuneHandleLBtnUp;
  menu.on.Draw = Draw;
  menu.on.Follow = RedrawAfter<kTuneChanged | kSongChanged | kRecordingChanged>;
  menu.on.Counts = CountsAmong<~0u, kSofter, kLouder, kMicSofter, kMicLouder, kLower, kHigher>;
  SetUpBoard(menu, kPlace, kShadow, kShadow);
}

}  // namespace ktv
