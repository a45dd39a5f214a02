// The lottery: three betting pages, the pop-up that switches between them and the one that orders a ticket.
#pragma once

#include <cstdint>

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kLotteryPayMenu = 42, kLotterySwitchMenu = 47;
constexpr uint32_t kTimeLotteryPage = 0x78000000;
constexpr uint32_t kQuickThreePage = 0x93000000;
constexpr uint32_t kTwoColourBallPage = 0x94000000;
constexpr uint32_t kLotteryAgreementPopUp = 0x0f360002;
constexpr uint32_t kLotterySwitchPopUp = 0x0f360006;

struct WindowRecord;

void ShiShiCaiViewCreate(WindowRecord& view);    // time lottery
void KuaisanViewCreate(WindowRecord& view);      // quick three
void ShuangSeQiuViewCreate(WindowRecord& view);  // two-colour ball
void LotteryPayPeTopMenuCreate(WindowRecord& menu);
void LotterySwitchTopMenuCreate(WindowRecord& menu);

// Room commands of the lottery service.
void TakeLotteryIssue(intptr_t text, intptr_t);   // 87: "gamecode:208 issue:N bdate:... edate:..."
void TakeLotteryResult(intptr_t text, intptr_t);  // 88: "status:1 orderno:X"
void TakeLotteryDraw(intptr_t text, intptr_t);    // 89: "gamecode:208 issue:N"

}  // namespace ktv
