// Packs of pictures from the venue's server, for gifts and bullet comments: named entries, one of which,
// "Data.json", says where the others go.
//
// i32 count, then for each entry a name of 64 bytes, i32 length and i32 offset from the start of the pack.
#pragma once

#include <string>
#include <string_view>

#include "device/json.h"

namespace ktv {

std::string FetchServerFile(const std::string& path);  // empty: it can't be had
std::string FetchPack(const std::string& path);        // the same for one of more than 20 MB

// Empty: there is none, or it does not lie inside the pack. Letter case doesn't matter.
std::string_view getFileBuffFromPack(std::string_view name, std::string_view pack);

// A description in UTF-8 or GBK.
Json ReadDescription(std::string_view bytes);

struct Spot {
  int x = 0, y = 0;
};
bool ReadSpot(JsonValue value, Spot& place);  // "40,25"

}  // namespace ktv
