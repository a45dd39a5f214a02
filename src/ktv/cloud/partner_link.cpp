// The wire of the partner's system: a length in six digits, the operation, its fields, and a check byte.

#include "ktv/cloud/partner_link.h"

#include <algorithm>
#include <cstdlib>

#include "device/gbk.h"
#include "device/krstring.h"
#include "device/log.h"
#include "ktv/net/query.h"

namespace ktv {

std::unique_ptr<TovelStaffInfo> gpTovelStaff;

namespace {

constexpr char kSource[] = "ktv/partner_link";
constexpr int kUsualPort = 8765;
constexpr std::string_view kLineEnd = "\r\n";

struct PartnerServer {
  std::string address;
  int port = kUsualPort;
};
PartnerServer server;  // set once, while the settings are read

uint8_t CheckByte(std::string_view text) {  // CRC-8 as 1-wire devices use it
  uint8_t crc = 0;
  for (uint8_t byte : text) {
    crc ^= byte;
    for (int bit = 0; bit < 8; ++bit) crc = crc & 1 ? crc >> 1 ^ 0x8C : crc >> 1;
  }
  return crc;
}

std::vector<std::string> SplitLines(std::string_view text) {
  std::vector<std::string> lines;
  while (!text.empty()) {
    const size_t end = text.find(kLineEnd);
    lines.emplace_back(text.substr(0, end));
    text.remove_prefix(end == text.npos ? text.size() : end + kLineEnd.size());
  }
  return lines;
}

// Behind the length come the operation, sometimes after a "0", and the fields. Another operation is no
// answer.
std::vector<std::string> FieldsOf(std::string_view reply, int operation) {
  const size_t behindLength = reply.find(kLineEnd);
  if (behindLength == reply.npos) return {};
  std::vector<std::string> lines = SplitLines(reply.substr(behindLength + kLineEnd.size()));
  size_t at = 0;
  while (at < lines.size() && atoi(lines[at].c_str()) == 0) ++at;
  if (at == lines.size() || atoi(lines[at].c_str()) != operation) return {};
  lines.erase(lines.begin(), lines.begin() + at + 1);
  return lines;
}

constexpr int kTastes = 106, kAlipayState = 203, kWeChatState = 205;

// Only a written 0 is "paid": neither an empty status nor a word may read as one.
int StateOfOrder(const TovelAnswer& answer) {
  if (answer.text(0) == "0") return 1;
  return answer.number(0) == 1 ? -1 : answer.number(0);
}

int ResultOf(int operation, const TovelAnswer& answer) {
  const int fields = int(answer.fields.size());
  if (fields < 2) return 0;
  if (operation == kAlipayState || operation == kWeChatState) return StateOfOrder(answer);
  if (operation == kTastes) return std::min(answer.number(0), fields - 2);  // the last field closes the reply
  return answer.number(0) == 0 ? 1 : -1;
}

}  // namespace

void SetTovelServer(std::string_view setting) {
  constexpr size_t kLongest = 19;
  const size_t end = std::min(setting.find_first_not_of("0123456789."), setting.size());
  if (end > kLongest) return;
  server.address = setting.substr(0, end);
  const size_t port = setting.find_first_of("0123456789", end);
  server.port = port == setting.npos ? kUsualPort : atoi(std::string(setting.substr(port)).c_str());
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

TovelAnswer GetDataBaseForTovel(int operation, const std::vector<std::string>& fields) {
  TovelAnswer answer;
  if (!GetTovelServer()) return answer;
  DebugLog(kSource, __LINE__, "Tovel Cmd: %d\n", operation);
  char* block = nullptr;
  const int size = GetTovelDataFromServer(TovelFrame(operation, fields), &block, server.address, server.port);
  std::unique_ptr<char, FreeBlock> owned(block);
  if (size > 0 && block) answer.fields = FieldsOf(block, operation);
  answer.result = ResultOf(operation, answer);
  DebugLog(kSource, __LINE__, "Tovel Cmd: %d return === %d\n", operation, answer.result);
  return answer;
}

const std::string& TovelAnswer::text(size_t field) const {
  static const std::string none;
  return field < fields.size() ? fields[field] : none;
}

std::string TovelAnswer::text(size_t field, size_t width) const {
  return std::string(gbk::Cut(text(field), width - 1));
}

int TovelAnswer::number(size_t field) const { return atoi(text(field).c_str()); }

// ---- Services that guests call

std::vector<TovelService> TovelServices() {
  constexpr int kList = 116;
  constexpr size_t kCount = 4, kFirst = 5, kStride = 8, kLastOfEntry = 5;
  std::vector<TovelService> services;
  const TovelAnswer answer = GetDataBaseForTovel(kList, {"0", "0", ""});
  if (answer.result <= 0) return services;
  // The last field closes the reply and is never part of the list.
  for (size_t at = kFirst; at + kLastOfEntry + 1 < answer.fields.size(); at += kStride) {
    if (int(services.size()) >= answer.number(kCount)) break;
    services.push_back(
        {answer.text(at, 16), answer.text(at + 1, 32), answer.text(at + 4, 32), answer.number(at + 3) != 0});
  }
  return services;
}

std::string SelectTovelService(const std::string& code, int count) {
  constexpr int kCall = 117;
  const std::string number = count > 0 ? std::to_string(count) : std::string();
  const std::string staff = gpTovelStaff ? gpTovelStaff->name : std::string();
  return GetDataBaseForTovel(kCall, {GetTovelRoomNo(), code, number, staff, "", "", ""}).text(1);
}

}  // namespace ktv
