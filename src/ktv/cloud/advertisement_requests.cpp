// Asks the service server for its advertisements and tells it what was shown.

#include <cstdlib>
#include <cstring>
#include <deque>
#include <mutex>

#include "device/box.h"
#include "device/command_line.h"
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
constexpr int kHalfHour = 1'800'000;

struct Reply {
  int count = 0;
  char* text = nullptr;  // the parsers take it over
};

Reply AskForList(const char* request, int roomType) {
  Reply reply;
  reply.count =
      GetDatabase_KavimorService_Json(CommandText("%s RoomType:%d", request, roomType), &reply.text);
  if (reply.text) DebugLog(kSource, __LINE__, "%s", reply.text);
  return reply;
}

void LoadBetweenSongs(int mode) {
  Reply reply = AskForList("GetADVideoList", mode);
  if (!reply.text || (mode == 0 && reply.count <= 0)) return free(reply.text);
  EnterOnlineAdInfoMsgCrtSec();
  bool found = ParseOnlineVideoAdListJsonString(&reply.text, mode) > 0;
  if (found && (gnADVideoPlayStates == 3 || (mode == 1 && gnADVideoPlayStates == 0)))
    gnADVideoPlayStates = mode;
  LeaveOnlineAdInfoMsgCrtSec();
  free(reply.text);
}

// The answer comes first: song changes need the list's lock.
void LoadWithinSong() {
  Reply reply = AskForList("GetADVideoList", 2);
  EnterOnlineMidAdVideoInfoMsgCrtSec();
  DeleteOnlineMidAdVideoInfoChain();
  gnMidVideoAdCount = reply.count > 0 && reply.text ? ParseOnlineVideoAdListJsonString(&reply.text, 2) : 0;
  LeaveOnlineMidAdVideoInfoMsgCrtSec();
  free(reply.text);
}

// ---- Reports

struct Shown {
  int id, time, playType;
  const OnlineAdInfo* entry;  // only to be compared: its list may have gone
};
std::mutex reportLock;
std::deque<Shown> reports;
Worker reporter, listLoader;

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

void GetOnlineAdVideoList(int mode) {
  if (mode == 0 || mode == 1) LoadBetweenSongs(mode);
  if (mode == 2) LoadWithinSong();
  if (mode == 4) {
    Reply reply = AskForList("GetADCaptionInfo", 4);
    if (reply.text) ParseOnlineAdCaptionListJsonString(&reply.text, 4);
    free(reply.text);
  }
}

int GetVgaInPageAdList(OnlineAdItem** items, int roomType) {
  *items = nullptr;
  Reply reply = AskForList("GetUniversalAdList", roomType);
  if (reply.count <= 0 || !reply.text) return free(reply.text), 0;
  int count = ParseOnlineVideoAdListJsonString(&reply.text, roomType);
  if (count <= 0 || (roomType != 3 && roomType != 5)) return free(reply.text), 0;
  *items = reinterpret_cast<OnlineAdItem*>(reply.text);
  return count;
}

void GetOnlieMidAdVideoThead() {
  listLoader.Start("advertisements", [](Worker& self) {
    do {
      if (gRoom.TakesOrders()) GetOnlineAdVideoList(2);
    } while (self.Wait(kHalfHour));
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
      hold.unlock();
      Report(shown);
    }
  });
}

void ReportOnlineAd(OnlineAdInfo* shown) {
  if (!shown || !reporter.Running()) return;
  {
    std::lock_guard hold(reportLock);
    reports.push_back({shown->nAd_ID, shown->nPlayedTime, shown->nAdPlayType, shown});
  }
  reporter.Wake();
}

}  // namespace ktv
