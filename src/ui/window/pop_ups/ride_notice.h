// What the taxi or the driver service has answered: its text and a QR code, in a box over the page.
#pragma once

#include "ui/window/window.h"

namespace ktv {

class Canvas;

// The page fills it before it opens the notice.
struct RideAnswer {
  Picture code;
  int32_t width = 0, height = 0;
  char text[256] = {};  // GBK
};
extern RideAnswer gCallTaxiDcInfo;

void CallTaxiMsgTopMenuCreate(WindowRecord& notice);
void DrivingMsgTopMenuCreate(WindowRecord& notice);

bool IsRideNotice(const WindowRecord& window);
void DrawRideNotice(HDC to, Canvas& canvas, const WindowRecord& notice);

}  // namespace ktv
