// A partner's venue management, which some venues use beside their own.
#pragma once

#include <string>

namespace ktv {

int GetTovelServer(std::string* address = nullptr, int* port = nullptr);  // 1 when one is configured

// The partner's room in which this box stands, GBK. Empty: not known yet.
std::string GetTovelRoomNo();
std::string GetTovelRoomState();  // in words

}  // namespace ktv
