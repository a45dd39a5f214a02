#include "ktv/cloud/business_settings.h"

#include <array>
#include <cstdlib>
#include <cstring>
#include <iterator>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/query.h"

namespace ktv {

SharedInt gnIsNewVerSion{0}, gnIsNewVip{0}, gnIsNewCall{0}, gnIsNewSurvey{0}, gnDrinkUiType{0};
SharedInt gnPresentIsCostPrice{0}, gnAutoPresentInPeiSong{0}, gnBillIsCheck{0}, gnPayMethodFlag{0};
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

std::string ByType(const char* name) {
  return CommandText("GetSystemSettingInfoForType TypeName:%s \r\n\r\n", name);
}

int Count(const char* label, const std::string& request) {
  const int count = GetDatabaseForNewDrink(request, nullptr, 0);
  DebugLog(kSource, __LINE__, "%s:%d", label, count);
  return count;
}

// Empty: the server is older than this question.
std::string AskVersion() {
  struct Version {
    char text[64];
  };
  const auto answer = Query<Version>(Ask::kBusiness, ByType("version"));
  gnIsNewVerSion = int(answer.size());
  return answer.empty() ? std::string() : std::string(gbk::Field(answer[0].text));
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

void GetNewDrinkSettingInfo() {
  constexpr int kByChannels = 2, kAllMethods = 7;
  const std::string version = AskVersion();
  auto has = [&](NewInterface interface) {
    return !version.empty() && CheckNewInterface(version.c_str(), interface) >= 0;
  };
  gnIsNewVip = has(kNewVip);
  gnIsNewCall = has(kNewCall);
  gnIsNewSurvey = has(kNewSurvey);
  const int drinks = Count("机顶盒端点酒水模式", ByType("机顶盒端点酒水模式"));
  gnDrinkUiType = drinks == kByChannels ? kByChannels : drinks != 0 && has(kCompactDrinks);
  gnPresentIsCostPrice = Count("赠品显示单价", "GiftIsShowCostPrice \r\n\r\n");
  gnAutoPresentInPeiSong = Count("自动赠送参与配送", "GetSystemSettingInfo AutoPresentInPeiSong \r\n\r\n");
  gnBillIsCheck = Count("查看账单需要验证", ByType("1"));
  const int methods = Count("机顶盒支付方式", ByType("机顶盒支付方式"));
  gnPayMethodFlag = methods > 0 ? methods >> 1 : kAllMethods;
  gnSelfCustmerCardIsInUse = Count("自助消费卡", ByType("CardActivation"));
  gnRoomActivityIsOpen = Count("开台活动", ByType("BoxOpneRoomActivity"));
  gnStandCustmerTime = Count("第一计费时长", ByType("第一计费时长"));
}

}  // namespace ktv
