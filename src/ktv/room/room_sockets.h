// A room command by TCP, as the notices send it from threads that may have to stop.
#pragma once

#include <string>

namespace ktv {

class Worker;

int SendRoomCommand(const std::string& targetIP, const std::string& text, const Worker* worker = nullptr);

}  // namespace ktv
