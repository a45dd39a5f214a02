// Everything that plays beside or in place of the song: phones' videos, previews, broadcasts and relays.

#include "ktv/player/other_videos.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include "ktv/confession.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/preview.h"
#include "ktv/live_camera.h"
#include "ktv/net/media_paths.h"
#include "ktv/now_playing.h"
#include "ktv/player/network_video.h"
#include "ktv/player/second_video.h"
#include "ktv/queue/medley.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/room_slots.h"
#include "ktv/song_room.h"
#include "widget/messages.h"

namespace ktv::tests {
namespace {

// Plays synthetic clips through the player's own entry points and judges them by the picture's
// time, the tones that the ear hears, the decoder windows and the requests at the servers.
// OtherVideos clears global state and queues songs 1 to 3, so a video that gives the queue back
// shows itself by the next song playing. Pairs has a longer queue and ready clips; with it
// TryPairs starts one video over another and compares the ids before and after. A video in place
// of the song uses the main decoder, one beside it the second. The destructor closes what a test
// left open.
constexpr KMRect kPreviewPlace = {100, 100, 400, 300};

Bytes Clip(double seconds, const char* format = "mp4") {
  SongMaker maker;
  maker.format = format;
  maker.seconds = seconds;
  maker.tracks = 1;  // sounds like the voice of a song; songs start with the band
  if (strcmp(format, "mp4") == 0) maker.soundCodec = AV_CODEC_ID_AAC;
  return maker.Make();
}

// As many bytes a second as a real song.
Bytes RichClip(const char* format, double seconds) {
  SongMaker maker;
  maker.format = format;
  maker.seconds = seconds;
  maker.tracks = 1;
  // A plain picture would compress far below the asked rate; noise fills it. 6000000 bits are
  // 750000 bytes a second, so six seconds come to some 4.5 million bytes.
  maker.noise = true;
  maker.bitRate = 6000000;
  return maker.Make();
}

// Sends a clip to a multicast group, a little faster than it plays.
class HallChannel {
 public:
  // The thread copies only the pointer to the group's name, so that text must outlive the channel,
  // as a literal does.
  HallChannel(const char* group, int port)
      : clip_(RichClip("mpegts", kSeconds)), thread_([=, this] { Send(group, port); }) {}
  // The flag comes first, so the join waits for one pause between datagrams at most and not for
  // the rest of the clip.
  ~HallChannel() {
    silent_ = true;
    thread_.join();
  }
  void FallSilent() { silent_ = true; }

 private:
  static constexpr double kSeconds = 12;

  void Send(const char* group, int port) const {
    // Seven whole transport stream packets of 188 bytes, 1316 in all, which fit into one Ethernet
    // frame. A lost datagram then costs whole packets and leaves the next one aligned.
    constexpr size_t kDatagram = 7 * 188;
    const auto begin = std::chrono::steady_clock::now();
    const int fd = BoundSocket(SOCK_DGRAM, 0, "10.10.1.20");
    const in_addr card = {inet_addr("10.10.1.20")};
    // Names the network card for the group; otherwise the routing table would choose it.
    setsockopt(fd, IPPROTO_IP, IP_MULTICAST_IF, &card, sizeof card);
    sockaddr_in to = {AF_INET, htons(uint16_t(port)), {inet_addr(group)}, {}};
    for (size_t at = 0; !silent_ && at < clip_.size(); at += kDatagram) {
      sendto(fd, &clip_[at], std::min(kDatagram, clip_.size() - at), 0, reinterpret_cast<sockaddr*>(&to),
             sizeof to);
      // Half of the clip is due after 12 * 0.5 / 1.2 = 5 seconds, though it plays for 6, so the
      // receiver gains a reserve. The whole is sent in about ten seconds. The time counts from the
      // beginning, so a late wake-up does not add to the later ones.
      const double due = kSeconds * double(at) / double(clip_.size()) / 1.2;
      std::this_thread::sleep_until(begin + std::chrono::duration<double>(due));
    }
    close(fd);
  }

  const Bytes clip_;
  std::atomic<bool> silent_{false};
  // Stays the last member: the thread starts while the object is built and reads clip_ and silent_
  // at once, so both must exist before it.
  std::thread thread_;
};

// Calls of the camera slot by its argument, 0 for off and 1 for on. They are global because the
// slot's lambda captures nothing.
SharedInt gCameraCalls[2];

class OtherVideos : public SongRoom {
 protected:
  OtherVideos() {
    std::filesystem::create_directories(kDownloadFolder);
    gRoomSlots.camera = [](int on) { return ++gCameraCalls[on] > 0; };
    gCameraCalls[0] = gCameraCalls[1] = 0;
    // These globals outlive a room, so a test must not find the channels or the show type of the
    // one before.
    gpBroadcast.clear();
    gIsRtspBroadcast = 0;
    SetLiveBroadcastShowType(-1);
    for (int id : {1, 2, 3}) {
      Offer(id, LongSong());
      Queue(id);
    }
  }
  ~OtherVideos() override {
    // This body runs before the base class is taken down, so the videos close while the room that
    // they play in still stands. The folder goes last, when no player reads a clip from it.
    KRKTVCloseBroadcast();
    KRKTVCloseBroadcast1();
    ClosePreview(0);
    if (gKtvNetVideo.video) KRKtvNetVideoDestroy(gKtvNetVideo.video.Take());
    gKtvNetVideo.nType = kNoNetVideo;
    SetConfessingFlag(0);
    gRoomSlots.camera = nullptr;
    std::filesystem::remove_all(kDownloadFolder);
  }

  void OfferFile(const std::string& url, std::shared_ptr<const Bytes> file) {
    first_.files[url.substr(7)] = file;
  }
  // Adds the bytes from "from" up to, but not including, "to" at the end of the file, so several
  // calls let it grow like a download. "to" is cut to the size; "from" must lie inside the clip.
  static void Download(const std::string& name, const Bytes& bytes, size_t from = 0, size_t to = SIZE_MAX) {
    std::ofstream file(kDownloadFolder + name, std::ios::binary | std::ios::app);
    file.write(reinterpret_cast<const char*>(&bytes[from]),
               std::streamsize(std::min(to, bytes.size()) - from));
  }
  // Names are separated by bars. The sizes are those of the complete files, which is how the
  // player can know that more is to come; tests with finished files leave them out.
  static MobilePicMsg Files(const std::string& names, std::vector<int32_t> sizes = {}) {
    MobilePicMsg files;
    files.files = names;
    files.sizes = std::move(sizes);
    return files;
  }
  static bool SecondShows() {
    return Soon([] { return VideoTime(kSecondDecoder) != 0; });
  }
};

TEST_F(OtherVideos, ASmallVideoPlaysOnceBesideTheSong) {
  Download("hello.mp4", Clip(3));
  ASSERT_TRUE(Plays(1));
  const VideoId song = hKtvVideo.Id();
  ShowNetVideo(kSmallVideo, Files("hello.mp4"));
  EXPECT_EQ(gnPhoneMsgPlayStatus & kPhoneVideoBit, kPhoneVideoBit);
  EXPECT_TRUE(SecondShows());
  // The clip has only the voice's tone and the song begins with the band's, so hearing both means
  // that both play.
  EXPECT_TRUE(Soon([&] { return ear_.Hears(kVoice, 0) > 1000 && ear_.Hears(kBand, 0) > 4000; }));
  KMDecodeWindow window;
  KM_GetDecodeWindow(3, &window);
  EXPECT_EQ(window.s1, 1);
  EXPECT_LT(window.w, 400);
  EXPECT_EQ(gCameraCalls[0], 1);

  EXPECT_TRUE(Soon([] { return !gKtvNetVideo.video; }));
  EXPECT_EQ(gKtvNetVideo.nType, kNoNetVideo);
  EXPECT_EQ(gnPhoneMsgPlayStatus & kPhoneVideoBit, 0);
  // Waited for, as the camera may come back a moment after the video has been let go.
  EXPECT_TRUE(Eventually([] { return gCameraCalls[1] == 1; }));
  EXPECT_EQ(hKtvVideo.Id(), song);
  KM_GetDecodeWindow(3, &window);
  EXPECT_EQ(window.s1, 0);
}

TEST_F(OtherVideos, APhonesFilePlaysWhileItStillComesAndGivesTheQueueBack) {
  const Bytes clip = RichClip("mpegts", 6);
  const size_t half = 2200000;
  // Leaves at least half a million bytes missing after the second portion, so the picture really
  // has to start from an unfinished file.
  ASSERT_GT(clip.size(), half + 500000);
  Download("party.ts", clip, 0, 100000);
  ASSERT_TRUE(Plays(1));
  // The full size is told now, while only 100000 bytes are there, about an eighth of a second. The
  // song gives way at once and not when the picture comes.
  ShowNetVideo(kPhoneVideos, Files("|party.ts|", {int32_t(clip.size())}));
  EXPECT_FALSE(hKtvVideo);
  SleepMs(300);
  EXPECT_EQ(VideoTime(), 0u);  // too little has come
  Download("party.ts", clip, 100000, half);
  EXPECT_TRUE(Soon([] { return VideoTime() != 0; }));
  Download("party.ts", clip, half);
  EXPECT_TRUE(Soon([] { return bool(hKtvVideo); }));
  // Song 2 and not 1: the phone's video has used up the turn of the song that it replaced.
  EXPECT_TRUE(Plays(2));
  EXPECT_EQ(gKtvNetVideo.video.Id(), 0u);
}

TEST_F(OtherVideos, WhoEndsAPhonesVideoDoesNotWaitForASilentPhone) {
  std::atomic<bool> isAsked{false};
  TcpPeer phone([&](Connection& box) {
    box.ReadUntil("\r\n\r\n");
    isAsked = true;
    // Text that does not come, so the connection stays open without a reply.
    box.ReadUntil("never");
  });
  ASSERT_TRUE(Plays(1));
  ShowNetVideo(kPhoneVideos,
               Files("http://127.0.0.1:" + std::to_string(phone.Port()) + "/party.mp4", {700000}));
  // Only now is the player waiting for the reply, the stage at which "next" might hang.
  ASSERT_TRUE(Soon([&] { return isAsked.load(); }));
  const int64_t begin = MonotonicMs();
  KRKtvNext();
  EXPECT_LT(MonotonicMs() - begin, 5000);
  EXPECT_TRUE(Plays(2));
}

// A pause holds for what is still on its way, and takes no sound from what follows it.
TEST_F(OtherVideos, APhonesVideoCanBePausedAndSkippedBeforeItHasCome) {
  DestroySongList();
  const Bytes clip = Clip(30);
  const auto isHeard = [&] { return ear_.Hears(kVoice, 0) > 1000; };
  const auto ask = [&] { ShowNetVideo(kPhoneVideos, Files("late.mp4", {int32_t(clip.size())})); };
  Download("late.mp4", clip, 0, 1000);
  ask();
  KRKtvPause();
  KRKtvNext();
  ask();
  // If the pause from before the "next" still held, this press would release it, and the clip
  // would be heard in the two seconds below. The silence shows that each video begins unpaused and
  // that a pause is kept until the data comes.
  KRKtvPause();
  Download("late.mp4", clip, 1000);
  EXPECT_FALSE(WaitFor(2, isHeard));
  KRKtvPause();
  EXPECT_TRUE(Soon(isHeard));

  bDanRuAudio = 1;
  KRKtvPause();
  KRKtvPause();
  EXPECT_TRUE(KR_GetDanRuFlag()) << "it fades in again";
  // The flag and the switch are global, so both are put back for the tests that follow.
  KR_SetDanRuFlag(0);
  bDanRuAudio = 0;
}

TEST_F(OtherVideos, PhonesNameOnlyNetworkAddressesAndDownloadedFiles) {
  // Ten zero bytes will do, since only the address is asked for and nothing opens the file.
  Download("own.mp4", Bytes(10));
  // The link lies in the folder but leads out of it. The place that it leads to counts, so it gets
  // no address.
  std::filesystem::create_symlink("/etc/passwd", std::string(kDownloadFolder) + "link");
  const std::string own = std::string(kDownloadFolder) + "own.mp4";
  struct Case {
    std::string name, address;
  };
  // A bare name is looked for in the download folder, and a full path must lie there. Of the
  // addresses http and rtmp pass unchanged and mms becomes mmsh. Prefixes that would make the
  // media library open local files give an empty address, as does the folder itself.
  const Case cases[] = {
      {"own.mp4", own},
      {own, own},
      {"http://10.10.1.1/a.mp4", "http://10.10.1.1/a.mp4"},
      {"rtmp://10.10.1.1/live/1", "rtmp://10.10.1.1/live/1"},
      {"mms://10.10.1.1/live", "mmsh://10.10.1.1/live"},
      {"/etc/passwd", ""},
      {"../../../etc/passwd", ""},
      {"link", ""},
      {"file:///etc/passwd", ""},
      {"concat:/etc/passwd", ""},
      {"subfile,,start,0,end,0,,:/etc/passwd", ""},
      {"/dev/event0", ""},
      {".", ""},
  };
  for (const Case& c : cases) EXPECT_EQ(PhoneVideoAddress(c.name), c.address) << c.name;

  ASSERT_TRUE(Plays(1));
  const VideoId song = hKtvVideo.Id();
  ShowNetVideo(kPhoneVideos, Files("/etc/passwd"));
  EXPECT_EQ(hKtvVideo.Id(), song);  // no song ends for what can't be shown
  EXPECT_EQ(gKtvNetVideo.nType, kNoNetVideo);
}

TEST_F(OtherVideos, APreviewLoopsBesideTheSongUntilItIsClosed) {
  const std::string trailer = ServerAddress(kDiskPath, "trailer.mpg");
  OfferFile(trailer, ShortSong());
  ASSERT_TRUE(Plays(1));
  Plat_SetSpeed(4);
  uint32_t preview = OpenPreview(trailer.c_str(), kPreviewPlace);
  ASSERT_NE(preview, 0u);
  EXPECT_TRUE(SecondShows());
  KMDecodeWindow window = {};
  // The comma fetches the window anew for each try before its state is tested.
  EXPECT_TRUE(Eventually([&] { return KM_GetDecodeWindow(1, &window), window.s1 == 1; }));
  EXPECT_EQ(window.w, kPreviewPlace.w);
  auto asked = [&] {
    int count = 0;
    for (const std::string& request : first_.Requests())
      count += request.find("trailer") != std::string::npos;
    return count;
  };
  // The trailer is requested again when it begins again, so three requests mean at least two
  // loops.
  EXPECT_TRUE(Eventually([&] { return asked() >= 3; }));
  EXPECT_EQ(OpenPreview(trailer.c_str(), kPreviewPlace), preview);  // it is the same one
  // A handle that is not the open one's closes nothing, so a late close can't hit a newer preview.
  ClosePreview(preview + 1);
  EXPECT_EQ(CheckSecondVideo(), 1);
  ClosePreview(preview);
  EXPECT_EQ(CheckSecondVideo(), 0);
  EXPECT_EQ(Playing(), 1);
  EXPECT_EQ(OpenPreview(ServerAddress(kDiskPath, "none.mpg").c_str(), kPreviewPlace), 0u);
}

TEST_F(OtherVideos, APreviewWithoutAByteEnds) {
  // The server promises 8000000 bytes and then has none, so the video has to end by itself instead
  // of waiting for them.
  first_.headers += "Content-Length:8000000\r\n";
  Offer(7, std::make_shared<Bytes>());
  const VideoPtr video = KRKtvVideoCreate1(nullptr, 1, 7, nullptr, 0);
  ASSERT_TRUE(video);
  EXPECT_TRUE(Soon([&] { return video->Ended(); }));
  // Created here directly and not by the queue, so the test must destroy it.
  KRKtvVideoDestroy1(video);
}

TEST_F(OtherVideos, AHallBroadcastPlaysUntilItFallsSilent) {
  HallChannel channel("234.6.7.8", 1001);
  ASSERT_TRUE(Plays(1));
  EXPECT_EQ(KRKTVBroadcastTV(0), 1);
  KRSetInBroadcast(1);
  EXPECT_FALSE(KRKTVBroadcastTV(0));  // plays already
  EXPECT_TRUE(Soon([] { return VideoTime() != 0; }));
  // One of its two channels, as of a song.
  EXPECT_TRUE(Soon([&] { return ear_.Hears(kVoice, 0) + ear_.Hears(kVoice * 1.5, 0) > 2000; }));
  // Multicast has no sign for the end; the player can tell it only from datagrams failing to come.
  channel.FallSilent();
  EXPECT_TRUE(Plays(2));
  EXPECT_EQ(KRGetCurrentPingDao(), 0);
  EXPECT_EQ(KRGetBroadcastStatus(), 0);
}

TEST_F(OtherVideos, ChannelsComeFromTheVenuesTable) {
  struct Case {
    int channel, result, current;
  };
  KRSetCurrentPingDao3(5);  // without a table any number is the common group
  EXPECT_EQ(KRGetCurrentPingDao(), 5);
  KRSetCurrentPingDao(0);
  gpBroadcast = {{"one", "234.1.1.1", "1001", 0, ""}, {"two", "234.1.1.2", "1002", 0, ""}};
  // The order matters, as each case starts from the channel of the one before. 0 and -5 fall back
  // to the first channel, the one already chosen gives 0, and 3 is not in the table of two, so 2
  // stays.
  for (const Case& c : {Case{0, 1, 1}, {1, 0, 1}, {2, 2, 2}, {3, 0, 2}, {-5, 1, 1}}) {
    EXPECT_EQ(KRSetCurrentPingDao3(c.channel), c.result) << c.channel;
    EXPECT_EQ(KRGetCurrentPingDao(), c.current) << c.channel;
  }
  KRSetCurrentPingDao(0);
  ASSERT_TRUE(Plays(1));
  const VideoId song = hKtvVideo.Id();
  // The channel is checked before the song is ended, so a wrong number leaves the song playing.
  EXPECT_EQ(KRKTVBroadcastTV(3), 0);
  gIsRtspBroadcast = 1;
  EXPECT_EQ(KRKTVBroadcastTV(1), 0);  // it has no address
  EXPECT_EQ(hKtvVideo.Id(), song);
}

TEST_F(OtherVideos, ARelayOfSportPlaysInPlaceOfTheSong) {
  const Bytes clip = Clip(10, "mpegts");
  HttpPeer web([&](const HttpRequest&) {
    return HttpReplyText({reinterpret_cast<const char*>(clip.data()), clip.size()});
  });
  ASSERT_TRUE(Plays(1));
  EXPECT_EQ(KRKTVNetSportEventLiveTV(web.Url("/match.ts").c_str()), 1);
  KRSetNetSportEventInLive(1);
  EXPECT_TRUE(Soon([&] { return VideoTime() != 0 && ear_.Hears(kVoice, 0) > 2000; }));
  KRKtvNext();
  EXPECT_TRUE(Plays(2));
  EXPECT_EQ(KRGetNetSportEventLiveStatus(), 0);
  // One that does not open gives the queue back too.
  EXPECT_EQ(KRKTVNetSportEventLiveTV("http://127.0.0.1:9/none"), 1);
  // The call above returned 1 before anything was opened. Its failure comes out later and shows
  // only in the queue going on from song 2 to 3.
  EXPECT_TRUE(Plays(3));
}

TEST_F(OtherVideos, ARelayThatBreaksOffGivesTheQueueBackAtOnce) {
  const Bytes clip = Clip(2, "mpegts");
  TcpPeer relay([&](Connection& player) {
    player.ReadUntil("\r\n\r\n");
    // No length is given, so the closing of the connection is all that tells where the relay ends.
    player.Write("HTTP/1.1 200 OK\r\n\r\n");
    player.Write({reinterpret_cast<const char*>(clip.data()), clip.size()});
  });
  ASSERT_TRUE(Plays(1));
  ASSERT_EQ(KRKTVNetSportEventLiveTV(relay.Url("/match.ts").c_str()), 1);
  KRSetNetSportEventInLive(1);
  EXPECT_TRUE(Plays(2));  // and not after the half minute that a picture may stand still
}

TEST_F(OtherVideos, ALoginVideoEndsWithItsPartyAndAPreviewWithItsPage) {
  OfferFile(ServerAddress(kDiskPath, "login.mpg"), LongSong());
  OfferFile(ServerAddress(kDiskPath, "a.mpg"), LongSong());
  ASSERT_EQ(KRLoginVideo("login.mpg"), 1);
  EndLoginVideo();
  EXPECT_FALSE(hKtvVideo1);
  ASSERT_TRUE(OpenPreview(ServerAddress(kDiskPath, "a.mpg").c_str(), kPreviewPlace));
  // Login video and preview share the second decoder's handle, so ending a party must look at
  // which of them is there and leave a preview alone.
  EndLoginVideo();
  EXPECT_TRUE(hKtvVideo1);
}

using OtherVideosClock = OtherVideos;

TEST_F(OtherVideosClock, AMedleyPlaysTheClimaxOfEachSong) {
  DestroySongList();
  KRKtvNextToNULL();
  const auto song = std::make_shared<Bytes>(RichClip("vob", 20));
  // Both songs share one file, so picture and sound are alike and only the name of the part tells
  // them apart.
  for (int id : {11, 12}) Offer(id, song);
  std::vector<SongEntry> parts(2);
  for (int i = 0; i < 2; ++i) {
    parts[size_t(i)].dwSongID = uint32_t(i + 11);
    parts[size_t(i)].szSongName.text = i ? "two" : "one";
    parts[size_t(i)].btMediaGroup = 1;
    // The numbers count in steps of two milliseconds: 5000 is the 10th second and 6500 the 13th.
    parts[size_t(i)].ClimaxPt = {5000, 5500, 5600, 5800, 6500};  // from the 10th to the 13th second
  }
  Plat_SetSpeed(3);
  gnUserSetNotChangeVol = 40;
  ASSERT_EQ(QueueMedley(parts, "medley", "user"), 1);
  Queue(3);
  int loudestPart = 0;
  for (const char* name : {"one", "two"}) {
    uint32_t first = 0, last = 0;
    int loudest = 0, softest = 1 << 16;
    // A time above 8000 shows that the jump to the climax is done, since the file itself begins at
    // 0.
    EXPECT_TRUE(Soon([&] { return CurrentMedleyPart().song.text == name && VideoTime() > 8000; })) << name;
    first = VideoTime();
    WaitFor(20, [&] {
      const int now = ear_.Loudest(0.05);
      loudest = std::max(loudest, now);
      // Silence is left out: with 0 as the softest value the comparison for the fade would hold
      // for any sound at all. The start value of 65536 is above any 16-bit sample.
      if (now > 0) softest = std::min(softest, now);
      if (VideoTime() > last) last = VideoTime();
      // The part is over when the name changes or the time falls back. "last" only grows, so the
      // time of what follows does not overwrite it.
      return CurrentMedleyPart().song.text != name || VideoTime() < first;
    });
    EXPECT_NEAR(first, 10500, 1500) << name;
    EXPECT_NEAR(last, 17000, 2500) << name;   // the first two seconds after the jump do not count
    EXPECT_GT(loudest, 3 * softest) << name;  // it fades
    loudestPart = loudest;
  }
  EXPECT_TRUE(Plays(3));
  EXPECT_NE(WhatPlays().type, SONGPLAY_MEDLEY);
  // Compared with song 3, which plays by now: the parts must not stand out from ordinary songs.
  EXPECT_LT(loudestPart, 1.5 * ear_.Loudest(0.5)) << "as loud as songs";
  gnUserSetNotChangeVol = -1;
}

TEST_F(OtherVideos, AnEmptyConfessionIsNotAskedForWithoutAPause) {
  const std::string heart = ServerAddress(kDiskPath, "heart.mpg");
  OfferFile(heart, std::make_shared<Bytes>());
  ASSERT_TRUE(Plays(1));
  const size_t before = first_.Requests().size();
  EXPECT_EQ(KRKTVPlayConfessVideo(heart.c_str(), "for you", SONGPLAY_CONFESS2), 1);
  EXPECT_TRUE(Soon([&] { return first_.Requests().size() >= before + 2; }));
  SleepMs(200);
  // A confession begins again at its end, and an empty one ends at once. Without a pause between
  // the tries, 200 ms would bring far more than these four requests.
  EXPECT_LT(first_.Requests().size(), before + 5);
}

TEST_F(OtherVideos, AConfessionsSecondVideoLoops) {
  OfferFile(ServerAddress(kDiskPath, "heart.mpg"), ShortSong());
  ASSERT_TRUE(Plays(1));
  Plat_SetSpeed(4);
  EXPECT_EQ(
      KRKTVPlayConfessVideo(ServerAddress(kDiskPath, "heart.mpg").c_str(), "for you", SONGPLAY_CONFESS2), 1);
  const VideoId video = hKtvVideo.Id();
  // The loop stays within one video: a new id would mean that the player had closed it and opened
  // another.
  EXPECT_FALSE(WaitFor(5, [&] { return hKtvVideo.Id() != video; }));
  EXPECT_EQ(KRKTVPlayConfessVideo(ServerAddress(kDiskPath, "none.mpg").c_str(), "for you", SONGPLAY_CONFESS),
            0);
  // The video before has already given way when the open fails. Nothing is left on the main
  // decoder, but the playing entry still bears the confession's name.
  EXPECT_FALSE(hKtvVideo);
  std::optional<SongEntry> entry = GetPlayingMediaNode();
  EXPECT_TRUE(entry && entry->szSongName.text == "for you");
}

// ---- What may interrupt what: "x" takes its place, "-" leaves all as it is.

struct Act {
  const char* name;
  // A plain function pointer, so an act can't capture anything; what it needs must be global or
  // static.
  void (*start)();
};

VideoId IdOn(DecoderNumber decoder) {
  // A phone's video may be on either decoder and has a holder of its own, so it is looked at
  // before the handles of the two decoders. 0 means that nothing plays there.
  VideoPtr phones = gKtvNetVideo.video.Get();
  if (phones && phones->mVideoIndex == decoder) return phones->id;
  return (decoder == kMainDecoder ? hKtvVideo : hKtvVideo1).Id();
}

void TryPairs(DecoderNumber decoder, const std::vector<Act>& acts, const std::vector<std::string>& table) {
  for (size_t playing = 0; playing < acts.size(); ++playing) {
    std::string found;
    for (const Act& request : acts) {
      acts[playing].start();
      const VideoId before = IdOn(decoder);
      EXPECT_NE(before, 0u) << acts[playing].name << " does not play";
      request.start();
      const VideoId after = IdOn(decoder);
      // The same id means that the request was refused or found its own video running, another one
      // that it took the place. A '0' stands for a decoder left empty, which no table expects.
      found += after == before ? '-' : after ? 'x' : '0';
      // Back to a song, with nothing on the second decoder.
      SayWhatOpens(VIDEO_SONG);
      gnADVideoPlayStates = 3;
      SetConfessingFlag(0);
      SetConfessSecVideoFlag(0);
      KRKTVCloseBroadcast1();
      ClosePreview(0);
      if (PhoneVideoIsBesideSong()) KRKtvNetVideoDestroy(gKtvNetVideo.video.Take());
      // What is still held here plays in place of the song and ends with the "next" below; the
      // type is made to agree with it first.
      gKtvNetVideo.nType = gKtvNetVideo.video ? kPhoneVideos : kNoNetVideo;
      KRKtvNext();
    }
    EXPECT_EQ(found, table[playing]) << acts[playing].name;
  }
}

class Pairs : public OtherVideos {
 protected:
  Pairs() {
    DestroySongList();
    // The queue must not run dry. TryPairs says "next" once for each pair, 36 times for six acts,
    // and the mixture further down makes 80 acts and one "next" more.
    for (int id = 1; id <= 90; ++id) {
      Offer(id, LongSong());
      Queue(id);
    }
    for (const char* name : {"a.mpg", "login.mpg"}) OfferFile(ServerAddress(kDiskPath, name), LongSong());
    OfferFile(ServerAddress(kUnifiedVideoPath, "red.mpg"), LongSong());
    Download("clip.mp4", Clip(30));
  }
};

TEST_F(Pairs, OnTheMainDecoder) {
  static const Bytes clip = Clip(30, "mpegts");
  static HttpPeer* web;
  HttpPeer server([](const HttpRequest&) {
    return HttpReplyText({reinterpret_cast<const char*>(clip.data()), clip.size()});
  });
  web = &server;
  // A row is what plays, a column what is asked for. In the third row neither the hall again nor
  // sport displaces the hall broadcast, in the fourth sport does not displace sport, and a
  // confession holds only against a phone's files.
  TryPairs(kMainDecoder,
           {{"song", [] { KRKtvNext(); }},
            {"phone's files", [] { ShowNetVideo(kPhoneVideos, Files("clip.mp4")); }},
            {"hall broadcast", [] { KRKTVBroadcastTV(1); }},
            {"sport",
             [] {
               // The flag is set only if the relay was accepted, as a refused one must not change
               // what is said to be playing.
               if (KRKTVNetSportEventLiveTV(web->Url("/a.ts").c_str())) KRSetNetSportEventInLive(1);
             }},
            {"confession",
             [] {
               KRKTVPlayConfessVideo(ServerAddress(kDiskPath, "a.mpg").c_str(), "you", SONGPLAY_CONFESS);
               SetConfessingFlag(1);
             }}},
           {
               "xxxxx",  // song
               "xxxxx",  // phone's files
               "xx--x",  // hall broadcast
               "xxx-x",  // sport
               "x-xxx",  // confession
           });
}

TEST_F(Pairs, OnTheSecondDecoder) {
  // The first column is all '-': a preview displaces nothing here, and asked for again it is the
  // same one. The hall channel, in the last column, replaces a preview, a login video or itself,
  // but none of the three videos that ShowNetVideo starts.
  TryPairs(kSecondDecoder,
           {{"preview", [] { OpenPreview(ServerAddress(kDiskPath, "a.mpg").c_str(), kPreviewPlace); }},
            {"login video", [] { KRLoginVideo("login.mpg"); }},
            {"small video", [] { ShowNetVideo(kSmallVideo, Files("clip.mp4")); }},
            {"phone's picture", [] { ShowNetVideo(kPhoneLive, Files("clip.mp4")); }},
            {"red packet",
             [] { ShowNetVideo(kRedPacketVideo, Files(ServerAddress(kUnifiedVideoPath, "red.mpg"))); }},
            {"hall channel",
             [] {
               nPlayingVideoType1 = 1;  // as its page does
               if (KRKTVBroadcastMTV(1)) KRSetInBroadcast1(1);
             }}},
           {
               "-xxxxx",  // preview
               "-xxxxx",  // login video
               "--xxx-",  // small video
               "--xxx-",  // phone's picture
               "--xxx-",  // red packet
               "--xxxx",  // hall channel
           });
}

using OtherVideosThreads = Pairs;

// Phones, pages and the venue all at once: nothing hangs, and the queue goes on in the end.
TEST_F(OtherVideosThreads, GiveTheQueueBackAfterAnyMixture) {
  void (*const acts[])() = {
      [] { KRKtvNext(); },
      [] { ShowNetVideo(kPhoneVideos, Files("clip.mp4")); },
      [] { ShowNetVideo(kSmallVideo, Files("clip.mp4")); },
      [] { ShowNetVideo(kRedPacketVideo, Files(ServerAddress(kUnifiedVideoPath, "red.mpg"))); },
      [] { ClosePreview(OpenPreview(ServerAddress(kDiskPath, "a.mpg").c_str(), kPreviewPlace)); },
      [] { KRLoginVideo("login.mpg"); },
      [] { KRKTVBroadcastTV(1); },
      [] { KRKTVCloseBroadcast(), KRKtvNext(); },
      [] { KRKtvPause(); },
  };
  auto guest = [&](unsigned seed) {
    // Each guest has its own generator with a fixed seed, so the two sequences are the same in
    // each run and only their interleaving differs. The generator is not shared between the
    // threads.
    std::mt19937 random(seed);
    for (int i = 0; i < 40; ++i) {
      acts[random() % std::size(acts)]();
      SleepMs(int(random() % 30));
    }
  };
  std::thread other(guest, 1);
  guest(2);
  other.join();
  SleepMs(600);  // a "next" right after a video's own end means that video
  KRKtvNext();
  EXPECT_TRUE(Soon([] { return Playing() != 0 && VideoTime() != 0; }));
}

TEST_F(OtherVideos, WhatInterruptsAMedleyIsNotCutLikeOneOfItsParts) {
  SongEntry part;
  part.dwSongID = 1;
  part.btMediaGroup = 1;
  // By the steps of two milliseconds the part runs from 10 to 19 seconds, so playMedley's wait for
  // 15000 ends in the middle of it, after the jump.
  part.ClimaxPt = {5000, 5500, 5600, 9000, 9500};
  first_.files["/alarm.mpg"] = LongSong();
  KRKtvSetEmergencyVideo({"vsp://0/alarm.mpg", "", ""});
  auto playMedley = [&] {
    DestroySongList();
    KRKtvNextToNULL();
    return QueueMedley({part, part}, "medley", "user") == 1 && Soon([] { return VideoTime() > 15000; });
  };
  // Holds if the same video runs on for the given time without a jump. From 200 with 3000 the time
  // must pass 3200 but stay below 9200; a leap to the climax at 10000 would break the upper limit.
  auto playsOn = [](uint32_t milliseconds) {
    const VideoId video = hKtvVideo.Id();
    uint32_t first = 0, now = 0;
    Soon([&] {
      now = VideoTime();
      // A time of 0 means that there is no picture yet, so the measurement starts at the first
      // one.
      if (first == 0) first = now;
      return now > first + milliseconds;
    });
    return hKtvVideo.Id() == video && now > first + milliseconds && now < first + 3 * milliseconds;
  };

  ASSERT_TRUE(playMedley());
  gKtv.mEmergency = 1;
  KRKtvNext();
  EXPECT_TRUE(playsOn(3000)) << "the alarm's video";
  EXPECT_LT(VideoTime(), 15000u) << "from its beginning";
  // Cleared before the medley starts again, or the alarm would still be in force for it.
  gKtv.mEmergency = 0;

  ASSERT_TRUE(playMedley());
  // Made only now because it begins to send at once and lasts about ten seconds, less than the
  // first half of the test may take.
  HallChannel channel("234.6.7.8", 1001);
  ASSERT_EQ(KRKTVBroadcastTV(0), 1);
  EXPECT_TRUE(playsOn(4000)) << "the hall's stage";
  EXPECT_NE(WhatPlays().type, SONGPLAY_MEDLEY);
}

TEST_F(OtherVideos, AChannelsPreviewLetsAPausedSongGoOn) {
  HallChannel channel("234.6.7.8", 1001);
  ASSERT_TRUE(Plays(1));
  KRKtvPause();
  nPlayingVideoType1 = PLAYING_SONG;
  ASSERT_EQ(KRKTVBroadcastMTV(1), 1);
  const uint32_t before = VideoTime();
  EXPECT_TRUE(Soon([&] { return VideoTime() > before + 500; }));
  // The pause is a toggle. If the song had gone on while the player still counted it as paused,
  // this press would release it instead of stopping it.
  KRKtvPause();
  EXPECT_EQ(info.VideoStatus, 2) << "one press pauses again";
}

TEST_F(OtherVideos, APhonesVideoInPlaceOfTheSongAsksThePanelForRoom) {
  Download("clip.mp4", Clip(5));
  ASSERT_TRUE(Plays(1));
  // Set up only after the song plays, so the messages of its own start are not among those
  // counted.
  KM_InitMsgQueue(&km_mg_msgs, 160);
  ShowNetVideo(kPhoneVideos, Files("clip.mp4"));
  bool isAsked = false;
  // Peeking takes the message out, so the loop ends with an empty queue; the flag stays set
  // whatever comes after.
  for (KMMsg message; KM_PeekMessage(&message, nullptr);) isAsked |= message.code == kMsgSecondVideoOpened;
  EXPECT_TRUE(isAsked);
  // The video is ended first, while the queue that it may post to still exists.
  KRKtvNextToNULL();
  KM_DestroyMsgQueue(&km_mg_msgs);
}

}  // namespace
}  // namespace ktv::tests
