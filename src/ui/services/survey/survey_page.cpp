// Up to seven questions with a row of answers each, over the whole screen.

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/object.h"
#include "ktv/cloud/business.h"
#include "ktv/cloud/business_settings.h"
#include "ktv/net/servers.h"
#include "ktv/net/typed_value.h"
#include "ui/lists/picture_store.h"
#include "ui/services/survey/opinion.h"
#include "ui/services/survey/survey.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/skin_files.h"
#include "ui/window/surroundings.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/survey_page";
constexpr KRRect kScreen = {0, 0, kPanelWidth, kPanelHeight};
constexpr size_t kMostQuestions = 7, kMostAnswers = 5;
constexpr int kFrameSlot = 1002;

enum Command : uint32_t {
  kBack = 0x720001,
  kSubmit = 0x820001,
  kOpinion = 0x920001,
  kOpinionNote = 0xA20001
};
constexpr uint32_t kCommandBits = 0xFF000F, kGroupBits = 0xFF0000;

// A check box names its line, from 1, and its column.
bool IsAnswer(uint32_t id) { return (id >> 16 & 0xF) == 1; }
size_t LineOf(uint32_t id) { return size_t(id >> 20 & 0xF) - 1; }
size_t ColumnOf(uint32_t id) { return id & 0xF; }

struct Layout {
  int left, top, pitch;
  int columns[kMostAnswers];
};
constexpr Layout kOldLayout = {174, 275, 50, {335, 524, 678, 836, 1012}},
                 kNewLayout = {145, 260, 55, {325, 522, 719, 916, 1113}};

// ---- Data

struct SurveyTypeRecord {
  int32_t id;
  char text[20];
};
struct SurveyResultRecord {
  int32_t id;
  char text[12];
};
struct SurveyItemRecord {
  SurveyTypeRecord question;
  char answers[kMostAnswers][20];
};
struct SurveyAdvertRecord {
  int32_t isUsual;
  char file[256];
};
static_assert(sizeof(SurveyTypeRecord) == 24 && sizeof(SurveyResultRecord) == 16 &&
              sizeof(SurveyItemRecord) == 124 && sizeof(SurveyAdvertRecord) == 260);

struct Question {
  int32_t id;
  std::string text;
  std::vector<std::string> answers = {};
  size_t chosen = 0;  // column, from 1
};
struct {
  std::vector<Question> questions;
  std::string banner;  // its address
  MemoryDC layer;
  const Hotspot* pressed = nullptr;
} survey;

template <typename Record>
std::vector<Record> AskFor(const char* request, size_t most) {
  const auto answer =
      Query<Record>(Ask::kBusiness, CommandLine(request).Add("RoomIpAddress", m_szMyIP).End());
  return {answer.begin(), answer.begin() + std::min(answer.size(), most)};
}

Question QuestionOf(const SurveyTypeRecord& record) {
  return {record.id, std::string(gbk::Field(record.text))};
}

void SurveyInterfaceTest() {
  for (const auto& record : AskFor<SurveyTypeRecord>("GetAllSurveyTypes", kMostQuestions))
    survey.questions.push_back(QuestionOf(record));
  for (const auto& answer : AskFor<SurveyResultRecord>("GetAllSurveyResults", kMostAnswers)) {
    for (Question& question : survey.questions) question.answers.emplace_back(gbk::Field(answer.text));
  }
}

void SurveyNewInterfaceTest() {
  for (const auto& record : AskFor<SurveyItemRecord>("GetAllSurveyTypesOrResults", kMostQuestions)) {
    Question& question = survey.questions.emplace_back(QuestionOf(record.question));
    for (const auto& answer : record.answers) question.answers.emplace_back(gbk::Field(answer));
  }
}

std::string AskBanner() {
  const auto banners = Query<SurveyAdvertRecord>(Ask::kBusiness, "GetAdvertisement\r\n\r\n");
  if (banners.empty()) return {};
  const std::string file(banners[0].isUsual ? "GuangGao.bmp" : gbk::Field(banners[0].file));
  return CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), "Picture", file.c_str());
}

void ForgetAnswers() {
  survey.questions.clear();
  gSurVeyOpinionInfo.clear();
  gSurVeyOpinionNum.clear();
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  ForgetAnswers();
  gnIsNewSurvey ? SurveyNewInterfaceTest() : SurveyInterfaceTest();
  view.lDBTotal = int(survey.questions.size());
  survey.banner = AskBanner();
  return 1;
}

// ---- Drawing

void UpdateBox(Hotspot& box) {
  const size_t line = LineOf(box.dwID), column = ColumnOf(box.dwID);
  if (line >= survey.questions.size()) return SetHidden(box);
  const Question& question = survey.questions[line];
  const bool isOffered = gnIsNewSurvey ? column >= kMostAnswers || !question.answers[column].empty()
                                       : column < question.answers.size();
  SetLiveIf(box, isOffered, question.chosen == column + 1 ? kHeld : kNormal);
}

void UpdateButtons(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    auto is = [&](Command command) { return (button.dwID & kGroupBits) == (command & kGroupBits); };
    if (IsAnswer(button.dwID)) UpdateBox(button);
    if (is(kBack) || is(kSubmit)) SetLive(button);
    if (is(kOpinion) || is(kOpinionNote)) SetLiveIf(button, gnIsNewSurvey);
  }
}

void DrawQuestions(HDC to) {
  constexpr int kQuestionWidth = 135, kAnswerWidth = 160;
  const Layout& layout = gnIsNewSurvey ? kNewLayout : kOldLayout;
  Canvas canvas(to);
  int y = layout.top;
  for (const Question& question : survey.questions) {
    canvas.Write(layout.left, y, question.text, {0, 19, 0xFFF8CE13, true}, layout.left + kQuestionWidth);
    for (size_t n = 0; n < question.answers.size(); ++n)
      canvas.Write(layout.columns[n], y, question.answers[n], {0, 18, 0xFFECD5FE},
                   layout.columns[n] + kAnswerWidth);
    y += layout.pitch;
  }
}

int Draw(WindowRecord& view, int) {
  const HDC layer = survey.layer.get();
  if (!layer) return 0;
  UpdateButtons(view);
  ShowClientModuleHotspot(layer, view);
  DrawPicture(layer, {0, 0, kPanelWidth, kPanelHeight}, survey.banner, {kSurveyPage},
              {.fit = Fitting::kOwnSize});
  DrawQuestions(layer);
  return 1;
}

void Compose(const WindowRecord& view) {
  ClearArea(ghScrMemDC, kScreen, 0xFF000000);
  LayAt(ghScrMemDC, 0, 0, view.hBGBitmap.get());
  LayAt(ghScrMemDC, 0, 0, survey.layer.get());
  DrawOpinionPanel(ghScrMemDC);
}

// Pop-ups that rise over the page do so in its 3-D frames, which are one picture.
void IdlePro(WindowRecord& view, int repaint) {
  Compose(view);
  if (repaint) return;
  FrameLock frame;
  if (!gh3DObject[kFrameSlot]) MakePictureSlot(kFrameSlot, kPanelWidth, kPanelHeight);
  GFX3D_Image_Update(gh3DImage[kFrameSlot], ghScrMemDC, 0, 0, kPanelWidth, kPanelHeight);
  GFX3D_Display_Clear3D(ghDisplay);
  GFX3D_Object_Draw3D(gh3DObject[kFrameSlot]);
}

void Show(WindowRecord& view, Hotspot*, int32_t) {
  Compose(view);
  ShowWithPopUps(kScreen);
  Set2DIsDisplay();
}

// ---- The pen

// The text beside a check box counts as the box.
bool Touches(const Hotspot& button, KRPoint point) {
  constexpr int kText = 100;
  if (!IsAnswer(button.dwID) || !button.pPolygon.empty()) return Hits(button, point);
  KRRect area = button.rcHotspot;
  area.right += kText;
  return KRPtInRect(&area, point);
}

void Refresh(WindowRecord& view) {
  view.Draw();
  view.Show();
}

void Press(WindowRecord& view, uint32_t, int x, int y) {
  survey.pressed = nullptr;
  for (Hotspot& button : view.Hotspots()) {
    if (!(button.wFlags & kLive) || button.wState == kDisabled || !Touches(button, {x, y})) continue;
    survey.pressed = &button;
    if (button.wState != kHeld && button.wFlags & kPressedFrame) button.wState = kPressed;
    return Refresh(view);
  }
}

// The chosen answer once more leaves the question open.
void Choose(uint32_t box) {
  size_t& chosen = survey.questions[LineOf(box)].chosen;
  chosen = chosen == ColumnOf(box) + 1 ? 0 : ColumnOf(box) + 1;
}

void Release(WindowRecord& view, uint32_t, int x, int y) {
  const Hotspot* button = std::exchange(survey.pressed, nullptr);
  if (!button) return;
  for (Hotspot& other : view.Hotspots()) {
    if (other.wState == kPressed) other.wState = kNormal;
  }
  const bool isTap = Touches(*button, {x, y});
  if (isTap && IsAnswer(button->dwID)) Choose(button->dwID);
  Refresh(view);
  if (isTap) view.HandleLBtnUp(button->dwID);
}

// ---- Commands

std::string SubmissionText() {
  std::string text = CommandText("%s RoomIpAddress:%s SurveyResults:",
                                 gnIsNewSurvey ? "StatifactionSurveyNew" : "StatifactionSurvey", m_szMyIP);
  for (const Question& question : survey.questions)
    text += CommandText("%d,%d|", question.id, int(question.chosen));
  if (gnIsNewSurvey)
    text += " Phone:" + TypedValue(gSurVeyOpinionNum) + " Content:" + TypedValue(gSurVeyOpinionInfo);
  return text + "\r\n\r\n";
}

void Submit() {
  if (std::ranges::none_of(survey.questions, &Question::chosen)) return LeaveSurvey();
  const ActResult result = Act(SubmissionText());
  if (!result.done()) DebugLog(kSource, __LINE__, "%s", result.ReasonOr("提交失败!").c_str());
  OpenTopMenu(kSurveyConfirmMenu, {.draw = result.done()});
}

int RunCommand(WindowRecord&, uint32_t id) {
  const uint32_t command = id & kCommandBits;
  if (command == kSubmit) Submit();
  if (command == kOpinion) OpenOpinionPanel();
  if (command == kBack) LeaveSurvey();
  return 1;
}

void Destroy(WindowRecord& view) {
  if (gpSurveyOpinionTopPanel) gpSurveyOpinionTopPanel->Destroy();
  ForgetAnswers();
  survey = {};
  DropPictureSlot(kFrameSlot);
  ForgetPage(view);
  view.pHotspot.reset();
  view.hBGBitmap.reset();
}

}  // namespace

void CustomerSurveyCreate(WindowRecord& view) {
  view.rcWindow = kScreen;
  view.on = {.Create = CustomerSurveyCreate,
             .Destroy = Destroy,
             .Initialize = Initialize,
             .LBtnUp = Release,
             .LBtnDown = Press,
             .HandleLBtnUp = RunCommand,
             .Draw = Draw,
             .Show = Show,
             .IdlePro = IdlePro};
  survey.layer.reset(CreateCompatibleDCEx(ghDC, kPanelWidth, kPanelHeight));
  gnNeedShowCustSurvey = 0;
}

bool LoadSurveySkin() {
  char* bytes = nullptr;
  const int size =
      GetSkinFileFromDB(gnIsNewSurvey ? "CustomerSurveyNew.hst" : "CustomerSurvey.hst", &bytes, 1);
  const HeapBlock<char> skin(bytes);
  WindowRecord& view = gClientView[kSurveyView];
  if (size > 0) view.pHotspot.reset();
  if (size > 0 && ParsePngHotspotFromHst(bytes, size, view, 1)) return true;
  KRDebugFunction(kSource, __LINE__, size <= 0 ? "Download Skin Error" : "CustomerSurvey parse Error ......");
  return false;
}

void LeaveSurvey() {
  gnCurLable = 0;
  SwitchView(kMainView, {.show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole), .effect = 1});
}

}  // namespace ktv
