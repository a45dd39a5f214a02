/*
 * Hands a swiped member's card to the payment window that is the open top menu, and gives the pay
 * windows their shared ways to end other pay screens and to write wrapped, centred text.
 */
#include "ui/services/payments/pop_ups.h"

#include "device/log.h"
#include "ktv/room/notices.h"
#include "ui/services/payments/payments.h"
#include "ui/window/registry.h"

namespace ktv {

bool PaymentTakesCard(const std::string& card) {
  const auto isOpen = [](int index) { return gpCurTopMenu == &gTopMenu[index]; };
  if (isOpen(kPayOpenRoomMenu) && FeeTakesCard(*gpCurTopMenu, card)) return true;
  if (isOpen(kPayPerformanceMenu) && MethodTakesCard(*gpCurTopMenu, card)) return true;
  // With one of the three open, a card that its present step does not want is logged and still
  // counts as taken.
  if (!isOpen(kPayOpenRoomMenu) && !isOpen(kPayPerformanceMenu) && !isOpen(kDrinkQrPayMenu)) return false;
  KRDebugFunction("ui/payments", __LINE__, "this step of the payment takes no card");
  return true;
}

void EndOtherPayScreens() {
  constexpr int kPayClose = 55;
  STBSendInfo(kPayClose, 0);
}

void WriteCentredLines(Canvas& canvas, const KRRect& box, int pitch, std::string_view text,
                       const TextStyle& style) {
  TextStyle roomy = style;
  roomy.isRoomy = true;
  // A line needs its whole pitch: 96 pixels at a pitch of 24 hold four lines, 95 only three.
  for (int y = box.top; y + pitch <= box.bottom && !text.empty(); y += pitch) {
    const std::string_view line = canvas.Fit(text, roomy, box.right - box.left);
    canvas.WriteCentred((box.left + box.right) / 2, y, line, style);
    text.remove_prefix(line.size());
  }
}

}  // namespace ktv
