// Songs that are scored, ten on the screen: all of the venue with the room's scoring switch below them, or
// those of a contest with its rules in a second tab, its sign-up and its winners.

#include <algorithm>
#include <cstdio>
#include <vector>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/queue/playlist.h"
#include "ktv/records.h"
#include "ktv/score_state.h"
#include "ui/bars/scoring_switch.h"
#include "ui/lists/row_page.h"
#include "ui/services/activities/activities.h"
#include "ui/services/activities/activity.h"
#include "ui/services/activities/contest_song.h"
#include "ui/services/activities/switch_page.h"
#include "ui/songs/fly_to_list.h"
#include "ui/songs/order_song.h"
#include "ui/songs/page_song.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/dotted_text.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/way_back.h"
#include "widget/open_windows.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// Serves three page ids with one set of functions: the venue's scored songs, a contest's songs and
// its rules. Initialize copies the window's id into a shared mode, and painting, button looks,
// questions and commands all branch on it. The venue and the contest have separate row layouts,
// chosen at compile time for setting up and by the mode while running. Switching between a
// contest's two tabs changes the id of the same window and initializes it again, so the pictures
// and handlers made at creation stay in use.
constexpr int kRows = 5, kTabsSlot = 263, kStripSlot = 264;
constexpr KRRect kTabsPlace = {480, 110, 1240, 150}, kStripPlace = {0, 530, 1280, 610};
constexpr uint32_t kGrey = 0xff787878;

// A command with 0xf000. Those of songs carry the place on the screen, from 1, in their last digit.
enum Kind : uint32_t {
  kChoice = 0x1000,   // 1: scoring on, or the rules; 2: scoring off, or the songs
  kPageKey = 0x2000,  // 1 back, 2 forward
  kBack = 0x3000,
  kQueueSong = 0x4000,
  kScores = 0x5000,
  kSingNext = 0x6000,
  kSignUp = 0x7000,
  kDecoration = 0x8000,
  kWinners = 0x9000,
  kHome = 0xa000,
};
// Under 0xf000 these give kDecoration and kWinners; the full ids are needed to find the buttons in
// the window.
constexpr uint32_t kDecorationButton = 0x11308000, kWinnersButton = 0x11309000;
uint32_t KindOf(uint32_t command) { return command & 0xf000; }
bool IsFirstOfKind(uint32_t command) { return (command & 15) == 1; }

// Returns 0 for a command that isn't about a song, which is why places start at 1: 0x4007 gives 7
// and 0x1002 gives 0.
int PlaceOfSong(uint32_t command) {
  const uint32_t kind = KindOf(command);
  return kind == kQueueSong || kind == kScores || kind == kSingNext ? int(command & 15) : 0;
}

// Both questions are answered in this form. The venue's list shows the second singer field, a
// contest's list the one inside the song. The size check keeps it at 120 bytes, the step between
// records in the answer.
struct [[gnu::packed]] GradeSongRecord {
  ContestSongRecord song;
  char secondSinger[32];
};
static_assert(sizeof(GradeSongRecord) == 120);

std::atomic<uint32_t> mode{kScorePage};  // the page's id, for the threads that paint it
// Zero means not signed up, or no winners to show. Negative results are turned into 0 before they
// get here, as they would otherwise count as yes.
SharedInt iRegisterFlag{0}, gnRankingFlag{0};
ActivityLines rules;

bool InvitesToSignUp() {
  return mode == kScoreActivityPage && gnActivityIsDoing == kActivityRunning && !iRegisterFlag;
}

// The venue's list has no tabs above it, and higher rows.
template <int top>
ColumnBand& Pages() {
  // Each value of top has its own static band, so the two lists keep separate positions. The
  // height reaches down to the strip: 530 - 180 = 350 for a contest, 410 for the venue.
  static ColumnBand band("scored songs", RowColumns({.rows = kRows,
                                                     .left = 40,
                                                     .top = top,
                                                     .width = 600,
                                                     .height = kStripPlace.top - top,
                                                     .pitch = 640},
                                                    257));
  return band;
}

// ---- Drawing

ButtonLook LookOfChoice(bool isFirst) {
  // The venue's two buttons share one role: the first, which turns scoring on, shows while it is
  // off, and the second while it is on. In a contest both stay visible as tabs, one of them held.
  if (mode == kScorePage) return ShownIf(isFirst == !gIsScoreThread);
  return {true, isFirst == (mode == kScoreRulesPage) ? kHeld : kNormal};
}

ButtonLook LookOf(uint32_t command, int record, int records) {
  switch (KindOf(command)) {
    case kChoice:
      return LookOfChoice(IsFirstOfKind(command));
    case kPageKey:
      return ShownIf(records > 0);
    case kBack:
    case kHome:
      return kShown;
    case kSignUp:
      // An empty list hides this even when signing up is possible.
      return ShownIf(records > 0 && InvitesToSignUp());
    case kDecoration:
      return ShownIf(mode == kScoreRulesPage);
    case kWinners:
      return ShownIf(records > 0 && gnRankingFlag);
  }
  // What remains are the buttons of songs, which need a record at their place.
  return ShownIf(record >= 0);
}

void PaintSong(HDC to, int y, const GradeSongRecord& record, bool isOfActivity) {
  constexpr int kNameWidth = 350, kSingerWidth = 200, kLanguageTexts = 29;
  constexpr uint32_t kQueued = 0xff9999ff;
  const ContestSongRecord& song = record.song;
  const int state = GetMediaProperty(song.id);
  // Songs in either of these two states get the queue's colour in both lines of text.
  const bool isQueued = state == 1 || state == 2;
  const TextStyle large{SongFont(song.mediaType, 1), 23, isQueued ? kQueued : 0xffd2d2d2};
  const TextStyle small{1, 16, isQueued ? kQueued : kGrey};
  Canvas canvas(to);
  canvas.Write(0, y + 10, CutWithDots(canvas, gbk::Field(song.name), large, kNameWidth, "..."), large);
  if (!isOfActivity) {
    canvas.Write(0, y + 38, SingerName(gbk::Field(record.secondSinger)), small);
    return;
  }
  // The name is fitted to 200 first, and the end of what was written decides where the language
  // goes.
  const int end =
      canvas.Write(0, y + 38, canvas.Fit(SingerName(gbk::Field(song.singer)), small, kSingerWidth), small);
  // Languages 2 to 8 take texts 31 to 37; another number gets no label, so no unrelated text is
  // picked.
  if (song.language >= 2 && song.language <= 8)
    canvas.Write(end + 10, y + 38, UserText(kLanguageTexts + song.language), small);
}

// Draws the counter on a small picture of its own and copies that into the strip's texture at x =
// 602, leaving the rest of the strip untouched.
void UpdateScoreSongPageCount(int page, int pages) {
  constexpr int kLeft = 602, kWidth = 76, kTextTop = 27, kHeight = kStripPlace.bottom - kStripPlace.top;
  const MemoryDC counter(CreateCompatibleDCEx(nullptr, kWidth, kHeight));
  if (pages < 1 || !counter || !gh3DImage[kStripSlot]) return;
  char text[24];
  snprintf(text, sizeof text, "%4d/%-4d", page, pages);
  // Centres by a guess of 8 pixels a character. Numbers of up to four digits make 9 characters, so
  // x = (76 - 72) / 2 = 2; longer ones would go negative and start at 0.
  const int x = std::max(0, (kWidth - 8 * int(std::string_view(text).size())) / 2);
  Canvas(counter.get()).Write(x, kTextTop, text, {LanguageFont(1), 16, kGrey}, kWidth);
  GFX3D_Image_Update_New(gh3DImage[kStripSlot], kLeft, 0, counter.get(), 0, 0, kWidth, kHeight, 0);
}

// PutAround has to follow the same three cases, or a picture would be shown that wasn't renewed.
void UploadAround() {
  if (mode == kScoreRulesPage) return UploadLayer();
  if (mode != kScorePage) UploadPart(kTabsSlot, kTabsPlace);
  UploadPart(kStripSlot, kStripPlace);
}

void DrawAround(WindowRecord& view) {
  if (mode == kScoreRulesPage) DrawActivityDetails(view, rules);
  // The note about signing up needs a running contest with songs, the same conditions under which
  // LookOf may offer the button.
  if (mode == kScoreActivityPage && gnActivityIsDoing == kActivityRunning && view.lDBTotal > 0)
    Canvas(ghScrWithOutBGMemDC)
        .Write(view.rcWindow.left + 40, view.rcWindow.top + 485,
               iRegisterFlag ? "您已经报名参加活动" : "您还未参加活动,一起加入吧!", {1, 16, kGrey});
  UploadAround();
}

// Declared early because the layouts below refer to the drawing functions, and these need the
// current layout.
const RowPage& Page();

void DrawButton(const WindowRecord& view, const Hotspot& button, int state) {
  DrawEdgeButton(view, button, state);
  UploadAround();
  // The counter exists in the strip's texture alone, and the upload has just covered it, so it is
  // drawn again.
  DrawRowCounter(Page());
}

void PutAround(float shift, float opacity, float depth) {
  if (mode == kScoreRulesPage) return PutLayer(shift, opacity, depth);
  if (mode != kScorePage) PutObject(kTabsSlot, kTabsPlace.left + shift, kTabsPlace.top, opacity, depth);
  PutObject(kStripSlot, kStripPlace.left + shift, kStripPlace.top, opacity, depth);
  DrawDownloadingTip(Page().band().Offset());
}

// Both layouts share these functions and differ in where rows begin and how high they are. The
// light and the items are tied to top, so they move with the band.
template <int top, int rowHeight>
constexpr RowPage kSongs = {.band = Pages<top>,
                            .placeOf = PlaceOfSong,
                            .rowHeight = rowHeight,
                            .lightAt = {0, top - 3},
                            .itemsTop = top,
                            .put = PutAround,
                            .drawButton = DrawButton,
                            .showCounter = UpdateScoreSongPageCount,
                            .look = LookOf,
                            .draw = DrawAround,
                            .flingMessage = DRAWMSG_SCOREMOVE};
// These are named objects because other templates take them by reference and compare their
// addresses to tell the venue from a contest.
constexpr RowPage kOfVenue = kSongs<120, 84>, kOfActivity = kSongs<180, 69>;

// The rules tab has no songs but uses the contest's layout as well, since it lives in the same
// window.
const RowPage& Page() { return mode == kScorePage ? kOfVenue : kOfActivity; }

// It follows the footer and the sign-up button.
void PlaceWinnersButton(WindowRecord& view) {
  constexpr int kTop = 478, kWidth = 124, kHeight = 52, kPicture = 54;
  Hotspot* button = view.Find(kWinnersButton);
  if (!button || mode != kScoreActivityPage) return;
  // Outside a running contest there is no note to its left, so it stands at 40. In a running one
  // it goes to 195 after the note for those signed up, or to 409 to leave room for the sign-up
  // button too.
  const int left = gnActivityIsDoing != kActivityRunning ? 40 : iRegisterFlag ? 195 : 409;
  button->rcHotspot = {left, kTop, left + kWidth, kTop + kHeight};
  // Called again after signing up, so the picture is made once and then kept.
  if (!button->hBitmap && gpPngPic[kPicture])
    button->hBitmap = OwnPicture(CreateCompatibleDCExFromImage(ghDC, gpPngPic[kPicture]));
}

// ---- Data

void AskStanding() {
  // Read once, so that both questions concern the same contest.
  const int activity = gnActivityID;
  const Status signedUp =
      QueryStatus(Ask::kInternet,
                  CommandText("GetActivitySignUpInfo ActivityID:%d RoomIp:%s\r\n\r\n", activity, m_szMyIP));
  const Status hasWinners =
      QueryStatus(Ask::kInternet, CommandText("GetActivityShowWinButton ActivityID:%d \r\n\r\n", activity));
  iRegisterFlag = std::max(signedUp.value, 0);
  gnRankingFlag = std::max(hasWinners.value, 0);
}

Answer<GradeSongRecord> AskSongs() {
  if (mode == kScoreRulesPage) return {};
  return Query<GradeSongRecord>(
      Ask::kInternet, mode == kScorePage ? "GetKTVGradeSongInfo\r\n\r\n"
                                         : CommandText("GetKTVActivityGradeSongInfo ActivityID:%d\r\n\r\n",
                                                       int(gnActivityID)));
}

template <const RowPage& page>
int ScoreViewInitialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  // Goes first: the questions, the button's place and the painting below all depend on the mode.
  mode = view.dwModuleID;
  if (mode == kScoreActivityPage) AskStanding();
  if (mode == kScoreRulesPage) rules = AskScoreRules();
  view.Take(AskSongs());
  // Needs the sign-up flag from AskStanding, so it follows that call.
  PlaceWinnersButton(view);
  const auto records = view.Records<GradeSongRecord>();
  // The painter gets its own copy of the records, since the view's are replaced by the next Take
  // while painting may still go on in a thread.
  StartRows<page>(view, [songs = std::vector(records.begin(), records.end())](HDC to, int row, int record) {
    PaintSong(to, row * page.rowHeight, songs[size_t(record)], &page == &kOfActivity);
  });
  return 1;
}

std::optional<PageSong> SongAt(const WindowRecord& view, int64_t index) {
  const auto records = view.Records<GradeSongRecord>();
  // The sign is tested before the cast, as a negative index would turn into a huge unsigned one.
  // Out of range means no song.
  if (index < 0 || size_t(index) >= records.size()) return {};
  const SongEntry song = EntryOf(records[size_t(index)].song);
  PageSong found;
  found.id = song.dwSongID;
  found.group = song.btMediaGroup;
  found.mediaType = song.btMediaType;
  found.serial = song.szMediaSerialNo;
  found.name = song.szSongName.text;
  found.singer = song.ActorNm;
  return found;
}

// ---- Commands

void SwitchScoring(WindowRecord& view, bool on) {
  // If scoring can't be switched on, nothing has changed and nothing is redrawn.
  if (on && !SwitchScoringOnFromPage(false)) return;
  if (!on) SwitchScoringOff();
  gBottomPanel.Draw();  // it has a switch too
  ShowRowsAgain(view);
}

void ChooseTab(WindowRecord& view, uint32_t page) {
  // Before the contest starts its songs stay closed, while the rules can be opened.
  if (page == kScoreActivityPage && gnActivityIsDoing == kActivityComing)
    return KRMessageBox("活动未开始,请等待!", kSuccess);
  // The id comes first because Initialize takes the mode from it, and the list of open windows is
  // published with the new id. The rows are shown last, from the new data.
  view.dwModuleID = page;
  PublishOpenWindows();
  view.Initialize();
  ShowRowsAgain(view);
}

void SignUp(WindowRecord& view) {
  const Status answer = SubmitActivitySignUp();
  DebugLog("test/ViewScore", __LINE__, "iRegisterFlag == %d", answer.value);
  // Only 1, newly signed up, and 2, signed up before, count; a failure or any other value leaves
  // the guest not signed up.
  iRegisterFlag = answer.value == 1 || answer.value == 2 ? answer.value : 0;
  PlaceWinnersButton(view);
  ShowRowsAgain(view);
  if (iRegisterFlag) return KRMessageBox(iRegisterFlag == 1 ? "报名成功" : "已报名", kSuccess);
  // An answer of 0 is a refusal; no answer, or an unexpected value, is reported as a network
  // error.
  KRMessageBox(answer.answered && answer.value == 0 ? "报名失败" : "网络错误", kFailure);
}

// The song stays 0 for the contest's results, which aren't about a single song.
void OpenScores(uint32_t kind, int song = 0) {
  OpenTopMenu(kScoreDetailsMenu,
              {.top = kind, .mode = song, .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole)});
}

void RunSongCommand(WindowRecord& view, uint32_t command) {
  const RowPage& page = Page();
  const int song = ListedRecordOf(page, view, command), place = PlaceOfSong(command) - 1;
  if (song < 0) return;
  if (KindOf(command) == kScores) return OpenScores(kSongRankingPopUp, song);
  // The place on the screen is turned into a column and a height within it, to start from the
  // pressed row. In a contest, last digit 7 gives place 6: column 6 / 5 = 1, row 6 % 5 = 1, height
  // 69.
  OrderSong(view, page.band(), {place / kRows, place % kRows * page.rowHeight, 64},
            EntryOf(view.Records<GradeSongRecord>()[size_t(song)].song), KindOf(command) == kSingNext);
}

int ScoreViewHandleLBtnUp(WindowRecord& view, uint32_t command) {
  const bool isFirst = IsFirstOfKind(command);
  StopDrawThread();
  switch (KindOf(command)) {
    case kChoice:
      mode == kScorePage ? SwitchScoring(view, isFirst)
                         : ChooseTab(view, isFirst ? kScoreRulesPage : kScoreActivityPage);
      break;
    case kPageKey:
      TurnRowPages(Page(), view, isFirst ? -1 : 1);
      break;
    case kBack:
      // The two pages are reached differently: the venue's is simply left, a contest's returns to
      // the activities.
      mode == kScorePage ? LeavePage() : BackToActivities();
      break;
    case kSignUp:
      SignUp(view);
      break;
    case kWinners:
      OpenScores(kActivityResultPopUp);
      break;
    case kHome:
      LeaveForFirstPage();
      break;
    default:
      RunSongCommand(view, command);
  }
  return 1;
}

// ---- The page's life

void BeforePress(WindowRecord& view) {
  UpdateRowButtons(Page(), view);
  // Must follow the update, which sets the looks from LookOf and would make this one normal on the
  // rules tab. Disabled, it stays a picture that takes no press.
  if (Hotspot* decoration = view.Find(kDecorationButton)) decoration->wState = kDisabled;
}

template <const RowPage& page>
void ScoreViewDestroy(WindowRecord& view) {
  EndRows<page>(view);
  DropPictureSlot(kTabsSlot);
  DropPictureSlot(kStripSlot);
  rules.clear();
  // Only the venue's page saved the background and cleared the label flag when it was created, so
  // only that one puts them back.
  if (&page != &kOfVenue) return;
  RestoreBackground(&view);
  gnLabelViewFlag = 1;
}

template <const RowPage& page>
void SetUp(WindowRecord& view) {
  // Takes the pen of the row page and replaces the one step before a press. It is a constant
  // because it is passed on as a template argument.
  static constexpr BandPen kPen = [] {
    BandPen pen = kRowPen<page>;
    pen.beforePress = BeforePress;
    return pen;
  }();
  InstallRowPage<page>(view, {.Destroy = ScoreViewDestroy<page>,
                              .Initialize = ScoreViewInitialize<page>,
                              .HandleLBtnUp = ScoreViewHandleLBtnUp,
                              .SongAt = SongAt,
                              .Follow = FollowQueue,
                              .Counts = CountsAmong<0xf000, kPageKey>});
  // Comes after the installation, so that the changed pen is the one in force.
  UseBandPen<kPen>(view.on);
  // Clears what an earlier contest left, so its winners' button doesn't show before AskStanding
  // has asked about this one.
  gnRankingFlag = 0;
  // The slots are made at creation and dropped in Destroy, not in Initialize, which runs again at
  // each change of tab.
  MakePictureSlot(kTabsSlot, kTabsPlace.right - kTabsPlace.left, kTabsPlace.bottom - kTabsPlace.top);
  MakePictureSlot(kStripSlot, kStripPlace.right - kStripPlace.left, kStripPlace.bottom - kStripPlace.top);
  KR3D_UpdateBGSurface();
}

}  // namespace

void ScoreViewCreate(WindowRecord& view) {
  // The background is saved before SetUp, which updates its surface.
  SaveBackground(&view);
  gnLabelViewFlag = 0;
  SetUp<kOfVenue>(view);
}

void ScoreActivityViewCreate(WindowRecord& view) { SetUp<kOfActivity>(view); }

void ScoreActivityAddButtonToHst(WindowRecord& view) {
  // Added without a place or picture; PlaceWinnersButton finds it by its id and supplies both once
  // the contest's standing is known.
  Hotspot& button = view.Hotspots().emplace_front();
  button.dwID = kWinnersButton;
  button.byAttribute = 1;
  button.wFlags = kLive | kStateFrame | kPressedFrame;
}

}  // namespace ktv
