// Live sport: the matches in a list, beside it the chosen one's pictures or odds, and the question before the
// first of them takes the TV.

#include <algorithm>
#include <utility>
#include <vector>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/playlist.h"
#include "ktv/room/room_state.h"
#include "ui/bars/playback_bar.h"
#include "ui/lists/flat_page.h"
#include "ui/services/live/live.h"
#include "ui/services/live/match_panels.h"
#include "ui/services/live/row_pen.h"
#include "ui/services/live/telling.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ui/live_sport";

enum Command : uint32_t {
  kWatchNow = 0x11314001,
  kWatchClose = 0x11324002,
  kToTable = 0x11334003,
  kToPictures = 0x11344004,
  kPictureBefore = 0x11344005,
  kPictureAfter = 0x11344006,
  kPageBefore = 0x11301000,  // of the shared skin
  kPageAfter = 0x11302000
};

struct OwnButton {
  Command command;
  SportPicture picture;
  KRPoint place;
  bool isInPanel = false;  // which draws it
};
// The switches to table and pictures share one place, so Draw must keep exactly one of them live.
constexpr OwnButton kButtons[] = {{kWatchNow, kWatchNowButton, {617, 506}},
                                  {kWatchClose, kWatchCloseButton, {412, 506}},
                                  {kToTable, kIntroButton, {40, 506}},
                                  {kToPictures, kPreviewButton, {40, 506}},
                                  {kPictureBefore, kLeftArrow, kLeftArrowPlace, true},
                                  {kPictureAfter, kRightArrow, kRightArrowPlace, true}};

// Five rows of 91 without the last gap make 448, the height of kTrack.
constexpr int kPitch = 91, kGap = 7, kRowsSeen = 5;
constexpr KRRect kPane = {819, 112, 1233, 558}, kTrack = {1236, 112, 1238, 560},
                 kSeparator = {802, 135, 804, 540}, kButtonStrip = {40, 506, 802, 546};

// Declared early because list and pen take its address below.
void ShowList();

// Rows are painted on the draw thread too: the three change only while nothing glides.
std::vector<NetSportEventLiveInfo> matches;
// chosen is an index into matches and means nothing while that is empty. A relayed of -1 equals no
// row, so no row is painted as relayed.
int chosen = 0, relayed = -1;
int picture = 0;  // stays when another match is chosen
PixelList list({.pane = kPane, .pitch = kPitch, .gap = kGap}, ShowList);
// The pen keeps a reference to list and scrolls it directly, so both must change under the same
// rule as the rows.
RowPen pen(list, kPitch, kRowsSeen, ShowList);

// ---- Drawing

void PaintRow(HDC to, int row) {
  // A row that is both relayed and chosen is painted as relayed.
  DrawMatchRow(to, matches[size_t(row)], row,
               row == relayed  ? MatchState::kRelayed
               : row == chosen ? MatchState::kChosen
                               : MatchState::kPlain);
}

void DrawList(HDC to) {
  constexpr int kWay = kTrack.bottom - kTrack.top, kThumbTop = 130, kThumbBottom = 550;
  list.Draw(to);
  // Cleared before the early return, so that no old thumb stays beside a list that fits.
  ClearArea(to, kTrack);
  if (list.Rows() <= kRowsSeen) return;
  // With ten rows the length is 903. At offset 455 the thumb starts at 112 + 225 = 337 and is 222
  // long; its end at 559 is cut to 550.
  const int length = list.Rows() * kPitch - kGap, start = kTrack.top + list.Offset() * kWay / length;
  const int top = std::max(start, kThumbTop), bottom = std::min(start + kWay * kWay / length, kThumbBottom);
  // In a very long list the limits can leave nothing: 120 rows give a thumb of 18, which at offset
  // 0 ends at 130, just where it may begin.
  if (bottom > top)
    LayScaled(to, {kTrack.left, top, 2, bottom - top}, gNetSportEventLive_Pic[kSportThumb].hDC);
}

// Back and home of the shared skin may reach into the list.
void DrawListAndWayBack(HDC to) {
  WindowRecord& view = gClientView[CLIENTVIEW_NETSPORTSEVENTSLIVE];
  DrawList(to);
  // Laid over the finished list, so that scrolled rows do not cover them. A button that the skin
  // lacks, or one without a bitmap, is passed over.
  for (uint32_t command : {kBackCommand, kHomeCommand}) {
    const Hotspot* button = view.Find(command);
    if (!button || !button->hBitmap) continue;
    const KRRect place = PlaceOf(view, button->rcHotspot);
    KRBitBlt(to, place.left, place.top, place.right - place.left, place.bottom - place.top,
             button->hBitmap.get(), 0, 0);
  }
}

// The list and the pen call this for every step, so it redraws only the list with its track, not
// the whole page.
void ShowList() {
  DrawListAndWayBack(ghScrWithOutBGMemDC);
  ShowFlatArea({kPane.left, kPane.top, kTrack.right, kTrack.bottom});
}

int Draw(WindowRecord& view, int) {
  const bool showsTable = view.dwTopID == kLiveSportTablePage;
  for (Hotspot& button : view.Hotspots()) {
    const uint32_t id = button.dwID;
    // The page buttons of the skin have no use here and are never live. Of the two switches, only
    // the one to the panel not shown is live.
    SetLiveIf(button, id != kPageBefore && id != kPageAfter && id != (showsTable ? kToTable : kToPictures));
  }
  const HDC layer = BeginFlatPage(view);
  // Must come before matches is indexed; without matches only the button strip is cleared.
  if (matches.empty()) {
    ClearArea(layer, kButtonStrip);
    return 1;
  }
  const NetSportEventLiveInfo& match = matches[size_t(chosen)];
  // The number may come from a match with more pictures, so it is checked at each drawing and not
  // when the choice changes.
  if (picture >= int(match.live_pic.size())) picture = 0;
  showsTable ? DrawMatchTable(layer, match) : DrawMatchPicture(layer, match, picture);
  ClearArea(layer, kSeparator, 0x33FFFFFF);
  DrawListAndWayBack(layer);
  return 1;
}

// Each change of the chosen or relayed row goes through here once the page is filled. The draw
// thread is stopped first because PaintRow reads both. RepaintAll is needed as the old and the new
// row both change their look.
void Mark(int chosenNow) {
  StopDrawThread();
  chosen = chosenNow;
  relayed = RelayedItem(matches);
  list.RepaintAll();
  RedrawIfCurrent(kLiveSportPage);
}

// ---- Commands

void RelayChosenMatch() {
  if (matches.empty()) return;
  RelayMatch(matches[size_t(chosen)], chosen);
  RestartPlaybackBar();
  // The choice stays the same, but relayed has to be found again after RelayMatch.
  Mark(chosen);
}

// Null: it may be watched.
const char* WhyNotNow() {
  // The first reason that applies is the one told. The check for an empty list must stay before
  // the start time, which reads the chosen match.
  if (!gRoom.TakesOrders()) return "未开台,请先开台 !!";
  if (OnlineAdPlays()) return kAdvertisementLoads;
  if (matches.empty()) return "请先选择频道，再转播。。。";
  if (GetMyTickCount() < matches[size_t(chosen)].live_stime) return "比赛尚未开始请稍后观看。。。";
  if (KRGetBroadcastStatus()) return "正在大厅转播。。。。";
  return nullptr;
}

void WatchNow() {
  if (const char* reason = WhyNotNow()) return TellGuest(reason, kFailure);
  // While a match is relayed, another one replaces it without the question, and the same one is
  // left alone. Otherwise the button closes an open top menu, the secondary one first, and asks
  // only when there is none.
  if (KRGetNetSportEventLiveStatus()) {
    if (RelayedItem(matches) != chosen) RelayChosenMatch();
  } else if (gpCurSecondaryTopMenu) {
    CloseSecondaryTopMenu();
  } else if (gpCurTopMenu) {
    CloseTopMenu();
  } else {
    OpenTopMenu(kSportConfirmMenu);
  }
}

void WatchClose() {
  if (!KRGetNetSportEventLiveStatus()) return TellGuest("没有赛事处于转播中。。", kFailure);
  CloseMatch();
  RestartPlaybackBar();
  // Takes the mark of the relayed match off the list.
  Mark(chosen);
  TellGuest("退出赛事转播,切换到唱歌服务!!", kFailure);
}

void StepPicture(WindowRecord& view, int step) {
  const int count = matches.empty() ? 0 : int(matches[size_t(chosen)].live_pic.size());
  // Fewer than two pictures leave nothing to step to, and a count of zero must not reach the
  // modulo.
  if (count < 2) return;
  // Adding count keeps the sum from going below zero: one before picture 0 of 5 is (0 - 1 + 5) % 5
  // = 4.
  picture = (picture + step + count) % count;
  RefreshFlatPage(view);
}

void ShowPanel(WindowRecord& view, uint32_t panel) {
  // Draw reads dwTopID to choose the panel, so it is set before the refresh.
  view.dwTopID = panel;
  PublishOpenWindows();
  RefreshFlatPage(view);
}

int RunCommand(WindowRecord& view, uint32_t command) {
  DebugLog(kLog, __LINE__, "ViewNetSportsEventsLiveHandleLBtnUp dwID == 0x%x\n", command);
  switch (command) {
    case kWatchNow:
      WatchNow();
      break;
    case kWatchClose:
      WatchClose();
      break;
    case kToTable:
      ShowPanel(view, kLiveSportTablePage);
      break;
    case kToPictures:
      ShowPanel(view, kLiveSportListPage);
      break;
    case kPictureBefore:
      StepPicture(view, -1);
      break;
    case kPictureAfter:
      StepPicture(view, 1);
      break;
    default:
      return RunBackOrHome(view, command);
  }
  return 1;
}

// ---- The pen

void PutPen(WindowRecord& view, uint32_t tick, int x, int y) {
  // A touch goes either to the pen or to a button. What is left of an earlier touch is dropped
  // first, because LiftPen tells the two apart by IsDown() alone. Buttons that reach into the list
  // win over its rows.
  pen.Forget();
  if (x > kPane.left && !ButtonAt(view, x, y)) return pen.Down(tick, x, y);
  PressButtonAt(view, x, y);
}

void LiftPen(WindowRecord& view, uint32_t, int x, int y) {
  if (!pen.IsDown())
    ReleaseButtonAt(view, x, y);
  else if (const std::optional<int> row = pen.Up(x, y))
    Mark(*row);
}

// ---- Coming and going

void Destroy(WindowRecord&) {
  // Motions end before anything is emptied: a glide still running would paint rows from matches
  // that are gone.
  EndMotions();
  pen.Forget();
  list.Clear();
  list.SetPull(0);
  matches.clear();
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  // Starts from an empty list even if the page is filled a second time.
  Destroy(view);
  MatchList fetched = FetchMatches();
  matches = std::move(fetched.matches);
  chosen = 0;
  relayed = RelayedItem(matches);
  // Comes after matches, chosen and relayed are set, since PaintRow reads all three.
  list.Fill(int(matches.size()), PaintRow);
  if (!matches.empty()) return 1;
  DebugLog(kLog, __LINE__, "no matches: %s", fetched.hint.c_str());
  // The page opens even without matches, and the guest is told through the message thread, where
  // TellGuest belongs.
  CallOnMessageThread([] { TellGuest("很抱歉！由于网络问题，\t视频文件丢失！", kFailure); }, kLiveSportPage);
  return 1;
}

void AddButtons(WindowRecord& view) {
  for (const OwnButton& own : kButtons) {
    const HDC frames = gNetSportEventLive_Pic[own.picture].hDC;
    if (!frames) continue;
    // The table holds places on the screen, while hotspots count from the corner of the window.
    const KRPoint place = {own.place.x - view.rcWindow.left, own.place.y - view.rcWindow.top};
    Hotspot& button = view.Hotspots().emplace_front(ButtonOfPicture(
        own.command, BorrowedPicture(frames), place, own.isInPanel ? 0 : kStateFrame | kPressedFrame));
    // The button can still be pressed, but only the panel paints its arrow.
    if (own.isInPanel) button.hBitmap.reset();
  }
}

// ---- The question

int DrawQuestion(WindowRecord& menu, int) {
  ShowAllButtons(menu);
  const KRRect body = BodyOf(menu);
  const TextStyle style = {.font = LanguageFont(1), .size = 25, .laidOut = true};
  Canvas canvas(BeginPopUp(menu));
  canvas.Write(body.left + 58, body.top + 82, "播放电视视频，将会暂停唱歌服务", style);
  canvas.Write(body.left + 122, body.top + 126, "您确定要观看视频吗?", style);
  return 1;
}

int TakeAnswer(WindowRecord&, uint32_t command) {
  enum Key : uint32_t { kClose = 1, kConfirm = 2, kCancel = 3 };
  // Confirming relays the chosen match, so there must be one.
  if (matches.empty()) return 0;
  const uint32_t key = command & 0xF;
  // The menu closes before the relay begins, which redraws the page beneath it. Other keys leave
  // it open.
  if (key == kClose || key == kConfirm || key == kCancel) CloseTopMenu();
  if (key == kConfirm) RelayChosenMatch();
  return 1;
}

}  // namespace

void ViewNetSportsEventsLiveCreate(WindowRecord& view) {
  const bool hasSkin = SetUpFlatPage(
      view,
      {.background = PageBackground::kOwn,
       .skin = "Public.hst",
       .badSkin = "Public.hst parse FAILED...CLIENTVIEW_NETSPORTSEVENTSLIVE"},
      {.Destroy = Destroy,
       .Initialize = Initialize,
       .LBtnUp = LiftPen,
       .LBtnDown = PutPen,
       .MouseMove = [](WindowRecord&, uint32_t tick, int x, int y) { pen.Move(tick, x, y); },
       .HandleLBtnUp = RunCommand,
       .Draw = Draw,
       .Fling = [](WindowRecord&, int direction, int distance) { pen.Glide(direction, distance); },
       .Counts = CountsAmong<~0u, kPictureBefore, kPictureAfter>});
  // Without the skin the page gets neither its own buttons nor its background.
  if (!hasSkin) return;
  AddButtons(view);
  LayBackground(gNetSportEventLiveBG_Pic.hDC);
}

void TopMenuNetSportLiveNowAffirmCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = {308, 130, 980, 582},
              .shadows = {82, 90, 90, 82},
              .badSkin = "TopMenuNetSportLiveNowAffirmCreate parse FAILED ......"},
             {.HandleLBtnUp = TakeAnswer, .Draw = DrawQuestion});
}

void SportRelayHasEnded(intptr_t reason, intptr_t) {
  // Done whichever page is open, and before Mark, which looks for the relayed match again.
  ForgetRelayedMatch();
  if (ModuleOf(gpCurClientView) != kLiveSportPage) return;
  CloseTopMenu();
  Mark(chosen);
  // The reason is a pointer to text passed as a number; zero means there is nothing to tell. It
  // comes after the redraw.
  if (reason) TellGuest(reinterpret_cast<const char*>(reason), kFailure);
}

}  // namespace ktv
