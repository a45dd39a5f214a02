#include "ui/services/games/games.h"

#include "ktv/room_slots.h"
#include "ui/lists/flat_page.h"
#include "ui/services/games/faces.h"
#include "ui/services/games/game_message.h"
#include "ui/services/games/levels.h"
#include "ui/window/buttons.h"
#include "ui/window/pictures.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "ui/window/surroundings.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

int ExitGameModeMsg(WindowRecord* panel, uint32_t command) {
  const uint32_t page = ModuleOf(gpCurClientView);
  if (page != MODULE_GAME_SONGS && page != MODULE_GAME_LEVEL && page != MODULE_GAME_TOOLS) return 0;
  OpenTopMenu(TOPMENUVIEW_GAMEMSG, {.top = kLeaveGame, .afterCreate = [&](WindowRecord& box) {
                                      box.pDownChild = panel;
                                      box.lCurData = int32_t(command);
                                    }});
  return 1;
}

}  // namespace

bool level_game::SetUpFace(WindowRecord& view, const WindowSlots& own) {
  return SetUpFlatPage(view,
                       {.background = PageBackground::kOwn,
                        .skin = "Public.hst",
                        .badSkin = "Public.hst parse FAILED...CLIENTVIEW_GAMEINFO"},
                       own);
}

Picture level_game::GamePicture(int slot) {
  return gpGameImage[slot] ? Picture(MemoryDC(CreateCompatibleDCExFromImage(ghDC, gpGameImage[slot])))
                           : nullptr;
}

bool level_game::AddButton(WindowRecord& view, uint32_t command, const Picture& frames, KRPoint place,
                           uint16_t flags) {
  if (frames) view.Hotspots().push_front(ButtonOfPicture(command, frames, place, flags));
  return frames != nullptr;
}

void GameViewCreate(WindowRecord& view) {
  view.lCurData = view.nCurOffset = 0;
  view.dwModuleID == MODULE_GAME_TOOLS ? level_game::CreateTools(view) : level_game::CreateMap(view);
  UpdateLeftTopSurface("大冒险");
}

void ConnectLevelGame() {
  gServiceSlots.exitGame = ExitGameModeMsg;
  gServiceSlots.gameClick = PushScoreGameClicks;
  gRoomSlots.levelWon = KeepLevelWon;
}

}  // namespace ktv
