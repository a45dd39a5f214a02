// Messages from guests' phones, and the lists of advertisement videos.
#pragma once

#include <cstdint>

namespace ktv {

// An advertisement video. The lists are read and changed with their lock held.
struct OnlineAdInfo {
  int32_t nAdType = 0;
  int32_t played = 0;   // between the songs: 1 shown or not playable; within a song: how often
  int32_t playing = 0;  // 1 on the screen
  int32_t nAdPlayType = 0, nPlayedTime = 0, nAd_ID = 0, nAdVideoNextType = 0, nAdTime = 0, nStartTime = 0;
  int32_t nIntervalTime = 0, nListIntervalTime = 0, nAd_X = 0, nAd_Y = 0;
  char szAdUrl[256] = {};
  char szAdUrl_Small[256] = {};
  OnlineAdInfo* next = nullptr;
};
extern OnlineAdInfo* gpOnlineAdInfo;       // the current one between the songs, or null
extern OnlineAdInfo* gpMidVideoVideoInfo;  // the current one within a song, or null
int MidVideoAdCount();                     // gnMidVideoAdCount
OnlineAdInfo* GetOnlineAdInfoNextMsg();    // the first that was not shown
OnlineAdInfo* GetOnlineMidAdVideoInfoFirstMsg();
void EnterOnlineAdInfoMsgCrtSec();
void LeaveOnlineAdInfoMsgCrtSec();
void EnterOnlineMidAdVideoInfoMsgCrtSec();
void LeaveOnlineMidAdVideoInfoMsgCrtSec();
void ReportOnlineAd(OnlineAdInfo* shown);  // hands it to the thread that tells the service server

// Append one advertisement video to the between-song or the mid-song list: 1, or 0 when its address is refused.
int OnlineAdInfoListInsert(int played, int nAdType, int nAdPlayType, int nAdVideoNextType, int nAd_ID, int nAdTime,
                           int nStartTime, int nIntervalTime, int nListIntervalTime, int nAd_X, int nAd_Y,
                           const char* szAdUrl);
int OnlineMidAdVideoInfoListInsert(int played, int nAdType, int nAdPlayType, int nAdVideoNextType, int nAd_ID,
                                   int nAdTime, int nStartTime, int nIntervalTime, int nListIntervalTime, int nAd_X,
                                   int nAd_Y, const char* szAdUrl);

}  // namespace ktv
