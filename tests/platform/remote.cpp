// The socket by which the house around a box takes its pictures.
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <vector>

#include "platform/board.h"
#include "platform/plat.h"

namespace {

// Each test gets its own folder and socket. The variable must be set before the remote starts, and
// the remote is stopped before its folder is removed.
class Remote : public testing::Test {
 protected:
  void SetUp() override {
    char name[] = "/tmp/remote-XXXXXX";
    folder = mkdtemp(name);
    setenv("KTV_REMOTE", (folder + "/socket").c_str(), 1);
    Plat_StartRemote();
  }
  void TearDown() override {
    Plat_StopRemote();
    unsetenv("KTV_REMOTE");
    std::filesystem::remove_all(folder);
  }

  // Sends one request and reads until the other side closes, so a refused request comes back as an
  // empty vector. There is room for 100,000 pixels; 128 x 72 takes 9,216.
  std::vector<uint32_t> Ask(const char* line) {
    int peer = socket(AF_UNIX, SOCK_STREAM, 0);
    sockaddr_un address = {AF_UNIX, {}};
    strcpy(address.sun_path, (folder + "/socket").c_str());
    EXPECT_EQ(connect(peer, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    send(peer, line, strlen(line), 0);
    std::vector<uint32_t> pixels(100000);
    size_t got = 0;
    // A stream hands over the answer in pieces of any size, so the position is counted in bytes
    // and turned into pixels at the end.
    for (ssize_t n;
         (n = recv(peer, reinterpret_cast<char*>(pixels.data()) + got, pixels.size() * 4 - got, 0)) > 0;)
      got += n;
    close(peer);
    pixels.resize(got / 4);
    return pixels;
  }

  std::string folder;
};

TEST_F(Remote, GivesTheWholePanelScaled) {
  int32_t panel = KM_GetGraphicsFramebufferSurface(0, 0);
  KM_SurfaceFill(panel, nullptr, 0xff336699);
  KM_SetGraphicsFramebuffer(0, 0, panel);
  std::vector<uint32_t> pixels = Ask("picture 0 128 72\n");
  ASSERT_EQ(pixels.size(), 128u * 72u);
  // The middle pixel, row 36 and column 64; the mask leaves out alpha.
  EXPECT_EQ(pixels[36 * 128 + 64] & 0xffffff, 0x336699u);
}

TEST_F(Remote, AnswersNothingToBadRequestsAndStaysUsable) {
  for (const char* line : {"picture 0 -1 5\n", "picture 0 99999 99999\n", "picture\n", "\n", "rubbish\n"})
    EXPECT_TRUE(Ask(line).empty()) << line;
  EXPECT_EQ(Ask("picture 1 4 4\n").size(), 16u);
}

}  // namespace
