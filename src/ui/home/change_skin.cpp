// Another look of the interface takes the place of the old one.
#include "ui/home/change_skin.h"

#include "device/gbk.h"
#include "ktv/template.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/playback_bar.h"
#include "ui/bars/right_top_panel.h"
#include "ui/home/first_page.h"
#include "ui/window/background.h"
#include "ui/window/registry.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

enum Change : int { kNoChange = 0, kToTemplate = 1, kToDefault = 2 };  // gnIsChangeSkin

void ReloadPanels() {
  InitMainView(1);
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

}  // namespace

void OneKeyChangeSkinLoadData() {
  gnBGIndex = 0;
  GetBGFile();
  ReloadPanels();
}

void ChangeSkinRecoveryTemplate() {
  gnIsChangeSkin = kToDefault;
  gnThemeSelectID = 0;
  gnBGIndex = 0;
  MakeBackgroundContext();
  LayModuleBackground();
  ReloadPanels();
  GoToFirstPage();
  FreeTemplateData();
  gnIsChangeSkin = kNoChange;
}

void UseTemplate(const TemplateRecord& record) {
  gnThemeSelectID = int(record.id);
  gnMainPageMoveStat = int(record.mainPageMoveState);
  gnMainPageMoveStep = int(record.mainPageMoveStep);
  gpSelectedTemplateVersionPath.Set(gbk::Field(record.folder));
  OneKeyChangeSkinLoadData();
  GoToFirstPage();
  gnIsChangeSkin = kNoChange;
}

void ChangeSkinRecoverySpecialTemplate() {
  if (gnThemeSelectID <= 0) return;
  gnIsChangeSkin = kToTemplate;
  UseTemplate(gpCurSpecialModuleInfo);
}

void RecoverTemplate() {
  if (gnThemeSelectID <= 0) return;
  if (gIsSetTempletModule <= 0) {
    ChangeSkinRecoveryTemplate();
  } else if (gnThemeSelectID != gIsSetTempletModule) {
    ChangeSkinRecoverySpecialTemplate();
  }
}

}  // namespace ktv
