// The video servers' protocol against servers on the loopback.

#include "ktv/net/stream.h"

#include <gtest/gtest.h>

#include <thread>

#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/venue.h"
#include "ktv/video_server.h"

namespace ktv::tests {
namespace {

// Compares what the video client builds, sends and reads with exact expectations, byte for byte. A
// test puts servers in the table with UseVideoServers, opens a stream by song number or URL, and
// usually reads it through ReadAll, which reconnects after a failure. VideoServer offers files and
// can die part way; TcpPeer runs a test's own handler, for refusals, redirections, silence and odd
// packets. The table outlives a stream and is common to them, so tests fill it before they open,
// and several look into it afterwards to see which server lost its place.
std::shared_ptr<const Bytes> File(size_t size) {
  auto file = std::make_shared<Bytes>(size);
  // The product alone repeats after 256 bytes; the second term shifts the pattern every 977. So
  // bytes 0 and 256 are both 0, but byte 1024 is 1, and data that goes on at a wrong offset does
  // not compare equal.
  for (size_t i = 0; i < size; ++i) (*file)[i] = uint8_t(i * 31 + i / 977);
  return file;
}

// Reads to the end as the pumps do: after a failure it goes on at another server.
Bytes ReadAll(VideoStream* stream, int* changes = nullptr) {
  Bytes all, buffer(100000);
  for (int got = 0;;) {
    int read = KRVideoStreamRead(stream, buffer.data(), int(buffer.size()), &got);
    // Added before the result is looked at, so bytes that come together with a failure are kept.
    all.insert(all.end(), buffer.begin(), buffer.begin() + got);
    if (got > 0) continue;
    // With no bytes, a nonzero result is the proper end and zero a failure. Only a reconnection
    // that worked is counted in changes; one that fails ends the reading with what has come so
    // far.
    if (read || !KRVideoStreamReconnect(stream, 1)) return all;
    if (changes) ++*changes;
  }
}

TEST(VspText, RequestsAreBuiltByteForByte) {
  // %7C is an encoded bar, so the path reads |||1234||||A00001. With an empty serial the four bars
  // after the number go too, and a negative offset is passed on as it is.
  EXPECT_EQ(GroupRequest(1234, "A00001", 0),
            "SETUP /%7C%7C%7C1234%7C%7C%7C%7CA00001 VSP/1.0\r\noffset:0\r\n\r\n");
  EXPECT_EQ(GroupRequest(7, "", -3), "SETUP /%7C%7C%7C7 VSP/1.0\r\noffset:-3\r\n\r\n");
  struct Case {
    const char *url, *host, *text;
  };
  // The first case encodes colon and backslash, and a parameter without a value becomes a line of
  // its own. The second takes the scheme in capitals, leaves %20 as it is, drops the parameter
  // without a name and trims blanks. In the third the line break inside a value is removed, so a
  // URL adds no lines of its own to the request.
  for (const Case& c :
       {Case{"vsp://0/C:\\dir\\a.mpg?key=5&flag", "0",
             "SETUP /C%3A%5Cdir%5Ca.mpg VSP/1.0\r\nkey:5\r\nflag\r\noffset:9\r\n\r\n"},
        Case{"VSP://10.0.0.5/a%20b?=5& a = 1 &name=", "10.0.0.5",
             "SETUP /a%20b VSP/1.0\r\na:1\r\nname\r\noffset:9\r\n\r\n"},
        Case{"vsp://0/a?x=1\r\nPLAY", "0", "SETUP /a VSP/1.0\r\nx:1PLAY\r\noffset:9\r\n\r\n"}}) {
    auto request = MakeUrlRequest(c.url, 9);
    ASSERT_TRUE(request) << c.url;
    EXPECT_EQ(request->host, c.host);
    EXPECT_EQ(request->text, c.text);
  }
  // Another scheme gives no request, and neither does an address that stops after the host.
  EXPECT_FALSE(MakeUrlRequest("http://0/a", 0));
  EXPECT_FALSE(MakeUrlRequest("vsp://host", 0));
}

TEST(VspText, EachSpeedMarksItsPackets) {
  // None of the expected marks, so the first call must really write its 0x00. Speed 1 comes again
  // after 2 to show that the mark goes back.
  uint8_t mark = 0xFF;
  const int speeds[] = {1, 2, 1, -1, 8, -8};
  const uint8_t marks[] = {0x00, 0xA2, 0x00, 0xC0, 0x2E, 0xCE};
  for (int i = 0; i < 6; ++i) {
    EXPECT_EQ(ChangeVideoPackID(speeds[i], &mark), speeds[i]);
    EXPECT_EQ(mark, marks[i]) << i;
  }
}

TEST(VspText, SoundStreamsOfAProgramStream) {
  Bytes data;
  auto pack = [&](std::initializer_list<uint8_t> next) {
    // The low three bits of 0xF9 give the count of stuffing bytes, here 1, so the packet begins at
    // byte 15 and not at 14. A parser that takes the header for 14 bytes long would miss the start
    // codes.
    data.insert(data.end(), {0, 0, 1, 0xBA, 0x44, 0, 0, 0, 0, 0, 0, 0, 0, 0xF9, 0xFF});  // one stuffing byte
    data.insert(data.end(), next);
  };
  uint8_t ids[32];
  // One video packet and three of sound, of which 0xC0 comes twice: the count is of different ids,
  // so it is 2.
  for (uint8_t id : {0xE0, 0xC0, 0xC1, 0xC0}) pack({0, 0, 1, id, 0, 0});
  EXPECT_EQ(detect_audio_streams(data.data(), int(data.size()), ids), 2);
  EXPECT_EQ(ids[0], 0xC0);
  EXPECT_EQ(ids[1], 0xC1);
  data.clear();
  for (int i = 0; i < 3; ++i) pack({9, 9, 9, 9, 9, 9});
  // No start code follows the pack headers, which is told apart from a stream without sound by -1.
  EXPECT_EQ(detect_audio_streams(data.data(), int(data.size()), ids), -1);
}

class Stream : public testing::Test {
 protected:
  Stream() { KR_VideoInit(); }
  // Quiet and busy are only the loads that the tests list them with, the third argument of
  // MediaServer; the two servers themselves are set up alike.
  VideoServer quiet_{"127.0.0.11"}, busy_{"127.0.0.12"};
};

TEST_F(Stream, TakesTheLeastLoadedServerAndWhatItSaysOfTheSong) {
  quiet_.files["/|||7"] = busy_.files["/|||7"] = File(1000000);
  // The busy one stands first in the list, so taking simply the first entry would fail: load 5 has
  // to win over load 50.
  UseVideoServers({MediaServer("127.0.0.12", 2, 50), MediaServer("127.0.0.11", 1, 5)});
  SayPlace(PLAYING_OTHER);
  // Neither of the two answers, so the 0 below shows that the open wrote it.
  int noServer = 5;
  StreamPtr stream = KRVideoStreamOpenWithGroup(1, 7, "100007", 32780, 0, &noServer, 0, kPlayNormal);
  ASSERT_TRUE(stream);
  EXPECT_EQ(noServer, 0);
  EXPECT_EQ(quiet_.Requests().at(0), GroupRequest(7, "100007", 0));
  EXPECT_EQ(stream->mStreamServerID, 1);
  EXPECT_EQ(stream->mStreamSerialNo, "100007");
  EXPECT_EQ(WhatPlays().place, PLAYING_SONG);
  EXPECT_EQ(info.AudioChannel, 1);  // a song after an advertisement begins with the accompaniment
  EXPECT_EQ(info.VocalTrack, 1);
  EXPECT_EQ(info.AccompanyTrack, 2);
  EXPECT_EQ(info.DataBaseVolume, 10);
  EXPECT_EQ(ReadAll(stream.get()), *quiet_.files["/|||7"]);
}

TEST_F(Stream, AFilmHasTheVolumeThatItWasSoldWith) {
  quiet_.files["/film.mpg"] = File(100);
  UseVideoServers({MediaServer("127.0.0.11", 1)});
  gnMovieVolumePercent = 4;
  // The same film twice: only SONGPLAY_MOVIE takes the 4 set above, while SONGPLAY_URLMOVIE gets
  // the 10 that a song gets.
  for (const auto& [playType, volume] : {std::pair{int(SONGPLAY_MOVIE), 4}, {int(SONGPLAY_URLMOVIE), 10}}) {
    EXPECT_TRUE(KRVideoStreamOpen("vsp://0/film.mpg", 0, 0, 0, playType));
    EXPECT_EQ(info.DataBaseVolume, volume);
  }
}

TEST_F(Stream, FailsOverAndSaysWhenNobodyIsLeft) {
  busy_.files["/|||7"] = File(100);
  // Nobody listens at .13, the quiet one does not have the song, the busy one does.
  UseVideoServers(
      {MediaServer("127.0.0.13", 3, 0), MediaServer("127.0.0.11", 1, 5), MediaServer("127.0.0.12", 2, 50)});
  int noServer = 5;
  EXPECT_TRUE(KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, &noServer, 0, kPlayNormal));
  EXPECT_EQ(noServer, 0);
  std::string ip;
  int id = 0;
  EXPECT_EQ(GetMinConnectedServer(1, ip, id), 1);
  EXPECT_EQ(id, 1);  // a refusal counts for one search only, a dead server until it announces itself
  // No server has song 8, so all of them drop out of this search and noServer becomes 1.
  EXPECT_FALSE(KRVideoStreamOpenWithGroup(1, 8, "", 0, 0, &noServer, 0, kPlayNormal));
  EXPECT_EQ(noServer, 1);
  // With 0 as the first argument the open fails as well, but noServer goes back to 0: a caller can
  // tell this failure from a lack of servers.
  EXPECT_FALSE(KRVideoStreamOpenWithGroup(0, 8, "", 0, 0, &noServer, 0, kPlayNormal));
  EXPECT_EQ(noServer, 0);
}

// Both announce themselves while they are asked.
TEST_F(Stream, AsksServersThatNeverAnswerOnceEach) {
  std::atomic<int> clients{0};
  const auto closes = [&](Connection& client) {
    client.ReadUntil("\r\n\r\n");
    ++clients;
    // Announced before the connection closes, so both are back in the table when the client sees
    // the failure. The search has to remember for itself whom it asked, or it would go to and fro
    // between the two without end.
    UpdataVideoServer("127.0.0.14", 4, 0, 1);
    UpdataVideoServer("127.0.0.15", 5, 0, 1);
  };
  TcpPeer one(closes, 98, "127.0.0.14"), other(closes, 98, "127.0.0.15");
  UseVideoServers({MediaServer("127.0.0.14", 4), MediaServer("127.0.0.15", 5)});
  EXPECT_FALSE(KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal));
  EXPECT_EQ(clients, 2);
}

TEST_F(Stream, FollowsRedirectionsButNotForEver) {
  TcpPeer sign(
      [](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        client.Write("VSP/1.0 302 Redirection\r\nRedirect: 127.0.0.11\r\n\r\n");
      },
      98, "127.0.0.14");
  TcpPeer loop(
      [](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        client.Write("VSP/1.0 302 Redirection\r\nRedirect: 127.0.0.15\r\n\r\n");
      },
      98, "127.0.0.15");
  quiet_.files["/|||7"] = quiet_.files["/a.mpg"] = File(100000);
  // Only the first signpost is in the table. The quiet server is reached through the redirection
  // alone, so the target need not be listed.
  UseVideoServers({MediaServer("127.0.0.14", 4)});
  StreamPtr stream = KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
  ASSERT_TRUE(stream);
  EXPECT_EQ(ReadAll(stream.get()).size(), 100000u);
  EXPECT_TRUE(KRVideoStreamOpen("vsp://0/a.mpg", 0, 0, 0));
  // This server sends the client back to itself. The open must give up after a few rounds, six
  // connections at the most.
  EXPECT_FALSE(KRVideoStreamOpen("vsp://127.0.0.15/a.mpg", 0, 0, 0));
  EXPECT_LE(loop.Connections(), 6);
}

TEST_F(Stream, GoesOnAtTheSameByteWhenItsServerDies) {
  auto file = quiet_.files["/|||7"] = busy_.files["/|||7"] = File(5000000);
  quiet_.files["/film.mpg"] = busy_.files["/film.mpg"] = file;
  for (bool byUrl : {false, true}) {
    // Filled anew for each round, because the break in the first one costs the quiet server its
    // place.
    UseVideoServers({MediaServer("127.0.0.11", 1, 0), MediaServer("127.0.0.12", 2, 50)});
    // The first server stops at about this byte of 5000000, and the other has to be asked for the
    // rest from there. A gap or an overlap would make the comparison with the file fail.
    quiet_.diesAfter = 1234567;
    StreamPtr stream = byUrl ? KRVideoStreamOpen("vsp://0/film.mpg", 0, 0, 0)
                             : KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
    ASSERT_TRUE(stream);
    int changes = 0;
    EXPECT_TRUE(ReadAll(stream.get(), &changes) == *file) << byUrl;
    EXPECT_EQ(changes, 1);
  }
}

TEST_F(Stream, ABrokenConnectionCostsAServerItsPlaceOnlyWhenAnotherGoesOn) {
  quiet_.files["/|||7"] = File(5000000);
  // More than half of the file, so what is left after the break, about 2000000 bytes, is below the
  // limit and the same server can finish it.
  quiet_.diesAfter = 3000000;
  const auto both = {MediaServer("127.0.0.11", 1), MediaServer("127.0.0.12", 2, 50)};
  for (bool otherHasIt : {false, true}) {
    if (otherHasIt) busy_.files = quiet_.files;
    UseVideoServers(both);
    StreamPtr stream = KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
    ASSERT_TRUE(stream);
    EXPECT_TRUE(ReadAll(stream.get()) == *quiet_.files["/|||7"]);
    std::string ip;
    int id = 0;
    EXPECT_EQ(GetMinConnectedServer(1, ip, id), 1);
    // The busy one has the greater load, so it comes first only if the quiet one was taken out.
    // When nobody else has the song, the quiet one serves the rest and keeps its place.
    EXPECT_EQ(ip, otherHasIt ? "127.0.0.12" : "127.0.0.11");
  }
}

// Only the quiet one has the song. Another stream's connection breaks, and it marks that server.
TEST_F(Stream, StaysWithItsServerWhenAnotherStreamHasGivenThatUp) {
  quiet_.files["/|||7"] = quiet_.files["/|||9"] = busy_.files["/|||9"] = File(100000);
  for (int hasFailed : {0, 1}) {  // a jump, or the song's own connection breaks too
    UseVideoServers({MediaServer("127.0.0.11", 1), MediaServer("127.0.0.12", 2, 50)});
    StreamPtr song = KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
    StreamPtr other = KRVideoStreamOpenWithGroup1(1, 9, 0, 0, nullptr, 0);
    ASSERT_TRUE(song && other);
    // The other stream moves to the busy server, which has song 9, and that marks the quiet one in
    // the common table.
    EXPECT_EQ(KRVideoStreamReconnect(other.get(), 1), 1);
    // The busy server lacks song 7, so the stream must return to the quiet one in spite of the
    // mark.
    EXPECT_EQ(KRVideoStreamReconnect(song.get(), hasFailed), 1) << hasFailed;
    EXPECT_EQ(ReadAll(song.get()), *quiet_.files["/|||7"]);
  }
}

TEST_F(Stream, AJumpIsNotLostBecauseItsOnlyServerFailsOnce) {
  const std::string busy = "VSP/1.0 503 Busy\r\n\r\n";
  for (const auto& [answer, url] : {std::pair<std::string, const char*>{"", nullptr},
                                    {busy, nullptr},
                                    {busy, "vsp://0/film.mpg"},
                                    {busy, "vsp://127.0.0.14/film.mpg"}}) {
    std::atomic<int> clients{0};
    TcpPeer only(
        [&](Connection& client) {
          client.ReadUntil("\r\n\r\n");
          // Connection 1 opens the stream, 2 is the first try of the jump and gets the bad answer,
          // 3 is answered properly again. The reconnection below thus succeeds only if it asks the
          // same server a second time.
          client.Write(++clients == 2 ? answer : "VSP/1.0 200 OK\r\nContent-Length:100000\r\n\r\n");
        },
        98, "127.0.0.14");
    UseVideoServers({MediaServer("127.0.0.14", 4)});
    StreamPtr stream = url ? KRVideoStreamOpen(url, 0, 0, 0)
                           : KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
    ASSERT_TRUE(stream);
    EXPECT_EQ(KRVideoStreamReconnect(stream.get(), 0), 1) << answer << url;
  }
}

// The only server still takes connections, but answers none.
TEST_F(Stream, KnowsThatItsServersWereGoneUntilItHasOneAgain) {
  std::atomic<int> clients{0};
  TcpPeer only(
      [&](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        if (++clients == 1) client.Write("VSP/1.0 200 OK\r\nContent-Length:100000\r\n\r\n");
      },
      98, "127.0.0.14");
  quiet_.files["/|||7"] = File(100000);
  UseVideoServers({MediaServer("127.0.0.14", 4)});
  StreamPtr stream = KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
  ASSERT_TRUE(stream);
  EXPECT_EQ(KRVideoStreamReconnect(stream.get(), 1), 0);
  EXPECT_TRUE(stream->serversWereGone);
  // One for the open and one for the reconnection: after a failure of its own (the 1) the stream
  // asks this server once, unlike a jump in the test before.
  EXPECT_EQ(clients, 2);
  UseVideoServers({MediaServer("127.0.0.11", 1)});
  // The flag must not stop a later attempt; it is cleared when a server answers.
  EXPECT_EQ(KRVideoStreamReconnect(stream.get(), 0), 1);
  EXPECT_FALSE(stream->serversWereGone);
}

TEST_F(Stream, AWrongLengthCostsOneChangeOfTheServer) {
  for (VideoServer* server : {&quiet_, &busy_}) {
    server->files["/|||7"] = File(100000);
    server->headers += "Content-Length:90000000\r\n";  // the first one counts
  }
  UseVideoServers({MediaServer("127.0.0.11", 1), MediaServer("127.0.0.12", 2, 50)});
  StreamPtr stream = KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
  ASSERT_TRUE(stream);
  int changes = 0;
  EXPECT_TRUE(ReadAll(stream.get(), &changes) == *quiet_.files["/|||7"]);
  // The first server ends at byte 100000 although 90000000 were announced, which looks like a
  // broken connection and costs one change. The next one has no more bytes either, and that must
  // count as the end, or the reader would change servers for ever.
  EXPECT_EQ(changes, 1);
}

TEST_F(Stream, AServerThatNamesNoPlacesIsCountedAfter) {
  const std::string piece(100000, 'm');
  TcpPeer server(
      [&](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        client.Write("VSP/1.0 200 OK\r\nContent-Length:3000000\r\n\r\n");
        // All 30 packets name place 0. If the stream believed that, its position would stay at the
        // beginning; it has to add up the lengths, 30 times 100000, to find the end at 3000000.
        for (int i = 0; i < 30; ++i) client.Write(Packet(0, 0, piece));
      },
      98, "127.0.0.14");
  UseVideoServers({MediaServer("127.0.0.14", 4)});
  StreamPtr stream = KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
  ASSERT_TRUE(stream);
  int changes = 0;
  EXPECT_EQ(ReadAll(stream.get(), &changes).size(), 3000000u);
  EXPECT_EQ(changes, 0);
}

// A server that obeys PLAY, but sends a last large packet of the old speed first.
TEST_F(Stream, ASpeedChangeDropsWhatWasUnderWay) {
  std::string order;
  TcpPeer server(
      [&](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        client.Write("VSP/1.0 200 OK\r\nEnablePlayModeChange:1\r\nContent-Length:99\r\n\r\n");
        client.Write(Packet(0, 0, "slow") + Packet(0, 5, std::string(20, 's')));
        order = client.ReadUntil("\r\n\r\n");
        // The first of these still bears the mark of speed 1 and must be skipped, together with
        // the 14 letters left of the packet before. 0xA2 is the mark of speed 2, so reading goes
        // on at "fast".
        client.Write(Packet(0, 6, std::string(50000, 's')) + Packet(0xA2, 7, "fast"));
        // Keeps the connection open, so the end of the stream can't come into the reads.
        client.WaitForEnd();
      },
      98, "127.0.0.14");
  UseVideoServers({MediaServer("127.0.0.14", 4)});
  for (int blocks : {0, 4}) {  // without and with reading ahead
    StreamPtr stream =
        KRVideoStreamOpenWithGroup(1, 7, "", blocks ? 70000 : 0, blocks, nullptr, 0, kPlayNormal);
    ASSERT_TRUE(stream);
    // Ten bytes are read at most; the eleventh stays zero and ends the string for the comparison.
    char text[11] = {};
    int got = 0;
    EXPECT_EQ(KRVideoStreamRead1(stream.get(), text, 10, &got), 1);
    EXPECT_STREQ(text, "slowssssss");
    // Speed 1 is refused because it runs already, the others because they are out of range. None
    // may send anything, as the server takes the first order that comes.
    for (int wrong : {0, 1, 9, -9}) EXPECT_EQ(KRVideoStreamPlayCommand(stream.get(), wrong), 0);
    EXPECT_EQ(KRVideoStreamPlayCommand(stream.get(), 2), 1);
    EXPECT_EQ(KRVideoStreamRead1(stream.get(), text, 4, &got), 1);
    EXPECT_EQ(std::string(text, 4), "fast");
    // The order is complete by now, since the server sends "fast" only after reading it. Its
    // offset is the 5 that the last packet named, not the 10 bytes read.
    EXPECT_EQ(order, "PLAY * VSP/1.0\r\nspeed:2\r\noffset:5\r\n\r\n");
  }
}

TEST_F(Stream, EndsWhereAForeignPacketIsCutOff) {
  TcpPeer server(
      [](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        // The second packet has a foreign mark and breaks off after 50 bytes. The read asks for 20
        // bytes, returns the 4 of its own and notes the end instead of waiting for the rest.
        client.Write("VSP/1.0 200 OK\r\nContent-Length:4\r\n\r\n" + Packet(0, 0, "mine") +
                     Packet(0xA2, 1, std::string(100, 'f')).substr(0, 50));
      },
      98, "127.0.0.14");
  UseVideoServers({MediaServer("127.0.0.14", 4)});
  StreamPtr stream = KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
  ASSERT_TRUE(stream);
  char text[20];
  int got = 0;
  EXPECT_EQ(KRVideoStreamRead1(stream.get(), text, sizeof text, &got), 1);
  EXPECT_EQ(got, 4);
  EXPECT_TRUE(stream->mStreamEnd);
}

TEST(StreamThreads, AnInterruptedReadReturnsAtOnce) {
  TcpPeer silent(
      [](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        client.Write("VSP/1.0 200 OK\r\nContent-Length:99999999\r\n\r\n");
        client.WaitForEnd();
      },
      98, "127.0.0.14");
  UseVideoServers({MediaServer("127.0.0.14", 4)});
  StreamPtr stream = KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
  ASSERT_TRUE(stream);
  std::thread other([&] {
    SleepMs(50);
    KRVideoStreamInterrupt(stream.get());
  });
  int64_t begin = MonotonicMs();
  char byte;
  int got = 0;
  KRVideoStreamRead(stream.get(), &byte, 1, &got);
  // The interruption lasts beyond the read that it broke off: a reconnection afterwards fails too,
  // and quickly.
  EXPECT_EQ(KRVideoStreamReconnect(stream.get(), 1), 0);
  EXPECT_LT(MonotonicMs() - begin, 1000);
  other.join();
}

// Phones name servers too: a byte now and then must not hold the room.
TEST(StreamThreads, AServerThatTricklesItsReplyIsGivenUpAsAWhole) {
  std::atomic<int> sent{0};
  TcpPeer server(
      [&](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        // Each byte comes well within the patience for a single read, so only a limit on the whole
        // reply ends this. The loop stops when the client hangs up.
        for (; client.Write("x"); ++sent) SleepMs(100);
      },
      98, "127.0.0.14");
  UseVideoServers({MediaServer("127.0.0.14", 4)});
  const int64_t begin = MonotonicMs();
  EXPECT_FALSE(VideoServerAnswers(7));
  EXPECT_LT(MonotonicMs() - begin, 4 * kSocketPatience);  // 64 KB would take two hours
  // More than a second of trickling was endured, so the server was not simply refused at the
  // start.
  EXPECT_GT(sent, 10);
}

// A song that is stopped while its video begins again: the server stays the first choice of the next one.
TEST(StreamThreads, AnInterruptedRequestBlamesNoServer) {
  std::atomic<int> clients{0};
  std::atomic<bool> done{false};
  TcpPeer server(
      [&](Connection& client) {
        if (++clients > 1) {  // takes one request only
          while (!done) SleepMs(5);
          return;
        }
        client.ReadUntil("\r\n\r\n");
        client.Write("VSP/1.0 200 OK\r\n\r\n");
        client.WaitForEnd();
      },
      98, "127.0.0.14");
  UseVideoServers({MediaServer("127.0.0.14", 4)});
  StreamPtr stream = KRVideoStreamOpen("vsp://0/a", 0, 0, 0);
  ASSERT_TRUE(stream);
  stream->mStreamUrl.append(5 << 20, 'a');  // more than the system sends ahead
  std::thread other([&] {
    EXPECT_TRUE(Eventually([&] { return clients > 1; }, 120000));
    SleepMs(100);
    KRVideoStreamInterrupt(stream.get());
  });
  EXPECT_EQ(KRVideoStreamChangeServer1(stream.get(), 0), 0);
  other.join();
  std::string ip;
  int id = 0;
  EXPECT_EQ(GetMinConnectedMainServer(ip, id), 1);
  // Lets the second handler return; without it the peer could not finish at the end of the test.
  done = true;
}

// "Next" while another server is asked for the rest: the one that had the song keeps its place too.
TEST(StreamThreads, AnInterruptedSearchBlamesNoServer) {
  VideoServer own("127.0.0.11");
  own.files["/|||7"] = File(100000);
  std::atomic<bool> asked{false};
  TcpPeer silent(
      [&](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        asked = true;
        client.WaitForEnd();
      },
      98, "127.0.0.14");
  UseVideoServers({MediaServer("127.0.0.11", 1), MediaServer("127.0.0.14", 4, 50)});
  StreamPtr stream = KRVideoStreamOpenWithGroup(1, 7, "", 0, 0, nullptr, 0, kPlayNormal);
  ASSERT_TRUE(stream);
  std::thread other([&] {
    EXPECT_TRUE(Eventually([&] { return asked.load(); }, 120000));
    KRVideoStreamInterrupt(stream.get());
  });
  // The first server counts as failed, so the silent one is asked for the rest. As the search is
  // broken off and not lost, nothing may be marked for it.
  EXPECT_EQ(KRVideoStreamReconnect(stream.get(), 1), 0);
  other.join();
  std::string ip;
  int id = 0;
  EXPECT_EQ(GetMinConnectedServer(1, ip, id), 1);
  EXPECT_EQ(ip, "127.0.0.11");
}

}  // namespace
}  // namespace ktv::tests
