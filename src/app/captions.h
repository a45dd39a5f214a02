// Captions of the venue's staff: a line that runs over the TV, and texts that set the box instead.
#pragma once

#include <string>

#include "device/box.h"

namespace ktv {

extern SharedInt gnModuleTest;  // staff have asked for a trial of new data

void ShowVenueCaption(const std::string& command, bool isNew);

int HToi(const char* text);
int HighTotolower(int c);

}  // namespace ktv
