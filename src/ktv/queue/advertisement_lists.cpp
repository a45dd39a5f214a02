// The advertisement videos between the songs and within them. Their lists are used with their lock held.

#include <cstring>
#include <memory>
#include <vector>

#include "device/gbk.h"
#include "device/krstring.h"
#include "device/lock.h"
#include "device/log.h"
#include "ktv/play_state.h"
#include "ktv/queue/phone_messages.h"

namespace ktv {

// The current entries of the two lists below, which refer to these pointers: emptying a list sets
// its pointer to null too. They own nothing.
OnlineAdInfo* gpOnlineAdInfo = nullptr;
OnlineAdInfo* gpMidVideoVideoInfo = nullptr;
SharedInt gnMidVideoAdCount{0};

namespace {

constexpr char kLog[] = "ktv/advertisement_lists";

using Entries = std::vector<std::unique_ptr<OnlineAdInfo>>;
// The entries belong to the list; everything handed out is a plain pointer into it. Each entry is
// allocated by itself, so a growing vector does not move it, and `next`, `current` and pointers
// held outside stay valid.
struct List {
  OnlineAdInfo*& current;
  CriticalSection lock = PTHREAD_MUTEX_INITIALIZER;
  Entries entries = {};  // linked by their own `next` too
  Entries dropped = {};  // until the list is emptied again: a video that just ended may still be looked at
};
List gAdInfoChain = {gpOnlineAdInfo};
List gMidAdVideoInfoChain = {gpMidVideoVideoInfo};

void Append(List& list, const OnlineAdInfo& info) {
  list.entries.push_back(std::make_unique<OnlineAdInfo>(info));
  // The entry before the new one is linked to it, so walking by `next` gives the same order as the
  // vector.
  if (list.entries.size() > 1) list.entries[list.entries.size() - 2]->next = list.entries.back().get();
}

void Empty(List& list) {
  list.current = nullptr;
  // The assignment frees what the emptying before this one had dropped. A pointer into the list
  // therefore outlives one Empty but not a second, even when nothing was added in between.
  list.dropped = std::move(list.entries);
  // A moved-from vector is only promised to be valid, so it is cleared explicitly.
  list.entries.clear();
}

OnlineAdInfo* First(const List& list) { return list.entries.empty() ? nullptr : list.entries.front().get(); }

OnlineAdInfo* FirstNotPlayed(const List& list) {
  // In order of insertion; null when all have been played or the list is empty.
  for (const auto& entry : list.entries) {
    if (!entry->played) return entry.get();
  }
  return nullptr;
}

bool IsPicture(const char* extension) {
  for (const char* picture : {".gif", ".bmp", ".png", ".jpg", ".jpeg"}) {
    // The comparison ignores case and includes the dot, so .JPG is a picture as well.
    if (stricmp(extension, picture) == 0) return true;
  }
  return false;
}

OnlineAdInfo Describe(int played, int nAdType, int nAdPlayType, int nAdVideoNextType, int nAd_ID, int nAdTime,
                      int nStartTime, int nIntervalTime, int nListIntervalTime, int nAd_X, int nAd_Y,
                      const char* szAdUrl) {
  OnlineAdInfo info;
  info.played = played;
  info.nAdType = nAdType;
  info.nAdPlayType = nAdPlayType;
  info.nAdVideoNextType = nAdVideoNextType;
  info.nAd_ID = nAd_ID;
  info.nAdTime = nAdTime;
  info.nStartTime = nStartTime;
  info.nIntervalTime = nIntervalTime;
  info.nListIntervalTime = nListIntervalTime;
  info.nAd_X = nAd_X;
  info.nAd_Y = nAd_Y;
  // An entry without an address gets an empty one, so readers of szAdUrl need no test for null.
  gbk::Copy(info.szAdUrl, szAdUrl ? szAdUrl : "");
  return info;
}

}  // namespace

int OnlineAdInfoListInsert(int played, int nAdType, int nAdPlayType, int nAdVideoNextType, int nAd_ID,
                           int nAdTime, int nStartTime, int nIntervalTime, int nListIntervalTime, int nAd_X,
                           int nAd_Y, const char* szAdUrl) {
  const char* extension = GetRightName(szAdUrl);
  // Returns 0 and adds nothing for a name without an extension or with a picture's; any other
  // extension is accepted. The list for videos within songs makes no such check and always adds.
  if (!extension) return 0;
  if (IsPicture(extension)) {
    DebugLog(kLog, __LINE__, "FileName [%s] not a Video Name", szAdUrl);
    return 0;
  }
  Append(gAdInfoChain, Describe(played, nAdType, nAdPlayType, nAdVideoNextType, nAd_ID, nAdTime, nStartTime,
                                nIntervalTime, nListIntervalTime, nAd_X, nAd_Y, szAdUrl));
  return 1;
}

int OnlineMidAdVideoInfoListInsert(int played, int nAdType, int nAdPlayType, int nAdVideoNextType, int nAd_ID,
                                   int nAdTime, int nStartTime, int nIntervalTime, int nListIntervalTime,
                                   int nAd_X, int nAd_Y, const char* szAdUrl) {
  Append(gMidAdVideoInfoChain, Describe(played, nAdType, nAdPlayType, nAdVideoNextType, nAd_ID, nAdTime,
                                        nStartTime, nIntervalTime, nListIntervalTime, nAd_X, nAd_Y, szAdUrl));
  return 1;
}

// This and the three below return pointers into the lists, so the caller holds that list's lock
// while it finds and uses the entry.
OnlineAdInfo* GetOnlineAdInfoNextMsg() { return FirstNotPlayed(gAdInfoChain); }
OnlineAdInfo* GetOnlineMidAdVideoInfoNextMsg() { return FirstNotPlayed(gMidAdVideoInfoChain); }
OnlineAdInfo* GetOnlineAdInfoFirstMsg() { return First(gAdInfoChain); }
OnlineAdInfo* GetOnlineMidAdVideoInfoFirstMsg() { return First(gMidAdVideoInfoChain); }

void DeleteOnlineAdInfoChain() { Empty(gAdInfoChain); }
void DeleteOnlineMidAdVideoInfoChain() { Empty(gMidAdVideoInfoChain); }

bool IsLastOnlineAd(const OnlineAdInfo* info) {
  // Compares addresses, not contents: a copy of the last entry, or an entry already dropped, is
  // not the last one.
  return !gAdInfoChain.entries.empty() && gAdInfoChain.entries.back().get() == info;
}

// A count kept apart from the list; adding and emptying here do not change it.
int MidVideoAdCount() { return gnMidVideoAdCount; }

bool OnlineAdPlays() {
  // Tested before the lock, which is taken only in this one state. The function locks for itself,
  // so a caller must not hold the list's lock already: the mutex is not recursive.
  if (gnADVideoPlayStates != 2) return false;
  LockGuard held(gAdInfoChain.lock);
  return gpOnlineAdInfo && gpOnlineAdInfo->nAdVideoNextType && gpOnlineAdInfo->playing;
}

void EnterOnlineAdInfoMsgCrtSec() { EnterCriticalSection(&gAdInfoChain.lock); }
// Follows pthread: 0 means that the lock was obtained and must be left again; any other value
// means that it was not, and it must not be left.
int EnterOnlineAdInfoMsgCrtSecTry() { return pthread_mutex_trylock(&gAdInfoChain.lock); }
void LeaveOnlineAdInfoMsgCrtSec() { LeaveCriticalSection(&gAdInfoChain.lock); }
void EnterOnlineMidAdVideoInfoMsgCrtSec() { EnterCriticalSection(&gMidAdVideoInfoChain.lock); }
void LeaveOnlineMidAdVideoInfoMsgCrtSec() { LeaveCriticalSection(&gMidAdVideoInfoChain.lock); }

}  // namespace ktv
