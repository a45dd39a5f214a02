// sources: src/ktv/room/receivers.cpp src/ktv/devices/microphone_receivers.cpp src/ktv/net/announcements.cpp
// src/ktv/net/servers.cpp src/ktv/net/connection.cpp src/widget/messages.cpp
// src/device/*.cpp
#include <cstdlib>
#include <span>
#include <string>

#include "ktv/devices/effects_box.h"
#include "ktv/devices/microphone_receivers.h"
#include "ktv/net/servers.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_commands.h"
#include "ktv/room/room_state.h"
#include "widget/input.h"

ktv::InputSlots ktv::gInputSlots;
ktv::Room ktv::gRoom;
int ktv::KRSonixControl(int, const char*, Worker&) { abort(); }  // no line is served here

// What strangers send in one datagram or on one line: registrations, announcements, frames of a receiver.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  std::string text(reinterpret_cast<const char*>(data) + 1, size - 1);
  switch (data[0] % 4) {
    case 0:
      ktv::AddNoticeReceiver(text);
      for (const auto& receiver : ktv::NoticeReceivers()) {
        if (receiver.device.size() > 15 || receiver.sender.size() > 15) abort();
      }
      break;
    case 1:
      ktv::RemoveNoticeReceiver(text);
      break;
    case 2:
      ktv::HandleServerAnnouncement(std::as_bytes(std::span(text)), "10.0.0.1");
      break;
    case 3: {
      ktv::ReceiverFrames frames;
      for (char c : text) {
        const uint8_t byte = c;
        frames.Add({&byte, 1}, [](const ktv::ReceiverFrame&) {});
      }
    }
  }
  return 0;
}
