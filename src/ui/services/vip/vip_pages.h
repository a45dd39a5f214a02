// What the three VIP pages share, and what those two share whose cards stand on a band.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "ui/lists/card_page.h"
#include "ui/window/canvas.h"

namespace ktv {

// Buttons of their one skin.
enum VipCommand : uint32_t { kVipBack = 0, kVipPrevious = 5, kVipNext = 6, kVipLogOut = 0x11304000 };

enum VipPictureNumber { kShade, kDefaultPhoto, kFreeBadge, kBusyBadge, kSelectedBadge };
HDC VipPicture(VipPictureNumber number);  // while a VIP page is open; null: the skin lacks it

void BackToVipMain();  // the staff number stays; it goes with every other way out

// ---- Pages of cards

constexpr int kFirstVipSlot = 156, kVipPlaces = 12, kVipPlacesBefore = 4;

void SetUpVipCardPage(WindowRecord& view, ColumnBand& band, WindowSlots own);  // Destroy comes from here
// Once the page has its records and its text.
void StartVipCards(WindowRecord& view, ColumnBand::Content content, void (*turned)());
// In Draw: hides all buttons but those around the cards, and draws these, the way here and the staff number.
void DrawAroundCards(WindowRecord& view);
void UploadAroundCards();  // after more was drawn into the pages' layer

// A page's records, converted from those of an old server.
template <typename Record>
void TakeRecords(WindowRecord& view, const std::vector<Record>& records) {
  view.pData.reset(std::calloc(records.size(), sizeof(Record)));
  view.lDBTotal = view.pData ? int32_t(records.size()) : 0;
  std::copy_n(records.begin(), view.lDBTotal, static_cast<Record*>(view.pData.get()));
}

}  // namespace ktv
