// The room's games in a small list below the page's switch; the current one is orange.

#include "ktv/cloud/service_info.h"
#include "ui/services/lottery/lottery.h"
#include "ui/services/lottery/page.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"

namespace ktv {

using namespace lottery;

namespace {

constexpr int kLeft = 1040, kTop = 140, kWidth = 181, kRowsTop = 15, kPitch = 43;
constexpr uint32_t kFirstRow = 0x70410001;

// Indexed by game number less kTimeLottery, so the order must stay that of GameNumber.
constexpr struct {
  const char* name;
  int page;
} kGames[] = {{"时时彩", CLIENTVIEW_VIEWSHISHICAI},
              {"快3", CLIENTVIEW_VIEWKUAISAN},
              {"双色球", CLIENTVIEW_VIEWSHUANGSEQIU}};

// Row ids count up from kFirstRow: 0x70410002 is games[1]. Only ids of the list's own rows may
// come here.
int GameOf(uint32_t row) { return gLotterySwitch.games[row - kFirstRow]; }

void InitLotterySwitchHotSpot(int count, WindowRecord& menu) {
  menu.pHotspot.reset();
  HotspotList& rows = menu.Hotspots();
  for (int n = 0; n < count; ++n) {
    Hotspot& row = rows.emplace_back();
    row.dwID = kFirstRow + uint32_t(n);
    row.wFlags = kLive | kStateFrame;
    // Relative to the pop-up, without gaps: the second row reaches from 58 to 101.
    row.rcHotspot = {0, kRowsTop + n * kPitch, kWidth, kRowsTop + (n + 1) * kPitch};
  }
}

void FillRounded(HDC to, const KRRect& box, uint32_t colour) {
  ClearArea(to, box, colour);
  PhoneAppendMediaQRCircle(to, box.left, box.top, box.right - box.left, box.bottom - box.top, 1);
}

// The row's part of a rounded box that lies just inside the white one.
void Highlight(HDC to, const KRRect& box, const KRRect& row) {
  constexpr int kRim = 2;
  // The scratch surface is shared, so what an earlier user left in the box is cleared first.
  ClearArea(ghScrMemDC7, box);
  FillRounded(ghScrMemDC7, {box.left + kRim, box.top + kRim, box.right - kRim, box.bottom - kRim},
              0xFFFD7D24);
  // Only the row's strip is copied, so the rounded corners show in the rows at the ends of the
  // box, while a row between them gets straight edges.
  LayOver(to, ghScrMemDC7, to, row);
}

// A pressed row wins over the current game, so the orange follows the finger before the page
// changes.
int LitGame(WindowRecord& menu) {
  for (const Hotspot& row : menu.Hotspots()) {
    if (row.wState == kPressed) return GameOf(row.dwID);
  }
  return gLotterySwitch.defaultGame;
}

int Draw(WindowRecord& menu, int) {
  constexpr int kPointerLeft = 125, kSize = 20, kTextDown = 10;
  const HDC to = BeginPopUp(menu);
  if (menu.Hotspots().empty()) return 1;
  // The top 15 pixels of the pop-up stay outside the white box, for the pointer's picture.
  const KRRect box = {kLeft, kTop + kRowsTop, kLeft + kWidth, menu.rcWindow.bottom};
  LayAt(to, kLeft + kPointerLeft, kTop, PictureOf(kPointer));
  FillRounded(to, box, kWhite);
  Canvas canvas(to);
  for (const Hotspot& row : menu.Hotspots()) {
    const KRRect place = PlaceOf(menu, row.rcHotspot);
    const bool isLit = GameOf(row.dwID) == LitGame(menu);
    const char* name = kGames[GameOf(row.dwID) - kTimeLottery].name;
    if (isLit) Highlight(to, box, place);
    // Centred by its own width: a name 61 wide starts at 1040 + 60 = 1100.
    canvas.Write(kLeft + (kWidth - WidthOf(name, kSize)) / 2, place.top + kTextDown, name,
                 {.font = LanguageFont(1), .size = kSize, .colour = isLit ? kWhite : kBlack});
  }
  return 1;
}

void Show(WindowRecord& menu, Hotspot* row, int32_t code) {
  if (row) menu.Draw();
  ShowPopUp(menu, code);
}

// An id that is not in the list is left unhandled with 0. The current game's row only closes the
// list, without loading its page again.
int RunCommand(WindowRecord& menu, uint32_t row) {
  if (!menu.Find(row)) return 0;
  const int game = GameOf(row);
  ClosePopUp(menu);
  if (game != gLotterySwitch.defaultGame) SwitchView(kGames[game - kTimeLottery].page);
  return 1;
}

// Cleared here and not in RunCommand, which sees only the closing by a chosen row.
void Destroy(WindowRecord&) { gISClickSwitch = 0; }

}  // namespace

void LotterySwitchTopMenuCreate(WindowRecord& menu) {
  // The same count makes the rows and the height, so they can't disagree: three games end at 140 +
  // 15 + 3 * 43 = 284.
  const int games = gLotterySwitch.gamesOn;
  InitLotterySwitchHotSpot(games, menu);
  menu.hBGBitmap.reset();
  SetUpPopUp(menu,
             {.place = {kLeft, kTop, kLeft + kWidth, kTop + kRowsTop + games * kPitch},
              .backdrop = Backdrop::kPlain,
              .pageAgain = PageAgain::kRedrawn},
             {.Destroy = Destroy, .HandleLBtnUp = RunCommand, .Draw = Draw, .Show = Show});
}

}  // namespace ktv
