// Room commands: the numbered texts with which phones and the room's other boxes steer this box, and the list
// of those that get its notices.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace ktv {

constexpr int kRoomCommandUdpPort = 2008;
constexpr int kRoomCommandTcpPort = 4321;
constexpr int kRoomCommandMost = 8192;  // bytes of a datagram

// Start the receivers. Each command goes to the slot for room commands.
void KR_RecvUDPCmdThread();
void KR_RecvTCPCmdThread();
void StopRoomCommands();  // ends both and every connection

// One room command by TCP to a box's port 4321: the bytes sent, -1 for a missing argument, -2 for a failure.
int STBSendTCPMsgClient(const char* targetIP, const char* text);

// Command 41, ":DeviceIP:%d CheckSum:%d from:%s", and 42, without "from:": `fields` is the text from its
// colon on. A client box adds "Heard:%u": how many notices it has taken since its start.
struct Registration {
  bool isNew = false;
  std::string box;          // that has missed some
  int64_t missedSince = 0;  // by MonotonicMs()
};
Registration AddNoticeReceiver(std::string_view fields);
void RemoveNoticeReceiver(std::string_view fields);

}  // namespace ktv
