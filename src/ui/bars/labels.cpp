/*
 * Builds the interface's sections from the venue's answers and from what the box offers itself.
 * One list is held for the default template and one for a chosen template; gnThemeSelectID decides
 * which of them is asked for, filled and shown. LoadLabels takes the venue's labels, appends the
 * box's own, fills the module labels through LoadModules and only then puts the new list in place.
 * A list that has been handed out is never changed: a rebuild or a change of services makes
 * another, so a page can go on reading the one it holds.
 */
#include "ui/bars/labels.h"

#include <algorithm>
#include <cstring>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/talent_show.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/template.h"
#include "ui/services/drinks/drinks.h"
#include "ui/window/service_slots.h"
#include "ui/window/skin_files.h"

namespace ktv {

SharedInt gnInputType{2}, gnLeftTopPaneUpdateFlag{0};
SharedInt gpViewNewDrinkBgIndex{0};

namespace {

constexpr char kSource[] = "ui/labels";
constexpr uint32_t kDrinkModule = 8, kStarSlapModule = 36;
constexpr int kNoVideoInput = 2;

LabelList defaultLabels, templateLabels;

bool UsesTemplate() { return gnThemeSelectID > 0; }

Answer<MainPageLabelRecord> AskLabels() {
  return Query<MainPageLabelRecord>(
      Ask::kVenue, UsesTemplate()
                       ? CommandText("GetSelectedTemplateMainPageLabelInfo TemplateID:%d Ver:%d\r\n\r\n",
                                     gnThemeSelectID.load(), 1)
                       : "GetMainPageLabelInfo\r\n\r\n");
}

Answer<LabelModuleRecord> AskModules(uint32_t label) {
  return Query<LabelModuleRecord>(
      Ask::kVenue,
      UsesTemplate()
          ? CommandText("GetSelectedTemplateLabelModuleInfo MainModuleTypeID:%d TemplateID:%d Ver:%d\r\n\r\n",
                        int(label), gnThemeSelectID.load(), 1)
          : CommandText("GetLabelModuleInfo MainModuleTypeID:%d\r\n\r\n", int(label)));
}

Label OwnLabel(const char* name, LabelType type) {
  Label label;
  gbk::Copy(label.record.name, name);
  label.record.type = type;
  return label;
}

// What the box offers by itself.
void AddOwnLabels(std::vector<Label>& labels) {
  // These must stay at the end of a list and in this order, because SectionsAreOld compares them
  // with the shown list from the back.
  if (gBoxType == kMainBox) {
    // The two names share one type. When the flag changes, the name changes with it, and by that
    // SectionsAreOld notices.
    if (gnIsLumaris == 0 && strlen(gszRecordSvrIP) > 1)
      labels.push_back(OwnLabel(GetMusicRecordFlag() == 1 ? "录音" : "选秀", kRecordingLabel));
    if (strlen(gDamSongSrvIp) > 6) labels.push_back(OwnLabel("精密评分", kPartnerSongLabel));
  } else {
    labels.push_back(OwnLabel("录音", kRecordingLabel));
  }
  if (gnDrinkUiType == 1 || gnDrinkUiType == 2) labels.push_back(OwnLabel("酒水", kDrinkLabel));
}

// The first module of a service that the venue has switched off goes.
void AutoControlLocalSvcOpenOrClose(std::vector<LabelModule>& modules, int type) {
  auto at = std::find_if(modules.begin(), modules.end(), [type](const LabelModule& module) {
    return module.nModuleNodeType == uint32_t(type);
  });
  if (at == modules.end()) return;
  DebugLog(kSource, __LINE__, "==========关闭服务 type==========%d", type);
  modules.erase(at);
}

bool CanBeSwitchedOff(int type) {
  // A module of any other type stays, even if the venue's configuration calls its service
  // unusable.
  constexpr int kTypes[] = {7, 8, 9, 10, 11, 12, 13, 16, 17, 18, 19, 22, 23, 24, 28, 29, 31, 33, 36, 39};
  return std::find(std::begin(kTypes), std::end(kTypes), type) != std::end(kTypes);
}

// This only takes modules away. A service that is switched on again gets its module back when
// LoadLabels next asks the venue.
void DropClosedServices(std::vector<LabelModule>& modules) {
  for (const LocalServiceConfigEntry& service : gpLocalServiceConfigInfo) {
    if (!service.usable && CanBeSwitchedOff(service.type))
      AutoControlLocalSvcOpenOrClose(modules, service.type);
  }
}

bool LoadPicture(LabelModule& module) {
  HDC hdc = nullptr;
  std::string url = CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), TemplateFolder().c_str(),
                                std::string(gbk::Field(module.picture)).c_str());
  if (!KRInitDcWithPngPic(url.c_str(), kFromWebServer, &hdc, &module.width, &module.height)) return false;
  module.hdc = OwnPicture(hdc);
  return true;
}

std::vector<LabelModule> LoadModules(uint32_t label) {
  std::vector<LabelModule> modules;
  for (const LabelModuleRecord& record : AskModules(label)) modules.push_back({record, nullptr});
  auto isOfType = [](uint32_t type) {
    return [type](const LabelModule& module) { return module.nModuleNodeType == type; };
  };
  // Looked for before the closed services go, so the star slap is offered even where its module is
  // dropped below.
  if (std::any_of(modules.begin(), modules.end(), isOfType(kStarSlapModule))) gServiceSlots.offerStarSlap(1);
  // With type 1 the box's own drinks label replaces the module; with type 2 the label and the
  // module stand side by side.
  if (gnDrinkUiType == 1) std::erase_if(modules, isOfType(kDrinkModule));
  DropClosedServices(modules);
  // After the drops, so that a module that went sets no background, but before the pictures: one
  // whose picture fails still sets it.
  for (const LabelModule& module : modules) {
    if (module.nModuleNodeType == kDrinkModule) gpViewNewDrinkBgIndex = int(module.background);
  }
  // Pictures come last, so none is fetched for a module already dropped. A module without its
  // picture is left out altogether.
  std::erase_if(modules, [](LabelModule& module) { return !LoadPicture(module); });
  return modules;
}

}  // namespace

std::string_view Label::Name() const { return gbk::Field(record.name); }

bool Label::IsFilms() const {
  return record.type == kFilmLabel || (record.type == kModuleLabel && Name() == "电影");
}

LabelList DefaultLabels() { return defaultLabels; }
LabelList ActiveLabels() { return UsesTemplate() ? templateLabels : defaultLabels; }

bool SectionsAreOld() {
  const LabelList shown = ActiveLabels();
  std::vector<Label> own;
  AddOwnLabels(own);
  auto isSame = [](const Label& a, const Label& b) { return a.Name() == b.Name(); };
  // A list that was never loaded isn't old. The sizes are compared first because std::equal would
  // otherwise run past the front of a shorter shown list. Example: own labels A, B against a shown
  // list ending in A: B differs from A, so the list is old.
  return shown &&
         (own.size() > shown->size() || !std::equal(own.rbegin(), own.rend(), shown->rbegin(), isSame));
}

void DropTemplateLabels() { templateLabels.reset(); }

void UseLocalServices(std::vector<LocalServiceConfigEntry> services) {
  gpLocalServiceConfigInfo = std::move(services);
  for (LabelList* list : {&defaultLabels, &templateLabels}) {
    if (!*list) continue;
    // The change is made in a copy, since pages may still be reading the present list.
    auto labels = std::make_shared<std::vector<Label>>(**list);
    for (Label& label : *labels) DropClosedServices(label.modules);
    *list = labels;
  }
}

void LoadLabels() {
  auto labels = std::make_shared<std::vector<Label>>();
  auto answer = AskLabels();
  if (answer.empty()) KRDebugFunction(kSource, __LINE__, "load moduletype error\n");
  LabelList& inUse = UsesTemplate() ? templateLabels : defaultLabels;
  // Without an answer the list in use stays. If there is none yet, the work goes on and gives a
  // list of the box's own labels alone. An answer that is empty does replace the old list.
  if (!answer.answered && inUse) return;
  for (const MainPageLabelRecord& record : answer) {
    if (record.type == kLiveLabel && gnInputType == kNoVideoInput) continue;
    labels->push_back({record, {}});
  }
  if (gnInputType == kNoVideoInput) gnLeftTopPaneUpdateFlag = 1;
  AddOwnLabels(*labels);
  for (Label& label : *labels) {
    // Labels of other types keep an empty list of modules; the box's own are all among them.
    if (label.record.type == kModuleLabel) label.modules = LoadModules(label.record.id);
  }
  inUse = labels;
}

}  // namespace ktv
