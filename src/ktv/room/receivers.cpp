// Who gets this room's notices: phones and client boxes, each as long as it keeps registering.

#include <sys/socket.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <list>
#include <memory>
#include <mutex>

#include "device/log.h"
#include "ktv/net/connection.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_commands.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/receivers";
constexpr size_t kMostReceivers = 256;
constexpr int kMostRelayed = 32;  // by one sender: a whole party behind its gateway
constexpr int kMostSilentBoxes = 8;

std::mutex TagUDPSocketMutex;
std::list<NoticeReceiver> TagUDPSocketList;

// A device's address as these commands carry it: a number whose low byte is the first octet, and the octets'
// sum.
bool ReadDevice(const std::string& fields, std::string& device) {
  int packed, sum;
  if (sscanf(fields.c_str(), ":DeviceIP:%d CheckSum:%d", &packed, &sum) != 2) return false;
  uint32_t bits = static_cast<uint32_t>(packed);
  int octets[4] = {int(bits & 255), int(bits >> 8 & 255), int(bits >> 16 & 255), int(bits >> 24)};
  if (octets[0] + octets[1] + octets[2] + octets[3] != sum) return false;
  char text[16];
  snprintf(text, sizeof text, "%d.%d.%d.%d", octets[0], octets[1], octets[2], octets[3]);
  device = text;
  return true;
}

// Only client boxes say what they have heard, each for itself: a phone asks when it wants to know.
Registration ReadMarks(NoticeReceiver& receiver, const std::string& fields, bool relayed) {
  constexpr std::string_view kCame = " came:";
  const size_t heard = fields.find(kHeard), came = fields.rfind(kCame);
  if (relayed || heard == fields.npos || came == fields.npos || came < heard) return {};
  const size_t marks = heard + kHeard.size();
  Registration box = {.isNew = came == marks,
                      .box = receiver.device,
                      .marks = fields.substr(marks, came - marks),
                      .came = atoll(fields.c_str() + came + kCame.size())};
  receiver.isBox = true;
  if (box.isNew) receiver.began = box.came;
  box.began = receiver.began;
  return box;
}

}  // namespace

Registration AddNoticeReceiver(std::string_view fields) {
  std::string text(fields), device;
  // The last "from:" is the one that the receiver of the command has written.
  constexpr std::string_view kFrom = " from:";
  size_t from = text.rfind(kFrom);
  if (from == std::string::npos || !ReadDevice(text, device)) return {};
  std::string sender = text.substr(from + kFrom.size());
  if (!IsIpv4(sender)) return {};

  const bool relayed = device != sender;
  std::lock_guard held(TagUDPSocketMutex);
  auto known = std::find_if(TagUDPSocketList.begin(), TagUDPSocketList.end(),
                            [&](const NoticeReceiver& receiver) { return receiver.device == device; });
  if (known != TagUDPSocketList.end()) {
    ++known->refreshes;
    return ReadMarks(*known, text, relayed);
  }
  const auto isOfSender = [&](const NoticeReceiver& each) { return each.relayed && each.sender == sender; };
  if (TagUDPSocketList.size() >= kMostReceivers ||
      (relayed &&
       std::count_if(TagUDPSocketList.begin(), TagUDPSocketList.end(), isOfSender) >= kMostRelayed))
    return {};
  NoticeReceiver added;
  added.refreshes = 1;  // the next look may come before it registers again
  added.device = device;
  added.sender = sender;
  added.port = kRoomCommandUdpPort;
  added.relayed = relayed;
  added.udp = std::make_shared<Descriptor>(UdpSocket(SOCK_NONBLOCK));
  Registration registration = ReadMarks(added, text, relayed);
  registration.isNew = true;
  TagUDPSocketList.push_front(std::move(added));
  return registration;
}

void RemoveNoticeReceiver(std::string_view fields) {
  std::string device;
  if (!ReadDevice(std::string(fields), device)) return;
  std::lock_guard held(TagUDPSocketMutex);
  for (auto receiver = TagUDPSocketList.begin(); receiver != TagUDPSocketList.end(); ++receiver) {
    if (receiver->device == device) {
      TagUDPSocketList.erase(receiver);
      return;
    }
    receiver->refreshes = 0;
  }
}

std::vector<NoticeReceiver> NoticeReceivers() {
  std::lock_guard held(TagUDPSocketMutex);
  return {TagUDPSocketList.begin(), TagUDPSocketList.end()};
}

void PruneNoticeReceivers() {
  std::lock_guard held(TagUDPSocketMutex);
  const auto isSilentBox = [](const NoticeReceiver& each) { return each.isBox && !each.refreshes; };
  auto silent = std::ranges::count_if(TagUDPSocketList, isSilentBox);  // those that came last go first
  std::erase_if(TagUDPSocketList, [&](NoticeReceiver& receiver) {
    DebugLog(kLog, __LINE__, "%s %s", receiver.refreshes ? "stays" : "goes", receiver.sender.c_str());
    return std::exchange(receiver.refreshes, 0) == 0 && (!receiver.isBox || silent-- > kMostSilentBoxes);
  });
}

}  // namespace ktv
