// What the venue counts. No call waits.
#pragma once

#include <string>

namespace ktv {

void SaveSongPlayTime(const char* serial, int milliseconds);
void SaveSelectMediaData(int type, int total, const char* serial, const char* name, const char* appId, int moduleId,
                         int searchId, const char* uniqueNo);
void SaveChuanShaoMediaData(int type, int songs, int reached, const char* roomAddress);
std::string ModuleUniqueNo(int moduleId);  // empty: unknown, or the table is busy

}  // namespace ktv
