// Pages of large tiles: the channels of the menu, the types of a channel, and the offers for opening a room.

#include <algorithm>
#include <ctime>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/partner_link.h"
#include "ui/services/drinks/drink_page.h"
#include "ui/services/partner/partner.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

int gnCurRoomActivityIndex = 0, gnRoomActivityRuleTime = 0;
time_t gtRoomActivityStartTime = 0;

namespace {

constexpr CellButtons kChannelTiles = {kFirstTile, 48, {40, 100, 635, 200}, 2, {605, 110}};
constexpr CellButtons kOfferTiles = {kFirstTile, 55, kChannelTiles.first, 2, kChannelTiles.pitch};

template <const CellButtons& tiles>
void DrawCategory(const WindowRecord& view, Canvas& canvas, int place, int index) {
  WriteOnTile(canvas, tiles, place, gbk::Field(view.Records<DrinkCategoryRecord>()[index].szName));
}

template <int& chosen, int next>
void OpenCategory(WindowRecord& view, int index) {
  const DrinkCategoryRecord& category = view.Records<DrinkCategoryRecord>()[index];
  gnRecipeTypeID = 0;  // a channel that is opened has no kind yet
  chosen = category.dwID;
  GoDeeper(next, PathWith(gbk::Field(category.szName)));
}

void Destroy(WindowRecord&) { ForgetPayment(); }

// ---- Channels

std::string PathOfChannels() {
  const bool isFirst = LevelsAbove() == 1;
  const std::string above = PathAbove();
  if (!gnIsPresent) return above + (isFirst ? "点单" : " >点单");
  if (!gnIsOtherRoom) return above + (isFirst ? ">> 赠送 本包" : " > 赠送 本包");
  return (isFirst ? ">>" : " >") + above + "  赠送 " + gszOtherRoomName;
}

int AskChannels(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  if (LevelsAbove() == 0) BeginAtChannels({});
  view.Take(RecipeChannels());
  if (!*CurrentLevel().szNavigation) gbk::Copy(CurrentLevel().szNavigation, PathOfChannels());
  EnterLevel(view);
  SetPath(view, CurrentLevel().szNavigation);
  return 1;
}

void LeaveChannels(WindowRecord& view, int) {
  BeganAtChannels() ? void(SwitchView(kMainView)) : GoBack(view);
}

constexpr ListKey kChannelKeys[] = {
    kPreviousPageKey,
    kNextPageKey,
    {kBackKeyId, LeaveChannels},
    kLogOutKey,
    kHomeKey,
    kCartKey,
    kSearchKey,
    {.id = kTileKeyId, .run = OpenCategory<gnRecipeChannelsID, kDrinkTypeView>, .isOfRecord = true}};
constexpr PagedList kChannels = TilePage(kChannelKeys, kChannelTiles, DrawCategory<kChannelTiles>);

// ---- Types

int AskTypes(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  view.Take(RecipeTypes(gnRecipeChannelsID, MenuOfVisit()));
  EnterLevel(view);
  SetPath(view, CurrentLevel().szNavigation);
  return 1;
}

constexpr ListKey kTypeKeys[] = {
    kPreviousPageKey,
    kNextPageKey,
    kBackKey,
    kLogOutKey,
    kHomeKey,
    kCartKey,
    kSearchKey,
    {.id = kTileKeyId, .run = OpenCategory<gnRecipeTypeID, kDrinkRecipeView>, .isOfRecord = true}};
constexpr PagedList kTypes = TilePage(kTypeKeys, kTypeTiles, DrawCategory<kTypeTiles>);

// ---- Offers

int AskOffers(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  view.Take(Query<RoomActivityRecord>(Ask::kBusiness, CommandText("GetRoomFeeRule RoomIP:%s", m_szMyIP)));
  view.lCurData = 0;
  SetPath(view, "房台类别");
  return 1;
}

void DrawOffer(const WindowRecord& view, Canvas& canvas, int place, int index) {
  WriteOnTile(canvas, kOfferTiles, place, gbk::Field(view.Records<RoomActivityRecord>()[index].szName), 32);
}

void PayForOffer(WindowRecord&, int index) {
  constexpr time_t kVenueZoneSeconds = 8 * 3600;
  CloseTopMenu();
  ForgetPayment();
  gnCurRoomActivityIndex = index;
  gnRoomActivityRuleTime = gnStandCustmerTime;
  // None while nobody has set the clock, as where a room is opened without an offer.
  gtRoomActivityStartTime = std::max<time_t>(time(nullptr) - kVenueZoneSeconds, 0);
  OpenTopMenu(kPayOpenRoomMenu, {.top = kPayOpenRoomPopUp});
}

constexpr ListKey kOfferKeys[] = {
    kPreviousPageKey, kNextPageKey, kBackKey,
    kLogOutKey,       kHomeKey,     {.id = kTileKeyId, .run = PayForOffer, .isOfRecord = true}};
constexpr PagedList kOffers = TilePage(kOfferKeys, kOfferTiles, DrawOffer);

}  // namespace

void NewDrinkChannelViewCreate(WindowRecord& view) {
  if (GetTovelServer()) return TovelDrinkTypeViewCreate(view);
  SetUpPagedList(view, kChannels, {.Destroy = Destroy, .Initialize = AskChannels});
}

void NewDrinkTypeViewCreate(WindowRecord& view) {
  SetUpPagedList(view, kTypes, {.Destroy = Destroy, .Initialize = AskTypes});
}

void OpenRoomCategoryViewCreate(WindowRecord& view) {
  SetUpPagedList(view, kOffers, {.Destroy = Destroy, .Initialize = AskOffers});
}

}  // namespace ktv
