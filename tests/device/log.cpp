/*
 * Checks the debug log, which sends each line as datagrams to the broadcast address derived from
 * the configured server, and the small table of cursors. The fixture writes the settings file,
 * listens on the log's port and only then enables logging; teardown undoes this so that other
 * tests stay quiet. Tests send first and read afterwards, relying on the socket to queue the
 * datagrams. An empty result from the reader means that nothing arrived in time.
 */
#include "device/log.h"

#include <arpa/inet.h>
#include <fnmatch.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <fstream>
#include <set>
#include <thread>

#include "device/box.h"
#include "device/settings.h"

namespace ktv {
namespace {

TEST(Log, GoesToTheNetworkOfTheServer) {
  // The network size follows the first number of the address: up to 127 one number is kept, from
  // 128 to 191 two, and from 192 three. Anything that is not a numeric address is passed through
  // unchanged.
  const char* cases[][2] = {{"10.1.2.3", "10.255.255.255"},    {"127.0.0.1", "127.255.255.255"},
                            {"128.0.0.1", "128.0.255.255"},    {"172.16.5.4", "172.16.255.255"},
                            {"223.1.2.3", "223.1.2.255"},      {"server", "server"},
                            {"192.168.1.10", "192.168.1.255"}, {"", ""}};
  for (auto& [server, address] : cases) EXPECT_EQ(BroadcastAddress(server), address);
}

// The listener of the venue's technician. The network is the box's own loopback.
class LogThreads : public testing::Test {
 protected:
  void SetUp() override {
    std::ofstream(kNetworkSettings) << "SERVER=127.0.0.1\n";
    socket_ = socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(6001);
    // Two megabytes hold the whole burst of a test, since reading starts only after all lines were
    // sent.
    int size = 1 << 21;
    setsockopt(socket_, SOL_SOCKET, SO_RCVBUF, &size, sizeof size);
    ASSERT_EQ(bind(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    // After 300 ms without a datagram recv gives up, so a check for silence ends instead of
    // hanging.
    timeval limit = {0, 300000};
    setsockopt(socket_, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    gDebugEnable = 1;
  }
  void TearDown() override {
    gDebugEnable = 0;
    close(socket_);
    std::ofstream(kNetworkSettings) << "SERVER=10.10.1.1\n";
  }
  std::string Next() {
    // More than the largest UDP datagram, so recv cannot cut one short.
    std::string text(70000, 0);
    ssize_t length = recv(socket_, text.data(), text.size(), 0);
    text.resize(length < 0 ? 0 : length);
    return text;
  }
  int socket_ = -1;
};

TEST_F(LogThreads, SaysWhoWhereAndWhat) {
  // KRDebugFunction takes its text literally, so the percent signs must come through; DebugLog is
  // the one that formats.
  KRDebugFunction("ktv/ktv", -12, "50% %s 电影");
  const std::string form =
      "Thread:" + std::to_string(gettid()) +
      "  50% %s 电影  <file: ktv/ktv  >  <line: -12  >    >  < datetime: ??? ?[0-9] 2[0-9][0-9][0-9]  "
      "[0-9][0-9]:[0-9][0-9]:[0-9][0-9]  >";
  std::string text = Next();
  EXPECT_EQ(fnmatch(form.c_str(), text.c_str(), 0), 0) << text;
  KRDebugFunction("f", 1, std::string(3000, 'x').c_str());
  text = Next();
  // The text is cut at 2046 bytes; the rest of the line contains no x to disturb the count.
  EXPECT_EQ(std::count(text.begin(), text.end(), 'x'), 2046);
  DebugLog("f", 1, "%s%d", "电", 5);
  EXPECT_NE(Next().find("电5  <file"), std::string::npos);
  // A long line is split into datagrams of 16000 bytes: 33000 for the name and some more for the
  // rest leave just over 1000 for the third. All three must be read here, or they would spoil the
  // check for silence below.
  KRDebugFunction(std::string(33000, 'f').c_str(), 1, "long");
  EXPECT_EQ(Next().size(), 16000u);
  EXPECT_EQ(Next().size(), 16000u);
  EXPECT_LT(Next().size(), 2000u);
  KRDebugFunction("f", 1, nullptr);
  gDebugEnable = 0;
  KRDebugFunction("f", 1, "off");
  DebugLog("f", 1, "off");
  // Neither the null text nor the two calls with logging off may have sent anything.
  EXPECT_EQ(Next(), "");
}

TEST_F(LogThreads, LinesStayWhole) {
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t) {
    threads.emplace_back([t] {
      // The four threads write the numbers 0 to 99 once each, so 100 different numbers prove that
      // no line was lost or mixed with another.
      for (int i = 0; i < 25; ++i) DebugLog("f", t, "[%d]", t * 25 + i);
    });
  }
  for (std::thread& thread : threads) thread.join();
  std::set<std::string> lines;
  for (int i = 0; i < 100; ++i) {
    std::string text = Next();
    lines.insert(text.substr(text.find('['), text.find(']') - text.find('[')));
  }
  EXPECT_EQ(lines.size(), 100u);
}

TEST(Log, CursorTable) {
  int cursors[2];
  // The table stores the pointer itself, and choosing a number makes that same pointer current.
  KRDeviceSetCursor(&cursors[0], 12);
  KRDeviceSetCursor(&cursors[1], 3);
  KRDeviceSetCurrentCursor(12);
  EXPECT_EQ(KRDeviceGetCurrentCursor(), &cursors[0]);
  KRDeviceSetCurrentCursor(3);
  EXPECT_EQ(KRDeviceGetCurrentCursor(), &cursors[1]);
  KRDeviceSetCurrentCursor(0);
  KRDeviceSetCursor(nullptr, 0);
  KRDeviceSetCursor(nullptr, 3);
}

}  // namespace
}  // namespace ktv
