// The partner's kinds of drinks as large tiles. One opens the menu on that kind.

#include "device/gbk.h"
#include "ui/services/partner/pages.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

std::vector<TovelDrinkTypeInfo> types;

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  if (LevelsAbove() == 0) BeginAtChannels({});
  types = TovelDrinkTypes(gnIsPresent);
  view.lDBTotal = int(types.size());
  EnterLevel(view);
  SetPath(view, CurrentLevel().szNavigation);
  return 1;
}

void DrawType(const WindowRecord&, Canvas& canvas, int place, int index) {
  WriteOnTile(canvas, kTypeTiles, place, types[index].name);
}

void OpenType(WindowRecord&, int index) {
  gzTovelRecipeTypeNo = types[index].number;
  GoDeeper(kDrinkRecipeView, types[index].name, {.data = kFirstTypes});
}

void Leave(WindowRecord& view, int) { gnDrinkAccessType ? void(SwitchView(kMainView)) : GoBack(view); }

constexpr ListKey kKeys[] = {
    kPreviousPageKey, kNextPageKey, {kBackKeyId, Leave},
    kHomeKey,         kCartKey,     {.id = kTileKeyId, .run = OpenType, .isOfRecord = true}};
constexpr PagedList kList = TilePage(kKeys, kTypeTiles, DrawType);

}  // namespace

void TovelDrinkTypeViewCreate(WindowRecord& view) {
  SetUpPagedList(view, kList, {.Destroy = [](WindowRecord&) { types.clear(); }, .Initialize = Initialize});
}

}  // namespace ktv
