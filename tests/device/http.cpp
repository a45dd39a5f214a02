#include "device/http.h"

#include <gtest/gtest.h>

#include "device/clock.h"
#include "device/http_reply.h"
#include "device/krstring.h"
#include "device/socket.h"
#include "device/turn.h"
#include "support/peer.h"

namespace ktv {
namespace {

using tests::BoundSocket;
using tests::Connection;
using tests::HttpPeer;
using tests::HttpReplyText;
using tests::HttpRequest;
using tests::PortOf;
using tests::TcpPeer;

TEST(Url, SplitsIntoItsParts) {
  const struct {
    const char* text;
    int scheme, port;
    const char *host, *path, *body;
  } cases[] = {
      {"http://host:8080/a/b.png", 80, 8080, "host", "/a/b.png", ""},
      {"http://host", 80, 80, "host", "/", ""},
      {"http://host:65535/", 80, 80, "host", "/", ""},
      {"http://host:65534/", 80, 65534, "host", "/", ""},
      {"http://host/a b.png", 80, 80, "host", "/a+b.png", ""},
      {"http://host/cgi??x=1&y=2", 80, 80, "host", "/cgi", "x=1&y=2"},
      {"VoD://host/a", 2058, 2058, "host", "/a", ""},
      {"vod2://host:5/a??b", 3000, 5, "host", "/a", "b"},
      {"awb://host/a", 5527, 5527, "host", "/a", ""},
  };
  for (const auto& c : cases) {
    UrlPtr url(KRParseURL(c.text));
    ASSERT_TRUE(url) << c.text;
    EXPECT_EQ(url->scheme, c.scheme) << c.text;
    EXPECT_EQ(url->port, c.port) << c.text;
    EXPECT_EQ(url->host, c.host);
    EXPECT_EQ(url->path, c.path);
    EXPECT_EQ(url->body, c.body);
    EXPECT_EQ(url->hasBody, *c.body && c.scheme == 80) << c.text;
  }
  for (const char* bad : {"", "http://", "http://h/a\r\nX-Header: 1", "http://h\n/a"})
    EXPECT_FALSE(KRParseURL(bad)) << bad;
  char text[10];
  urlencode("a b&c\xff", 0, text, sizeof text);
  EXPECT_STREQ(text, "a+b%26c");  // the rest did not fit
}

TEST(Http, SendsTheRequestsThatServersKnow) {
  HttpPeer web([](const HttpRequest&) { return HttpReplyText("ok"); });
  const std::string port = std::to_string(web.Port());
  FileHandle get(KRFileOpen(web.Url("/a b").c_str()));
  FileHandle form(KRFileOpen(web.Url("/cgi??x=1&y=2").c_str()));
  FileHandle own(KRFileOpen(web.Url("/x??Content-Type:text/plain;charset=utf-8??a=1").c_str()));
  FileHandle inner(KRFileOpen(web.Url("/x??a=Content-type:b").c_str()));
  EXPECT_FALSE(KRHttpPostStream(web.Url("/up").c_str(), "\0\1\2", 3));
  auto requests = web.Requests();
  ASSERT_EQ(requests.size(), 5u);
  EXPECT_EQ(
      requests[0].head,
      "GET /a+b HTTP/1.1\r\nHost: 127.0.0.1\r\nAccept: */*\r\nPragma: no-cache\r\nCache-Control: no-cache\r\n"
      "User-Agent: Lynx/2.8.3dev.20 libwww-FM/2.14FM\r\n\r\n");
  const std::string host = " HTTP/1.1\r\nHost: 127.0.0.1:" + port + "\r\nAccept: */*\r\n";
  const std::string plain = "Content-type: application/x-www-form-urlencoded\r\nContent-length: ";
  EXPECT_EQ(requests[1].head, "POST /cgi" + host + plain + "7\r\n\r\n");
  EXPECT_EQ(requests[1].body, "x=1&y=2");
  EXPECT_EQ(requests[2].head,
            "POST /x" + host + "Content-Type:text/plain;charset=utf-8\r\nContent-Length: 3\r\n\r\n");
  EXPECT_EQ(requests[2].body, "a=1");
  EXPECT_EQ(requests[3].head, "POST /x" + host + plain + "16\r\n\r\n");
  EXPECT_EQ(requests[3].body, "a=Content-type:b");
  EXPECT_EQ(requests[4].head, "POST /up" + host + plain + "3\r\n\r\n");
  EXPECT_EQ(requests[4].body, std::string("\0\1\2", 3));
}

// What the client makes of a whole reply: its body, or one of these.
constexpr char kNoFile[] = "(no file)";
constexpr char kReadFails[] = "(read fails)";

std::string Fetch(const std::string& reply, bool* exists) {
  TcpPeer peer([&](Connection& c) {
    c.ReadUntil("\r\n\r\n");
    c.Write(reply);
  });
  FileHandle file(KRFileOpen(peer.Url("/x").c_str()));
  if (!file) return kNoFile;
  *exists = HttpFileFound(file.get());
  std::string body(KRFileLength(file.get()), 0);
  int got;
  if (!KRFileRead(file.get(), body.data(), body.size(), &got)) return kReadFails;
  return body;
}

TEST(Http, UnderstandsReplies) {
  const std::string big(100000, 'b');
  const struct {
    std::string reply, body;
    bool found = true;
  } cases[] = {
      {"HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello", "hello"},
      {"HTTP/1.1 200 OK\r\ncontent-length:5\r\n\r\nhello, world", "hello"},
      {"HTTP/1.1 200 OK\r\nContent-Length: 100000\r\n\r\n" + big, big},
      {"HTTP/1.1 200 Fine\r\nContent-Length: 2\r\n\r\nhi", "hi"},
      {"HTTP/1.1 200\r\nContent-Length: 2\r\n\r\nhi", "hi"},
      {"HTTP/1.0 200 OK\r\n\r\nContent-Length: 3\r\n\r\n", "Content-Length: 3\r\n\r\n"},
      {"HTTP/1.1 200 OK\r\n\r\n" + big, big},
      {"HTTP/1.1 200 OK\r\n\r\n0\r\n", "0\r\n"},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n5\r\nhello\r\nB;x=y\r\n, the world\r\n0\r\n\r\n",
       "hello, the world"},
      {"HTTP/1.1 200 OK\r\n\r\n1a\r\nabcdefghijklmnopqrstuvwxyz\r\n0\r\n\r\n", "abcdefghijklmnopqrstuvwxyz"},
      // Not there, or no HTTP.
      {"HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\nnone", "", false},
      {"HTTP/1.1 302 Found\r\n\r\n", "", false},
      {"SSH-2.0-server\r\n", "", false},
      {"", "", false},
      {"HTTP/1.1 200 OK\r\nContent-Le", "", false},
      // Cut, negative, too long.
      {"HTTP/1.1 200 OK\r\nContent-Length: 50\r\n\r\nhello", kReadFails},
      {"HTTP/1.1 200 OK\r\nContent-Length: -5\r\n\r\nhello", kNoFile, false},
      {"HTTP/1.1 200 OK\r\nContent-Length: 2147483648\r\n\r\nhello", kNoFile, false},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n50\r\nhello", kNoFile, false},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n-5\r\nhello\r\n0\r\n\r\n", kNoFile, false},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\nffffffffff\r\nhello\r\n0\r\n\r\n", kNoFile,
       false},
  };
  for (const auto& c : cases) {
    bool found = false;
    EXPECT_TRUE(Fetch(c.reply, &found) == c.body) << c.reply.substr(0, 200);
    EXPECT_EQ(found, c.found) << c.reply.substr(0, 200);
  }
}

// Phones take such photos, and their servers may not say how long they are.
TEST(Http, TakesLongBodies) {
  const std::string photo(22 << 20, 'p');
  for (const std::string& head :
       {"Content-Length: " + std::to_string(photo.size()) + "\r\n", std::string()}) {
    bool found = false;
    EXPECT_TRUE(Fetch("HTTP/1.1 200 OK\r\n" + head + "\r\n" + photo, &found) == photo) << head;
  }
}

TEST(Http, GivesUpOnEndlessReplies) {
  for (const char* head : {"HTTP/1.1 200 OK\r\n\r\n", "HTTP/1.1 200 OK\r\nX: ",
                           "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n5;"}) {
    TcpPeer peer([&](Connection& c) {
      c.ReadUntil("\r\n\r\n");
      c.Write(head);
      const std::string more(1 << 20, 'a');
      while (c.Write(more)) {
      }
    });
    EXPECT_FALSE(KRFileOpen(peer.Url("/").c_str())) << head;
  }
}

// A byte now and then keeps no reader: neither of a head nor of a body.
TEST(Http, ATricklingServerIsGivenUpAsAWhole) {
  constexpr AnswerLimits kShort = {300, 1 << 20, 1000, 1 << 20};
  KRURL request;
  EXPECT_FALSE(ReadHttpReply(
                   [&, n = 0](void* buffer, int) mutable {
                     SleepMs(20);
                     *static_cast<char*>(buffer) = n < 12 ? "HTTP/1.1 200"[n++] : ' ';
                     return 1;
                   },
                   request, Patience(kShort))
                   .usable);

  TcpPeer peer([](Connection& c) {
    c.ReadUntil("\r\n\r\n");
    c.Write("HTTP/1.1 200 OK\r\nContent-Length: 1000\r\n\r\n");
    while (c.Write("x")) SleepMs(20);
  });
  FileHandle whole(KRFileOpen(peer.Url("/").c_str()));
  ASSERT_TRUE(whole);
  const int64_t start = MonotonicMs();
  EXPECT_FALSE(ReadWhole(whole.get(), kShort));
  EXPECT_LT(MonotonicMs() - start, 10000);  // all would take twenty seconds

  // A reader that takes its own time is no server that does.
  FileHandle pieces(KRFileOpen(peer.Url("/").c_str()));
  ASSERT_TRUE(pieces);
  pieces->patience = Patience(kShort);
  char byte;
  int got;
  ASSERT_TRUE(KRFileRead(pieces.get(), &byte, 1, &got));
  SleepMs(400);
  EXPECT_TRUE(KRFileRead(pieces.get(), &byte, 1, &got));
  for (int n = 0; n < 1000 && KRFileRead(pieces.get(), &byte, 1, &got); ++n) {
  }
  EXPECT_LT(pieces->position, 900);
}

// A page with many pictures of one server that says nothing, or not all, would hold the panel for each of
// them.
TEST(Http, OneTurnWaitsForAServerInVainOnlyOnce) {
  for (const char* beginning : {"", "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n9\r\nhalf"}) {
    TcpPeer peer([&](Connection& c) {
      c.ReadUntil("\r\n\r\n");
      if (peer.Connections() > 1) return;
      c.Write(beginning);
      SleepMs(2600);
    });
    const auto ask = [&] { FileHandle(KRFileOpen(peer.Url("/").c_str())); };
    {
      const Turn turn;
      ask();
      ask();
      EXPECT_EQ(peer.Connections(), 1) << beginning;
    }
    ask();
    EXPECT_EQ(peer.Connections(), 2);
  }
}

TEST(Http, ALateServiceBehindAServerIsNotTheServer) {
  for (const auto& [late, other] : {std::pair("/proxy??to=cloud", "/own"), {"/picture", "/pay??order=1"}}) {
    TcpPeer peer([&](Connection& c) {
      c.ReadUntil("\r\n\r\n");
      if (peer.Connections() == 1) SleepMs(2600);
    });
    const auto ask = [&](const char* path) { FileHandle(KRFileOpen(peer.Url(path).c_str())); };
    const Turn turn;
    ask(late);
    ask(late);
    EXPECT_EQ(peer.Connections(), 1) << late;
    ask(other);
    EXPECT_EQ(peer.Connections(), 2) << other;
  }
}

TEST(Http, AHostThatIsOffIsTriedOnceForAllItsServices) {
  const int host = BoundSocket(SOCK_STREAM, 0, "127.0.0.1");
  listen(host, 0);
  const std::string url = "http://127.0.0.1:" + std::to_string(PortOf(host));
  const SocketPtr only(KRSocketOpen("127.0.0.1", 0, PortOf(host), kTcp));  // it lets nobody else in
  const Turn turn;
  EXPECT_FALSE(KRFileOpen((url + "/weather??a=1").c_str()));
  const int64_t start = MonotonicMs();
  EXPECT_FALSE(KRFileOpen((url + "/codes??a=1").c_str()));
  EXPECT_LT(MonotonicMs() - start, 500);
  close(host);
}

// Films may be longer than any answer. Whether they are there is told by the head.
TEST(Http, AFileWithoutALengthIsThereFromItsHead) {
  TcpPeer peer([](Connection& c) {
    c.ReadUntil("\r\n\r\n");
    c.Write("HTTP/1.1 200 OK\r\n\r\n");
    const std::string more(1 << 20, 'a');
    for (int n = 0; n < 70 && c.Write(more); ++n) {
    }
  });
  EXPECT_FALSE(KRFileOpen(peer.Url("/film").c_str()));
  EXPECT_TRUE(KRFileExist(peer.Url("/film").c_str()));
  EXPECT_EQ(FindLength(peer.Url("/film").c_str()), kUnknownLength);
}

TEST(Http, FollowsRedirections) {
  HttpPeer web([](const HttpRequest& r) {
    const std::string found = "HTTP/1.1 302 Found\r\n";
    if (r.path == "/dir/page.html") return found + "Location: img/x.png\r\n\r\n";
    if (r.path == "/referer") return found + "Location: /no\r\nReferer: dir/img/x.png\r\n\r\n";
    if (r.path == "/loop") return found + "Location: /loop\r\n\r\n";
    return r.path == "/dir/img/x.png" ? HttpReplyText("<p>", "text/html") : tests::HttpNotFound();
  });
  for (const char* path : {"/dir/page.html", "/referer"}) {
    FileHandle file(KRFileOpen(web.Url(path).c_str()));
    ASSERT_TRUE(file);
    EXPECT_EQ(KRFileLength(file.get()), 3) << path;
    EXPECT_EQ(View(KRFileGetName(file.get())), web.Url("/dir/img/x.png"));
    EXPECT_EQ(KRFileIsHTML(file.get()), 1);
  }
  const int before = web.Connections();
  EXPECT_FALSE(KRFileOpen(web.Url("/loop").c_str()));
  EXPECT_EQ(web.Connections() - before, 21);
}

TEST(Http, SeekingMovesThePositionOnly) {
  HttpPeer web([](const HttpRequest&) { return HttpReplyText("0123456789"); });
  FileHandle file(KRFileOpen(web.Url("/").c_str()));
  ASSERT_TRUE(file);
  EXPECT_EQ(KRFileSeek(file.get(), 4, 0), 4);
  EXPECT_EQ(KRFileSeek(file.get(), -1, 1), 3);
  EXPECT_EQ(KRFileSeek(file.get(), 5, 2), 10);
  EXPECT_EQ(KRFileSeek(file.get(), 0, 3), -1);
  EXPECT_EQ(KRFileSeek(file.get(), -20, 1), 0);
}

}  // namespace
}  // namespace ktv
