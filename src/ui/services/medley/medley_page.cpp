// The room's users along the top, the chosen songs at the left, and at the right the songs to choose from, in
// columns of three that slide.

#include <algorithm>
#include <utility>

#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/statistics.h"
#include "ktv/draw_codes.h"
#include "ktv/play_state.h"
#include "ktv/queue/medley.h"
#include "ktv/queue/playlist.h"
#include "ktv/records.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/navigation_bar.h"
#include "ui/lists/row_page.h"
#include "ui/services/medley/heads.h"
#include "ui/services/medley/medley.h"
#include "ui/services/medley/picks.h"
#include "ui/songs/fly_to_list.h"
#include "ui/songs/order_song.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/errand.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/messages.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int kRows = 3, kRowHeight = 90, kLeft = 389, kTop = 246, kPitch = 435, kOnScreen = 2;
constexpr KRPoint kQueueCorner = {1200, 660};
constexpr intptr_t kUserHasJoined = 10;

// A command with 0xffff0; its last digit tells which one of that kind.
enum Kind : uint32_t {
  kPageBack = 0x1000,
  kPageOn = 0x2000,
  kBack = 0x3000,
  kSearch = 0x4000,
  kEmptyPlace = 0x5000,
  kSongCell = 0x6000,
  kMake = 0x7000,
  kDropFilter = 0x8000,
  kHome = 0x9000,
  kUnused = 0x14000,
  kDelete = 0x15000,
  kHead = 0x25000
};
constexpr uint32_t kFirstCellCommand = 0x11306000;
// The mask drops the leading digits and the last one: 0x11306002 gives kSongCell with number 2,
// 0x11315003 gives kDelete with number 3. The commands of the picks and the heads are built in the
// same way, so their constants must keep these digits.
uint32_t KindOf(uint32_t command) { return command & 0xffff0; }
int NumberOf(uint32_t command) { return int(command & 0xf); }

SharedInt columns{0};
std::shared_ptr<const MedleySongs> songs;  // the painters keep the list that they have begun with
Errand usersErrand, favouritesErrand;

ColumnBand& Band() {
  static ColumnBand band("medley", RowColumns({.rows = kRows,
                                               .left = kLeft,
                                               .top = kTop,
                                               .width = kPitch,
                                               .height = kRows * kRowHeight,
                                               .pitch = kPitch,
                                               .clipLeft = kLeft},
                                              104));
  return band;
}

void Count(const char* button) { SaveOperateButtonData(1, 1, 1, 0, button); }

// ---- The frame

void ShowCounter(int, int pages) {
  // With an odd number of columns the last pair overlaps the one before and still needs a number
  // of its own: of 5 columns the last first one is 3, and (3 + 1) / 2 + 1 gives page 3, where 3 /
  // 2 + 1 would repeat page 2. With 4 columns the extra one changes nothing: (2 + 1) / 2 + 1 is 2.
  const int first = Band().First(), isLastPair = first == columns - kOnScreen;
  DrawPageCounter((first + isLastPair) / kOnScreen + 1, pages);
}

void PutLight(KRPoint at) {
  constexpr int kLight = 345;
  GFX3D_Object* light = gh3DObject[kLight];
  if (!light) return;
  GFX3D_Object_Move(light, 0, float(at.x), float(at.y), 0);
  GFX3D_Object_Scale(light, 0, 1.145f, 0.7f, 1);
  GFX3D_Object_Fade(light, 0, 1);
  GFX3D_Object_Draw3D(light);
}

void PutAround(float shift, float opacity, float depth) {
  PutHeads();
  PutObject(kPicksSlot, kPicksPanel.x, kPicksPanel.y);
  PutEdge(shift, opacity, depth);
  DrawDownloadingTip(Band().Offset());
}

void DrawButton(const WindowRecord& view, const Hotspot& button, int state) {
  if (KindOf(button.dwID) == kDelete)
    DrawDeleteSign(ghScrWithOutBGMemDC, NumberOf(button.dwID), state == kPressed);
  else
    DrawEdgeButton(view, button, state);
  // The frames show the slot's picture and not ghScrWithOutBGMemDC, so a button that was painted
  // there appears only after this upload.
  UploadPicks();
}

constexpr RowPage kList = {
    .band = Band,
    .placeOf = [](uint32_t command) { return KindOf(command) == kSongCell ? NumberOf(command) + 1 : 0; },
    .rowHeight = kRowHeight,
    .lightAt = {kLeft, kTop},
    .putLight = PutLight,
    .put = PutAround,
    .drawButton = DrawButton,
    .showCounter = ShowCounter};

// ---- The songs

void PaintCell(Canvas& canvas, int top, const ChuanShaoSong& song) {
  constexpr int kTextLeft = 40, kOtherLanguage = 37, kLanguageTexts = 29;
  constexpr uint32_t kPickedColour = 0xff9999ff;
  const bool isPicked = GetCurrentChuanShaoMediaProperty(song.id) != 0;
  const int font = SongFont(song.mediaType, 2), size = font == 5 ? 23 : 20;
  const TextStyle style = {font, size, isPicked ? kPickedColour : 0xffd2d2d2};
  canvas.Write(kTextLeft, top + 10, canvas.Limited(gbk::Field(song.name), style, 28), style, kPitch);
  // Languages 2 to 8 have the texts 31 to 37; a number outside that range gets text 37 too.
  std::string line =
      UserText(song.language >= 2 && song.language <= 8 ? kLanguageTexts + song.language : kOtherLanguage);
  line.append(" ").append(SingerName(gbk::Field(song.singer)));
  if (song.secondSinger[0]) line.append(" ").append(SingerName(gbk::Field(song.secondSinger)));
  canvas.Write(kTextLeft, top + 40, line, {1, 16, isPicked ? kPickedColour : 0xff787878}, kPitch);
}

void PaintColumn(HDC to, const MedleySongs& list, int column) {
  Canvas canvas(to);
  // The last column may be short: of 5 songs, column 1 paints songs 3 and 4 and stops at 5, before
  // the index is used.
  for (int row = 0; row < kRows && size_t(column * kRows + row) < list.size(); ++row)
    PaintCell(canvas, row * kRowHeight, list[size_t(column * kRows + row)]);
}

void ListSongs(WindowRecord& view, MedleySongs found) {
  songs = std::make_shared<const MedleySongs>(std::move(found));
  view.lDBTotal = int32_t(songs->size());
  // Rounded up: 7 songs make 3 columns, and then column 1 is the last that can stand first.
  columns = (view.lDBTotal + kRows - 1) / kRows;
  const int first = view.lCurData, lastFirst = std::max(0, columns - kOnScreen);
  StartColumns<kList>(view, [list = songs](HDC to, int column) { PaintColumn(to, *list, column); });
  // The column that the page had is scrolled to only if the new list still reaches that far.
  if (first > 0 && first <= lastFirst) Band().Scroll(first);
}

// ---- The cloud

// Whatever covers the page shows it when it closes.
void ShowNews(WindowRecord& view) {
  if (DeviceHasScreen()) return;
  view.Draw();
  if (!gpCurTopMenu) view.Show();
}

void TakeLateUsers(WindowRecord& view, std::vector<LoginUserNode> users) {
  DebugLog("ui/medley", __LINE__, "medley: late users, %zu", users.size());
  if (users.empty()) return;  // rather no answer than an empty room
  ReplaceLoginUsers(users);
  // If someone other than the mascot is in the centre, an owner has been chosen, and building the
  // strip anew would lose that choice. So the users are added to a copy of the strip, which is
  // then set as a whole.
  if (UserStrip strip = CurrentStrip(); strip.CentreEntry() != kMascotEntry) {
    for (const LoginUserNode& user : users) strip.ChuanShaoAddUser(user);
    SetCurrentStrip(std::move(strip));
  } else {
    InitChuanShaoUserList();
  }
  ShowNews(view);
}

// Until a late cloud answers, the strip has the users that the box knows.
void FillStrip(WindowRecord& view) {
  // This blocks the page for up to kPatienceMs. Users that come in time replace the known ones
  // before the strip is built. The late taker holds the view by reference, which is why Destroy
  // drops the errand.
  auto takeLate = [&view](std::vector<LoginUserNode> users) { TakeLateUsers(view, std::move(users)); };
  if (auto users = AwaitBriefly(usersErrand, "medley users", FetchLoginUsers, takeLate))
    ReplaceLoginUsers(std::move(*users));
  InitChuanShaoUserList();
}

// Late favourites don't move the songs among which the guest is choosing already.
MedleySongs WithOwnersFavourites(WindowRecord& view, const MedleySongs& found) {
  // The owner is copied before the fetch starts, so a later change of the strip can't bring
  // another owner into this question.
  auto ask = [found, owner = CurrentStrip().Owner()] { return GetChuanShaoTopData(found, owner); };
  auto takeLate = [&view, picks = PickCount()](MedleySongs merged) {
    // The late list is thrown away if gnTouchState or nPauseDrawThread is set, if the band has
    // slid, or if the number of picks has changed since the question.
    if (gnTouchState || nPauseDrawThread || Band().Offset() != 0 || PickCount() != picks) return;
    ListSongs(view, std::move(merged));
    ShowNews(view);
  };
  // If the users are still on their way, the cloud has had its moment already: the page doesn't
  // wait a second time, and the favourites can only come late.
  const int patienceMs = usersErrand.IsUnderWay() ? 0 : kPatienceMs;
  return AwaitBriefly(favouritesErrand, "medley favourites", ask, takeLate, patienceMs).value_or(found);
}

void AddNewestUser() {
  usersErrand.Drop();  // its list would lack him
  const std::vector<LoginUserNode> users = LoginUsers();
  if (users.empty()) return;
  UserStrip strip = CurrentStrip();
  strip.ChuanShaoAddUser(users.front());
  SetCurrentStrip(std::move(strip));
  // The caller only draws the page. A pop-up shows it when it closes.
  CallOnMessageThread(
      [] {
        if (!gpCurTopMenu) gpCurClientView->Show();
      },
      kMedleyPage);
}

// ---- The list

void TellFilter(WindowRecord& view) {
  std::string text = FilterSummary(view, PageStack);
  if (ModuleOf(gpCurTopMenu) == kHandwritingPopUp && gpCurTopMenu->czNavigation[0]) {
    if (PageStack.wNameLength) text += " " + LengthItem(PageStack);
    PageStack.DropForWritten();
  }
  view.SetText(text);
  gNavigationView.Initialize(intptr_t(view.czNavigation), 1);
}

// The order matters. The draw thread stops before the list changes; the old favourites errand is
// dropped, so that its answer can't replace the new list; a new user joins before the strip's
// owner is read; and TellFilter follows the question, since it may call DropForWritten on the
// filter.
int Initialize(WindowRecord& view, intptr_t mode, intptr_t, intptr_t) {
  StopDrawThread();
  favouritesErrand.Drop();
  if (mode == kUserHasJoined) AddNewestUser();
  PageStack.Settle();
  gnSearchID = SearchFlags(PageStack);
  MedleySongs found = AskMedleySongs(PageStack);
  // While the spelling keyboard is open the favourites are left out, so that typing doesn't wait
  // for them. An empty list skips them too, as merging into it would give an empty list again.
  if (!found.empty() && ModuleOf(gpCurTopMenu) != kSpellSongsPopUp) found = WithOwnersFavourites(view, found);
  TellFilter(view);
  ListSongs(view, std::move(found));
  return 1;
}

// ---- Drawing

void UpdateButton(const WindowRecord& view, Hotspot& button) {
  const int number = NumberOf(button.dwID);
  switch (KindOf(button.dwID)) {
    case kPageBack:
    case kPageOn:
      return SetLiveIf(button, view.lDBTotal > 0);
    case kEmptyPlace:
      // Just the first free place can be pressed: with 2 picks that is place 2, the third one, and
      // with 6 picks there is none.
      return SetLiveIf(button, number == PickCount());
    case kSongCell:
      return SetLiveIf(button, ListedRecordOf(kList, view, button.dwID) >= 0);
    case kMake:
      // Below kFewestPicks the button is disabled, a state for which AddPickButtons gives its
      // picture a frame.
      return SetLive(button, PickCount() >= kFewestPicks ? kNormal : kDisabled);
    case kDropFilter:
      button.rcHotspot.left = gnViewNavigationLength + 114;
      button.rcHotspot.right = gnViewNavigationLength + 156;
      return SetLiveIf(button, view.czNavigation[0] != 0);
    case kUnused:
      return SetHidden(button);
    case kDelete:
      return SetLiveIf(button, number < PickCount());
    case kHead:
      return SetLiveIf(button, size_t(number) < CurrentStrip().Entries().size());
    default:
      SetLive(button);
  }
}

void UpdateButtons(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) UpdateButton(view, button);
}

void DrawPanel(WindowRecord& view) {
  // From bottom to top: the cleared area, the buttons, then the picks, whose photos would
  // otherwise lie under the place buttons. The upload comes last, because it copies what has been
  // painted by then.
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  DrawPicks(ghScrWithOutBGMemDC);
  UploadPicks();
}

int Draw(WindowRecord& view, int mode) {
  UpdateButtons(view);
  if (mode == kButtonsOnly) return 0;
  DrawHeads(view);
  DrawPanel(view);
  UploadEdge();
  gNavigationView.Draw(mode);
  Band().RepaintAll();
  return 1;
}

// Each separator is a dark line with a light one beside it, both about half transparent, which
// looks like a groove. The page lays them after SaveBackground, so that Destroy can bring back the
// background without them.
void LaySeparators() {
  constexpr uint32_t kDark = 0x7e000000, kLight = 0x7effffff;
  constexpr std::pair<KMRect, uint32_t> kLines[] = {{{40, 206, 1200, 1}, kDark},
                                                    {{40, 207, 1200, 1}, kLight},
                                                    {{358, 226, 1, 290}, kDark},
                                                    {{359, 226, 1, 290}, kLight}};
  for (const auto& [place, colour] : kLines) {
    const MemoryDC line(CreateCompatibleDCEx(nullptr, place.w, place.h));
    if (line) ClearArea(line.get(), {0, 0, place.w, place.h}, colour);
    LayAt(ghScrMemBackgroundDC, place.x, place.y, line.get());
  }
  BackgroundChanged();
}

void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  // A pressed head runs its own animation to the end; everything else goes to the row page.
  if (button && KindOf(button->dwID) == kHead && button->wState == kPressed)
    return ChuanshaoUserHeadDown(view, NumberOf(button->dwID));
  ShowRowPage(kList, view, button, code);
}

// ---- Commands

void Refresh(WindowRecord& view) {
  view.Draw();
  ShowQueueChanged(view);
}

void ListAllSongs(WindowRecord& view) {
  // The filter goes first, because Initialize asks with whatever PageStack holds.
  PageStack.Drop();
  view.Initialize();
  Refresh(view);
}

void AddSong(WindowRecord& view, uint32_t command) {
  const int index = ListedRecordOf(kList, view, command), cell = NumberOf(command);
  if (index < 0) return;
  const ChuanShaoSong song = (*songs)[size_t(index)];
  auto fly = [cell](KRPoint to) {
    PaoWuYunDong3DAppendChuanShaoSong(to.x, to.y, Band().SlotOf(cell / kRows), 0, cell % kRows * kRowHeight,
                                      kPitch, kRowHeight);
  };
  // This is asked before the limit is checked: a song without its video goes to the queue whole
  // and takes no place in the medley, so it can be added even beside six picks.
  if (VideoIsMissing(song)) {
    fly(kQueueCorner);
    AppendMedia(-1, AsWholeSong(song));
  } else if (PickCount() >= kMostPicks) {
    KRMessageBox("歌曲数量超过限制数量 6首", kNotice);
    return Count("A100000041");
  } else {
    // The flight is aimed before AddPick, while PickCount() still names the free place: with 2
    // picks, place 2. Afterwards it would point one place too far.
    fly(MiddleOfPlace(PickCount()));
    if (!AddPick(song)) return;
  }
  Refresh(view);
}

void MakeMedley(WindowRecord& view) {
  Count("A100000050");
  if (CurrentStrip().CentreEntry() == kMascotEntry) Count("A100000039");
  QueuePicks();
  // QueuePicks has emptied the picks, but their slot is uploaded again only when ListAllSongs
  // redraws the page. Until then it still shows them, and that picture flies to the queue.
  PaoWuYunDong3DAppendChuanShaoSong(kQueueCorner.x, kQueueCorner.y, kPicksSlot, 0, 0, 184, 190);
  ListAllSongs(view);
}

void InviteUser() {
  Count("A100000040");
  if (CurrentStrip().IsFull()) return KRMessageBox("当前用户已达上限,请先注销!", kFailure);
  OpenTopMenu(kMedleyLandMenu);
}

void ChangeOwner(WindowRecord& view, int entry) {
  if (entry == CurrentStrip().CentreEntry()) return;
  // This returns only when the slide has ended, with the new owner in the centre; Initialize then
  // reads him to ask for his favourites. lCurData goes back to 0, so that ListSongs doesn't scroll
  // his list to the old column.
  ChuanShaoUserListMove(view, entry);
  view.lCurData = 0;
  ListAllSongs(view);
}

void OpenKeyboard(const char* button) {
  Count(button);
  OpenTopMenu(kDrinkSpellMenu, {.module = kSpellSongsPopUp});
}

int RunCommand(WindowRecord& view, uint32_t command) {
  const int number = NumberOf(command);
  switch (KindOf(command)) {
    case kPageBack:
    case kPageOn:
      TurnRowPages(kList, view, KindOf(command) == kPageOn ? 1 : -1);
      break;
    case kBack:
      SwitchView(kMainView, {.data = 1});
      break;
    case kHome:
      LeaveForFirstPage();
      break;
    case kSearch:
      OpenKeyboard("A100000043");
      break;
    case kEmptyPlace:
      OpenKeyboard("A100000042");
      break;
    case kSongCell:
      AddSong(view, command);
      break;
    case kMake:
      MakeMedley(view);
      break;
    case kDropFilter:
      ListAllSongs(view);
      break;
    case kDelete:
      DeletePick(number);
      Refresh(view);
      break;
    case kHead:
      number == kAddUserEntry ? InviteUser() : ChangeOwner(view, number);
  }
  return 1;
}

// ---- The page's life

constexpr BandPen kPen = {.band = Band,
                          .top = 207,
                          .bottom = 556,
                          .itemsTop = kTop - 1,
                          .itemsBottom = kTop + kRows * kRowHeight,
                          .flingMessage = DRAWMSG_CHUANSHAOMOVE,
                          .beforePress = UpdateButtons,
                          .left = 358};

void Fling(WindowRecord&, int direction, int speed) {
  constexpr int kFastest = 45;
  Band().Fling(direction, std::min(speed, kFastest));
}

void AddCellButtons(WindowRecord& view) {
  for (int n = 0; n < kOnScreen * kRows; ++n) {
    // The cells run down the columns, as the songs do: cell 4 is at x 824 and y 336. The window's
    // top is taken off because a hotspot's y counts from there.
    const int x = kLeft + n / kRows * kPitch, y = kTop + n % kRows * kRowHeight - view.rcWindow.top;
    Hotspot& cell = view.Hotspots().emplace_front();
    cell.dwID = kFirstCellCommand + uint32_t(n);
    cell.rcHotspot = {x, y, x + kPitch, y + kRowHeight};
  }
}

void Destroy(WindowRecord& view) {
  // The draw thread stops before the slots, the songs and the background go, and the errands are
  // dropped while the view that they refer to still exists. The picks aren't touched.
  StopDrawThread();
  usersErrand.Drop();
  favouritesErrand.Drop();
  Band().End();
  CloseHeads();
  DropPictureSlot(kPicksSlot);
  RestoreBackground(&view);
  songs.reset();
  view.pHotspot.reset();
  ForgetPage(view);
}

}  // namespace

void ViewChuanShaoCreate(WindowRecord& view) {
  // The handlers are replaced as a whole, so Create has to be carried over and those not named
  // here become empty. The two helpers come after that, and Show is set last, so that the page's
  // own one stands.
  view.on = {.Create = view.on.Create,
             .Destroy = Destroy,
             .Initialize = Initialize,
             .Press = ClientViewPressShell,
             .HandleLBtnUp = RunCommand,
             .Draw = Draw,
             .Fling = Fling,
             .Counts = CountsAmong<0xffff0, kPageBack, kPageOn>};
  UseBandPen<kPen>(view.on);
  UseRowFrames<kList>(view.on);
  view.on.Show = Show;
  view.lPageSize = kRows;
  view.lCurData = 0;
  view.pNavigation = &gNavigationView;
  PageStack = {};
  SetKeyBoardShowType(KEYBOARD_NONE);
  LoadHotspots("ViewSong.hst", view, 0);
  AddCellButtons(view);
  AddPickButtons(view);
  // The strip must have its users before the heads are opened.
  FillStrip(view);
  OpenHeads();
  MakePictureSlot(kPicksSlot, kPicksPanel.w, kPicksPanel.h);
  KR3D_UpdateBGSurface();
  SaveBackground(&view);
  LaySeparators();
}

}  // namespace ktv
