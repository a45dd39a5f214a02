#include "ui/services/survey/opinion.h"

#include "device/log.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/services/survey/survey.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"

namespace ktv {

std::string gSurVeyOpinionInfo, gSurVeyOpinionNum;

namespace {

enum Command : uint32_t { kClose, kConfirm, kOpinionField, kPhoneField };
constexpr KRRect kPlace = {261, 10, 1007, 577};
constexpr int kLongestOpinion = 96, kLongestPhone = 11;
constexpr uint32_t kLabelColour = 0xFFF9CD12, kTextColour = 0xFFF68202, kHintColour = 0xFF3E1B6C;

struct Field {
  std::string text;
  bool wasTapped = false;
} opinion, phone;

struct FieldLook {
  const char *label, *hint;
  int labelLeft, top;
  KRRect text;
};
constexpr FieldLook kOpinionLook = {"您的意见:", "此处最多输入48个字", 202, 190, {282, 190, 552, 286}};
constexpr FieldLook kPhoneLook = {
    "您的手机号:", "请在此输入你的手机号(非必填)", 182, 280, {282, 283, 552, 299}};

MemoryDC content;

void DrawField(Canvas& canvas, const WindowRecord& panel, const Field& field, const FieldLook& look) {
  constexpr int kSize = 16, kHintLeft = 285, kHintRight = 555;
  const int font = LanguageFont(0), y = kPlace.top + look.top;
  canvas.Write(kPlace.left + look.labelLeft, y, look.label, {font, kSize, kLabelColour, true});
  canvas.WriteIn(PlaceOf(panel, look.text), field.text, {font, kSize, kTextColour});
  if (!field.wasTapped)
    canvas.Write(kPlace.left + kHintLeft, y, look.hint, {font, kSize, kHintColour, true},
                 kPlace.left + kHintRight);
}

int Draw(WindowRecord& panel, int) {
  if (!content) return 0;
  ShowAllButtons(panel);
  ShowTopMenuMyLibMainModuleHotspot(content.get(), panel);
  Canvas canvas(content.get());
  DrawField(canvas, panel, opinion, kOpinionLook);
  DrawField(canvas, panel, phone, kPhoneLook);
  return 1;
}

void Show(WindowRecord& panel, Hotspot* button, int32_t) {
  if (button) panel.Draw();
  if (gpCurClientView) gpCurClientView->Show();
}

int Initialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  opinion = phone = {};
  content.reset(CreateCompatibleDCEx(ghDC, kPlace.right, kPlace.bottom));
  return 1;
}

void Destroy(WindowRecord& panel) {
  gpSurveyOpinionTopPanel = nullptr;
  content.reset();
  opinion = phone = {};
  panel.Show();
}

template <Field& field>
void Take(const char* text) {
  field.text = text;
  gSurveyOpinionTopPanel.Draw();
  gSurveyOpinionTopPanel.Show();
}

template <Field& field>
void Edit(SpellingField how) {
  if (gpCurTopMenu) return CloseTopMenu();
  const std::string text = field.text;
  field.wasTapped = true;
  Take<field>(text.c_str());
  how.text = text;
  how.changed = Take<field>;
  OpenSpellingKeyboard(kSurveySpellMenu, how);
}

int RunCommand(WindowRecord& panel, uint32_t command) {
  if (command == kOpinionField) Edit<opinion>({.most = kLongestOpinion, .digitsFirst = phone.wasTapped});
  if (command == kPhoneField) Edit<phone>({.most = kLongestPhone, .onlyDigits = true});
  if (command == kConfirm) {
    gSurVeyOpinionInfo = opinion.text;
    if (!phone.text.empty()) gSurVeyOpinionNum = phone.text;
  }
  if (command == kConfirm || command == kClose) panel.Destroy();
  return 1;
}

}  // namespace

void SurveyOpinionTopPanelCreate() {
  WindowRecord& panel = gSurveyOpinionTopPanel;
  panel = {};
  panel.rcWindow = kPlace;
  panel.nLeftShadow = 120;
  panel.nTopShadow = 100;
  panel.nRightShadow = 126;
  panel.nBottomShadow = 124;
  panel.on = {.Destroy = Destroy,
              .Initialize = Initialize,
              .LBtnUp = ViewLBtnUpNormal,
              .LBtnDown = ViewLBtnDownNormal,
              .HandleLBtnUp = RunCommand,
              .Draw = Draw,
              .Show = Show};
  if (!LoadHotspots("SurveyOpinion.hst", panel, 1))
    KRDebugFunction("ui/opinion", __LINE__, "SurveyOpinion.hst parse FAILED ......");
}

void OpenOpinionPanel() {
  if (gpSurveyOpinionTopPanel) gpSurveyOpinionTopPanel->Destroy();
  WindowRecord& panel = *(gpSurveyOpinionTopPanel = &gSurveyOpinionTopPanel);
  panel.Initialize();
  panel.Draw();
  panel.Appear();
}

void DrawOpinionPanel(HDC to) {
  if (!gpSurveyOpinionTopPanel || !content) return;
  LayAt(to, kPlace.left, kPlace.top, gpSurveyOpinionTopPanel->hBGBitmap.get());
  LayOver(to, content.get(), to, kPlace);
}

}  // namespace ktv
