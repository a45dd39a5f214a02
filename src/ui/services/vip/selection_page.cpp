// The venue's hostesses as a row of photo cards, to be searched, and opened one by one.

#include <algorithm>
#include <memory>
#include <mutex>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/business_settings.h"
#include "ktv/draw_codes.h"
#include "ktv/net/typed_value.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/lists/band_pen.h"
#include "ui/lists/list_frame.h"
#include "ui/services/vip/photos.h"
#include "ui/services/vip/technicians.h"
#include "ui/services/vip/vip.h"
#include "ui/services/vip/vip_pages.h"
#include "ui/window/buttons.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/krdc.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int kSide = 256, kOnScreen = 5, kWholeCards = 4;
constexpr uint32_t kSearchButton = 0x12000001;
// The low 12 bits of a command. The four above them number a card: 1 to 5 from the left, 6 the one before.
enum Key : uint32_t { kSearch = 1, kCall = 7, kCallAgain = 8, kDetails = 0x113 };
constexpr uint32_t KeyOf(uint32_t command) { return command & 0xFFF; }
enum SearchKind { kEverybody, kByName, kByTelephone, kBySerial };

struct TechnicianRecordOld {
  char szSerialNo[10], szState[10], szLongText[100];
};
static_assert(sizeof(TechnicianRecordOld) == 120);

// The painter's copy of the records, whose states change while it runs.
struct Cards {
  std::mutex lock;
  std::vector<TechnicianRecord> records;
};
std::weak_ptr<Cards> painted;
std::string strSaveVipContent;
bool gnVipIsBack = false;  // a search result is shown: "back" leads to the whole list
int gnVipCurSelItem = 0;   // whose details are open

WindowRecord& View() { return gClientView[kVipSelectView]; }

ColumnBand& Band() {
  static ColumnBand band("hostesses", {.rows = 1,
                                       .left = 40,
                                       .top = 198,
                                       .width = kSide,
                                       .height = kSide,
                                       .pitch = 296,
                                       .slot = kFirstVipSlot,
                                       .places = kVipPlaces,
                                       .before = kVipPlacesBefore,
                                       .fling = {.cap = 60},
                                       .flingStopsAtEnd = true,
                                       .restAtEnd = 216});
  return band;
}

int RowOf(uint32_t command) {
  constexpr int kBeforePage = 6;
  const int card = int(command >> 12 & 15);
  return Band().First() + (card == kBeforePage ? -1 : card - 1);
}

// ---- Cards

HDC BadgeOf(std::string_view state) {
  if (state == "Working") return gVipNewPngDcInfo_st[1].hDC;
  return VipPicture(state == "Free" ? kFreeBadge : state == "Selected" ? kSelectedBadge : kBusyBadge);
}

void PaintCard(HDC to, const TechnicianRecord& record, const PictureWatcher& watcher) {
  constexpr int kBadge = 80, kShadeHeight = 89, kTextTop = 228, kRight = 236, kGap = 8;
  DrawPhoto(to, {0, 0, kSide, kSide}, PhotoOf(record), watcher, Rounding::kSquare);
  LayScaled(to, {0, 0, kBadge, kBadge}, BadgeOf(gbk::Field(record.szState)));
  LayScaled(to, {0, kSide - kShadeHeight, kSide, kShadeHeight}, VipPicture(kShade));
  PhoneAppendMediaQRCircle(to, 0, 0, kSide, kSide, 1);
  const TextStyle style = {LanguageFont(2), 20, 0xFFD2D2D2};
  Canvas canvas(to);
  const int name = canvas.Write(10, kTextTop, gbk::Field(record.szSerialNo), style, 210) + kGap;
  canvas.WriteRight(kRight, kTextTop, canvas.Shortened(gbk::Field(record.szCardText), style, kRight - name),
                    style);
}

void UpdateVIPSelViewDraw(int row) {
  const TechnicianRecord* record = TechnicianAt(row);
  const std::shared_ptr<Cards> cards = painted.lock();
  if (!record || !cards) return;
  {
    std::lock_guard held(cards->lock);
    cards->records[size_t(row)] = *record;
  }
  Band().Repaint(row - Band().First());
}

int Pages() { return (View().lDBTotal + kOnScreen - 1) / kOnScreen; }

// Counted from the end, so that the last cards stand on the last page.
void UpdateVIPPageDraw() {
  DrawPageCounter(Pages() - (View().lDBTotal - Band().First() - 1) / kOnScreen, Pages());
}

// ---- Records

std::vector<TechnicianRecord> AskOldServer() {
  std::vector<TechnicianRecord> records;
  for (const TechnicianRecordOld& old : Query<TechnicianRecordOld>(
           Ask::kVenue,
           CommandText("Get_SearchAllTechnic SerialNO:NULL Name:NULL PinYin:NULL Sex:NULL Height:NULL "
                       "Weight:NULL Age:NULL Three:NULL STB_IP:%s\r\n\r\n",
                       m_szMyIP))) {
    TechnicianRecord& record = records.emplace_back();
    record.id = int32_t(records.size());
    std::ranges::copy(old.szSerialNo, record.szSerialNo);
    std::ranges::copy(old.szState, record.szState);
    std::ranges::copy(old.szLongText, record.szLongText);
  }
  return records;
}

void AskServer(WindowRecord& view, intptr_t kind) {
  if (!gnIsNewVip) return TakeRecords(view, AskOldServer());
  const auto typedFor = [&](SearchKind field) { return kind == field ? strSaveVipContent : ""; };
  view.Take(SearchTechnicians({typedFor(kBySerial), typedFor(kByName), typedFor(kByTelephone)}));
  gnVipIsBack = kind >= kByName && kind <= kBySerial;
}

int VIPSelViewInitialize(WindowRecord& view, intptr_t kind, intptr_t, intptr_t) {
  constexpr int kServiceText = 138, kPageText = 139;
  EndMotions();
  AskServer(view, kind);
  view.SetText(CommandText("%s > %s", UserText(kServiceText), UserText(kPageText)));
  const auto cards = std::make_shared<Cards>();
  std::vector<std::string> photos;
  for (const TechnicianRecord& record : view.Records<TechnicianRecord>()) {
    cards->records.push_back(record);
    photos.push_back(PhotoOf(record));
  }
  ExpectPhotos(photos, kWholeCards);
  painted = cards;
  const auto paint = [cards, watcher = CardWatcher(view)](HDC to, int row) {
    std::unique_lock held(cards->lock);
    const TechnicianRecord record = cards->records[size_t(row)];
    held.unlock();
    PaintCard(to, record, watcher);
  };
  StartVipCards(view, {.columns = view.lDBTotal, .onScreen = kOnScreen, .paint = paint}, UpdateVIPPageDraw);
  return 1;
}

// ---- Drawing

void DrawSearchButton(bool isPressed) {
  const PicDcInfo& frames = gVipNewPngDcInfo_st[0];
  const int height = frames.nHeight / 3;
  if (frames.hDC)
    KRBitBlt(ghScrWithOutBGMemDC, 40, 530, frames.nWidth, height, frames.hDC, 0, isPressed * height);
  UploadAroundCards();
}

int VIPSelViewDraw(WindowRecord& view, int target) {
  if (target == kButtonsOnly) return 0;
  DrawPageCounter(Band().First() / kOnScreen + 1, Pages());
  DrawAroundCards(view);
  DrawSearchButton(false);
  for (Hotspot& button : view.Hotspots())
    if (button.dwID == kSearchButton || KeyOf(button.dwID) == kDetails) SetLive(button);
  return 1;
}

// A skin may make a card's photo a button. Its frames are never drawn: the card is, while she is free.
bool IsCardPicture(const Hotspot& button) {
  constexpr uint32_t kCardPicture = 0x11000112, kCardBits = 0xF000;
  return (button.dwID & ~kCardBits) == kCardPicture;
}

void ShowCardPicture(WindowRecord& view, int row) {
  const TechnicianRecord* record = TechnicianAt(row);
  if (record && gbk::Field(record->szState) == "Free") UpdateVIPSelViewDraw(row);
  ShowCardPage(view, nullptr, kShowAgain);
}

void VIPSelViewShow(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button && IsCardPicture(*button)) return ShowCardPicture(view, RowOf(button->dwID));
  if (button && button->dwID == kSearchButton) DrawSearchButton(button->wState == kPressed);
  if (!button && code == kShowChosenCard) UpdateVIPSelViewDraw(gnVipCurSelItem);
  ShowCardPage(view, button, code);
}

// ---- Commands

void Search(const char* typed) {
  constexpr size_t kShortestTelephone = 7;
  strSaveVipContent = TypedValue(typed);
  CloseSpellingKeyboard();
  const bool isNumber = strSaveVipContent.find_first_not_of("0123456789") == std::string::npos;
  ReloadPage(View(), !isNumber                                       ? kByName
                     : strSaveVipContent.size() < kShortestTelephone ? kBySerial
                                                                     : kByTelephone);
}

void CallAt(WindowRecord& view, int row) {
  TechnicianRecord* record = TechnicianAt(row);
  if (!record) return;
  Call(*record, Ask::kVenue);
  UpdateVIPSelViewDraw(row);
  view.Show();
}

void OpenDetails(int row) {
  if (!TechnicianAt(row)) return;
  gnVipCurSelItem = row;
  const auto refuseWithoutRecord = [](WindowRecord& menu) {
    if (menu.lDBTotal > 0) return;
    CloseTopMenu();
    KRMessageBox("当前佳丽信息已修改，请返回后重试!", kFailure);
  };
  OpenTopMenu(kVipMenu,
              {.top = MODULE_TOPMENU_VIPDETAIL, .userData = row, .afterInitialize = refuseWithoutRecord});
}

void TurnPage(WindowRecord& view, int direction) {
  if (direction < 0 || !Band().OnLastPage()) Band().Scroll(direction * kOnScreen);
  view.Show();
}

int VIPSelViewHandleLBtnUp(WindowRecord& view, uint32_t command) {
  const uint32_t key = KeyOf(command);
  if (command == kVipPrevious || command == kVipNext)
    TurnPage(view, command == kVipNext ? 1 : -1);
  else if (command == kVipLogOut)
    LeavePage();
  else if (command == kHomeCommand)
    LeaveForFirstPage();
  else if (key == kVipBack || key == kVipPrevious || key == kVipNext)
    gnVipIsBack ? ReloadPage(view, kEverybody) : BackToVipMain();
  else if (key == kSearch)
    OpenSpellingKeyboard(kVipSpellMenu, {.confirmed = Search});
  else if (key == kCall || key == kCallAgain)
    CallAt(view, RowOf(command));
  else if (key == kDetails)
    OpenDetails(RowOf(command));
  return 1;
}

constexpr BandPen kPen = {.band = Band,
                          .top = 144,
                          .bottom = 556,
                          .itemsTop = 150,
                          .itemsBottom = 530,
                          .flingMessage = DRAWMSG_VIPMOVE};

// Cards that all have room stand still.
void VIPSelViewMouseMove(WindowRecord& view, uint32_t tick, int x, int y) {
  if (view.lDBTotal > kWholeCards) BandMouseMove(kPen, view, tick, x, y);
}

}  // namespace

void VIPSelViewCreate(WindowRecord& view) {
  SetUpVipCardPage(view, Band(),
                   {.Initialize = VIPSelViewInitialize,
                    .Press = ClientViewPressShell,
                    .HandleLBtnUp = VIPSelViewHandleLBtnUp,
                    .Draw = VIPSelViewDraw,
                    .Show = VIPSelViewShow,
                    .Proc = ViewWindowProcNormal,
                    .Counts = CountsAmong<~0u, kVipPrevious, kVipNext>});
  UseBandPen<kPen>(view.on);
  view.on.MouseMove = VIPSelViewMouseMove;
  view.lPageSize = kWholeCards;
}

}  // namespace ktv
