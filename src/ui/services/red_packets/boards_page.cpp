// The room's red-packet code at the left, two boards with their leaders in the middle, and at the right the
// room's users over an advertisement. A tap on one of them finds him on both boards.

#include <algorithm>
#include <array>
#include <cstdlib>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/advertisements.h"
#include "ktv/cloud/qr_codes.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/picture_store.h"
#include "ui/services/red_packets/board_list.h"
#include "ui/services/red_packets/looks.h"
#include "ui/services/red_packets/red_packets.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/errand.h"
#include "ui/window/finger.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/skin_files.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/red_packets";
constexpr int kFrameMs = 20;

// The member pointer picks the amount, so one drawing function serves both cards. The cards stand
// in the order of Boards::leaders, because Draw pairs them by index.
struct LeaderCard {
  const char *title, *label;
  int32_t RedPacketRank::*amount;
  uint32_t colour;
  int titleLeft, textLeft;
  KRPoint at;
  BoardPicture frame;
};
constexpr LeaderCard kCards[] = {{"花魁榜",
                                  "身价:",
                                  &RedPacketRank::input,
                                  kReceivedColour,
                                  430,
                                  440,
                                  {344, 152},
                                  BoardPicture::kReceivedLeaderFrame},
                                 {"富豪榜",
                                  "身家:",
                                  &RedPacketRank::output,
                                  kSentColour,
                                  730,
                                  736,
                                  {640, 156},
                                  BoardPicture::kSentLeaderFrame}};

// The lists live as long as the program, not the page; Destroy empties them so that the next
// opening starts without old rows.
BoardList roomList(BoardType::kRoom), receivedList(BoardType::kReceived), sentList(BoardType::kSent);
constexpr BoardList* kLists[] = {&roomList, &receivedList, &sentList};
std::array<RedPacketRank, 2> gRedPackFirstInfo;
const char* gFirstUsrNavigation = nullptr;  // null: the boards are on their way
std::string advertisement;                  // its address
Errand boardsErrand, advertisementErrand;

// The list stays null when the touch began on a button or outside the lists, and PenUp then leaves
// the touch to the ordinary handling.
struct {
  BoardList* list;  // that took it
  Finger finger;
} pen;

// ---- Data

void Fill(Boards boards) {
  roomList.Fill(std::move(boards.room));
  receivedList.Fill(std::move(boards.received));
  sentList.Fill(std::move(boards.sent));
  gRedPackFirstInfo = std::move(boards.leaders);
  // A finger may be down when new boards arrive. Its gesture is forgotten, since it was begun on
  // pages that have just been replaced.
  pen = {};
}

std::string AskAdvertisement() {
  constexpr int kOfBoards = 5;
  OnlineAdItem* first = nullptr;
  const int count = GetVgaInPageAdList(&first, kOfBoards);
  // Takes the block over before the count is checked, so it is freed on the early return too.
  const HeapBlock<OnlineAdItem> items(first);
  if (count < 1 || !first) return {};
  return CommandText("http://%s/gif/%s", gKtvsvrip.Get().c_str(),
                     std::string(gbk::Field(first->szAdUrl)).c_str());
}

// Starts two independent errands, so the page can appear before either answer and is refreshed as
// each comes in. Their callbacks hold a reference to the view, which is why Destroy has to drop
// both.
int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  boardsErrand.Start("red-packet boards", FetchBoards, [&view](Boards boards) {
    gFirstUsrNavigation = boards.leadersAreLastWeeks ? "上周榜主" : "当前榜主";
    Fill(std::move(boards));
    RefreshFlatPage(view);
  });
  advertisementErrand.Start("red-packet advertisement", AskAdvertisement, [&view](std::string address) {
    advertisement = std::move(address);
    RefreshFlatPage(view);
  });
  return 1;
}

void Destroy(WindowRecord&) {
  // The errands go first, as their callbacks write the very state that is cleared below.
  boardsErrand.Drop();
  advertisementErrand.Drop();
  Fill({});
  gFirstUsrNavigation = nullptr;
  advertisement.clear();
}

// ---- Drawing

TextStyle Style(int size, uint32_t colour = 0xffffffff) { return {LanguageFont(1), size, colour, true}; }

void LayGround() {
  constexpr char kFile[] = "Redpacket_Bg.png";
  const MemoryDC ground = FetchSkinPicture(kFile);
  if (!ground) return DebugLog(kSource, __LINE__, "ERROR: PngPicLoad \"%s\" Error.", kFile);
  LayBackground(ground.get());
  // The lists' shadows become part of the background. ShowSlide lays its rows over that
  // background, so the shadows stay still while the rows move.
  for (const BoardList* list : kLists) {
    const auto [left, top, right, bottom] = list->Place();
    LayScaled(ghScrMemBackgroundDC, {left, top, right - left, bottom - top},
              PictureOf(list == &roomList ? BoardPicture::kRoomShadow : BoardPicture::kBoardShadow));
  }
  BackgroundChanged();
}

void DrawAdvertisement(HDC to) {
  constexpr KRPoint kAt = {955, 440};
  const HDC frame = PictureOf(BoardPicture::kAdFrame);
  if (!frame) return;
  LayAt(to, kAt.x, kAt.y, frame);
  const int width = WidthOf(frame), height = HeightOf(frame);
  // With a pixel to spare, one that is too large shows itself.
  const Picture picture =
      PictureAt(advertisement, {width + 1, height + 1}, {kRedPacketPage}, {.fit = Fitting::kOwnSize}).picture;
  if (!picture) return;
  // A picture of exactly the frame's size leaves 0 to spare and is laid; a pixel more in either
  // direction makes a number negative and leaves the frame empty. What is left over is halved to
  // centre the picture.
  const int spareWidth = width - WidthOf(picture), spareHeight = height - HeightOf(picture);
  if (spareWidth < 0 || spareHeight < 0)
    return KRDebugFunction(kSource, __LINE__, "广告图片长度或宽度超出范围");
  LayAt(to, kAt.x + spareWidth / 2, kAt.y + spareHeight / 2, picture.get());
}

void DrawRedpacketFirstInfo(HDC to, const LeaderCard& card, const RedPacketRank& leader) {
  constexpr int kTextWidth = 165;
  if (leader.id.empty()) return;
  DrawHead(to, {card.at.x + 5, 177, 78, 78}, leader.head, BoardPicture::kLeaderMask);
  Canvas canvas(to);
  canvas.Write(card.textLeft, 204, FitName(canvas, leader.name, Style(20), kTextWidth), Style(20));
  // Write returns where the text ended, and the next piece starts from there, so a long amount
  // pushes the unit to the right.
  int x = canvas.Write(card.textLeft, 234, card.label, Style(16));
  x = canvas.Write(x + 12, 230, std::to_string(leader.*card.amount), Style(20));
  canvas.Write(x + 8, 234, "元", Style(16));
}

void DrawCode(HDC to) {
  LayAt(to, 27, 90, PictureOf(BoardPicture::kCodeGround));
  // Held until the code has been laid, so that nobody who takes the same mutex can exchange the
  // picture in the middle of the copy.
  LockGuard held(gRedPacketListMutex);
  LayScaled(to, {100, 323, 132, 132}, gRedPacketSmallCode.dc.get());
}

int Draw(WindowRecord& view, int mode) {
  ShowOnly(view, {kBackCommand, kHomeCommand});
  if (mode == kButtonsOnly) return 0;
  const HDC layer = BeginFlatPage(view);
  // Until the answer is here the lists are left out; drawn empty, they would tell the guests that
  // nobody has played yet.
  if (gFirstUsrNavigation) {
    for (const BoardList* list : kLists) list->Draw(layer);
  }
  Canvas canvas(layer);
  canvas.Write(1050, 108, "本包厢", Style(30, kRoomColour));
  for (size_t n = 0; n < std::size(kCards); ++n) {
    const LeaderCard& card = kCards[n];
    canvas.Write(card.titleLeft, 108, card.title, Style(30, card.colour));
    if (gFirstUsrNavigation) canvas.Write(card.textLeft, 174, gFirstUsrNavigation, Style(20, card.colour));
    DrawRedpacketFirstInfo(layer, card, gRedPackFirstInfo[n]);
    // The frame comes after the leader's head and lies over its edge. It is drawn for a card
    // without a leader as well.
    LayAt(layer, card.at.x, card.at.y, PictureOf(card.frame));
  }
  DrawCode(layer);
  DrawAdvertisement(layer);
  if (const HDC triangle = PictureOf(BoardPicture::kTriangle))
    LayAt(layer, view.rcWindow.right - WidthOf(triangle), 302, triangle);
  return 1;
}

// ---- Slides

void Locate(WindowRecord& view, const RedPacketRank& user) {
  // The steps run from 17 to 249 pixels: step 14 gives 14 * 267 / 15 = 249. The last step is left
  // to view.Show(), which brings the finished page.
  constexpr int kSteps = 15, kWay = 267;
  // A second tap on the chosen user changes nothing. Otherwise the reference leads into the room's
  // board, and it stays valid below because Choose does not touch the board.
  if (roomList.IsChosen(user)) return;
  roomList.Choose(user);
  std::vector<std::pair<const BoardList*, int>> slides;
  for (BoardList* list : {&receivedList, &sentList}) {
    // The old page has to be read before Choose moves the list to the new one.
    const int shown = list->Page(), direction = list->Choose(user);
    if (!direction) continue;
    // The target is given as both neighbours; the sign of the offset later decides from which side
    // it comes in. It may lie several pages away and still arrives in a single slide.
    list->PrepareSlide(list->Page(), shown, list->Page());
    slides.emplace_back(list, direction);
  }
  // Draws the new state, of which just the room's list is shown at once, so the highlight appears
  // before the two boards begin to move.
  view.Draw();
  ShowFlatArea(roomList.Place());
  for (int step = 1; step < kSteps && !slides.empty(); ++step) {
    // A page further on has direction 1 and needs a negative offset: the rows move up and the
    // target follows from below. Both boards take their step within the same frame.
    for (const auto& [list, direction] : slides) list->ShowSlide(-direction * (step * kWay / kSteps));
    SleepMs(kFrameMs);
  }
  view.Show();
}

void TurnPage(WindowRecord& view, BoardList& list, int offset, bool goesBack) {
  constexpr int kStep = 20;
  // Goes on from where the finger let go. A page of 260 pixels dragged to -60 has 200 left, which
  // makes 10 frames of 20 and ends at -260. A page already dragged all the way still gets one
  // frame.
  const int way = list.PageHeight() - std::abs(offset), frames = std::max(1, way / kStep);
  for (int frame = 1; frame <= frames; ++frame) {
    list.ShowSlide(offset + (goesBack ? 1 : -1) * way * frame / frames);
    SleepMs(kFrameMs);
  }
  // The page number changes after the slide, and the refresh then draws that page at rest with its
  // thumb in the new place.
  list.Turn(goesBack ? -1 : 1);
  RefreshFlatPage(view);
}

// ---- The pen

int PenOffset() { return std::clamp(pen.finger.Way().y, -pen.list->PageHeight(), pen.list->PageHeight()); }

void PenDown(WindowRecord& view, uint32_t tick, int x, int y) {
  StopDrawThread();
  pen = {};
  pen.finger.Press(tick, {x, y});
  // Buttons come first. The return leaves pen.list null, so PenUp will treat the release as that
  // of a button.
  if (ButtonAt(view, x, y)) return PressButtonAt(view, x, y);
  for (BoardList* list : kLists) {
    if (KRPtInRect(&list->Place(), {x, y})) pen.list = list;
  }
}

void PenMoves(WindowRecord&, uint32_t tick, int x, int y) {
  BoardList* list = pen.list;
  // A single page has nowhere to slide. Moves outside the list are ignored, so the rows stay where
  // they were until the finger returns or lifts.
  if (!list || list->Pages() < 2 || !KRPtInRect(&list->Place(), {x, y})) return;
  const Finger::Does does = pen.finger.Move(tick, {x, y}, 3 * gnRecgRange - 1);
  // The pages are painted once, when the drag begins; after that a move costs no more than the
  // copying in ShowSlide.
  if (does == Finger::kBeginsDrag) list->PrepareSlide(list->Page() - 1, list->Page(), list->Page() + 1);
  if (does == Finger::kBeginsDrag || does == Finger::kDrags) list->ShowSlide(PenOffset());
}

void PenUp(WindowRecord& view, uint32_t tick, int x, int y) {
  if (!pen.list) return ViewLBtnUpNormal(view, tick, x, y);
  const RedPacketRank* user = pen.list->UserAt({x, y});
  const int offset = PenOffset();
  const Finger lifted = pen.finger.Lift({x, y});
  const int push = lifted.Speed().y;
  // A drag that ends without speed falls back to the old page, however far it went. With speed,
  // its direction alone decides: downwards brings the page before, upwards the one after. Without
  // a drag it is a tap, which counts if press and release hit the same row; the test for null
  // keeps two misses from passing as a match.
  if (lifted.Drags() && push == 0) {
    view.Show();  // the page stays
  } else if (lifted.Drags()) {
    TurnPage(view, *pen.list, offset, push > 0);
  } else if (user && user == pen.list->UserAt(lifted.Pressed())) {
    Locate(view, *user);
  }
  pen = {};
}

}  // namespace

// The page brings its own background, which LayGround paints. LoadRedpacketImg must have run by
// then, or the lists' shadows are missing from it.
void RedPacketViewCreate(WindowRecord& view) {
  SetUpFlatPage(view, {.background = PageBackground::kOwn, .badSkin = "RedPacket hst parse FAILED..."},
                {.Destroy = Destroy,
                 .Initialize = Initialize,
                 .LBtnUp = PenUp,
                 .LBtnDown = PenDown,
                 .MouseMove = PenMoves,
                 .Draw = Draw});
  LayGround();
}

}  // namespace ktv
