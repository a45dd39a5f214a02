// The pages of a partner's venue management. Where one is configured they take the places of the drinks
// pages, and its staff get three pages of their own.
#pragma once

#include <cstdint>

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kDeviceCheckView = 74, kWaiterView = 75;
constexpr int kHostessComplaintMenu = 53, TOPMENUVIEW_TOVELTASTE = 60;
constexpr uint32_t kPartnerHostessPage = 0x9e000004;
constexpr uint32_t kDeviceCheckPage = 0x11100001;
constexpr uint32_t kWaiterPage = 0x11100002;
constexpr uint32_t kLoginForPartnerRoomPopUp = 0x0f140002;
constexpr uint32_t kLoginForPartnerCheckoutPopUp = 0x0f140003;
constexpr uint32_t kLoginForPartnerEarlyCheckoutPopUp = 0x0f140004;
constexpr uint32_t kLoginForPartnerBillPopUp = 0x0f140005;
constexpr uint32_t kLoginForPartnerFreeRoomPopUp = 0x0f140006;
constexpr uint32_t kLoginForPartnerGiftsPopUp = 0x0f140007;
constexpr uint32_t kLoginForPartnerOtherRoomsPopUp = 0x0f140008;
constexpr uint32_t kHostessComplaintPopUp = 0x0f370001;

struct WindowRecord;

void ConnectTovelRoom();                          // while the box starts, if there is a partner
void TakeTovelCard(intptr_t isSwiped, intptr_t);  // WM_TOVELCARDID: runs the command that has waited for it

void TovelDrinkMainViewCreate(WindowRecord& view);
void TovelDrinkTypeViewCreate(WindowRecord& view);
void TovelDrinkRecipeViewCreate(WindowRecord& view);
void TovelDrinkPeiSongOrTaoCanViewCreate(WindowRecord& view);
void TovelDrinkSeledViewCreate(WindowRecord& view);
void TovelDrinkBillViewCreate(WindowRecord& view);
void TovelDrinkOtherRoomViewCreate(WindowRecord& view);
void TovelGongGuanViewCreate(WindowRecord& view);
void CheckDeviceViewCreate(WindowRecord& view);
void WaiterRegistViewCreate(WindowRecord& view);
void TopMenuTovelTasteCreate(WindowRecord& menu);
void TopMenuGongGuanTouSuCreate(WindowRecord& menu);

}  // namespace ktv
