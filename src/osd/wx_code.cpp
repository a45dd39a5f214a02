/*
 * Shows two kinds of picture on the TV, each with its own slot, worker thread and Display record.
 * KRsetWxcodeShow writes a request into the record under gWxcodeShowMutex and raises its number;
 * the worker copies it, builds the picture unlocked and shows it only if the number is still the
 * same. An end raises the number too, which tells a worker that its picture is out of date. A
 * third thread watches the queue of chosen songs and places its requests through the same
 * function.
 */
#include "osd/wx_code.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/event.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/net/servers.h"
#include "ktv/player/tv_windows.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/room_state.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "widget/krdc.h"

namespace ktv {

SharedInt gnIsWxCodeRunning{0}, gnSongCount{0};
EventObject* gpCheckSelectEvent = CreateEvent();
OsdWxUserInfo gOsdWxUserInfo;

namespace {

constexpr char kSource[] = "osd/wx_code";
constexpr int kTypes = 4, kBubbleMs = 5000;

struct Place {
  KRRect picture;  // on the plane
  KRRect code;     // the picture's left edge lies at 199 here, at 133 without HDMI; empty: none
};
// By output, then by type less one. Down, a code is measured from the top of its picture.
constexpr Place kPlaces[3][kTypes] = {
    {{{42, 332, 775, 812}, {406, 195, 534, 323}},
     {{42, 307, 775, 787}, {407, 241, 533, 367}},
     {{91, 337, 824, 817}, {}},
     {{89, 332, 822, 812}, {}}},
    {{{12, 220, 497, 556}, {286, 136, 361, 211}},
     {{12, 220, 497, 556}, {284, 165, 361, 242}},
     {{60, 228, 545, 564}, {}},
     {{60, 228, 545, 564}, {}}},
    {{{1, 80, 421, 378}, {191, 83, 283, 175}},
     {{1, 80, 421, 378}, {204, 105, 295, 196}},
     {{33, 144, 453, 442}, {}},
     {{35, 148, 455, 446}, {}}},
};

// The type must be 1 to 4, which KRsetWxcodeShow checks before it starts a display.
const Place& PlaceOf(int type) {
  const int output = gHDMI == 1080 ? 0 : gHDMI == 720 || gHDMI == 1 ? 1 : 2;
  return kPlaces[output][type - 1];
}

// What stands where the code would cover it, a small video or the running score, has the code below it.
int TopOf(int type) {
  constexpr int kRim = 24;  // of the picture around the code
  const Place& place = PlaceOf(type);
  int end = 0;
  if (gOsdNode[OSDNODE_SMALLVIDEO].dc) end = SmallTvWindow().y + SmallTvWindow().h;
  if (gOsdNode[OSDNODE_SCORE].shown) {
    const KMRect score = gOsdNode[OSDNODE_SCORE].destination;
    end = std::max(end, score.y + score.h);
  }
  const bool hasCode = place.code.right > place.code.left;
  // Type 1 in the first row has its code 195 below the picture's top: if a video ends at 600, the
  // picture moves from 332 to 600 + 24 - 195 = 429 and the code starts at 624.
  return hasCode ? std::max(place.picture.top, end + kRim - place.code.top) : place.picture.top;
}

// What is shown or on its way. A request that was replaced while its pictures were loading is never shown.
struct Request {
  unsigned number = 0;
  int type = 0, milliseconds = 0;
  OsdWxUserInfo user = {};
};
struct Display {
  int slot;
  MemoryDC (*make)(const Request&);
  Request request = {};
  bool isRunning = false;
};
MemoryDC PictureWithCode(const Request& request);
MemoryDC Bubble(const Request& request);

std::mutex gWxcodeShowMutex;
std::condition_variable gChanged;
Display gOsdWxCodeInfo[] = {{OSDNODE_CODEPICTURE, PictureWithCode}, {OSDNODE_USERCODE, Bubble}};  // by mode

// Call with the mutex held. Both workers wait on the one condition, hence notify_all: a single
// wake could reach the wrong one.
void SetRunning(Display& display, bool isRunning) {
  display.isRunning = isRunning;
  ++display.request.number;
  gnIsWxCodeRunning = std::ranges::any_of(gOsdWxCodeInfo, &Display::isRunning);
  gChanged.notify_all();
}

// Needs the mutex as well. The flag keeps a slot from being released twice.
void End(Display& display) {
  if (!display.isRunning) return;
  SetRunning(display, false);
  KROsd_ReleaseOsdNode(display.slot);
}

// ---- The display

MemoryDC PictureWithCode(const Request& request) {
  const int type = request.type;
  MemoryDC picture = LoadOsdPicture(CommandText("http://%s/wxcode/%s_%d_%d.png", gKtvsvrip.Get().c_str(),
                                                "frog", type, gnResolution.load()));
  const KRRect& place = PlaceOf(type).code;
  const int width = place.right - place.left, height = place.bottom - place.top;
  if (!picture || width <= 0) return picture;
  MemoryDC code = RoomCodePicture(width, height);
  if (!code) return nullptr;  // it would invite to scan nothing
  const int x = place.left - (gHDMI != 0 ? 199 : 133);
  KROsdBitBltEx(picture.get(), x, place.top, width, height, 1, code.get(), 0, 0, WidthOf(code),
                HeightOf(code),  //
                picture.get(), x, place.top, width, height, 0, 255);
  return picture;
}

MemoryDC Bubble(const Request& request) {
  // A height of 96 gives a width of 384, a rim of 12 and a head of 72; the name then has 384 - 96
  // - 12 = 276 to fit in.
  const int height = ByPlane(96, 64), width = 4 * height, rim = height / 8, side = height - 2 * rim;
  MemoryDC bubble = NewOsdPicture(width, height);
  if (!bubble) return nullptr;
  FillRoundedBox(bubble.get(), {0, 0, width, height}, height / 2, kOsdBoxColour);
  const std::string address = request.user.szHeader;
  const MemoryDC head =
      address.starts_with("http://") ? LoadOsdPicture(address) : nullptr;  // no file of the box
  if (head) {
    RoundCorners(head.get(), WholeOf(head.get()), WidthOf(head));
    LayPicture(bubble.get(), {rim, rim, side, side}, head.get());
  }
  const OsdTextStyle style = {.size = height / 3};
  DrawOsdText(bubble.get(), height, rim, FitOsdText(request.user.szText, style, width - height - rim), style);
  DrawOsdText(bubble.get(), height, height / 2 + rim, CommandText("LV%d", request.user.nGrade),
              {.size = height / 4});
  return bubble;
}

void KRWxCodeThread(Worker& self, Display& display) {
  constexpr auto kPatience = std::chrono::milliseconds(500);
  unsigned done = 0;
  while (!self.Stopping()) {
    std::unique_lock held(gWxcodeShowMutex);
    const Request request = display.request;
    if (request.number == done || !display.isRunning) {
      gChanged.wait_for(held, kPatience);
      continue;
    }
    done = request.number;
    // Loading can take long; meanwhile KRsetWxcodeShow can replace or end the request without
    // waiting.
    held.unlock();
    MemoryDC picture = display.make(request);
    held.lock();
    auto isReplaced = [&] { return display.request.number != request.number || self.Stopping(); };
    // The lock is kept from here until the picture is up, so no End can come between and find the
    // slot still unfilled.
    if (isReplaced()) continue;
    const bool isShown = picture != nullptr;
    // A bubble stands on the top line of its type's picture: 96 high, with that line at 332, it
    // starts at 236.
    const int above = display.slot == OSDNODE_USERCODE && isShown ? HeightOf(picture) : 0;
    KROsd_ShowPicture(display.slot, std::move(picture), PlaceOf(request.type).picture.left,
                      TopOf(request.type) - above);
    // Without a picture the end is now: the loop is skipped and End clears the running flag, so
    // the same type can be asked for again.
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::milliseconds(isShown ? request.milliseconds : 0);
    while (!isReplaced() && std::chrono::steady_clock::now() < end) {
      // Wakes at least every 500 ms, since stopping the worker does not signal gChanged, and so
      // that the picture follows a small video or score that comes or goes.
      gChanged.wait_until(held, std::min(end, std::chrono::steady_clock::now() + kPatience));
      gOsdNode[display.slot].destination.y = TopOf(request.type) - above;
    }
    if (display.request.number == request.number) End(display);
  }
}

// ---- The queue of chosen songs: an invitation with its first song, and again when it runs dry

void KRCheckSelectedThread(Worker& self) {
  constexpr int kPassesUntilReminder = 12, kShowTime = 10'000;
  int total = 0, sung = 0;
  int64_t next = 0;
  while (self.Wait(100)) {
    const bool changed = WaitForSingleObject(gpCheckSelectEvent, 0) == 0;
    if (!changed && MonotonicMs() < next) continue;
    next = MonotonicMs() + 5000;
    const int now = GetSongListTotalCount(0);
    // Also true when the queue shrinks from two songs to one.
    if (now != total && now == 1) KRsetWxcodeShow(kCodePicture, 3, kShowTime);
    sung += now < total;
    total = now;
    if (sung <= 2 || ++gnSongCount < kPassesUntilReminder) continue;
    KRsetWxcodeShow(kCodePicture, 4, kShowTime);
    gnSongCount = sung = 0;
  }
}

}  // namespace

void KRsetWxcodeShow(int mode, int type, int milliseconds) {
  if (gnDisableHouseCode) return KRDebugFunction(kSource, __LINE__, "You Set No Show HouseCode");
  if (gnVerIsTamsel || gnIsLumaris || GetTovelServer() > 0) return;
  if (mode != kCodePicture && mode != kUserBubble) return;
  std::lock_guard held(gWxcodeShowMutex);
  DebugLog(kSource, __LINE__, "KRsetWxcodeShow Mode=%d,Type=%d", mode, type);
  if (!gRoom.TakesOrders() || gRoom.IsCleared()) return;
  Display& display = gOsdWxCodeInfo[mode - kCodePicture];
  // Asking again for the running type does not prolong it. Bubbles are exempt, since the next user
  // may come with the same type.
  if (mode == kCodePicture && display.isRunning && display.request.type == type) return;
  End(display);
  // Checked after End, so a type outside 1 to 4 closes the running display and opens nothing.
  if (type < 1 || type > kTypes) return;
  display.request.type = type;
  display.request.milliseconds = mode == kUserBubble ? kBubbleMs : milliseconds;
  // Copied in the caller's thread, so the worker draws from the request and never reads the
  // global.
  if (mode == kUserBubble) display.request.user = gOsdWxUserInfo;
  SetRunning(display, true);
}

void KRStopWxcodeShow() {
  std::lock_guard held(gWxcodeShowMutex);
  for (Display& display : gOsdWxCodeInfo) End(display);
}

void StartCodeThreads() {
  StartJob("room code on the TV", [](Worker& self) { KRWxCodeThread(self, gOsdWxCodeInfo[0]); });
  StartJob("new user on the TV", [](Worker& self) { KRWxCodeThread(self, gOsdWxCodeInfo[1]); });
  StartJob("chosen songs", KRCheckSelectedThread);
}

}  // namespace ktv
