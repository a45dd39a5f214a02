// Reports that the room can order from the business server: on itself, or on one of its hostesses.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "device/krrect.h"
#include "ktv/net/query.h"

namespace ktv {

struct WindowRecord;

struct ReportItemRecord {
  char szReportText[20];
  int32_t nChosen;
};
static_assert(sizeof(ReportItemRecord) == 24);

struct ReportedHostess {
  std::string serial, name;
};

std::optional<ReportedHostess> ReportedHostessAt(int row);  // of the room's page

constexpr KRRect kVipPopUpPlace = {308, 19, 980, 652};

Answer<ReportItemRecord> AskRoomReport();
std::string ChosenItems(const WindowRecord& window, const std::vector<bool>& chosen);  // of its records
void OrderRoomReport(const std::string& items);                                        // and tells the answer

void OpenRoomReport();
void OpenHostessReport(const ReportedHostess* hostess);  // null: she is not on the page's list

// The VIP pop-up in its modes MODULE_TOPMENU_VIPROOMREPORT and MODULE_TOPMENU_VIPBARGIRLREPORT.
void ReportOptionsCreate(WindowRecord& menu);

}  // namespace ktv
