// The room's bill as the partner keeps it: its lines roll under the finger, and a key pays it.

#include "device/command_line.h"
#include "ui/services/partner/pages.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

// Fetches the room's bill when the page opens, keeps it in one file-wide optional and draws it as
// a table with a block of totals below. Initialize fills the optional and sets lDBTotal from it.
// The drawing code then reads the bill without asking again, and Destroy empties it. The pay key
// only starts the payment and leaves the bill shown here as it is.
constexpr int kLinesOfPage = 9;
constexpr uint32_t kTrackKeyId = 0xB000, kPayKeyId = 0xC000, kClassMask = 0xF000;
// The height of 360 is nine rows of 40, the pitch DrawLine uses, so kLinesOfPage, this area and
// that pitch must change together.
constexpr KRRect kLines = {0, 160, 1236, 520};

enum class Align { kLeft, kCentre, kRight };
struct BillColumn : Column {
  Align align;
};
constexpr BillColumn kColumns[] = {
    {{"消费项目", 40, 310}, Align::kLeft},  {{"单价", 310, 393}, Align::kRight},
    {{"数量", 410, 498}, Align::kCentre},   {{"单位", 498, 583}, Align::kCentre},
    {{"折扣", 583, 644}, Align::kRight},    {{"金额", 644, 760}, Align::kRight},
    {{"落单人", 800, 910}, Align::kCentre}, {{"落单时间", 910, 1030}, Align::kCentre},
    {{"备注", 1041, 1220}, Align::kCentre}};

std::optional<TovelBillInfo> bill;

// ---- Drawing

void Write(Canvas& canvas, const BillColumn& column, int y, std::string_view text, uint32_t colour) {
  // Only a text that is laid out ends where it was measured to.
  const TextStyle style = {2, 18, colour, true};
  // Only left-aligned text is measured and cut here. The cut leaves one font size free for the two
  // dots: the name column is 270 wide, so a long name is fitted into 252.
  const int width = column.right - column.left;
  if (column.align == Align::kRight)
    canvas.WriteRight(column.right, y, text, style);
  else if (column.align == Align::kCentre)
    WriteBetween(canvas, column.left, column.right, y, text, style);
  else if (canvas.Width(text, style) <= width)
    canvas.Write(column.left, y, text, style);
  else
    canvas.Write(column.left, y, std::string(canvas.Fit(text, style, width - style.size)) + "..", style);
}

void DrawLine(const WindowRecord&, Canvas& canvas, int place, int index) {
  constexpr float kMostPrice = 99999;
  // There is no check for a missing bill here: the code relies on lDBTotal, which Initialize sets
  // to 0 when there is none.
  const TovelBillItem& line = bill->lines[index];
  // The order must match kColumns, since text n goes into column n. The amount is price times
  // quantity times discount: 30 at 2 pieces and 0.8 gives 48.0. A unit price above kMostPrice puts
  // kOverflowText there instead.
  const std::string texts[] = {line.name,
                               MoneyText(line.price, kMostPrice),
                               std::to_string(line.quantity),
                               line.unit,
                               CommandText("%.2f", line.discount),
                               line.price > kMostPrice
                                   ? kOverflowText
                                   : CommandText("%.1f", line.price * float(line.quantity) * line.discount),
                               line.orderer,
                               line.orderTime,
                               line.remark};
  for (size_t n = 0; n < std::size(kColumns); ++n)
    Write(canvas, kColumns[n], 160 + 40 * place, texts[n], kCellColour);
}

void DrawPage(const WindowRecord& view, Canvas& canvas, HDC to) {
  constexpr int kWidth = 250;
  for (const BillColumn& column : kColumns) Write(canvas, column, 108, column.head, kHeadColour);
  // The heads are already written, so a bill that could not be fetched leaves an empty table
  // without slider or totals.
  if (!bill) return;
  DrawSlider(to, view, KeyOfClass(view, kTrackKeyId, kClassMask), PagerOf(view));
  const std::string texts[] = {"开房时间: " + bill->openingTime,
                               "订房经理: " + bill->bookingManager,
                               CommandText("房费金额: %.2f", bill->roomFee),
                               CommandText("房费总额: %.2f", bill->roomFeeTotal),
                               "结账时间: " + bill->checkoutTime,
                               "带岗领班: " + bill->foreman,
                               CommandText("超出房费: %.2f", bill->roomFeeExceeded),
                               CommandText("房费内额: %.2f", bill->roomFeeIncluded)};
  // The eight texts fill two rows of four. Text 5 falls in column 1 of the second row, at 290,
  // 575.
  for (int n = 0; n < int(std::size(texts)); ++n) {
    const int left = 40 + kWidth * (n % 4);
    canvas.Write(left, 555 + 20 * (n / 4), texts[n], {LanguageFont(1), 16, 0xFF03C0E3}, left + kWidth);
  }
}

// ---- Keys

// The first page opens the bill without a way through the drinks.
void Leave(WindowRecord& view, int) { view.dwIndex == kDrinkBillView ? GoBack(view) : LeaveDrinks(view, 0); }

// The track shows only when there is more than one page to move through.
KeyLook LookOfTrack(const WindowRecord& view, int) {
  return PagerOf(view).Pages() > 1 ? KeyLook::kGreyed : KeyLook::kHidden;
}

constexpr ListKey kKeys[] = {
    {.id = kBackKeyId, .run = Leave, .mask = kClassMask},
    {.id = kPayKeyId, .run = [](WindowRecord&, int) { PayTovelBill(); }, .mask = kClassMask},
    {.id = kTrackKeyId, .look = LookOfTrack, .mask = kClassMask}};
// Not constexpr, unlike the key table, because Initialize picks the pen to suit the length of the
// bill.
PagedList list = {.perPage = kLinesOfPage,
                  .keys = kKeys,
                  .DrawPage = DrawPage,
                  .DrawCell = DrawLine,
                  .hasCounter = NoCounter,
                  .background = PageBackground::kAsItIs,
                  .grip = kLines,
                  .strip = kLines};

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  const TovelAnswer answer =
      GetDataBaseForTovel(kTovelBill, {kThisTovelRoom, "1", GetTovelCardIdNo(), "0", "", "0"});
  // A failed request also replaces what was held before, so an old bill can't be shown as the
  // present one. The page still opens, with no lines.
  bill = answer.done() ? std::optional(TovelBillInfo::Read(answer)) : std::nullopt;
  view.lDBTotal = bill ? int(bill->lines.size()) : 0;
  // Nine lines fit and need no rolling; the tenth makes the list roll.
  list.pen = view.lDBTotal > kLinesOfPage ? ListPen::kRolls : ListPen::kTaps;
  return 1;
}

void Destroy(WindowRecord& view) {
  bill.reset();
  NewDrinkViewDestroyNormal(view);
}

}  // namespace

void TovelDrinkBillViewCreate(WindowRecord& view) {
  SetUpPagedList(view, list, {.Destroy = Destroy, .Initialize = Initialize});
}

}  // namespace ktv
