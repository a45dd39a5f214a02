/*
 * Takes waiting recordings off a shared list one at a time, in a worker that the event wakes and
 * that waits half a second before each entry. The list may be touched only with its mutex held.
 */
#include "osd/singing/record_upload.h"

#include <algorithm>

#include "device/event.h"
#include "device/worker.h"
#include "ktv/draw_codes.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

std::list<UploadRecord> gUpLoadSongList;
CriticalSection gOperate_UpLoadSongList_Mutex = PTHREAD_MUTEX_INITIALIZER;
EventObject* UpLoadRecordSongEvent = CreateEvent();
SharedInt giUpLoadingInternet{0};

namespace {

constexpr int kPause = 500;

// No venue takes uploads so far: the recording leaves the list, and its page learns that it was not sent.
void KRUpLoadThrd() {
  constexpr int kFailed = -1;
  giUpLoadingInternet = 1;
  {
    LockGuard held(gOperate_UpLoadSongList_Mutex);
    // The list must not be empty here: the worker's loop asks SomethingWaits before each call.
    gUpLoadSongList.pop_front();
  }
  if (gCurrentViewID == kRecordingsPage)
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_MYSONGKLIB_DRAWANDSHOW2, 0, kFailed);
  giUpLoadingInternet = 0;
}

bool SomethingWaits() {
  LockGuard held(gOperate_UpLoadSongList_Mutex);
  return !gUpLoadSongList.empty();
}

}  // namespace

bool WaitsForUpload(std::string_view file) {
  LockGuard held(gOperate_UpLoadSongList_Mutex);
  return std::ranges::any_of(gUpLoadSongList, [file](const UploadRecord& waiting) {
    // An empty name would be found in any text, so such an entry is passed over.
    return !waiting.fileName.empty() && file.find(waiting.fileName) != file.npos;
  });
}

void UpLoadRecordSongThread() {
  StartJob("recordings' upload", [](Worker& self) {
    while (!self.Stopping()) {
      // An entry added without setting the event stays until the next time it is set.
      if (WaitForSingleObject(UpLoadRecordSongEvent, kPause) != 0) continue;
      while (SomethingWaits() && self.Wait(kPause)) KRUpLoadThrd();
    }
  });
}

}  // namespace ktv
