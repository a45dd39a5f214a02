// The contest songs page: what guests of this venue have sent in, with cover, singer, flowers and listens.
// Guests listen to a song over the room's speakers.

#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/recordings.h"
#include "ktv/cloud/service_info.h"
#include "ktv/users.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/room_recordings.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/navigation_bar.h"
#include "ui/lists/row_page.h"
#include "ui/services/recordings/community_tabs.h"
#include "ui/services/recordings/contest_songs.h"
#include "ui/services/recordings/growing_list.h"
#include "ui/services/recordings/pages.h"
#include "ui/services/recordings/photo_album.h"
#include "ui/services/recordings/playing.h"
#include "ui/services/recordings/records.h"
#include "ui/services/recordings/row_commands.h"
#include "ui/services/users/users.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/draw_proc.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"

namespace ktv {

SharedInt gnSquareSongType{0};

namespace {

constexpr char kSource[] = "test/ViewSquareSong";
constexpr int kRowHeight = 120, kPiece = 42;
constexpr PhotoAlbum::Kind kCovers = {"GetNewSquareSongPhoto", 10, 100};

enum Kind : uint32_t {
  kPageBack = 0x01000,
  kPageForward = 0x02000,
  kBack = 0x03000,
  kDropSearch = 0x08000,
  kHome = 0x09000,
  kFlower = 0x0a000,
  kListen = 0x0c000,
  kStop = 0x0d000,
  kSearch = 0x45000,
  kAllSongs = 0x48000,
};

SharedInt busy{0};

struct Contest {
  GrowingList<SquareSongRecord> songs;
  PhotoAlbum covers;
  Contest(const Answer<SquareSongRecord>& first, GrowingList<SquareSongRecord>::Source ask)
      : songs(first.empty() ? 0 : first.total, std::move(ask)), covers(kCovers, CoverFiles(first.records())) {
    songs.Put(0, first.records());
  }
};
std::shared_ptr<Contest> lists[3];  // by gnSquareSongType; null: not asked yet
SharedList<Contest> shown;

ColumnBand& Columns() {
  static ColumnBand band(
      "contest songs",
      RowColumns({.rows = 3, .left = 40, .top = 180, .width = 600, .height = 360, .pitch = 640}));
  return band;
}

PageLoader& Photographer() {
  static PageLoader loader("contest songs' covers", busy, [] { FetchCovers(shown, Columns()); });
  return loader;
}

bool IsPlaying(int record) {
  const auto list = shown.Get();
  return list && IsPlayingIn(list->songs, record);
}

// ---- Data

Answer<SquareSongRecord> AskFor(int start, int count, bool backwards) {
  CommandLine question("SearchLocalSongsListWithCover");
  question.Add("SongType", int(gnSquareSongType)).Add("SongSearchString", gszSquareSongSearchWord);
  question.Add("RecordStart", start).Add("RecordCount", count).Add("RecordType", backwards ? -1 : 1);
  question.Add(kVenueKey, VenueId()).Add("LastID", 0);
  return Query<SquareSongRecord>(Ask::kInternet, question.End());
}

std::shared_ptr<Contest> ListOfTab() {
  std::shared_ptr<Contest>& list = lists[std::clamp<int>(gnSquareSongType, 0, 2)];
  if (list && gnSquareSongType != 0) return list;
  const auto answer = AskFor(1, 0, false);
  auto asked = std::make_shared<Contest>(answer, AskFor);
  list = answer.empty() ? nullptr : asked;  // next time it is asked again
  return asked;
}

// ---- Drawing

ButtonLook LookOf(uint32_t command, int record, int records) {
  switch (KindOf(command)) {
    case kPageBack:
    case kPageForward:
      return ShownIf(records > 0);
    case kBack:
    case kHome:
    case kSearch:
    case kAllSongs:
      return kShown;
    case kFlower:
      return ShownIf(IsOfContest(command));
    case kDropSearch:
      return ShownIf(gszSquareSongSearchWord[0] != 0);
    case kListen:
      return ShownIf(!IsPlaying(record));
    case kStop:
      return ShownIf(IsPlaying(record));
    case kTabKind:
      return {true, IsChosenTab(command) ? kHeld : kNormal};
  }
  return kHidden;
}

void PaintCard(Contest& list, int record, HDC to, int row) {
  constexpr uint32_t kLight = 0xffd2d2d2, kGrey = 0xff787878;
  const SquareSongRecord song = list.songs.At(record);
  const int y = row * kRowHeight, language = std::clamp(song.nLanguageID, 0, 2);
  const std::string_view file = gbk::Field(song.szSongFileName);
  const std::string title = file.empty() ? "数据错误" : TitleOfWork(file);
  PaintCover(to, y, list.covers.Get(record));
  Canvas canvas(to);
  const TextStyle large = {FontOfLanguage(language, 2), language * 3 + 20, kLight}, small = {2, 16, kGrey};
  canvas.Write(90, y, canvas.Limited(title, large, 15), large, 360);
  canvas.Write(90, y + 32, canvas.Limited(gbk::Field(song.szUserName), small, 11), small, 230);
  LayAt(to, 90, y + 65, gActivityInfoPic_st[0].hDC);
  canvas.Write(107, y + 65, std::to_string(song.nFlowerNum), {1, 16, kGrey}, 177);
  LayAt(to, 157, y + 65, gActivityInfoPic_st[1].hDC);
  canvas.Write(190, y + 65, std::to_string(song.nListenNum), {1, 16, kGrey}, 260);
  if (IsPlaying(record)) PutPlayingMark(to, 486, y + 4);
  Photographer().Request();
}

void PutAround(float shift, float opacity, float depth) {
  PutTabs(shift, opacity, depth);
  PutEdge(shift, opacity, depth);
}

void PutLight(KRPoint at) {
  constexpr int kLightSlot = 345;
  PutStretched(kLightSlot, {at.x, at.y, 640, kRowHeight});
}

constexpr RowPage kPage = {.band = Columns,
                           .placeOf = PlaceAmongKinds<kFlower, kListen, kStop>,
                           .rowHeight = kRowHeight,
                           .lightAt = {0, 160},
                           .putLight = PutLight,
                           .put = PutAround,
                           .drawButton = DrawCommunityButton,
                           .look = LookOf,
                           .draw = DrawAroundCommunity,
                           .flingMessage = DRAWMSG_TOPLIBMOVE};

// ---- Commands

void ShowWholeList(WindowRecord& view) {
  gszSquareSongSearchWord[0] = 0;
  ListAgain(view);
}

void AskWhoGivesFlower(WindowRecord& view, int record) {
  if (record < 0 || record >= view.lDBTotal) return;
  view.llUserData = record;
  OpenCommunityLogin(kFlowerCommand);
}

void GiveFlower(const WindowRecord& view) {
  if (CurrentKUser().id <= 0) return;
  TellHowItWent(GiveMark(int(view.llUserData), kFlowerMark),
                {"送花成功!", "超过每天/时规定的送花数量!", "不能对自己送花!", "送花失败!"});
}

int HandleLBtnUp(WindowRecord& view, uint32_t command) {
  DebugLog(kSource, __LINE__, "SquareSongViewHandleLBtnUp dwID = 0x%x\n", command);
  if (command == kFlowerChosen) {
    GiveFlower(view);
    return 1;
  }
  const int record = RecordOf(kPage, command);
  StopDrawThread();
  switch (KindOf(command)) {
    case kPageBack:
      TurnRowPages(kPage, view, -1);
      break;
    case kPageForward:
      TurnRowPages(kPage, view, 1);
      break;
    case kBack:
    case kDropSearch:
      if (gszSquareSongSearchWord[0])
        ShowWholeList(view);
      else
        SwitchView(kMainView);
      break;
    case kHome:
      gLeftTopPanel.HandleLBtnUp(kBackButton);
      break;
    case kFlower:
      AskWhoGivesFlower(view, record);
      break;
    case kListen:
      if (const auto list = shown.Get()) PlayFrom(view, list->songs, record);
      break;
    case kStop:
      StopWork(view);
      break;
    case kTabKind:
      OpenTab(int(command & 15));
      break;
    case kSearch:
      OpenCommunitySearch();
      break;
    case kAllSongs:
      ShowWholeList(view);
      break;
  }
  return 1;
}

// ---- The page's life

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  if (gszSquareSongSearchWord[0])
    gnSquareSongType = 0;
  else if (gnSquareSongType == 0)
    gnSquareSongType = gnMasterTotalType == 2 ? 2 : 1;
  const auto list = ListOfTab();
  view.lDBTotal = list->songs.Size();
  shown.Set(list);
  StartRows<kPage>(view, [list](HDC to, int row, int record) { PaintCard(*list, record, to, row); });
  view.SetText(gszSquareSongSearchWord);
  gNavigationView.Initialize(intptr_t(view.czNavigation), 1);
  PlaceSearchCross(view);
  return 1;
}

void Destroy(WindowRecord& view) {
  EndRows<kPage>(view);
  shown.Set(nullptr);
  LeaveCommunity();
}

}  // namespace

SquareSongRecord ContestSong(int record) {
  const auto list = shown.Get();
  return list ? list->songs.At(record) : SquareSongRecord{};
}

int GiveMark(int record, ContestMark mark) {
  const auto list = shown.Get();
  if (!list || record < 0 || record >= list->songs.Size()) return 0;
  const SquareSongRecord song = list->songs.At(record);
  const Status given = QueryStatus(
      Ask::kInternet, CommandText("AddFlowersOrShitsNum UserID:%d SongID:%d CurUserID:%d TypeID:%d \r\n\r\n",
                                  song.nUserID, song.nSongID, CurrentKUser().id, mark));
  if (given.value != 1) return given.value;
  list->songs.Update(record, [mark](SquareSongRecord& counted) {
    ++(mark == kFlowerMark ? counted.nFlowerNum : counted.nShitsNum);
  });
  gpCurClientView->Draw();
  return 1;
}

void TellHowItWent(int status, const MarkTexts& texts) {
  const char* text = status == 2 ? texts.tooMany : status == 3 ? texts.ownSong : texts.failed;
  if (status == -2) text = "网络连接错误!请检查网络连接!";
  status == 1 ? KRSecondaryMessageBox(texts.done, kSuccess) : KRSecondaryMessageBox(text, kFailure);
}

void ForgetContestSongs() {
  for (auto& list : lists) list.reset();
}

// A list in pieces, while the guest looks at it: from both ends until all is there.
void LoadSquareSongs() {
  const auto list = shown.Get();
  if (!list) return;
  list->songs.TryAgain();
  while (shown.Get() == list && list->songs.LoadNext(kPiece)) ShowLatecomers(Columns());
}

void SquareSongViewCreate(WindowRecord& view) {
  if (gnMasterTotalType == 0) gnMasterTotalType = 1;
  InstallRowPage<kPage>(view, {.Destroy = Destroy,
                               .Initialize = Initialize,
                               .HandleLBtnUp = HandleLBtnUp,
                               .Follow = FollowPlayback,
                               .Counts = CountsAmong<0xff000, kPageBack, kPageForward>});
  KR3D_UpdateBGSurface();
}

}  // namespace ktv
