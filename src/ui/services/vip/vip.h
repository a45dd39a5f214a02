// VIP rooms: staff choose, call and report the venue's hostesses, who sign on with their cards.
#pragma once

#include <string>

namespace ktv {

struct WindowRecord;

void VIPMainViewCreate(WindowRecord& view);
void VIPSelViewCreate(WindowRecord& view);
void VIPRoomGirlViewCreate(WindowRecord& view);
void TopMenuVipCreate(WindowRecord& menu);  // dwTopID tells which: a hostess's details, or one of the reports
void VIPCancelWorkTopMenuCreate(WindowRecord& menu);

// The reports in other forms, which no registry holds: the room's as a page, a hostess's with its own skin.
void VIPRoomreportViewCreate(WindowRecord& view);
void TopMenuVipAppCreate(WindowRecord& menu);

int SetUseBarGirlCancelWork(int value);      // not 0: a hostess's card ends her work instead of beginning it
int CallStageWork(const std::string& card);  // 1: the server's answer is shown

}  // namespace ktv
