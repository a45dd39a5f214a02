// Asks the service server for its advertisements and tells it what was shown.

#include <cstdlib>
#include <cstring>
#include <deque>
#include <mutex>

#include "device/box.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/socket.h"
#include "device/worker.h"
#include "ktv/cloud/advertisements.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/room/room_state.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ktv/advertisement_requests";
constexpr int kHalfHour = 1'800'000, kAgainMs = 30'000;

struct Reply {
  bool answered = false;
  int count = 0;
  char* text = nullptr;  // the parsers take it over
};

// The text is null when the server sent none, whether it answered or not. Otherwise it is a heap
// block that the caller must free or pass on; if the conversion to GBK fails, it holds the UTF-8
// as it came.
Reply AskForList(const char* request, int roomType) {
  const TextAnswer answer = QueryJson(Ask::kService, CommandText("%s RoomType:%d", request, roomType));
  Reply reply = {answer.answered, answer.total, nullptr};
  if (answer.text.empty()) return reply;
  reply.text = IConvConvert_UTF8ToGBK_Json(answer.text.c_str());
  if (!reply.text) reply.text = strdup(answer.text.c_str());
  DebugLog(kSource, __LINE__, "%s", reply.text);
  return reply;
}

// The server is asked before the lock is taken, so a slow answer holds nobody up. True means that
// it answered, even with no list.
bool LoadBetweenSongs(int mode) {
  Reply reply = AskForList("GetADVideoList", mode);
  if (!reply.text) return reply.answered;
  EnterOnlineAdInfoMsgCrtSec();
  bool found = ParseOnlineVideoAdListJsonString(&reply.text, mode) > 0;
  // State 3 gives way to either mode, and state 0 to mode 1, but mode 0 doesn't replace state 1.
  if (found && (gnADVideoPlayStates == 3 || (mode == 1 && gnADVideoPlayStates == 0)))
    gnADVideoPlayStates = mode;
  LeaveOnlineAdInfoMsgCrtSec();
  free(reply.text);
  return true;
}

// The answer comes first: song changes need the list's lock.
bool LoadWithinSong() {
  Reply reply = AskForList("GetADVideoList", 2);
  // Without an answer the old list stays; an answer with no entries empties it.
  if (!reply.answered) return false;
  EnterOnlineMidAdVideoInfoMsgCrtSec();
  DeleteOnlineMidAdVideoInfoChain();
  gnMidVideoAdCount = reply.count > 0 && reply.text ? ParseOnlineVideoAdListJsonString(&reply.text, 2) : 0;
  LeaveOnlineMidAdVideoInfoMsgCrtSec();
  free(reply.text);
  return true;
}

// ---- Reports

struct Shown {
  int id, time, playType;
  const OnlineAdInfo* entry;  // only to be compared: its list may have gone
};
std::mutex reportLock;
std::deque<Shown> reports;
Worker reporter, listLoader;

// Reporting the last entry of the list between songs drops that whole list. If its lock is busy,
// the list is left as it is rather than waited for.
void Report(const Shown& shown) {
  const char* address = KRGetMacaddress();
  QueryStatus(Ask::kService,
              CommandText("SaveOnlieAdData szVideoID:%d time:%d roomip:%s nAdPlayType:%d macaddr:%s",
                          shown.id, shown.time, m_szMyIP, shown.playType, address ? address : ""));
  if (shown.playType == 2 || EnterOnlineAdInfoMsgCrtSecTry() != 0) return;
  if (IsLastOnlineAd(shown.entry)) DeleteOnlineAdInfoChain();
  LeaveOnlineAdInfoMsgCrtSec();
}

}  // namespace

// The result says whether the server answered, not whether it had anything. Unknown modes ask
// nothing and count as answered.
bool GetOnlineAdVideoList(int mode) {
  if (mode == 0 || mode == 1) return LoadBetweenSongs(mode);
  if (mode == 2) return LoadWithinSong();
  if (mode != 4) return true;
  Reply reply = AskForList("GetADCaptionInfo", 4);
  if (reply.text) ParseOnlineAdCaptionListJsonString(&reply.text, 4);
  free(reply.text);
  return reply.answered;
}

// Returns -1 without an answer and 0 for no entries. The parser can replace the block behind the
// pointer; for room types 3 and 5 it is read as an array of items, which passes to the caller.
int GetVgaInPageAdList(OnlineAdItem** items, int roomType) {
  *items = nullptr;
  Reply reply = AskForList("GetUniversalAdList", roomType);
  if (!reply.text) return reply.answered ? 0 : -1;
  int count = ParseOnlineVideoAdListJsonString(&reply.text, roomType);
  if (count <= 0 || (roomType != 3 && roomType != 5)) return free(reply.text), 0;
  *items = reinterpret_cast<OnlineAdItem*>(reply.text);
  return count;
}

void GetOnlieMidAdVideoThead() {
  listLoader.Start("advertisements", [](Worker& self) {
    // While the room takes no orders this keeps its value, so a failed request is still followed
    // by the short wait.
    bool isAnswered = true;
    do {
      if (gRoom.TakesOrders()) isAnswered = GetOnlineAdVideoList(2);
    } while (self.Wait(isAnswered ? kHalfHour : kAgainMs));
  });
}

void KRSaveADUpdateThread() {
  reporter.Start("advertisement reports", [](Worker& self) {
    while (!self.Stopping()) {
      std::unique_lock hold(reportLock);
      if (reports.empty()) {
        hold.unlock();
        self.Wait(-1);
        continue;
      }
      Shown shown = reports.front();
      reports.pop_front();
      // Released before Report, whose request to the server would otherwise block ReportOnlineAd.
      hold.unlock();
      Report(shown);
    }
  });
}

// Without a running reporter the report is dropped, as nobody would empty the queue. The values
// are copied now because the entry may be gone when they are sent.
void ReportOnlineAd(OnlineAdInfo* shown) {
  if (!shown || !reporter.Running()) return;
  {
    std::lock_guard hold(reportLock);
    reports.push_back({shown->nAd_ID, shown->nPlayedTime, shown->nAdPlayType, shown});
  }
  reporter.Wake();
}

}  // namespace ktv
