// A user's own page: below the heads of the room's users a strip of six panels and the venue's posters.

#include <algorithm>
#include <utility>

#include "device/log.h"
#include "gfx3d/display.h"
#include "gfx3d/image.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/engine/engine.h"
#include "ktv/net/query.h"
#include "ktv/net/start_questions.h"
#include "ktv/queue/playlist.h"
#include "ktv/room/notices.h"
#include "ui/bars/labels.h"
#include "ui/home/first_page.h"
#include "ui/home/modules.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/strip_pen.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/medley/medley.h"
#include "ui/services/users/user_panels.h"
#include "ui/services/users/user_parts.h"
#include "ui/services/users/users.h"
#include "ui/songs/fly_to_list.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/songs/order_song.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/cover.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"
#include "widget/window_ids.h"

namespace ktv {

using namespace users;

namespace {

constexpr char kSource[] = "ui/user_page";
constexpr int kStripTop = 174, kPostersLeft = 2347, kPosterGap = 40, kEndOfPanels = 1008;
constexpr int kThumbSlot = 358, kTrackSlot = 359, kEdgeSlot = 155;
constexpr KRPoint kTrackPlace = {468, 557}, kEdgePlace = {532, 540};
constexpr int kBandTop = 94, kBandBottom = 460;  // in the page: what lies between them scrolls
constexpr int kTwoFingersHint = 2;
constexpr int32_t kShowWithNeighbours = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole);

// The posters' answer is read straight into records of this layout, so its fields must keep their
// order and size; the assertion below guards the size of 12 bytes.
struct [[gnu::packed]] UserBillRecord {
  int32_t section, module, picture;
};
static_assert(sizeof(UserBillRecord) == 12);

// One face of a record. A record with several faces stands here several times, each with its own
// slot and place, and a tap on any of them follows the same record.
struct Poster {
  UserBillRecord record;
  int slot, left, width, height;
};

// Outlives the page: it is set when the posters' answer is taken, and each opening builds posters
// from it.
std::vector<UserBillRecord> gpLoginUserPoster;
std::vector<Poster> posters;  // changes only while nothing moves
// What was last asked about the selected user. Its user may lag behind the selection; UserOfPage
// tells whether the two still agree.
LoginUserPageRecord page;
bool isCovered = false;  // by a page that was opened over this one
StripPen pen;
uint32_t pressed = 0;  // with kOnIcon when the pen is on that
// Opacity of the panels and posters, lowered for the frames drawn while the strip is dragged.
std::atomic<float> gfFade{1};

WindowRecord& View() { return gClientView[kUserInfoView]; }
SharedInt gnViewLoginUserMoveOffset{0}, gnViewLoginUserMaxOffser{0};  // the panels are scrolled by; at most
Strip TheStrip() { return {gnViewLoginUserMoveOffset, gnViewLoginUserMaxOffser}; }

// A command holds its group in the upper 16 bits, the row plus one in bits 4 to 15, and room for
// kOnIcon below.
uint32_t GroupOf(uint32_t command) { return command & 0xFFFF0000; }
// 0x0030 in the lower half gives row 2. A command without a row wraps round to a huge number,
// which the callers' tests against the list sizes reject.
size_t RowOf(uint32_t command) { return ((command & 0xFFF0) >> 4) - 1; }
bool Scrolls(const Hotspot& button) { return (button.dwID & 0xFF000000) == kUserInfoPage; }

const std::vector<CloudSongRecord>& SongsOf(uint32_t group) {
  return group == kPreferredRows ? page.preferred : page.wouldLike;
}

// ---- Posters and buttons

void DropPosters() {
  // The list is emptied before the slots are dropped, so it never names a slot that is gone. Slots
  // below kFirstPosterSlot were lent by the faces and are not this page's to drop.
  for (const Poster& poster : std::exchange(posters, {})) {
    if (poster.slot >= kFirstPosterSlot) DropPictureSlot(poster.slot);
  }
}

// At each opening: the first page and the sections may have been built anew since.
void ViewLoginUserPosterImageUpdate() {
  DropPosters();
  int left = kPostersLeft, freeSlot = kFirstPosterSlot;
  for (const UserBillRecord& record : gpLoginUserPoster) {
    for (const PosterFace& face : FacesOfPoster(record.section, record.module, record.picture)) {
      // Faces that bring a picture need a slot of this page's own; when those run out they are
      // left out without a gap, while faces that already have a slot still find a place.
      if (face.picture && freeSlot > kLastPosterSlot) continue;
      const int slot = face.picture ? freeSlot++ : face.slot;
      if (face.picture && MakePictureSlot(slot, face.width, face.height))
        GFX3D_Image_Update(gh3DImage[slot], face.picture.get(), 0, 0, face.width, face.height);
      posters.push_back({record, slot, left, face.width, face.height});
      // A first poster 300 wide puts the next one at 2347 + 300 + 40 = 2687.
      left += face.width + kPosterGap;
    }
  }
  // The strip ends with the last poster's gap at the right edge of the screen; without posters it
  // ends at the last panel.
  gnViewLoginUserMaxOffser = posters.empty() ? kEndOfPanels : left - kPanelWidth;
}

void ViewLoginUserInfoHotSpotCreate(WindowRecord& view) {
  constexpr struct {
    uint32_t command;
    KRRect place;
  } kButtons[] = {{kLogOut, {40, 400, 140, 460}},         {kHide, {167, 400, 267, 460}},
                  {kOpenRanking, {40, 358, 268, 380}},    {kCheckOut, {589, 400, 689, 460}},
                  {kMorePreferred, {779, 400, 879, 460}}, {kMoreWouldLike, {1171, 400, 1271, 460}},
                  {kOrderFood, {1955, 400, 2055, 460}},   {kWhoFlashed, {387, 115, 667, 145}}};
  const struct {
    uint32_t group;
    int left, right;
    size_t rows;
  } kLists[] = {{kPreferredRows, 779, 1079, page.preferred.size()},
                {kWouldLikeRows, 1171, 1471, page.wouldLike.size()},
                {kOtherRows, 1563, 1838, page.others.size()}};
  auto add = [&](uint32_t command, const KRRect& place) {
    view.Hotspots().push_back({command, 0, 1, kLive | kStateFrame, kNormal, nullptr, place, {}});
  };
  // Run at each drawing, so the strip's buttons are removed before they are added again. Those
  // outside the strip stay, and ShowOnly picks which of them are live.
  view.Hotspots().remove_if(Scrolls);
  ShowOnly(view, {kBackCommand, kHomeCommand});
  for (const auto& [command, place] : kButtons) add(command, place);
  for (const auto& [group, left, right, rows] : kLists) {
    // A longer list gets no more buttons than the panel has rows.
    for (int row = 0; row < int(std::min<size_t>(rows, kPanelRows)); ++row)
      add(RowCommand(group, row), {left, 165 + kRowPitch * row, right, 191 + kRowPitch * row});
  }
  // The row in a poster's command is its index in posters, which RunRowCommand uses to find the
  // record again.
  for (int n = 0; const Poster& poster : posters)
    add(RowCommand(kPosters, n++),
        {poster.left, kBandTop, poster.left + poster.width, kBandTop + poster.height});
}

// ---- Drawing

int ViewLoginUserInfoInitialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  // Comes first: a glide still running would go on changing the offset that is set to 0 below.
  EndMotions();
  pressed = 0;  // what lies under the pen is another user's now
  gnViewLoginUserMoveOffset = 0;
  const std::optional<LoginUserNode> user = CurrentLoginUser();
  page = user ? AskAbout(*user) : LoginUserPageRecord();
  if (!user) KRDebugFunction(kSource, __LINE__, "gpCurUserLogin == NULL\n");
  return user.has_value();
}

int ViewLoginUserInfoDraw(WindowRecord& view, int) {
  gUserLoginNavigationView.Draw();
  // After Initialize, since the number of buttons depends on the rows in page and on the posters.
  ViewLoginUserInfoHotSpotCreate(view);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  DrawPageCounter(0, 0);
  UploadEdge();
  for (int panel = 0; panel < kPanels; ++panel) PaintPanel(panel, page);
  return page.user.has_value();
}

void ViewLoginUserInfoIdlePro(WindowRecord&, int repaint) {
  FrameLock frame;
  // At least 1, because the thumb's place is divided by it.
  const int offset = gnViewLoginUserMoveOffset, end = std::max<int>(gnViewLoginUserMaxOffser, 1);
  auto put = [&](int slot, int left, int width) {
    // Puts only what overlaps the screen: at offset 500 a poster from 400 to 490 is left out, one
    // from 400 to 510 is put at -100.
    if (left + width > offset && left - offset < kPanelWidth)
      PutObject(slot, float(left - offset), kStripTop, gfFade);
  };
  BeginListFrame();
  for (int panel = 0; panel < kPanels; ++panel)
    put(kFirstPanelSlot + panel, LeftOfPanel(panel), WidthOfPanel(panel));
  for (const Poster& poster : posters) put(poster.slot, poster.left, poster.width);
  const int way = WidthOf(WebPicture(kTrackPicture)) - WidthOf(WebPicture(kThumbPicture));
  PutObject(kTrackSlot, kTrackPlace.x, kTrackPlace.y);
  // The clamp keeps the thumb on its track while the strip is pulled beyond an end. With 200 of
  // way and an end of 1008, offset 504 puts it 100 along.
  PutObject(kThumbSlot, float(kTrackPlace.x + std::clamp(offset, 0, end) * way / end), kTrackPlace.y);
  PutObject(kEdgeSlot, kEdgePlace.x, kEdgePlace.y);
  PutObject(kHeadsBarSlot, kHeadsBarPlace.x, kHeadsBarPlace.y);
  if (repaint) GFX3D_GetDisplay();
}

void ViewLoginUserInfoDefaultShow() {
  FrameLock frame;
  ViewLoginUserInfoIdlePro(View(), 0);
  ShowListFrame();
}

// Leaves an existing selection alone; otherwise the first of the room's users is taken, if there
// is one.
void SelectSomebody() {
  const std::vector<LoginUserNode> all = LoginUsers();
  if (!CurrentLoginUser() && !all.empty()) SelectLoginUser(KeyOf(all.front().UserLogin));
}

void ComeBack(WindowRecord& view) {
  isCovered = false;
  LaySavedBackground();
  // If the selected user is still the one in page, its contents and the scroll offset are kept and
  // only drawn again. Otherwise everything is asked for anew.
  if (!UserOfPage()) {
    SelectSomebody();
    view.Initialize();
  }
  view.Draw();
}

// Shows one of three things: a button of the strip by repainting its panel, a button outside it by
// itself, or, without a button, the page coming back from under another. That return is not begun
// while the drawing lock is held. In each case the strip then springs to its end if the code asks
// for it, and the frame is shown.
void ViewLoginUserInfoShow(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button && Scrolls(*button)) {
    // Walks back from the last panel to the one in which the button begins; a poster ends at the
    // last panel. The loop has no other stop, so no button may begin left of the first panel.
    int panel = kPanels - 1;
    while (LeftOfPanel(panel) > button->rcHotspot.left) --panel;
    PaintPanel(panel, page, pressed);
  } else if (button) {
    DrawEdgeButton(view, *button, button->wState);
  } else if (!HoldsDrawingLock() && UserPageLiesBelow()) {
    ComeBack(view);
  }
  SpringToEnd(TheStrip(), code, ViewLoginUserInfoDefaultShow);
  ViewLoginUserInfoDefaultShow();
}

void ShowAnew(WindowRecord& view) {
  view.Initialize();
  view.Draw();
  view.Show();
}

// ---- Commands

// The page goes on with the user behind him, else with the one before.
void Leave(WindowRecord& view, bool (*leave)(const UserKey&), const char* done, const char* failed) {
  // Both are read before the user leaves, because afterwards the place in the list could not be
  // found.
  const std::optional<UserKey> user = UserOfPage();
  const std::vector<LoginUserNode> all = LoginUsers();
  if (!user || !leave(*user)) return KRMessageBox(failed, kFailure);
  // With users A, B, C, when B leaves C is selected. The last one has nobody behind him, so the
  // loop selects nothing then and the selection is whatever the leaving left.
  for (size_t n = 0; n + 1 < all.size(); ++n) {
    if (KeyOf(all[n].UserLogin) == user) SelectLoginUser(KeyOf(all[n + 1].UserLogin));
  }
  CurrentLoginUser() ? ShowAnew(view) : OpenPersonalSpace();
  // The other boxes are told only after a success, and after this page has moved on.
  STBSendInfo(kUsersChangedNotice, 0);
  KRMessageBox(done, kSuccess);
}

void OpenOver(int index, Opening how) {
  how.keepPage = true;
  // Counts as covered only if the new page really opened; Show, ReturnToUserPage and
  // ForgetUserPage rely on that.
  isCovered = SwitchView(index, how) != nullptr;
}

void OrderDrinks() {
  KRDebugFunction(kSource, __LINE__, "MAINPAGE_DRINK");
  if (!isSurportDrink()) return KRMessageBox("不支持酒水!", kFailure);
  gnBGIndex = int(gpViewNewDrinkBgIndex);
  ForgetDrinksVisit();
  // gnDrinkUiType is asked first, so gnVerIsTamsel matters only when that is 0.
  OpenOver(gnDrinkUiType   ? CLIENTVIEW_DRINKTYPENEW
           : gnVerIsTamsel ? CLIENTVIEW_NEWDRINKCHANNEL
                           : kDrinkMainView,
           {.caption = "酒水"});
}

void PaintSongs() {  // a song may stand in both
  PaintPanel(kPreferredPanel, page);
  PaintPanel(kWouldLikePanel, page);
}

void FollowSongs(WindowRecord& view, uint32_t changes) {
  if (!(changes & (kQueueChanged | kSongChanged))) return;
  // The panels are repainted even under another page, so they are right when it closes; only the
  // showing waits.
  PaintSongs();
  if (!PageIsCovered()) view.Show();
}

void QueueSong(WindowRecord& view, uint32_t command) {
  const size_t row = RowOf(command);
  const auto& songs = SongsOf(GroupOf(command));
  if (row >= songs.size()) return;
  const int panel = GroupOf(command) == kPreferredRows ? kPreferredPanel : kWouldLikePanel;
  SongEntry song = EntryOf(songs[row]);
  // The flight starts at the row within the panel's picture: the first row's button begins at 165
  // in the page, less kBandTop that is 71; 300 and 26 are the button's width and height.
  PaoWuYunDong3DAppendSong(kFirstPanelSlot + panel, 0, 71 + kRowPitch * int(row), 300, 26);
  // The icon at the row's end inserts the song; the rest of the row appends it under the current
  // user's name.
  if (command & kOnIcon) {
    InsertSendSong(std::move(song));
  } else {
    ChosenByCurrentUser(song);
    AppendMedia(-1, std::move(song));
  }
  PaintSongs();
  if (!gpCurTopMenu) ShowQueueChanged(view);  // else a box tells why not
}

void RunRowCommand(WindowRecord& view, uint32_t command) {
  const uint32_t group = GroupOf(command);
  const size_t row = RowOf(command);
  if (group == kPreferredRows || group == kWouldLikeRows) return QueueSong(view, command);
  // The icon flashes the other user at once, the rest of the row opens the pop-up for it.
  if (group == kOtherRows && row < page.others.size())
    return command & kOnIcon ? Flash(page.others[row]) : OpenFlashPopUp(page.others[row]);
  if (group != kPosters || row >= posters.size()) return;
  // A copy, since the list is emptied when the page is closed, which following a poster may bring
  // about.
  const UserBillRecord poster = posters[row].record;
  FollowPoster(poster.section, poster.module, poster.picture);
}

void OpenMoreSongs(uint32_t list) {
  OpenTopMenu(kGuessYouLikeMenu, {.top = list, .show = kShowWithNeighbours});
}

// Fixed buttons are matched as whole commands. Whatever carries a row or kOnIcon falls through to
// RunRowCommand, which ignores groups it does not know.
int ViewLoginUserInfoHandleLBtnUp(WindowRecord& view, uint32_t command) {
  DebugLog(kSource, __LINE__, "dwID ========== 0x%x\n", command);
  switch (command) {
    case kBackCommand:
      OpenPersonalSpace();
      break;
    case kHomeCommand:
      LeaveForFirstPage();
      break;
    case kLogOut:
      Leave(view, KRUnloginUser, "注销成功", "注销失败");
      break;
    case kHide:
      Leave(view, MakeUserInvisible, "隐身成功", "隐身失败");
      break;
    case kOpenRanking:
      OpenOver(kUserRankingView, {.show = kShowWithNeighbours});
      break;
    case kCheckOut:
    case kOrderFood:
      OrderDrinks();
      break;
    case kMorePreferred:
    case kMoreWouldLike:
      OpenMoreSongs(command == kMorePreferred ? kFavouritesPopUp : kGuessYouLikePopUp);
      break;
    case kWhoFlashed:
      OpenTopMenu(kFlashedYouMenu);
      break;
    default:
      RunRowCommand(view, command);
  }
  return 1;
}

// ---- The pen

bool InBand(const WindowRecord& view, int y) {
  const int down = y - view.rcWindow.top;
  return down > kBandTop && down < kBandBottom;
}

// 0: there is nothing.
uint32_t CommandAt(WindowRecord& view, int x, int y) {
  // Only what lies in the band scrolls; the buttons above and below it are found at the touch
  // itself.
  if (InBand(view, y)) x += gnViewLoginUserMoveOffset;
  const Hotspot* button = ButtonAt(view, x, y);
  if (!button) return 0;
  const uint32_t group = GroupOf(button->dwID);
  const int icon = group == kOtherRows ? 61 : group == kPreferredRows || group == kWouldLikeRows ? 31 : -1;
  // The icon is the last 31 or 61 pixels of a row. In a preferred row ending at 1079, x = 1050 is
  // 29 from the edge and counts as the icon, x = 1040 does not. With -1 a button has no icon part.
  return button->dwID + (button->rcHotspot.right - x <= icon ? uint32_t(kOnIcon) : 0);
}

Hotspot* ButtonOf(WindowRecord& view, uint32_t command) {
  Hotspot* button = view.Find(command);
  // Buttons are stored without kOnIcon, so a command that carries it is looked up again with it
  // taken off.
  return button || !command ? button : view.Find(command - kOnIcon);
}

// Gives the button that was pressed before.
const Hotspot* SetPressed(WindowRecord& view, uint32_t command) {
  Hotspot* before = ButtonOf(view, std::exchange(pressed, command));
  // A command of 0 releases the old button. Any other command presses the new one without
  // resetting the old, so callers must pass 0 first, as LBtnDown does.
  if (Hotspot* button = command ? ButtonOf(view, command) : before) {
    button->wState = command ? kPressed : kNormal;
    view.Show(button, command ? kShowPressed : kShowReleased);
  }
  return before;
}

void ViewLoginUserInfoLBtnDown(WindowRecord& view, uint32_t tick, int x, int y) {
  pen.Down(view, tick, x, y);
  SetPressed(view, 0);  // a message box may have taken the last release
  gUserLoginNavigationView.LBtnDown(tick, x, y);
  // Looked up after the bar of heads has had the touch, so it fits the page as it is by then.
  SetPressed(view, CommandAt(view, x, y));
}

void ViewLoginUserInfoMouseMove(WindowRecord& view, uint32_t tick, int x, int y) {
  if (!pen.Move(view, gnViewLoginUserMoveOffset, -kOverscroll, gnViewLoginUserMaxOffser + kOverscroll, tick,
                x, y))
    return;
  // The fade holds just for the frame shown by the next line and is then taken back.
  gfFade = 0.7f;
  // A drag gives up the pressed button, so its release is no tap. SetPressed shows the page itself
  // while doing so.
  pressed ? void(SetPressed(view, 0)) : view.Show();
  gfFade = 1;
}

void ViewLoginUserInfoLBtnUp(WindowRecord& view, uint32_t tick, int x, int y) {
  const StripPen ended = pen.Lift({x, y});
  const Hotspot* button = SetPressed(view, 0);
  // Found before the heads' bar gets the release, since that may change the page or its offset.
  const uint32_t command = CommandAt(view, x, y);
  // Pressing and releasing must meet the same button. The row and its icon are one button, so
  // where the pen is lifted decides which of the two is run.
  const bool isTap = !ended.Drags() && button && button == ButtonOf(view, command);
  gUserLoginNavigationView.LBtnUp(tick, x, y);
  // A tap on a head may have led away from this page.
  if (gpCurClientView != &view) return;
  if (isTap)
    view.HandleLBtnUp(command);
  else if (ended.Drags() || gnViewLoginUserMoveOffset < 0 ||
           gnViewLoginUserMoveOffset > gnViewLoginUserMaxOffser)
    ended.LetGo(view, TheStrip());
}

// ---- Its life

void ViewLoginUserInfoDestroy(WindowRecord& view) {
  // Nothing may be drawing when the slots are dropped.
  StopDrawThread();
  for (int panel = 0; panel < kPanels; ++panel) DropPictureSlot(kFirstPanelSlot + panel);
  DropPosters();
  DropSavedBackground(&view);
  // Without a user in page, UserOfPage gives nothing, so a later opening cannot mistake old
  // contents for current ones.
  page = {};
  pen = {};
  isCovered = false;
  ForgetPage(view);
}

}  // namespace

void ViewLoginUserInfoCreate(WindowRecord& view) {
  view.on = {.Create = ViewLoginUserInfoCreate,
             .Destroy = ViewLoginUserInfoDestroy,
             .Initialize = ViewLoginUserInfoInitialize,
             .Press = ClientViewPressShell,
             .LBtnUp = ViewLoginUserInfoLBtnUp,
             .LBtnDown = ViewLoginUserInfoLBtnDown,
             .MouseMove = ViewLoginUserInfoMouseMove,
             .HandleLBtnUp = ViewLoginUserInfoHandleLBtnUp,
             .Draw = ViewLoginUserInfoDraw,
             .Show = ViewLoginUserInfoShow,
             .IdlePro = ViewLoginUserInfoIdlePro,
             .Fling = [](WindowRecord&, int direction,
                         int speed) { FlingAndSpringBack(TheStrip(), direction, speed); },
             .Follow = FollowSongs,
             .CountsAt = [](WindowRecord&, int x, int y) { return HitsArrowOfHeads(x, y); }};
  isCovered = false;
  // Slots are made at each opening because Destroy drops them; Draw paints into them afterwards.
  for (int panel = 0; panel < kPanels; ++panel)
    MakePictureSlot(kFirstPanelSlot + panel, WidthOfPanel(panel), kPanelsHeight);
  ViewLoginUserPosterImageUpdate();
  // Kept for ComeBack, which lays it again when a page opened over this one has closed.
  SaveBackground(&view);
}

std::optional<UserKey> users::UserOfPage() {
  const std::optional<LoginUserNode> selected = CurrentLoginUser();
  // Gives the user only if the selection and the loaded page agree, so that leaving acts on the
  // person whose panels are on show.
  if (!selected || !page.user || KeyOf(selected->UserLogin) != KeyOf(page.user->UserLogin)) return {};
  return KeyOf(selected->UserLogin);
}

bool UserPageLiesBelow() { return isCovered; }

void ForgetUserPage() {
  // A page that is itself on show is closed by the usual way and is left alone here.
  if (isCovered) View().Destroy();
}

void ReturnToUserPage() {
  EndMotions();
  // The covering page is closed first, then this one becomes current before it appears. It is not
  // created again, so panels and posters are still there; isCovered stays set until Show calls
  // ComeBack.
  gpCurClientView->Destroy();
  gpCurClientView = &View();
  PublishOpenWindows();
  UpdateLeftTopSurface(kCaption);
  View().Appear();
}

void OpenUserPage(const UserKey& user) {
  const bool isOpen = gpCurClientView == &View();
  // Choosing the user already shown changes nothing, not even the scroll offset.
  if (isOpen && UserOfPage() == user) return;
  SelectLoginUser(user);
  if (isOpen) return ShowAnew(View());
  const bool fromSection = gnCurLable.exchange(0) != 0;  // whose background is blurred already
  SwitchView(kUserInfoView, {.show = kShowAgain, .caption = kCaption, .blur = !fromSection});
  MultiPointPicShow(kTwoFingersHint);
}

bool TurnToNextUser() {
  const std::vector<LoginUserNode> all = LoginUsers();
  if (all.empty()) return false;
  // True although nothing turns: there are users, but an open payment must not be disturbed.
  if (PaymentIsOpen()) return true;
  CloseTopMenu();
  const std::optional<UserKey> shown = gpCurClientView == &View() ? UserOfPage() : std::nullopt;
  // With A, B, C, B leads to C. C is the last and leads back to A, as does any page that shows no
  // user.
  size_t next = 0;
  for (size_t n = 0; n + 1 < all.size(); ++n) {
    if (KeyOf(all[n].UserLogin) == shown) next = n + 1;
  }
  OpenUserPage(KeyOf(all[next].UserLogin));
  return true;
}

void FollowLoginUsers() {
  WindowRecord* view = gpCurClientView;
  const uint32_t id = ModuleOf(view);
  if (id != kMainPage && id != kCommunityHomePage && id != kUserInfoPage) return;
  // Stands for an open payment and hides the variable of the same name that tells of a covered
  // page.
  const bool isCovered = StaysOpen(gpCurTopMenu, kMessage);  // by a payment, which goes on
  if (!isCovered) CloseTopMenu();
  EndMotions();
  if (id == kUserInfoPage) SelectSomebody();
  // With nobody left the page is closed, but not under a payment.
  if (id == kUserInfoPage && !CurrentLoginUser() && !isCovered) return LeavePage();
  // At a client box nobody has logged in: whoever looks at his own page goes on there.
  if (id == kUserInfoPage && gBoxType == kClientBox && UserOfPage())
    gnViewLoginUserMoveOffset = std::clamp<int>(gnViewLoginUserMoveOffset, 0, gnViewLoginUserMaxOffser);
  else
    view->Initialize();
  // Drawn under a payment as well, so the page is up to date when that closes; it is just not
  // shown yet.
  view->Draw();
  if (!isCovered && !PageIsHidden()) view->Show();
}

// They are the same for everybody.
static StartQuestion::Take AskPosters() {
  const auto posters =
      Query<UserBillRecord>(Ask::kCloudSongs, "GetUserBillList Appid:(null) UserID:(null) Type:1");
  // No answer gives no function to run, so the posters known so far stay; an empty answer does
  // replace them.
  if (!posters.answered) return nullptr;
  return [list = std::vector(posters.begin(), posters.end())] { gpLoginUserPoster = list; };
}

static void PutInLateUsers() {
  GetUserAndPutIn();
  // Pages are refreshed only at a box without a screen and with no menu open, since
  // FollowLoginUsers may close that menu.
  if (!DeviceHasScreen() && !gpCurTopMenu) FollowLoginUsers();
}

void UserNavigationViewCreate() {
  CreateHeadsBar();
  // Takes the users known at once; PutInLateUsers does it again once the posters' question is
  // through.
  GetUserAndPutIn();
  InitChuanShaoUserList();
  // The cloud that tells them late knows the room's users, too.
  AskNow({"users' posters", AskPosters, PutInLateUsers});
}

void ConnectUsers() {
  gKUserHomeView.dwModuleID = kCommunityHomePage;
  gKUserHomeView.on.Create = KUserHomeViewCreate;
  // The span looks straight into page, so it holds only until the next user is loaded or the page
  // is closed.
  gServiceSlots.songsOfUser = [](int list) {
    return std::span(SongsOf(uint32_t(list) == kFavouritesPopUp ? kPreferredRows : kWouldLikeRows));
  };
  gServiceSlots.showSongsOfUser = [](int) {
    if (gpCurClientView == &View()) View().Draw();
  };
}

}  // namespace ktv
