/*
 * Draws the running score, the song's result and short notes as pictures on OSD nodes. The result
 * and the notes run in threads of their own, while the running score is drawn by its caller.
 * Result and ranking share one node, and the running score stands in the same place as the result,
 * so gResultIsShown decides who may draw: it is set before the result's thread starts and cleared
 * after its node is released.
 */
#include "osd/singing/score_show.h"

#include <algorithm>
#include <atomic>
#include <string>

#include "device/clock.h"
#include "device/event.h"
#include "device/lock.h"
#include "device/worker.h"
#include "ktv/engine/score_switch.h"
#include "ktv/play_state.h"
#include "ktv/score_state.h"
#include "osd/caption.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/singing/score_pictures.h"
#include "widget/krdc.h"

namespace ktv {

namespace {

constexpr uint32_t kGold = 0xFFFFD040;
constexpr int kOver = 49;  // blit mode

std::atomic<bool> gResultIsShown{false};

// ---- Numbers in the venue's digits

const PicDcInfo* Digit(char digit) {
  // Takes only '0' to '9': the table's digits begin at 1, so '7' is found at 8.
  const PicDcInfo& picture = gScorePicDcInfo_st[1 + digit - '0'];
  return gIsScoreSwitchStatue && picture.hDC && picture.nHeight > 0 ? &picture : nullptr;
}

bool HasDigits(const std::string& number) {
  // One missing digit sends the whole number to the text font. WidthOf and DrawNumber both ask
  // here, so the measured width fits what is drawn.
  return std::all_of(number.begin(), number.end(), [](char digit) { return Digit(digit) != nullptr; });
}

int WidthOf(const std::string& number, int height) {
  if (!HasDigits(number)) return OsdTextWidth(number, {.size = height * 3 / 4, .outlined = true});
  int width = 0;
  // Scaled to the height with the proportions kept: a digit of 40 by 60 becomes 60 wide at height
  // 90. DrawNumber must round each digit the same way, or numbers would not sit where they were
  // measured.
  for (char digit : number) width += Digit(digit)->nWidth * height / Digit(digit)->nHeight;
  return width;
}

void DrawNumber(HDC to, int x, int y, int height, const std::string& number) {
  if (!HasDigits(number)) {
    DrawOsdText(to, x, y, number, {.size = height * 3 / 4, .colour = kGold, .outlined = true});
    return;
  }
  for (char digit : number) {
    const PicDcInfo& picture = *Digit(digit);
    const int width = picture.nWidth * height / picture.nHeight;
    KROsdBitBltEx(to, x, y, width, height, kOver, picture.hDC, 0, 0, picture.nWidth, picture.nHeight, to, x,
                  y, width, height, 0, 255);
    x += width;
  }
}

// ---- While the song plays

// "得分" and a number in a box.
void DrawLine(HDC to, const KMRect& box, const char* name, int value) {
  const std::string number = std::to_string(value);
  const int size = box.h / 2, side = box.h / 4;
  FillRoundedBox(to, box, box.h / 4, kOsdBoxColour);
  DrawOsdText(to, box.x + side, box.y + box.h / 6, name, {.size = size});
  const int height = box.h * 3 / 4;
  // The number ends at the right margin, so it grows to the left. In a box 56 high it is 42 high
  // and begins 7 below the top.
  DrawNumber(to, box.x + box.w - side - WidthOf(number, height), box.y + box.h / 8, height, number);
}

}  // namespace

void ShowRunningScore(int total, std::optional<int> sentence) {
  if (gResultIsShown) return;  // the last song's, in the same place
  const int height = ByPlane(56, 36), width = height * 7 / 2, gap = height / 4;
  // At height 56 one box is 196 wide, and two with their gap of 14 are 406.
  MemoryDC picture = NewOsdPicture(sentence ? 2 * width + gap : width, height);
  if (!picture) return;
  DrawLine(picture.get(), {0, 0, width, height}, "得分", total);
  if (sentence) DrawLine(picture.get(), {width + gap, 0, width, height}, "本句", *sentence);
  KROsd_ShowPicture(OSDNODE_SCORE, std::move(picture), ByPlane(40, 24), BelowCaptionBar());
}

void HideRunningScore() { KROsd_ReleaseOsdNode(OSDNODE_SCORE); }

// ---- The result

namespace {

enum ResultStates { kNone = 0, kShown = 1, kShownWhilePaused = 4 };
constexpr int kNumberPlace = 280;  // so wide is the place that GRADELEFT and GRADETOP leave for the number

// For its time, or until the guests want to go on. The song's own end is no such wish: the result can be
// ended once the next song has begun.
void StandResult(Worker& self) {
  constexpr int kTime = 6000, kSongChange = 3000, kLook = 50;
  const int64_t begin = MonotonicMs();
  int64_t end = begin + kTime;
  bool canBeEnded = false;
  while (self.Wait(kLook) && MonotonicMs() < end) {
    if (!canBeEnded && (gnIsVideoStart || MonotonicMs() > begin + kSongChange)) {
      canBeEnded = true;
      // Whatever the state was before is overwritten, so only a change made from now on ends the
      // result early.
      gResultStatue = kShown;
    }
    const int state = gResultStatue;
    // Each look during a pause moves the end on, so the result keeps its full six seconds after
    // the pause.
    if (state == kShownWhilePaused) end = MonotonicMs() + kTime;
    if (canBeEnded && state != kShown && state != kShownWhilePaused) break;
  }
}

MemoryDC ResultPicture(int total) {
  const int width = ByPlane(480, 320), height = ByPlane(300, 200), digits = height / 2;
  MemoryDC picture = NewOsdPicture(width, height);
  if (!picture) return nullptr;
  // A missing background, or one that yields no picture, is replaced by a plain box.
  if (MemoryDC ground = gpScoreBgImage ? OsdPictureOf(*gpScoreBgImage.load()) : nullptr) {
    KROsdBitBltEx(picture.get(), 0, 0, width, height, kOver, ground.get(), 0, 0, WidthOf(ground),
                  HeightOf(ground), picture.get(), 0, 0, width, height, 0, 255);
  } else {
    FillRoundedBox(picture.get(), {0, 0, width, height}, height / 12, kOsdBoxColour);
  }
  DrawCentredOsdText(picture.get(), {0, height / 12, width, height / 5}, "本次得分", {.size = height / 8});
  const std::string number = std::to_string(total);
  // In a picture 480 wide the place begins at 100, and a number 120 wide is centred in it at 180.
  const int left = (width - kNumberPlace) / 2 + (kNumberPlace - WidthOf(number, digits)) / 2;
  DrawNumber(picture.get(), left, height * 3 / 8, digits, number);
  return picture;
}

}  // namespace

void ShowScoreResult(int total) {
  // Set before the thread starts, so that ShowRunningScore and the ranking hold back at once.
  gResultIsShown = true;
  const bool started = StartJob("score result", [total](Worker& self) {
    const int width = ByPlane(480, 320), height = ByPlane(300, 200);
    // Moves the picture so that the number's place, not the picture's corner, lies at GRADELEFT
    // and GRADETOP. With a width of 480 it begins 100 to the left, which the margin in
    // ResultPicture makes up for; 3/8 of the height cancels out likewise.
    KROsd_ShowPicture(OSDNODE_SCORERESULT, ResultPicture(total), GRADELEFT + (kNumberPlace - width) / 2,
                      GRADETOP - height * 3 / 8);
    StandResult(self);
    KROsd_ReleaseOsdNode(OSDNODE_SCORERESULT);
    // The node is released before the flag falls: TellRankings waits for the flag and then uses
    // the same node, and a later release would take its picture away.
    gResultStatue = kNone;
    gResultIsShown = false;
  });
  if (!started) gResultIsShown = false;
}

// ---- Notes

namespace {

constexpr int kRankGoes = 3;  // scoreRankShowFlag

// A name that is too long for the TV gives way to the figures behind it.
void ShowLine(int slot, std::string_view name, const std::string& figures, int y) {
  const OsdTextStyle style = {.size = ByPlane(36, 24)};
  // What is left for the name once the figures and the box's rounded ends, together one height,
  // have their share.
  const int height = style.size * 2, room = KROSDWIDTH - height - OsdTextWidth(figures, style);
  const std::string text = ShortenOsdText(name, style, room) + figures;
  const int width = std::min(OsdTextWidth(text, style) + height, KROSDWIDTH);
  MemoryDC picture = NewOsdPicture(width, height);
  if (!picture) return;
  FillRoundedBox(picture.get(), {0, 0, width, height}, height / 2,
                 kOsdBoxColour | 0xff000000);  // hides a title
  DrawCentredOsdText(picture.get(), {0, 0, width, height}, text, style);
  KROsd_ShowPicture(slot, std::move(picture), (KROSDWIDTH - width) / 2, y);
}

void TellSwitches(Worker& self) {
  constexpr int kShownFor = 4000, kLook = 200;
  int64_t end = 0;
  while (!self.Stopping()) {
    // The text follows the switch as it stands now, and each new event starts the four seconds
    // again. An end of 0 means that no note is shown.
    if (WaitForSingleObject(gScoreSwitchEvent, kLook) == 0) {
      ShowLine(OSDNODE_SCORESWITCH, gIsScoreThread ? "打分已开启" : "打分已关闭", "", BelowCaptionBar());
      end = MonotonicMs() + kShownFor;
    } else if (end && MonotonicMs() >= end) {
      KROsd_ReleaseOsdNode(OSDNODE_SCORESWITCH);
      end = 0;
    }
  }
}

void ShowRanking() {
  std::string name, figures;
  {
    // The message is copied under the lock, and the slower drawing happens without it.
    LockGuard held(gScoreMsgLock);
    name = gScoreMsg.name;
    figures = "  " + std::to_string(gScoreMsg.score) + " / " + std::to_string(gScoreMsg.rank);
  }
  ShowLine(OSDNODE_SCORERESULT, name, figures, GRADETOP);
}

void TellRankings(Worker& self) {
  constexpr int kShownFor = 5000, kLook = 200;
  while (!self.Stopping()) {
    if (WaitForSingleObject(gScoreMsg.event, kLook) != 0) continue;
    // The message is read only after this wait, so what is shown is the latest one, not the one
    // that set the event.
    while ((gResultIsShown || gOsdNode[OSDNODE_USERMSG].shown) && self.Wait(kLook)) {  // in the same place
    }
    showRankFlag = 0;
    scoreRankShowFlag = 1;
    ShowRanking();
    for (int64_t end = MonotonicMs() + kShownFor; MonotonicMs() < end && scoreRankShowFlag != kRankGoes;)
      if (!self.Wait(50)) break;
    // A result that has begun meanwhile has taken over the node and must keep it.
    if (!gResultIsShown) KROsd_ReleaseOsdNode(OSDNODE_SCORERESULT);
  }
}

}  // namespace

void StartScoreNotes() {
  // The event must exist before TellRankings waits for it; a second call keeps the one already
  // there.
  if (!gScoreMsg.event) gScoreMsg.event = CreateEvent();
  StartJob("score switch", TellSwitches);
  StartJob("score ranking", TellRankings);
}

}  // namespace ktv
