// The venue's activities as a strip of cards, each with its name and a badge for its state.

#include <algorithm>
#include <utility>

#include "device/gbk.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/strip_pen.h"
#include "ui/services/activities/activities.h"
#include "ui/services/activities/activity.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int kMostCards = 8, kLeft = 40, kTop = 160, kPitch = 280, kStripWidth = 1240;
constexpr int kCaptionHeight = 50;
constexpr KRPoint kCaptionInCard = {10, 322};
// Eight cards take slots 312 to 319 and eight captions 320 to 327. Raising kMostCards without
// moving these bases would make the groups overlap.
constexpr int kCardSlot = 312, kCaptionSlot = 320, kBadgeSlot = 328;  // the badges are pictures of the skin
constexpr uint32_t kFirstCard = 0x11314000;

// A command with 0xfff0
enum Kind : uint32_t {
  kPageBack = 0x1000,
  kPageForward = 0x2000,
  kBack = 0x3000,
  kCard = 0x4000,
  kHome = 0x9000
};
// Drops the lowest four bits, which hold a card's number: 0x11314003 gives kCard here, and
// `command & 15` gives card 3.
uint32_t KindOf(uint32_t command) { return command & 0xfff0; }

StripPen pen;
// Borrowed from the view's hotspots while a touch is down, so it has to be cleared before they go.
Hotspot* pressed = nullptr;

WindowRecord& View() { return gClientView[kActivityView]; }
SharedInt gViewActivityMoveOffset{0}, gViewActivityMaxOffset{0};  // the cards are scrolled by; at most
Strip TheStrip() { return {gViewActivityMoveOffset, gViewActivityMaxOffset}; }

// ---- Drawing

void DrawCard(int card, const ActivityRecord& activity) {
  // Card and caption are drawn off screen and stored as 3-D pictures, so that scrolling moves them
  // without drawing them again. If either context can't be had, both slots keep what they had.
  const MemoryDC picture(CreateCompatibleDCEx(nullptr, kCardWidth, kCardHeight));
  const MemoryDC caption(CreateCompatibleDCEx(nullptr, kCardWidth, kCaptionHeight));
  if (!picture || !caption) return;
  DrawActivityCard(picture.get(), {0, 0}, activity, kActivityPage);
  const TextStyle style = {LanguageFont(0), 22};
  Canvas canvas(caption.get());
  canvas.Write(0, 0, canvas.Shortened(gbk::Field(activity.name), style, kCardWidth - 20), style, kCardWidth);
  GFX3D_Image_Update(gh3DImage[kCardSlot + card], picture.get(), 0, 0, kCardWidth, kCardHeight);
  GFX3D_Image_Update(gh3DImage[kCaptionSlot + card], caption.get(), 0, 0, kCardWidth, kCaptionHeight);
}

// The paging commands are off here, as the strip scrolls instead. Cards are live up to the number
// of activities: with three of them, numbers 0 to 2 are live and 3 to 7 disabled.
bool IsUsable(const WindowRecord& view, uint32_t command) {
  const uint32_t kind = KindOf(command);
  if (kind == kPageBack || kind == kPageForward) return false;
  return kind == kBack || kind == kHome || int(command & 15) < view.lDBTotal;
}

int ViewActivityDraw(WindowRecord& view, int) {
  for (Hotspot& button : view.Hotspots()) SetLive(button, IsUsable(view, button.dwID) ? kNormal : kDisabled);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  for (int card = 0; const ActivityRecord& activity : view.Records<ActivityRecord>())
    DrawCard(card++, activity);
  UploadEdge();
  DrawPageCounter(0, 0);
  return 1;
}

// Puts together a frame from pictures that ViewActivityDraw has stored. The badges are shared: two
// running activities place the same slot twice, at different x.
void DrawFrame() {
  BeginListFrame();
  int x = kLeft - gViewActivityMoveOffset;
  for (int card = 0; const ActivityRecord& activity : View().Records<ActivityRecord>()) {
    PutObject(kCardSlot + card, float(x), kTop);
    PutObject(kCaptionSlot + card, float(x + kCaptionInCard.x), kTop + kCaptionInCard.y);
    // The state comes from the server; this test keeps the slot within the three badges, 328 to
    // 330.
    if (activity.state >= kActivityComing && activity.state <= kActivityEnded)
      PutObject(kBadgeSlot + activity.state, float(x), kTop);
    x += kPitch;
    ++card;
  }
  PutEdge();
}

// The lock is held from the first placement until the frame is shown, as in ViewActivityIdlePro,
// so that two frames don't mix.
void ViewActivityDefaultShow() {
  FrameLock frame;
  DrawFrame();
  ShowListFrame();
}

// With a button, that button is redrawn; without one, the strip springs to rest. Either way a last
// frame follows with the final state.
void ViewActivityShow(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button)
    DrawEdgeButton(view, *button, button->wState);
  else
    SpringToEnd(TheStrip(), code, ViewActivityDefaultShow);
  ViewActivityDefaultShow();
}

void ViewActivityIdlePro(WindowRecord&, int copy) {
  FrameLock frame;
  DrawFrame();
  if (copy) GFX3D_GetDisplay();
}

// ---- The pen

Hotspot* ButtonUnder(WindowRecord& view, int x, int y) {
  // The hotspots stay where the unscrolled cards are, so within the strip's band the offset is
  // added to the touch. Scrolled by 280, a touch at x 50 looks up 330, inside card 1 (320 to 560),
  // which is drawn at 40. Buttons outside the band don't scroll and get the plain x.
  constexpr int kStripTop = 21, kStripBottom = 459;
  const int below = y - view.rcWindow.top;
  return ButtonAt(view, below >= kStripTop && below <= kStripBottom ? x + gViewActivityMoveOffset : x, y);
}

void ViewActivityLBtnDown(WindowRecord& view, uint32_t tick, int x, int y) {
  // The pen hears of the touch before the button is looked up, so a drag can also start between
  // the cards.
  pen.Down(view, tick, x, y);
  pressed = ButtonUnder(view, x, y);
  if (!pressed) return;
  pressed->wState = kPressed;
  view.Show(pressed, kShowPressed);
}

void ViewActivityMouseMove(WindowRecord& view, uint32_t tick, int x, int y) {
  if (pen.Move(view, gViewActivityMoveOffset, -kOverscroll, gViewActivityMaxOffset + kOverscroll, tick, x, y))
    view.Show();
}

void ViewActivityLBtnUp(WindowRecord& view, uint32_t, int x, int y) {
  const StripPen ended = pen.Lift({x, y});
  // `pressed` is emptied before the command runs, because the command may leave this page and so
  // destroy its state.
  if (Hotspot* button = std::exchange(pressed, nullptr)) {
    button->wState = kNormal;
    view.Show(button, kShowReleased);
    // A tap counts if the pen hasn't dragged and is still over the button it went down on;
    // otherwise the strip is let go below.
    if (!ended.Drags() && button == ButtonUnder(view, x, y)) {
      view.HandleLBtnUp(button->dwID);
      return;
    }
  }
  ended.LetGo(view, TheStrip());  // also after a touch that has stopped it beyond an end
}

// ---- Commands

void OpenActivity(const ActivityRecord& activity) {
  // Has to come first: the switch below reads gnActivityID and gszActivityViewNavigation, which
  // this sets.
  ChooseActivity(activity);
  // A type that is neither a score contest nor a level challenge opens the contest of recordings.
  const int view = activity.type == kScoreContest     ? kScoreActivityView
                   : activity.type == kLevelChallenge ? kLevelView
                                                      : CLIENTVIEW_ACTIVITYSONG;
  SwitchView(view, {.module = view == kScoreActivityView ? kScoreRulesPage : 0,
                    .mode = gnActivityID,
                    .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole),
                    .caption = gszActivityViewNavigation});
}

int ViewActivityHandleLBtnUp(WindowRecord& view, uint32_t command) {
  const auto activities = view.Records<ActivityRecord>();
  switch (KindOf(command)) {
    case kCard:
      // Four bits can name 16 cards, so the number is checked against the records.
      if (const size_t card = command & 15; card < activities.size()) OpenActivity(activities[card]);
      break;
    case kBack:
      gnCurLable = 0;
      SwitchView(kMainView);
      break;
    case kHome:
      LeaveForFirstPage();
      break;
  }
  return 1;
}

// ---- The page's life

int ViewActivityInitialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  EndMotions();
  view.Take(Query<ActivityRecord>(Ask::kInternet, "LooKUp_KTVNewActivityList \r\n\r\n"));
  // Slots and buttons exist for eight cards, so further activities are left out. The cap comes
  // before the scroll range, which is worked out from it.
  view.lDBTotal = std::min(view.lDBTotal, kMostCards);
  // Eight cards need 2240 pixels and scroll by up to 1000; four need 1120, fit into 1240 and don't
  // scroll.
  gViewActivityMaxOffset = std::max(0, kPitch * view.lDBTotal - kStripWidth);
  RetryMissingPictures();
  return 1;
}

void ViewActivityDestroy(WindowRecord& view) {
  // Stopped first, so that no frame is still being drawn from the slots dropped below.
  StopDrawThread();
  pen = {};
  if (pressed) std::exchange(pressed, nullptr)->wState = kNormal;
  ForgetPage(view);
  for (int card = 0; card < kMostCards; ++card) {
    DropPictureSlot(kCardSlot + card);
    DropPictureSlot(kCaptionSlot + card);
  }
  KR3D_UpdateBGSurface();
}

}  // namespace

// Makes a button for each possible card, before the number of activities is known; IsUsable later
// disables the spare ones.
void CreateViewActivityHotSpot(WindowRecord& view) {
  constexpr int kButtonTop = 80;
  for (int card = 0; card < kMostCards; ++card) {
    Hotspot& button = view.Hotspots().emplace_back();
    const int x = kLeft + card * kPitch;
    button.dwID = kFirstCard + uint32_t(card);
    button.byAttribute = 1;
    button.wFlags = kLive | kStateFrame;
    button.rcHotspot = {x, kButtonTop, x + kCardWidth, kButtonTop + kCardHeight};
  }
}

void ViewActivityCreate(WindowRecord& view) {
  view.on = {.Create = ViewActivityCreate,
             .Destroy = ViewActivityDestroy,
             .Initialize = ViewActivityInitialize,
             .Press = ClientViewPressShell,
             .LBtnUp = ViewActivityLBtnUp,
             .LBtnDown = ViewActivityLBtnDown,
             .MouseMove = ViewActivityMouseMove,
             .HandleLBtnUp = ViewActivityHandleLBtnUp,
             .Draw = ViewActivityDraw,
             .Show = ViewActivityShow,
             .IdlePro = ViewActivityIdlePro,
             .Fling = [](WindowRecord&, int direction, int speed) {
               FlingAndSpringBack(TheStrip(), direction, speed);
             }};
  view.lCurData = 0;
  view.pNavigation = &gNavigationView;
  // A new visit starts at the first card. The slots made below are those that ViewActivityDestroy
  // drops, so the two loops have to match.
  gViewActivityMoveOffset = 0;
  for (int card = 0; card < kMostCards; ++card) {
    MakePictureSlot(kCardSlot + card, kCardWidth, kCardHeight);
    MakePictureSlot(kCaptionSlot + card, kCardWidth, kCaptionHeight);
  }
  gLeftTopPanel.Draw();
  KR3D_UpdateBGSurface();
}

}  // namespace ktv
