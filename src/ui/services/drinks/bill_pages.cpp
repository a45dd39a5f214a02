// What the business server knows of a room and its guests: the sum of the evening, the drinks on the bill,
// and a member's card.

#include <algorithm>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/partner_link.h"
#include "ui/services/drinks/drink_page.h"
#include "ui/services/partner/partner.h"
#include "ui/window/page_context.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"

namespace ktv {

namespace {

constexpr uint32_t kSumColour = 0xFF03C0E3;

std::string AboutRoom(const char* name) {
  return CommandText("%s RoomIpAddress:%s \r\n\r\n", name, ServedRoom());
}

// ---- Keys

constexpr int kTabs[] = {CLIENTVIEW_NEWDRINKBILLLIST, kDrinkBillView};

KeyLook LookOfTab(const WindowRecord& view, int tab) {
  if (tab < 0 || tab >= int(std::size(kTabs))) return KeyLook::kHidden;
  return kTabs[tab] == view.dwIndex ? KeyLook::kCurrent : KeyLook::kLive;
}

void OpenTab(WindowRecord&, int tab) { SwitchView(kTabs[tab], {.show = int32_t(SHOWNEXTANDPROCPAGE)}); }

void Leave(WindowRecord& view, int) {
  gnVerIsTamsel && !gnHomeDrinkFlag ? LeaveDrinks(view, 0) : GoBack(view);
}

void LogOutToMainPage(WindowRecord&, int) {
  LogOut();
  SwitchView(kDrinkMainView, {.show = kShowAgain});
}

constexpr ListKey kBillKeys[] = {{kBackKeyId, Leave},
                                 {kLogOutKeyId, LogOutToMainPage, LiveForStaff},
                                 {0x5000, OpenTab, LookOfTab},
                                 kBillHomeKey,
                                 kPreviousPageKey,
                                 kNextPageKey};
constexpr auto kSummaryKeys = std::span(kBillKeys).first(4);
constexpr ListKey kMemberKeys[] = {kBackKey, kBillHomeKey};

// ---- Sheets of texts that the server has made ready

template <size_t N>
struct Texts {
  char text[N][64];
};
using ConsumeInfo = Texts<18>;
using MemberInfo = Texts<10>;
static_assert(sizeof(ConsumeInfo) == 1152 && sizeof(MemberInfo) == 640);

struct TextPlace {
  int text;
  KRRect box;
  uint32_t colour = kCellColour;
  std::string_view needs = {};  // a word without which it is not shown
};
struct Heading {
  int top;
  std::string_view text;
};

constexpr TextPlace kSummaryTop[] = {
    {0, {40, 220, 424, 250}},    {1, {424, 220, 738, 250}}, {2, {738, 220, 1058, 250}},
    {3, {40, 333, 424, 363}},    {4, {424, 333, 738, 363}}, {5, {738, 333, 1058, 363}},
    {6, {1058, 333, 1280, 363}}, {7, {40, 446, 424, 476}},  {13, {40, 562, 424, 592}, kSumColour}};
constexpr TextPlace kSummaryOfVenues[] = {{12, {424, 446, 738, 476}},
                                          {15, {738, 446, 1058, 476}},
                                          {8, {1058, 446, 1280, 476}},
                                          {9, {40, 482, 424, 498}},
                                          {10, {424, 482, 738, 525}},
                                          {11, {738, 482, 1058, 512}},
                                          {16, {340, 562, 724, 592}, kSumColour, "已付"},
                                          {17, {640, 562, 1024, 592}, kSumColour, "未结"}};
constexpr TextPlace kSummaryOfCustomers[] = {
    {8, {424, 446, 738, 476}}, {9, {738, 446, 1058, 476}}, {10, {1058, 446, 1280, 476}},
    {11, {40, 482, 424, 498}}, {12, {424, 482, 738, 525}}, {14, {250, 562, 908, 592}, kSumColour}};
constexpr Heading kSummaryHeadings[] = {{180, "基本信息"}, {293, "时长"}, {406, "消费信息"}};

constexpr TextPlace kMemberTexts[] = {{0, {40, 222, 424, 252}},   {1, {424, 222, 739, 252}},
                                      {2, {739, 222, 1280, 252}}, {3, {40, 258, 424, 288}},
                                      {4, {424, 258, 800, 288}},  {5, {40, 393, 424, 423}},
                                      {6, {424, 393, 739, 423}},  {7, {739, 393, 1280, 423}},
                                      {8, {40, 429, 424, 459}},   {9, {424, 429, 800, 459}}};
constexpr Heading kMemberHeadings[] = {{181, "基本信息"}, {352, "余额及折扣权限"}};

template <typename Sheet>
void DrawTexts(const WindowRecord& view, Canvas& canvas, std::span<const TextPlace> places) {
  if (view.Records<Sheet>().empty()) return;
  for (const TextPlace& place : places) {
    const std::string_view text = gbk::Field(view.Records<Sheet>().front().text[place.text]);
    if (text.find(place.needs) != text.npos)
      canvas.WriteIn(place.box, gbk::Cut(text, 30), {LanguageFont(1), 16, place.colour});
  }
}

void DrawHeadings(Canvas& canvas, std::span<const Heading> headings) {
  for (const Heading& heading : headings)
    canvas.Write(40, heading.top, heading.text, {LanguageFont(1), 20, kCellColour});
}

constexpr PagedList Sheet(std::span<const ListKey> keys, void (*draw)(const WindowRecord&, Canvas&, HDC),
                          bool hasPath) {
  return {.keys = keys,
          .DrawPage = draw,
          .hasCounter = [](const WindowRecord&) { return false; },
          .hasPath = hasPath,
          .background = PageBackground::kAsItIs,
          .pen = ListPen::kTaps};
}

void DrawSummary(const WindowRecord& view, Canvas& canvas, HDC) {
  DrawStaffNumber(canvas);
  DrawTexts<ConsumeInfo>(view, canvas, kSummaryTop);
  DrawTexts<ConsumeInfo>(view, canvas,
                         gnVerIsTamsel ? std::span<const TextPlace>(kSummaryOfCustomers) : kSummaryOfVenues);
  DrawHeadings(canvas, kSummaryHeadings);
}

int AskSummary(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  view.Take(Query<ConsumeInfo>(Ask::kBusiness,
                               AboutRoom(gnVerIsTamsel ? "Query_ConsumeInfo_TamSel" : "Query_ConsumeInfo")));
  return 1;
}

void DrawMember(const WindowRecord& view, Canvas& canvas, HDC) {
  DrawStaffNumber(canvas, "员工:");
  DrawTexts<MemberInfo>(view, canvas, kMemberTexts);
  DrawHeadings(canvas, kMemberHeadings);
}

int AskMember(WindowRecord& view, intptr_t, intptr_t card, intptr_t) {
  if (card) {
    view.Take(Query<MemberInfo>(Ask::kBusiness, CommandText("Query_MemberInfo CardSerialNo:%s \r\n\r\n",
                                                            reinterpret_cast<const char*>(card))));
  }
  gbk::Copy(CurrentLevel().szNavigation, std::string(PathAbove()) + "会员信息");
  EnterLevel(view);
  SetPath(view, CurrentLevel().szNavigation);
  return 1;
}

constexpr PagedList kSummary = Sheet(kSummaryKeys, DrawSummary, false);
constexpr PagedList kMember = Sheet(kMemberKeys, DrawMember, true);

// ---- The drinks on the bill

struct [[gnu::packed]] DrinkBillLine {
  int32_t recipe;  // 0: a component of the line above
  char name[64];
  int32_t quantity;
  char unit[8];
  float price;
  float roomAmount;  // in the first line
  float amount;
  char unused[8];
};
struct CustomerBillLine {
  char name[64], quantity[64], price[64], total[64], amount[64];
};
static_assert(sizeof(DrinkBillLine) == 100 && sizeof(CustomerBillLine) == 320);

struct Bill {
  struct Row {
    std::string name, price, quantity, amount;
  };
  std::vector<Row> rows;
  std::string total;  // empty: none
};
Bill bill;

Bill AskVenueBill() {
  const auto lines = Query<DrinkBillLine>(Ask::kBusiness, AboutRoom("Query_RecipesInfo"));
  Bill asked;
  double sum = 0;
  for (const DrinkBillLine& line : lines) {
    sum += line.amount;
    asked.rows.push_back({std::string(line.recipe ? "" : "  ").append(gbk::Field(line.name)),
                          MoneyText(line.price),
                          std::to_string(line.quantity).substr(0, 4).append(gbk::Field(line.unit)),
                          CommandText("%.2f", line.amount)});
  }
  if (sum > 0) asked.total = CommandText("%.2f", std::max<double>(sum, lines[0].roomAmount));
  return asked;
}

Bill AskCustomerBill() {
  const auto lines = Query<CustomerBillLine>(Ask::kBusiness, AboutRoom("Query_RecipesInfo_TamSel"));
  Bill asked;
  for (const CustomerBillLine& line : lines) {
    asked.rows.push_back({std::string(gbk::Field(line.name)), std::string(gbk::Field(line.price)),
                          std::string(gbk::Cut(gbk::Field(line.quantity), 4)),
                          std::string(gbk::Field(line.amount))});
  }
  if (!lines.empty()) asked.total = gbk::Field(lines[0].total);
  return asked;
}

int AskBill(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  bill = gnVerIsTamsel ? AskCustomerBill() : AskVenueBill();
  view.lDBTotal = int(bill.rows.size());
  return 1;
}

constexpr Column kName = {"品名", 40, 517}, kPrice = {"单价", 519, 810}, kQuantity = {"数量", 814, 990},
                 kAmount = {"小计", 1200, 1240};

void DrawBillRow(const WindowRecord&, Canvas& canvas, int place, int index) {
  const Bill::Row& row = bill.rows[index];
  DrawInColumn(canvas, kName, place, row.name, 36, NameStyle());
  DrawInColumn(canvas, kPrice, place, row.price, 10);
  DrawInColumn(canvas, kQuantity, place, row.quantity);
  canvas.WriteRight(kAmount.right, RowTop(place), gbk::Cut(row.amount, 10), kCellStyle);
}

void DrawBill(const WindowRecord&, Canvas& canvas, HDC) {
  const Column columns[] = {
      {gnVerIsTamsel ? "商品名称" : kName.head, kName.left, kName.right}, kPrice, kQuantity, kAmount};
  DrawStaffNumber(canvas);
  DrawHeads(canvas, columns);
  canvas.Write(53, 554, bill.total.empty() ? "总计:" : "总计  " + bill.total,
               {LanguageFont(1), 20, kSumColour}, 640);
}

constexpr PagedList kBill = {.perPage = kRowsOfPage,
                             .keys = kBillKeys,
                             .DrawPage = DrawBill,
                             .DrawCell = DrawBillRow,
                             .background = PageBackground::kAsItIs};

void DestroyBill(WindowRecord& view) {
  bill = {};
  NewDrinkViewDestroyNormal(view);
}

}  // namespace

void NewDrinkBillViewCreate(WindowRecord& view) {
  if (GetTovelServer()) return TovelDrinkBillViewCreate(view);
  SetUpPagedList(view, kBill, {.Destroy = DestroyBill, .Initialize = AskBill});
}

void NewDrinkBillListViewCreate(WindowRecord& view) {
  if (GetTovelServer()) return TovelDrinkBillViewCreate(view);
  SetUpPagedList(view, kSummary, {.Destroy = NewDrinkViewDestroyNormal, .Initialize = AskSummary});
  UpdateLeftTopSurface("会员");
}

void NewDrinkMemberInfoViewCreate(WindowRecord& view) {
  SetUpPagedList(view, kMember, {.Destroy = NewDrinkViewDestroyNormal, .Initialize = AskMember});
}

}  // namespace ktv
