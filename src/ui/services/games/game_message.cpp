#include "ui/services/games/game_message.h"

#include <string>
#include <utility>

#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "osd/singing/game_tools.h"
#include "ui/bars/left_top_panel.h"
#include "ui/songs/page_song.h"
#include "ui/window/background.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_effects.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_up.h"
#include "ui/window/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/game_message";
enum Command : uint32_t { kCancel = 0x11301002, kSing = 0x11301003, kLeave = 0x11303002, kGoOn = 0x11303003 };
enum Click {
  kSongClick = 3,
  kStartClick = 4,
  kBackClick = 9,
  kPanelClick = 10,
  kBarClick = 11,
  kGoOnClick = 12,
  kLevelClick = 13
};

void Count(Click click, int value = 1) { gServiceSlots.gameClick(int(click), value); }

// A button names its question in its command; one that ends with 1 is only a picture.
void ChooseButtons(WindowRecord& box) {
  for (Hotspot& button : box.Hotspots()) {
    const bool isLive = (button.dwID & 0xF000) >> 12 == box.dwTopID;
    button.wFlags = uint16_t(isLive ? button.wFlags | kLive : button.wFlags & ~kLive);
    button.wState = (button.dwID & 0xF) == 1 ? kDisabled : kNormal;
    if (isLive && box.dwTopID == kSingLevel) Count(kSongClick);
  }
}

int Initialize(WindowRecord& box, intptr_t index, intptr_t, intptr_t) {
  box.llUserData = index;
  return 1;
}

int Draw(WindowRecord& box, int) {
  ChooseButtons(box);
  ClearArea(ghScrMemDC2, box.rcWindow);
  ShowTopModuleHotspot(ghScrMemDC2, box);
  return 1;
}

void Show(WindowRecord& box, Hotspot* button, int32_t code) {
  if (!button) return ShowPopUp(box, code);
  if ((code & 0xff00) == 0) ShowButtonFrame(box, *button, code & 0xff);
}

void EndGameSong() {
  if (gnCurrentVideoPlayType == SONGPLAY_GAME || gnCurrentVideoPlayType == VIDEO_GAMERESULT) {
    gnCurrentVideoPlayType = 0;
    KRKtvNext();
  }
}

// The level's song plays next, at once when another one would come before it.
void SingLevel(const WindowRecord& box) {
  const WindowRecord* page = gpCurClientView;
  const auto chosen = SongOfPage(page, box.llUserData);
  if (!chosen || !chosen->id) return CloseTopMenu();
  const int level = int(page->llUserData), score = page->nLeftShadow;
  SongEntry song;
  song.dwSongID = chosen->id;
  song.szMediaSerialNo = chosen->serial;
  song.szSongName = "极限大冒险深海篇(第" + std::to_string(level) + "关)";
  song.btMediaType = chosen->mediaType;
  song.btMediaGroup = chosen->group;
  song.MvFlg = SONGPLAY_GAME;
  gnGameCurLevel = level;
  if (score > 0) gnGameCurScore = score;
  InsertSendSong(song);
  if (SelectedIsHaveSong() || CurrentSongIsChuanShao()) {
    if (gnCurrentVideoPlayType == SONGPLAY_GAME) gnCurrentVideoPlayType = 0;
    KRKtvNext();
  }
  CloseTopMenu();
  Count(kStartClick);
  SwitchView(CLIENTVIEW_GAMEINFO, {.module = MODULE_GAME_TOOLS});
}

// Then the guest's tap on the panel, which brought the question up, is carried out.
void LeaveGame(WindowRecord& box) {
  WindowRecord* panel = std::exchange(box.pDownChild, nullptr);
  const uint32_t command = uint32_t(box.lCurData);
  EndGameSong();
  if (gpCurClientView) Count(kLevelClick, gpCurClientView->lCurData - 1);
  CloseTopMenu();
  Count(!panel ? kBackClick : panel == &gBottomPanel ? kBarClick : kPanelClick);
  const int section = gnCurLable;
  section >= 1 ? SwitchView(kLabelView, {.mode = section - 1}) : SwitchView(kMainView);
  if (panel)
    panel->HandleLBtnUp(command);
  else
    DeleteGamePicFromMem();
  gBottomPanel.Draw();
  gBottomPanel.Show();
}

int HandleLBtnUp(WindowRecord& box, uint32_t command) {
  switch (command) {
    case kSing:
      SingLevel(box);
      break;
    case kLeave:
      LeaveGame(box);
      break;
    case kGoOn:
      Count(kGoOnClick);
      [[fallthrough]];
    case kCancel:
      CloseTopMenu();
      break;
  }
  return 1;
}

void Destroy(WindowRecord& box) {
  StopDrawThread();
  box.pHotspot.reset();
  box.hBGBitmap.reset();
  if (gpCurClientView) gpCurClientView->Show();
  ResumeThreadLock();
}

}  // namespace

void TopMenuGameMsgCreate(WindowRecord& box) {
  constexpr int kShadow = 83;
  box.rcWindow = {367, 190, 912, 529};
  box.nLeftShadow = box.nTopShadow = box.nRightShadow = box.nBottomShadow = kShadow;
  box.llUserData = box.lCurData = box.lDBTotal = box.lPageSize = 0;
  box.pDownChild = nullptr;
  box.SetText({});
  WindowSlots slots = DefaultTopMenuSlots();
  slots.Create = TopMenuGameMsgCreate;
  slots.Destroy = Destroy;
  slots.Initialize = Initialize;
  slots.HandleLBtnUp = HandleLBtnUp;
  slots.Draw = Draw;
  slots.Show = Show;
  box.on = slots;
  const SkinFile& skin = gPbtTempForTopMenu[TOPMENUVIEW_GAMEMSG];
  if (!skin.bytes || !ParsePngHotspotFromHst(skin.bytes.get(), skin.size, box, 1))
    KRDebugFunction(kSource, __LINE__, "TOPMENUVIEW_GAMEMSG Menu parse FAILED ......");
  PauseThreadLock();
  if (gpCurClientView) gpCurClientView->IdlePro(1);
  TopmenuBlur();
}

}  // namespace ktv
