#include "ktv/play_state.h"

#include "ktv/room_slots.h"
#include "ktv/song_events.h"

namespace ktv {

std::vector<BroadcastChannel> gpBroadcast;
SharedInt gIsRtspBroadcast{0}, nCurrBroadcast{0}, BroadCastType{0};

std::vector<uint32_t> gpADInfo;
std::vector<CustomVideoInfo> gpCustomVideoInfo;
SharedInt gnCustomVideoIsPlay{0}, gnCustomVideoIndex{0}, gnOpenRoomFirstPlay{0};
char gszCountDownVideoAddr[512] = {};

SharedInt gnIsCloudDownLoad{0}, gRecordSongLangID{0}, gSelectedCount{0}, gnDownLoadingMsgIsShow{0};
char gszCurrentSongName[120] = {};
SharedInt gnIsLyricVisible{0}, gnIsTransLyricVisible{0}, gnYinXiaoLastShowFlag{0};

SharedAddress gpVersionPath;

char gpAlipayOrderCurNo[128] = {};
char gszGreetingMsg[1024] = {};
SharedInt gnCurrentModuleID{0}, gnSearchID{0};

MobilePicMsg gMobileMovieMsg;
MobileMVMsg gMobileMVMsg;

SongEvents gSongEvents = {};
RoomSlots gRoomSlots = {};

}  // namespace ktv
