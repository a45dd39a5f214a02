// Servers on the loopback that a test runs inside itself: TCP, HTTP and UDP.
//
//   HttpPeer web([](const HttpRequest& r) { return r.path == "/a" ? HttpReplyText("hello") : HttpNotFound();
//   }); KRFileOpen(web.Url("/a").c_str());
//
// They listen when the constructor returns, and have ended all their threads when the destructor does.
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace ktv::tests {

// A socket that is bound to 127.0.0.1 and the port (0: any).
inline int BoundSocket(int type, int port, const char* address = "127.0.0.1") {
  int fd = socket(AF_INET, type | SOCK_CLOEXEC, 0), on = 1;
  setsockopt(fd, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  sockaddr_in where{};
  where.sin_family = AF_INET;
  where.sin_port = htons(port);
  inet_aton(address, &where.sin_addr);
  if (bind(fd, reinterpret_cast<sockaddr*>(&where), sizeof where) != 0) {
    std::perror("peer: bind");
    std::abort();
  }
  return fd;
}

inline int PortOf(int fd) {
  sockaddr_in where{};
  socklen_t size = sizeof where;
  getsockname(fd, reinterpret_cast<sockaddr*>(&where), &size);
  return ntohs(where.sin_port);
}

// One client of a TcpPeer. Reads end early when the client closes or the peer goes.
class Connection {
 public:
  explicit Connection(int fd) : fd_(fd) {}

  std::string Read(size_t size) {
    std::string text(size, '\0');
    if (size > 0) text.resize(std::max<ssize_t>(recv(fd_, text.data(), size, MSG_WAITALL), 0));
    return text;
  }
  std::string ReadUntil(std::string_view end) {
    std::string text;
    char byte;
    while (!text.ends_with(end) && text.size() < (1 << 20) && recv(fd_, &byte, 1, 0) == 1) text += byte;
    return text;
  }
  bool Write(std::string_view data) {
    while (!data.empty()) {
      ssize_t sent = send(fd_, data.data(), data.size(), MSG_NOSIGNAL);
      if (sent <= 0) return false;
      data.remove_prefix(sent);
    }
    return true;
  }
  // Until the client has closed, so that it reads everything first.
  void WaitForEnd() {
    char byte;
    while (recv(fd_, &byte, 1, 0) > 0) {
    }
  }
  int Descriptor() const { return fd_; }

 private:
  int fd_;
};

// Runs the handler for each connection on a thread of its own, and closes the connection after it.
class TcpPeer {
 public:
  using Handler = std::function<void(Connection&)>;

  explicit TcpPeer(Handler handler, int port = 0, const char* address = "127.0.0.1")
      : handler_(std::move(handler)), listener_(BoundSocket(SOCK_STREAM, port, address)) {
    listen(listener_, 64);
    port_ = PortOf(listener_);
    acceptor_ = std::thread([this] { Accept(); });
  }
  ~TcpPeer() {
    StopListening();
    acceptor_.join();
    {
      std::lock_guard guard(lock_);
      for (Client& client : clients_) {
        if (client.fd >= 0) shutdown(client.fd, SHUT_RDWR);
      }
    }
    for (Client& client : clients_) client.thread.join();
    close(listener_);
  }

  void StopListening() { shutdown(listener_, SHUT_RDWR); }  // who connects now is refused

  int Port() const { return port_; }
  int Connections() const { return connections_; }
  std::string Url(std::string_view path, std::string_view scheme = "http") const {
    return std::string(scheme) + "://127.0.0.1:" + std::to_string(port_) + std::string(path);
  }

 private:
  struct Client {
    int fd;
    std::thread thread;
  };
  // With the lock held. A thread that nobody has joined keeps its stack.
  void ForgetEndedClients() {
    for (Client& client : clients_) {
      if (client.fd < 0) client.thread.join();
    }
    clients_.remove_if([](const Client& client) { return client.fd < 0; });
  }
  void Accept() {
    for (int fd; (fd = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
      ++connections_;
      std::lock_guard guard(lock_);
      ForgetEndedClients();
      Client& client = clients_.emplace_back();
      client.fd = fd;
      client.thread = std::thread([this, &client, fd] {
        Connection connection(fd);
        handler_(connection);
        std::lock_guard guard(lock_);
        close(fd);
        client.fd = -1;
      });
    }
  }

  Handler handler_;
  int listener_;
  int port_;
  std::atomic<int> connections_ = 0;
  std::mutex lock_;
  std::list<Client> clients_;
  std::thread acceptor_;
};

struct HttpRequest {
  std::string method, path;
  std::string head;  // the whole, with its empty line
  std::string body;
};

inline std::string HttpReplyText(std::string_view body, std::string_view type = "text/plain") {
  return "HTTP/1.1 200 OK\r\nContent-Type: " + std::string(type) +
         "\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + std::string(body);
}
inline std::string HttpNotFound() { return "HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\nnone"; }

// The answer function gives the whole reply, head and all, and is called by one thread at a time. The
// connection closes after it.
class HttpPeer : public TcpPeer {
 public:
  using Answer = std::function<std::string(const HttpRequest&)>;

  explicit HttpPeer(Answer answer, int port = 0, const char* address = "127.0.0.1")
      : HttpPeer(std::make_shared<State>(std::move(answer)), port, address) {}

  std::vector<HttpRequest> Requests() const {
    std::lock_guard guard(state_->lock);
    return state_->requests;
  }

 private:
  struct State {
    explicit State(Answer answer) : answer(std::move(answer)) {}
    Answer answer;
    std::mutex lock;
    std::vector<HttpRequest> requests;
  };
  HttpPeer(std::shared_ptr<State> state, int port, const char* address)
      : TcpPeer([state](Connection& connection) { Serve(*state, connection); }, port, address),
        state_(state) {}

  static void Serve(State& state, Connection& connection) {
    HttpRequest request;
    request.head = connection.ReadUntil("\r\n\r\n");
    const size_t space = request.head.find(' '), second = request.head.find(' ', space + 1);
    if (second == std::string::npos) return;
    request.method = request.head.substr(0, space);
    request.path = request.head.substr(space + 1, second - space - 1);
    if (const char* length = strcasestr(request.head.c_str(), "\r\nContent-Length:")) {
      request.body = connection.Read(std::strtoul(length + 17, nullptr, 10));
    }
    std::string reply;
    {
      std::lock_guard guard(state.lock);
      state.requests.push_back(request);
      reply = state.answer(request);
    }
    connection.Write(reply);
    shutdown(connection.Descriptor(), SHUT_WR);
    connection.WaitForEnd();
  }

  std::shared_ptr<State> state_;
};

// Answers datagrams, one at a time.
class UdpPeer {
 public:
  // What it gives back is sent to the sender, each text one datagram.
  using Answer = std::function<std::vector<std::string>(const std::string& datagram)>;

  explicit UdpPeer(Answer answer, int port = 0, const char* address = "127.0.0.1")
      : answer_(std::move(answer)), fd_(BoundSocket(SOCK_DGRAM, port, address)), port_(PortOf(fd_)) {
    thread_ = std::thread([this] { Serve(); });
  }
  ~UdpPeer() {
    stop_ = true;
    thread_.join();
    close(fd_);
  }

  int Port() const { return port_; }
  std::vector<std::string> Received() const {
    std::lock_guard guard(lock_);
    return received_;
  }

 private:
  void Serve() {
    std::string buffer(65536, 0);
    while (!stop_) {
      pollfd entry{fd_, POLLIN, 0};
      if (poll(&entry, 1, 20) <= 0) continue;
      sockaddr_in from{};
      socklen_t size = sizeof from;
      auto* sender = reinterpret_cast<sockaddr*>(&from);
      ssize_t got = recvfrom(fd_, buffer.data(), buffer.size(), 0, sender, &size);
      if (got < 0) continue;
      const std::string datagram = buffer.substr(0, got);
      {
        std::lock_guard guard(lock_);
        received_.push_back(datagram);
      }
      for (const std::string& reply : answer_(datagram))
        sendto(fd_, reply.data(), reply.size(), 0, sender, size);
    }
  }

  Answer answer_;
  int fd_;
  int port_;
  std::atomic<bool> stop_ = false;
  mutable std::mutex lock_;
  std::vector<std::string> received_;
  std::thread thread_;
};

}  // namespace ktv::tests
