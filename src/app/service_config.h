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

void LoadWebSettings();  // what the web server says of the room, its devices and services
void GetADInfo();
void SetRoomLEDStatus();
void ShowRoomStateOnLights();  // at the start, and once their codes have come
void KRGetSMServerIP();
void SetCurrentStbModule();

// The files' contents, apart from fetching them.
std::vector<LocalServiceConfigEntry> ParseLocalServices(std::string_view text);
void UseBroadcastList(std::string_view text);
void UseLightList(std::string_view text);
BackgroundVideo ParseMediaInfo(std::string_view entry);

}  // namespace ktv
