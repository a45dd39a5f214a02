// What is played, broadcast and advertised: values that the player reads and the windows, the start-up and
// the room commands set.
#pragma once

#include <string>
#include <vector>

#include "device/box.h"
#include "ktv/net/servers.h"

namespace ktv {

struct EventObject;

// ---- What plays
struct PlaybackState {
  SharedInt AppRunMode, ScreenMode;  // run mode 1: a song's end starts the next one
  SharedInt VideoStatus;   // 5 before the first video, 1 playing, 2 paused, 3 fast forward, 4 fast backward
  SharedInt AudioChannel;  // 0 vocal, 1 accompaniment, 2 cycling through the streams
  SharedInt VocalTrack, AccompanyTrack, AudioTrack;
  SharedInt CurrentVolume, CurrentBroadcastVolume, Mp3Volume;
  SharedInt DataBaseVolume;  // 1 to 10: the song's own level
  SharedInt MicVolume;
  SharedInt YinDiao;  // key shift in semitones
  SharedInt SecondVolume;
  SharedInt IsVideoOpen, Mute;
  SharedInt StaticShowVolume;
  EventObject* OSDEvent;  // set after every change of OSDType
  std::atomic<uint32_t> OSDType;
};
extern PlaybackState info;   // main decoder
extern PlaybackState info1;  // second decoder

// Play type of an entry. While the entry plays, WhatPlays() has most of them too.
enum SongPlay : int32_t {
  SONGPLAY_SONG = 0,
  SONGPLAY_MOVIE = 22,
  SONGPLAY_URLMOVIE = 23,
  SONGPLAY_DOWNLOAD = 24,
  SONGPLAY_MAKEMV = 25,
  SONGPLAY_DAMSONG = 26,
  SONGPLAY_MEDLEY = 27,
  SONGPLAY_GAME = 28,
  SONGPLAY_SMMOVIE = 30,
  SONGPLAY_CONFESS = 31,
  SONGPLAY_CONFESS2 = 32,
};

extern SharedInt nPlayingVideoType1;    // on the second decoder, as now_playing.h has it of the main one
extern SharedInt gnISAutoNextSong;      // the last song ended by itself
extern SharedInt gnReplayFlag;          // the medley that plays is to start again
extern SharedInt gnSelectedIsHaveSong;  // the last look into the queue found something
extern SharedInt gbIsClearRoom;         // the room has just been cleared
extern SharedInt gCanBroadcast;         // 0 while a video starts: no switch to a hall broadcast
extern SharedInt gnIsVideoStart, gnIsTransVideoStart;
extern SharedInt gnIsPauseOrPlay;        // 1 playing, 2 paused
extern std::atomic<uint32_t> gStartPts;  // tick of the first picture, 0 before it
extern SharedInt gnReStartPlayTVAD, gnVLNIsShow, gnOsdIsOpengl;
extern SharedInt gnIsMakeMV;  // 1 a guest's picture video is due, 2 it plays
extern SharedInt gnCanRecordAndAddToDatabase;
extern SharedInt gnIsAutoRecord;  // the record server records every song
extern SharedInt gbUseMark;       // scoring marks are configured

// ---- Advertisements
extern SharedInt gnADVideoPlayStates;  // 0 the opened room shows them until its first command, 1 due, 2 one
                                       // plays, 3 none are left
extern SharedInt gnDestroyADKtvvideo;
extern SharedInt gIntervalSongs, gnNextSongADIndex;
extern char gszVideoUrl[128];  // of the last advertisement or special video

// ---- Films
extern SharedInt gIsMovieOpenErrorFlag;
extern SharedInt gnMovieTotalTimeLength, gnMovieRepeatTimeLength, gnMovieID, gnMovieVolumePercent;
extern std::atomic<uint32_t> gnMovieViewTime, gnSMMovieFirstPts, gnMoviePtsJumpSave;
extern SharedInt ShowMovieProgressBarThreadExit;   // 0: the progress bar on the panel ends
extern std::atomic<int64_t> gnCurrentMovieLength;  // bytes shown
extern char gszMovieName[256];
extern SharedInt gpLastChannel;  // 1 the box is in song mode, 2 in film mode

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
extern SharedInt gnCustomVideoIsPlay, gnCustomVideoIndex, gnCustomVideoPlayTimes;
extern SharedInt gnADIndex;            // next entry of gpADInfo
extern SharedInt gnOpenRoomFirstPlay;  // the welcome video is due
extern char gszCountDownVideoAddr[512];

// ---- The song
extern SharedInt gnIsCloudDownLoad;  // above 0: songs may be fetched from the cloud
extern SharedInt gSelectedCount;     // client box: entries of the main box's last list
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
