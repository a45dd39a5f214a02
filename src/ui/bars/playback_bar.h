// The bar under every page: what plays, and the buttons that open the room's pop-ups.
#pragma once

#include <atomic>
#include <cstdint>

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

enum BottomPanelButton : uint32_t {
  BOTTOMPANEL_TIAOYIN = 0x90000001,
  BOTTOMPANEL_VOCAL = 0x90000002,
  BOTTOMPANEL_ACCOMPANY = 0x90000003,
  BOTTOMPANEL_GUIDE = 0x90000004,
  BOTTOMPANEL_MUTED = 0x90000005,
  BOTTOMPANEL_SOUND = 0x90000006,
  BOTTOMPANEL_PAUSE = 0x90000008,
  BOTTOMPANEL_PLAY = 0x90000009,
  BOTTOMPANEL_REPLAY = 0x9000000a,
  BOTTOMPANEL_NEXT = 0x9000000b,
  BOTTOMPANEL_LIGHT = 0x9000000c,
  BOTTOMPANEL_WAITER = 0x9000000d,
  BOTTOMPANEL_RECORD = 0x9000000f,
  BOTTOMPANEL_STOPRECORD = 0x90000010,
  BOTTOMPANEL_SELECTED = 0x91000001,
  BOTTOMPANEL_SELECTED2 = 0x91000002,
  BOTTOMPANEL_PHONE = 0x91000096,
  BOTTOMPANEL_SCOREOFF = 0x92000001,
  BOTTOMPANEL_SCOREON = 0x92000002,
};

void BottomPanelCreate();  // also loads the skin anew

// For skins without captions, or with other places: the numbered texts onto the buttons; the fixed places.
void BottomPanelInitHotspotWord();
void BottomPanelUpdateHotSpotPositon();
// Runs a button's command, pressed or not. 0: no button of the bar.
int BottomPanelHandleLBtnUp(WindowRecord& bar, uint32_t command);

extern SharedInt gIsClickScoreSwitch;  // the score was switched by a guest
extern SharedInt gnPlayCmdFromSerial;  // the command came from the serial panel, which needs no echo

// What has been switched shows until the bar is drawn.
enum BarChange : uint64_t { kBarPause = 1, kBarMute = 2, kBarVocal = 4 };
constexpr uint64_t kBarKeptByPause = 0xFFE7;
extern std::atomic<uint64_t> gPlaybackBarChanges;
void RefreshPlaybackBar();                // not over the survey
void RestartPlaybackBar();                // reads the state anew first, with the first page's animation paused
void PressPlaybackBar(uint32_t command);  // as if the guest had

}  // namespace ktv
