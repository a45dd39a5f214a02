#include "ktv/net/vsp_reply.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>

#include "device/command_line.h"
#include "device/url.h"

namespace ktv {
namespace {

constexpr std::string_view kScheme = "vsp://";

bool IsAcceptable(uint8_t c) {
  return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') ||
         (c != 0 && strchr("*+-./@_", c));
}

std::string Setup(std::string_view path, std::string_view fields, int offset) {
  std::string text = "SETUP ", escaped;
  Escape_hton(path, escaped);
  return text + escaped + " VSP/1.0\r\n" + std::string(fields) + "offset:" + std::to_string(offset) +
         "\r\n\r\n";
}

// "name=value&flag" as header lines.
std::string QueryLines(std::string_view query) {
  std::string lines;
  while (!query.empty()) {
    size_t end = std::min(query.find('&'), query.size());
    std::string_view item = query.substr(0, end);
    query.remove_prefix(std::min(end + 1, query.size()));
    size_t equals = std::min(item.find('='), item.size());
    std::string_view name = TrimBlanks(item.substr(0, equals));
    std::string_view value = TrimBlanks(item.substr(std::min(equals + 1, item.size())));
    if (name.empty()) continue;
    lines += CleanValue(name) + (value.empty() ? "" : ":" + CleanValue(value)) + "\r\n";
  }
  return lines;
}

std::string Text(std::string_view reply, std::string_view name) {
  std::string value;
  KRKtvGetValueFromResponse(reply, value, name);
  return value;
}

std::optional<int> Number(std::string_view reply, std::string_view name) {
  std::string value;
  if (!KRKtvGetValueFromResponse(reply, value, name)) return {};
  return static_cast<int>(std::clamp<long long>(strtoll(value.c_str(), nullptr, 10), INT_MIN, INT_MAX));
}

}  // namespace

int Escape_hton(std::string_view in, std::string& out) {
  constexpr char kHex[] = "0123456789ABCDEF";
  out.clear();
  for (char c : in) {
    uint8_t byte = c;
    if (IsAcceptable(byte)) {
      out += c;
    } else {
      out += {'%', kHex[byte >> 4], kHex[byte & 15]};
    }
  }
  return 1;
}

std::string GroupRequest(int mediaId, std::string_view serial, int offset) {
  std::string path = "/|||" + std::to_string(mediaId);
  if (!serial.empty()) path += "||||" + std::string(serial);
  return Setup(path, "", offset);
}

std::optional<UrlRequest> MakeUrlRequest(std::string_view url, int offset) {
  size_t scheme = FindIgnoringCase(url, kScheme);
  if (scheme == std::string_view::npos) return {};
  url.remove_prefix(scheme + kScheme.size());
  size_t slash = url.find('/');
  if (slash == std::string_view::npos) return {};
  size_t question = std::min(url.find('?', slash), url.size());
  std::string path;
  Escape_ntoh(url.substr(slash, question - slash), path);
  return UrlRequest{std::string(url.substr(0, slash)),
                    Setup(path, QueryLines(url.substr(std::min(question + 1, url.size()))), offset)};
}

VspReply ReadVspReply(std::string_view text) {
  VspReply reply;
  if (FindIgnoringCase(text, "302 Redirection") != std::string_view::npos) {
    reply.kind = VspReply::kRedirected;
    reply.redirect = Text(text, "Redirect");
    return reply;
  }
  if (FindIgnoringCase(text, "200 OK") == std::string_view::npos) return reply;
  reply.kind = VspReply::kOpened;
  reply.videoFormat = Text(text, "videoformat");
  reply.audioFormat = Text(text, "audioformat");
  reply.fileName = Text(text, "FileName");
  reply.videoType = Text(text, "videotype");
  reply.playModeChange = Number(text, "EnablePlayModeChange").has_value();
  reply.accompanyTrack = Number(text, "accompanytrack");
  reply.originalTrack = Number(text, "originaltrack");
  reply.videoId = Number(text, "videoid");
  int volume = Number(text, "volume").value_or(0);
  reply.volume = volume >= 1 && volume <= 10 ? volume : 0;
  reply.length = std::max(0LL, strtoll(Text(text, "Content-Length").c_str(), nullptr, 10));
  return reply;
}

PacketHeader ReadPacketHeader(const uint8_t (&bytes)[kPacketHeader]) {
  PacketHeader header;
  header.packId = bytes[1];
  memcpy(&header.payload, bytes + 4, 4);
  memcpy(&header.position, bytes + 8, 4);
  return header;
}

int ChangeVideoPackID(int speed, uint8_t* packId) {
  *packId = (~*packId & 0x80) | (speed < 0 ? 0x40 : 0) | (speed > 1 ? 0x20 : 0) | (abs(speed) - 1) << 1;
  return speed;
}

}  // namespace ktv
