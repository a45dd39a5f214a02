#include "ui/services/games/game_message.h"

#include <climits>
#include <string>
#include <utility>

#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "osd/singing/game_tools.h"
#include "ui/bars/left_top_panel.h"
#include "ui/songs/page_song.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "ui/window/way_back.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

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
  BeginPopUp(box);
  return 1;
}

// A level whose song the guest ends by leaving it, or by choosing another, is not won.
void GiveUpLevel() {
  if (NowPlays(SONGPLAY_GAME)) KRGameOilDecrease(INT_MAX);
}

void EndGameSong() {
  GiveUpLevel();
  if (!SingingGamePlays()) return;
  LeaveSingingGame();
  KRKtvNext();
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
  song.szSongName = {"极限大冒险深海篇(第" + std::to_string(level) + "关)", Script::kChinese};
  song.btMediaType = chosen->mediaType;
  song.btMediaGroup = chosen->group;
  song.MvFlg = SONGPLAY_GAME;
  GiveUpLevel();
  gnGameCurLevel = level;
  gnGameCurScore = score;
  InsertSendSong(song);
  if (SelectedIsHaveSong() || CurrentSongIsChuanShao()) {
    LeaveSingingGame();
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
  LeavePage();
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

}  // namespace

void TopMenuGameMsgCreate(WindowRecord& box) {
  box.pDownChild = nullptr;
  SetUpPopUp(box,
             {.place = {367, 190, 912, 529},
              .shadows = {83, 83, 83, 83},
              .pageAgain = PageAgain::kRedrawn,
              .badSkin = "TOPMENUVIEW_GAMEMSG Menu parse FAILED ......"},
             {.Initialize = Initialize, .HandleLBtnUp = HandleLBtnUp, .Draw = Draw});
}

}  // namespace ktv
