// The lottery: three betting pages, the pop-up that switches between them and the one that orders a ticket.
#pragma once

#include <cstdint>

namespace ktv {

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
