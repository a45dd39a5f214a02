/*
 * Gives storage and starting values to what the player, the windows and the room commands share
 * about playback, advertisements, films, broadcasts and guests' phones, and contains no logic. The
 * text buffers, vectors and phone messages have no lock beside them, so whoever fills one must be
 * done before another thread reads it.
 */
#include "ktv/play_state.h"

#include "ktv/room_slots.h"
#include "ktv/song_events.h"

namespace ktv {

SharedInt nPlayingVideoType1{0};
SharedInt gnISAutoNextSong{0}, gnReplayFlag{0}, gnSelectedIsHaveSong{0}, gbIsClearRoom{0};
SharedInt gCanBroadcast{1}, gnIsVideoStart{0}, gnIsTransVideoStart{0}, gnIsPauseOrPlay{0};
std::atomic<uint32_t> gStartPts{0};
SharedInt gnReStartPlayTVAD{0}, gnVLNIsShow{0}, gnOsdIsOpengl{0}, gnIsMakeMV{0},
    gnCanRecordAndAddToDatabase{0};
SharedInt gnIsAutoRecord{0}, gbUseMark{0};

// The play state starts at 3, none left, so no advertisement is due until other code sets it to 0
// or 1.
SharedInt gnADVideoPlayStates{3}, gnDestroyADKtvvideo{0}, gIntervalSongs{0}, gnNextSongADIndex{1};
// Takes an address of at most 127 characters and its closing zero.
char gszVideoUrl[128] = {};

SharedInt gIsMovieOpenErrorFlag{0}, gnMovieTotalTimeLength{0}, gnMovieRepeatTimeLength{0}, gnMovieID{0};
SharedInt gnMovieVolumePercent{0}, gpLastChannel{0};
SharedInt ShowMovieProgressBarThreadExit{0};
std::atomic<uint32_t> gnMovieViewTime{0}, gnSMMovieFirstPts{0}, gnMoviePtsJumpSave{0};
std::atomic<int64_t> gnCurrentMovieLength{0};
char gszMovieName[256] = {};

std::vector<BroadcastChannel> gpBroadcast;
SharedInt gIsRtspBroadcast{0}, nCurrBroadcast{0}, BroadCastType{0};

std::vector<uint32_t> gpADInfo;
std::vector<CustomVideoInfo> gpCustomVideoInfo;
SharedInt gnCustomVideoIsPlay{0}, gnCustomVideoIndex{0}, gnCustomVideoPlayTimes{0}, gnADIndex{0};
SharedInt gnOpenRoomFirstPlay{0};
char gszCountDownVideoAddr[512] = {};

SharedInt gnIsCloudDownLoad{0}, gSelectedCount{0}, gnDownLoadingMsgIsShow{0};
SharedInt gnIsLyricVisible{0}, gnIsTransLyricVisible{0}, gnYinXiaoLastShowFlag{0};

SharedAddress gpVersionPath;

char gpAlipayOrderCurNo[128] = {};
char gszGreetingMsg[1024] = {};
SharedInt gnCurrentModuleID{0}, gnSearchID{0};

MobilePicMsg gMobileMovieMsg;
MobileMVMsg gMobileMVMsg;

SongEvents gSongEvents = {};
RoomSlots gRoomSlots;

}  // namespace ktv
