// Songs that are being fetched from the cloud.
#pragma once

#include <cstdint>

namespace ktv {

int InsertDownLoadingSongList(uint32_t id, const char* serial);

}  // namespace ktv
