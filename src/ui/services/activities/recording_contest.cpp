// A contest of recordings, in four tabs: what it is about, its best and its newest entries, and who has won.
// Guests listen to an entry over the room's speakers.

#include <algorithm>
#include <climits>
#include <iterator>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/recordings.h"
#include "ui/bars/room_recordings.h"
#include "ui/lists/row_page.h"
#include "ui/lists/tab_picture.h"
#include "ui/services/activities/activities.h"
#include "ui/services/activities/activity.h"
#include "ui/services/recordings/community_tabs.h"
#include "ui/services/recordings/growing_list.h"
#include "ui/services/recordings/photo_album.h"
#include "ui/services/recordings/playing.h"
#include "ui/services/recordings/records.h"
#include "ui/services/recordings/row_commands.h"
#include "ui/services/users/users.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/way_back.h"

namespace ktv {

namespace {

// Presents one contest as a page whose chosen tab decides both what is asked for and how it is
// shown. The two entry tabs fill a list of rows that slides in columns, with covers fetched
// separately, while the other two draw plain lines on the page's layer. Choosing a tab or dropping
// a search changes shared state first and then lists again, which builds new data from that state.
// Commands on a row are resolved to a record of the current list, and the look of its buttons
// depends on what is playing.
constexpr int kRows = 3, kRowHeight = 120, kPitch = 640, kTabsSlot = 145;
constexpr KRRect kTabsPlace = {118, 110, 1280, 174};
constexpr PhotoAlbum::Kind kCovers = {"GetSquareSongPhoto", 6, 100};

enum Tab : int { kDetails, kBest, kNewest, kWinners };  // the server knows the two lists by these numbers
constexpr std::string_view kTabNames[] = {"活动详情", " Top榜 ", "最新参赛", "获奖名单"};
// A tab's number is added to this, so 0xF1630032 is kNewest: its low digit gives 2 back, and its
// bits under 0xff000 give kTab.
constexpr uint32_t kFirstTab = 0xF1630030;

enum Kind : uint32_t {
  kPageBack = 0x01000,
  kPageForward = 0x02000,
  kBack = 0x03000,
  kHome = 0x04000,
  kListen = 0x09000,
  kEntrant = 0x0a000,
  kChartRow = 0x0b000,
  kStop = 0x0c000,
  kTab = 0x30000,
  kSearch = 0x44000,
};

// Query reads the answer as an array of these, so field order and sizes must stay as they are, the
// unused stretches included; the assertion below guards the total of 212 bytes.
struct [[gnu::packed]] ActivitySongInfo {
  int32_t nUserID;
  char szUserName[20];
  int32_t nSongID;
  char szSongFileName[64];
  char szSerialNo[12];
  int32_t nLanguageID;
  char unused1[20];
  int32_t nListenNum, firstCounter;
  char unused2[8];
  char szSongCoverUrl[32];
  int32_t secondCounter;
  char room[32];
};
static_assert(sizeof(ActivitySongInfo) == 212);

// Songs and covers are built from the same records, so one record number serves both. The object
// is shared by pointer: a painter or loader that still holds it keeps it alive after the page has
// moved to another list.
struct Entries {
  GrowingList<ActivitySongInfo> songs;  // all there from the start
  PhotoAlbum covers;
  explicit Entries(std::span<const ActivitySongInfo> records)
      : songs(int(records.size()), nullptr), covers(kCovers, CoverFiles(records)) {
    songs.Put(0, records);
  }
};

SharedInt gnActivityTagSelected{kDetails};
SharedInt busy{0};
SharedList<Entries> shown;
ActivityLines lines;       // of the two tabs without a list
// INT_MAX lies right of any row, so a command that comes without a pen never counts as being on a
// row's left part.
int releasedAt = INT_MAX;  // x of the pen, while its command runs

bool ShowsEntries() { return gnActivityTagSelected == kBest || gnActivityTagSelected == kNewest; }

ColumnBand& Columns() {
  static ColumnBand band(
      "activity songs",
      RowColumns({.rows = kRows, .left = 40, .top = 175, .width = kPitch, .height = 330, .pitch = kPitch}));
  return band;
}

PageLoader& Photographer() {
  // The task looks up the current list when it runs, not when it is asked for, so it follows a
  // change of tab.
  static PageLoader loader("activity songs' covers", busy, [] { FetchCovers(shown, Columns()); });
  return loader;
}

bool IsPlaying(int record) {
  const auto list = shown.Get();
  // There is no list before the first Initialize and after Destroy; the answer is then no. The
  // local pointer keeps the list in being during the check.
  return list && IsPlayingIn(list->songs, record);
}

// ---- Drawing

ButtonLook LookOf(uint32_t command, int record, int records) {
  // Listening needs a record under the button and is offered on the main box alone.
  const bool mayListen = record >= 0 && gBoxType == kMainBox;
  switch (KindOf(command)) {
    case kPageBack:
    case kPageForward:
      return ShownIf(records > 0);
    case kBack:
    case kHome:
      return kShown;
    case kTab:
      return {true, int(command - kFirstTab) == gnActivityTagSelected ? kHeld : kNormal};
    case kEntrant:
      return ShownIf(record >= 0);
    case kChartRow:
      return ShownIf(record >= 0 && gnActivityTagSelected == kBest);
    // This and kStop test opposite answers of IsPlaying, so a row offers one or the other, and
    // neither where listening isn't possible.
    case kListen:
      return ShownIf(mayListen && !IsPlaying(record));
    case kStop:
      return ShownIf(mayListen && IsPlaying(record));
  }
  // A kind without a case above, such as kSearch, gets no visible button from here.
  return kHidden;
}

void PaintCounters(HDC to, Canvas& canvas, int x, int y, const ActivitySongInfo& song) {
  constexpr int kGap = 4, kCountWidth = 46, kCounterPitch = 62, kRoomWidth = 175;
  constexpr TextStyle kStyle = {1, 16, 0xffa0a0a0};
  // Moves the shared x on by the icon's width, 4 and 62, whatever the number's length, so the
  // counters line up from row to row. An icon 16 wide would make each step 82. The room's name
  // then starts where the last step ended.
  auto counter = [&](const PicDcInfo& icon, const std::string& count) {
    LayAt(to, x, y, icon.hDC);
    x += icon.nWidth + kGap;
    canvas.Write(x, y, count, kStyle, x + kCountWidth);
    x += kCounterPitch;
  };
  counter(gActivityInfoPic_st[0], std::to_string(song.firstCounter));
  if (gnActivityTagSelected == kBest) counter(gActivityInfoPic_st[2], std::to_string(song.secondCounter));
  // Other boxes keep the icon and its space but get no number.
  counter(gActivityInfoPic_st[1], gBoxType == kMainBox ? std::to_string(song.nListenNum) : "");
  canvas.Write(x, y, "房台|" + Shorten(gbk::Field(song.room), 10), kStyle, x + kRoomWidth);
}

void PaintEntry(Entries& list, int record, HDC to, int row) {
  constexpr int kTextLeft = 90;
  const ActivitySongInfo song = list.songs.At(record);
  // Rows are placed from the top of the column's own picture: row 2 starts at 5 + 2 * 120 = 245.
  const int y = 5 + row * kRowHeight;
  const std::string_view file = gbk::Field(song.szSongFileName);
  PaintCover(to, y, list.covers.Get(record));
  Canvas canvas(to);
  const TextStyle large = {FontOfLanguage(song.nLanguageID, 2), 20, 0xffd2d2d2}, small{2, 16, 0xff787878};
  // An entry without a file name still takes its row, with a notice in place of the title.
  canvas.Write(kTextLeft, y, canvas.Limited(file.empty() ? "数据错误" : TitleOfWork(file), large, 14), large,
               kTextLeft + 400);
  canvas.Write(kTextLeft, y + 34, canvas.Limited(gbk::Field(song.szUserName), small, 12), small,
               kTextLeft + 180);
  PaintCounters(to, canvas, kTextLeft, y + 64, song);
  // Painting a row is what asks for covers, so rows that come into view bring their loading with
  // them.
  Photographer().Request();
}

void DrawWinners() {
  constexpr int kInColumn = 8, kLinePitch = 39, kWidth = 500;
  Canvas canvas(ghScrWithOutBGMemDC);
  for (int n = 0; n < std::min(int(lines.size()), 2 * kInColumn); ++n) {
    const int x = 40 + n / kInColumn * kPitch;
    canvas.Write(x, 220 + n % kInColumn * kLinePitch, lines[size_t(n)], {1, 18, 0xffd2d2d2}, x + kWidth);
  }
}

// With entries the rows have pictures of their own, so the strip of tabs is enough; the text tabs
// are drawn on the layer and need it whole.
void UploadAround() { ShowsEntries() ? UploadPart(kTabsSlot, kTabsPlace) : UploadLayer(); }

void DrawAround(WindowRecord& view) {
  UploadEdge();
  gNavigationView.Draw();  // first: it clears a strip that the card reaches into
  if (gnActivityTagSelected == kDetails && !lines.empty()) DrawActivityDetails(view, lines);
  if (gnActivityTagSelected == kWinners) DrawWinners();
  // Comes last, as it sends on what the lines above have drawn in memory.
  UploadAround();
}

void DrawButton(const WindowRecord& view, const Hotspot& button, int state) {
  DrawEdgeButton(view, button, state);
  // The button was redrawn in memory, and the screen shows the uploaded copy, so that has to be
  // renewed too.
  UploadAround();
}

// Must make the same choice as UploadAround: a tab that uploads one picture and puts another would
// show old content.
void PutAround(float shift, float opacity, float depth) {
  if (!ShowsEntries()) return PutLayer(shift, opacity, depth);
  PutObject(kTabsSlot, kTabsPlace.left + shift, kTabsPlace.top, opacity, depth);
  PutEdge(shift, opacity, depth);
}

// Hands this page's functions to the shared code for rows. The four kinds in placeOf are those
// whose command names a place on the screen; they are also the ones RunRowCommand has to deal
// with.
constexpr RowPage kPage = {.band = Columns,
                           .placeOf = PlaceAmongKinds<kListen, kEntrant, kChartRow, kStop>,
                           .rowHeight = kRowHeight,
                           .lightAt = {},
                           .putLight = [](KRPoint) {},
                           .put = PutAround,
                           .drawButton = DrawButton,
                           .look = LookOf,
                           .draw = DrawAround,
                           .flingMessage = DRAWMSG_ACTIVITYSONGMOVE};

// ---- Commands

void ChooseTab(WindowRecord& view, int tab) {
  // The number comes from four bits of a command and can reach 15.
  if (tab < kDetails || tab > kWinners) return;
  if (tab != kDetails && gnActivityIsDoing == kActivityComing) return KRMessageBox("活动未开始", kFailure);
  // The exchange stores the new tab and tells the former one in a single step. A press on the open
  // tab ends here without asking the server again; otherwise ListAgain already finds the new tab.
  if (gnActivityTagSelected.exchange(tab) == tab) return;
  // The word is part of the question for entries, so it would narrow the next tab's list as well.
  gszSquareSongSearchWord[0] = 0;
  ListAgain(view);
}

void GoBack(WindowRecord& view) {
  // While a search is on, the first press only drops it and shows the full list; the next one
  // leaves the page.
  if (!gszSquareSongSearchWord[0]) return BackToActivities();
  gszSquareSongSearchWord[0] = 0;
  ListAgain(view);
}

// The left part of a chart's row stands for its stop button, while it has one.
bool IsOnLeftPart(uint32_t command) {
  constexpr int kLeftPart = 383;
  // Places count from 1 and run down a column first. Place 4 is in column (4 - 1) / 3 = 1, so its
  // left part ends at 640 + 383 = 1023; for places 1 to 3 it ends at 383.
  return releasedAt < (kPage.placeOf(command) - 1) / kRows * kPitch + kLeftPart;
}

void RunRowCommand(WindowRecord& view, uint32_t command, int record) {
  const uint32_t kind = KindOf(command);
  // The pointer returned by Get lasts until the call ends, so the list stays alive while PlayFrom
  // uses it.
  if (kind == kListen) return PlayFrom(view, shown.Get()->songs, record);
  // A press on a chart's row stops the playback just when that row is playing and the pen was on
  // its left part; any other press on it does nothing.
  if (kind == kStop || (kind == kChartRow && IsPlaying(record) && IsOnLeftPart(command)))
    return StopWork(view);
  if (kind != kEntrant) return;
  // Noted before the login opens, since the command passed on doesn't say which entry was meant.
  view.llUserData = record;
  OpenCommunityLogin(kFlowerCommand);
}

int ActivitySongViewHandleLBtnUp(WindowRecord& view, uint32_t command) {
  DebugLog("test/ViewActivitySong", __LINE__,
           "ActivitySongViewHandleLBtnUp dwID = 0x%x, total = %d, iCurPage = %d\n", command, view.lDBTotal,
           Columns().First());
  // The commands below can turn pages or replace the list, so the drawing thread is halted first.
  StopDrawThread();
  switch (KindOf(command)) {
    case kPageBack:
    case kPageForward:
      TurnRowPages(kPage, view, KindOf(command) == kPageForward ? 1 : -1);
      break;
    case kBack:
      GoBack(view);
      break;
    case kHome:
      LeaveForFirstPage();
      break;
    case kTab:
      ChooseTab(view, int(command & 15));
      break;
    case kSearch:
      OpenCommunitySearch();
      break;
    default:
      // A negative number means no record is listed at that place, and the press is dropped.
      if (const int record = ListedRecordOf(kPage, view, command); record >= 0)
        RunRowCommand(view, command, record);
  }
  return 1;
}

void ActivitySongViewLBtnUp(WindowRecord& view, uint32_t tick, int x, int y) {
  // The command handler receives no coordinates, so the pen's x is left here for it. It is valid
  // just during the next call and is put back right after.
  releasedAt = x;
  BandLBtnUp(kRowPen<kPage>, view, tick, x, y);
  releasedAt = INT_MAX;
}

// ---- The page's life

Answer<ActivitySongInfo> AskEntries() {
  // The text tabs get an empty answer, which makes a list of size 0 and so hides the page buttons.
  if (!ShowsEntries()) return {};
  return Query<ActivitySongInfo>(
      Ask::kInternet,
      CommandText("GetKTVActivitySongInfo ActivityID:%d SearchString:%s ActivityType:%d\r\n\r\n",
                  int(gnActivityID), gszSquareSongSearchWord, int(gnActivityTagSelected)));
}

ActivityLines AskTexts() {
  if (ShowsEntries()) return {};
  if (gnActivityTagSelected == kWinners) return AskPrizeWinners();
  return gnActivityType == kScoreContest ? AskScoreRules() : AskActivityInfo();
}

int ActivitySongViewInitialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  lines = AskTexts();
  // The answer is a temporary that ends with this statement, so Entries must not keep the span it
  // is given.
  const auto list = std::make_shared<Entries>(AskEntries().records());
  shown.Set(list);
  view.lDBTotal = list->songs.Size();
  // The painter holds its own pointer to this list, so rows still being painted don't switch to
  // another list when the shared one is replaced.
  StartRows<kPage>(view, [list](HDC to, int row, int record) { PaintEntry(*list, record, to, row); });
  view.SetText(gszSquareSongSearchWord);
  gNavigationView.Initialize(intptr_t(view.czNavigation), 1);
  return 1;
}

void ActivitySongViewDestroy(WindowRecord& view) {
  // Rows are ended before their data goes, in the reverse order of Initialize.
  EndRows<kPage>(view);
  shown.Set(nullptr);
  lines.clear();
  DropPictureSlot(kTabsSlot);
}

}  // namespace

void CreateActivitySongViewTopMenuButton(WindowRecord& view) {
  constexpr int kTop = 30, kHeight = 40, kByte = 10, kMargin = 44, kLinePicture = 26;
  const KRImage* line = gpPngPic[kLinePicture];  // between the tabs: the first one has none
  // Built from the right, so that the last tab ends at 1240 whatever the widths. Each tab's left
  // edge becomes the right edge of the one before it.
  for (int right = 1240, tab = kWinners; tab >= kDetails; --tab) {
    const std::string_view name = kTabNames[tab];
    // The width follows the bytes of the name: 8 bytes make 8 * 10 + 44 = 124. The first tab is
    // narrower by the width of the line it lacks, if that picture is loaded.
    const int width = kByte * int(name.size()) + kMargin - (tab == kDetails && line ? line->mWidth : 0);
    Hotspot& button = view.Hotspots().emplace_back();
    button.dwID = kFirstTab + uint32_t(tab);
    button.byAttribute = 1;
    // The shifted flag adds a frame for the held state, which LookOf gives to the chosen tab.
    button.wFlags = kLive | kStateFrame | kPressedFrame | kStateFrame >> kHeld;
    button.rcHotspot = {right - width, kTop, right, kTop + kHeight};
    button.hBitmap = TabPicture(name, width, kHeight, tab == kDetails, tab == kWinners);
    right -= width;
  }
}

void ActivitySongViewCreate(WindowRecord& view) {
  InstallRowPage<kPage>(view, {.Destroy = ActivitySongViewDestroy,
                               .Initialize = ActivitySongViewInitialize,
                               .HandleLBtnUp = ActivitySongViewHandleLBtnUp,
                               .Follow = FollowPlayback,
                               .Counts = CountsAmong<0xff000, kPageBack, kPageForward>});
  // Set after the installation, so that this handler, which notes the pen's x, is the one that
  // stays.
  view.on.LBtnUp = ActivitySongViewLBtnUp;
  // Initialize builds its questions from the tab and the search word, so both are reset here: a
  // newly opened page starts with the details and no search.
  gnActivityTagSelected = kDetails;
  gszSquareSongSearchWord[0] = 0;  // the community's
  MakePictureSlot(kTabsSlot, kTabsPlace.right - kTabsPlace.left, kTabsPlace.bottom - kTabsPlace.top);
  KR3D_UpdateBGSurface();
}

}  // namespace ktv
