// The queue stands still while no video server can be reached: its next song stays the next one, the room is
// told why nothing plays, and the song starts by itself when a server is back.

#include <atomic>
#include <string>

#include "device/clock.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/engine_parts.h"
#include "ktv/net/stream.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/video.h"
#include "ktv/queue/song_list.h"
#include "ktv/song_events.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr int kBetweenLooks = 1000, kBetweenCaptions = 20000;
constexpr int kImpatience = 1000;  // a key pressed while the servers were still being asked

std::atomic<int> gWait{0};  // number of the wait under way, 0 none
std::atomic<int64_t> gWaitBegan{0};

void TellGuests() {
  Tell(gSongEvents.caption, "暂时连接不上视频服务器，恢复后自动播放已点歌曲。", 1, 1, 0,
       static_cast<const char*>(nullptr), 0, 0);
}

void Watch(Worker& self, int wait) {
  int64_t told = -kBetweenCaptions;
  while (self.Wait(kBetweenLooks) && gWait == wait) {  // not at once: the song change ends what is shown
    SongEntry next;
    if (!GetSongListAndMessage(0, 0, next)) {  // guests have taken them all out
      gWait.compare_exchange_strong(wait, 0);
      return;
    }
    if (MonotonicMs() - told >= kBetweenCaptions) {
      told = MonotonicMs();
      TellGuests();
    }
    if (!VideoServerAnswers(static_cast<int>(next.dwSongID))) continue;
    LockGuard engine(gKtv.mKtvLock);
    if (gWait != wait) return;
    gWait = 0;
    KRDebugFunction(kLog, __LINE__, "a video server is back");
    KRKtvOk();
    return;
  }
}

}  // namespace

bool WaitForServers() {
  return !VideoServerAnswers(static_cast<int>(GetPalyingSongMediaID())) && WaitAsNext();
}

bool WaitAsNext() {
  static std::atomic<int> number{0};
  if (!ReturnPlayingSong()) return false;
  KRDebugFunction(kLog, __LINE__, "no video server can be reached, the next song waits");
  gnCurrentSongMediaID = 0;
  gWaitBegan = MonotonicMs();
  const int wait = gWait = ++number;
  StartJob("no video server", [wait](Worker& self) { Watch(self, wait); });
  return true;
}

void EndWaitForServers() { gWait = 0; }
bool WaitsForServers() { return gWait != 0; }

void KRKtvGuestsNext() {
  {
    LockGuard engine(gKtv.mKtvLock);
    const bool isQuiet = !hKtvVideo && !gKtvNetVideo.video;
    if (gWait && isQuiet) {
      if (MonotonicMs() - gWaitBegan <= kImpatience) return;  // to ask them all again takes long
      SkipNextSong();
    }
  }
  KRKtvNext();
}

}  // namespace ktv
