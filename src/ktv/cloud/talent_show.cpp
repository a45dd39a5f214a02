/*
 * Loads the talent show's layout and QR code, and follows the room's state once a second.
 * GetXuanxiuTvInfo publishes the layout as a shared, constant record, so a reader keeps its copy
 * while a new one takes its place. The room thread switches lights when the room closes or opens,
 * and fetches a new QR picture when the room's code changes while it is open. That needs a layout
 * and a record flag other than 1.
 */
#include "ktv/cloud/talent_show.h"

#include <cstdlib>
#include <cstring>
#include <mutex>

#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/event.h"
#include "device/krstring.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/net/http_services.h"
#include "ktv/net/servers.h"
#include "ktv/room/room_state.h"
#include "widget/fitting.h"

namespace ktv {

CriticalSection gXuanxiuCodeLock = PTHREAD_MUTEX_INITIALIZER;
PicturePtr gpXuanxiuCodeImage;
EventObject* gXuanxiuSwitchEvent = CreateEvent();

namespace {

constexpr char kSource[] = "ktv/talent_show";

std::mutex showLock;
std::shared_ptr<const XuanxiuTvInfo> gpXuanxiuTvInfo;
// Starts at 1, so no QR picture is fetched by the room thread until SetMusicRecordFlag sets
// another value.
SharedInt musicRecordFlag{1};
Worker roomState;

std::string InShowFolder(const std::string& name) { return name.empty() ? name : "talentshow/" + name; }

// ---- The room's state, once a second

struct ClosedRoom {
  int64_t since = 0;  // 0: open
  bool lightsAreOff = false;
};

void Light(int code) {
  // A 0 in the light table means that nothing is sent for this step.
  if (code != 0) set_leds(code);
}

void FollowLights(ClosedRoom& closed) {
  if (!gRoom.TakesOrders()) {
    if (closed.since == 0) {
      closed = {MonotonicMs() / 1000, false};
      DebugLog(kSource, __LINE__, "CloseRoom NowTime[0x%x]", unsigned(closed.since));
    } else if (!closed.lightsAreOff && MonotonicMs() / 1000 - closed.since >= gnCloseRoomTime * 60) {
      closed.lightsAreOff = true;
      Light(gpOpenOrCloseRoom[1]);
    }
    return;
  }
  if (closed.since == 0) return;
  closed = {};
  Light(gpOpenOrCloseRoom[0]);
  Light(gpOpenOrCloseRoom[2]);
}

void FollowRoomCode(Worker& self, std::string& known) {
  std::string code = gcWxCode_a.Get();
  auto show = TalentShow();
  if (code.empty() || code == known || GetMusicRecordFlag() == 1 || !show) return;
  // Noted before the attempts, so a code whose picture fails is not asked for again every second,
  // but only after a different code has come.
  known = code;
  PicturePtr image;
  // Three attempts with a second between them; the picture is square. The lights are not followed
  // meanwhile, as this is the same thread.
  for (int tries = 3; GetXuanxiuCode(show->pictureW, show->pictureW, image) != 0;)
    if (--tries == 0 || !self.Wait(1000)) break;
  LockGuard hold(gXuanxiuCodeLock);
  // If all attempts failed, image is null and the old picture, made for another code, is taken
  // away. The old one is released after the lock, since image was declared before hold.
  std::swap(gpXuanxiuCodeImage, image);
}

}  // namespace

std::optional<int> GetXuanxiuStatus() {
  WebReply answer = AskCloud(CloudAddress(Cloud::kUsers, "/interface/activity/170311.php"));
  if (!answer.answered) return {};
  Json reply = answer.Parse();
  if (!reply["is_use"] || !reply["title"]) return -1;
  DebugLog(kSource, __LINE__, "xuanxiustatus:%d", reply["is_use"].Int());
  return reply["is_use"].Int();
}

std::shared_ptr<const XuanxiuTvInfo> ReadTalentShow(const Json& layout, int lines) {
  // A value of 1 for lines counts as 720; whatever is not listed gets the "480" layout.
  JsonValue display = layout[lines == 1080 ? "1080" : lines == 720 || lines == 1 ? "720" : "480"];
  if (!display) return nullptr;
  auto show = std::make_shared<XuanxiuTvInfo>();
  show->method = display["img_meth"].Int();
  show->x = display["x"].Int();
  show->y = display["y"].Int();
  show->pictureX = display["img_x"].Int();
  show->pictureY = display["img_y"].Int();
  show->pictureW = display["img_w"].Int();
  show->picture = InShowFolder(display["img"].Text());
  show->times = layout["times"].Int();
  show->data1 = layout["data1"].Text();
  show->data2 = layout["data2"].Text();
  show->recordingsHotspots = InShowFolder(layout["MyKSong.hst"].Text());
  show->shareHotspots = InShowFolder(layout["MusicShare.hst"].Text());
  show->signUpButton = InShowFolder(layout["SignUpButton"].Text());
  show->recordingsBackground = InShowFolder(layout["MyKSongBG"].Text());
  return show;
}

int GetXuanxiuTvInfo(int lines) {
  char* bytes = nullptr;
  int32_t length = 0;
  std::string url = CommandText("http://%s/%s", gKtvsvrip.Get().c_str(), "talentshow/data.json");
  if (GetFileFromApache(&bytes, url.c_str(), &length) <= 0) {
    KRDebugFunction(kSource, __LINE__, "Get apache xuanxiu data.json faile");
    return -1;
  }
  HeapBlock<char> owner(bytes);
  auto show = ReadTalentShow(Json::Parse({bytes, size_t(length)}), lines);
  std::lock_guard hold(showLock);
  // A layout without this display clears the show, whereas a failed download above leaves the
  // former one in place. Parsing is done before the lock, so readers wait only for the pointer.
  gpXuanxiuTvInfo = show;
  return show ? 1 : -1;
}

std::shared_ptr<const XuanxiuTvInfo> TalentShow() {
  std::lock_guard hold(showLock);
  return gpXuanxiuTvInfo;
}

int GetXuanxiuCode(int width, int height, PicturePtr& image) {
  HttpQuery query;
  query.Add("roomcode", gcWxCode_a.Get());
  WebReply answer = AskCloud(CloudAddress(Cloud::kUsers, "/interface/activity/170308.php", query));
  std::string url = answer.Parse()["url"].Text();
  if (url.empty()) {
    KRDebugFunction(kSource, __LINE__, answer.answered ? "url is null" : "get xuanxiu code error");
    return -1;
  }
  bool isAnswered = false;
  PicturePtr code = QRCodePicture(url, width, height, &isAnswered);
  if (!isAnswered) {
    KRDebugFunction(kSource, __LINE__, "get xuanxiu code data error");
    return -1;
  }
  // An answer that holds no picture still returns 0 and leaves the caller's image as it was.
  if (code) image = std::move(code);
  return 0;
}

int GetMusicRecordFlag() { return musicRecordFlag; }
void SetMusicRecordFlag(int flag) { musicRecordFlag = flag; }

void NoteSongOfTalentShow() {
  static SharedInt gnBofangNum{0};
  auto show = TalentShow();
  // Songs count only while there is a show. With times at 3 the fourth song sets the event, and
  // the count starts again from 0.
  if (!show || ++gnBofangNum <= show->times) return;
  SetEvent(gXuanxiuSwitchEvent);
  gnBofangNum = 0;
}

void CheckRoomStatThead() {
  roomState.Start("room state", [](Worker& self) {
    ClosedRoom closed;
    std::string code;
    do {
      FollowLights(closed);
      if (gRoom.TakesOrders()) FollowRoomCode(self, code);
    } while (self.Wait(1000));
  });
}

}  // namespace ktv
