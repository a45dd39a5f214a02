// Messages from guests' phones, and the lists of advertisement videos.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "device/box.h"

namespace ktv {

struct EventObject;

// ---- Messages from phones

struct PhoneVoiceMsg {
  int32_t nMsgType = 0;  // 1 picture, 2 voice, 3 text, 4 video
  std::string MsgTime, Appid, UserId, UserName, UserPic, AppPic;
  std::string Addr;  // of the voice or picture file
  std::string TextInfo;
  int32_t nOriginType = 0;  // who sent it; the lists are filtered by it
  int32_t nMsgType1 = 0;
  std::string Addr1;  // of a second file
  uint32_t ShowTime = 0;
};
extern PhoneVoiceMsg gSingleNodeForLive;  // who shows live pictures from a phone; for the message thread
extern EventObject* PhoneMsgPlayEvent;    // a new message waits and none is shown
constexpr int kAllPhoneMessages = -1;     // the filter that lets every origin through

extern SharedInt gRejectiomFlg;  // 1: the room refuses phone messages

int IphoneVoiceListInsert(PhoneVoiceMsg message);  // 0: refused
int GetIphoneVoiceListCount(int origin);
int PhoneMessageChanges();  // grows with each: a full list keeps its count
std::optional<PhoneVoiceMsg> GetIphoneVoiceList(int n, int origin);  // from 0
int DeleteIphoneVoiceList(int n, int origin);                        // from 1
void ClearIPhoneVoiceMsg();
void FreephoneVoiceList();                         // the same
int IphoneVoiceListAddrGet(std::string& address);  // takes the first one out

// The player shows each message once, in order: the next one, or nothing when all were shown. It stays the
// current one (gpPhoneMsgCurrentNode) until the player asks again.
std::optional<PhoneVoiceMsg> NextPhoneMessage();

// For who looks at a message in its place: valid until the lock is released. Call nothing else of the list
// between.
void EnterPhoneMsgCrtSec();
void LeavePhoneMsgCrtSec();
const PhoneVoiceMsg* GetIphoneVoiceFirstMsg();  // or null

const char* GetRightName(const char* text);  // the extension with its dot, or null

// What phones are told
int STBSendIphoneVoice_PLAYFAILMSG();
int STBSendIphoneVoice_DELMSG(int index, int nDelType);
int STBSendIphoneVoice_PLAYMSG(int index, int nType);
int STBSendIphoneVoice_RejectiomFlgMSG(int flag);
int STBSendIphoneVoice_ALLMSG();
int STBSendIphoneVoice_CALLALLMSG();

// ---- Advertisement videos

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
bool OnlineAdPlays();                      // one that no guest may end is on the screen
extern SharedInt gnMidVideoAdCount;
int MidVideoAdCount();                   // gnMidVideoAdCount
OnlineAdInfo* GetOnlineAdInfoNextMsg();  // the first that was not shown
OnlineAdInfo* GetOnlineAdInfoFirstMsg();
OnlineAdInfo* GetOnlineMidAdVideoInfoNextMsg();
OnlineAdInfo* GetOnlineMidAdVideoInfoFirstMsg();
bool IsLastOnlineAd(const OnlineAdInfo* info);  // of the list between the songs
void DeleteOnlineAdInfoChain();                 // empties the list; nothing of it is current any more
void DeleteOnlineMidAdVideoInfoChain();
void EnterOnlineAdInfoMsgCrtSec();
int EnterOnlineAdInfoMsgCrtSecTry();  // 0: taken
void LeaveOnlineAdInfoMsgCrtSec();
void EnterOnlineMidAdVideoInfoMsgCrtSec();
void LeaveOnlineMidAdVideoInfoMsgCrtSec();
void ReportOnlineAd(OnlineAdInfo* shown);  // hands it to the thread that tells the service server

// Append one advertisement video to the between-song or the mid-song list: 1, or 0 when its address is
// refused.
int OnlineAdInfoListInsert(int played, int nAdType, int nAdPlayType, int nAdVideoNextType, int nAd_ID,
                           int nAdTime, int nStartTime, int nIntervalTime, int nListIntervalTime, int nAd_X,
                           int nAd_Y, const char* szAdUrl);
int OnlineMidAdVideoInfoListInsert(int played, int nAdType, int nAdPlayType, int nAdVideoNextType, int nAd_ID,
                                   int nAdTime, int nStartTime, int nIntervalTime, int nListIntervalTime,
                                   int nAd_X, int nAd_Y, const char* szAdUrl);

}  // namespace ktv
