// The wire of the partner's system: a length in six digits, the operation, its fields, and a check byte.

#include "ktv/cloud/partner_link.h"

#include <algorithm>
#include <cstdlib>

#include "device/krstring.h"
#include "device/log.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ktv/partner_link";
constexpr int kUsualPort = 8765, kUsualControlPort = 8080;
constexpr std::string_view kLineEnd = "\r\n";

struct PartnerServer {
  std::string address;
  int port;
};
PartnerServer server = {"", kUsualPort},
              controlServer = {"", kUsualControlPort};  // set once, while the settings are read

uint8_t CheckByte(std::string_view text) {  // CRC-8 as 1-wire devices use it
  uint8_t crc = 0;
  for (uint8_t byte : text) {
    crc ^= byte;
    for (int bit = 0; bit < 8; ++bit) crc = crc & 1 ? crc >> 1 ^ 0x8C : crc >> 1;
  }
  return crc;
}

void Set(PartnerServer& to, std::string_view setting, int usualPort) {
  constexpr size_t kLongest = 19;
  const size_t end = std::min(setting.find_first_not_of("0123456789."), setting.size());
  if (end > kLongest) return;
  to.address = setting.substr(0, end);
  const size_t port = setting.find_first_of("0123456789", end);
  to.port = port == setting.npos ? usualPort : atoi(std::string(setting.substr(port)).c_str());
}

}  // namespace

void SetTovelServer(std::string_view setting) { Set(server, setting, kUsualPort); }
void SetTovelControlServer(std::string_view setting) { Set(controlServer, setting, kUsualControlPort); }

std::string TovelPhotoAddress(const std::string& photoNumber) {
  constexpr int kOfStaff = 98;
  return "http://" + (controlServer.address.empty() ? server : controlServer).address + ":" +
         std::to_string(controlServer.port) + "/GetPhoto.aspx?" +
         HttpQuery().Add("Flag", kOfStaff).Add("ID", photoNumber).Text();
}

int GetTovelServer(std::string* address, int* port) {
  if (address) *address = server.address;
  if (port) *port = server.port;
  return !server.address.empty();
}

std::string TovelFrame(int operation, const std::vector<std::string>& fields) {
  std::string body(kLineEnd);
  body += std::to_string(operation);
  body += kLineEnd;
  for (std::string_view field : fields) {
    for (char c : field) {
      if (uint8_t(c) >= ' ') body += c;
    }
    body += kLineEnd;
  }
  char length[16];
  snprintf(length, sizeof length, "%06d", int(body.size()) + 7);
  std::string frame = length + body;
  frame += char(CheckByte(frame));
  return frame;
}

TovelAnswer GetDataBaseForTovel(int operation, std::vector<std::string> fields) {
  TovelAnswer answer;
  if (!GetTovelServer()) return answer;
  if (const auto room = std::ranges::find(fields, kThisTovelRoom); room != fields.end()) {
    *room = GetTovelRoomNo();
    if (room->empty()) return answer;
  }
  DebugLog(kSource, __LINE__, "Tovel Cmd: %d\n", operation);
  char* block = nullptr;
  const int size = GetTovelDataFromServer(TovelFrame(operation, fields), &block, server.address, server.port);
  std::unique_ptr<char, FreeBlock> owned(block);
  if (size > 0 && block) answer = MessageReceived(block, operation);
  DebugLog(kSource, __LINE__, "Tovel Cmd: %d return === %d\n", operation, answer.result);
  return answer;
}

// ---- Services that guests call

TovelService TovelService::Read(TovelFields entry) {
  return {entry.text(0, 16), entry.text(1, 32), entry.text(4, 32), entry.number(3) != 0};
}

std::vector<TovelService> TovelServices() {
  return GetDataBaseForTovel(kTovelCallTypes, {"0", "0", ""}).List<TovelService>();
}

std::string SelectTovelService(const std::string& code, int count) {
  const std::string number = count > 0 ? std::to_string(count) : std::string();
  const std::string staff = gpTovelStaff ? gpTovelStaff->name : std::string();
  return GetDataBaseForTovel(kTovelCall, {kThisTovelRoom, code, number, staff, "", "", ""}).text(1);
}

}  // namespace ktv
