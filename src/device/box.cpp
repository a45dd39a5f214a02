/*
 * Gives the box's shared settings and room state their storage and the values they hold until
 * something overwrites them. The atomics have constant initial values and a constexpr constructor,
 * so they are ready before dynamic initialisation in other files runs. Each atomic stands alone:
 * two of them read one after the other may belong to different moments.
 */
#include "device/box.h"

#include "device/tv_places.h"

namespace ktv {

SharedInt gBoxType{kMainBox};
// Plain bytes, not atomic: writing such a text while another thread reads it is a data race. 18
// bytes hold the longest dotted IPv4 address, 15 characters, and its zero.
char m_szMyIP[18] = {};
char m_szRealIP[18] = {};
char gDBSvrip[18] = {};
char gszRecordSvrIP[18] = {};
char gszViZaDestIp[64] = {};
SharedInt gDebugEnable{0};
SharedInt gNotCheckPanel{0};
SharedInt gScreenScaleOffset{100};
SharedInt gnPublicSetting{0};
SharedInt gnVerIsTamsel{0};
SharedInt gnIsLumaris{0};
SharedInt gInitVol{90};
SharedInt gnMaxMic{90};
SharedInt gnInitMic{45};
SharedInt gnADIntervalSongs{0};
SharedInt gnNextMediaStillPlayAD{0};
SharedInt gKtvnextAccompanyModel{0};
SharedInt gnOsdShowLoopPicTime{0};
// Starts at -1 because 0 would itself be a volume.
SharedInt gnUserSetNotChangeVol{-1};
SharedInt gnDamStopWaitTime{200};
SharedInt gnSetSTBTone{0};
char gzWavMp3FilePath[256] = {};
SharedInt bDanRuAudio{0};
SharedInt gnDanRuTime{2};
SharedInt gnLockPicShowTime{10};
SharedInt gAdjustBrightness{0};
SharedInt gCardNumFilter{0};
SharedInt gnKtvYinXiaoKeepShowingFlag{0};
SharedInt gOpenScore{0};
SharedInt gnHwMoviePlayer{0};
SharedInt gnDisableDisco{0}, bDiscoPassWord{0};
SharedInt gnDisableHouseCode{0};
SharedInt gnMicUseNum{0};
SharedInt gnDefineColorIndex{0};
SharedInt gnRevelnst{0}, gnLightController{0}, gnSmartDevice{0};
SharedInt gnJovimarNo2Speed{0};
SharedInt gnUseCard{0};
SharedInt gnCardType{0};
SharedInt gnVLN{0};
SharedInt gnAudioChannel{0};
SharedInt gnShowCancelCall{0};
SharedInt gnUseSerialPanel{0};
SharedInt gnIsAutoTune{0};
SharedInt gnNotUseSoftCallWaiter{0};
SharedInt gnRecgRange{6};
char gDNSIP[18] = {};
char gShowUserSongIp[32] = {};
char gDamSongSrvIp[32] = {};
char gszRMSvrIP[18] = {};
SharedInt gHDMI{0};
SharedInt gHDMIOutPutMode{0};
// Until this is written, a test for 480 and a test for 720 both fail.
SharedInt gnResolution{0};
SharedInt gnDouble{0};
// From here to the last TVWXCODE value these are plain integers, without the protection between
// threads that SharedInt gives.
int32_t KROSDWIDTH = 720, KROSDHEIGHT = 480;
int32_t OSDPOS = 570, OSDPOSY = 30, VOLOSDPOS = 540, VOLOSDPOSY = 30, VOLOSDPOSDIG = 635, VOLOSDPOSDIGY = 40,
        VOLOSDPOSDIG1 = 650, VOLOSDPOSDIG1Y = 40;
int32_t FILLRECT2LEFT = 540, FILLRECT2TOP = 30, FILLRECT2RIGHT = 170, FILLRECT2BOTTOM = 70, GRADELEFT = 220,
        GRADETOP = 155;
int32_t WORD_WIDTH = 396, WORD_HEIGHT = 30, BACK_WIDTH = 432, BACK_HEIGHT = 44;
// 1272 lies beyond the 720 of KROSDWIDTH, so these starting values belong to a larger picture than
// that one.
int32_t TVOSDWXCODEPAOPAOSTARTX = 1272, TVOSDWXCODEPAOPAOSTARTY = 449, TVWXCODEWIDTH = 505,
        TVWXCODEHEIGHT = 307;
int32_t TVWXCODEFROGSTARTX = 298, TVWXCODEFROGSTARTY = 48, TVWXCODEPAOPAOWIDTH = 298,
        TVWXCODEPAOPAOHEIGHT = 269;
int32_t TVWXCODEPAOPAOSTARTX = 0, TVWXCODEPAOPAOSTARTY = 0, TVWXCODEHEADSTARTX = 81, TVWXCODEHEADSTARTY = 22;
int32_t TVWXCODEHEADWIDTH = 124, TVWXCODEHEADHEIGHT = 124, TVWXCODELOGOSTARTX = 68, TVWXCODELOGOSTARTY = 110;
int32_t TVWXCODEFONTSTARTX = 52, TVWXCODEFONTSTARTY = 159, TVWXCODEFONTSIZE = 26, TVWXCODELINENUM = 7;
int32_t TVWXCODELVSTARTX = 112, TVWXCODELVSTARTY = 225;
SharedInt giUseInternetVersion{1};
SharedInt gnIsDrawPic{0};
SharedInt gnTouchState{0}, nRedPacketTime{0};
SharedInt gFireStatus{0};
SharedInt nFireAlarm{0}, gDelayFire{0};
SharedInt gbNeedPlayed{0};
SharedInt gbKTVError{0};
SharedInt gnIsChangeSkin{0};
SharedInt gdwTCount{0};

}  // namespace ktv
