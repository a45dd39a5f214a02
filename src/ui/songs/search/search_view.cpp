#include "ui/songs/search/search_view.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/statistics.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ktv/queue/playlist.h"
#include "ktv/records.h"
#include "ui/bars/left_top_panel.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/navigation_bar.h"
#include "ui/lists/row_page.h"
#include "ui/services/users/users.h"
#include "ui/songs/fly_to_list.h"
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
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/texts.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/search_view";
constexpr int kSearchModule = 25;  // in the statistics
constexpr int kRows = 4, kRowHeight = 115, kLeft = 40, kTop = 95, kPitch = 640;

// A button's kind: its command with 0xff000. Those of songs carry the place on the screen, from 1.
enum SearchButton : uint32_t {
  kQueueSong = 0x01000,
  kSingNext = 0x02000,
  kHome = 0x09000,
  kPageBack = 0x11000,
  kPageForward = 0x12000,
  kBack = 0x13000,
};
uint32_t KindOf(uint32_t command) { return command & 0xff000; }
bool IsOfPage(uint32_t command) { return command >> 20 == 0x105; }  // the others are shared with song pages

int PlaceOfSong(uint32_t command) {
  const uint32_t kind = KindOf(command);
  return IsOfPage(command) && (kind == kQueueSong || kind == kSingNext) ? int(command & 15) : 0;
}

ColumnBand& Pages() {
  static ColumnBand band(
      "search results",
      RowColumns({.rows = kRows, .left = kLeft, .top = kTop, .width = 590, .height = 445, .pitch = kPitch}));
  return band;
}

void PutAround(float shift, float opacity, float depth) {
  PutEdge(shift, opacity, depth);
  DrawDownloadingTip(Pages().Offset());
}

constexpr RowPage kList = {
    .band = Pages, .placeOf = PlaceOfSong, .rowHeight = kRowHeight, .lightAt = {0, 99}, .put = PutAround};

// ---- What is asked

// Letters lead to song records, which have found nothing in particular.
void AskByLetters(WindowRecord& view, int language) {
  if (!strSaveTopNavigation[0]) return;
  const auto songs = Query<SongRecord>(
      Ask::kVenue,
      CommandText(
          "New3DSearchFullNameSongs ActorID:0 IsNewSong:0 MediaTypeID:0 LanguageID:%d MediaLength:0 "
          "HeadStroke_Sequence:NULL StrokeNum_Sequence:0 Media_SS:%s Length:0 Type_ID:0 STB_IP:%s\r\n\r\n",
          language, strSaveTopNavigation, m_szMyIP));
  if (songs.empty()) return;
  auto* found = static_cast<SearchRecord*>(calloc(songs.size(), sizeof(SearchRecord)));
  if (!found) return KRDebugFunction(kSource, __LINE__, "malloc error in SearchResultViewInitialize\n");
  std::transform(songs.begin(), songs.end(), found, ToSearchRecord);
  view.pData.reset(found);
  view.lDBTotal = int32_t(songs.size());
}

void Ask(WindowRecord& view, intptr_t mode) {
  view.pData.reset();
  view.lDBTotal = 0;
  switch (mode) {
    case 4:
      return AskByLetters(view, 0);
    case 5:
      return AskByLetters(view, 6);
    case 6:
      return AskByLetters(view, 7);
  }
  view.Take(
      Query<SearchRecord>(Ask::kVenue, CommandText("SearchRecordForJava SearchType:%d SearchWord:%s\r\n\r\n",
                                                   int(m_nSearchType), strSaveTopNavigation)));
  view.lDBTotal = std::max(view.lDBTotal, 0);
}

// ---- Painting

// Where `word` stands in a text, at whole characters; npos: nowhere.
size_t FindWord(std::string_view text, std::string_view word) {
  if (word.empty()) return text.npos;
  for (std::string_view rest = text; rest.size() >= word.size(); gbk::Next(rest))
    if (rest.starts_with(word)) return text.size() - rest.size();
  return text.npos;
}

struct Span {
  size_t at = std::string_view::npos, length = 0;
  explicit operator bool() const { return at != std::string_view::npos; }
};
Span Find(std::string_view text, std::string_view word) { return {FindWord(text, word), word.size()}; }

int WriteMarked(Canvas& canvas, int x, int y, std::string_view text, Span marked, const TextStyle& style,
                int right) {
  if (!marked) return canvas.Write(x, y, text, style, right);
  TextStyle bright = style;
  bright.colour = HighlightColour();
  x = canvas.Write(x, y, text.substr(0, marked.at), style, right);
  if (x < right) x = canvas.Write(x, y, text.substr(marked.at, marked.length), bright, right);
  return x < right ? canvas.Write(x, y, text.substr(marked.at + marked.length), style, right) : x;
}

struct Painter {
  std::vector<SearchRecord> songs;
  std::vector<Hotspot> buttons;  // of the left page
  std::string typed;

  void WriteName(Canvas& canvas, const SearchRecord& found, int y) const {
    const std::string_view name = SongNameOf(found.song), match = gbk::Field(found.matchedName);
    const int state = GetMediaProperty(found.song.dwSongID);
    Span marked;
    if (!match.empty() && !(marked = Find(name, typed))) marked = Find(name, match);
    WriteMarked(canvas, 0, y, name, marked,
                {SongFont(found.song.btMediaType, 2), 23, state == 1 || state == 2 ? 0xff9999ff : 0xffffffff},
                490);
  }

  void WriteSingers(Canvas& canvas, const SearchRecord& found, int y, const TextStyle& style) const {
    constexpr size_t kLongest = 14;
    const std::string first = SingerName(gbk::Field(found.song.szSongerName1)),
                      second = SingerName(gbk::Field(found.song.szSongerName2));
    const std::string_view match = gbk::Field(found.matchedSingers);
    const std::string both = first + " " + second;
    std::string text =
        first.empty() ? "佚名" : canvas.Limited(second.empty() ? first : both, style, kLongest);
    Span marked = Find(both, match);
    if (!match.empty() && !marked) {  // the server joins two names in its own way
      text = second.empty() ? first : first + "&" + second;
      if (!(marked = Find(text, match))) marked = {0, first.size()};
    }
    if (marked && marked.at >= text.size()) marked = {};
    marked.length = std::min(marked.length, text.size() - marked.at);
    canvas.Write(0, y, "歌星: ", style);
    WriteMarked(canvas, 48, y, text, marked, style, 490);
  }

  // "<" and ">" enclose what was found.
  void WriteLyric(Canvas& canvas, const SearchRecord& found, int y, const TextStyle& style) const {
    canvas.Write(0, y, "歌词: ", style);
    std::string_view rest = gbk::Field(found.lyric);
    if (rest.empty()) rest = "歌词中没有匹配字段";
    TextStyle now = style;
    for (int x = 48; !rest.empty() && x < 490;) {
      const size_t end = std::min({FindWord(rest, "<"), FindWord(rest, ">"), rest.size()});
      x = canvas.Write(x, y, rest.substr(0, end), now, 490);
      if (end == rest.size()) return;
      now.colour = rest[end] == '<' ? HighlightColour() : style.colour;
      rest.remove_prefix(end + 1);
    }
  }

  void operator()(HDC to, int page) const {
    const TextStyle line{LanguageFont(1), 16};
    Canvas canvas(to);
    for (int n = 0; n < kRows && page * kRows + n < int(songs.size()); ++n) {
      const SearchRecord& found = songs[size_t(page * kRows + n)];
      const int y = 111 - kTop + n * kRowHeight;
      WriteName(canvas, found, y);
      WriteSingers(canvas, found, y + 33, line);
      WriteLyric(canvas, found, y + 60, line);
    }
    for (const Hotspot& button : buttons) {
      if (page * kRows + int(button.dwID & 15) <= int(songs.size())) LayRowButton(kList, to, button);
    }
  }
};

int Initialize(WindowRecord& view, intptr_t mode, intptr_t, intptr_t) {
  Ask(view, mode);
  const auto songs = view.Records<SearchRecord>();
  StartColumns<kList>(
      view, Painter{{songs.begin(), songs.end()}, PicturedRowButtons(kList, view), strSaveTopNavigation});
  gnClickModuleType = kSearchModule;
  gbk::Copy(gszModuleName, "search");
  gnSearchID |= 1;
  return 0;
}

// ---- Drawing

void UpdateButtons(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    bool usable = true;
    if (PlaceOfSong(button.dwID))
      usable = ListedRecordOf(kList, view, button.dwID) >= 0;
    else if (KindOf(button.dwID) == kPageBack || KindOf(button.dwID) == kPageForward)
      usable = view.lDBTotal > 0;
    button.wFlags = usable ? button.wFlags | kLive : button.wFlags & ~kLive;
    button.wState = usable ? kNormal : kDisabled;
  }
}

int Draw(WindowRecord& view, int mode) {
  UpdateButtons(view);
  if (mode == kButtonsOnly) return 1;
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  UploadEdge();
  Pages().RepaintAll();
  return 1;
}

// ---- Commands

void Order(WindowRecord& view, uint32_t command) {
  const int song = ListedRecordOf(kList, view, command), place = PlaceOfSong(command) - 1;
  if (song < 0) return;
  OrderSong(view, Pages(), {place / kRows, place % kRows * kRowHeight, 90},
            ToEntry(view.Records<SearchRecord>()[size_t(song)].song), KindOf(command) == kSingNext);
}

void GoBack() {
  bIsSearch = 0;
  strSaveTopNavigation[0] = 0;
  gRightTopPanel.Initialize();
  gRightTopPanel.Draw();
  gRightTopPanel.Show();
  SwitchView(kMainView, {.show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole)});
}

int HandleLBtnUp(WindowRecord& view, uint32_t command) {
  DebugLog(kSource, __LINE__, "dwID = 0x%x\n", command);
  if (PlaceOfSong(command)) {
    Order(view, command);
    return 1;
  }
  switch (KindOf(command)) {
    case kPageBack:
      TurnRowPages(kList, view, -1);
      break;
    case kPageForward:
      TurnRowPages(kList, view, 1);
      break;
    case kBack:
      GoBack();
      break;
    case kHome:
      gLeftTopPanel.HandleLBtnUp(kBackButton);
      break;
  }
  return 1;
}

constexpr BandPen kPen = {.band = Pages,
                          .top = 145,
                          .bottom = 555,
                          .itemsTop = kTop,
                          .itemsBottom = 535,
                          .flingMessage = DRAWMSG_SEARCHRESULTMOVE,
                          .beforePress = UpdateButtons};

void Destroy(WindowRecord& view) {
  StopDrawThread();
  ClientViewInitEffects(ShowRowsMoved<kList>, ShowRowsAtRest<kList>);
  Pages().End();
  ForgetPage(view);
}

}  // namespace

void SearchResultViewCreate(WindowRecord& view) {
  view.on.Destroy = Destroy;
  view.on.Initialize = Initialize;
  view.on.Press = ClientViewPressShell;
  UseBandPen<kPen>(view.on);
  view.on.HandleLBtnUp = HandleLBtnUp;
  view.on.Counts = CountsAmong<0xff000, kPageBack, kPageForward>;
  view.on.Draw = Draw;
  UseRowFrames<kList>(view.on);
  view.on.SongAt = SongAmongFound;
  view.on.Follow = FollowQueue;
  view.lPageSize = kRows;
  view.lCurData = view.lDBTotal = 0;
  view.pNavigation = &gNavigationView;
  SetKeyBoardShowType(KEYBOARD_NONE);
  gnLabelViewFlag = gnCurLable = 0;
  ForgetUserPage();
  KR3D_UpdateBGSurface();
  UpdateLeftTopSurface(UserText(223));
  AddModuleDataToChain();
}

}  // namespace ktv
