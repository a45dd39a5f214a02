/*
 * Checks how settings are looked up in the files at their real paths, and how a default URL and a
 * proxy are found by asking the network. The fixture keeps the network settings in memory during
 * each test and writes them back afterwards. For the network part, a small UDP peer on this
 * machine gives prepared answers to one question, and the results are read from the return value
 * and the global proxy variables.
 */
#include "device/settings.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fstream>
#include <thread>

namespace ktv {
namespace {

class Settings : public testing::Test {
 protected:
  void SetUp() override {
    std::ifstream file(kNetworkSettings);
    before_.assign(std::istreambuf_iterator<char>(file), {});
  }
  void TearDown() override {
    // One test puts a directory at this path, and a file could not be written over it, so this
    // comes before Write. On an ordinary file rmdir fails and changes nothing.
    rmdir(kNetworkSettings);
    Write(before_);
    unlink(kDecoderSettings);
  }
  void Write(const std::string& text, const char* path = kNetworkSettings) { std::ofstream(path) << text; }
  // A null result becomes "(null)", which keeps a file that can't be read apart from a key that
  // isn't there, which gives "".
  std::string Get(const char* key, KRString* (*read)(const char*) = KRGetNetworkInfo) {
    KRStringPtr value(read(key));
    return value ? value->mStr : "(null)";
  }
  std::string before_;
};

TEST_F(Settings, TheFirstLineThatHoldsTheKeyWins) {
  Write(
      "VIDEOSERVER=10.0.0.9\nSERVER=10.0.0.1\n=Route\nRouteID = my\t router 7 \r\nServerIP = 10.0.0.1 "
      "\r\na-b=c=d\nlast" +
      std::string(12000, 'x') + "=5");
  EXPECT_EQ(Get("SERVER"), "10.0.0.9");
  EXPECT_EQ(Get("serverip"), "10.0.0.1");
  EXPECT_EQ(Get("route"), "myrouter7");
  EXPECT_EQ(Get("RouteID", KRGetNetworkInfo_New), " my router 7 ");
  EXPECT_EQ(Get("a-b"), "c=d");
  EXPECT_EQ(Get("missing"), "");
  EXPECT_EQ(Get("last"), "");
}

TEST_F(Settings, NoFileIsNotAnEmptyOne) {
  unlink(kNetworkSettings);
  EXPECT_EQ(Get("SERVER"), "(null)");
  // A directory at the path must count as no file too, even though the path exists.
  mkdir(kNetworkSettings, 0755);
  EXPECT_EQ(Get("SERVER"), "(null)");
  EXPECT_EQ(KRGetProxyInfoInt("buffernum"), 0);
  Write("buffernum=12abc\nappmode=\n", kDecoderSettings);
  EXPECT_EQ(KRGetProxyInfoInt("buffernum"), 12);
  EXPECT_EQ(KRGetProxyInfoInt("appmode"), 0);
}

// Answers questions that the box broadcasts on its network.
class Discovery {
 public:
  // The socket is bound before the thread starts, so a question sent right after construction
  // waits in its queue. The five-second limit ends recvfrom when no question comes, or the join in
  // the destructor would hang.
  explicit Discovery(std::vector<std::string> answers) : socket_(socket(AF_INET, SOCK_DGRAM, 0)) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(11111);
    bind(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address);
    timeval limit = {5, 0};
    setsockopt(socket_, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    thread_ = std::thread([this, answers] {
      char text[100] = {};
      sockaddr_in from;
      socklen_t size = sizeof from;
      recvfrom(socket_, text, sizeof text, 0, reinterpret_cast<sockaddr*>(&from), &size);
      question = text;
      for (const std::string& answer : answers) {
        sendto(socket_, answer.data(), answer.size(), 0, reinterpret_cast<sockaddr*>(&from), size);
      }
    });
  }
  ~Discovery() {
    thread_.join();
    close(socket_);
  }
  std::string question;

 private:
  int socket_;
  std::thread thread_;
};

TEST_F(Settings, AsksTheNetworkForUrlAndProxy) {
  char url[1008];
  {
    // The first answer has no known prefix and must be skipped in favour of the second. Each peer
    // lives in its own block because the next one binds the same port.
    Discovery peer({"nonsense", "Default URL:::::http://10.0.0.5/"});
    EXPECT_EQ(KRFindDefaultUrl(url), 1);
    EXPECT_STREQ(url, "http://10.0.0.5/");
  }
  {
    // An answer without a port still counts as found, but turns no proxy on.
    Discovery peer({"HTTP Proxy:::::10.0.0.5"});
    ASSERT_EQ(KRFindHttpProxy(), 1);
    EXPECT_EQ(gUsingProxy, 0);
  }
  {
    Discovery peer({"HTTP Proxy:::::10.0.0.5:3128"});
    ASSERT_EQ(KRFindHttpProxy(), 1);
    EXPECT_EQ(gUsingProxy, 1);
    EXPECT_STREQ(gProxy->mStr, "10.0.0.5");
    EXPECT_EQ(gProxyPort, 3128);
  }
  {
    Discovery peer({"No HTTP Proxy"});
    ASSERT_EQ(KRFindHttpProxy(), 1);
    EXPECT_EQ(gUsingProxy, 0);
  }
  // These globals outlive the test, so the string is freed and the port set back for whatever runs
  // next.
  KRString_Destroy(std::exchange(gProxy, nullptr));
  gProxyPort = 80;
}

}  // namespace
}  // namespace ktv
