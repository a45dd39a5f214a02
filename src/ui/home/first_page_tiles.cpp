// The venue says which tiles the first page has; this asks it, and merges in what it publishes on line.

#include "ui/home/first_page_tiles.h"

#include <algorithm>
#include <map>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/lock.h"
#include "device/log.h"
#include "ktv/cloud/module_list.h"
#include "ktv/net/query.h"
#include "ktv/template.h"

namespace ktv {

TileLayout gDefaultTiles, gTemplateTiles;
SharedInt gnIsAddMemForMajor{0};

TileLayout& TilesInUse() { return gnThemeSelectID < 1 ? gDefaultTiles : gTemplateTiles; }

bool PictureSet::Step(int by) {
  const int count = int(pictures.size());
  if (count < 2) return false;
  current = ((current + by) % count + count) % count;
  return true;
}

namespace {

constexpr char kSource[] = "ui/first_page_tiles";

// The same questions for the default template (0) and for another one.
struct Questions {
  int templateId;

  std::string Tiles() const {
    return templateId ? CommandText("GetSelectedTemplateMainPageModuleInfo TemplateID:%d Ver:%d\r\n\r\n",
                                    templateId, 1)
                      : "GetMainPageModuleInfo\r\n\r\n";
  }
  std::string UniqueNumbers() const {
    return templateId ? CommandText("Get_Orvanee_TempPlateMoudle_UniqueNo TemplateID:%d Ver:%d\r\n\r\n",
                                    templateId, 1)
                      : CommandText("Get_Orvane_Module_UniqueNo nVersion:%d\r\n\r\n", 0);
  }
  std::string PictureSets() const {
    return templateId
               ? CommandText("GetSelectedTemplateNewSubModuleCnt TemplateID:%d Ver:%d\r\n\r\n", templateId, 1)
               : "GetNewSubModuleCnt\r\n\r\n";
  }
  std::string Pictures(int module) const {
    return templateId ? CommandText(
                            "GetSelectedTemplateNewSubModuleInfoFromModuleID ModuleID:%d TemplateID:%d "
                            "Ver:%d\r\n\r\n",
                            module, templateId, 1)
                      : CommandText("GetNewSubModuleInfoFromModuleID ModuleID:%d\r\n\r\n", module);
  }
};

PicturePtr CopyOf(const KRImage* picture) {
  if (!picture) return nullptr;
  PicturePtr copy(KRImageCreate());
  return KRCopyImage(picture, copy.get()) && copy->mBitmap ? std::move(copy) : nullptr;
}

TilePicture CopyOf(const TilePicture& from) {
  return {from.record,      from.source,        CopyOf(from.picture.get()),
          from.onlineIndex, from.nModuleDataID, from.nModuleDataType,
          from.name,        from.background};
}

TilePicture FromOnline(int index, int module, const PictureSet::Place& place) {
  const OnlineSubModuleInfo& online = gOnlineModules.list[index];
  TilePicture made;
  made.record = {};
  made.record.nModuleID = module;
  made.record.nSubModuleID = online.nSubModuleID;
  gbk::Copy(made.record.szSubModuleName, online.szModuleName);
  made.record.nBGIndex = index;
  made.record.nX = place.x;
  made.record.nY = place.y;
  made.record.nWidth = place.width;
  made.record.nHeight = place.height;
  made.record.nModuleNodeType = online.nModuleNodeType;
  made.source = kOnlinePicture;
  made.picture = CopyOf(gOnlineModules.pictures[index].get());
  made.onlineIndex = index + 1;
  made.nModuleDataID = online.nModuleDataID;
  made.nModuleDataType = online.nModuleDataType;
  made.name = online.szModuleName;
  made.background = online.szModuleBGpic;
  return made;
}

bool VenuePublishes() {
  LockGuard held(gOnLineSubModuleMutex);
  return !gOnlineModules.list.empty();
}

// What the venue publishes for this place leads the set.
void AddOnlinePictures(PictureSet& set) {
  if (!VenuePublishes()) return;
  const int position =
      QueryStatus(Ask::kVenue,
                  CommandText("GetNewADPositionIDFromModuleID TemplateID:%d ModuleID:%d Ver:%d\r\n\r\n", 0,
                              set.moduleId, 1))
          .value;
  if (position <= 0) return;
  LockGuard held(gOnLineSubModuleMutex);
  std::vector<TilePicture> online;
  for (int n = 0; n < int(gOnlineModules.list.size()); ++n) {
    if (gOnlineModules.list[n].nADPositionID == position && n < int(gOnlineModules.pictures.size()) &&
        gOnlineModules.pictures[n])
      online.push_back(FromOnline(n, set.moduleId, set.tiles.back()));
  }
  set.pictures.insert(set.pictures.begin(), std::make_move_iterator(online.begin()),
                      std::make_move_iterator(online.end()));
}

// A template's tile that stands exactly where a default tile with pictures does shows those as well.
void AddDefaultPictures(PictureSet& set) {
  for (const Tile& tile : gDefaultTiles.tiles) {
    const PictureSet::Place place = {tile.nX, tile.nY, tile.nWidth, tile.nHeight};
    if (place != set.tiles.back() || tile.set < 0) continue;
    for (const TilePicture& picture : gDefaultTiles.sets[tile.set].pictures)
      set.pictures.push_back(CopyOf(picture));
    return;
  }
}

// Brings the pictures that are not the template's own up to date. The one that is shown stays that.
void MergePictures(PictureSet& set, bool isDefault) {
  const auto goes = [&](const TilePicture& picture) {
    return picture.source == kOnlinePicture || (!isDefault && picture.source == kFromDefaultTemplate);
  };
  using Id = std::pair<TileSource, int>;
  const auto idOf = [](const TilePicture& picture) {
    return Id{picture.source, picture.record.nSubModuleID};
  };
  const Id shown = set.Current() ? idOf(*set.Current()) : Id{};
  std::map<Id, PicturePtr> loaded;
  for (TilePicture& picture : set.pictures)
    if (goes(picture)) loaded[idOf(picture)] = std::move(picture.picture);
  std::erase_if(set.pictures, goes);
  isDefault ? AddOnlinePictures(set) : AddDefaultPictures(set);
  set.current = 0;
  for (TilePicture& picture : set.pictures) {
    if (!picture.picture) picture.picture = std::move(loaded[idOf(picture)]);
    if (idOf(picture) == shown) set.current = int(&picture - set.pictures.data());
  }
}

// -1: the module has no pictures.
int LoadPictures(TileLayout& layout, const Tile& tile, const Questions& ask, int most) {
  std::vector<PictureSet>& sets = layout.sets;
  const PictureSet::Place place = {tile.nX, tile.nY, tile.nWidth, tile.nHeight};
  for (PictureSet& set : sets) {
    if (set.moduleId != tile.nModuleID) continue;
    set.tiles.push_back(place);
    return int(&set - sets.data());
  }
  if (int(sets.size()) >= most) return -1;
  auto records = Query<SubModule>(Ask::kVenue, ask.Pictures(tile.nModuleID));
  layout.isWhole &= records.answered;
  if (records.empty()) return -1;
  PictureSet set;
  set.moduleId = tile.nModuleID;
  set.tiles.push_back(place);
  for (const SubModule& record : records) {
    TilePicture picture;
    picture.record = record;
    picture.source = ask.templateId ? kFromTemplate : kFromDefaultTemplate;
    set.pictures.push_back(std::move(picture));
  }
  MergePictures(set, ask.templateId == 0);
  sets.push_back(std::move(set));
  return int(sets.size()) - 1;
}

TileLayout LoadTiles(const Questions& ask) {
  TileLayout layout;
  for (const MainPageModule& record : Query<MainPageModule>(Ask::kVenue, ask.Tiles()))
    layout.tiles.push_back({record});
  if (layout.tiles.empty()) return layout;
  const Status sets = QueryStatus(Ask::kVenue, ask.PictureSets());
  const int most = sets.value;
  layout.isWhole = sets.answered;
  for (Tile& tile : layout.tiles) {
    if (tile.nHasSubModule && most > 0) tile.set = LoadPictures(layout, tile, ask, most);
  }
  if (int(layout.sets.size()) < most)
    DebugLog(kSource, __LINE__,
             "子模块没有取完，重新赋值gpModuleRecord->iTotalSubModule， nSubModuleCnt = %d\n",
             int(layout.sets.size()));
  return layout;
}

void AskUniqueNumbers(const Questions& ask) {
  const auto numbers = Query<ModuleUniqueNo>(Ask::kVenue, ask.UniqueNumbers());
  if (numbers.answered) SetModuleUniqueNumbers(numbers.records());
}

Questions AboutChosenTemplate() { return {std::max<int>(gnThemeSelectID, 0)}; }

}  // namespace

// Another template says it in its own record.
bool GetMainPageMoveInfo() {
  constexpr int kOnePage = 1280;
  const Status state = QueryStatus(Ask::kVenue, "GetMainPageMoveState\r\n\r\n");
  gnMainPageMoveStat = std::max(state.value, 0);
  if (state.value <= 0) {
    const int step = QueryStatus(Ask::kVenue, "GetMainPageMoveStep\r\n\r\n").value;
    gnMainPageMoveStep = step > 0 ? step : kOnePage;
  }
  DebugLog(kSource, __LINE__, "MoveStat: %d, MoveStep: %d\r\n", int(gnMainPageMoveStat),
           int(gnMainPageMoveStep));
  return state.answered;
}

void LoadUniqueNumbers() { AskUniqueNumbers(AboutChosenTemplate()); }

void KRSetMainModuleInfo() {
  const Questions ask{0};
  AskUniqueNumbers(ask);
  gDefaultTiles = LoadTiles(ask);
}

TileLayout FetchTiles() {
  const Questions ask = AboutChosenTemplate();
  if (!ask.templateId) GetMainPageMoveInfo();
  return LoadTiles(ask);
}

void UpdateOnlineModuleListInfo() {
  {
    LockGuard held(gOnLineSubModuleMutex);
    gOnlineModules = std::exchange(gOnlineModulesUpdate, {});
  }
  for (PictureSet& set : gDefaultTiles.sets) MergePictures(set, true);
  if (gnThemeSelectID > 0)
    for (PictureSet& set : gTemplateTiles.sets) MergePictures(set, false);
  for (PictureSet& set : TilesInUse().sets) ShowCurrentPicture(set);
}

}  // namespace ktv
