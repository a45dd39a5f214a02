// A question to a server against a bare connect, send and receive.
#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <string>
#include <thread>

#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "measure.h"

using namespace ktv;

namespace {

// Compares questions asked through QueryStatus and Query with the least socket code that gets the
// same replies. A thread of this process runs Serve and answers one connection at a time, while
// main asks. A reply is a 32-bit count, followed for GetSongs by that many records of 92 bytes.
// The socket must be listening before the first question, and its shutdown at the end makes the
// thread return so that it can be joined.
constexpr int kPort = 3233, kRecords = 50000, kRecordSize = 92;
constexpr char kRequest[] = "GetSongs\r\n\r\n";
struct Song {
  char bytes[kRecordSize];
};

sockaddr_in Address() {
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(kPort);
  inet_aton("127.0.0.1", &address.sin_addr);
  return address;
}

// Answers "GetSongs" with all records and everything else with a count.
void Serve(int listener, const std::string& records) {
  // The step of the loop closes each connection once its reply is out. The loop ends when accept
  // fails, as it does after the shutdown in main.
  for (int fd; (fd = accept(listener, nullptr, nullptr)) >= 0; close(fd)) {
    char request[256];
    ssize_t got = recv(fd, request, sizeof request, 0);
    // The records begin with their count, so the first four bytes alone are the answer to any
    // other question.
    std::string_view reply = got > 0 && memcmp(request, "GetSongs", 8) == 0
                                 ? std::string_view(records)
                                 : std::string_view(records).substr(0, 4);
    while (!reply.empty()) {
      // The full reply is 4.6 MB, and send may take only a part of it; the rest goes out in
      // further rounds.
      ssize_t sent = send(fd, reply.data(), reply.size(), MSG_NOSIGNAL);
      if (sent <= 0) break;
      reply.remove_prefix(sent);
    }
  }
}

void Bare(const char* request, int recordSize) {
  int fd = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address = Address();
  if (connect(fd, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) abort();
  send(fd, request, strlen(request), 0);
  int32_t count = 0;
  recv(fd, &count, sizeof count, MSG_WAITALL);
  // With a record size of 0 nothing follows the count, so the loop below does not run.
  size_t size = size_t(count) * recordSize;
  char* block = static_cast<char*>(malloc(size + 1));
  for (size_t got = 0; got < size;) got += recv(fd, block + got, size - got, 0);
  free(block);
  close(fd);
}

}  // namespace

int main() {
  int listener = socket(AF_INET, SOCK_STREAM, 0), on = 1;
  // The server's side closes first, so its connections linger for a while; this lets the next run
  // bind the port all the same.
  setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  sockaddr_in address = Address();
  if (bind(listener, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0 || listen(listener, 64) != 0)
    abort();
  std::string records(4 + size_t{kRecords} * kRecordSize, 'x');
  int32_t count = kRecords;
  memcpy(records.data(), &count, 4);
  std::thread server([&] { Serve(listener, records); });

  QueryServerInfo info = {"127.0.0.1", 1, 1};
  SetQueryServer(&info, 1);
  bool good = benchmarks::Compare(
      "100 questions for a count", 1.3,
      [] {
        for (int i = 0; i < 100; ++i) QueryStatus(Ask::kVenue, "Count\r\n\r\n");
      },
      [] {
        for (int i = 0; i < 100; ++i) Bare("Count\r\n\r\n", 0);
      });
  good &= benchmarks::Compare(
      "50,000 records of 92 bytes", 1.3,
      [] {
        if (Query<Song>(Ask::kVenue, kRequest).size() != kRecords) abort();
      },
      [] { Bare(kRequest, kRecordSize); });
  shutdown(listener, SHUT_RDWR);
  server.join();
  return good ? 0 : 1;
}
