// Scores of the singing, the rules of the singing game, and recordings against a record server on the
// loopback.
#include "osd/singing/scoring.h"

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "device/clock.h"
#include "device/krstring.h"
#include "device/lock.h"
#include "ktv/engine/recorder.h"
#include "ktv/engine/score_switch.h"
#include "ktv/message_codes.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/playback.h"
#include "ktv/queue/song_list.h"
#include "ktv/room_slots.h"
#include "ktv/score_state.h"
#include "osd/plane.h"
#include "osd/singing/game_rules.h"
#include "osd/singing/game_tools.h"
#include "osd/singing/record_server.h"
#include "osd/singing/recorder.h"
#include "osd/singing/score_engine.h"
#include "osd/singing/score_pictures.h"
#include "osd/singing/score_show.h"
#include "platform/room.h"
#include "support/peer.h"
#include "widget/messages.h"

namespace ktv {
namespace {

// ---- The engine

double Sing(const ScoreReference& reference, double loudness, int seconds = 10) {
  // Feeds one constant loudness every 100 ms, both ends included: ten seconds make 101 calls, so a
  // sentence that ends at the last moment is still closed.
  Scorer scorer(reference);
  for (int time = 0; time <= seconds * 1000; time += 100) scorer.Hear(time, loudness);
  return scorer.Current();
}

TEST(Scores, ComeFromTheLoudnessOfTheSongsOwnSinger) {
  // One curve value stands for 100 ms, so 100 values cover ten seconds. The sentences leave a gap
  // from 3 s to 4 s and end at 8 s, before the singing does.
  const ScoreReference reference = {100, std::vector<uint8_t>(100, 80), {{0, 3000}, {4000, 8000}}};
  EXPECT_DOUBLE_EQ(Sing(reference, 80), 100);
  // The loss is not the plain difference: singing at 60 against the singer's 80 is 20 too low and
  // costs 30 points.
  EXPECT_DOUBLE_EQ(Sing(reference, 60), 70);
  EXPECT_DOUBLE_EQ(Sing(reference, 5), 0);
  EXPECT_DOUBLE_EQ(Sing(reference, 0), 0);
  EXPECT_DOUBLE_EQ(Loudness(0), 0);
  // The scale follows decibels: full amplitude is 100, 30 dB below it is 50, and silence is 0
  // instead of minus infinity.
  EXPECT_NEAR(Loudness(std::pow(10, -30 / 20.0)), 50, 1e-9);
  EXPECT_DOUBLE_EQ(Loudness(1), 100);
}

TEST(Scores, CountSentencesAsTheyEnd) {
  // Nobody sings from 2 s to 4 s: whoever shouts there loses nothing.
  ScoreReference reference = {100, std::vector<uint8_t>(100, 80), {{0, 2000}, {2000, 4000}, {4000, 6000}}};
  // Values 20 to 39 of 100 ms each are the time from 2 s to 4 s. At 5 the singer counts as silent
  // there.
  std::fill(reference.curve.begin() + 20, reference.curve.begin() + 40, 5);
  Scorer scorer(reference);
  std::vector<int> ends;
  for (int time = 0; time < 9000; time += 100) {
    if (scorer.Hear(time, time < 3000 ? 80 : 60)) ends.push_back(time);
  }
  // Hear returns true in the call that closes a sentence. The silent one closes without a report
  // at 4000 and stays out of the mean: (100 + 70) / 2 = 85.
  EXPECT_EQ(ends, (std::vector<int>{2000, 6000}));
  EXPECT_DOUBLE_EQ(scorer.Current(), 85);
  reference.sentences.clear();
  Scorer pieces(reference);
  for (int time = 0; time <= 10000; time += 100) pieces.Hear(time, 80);
  EXPECT_EQ(pieces.Sentences(), 2) << "of five seconds each";
}

TEST(Scores, WithoutACurveAskForAVoice) {
  for (const double loudness : {0, 70}) {
    // An empty reference has neither curve nor sentences, so time is cut into pieces of five
    // seconds and a voice at 70 earns the full score, while silence earns none.
    Scorer scorer({});
    for (int time = 0; time <= 10000; time += 100) scorer.Hear(time, loudness);
    EXPECT_EQ(scorer.Sentences(), 2);
    EXPECT_DOUBLE_EQ(scorer.Current(), loudness ? 100 : 0);
  }
}

TEST(Scores, AreReadFromWhatTheVenueSends) {
  // The text after the object, with bytes that are not UTF-8 and another open brace, must not
  // spoil the reading.
  auto read = ReadScoreReference(
      "{\"step\": 50, \"curve\": [0, 70, 300, -4], \"sentences\": [[0, 100], [50, 9], [100, 200]]}"
      "\r\n[00:01.00]\xD2\xB9{");
  ASSERT_TRUE(read);
  EXPECT_EQ(read->step, 50);
  // Values are clamped to 0 to 100: 300 becomes 100 and -4 becomes 0.
  EXPECT_EQ(read->curve, (std::vector<uint8_t>{0, 70, 100, 0}));
  // The pair 50 to 9 ends before it begins and is dropped; 100 to 200 stays, although it begins
  // where the first one ends.
  EXPECT_EQ(read->sentences.size(), 2u);
  // A missing, empty or wrongly typed curve gives no reference at all, not an empty one.
  for (const char* text : {"", "}", "{", "[]", "{\"curve\": []}", "{\"curve\": 5}", "\xFF"})
    EXPECT_FALSE(ReadScoreReference(text)) << text;
}

TEST(Scores, OfTheNextSongComeAfterTheLastResult) {
  Plane plane;
  ShowScoreResult(71);
  ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_SCORERESULT); }));
  ShowRunningScore(92, 92);
  EXPECT_FALSE(IsShown(OSDNODE_SCORE)) << "both have the same place";
  gnIsVideoStart = 1;
  ASSERT_TRUE(plane.Until([] { return gResultStatue == 1; }));
  gResultStatue = 2;  // the guests want to go on
  // The score is asked for anew in each pass, because a call made while the result still holds the
  // place shows nothing.
  EXPECT_TRUE(plane.Until([] {
    ShowRunningScore(92, 92);
    return IsShown(OSDNODE_SCORE);
  }));
  EXPECT_FALSE(IsShown(OSDNODE_SCORERESULT));
  HideRunningScore();
  gnIsVideoStart = 0;
}

// ---- The game

TEST(SingingGame, CountsOilAndTools) {
  gnGameCurScore = 30;
  // Four sentences are to come, and the four calls of EndSentence below use them up. The oil rises
  // to 60, the failed sentence under the skull takes 20 instead of 10, and the shield saves the
  // third from any loss.
  BeginGame(4);
  EXPECT_TRUE(EndSentence(30));
  EXPECT_EQ(KRGetGameOil(), 60);
  EXPECT_EQ(KRSetGameToolKuLou(), 0);
  // The tools answer 0 when taken, 2 when the same one is already active and, further down, 1 when
  // no sentence is left to use it on.
  EXPECT_EQ(KRSetGameToolKuLou(), 2);
  EXPECT_EQ(KRGetCurGameTool(), kSkull);
  EXPECT_FALSE(EndSentence(29)) << "twice as dear";
  EXPECT_EQ(KRGetGameOil(), 40);
  EXPECT_EQ(KRSetGameToolBaoHuZhao(), 0);
  EndSentence(0);
  EXPECT_EQ(KRGetGameOil(), 40) << "the shield";
  EXPECT_EQ(KRSetGameToolZhangYu(), 0);
  EXPECT_EQ(KRGetCurGameTool(), kShield | kOctopusOrWiper);
  KRSetGameToolYuShua();
  EXPECT_LE(gGame.octopusEnds, MonotonicMs() + 1000) << "wiped away";
  EndSentence(100);
  EXPECT_EQ(KRSetGameToolKuLou(), 1) << "no sentence is left";
  // More is taken than is there: the oil stops at 0 and does not go negative.
  KRGameOilDecrease(500);
  EXPECT_EQ(KRGetGameOil(), 0);
  // Static, so that the lambda below can write to it without a capture.
  static int won;
  won = 0;
  gnGameCurLevel = 3;
  gRoomSlots.levelWon = [](int level) { won = level; };
  // With no oil left the result reports no level. After a new BeginGame the same call reports
  // gnGameCurLevel, which is 3.
  KRGameShowResult();
  EXPECT_EQ(won, 0);
  BeginGame(1);
  KRGameShowResult();
  EXPECT_EQ(won, 3);
  gRoomSlots.levelWon = nullptr;
}

TEST(SingingGame, IsOverTheVideoWhileItsSongPlays) {
  Plane plane;
  const std::string path = "/dev/shm/game.bmp";
  std::ofstream(path, std::ios::binary) << Bitmap(64, 36, "\x20\x30\x40");
  // Every slot gets its own image, though all come from one file, because each is released
  // separately at the end.
  for (KRImage*& picture : gpGameImage) {
    picture = KRImageCreate();
    ASSERT_TRUE(KRImageLoadSync(picture, path.c_str()));
  }
  // Puts the state as it is when a game song starts. gScoreThrdStat comes last, so that the
  // scoring finds the rest ready when it sees the 1; it answers with 2 when it has taken the song
  // up and 0 when it is over.
  auto begin = [] {
    SayWhatOpens(SONGPLAY_GAME);
    gIsScoreStop = 0;
    ScoreInfo.state = 4;
    gScoreThrdStat = 1;
  };
  StartScoring();
  begin();
  ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_GAME); }));
  EXPECT_EQ(nScoreDrawBgExit, 0);
  gScoreThrdStat = 0;  // as at the song's end
  gIsScoreStop = 1;
  ScoreInfo.state = 5;
  const int64_t end = MonotonicMs();
  // No pass of the display lies between this wait and the checks, so the game must already have
  // hidden its node and given up its context when the wait returns.
  WaitForScoreThreadExit();
  EXPECT_LT(MonotonicMs() - end, 1000);
  EXPECT_FALSE(IsShown(OSDNODE_GAME));
  EXPECT_FALSE(gGamePicDcInfo_st[0].hDC);
  EXPECT_EQ(KRGetGameOil(), 0) << "a song that was cut short wins no level";

  {
    // Holding the lock keeps the game from getting its windows after it has reached state 2.
    // Within that gap one picture is taken away, so the game meets the loss halfway through its
    // start.
    LockGuard windows(gDCMutex);  // as while a guest leaves the game
    begin();
    EXPECT_TRUE(plane.Until([] { return gScoreThrdStat == 2; }));
    PicturePtr(std::exchange(gpGameImage[51], nullptr));
  }
  EXPECT_TRUE(plane.Until([] { return gScoreThrdStat == 0; })) << "a picture is missing: there is no game";
  for (KRImage*& picture : gpGameImage) PicturePtr(std::exchange(picture, nullptr));
  SayWhatOpens(VIDEO_NONE);
}

// ---- Recordings

constexpr int kRecordPort = 34003;

class Recordings : public tests::Room {
 protected:
  Recordings() {
    // Static, because the fixture is built anew for each test while the message queue is set up
    // once for the process.
    static int ready = KM_InitMsgQueue(&km_mg_msgs, 160);
    EXPECT_TRUE(ready);
    strcpy(gszRecordSvrIP, "127.0.0.1");
    Piece song("song", 0);
    song.serial = "3000001";
    BeginRecording(song);
    gnShortestRecordTime = 1;
    gRecordPlayVol = 100;
    info.VideoStatus = 1;
    saved_ = 0;
    // Stands in for the room's list: saved_ counts the recordings handed over. It is static
    // because the lambda has no fixture to capture.
    gRoomSlots.publisherOfRecording = [] {
      return RecordingPublisher{.toList = [](const auto&) { return ++saved_ > 0; },
                                .toCloud = [] { return true; }};
    };
  }
  ~Recordings() override {
    WaitForRecordOrPlayThreadExit();
    Plat_SetCaptureFile(nullptr);
    gRoomSlots.publisherOfRecording = nullptr;
    EndPiece(PieceEnd::kByGuest);
  }

  // What the guest reads on the panel.
  static std::string Told() {
    // Messages of other kinds are thrown away on the way to the first box. Its text arrives as a
    // heap pointer in wParam; the block takes it over and frees it after the string has been
    // copied.
    KMMsg message;
    while (KM_PeekMessage(&message, nullptr))
      if (message.code == WM_DRAW_MESSAGEBOX)
        return HeapBlock<char>(reinterpret_cast<char*>(message.wParam)).get();
    return "";
  }

  // Five seconds of a tone as the microphone.
  void SingInto(double tone) {
    const std::string path = "/dev/shm/voice.wav";
    std::vector<int16_t> samples(5 * 48000);
    for (size_t n = 0; n < samples.size(); ++n)
      samples[n] = int16_t(12000 * std::sin(2 * M_PI * tone * double(n) / 48000));
    const std::string sound(reinterpret_cast<char*>(samples.data()), samples.size() * 2);
    // The temporary stream closes at the end of this statement, so the file is complete before it
    // becomes the microphone.
    std::ofstream(path, std::ios::binary) << Wav(sound, 1);
    ASSERT_EQ(Plat_SetCaptureFile(path.c_str()), 0);
  }

  static std::string Wav(const std::string& sound, uint16_t channels) {
    // Writes a value as it lies in memory, so the argument's type decides the width: 16u gives
    // four bytes, uint16_t gives two. The field widths of the header depend on these types.
    auto number = [](auto value) { return std::string(reinterpret_cast<char*>(&value), sizeof value); };
    // The RIFF size leaves out the first eight bytes of a 44-byte header, hence 36 plus the sound.
    // Two channels give 48000 * 2 * 2 = 192000 bytes a second.
    return "RIFF" + number(uint32_t(36 + sound.size())) + "WAVEfmt " + number(16u) + number(uint16_t{1}) +
           number(channels) + number(48000u) + number(48000u * channels * 2) +
           number(uint16_t(channels * 2)) + number(uint16_t{16}) + "data" + number(uint32_t(sound.size())) +
           sound;
  }

  // What a server gets before it is to confirm it.
  std::string ReceiveSound(tests::Connection& client) {
    std::string sound;
    // Sound comes in pieces, each behind its length in four bytes, and a length of 0 ends it. The
    // 1 only lets the loop begin; a client that hangs up ends it too, and what came so far is
    // returned.
    for (uint32_t size = 1; size;) {
      if (client.Read(4).copy(reinterpret_cast<char*>(&size), 4) < 4) break;
      sound += client.Read(size);
      received_ = sound.size();
    }
    return sound;
  }

  static inline std::atomic<int> saved_{0};
  std::atomic<size_t> received_{0};
};

TEST_F(Recordings, PlayBackWhatWasSung) {
  constexpr int kLong = 3000;
  std::string name, sound;  // of one connection after the other
  tests::TcpPeer server(
      [&](tests::Connection& client) {
        const std::string order = client.ReadUntil("\r\n\r\n");
        if (order.starts_with("RECORD NAME:")) {
          // The name lies between the 12 characters of "RECORD NAME:" and " STB_IP:". It is kept,
          // because the later PLAY order must ask for the same name.
          name = order.substr(12, order.find(" STB_IP:") - 12);
          sound = ReceiveSound(client);
          // The confirmation, four zero bytes, is held back for three seconds, so that a wait for
          // it at the end of the song would break the limit of one second below.
          SleepMs(kLong);
          client.Write(std::string(4, '\0'));
        } else if (order.starts_with("PLAY NAME:" + name)) {
          const std::string file = Wav(sound, 2);
          const uint32_t size = uint32_t(file.size());
          client.Write(std::string(reinterpret_cast<const char*>(&size), 4) + file);
          client.WaitForEnd();
        }
      },
      kRecordPort);
  SingInto(440);
  SPKTV_RecorderStart(1);
  // Two seconds of sound: 48000 samples a second, two channels of two bytes each, make 384000
  // bytes.
  EXPECT_TRUE(tests::Soon([&] { return received_ > 2 * 48000 * 4; }));
  const int64_t end = MonotonicMs();
  EndPiece(PieceEnd::kByGuest);
  WaitForRecordOrPlayThreadExit();
  EXPECT_LT(MonotonicMs() - end, 1000) << "the next song need not wait until it is stored";
  EXPECT_TRUE(tests::Soon([] { return saved_ == 1; }));
  EXPECT_EQ(name.substr(4), "3000001_song.wav");
  EXPECT_EQ(name, CurrentPiece().file);

  BeginPlayback(CurrentPiece(), {});
  SPKTV_AudioMixStart("");
  // The server sends back the very bytes it received, so hearing 440 Hz proves the whole way from
  // microphone to server to loudspeaker.
  EXPECT_TRUE(tests::Soon([&] { return ear_.Hears(440, 0) > 4000; }));
  const int64_t begin = MonotonicMs();
  EndPiece(PieceEnd::kByGuest);
  WaitForRecordOrPlayThreadExit();
  EXPECT_LT(MonotonicMs() - begin, 1000);
  EXPECT_TRUE(tests::Soon([&] { return ear_.Loudest() < 50; }));
}

TEST_F(Recordings, AreInNoListOfTheNextParty) {
  std::atomic<bool> hasGone{false}, isOver{false};
  tests::TcpPeer server(
      [&](tests::Connection& client) {
        client.ReadUntil("\r\n\r\n");
        ReceiveSound(client);
        while (!hasGone) SleepMs(20);
        client.Write(std::string(4, '\0'));
        client.WaitForEnd();
        isOver = true;
      },
      kRecordPort);
  SPKTV_RecorderStart(1);
  EXPECT_TRUE(tests::Soon([&] { return received_ > 2 * 48000 * 4; }));
  EndPiece(PieceEnd::kWithParty);
  WaitForRecordOrPlayThreadExit();
  // The recordings are forgotten before the server may confirm. The confirmation then arrives for
  // a party that has left, and nothing may reach the list.
  ForgetRecordingsOnTheirWay();
  hasGone = true;
  EXPECT_TRUE(tests::Soon([&] { return isOver.load(); }));
  EXPECT_EQ(saved_, 0);
}

TEST_F(Recordings, WaitForAServerThatRests) {
  // Of this test's own world: little is on its way unread.
  std::ofstream("/proc/sys/net/ipv4/tcp_wmem") << "4096 16384 65536";
  std::atomic<bool> rests{true};
  std::string sound;
  tests::TcpPeer server(
      [&](tests::Connection& client) {
        client.ReadUntil("\r\n\r\n");
        while (rests) SleepMs(20);
        sound = ReceiveSound(client);
        client.Write(std::string(4, '\0'));
        client.WaitForEnd();
      },
      kRecordPort);
  const Worker self;
  const SharedInt quit{0};
  // One second of stereo sound is 192000 bytes, more than the 65536 the send buffer may grow to,
  // so the sender itself has to hold what the resting server does not read.
  const std::string second(192'000, 's');
  const uint32_t size = uint32_t(second.size());
  // Sends an order and then one piece a second of sound, as fast as they are taken, and stops at
  // the first refusal.
  const auto sing = [&](RecordServer& to, int seconds) {
    bool isTaken = to.Ask("RECORD\r\n\r\n");
    while (isTaken && seconds-- > 0) isTaken = to.Send(&size, sizeof size) && to.Send(second.data(), size);
    return isTaken;
  };
  RecordServer busy(self, quit), lost(self, quit);
  const int64_t begin = MonotonicMs();
  EXPECT_TRUE(sing(busy, 10));
  EXPECT_LT(MonotonicMs() - begin, 1000) << "who sings does not wait";
  // Release hands over the connection with what is still unsent; FinishRecording delivers it and
  // waits for the confirmation. All 1920000 bytes must arrive, although none were read while
  // singing.
  SungRecording recording = busy.Release();
  rests = false;
  EXPECT_TRUE(FinishRecording(recording, self));
  EXPECT_EQ(sound.size(), 10 * second.size());

  rests = true;
  // Ten seconds of unread sound are held, twenty are not: the backlog has a limit, and beyond it
  // the recording is given up.
  EXPECT_FALSE(sing(lost, 20)) << "it rests for too long";
  // Without this the server's handler would stay in its loop and the peer could not end.
  rests = false;
}

TEST_F(Recordings, EndWithALostServerAndTheSongGoesOn) {
  {
    // The handler returns after the order, which closes the connection. The peer itself ends with
    // this block, so the second recording finds nobody at the port.
    tests::TcpPeer server([](tests::Connection& client) { client.ReadUntil("\r\n\r\n"); }, kRecordPort);
    SPKTV_RecorderStart(1);
    EXPECT_TRUE(tests::Soon([] { return !IsRecording(); })) << "it hung up";
  }
  WaitForRecordOrPlayThreadExit();
  BeginRecording(CurrentPiece());
  SPKTV_RecorderStart(1);
  EXPECT_TRUE(tests::Soon([] { return !IsRecording(); })) << "there is none";
  WaitForRecordOrPlayThreadExit();
  // Each of the two losses tells the guest once, and each call of Told takes one message.
  for (int times = 0; times < 2; ++times) EXPECT_EQ(Told(), "录音服务器已断开,\t录音没有保存");
  EXPECT_EQ(saved_, 0);
}

TEST_F(Recordings, OfTheInternetEndAtOnceWhenTheyAreMissing) {
  Piece work;
  work.file = "/dev/shm/nothing.mp3";
  work.isWork = true;
  BeginPlayback(work, {});
  SPKTV_AudioMixStart("");
  // A file that cannot be opened must still report the end of the piece; otherwise whoever waits
  // for gnIsMp3End would wait on.
  EXPECT_TRUE(tests::Soon([] { return gnIsMp3End == 1; }));
  EXPECT_EQ(giCanStartPlayMP3, 0);
  EXPECT_EQ(Told(), "这段录音无法播放!");
  gnIsMp3End = 0;
}

TEST_F(Recordings, OfASlowServerEndAtOnce) {
  std::atomic<bool> isAsked{false};
  // Takes the request but never answers, so the player is stuck waiting for data when the guest
  // ends the piece.
  tests::TcpPeer server([&](tests::Connection& client) {
    client.ReadUntil("\r\n\r\n");
    isAsked = true;
    client.WaitForEnd();
  });
  Piece work;
  work.file = "http://127.0.0.1:" + std::to_string(server.Port()) + "/work.mp3";
  work.isWork = true;
  BeginPlayback(work, {});
  SPKTV_AudioMixStart("");
  EXPECT_TRUE(tests::Soon([&] { return isAsked.load(); }));
  const int64_t begin = MonotonicMs();
  EndPiece(PieceEnd::kByGuest);
  WaitForRecordOrPlayThreadExit();
  EXPECT_LT(MonotonicMs() - begin, 1000);
}

TEST_F(Recordings, GoOnWhenAnotherWishIsRefused) {
  // Ends the recording the fixture has begun, so that the next one runs without a guest's wish.
  EndPiece(PieceEnd::kByGuest);
  std::atomic<size_t> received{0};
  tests::TcpPeer server(
      [&](tests::Connection& client) {
        client.ReadUntil("\r\n\r\n");
        while (size_t got = client.Read(4096).size()) received += got;
      },
      kRecordPort);
  SPKTV_RecorderStart(1);  // as the box does by itself
  EXPECT_TRUE(tests::Soon([&] { return received > 0; }));
  ASSERT_TRUE(AskToRecord());
  // Only the new wish is refused. The recording already running must go on, shown by another
  // second of sound, 192000 bytes, after this point.
  EndPiece(PieceEnd::kRefused);
  const size_t before = received;
  EXPECT_TRUE(tests::Soon([&] { return received > before + 48000 * 4; }));
}

}  // namespace
}  // namespace ktv
