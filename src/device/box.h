// What box this is, its settings and the state of its room: values that the lowest folders read and the
// start-up and the room commands write. Words that several threads share are atomic.
#pragma once

#include <atomic>
#include <cstdint>

namespace ktv {

using SharedInt = std::atomic<int32_t>;

enum BoxType : int32_t { kMainBox = 1, kClientBox = 2 };

// ---- Who and where
extern SharedInt gBoxType;       // kMainBox or kClientBox
extern char m_szMyIP[18];        // the room's address, sent in every query; on a client box the main box's
extern char m_szRealIP[18];      // this box's own address
extern char gDBSvrip[18];        // database server of the setting SERVER
extern char gszRecordSvrIP[18];  // record server, empty: no recording
extern char gszViZaDestIp[64];   // display and light controller that receives texts on port 4322

// ---- Settings
extern SharedInt gDebugEnable;        // non-zero: the log is broadcast
extern SharedInt gNotCheckPanel;      // calibration of the touch panel
extern SharedInt gScreenScaleOffset;  // per cent of the TV picture
extern SharedInt gnPublicSetting;
extern SharedInt gnVerIsTamsel;  // the Tamsel edition
extern SharedInt gnIsLumaris;    // the Lumaris edition, which no setting chooses
extern SharedInt gInitVol;       // first music volume
extern SharedInt gnMaxMic;
extern SharedInt gnInitMic;
extern SharedInt gnADIntervalSongs;  // songs between two advertisement videos
extern SharedInt gnNextMediaStillPlayAD;
extern SharedInt gKtvnextAccompanyModel;  // a new song starts with the accompaniment
extern SharedInt gnOsdShowLoopPicTime;    // seconds between the idle pictures, 0 off
extern SharedInt gnUserSetNotChangeVol;   // fixed volume of the user's volume keys, -1 none
extern SharedInt gnDamStopWaitTime;       // milliseconds that a partner video takes to stop
extern SharedInt gnSetSTBTone;            // the decoder shifts the key
extern char gzWavMp3FilePath[256];        // the server's folder of audio files
extern SharedInt bDanRuAudio;             // songs fade in
extern SharedInt gnDanRuTime;             // seconds of the fade

extern SharedInt gnLockPicShowTime;  // seconds between lock pictures of a closed room
extern SharedInt gAdjustBrightness;  // brightness buttons of the light board
extern SharedInt gCardNumFilter;
extern SharedInt gnKtvYinXiaoKeepShowingFlag;                   // the sound-effect badge stays
extern SharedInt gOpenScore;                                    // singing is scored from the start
extern SharedInt gnHwMoviePlayer;                               // a projector film player is attached
extern SharedInt gnDisableDisco;                                // the dance theme is closed
extern SharedInt bDiscoPassWord;                                // 1: staff open it
extern SharedInt gnDisableHouseCode;                            // the room code is not shown
extern SharedInt gnMicUseNum;                                   // microphones shown
extern SharedInt gnDefineColorIndex;                            // highlight colour, 0 green to 8
extern SharedInt gnRevelnst, gnLightController, gnSmartDevice;  // which device is on the effect line
extern SharedInt gnJovimarNo2Speed;
extern SharedInt gnUseCard;         // card reader: 1 on the key port, 2 on the serial port
extern SharedInt gnCardType;        // 1 magnetic stripe, 0 proximity
extern SharedInt gnVLN;             // pictures between the songs
extern SharedInt gnAudioChannel;    // 5.1 sound is passed on
extern SharedInt gnShowCancelCall;  // a staff call can be cancelled
extern SharedInt gnUseSerialPanel;
extern SharedInt gnIsAutoTune;
extern SharedInt gnNotUseSoftCallWaiter;
extern SharedInt gnRecgRange;  // pixels after which a touch is a drag
extern char gDNSIP[18];
extern char gShowUserSongIp[32];
extern char gDamSongSrvIp[32];  // external karaoke player
extern char gszRMSvrIP[18];     // remote score server

// ---- The TV picture
extern SharedInt gHDMI;            // lines: 0, 1, 720 or 1080
extern SharedInt gHDMIOutPutMode;  // 0 none, 1 720p, 2 1080p, 3 1080i
extern SharedInt gnResolution;     // 480 or 720
extern SharedInt gnDouble;         // 3: full-screen video on the panel

// ---- The venue
extern SharedInt giUseInternetVersion;  // 0: no community functions (client boxes)
extern SharedInt gnIsDrawPic;           // the service server's attract pictures are used

// ---- The room
extern SharedInt gnTouchState;    // 1: a finger is on the panel
extern SharedInt nRedPacketTime;  // idle seconds after which red packets are offered, 0: there are none
extern SharedInt gFireStatus;     // 1: the start ended at the fire alarm
extern SharedInt nFireAlarm;      // there is a fire
extern SharedInt gDelayFire;      // its alarm came while the box was starting
extern SharedInt gbNeedPlayed;    // 1: positions in the song queue count the songs that were sung too
extern SharedInt gbKTVError;      // code of the error picture, 0 none
extern SharedInt gnIsChangeSkin;  // 1 or 2 while the skin changes: no touches
extern SharedInt gdwTCount;       // second of the guests' last touch

}  // namespace ktv
