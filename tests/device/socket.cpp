/*
 * Exercises the socket functions over the loopback address against TCP and UDP peers that run a
 * given handler. The TCP tests cover full and short reads, a peer that has gone and addresses that
 * can't be opened. The UDP test follows datagrams as the destination changes between two peers.
 * SocketPtr owns each opened socket; the last test needs no peer.
 */
#include "device/socket.h"

#include <gtest/gtest.h>

#include "support/peer.h"

namespace ktv {
namespace {

using tests::Connection;
using tests::TcpPeer;
using tests::UdpPeer;

TEST(Socket, ReadsWhatThePeerSendsAndFailsWhenItClosesEarly) {
  // The peer reads one digit, sends that many bytes and closes. For "9" the reader asks for 10
  // bytes and gets -1 because the stream ends first; for "5" it asks for exactly 5 and succeeds.
  TcpPeer peer([](Connection& c) { c.Write(std::string(c.Read(1)[0] - '0', 'x')); });
  char buffer[10];
  for (auto [sent, result] : {std::pair{"9", -1}, {"5", 5}}) {
    SocketPtr socket(KRSocketOpen("127.0.0.1", 0, peer.Port(), kTcp));
    ASSERT_TRUE(socket);
    EXPECT_EQ(KRSocketWriteUntilDone(socket.get(), sent, 1), 1);
    EXPECT_EQ(KRSocketReadUntilDone(socket.get(), buffer, result > 0 ? result : 10), result);
    EXPECT_EQ(KRSocketRead(socket.get(), buffer, 10), 0);
    EXPECT_EQ(KRSocketReadUntilDone(socket.get(), buffer, 0), -1);
    EXPECT_EQ(KRSocketWrite(socket.get(), buffer, 0), -1);
  }
}

TEST(Socket, WritingToAClosedPeerFailsWithoutASignal) {
  TcpPeer peer([](Connection&) {});
  SocketPtr socket(KRSocketOpen("127.0.0.1", 0, peer.Port(), kTcp));
  char byte;
  EXPECT_EQ(KRSocketRead(socket.get(), &byte, 1), 0);
  int result = 1;
  // The first writes after the peer has closed may still succeed, since the kernel learns of it
  // only when the reset arrives. Hence up to 100 tries, a millisecond apart. A SIGPIPE would end
  // the whole test program.
  for (int i = 0; i < 100 && result == 1; ++i) {
    result = KRSocketWrite(socket.get(), "x", 1);
    usleep(1000);
  }
  EXPECT_EQ(result, -1);
}

TEST(Socket, RefusesWhatItCannotReach) {
  int closed;
  {
    TcpPeer peer([](Connection&) {});
    // The port was in use a moment ago and its peer is gone after this block, so nothing should be
    // listening there.
    closed = peer.Port();
  }
  EXPECT_FALSE(KRSocketOpen("127.0.0.1", 0, closed, kTcp));
  EXPECT_FALSE(KRSocketOpen("127.0.0.1", 0, 80, 2));
  EXPECT_FALSE(KRSocketOpen("127.0.0.1", 0, -1, kTcp));
  EXPECT_FALSE(KRSocketOpen(static_cast<const char*>(nullptr), 0, 80, kTcp));
  EXPECT_EQ(KRSocketRead(nullptr, nullptr, 1), -1);
  KRSocketClose(nullptr);
}

TEST(Socket, DatagramsGoWhereTheDestinationPoints) {
  auto echo = [](std::string name) {
    return [name](const std::string& text) { return std::vector{name + text}; };
  };
  // Each peer puts its own digit before the text, so the answer tells which of them got the
  // datagram.
  UdpPeer first(echo("1")), second(echo("2"));
  SocketPtr socket(KRSocketOpen("127.0.0.1", 0, first.Port(), kUdp));
  ASSERT_TRUE(socket);
  EXPECT_GT(KRSocketGetLocalPort(socket.get()), 0);
  EXPECT_GE(KRSocketGetMsgLen(socket.get()), 65512);
  auto ask = [&](const char* text, int size) {
    EXPECT_EQ(KRSocketWrite(socket.get(), text, size), size);
    char buffer[10];
    // A failed read returns -1, which as a string length would become a huge number; the lower
    // bound makes it an empty string.
    return std::string(buffer, std::max(KRSocketRead(socket.get(), buffer, sizeof buffer), 0));
  };
  EXPECT_EQ(ask("ab", 2), "1ab");
  EXPECT_EQ(ask("", 0), "1");
  // Zero for address or port keeps the one already set, so the first peer still answers.
  EXPECT_EQ(KRSocketSetServeraddr(socket.get(), 0, 0), 1);
  EXPECT_EQ(ask("ab", 2), "1ab");
  KRSocketSetServeraddr(socket.get(), 0, second.Port());
  EXPECT_EQ(ask("ab", 2), "2ab");
}

TEST(Socket, NamesTheBoxByItsHardwareAddress) {
  const char* address = KRGetMacaddress();
  ASSERT_TRUE(address);
  EXPECT_EQ(strspn(address, "0123456789ABCDEF"), 12u);
  EXPECT_EQ(strlen(address), 12u);
}

}  // namespace
}  // namespace ktv
