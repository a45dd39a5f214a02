#include "ktv/net/servers.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <vector>

#include "device/clock.h"
#include "device/file.h"
#include "device/gbk.h"
#include "device/log.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/servers";
constexpr int kMostLoad = 100000;  // a server that announces this much is never chosen
constexpr int kFailuresAllowed = 3;
constexpr int64_t kQuietSeconds = 900;

template <typename Entry>
class Table {
 public:
  // `ownPort` is the only port beside 0 whose reports count; 0 takes all.
  explicit Table(int ownPort = 0) : ownPort_(ownPort) {}

  void Set(const Entry* entries, int count) {
    if (!entries) return;
    std::lock_guard held(lock_);
    entries_.assign(entries, entries + std::max(count, 0));
  }
  void Clear() {
    std::lock_guard held(lock_);
    entries_.clear();
  }
  int Count() const {
    std::lock_guard held(lock_);
    return static_cast<int>(entries_.size());
  }
  bool Takes(int port) const {
    if (port == 0 || port == ownPort_) return true;
    DebugLog(kLog, __LINE__, "The nPort Is Not %d && Is Not 0\n", ownPort_);
    return false;
  }

  // Runs with the lock held: copy what is needed and return.
  template <typename Function>
  auto With(Function&& function) {
    std::lock_guard held(lock_);
    return function(entries_);
  }

  // A copy of the first entry that fits.
  template <typename Fits>
  std::optional<Entry> First(Fits&& fits) const {
    std::lock_guard held(lock_);
    auto found = std::find_if(entries_.begin(), entries_.end(), fits);
    return found == entries_.end() ? std::nullopt : std::optional<Entry>(*found);
  }
  std::optional<Entry> At(int n) const {
    std::lock_guard held(lock_);
    if (n < 0 || n >= static_cast<int>(entries_.size())) return std::nullopt;
    return entries_[n];
  }
  template <typename Fits>
  std::vector<Entry> All(Fits&& fits) const {
    std::lock_guard held(lock_);
    std::vector<Entry> all;
    std::copy_if(entries_.begin(), entries_.end(), std::back_inserter(all), fits);
    return all;
  }

 private:
  mutable std::mutex lock_;
  std::vector<Entry> entries_;
  const int ownPort_;
};

using QueryTable = Table<QueryServerInfo>;
Table<VideoServerInfo> gVideoServer;
QueryTable gpQueryServer(3233);
QueryTable gpCloudQueryServer(21454);
QueryTable gpCloudKtvSongQueryServer(11210);
QueryTable gpKTVServiceQueryServer(11000);
QueryTable gpKavimorBusinessesQueryServer(8899);
QueryTable gpKavimorServiceQueryServer(11208);

// Guarded by the cloud song table's lock.
int gnCloudktvsongDisConnectNum = 0;
int64_t gCloudSongFailureTime = 0;

std::string_view Ip(const VideoServerInfo& server) { return gbk::Field(server.mServerIP); }
std::string_view Ip(const QueryServerInfo& server) { return gbk::Field(server.mQueryServerIP); }
bool Usable(const QueryServerInfo& server) { return server.mQueryIsValid == 1; }
bool Usable(const VideoServerInfo& server) { return server.mServerIsValid == 1 && server.mServerError == 0; }
bool UsableMain(const VideoServerInfo& server) {
  return server.mServerType == 1 && server.mServerConnectNum < kMostLoad && Usable(server);
}

int Give(const std::optional<QueryServerInfo>& server, std::string& ip) {
  if (!server) return 0;
  ip = Ip(*server);
  return 1;
}

int FirstEntry(const QueryTable& table, std::string& ip) {
  auto server = table.At(0);
  return server && Usable(*server) ? Give(server, ip) : 0;
}

template <typename Fits>
int LeastLoaded(Fits&& fits, std::string& ip, int& id, const Addresses& except) {
  return gVideoServer.With([&](const std::vector<VideoServerInfo>& servers) {
    int least = kMostLoad;
    for (const VideoServerInfo& server : servers) {
      if (!fits(server) || !Usable(server) || server.mServerConnectNum >= least) continue;
      if (std::find(except.begin(), except.end(), Ip(server)) != except.end()) continue;
      least = server.mServerConnectNum;
      ip = Ip(server);
      id = server.mServerID;
    }
    return least < kMostLoad ? 1 : 0;
  });
}

void MarkByAddress(QueryTable& table, const char* ip, int port, int valid) {
  if (!ip || !table.Takes(port)) return;
  table.With([&](std::vector<QueryServerInfo>& servers) {
    auto found = std::find_if(servers.begin(), servers.end(), [&](auto& server) { return Ip(server) == ip; });
    if (found != servers.end()) found->mQueryIsValid = valid;
  });
}

// These tables hold one server, whatever its address.
void ReplaceOnly(QueryTable& table, const char* ip, int port, int valid) {
  if (!ip || !table.Takes(port)) return;
  table.With([&](std::vector<QueryServerInfo>& servers) {
    if (servers.empty()) return;
    servers[0].mQueryIsValid = valid;
    gbk::Copy(servers[0].mQueryServerIP, ip);
  });
}

}  // namespace

SharedAddress gKtvsvrip, gTransfersvrip, gCloudDownLoadSvrip, sMainServerIP;
std::atomic<int> gnIsAllServerValid{0};

std::string SharedAddress::Get() const {
  std::lock_guard held(lock_);
  return text_;
}

void SharedAddress::Set(std::string_view address) {
  std::lock_guard held(lock_);
  text_ = address;
}

int InitVideoServer() {
  gVideoServer.Clear();
  return 1;
}

int InitQueryServer() {
  for (QueryTable* table :
       {&gpQueryServer, &gpCloudQueryServer, &gpCloudKtvSongQueryServer, &gpKTVServiceQueryServer,
        &gpKavimorBusinessesQueryServer, &gpKavimorServiceQueryServer}) {
    table->Clear();
  }
  return 1;
}

void SetVideoServer(const VideoServerInfo* entries, int count) { gVideoServer.Set(entries, count); }
void SetQueryServer(const QueryServerInfo* entries, int count) { gpQueryServer.Set(entries, count); }
void SetQueryKavimorBusinessesServer(const QueryServerInfo* entries, int count) {
  gpKavimorBusinessesQueryServer.Set(entries, count);
}
void SetQueryCloudServer(const QueryServerInfo* entries, int count) {
  gpCloudQueryServer.Set(entries, count);
}
void SetQueryCloudKtvSongServer(const QueryServerInfo* entries, int count) {
  gpCloudKtvSongQueryServer.Set(entries, count);
}
void SetQueryKTVServiceServer(const QueryServerInfo* entries, int count) {
  gpKTVServiceQueryServer.Set(entries, count);
}
void SetQueryKavimorServiceServer(const QueryServerInfo* entries, int count) {
  gpKavimorServiceQueryServer.Set(entries, count);
}
int GetQueryServerNum() { return gpQueryServer.Count(); }
int GetQueryKavimorBusinessesServerNum() { return gpKavimorBusinessesQueryServer.Count(); }

void UpdataVideoServer(const char* ip, int id, int load, int valid) {
  if (!ip) return;
  gVideoServer.With([&](std::vector<VideoServerInfo>& servers) {
    auto found =
        std::find_if(servers.begin(), servers.end(), [id](auto& server) { return server.mServerID == id; });
    if (found == servers.end()) return;
    gbk::Copy(found->mServerIP, ip);
    found->mServerConnectNum = load;
    found->mServerIsValid = valid;
    if (valid == 1) found->mServerError = 0;
  });
}

void SetVideoServerError(int id, int value) {
  gVideoServer.With([&](std::vector<VideoServerInfo>& servers) {
    auto found =
        std::find_if(servers.begin(), servers.end(), [id](auto& server) { return server.mServerID == id; });
    if (found != servers.end()) found->mServerError = value;
  });
}

void ClearVideoServerError() {
  gVideoServer.With([](std::vector<VideoServerInfo>& servers) {
    for (VideoServerInfo& server : servers) server.mServerError = 0;
  });
}

void UpdataQueryServer(const char* ip, int port, int valid) { MarkByAddress(gpQueryServer, ip, port, valid); }
void UpdataQueryKavimorBusinessesServer(const char* ip, int port, int valid) {
  MarkByAddress(gpKavimorBusinessesQueryServer, ip, port, valid);
}
void UpdataQueryKTVServiceServer(const char* ip, int port, int valid) {
  ReplaceOnly(gpKTVServiceQueryServer, ip, port, valid);
}
void UpdataQueryKavimorServiceServer(const char* ip, int port, int valid) {
  ReplaceOnly(gpKavimorServiceQueryServer, ip, port, valid);
}

void UpdataQueryCloudServer(const char* ip, int port, int valid) {
  if (!ip || !gpCloudQueryServer.Takes(port)) return;
  gpCloudQueryServer.With([&](std::vector<QueryServerInfo>& servers) {
    if (servers.empty() || Ip(servers[0]) != ip) return;
    servers[0].mQueryIsValid = valid;
    gCloudDownLoadSvrip.Set(valid ? ip : "");
  });
}

// Three failures mark the server each time; after them its announcements are ignored for a quarter of an
// hour.
void UpdataQueryCloudKtvSongServer(const char* ip, int port, int valid, int64_t now) {
  if (!ip || !gpCloudKtvSongQueryServer.Takes(port)) return;
  gpCloudKtvSongQueryServer.With([&](std::vector<QueryServerInfo>& servers) {
    if (servers.empty()) return;
    QueryServerInfo& server = servers[0];
    if (!valid && gnCloudktvsongDisConnectNum < kFailuresAllowed) {
      ++gnCloudktvsongDisConnectNum;
      gCloudSongFailureTime = now;
    } else if (valid && !Usable(server) && now - gCloudSongFailureTime < kQuietSeconds) {
      if (gnCloudktvsongDisConnectNum >= kFailuresAllowed) return;
    } else if (!valid && Usable(server)) {
      gCloudSongFailureTime = now;
    }
    server.mQueryIsValid = valid;
    gbk::Copy(server.mQueryServerIP, ip);
    gTransfersvrip.Set(ip);  // both services run on that machine
  });
}

void ResetCloudKtvSong() {
  gpCloudKtvSongQueryServer.With([](std::vector<QueryServerInfo>& servers) {
    gnCloudktvsongDisConnectNum = 0;
    if (!servers.empty()) servers[0].mQueryIsValid = 1;
  });
}

int GetMinConnectedServer(int group, std::string& ip, int& id, const Addresses& except) {
  return LeastLoaded([group](auto& server) { return server.mServerGroupID == group; }, ip, id, except);
}

int GetMinConnectedMainServer(std::string& ip, int& id, const Addresses& except) {
  return LeastLoaded([](auto& server) { return server.mServerType == 1; }, ip, id, except);
}

int GetMinConnectedOfAll(std::string& ip, int& id, const Addresses& except) {
  return LeastLoaded([](auto&) { return true; }, ip, id, except);
}

int GetOneConnectedMainServer(std::string& ip) {
  auto server = gVideoServer.First(UsableMain);
  if (!server) return 0;
  ip = Ip(*server);
  return 1;
}

int GetConnectedMainServerByNum(std::string& ip, int& id, int n) {
  auto server = gVideoServer.At(n);
  if (!server) return 3;
  if (!UsableMain(*server)) return 1;
  ip = Ip(*server);
  id = server->mServerID;
  return 2;
}

int GetConnectedQueryServer(std::string& ip) {
  return gpQueryServer.With([&](const std::vector<QueryServerInfo>& servers) {
    size_t asked = gnIsAllServerValid == 1 ? servers.size() : std::min<size_t>(servers.size(), 2);
    for (size_t i = 0; i < asked; ++i) {
      if (!Usable(servers[i])) continue;
      ip = Ip(servers[i]);
      return 1;
    }
    return 0;
  });
}

int GetConnectedQueryServerByIndex(std::string& ip, int n) {
  auto server = gpQueryServer.At(n);
  return server && Usable(*server) ? Give(server, ip) : 0;
}

int GetDataServerIP(std::string& ip, int n) { return Give(gpQueryServer.At(n), ip); }
int GetConnectedQueryServerForApache(int n, std::string& ip) { return GetDataServerIP(ip, n); }

int GetConnectedMainQueryServerByNum(std::string& ip, int& id, int n) {
  auto server = gpQueryServer.At(n);
  if (!server) return 3;
  if (!Usable(*server)) return 1;
  ip = Ip(*server);
  id = server->mQueryServerID;
  return 2;
}

int GetConnectedQueryServer_ByGroupID(std::string& ip, int group) {
  std::string found;
  if (!GetConnectedQueryServerEx_ByGroupID(found, group, 1)) return 0;
  ip = found;
  return 1;
}

int GetConnectedQueryServerEx_ByGroupID(std::string& ip, int group, int k) {
  ip.clear();
  auto ofGroup =
      gVideoServer.All([group](auto& server) { return server.mServerGroupID == group && Usable(server); });
  for (const VideoServerInfo& video : ofGroup) {
    auto same = gpQueryServer.First([&](auto& query) { return Usable(query) && Ip(query) == Ip(video); });
    if (same && --k == 0) return Give(same, ip);
  }
  return 0;
}

int GetConnectedQueryCloudServer(std::string& ip) { return FirstEntry(gpCloudQueryServer, ip); }
int GetConnectedQueryCloudKtvSongServer(std::string& ip) { return FirstEntry(gpCloudKtvSongQueryServer, ip); }
int GetConnectedQueryKTVServiceServer(std::string& ip) { return FirstEntry(gpKTVServiceQueryServer, ip); }
int GetConnectedQueryKavimorServiceServer(std::string& ip) {
  return FirstEntry(gpKavimorServiceQueryServer, ip);
}

int GetConnectedQueryKavimorBusinessesServer(std::string& ip) {
  return gpKavimorBusinessesQueryServer.With([&](std::vector<QueryServerInfo>& servers) {
    auto found = std::find_if(servers.begin(), servers.end(), [](auto& server) { return Usable(server); });
    if (found != servers.end()) {
      ip = Ip(*found);
      return 1;
    }
    for (QueryServerInfo& server : servers) server.mQueryIsValid = 1;
    return 0;
  });
}

void IsAllServerValid() {
  gnIsAllServerValid = 0;
  std::string ip;
  for (int i = 0; i < GetQueryServerNum() && !gnIsAllServerValid; ++i) {
    if (!GetDataServerIP(ip, i)) continue;
    gKtvsvrip.Set(ip);
    if (KRFileExist(("http://" + ip + "/AllServerValid.txt").c_str())) gnIsAllServerValid = 1;
  }
}

}  // namespace ktv
