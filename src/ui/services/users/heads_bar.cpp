// The round heads of the room's users above the user page: a tap shows that user.

#include <algorithm>

#include "device/log.h"
#include "gfx3d/image.h"
#include "ui/home/first_page.h"
#include "ui/services/users/user_parts.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/window_ids.h"

namespace ktv::users {

namespace {

constexpr int kCells = 24, kPitch = 49, kWidth = 1216, kHeight = 80;
constexpr int kRoomOnUserPage = 23, kRoomOnFirstPage = 8;  // in cells
constexpr int kButtonsTop = 16;

// The order matters. The 24 cells take 0xff000001 to 0xff000018, right below kLogIn. Show takes
// every id from kRightArrow up as an arrow, and HandleLBtnUp takes whatever is left from
// kFirstCell up as a head.
enum Command : uint32_t { kFirstCell = 0xff000001, kLogIn = 0xff000019, kAddUser, kRightArrow, kLeftArrow };

// Places in gPersonalSpacePicDcInfo_st. Rings are there for yellow, green and blue.
enum Piece : int {
  kLogInPiece = 0,
  kAddPiece = 1,
  kRings = 2,
  kLeftPiece = 5,
  kRightPiece = 6,
  kOuterRings = 7,
  kSmallMask = 10,
  kLargeMask = 11,
  kInnerRings = 12
};
HDC PieceOf(int piece) { return gPersonalSpacePicDcInfo_st[piece].hDC; }

// As it was drawn last: a tap means the user whom the guest sees.
struct Layout {
  std::vector<LoginUserNode> heads;
  int firstCell = 0;  // from 0
  int filled = 0;     // cells up to the right edge, behind the button that adds a user
  bool hasLeft = false, hasRight = false;
} shown;

bool IsOnFirstPage() { return ModuleOf(gpCurClientView) == kMainPage; }
int CellLeft(int cell) { return kHeadsBarPlace.x + kPitch * cell; }
// Moves left by a cell for each one filled: three users put it at 1198 - 147 = 1051.
int AddButtonLeft() { return 1198 - kPitch * shown.filled; }
int LeftArrowLeft() { return 1255 - kPitch * shown.filled; }

// lCurData: how many users have gone out to the left.
Layout Arrange(WindowRecord& bar) {
  const std::vector<LoginUserNode> all = LoginUsers();
  const int count = int(all.size()), room = IsOnFirstPage() ? kRoomOnFirstPage : kRoomOnUserPage;
  if (count <= room || IsOnFirstPage()) bar.lCurData = 0;
  if (count <= room) return {all, kCells - count, count};
  // The clamped value is written back, so TurnBar may step past either end, and users who have
  // left cannot leave the bar scrolled too far.
  const int last = count - (room - 1), skipped = bar.lCurData = std::clamp(bar.lCurData, 0, last);
  const bool hasLeft = skipped > 0, hasRight = skipped < last;
  const auto first = all.begin() + skipped;
  return {{first, first + room - hasLeft - hasRight}, kCells - room + hasLeft, room, hasLeft, hasRight};
}

void UserNavigationSetHot(WindowRecord& bar) {
  // Builds the buttons anew from `shown`, all in their normal state, so a press under way is
  // forgotten.
  bar.pHotspot.reset();
  auto add = [&](uint32_t command, const KRRect& place) {
    bar.Hotspots().push_back({command, 0, 1, kLive | kStateFrame, kNormal, nullptr, place, {}});
  };
  if (shown.heads.empty()) return add(kLogIn, {1119, 17, 1241, 51});
  // The fixed place fits a room of 23, where LeftArrowLeft gives 1255 - 1127 = 128. The first
  // page, with its smaller room, has no left arrow, as lCurData is 0 there.
  if (shown.hasLeft) add(kLeftArrow, {128, 16, 161, 84});
  if (shown.hasRight) add(kRightArrow, {1206, 16, 1239, 84});
  const int addLeft = AddButtonLeft() + (shown.hasLeft || shown.hasRight ? 8 : 0);
  add(kAddUser, {addLeft, 16, addLeft + 34, 50});
  // The id holds the cell and not the user: with firstCell 19 the first head is kFirstCell + 19,
  // and HandleLBtnUp takes the 19 off again.
  for (int n = 0, cell = shown.firstCell; n < int(shown.heads.size()); ++n, ++cell)
    add(kFirstCell + uint32_t(cell), {CellLeft(cell), 0, CellLeft(cell + 1), 50});
}

void UserNavigationHeadDraw(HDC to, int left, const LoginUserNode& user, bool isSelected) {
  const std::optional<int> group = LevelGroup(user.UserLogin.UserLv);
  auto ring = [&](int rings, int x, int y) {
    // The groups are one place off the order of the pieces: group 0 takes the second ring, 1 the
    // third and 2 the first. Without a group the head has no ring.
    if (group) LayAt(to, left + x, y, PieceOf(rings + (*group + 1) % 3));
  };
  if (isSelected) {
    ring(kOuterRings, -3, 6);
    ring(kInnerRings, 1, 10);
    // The head is 8 smaller than the ring and starts 4 further in, which centres it; the small one
    // does the same with 4 and 2.
    const int side = WidthOf(PieceOf(kInnerRings)) - 8;
    DrawHead(to, {left + 5, 14, side, side}, user, PieceOf(kLargeMask));
  } else {
    ring(kRings, 7, 16);
    const int side = WidthOf(PieceOf(kRings)) - 4;
    DrawHead(to, {left + 9, 18, side, side}, user, PieceOf(kSmallMask));
  }
}

void Paint(WindowRecord& bar) {
  const MemoryDC sheet(CreateCompatibleDCEx(nullptr, kPanelWidth, kHeight));
  const HDC to = sheet.get();
  if (!to) return;
  auto arrow = [&](uint32_t command, int x, int piece) {
    // An arrow is drawn only if it has a button, so UserNavigationSetHot must have run for this
    // layout.
    if (const Hotspot* button = bar.Find(command))
      LayHalf(to, x, kButtonsTop, PieceOf(piece), button->wState == kPressed);
  };
  // An empty key equals no user's key, so no head stands out on the first page.
  const std::optional<UserKey> selected = IsOnFirstPage() ? std::nullopt : UserOfPage();
  for (int cell = shown.firstCell; const LoginUserNode& user : shown.heads)
    UserNavigationHeadDraw(to, CellLeft(cell++), user, KeyOf(user.UserLogin) == selected);
  if (shown.heads.empty())
    LayAt(to, 1119, 17, PieceOf(kLogInPiece));
  else
    LayAt(to, AddButtonLeft(), kButtonsTop, PieceOf(kAddPiece));
  arrow(kRightArrow, 1240 - WidthOf(PieceOf(kRightPiece)), kRightPiece);
  arrow(kLeftArrow, LeftArrowLeft(), kLeftPiece);
  GFX3D_Image_Update(gh3DImage[kHeadsBarSlot], to, kHeadsBarPlace.x, 0, kWidth, kHeight);
}

int UserNavigationViewDraw(WindowRecord& bar, int) {
  // Buttons and picture are both made from `shown`, which therefore has to be renewed first.
  shown = Arrange(bar);
  UserNavigationSetHot(bar);
  Paint(bar);
  return 1;
}

void Show(WindowRecord& bar, Hotspot* button, int32_t) {
  if (!button || button->dwID < kRightArrow) return;
  // Only painted, not drawn through UserNavigationViewDraw, which would make new buttons and lose
  // the pressed state that is to be shown. Heads and the other buttons have no pressed look.
  Paint(bar);
  gpCurClientView->Show();
}

void ChooseHead(size_t n) {
  const bool isThere = n < shown.heads.size();
  DebugLog("ui/heads_bar", __LINE__, "%s DATANUM:%zu", isThere ? "SUCCEED" : "FAILE", n + 1);
  if (isThere) OpenUserPage(KeyOf(shown.heads[n].UserLogin));
}

void TurnBar(WindowRecord& bar, int by) {
  if (IsOnFirstPage()) {
    const std::vector<LoginUserNode> all = LoginUsers();
    // The first page has room for 7 heads and the right arrow, which leads to the eighth user, the
    // first one hidden. The users are fetched anew and may have become fewer, hence the test.
    if (all.size() >= kRoomOnFirstPage) OpenUserPage(KeyOf(all[kRoomOnFirstPage - 1].UserLogin));
    return;
  }
  bar.lCurData += by;
  // Arrange brings lCurData back into range here.
  bar.Draw();
  gpCurClientView->Show();
}

int HandleLBtnUp(WindowRecord& bar, uint32_t command) {
  // The named buttons must be tested first, as their ids are above kFirstCell too.
  if (command == kLogIn || command == kAddUser)
    OpenPersonalSpace();
  else if (command == kRightArrow || command == kLeftArrow)
    TurnBar(bar, command == kRightArrow ? 1 : -1);
  else if (command >= kFirstCell)
    ChooseHead(command - kFirstCell - uint32_t(shown.firstCell));
  return 1;
}

}  // namespace

bool HitsArrowOfHeads(int x, int y) {
  const Hotspot* button = ButtonAt(gUserLoginNavigationView, x, y);
  return button && (button->dwID == kLeftArrow || button->dwID == kRightArrow);
}

void CreateHeadsBar() {
  WindowRecord& bar = gUserLoginNavigationView;
  bar.rcWindow = {0, kHeadsBarPlace.y, kPanelWidth, kHeadsBarPlace.y + kHeight};
  bar.on = {.LBtnUp = ViewLBtnUpNormal,
            .LBtnDown = ViewLBtnDownNormal,
            .HandleLBtnUp = HandleLBtnUp,
            .Draw = UserNavigationViewDraw,
            .Show = Show};
  // The same size as Paint hands over with each update.
  MakePictureSlot(kHeadsBarSlot, kWidth, kHeight);
}

}  // namespace ktv::users
