/*
 * Shows one line at the foot of the TV, page by page, and after a quiet time a text of the venue's
 * own. The setters only store the text, state and pauses under gLock and then signal gNewText. A
 * single job copies them under the lock, draws without it, and leaves a page early when the event
 * is set. A text that arrives replaces the one before; there is no queue.
 */
#include "osd/info_bar.h"

#include <algorithm>
#include <mutex>
#include <string>

#include "device/clock.h"
#include "device/event.h"
#include "device/gbk.h"
#include "device/worker.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/cloud/service_info.h"
#include "osd/caption.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "widget/texts.h"

namespace ktv {

namespace {

constexpr int kPageTime = 6000;
constexpr int kIdleSeconds = 90;  // without any caption, before a text of the venue's own

// The order counts: Put compares the states to keep a hint from replacing a message or caption.
enum State : int { kIdle = 0, kClientHint = 1, kMessage = 2, kCaption = 3 };

struct InfoBar {
  int pauses = 0;  // 0 to 255; above 0 nothing shows
  bool isPending = false;
  State state = kIdle;
  SongName text;
  std::string welcome;
};
std::mutex gLock;
InfoBar gADBarInfo;
EventObject* const gNewText = CreateEvent();

void Put(State state, std::string_view text, int language = 0) {
  constexpr size_t kMostBytes = 1023;
  {
    std::lock_guard held(gLock);
    // A hint that is turned down doesn't take back a pause either.
    if (state == kClientHint && gADBarInfo.state > kClientHint) return;
    gADBarInfo.pauses = 0;
    gADBarInfo.isPending = true;
    gADBarInfo.state = state;
    gADBarInfo.text = {gbk::Cut(text, kMostBytes), OsdScript(language)};
  }
  SetEvent(gNewText);
}

int ChangePauses(int step, int value) {
  {
    std::lock_guard held(gLock);
    // A resume too many stays at 0, and a step of -255 clears any number of pauses.
    gADBarInfo.pauses = std::clamp(gADBarInfo.pauses + step, 0, 255);
  }
  SetEvent(gNewText);
  return value;
}

// ---- The bar

bool IsPaused() {
  std::lock_guard held(gLock);
  return gADBarInfo.pauses > 0;
}

std::string VenueName() {
  auto venue = VenueInfo();
  return venue ? venue->city + " " + venue->name : "";
}

std::string IdleText() {
  static unsigned turn = 0;
  std::string code = gnDisableHouseCode ? "" : gcWxCode_a.Get();
  std::lock_guard held(gLock);
  // VenueName runs with gLock held, so nothing it calls may come back to a function that takes
  // this lock.
  const std::string texts[] = {gADBarInfo.welcome, VenueName(), code.empty() ? "" : "房间码 " + code};
  for (size_t n = 0; n < std::size(texts); ++n) {
    // turn goes on from call to call: welcome, venue, room code, with empty ones skipped.
    const std::string& text = texts[turn++ % std::size(texts)];
    if (!text.empty()) return text;
  }
  return "";
}

void DrawPage(const Words& text, const OsdTextStyle& style) {
  const int height = ByPlane(36, 28), margin = height / 2, safeEdge = ByPlane(8, 6);
  const int width = OsdTextWidth(text, style) + 2 * margin;
  MemoryDC picture = NewOsdPicture(width, height);
  if (!picture) return;
  FillRoundedBox(picture.get(), {0, 0, width, height}, height / 2, kOsdBoxColour);
  DrawCentredOsdText(picture.get(), {margin, 0, width - 2 * margin, height}, text, style);
  KROsd_ShowPicture(OSDNODE_INFOBAR, std::move(picture), (KROSDWIDTH - width) / 2,
                    KROSDHEIGHT - height - safeEdge);
}

// Page by page. A new text or a pause ends it.
void ShowText(Worker& self, Words words) {
  const OsdTextStyle style = {.size = ByPlane(28, 20)};
  const int room = KROSDWIDTH * 9 / 10;
  while (!words.text.empty() && !self.Stopping() && !IsPaused()) {
    const Words page = FitOsdWords(words, style, room);
    // Not even one character fits; without this the loop would never get further.
    if (page.text.empty()) break;
    DrawPage(page, style);
    words.text.remove_prefix(page.text.size());
    const int64_t end = MonotonicMs() + kPageTime;
    while (MonotonicMs() < end && !self.Stopping()) {
      if (WaitForSingleObject(gNewText, 500) == 0) return;
    }
  }
}

void RunInfoBar(Worker& self) {
  int64_t lastText = MonotonicMs() / 1000;
  while (!self.Stopping()) {
    InfoBar now;
    // Before the copy: a text put in between sets the event again. The other way round, its signal
    // would be lost.
    ResetEvent(gNewText);
    {
      std::lock_guard held(gLock);
      now = gADBarInfo;
      // While paused, a text stays pending and shows after the pause. One already on show is no
      // longer pending and doesn't come back.
      if (now.pauses == 0) gADBarInfo.isPending = false;
    }
    const int64_t quietSince = std::max(lastText, LastCaptionTime());
    const bool isIdle = !now.isPending && MonotonicMs() / 1000 - quietSince >= kIdleSeconds;
    if (now.pauses > 0) {
      KROsd_ReleaseOsdNode(OSDNODE_INFOBAR);
    } else if (now.isPending || isIdle) {
      // A hint brings the idle text at once, without the 90 quiet seconds.
      if (isIdle || now.state == kClientHint) now.text = {IdleText(), Script::kChinese};
      ShowText(self, now.text);
      lastText = MonotonicMs() / 1000;
    }
    {
      std::lock_guard held(gLock);
      // The next text takes over the bar without a gap. During a pause this must not happen, or
      // the loop would spin without waiting.
      if (gADBarInfo.isPending && gADBarInfo.pauses == 0) continue;
      if (!gADBarInfo.isPending) gADBarInfo.state = kIdle;
    }
    KROsd_ReleaseOsdNode(OSDNODE_INFOBAR);
    WaitForSingleObject(gNewText, 500);
  }
  KROsd_ReleaseOsdNode(OSDNODE_INFOBAR);
}

}  // namespace

void SetInfoBarMessage(std::string_view text) { Put(kMessage, text); }
void SetInfoBarCaption(std::string_view text, int language) {
  if (!CaptionBarRuns()) Put(kCaption, text, language);
}
void SetInfoBarClientHint() { Put(kClientHint, ""); }
// An empty text has no pages, so the bar goes away, and the quiet time starts anew.
void ClearInfoBar() { Put(kMessage, ""); }
void ShowInfoText(int number) { Put(kMessage, UserText(number), -1); }

void SetInfoBarWelcome(std::string_view text) {
  // No signal: the welcome is first read when an idle text is next due.
  std::lock_guard held(gLock);
  gADBarInfo.welcome = text;
}

int PauseADBarThreads(int value) { return ChangePauses(1, value); }
int ResumeADBarThreads(int value) { return ChangePauses(-1, value); }
void ResetInfoBarPause() { ChangePauses(-255, 0); }

void RecordingMedia() { ShowInfoText(113); }
void RecordPlayingMedia() { ShowInfoText(114); }
void StopRecordingMedia() { ShowInfoText(115); }

void ADBarThread() { StartJob("information bar", RunInfoBar); }

}  // namespace ktv
