/*
 * Fetches the QR codes of the room, of the phone applications and of the red packets, and keeps
 * them in shared tables. Pictures are fetched into local objects without a lock and then swapped
 * in under gLoadQRCodeLock or gRedPacketListMutex, so a slow server does not hold up whoever draws
 * them. A code that could not be fetched has a null dc, which IsCodeMissing and GetRedPacketQRCode
 * take as the sign to fetch again. RoomCodesAreOld decides whether the room's codes need renewing,
 * while a job of its own refreshes the red packets.
 */
#include "ktv/cloud/qr_codes.h"

#include <algorithm>
#include <cstring>
#include <mutex>

#include "device/base64.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/krstring.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/actions.h"
#include "ktv/cloud/cloud_replies.h"
#include "ktv/cloud/service_info.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ktv/room/room_state.h"
#include "widget/fitting.h"
#include "widget/image.h"
#include "widget/krdc.h"
#include "widget/open_windows.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

// Guards the two tables below; gcWxCode_a is set outside it.
CriticalSection gLoadQRCodeLock = PTHREAD_MUTEX_INITIALIZER;
// Entry 0 holds the room's own code, 1 to 10 the applications, with WeChat, Alipay and kThirdTag
// at 1, 2 and 3 when the list has them.
std::array<QRCodeDcInfo, 11> gQRCodeDcInfo_st;
// 0 is WeChat with its watch code as second picture, 1 is Alipay.
std::array<QRCodeDcInfo, 2> gQRBindDcInfo_st;
SharedAddress gcWxCode_a;
SharedInt gnSoftwareCount{0}, gnWxSoftwareID{0}, gnVudiroZuvLocalID{0}, gnNeedReloadSoftwareLogo{0};

// Guards the two codes, the list and the check text below.
CriticalSection gRedPacketListMutex = PTHREAD_MUTEX_INITIALIZER;
CodePicture gRedPacketSmallCode, gRedPacketLargeCode;
std::unique_ptr<RedPacketTopInfo> gpRedPackList;
std::string szRedPacketCheckQRCodeStr;

namespace {

constexpr char kSource[] = "ktv/qr_codes";

// The size is filled in even when no DC could be made, so callers must test dc and not the size.
CodePicture WhitePicture(int width, int height) {
  CodePicture picture{MemoryDC(CreateCompatibleDCEx(ghDC, width, height)), width, height};
  if (picture.dc) {
    SetBrushColor(picture.dc.get(), 0xFFFFFFFF);
    FillBox(picture.dc.get(), 0, 0, width, height);
  }
  return picture;
}

// ---- Codes that the cloud song server draws: a 32-bit BMP as the reply

struct BmpReply {
  Answer<char> bytes;
  KRBitmap bitmap = {};  // its pixels lie in the reply

  explicit BmpReply(const std::string& request) : bytes(Query<char>(Ask::kCloudSongs, request)) {
    if (bytes.empty() ||
        !KRCheckImgBufIsBMP32(const_cast<char*>(bytes.begin()), int(bytes.size()), &bitmap)) {
      // The null pointer is what makes the reply test false, whatever the check has written into
      // bitmap.
      bitmap.bmBits = nullptr;
      DebugLog(kSource, __LINE__, "ERROR: Get QRCode: %s", request.c_str());
    }
  }
  explicit operator bool() const { return bitmap.bmBits != nullptr; }
};

// A code on white; no picture when the server has none.
CodePicture FetchCode(int size, const std::string& request) {
  BmpReply reply(request);
  if (!reply) return {nullptr, size, size};
  CodePicture picture = WhitePicture(size, size);
  if (picture.dc) KRFillBoxWithBitmap(picture.dc.get(), 0, 0, size, size, &reply.bitmap);
  return picture;
}

CodePicture FetchWeChatCode(const char* tag) {
  return FetchCode(120,
                   CommandText("GetRoomCodeImageString Width:120 Height:120 IP:%s AppId:%s", m_szMyIP, tag));
}

// A code that brings its own size; a white card when the server has none.
CodePicture FetchWatchCode(int size, const std::string& request) {
  // Made before the request, so that a failed one still leaves a card to draw, where FetchCode
  // would give a null dc.
  CodePicture picture = WhitePicture(size, size);
  BmpReply reply(request);
  if (!reply || !picture.dc) return picture;
  // Only the stated size shrinks, the DC keeps size by size: a code of 120 in a card of 150 is
  // reported as 120, one of 200 as 150.
  picture.width = std::min(int(reply.bitmap.bmWidth), size);
  picture.height = std::min(int(reply.bitmap.bmHeight), size);
  KRFillBoxWithBitmap(picture.dc.get(), 0, 0, picture.width, picture.height, &reply.bitmap);
  return picture;
}

// ---- The list of phone applications

struct [[gnu::packed]] SoftwareRecord {
  int32_t id;
  char name[64];
  char pictures[2][256];
  char path3[256];
  char softwareTag[500];
  char summary[500];
  char tag[64];
};
// 4 + 64 + 2 * 256 + 256 + 500 + 500 + 64 = 1900. The struct is laid out as the server sends it,
// so a changed field would shift all that follow.
static_assert(sizeof(SoftwareRecord) == 1900);

CodePicture FetchPicture(const std::string& url) {
  PicturePtr image(KRImageCreate());
  if (!GetPicFromApache(image.get(), url.c_str()) || !image->mBitmap) {
    DebugLog(kSource, __LINE__, "ERROR: no picture: %s", url.c_str());
    return {};
  }
  CodePicture picture = WhitePicture(image->mWidth, image->mHeight);
  // A picture that can't be drawn gives an empty result and not a blank white one.
  if (picture.dc && !KRFillBoxWithPng(picture.dc.get(), 0, 0, picture.width, picture.height, image.get()))
    return {};
  return picture;
}

QRCodeDcInfo ReadSoftware(const SoftwareRecord& record) {
  QRCodeDcInfo entry;
  entry.id = record.id;
  entry.tag = gbk::Field(record.tag);
  entry.name = gbk::Field(record.name);
  entry.path3 = gbk::Field(record.path3);
  entry.softwareTag = gbk::Field(record.softwareTag);
  entry.summary = gbk::Field(record.summary);
  // A picture that fails stays empty, and the application is listed all the same.
  for (int n = 0; n < 2; ++n) {
    entry.pictures[n] =
        FetchPicture(CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), gpVersionPath.Get().c_str(),
                                 std::string(gbk::Field(record.pictures[n])).c_str()));
  }
  return entry;
}

int LoadSoftwareList() {
  auto list = Query<SoftwareRecord>(Ask::kVenue, "GetNewSoftWareFullInfo\r\n\r\n");
  if (list.empty()) {
    KRDebugFunction(kSource, __LINE__,
                    "ERROR: GetSoftWareInfo from dbass error. QRCode and software can NOT display");
    return 0;
  }
  // One place fewer than the table has, as 0 belongs to the room: of 14 applications the first 10
  // are kept.
  const size_t count = std::min<size_t>(list.size(), gQRCodeDcInfo_st.size() - 1);
  std::array<QRCodeDcInfo, 11> fetched;
  for (size_t n = 1; n <= count; ++n) fetched[n] = ReadSoftware(list[n - 1]);
  // The three applications that the pages name have fixed places.
  constexpr const char* kInTheirPlaces[] = {kWeChatTag, kAlipayTag, kThirdTag};
  // Each named application changes places with whatever stands in its place: WeChat found at 4
  // goes to 1, and the one from 1 goes to 4. One that is not in the list leaves its place as it
  // is.
  for (size_t place = 1; place <= std::size(kInTheirPlaces); ++place) {
    auto found = std::find_if(fetched.begin() + 1, fetched.end(), [&](const QRCodeDcInfo& entry) {
      return entry.tag == kInTheirPlaces[place - 1];
    });
    if (found == fetched.end()) continue;
    // Taken before the swap, after which found points to the other application.
    if (place == 1) gnWxSoftwareID = found->id;
    if (found != fetched.begin() + place) std::swap(*found, fetched[place]);
  }
  {
    LockGuard hold(gLoadQRCodeLock);
    // Starts at 1 to leave the room's code alone. All ten places are exchanged, so a shorter list
    // also clears old entries; these are freed with fetched, after the lock.
    std::swap_ranges(fetched.begin() + 1, fetched.end(), gQRCodeDcInfo_st.begin() + 1);
  }
  // Set only after the swap, so that whoever sees it finds the new list.
  gnNeedReloadSoftwareLogo = 1;
  return int(list.size());
}

int FindSoftware(const char* name) {
  LockGuard hold(gLoadQRCodeLock);
  for (int n = 1; n < int(gQRCodeDcInfo_st.size()); ++n) {
    // Unused places have empty names and must not match an empty search.
    if (!gQRCodeDcInfo_st[n].name.empty() && gQRCodeDcInfo_st[n].name == name) return n;
  }
  DebugLog(kSource, __LINE__, "Error: Software NO FOUND! : %s", name);
  return -1;
}

}  // namespace

void KRInitRoombindQRCodeImageToDC() {
  const char* ip = m_szMyIP;
  // Declared before the lock is taken, so the old pictures swapped into them are freed after it is
  // released.
  QRCodeDcInfo room, weChat, alipay;
  room.pictures[0] =
      FetchCode(150, CommandText("GetQRCodeImageByString Width:150 Height:150 IP:%s\r\n\r\n", ip));
  alipay.pictures[0] = FetchCode(
      150,
      CommandText("GetAliSongRoomCodeString Width:%d Height:%d IP:%s AppId:%s", 150, 150, ip, kAlipayTag));
  weChat.pictures[0] = FetchWeChatCode(kWeChatTag);
  weChat.pictures[1] = FetchWatchCode(150, CommandText("GetAppWatchUrl IP:%s AppId:%s", ip, kWeChatTag));
  {
    LockGuard hold(gLoadQRCodeLock);
    // Whole entries are exchanged, so a code that failed to arrive replaces the old one with an
    // empty picture, and IsCodeMissing reports it.
    std::swap(gQRCodeDcInfo_st[0], room);
    std::swap(gQRBindDcInfo_st[0], weChat);
    std::swap(gQRBindDcInfo_st[1], alipay);
  }
  std::string code;
  // When the server gives no code the former text stays.
  if (KRGetRoomCodeNum(code)) gcWxCode_a.Set(code);
}

void KRUpdateWxRoomQRCodeImagToDC(const char* tag, int entry) {
  // The cast turns a negative entry into a huge number, so one comparison covers both ends.
  if (!tag || size_t(entry) >= gQRBindDcInfo_st.size()) return;
  CodePicture picture = FetchWeChatCode(tag);
  LockGuard hold(gLoadQRCodeLock);
  // The watch code in pictures[1] stays as it is.
  std::swap(gQRBindDcInfo_st[entry].pictures[0], picture);
}

MemoryDC RoomCodePicture(int width, int height) {
  BmpReply reply(
      CommandText("GetQRCodeImageByString Width:%d Height:%d IP:%s\r\n\r\n", width, height, m_szMyIP));
  if (!reply) return nullptr;
  // The picture takes the size of the reply, which need not be the one asked for.
  const int w = int(reply.bitmap.bmWidth), h = int(reply.bitmap.bmHeight);
  CodePicture picture = WhitePicture(w, h);
  if (picture.dc) KRFillBoxWithBitmap(picture.dc.get(), 0, 0, w, h, &reply.bitmap);
  // A member of a local object is not moved by itself on return, hence the std::move.
  return std::move(picture.dc);
}

int KRGetRoomCodeNum(std::string& code) {
  struct Code {
    char text[16];
  };
  auto answer = Query<Code>(Ask::kCloudSongs, CommandText("GetWxRoomCodeString IP:%s\r\n\r\n", m_szMyIP));
  if (answer.empty()) {
    KRDebugFunction(kSource, __LINE__, "ERROR: Get WxCode");
    // code is left untouched here, so the caller keeps what it had.
    return 0;
  }
  code = gbk::Field(answer[0].text);
  return 1;
}

// Without a name it reloads the list and returns its length, 0 on failure; with a name it returns
// the place in the table, or -1.
int KRInitSoftwareQRCodeImageToDC(const char* name) { return name ? FindSoftware(name) : LoadSoftwareList(); }

int KRGetSoftWareLocalIDbyName(const char* name) {
  int n = name ? FindSoftware(name) : -1;
  if (n < 0) return -1;
  LockGuard hold(gLoadQRCodeLock);
  return gQRCodeDcInfo_st[n].id;
}

bool IsCodeMissing() {
  LockGuard hold(gLoadQRCodeLock);
  // The watch code is not asked about, as it is a white card even when the server has none.
  return !gQRCodeDcInfo_st[0].pictures[0].dc || !gQRBindDcInfo_st[0].pictures[0].dc ||
         !gQRBindDcInfo_st[1].pictures[0].dc;
}

void ClearRoomCode() {
  gcWxCode_a.Set("");
  // Must stand before the lock: locals are destroyed in reverse order, so the old DC is freed once
  // the lock is open.
  CodePicture old;
  LockGuard hold(gLoadQRCodeLock);
  std::swap(old, gQRCodeDcInfo_st[0].pictures[0]);
}

// ---- Any text

// The transfer server's reply holds the PNG as base64 between "<Data ...>" and "</Data>".
static std::string PictureOfReply(const std::string& reply) {
  size_t end = reply.find("</Data>"), begin = reply.find("<Data");
  // A missing opening tag gives npos, which lies above any end that was found, so it is caught by
  // begin > end as well.
  if (reply.find("<Bitmap") == reply.npos || reply.find("</Bitmap>") == reply.npos || begin > end) return {};
  begin = reply.find('>', begin);
  // The bracket that closes the opening tag has to come before the closing tag.
  if (begin >= end) return {};
  // With the bracket at 11 and the closing tag at 16 this takes the 4 characters from 12 to 15.
  std::string text = reply.substr(begin + 1, end - begin - 1);
  // The base64 may be broken into lines, which are joined before decoding.
  std::erase_if(text, [](char c) { return c == '\n' || c == '\r'; });
  int32_t size = 0;
  HeapBlock<char> bytes(base64_decode(text.c_str(), int(text.size()), &size));
  return bytes ? std::string(bytes.get(), size) : std::string();
}

PicturePtr QRCodePicture(std::string_view text, int width, int height, bool* answered) {
  Json body = Json::Object();
  body.Set("url", text).Set("width", width).Set("heigh", height);
  WebReply reply = TellTransferServer("stb/genqrcode", body);
  // Set before the picture is looked at, so a null result with answered true means that the server
  // replied but sent nothing usable.
  if (answered) *answered = reply.answered;
  std::string png = PictureOfReply(reply.body);
  // Also catches the empty text that PictureOfReply gives for a reply it can't read.
  if (png.size() < 24) return nullptr;
  char* bytes = static_cast<char*>(malloc(png.size()));
  memcpy(bytes, png.data(), png.size());
  PicturePtr image(KRImageCreate());
  return LoadPngPicFromDataBuffer(image.get(), bytes, int(png.size())) ? std::move(image) : nullptr;
}

HDC GetQRCodeDCByStr(const char* text, int width, int height) {
  if (!text || width == 0 || height == 0) return nullptr;
  PicturePtr image = QRCodePicture(text, width, height);
  return image ? CreateCompatibleDCExFromImage(ghDC, image.get()) : nullptr;
}

// Type 0 is a quarter turn to the left, 1 a quarter turn to the right, 2 a half turn. In a source
// 3 wide and 2 high the pixel at (2, 0) goes to (0, 0), (1, 2) or (0, 1).
int KRDcRotate(HDC* out, HDC source, int width, int height, int type) {
  if (!out) {
    KRDebugFunction(kSource, __LINE__, "ERROR: KRDcRotate: pTurnDc_o == NULL");
    return 0;
  }
  // *out must be null or an earlier DC, since it is deleted here, and it must not be the source,
  // which is read afterwards.
  if (*out) DeleteCompatibleDC(*out);
  *out = type == 2 ? CreateCompatibleDCEx(ghDC, width, height) : CreateCompatibleDCEx(ghDC, height, width);
  if (!*out || !source) {
    KRDebugFunction(kSource, __LINE__, "*pRotatedDc_o == NULL");
    return 0;
  }
  for (int y = 0; y < height; ++y) {
    const uint32_t* row = PixelsOf(source, 0, y);
    for (int x = 0; x < width; ++x) {
      uint32_t* to = type == 0   ? PixelsOf(*out, y, width - 1 - x)
                     : type == 1 ? PixelsOf(*out, height - 1 - y, x)
                                 : PixelsOf(*out, width - 1 - x, y);
      *to = row[x];
    }
  }
  return 1;
}

// ---- Red packets

static std::string AskBeauty(int width, int height, int type) {
  HttpQuery query;
  query.Add("roomip", m_szMyIP).Add("w", width).Add("h", height).Add("type", type);
  // With type 1 the answer is used as the address of a picture, with type 2 it is kept as text.
  return AskTransferServer("stb/getupbeauty", query).Parse()["beauty"].Text();
}

void GetRedPacketQRCode() {
  // Gives up only if both fail: a room that takes no orders but still has its WeChat code goes on.
  if (!gRoom.TakesOrders() && gcWxCode_a.IsEmpty()) {
    KRDebugFunction(kSource, __LINE__, "room is closed, no red-packet codes");
    return;
  }
  struct Code {
    CodePicture& target;
    int size;
  };
  for (Code code : {Code{gRedPacketSmallCode, 138}, Code{gRedPacketLargeCode, 260}}) {
    {
      // If another thread holds the lock, the round is dropped instead of waiting; the job comes
      // back later. The lock ends with this block, before the server is asked.
      TryLockGuard hold(gRedPacketListMutex);
      if (!hold) return;
      // A code that is there is kept until ClearRedpacketQRCode empties it.
      if (code.target.dc) continue;
    }
    std::string url = AskBeauty(code.size, code.size, 1);
    if (url.empty()) continue;
    CodePicture picture = FetchPicture(url);
    LockGuard hold(gRedPacketListMutex);
    std::swap(code.target, picture);
  }
}

void GetCheckRedPacketQRCode(int width, int height) {
  std::string text = AskBeauty(width, height, 2);
  // No answer leaves the former text in place.
  if (text.empty()) return;
  LockGuard hold(gRedPacketListMutex);
  szRedPacketCheckQRCodeStr = gbk::Cut(text, 255);
}

void ClearRedpacketQRCode() {
  CodePicture small, large;
  LockGuard hold(gRedPacketListMutex);
  std::swap(small, gRedPacketSmallCode);
  std::swap(large, gRedPacketLargeCode);
}

// The keys are parameters because the receiver's and the sender's figures have different names in
// the reply.
static RedPacketTopEntry ReadTop(JsonValue entry, const char* count, const char* sum, JsonValue reply) {
  RedPacketTopEntry top;
  top.count = entry[count].Int();
  top.yuan = entry[sum].Int();
  top.nickname = gbk::Cut(entry["nickname"].Text(), 31);
  top.picture = LocalPicture(reply, entry["img_url"].Text());
  return top;
}

void SetRedPacketTime(int seconds) {
  // 50 and above is ignored and the former time stays; -5 becomes 0, 49 is taken.
  if (seconds < 50) nRedPacketTime = std::max(seconds, 0);
}

void GetRedPacketList() {
  std::unique_ptr<RedPacketTopInfo> top;
  // Without a venue nothing is asked and top stays null, which clears the list at the end. An
  // unreadable reply returns early and keeps the old list.
  if (int venue = VenueId()) {
    std::string path = CommandText("/by/top/%d", venue);
    Json reply = AskCloud(CloudAddress(Cloud::kCoupons, path), "get", {}, "300").Parse();
    if (!reply) {
      KRDebugFunction(kSource, __LINE__, "ERROR: cJSON_Parse json == NULL\n");
      return;
    }
    if (reply["time"]) SetRedPacketTime(reply["time"].Int());
    top = std::make_unique<RedPacketTopInfo>();
    top->receiver = ReadTop(reply["receiver"], "in_cnt", "income", reply);
    top->sender = ReadTop(reply["sender"], "out_cnt", "outcome", reply);
  }
  LockGuard hold(gRedPacketListMutex);
  gpRedPackList = std::move(top);
}

void UpdateRedpackDataThread() {
  StartJob("red packets", [](Worker& self) {
    // The first round runs on whatever page is open; the later ones, every 20 seconds, only on the
    // main page.
    GetKtvMsgInfo();
    GetRedPacketQRCode();
    GetRedPacketList();
    while (self.Wait(20'000)) {
      if (gCurrentViewID != kMainPage) continue;
      GetKtvMsgInfo();
      GetRedPacketQRCode();
      GetRedPacketList();
    }
  });
}

bool RoomCodesAreOld() {
  if (!gRoom.TakesOrders()) return false;
  std::string code;
  // Only a room that is always open can keep its codes, and only if the server names the same code
  // as before. The order matters: for other rooms the server is not asked, and a failed question
  // counts as old.
  if (!gRoom.IsAlwaysOpen() || !KRGetRoomCodeNum(code) || code != gcWxCode_a.Get()) {
    KRDebugFunction(kSource, __LINE__, "roomstate is openroom, need update qrcode");
    return true;
  }
  KRDebugFunction(kSource, __LINE__, "微信二维码不需要更新");
  // The code is still right, but a picture that never arrived is reason enough to fetch them all
  // again.
  if (!IsCodeMissing()) return false;
  KRDebugFunction(kSource, __LINE__, "有二维码没有取到，需要重新取一下");
  return true;
}

void updateQRCodeInfo() {
  if (!gRoom.TakesOrders()) {
    KRDebugFunction(kSource, __LINE__, "not openroom");
  } else {
    RequestAction(kRoomCodes);
  }
}

}  // namespace ktv
