// Who has chosen the most songs: on the left in this room, on the right in the area. A tap on a row shows
// that user.

#include <algorithm>
#include <array>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/picture_store.h"
#include "ui/lists/pixel_list.h"
#include "ui/services/users/user_parts.h"
#include "ui/services/users/users.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/window_ids.h"

namespace ktv {

using namespace users;

namespace {

constexpr char kSource[] = "ui/ranking_page";
constexpr int kTop = 200, kBottom = 518, kPitch = 67, kHead = 50, kRowsSeen = 5;

constexpr uint32_t kGroupMask = 0xFF000;
enum Group : uint32_t { kBack = 0x3000, kHome = 0x9000, kNobodyNotice = 0x10000, kFirstTab = 0x91000 };
// The tab's index is not the type that is asked for: the last tab, index 3, asks for type 0.
constexpr int UsrRankingType[] = {1, 2, 3, 0};  // by the tabs
int gnRankingTypeIndex = 0;

// Tabs lie 0x1000 apart: 0x92000 gives 1. A group below kFirstTab, such as kBack, wraps round in
// the unsigned subtraction and stays far above the number of tabs, so it gives nothing.
std::optional<int> TabOf(uint32_t command) {
  const uint32_t tab = ((command & kGroupMask) - kFirstTab) >> 12;
  return tab < std::size(UsrRankingType) ? std::optional(int(tab)) : std::nullopt;
}

// A quarter of the speed at first; the counter leaves out every third value.
std::vector<int> RankingGlide(int speed) {
  speed = std::min(speed, 60);
  std::vector<int> steps;
  // At the highest speed, 60, the steps begin 15, 14, 13, 13 (n = 60, 59, 57, 56). Testing n > 0
  // first also keeps a speed of 0 from being divided by; speeds below 4 give no steps at all.
  for (int n = speed; n > 0 && n * n / speed / 4 > 0; n -= n % 3 ? 2 : 1) steps.push_back(n * n / speed / 4);
  return steps;
}

// Both lists share their height and pitch and differ in their sides. A row is 50 high with a gap
// of 17 below it, and 318 pixels of pane show up to five rows at least in part, hence kRowsSeen.
constexpr PixelListShape Shape(int left, int right, int track) {
  return {.pane = {left, kTop, right, kBottom},
          .pitch = kPitch,
          .gap = kPitch - kHead,
          .track = {track, kTop, track + 4, kBottom},
          .slack = 12,
          .glide = RankingGlide,
          .gapTakesTaps = true,
          .keepsSwing = true};
}

// The rows know only numbers; what they draw and open is looked up in users by the same number.
// The two must therefore be emptied and filled together.
struct RankingList {
  PixelList rows;
  int tapsUpTo;                      // in a row
  std::vector<LoginUserInfo> users;  // change only while there are no rows
};
// Declared ahead because the two need each other: lists takes the function as a callback, and the
// function reads lists.
template <size_t n>
void ShowList();
enum { kRoom, kArea };
std::array<RankingList, 2> lists = {{{{Shape(71, 624, 677), ShowList<kRoom>}, 360, {}},
                                     {{Shape(797, 1158, 1227), ShowList<kArea>}, 361, {}}}};
RankingList* gpCurListView = nullptr;  // has the pen

template <size_t n>
void ShowList() {
  lists[n].rows.Draw(ghScrWithOutBGMemDC);
  ShowFlatArea(lists[n].rows.Area());
}

// ---- Rows

void ShowHeads() {
  // The watcher does not say whose head has come, so the rows of both lists are painted again.
  for (RankingList& list : lists) list.rows.RepaintAll();
  RefreshFlatPage(gClientView[kUserRankingView]);
}

// Those of the next pages are fetched ahead, so that they are there when they come into sight.
void drawUserItemPic(HDC to, const std::vector<LoginUserInfo>& users, int row) {
  const PictureWatcher watcher = {kUserRankingPage, ShowHeads};
  const PictureLook look = {.corners = Rounding::kSmall, .standIn = WebPicture(kDefaultHead)};
  DrawPicture(to, {0, 0, kHead, kHead}, gbk::Field(users[size_t(row)].PicAddr), watcher, look);
  // Row 3 asks for the heads of rows 8 and 13, in the size and look in which they will be drawn.
  // Rows past the end are left out.
  for (int ahead : {row + kRowsSeen, row + 2 * kRowsSeen}) {
    if (ahead < int(users.size()))
      PictureAt(gbk::Field(users[size_t(ahead)].PicAddr), {kHead, kHead}, watcher, look);
  }
}

void WriteUser(Canvas& canvas, int left, int right, std::string_view name, int songs) {
  const TextStyle style = {LanguageFont(1), 20, kLight};
  canvas.Write(left, 0, canvas.Shortened(name, style, right - left), style);
  canvas.Write(left, 34, CommandText("点歌%d次", songs), {LanguageFont(1), 16, kGrey});
}

void drawRoomUserItem(HDC to, int row) {
  const LoginUserInfo& user = lists[kRoom].users[size_t(row)];
  drawUserItemPic(to, lists[kRoom].users, row);
  Canvas canvas(to);
  WriteUser(canvas, 69, 349, gbk::Field(user.UserName), user.SongCount);
  // The picture numbers follow one another from kGoldMedal to kSmallStar: each row takes the next,
  // and from there on all rows share the star. The picture goes by the row, the text below by the
  // RankNo that came with the user.
  LayAt(to, 411, 0, WebPicture(std::min<int>(kGoldMedal + row, kSmallStar)));
  canvas.Write(441, 0, CommandText("第%d名", user.RankNo), {LanguageFont(1), 16, kLight});
}

void drawAreaUserItem(HDC to, int row) {
  const LoginUserInfo& user = lists[kArea].users[size_t(row)];
  drawUserItemPic(to, lists[kArea].users, row);
  Canvas canvas(to);
  // The number is part of the name here, so both together are shortened to the width.
  WriteUser(canvas, 66, 361, std::to_string(row + 1) + "." + std::string(gbk::Field(user.UserName)),
            user.SongCount);
}

void Ask(RankingList& list, const std::string& request) {
  // The rows go first, because drawing one reads users at its number and the new list may be
  // shorter. A failed and an empty answer look alike here: both leave the list empty and are
  // logged.
  list.rows.Clear();
  list.users = AskCloud<LoginUserInfo>(request);
  if (list.users.empty()) KRDebugFunction(kSource, __LINE__, "Get LoginUserRankingList error!\n");
}

// ---- The page

int UsrRankingViewInitialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  const int type = UsrRankingType[gnRankingTypeIndex];
  Ask(lists[kRoom], CommandText("GetLoginUserRankingList RoomIP:%s Type:%d", m_szMyIP, type));
  Ask(lists[kArea], CommandText("GetRankingList Type:%d", type));
  // Both at once: the page is drawn only now.
  lists[kRoom].rows.Fill(int(lists[kRoom].users.size()), drawRoomUserItem);
  lists[kArea].rows.Fill(int(lists[kArea].users.size()), drawAreaUserItem);
  return 1;
}

int UsrRankingViewDrawWindow(WindowRecord& view, int) {
  for (Hotspot& button : view.Hotspots()) {
    const uint32_t group = button.dwID & kGroupMask;
    if (group == kBack || group == kHome) SetLive(button);
    // The notice depends on the room's list alone; an empty area list simply stays blank.
    if (group == kNobodyNotice) SetLiveIf(button, lists[kRoom].users.empty());
    if (const auto tab = TabOf(button.dwID)) SetLive(button, tab == gnRankingTypeIndex ? kHeld : kNormal);
  }
  const HDC layer = BeginFlatPage(view);
  for (RankingList& list : lists) {
    if (!list.users.empty()) list.rows.Draw(layer);
  }
  return 1;
}

int UsrRankingViewHandleLBtnUp(WindowRecord& view, uint32_t command) {
  const std::optional<int> tab = TabOf(command);
  if ((command & kGroupMask) == kBack) ReturnToUserPage();
  if ((command & kGroupMask) == kHome) LeaveForFirstPage();
  // Back and home end here as well, since they are no tabs: nothing below may touch the view after
  // it has been left. A tap on the tab already shown asks for nothing.
  if (!tab || tab == gnRankingTypeIndex) return 1;
  gnRankingTypeIndex = *tab;
  DebugLog(kSource, __LINE__, "gnRankingTypeIndex ============= %d\n", *tab);
  // Fetches both lists for the new tab before the page is drawn again.
  view.Initialize();
  RefreshFlatPage(view);
  return 1;
}

void UsrRankingViewLButtonDown(WindowRecord& view, uint32_t tick, int x, int y) {
  gpCurListView = nullptr;
  for (RankingList& list : lists) {
    if (list.rows.PenDown(tick, x, y)) gpCurListView = &list;
  }
  const Hotspot* button = ButtonAt(view, x, y);
  // A button is pressed only if neither list took the pen. The current tab is held and must not
  // change its look.
  if (!gpCurListView && button && button->wState != kHeld) PressButtonAt(view, x, y);
}

void UsrRankingViewMouseMove(WindowRecord&, uint32_t tick, int, int y) {
  if (gpCurListView) gpCurListView->rows.PenMove(tick, y);
}

void UsrRankingViewLButtonUp(WindowRecord& view, uint32_t, int x, int y) {
  // Forgotten before anything is opened, so a later move cannot reach a list that no longer has
  // the pen.
  RankingList* list = std::exchange(gpCurListView, nullptr);
  if (!list) return void(ReleaseButtonAt(view, x, y));
  const auto tap = list->rows.PenUp(x, y);
  // In the room's list, 553 wide, taps count up to 360, short of the medal at 411; in the area's
  // list 361 is the full width.
  if (tap && tap->at.x <= list->tapsUpTo) OpenFlashPopUp(list->users[size_t(tap->row)]);
}

void UsrRankingViewDestroy(WindowRecord&) {
  gpCurListView = nullptr;
  for (RankingList& list : lists) {
    list.rows.Clear();
    list.users.clear();
  }
}

}  // namespace

void UsrRankingViewCreate(WindowRecord& view) {
  // Each opening starts at the last tab; the choice of the visit before is not kept.
  gnRankingTypeIndex = std::size(UsrRankingType) - 1;
  SetUpFlatPage(view, {},
                {.Destroy = UsrRankingViewDestroy,
                 .Initialize = UsrRankingViewInitialize,
                 .LBtnUp = UsrRankingViewLButtonUp,
                 .LBtnDown = UsrRankingViewLButtonDown,
                 .MouseMove = UsrRankingViewMouseMove,
                 .HandleLBtnUp = UsrRankingViewHandleLBtnUp,
                 .Draw = UsrRankingViewDrawWindow,
                 .RecordOf = OfNoRecord});
}

}  // namespace ktv
