// Another look of the interface takes the place of the old one.
#include "ui/home/change_skin.h"

#include "device/gbk.h"
#include "device/turn.h"
#include "ktv/template.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/playback_bar.h"
#include "ui/bars/right_top_panel.h"
#include "ui/home/first_page_tiles.h"
#include "ui/window/background.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/registry.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

enum Change : int { kNoChange = 0, kToTemplate = 1, kToDefault = 2 };  // gnIsChangeSkin

// Which look the loaders fetch. A change that fails gives the old choice back.
struct Choice {
  int id = gnThemeSelectID, moveState = gnMainPageMoveStat, moveStep = gnMainPageMoveStep;
  std::string folder = gpSelectedTemplateVersionPath.Get();

  void Make() const {
    gnThemeSelectID = id;
    gnMainPageMoveStat = moveState;
    gnMainPageMoveStep = moveStep;
    gpSelectedTemplateVersionPath.Set(folder);
  }
};

// Should a server go even now, each bar keeps the buttons that it has.
void ReloadPanels() {
  LoadUniqueNumbers();
  BuildFirstPage(false);
  InitLeftLableHotSpot(gLeftTopPanel);
  BottomPanelCreate();
  gBottomPanel.Draw();
  RightTopPanelCreate();
  gRightTopPanel.Draw();
}

void GoToFirstPage() {
  if (ModuleOf(gpCurClientView) == kMainPage) return;
  SwitchView(kMainView, {.afterInitialize = [](WindowRecord&) {
               gRightTopPanel.Initialize();
               gRightTopPanel.Draw();
               gRightTopPanel.Show();
             }});
}

// Nothing of the old look goes before `load` has all of the new one.
bool ChangeLook(Change change, const Choice& wanted, bool (*load)()) {
  StopDrawThread();
  FirstPageHold hold;
  const Choice before;
  gnIsChangeSkin = change;
  wanted.Make();
  const bool isThere = load();
  isThere ? GoToFirstPage() : before.Make();
  gnIsChangeSkin = kNoChange;
  return isThere;
}

// Its tiles, sections and backgrounds are still there.
bool LoadDefaultLook() {
  const Turn patient(Turn::kForTheEvening);
  if (!GetMainPageMoveInfo() || !FetchTilePictures(gDefaultTiles)) return false;
  gnBGIndex = 0;
  MakeBackgroundContext();
  LayModuleBackground();
  ReloadPanels();
  return true;
}

}  // namespace

bool OneKeyChangeSkinLoadData() {
  StopDrawThread();
  FirstPageHold hold;
  const Turn patient(Turn::kForTheEvening);  // a service without its picture is missing until the next look
  BackgroundSet backgrounds = FetchBackgrounds();
  TileLayout tiles = FetchTiles();
  if (!tiles.isWhole || !FetchTilePictures(tiles)) return false;
  gnBGIndex = 0;
  UseBackgrounds(std::move(backgrounds));
  TilesInUse() = std::move(tiles);
  ReloadPanels();
  return true;
}

bool ChangeSkinRecoveryTemplate() {
  if (!ChangeLook(kToDefault, {.id = 0}, LoadDefaultLook)) return false;
  FreeTemplateData();
  return true;
}

bool UseTemplate(const TemplateRecord& record) {
  const Choice wanted = {int(record.id), int(record.mainPageMoveState), int(record.mainPageMoveStep),
                         std::string(gbk::Field(record.folder))};
  return ChangeLook(kToTemplate, wanted, OneKeyChangeSkinLoadData);
}

bool ChangeSkinRecoverySpecialTemplate() {
  return gnThemeSelectID <= 0 || UseTemplate(gpCurSpecialModuleInfo);
}

bool RecoverTemplate() {
  if (gnThemeSelectID <= 0 || gnThemeSelectID == gIsSetTempletModule) return true;
  return gIsSetTempletModule > 0 ? ChangeSkinRecoverySpecialTemplate() : ChangeSkinRecoveryTemplate();
}

void TellLookStays() {
  CloseTopMenu();
  KRMessageBox("更换模版失败，请稍后再试!", kFailure);
}

}  // namespace ktv
