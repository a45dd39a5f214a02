// VIP rooms: staff choose, call and report the venue's hostesses, who sign on with their cards.
#pragma once

#include <cstdint>
#include <string>

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kVipSelectView = 40, kVipHostessView = 41;
constexpr int kVipMenu = 29, kVipSpellMenu = 37, kVipCancelWorkMenu = 38;
constexpr uint32_t kVipMainPage = 0x60000000;
constexpr uint32_t kVipSelectPage = 0x70000000;
constexpr uint32_t MODULE_TOPMENU_VIPDETAIL = 0x0f600001;
constexpr uint32_t MODULE_TOPMENU_VIPBARGIRLREPORT = 0x0f600002;
constexpr uint32_t MODULE_TOPMENU_VIPROOMREPORT = 0x0f600003;
constexpr uint32_t kVipCancelWorkPopUp = 0x0f350007;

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
