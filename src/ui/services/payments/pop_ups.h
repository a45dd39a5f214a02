// What the pay pop-ups need of one another.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "ui/services/payments/purchase.h"
#include "ui/window/canvas.h"

namespace ktv {

constexpr char kPaidButNotBooked[] = "钱已支付成功，后台订单提交失败，请联系前台!";
constexpr char kNotCancelled[] = "取消订单失败";
constexpr uint32_t kPayHintColour = 0x79DE00;

void OpenPayMethods(Purchase purchase);
// A member's card has been swiped. False: this screen asks for none.
bool FeeTakesCard(WindowRecord& menu, const std::string& card);
bool MethodTakesCard(WindowRecord& menu, const std::string& card);

void EndOtherPayScreens();                                    // of the room's other boxes and phones
void RunAfter(int milliseconds, std::function<void()> then);  // on the message thread

// Line by line, each centred in the box; what has no room there is left out.
void WriteCentredLines(Canvas& canvas, const KRRect& box, int pitch, std::string_view text,
                       const TextStyle& style);

}  // namespace ktv
