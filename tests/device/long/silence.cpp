// Servers that take a connection and then say nothing: each read or write waits eight seconds and no longer.
#include <gtest/gtest.h>

#include <future>
#include <string>

#include "device/clock.h"
#include "device/file.h"
#include "device/socket.h"
#include "support/peer.h"

namespace ktv {
namespace {

TEST(Silence, EndsAReadAndTheWaitForAFile) {
  tests::TcpPeer peer([](tests::Connection& c) { c.WaitForEnd(); });
  SocketPtr socket(KRSocketOpen("127.0.0.1", 0, peer.Port(), kTcp));
  char byte;
  int64_t start = MonotonicMs();
  EXPECT_EQ(KRSocketRead(socket.get(), &byte, 1), 0);
  EXPECT_NEAR(MonotonicMs() - start, 8000, 500);
  start = MonotonicMs();
  FileHandle file(KRFileOpen(peer.Url("/").c_str()));
  EXPECT_EQ(KRFileLength(file.get()), 0);
  EXPECT_NEAR(MonotonicMs() - start, 8000, 500);
}

TEST(Silence, EndsAWriteThatNobodyReads) {
  std::promise<void> over;
  tests::TcpPeer peer([waits = over.get_future().share()](tests::Connection&) { waits.wait(); });
  SocketPtr socket(KRSocketOpen("127.0.0.1", 0, peer.Port(), kTcp));
  const std::string picture(64 << 20, 'a');
  EXPECT_EQ(KRSocketWriteUntilDone(socket.get(), picture.data(), int(picture.size())), -1);
  over.set_value();
}

}  // namespace
}  // namespace ktv
