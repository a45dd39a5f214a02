// The venue says which tiles the first page has; this asks it, and merges in what it publishes on line.

#include "ui/home/first_page_tiles.h"

#include <algorithm>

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

// What the venue publishes for this place leads the set.
void AddOnlinePictures(PictureSet& set) {
  if (gOnlineModules.list.empty()) return;
  const int position =
      QueryStatus(Ask::kVenue,
                  CommandText("GetNewADPositionIDFromModuleID TemplateID:%d ModuleID:%d Ver:%d\r\n\r\n", 0,
                              set.moduleId, 1))
          .value;
  if (position <= 0) return;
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

// Brings the pictures that are not the template's own up to date. gOnLineSubModuleMutex is held.
void MergePictures(PictureSet& set, bool isDefault) {
  std::erase_if(set.pictures, [&](const TilePicture& picture) {
    return picture.source == kOnlinePicture || (!isDefault && picture.source == kFromDefaultTemplate);
  });
  isDefault ? AddOnlinePictures(set) : AddDefaultPictures(set);
  if (set.current >= int(set.pictures.size())) set.current = 0;
}

// -1: the module has no pictures.
int LoadPictures(std::vector<PictureSet>& sets, const Tile& tile, const Questions& ask, int most) {
  const PictureSet::Place place = {tile.nX, tile.nY, tile.nWidth, tile.nHeight};
  for (PictureSet& set : sets) {
    if (set.moduleId != tile.nModuleID) continue;
    set.tiles.push_back(place);
    return int(&set - sets.data());
  }
  if (int(sets.size()) >= most) return -1;
  auto records = Query<SubModule>(Ask::kVenue, ask.Pictures(tile.nModuleID));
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
  const int most = QueryStatus(Ask::kVenue, ask.PictureSets()).value;
  LockGuard online(gOnLineSubModuleMutex);
  for (Tile& tile : layout.tiles) {
    if (tile.nHasSubModule && most > 0) tile.set = LoadPictures(layout.sets, tile, ask, most);
  }
  if (int(layout.sets.size()) < most)
    DebugLog(kSource, __LINE__,
             "子模块没有取完，重新赋值gpModuleRecord->iTotalSubModule， nSubModuleCnt = %d\n",
             int(layout.sets.size()));
  return layout;
}

void LoadUniqueNumbers(const Questions& ask) {
  SetModuleUniqueNumbers(Query<ModuleUniqueNo>(Ask::kVenue, ask.UniqueNumbers()).records());
}

// How the default template's strip moves; another template says it in its own record.
void GetMainPageMoveInfo() {
  constexpr int kOnePage = 1280;
  const int state = QueryStatus(Ask::kVenue, "GetMainPageMoveState\r\n\r\n").value;
  gnMainPageMoveStat = std::max(state, 0);
  if (state <= 0) {
    const int step = QueryStatus(Ask::kVenue, "GetMainPageMoveStep\r\n\r\n").value;
    gnMainPageMoveStep = step > 0 ? step : kOnePage;
  }
  DebugLog(kSource, __LINE__, "MoveStat: %d, MoveStep: %d\r\n", int(gnMainPageMoveStat),
           int(gnMainPageMoveStep));
}

}  // namespace

void KRSetMainModuleInfo() {
  const Questions ask{0};
  LoadUniqueNumbers(ask);
  gDefaultTiles = LoadTiles(ask);
}

void LoadTilesInUse() {
  const Questions ask{std::max<int>(gnThemeSelectID, 0)};
  if (!ask.templateId) GetMainPageMoveInfo();
  LoadUniqueNumbers(ask);
  constexpr int kBackToDefault = 2;  // whose tiles are still there
  TileLayout& layout = TilesInUse();
  if (gnIsChangeSkin == kBackToDefault) {
    for (PictureSet& set : layout.sets) set.slot = 0;
  } else {
    layout = LoadTiles(ask);
  }
}

void UpdateOnlineModuleListInfo() {
  gOnlineModules = std::move(gOnlineModulesUpdate);
  gOnlineModulesUpdate = {};
  for (PictureSet& set : gDefaultTiles.sets) MergePictures(set, true);
  if (gnThemeSelectID < 1) return;
  for (PictureSet& set : gTemplateTiles.sets) MergePictures(set, false);
}

}  // namespace ktv
