// Eight threads use the song queue at once; a model of it is kept beside.
//
// Each thread chooses its own songs, moves and deletes any entry by its position, and reads lists. The model
// knows which songs were added and which were taken out: at the end, the queue holds exactly the difference,
// each once.
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <random>
#include <set>
#include <thread>

#include "ktv/queue.h"
#include "ktv/queue/song_forms.h"

namespace ktv::tests {

// Gives the number of operations.
inline uint64_t LoadQueue(int milliseconds) {
  // The database is slow: nobody who only reads the queue may notice.
  constexpr int kDatabaseMs = 30;
  DatabasePeer database([](auto&) { return SleepMs(kDatabaseMs), Number(0); });
  SetQueue("A2 B1");
  std::mutex modelLock;
  std::set<uint32_t> model;
  std::atomic<uint32_t> nextId{1000};
  std::atomic<uint64_t> operations{0};
  const int64_t end = MonotonicMs() + milliseconds;

  // Deleted entries are known by what the queue says it took out, so a position that shifted meanwhile does
  // no harm.
  auto edit = [&](unsigned seed) {
    std::mt19937 random(seed);
    while (MonotonicMs() < end) {
      std::string name;
      uint8_t type;
      const int count = GetSongListTotalCount(0), position = 1 + static_cast<int>(random() % (count + 1));
      const unsigned what = random() % (count > 200 ? 3 : 8);
      if (what == 0) {
        if (DeleteMediaEx(position, 0, name, type)) {
          std::lock_guard held(modelLock);
          EXPECT_EQ(model.erase(std::stoul(name)), 1u) << name;
        }
      } else if (what == 1) {
        InsertMediaEx(position, static_cast<int>(random() % (count + 1)), 0, name, type);
      } else if (what == 2) {
        if (DeleteMediaEx(count - 1, 0, name, type)) {
          std::lock_guard held(modelLock);
          EXPECT_EQ(model.erase(std::stoul(name)), 1u) << name;
        }
      } else {
        SongEntry song = Song('s');
        song.dwSongID = nextId++;
        song.szSongName.text = std::to_string(song.dwSongID);
        {
          std::lock_guard held(modelLock);
          model.insert(song.dwSongID);
        }
        what % 2 ? InsertSongList(0, song, true)
                 : InsertSongList(static_cast<int>(random() % 5), song, false);
      }
      ++operations;
    }
  };
  auto read = [&](unsigned seed) {
    while (MonotonicMs() < end) {
      SongEntry song;
      uint32_t id;
      SongName name;
      uint8_t type;
      const int count = GetSongListTotalCount(0);
      for (int i = 0; i < count; ++i) GetSongList(i, 0, song);
      EXPECT_EQ(GetPlayingMedia(id, name, type), 1);
      EXPECT_EQ(name.text, "B");
      GetUnPlaySong(1);
      if (seed % 2) GetUnPlaySongForClientSTB(1000);
      GetMediaProperty(song.dwSongID);
      ++operations;
    }
  };
  std::vector<std::thread> threads;
  for (unsigned i = 0; i < 5; ++i) threads.emplace_back(edit, i);
  for (unsigned i = 0; i < 3; ++i) threads.emplace_back(read, i);
  for (std::thread& thread : threads) thread.join();

  std::multiset<uint32_t> left;
  for (const SongEntry& song : gSongs) left.insert(song.dwSongID);
  std::multiset<uint32_t> expected(model.begin(), model.end());
  expected.insert({'A', 'B'});
  EXPECT_EQ(left, expected);
  EXPECT_EQ(gSongs.front().szSongName.text, "A");
  EXPECT_EQ(std::next(gSongs.begin())->szSongName.text, "B");
  DestroySongList();  // the slow database would hear of it for minutes
  AwaitDatabase();
  return operations;
}

}  // namespace ktv::tests
