// The pop-up that tells what is to be paid.
#include "ui/screen.h"
#include "ui/services/payments/payments.h"

namespace ktv::tests {
namespace {

class FeePopUp : public Panel {};

TEST_F(FeePopUp, APartnersBillGoesOnToHisPayment) {
  constexpr uint32_t kOpenUnpaid = 0x6900003A, kPay = 0x6900004A, kPartnerWeChat = 0x11309000;
  LoadPictures();
  WindowRecord &fee = gTopMenu[kPayOpenRoomMenu], &methods = gTopMenu[kPayPerformanceMenu];
  const SkinFile skin = MadeSkin("Payforopenroom");
  ParsePngHotspotFromHst(skin.bytes.get(), skin.size, fee, 1);
  const Hotspot& weChat = AddButton(methods, kPartnerWeChat, {100, 400, 200, 450});

  OpenPartnerFee(
      {{"应收金额 : 80元", "花单费 : 0元", "提现金额 : 0元", "提现手续费 : 0元", "合计应收 : 80元"},
       {Sale::kPartnersBill},
       {Sale::kPartnersBill}});
  See("partner-fee");
  EXPECT_FALSE(fee.Find(kOpenUnpaid)->wFlags & kLive);
  TapButton(fee, kPay);
  EXPECT_EQ(gpCurTopMenu, &methods);
  EXPECT_TRUE(weChat.wFlags & kLive);
}

}  // namespace
}  // namespace ktv::tests
