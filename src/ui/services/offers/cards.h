// The offers' records, and what their cards and pages look like.
#pragma once

#include <cstdint>
#include <string_view>

#include "ktv/cloud/service_info.h"
#include "ui/lists/picture_store.h"

namespace ktv {

struct OfferPictureRecord {
  char file[128], rest[448];
};
static_assert(sizeof(OfferPictureRecord) == 576);

struct HotelRecord {
  char head[36], distance[32], price[16], name[128], suffix[16], address[256];
  char cImageID[256], cHotelType[256], phone[36], cLoadUrl[1024], tag[16];
};
static_assert(sizeof(HotelRecord) == 2072);

// ---- Cards, into the top left corner of a cleared context; on any thread

struct CardSize {
  int width, height;
};
constexpr CardSize kOfferCard = {256, 288}, kLargeOfferCard = {447, 380}, kHotelCard = {240, 350},
                   kTicketCard = {240, 270};

void DrawOfferCard(HDC to, const OfferPictureRecord& offer, const PictureWatcher& watcher);
void BookingRoomDraw(HDC to, const HotelRecord& hotel, const PictureWatcher& watcher);
void BarleyNetDraw(HDC to, const BarleyInfoRecord& show, const PictureWatcher& watcher);
void LotteryTicketDraw(HDC to, const LotteryTicketRecord& ticket, const PictureWatcher& watcher);

// ---- What the pages of a hotel and a show share with them

void OpenHotel(const HotelRecord& hotel);
void OpenShow(const BarleyInfoRecord& show);

// These services' pictures are PNG and BMP: another address counts as missing.
PictureState DrawServicePicture(HDC to, const KMRect& box, std::string_view address,
                                const PictureWatcher& watcher, Fitting fit = Fitting::kStretch);
void DrawEdgeAndCorners(HDC to, const KMRect& box);

enum OfferSkin { kEdge = 36, kShadow = 37, kBlueBar = 38, kHotSale = 43, kLongLine = 44 };
HDC SkinPictureOf(OfferSkin picture);  // null: the skin lacks it

int KRGetBarleyStatusIndex(int32_t code);     // -1: unknown
const char* KRGetBarleyStatus(int32_t code);  // null: unknown

}  // namespace ktv
