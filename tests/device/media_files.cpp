// The three protocols of the media file servers, each against a server in this test.
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cstring>

#include "device/awb_reply.h"
#include "device/file.h"
#include "device/vod2_file.h"
#include "device/vod2_reply.h"
#include "device/vod_reply.h"
#include "support/peer.h"

namespace ktv {
namespace {

using tests::Connection;
using tests::TcpPeer;
using tests::UdpPeer;

std::string Song(size_t size) {
  std::string song(size, 0);
  // Without i / 251 the pattern would repeat every 256 bytes, and a block put in the wrong place
  // could go unnoticed.
  for (size_t i = 0; i < size; ++i) song[i] = i * 7 + i / 251;
  return song;
}

// Reads with calls of `size` bytes until nothing comes; "(fails)" after what had come when one fails.
std::string ReadAllOf(KRFile* file, int size) {
  std::string all, piece(size, 0);
  // Starting at 1 only gets the loop going; a successful read of 0 bytes is the end of the file.
  for (int got = 1; got > 0;) {
    if (!KRFileRead(file, piece.data(), size, &got)) return all + "(fails)";
    all.append(piece, 0, got);
  }
  return all;
}

template <typename T>
std::string Bytes(const T& value) {
  // Copies the object's memory as it is, so T must be a plain struct in wire layout.
  return {reinterpret_cast<const char*>(&value), sizeof value};
}

template <typename T>
T As(const std::string& bytes, size_t at = 0) {
  T value{};
  // Missing bytes stay zero, so a short or empty message gives zero fields instead of a read past
  // its end.
  if (at < bytes.size()) std::memcpy(&value, bytes.data() + at, std::min(sizeof value, bytes.size() - at));
  return value;
}

// --- vod ---------------------------------------------------------------------------------------------------

TEST(VodFile, ReadsInPiecesAndSeeks) {
  const std::string song = Song(70000);
  std::vector<uint32_t> asked;
  std::string path;
  {
    // The inner block ends the file first and then the server, before the path and the requests it
    // recorded are compared.
    TcpPeer server([&](Connection& c) {
      for (uint32_t at = 0;;) {
        const auto head = As<KRVodMessage>(c.Read(sizeof(KRVodMessage)));
        const std::string payload = c.Read(head.length);
        const uint32_t value = As<uint32_t>(payload);
        if (head.type == kVodOpen) {
          path = payload;
          // Two wait messages come before the ready one, so opening has to go on reading until it
          // learns the size.
          c.Write(VodRequest(kVodWait, "") + VodRequest(kVodWait, ""));
          c.Write(VodRequest(kVodReady, static_cast<uint32_t>(song.size())));
        } else if (head.type == kVodRead) {
          asked.push_back(value);
          c.Write(VodRequest(kVodData, std::string_view(song).substr(at, value)));
          // The server keeps its own position, as the requests carry only a length; min keeps it
          // from passing the end.
          at += std::min<uint32_t>(value, song.size() - at);
        } else if (head.type == kVodSeek) {
          at = value;
        } else {
          return;
        }
      }
    });
    FileHandle file(KRFileOpen(server.Url("/a/b.mpg", "vod").c_str()));
    ASSERT_TRUE(file);
    EXPECT_TRUE(ReadAllOf(file.get(), 100000) == song);
    // A seek past the end stops at the size. Origin 2 counts from the end, so -10 leads to 69990.
    EXPECT_EQ(KRFileSeek(file.get(), 100000, 0), 70000);
    EXPECT_EQ(KRFileSeek(file.get(), -10, 2), 69990);
    EXPECT_TRUE(ReadAllOf(file.get(), 100) == song.substr(69990));
  }
  EXPECT_EQ(path, "/a/b.mpg");
  // One request asks for at most 32768 bytes, even for a read of 100000: 32768 + 32768 + 4464 =
  // 70000. After the seek only the remaining 10 are requested, not the 100 of the caller, and
  // reaching the end sends no request.
  EXPECT_EQ(asked, (std::vector<uint32_t>{32768, 32768, 4464, 10}));
}

TEST(VodFile, FailsOnWrongReplies) {
  const struct {
    std::string toOpen, toRead;
    const char* result;  // null: does not open
  } cases[] = {
      {VodRequest(kVodReady, 9u), VodRequest(kVodData, "abc"), "abc"},
      {VodRequest(kVodReady, 9u), VodRequest(kVodData, ""), ""},
      {VodRequest(kVodReady, 9u), VodRequest(kVodData, "more than was asked for"), "(fails)"},
      {VodRequest(kVodReady, 9u), VodRequest(kVodReady, "abc"), "(fails)"},
      {VodRequest(kVodReady, 9u), "\x0a", "(fails)"},
      {VodRequest(kVodReady, 0xfffffffeu), "", nullptr},
      {VodRequest(kVodData, "abc"), "", nullptr},
      {"", "", nullptr},
  };
  for (const auto& c : cases) {
    TcpPeer server([&](Connection& client) {
      // The open request is a header of five bytes and the path "/a" without a terminator; a read
      // request below is the same header and a four-byte length.
      client.Read(7);
      // Returning here leaves the client without a further answer.
      if (!client.Write(c.toOpen) || c.toRead.empty()) return;
      client.Read(9);
      client.Write(c.toRead);
    });
    FileHandle file(KRFileOpen(server.Url("/a", "vod").c_str()));
    ASSERT_EQ(file != nullptr, c.result != nullptr);
    if (!file) continue;
    char buffer[9];
    int got;
    // got is meaningful only when the read succeeds.
    if (KRFileRead(file.get(), buffer, 9, &got)) {
      EXPECT_EQ(std::string(buffer, got), c.result);
    } else {
      EXPECT_STREQ("(fails)", c.result);
    }
  }
}

// --- VOD2 --------------------------------------------------------------------------------------------------

// Serves a file over datagrams; the data come from a second port.
class Vod2Server {
 public:
  explicit Vod2Server(std::string song) : song_(std::move(song)) {}

  std::atomic<int> refusals = 0;    // open requests that get a wrong answer first
  std::atomic<bool> loses = false;  // the first block of the first window
  std::atomic<uint32_t> most = 0;   // bytes that one request wanted
  // Set by the close request, which gets no answer, so a test has to poll it.
  std::atomic<bool> closed = false;

  std::string Url() const { return "VOD2://127.0.0.1:" + std::to_string(door_.Port()) + "/song.mpg"; }

 private:
  // The request is taken by value and sent back with only type, session, length and payload
  // changed, so the client finds its other header fields again. The payload must fit the
  // datagram's array.
  static std::string Answer(KRVod2Datagram request, uint16_t type, std::string_view payload = "") {
    request.type = type;
    request.session = 77;
    request.length = payload.size();
    std::memcpy(request.payload, payload.data(), payload.size());
    return Bytes(request);
  }

  std::vector<std::string> Open(const std::string& bytes) {
    auto request = As<KRVod2Datagram>(bytes);
    // Each wrong answer uses up one refusal; the client is expected to ask again.
    if (refusals-- > 0) return {Answer(request, kVod2End)};
    EXPECT_EQ(std::string(reinterpret_cast<char*>(request.payload), request.length), "/song.mpg");
    // The qualified name picks the wire struct, which this class would otherwise hide. It sends
    // the client to the data port, and the 3 comes back later as the video type.
    ktv::Vod2Server where{0, static_cast<uint16_t>(data_.Port()), 3, 1234};
    return {Answer(request, kVod2Accepted, Bytes(where))};
  }

  std::vector<std::string> Data(const std::string& bytes) {
    auto request = As<KRVod2Datagram>(bytes);
    EXPECT_EQ(+request.session, 77u);
    if (request.type == kVod2Close) closed = true;
    if (request.type == kVod2Command) return {Answer(request, kVod2Confirmed)};
    if (request.type != kVod2Read) return {};
    // The payload starts at byte 40: first the number of bytes wanted, then the number of the
    // request.
    const uint32_t wanted = As<uint32_t>(bytes, 40), number = As<uint32_t>(bytes, 44);
    most = std::max<uint32_t>(most, wanted);
    // A new number moves on to where the last window ended; the same number serves the old window
    // again, which is how a client recovers a lost block.
    if (std::exchange(number_, number) != number) from_ = next_;  // not a repetition
    const std::string window = song_.substr(from_, wanted);
    next_ = from_ + window.size();
    if (window.empty()) return {Answer(request, kVod2End)};
    std::vector<std::string> blocks;
    // Rounds up, so a last partial block is counted.
    request.blocks = (window.size() + kVod2BlockSize - 1) / kVod2BlockSize;
    // The loop counts in the header field itself, so each answer carries its own block index.
    for (request.block = 0; request.block < request.blocks; ++request.block) {
      blocks.push_back(
          Answer(request, kVod2Data, window.substr(request.block * kVod2BlockSize, kVod2BlockSize)));
    }
    std::reverse(blocks.begin(), blocks.end());
    // After the reversal the last entry is block 0. Its loss is certain to leave a gap, as the
    // duplicate added next is of a different block whenever there are several.
    if (loses.exchange(false)) blocks.pop_back();
    blocks.insert(blocks.begin(), blocks[0]);  // the network may deliver twice, and in any order
    // Block 8 lies outside the window, and "short" is smaller than a header; the client has to
    // ignore both.
    request.block = 8;
    blocks.insert(blocks.begin(), Answer(request, kVod2Data, "outside"));
    blocks.insert(blocks.begin(), "short");
    return blocks;
  }

  std::string song_;
  size_t from_ = 0, next_ = 0;
  uint32_t number_ = 0;
  // The two peers come last so that they start after the data their handlers use and end before
  // it. The door follows the data peer because its answer contains that peer's port.
  UdpPeer data_{[this](const std::string& bytes) { return Data(bytes); }};
  UdpPeer door_{[this](const std::string& bytes) { return Open(bytes); }};
};

TEST(Vod2FileThreads, ReadsWindowsInOrder) {
  const std::string song = Song(40000);
  Vod2Server server(song);
  // Three wrong answers must not make the opening fail.
  server.refusals = 3;
  FileHandle file(KRFileOpen(server.Url().c_str()));
  ASSERT_TRUE(file);
  EXPECT_EQ(KRFileGetVideoType(file.get()), 3);
  EXPECT_TRUE(ReadAllOf(file.get(), 30000) == song);
  // A window is at most 11200 bytes, however large the read, so one call for 30000 is split into
  // several requests.
  EXPECT_EQ(server.most, 11200u);
  EXPECT_TRUE(ReadAllOf(file.get(), 30000).empty());

  KRFileSetCommand(1, 2);
  // The waiting command is kept and this one dropped: play mode becomes 2, not 3, and the second
  // send has nothing left to do.
  KRFileSetCommand(1, 3);  // one waits already
  EXPECT_EQ(KRFileSendCommand(file.get()), 1);
  EXPECT_EQ(KRFileGetPlayMode(file.get()), 2);
  EXPECT_EQ(KRFileSendCommand(file.get()), 0);
  file.reset();
  // Waits up to a second, 100 times 10 ms, for the close datagram to arrive.
  for (int i = 0; i < 100 && !server.closed; ++i) usleep(10000);
  EXPECT_TRUE(server.closed);
}

TEST(Vod2File, AsksAgainForALostBlock) {
  const std::string song = Song(5000);
  Vod2Server server(song);
  // With one block missing the window is incomplete, and the read must still return every byte in
  // order.
  server.loses = true;
  FileHandle file(KRFileOpen(server.Url().c_str()));
  ASSERT_TRUE(file);
  EXPECT_TRUE(ReadAllOf(file.get(), 4000) == song);
}

TEST(Vod2File, OpensOnceRefusedNoSecondTime) {
  UdpPeer server([](const std::string& bytes) {
    auto answer = As<KRVod2Datagram>(bytes);
    // This type is final, unlike the wrong answers of the earlier test, which are retried; exactly
    // one datagram may arrive.
    answer.type = kVod2Refused;
    return std::vector{Bytes(answer)};
  });
  // The mark in a vod address leads to the datagram server, on its usual port.
  EXPECT_FALSE(KRFileOpen(("vod2://127.0.0.1:" + std::to_string(server.Port()) + "/a").c_str()));
  EXPECT_EQ(server.Received().size(), 1u);
}

TEST(Vod2File, IsReachedByTheMarkInAVodAddress) {
  UdpPeer server(
      [](const std::string& bytes) {
        auto answer = As<KRVod2Datagram>(bytes);
        answer.type = kVod2Refused;
        return std::vector{Bytes(answer)};
      },
      3000);
  EXPECT_FALSE(KRFileOpen("vod://127.0.0.1/a|||/b/c.mpg"));
  ASSERT_EQ(server.Received().size(), 1u);
  // What follows the three bars is sent as the path, at the start of the payload; the part before
  // them is left out.
  EXPECT_EQ(server.Received()[0].substr(40, 8), "/b/c.mpg");
}

// --- awb ---------------------------------------------------------------------------------------------------

TEST(AwbFile, NamesTheParts) {
  using Names = std::vector<std::string>;
  // The two digits before the extension are the number of parts and the part itself: 31 is the
  // first of three, so 32 and 33 follow. Starting at 33 leaves only that one.
  EXPECT_EQ(AwbPartNames("/v/clip31.awb"), (Names{"/v/clip31.awb", "/v/clip32.awb", "/v/clip33.awb"}));
  EXPECT_EQ(AwbPartNames("/v/clip33.awb"), (Names{"/v/clip33.awb"}));
  // No list comes back when the part is above the count, as in 13, when it is 0, or when two
  // digits are not there.
  for (const char* single : {"/v/clip13.awb", "/v/clip30.awb", "/v/clip.awb", "/v/clip", "1.awb", ""}) {
    EXPECT_TRUE(AwbPartNames(single).empty()) << single;
  }
}

TEST(AwbFile, ReadsSegmentsOfAllParts) {
  // The sizes cover a part that runs into a second segment, one of a few bytes, and one that ends
  // exactly on a segment boundary.
  const std::string parts[] = {Song(kAwbSegment + 5000), "short", Song(kAwbSegment)};
  const std::string* part = nullptr;
  int failures = 3, closes = 0;
  bool loses = true;
  auto data = [&](const std::string& bytes) -> std::vector<std::string> {
    const auto request = As<AwbReadRequest>(bytes);
    if (request.head.type == kAwbClose) ++closes;
    if (request.head.type != kAwbRead) return {};
    // The client names the segment and how much of it has arrived, so an answer resumes right
    // behind that. It ends with the segment, the part or the largest batch, whichever comes first.
    const size_t from = size_t(request.segment) * kAwbSegment + request.received;
    const size_t end = std::min(part->size(), size_t(request.segment + 1) * kAwbSegment);
    const std::string answer = part->substr(from, std::min<size_t>(end - from, kAwbBlocks * kAwbBlock));
    std::vector<std::string> blocks;
    AwbDataHead head{{request.head.sequence, 0, kAwbData}, 0, 0, 0, 0, 0};
    head.datagrams = (answer.size() + kAwbBlock - 1) / kAwbBlock;
    for (size_t at = 0; at < answer.size(); at += kAwbBlock) {
      head.length = std::min<size_t>(answer.size() - at, kAwbBlock);
      blocks.push_back(Bytes(head) + answer.substr(at, head.length));
    }
    // The last datagram of one answer in segment 1 is lost once; the client must ask for the
    // remainder.
    if (request.segment == 1 && std::exchange(loses, false)) blocks.pop_back();
    return blocks;
  };
  UdpPeer dataServer(data);
  UdpPeer door([&](const std::string& bytes) {
    auto request = As<AwbOpenRequest>(bytes);
    const std::string name = bytes.substr(sizeof request);
    // sizeof counts the terminating zero, which this protocol sends along with the path.
    EXPECT_EQ(name.size(), sizeof "/v/clip31.awb");
    // Index 8 of "/v/clip31.awb" is the part digit, so '1' selects parts[0].
    part = &parts[name[8] - '1'];
    AwbAcceptance accepted{{request.head.sequence, 0, kAwbAccepted}, htons(dataServer.Port()), 0, 0};
    accepted.length = part->size();
    // An acceptance with a foreign sequence number must be ignored and the request repeated, three
    // times here.
    if (failures-- > 0) accepted.head.sequence = 99;
    return std::vector{Bytes(accepted)};
  });
  FileHandle file(KRFileOpen(("awb://127.0.0.1:" + std::to_string(door.Port()) + "/v/clip31.awb").c_str()));
  ASSERT_TRUE(file);
  // The length is that of the first part alone, though reading runs on through all three.
  EXPECT_EQ(KRFileLength(file.get()), kAwbSegment + 5000);
  EXPECT_TRUE(ReadAllOf(file.get(), 50000) == parts[0] + parts[1] + parts[2]);
  // Each part is closed when the next one takes over; the third is still open because the file is.
  EXPECT_EQ(closes, 2);
}

}  // namespace
}  // namespace ktv
