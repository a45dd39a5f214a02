// The queue against the stand-in venue: after each edit its database knows the waiting songs in their order,
// so that a box that starts again has them all.
#include <gtest/gtest.h>

#include "ktv/queue.h"
#include "support/stand_in_venue.h"

namespace ktv {
namespace {

using namespace tests;

std::string WaitingSongs() {
  std::string line;
  LockGuard held(gSongListCrtSec);
  for (const SongEntry& song : gSongs) {
    if (song.bIsPlayed == CHAIN_UNPLAY) line += std::to_string(song.dwSongID) + " ";
  }
  return line;
}

// What a box would load that starts now.
std::string SongsAfterAStart() {
  SongQueue before;
  {
    LockGuard held(gSongListCrtSec);
    before.swap(gSongs);
  }
  CreateSongList();
  std::string songs = WaitingSongs();
  LockGuard held(gSongListCrtSec);
  gSongs.swap(before);
  return songs;
}

TEST(QueueInVenue, AStartedBoxFindsTheSameSongs) {
  StandInVenue venue;
  ASSERT_TRUE(venue.IsReady());
  InitQueryServer();
  UseQueryServers({"10.10.1.1"});
  strcpy(m_szMyIP, "10.10.1.20");
  gBoxType = kMainBox;
  BusyEngine engine;  // a song plays: the others wait
  SetQueue("B1");

  auto expect = [](const char* songs, const char* after) {
    EXPECT_EQ(WaitingSongs(), songs) << after;
    EXPECT_EQ(SongsAfterAStart(), songs) << after;
  };
  auto song = [](uint32_t id) {
    SongEntry chosen;
    chosen.dwSongID = id;
    chosen.szMediaSerialNo = std::to_string(id - 1001 + 1000001);
    return chosen;
  };
  for (uint32_t id : {1001, 1002, 1003, 1004}) {
    SongEntry chosen = song(id);
    KRAppendMedia(-1, chosen);
  }
  expect("1001 1002 1003 1004 ", "four songs were chosen");
  KRInsertSendSong(song(1005));
  expect("1005 1001 1002 1003 1004 ", "one is to be sung next");
  std::string name;
  uint8_t type;
  KRInsertMedia(4, 0, 0, name, type);
  expect("1003 1005 1001 1002 1004 ", "one was moved to the top");
  KRDeleteMedia(2, 0, name, type);
  expect("1003 1001 1002 1004 ", "one was deleted");
  NextSong next;
  NextFilm film;
  EXPECT_EQ(NextMediaIsMovieOrNot(film), 0);
  EXPECT_EQ(NextMediaEx(next), 1);
  EXPECT_EQ(next.id, 1003u);
  expect("1001 1002 1004 ", "the next one plays");
  EXPECT_EQ(GetMediaSerialNoBYMediaID(1002, name), 1);
  EXPECT_EQ(name, "1000002");
  SetQueue("");
}

}  // namespace
}  // namespace ktv
