/*
 * Writes the line that tells the way to the current page, and keeps its 3-D picture in step.
 * Initialize stores the text in the bar's record and can shorten and measure it; Draw looks up the
 * page's Line, writes or clears the text in ghScrWithOutBGMemDC and copies the strip into the
 * picture. NavigationViewLoadNew has to fill the record's slots before the bar can do this. The
 * place and slot depend on the current page, so they are looked up at each use.
 */
#include "ui/lists/navigation_bar.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/image.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "widget/fitting.h"
#include "widget/krdc.h"
#include "widget/open_windows.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

// Width in pixels of the path that was last measured, at most 370.
SharedInt gnViewNavigationLength{0};

namespace {

constexpr char kSource[] = "test/ViewNavigation";
constexpr uint32_t kBar = 0x16000000;
constexpr KRRect kPlace = {114, 545, 430, 595};
constexpr int kWidest = 370, kSize = 20;

TextStyle Style(int size, uint32_t colour, bool laidOut = false) {
  return {.font = LanguageFont(1), .size = size, .colour = colour, .laidOut = laidOut};
}

// ---- Where the line stands, by the page

struct Line {
  KRRect text;     // where it is written
  KRRect cleared;  // when there is none
  int slot;        // 3-D picture of the line
  KRRect strip;    // what that shows
  int size;
  uint32_t colour;
  bool laidOut = false;
};
constexpr KRRect kTopStrip = {40, 129, 680, 149}, kBottomStrip = {114, 545, 544, 595};
constexpr uint32_t kLight = 0xffd2d2d2, kGrey = 0xff787878;

constexpr Line kOrdinary = {{114, 551, 464, 595}, kBottomStrip, 151, kBottomStrip, kSize, kLight};
constexpr Line kFirstPage = {{114, 551, 464, 595}, {0, 545, 1280, 595}, 151, kBottomStrip, kSize, kLight};
constexpr Line kSingers = {
    {150, 551, 464, 595}, {150, 545, 544, 595}, 151, {150, 545, 544, 595}, kSize, kLight};
constexpr Line kSquare = {{160, 551, 440, 595}, kBottomStrip, 151, {160, 545, 440, 595}, kSize, kLight};
constexpr Line kTop = {kTopStrip, kTopStrip, 153, kTopStrip, 16, kGrey};
constexpr Line kTopLaidOut = {kTopStrip, {0, 545, 1280, 595}, 153, kTopStrip, 16, kLight, true};

struct PageLine {
  uint32_t page;
  // A reference, not a copy: NavigationViewDraw and others compare or use the very constants
  // above, and kSquare is recognised by its address.
  const Line& line;
};
constexpr PageLine kPages[] = {
    {kMainPage, kFirstPage},       {MODULE_CLIENTVIEW_ACTORSELVIEW, kSingers},
    {kMastersPage, kSquare},       {kContestSongsPage, kSquare},
    {kActivitySongsPage, kSquare}, {kOpenRoomPage, kTop},
    {kWorksPage, kTopLaidOut},     {kDrinkMainPage, kTop},
    {kDrinkChannelPage, kTop},     {kDrinkTypePage, kTop},
    {kDrinkRecipePage, kTop},      {kDrinkCartPage, kTop},
    {kDrinkBillPage, kTop},        {kDrinkQuitBillPage, kTop},
    {kDrinkMemberPage, kTop},      {kDrinkBillListPage, kTop},
    {kDrinkSetMealPage, kTop},     {kDrinkOtherRoomPage, kTop},
};

const Line& LineOfPage() {
  const uint32_t page = ModuleOf(gpCurClientView);
  const PageLine* row = std::find_if(std::begin(kPages), std::end(kPages),
                                     [page](const PageLine& r) { return r.page == page; });
  // A page without a row in the table has the ordinary line.
  return row == std::end(kPages) ? kOrdinary : row->line;
}

void UpdateTexture(int slot, const KRRect& strip) {
  GFX3D_Image_Update(gh3DImage[slot], ghScrWithOutBGMemDC, strip.left, strip.top, strip.right - strip.left,
                     strip.bottom - strip.top);
}

int NavigationViewDraw(WindowRecord& bar, int) {
  const Line& line = LineOfPage();
  if (bar.czNavigation[0]) {
    Canvas(ghScrWithOutBGMemDC)
        .WriteIn(line.text, {bar.czNavigation, Script::kMixed}, Style(line.size, line.colour, line.laidOut));
    UpdateTexture(line.slot, line.strip);
  } else {
    // The cleared place can be larger than the strip: on the first page it is the full width of
    // the screen, though only the strip goes into the picture.
    ClearArea(ghScrWithOutBGMemDC, line.cleared);
    // The square's strip is narrower than what was cleared, so the whole bottom strip is uploaded,
    // or old pixels would stay in the picture beside it.
    UpdateTexture(line.slot, &line == &kSquare ? kBottomStrip : line.strip);
  }
  return 1;
}

// A line that is too long begins with "..." in place of its first 18 bytes.
void Shorten(WindowRecord& bar) {
  constexpr int kDropped = 18;
  KRStringPtr text(KRString_Create());
  KRString_AssignPChar(text.get(), bar.czNavigation);
  KRAutoTruncateStringBefor(text.get(), kDropped, 1, 1);
  bar.SetText(View(text.get()));
}

int NavigationViewInitialize(WindowRecord& bar, intptr_t text, intptr_t measure, intptr_t) {
  KRDebugFunction(kSource, __LINE__, "Navigation Initialize \n");
  // Without a text the bar is emptied, and the measured length stays as it was.
  if (!text) {
    bar.SetText({});
    return 0;
  }
  const auto* path = reinterpret_cast<const char*>(text);
  KRDebugFunction(kSource, __LINE__, path);
  // The caller may pass the bar's own text to have it measured again; it isn't copied onto itself
  // then.
  if (path != bar.czNavigation) bar.SetText(path);
  if (!measure) return 1;
  Canvas canvas(ghScrWithOutBGMemDC);
  const TextStyle style = Style(kSize, kGrey);
  // A path wider than 350 pixels is shortened, once. The length is therefore measured again below
  // and still limited to 370, in case the rest is too wide.
  if (canvas.Width({bar.czNavigation, Script::kMixed}, style) > kWidest - kSize) Shorten(bar);
  gnViewNavigationLength = std::min(canvas.Width({bar.czNavigation, Script::kMixed}, style), kWidest);
  return 1;
}

int NavigationViewHandleLBtnUp(WindowRecord&, uint32_t id) {
  constexpr uint32_t kHome = 0x101;
  // Only the low 12 bits name the button: 0x16000101 gives 0x101.
  if ((id & 0xfff) != kHome) return 1;
  SwitchView(kMainView);
  return 1;
}

}  // namespace

int NavigationViewLoadNew() {
  WindowRecord& bar = gNavigationView;
  bar.dwModuleID = kBar;
  bar.hBGBitmap = BorrowedPicture(ghScrWithOutBGMemDC);
  bar.rcWindow = kPlace;
  bar.on.Initialize = NavigationViewInitialize;
  bar.on.LBtnUp = ViewLBtnUpNormal;
  bar.on.LBtnDown = ViewLBtnDownNormal;
  bar.on.HandleLBtnUp = NavigationViewHandleLBtnUp;
  bar.on.Draw = NavigationViewDraw;
  return 1;
}

KRRect NavigationStrip() {
  const Line& line = LineOfPage();
  // This is the place for picture 151. Pages whose line stands at the top use picture 153, so for
  // them the ordinary strip is returned; the singers' page gives its own, which begins at 150.
  return line.slot == kOrdinary.slot ? line.strip : kOrdinary.strip;
}

void NavigationViewShowSquareSearchWord() {
  const int x = kSquare.strip.left, y = kSquare.strip.top, w = gnSquareSearchW, h = gnSquareSearchH;
  // Goes straight to the screen, over the background; the layer and the 3-D picture don't get the
  // word here.
  KRBitBltEx(ghDC, x, y, w, h, 49, ghSquareSearchDC, 0, 0, w, h, ghScrMemBackgroundDC, x, y, w, h, 0, 255);
}

void UpdateNavigationSquareSearchWord() {
  // Draw comes first, since it may write or clear the place where the word goes. It also uploads
  // before the word is there, so the strip has to be uploaded once more at the end.
  gNavigationView.Draw();
  KRBitBlt(ghScrWithOutBGMemDC, kSquare.strip.left, kSquare.strip.top, gnSquareSearchW, gnSquareSearchH,
           ghSquareSearchDC, 0, 0);
  UpdateTexture(kSquare.slot, kSquare.strip);
}

}  // namespace ktv
