// The template that the interface follows, and which of the venue's services are switched off.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "device/box.h"
#include "ktv/net/servers.h"

namespace ktv {

struct LocalServiceConfigEntry {
  int32_t type;
  int32_t usable;  // 0: switched off
};
extern std::vector<LocalServiceConfigEntry> gpLocalServiceConfigInfo;  // of the message thread

struct [[gnu::packed]] TemplateRecord {
  uint32_t id;
  char name[32];      // GBK, as the next one
  char title[768];    // which a guest reads before he takes it
  char folder[256];   // on the web server
  char preview[164];  // its picture, in the folder
  char note[28];
  uint32_t mainPageMoveState, mainPageMoveStep;
};
static_assert(sizeof(TemplateRecord) == 1260);
extern TemplateRecord gpCurSpecialModuleInfo;  // id 0: none
extern SharedInt gnThemeSelectID;  // the template that a guest or the venue chose; below 1: the default one
extern SharedAddress gpSelectedTemplateVersionPath;  // its folder on the web server
extern SharedInt gnMainPageMoveStat, gnMainPageMoveStep;
extern SharedInt gIsSetTempletModule, gIsStartSpecialModule;

// The folder of the template in force: gpVersionPath or the selected one's. Empty: a template without a
// folder.
std::string TemplateFolder();

}  // namespace ktv
