// A row of cards that the guest pushes sideways: the venue's own offers, hotels, lottery tickets or shows.

#include <algorithm>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/draw_codes.h"
#include "ktv/net/servers.h"
#include "ui/lists/band_pen.h"
#include "ui/lists/card_page.h"
#include "ui/lists/list_frame.h"
#include "ui/services/offers/cards.h"
#include "ui/services/offers/categories.h"
#include "ui/services/offers/offers.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"
#include "widget/krdc.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/offers_page";
// The pitch is a card's width and the gap after it: 256 + 24 for the offers, 447 + 24 for the
// large ones. Hotels and tickets are 240 wide and so stand 40 apart.
constexpr int kLeft = 40, kPitch = 280, kLargePitch = 471, kFirstCardSlot = 271, kTabsSlot = 283;

// The cards' buttons: this command and the card's place, from the one that has just left the screen.
constexpr uint32_t kCardButtons = 0xf1700000, kPlaces = 7;
// The unsigned difference makes one test do for both ends: a smaller command wraps to a huge
// number, and 0xf1700006 is the last that counts.
bool IsCard(uint32_t command) { return command - kCardButtons < kPlaces; }

WindowRecord& View() { return gClientView[kOffersView]; }
bool HasTabs() { return View().dwModuleID == kShowOffersPage; }
bool HasLargeCards() { return View().dwModuleID == kOffersPage && gnVerIsTamsel; }

// ---- The row

ColumnBand* row = nullptr;  // of the kind that was opened last
// Set when the page is created and cleared by the first full show, so that later ones do not slide
// the row in again.
bool isEntering = false;

// Each set of template arguments has a static band of its own, made on first use and kept until
// the program ends, so `row` may point to it. With 4 whole cards it has 12 places, 4 of them
// before the first on screen.
template <int top, CardSize card, int pitch = kPitch, int whole = 4>
ColumnBand& BandOf() {
  static ColumnBand band("offers", {.rows = 1,
                                    .left = kLeft,
                                    .top = top,
                                    .width = card.width,
                                    .height = card.height,
                                    .pitch = pitch,
                                    .slot = kFirstCardSlot,
                                    .places = 3 * whole,
                                    .before = whole,
                                    .fling = {.cap = 60},
                                    .stretch = 200,
                                    .flingStopsAtEnd = true,
                                    .restAtEnd = 176});
  return band;
}

ColumnBand& BandOfKind(uint32_t kind) {
  if (kind == kHotelOffersPage) return BandOf<150, kHotelCard>();
  if (kind == kLotteryOffersPage) return BandOf<200, kTicketCard>();
  // The top of 201 differs from the lottery's 200, which gives the shows a separate band although
  // the cards have the same size.
  if (kind == kShowOffersPage) return BandOf<201, kTicketCard>();
  return HasLargeCards() ? BandOf<120, kLargeOfferCard, kLargePitch, 2>() : BandOf<180, kOfferCard>();
}

// ---- Its cards

struct Cards {
  int count = 0;
  ColumnBand::Painter paint;
  std::function<void(int card)> open;  // empty: they are only looked at
};
// Belongs to the cards now in the row. When it is empty, their buttons are not live and TapCard
// does nothing.
std::function<void(int card)> openCard;

template <typename Record>
Cards CardsOf(std::vector<Record> records, void (*draw)(HDC, const Record&, const PictureWatcher&),
              void (*open)(const Record&, int card) = nullptr) {
  // Painter and opener share the records, which live until the last of the two is gone, even if
  // the page has let go of the other. They are const, so several threads may read them at once.
  const auto shared = std::make_shared<const std::vector<Record>>(std::move(records));
  const PictureWatcher watcher = CardWatcher(View());
  Cards cards = {int(shared->size()), [=](HDC to, int n) { draw(to, (*shared)[size_t(n)], watcher); }, {}};
  if (open) cards.open = [=](int n) { open((*shared)[size_t(n)], n); };
  return cards;
}

template <typename Record>
std::vector<Record> AskAll(Ask whom, std::string_view request) {
  const auto answer = Query<Record>(whom, request);
  return {answer.begin(), answer.end()};
}

// The betting page gets the card's number as its mode; the record itself is not needed.
void OpenBetting(const LotteryTicketRecord&, int card) {
  SwitchView(CLIENTVIEW_VIEWSHISHICAI,
             {.mode = card, .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole), .caption = "彩票"});
}

Cards AskCards(WindowRecord& view) {
  constexpr int kHotelsVersion = 2;
  switch (view.dwModuleID) {
    case kHotelOffersPage:
      // The record type is named here because it cannot be deduced from a lambda passed for a
      // function pointer.
      return CardsOf<HotelRecord>(
          AskAll<HotelRecord>(
              Ask::kCloudSongs,
              CommandText("GetRoomHotelsListInfo Ip:%s VersionId:%d\r\n\r\n", m_szMyIP, kHotelsVersion)),
          BookingRoomDraw, [](const HotelRecord& hotel, int) { OpenHotel(hotel); });
    case kLotteryOffersPage:
      GetLotteryTicketInfo(kReload);
      // Moving the tickets out empties the shared list, so each visit has to load it anew, as the
      // line above does.
      return CardsOf(std::move(gpLotteryTicket), LotteryTicketDraw, OpenBetting);
    case kShowOffersPage:
      return CardsOf<BarleyInfoRecord>(AskShows(view), BarleyNetDraw,
                                       [](const BarleyInfoRecord& show, int) { OpenShow(show); });
    default:
      return CardsOf(AskAll<OfferPictureRecord>(Ask::kVenue, "Get_YouHuiPic\r\n\r\n"), DrawOfferCard);
  }
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  KRDebugFunction(kSource, __LINE__, "Discount Initialize start");
  // Comes first, so that motions end before the cards are replaced.
  EndMotions();
  Cards cards = AskCards(view);
  if (cards.count == 0) KRDebugFunction(kSource, __LINE__, "Get YouHui Picture error.");
  // TapCard checks against this total, so it must match the records that openCard was made with.
  view.lDBTotal = cards.count;
  openCard = std::move(cards.open);
  // One more than a page holds, because a row pushed sideways can show parts of two cards at its
  // ends: 5 for a page size of 4, 3 for 2. With no cards the page still starts, with an empty row.
  StartCards(view, {.columns = cards.count, .onScreen = view.lPageSize + 1, .paint = std::move(cards.paint)});
  KRDebugFunction(kSource, __LINE__, "End DiscountViewInitialize.");
  return 1;
}

// ---- Drawing

void UploadAroundCards() {
  UploadEdge();
  // The shows' tabs are copied out of the drawn page into a slot of their own, so that
  // PutAroundCards can move them along with the page.
  if (HasTabs())
    GFX3D_Image_Update(gh3DImage[kTabsSlot], ghScrWithOutBGMemDC, 0, kCategoriesTop, kPanelWidth,
                       CategoriesHeight());
}

void UpdateButton(Hotspot& button) {
  // The tabs stay among the window's buttons for the other kinds of offers too, so they are live
  // with the shows alone; the chosen one looks held down.
  if (const auto category = CategoryOfTab(button.dwID))
    return SetLiveIf(button, HasTabs(), *category == gnBarleyTypeIndex ? kHeld : kNormal);
  SetLiveIf(button, !IsCard(button.dwID) || openCard);
}

int Draw(WindowRecord& view, int target) {
  if (target == kButtonsOnly) return 0;
  // The buttons' states have to be settled before the next call draws them.
  for (Hotspot& button : view.Hotspots()) UpdateButton(button);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  DrawPageCounter(0, 0);
  DrawCardPage();
  return 1;
}

void PutAroundCards(float shift, float opacity, float depth) {
  if (HasTabs()) PutObject(kTabsSlot, shift, kCategoriesTop, opacity, depth);
  PutEdge(shift, opacity, depth);
}

// The row slides in once a visit.
void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  // A card's button is just an area to tap, so pressing it changes nothing on the screen.
  if (button && IsCard(button->dwID)) return;
  // The exchange comes last, so a button or another code does not use up the entrance. On the
  // first full show it returns true and the code stays as it is; on the next it returns false and
  // the code becomes kShowAgain.
  const bool hasEntered = !button && (code & 0xFFFF) == kShowWhole && !std::exchange(isEntering, false);
  ShowCardPage(view, button, hasEntered ? kShowAgain : code);
}

// ---- The pen and its commands

BandPen Pen() {
  const BandShape& shape = row->Shape();
  return {.band = []() -> ColumnBand& { return BandOfKind(View().dwModuleID); },
          .top = 144,
          .bottom = 530,
          .itemsTop = shape.top - 1,
          .itemsBottom = shape.top + shape.height + 1,
          .flingMessage = DRAWMSG_DISCOUNTMOVE};
}

void ChooseCategory(WindowRecord& view, int category) {
  if (category == gnBarleyTypeIndex) return KRDebugFunction(kSource, __LINE__, "same gnBarleyTypeIndex");
  // Set before Initialize, because AskShows filters by it. Drawing and showing follow once the new
  // cards are in.
  gnBarleyTypeIndex = category;
  DebugLog(kSource, __LINE__, "gnBarleyTypeIndex ============= %d", category);
  view.Initialize();
  view.Draw();
  view.Show();
}

void TapCard(const WindowRecord& view, int card) {
  // The buttons are there whether or not a card lies under them, so a tap may mean a place before
  // the first card or after the last.
  if (!openCard || card < 0 || card >= view.lDBTotal) return;
  gnBGIndex = 0;
  const auto open = openCard;  // keeps the records while the page goes
  open(card);
}

void GoBack() {
  if (HasLargeCards()) gnCurLable = 0;
  LeavePage();
}

int RunCommand(WindowRecord& view, uint32_t command) {
  DebugLog(kSource, __LINE__, "dwID ================ 0x%x", command);
  if (const auto category = CategoryOfTab(command)) ChooseCategory(view, *category);
  // Button 0 stands for the card that has just left on the left: if the first on screen is card 4,
  // button 0 is card 3 and button 1 is card 4.
  if (IsCard(command)) TapCard(view, row->First() + int(command - kCardButtons) - 1);
  if (command == kBackCommand) GoBack();
  if (command == kHomeCommand) LeaveForFirstPage();
  return 1;
}

// ---- Its life

void InitBaseHotSpot(WindowRecord& view, const BandShape& shape) {
  for (uint32_t place = 0; place < kPlaces; ++place) {
    // Place 0 lies one pitch to the left of the row: at 40 - 280 = -240, with place 1 at 40. The
    // top is turned from the screen's measure into the window's.
    const int left = shape.left + (int(place) - 1) * shape.pitch, top = shape.top - view.rcWindow.top;
    Hotspot& card = view.Hotspots().emplace_front();
    card.dwID = kCardButtons + place;
    card.wFlags = kLive | kStateFrame;
    card.rcHotspot = {left, top, left + shape.width, top + shape.height};
  }
}

void Destroy(WindowRecord& view) {
  DropPictureSlot(kTabsSlot);
  openCard = nullptr;
  // The next creation adds the card buttons again, so they would pile up if they stayed. The tabs
  // are kept, since they are not made there.
  view.Hotspots().remove_if([](const Hotspot& button) { return IsCard(button.dwID); });
}

}  // namespace

void DiscountViewCreate(WindowRecord& view) {
  // Comes first, as everything below reads the band. The module id must already say which kind is
  // being opened.
  row = &BandOfKind(view.dwModuleID);
  const WindowSlots own = {
      .Destroy = Destroy,
      .Initialize = Initialize,
      .LBtnUp = [](WindowRecord& page, uint32_t tick, int x, int y) { BandLBtnUp(Pen(), page, tick, x, y); },
      .LBtnDown = [](WindowRecord& page, uint32_t tick, int x,
                     int y) { BandLBtnDown(Pen(), page, tick, x, y); },
      .MouseMove = [](WindowRecord& page, uint32_t tick, int x,
                      int y) { BandMouseMove(Pen(), page, tick, x, y); },
      .HandleLBtnUp = RunCommand,
      .Draw = Draw,
      .Show = Show,
      .RecordOf = [](const WindowRecord& page,
                     const Hotspot& button) { return BandRecordOf(Pen(), page, button); }};
  SetUpCardPage(view, *row, {.upload = UploadAroundCards, .put = PutAroundCards, .cardsFade = false}, own);
  // 4 cards, or 2 of the large ones; Initialize reads this when it starts the cards.
  view.lPageSize = row->Shape().before;
  // The large cards start without the entrance, so even their first full show counts as a repeat.
  isEntering = !HasLargeCards();
  InitBaseHotSpot(view, row->Shape());
  if (HasTabs()) MakePictureSlot(kTabsSlot, kPanelWidth, CategoriesHeight());
  KR3D_UpdateBGSurface();
}

void InitDiscountHotspot(WindowRecord& view) {
  AddBackAndHome(view);
  InitBarleyNetHotSpot(view);
}

void UpdateDiscountPageDraw(const WindowRecord& view) {
  constexpr int kOnPage = 5;
  // Counts pages from 1 and rounds their number up: 12 cards make (12 + 4) / 5 = 3 pages, and card
  // 5 is on page 2.
  DrawPageCounter(view.lCurData / kOnPage + 1, (view.lDBTotal + kOnPage - 1) / kOnPage);
}

}  // namespace ktv
