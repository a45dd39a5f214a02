// What the venue counts: songs chosen and played, pages and buttons, films, medleys and pictures shown.
//
// No call waits for anything. The events are kept while the server is away and sent when it is back, one of
// each kind in a round.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace ktv {

void KRSaveUpdateThread();  // starts the thread that sends
void StopStatistics();

// ---- Events
void SaveSelectMediaData(int type, int total, const char* serial, const char* name, const char* appId,
                         int moduleId, int searchId, const char* uniqueNo);
void SaveSongPlayTime(const char* serial, int milliseconds);
void SaveChuanShaoMediaData(int type, int songs, int reached, const char* roomAddress);
void SaveMovieMaiDianData(int type, int entryType, const char* entryName, const char* movie,
                          const char* className, const char* company, int seconds);
int SaveShowPicData(int count, const char* md5);  // a shown advertising picture; 0

// A visit to a page begins; at its end the page says where the guest went. One visit at a time: a second
// begin only ends the first. dataType 2 is over at once.
void SaveModuleData(int type, int dataType, int total, int moduleId, const char* uniqueNo);
void AddModuleDataToChain(std::string_view exitInfo = {});
void SaveModuleLoopData(int type, int dataType, int total, int moduleId, const char* uniqueNo);
void SaveOperateButtonData(int type, int dataType, int total, int moduleId, const char* buttonCode);

constexpr int kButtonCodes = 72;
const char* StaticUnique(int n);  // szStaticUnique: the code of a button of the interface

// ---- Unique numbers of the first page's modules
struct ModuleUniqueNo {
  uint32_t moduleId;
  char number[16];
};
static_assert(sizeof(ModuleUniqueNo) == 20);
void SetModuleUniqueNumbers(std::span<const ModuleUniqueNo> numbers);
std::string UniqueNoOfModule(int moduleId);  // empty: unknown

// ---- Usage points: counted clicks of the games, for the cloud's statistics
struct UsagePoint {
  int32_t moduleId = 0;
  std::string moduleName;
  int32_t pointId = 0;
  std::string pointName;
  int32_t clicks = 0;
};
void InsertMaiDian(UsagePoint point);
void PostMaiDianThread();  // starts the thread that posts them in order

}  // namespace ktv
