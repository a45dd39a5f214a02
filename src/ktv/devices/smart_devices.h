// The room's smart devices and the schemes (stored parameter files) that the smart-device service has for
// them.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace ktv {

// ---- Records of the service. Texts are GBK and end within their width.

struct [[gnu::packed]] SmartDeviceInfo {
  int32_t reserved;
  char name[64], model[16], reserved2[512], logo[256];  // logo: URL
};
static_assert(sizeof(SmartDeviceInfo) == 852);

struct [[gnu::packed]] KtvRoomInfo {
  int32_t reserved;
  char venue[64], room[16], type[16];
  int32_t debuggings, replacements;
};
static_assert(sizeof(KtvRoomInfo) == 108);

struct [[gnu::packed]] LocalSchemeInfo {  // saved from this room
  int32_t id;                             // below 1: there is no file
  char name[288];
  int32_t isPublished, isRecommended;
  char date[32];  // year/month/day, a blank, the time
  int32_t rooms;  // that use it
  char notice[32], recommendedBy[32];
};
static_assert(sizeof(LocalSchemeInfo) == 400);

struct [[gnu::packed]] SchemeInfo : LocalSchemeInfo {  // published for every venue
  char provider[64], publisher[16];
};
static_assert(sizeof(SchemeInfo) == 480);

struct [[gnu::packed]] CityInfo {
  int32_t id;
  char name[32];
};
struct [[gnu::packed]] RoomModelInfo {
  int32_t id;
  char name[48];
};
struct [[gnu::packed]] KtvInfo {
  int32_t reserved;
  char name[64];
};
static_assert(sizeof(CityInfo) == 36 && sizeof(RoomModelInfo) == 52 && sizeof(KtvInfo) == 68);

// Pages show records in columns of two, and each kind begins a column.
constexpr int PlacesFor(size_t records) { return int(records + 1) / 2 * 2; }

// ---- Devices in this room: any thread

constexpr size_t kMostLocalDevices = 4;
int AddSmartDevice(std::string_view name, std::string_view model);  // -1: there are four, -2: nobody knows it
int RemoveSmartDevice(std::string_view name, std::string_view model);
std::vector<SmartDeviceInfo> LocalDevices();

// ---- Questions. Without an answer lists are empty.

enum class SchemeKind { kPublic = 1, kRoom = 2 };

std::vector<SmartDeviceInfo> GetDeviceInfo();  // devices that every room can have
KtvRoomInfo GetRoomInfo(const SmartDeviceInfo& device);
std::vector<SchemeInfo> GetSchemeInfo(const SmartDeviceInfo& device, std::string_view city = {},
                                      std::string_view roomModel = {});
std::vector<LocalSchemeInfo> GetLocalSchemeInfo(const SmartDeviceInfo& device);  // 10 at most
std::vector<CityInfo> GetCityList();
std::vector<RoomModelInfo> GetRoomModelList();                 // 8 at most
std::vector<KtvInfo> GetKtvList(int scheme, SchemeKind kind);  // venues that use it

int DeleteScheme(int scheme);  // the service's answer, negative when there was none
int UploadScheme(int scheme, std::string_view name, std::string_view model, std::string_view file);
void UploadReplacementCount();

using SchemeFile = std::vector<uint8_t>;
std::optional<SchemeFile> SmartDeviceDownloadConfig(int scheme, SchemeKind kind);
// Registers the file as a new scheme once the venue's database server has it. False: it has not.
bool SmartDeviceUploadConfig(int scheme, std::string_view name, std::span<const uint8_t> file);

// Has the service keep the effects box's parameters as the room's newest scheme, unless they are that
// already. True: they were uploaded.
bool SynchroniseParameters(const SmartDeviceInfo& device);

}  // namespace ktv
