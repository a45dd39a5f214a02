// The weather at the venue, on a page of its own.
#pragma once

namespace ktv {

struct WindowRecord;

void WeatherViewCreate(WindowRecord& view);

}  // namespace ktv
