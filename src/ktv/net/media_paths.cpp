#include "ktv/net/media_paths.h"

#include <algorithm>
#include <cstdio>
#include <mutex>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "widget/image.h"

namespace ktv {

static constexpr const char* kLinuxPaths[] = {
    "vsp://0/:/opt/kavimor/video/",   "/opt/kavimor/video/",          "vsp://0/:/data/AD/",
    "vsp://0/:/data/OpenRoomToPlay/", "vsp://0/:/data/UnifiedVideo/", "vsp://0/:"};
static constexpr const char* kWindowsPaths[] = {
    "vsp://0/C:\\Kavimor\\video\\", "C:\\kavimor\\video\\",       "vsp://0/D:\\AD\\",
    "vsp://0/D:\\OpenRoomToPlay\\", "vsp://0/D:\\UnifiedVideo\\", "vsp://0/"};

const char* const* gServerVidePath = kWindowsPaths;

void SetServerVideoPath() { gServerVidePath = CheckIsLinuxServer() ? kLinuxPaths : kWindowsPaths; }

std::string ServerAddress(ServerPath folder, std::string_view file) {
  return std::string(gServerVidePath[folder]) + std::string(file);
}

// ---- VIP photos

int GetVIPImageForLinuxServer(const char* command, KRImage** images, int photos, int slots) {
  constexpr int kMost = 8;
  char names[kMost][128] = {}, ip[32] = {};
  if (!command ||
      sscanf(command,
             "Get_VIP_Photo 1:%127s 2:%127s 3:%127s 4:%127s 5:%127s 6:%127s 7:%127s 8:%127s STB_IP:%31s",
             names[0], names[1], names[2], names[3], names[4], names[5], names[6], names[7], ip) < 1) {
    return 0;
  }
  std::string server;
  if (!GetConnectedQueryKavimorServiceServer(server)) return 0;
  for (int i = 0; i < std::min({photos, slots, kMost}); ++i) {
    std::string_view name = names[i];
    if (name.empty() || name == "NULL") continue;
    KRImageDestroy(images[i]);
    images[i] = KRImageCreate();
    KRImageLoadSync(images[i], CommandText("http://%s/3Dvip/%s", server.c_str(), names[i]).c_str());
  }
  return 1;
}

// ---- Background videos

namespace {

struct Group : MusicShadowGroup {
  size_t nShadowVideoIndex = 0;  // the next one
};
std::mutex gShadowLock;
std::vector<Group> gpMusicShadowData;

int FindGroup(std::string_view name) {
  std::lock_guard held(gShadowLock);
  auto group = std::find_if(gpMusicShadowData.begin(), gpMusicShadowData.end(),
                            [name](const Group& known) { return known.szMusicTypeName == name; });
  return group == gpMusicShadowData.end() ? -1 : static_cast<int>(group - gpMusicShadowData.begin());
}

}  // namespace

int KRGetCloudMusicShadowTableData() {
  struct [[gnu::packed]] Record {
    char reserved[8];
    char address[256];
    char musicType[64];
  };
  static_assert(sizeof(Record) == 328);
  auto answer = Query<Record>(Ask::kVenue, "GetCloudMusicShadowTableData\r\n\r\n");
  std::lock_guard held(gShadowLock);
  gpMusicShadowData.clear();
  for (const Record& record : answer) {  // a group is a run of records of one type
    std::string_view type = gbk::Field(record.musicType);
    if (gpMusicShadowData.empty() || gpMusicShadowData.back().szMusicTypeName != type) {
      gpMusicShadowData.emplace_back().szMusicTypeName = type;
    }
    gpMusicShadowData.back().pShadowVideoUrl.emplace_back(gbk::Field(record.address));
  }
  return static_cast<int>(gpMusicShadowData.size());
}

int MusicShadowCount() {
  std::lock_guard held(gShadowLock);
  return static_cast<int>(gpMusicShadowData.size());
}

std::string NextShadowVideo(int group, bool fromFirst) {
  std::lock_guard held(gShadowLock);
  if (group < 0 || group >= static_cast<int>(gpMusicShadowData.size())) return {};
  Group& chosen = gpMusicShadowData[group];
  if (fromFirst) chosen.nShadowVideoIndex = 0;
  const std::string& url = chosen.pShadowVideoUrl[chosen.nShadowVideoIndex];
  chosen.nShadowVideoIndex = (chosen.nShadowVideoIndex + 1) % chosen.pShadowVideoUrl.size();
  return url;
}

void KRGetMediaTypeNameByMediaID(int mediaId, std::string& name) {
  struct [[gnu::packed]] Record {
    int32_t id;
    char name[112];
  };
  static_assert(sizeof(Record) == 116);
  auto answer = Query<Record>(Ask::kVenue,
                              CommandText("GetNewWavMp3MediaTypeInfoByMediaId MediaID:%d\r\n\r\n", mediaId));
  if (!answer.empty()) name = gbk::Field(answer[0].name);
}

int KRGetMusicShadowTypeIndexByMediaID(int mediaId, int& index) {
  index = -1;
  if (MusicShadowCount() == 0) return index;
  std::string name;
  KRGetMediaTypeNameByMediaID(mediaId, name);
  return index = FindGroup(name);
}

int KRGetMusicShadowTypeIndexByMediaTypeName(const char* name, int& index) {
  return name ? index = FindGroup(name) : -1;
}

}  // namespace ktv
