// The hostesses of the room, who come and go by their cards; under a second tab, what they withdraw.

#include "ui/services/partner/pages.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

using Fields = std::vector<std::string>;

constexpr int kRows = 7;
constexpr uint32_t kClassMask = 0xFF00, kActionMask = 0xFFF0;
constexpr char kSwipePrompt[] = "请刷卡~", kNetworkError[] = "网络错误!";

enum Tab : int { kAttendance, kWithdrawals, kTabs };
int tab = kAttendance;  // the page opens as it was left

// ---- What both tabs do

void WriteCell(Canvas& canvas, const Column& column, int y, std::string_view text) {
  WriteBetween(canvas, column.left, column.right, y, text, {LanguageFont(1), 18});
}

int TopOfRow(int place) { return 218 + 40 * place; }

// Every row has its number, also an empty one.
void DrawFrame(const WindowRecord& view, Canvas& canvas, std::span<const Column> columns) {
  for (const Column& column : columns) WriteCell(canvas, column, 168, column.head);
  for (int place = 0; place < kRows; ++place)
    WriteCell(canvas, columns[0], TopOfRow(place), std::to_string(PagerOf(view).First() + place + 1));
}

void Reload(WindowRecord& view) {
  view.Initialize();
  RefreshFlatPage(view);
}

// Tells when it is not.
bool IsDone(const TovelAnswer& answer, std::string_view unanswered = kNoContact) {
  if (!answer.done()) KRMessageBox(answer.ReasonOr(unanswered), answer.refusal.empty() ? kNotice : kPrompt);
  return answer.done();
}

KeyLook LookOfTab(const WindowRecord&, int index) {
  return index == tab ? KeyLook::kCurrent : LiveIf(index >= 0 && index < kTabs);
}

void OpenTab(WindowRecord&, int index) {
  tab = index;
  SwitchView(kPartnerHostessView);
}

constexpr ListKey ClassKey(uint32_t id, void (*run)(WindowRecord&, int),
                           KeyLook (*look)(const WindowRecord&, int) = nullptr) {
  return {.id = id, .run = run, .look = look, .mask = kClassMask};
}
constexpr ListKey kPageUp = ClassKey(0x1000, TurnToPreviousPage, GreyedOnFirstPage),
                  kPageDown = ClassKey(0x2000, TurnToNextPage, GreyedOnLastPage),
                  kBack = ClassKey(0x3000, BackToSection), kTabKeys = ClassKey(0x5000, OpenTab, LookOfTab),
                  kHome = ClassKey(0x9000, LeaveDrinks);

// ---- Attendance

constexpr Column kAttendanceColumns[] = {
    {"编号", 0, 190}, {"艺名", 190, 394}, {"上岗时间", 394, 574}, {"结束时间", 574, 754}, {"状态", 754, 914}};
enum AttendanceKey : uint32_t { kComplain = 0x4001, kOnDuty, kRegister, kOffDuty };

struct Attendance {
  std::string roomSerial = {};
  std::vector<TovelGongGuanInfo> hostesses = {};
  int chosen = -1;  // may be an empty row
};
Attendance attendance;
CardHolder swiped(kTovelHostessCard);

int AskAttendance(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  const TovelAnswer serial = AskTovelRoomSerial();
  attendance = {SerialIn(serial)};
  if (serial.done()) {
    attendance.hostesses = GetDataBaseForTovel(kTovelHostesses, {attendance.roomSerial, "0", "0", "", ""})
                               .List<TovelGongGuanInfo>();
  }
  view.lDBTotal = int(attendance.hostesses.size());
  swiped.Forget();
  return 1;
}

void DrawHostess(const WindowRecord&, Canvas& canvas, int place, int index) {
  const TovelGongGuanInfo& hostess = attendance.hostesses[index];
  const std::string texts[] = {hostess.stageName, hostess.onDutyTime, hostess.isOnDuty ? "" : hostess.endTime,
                               hostess.isOnDuty ? "上岗" : "离岗"};
  for (size_t n = 0; n < std::size(texts); ++n)
    WriteCell(canvas, kAttendanceColumns[n + 1], TopOfRow(place), texts[n]);
}

void DrawAttendance(const WindowRecord& view, Canvas& canvas, HDC to) {
  constexpr const char* kStates[] = {"空闲中", "上岗中", "未考勤"};
  constexpr int kFoot = 49;
  DrawFrame(view, canvas, kAttendanceColumns);
  if (!swiped.answer().done()) return;
  const auto card = TovelGongGuanCardInfo::Read(swiped.answer().at());
  const TextStyle style = {LanguageFont(1), 14};
  DrawStaffPhoto(to, view, card.photoNumber, kFoot);
  canvas.Write(1034, 387, "编号:" + card.photoNumber, style, 1144);
  canvas.Write(1144, 387,
               std::string("状态:") + (size_t(card.state) < std::size(kStates) ? kStates[card.state] : ""),
               style, 1244);
}

KeyLook LookOfRow(const WindowRecord& view, int place) {
  return PagerOf(view).First() + place == attendance.chosen ? KeyLook::kCurrent : KeyLook::kLive;
}

void ChooseRow(WindowRecord& view, int place) {
  attendance.chosen = PagerOf(view).First() + place;
  RefreshFlatPage(view);
}

void Complain(WindowRecord&, int) {
  if (size_t(attendance.chosen) < attendance.hostesses.size())
    OpenComplaint(attendance.hostesses[attendance.chosen].number, attendance.roomSerial);
}

template <AttendanceKey key>
void ChangeDuty(WindowRecord& view, int) {
  const std::string card = CardFor(key, kSwipePrompt);
  if (card.empty()) return;
  const TovelAnswer holder = AskCardHolder(kTovelHostessCard, card);
  if (!IsDone(holder, kNetworkError)) return;
  const std::string hostess = TovelGongGuanCardInfo::Read(holder.at()).number;
  const TovelAnswer answer = key == kOnDuty
                                 ? GetDataBaseForTovel(kTovelOnDuty, {hostess, kThisTovelRoom, "", "", ""})
                                 : GetDataBaseForTovel(kTovelOffDuty, {hostess, attendance.roomSerial, ""});
  if (IsDone(answer, kNetworkError)) Reload(view);
}

void Register(WindowRecord&, int) {
  const std::string card = CardFor(kRegister, kSwipePrompt);
  if (!card.empty() &&
      IsDone(GetDataBaseForTovel(kTovelRegisterHostess, {kThisTovelRoom, card}), kNetworkError))
    KRMessageBox("登记成功!", kNotice);
}

constexpr ListKey kAttendanceKeys[] = {kPageUp,
                                       kPageDown,
                                       kBack,
                                       kTabKeys,
                                       kHome,
                                       ClassKey(0, nullptr, NeverPressed),  // the photo's frame
                                       OneKey(kComplain, Complain),
                                       OneKey(kOnDuty, ChangeDuty<kOnDuty>),
                                       OneKey(kRegister, Register),
                                       OneKey(kOffDuty, ChangeDuty<kOffDuty>),
                                       ClassKey(0x4100, ChooseRow, LookOfRow)};

// ---- Withdrawals

constexpr Column kWithdrawalColumns[] = {{"编号", 0, 190}, {"艺名", 190, 487}, {"金额", 555, 629}};
enum WithdrawalKey : uint32_t {
  kForOne = 0x6001,
  kForAll,
  kSubmit,
  kFirstPayType,
  kLess = 0x7010,  // the keys of a line
  kMore = 0x7020,
  kDrop = 0x7030,
  kSendAmount = 0x7040
};
constexpr int kPayTypes = 3, kStep = 100, kMostAmount = 9999;

TovelTiXianInfo withdrawals;  // without lines it has no totals either

bool IsSubmitted() { return withdrawals.submitState == 1; }

int AskWithdrawals(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  const TovelAnswer answer = GetDataBaseForTovel(kTovelWithdrawals, {kThisTovelRoom, "10000", "0"});
  withdrawals = answer.done() ? TovelTiXianInfo::Read(answer) : TovelTiXianInfo{};
  view.lDBTotal = int(withdrawals.lines.size());
  return 1;
}

void DrawWithdrawal(const WindowRecord&, Canvas& canvas, int place, int index) {
  WriteCell(canvas, kWithdrawalColumns[1], TopOfRow(place), withdrawals.lines[index].stageName);
  WriteCell(canvas, kWithdrawalColumns[2], TopOfRow(place),
            std::to_string(withdrawals.lines[index].shownAmount));
}

void DrawWithdrawals(const WindowRecord& view, Canvas& canvas, HDC) {
  constexpr int kWidth = 200;
  DrawFrame(view, canvas, kWithdrawalColumns);
  if (withdrawals.lines.empty()) return;
  const std::string state = IsSubmitted() ? "已提交" : withdrawals.submitState == 0 ? "未提交" : "";
  int left = 50;
  for (const std::string& text :
       {"提现金额:" + std::to_string(withdrawals.amount), "手续费:" + std::to_string(withdrawals.fee),
        "合计金额:" + std::to_string(withdrawals.total), "提交状态:" + state}) {
    canvas.Write(left, 560, text, {LanguageFont(1), 18}, left + kWidth);
    left += kWidth;
  }
}

bool IsLocked() {
  if (IsSubmitted()) KRMessageBox("提现申请已经提交，请联系收银人员", kPrompt);
  return IsSubmitted();
}

// Nothing: there is no card yet, or its holder is not known; that has been told.
std::optional<TovelStaffInfo> Signer(const std::string& card) {
  if (card.empty()) return std::nullopt;
  const TovelAnswer staff = AskTovelStaff(1, card, "");
  return IsDone(staff) ? std::optional(TovelStaffInfo::Read(staff.at())) : std::nullopt;
}

void Send(WindowRecord& view, TovelOperation operation, const Fields& fields) {
  if (IsDone(GetDataBaseForTovel(operation, fields))) Reload(view);
}

void WithdrawForOne(WindowRecord& view, int) {
  const std::string card = IsLocked() ? "" : CardFor(kForOne, kSwipePrompt);
  if (card.empty()) return;
  const TovelAnswer holder = AskCardHolder(kTovelStaffCard, card);
  if (const auto by = IsDone(holder) ? Signer(card) : std::nullopt)
    Send(view, kTovelWithdrawForOne,
         {kThisTovelRoom, TovelStaffCard::Read(holder.at()).number, by->number, by->name});
}

void WithdrawForAll(WindowRecord& view, int) {
  if (const auto by = IsLocked() ? std::nullopt : Signer(CardFor(kForAll, kSwipePrompt)))
    Send(view, kTovelWithdrawForAll, {kThisTovelRoom, by->number, by->name});
}

KeyLook LookOfSubmit(const WindowRecord&, int) {
  return withdrawals.lines.empty() || IsSubmitted() || !gnTovelGongGuanPayType ? KeyLook::kGreyed
                                                                               : KeyLook::kLive;
}

void SubmitWithdrawals(WindowRecord& view, int) {
  if (const auto by = Signer(CardFor(kSubmit, kSwipePrompt)))
    Send(view, kTovelSubmitWithdrawals, {kThisTovelRoom, by->number, by->name, ""});
}

int PayTypeOf(int index) { return index + 2 - int(kFirstPayType & 0xF); }

KeyLook LookOfPayType(const WindowRecord&, int index) {
  const int type = PayTypeOf(index);
  return type < 1 || type > kPayTypes     ? KeyLook::kHidden
         : type == gnTovelGongGuanPayType ? KeyLook::kCurrent
                                          : KeyLook::kLive;
}

void ChoosePayType(WindowRecord& view, int index) {
  if (IsLocked()) return;
  const TovelAnswer answer =
      GetDataBaseForTovel(kTovelWithdrawalPayType, {kThisTovelRoom, std::to_string(PayTypeOf(index))});
  if (!answer.refusal.empty()) KRMessageBox(answer.refusal, kPrompt);
  if (!answer.done()) return;
  gnTovelGongGuanPayType = PayTypeOf(index);
  Reload(view);
}

template <int step>
void ChangeAmount(WindowRecord& view, int index) {
  int& amount = withdrawals.lines[index].shownAmount;
  if (step < 0 ? amount > kStep : amount <= kMostAmount - kStep) amount += step;
  RefreshFlatPage(view);
}

std::optional<TovelStaffInfo> SignerOfLine(WithdrawalKey action, int index) {
  return Signer(CardFor(action + index % kRows + 1, kSwipePrompt));
}

void DropLine(WindowRecord& view, int index) {
  if (const auto by = SignerOfLine(kDrop, index))
    Send(view, kTovelDropWithdrawal, {kThisTovelRoom, withdrawals.lines[index].key, by->number, by->name});
}

// An amount that was not taken is not shown any longer.
void SendAmount(WindowRecord& view, int index) {
  const auto by = SignerOfLine(kSendAmount, index);
  if (!by) return;
  const TovelTiXianItem& line = withdrawals.lines[index];
  const TovelAnswer answer = GetDataBaseForTovel(
      kTovelWithdrawalAmount, {by->number, by->name, "1", line.key, std::to_string(line.shownAmount)});
  Reload(view);
  IsDone(answer);
}

KeyLook UntilSubmitted(const WindowRecord&, int) { return LiveIf(!IsSubmitted()); }
KeyLook OnceChanged(const WindowRecord&, int index) {
  return LiveIf(!IsSubmitted() && withdrawals.lines[index].shownAmount != withdrawals.lines[index].amount);
}
KeyLook LookOfMarker(const WindowRecord& view, int) {
  return PagerOf(view).Pages() > 1 ? KeyLook::kGreyed : KeyLook::kHidden;
}

constexpr ListKey kWithdrawalKeys[] = {kPageUp,
                                       kPageDown,
                                       kBack,
                                       kTabKeys,
                                       kHome,
                                       ClassKey(0x4200, nullptr, LookOfMarker),
                                       OneKey(kForOne, WithdrawForOne),
                                       OneKey(kForAll, WithdrawForAll),
                                       OneKey(kSubmit, SubmitWithdrawals, LookOfSubmit),
                                       ClassKey(0x6000, ChoosePayType, LookOfPayType),
                                       {kLess, ChangeAmount<-kStep>, UntilSubmitted, true, kActionMask, true},
                                       {kMore, ChangeAmount<kStep>, UntilSubmitted, true, kActionMask, true},
                                       {kDrop, DropLine, UntilSubmitted, true, kActionMask},
                                       {kSendAmount, SendAmount, OnceChanged, true, kActionMask}};

constexpr PagedList kLists[kTabs] = {{.perPage = kRows,
                                      .keys = kAttendanceKeys,
                                      .Count = [](WindowRecord&) { swiped.Follow(); },
                                      .DrawPage = DrawAttendance,
                                      .DrawCell = DrawHostess,
                                      .hasCounter = NoCounter,
                                      .pen = ListPen::kTaps},
                                     {.perPage = kRows,
                                      .keys = kWithdrawalKeys,
                                      .DrawPage = DrawWithdrawals,
                                      .DrawCell = DrawWithdrawal,
                                      .hasCounter = NoCounter,
                                      .pen = ListPen::kTaps}};

void Destroy(WindowRecord&) {
  attendance = {};
  withdrawals = {};
}

}  // namespace

void TovelGongGuanViewCreate(WindowRecord& view) {
  SetUpPagedList(view, kLists[tab],
                 {.Destroy = Destroy, .Initialize = tab == kAttendance ? AskAttendance : AskWithdrawals});
}

}  // namespace ktv
