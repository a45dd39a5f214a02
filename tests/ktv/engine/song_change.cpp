// Songs of the queue, played from servers on the loopback: seen on the TV and heard from the speakers.

#include <filesystem>
#include <random>
#include <sstream>
#include <thread>

#include "device/gbk.h"
#include "ktv/cloud/film_service.h"
#include "ktv/engine/engine_parts.h"
#include "ktv/engine/record_play.h"
#include "ktv/now_playing.h"
#include "ktv/queue.h"
#include "ktv/queue/downloads.h"
#include "ktv/song_events.h"
#include "ktv/song_room.h"

namespace ktv::tests {
namespace {

// Linux keeps one entry in this directory for each thread of the process.
int Threads() {
  int count = 0;
  for ([[maybe_unused]] auto& entry : std::filesystem::directory_iterator("/proc/self/task")) ++count;
  return count;
}

TEST_F(SongRoom, SongsFollowOneAnotherAndAreSeenAndHeard) {
  for (int id : {1, 2, 3}) Offer(id, ShortSong());
  Queue(1);
  EXPECT_TRUE(Plays(1));
  Queue(2);
  Queue(3);
  EXPECT_TRUE(Soon([] { return TvBrightness() > 150; }));
  EXPECT_TRUE(Soon([&] { return ear_.Hears(kBand, 0) > 4000; }));  // the accompaniment
  EXPECT_TRUE(Plays(2));
  // It is 1 when a song has followed by itself, and 0 after a guest's "next".
  EXPECT_EQ(gnISAutoNextSong, 1);
  EXPECT_TRUE(Plays(3));
  // After the last song neither a video nor its place or type may be left over.
  EXPECT_TRUE(Soon([] { return !hKtvVideo && !WhatPlays().place && !WhatPlays().type; }));
  EXPECT_TRUE(
      Eventually([&] { return first_.Requests().size() == 4; }));  // and an advertisement, which it lacks
}

TEST_F(SongRoom, AnEmptyListOfAdvertisementsIsDoneWithAtOnce) {
  Offer(1, LongSong());
  gnADVideoPlayStates = 1;  // which would let a guest's "next" skip two songs at a song's end
  Queue(1);
  EXPECT_TRUE(Plays(1));
  EXPECT_EQ(gnADVideoPlayStates, 3);
}

// A song that is still being fetched keeps its place in the venue's database, also when another one overtakes
// it.
TEST_F(SongRoom, TheDatabaseKnowsTheSongsThatWait) {
  InitQueryServer();
  UseQueryServers({"127.0.0.2"});
  DatabasePeer database;
  // Splits what the database was told at the semicolons and keeps the edits of the queue, so that
  // other questions do not disturb the comparison.
  const auto heard = [&database] {
    std::string edits;
    std::istringstream questions(database.Heard());
    for (std::string one; std::getline(questions, one, ';');)
      if (one.find("_Media") != one.npos) edits += one + ';';
    return edits;
  };
  const auto append = [](SongEntry song) { EXPECT_EQ(KRAppendMedia(-1, song), 1); };
  // The letters serve as numbers: 'D' is 68, so the song's number is 100068. It is marked as being
  // fetched before it is queued and therefore cannot begin.
  InsertDownLoadingSongList('D', "100068");
  append(Song('D', SONGPLAY_DOWNLOAD));
  EXPECT_EQ(heard(), "Append_Medias Media_ID:68 Media_NO:100068;");
  Offer('S', LongSong());
  append(Song('S'));
  EXPECT_TRUE(Plays('S'));
  // The new song is second behind the one that is still being fetched. To play it, the program
  // moves it ahead and then takes it out as number 1; the waiting song stays in the list.
  EXPECT_EQ(heard(),
            "Append_Medias Media_ID:83 Media_NO:100083; Move_Media2Ahead List_Sequence:2;"
            " Remove_Media List_Sequence:1;");
  append(Song('T'));
  // Another song is playing, so this one is only appended.
  EXPECT_EQ(heard(), "Append_Medias Media_ID:84 Media_NO:100084;");
  // The peer ends with this test, and later ones must not ask it.
  UseQueryServers({});
}

TEST_F(SongRoom, AMissingVideoOfTheVenueGivesWayToTheNext) {
  first_.files["/D:\\own\\there.mpg"] = LongSong();
  // Three entries: one without a name, one whose file the server lacks and one that is there.
  gpCustomVideoInfo.assign(3, {});  // the first one has no file
  gbk::Copy(gpCustomVideoInfo[1].fileName, "D:\\own\\missing.mpg");
  gbk::Copy(gpCustomVideoInfo[2].fileName, "D:\\own\\there.mpg");
  gnCustomVideoIndex = gnCustomVideoPlayTimes = 0;
  gnCustomVideoIsPlay = 1;
  // A single call has to get past the first two entries to the third.
  KRKtvNext();
  EXPECT_EQ(WhatPlays().type, VIDEO_CUSTOM);
  EXPECT_TRUE(Soon([] { return VideoTime() != 0; }));
  gpCustomVideoInfo.clear();
}

TEST_F(SongRoom, ARecordingDuringAnAdvertisementIsTheNextSongs) {
  // An advertisement is due after every song, and also when a guest skips one.
  gnNextMediaStillPlayAD = gnADIntervalSongs = gnNextSongADIndex = 1;
  gIntervalSongs = 0;
  first_.files["/D:\\AD\\1.mpg"] = LongSong();
  for (int id : {1, 2}) {
    Offer(id, LongSong());
    Queue(id);
  }
  ASSERT_TRUE(Plays(1));
  KRKtvNext();
  ASSERT_TRUE(IntervalAdPlays());
  // Asked for while the advertisement is on, the recording must wait and take its title and number
  // from song 2.
  EXPECT_EQ(KRKTVRecord(0, {}), 1);
  EXPECT_TRUE(Plays(2));
  EXPECT_EQ(CurrentPiece().title.text, "song 2");
  EXPECT_EQ(CurrentPiece().video, "21");  // its number and its group
  EXPECT_FALSE(IntervalAdPlays());
  EndPiece(PieceEnd::kByGuest);
  // Global, like the settings above: left on, it would bring advertisements into later tests.
  gnNextMediaStillPlayAD = 0;
}

// Its video ends by itself when nothing else is played: the next song would count as sung.
TEST_F(SongRoom, NoSongBeginsWhileTheNextPlaybackIsSought) {
  SongMaker maker;
  maker.seconds = 30;
  maker.noise = true;
  maker.bitRate = 8'000'000;  // the decoder asks for more all the time, as with a real song
  Offer(1, std::make_shared<Bytes>(maker.Make()));
  Offer(2, LongSong());
  for (int id : {1, 2}) Queue(id);
  ASSERT_TRUE(Plays(1));
  Piece piece("song 1", 0);
  piece.serial = "101";
  piece.isWork = true;
  static std::atomic<bool> soundIsComing = false;
  // Tells when the recording's sound begins. The hook takes no captures, so the flag is static.
  gSongEvents.startPlayback = [](const char*) { soundIsComing = true; };
  ASSERT_EQ(KRKTVRecordPlay(1, 1, piece, {}), 1);
  ASSERT_TRUE(Soon([] { return soundIsComing.load(); }));
  {
    // While this object lives, the end of a piece must not start the next song; when the block
    // ends, the queue may go on.
    const NextPieceIsSought sought;
    EndPiece(PieceEnd::kByGuest);
    EXPECT_TRUE(Soon([] { return VideoTime() != 0; }));
    SleepMs(500);
    // The piece's video runs on, but its own song must stay silent.
    EXPECT_LT(ear_.Loudest(), 100);  // nor is its own song heard
    // The wait has to run out: for five seconds song 2 must not begin.
    EXPECT_FALSE(WaitFor(5, [] { return Playing() == 2; }));
  }
  gSongEvents.startPlayback = nullptr;
  EXPECT_TRUE(Plays(2));
}

using SongRoomClock = SongRoom;

TEST_F(SongRoomClock, NextPauseVoiceAndJumpActAtOnce) {
  constexpr int kSongs = 8;
  for (int id = 1; id <= kSongs; ++id) {
    Offer(id, LongSong());
    Queue(id);
  }
  ASSERT_TRUE(Plays(1));
  // Gives the first song time to settle, since a "next" right after a change is taken for the song
  // before.
  SleepMs(500);  // sooner it would mean what ended just before
  // The server answers late, by a tenth of a second, and that delay is part of the limit below.
  first_.delay = 100;
  // One quick change is enough: a crowded machine may hold up the others.
  constexpr double kAtOnce = 0.1 + 0.3;
  int song = 1;
  double taken = 1e9;
  // Tries again until one change is quick enough or the songs run out, seven changes at most.
  while (taken >= kAtOnce && song < kSongs) {
    double begin = PlatSeconds();
    KRKtvNext();
    ASSERT_TRUE(Plays(++song));
    taken = PlatSeconds() - begin;
  }
  EXPECT_LT(taken, kAtOnce);
  EXPECT_EQ(gnISAutoNextSong, 0);

  EXPECT_TRUE(Soon([&] { return ear_.Hears(kBand, 0) > 4000; }));
  KRKtvAudioSwitch(0);
  // The switch is done when the voice is heard and the accompaniment has gone, not merely when the
  // voice has been added.
  EXPECT_TRUE(Soon([&] { return ear_.Hears(kVoice, 0) > 4000 && ear_.Hears(kBand, 0) < 500; }));
  KRKtvPause();
  EXPECT_TRUE(Soon([&] { return ear_.Loudest() < 100; }));
  // The status is 2 while the song is paused and 1 while it plays.
  EXPECT_EQ(GetVideoStatus(), 2);
  KRKtvPause();
  EXPECT_TRUE(Soon([&] { return ear_.Hears(kVoice, 0) > 4000; }));

  // Makes sure that the jump, and not the time that has passed, brings the song beyond 25 seconds.
  ASSERT_LT(VideoTime(), 25000u);
  // A jump is given in units of 1024 bytes of the file; this one goes to three quarters of it.
  KRKtvJump(int(LongSong()->size() / 4 * 3 / 1024));
  EXPECT_TRUE(Soon([] { return VideoTime() > 25000; }));
  KRKtvReplay(0);
  // A time of 0 means that no picture has come yet, so it does not count as the beginning.
  EXPECT_TRUE(Soon([] { return VideoTime() != 0 && VideoTime() < 25000; }));
  EXPECT_EQ(Playing(), song);
}

// The guest is quicker than the song's pump: the pause holds, and the next press ends it.
TEST_F(SongRoom, ASongThatIsPausedBeforeItBeginsStandsStill) {
  for (int id : {1, 2}) {
    Offer(id, LongSong());
    Queue(id);
    // The first song begins by being queued, the second by "next"; the pause follows at once in
    // both cases.
    if (id > 1) KRKtvNext();
    KRKtvPause();
    EXPECT_TRUE(Soon([] { return GetVideoStatus() == 2; }));
    EXPECT_EQ(Playing(), id);
    KRKtvPause();
    EXPECT_EQ(GetVideoStatus(), 1);
  }
}

TEST_F(SongRoom, MissingAndDamagedSongsAreSkipped) {
  auto noise = std::make_shared<Bytes>(300000);
  // A pattern that is the same in every run and is no video.
  for (size_t i = 0; i < noise->size(); ++i) (*noise)[i] = uint8_t(i * i >> 7);
  Offer(2, noise);
  Offer(3, std::make_shared<Bytes>());
  Offer(4, LongSong());
  // Song 1 is not on the server at all, 2 is noise and 3 is empty, so the first one that can play
  // is 4.
  for (int id : {1, 2, 3, 4}) Queue(id);
  EXPECT_TRUE(Plays(4));
}

TEST_F(SongRoom, SongsWaitWhileNoVideoServerCanBeReached) {
  static std::atomic<int> captions;
  captions = 0;
  gSongEvents.caption = [](const char*, int, int, int, const char*, int, int) { return ++captions; };
  for (int id : {1, 2, 3}) Offer(id, LongSong());
  auto waiting = [] { return GetSongListTotalCount(0); };

  // Nobody listens at these two addresses.
  UseVideoServers({MediaServer("127.0.0.13", 1), MediaServer("127.0.0.14", 2, 0, 2)});
  for (int id : {1, 2, 3}) Queue(id);
  for (int i = 0; i < 3; ++i) KRKtvNext();  // a film's end, say: no guest's wish
  KRKtvGuestsNext();                        // pressed while the servers were being asked
  // None of the four presses may cost a song while no server can be reached.
  EXPECT_EQ(waiting(), 3);
  EXPECT_FALSE(hKtvVideo);
  EXPECT_TRUE(Eventually([] { return captions > 0; }));

  // By now the asking is over, so the guest's press counts and skips song 1.
  SleepMs(1100);
  KRKtvGuestsNext();
  EXPECT_EQ(waiting(), 2);
  UseVideoServers({MediaServer("127.0.0.11", 1)});
  EXPECT_TRUE(Plays(2));

  UseVideoServers({});
  KRKtvReplay(0);
  // The song that plays is part of this count: songs 2 and 3 are both still there, although the
  // replay found no server.
  EXPECT_EQ(waiting(), 2);
  UseVideoServers({MediaServer("127.0.0.11", 1)});
  EXPECT_TRUE(Plays(2));

  captions = 0;
  gSongEvents.caption = [](const char*, int, int, int, const char*, int, int) {
    // Counts only those captions that come when nothing is being waited for.
    return captions += !WaitsForServers();
  };
  UseVideoServers({});
  KRKtvReplay(0);
  Pass(0.1);
  UseVideoServers({MediaServer("127.0.0.11", 1)});
  KRKtvNext();
  EXPECT_TRUE(Plays(2));
  EXPECT_FALSE(WaitFor(2, [] { return captions > 0; }));  // nobody is told of a wait that is over
  gSongEvents.caption = nullptr;
}

// They announce themselves all the time.
TEST_F(SongRoom, SongsWaitForServersThatTakeConnectionsAndNeverReply) {
  // Takes the request and never replies, but reports both servers as present, which must not make
  // them count as working.
  const auto silent = [](Connection& client) {
    client.ReadUntil("\r\n\r\n");
    UpdataVideoServer("127.0.0.14", 4, 0, 1);
    UpdataVideoServer("127.0.0.15", 5, 0, 1);
  };
  TcpPeer one(silent, 98, "127.0.0.14"), other(silent, 98, "127.0.0.15");
  for (int id : {1, 2}) Offer(id, LongSong());
  UseVideoServers({MediaServer("127.0.0.14", 4), MediaServer("127.0.0.15", 5)});
  for (int id : {1, 2}) Queue(id);
  KRKtvNext();
  EXPECT_EQ(GetSongListTotalCount(0), 2);
  const int before = one.Connections();
  KRKtvGuestsNext();  // pressed while they were being asked
  // The press is swallowed: it starts no further round of questions.
  EXPECT_EQ(one.Connections(), before);
  EXPECT_TRUE(Eventually([&] { return one.Connections() > before; }));  // asked again, and not believed
  EXPECT_TRUE(WaitsForServers());
  UseVideoServers({MediaServer("127.0.0.11", 1)});
  // Song 1 comes first, so none of the presses has skipped it.
  EXPECT_TRUE(Plays(1));
}

TEST_F(SongRoom, AMissingSongDoesNotWaitWhenItsServerHasNoWordForAdvertisements) {
  TcpPeer only(
      [](Connection& client) {
        const std::string request = client.ReadUntil("\r\n\r\n");
        // Answers every request with 404 but one kind, for which it hangs up without a word. The
        // plain 404 must be enough to show that the server works and the song is missing.
        if (request.find("%7C0 ") == std::string::npos) client.Write("VSP/1.0 404 Not Found\r\n\r\n");
      },
      98, "127.0.0.14");
  UseVideoServers({MediaServer("127.0.0.14", 4)});
  Queue(1);
  EXPECT_FALSE(WaitsForServers());
  // The song is dropped at once and the queue is empty.
  EXPECT_EQ(GetSongListTotalCount(0), 0);
}

// Two songs of a single server, which goes while it sends the first.
class SongRoomCutOff : public SongRoom {
 protected:
  SongRoomCutOff() {
    for (VideoServer* server : {&first_, &second_}) {
      // Both servers stop after an eighth of the song, so changing to the other one does not save
      // it.
      server->diesAfter = int64_t(LongSong()->size() / 8);
      server->diesWhole = true;
    }
    UseVideoServers({MediaServer("127.0.0.11", 1)});
    for (int id : {1, 2}) {
      Offer(id, LongSong());
      Queue(id);
    }
  }
  static bool Waits(int songs) {
    return WaitFor(20, [songs] { return WaitsForServers() && GetSongListTotalCount(0) == songs; });
  }
};

TEST_F(SongRoomCutOff, ItBeginsAgainOnce) {
  ASSERT_TRUE(Plays(1));
  // The count is still 2: the song that was cut off keeps its place for another try.
  EXPECT_TRUE(Waits(2));
  UseVideoServers({MediaServer("127.0.0.12", 2)});
  EXPECT_TRUE(Plays(1));
  // After the second cut song 1 is given up and only song 2 waits.
  EXPECT_TRUE(Waits(1));  // it may be the song's own fault
  // This server has the same files and sends them to the end.
  VideoServer third("127.0.0.15");
  third.files = first_.files;
  UseVideoServers({MediaServer("127.0.0.15", 3)});
  EXPECT_TRUE(Plays(2));
}

TEST_F(SongRoomCutOff, ItBeginsAgainWhenAServerIsBackBeforeTheEngineHearsOfIt) {
  ASSERT_TRUE(Plays(1));
  // Keeps the first video, so that its end can be seen and the next one told apart from it.
  const VideoPtr cut = hKtvVideo.Get();
  {
    // With the lock held the engine cannot deal with the song's end before the other server is
    // known and stays whole.
    LockGuard engine(gKtv.mKtvLock);
    ASSERT_TRUE(WaitFor(60, [&] { return cut->Ended(); }));
    second_.diesAfter = -1;
    UseVideoServers({MediaServer("127.0.0.12", 2)});
  }
  // Looks for a video with another id, since Plays(1) would also be true of the one that was cut.
  EXPECT_TRUE(Soon([&] {
    const VideoId now = hKtvVideo.Id();
    return now && now != cut->id;
  }));
  EXPECT_TRUE(Plays(1));
  // Both songs are still counted: beginning again has used up neither.
  EXPECT_EQ(GetSongListTotalCount(0), 2);
  KRKtvNext();
  EXPECT_TRUE(Plays(2));
}

TEST_F(SongRoom, ASongThatIsShorterThanItsServerSaysIsPlayedOnce) {
  // The server promises the length of the long song but sends the short one, which looks like a
  // connection that was cut.
  first_.headers += "Content-Length:" + std::to_string(LongSong()->size()) + "\r\n";
  UseVideoServers({MediaServer("127.0.0.11", 1)});
  Offer(1, ShortSong());
  Offer(2, LongSong());
  for (int id : {1, 2}) Queue(id);
  EXPECT_TRUE(Plays(2));
  EXPECT_EQ(GetSongListTotalCount(0), 1);
  // The first song, its rest once, whether the server answers at all, and the second song.
  EXPECT_EQ(first_.Requests().size(), 4u);
}

TEST_F(SongRoomClock, AnAdvertisementComesAfterEverySecondSong) {
  Plat_SetSpeed(4);
  gnADIntervalSongs = 2;
  // The songs are counted from here on, so the advertisement is due after the second one.
  gIntervalSongs = 0;
  gnNextSongADIndex = 1;
  first_.files["/D:\\AD\\1.mpg"] = ShortSong();
  for (int id : {1, 2, 3}) {
    Offer(id, ShortSong());
    Queue(id);
  }
  EXPECT_TRUE(Plays(2));
  EXPECT_TRUE(Soon([] { return IntervalAdPlays() && NowPlays(VIDEO_INTERVALAD); }));
  // An advertisement has no number in the queue.
  EXPECT_EQ(Playing(), 0);
  const int64_t begin = MonotonicMs();
  EXPECT_TRUE(Plays(3));
  EXPECT_LT(MonotonicMs() - begin, 3000) << "its last picture does not stay";
  EXPECT_FALSE(IntervalAdPlays());
}

TEST_F(SongRoomClock, ADyingServerCostsAtMostAShortGap) {
  first_.diesAfter = int64_t(LongSong()->size() / 4);
  Offer(1, LongSong());
  Queue(1);
  ASSERT_TRUE(Plays(1));
  // Each jump goes back to near the beginning. So many of them must not use up the tries that a
  // dying server needs.
  for (int times = 0; times < 12; ++times) KRKtvJump(1);  // a guest has sought in it
  // Waits for sound after the last jump, so that the gap it makes is not added below.
  ASSERT_TRUE(Soon([&] { return ear_.Loudest(0.02) > 100; }));
  Plat_SetSpeed(4);
  double silence = 0, last = PlatSeconds();
  WaitFor(30, [&] {
    double now = PlatSeconds();
    // Adds the time since the last look whenever the speakers are quiet, which gives the sum of
    // all gaps.
    if (ear_.Loudest(0.02) < 100) silence += now - last;
    last = now;
    return VideoTime() > 25000;
  });
  EXPECT_GT(VideoTime(), 25000u);
  EXPECT_LT(silence, 0.5);
  // One request has brought the whole rest of the song.
  EXPECT_EQ(second_.Requests().size(), 1u);
}

TEST_F(SongRoom, AnAlarmPlaysItsVideoInsteadOfTheQueue) {
  Offer(1, LongSong());
  first_.files["/alarm.mpg"] = LongSong();
  Queue(1);
  ASSERT_TRUE(Plays(1));
  KRKtvSetEmergencyVideo({"vsp://0/alarm.mpg", "", ""});
  gnStbMControlState = 1;  // would refuse every other change
  // From here on a "next" leads to the alarm's video, however often it comes.
  gKtv.mEmergency = 1;
  for (int i = 0; i < 3; ++i) KRKtvNext();
  EXPECT_TRUE(hKtvVideo);
  EXPECT_EQ(hKtvVideo.Get()->mVideoStream->mStreamUrl, "vsp://0/alarm.mpg");
  Queue(2);  // starts nothing over it
  EXPECT_EQ(hKtvVideo.Get()->mVideoStream->mStreamUrl, "vsp://0/alarm.mpg");
  gnStbMControlState = gKtv.mEmergency = 0;
  // The queue has not been touched: both songs are still in it.
  EXPECT_EQ(GetSongListTotalCount(1), 2);
}

using SongRoomThreads = SongRoom;

// A song's end and the guest's "next" at the same moment, in every order.
TEST_F(SongRoomThreads, NextAtASongsEndSkipsOneSong) {
  Plat_SetSpeed(8);
  for (int id = 1; id <= 9; ++id) {
    Offer(id, ShortSong());
    Queue(id);
  }
  for (int id = 1; id <= 8; ++id) {
    ASSERT_TRUE(Plays(id)) << id;
    // Holds on to this song's video, because the global one may already be the next by the time it
    // ends.
    VideoPtr song = hKtvVideo.Get();
    while (!song->Ended()) std::this_thread::yield();
    // Shifts the press by 0 to 3 milliseconds, so that it falls before, into or after the engine's
    // own change.
    SleepMs(id % 4);
    KRKtvNext();
    EXPECT_TRUE(Soon([id] { return Playing() != id && Playing() != 0; }));
    // One further and no more: the end and the press together count as one change.
    EXPECT_EQ(Playing(), id + 1);
  }
}

TEST_F(SongRoomThreads, AHundredCommandsLeaveOneSongPlaying) {
  for (int id = 1; id <= 60; ++id) {
    // Every third song is short, so that songs also end by themselves among the commands.
    Offer(id, id % 3 ? LongSong() : ShortSong());
    Queue(id);
  }
  ASSERT_TRUE(Plays(1));
  // Taken while one song plays, as the measure for the end of the test.
  const int threads = Threads();
  auto guest = [](unsigned seed) {
    // With fixed seeds the commands are the same in every run; only the way the two threads mix
    // differs.
    std::mt19937 random(seed);
    for (int i = 0; i < 50; ++i) {
      switch (random() % 4) {
        case 0:
          KRKtvNext();
          break;
        case 1:
          KRKtvReplay(0);
          break;
        case 2:
          KRKtvJump(int(random() % 5000));
          break;
        case 3:
          KRKtvPause();
          break;
      }
      SleepMs(int(random() % 40));
    }
  };
  std::thread other(guest, 1);
  guest(2);
  other.join();
  // The pause is a toggle, so the last of them may have left the song standing still.
  if (!gKtv.mKtvPlaying) KRKtvPause();
  EXPECT_TRUE(hKtvVideo);
  EXPECT_TRUE(Soon([] { return Playing() != 0 && VideoTime() != 0; }));
  // The threads of songs that were left must end: with one song playing there may be one more than
  // at the start, no matter how many were begun.
  EXPECT_TRUE(Soon([&] { return Threads() <= threads + 1; })) << Threads() << " of " << threads;
}

}  // namespace
}  // namespace ktv::tests
