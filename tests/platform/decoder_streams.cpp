// Files and addresses that the layer reads itself: phones' videos, live pictures, and what must not be
// opened.
#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fstream>
#include <map>
#include <string>

#include "platform/room.h"

namespace ktv::tests {
namespace {

// Answers GET with the page of that name; a page named "hang" never comes.
class Server {
 public:
  // Leaves the port at 0, so the system picks a free one, and getsockname reads it back for the
  // address. The thread starts last, when the socket listens and the members it uses are ready.
  explicit Server(std::map<std::string, std::string> pages) : pages_(std::move(pages)) {
    socket_ = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    bind(socket_, reinterpret_cast<sockaddr*>(&address), size);
    listen(socket_, 20);
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    base_ = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/";
    thread_ = std::thread([this] { Serve(); });
  }
  ~Server() {
    // Wakes the thread out of accept, which then fails and ends the loop. The hanging connections
    // are closed after the join, because the thread adds to that list without a lock.
    shutdown(socket_, SHUT_RDWR);
    thread_.join();
    for (int guest : hanging_) close(guest);
    close(socket_);
  }
  std::string Address(const char* page) const { return base_ + page; }
  // Tests ask while the thread is serving, so they read this atomic count and not the size of the
  // list.
  int Hanging() const { return waiting_; }

 private:
  void Serve() {
    for (int guest; (guest = accept(socket_, nullptr, nullptr)) >= 0;) {
      char request[4096] = {};
      if (recv(guest, request, sizeof request - 1, 0) <= 0) {
        close(guest);
        continue;
      }
      std::string name = request;
      // "GET /" is five characters long and the name ends at the next space: "GET /a.mkv HTTP/1.1"
      // has that space at 10, which leaves the five characters "a.mkv".
      name = name.substr(5, name.find(' ', 5) - 5);
      auto page = pages_.find(name);
      if (name == "hang") {
        // The guest stays connected and gets no answer until the destructor closes it, so a client
        // waits as long as it is willing to.
        hanging_.push_back(guest);
        ++waiting_;
        continue;
      }
      std::string body = page == pages_.end() ? "" : page->second;
      std::string answer = page == pages_.end() ? "HTTP/1.0 404 Not Found\r\n" : "HTTP/1.0 200 OK\r\n";
      answer += "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
      for (size_t sent = 0; sent < answer.size();) {
        // A player may hang up in the middle of a page. MSG_NOSIGNAL turns the signal that would
        // kill the test into an error, and the rest of the page is dropped. A send may also take
        // just a part, hence the loop.
        ssize_t count = send(guest, answer.data() + sent, answer.size() - sent, MSG_NOSIGNAL);
        if (count <= 0) break;
        sent += size_t(count);
      }
      close(guest);
    }
  }

  std::map<std::string, std::string> pages_;
  int socket_;
  std::string base_;
  std::vector<int> hanging_;
  std::atomic<int> waiting_{0};
  std::thread thread_;
};

class StreamThreads : public Room {
 protected:
  StreamThreads() {
    // An array and not a pointer to a literal, because mkdtemp writes the final name into it.
    char name[] = "/tmp/streams-XXXXXX";
    folder_ = mkdtemp(name);
  }
  ~StreamThreads() override { (void)!system(("rm -r " + folder_).c_str()); }

  std::string Save(const char* name, const std::vector<uint8_t>& bytes, bool old = true) {
    std::string path = folder_ + "/" + name;
    // The temporary stream closes at the end of this statement. Were it still open below, its last
    // write would make the file's time new again.
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), ptrdiff_t(bytes.size()));
    // Both times become 1000000000 seconds after 1970, in 2001, so the file does not look freshly
    // written. The test with a growing file passes false to keep the real times.
    timespec longAgo[] = {{1000000000, 0}, {1000000000, 0}};
    if (old) utimensat(AT_FDCWD, path.c_str(), longAgo, 0);
    return path;
  }
  // As the program finds the end: by position.
  bool PlaysToTheEnd(const std::string& address, uint32_t expected) {
    if (SP_FileStreamPlay(0, address.c_str(), 0) != 0) return false;
    uint32_t total = 0, first = 0, now = 0, sound = 0;
    EXPECT_EQ(SP_FileStreamGetTotalTime(0, &total), 0);
    EXPECT_NEAR(total, expected, 300);
    SP_FileStreamGetVideoFirstPTS(0, &first);
    return Soon([&] {
      SP_FileStreamGetVideoPTS(0, &now);
      SP_FileStreamGetAudioPTS(0, &sound);
      // Picture time counts from the first stamp, sound time is compared as it is. With a total of
      // 5000, a first stamp of 500 and a picture at 5100, 400 ms remain and the picture counts as
      // arrived. A time of 0 means no picture yet.
      return now && total - (now - first) < 500 && total - sound < 500;
    });
  }

  std::string folder_;
};

SongMaker PhoneVideo(const char* format) {
  SongMaker maker;
  maker.format = format;
  maker.videoCodec = AV_CODEC_ID_MPEG4;
  maker.soundCodec = AV_CODEC_ID_AAC;
  maker.tracks = 1;
  maker.seconds = 5;
  return maker;
}

TEST_F(StreamThreads, VideosOfPhonesPlayToTheirEnd) {
  Plat_SetSpeed(4);
  SongMaker song;
  song.seconds = 5;
  EXPECT_TRUE(PlaysToTheEnd(Save("a.mkv", PhoneVideo("matroska").Make()), 5000));
  // Each of these plays begins without a stop, so it also has to take over from the one before.
  EXPECT_TRUE(PlaysToTheEnd("file://" + Save("a.mpg", song.Make()), 5000));
  std::vector<uint8_t> bytes = PhoneVideo("matroska").Make();
  Server server({{"a.mkv", std::string(bytes.begin(), bytes.end())}});
  EXPECT_TRUE(PlaysToTheEnd(server.Address("a.mkv"), 5000));
  KM_MpegDecoderPushBuffer(0, bytes.data(), 1000);  // late, by the feeder of a song before
  // The pushed bytes belong to no stream of this player; the end of the file must still be told
  // after them.
  EXPECT_TRUE(Soon([] { return SP_FileStreamCheckPlayEnd(0) != 0; }));
  SP_FileStreamFlushBuffer(0);
  SP_FileStreamStop(0);
}

TEST_F(StreamThreads, APauseHoldsPictureAndSound) {
  SongMaker maker;
  maker.seconds = 30;
  ASSERT_EQ(SP_FileStreamPlay(0, Save("a.mpg", maker.Make()).c_str(), 0), 0);
  ASSERT_TRUE(Soon([] { return VideoTime() > 500; }));
  SP_FileStreamPause(0);
  // Both positions are taken right after the pause and compared for equality, so not even sound
  // already buffered may count on.
  uint32_t picture = VideoTime(), sound, now;
  SP_FileStreamGetAudioPTS(0, &sound);
  Pass(0.3);
  SP_FileStreamGetAudioPTS(0, &now);
  EXPECT_EQ(now, sound);
  EXPECT_EQ(VideoTime(), picture);
  SP_FileStreamResume(0);
  EXPECT_TRUE(Soon([&] {
    SP_FileStreamGetAudioPTS(0, &now);
    return now > sound && VideoTime() > picture;
  }));
}

TEST_F(StreamThreads, AFileThatStillGrowsIsPlayedWhole) {
  Plat_SetSpeed(4);
  SongMaker maker;
  maker.seconds = 8;
  std::vector<uint8_t> song = maker.Make(), half(song.begin(), song.begin() + ptrdiff_t(song.size() / 2));
  std::string path = Save("grows.mpg", half, false);
  ASSERT_EQ(SP_FileStreamPlay(0, path.c_str(), 0), 0);
  // Half of the 8 s is about 4 s, so at 2000 the player is busy inside the first half. Only then
  // is the rest appended, and a time above 7000 can be reached only with it.
  EXPECT_TRUE(Soon([] { return VideoTime() > 2000; }));
  std::ofstream(path, std::ios::binary | std::ios::app)
      .write(reinterpret_cast<const char*>(song.data() + half.size()), ptrdiff_t(song.size() - half.size()));
  EXPECT_TRUE(Soon([] { return VideoTime() > 7000; }));
}

TEST_F(StreamThreads, NothingElseIsOpened) {
  Plat_SetSpeed(4);
  SongMaker maker;
  maker.format = "mpegts";
  maker.seconds = 3;
  std::vector<uint8_t> song = maker.Make();
  std::string path = Save("secret.ts", song);
  auto list = [](const std::string& entry) {
    return "#EXTM3U\n#EXT-X-TARGETDURATION:3\n#EXTINF:3,\n" + entry + "\n#EXT-X-ENDLIST\n";
  };
  Server server({{"song.ts", std::string(song.begin(), song.end())},
                 {"good.m3u8", list("song.ts")},
                 {"bad.m3u8", list("file://" + path)},
                 {"worse.m3u8", list("concat:" + path)}});
  // Shows that a list with an entry on the same server does play. Without this, the refusals below
  // could simply mean that lists never work.
  EXPECT_EQ(SP_FileStreamPlay(0, server.Address("good.m3u8").c_str(), 0), 0);
  EXPECT_TRUE(Soon([] { return VideoTime() > 0; }));

  std::string local = list(path), script = "ffconcat version 1.0\nfile secret.ts\n";
  // Most of these lead to secret.ts, which is a playable song, so a picture time would betray that
  // it was opened by a detour. The others are a device, a folder, an empty name and the like.
  const std::string refused[] = {
      server.Address("bad.m3u8"),
      server.Address("worse.m3u8"),
      server.Address("missing.ts"),
      Save("list.m3u8", {local.begin(), local.end()}),
      Save("list.ffconcat", {script.begin(), script.end()}),
      "concat://" + path,
      "concat:" + path,
      "subfile,,start,0,end,0,,:" + path,
      "/dev/zero",
      folder_,
      "",
      "data://x",
  };
  for (const std::string& address : refused) {
    SCOPED_TRACE(address);
    // The result is not looked at; what counts is that no picture time appears. That also requires
    // that the song played before leaves none behind.
    SP_FileStreamPlay(0, address.c_str(), 0);
    EXPECT_FALSE(WaitFor(0.5, [] { return VideoTime() > 0; }));
  }
}

using StreamClock = StreamThreads;

TEST_F(StreamClock, StopBreaksOffASourceThatHangs) {
  Server server({});
  // Play does not return while the server is silent, so it runs in a thread of its own. Once
  // stopped it must report a failure.
  std::thread player([&] { EXPECT_NE(SP_FileStreamPlay(0, server.Address("hang").c_str(), 0), 0); });
  // Makes sure the request has arrived, so that the stop meets a Play that is already waiting and
  // not one still to begin.
  ASSERT_TRUE(Soon([&] { return server.Hanging() == 1; }));
  double start = PlatSeconds();
  SP_FileStreamStop(0);
  // Stop itself may not wait for the source, and the interrupted Play has to be back within half a
  // second of it.
  EXPECT_LT(PlatSeconds() - start, 0.1);
  player.join();
  EXPECT_LT(PlatSeconds() - start, 0.5);
}

}  // namespace
}  // namespace ktv::tests
