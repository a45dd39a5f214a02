// Reports that the room can order from the business server: on itself, or on one of its hostesses.
#pragma once

#include <cstdint>
#include <string>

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

void OpenRoomReport();
void OpenHostessReport(const ReportedHostess* hostess);  // null: she is not on the page's list

// The VIP pop-up in its modes MODULE_TOPMENU_VIPROOMREPORT and MODULE_TOPMENU_VIPBARGIRLREPORT.
void ReportOptionsCreate(WindowRecord& menu);

}  // namespace ktv
