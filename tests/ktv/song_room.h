// A room that plays songs from servers on the loopback: seen on its TV and heard from its speakers.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "device/worker.h"
#include "ktv/engine/engine.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"
#include "ktv/queue/song_list.h"
#include "ktv/score_state.h"
#include "ktv/venue.h"
#include "ktv/video_server.h"
#include "platform/room.h"

namespace ktv::tests {

constexpr double kVoice = 440, kBand = 1000;  // tones of the two tracks

inline std::shared_ptr<const Bytes> Song(double seconds) {
  SongMaker maker;
  maker.seconds = seconds;
  return std::make_shared<Bytes>(maker.Make());
}
// Made at the first call and then shared by all tests of the program, which is why the bytes are
// const.
inline const std::shared_ptr<const Bytes>& ShortSong() {
  static const auto song = Song(2.0);
  return song;
}
inline const std::shared_ptr<const Bytes>& LongSong() {
  static const auto song = Song(40.0);
  return song;
}

class SongRoom : public Room {
 protected:
  // These settings are global and outlive a test, so each room sets them anew. The two servers are
  // members and therefore exist before this body names their addresses.
  SongRoom() {
    gBoxType = kMainBox;
    KRKtvClearCallback();
    KRKtvClearCommandCallback();
    KRSetMaxVol(99);
    gInitVol = 90;
    KR_VideoInit();
    info.AppRunMode = 1;
    gnISAutoNextSong = 0;
    SayNothingPlays();
    gnADVideoPlayStates = 3;
    gpADInfo.clear();
    gnADIntervalSongs = 1000;
    UseVideoServers({MediaServer("127.0.0.11", 1, 0), MediaServer("127.0.0.12", 2, 50)});
  }
  // The jobs stop before the song list goes, so none is left to use it. The servers are destroyed
  // only after this body and can still be reached meanwhile.
  ~SongRoom() override {
    gKtv.mEmergency = 0;
    KRKtvNextToNULL();
    StopJobs();
    DestroySongList();
  }

  // Both servers get the same file under the same path, "/|||7" for song 7, so either can deliver
  // it.
  void Offer(int id, std::shared_ptr<const Bytes> file, const char* name = "song.mpg") {
    for (VideoServer* server : {&first_, &second_}) {
      server->files["/|||" + std::to_string(id)] = file;
      server->names["/|||" + std::to_string(id)] = name;
    }
  }
  void Queue(int id) {
    SongEntry song;
    song.dwSongID = uint32_t(id);
    song.szSongName.text = "song " + std::to_string(id);
    song.szMediaSerialNo = "10" + std::to_string(id);
    song.btMediaGroup = 1;
    EXPECT_EQ(KRAppendMedia(-1, song), 1);
  }
  // 0 means that no song plays, so songs in tests need other numbers.
  static int Playing() { return SongPlays() ? int(GetPalyingSongMediaID()) : 0; }
  static bool Plays(int id) {
    // The number alone is not enough: the video must also have moved on from time 0.
    return Soon([id] { return Playing() == id && VideoTime() != 0; });
  }

  VideoServer first_{"127.0.0.11"}, second_{"127.0.0.12"};
};

}  // namespace ktv::tests
