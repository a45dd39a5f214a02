// Past draws on the left, a game's grids below the issue and its count-down, the chosen bets on the right.

#include "ui/services/lottery/page.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <utility>

#include "device/command_line.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/service_info.h"
#include "ktv/queue/playlist.h"
#include "ktv/room/room_state.h"
#include "ui/bars/panels.h"
#include "ui/lists/flat_page.h"
#include "ui/services/lottery/lottery.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv::lottery {

namespace {

constexpr int kTickMs = 500;
constexpr KRRect kSeparators[] = {{40, 178, 234, 179}, {914, 80, 915, 605}, {915, 156, 1240, 157}};
constexpr KRRect kIssueArea = {360, 90, 515, 115}, kTimeArea = {635, 90, 895, 115};
constexpr KRRect kBanner = {261, 126, 888, 153};
constexpr int kMarkLeft = 227, kMarkWidth = 55, kMarkHeight = 28;  // the delete mark, in a row of bets

void ShowHistory();
void ShowBets();

// All that lives as long as one open page. The order of the members counts: table is read from
// game, and history from table. They are destroyed in reverse, so ticker and errands go before the
// state that their callbacks use.
struct Visit {
  Visit(WindowRecord& page, std::unique_ptr<Game> its)
      : view(page), game(std::move(its)), table(game->Table()), history(table.history, ShowHistory) {}

  WindowRecord& view;
  const std::unique_ptr<Game> game;
  const GameTable& table;

  IssueClock clock;
  NoticeRoll notices;
  Strip drawnStrip;
  std::string drawnNotice;

  PixelList history;
  bool hasAsked = false, isHistoryNew = false;

  BetList betRows = {kFiveBets};
  std::optional<PixelList> bets;  // its shape depends on the manner
  bool isDeleting = false;

  Errands errands;
  Worker ticker;
};
// Null while no betting page is open.
std::unique_ptr<Visit> visit;

LotteryPlayData& record = gLotteryPlayData;

// ---- The two lists

void ShowList(PixelList& list) {
  list.Draw(ghScrWithOutBGMemDC);
  ShowFlatArea(list.Area());
}
void ShowHistory() { ShowList(visit->history); }
void ShowBets() { ShowList(*visit->bets); }

bool HasMark(const BetRow& row) { return row.deletes && (visit->isDeleting || !visit->table.hasDeleteMode); }

const Hotspot* DeleteMark() {
  const HotspotList& buttons = visit->view.Hotspots();
  const auto found = std::ranges::find_if(buttons, visit->table.isDeleteMark, &Hotspot::dwID);
  return found == buttons.end() ? nullptr : &*found;
}

void PaintBet(HDC to, int index) {
  const BetRow& row = visit->betRows.rows[size_t(index)];
  row.paint(to);
  if (HasMark(row)) LayButton(to, {kMarkLeft, visit->betRows.markTop}, DeleteMark());
}

// Has to run after a change to the bets and before the next drawing, because PaintBet looks rows
// up by index. The list is built anew since its shape is given at construction.
void ListBets() {
  visit->betRows = visit->game->ListBets(visit->view);
  visit->bets.emplace(visit->betRows.shape, ShowBets);
  visit->bets->Fill(int(visit->betRows.rows.size()), PaintBet);
}

void ShowNewBets() {
  ListBets();
  RefreshFlatPage(visit->view);
}

void TapBet(const PixelList::Tap& tap) {
  const BetRow& row = visit->betRows.rows[size_t(tap.row)];
  const int top = visit->betRows.markTop;
  const KRRect mark = {kMarkLeft, top, kMarkLeft + kMarkWidth, top + kMarkHeight};
  if (!HasMark(row) || !KRPtInRect(&mark, tap.at)) return;
  // ShowNewBets replaces the rows that row refers to, so the bet's index is used before it.
  record.Remove(*row.deletes);
  ShowNewBets();
}

// ---- Strip and banner

void DrawBar(HDC to, double gone) {
  constexpr int kRight = 886, kHeight = 13;
  constexpr uint32_t kTrack = 0x80A8ACB1, kFill = 0x80545A64;
  const int left = visit->table.barLeft, top = kTimeArea.top;
  const HDC full = PictureOf(kFullBar);
  const int scale = visit->table.barScale ? visit->table.barScale : full ? WidthOf(full) : 0;
  // The fill starts one pixel inside the track. With left 722, a scale of 160 and half the time
  // gone, end is 721 + 80 = 801; at the very start it lies left of the fill's first pixel and
  // nothing is filled.
  const int end = std::min(left - 1 + int(gone * scale), kTimeArea.right);
  ClearArea(to, {left, top, kRight, top + kHeight}, kTrack);
  if (end > left + 1) ClearArea(to, {left + 1, top + 1, end, top + kHeight - 1}, kFill);
}

void DrawStrip(HDC to) {
  const Strip& strip = visit->drawnStrip;
  ClearArea(to, kIssueArea);
  ClearArea(to, kTimeArea);
  Canvas canvas(to);
  canvas.Write(kIssueArea.left, kIssueArea.top, strip.title, {}, kIssueArea.right);
  if (!strip.secondsLeft) return;
  canvas.Write(kTimeArea.left, kTimeArea.top, visit->table.timeLeft(*strip.secondsLeft), {}, kTimeArea.right);
  DrawBar(to, strip.gone);
}

void DrawBanner(HDC to) {
  constexpr TextStyle kStyle = {.size = 15, .colour = 0xFFFE7C24};
  constexpr int kDown = 6;
  const std::string& notice = visit->drawnNotice;
  ClearArea(to, kBanner);
  LayButton(to, {kBanner.left, kBanner.top}, visit->view.Find(visit->table.banner));
  Canvas(to).Write((kBanner.left + kBanner.right - WidthOf(notice, kStyle.size)) / 2, kBanner.top + kDown,
                   notice, kStyle, kBanner.right);
}

// ShowNews draws at once and outside the page's own Draw, so it must hold back while another page
// is current or one of these pop-ups is on top.
bool IsOutOfSight() {
  constexpr uint32_t kCovering[] = {MODULE_TOPMENU_SELECTED, kRedPacketPopUp, MODULE_TOPMENU_SEARCH,
                                    kVipSpellPopUp};
  return gpCurClientView != &visit->view || std::ranges::count(kCovering, ModuleOf(gpCurTopMenu)) > 0 ||
         nFireAlarm == 1 || PageIsHidden();
}

// What has changed while the page was out of sight is shown by the first tick after that.
void ShowNews() {
  if (IsOutOfSight()) return;
  const Moment now = Moment::Now();
  const Strip strip = visit->clock.StripAt(now);
  const std::string notice = visit->notices.At(now.steadyMs);
  if (std::exchange(visit->isHistoryNew, false)) ShowHistory();
  // The exchange stores the new strip before DrawStrip reads it, and gives back the old one to
  // compare, so the strip is redrawn only on a change. The notice below works alike.
  if (std::exchange(visit->drawnStrip, strip) != strip) {
    DrawStrip(ghScrWithOutBGMemDC);
    ShowFlatArea({kIssueArea.left, kIssueArea.top, kTimeArea.right, kTimeArea.bottom});
  }
  if (std::exchange(visit->drawnNotice, notice) != notice) {
    DrawBanner(ghScrWithOutBGMemDC);
    ShowFlatArea(kBanner);
  }
}

// ---- Questions to the service

Errands::Errand FetchIssue() {
  // Code and question number are fixed when the errand is made, so asking the service needs
  // nothing from the page. Only the delivery that it returns touches visit. FetchHistory is split
  // the same way.
  return [code = GameCode(visit->table.number), question = visit->clock.BeginAsking(Moment::Now())] {
    return [question, issue = AskIssue(code)] {
      visit->clock.TakeAnswer(question, issue, Moment::Now());
      ShowNews();
    };
  };
}

Errands::Errand FetchHistory() {
  return [code = GameCode(visit->table.number)] {
    return [draws = AskPastDraws(code)] {
      auto paint = [draws](HDC to, int row) { visit->game->DrawPastDraw(to, draws[size_t(row)]); };
      // The painter owns the draws it shows, and the old offset keeps the guest's place in the
      // list when a new draw comes in.
      visit->history.Fill(int(draws.size()), paint, visit->history.Offset());
      visit->isHistoryNew = true;
      ShowNews();
    };
  };
}

Errands::Delivery FetchNotices() {
  return [notices = AskNotices()] { visit->notices.Start(notices, Moment::Now().steadyMs); };
}

Errands::Delivery FetchNewerNotices() {
  // Unlike Start, this lets the notice that stands finish its time.
  return [notices = AskNotices()] { visit->notices.Renew(notices); };
}

void Tick() {
  // The ticker posts this call from its own thread, so it may arrive after the page has closed.
  if (!visit) return;
  // FetchIssue calls BeginAsking at once, which puts the next question half a minute off;
  // otherwise each tick would send another.
  if (visit->clock.WantsToAsk(Moment::Now())) visit->errands.Run({FetchIssue()});
  ShowNews();
}

// Again, after a draw, only the history is asked for.
int Initialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  std::vector<Errands::Errand> errands = {FetchHistory()};
  if (!std::exchange(visit->hasAsked, true)) {
    // FetchNotices is itself the errand, as it needs nothing from the page, whereas the other two
    // are called to make one. Notices go ahead of the history.
    if (visit->table.banner) errands.insert(errands.begin(), FetchNotices);
    errands.push_back(FetchIssue());
  }
  visit->errands.Run(std::move(errands));
  return 1;
}

// ---- Drawing

const Key* KeyOf(uint32_t id) {
  const auto found = std::ranges::find(visit->table.keys, id, &Key::id);
  return found == visit->table.keys.end() ? nullptr : &*found;
}

Look LookOf(uint32_t id) {
  auto liveIf = [](bool mayBeUsed) { return mayBeUsed ? kNormal : kDisabled; };
  if (IsTabOrCell(id)) return visit->game->LookOf(id);
  // These buttons only lend their pictures to other drawing, so they get no look and stay hidden.
  if (visit->table.isDeleteMark(id) || std::ranges::count(visit->table.otherPictures, id) > 0) return {};
  const Key* key = KeyOf(id);
  if (!key) return kNormal;
  switch (key->action) {
    case Action::kAdd:
      return liveIf(visit->game->MayAdd());
    case Action::kOneRandom:
    case Action::kFiveRandom:
      return liveIf(visit->game->HasRandomBets());
    case Action::kChooseTimes:
      return HeldIf(key->times == record.multipt);
    case Action::kSwitch:
      return gISClickSwitch ? kPressed : kNormal;
    case Action::kBuy:
      return liveIf(record.ticketCount > 0);
    default:
      return kNormal;
  }
}

void SetLooks(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    const Look look = LookOf(button.dwID);
    SetHidden(button);  // so that the switch does not stay pressed
    if (look) SetLive(button, *look);
  }
}

void DrawTotals(Canvas& canvas) {
  constexpr int kMiddle = 1090, kTimesTop = 487, kTotalTop = 530;
  const KRPoint name = visit->table.mannerName;
  canvas.Write(name.x, name.y, record.playName, {.colour = 0xFFD2D2D2, .laidOut = true});
  if (visit->table.mostTimes)
    canvas.WriteCentred(kMiddle, kTimesTop, CommandText("%d倍", record.multipt),
                        {.size = 25, .laidOut = true});
  canvas.WriteCentred(kMiddle, kTotalTop,
                      CommandText("您一共选择了%d注，共%d元", record.Bets(), record.Yuan()),
                      {.size = 15, .laidOut = true});
}

int Draw(WindowRecord& view, int) {
  SetLooks(view);
  const HDC layer = BeginFlatPage(view);
  for (const KRRect& line : kSeparators) ClearArea(layer, line, kLineColour);
  for (const KRRect& line : {visit->table.betsEdge, visit->table.titleEdge})
    ClearArea(layer, line, kLineColour);
  Canvas canvas(layer);
  canvas.Write(266, kIssueArea.top, "选号投注", {});
  canvas.Write(528, kIssueArea.top, "剩余投注时间", {});
  DrawTotals(canvas);
  visit->game->Draw(layer);
  visit->history.Draw(layer);
  visit->bets->Draw(layer);
  // Strip and banner repeat what ShowNews last stored; a full redraw does not move the clock or
  // the notices on.
  DrawStrip(layer);
  if (visit->table.banner) DrawBanner(layer);
  return 1;
}

// Tabs, cells and choices show no press: the page is drawn anew for them.
void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  const Key* key = button ? KeyOf(button->dwID) : nullptr;
  if (button && (!key || key->action == Action::kSwitch || key->action == Action::kChooseTimes)) return;
  ShowFlatPage(view, button, code);
}

// ---- Commands

void Add(Pick pick) {
  Game& game = *visit->game;
  // Must come before Build: Append does not compare manners, and bets of another one would count
  // towards the limit of five. They are gone even if the new marks are then refused.
  DropBetsUnless(game.Manner());
  const Built built = game.Build(pick);
  // Every attempt to add, refused or not, puts the multiplier back to 1 and ends deleting.
  record.multipt = 1;
  visit->isDeleting = false;
  ShowNewBets();
  if (built != Built::kDone)
    KRMessageBox(built == Built::kTooMany ? "选择注数不能超过五注" : game.HowToBet(), kFailure);
}

void Multiply(int times) {
  const int most = visit->table.mostTimes;
  // A value out of range is ignored, not cut to the limit: doubling 60 with a limit of 99 leaves
  // 60, and one less than 1 leaves 1. The page is redrawn in either case.
  if (record.ticketCount > 0 && times >= 1 && (most == 0 || times <= most)) record.multipt = times;
  RefreshFlatPage(visit->view);
}

// A ticket whose rows have no marks goes at once.
void Delete() {
  const std::vector<BetRow>& rows = visit->betRows.rows;
  // The first row can speak for the rest because the record holds bets of one manner. An empty
  // list enters the mode too, until Add ends it.
  if (rows.empty() || rows[0].deletes)
    visit->isDeleting = true;
  else
    record = {};
  ShowNewBets();
}

void Buy() {
  // Ties the order to the issue of this moment. With nothing on sale it is empty, and
  // WhatForbidsOrder refuses, since an absent issue equals no text.
  record.issue = visit->clock.OnSale(Moment::Now()).value_or("");
  if (const char* reason = WhatForbidsOrder()) return KRMessageBox(reason, kFailure);
  OpenTopMenu(kLotteryPayMenu, {.top = kLotteryPayPopUp});
}

void Run(const Key& key) {
  switch (key.action) {
    case Action::kAdd:
      return Add(Pick::kMarked);
    case Action::kOneRandom:
      return Add(Pick::kOneRandom);
    case Action::kFiveRandom:
      return Add(Pick::kFiveRandom);
    case Action::kDouble:
      return Multiply(record.multipt * 2);
    case Action::kMore:
      return Multiply(record.multipt + 1);
    case Action::kLess:
      return Multiply(record.multipt - 1);
    case Action::kSetTimes:
    case Action::kChooseTimes:
      return Multiply(key.times);
    case Action::kDelete:
      return Delete();
    case Action::kEndDeleting:
      visit->isDeleting = false;
      return ShowNewBets();
    case Action::kClear:
      record = {};
      return ShowNewBets();
    case Action::kSwitch:
      // Set before the redraw, so that the switch is drawn pressed while its menu opens.
      gISClickSwitch = 1;
      RefreshFlatPage(visit->view);
      OpenTopMenu(kLotterySwitchMenu);
      return;
    case Action::kBuy:
      return Buy();
    case Action::kBack:
      return LeavePage();
  }
}

void Choose(uint32_t tabOrCell) {
  const int before = record.ticketCount;
  const char* refusal = visit->game->Choose(tabOrCell);
  if (refusal) return KRMessageBox(refusal, kFailure);
  // The count shows whether the game has dropped bets, say from 3 to 0; the rows must then be
  // rebuilt before the redraw uses them.
  if (record.ticketCount != before) ListBets();
  RefreshFlatPage(visit->view);
}

int RunCommand(WindowRecord&, uint32_t id) {
  if (IsTabOrCell(id))
    Choose(id);
  else if (const Key* key = KeyOf(id))
    Run(*key);
  return 1;
}

// ---- The pen

void PenDown(WindowRecord& view, uint32_t tick, int x, int y) {
  // Both lists are told of the pen before the test, so neither misses it; a button is pressed only
  // if the pen is in neither.
  const bool isInHistory = visit->history.PenDown(tick, x, y), isInBets = visit->bets->PenDown(tick, x, y);
  if (!isInHistory && !isInBets) PressButtonAt(view, x, y);
}

void PenMove(WindowRecord&, uint32_t tick, int, int y) {
  visit->history.PenMove(tick, y);
  visit->bets->PenMove(tick, y);
}

void PenUp(WindowRecord& view, uint32_t, int x, int y) {
  visit->history.PenUp(x, y);
  if (const auto tap = visit->bets->PenUp(x, y))
    TapBet(*tap);
  else
    ReleaseButtonAt(view, x, y);
}

// ---- Its life

bool Counts(const WindowRecord&, uint32_t id) {
  const Key* key = KeyOf(id);
  return key && (key->action == Action::kMore || key->action == Action::kLess);
}

void AddCells(WindowRecord& view, const CellGrid& grid) {
  const Hotspot* anchor = view.Find(grid.anchor);
  // If the first id is the anchor's own, the skin already has cell 0 and counting starts at 1.
  // With five columns, cell 7 lies two steps right and one down. Without the anchor no cells are
  // added.
  for (int n = grid.firstId == grid.anchor ? 1 : 0; anchor && n < grid.count; ++n) {
    const int x = anchor->rcHotspot.left + n % grid.columns * grid.pitch.x;
    const int y = anchor->rcHotspot.top + n / grid.columns * grid.pitch.y;
    // Copies the anchor's pictures and state, while its outline is cleared below because it
    // belongs to another place. The anchor is read again for the next cell, so inserting in front
    // must not move it.
    Hotspot& cell = view.Hotspots().emplace_front(*anchor);
    cell.dwID = grid.firstId + uint32_t(n);
    cell.rcHotspot = {x, y, x + grid.size.x, y + grid.size.y};
    cell.pPolygon.clear();
  }
}

void Destroy(WindowRecord& view) {
  view.on = {.Create = view.on.Create};
  // Another page may have taken over visit and the record by now; closing the old one must leave
  // them alone.
  if (!visit || &visit->view != &view) return;
  visit.reset();
  record = {};
  ForgetPictures();
}

}  // namespace

void OpenPage(WindowRecord& view, std::unique_ptr<Game> game) {
  if (game->Table().number == kTimeLottery)
    KR3D_UpdateBGSurface();
  else if (gnCurLable == 0)
    UpdateSecondLevelBackground();
  SetUpFlatPage(view, {.background = PageBackground::kAsItIs},
                {.Destroy = Destroy,
                 .Initialize = Initialize,
                 .LBtnUp = PenUp,
                 .LBtnDown = PenDown,
                 .MouseMove = PenMove,
                 .HandleLBtnUp = RunCommand,
                 .Draw = Draw,
                 .Show = Show,
                 .RecordOf = OfNoRecord,
                 .Counts = Counts});
  // From here on game is empty, and the table has to be read through visit. AddCells and ListBets
  // need visit, so they come after it.
  visit = std::make_unique<Visit>(view, std::move(game));
  gLotterySwitch.defaultGame = visit->table.number;  // the order takes its game from there
  gISClickSwitch = 0;
  // Seeds the rand() behind the random bets.
  srand(unsigned(time(nullptr)));
  for (const CellGrid& grid : visit->table.grids) AddCells(view, grid);
  ListBets();
  // Started last, when the page is complete. The thread itself never touches visit; it only posts
  // Tick to the message thread.
  visit->ticker.Start("lottery clock", [](Worker& self) {
    while (self.Wait(kTickMs)) CallOnMessageThread(Tick);
  });
}

// Gives the first reason that applies, or null if the order may go. The issue is compared again at
// each call, so a record made for an issue that has since ended is refused. The limit itself is
// allowed: 10000 bets cost exactly 20000 yuan, and one more is too many.
const char* WhatForbidsOrder() {
  if (!gRoom.TakesOrders()) return "请开台后投注";
  if (!visit || visit->clock.OnSale(Moment::Now()) != record.issue) return "当前不在销售期";
  if (record.ticketCount == 0) return "当前号码为空，请选择号码后\t投注";
  return record.Yuan() > kMostYuan ? visit->table.overLimit : nullptr;
}

int OpenGameCode() { return visit && gpCurClientView == &visit->view ? GameCode(visit->table.number) : 0; }

void TakePushedIssue(const Issue& issue) {
  visit->clock.TakePushed(issue);
  // A new issue is also the occasion to fetch fresh notices, for games that have a banner to show
  // them.
  if (visit->table.banner) visit->errands.Run({FetchNewerNotices});
  ShowNews();
}

}  // namespace ktv::lottery
