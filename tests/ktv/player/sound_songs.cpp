// Songs that are only sound, and song packages: heard from the speakers, with a video behind them.

#include <cstring>
#include <thread>

#include "ktv/engine/record_play.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/venue_link.h"
#include "ktv/now_playing.h"
#include "ktv/player/audio_song.h"
#include "ktv/player/mad_decode.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/song_image.h"
#include "ktv/queue.h"
#include "ktv/room_slots.h"
#include "ktv/song_room.h"

namespace ktv::tests {
namespace {

// Makes a song file with one sound track and no picture. The tone is what a test later recognises:
// tone 0 is heard as kVoice and tone 1 as kBand, so two songs need different tones where a test
// must tell them apart by ear.
Bytes Sound(const char* format, AVCodecID codec, double seconds, int tone = 0) {
  SongMaker maker;
  maker.format = format;
  maker.soundCodec = codec;
  maker.video = false;
  maker.tracks = 1;
  maker.firstTone = tone;
  maker.seconds = seconds;
  return maker.Make();
}
Bytes Mp3(double seconds, int tone = 0) { return Sound("mp3", AV_CODEC_ID_MP3, seconds, tone); }

// With the sound right behind 44 bytes.
Bytes Wav(double seconds, int tone) {
  Bytes song = Sound("wav", AV_CODEC_ID_PCM_S16LE, seconds, tone);
  constexpr char kData[] = {'d', 'a', 't', 'a'};
  // Cuts what stands between the format chunk and the data chunk. The RIFF head of 12 bytes and
  // the format chunk of 24 make 36, and the tag and length of the data chunk bring the sound to
  // byte 44. If the tag were missing, the search would return the end and the erase would drop
  // everything from byte 36 on.
  song.erase(song.begin() + 36, std::search(song.begin(), song.end(), std::begin(kData), std::end(kData)));
  return song;
}

std::shared_ptr<const Bytes> Share(Bytes bytes) { return std::make_shared<const Bytes>(std::move(bytes)); }

// Voice and accompaniment take turns.
Bytes Package(double seconds, int32_t lyricLength = 5, const char* mark = "KAVIMORLENTA_MUSIC v1.0") {
  // Builds the head of 168 bytes by hand: the mark at 0 and the lyric's length at 80, followed by
  // the lyric and the tracks. Length and mark are parameters so that a test can make them disagree
  // with the rest; the default 5 fits the word "lyric".
  Bytes package(168);
  strcpy(reinterpret_cast<char*>(package.data()), mark);
  memcpy(&package[48 + 32], &lyricLength, 4);
  for (char letter : std::string("lyric")) package.push_back(uint8_t(letter));
  const Bytes tracks[] = {Mp3(seconds, 0), Mp3(seconds, 1)};
  // Takes whole blocks while both tracks still have one and drops the tail. Tracks of 5000 and
  // 4500 bytes would give four rounds, that is eight blocks of 1024 bytes, with the voice first in
  // each pair.
  for (size_t at = 0; at + 1024 <= std::min(tracks[0].size(), tracks[1].size()); at += 1024) {
    for (const Bytes& track : tracks) package.insert(package.end(), &track[at], &track[at] + 1024);
  }
  return package;
}

// The record starts as zeros, so both texts end with a null inside their fields: the file from
// byte 8, the kind from byte 264.
std::string ShadowVideo(const std::string& type, const std::string& file) {
  std::string record(328, 0);
  record.replace(8, file.size(), file);
  record.replace(264, type.size(), type);
  return record;
}

// A room whose venue has background videos without sound.
class SoundRoom : public SongRoom {
 protected:
  // The peer in database_ is a member and therefore listens before this body runs. The table of
  // videos is requested here, so the query server has to be set first.
  SoundRoom() {
    Plat_SetSpeed(3);
    InitQueryServer();
    UseQueryServers({"127.0.0.2"});
    KRGetCloudMusicShadowTableData();
    SongMaker maker;
    maker.tracks = 0;
    maker.seconds = 2;  // it plays again and again
    auto video = Share(maker.Make());
    for (const char* name : {"/1.ts", "/2.ts", "/own/0.ts"}) first_.files[name] = video;
  }
  ~SoundRoom() override { gzWavMp3FilePath[0] = 0; }

  // Both videos are of the kind "pop", and so is every song whose kind is asked. That makes the
  // two videos candidates for the same songs. Other questions get a count of zero.
  static std::string Answer(const std::string& question) {
    if (question.starts_with("GetCloudMusicShadowTableData"))
      return Number(2) + ShadowVideo("pop", "1.ts") + ShadowVideo("pop", "2.ts");
    if (question.starts_with("GetNewWavMp3MediaTypeInfoByMediaId")) {
      std::string record(116, 0);
      return Number(1) + record.replace(4, 3, "pop");
    }
    return Number(0);
  }
  // Looks for a part of the text in the requests to the first server, so "/1.ts" would also match
  // "/own/1.ts".
  bool Asked(const std::string& file) {
    for (const std::string& request : first_.Requests()) {
      if (request.find(file) != std::string::npos) return true;
    }
    return false;
  }
  bool Hears(double tone) {
    return Soon([&] { return ear_.Hears(tone, 0) > 1500; });
  }

  DatabasePeer database_{Answer};
};

// Songs 1 and 2 are of one kind, so the first gets 1.ts and the second 2.ts. The brightness shows
// that the picture reaches the screen and is not just fetched. The play type must fall back from 4
// to 0 when an ordinary video song follows.
TEST_F(SoundRoom, SoundFilesPlayBeforeTheVideosOfTheirKindInTurn) {
  Offer(1, Share(Mp3(3)), "1.MP3");
  Offer(2, Share(Wav(3, 1)), "2.wav");
  Offer(3, ShortSong());
  for (int id : {1, 2, 3}) Queue(id);
  EXPECT_TRUE(Plays(1));
  EXPECT_TRUE(Hears(kVoice));
  EXPECT_EQ(WhatPlays().type, VIDEO_MP3);
  EXPECT_EQ(KRGetCurrentAudioPlayType(), 4);
  EXPECT_TRUE(Asked("/1.ts"));
  EXPECT_TRUE(Soon([] { return TvBrightness() > 150; }));
  EXPECT_TRUE(Plays(2));
  EXPECT_TRUE(Hears(kBand));
  EXPECT_TRUE(Asked("/2.ts"));
  EXPECT_TRUE(Plays(3));
  EXPECT_EQ(KRGetCurrentAudioPlayType(), 0);
}

TEST_F(SoundRoom, ASongGoesOnWithoutItsVideoAndAVideoEndsNoSong) {
  first_.files.erase("/1.ts");
  first_.files["/2.ts"] = Share(Bytes(100000, 7));  // nothing that could be shown
  Offer(1, Share(Mp3(2)), "1.MP3");
  Offer(2, Share(Bytes(20)), "2.WAV");  // not even a head
  Offer(3, LongSong());
  for (int id : {1, 2, 3}) Queue(id);
  EXPECT_TRUE(Hears(kVoice));
  // Gives a failing video time to do harm: if its end were taken for the end of the song, another
  // song would play by now.
  SleepMs(500);
  EXPECT_EQ(GetPalyingSongMediaID(), 1u);
  EXPECT_EQ(info.IsVideoOpen, 1);  // volume, mute and pause work
  KRKtvPause();
  EXPECT_TRUE(Soon([&] { return ear_.Loudest() < 100; }));
  KRKtvPause();
  EXPECT_TRUE(Hears(kVoice));
  EXPECT_TRUE(Plays(3));
}

TEST_F(SoundRoom, APauseHoldsTheVideosOwnSoundAlone) {
  Offer(1, LongSong());
  Queue(1);
  ASSERT_TRUE(Plays(1));
  // 22050 samples a second of two bytes in one channel are 44100 bytes, so this buffer lasts half
  // a second.
  const Bytes halfSecond(22050);
  for (PcmSound sound : {PcmSound::kVoiceMessage, PcmSound::kCheer, PcmSound::kRecording}) {
    KRSetCurrentAudioPlayType(int(sound));
    KM_MpegDecoderPlayAudioSetParams(22050, 16, 1, 0);
    KM_MpegDecoderPlayAudioStart();
    FeedPcmPlayer(halfSecond, [] { return true; });
    KRKtvPause();
    // The wait is far longer than the half second of sound, so whatever is not held has ended by
    // then. The voice message and the cheer must end in spite of the pause, while the recording
    // must still be waiting.
    EXPECT_EQ(WaitFor(3, [] { return KM_MpegDecoderPlayAudioWaitingForPlayEnd() != 0; }),
              sound != PcmSound::kRecording)
        << int(sound);
    KRKtvPause();
  }
  // The last round released the recording from its pause, so now it has to reach its end too.
  EXPECT_TRUE(Soon([] { return KM_MpegDecoderPlayAudioWaitingForPlayEnd() != 0; }));
  KRSetCurrentAudioPlayType(0);
}

// An alarm and a guest's work end the silence, also that of the sounds beside the video.
TEST_F(SoundRoom, NoSongIsSilentBehindAnAlarmOrAWork) {
  Offer(1, LongSong());
  Offer(2, Share(Mp3(20)), "2.MP3");
  constexpr auto raiseAlarm = [] {
    std::string reply;
    KRKtvHandleServerRequest("EMERGENCY * KTV/1.0\r\n\r\n", reply);
    KRKtvHandleServerRequest("CLEAREMERGENCY * KTV/1.0\r\n\r\n", reply);
  };
  constexpr auto playWork = [] {
    Piece work("work", 0);
    work.isWork = true;
    EXPECT_EQ(KRKTVRecordPlay(1, 1, work, {}), 1);
  };
  // The slot is global. An empty action stands in it during the test, and it is cleared at the
  // end.
  gRoomSlots.alarmIsRaised = [] {};
  // The plus signs turn the two lambdas, which capture nothing, into plain function pointers, so
  // that one loop can run both.
  for (void (*unmute)() : {+raiseAlarm, +playWork}) {
    const auto playNext = [this](int id) {
      Queue(id);
      // A song queued in an idle room can start by itself, and Next would then skip the very song
      // that was queued. It is pressed only while something else plays.
      if (GetPalyingSongMediaID() != uint32_t(id)) KRKtvNext();
      return Plays(id);
    };
    ASSERT_TRUE(playNext(1));
    KR_AudioMute(0);
    unmute();
    EXPECT_TRUE(Soon([] { return !GetMuteStatus(); }));
    EXPECT_TRUE(playNext(2));
    EXPECT_TRUE(Hears(kVoice));
  }
  gRoomSlots.alarmIsRaised = nullptr;
}

TEST_F(SoundRoom, APauseInTheFirstMomentHolds) {
  Offer(1, Share(Mp3(60)), "1.MP3");
  Offer(2, Share(Package(60)), "2QY.img");
  for (int id : {1, 2}) {
    Queue(id);
    if (id > 1) KRKtvNext();
    // There is no wait before this pause, so it can arrive while the song is still being opened.
    KRKtvPause();
    EXPECT_TRUE(Soon([] { return GetVideoStatus() == 2; }));
    EXPECT_TRUE(Soon([&] { return ear_.Loudest() < 100; }));
    // Silence alone could mean that the sound has not begun yet. It is measured again after a
    // while, and the sound after the second press proves that there was something to hold back.
    SleepMs(300);
    EXPECT_LT(ear_.Loudest(), 100);
    KRKtvPause();
    EXPECT_TRUE(Soon([&] { return ear_.Loudest() > 1000; }));
  }
}

TEST_F(SoundRoom, TheVenuesOwnSoundFilesHaveAFolderOfVideos) {
  strcpy(gzWavMp3FilePath, "own");
  // Index 4 names a file that the server does not have. The player asks for /own/4.ts, falls back
  // to /own/0.ts and leaves the index at 1 for the next song.
  SetWavMp3BgVideoIndex(4);
  Offer(1, Share(Mp3(20)), "9001.MP3");
  Queue(1);
  EXPECT_TRUE(Hears(kVoice));
  EXPECT_TRUE(Soon([] { return TvBrightness() > 150; }));
  EXPECT_TRUE(Asked("/own/4.ts"));
  EXPECT_TRUE(Asked("/own/0.ts"));
  EXPECT_EQ(GetWavMp3BgVideoIndex(), 1);
  KRKtvNextToNULL();
  EXPECT_TRUE(Soon([&] { return ear_.Loudest() == 0; }));
}

TEST_F(SoundRoom, APackageHasLyricsAndTwoTracks) {
  Offer(1, Share(Package(12)), "1QY.img");
  Offer(2, LongSong());
  Queue(1);
  Queue(2);
  char* lyric = nullptr;
  ASSERT_EQ(SongImageAudioGetLyric(&lyric), 5);
  EXPECT_EQ(memcmp(lyric, "lyric", 5), 0);
  // The lyric comes in a heap buffer that belongs to the caller. At the end of the test the result
  // is 0, and nothing is freed.
  free(lyric);
  // A package starts on its second track, the accompaniment. The quiet voice in the next check
  // shows that the blocks of the two tracks were taken apart and not mixed.
  EXPECT_TRUE(Hears(kBand));
  EXPECT_LT(ear_.Hears(kVoice, 0), 500);
  EXPECT_TRUE(Soon([] { return TvBrightness() > 150; }));

  KRKtvAudioSwitch(0);
  EXPECT_TRUE(Hears(kVoice));
  EXPECT_TRUE(Soon([&] { return ear_.Hears(kBand, 0) < 500; }));
  KR_AudioMute(0);
  EXPECT_TRUE(Soon([&] { return ear_.Loudest() == 0; }));
  KR_AudioMute(0);
  EXPECT_TRUE(Hears(kVoice));

  KRKtvPause();
  EXPECT_TRUE(Soon([&] { return ear_.Loudest() == 0; }));
  const int before = SongImageAudioGetPts();
  SleepMs(200);
  EXPECT_EQ(SongImageAudioGetPts(), before);
  KRKtvPause();
  EXPECT_TRUE(Soon([&] { return SongImageAudioGetPts() > before + 200; }));

  EXPECT_TRUE(Plays(2));
  EXPECT_TRUE(Hears(kVoice));  // the room keeps its choice, and the decoder is heard again
  EXPECT_EQ(SongImageAudioGetLyric(&lyric), 0);
}

TEST_F(SoundRoom, APackageTakesTheRoomsControlsOver) {
  Offer(1, LongSong());
  Offer(2, Share(Package(20)), "2QY.img");
  Queue(1);
  ASSERT_TRUE(Plays(1));
  KR_AudioMute(0);
  Queue(2);
  KRKtvNext();
  // Waits until the package's position moves. Only then does silence mean that the mute from the
  // video song was taken over, and not that the package has yet to start.
  EXPECT_TRUE(Soon([] { return SongImageAudioGetPts() > 200; }));
  EXPECT_EQ(ear_.Loudest(), 0);
  KR_AudioMute(0);
  EXPECT_TRUE(Hears(kBand));

  // A new party finds nothing muted, and its keys work.
  KR_AudioMute(0);
  EXPECT_TRUE(Soon([&] { return ear_.Loudest() == 0; }));
  ResetMusic();
  EXPECT_TRUE(Hears(kBand));
  KRKtvAudioSwitch(0);
  EXPECT_TRUE(Hears(kVoice));
}

// Four kinds of damage: a file of 100 bytes that ends inside the head of 168, a negative lyric
// length, a length far beyond the file, and a mark with one blank too many. INT32_MAX plus the
// size of the head would also overflow 32 bits.
TEST_F(SoundRoom, DamagedPackagesAreSkipped) {
  Bytes cut = Package(1);
  cut.resize(100);
  Offer(1, Share(cut), "1QY.img");
  Offer(2, Share(Package(1, -1)), "2QY.img");
  Offer(3, Share(Package(1, INT32_MAX)), "3QY.img");
  Offer(4, Share(Package(1, 5, "KAVIMORLENTA_MUSIC v1.0 ")), "4QY.img");
  Offer(5, LongSong());
  for (int id : {1, 2, 3, 4, 5}) Queue(id);
  EXPECT_TRUE(Plays(5));
  EXPECT_TRUE(Hears(kBand));
}

using SoundRoomClock = SoundRoom;

TEST_F(SoundRoomClock, APackageGoesOnFromAnotherServer) {
  Offer(1, Share(Package(40)), "1QY.img");
  first_.diesAfter = 150000;  // three seconds
  Queue(1);
  ASSERT_TRUE(Hears(kBand));
  double silence = 0, last = PlatSeconds();
  WaitFor(5, [&] {
    const double now = PlatSeconds();
    // Adds the time since the last look whenever the tone is missing, so several short gaps count
    // together. A position beyond 5000 cannot come from the three seconds that the first server
    // delivered.
    if (ear_.Hears(kBand, 0, 0.02) < 1500) silence += now - last;
    last = now;
    return SongImageAudioGetPts() > 5000;
  });
  EXPECT_GT(SongImageAudioGetPts(), 5000);
  EXPECT_LT(silence, 0.3);
}

// Whatever plays, the next song is heard as loud as any, and alone.
TEST_F(SoundRoom, EachKindFollowsEachOther) {
  const struct {
    const char* name;
    std::shared_ptr<const Bytes> file;
  } kinds[] = {{"video.mpg", LongSong()},
               {"sound.MP3", Share(Mp3(30, 1))},
               {"sound.WAV", Share(Wav(30, 1))},
               {"QY.bin", Share(Package(30))}};
  int id = 0;
  for (const auto& before : kinds) {
    for (const auto& after : kinds) {
      SCOPED_TRACE(std::string(before.name) + ", " + after.name);
      Offer(++id, before.file, before.name);
      Queue(id);
      Offer(++id, after.file, after.name);
      Queue(id);
      // In the first round the room is idle and the song may start alone. Later the last song of
      // the round before still plays and has to be skipped.
      if (GetPalyingSongMediaID() != uint32_t(id - 1)) KRKtvNext();
      EXPECT_TRUE(Hears(kBand));
      KRKtvNext();
      EXPECT_EQ(GetPalyingSongMediaID(), uint32_t(id));
      Pass(0.2);  // what the mixer still had
      EXPECT_TRUE(Hears(kBand));
      // The lower limit catches a volume that was left down, the upper one two songs that sound at
      // once.
      EXPECT_TRUE(Soon([&] { return ear_.Loudest() > 4000 && ear_.Loudest() < 18000; })) << ear_.Loudest();
    }
  }
}

using SoundRoomThreads = SoundRoom;

TEST_F(SoundRoomThreads, GuestsMayTouchEverythingWhileSoundSongsPlay) {
  Offer(1, Share(Package(20)), "1QY.bin");
  Offer(2, Share(Mp3(20)), "2.MP3");
  Offer(3, Share(Package(20)), "3QY.bin");
  Offer(4, LongSong());
  for (int id : {1, 2, 3, 4}) Queue(id);
  std::atomic<bool> done{false};
  std::thread display([&] {
    while (!done) {
      char* lyric = nullptr;
      // The main thread may change the song between the two calls, so the result decides whether
      // there is a lyric to free.
      if (IsPlaySongImage() && SongImageAudioGetLyric(&lyric) > 0) free(lyric);
      SongImageAudioGetPts();
      SleepMs(1);
    }
  });
  for (int song = 0; song < 3; ++song) {
    // Pause and mute are toggles that come twice in each round and so leave the room as it was.
    // The twelve track switches of a song are an even number as well.
    for (int i = 0; i < 12; ++i) {
      KRKtvPause();
      KRKtvAudioSwitch(0);
      KRKtvPause();
      KR_AudioMute(0);
      KR_VideoDecreaseVolume(0);
      KR_AudioMute(0);
      SleepMs(20);
    }
    KRKtvNext();
  }
  // Has to come before the join, or the loop of the other thread would not end.
  done = true;
  display.join();
  EXPECT_TRUE(Plays(4));
}

TEST(MadDecode, PiecesOfAnySizeGiveTheSameSound) {
  const Bytes song = Mp3(1);
  auto decode = [&song](size_t piece) {
    auto decoder = creatMadDecode();
    Bytes sound;
    for (size_t at = 0; at < song.size(); at += piece) {
      const auto part = decodeMadDecode(*decoder, {&song[at], std::min(piece, song.size() - at)});
      sound.insert(sound.end(), part.begin(), part.end());
    }
    EXPECT_EQ(FormatOf(*decoder).rate, 48000);
    EXPECT_EQ(FormatOf(*decoder).channels, 2);
    return sound;
  };
  const Bytes whole = decode(song.size());
  // One second at 48000 samples, two channels and two bytes would be 192000 bytes. The limit
  // leaves room for a little less at the start or end.
  EXPECT_GT(whole.size(), 170000u);
  // Pieces of 1 and 7 bytes cut through heads and frames, so the decoder must keep an unfinished
  // rest between calls to give the same bytes.
  for (size_t piece : {1, 7, 1024}) EXPECT_EQ(decode(piece), whole) << piece;

  constexpr int32_t kOne = 1 << 28;
  EXPECT_EQ(madscale(0), 0);
  EXPECT_EQ(madscale(kOne), 32767);
  EXPECT_EQ(madscale(INT32_MAX), 32767);
  EXPECT_EQ(madscale(-kOne), -32768);
  // With 28 bits of fraction and 32768 steps for 1.0, one step is 2^13. Half a step, 2^12, rounds
  // up to 1 and one less rounds to 0. The value 1.0 itself would be 32768 and is clipped to 32767.
  EXPECT_EQ(madscale(1 << 12), 1);
  EXPECT_EQ(madscale((1 << 12) - 1), 0);
}

}  // namespace
}  // namespace ktv::tests
