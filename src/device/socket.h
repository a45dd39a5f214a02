// One TCP or UDP socket (IPv4), and the box's hardware address.
#pragma once

#include <netinet/in.h>

#include <cstdint>
#include <memory>

namespace ktv {

struct KRString;

enum SocketType { kTcp = 0, kUdp = 1 };

struct KRSocket {
  uint32_t type;
  int timeOut;         // milliseconds; kept for callers, the reads wait kSocketPatience
  int receiveTimeOut;  // the same
  KRString* host;
  int fd;
  sockaddr_in local;
  sockaddr_in remote;  // TCP: the peer; UDP: where every write goes
};

constexpr int kSocketPatience = 8000;  // milliseconds that a read waits for data

int KRSocketInit();
int KRSocketDestroy();

// Null when the host is unknown, or when a TCP peer refused three times (one second each at most).
KRSocket* KRSocketOpen(KRString* host, int localPort, int remotePort, int type);
KRSocket* KRSocketOpen(const char* host, int localPort, int remotePort, int type);
void KRSocketClose(KRSocket* socket);

struct SocketCloser {
  void operator()(KRSocket* socket) const { KRSocketClose(socket); }
};
using SocketPtr = std::unique_ptr<KRSocket, SocketCloser>;

int KRSetNoBlockSatus(KRSocket* socket);

// Bytes received; 0 when nothing came in time or the TCP peer closed; -1 on an error.
int KRSocketRead(KRSocket* socket, void* buffer, int size);
// `size` once all have come within the time of an answer, else -1. A size of 0 is an error too: skip the call
// then.
int KRSocketReadUntilDone(KRSocket* socket, void* buffer, int size);
int KRSocketWrite(KRSocket* socket, const void* data, int size);
int KRSocketWriteUntilDone(KRSocket* socket, const void* data, int size);
// One receive without the wait before it.
int KRSocketBlockRead(KRSocket* socket, void* buffer, int size);

// Address in network byte order, port in host order; 0 keeps what there is.
int KRSocketSetServeraddr(KRSocket* socket, uint32_t address, uint16_t port);
int KRSocketSetRecvTimeout(KRSocket* socket, int milliseconds);
int KRSocketGetLocalPort(KRSocket* socket);
int KRSocketGetMsgLen(KRSocket* socket);

// Waits until the descriptor has something to read (or an error): 1, 0 after the time-out, -1 on a failure.
int WaitReadable(int fd, int milliseconds);

// "001A2B3C4D5E" for eth0, or null. One buffer for the whole program: copy it at once.
const char* KRGetMacaddress();

}  // namespace ktv
