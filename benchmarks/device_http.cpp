// Fetching a 4 MB file over the loopback, against plain recv calls into a buffer.
#include <netinet/tcp.h>

#include <string>

#include "../tests/support/peer.h"
#include "device/file.h"
#include "device/socket.h"
#include "measure.h"

// Fetches one reply of a 4 MB body from a peer in this process in two ways, through KRFileOpen and
// KRFileRead and through a raw socket. Both ways open a new connection each round and fill the
// same buffer, and either aborts the program when it comes up short. The exit code is 0 while the
// median of the first stays within 1.3 times that of the second.
int main() {
  using namespace ktv;
  const std::string reply = tests::HttpReplyText(std::string(4 << 20, 'x'), "image/png");
  tests::TcpPeer web([&](tests::Connection& c) {
    char head[4096];
    recv(c.Descriptor(), head, sizeof head, 0);
    c.Write(reply);
  });
  const std::string url = web.Url("/skin.png");
  std::string buffer(reply.size(), 0);

  auto ours = [&] {
    FileHandle file(KRFileOpen(url.c_str()));
    int got = 0;
    if (!file || !KRFileRead(file.get(), buffer.data(), file->length, &got) || got != 4 << 20) std::abort();
  };
  auto plain = [&] {
    int fd = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in where{};
    where.sin_family = AF_INET;
    where.sin_port = htons(web.Port());
    where.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    if (connect(fd, reinterpret_cast<sockaddr*>(&where), sizeof where) != 0) std::abort();
    send(fd, "GET /skin.png HTTP/1.1\r\n\r\n", 26, 0);
    // The reply's head is counted along with the body, so the loop ends at exactly the bytes the
    // peer writes, without parsing a length or waiting for the close.
    for (size_t done = 0; done < reply.size();) {
      ssize_t got = recv(fd, buffer.data() + done, buffer.size() - done, 0);
      if (got <= 0) std::abort();
      done += got;
    }
    close(fd);
  };
  return !benchmarks::Compare("HTTP client, 4 MB / plain recv", 1.3, ours, plain, 101);
}
