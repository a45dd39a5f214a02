// Advertisements from the service server.
#pragma once

#include <cstdint>

namespace ktv {

struct OnlineAdItem {
  int32_t type;  // 0 video, 1 gif, 2 image
  char reserved1[16];
  int32_t nAd_ID;
  int32_t nAdVideoNextType;
  int32_t nAdTime;
  int32_t nStartTime;
  int32_t nIntervalTime;
  int32_t nListIntervalTime;
  int32_t nAd_X, nAd_Y;
  char szAdUrl[256];
  char szAdUrl_Small[256];
  int32_t reserved2;
};

constexpr int kCaptionLines = 16;
struct AdCaptionInfo {
  int32_t lineCount;
  int32_t reserved;
  char lines[kCaptionLines][128];  // GBK
};
// What the TV shows at the start and at the end of a song. Read them through the copies.
extern AdCaptionInfo gAdCaptionStartInfo, gAdCaptionEndInfo;
AdCaptionInfo AdCaptionAtStart();
AdCaptionInfo AdCaptionAtEnd();
void ClearAdCaptions();

// Asks the service server: 0 videos between the songs of an open room, 1 of a closed one, 2 those within a
// song, 4 captions.
bool GetOnlineAdVideoList(int mode);  // false: nobody has answered, what was known stays
// A heap array for the caller; its length, -1 when nobody has answered.
int GetVgaInPageAdList(OnlineAdItem** items, int roomType);

// Start their threads, on the main box: the list of videos within a song each half hour, and the reports of
// what was shown.
void GetOnlieMidAdVideoThead();
void KRSaveADUpdateThread();

// Both take the JSON text (GBK, heap) over and free it; *text is null afterwards.
// kind 0, 1: videos go to the between-song list; 2: to the mid-song list (the caller holds the list's lock);
// 3, 5: *text is then a heap array of OnlineAdItem that the caller frees. Result: the reply's "total".
int ParseOnlineVideoAdListJsonString(char** text, int kind);
int ParseOnlineAdCaptionListJsonString(char** text, int kind);  // the number of captions

}  // namespace ktv
