// Tells whether the survey has reached the server. The survey ends with it in either case.

#include <cstring>

#include "ui/services/survey/survey.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr const char* kLines[2][2] = {{"提交失败!", "重新提交~"}, {"提交成功!", "感谢您的宝贵意见~"}};

bool wasTaken;

int Draw(WindowRecord& menu, int result) {
  constexpr int kSize = 41, kMiddle = 631, kTop = 306, kPitch = 62;
  wasTaken |= result == 1;
  ShowAllButtons(menu);
  Canvas canvas(BeginPopUp(menu));
  int y = kTop;
  for (const char* line : kLines[wasTaken]) {
    canvas.Write(kMiddle - kSize * int(strlen(line)) / 4, y, line,
                 {LanguageFont(2), kSize, 0xFFF7CE0F, true});
    y += kPitch;
  }
  return 1;
}

int RunCommand(WindowRecord& menu, uint32_t command) {
  constexpr uint32_t kKind = 0xF00000, kClose = 0x900000;
  if ((command & kKind) == kClose) ClosePopUp(menu);
  return 1;
}

void Closed() {
  if (ModuleOf(gpCurClientView) == kSurveyPage) LeaveSurvey();
}

}  // namespace

void TopMenuCustomerSurveyConfirmCreate(WindowRecord& menu) {
  wasTaken = false;
  SetUpPopUp(
      menu,
      {.place = {357, 208, 906, 533}, .backdrop = Backdrop::kVeil, .veil = 0x55000000, .closed = Closed},
      {.HandleLBtnUp = RunCommand, .Draw = Draw});
}

}  // namespace ktv
