// Room commands for the queue and the playing, on the main box and as notices on a client box.
#include "app/song_commands.h"

#include <gtest/gtest.h>

#include <string>

#include "device/box.h"
#include "device/json.h"
#include "ktv/engine/engine.h"
#include "ktv/message_codes.h"
#include "ktv/net/servers.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/queue/song_forms.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/room_state.h"
#include "widget/messages.h"

namespace ktv {
namespace {

using Handler = void (*)(intptr_t, intptr_t);

class SongCommands : public testing::Test {
 protected:
  // Volumes are set before KR_VideoInit, and the volume test below relies on starting from 60.
  // State 3 lets commands act at once; with 0 the first one would be spent on ending the opening
  // videos. Messages left by earlier tests are dropped last, together with those that the
  // preparation itself has caused.
  SongCommands() {
    static int ready = KM_InitMsgQueue(&km_mg_msgs, 160);
    EXPECT_TRUE(ready);
    InitVideoServer();
    InitQueryServer();
    gInitVol = 60;
    KRSetMaxVol(90);
    KRSetStaticVol(0);
    gnUserSetNotChangeVol = -1;
    KR_VideoInit();
    gBoxType = kMainBox;
    gRoom.Opens();
    gnADVideoPlayStates = 3;
    DestroySongList();
    TakeMessages(0);
  }
  // A test may end as a client box or with a video open, so both are put back for whatever runs
  // next.
  ~SongCommands() override {
    gBoxType = kMainBox;
    DestroySongList();
    TakeMessages(0);
    info.IsVideoOpen = 0;
  }

  static void Give(Handler handler, const char* text) { handler(reinterpret_cast<intptr_t>(text), 0); }
  // Empties the whole message queue and counts the messages with this code. The others are lost
  // too, so one call can ask for one code only.
  static int TakeMessages(int code) {
    int found = 0;
    for (KMMsg message; KM_PeekMessage(&message, nullptr);) found += message.code == code;
    return found;
  }
  // The names in queue order, each followed by a semicolon. The loop ends at the first place
  // without an entry, so an empty queue gives an empty string.
  static std::string Names() {
    std::string names;
    SongEntry song;
    for (int i = 0; GetSongListAndMessage(i, 1, song); ++i) names += song.szSongName.text + ";";
    return names;
  }
};

TEST_F(SongCommands, ClientBoxFollowsTheNotices) {
  gBoxType = kClientBox;
  struct Case {
    Handler handler;
    const char* text;
    SharedInt& value;
    int expected;
  };
  // The rows build on each other. YBC:7 is no voice and must leave the 1 of the row before it, and
  // a notice without a Mute field keeps the sound muted.
  for (const Case& c :
       {Case{TogglePause, "STBCMD: 7: Pause:1", info.VideoStatus, 2},
        Case{TogglePause, "STBCMD: 7: Pause:0", info.VideoStatus, 1},
        Case{SwitchVoice, "STBCMD: 9: YBC:1", info.AudioChannel, 1},
        Case{SwitchVoice, "STBCMD: 9: YBC:7", info.AudioChannel, 1},
        Case{ToggleMute, "STBCMD:11: Mute:1", info.Mute, 1}, Case{ToggleMute, "STBCMD:", info.Mute, 1},
        Case{ChangeVolume, "STBCMD:13: VOL:33", info.CurrentVolume, 33},
        Case{ChangeKey, "STBCMD:15: TONE:-2", info.YinDiao, -2},
        Case{ChangeMicrophone, "STBCMD:19: MIC:50", info.MicVolume, 50}}) {
    Give(c.handler, c.text);
    EXPECT_EQ(c.value, c.expected) << c.text;
  }
  // With a sound file playing, the later YBC:0 is ignored and the channel stays at 1. A notice
  // without a type means that nothing plays.
  Give(FollowVideoType, "STBCMD:1007: CurrentVideoPlayType:18");
  EXPECT_EQ(WhatPlays().type, VIDEO_MP3);
  Give(SwitchVoice, "STBCMD: 9: YBC:0");
  EXPECT_EQ(info.AudioChannel, 1) << "a sound file has one voice";
  Give(FollowVideoType, "STBCMD:1007:");
  EXPECT_EQ(WhatPlays().type, VIDEO_NONE);
}

TEST_F(SongCommands, TheFirstCommandInAnOpenedRoomEndsTheOpeningVideos) {
  // An open, running video together with state 0 stands for the opening videos.
  info.IsVideoOpen = info.VideoStatus = 1;
  KR_SetDanRuFlag(0);
  gnADVideoPlayStates = 0;
  Give(ChangeVolume, "13:ModfiyType:1 ClientID:0");
  // The first command only asks for the next medium, with a single message, and leaves the volume
  // at 60. The second one finds the opening over and raises it by a step of 3.
  EXPECT_EQ(info.CurrentVolume, 60);
  EXPECT_EQ(TakeMessages(WM_UDP_NEXTMEDIA), 1);
  Give(ChangeVolume, "13:ModfiyType:1 ClientID:0");
  EXPECT_EQ(info.CurrentVolume, 63);
  EXPECT_EQ(TakeMessages(WM_UDP_NEXTMEDIA), 0);
}

TEST_F(SongCommands, SongsArriveFromEverybody) {
  const std::string longName(70, 'n');
  // A phone's text has the command number in front of its lines, the server's has none. The long
  // name is cut from 70 letters to 61.
  Give(AppendFromPhone, (" 0:\r\nnIndex:-1\r\nnInSongID:1\r\npInSongName:" + longName + "\r\n").c_str());
  Give(AppendFromServer,
       "nInSongID:2\r\npInSongName:two\r\nnIndex:-1\r\nbtMediaType:A\r\nbtMediaGroup:3\r\n");
  Give(AppendFromPhone, " 0:\r\nnInSongID:3\r\npInSongName:three\r\nsSort:1\r\n");
  SongEntry song;
  EXPECT_EQ(Names(), std::string(61, 'n') + ";three;two;");  // the third is to be sung next
  // The server's song was second until the phone's sSort:1 went in before it, so its media type
  // and group are now found at place 2.
  ASSERT_TRUE(GetSongListAndMessage(2, 1, song));
  EXPECT_EQ(song.btMediaType, 'A');
  EXPECT_EQ(song.btMediaGroup, 3);
  // Without a song number there is nothing to add, whatever else the text holds.
  for (const char* nothing : {" 0:", " 0:garbage", " 0:\r\nnIndex:-1\r\n"}) Give(AppendFromPhone, nothing);
  EXPECT_EQ(GetSongListTotalCount(1), 3);
  gBoxType = kClientBox;
  // A client box adds nothing by itself on a phone's order: the count stays at 3.
  Give(AppendFromPhone, " 0:\r\nnInSongID:4\r\npInSongName:four\r\n");
  EXPECT_EQ(GetSongListTotalCount(1), 3);
}

// Client boxes say which entry their guest has seen at a place, phones name the place alone.
TEST_F(SongCommands, TwoGuestsWhoDeleteOneSongAtTheSameMomentDeleteNoOther) {
  const auto name = [](int place) {
    SongEntry song;
    GetSongListAndMessage(place, 0, song);
    return std::to_string(song.entryNo);
  };
  // The two middle entries agree in name and song number, so only their entry numbers tell them
  // apart.
  for (const char* song : {"playing", "twice", "twice", "last"}) {
    SongEntry entry;
    entry.szSongName.text = song;
    entry.dwSongID = 1;
    InsertSongList(0, entry, true);
  }
  GetUnPlaySongForClientSTB(1000);
  // The numbers are read before anything is deleted, as both guests saw the same list.
  const std::string first = "EntryNo:" + name(1), last = "EntryNo:" + name(3);
  // The first command removes one "twice". The second names an entry that is gone and does
  // nothing, although the other "twice" has moved up to place 1.
  for (int guest = 0; guest < 2; ++guest) Give(DeleteSong, (" 4:nIndex:1 ClientID:0 " + first).c_str());
  EXPECT_EQ(Names(), "playing;twice;last;");
  // The entry now stands at place 2, but its number counts for more than the outdated 3.
  Give(MoveSong, (" 3:nIndex:3 nNewIndex:1 ClientID:0 " + last).c_str());
  EXPECT_EQ(Names(), "playing;last;twice;") << "it stood at 3 when he saw it";
  // Without an entry number the place alone decides, and the remaining "twice" stands at 2.
  Give(DeleteSong, " 4:nIndex:2 ClientID:0");
  EXPECT_EQ(Names(), "playing;last;");
}

// They go to the end of the main box's queue first. It may be slow, or refuse one.
TEST_F(SongCommands, AClientBoxPutsAheadWhatWasToBeSungNextAndNothingElse) {
  gBoxType = kClientBox;
  // Each call gives the next entry number, which the lambda keeps as its own counter. An entry
  // with an address becomes a film, one without becomes a song.
  auto named = [number = 0](const char* name, uint32_t id, const char* url = "") mutable {
    SongEntry song;
    song.entryNo = ++number;
    song.szSongName.text = name;
    song.dwSongID = id;
    song.MvFlg = *url ? SONGPLAY_URLMOVIE : SONGPLAY_SONG;
    song.MvUrl = url;
    return song;
  };
  SongEntry playing = named("playing", 1);
  playing.bIsPlayed = CHAIN_PLAYING;
  // "song" and "again" share song number 2 and differ in their entry numbers. The films all have
  // song number 0, so that number cannot tell them apart.
  const SongEntry other = named("other", 0, "vsp://0/1"), song = named("song", 2), again = named("again", 2),
                  refused = named("refused", 0, "vsp://0/2"), show = named("show", 0, "vsp://0/3"),
                  last = named("last", 3);
  // Builds the notice that a main box would send, with the entry numbers, and returns the queue
  // that the client box makes of it.
  const auto receive = [](std::initializer_list<SongEntry> songs) {
    Json list = Json::Array();
    for (const SongEntry& entry : songs) list.Add(std::move(SongToJson(entry).Set("EntryNo", entry.entryNo)));
    Json all = Json::Object();
    all.Set("Total", int(songs.size())).Set("SongList", std::move(list));
    Give(ReceiveSongList, ("STBCMD:1000 PackIndex:0 Param:" + all.PrintLinesGbk()).c_str());
    return Names();
  };
  EXPECT_EQ(receive({playing, other, song}), "playing;other;song;");
  EXPECT_EQ(GetMediaStatus(0, 1), CHAIN_PLAYING);
  // Notes what this box's guest wants next. "refused" never appears in a later list and must not
  // hold up the others; "show" is noted twice.
  for (const SongEntry& next : {song, refused, show, show}) InsertSendSong(next);
  EXPECT_EQ(receive({playing, other, song}), "playing;other;song;") << "that one was there before";
  // "again" is new in this list and has the wanted song number, so it moves up behind the playing
  // song.
  EXPECT_EQ(receive({playing, other, song, again}), "playing;again;other;song;");
  // "show" moves up now, while "again" returns to the place the main box gave it. "last" was not
  // ordered here and stays at the end.
  EXPECT_EQ(receive({playing, other, song, again, show, last}), "playing;show;other;song;again;last;")
      << "another guest's came behind it";
  EXPECT_EQ(receive({playing, other, song, again, show, last}), "playing;other;song;again;show;last;")
      << "once is enough";
}

TEST_F(SongCommands, AClientBoxTakesTheMainBoxesQueue) {
  gBoxType = kClientBox;
  // The second byte of this character is a backslash.
  Give(ReceiveSongList,
       "STBCMD:1000 PackIndex:0 Param:{\"Total\":2,\"SongList\":[{\"SID\":7,\"SgNm\":\"晴天\"},"
       "{\"SID\":8,\"SgNm\":\"誠\"}]}");
  EXPECT_EQ(Names(), "晴天;誠;");
  EXPECT_EQ(gSelectedCount, 2);
  Give(ReceiveSongList, "STBCMD:1000 PackIndex:0 Param:{\"Total\":2,");  // broken off: nothing changes
  EXPECT_EQ(GetSongListTotalCount(1), 2);
  // An empty list that is complete does clear the queue, unlike the broken one before it.
  Give(ReceiveSongList, "STBCMD:1000 PackIndex:0 Param:{\"Total\":0,\"SongList\":[]}");
  EXPECT_EQ(GetSongListTotalCount(1), 0);
}

}  // namespace
}  // namespace ktv
