// Guests choose the room's light: a scene, or the light that belongs to each song.
#include "ui/services/boards/light_board.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "device/box.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/preview.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ui/services/boards/board.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/refresh.h"
#include "widget/input.h"

namespace ktv {

namespace {

constexpr KRRect kPlace = {521, 248, 1185, 693};
constexpr int kShadow = 82, kBottomShadow = 75;
constexpr uint32_t kBrighter = 0xf1509001, kDarker = 0xf1509002;
constexpr int kLightNotice = 23;

bool IsMainBox() { return gBoxType == kMainBox; }
// The names may run to 15 at most, which also bounds the layout in AddLightHotSpotNode.
int Scenes() { return std::clamp(CountOfNames(gczUserLightInfo), 0, 15); }

int Draw(WindowRecord& menu, int) {
  for (Hotspot& key : menu.Hotspots()) {
    // 0 is the key that follows the song. The brightness keys give 4097 and 4098, far above the
    // scenes, so they are not shown as held.
    const uint32_t scene = key.dwID - kFirstLightKey;
    const bool isChosen =
        scene == 0 ? isAutoLightSelected != 0 : !isAutoLightSelected && scene == uint32_t(giLightEffectFlags);
    SetKey(key, true, isChosen);
  }
  ShowTopModuleHotspot(nullptr, menu);
  return 1;
}

// Choosing this also sets the light for the song that is playing, without waiting for the next
// one. If GetPlayingMediaOsd finds none, only the choice is kept. The titles and the ring are
// fetched because the call wants them; just the id is used.
void FollowSongs() {
  if (!gnAutoLight) return;
  isAutoLightSelected = 1;
  giLightEffectFlags = 0;
  uint32_t id = 0;
  SongName title, second;
  std::string ring;
  if (GetPlayingMediaOsd(id, title, second, ring)) SetLightByMediaId(id);
}

// Scenes count from 1 here, but from 0 in the notice and in gpLightEx, hence n - 1. The caller
// must have checked n against the table. Without a table of its own the room gets a code: scene 1
// sends 32, scene 8 sends 39. The choice is stored before the branches, so a client box marks its
// key too.
void ChooseScene(int n) {
  constexpr int kBeforeFirst = 31;
  giLightEffectFlags = n;
  isAutoLightSelected = 0;
  if (!IsMainBox()) {
    STBSendInfo(kLightNotice, n - 1);
  } else if (gnIsUserLightEx) {
    SetLightsStat(uint32_t(gpLightEx[size_t(n - 1)].mask));
  } else {
    ComComm_bak = kBeforeFirst + n;
    SendLight(kBeforeFirst + n);
  }
}

void ChangeBrightness(bool brighter) {
  constexpr int kBrighterCode = 0xFB19B0, kDarkerCode = 0xFB19B1, kBrighterValue = 62, kDarkerValue = 63;
  if (IsMainBox())
    SendLight(brighter ? kBrighterCode : kDarkerCode);
  else
    STBSendInfo(kLightNotice, brighter ? kBrighterValue : kDarkerValue);
}

}  // namespace

int TopmenuLightEffectHandleLBtnUp(WindowRecord& menu, uint32_t id) {
  // An id below kFirstLightKey turns negative here and fails the test for scene >= 1. The upper
  // limit keeps ChooseScene inside gpLightEx, or within the eight fixed codes.
  const int scene = int(id - kFirstLightKey), most = gnIsUserLightEx ? int(gpLightEx.size()) : 8;
  if (id == kBrighter || id == kDarker)
    ChangeBrightness(id == kBrighter);
  else if (id == kFirstLightKey)
    FollowSongs();
  else if (scene >= 1 && scene <= most)
    ChooseScene(scene);
  else
    return 0;
  RefreshPopUp(menu);
  return 1;
}

void AddLightHotSpotNode(WindowRecord& menu) {
  constexpr int kWidth = 110, kHeight = 80, kGap = 8, kColumns = 4, kRows = 3;
  constexpr KRRect kBody = {kShadow, kShadow, kPlace.right - kPlace.left - kShadow,
                            kPlace.bottom - kPlace.top - kBottomShadow};
  struct Key {
    uint32_t id;
    std::string caption;
  };
  std::vector<Key> keys;
  const int automatic = gnAutoLight == 1;
  // With gnAutoLight at 1 the first name belongs to the key that follows the song, and the second
  // is scene 1; otherwise the first name is scene 1 itself. An empty name gets no key, but the
  // scenes after it keep their numbers.
  for (int n = 0; n < Scenes(); ++n) {
    if (const std::string name = gczUserLightInfo[n].Get(); !name.empty())
      keys.push_back({kFirstLightKey + uint32_t(n + 1 - automatic), name});
  }
  if (gAdjustBrightness) keys.insert(keys.end(), {{kBrighter, "亮一点"}, {kDarker, "暗一点"}});

  // Four in a row; many scenes stand closer together.
  const int count = int(keys.size()), columns = std::max(kColumns, (count + kRows - 1) / kRows);
  // At least one row, even with no keys at all.
  const int rows = std::max((count + columns - 1) / columns, 1);
  const int room = kBody.right - kBody.left - 2 * kGap;
  // The body is 500 wide, which leaves 484 between the outer gaps. Four columns could have 115
  // each and are held to 110; five get 90, six get 74.
  const int width = std::min(kWidth, (room - (columns - 1) * kGap) / columns);
  // The whole block is centred in the body: four columns of 110 with their gaps take 464, so the
  // first key starts at 82 + 18 = 100.
  const int left = kBody.left + (kBody.right - kBody.left - columns * width - (columns - 1) * kGap) / 2;
  const int top = kBody.top + (kBody.bottom - kBody.top - rows * kHeight - (rows - 1) * kGap) / 2;
  for (int n = 0; n < count; ++n) {
    const int x = left + n % columns * (width + kGap), y = top + n / columns * (kHeight + kGap);
    AddKey(menu, keys[size_t(n)].id, {x, y, x + width, y + kHeight}, keys[size_t(n)].caption);
  }
}

void TopmenuLightEffectCreate(WindowRecord& menu) {
  menu.on.HandleLBtnUp = TopmenuLightEffectHandleLBtnUp;
  menu.on.Draw = Draw;
  menu.on.Follow = RedrawAfter<kLightsChanged>;
  menu.on.Counts = CountsAmong<~0u, kBrighter, kDarker>;
  SetUpBoard(menu, kPlace, kShadow, kBottomShadow);
}

}  // namespace ktv
