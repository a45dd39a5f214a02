#include "ktv/cloud/partner_replies.h"

#include <algorithm>
#include <cfloat>
#include <climits>
#include <cmath>
#include <cstdlib>

#include "device/gbk.h"

namespace ktv {

namespace {

constexpr std::string_view kLineEnd = "\r\n";
constexpr size_t kStatus = 0, kMessage = 1, kFirstData = 2;

int NumberIn(const std::string& text) {
  return int(std::clamp<long long>(strtoll(text.c_str(), nullptr, 10), INT_MIN, INT_MAX));
}

// ---- Lists

struct ListShape {
  size_t count = 0, first = 0, stride = 0;  // the field that tells how many, and those of the entries
  size_t guard = 0;                         // an entry needs so many fields behind its first
};

// The last field closes the reply and is never part of a list.
std::vector<size_t> EntriesOf(const TovelAnswer& answer, const ListShape& list, int announced) {
  std::vector<size_t> entries;
  for (size_t at = list.first; at + list.guard + 1 < answer.fields.size() && int(entries.size()) < announced;
       at += list.stride)
    entries.push_back(at);
  return entries;
}

// ---- What makes the result of a reply that is no refusal

int One(TovelAnswer&, const ListShape&) { return 1; }

int List(TovelAnswer& answer, const ListShape& list) {
  const int announced = answer.at().number(list.count);
  answer.entries = EntriesOf(answer, list, announced);
  return announced < 1 ? announced : int(answer.entries.size());
}

int HeadAndList(TovelAnswer& answer, const ListShape& list) {
  List(answer, list);
  return 1;
}

int Withdrawals(TovelAnswer& answer, const ListShape& list) { return std::max(List(answer, list), 0); }

int UncountedList(TovelAnswer& answer, const ListShape& list) {
  answer.entries =
      EntriesOf(answer, list, (int(answer.fields.size()) - int(list.first) - 1) / int(list.stride));
  return int(answer.entries.size());
}

// The groups come first, then their recipes in the same order. A recipe out of that order ends the list.
int GroupsAndRecipes(TovelAnswer& answer, const ListShape& ofGroups) {
  constexpr size_t kMoreThanGroup = 3;
  const TovelFields fields = answer.at();
  const std::vector<size_t> groups = EntriesOf(answer, ofGroups, fields.number(ofGroups.count));
  const ListShape ofRecipes = {ofGroups.count + 1, ofGroups.first + groups.size() * ofGroups.stride,
                               ofGroups.stride + kMoreThanGroup, ofGroups.guard + kMoreThanGroup};
  auto group = groups.begin();
  for (size_t recipe : EntriesOf(answer, ofRecipes, fields.number(ofRecipes.count))) {
    while (group != groups.end() && fields.number(*group) != fields.number(recipe)) ++group;
    if (group == groups.end()) break;
    answer.entries.push_back(recipe);
    answer.groups.push_back(*group);
  }
  // Recipes that were announced and did not come are no empty list.
  answer.answered = !answer.entries.empty() || fields.number(ofRecipes.count) == 0;
  return int(answer.entries.size());
}

int Permission(TovelAnswer& answer, const ListShape&) {
  const int state = answer.at().number(kFirstData);
  return state == 0 ? 1 : state == 1 ? kTovelPaymentWaits : kTovelCannotPay;
}

// Only a written 0 is "paid": neither an empty status nor a word may read as one.
int StateOfOrder(TovelAnswer& answer, const ListShape&) {
  if (answer.text(kStatus) == "0") return 1;
  const int state = answer.at().number(kStatus);
  return state == 1 ? -1 : state;
}

int Length(TovelAnswer& answer, const ListShape&) { return int(answer.text(kFirstData).size()); }

// ---- The operations

struct Operation {
  int number;
  size_t leastFields = 2;
  int (*result)(TovelAnswer&, const ListShape&) = One;
  ListShape list = {};
  bool canRefuse = true;  // its first field is the usual status
};

// Those without a name are known to the partner, but the box has no use for them.
// clang-format off
constexpr Operation kOperations[] = {
    {kTovelSetting, 4},
    {kTovelBindRoom, 12},
    {kTovelStaff, 42},
    {kTovelDrinkTypes, 5, List, {4, 5, 7, 1}},
    {kTovelRecipes, 5, List, {4, 5, 16, 10}},
    {kTovelChooseDrink, 7, HeadAndList, {6, 7, 27, 23}},
    {kTovelTastes, 2, List, {0, 1, 1, 0}, false},
    {kTovelDeliveryGroups, 4, GroupsAndRecipes, {2, 4, 7, 6}},
    {kTovelSetMealGroups, 4, GroupsAndRecipes, {2, 4, 8, 6}},
    {kTovelBill, 25, HeadAndList, {24, 25, 16, 12}},
    {kTovelCallTypes, 5, List, {4, 5, 8, 5}},
    {kTovelOtherRooms, 2, UncountedList, {0, 22, 38, 32}},
    {kTovelRoomState, 47},
    {kTovelHostesses, 5, List, {4, 5, 11, 10}},
    {kTovelHostessCard, 11},
    {kTovelRoomSerial, 4},
    {kTovelComplaintTypes, 3, List, {2, 3, 5, 2}},
    {151, 10},
    {kTovelPayState, 7},
    {kTovelMayPay, 2, Permission},
    {kTovelWithdrawals, 8, Withdrawals, {8, 9, 8, 5}},
    {kTovelStaffCard, 7},
    {kTovelPayOrderNo, 4},
    {kTovelDevices, 5, List, {4, 5, 5, 3}},
    {kTovelWaiters, 11},
    {190, 3, List, {2, 3, 10, 7}},
    {kTovelAlipayOrder, 4},
    {kTovelAlipayState, 2, StateOfOrder, {}, false},
    {kTovelWeChatOrder, 4},
    {kTovelWeChatState, 2, StateOfOrder, {}, false},
    {kTovelCodePicture, 3, Length},
    // A status and a message only
    {kTovelRoomOperation}, {kTovelSettleBill}, {kTovelFreeRoom}, {kTovelOrder}, {kTovelGift}, {kTovelCall},
    {kTovelOnDuty}, {kTovelOffDuty}, {kTovelComplaint}, {kTovelReportPayment}, {kTovelWithdrawForAll},
    {kTovelWithdrawForOne}, {kTovelDropWithdrawal}, {kTovelSubmitWithdrawals}, {kTovelWithdrawalAmount},
    {kTovelRegisterHostess}, {kTovelSaveDevices}, {kTovelSaveWaiters}, {kTovelWithdrawalPayType},
    {149}, {150}, {152}, {153}, {167}, {191},
};
// clang-format on

int HandlerMessage(int number, TovelAnswer& answer) {
  if (answer.fields.size() <= kMessage) return 0;
  const Operation* operation = std::ranges::find(kOperations, number, &Operation::number);
  const bool isKnown = operation != std::end(kOperations);
  if ((!isKnown || operation->canRefuse) && answer.at().number(kStatus) != 0) {
    answer.answered = true;
    answer.refusal = answer.text(kMessage);
    return -1;
  }
  if (!isKnown || answer.fields.size() < operation->leastFields) return 0;
  answer.answered = true;
  return operation->result(answer, operation->list);
}

// Behind the length come the operation, sometimes after a "0", and the fields.
std::vector<std::string> FieldsOf(std::string_view reply, int operation) {
  std::vector<std::string> lines;
  while (!reply.empty()) {
    const size_t end = reply.find(kLineEnd);
    lines.emplace_back(reply.substr(0, end));
    reply.remove_prefix(end == reply.npos ? reply.size() : end + kLineEnd.size());
  }
  if (lines.empty()) return {};
  const auto named = std::find_if(lines.begin() + 1, lines.end(), NumberIn);
  if (named == lines.end() || NumberIn(*named) != operation) return {};
  lines.erase(lines.begin(), named + 1);
  return lines;
}

}  // namespace

const std::string& TovelFields::text(size_t field) const {
  static const std::string none;
  return first + field < all.size() ? all[first + field] : none;
}

std::string TovelFields::text(size_t field, size_t width) const {
  return std::string(gbk::Cut(text(field), width - 1));
}

int TovelFields::number(size_t field) const { return NumberIn(text(field)); }

float TovelFields::amount(size_t field) const {
  const double value = strtod(text(field).c_str(), nullptr);
  return std::isnan(value) ? 0 : float(std::clamp<double>(value, -FLT_MAX, FLT_MAX));
}

TovelAnswer MessageReceived(std::string_view reply, int operation) {
  TovelAnswer answer;
  answer.fields = FieldsOf(reply.substr(0, reply.find('\0')), operation);
  answer.result = HandlerMessage(operation, answer);
  return answer;
}

}  // namespace ktv
