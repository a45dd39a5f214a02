// Red packets in the corner of the TV: a frame with the room's code to look at them, the pictures of who sent
// them and, instead of the first picture, their video.

#include <algorithm>
#include <iterator>
#include <optional>
#include <string>
#include <utility>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/event.h"
#include "device/json.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/confession.h"
#include "ktv/draw_codes.h"
#include "ktv/engine/engine.h"
#include "ktv/net/http_services.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/phones/phone_cards.h"
#include "osd/phones/phone_overlays.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "osd/osd";

// On the plane and in the frame.
struct Layout {
  // The number in lines picks the pictures' files on the server, and x and y stand on the plane;
  // code, places and video count from the frame's own corner. places[0] is the large picture,
  // which shares its spot with the video, and the five others form the row above it.
  int lines, x, y, width, height;
  KMRect code, places[6], video;
};
// In both layouts the video begins one pixel left of and above the first picture and ends at the
// same pixel: here 92 + 152 and 93 + 151 both give 244.
constexpr Layout kTall = {720,
                          789,
                          38,
                          482,
                          367,
                          {266, 87, 150, 150},
                          {{93, 86, 151, 151},
                           {91, 9, 58, 58},
                           {158, 9, 58, 58},
                           {225, 9, 58, 58},
                           {292, 9, 58, 58},
                           {359, 9, 58, 58}},
                          {92, 85, 152, 152}};
constexpr Layout kLow = {480,
                         425,
                         23,
                         290,
                         226,
                         {162, 57, 86, 86},
                         {{57, 57, 90, 90},
                          {54, 8, 35, 35},
                          {95, 8, 35, 35},
                          {135, 8, 35, 35},
                          {175, 8, 35, 35},
                          {215, 8, 35, 35}},
                         {56, 55, 91, 92}};

CriticalSection gRedPacketMutex = PTHREAD_MUTEX_INITIALIZER;
// One message fits: a newer one replaces one that was not yet taken.
std::string gRedPacketMsgInfo;  // empty: none waits

// Empties the slot under the lock, so a message is shown once. While nRedPacketTime is 0 or less,
// the message stays in the slot and a later event may take it.
std::string TakeMessage() {
  if (nRedPacketTime <= 0) return "";
  LockGuard held(gRedPacketMutex);
  return std::exchange(gRedPacketMsgInfo, "");
}

// Null when GetPicFromApache answers 0 or less; callers then leave that picture out or draw on a
// blank one.
MemoryDC WebPicture(const std::string& url) {
  PicturePtr image(KRImageCreate());
  return GetPicFromApache(image.get(), url.c_str()) > 0 ? OsdPictureOf(*image) : nullptr;
}

// The name "RedPacketBGFrame" with 720 lines gives /redpacket/RedPacketBGFrame_720_1.png.
std::string RedPacketUrl(const char* name, int lines) {
  return CommandText("http://%s/redpacket/%s_%d_1.png", gKtvsvrip.Get().c_str(), name, lines);
}

// Returns a copy, so that the lock is not held while the picture is fetched.
std::string CheckCodeUrl() {
  LockGuard held(gRedPacketListMutex);
  return szRedPacketCheckQRCodeStr;
}

// The frame, with the room's code as soon as the venue names it.
class Frame {
 public:
  // The frame is kept from one packet to the next and senders are drawn into a copy, or the
  // pictures of the last packet would still stand in the next. If the server gives no frame, a
  // blank one of the layout's size takes its place.
  MemoryDC Copy(const Layout& layout) {
    if (!picture_) picture_ = WebPicture(RedPacketUrl("RedPacketBGFrame", layout.lines));
    if (!picture_) picture_ = NewOsdPicture(layout.width, layout.height);
    if (!hasCode_) AddCode(layout);
    // The size comes from the picture itself, as a fetched frame may differ from the layout.
    MemoryDC copy = NewOsdPicture(picture_ ? WholeOf(picture_.get()).w : layout.width,
                                  picture_ ? WholeOf(picture_.get()).h : layout.height);
    if (copy) LayPicture(copy.get(), 0, 0, picture_.get());
    return copy;
  }

 private:
  void AddCode(const Layout& layout) {
    // The request leaves its result in the shared string, so that is read again below. If it is
    // still empty, the frame goes without a code and the next packet tries once more.
    if (CheckCodeUrl().empty()) GetCheckRedPacketQRCode(layout.code.w, layout.code.h);
    const std::string url = CheckCodeUrl();
    if (url.empty()) return;
    hasCode_ = true;
    if (picture_) LayPicture(picture_.get(), layout.code, WebPicture(url).get());
  }

  MemoryDC picture_;
  bool hasCode_ = false;
};

// Both are needed: the same gKtvNetVideo also serves videos of other types.
bool VideoPlays() { return gKtvNetVideo.nType == kRedPacketVideo && gKtvNetVideo.video; }

bool StartVideo(const std::string& file) {
  constexpr int kAnySize = 1454677;
  // A name of two characters or less counts as no video.
  if (file.size() <= 2 || GetConfessingFlag() || gnConfessChoosesVideo || !gCurrentViewID) return false;
  MobilePicMsg video;
  video.files = ServerAddress(kDiskPath, file);
  video.sizes = {kAnySize};
  video.nFileCount = 1;
  if (PhonesVideoPlays()) KRKtvNext();
  ShowNetVideo(kRedPacketVideo, std::move(video));
  // Asks the player's state instead of assuming success, for the layout and the end of the red
  // packet depend on it.
  return VideoPlays();
}

// With a video, counting starts at 1 and leaves the first place to it. Senders beyond the sixth
// are left out: of eight with a video, numbers 1 to 5 are drawn. A picture that can't be fetched
// leaves its own place empty, and the others don't move up.
void DrawSenders(HDC to, const Layout& layout, JsonValue list, bool withVideo) {
  const MemoryDC shadow =
      list.Size() > 1 ? WebPicture(RedPacketUrl("RedPacketHeadShadow", layout.lines)) : nullptr;
  for (int n = withVideo; n < std::min<int>(list.Size(), std::size(layout.places)); ++n) {
    const std::string url = list[n].Text();
    MemoryDC head = url.size() > 4 ? WebPicture(url) : nullptr;
    if (!head) continue;
    const KMRect& place = layout.places[n];
    // The small pictures get their shape before they are scaled. The large one is rounded after
    // scaling, so that its radius of 4 is in pixels of the screen.
    if (n > 0 && shadow) head = InShapeOf(head.get(), shadow.get());
    if (MemoryDC sized = NewOsdPicture(place.w, place.h)) {
      LayPicture(sized.get(), WholeOf(sized.get()), head.get());
      if (n == 0) RoundCorners(sized.get(), WholeOf(sized.get()), 4);
      LayPicture(to, place.x, place.y, sized.get());
    }
  }
}

// Neither value is above 0, so the loop in Run never takes one for a deadline that has passed.
constexpr int64_t kNotShown = 0, kUntilVideoEnds = -1;

// When it is to go.
int64_t Show(Frame& frame, const std::string& message) {
  const Layout& layout = IsTallPlane() ? kTall : kLow;
  const Json packet = Json::ParseGbk(message);
  if (!packet) KRDebugFunction(kLog, __LINE__, "ERROR: cJSON_Parse json == NULL\n");
  const JsonValue list = packet["list"];
  const int64_t seconds = packet["last"].Int();
  if (!list) return kNotShown;
  const bool withVideo = StartVideo(packet["video"].Text());
  // Without a video and without a time there would be no end to it, so nothing is drawn.
  MemoryDC picture = withVideo || seconds > 0 ? frame.Copy(layout) : nullptr;
  if (!picture) return kNotShown;
  DrawSenders(picture.get(), layout, list, withVideo);
  if (withVideo)
    KROsd_ShowPictureAroundVideo(OSDNODE_REDPACKET, std::move(picture), layout.x, layout.y, layout.video);
  else
    KROsd_ShowPicture(OSDNODE_REDPACKET, std::move(picture), layout.x, layout.y);
  return withVideo ? kUntilVideoEnds : MonotonicMs() + seconds * 1000;
}

void Run(Worker& self) {
  Frame frame;
  int64_t end = kNotShown;
  while (!self.Stopping()) {
    // Any result but 0 means that no event came. The 200 ms bound how late a passed deadline or a
    // wish to stop is noticed.
    if (WaitForSingleObject(gpRedPacketEvent, 200) != 0) {
      // Leaves the node as it is while nothing is shown, a video sets the end or the time is not
      // yet up.
      if (end <= 0 || MonotonicMs() < end) continue;
      end = kNotShown;
    } else if (const std::string message = TakeMessage(); !message.empty()) {
      end = Show(frame, message);
      // The open page is told after every message that was taken, even if Show put nothing on the
      // screen.
      if (gCurrentViewID == kRedPacketPage)
        KM_SendDrawNotifyMessage(nullptr, DRAWMSG_GAMEVIEWREDRAW, kRedPacketPage, 0);
    } else if (!VideoPlays()) {
      end = kNotShown;
    }
    if (end == kNotShown) KROsd_ReleaseOsdNode(OSDNODE_REDPACKET);
  }
}

}  // namespace

// The message is stored before the event is set: the other way round, the thread could wake, find
// nothing and take down what it shows. The lock is released first, so that the woken thread need
// not wait for it.
void AppendRedPacket(std::string_view json) {
  {
    LockGuard held(gRedPacketMutex);
    gRedPacketMsgInfo = json;
  }
  SetEvent(gpRedPacketEvent);
}

void KRRedPacketShowPicThread() { StartJob("red packets", Run); }

}  // namespace ktv
