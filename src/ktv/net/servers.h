// The venue's servers: which there are, which may be used, and the announcements that keep this current.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "device/clock.h"

namespace ktv {

// An address or another text that one thread rewrites while others read it.
class SharedAddress {
 public:
  std::string Get() const;
  void Set(std::string_view address);
  bool IsEmpty() const { return Get().empty(); }

 private:
  mutable std::mutex lock_;
  std::string text_;
};

extern SharedAddress gKtvsvrip;            // the venue's web server: the query server that was asked last
extern SharedAddress gTransfersvrip;       // transfer server
extern SharedAddress gCloudDownLoadSvrip;  // cloud download server
extern SharedAddress sMainServerIP;        // main server, as it announced itself last

struct VideoServerInfo {
  char mServerIP[20];
  int32_t mServerID;
  int32_t mServerGroupID;
  int32_t mServerIsValid;     // 1: usable
  int32_t mServerConnectNum;  // load as announced
  int32_t mServerType;        // 1: main server, for songs that name no group
  int32_t mServerError;       // failed during the stream open under way
};

struct QueryServerInfo {
  char mQueryServerIP[24];
  int32_t mQueryServerID;
  int32_t mQueryIsValid;  // 1: usable
};

// 1 when some query server's web root holds "AllServerValid.txt": then all query servers are asked, not only
// two.
extern std::atomic<int> gnIsAllServerValid;
void IsAllServerValid();  // asks them, in table order; leaves gKtvsvrip on the last one tested

int InitVideoServer();  // both empty their tables
int InitQueryServer();

void SetVideoServer(const VideoServerInfo* entries, int count);
void SetQueryServer(const QueryServerInfo* entries, int count);
void SetQueryKavimorBusinessesServer(const QueryServerInfo* entries, int count);
void SetQueryCloudServer(const QueryServerInfo* entries, int count);
void SetQueryCloudKtvSongServer(const QueryServerInfo* entries, int count);
void SetQueryKTVServiceServer(const QueryServerInfo* entries, int count);
void SetQueryKavimorServiceServer(const QueryServerInfo* entries, int count);
int GetQueryServerNum();
int GetQueryKavimorBusinessesServerNum();

// A server announced itself (valid 1) or failed (valid 0). A port that is neither 0 nor the table's own
// changes nothing.
void UpdataVideoServer(const char* ip, int id, int load, int valid);
void SetVideoServerError(int id, int value);
void ClearVideoServerError();
void UpdataQueryServer(const char* ip, int port, int valid);
void UpdataQueryKavimorBusinessesServer(const char* ip, int port, int valid);
void UpdataQueryKTVServiceServer(const char* ip, int port, int valid);
void UpdataQueryKavimorServiceServer(const char* ip, int port, int valid);
void UpdataQueryCloudServer(const char* ip, int port, int valid);
void UpdataQueryCloudKtvSongServer(const char* ip, int port, int valid, int64_t now = MonotonicMs() / 1000);
void ResetCloudKtvSong();

// Selection. 1: found, `ip` (and `id`) are filled; 0: none, they keep what they had. Addresses in `except`
// are left out.
using Addresses = std::vector<std::string>;
int GetMinConnectedServer(int group, std::string& ip, int& id, const Addresses& except = {});
int GetMinConnectedMainServer(std::string& ip, int& id, const Addresses& except = {});
int GetMinConnectedOfAll(std::string& ip, int& id, const Addresses& except = {});
int GetOneConnectedMainServer(std::string& ip);
int GetConnectedQueryServer(std::string& ip);
int GetConnectedQueryServerByIndex(std::string& ip, int n);
int GetDataServerIP(std::string& ip, int n);                   // usable or not
int GetConnectedQueryServerForApache(int n, std::string& ip);  // usable or not
int GetConnectedQueryServer_ByGroupID(std::string& ip, int group);
int GetConnectedQueryServerEx_ByGroupID(std::string& ip, int group,
                                        int k);  // k counts from 1; none: ip is emptied
int GetConnectedQueryCloudServer(std::string& ip);
int GetConnectedQueryCloudKtvSongServer(std::string& ip);
int GetConnectedQueryKTVServiceServer(std::string& ip);
int GetConnectedQueryKavimorServiceServer(std::string& ip);
int GetConnectedQueryKavimorBusinessesServer(std::string& ip);  // 0 revives the whole table
// By number: 3 past the end, 2 usable (filled), 1 not usable.
int GetConnectedMainServerByNum(std::string& ip, int& id, int n);
int GetConnectedMainQueryServerByNum(std::string& ip, int& id, int n);

// --- Announcements: UDP multicast 233.0.0.1:5150 ---

int KR_IninUpdataServer(const char* myIP);  // the box's own address, before anything else here
std::string KR_MyAddress();                 // that address (gzMyIP)
int KR_UpdataServerOpen();                  // the socket, 0 on failure
void KR_UpdataServerClose();
// Waits until the main server and a database server of the own subnet have announced themselves: 1.
// 0: without a socket, or soon, with what there is, when `databaseIP` names one that has been silent.
int KR_UpdataGetServerInfo(std::string& mainIP, std::string& databaseIP);
void KR_UpdataServerThread();  // starts the thread that keeps the tables current; KR_UpdataServerClose ends
                               // it
int KR_UpdataServerRead(void* buffer, int n, int* got);
int TestIP(const char* ip);  // 1: in the box's own subnet

// One announcement as it came: drops what is damaged, else updates the table of its kind.
void HandleServerAnnouncement(std::span<const std::byte> datagram, std::string_view sender);

}  // namespace ktv
