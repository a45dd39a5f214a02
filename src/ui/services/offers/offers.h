// What the venue and its partners offer: pictures, hotels, lottery tickets and shows, as a row of cards; and
// the pages of one hotel and one show.
#pragma once

#include <cstdint>
#include <string_view>

namespace ktv {

// ---- Windows that nobody else opens
constexpr int CLIENTVIEW_BARLEYNETDETAIL = 16, kHotelView = 17;
constexpr uint32_t kHotelPage = 0x74000000;
constexpr uint32_t kShowDetailPage = 0x7c000000;

struct WindowRecord;

// Its id says which: kOffersPage, kHotelOffersPage, kLotteryOffersPage, kShowOffersPage.
void DiscountViewCreate(WindowRecord& view);
void InitDiscountHotspot(
    WindowRecord& view);  // at the start: back, home and the tabs of the shows' categories
void UpdateDiscountPageDraw(const WindowRecord& view);  // a page number, which the row does without

// Opened by a tap on a card.
void BookingRoomsDetailCreate(WindowRecord& view);
void BarleyNetDetailViewCreate(WindowRecord& view);

int KRGetBarleyType(std::string_view name);  // the ticket service's own number of a category, or -1

}  // namespace ktv
