/*
 * Fetches the categories of shows from the ticket service, lays out a tab for them, and picks the
 * shows of the chosen one. A category's place in `categories`, the number inside its tab's command
 * and gnBarleyTypeIndex are one and the same number, so the list and the tabs have to be renewed
 * together, as InitBarleyNetHotSpot does. AskShows reads both the list and the index.
 */
#include "ui/services/offers/categories.h"

#include <algorithm>
#include <string>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/servers.h"
#include "ui/lists/tab_picture.h"
#include "ui/services/offers/offers.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"

namespace ktv {

namespace {

constexpr uint32_t kFirstTab = 0x10291000, kTabStep = 0x1000, kMostTabs = 12;
constexpr int kRight = 1239, kMiddlePiece = 21, kLinePiece = 26;

struct BarleyTypeRecord {
  int32_t key;
  char name[20];
};
static_assert(sizeof(BarleyTypeRecord) == 24);

struct Category {
  int32_t key;  // 0: all
  std::string name;
};
std::vector<Category> categories;

// Copies character by character until the rest starts with "分类", so "音乐会分类" becomes "音乐会"; a name
// without that ending stays whole.
std::string NameOf(const BarleyTypeRecord& record) {
  std::string name;
  std::string_view rest = gbk::Cut(gbk::Field(record.name), sizeof record.name - 1);
  while (!rest.empty() && !rest.starts_with("分类")) name += gbk::Next(rest);
  return name;
}

void AskCategories() {
  const auto records =
      Query<BarleyTypeRecord>(Ask::kCloudSongs, CommandText("GetBarleyNetTypeInfo Ip:%s\r\n\r\n", m_szMyIP));
  DebugLog("ui/categories", __LINE__, "nActorTypeTotal %d\n", int(records.size()));
  categories.clear();
  // An empty answer leaves the list empty, without even the tab for all, and AskShows takes that
  // as having no categories. The tab for all counts towards kMostTabs.
  if (!records.empty()) categories.push_back({0, "全部分类"});
  for (const BarleyTypeRecord& record : records) {
    if (categories.size() < kMostTabs) categories.push_back({record.key, NameOf(record)});
  }
}

}  // namespace

int CategoriesHeight() { return gpPngPic[kMiddlePiece] ? gpPngPic[kMiddlePiece]->mHeight : 44; }

std::optional<int> CategoryOfTab(uint32_t command) {
  // Unsigned on purpose: a command below kFirstTab wraps to a huge number and fails the test.
  // 0x10293000 gives tab 2.
  const uint32_t tab = (command - kFirstTab) / kTabStep;
  return tab < kMostTabs ? std::optional(int(tab)) : std::nullopt;
}

void InitBarleyNetHotSpot(WindowRecord& view) {
  constexpr int kMargin = 44;
  constexpr size_t kLongestName = 12;
  AskCategories();
  view.Hotspots().remove_if([](const Hotspot& button) { return CategoryOfTab(button.dwID).has_value(); });
  const int top = kCategoriesTop - view.rcWindow.top, height = CategoriesHeight();
  const int line = gpPngPic[kLinePiece] ? gpPngPic[kLinePiece]->mWidth : 0;
  int right = kRight;
  // From right to left, so that the last tab ends at kRight. With a name of 8 bytes it is 10 * 8 +
  // 44 = 124 wide and starts at 1115; the others add the dividing line's width.
  for (size_t n = categories.size(); n-- > 0;) {
    const std::string& name = categories[n].name;
    const bool isLast = n + 1 == categories.size();
    const int width = 10 * int(name.size()) + kMargin + (isLast ? 0 : line);
    // What no longer fits ends the loop, so it is the leading tabs that go missing.
    if (right < width) return;
    Hotspot& tab = view.Hotspots().emplace_front();
    tab.dwID = kFirstTab + uint32_t(n) * kTabStep;
    tab.wFlags = kLive | kStateFrame | kPressedFrame | kStateFrame >> kHeld;
    tab.rcHotspot = {right - width, top, right, top + height};
    tab.hBitmap = TabPicture(gbk::Cut(name, kLongestName), width, height, n == 0, isLast);
    right -= width;
  }
}

std::vector<BarleyInfoRecord> AskShows(WindowRecord& view) {
  GetBarleyNetInfo(kReload);
  std::vector<BarleyInfoRecord> shows = std::move(gpBarleyInfo);
  // Asks again if the categories did not come at the start.
  if (categories.empty()) InitBarleyNetHotSpot(view);
  if (categories.empty()) return {};
  // As size_t a negative index is huge, so it too falls back to 0, the tab for all, whose key 0
  // skips the filter below.
  if (size_t(gnBarleyTypeIndex) >= categories.size()) gnBarleyTypeIndex = 0;
  if (const int32_t key = categories[size_t(gnBarleyTypeIndex)].key)
    std::erase_if(shows, [key](const BarleyInfoRecord& show) { return show.category != key; });
  return shows;
}

int KRGetBarleyType(std::string_view name) {
  constexpr std::string_view kNames[] = {"度假休闲", "话剧歌剧", "曲苑杂坛", "体育比赛",
                                         "舞蹈芭蕾", "演唱会",   "音乐会",   "周边商品"};
  // The place in kNames is the number returned, so the order must stay: "体育比赛" is 3.
  const auto found = std::ranges::find(kNames, name);
  return found == std::end(kNames) ? -1 : int(found - kNames);
}

}  // namespace ktv
