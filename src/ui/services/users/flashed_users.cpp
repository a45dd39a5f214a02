// Those who have flashed the guest, eight a page: he flashes them back, or taps a name to see more.

#include <algorithm>
#include <string>
#include <utility>

#include "device/gbk.h"
#include "ktv/draw_codes.h"
#include "ui/lists/list_pages.h"
#include "ui/lists/picture_store.h"
#include "ui/lists/sliding_pages.h"
#include "ui/services/users/user_parts.h"
#include "ui/services/users/users.h"
#include "ui/window/buttons.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

using namespace users;

namespace {

// Two columns of 315 fill the 630 pixels of the pane. Four rows take 3 * 60 + 30 = 210 of its 212
// pixels, as the last one needs only the height of a head.
constexpr int kRows = 4, kPerPage = 8, kColumn = 315, kRowHeight = 60, kHead = 30, kNameWidth = 180;
constexpr KRRect kCells = {303, 272, 933, 484}, kGrip = {303, 272, 933, 512}, kCounter = {623, 495, 683, 515};
constexpr uint32_t kHeldColour = 0xFF878787;

// A button's kind is its id without the lowest digit, which is its cell, and the middle ones.
constexpr uint32_t kKindMask = 0xFFFF00F0;
// 0xC0000035 is the name in cell 5: the mask leaves 0xC0000030, which is kName.
enum Kind : uint32_t {
  kFlashBack = 0xB0000020,
  kName = 0xC0000030,
  kPageBack = 0xF0000030,
  kPageOn = 0xF0000040,
  kClose = 0xF0000080
};

PanePen pen;

// The index of the user in the top left cell, from the distance scrolled: 630 pixels are two
// columns and give 8. A column passed only in part does not count, so 400 gives 4. Commands use
// this rather than lCurData, because the pane can come to rest on a column in the middle of a
// page.
int FirstShown() { return gnGuessILikeOrMyLoveSongMoveLength / kColumn * kRows; }

Answer<LoginUserInfo> AskWhoFlashed() {
  const std::optional<UserKey> user = UserOfPage();
  if (!user) return {};
  return Query<LoginUserInfo>(Ask::kCloudSongs, RequestAbout("GetUserInfoWhoFlashLoginUser", *user));
}

// ---- Drawing

void DrawUser(HDC to, Canvas& canvas, const LoginUserInfo& user, int cell, uint32_t colour) {
  // Cells run down the first column and then down the second: cell 5 is at x 303 + 315 = 618 and y
  // 272 + 60 = 332.
  const int x = kCells.left + cell / kRows * kColumn, y = kCells.top + cell % kRows * kRowHeight;
  // The clamp keeps the level between 1 and 12, as the group is used without a check that there is
  // one. The plates follow two other pictures, which the rows of the flash pop-up use for their
  // button.
  const HDC plate = gPersonSpaceDC[2 + *LevelGroup(std::clamp(int(user.UserLv), 1, 12))].hDC;
  LayAt(to, x, y, plate);
  DrawPicture(to, {x + 1, y + 1, kHead, kHead}, gbk::Field(user.PicAddr), {kFlashedYouPopUp},
              {.mask = ghLoginUserRound90DC, .standIn = WebPicture(kDefaultHead)});
  const TextStyle style = {.size = 20, .colour = colour};
  canvas.Write(x + WidthOf(plate) + 11, y + 7, canvas.Shortened(gbk::Field(user.UserName), style, kNameWidth),
               style);
}

// Draws up to eight users from `first` on, with the name in cell `marked` in `colour`. Buttons of
// cells without a user go dead: with 11 users and `first` 8, cells 0 to 2 stay live and 3 to 7 do
// not. The page and close buttons stay live on an empty list too.
void DrawCells(WindowRecord& menu, HDC to, int first, int marked = -1, uint32_t colour = kWhite) {
  for (Hotspot& button : menu.Hotspots()) {
    const uint32_t kind = button.dwID & kKindMask;
    SetLiveIf(button,
              (kind != kFlashBack && kind != kName) || first + int(button.dwID & 0xF) < menu.lDBTotal);
  }
  ClearArea(to, menu.rcWindow);
  ShowTopModuleHotspot(to, menu);
  Canvas canvas(to);
  for (int cell = 0; cell < kPerPage && first + cell < menu.lDBTotal; ++cell) {
    DrawUser(to, canvas, menu.Records<LoginUserInfo>()[size_t(first + cell)], cell,
             cell == marked ? colour : kWhite);
  }
}

void TheyFlashedYouUpDataDraw(WindowRecord& menu, int target) {
  DrawCells(menu, PageContext(target), menu.lCurData * kPerPage);
}

void TheyFlashedYouUpDatePageCountDraw(WindowRecord& menu) {
  // Cleared before the test, so that an old count does not stay when there are no users.
  ClearArea(ghScrMemDC2, kCounter);
  if (menu.lDBTotal == 0) return;
  Canvas(ghScrMemDC2)
      .Write(kCounter.left, kCounter.top,
             std::to_string(menu.lCurData + 1) + "/" + std::to_string(PagesOf(menu)), {.colour = kLight},
             kCounter.right);
}

void DrawAtRest(WindowRecord& menu, int marked = -1, uint32_t colour = kWhite) {
  DrawCells(menu, ghScrMemDC2, FirstShown(), marked, colour);
  TheyFlashedYouUpDatePageCountDraw(menu);
}

int TopMenuTheyFlashedYouDrawWindow(WindowRecord& menu, int) {
  DrawAtRest(menu);
  return 1;
}

// The whole pane is drawn again for one name, which keeps its colour until the next drawing.
void Mark(WindowRecord& menu, uint32_t name, uint32_t colour) {
  DrawAtRest(menu, int(name & 0xF), colour);
  menu.Show();
}

constexpr SlidingPane kPane = {
    .place = kCells, .drawPage = TheyFlashedYouUpDataDraw, .showCounter = [](WindowRecord& menu) {
      TheyFlashedYouUpDatePageCountDraw(menu);
      ShowContent(menu, ghScrMemDC2, kCounter);
    }};

void TopMenuTheyFlashedYouShowWindow(WindowRecord& menu, Hotspot* button, int32_t code) {
  // A name shows that it is pressed by its colour, not by a frame of a picture; other buttons, and
  // a call without a button, go the usual way.
  if (!button || (button->dwID & kKindMask) != kName) return ShowFramed(menu, button, code);
  Mark(menu, button->dwID, button->wState == kPressed ? kHeldColour : kWhite);
}

// ---- Commands

// As the cloud knows him now.
void ShowUser(const UserKey& tapped) {
  // The list is asked for again and searched by key, since the user's place in it may have
  // changed. If he is no longer there, the pop-up opens without a user. The records on the page
  // are left alone.
  const Answer<LoginUserInfo> users = AskWhoFlashed();
  const auto user = std::find_if(users.begin(), users.end(),
                                 [&](const LoginUserInfo& one) { return KeyOf(one) == tapped; });
  OpenFlashPopUp(user == users.end() ? std::nullopt : std::optional(*user));
}

int TopMenuTheyFlashedYouHandleLBtnUp(WindowRecord& menu, uint32_t command) {
  const uint32_t kind = command & kKindMask;
  const auto users = menu.Records<LoginUserInfo>();
  // Has a meaning only for the two kinds that carry a cell, and both compare it with the number of
  // users before using it.
  const size_t index = size_t(FirstShown()) + (command & 0xF);
  if (kind == kClose) {
    ClosePopUp(menu);
  } else if (kind == kPageBack || kind == kPageOn) {
    ScrollToPage(menu, kPane, kind == kPageOn ? 1 : -1);
    RestPane(menu, kPane);
  } else if (kind == kFlashBack && index < users.size()) {
    Flash(users[index]);
  } else if (kind == kName && index < users.size()) {
    // Comes before ShowUser, so the name is already marked while the cloud is being asked.
    Mark(menu, command, kQueuedColour);
    ShowUser(KeyOf(users[index]));
  }
  return 1;
}

// ---- The pen

void TopMenuTheyFlashedYouButtonDown(WindowRecord& menu, uint32_t tick, int x, int y) {
  // StopPane comes first, because its answer decides whether this press may reach a button. The
  // pen is noted either way, so a drag can begin even when a tap may not.
  const bool mayTap = StopPane(menu, kPane);
  pen.Down(kGrip, tick, x, y);
  if (mayTap) PressButtonAt(menu, x, y);
}

void TopMenuTheyFlashedYouMouseMove(WindowRecord& menu, uint32_t tick, int x, int y) {
  pen.Move(menu, kPane, tick, x, y);
}

void TopMenuTheyFlashedYouButtonUp(WindowRecord& menu, uint32_t, int x, int y) {
  // The pen is put back to its initial state before anything else happens; what follows works on
  // the copy. Without a drag this was a tap. After one, the pane either glides to a column or, if
  // there is no glide, comes to rest at once.
  const PanePen ended = std::exchange(pen, {});
  if (!ended.drags) return void(ReleaseButtonAt(menu, x, y));
  if (!ended.GlideToColumn(kPane, DRAWMSG_THEYFLASHEDYOUMOVE)) RestPane(menu, kPane);
}

int TopMenuTheyFlashedYouInitialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  // A new list starts at its first page: the page number and the scrolled distance are set back
  // together, as pages are drawn by the one and taps resolved by the other.
  menu.Take(AskWhoFlashed());
  menu.lCurData = 0;
  ResetPane();
  pen = {};
  return 1;
}

}  // namespace

void SettleFlashedYou(intptr_t direction, intptr_t distance) {
  WindowRecord& menu = gTopMenu[kFlashedYouMenu];
  // Another menu may be on top by the time a glide is to be settled; then the call does nothing.
  if (gpCurTopMenu == &menu) SettlePane(menu, kPane, int(direction), int(distance));
}

void TopMenuLightYouCreate(WindowRecord& menu) {
  // Must be the same number by which TheyFlashedYouUpDataDraw multiplies lCurData.
  menu.lPageSize = kPerPage;
  SetUpPopUp(menu, {.place = {180, 125, 1044, 597}, .shadows = {68, 70, 70, 68}},
             {.Initialize = TopMenuTheyFlashedYouInitialize,
              .LBtnUp = TopMenuTheyFlashedYouButtonUp,
              .LBtnDown = TopMenuTheyFlashedYouButtonDown,
              .MouseMove = TopMenuTheyFlashedYouMouseMove,
              .HandleLBtnUp = TopMenuTheyFlashedYouHandleLBtnUp,
              .Draw = TopMenuTheyFlashedYouDrawWindow,
              .Show = TopMenuTheyFlashedYouShowWindow,
              .Counts = CountsAmong<kKindMask, kPageBack, kPageOn>});
}

}  // namespace ktv
