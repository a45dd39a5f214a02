#include "ktv/engine/engine.h"

#include <cstdio>
#include <mutex>
#include <utility>

#include "device/event.h"
#include "device/log.h"
#include "ktv/net/servers.h"
#include "ktv/net/venue_link.h"
#include "ktv/player/playback.h"
#include "ktv/room/notices.h"
#include "platform/board.h"
#include "widget/input.h"
#include "widget/messages.h"

namespace ktv {
namespace {

constexpr int kMainBoxLinkPort = 6665;
constexpr int kKeyBackToZero = 9;  // code of the panel's light

std::mutex mCallbackLock;  // held while a callback runs
KtvStatusCallback gStatusCallback = nullptr;
KtvCommandCallback gCommandCallback = nullptr;
void *gStatusUserData = nullptr, *gCommandUserData = nullptr;

// What the venue's server sent.
std::mutex gTextLock;
EmergencyVideo gEmergencyVideo;
std::string gCaptionText;
SharedAddress gServerAddress;

// One command at a time goes to the box link.
std::mutex gPostLock;
std::mutex gCommandLock;
EngineLinkCommand gCommand;
EventObject* mKtvCommandEvent = nullptr;
EventObject* mKtvCommandHandledEvent = nullptr;
std::atomic<bool> gBoxLinkRunning{false};
std::atomic<int> gFirstAttempt{-1};  // the link may have tried again before KRKtvOpen looks

template <typename Function>
int Register(Function& slot, void*& slotData, Function function, void* userData) {
  if (!function) return 0;
  std::lock_guard held(mCallbackLock);
  slot = function;
  slotData = userData;
  return 1;
}

}  // namespace

KtvEngine gKtv;
SharedInt gnCurrentSongMediaID{0};

void KRKtvInitial() {
  KRKtvDestroy();
  mKtvCommandEvent = CreateEvent();
  mKtvCommandHandledEvent = CreateEvent();
  gKtv.mServerPort = gKtv.mMainBoxPort = 0;
  gKtv.mMainBoxAddr.clear();
  gKtv.mBoxType = kMainBox;
  gKtv.mOpenStatus = 0;
  gKtv.mEmergency = gKtv.mEmergencyPending = 0;
  gKtv.mCaptionShown = gKtv.mCaptionPending = 0;
  KRKtvClearCallback();
  KRKtvClearCommandCallback();
}

void KRKtvDestroy() {
  StopVenueLink();
  CloseHandle(std::exchange(mKtvCommandEvent, nullptr));
  CloseHandle(std::exchange(mKtvCommandHandledEvent, nullptr));
}

int KRKtvOpen(const char* serverAddress, int serverPort, void*, const char* mainBoxAddress) {
  KRKtvSetServerAddress(serverAddress ? serverAddress : "");
  gKtv.mServerPort = serverPort;
  gKtv.mMainBoxAddr = mainBoxAddress ? mainBoxAddress : "";
  gKtv.mMainBoxPort = kMainBoxLinkPort;
  gKtv.mBoxType = gBoxType;
  if (gKtv.mBoxType != kMainBox) return 0;
  gFirstAttempt = -1;
  KRKtvThread();
  WaitForSingleObject(mKtvCommandHandledEvent, -1);
  return gFirstAttempt >= 0 ? gFirstAttempt : gKtv.mOpenStatus;
}

int KRKtvSetCallback(KtvStatusCallback function, void* userData) {
  return Register(gStatusCallback, gStatusUserData, function, userData);
}

void KRKtvClearCallback() {
  std::lock_guard held(mCallbackLock);
  gStatusCallback = nullptr;
  gStatusUserData = nullptr;
}

void KRKtvRunCallback() {
  std::lock_guard held(mCallbackLock);
  if (gStatusCallback) gStatusCallback(gStatusUserData);
}

int KRKtvSetCommandCallback(KtvCommandCallback function, void* userData) {
  return Register(gCommandCallback, gCommandUserData, function, userData);
}

void KRKtvClearCommandCallback() {
  std::lock_guard held(mCallbackLock);
  gCommandCallback = nullptr;
  gCommandUserData = nullptr;
}

void KRKtvRunCommandCallback(std::string_view name, const std::string& text) {
  std::lock_guard held(mCallbackLock);
  if (gCommandCallback) gCommandCallback(gCommandUserData, name, text);
}

EmergencyVideo KRKtvEmergencyVideo() {
  std::lock_guard held(gTextLock);
  return gEmergencyVideo;
}

void KRKtvSetEmergencyVideo(EmergencyVideo video) {
  std::lock_guard held(gTextLock);
  gEmergencyVideo = std::move(video);
}

std::string KRKtvCaptionText() {
  std::lock_guard held(gTextLock);
  return gCaptionText;
}

void KRKtvSetCaptionText(std::string_view text) {
  std::lock_guard held(gTextLock);
  gCaptionText = text;
}

std::string KRKtvServerAddress() { return gServerAddress.Get(); }
void KRKtvSetServerAddress(std::string_view address) { gServerAddress.Set(address); }

void PostEngineCommand(EngineCommand command, int waitMilliseconds, std::string_view body) {
  if (!gBoxLinkRunning) return;  // nobody would handle it, and the caller may be the message thread
  std::lock_guard oneAtATime(gPostLock);
  {
    std::lock_guard held(gCommandLock);
    gCommand = {command, std::string(body)};
  }
  WaitForSingleObject(mKtvCommandHandledEvent, 0);  // an answer to an earlier command that came too late
  SetEvent(mKtvCommandEvent);
  WaitForSingleObject(mKtvCommandHandledEvent, waitMilliseconds);
}

void KRKtvReconnect() { PostEngineCommand(kReconnect, 6000); }

bool WaitForEngineCommand(int milliseconds, EngineLinkCommand& out) {
  if (WaitForSingleObject(mKtvCommandEvent, milliseconds) != 0) return false;
  std::lock_guard held(gCommandLock);
  out = gCommand;
  return true;
}

void EngineCommandHandled() { SetEvent(mKtvCommandHandledEvent); }

void VenueLinkTried(int result) {
  gKtv.mOpenStatus = result;
  int none = -1;
  gFirstAttempt.compare_exchange_strong(none, result);
  EngineCommandHandled();
}

void SetBoxLinkRunning(bool running) { gBoxLinkRunning = running; }

void ResetKeyShift() {
  if (info.YinDiao == 0) return;
  info.YinDiao = 0;
  SendLight(kKeyBackToZero);
  STBSendInfo(15, 0);
  if (gnSetSTBTone) SP_StreamSetAudioKey(0, 0);
  KM_SendNotifyMessage(nullptr, kMsgTuneChanged, 0, 0);
}

// --- Mode flags ---

static SharedInt gIsInBroadcast, gIsInBroadcast1, gnBroadcastStatus, gnBroadcastStatus1,
    gnSportEventIsInLiving, gnSportEventStatus, gnSongClimaxFlag, gnMaxVol, gnStaticVol;

int KRSetInBroadcast(int value) { return gIsInBroadcast = value; }
int KRGetInBroadcast() { return gIsInBroadcast; }
int KRSetInBroadcast1(int value) { return gIsInBroadcast1 = value; }
int KRGetInBroadcast1() { return gIsInBroadcast1; }
int KRSetBroadcastStatus(int value) { return gnBroadcastStatus = value; }
int KRGetBroadcastStatus() { return gnBroadcastStatus; }
int KRSetBroadcastStatus1(int value) { return gnBroadcastStatus1 = value; }
int KRGetBroadcastStatus1() { return gnBroadcastStatus1; }
int KRSetNetSportEventInLive(int value) {
  printf("KRSetNetSportEventInLive nIsInLiving == %d\n", value);
  return gnSportEventIsInLiving = value;
}
int KRGetNetSportEventInLive() { return gnSportEventIsInLiving; }
int KRSetNetSportEventLiveStatus(int value) {
  printf("KRSetNetSportEventLiveStatus nStatus == %d\n", value);
  return gnSportEventStatus = value;
}
int KRGetNetSportEventLiveStatus() { return gnSportEventStatus; }
int KRSetSongClimaxStatus(int value) { return gnSongClimaxFlag = value; }
int KRGetSongClimaxStatus() { return gnSongClimaxFlag; }
int KRSetMaxVol(int value) { return gnMaxVol = value; }
int KRGetMaxVol() { return gnMaxVol; }
int KRSetStaticVol(int value) { return gnStaticVol = value; }
int KRGetStaticVol() { return gnStaticVol; }
int KRSetShowDaoChang(int) { return 0; }
int KRGetShowDaoChang() { return 0; }

}  // namespace ktv
