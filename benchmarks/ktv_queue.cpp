// The lists that phones and client boxes get after each change, from a full queue.
#include "ktv/queue/song_queue.h"
#include "measure.h"

using namespace ktv;

// Fills the global song list and times the calls that build lists from it, each against a limit of
// one millisecond of processor time. At first one song is playing and the others wait; main then
// marks all as played, since the last measure is of sung songs.
static void Fill(int count) {
  gSongs.clear();
  for (int i = 0; i < count; ++i) {
    SongEntry song;
    song.dwSongID = 1000 + i;
    song.szMediaSerialNo = "1234567";
    song.szSongName = {"没有名字的河（现场版）", Script::kChinese};
    song.ActorNm = "沈青禾";
    song.UserNm = song.NickNm = "一个客人";
    song.AppID = song.UrNmID = "0123456789abcdef0123456789abcdef";
    song.bIsPlayed = i == 0 ? CHAIN_PLAYING : CHAIN_UNPLAY;
    gSongs.push_back(song);
  }
}

template <typename Report>
static bool BelowAMillisecond(const char* name, Report report) {
  // With a reference of 1e-3 seconds and a limit of 1, a best round of 0.8 ms gives a ratio of 0.8
  // and is good, while 1.2 ms is not.
  return benchmarks::Report(name, 1, benchmarks::LeastProcessorSecondsOf(report, 301), 1e-3);
}

int main() {
  gBoxType = kMainBox;
  Fill(500);
  bool good = BelowAMillisecond("waiting songs of 500, for phones", [] { GetUnPlaySong(1); });
  good &=
      BelowAMillisecond("waiting songs of 500, for client boxes", [] { GetUnPlaySongForClientSTB(1000); });
  for (SongEntry& song : gSongs) song.bIsPlayed = CHAIN_PLAYED;
  good &= BelowAMillisecond("sung songs of 500, for phones", [] { GetUnPlayedSong(39); });
  return good ? 0 : 1;
}
