// Writes the song queue as a line: "A2 B1 C0/27 D0/24%40" are the songs A (sung), B (plays), C (waits, play
// type 27) and D (a download at 40 percent). The letter is the song's name and its code the media id.
#pragma once

#include <mutex>
#include <sstream>
#include <string>
#include <vector>

#include "ktv/engine/engine.h"
#include "ktv/queue/song_queue.h"
#include "ktv/venue.h"
#include "support/peer.h"

namespace ktv::tests {

inline SongEntry Song(char letter, int type = SONGPLAY_SONG) {
  SongEntry song;
  song.dwSongID = static_cast<uint8_t>(letter);
  song.szSongName.text = letter;
  song.szMediaSerialNo = std::to_string(100000 + letter);
  song.ActorNm = std::string("singer of ") + letter;
  song.btMediaGroup = 1;
  song.MvFlg = type;
  return song;
}

inline SongQueue QueueOf(const std::string& line) {
  SongQueue queue;
  std::istringstream words(line);
  for (std::string word; words >> word;) {
    size_t type = word.find('/'), percent = word.find('%');
    SongEntry song = Song(word[0], type == word.npos ? 0 : std::stoi(word.substr(type + 1)));
    song.bIsPlayed = word[1] - '0';
    if (percent != word.npos) song.LdPt = std::stoi(word.substr(percent + 1));
    queue.push_back(song);
  }
  return queue;
}

inline void SetQueue(const std::string& line) {
  AwaitDatabase();  // it hears of the last queue no more
  static int32_t lastEntry = 0;
  SongQueue queue = QueueOf(line);
  for (SongEntry& song : queue) song.entryNo = ++lastEntry;
  LockGuard held(gSongListCrtSec);
  gSongs.swap(queue);
}

inline std::string Queue() {
  LockGuard held(gSongListCrtSec);
  std::string line;
  for (const SongEntry& song : gSongs) {
    if (!line.empty()) line += ' ';
    line += song.szSongName.text + std::to_string(song.bIsPlayed);
    if (song.MvFlg) line += '/' + std::to_string(song.MvFlg);
    if (song.LdPt) line += '%' + std::to_string(song.LdPt);
  }
  return line;
}

// A hall broadcast plays: the engine starts no song by itself.
struct BusyEngine {
  BusyEngine() { Set(1); }
  ~BusyEngine() { Set(0); }
  static void Set(int on) {
    KRSetInBroadcast(on);
    KRSetBroadcastStatus(on);
  }
};

// A query server that keeps what it hears, without the room's address and the empty line. It answers what
// `answer` says, by default a 0.
class DatabasePeer {
 public:
  using AnswerTo = std::function<std::string(const std::string& question)>;
  explicit DatabasePeer(AnswerTo answer = {}, const char* ip = "127.0.0.2", int port = 3233)
      : answer_(std::move(answer)), peer_([this](Connection& c) { Serve(c); }, port, ip) {}

  std::string Heard() {  // since the last time, separated by "; "
    AwaitDatabase();
    std::lock_guard held(lock_);
    std::string heard;
    for (const std::string& question : heard_) heard += (heard.empty() ? "" : "; ") + question;
    heard_.clear();
    return heard;
  }

 private:
  void Serve(Connection& connection) {
    std::string question = connection.ReadUntil("\r\n\r\n");
    question.resize(question.find("\r\n"));
    question.resize(std::min(question.size(), question.find(" STB_IP:")));
    {
      std::lock_guard held(lock_);
      heard_.push_back(question);
    }
    connection.Write(answer_ ? answer_(question) : Number(0));
  }
  AnswerTo answer_;
  std::mutex lock_;
  std::vector<std::string> heard_;
  TcpPeer peer_;
};

}  // namespace ktv::tests
