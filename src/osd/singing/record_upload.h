// Recordings on their way to the community, one after the other.
#pragma once

#include <list>
#include <string_view>

#include "device/box.h"
#include "device/lock.h"
#include "ktv/cloud/recordings.h"

namespace ktv {

struct EventObject;

extern std::list<UploadRecord> gUpLoadSongList;
extern CriticalSection gOperate_UpLoadSongList_Mutex;
extern EventObject* UpLoadRecordSongEvent;  // the list has been filled
extern SharedInt giUpLoadingInternet;       // 1 while one is uploaded

bool WaitsForUpload(std::string_view file);
void UpLoadRecordSongThread();  // started once, on the main box

}  // namespace ktv
