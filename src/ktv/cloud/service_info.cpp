/*
 * Asks the servers what the service pages show and keeps the answers in globals. Weather is
 * fetched only if the room has the right to that service, and tickets and shows are checked
 * likewise when the mode demands it; the lottery games and the lottery clock are asked for
 * directly. The weather record and its icon change together under gWeatherThreadMutex, and the
 * venue's record is published under venueLock. The ticket and show lists and gLotterySwitch have
 * no lock and must stay on one thread.
 */
#include "ktv/cloud/service_info.h"

#include <algorithm>
#include <cstring>
#include <ctime>
#include <mutex>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"

namespace ktv {

CriticalSection gWeatherThreadMutex = PTHREAD_MUTEX_INITIALIZER;
std::unique_ptr<WeatherRecord> gpWeather;
PicturePtr gpWeatherImage;
SharedInt gnIsWeatherEnable{0};
std::vector<LotteryTicketRecord> gpLotteryTicket;
std::vector<BarleyInfoRecord> gpBarleyInfo;
LotterySwitch gLotterySwitch;
SharedInt gIsGetLotterySystemTimeFlag{0};
std::atomic<int64_t> gLotterySystemTimeOffset{0};

namespace {

constexpr char kSource[] = "ktv/service_info";

// Written under gWeatherThreadMutex but read without it, hence atomic.
std::atomic<bool> gWeatherIsAwaited{false};

// Guards the pointer alone. The record behind it is const once published, so readers need no lock
// while they use it.
std::mutex venueLock;
std::shared_ptr<const KtvInfo> gKtvInfo;

Answer<int32_t> AskService(int service) {
  return Query<int32_t>(Ask::kCloudSongs,
                        CommandText("GetStbCanUseService Ip:%s Sid:%d\r\n\r\n", m_szMyIP, service));
}
bool IsOn(const Answer<int32_t>& service) { return !service.empty() && service[0] == 1; }

// The old list goes before the question is asked, so a failed query leaves it empty rather than
// out of date.
template <typename Record>
int Reload(std::vector<Record>& list, const std::string& request) {
  list.clear();
  auto answer = Query<Record>(Ask::kCloudSongs, request);
  list.assign(answer.begin(), answer.end());
  return int(list.size());
}

// The order is the numbering: "302" at index 1 is game 2. Moving an entry renumbers the games for
// everyone who reads gLotterySwitch.
constexpr const char* kGameCodes[] = {"208", "302", "301"};

// 0 stands for a code that is not in the table, which is why the numbers start at 1.
int GameNumber(std::string_view code) {
  auto found = std::find(std::begin(kGameCodes), std::end(kGameCodes), code);
  return found == std::end(kGameCodes) ? 0 : int(found - std::begin(kGameCodes)) + 1;
}

}  // namespace

// A total below 1 counts as unanswered, so a reply without a record is not mistaken for a refusal.
// A record with any value but 1 is a denial.
ServiceRight AskServiceRight(int service) {
  const auto answer = AskService(service);
  if (IsOn(answer)) return ServiceRight::kGranted;
  return answer.total < 1 ? ServiceRight::kUnanswered : ServiceRight::kDenied;
}

// Silence counts as no; callers that must tell it from a denial use AskServiceRight.
bool CanUseService(int service) { return AskServiceRight(service) == ServiceRight::kGranted; }

// Weather known from before means nobody is waiting, even if the latest question went unanswered.
// It takes the lock itself, so GetWeatherInfo calls it before taking its own.
static void AwaitWeather(bool isUnanswered) {
  LockGuard hold(gWeatherThreadMutex);
  gWeatherIsAwaited = isUnanswered && !gpWeather;
}
bool WeatherIsAwaited() { return gWeatherIsAwaited; }

// Returns 0 on every path; the outcome is in the globals. A failure leaves the earlier weather and
// icon in place.
int GetWeatherInfo() {
  const auto service = AskService(kWeatherService);
  gnIsWeatherEnable = service.total;
  if (!IsOn(service)) {
    AwaitWeather(!service.answered);
    KRDebugFunction(kSource, __LINE__, "Get weather info network error!!1");
    return 0;
  }
  auto answer =
      Query<WeatherRecord>(Ask::kCloudSongs, CommandText("GetRoomWeatherInfo Ip:%s\r\n\r\n", m_szMyIP));
  AwaitWeather(!answer.answered);
  if (answer.empty()) {
    KRDebugFunction(kSource, __LINE__, "Get weather data error");
    return 0;
  }
  auto record = std::make_unique<WeatherRecord>(answer[0]);
  // The icon is loaded before the lock is taken, so that views are not held up by a slow load. If
  // loading fails, the picture object is published all the same, so a non-null gpWeatherImage does
  // not prove there is an icon.
  PicturePtr icon(KRImageCreate());
  std::string url(gbk::Field(record->iconUrl));
  if (!KRImageLoadSync(icon.get(), url.c_str()))
    DebugLog(kSource, __LINE__, "no weather icon: %s", url.c_str());
  LockGuard hold(gWeatherThreadMutex);
  gpWeather = std::move(record);
  gpWeatherImage = std::move(icon);
  return 0;
}

// When the check fails, the old list stays as it was, whereas a failed reload empties it. Both
// return 0.
int GetLotteryTicketInfo(int mode) {
  if (mode == kCheckAndReload && !CanUseService(kLotteryTicketService)) {
    KRDebugFunction(kSource, __LINE__, "Lottery function or network error .......");
    return 0;
  }
  return Reload(gpLotteryTicket, CommandText("GetTicketList Ip:%s Ver:v2\r\n\r\n", m_szMyIP));
}

int GetBarleyNetInfo(int mode) {
  if (mode == kCheckAndReload && !CanUseService(kTicketService)) {
    KRDebugFunction(kSource, __LINE__, "Barley function or network error .......");
    return 0;
  }
  return Reload(gpBarleyInfo, CommandText("GetBuyTicketList_New1 Ip:%s tid:%s\r\n\r\n", m_szMyIP, ""));
}

int KRGetLotteryNewTypes() {
  struct Game {
    char code[76];
    int32_t isDefault;
  };
  gLotterySwitch = {};
  auto answer = Query<Game>(Ask::kCloudSongs, CommandText("GetStbAllLotteryType roomip:%s\n\r\n", m_szMyIP));
  if (answer.empty()) KRDebugFunction(kSource, __LINE__, "Get LotteryType error");
  for (const Game& game : answer) {
    int number = GameNumber(gbk::Field(game.code));
    // Unknown codes are passed over, and so is whatever comes after the three slots are full; a
    // repeated code takes a slot of its own. Since the default is set after this test, it is one
    // of the stored games. "301" as default, "999" and "208" give games 3 and 1, with 3 as
    // default.
    if (number == 0 || gLotterySwitch.gamesOn == int(std::size(gLotterySwitch.games))) continue;
    if (game.isDefault == 1) gLotterySwitch.defaultGame = number;
    gLotterySwitch.games[gLotterySwitch.gamesOn++] = number;
  }
  // The total of the answer, not reduced for skipped codes; gamesOn tells how many can be shown.
  return answer.total;
}

// One question for each code in the table, whose three entries just fit the slots. These replies
// name no default, so defaultGame stays 0.
int KRGetLotteryTypes() {
  constexpr int kOn = 2;
  gLotterySwitch = {};
  for (const char* code : kGameCodes) {
    const std::string request =
        CommandText("GetStbLotteryCanUseService GameCode:%s Ip:%s\r\n\r\n", code, m_szMyIP);
    if (QueryStatus(Ask::kCloudSongs, request).value == kOn)
      gLotterySwitch.games[gLotterySwitch.gamesOn++] = GameNumber(code);
  }
  return gLotterySwitch.gamesOn;
}

bool KRGetLotteryTimeOffset() {
  struct Reply {
    char status[10], time[24];
  };
  auto answer = Query<Reply>(Ask::kCloudSongs, CommandText("GetLotterySystime roomip:%s", m_szMyIP));
  tm there = {};
  // Lets mktime work out daylight saving for itself; the text that is parsed says nothing about
  // it.
  there.tm_isdst = -1;
  gIsGetLotterySystemTimeFlag = 0;
  // True means only that somebody answered, even with a bad status or an unreadable time. Whether
  // the clock is known is told by the flag, which is down by now.
  if (answer.empty() || gbk::Field(answer[0].status) != "0000") return answer.answered;
  std::string text(gbk::Field(answer[0].time));
  DebugLog(kSource, __LINE__, "SYSTEMTIME:%s\n", text.c_str());
  if (!strptime(text.c_str(), "%Y-%m-%d %H:%M:%S", &there)) return true;
  // Whole seconds: a service time of 1700000000 at 5000000 ms gives 1699995000, and adding
  // MonotonicMs() / 1000 later gives the service's time again. The offset is stored before the
  // flag goes up, so that the flag does not announce an old value.
  gLotterySystemTimeOffset = mktime(&there) - MonotonicMs() / 1000;
  gIsGetLotterySystemTimeFlag = 1;
  return true;
}

// The caller's own reference keeps the record alive, even if another is published meanwhile.
std::shared_ptr<const KtvInfo> VenueInfo() {
  std::lock_guard hold(venueLock);
  return gKtvInfo;
}

int VenueId() {
  auto venue = VenueInfo();
  return venue ? venue->ktvid : 0;
}

// Costs nothing once the venue is known. The lock is not held during the request, so two early
// callers may both ask, and the later record replaces the earlier one. A code other than 1 or an
// empty match list leaves the venue unknown for the next call to try.
void GetKtvMsgInfo() {
  if (VenueInfo()) return;
  Json reply = AskTransferServer("stb/getktvinfo").Parse();
  JsonValue match = reply["result"]["matches"][0];
  if (reply["code"].Int() != 1 || !match) return;
  auto venue = std::make_shared<KtvInfo>();
  venue->ktvid = match["ktvid"].Int();
  venue->jd = match["jd"].Number();
  venue->wd = match["wd"].Number();
  venue->name = match["ktvname"].Text();
  venue->province = match["province"].Text();
  venue->city = match["city"].Text();
  venue->district = match["country"].Text();
  DebugLog(kSource, __LINE__, "venue %d %s", venue->ktvid, venue->name.c_str());
  std::lock_guard hold(venueLock);
  gKtvInfo = std::move(venue);
}

}  // namespace ktv
