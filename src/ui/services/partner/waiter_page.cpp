// Who serves the room, as the partner has it: the number of guests, three hostesses and a waiter.

#include <algorithm>

#include "ui/services/drinks/keypads.h"
#include "ui/services/partner/pages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

using Registration = TovelWaiterRegistInfo;

enum Key : uint32_t { kAddHostess = 0xB001, kAddWaiter, kGuests, kName = 0xB100 };
constexpr int kFirstFree = -1, kMostGuests = 999;
constexpr char kSwipePrompt[] = "请刷卡...";

Registration room;
bool isKnown = false;  // else a save would write over what the partner holds
CardHolder swiped(kTovelStaffCard);

// A refusal may mean that nobody has been registered yet.
void Load() {
  const TovelAnswer answer = GetDataBaseForTovel(kTovelWaiters, {kThisTovelRoom});
  room = answer.done() ? Registration::Read(answer.at()) : Registration{};
  isKnown = answer.answered;
}

bool MayChange() {
  if (!isKnown) Load();
  if (!isKnown) KRMessageBox(kNoContact, kNotice);
  return isKnown;
}

void SaveTovelWaiterRegist(WindowRecord& view) {
  std::vector<std::string> fields = {kThisTovelRoom, std::to_string(room.guests)};
  for (const Registration::Person& person : room.staff)
    fields.insert(fields.end(), {person.number, person.name});
  const TovelAnswer answer = GetDataBaseForTovel(kTovelSaveWaiters, fields);
  Load();
  RefreshFlatPage(view);
  if (!answer.refusal.empty()) KRMessageBox(answer.refusal, kPrompt);
}

// ---- Drawing

void DrawCardHolder(const WindowRecord& view, Canvas& canvas, HDC to) {
  constexpr int kFoot = 62;
  const TovelStaffCard card = TovelStaffCard::Read(swiped.answer().at());
  const TextStyle style = {LanguageFont(1), 14};
  DrawStaffPhoto(to, view, card.photoNumber, kFoot);
  canvas.Write(1034, 380, "编号:" + card.photoNumber, style, 1144);
  canvas.Write(1144, 380, canvas.Shortened("组别:" + card.group, style, 100), style, 1244);
  canvas.Write(1034, 400, canvas.Shortened("艺名:" + card.stageName, style, 210), style, 1244);
}

void DrawPage(const WindowRecord& view, Canvas& canvas, HDC to) {
  constexpr const char* kLabels[] = {"客人人数:", "值台公主1:", "值台公主2:", "值台公主3:", "服务生:"};
  for (int row = 0; row < int(std::size(kLabels)); ++row) {
    const int y = 189 + 56 * row;
    canvas.Write(80, y, kLabels[row], kPlainStyle, 185);
    WriteBetween(canvas, 185, 451, y, row == 0 ? std::to_string(room.guests) : room.staff[row - 1].name,
                 kPlainStyle);
  }
  if (swiped.answer().done()) DrawCardHolder(view, canvas, to);
}

// ---- Keys

int PlaceOfNumber(std::string_view number) {
  return int(std::ranges::find(room.staff, number, &Registration::Person::number) - room.staff.begin());
}

bool HasFreeHostessPlace() { return PlaceOfNumber("") < Registration::kHostesses; }

void RegistTovelWaiter(WindowRecord& view, int place) {
  if (!MayChange()) return;
  if (PlaceOfNumber(gpTovelStaff->number) < int(room.staff.size()))
    return KRSecondaryMessageBox("此员工已登记，不可重复登记", kPrompt);
  if (place != kFirstFree || HasFreeHostessPlace())
    room.staff[place == kFirstFree ? PlaceOfNumber("") : place] = {gpTovelStaff->number, gpTovelStaff->name};
  CloseTopMenu();
  SaveTovelWaiterRegist(view);
}

void Register(WindowRecord& view, uint32_t key, std::string_view prompt, int place) {
  AskSignature(key, prompt, kStaffLoginPopUp, [&view, place](const Signature& by) {
    if (FindStaff(by))
      RegistTovelWaiter(view, place);
    else if (by.isCard)
      KRMessageBox("未找到员工信息", kPrompt);
  });
}

void AddHostess(WindowRecord& view, int) {
  if (HasFreeHostessPlace()) return Register(view, kAddHostess, kSwipePrompt, kFirstFree);
  if (!GetTovelCardIdNo().empty()) KRMessageBox("值台公主已登记满\t修改值台公主请直接点击公主名", kPrompt);
}

void AddWaiter(WindowRecord& view, int) { Register(view, kAddWaiter, kSwipePrompt, Registration::kWaiter); }

KeyLook LiveIfTaken(const WindowRecord&, int place) {
  return LiveIf(place >= 0 && place < Registration::kHostesses && !room.staff[place].number.empty());
}

void ReplaceHostess(WindowRecord& view, int place) {
  Register(view, kName + place + 1, "请刷卡修改公主" + std::to_string(place + 1) + "...", place);
}

void TypeGuests(WindowRecord& view, int) {
  AskNumber({"客人人数", DigitField::Number(room.guests, kMostGuests), [&view](DigitField& field) {
               if (!MayChange()) return;
               room.guests = field.Value();
               SaveTovelWaiterRegist(view);
             }});
}

constexpr ListKey kKeys[] = {OneKey(0, nullptr, NeverPressed),  // the photo's frame
                             OneKey(kBackKeyId, BackToSection),
                             OneKey(kHomeKey.id, LeaveDrinks),
                             OneKey(kAddHostess, AddHostess),
                             OneKey(kAddWaiter, AddWaiter),
                             OneKey(kGuests, TypeGuests),
                             {.id = kName, .run = ReplaceHostess, .look = LiveIfTaken, .mask = 0xFFF0}};
constexpr PagedList kPage = {.keys = kKeys,
                             .Count = [](WindowRecord&) { swiped.Follow(); },
                             .DrawPage = DrawPage,
                             .pen = ListPen::kTaps};

int Initialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  Load();
  swiped.Forget();
  return 1;
}

}  // namespace

void WaiterRegistViewCreate(WindowRecord& view) { SetUpPagedList(view, kPage, {.Initialize = Initialize}); }

}  // namespace ktv
