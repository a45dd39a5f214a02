// Venue-wide settings from small text files of the web server and from the query servers.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "device/box.h"

namespace ktv {

struct LocalServiceConfigEntry {
  int32_t type;
  int32_t usable;  // 0: switched off
};
extern std::vector<LocalServiceConfigEntry> gpLocalServiceConfigInfo;

struct [[gnu::packed]] TemplateRecord {
  uint32_t id;
  char unused[800];
  char folder[256];  // on the web server
  char preview[192];
  uint32_t mainPageMoveState, mainPageMoveStep;
};
static_assert(sizeof(TemplateRecord) == 1260);
extern TemplateRecord gpCurSpecialModuleInfo;  // id 0: none
extern std::string gpSelectedTemplateVersionPath;
extern SharedInt gnMainPageMoveStat, gnMainPageMoveStep;
extern SharedInt gnThemeSelectID, gIsSetTempletModule, gIsStartSpecialModule;

extern std::string gzMovieAppSvrIp;  // "address:port", empty: none

struct BackgroundVideo {
  std::string group, homePage, songTypePage, chartPage, singerPage, albumPage, songPage;
  std::string picture;  // its URL
};

void GetLocalServiceConfigInfo();
void GetBroadcastInfo();
void GetADInfo();
void GetLightInfo();
void SetRoomLEDStatus();
void KRGetSMServerIP();
void SetCurrentStbModule();

// The files' contents, apart from fetching them.
std::vector<LocalServiceConfigEntry> ParseLocalServices(std::string_view text);
void UseBroadcastList(std::string_view text);
void UseLightList(std::string_view text);
BackgroundVideo ParseMediaInfo(std::string_view entry);

}  // namespace ktv
