#include "ktv/cloud/business_settings.h"

#include <array>
#include <cstdlib>
#include <cstring>
#include <iterator>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/query.h"
#include "ktv/net/start_questions.h"

namespace ktv {

constexpr int kAllMethods = 7;

SharedInt gnIsNewVerSion{0}, gnIsNewVip{0}, gnIsNewCall{0}, gnIsNewSurvey{0}, gnDrinkUiType{0};
SharedInt gnPresentIsCostPrice{0}, gnAutoPresentInPeiSong{0}, gnBillIsCheck{0}, gnPayMethodFlag{kAllMethods};
SharedInt gnSelfCustmerCardIsInUse{0}, gnRoomActivityIsOpen{0}, gnStandCustmerTime{0};
SharedInt gnVIPMode{0}, gnVIPPassword{1};
std::string gszStaffCardPassword = "QWSTAF";

namespace {

constexpr char kSource[] = "ktv/business_settings";

// The first two numbers and the last one.
std::array<int, 3> NumbersOf(const char* version) {
  const char* second = strchr(version, '.');
  const char* third = second ? strchr(second + 1, '.') : nullptr;
  const char* fourth = third ? strchr(third + 1, '.') : nullptr;
  const char* last = fourth ? fourth : third;
  return {atoi(version), second ? atoi(second + 1) : 0, last ? atoi(last + 1) : 0};
}

// ---- The version: empty on a server that is older than this question

std::string version;  // of the questions' thread, like the next one
int drinksMode = 0;

bool Has(NewInterface interface) {
  return !version.empty() && CheckNewInterface(version.c_str(), interface) >= 0;
}

void ChooseDrinkUi() {
  constexpr int kByChannels = 2;
  gnDrinkUiType = drinksMode == kByChannels ? kByChannels : drinksMode != 0 && Has(kCompactDrinks);
}

bool AskVersion() {
  struct Version {
    char text[64];
  };
  const auto answer = Query<Version>(Ask::kBusiness, "GetSystemSettingInfoForType TypeName:version \r\n\r\n");
  if (!answer.answered) return false;
  gnIsNewVerSion = int(answer.size());
  version = answer.empty() ? std::string() : std::string(gbk::Field(answer[0].text));
  gnIsNewVip = Has(kNewVip);
  gnIsNewCall = Has(kNewCall);
  gnIsNewSurvey = Has(kNewSurvey);
  ChooseDrinkUi();
  return true;
}

// ---- The settings, each the count of an answer

void UseDrinksMode(int mode) {
  drinksMode = mode;
  ChooseDrinkUi();
}

void UseMethods(int methods) { gnPayMethodFlag = methods > 0 ? methods >> 1 : kAllMethods; }

template <SharedInt& setting>
void Set(int count) {
  setting = count;
}

struct Setting {
  const char *name, *request;
  void (*use)(int count);
};

constexpr Setting kSettings[] = {
    {"机顶盒端点酒水模式", "GetSystemSettingInfoForType TypeName:机顶盒端点酒水模式 \r\n\r\n", UseDrinksMode},
    {"赠品显示单价", "GiftIsShowCostPrice \r\n\r\n", Set<gnPresentIsCostPrice>},
    {"自动赠送参与配送", "GetSystemSettingInfo AutoPresentInPeiSong \r\n\r\n", Set<gnAutoPresentInPeiSong>},
    {"查看账单需要验证", "GetSystemSettingInfoForType TypeName:1 \r\n\r\n", Set<gnBillIsCheck>},
    {"机顶盒支付方式", "GetSystemSettingInfoForType TypeName:机顶盒支付方式 \r\n\r\n", UseMethods},
    {"自助消费卡", "GetSystemSettingInfoForType TypeName:CardActivation \r\n\r\n",
     Set<gnSelfCustmerCardIsInUse>},
    {"开台活动", "GetSystemSettingInfoForType TypeName:BoxOpneRoomActivity \r\n\r\n",
     Set<gnRoomActivityIsOpen>},
    {"第一计费时长", "GetSystemSettingInfoForType TypeName:第一计费时长 \r\n\r\n", Set<gnStandCustmerTime>}};

StartQuestion::Take AskSetting(const Setting& setting) {
  const Status count = QueryStatus(Ask::kBusiness, setting.request);
  if (!count.answered) return nullptr;
  DebugLog(kSource, __LINE__, "%s:%d", setting.name, count.value);
  setting.use(count.value);
  return kTaken;
}

}  // namespace

int VersionCompare(const char* a, const char* b) {
  if (!a || !b || !strchr(a, '.')) return -1;
  const auto first = NumbersOf(a), second = NumbersOf(b);
  return first < second ? -1 : first > second;
}

int CheckNewInterface(const char* version, int interface) {
  constexpr const char* kSince[] = {"5.0.0.90", "5.0.0.90", "5.0.0.110", "5.0.0.126"};
  if (!version) {
    KRDebugFunction(kSource, __LINE__, "CurrentVersion is null");
    return -1;
  }
  DebugLog(kSource, __LINE__, "CurrentVersion:%s", version);
  return size_t(interface) < std::size(kSince) ? VersionCompare(version, kSince[interface]) : -1;
}

void GetNewDrinkSettingInfo(void (*follow)()) {
  AskMeanwhile({"business server's version", Asks<AskVersion>, follow});
  for (const Setting& setting : kSettings)
    AskMeanwhile({setting.name, [&] { return AskSetting(setting); }, follow});
}

}  // namespace ktv
