/*
 * Holds one board as pages of rows and paints it at rest or in the middle of a slide. Fill and
 * Choose set the shared state: the board, the chosen user, the extra row and the page; Draw and
 * the slide functions are const and just read it. A slide has two halves: PrepareSlide paints
 * three whole pages into the pop-ups' contexts, and ShowSlide then copies strips out of them, so
 * it needs PrepareSlide first. Sliding leaves the page number alone; the caller moves it with Turn
 * or Choose.
 */
#include "ui/services/red_packets/board_list.h"

#include <algorithm>
#include <utility>

#include "ui/services/red_packets/looks.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv {

struct BoardLayout {
  BoardType type;
  KRRect place;
  int rows;
  KRPoint head, text;  // of the first row
  BoardPicture frame;
  uint32_t colour;
  int thumbInset, slideInset;  // from the left, from the right
  std::span<const char* const> emptyText;
};

namespace {

constexpr const char* kEmptyRoom[] = {"还没玩起来吗? ", "快快扫码入江湖 ", "这里将会流传着你的传说！"};
constexpr const char* kEmptyBoard[] = {"金钱纵有千般好, ", "不如女神容颜俏！", "", "谁是花中魁,谁是富中豪? ",
                                       "扫码发照片,抢个沙发吧！"};
// clang-format off
constexpr BoardLayout kLayouts[] = {
    {BoardType::kRoom, {955, 172, 1241, 426}, 4, {978, 184}, {1030, 187}, BoardPicture::kRoomFrame, kRoomColour, 260, 40, kEmptyRoom},
    {BoardType::kReceived, {350, 270, 603, 537}, 5, {396, 278}, {450, 280}, BoardPicture::kReceivedFrame, kReceivedColour, 240, 20, kEmptyBoard},
    {BoardType::kSent, {648, 270, 901, 537}, 5, {692, 278}, {746, 280}, BoardPicture::kSentFrame, kSentColour, 240, 20, kEmptyBoard}};
// clang-format on
constexpr int kRowHeight = 52, kSecondLine = 23, kNameWidth = 130, kHighestRank = 999;
constexpr int kHead = 36, kTextSize = 16, kFrameEdge = 3;
constexpr uint32_t kChosenColour = 0xff95e2ff, kWhite = 0xffffffff;

// The chosen user of the room's list is drawn larger.
constexpr int kLargeHead = 48, kLargeTextSize = 20;
constexpr KRPoint kLargeHeadAt = {974, 178}, kLargeTextAt = {1045, 183};

// No pop-up is open while a list slides: their contexts are free.
HDC PageBefore() { return PageContext(kPreviousPage); }
HDC PageShown() { return PageContext(kCurrentPage); }
HDC PageAfter() { return PageContext(kNextPage); }

// Writes label, digits and unit on one line. The room for digits is 65 pixels, or 73 in the large
// style, and a digit is reckoned as half its size wide. At text size 16 the digits would be 19:
// six of them keep that (130 / 6 = 21), seven shrink to 18, eight to 16. Their top is computed
// from the common bottom edge, so digits of a different size still stand on the line of the label.
void WriteAmount(Canvas& canvas, KRPoint at, const char* label, int yuan, TextStyle style) {
  constexpr int kAmountLeft = 50, kUnitLeft = 115, kLarger = 3;
  const int unit = at.x + kUnitLeft + (style.size == kLargeTextSize ? 8 : 0);
  canvas.Write(at.x, at.y, label, style);
  canvas.Write(unit, at.y, "元", style);
  const std::string amount = std::to_string(yuan);
  const int bottom = at.y + style.size;
  // A long amount gets smaller digits: cut off, it would be another one.
  style.size = std::min(style.size + kLarger, 2 * (unit - at.x - kAmountLeft) / int(amount.size()));
  canvas.Write(at.x + kAmountLeft, bottom - style.size, amount, style);
}

}  // namespace

// The type must have an entry in kLayouts; the result of the search is dereferenced unchecked, and
// kLastWeek has no entry. The reference stays valid because the table is static.
BoardList::BoardList(BoardType type) : layout_(*std::ranges::find(kLayouts, type, &BoardLayout::type)) {}

const KRRect& BoardList::Place() const { return layout_.place; }
int BoardList::Rows() const { return int(board_.size()) + hasExtraRow_; }
// Rounds up: 11 rows at 5 a page give (11 + 4) / 5 = 3 pages. Without rows it is 0, which InRing
// and DrawThumb have to handle before they divide.
int BoardList::Pages() const { return (Rows() + layout_.rows - 1) / layout_.rows; }
int BoardList::PageHeight() const { return layout_.rows * kRowHeight; }
// Adds the page count before the second remainder because % keeps the sign in C++: page -1 of 3
// becomes (-1 + 3) % 3 = 2, the last one. With no pages it answers 0 instead of dividing by zero.
int BoardList::InRing(int page) const { return Pages() ? (page % Pages() + Pages()) % Pages() : 0; }
void BoardList::Turn(int pages) { page_ = InRing(page_ + pages); }

void BoardList::Fill(Board board) {
  board_ = std::move(board);
  // The chosen user and the extra row go together: the extra row is drawn from chosen_, so
  // hasExtraRow_ may be true only while somebody is chosen.
  chosen_.reset();
  hasExtraRow_ = false;
  page_ = 0;
}

// The room's list just highlights and stays on its page. On the others an absent user gets the
// index behind the last row: on a board of 10 with 5 rows a page that is index 10, so page 2, and
// coming from page 0 the answer is 1. The user is copied, so the highlight outlives the caller's
// object.
int BoardList::Choose(const RedPacketRank& user) {
  chosen_ = user;
  if (layout_.type == BoardType::kRoom) return 0;
  const int index = GetIndexInListByUsrID(board_, user.id);
  hasExtraRow_ = index == int(board_.size());
  const int shown = std::exchange(page_, index / layout_.rows);
  return (page_ > shown) - (page_ < shown);
}

const RedPacketRank* BoardList::UserAt(KRPoint point) const {
  if (layout_.type != BoardType::kRoom) return nullptr;
  for (int row = 0; row < layout_.rows; ++row) {
    // The touch area covers 47 of the 52 pixels of a row, so a touch in the gap between two rows
    // hits nobody.
    const KRRect place = {978, 179 + row * kRowHeight, 1188, 226 + row * kRowHeight};
    const size_t index = size_t(page_ * layout_.rows + row);
    // The last page may be short, hence the check against the board's length. The pointer leads
    // into board_ and is good until the next Fill.
    if (index < board_.size() && KRPtInRect(&place, point)) return &board_[index];
  }
  return nullptr;
}

// ---- Drawing

void BoardList::DrawRedpacketChildInfo(HDC to, int index) const {
  // An index behind the board stands for the extra row, whose user is found in chosen_ and not in
  // board_.
  const bool isExtra = index >= int(board_.size()), ofRoom = layout_.type == BoardType::kRoom;
  const RedPacketRank& user = isExtra ? *chosen_ : board_[size_t(index)];
  const bool isChosen = IsChosen(user), isLarge = isChosen && ofRoom;
  const int down = index % layout_.rows * kRowHeight, side = isLarge ? kLargeHead : kHead;
  KRPoint head = isLarge ? kLargeHeadAt : layout_.head, text = isLarge ? kLargeTextAt : layout_.text;
  head.y += down;
  text.y += down;
  // The head lies 3 pixels inside its frame: 36 pixels of head in a frame of 42, or 48 in 54. The
  // frame is laid afterwards and so covers the head's edge.
  DrawHead(to, {head.x + kFrameEdge, head.y + kFrameEdge, side, side}, user.head, BoardPicture::kHeadMask);
  LayScaled(to, {head.x, head.y, side + 2 * kFrameEdge, side + 2 * kFrameEdge},
            PictureOf(isChosen ? BoardPicture::kChosenFrame : layout_.frame));

  Canvas canvas(to);
  const TextStyle style = {LanguageFont(1), isLarge ? kLargeTextSize : kTextSize,
                           isChosen ? kChosenColour : kWhite};
  // A room row has both amounts, the received one above the sent one. A row of the other boards
  // has rank and name above and its own amount below, so the second line is shared by both kinds.
  if (ofRoom) {
    if (!isChosen) LayAt(to, 1170, Place().top + 25 + down, PictureOf(BoardPicture::kLocateIcon));
    WriteAmount(canvas, text, "身价:", user.input, style);
  } else {
    // The extra row has no rank, however short the board is; its index is merely a place on the
    // page.
    canvas.Write(Place().left + 8, 292 + down,
                 isExtra || index >= kHighestRank ? "--" : std::to_string(index + 1),
                 {style.font, 14, isChosen ? kChosenColour : layout_.colour, true});
    canvas.Write(text.x, text.y, FitName(canvas, user.name, style, kNameWidth), style);
  }
  const bool ofReceived = layout_.type == BoardType::kReceived;
  WriteAmount(canvas, {text.x, text.y + kSecondLine},
              ofReceived ? "身价:" : "身家:", ofReceived ? user.input : user.output, style);
}

void BoardList::DrawPage(HDC to, int page) const {
  // The same contexts serve slide after slide, and a short page does not cover all rows, so old
  // rows would show through without clearing.
  ClearArea(to, Place());
  const int first = page * layout_.rows;
  for (int index = first; index < std::min(first + layout_.rows, Rows()); ++index)
    DrawRedpacketChildInfo(to, index);
}

void BoardList::DrawThumb(HDC to) const {
  constexpr int kMargin = 8;
  const HDC thumb = PictureOf(BoardPicture::kThumb);
  if (!thumb || Pages() < 2) return;
  // The thumb moves between the margins: on page 1 of 3 it stands at travel * 1 / 2. Multiplying
  // first keeps the fraction that integer division would drop, and the return above keeps the
  // divisor from being zero.
  const int travel = Place().bottom - Place().top - HeightOf(thumb) - 2 * kMargin;
  LayAt(to, Place().left + layout_.thumbInset, Place().top + kMargin + travel * page_ / (Pages() - 1), thumb);
}

void BoardList::DrawEmpty(HDC to) const {
  Canvas canvas(to);
  int y = (Place().top + Place().bottom - int(layout_.emptyText.size()) * kTextSize) / 2;
  for (std::string_view line : layout_.emptyText) {
    // Centres by estimate, half the text size for each byte, which fits text with two bytes to a
    // full-width character.
    canvas.Write((Place().left + Place().right - kTextSize * int(line.size()) / 2) / 2, y, line,
                 {LanguageFont(1), kTextSize, layout_.colour});
    y += kTextSize;
  }
}

void BoardList::Draw(HDC to) const {
  if (board_.empty()) return DrawEmpty(to);  // whoever is chosen
  DrawPage(to, page_);
  DrawThumb(to);
  if (layout_.type == BoardType::kRoom)
    Canvas(to).Write(978, Place().bottom - 22, "点击头像快速查看排名", {LanguageFont(1), 14});
  // Asks for the heads of both neighbours, since a slide may go to either. The bound is the
  // board's own length, not Rows(), because the extra row has no entry in board_.
  for (int page : {InRing(page_ + 1), InRing(page_ - 1)}) {
    const int first = page * layout_.rows, end = std::min(first + layout_.rows, int(board_.size()));
    for (int index = first; index < end; ++index) FetchHeadAhead(board_[size_t(index)].head);
  }
}

// ---- Sliding

void BoardList::PrepareSlide(int before, int from, int after) const {
  // The outer pages may lie beyond either end and are wrapped; from must already be a real page.
  // Clearing and drawing stay with this list's place, so two lists can be prepared side by side in
  // the same contexts.
  DrawPage(PageBefore(), InRing(before));
  DrawPage(PageShown(), from);
  DrawPage(PageAfter(), InRing(after));
}

void BoardList::ShowSlide(int offset) const {
  const int height = PageHeight(), top = Place().top + 5, bottom = top + height;
  const KRRect area = {Place().left + 8, top, Place().right - layout_.slideInset, bottom};
  offset = std::clamp(offset, -height, height);
  // The height of the strip that shows the lower end of the upper page. With a height of 260 and
  // offset 60, the last 60 rows of the page before come first and 200 rows of the shown page
  // follow. With offset -60, the last 200 rows of the shown page come first, then 60 of the page
  // after.
  const int upperRows = offset > 0 ? offset : height + offset;
  if (upperRows > 0)
    CopyRows(ghScrMemDC1, top, offset > 0 ? PageBefore() : PageShown(),
             {area.left, bottom - upperRows, area.right, bottom});
  if (upperRows < height)
    CopyRows(ghScrMemDC1, top + upperRows, offset > 0 ? PageShown() : PageAfter(),
             {area.left, top, area.right, bottom - upperRows});
  // The strips are joined with the background in memory, and ghDC receives the finished area in
  // one copy.
  LayOver(ghScrMemDC, ghScrMemDC1, ghScrMemBackgroundDC, area);
  CopyArea(ghDC, ghScrMemDC, area);
}

}  // namespace ktv
