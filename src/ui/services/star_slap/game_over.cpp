// The panel at the end of a round: the hits, and the prize with its code.

#include <cstdlib>

#include "device/command_line.h"
#include "ui/services/star_slap/game.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv::star_slap {

namespace {

constexpr KRRect kSuccessPlace = {238, 13, 1076, 681}, kFailurePlace = {237, 110, 1044, 579};
// Even ids close, odd ones play again.
constexpr uint32_t kFirstButton = 0xf36000f0, kButtons = 4;  // close and play again, twice
constexpr uint32_t kRed = 0xf62525, kGold = 0xffd500;
constexpr char kBadSkin[] = "PaPaPaOverFail.hst parse FAILED...";

// `hitsAt` is where a single digit stands.
void WriteScore(const GameOver& over, int hits, KRPoint hitsAt, int percent, KRPoint percentAt) {
  const std::string count = std::to_string(hits);
  const auto write = [&](const std::string& text, KRPoint at) {
    papapaDrwaStrOnDC(over.panel.get(), text, {at.x - over.place.left, at.y - over.place.top}, 20, kRed);
  };
  // Moves 10 pixels left for each further digit: 125 hits start 20 pixels before a single digit's
  // place.
  write(count, {hitsAt.x - 10 * (int(count.size()) - 1), hitsAt.y});
  write(CommandText("%d%%", percent), percentAt);
}

void WritePrize(HDC panel, const Prize& prize) {
  // Centres the name in 150 pixels, counting 24 for every two bytes: eight bytes give 234 + (150 -
  // 96) / 2 = 261.
  const int x = 234 + (150 - 24 * int(prize.name.size() / 2)) / 2;
  papapaDrwaStrOnDC(panel, prize.name, {std::max(x, 0), prize.yuan < 1 ? 283 : 259}, 24, kGold);
  if (prize.yuan >= 1)
    papapaDrwaStrOnDC(panel, CommandText("%d元", prize.yuan), {prize.yuan < 10 ? 280 : 270, 301}, 36, kGold);
  LayScaled(panel, {416, 216, 160, 160}, prize.code.get());
}

}  // namespace

GameOver MakeGameOver(const RoundResult& result) {
  GameOver over = {result.isWon ? PaPaPaGetGameResult(result.starId, result.hits) : std::nullopt};
  WindowRecord skin;
  skin.rcWindow = kSuccessPlace;
  // If this skin fails, the failure panel is used, but over.prize stays set and is still recorded
  // by TakeGameOver.
  over.showsPrize = over.prize && LoadGameSkin(result.successSkin, skin, kBadSkin);
  if (!over.showsPrize) {
    skin = {};
    skin.rcWindow = kFailurePlace;
    if (!LoadGameSkin(result.failureSkin, skin, kBadSkin)) return over;
  }
  over.place = skin.rcWindow;
  over.panel = skin.hBGBitmap;
  if (over.showsPrize) {
    WriteScore(over, result.hits, {724, 415}, 70 + rand() % 20, {488, 443});
    WritePrize(over.panel.get(), *over.prize);
  } else {
    // The percentage is partly random: 12 hits give 22 to 31, none give 0.
    WriteScore(over, result.hits, {634, 400}, result.hits ? result.hits + 10 + rand() % 10 : 0, {798, 400});
  }
  bool canBeLeft = false;
  for (Hotspot& button : skin.Hotspots()) {
    // Unsigned, so an id below the first wraps to a huge number and is skipped too.
    if (button.dwID - kFirstButton >= kButtons) continue;
    (button.dwID % 2 ? over.again : over.close) = PlaceOf(skin, button.rcHotspot);
    SetLive(button);
    LayButton(over.panel.get(), button, {});
    canBeLeft = true;
  }
  // A panel with no button could not be left; without a panel, TakeGameOver leaves the screen by
  // itself.
  if (!canBeLeft) over.panel.reset();
  return over;
}

}  // namespace ktv::star_slap
