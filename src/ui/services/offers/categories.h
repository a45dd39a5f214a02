// The tabs above the shows: all of them, and one for each category of the ticket service.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "ktv/cloud/service_info.h"
#include "ui/window/window.h"

namespace ktv {

constexpr int kCategoriesTop = 110;  // on the screen

void InitBarleyNetHotSpot(WindowRecord& view);  // asks for them; their tabs take the place of older ones
std::optional<int> CategoryOfTab(uint32_t command);
int CategoriesHeight();

// The shows of category gnBarleyTypeIndex, asked anew; none when the service has no categories.
std::vector<BarleyInfoRecord> AskShows(WindowRecord& view);

}  // namespace ktv
