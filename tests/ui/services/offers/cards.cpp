#include "ui/services/offers/cards.h"

#include "ui/screen.h"

namespace ktv::tests {

// Its photo is missing or still on its way.
TEST_F(Panel, LeavesTheCornersOfACardWithoutAPhotoEmpty) {
  LoadPictures();
  const MemoryDC hotel(CreateCompatibleDCEx(ghDC, kHotelCard.width, kHotelCard.height)),
      show(CreateCompatibleDCEx(ghDC, kTicketCard.width, kTicketCard.height));
  BookingRoomDraw(hotel.get(), HotelRecord{}, {});
  BarleyNetDraw(show.get(), BarleyInfoRecord{}, {});
  for (HDC card : {hotel.get(), show.get()}) EXPECT_EQ(*PixelsOf(card, card->psd->xres - 10, 10), 0u);
}

}  // namespace ktv::tests
