#include "ktv/net/servers.h"

#include <gtest/gtest.h>

#include "ktv/net/connection.h"
#include "ktv/venue.h"

namespace ktv {
namespace {

using namespace tests;

VideoServerInfo Video(const char* ip, int id, int group, int load, int type = 0, int valid = 1) {
  VideoServerInfo server = {};
  snprintf(server.mServerIP, sizeof server.mServerIP, "%s", ip);
  server.mServerID = id;
  server.mServerGroupID = group;
  server.mServerConnectNum = load;
  server.mServerType = type;
  server.mServerIsValid = valid;
  return server;
}

class Servers : public testing::Test {
 protected:
  void SetUp() override {
    InitVideoServer();
    InitQueryServer();
    ResetCloudKtvSong();
    gnIsAllServerValid = 0;
  }
  std::string ip_;
  int id_ = -1;
};

TEST_F(Servers, TheLeastLoadedOfTheGroupIsChosen) {
  VideoServerInfo servers[] = {Video("10.0.0.1", 1, 5, 100000), Video("10.0.0.2", 2, 5, 30),
                               Video("10.0.0.3", 3, 5, 30), Video("10.0.0.4", 4, 6, 0, 1),
                               Video("10.0.0.5", 5, 5, 99999)};
  SetVideoServer(servers, 5);
  EXPECT_EQ(GetMinConnectedServer(5, ip_, id_), 1);
  EXPECT_EQ(ip_, "10.0.0.2");
  SetVideoServerError(2, 1);
  UpdataVideoServer("10.0.0.3", 3, 0, 0);
  EXPECT_EQ(GetMinConnectedServer(5, ip_, id_), 1);
  EXPECT_EQ(id_, 5);
  ClearVideoServerError();
  EXPECT_EQ(GetMinConnectedServer(5, ip_, id_), 1);
  EXPECT_EQ(id_, 2);
  UpdataVideoServer("10.0.0.33", 3, 7, 1);  // it announces itself again, from a new address
  EXPECT_EQ(GetMinConnectedServer(5, ip_, id_), 1);
  EXPECT_EQ(ip_, "10.0.0.33");
  EXPECT_EQ(GetMinConnectedMainServer(ip_, id_), 1);
  EXPECT_EQ(id_, 4);
  EXPECT_EQ(GetConnectedMainServerByNum(ip_, id_, 3), 2);
  EXPECT_EQ(GetConnectedMainServerByNum(ip_, id_, 1), 1);
  EXPECT_EQ(GetConnectedMainServerByNum(ip_, id_, 5), 3);
  EXPECT_EQ(GetMinConnectedServer(9, ip_, id_), 0);
}

TEST_F(Servers, OnlyTwoQueryServersAreAskedUnlessAllAreGood) {
  UseQueryServers({"10.0.0.1", "10.0.0.2", "10.0.0.3"});
  UpdataQueryServer("10.0.0.1", 3233, 0);
  UpdataQueryServer("10.0.0.2", 3234, 0);  // not its port
  EXPECT_EQ(GetConnectedQueryServer(ip_), 1);
  EXPECT_EQ(ip_, "10.0.0.2");
  UpdataQueryServer("10.0.0.2", 0, 0);
  EXPECT_EQ(GetConnectedQueryServer(ip_), 0);
  gnIsAllServerValid = 1;
  EXPECT_EQ(GetConnectedQueryServer(ip_), 1);
  EXPECT_EQ(ip_, "10.0.0.3");
  EXPECT_EQ(GetConnectedQueryServerForApache(0, ip_), 1);
  EXPECT_EQ(ip_, "10.0.0.1");
  EXPECT_EQ(GetConnectedQueryServerForApache(3, ip_), 0);
  EXPECT_EQ(GetConnectedQueryServerForApache(-1, ip_), 0);
}

TEST_F(Servers, BusinessServersComeBackWhenAllHaveFailed) {
  QueryServerInfo server = QueryServer("10.0.0.1");
  SetQueryKavimorBusinessesServer(&server, 1);
  UpdataQueryKavimorBusinessesServer("10.0.0.1", 8899, 0);
  EXPECT_EQ(GetConnectedQueryKavimorBusinessesServer(ip_), 0);
  EXPECT_EQ(GetConnectedQueryKavimorBusinessesServer(ip_), 1);
}

TEST_F(Servers, QueryServersOfAGroupAreCountedInTheVideoTablesOrder) {
  VideoServerInfo videos[] = {Video("10.0.0.3", 1, 5, 0), Video("10.0.0.9", 2, 5, 0),
                              Video("10.0.0.1", 3, 5, 0)};
  SetVideoServer(videos, 3);
  UseQueryServers({"10.0.0.1", "10.0.0.2", "10.0.0.3"});
  EXPECT_EQ(GetConnectedQueryServerEx_ByGroupID(ip_, 5, 1), 1);
  EXPECT_EQ(ip_, "10.0.0.3");
  EXPECT_EQ(GetConnectedQueryServerEx_ByGroupID(ip_, 5, 2), 1);
  EXPECT_EQ(ip_, "10.0.0.1");
  EXPECT_EQ(GetConnectedQueryServerEx_ByGroupID(ip_, 5, 3), 0);
  EXPECT_EQ(ip_, "");
}

TEST_F(Servers, TheCloudSongServerRestsAfterThreeFailures) {
  QueryServerInfo server = QueryServer("10.0.0.1");
  SetQueryCloudKtvSongServer(&server, 1);
  for (int i = 0; i < 2; ++i) {
    UpdataQueryCloudKtvSongServer("10.0.0.1", 11210, 0, 1000 + i);
    EXPECT_EQ(GetConnectedQueryCloudKtvSongServer(ip_), 0);
    UpdataQueryCloudKtvSongServer("10.0.0.1", 0, 1, 1001 + i);
    EXPECT_EQ(GetConnectedQueryCloudKtvSongServer(ip_), 1);
  }
  UpdataQueryCloudKtvSongServer("10.0.0.1", 11210, 0, 2000);
  UpdataQueryCloudKtvSongServer("10.0.0.1", 0, 1, 2899);
  EXPECT_EQ(GetConnectedQueryCloudKtvSongServer(ip_), 0);
  UpdataQueryCloudKtvSongServer("10.0.0.2", 0, 1, 2900);
  EXPECT_EQ(GetConnectedQueryCloudKtvSongServer(ip_), 1);
  EXPECT_EQ(gTransfersvrip.Get(), "10.0.0.2");
}

// --- Announcements ---

std::string Announcement(int kind, int id, int load, std::string_view ip, size_t size = 32) {
  std::string text = Number(kind) + std::string(2, '\0') + static_cast<char>(load) + static_cast<char>(id);
  for (int word : {0, 4}) {
    uint8_t sum = 0;
    for (int i = 0; i < 4; ++i) sum += text[word + i];
    text += static_cast<char>(sum);
  }
  text.resize(16);
  text += ip;
  text.resize(size);
  return text;
}

void Announce(const std::string& datagram, std::string_view sender = "10.0.0.8") {
  HandleServerAnnouncement(std::as_bytes(std::span(datagram)), sender);
}

TEST_F(Servers, AnnouncementsUpdateTheTableOfTheirKind) {
  VideoServerInfo video = Video("10.0.0.1", 200, 5, 0, 0, 0);
  SetVideoServer(&video, 1);
  QueryServerInfo query = QueryServer("10.0.0.1", 1, 0);
  SetQueryServer(&query, 1);
  SetQueryKTVServiceServer(&query, 1);

  std::string damaged = Announcement(2, 200, 255, "10.0.0.7");
  damaged[8] ^= 1;
  const std::string dropped[] = {damaged,
                                 Announcement(2, 200, 255, "10.0.0.7").substr(0, 9),
                                 Announcement(2, 200, 255, "10.0.0.7").substr(0, 10),
                                 Announcement(2, 200, 255, "/etc/passwd"),
                                 Announcement(2, 200, 255, std::string(300, '1'), 316),
                                 Announcement(2, 201, 255, "10.0.0.7"),
                                 Announcement(5, 200, 255, "10.0.0.7"),
                                 Announcement(-1, 200, 255, "10.0.0.7"),
                                 ""};
  for (const std::string& datagram : dropped) Announce(datagram);
  EXPECT_EQ(GetMinConnectedServer(5, ip_, id_), 0);

  Announce(Announcement(2, 200, 255, "123.123.123.123", 31));  // no terminator
  EXPECT_EQ(GetMinConnectedServer(5, ip_, id_), 1);
  EXPECT_EQ(ip_, "123.123.123.123");
  Announce(Announcement(1, 0, 0, "10.0.0.1"));
  EXPECT_EQ(GetConnectedQueryServer(ip_), 1);
  Announce(Announcement(6, 0, 0, "10.0.0.4"));
  EXPECT_EQ(GetConnectedQueryKTVServiceServer(ip_), 1);
  EXPECT_EQ(ip_, "10.0.0.4");
  Announce(Announcement(0, 0, 0, ""), "10.0.0.9");
  EXPECT_EQ(sMainServerIP.Get(), "10.0.0.9");
}

TEST_F(Servers, TheStartWaitsForAMainServerAndADatabaseOfItsOwnSubnet) {
  WriteNetworkSettings("IP=10.10.1.20\nNMASK=255.255.255.0\n");
  KR_IninUpdataServer("10.10.1.20");
  ASSERT_NE(KR_UpdataServerOpen(), 0);
  std::atomic<bool> found = false;
  std::thread venue([&] {
    Descriptor here(BoundSocket(SOCK_DGRAM, 0, "10.10.1.20")),
        elsewhere(BoundSocket(SOCK_DGRAM, 0, "127.0.0.1"));
    sockaddr_in group, direct;
    MakeAddress("233.0.0.1", 5150, group);
    MakeAddress("127.0.0.1", 5150, direct);
    while (!found) {
      std::string database = Announcement(1, 0, 0, "10.10.1.99"), main = Announcement(0, 0, 0, "");
      SendTo(elsewhere.get(), direct, database.data(), database.size());
      SendTo(here.get(), group, main.data(), main.size());
      SleepMs(20);
      SendTo(here.get(), group, database.data(), database.size());
    }
  });
  std::string mainIP, databaseIP;
  EXPECT_EQ(KR_UpdataGetServerInfo(mainIP, databaseIP), 1);
  EXPECT_EQ(mainIP, "10.10.1.20");
  EXPECT_EQ(databaseIP, "10.10.1.20");
  sMainServerIP.Set("");
  KR_UpdataServerThread();
  EXPECT_TRUE(Eventually([] { return sMainServerIP.Get() == "10.10.1.20"; }));
  found = true;
  venue.join();
  KR_UpdataServerClose();
  EXPECT_EQ(KR_UpdataGetServerInfo(mainIP, databaseIP), 0);
}

TEST_F(Servers, ASilentDatabaseIsLeftForAnotherOneAndKeptWithoutOne) {
  WriteNetworkSettings("IP=127.0.0.1\nNMASK=255.0.0.0\n");
  KR_IninUpdataServer("10.10.1.20");
  ASSERT_NE(KR_UpdataServerOpen(), 0);
  const Descriptor mainServer(BoundSocket(SOCK_DGRAM, 0, "127.0.0.9")),
      silent(BoundSocket(SOCK_DGRAM, 0, "127.0.0.2")), other(BoundSocket(SOCK_DGRAM, 0, "127.0.0.3"));
  sockaddr_in box;
  MakeAddress("127.0.0.1", 5150, box);
  const auto announce = [&box](const Descriptor& server, int kind) {
    const std::string datagram = Announcement(kind, 0, 0, "");
    SendTo(server.get(), box, datagram.data(), datagram.size());
  };
  std::string mainIP = "127.0.0.8", databaseIP = "127.0.0.2";
  announce(mainServer, 0);
  announce(silent, 1);
  EXPECT_EQ(KR_UpdataGetServerInfo(mainIP, databaseIP), 0);
  EXPECT_EQ(mainIP + " " + databaseIP, "127.0.0.9 127.0.0.2");
  announce(silent, 1);
  announce(other, 1);
  announce(silent, 1);
  announce(mainServer, 0);
  EXPECT_EQ(KR_UpdataGetServerInfo(mainIP, databaseIP), 1);
  EXPECT_EQ(databaseIP, "127.0.0.3");
  KR_UpdataServerClose();
}

}  // namespace
}  // namespace ktv
