// The works page: what one member of the community has sung. A tap plays a work over the room's speakers.

#include <string>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/queue/playlist.h"
#include "ktv/users.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/room_recordings.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/navigation_bar.h"
#include "ui/lists/row_page.h"
#include "ui/services/recordings/community_tabs.h"
#include "ui/services/recordings/growing_list.h"
#include "ui/services/recordings/pages.h"
#include "ui/services/recordings/photo_album.h"
#include "ui/services/recordings/playing.h"
#include "ui/services/recordings/records.h"
#include "ui/services/recordings/row_commands.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

constexpr char kSource[] = "test/ViewMyKWork";
// A column is 4 * 91 = 364 high, the height given to the band, and kPiece is the 4 rows of two
// columns. A change to the rows touches them together.
constexpr int kRowHeight = 91, kPiece = 8, kTop = 164, kTextX = 20,
              kTextY = 13;  // in a column: rows and their texts

// The values already stand in the bits that KindOf keeps: 0x6600a003 gives 0x0a000, which is
// kPlay, and its low four bits give place 3.
enum Kind : uint32_t {
  kPageBack = 0x01000,
  kPageForward = 0x02000,
  kBack = 0x03000,
  kHome = 0x09000,
  kPlay = 0x0a000,
  kStop = 0x0b000,
};

SharedInt busy{0};
using Works = GrowingList<KWorkRecord>;
// Set by Initialize and emptied by Destroy, while painting and loading read it. Readers take their
// own shared_ptr and test it for null, so a list that is replaced meanwhile lives until they are
// done with it.
SharedList<Works> shown;

ColumnBand& Columns() {
  static ColumnBand band(
      "works", RowColumns({.rows = 4, .left = 20, .top = kTop, .width = 600, .height = 364, .pitch = 640}));
  return band;
}

// ---- Data

Answer<KWorkRecord> AskFor(int user, int start, int count, bool backwards, int most = 0) {
  // Records are numbered from 1 here but from 0 in the list: Initialize asks for start 1 and puts
  // the answer at 0. Direction travels as RecordType, 1 forwards and -1 backwards.
  return Query<KWorkRecord>(Ask::kInternet,
                            CommandText("SearchUserSongs UserID:%d IsCurUser:%d RecordStart:%d "
                                        "RecordCount:%d RecordType:%d LastID:%d\r\n\r\n",
                                        user, CurrentKUser().id == user, start, count, backwards ? -1 : 1, 0),
                            most);
}

// The first two columns are there when the page opens, the others come while the guest reads.
PageLoader& Librarian() {
  static PageLoader loader("works", busy, [] {
    // Held for the whole run. The loop compares it with what is shown now before each piece, so
    // loading ends once the page has closed or has opened another member's list.
    auto works = shown.Get();
    if (works) works->TryAgain();
    // Only what has come is painted: a row that is painted empty asks for itself again.
    while (works && works == shown.Get() && works->LoadNext(kPiece, [] { ShowLatecomers(Columns()); })) {
    }
  });
  return loader;
}

// Without a list nothing counts as playing, which covers calls that come after Destroy has emptied
// it.
bool IsPlaying(int record) {
  const auto works = shown.Get();
  return works && IsPlayingIn(*works, record);
}

// ---- Drawing

ButtonLook LookOf(uint32_t command, int record, int records) {
  // Has to precede the switch, which sees only the kind: 0x6600a003 would pass there for the play
  // button of a work.
  if (KindOf(command) == kPlay && IsOfContest(command)) return kHidden;
  switch (KindOf(command)) {
    case kPageBack:
    case kPageForward:
      return ShownIf(records > 0);
    case kBack:
    case kHome:
      return kShown;
    // Play and stop exclude each other: for a given record one is live exactly when the other is
    // hidden.
    case kPlay:
      return ShownIf(!IsPlaying(record));
    case kStop:
      return ShownIf(IsPlaying(record));
    case kTabKind:
      return {true, IsChosenTab(command) ? kHeld : kNormal};
  }
  // Kinds that this page does not use are hidden, since the skin is shared with other pages.
  return kHidden;
}

// Returns the icon's width so that the caller can place the next count after it. An icon 20 wide
// at x 20 has its number at 45, and PaintWork puts the second icon at 20 + 78 + 20 = 118.
int PutCount(HDC to, int x, int bottom, const PicDcInfo& icon, int count) {
  LayAt(to, x, bottom - icon.nHeight, icon.hDC);
  const int left = x + icon.nWidth + 5;
  Canvas(to).Write(left, bottom - 13, std::to_string(count), {1, 16, 0xff787878}, left + 66);
  return icon.nWidth;
}

void PaintWork(const Works& works, int record, HDC to, int row) {
  // Painting does not wait for a missing record: it asks the loader and goes on, and the row is
  // painted again when its piece arrives.
  if (works.Lacks(record)) Librarian().Request();
  const KWorkRecord work = works.At(record);
  // Row 2 has its text at 2 * 91 + 13 = 195. Languages beyond 2 are drawn as 2, so the second
  // number of the style is 20, 23 or 26.
  const int y = row * kRowHeight + kTextY, language = std::clamp(work.nLanguageID, 0, 2);
  const TextStyle style = {FontOfLanguage(language, 2), language * 3 + 20, 0xffd2d2d2};
  Canvas canvas(to);
  canvas.Write(kTextX, y, canvas.Limited(TitleOfWork(gbk::Field(work.szSongFileName)), style, 44), style,
               350);
  const int icon = PutCount(to, kTextX, y + 50, gActivityInfoPic_st[1], work.nListenNum);
  PutCount(to, kTextX + 78 + icon, y + 50, gActivityInfoPic_st[0], work.nFlowerNum);
  if (IsPlaying(record)) PutPlayingMark(to, 505, y + 7);
}

void PutAround(float shift, float opacity, float depth) {
  constexpr int kNameSlot = 153;
  PutTabs(shift, opacity, depth);
  PutObject(kNameSlot, 40, 129);
  PutEdge(shift, opacity, depth);
}

void PutLight(KRPoint at) {
  constexpr int kLightSlot = 345;
  PutStretched(kLightSlot, {at.x, at.y, 640, 85});
}

// Only kPlay and kStop carry a row: 0x0b002 gives place 2. The tab buttons use the same low bits
// for the number of the tab, so their kind must stay out of placeOf, or a tab would be taken for a
// row.
constexpr RowPage kPage = {.band = Columns,
                           .placeOf = PlaceAmongKinds<kPlay, kStop>,
                           .rowHeight = kRowHeight,
                           .lightAt = {0, 161},
                           .putLight = PutLight,
                           .put = PutAround,
                           .drawButton = DrawCommunityButton,
                           .look = LookOf,
                           .draw = DrawAroundCommunity,
                           .flingMessage = DRAWMSG_MyKSongMOVE};

// ---- Commands

// A closed room asks whether it has been opened meanwhile.
bool RoomMayListen() {
  if (!RoomStaysClosed()) return true;
  // Tells the guest that the room is not open yet and to ask a waiter to open it.
  KRMessageBox("未开台，请联系服务生开台!!", kFailure);
  return false;
}

void Play(WindowRecord& view, int record) {
  const auto works = shown.Get();
  // The list may be gone, and a button may stand for no record, so both are checked before the
  // list is read.
  if (!works || record < 0 || record >= works->Size()) return;
  // A tap on a row still missing only fetches it; the guest taps again to hear it.
  if (works->Lacks(record)) return Librarian().Request();
  // The user number is tested first, so a record without one does not bring up the message about a
  // closed room.
  if (works->At(record).nUserID && RoomMayListen()) PlayFrom(view, *works, record);
}

int HandleLBtnUp(WindowRecord& view, uint32_t command) {
  DebugLog(kSource, __LINE__, "MyKWorkViewHandleLBtnUp dwID = 0x%x\n", command);
  switch (KindOf(command)) {
    case kPlay:
      Play(view, RecordOf(kPage, command));
      break;
    case kStop:
      StopWork(view);
      break;
    case kPageBack:
      TurnRowPages(kPage, view, -1);
      break;
    case kPageForward:
      TurnRowPages(kPage, view, 1);
      break;
    case kBack:
      ReturnToMasters();
      break;
    case kHome:
      gLeftTopPanel.HandleLBtnUp(kBackButton);
      break;
    case kTabKind:
      OpenTab(int(command & 15));
      break;
  }
  return 1;
}

// ---- The page's life

int Initialize(WindowRecord& view, intptr_t user, intptr_t text, intptr_t) {
  gCurOperateKMasterID = int(user);
  // Fetched before the page is set up, because the answer's total sizes the list. Later pieces
  // come through the function handed to Works, which keeps the user's number by value.
  const auto first = AskFor(int(user), 1, kPiece, false, kPiece);
  auto works = std::make_shared<Works>(first.total, [user](int start, int count, bool backwards) {
    return AskFor(int(user), start, count, backwards);
  });
  works->Put(0, first.records());
  view.lDBTotal = works->Size();
  // Has to precede StartRows: painting a row asks IsPlaying and may wake the loader, and both look
  // for the list in shown.
  shown.Set(works);
  // The painter holds the list itself, so rows can still be painted from it after shown has been
  // emptied.
  StartRows<kPage>(view, [works](HDC to, int row, int record) { PaintWork(*works, record, to, row); });
  view.SetText(text ? reinterpret_cast<const char*>(text) : "");
  gNavigationView.Initialize(intptr_t(view.czNavigation), 1);
  // Up to 8 works have come whole with the first answer; from the ninth on the loader is needed.
  if (works->Size() > kPiece) Librarian().Request();
  return 1;
}

void Destroy(WindowRecord& view) {
  // Emptied before the band ends, so that the loader finds another list than its own and stops
  // asking for pieces.
  shown.Set(nullptr);
  EndRows<kPage>(view);
  gCurOperateKMasterID = 0;
  LeaveCommunity();
}

}  // namespace

void MyKWorkViewCreate(WindowRecord& view) {
  InstallRowPage<kPage>(view, {.Destroy = Destroy,
                               .Initialize = Initialize,
                               .HandleLBtnUp = HandleLBtnUp,
                               .Follow = FollowPlayback,
                               .Counts = CountsAmong<0xff000, kPageBack, kPageForward>});
  KR3D_UpdateBGSurface();
}

}  // namespace ktv
