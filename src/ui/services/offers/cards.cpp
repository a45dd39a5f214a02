/*
 * Draws the cards of the offers, hotels, shows and lottery tickets into a context the caller has
 * cleared, and holds helpers that the detail pages share. A card is built from the bottom up: its
 * picture, then the shadow and edge, then badge or texts, so the order of the calls decides what
 * covers what. Service pictures come by address through a watcher and may not be there yet. Skin
 * pictures come from SkinPictureOf, which makes their contexts on first use and keeps them under a
 * lock, because cards may be drawn on several threads.
 */
#include "ui/services/offers/cards.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <string>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/servers.h"
#include "ui/window/canvas.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/krdc.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/offer_cards";
constexpr size_t kLongestText = 20;
constexpr uint32_t kWhite = 0xFFFFFFFF;

// The order matters: a code's place here is also the index of its badge in gBarleyNetInfo. Code 7
// stands at place 2 and so takes badge 2.
constexpr struct {
  int32_t code;
  const char* label;
} kStates[] = {{2, "待定"}, {3, "售票中"}, {7, "预定"}, {8, "预售"}};

enum HotelIcon { kPhoneIcon = 1, kPriceIcon, kLocationIcon };

// Multiplies before it divides, as these are integers: an icon 20 wide at 4/5 becomes 16, while 4
// / 5 taken first would give 0.
void DrawIcon(HDC to, int x, int y, HotelIcon which, int times, int part) {
  const PicDcInfo& icon = gBookingRoomsDcInfo_st[which];
  LayScaled(to, {x, y, icon.nWidth * times / part, icon.nHeight * times / part}, icon.hDC);
}

void DrawOfferShadow(HDC to) {
  const HDC shadow = SkinPictureOf(kShadow);
  if (!shadow) return;
  // The shadow keeps its proportions at the card's full width: one of 128 by 50 becomes 256 by
  // 100. The limit keeps its top from going above the card.
  const int height = std::min(HeightOf(shadow) * kOfferCard.width / WidthOf(shadow), kOfferCard.height);
  LayScaled(to, {0, kOfferCard.height - height, kOfferCard.width, height}, shadow);
}

void DrawHotelTexts(HDC to, const HotelRecord& hotel) {
  const int font = LanguageFont(0);
  const TextStyle small = {font, 16, 0xFF787878};
  auto cut = [](const auto& field) { return Shorten(gbk::Field(field), kLongestText); };
  Canvas canvas(to);
  DrawIcon(to, 10, 248, kPriceIcon, 4, 5);
  canvas.Write(32, 245, cut(hotel.price), {font, 20, 0xFFD2D2D2, true}, kHotelCard.width);
  const TextStyle large = {font, 20, kWhite, true};
  canvas.Write(10, 280, canvas.Limited(gbk::Field(hotel.name), large, kLongestText), large, 236);
  LayScaled(to, {10, 313, kHotelCard.width - 10, 1}, SkinPictureOf(kLongLine));
  DrawIcon(to, 10, 323, kPhoneIcon, 2, 3);
  canvas.Write(30, 323, cut(hotel.phone), small, kHotelCard.width);
  const std::string distance = cut(hotel.distance);
  // The distance ends at 235 whatever its length, and its icon starts 15 to the left of it: a text
  // 60 wide starts at 175, the icon at 160.
  const int width = canvas.Width(distance, small);
  canvas.Write(235 - width, 323, distance, small, kHotelCard.width);
  DrawIcon(to, 220 - width, 323, kLocationIcon, 2, 3);
}

}  // namespace

HDC SkinPictureOf(OfferSkin picture) {
  static std::mutex lock;
  static std::map<OfferSkin, MemoryDC> made;
  std::lock_guard held(lock);
  // A picture the skin lacks leaves an empty entry, so the next call tries again. Entries are not
  // erased, which keeps a returned handle usable after the lock is released.
  MemoryDC& context = made[picture];
  if (!context && gpPngPic[picture]) context.reset(CreateCompatibleDCExFromImage(ghDC, gpPngPic[picture]));
  return context.get();
}

PictureState DrawServicePicture(HDC to, const KMRect& box, std::string_view address,
                                const PictureWatcher& watcher, Fitting fit) {
  // The lower-case copy serves the comparison alone; the address is passed on as it came. An empty
  // one matches neither ending and is missing without a call to DrawPicture.
  const std::string lower = gbk::Lower(address);
  if (!lower.ends_with("png") && !lower.ends_with("bmp")) return PictureState::kMissing;
  return DrawPicture(to, box, address, watcher, {.fit = fit});
}

void DrawEdgeAndCorners(HDC to, const KMRect& box) {
  constexpr int kInsideSecond = 33;
  const auto [x, y, w, h] = box;
  // A skin without the edge still gets its corners treated.
  if (HDC edge = SkinPictureOf(kEdge))
    KRBitBltEx(to, x, y, w, h, kInsideSecond, edge, 0, 0, WidthOf(edge), HeightOf(edge), to, x, y, w, h, 0,
               255);
  PhoneAppendMediaQRCircle(to, x, y, w, h, 1);
}

int KRGetBarleyStatusIndex(int32_t code) {
  const auto found = std::ranges::find_if(kStates, [code](const auto& state) { return state.code == code; });
  return found == std::end(kStates) ? -1 : int(found - kStates);
}

const char* KRGetBarleyStatus(int32_t code) {
  const int index = KRGetBarleyStatusIndex(code);
  return index < 0 ? nullptr : kStates[index].label;
}

void DrawOfferCard(HDC to, const OfferPictureRecord& offer, const PictureWatcher& watcher) {
  const auto [width, height] = gnVerIsTamsel ? kLargeOfferCard : kOfferCard;
  const std::string file(gbk::Cut(gbk::Field(offer.file), sizeof offer.file - 1));
  const std::string address = CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), "YouHui", file.c_str());
  const PictureState state = DrawPicture(to, {0, 0, width, height}, address, watcher);
  // The log hears of a missing picture alone, but the grey ground goes in for any state other than
  // kThere, so that shadow and caption have something to lie on.
  if (state == PictureState::kMissing)
    KRDebugFunction(kSource, __LINE__, "Get_LoginPhoto KRImageLoadSync == NULL");
  if (state != PictureState::kThere) ClearArea(to, {0, 0, width, height}, 0xFF808080);
  if (!gnVerIsTamsel) DrawOfferShadow(to);
  PhoneAppendMediaQRCircle(to, 0, 0, width, height, 1);
  // The large card ends here: it has neither shadow nor caption.
  if (gnVerIsTamsel) return;
  Canvas canvas(to);
  const TextStyle style = {LanguageFont(0), 20, 0xFFE5E5E5, true, true};
  // The caption is the file's name up to its first dot: "summer.v2.png" gives "summer". Without a
  // dot, find returns npos and the whole name stays.
  const std::string caption = file.substr(0, file.find('.'));
  canvas.Write(10, 254, canvas.Fit(caption, style, width - 10), style, width);
}

void BookingRoomDraw(HDC to, const HotelRecord& hotel, const PictureWatcher& watcher) {
  constexpr KMRect kWhole = {0, 0, kHotelCard.width, kHotelCard.height};
  DrawServicePicture(to, kWhole, gbk::Field(hotel.cImageID), watcher);
  LayScaled(to, {0, 190, kWhole.w, 160}, SkinPictureOf(kShadow));
  DrawEdgeAndCorners(to, kWhole);
  const std::string badge(gbk::Field(hotel.cHotelType));
  // The badge is laid at its own size over picture and edge. A hotel with an empty badge field is
  // logged too, since an empty address counts as missing.
  if (DrawServicePicture(to, kWhole, badge, watcher, Fitting::kOwnSize) == PictureState::kMissing)
    DebugLog(kSource, __LINE__, "ERROR: pHotel.cHotelType: %s", badge.c_str());
  DrawHotelTexts(to, hotel);
}

void BarleyNetDraw(HDC to, const BarleyInfoRecord& show, const PictureWatcher& watcher) {
  constexpr KMRect kWhole = {0, 0, kTicketCard.width, kTicketCard.height};
  DrawServicePicture(to, kWhole, gbk::Field(show.poster), watcher);
  if (HDC shadow = SkinPictureOf(kShadow)) LayAt(to, 0, kWhole.h - HeightOf(shadow), shadow);
  DrawEdgeAndCorners(to, kWhole);
  // An unknown status gives -1 and must not reach gBarleyNetInfo as an index.
  if (const int state = KRGetBarleyStatusIndex(show.status); state >= 0)
    LayAt(to, 0, 0, gBarleyNetInfo[state].hDC);
  const TextStyle style = {LanguageFont(0), 20, kWhite, true};
  Canvas canvas(to);
  canvas.Write(10, 241, canvas.Limited(gbk::Field(show.name), style, kLongestText), style, 236);
}

// The front lies on the ground at their own sizes, and both together fill the card.
void LotteryTicketDraw(HDC to, const LotteryTicketRecord& ticket, const PictureWatcher& watcher) {
  constexpr int kFrontTop = 16;
  auto pictureOf = [&](const auto& address) {
    return PictureAt(gbk::Field(address), {1024, 1024}, watcher, {.fit = Fitting::kOwnSize}).picture;
  };
  const Picture ground = pictureOf(ticket.ground), front = pictureOf(ticket.front);
  if (front) {
    const int frontWidth = WidthOf(front), frontHeight = HeightOf(front) + kFrontTop;
    // The ground sets the size of the whole. Without one, the front and the 16 above it do: a
    // front of 200 by 184 makes 200 by 200.
    const int width = ground ? WidthOf(ground) : frontWidth, height = ground ? HeightOf(ground) : frontHeight;
    if (const MemoryDC both{CreateCompatibleDCEx(nullptr, width, height)}) {
      LayAt(both.get(), 0, 0, ground.get());
      // A front that would stick out of the ground is left out: 260 high needs 276, too much for a
      // ground of 270.
      if (frontWidth <= width && frontHeight <= height) LayAt(both.get(), 0, kFrontTop, front.get());
      LayScaled(to, {0, 0, kTicketCard.width, kTicketCard.height}, both.get());
    }
  }
  // Laid straight on the card after the scaling, so the mark keeps its own size, and it shows even
  // when the ticket has no front.
  if (ticket.isHot) LayAt(to, 0, 0, SkinPictureOf(kHotSale));
}

}  // namespace ktv
