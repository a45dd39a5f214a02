// A taxi, or drivers for the guests' own cars.
#pragma once

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kDrivingView = 19;
constexpr int kTaxiMessageMenu = 18, kDrivingMessageMenu = 19;

struct WindowRecord;

void CallTaxiViewCreate(WindowRecord& view);
void DrivingViewCreate(WindowRecord& view);

}  // namespace ktv
