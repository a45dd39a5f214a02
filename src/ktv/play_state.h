// What is played, broadcast and advertised: values that the player reads and the windows, the start-up and the
// room commands set.
#pragma once

#include <string>
#include <vector>

#include "device/box.h"
#include "ktv/servers.h"

namespace ktv {

// ---- Hall broadcasts; the channels are loaded once, before the threads start
struct BroadcastChannel {
  char name[32];
  char ip[18];
  char port[10];
  int32_t state;
  std::string url;  // of RTSP channels
};
extern std::vector<BroadcastChannel> gpBroadcast;
extern SharedInt gIsRtspBroadcast;
extern SharedInt nCurrBroadcast;  // current channel, 0 none
extern SharedInt BroadCastType;

// ---- Videos between the songs; loaded once, before the threads start
extern std::vector<uint32_t> gpADInfo;  // media ids of advertisements
struct CustomVideoInfo {
  char head[36];
  char fileName[64];
};
static_assert(sizeof(CustomVideoInfo) == 100);
extern std::vector<CustomVideoInfo> gpCustomVideoInfo;
extern SharedInt gnCustomVideoIsPlay, gnCustomVideoIndex;
extern SharedInt gnOpenRoomFirstPlay;  // the welcome video is due
extern char gszCountDownVideoAddr[512];

// ---- The song
extern SharedInt gnIsCloudDownLoad;   // above 0: songs may be fetched from the cloud
extern char gszCurrentSongName[120];  // song to record
extern SharedInt gRecordSongLangID;
extern SharedInt gSelectedCount;  // client box: entries of the main box's last list
extern SharedInt gnDownLoadingMsgIsShow;
extern SharedInt gnIsLyricVisible, gnIsTransLyricVisible, gnYinXiaoLastShowFlag;

// ---- The venue's folder of skins and pictures on its web server
extern SharedAddress gpVersionPath;

// ---- Payments and pages
extern char gpAlipayOrderCurNo[128];
extern char gszGreetingMsg[1024];
extern SharedInt gnCurrentModuleID, gnSearchID;  // page from which a song is chosen

// ---- Videos, pictures and songs from guests' phones
struct MobilePicMsg {
  std::string files;  // separated by "|"
  std::vector<int32_t> sizes;
  std::string id;
  int32_t nFileCount = 0;
  int32_t nCurIndex = 0;
  size_t splitPosition = 0;
  int32_t originType = 0;
};
extern MobilePicMsg gMobileMovieMsg;  // written by the message thread before it starts the phone's video

struct MobileMVMsg {
  MobilePicMsg pictures;
  std::string serial, lyricUrl, songName, singers;
};
extern MobileMVMsg gMobileMVMsg;  // written by the message thread before it queues the phone's song

}  // namespace ktv
