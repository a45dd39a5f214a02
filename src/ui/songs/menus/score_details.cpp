// Who sang a song best, or the result of a singing activity.
#include <algorithm>
#include <cstdlib>
#include <string>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/query.h"
#include "ui/lists/list_pages.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/songs/page_song.h"
#include "ui/window/canvas.h"
#include "ui/window/dotted_text.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ui/score_details";
constexpr uint32_t kCloseButton = 0x11301000;
// Seven rows at the step of 47 pixels used in Draw make 329 pixels, which is also the height of
// kBand (509 - 180), so these numbers have to change together.
constexpr int kPerPage = 7, kThumbPicture = 7;
constexpr KRRect kBand = {343, 180, 940, 509};  // the rows, on the screen
constexpr uint32_t kGrey = 0xFFA6A3A1, kLime = 0xFF8AFF00;

// Laid over the bytes of the server's reply, hence packed and without padding: 4 + 24 + 32 + 4 +
// 32 + 32 = 128. A field that is added or resized shifts all that follow it.
struct [[gnu::packed]] ActivitySongRankRecord {
  int32_t unused;
  char name[24], score[32];
  int32_t participants;  // in the first record only
  char third[32], fourth[32];
};
static_assert(sizeof(ActivitySongRankRecord) == 128);

// Also the layout of a reply: 4 + 10 + 32 + 32 + 34 = 112. Unlike the song ranking it brings its
// own rank, and a negative one makes ScoreOf write zero points.
struct [[gnu::packed]] ActivityResultRecord {
  int32_t rank;  // negative: no score
  char unused[10];
  char name[32], score[32], third[34];
};
static_assert(sizeof(ActivityResultRecord) == 112);

struct [[gnu::packed]] ActivityResultTypeRecord {
  int32_t unused;
  char name[32];
};
static_assert(sizeof(ActivityResultTypeRecord) == 36);

// Filled while the pop-up initializes and read by Draw. There is one set for both kinds of pop-up,
// so whatever a new opening doesn't fill has to be cleared or left unread.
std::string gTitle, gResultType;
int gTitleFont = 0;

// Decides which record type the reply was stored as. Query, RowAt and Heading all have to agree on
// it, or the records would be read with the wrong layout.
bool IsSongRanking(const WindowRecord& menu) { return menu.dwTopID == kSongRankingPopUp; }

// ---- Data

int AskSongRanking(WindowRecord& menu, intptr_t index) {
  // Cleared before the lookup, so a song that isn't found doesn't leave the title of the one
  // before.
  gTitle.clear();
  const auto song = SongOfPage(gpCurClientView, index);
  if (!song) {
    DebugLog(kLog, __LINE__, "wParam: %d, error", int(index));
    return 0;
  }
  gTitle = gbk::Cut(song->name, 31);
  gTitleFont = SongFont(song->mediaType, 1);
  // On the activity page the question also carries the activity's id; elsewhere the song's serial
  // number is enough. Both replies have the same record layout.
  const std::string question =
      ModuleOf(gpCurClientView) == kScoreActivityPage
          ? CommandText("LooKUp_KTVNewActivityRank_New  Activityid:%d SerialNo:%s\r\n\r\n",
                        gnActivityID.load(), song->serial.c_str())
          : CommandText("GetActivitySongDetails_New SerialNo:%s\r\n\r\n", song->serial.c_str());
  // An empty reply still counts as success: Draw then shows the title and no rows.
  menu.Take(Query<ActivitySongRankRecord>(Ask::kInternet, question));
  return 1;
}

int AskActivityResult(WindowRecord& menu) {
  gTitle = "排名";
  gTitleFont = LanguageFont(1);
  gResultType.clear();
  const int activity = gnActivityID;
  menu.Take(Query<ActivityResultRecord>(
      Ask::kInternet, CommandText("LooKUp_KTVActivityResult_New  Activityid:%d \r\n\r\n", activity)));
  // Without results the second question is spared. gResultType has been cleared above, so the
  // heading stays empty.
  if (menu.lDBTotal < 1) return 1;
  const auto types = Query<ActivityResultTypeRecord>(
      Ask::kInternet, CommandText("LooKUp_KtvActivityResultType ActivityID:%d \r\n\r\n", activity));
  if (!types.empty()) gResultType = gbk::Field(types[0].name);
  return 1;
}

int Initialize(WindowRecord& menu, intptr_t index, intptr_t, intptr_t) {
  return IsSongRanking(menu) ? AskSongRanking(menu, index) : AskActivityResult(menu);
}

// ---- Drawing

struct RankRow {
  int rank;
  // Views own no text: they point into the records of the menu and last no longer than those do.
  std::string_view name, score, third, fourth;
};

// The index counts from 0 over all pages and isn't checked here; the loop in Draw keeps it below
// lDBTotal. Song records carry no rank, so it comes from their order: index 7, the first row of
// the second page, is rank 8.
RankRow RowAt(const WindowRecord& menu, int index) {
  if (IsSongRanking(menu)) {
    const ActivitySongRankRecord& row = menu.Records<ActivitySongRankRecord>()[size_t(index)];
    return {index + 1, gbk::Field(row.name), gbk::Field(row.score), gbk::Field(row.third),
            gbk::Field(row.fourth)};
  }
  const ActivityResultRecord& row = menu.Records<ActivityResultRecord>()[size_t(index)];
  return {row.rank, gbk::Field(row.name), gbk::Field(row.score), gbk::Field(row.third), {}};
}

// The cap is tested first, so it also wins over a negative rank. "87" with rank 3 gives "87分",
// "123456" gives "99999分", and rank -1 gives "0分" for a score within the cap. The view is copied
// because atoi needs a terminating zero.
std::string ScoreOf(const RankRow& row) {
  constexpr int kMost = 99999;
  if (std::atoi(std::string(row.score).c_str()) > kMost) return "99999分";
  return row.rank < 0 ? "0分" : std::string(row.score) + "分";
}

void DrawRow(Canvas& canvas, const WindowRecord& menu, int index, int y) {
  const int x0 = menu.rcWindow.left;
  const RankRow row = RowAt(menu, index);
  const TextStyle style = {.font = LanguageFont(1)};
  // The name begins where the rank ended and gets what is left of 143 pixels: after a rank 30
  // pixels wide it is cut to 113. So it stops before the score column at 306, however long the
  // rank is.
  const int end = canvas.Write(x0 + 120, y, std::to_string(row.rank) + ".", style, x0 + 330);
  canvas.Write(end, y, CutWithDots(canvas, row.name, style, 143 - (end - x0 - 120)),
               {.font = LanguageFont(1), .colour = kLime}, x0 + 330);
  if (IsSongRanking(menu)) {
    canvas.Write(x0 + 306, y, ScoreOf(row), style);
    canvas.Write(x0 + 412, y, row.third, style, x0 + 612);
    canvas.WriteRight(x0 + 705, y, CutWithDots(canvas, row.fourth, style, 98), style);
  } else {
    canvas.Write(x0 + 372, y, CutWithDots(canvas, row.third, style, 150, ""), style, x0 + 572);
    canvas.WriteRight(x0 + 705, y, ScoreOf(row), style);
  }
}

std::string Heading(const WindowRecord& menu) {
  if (!IsSongRanking(menu)) return gResultType;
  // The count stands in the first record, which may be read only when there is one. 250
  // participants add the note that just the first 100 are shown; 100 or fewer don't.
  const int count = menu.lDBTotal > 0 ? menu.Records<ActivitySongRankRecord>()[0].participants : 0;
  if (count <= 0) return {};
  return std::to_string(count) + (count > 100 ? "人参与,仅显示前100名" : "人参与");
}

int Draw(WindowRecord& menu, int target) {
  // Wraps the page at both ends: with 3 pages, -1 becomes 2 and 3 becomes 0. PagesOf has to give
  // at least 1, for an empty list too, since it is the divisor.
  const int pages = PagesOf(menu), page = (menu.lCurData % pages + pages) % pages;
  for (Hotspot& button : menu.Hotspots()) {
    button.wFlags |= kLive;
    button.wState = kNormal;
  }
  HDC to = PageContext(target);
  if (!to) return 1;
  ClearArea(to, menu.rcWindow);
  ShowTopModuleHotspot(to, menu);

  Canvas canvas(to);
  const int x0 = menu.rcWindow.left, y0 = menu.rcWindow.top;
  const TextStyle title = {
      .font = gTitleFont, .size = IsSongRanking(menu) ? 23 : 20, .laidOut = true, .isRoomy = true};
  canvas.Write(x0 + 119, y0 + 110, CutWithDots(canvas, gTitle, title, 300), title, x0 + 519);
  const TextStyle grey = {.font = LanguageFont(1), .colour = kGrey};
  canvas.WriteRight(x0 + 710, y0 + 110, CutWithDots(canvas, Heading(menu), grey, 300), grey);
  // The last page may be short: of 16 results, page 2 draws indexes 14 and 15 and stops.
  for (int i = 0; i < kPerPage && page * kPerPage + i < menu.lDBTotal; ++i)
    DrawRow(canvas, menu, page * kPerPage + i, y0 + 180 + 47 * i);

  const KRImage* thumb = gpPngPic[kThumbPicture];
  // More than one page of results also means at least two pages, so the division by pages - 1
  // below can't be by zero.
  if (menu.lDBTotal > kPerPage && thumb) {
    constexpr int kTrack = 310;
    // The thumb shrinks with the number of pages, but not below 30 unless its picture is lower.
    // With 3 pages and a tall enough picture it is 103 high and starts 0, 103 and 207 pixels down
    // the track, ending exactly at 310.
    const int height = std::min(std::max(kTrack / pages, 30), thumb->mHeight);
    KRFillBoxWithPng(to, x0 + 739, y0 + 170 + (kTrack - height) * page / (pages - 1), thumb->mWidth, height,
                     thumb);
  }
  return 1;
}

void Show(WindowRecord& menu, Hotspot* button, int32_t code) {
  // With a button, the low byte of the code is the frame to show; without one, the code concerns
  // the whole pop-up.
  if (button) return ShowButtonFrame(menu, *button, code & 0xFF);
  ShowPopUp(menu, code);
  if (WantsNeighbours(code)) PrepareNeighbours(menu);
}

// ---- The pen

PagesPen pen;

// The grip and the lowest point follow the window, but kBand is fixed on the screen: a change of
// the place in ScoreDetailsTopMenuCreate needs one in kBand as well.
ListPenRules PenRules(const WindowRecord& menu) {
  return {.grip = {menu.rcWindow.left + 82, menu.rcWindow.top + 160, menu.rcWindow.right - 90,
                   menu.rcWindow.bottom - 82},
          .band = kBand,
          .lowest = menu.rcWindow.top + 478};
}

void LButtonDown(WindowRecord& menu, uint32_t tick, int x, int y) {
  if (pen.Press(PenRules(menu), tick, x, y)) PressButtonAt(menu, x, y);
}

void MouseMove(WindowRecord& menu, uint32_t tick, int x, int y) {
  pen.Move(menu, PenRules(menu), tick, x, y);
}

void LButtonUp(WindowRecord& menu, uint32_t, int x, int y) {
  // Read before Reset, which would wipe it. Any other state means that the finger has moved the
  // pages, and then no button may run its command.
  const bool isTap = pen.state == kPenIdle || pen.state == kPenDown;
  if (isTap) {
    pen.Reset();
    ReleaseButtonAt(menu, x, y);
    return;
  }
  // A button that was pressed before the drag began goes back to normal without its command.
  for (Hotspot& button : menu.Hotspots()) {
    if (button.wState != kPressed) continue;
    button.wState = kNormal;
    menu.Show(&button, 0);
  }
  pen.Release(menu, PenRules(menu), x, y);
}

int HandleLBtnUp(WindowRecord&, uint32_t command) {
  if (command == kCloseButton) CloseTopMenu();
  return 1;
}

// The pen outlives the pop-up; without this the next opening would begin in the state of the last
// finger.
void Destroy(WindowRecord&) { pen.Reset(); }

}  // namespace

void ScoreDetailsTopMenuCreate(WindowRecord& menu) {
  menu.lPageSize = kPerPage;
  SetUpPopUp(menu, {.place = {223, 21, 1063, 611}, .shadows = {82, 90, 90, 82}},
             {.Destroy = Destroy,
              .Initialize = Initialize,
              .LBtnUp = LButtonUp,
              .LBtnDown = LButtonDown,
              .MouseMove = MouseMove,
              .HandleLBtnUp = HandleLBtnUp,
              .Draw = Draw,
              .Show = Show});
}

}  // namespace ktv
