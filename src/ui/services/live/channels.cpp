#include "ui/services/live/channels.h"

#include "device/log.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/player/second_video.h"
#include "ktv/room/notices.h"
#include "platform/board.h"
#include "ui/bars/playback_bar.h"
#include "ui/services/live/live.h"
#include "ui/services/live/telling.h"
#include "ui/window/window.h"
#include "widget/input.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gSelItemForBrodcastPre{0};

namespace {

constexpr char kLog[] = "ui/channels";
constexpr int kVolumeNotice = 13, kRelayNotice = 28;
constexpr int kPaused = 2;  // VideoStatus
enum RelayNews : int { kRelayStarts = 1, kRelayStops = 2 };

void TellRoom(RelayNews news) {
  BroadCastType = news;
  STBSendInfo(kRelayNotice, nCurrBroadcast);
  BroadCastType = 0;
}

void OpenOnSecond(int channel) {
  gCanBroadcast1 = 1;
  nPlayingVideoType1 = PLAYING_SONG;
  KRSetInBroadcast1(channel);
  KM_MpegDecoderSetMute(kSecondDecoder, 1);
  if (!KRKTVBroadcastMTV(channel)) KRSetInBroadcast1(0);
}

void PreviewAgain(int channel) {
  if (gSelItemForBrodcastPre && !PreviewedChannel()) OpenOnSecond(channel);
}

// Null: it may.
const char* WhyNoRelay() {
  if (KRGetCurrentPingDao1() < 1 || !KRGetBroadcastStatus1()) return "no channel is previewed";
  if (KRGetInBroadcast() || KRGetBroadcastStatus()) return "a channel is relayed already";
  if (gpBroadcast.empty() && gBoxType == kMainBox && !gCanBroadcast) return "the song has not started yet";
  return nullptr;
}

bool OpenOnMain(int channel) {
  if (gBoxType != kMainBox) {
    gCanBroadcast = 1;
    KRSetInBroadcast(1);
    KRSetBroadcastStatus(1);
    return true;
  }
  if (GetVideoStatus() == kPaused) KRKtvPause();
  KRSetInBroadcast(channel);
  KM_MpegDecoderSetMute(kSecondDecoder, 0);
  if (KRKTVBroadcastTV(channel)) return true;
  KRSetInBroadcast(0);
  if (!hKtvVideo) KRKtvNext();
  return false;
}

}  // namespace

int PreviewedChannel() { return KRGetBroadcastStatus1() ? KRGetCurrentPingDao1() : 0; }

int RelayedChannel() {
  if (!KRGetBroadcastStatus()) return 0;
  return gBoxType == kMainBox ? KRGetCurrentPingDao() : nCurrBroadcast.load();
}

void CloseChannelPreview() {
  if (KRGetBroadcastStatus1()) KRKTVCloseBroadcast1();
}

void PreviewChannel(int channel) {
  if (channel == PreviewedChannel()) return;
  gSelItemForBrodcastPre = channel;
  CloseChannelPreview();
  if (channel == RelayedChannel()) return;
  if (gpBroadcast.empty() && GetVideo1Status() == kPaused) PressPlaybackBar(BOTTOMPANEL_PAUSE);
  OpenOnSecond(channel);
}

void RelayPreviewedChannel() {
  if (const char* reason = WhyNoRelay()) return KRDebugFunction(kLog, __LINE__, reason);
  if (!gpBroadcast.empty() && RecordsOrPlaysBack()) return TellGuest("正在录音，不可切换到电视", kFailure);
  const int channel = PreviewedChannel();
  CloseChannelPreview();
  if (OpenOnMain(channel)) {
    nCurrBroadcast = channel;
    TellRoom(kRelayStarts);
  } else {
    DebugLog(kLog, __LINE__, "channel %d can't be relayed", channel);
    OpenOnSecond(channel);
  }
  RestartPlaybackBar();
}

void StopRelay() {
  if (gBoxType != kMainBox) {
    KRSetInBroadcast(0);
    KRSetBroadcastStatus(0);
  } else if (KRGetBroadcastStatus()) {
    KRKTVCloseBroadcast();
    KRSetInBroadcast(0);
    KRKtvNext();
  }
  if (gBoxType == kMainBox && RecordsOrPlaysBack()) return;
  PreviewAgain(nCurrBroadcast);
  TellRoom(kRelayStops);
  RestartPlaybackBar();
}

void FollowEndOfRelay() {
  if (TopOf(gpCurClientView) == kBroadcastPage && !RecordsOrPlaysBack()) PreviewAgain(gSelItemForBrodcastPre);
}

bool StepRelayVolume(bool isLouder) {
  constexpr int kLouderLight = 4, kSofterLight = 5;
  if (nCurrBroadcast < 1) return true;
  if (!isLouder && IsPlayingBack()) {
    KRDebugFunction(kLog, __LINE__, "no lower volume while a recording plays");
    return false;
  }
  if (gBoxType != kMainBox) {
    STBSendInfo(kVolumeNotice, isLouder);
  } else {
    isLouder ? KR_BroadcastIncreaseVolume() : KR_BroadcastDecreaseVolume();
    SendLight(isLouder ? kLouderLight : kSofterLight);
  }
  return true;
}

}  // namespace ktv
