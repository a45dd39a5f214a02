// The pages of a partner's venue management. Where one is configured they take the places of the drinks
// pages.
#pragma once

namespace ktv {

struct WindowRecord;

void TovelDrinkMainViewCreate(WindowRecord& view);
void TovelDrinkTypeViewCreate(WindowRecord& view);
void TovelDrinkRecipeViewCreate(WindowRecord& view);
void TovelDrinkPeiSongOrTaoCanViewCreate(WindowRecord& view);
void TovelDrinkSeledViewCreate(WindowRecord& view);
void TovelDrinkBillViewCreate(WindowRecord& view);
void TovelDrinkOtherRoomViewCreate(WindowRecord& view);

}  // namespace ktv
