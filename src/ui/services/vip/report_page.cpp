// The room's report as a page: its items twelve at a time, each to be chosen or cleared.

#include <vector>

#include "device/gbk.h"
#include "device/log.h"
#include "ui/lists/paged_list.h"
#include "ui/services/vip/report_options.h"
#include "ui/services/vip/vip.h"
#include "ui/services/vip/vip_pages.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/page_slides.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv {

namespace {

constexpr int kColumns = 4, kOnPage = 12;
constexpr KMRect kItems = {28, 230, 1214, 320};
constexpr uint32_t kKindAndSub = 0xFFF00;

std::vector<bool> chosen;

void Toggle(WindowRecord& view, int item) {
  if (size_t(item) >= chosen.size()) return;
  chosen[size_t(item)].flip();
  RefreshFlatPage(view);
}

template <bool isChosen>
KeyLook LiveWhere(const WindowRecord&, int item) {
  return LiveIf(size_t(item) < chosen.size() && chosen[size_t(item)] == isChosen);
}

template <int step>
void Turn(WindowRecord& view, int) {
  if (view.lDBTotal <= kOnPage) return;
  view.lCurData = PagerOf(view).Around(step);
  view.Draw(step);
  const auto [x, y, w, h] = kItems;
  const HDC shown = ghScrWithOutBGMemDC, coming = PageContext(step);
  step == kNextPage ? KM_RIGHTTOLEFT_VIP({ghScrMemDC1, shown, x, y, w, h, coming, x, y, w, h})
                    : KM_LEFTTORIGHT_VIP({ghScrMemDC1, coming, x, y, w, h, shown, x, y, w, h});
  RefreshFlatPage(view);
}

constexpr ListKey kKeys[] = {
    {0x000, Toggle, LiveWhere<false>, true, kKindAndSub},
    {0x100, Toggle, LiveWhere<true>, true, kKindAndSub},
    {0x200, Toggle, nullptr, true, kKindAndSub},
    {.id = 0x1000, .run = Turn<kPreviousPage>, .look = LiveWithRecords, .counts = true},
    {.id = 0x2000, .run = Turn<kNextPage>, .look = LiveWithRecords, .counts = true},
    {0x3000, [](WindowRecord&, int) { BackToVipMain(); }},
    {0x41000, [](WindowRecord& view, int) { OrderRoomReport(ChosenItems(view, chosen)); }, LiveWithRecords},
};

void DrawTitles(const WindowRecord& view, Canvas& canvas, HDC) {
  canvas.Write(54, view.rcWindow.top + 18, view.czNavigation, {LanguageFont(1), 18});
  canvas.Write(72, view.rcWindow.top + 55, "房台报告选项", {LanguageFont(1), 40}, 524);
}

void DrawItem(const WindowRecord& view, Canvas& canvas, int place, int item) {
  const int x = view.rcWindow.left + 115 + 295 * (place % kColumns);
  canvas.Write(x, view.rcWindow.top + 155 + 138 * (place / kColumns),
               gbk::Field(view.Records<ReportItemRecord>()[size_t(item)].szReportText), {LanguageFont(1), 30},
               x + 180);
}

constexpr PagedList kList = {.perPage = kOnPage,
                             .keys = kKeys,
                             .DrawPage = DrawTitles,
                             .DrawCell = DrawItem,
                             .pen = ListPen::kSwipes,
                             .strip = {kItems.x, kItems.y, kItems.x + kItems.w, kItems.y + kItems.h}};

int VIPRoomreportViewInitialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  view.Take(AskRoomReport());
  view.SetText("服务 > VIP贵宾 > 房台报告");
  chosen.clear();
  for (const ReportItemRecord& item : view.Records<ReportItemRecord>()) chosen.push_back(item.nChosen == 1);
  return 1;
}

}  // namespace

void VIPRoomreportViewCreate(WindowRecord& view) {
  view.rcWindow = {0, 80, kPanelWidth, 610};
  view.pHotspot.reset();
  if (!LoadHotspots("VipRoomReport.hst", view, 0))
    KRDebugFunction("ui/report_page", __LINE__, "vip roomreport parse FAILED ......");
  SetUpPagedList(view, kList, {.Initialize = VIPRoomreportViewInitialize});
}

}  // namespace ktv
