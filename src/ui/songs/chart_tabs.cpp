/*
 * Turns the venue's rankings, sorts or kinds of sound into a row of tab buttons above a chart. The
 * answer is cut to what fits between the margins, laid out from the right edge and drawn into
 * pictures. A button carries no link to its tab: its command holds the place, counted from the
 * right for rankings and sorts and from the left for sounds. Turning a command back into a place
 * therefore needs the number of buttons that were really added.
 */
#include "ui/songs/chart_tabs.h"

#include <algorithm>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/net/query.h"
#include "ktv/template.h"
#include "ui/lists/tab_picture.h"
#include "ui/songs/chart_view.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// The commands set the first limit: kChartTab + 14 ends in 0x3f, so with 15 tabs the bits under
// 0xfff0 stay 0x0030; one more would read as 0x0040, another kind of button. RemoveChartTabs goes
// by the same numbers.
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

// The characters that begin within so many bytes: the last one may reach one byte further.
std::string_view CutBehind(std::string_view text, size_t bytes) {
  const std::string_view fitting = gbk::Cut(text, bytes);
  // One single-byte and five two-byte characters, cut at 10: whole characters fill 9 bytes, so 11
  // are taken and the fifth stays complete.
  return fitting.size() < bytes ? gbk::Cut(text, bytes + 1) : fitting;
}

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

// Ten pixels a byte: a name of 8 bytes takes 80 + 44 = 124.
int WidthOf(const ChartTab& tab) { return 10 * int(tab.name.size()) + kMargin; }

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
  // Finds how many fit, by estimated widths. Nine tabs of 124 fit, the last one beginning at 1240
  // - 1116 = 124; a tenth would pass 118 and ends the loop.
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
    // Of three tabs the rightmost is at place 2: a sound gets kSoundTab + 2, a ranking kChartTab +
    // 0.
    button.dwID = areSounds ? kSoundTab + uint32_t(count - 1 - n) : kChartTab + uint32_t(n);
    button.byAttribute = 1;
    button.wFlags = kLive | kStateFrame | kPressedFrame | kStateFrame >> kHeld;
    button.rcHotspot = {right - width, kTop, right, kTop + kHeight};
    button.hBitmap = TabPicture(tab.name, width, kHeight, n == count - 1, n == 0);
    view.Hotspots().push_back(std::move(button));
    right -= width;
  }
  return count;
}

int ChartTabOf(uint32_t command, int shown) {
  // The subtraction is unsigned: a command below the base wraps to a huge number and fails the
  // comparison too.
  if (command - kSoundTab < uint32_t(shown)) return int(command - kSoundTab);
  return command - kChartTab < uint32_t(shown) ? shown - 1 - int(command - kChartTab) : -1;
}

void RemoveChartTabs(WindowRecord& view) {
  view.Hotspots().remove_if([](const Hotspot& button) {
    return button.dwID - kChartTab < kMostTabs || button.dwID - kSoundTab < kMostSounds;
  });
}

}  // namespace ktv
