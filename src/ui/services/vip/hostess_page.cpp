// The hostesses of this room on a wall of two rows: each can be reported on, and taken off her work.

#include <memory>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/business_settings.h"
#include "ktv/draw_codes.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/lists/band_pen.h"
#include "ui/lists/card_wall.h"
#include "ui/services/vip/photos.h"
#include "ui/services/vip/report_options.h"
#include "ui/services/vip/technicians.h"
#include "ui/services/vip/vip.h"
#include "ui/services/vip/vip_pages.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/krdc.h"

namespace ktv {

namespace {

constexpr int kLeft = 40, kTop = 181, kRows = 2, kColumns = 4, kOnPage = kRows * kColumns;
constexpr int kCardWidth = 373, kCardHeight = 156, kRowPitch = 177, kPhoto = 122;

// A card's two buttons. Bits 12 to 15 number the card: 1 to 8 on the page, 9 and 10 the column before it.
enum CardKey : uint32_t { kReport = 0x11000023, kBadge = 0x11000024 };
constexpr uint32_t kCardBits = 0xF000, kFirstCard = 0x1000;
constexpr uint32_t KeyOf(uint32_t command) { return command & ~kCardBits; }
constexpr bool IsOfCard(uint32_t command) { return KeyOf(command) == kReport || KeyOf(command) == kBadge; }

SharedInt pressedRow{-1}, pressedKey{0};

WindowRecord& View() { return gClientView[kVipHostessView]; }

ColumnBand& Band() {
  static ColumnBand band("room hostesses", {.rows = kRows,
                                            .left = kLeft,
                                            .top = kTop,
                                            .width = kCardWidth,
                                            .height = kRowPitch + kCardHeight,
                                            .pitch = kCardWidth,
                                            .slot = kFirstVipSlot,
                                            .places = kVipPlaces,
                                            .before = kVipPlacesBefore,
                                            .fling = kCardsFling,
                                            .restAtEnd = 343});
  return band;
}

int RowOf(uint32_t command) {
  const int card = int((command & kCardBits) / kFirstCard) - 1;
  return Band().First() * kRows + (card < kOnPage ? card : card - kOnPage - kRows);
}

bool IsWorking(const RoomHostessRecord& hostess) { return gbk::Field(hostess.szState) == "Working"; }

bool HasButton(uint32_t command) {
  const RoomHostessRecord* hostess = HostessAt(RowOf(command));
  return hostess && (KeyOf(command) == kReport || IsWorking(*hostess));
}

// ---- Cards

struct Wall {
  std::vector<RoomHostessRecord> records;
  Hotspot report, badge;  // of the first card, placed within it
  PictureWatcher watcher;
};

Hotspot ButtonOfCards(WindowRecord& view, CardKey key) {
  const Hotspot* first = view.Find(key | kFirstCard);
  if (!first) return {};
  Hotspot button = *first;
  const KRRect place = PlaceOf(view, first->rcHotspot);
  button.rcHotspot = {place.left - kLeft, place.top - kTop, place.right - kLeft, place.bottom - kTop};
  return button;
}

void PaintButton(HDC to, int top, const Hotspot& button, int row) {
  if (!button.hBitmap) return;
  const KRRect& at = button.rcHotspot;
  const int height = at.bottom - at.top;
  const bool isPressed = pressedRow == row && uint32_t(pressedKey) == KeyOf(button.dwID);
  KRBitBlt(to, at.left, top + at.top, at.right - at.left, height, button.hBitmap.get(), 0,
           FrameOf(button, isPressed ? kPressed : kNormal) * height);
}

void PaintCard(HDC to, const Wall& wall, int row) {
  constexpr int kTextLeft = 132, kLongestLine = 20;
  const RoomHostessRecord& hostess = wall.records[size_t(row)];
  const int top = row % kRows * kRowPitch;
  PaintButton(to, top, wall.report, row);
  if (IsWorking(hostess)) PaintButton(to, top, wall.badge, row);
  DrawPhoto(to, {0, top, kPhoto, kPhoto}, gbk::Field(hostess.szPhotoName), wall.watcher, Rounding::kSmall);
  Canvas canvas(to);
  const auto write = [&](int y, const char* label, std::string_view value, const TextStyle& style) {
    canvas.Write(kTextLeft, top + y, Shorten(label + std::string(value), kLongestLine), style, kCardWidth);
  };
  const TextStyle small = {LanguageFont(2), 16, 0xFF787878};
  write(0, "姓  名: ", gbk::Field(hostess.szName), {LanguageFont(2), 20, 0xFFD2D2D2});
  write(26, "编  号: ", gbk::Field(hostess.szSerialNo), small);
  write(50, "佳丽组: ", gbk::Field(hostess.szGroup), small);
  write(74, "类  别: ", gbk::Field(hostess.szKind), small);
}

// ---- Records

void AskServer(WindowRecord& view) {
  if (gnIsNewVip)
    return view.Take(Query<RoomHostessRecord>(
        Ask::kBusiness, CommandText("Get_RoomBarGirlOrState STB_IP:%s\r\n\r\n", m_szMyIP)));
  std::vector<RoomHostessRecord> records;
  for (const RoomHostessRecordOld& old : Query<RoomHostessRecordOld>(
           Ask::kBusiness, CommandText("Get_RoomBarGirl STB_IP:%s\r\n\r\n", m_szMyIP)))
    records.push_back({old, "Selected"});
  TakeRecords(view, records);
}

int VIPRoomGirlViewInitialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  EndMotions();
  AskServer(view);
  view.SetText("VIP > 技师查询");
  pressedRow = -1;
  const auto records = view.Records<RoomHostessRecord>();
  std::vector<std::string> photos;
  for (const RoomHostessRecord& hostess : records) photos.emplace_back(gbk::Field(hostess.szPhotoName));
  ExpectPhotos(photos, kOnPage);
  const auto wall = std::make_shared<const Wall>(Wall{{records.begin(), records.end()},
                                                      ButtonOfCards(view, kReport),
                                                      ButtonOfCards(view, kBadge),
                                                      CardWatcher(view)});
  const auto paint = [wall](HDC to, int column) {
    const int end = std::min((column + 1) * kRows, int(wall->records.size()));
    for (int row = column * kRows; row < end; ++row) PaintCard(to, *wall, row);
  };
  StartVipCards(view, {.columns = (view.lDBTotal + kRows - 1) / kRows, .onScreen = kColumns, .paint = paint},
                [] { DrawWallCounter(Band()); });
  return 1;
}

// ---- Drawing

int VIPRoomGirlViewDraw(WindowRecord& view, int target) {
  if (target == kButtonsOnly) return 1;
  DrawWallCounter(Band());
  DrawAroundCards(view);
  return 1;
}

void VIPRoomGirlViewShow(WindowRecord& view, Hotspot* button, int32_t code) {
  if (!button || !IsOfCard(button->dwID)) return ShowCardPage(view, button, code);
  const int row = RowOf(button->dwID);
  pressedRow = button->wState == kPressed ? row : -1;
  pressedKey = int(KeyOf(button->dwID));
  Band().Repaint(row / kRows - Band().First());
  ShowCardPage(view, nullptr, kShowAgain);
}

// ---- Commands

void OfferCardButtons(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots())
    if (IsOfCard(button.dwID)) SetLiveIf(button, HasButton(button.dwID));
}

void Report(int row) {
  const auto hostess = ReportedHostessAt(row);
  OpenHostessReport(hostess ? &*hostess : nullptr);
}

void AskToEndWork(int row) {
  if (!(gnVipPower & kMayTakeOffDuty)) return KRMessageBox("无此权限", kFailure);
  OpenTopMenu(kVipCancelWorkMenu, {.userData = row});
}

void TurnPage(WindowRecord& view, int direction) {
  if (view.lDBTotal <= kOnPage || (direction > 0 && Band().OnLastPage())) return;
  Band().TurnToPageStart(direction);
  view.Show();
}

// The room's list can't be searched: whatever was typed, it is asked for anew.
void Search(const char*) {
  CloseSpellingKeyboard();
  ReloadPage(View());
}

int VIPRoomGirlViewHandleLBtnUp(WindowRecord& view, uint32_t command) {
  constexpr uint16_t kSearch = 1;  // the skin's button for the selection page, hidden here
  if (uint16_t(command) == kSearch) OpenSpellingKeyboard(kVipSpellMenu, {.confirmed = Search});
  if (KeyOf(command) == kReport) Report(RowOf(command));
  if (KeyOf(command) == kBadge) AskToEndWork(RowOf(command));
  if (command == kVipPrevious || command == kVipNext) TurnPage(view, command == kVipNext ? 1 : -1);
  if (command == kVipBack) BackToVipMain();
  if (command == kVipLogOut) LeavePage();
  if (command == kHomeCommand) LeaveForFirstPage();
  return 1;
}

constexpr BandPen kPen = {.band = Band,
                          .top = 165,
                          .bottom = 525,
                          .itemsTop = 154,
                          .itemsBottom = 534,
                          .flingMessage = DRAWMSG_VIEWPAGEMOVE,
                          .beforePress = OfferCardButtons};

}  // namespace

void VIPRoomGirlViewCreate(WindowRecord& view) {
  SetUpVipCardPage(view, Band(),
                   {.Initialize = VIPRoomGirlViewInitialize,
                    .HandleLBtnUp = VIPRoomGirlViewHandleLBtnUp,
                    .Draw = VIPRoomGirlViewDraw,
                    .Show = VIPRoomGirlViewShow,
                    .Counts = CountsAmong<~0u, kVipPrevious, kVipNext>});
  UseBandPen<kPen>(view.on);
  view.lPageSize = kOnPage;
}

}  // namespace ktv
