// The star page: start button, prizes, rules, heroes and the last result, and right of them the stars' cards.

#include <algorithm>
#include <utility>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/worker.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/picture_store.h"
#include "ui/services/star_slap/game.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/draw_proc.h"
#include "ui/window/finger.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/surroundings.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv::star_slap {

namespace {

enum StartLook { kCannotStart = 1, kCanStart = 3 };
enum ResultLook { kNoResult = 1, kWon, kLost };
enum CardPart { kCardGround = 0, kCardButton = 3 };
constexpr KRRect kCardButtonArea = {57, 368, 167, 413};  // its edges are outside
constexpr int kHeroPitch = 68, kFramePauseUs = 10000;

// It lives outside the page, so the lines fetched for one page are there at once for the next.
std::array<std::string, kPrizeLines> PaPaPaKTVList;  // a shorter list leaves the last lines as they were

// What moves, as Draw has left it for the frames of a drag or a fling.
struct Piece {
  Picture picture;
  KRPoint place;  // at home
};
std::vector<Piece> pieces;
// Holds one entry for each star, in the same order as gPage->resources.stars; a null entry is a
// card not yet made.
std::vector<Picture> cards;  // made when they come into sight

struct {
  Finger finger;
  bool hasDragged = false;  // the strip
} pen;

// ---- The home

bool IsOfHome(uint32_t id) {
  const PaPaPaGameData& data = papapagamedata;
  switch (GroupOf(id)) {
    case kStart:
      return id == IdOf(kStart, GetOtherGameisRuning() ? kCannotStart : kCanStart);
    case kResult:
      return id == IdOf(kResult, data.bIsWin ? kWon : data.nHitCount > 0 ? kLost : kNoResult);
    case kPrizeList:
    case kRules:
    case kHeroList:
    case kToStars:
      return true;
    default:
      return false;
  }
}

void WriteHero(HDC to, const Hero& hero, int top) {
  constexpr size_t kOneLine = 31;
  constexpr int kWidth = 280;
  constexpr TextStyle kStyle = {.size = 16};
  Canvas canvas(to);
  const std::string times = CommandText("  %d次", hero.count),
                    deed =
                        canvas.Shortened(hero.target, kStyle, kWidth - canvas.Width(times, kStyle)) + times,
                    line = hero.name + " " + deed;
  // The limit is in bytes, not pixels. Up to 31 bytes go on one line at top + 10; a longer text is
  // split, the name at top + 2 and the deed at top + 18.
  if (line.size() <= kOneLine) {
    papapaDrwaStrOnDC(to, line, {110, top + 10}, 16);
  } else {
    papapaDrwaStrOnDC(to, canvas.Shortened(hero.name, kStyle, kWidth), {110, top + 2}, 16, 0xffffff,
                      kOneLine + 1);
    papapaDrwaStrOnDC(to, deed, {110, top + 18}, 16);
  }
  DrawPicture(to, {64, top, 36, 36}, hero.avatar, {kStarSlapPage}, {.corners = Rounding::kRound});
}

void WriteOn(HDC to, uint32_t id) {
  const PaPaPaGameData& data = papapagamedata;
  if (id == IdOf(kPrizeList)) {
    // exchange hands out the present y and moves it on for the next line, so the lines stand at
    // 71, 101, 131 and so on.
    for (int y = 71; const std::string& line : PaPaPaKTVList)
      papapaDrwaStrOnDC(to, line, {57, std::exchange(y, y + 30)}, 16);
  } else if (id == IdOf(kHeroList)) {
    for (int y = 80; const Hero& hero : gPage->heroes) WriteHero(to, hero, std::exchange(y, y + kHeroPitch));
  } else if (id == IdOf(kResult, kWon) && data.prize) {
    LayScaled(to, {105, 21, 122, 122}, data.prize->code.get());
  } else if (id == IdOf(kResult, kLost)) {
    const std::string hits = std::to_string(data.nHitCount);
    // Moving the start left by 10 for each digit keeps the right end in place: "7" starts at 226,
    // "57" at 216.
    papapaDrwaStrOnDC(to, hits, {236 - 10 * int(hits.size()), 142}, 20);
  }
}

// Draws a button, with what is written on it, into a picture of its own, so that a moving frame
// only has to copy it. The negative offset brings the button to the picture's corner, while
// `place` remembers where it stands at home.
Piece PieceOf(const Hotspot& button) {
  const KRRect place = PlaceOf(View(), button.rcHotspot);
  Picture picture = MemoryDC(CreateCompatibleDCEx(ghDC, place.right - place.left, place.bottom - place.top));
  if (picture) {
    LayButton(picture.get(), button, {-button.rcHotspot.left, -button.rcHotspot.top});
    WriteOn(picture.get(), button.dwID);
  }
  return {picture, {place.left, place.top}};
}

// ---- The cards

Picture MakeCard(const PaPaPaStar& star) {
  Picture card = MemoryDC(CreateCompatibleDCEx(ghDC, kCardWidth, kCardHeight));
  if (!card) return nullptr;
  LayAt(card.get(), 0, 0, SkinPicture(kCardParts, kCardGround));
  LayScaled(card.get(), {75, 371, 90, 30}, SkinPicture(kCardParts, kCardButton));
  LayScaled(card.get(), {19, 18, 204, 305}, star.show.get());
  constexpr int kNameLeft = 40, kPriceLeft = 128, kGap = 6;
  // The name may take 128 - 6 - 40 = 82 pixels, so that it ends before the price begins.
  papapaDrwaStrOnDC(card.get(),
                    Canvas(card.get()).Shortened(star.name, {.size = 20}, kPriceLeft - kGap - kNameLeft),
                    {kNameLeft, 336}, 20);
  // A free star is tested first, so it reads as free even where MayPlay would hold. The text
  // becomes part of the finished card, so a purchase shows only after DrawStarPage has dropped the
  // cards.
  const std::string price = star.fee == 0                  ? "免费"
                            : papapagamedata.MayPlay(star) ? "已购买"
                                                           : CommandText("￥:%d", star.fee);
  papapaDrwaStrOnDC(card.get(), price, {kPriceLeft, 336}, 20);
  return card;
}

std::optional<int> StarWithButtonAt(int x, int y) {
  for (int star = 0; star < int(cards.size()); ++star) {
    const KRPoint card = gPage->strip.CardAt(star);
    const int left = card.x + kCardButtonArea.left, right = card.x + kCardButtonArea.right;
    // The button must lie wholly within the width of the screen, so a card cut off at the edge
    // can't be chosen by the visible part of its button. A card at x = 100 has its button between
    // 157 and 267, and both edges are outside.
    if (left > 0 && right < kScreen.right && x > left && x < right && y > card.y + kCardButtonArea.top &&
        y < card.y + kCardButtonArea.bottom)
      return star;
  }
  return {};
}

// ---- Frames

void Paint() {
  WindowRecord& view = View();
  const HDC to = ghScrWithOutBGMemDC;
  ClearArea(to, view.rcWindow);
  // The home pieces take their shift from the strip and the cards ask it for their places, so both
  // move together.
  for (const auto& [picture, place] : pieces)
    LayAt(to, place.x + gPage->strip.shift(), place.y, picture.get());
  for (size_t star = 0; star < cards.size(); ++star) {
    const auto [x, y] = gPage->strip.CardAt(int(star));
    // Cards out of sight are skipped before they are made, which spreads the cost of a long list
    // over the scrolling.
    if (x + kCardWidth <= 0 || x >= kScreen.right) continue;
    if (!cards[star]) cards[star] = MakeCard(gPage->resources.stars[star]);
    LayAt(to, x, y, cards[star].get());
  }
  for (const Hotspot& button : view.Hotspots()) {
    const Group group = GroupOf(button.dwID);
    // Title and back button take no shift and are laid last, so the strip passes beneath them.
    if (group == kTitle || group == kBack) LayButton(to, button, {view.rcWindow.left, view.rcWindow.top});
  }
}

void ShowFrame() {
  Paint();
  ShowFlatArea(View().rcWindow);
}

void ShowTimedFrame() {
  ShowFrame();
  GlidePause(kFramePauseUs);
}

// A page that has opened by itself may come here later, and is the guest's from then on.
void LayBlurredBackground() {
  // The blurred picture is made once for the page; later draws lay the kept copy and skip the
  // steps below.
  if (gPage->blurred) return LayBackground(gPage->blurred.get());
  if (std::exchange(gPage->leadsToFirstPage, false)) UpdateLeftTopSurface("明星啪啪啪");
  LaySavedBackground();
  CopyArea(ghScrMemDC, ghScrMemBackgroundDC, kScreen);
  KR3D_UpdateClientBgBlut();
  gPage->blurred = MemoryDC(CreateCompatibleDCEx(ghDC, kScreen.right, kScreen.bottom));
  CopyArea(gPage->blurred.get(), ghScrMemBackgroundDC, kScreen);
}

void FetchLists() {
  // The job holds only a weak pointer, so a slow server doesn't keep a closed page alive.
  StartJob("star-slap lists", [asker = std::weak_ptr(gPage)](Worker&) {
    const std::vector<std::string> prizes = GetPaPaPaKTVList();
    // Both lists are fetched on the worker, the heroes while this capture is being set up. Only
    // the finished lists are passed on, and the page is changed in the call itself.
    CallOnMessageThread([asker, prizes, heroes = GetPaPaPaPeopleList()] {
      std::ranges::copy(prizes, PaPaPaKTVList.begin());
      // The prizes have been stored by now, since they outlive the page; the heroes belong to it
      // and are dropped with it.
      if (asker.expired()) return;
      gPage->heroes = heroes;
      if (View().dwTopID != kStarSlapPage) return;
      // The texts are part of the pieces' pictures, so new lists need a full Draw and not just
      // another frame.
      View().Draw();
      if (!PageIsHidden()) View().Show();
    });
  });
}

void PaPaPaAutoMOVE(const Finger& lifted) {
  // The whole way of the finger decides the direction of the snap, while the last move alone is
  // sent on below as the speed of the fling.
  gPage->strip.Snap(lifted.Way().x > 0, ShowTimedFrame);
  RefreshFlatPage(View());
  if (!gPage->strip.ShowsOnlyCards()) return;
  nPauseDrawThread = 1;
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_PAPAPAAUTOMOVE, 0, lifted.LastMove().x);
}

}  // namespace

void SetUpStarPage() {
  const auto leftOf = [](uint32_t id, int usual) {
    const Hotspot* button = View().Find(id);
    // A skin without the button still gives the strip a usable position.
    return button ? button->rcHotspot.left : usual;
  };
  gPage->strip = Strip(int(gPage->resources.stars.size()), leftOf(IdOf(kStart, kCanStart), 41),
                       leftOf(IdOf(kToStars), 1215));
  pen = {};
  FetchLists();
}

void ForgetStarPage() {
  pieces.clear();
  cards.clear();
}

void DrawStarPage() {
  LayBlurredBackground();
  // Old pieces and cards must go first: they carry prices, heroes and results that may have
  // changed since.
  ForgetStarPage();
  cards.resize(gPage->resources.stars.size());
  for (Hotspot& button : View().Hotspots()) {
    const bool moves = IsOfHome(button.dwID);
    SetLiveIf(button, moves || GroupOf(button.dwID) == kTitle || GroupOf(button.dwID) == kBack);
    if (moves) pieces.push_back(PieceOf(button));
    // The pieces are painted with the strip's shift but their hotspots stay put, so away from home
    // the buttons are hidden. This comes after PieceOf, which draws the button before its state is
    // changed.
    if (moves && !gPage->strip.IsHome()) SetHidden(button);
  }
  Paint();
}

void StarPagePenDown(uint32_t tick, int x, int y) {
  EndMotions();
  pen = {};
  pen.finger.Press(tick, {x, y});
  Hotspot* button = ButtonAt(View(), x, y);
  // Only these two show that they are pressed. The others still act when the finger is lifted,
  // because StarPagePenUp looks up the button anew.
  if (!button || (button->dwID != IdOf(kStart, kCanStart) && button->dwID != IdOf(kBack))) return;
  button->wState = kPressed;
  RefreshFlatPage(View());
}

void StarPagePenMove(uint32_t tick, int x) {
  // The height of the press is kept, so only sideways movement can make a drag.
  const KRPoint at = {x, pen.finger.Pressed().y};
  const Finger::Does does = pen.finger.Move(tick, at, 3 * gnRecgRange);
  if (does == Finger::kRests || does == Finger::kIsLate) return;
  // The first step of a drag covers the whole way since the press, so the strip catches up with
  // the finger; after that each step adds only what is new.
  const int step = does == Finger::kBeginsDrag ? pen.finger.Way().x : pen.finger.Step().x;
  if (!gPage->strip.Move(gPage->strip.CutDrag(step), Strip::kDrag)) return;
  pen.hasDragged = true;
  ShowFrame();
}

void StarPagePenUp(int x, int y) {
  WindowRecord& view = View();
  if (const auto pressed = std::ranges::find(view.Hotspots(), kPressed, &Hotspot::wState);
      pressed != view.Hotspots().end()) {
    // The button is released before anything else is decided, so it doesn't stay pressed when the
    // touch turns out to be a drag.
    pressed->wState = kNormal;
    RefreshFlatPage(view);
  }
  const Finger lifted = pen.finger.Lift({x, y});
  if (pen.hasDragged) return PaPaPaAutoMOVE(lifted);
  if (lifted.Drags()) return;  // it has moved nothing
  if (const std::optional<int> star = StarWithButtonAt(x, y)) {
    // While another game is running no payment is offered, and the choice goes to PlayStar even
    // for a star not yet paid for.
    const bool isToBeBought =
        !GetOtherGameisRuning() && !papapagamedata.MayPlay(gPage->resources.stars[size_t(*star)]);
    return isToBeBought ? PaPaPaShowPayTopMenu(*star) : PlayStar(*star);
  }
  if (const Hotspot* button = ButtonAt(view, x, y)) view.HandleLBtnUp(button->dwID);
}

void RunStarPageCommand(uint32_t id) {
  const Group group = GroupOf(id);
  if (group == kStart && !GetOtherGameisRuning()) PaPaPaGamePlay();
  // With the first card at or beyond the right edge the strip is at home, and back leaves the
  // page; otherwise back only brings the strip home.
  if (group == kBack && gPage->strip.CardAt(0).x >= kScreen.right) return GoToFirstPage();
  if (group != kBack && group != kToStars) return;
  group == kBack ? gPage->strip.GoHome(ShowTimedFrame) : gPage->strip.GoToStars(ShowTimedFrame);
  RefreshFlatPage(View());
}

}  // namespace ktv::star_slap

void ktv::FlingStarStrip(intptr_t, intptr_t lastStep) {
  using namespace star_slap;
  const int slower = lastStep > 0 ? -1 : 1;
  // A last step of 12 moves the strip by 11, 10 and so on down to 1, 66 pixels in all; a step of 1
  // moves nothing. Zero is caught beforehand, since counting up from 1 would never meet it.
  for (int step = lastStep ? int(lastStep) + slower : 0; step != 0 && GlideMayGoOn(); step += slower) {
    // The page may be gone by any step, so it is looked for each time. A step that moves nothing
    // shows no frame and so costs no pause.
    if (gPage && gPage->strip.Move(step, Strip::kFling)) ShowTimedFrame();
  }
}
