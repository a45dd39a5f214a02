// The video servers' protocol without a socket: requests, reply headers and packet headers.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "ktv/net/message_text.h"

namespace ktv {

int Escape_hton(std::string_view in, std::string& out);  // escapes all but letters, digits and *+-./@_

std::string GroupRequest(int mediaId, std::string_view serial, int offset);

struct UrlRequest {
  std::string host;
  std::string text;
};
std::optional<UrlRequest> MakeUrlRequest(std::string_view url,
                                         int offset);  // "vsp://host/path?name=value&..."

struct VspReply {
  enum Kind { kRefused, kOpened, kRedirected } kind = kRefused;
  std::string redirect;
  std::string videoFormat, audioFormat, fileName, videoType;
  bool playModeChange = false;
  std::optional<int> accompanyTrack, originalTrack, videoId;
  int volume = 0;  // 1 to 10, else 0
  int64_t length = 0;
};
VspReply ReadVspReply(std::string_view text);

constexpr int kPacketHeader = 12;
struct PacketHeader {
  uint8_t packId = 0;
  uint32_t payload = 0;   // bytes
  uint32_t position = 0;  // kilobytes
};
PacketHeader ReadPacketHeader(const uint8_t (&bytes)[kPacketHeader]);

int ChangeVideoPackID(int speed, uint8_t* packId);  // the mark of the next play mode; returns the speed

}  // namespace ktv
