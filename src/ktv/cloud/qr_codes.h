// QR codes with which guests bind their phones to the room, find the phone applications and take part in
// red-packet games. They are fetched first and put in place under a lock; whoever copies a picture holds that
// lock.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "device/box.h"
#include "device/lock.h"
#include "ktv/net/servers.h"
#include "widget/dc.h"
#include "widget/image.h"

namespace ktv {

struct CodePicture {
  MemoryDC dc;  // null: not to be had
  int32_t width = 0, height = 0;
};

struct QRCodeDcInfo {
  int32_t id = 0;
  std::string tag;  // phone messages carry the tag of their application
  std::string name;
  CodePicture pictures[2];
  std::string path3;  // below the version folder of the web server
  std::string softwareTag, summary;
};

constexpr char kWeChatTag[] = "7D3C9A0E5B2F4861C0A7E4D9F13B6A52";
constexpr char kAlipayTag[] = "4E8B2C6F1A93D07E5B4C8A2F6D15F035";
constexpr char kThirdTag[] = "A3F07C5E9D2B8146E0C3B7A5D94F2E68";

extern CriticalSection gLoadQRCodeLock;                // guards both tables
extern std::array<QRCodeDcInfo, 11> gQRCodeDcInfo_st;  // 0 the room's code, 1 to 10 the applications
extern std::array<QRCodeDcInfo, 2> gQRBindDcInfo_st;  // the room in WeChat (and its watch code) and in Alipay

extern SharedAddress gcWxCode_a;  // names the room to the cloud services; empty until it is fetched
extern SharedInt gnSoftwareCount, gnWxSoftwareID, gnVudiroZuvLocalID;
extern SharedInt gnNeedReloadSoftwareLogo;  // 1: the views copy the pictures again

inline int ApplicationCount() { return std::min(int(gnSoftwareCount), int(gQRCodeDcInfo_st.size()) - 1); }

void KRInitRoombindQRCodeImageToDC();                           // the room's codes and gcWxCode_a
void KRUpdateWxRoomQRCodeImagToDC(const char* tag, int entry);  // only that entry's WeChat room code
MemoryDC RoomCodePicture(int width, int height);                // asks for it; null: none
int KRGetRoomCodeNum(std::string& code);                        // asks for the room's code; 0: no answer
int KRInitSoftwareQRCodeImageToDC(
    const char* name);  // null: loads the list, its length; else the entry's number or -1
int KRGetSoftWareLocalIDbyName(const char* name);  // or -1
bool IsCodeMissing();                              // one of the room's codes could not be had
void ClearRoomCode();                              // the room closes

// The QR picture of a text, as the transfer server draws it, and a new context with it; null on failure.
PicturePtr QRCodePicture(std::string_view text, int width, int height, bool* answered = nullptr);
HDC GetQRCodeDCByStr(const char* text, int width, int height);

// A turned copy in place of *out: 0 a quarter counter-clockwise, 1 clockwise, 2 mirrored. 1, or 0 on failure.
int KRDcRotate(HDC* out, HDC source, int width, int height, int type);

// ---- Red packets

struct RedPacketTopEntry {
  int32_t count = 0, yuan = 0;
  std::string nickname, picture;
};
struct RedPacketTopInfo {
  RedPacketTopEntry receiver, sender;
};
extern CriticalSection gRedPacketListMutex;  // guards the rest
extern CodePicture gRedPacketSmallCode, gRedPacketLargeCode;
extern std::unique_ptr<RedPacketTopInfo> gpRedPackList;
extern std::string szRedPacketCheckQRCodeStr;
void SetRedPacketTime(int seconds);  // nRedPacketTime; 50 and more: as before

void GetRedPacketQRCode();
void GetCheckRedPacketQRCode(int width, int height);
void ClearRedpacketQRCode();
void GetRedPacketList();
void UpdateRedpackDataThread();  // starts the thread that keeps them fresh while the main page is seen

// Whether the room's codes are to be fetched again: the room is open and they are missing or may have
// changed.
bool RoomCodesAreOld();
void updateQRCodeInfo();  // has the action thread look

}  // namespace ktv
