// The pages of a partner's venue management. Where one is configured they take the places of the drinks
// pages, and its staff get three pages of their own.
#pragma once

#include <cstdint>

namespace ktv {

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
