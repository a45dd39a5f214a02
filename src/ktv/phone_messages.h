// Messages from guests' phones, and the lists of advertisement videos.
#pragma once

namespace ktv {

// Append one advertisement video to the between-song or the mid-song list: 1, or 0 when its address is refused.
int OnlineAdInfoListInsert(int played, int nAdType, int nAdPlayType, int nAdVideoNextType, int nAd_ID, int nAdTime,
                           int nStartTime, int nIntervalTime, int nListIntervalTime, int nAd_X, int nAd_Y,
                           const char* szAdUrl);
int OnlineMidAdVideoInfoListInsert(int played, int nAdType, int nAdPlayType, int nAdVideoNextType, int nAd_ID,
                                   int nAdTime, int nStartTime, int nIntervalTime, int nListIntervalTime, int nAd_X,
                                   int nAd_Y, const char* szAdUrl);

}  // namespace ktv
