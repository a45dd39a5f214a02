// What the service pages show: weather, tickets, lottery games and the venue's own record.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "device/box.h"
#include "device/lock.h"
#include "widget/dc.h"
#include "widget/image.h"

namespace ktv {

enum ServiceId : int {
  kWeatherService = 16,
  kHotelService = 17,
  kTaxiService = 18,
  kDrivingService = 19,
  kScoreService = 22,
  kLotteryTicketService = 23,
  kTicketService = 24
};
enum class ServiceRight { kGranted, kDenied, kUnanswered };
ServiceRight AskServiceRight(int service);
bool CanUseService(int service);

// ---- Weather
struct WeatherRecord {
  char head[58];
  char iconUrl[256];
  char rest[1184];
};
static_assert(sizeof(WeatherRecord) == 1498);
extern CriticalSection gWeatherThreadMutex;       // guards the two
extern std::unique_ptr<WeatherRecord> gpWeather;  // null: unknown
extern PicturePtr gpWeatherImage;
extern SharedInt gnIsWeatherEnable;
int GetWeatherInfo();

// ---- Lottery tickets and tickets on sale; message thread
struct LotteryTicketRecord {
  char head[72];
  char pictures[4][256];  // at 72, 328, 584 and 840
  char text[256];
  char picture5[256];  // at 1,352
};
static_assert(sizeof(LotteryTicketRecord) == 1608);
struct TicketOnSaleRecord {
  char bytes[1596];
};
extern std::vector<LotteryTicketRecord> gpLotteryTicket;
extern std::vector<TicketOnSaleRecord> gpBarleyInfo;

// A picture by its address in a context of its size; loaded once.
struct PictureNode {
  std::string name;
  MemoryDC dc;
  int32_t width = 0, height = 0;
};
enum ListMode : int { kReload = 1, kOnePicture = 2, kCheckAndReload = 3 };
int GetLotteryTicketInfo(int mode, const char* picture, const PictureNode** node);
int GetBarleyNetInfo(int mode, const char* picture, const PictureNode** node);
const PictureNode* GetLotteryTicketPic(const char* name);
const PictureNode* GetBarleyNetPic(const char* name);

// ---- Lottery games: 1 to 3 for the codes "208", "302" and "301"
struct LotterySwitch {
  int32_t gamesOn = 0, defaultGame = 0;
  int32_t games[3] = {};
};
extern LotterySwitch gLotterySwitch;
int KRGetLotteryNewTypes();
int KRGetLotteryTypes();        // for older servers, which are asked for each game; how many are on
void KRGetLotteryTimeOffset();  // learns the lottery service's clock
extern SharedInt gIsGetLotterySystemTimeFlag, gLotterySystemTimeOffset;  // known; seconds that it is ahead

// ---- The venue
struct KtvInfo {
  int32_t ktvid = 0;
  double jd = 0, wd = 0;
  std::string name, province, city, district;
};
std::shared_ptr<const KtvInfo> VenueInfo();  // gKtvInfo; null: not known yet
int VenueId();                               // 0: not known yet
void GetKtvMsgInfo();                        // asks until it is known

}  // namespace ktv
