// What may be shown before the next song of the queue.

#include <cstring>
#include <optional>
#include <string>
#include <utility>

#include "device/gbk.h"
#include "device/log.h"
#include "ktv/confession.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/engine_parts.h"
#include "ktv/net/media_paths.h"
#include "ktv/play_state.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/song_list.h"
#include "ktv/room_slots.h"
#include "ktv/song_events.h"

namespace ktv {

static constexpr char kLog[] = "ktv/ktv";

void BeginVideo(VideoPtr video, PlayingVideo playing, int playType) {
  const bool isBroadcast = playType == VIDEO_NONE;
  const auto entry = playing == PLAYING_SONG && !isBroadcast ? GetPlayingMediaNode() : std::nullopt;
  hKtvVideo.Put(std::move(video));
  SayWhatPlays({playing, playType, entry ? entry->entryNo : 0});
  gKtv.mKtvPlaying = 1;
}

bool PlayUrl(const std::string& url, PlayingVideo playing, int playType) {
  gbk::Copy(gszVideoUrl, url);
  VideoPtr video = KRKtvVideoCreate(url.c_str(), 0, 0, nullptr, nullptr, 0, playType);
  if (!video) {
    DebugLog(kLog, __LINE__, "%s does not play", url.c_str());
    return false;
  }
  BeginVideo(std::move(video), playing, playType);
  return true;
}

bool CountdownIsDue() { return strnlen(gszCountDownVideoAddr, sizeof gszCountDownVideoAddr) > 10; }

namespace {

void ForgetConfession() {
  SetConfessingFlag(0);
  SetConfessSecVideoFlag(0);
}

bool PlayConfessionSecondVideo() {
  if (GetConfessSecVideoFlag() != SONGPLAY_CONFESS2) {
    ForgetConfession();
    return false;
  }
  auto record = ConfessingData();
  if (!record || !GetConfessingFlag() || !record->secondVideo[0] || !record->secondVideoPath[0]) {
    ForgetConfession();
    SayNothingPlays();
    KRDebugFunction(kLog, __LINE__, "Confess sec video play error !!　path error !! ....\n");
    return false;
  }
  SayWhatOpens(SONGPLAY_CONFESS2);
  gRoomSlots.confessionNames(false);
  if (PlayUrl(ServerAddress(kDiskPath, record->secondVideoPath), PLAYING_CONFESSION, SONGPLAY_CONFESS2)) {
    gRoomSlots.confessionNames(true);
    SetConfessSecVideoFlag(0);
    KRDebugFunction(kLog, __LINE__, "Confess sec video play sucess ....\n");
    return true;
  }
  ForgetConfession();
  SayNothingPlays();
  KRDebugFunction(kLog, __LINE__, "Confess sec video play error  ....\n");
  return false;
}

// Opens an advertisement of a list. The list is not held meanwhile, so the entry is looked at again
// afterwards. It counts as playing from the start: a short one may have ended before the opening returns.
struct AdList {
  OnlineAdInfo*& current;
  void (*enter)();
  void (*leave)();
};
const AdList kBetweenSongs{gpOnlineAdInfo, EnterOnlineAdInfoMsgCrtSec, LeaveOnlineAdInfoMsgCrtSec};
const AdList kWithinSongs{gpMidVideoVideoInfo, EnterOnlineMidAdVideoInfoMsgCrtSec,
                          LeaveOnlineMidAdVideoInfoMsgCrtSec};

bool PlayAdOf(const AdList& list, OnlineAdInfo* chosen, const std::string& url) {
  if (PlayUrl(url, PLAYING_OTHER, VIDEO_ONLINEAD)) return true;
  list.enter();
  if (list.current == chosen) {
    chosen->playing = chosen->nPlayedTime = 0;
    list.current = chosen->next;
  }
  list.leave();
  return false;
}

bool PlayWelcome() {
  return gnOpenRoomFirstPlay.exchange(0) == 1 &&
         PlayUrl(ServerAddress(kOpenRoomPath, "welcome.mpg"), PLAYING_OTHER, VIDEO_WELCOME);
}

bool PlayCountdown() {
  bool plays = CountdownIsDue() && PlayUrl(gszCountDownVideoAddr, PLAYING_COUNTDOWN, VIDEO_COUNTDOWN);
  gszCountDownVideoAddr[0] = 0;
  return plays;
}

bool PlayGameResult(int endedType) {
  if (endedType == VIDEO_GAMERESULT) SayNothingPlays();
  if (endedType != SONGPLAY_GAME) return false;
  SayWhatOpens(VIDEO_GAMERESULT);
  std::string url = ServerAddress(kSongPath, Tell(gSongEvents.gameOil) < 1 ? "fail.mpg" : "score.mpg");
  VideoPtr video = KRKtvVideoCreateCircle(url.c_str(), 0, 0, nullptr, nullptr, 0);
  if (video) BeginVideo(std::move(video), PLAYING_NONE, VIDEO_GAMERESULT);
  return hKtvVideo.Id() != 0;
}

}  // namespace

bool PlayOnlineAd() {
  while (gnADVideoPlayStates == 1) {
    std::string url;
    EnterOnlineAdInfoMsgCrtSec();
    if (!gpOnlineAdInfo) gpOnlineAdInfo = GetOnlineAdInfoNextMsg();
    OnlineAdInfo* chosen = gpOnlineAdInfo && !gpOnlineAdInfo->played ? gpOnlineAdInfo : nullptr;
    if (chosen) {
      url = ServerAddress(kDiskPath, chosen->szAdUrl);
      chosen->playing = chosen->played = 1;
    }
    gnADVideoPlayStates = chosen ? 2 : 3;  // a list of pictures alone has nothing to play
    LeaveOnlineAdInfoMsgCrtSec();
    if (!chosen) return false;
    if (PlayAdOf(kBetweenSongs, chosen, url)) return true;
    gnADVideoPlayStates = gpOnlineAdInfo ? 1 : 3;
  }
  return false;
}

void PlayMidSongAd() {
  DebugLog(kLog, __LINE__, "gnMidVideoAdCount == %d,gnCurrentVideoPlayType == %d\n", MidVideoAdCount(),
           WhatPlays().type);
  if (MidVideoAdCount() <= 0 || !(NowPlays(VIDEO_SONG) || FilmOrPartnerPlays())) return;  // what has ended
  SayWhatOpens(VIDEO_ONLINEAD);
  EnterOnlineMidAdVideoInfoMsgCrtSec();
  if (!gpMidVideoVideoInfo) gpMidVideoVideoInfo = GetOnlineMidAdVideoInfoFirstMsg();
  OnlineAdInfo* chosen = gpMidVideoVideoInfo;
  std::string url = chosen ? ServerAddress(kDiskPath, chosen->szAdUrl) : "";
  if (chosen) chosen->playing = 1;
  LeaveOnlineMidAdVideoInfoMsgCrtSec();
  if (chosen) PlayAdOf(kWithinSongs, chosen, url);
}

bool PlayBeforeSongs(int endedType) {
  return PlayConfessionSecondVideo() || PlayOnlineAd() || PlayWelcome() || PlayCountdown() ||
         PlayGameResult(endedType);
}

}  // namespace ktv
