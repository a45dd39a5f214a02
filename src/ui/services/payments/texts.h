// What several of the pay pop-ups say.
#pragma once

namespace ktv {

constexpr char kPaidButNotBooked[] = "钱已支付成功，后台订单提交失败，请联系前台!";
constexpr char kNotCancelled[] = "取消订单失败";

}  // namespace ktv
