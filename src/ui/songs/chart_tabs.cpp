#include "ui/songs/chart_tabs.h"

#include <algorithm>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/net/query.h"
#include "ktv/template.h"
#include "ui/songs/chart_view.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/cut_text.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr size_t kMostTabs = 15, kMostSounds = 48, kLongestName = 24, kLongestSound = 10;
constexpr int kRight = 1240, kLeft = 118, kTop = 30, kHeight = 40, kMargin = 44;

struct [[gnu::packed]] RankTypeRecord {
  int32_t unused, id;
  char name[24];
};
static_assert(sizeof(RankTypeRecord) == 32);

struct [[gnu::packed]] MediaSubTypeRecord {
  int32_t nMediaTypeID, nMediaSubTypeID;
  char szMediaSubTypeName[24];
  char szMediaSubTypeFileName[64], szMediaSubTypeInfo[128];
};
static_assert(sizeof(MediaSubTypeRecord) == 224);

std::vector<ChartTab> AskSorts(const std::string& question) {
  std::vector<ChartTab> tabs;
  for (const auto& sort : Query<MediaSubTypeRecord>(Ask::kVenue, question))
    tabs.push_back(
        {std::string(gbk::Field(sort.szMediaSubTypeName)), sort.nMediaTypeID, sort.nMediaSubTypeID});
  return tabs;
}

std::vector<ChartTab> AskRankings() {
  const std::string question =
      gnThemeSelectID >= 1 && !gnNewModuleType
          ? CommandText("GetSelectedTemplateNewRankTypeInfo ModuleID:%d TemplateID:%d Ver:%d\r\n\r\n",
                        int(gnCurModuleID), int(gnThemeSelectID), 1)
          : CommandText("GetNewRankTypeInfo ModuleID:%d\r\n\r\n", int(gnCurModuleID));
  std::vector<ChartTab> tabs;
  for (const auto& ranking : Query<RankTypeRecord>(Ask::kVenue, question))
    tabs.push_back({std::string(gbk::Field(ranking.name)), ranking.id, 0});
  return tabs;
}

// ---- Pictures

int WidthOf(const ChartTab& tab) { return 10 * int(tab.name.size()) + kMargin; }

void Lay(HDC to, int x, int y, int width, const KRImage* picture) {
  if (!picture || width <= 0) return;
  MemoryDC from{CreateCompatibleDCExFromImage(ghDC, picture)};
  if (from)
    KRBitBltEx(to, x, y, width, kHeight, 49, from.get(), 0, 0, picture->mWidth, picture->mHeight, to, x, y,
               width, kHeight, 0, 0);
}

// One frame below the other: normal, pressed, chosen. The row of tabs has a cap at each end.
Picture TabPicture(const ChartTab& tab, int width, bool isFirst, bool isLast) {
  enum { kLeftCap = 20, kMiddle, kRightCap, kLine = 26 };
  HDC frames = CreateCompatibleDCEx(ghDC, width, 3 * kHeight);
  if (!frames) return {};
  Canvas canvas(frames);
  const int font = LanguageFont(1);
  for (int n = 0; n < 3; ++n) {
    const KRImage* const* pictures = gpPngPic + (n == 2 ? 3 : 0);  // the chosen ones follow
    const int y = n * kHeight;
    const KRImage *before = isFirst ? pictures[kLeftCap] : gpPngPic[kLine],
                  *after = isLast ? pictures[kRightCap] : nullptr;
    const int left = before ? before->mWidth : 0, right = after ? after->mWidth : 0;
    Lay(frames, 0, y, left, before);
    Lay(frames, left, y, width - left - right, pictures[kMiddle]);
    Lay(frames, width - right, y, right, after);
    const int size = n == 1 ? 18 : 20;
    canvas.WriteCentred(width / 2, y + (kHeight - size) / 2 - 1, tab.name,
                        {font, size, n == 2 ? 0xffffffff : 0xffa0a0a0});
  }
  return OwnPicture(frames);
}

}  // namespace

std::vector<ChartTab> AskChartTabs(uint32_t page) {
  if (page == kThemeSongsPage)
    return AskSorts(
        CommandText("GetMediaSubTypeInfo MediaTypeID:%d Ver:%d\r\n\r\n", int(gnCurThemeSongType), 1));
  if (page == kSoundChartPage) return AskSorts("GetAudioTypeInfo\r\n\r\n");
  if (page == kChartsPage && gnCurModuleID) return AskRankings();
  return {};
}

int AddChartTabs(WindowRecord& view, const std::vector<ChartTab>& tabs) {
  std::vector<ChartTab> shown;
  const bool areSounds = view.dwModuleID == kSoundChartPage;
  for (int left = kRight; const ChartTab& tab : tabs) {
    ChartTab fitting = tab;
    if (areSounds) fitting.name = CutBehind(tab.name, kLongestSound);
    if (fitting.name.size() > kLongestName) fitting.name = Shorten(tab.name, kLongestName - 2);
    left -= WidthOf(fitting);
    if (left < kLeft || shown.size() == (areSounds ? kMostSounds : kMostTabs)) break;
    shown.push_back(std::move(fitting));
  }
  const int count = int(shown.size());
  int right = kRight;
  for (int n = 0; n < count; ++n) {
    const ChartTab& tab = shown[size_t(count - 1 - n)];
    const int width =
        areSounds ? Canvas(ghScrMemDC1).Width(tab.name, {LanguageFont(1), 20}) + kMargin : WidthOf(tab);
    Hotspot button;
    button.dwID = areSounds ? kSoundTab + uint32_t(count - 1 - n) : kChartTab + uint32_t(n);
    button.byAttribute = 1;
    button.wFlags = kLive | kStateFrame | kPressedFrame | kStateFrame >> kHeld;
    button.rcHotspot = {right - width, kTop, right, kTop + kHeight};
    button.hBitmap = TabPicture(tab, width, n == count - 1, n == 0);
    view.Hotspots().push_back(std::move(button));
    right -= width;
  }
  return count;
}

int ChartTabOf(uint32_t command, int shown) {
  if (command - kSoundTab < uint32_t(shown)) return int(command - kSoundTab);
  return command - kChartTab < uint32_t(shown) ? shown - 1 - int(command - kChartTab) : -1;
}

void RemoveChartTabs(WindowRecord& view) {
  view.Hotspots().remove_if([](const Hotspot& button) {
    return button.dwID - kChartTab < kMostTabs || button.dwID - kSoundTab < kMostSounds;
  });
}

}  // namespace ktv
