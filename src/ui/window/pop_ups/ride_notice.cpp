/*
 * Opens the two ride notices with their own places and colours and draws the answer into them,
 * character by character and then its code picture. Both share the handlers of the message box and
 * the one gCallTaxiDcInfo; the record's module decides which Service's measures and names apply.
 */
#include "ui/window/pop_ups/ride_notice.h"

#include "device/gbk.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/krdc.h"
#include "widget/window_ids.h"

namespace ktv {

RideAnswer gCallTaxiDcInfo;

namespace {

struct Service {
  uint32_t module;
  KRRect place;
  Shadows shadows;
  KRPoint text, code;  // from the window's corner
  // Both names must be equally long, as brandEnd is reckoned from the first. A service with one
  // name gives it twice, since an empty one would be found at 0 and colour the start of the text.
  std::string_view brands[2];
  uint32_t brandColour;
};
constexpr Service kTaxi = {kTaxiMessagePopUp, {267, 197, 1002, 547},    {73, 77, 77, 73}, {297, 127},
                           {152, 127},        {"嘀嘀打车", "快的打车"}, 0xFFFEB311};
constexpr Service kDriver = {kDrivingMessagePopUp,
                             {339, 258, 970, 473},
                             {0, 30, 30, 0},
                             {231, 58},
                             {87, 58},
                             {"e代驾", "e代驾"},
                             0xFF8CD9FF};

void Create(WindowRecord& notice, const Service& service) {
  SetUpPopUp(notice, {.place = service.place, .shadows = service.shadows, .pageAgain = PageAgain::kAsItNeeds},
             {.HandleLBtnUp = MsgBoxTopMenuHandleLBtnUp, .Draw = MsgBoxTopMenuDrawWindow});
}

}  // namespace

void CallTaxiMsgTopMenuCreate(WindowRecord& notice) { Create(notice, kTaxi); }
void DrivingMsgTopMenuCreate(WindowRecord& notice) { Create(notice, kDriver); }

bool IsRideNotice(const WindowRecord& window) {
  return window.dwModuleID == kTaxi.module || window.dwModuleID == kDriver.module;
}

// The service's name and the warning at the end are picked out in colour.
void DrawRideNotice(HDC to, Canvas& canvas, const WindowRecord& notice) {
  constexpr std::string_view kWarning = "请留意您的手机！";
  constexpr uint32_t kWarningColour = 0xFFFE3232, kColour = 0xFFFFFFFF;
  constexpr int kLineWidth = 300, kLineHeight = 40, kGap = 3, kCodeSize = 100;
  const Service& service = notice.dwModuleID == kTaxi.module ? kTaxi : kDriver;
  const std::string_view text = gbk::Field(gCallTaxiDcInfo.text);
  size_t brand = text.find(service.brands[0]);
  if (brand == text.npos) brand = text.find(service.brands[1]);
  // A missing name gives an empty range, and a missing warning gives npos, which no offset
  // reaches, so the text simply stays white.
  const size_t brandEnd = brand == text.npos ? 0 : brand + service.brands[0].size(),
               warning = text.find(kWarning);

  TextStyle style = {.font = LanguageFont(2), .size = 20, .colour = kColour, .laidOut = true};
  const int left = notice.rcWindow.left + service.text.x, top = notice.rcWindow.top + service.text.y;
  int x = 0, y = 0;
  for (std::string_view rest = text; !rest.empty();) {
    // An offset in bytes, which is what find gives: with 30 bytes of text and 26 left, the
    // character starts at 4.
    const size_t at = text.size() - rest.size();
    const std::string_view character = gbk::Next(rest);
    style.colour = brand <= at && at < brandEnd ? service.brandColour
                   : at >= warning              ? kWarningColour
                                                : kColour;
    const int end = canvas.Write(left + x, top + y, character, style, left + x + 565) - left;
    x = end > kLineWidth ? 0 : end + kGap;
    if (x == 0) y += kLineHeight;
  }

  const RideAnswer& answer = gCallTaxiDcInfo;
  // The text stands without the picture, which is scaled to 100 x 100 whatever its own size.
  if (!answer.code) return;
  const int codeX = notice.rcWindow.left + service.code.x, codeY = notice.rcWindow.top + service.code.y;
  KRBitBltEx(to, codeX, codeY, kCodeSize, kCodeSize, 49, answer.code.get(), 0, 0, answer.width, answer.height,
             to, codeX, codeY, kCodeSize, kCodeSize, 0, 0);
}

}  // namespace ktv
