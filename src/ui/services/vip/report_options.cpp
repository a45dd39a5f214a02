// The items of a report, to be chosen by a tap each and ordered together.

#include "ui/services/vip/report_options.h"

#include <optional>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/business.h"
#include "ktv/net/servers.h"
#include "ui/lists/pixel_list.h"
#include "ui/services/vip/technicians.h"
#include "ui/services/vip/vip.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

enum Command : uint32_t { kOrder = 2, kClose = 3, kRoomTitle = 4 };
constexpr int kLeft = kVipPopUpPlace.left, kTop = kVipPopUpPlace.top, kRowWidth = 460, kRowHeight = 60,
              kTextSize = 20, kRowPicture = 62;
constexpr char kSerialNo[] = "";  // both orders have a field for it, which the box leaves empty

struct {
  WindowRecord* menu = nullptr;
  std::optional<ReportedHostess> hostess;
  std::vector<bool> chosen;
  MemoryDC rowFrames;  // as it is, and chosen
} report;

WindowRecord& Menu() { return *report.menu; }
bool IsOfRoom() { return Menu().dwTopID == MODULE_TOPMENU_VIPROOMREPORT; }

void ShowList();
PixelList list({.pane = {kLeft + 102, kTop + 170, kLeft + 562, kTop + 455},
                .pitch = 75,
                .gap = 15,
                .grip = {kLeft + 103, kTop + 190, kLeft + 561, kTop + 473},
                .track = {kLeft + 572, kTop + 170, kLeft + 574, kTop + 455},
                .thumb = 150,
                .thumbFrom = 135},
               ShowList);

void ShowList() {
  list.Draw(ContentOf(Menu()));
  ShowContent(Menu(), ContentOf(Menu()), list.Area());
}

void DrawRow(HDC to, int row) {
  const bool isChosen = report.chosen[size_t(row)];
  if (report.rowFrames)
    KRBitBlt(to, 0, 0, kRowWidth, kRowHeight, report.rowFrames.get(), 0, isChosen * kRowHeight);
  const std::string_view text = gbk::Field(Menu().Records<ReportItemRecord>()[size_t(row)].szReportText);
  Canvas(to).Write(kRowWidth / 2 - int(text.size() / 2) * kTextSize / 2, 21, text,
                   {LanguageFont(1), kTextSize, isChosen ? 0xFF1E1E1E : 0xFFD2D2D2}, kRowWidth);
}

Answer<ReportItemRecord> AskHostessReport() {
  return Query<ReportItemRecord>(Ask::kBusiness, CommandText("Get_BarGirlReport STB_IP:%s SerialNO:%s",
                                                             m_szMyIP, report.hostess->serial.c_str()));
}

int Initialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  if (!IsOfRoom() && !report.hostess) {
    KRDebugFunction("ui/report_options", __LINE__, "Vip data error!");
    return 0;
  }
  list.Clear();
  menu.Take(IsOfRoom() ? AskRoomReport() : AskHostessReport());
  report.chosen.assign(size_t(menu.lDBTotal), false);
  list.Fill(menu.lDBTotal, DrawRow);
  return 1;
}

int Draw(WindowRecord& menu, int) {
  IsOfRoom() ? ShowOnly(menu, {kOrder, kClose, kRoomTitle}) : ShowOnly(menu, {kOrder, kClose});
  const HDC content = BeginPopUp(menu);
  if (report.hostess)
    Canvas(content).Write(menu.rcWindow.left + 112, menu.rcWindow.top + 108, report.hostess->name,
                          {LanguageFont(1), kTextSize, 0xFFFFFFFF, true}, kLeft + 616);
  list.Draw(content);
  return 1;
}

void Press(WindowRecord& menu, uint32_t tick, int x, int y) {
  if (!list.PenDown(tick, x, y)) PressButtonAt(menu, x, y);
}

void Release(WindowRecord& menu, uint32_t, int x, int y) {
  const auto tap = list.PenUp(x, y);
  if (!tap) return void(ReleaseButtonAt(menu, x, y));
  report.chosen[size_t(tap->row)].flip();
  list.Repaint(tap->row);
  ShowList();
}

// The answer's box takes the place of the pop-up.
void SendOrder(const std::string& request) {
  const auto reply = QueryOnce<char>(Ask::kBusiness, request);
  CloseTopMenu();
  if (!reply.answered || reply.total < 0) return KRMessageBox("网络错误!", kFailure);
  const std::string_view text(reply.begin(), reply.size());
  KRMessageBox(text.substr(0, text.find('\0')), kSuccess);
}

void Order(WindowRecord& menu) {
  const std::string items = ChosenItems(menu, report.chosen);
  if (IsOfRoom()) return OrderRoomReport(items);
  if (!report.hostess) return ClosePopUp(menu);
  SendOrder(
      CommandText("OrderBarGirlReport STB_IP:%s BarGirlSerialNO:%s StaffSerialNO:%s BarGirlReportInfo:%s",
                  m_szMyIP, report.hostess->serial.c_str(), kSerialNo, items.c_str()));
}

int RunCommand(WindowRecord& menu, uint32_t command) {
  if (command == kOrder) Order(menu);
  if (command == kClose) ClosePopUp(menu);
  return 1;
}

void Destroy(WindowRecord&) {
  list.Clear();
  report = {};
}

void SetUp(WindowRecord& menu, const PopUpFrame& frame, decltype(WindowSlots::Initialize) initialize) {
  report.menu = &menu;
  if (gpPngPic[kRowPicture])
    report.rowFrames.reset(CreateCompatibleDCExFromImage(ghDC, gpPngPic[kRowPicture]));
  SetUpPopUp(menu, frame,
             {.Destroy = Destroy,
              .Initialize = initialize,
              .LBtnUp = Release,
              .LBtnDown = Press,
              .MouseMove = [](WindowRecord&, uint32_t tick, int, int y) { list.PenMove(tick, y); },
              .HandleLBtnUp = RunCommand,
              .Draw = Draw});
}

// Asks for her items, and lists none.
int TopMenuVipAppInitialize(WindowRecord& menu, intptr_t row, intptr_t, intptr_t) {
  report.hostess = ReportedHostessAt(int(row));
  if (report.hostess) menu.Take(AskHostessReport());
  return 1;
}

}  // namespace

Answer<ReportItemRecord> AskRoomReport() {
  return Query<ReportItemRecord>(Ask::kBusiness, CommandText("Get_RoomReport STB_IP:%s  \r\n\r\n", m_szMyIP));
}

std::string ChosenItems(const WindowRecord& window, const std::vector<bool>& chosen) {
  std::string items;
  for (size_t row = 0; row < chosen.size(); ++row) {
    if (chosen[row]) (items += gbk::Field(window.Records<ReportItemRecord>()[row].szReportText)) += ',';
  }
  return items;
}

void OrderRoomReport(const std::string& items) {
  SendOrder(CommandText("OrderRoomReport STB_IP:%s SerialNO:%s RoomReportInfo:%s", m_szMyIP, kSerialNo,
                        items.c_str()));
}

std::optional<ReportedHostess> ReportedHostessAt(int row) {
  const RoomHostessRecord* hostess = HostessAt(row);
  if (!hostess) return {};
  return ReportedHostess{std::string(gbk::Field(hostess->szSerialNo)),
                         std::string(gbk::Field(hostess->szName))};
}

void ReportOptionsCreate(WindowRecord& menu) {
  SetUp(menu, {.place = kVipPopUpPlace, .shadows = {82, 90, 90, 82}}, Initialize);
}

void TopMenuVipAppCreate(WindowRecord& menu) {
  SetUp(menu,
        {.place = {310, 98, 923, 529},
         .backdrop = Backdrop::kPlain,
         .pageAgain = PageAgain::kAsItNeeds,
         .skin = "VipHostessReport.hst",
         .badSkin = "vip roomreport parse FAILED ......"},
        TopMenuVipAppInitialize);
}

void OpenRoomReport() { OpenTopMenu(kVipMenu, {.top = MODULE_TOPMENU_VIPROOMREPORT}); }

void OpenHostessReport(const ReportedHostess* hostess) {
  const auto chosen = hostess ? std::optional(*hostess) : std::nullopt;
  OpenTopMenu(kVipMenu, {.top = MODULE_TOPMENU_VIPBARGIRLREPORT,
                         .beforeCreate = [&](WindowRecord&) { report.hostess = chosen; }});
}

}  // namespace ktv
