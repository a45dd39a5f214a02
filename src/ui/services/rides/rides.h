// A taxi, or drivers for the guests' own cars.
#pragma once

namespace ktv {

struct WindowRecord;

void CallTaxiViewCreate(WindowRecord& view);
void DrivingViewCreate(WindowRecord& view);

}  // namespace ktv
