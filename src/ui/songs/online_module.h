// A module of the first page whose songs the venue's server has from the net: a file on its disk tells of
// them.
#pragma once

#include <optional>
#include <string>

#include "device/json.h"
#include "ktv/cloud/module_list.h"

namespace ktv {

bool IsOnlineModule();                                     // the page that opens shows one
std::optional<OnlineSubModuleInfo> CurrentOnlineModule();  // by gnOnlineSubModuleIndex
void ShowOnlineBackground();                               // its own, or the first one

Json ReadVenueFile(const std::string& path);      // false: missing, or no JSON
std::string OnlineSongsFile(const Json& module);  // where its songs are listed; empty: nowhere

}  // namespace ktv
