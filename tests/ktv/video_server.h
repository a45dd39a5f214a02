// A video server on a loopback address that a test runs inside itself.
//
//   VideoServer server("127.0.0.11");
//   server.files["/|||7"] = song;                        // song 7, whatever its serial number
//   UseVideoServers({MediaServer("127.0.0.11", 1)});
#pragma once

#include <atomic>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "../support/peer.h"
#include "ktv/net/servers.h"
#include "ktv/net/vsp_reply.h"

namespace ktv::tests {

using Bytes = std::vector<uint8_t>;

inline std::string Packet(uint8_t packId, uint32_t position, std::string_view payload) {
  std::string packet(kPacketHeader, 0);
  uint32_t size = static_cast<uint32_t>(payload.size());
  packet[0] = kPacketHeader;
  packet[1] = static_cast<char>(packId);
  memcpy(&packet[4], &size, 4);
  memcpy(&packet[8], &position, 4);
  return packet.append(payload);
}

class VideoServer {
 public:
  std::map<std::string, std::shared_ptr<const Bytes>> files;  // filled before anybody asks
  std::map<std::string, std::string> names;                   // what the server calls them, where it matters
  std::string headers =
      "videoformat:MPEG2\r\naudioformat:MPEG\r\nvideotype:song\r\noriginaltrack:1\r\n"
      "accompanytrack:2\r\nvolume:10\r\n";
  std::atomic<int64_t> diesAfter{-1};  // bytes of media that a connection still gets
  std::atomic<bool> diesWhole{false};  // at that place the server goes too, not only the connection
  std::atomic<int> delay{0};           // milliseconds before an answer

  explicit VideoServer(const char* address)
      : peer_([this](Connection& client) { Serve(client); }, kPort, address) {}

  std::vector<std::string> Requests() const {
    std::lock_guard held(lock_);
    return requests_;
  }

 private:
  static constexpr int kPort = 98, kPiece = 16384, kUnit = 1024;

  static std::string PathOf(const std::string& request) {
    std::string path;
    size_t begin = request.find(' ') + 1;
    Escape_ntoh(request.substr(begin, request.find(' ', begin) - begin), path);
    return path.substr(0, path.find("||||"));
  }

  void Serve(Connection& client) {
    std::string request = client.ReadUntil("\r\n\r\n");
    if (request.empty()) return;  // the box has only looked whether somebody listens
    {
      std::lock_guard held(lock_);
      requests_.push_back(request);
    }
    SleepMs(delay);
    const std::string path = PathOf(request);
    auto found = files.find(path);
    auto file = found == files.end() ? nullptr : found->second;
    if (!file) {
      client.Write("VSP/1.0 404 Not Found\r\n\r\n");
      return;
    }
    client.Write("VSP/1.0 200 OK\r\n" + headers +
                 "FileName:" + (names.count(path) ? names.at(path) : "song.mpg") +
                 "\r\nContent-Length:" + std::to_string(file->size()) + "\r\n\r\n");
    const char* field = strstr(request.c_str(), "offset:");
    int64_t limit = diesAfter, sent = 0;
    for (size_t at = size_t(field ? atoi(field + 7) : 0) * kUnit; at < file->size(); at += kPiece) {
      size_t size = std::min<size_t>(kPiece, file->size() - at);
      std::string packet =
          Packet(0, uint32_t(at / kUnit), {reinterpret_cast<const char*>(file->data()) + at, size});
      if (limit >= 0 && sent + int64_t(size) > limit) packet.resize(size_t(limit - sent));
      if (!client.Write(packet)) return;
      if (limit >= 0 && (sent += int64_t(size)) > limit) {
        // Who only looks whether the file is there has gone by now.
        pollfd asker{client.Descriptor(), POLLRDHUP, 0};
        if (diesWhole && poll(&asker, 1, 200) == 0) peer_.StopListening();
        return;
      }
    }
    shutdown(client.Descriptor(), SHUT_WR);
    client.WaitForEnd();
  }

  mutable std::mutex lock_;
  std::vector<std::string> requests_;
  TcpPeer peer_;
};

inline void UseVideoServers(const std::vector<VideoServerInfo>& servers) {
  InitVideoServer();
  SetVideoServer(servers.data(), static_cast<int>(servers.size()));
}
// A main server that has the songs of a group too.
inline VideoServerInfo MediaServer(const char* ip, int id, int load = 0, int group = 1) {
  VideoServerInfo server = {{}, id, group, 1, load, 1, 0};
  snprintf(server.mServerIP, sizeof server.mServerIP, "%s", ip);
  return server;
}

}  // namespace ktv::tests
