// Where the pictures and videos of confessions lie, and what the cloud knows of past ones. Knows no window;
// all that asks a server waits for it.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "device/json.h"
#include "ktv/net/query.h"
#include "widget/image.h"

namespace ktv {

// A video that the cloud has sent to the venue.
struct [[gnu::packed]] CloudTaskRecord {
  uint32_t reserved;
  char name[256], path[256];
  char rest[276];
};
static_assert(sizeof(CloudTaskRecord) == 792);
using CloudTasks = std::span<const CloudTaskRecord>;

Answer<CloudTaskRecord> KRGetCourtshipConfessResourcespath();
std::string CourtshipConfessGetVideoPathByTaskname(std::string_view name,
                                                   CloudTasks tasks);  // empty: unknown

// When the first video shows the name, in milliseconds. False: the venue doesn't know the video.
bool CourtshipConfessShowNameTimeDatajson(std::string_view name, int32_t& start, int32_t& end);

// Paths on the venue's server and on its video servers.
struct ConfessSourceData {
  std::string BgPic1, BgPic2;
  std::vector<std::string> StarPicNmList, PreVideoNmList, ConVideoNmList, ConVideosecNmList;
};
std::optional<ConfessSourceData> CourtshipConfessParseJsonString(JsonValue description, CloudTasks tasks);
std::optional<ConfessSourceData> LoadConfessSources();

bool CheckVideoFileExistInAllMainVideoServer(const std::string& path, std::string& lackingServer);
bool HasAllVideos(const ConfessSourceData& sources);

PicturePtr CourtshipConfessLoadImageFormDC(const std::string& path);  // fits `PictureLook::fetch`

struct PastConfessions {
  std::string QrUrl;
  std::vector<std::string> ConfessRecordList;
};
std::optional<PastConfessions> CourtshipConfessRecordListParseJsonString(JsonValue reply);
std::optional<PastConfessions> AskPastConfessions();

}  // namespace ktv
