// What the service pages show: weather, tickets, lottery games and the venue's own record.
#pragma once

#include <atomic>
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
bool WeatherIsAwaited();  // it was asked for, no server has answered, and none is known from before

// ---- Lottery tickets and tickets on sale; message thread
struct LotteryTicketRecord {
  int32_t unread, isHot;
  char name[64], picture[256];
  char ground[256], front[256];  // addresses of its card's pictures
  char otherPictures[768];
};
static_assert(sizeof(LotteryTicketRecord) == 1608);
struct BarleyInfoRecord {  // a show
  int32_t category, unread;
  char name[256], introduction[256], buyPicture[256], poster[512], information[20], director[20];
  int32_t from, to;
  char performers[256];
  int32_t status;
};
static_assert(sizeof(BarleyInfoRecord) == 1596);
extern std::vector<LotteryTicketRecord> gpLotteryTicket;
extern std::vector<BarleyInfoRecord> gpBarleyInfo;

enum ListMode : int { kReload = 1, kCheckAndReload = 3 };  // the second asks first whether the room may
int GetLotteryTicketInfo(int mode);                        // how many
int GetBarleyNetInfo(int mode);

// ---- Lottery games: 1 to 3 for the codes "208", "302" and "301"
struct LotterySwitch {
  int32_t gamesOn = 0, defaultGame = 0;
  int32_t games[3] = {};
};
extern LotterySwitch gLotterySwitch;
int KRGetLotteryNewTypes();
int KRGetLotteryTypes();        // for older servers, which are asked for each game; how many are on
bool KRGetLotteryTimeOffset();  // learns the lottery service's clock. False: nobody has answered
extern SharedInt gIsGetLotterySystemTimeFlag;          // 1: it is known
extern std::atomic<int64_t> gLotterySystemTimeOffset;  // seconds that it is ahead of MonotonicMs()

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
