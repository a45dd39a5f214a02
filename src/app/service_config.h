// Venue-wide settings from small text files of the web server and from the query servers.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "device/box.h"
#include "ktv/template.h"

namespace ktv {

struct BackgroundVideo {
  std::string group, homePage, songTypePage, chartPage, singerPage, albumPage, songPage;
  std::string picture;  // its URL
};

void GetLocalServiceConfigInfo();
void GetBroadcastInfo();
void GetADInfo();
void GetLightInfo();
void AwaitWebServer();  // it is switched on after the box, and then says all this and the devices' codes
void SetRoomLEDStatus();
void KRGetSMServerIP();
void SetCurrentStbModule();

// The files' contents, apart from fetching them.
std::vector<LocalServiceConfigEntry> ParseLocalServices(std::string_view text);
void UseBroadcastList(std::string_view text);
void UseLightList(std::string_view text);
BackgroundVideo ParseMediaInfo(std::string_view entry);

}  // namespace ktv
