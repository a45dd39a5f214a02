/*
 * Shows songs in pages of five rows, two pages side by side, for rankings, themes, scored songs
 * and sounds, with tabs above them. TopLibViewCreate hooks up the handlers and fetches the tabs;
 * Initialize then turns the chosen tab and the filter into a question for the venue, copies the
 * answer into rows and starts the column band, which paints pages through Painter. Commands from
 * the pen order a song, open its scores, turn pages, leave, or change tab or filter; the last two
 * ask the venue again through Reload.
 */
#include "ui/songs/chart_view.h"

#include <algorithm>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ktv/queue/playlist.h"
#include "ktv/records.h"
#include "ktv/score_state.h"
#include "ktv/template.h"
#include "ui/bars/left_top_panel.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/keyboards/song_filter.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/navigation_bar.h"
#include "ui/lists/row_page.h"
#include "ui/songs/chart_tabs.h"
#include "ui/songs/fly_to_list.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/songs/online_module.h"
#include "ui/songs/order_song.h"
#include "ui/songs/page_song.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/draw_proc.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/fitting.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/chart_view";
// Five rows of 69 make 345 pixels, so a page reaches from 166 to 511.
constexpr int kRows = 5, kRowHeight = 69, kLeft = 40, kTop = 166, kPitch = 640;
constexpr int kTabsSlot = 145;
constexpr KRRect kTabsPlace = {118, 110, 1280, 166};

// A button's kind: its command with 0xfff0. Those of songs carry the place on the screen, from 1.
enum ChartButton : uint32_t {
  kSingNext = 0x0010,
  kQueueSong = 0x0020,
  kScores = 0x0040,
  kPageBack = 0x1000,
  kPageForward = 0x2000,
  kBack = 0x3000,
  kSpelling = 0x4000,
  kDropFilter = 0x8000,
  kHome = 0x9000,
};
// Masks off the lowest four bits, where a song's place stands, and the upper half: a command
// ending in 0x0027 is kQueueSong at place 7.
uint32_t KindOf(uint32_t command) { return command & 0xfff0; }

std::vector<ChartTab> tabs;
int shownTabs, chosenTab;  // buttons, and the one that is held, from 0 at the left
bool isNarrowed;           // what is listed, whatever becomes of the letters on a keyboard

// Null when the page has no tabs. chosenTab is 0 or a place below shownTabs, so the index holds
// whenever tabs is not empty.
const ChartTab* ChosenTab() { return tabs.empty() ? nullptr : &tabs[size_t(chosenTab)]; }
// Decides the type behind view.Records: MediaRecord92 on the ranking page, SongRecord on the
// others. Whoever reads the records must choose by this, or the answer is misread.
bool HasSongRecords(uint32_t page) { return page != kChartsPage; }
bool HasFilter(const WindowRecord& view) { return HasSongRecords(view.dwModuleID); }

// Counts from 1 across both pages on the screen: 1 to 5 on the left, 6 to 10 on the right. 0: not
// a song's button.
int PlaceOfSong(uint32_t command) {
  const uint32_t kind = KindOf(command);
  return kind == kSingNext || kind == kQueueSong || kind == kScores ? int(command & 15) : 0;
}

ColumnBand& Pages() {
  // Built on first use and kept from then on; kList and kPen are constants and hold the function,
  // not the band.
  static ColumnBand band("charts", RowColumns({.rows = kRows,
                                               .left = kLeft,
                                               .top = kTop,
                                               .width = 590,
                                               .height = kRows * kRowHeight,
                                               .pitch = kPitch}));
  return band;
}

void PutAround(float shift, float opacity, float depth) {
  PutObject(kTabsSlot, kTabsPlace.left + shift, kTabsPlace.top, opacity, depth);
  PutEdge(shift, opacity, depth);
  DrawDownloadingTip(Pages().Offset());
}

void DrawButton(const WindowRecord& view, const Hotspot& button, int state) {
  DrawEdgeButton(view, button, state);
  // The tabs have a picture slot of their own, so a changed button must be uploaded there too, or
  // a tab would keep its old look.
  UploadPart(kTabsSlot, kTabsPlace);
}

constexpr RowPage kList = {.band = Pages,
                           .placeOf = PlaceOfSong,
                           .rowHeight = kRowHeight,
                           .lightAt = {0, kTop},
                           .put = PutAround,
                           .drawButton = DrawButton};

// ---- What is asked

std::string VenueRanking(intptr_t which) {
  struct {
    int days, isNew, language;
  } static constexpr kSongs[] = {{0, 0, 0}, {30, 0, 0}, {7, 0, 0}, {0, 1, 0},
                                 {0, 0, 4}, {0, 0, 3},  {0, 0, 2}};
  // The low four bits choose the row, and 7 to 15 fall back to row 0: which = 0x12 takes row 2,
  // DayNum 7.
  const auto& songs = kSongs[(which & 15) < 7 ? which & 15 : 0];
  return CommandText(
      "NEW3DSequence_Media DayNum:%d IsNewSong:%d Length:%d StrokeNum:%d Media_SS:%s HeadStroke:%s "
      "LanguageID:%d "
      "SongName:%s Type_ID:%d Page_Count:%d STB_IP:%s\r\n\r\n",
      songs.days, songs.isNew, 0, 0, "NULL", "NULL", songs.language, "NULL", 1, 200, m_szMyIP);
}

std::string Ranking(intptr_t which) {
  // Three sources in order of precedence: an online module, the venue's own rankings if no module
  // is set, else the chosen tab. An empty string means that there is nothing to ask, and
  // Initialize leaves the list empty.
  if (IsOnlineModule()) {
    const auto module = CurrentOnlineModule();
    if (!module) return {};
    return CommandText("GetOnlineRankingSongInfo ModuleID:%d FilePath:%s STBIP:%s\r\n\r\n",
                       module->nSubModuleID, OnlineSongsFile(ReadVenueFile(module->szDataUniqueNo)).c_str(),
                       m_szMyIP);
  }
  if (!gnCurModuleID) return VenueRanking(which);
  const ChartTab* tab = ChosenTab();
  if (!tab) return {};
  return gnThemeSelectID >= 1 && !gnNewModuleType
             ? CommandText(
                   "GetSelectedTemplateNewRankTypeMedias ModuleTypeID:%d TemplateID:%d Ver:%d\r\n\r\n",
                   tab->type, int(gnThemeSelectID), 1)
             : CommandText("GetNewRankTypeMedias ModuleTypeID:%d\r\n\r\n", tab->type);
}

// The part that the questions for song records have in common.
std::string FilterFields(const PageStackRecord& filter, bool signs) {
  // A fragment without a line end, as the callers set it in the middle of their questions.
  return CommandText("LanguageID:%d HeadStroke_Sequence:%s StrokeNum_Sequence:%d Media_SS:%s Length:%d",
                     filter.nLanguageID, StrokesText(filter).c_str(), filter.btStrokeNum,
                     LettersText(filter, signs).c_str(), filter.wNameLength);
}

std::string SongsOfTheme(const PageStackRecord& filter) {
  const ChartTab* tab = ChosenTab();
  const std::string fields = FilterFields(filter, false);
  // A custom song module outranks the tabs. Otherwise a page without tabs asks for the current
  // theme's type with subtype 0.
  if (gnCurSongModuleID >= 1)
    return CommandText("GetFullNameCustomSong ModuleID:%d %s STB_IP:%s\r\n\r\n", int(gnCurSongModuleID),
                       fields.c_str(), m_szMyIP);
  return CommandText("GetFullNameNewMediaTypeMediaInfo MediaTypeID:%d %s STB_IP:%s MediaSubTypeID:%d\r\n\r\n",
                     tab ? tab->type : int(gnCurThemeSongType), fields.c_str(), m_szMyIP,
                     tab ? tab->subtype : 0);
}

std::string Question(const WindowRecord& view, intptr_t which) {
  // The filter is read as it stands, so PageStack must be settled before this is called. The
  // argument which matters to rankings alone.
  const PageStackRecord& filter = PageStack;
  switch (view.dwModuleID) {
    case kThemeSongsPage:
      return SongsOfTheme(filter);
    case kScoredSongsPage:
      return CommandText(
          "GetScoreSong ActorID:0 IsNewSong:0 MediaTypeID:0 LanguageID:%d MediaLength:0 "
          "HeadStroke_Sequence:%s StrokeNum_Sequence:%d Media_SS:%s Length:%d Type_ID:%d "
          "STB_IP:%s\r\n\r\n",
          filter.nLanguageID, StrokesText(filter).c_str(), filter.btStrokeNum, LettersText(filter).c_str(),
          filter.wNameLength, filter.nTypeID, m_szMyIP);
    case kSoundChartPage:
      if (const ChartTab* tab = ChosenTab())
        return CommandText("GetAudioTypeSongInfo AudioTypeID:%d %s STB_IP:%s\r\n\r\n", tab->type,
                           FilterFields(filter, true).c_str(), m_szMyIP);
      return {};
  }
  return Ranking(which);
}

// ---- Rows

struct Row {
  uint32_t id = 0;
  uint8_t mediaType = 0, language = 0;
  std::string name, singers;
  bool canScore = false;
};

template <typename Record>
Row ReadRow(const Record& record) {
  // Both record types name these fields alike, which lets one template read either.
  Row row;
  row.id = record.dwSongID;
  row.mediaType = record.btMediaType;
  row.language = record.btLanguage;
  row.name = gbk::Cut(gbk::Field(record.szSongName), sizeof record.szSongName);
  row.singers = SingerName(gbk::Field(record.szSongerName1));
  if (std::string second = SingerName(gbk::Field(record.szSongerName2)); !second.empty())
    row.singers += " " + second;
  return row;
}

std::vector<Row> ReadRows(const WindowRecord& view) {
  // Rows keep the order of the records, so one index serves for both.
  std::vector<Row> rows;
  if (HasSongRecords(view.dwModuleID)) {
    for (const SongRecord& song : view.Records<SongRecord>()) {
      rows.push_back(ReadRow(song));
      rows.back().canScore = view.dwModuleID == kScoredSongsPage && song.btFileKind == 1;
    }
  } else {
    for (const MediaRecord92& song : view.Records<MediaRecord92>()) {
      rows.push_back(ReadRow(song));
      rows.back().canScore = song.btCanScore == 1;
    }
  }
  return rows;
}

// What a page shows, whoever paints it.
struct Painter {
  // Its own copies: a page can be painted without touching the view's records.
  std::vector<Row> rows;
  std::vector<Hotspot> buttons;  // of the left page
  bool isRanking;

  int TextRight() const {
    // In the column's own coordinates, 10 pixels before the leftmost button: one at 443 gives 443
    // - 40 - 10 = 393.
    int right = 520;
    for (const Hotspot& button : buttons) right = std::min(right, button.rcHotspot.left - kLeft - 10);
    return right;
  }

  void PaintRow(HDC to, Canvas& canvas, int song, int y) const {
    constexpr uint32_t kName = 0xffd2d2d2, kLine = 0xff787878, kQueued = 0xff9999ff;
    const Row& row = rows[size_t(song)];
    const int state = GetMediaProperty(row.id), right = TextRight();
    const bool isQueued = state == 1 || state == 2;
    const TextStyle style{SongFont(row.mediaType, 2), row.mediaType >> 4 == 1 ? 23 : 20,
                          isQueued ? kQueued : kName};
    int x = 0;
    if (isRanking) {
      char number[16];
      // Padded so that 1 to 99 take four characters, 40 pixels, and the names line up; from 100 on
      // there are five, 50 pixels.
      const int n = song + 1, length = snprintf(number, sizeof number,
                                                n >= 100  ? "%d. "
                                                : n >= 10 ? " %d."
                                                          : "  %d.",
                                                n);
      canvas.Write(x, y + 14, number, {1, 20, style.colour}, right);
      x = length * 10;
    }
    std::string name = row.name;
    // A name that is too long gives up 20 more pixels for the two dots.
    if (canvas.Width(name, style) > right - x)
      name = std::string(canvas.Fit(name, style, right - x - 20)) + "..";
    canvas.Write(x, y + 14, name, style, right + style.size);
    // Languages 2 to 8 take the texts 31 to 37; unknown ones share 37 with language 8.
    const bool isKnown = row.language >= 2 && row.language <= 8;
    canvas.Write(x, y + 42, std::string(UserText(isKnown ? 29 + row.language : 37)) + " " + row.singers,
                 {1, 16, isQueued ? kQueued : kLine}, right);
  }

  void operator()(HDC to, int page) const {
    Canvas canvas(to);
    for (int n = 0; n < kRows && page * kRows + n < int(rows.size()); ++n)
      PaintRow(to, canvas, page * kRows + n, n * kRowHeight);
    for (const Hotspot& button : buttons) {
      // The buttons are those of the left page, reused for every page: place 3 on page 2 is song 2
      // * 5 + 3 - 1 = 12. On a short last page, buttons without a song are left out.
      const int song = page * kRows + int(button.dwID & 15) - 1;
      // Outside the rankings a score button also needs gIsScoreThread, the same condition as in
      // CanShowScores; the two must agree, or a painted button would not answer.
      const bool isScore = KindOf(button.dwID) == kScores;
      if (song >= int(rows.size()) ||
          (isScore && !(rows[size_t(song)].canScore && (isRanking || gIsScoreThread))))
        continue;
      LayRowButton(kList, to, button);
    }
  }
};

int Initialize(WindowRecord& view, intptr_t, intptr_t which, intptr_t) {
  // Comes first, as the question, isNarrowed and the title all read the filter.
  PageStack.Settle();
  // Emptied before asking: with an empty question nothing is taken, and the former list must not
  // stay.
  view.pData.reset();
  view.lDBTotal = 0;
  const std::string question = Question(view, which);
  isNarrowed = HasFilter(view) && PageStack.HasFilter();
  if (HasFilter(view)) {
    if (view.dwModuleID == kThemeSongsPage) {
      const ChartTab* tab = ChosenTab();
      PageStack.SetTheme(tab ? tab->type : int(gnCurThemeSongType), tab ? tab->subtype : 0);
    }
    gnSearchID = SearchFlags(PageStack);
    if (!question.empty()) view.Take(Query<SongRecord>(Ask::kVenue, question));
    const std::string theme =
        view.dwModuleID == kThemeSongsPage ? std::string(gszThemeNavigationName) + " " : "";
    view.SetText(theme + FilterSummary(view, PageStack));
  } else if (!question.empty()) {
    view.Take(Query<MediaRecord92>(Ask::kVenue, question));
  }
  // TopLibInitEffects tests for exactly 0, so a negative total must not remain.
  view.lDBTotal = std::max(view.lDBTotal, 0);
  gNavigationView.Initialize(intptr_t(view.czNavigation), 1);
  // Comes last, because the painter copies the records that were just taken.
  StartColumns<kList>(
      view, Painter{ReadRows(view), PicturedRowButtons(kList, view), view.dwModuleID == kChartsPage});
  return 1;
}

// ---- Drawing

bool CanShowScores(const WindowRecord& view, int song) {
  // A negative number means that no record is listed at that place; it must be caught before it is
  // used as an index.
  if (song < 0) return false;
  if (view.dwModuleID == kChartsPage) return view.Records<MediaRecord92>()[size_t(song)].btCanScore == 1;
  return view.dwModuleID == kScoredSongsPage && gIsScoreThread &&
         view.Records<SongRecord>()[size_t(song)].btFileKind == 1;
}

void UpdateButtons(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    // Run before a press and in Draw, because the record that a song's button stands for changes
    // as the pages move. Buttons that are no tabs get -1 here and so can't match chosenTab, which
    // is at least 0.
    const int tab = ChartTabOf(button.dwID, shownTabs);
    bool usable = true;
    switch (KindOf(button.dwID)) {
      case kSingNext:
      case kQueueSong:
        usable = ListedRecordOf(kList, view, button.dwID) >= 0;
        break;
      case kScores:
        usable = CanShowScores(view, ListedRecordOf(kList, view, button.dwID));
        break;
      case kPageBack:
      case kPageForward:
        usable = view.lDBTotal > 0;
        break;
      case kBack:
      case kHome:
        break;
      case kSpelling:
        usable = HasFilter(view);
        break;
      case kDropFilter:
        usable = isNarrowed;
        // Stands behind the filter's text, whose length varies, and is 42 pixels wide.
        button.rcHotspot.left = gnViewNavigationLength + 114;
        button.rcHotspot.right = gnViewNavigationLength + 156;
        break;
      default:
        // The kinds of tab commands are none of those above, so tabs land here; a command that is
        // no tab either is switched off.
        usable = tab >= 0;
    }
    button.wFlags = usable ? button.wFlags | kLive : button.wFlags & ~kLive;
    button.wState = tab == chosenTab ? kHeld : usable ? kNormal : kDisabled;
  }
}

int Draw(WindowRecord& view, int mode) {
  UpdateButtons(view);
  // The flags and states are enough for this mode; nothing is painted.
  if (mode == kButtonsOnly) return 1;
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  if (view.dwModuleID == kScoredSongsPage)
    Canvas(ghScrWithOutBGMemDC).Write(500, 136, "本歌单歌曲全部都支持打分功能噢~", {1, 20, 0xffd2d2d2}, 830);
  // The uploads take what was drawn above, so they must follow it.
  UploadEdge();
  UploadPart(kTabsSlot, kTabsPlace);
  if (HasFilter(view)) gNavigationView.Draw(mode);
  // Pages painted earlier may hold old queue colours and score buttons, so they are painted anew.
  Pages().RepaintAll();
  return 1;
}

// ---- Commands

void Reload(WindowRecord& view) {
  // Initialize asks the venue and restarts the band, Draw renews what surrounds it, and Show
  // brings the result to the screen; the order matters, as each step uses the one before.
  view.Initialize();
  view.Draw(0);
  view.Show(nullptr, 0);
}

void ChooseTab(WindowRecord& view, uint32_t command) {
  const int tab = ChartTabOf(command, shownTabs);
  // HandleLBtnUp passes on whatever it does not know; commands that are no tab end here, without a
  // new question.
  if (tab < 0) return;
  chosenTab = tab;
  Reload(view);
}

void Order(WindowRecord& view, uint32_t command) {
  const int song = ListedRecordOf(kList, view, command), place = PlaceOfSong(command) - 1;
  if (song < 0) return;
  const SongEntry entry = HasSongRecords(view.dwModuleID)
                              ? ToEntry(view.Records<SongRecord>()[size_t(song)])
                              : ToEntry(view.Records<MediaRecord92>()[size_t(song)]);
  // The place gives the spot on the screen, ListedRecordOf the song that is there now. Place 7 is
  // 6 counted from 0: column 6 / 5 = 1, row 6 % 5 = 1, so 69 pixels down.
  OrderSong(view, Pages(), {place / kRows, place % kRows * kRowHeight, kRowHeight}, entry,
            KindOf(command) == kSingNext);
}

void DropFilter(WindowRecord& view) {
  PageStack.Drop();
  Reload(view);
}

void GoBack(WindowRecord& view) {
  // With bKeep set, the first Back takes the filter away and stays on the page; the next one
  // leaves.
  if (HasFilter(view) && PageStack.bKeep && PageStack.HasFilter()) return DropFilter(view);
  const bool isKept = PageStack.bKeep;
  // Themes return to a theme view, the custom one if gnISCustomPageID is set. Of the others, those
  // with a filter leave by LeavePage unless bKeep is set; the rest, rankings among them, go to the
  // main view.
  if (view.dwModuleID == kThemeSongsPage) {
    if (gnISCustomPageID) {
      SwitchView(kCustomThemeView, {.draw = 1, .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole)});
    } else {
      SwitchView(CLIENTVIEW_Theme, {.show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole), .caption = "分类"});
    }
    return;
  }
  if (HasFilter(view) && !isKept) return LeavePage({.data = 1});
  SwitchView(kMainView, {.data = 1});
}

int HandleLBtnUp(WindowRecord& view, uint32_t command) {
  DebugLog(kSource, __LINE__, "dwID = 0x%x\n", command);
  switch (KindOf(command)) {
    case kSingNext:
    case kQueueSong:
      Order(view, command);
      break;
    case kScores:
      if (const int song = ListedRecordOf(kList, view, command); CanShowScores(view, song))
        OpenTopMenu(
            kScoreDetailsMenu,
            {.top = kSongRankingPopUp, .mode = song, .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole)});
      break;
    case kPageBack:
      TurnRowPages(kList, view, -1);
      break;
    case kPageForward:
      TurnRowPages(kList, view, 1);
      break;
    case kDropFilter:
      DropFilter(view);
      break;
    case kHome:
      gLeftTopPanel.HandleLBtnUp(kBackButton);
      break;
    case kSpelling:
      if (HasFilter(view)) OpenTopMenu(kDrinkSpellMenu, {.module = kSpellSongsPopUp});
      break;
    case kBack:
      GoBack(view);
      break;
    default:
      ChooseTab(view, command);
  }
  return 1;
}

// The pen's area is taller than the rows: it goes on to 556, while they end at 511.
constexpr BandPen kPen = {.band = Pages,
                          .top = 165,
                          .bottom = 556,
                          .itemsTop = kTop,
                          .itemsBottom = 520,
                          .flingMessage = DRAWMSG_TOPLIBMOVE,
                          .beforePress = UpdateButtons};

// ---- Create and Destroy

void Destroy(WindowRecord& view) {
  // Drawing stops first, as the thread could still be using the band and the slot that are given
  // up below.
  StopDrawThread();
  Pages().End();
  RemoveChartTabs(view);
  // With no tabs left, ChosenTab returns null although chosenTab keeps its number.
  tabs.clear();
  DropPictureSlot(kTabsSlot);
  ForgetPage(view);
}

// Only themes leave the room of the scores to the button before it.
void PlaceButtons(WindowRecord& view) {
  const int left = view.dwModuleID == kThemeSongsPage ? 533 : 443;
  for (Hotspot& button : view.Hotspots()) {
    // Matches the buttons of kind kSingNext at whatever place. Places from 6 on belong to the
    // right page and stand 640 further: 443 becomes 1083. The width is kept.
    if ((button.dwID & 0xffff0) != 0x20010) continue;
    KRRect& at = button.rcHotspot;
    const int width = at.right - at.left;
    at.left = left + (int(button.dwID & 15) > kRows ? kPitch : 0);
    at.right = at.left + width;
  }
}

}  // namespace

void SetTopLibDrawType() {
  // Another page may be open; then the band is not on it and nothing is painted.
  if (Pages().IsOn(gpCurClientView)) Pages().RepaintAll();
}

void TopLibInitEffects() {
  if (!Pages().IsOn(gpCurClientView) || gpCurTopMenu) return;
  // An empty list has no rows to move in, so in state 0 it is shown at rest at once.
  if (gnEffectState == 0 && gpCurClientView->lDBTotal == 0) return ShowRowsAtRest<kList>();
  ClientViewInitEffects(ShowRowsMoved<kList>, ShowRowsAtRest<kList>);
}

void SubTypeSongViewInitHst(WindowRecord& view) {
  // Its kind is 0x8000, kDropFilter. UpdateButtons sets left and right later, so what the copy
  // brings is mainly its look and height. The other view's hotspots must be filled before this
  // runs, or nothing is copied.
  constexpr uint32_t kButton = 0x11308000;
  for (const Hotspot& button : gClientView[kNewSongView].Hotspots()) {
    if (button.dwID != kButton) continue;
    Hotspot copy = button;
    copy.rcHotspot.top += 2;
    copy.rcHotspot.bottom += 2;
    view.Hotspots().push_front(std::move(copy));
  }
}

void TopLibViewCreate(WindowRecord& view) {
  view.on.Destroy = Destroy;
  view.on.Initialize = Initialize;
  view.on.Press = ClientViewPressShell;
  UseBandPen<kPen>(view.on);
  view.on.HandleLBtnUp = HandleLBtnUp;
  view.on.Counts = CountsAmong<0xfff0, kPageBack, kPageForward>;
  view.on.Draw = Draw;
  UseRowFrames<kList>(view.on);
  view.on.SongAt = [](const WindowRecord& page, int64_t index) {
    // The sound page offers no song for an index; the others look it up in their own type of
    // record.
    if (page.dwModuleID == kSoundChartPage) return std::optional<PageSong>();
    return page.dwModuleID == kChartsPage ? SongAmongRanked(page, index) : SongAmongSongs(page, index);
  };
  view.on.Follow = FollowQueue;
  view.lPageSize = kRows;
  view.lCurData = 0;
  view.pNavigation = &gNavigationView;
  // Cleared, so that a filter from the page before does not narrow the first question.
  PageStack = {};
  SetKeyBoardShowType(KEYBOARD_NONE);
  MakePictureSlot(kTabsSlot, kTabsPlace.right - kTabsPlace.left, kTabsPlace.bottom - kTabsPlace.top);
  const bool isOnline = view.dwModuleID == kChartsPage && IsOnlineModule();
  isOnline ? ShowOnlineBackground() : KR3D_UpdateBGSurface();
  // Drops tabs that are still among the hotspots, so that opening the page again does not double
  // them.
  RemoveChartTabs(view);
  tabs = isOnline ? std::vector<ChartTab>() : AskChartTabs(view.dwModuleID);
  // A single ranking needs no tab.
  const bool isShown = tabs.size() > 1 || view.dwModuleID != kChartsPage;
  // The first tab is chosen even if no button shows it: a single ranking is still what Ranking
  // asks for. With shownTabs at 0, ChartTabOf finds no tab in any command.
  chosenTab = 0;
  shownTabs = isShown ? AddChartTabs(view, tabs) : 0;
  PlaceButtons(view);
}

}  // namespace ktv
