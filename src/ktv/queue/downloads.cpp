/*
 * Follows songs that the cloud is still fetching and turns their queue entries into playable songs
 * once they are complete. Ordering a song puts it on a list and starts a watcher thread, which
 * asks the cloud about the due ones, announces finished ones to the venue's servers and wakes the
 * room. Readers of the queue copy the progress into its entries as they go. Download list and
 * queue have a lock each, and no question to a server is asked with either held; a download is
 * tied to its entries by the number in the serial.
 */
#include "ktv/queue/downloads.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <vector>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/engine/engine.h"
#include "ktv/message_codes.h"
#include "ktv/net/query.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_queue.h"
#include "widget/messages.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/downloads";
constexpr int kSecondsBetweenQuestions = 5;
constexpr int kSecondsUntilGivenUp = 3600;
constexpr int kComplete = 100;

// Handled mostly as a copy: a question works on its own Download, which is written back under the
// lock if the number is still listed.
struct Download {
  uint32_t id = 0;
  std::string serial;
  int number = 0;  // the serial's value: what ties it to its queue entry
  int64_t lastAsked = 0;
  int64_t lastNews = 0;  // it was ordered, or has got further
  int state = 0, percent = 0, group = 0;
  std::string path;
  std::string order;  // that has not been answered
};

// Read straight from the answer's bytes, so the layout must not change: 4 + 4 + 100 + 4 + 4 = 116,
// without padding.
struct [[gnu::packed]] CloudState {
  int32_t nDownLoadState, nDownLoadPercent;
  char szMediaPath[100];
  int32_t nGroupID, nSongID;
};
static_assert(sizeof(CloudState) == 116);

CriticalSection gDownLoadingCrtSec =
    PTHREAD_MUTEX_INITIALIZER;  // before gSongListCrtSec; the other way only by trying
std::vector<Download> gDownloads;
CriticalSection gAsking = PTHREAD_MUTEX_INITIALIZER;  // one round at a time; nobody waits for it

Download* Find(int number) {
  // The pointer is good only while gDownLoadingCrtSec is held; an insertion or removal moves the
  // entries.
  for (Download& download : gDownloads) {
    if (download.number == number) return &download;
  }
  return nullptr;
}

bool IsWaitedFor(const Download& download) {
  // Takes the queue's lock, mostly inside the download lock, which is the permitted order. A
  // caller must not hold the queue's lock already.
  LockGuard held(gSongListCrtSec);
  return std::ranges::any_of(gSongs, [&](const SongEntry& song) {
    return song.MvFlg == SONGPLAY_DOWNLOAD && atoi(song.szMediaSerialNo.c_str()) == download.number;
  });
}

// What a party has left behind is still fetched for the next ones, but not for ever.
std::vector<Download> DueDownloads(int64_t now) {
  LockGuard held(gDownLoadingCrtSec);
  // Given up after an hour without progress, for instance stuck at 40 for 3601 seconds, but only
  // if no queue entry still waits for it.
  std::erase_if(gDownloads, [now](const Download& download) {
    return now - download.lastNews > kSecondsUntilGivenUp && !IsWaitedFor(download);
  });
  // Copies, so that the lock is free while the cloud is asked. Complete ones are left out, and so
  // are announced only once.
  std::vector<Download> due;
  std::copy_if(gDownloads.begin(), gDownloads.end(), std::back_inserter(due),
               [now](const Download& download) {
                 return now - download.lastAsked > kSecondsBetweenQuestions && download.percent < kComplete;
               });
  return due;
}

void UseCloudState(Download& download, const CloudState& cloud, int64_t now) {
  // Must come before percent is overwritten: only a changed percent is news and puts off giving
  // up.
  if (cloud.nDownLoadPercent != download.percent) download.lastNews = now;
  download.percent = cloud.nDownLoadPercent;
  download.lastAsked = now;
  download.group = cloud.nGroupID;
  // A missing id or path in the answer does not erase one that is already known.
  if (cloud.nSongID > 0) download.id = cloud.nSongID;
  if (*cloud.szMediaPath) download.path = gbk::Field(cloud.szMediaPath);
  download.state = cloud.nDownLoadState;
}

void TakeOver(SongEntry& song, const Download& download) {
  song.btMediaGroup = static_cast<uint8_t>(download.group);
  if (download.id) song.dwSongID = download.id;
}

// The venue's servers learn where the song lies, then its entries in the queue.
void Announce(const Download& download) {
  // The servers are told before the queue's lock is taken, so a slow answer does not hold up the
  // queue.
  QueryStatus(Ask::kAllVenueServers,
              CommandText("UpdateMediaPathGroupID SerialNo:%s GroupID:%d Path:%s \r\n\r\n",
                          download.serial.c_str(), download.group, download.path.c_str()));
  LockGuard held(gSongListCrtSec);
  for (SongEntry& song : gSongs) {
    if (atoi(song.szMediaSerialNo.c_str()) == download.number) TakeOver(song, download);
  }
}

void OrderAgain(const Download& download) {
  if (!QueryStatus(Ask::kCloudDownload, download.order).answered) return;
  LockGuard held(gDownLoadingCrtSec);
  // Looked up afresh, as the download may have been removed while the question ran.
  if (Download* known = Find(download.number)) known->order.clear();
}

// One question to the cloud, without any lock. True: the percent has changed.
bool AskCloud(Download download, int64_t now) {
  auto answer = Query<CloudState>(
      Ask::kCloudDownload, CommandText("GetMediaDownLoadInfo SerialNo:%s \r\n\r\n", download.serial.c_str()));
  // An answer shows that the cloud can be reached, so an order that went unanswered is sent once
  // more.
  if (answer.answered && !download.order.empty()) OrderAgain(download);
  // Without exactly one record nothing is stored, not even lastAsked, so the next round asks
  // again.
  if (answer.size() != 1) return false;
  const CloudState cloud = answer[0];
  DebugLog(kLog, __LINE__,
           "GetDownLoadingPrecent szMediaSerialNo = %s, nDownLoadState = %d, nDownLoadPercent = %d, "
           "szMediaPath = %.100s, "
           "nGroupID = %d, nSongID = %d, pCurrNode->dwSongID = %u\n",
           download.serial.c_str(), cloud.nDownLoadState, cloud.nDownLoadPercent, cloud.szMediaPath,
           cloud.nGroupID, cloud.nSongID, download.id);
  const bool hasChanged = cloud.nDownLoadPercent != download.percent;
  UseCloudState(download, cloud, now);
  // Before the copy goes back into the list: nobody finds the download complete there until the
  // servers and the queue entries know its group.
  if (download.percent >= kComplete) Announce(download);
  LockGuard held(gDownLoadingCrtSec);
  if (Download* known = Find(download.number)) {
    // The order may have been cleared by OrderAgain or replaced by a new insertion meanwhile; the
    // copy's is out of date.
    download.order = known->order;
    *known = download;
  }
  return hasChanged;
}

// In the call that completes an entry both flags are true: isDownloading tells how it was found,
// isComplete that it has just become a song.
struct Progress {
  bool isDownloading = false, isComplete = false;
  int percent = 0;
};

bool HasComeForQueue() {
  LockGuard held(gDownLoadingCrtSec);
  return std::ranges::any_of(gDownloads, [](const Download& download) {
    return download.percent >= kComplete && IsWaitedFor(download);
  });
}

void Watch(Worker& self) {
  constexpr int kPause = 5000;
  while (self.Wait(kPause)) {
    // No change, or another round already under way: the room is left alone.
    if (!GetDownLoadingPrecent()) continue;
    if (HasComeForQueue()) {
      LockGuard engine(gKtv.mKtvLock);
      KRKtvOk();  // in place of an advertisement
    }
    KM_SendNotifyMessage(nullptr, WM_REDRAWSELECTVIEW, 0, 0);
  }
}

Worker gWatch;

// With the queue's lock held. A busy download list leaves the entry as it was.
Progress BringUpToDate(SongEntry& song, bool unknownIsComplete) {
  Progress progress;
  progress.percent = song.LdPt;
  progress.isDownloading = song.MvFlg == SONGPLAY_DOWNLOAD && song.LdPt < kComplete;
  if (progress.isDownloading) {
    // The queue's lock is already held, the reverse of the usual order, so waiting here could
    // deadlock with a thread in IsWaitedFor.
    TryLockGuard held(gDownLoadingCrtSec);
    Download* download = held ? Find(atoi(song.szMediaSerialNo.c_str())) : nullptr;
    if (download) {
      song.LdPt = progress.percent = std::min(download->percent, kComplete);
      if (progress.percent == kComplete) TakeOver(song, *download);
    } else if (held && unknownIsComplete) {
      progress.percent = kComplete;
    }
  }
  if (song.MvFlg != SONGPLAY_DOWNLOAD || progress.percent < kComplete) return progress;
  // The entry becomes an ordinary song. At 100 its LdPt goes back to 0 while the returned percent
  // stays 100, and this happens once, since MvFlg no longer says download.
  progress.isComplete = true;
  song.LdPt = 0;
  song.MvFlg = SONGPLAY_SONG;
  if (song.bIsPlayed == CHAIN_PLAYING) song.bIsPlayed = CHAIN_UNPLAY;  // it only kept the place
  return progress;
}

}  // namespace

int InsertDownLoadingSongList(uint32_t id, const char* serial, const std::string& unansweredOrder) {
  if (!serial) serial = "";
  DebugLog(kLog, __LINE__, "InsertDownLoadingSongList dwSongID = %u, pInMediaSerialNo = %s\n", id, serial);
  Download download;
  download.id = id;
  download.serial = serial;
  download.number = atoi(serial);
  download.lastAsked = download.lastNews = MonotonicMs() / 1000;
  LockGuard held(gDownLoadingCrtSec);
  // Without a serial there is nothing to match, so each such call adds an entry. A known serial
  // keeps its progress and gets a fresh hour.
  Download* known = *serial ? Find(download.number) : nullptr;
  if (!known) known = &*gDownloads.insert(gDownloads.begin(), download);
  known->lastNews = download.lastNews;
  if (!unansweredOrder.empty()) known->order = unansweredOrder;
  // Under the lock, so two callers cannot both find the watcher missing and start it twice.
  if (!gWatch.Running()) gWatch.Start("downloads", Watch);
  return 1;
}

int GetDownLoadingPrecent(int64_t now) {
  TryLockGuard asking(gAsking);
  if (!asking) return 0;
  int hasChanged = 0;
  // |= evaluates its right side every time, so all due downloads are asked even after one has
  // changed. `now` is in seconds, like lastAsked.
  for (const Download& download : DueDownloads(now)) hasChanged |= AskCloud(download, now);
  return hasChanged;
}

void DelDownLoadListNode() {
  // Only tried, because GetFirstSelectSong_DownLoadInfoAndOrder calls it with the queue's lock
  // held. When busy, the complete ones stay for a later call.
  TryLockGuard held(gDownLoadingCrtSec);
  if (held) std::erase_if(gDownloads, [](const Download& download) { return download.percent >= kComplete; });
}

int GetFirstSelectSong_DownLoadInfoAndOrder() {
  LockGuard held(gSongListCrtSec);
  for (SongEntry& song : gSongs) {
    if (song.bIsPlayed != CHAIN_PLAYED) BringUpToDate(song, false);
  }
  // After the loop: a download erased before its entry had read it would leave that entry waiting,
  // as false is passed for unknown ones.
  DelDownLoadListNode();
  return !gSongs.empty();
}

int GetSongList_DownLoadInfo(int position, int countAll, SongEntry& song, int& downloading, int& percent) {
  Progress progress;
  {
    LockGuard held(gSongListCrtSec);
    Place at = EntryAt(gSongs, position, countAll);
    if (at == gSongs.end()) return 0;
    // Here an entry whose download is no longer listed counts as complete.
    progress = BringUpToDate(*at, true);
    song = *at;
  }
  if (HasTitle(song)) song.ActorNm = song.MvUrl;
  downloading = progress.isDownloading;
  percent = progress.percent;
  // Called after the block has released the queue's lock, and only when this very call completed
  // the entry.
  if (progress.isComplete && VenuesVideoPlays()) KRKtvNext();
  return 1;
}

}  // namespace ktv
