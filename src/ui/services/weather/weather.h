// The weather at the venue, on a page of its own.
#pragma once

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kWeatherView = 22;

struct WindowRecord;

void WeatherViewCreate(WindowRecord& view);

}  // namespace ktv
