#include "ktv/template.h"

#include "ktv/play_state.h"

namespace ktv {

std::vector<LocalServiceConfigEntry> gpLocalServiceConfigInfo;
TemplateRecord gpCurSpecialModuleInfo = {};
SharedInt gnThemeSelectID{0};
SharedAddress gpSelectedTemplateVersionPath;
SharedInt gnMainPageMoveStat{0}, gnMainPageMoveStep{0};
SharedInt gIsSetTempletModule{0}, gIsStartSpecialModule{0};

std::string TemplateFolder() {
  return (gnThemeSelectID < 1 ? gpVersionPath : gpSelectedTemplateVersionPath).Get();
}

}  // namespace ktv
