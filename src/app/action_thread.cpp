#include "app/action_thread.h"

#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/actions.h"
#include "ktv/cloud/module_list.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/cloud/service_info.h"
#include "ktv/message_codes.h"
#include "ktv/net/query.h"
#include "ktv/net/start_questions.h"
#include "ktv/room/room_state.h"
#include "osd/wx_code.h"
#include "ui/home/status_icons.h"
#include "ui/services/phone_codes/phone_codes.h"
#include "ui/window/surroundings.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/action_thread";
constexpr int kQuietMs =
    15'000;  // the room's code comes back when nobody has asked for the next song this long
constexpr int kAgainMs = 10'000;  // a silent cloud is asked again for the room's code and the weather
Worker actions;

void Act(int action, Worker& self);

// Other requests don't have to wait for the code.
void ShowCodeAfterNextSong(Worker& self) {
  KRStopWxcodeShow();
  int64_t end = MonotonicMs() + kQuietMs;
  for (int64_t left = kQuietMs; left > 0; left = end - MonotonicMs()) {
    int action = WaitForAction(int(left));
    if (self.Stopping()) return;
    if (action == kNextSongBegins) {
      end = MonotonicMs() + kQuietMs;
    } else if (action != kNoAction) {
      Act(action, self);
    }
  }
  KRDebugFunction(kSource, __LINE__, "KRActionOsdThread gnActionType = ACTION_NEXTSONG\n");
  KRsetWxcodeShow(1, 2, 10000);
}

void RefetchCodes() {
  if (!RoomCodesAreOld()) return;
  KRInitRoombindQRCodeImageToDC();
  ClearRedpacketQRCode();
  GetRedPacketQRCode();
  CallOnMessageThread(ShowNewRoomCodes);
}

bool CodeIsMissing() { return gRoom.TakesOrders() && gcWxCode_a.IsEmpty(); }

// The pictures that are there stay until the cloud has a code: it may have none at all.
void AskForMissingCode() {
  std::string code;
  if (CodeIsMissing() && KRGetRoomCodeNum(code) && !code.empty()) RefetchCodes();
}

void FetchWeather() {
  const bool isLate = WeatherIsAwaited();
  GetWeatherInfo();
  if (isLate && !WeatherIsAwaited()) CallOnMessageThread(ShowLateWeather, kMainPage);
}

// What a silent cloud still owes the room.
bool SomethingIsMissing() { return CodeIsMissing() || (gRoom.TakesOrders() && WeatherIsAwaited()); }

// One question is enough to learn that it is silent.
void AskForMissing() {
  AskForMissingCode();
  if (!CodeIsMissing() && WeatherIsAwaited()) FetchWeather();
}

void Act(int action, Worker& self) {
  switch (action) {
    case kPhoneSongAdded:
      KRDebugFunction(kSource, __LINE__, "KRActionOsdThread gnActionType = ACTION_PHONEAPPENDMEDIA\n");
      KRsetWxcodeShow(1, 1, 5000);
      break;
    case kNextSongBegins:
      ShowCodeAfterNextSong(self);
      break;
    case kWeatherIsDrawn:
      FetchWeather();
      break;
    case kFilmTips:
      GetPushTipsImage_Movie();
      break;
    case kRoomCodes:
      RefetchCodes();
      break;
    case kModuleList:
      GetNewModuleListInfo();
      break;
  }
  KRDebugFunction(kSource, __LINE__, "KRActionOsdThread end\n");
}

}  // namespace

void KRActionThread() {
  actions.Start("actions", [](Worker& self) {
    BeStartQuestion();  // also a cloud that everybody else leaves alone after its failures is asked
    while (!self.Stopping()) {
      const int action = WaitForAction(SomethingIsMissing() ? kAgainMs : -1);
      if (action != kNoAction) {
        Act(action, self);
      } else if (!self.Stopping()) {
        AskForMissing();
      }
    }
  });
}

// The business server may come back later than the one whose word was missed: only its answer ends the
// question.
void CheckRoomStateChanged() {
  static std::atomic<int> last{0};
  StartJob("room state", [number = ++last](Worker& self) {
    BeStartQuestion();
    do {
      if (number != last) return;  // it has been put again
      const uint32_t before = gRoom.Changes();
      // An answer that is neither yes nor no leaves the room as it is.
      const RoomAnswer room = AskWhetherRoomIsOpen(gRoom.IsOpen() ? RoomAnswer::kOpen : RoomAnswer::kClosed);
      if (gRoom.IsCleaned()) return;            // until the staff sign it off
      if (gRoom.Changes() != before) continue;  // a word that has come meanwhile is younger
      // Whoever sits in a room that is never locked stays there.
      if (room == RoomAnswer::kClosed && gRoom.IsUnknown() && gRoom.IsAlwaysOpen()) return gRoom.Closes();
      if (gRoom.Differs(room)) return OpenOrClose(room);
      if (room != RoomAnswer::kSilent) return;
    } while (self.Wait(kAgainMs));
  });
}

}  // namespace ktv
