// The engine's settings: "config", which the venue supplies, and "profile", which keeps the switches' states.
#pragma once

#include <string_view>

namespace ktv::py {

void LoadConfig(bool atStart);  // what is faulty or missing keeps its value and is told on standard error
void SaveProfile();

}  // namespace ktv::py
