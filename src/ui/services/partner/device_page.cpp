// The room's equipment as the partner lists it. Staff count it and send what they have found.

#include <algorithm>

#include "ui/services/drinks/keypads.h"
#include "ui/services/partner/pages.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// Lists the room's equipment in two columns of six rows, lets staff correct the counted numbers
// and sends the full list back after a signature. The list lives in the file-wide devices, fetched
// by Initialize and cleared when the view is destroyed. The plus and minus keys and the number pad
// all change a count through SetCount, which keeps it in range and redraws. Nothing reaches the
// partner until SaveTovelDeviceCheck runs with the signature.
constexpr int kRowsOfColumn = 6, kColumnPitch = 620, kRowWidth = 580, kRowHeight = 46, kRowLight = 197;
// kPrevious and kNext follow as 0xA001 and 0xA002. RowOf tests a range, so the three kinds of row
// keys must stay next to each other, from kBody to kMore.
enum Key : uint32_t { kSubmit = 0xA000, kPrevious, kNext, kBody = 0xA100, kLess = 0xA200, kMore = 0xA300 };
constexpr uint32_t kClassMask = 0xFF00;

std::vector<TovelDeviceItem> devices;

// ---- Drawing

KRPoint CornerOf(int place) {
  // Places run down the first column, then the second: place 7 is column 1, row 1, with its corner
  // at 660, 216.
  return {40 + kColumnPitch * (place / kRowsOfColumn), 170 + kRowHeight * (place % kRowsOfColumn)};
}

// Nothing: it belongs to no row.
std::optional<KRPoint> RowOf(const Hotspot& key) {
  // The low four bits count places from 1, so 0xA208 is the minus key of place 7.
  const uint32_t kind = key.dwID & kClassMask;
  return kind >= kBody && kind <= kMore ? std::optional(CornerOf(int(key.dwID & 0xF) - 1)) : std::nullopt;
}

void DrawDeviceItem(const WindowRecord&, Canvas& canvas, int place, int index) {
  const TovelDeviceItem& device = devices[index];
  const auto [x, y] = CornerOf(place);
  canvas.Write(x + 20, y + 14, canvas.Shortened(device.name, kPlainStyle, 224), kPlainStyle);
  canvas.WriteCentred(x + 264, y + 14, std::to_string(device.standard), kPlainStyle);
  canvas.WriteCentred(x + 501, y + 14, std::to_string(device.counted), kPlainStyle);
  canvas.Write(x + 455, y + 12, "-", {2, 22});
  canvas.Write(x + 536, y + 12, "+", {2, 22});
}

void DrawPage(const WindowRecord& view, Canvas& canvas, HDC to) {
  for (int x : {0, kColumnPitch}) {
    canvas.Write(x + 60, 138, "名称", kPlainStyle);
    canvas.Write(x + 284, 138, "标配数", kPlainStyle);
    canvas.Write(x + 516, 138, "清点数", kPlainStyle);
  }
  for (const Hotspot& key : *view.pHotspot) {
    // Whichever of a row's three keys is pressed, the light covers the full row.
    if (const auto row = RowOf(key); row && key.wState == kPressed)
      LaySkinPicture(to, row->x, row->y, kRowLight, kRowWidth, kRowHeight);
  }
}

// Each key of a row lights up all of it.
void Show(WindowRecord& view, Hotspot* key, int32_t code) {
  const auto corner = key ? RowOf(*key) : std::nullopt;
  // Keys outside the rows take the list's usual way.
  if (!corner) return ShowPagedList(view, key, code);
  // Corners are in the coordinates of the canvas, those of a hotspot start at the window, so its
  // origin is taken off.
  const int x = corner->x - view.rcWindow.left, y = corner->y - view.rcWindow.top;
  Hotspot row;
  row.wFlags = kPressedFrame;
  row.rcHotspot = {x, y, x + kRowWidth, y + kRowHeight};
  ShowPagedList(view, &row, code);
}

// ---- Keys

void SetCount(WindowRecord& view, int index, int64_t count) {
  // A count outside 0 to the standard number is dropped and the old one stays: with 4 of 4
  // counted, plus changes nothing. The menu closes and the page is redrawn either way.
  if (count >= 0 && count <= devices[index].standard) devices[index].counted = int(count);
  CloseTopMenu();
  RefreshFlatPage(view);
}

template <int step>
void Step(WindowRecord& view, int index) {
  // Widened before the step is added, so that the sum can't overflow before SetCount tests it.
  SetCount(view, index, int64_t(devices[index].counted) + step);
}

void TypeCount(WindowRecord& view, int index) {
  const TovelDeviceItem& device = devices[index];
  // The pad starts from the present count, and a negative standard number is raised to 0 as its
  // limit. The view is captured by reference and the index by value, so the view must outlive the
  // pad and the list keep its order.
  AskNumber({device.name, DigitField::Number(device.counted, std::max(device.standard, 0)),
             [&view, index](DigitField& field) { SetCount(view, index, field.Value()); }});
}

// Of a login the partner takes the password alone.
void SaveTovelDeviceCheck(const Signature& by) {
  // Three leading fields, the last of them the number of devices, then four for each device: two
  // devices make 11 fields. The count in front must match what the loop appends.
  std::vector<std::string> fields = {kThisTovelRoom, by.isCard ? by.number : by.password,
                                     std::to_string(devices.size())};
  for (const TovelDeviceItem& device : devices) {
    fields.insert(fields.end(), {device.number, device.name, std::to_string(device.standard),
                                 std::to_string(device.counted)});
  }
  const TovelAnswer answer = GetDataBaseForTovel(kTovelSaveDevices, fields);
  // Closed whatever the answer, before any message is shown.
  CloseTopMenu();
  if (answer.done() || !answer.refusal.empty()) KRMessageBox(answer.ReasonOr("提交成功！"), kPrompt);
}

void Submit(WindowRecord&, int) {
  AskSignature(kSubmit, "请刷卡...", kStaffLoginPopUp, SaveTovelDeviceCheck);
}

constexpr ListKey kKeys[] = {OneKey(kBackKeyId, BackToSection),
                             OneKey(kHomeKey.id, LeaveDrinks),
                             OneKey(kSubmit, Submit, LiveWithRecords),
                             OneKey(kPrevious, TurnToPreviousPage, GreyedOnFirstPage),
                             OneKey(kNext, TurnToNextPage, GreyedOnLastPage),
                             {kBody, TypeCount, nullptr, true, kClassMask},
                             {kLess, Step<-1>, nullptr, true, kClassMask, true},
                             {kMore, Step<1>, nullptr, true, kClassMask, true}};
constexpr PagedList kList = {.perPage = 2 * kRowsOfColumn,
                             .keys = kKeys,
                             .DrawPage = DrawPage,
                             .DrawCell = DrawDeviceItem,
                             .hasCounter = NoCounter,
                             .pen = ListPen::kTaps};

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  // Counts come afresh from the partner, so changes that were not sent are gone when the page is
  // opened again.
  devices = GetDataBaseForTovel(kTovelDevices, {kThisTovelRoom, "0", "0"}).List<TovelDeviceItem>();
  view.lDBTotal = int(devices.size());
  return 1;
}

}  // namespace

void CheckDeviceViewCreate(WindowRecord& view) {
  SetUpPagedList(view, kList,
                 {.Destroy = [](WindowRecord&) { devices.clear(); }, .Initialize = Initialize, .Show = Show});
}

}  // namespace ktv
