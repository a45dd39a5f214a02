#include "ktv/engine/broadcast.h"

#include "device/box.h"
#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/engine_parts.h"
#include "ktv/live_camera.h"
#include "ktv/play_state.h"
#include "ktv/player/network_video.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/playback.h"
#include "ktv/player/second_video.h"
#include "ktv/room/notices.h"
#include "ktv/room_slots.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr int kCommonChannel = 2;

const BroadcastChannel* Configured(int channel) {
  const size_t entry = channel > 0 ? static_cast<size_t>(channel) - 1 : 0;
  return entry < gpBroadcast.size() ? &gpBroadcast[entry] : nullptr;
}

// Phones send channel numbers: one that the venue has not must leave everything as it is.
bool CanPlay(int channel) {
  const BroadcastChannel* configured = Configured(channel);
  if (!gIsRtspBroadcast) return configured || gpBroadcast.empty();
  if (configured && !configured->url.empty()) return true;
  DebugLog(kLog, __LINE__, "gpBroadcast[%d].rtspUrl == NULL", channel - 1);
  return false;
}

void CloseMain() {
  if (hKtvVideo) ResumeToClose();
  KRKtvVideoDestroy(hKtvVideo.Take());
  SayNothingPlays();
  if (!PhoneVideoIsBesideSong()) CloseNetVideo(ClosingFor::kBroadcast);
}

int Begin(VideoPtr video, PlayingVideo kind) {
  if (!video) return 0;
  BeginVideo(std::move(video), kind, VIDEO_NONE);
  return 1;
}

// A channel that did not open must not stay chosen: every later video would try it again.
int BeginOnMain(VideoPtr video) {
  if (!video) ForgetBroadcast(kMainDecoder);
  const int begins = Begin(std::move(video), PLAYING_SONG);
  TellWhatPlays();
  return begins;
}

VideoPtr OpenOnMain(int channel) {
  return gIsRtspBroadcast ? KRKtvRtspVideoCreate(kMainDecoder, Configured(channel)->url)
                          : KRKtvVideoCreate(nullptr, 0, 0, nullptr, nullptr, 0);
}

VideoPtr OpenOnSecond(int channel) {
  return gIsRtspBroadcast ? KRKtvRtspVideoCreate(kSecondDecoder, Configured(channel)->url)
                          : KRKtvVideoCreate1(nullptr, 0, 0, nullptr, 0);
}

bool BeginOnSecond(int channel) {
  LockGuard engine(gKtv.mKtvLock);
  if (!CanPlay(channel) || nPlayingVideoType1 == PLAYING_NONE || PhoneVideoIsBesideSong()) return false;
  if (LivePictureIsOn()) return false;  // a preview would take its window off the TV
  EndPreview();
  KRSetCurrentPingDao2(channel);
  VideoPtr video = OpenOnSecond(channel);
  nPlayingVideoType1 = video ? PLAYING_SONG : PLAYING_NONE;
  if (!video) {
    ForgetBroadcast(kSecondDecoder);
    return false;
  }
  hKtvVideo1.Put(std::move(video));
  return true;
}

// With the engine lock held.
void CloseSecond() {
  KRBroadcastVideoDestroy1(hKtvVideo1.Take());
  gRoomSlots.broadcastHasChanged();
  KRSetCurrentPingDao1(0);
}

}  // namespace

int KRKTVBroadcastTV(int channel) {
  LockGuard engine(gKtv.mKtvLock);
  if (!CanPlay(channel)) return 0;
  CloseSportRelay(ClosingFor::kBroadcast);
  if (KRGetBroadcastStatus() || WhatPlays().place == PLAYING_NONE) return 0;
  CloseMain();
  KRSetCurrentPingDao3(channel);
  return BeginOnMain(OpenOnMain(channel));
}

int KRKTVBroadcastMTV(int channel) {
  if (!BeginOnSecond(channel)) return 0;
  // As the pause key does it, so that scorer, lights and phones go on with the song.
  if (hKtvVideo && !gKtv.mKtvPlaying) KRKtvPause();
  return 1;
}

int KRKTVBroadcast() {
  LockGuard engine(gKtv.mKtvLock);
  if (KRGetBroadcastStatus() || WhatPlays().place == PLAYING_NONE) return 0;
  CloseMain();
  KRSetCurrentPingDao(kCommonChannel);
  return BeginOnMain(KRKtvVideoCreate(nullptr, 0, 0, nullptr, nullptr, 0));
}

int KRKTVCloseBroadcast() {
  LockGuard engine(gKtv.mKtvLock);
  KRBroadcastVideoDestroy(hKtvVideo.Take());
  gRoomSlots.broadcastHasChanged();
  KRSetCurrentPingDao(0);
  return 1;
}

int KRKTVCloseBroadcast1() {
  LockGuard engine(gKtv.mKtvLock);
  CloseSecond();
  return 1;
}

void EndedBroadcast1(VideoId video) {
  LockGuard engine(gKtv.mKtvLock);
  if (hKtvVideo1.Id() == video) CloseSecond();
}

int KRKTVNetSportEventLiveTV(const char* address) {
  LockGuard engine(gKtv.mKtvLock);
  if (!address || !*address || KRGetBroadcastStatus() || KRGetNetSportEventLiveStatus() ||
      WhatPlays().place == PLAYING_NONE) {
    KRDebugFunction(kLog, __LINE__, "no relay of live sport now");
    return 0;
  }
  CloseMain();
  const int playing = Begin(KRKtvNetSportLiveVideoCreate(address), PLAYING_SPORT);
  KRKtvRunCallback();
  TellWhatPlays();
  return playing;
}

void KRKTVCloseNetSportEventLive() { KRKtvNetSportLiveVideoDestroy(hKtvVideo.Take()); }

void ForgetBroadcast(int decoder) {
  if (decoder == kMainDecoder) {
    const bool wasOpen = KRGetBroadcastStatus() != 0;
    KRSetBroadcastStatus(0);
    // Client boxes have their keys again. The notice names the broadcast's volume, so it goes first.
    if (wasOpen && gBoxType == kMainBox) STBSendInfo(28, 0);
    KRSetCurrentPingDao(0);
    KRSetInBroadcast(0);
  } else {
    KRSetBroadcastStatus1(0);
    KRSetCurrentPingDao1(0);
    KRSetInBroadcast1(0);
  }
}

// A broadcast that is an address ends in the same way.
void KRBroadcastVideoDestroy(VideoPtr video) { KRKtvRtspVideoDestroy(std::move(video)); }
void KRBroadcastVideoDestroy1(VideoPtr video) { KRKtvRtspVideoDestroy(std::move(video)); }

int SetCleanSign(int word) {
  gbIsClearRoom = 1;
  return word;
}
int GetCleanSign() { return gbIsClearRoom; }
int IsEnablePlayModeChange() { return 0; }

}  // namespace ktv
