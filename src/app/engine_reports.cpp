#include "app/engine_reports.h"

#include <cstring>
#include <string>

#include "app/action_thread.h"
#include "app/error_screens.h"
#include "app/room/numbered_commands.h"
#include "app/room/time_prompts.h"
#include "app/startup.h"
#include "device/log.h"
#include "ktv/cloud/recordings.h"
#include "ktv/message_codes.h"
#include "ktv/room_slots.h"
#include "widget/messages.h"

namespace ktv {

namespace {

// Until the start is done there is no window to be told.
template <int code, int wParam = 0>
void Report() {
  if (gbIsRevCallBackMsg) KM_SendNotifyMessage(nullptr, code, wParam, 0);
}

void AskWhatWasMissed() {
  if (gbIsRevCallBackMsg) CheckRoomStateChanged();
}

void ReportEndOfRelay(std::string why) {
  if (!gbIsRevCallBackMsg) return;
  KM_SendNotifyMessage(nullptr, WM_REDRAWNETSPORTLIVEVIEW, reinterpret_cast<intptr_t>(strdup(why.c_str())),
                       0);
}

}  // namespace

void ConnectEngine() {
  gRoomSlots.roomCommand = TakeRoomCommand;
  gRoomSlots.alarmIsRaised = RaiseFireAlarm;
  gRoomSlots.venueIsLinked = AskWhatWasMissed;
  gRoomSlots.relayHasEnded = ReportEndOfRelay;
  gRoomSlots.broadcastHasChanged = Report<WM_REDRAWBROADCASTVIEW>;
  gRoomSlots.queueHasChanged = Report<WM_REDRAWSELECTVIEW>;
  gRoomSlots.mainBoxHasClosed = Report<WM_CLOSEROOM>;
  gRoomSlots.mainBoxTimeIsUp = Report<WM_TIMEPROMPT, kTimeIsUp << 16>;
  gRoomSlots.publisherOfRecording = PublisherOfRecording;
}

void KRKTVCallback(void*) { KM_SendNotifyMessage(nullptr, MSG_KRCALLBACK, 0, 0); }

}  // namespace ktv
