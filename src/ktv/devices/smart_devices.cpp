#include "ktv/devices/smart_devices.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <memory>
#include <mutex>
#include <string>

#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/krstring.h"
#include "device/log.h"
#include "device/md5.h"
#include "ktv/devices/effects_box.h"
#include "ktv/net/connection.h"
#include "ktv/net/query_core.h"
#include "ktv/net/servers.h"
#include "widget/image.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/smart_devices";
constexpr int kServicePort = 11208, kReceiverPort = 33370;

// Nothing: no answer, or a refusal.
template <typename Record>
std::optional<std::vector<Record>> ListOfService(const std::string& command, size_t most = SIZE_MAX) {
  KRDebugFunction(kLog, __LINE__, command.c_str());
  const RawAnswer answer =
      AskServer({.log = ""}, gTransfersvrip.Get(), kServicePort, command, sizeof(Record));
  const std::unique_ptr<Record[], FreeBlock> records(static_cast<Record*>(answer.block));
  if (!answer.answered || answer.result < 0) return std::nullopt;
  return std::vector<Record>(records.get(), records.get() + std::min(answer.count, most));
}

template <typename Record>
std::vector<Record> AskService(const std::string& command, size_t most = SIZE_MAX) {
  return ListOfService<Record>(command, most).value_or(std::vector<Record>());
}

int TellService(const std::string& command) {
  KRDebugFunction(kLog, __LINE__, command.c_str());
  return GetMainDatabaseSql(command, nullptr, 0, gTransfersvrip.Get(), kServicePort);
}

std::string Text(std::string_view value) { return std::string(value); }
std::string NameOf(const SmartDeviceInfo& device) { return Text(gbk::Field(device.name)); }
std::string ModelOf(const SmartDeviceInfo& device) { return Text(gbk::Field(device.model)); }

std::vector<SmartDeviceInfo> AskDevices(std::string_view name, std::string_view model) {
  return AskService<SmartDeviceInfo>(
      CommandText("INTEL_GETDEVICEINFO IP:%s INTELNAME:%s INTELMODEL:%s\r\n\r\n", m_szMyIP,
                  Text(name).c_str(), Text(model).c_str()));
}

std::mutex gLocalLock;
std::vector<SmartDeviceInfo> gpLocalDeviceList;

}  // namespace

// ---- Devices in this room

int AddSmartDevice(std::string_view name, std::string_view model) {
  if (LocalDevices().size() >= kMostLocalDevices) {
    KRDebugFunction(kLog, __LINE__, "AddSmartDevice failed");
    return -1;
  }
  const auto found = AskDevices(name, model);  // without the lock: this may take seconds
  std::lock_guard held(gLocalLock);
  if (found.empty() || gpLocalDeviceList.size() >= kMostLocalDevices) {
    KRDebugFunction(kLog, __LINE__, "AddSmartDevice failed");
    return found.empty() ? -2 : -1;
  }
  gpLocalDeviceList.push_back(found[0]);
  return 0;
}

// One of two that are alike stays: two boxes may be plugged in.
int RemoveSmartDevice(std::string_view name, std::string_view model) {
  std::lock_guard held(gLocalLock);
  const auto gone = std::find_if(gpLocalDeviceList.begin(), gpLocalDeviceList.end(), [&](const auto& device) {
    return gbk::Field(device.name) == name && gbk::Field(device.model) == model;
  });
  if (gone != gpLocalDeviceList.end()) gpLocalDeviceList.erase(gone);
  return 0;
}

std::vector<SmartDeviceInfo> LocalDevices() {
  std::lock_guard held(gLocalLock);
  return gpLocalDeviceList;
}

// ---- Questions

std::vector<SmartDeviceInfo> GetDeviceInfo() { return AskDevices({}, {}); }

KtvRoomInfo GetRoomInfo(const SmartDeviceInfo& device) {
  const auto rooms =
      AskService<KtvRoomInfo>(CommandText("INTEL_GETROOMDEBUGINFO IP:%s INTELNAME:%s INTELMODEL:%s \r\n\r\n",
                                          m_szMyIP, NameOf(device).c_str(), ModelOf(device).c_str()));
  if (!rooms.empty()) return rooms[0];
  return {
      .reserved = 20, .venue = "QX KTV", .room = "201", .type = "MR", .debuggings = 10, .replacements = 6};
}

std::vector<SchemeInfo> GetSchemeInfo(const SmartDeviceInfo& device, std::string_view city,
                                      std::string_view roomModel) {
  return AskService<SchemeInfo>(CommandText(
      "INTEL_GETDEVICEPUBLICPLAN IP:%s INTELNAME:%s INTELMODEL:%s CITY:%s ROOMMODEL:%s\r\n\r\n", m_szMyIP,
      NameOf(device).c_str(), ModelOf(device).c_str(), Text(city).c_str(), Text(roomModel).c_str()));
}

static std::optional<std::vector<LocalSchemeInfo>> SchemesOfRoom(const SmartDeviceInfo& device) {
  return ListOfService<LocalSchemeInfo>(
      CommandText("INTEL_GETROOMPLANLIST IP:%s INTELNAME:%s INTELMODEL:%s\r\n\r\n", m_szMyIP,
                  NameOf(device).c_str(), ModelOf(device).c_str()),
      10);
}

std::vector<LocalSchemeInfo> GetLocalSchemeInfo(const SmartDeviceInfo& device) {
  return SchemesOfRoom(device).value_or(std::vector<LocalSchemeInfo>());
}

std::vector<CityInfo> GetCityList() {
  return AskService<CityInfo>(CommandText("INTEL_GETCITYLIST IP:%s\r\n\r\n", m_szMyIP));
}

std::vector<RoomModelInfo> GetRoomModelList() {
  return AskService<RoomModelInfo>(CommandText("INTEL_GETROOMMODEL IP:%s\r\n\r\n", m_szMyIP), 8);
}

std::vector<KtvInfo> GetKtvList(int scheme, SchemeKind kind) {
  return AskService<KtvInfo>(CommandText("INTEL_GETPLANUSEKTVLIST IP:%s PLANID:%d LOCAL:%d\r\n\r\n", m_szMyIP,
                                         scheme, kind == SchemeKind::kRoom));
}

int DeleteScheme(int scheme) {
  return TellService(CommandText("INTEL_DELROOMPLANINFO IP:%s PLANID:%d\r\n\r\n", m_szMyIP, scheme));
}

int UploadScheme(int scheme, std::string_view name, std::string_view model, std::string_view file) {
  return TellService(
      CommandText("INTEL_SAVEROOMPLANINFO IP:%s INTELNAME:%s INTELMODEL:%s FILE:%s PLANID:%d\r\n\r\n",
                  m_szMyIP, Text(name).c_str(), Text(model).c_str(), Text(file).c_str(), scheme));
}

void UploadReplacementCount() {
  TellService(CommandText("INTEL_SAVEROOMDEVICETIME IP:%s\r\n\r\n", m_szMyIP));
}

// ---- Files of schemes

std::optional<SchemeFile> SmartDeviceDownloadConfig(int scheme, SchemeKind kind) {
  const auto answer =
      AskService<char>(CommandText("INTEL_GETFILEURL id:%d type:%d\r\n\r\n", scheme, int(kind)));
  if (answer.empty()) {
    KRDebugFunction(kLog, __LINE__, "Failed to download file url\n");
    return {};
  }
  const std::string url(answer.data(), strnlen(answer.data(), answer.size()));
  char* bytes = nullptr;
  int32_t length = 0;
  // The file opener also reads this box's own files, which no server may name.
  const bool loaded = url.starts_with("http://") && KRFileLoadSync(&bytes, url.c_str(), &length);
  const HeapBlock<char> owner(bytes);
  if (!loaded || length <= 0) {
    DebugLog(kLog, __LINE__, "Failed to download SmartDevice configuration file: %s", url.c_str());
    return {};
  }
  return SchemeFile(bytes, bytes + length);
}

namespace {

bool SendFile(std::string_view name, std::span<const uint8_t> file) {
  constexpr int kPatience = 10000;
  constexpr uint32_t kReceive = 2, kEnd = 0;
  constexpr size_t kPiece = 512;
  Descriptor server;
  if (Connect(server, gDBSvrip, kReceiverPort, MonotonicMs() + kPatience) != Io::kDone) {
    DebugLog(kLog, __LINE__, "connect database server %s failed!", gDBSvrip);
    return false;
  }
  auto send = [&](const void* data, size_t size, const char* failure) {
    if (SendAll(server.get(), data, size, MonotonicMs() + kPatience) == Io::kDone) return true;
    KRDebugFunction(kLog, __LINE__, failure);
    return false;
  };
  char field[64] = {};
  gbk::Copy(field, name);
  if (!send(&kReceive, sizeof kReceive, "send optCode failed!") ||
      !send(field, sizeof field, "Error: send default file name"))
    return false;
  while (!file.empty()) {
    const auto piece = file.first(std::min(file.size(), kPiece));
    const uint32_t size = uint32_t(piece.size());
    if (!send(&size, sizeof size, "send file failed!") || !send(piece.data(), size, "send file failed!"))
      return false;
    file = file.subspan(size);
  }
  return send(&kEnd, sizeof kEnd, "send file failed!");
}

}  // namespace

bool SmartDeviceUploadConfig(int scheme, std::string_view name, std::span<const uint8_t> file) {
  if (!SendFile(name, file)) return false;
  UploadScheme(scheme, kEffectsBox, kEffectsBoxModel,
               CommandText("SmartDeviceConfig/%s/%s", m_szMyIP, Text(name).c_str()));
  return true;
}

// ---- The effects box's own parameters

namespace {

std::string DigestOf(std::span<const uint8_t> file) {
  char digest[33] = {};
  const auto parameters = file.subspan(kParameterFileHeader);
  MD5FileData(parameters.data(), int32_t(parameters.size()), digest);
  return digest;
}

bool MustUpload(const std::vector<LocalSchemeInfo>& schemes, std::span<const uint8_t> own) {
  if (schemes.empty()) {
    KRDebugFunction(kLog, __LINE__, "Case: No config in server, upload one\n");
    return true;
  }
  const auto latest = SmartDeviceDownloadConfig(schemes[0].id, SchemeKind::kRoom);
  if (!latest || latest->size() <= size_t(kParameterFileHeader)) {
    KRDebugFunction(kLog, __LINE__, "Failed to download SmartDevice configuration file\n");
    return false;
  }
  const std::string digest = DigestOf(*latest);
  DebugLog(kLog, __LINE__, "Latest config file md5:%s, size:%d", digest.c_str(), int(latest->size()));
  const bool isNew = latest->size() != own.size() || digest != DigestOf(own);
  KRDebugFunction(
      kLog, __LINE__,
      isNew ? "Local config is new, prepare to upload" : "Local config is synchronized with server");
  return isNew;
}

}  // namespace

bool SynchroniseParameters(const SmartDeviceInfo& device) {
  static std::mutex one;  // at a time, or a page that is opened twice would upload twice
  std::lock_guard held(one);
  char* bytes = nullptr;
  int32_t size = 0;
  if (!KRFileLoadSync(&bytes, kEffectsBoxFile, &size)) return false;
  const HeapBlock<char> owner(bytes);
  if (size <= kParameterFileHeader) return false;
  const std::span<const uint8_t> own(reinterpret_cast<uint8_t*>(bytes), size_t(size));
  const std::string name = DigestOf(own) + ".conf";
  DebugLog(kLog, __LINE__, "filename == %s,localLen == %d\n", name.c_str(), size);
  const auto schemes = SchemesOfRoom(device);
  return schemes && MustUpload(*schemes, own) && SmartDeviceUploadConfig(0, name, own);
}

}  // namespace ktv
