// Players outside the box, film reports, guests' phones as microphones, and cheers.

#include <cstring>

#include "device/gbk.h"
#include "ktv/cloud/film_service.h"
#include "ktv/cloud/statistics.h"
#include "ktv/engine/recorder.h"
#include "ktv/message_codes.h"
#include "ktv/now_playing.h"
#include "ktv/player/effect_sounds.h"
#include "ktv/player/external_player.h"
#include "ktv/player/partner_players.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/phone_microphones.h"
#include "ktv/player/playback.h"
#include "ktv/queue.h"
#include "ktv/song_events.h"
#include "ktv/song_room.h"
#include "widget/image.h"
#include "widget/messages.h"

namespace ktv::tests {
namespace {

// The partner's player in the room: does and reports what the test tells it to.
class PartnerPlayer {
 public:
  explicit PartnerPlayer(const char* ip) : fd_(BoundSocket(SOCK_DGRAM, 902, ip)) {}
  ~PartnerPlayer() { close(fd_); }

  // Takes one datagram per call, in the order the box sent them, so an expectation also proves
  // that nothing else was said before it. After two seconds of silence it returns "nothing", so a
  // missing command fails the comparison instead of hanging the test.
  std::string Hears() {
    char text[256];
    pollfd ready = {fd_, POLLIN, 0};
    if (poll(&ready, 1, 2000) <= 0) return "nothing";
    ssize_t got = recv(fd_, text, sizeof text, 0);
    return std::string(text, size_t(got));
  }
  // Sends from the same bound socket that hears the commands, so the report carries this player's
  // own address, by which the box tells it from a stranger.
  void Reports(const char* text) {
    sockaddr_in box = {};
    MakeBox(box);
    sendto(fd_, text, strlen(text), 0, reinterpret_cast<sockaddr*>(&box), sizeof box);
  }

 private:
  // Port 904 has to match the box's end of the link given to InitDamSocket in PartnerRoomThreads.
  static void MakeBox(sockaddr_in& box) {
    box.sin_family = AF_INET;
    box.sin_port = htons(904);
    inet_aton("127.0.0.1", &box.sin_addr);
  }
  int fd_;
};

// A room linked to a partner's player over loopback UDP. The test thread plays the partner through
// player_, while the box's own threads receive his reports and show the picture.
class PartnerRoomThreads : public SongRoom {
 protected:
  static constexpr char kPicture[] = "/C:\\Kavimor\\video\\TempRecordVideo.mpg";
  PartnerRoomThreads() {
    Plat_SetSpeed(3);
    Offer(7, LongSong());
    // The picture is a short piece, so a test can outlast it and see it start over.
    first_.files[kPicture] = ShortSong();
    SetDamModle(kPartnerIdle);
    InitDamSocket("127.0.0.21", 902, "127.0.0.1", 904);
    RecvDamCmdThread();
    KM_InitMsgQueue(&km_mg_msgs, 160);
  }
  // Ends the song while the link is still up, then the link, and destroys the message queue last,
  // when no report can come in any more.
  ~PartnerRoomThreads() override {
    KRKtvNextToNULL();
    StopDamLink();
    KM_DestroyMsgQueue(&km_mg_msgs);
  }
  // MvFlg sends the song to the partner's player, and MvUrl is his number for it: "1234" becomes
  // the command "PlaySongNo1234m".
  void QueuePartnerSong() {
    SongEntry song;
    song.dwSongID = 5;
    song.szSongName.text = "partner's";
    song.szMediaSerialNo = "105";
    song.MvFlg = SONGPLAY_DAMSONG;
    song.MvUrl = "1234";
    EXPECT_EQ(KRAppendMedia(-1, song), 1);
  }
  // Empties the message queue on each try and drops the other messages it meets, so a test can't
  // look for those afterwards. With a short limit it serves to show that no request came.
  static bool NextIsAsked(double seconds = 30) {
    return WaitFor(seconds, [] {
      for (KMMsg message; KM_PeekMessage(&message, nullptr);) {
        if (message.code == WM_UDP_NEXTMEDIA) return true;
      }
      return false;
    });
  }
  // Being a member, it is bound before the constructor's body opens the link and closed only after
  // the destructor's body has stopped it, so the box has somebody to talk to throughout.
  PartnerPlayer player_{"127.0.0.21"};
};

TEST_F(PartnerRoomThreads, ThePartnersPlayerSingsWhileTheBoxShowsAPicture) {
  QueuePartnerSong();
  EXPECT_EQ(player_.Hears(), "PlaySongNo1234m");
  EXPECT_EQ(gnDamModleFlag, DAM_STATE_STARTPLAY);
  // Had this gone through, the player would hear "SongStop" ahead of the "ToneUp" expected below.
  KRKtvNext();  // refused while it begins
  PartnerPlayer stranger("127.0.0.22");
  stranger.Reports("SongStart");
  // Gives the receiving thread time to take the stranger's report; without the pause the mode
  // would be checked before the report could have done any harm.
  SleepMs(100);
  EXPECT_EQ(gnDamModleFlag, DAM_STATE_STARTPLAY);
  player_.Reports("SongStart");
  EXPECT_TRUE(Soon([] { return gnDamModleFlag == kPartnerPlays; }));
  EXPECT_TRUE(Soon([] { return TvBrightness() > 150; }));
  Pass(3);
  EXPECT_TRUE(Soon([] { return TvBrightness() > 150; }));  // again and again

  KR_InCreaseYinDiao(0);
  EXPECT_EQ(player_.Hears(), "ToneUp");
  KRKtvPause();
  EXPECT_EQ(player_.Hears(), "SongPause");
  // Pausing and going on are the same command to the player, so a second press sends "SongPause"
  // again.
  KRKtvPause();
  EXPECT_EQ(player_.Hears(), "SongPause");

  player_.Reports("SongStop");
  EXPECT_EQ(player_.Hears(), "SongStop");  // it is told once, too
  EXPECT_TRUE(NextIsAsked());
  EXPECT_EQ(gnDamModleFlag, kPartnerIdle);
  EXPECT_FALSE(hKtvVideo);
}

// With an empty file the picture ends as soon as it begins, and the box asks again. Two requests
// prove that it does retry; fewer than five after another 200 ms prove that it waits between
// tries.
TEST_F(PartnerRoomThreads, AnEmptyPictureIsNotAskedForWithoutAPause) {
  first_.files[kPicture] = std::make_shared<Bytes>();
  QueuePartnerSong();
  player_.Hears();
  player_.Reports("SongStart");
  EXPECT_TRUE(Soon([this] { return first_.Requests().size() >= 2; }));
  SleepMs(200);
  EXPECT_LT(first_.Requests().size(), 5u);
}

TEST_F(PartnerRoomThreads, AGuestsNextStopsThePartnersPlayer) {
  QueuePartnerSong();
  Queue(7);
  player_.Hears();
  player_.Reports("SongStart");
  ASSERT_TRUE(Soon([] { return gnDamModleFlag == kPartnerPlays; }));
  // Leaves the test two seconds to hear the command, check the mode and answer before KRKtvNext
  // gives up waiting for the player.
  gnDamStopWaitTime = 2000;
  // KRKtvNext waits for the player's "SongStop", which this test itself must send, so it needs a
  // thread of its own.
  std::thread guest(KRKtvNext);
  EXPECT_EQ(player_.Hears(), "SongStop");
  EXPECT_EQ(gnDamModleFlag, DAM_STATE_STARTSTOP);
  player_.Reports("SongStop");
  guest.join();
  gnDamStopWaitTime = 200;
  EXPECT_TRUE(Plays(7));
  EXPECT_EQ(gnDamModleFlag, kPartnerIdle);
  // The guest's call has already moved on to song 7. A request for the next song on top of it
  // would skip that one.
  EXPECT_FALSE(NextIsAsked(1));
}

// The player only toggles. He may begin before the box has its picture, and just as a guest mutes the room.
TEST_F(PartnerRoomThreads, ThePartnersPlayerIsMuteAsTheRoomIs) {
  ASSERT_FALSE(info.IsVideoOpen);
  // Calls the report handler directly, without the socket, so the test decides on which thread and
  // when it runs. The mode is set first because "SongStart" counts only in DAM_STATE_STARTPLAY.
  const auto begin = [] {
    SetDamModle(DAM_STATE_STARTPLAY);
    DamUdpCmdHandle("SongStart");
  };
  begin();
  KR_AudioMute(0);
  EXPECT_EQ(player_.Hears(), "Mute");
  EXPECT_EQ(GetMuteStatus(), 1);
  KR_AudioMute(1);
  EXPECT_EQ(player_.Hears(), "Mute");
  // The room is already unmuted, so nothing may be sent; a stray "Mute" would be counted in the
  // first round below and turn isMuted the wrong way.
  KR_AudioMute(1);
  EXPECT_EQ(GetMuteStatus(), 0);

  info.IsVideoOpen = 1;
  // The player's own state, worked out from what he heard: each "Mute" flips it. It lives outside
  // the loop because he keeps it from one song to the next.
  bool isMuted = false;
  for (int i = 0; i < 51; ++i) {
    SetDamModle(kPartnerIdle);
    std::atomic<bool> isThere = false;
    std::thread player([&] {
      isThere = true;
      begin();
    });
    // Spins rather than sleeps, so that the mute and the player's start run as close together as
    // possible and their order varies over the rounds.
    while (!isThere) {
    }
    KR_AudioMute(0);
    player.join();
    // Sends a different command behind the mutes, which ends the counting loop without waiting for
    // Hears to time out.
    KR_InCreaseYinDiao(0);
    for (std::string told; (told = player_.Hears()) == "Mute";) isMuted = !isMuted;
    ASSERT_EQ(isMuted, GetMuteStatus() != 0) << i;
  }
  EXPECT_TRUE(isMuted);
  // The room is muted here, and the reset unmutes it, so the player has to be toggled once more.
  ResetMusic();
  EXPECT_EQ(player_.Hears(), "Mute");
  info.IsVideoOpen = 0;
  SetDamModle(kPartnerIdle);
}

// Covers the reports that must be ignored as well as those that count: a start that comes when
// idle or after its timeout changes nothing, and neither does an unknown text, while a stop leads
// to idle from playing, from stopping and even after the stop has timed out.
TEST_F(PartnerRoomThreads, ReportsChangeTheModeOnlyWhereTheyBelong) {
  const struct {
    int before;
    const char* report;
    int after;
  } cases[] = {{kPartnerIdle, "SongStop", kPartnerIdle},
               {kPartnerIdle, "SongStart", kPartnerIdle},
               {kPartnerStartTimeout, "SongStart", kPartnerStartTimeout},
               {DAM_STATE_STARTPLAY, "something", DAM_STATE_STARTPLAY},
               {DAM_STATE_STARTSTOP, "SongStop", kPartnerIdle},
               {kPartnerStopTimeout, "SongStop", kPartnerIdle},
               {kPartnerPlays, "SongStop", kPartnerIdle}};
  for (const auto& one : cases) {
    SetDamModle(one.before);
    DamUdpCmdHandle(one.report);
    EXPECT_EQ(gnDamModleFlag, one.after) << one.before << " " << one.report;
  }
  SetDamModle(kPartnerIdle);
}

// ---- Films

std::shared_ptr<const Bytes> gFilm;
// How far GiveFilm has read. The library's hooks are plain functions without a context, so the
// film, this position and the reports are globals, which FilmRoom sets anew for each test.
size_t gFilmAt;
std::vector<int> gReportedSeconds;
// Atomic because the test thread polls it while the film's side writes it.
std::atomic<int> gReportedState;

// Hands out the film in pieces no larger than the block. The end is a block of its own: if the
// film fills two and a half blocks, the calls give two full ones, a half one, and then length 0
// with the flag set.
int GiveFilm(NetDataBlock* block, int) {
  block->length = int32_t(std::min(sizeof block->data, gFilm->size() - gFilmAt));
  memcpy(block->data, gFilm->data() + gFilmAt, size_t(block->length));
  gFilmAt += size_t(block->length);
  block->flag = block->length == 0;
  return 0;
}
// Reports success but claims one byte more than the block can hold, so only a check of the length
// keeps the reader inside it.
int GiveNonsense(NetDataBlock* block, int) {
  block->length = sizeof block->data + 1;
  return 0;
}
int HearTime(int seconds, int state) {
  if (state == 0) gReportedSeconds.push_back(seconds);
  gReportedState = state;
  return 0;
}

// A room whose film library is replaced by the functions above and whose projector is an HTTP
// peer. Tests either start a film directly with Start or queue one with QueueFilm.
class FilmRoom : public SongRoom {
 protected:
  FilmRoom() {
    Plat_SetSpeed(3);
    gFilm = LongSong();
    gFilmAt = 0;
    gReportedSeconds.clear();
    // Differs from the states the tests wait for, so the report of an earlier film can't satisfy
    // them.
    gReportedState = -1;
    PlaygetfromNet_data_dy = GiveFilm;
    PlayerSetTimeFlag_dy = HearTime;
    gzMovieAppSvrIp = partner_.Url("").substr(strlen("http://"));
    gnMoviePlayerState = 0;
    gnSMMovieFirstPts = 0;
  }
  // Reports and film are ended before the hooks are cleared, because a running film still reads
  // through them.
  ~FilmRoom() override {
    StopMovieReports();
    KRKtvNextToNULL();
    PlaygetfromNet_data_dy = nullptr;
    PlayerSetTimeFlag_dy = nullptr;
    gnStbMControlState = gnMovieRepeatTimeLength = 0;
  }
  // Goes around the queue. The engine's lock covers both steps, so no other holder of it sees the
  // film announced without its video.
  void Start() {
    LockGuard engine(gKtv.mKtvLock);
    SayWhatPlays({PLAYING_PROJECTOR, SONGPLAY_SMMOVIE});
    hKtvVideo.Put(KRHwVideoCreate("film", SONGPLAY_SMMOVIE, 0));
  }

  // He takes every request, and his player always plays.
  HttpPeer partner_{[](const HttpRequest&) { return HttpReplyText(R"({"code":1,"ps":3})"); }};
};

// The film is followed to its natural end: the library's empty block leads to a report of state 2,
// and the box closes the video by itself.
TEST_F(FilmRoom, ThePartnersLibraryBringsAFilm) {
  gFilm = Song(10.0);
  Start();
  EXPECT_TRUE(Soon([] { return TvBrightness() > 150; }));
  EXPECT_GT(gnCurrentMovieLength, 0);
  EXPECT_TRUE(Soon([] { return gReportedState == 2; }));
  EXPECT_TRUE(Soon([] { return !hKtvVideo; }));
  EXPECT_EQ(gnStbMControlState, 4);
}

TEST_F(FilmRoom, WhatTheLibraryCannotBringEndsTheFilm) {
  // The cast gives both entries one pointer type, without which the list's type could not be
  // deduced. A missing library and a nonsensical one must end alike.
  for (auto library : {decltype(PlaygetfromNet_data_dy)(nullptr), GiveNonsense}) {
    PlaygetfromNet_data_dy = library;
    Start();
    EXPECT_TRUE(Soon([] { return !hKtvVideo; }));
  }
}

// The repeat length goes into MvReTm, from which the box takes the paid time when no cloud tells
// it.
void QueueFilm(int playType, const std::string& url, int repeatLength = 0) {
  SongEntry film;
  film.dwSongID = 77;
  film.szSongName.text = "a film";
  film.MvFlg = playType;
  film.MvUrl = url;
  film.MvReTm = repeatLength;
  KRAppendMedia(-1, film);
}

// The new id shows that the film was really started again, and the time limit that the replay did
// not sit out a wait for a recording on the way.
TEST_F(FilmRoom, AReplayOfTheLibrarysFilmWaitsForNoRecording) {
  gSongEvents.startPlayback = [](const char*) {};
  gnIsMp3End = 0;
  Start();
  ASSERT_TRUE(Soon([] { return VideoTime() != 0; }));
  const VideoId first = hKtvVideo.Id();
  const int64_t begin = MonotonicMs();
  KRKtvReplay(0);
  EXPECT_LT(MonotonicMs() - begin, 60'000);
  EXPECT_NE(hKtvVideo.Id(), first);
  KRKtvNextToNULL();
  gSongEvents.startPlayback = nullptr;
}

TEST_F(FilmRoom, AFilmWithAChinesePathIsPlayedAgain) {
  SetIsLinuxServerFlag(1);
  // The server knows the file by its converted name, while the queue below gets the bytes
  // unconverted. The replay has to arrive at the same name as the first play; converting the path
  // twice would ask for a file that isn't there.
  first_.files[gbk::ToUtf8("/电影.mpg").value()] = LongSong();
  QueueFilm(SONGPLAY_URLMOVIE, "vsp://0/电影.mpg");
  EXPECT_TRUE(Soon([] { return VideoTime() != 0; }));
  const VideoId first = hKtvVideo.Id();
  KRKtvReplay(0);
  EXPECT_GT(hKtvVideo.Id(), first);
  SetIsLinuxServerFlag(0);
}

// The left time starts from the film's repeat length: of 1000, more than 900 must remain just
// after the start. It is cut to 1 only after the replay, so the end proves that the second video
// is watched as well.
TEST_F(FilmRoom, AReplayDoesNotOutlastThePaidTime) {
  Plat_SetSpeed(1);
  first_.files["/film.mpg"] = LongSong();
  gnMovieLeftTimeAfterPayment = 0;  // of the film before; no cloud tells this one's
  QueueFilm(SONGPLAY_MOVIE, "vsp://0/film.mpg", 1000);
  ASSERT_TRUE(Soon([] { return VideoTime() != 0; }));
  EXPECT_GT(gnMovieLeftTimeAfterPayment, 900);
  KRKtvReplay(0);
  ASSERT_TRUE(hKtvVideo);
  gnMovieLeftTimeAfterPayment = 1;
  EXPECT_TRUE(WaitFor(20, [] { return !hKtvVideo; })) << "long before its end";
}

// The peer answers control requests with code 0 and others with state 6. Creating the film must
// then fail and leave the engine free, which the song queued afterwards shows.
TEST_F(FilmRoom, AProjectorThatRefusesItsFilmHoldsNoSongBack) {
  HttpPeer busy([](const HttpRequest& request) {
    return HttpReplyText(request.path.starts_with("/app/oper/control") ? R"({"code":0})"
                                                                       : R"({"code":1,"ps":6})");
  });
  gzMovieAppSvrIp = busy.Url("").substr(strlen("http://"));
  EXPECT_FALSE(KRThirdVideoCreate("film", SONGPLAY_SMMOVIE, 0));
  Offer(1, LongSong());
  Queue(1);
  EXPECT_TRUE(Plays(1));
}

using FilmRoomClock = FilmRoom;

// The cloud grants a watch time of 2, which must override the 1000 set by hand, so the video ends
// after about two seconds. A song stands in for the film, since only the clock and its reports
// matter here.
TEST_F(FilmRoomClock, AFilmEndsWithItsPaidTime) {
  // Guards moments and event, which the peers' handlers write on other threads.
  std::mutex lock;
  std::string moments;
  TcpPeer cloud(
      [&](Connection& client) {
        std::string request = client.ReadUntil(" ");
        if (request.starts_with("GetMovieWheatherDemanded_NewVersion")) {
          client.ReadUntil("\r\n\r\n");
          const std::string paid = R"({"code":200,"list":[{"PayState":1,"watchtime":2}]})";
          // The answer is the length of the JSON, then the JSON itself.
          client.Write(Number(int(paid.size())) + paid);
          return;
        }
        request += client.ReadUntil(" type:");
        // The type is one digit. Reading exactly that one ends the recorded request without
        // waiting for more from the client.
        request += client.Read(1);
        client.Write(Number(1));
        std::lock_guard held(lock);
        moments += request + ";";
      },
      11210, "127.0.0.3");
  const QueryServerInfo server = QueryServer("127.0.0.3");
  SetQueryCloudKtvSongServer(&server, 1);
  strcpy(m_szMyIP, "10.10.1.20");
  Offer(1, LongSong());
  Queue(1);
  ASSERT_TRUE(Plays(1));
  gnMovieID = 78;
  strcpy(gszMovieName, "a film");
  gnMovieRepeatTimeLength = 100;
  gnMovieLeftTimeAfterPayment = 1000;
  const int64_t begin = MonotonicMs();
  StartMovieReports(SONGPLAY_MOVIE);
  EXPECT_TRUE(Soon([] { return !hKtvVideo; }));
  EXPECT_NEAR(MonotonicMs() - begin, 2000, 700);
  StopMovieReports();

  std::string event;  // for the statistics
  HttpPeer transfer(
      [&](const HttpRequest& request) {
        std::lock_guard held(lock);
        event += request.body;
        return HttpReplyText("{}");
      },
      8765);
  gTransfersvrip.Set("127.0.0.1");
  KRSaveUpdateThread();
  EXPECT_TRUE(Eventually([&] {
    std::lock_guard held(lock);
    return event.find("\"a film\"") != std::string::npos;
  }));
  StopStatistics();
  // Taken only after StopStatistics, because the transfer peer's handler needs the same lock to
  // answer an upload still under way.
  std::lock_guard held(lock);
  EXPECT_EQ(moments,
            "SaveMoviePlayTime Movieid:78 roomip:10.10.1.20 type:1;"
            "SaveMoviePlayTime Movieid:78 roomip:10.10.1.20 type:2;");
}

// ---- Phones as microphones

class PhoneRoomThreads : public SongRoom {
 protected:
  ~PhoneRoomThreads() override { StopMobileMics(); }

  // A tone as a phone sends it, for as long as the condition lets it.
  template <typename Condition>
  bool Sing(const char* phone, int port, double tone, double seconds, Condition&& isHeard) {
    // Port 0 lets the system choose the sender's port. The phone is known by the address inside
    // the datagram, so one machine can play them all.
    const int fd = BoundSocket(SOCK_DGRAM, 0, "127.0.0.1");
    sockaddr_in box = {};
    box.sin_family = AF_INET;
    box.sin_port = htons(uint16_t(port));
    inet_aton("127.0.0.1", &box.sin_addr);
    bool heard = false;
    // Runs on across datagrams, so the tone has no jump in phase at their borders that would blur
    // it for the ear.
    int sample = 0;
    for (double end = PlatSeconds() + seconds; !heard && PlatSeconds() < end; heard = isHeard()) {
      // Ten bytes of header, then 480 samples of 16 bits. At 48000 samples a second that is 10 ms
      // of sound, the same as the pause after each datagram, so the phone sends at the pace of its
      // tone.
      uint8_t datagram[10 + 960] = {};
      // The phone's address fills the first four header bytes in network order; the other six stay
      // zero.
      inet_aton(phone, reinterpret_cast<in_addr*>(datagram));
      auto* sound = reinterpret_cast<int16_t*>(datagram + 10);
      for (int i = 0; i < 480; ++i) sound[i] = int16_t(9000 * std::sin(2 * M_PI * tone * sample++ / 48000));
      sendto(fd, datagram, sizeof datagram, 0, reinterpret_cast<sockaddr*>(&box), sizeof box);
      SleepMs(10);
    }
    close(fd);
    return heard;
  }
  // Each caller uses a different tone, so hearing it proves that this phone came through and not
  // one of the others.
  bool IsHeard(const char* phone, int port, double tone, double seconds = 30) {
    return Sing(phone, port, tone, seconds, [&] { return ear_.Hears(tone, 0) > 1500; });
  }
};

// Ports are given downwards from 3332, one per phone, and a phone that connects again gets its old
// one. CreateMobileMicThread returns 0 for a new microphone and 1 for one already running.
TEST_F(PhoneRoomThreads, ThreePhonesSingAndTheSilentOneMakesRoomForAFourth) {
  info.MicVolume = 80;
  const char* phones[] = {"10.0.0.1", "10.0.0.2", "10.0.0.3"};
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(MobileMicConnect(phones[i]), 3332 - i);
    EXPECT_EQ(CreateMobileMicThread(3332 - i), 0);
  }
  EXPECT_EQ(MobileMicConnect("10.0.0.2"), 3331);
  EXPECT_EQ(CreateMobileMicThread(3331), 1);
  EXPECT_TRUE(IsHeard("10.0.0.1", 3332, 700));
  EXPECT_TRUE(IsHeard("10.0.0.3", 3330, 900));
  EXPECT_FALSE(IsHeard("10.0.0.9", 3332, 1200, 1));  // another phone's name

  // Everybody is quiet for more than a second, then the first and third sing again. That leaves
  // the second as the only silent one, so the fourth phone inherits its port 3331 and its running
  // thread.
  SleepMs(1100);
  IsHeard("10.0.0.1", 3332, 700);
  IsHeard("10.0.0.3", 3330, 900);
  EXPECT_EQ(MobileMicConnect("10.0.0.4"), 3331);
  EXPECT_EQ(CreateMobileMicThread(3331), 1);
  EXPECT_TRUE(IsHeard("10.0.0.4", 3331, 1100));
  EXPECT_EQ(get_active_mobile_mic_count(), 3);

  EXPECT_EQ(MobileMicClose("10.0.0.4"), 0);
  EXPECT_EQ(MobileMicClose("10.0.0.4"), -1);
  EXPECT_EQ(MobileMicConnect("10.0.0.4"), 3331);  // and it is back at once
  // Closing ended the microphone, so this creates a new one and returns 0, unlike the takeover
  // above.
  EXPECT_EQ(CreateMobileMicThread(3331), 0);
  EXPECT_TRUE(IsHeard("10.0.0.4", 3331, 1100));
  StopMobileMicByIndex(0);
  EXPECT_EQ(KRGetMobileMicOn(0), 1);
  StopMobileMicByIndex(1);
  EXPECT_EQ(KRGetMobileMicOn(1), 0);
}

TEST_F(PhoneRoomThreads, APhoneWithoutAPortHasNoMicrophone) {
  // No name, three parts, a word and five parts: none is an address of four parts, so connecting
  // and closing both refuse it.
  for (const char* name : {"", "10.0.0", "phone", "10.0.0.1.1"}) {
    EXPECT_EQ(MobileMicConnect(name), -1) << name;
    EXPECT_EQ(MobileMicClose(name), -1) << name;
  }
  // Holds the first phone's port so that opening the microphone fails. The failure must not count
  // as an active microphone, and the same phone must succeed once the port is free.
  const int taken = BoundSocket(SOCK_DGRAM, 3332, "0.0.0.0");
  EXPECT_EQ(CreateMobileMicThread(MobileMicConnect("10.0.0.1")), -1);
  EXPECT_EQ(get_active_mobile_mic_count(), 0);
  close(taken);
  EXPECT_EQ(CreateMobileMicThread(MobileMicConnect("10.0.0.1")), 0);
}

// ---- Cheers

TEST_F(SongRoom, ACheerIsHeardOverTheSongAndStopsWithIt) {
  // Room for the 44-byte header, left zero, then 20 seconds of 16-bit mono: 44 + 22050 * 20 * 2 =
  // 882044 bytes. The sound is long enough that stopping it early can be told from its end.
  std::string wav(44, 0);
  for (int i = 0; i < 22050 * 20; ++i) {
    const auto sample = int16_t(12000 * std::sin(2 * M_PI * 700 * i / 22050));
    wav.append(reinterpret_cast<const char*>(&sample), 2);
  }
  InitQueryServer();
  UseQueryServers({"127.0.0.2"});
  std::atomic<bool> isLate = false;
  DatabasePeer venue([&](const std::string& question) {
    // Holds the answer back for up to 150 * 20 ms, three seconds, but lets go as soon as isLate is
    // cleared, so the peer can finish quickly.
    for (int i = 0; i < 150 && isLate; ++i) SleepMs(20);
    return question.starts_with("GetMixAudioVoice") ? Number(int32_t(wav.size())) + wav : Number(0);
  });
  GradeInfo.state = 10;
  PovShowLove();
  EXPECT_EQ(GradeInfo.state, 6);
  // The first cheer still has its turn, so the state stays 6 instead of changing to the laugh's.
  PovShowLaugh();  // one after the other
  EXPECT_EQ(GradeInfo.state, 6);
  BeginSound(Recorder::kEffectSound);
  PovPlayShowWav(kLoveSound);
  EXPECT_TRUE(Soon([&] { return ear_.Hears(700, 0) > 1500; }));
  EXPECT_EQ(KRGetCurrentAudioPlayType(), 5);  // no voice message begins meanwhile
  EXPECT_NE(venue.Heard().find(" VoiceName:love"), std::string::npos);
  const double begin = PlatSeconds();
  StopEffectSound();
  EXPECT_LT(PlatSeconds() - begin, 4);
  EXPECT_EQ(ear_.Loudest(0.01), 0);
  EXPECT_EQ(GradeInfo.state, 10);
  EXPECT_EQ(KRGetCurrentAudioPlayType(), 0);
  EXPECT_EQ(RecorderState(), Recorder::kIdle);

  // Nobody waits for one that has not come yet, nor for the rest of its silence.
  isLate = true;
  PovPlayShowWav(kLoveSound);
  // Waits until the request has arrived, so that the stop below meets a sound that is asked for
  // but not delivered.
  EXPECT_TRUE(Soon([&] { return venue.Heard().find(" VoiceName:love") != std::string::npos; }));
  const double stop = PlatSeconds();
  StopEffectSound();
  EXPECT_LT(PlatSeconds() - stop, 1);
  isLate = false;

  // An MP3 song has begun before the sound could: it keeps the player.
  constexpr int kSoundSong = 4;
  KRSetCurrentAudioPlayType(kSoundSong);
  PovPlayShowWav(kLoveSound);
  StopEffectSound();
  EXPECT_EQ(KRGetCurrentAudioPlayType(), kSoundSong);
  // Heard gives only what came since it was last asked, so the earlier requests don't count: this
  // sound was given up before it was even fetched.
  EXPECT_EQ(venue.Heard().find(" VoiceName:love"), std::string::npos);
  KRSetCurrentAudioPlayType(0);
}

}  // namespace
}  // namespace ktv::tests
