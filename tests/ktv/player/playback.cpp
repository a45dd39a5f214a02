// Volume, key, microphones and voice of the room, without a song.

#include "ktv/player/playback.h"

#include <gtest/gtest.h>

#include <vector>

#include "device/event.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/song_image.h"
#include "ktv/score_state.h"
#include "platform/board.h"
#include "widget/input.h"

namespace ktv::tests {
namespace {

// The codes sent to the room's lights, in order. It is global because the hook is a plain function
// pointer and its lambda can't capture.
std::vector<int> lights;

// Sets limits and start values by hand and marks a video as open and playing, because the controls
// do nothing without one. The light hook is installed last, so the setup leaves no codes behind.
class Controls : public testing::Test {
 protected:
  Controls() {
    KRSetStaticVol(0);
    KRSetMaxVol(90);
    gInitVol = 60;
    gnMaxMic = 90;
    gnInitMic = 45;
    KR_VideoInit();
    info.IsVideoOpen = 1;
    info.VideoStatus = 1;
    KR_SetDanRuFlag(0);
    lights.clear();
    before_ = std::exchange(gInputSlots.light, [](int code) { lights.push_back(code); });
  }
  // Puts the old hook back first, then undoes the globals that would reach into the next test:
  // mute, the open video, a running recording or playback, and the fixed volume.
  ~Controls() override {
    gInputSlots.light = before_;
    info.IsVideoOpen = info.Mute = 0;
    EndPiece(PieceEnd::kByGuest);
    KRSetStaticVol(0);
  }
  void (*before_)(int);
};

// Steps are finer at low volumes: 15 goes to 16, but 30 to 33. At level 5 of 10 a volume of 33
// sounds at 16, half rounded down, while a low 9 still sounds at 7. From 89 the step is cut to the
// maximum of 90, and arriving at a limit sends no light.
TEST_F(Controls, VolumeKeysStepAndScaleByTheSongsLevel) {
  struct Case {
    int volume, level, direction, after, output;
    bool announced;
  };
  for (const Case& c :
       {Case{15, 5, 1, 16, 8, true},  // shown afterwards by the rule of its new volume
        Case{30, 5, 1, 33, 16, true}, Case{10, 5, -1, 9, 7, true}, Case{16, 10, -1, 13, 13, true},
        Case{89, 10, 1, 90, 90, false}, Case{0, 10, -1, 0, 0, false}}) {
    info.CurrentVolume = c.volume;
    info.DataBaseVolume = c.level;
    lights.clear();
    c.direction > 0 ? KR_VideoIncreaseVolume(1) : KR_VideoDecreaseVolume(1);
    EXPECT_EQ(info.CurrentVolume, c.after) << c.volume;
    EXPECT_EQ(GetRealVolume(), c.output) << c.volume;
    EXPECT_EQ(!lights.empty(), c.announced) << c.volume;
  }
}

TEST_F(Controls, AtVolumeZeroASongPackageIsSilentToo) {
  SayWhatOpens(VIDEO_SONGIMAGE);
  info.CurrentVolume = 1;
  info.DataBaseVolume = 10;
  // Gives the package a volume of its own above zero, so that the zero found at the end must come
  // from the key.
  SongImageAudioSetVoluem(1, 1);
  KR_VideoDecreaseVolume(0);
  SayWhatOpens(VIDEO_NONE);
  EXPECT_EQ(SongImageAudioGetVoluem(), 0);
}

// The volume must stay at 30 through all of these cases: the flag, the mute, the fixed volume and
// a playback. During the playback the key moves the recording's volume instead, from 50 to 51.
TEST_F(Controls, VolumeKeysRestWhileTheyMust) {
  info.CurrentVolume = 30;
  KR_SetDanRuFlag(1);
  KR_VideoIncreaseVolume(1);
  KR_SetDanRuFlag(0);
  info.Mute = 1;
  KR_VideoIncreaseVolume(1);
  info.Mute = 0;
  KRSetStaticVol(30);
  // Cleared so that the volume display found below can come only from this key press.
  info.OSDType = 0;
  KR_VideoDecreaseVolume(1);
  EXPECT_EQ(info.OSDType, uint32_t(OSDTYPE_SHOWVOL));  // a fixed volume is only shown
  KRSetStaticVol(0);
  BeginPlayback({}, {});
  gRecordPlayVol = 50;
  gnPhoneSongVolome = 20;
  KR_VideoIncreaseVolume(1);
  EXPECT_EQ(gRecordPlayVol, 51);
  EXPECT_EQ(info.CurrentVolume, 30);
  EXPECT_TRUE(lights == (std::vector<int>{254, 4}));  // of the recording and its volume alone
}

// With a fixed volume of 30 the reset must not fall back to the initial 60; the broadcast volume
// still does.
TEST_F(Controls, ANewPartyHearsTheVenuesFixedVolume) {
  gnSoundStepValue = 3;
  gnSoundStaticValue = 30;
  ResetMusic();
  EXPECT_EQ(info.CurrentVolume, 30);
  ResetOtherVolumes();
  EXPECT_EQ(info.CurrentBroadcastVolume, 60) << "it is that of songs alone";
  gnSoundStepValue = gnSoundStaticValue = 0;
}

// The first step brings the key from -1 to 0 and sends 9. Of the seven that follow, five send 8
// and reach the top at 5, and the last two are silent, as is the return to the default. The
// microphones likewise send one code for 89 to 90 and none at their maximum.
TEST_F(Controls, KeyAndMicrophonesTellTheRoomsDevices) {
  info.YinDiao = -1;
  EXPECT_EQ(KR_InCreaseYinDiao(1), 0);
  for (int i = 0; i < 7; ++i) KR_InCreaseYinDiao(1);
  EXPECT_EQ(KR_GetYinDiaoVolume(), 5);
  EXPECT_EQ(KR_DefaultYinDiao(), 0);
  EXPECT_EQ(lights, (std::vector<int>{9, 8, 8, 8, 8, 8}));  // back at 0, up, and silent at the top
  lights.clear();
  info.MicVolume = 89;
  for (int i = 0; i < 3; ++i) KR_InCreaseMicVolume(1);
  EXPECT_EQ(KR_DeCreaseMicVolume(0), 89);
  EXPECT_EQ(lights, std::vector<int>{6});
}

// Badges are bits in one word. Those for pause, next and voice give way to later ones as shown,
// while mute stays through all of them because the room is still muted.
TEST_F(Controls, BadgesReplaceOneAnother) {
  info.OSDType = 0;
  PovVideoShowPause(1);
  PovVideoShowMute(1);
  EXPECT_EQ(info.OSDType, uint32_t(OSDTYPE_SHOWPAUSE | OSDTYPE_SHOWMUTE));
  KR_OsdShowNext();
  EXPECT_EQ(info.OSDType, uint32_t(OSDTYPE_SHOWMUTE | OSDTYPE_SHOWNEXT));
  PovVideoShowAudio(1);
  EXPECT_EQ(info.OSDType, uint32_t(OSDTYPE_SHOWMUTE | OSDTYPE_SHOWNEXT | OSDTYPE_SHOWYUANCHANG));
  ChuanShaoShowNameAndSinger();
  EXPECT_EQ(info.OSDType, uint32_t(OSDTYPE_SHOWMUTE | OSDTYPE_SHOWCHUANSHAO));
  // The display waits on this event. A channel without a badge must not wake it, and the 1 below
  // is the answer for an event that is not set.
  ResetEvent(info.OSDEvent);
  PovVideoShowAudio(7);  // none
  EXPECT_EQ(WaitForSingleObject(info.OSDEvent, 0), 1);
}

// A switch of voice is dropped while muted, not kept for later, so channel 1 is still chosen after
// the mute ends. While paused, both the switch and the mute are ignored.
TEST_F(Controls, TheVoiceStaysChosenAndRestsWhileMuted) {
  info.AudioChannel = 0;
  AudioChannelSwitch();
  EXPECT_EQ(AudioChannelStatus(), 1);
  KR_AudioMute(0);
  AudioChannelSwitch();
  EXPECT_EQ(AudioChannelStatus(), 1);
  EXPECT_EQ(GetMuteStatus(), 1);
  KR_AudioMute(1);
  EXPECT_EQ(GetMuteStatus(), 0);
  KR_VideoPause();
  AudioChannelSwitch();
  KR_AudioMute(0);  // nothing while it is paused
  EXPECT_EQ(AudioChannelStatus(), 1);
  EXPECT_EQ(GetMuteStatus(), 0);
}

// Video 102 takes the decoder over before 101 is closed, as when one song follows another. The
// late close of 101 must not shut the decoder under its successor.
TEST_F(Controls, ADecoderIsClosedByItsOwnVideoOnly) {
  OpenVideo(4, 6, 101);
  OpenVideo(4, 6, 102);
  info.IsVideoOpen = 1;
  CloseVideo(101);
  EXPECT_EQ(info.IsVideoOpen, 1);
  EXPECT_TRUE(OwnsDecoder(0, 102));
  CloseVideo(102);
  EXPECT_EQ(info.IsVideoOpen, 0);
}

// One thing at a time: what begins, what is refused, and what an end leaves behind.
TEST_F(Controls, TheRecorderDoesOneThingAtATime) {
  constexpr Listening kThird = {Listening::kRecording, 3};
  // Goes through the whole path of a recording: asked for, begun, and shown on the screen.
  constexpr auto record = [] { AskToRecord(), BeginRecording({}), KR_OsdShowRecord(); };
  constexpr auto play = [] { BeginPlayback({}, kThird), KR_OsdShowRecordPlay(); };
  // Each case brings the recorder into a state, lets something happen to it, and names the state,
  // the listening mark and the lights expected afterwards. Lights count from the beginning: a
  // playback sends 254 when it starts and 253 when a guest stops it, and a second stop adds
  // nothing.
  const struct {
    const char* what;
    void (*begin)();
    void (*then)();
    Recorder state;
    Listening mark;
    std::vector<int> lights;
  } cases[] = {
      {"the song ends", record, [] { EndPiece(PieceEnd::kWithSong); }, Recorder::kIdle, {}, {}},
      {"the server is lost", record, [] { EndPiece(PieceEnd::kServerLost); }, Recorder::kIdle, {}, {}},
      {"the song makes room for its recording",
       [] { AskToRecord(); },
       [] { EndPiece(PieceEnd::kWithSong); },
       Recorder::kIsToRecord,
       {},
       {}},
      {"a cheer", record, [] { BeginSound(Recorder::kEffectSound); }, Recorder::kRecords, {}, {}},
      {"the end of a cheer", record, [] { EndSound(Recorder::kEffectSound); }, Recorder::kRecords, {}, {}},
      {"a recording during a playback", play, [] { AskToRecord(); }, Recorder::kPlays, kThird, {254}},
      {"a guest stops a playback twice",
       play,
       [] { EndPiece(PieceEnd::kByGuest), EndPiece(PieceEnd::kByGuest); },
       Recorder::kIdle,
       {},
       {254, 253}},
      {"a party goes during a scene's sound",
       [] { BeginSound(Recorder::kSceneSound); },
       [] { EndPiece(PieceEnd::kWithParty); },
       Recorder::kIdle,
       {},
       {}},
  };
  for (const auto& c : cases) {
    lights.clear();
    c.begin();
    c.then();
    EXPECT_EQ(RecorderState(), c.state) << c.what;
    EXPECT_EQ(GuestsListenTo(), c.mark) << c.what;
    EXPECT_EQ(lights, c.lights) << c.what;
    // The screen has to agree with the recorder: a badge is there exactly while it records or
    // plays, not while a recording is merely asked for.
    const bool showsIt = info.OSDType & (OSDTYPE_SHOWRECORDING | OSDTYPE_SHOWRECORDPLAY);
    EXPECT_EQ(showsIt, c.state == Recorder::kRecords || c.state == Recorder::kPlays) << c.what;
    // Returns the recorder to idle from whatever state the case left, so the next one starts
    // afresh.
    EndPiece(PieceEnd::kWithParty);
  }
}

}  // namespace
}  // namespace ktv::tests
