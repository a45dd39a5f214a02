/*
 * Runs the jobs that turn flags and events from the rest of the program into pictures on the TV.
 * The status job sleeps on info.OSDEvent, picks one badge from the bits in info.OSDType, clears
 * the bits that are dealt with and draws the badge from a bitmap file or, without one, as text in
 * a box. A staff call gets a short job of its own from there. The microphone job waits for its own
 * event and copies a picture under a lock, while the clock job redraws once a minute. Each kind of
 * picture has its own node.
 */
#include "osd/status.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <string>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/event.h"
#include "device/worker.h"
#include "ktv/cloud/staff_call.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/status_pictures.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

// Wakes KRMikeThread. ShowMicrophoneBadge sets it after the number, so the thread finds the new
// number.
EventObject* gMikeThread = CreateEvent();
CriticalSection gMikeTypeMutex = PTHREAD_MUTEX_INITIALIZER;
int gMikePicType = 0;
std::array<PicturePtr, 5> gpMikeImage;

namespace {

constexpr int kBadgeTime = 3000, kChangeTime = 1500, kMicrophoneTime = 2000, kCallTime = 3000;

// ---- The badge of what was done last

struct Badge {
  // The bit in info.OSDType that asks for this badge; Look clears it there when the badge is done
  // with.
  uint32_t bit;
  const char* picture;       // file of the box, without its ending
  const char* text;          // in its place when there is none
  // Null for a badge without a number. DrawnBadge also takes it as the sign that digits belong on
  // the picture.
  int (*value)() = nullptr;  // for the text
  enum {
    kPasses,
    kStep,
    kStays
  } end = kPasses;  // a step's bit is cleared at once, so that the next one is seen
};

// Passing badges first: what stays shows again behind them.
constexpr Badge kBadges[] = {
    {OSDTYPE_SHOWVOL, "vol", "音量 %d", KR_VideoGetVolume, Badge::kStep},
    {OSDTYPE_SHOWMIC1, "mic", "麦克风 %d", KR_GetMicVolume, Badge::kStep},
    {OSDTYPE_SHOWYINDIAO, "yindiao", "升降调 %+d", KR_GetYinDiaoVolume, Badge::kStep},
    {OSDTYPE_SHOWYINXIAOKSONG, "yinxiao_1", "音效 1"},
    {OSDTYPE_SHOWYINXIAOTONGSU, "yinxiao_2", "音效 2"},
    {OSDTYPE_SHOWYINXIAOSHUQING, "yinxiao_3", "音效 3"},
    {OSDTYPE_SHOWYINXIAOZHUANYE, "yinxiao_4", "音效 4"},
    {OSDTYPE_SHOWNEXT, "next", "下一首"},
    {OSDTYPE_SHOWREPLAY, "replay", "重唱"},
    {OSDTYPE_SHOWYUANCHANG, "yuanchang", "原唱"},
    {OSDTYPE_SHOWBANCHANG, "banchang", "伴唱"},
    {OSDTYPE_SHOWDAOCHANGYUAN, "yuanchang", "原唱"},
    {OSDTYPE_SHOWDAOCHANGBAN, "banchang", "伴唱"},
    {OSDTYPE_SHOWPLAY, "play", "播放"},
    {OSDTYPE_SHOWSOUND, "sound", "放音"},
    {OSDTYPE_SHOWPAUSE, "pause", "暂停", nullptr, Badge::kStays},
    {OSDTYPE_SHOWMUTE, "mute", "静音", nullptr, Badge::kStays},
    {OSDTYPE_SHOWRECORDPLAY, "recordplay", "录音回放", nullptr, Badge::kStays},
    {OSDTYPE_SHOWRECORDING, "recording", "录音中", nullptr, Badge::kStays},
};

// The bits of the badges that end by time, steps included, gathered from the table so that a new
// entry needs no second list.
constexpr uint32_t kPassing = [] {
  uint32_t bits = 0;
  for (const Badge& badge : kBadges) bits |= badge.end == Badge::kStays ? 0 : badge.bit;
  return bits;
}();

constexpr uint32_t kSongChanges = OSDTYPE_SHOWNEXT | OSDTYPE_SHOWREPLAY;
constexpr uint32_t kTracks =
    OSDTYPE_SHOWYUANCHANG | OSDTYPE_SHOWBANCHANG | OSDTYPE_SHOWDAOCHANGYUAN | OSDTYPE_SHOWDAOCHANGBAN;

constexpr uint32_t kEffects = OSDTYPE_SHOWYINXIAOKSONG | OSDTYPE_SHOWYINXIAOTONGSU |
                              OSDTYPE_SHOWYINXIAOSHUQING | OSDTYPE_SHOWYINXIAOZHUANYE;

bool IsEffect(const Badge& badge) { return badge.bit & kEffects; }
std::string EffectName(const Badge& badge) {
  // Character 8 is the effect's number, so "yinxiao_1" gives entry 0. Call it just for badges that
  // pass IsEffect: shorter names such as "vol" have no character there.
  return gczUserTuneInfo[badge.picture[8] - '1'].Get();  // "yinxiao_1"
}

// The last two constants are used as width and height, not as the right and bottom edges.
KMRect BadgeArea() { return {FILLRECT2LEFT, FILLRECT2TOP, FILLRECT2RIGHT, FILLRECT2BOTTOM}; }

// The effect's name, which the picture files are drawn with.
void WriteEffectName(const Badge& badge) {
  // The drawing is shared with ShowBMPFile, which lays it over the badge's picture; so the name
  // must be written before that picture is drawn.
  if (!ghOsdYinXiaoDC) return;
  const int width = WidthOf(ghOsdYinXiaoDC), height = HeightOf(ghOsdYinXiaoDC);
  MemoryDC name = NewOsdPicture(width, height);
  if (!name) return;
  constexpr int kLargest = 40;
  const std::string text = EffectName(badge);
  const int room = width - 4, needed = OsdTextWidth(text, {kLargest});
  // Shrinks the letters in proportion when the name is too wide: with room for 196 and 280 needed,
  // 40 becomes 28.
  const int size = needed > room ? kLargest * room / needed : kLargest;
  DrawCentredOsdText(name.get(), {0, 0, width, height}, text, {size});
  KROsdBitBlt(ghOsdYinXiaoDC, 0, 0, width, height, name.get(), 0, 0);
}

std::string TextOf(const Badge& badge) {
  // An effect without a name of its own falls through to the table's text, such as "音效 1".
  if (std::string name = IsEffect(badge) ? EffectName(badge) : ""; !name.empty()) return name;
  char text[64];
  // Texts without a number have no place for the argument, and snprintf then ignores the 0.
  snprintf(text, sizeof text, badge.text, badge.value ? badge.value() : 0);
  return text;
}

void DrawLevel(HDC picture, const KMRect& bar, int level, int most) {
  FillRoundedBox(picture, bar, bar.h / 2, 0x60FFFFFF);
  // The clamp keeps the filled part inside the bar, and the divisor of at least 1 avoids a
  // division by zero. Level 25 of 100 on a bar of 300 fills 75.
  const int filled = bar.w * std::clamp(level, 0, most) / std::max(most, 1);
  // Ends rounded by half the height need a width of at least the height, so a very low level
  // leaves the bar empty.
  if (filled >= bar.h) FillRoundedBox(picture, {bar.x, bar.y, filled, bar.h}, bar.h / 2, 0xFFFFD200);
}

// A box with the badge's text, for boxes without the picture.
MemoryDC WrittenBadge(const Badge& badge) {
  const KMRect area = BadgeArea();
  const std::string text = TextOf(badge);
  MemoryDC picture = NewOsdPicture(area.w, area.h);
  if (!picture) return nullptr;
  const OsdTextStyle style = {ByPlane(44, 28)};
  const int width = std::min(OsdTextWidth(text, style) + style.size, area.w);
  // The box keeps to the right edge of the area: 128 wide in an area of 300, it begins at 172. The
  // volume takes the whole area instead, for its bar.
  KMRect box = {area.w - width, 0, width, area.h};
  const bool hasLevel = badge.bit == OSDTYPE_SHOWVOL;
  if (hasLevel) box = {0, 0, area.w, area.h};
  FillRoundedBox(picture.get(), box, area.h / 4, kOsdBoxColour);
  KMRect line = box;
  if (hasLevel) {
    const int height = area.h / 9, margin = area.h / 5;
    DrawLevel(picture.get(), {margin, area.h - margin - height / 2, area.w - 2 * margin, height},
              badge.value(), MostVolume());
    // Moves the text up, clear of the bar.
    line.h -= margin;
  }
  DrawCentredOsdText(picture.get(), line, text, style);
  return picture;
}

// The box's own picture of the badge, drawn where the plane has it and cut out of there.
MemoryDC DrawnBadge(const Badge& badge) {
  // At full volume the picture "max" takes the place of "vol"; it gets no digits and the place of
  // the badges without a number.
  const bool isLoudest = badge.bit == OSDTYPE_SHOWVOL && badge.value() >= MostVolume();
  const std::string path = std::string(kOsdFolder) + (isLoudest ? "max" : badge.picture) + ".bmp";
  // Looks first, so that a missing file leads quietly to WrittenBadge; ShowBMPFile would log it as
  // an error.
  if (access(path.c_str(), F_OK) != 0) return nullptr;
  // The places of picture and digits are those of the whole plane, so it draws on one of that size
  // and cuts the badge's area out at the end.
  MemoryDC plane = NewOsdPicture(KROSDWIDTH, KROSDHEIGHT);
  const bool hasDigits = badge.value && !isLoudest;
  const int x = hasDigits ? VOLOSDPOS : OSDPOS, y = hasDigits ? VOLOSDPOSY : OSDPOSY;
  if (!plane || ShowBMPFile(plane.get(), x, y, path.c_str()) != 0) return nullptr;
  if (hasDigits) {
    const int level = badge.value(), value = std::min(std::abs(level), 99);
    char digits[] = {char('0' + value / 10), char('0' + value % 10)};
    // One digit of the key leaves room for the sign: -3 gives "-3" and 5 gives "+5", while 0 stays
    // "00". A volume of 7 gives "07".
    if (badge.bit == OSDTYPE_SHOWYINDIAO && level != 0 && value < 10) digits[0] = level < 0 ? '-' : '+';
    const OsdTextStyle style = {ByPlane(40, 24)};
    DrawOsdText(plane.get(), VOLOSDPOSDIG, VOLOSDPOSDIGY, std::string_view(digits, 1), style);
    DrawOsdText(plane.get(), VOLOSDPOSDIG1, VOLOSDPOSDIG1Y, std::string_view(digits + 1, 1), style);
  }
  const KMRect area = BadgeArea();
  MemoryDC picture = NewOsdPicture(area.w, area.h);
  if (picture) KROsdBitBlt(picture.get(), 0, 0, area.w, area.h, plane.get(), area.x, area.y);
  return picture;
}

// Remembers which badge shows, how long, and which bits were dealt with before. RunStatus owns the
// one object and calls Wait and Look by turns on its thread.
class StatusBadges {
 public:
  int Wait() const;  // milliseconds until something is to be done
  void Look(bool changed);

 private:
  const Badge* Choose(uint32_t bits, bool effectPasses) const;
  void Show(const Badge* badge);

  // Points into kBadges, or is null when nothing shows.
  const Badge* shown_ = nullptr;
  int64_t begin_ = 0, end_ = 0;  // of a badge that passes
  // Bits that were still set after the last Look; a set bit that is not among them is a new
  // request.
  uint32_t seen_ = 0;
};

int StatusBadges::Wait() const {
  constexpr int kPatience = 500;  // the thread looks whether it is to stop
  if (!shown_ || shown_->end == Badge::kStays) return kPatience;
  // With 200 ms left it gives 200, with 3000 left 500, and past the end 0, so that Look runs at
  // once.
  return int(std::clamp<int64_t>(end_ - MonotonicMs(), 0, kPatience));
}

// An effect's badge that stays is seen when there is nothing else.
const Badge* StatusBadges::Choose(uint32_t bits, bool effectPasses) const {
  const uint32_t fresh = bits & ~seen_;
  // Tries the new requests first, then what is set apart from effects, then everything; within a
  // round the table's order decides. With pause set and seen, a new volume bit wins, and pause
  // comes back when the volume is over.
  for (uint32_t choice : {fresh, effectPasses ? bits : bits & ~kEffects, bits}) {
    for (const Badge& badge : kBadges) {
      if (choice & badge.bit) return &badge;
    }
  }
  return nullptr;
}

void StatusBadges::Show(const Badge* badge) {
  shown_ = badge;
  if (!badge) return KROsd_ReleaseOsdNode(OSDNODE_STATUS);
  const bool isEffect = IsEffect(*badge);
  // ShowBMPFile reads both flags to decide whether the effect's name lies over the picture, so
  // they must be set before DrawnBadge. Another badge clears both.
  gnYinXiaoLastShowFlag = isEffect;
  if (isEffect)
    WriteEffectName(*badge);
  else
    gnYinXiaoShow = 0;
  MemoryDC picture = DrawnBadge(*badge);
  if (!picture) picture = WrittenBadge(*badge);
  const KMRect area = BadgeArea();
  KROsd_ShowPicture(OSDNODE_STATUS, std::move(picture), area.x, area.y);
}

void StatusBadges::Look(bool changed) {
  const bool isOver = shown_ && shown_->end != Badge::kStays && MonotonicMs() >= end_;
  // Most waits end without an event just to look for a stop; then the badge is left alone.
  if (!changed && !isOver) return;
  // A song tells its track as it begins: the guest first reads what the key did.
  const uint32_t fresh = info.OSDType & ~seen_;
  // Holds when the only new bits are tracks. It leaves seen_ as it is, so the track still counts
  // as new later. If "next" began at 0 and the track comes at 400 ms, "next" ends at 1500 instead
  // of 3000 and the track follows.
  if (shown_ && !isOver && (shown_->bit & kSongChanges & info.OSDType) && fresh && !(fresh & ~kTracks)) {
    end_ = begin_ + kChangeTime;
    return;
  }
  const bool goesOn = isOver && IsEffect(*shown_) && gnKtvYinXiaoKeepShowingFlag;
  // Time is up, so the bit goes. An effect that is to be kept holds its bit and can be chosen
  // again.
  if (isOver && !goesOn) info.OSDType &= ~shown_->bit;
  // One copy for all that follows: a bit set by another thread after this is not in seen_ and
  // counts as new next time.
  const uint32_t bits = info.OSDType;
  const Badge* next = Choose(bits, shown_ && IsEffect(*shown_) && !isOver);
  const bool isNew = next && (next->bit & ~seen_);
  // One badge passes at a time: what it replaces does not come back behind it. The medley's card shows its
  // own songs.
  uint32_t done =
      bits & (kPassing | OSDTYPE_SHOWCHUANSHAO) & ~(next && next->end == Badge::kPasses ? next->bit : 0);
  // Keeps the effect's bit while another badge covers it, so that the effect returns afterwards.
  if (gnKtvYinXiaoKeepShowingFlag && next && !IsEffect(*next)) done &= ~kEffects;
  info.OSDType &= ~done;
  // A step's bit is among those done, so it is missing here and the next press counts as new
  // again.
  seen_ = bits & ~done;
  // A step's bit is gone while its badge still shows.
  const bool isStepShown = shown_ && shown_->end == Badge::kStep && !isOver;
  // Without this, an event that brings nothing new would replace the volume by a staying badge, or
  // by nothing, before its time.
  if (isStepShown && !isNew) return;
  // Time starts anew even for the same badge, so a repeated key keeps it in sight longer.
  begin_ = MonotonicMs();
  end_ = begin_ + kBadgeTime;
  // The same badge is drawn again only if it has a number, which may have changed.
  if (next != shown_ || (next && next->value)) Show(next);
}

// ---- Staff is coming

void ShowCallPicture() {
  // A job of its own, as loading from the server and the wait of three seconds would hold up the
  // badges.
  StartJob("call picture", [](Worker& self) {
    MemoryDC picture =
        StatusPictureFromApache(CommandText("http://%s/CallService.bmp", gKtvsvrip.Get().c_str()).c_str());
    if (!picture) return;
    const int x = (KROSDWIDTH - WidthOf(picture)) / 2, y = (KROSDHEIGHT - HeightOf(picture)) / 2;
    KROsd_ShowPicture(OSDNODE_CALLSERVICE, std::move(picture), x, y);
    self.Wait(kCallTime);
    KROsd_ReleaseOsdNode(OSDNODE_CALLSERVICE);
  });
}

void RunStatus(Worker& self) {
  StatusBadges badges;
  while (!self.Stopping()) {
    const bool changed = WaitForSingleObject(info.OSDEvent, badges.Wait()) == 0;
    // The exchange takes the request, so that it gives one picture however often the event comes.
    if (changed && gnShowCallService.exchange(0) == 1) ShowCallPicture();
    badges.Look(changed);
  }
  KROsd_ReleaseOsdNode(OSDNODE_STATUS);
}

// ---- Microphones

void KRMikeThread(Worker& self) {
  while (!self.Stopping()) {
    if (WaitForSingleObject(gMikeThread, 500) != 0) continue;
    MemoryDC picture;
    {
      LockGuard held(gMikeTypeMutex);
      // Numbers 1 to 5 become places 0 to 4. Any other number, or an empty place, shows nothing.
      const int n = gMikePicType - 1;
      // Copied under the lock, so that it is free again during the two seconds of showing and
      // ShowMicrophoneBadge need not wait for them.
      if (n >= 0 && n < int(gpMikeImage.size()) && gpMikeImage[n]) picture = OsdPictureOf(*gpMikeImage[n]);
    }
    if (!picture) continue;
    const int x = (KROSDWIDTH - WidthOf(picture)) / 2, y = (KROSDHEIGHT - HeightOf(picture)) / 2;
    KROsd_ShowPicture(OSDNODE_MICROPHONE, std::move(picture), x, y);
    self.Wait(kMicrophoneTime);
    KROsd_ReleaseOsdNode(OSDNODE_MICROPHONE);
  }
}

// ---- The venue's logo, and the time beside it

MemoryDC LogoAndTime(const tm& now) {
  const int height = ByPlane(90, 60);  // all the room above the caption bar
  const OsdTextStyle style = {.size = ByPlane(36, 24), .outlined = true};
  const std::string time = CommandText("%02d:%02d", now.tm_hour, now.tm_min);
  MemoryDC logo = StatusPicture((std::string(kOsdFolder) + "KTV-logo.bmp").c_str());
  int logoWidth = logo ? WidthOf(logo) : 0, logoHeight = logo ? HeightOf(logo) : 0;
  // A logo that is too high shrinks in proportion: 180 x 120 at a height of 90 becomes 135 x 90.
  // The width must come first, as it needs the old height.
  if (logoHeight > height) logoWidth = logoWidth * height / logoHeight, logoHeight = height;
  // Without a logo the time moves to the left edge.
  const int left = logoWidth ? logoWidth + style.size / 2 : 0;
  MemoryDC picture = NewOsdPicture(left + OsdTextWidth(time, style) + 8, height);
  if (!picture) return nullptr;
  if (logo) {
    const int top = (height - logoHeight) / 2;
    KROsdBitBltEx(picture.get(), 0, top, logoWidth, logoHeight, 49, logo.get(), 0, 0, WidthOf(logo),
                  HeightOf(logo), picture.get(), 0, top, logoWidth, logoHeight, 0, 255);
  }
  DrawOsdText(picture.get(), left, (height - style.size) / 2, time, style);
  return picture;
}

void RunClock(Worker& self) {
  constexpr int kPlace = 30;
  // No minute is -1, so the first pass draws at once. Later ones look each second and draw when
  // the minute differs, which also reads the logo's file again.
  for (int shown = -1; !self.Stopping();) {
    const time_t seconds = time(nullptr);
    tm now{};
    localtime_r(&seconds, &now);
    if (now.tm_min != shown) KROsd_ShowPicture(OSDNODE_LOGO, LogoAndTime(now), kPlace, kPlace);
    shown = now.tm_min;
    self.Wait(1000);
  }
  KROsd_ReleaseOsdNode(OSDNODE_LOGO);
}

}  // namespace

void ShowMicrophoneBadge(int picture) {
  // Number and event are set under the lock that the thread takes to read the number.
  LockGuard held(gMikeTypeMutex);
  gMikePicType = picture;
  SetEvent(gMikeThread);
}

void StartStatusThreads() {
  StartJob("status badges", RunStatus);
  StartJob("microphone badge", KRMikeThread);
  StartJob("clock on the TV", RunClock);
}

}  // namespace ktv
