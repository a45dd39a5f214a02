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

// Between boxes a text may have a postscript behind its NUL, where phones and older boxes don't look. That of
// a notice is its mark; that of a client box's registration holds the last mark of each notice that it has
// taken.
constexpr std::string_view kHeard = " Heard:";  // begins the latter
std::string WithPostscript(std::string text, std::string_view postscript);
std::string MarksOfNotices();

// Command 41, ":DeviceIP:%d CheckSum:%d from:%s", and 42, without "from:": `fields` is the text from its
// colon on.
struct Registration {
  bool isNew = false;           // who registers knows nothing yet
  std::string box;              // a client box's address
  std::string marks;            // of what it has heard
  int64_t came = 0, began = 0;  // this one, and its last without marks: by MonotonicMs()
};
Registration AddNoticeReceiver(std::string_view fields);
void RemoveNoticeReceiver(std::string_view fields);

}  // namespace ktv
