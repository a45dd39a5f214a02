// The sections of the interface: those of the venue's template, and those that the box adds for what it
// offers.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "device/box.h"
#include "ktv/template.h"
#include "ui/window/window.h"

namespace ktv {

enum LabelType : uint32_t {
  kModuleLabel = 0,
  kActivityLabel = 1,
  kFilmLabel = 2,
  kLiveLabel = 3,  // needs a video input
  kPlainModuleLabel = 4,
  kRecordingLabel = 5,  // or the talent show
  kPartnerSongLabel = 6,
  kDrinkLabel = 7,
};

struct [[gnu::packed]] MainPageLabelRecord {
  uint32_t id;
  char name[12];  // GBK
  uint32_t type;  // LabelType
  char unused[12];
};
static_assert(sizeof(MainPageLabelRecord) == 32);

struct [[gnu::packed]] LabelModuleRecord {
  uint32_t data;
  uint32_t id;
  uint32_t nModuleNodeType;
  uint32_t background;  // of the page that the module opens
  char unused1[40];
  char name[24];     // GBK
  char picture[40];  // file in the template's folder
  char unused2[4];
};
static_assert(sizeof(LabelModuleRecord) == 124);

struct LabelModule : LabelModuleRecord {
  Picture hdc;
  int32_t width = 0, height = 0;
};
struct Label {
  MainPageLabelRecord record = {};
  std::vector<LabelModule> modules;  // of module pages

  std::string_view Name() const;
  bool IsFilms() const;
};

// A page keeps the list that it shows alive; a rebuild makes a new one.
using LabelList = std::shared_ptr<const std::vector<Label>>;
LabelList ActiveLabels();   // of the default template, or of the one that the guests chose
LabelList DefaultLabels();  // null: never loaded
void LoadLabels();          // asks the venue again
bool SectionsAreOld();      // the box has come to offer others since
void DropTemplateLabels();  // those of the chosen template
void UseLocalServices(std::vector<LocalServiceConfigEntry> services);  // those switched off go

extern SharedInt gnInputType;              // of video: 0 USB camera, 1 HDMI, 2 none
extern SharedInt gnLeftTopPaneUpdateFlag;  // 0 never built, 1 sections wait for a video input, 2 built
extern SharedInt gpViewNewDrinkBgIndex;    // background of the drinks pages

}  // namespace ktv
